#include "operators/projection/CurveImages.h"

#include <algorithm>
#include <cmath>

#include "geometry/polycurves/editing/Densify.h"
#include "math/curves/CurvePositions.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH::operators {

namespace {

// Images of points at equal steps of a curve's parameter. As the steps can be divided by four, those at its quarters are
// among them.
using Images = std::span<const WKSPoint>;
const WKSPoint& AtQuarter(Images images, size_t quarter) { return images[quarter * (images.size() - 1) / 4]; }

// The curve of the same kind through the images.

LineCore CurveThrough(const LineCore&, Images images, const Tolerances&) { return {images.front(), images.back()}; }

CircularArcCore CurveThrough(const CircularArcCore& arc, Images images, const Tolerances& tolerances) {
    const WKSPoint &from = images.front(), &to = images.back();
    if (arc.form != CircularArcCore::Form::Arc) return StraightArc(from, to);
    if (arc.from != arc.to) return ArcKeeping(from, AtQuarter(images, 2), to, tolerances);
    if (from != to) return StraightArc(from, to);
    // Many maps make an ellipse of a circle. One with the mean of two diameters has the same area, and strays no farther.
    // Where the scale grows across the map, the image of the centre is not in the middle.
    const WKSPoint& opposite = AtQuarter(images, 2);
    const WKSPoint middle = 0.25 * (from + AtQuarter(images, 1) + opposite + AtQuarter(images, 3));
    const WKSPoint outwards = from - middle;
    const double radius = (Distance(from, opposite) + Distance(AtQuarter(images, 1), AtQuarter(images, 3))) / 4;
    return FullCircle(from - (radius / Length(outwards)) * outwards, from,
                      Cross(outwards, AtQuarter(images, 1) - middle) > 0);
}

// Control points can lie where the map shows nothing; the curve itself does not.
BezierCore CurveThrough(const BezierCore& curve, Images images, const Tolerances&) {
    const WKSPoint &from = images.front(), &to = images.back();
    const WKSPoint first = 64 * (AtQuarter(images, 1) - from) - (to - from);  // 27 and 9 times the ways to the controls
    const WKSPoint third = 64 * (AtQuarter(images, 3) - from) - 27 * (to - from);
    return {from,
            from + (1. / 72) * (3 * first - third),
            from + (1. / 72) * (3 * third - first),
            to,
            curve.keepsFromTangent,
            curve.keepsToTangent};
}

EllipticArcCore CurveThrough(EllipticArcCore arc, Images images, const Tolerances&) {
    const WKSPoint &from = images.front(), &to = images.back();
    const bool isClosed = arc.from == arc.to;
    const WKSPoint before[] = {arc.from, arc.PointAt(0.5), isClosed ? arc.PointAt(0.25) : arc.to};
    const WKSPoint after[] = {from, AtQuarter(images, 2), isClosed ? AtQuarter(images, 1) : to};
    const Fit<Affine2> fit = FitAffine(before, after);
    arc.Map(fit.status == FitStatus::Good ? fit.forward : SimilarityOf({before[0], before[2]}, {after[0], after[2]}));
    arc.PutEnds(from, to);
    return arc;
}

// Whether a curve passes through the images of the original, in their order, and holds as much as they do. With
// `keepsShares`, heights and measures count too, which go by the share of the length.
template <SegmentCore Core>
bool Follows(const Core& curve, const Core& original, const DrawnCurve& drawn, Images images, double maxDeviation,
             bool keepsShares) {
    constexpr size_t kSamples = 16;
    constexpr double kMostDeviation = 5e-4, kMostSlip = 1e-3, kSameOrder = 0.1;
    const double length = curve.Length(), reach = std::fmin(maxDeviation, kMostDeviation * length);
    const size_t stride = std::max<size_t>(1, drawn.lines / kSamples);
    double offsets = 0, samples = 0;
    for (size_t i = stride; i < drawn.lines; i += stride, ++samples) {
        const NearestPosition nearest = curve.Nearest(images[i], ExtendNowhere, {});
        const double parameter = static_cast<double>(i) / static_cast<double>(drawn.lines);
        if (!(reach >= nearest.distance) || !(std::abs(nearest.parameter - parameter) <= kSameOrder)) return false;
        if (keepsShares && !(std::abs(curve.RatioAt(nearest.parameter) - original.RatioAt(parameter)) <= kMostSlip)) {
            return false;
        }
        offsets += nearest.right ? nearest.distance : -nearest.distance;
    }
    constexpr double kMostOnAverage = 3.2e-5;  // moves the area of a circle by less than a thousandth
    return std::abs(offsets) <= kMostOnAverage * length * (samples + 1);
}

// The lines of the curves that stay go.
PolycurveData WithCurves(const PolycurveView& lines, std::span<const DrawnCurve> drawn, const std::vector<bool>& stay,
                         const Tolerances& tolerances) {
    PolycurveData data{.attributes = lines.Attributes(), .areas = lines.areas};
    size_t next = 0;
    for (size_t part = 0; part < lines.PartCount(); ++part) {
        data.StartPart();
        for (size_t i = lines.PartStart(part); i < lines.PartEnd(part); ++i) {
            data.Add(lines.points[i], lines.AttributesAt(i));
            while (next < drawn.size() && drawn[next].first < i) ++next;
            if (next == drawn.size() || drawn[next].first != i || !stay[next]) continue;
            const Images images = lines.points.subspan(i, drawn[next].lines + 1);
            std::visit(
                [&]<class Core>(const Core& core) {
                    if constexpr (Core::kType != GeometryTypeCode::Line) {
                        data.curves.push_back(RecordOf(CurveThrough(core, images, tolerances), data.points.size() - 1));
                    }
                },
                drawn[next].shape);
            i += drawn[next].lines - 1;
        }
    }
    return data;
}

}  // namespace

std::optional<std::vector<bool>> ProjectCurves(PolycurveData& data, ISpatialReference& to, const Tolerances& tolerances,
                                               const std::function<bool(PolycurveData&)>& projectLines,
                                               double maxDeviation) {
    std::vector<DrawnCurve> drawn;
    if (data.View().HasCurves()) data = CurvesAsLines(data.View(), tolerances, drawn);
    const size_t vertices = data.points.size();
    const bool isWhole = projectLines(data) && data.points.size() == vertices;
    if (!isWhole) return std::nullopt;
    std::vector<bool> stay;
    if (drawn.empty()) return stay;
    const ToleranceScope tolerancesThere(&to, kNoValue, 0, Enclosing::Replace);
    const auto haveValues = [](std::span<const double> values) { return std::ranges::any_of(values, HasValue); };
    const bool keepsShares = haveValues(data.zs) || haveValues(data.ms);
    for (const DrawnCurve& curve : drawn) {
        const Images images = std::span<const WKSPoint>(data.points).subspan(curve.first, curve.lines + 1);
        stay.push_back(std::visit(
            [&](const auto& core) {
                return Follows(CurveThrough(core, images, tolerancesThere), core, curve, images, maxDeviation,
                               keepsShares);
            },
            curve.shape));
    }
    if (std::ranges::count(stay, true) > 0) data = WithCurves(data.View(), drawn, stay, tolerancesThere);
    return stay;
}

}  // namespace ZEPH::operators
