/*
 * Holds a rectangle, an optional block of attribute ranges and a spatial reference, and edits them
 * through calls that answer with an HRESULT. Whether the envelope is empty depends on the
 * rectangle alone; the ranges and the reference can outlast it. The methods check pointers and
 * parameters first and run work that may throw inside AtBoundary. Other envelopes are read through
 * their interfaces, by way of RectOf and RangesOf, so they can be of any implementation. Where two
 * envelopes are combined, they first have to agree on a spatial reference.
 */
#include "geometry/points/Envelope.h"

#include <algorithm>
#include <vector>

#include "geometry/base/MixedReferences.h"
#include "geometry/base/UsableNumbers.h"
#include "geometry/points/Point.h"
#include "math/lines/VertexAttributes.h"
#include "platform/com/ArrayView.h"
#include "math/base/Numbers.h"
#include "runtime/ClassTable.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

const ClassRow kEnvelopeClass = RowOf<Envelope>();

// Life

static std::unique_ptr<EnvelopeAttributeBlock> CopyOf(const EnvelopeAttributeBlock* ranges) {
    // Two envelopes never share a block. None stays none, so a copy does not gain ranges that its
    // source lacks.
    return ranges ? std::make_unique<EnvelopeAttributeBlock>(*ranges) : nullptr;
}

Envelope::Envelope() : Envelope(kEmptyEnvelope) {}
Envelope::~Envelope() = default;

Envelope::Envelope(const WKSEnvelope& rectangle, ISpatialReference* reference, const EnvelopeAttributeBlock* ranges)
    : rectangle_(rectangle), ranges_(CopyOf(ranges)) {
    reference_ = Query<ISpatialReference2>(reference);
    lastWritten_ = {.z = 0, .m = 0};  // until it writes a shape, an envelope tells callers to expect both
}

// The plane part goes to the main constructor; only the heights need a block of ranges.
Envelope::Envelope(const WKSEnvelopeZ& box, ISpatialReference* reference) : Envelope(InPlane(box), reference) {
    // The Z bit is set at both ends, because Awareness() looks at the low end only while each end
    // carries its own bits.
    MakeRanges() = {.low = {.z = box.zMin, .presence = kVertexZ}, .high = {.z = box.zMax, .presence = kVertexZ}};
}

// Starts as an empty envelope, so the base is built afresh instead of copied, and the assignment
// stays the one place that lists what a copy takes along.
Envelope::Envelope(const Envelope& other) : Envelope() { *this = other; }

// Assigning an envelope to itself works: the new block is complete before the old one is released.
Envelope& Envelope::operator=(const Envelope& other) {
    ranges_ = CopyOf(other.ranges_.get());  // first, as nothing else can fail
    rectangle_ = other.rectangle_;
    reference_ = other.reference_;
    lastWritten_ = other.lastWritten_;
    return *this;
}

// Awareness stays.
void Envelope::MakeEmpty() {
    // The block itself has to stay, since its presence bits are the awareness. Its values go, so
    // that old heights do not come back once the envelope gets a rectangle again. The spatial
    // reference is not touched.
    rectangle_ = kEmptyEnvelope;
    if (!ranges_) return;
    ClearValues(ranges_->low, kAllVertexAttributes);
    ClearValues(ranges_->high, kAllVertexAttributes);
}

// IGeometry to IGeometry5

HRESULT Envelope::SetEmpty() {
    MakeEmpty();
    return S_OK;
}

HRESULT Envelope::QueryEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    // The target copies by its own Assign, so an envelope of another implementation can be filled
    // as well.
    return AtBoundary([&] { return RequiredInterface<IClone>(envelope)->Assign(this); });
}

HRESULT Envelope::GetEnvelope(IEnvelope** envelope) {
    // Uses the copy constructor, so lastWritten_ goes along, which Clone leaves behind.
    return GiveMade(envelope, [&] { return Create<Envelope>(*this); });
}

// Works on copies of the corners and ranges and stores them only when all three snaps succeeded,
// so a failure leaves the envelope as it was.
HRESULT Envelope::SnapToSpatialReference() {
    if (Empty() || !SnapsXY(reference_.Get())) return S_OK;
    WKSPoint corners[] = {{rectangle_.xMin, rectangle_.yMin}, {rectangle_.xMax, rectangle_.yMax}};
    EnvelopeAttributeBlock ranges = Ranges();
    if (Failed(reference_->SnapPoints(2, corners)) || Failed(SnapAttributes(*reference_, ranges.low)) ||
        Failed(SnapAttributes(*reference_, ranges.high))) {
        return Report<IGeometry>(kOutOfBounds);
    }
    rectangle_ = {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
    // Without a block the copy came from kNoRanges and is dropped: snapping gives no ranges to an
    // envelope that had none.
    if (ranges_) *ranges_ = ranges;
    return S_OK;
}

// What stands across the cut continues east of it.
HRESULT Envelope::NormalizeLongitudeFrom(double longitude) {
    const auto globe = LongitudesOf(reference_.Get());
    if (!globe) return Report<IGeometry>(kNoSpatialReference);
    const double fullCircle = 2 * globe->halfCircle;
    double cut = WrapAngle(longitude + globe->halfCircle, fullCircle);
    // Must come before the comparisons: they are all false for NaN, and the call would report
    // success without having done anything.
    if (!HasValue(cut)) return Report<IGeometry>(kInvalidAngle);
    // A cut at the western end, or within the small angle of it, counts as the eastern end: with a
    // half circle of 180, -180 becomes 180.
    if (cut <= globe->smallAngle - globe->halfCircle) cut += fullCircle;
    if (rectangle_.xMin < cut && cut < rectangle_.xMax) {
        rectangle_ = {rectangle_.xMax, rectangle_.yMin, rectangle_.xMin + fullCircle, rectangle_.yMax};
    }
    return S_OK;
}

// IEnvelope

HRESULT Envelope::Tell(double* out, double value) const {
    // The value is written even for an empty envelope; only the result tells the caller that it
    // means nothing.
    if (!out) return E_POINTER;
    *out = value;
    return Empty() ? Report<IEnvelope>(kEmptyGeometry) : S_OK;
}

// Stores the side without sorting, as callers may set one side after the other. Going from 0..5 to
// 10..15, xMin gives 10..5 for a moment and xMax then 10..15; sorting in between would end at
// 5..15.
HRESULT Envelope::PutSide(double WKSEnvelope::*side, double value) {
    rectangle_.*side = value;
    return S_OK;
}

HRESULT Envelope::PutWidth(double width) {
    if (Empty()) return Report<IEnvelope>(kEmptyGeometry);
    if (const HRESULT result = UsableFactors(width); Failed(result)) return result;
    // Half of the difference goes to each side, so the centre stays: 0..10 with a width of 4 moves
    // each side by -3 and gives 3..7.
    rectangle_ = Expanded(rectangle_, (width - Width(rectangle_)) / 2, 0);
    return S_OK;
}

HRESULT Envelope::PutHeight(double height) {
    if (Empty()) return Report<IEnvelope>(kEmptyGeometry);
    if (const HRESULT result = UsableFactors(height); Failed(result)) return result;
    rectangle_ = Expanded(rectangle_, 0, (height - Height(rectangle_)) / 2);
    return S_OK;
}

// An empty envelope gives an empty point instead of the error that Tell reports. The point gets
// the spatial reference, but no heights or measures.
HRESULT Envelope::GetCorner(int index, IPoint** corner) {
    const WKSPoint position = Empty() ? kEmptyPoint : Corner(rectangle_, index);
    return GiveMade(corner, [&] { return Create<Point>(position, reference_.Get()); });
}

// An empty envelope becomes the point, and takes over its spatial reference.
HRESULT Envelope::PutCorner(int index, IPoint* corner) {
    if (!corner) return E_POINTER;
    return AtBoundary([&] {
        const WKSPoint p = PositionOf(corner);
        if (ZEPH::IsEmpty(p)) return Report<IEnvelope>(kEmptyGeometry);
        const auto reference = SpatialReferenceOf(*corner);
        if (Empty()) {
            rectangle_ = {p.x, p.y, p.x, p.y};
            return PutSpatialReference(reference.Get());
        }
        // The position was read without naming a reference to read it in, so it can only be used
        // if both references agree.
        if (!SpatialReferencesEqual(reference_.Get(), reference.Get())) {
            return Report<IEnvelope>(kDifferentSpatialReferences);
        }
        // Corners count clockwise from the lower left, so 0 and 1 are left, 0 and 3 lower. Corner
        // 3 thus sets xMax and yMin. The opposite corner stays, and the sides are not sorted
        // afterwards.
        const bool isLeft = index == 0 || index == 1, isLower = index == 0 || index == 3;
        (isLeft ? rectangle_.xMin : rectangle_.xMax) = p.x;
        (isLower ? rectangle_.yMin : rectangle_.yMax) = p.y;
        return S_OK;
    });
}

// An envelope without a spatial reference takes over the other's. Throws FailedCall when they differ.
void Envelope::AgreeOnReference(IEnvelope& other, const GUID& interfaceId) {
    const auto reference = SpatialReferenceOf(other);
    if (!SpatialReferencesEqual(reference_.Get(), reference.Get())) {
        throw FailedCall{PostError(kClass, interfaceId, kDifferentSpatialReferences)};
    }
    // Comes after the comparison, which therefore has to let a missing reference pass as equal.
    if (!reference_) Check(PutSpatialReference(reference.Get()));
}

HRESULT Envelope::Union(IEnvelope* other) {
    if (!other) return E_POINTER;
    return AtBoundary([&] {
        // Stands before the test for emptiness, so even an empty envelope hands over its reference
        // or is refused for a different one.
        AgreeOnReference(*other, IEnvelope::Id);
        const WKSEnvelope rectangle = RectOf(other);
        // Leaves before the ranges are widened: heights and measures of an empty envelope do not
        // count.
        if (ZEPH::IsEmpty(rectangle)) return S_OK;
        rectangle_ = ZEPH::Union(rectangle_, rectangle);
        WidenRanges(RangesOf(other));
        return S_OK;
    });
}

HRESULT Envelope::Intersect(IEnvelope* other) {
    if (!other) return E_POINTER;
    return AtBoundary([&] {
        AgreeOnReference(*other, IEnvelope::Id);
        if (Empty()) return S_OK;
        const WKSEnvelope common = Intersection(rectangle_, RectOf(other));
        // Without anything in common the values of the ranges go too, but the awareness stays.
        if (ZEPH::IsEmpty(common)) return SetEmpty();
        rectangle_ = common;
        NarrowRanges(RangesOf(other));
        return S_OK;
    });
}

HRESULT Envelope::Offset(double dx, double dy) {
    if (Empty()) return Report<IEnvelope>(kEmptyGeometry);
    if (const HRESULT result = UsableSteps(dx, dy); Failed(result)) return result;
    rectangle_ = Moved(rectangle_, dx, dy);
    return S_OK;
}

HRESULT Envelope::Expand(double dx, double dy, VARIANT_BOOL asRatio) {
    if (Empty()) return Report<IEnvelope>(kEmptyGeometry);
    // Written as a negation so that NaN, for which both comparisons are false, is refused like a
    // negative ratio.
    if (asRatio && !(dx >= 0 && dy >= 0)) return Report<IEnvelope>(kUnsuitableParameters);
    if (const HRESULT result = UsableSteps(dx, dy); Failed(result)) return result;
    if (asRatio) {
        rectangle_ = ExpandedByRatio(rectangle_, dx, dy);
        return S_OK;
    }
    // One that shrinks by more than its size ends at its centre.
    const WKSPoint center = Center(rectangle_);
    rectangle_ = Expanded(rectangle_, dx, dy);
    // Each axis collapses by itself: 0..10 by -6 gives 6..4 and ends as 5..5, while y may keep its
    // extent. The centre had to be taken before the sides moved.
    if (dx < 0 && rectangle_.xMin > rectangle_.xMax) rectangle_.xMin = rectangle_.xMax = center.x;
    if (dy < 0 && rectangle_.yMin > rectangle_.yMax) rectangle_.yMin = rectangle_.yMax = center.y;
    return S_OK;
}

HRESULT Envelope::DefineFromWKSPoints(int32_t count, const WKSPoint* points) {
    if (!points && count > 0) return E_POINTER;
    // A negative count becomes 0 before the cast, which would otherwise turn -1 into a huge size.
    rectangle_ = EnvelopeOf({points, static_cast<size_t>(std::max(count, 0))});
    return S_OK;
}

// In the spatial reference of the first point. Heights and measures are not looked at.
HRESULT Envelope::DefineFromPoints(int32_t count, IPoint* const* points) {
    if (count < 1) return SetEmpty();
    // Looks at all pointers before anything changes, so a null among them leaves the envelope as
    // it was.
    if (!points || std::count(points, points + count, nullptr) > 0) return E_POINTER;
    return AtBoundary([&] {
        const auto reference = SpatialReferenceOf(*points[0]);
        MakeEmpty();
        for (int32_t i = 0; i < count; ++i) {
            rectangle_ = ZEPH::Union(rectangle_, PositionOf(points[i], reference.Get()));
        }
        // If the first point has no reference, the envelope keeps its own.
        return reference ? PutSpatialReference(reference.Get()) : S_OK;
    });
}

HRESULT Envelope::PutWKSCoords(const WKSEnvelope* coords) {
    if (!coords) return E_POINTER;
    rectangle_ = Normalized(*coords);
    return S_OK;
}

HRESULT Envelope::PutCoords(double xMin, double yMin, double xMax, double yMax) {
    rectangle_ = Normalized({xMin, yMin, xMax, yMax});
    return S_OK;
}

HRESULT Envelope::QueryCoords(double* xMin, double* yMin, double* xMax, double* yMax) {
    // All four are checked before the first is written. Unlike Tell, this succeeds for an empty
    // envelope too.
    if (!xMin || !yMin || !xMax || !yMax) return E_POINTER;
    *xMin = rectangle_.xMin;
    *yMin = rectangle_.yMin;
    *xMax = rectangle_.xMax;
    *yMax = rectangle_.yMax;
    return S_OK;
}

HRESULT Envelope::CenterAt(IPoint* center) {
    if (!center) return E_POINTER;
    return AtBoundary([&] {
        const WKSPoint p = PositionOf(center, reference_.Get());
        if (Empty() || ZEPH::IsEmpty(p)) return Report<IEnvelope>(kEmptyGeometry);
        // Keeps the size: 0..10 by 0..4 about (20, 20) becomes 15..25 by 18..22.
        rectangle_ = EnvelopeAbout(p, Width(rectangle_), Height(rectangle_));
        return S_OK;
    });
}

// IEnvelopeGEN

static constexpr Failure kNotOneDimensional = InvalidArgument(353);

HRESULT Envelope::DefineFromWKSPointArray(SAFEARRAY** points) {
    if (!points || !*points) return E_POINTER;
    if ((*points)->dimensions != 1) return Report<IEnvelope>(kNotOneDimensional);
    if (!(*points)->data) return E_POINTER;
    ArrayView<const WKSPoint> view;
    if (const HRESULT result = view.Open(points); Failed(result)) return result;
    rectangle_ = EnvelopeOf(view.Elements());
    return S_OK;
}

HRESULT Envelope::DefineFromPointArray(SAFEARRAY** points) {
    if (!points || !*points) return E_POINTER;
    const SAFEARRAY& array = **points;
    if (array.dimensions != 1) return Report<IEnvelope>(kNotOneDimensional);
    if (!array.data) return E_POINTER;
    // Both types hold interface pointers, and IDispatch derives from IUnknown, so the elements can
    // be read as IUnknown in either case.
    if (array.type != VT_UNKNOWN && array.type != VT_DISPATCH) return Report<IEnvelope>(kWrongGeometryKind);
    return AtBoundary([&] {
        // Holds a reference to each point until DefineFromPoints is done, which only gets the
        // plain pointers.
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
    // Takes rectangle, reference and ranges, but not lastWritten_: the copy expects Z and M again
    // until it writes a shape.
    return GiveMade(copy, [&] { return Create<Envelope>(rectangle_, reference_.Get(), ranges_.get()); });
}

// An empty source leaves this envelope's awareness as it is.
HRESULT Envelope::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto envelope = Query<IEnvelope>(source);
    if (!envelope) return Report<IGeometry>(kWrongGeometryKind);
    return AtBoundary([&] {
        // Everything is read from the source before this envelope changes, so the source may be
        // this envelope itself.
        const WKSEnvelope rectangle = RectOf(envelope.Get());
        const EnvelopeAttributeBlock ranges = RangesOf(envelope.Get());
        const auto reference = SpatialReferenceOf(*envelope);
        if (ZEPH::IsEmpty(rectangle)) {
            MakeEmpty();
        } else {
            if (ranges.low.presence) MakeRanges() = ranges;
            else ranges_.reset();
            rectangle_ = rectangle;
        }
        // An empty source hands over its reference as well.
        return PutSpatialReference(reference.Get());
    });
}

static bool AreNear(const WKSEnvelope& a, const WKSEnvelope& b, double tolerance) {
    // The test for equality comes first because the difference of two equal infinities is NaN,
    // which no tolerance covers.
    const auto near = [&](double u, double v) { return u == v || tolerance >= std::abs(u - v); };
    return near(a.xMin, b.xMin) && near(a.yMin, b.yMin) && near(a.xMax, b.xMax) && near(a.yMax, b.yMax);
}

// Ranges count as far as both envelopes are aware of them.
HRESULT Envelope::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    // The cast is needed for the addresses to match, as the object has many bases. An envelope
    // equals itself without its coordinates being compared.
    if (other == static_cast<IClone*>(this)) return Answer(equal, true);
    *equal = VARIANT_FALSE;
    const auto envelope = Query<IEnvelope>(other);
    if (!envelope) return S_FALSE;
    return AtBoundary([&] {
        if (!SpatialReferencesEqual(reference_.Get(), SpatialReferenceOf(*envelope).Get())) return S_FALSE;
        const ToleranceScope tolerances(This(), 0, Enclosing::Replace);
        const WKSEnvelope rectangle = RectOf(envelope.Get());
        const auto [low, high] = RangesOf(envelope.Get());
        // An empty envelope matches only another empty one, and the ranges still have to agree.
        const bool samePosition = Empty() ? ZEPH::IsEmpty(rectangle) : AreNear(rectangle_, rectangle, tolerances.xy);
        return Answer(equal, samePosition && EqualsTolerant(Ranges().low, low, tolerances) &&
                                 EqualsTolerant(Ranges().high, high, tolerances));
    });
}

// IGeometryMemoryEstimatorImpl

HRESULT Envelope::EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) {
    constexpr uint64_t kObject = 304, kRanges = 64;  // what callers have always been told
    return GiveMemory(bytes, kObject + (ranges_ ? kRanges : 0), withoutSpatialReference);
}

// Envelopes of any implementation

ComPtr<IEnvelope> NewEnvelope() { return Create<Envelope>(); }

WKSEnvelope RectOf(IEnvelope* envelope) {
    WKSEnvelope rectangle;
    // The local rectangle has no value until the call succeeds, so it is only read then. Null and
    // failure both count as empty.
    return envelope && Succeeded(envelope->QueryWKSCoords(&rectangle)) ? rectangle : kEmptyEnvelope;
}

EnvelopeAttributeBlock RangesOf(IEnvelope* envelope) {
    const EnvelopeAttributeBlock* ranges = nullptr;
    const bool hasRanges = envelope && Succeeded(envelope->QueryAttributeBlock(&ranges)) && ranges;
    // Returns a copy, since the pointer leads into a block that the other envelope owns. Success
    // with a null pointer means that it has no ranges.
    return hasRanges ? *ranges : EnvelopeAttributeBlock{};
}

}  // namespace ZEPH
