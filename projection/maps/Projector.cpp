/*
 * Turns a method's code, an ellipsoid and parameters into a projector, or into a null pointer
 * where the method is unknown or a number is out of range. IsSound judges the values as given and
 * lets latitudes lie slightly beyond a pole. MakeProjector then clamps those in a copy, so that
 * the method's own maker meets none beyond a quarter turn.
 */
#include "projection/base/Projector.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "projection/maps/Methods.h"

namespace ZEPH::projection {

namespace {

constexpr double kQuarterTurn = std::numbers::pi / 2;
constexpr ParameterIndex kAngles[] = {kCentralMeridian, kLongitudeOfCenter, kAzimuth};

bool IsSound(int method, const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    if (!(ellipsoid.semiMajor > 0 && ellipsoid.semiMajor < 1e12 && std::abs(ellipsoid.flattening) <= 0.1)) return false;
    for (const MethodParameter& parameter : ParametersOf(method)) {
        const double value = parameters[parameter.index];
        // Negated, so that NaN, for which the comparison is false, is refused too.
        if (!(std::abs(value) < 1e12)) return false;
        if (parameter.index == kScaleFactor && !(value > 0)) return false;
    }
    const auto within = [&](double limit) {
        return [&parameters, limit](ParameterIndex index) { return std::abs(parameters[index]) <= limit; };
    };
    return std::ranges::all_of(kLatitudes, within(kQuarterTurn + kMostBeyondPole)) &&
           std::ranges::all_of(kAngles, within(100));
}

}  // namespace

std::shared_ptr<const Projector> MakeProjector(int method, const Ellipsoid& ellipsoid, const ParameterValues& given) {
    const Method* const found = FindMethod(method);
    if (!found || !IsSound(method, ellipsoid, given)) return nullptr;
    // A pole given in grads, or in degrees of few digits, comes out beyond a quarter turn.
    ParameterValues parameters = given;
    for (const ParameterIndex index : kLatitudes)
        parameters[index] = std::clamp(parameters[index], -kQuarterTurn, kQuarterTurn);
    return found->make(ellipsoid, parameters);
}

}  // namespace ZEPH::projection
