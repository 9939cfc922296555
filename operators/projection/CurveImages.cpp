#include "operators/projection/CurveImages.h"

#include <algorithm>

#include "math/curves/CurvePositions.h"
#include "operators/shapepreserving/Refinement.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH::operators {

static void AddPoints(const LineCore&, std::vector<WKSPoint>&) {}
static void AddPoints(const CircularArcCore& arc, std::vector<WKSPoint>& points) {
    const bool isClosed = arc.from == arc.to;
    points.push_back(isClosed ? arc.PointAt(0.25) : arc.InteriorPoint());
    points.push_back(arc.center);
}
static void AddPoints(const BezierCore& curve, std::vector<WKSPoint>& points) {
    points.push_back(curve.fromControl);
    points.push_back(curve.toControl);
}
static void AddPoints(const EllipticArcCore& arc, std::vector<WKSPoint>& points) {
    points.push_back(arc.ellipse.center);
}

static LineCore Between(const LineCore&, const WKSPoint& from, const WKSPoint& to, const WKSPoint*, const Tolerances&) {
    return {from, to};
}
static CircularArcCore Between(const CircularArcCore& arc, const WKSPoint& from, const WKSPoint& to,
                               const WKSPoint* images, const Tolerances& tolerances) {
    if (arc.form != CircularArcCore::Form::Arc || from == to) {
        if (arc.from != arc.to || arc.form != CircularArcCore::Form::Arc) return StraightArc(from, to);
        // Many maps make an ellipse of a circle. One with the mean of both radii has the same area, and strays no farther.
        const WKSPoint quarter = images[0] - images[1], start = from - images[1];
        const double radius = (Length(start) + Length(quarter)) / 2;
        return FullCircle(from - (radius / Length(start)) * start, from, Cross(start, quarter) > 0);
    }
    return ArcKeeping(from, images[0], to, tolerances);
}
static BezierCore Between(const BezierCore& curve, const WKSPoint& from, const WKSPoint& to, const WKSPoint* images,
                          const Tolerances&) {
    return {from, images[0], images[1], to, curve.keepsFromTangent, curve.keepsToTangent};
}
static EllipticArcCore Between(EllipticArcCore arc, const WKSPoint& from, const WKSPoint& to, const WKSPoint* images,
                               const Tolerances&) {
    const bool isClosed = arc.from == arc.to;
    const LineCore guide{arc.from, isClosed ? arc.ellipse.center : arc.to};
    arc.Map(SimilarityOf(guide, {from, isClosed ? images[0] : to}));
    arc.PutEnds(from, isClosed ? from : to);
    return arc;
}

CurveImages::CurveImages(const PolycurveView& view, const Tolerances& tolerances) {
    for (const PolySegment& segment : Segments(view)) {
        if (segment.IsLine()) continue;
        curves_.push_back({CoreOf(segment, tolerances), segment.vertex, points_.size()});
        std::visit([&](const auto& core) { AddPoints(core, points_); }, curves_.back().core);
    }
}

std::vector<CurveRecord> CurveImages::Between(std::span<const WKSPoint> vertices, const Tolerances& tolerances) const {
    std::vector<CurveRecord> records;
    for (const auto& [core, vertex, firstPoint] : curves_) {
        const auto put = [&](const auto& before) {
            const auto curve = operators::Between(before, vertices[vertex], vertices[vertex + 1],
                                                  points_.data() + firstPoint, tolerances);
            if constexpr (std::decay_t<decltype(curve)>::kType != GeometryTypeCode::Line) {
                records.push_back(RecordOf(curve, vertex));
            }
        };
        std::visit(put, core);
    }
    return records;
}

std::vector<bool> CurvesThatStay(const PolycurveView& image, const PolycurveView& source, const Way& way,
                                 const Straying& most, const Tolerances& tolerances) {
    std::vector<WKSPoint> positions;
    for (const PolySegment& segment : Segments(source)) {
        if (segment.IsLine()) continue;
        VisitCore(segment, tolerances, [&](const auto& core) {
            for (const double ratio : kSampleRatios) positions.push_back(core.PointAt(core.ParameterAt(ratio)));
        });
    }
    PointProjection(&way.from, &way.to, way.choices).Run(positions);
    std::vector<bool> stay;
    auto position = positions.begin();
    for (const PolySegment& segment : Segments(image)) {
        if (segment.IsLine()) continue;
        stay.push_back(VisitCore(segment, tolerances, [&](const auto& core) {
            const double distance = most.distance + most.share * core.Length();
            return std::all_of(position, position + std::size(kSampleRatios), [&](const WKSPoint& p) {
                return distance >= core.Nearest(p, ExtendNowhere, {}).distance;
            });
        }));
        position += std::size(kSampleRatios);
    }
    return stay;
}

std::vector<bool> PutCurves(PolycurveData& data, const PolycurveView& original, const Way& way, const Straying& most,
                            const Tolerances& tolerances) {
    CurveImages curves(original, tolerances);
    const bool isWhole =
        std::ranges::equal(data.partStarts, original.partStarts) && data.points.size() == original.points.size() &&
        PointProjection(&way.from, &way.to, way.choices).Run(curves.Points()) == curves.Points().size();
    if (!isWhole) return std::vector<bool>(original.curves.size());
    data.curves = curves.Between(data.points, ToleranceScope(&way.to, kNoValue, 0, Enclosing::Replace));
    return CurvesThatStay(data.View(), original, way, most, tolerances);
}

}  // namespace ZEPH::operators
