// The ranges of heights and measures that an envelope has besides its rectangle.

#include <algorithm>
#include <utility>

#include "geometry/Envelope.h"
#include "operators/VertexAttributes.h"

namespace ZEPH {

// IEnvelope to IEnvelope4

static double& ValueIn(VertexAttributeRecord& record, VertexAttributeType type) {
    // Everything but kVertexZ ends up at the measure, so callers must pass one of the two and
    // never a mask of both.
    return type == kVertexZ ? record.z : record.m;
}

// Reads through Ranges() and creates no block. An end without a value is handed out as it is, so
// callers have to test it with HasValue.
ValueRange Envelope::Range(VertexAttributeType type) const {
    return {ValueOf(Ranges().low, type), ValueOf(Ranges().high, type)};
}

bool Envelope::HasValid(VertexAttributeType type) const {
    // Both ends must have a value, one is not enough. The & operators bind before ||, so the masks
    // are combined first, and an empty envelope is valid for any type.
    return Empty() || AttributesWithValues(Ranges().low) & AttributesWithValues(Ranges().high) & type;
}

// The block is made at the first write. The reference stays good only until DropAttributeBlock
// releases the block.
EnvelopeAttributeBlock& Envelope::MakeRanges() {
    if (!ranges_) ranges_ = std::make_unique<EnvelopeAttributeBlock>();
    return *ranges_;
}

// Ranges are kept whether the envelope is aware of the attribute or not.
HRESULT Envelope::PutRange(VertexAttributeType type, ValueRange range) {
    // Making the block may fail for lack of memory, hence AtBoundary. The range is stored as
    // given, neither sorted nor checked, and awareness stays as it was.
    return AtBoundary([&] {
        EnvelopeAttributeBlock& ranges = MakeRanges();
        ValueIn(ranges.low, type) = range.min;
        ValueIn(ranges.high, type) = range.max;
        return S_OK;
    });
}

HRESULT Envelope::PutSortedRange(VertexAttributeType type, ValueRange range) {
    // Ends in the wrong order are exchanged: 10 and 0 are stored as 0 to 10.
    if (range.min > range.max) std::swap(range.min, range.max);
    return PutRange(type, range);
}

HRESULT Envelope::PutLow(VertexAttributeType type, double low) {
    const double high = Range(type).max;
    // A low above the high takes the high along: 7 put into 0 to 5 gives 7 to 7. A missing high
    // fails the comparison too, so the first low put sets both ends.
    return PutRange(type, {low, low <= high ? high : low});
}

HRESULT Envelope::PutHigh(VertexAttributeType type, double high) {
    const double low = Range(type).min;
    // The mirror of PutLow: a high of 3 put into 5 to 5 gives 3 to 3.
    return PutRange(type, {low <= high ? low : high, high});
}

// Either pointer may be null. Missing values are passed on with S_OK, and awareness is not asked
// for.
HRESULT Envelope::QueryRange(VertexAttributeType type, double* low, double* high) const {
    if (low) *low = Range(type).min;
    if (high) *high = Range(type).max;
    return S_OK;
}

// For operations on a range that must be there.
HRESULT Envelope::RequireRange(VertexAttributeType type, ValueRange* range) const {
    *range = Range(type);
    // The range has been filled in already, even if a failure follows. Awareness is tested before
    // the values, so stored heights the envelope is not aware of are reported as not aware, not as
    // missing.
    if (!IsAwareOf(type)) return Report<IEnvelope>(type == kVertexZ ? kNotZAware : kNotMAware);
    if (HasValue(range->min) && HasValue(range->max)) return S_OK;
    return Report<IEnvelope>(type == kVertexZ ? kMissingZ : kMissingM);
}

HRESULT Envelope::OffsetRange(VertexAttributeType type, double offset) {
    ValueRange range;
    const HRESULT result = RequireRange(type, &range);
    // Both ends move by the same amount, so the order of the range is kept.
    return Failed(result) ? result : PutRange(type, {range.min + offset, range.max + offset});
}

// A range that would shrink to less than nothing becomes its centre.
HRESULT Envelope::ExpandRange(VertexAttributeType type, double by, VARIANT_BOOL asRatio) {
    ValueRange range;
    if (const HRESULT result = RequireRange(type, &range); Failed(result)) return result;
    const double center = (range.min + range.max) / 2, half = range.max - center;
    // A distance is added at each end, so the whole range grows by twice as much. From 0 to 10 a
    // ratio of 0.5 gives 2.5 to 7.5. From 1 to 11 a distance of -6 would leave a half of -1, which
    // becomes 0, and the range is 6 to 6.
    const double wanted = std::max(0.0, asRatio ? half * by : half + by);
    return PutRange(type, {center - wanted, center + wanted});
}

HRESULT Envelope::GetDepth(double* depth) {
    if (!depth) return E_POINTER;
    ValueRange range;
    const HRESULT result = RequireRange(kVertexZ, &range);
    // After a failure the caller's depth keeps its old value.
    if (Succeeded(result)) *depth = range.max - range.min;
    return result;
}

HRESULT Envelope::PutDepth(double depth) {
    ValueRange range;
    if (const HRESULT result = RequireRange(kVertexZ, &range); Failed(result)) return result;
    const double center = (range.min + range.max) / 2;
    // The centre stays where it was: a depth of 4 put on 6 to 6 gives 4 to 8.
    return PutRange(kVertexZ, {center - depth / 2, center + depth / 2});
}

HRESULT Envelope::PutAttributeBlock(const EnvelopeAttributeBlock* ranges) {
    if (!ranges) return E_POINTER;
    return AtBoundary([&] {
        // The whole block is copied, so the awareness of both ends is replaced along with the
        // values.
        MakeRanges() = *ranges;
        return S_OK;
    });
}

HRESULT Envelope::PutWKSEnvelopeZ(const WKSEnvelopeZ* envelope) {
    if (!envelope) return E_POINTER;
    rectangle_ = InPlane(*envelope);
    // Without a lowest height the whole block goes, and with it measures and awareness. With one,
    // only the heights are replaced, and awareness is not switched on.
    return HasValue(envelope->zMin) ? PutRange(kVertexZ, {envelope->zMin, envelope->zMax}) : DropAttributeBlock();
}

// Only what both envelopes are aware of, and the other one has.
void Envelope::WidenRanges(const EnvelopeAttributeBlock& other) {
    const uint32_t present = AttributesWithValues(other.low) & AttributesWithValues(other.high);
    for (const VertexAttributeType type : {kVertexZ, kVertexM}) {
        // The lines below go straight to ranges_, which exists only once something has been put
        // there. This test for awareness has to come first.
        if (!(Ranges().low.presence & other.low.presence & present & type)) continue;
        double &low = ValueIn(ranges_->low, type), &high = ValueIn(ranges_->high, type);
        // The comparison is negated so that a missing end of our own, which fails it, takes the
        // other's value. From 0 to 5 and 3 to 9 comes 0 to 9.
        if (!(low <= ValueOf(other.low, type))) low = ValueOf(other.low, type);
        if (!(high >= ValueOf(other.high, type))) high = ValueOf(other.high, type);
    }
}

// Ranges that only touch have nothing in common, unless one of them is a single value.
void Envelope::NarrowRanges(const EnvelopeAttributeBlock& other) {
    // Here our own values must be present as well: a missing range cannot be narrowed and stays
    // missing, while WidenRanges would fill it.
    const uint32_t present = AttributesWithValues(other.low) & AttributesWithValues(other.high) &
                             AttributesWithValues(Ranges().low) & AttributesWithValues(Ranges().high);
    for (const VertexAttributeType type : {kVertexZ, kVertexM}) {
        if (!(Ranges().low.presence & other.low.presence & present & type)) continue;
        const ValueRange a = Range(type), b{ValueOf(other.low, type), ValueOf(other.high, type)};
        const ValueRange common{std::max(a.min, b.min), std::min(a.max, b.max)};
        // From 0 to 5 and 5 to 9 the common range is 5 to 5, and as neither is a single value both
        // ends lose theirs. From 7 to 7 twice, 7 to 7 remains.
        const bool single = a.min == a.max || b.min == b.max;
        const bool meet = single ? common.min <= common.max : common.min < common.max;
        ValueIn(ranges_->low, type) = meet ? common.min : kNoValue;
        ValueIn(ranges_->high, type) = meet ? common.max : kNoValue;
    }
}

// IEnvelope3D

static constexpr Failure kBoxWithoutHeights{GEOMETRY_E_NOT_Z_AWARE, 268};

static bool HasHeights(const WKSEnvelopeZ& box) { return HasValue(box.zMin) && HasValue(box.zMax); }

// Tests awareness and references before anything changes. An empty envelope on either side then
// settles the result before heights are asked for, so only two real boxes can fail for lack of
// them.
HRESULT Envelope::Intersect3D(IEnvelope* other) {
    if (!other) return E_POINTER;
    const EnvelopeAttributeBlock ranges = RangesOf(other);
    if (!IsAwareOf(kVertexZ) || !(ranges.low.presence & kVertexZ)) return Report<IEnvelope3D>(kNotZAware);
    if (!AgreeOnReference(*other)) return Report<IEnvelope3D>(kDifferentSpatialReferences);
    if (Empty()) return S_OK;
    const WKSEnvelopeZ box = WithHeights(RectOf(other), ranges.low.z, ranges.high.z);
    if (ZEPH::IsEmpty(box)) return SetEmpty();
    if (!HasHeights(Box()) || !HasHeights(box)) return Report<IEnvelope3D>(kBoxWithoutHeights);
    const WKSEnvelopeZ common = Intersection(Box(), box);
    if (ZEPH::IsEmpty(common)) return SetEmpty();
    rectangle_ = InPlane(common);
    PutRange(kVertexZ, {common.zMin, common.zMax});
    // The heights were put just before and lie within the other's, so this pass leaves them alone
    // and narrows the measures. Even a flat result of 5 to 5 stays, since it counts as a single
    // value.
    NarrowRanges(ranges);
    return S_OK;
}

HRESULT Envelope::Union3D(IEnvelope* other) {
    if (!other) return E_POINTER;
    const EnvelopeAttributeBlock ranges = RangesOf(other);
    if (!IsAwareOf(kVertexZ) || !(ranges.low.presence & kVertexZ)) return Report<IEnvelope3D>(kNotZAware);
    if (!AgreeOnReference(*other)) return Report<IEnvelope3D>(kDifferentSpatialReferences);
    const WKSEnvelopeZ box = WithHeights(RectOf(other), ranges.low.z, ranges.high.z);
    if (ZEPH::IsEmpty(box)) return S_OK;
    // An empty envelope needs no heights of its own, as it has nothing to add to the other's box.
    // An empty other one has already returned S_OK.
    if (!HasHeights(box) || !(Empty() || HasHeights(Box()))) return Report<IEnvelope3D>(kNotZAware);
    const WKSEnvelopeZ both = ZEPH::Union(Box(), box);
    rectangle_ = InPlane(both);
    PutRange(kVertexZ, {both.zMin, both.zMax});
    // The heights already span both boxes, so this is left to widen the measures.
    WidenRanges(ranges);
    return S_OK;
}

// IAttributeAwareness

HRESULT Envelope::GetAttributeAwareness(uint32_t* mask) {
    if (!mask) return E_POINTER;
    *mask = Ranges().low.presence;
    // No awareness is a success, but with S_FALSE.
    return *mask ? S_OK : S_FALSE;
}

// A mask above 0xFF fails, while smaller bits that are neither heights nor measures are dropped
// without a word.
HRESULT Envelope::PutAttributeAwareness(uint32_t mask) {
    if (mask > 0xFF) return Report<IAttributeAwareness>(kInvalidAwareness);
    mask &= kVertexZ | kVertexM;
    // The block goes only if it holds no values. Otherwise it stays with its awareness off, and
    // the values are there again once awareness returns.
    if (!mask && !AttributesWithValues(Ranges().low)) return DropAttributeBlock();
    return AtBoundary([&] {
        EnvelopeAttributeBlock& ranges = MakeRanges();
        // Both ends must agree: the code reads awareness from the low end alone in several places.
        ranges.low.presence = ranges.high.presence = static_cast<uint8_t>(mask);
        return S_OK;
    });
}

HRESULT Envelope::QueryAttributesWithValues(uint32_t* mask) {
    if (!mask) return E_POINTER;
    *mask = AttributesWithValues(Ranges().low) | AttributesWithValues(Ranges().high);
    return *mask ? S_OK : S_FALSE;
}

HRESULT Envelope::QueryAttributesWithValuesAtBothEnds(uint32_t* mask) {
    if (!mask) return E_POINTER;
    *mask = Empty() ? ~0x2Fu : AttributesWithValues(Ranges().low) & AttributesWithValues(Ranges().high);
    return *mask ? S_OK : S_FALSE;
}

// Removes values but not awareness, so an aware envelope then reports missing heights. The block
// itself stays.
HRESULT Envelope::ClearAttributeValues(uint32_t mask) {
    if (!ranges_) return S_OK;
    for (VertexAttributeRecord* end : {&ranges_->low, &ranges_->high}) {
        if (mask & kVertexZ) end->z = kNoValue;
        if (mask & kVertexM) end->m = kNoValue;
        if (mask & kVertexID) end->id = 0;
    }
    return S_OK;
}

// Values and awareness go together. S_OK lets callers end with this call.
HRESULT Envelope::DropAttributeBlock() {
    ranges_.reset();
    return S_OK;
}

}  // namespace ZEPH
