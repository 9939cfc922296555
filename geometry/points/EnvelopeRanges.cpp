// The ranges of heights and measures that an envelope has besides its rectangle.

#include <algorithm>
#include <cmath>
#include <utility>

#include "geometry/base/UsableNumbers.h"
#include "geometry/points/Envelope.h"
#include "math/lines/VertexAttributes.h"

namespace ZEPH {

// IEnvelope to IEnvelope4

static double& ValueIn(VertexAttributeRecord& record, VertexAttributeType type) {
    // Any type but kVertexZ ends up at the measure, so callers must pass one of the two.
    return type == kVertexZ ? record.z : record.m;
}

static ValueRange RangeIn(const EnvelopeAttributeBlock& ranges, VertexAttributeType type) {
    return {ValueOf(ranges.low, type), ValueOf(ranges.high, type)};
}

// Mask of the attributes that have a value at both ends.
static uint32_t CompleteRanges(const EnvelopeAttributeBlock& ranges) {
    return AttributesWithValues(ranges.low) & AttributesWithValues(ranges.high);
}

ValueRange Envelope::Range(VertexAttributeType type) const { return RangeIn(Ranges(), type); }

// An empty envelope counts as valid whatever its ranges hold. Union3D relies on this to let an
// empty envelope gather the boxes of others.
bool Envelope::HasValid(VertexAttributeType type) const { return Empty() || CompleteRanges(Ranges()) & type; }

EnvelopeAttributeBlock& Envelope::MakeRanges() {
    // The block comes into being with the first write. ranges_ may be null until then and again
    // after DropAttributeBlock, so code that writes goes through here.
    if (!ranges_) ranges_ = std::make_unique<EnvelopeAttributeBlock>();
    return *ranges_;
}

// Ranges are kept whether the envelope is aware of the attribute or not.
void Envelope::KeepRange(VertexAttributeType type, ValueRange range) {
    // Only the values change. The presence bits, which hold the awareness, stay as they are, so
    // heights put into an unaware envelope are there once it becomes aware.
    EnvelopeAttributeBlock& ranges = MakeRanges();
    ValueIn(ranges.low, type) = range.min;
    ValueIn(ranges.high, type) = range.max;
}

HRESULT Envelope::PutRange(VertexAttributeType type, ValueRange range) {
    return AtBoundary([&] {
        KeepRange(type, range);
        return S_OK;
    });
}

HRESULT Envelope::PutSortedRange(VertexAttributeType type, ValueRange range) {
    // Turns 10, 0 into 0, 10. With a missing end the comparison is false and both values stay
    // where they are.
    if (range.min > range.max) std::swap(range.min, range.max);
    return PutRange(type, range);
}

HRESULT Envelope::PutLow(VertexAttributeType type, double low) {
    const double high = Range(type).max;
    // The other end is kept while the order holds and otherwise follows. A missing high end fails
    // the comparison as well, so a low end of 5 put into a new envelope gives 5 to 5.
    return PutRange(type, {low, low <= high ? high : low});
}

HRESULT Envelope::PutHigh(VertexAttributeType type, double high) {
    const double low = Range(type).min;
    // The mirror image of PutLow: a high end of 3 put on 5 to 5 gives 3 to 3.
    return PutRange(type, {low <= high ? low : high, high});
}

HRESULT Envelope::QueryRange(VertexAttributeType type, double* low, double* high) const {
    if (low) *low = Range(type).min;
    if (high) *high = Range(type).max;
    return S_OK;
}

// For operations on a range that must be there. Throws FailedCall.
ValueRange Envelope::RequiredRange(VertexAttributeType type) const {
    // Awareness is tested first, so an unaware envelope gets that error whether it has values or
    // not. Missing values are reported for aware envelopes alone.
    if (!IsAwareOf(type)) throw FailedCall{Report<IEnvelope>(NotAwareOf(type))};
    const bool isComplete = CompleteRanges(Ranges()) & type;
    if (!isComplete) throw FailedCall{Report<IEnvelope>(type == kVertexZ ? kMissingZ : kMissingM)};
    return Range(type);
}

HRESULT Envelope::OffsetRange(VertexAttributeType type, double offset) {
    return AtBoundary([&] {
        // RequiredRange throws, which is why it is called inside AtBoundary. Both checks come
        // before PutRange, so a refused call leaves the range as it was.
        const auto [min, max] = RequiredRange(type);
        Check(UsableFactors(offset));
        return PutRange(type, {min + offset, max + offset});
    });
}

// A range that would shrink to less than nothing becomes its centre.
HRESULT Envelope::ExpandRange(VertexAttributeType type, double by, VARIANT_BOOL asRatio) {
    return AtBoundary([&] {
        const auto [min, max] = RequiredRange(type);
        Check(UsableFactors(by));
        // The amount counts for each end, not for the whole range. For 0 to 10 the centre is 5 and
        // the half 5: a ratio of 0.5 gives 2.5 to 7.5. For 1 to 11 a distance of -6 would make the
        // half -1, which is raised to 0, so both ends become 6.
        const double center = (min + max) / 2, half = max - center;
        const double wanted = std::max(asRatio ? half * by : half + by, 0.0);
        return PutRange(type, {center - wanted, center + wanted});
    });
}

HRESULT Envelope::GetDepth(double* depth) {
    if (!depth) return E_POINTER;
    return AtBoundary([&] {
        const auto [min, max] = RequiredRange(kVertexZ);
        return Give(depth, max - min);
    });
}

HRESULT Envelope::PutDepth(double depth) {
    return AtBoundary([&] {
        const auto [min, max] = RequiredRange(kVertexZ);
        Check(UsableFactors(depth));
        // The centre stays and the ends move: a depth of 4 on a range about 6 gives 4 to 8.
        const double center = (min + max) / 2;
        return PutRange(kVertexZ, {center - depth / 2, center + depth / 2});
    });
}

HRESULT Envelope::PutAttributeBlock(const EnvelopeAttributeBlock* ranges) {
    if (!ranges) return E_POINTER;
    return AtBoundary([&] {
        // Replaces the whole block, awareness included, unlike KeepRange, which touches the values
        // of one attribute.
        MakeRanges() = *ranges;
        return S_OK;
    });
}

HRESULT Envelope::PutWKSEnvelopeZ(const WKSEnvelopeZ* envelope) {
    if (!envelope) return E_POINTER;
    return AtBoundary([&] {
        // The low end decides. Without it the whole block goes, and with it the measures and the
        // awareness, not just the heights.
        if (HasValue(envelope->zMin)) KeepRange(kVertexZ, {envelope->zMin, envelope->zMax});
        else ranges_.reset();
        rectangle_ = InPlane(*envelope);
        return S_OK;
    });
}

// Only what both envelopes are aware of, and the other one has. A missing end takes the other's.
void Envelope::WidenRanges(const EnvelopeAttributeBlock& other) {
    const uint32_t widened = Awareness() & other.low.presence & CompleteRanges(other);
    for (const VertexAttributeType type : {kVertexZ, kVertexM}) {
        // std::fmin and std::fmax pass over a NaN, which is how a missing end of this envelope
        // takes the other's value. std::min and std::max would not do so dependably.
        const ValueRange a = Range(type), b = RangeIn(other, type);
        if (widened & type) KeepRange(type, {std::fmin(a.min, b.min), std::fmax(a.max, b.max)});
    }
}

// Ranges that only touch have nothing in common, unless one of them is a single value.
void Envelope::NarrowRanges(const EnvelopeAttributeBlock& other) {
    // Unlike WidenRanges, this also asks for a complete range on this side, since there is nothing
    // to narrow in a missing one.
    const uint32_t narrowed = Awareness() & other.low.presence & CompleteRanges(Ranges()) & CompleteRanges(other);
    for (const VertexAttributeType type : {kVertexZ, kVertexM}) {
        if (!(narrowed & type)) continue;
        const ValueRange a = Range(type), b = RangeIn(other, type);
        const ValueRange common{std::max(a.min, b.min), std::min(a.max, b.max)};
        // 0 to 5 and 3 to 9 leave 3 to 5. 0 to 5 and 5 to 9 would leave 5 to 5, which is dropped,
        // so the range becomes a missing one. 7 to 7 with itself stays, as flat land would
        // otherwise lose its height in each intersection.
        const bool isSingle = a.min == a.max || b.min == b.max;
        const bool meet = isSingle ? common.min <= common.max : common.min < common.max;
        KeepRange(type, meet ? common : ValueRange{});
    }
}

// IEnvelope3D

static constexpr Failure kBoxWithoutHeights{GEOMETRY_E_NOT_Z_AWARE, 268};

static bool HasHeights(const WKSEnvelopeZ& box) { return HasValue(box.zMin) && HasValue(box.zMax); }

// Both must be aware of heights, and agree on their spatial reference. Throws FailedCall.
WKSEnvelopeZ Envelope::BoxToCombineWith(IEnvelope& other) {
    const auto [low, high] = RangesOf(&other);
    // Looks at the awareness of both envelopes at once: a single unaware one clears the bit.
    if (!(Awareness() & low.presence & kVertexZ)) throw FailedCall{Report<IEnvelope3D>(kNotZAware)};
    AgreeOnReference(other, IEnvelope3D::Id);
    return WithHeights(RectOf(&other), low.z, high.z);
}

HRESULT Envelope::Intersect3D(IEnvelope* other) {
    if (!other) return E_POINTER;
    return AtBoundary([&] {
        const WKSEnvelopeZ box = BoxToCombineWith(*other);
        // An empty envelope stays empty whatever the other holds, so heights are not asked for.
        // The same goes for an empty other one, which empties this envelope.
        if (Empty()) return S_OK;
        if (ZEPH::IsEmpty(box)) return SetEmpty();
        if (!HasHeights(Box()) || !HasHeights(box)) return Report<IEnvelope3D>(kBoxWithoutHeights);
        const WKSEnvelopeZ common = Intersection(Box(), box);
        if (ZEPH::IsEmpty(common)) return SetEmpty();
        // Narrows the measures. It may also change the heights, so the common box is computed
        // before it, and PutWKSEnvelopeZ comes after it to give the box's heights the last word.
        NarrowRanges(RangesOf(other));
        return PutWKSEnvelopeZ(&common);
    });
}

// An empty envelope needs no heights, or none could gather the boxes of others.
HRESULT Envelope::Union3D(IEnvelope* other) {
    if (!other) return E_POINTER;
    return AtBoundary([&] {
        const WKSEnvelopeZ box = BoxToCombineWith(*other);
        if (ZEPH::IsEmpty(box)) return S_OK;
        // The other box needs both heights, while HasValid lets this envelope pass without them if
        // it is empty.
        if (!HasHeights(box) || !HasValid(kVertexZ)) return Report<IEnvelope3D>(kNotZAware);
        // Taken before WidenRanges alters this envelope's heights. The result spans a gap between
        // the boxes: heights 0 to 5 and 7 to 9 become 0 to 9.
        const WKSEnvelopeZ both = ZEPH::Union(Box(), box);
        WidenRanges(RangesOf(other));
        return PutWKSEnvelopeZ(&both);
    });
}

// IAttributeAwareness

HRESULT Envelope::PutAttributeAwareness(uint32_t mask) {
    if (mask > kLargestAttributeMask) return Report<IAttributeAwareness>(kInvalidAwareness);
    mask &= kVertexZ | kVertexM;
    // With neither awareness nor low values there is nothing to keep, so the block goes. Otherwise
    // values outlive the loss of awareness and count again when it returns.
    if (!mask && !AttributesWithValues(Ranges().low)) return DropAttributeBlock();
    return AtBoundary([&] {
        EnvelopeAttributeBlock& ranges = MakeRanges();
        // Both ends must carry the same mask, because WidenRanges, NarrowRanges and
        // BoxToCombineWith read the awareness from the low end alone.
        ranges.low.presence = ranges.high.presence = static_cast<uint8_t>(mask);
        return S_OK;
    });
}

HRESULT Envelope::QueryAttributesWithValues(uint32_t* mask) {
    return AnswerMask(mask, AttributesWithValues(Ranges().low) | AttributesWithValues(Ranges().high));
}

HRESULT Envelope::QueryAttributesWithValuesAtBothEnds(uint32_t* mask) {
    // An empty envelope claims all attributes, in keeping with HasValid.
    return AnswerMask(mask, Empty() ? kAnyAttribute : CompleteRanges(Ranges()));
}

HRESULT Envelope::ClearAttributeValues(uint32_t mask) {
    if (!ranges_) return S_OK;
    ClearValues(ranges_->low, mask);
    ClearValues(ranges_->high, mask);
    return S_OK;
}

HRESULT Envelope::DropAttributeBlock() {
    ranges_.reset();
    return S_OK;
}

}  // namespace ZEPH
