#include "geometry/points/Point.h"

#include "math/lines/VertexAttributes.h"
#include "math/base/Numbers.h"
#include "math/base/Points.h"
#include "runtime/ClassTable.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

const ClassRow kPointClass = RowOf<Point>();

// Life

// Whether a point has a reason to spend memory on the record.
static bool TellsAnything(const VertexAttributeRecord& attributes) {
    return attributes.presence || AttributesWithValues(attributes);
}

Point::Point() = default;
Point::~Point() = default;

Point::Point(const WKSPoint& p, ISpatialReference* reference) : position_(p), empty_(ZEPH::IsEmpty(p)) {
    reference_ = Query<ISpatialReference2>(reference);
}

Point::Point(const WKSPoint& p, const VertexAttributeRecord& attributes, ISpatialReference* reference)
    : Point(p, reference) {
    KeepAttributes(attributes);
}

Point::Point(const Point& other) : Point() {
    *this = other;
    changed_ = false;
}

Point& Point::operator=(const Point& other) {
    if (this == &other) return *this;
    KeepAttributes(other.Attributes());  // first, as nothing else can fail
    position_ = other.position_;
    empty_ = other.empty_;
    reference_ = other.reference_;
    lastWritten_ = other.lastWritten_;
    changed_ = true;
    return *this;
}

// An empty source has no attributes to give, not even awareness.
void Point::Become(const WKSPoint& position, const VertexAttributeRecord& attributes, ISpatialReference* reference) {
    LeaveFor(reference);
    KeepAttributes(ZEPH::IsEmpty(position) ? kNoAttributes : attributes);
    TakePosition(position);
    reference_ = Query<ISpatialReference2>(reference);
    lastWritten_ = {};
}

// An empty point only hides the coordinates.
void Point::TakePosition(const WKSPoint& position) {
    empty_ = ZEPH::IsEmpty(position);
    changed_ = true;
    if (empty_) KeepAttributes({.presence = Attributes().presence});
    else position_ = position;
}

// The one place where the record comes and goes. It throws only when there was none and memory runs out.
void Point::KeepAttributes(const VertexAttributeRecord& attributes) {
    if (TellsAnything(attributes)) {
        if (attributes_) *attributes_ = attributes;
        else attributes_ = std::make_unique<VertexAttributeRecord>(attributes);
    } else if (attributes_) {
        attributes_.reset();
        lastWritten_ = {};
        changed_ = true;
    }
}

// IGeometry to IGeometry5

HRESULT Point::SetEmpty() {
    TakePosition(kEmptyPoint);
    return S_OK;
}

HRESULT Point::QueryEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    return AtBoundary([&] {
        FillEnvelope(*envelope, {Position().x, Position().y, Position().x, Position().y}, {Attributes(), Attributes()},
                     reference_.Get());
        return S_OK;
    });
}

HRESULT Point::SnapToSpatialReference() {
    if (empty_ || !SnapsXY(reference_.Get())) return S_OK;
    changed_ = true;
    WKSPoint position = position_;
    VertexAttributeRecord attributes = Attributes();
    if (Failed(reference_->SnapPoints(1, &position)) || Failed(SnapAttributes(*reference_, attributes))) {
        return Report<IGeometry>(kOutOfBounds);
    }
    position_ = position;
    return ChangeAttributes(attributes);
}

HRESULT Point::QueryWKSEnvelope(WKSEnvelope* envelope) {
    return Give(envelope, empty_ ? kEmptyEnvelope : WKSEnvelope{position_.x, position_.y, position_.x, position_.y});
}

HRESULT Point::GetCentroid(IPoint** centroid) {
    return GiveMade(centroid, [&] { return Copy(); });
}

// IPoint

HRESULT Point::QueryCoords(double* x, double* y) {
    if (!x || !y) return E_POINTER;
    *x = Position().x;
    *y = Position().y;
    return empty_ ? Report<IPoint>(kEmptyGeometry) : S_OK;
}

// Half a position is kept, so that PutX and PutY can complete it.
HRESULT Point::PutCoords(double x, double y) {
    position_ = {x, y};
    empty_ = ZEPH::IsEmpty(position_);
    changed_ = true;
    return S_OK;
}

HRESULT Point::GetX(double* x) {
    double y;
    return QueryCoords(x, &y);
}

HRESULT Point::GetY(double* y) {
    double x;
    return QueryCoords(&x, y);
}

HRESULT Point::GetID(int32_t* id) {
    if (!id) return E_POINTER;
    *id = ShownAttributes().id;
    return empty_ ? Report<IPoint>(kEmptyGeometry) : S_OK;
}

HRESULT Point::GetVertexAttribute(VertexAttributeType type, double* value) {
    if (!value) return E_POINTER;
    *value = kNoValue;
    if (empty_) return Report<IPoint>(kEmptyGeometry);
    if (IsVertexAttribute(type)) *value = ValueOf(Attributes(), type);
    return S_OK;
}

// Writing nothing over nothing is no change.
HRESULT Point::ChangeAttributes(const VertexAttributeRecord& attributes) {
    return AtBoundary([&] {
        KeepAttributes(attributes);
        if (attributes_) changed_ = true;
        return S_OK;
    });
}

// Values are kept whether the point is aware of the attribute or not.
HRESULT Point::PutVertexAttribute(VertexAttributeType type, double value) {
    VertexAttributeRecord attributes = Attributes();
    if (type == kVertexZ) attributes.z = value;
    else if (type == kVertexM) attributes.m = value;
    else if (type == kVertexID) attributes.id = ToInt32(value);
    else changed_ = true;  // nothing is stored, but callers are told what every other write tells them
    return ChangeAttributes(attributes);
}

// 0 when the reference has no grid.
static double ResolutionOf(ISpatialReference* reference) {
    double resolution = kNoValue;
    const auto grid = Query<ISpatialReferenceResolution>(reference);
    const bool isKnown = grid && Succeeded(grid->GetXYResolution(VARIANT_FALSE, &resolution)) && HasValue(resolution);
    return isKnown ? resolution : 0;
}

HRESULT Point::Compare(IPoint* other, int32_t* order) {
    if (!other || !order) return E_POINTER;
    const double resolution = ResolutionOf(reference_.Get());
    const auto signOf = [&](double difference) { return (difference > resolution) - (difference < -resolution); };
    const WKSPoint ahead = Position() - PositionOf(other);
    *order = signOf(ahead.x);
    if (*order == 0) *order = signOf(ahead.y);
    if (*order == 0) *order = ZEPH::Compare(Attributes(), AttributesOf(other));
    return S_OK;
}

// IAttributeAwareness to IPointAttributes2

bool Point::HasValid(VertexAttributeType type) const { return empty_ || AttributesWithValues(Attributes()) & type; }

// Awareness alone does not count as a change.
HRESULT Point::PutAttributeAwareness(uint32_t mask) {
    if (mask > kLargestAttributeMask) return Report<IAttributeAwareness>(kInvalidAwareness);
    VertexAttributeRecord attributes = Attributes();
    attributes.presence = static_cast<uint8_t>(mask & kAllVertexAttributes);
    return AtBoundary([&] {
        KeepAttributes(attributes);
        return S_OK;
    });
}

HRESULT Point::QueryAttributesWithValues(uint32_t* mask) {
    return AnswerMask(mask, AttributesWithValues(Attributes()));
}

HRESULT Point::QueryAttributesWithValuesAtBothEnds(uint32_t* mask) {
    return AnswerMask(mask, empty_ ? kAnyAttribute : AttributesWithValues(Attributes()));
}

HRESULT Point::ClearAttributeValues(uint32_t mask) {
    VertexAttributeRecord attributes = Attributes();
    ClearValues(attributes, mask);
    return ChangeAttributes(attributes);
}

HRESULT Point::DropAttributeBlock() { return ChangeAttributes(kNoAttributes); }

// `record` with the values of `source`, its awareness, or both.
static VertexAttributeRecord Overwritten(const VertexAttributeRecord& record, const VertexAttributeRecord& source,
                                         bool values, bool awareness) {
    VertexAttributeRecord result = values ? source : record;
    result.presence = awareness ? source.presence : record.presence;
    return result;
}

HRESULT Point::QueryAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, VertexAttributeRecord* record) {
    if (!record) return E_POINTER;
    *record = Overwritten(*record, Attributes(), values, awareness);
    return attributes_ ? S_OK : S_FALSE;
}

HRESULT Point::PutAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, const VertexAttributeRecord* record) {
    if (!record) return E_POINTER;
    if (!values && !awareness) return S_OK;
    return ChangeAttributes(Overwritten(Attributes(), *record, values, awareness));
}

// An empty source shows no values, so those that are in common go missing.
HRESULT Point::CopyCommonAttributes(IPoint* source) {
    if (!source) return E_POINTER;
    VertexAttributeRecord ours = Attributes(), theirs = AttributesOf(source);
    const uint32_t common = ours.presence & theirs.presence;
    if (!common) return S_OK;
    if (ZEPH::IsEmpty(PositionOf(source))) theirs = kNoAttributes;
    if (common & kVertexZ) ours.z = theirs.z;
    if (common & kVertexM) ours.m = theirs.m;
    if (common & kVertexID) ours.id = theirs.id;
    return ChangeAttributes(ours);
}

// IMSnap

HRESULT Point::SnapMs() {
    if (empty_ || !SnapsM(reference_.Get())) return S_OK;
    changed_ = true;
    VertexAttributeRecord attributes = Attributes();
    if (Failed(SnapAttribute(*reference_, attributes, kVertexM))) return Report<IGeometry>(kOutOfBounds);
    return ChangeAttributes(attributes);
}

// IClone

HRESULT Point::Clone(IClone** copy) {
    return GiveMade(copy, [&] { return Create<Point>(*this); });
}

HRESULT Point::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto point = Query<IPoint>(source);
    if (!point) return Report<IGeometry>(kWrongGeometryKind);
    if (point.Get() == This()) return S_OK;
    return AtBoundary([&] {
        Become(PositionOf(point.Get()), AttributesOf(point.Get()), SpatialReferenceOf(*point).Get());
        return S_OK;
    });
}

// Attributes count as far as both points are aware of them.
HRESULT Point::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto point = Query<IPoint>(other);
    if (!point) return S_FALSE;
    const ToleranceScope tolerances(reference_.Get(), 0, Awareness());
    if (const HRESULT samePosition = Equals(point.Get(), equal); samePosition != S_OK) return samePosition;
    return Answer(equal, EqualsTolerant(Attributes(), AttributesOf(point.Get()), tolerances));
}

// IGeometryMemoryEstimatorImpl

HRESULT Point::EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) {
    constexpr uint64_t kObject = 316, kAttributes = 48;  // what callers have always been told
    return GiveMemory(bytes, kObject + (attributes_ ? kAttributes : 0), withoutSpatialReference);
}

// Points of any implementation. An empty one refuses to tell its values, which is as good as telling that they miss.

ComPtr<IPoint> NewPoint() { return Create<Point>(); }
ComPtr<IPoint> NewPoint(const WKSPoint& position, ISpatialReference* reference) {
    return Create<Point>(position, reference);
}

WKSPoint PositionOf(IPoint* point) {
    if (const Point* own = Own<Point>(point)) return own->Position();
    WKSPoint p;
    return point && Succeeded(point->QueryCoords(&p.x, &p.y)) ? p : kEmptyPoint;
}

WKSPointZ PositionZOf(IPoint* point) {
    if (const Point* own = Own<Point>(point)) return own->PositionZ();
    const WKSPoint p = PositionOf(point);
    double z;
    return {p.x, p.y, point && Succeeded(point->GetZ(&z)) ? z : kNoValue};
}

VertexAttributeRecord AttributesOf(IPoint* point) {
    if (const Point* own = Own<Point>(point)) return own->Attributes();
    VertexAttributeRecord record;
    const auto attributes = Query<IPointAttributes>(point);
    if (!point || (attributes && Succeeded(attributes->QueryAttributes(VARIANT_TRUE, VARIANT_TRUE, &record)))) {
        return record;
    }
    if (Failed(point->GetZ(&record.z))) record.z = kNoValue;
    if (Failed(point->GetM(&record.m))) record.m = kNoValue;
    if (Failed(point->GetID(&record.id))) record.id = 0;
    record.presence = static_cast<uint8_t>(AttributeAwareness(point));
    return record;
}

}  // namespace ZEPH
