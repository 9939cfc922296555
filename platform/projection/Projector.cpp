/*
 * Turns a method number, an ellipsoid and the parameter values into a projector, or into null
 * where that can't be done. The number is looked up in a fixed table that holds the function for
 * its family, the values are then checked, and that function builds the projector from them.
 */
#include "platform/projection/Projector.h"

#include <algorithm>
#include <cmath>

#include "platform/projection/Families.h"
#include "platform/projection/Methods.h"

namespace ZEPH::projection {

namespace {

struct Maker {
    int method;
    MadeProjector (*make)(int method, const Ellipsoid&, const Places&);
};

// Searched from the top for the first match, so a second entry for a number would never be
// reached. Functions that serve several numbers are handed the number again to tell them apart.
constexpr Maker kMakers[] = {
    {9807, MakeTransverseMercator}, {9808, MakeTransverseMercator}, {1111, MakeTransverseMercator},
    {9824, MakeTransverseMercator},
    {9801, MakeConic},              {9802, MakeConic},              {9803, MakeConic},
    {9826, MakeConic},              {1051, MakeConic},              {9822, MakeConic},
    {9817, MakeConic},              {9804, MakeCylindrical},        {9805, MakeCylindrical},
    {9841, MakeCylindrical},        {1024, MakeCylindrical},        {1028, MakeCylindrical},
    {1029, MakeCylindrical},        {9842, MakeCylindrical},        {9823, MakeCylindrical},
    {9834, MakeCylindrical},        {9835, MakeCylindrical},        {1078, MakeCylindrical},
    {9809, MakeAzimuthal},          {9810, MakeAzimuthal},          {9829, MakeAzimuthal},
    {9830, MakeAzimuthal},          {9820, MakeAzimuthal},          {1027, MakeAzimuthal},
    {9812, MakeOblique},            {9815, MakeOblique},            {9813, MakeOblique},
    {9819, MakeOblique},            {1041, MakeOblique},            {1042, MakeOblique},
    {1043, MakeOblique},            {9806, MakeSoldner},            {9833, MakeSoldner},
    {9818, MakePolyconic},          {9828, MakePolyconic},          {9831, MakeLocalGrid},
    {1052, MakeLocalGrid},          {9832, MakeLocalGrid},          {9811, MakeLocalGrid},
    {9816, MakeLocalGrid},          {kAzimuthalEquidistant, MakeAzimuthal},
};

// Comparisons are written as !(good) because a NaN fails each of them and so is refused; turned
// round, it would slip through.
bool IsSound(int method, const Ellipsoid& ellipsoid, const Places& places) {
    if (!(ellipsoid.semiMajor > 0 && ellipsoid.semiMajor < 1e12 && std::abs(ellipsoid.flattening) <= 0.1)) return false;
    for (const MethodParameter& parameter : ParametersOf(method)) {
        const double value = places[parameter.place];
        if (!(std::abs(value) < 1e12)) return false;
        // A scale of zero would flatten the map to a point, but it matters only to methods that
        // list this parameter.
        if (parameter.place == kScaleFactor && !(value > 0)) return false;
    }
    // Checked whatever the method uses, so a NaN left in one of these places refuses it too. The
    // margin admits a pole that rounding put at pi / 2 + 1e-13.
    for (const Place latitude : {kStandardParallel1, kStandardParallel2, kLatitudeOfOrigin, kLatitudeOfCenter}) {
        if (!(std::abs(places[latitude]) <= std::numbers::pi / 2 + 1e-12)) return false;
    }
    return true;
}

}  // namespace

std::shared_ptr<const Projector> MakeProjector(int method, const Ellipsoid& ellipsoid, const Places& places) {
    const auto maker = std::ranges::find(kMakers, method, &Maker::method);
    if (maker == std::end(kMakers) || !IsSound(method, ellipsoid, places)) return nullptr;
    return maker->make(method, ellipsoid, places);
}

}  // namespace ZEPH::projection
