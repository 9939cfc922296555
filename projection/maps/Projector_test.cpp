/*
 * Holds projectors against printed numbers, another library and their own way back. Registered
 * systems state their areas in degrees and their parameters in radians; projectors take radians,
 * the other library degrees, so the helpers at the top convert between them. Forward and Inverse
 * overwrite the points they are given and answer how many have an image, which is why tests that
 * need the input afterwards keep it in degrees beside the converted points.
 */
#include <gtest/gtest.h>

#include <GeographicLib/AlbersEqualArea.hpp>
#include <GeographicLib/AzimuthalEquidistant.hpp>
#include <GeographicLib/CassiniSoldner.hpp>
#include <GeographicLib/LambertConformalConic.hpp>
#include <GeographicLib/PolarStereographic.hpp>
#include <GeographicLib/TransverseMercatorExact.hpp>
#include <cmath>
#include <functional>
#include <set>

#include "projection/maps/RegisteredSystems.h"

namespace ZEPH::projection {

namespace {

constexpr double kDegree = std::numbers::pi / 180;

// The table is read at the first call and then stays for the whole run, so references into it
// remain valid in the tests.
const std::map<int, RegisteredSystem>& Systems() {
    static const std::map<int, RegisteredSystem> systems = RegisteredSystems();
    return systems;
}

std::shared_ptr<const Projector> Make(const RegisteredSystem& system) {
    return MakeProjector(system.method, system.ellipsoid, system.parameters);
}

// Nine by nine points of the area of use, in degrees from the system's own prime meridian.
std::vector<WKSPoint> AreaOfUse(const RegisteredSystem& system) {
    std::vector<WKSPoint> points;
    for (int i = 0; i <= 8; ++i) {
        for (int k = 0; k <= 8; ++k) {
            // Both edges are included: an area from 6 to 12 degrees gives 6, 6.75 and so on up to
            // 12. The prime meridian is taken off the longitudes only.
            points.push_back({system.west + (system.east - system.west) * i / 8 - system.primeMeridian,
                              system.south + (system.north - system.south) * k / 8});
        }
    }
    return points;
}

std::vector<WKSPoint> Radians(std::vector<WKSPoint> points) {
    for (WKSPoint& point : points) point = {point.x * kDegree, point.y * kDegree};
    return points;
}

// Forward in degrees: x and y in metres from the point that the system's false origin names.
using Peer = std::function<void(double longitude, double latitude, double& x, double& y)>;

// Serves each class whose Forward takes the central meridian, a latitude and a longitude in this
// order, which includes the transverse Mercator map.
template <class Conic>
Peer PeerConic(const Conic& conic, double meridian, double originLatitude) {
    double x, origin;
    // Finds where the library puts the wanted origin on the central meridian. Its northings need
    // not start there, so this one is taken off each later result. The easting is not used.
    conic.Forward(meridian, originLatitude, meridian, x, origin);
    // Captures by value: the conic is a temporary of the caller and is gone by the time the peer
    // is called.
    return [=](double longitude, double latitude, double& x, double& y) {
        conic.Forward(meridian, latitude, longitude, x, y);
        y -= origin;
    };
}

// Answers an empty function for a method that has no counterpart here, and the caller then leaves
// the system out.
Peer PeerOf(const RegisteredSystem& system) {
    using namespace GeographicLib;
    const double a = system.ellipsoid.semiMajor, f = system.ellipsoid.flattening;
    const auto degrees = [&](ParameterIndex index) { return system.parameters[index] / kDegree; };
    const double meridian = degrees(kCentralMeridian), latitude = degrees(kLatitudeOfOrigin),
                 scale = system.parameters[kScaleFactor];
    const double parallel1 = degrees(kStandardParallel1), parallel2 = degrees(kStandardParallel2);
    switch (system.method) {
        case 9807:
        case 1111:
            // The library's exact form accepts no sphere, so with a flattening of 0 the system
            // goes without a peer.
            if (f > 0) return PeerConic(TransverseMercatorExact(a, f, scale), meridian, latitude);
            break;
        case 9801:
        case 9804: return PeerConic(LambertConformalConic(a, f, latitude, scale), meridian, latitude);
        case 9802: return PeerConic(LambertConformalConic(a, f, parallel1, parallel2, 1), meridian, latitude);
        case 9822: {
            // The peer is wrong for cones that open to the north, so the southern ones are compared upside down.
            const double sign = parallel1 + parallel2 < 0 ? -1 : 1;
            const Peer north =
                PeerConic(AlbersEqualArea(a, f, sign * parallel1, sign * parallel2, 1), meridian, sign * latitude);
            // Mirrors the map at the equator. For parallels at -18 and -36 the cone is built with
            // 18 and 36, latitude -27 goes in as 27, and the northing that comes out changes its
            // sign. Eastings are the same on both sides.
            return [=](double lon, double lat, double& x, double& y) {
                north(lon, sign * lat, x, y);
                y *= sign;
            };
        }
        // With parallels equally far north and south of the equator the cone becomes a cylinder,
        // true to scale along both. Its northings count from the equator, hence the origin at 0.
        case 9835: return PeerConic(AlbersEqualArea(a, f, parallel1, -parallel1, 1), meridian, 0);
        case 9806:
            // This class is set up about its own origin, so no northing has to be taken off. It
            // wants latitudes before longitudes, unlike the conics.
            return [=, cassini = CassiniSoldner(latitude, meridian, Geodesic(a, f))](
                       double lon, double lat, double& x, double& y) { cassini.Forward(lat, lon, x, y); };
        case 9829: {
            PolarStereographic polar(a, f, 1);
            // Rescales the map so that it is true along the parallel instead of at the pole.
            // SetScale counts latitudes as if about the north pole, hence the absolute value;
            // Forward is told the hemisphere separately, and has no central meridian, so that is
            // subtracted beforehand.
            polar.SetScale(std::abs(parallel1), 1);
            return [=](double lon, double lat, double& x, double& y) {
                polar.Forward(parallel1 > 0, lat, lon - meridian, x, y);
            };
        }
    }
    return nullptr;
}

}  // namespace

TEST(Projector, ParametersHaveIndexesOfTheirOwn) {
    for (const auto& [code, row] : ReadTable("methods")) {
        if (row.at("kind") != "projection") continue;
        SCOPED_TRACE(row.at("name"));
        std::set<int> indexes;
        std::istringstream parameters(row.at("parameters"));
        for (std::string text; std::getline(parameters, text, ';');) {
            for (const MethodParameter& parameter : ParametersOf(std::stoi(code))) {
                if (parameter.code == std::stoi(text)) indexes.insert(parameter.index);
            }
        }
        // A list of three codes has two semicolons and must give three different indexes. The set
        // comes out smaller if two parameters share an index, or if ParametersOf lacks a code.
        EXPECT_EQ(indexes.size(), size_t(std::ranges::count(row.at("parameters"), ';') + 1));
    }
}

TEST(Projector, ExamplesInPrint) {
    std::ifstream file("tools/cases/projection.tsv");
    int examples = 0;
    for (std::string line; std::getline(file, line);) {
        int code, method;
        char axes[9];
        double longitude, latitude, x, y;
        // Only rows with all seven fields in this form count; the rest of the table is passed
        // over. The method and the axes are read just to get past them, and eight characters leave
        // room for the closing zero.
        if (std::sscanf(line.c_str(), "projection\t%d\t%d %8s %lf %lf %lf %lf", &code, &method, axes, &longitude,
                        &latitude, &x, &y) != 7)
            continue;
        const RegisteredSystem& system = Systems().at(code);
        WKSPoint point{longitude * kDegree, latitude * kDegree};
        ASSERT_EQ(Make(system)->Forward({&point, 1}), 1u) << line;
        // The projector's metres are divided by the system's unit before they meet the printed
        // number, so the tolerance is in that unit as well.
        EXPECT_NEAR(point.x / system.unit, x, 0.011) << line;
        EXPECT_NEAR(point.y / system.unit, y, 0.011) << line;
        ++examples;
    }
    // Guards against a missing table, with which the loop would end at once and nothing would be
    // compared.
    EXPECT_GE(examples, 25);
}

// From Snyder's manual, but for Winkel's and Cassini's maps, which were computed from their definitions, and Robinson's, of
// whose table this is a row.
TEST(Projector, ExamplesOfWorldMaps) {
    using namespace methods;
    constexpr Ellipsoid kClarke{6378206.4, 1 / 294.978698}, kUnit{1, 0};
    // The first row can be followed by hand: -75 is 15 degrees from the meridian at -90, or
    // 0.2617994 radians, and times the cosine of 50 degrees, 0.6427876, that is 0.1682814. The
    // northing is -50 degrees in radians, -0.8726646.
    const struct {
        int method;
        Ellipsoid ellipsoid;
        double parallel1, parallel2, originLatitude, meridian, longitude, latitude, x, y;
    } cases[] = {
        {kSinusoidal, kUnit, 0, 0, 0, -90, -75, -50, 0.1682814, -0.8726646},
        {kSinusoidal, kClarke, 0, 0, 0, -90, -75, -50, 1075471.5, -5540628.0},
        {kMollweide, kUnit, 0, 0, 0, -90, -75, -50, 0.1788845, -0.9208758},
        {kEckert4, kUnit, 0, 0, 0, -90, -75, -50, 0.1875270, -0.9519210},
        {kMiller, kUnit, 0, 0, 0, 0, -75, 50, -1.3089969, 0.9536371},
        {kEquidistantConic, kClarke, 29.5, 45.5, 23, -96, -75, 35, 1885051.9, 1540507.6},
        {kBonne, kClarke, 40, 0, 0, -75, -85, 30, -962915.1, -1056065.0},
        {kRobinson, kUnit, 0, 0, 0, 0, 90, 45, 0.8487 * 0.8962 * std::numbers::pi / 2, 1.3523 * 0.5571},
        {kWinkelTripel, kUnit, 50.459776, 0, 0, 0, 90, 45, 1.1045998, 0.8202157},
        {kCassini, kUnit, 0, 0, 20, 0, 60, 50, 0.590372367, 0.824485226},
        {kDoubleStereographic, kUnit, 0, 0, 90, 0, 0, 80, 0,
         -0.1749773},  // about a pole, where logarithms are infinite
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(FindMethod(c.method)->name);
        // Starts from the method's defaults, so that parameters without a column here keep usable
        // values. A scale factor of 0, for one, would make MakeProjector answer null.
        ParameterValues parameters = DefaultsOf(c.method);
        parameters[kCentralMeridian] = c.meridian * kDegree;
        parameters[kStandardParallel1] = c.parallel1 * kDegree;
        parameters[kStandardParallel2] = c.parallel2 * kDegree;
        parameters[kLatitudeOfOrigin] = c.originLatitude * kDegree;
        WKSPoint point{c.longitude * kDegree, c.latitude * kDegree};
        ASSERT_EQ(MakeProjector(c.method, c.ellipsoid, parameters)->Forward({&point, 1}), 1u);
        // On the unit sphere lengths are in radii and the examples have seven decimals; on
        // Clarke's ellipsoid they are in metres with one.
        const double digits = c.ellipsoid == kUnit ? 1e-7 : 0.11;
        EXPECT_NEAR(point.x, c.x, digits);
        EXPECT_NEAR(point.y, c.y, digits);
    }
}

TEST(Projector, EverySystemGoesThereAndBack) {
    for (const auto& [code, system] : Systems()) {
        if (system.deprecated) continue;  // one of them has a scale of a millionth
        SCOPED_TRACE(std::to_string(code) + " " + system.name);
        const auto projector = Make(system);
        ASSERT_TRUE(projector);
        const std::vector<WKSPoint> degrees = AreaOfUse(system);
        std::vector<WKSPoint> points = Radians(degrees);
        ASSERT_EQ(projector->Forward(points), points.size());
        // Asserting the counts matters for what follows: std::max passes over a NaN that is not
        // its first value, so a lost point would not show in `worst`.
        ASSERT_EQ(
            projector->Inverse(points, (system.west + system.east) / 2 * kDegree - system.primeMeridian * kDegree),
            points.size());
        double worst = 0;
        for (size_t i = 0; i < points.size(); ++i) {
            // A degree of longitude gets shorter towards the poles. At latitude 60 an error of
            // 2e-12 in longitude weighs as much as 1e-12 in latitude.
            const double shrunk = std::cos(degrees[i].y * kDegree);
            // The remainder drops whole turns, so that 179 and -181 count as the same longitude.
            worst = std::max({worst, std::abs(std::remainder(points[i].x / kDegree - degrees[i].x, 360)) * shrunk,
                              std::abs(points[i].y / kDegree - degrees[i].y)});
        }
        EXPECT_LT(worst, 1e-12);
    }
}

TEST(Projector, AgreesWithAnotherLibraryOverEachAreaOfUse) {
    int compared = 0;
    for (const auto& [code, system] : Systems()) {
        const Peer peer = system.deprecated ? nullptr : PeerOf(system);
        if (!peer) continue;
        SCOPED_TRACE(std::to_string(code) + " " + system.name);
        const std::vector<WKSPoint> degrees = AreaOfUse(system);
        std::vector<WKSPoint> points = Radians(degrees);
        Make(system)->Forward(points);
        double worst = 0;
        for (size_t i = 0; i < points.size(); ++i) {
            double x, y;
            peer(degrees[i].x, degrees[i].y, x, y);
            // The peer counts from the false origin's point, so the false easting and northing
            // come off the projector's result first. What is left is a distance in metres.
            worst = std::max(worst, std::hypot(points[i].x - system.parameters[kFalseEasting] - x,
                                               points[i].y - system.parameters[kFalseNorthing] - y));
        }
        // The peer follows geodesics where the registry's Cassini map has short series.
        EXPECT_LT(worst, system.method == 9806 ? 2e-3 : 1e-6);
        ++compared;
    }
    // Systems without a peer are skipped silently, so this count is what tells when a method drops
    // out of the comparison.
    EXPECT_GT(compared, 4500);
}

// A point without an image becomes NaN in both numbers, wherever it stands, and spoils no other.
TEST(Projector, PointsWithoutAnImage) {
    const double inf = INFINITY, pole = std::numbers::pi / 2;
    // The pole in grads comes out a hair above a quarter turn and must still be taken for the
    // pole, while 1.6 radians, almost 92 degrees, must not.
    const struct {
        const char* name;
        int system;
        WKSPoint point;
        bool hasImage;
    } cases[] = {
        {"no longitude", 32633, {NAN, 0.5}, false},
        {"no latitude", 32633, {0.2, NAN}, false},
        {"infinite longitude", 32633, {inf, 0.5}, false},
        {"infinite latitude", 3857, {0.2, -inf}, false},
        {"beyond the pole", 3035, {0.2, 1.6}, false},
        {"the pole given in grads", 32633, {0.2, 100 * 0.015707963267948967}, true},
        {"where a transverse map has no end", 32633, {(15 + 90) * kDegree, 0}, false},
        {"behind the pole on a transverse map", 32633, {(15 + 180) * kDegree, 1}, true},
        {"the pole at the apex of a cone", 2154, {0.2, pole}, true},
        {"the pole at infinity of a cone", 2154, {0.2, -pole}, false},
        {"the pole at infinity of a cylinder", 3395, {0.2, pole}, false},
        {"the pole in the middle", 3031, {0.2, -pole}, true},
        {"opposite the middle", 3031, {0.2, pole}, false},
    };
    for (const auto& c : cases) {
        const auto projector = Make(Systems().at(c.system));
        // A point that has an image in the system at hand. 3031 is centred on the south pole, so
        // its point lies in the south.
        const WKSPoint good{15 * kDegree, c.system == 3031 ? -1.2 : 0.8};
        WKSPoint alone = good;
        projector->Forward({&alone, 1});
        // These lengths give full groups of lanes as well as incomplete ones: 7, 8 and 9 lie
        // around a width of eight, and 31 leaves a rest for any even width. The odd point stands
        // in the middle, at index 3 of 7 and 15 of 31.
        for (const size_t size : {1, 2, 7, 8, 9, 31}) {
            std::vector<WKSPoint> points(size, good);
            WKSPoint& odd = points[size / 2];
            odd = c.point;
            EXPECT_EQ(projector->Forward(points), size - !c.hasImage) << c.name;
            EXPECT_EQ(std::isnan(odd.x), !c.hasImage) << c.name;
            EXPECT_EQ(std::isnan(odd.y), !c.hasImage) << c.name;
            // With the odd point replaced by the good image, one comparison covers all its
            // neighbours. It is exact: a point's result must not depend on how many others, or
            // which, are projected with it.
            odd = alone;
            EXPECT_EQ(points, std::vector<WKSPoint>(size, alone)) << c.name;
        }
    }
    for (const Method& method : Methods()) {
        // Takes the first registered system of each method; methods that no system uses are left
        // out.
        const auto system = std::ranges::find(Systems(), method.code, [](const auto& s) { return s.second.method; });
        if (system == Systems().end()) continue;
        std::vector<WKSPoint> points{{inf, 0}, {0, -inf}, {NAN, 0}, {0, NAN}, {inf, inf}};
        EXPECT_EQ(Make(system->second)->Inverse(points, 0), 0u) << method.name;
    }
}

TEST(Projector, WaysBackAtTheEdges) {
    const double pole = std::numbers::pi / 2;
    for (const int code : {5880, 3068}) {  // searched for: polyconic, Cassini
        const RegisteredSystem& system = Systems().at(code);
        const auto projector = Make(system);
        // A distance of 1e-7 from the pole is less than the 1e-6 by which SearchAngles steps aside
        // to measure slopes, so this fails if the step goes over the pole instead of towards the
        // equator.
        for (const double latitude : {pole, -pole, pole - 1e-7, 1e-4 - pole}) {
            WKSPoint point{system.parameters[kCentralMeridian] + 0.7, latitude};
            projector->Forward({&point, 1});
            EXPECT_EQ(projector->Inverse({&point, 1}, 0), 1u) << code << ' ' << latitude;
            // Only the latitude is compared. At a pole each longitude names the same point, and
            // OneWayMap answers the central meridian there.
            EXPECT_NEAR(point.y, latitude, 1e-13) << code;
        }
    }
    // A meridian is about 4e7 metres round, so a northing of 4.5e7 has passed a full turn.
    const struct {
        const char* name;
        int system;
        WKSPoint point;
    } nowhere[] = {
        {"more than once round the globe", 32633, {5e5, 4.5e7}},
        {"a latitude beyond the pole", 22300, {3e5, 2e7}},
        {"where corrections outgrow the map", 5516, {5e7, 5e7}},
    };
    // Copies each case, because Inverse writes into the point and the table is const.
    for (auto c : nowhere) EXPECT_EQ(Make(Systems().at(c.system))->Inverse({&c.point, 1}, 0), 0u) << c.name;
}

// True distances and directions nearly to the point opposite; what lies beyond it comes from nowhere.
TEST(Projector, AzimuthalEquidistantOverTheGlobe) {
    const Ellipsoid ellipsoid{6378137, 1 / 298.257223563};
    const GeographicLib::Geodesic geodesic(ellipsoid.semiMajor, ellipsoid.flattening);
    for (const WKSPoint centre : {WKSPoint{10, 50}, {0, 0}, {-170, -89}, {30, 90}}) {
        ParameterValues parameters{};
        parameters[kCentralMeridian] = centre.x * kDegree;
        parameters[kLatitudeOfOrigin] = centre.y * kDegree;
        const auto projector = MakeProjector(methods::kAzimuthalEquidistant, ellipsoid, parameters);
        // The last two offsets lead close to the point opposite. From latitude 50 they give -49.7
        // and -50, at 179.2 degrees east and 179.9 west of the centre. From latitude 90 the third
        // would give 110, which the clamp below brings back to the pole.
        for (const WKSPoint away :
             {WKSPoint{0, 0}, {1e-6, 0}, {90, 20}, {179.2, 0.3 - 2 * centre.y}, {-179.9, -2 * centre.y}}) {
            const double latitude = std::clamp(centre.y + away.y, -90., 90.), longitude = centre.x + away.x;
            double distance, azimuth, unused;
            geodesic.Inverse(centre.y, centre.x, latitude, longitude, distance, azimuth, unused);
            WKSPoint point{longitude * kDegree, latitude * kDegree};
            projector->Forward({&point, 1});
            // Azimuths run clockwise from north, so the sine belongs to the easting and the cosine
            // to the northing.
            EXPECT_NEAR(point.x, distance * std::sin(azimuth * kDegree), 1e-6);
            EXPECT_NEAR(point.y, distance * std::cos(azimuth * kDegree), 1e-6);
            projector->Inverse({&point, 1}, longitude * kDegree);
            EXPECT_NEAR(point.y / kDegree, latitude, 1e-11);
            // No whole turns are taken off here, so Inverse has to answer in the turn of the
            // longitude passed to it: -170 - 179.9 must come back as -349.9 and not as 10.1.
            EXPECT_NEAR((point.x / kDegree - longitude) * std::cos(latitude * kDegree), 0, 1e-11);
        }
        // The longest of the shortest lines on this ellipsoid measures about 20,004 km, so 21,000
        // km north of the centre is past the point opposite.
        WKSPoint beyond{0, 2.1e7};
        EXPECT_EQ(projector->Inverse({&beyond, 1}, 0), 0u);
    }
    ParameterValues poleInGrads{};
    poleInGrads[kLatitudeOfOrigin] = 100 * 0.015707963267948967;
    WKSPoint point{0, 1};
    // The latitude lies slightly beyond the pole and relies on the clamp in MakeProjector. Were it
    // refused, the pointer followed here would be null.
    EXPECT_EQ(MakeProjector(methods::kAzimuthalEquidistant, ellipsoid, poleInGrads)->Forward({&point, 1}), 1u);
}

}  // namespace ZEPH::projection
