#include "geometry/polycurves/editing/HullCandidates.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "geometry/segments/SegmentAttributes.h"
#include "math/base/ConvexHull.h"
#include "runtime/WorkLimits.h"
#include "topology/curves/CurveLines.h"

namespace ZEPH {

namespace {

// The convex hull of some points, which tells how deep others lie in it.
class InnerHull {
public:
    explicit InnerHull(std::vector<WKSPoint> points) {
        points.resize(ConvexHull(points, {}, 0));
        if (points.size() < 3) return;
        for (const WKSPoint& p : points) middle_ = middle_ + (1.0 / static_cast<double>(points.size())) * p;
        const auto angleOf = [this](const WKSPoint& p) { return Angle(p - middle_); };
        std::ranges::reverse(points);  // so that angles rise
        std::ranges::rotate(points, std::ranges::min_element(points, {}, angleOf));
        for (const WKSPoint& p : points) angles_.push_back(angleOf(p));
        corners_ = std::move(points);
        corners_.push_back(corners_.front());
        room_ = HUGE_VAL;
        for (size_t i = 1; i < corners_.size(); ++i) {
            room_ = std::min(room_, Cross(Unit(corners_[i] - corners_[i - 1]), middle_ - corners_[i - 1]));
        }
    }

    // At least so far a point is from the outside; 0 where it may lie there. A circle of that size about it is within the cone
    // from the boundary to the largest one about the middle.
    double DepthOf(const WKSPoint& p) const {
        if (corners_.empty()) return 0;
        const auto next = static_cast<size_t>(std::ranges::upper_bound(angles_, Angle(p - middle_)) - angles_.begin());
        const WKSPoint& from = corners_[next > 0 ? next - 1 : angles_.size() - 1];
        const WKSPoint edge = (&from)[1] - from;
        return std::max(0.0, room_ * Cross(edge, p - from) / Cross(edge, middle_ - from));
    }

private:
    WKSPoint middle_{0, 0};
    std::vector<WKSPoint> corners_;  // counterclockwise, the first one twice
    std::vector<double> angles_;     // of the corners, seen from the middle
    double room_ = 0;                // from there to the nearest edge
};

}  // namespace

PolycurveData CandidatesForHull(const PolycurveView& view, double maxDeviation, const Tolerances& tolerances) {
    constexpr int kSamples = 8;
    std::vector<WKSPoint> samples(view.points.begin(), view.points.end());
    std::vector<int> lineCounts;  // by curve
    for (const PolySegment& segment : Segments(view)) {
        if (segment.IsLine()) continue;
        VisitCore(segment, tolerances, [&](const auto& core) {
            const int lines = core.LineCount(Fineness{.maxDeviation = maxDeviation});
            lineCounts.push_back(lines);
            const int step = std::max(lines / kSamples, 1);
            for (int i = step; i < lines; i += step) samples.push_back(core.PointAt(static_cast<double>(i) / lines));
        });
    }
    const InnerHull inside(std::move(samples));

    PolycurveData data{.attributes = view.Attributes()};
    const bool hasValues = view.Attributes() & (kVertexZ | kVertexM);
    data.StartPart();
    for (size_t i = 0; i < view.points.size(); ++i) data.Add(view.points[i], view.AttributesAt(i));
    auto lineCount = lineCounts.begin();
    struct End {
        int number;  // of its line
        SegmentPosition at;
        double depth;
    };
    std::vector<std::pair<End, End>> stretches;
    for (const PolySegment& segment : Segments(view)) {
        if (segment.IsLine()) continue;
        const SegmentAttributeBlock attributes = AttributesOf(view, segment);
        VisitCore(segment, tolerances, [&](const auto& core) {
            const AnySegment curve = core;
            const int lines = *lineCount++, step = std::max(lines / kSamples, 1);
            const auto endAt = [&](int i) {
                const double parameter = static_cast<double>(i) / lines;
                const WKSPoint point = core.PointAt(parameter);
                return End{i, {parameter, point}, inside.DepthOf(point)};
            };
            const size_t before = data.points.size();
            for (int i = 0; i < lines; i += step) stretches.push_back({endAt(i), endAt(std::min(i + step, lines))});
            while (!stretches.empty()) {
                const auto [first, last] = stretches.back();
                stretches.pop_back();
                if (topology::StrayOf(curve, first.at, last.at) <= std::min(first.depth, last.depth)) continue;
                if (last.number > first.number + 1) {
                    const End middle = endAt(first.number + (last.number - first.number) / 2);
                    stretches.insert(stretches.end(), {{middle, last}, {first, middle}});
                } else if (first.number > 0) {
                    // It takes the length of the curve. Without values, any between the ends will do.
                    const double ratio = hasValues ? core.RatioAt(first.at.parameter) : 0.5;
                    data.Add(first.at.point, AttributesOfPiece(attributes, 0, ratio).to);
                }
            }
            WorkLimits::Current().Add(static_cast<double>(data.points.size() - before));
        });
    }
    return data;
}

}  // namespace ZEPH
