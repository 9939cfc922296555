#include "geometry/segments/SegmentTransform.h"

#include "geometry/base/GeometryObject.h"
#include "geometry/base/PolycurveProjection.h"
#include "geometry/base/VertexTransform.h"
#include "geometry/segments/AnySegment.h"
#include "math/curves/EllipticArcFitting.h"
#include "math/polycurves/ProjectiveImage.h"
#include "transform/AffineTransformation2D.h"
#include "transform/AffineTransformation3D.h"
#include "transform/ProjectiveTransformation2D.h"

namespace ZEPH {

static ComPtr<ISegment> Transform(const ComPtr<ISegment>& segment, TransformDirection direction,
                                  ITransformation& transformation) {
    Check(RequiredInterface<ITransform2D>(segment)->Transform(direction, &transformation));
    return segment;
}

bool StretchesCircles(ITransformation& transformation) {
    const auto affine = AffineOf(&transformation);
    if (!affine) return false;
    const WKSPoint alongX{affine->m00, affine->m01}, alongY{affine->m10, affine->m11};
    const double rounding = 1e-13 * SquaredLength(alongX);
    const double skew = std::abs(Dot(alongX, alongY)), excess = std::abs(SquaredLength(alongX) - SquaredLength(alongY));
    return !(rounding >= skew && rounding >= excess);
}

ComPtr<ISegment> StretchedSegment(ISegment& segment, TransformDirection direction, ITransformation& transformation,
                                  const SegmentAttributeBlock& attributes, ISpatialReference* reference,
                                  const Tolerances& tolerances) {
    const auto shape = ReadSegment(&segment);
    const auto* const circular = shape ? std::get_if<CircularArcCore>(&*shape) : nullptr;
    const auto* const elliptic = shape ? std::get_if<EllipticArcCore>(&*shape) : nullptr;
    const bool isArc = elliptic || (circular && circular->form == CircularArcCore::Form::Arc);
    const ComPtr<ISegment> changed = Transform(ComPtr<ISegment>(&segment), direction, transformation);
    if (!isArc) return changed;

    const auto exact =
        elliptic ? changed
                 : Transform(NewSegment(EllipticArcOf(*circular), reference, attributes), direction, transformation);
    const auto exactShape = ReadSegment(exact.Get());
    const auto& image = std::get<EllipticArcCore>(*exactShape);
    const auto isCircle = [](const Ellipse& ellipse, double slack) { return ellipse.ratio >= 1 - slack; };

    // A circular arc that follows the image as well is simpler: of a circle that has hardly been stretched, or that is brought
    // back to its old form.
    ComPtr<ISegment> simpler = changed;
    if (elliptic) {
        if (isCircle(elliptic->ellipse, 1e-9) || !isCircle(image.ellipse, 1e-9)) return changed;
        simpler = NewSegment(
            ArcAbout(image.ellipse.center, image.from, image.to, image.IsCounterClockwise(), image.IsMinor()),
            reference, attributes);
    }
    const double rounding = 1e-14 * (Length(image.from) + image.Size());
    // A flat arc would be near a circle even if it had been stretched to half its height, but lose its form on the way back.
    const bool isHardlyStretched = circular && isCircle(image.ellipse, 1e-6);
    const double tolerance = std::fmax(isHardlyStretched ? tolerances.XYInForceOr(0) : 0, rounding);
    const auto isNear = [&, shape = ReadSegment(simpler.Get())](double parameter) {
        const WKSPoint p = image.PointAt(parameter);
        return tolerance >=
               std::visit([&](const auto& core) { return core.Nearest(p, ExtendNowhere, {}).distance; }, *shape);
    };
    return std::ranges::all_of(std::array{0.2, 0.4, 0.6, 0.8}, isNear) ? simpler : exact;
}

// What a projective transformation, or an affine one of space, does to x and y, as long as heights have no part in that
// or are all the same.
static std::optional<Projective2> PlaneMappingOf(ITransformation& transformation, TransformDirection direction,
                                                 std::span<const double> heights) {
    const auto* const inSpace = Own<AffineTransformation3D>(&transformation);
    if (!inSpace) return ProjectiveOf(transformation, direction);
    const bool isForward = direction == TransformDirection::Forward;
    const auto mapping = isForward ? std::optional(inSpace->Forward()) : inSpace->Forward().Inverse();
    if (!mapping) return std::nullopt;
    const auto& m = mapping->linear;
    const double height = heights.empty() ? 0 : heights[0];
    const bool heightsCount = m[2][0] != 0 || m[2][1] != 0;
    if (heightsCount && std::ranges::any_of(heights, [&](double z) { return z != height; })) return std::nullopt;
    const WKSPointZ origin = mapping->Map({0, 0, heightsCount ? height : 0});
    return Projective2{m[0][0], m[1][0], origin.x, m[0][1], m[1][1], origin.y};
}

std::function<void(PolycurveData&)> JointTransform(ITransformation& transformation, TransformDirection direction,
                                                   ISpatialReference* reference, std::span<const double> heights,
                                                   const Tolerances& tolerances) {
    if (OtherMapOf(transformation, reference)) {
        return [&transformation, direction, reference](PolycurveData& data) {
            PolycurveData image = data;
            ShiftPolycurve(image, reference, direction, transformation);
            data = std::move(image);
        };
    }
    const auto mapping = PlaneMappingOf(transformation, direction, heights);
    if (!mapping) return {};
    const bool hasHeights = !heights.empty();
    return [&transformation, direction, reference, mapping = *mapping, hasHeights, tolerances](PolycurveData& data) {
        PolycurveData image = data;
        std::vector<double> ground(hasHeights ? 0 : image.points.size());  // X and Y go as though these were 0
        TransformPositions(image.points, hasHeights ? image.zs : ground, reference, direction, transformation);
        AddCurveImages(image, data.View(), mapping, tolerances);
        data = std::move(image);
    };
}

}  // namespace ZEPH
