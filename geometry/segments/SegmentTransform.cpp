#include "geometry/segments/SegmentTransform.h"

#include "geometry/segments/AnySegment.h"
#include "math/curves/EllipticArcFitting.h"
#include "geometry/base/GeometryObject.h"

namespace ZEPH {

static ComPtr<ISegment> Transform(const ComPtr<ISegment>& segment, TransformDirection direction,
                                  ITransformation& transformation) {
    Check(RequiredInterface<ITransform2D>(segment)->Transform(direction, &transformation));
    return segment;
}

ComPtr<ISegment> TransformedSegment(ISegment& segment, TransformDirection direction, ITransformation& transformation,
                                    const SegmentAttributeBlock& attributes, ISpatialReference* reference,
                                    const Tolerances& tolerances) {
    const auto shape = Query<IAffineTransformation2D>(&transformation) ? ReadSegment(&segment) : std::nullopt;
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
    const auto isCircle = [](const Ellipse& ellipse) { return ellipse.ratio > 1 - 1e-12; };
    if (circular) {
        if (isCircle(image.ellipse)) return changed;
        const double rounding = 1e-13 * (Length(image.ellipse.center) + image.ellipse.semiMajor);
        const auto isNear = [&, kept = ReadSegment(changed.Get())](double parameter) {
            const WKSPoint p = image.PointAt(parameter);
            return std::fmax(tolerances.XYInForceOr(0), rounding) >=
                   std::visit([&](const auto& core) { return core.Nearest(p, ExtendNowhere, {}).distance; }, *kept);
        };
        return std::ranges::all_of(std::array{0.2, 0.4, 0.6, 0.8}, isNear) ? changed : exact;
    }
    // A circle that has been stretched, and back.
    if (isCircle(elliptic->ellipse) || !isCircle(image.ellipse)) return changed;
    return NewSegment(ArcAbout(image.ellipse.center, image.from, image.to, image.IsCounterClockwise(), image.IsMinor()),
                      reference, attributes);
}

}  // namespace ZEPH
