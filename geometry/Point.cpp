/*
 * Implements a single point: a place, an empty flag, a spatial reference and an optional block
 * with height, measure, ID and awareness. The free functions at the top read any IPoint, straight
 * from the object for this class and through interfaces for others, and the methods use them
 * wherever another point comes in. The attribute block exists only while it holds awareness or a
 * value, so the methods that change it create it on demand and drop it once it says nothing.
 * Snapping works on copies and stores them only after success.
 */
#include "geometry/Point.h"

#include "operators/VertexAttributes.h"
#include "platform/foundation/Numbers.h"
#include "platform/foundation/Points.h"
#include "runtime/ClassTable.h"
#include "runtime/ToleranceScopes.h"

namespace ZEPH {

const ClassRow kPointClass = RowOf<Point>();

WKSPoint PositionOf(IPoint* point) {
    if (const Point* own = Own<Point>(point)) return own->Position();
    WKSPoint p = kEmptyPoint;
    // The return code is ignored: if the other point writes nothing, the empty place set above
    // stands. A null point gives the same.
    if (point) point->QueryCoords(&p.x, &p.y);
    return p;
}

WKSPointZ PositionZOf(IPoint* point) {
    if (const Point* own = Own<Point>(point)) return own->PositionZ();
    const WKSPoint p = PositionOf(point);
    double z = kNoValue;
    if (point) point->GetZ(&z);
    return {p.x, p.y, z};
}

// Takes the richest source there is: the object itself, then IPointAttributes in one call, then
// the single getters. In the last case presence has to be fetched separately, as the getters tell
// values only.
VertexAttributeRecord AttributesOf(IPoint* point) {
    if (const Point* own = Own<Point>(point)) return own->Attributes();
    VertexAttributeRecord record;
    if (const auto attributes = Query<IPointAttributes>(point)) {
        attributes->QueryAttributes(VARIANT_TRUE, VARIANT_TRUE, &record);
    } else if (point) {
        point->GetZ(&record.z);
        point->GetM(&record.m);
        point->GetID(&record.id);
        record.presence = static_cast<uint8_t>(AttributeAwareness(point));
    }
    return record;
}

Point::Point(const WKSPoint& p, ISpatialReference* reference) : p_(p), empty_(ZEPH::IsEmpty(p)) {
    PutSpatialReference(reference);
}

Point& Point::operator=(const Point& other) {
    if (this == &other) return *this;
    // The copy of the block is made before any member changes. If the allocation throws, this
    // point is still as it was.
    auto attributes = other.attributes_ ? std::make_unique<VertexAttributeRecord>(*other.attributes_) : nullptr;
    p_ = other.p_;
    empty_ = other.empty_;
    exported_ = other.exported_;
    attributes_ = std::move(attributes);
    reference_ = other.reference_;
    changed_ = true;
    return *this;
}

// IGeometry to IGeometry5

HRESULT Point::SetEmpty() {
    // The coordinates stay in p_ and only the flag hides them. Attribute values are reset too, but
    // awareness survives, and the block goes only if there was none.
    empty_ = changed_ = true;
    if (attributes_) {
        *attributes_ = {.presence = attributes_->presence};
        DropUnsetAttributes();
    }
    return S_OK;
}

HRESULT Point::QueryEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    envelope->PutSpatialReference(reference_.Get());
    if (const auto awareness = Query<IAttributeAwareness>(envelope)) {
        // The envelope may have been used before, so its old awareness goes first. This happens
        // before the check for emptiness, so an empty point passes on its awareness too.
        awareness->DropAttributeBlock();
        if (attributes_) awareness->PutAttributeAwareness(attributes_->presence);
    }
    if (empty_) {
        envelope->SetEmpty();
        return S_OK;
    }
    envelope->PutCoords(p_.x, p_.y, p_.x, p_.y);
    // Awareness is kept in the attribute block, so a point that is aware of heights has a block to
    // read from.
    if (IsAwareOf(kVertexZ)) {
        envelope->PutZMin(attributes_->z);
        envelope->PutZMax(attributes_->z);
    }
    if (IsAwareOf(kVertexM)) {
        envelope->PutMMin(attributes_->m);
        envelope->PutMMax(attributes_->m);
    }
    return S_OK;
}

HRESULT Point::QueryWKSEnvelope(WKSEnvelope* envelope) {
    return Give(envelope, empty_ ? kEmptyEnvelope : WKSEnvelope{p_.x, p_.y, p_.x, p_.y});
}

HRESULT Point::GetCentroid(IPoint** centroid) {
    if (!centroid) return E_POINTER;
    *centroid = nullptr;
    return AtBoundary([&] {
        *centroid = Create<Point>(*this).Detach();
        return S_OK;
    });
}

HRESULT Point::SnapToSpatialReference() {
    if (empty_ || !SnapsXY(reference_.Get())) return S_OK;
    WKSPoint place = p_;
    if (Failed(reference_->SnapPoints(1, &place))) return Report<IGeometry>(kOutOfBounds);
    const HRESULT result = SnapValues();
    // The place is stored only when the attributes could be snapped as well, so a failure moves
    // neither.
    if (Succeeded(result)) p_ = place;
    return result;
}

// The heights or measures, whichever moves now.
HRESULT Point::SnapValues() {
    VertexAttributeRecord attributes = Attributes();
    // Uses reference_ unchecked, so callers must first make sure that it is there and snaps; both
    // do so by SnapsXY or SnapsM. The result is stored only if there is a block, and none is
    // created for it.
    if (Failed(SnapAttributes(*reference_, attributes))) return Report<IGeometry>(kOutOfBounds);
    if (attributes_) *attributes_ = attributes;
    changed_ = true;
    return S_OK;
}

// IPoint: coordinates

HRESULT Point::QueryCoords(double* x, double* y) {
    if (!x || !y) return E_POINTER;
    *x = Position().x;
    *y = Position().y;
    // The outputs are written before emptiness is reported, so a caller can use them whatever the
    // return code.
    return empty_ ? Report<IPoint>(kEmptyGeometry) : S_OK;
}

HRESULT Point::PutCoords(double x, double y) {
    p_ = {x, y};
    empty_ = ZEPH::IsEmpty(p_);
    changed_ = true;
    return S_OK;
}

// An empty place only hides the coordinates.
void Point::TakePlace(const WKSPoint& place) {
    if (ZEPH::IsEmpty(place)) SetEmpty();
    else PutCoords(place.x, place.y);
}

HRESULT Point::GetX(double* x) {
    double y;
    return QueryCoords(x, &y);
}

HRESULT Point::GetY(double* y) {
    double x;
    return QueryCoords(&x, y);
}

HRESULT Point::Compare(IPoint* other, int32_t* order) {
    if (!other || !order) return E_POINTER;
    double resolution = 0;
    const auto grid = Query<ISpatialReferenceResolution>(reference_);
    if (grid) grid->GetXYResolution(VARIANT_FALSE, &resolution);
    if (!HasValue(resolution)) resolution = 0;
    const WKSPoint o = PositionOf(other);
    // Differences up to the resolution count as none. With 0.001, x values of 5.0004 and 5 tie and
    // y decides next, while a difference of -0.002 gives -1. Without a resolution it is 0, and
    // each difference counts. Attributes are compared only when both coordinates tie.
    const auto side = [&](double d) { return d < -resolution ? -1 : d > resolution ? 1 : 0; };
    *order = side(p_.x - o.x);
    if (*order == 0) *order = side(p_.y - o.y);
    if (*order == 0) *order = ZEPH::Compare(Attributes(), AttributesOf(other));
    return S_OK;
}

// IPoint and IPointAttributes2: heights, measures and IDs

bool Point::HasValid(VertexAttributeType type) const { return empty_ || AttributesWithValues(Attributes()) & type; }

VertexAttributeRecord& Point::MakeAttributes() {
    if (!attributes_) attributes_ = std::make_unique<VertexAttributeRecord>();
    return *attributes_;
}

void Point::DropUnsetAttributes() {
    // A block with neither awareness nor values says the same as no block. Methods that may leave
    // one in that state call this last, and must not use a reference into the block afterwards.
    if (attributes_ && !attributes_->presence && !AttributesWithValues(*attributes_)) DropAttributeBlock();
}

HRESULT Point::GetID(int32_t* id) {
    if (!id) return E_POINTER;
    *id = empty_ ? 0 : Attributes().id;
    return empty_ ? Report<IPoint>(kEmptyGeometry) : S_OK;
}

HRESULT Point::GetVertexAttribute(VertexAttributeType type, double* value) {
    if (!value) return E_POINTER;
    *value = kNoValue;
    if (empty_) return Report<IPoint>(kEmptyGeometry);
    *value = type == kVertexID ? Attributes().id : ValueOf(Attributes(), type);
    return S_OK;
}

// Values are kept whether the point is aware of the attribute or not.
HRESULT Point::PutVertexAttribute(VertexAttributeType type, double value) {
    // Setting what is already missing, an ID of 0 or a height or measure without a value, must not
    // create a block.
    const bool unset = type == kVertexID ? value == 0 : (type == kVertexM || type == kVertexZ) && !HasValue(value);
    if (!attributes_ && unset) return S_OK;
    return AtBoundary([&] {
        VertexAttributeRecord& attributes = MakeAttributes();
        changed_ = true;
        if (type == kVertexID) attributes.id = ToInt32(value);
        if (type == kVertexM) attributes.m = value;
        if (type == kVertexZ) attributes.z = value;
        DropUnsetAttributes();
        return S_OK;
    });
}

HRESULT Point::GetAttributeAwareness(uint32_t* mask) {
    if (!mask) return E_POINTER;
    *mask = Attributes().presence;
    return *mask ? S_OK : S_FALSE;
}

HRESULT Point::PutAttributeAwareness(uint32_t mask) {
    if (mask > 0xFF) return Report<IAttributeAwareness>(kInvalidAwareness);
    // Bits up to 0xFF are accepted, but those other than height, measure and ID are dropped
    // without an error. A greater mask is refused as a whole.
    mask &= kVertexZ | kVertexM | kVertexID;
    if (!mask && !attributes_) return S_OK;
    return AtBoundary([&] {
        MakeAttributes().presence = static_cast<uint8_t>(mask);
        DropUnsetAttributes();
        return S_OK;
    });
}

HRESULT Point::QueryAttributesWithValues(uint32_t* mask) {
    if (!mask) return E_POINTER;
    *mask = AttributesWithValues(Attributes());
    return *mask ? S_OK : S_FALSE;
}

HRESULT Point::QueryAttributesWithValuesAtBothEnds(uint32_t* mask) {
    return empty_ ? Give(mask, ~0x2Fu) : QueryAttributesWithValues(mask);   // no vertex lacks anything
}

HRESULT Point::ClearAttributeValues(uint32_t mask) {
    if (!attributes_) return S_OK;
    changed_ = true;
    // Only values are cleared. If the point is aware of an attribute it stays so, and the block
    // remains.
    if (mask & kVertexZ) attributes_->z = kNoValue;
    if (mask & kVertexM) attributes_->m = kNoValue;
    if (mask & kVertexID) attributes_->id = 0;
    DropUnsetAttributes();
    return S_OK;
}

HRESULT Point::DropAttributeBlock() {
    if (attributes_) changed_ = true;
    attributes_.reset();
    exported_ = 0;
    return S_OK;
}

HRESULT Point::QueryAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, VertexAttributeRecord* record) {
    if (!record) return E_POINTER;
    // Copying the values overwrites the whole record, presence included. The caller's own presence
    // is saved first and put back unless awareness was asked for.
    const uint8_t kept = record->presence;
    if (values) *record = Attributes();
    record->presence = awareness ? Attributes().presence : kept;
    return attributes_ ? S_OK : S_FALSE;
}

HRESULT Point::PutAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, const VertexAttributeRecord* record) {
    if (!record) return E_POINTER;
    const bool tells = (values && AttributesWithValues(*record)) || (awareness && record->presence);
    // With no block and nothing to tell, none is allocated. An existing block is still overwritten
    // by an empty record, which is how attributes are removed.
    if ((!values && !awareness) || (!attributes_ && !tells)) return S_OK;
    return AtBoundary([&] {
        VertexAttributeRecord& attributes = MakeAttributes();
        changed_ = true;
        // Must be settled before the record is copied over the block, or this point's own
        // awareness would be lost when only values are asked for.
        const uint8_t presence = awareness ? record->presence : attributes.presence;
        if (values) attributes = *record;
        attributes.presence = presence;
        DropUnsetAttributes();
        return S_OK;
    });
}

HRESULT Point::CopyCommonAttributes(IPoint* source) {
    if (!source) return E_POINTER;
    if (ZEPH::IsEmpty(PositionOf(source))) return S_OK;
    const VertexAttributeRecord theirs = AttributesOf(source);
    for (const VertexAttributeType type : {kVertexZ, kVertexM, kVertexID}) {
        // A value is taken only if both points are aware of the attribute. This point's awareness
        // does not change.
        if (theirs.presence & type && IsAwareOf(type)) PutVertexAttribute(type, ValueOf(theirs, type));
    }
    return S_OK;
}

// IMSnap

HRESULT Point::SnapMs() {
    if (empty_ || !SnapsM(reference_.Get())) return S_OK;
    ThreadSettings& settings = ThreadSettings::Current();
    // SnapValues has no argument for what to move: this flag of the thread makes it the measures.
    // It has to be cleared again before returning, or later snaps on this thread would move
    // measures too.
    settings.mSnapInProgress = true;
    const HRESULT result = SnapValues();
    settings.mSnapInProgress = false;
    return result;
}

// IClone

HRESULT Point::Clone(IClone** copy) {
    if (!copy) return E_POINTER;
    *copy = nullptr;
    return AtBoundary([&] {
        *copy = Create<Point>(*this).Detach();
        return S_OK;
    });
}

// An empty source has no attributes to give, not even awareness.
HRESULT Point::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto point = Query<IPoint>(source);
    if (!point) return Report<IGeometry>(kWrongGeometryKind);
    const Point* const own = Own<Point>(source);
    if (own == this) return S_OK;
    return AtBoundary([&] {
        // A filled point of this class is copied whole. An empty one takes the longer way below,
        // so that its awareness is not copied.
        if (own && !own->empty_) {
            *this = *own;
            return S_OK;
        }
        const WKSPoint place = PositionOf(point.Get());
        const VertexAttributeRecord attributes = ZEPH::IsEmpty(place) ? kNoAttributes : AttributesOf(point.Get());
        ComPtr<ISpatialReference> reference;
        // Place, attributes and reference are all read before anything here changes, so a source
        // that fails leaves this point as it was.
        Check(point->GetSpatialReference(reference.Receive()));
        Check(PutAttributes(VARIANT_TRUE, VARIANT_TRUE, &attributes));
        TakePlace(place);
        return PutSpatialReference(reference.Get());
    });
}

HRESULT Point::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto geometry = Query<IGeometry>(other);
    if (!geometry) return S_FALSE;
    // Opened before Equals so that the places are compared within these tolerances, which then
    // serve for the attributes as well.
    const ToleranceScope tolerances(reference_.Get(), 0, Attributes().presence);
    const HRESULT samePlace = Equals(geometry.Get(), equal);
    // Attributes matter only when the places agree; otherwise the answer that Equals gave stands.
    if (samePlace != S_OK) return samePlace;
    return Answer(equal, EqualsTolerant(Attributes(), AttributesOf(Query<IPoint>(other).Get()), tolerances));
}

// IGeometryMemoryEstimatorImpl

HRESULT Point::EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) {
    // A point with an attribute block reports 364 bytes, before GiveMemory deals with the spatial
    // reference.
    const uint64_t own = 316 + (attributes_ ? 48 : 0);   // what callers have always been told for a point
    return GiveMemory(bytes, own, withoutSpatialReference);
}

}  // namespace ZEPH
