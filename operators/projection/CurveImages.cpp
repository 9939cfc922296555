#include "operators/projection/CurveImages.h"

#include <algorithm>

#include "geometry/polycurves/editing/Densify.h"
#include "geometry/polycurves/editing/DensifyLimits.h"
#include "math/curves/CurvePositions.h"
#include "math/polycurves/PolycurveSplits.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH::operators {

static void AddPoints(const LineCore&, std::vector<WKSPoint>&) {}
static void AddPoints(const CircularArcCore& arc, std::vector<WKSPoint>& points) {
    if (arc.from != arc.to) return points.push_back(arc.InteriorPoint());
    for (const double parameter : {0.25, 0.5, 0.75}) points.push_back(arc.PointAt(parameter));
}
static void AddPoints(const BezierCore& curve, std::vector<WKSPoint>& points) {
    points.push_back(curve.fromControl);
    points.push_back(curve.toControl);
}
static void AddPoints(const EllipticArcCore& arc, std::vector<WKSPoint>& points) {
    points.push_back(arc.PointAt(0.5));
    if (arc.from == arc.to) points.push_back(arc.PointAt(0.25));
}

static LineCore Between(const LineCore&, const WKSPoint& from, const WKSPoint& to, const WKSPoint*, const Tolerances&) {
    return {from, to};
}
static CircularArcCore Between(const CircularArcCore& arc, const WKSPoint& from, const WKSPoint& to,
                               const WKSPoint* images, const Tolerances& tolerances) {
    if (arc.form != CircularArcCore::Form::Arc || from == to) {
        if (arc.from != arc.to || arc.form != CircularArcCore::Form::Arc) return StraightArc(from, to);
        // Many maps make an ellipse of a circle. One with the mean of two diameters has the same area, and strays no farther.
        // Where the scale grows across the map, the image of the centre is not in the middle.
        const WKSPoint middle = 0.25 * (from + images[0] + images[1] + images[2]), outwards = from - middle;
        const double radius = (Distance(from, images[1]) + Distance(images[0], images[2])) / 4;
        return FullCircle(from - (radius / Length(outwards)) * outwards, from, Cross(outwards, images[0] - middle) > 0);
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
    const WKSPoint before[] = {arc.from, arc.PointAt(0.5), isClosed ? arc.PointAt(0.25) : arc.to};
    const WKSPoint after[] = {from, images[0], isClosed ? images[1] : to};
    const Fit<Affine2> fit = FitAffine(before, after);
    arc.Map(fit.status == FitStatus::Good ? fit.forward : SimilarityOf({before[0], before[2]}, {after[0], after[2]}));
    arc.PutEnds(from, to);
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

// Where the map ends between them, the images of neighbours lie on opposite sides of it.
static bool IsTorn(const WKSPoint& from, std::span<const WKSPoint> samples, const WKSPoint& to) {
    constexpr double kMostShare = 0.4;
    WKSPoint last = from;
    double length = 0, longest = 0;
    const auto goTo = [&](const WKSPoint& p) {
        const double step = Distance(last, p);
        length += step;
        longest = std::max(longest, step);
        last = p;
    };
    for (const WKSPoint& p : samples) goTo(p);
    goTo(to);
    return longest > kMostShare * length;
}

std::vector<CurveFit> FitsOfCurves(const PolycurveView& image, const PolycurveView& source, const Way& way,
                                   const Straying& most, const Tolerances& tolerances) {
    constexpr int kSamples = 5;
    std::vector<WKSPoint> positions;
    for (const PolySegment& segment : Segments(source)) {
        if (segment.IsLine()) continue;
        VisitCore(segment, tolerances, [&](const auto& core) {
            for (double i = 1; i <= kSamples; ++i)
                positions.push_back(core.PointAt(core.ParameterAt(i / (kSamples + 1))));
        });
    }
    PointProjection(&way.from, &way.to, way.choices).Run(positions);
    const ToleranceScope tolerancesThere(&way.to, kNoValue, 0, Enclosing::Replace);
    std::vector<CurveFit> fits;
    auto position = positions.begin();
    for (const PolySegment& segment : Segments(image)) {
        if (segment.IsLine()) continue;
        fits.push_back(VisitCore(segment, tolerancesThere, [&](const auto& core) {
            const std::span samples(position, kSamples);
            if (IsTorn(core.from, samples, core.to)) return CurveFit::None;
            const double length = core.Length();
            double offsets = 0;
            for (const WKSPoint& sample : samples) {
                const NearestPosition nearest = core.Nearest(sample, ExtendNowhere, {});
                if (!(most.distance + most.share * length >= nearest.distance)) return CurveFit::None;
                offsets += nearest.right ? nearest.distance : -nearest.distance;
            }
            return std::abs(offsets) / (kSamples + 1) > most.area * length ? CurveFit::Coarse : CurveFit::Good;
        }));
        position += kSamples;
    }
    return fits;
}

// The original as it has to be for its curves to fit: with halves of the coarse ones, and lines for those that do not.
static PolycurveData Prepared(const PolycurveView& original, std::vector<CurveFit> fits, const Tolerances& tolerances) {
    std::vector<bool> keeps;
    for (const CurveFit fit : fits) keeps.push_back(fit != CurveFit::None);
    PolycurveData data = CurvesAsLines(original, FinenessFor(0, 0, false, tolerances), tolerances, keeps);
    std::erase(fits, CurveFit::None);
    std::vector<SplitRequest> middles;
    auto fit = fits.begin();
    for (const PolySegment& segment : Segments(data.View())) {
        if (segment.IsLine() || *fit++ == CurveFit::Good) continue;
        const double length = LengthOf(data.View(), segment, Measure::Plane, tolerances);
        middles.push_back({segment.part, segment.index, length / 2, length});
    }
    if (!middles.empty()) SplitAt(data, std::move(middles), false, 0, tolerances);
    return data;
}

void ProjectWithCurves(PolycurveData& data, const Way& way, const Straying& most, const Tolerances& tolerances,
                       const std::function<bool(PolycurveData&)>& projectVertices) {
    constexpr int kMostHalvings = 3;  // each leaves a thirtieth of the area
    for (int halvings = 0;; ++halvings) {
        const PolycurveData original = data.View().HasCurves() ? data : PolycurveData();
        data.curves.clear();
        const bool isWhole = projectVertices(data);
        if (original.IsEmpty()) return;
        CurveImages curves(original.View(), tolerances);
        std::vector<CurveFit> fits(original.curves.size(), CurveFit::None);
        if (isWhole && std::ranges::equal(data.partStarts, original.partStarts) &&
            data.points.size() == original.points.size() &&
            PointProjection(&way.from, &way.to, way.choices).Run(curves.Points()) == curves.Points().size()) {
            data.curves = curves.Between(data.points, ToleranceScope(&way.to, kNoValue, 0, Enclosing::Replace));
            fits = FitsOfCurves(data.View(), original.View(), way, most, tolerances);
        }
        if (halvings >= kMostHalvings) std::ranges::replace(fits, CurveFit::Coarse, CurveFit::Good);
        if (std::ranges::all_of(fits, [](CurveFit fit) { return fit == CurveFit::Good; })) return;
        data = Prepared(original.View(), std::move(fits), tolerances);
    }
}

}  // namespace ZEPH::operators
