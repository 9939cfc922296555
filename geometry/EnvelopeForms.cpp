// An envelope as bytes, as XML and on a screen. In the binary forms others know it is a polygon: a ring of its corners.

#include <algorithm>
#include <utility>

#include "geometry/Envelope.h"
#include "platform/foundation/Numbers.h"
#include "platform/foundation/Persistence.h"
#include "zeph/Transformations.h"

namespace ZEPH {

// Shape buffers: type, rectangle, counts of parts and points, start of the part, corners, then for Z and for M the
// range and the values of the corners, which take turns. An empty envelope has neither part nor points.

static constexpr int32_t kCorners = 5;
// The header is 4 bytes of type, 32 of rectangle and two counts of 4. The ring is one part start
// and five corners of 16 bytes, 84 in all.
static constexpr uint32_t kHeaderBytes = 44, kRingBytes = 4 + kCorners * 16;
static constexpr uint32_t kRangeBytes = 16, kCornerValueBytes = kCorners * 8;

// The modifiers sit in the top byte of the type word, and the shift brings them down to the vertex
// flags. An attribute is exported if the flags allow it and the envelope has it; others than Z and
// M are left out.
static uint32_t ExportedAttributes(const EnvelopeAttributeBlock& ranges, uint32_t exportFlags) {
    return AllowedModifiers(exportFlags) >> 24 & ranges.low.presence & (kVertexZ | kVertexM);
}

// A plain envelope takes 44 + 84 = 128 bytes, and Z and M add 16 + 40 = 56 each, 240 together. An
// empty one takes 44, and 16 more for each range.
static uint32_t ShapeSizeFor(uint32_t attributes, bool empty) {
    const uint32_t sections = (attributes & kVertexZ ? 1 : 0) + (attributes & kVertexM ? 1 : 0);
    return kHeaderBytes + (empty ? 0 : kRingBytes) + sections * (kRangeBytes + (empty ? 0 : kCornerValueBytes));
}

// IZEPHShape to IZEPHShape3

HRESULT Envelope::QueryShapeType(uint32_t* type, uint32_t* modifiers) {
    // The type follows the offsets left by the last WriteShapeEx, not the present ranges, so it
    // describes the buffer written last.
    if (!type || !modifiers) return E_POINTER;
    *type = kPolygonShapes.WordFor((zOffset_ != -1 ? kVertexZ : 0u) | (mOffset_ != -1 ? kVertexM : 0u));
    *modifiers = 0;
    return S_OK;
}

// The flags of the type word play no part: an envelope gives all that it has.
HRESULT Envelope::WriteShapeForType(uint32_t, VARIANT_BOOL replaceNaN, uint32_t* size, uint8_t* buffer) {
    return WriteShapeWithFlags(replaceNaN ? ShapeExportDefaults : ShapeExportKeepNaN, size, buffer);
}

HRESULT Envelope::QueryModifierOffset(uint32_t modifier, int32_t* offset) {
    if (!offset) return E_POINTER;
    *offset = -1;
    // Modifiers live in the top byte alone. M must be asked for by itself: if both flags are set,
    // the answer is the offset of Z.
    if (modifier & 0xFFFFFF) return Report<IZEPHShape>(kInvalidModifier);
    if (modifier & (ShapeHasZs | ShapeHasMs)) *offset = modifier == ShapeHasMs ? mOffset_ : zOffset_;
    return S_OK;
}

HRESULT Envelope::QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) {
    // Counts the ring even if the envelope is empty, so the answer is an upper bound then;
    // WriteShapeEx needs less.
    return Give(size, ShapeSizeFor(ExportedAttributes(Ranges(), exportFlags), false));
}

HRESULT Envelope::WriteShapeEx(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) {
    if (written) *written = 0;
    if (length < 0 || (!buffer && length > 0)) return E_INVALIDARG;
    if (exportFlags & kUnknownExportFlags) return Report<IZEPHShape2>(kInvalidExportFlags);
    const uint32_t attributes = ExportedAttributes(Ranges(), exportFlags);
    const uint32_t size = ShapeSizeFor(attributes, Empty());
    // A null buffer of length 0 ends up here and is a question for the size, answered with S_OK. A
    // real buffer that is too short is an error.
    if (length < size) {
        if (length >= 4) ByteWriter(buffer).Put(uint32_t{0});   // what is there reads as no shape
        if (buffer) return E_INVALIDARG;
        if (written) *written = size;
        return S_OK;
    }
    ByteWriter writer(buffer);
    writer.Put(kPolygonShapes.WordFor(attributes));
    for (const double side : {rectangle_.xMin, rectangle_.yMin, rectangle_.xMax, rectangle_.yMax}) writer.Put(side);
    // The number of parts: 1, or 0 for an empty envelope.
    writer.Put(int32_t{!Empty()});
    writer.Put(Empty() ? 0 : kCorners);
    if (!Empty()) {
        // The only part starts at point 0.
        writer.Put(int32_t{0});
        for (const WKSPoint& corner : CornerRing(rectangle_)) {
            writer.Put(corner.x);
            writer.Put(corner.y);
        }
    }
    // Offset of the first section: 128, or 44 if the envelope is empty.
    int32_t at = static_cast<int32_t>(ShapeSizeFor(0, Empty()));
    const auto section = [&](VertexAttributeType type) {
        if (!(attributes & type)) return -1;
        const double ends[] = {ToShapeValue(Range(type).min, exportFlags), ToShapeValue(Range(type).max, exportFlags)};
        writer.Put(ends[0]);
        writer.Put(ends[1]);
        // The corners take turns between both ends: a range from 5 to 9 is written as 5, 9, 5, 9,
        // 5.
        for (int i = 0; !Empty() && i < kCorners; ++i) writer.Put(ends[i & 1]);
        // Returns where this section starts and moves on to the next. With both attributes, Z is
        // at 128 and M at 184; with M alone, M is at 128.
        return std::exchange(at, at + static_cast<int32_t>(ShapeSizeFor(type, Empty()) - ShapeSizeFor(0, Empty())));
    };
    // Z must come before M, because each call appends its bytes to the writer.
    zOffset_ = section(kVertexZ);
    mOffset_ = section(kVertexM);
    if (written) *written = size;
    return S_OK;
}

// Any polygon will do: its header has the extent.
HRESULT Envelope::ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) {
    if (bytesRead) *bytesRead = 0;
    if (!buffer) return E_INVALIDARG;
    if (importFlags & 0x7FFFFCF8) return Report<IZEPHShape2>(kInvalidImportFlags);
    // Done before the length is looked at, so a buffer refused from here on leaves the envelope
    // empty.
    SetEmpty();
    if (length < kHeaderBytes) return E_INVALIDARG;
    ByteReader reader({buffer, static_cast<size_t>(length)});
    const auto attributes = kPolygonShapes.AttributesOf(reader.Take<uint32_t>());
    if (!attributes) return Report<IZEPHShape>(kWrongGeometryKind);
    const auto xMin = reader.Take<double>(), yMin = reader.Take<double>();
    const auto xMax = reader.Take<double>(), yMax = reader.Take<double>();
    const auto parts = reader.Take<int32_t>(), points = reader.Take<int32_t>();
    // Negative counts must go before the multiplication below, where they would turn into huge
    // unsigned numbers.
    if (parts < 0 || points < 0) return E_INVALIDARG;
    // Part starts and points are passed over unread. The sums are done in 64 bits, since 16 bytes
    // times 200 million points no longer fit into 32.
    reader.Skip(uint64_t{4} * parts + uint64_t{16} * points);
    ValueRange ranges[2];
    const VertexAttributeType types[] = {kVertexZ, kVertexM};
    for (int i = 0; i < 2; ++i) {
        if (!(*attributes & types[i])) continue;
        ranges[i].min = FromShapeValue(reader.Take<double>());
        ranges[i].max = FromShapeValue(reader.Take<double>());
        reader.Skip(uint64_t{8} * points);
    }
    // Asked once for all that was taken and skipped, and before the envelope gets any of it.
    if (!reader.Good()) return E_INVALIDARG;
    return AtBoundary([&] {
        // A shape without parts drops the old ranges. One that has parts but neither Z nor M
        // leaves the awareness that SetEmpty kept.
        if (parts == 0) DropAttributeBlock();
        if (*attributes) Check(PutAttributeAwareness(*attributes));
        for (int i = 0; i < 2; ++i) {
            if (*attributes & types[i]) Check(PutRange(types[i], ranges[i]));
        }
        if (parts > 0) rectangle_ = {xMin, yMin, xMax, yMax};
        // The position includes what was skipped, so a caller can go on reading behind the
        // polygon.
        if (bytesRead) *bytesRead = static_cast<int64_t>(reader.Position());
        return S_OK;
    });
}

// IWkb: byte order, type, one ring, five points

static constexpr uint32_t kWkbPolygon = 3, kWkbSize = 13 + kCorners * 16;

// 93 bytes: one for the byte order, three words of 4 and five points of 16. An empty envelope
// takes as many, since WriteWkb makes no exception for it.
HRESULT Envelope::QueryWkbSize(uint32_t* size) { return Give(size, kWkbSize); }

HRESULT Envelope::WriteWkb(uint32_t* size, uint8_t* buffer) {
    if (!size || !buffer) return E_POINTER;
    ByteWriter writer(buffer);
    // In WKB, 1 announces the least significant byte first. ReadWkb asks for swapping when it
    // finds 0.
    writer.Put(uint8_t{1});
    for (const uint32_t word : {kWkbPolygon, uint32_t{1}, uint32_t{kCorners}}) writer.Put(word);
    for (const WKSPoint& corner : CornerRing(rectangle_)) {
        writer.Put(corner.x);
        writer.Put(corner.y);
    }
    *size = kWkbSize;
    return S_OK;
}

// Only as many points as an envelope writes: the length of the buffer is not known.
HRESULT Envelope::ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) {
    if (!bytesRead || !buffer) return E_POINTER;
    *bytesRead = 0;
    // The caller must have 93 readable bytes here.
    ByteReader reader({buffer, kWkbSize});
    reader.SwapBytes(reader.Take<uint8_t>() == 0);
    // Anything but a polygon with one ring of five points is refused before a corner is read.
    for (const uint32_t word : {kWkbPolygon, uint32_t{1}, uint32_t{kCorners}}) {
        if (reader.Take<uint32_t>() != word) return Report<IWkb>(kWrongGeometryKind);
    }
    WKSPoint corners[kCorners];
    for (WKSPoint& corner : corners) {
        corner.x = reader.Take<double>();
        corner.y = reader.Take<double>();
    }
    *bytesRead = kWkbSize;
    // Takes the extent of the points, so the ring may start at any corner and run either way.
    // Ranges and spatial reference stay.
    return DefineFromWKSPoints(kCorners, corners);
}

// IWin32Shape: a record of the rectangle, and one that ends the list

HRESULT Envelope::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer, VARIANT_BOOL,
                                  VARIANT_BOOL*) {
    static constexpr uint32_t kRectangle = 9, kEnd = 13;
    if (!size || !buffer || !*buffer) return E_POINTER;
    *size = 0;
    // The buffer needs room for 24 bytes: 20 for the rectangle and 4 for the end. An empty
    // envelope writes the end alone.
    ByteWriter writer(*buffer);
    if (!Empty()) {
        const double corners[] = {rectangle_.xMin, rectangle_.yMin, rectangle_.xMax, rectangle_.yMax};
        int32_t device[4];
        // Without a display the coordinates themselves serve as device units; with one, they are
        // overwritten below.
        std::transform(corners, corners + 4, device, ToInt32);
        if (display) {
            const HRESULT result = display->TransformToDevicePoints(TransformDirection::Forward, 2, corners, device);
            if (Failed(result)) return result;
            // A display whose y runs downwards turns the lower side into the larger number: 500
            // and 100 become 100 and 500.
            if (device[0] > device[2]) std::swap(device[0], device[2]);
            if (device[1] > device[3]) std::swap(device[1], device[3]);
        }
        writer.Put(kRectangle);
        for (const int32_t side : device) writer.Put(side);
        *size = 4 + sizeof device;
    }
    writer.Put(kEnd);
    *size += 4;
    return S_OK;
}

// IPersistStream: version, rectangle, awareness, the ranges of M and Z, the spatial reference

static constexpr int16_t kStreamVersion = 3;

HRESULT Envelope::Save(IStream* stream, int32_t) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        const int32_t awareness = Ranges().low.presence;
        // Load reads in this very order, with M before Z, the reverse of the shape buffers. A
        // change here needs a new version and a branch there.
        Write(*stream, kStreamVersion);
        Write(*stream, rectangle_);
        Write(*stream, awareness);
        if (awareness & kVertexM) Write(*stream, Range(kVertexM));
        if (awareness & kVertexZ) Write(*stream, Range(kVertexZ));
        SaveObject(*stream, reference_.Get());
        return S_OK;
    });
}

// Version 1 knew no ranges, and only version 3 has a spatial reference; otherwise the envelope keeps its own.
HRESULT Envelope::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        const auto version = Read<int16_t>(*stream);
        if (version > kStreamVersion) return Report<IPersistStream>(kStreamTooNew);
        // All parts are read into locals first, so a stream that breaks off leaves the envelope as
        // it was. Version 1 ends after the rectangle, version 2 after the ranges.
        const auto rectangle = Read<WKSEnvelope>(*stream);
        const uint32_t awareness = version == 1 ? 0 : Read<uint32_t>(*stream);
        const auto m = awareness & kVertexM ? Read<ValueRange>(*stream) : ValueRange{};
        const auto z = awareness & kVertexZ ? Read<ValueRange>(*stream) : ValueRange{};
        const auto reference = version == kStreamVersion ? LoadObject<ISpatialReference>(*stream) : reference_;
        if (version == 1) DropAttributeBlock();
        if (awareness) Check(PutAttributeAwareness(awareness));
        if (awareness & kVertexM) Check(PutRange(kVertexM, m));
        if (awareness & kVertexZ) Check(PutRange(kVertexZ, z));
        rectangle_ = rectangle;
        return PutSpatialReference(reference.Get());
    });
}

HRESULT Envelope::GetSizeMax(uint64_t* size) { return Give(size, 34); }

// XML

static constexpr struct {
    // Writing and reading both go through this table, so a name stays tied to the same side.
    const char16_t* name;
    double WKSEnvelope::* side;
} kSides[] = {
    {u"XMin", &WKSEnvelope::xMin},
    {u"YMin", &WKSEnvelope::yMin},
    {u"XMax", &WKSEnvelope::xMax},
    {u"YMax", &WKSEnvelope::yMax},
};

static constexpr struct {
    VertexAttributeType type;
    const char16_t *min, *max;
} kRanges[] = {{kVertexZ, u"ZMin", u"ZMax"}, {kVertexM, u"MMin", u"MMax"}};

void Envelope::WriteElements(IXMLSerializeData& data) {
    for (const auto& [name, side] : kSides) Check(data.AddDouble(name, rectangle_.*side));
    for (const auto& [type, min, max] : kRanges) {
        // Absent elements stand for missing awareness; no placeholder is written.
        if (!IsAwareOf(type)) continue;
        Check(data.AddDouble(min, Range(type).min));
        Check(data.AddDouble(max, Range(type).max));
    }
}

void Envelope::ReadElements(IXMLSerializeData& data) {
    WKSEnvelope rectangle = rectangle_;
    // A side that is not found keeps its present value: XMax = 20 alone turns 0, 0, 10, 10 into 0,
    // 0, 20, 10.
    for (const auto& [name, side] : kSides) rectangle.*side = FindDouble(data, name).value_or(rectangle_.*side);
    // Judged after all four sides are in, because a half-read rectangle could look empty.
    if (ZEPH::IsEmpty(rectangle)) SetEmpty();
    else rectangle_ = rectangle;
    for (const auto& [type, min, max] : kRanges) {
        const auto low = FindDouble(data, min), high = FindDouble(data, max);
        if (low && HasValue(*low)) {
            Check(PutAware(type, VARIANT_TRUE));
            Check(PutLow(type, *low));
        }
        // An upper end that is there but has no value switches awareness off, even if the lower
        // end has just switched it on. A missing element changes nothing.
        if (high) Check(HasValue(*high) ? PutHigh(type, *high) : PutAware(type, VARIANT_FALSE));
    }
}

// IYnkShape

HRESULT Envelope::CreateYnkShape(IUnknown*, const WKSEnvelope* clip, uint32_t, IUnknown*, IUnknown** shape) {
    if (!shape) return E_POINTER;
    *shape = nullptr;
    // With nothing to draw, the call succeeds and the shape stays null, so callers must test the
    // pointer as well as the result.
    const bool nothing = Empty() || (clip && !Intersects(*clip, rectangle_));
    return nothing ? S_OK : E_NOTIMPL;   // no factory is known whose shapes take paths
}

}  // namespace ZEPH
