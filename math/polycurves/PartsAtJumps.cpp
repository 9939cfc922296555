#include "math/polycurves/PartsAtJumps.h"

#include <cmath>
#include <optional>

#include "math/lines/AttributeJumps.h"

namespace ZEPH {

namespace {

// An overlay may bring points together that lie a tolerance and a step of its grid apart.
double ReachOf(const Tolerances& tolerances) { return 1.15 * tolerances.xy; }

// Where a line stands upright, as down a shaft or where somebody waited.
class UprightRows {
public:
    UprightRows(const PolycurveView& view, uint32_t types, const Tolerances& tolerances)
        : view_(view), types_(types), tolerances_(tolerances) {}

    // Whether short sides in a row are upright, from the first vertex to the last. A way of many short steps is not,
    // whatever its heights. Neither is a short side on a slope, between longer ones that climb much alike.
    bool Has(size_t part, size_t first, size_t last) {
        double reach = 0;
        for (size_t i = first + 1; i <= last; ++i) {
            reach = std::fmax(reach, Distance(view_.points[first], view_.points[i]));
        }
        if (!(ReachOf(tolerances_) >= reach)) return LeansSlightly(part, first, last, reach);
        if (tolerances_.xy / 10 >= reach && !ClimbsAlong(part, first, last)) return true;
        return RisesOddly(part, first, last, kVertexZ) || RisesOddly(part, first, last, kVertexM);
    }

private:
    // Whether it is a shaft beside longer sides, surveyed at several places.
    bool LeansSlightly(size_t part, size_t first, size_t last, double reach) {
        constexpr double kMostLean = 10;  // tolerances
        if (!(kMostLean * tolerances_.xy >= reach && RisesOddly(part, first, last, kVertexZ) && length_ > 0))
            return false;
        const std::span<const double> heights = view_.zs.subspan(first, last + 1 - first);
        return std::ranges::is_sorted(heights) || std::ranges::is_sorted(heights, std::greater());
    }

    // Whether values differ by more than ten tolerances of the way make out elsewhere in the part. Heights that differ by
    // less than the tolerance lie as near to each other as positions may. Up a steep wall, all sides rise that much.
    bool RisesOddly(size_t part, size_t first, size_t last, VertexAttributeType type) {
        if (!(types_ & type)) return false;
        double lowest = INFINITY, highest = -INFINITY;
        for (size_t i = first; i <= last; ++i) {
            const double value = ValueOf(view_.AttributesAt(i), type);
            lowest = std::fmin(lowest, value);
            highest = std::fmax(highest, value);
        }
        double slope = MeanSlope(part, type);
        if (type == kVertexZ) slope = std::fmax(slope, SlopeBeside(part, first, last));
        return highest - lowest > tolerances_.xy * (10 * slope + (type == kVertexZ));
    }

    // Up a steep wall, one side or another is upright.
    bool ClimbsAlong(size_t part, size_t first, size_t last) {
        constexpr double kSteep = 1;
        return (types_ & kVertexZ) && SlopeBeside(part, first, last) > kSteep &&
               !RisesOddly(part, first, last, kVertexZ);
    }

    // Of the next longer sides, the one that climbs less. Those of a leaning shaft climb too steeply to count.
    double SlopeBeside(size_t part, size_t first, size_t last) const {
        constexpr double kSteepest = 10;
        double least = kSteepest;
        bool isKnown = false;
        const auto look = [&](size_t from, size_t to) {
            const double side = Distance(view_.points[from], view_.points[to]);
            if (!(side > ReachOf(tolerances_))) return false;
            const double slope = std::abs(view_.zs[to] - view_.zs[from]) / side;
            if (HasValue(slope)) least = std::fmin(least, slope);
            return isKnown = true;
        };
        for (size_t i = first; i > view_.PartStart(part) && !look(i - 1, i); --i) {}
        for (size_t i = last; i + 1 < view_.PartEnd(part) && !look(i, i + 1); ++i) {}
        return isKnown ? least : 0;
    }

    double MeanSlope(size_t part, VertexAttributeType type) {
        if (part_ != part) {
            part_ = part;
            length_ = 0;
            double rise = 0, run = 0;
            for (size_t i = view_.PartStart(part) + 1; i < view_.PartEnd(part); ++i) {
                const double side = Distance(view_.points[i - 1], view_.points[i]);
                if (!(side > ReachOf(tolerances_))) continue;
                const VertexAttributeRecord from = view_.AttributesAt(i - 1), to = view_.AttributesAt(i);
                length_ += side;
                if (HasValue(from.z) && HasValue(to.z)) rise += std::abs(to.z - from.z);
                if (HasValue(from.m) && HasValue(to.m)) run += std::abs(to.m - from.m);
            }
            meanZ_ = length_ > 0 ? rise / length_ : 0;
            meanM_ = length_ > 0 ? run / length_ : 0;
        }
        return type == kVertexZ ? meanZ_ : meanM_;
    }

    const PolycurveView& view_;
    const uint32_t types_;
    const Tolerances& tolerances_;
    size_t part_ = SIZE_MAX;  // the one whose slopes are known
    double length_ = 0;       // of sides longer than the tolerance
    double meanZ_ = 0, meanM_ = 0;
};

// Whether the side that ends at a vertex jumps. What changes hardly more than it leads on is a slope, or a way with
// measures, like any other.
bool RisesSteeply(const PolycurveView& view, size_t vertex, uint32_t types, const Tolerances& tolerances) {
    const VertexAttributeRecord from = view.AttributesAt(vertex - 1), to = view.AttributesAt(vertex);
    const double most = 2 * Distance(view.points[vertex - 1], view.points[vertex]);
    uint32_t jumps = JumpsBetween(from, to, tolerances) & types;
    if (most >= std::fabs(to.z - from.z)) jumps &= ~kVertexZ;
    if (most >= std::fabs(to.m - from.m)) jumps &= ~kVertexM;
    return jumps != 0;
}

}  // namespace

std::vector<int32_t> PartStartsWithJumps(const PolycurveView& view, uint32_t types, const Tolerances& tolerances) {
    std::vector<int32_t> starts(view.partStarts.begin(), view.partStarts.end());
    types &= view.Awareness();
    if (types == 0) return starts;
    UprightRows upright(view, types, tolerances);
    for (size_t part = 0; part < view.PartCount(); ++part) {
        std::optional<size_t> first;  // of short sides in a row
        for (const PolySegment& segment : Segments(view, part, part + 1)) {
            const bool isShort = segment.IsLine() && ReachOf(tolerances) >= Distance(segment.from, segment.to);
            if (isShort && !first) first = segment.vertex;
            if (!first || (isShort && !segment.isLast)) continue;
            const size_t last = segment.vertex + isShort;
            if (upright.Has(part, *first, last)) {
                for (size_t i = *first + 1; i <= last; ++i) {
                    if (RisesSteeply(view, i, types, tolerances)) starts.push_back(static_cast<int32_t>(i));
                }
            }
            first.reset();
        }
    }
    std::ranges::sort(starts);
    return starts;
}

}  // namespace ZEPH
