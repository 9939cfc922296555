// An envelope as bytes, as XML and on a screen. In the binary forms others know it is a polygon: a ring of its corners.

#include <algorithm>
#include <array>

#include "geometry/points/Envelope.h"
#include "geometry/base/Outlines.h"
#include "geometry/segments/CurveDrawing.h"
#include "platform/foundation/Persistence.h"

namespace ZEPH {

// Shape buffers: type, rectangle, counts of parts and points, start of the part, corners, then for Z and for M the
// range and the values of the corners, which take turns. An empty envelope has neither part nor points.

static constexpr int32_t kCorners = 5;
static constexpr uint32_t kHeaderBytes = 44, kRingBytes = 4 + kCorners * 16;
static constexpr uint32_t kRangeBytes = 16, kCornerValueBytes = kCorners * 8;
static constexpr VertexAttributeType kRangeTypes[] = {kVertexZ, kVertexM};

static uint32_t SizeOfShape(uint32_t attributes, bool empty) {
    const uint32_t sections = (attributes & kVertexZ ? 1 : 0) + (attributes & kVertexM ? 1 : 0);
    return kHeaderBytes + (empty ? 0 : kRingBytes) + sections * (kRangeBytes + (empty ? 0 : kCornerValueBytes));
}

// Awareness of IDs can only come with a whole block of ranges, and has no form.
uint64_t Envelope::ShapeSize(uint32_t attributes) const {
    if (attributes & kVertexID) throw FailedCall{E_FAIL};
    return SizeOfShape(attributes, Empty());
}

ShapeSections Envelope::PutShape(ByteWriter& writer, uint32_t attributes, uint32_t exportFlags) const {
    const int32_t parts = Empty() ? 0 : 1, points = parts * kCorners;
    writer.Put(rectangle_);
    writer.Put(parts);
    writer.Put(points);
    if (parts > 0) writer.Put(int32_t{0});
    for (int i = 0; i < points; ++i) writer.Put(CornerRing(rectangle_)[i]);
    ShapeSections sections;
    for (const VertexAttributeType type : kRangeTypes) {
        if (!(attributes & type)) continue;
        const double ends[] = {ToShapeValue(Range(type).min, exportFlags), ToShapeValue(Range(type).max, exportFlags)};
        sections.Begin(type, writer);
        for (const double end : ends) writer.Put(end);
        for (int i = 0; i < points; ++i) writer.Put(ends[i % 2]);
    }
    return sections;
}

// IZEPHShape to IZEPHShape3

// The flags of the type word play no part: an envelope gives all that it has.
HRESULT Envelope::QueryShapeSizeForType(uint32_t, uint32_t* size) {
    return QueryShapeSizeWithFlags(ShapeExportDefaults, size);
}
HRESULT Envelope::WriteShapeForType(uint32_t, VARIANT_BOOL replaceNaN, uint32_t* size, uint8_t* buffer) {
    return WriteShapeWithFlags(replaceNaN ? ShapeExportDefaults : ShapeExportKeepNaN, size, buffer);
}

// Enough whether the envelope is empty or not.
HRESULT Envelope::QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) {
    return Give(size, SizeOfShape(ExportedAttributes(exportFlags), false));
}

static ValueRange TakeRangeOfSection(ByteReader& reader, int32_t points) {
    const ValueRange range{reader.TakeShapeValue(), reader.TakeShapeValue()};
    reader.Skip(uint64_t{8} * points);
    return range;
}

// Any polygon will do: its header has the extent. One without attributes leaves the awareness as it is.
HRESULT Envelope::ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) {
    if (bytesRead) *bytesRead = 0;
    if (!buffer) return E_INVALIDARG;
    if (importFlags & kUnknownImportFlags) return Report<IZEPHShape2>(kInvalidImportFlags);
    MakeEmpty();
    if (length < kHeaderBytes) return E_INVALIDARG;
    ByteReader reader({buffer, static_cast<size_t>(length)});
    const auto attributes = kPolygonShapes.AttributesOf(reader.Take<uint32_t>());
    if (!attributes) return Report<IZEPHShape>(kWrongGeometryKind);
    const WKSEnvelope rectangle = reader.TakeRectangle();
    const auto parts = reader.Take<int32_t>(), points = reader.Take<int32_t>();
    if (parts < 0 || points < 0) return E_INVALIDARG;
    reader.Skip(uint64_t{4} * parts + uint64_t{16} * points);
    const ValueRange z = *attributes & kVertexZ ? TakeRangeOfSection(reader, points) : ValueRange{};
    const ValueRange m = *attributes & kVertexM ? TakeRangeOfSection(reader, points) : ValueRange{};
    if (!reader.Good()) return E_INVALIDARG;
    return AtBoundary([&] {
        if (parts == 0) ranges_.reset();
        TakeRanges(*attributes, z, m);
        if (parts > 0) rectangle_ = rectangle;
        if (bytesRead) *bytesRead = static_cast<int64_t>(reader.Position());
        return S_OK;
    });
}

// As a buffer or a stream brings them. Without any awareness, what the envelope has stays.
void Envelope::TakeRanges(uint32_t awareness, ValueRange z, ValueRange m) {
    if (awareness) Check(PutAttributeAwareness(awareness));
    if (awareness & kVertexZ) KeepRange(kVertexZ, z);
    if (awareness & kVertexM) KeepRange(kVertexM, m);
}

// IWkb: byte order, type, one ring, five points

static constexpr uint32_t kRings = 1, kWkbSize = kWkbHeadBytes + 8 + kCorners * sizeof(WKSPoint);

HRESULT Envelope::QueryWkbSize(uint32_t* size) { return Give(size, kWkbSize); }

HRESULT Envelope::WriteWkb(uint32_t* size, uint8_t* buffer) {
    if (!size || !buffer) return E_POINTER;
    ByteWriter writer(buffer);
    PutWkbHead(writer, WkbType::Polygon);
    writer.Put(kRings);
    writer.Put(kCorners);
    for (const WKSPoint& corner : CornerRing(rectangle_)) writer.Put(corner);
    return QueryWkbSize(size);
}

// Only as many points as an envelope writes: the length of the buffer is not known.
HRESULT Envelope::ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) {
    if (!bytesRead || !buffer) return E_POINTER;
    *bytesRead = 0;
    ByteReader reader({buffer, kWkbSize});
    const bool fits = TakeWkbHead(reader) == WkbType::Polygon && reader.Take<uint32_t>() == kRings &&
                      reader.Take<int32_t>() == kCorners;
    if (!fits) return Report<IWkb>(kWrongGeometryKind);
    WKSPoint corners[kCorners];
    for (WKSPoint& corner : corners) corner = reader.TakePoint();
    rectangle_ = EnvelopeOf(corners);
    return QueryWkbSize(bytesRead);
}

// IWin32Shape: a record of the rectangle, and one that ends the list

static std::array<int32_t, 4> SidesOnDevice(const WKSEnvelope& rectangle, ITransformation* display) {
    const WKSPoint corners[] = {{rectangle.xMin, rectangle.yMin}, {rectangle.xMax, rectangle.yMax}};
    DevicePoint images[2];
    PutOnDevice(display, corners, images);
    const auto& [a, b] = images;  // a display may well mirror
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

HRESULT Envelope::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer, VARIANT_BOOL,
                                  VARIANT_BOOL*) {
    static constexpr uint32_t kRectangle = 9, kEnd = 13;
    if (!size || !buffer || !*buffer) return E_POINTER;
    *size = 0;
    return AtBoundary([&] {
        ByteWriter writer(*buffer);
        if (!Empty()) {
            writer.Put(kRectangle);
            for (const int32_t side : SidesOnDevice(rectangle_, display)) writer.Put(side);
        }
        writer.Put(kEnd);
        return Give(size, static_cast<uint32_t>(writer.Position()));
    });
}

// IPersistStream: version, rectangle, awareness, the ranges of M and Z, the spatial reference

static constexpr int16_t kStreamVersion = 3;

HRESULT Envelope::Save(IStream* stream, int32_t) {
    return SaveWhole(stream, [&] {
        const uint32_t awareness = Awareness();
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
        const auto rectangle = Read<WKSEnvelope>(*stream);
        const uint32_t awareness = version == 1 ? 0 : Read<uint32_t>(*stream);
        const auto m = awareness & kVertexM ? Read<ValueRange>(*stream) : ValueRange{};
        const auto z = awareness & kVertexZ ? Read<ValueRange>(*stream) : ValueRange{};
        const auto reference = version == kStreamVersion ? LoadObject<ISpatialReference>(*stream) : reference_;
        if (version == 1) ranges_.reset();
        TakeRanges(awareness, z, m);
        rectangle_ = rectangle;
        return PutSpatialReference(reference.Get());
    });
}

// XML

static constexpr struct {
    const char16_t* name;
    double WKSEnvelope::*side;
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

void Envelope::WriteElements(IXMLSerializeData& data) const {
    for (const auto& [name, side] : kSides) Check(data.AddDouble(name, rectangle_.*side));
    for (const auto& [type, min, max] : kRanges) {
        if (!IsAwareOf(type)) continue;
        Check(data.AddDouble(min, Range(type).min));
        Check(data.AddDouble(max, Range(type).max));
    }
}

// A side that is NaN empties the envelope; an upper end that is NaN ends its awareness.
void Envelope::ReadElements(IXMLSerializeData& data) {
    WKSEnvelope rectangle = rectangle_;
    bool isEmpty = false;
    for (const auto& [name, side] : kSides) {
        const auto value = FindDouble(data, name);
        if (value) rectangle.*side = *value;
        if (value && !HasValue(*value)) isEmpty = true;
    }
    if (isEmpty) MakeEmpty();
    else rectangle_ = rectangle;
    for (const auto& [type, min, max] : kRanges) {
        const auto low = FindDouble(data, min), high = FindDouble(data, max);
        if (low && HasValue(*low)) {
            Check(PutAware(type, VARIANT_TRUE));
            Check(PutLow(type, *low));
        }
        if (high) Check(HasValue(*high) ? PutHigh(type, *high) : PutAware(type, VARIANT_FALSE));
    }
}

// IYnkShape

HRESULT Envelope::CreateYnkShape(IUnknown* factory, const WKSEnvelope* clip, uint32_t reserve, IUnknown* allocator,
                                 IUnknown** shape) {
    return GiveMade(shape, [&]() -> ComPtr<IUnknown> {
        if (Empty() || (clip && !Intersects(*clip, Normalized(rectangle_)))) return nullptr;
        return OutlineOfRectangle(factory, rectangle_, reserve, allocator);
    });
}

}  // namespace ZEPH
