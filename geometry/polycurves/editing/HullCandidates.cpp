#include "geometry/polycurves/editing/HullCandidates.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "geometry/segments/SegmentAttributes.h"
#include "math/base/Envelopes.h"
#include "runtime/WorkLimits.h"

namespace ZEPH {

namespace {

// A polygon of a few corners that lies in the convex hull of some points.
class HullCore {
public:
    explicit HullCore(std::span<const WKSPoint> points) {
        constexpr int kDirections = 32;
        for (int i = 0; i < kDirections; ++i) {
            const double angle = -2 * std::numbers::pi * i / kDirections;  // clockwise
            const WKSPoint direction{std::cos(angle), std::sin(angle)};
            const WKSPoint farthest =
                *std::ranges::max_element(points, {}, [&](const WKSPoint& p) { return Dot(p, direction); });
            if (corners_.empty() || farthest != corners_.back()) corners_.push_back(farthest);
        }
        corners_.push_back(corners_.front());
    }

    bool Contains(const WKSEnvelope& box) const {
        for (size_t i = 1; i < corners_.size(); ++i) {
            for (const WKSPoint& corner : CornerRing(box)) {
                if (!(Orientation(corners_[i - 1], corners_[i], corner) < 0)) return false;
            }
        }
        return corners_.size() > 3;
    }

private:
    std::vector<WKSPoint> corners_;
};

}  // namespace

PolycurveData CandidatesForHull(const PolycurveView& view, double maxDeviation, const Tolerances& tolerances) {
    constexpr int kSamples = 8, kFewLines = 32;
    std::vector<WKSPoint> samples(view.points.begin(), view.points.end());
    for (const PolySegment& segment : Segments(view)) {
        if (segment.IsLine()) continue;
        VisitCore(segment, tolerances, [&](const auto& core) {
            for (int i = 1; i < kSamples; ++i) samples.push_back(core.PointAt(static_cast<double>(i) / kSamples));
        });
    }
    const HullCore inside(samples);

    PolycurveData data{.attributes = view.Attributes()};
    const bool hasValues = view.Attributes() & (kVertexZ | kVertexM);
    data.StartPart();
    for (size_t i = 0; i < view.points.size(); ++i) data.Add(view.points[i], view.AttributesAt(i));
    for (const PolySegment& segment : Segments(view)) {
        if (segment.IsLine()) continue;
        const SegmentAttributeBlock attributes = AttributesOf(view, segment);
        VisitCore(segment, tolerances, [&](const auto& core) {
            const int lines = core.LineCount(Fineness{.maxDeviation = maxDeviation});
            const auto positionAt = [&](int i) {
                const double parameter = static_cast<double>(i) / lines;
                return SegmentPosition{parameter, core.PointAt(parameter)};
            };
            std::vector<std::pair<int, int>> stretches{{0, lines}};
            while (!stretches.empty()) {
                const auto [first, last] = stretches.back();
                stretches.pop_back();
                if (inside.Contains(core.Stretch(positionAt(first), positionAt(last)).Envelope())) continue;
                if (last - first > kFewLines) {
                    const int middle = first + (last - first) / 2;
                    stretches.insert(stretches.end(), {{middle, last}, {first, middle}});
                    continue;
                }
                for (int i = std::max(first, 1); i < last; ++i) {
                    const SegmentPosition at = positionAt(i);
                    // It takes the length of the curve. Without values, any between the ends will do.
                    const double ratio = hasValues ? core.RatioAt(at.parameter) : 0.5;
                    data.Add(at.point, AttributesOfPiece(attributes, 0, ratio).to);
                }
                WorkLimits::Current().Add(last - first);
            }
        });
    }
    return data;
}

}  // namespace ZEPH
