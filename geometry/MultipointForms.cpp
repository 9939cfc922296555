// A multipoint as bytes, as XML and on a screen.

#include <limits>

#include "geometry/Envelope.h"
#include "geometry/Multipoint.h"
#include "geometry/VertexBytes.h"
#include "platform/foundation/Numbers.h"
#include "platform/foundation/Persistence.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

// Shape buffers: type word, extent, count, then the sections of the vertices

static constexpr uint64_t kHeaderBytes = 40;

// The 40 header bytes are the type word (4), the extent (32) and the count (4). Two vertices with
// heights take 40 + 32 + 32 = 104. The sum is 64 bits wide so that a huge count shows up as too
// large instead of wrapping round.
static uint64_t ShapeSizeFor(uint32_t attributes, uint64_t count) {
    uint64_t size = kHeaderBytes + kPlaceBytes * count;
    for (const VertexAttributeType type : kVertexAttributes) size += attributes & type ? SizeOfSection(type, count) : 0;
    return size;
}

static uint32_t ExportedAttributes(uint32_t awareness, uint32_t exportFlags) {
    // Modifiers sit in the top byte of a shape word and attributes in the low one, hence the
    // shift. What remains is what the flags allow and the multipoint has.
    return AllowedModifiers(exportFlags) >> 24 & awareness & kAllVertexAttributes;
}

// IZEPHShape to IZEPHShape3

HRESULT Multipoint::QueryShapeType(uint32_t* type, uint32_t* modifiers) {
    if (!type || !modifiers) return E_POINTER;
    // Answers from the offsets WriteShapeEx leaves behind, not from the present awareness; -1
    // means that the section was not written. A word of 0xD0000035 splits into type 0x35 and
    // modifiers 0xD0000000.
    const uint32_t word = kMultipointShapes.WordFor((zOffset_ != -1 ? kVertexZ : 0u) | (mOffset_ != -1 ? kVertexM : 0u) |
                                                    (idOffset_ != -1 ? kVertexID : 0u));
    *type = word & 0xFF;
    *modifiers = word & ~0xFFu;
    return S_OK;
}

HRESULT Multipoint::QueryModifierOffset(uint32_t modifier, int32_t* offset) {
    if (!offset) return E_POINTER;
    *offset = -1;
    if (modifier & 0xFFFFFF) return Report<IZEPHShape>(kInvalidModifier);
    if (!(modifier & (ShapeHasZs | ShapeHasMs | ShapeHasIDs))) return S_OK;
    *offset = modifier == ShapeHasIDs ? idOffset_ : modifier == ShapeHasMs ? mOffset_ : zOffset_;
    return S_OK;
}

HRESULT Multipoint::QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) {
    if (!size) return E_POINTER;
    *size = 0;
    if (exportFlags & kUnknownExportFlags) return Report<IZEPHShape2>(kInvalidExportFlags);
    const uint64_t needed = ShapeSizeFor(ExportedAttributes(store_.Awareness(), exportFlags), store_.Count());
    // Save stores the size as int32_t, and the offsets of the sections are int32_t too, so nothing
    // larger can be described.
    if (needed > INT32_MAX) return E_FAIL;
    *size = static_cast<uint32_t>(needed);
    return S_OK;
}

HRESULT Multipoint::WriteShapeEx(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) {
    if (written) *written = 0;
    if (length < 0 || (!buffer && length > 0)) return E_INVALIDARG;
    if (exportFlags & kUnknownExportFlags) return Report<IZEPHShape>(kInvalidExportFlags);
    uint32_t size = 0;
    if (const HRESULT result = QueryShapeSizeWithFlags(exportFlags, &size); Failed(result)) return result;
    // Called with no buffer and a length of 0, the method only tells the size through written. A
    // buffer that is too short is an error, even at length 0.
    if (length < size) {
        if (length >= 4) ByteWriter(buffer).Put(uint32_t{0});   // what is there reads as no shape
        if (buffer) return E_INVALIDARG;
        if (written) *written = size;
        return S_OK;
    }
    return Done([&] {
        const uint32_t attributes = ExportedAttributes(store_.Awareness(), exportFlags);
        const VertexArrays& vertices = store_.Vertices();
        const WKSEnvelope extent = store_.Extent();
        ByteWriter writer(buffer);
        writer.Put(kMultipointShapes.WordFor(attributes));
        for (const double side : {extent.xMin, extent.yMin, extent.xMax, extent.yMax}) writer.Put(side);
        // Fits, because the size was held to INT32_MAX and each place alone takes 16 bytes.
        writer.Put(static_cast<int32_t>(vertices.Count()));
        PutPlaces(writer, vertices);

        // Keeps step with the writer from the end of the places. A section that is written returns
        // where it began and moves at past itself; one left out returns -1 and moves nothing. With
        // three vertices and all attributes the offsets are 88, 128 and 168.
        uint64_t at = ShapeSizeFor(0, vertices.Count());
        const auto section = [&](VertexAttributeType type) {
            if (!(attributes & type)) return -1;
            PutSection(writer, vertices, type, store_.Summary().ranges, exportFlags);
            return static_cast<int32_t>(std::exchange(at, at + SizeOfSection(type, vertices.Count())));
        };
        // The order of these calls is the order in the buffer. ReadMultipoint takes the sections
        // in the order of kVertexAttributes, so the two have to agree.
        zOffset_ = section(kVertexZ);
        mOffset_ = section(kVertexM);
        idOffset_ = section(kVertexID);
        if (written) *written = size;
    });
}

// Whatever the kind, attributes come as modifiers or with the few words that imply them.
static uint32_t AttributesOfType(const ShapeTypes& types, uint32_t word) {
    return types.AttributesOf(word).value_or(word >> 24 & kAllVertexAttributes);
}

static VertexArrays ReadMultipoint(ByteReader& reader, uint32_t attributes, WKSEnvelope& extent) {
    VertexArrays vertices;
    // Fills the four doubles straight into the struct, so its fields must lie in the order
    // WriteShapeEx puts them: xMin, yMin, xMax, yMax.
    reader.TakeAll(std::span(&extent, 1));
    const auto count = reader.Take<int32_t>();
    // Has to come before the cast, which would turn -1 into an enormous count.
    if (count < 0) throw FailedCall{E_INVALIDARG};
    TakePlaces(reader, static_cast<uint64_t>(count), vertices);
    for (const VertexAttributeType type : kVertexAttributes) {
        if (attributes & type) TakeSection(reader, vertices, type);
    }
    return vertices;
}

// An empty point adds nothing.
static VertexArrays ReadPoint(ByteReader& reader, uint32_t attributes, WKSEnvelope& extent) {
    // x and y are separate declarators and so are read one after the other; as arguments of one
    // function call their order would be open.
    const double x = FromShapeValue(reader.Take<double>()), y = FromShapeValue(reader.Take<double>());
    VertexAttributeRecord values;
    if (attributes & kVertexZ) values.z = FromShapeValue(reader.Take<double>());
    if (attributes & kVertexM) values.m = FromShapeValue(reader.Take<double>());
    if (attributes & kVertexID) values.id = reader.Take<int32_t>();
    extent = {x, y, x, y};
    // Left until the attributes have been taken, so that the reader's position covers the whole
    // record and a cut one is still noticed.
    if (IsEmpty(extent)) return {};
    VertexArrays vertices(std::vector<WKSPoint>{{x, y}});
    vertices.PutAttributes(0, values);
    return vertices;
}

HRESULT Multipoint::ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) {
    if (!buffer) return E_POINTER;
    if (bytesRead) *bytesRead = 0;
    // Done before the length and the type are looked at: a buffer refused later leaves an empty
    // multipoint, not the old points.
    SetEmpty();
    DropAttributeBlock();
    if (length < 4) return E_INVALIDARG;
    ByteReader reader({buffer, static_cast<size_t>(length)});
    const auto word = reader.Take<uint32_t>();
    if ((word & 0xFF) == 0) return S_OK;
    const bool isPoint = kPointShapes.Includes(word);
    if (!isPoint && !kMultipointShapes.Includes(word)) return Report<IZEPHShape>(kWrongGeometryKind);
    return Done([&] {
        const uint32_t attributes = AttributesOfType(isPoint ? kPointShapes : kMultipointShapes, word);
        store_.PutAwareness(attributes);
        WKSEnvelope extent = kEmptyEnvelope;
        VertexArrays vertices = isPoint ? ReadPoint(reader, attributes, extent)
                                        : ReadMultipoint(reader, attributes, extent);
        // One test stands for all the reads above. It has to precede Assign, or points made from a
        // cut buffer would get in.
        if (!reader.Good()) throw FailedCall{E_INVALIDARG};
        store_.Assign(std::move(vertices));
        store_.PutExtent(extent);
        knownSimple_ = !(importFlags & ShapeImportNotSimple);
        if (bytesRead) *bytesRead = static_cast<int64_t>(reader.Position());
    });
}

// IWkb: byte order, type and count, then each point as a record of its own

static constexpr uint32_t kWkbPoint = 1, kWkbMultipoint = 4;
// The header is byte order (1), type (4) and count (4); a point is byte order (1), type (4) and
// two doubles (16). Two points make 9 + 42 = 51 bytes.
static constexpr uint64_t kWkbHeaderBytes = 9, kWkbPointBytes = 21;
static constexpr Failure kNoWkbPoints = InvalidArgument(378);

HRESULT Multipoint::QueryWkbSize(uint32_t* size) {
    const uint64_t needed = kWkbHeaderBytes + kWkbPointBytes * store_.Count();
    return needed > std::numeric_limits<uint32_t>::max() ? E_FAIL : Give(size, static_cast<uint32_t>(needed));
}

HRESULT Multipoint::WriteWkb(uint32_t* size, uint8_t* buffer) {
    // size is only written, never read, so the caller must already have made the buffer as large
    // as QueryWkbSize says.
    if (!size || !buffer) return E_POINTER;
    if (const HRESULT result = QueryWkbSize(size); Failed(result)) return result;
    return Done([&] {
        const VertexArrays& vertices = store_.Vertices();
        ByteWriter writer(buffer);
        writer.Put(uint8_t{1});
        writer.Put(kWkbMultipoint);
        writer.Put(static_cast<uint32_t>(vertices.Count()));
        for (size_t i = 0; i < vertices.Count(); ++i) {
            // The format lets each point choose its byte order, so the 1 for little endian is
            // repeated. Heights, measures and ids are not written.
            writer.Put(uint8_t{1});
            writer.Put(kWkbPoint);
            writer.Put(vertices.Place(i).x);
            writer.Put(vertices.Place(i).y);
        }
    });
}

HRESULT Multipoint::ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) {
    if (!bytesRead || !buffer) return E_POINTER;
    SetEmpty();
    knownSimple_ = false;
    return AtBoundary([&] {
        // The length of the buffer is not known: each record must prove itself before the next is touched.
        const auto takeHeader = [](ByteReader& reader) {
            // The first byte governs how the type word and whatever follows it in this reader are
            // read, so it has to be taken first. Anything but 1 counts as big endian.
            reader.SwapBytes(reader.Take<uint8_t>() != 1);
            return reader.Take<uint32_t>();
        };
        std::vector<WKSPoint> places;
        const auto takePoint = [&](const uint8_t* record) {
            ByteReader reader({record, kWkbPointBytes});
            if (takeHeader(reader) != kWkbPoint) return false;
            const auto x = reader.Take<double>(), y = reader.Take<double>();
            places.push_back({x, y});
            return true;
        };
        const uint8_t* next = buffer;
        // Nine bytes may be read in either case, as a single point is longer still. If the type is
        // not a multipoint, takePoint starts over from the first byte.
        ByteReader reader({buffer, kWkbHeaderBytes});
        if (takeHeader(reader) == kWkbMultipoint) {
            next += kWkbHeaderBytes;
            for (auto left = reader.Take<uint32_t>(); left > 0; --left, next += kWkbPointBytes) {
                if (!takePoint(next)) return Report<IWkb>(kNoWkbPoints);
            }
        } else {
            if (!takePoint(next)) return Report<IWkb>(kNoWkbPoints);
            next += kWkbPointBytes;
        }
        store_.Assign(VertexArrays(std::move(places)));
        *bytesRead = static_cast<uint32_t>(next - buffer);
        return S_OK;
    });
}

// IWin32Shape: a record of all points, and one that ends the list

HRESULT Multipoint::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer,
                                    VARIANT_BOOL, VARIANT_BOOL*) {
    static constexpr uint32_t kPoints = 12, kEnd = 13;
    if (!size || !buffer) return E_POINTER;
    *size = 0;
    if (store_.Count() == 0) return S_OK;
    // The caller provides the memory. It needs 12 bytes and 8 more for each point, which is four
    // more than size will say: two points fill 28 bytes and report 24.
    if (!*buffer) return E_INVALIDARG;
    return Done([&] {
        const std::vector<WKSPoint>& places = store_.Vertices().places;
        const auto count = static_cast<int32_t>(places.size());
        std::vector<int32_t> device(2 * places.size());
        if (display) {
            // Passes the places as one run of doubles, x then y, which holds only while WKSPoint
            // is exactly those two.
            Check(display->TransformToDevicePoints(TransformDirection::Forward, count, &places.data()->x, device.data()));
        } else {
            for (size_t i = 0; i < places.size(); ++i) {
                // Without a transformation the coordinates are taken as device units. std::round
                // takes halves away from zero, 2.5 to 3 and -2.5 to -3.
                device[2 * i] = ToInt32(std::round(places[i].x));
                device[2 * i + 1] = ToInt32(std::round(places[i].y));
            }
        }
        ByteWriter writer(*buffer);
        writer.Put(kPoints);
        writer.Put(count);
        for (const int32_t coordinate : device) writer.Put(coordinate);
        writer.Put(kEnd);
        *size = static_cast<uint32_t>(8 + 8 * places.size());   // the end is not counted
    });
}

// IPersistStream: version, size of the shape buffer, the buffer, the spatial reference

static constexpr int16_t kStreamVersion = 2;

HRESULT Multipoint::Save(IStream* stream, int32_t) {
    if (!stream) return E_POINTER;
    return Done([&] {
        uint32_t size = 0;
        Check(QueryShapeSizeWithFlags(ShapeExportDefaults, &size));
        // May stay uninitialised because WriteShapeEx fills exactly size bytes or fails. That call
        // also renews the offsets QueryModifierOffset answers with.
        const auto shape = std::make_unique_for_overwrite<uint8_t[]>(size);
        Check(WriteShapeEx(ShapeExportDefaults, size, shape.get(), nullptr));
        Write(*stream, kStreamVersion);
        Write(*stream, static_cast<int32_t>(size));
        WriteBytes(*stream, shape.get(), size);
        SaveObject(*stream, reference_.Get());
    });
}

HRESULT Multipoint::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        int16_t version = 0;
        const size_t read = ReadUpTo(*stream, &version, sizeof version);
        // No byte at all is the end of the stream and gives S_FALSE with an empty multipoint; a
        // single byte is a torn version and fails.
        if (read == 0) {
            SetEmpty();
            return S_FALSE;
        }
        if (read < sizeof version) return E_FAIL;
        // Tested before anything is changed, so the points survive a refusal.
        if (version > kStreamVersion) return Report<IPersistStream>(kStreamTooNew);
        const auto size = Read<int32_t>(*stream);
        if (size < 0) return E_OUTOFMEMORY;
        // The shape and the reference are read in full before ReadShapeEx empties the multipoint,
        // so a stream that fails midway leaves the old points.
        const std::vector<uint8_t> shape = ReadMany<uint8_t>(*stream, static_cast<uint64_t>(size));
        // Lower versions carry no reference; the multipoint then keeps the one it has.
        const auto reference = version == kStreamVersion ? LoadObject<ISpatialReference>(*stream) : reference_;
        Check(ReadShapeEx(ShapeImportDefaults, size, shape.data(), nullptr));
        return PutSpatialReference(reference.Get());
    });
}

HRESULT Multipoint::GetSizeMax(uint64_t* size) {
    uint32_t shape = 0;
    const HRESULT result = QueryShapeSizeWithFlags(ShapeExportDefaults, &shape);
    // 6 is the version (2) and the size (4) in front of the shape.
    return Failed(result) ? result : Give(size, uint64_t{shape} + 6);
}

// XML

static constexpr struct {
    const char16_t* name;
    VertexAttributeType type;
} kAwarenessElements[] = {{u"HasID", kVertexID}, {u"HasZ", kVertexZ}, {u"HasM", kVertexM}};

static constexpr Failure kNoPointArray = GeneralFailure(479);

void Multipoint::WriteElements(IXMLSerializeData& data) {
    for (const auto& [name, type] : kAwarenessElements) Check(data.AddBoolean(name, ToVariantBool(IsAwareOf(type))));
    const auto extent = Create<Envelope>();
    Check(QueryEnvelope(extent.Get()));
    const auto points = CreateObject<IPointArray>(CLSID_PointArray);
    if (!points) throw FailedCall{E_OUTOFMEMORY};
    for (size_t i = 0; i < store_.Count(); ++i) Check(points->Add(store_.CopyOf(i).Get()));

    // One reference for all is enough.
    const VARIANT_BOOL leavesOutReferences = ToVariantBool(IsSet(data, kXmlNoSpatialReferenceOption));
    Check(data.PutProperty(kXmlNoSpatialReferenceOption, VARIANT_TRUE));
    Check(data.AddObject(u"Extent", static_cast<IEnvelope*>(extent.Get())));
    Check(data.AddObject(u"PointArray", points.Get()));
    Check(data.PutProperty(kXmlNoSpatialReferenceOption, leavesOutReferences));
}

void Multipoint::ReadElements(IXMLSerializeData& data) {
    PointsChange();
    SetEmpty();
    uint32_t awareness = 0;
    for (const auto& [name, type] : kAwarenessElements) awareness |= FindBoolean(data, name).value_or(false) ? type : 0u;
    DropAttributeBlock();
    store_.PutAwareness(awareness);

    const auto find = [&](const char16_t* name, const char16_t* typeName) {
        int32_t index;
        ComPtr<IUnknown> object;
        // Both objects may be missing: find then returns null, and a multipoint without a
        // PointArray is read as empty.
        if (data.Find(name, &index) == S_OK) Check(data.GetObject(index, kXmlNamespace, typeName, object.Receive()));
        return object;
    };
    const auto extent = Query<IEnvelope>(find(u"Extent", u"Envelope"));
    if (const auto array = find(u"PointArray", u"ArrayOfPoint")) {
        const auto points = Query<IPointArray>(array);
        if (!points) throw FailedCall{Report<IXMLSerialize>(kNoPointArray)};
        int32_t count = 0;
        Check(points->Count(&count));
        std::vector<ComPtr<IPoint>> read(static_cast<size_t>(count));
        for (int32_t i = 0; i < count; ++i) {
            Check(points->Element(i, read[static_cast<size_t>(i)].Receive()));
            if (!read[static_cast<size_t>(i)]) throw FailedCall{GEOMETRY_E_NOT_A_POINT};
        }
        // The points go in together, after each has been read and found not null, so a bad element
        // leaves no part of the list behind.
        store_.Replace(0, 0, std::move(read));
    }
    if (extent) store_.PutExtent(RectOf(extent.Get()));
}

// IYnkShape

HRESULT Multipoint::CreateYnkShape(IUnknown*, const WKSEnvelope* clip, uint32_t, IUnknown*, IUnknown** shape) {
    if (!shape) return E_POINTER;
    *shape = nullptr;
    return AtBoundary([&] {
        // Without a clip, only a multipoint with no points has nothing to draw. S_OK with a null
        // shape says so; where there is something to draw, the answer is E_NOTIMPL.
        const bool nothing = store_.Count() == 0 || (clip && !Intersects(*clip, store_.Extent()));
        return nothing ? S_OK : E_NOTIMPL;         // no factory is known whose shapes take points
    });
}

}  // namespace ZEPH
