/*
 * Compares, merges and interpolates the heights, measures and IDs of vertices, first on single
 * records and then on the two end records of a segment. Merging and the segment functions go by
 * which values are there, while the comparisons go by the presence masks. Two functions lead from
 * a ratio to a value and two lead back from values to ratios; both ways have to settle what holds
 * when an end has no value. No state is kept between calls, and only the merging writes to its
 * arguments.
 */
#include "math/lines/VertexAttributes.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ZEPH {

static bool Has(const VertexAttributeRecord& record, VertexAttributeType type) {
    return AttributesWithValues(record) & type;
}

static bool BothHave(const SegmentAttributeBlock& block, VertexAttributeType type) {
    return Has(block.from, type) && Has(block.to, type);
}

// Records

FilledRecords FillMissingAttributes(VertexAttributeRecord& first, VertexAttributeRecord& second) {
    // Masks of values, not of presence: with a height in one record and a measure and an ID in the
    // other, each ends up with all three, while both presence masks stay as they were.
    const uint32_t inFirst = AttributesWithValues(first), inSecond = AttributesWithValues(second);
    const auto fill = [](VertexAttributeRecord& target, const VertexAttributeRecord& source, uint32_t types) {
        if (types & kVertexZ) target.z = source.z;
        if (types & kVertexM) target.m = source.m;
        if (types & kVertexID) target.id = source.id;
        return types != 0;
    };
    return {fill(first, second, inSecond & ~inFirst), fill(second, first, inFirst & ~inSecond)};
}

int Compare(const VertexAttributeRecord& a, const VertexAttributeRecord& b, const Tolerances& tolerances) {
    // Records without a common attribute compare as equal, so equality does not carry over from
    // pair to pair: heights 5 and 5.5 differ, yet both equal a record that knows only a measure.
    const uint32_t common = a.presence & b.presence;
    int order = 0;
    // IDs are compared exactly, whatever the tolerances. The difference of two truth values gives
    // -1, 0 or 1 and cannot overflow as a difference of IDs could.
    if (common & kVertexID) order = (a.id > b.id) - (a.id < b.id);
    if (order == 0 && common & kVertexZ) order = CompareAttributeValues(a.z, b.z, tolerances.ForAttribute(kVertexZ));
    if (order == 0 && common & kVertexM) order = CompareAttributeValues(a.m, b.m, tolerances.ForAttribute(kVertexM));
    return order;
}

bool EqualsTolerant(const VertexAttributeRecord& a, const VertexAttributeRecord& b, const Tolerances& tolerances) {
    return Compare(a, b, tolerances) == 0;
}

bool EqualsExact(const VertexAttributeRecord& a, const VertexAttributeRecord& b) {
    // Two missing heights count as equal here, which a plain == on NaN would deny.
    return a.presence == b.presence && a.id == b.id && CompareAttributeValues(a.z, b.z, 0) == 0 &&
           CompareAttributeValues(a.m, b.m, 0) == 0;
}

// Segments

double MaxValue(const SegmentAttributeBlock& block, VertexAttributeType type) {
    const double from = ValueOf(block.from, type), to = ValueOf(block.to, type);
    // A NaN must not reach std::max, whose answer would then depend on the order of its arguments.
    // For IDs, a missing one is 0 and would win every minimum below.
    if (Has(block.from, type) != Has(block.to, type)) return Has(block.from, type) ? from : to;
    return std::max(from, to);
}

double MinValue(const SegmentAttributeBlock& block, VertexAttributeType type) {
    const double from = ValueOf(block.from, type), to = ValueOf(block.to, type);
    if (Has(block.from, type) != Has(block.to, type)) return Has(block.from, type) ? from : to;
    return std::min(from, to);
}

double InterpolateAttribute(const SegmentAttributeBlock& block, VertexAttributeType type, double ratio,
                            const Tolerances& tolerances) {
    // Without both values, the ratio itself tells whether an end is meant.
    const bool both = BothHave(block, type);
    // With ends 0 and 1, the value computed below is the ratio itself.
    const double from = both ? ValueOf(block.from, type) : 0, to = both ? ValueOf(block.to, type) : 1;
    // Equal ends skip the formula, as its rounding could give a value slightly off both.
    const double value = from == to ? from : (1 - ratio) * from + ratio * to;
    constexpr double kRounding = 1e-9;  // of a ratio that was told from distances
    const double tolerance = std::max(tolerances.ForAttribute(type), both ? 0 : kRounding);
    // Only the nearer end is tried, so a tolerance wider than the whole segment still gives each
    // half the value of its own end. From 0 to 10 at ratio 0.25 the value is 2.5; with a tolerance
    // of 3 it becomes 0.
    if (ratio < 0.5) {
        if (CompareTolerant(value, from, tolerance) == 0) return ValueOf(block.from, type);
    } else {
        if (CompareTolerant(value, to, tolerance) == 0) return ValueOf(block.to, type);
    }
    return both ? value : type == kVertexID ? 0 : kNoValue;
}

VertexAttributeRecord Interpolate(const SegmentAttributeBlock& block, double ratio, uint32_t types) {
    VertexAttributeRecord record;
    // The mask is that of the start, whichever types are asked for. Values not asked for keep the
    // defaults of a new record.
    record.presence = block.from.presence;
    if (types & kVertexZ) record.z = InterpolateAttribute(block, kVertexZ, ratio, {});
    if (types & kVertexM) record.m = InterpolateAttribute(block, kVertexM, ratio, {});
    if (types & kVertexID) {
        // Unlike in InterpolateAttribute, IDs are not averaged: between 4 and 9, ratio 0 gives 4,
        // ratio 1 gives 9 and any other gives 0, which is no ID.
        record.id = ratio == 0 || block.from.id == block.to.id ? block.from.id : ratio == 1 ? block.to.id : 0;
    }
    return record;
}

std::optional<double> RatioForValue(const SegmentAttributeBlock& block, VertexAttributeType type, double value,
                                    const Tolerances& tolerances) {
    const double tolerance = tolerances.ForAttribute(type);
    const double from = ValueOf(block.from, type), to = ValueOf(block.to, type);
    const auto isHere = [&](double end) { return CompareTolerant(value, end, tolerance) == 0; };
    if (!HasValue(value)) return std::nullopt;
    // This has to come before the tests of the ends, which would answer 0 for a level segment. It
    // also keeps the division at the bottom from a difference of zero.
    if (BothHave(block, type) && CompareTolerant(from, to, tolerance) == 0) {
        if (!isHere(from)) return std::nullopt;
        return std::numeric_limits<double>::infinity();
    }
    if (Has(block.from, type) && isHere(from)) return 0;
    if (Has(block.to, type) && isHere(to)) return 1;
    // A value slightly outside has been matched to an end by now. From 10 to 20 with tolerance 1,
    // 20.5 gives 1, 25 gives nothing and 15 gives 0.5.
    if (!BothHave(block, type) || value < std::min(from, to) || value > std::max(from, to)) return std::nullopt;
    return (value - from) / (to - from);
}

std::optional<RatioRange> RatiosForRange(const SegmentAttributeBlock& block, VertexAttributeType type,
                                         double firstValue, double secondValue, const Tolerances& tolerances) {
    const double tolerance = tolerances.ForAttribute(type);
    const auto compare = [&](double a, double b) { return CompareTolerant(a, b, tolerance); };
    if (!BothHave(block, type) || !HasValue(firstValue) || !HasValue(secondValue)) return std::nullopt;
    if (compare(firstValue, secondValue) == 0) return std::nullopt;

    const double from = ValueOf(block.from, type), to = ValueOf(block.to, type);
    const double least = std::min(from, to), greatest = std::max(from, to);
    if (compare(firstValue, least) < 0 && compare(secondValue, least) < 0) return std::nullopt;
    if (compare(firstValue, greatest) > 0 && compare(secondValue, greatest) > 0) return std::nullopt;
    // A level segment lies wholly in the range, so only the order of the values is left to tell:
    // at level 10, asking for 12 to 5 gives 1 to 0.
    if (compare(from, to) == 0) { return firstValue < secondValue ? RatioRange{0, 1} : RatioRange{1, 0}; }
    const auto ratioOf = [&](double value) {
        if (compare(value, from) == 0) return 0.0;
        if (compare(value, to) == 0) return 1.0;
        // Bounds beyond the segment are cut to its ends: on 10 to 20, the values 12 and 30 give
        // 0.2 and, instead of 2, 1.
        return std::clamp((value - from) / (to - from), 0.0, 1.0);
    };
    const RatioRange range{ratioOf(firstValue), ratioOf(secondValue)};
    // The range meets the segment in a single point, as 20 to 30 does on 10 to 20, where both
    // ratios are 1.
    if (range.first == range.second) return std::nullopt;
    return range;
}

}  // namespace ZEPH
