// A point as bytes, as XML and as a point on a screen.

#include "geometry/base/Outlines.h"
#include "geometry/points/Point.h"
#include "geometry/segments/CurveDrawing.h"
#include "math/base/Envelopes.h"

namespace ZEPH {

// Shape buffers: type word, x, y, then Z, M and ID as far as the type word tells.

uint64_t Point::ShapeSize(uint32_t attributes) {
    return 20 + (attributes & kVertexZ ? 8 : 0) + (attributes & kVertexM ? 8 : 0) + (attributes & kVertexID ? 4 : 0);
}

ShapeSections Point::PutShape(ByteWriter& writer, uint32_t attributes, uint32_t exportFlags) const {
    writer.Put(ToShapeValue(Position().x, exportFlags));
    writer.Put(ToShapeValue(Position().y, exportFlags));
    ShapeSections sections;
    for (const VertexAttributeType type : kVertexAttributes) {
        if (!(attributes & type)) continue;
        sections.Begin(type, writer);
        if (type == kVertexID) writer.Put(ShownAttributes().id);
        else writer.Put(ToShapeValue(ValueOf(ShownAttributes(), type), exportFlags));
    }
    return sections;
}

// Only the general type takes modifiers, and only those of vertex attributes.
static bool IsPointShape(uint32_t word) {
    const bool hasOtherModifiers = word & ModifiersFor(kNoVertexAttribute);
    return kPointShapes.AttributesOf(word) || (KindOfShape(word) == kPointShapes.general && !hasOtherModifiers);
}

// A buffer that ends too early leaves the point empty, and aware of the attributes that were there.
HRESULT Point::ReadShapeEx(uint32_t, int64_t length, const uint8_t* buffer, int64_t* bytesRead) {
    if (!buffer) return E_POINTER;
    if (bytesRead) *bytesRead = 0;
    TakePosition(kEmptyPoint);
    if (length < 4) return E_INVALIDARG;
    return AtBoundary([&] {
        ByteReader reader({buffer, static_cast<size_t>(length)});
        if (const auto word = reader.Take<uint32_t>(); word != 0) {  // 0 stands for an empty shape of any kind
            const WKSPoint position{reader.TakeShapeValue(), reader.TakeShapeValue()};
            if (!reader.Good()) return E_INVALIDARG;
            const bool isPoint = IsPointShape(word);
            KeepAttributes(TakeAttributes(reader, isPoint ? kPointShapes.AttributesAnnouncedBy(word) : 0));
            lastWritten_ = {};
            if (!reader.Good()) {
                TakePosition(kEmptyPoint);
                return E_INVALIDARG;
            }
            position_ = position;
            empty_ = !HasValue(position.x);  // in this form x alone tells
            if (!isPoint) return Report<IZEPHShape>(kWrongGeometryKind);
        }
        if (bytesRead) *bytesRead = static_cast<int64_t>(reader.Position());
        return S_OK;
    });
}

// IWkb: byte order, type, x, y

static constexpr Failure kNoWkbPoint = GeneralFailure(481);

HRESULT Point::QueryWkbSize(uint32_t* size) { return Give(size, kWkbPointBytes); }

// An empty point is NaN, whatever coordinates it hides.
HRESULT Point::WriteWkb(uint32_t* size, uint8_t* buffer) {
    if (!size || !buffer) return E_POINTER;
    ByteWriter writer(buffer);
    PutWkbHead(writer, WkbType::Point);
    writer.Put(Position());
    return QueryWkbSize(size);
}

// Whatever is not marked as big-endian counts as little-endian.
HRESULT Point::ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) {
    if (!bytesRead || !buffer) return E_POINTER;
    *bytesRead = 0;
    ByteReader reader({buffer, kWkbPointBytes});
    reader.SwapBytes(reader.Take<uint8_t>() == kWkbBigEndian);
    if (WkbType{reader.Take<uint32_t>()} != WkbType::Point) return Report<IWkb>(kNoWkbPoint);
    KeepAttributes(kNoAttributes);
    position_ = reader.TakePoint();
    empty_ = !HasValue(position_.x);
    changed_ = true;
    return QueryWkbSize(bytesRead);
}

// IWin32Shape: one pair of integers

HRESULT Point::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer, VARIANT_BOOL,
                               VARIANT_BOOL*) {
    if (!size || !buffer) return E_POINTER;
    *size = 0;
    if (empty_) return S_OK;
    if (!*buffer) return E_POINTER;
    return AtBoundary([&] {
        DevicePoint point;
        PutOnDevice(display, {&position_, 1}, &point);
        return GiveDrawing(point, size, *buffer);
    });
}

// XML

void Point::WriteElements(IXMLSerializeData& data) const {
    const VertexAttributeRecord& values = ShownAttributes();
    Check(data.AddDouble(u"X", Position().x));
    Check(data.AddDouble(u"Y", Position().y));
    if (IsAwareOf(kVertexM)) Check(data.AddDouble(u"M", values.m == kNoData ? kNoValue : values.m));
    if (IsAwareOf(kVertexZ)) Check(data.AddDouble(u"Z", values.z));
    if (IsAwareOf(kVertexID)) Check(data.AddInteger(u"ID", values.id));
}

// A height or measure that is NaN counts as absent.
void Point::ReadElements(IXMLSerializeData& data) {
    const auto x = FindDouble(data, u"X"), y = FindDouble(data, u"Y");
    const double m = FindDouble(data, u"M").value_or(kNoValue), z = FindDouble(data, u"Z").value_or(kNoValue);
    const auto id = FindInteger(data, u"ID");
    const auto take = [&](VertexAttributeType type, double value) {
        Check(PutAware(type, VARIANT_TRUE));
        Check(PutVertexAttribute(type, value));
    };
    if (x || y) TakePosition({x.value_or(Position().x), y.value_or(Position().y)});
    if (HasValue(m)) take(kVertexM, m);
    if (HasValue(z)) take(kVertexZ, z);
    if (id) take(kVertexID, *id);
}

// Position and reference are read one after the other, and count together: a whole that holds the point would take the new
// position for one in the old reference.
template <class Read>
HRESULT Point::ReadAside(const Read& read) {
    return AtBoundary([&] {
        const auto image = Create<Point>(*this);  // in no whole
        const HRESULT result = read(*image);
        LeaveFor(image->reference_.Get());
        *this = *image;
        return result;
    });
}

HRESULT Point::Load(IStream* stream) {
    if (!holders_.IsHeld()) return ShapeStreamLayer::Load(stream);
    return ReadAside([=](Point& image) { return image.Load(stream); });
}
HRESULT Point::Deserialize(IXMLSerializeData* data) {
    if (!holders_.IsHeld()) return XmlLayer::Deserialize(data);
    return ReadAside([=](Point& image) { return image.Deserialize(data); });
}

// IYnkShape

HRESULT Point::CreateYnkShape(IUnknown* factory, const WKSEnvelope* clip, uint32_t, IUnknown*, IUnknown** shape) {
    return GiveMade(shape, [&]() -> ComPtr<IUnknown> {
        if (empty_ || (clip && !ZEPH::Contains(*clip, position_))) return nullptr;
        const WKSPointZ position[] = {PositionZ()};
        return OutlineOfPoints(factory, VertexArrays(position), IsAwareOf(kVertexZ));
    });
}

}  // namespace ZEPH
