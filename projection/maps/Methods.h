// The projection methods: their names in WKT, their parameters and the index of each.

#pragma once

#include <span>
#include <string_view>

#include "projection/base/Projector.h"

namespace ZEPH::projection {

// The registry's codes of the methods, family by family.
namespace methods {
enum : int {
    kTransverseMercator = 9807,
    kTransverseMercatorSouth = 9808,
    kTransverseMercator3D = 1111,
    kZonedGrid = 9824,

    kLambertOneParallel = 9801,
    kLambertTwoParallels = 9802,
    kLambertBelgium = 9803,
    kLambertWest = 9826,
    kLambertMichigan = 1051,
    kLambertNearConformal = 9817,
    kAlbers = 9822,
    kEquidistantConic = 1119,

    kMercatorByScale = 9804,
    kMercatorByParallel = 9805,
    kSphericalMercator = 9841,
    kPseudoMercator = 1024,

    kEquirectangular = 1028,
    kSphericalEquirectangular = 1029,
    kOldEquirectangular = 9842,
    kPlateCarree = 9823,
    kEqualAreaCylinder = 9835,
    kSphericalEqualAreaCylinder = 9834,
    kEqualEarth = 1078,

    kDoubleStereographic = 9809,
    kPolarByScale = 9810,
    kPolarByParallel = 9829,
    kPolarFromParallel = 9830,
    kLambertAzimuthal = 9820,
    kSphericalLambertAzimuthal = 1027,

    kHotineFromEquator = 9812,
    kHotineFromCentre = 9815,
    kLaborde = 9813,
    kKrovak = 9819,
    kKrovakNorth = 1041,
    kModifiedKrovak = 1042,
    kModifiedKrovakNorth = 1043,

    kCassini = 9806,
    kHyperbolicCassini = 9833,
    kPolyconic = 9818,
    kBonne = 9827,
    kBonneSouth = 9828,

    kGuam = 9831,
    kColombiaUrban = 1052,
    kModifiedAzimuthal = 9832,
    kNewZealand = 9811,
    kTunisiaMining = 9816,

    // Our own codes, for maps that the registry lacks
    kAzimuthalEquidistant = 43032,  // true distances and azimuths from the centre, over the whole globe
    kSinusoidal = 43101,
    kMollweide = 43102,
    kEckert4 = 43103,
    kRobinson = 43104,
    kWinkelTripel = 43105,
    kMiller = 43106,
    kBehrmann = 43107,
};
}  // namespace methods

// Codes of parameters that the registry lacks.
enum : int {
    kXScaleCode = 100030,
    kYScaleCode = 100031,
    kRotationCode = 100032,
};

struct MethodParameter {
    int code;  // the registry's parameter, or one of the library's own codes
    ParameterIndex index;
    std::string_view name;  // as WKT writes it; compare without regard to case
    double fallback;        // what a definition means that leaves the parameter out; radians, metres, ratios
};

inline constexpr ParameterIndex kLatitudes[] = {kStandardParallel1, kStandardParallel2, kLatitudeOfOrigin,
                                                kLatitudeOfCenter};

inline constexpr double kMostBeyondPole =
    1e-6;  // radians that a latitude may have too many, for the sake of rounded units

struct Outline;  // maps/Outlines.h

// Null for constants that make no map. Latitudes within a quarter turn, a sound ellipsoid and a scale above 0 are checked
// before.
using MapMaker = std::shared_ptr<const Projector>(const Ellipsoid&, const ParameterValues&);
using OutlineFinder = Outline(const ParameterValues&, const Ellipsoid&);

// All that there is to say of a projection method. Several can share one name: they differ in their parameters (Lambert
// conformal conic with one or two standard parallels) or in the fallback values (the axes of Krovak's grid).
struct Method {
    int code;
    std::string_view name;
    std::span<const MethodParameter> parameters;
    MapMaker* make;
    OutlineFinder* outline;

    // Nothing of it has a default.
    constexpr Method(int code, std::string_view name, std::span<const MethodParameter> parameters, MapMaker& make,
                     OutlineFinder& outline)
        : code(code), name(name), parameters(parameters), make(make), outline(outline) {}
};

// Other names in use for a method. Where a text of that name leaves out the parameter at `to`, the one at `from`
// stands for it.
struct MethodAlias {
    std::string_view name;
    int code;
    ParameterIndex from{}, to{};
};

// In the order in which a text's name is to be tried: the first method that has every parameter of
// the text, or lacks only such as stand at their neutral value, is meant.
std::span<const Method> Methods();
std::span<const MethodAlias> MethodAliases();

const Method* FindMethod(int code);                         // null when unknown
std::span<const MethodParameter> ParametersOf(int method);  // empty when unknown
ParameterValues DefaultsOf(int method);

}  // namespace ZEPH::projection
