// A multipoint as bytes, as XML and on a screen.

#include <cmath>

#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/base/Outlines.h"
#include "geometry/points/Point.h"
#include "geometry/formats/VertexBytes.h"
#include "math/base/Numbers.h"
#include "transform/CoordinateArrays.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

// Shape buffers: type word, extent, count, then the sections of the vertices

uint64_t Multipoint::ShapeSize(uint32_t attributes) const {
    // Type word 4, extent 32 and count 4.
    constexpr uint64_t kHeaderBytes = 40;
    return kHeaderBytes + SizeOfVertices(store_.Count(), attributes);
}

// The type word is counted in ShapeSize but not written here, so it has to be in the writer
// already. Empty points are still counted, since the count is that of the store.
ShapeSections Multipoint::PutShape(ByteWriter& writer, uint32_t attributes, uint32_t exportFlags) {
    // The ranges are needed only at the head of attribute sections, so without attributes the
    // summary is not asked for.
    const EnvelopeAttributeBlock ranges = attributes ? store_.Summary().ranges : EnvelopeAttributeBlock{};
    writer.Put(store_.Extent());
    writer.Put(static_cast<int32_t>(store_.Count()));
    return PutVertices(writer, store_.Vertices(), attributes, ranges, exportFlags);
}

// The box before the points is passed over: some writers leave it at zero, or as it was before a change.
static VertexArrays TakeMultipoint(ByteReader& reader, uint32_t attributes) {
    reader.TakeRectangle();
    const auto count = reader.Take<int32_t>();
    // This has to come before the cast below, which would turn -1 into an enormous count.
    if (count < 0) throw FailedCall{E_INVALIDARG};
    return TakeVertices(reader, static_cast<uint64_t>(count), attributes);
}

// An empty point adds nothing.
static VertexArrays TakeSinglePoint(ByteReader& reader, uint32_t attributes) {
    const double x = reader.TakeShapeValue(), y = reader.TakeShapeValue();
    // The attributes are read even when the point turns out to be empty, so that the reader ends
    // behind the whole record and a cut inside them is noticed.
    const VertexAttributeRecord values = TakeAttributes(reader, attributes);
    if (IsEmpty(WKSPoint{x, y})) return {};
    const VertexRecord vertex[] = {{x, y, values.z, values.m, values.id}};
    return VertexArrays(vertex);
}

// A damaged buffer leaves the multipoint empty.
HRESULT Multipoint::ReadShapeEx(uint32_t importFlags, int64_t length, const uint8_t* buffer, int64_t* bytesRead) {
    if (!buffer) return E_POINTER;
    if (bytesRead) *bytesRead = 0;
    return AtBoundary([&] {
        // Points and awareness go before the buffer is looked at, so that each return below leaves
        // no old points behind.
        Check(SetEmpty());
        store_.PutAwareness(0);
        // The type word alone takes four bytes. A negative length ends here too, before it is cast
        // to an unsigned size.
        if (length < 4) return E_INVALIDARG;
        ByteReader reader({buffer, static_cast<size_t>(length)});
        const auto word = reader.Take<uint32_t>();
        if (KindOfShape(word) == 0) return S_OK;  // an empty shape of any kind
        const bool isPoint = kPointShapes.Includes(word);
        if (!isPoint && !kMultipointShapes.Includes(word)) return Report<IZEPHShape>(kWrongGeometryKind);

        const uint32_t attributes = (isPoint ? kPointShapes : kMultipointShapes).AttributesAnnouncedBy(word);
        store_.PutAwareness(attributes);
        VertexArrays points = isPoint ? TakeSinglePoint(reader, attributes) : TakeMultipoint(reader, attributes);
        // The reader is asked once, after everything has been taken, and the points reach the
        // store only if it never ran short.
        if (!reader.Good()) return E_INVALIDARG;
        store_.Assign(std::move(points));
        // The buffer does not say whether its points are simple, so the caller's flag decides
        // whether that is left open or assumed.
        simplicity_ = importFlags & ShapeImportNotSimple ? Simplicity::Unknown : Simplicity::Assumed;
        if (bytesRead) *bytesRead = static_cast<int64_t>(reader.Position());
        return S_OK;
    });
}

// IWkb: byte order, type and count, then each point as a record of its own

static constexpr uint32_t kWkbHeaderBytes = kWkbHeadBytes + 4;
static constexpr Failure kNoWkbPoints = InvalidArgument(378);

HRESULT Multipoint::QueryWkbSize(uint32_t* size) {
    // Computed in 64 bits, so that a size too large for the result is noticed instead of wrapping
    // round. Two points need 9 + 2 * 21 = 51 bytes.
    const uint64_t needed = kWkbHeaderBytes + uint64_t{kWkbPointBytes} * store_.Count();
    return needed > UINT32_MAX ? E_FAIL : Give(size, static_cast<uint32_t>(needed));
}

HRESULT Multipoint::WriteWkb(uint32_t* size, uint8_t* buffer) {
    if (!size || !buffer) return E_POINTER;
    return Done([&] {
        // The size is settled first, so one that does not fit fails before a byte is written. The
        // buffer must have room for what QueryWkbSize gives; the value that comes in through size
        // is not read.
        Check(QueryWkbSize(size));
        ByteWriter writer(buffer);
        PutWkbHead(writer, WkbType::Multipoint);
        writer.Put(static_cast<uint32_t>(store_.Count()));
        PutWkbPoints(writer, store_.Vertices());
    });
}

// The record of a single point will do too. Awareness stays.
HRESULT Multipoint::ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) {
    if (!bytesRead || !buffer) return E_POINTER;
    return AtBoundary([&] {
        // Empties the multipoint but keeps awareness and spatial reference, so a read that fails
        // further down leaves no points.
        BeginAnew(Awareness(), reference_.Get());
        ByteReader header({buffer, kWkbHeaderBytes});
        const bool isList = TakeWkbHead(header) == WkbType::Multipoint;
        // In a list the point records begin behind the head and the count. A single point is
        // itself such a record, so it is read again from its own head at 0.
        const uint64_t count = isList ? header.Take<uint32_t>() : 1, start = isList ? kWkbHeaderBytes : 0;
        const uint64_t size = start + count * kWkbPointBytes;
        // The number of bytes read has to fit into 32 bits. The product above is taken in 64 bits,
        // where even the largest count does not overflow.
        if (size > UINT32_MAX) return E_INVALIDARG;
        auto vertices = TakeWkbPoints(buffer + start, static_cast<size_t>(count));
        if (!vertices) return Report<IWkb>(kNoWkbPoints);
        store_.Assign(std::move(*vertices));
        return Give(bytesRead, static_cast<uint32_t>(size));
    });
}

// IWin32Shape: a record of all points, and one that ends the list

// x and y of each point in turn.
static std::vector<int32_t> OnDevice(std::span<const WKSPoint> positions, ITransformation* display) {
    std::vector<int32_t> device(2 * positions.size());
    if (display) {
        RequirePlane(*display);
        // The transformation counts points, not coordinates, and sees the positions as one run of
        // doubles. That needs WKSPoint to be x followed by y with nothing else in it.
        const auto count = static_cast<int32_t>(positions.size());
        Check(
            display->TransformToDevicePoints(TransformDirection::Forward, count, &positions.data()->x, device.data()));
        return device;
    }
    // Without a transformation the coordinates already count as device units and are rounded to
    // the nearest, halves away from zero: 2.5 becomes 3 and -2.5 becomes -3.
    for (size_t i = 0; i < positions.size(); ++i) {
        device[2 * i] = ToInt32(std::round(positions[i].x));
        device[2 * i + 1] = ToInt32(std::round(positions[i].y));
    }
    return device;
}

HRESULT Multipoint::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer,
                                    VARIANT_BOOL, VARIANT_BOOL*) {
    static constexpr uint32_t kPoints = 12, kEnd = 13;
    if (!size || !buffer) return E_POINTER;
    *size = 0;
    // Without points the size is 0 and the buffer is not needed, so this comes before the check of
    // the buffer.
    if (store_.Count() == 0) return S_OK;
    if (!*buffer) return E_INVALIDARG;
    // Kind and count take 8 bytes and each point another 8. Three points give a size of 32 while
    // 36 bytes are written, so the buffer needs room for four more than the size tells.
    const uint64_t counted = 8 + 8 * uint64_t{store_.Count()};  // without the end
    if (counted > UINT32_MAX) return E_FAIL;
    return Done([&] {
        // The coordinates are made before the first byte is written, so a transformation that
        // fails leaves the buffer untouched and the size at 0.
        const std::vector<int32_t> device = OnDevice(store_.Vertices().positions, display);
        ByteWriter writer(*buffer);
        writer.Put(kPoints);
        writer.Put(static_cast<uint32_t>(store_.Count()));
        for (const int32_t coordinate : device) writer.Put(coordinate);
        writer.Put(kEnd);
        *size = static_cast<uint32_t>(counted);
    });
}

// XML

static constexpr struct {
    // Writing and reading both go through this table, so an element added here takes part in both.
    const char16_t* name;
    VertexAttributeType type;
} kAwarenessElements[] = {{u"HasID", kVertexID}, {u"HasZ", kVertexZ}, {u"HasM", kVertexM}};

void Multipoint::WriteElements(IXMLSerializeData& data) {
    for (const auto& [name, type] : kAwarenessElements) Check(data.AddBoolean(name, ToVariantBool(IsAwareOf(type))));
    const auto extent = Create<Envelope>();
    Check(QueryEnvelope(extent.Get()));
    const auto points = PointArrayOf(store_);

    // One reference for all is enough.
    const VARIANT_BOOL leavesOutReferences = ToVariantBool(IsSet(data, kXmlNoSpatialReferenceOption));
    // Set only while the nested objects are written; the value from before is put back after them,
    // so that the caller's own setting holds for what follows.
    Check(data.PutProperty(kXmlNoSpatialReferenceOption, VARIANT_TRUE));
    Check(data.AddObject(u"Extent", static_cast<IEnvelope*>(extent.Get())));
    Check(data.AddObject(u"PointArray", points.Get()));
    Check(data.PutProperty(kXmlNoSpatialReferenceOption, leavesOutReferences));
}

// Nothing stays of the points before.
void Multipoint::ReadElements(IXMLSerializeData& data) {
    // Awareness starts from nothing and gains a bit for each element that is true; a missing
    // element counts as false. The spatial reference stays. The Extent element is not read.
    BeginAnew(0, reference_.Get());
    for (const auto& [name, type] : kAwarenessElements) {
        if (FindBoolean(data, name).value_or(false)) store_.PutAwareness(Awareness() | type);
    }
    // Without a point array the multipoint simply stays empty, but a nested object of another kind
    // is a failure.
    if (const auto nested = FindNested(data, u"PointArray", u"ArrayOfPoint")) {
        const auto array = Query<IPointArray>(*nested);
        if (!array) throw FailedCall{Report<IXMLSerialize>(kNoPointArray)};
        store_.Assign(VerticesIn(*array));
    }
}

// IYnkShape

HRESULT Multipoint::CreateYnkShape(IUnknown* factory, const WKSEnvelope* clip, uint32_t, IUnknown*, IUnknown** shape) {
    return GiveMade(shape, [&]() -> ComPtr<IUnknown> {
        // The clip decides only whether there is an outline at all. Once the extent meets it, all
        // points are handed on, including those outside the clip.
        if (store_.Count() == 0 || (clip && !Intersects(*clip, store_.Extent()))) return nullptr;
        return OutlineOfPoints(factory, store_.Vertices(), IsAwareOf(kVertexZ));
    });
}

}  // namespace ZEPH
