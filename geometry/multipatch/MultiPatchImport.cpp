// A multipatch comes in: from a shape buffer (PatchBuffer.h), from streams and XML. No count is believed before the bytes for
// it are there.

#include <cstring>

#include "geometry/formats/ShapeLayer.h"
#include "geometry/multipatch/Materials.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/multipatch/PatchBuffer.h"
#include "platform/foundation/Persistence.h"
#include "platform/images/Packing.h"
#include "runtime/WorkLimits.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

namespace {

struct ImportedSurface {
    VertexArrays vertices;
    PatchColumns columns;
    uint32_t awareness = kVertexZ;
};

}  // namespace

template <class T>
static std::vector<T> TakeMany(ByteReader& reader, size_t count) {
    const auto bytes = reader.Skip(uint64_t{count} * sizeof(T));
    std::vector<T> values(bytes.size() / sizeof(T));
    if (!values.empty()) std::memcpy(values.data(), bytes.data(), bytes.size());
    return values;
}
static std::vector<double> TakeMeasures(ByteReader& reader, size_t count) {
    reader.Skip(2 * sizeof(double));  // their range
    std::vector<double> values = TakeMany<double>(reader, count);
    for (double& value : values) value = FromShapeValue(value);
    return values;
}

static void Require(bool isGood, HRESULT failure = E_INVALIDARG) {
    if (!isGood) throw FailedCall{failure};
}

static std::vector<uint8_t> Unpacked(std::span<const uint8_t> packed, uint32_t size) {
    WorkLimits::Current().ExpectBytes(size);
    return images::Unpack(packed, size);
}

// A counted section has a value for each vertex, or none at all.
static bool TakeCount(ByteReader& reader, size_t vertexCount) {
    const auto count = reader.Take<int32_t>();
    Require(reader.Good() && (count == 0 || count == static_cast<int64_t>(vertexCount)));
    return count != 0;
}

static ImportedSurface TakeSurface(std::span<const uint8_t> bytes, ByteReader& reader, bool isGeneral) {
    ImportedSurface surface;
    PatchColumns& columns = surface.columns;
    reader.TakeRectangle();
    const auto partCount = reader.Take<int32_t>(), vertexCount = reader.Take<int32_t>();
    Require(reader.Good() && partCount >= 0 && vertexCount >= 0, GEOMETRY_E_NOT_A_GEOMETRY);
    const auto parts = static_cast<size_t>(partCount), count = static_cast<size_t>(vertexCount);
    columns.starts = TakeMany<int32_t>(reader, parts);
    columns.words = TakeMany<uint32_t>(reader, parts);
    surface.vertices.positions = TakeMany<WKSPoint>(reader, count);
    reader.Skip(2 * sizeof(double));  // the range of heights
    surface.vertices.zs = TakeMany<double>(reader, count);
    for (double& z : surface.vertices.zs) z = FromShapeValue(z);
    const bool hasStarts = parts == 0
                               ? count == 0
                               : columns.starts.size() == parts && columns.starts[0] == 0 &&
                                     std::ranges::is_sorted(columns.starts) && columns.starts.back() <= vertexCount;
    Require(reader.Good() && hasStarts, GEOMETRY_E_NOT_A_GEOMETRY);

    if (!isGeneral) {
        if (count > 0 && reader.Left() >= 16 + 8 * count) {
            surface.vertices.ms = TakeMeasures(reader, count);
            surface.awareness |= kVertexM;
        }
    } else {
        if (TakeCount(reader, count)) {
            surface.vertices.ms = TakeMeasures(reader, count);
            surface.awareness |= kVertexM;
        }
        if (TakeCount(reader, count)) {
            surface.vertices.ids = TakeMany<int32_t>(reader, count);
            surface.awareness |= kVertexID;
        }
        if ((columns.hasNormals = TakeCount(reader, count))) columns.normals = TakeMany<VertexNormal>(reader, count);
        if (TakeCount(reader, count)) {
            columns.textureDimension = reader.Take<int32_t>();
            Require(reader.Good() && columns.textureDimension >= 1);
            Require(TakeMany<int32_t>(reader, parts) == columns.starts);
            const uint64_t numbers = uint64_t{static_cast<uint32_t>(columns.textureDimension)} * count;
            Require(numbers <= reader.Left() / sizeof(float));
            columns.textures = TakeMany<float>(reader, static_cast<size_t>(numbers));
        }
        Require(reader.Good());
        if (count == 0) surface.awareness |= ByteReader(bytes).Take<uint32_t>() >> 24 & kAllVertexAttributes;
        size_t read = 0;
        try {
            columns.materials = ReadMaterials(bytes.subspan(reader.Position()), &read);
        } catch (const FailedCall&) { throw FailedCall{GEOMETRY_E_NOT_A_GEOMETRY}; }
        reader.Skip(read);
    }
    Require(reader.Good());
    const int32_t materialCount = columns.materials.Count();
    for (const uint32_t word : columns.words) {
        Require((word & 0xF) <= static_cast<uint32_t>(MultiPatchPartType::Triangles));
        Require(materialCount == 0 || MaterialOfPart(word) < materialCount);
    }
    columns.words = columns.NormalizedWords();
    return surface;
}

// Only the length of the basic form tells whether it has measures, so unlike other geometries this one has to be told.
HRESULT MultiPatch::ReadShapeWithFlags(uint32_t importFlags, uint32_t* size, const uint8_t* buffer) {
    if (!size || !buffer) return E_POINTER;
    int64_t read = 0;
    const HRESULT result = ReadShapeEx(importFlags, *size, buffer, &read);
    *size = static_cast<uint32_t>(read);
    return result;
}

// A damaged buffer leaves the multipatch empty.
HRESULT MultiPatch::ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) {
    if (bytesRead) *bytesRead = 0;
    if (length < 0) return E_INVALIDARG;
    if (!buffer) return E_POINTER;
    return AtBoundary([&] {
        Become({}, {}, kVertexZ);
        if (length < 4) return E_INVALIDARG;
        ByteReader reader({buffer, static_cast<size_t>(length)});
        const auto word = reader.Take<uint32_t>();
        const bool isGeneral = KindOfShape(word) == kGeneralSurface;
        Require(isGeneral || word == kBasicSurface || word == kBasicSurfaceTwin, GEOMETRY_E_NOT_A_GEOMETRY);
        if (isGeneral && word & kIsPacked) {
            const auto size = reader.Take<uint32_t>(), packedSize = reader.Take<uint32_t>();
            Require(reader.Good() && size > 0 && packedSize > 0 && packedSize <= reader.Left(),
                    GEOMETRY_E_NOT_A_GEOMETRY);
            const std::vector<uint8_t> bytes = Unpacked(reader.Skip(packedSize), size);
            uint32_t inner = kIsPacked;
            if (size >= sizeof inner) std::memcpy(&inner, bytes.data(), sizeof inner);
            Require(!(KindOfShape(inner) == kGeneralSurface && inner & kIsPacked), GEOMETRY_E_NOT_A_GEOMETRY);
            Check(ReadShapeEx(importFlags, size, bytes.data(), nullptr));
        } else {
            ImportedSurface surface = TakeSurface({buffer, static_cast<size_t>(length)}, reader, isGeneral);
            Become(std::move(surface.vertices), std::move(surface.columns), surface.awareness);
        }
        if (bytesRead) *bytesRead = static_cast<int64_t>(reader.Position());
        return S_OK;
    });
}

// IPersistStream

// The first version may hold a wrapper of its own round packed bytes, and materials in their first form.
static std::vector<uint8_t> FromFirstVersion(std::vector<uint8_t> bytes) {
    constexpr uint8_t kWrapped = 56;
    ByteReader reader(bytes);
    const auto type = reader.Take<uint32_t>(), size = reader.Take<uint32_t>(), packedSize = reader.Take<uint32_t>();
    if (reader.Good() && (KindOfShape(type) == kWrapped || packedSize == reader.Left())) {
        Require(packedSize <= reader.Left());
        bytes = Unpacked(reader.Skip(packedSize), size);
    }
    return bytes;
}

HRESULT MultiPatch::Load(IStream* stream) {
    return !stream ? E_POINTER : Done([&] {
        const auto version = Read<uint16_t>(*stream);
        if (version == 0 || version > kShapeStreamVersion) throw FailedCall{Report<IPersistStream>(kStreamTooNew)};
        const auto size = Read<int32_t>(*stream);
        Require(size >= 0);
        std::vector<uint8_t> bytes = ReadMany<uint8_t>(*stream, static_cast<uint64_t>(size));
        if (version == 1) bytes = FromFirstVersion(std::move(bytes));
        const auto reference = LoadObject<ISpatialReference>(*stream);
        Check(version == 1
                  ? ReadFirstShape(bytes)
                  : ReadShapeEx(ShapeImportDefaults, static_cast<int64_t>(bytes.size()), bytes.data(), nullptr));
        Check(PutSpatialReference(reference.Get()));
    });
}

// In the general form; nothing when the buffer ends before them.
static std::optional<size_t> StartOfMaterials(std::span<const uint8_t> bytes) {
    ByteReader reader(bytes);
    reader.Skip(36);
    const auto parts = reader.Take<uint32_t>(), vertices = reader.Take<uint32_t>();
    reader.Skip(uint64_t{parts} * 8 + uint64_t{vertices} * 24 + 16);
    const auto passCounted = [&](uint64_t before, uint64_t each) {
        const auto count = reader.Take<uint32_t>();
        if (count > 0) reader.Skip(before + each * count);
    };
    passCounted(16, 8);  // measures, after their range
    passCounted(0, 4);   // IDs
    passCounted(0, 12);  // normals
    if (const auto count = reader.Take<uint32_t>(); count > 0) {
        const auto dimension = reader.Take<uint32_t>();
        reader.Skip(uint64_t{parts} * 4 + uint64_t{dimension & 0xFF} * count * 4);
    }
    return reader.Good() ? std::optional(reader.Position()) : std::nullopt;
}

// Where the materials do not read in today's form, they may be in the first one, which lacks the format.
HRESULT MultiPatch::ReadFirstShape(std::vector<uint8_t>& bytes) {
    const auto read = [&] {
        return ReadShapeEx(ShapeImportDefaults, static_cast<int64_t>(bytes.size()), bytes.data(), nullptr);
    };
    ByteReader reader(bytes);
    if (KindOfShape(reader.Take<uint32_t>()) != kGeneralSurface) return read();
    const std::optional<size_t> start = StartOfMaterials(bytes);
    const auto materials = start ? ReadFirstMaterials(std::span(bytes).subspan(*start)) : std::nullopt;
    if (!materials) return read();
    bytes.resize(*start);
    const std::vector<uint8_t> upgraded = SectionOf(*materials);
    bytes.insert(bytes.end(), upgraded.begin(), upgraded.end());
    return read();
}

// XML

static constexpr Failure kNoPatchArray = GeneralFailure(475);

void MultiPatch::ReadElements(IXMLSerializeData& data) {
    const auto required = [&](const char16_t* name) {
        const auto found = FindBoolean(data, name);
        if (!found) throw FailedCall{E_FAIL};
        return *found;
    };
    const bool hasIDs = required(u"HasID");
    required(u"HasZ");
    const bool hasMs = required(u"HasM");
    if (!FindNested(data, u"Extent", u"Envelope")) throw FailedCall{E_FAIL};
    const auto nested = FindNested(data, u"SurfacePatchArray", u"ArrayOfSurfacePatch");
    if (!nested) throw FailedCall{E_FAIL};
    const auto patches = Query<ISurfacePatchArray>(*nested);
    if (!patches) throw FailedCall{Report<IXMLSerialize>(kNoPatchArray)};
    int32_t count = 0;
    Check(patches->Count(&count));
    std::vector<IncomingPart> parts;
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IXMLSerialize> patch;
        Check(patches->Element(i, patch.Receive()));
        parts.push_back({RequiredInterface<IGeometry>(patch)});
    }
    Become({}, {}, kVertexZ | kVertexID * hasIDs | kVertexM * hasMs);
    ReplaceParts(ElementRange{0, 0}, std::move(parts));
    std::u16string kinds = FindString(data, kRingTypesElement).value_or(u"");
    std::erase_if(kinds, [](char16_t c) { return c < u'0'; });  // blanks that a formatter has put round it
    for (size_t part = 0; part < std::min(kinds.size(), columns_.PartCount()); ++part) {
        const auto kind = static_cast<MultiPatchPartType>(kinds[part] - u'0');
        if (IsRing(columns_.Kind(part)) && IsRing(kind)) columns_.words[part] = WithKind(columns_.words[part], kind);
    }
    columns_.words = columns_.NormalizedWords();
}

}  // namespace ZEPH
