// A multipatch goes out: as a shape buffer (PatchBuffer.h), into streams and as XML.

#include <bit>

#include "geometry/formats/ShapeLayer.h"
#include "geometry/multipatch/Materials.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/multipatch/PatchBuffer.h"
#include "geometry/multipatch/TextureStorage.h"
#include "geometry/points/Envelope.h"
#include "platform/foundation/Persistence.h"
#include "platform/images/Packing.h"
#include "runtime/Creation.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

namespace {

// Bits of the buffer's first word that tell which optional sections carry data. Modifiers() sets
// them from the columns, and QueryModifierOffset looks for them in what it is asked.
constexpr uint32_t kHasNormals = 0x08000000, kHasTextures = 0x04000000, kHasMaterials = 0x01000000;
// Export picks the general form as soon as the flags allow one of these, even if the surface has
// none of them, because the test is on the flags and not on the data.
constexpr uint32_t kGeneralOnly = ShapeHasIDs | kHasNormals | kHasTextures | kHasMaterials;

constexpr uint32_t kDoNotPack = 0x800, kKeepTextures = 0x1000, kAlwaysGeneral = 0x20000000, kMaterialsOnly = 0x40000000;
// WriteShapeWithMaterials turns these down before it calls Export, which does not test them
// itself.
constexpr uint32_t kRefusedFlags = kUnknownExportFlags | ShapeExportWithoutZs;
// The word takes 4 bytes, the extent 32, and the counts of parts and points 4 each, together 44.
// The packed header is three numbers of 4 bytes. Export and Packed must keep writing just that,
// since QueryArrays and QueryModifierOffset count on it.
constexpr uint32_t kHeaderBytes = 44, kPackedHeaderBytes = 12;

// A buffer that grows, for forms whose length is known only at the end.
class GrowingBytes {
public:
    // Copies the value as it lies in memory, so the type of the argument decides how many bytes go
    // out. That is why callers cast counts to 32 bits first.
    template <class T>
    void Put(const T& value) {
        const auto* const bytes = reinterpret_cast<const uint8_t*>(&value);
        bytes_.insert(bytes_.end(), bytes, bytes + sizeof value);
    }
    // Writes the elements without a count. Where a reader needs one, the caller has to put it in
    // front.
    template <class T>
    void PutMany(const std::vector<T>& values) {
        const auto* const bytes = reinterpret_cast<const uint8_t*>(values.data());
        bytes_.insert(bytes_.end(), bytes, bytes + values.size() * sizeof(T));
    }
    void PutValues(size_t count, uint32_t flags, auto&& valueAt) {
        for (size_t i = 0; i < count; ++i) Put(ToShapeValue(valueAt(i), flags));
    }
    // Moves the bytes out, so this has to be the last use of the buffer.
    std::vector<uint8_t> Take() { return std::move(bytes_); }
    size_t Size() const { return bytes_.size(); }

private:
    std::vector<uint8_t> bytes_;
};

// Entry i of both arrays belongs to the same part. Export changes these copies freely while the
// columns of the surface stay as they are.
struct BufferParts {
    std::vector<int32_t> starts;
    std::vector<uint32_t> words;
};

}  // namespace

// Tells what the surface has, whatever an export may leave out later. Export masks this with what
// its flags allow.
uint32_t MultiPatch::Modifiers() const {
    return ModifiersFor(Awareness()) | (columns_.hasNormals ? kHasNormals : 0) |
           (columns_.textureDimension > 0 ? kHasTextures : 0) | (columns_.materials.Count() > 0 ? kHasMaterials : 0);
}

// Lists of triangles as fans of three vertices, and rings without a first ring as first rings. Vertices that are left over
// get a fan of their own, or they would make a triangle with the last one.
static BufferParts BasicParts(const PatchColumns& columns, size_t vertexCount) {
    BufferParts parts;
    // True until a first ring comes, and again after a part of another kind than Ring or
    // FirstRing. Rings met meanwhile become first rings without ending it: Ring, Ring, FirstRing,
    // Ring turns into three first rings and one Ring.
    bool isOutside = true;
    for (size_t part = 0; part < columns.PartCount(); ++part) {
        MultiPatchPartType kind = columns.Kind(part);
        const auto start = columns.starts[part];
        if (kind == MultiPatchPartType::Triangles) {
            const auto end = static_cast<int32_t>(columns.Start(part + 1, vertexCount));
            // Seven vertices from 10 on give fans at 10, 13 and 16, the last with a single vertex.
            // The maximum lets a part without vertices still yield one fan.
            for (int32_t first = start; first < std::max(end, start + 1); first += 3) {
                parts.starts.push_back(first);
                // The bare kind is written here and below, so the material that a part word can
                // carry is gone in the basic form.
                parts.words.push_back(static_cast<uint32_t>(MultiPatchPartType::TriangleFan));
            }
            continue;
        }
        if (kind == MultiPatchPartType::Ring && isOutside) kind = MultiPatchPartType::FirstRing;
        else if (kind != MultiPatchPartType::Ring) isOutside = kind != MultiPatchPartType::FirstRing;
        parts.starts.push_back(start);
        parts.words.push_back(static_cast<uint32_t>(kind));
    }
    // There may be more parts now than the columns have, so the count in the header must come from
    // this result.
    return parts;
}

// The count comes first and tells whether anything follows: without materials the section ends
// right after it.
std::vector<uint8_t> SectionOf(const MaterialBlock& materials) {
    GrowingBytes section;
    section.Put(materials.Count());
    if (materials.Count() > 0) {
        section.Put(materials.format);
        section.PutMany(materials.offsets);
        section.PutMany(materials.records);
    }
    return section.Take();
}

// Packs the whole buffer, header included, behind a small header that repeats the word with
// kIsPacked set. A reader can therefore tell the form from the first four bytes.
static std::vector<uint8_t> Packed(std::vector<uint8_t> bytes, uint32_t word) {
    const std::vector<uint8_t> packed = images::Pack(bytes);
    // Packing must gain more than its own header costs: 1000 bytes packed to 988 stay plain, as
    // 988 + 12 is no less, while 987 are taken.
    if (packed.size() + kPackedHeaderBytes >= bytes.size()) return bytes;
    GrowingBytes buffer;
    buffer.Put(word | kIsPacked);
    buffer.Put(static_cast<uint32_t>(bytes.size()));
    buffer.Put(static_cast<uint32_t>(packed.size()));
    buffer.PutMany(packed);
    return buffer.Take();
}

// Settles the form and the sections first and then writes them front to back. The order and sizes
// of the general form are computed a second time in QueryModifierOffset, so both have to change
// together.
std::vector<uint8_t> MultiPatch::Export(uint32_t flags, const MaterialBlock& materials) {
    const VertexArrays& vertices = Vertices();
    const size_t count = vertices.Count();
    const uint32_t allowed = AllowedModifiers(flags);
    const bool isBasic = !(flags & kAlwaysGeneral) && !(allowed & kGeneralOnly);
    const uint32_t modifiers = isBasic ? Modifiers() & (ShapeHasZs | ShapeHasMs) : Modifiers() & allowed;
    const uint32_t word = isBasic ? kBasicSurface : modifiers | kGeneralSurface;
    // An empty surface has no summary worth asking for, so its ranges are those of a default
    // block.
    const EnvelopeAttributeBlock ranges = count > 0 ? store_.Summary().ranges : EnvelopeAttributeBlock{};
    GrowingBytes buffer;
    // A named object, because both sides of the choice below must be lvalues for the reference to
    // bind without copying.
    const MaterialBlock none;
    const MaterialBlock& wanted = modifiers & kHasMaterials ? materials : none;  // textures are large: no copy of them
    // The bare section, without header or packing. In the basic form the modifiers never include
    // materials, so the flags must allow them too or just a count of zero comes back.
    if (flags & kMaterialsOnly) return SectionOf(wanted);

    BufferParts parts{columns_.starts, columns_.words};
    if (isBasic) parts = BasicParts(columns_, count);
    else if (!(modifiers & kHasMaterials)) {
        // A part word refers to its material by number, which would point nowhere when no
        // materials follow.
        for (uint32_t& partWord : parts.words) partWord = WithMaterial(partWord, 0);
    }
    buffer.Put(word);
    buffer.Put(store_.Extent());
    buffer.Put(static_cast<int32_t>(parts.starts.size()));
    buffer.Put(static_cast<int32_t>(count));
    buffer.PutMany(parts.starts);
    buffer.PutMany(parts.words);
    buffer.PutMany(vertices.positions);
    const auto putRange = [&](double low, double high) {
        buffer.Put(ToShapeValue(low, flags));
        buffer.Put(ToShapeValue(high, flags));
    };
    // Heights have no count of their own and are written in both forms. The range is there even
    // with no vertices, and kNoValue stands in where the surface has no heights.
    putRange(ranges.low.z, ranges.high.z);
    buffer.PutValues(count, flags, [&](size_t i) { return vertices.zs.empty() ? kNoValue : vertices.zs[i]; });
    const auto putMs = [&] {
        putRange(ranges.low.m, ranges.high.m);
        buffer.PutValues(count, flags, [&](size_t i) { return vertices.ms.empty() ? kNoValue : vertices.ms[i]; });
    };
    if (isBasic) {
        if (modifiers & ShapeHasMs && count > 0) putMs();
        return buffer.Take();
    }

    // In the general form an absent section still leaves a count of zero, so that a reader can
    // step from one to the next.
    const auto countOf = [&](uint32_t modifier) { return modifiers & modifier ? static_cast<int32_t>(count) : 0; };
    buffer.Put(countOf(ShapeHasMs));
    if (countOf(ShapeHasMs) > 0) putMs();
    buffer.Put(countOf(ShapeHasIDs));
    if (countOf(ShapeHasIDs) > 0) {
        // A surface can be aware of IDs without having an array of them. Zeros then fill the
        // section, or its length would not match the count before it.
        if (vertices.ids.empty()) buffer.PutMany(std::vector<int32_t>(count));
        else buffer.PutMany(vertices.ids);
    }
    buffer.Put(countOf(kHasNormals));
    if (countOf(kHasNormals) > 0) buffer.PutMany(columns_.normals);
    buffer.Put(countOf(kHasTextures));
    if (countOf(kHasTextures) > 0) {  // each vertex has one coordinate, so the starts are those of the vertices
        // The dimension goes ahead of the coordinates, since their number is the count of vertices
        // times the dimension.
        buffer.Put(columns_.textureDimension);
        buffer.PutMany(columns_.starts);
        buffer.PutMany(columns_.textures);
    }
    // Other textures than the given ones are tried only if the flags permit it, the surface
    // compresses, and both materials and texture coordinates go out.
    const bool keepsTextures =
        flags & kKeepTextures || !compressesTextures_ || !(modifiers & kHasMaterials) || !(modifiers & kHasTextures);
    const std::optional<MaterialBlock> stored = keepsTextures ? std::nullopt : StoredTextures(wanted);
    // Without a stored block the wanted one is written unchanged.
    buffer.PutMany(SectionOf(stored ? *stored : wanted));
    return flags & kDoNotPack ? buffer.Take() : Packed(buffer.Take(), word);
}

// IZEPHShape to IZEPHShape3

HRESULT MultiPatch::QueryShapeType(uint32_t* type, uint32_t* modifiers) {
    // The answer names the general form, although Export can choose the basic one for flags that
    // allow no more than that.
    if (!type || !modifiers) return E_POINTER;
    *type = kGeneralSurface;
    *modifiers = Modifiers();
    return S_OK;
}

// In the general form, when it is not packed.
HRESULT MultiPatch::QueryModifierOffset(uint32_t modifier, int32_t* offset) {
    if (!offset) return E_POINTER;
    *offset = ShapeSections::kNone;
    // Low bits are an error, while an unknown high bit below succeeds with kNone.
    if (modifier & 0x00FFFFFF) return Report<IZEPHShape>(kInvalidModifier);
    const uint32_t known = ShapeHasZs | ShapeHasMs | kGeneralOnly;
    if (!(modifier & known)) return S_OK;
    const int64_t vertices = static_cast<int64_t>(store_.Count()), parts = static_cast<int64_t>(columns_.PartCount());
    // Past the header, a start and a word for each part, two doubles for each vertex and the range
    // of heights. With 2 parts and 10 vertices the heights begin at 44 + 16 + 160 + 16 = 236.
    int64_t at = kHeaderBytes + 8 * parts + 16 * vertices + 16;
    const auto tell = [&](uint32_t section) {
        *offset = vertices > 0 && Modifiers() & section ? static_cast<int32_t>(at) : ShapeSections::kNone;
        return S_OK;
    };
    // Without vertices Export writes zero counts, so no section takes up room here either.
    const auto has = [&](uint32_t section) { return vertices > 0 && (Modifiers() & section) != 0; };
    // A combination of several bits is answered as if heights were asked for.
    if (std::popcount(modifier) != 1 || modifier == ShapeHasZs) return tell(ShapeHasZs);
    // Steps over the heights, the count of measures and their range if there is one: 236 + 80 + 4
    // + 16 = 336 in the example. Without measures the range is missing, and the IDs follow the
    // next count at 324.
    at += 8 * vertices + 4 + (has(ShapeHasMs) ? 16 : 0);
    if (modifier == ShapeHasMs) return tell(modifier);
    at += (has(ShapeHasMs) ? 8 * vertices : 0) + 4;
    if (modifier == ShapeHasIDs) return tell(modifier);
    at += (has(ShapeHasIDs) ? 4 * vertices : 0) + 4;
    if (modifier == kHasNormals) return tell(modifier);
    at += (has(kHasNormals) ? 12 * vertices : 0) + 4;
    if (modifier == kHasTextures) return tell(modifier);
    // The count was passed above, so this is the dimension, a start for each part and the
    // coordinates as four-byte numbers.
    if (has(kHasTextures)) at += 4 + 4 * parts + 4 * vertices * columns_.textureDimension;
    // Count and format come before the offsets in SectionOf, so the answer is the place where the
    // offsets begin.
    at += 8;
    return tell(kHasMaterials);
}

// What is asked for more than once must not be packed each time, so this is the most that can be written.
HRESULT MultiPatch::QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) {
    if (!size) return E_POINTER;
    *size = 0;
    int64_t needed = 0;
    // No buffer and a length of zero mean that bytes are counted but not copied.
    const HRESULT result = WriteShapeEx(exportFlags | kDoNotPack, 0, nullptr, &needed);
    if (Failed(result)) return result;
    // Textures only shrink, but their materials may get a length in front of them.
    if (columns_.materials.Count() > 0 && columns_.materials.offsets[0] != sizeof(int32_t)) needed += sizeof(int32_t);
    return Give(size, static_cast<uint32_t>(needed));
}

// Without a buffer it just tells the size. If the buffer is too short, nothing is copied and
// `written` keeps the zero its caller set.
HRESULT MultiPatch::PutCopy(std::vector<uint8_t> bytes, int64_t length, uint8_t* buffer, int64_t* written) {
    if (bytes.size() > INT32_MAX) return E_FAIL;
    const auto size = static_cast<int64_t>(bytes.size());
    if (buffer) {
        if (length < size) return E_INVALIDARG;
        std::ranges::copy(bytes, buffer);
    }
    if (written) *written = size;
    return S_OK;
}

// `size` goes in as the room in the buffer and comes back as the bytes written, which is 0 after a
// failure. A buffer is required here, unlike in WriteShapeEx.
HRESULT MultiPatch::WriteShapeWithFlags(uint32_t exportFlags, uint32_t* size, uint8_t* buffer) {
    if (!size || !buffer) return E_POINTER;
    int64_t written = 0;
    const HRESULT result = WriteShapeWithMaterials(exportFlags, *size, buffer, &written, 0, nullptr);
    *size = static_cast<uint32_t>(written);
    return result;
}

// The way without loss: textures stay as they are.
HRESULT MultiPatch::WriteShapeEx(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) {
    return WriteShapeWithMaterials(exportFlags | kKeepTextures, length, buffer, written, 0, nullptr);
}

HRESULT MultiPatch::WriteShapeWithMaterials(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written,
                                            int64_t materialsLength, const uint8_t* materials) {
    if (written) *written = 0;
    if (length < 0 || (!buffer && length > 0)) return E_INVALIDARG;
    if (exportFlags & kRefusedFlags) return Report<IZEPHShape2>(kMultiPatchNeedsZ);
    return AtBoundary([&] {
        if (!materials) return PutCopy(Export(exportFlags), length, buffer, written);
        // Four bytes are the least, as even an empty section has its count.
        if (materialsLength < 4 || exportFlags & kMaterialsOnly) return E_INVALIDARG;
        size_t read = 0;
        const MaterialBlock others = ReadMaterials({materials, static_cast<size_t>(materialsLength)}, &read);
        // The part words keep their material numbers, so the replacement must have as many
        // materials as the surface.
        if (others.Count() != columns_.materials.Count()) return E_INVALIDARG;
        // Given materials go out as they came, hence the flag that keeps textures from being
        // exchanged.
        return PutCopy(Export(exportFlags | kKeepTextures, others), length, buffer, written);
    });
}

// IOpenGLShape: the general form without its header

static constexpr uint32_t kDrawingFlags =
    ShapeExportKeepNaN | ShapeExportWithoutCurves | kDoNotPack | kKeepTextures | kAlwaysGeneral;

HRESULT MultiPatch::QueryArraysSize(uint32_t* size) {
    int64_t needed = 0;
    const HRESULT result = size ? WriteShapeEx(kDrawingFlags, 0, nullptr, &needed) : E_POINTER;
    // The same flags as in QueryArrays, so that the size told here fits the array given there.
    return Failed(result) ? result : Give(size, static_cast<uint32_t>(needed) - kHeaderBytes);
}
HRESULT MultiPatch::QueryArrays(uint32_t* modifiers, int32_t* partCount, int32_t* pointCount, uint8_t** buffer,
                                uint32_t* size, VARIANT_BOOL* allocated) {
    if (!modifiers || !partCount || !pointCount || !buffer || !size || !allocated) return E_POINTER;
    return Done([&] {
        // An export has at least its header, so an empty array can only mean that none was made
        // yet. The caller gets a pointer into this member and must not free it, and it holds just
        // as long as the member is left alone.
        if (arrays_.empty()) arrays_ = Export(kDrawingFlags);
        *modifiers = Modifiers();
        *partCount = static_cast<int32_t>(columns_.PartCount());
        *pointCount = static_cast<int32_t>(store_.Count());
        *buffer = arrays_.data() + kHeaderBytes;
        *size = static_cast<uint32_t>(arrays_.size()) - kHeaderBytes;
        *allocated = VARIANT_FALSE;
    });
}

// IPersistStream: as other geometries. Documents of the first version hold the basic form.

static constexpr uint32_t kFirstDocumentFlags = 0x3E2;  // nothing but heights

HRESULT MultiPatch::Save(IStream* stream, int32_t clearDirty) {
    return SaveWhole(stream, [&] {
        const bool isFirst = DocumentVersion(*stream) == 0;
        // The braces give both sides of the choice the same type.
        const std::vector<uint8_t> bytes = Export(isFirst ? kFirstDocumentFlags : uint32_t{ShapeExportWithoutCurves});
        // The length is stored in 32 bits. Testing it before the first write keeps a surface that
        // is too large from leaving half a record in the stream.
        if (bytes.size() > INT32_MAX) throw FailedCall{E_FAIL};
        Write(*stream, SaveVersion(*stream, {1, kShapeStreamVersion}));
        // The length goes in front of the bytes, so a reader knows where the spatial reference
        // begins.
        Write(*stream, static_cast<int32_t>(bytes.size()));
        WriteBytes(*stream, bytes.data(), bytes.size());
        SaveObject(*stream, reference_.Get(), clearDirty != 0);
        return S_OK;
    });
}

// XML: the parts one by one. Normals, textures and materials exist in the binary form only.

void MultiPatch::WriteElements(IXMLSerializeData& data) {
    Check(data.AddBoolean(u"HasID", ToVariantBool(IsAwareOf(kVertexID))));
    Check(data.AddBoolean(u"HasZ", VARIANT_TRUE));
    Check(data.AddBoolean(u"HasM", ToVariantBool(IsAwareOf(kVertexM))));
    const auto extent = Create<Envelope>();
    Check(QueryEnvelope(extent.Get()));
    const auto patches = NewObject<ISurfacePatchArray>(CLSID_SurfacePatchArray);
    std::u16string kinds;
    for (size_t part = 0; part < columns_.PartCount(); ++part) {
        Check(patches->Add(RequiredInterface<IXMLSerialize>(CopyOfPart(part)).Get()));
        // One character for each part, in the order of the patches, so both lists must grow
        // together. The sum is a digit for kinds below ten.
        kinds += static_cast<char16_t>(u'0' + static_cast<int>(columns_.Kind(part)));
    }
    // Remembered, so that the caller's own choice is back in place after the two objects are
    // written.
    const VARIANT_BOOL leavesOutReferences = ToVariantBool(IsSet(data, kXmlNoSpatialReferenceOption));
    Check(data.PutProperty(kXmlNoSpatialReferenceOption, VARIANT_TRUE));  // one for all is enough
    Check(data.AddObject(u"Extent", static_cast<IEnvelope*>(extent.Get())));
    Check(data.AddObject(u"SurfacePatchArray", patches.Get()));
    Check(data.PutProperty(kXmlNoSpatialReferenceOption, leavesOutReferences));
    Check(data.AddString(kRingTypesElement, kinds.c_str()));
}

}  // namespace ZEPH
