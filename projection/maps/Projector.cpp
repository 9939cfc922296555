#include "projection/base/Projector.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "projection/maps/Families.h"

namespace ZEPH::projection {

namespace {

using Maker = MadeProjector (*)(int method, const Ellipsoid&, const ParameterValues&);

Maker MakerOf(int method) {
    switch (method) {
        case kTransverseMercator:
        case kTransverseMercatorSouth:
        case kTransverseMercator3D:
        case kZonedGrid: return MakeTransverseMercator;
        case kLambertOneParallel:
        case kLambertTwoParallels:
        case kLambertBelgium:
        case kLambertWest:
        case kLambertMichigan:
        case kAlbers:
        case kEquidistantConic:
        case kLambertNearConformal: return MakeConic;
        case kMercatorByScale:
        case kMercatorByParallel:
        case kSphericalMercator:
        case kPseudoMercator:
        case kEquirectangular:
        case kSphericalEquirectangular:
        case kOldEquirectangular:
        case kPlateCarree:
        case kSphericalEqualAreaCylinder:
        case kEqualAreaCylinder:
        case kBehrmann:
        case kMiller:
        case kEqualEarth: return MakeCylindrical;
        case kDoubleStereographic:
        case kPolarByScale:
        case kPolarByParallel:
        case kPolarFromParallel:
        case kLambertAzimuthal:
        case kSphericalLambertAzimuthal:
        case kAzimuthalEquidistant: return MakeAzimuthal;
        case kHotineFromEquator:
        case kHotineFromCentre:
        case kLaborde:
        case kKrovak:
        case kKrovakNorth:
        case kModifiedKrovak:
        case kModifiedKrovakNorth: return MakeOblique;
        case kCassini:
        case kHyperbolicCassini: return MakeSoldner;
        case kPolyconic:
        case kBonne:
        case kSinusoidal:
        case kBonneSouth: return MakePolyconic;
        case kMollweide:
        case kEckert4:
        case kRobinson:
        case kWinkelTripel: return MakeWorldMap;
        case kGuam:
        case kColombiaUrban:
        case kModifiedAzimuthal:
        case kNewZealand:
        case kTunisiaMining: return MakeLocalGrid;
    }
    return nullptr;
}

constexpr double kQuarterTurn = std::numbers::pi / 2;
constexpr ParameterIndex kLatitudes[] = {kStandardParallel1, kStandardParallel2, kLatitudeOfOrigin, kLatitudeOfCenter};
constexpr ParameterIndex kAngles[] = {kCentralMeridian, kLongitudeOfCenter, kAzimuth};

bool IsSound(int method, const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    if (!(ellipsoid.semiMajor > 0 && ellipsoid.semiMajor < 1e12 && std::abs(ellipsoid.flattening) <= 0.1)) return false;
    for (const MethodParameter& parameter : ParametersOf(method)) {
        const double value = parameters[parameter.index];
        if (!(std::abs(value) < 1e12)) return false;
        if (parameter.index == kScaleFactor && !(value > 0)) return false;
    }
    const auto within = [&](double limit) {
        return [&parameters, limit](ParameterIndex index) { return std::abs(parameters[index]) <= limit; };
    };
    return std::ranges::all_of(kLatitudes, within(kQuarterTurn + 1e-12)) && std::ranges::all_of(kAngles, within(100));
}

}  // namespace

std::shared_ptr<const Projector> MakeProjector(int method, const Ellipsoid& ellipsoid, const ParameterValues& given) {
    const Maker make = MakerOf(method);
    if (!make || !IsSound(method, ellipsoid, given)) return nullptr;
    // A pole given in grads comes out a digit beyond a quarter turn.
    ParameterValues parameters = given;
    for (const ParameterIndex index : kLatitudes)
        parameters[index] = std::clamp(parameters[index], -kQuarterTurn, kQuarterTurn);
    return make(method, ellipsoid, parameters);
}

}  // namespace ZEPH::projection
