/*
 * Keeps a rectangle with a spatial reference and an optional block of attribute ranges, and offers
 * it through COM interfaces for editing, combining, copying and comparing. Other envelopes are
 * read through RectOf and RangesOf, which take any implementation of IEnvelope. Union and
 * Intersect first settle the spatial reference through AgreeOnReference and then combine rectangle
 * and ranges. Emptiness is a state of the rectangle alone: SetEmpty clears the values of the
 * ranges but keeps what the envelope is aware of.
 */
#include "geometry/Envelope.h"

#include <algorithm>
#include <vector>

#include "geometry/Point.h"
#include "operators/VertexAttributes.h"
#include "platform/com/ArrayView.h"
#include "platform/foundation/Numbers.h"
#include "runtime/ClassTable.h"
#include "runtime/ToleranceScopes.h"
#include "spatialref/Comparison.h"

namespace ZEPH {

const ClassRow kEnvelopeClass = RowOf<Envelope>();

ComPtr<IEnvelope> NewEnvelope() { return Create<Envelope>(); }

// An envelope of this class is read directly, others through the interface. For null the result is
// the empty rectangle, which callers test for instead of an error.
WKSEnvelope RectOf(IEnvelope* envelope) {
    if (const Envelope* own = Own<Envelope>(envelope)) return own->Rectangle();
    WKSEnvelope rectangle = kEmptyEnvelope;
    if (envelope) envelope->QueryWKSCoords(&rectangle);
    return rectangle;
}

// Returns a copy, so the ranges outlast later changes to the envelope they came from. Without a
// block the result is a default one.
EnvelopeAttributeBlock RangesOf(IEnvelope* envelope) {
    const EnvelopeAttributeBlock* ranges = nullptr;
    if (envelope) envelope->QueryAttributeBlock(&ranges);
    return ranges ? *ranges : EnvelopeAttributeBlock{};
}

Envelope::Envelope(const WKSEnvelope& rectangle, ISpatialReference* reference, const EnvelopeAttributeBlock* ranges)
    : rectangle_(rectangle), ranges_(ranges ? std::make_unique<EnvelopeAttributeBlock>(*ranges) : nullptr) {
    PutSpatialReference(reference);
}

// Both ends get the presence flag, since other methods read awareness from the low end and compare
// both.
Envelope::Envelope(const WKSEnvelopeZ& box, ISpatialReference* reference) : Envelope(InPlane(box), reference) {
    MakeRanges().low = {.z = box.zMin, .presence = kVertexZ};
    MakeRanges().high = {.z = box.zMax, .presence = kVertexZ};
}

Envelope& Envelope::operator=(const Envelope& other) {
    if (this == &other) return *this;
    // The only allocation comes first: if it throws, this envelope is still as it was.
    ranges_ = other.ranges_ ? std::make_unique<EnvelopeAttributeBlock>(*other.ranges_) : nullptr;
    rectangle_ = other.rectangle_;
    zOffset_ = other.zOffset_;
    mOffset_ = other.mOffset_;
    reference_ = other.reference_;
    return *this;
}

// IGeometry to IGeometry5

HRESULT Envelope::SetEmpty() {
    rectangle_ = kEmptyEnvelope;
    if (ranges_) {
        ranges_->low = {.presence = ranges_->low.presence};
        ranges_->high = {.presence = ranges_->high.presence};
    }
    return S_OK;
}

HRESULT Envelope::QueryEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    // Goes through Assign, so the target takes over spatial reference and ranges along with the
    // rectangle.
    const auto target = Query<IClone>(envelope);
    return target ? target->Assign(this) : E_NOINTERFACE;
}

HRESULT Envelope::GetEnvelope(IEnvelope** envelope) {
    if (!envelope) return E_POINTER;
    *envelope = nullptr;
    return AtBoundary([&] {
        *envelope = Create<Envelope>(*this).Detach();
        return S_OK;
    });
}

HRESULT Envelope::SnapToSpatialReference() {
    if (Empty() || !SnapsXY(reference_.Get())) return S_OK;
    // Corners and ranges are snapped as copies and stored after every step has succeeded, so a
    // failure leaves the envelope unchanged.
    WKSPoint corners[] = {{rectangle_.xMin, rectangle_.yMin}, {rectangle_.xMax, rectangle_.yMax}};
    EnvelopeAttributeBlock ranges = Ranges();
    if (Failed(reference_->SnapPoints(2, corners)) || Failed(SnapAttributes(*reference_, ranges.low)) ||
        Failed(SnapAttributes(*reference_, ranges.high))) {
        return Report<IGeometry>(kOutOfBounds);
    }
    rectangle_ = {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
    if (ranges_) *ranges_ = ranges;
    return S_OK;
}

// What stands across the cut continues east of it.
HRESULT Envelope::NormalizeLongitudeFrom(double longitude) {
    const auto globe = LongitudesOf(reference_.Get());
    if (!globe) return Report<IGeometry>(kNoSpatialReference);
    const double fullCircle = 2 * globe->halfCircle;
    // The cut lies half a circle away from the longitude given.
    double cut = WrapAngle(longitude + globe->halfCircle, fullCircle);
    if (!HasValue(cut)) return Report<IGeometry>(kInvalidAngle);
    // A cut at the western end, give or take smallAngle, counts as the eastern one: with a
    // halfCircle of 180, -180 becomes 180.
    if (cut <= globe->smallAngle - globe->halfCircle) cut += fullCircle;
    if (rectangle_.xMin < cut && cut < rectangle_.xMax) {
        rectangle_ = {rectangle_.xMax, rectangle_.yMin, rectangle_.xMin + fullCircle, rectangle_.yMax};
    }
    return S_OK;
}

// IEnvelope

HRESULT Envelope::Tell(double* out, double value) const {
    if (!out) return E_POINTER;
    *out = value;
    // The value has already been written, so a caller gets the number together with the failure.
    return Empty() ? Report<IEnvelope>(kEmptyGeometry) : S_OK;
}

// The side is stored as given, without a look at the opposite one, so sides can be set one after
// another in any order.
HRESULT Envelope::PutSide(double WKSEnvelope::* side, double value) {
    rectangle_.*side = value;
    return S_OK;
}

HRESULT Envelope::PutWidth(double width) {
    if (Empty()) return Report<IEnvelope>(kEmptyGeometry);
    // Half of the difference goes to each side, which keeps the centre: 0 to 10 with a new width
    // of 20 becomes -5 to 15.
    rectangle_ = Expanded(rectangle_, (width - Width(rectangle_)) / 2, 0);
    return S_OK;
}

HRESULT Envelope::PutHeight(double height) {
    if (Empty()) return Report<IEnvelope>(kEmptyGeometry);
    rectangle_ = Expanded(rectangle_, 0, (height - Height(rectangle_)) / 2);
    return S_OK;
}

HRESULT Envelope::GetCorner(int index, IPoint** corner) {
    if (!corner) return E_POINTER;
    *corner = nullptr;
    return AtBoundary([&] {
        *corner = Create<Point>(Empty() ? kEmptyPoint : Corner(rectangle_, index), reference_.Get()).Detach();
        return S_OK;
    });
}

// An empty envelope becomes the point, and takes over its spatial reference.
HRESULT Envelope::PutCorner(int index, IPoint* corner) {
    // Corners count clockwise from the lower left: 0 sets xMin and yMin, 1 xMin and yMax, 2 xMax
    // and yMax, 3 xMax and yMin. The two other sides stay where they are.
    if (!corner) return E_POINTER;
    const WKSPoint p = PositionOf(corner);
    if (ZEPH::IsEmpty(p)) return Report<IEnvelope>(kEmptyGeometry);
    ComPtr<ISpatialReference> reference;
    corner->GetSpatialReference(reference.Receive());
    if (Empty()) {
        rectangle_ = {p.x, p.y, p.x, p.y};
        return PutSpatialReference(reference.Get());
    }
    if (!SpatialReferencesEqual(reference_.Get(), reference.Get())) {
        return Report<IEnvelope>(kDifferentSpatialReferences);
    }
    (index == 0 || index == 1 ? rectangle_.xMin : rectangle_.xMax) = p.x;
    (index == 0 || index == 3 ? rectangle_.yMin : rectangle_.yMax) = p.y;
    return S_OK;
}

// An envelope without a spatial reference takes over the other's.
bool Envelope::AgreeOnReference(IEnvelope& other) {
    ComPtr<ISpatialReference> reference;
    other.GetSpatialReference(reference.Receive());
    if (!SpatialReferencesEqual(reference_.Get(), reference.Get())) return false;
    if (!reference_) PutSpatialReference(reference.Get());
    return true;
}

HRESULT Envelope::Union(IEnvelope* other) {
    if (!other) return E_POINTER;
    // The reference may be taken over here even if the other envelope then proves empty and
    // nothing else changes.
    if (!AgreeOnReference(*other)) return Report<IEnvelope>(kDifferentSpatialReferences);
    const WKSEnvelope rectangle = RectOf(other);
    // An empty envelope adds nothing, so its ranges must not widen ours either.
    if (ZEPH::IsEmpty(rectangle)) return S_OK;
    rectangle_ = ZEPH::Union(rectangle_, rectangle);
    WidenRanges(RangesOf(other));
    return S_OK;
}

HRESULT Envelope::Intersect(IEnvelope* other) {
    if (!other) return E_POINTER;
    if (!AgreeOnReference(*other)) return Report<IEnvelope>(kDifferentSpatialReferences);
    if (Empty()) return S_OK;
    const WKSEnvelope common = Intersection(rectangle_, RectOf(other));
    // Rectangles without common ground give an empty envelope that keeps its awareness. The ranges
    // are narrowed only if something is left.
    if (ZEPH::IsEmpty(common)) return SetEmpty();
    rectangle_ = common;
    NarrowRanges(RangesOf(other));
    return S_OK;
}

HRESULT Envelope::Offset(double dx, double dy) {
    if (Empty()) return Report<IEnvelope>(kEmptyGeometry);
    rectangle_ = Moved(rectangle_, dx, dy);
    return S_OK;
}

HRESULT Envelope::Expand(double dx, double dy, VARIANT_BOOL asRatio) {
    if (Empty()) return Report<IEnvelope>(kEmptyGeometry);
    // Written as a negation so that NaN is refused too. Distances, unlike ratios, may be negative.
    if (asRatio && !(dx >= 0 && dy >= 0)) return Report<IEnvelope>(kUnsuitableParameters);
    rectangle_ = asRatio ? ExpandedByRatio(rectangle_, dx, dy) : Expanded(rectangle_, dx, dy);
    return S_OK;
}

HRESULT Envelope::DefineFromWKSPoints(int32_t count, const WKSPoint* points) {
    if (!points && count > 0) return E_POINTER;
    // A negative count is taken as 0, because converted to size_t it would become huge. Ranges and
    // spatial reference stay as they are, unlike in DefineFromPoints.
    rectangle_ = EnvelopeOf({points, static_cast<size_t>(std::max(count, 0))});
    return S_OK;
}

HRESULT Envelope::DefineFromPoints(int32_t count, IPoint* const* points) {
    if (!points && count > 0) return E_POINTER;
    WKSEnvelope rectangle = kEmptyEnvelope;
    for (int32_t i = 0; i < count; ++i) rectangle = ZEPH::Union(rectangle, PositionOf(points[i]));
    // Clears the old range values; the rectangle is set right after.
    SetEmpty();
    rectangle_ = rectangle;
    if (count < 1) return S_OK;
    ComPtr<ISpatialReference> reference;
    // The first point decides the spatial reference, and if it has none, the envelope loses its
    // own. With no points at all the old one stays.
    if (points[0]) points[0]->GetSpatialReference(reference.Receive());
    return PutSpatialReference(reference.Get());
}

HRESULT Envelope::PutWKSCoords(const WKSEnvelope* coords) {
    if (!coords) return E_POINTER;
    // Goes through Normalized, as PutCoords does, whereas PutSide stores what it gets.
    rectangle_ = Normalized(*coords);
    return S_OK;
}

HRESULT Envelope::PutCoords(double xMin, double yMin, double xMax, double yMax) {
    rectangle_ = Normalized({xMin, yMin, xMax, yMax});
    return S_OK;
}

HRESULT Envelope::QueryCoords(double* xMin, double* yMin, double* xMax, double* yMax) {
    // All four pointers are checked before the first write. An empty envelope is no error here, in
    // contrast to Tell.
    if (!xMin || !yMin || !xMax || !yMax) return E_POINTER;
    *xMin = rectangle_.xMin;
    *yMin = rectangle_.yMin;
    *xMax = rectangle_.xMax;
    *yMax = rectangle_.yMax;
    return S_OK;
}

HRESULT Envelope::CenterAt(IPoint* center) {
    if (!center) return E_POINTER;
    const WKSPoint p = PositionOf(center);
    if (Empty() || ZEPH::IsEmpty(p)) return Report<IEnvelope>(kEmptyGeometry);
    rectangle_ = EnvelopeAbout(p, Width(rectangle_), Height(rectangle_));
    return S_OK;
}

// IEnvelopeGEN

static constexpr Failure kNotOneDimensional = InvalidArgument(353);

HRESULT Envelope::DefineFromWKSPointArray(SAFEARRAY** points) {
    if (!points || !*points) return E_POINTER;
    if ((*points)->dimensions != 1) return Report<IEnvelope>(kNotOneDimensional);
    // The view must outlive the call below, which reads the points straight from it.
    ArrayView<const WKSPoint> view;
    const HRESULT result = view.Open(points);
    if (Failed(result)) return result;
    return DefineFromWKSPoints(static_cast<int32_t>(view.Elements().size()), view.Elements().data());
}

HRESULT Envelope::DefineFromPointArray(SAFEARRAY** points) {
    if (!points || !*points || !(*points)->data) return E_POINTER;
    const SAFEARRAY& array = **points;
    if (array.dimensions != 1) return Report<IEnvelope>(kNotOneDimensional);
    // IDispatch derives from IUnknown, so arrays of either type can be read as IUnknown pointers.
    if (array.type != VT_UNKNOWN && array.type != VT_DISPATCH) return Report<IEnvelope>(kWrongGeometryKind);
    return AtBoundary([&] {
        // These hold the references that Query returned, while the plain pointers beside them make
        // up the array DefineFromPoints expects. They must live until that call is done.
        std::vector<ComPtr<IPoint>> held;
        std::vector<IPoint*> given;
        for (IUnknown* element : std::span(static_cast<IUnknown**>(array.data), array.elements)) {
            held.push_back(Query<IPoint>(element));
            if (!held.back()) return Report<IEnvelope>(kWrongGeometryKind);
            given.push_back(held.back().Get());
        }
        return DefineFromPoints(static_cast<int32_t>(given.size()), given.data());
    });
}

// IClone

HRESULT Envelope::Clone(IClone** copy) {
    // The offsets of the last shape written are not handed on, as they are by operator=.
    if (!copy) return E_POINTER;
    *copy = nullptr;
    return AtBoundary([&] {
        *copy = Create<Envelope>(rectangle_, reference_.Get(), ranges_.get()).Detach();
        return S_OK;
    });
}

// An empty source leaves this envelope's awareness as it is.
HRESULT Envelope::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto envelope = Query<IEnvelope>(source);
    if (!envelope) return Report<IGeometry>(kWrongGeometryKind);
    return AtBoundary([&] {
        // Everything is read from the source before anything is changed. That makes assigning an
        // envelope to itself harmless, and a failure to get the reference leaves this one as it
        // was.
        const WKSEnvelope rectangle = RectOf(envelope.Get());
        const EnvelopeAttributeBlock ranges = RangesOf(envelope.Get());
        ComPtr<ISpatialReference> reference;
        Check(envelope->GetSpatialReference(reference.Receive()));
        if (ZEPH::IsEmpty(rectangle)) {
            SetEmpty();
        } else {
            // The flags of the low end speak for the whole block. A source without ranges takes
            // ours away.
            if (ranges.low.presence) MakeRanges() = ranges;
            else DropAttributeBlock();
            rectangle_ = rectangle;
        }
        return PutSpatialReference(reference.Get());
    });
}

HRESULT Envelope::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    if (other == static_cast<IClone*>(this)) return Answer(equal, true);
    *equal = VARIANT_FALSE;
    const auto envelope = Query<IEnvelope>(other);
    if (!envelope || !SpatialReferencesMatch(This(), envelope.Get())) return S_FALSE;
    const WKSEnvelope theirs = RectOf(envelope.Get());
    // From here on both are empty or neither is.
    if (Empty() != ZEPH::IsEmpty(theirs)) return S_FALSE;

    const ToleranceScope tolerances(This(), 0, Enclosing::Replace);
    const EnvelopeAttributeBlock ranges = RangesOf(envelope.Get());
    // Ranges are compared before emptiness settles the matter, so two empty envelopes with
    // different ranges are not equal.
    if (!EqualsTolerant(Ranges().low, ranges.low, tolerances) ||
        !EqualsTolerant(Ranges().high, ranges.high, tolerances)) {
        return S_FALSE;
    }
    // The exact comparison is needed for infinite sides, whose difference is NaN and would fail
    // the test against the tolerance.
    const auto near = [&](double a, double b) { return a == b || tolerances.xy >= std::abs(a - b); };
    return Answer(equal, Empty() || (near(rectangle_.xMin, theirs.xMin) && near(rectangle_.yMin, theirs.yMin) &&
                                     near(rectangle_.xMax, theirs.xMax) && near(rectangle_.yMax, theirs.yMax)));
}

// IGeometryMemoryEstimatorImpl

HRESULT Envelope::EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) {
    return GiveMemory(bytes, 304 + (ranges_ ? 64 : 0), withoutSpatialReference);
}

}  // namespace ZEPH
