// Projected systems at work: their prepared projections, and points in the systems' own units.

#include "projection/maps/Methods.h"
#include "projection/definitions/Registry.h"

namespace ZEPH::projection {

namespace {

// A map whose axes count the other way than its method's.
class TurnedProjector final : public Projector {
public:
    // The false origin is taken from the converted parameters, so it is in metres like the inner
    // map's output.
    TurnedProjector(std::shared_ptr<const Projector> inner, const ParameterValues& parameters, double scaleX,
                    double scaleY)
        : inner_(std::move(inner)),
          scaleX_(scaleX),
          scaleY_(scaleY),
          originX_(parameters[kFalseEasting]),
          originY_(parameters[kFalseNorthing]) {}

    // The axes are scaled about the false origin, which itself stays in place. With a false
    // easting of 500000 and scaleX -1, an x of 600000 becomes 500000 + 100000 * -1 = 400000.
    size_t Forward(std::span<WKSPoint> points) const override {
        const size_t converted = inner_->Forward(points);
        for (WKSPoint& p : points) p = {originX_ + (p.x - originX_) * scaleX_, originY_ + (p.y - originY_) * scaleY_};
        return converted;
    }

    size_t Inverse(std::span<WKSPoint> points, double centre) const override {
        // Must come before the inner map, which knows only its own axes: 400000 goes back to
        // 600000.
        for (WKSPoint& p : points) p = {originX_ + (p.x - originX_) / scaleX_, originY_ + (p.y - originY_) / scaleY_};
        return inner_->Inverse(points, centre);
    }

private:
    std::shared_ptr<const Projector> inner_;
    double scaleX_, scaleY_, originX_, originY_;
};

// In radians and metres.
ParameterValues ParametersOfSystem(const ProjCS& system) {
    const int method = system.projection->code;
    // An index the method does not list keeps its default. A listed false easting of 500 in a unit
    // of 0.3048 metres is stored as 152.4.
    ParameterValues parameters = DefaultsOf(method);
    for (const MethodParameter& parameter : ParametersOf(method)) {
        parameters[parameter.index] =
            system.values[parameter.index] * FactorOf(parameter, *system.unit, *system.geographic->unit);
    }
    return parameters;
}

Ellipsoid EllipsoidOf(const ProjCS& system) {
    const Spheroid& spheroid = *system.geographic->datum->spheroid;
    return {spheroid.semiMajor, spheroid.flattening};
}

std::shared_ptr<const Projector> Prepare(const ProjCS& system) {
    if (!system.kinds) return nullptr;
    const int method = system.projection->code;
    const ParameterValues parameters = ParametersOfSystem(system);
    // A method that lists kXScale receives it among its parameters, so it is not wrapped as well.
    const bool ownScales = std::ranges::count(ParametersOf(method), kXScale, &MethodParameter::index);
    auto projector = MakeProjector(method, EllipsoidOf(system), parameters);
    const auto scale = [&](ParameterIndex index) {
        // An unset scale is NaN and counts as 1. Left alone it would differ from 1 below, and the
        // wrapper would turn coordinates into NaN.
        return std::isnan(system.values[index]) ? 1 : system.values[index];
    };
    // A null projector leaves here too, so TurnedProjector can use inner_ unchecked.
    if (!projector || ownScales || (scale(kXScale) == 1 && scale(kYScale) == 1)) return projector;
    return std::make_shared<const TurnedProjector>(std::move(projector), parameters, scale(kXScale), scale(kYScale));
}

void Scale(std::span<WKSPoint> points, double factor) {
    if (factor == 1) return;
    for (WKSPoint& p : points) p = {p.x * factor, p.y * factor};
}

// Small enough that a block stays in the nearest cache from the first to the last step.
constexpr size_t kBlock = 512;

// Converts in place, finishing each block with both unit changes before the next one is touched:
// 1200 points go as 512, 512 and 176.
template <class Convert>
size_t InBlocks(const ProjCS& system, std::span<WKSPoint> points, double before, double after, Convert&& convert) {
    // Lets the callbacks dereference ProjectorOf without a check of their own, and keeps
    // unconverted input from passing for a result.
    if (!ProjectorOf(system)) {
        std::ranges::fill(points, WKSPoint{kNoValue, kNoValue});
        return 0;
    }
    size_t converted = 0;
    for (; !points.empty(); points = points.subspan(std::min(kBlock, points.size()))) {
        const auto block = points.first(std::min(kBlock, points.size()));
        Scale(block, before);
        converted += convert(block);
        Scale(block, after);
    }
    return converted;
}

}  // namespace

const std::shared_ptr<const Projector>& ProjectorOf(const ProjCS& system) {
    return system.projector.Get([&] { return Prepare(system); });
}

const std::shared_ptr<const MapShape>& ShapeOf(const ProjCS& system) {
    // Building a shape needs the projector, so Prepare must not ask for the shape in turn: that
    // would go round in a circle.
    return system.shape.Get([&]() -> std::shared_ptr<const MapShape> {
        const auto& projector = ProjectorOf(system);
        auto shape = projector
                         ? ShapeOf(system.projection->code, ParametersOfSystem(system), EllipsoidOf(system), *projector)
                         : std::nullopt;
        return shape ? std::make_shared<const MapShape>(*std::move(shape)) : nullptr;
    });
}

// In the system's own angular unit, as Inverse expects its centre. A kLongitudeOfCenter that is
// set goes before kCentralMeridian.
static double CentralLongitude(const ProjCS& system) {
    if (!std::isnan(system.values[kZoneWidth])) return 0;  // zones have no common middle
    return system.values[std::isnan(system.values[kLongitudeOfCenter]) ? kCentralMeridian : kLongitudeOfCenter];
}

size_t Forward(const ProjCS& system, std::span<WKSPoint> points) {
    // The factors are metres and radians per unit, hence the reciprocal on the way out: 304.8
    // metres at 0.3048 per unit become 1000.
    const double angular = ValueOf(ValueOf(system.geographic).unit).factor, linear = ValueOf(system.unit).factor;
    return InBlocks(system, points, angular, 1 / linear,
                    [&](std::span<WKSPoint> block) { return ProjectorOf(system)->Forward(block); });
}

size_t Inverse(const ProjCS& system, std::span<WKSPoint> points, double centre) {
    const double angular = ValueOf(ValueOf(system.geographic).unit).factor, linear = ValueOf(system.unit).factor;
    return InBlocks(system, points, linear, 1 / angular,
                    [&](std::span<WKSPoint> block) { return ProjectorOf(system)->Inverse(block, centre * angular); });
}

size_t Inverse(const ProjCS& system, std::span<WKSPoint> points) {
    return Inverse(system, points, CentralLongitude(system));
}

}  // namespace ZEPH::projection
