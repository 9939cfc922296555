#include "geometry/polycurves/editing/Densify.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry/segments/AnySegment.h"
#include "geometry/segments/SegmentAttributes.h"
#include "math/polycurves/PolycurvePositions.h"
#include "platform/com/Boundary.h"
#include "runtime/WorkLimits.h"
#include "zeph/Errors.h"

namespace ZEPH {

// Appends what follows the segment's start. Values run on evenly along it.
static uint32_t AddLines(PolycurveData& data, const std::vector<SegmentPosition>& positions, const AnySegment& shape,
                         const SegmentAttributeBlock& attributes) {
    for (size_t i = 1; i < positions.size(); ++i) {
        const bool isLast = i + 1 == positions.size();
        const double ratio =
            isLast ? 1 : std::visit([&](const auto& core) { return core.RatioAt(positions[i].parameter); }, shape);
        data.Add(positions[i].point, isLast ? attributes.to : AttributesOfPiece(attributes, 0, ratio).to);
    }
    return static_cast<uint32_t>(positions.size() - 1);
}

static std::vector<SegmentPosition> EvenPositions(const AnySegment& shape, uint32_t count) {
    return std::visit(
        [&](const auto& core) {
            std::vector<SegmentPosition> positions{{0, core.from}};
            positions.reserve(count + size_t{1});
            for (uint32_t i = 1; i < count; ++i) {
                const double parameter = core.ParameterAt(static_cast<double>(i) / count);
                positions.push_back({parameter, core.PointAt(parameter)});
            }
            positions.push_back({1, core.to});
            return positions;
        },
        shape);
}

// A curve that leads straight from one end to the other.
static bool IsStraight(const AnySegment& shape, const Tolerances& tolerances) {
    if (const auto* arc = std::get_if<CircularArcCore>(&shape)) return arc->form == CircularArcCore::Form::Line;
    if (const auto* arc = std::get_if<EllipticArcCore>(&shape)) return arc->IsLine();
    if (const auto* curve = std::get_if<BezierCore>(&shape)) return curve->IsStraight(tolerances);
    return true;
}

Densified Densify(const PolycurveView& view, const Fineness& fineness, Measure measure, const Tolerances& tolerances) {
    // So many vertices could not be counted, nor held: better to refuse before the first is made.
    constexpr double kMostVertices = 1 << 30;
    double expected = static_cast<double>(view.points.size());
    WorkLimits& limits = WorkLimits::Current();

    Densified result{.data = {.attributes = view.Attributes(), .areas = view.areas}};
    PolycurveData& data = result.data;
    data.points.reserve(view.points.size());
    const bool hasHeights = !view.zs.empty();
    const double limit = fineness.maxLength;
    Fineness ofCurves = fineness;
    ofCurves.maxLength = kNoValue;
    const bool followsCurves = HasValue(fineness.maxDeviation) || HasValue(fineness.maxTurn);

    size_t openPart = SIZE_MAX;
    uint32_t segments = 0;
    for (const PolySegment& segment : Segments(view)) {
        const double length = LengthOf(view, segment, measure, tolerances);
        const bool rises = hasHeights && std::abs(view.zs[segment.vertex] - view.zs[segment.vertex + 1]) > 0;
        if (length == 0 && !rises) continue;
        if (openPart != segment.part) {
            data.StartPart();
            data.Add(segment.from, view.AttributesAt(segment.vertex));
            openPart = segment.part;
        }
        const SegmentAttributeBlock attributes = AttributesOf(view, segment);
        AnySegment shape = LineCore{segment.from, segment.to};
        if (segment.curve) {
            shape = CoreOf(segment, tolerances);
            if (IsStraight(shape, tolerances)) shape = LineCore{segment.from, segment.to};
        }
        const bool isLine = std::holds_alternative<LineCore>(shape);
        if (!isLine) result.onlyHadLines = false;

        DensifiedSegment made{
            segment.part, segment.index, static_cast<uint32_t>(data.partStarts.size() - 1), segments, 1, false};
        if (!isLine && followsCurves) {
            made.count = AddLines(data, PositionsFollowing(shape, ofCurves, tolerances), shape, attributes);
            limits.Add(made.count);
        } else if (limit > 0 && (!isLine || length > limit)) {
            const double count = std::floor(length / limit) + 1;
            expected += count;
            limits.Add(count);
            if (!(expected <= kMostVertices)) throw FailedCall{E_INVALIDARG};
            made.count = AddLines(data, EvenPositions(shape, static_cast<uint32_t>(count)), shape, attributes);
        } else {
            data.AddCurve(shape, attributes.to);
            made.isKept = true;
        }
        segments += made.count;
        result.segments.push_back(made);
    }
    return result;
}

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
                    data.Add(at.point, AttributesOfPiece(attributes, 0, core.RatioAt(at.parameter)).to);
                }
                WorkLimits::Current().Add(last - first);
            }
        });
    }
    return data;
}

PolycurveData CurvesAsLines(const PolycurveView& view, const Fineness& fineness, const Tolerances& tolerances) {
    PolycurveData data{.attributes = view.Attributes(), .areas = view.areas};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        data.StartPart();
        if (view.PartEnd(part) == view.PartStart(part)) continue;
        data.Add(view.Part(part)[0], view.AttributesAt(view.PartStart(part)));
        for (const PolySegment& segment : Segments(view, part, part + 1)) {
            const SegmentAttributeBlock attributes = AttributesOf(view, segment);
            if (segment.IsLine()) {
                data.Add(segment.to, attributes.to);
            } else {
                const AnySegment shape = CoreOf(segment, tolerances);
                const uint32_t lines =
                    AddLines(data, PositionsFollowing(shape, fineness, tolerances), shape, attributes);
                WorkLimits::Current().Add(lines);
            }
        }
    }
    return data;
}

}  // namespace ZEPH
