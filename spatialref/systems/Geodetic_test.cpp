/*
 * Checks how geodetic lines and circles are broken into vertices, and whether the nearest points
 * of segments are right. The frame tests work in degrees and look at what maps and rings need:
 * points along the poles, longitudes that run on over the edge, exact ends and no leaps of half a
 * turn. The nearest-point tests work in radians on kEarth and compare with known crossings, with
 * the top of an arch and with a search through many pairs of points.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/GeodeticNearest.h"

namespace ZEPH {

using projection::CurveType;

namespace {

const projection::GeogCS& Wgs84() { return *projection::ByCode<projection::GeogCS>(4326); }
constexpr projection::Ellipsoid kEarth{6378137, 1 / 298.257223563};
// Needed where a size is thought of in degrees but handed to the nearest-point functions, which
// take radians.
constexpr double kDegree = std::numbers::pi / 180;

}  // namespace

// At a pole the line arrives on the longitude of its start and leaves on that of its end, with one
// point halfway: from -10 to 170 that is 80. In the polar cases the step is longer than the whole
// way, so the points in between come from the pole alone. On the equator one degree is about 111
// km, which a step of 60 km splits in two.
TEST(GeodeticFrame, DensifiesOverPolesAndAcrossTheEdge) {
    const GeodeticFrame frame(Wgs84());
    // clang-format off
    const struct { const char* name; WKSPoint from, to; double step; std::vector<WKSPoint> points; } cases[] = {
        {"no length", {5, 5}, {5, 5}, 1000, {{5, 5}}},
        {"no step", {5, 5}, {6, 5}, 0, {{5, 5}}},
        {"over the north pole, eastwards", {-10, 89.9}, {170, 89.9}, 1e6,
         {{-10, 89.9}, {-10, 90}, {80, 90}, {170, 90}, {170, 89.9}}},
        {"over the south pole, westwards", {170, -89.9}, {-10, -89.9}, 1e6,
         {{170, -89.9}, {170, -90}, {80, -90}, {-10, -90}, {-10, -89.9}}},
        {"over the pole that is nearer, not the one of the end", {0, 80}, {180, -10}, 1e8,
         {{0, 80}, {0, 90}, {90, 90}, {180, 90}, {180, -10}}},
        {"on beyond the edge", {179, 0}, {-179, 0}, 3e5, {{179, 0}, {181, 0}}},
        {"two steps along the equator", {0, 0}, {1, 0}, 6e4, {{0, 0}, {0.5, 0}, {1, 0}}},
    };
    // clang-format on
    for (const auto& c : cases) {
        for (const bool byDeviation : {false, true}) {
            // With few points the expectations depend on the step as a length. Only the polar
            // cases, with five points each, hold for an allowed deviation as well.
            if (byDeviation && c.points.size() < 5) continue;
            double lastX = kNoValue;
            std::vector<GeodeticVertex> line;
            const auto densify = byDeviation ? DensifyGeodeticByDeviation : DensifyGeodetic;
            densify(frame, c.from, c.to, CurveType::Geodesic, c.step, lastX, line);
            // Must stop the test on failure, because the loop below uses the indices of line for
            // the expected points.
            ASSERT_EQ(line.size(), c.points.size()) << c.name;
            for (size_t i = 0; i < line.size(); ++i) {
                EXPECT_NEAR(line[i].point.x, c.points[i].x, 1e-9) << c.name << i;
                EXPECT_NEAR(line[i].point.y, c.points[i].y, 1e-9) << c.name << i;
            }
        }
    }
}

// Its longitude there is any at all.
TEST(GeodeticFrame, DensifiesWithAVertexOnThePole) {
    double lastX = kNoValue;
    std::vector<GeodeticVertex> line;
    // One degree of latitude is about 111.7 km here, so a step of 120 km halves the way of 223 km
    // and puts a vertex right on the pole. It comes on top of the five points of a crossing, which
    // makes six.
    DensifyGeodetic(GeodeticFrame(Wgs84()), {-10, 89}, {170, 89}, CurveType::Geodesic, 1.2e5, lastX, line);
    ASSERT_EQ(line.size(), 6u);
    for (const auto& [point, ratio] : line) EXPECT_TRUE(point.x == -10 || point.x == 80 || point.x == 170) << point.x;
}

// Rings close by exact equality.
TEST(GeodeticFrame, EndsExactlyAtTheEnd) {
    for (const auto densify : {DensifyGeodetic, DensifyGeodeticByDeviation}) {
        // Takes many ends, from (0.1, 0.3) to about (19.9, 59.7), as an end recomputed along the
        // way might match by luck for a single one.
        for (double x = 0.1; x < 20; x += 1.1) {
            double lastX = kNoValue;
            std::vector<GeodeticVertex> line;
            densify(GeodeticFrame(Wgs84(), 0), {0, 0}, {x, 3 * x}, CurveType::Geodesic, 1e5, lastX, line);
            // Compares without a tolerance on purpose; an end off by the last bit would leave a
            // ring open.
            EXPECT_EQ(line.back().point, (WKSPoint{x, 3 * x}));
        }
    }
}

// The way crosses its own chord in the middle, where it seems not to bend at all.
TEST(GeodeticFrame, SeesBendsToBothSides) {
    const GeodeticFrame frame(Wgs84());
    double lastX = kNoValue;
    std::vector<GeodeticVertex> line;
    // The two ends mirror each other through (0, 0), so the way passes through that point, and so
    // does the chord. A check of the middle alone would find no deviation and stop there.
    DensifyGeodeticByDeviation(frame, {-60, -30}, {60, 30}, CurveType::Geodesic, 1000, lastX, line);
    const double length = GeodeticDistance(frame, {-60, -30}, {60, 30}, CurveType::Geodesic);
    double pieces = 0;
    for (size_t i = 1; i < line.size(); ++i) {
        // Measures each piece as a rhumb line, not as a geodesic, so that pieces that are too long
        // show up as a longer sum.
        pieces += GeodeticDistance(frame, line[i - 1].point, line[i].point, CurveType::RhumbLine);
    }
    EXPECT_NEAR(pieces, length, 2000);
    // The lower bound fails if the division stops too early, the upper one if it goes on without
    // need.
    EXPECT_GT(line.size(), 16u);
    EXPECT_LT(line.size(), 200u);

    // The larger bend lies before the middle or behind it, as one goes. Neighbours draw their border both ways.
    for (const auto& [from, to] :
         {std::pair(WKSPoint{98.33, 1.18}, WKSPoint{101.085, -0.97667}), {{101.085, -0.97667}, {98.33, 1.18}}}) {
        line.clear();
        lastX = kNoValue;
        DensifyGeodeticByDeviation(frame, from, to, CurveType::Geodesic, 10, lastX, line);
        // Start, end and one vertex between them, in both directions; a different count would make
        // the two neighbours' borders differ.
        EXPECT_EQ(line.size(), 3u);
    }
}

// Half a turn away, both sides are as near; the last point must not jump to the other one.
TEST(GeodeticFrame, EndsOnTheSideOfTheWay) {
    double lastX = kNoValue;
    std::vector<GeodeticVertex> line;
    DensifyGeodeticByDeviation(GeodeticFrame(Wgs84()), {109, -90}, {289, 0}, CurveType::RhumbLine, 1000, lastX, line);
    for (size_t i = 1; i < line.size(); ++i) {
        // A last point at -71 instead of 289 is the same place, but 360 degrees away from its
        // predecessor at 289.
        EXPECT_LE(std::abs(line[i].point.x - line[i - 1].point.x), 180 + 1e-9) << i;
    }
}

TEST(GeodeticFrame, OutlinesOfCircles) {
    const GeodeticFrame frame(Wgs84());
    const struct {
        const char* name;
        WKSPoint center;
        double radius;
        bool overPole;
    } cases[] = {
        {"plain", {10, 50}, 2e5, false},
        {"across the edge", {179.5, -20}, 2e5, false},
        {"round the north pole", {30, 85}, 1e6, true},
        {"round the south pole", {-100, -80}, 2e6, true},
    };
    for (const auto& c : cases) {
        // The same circles go through both ways of drawing them. Steps are checked only loosely,
        // to 100 km, whereas the other way must keep the 100 m it was asked for.
        for (const auto& [outline, deviation] :
             {std::pair(OutlineInSteps(frame, {c.center, c.radius, c.radius, 0}, 0.1), 1e5),
              std::pair(OutlineByDeviation(frame, {c.center, c.radius, c.radius, 0}, 100), 100.)}) {
            EXPECT_FALSE(outline.isOutside);
            EXPECT_EQ(outline.ring.front(), outline.ring.back()) << c.name;
            size_t atPole = 0, offCircle = 0;
            double widest = 0;
            for (size_t i = 0; i < outline.ring.size(); ++i) {
                const WKSPoint& point = outline.ring[i];
                // Exact equality is meant: points that run along the pole must lie on it, not
                // merely near it.
                atPole += std::abs(point.y) == 90;
                const double off = std::abs(GeodeticDistance(frame, c.center, point, CurveType::Geodesic) - c.radius);
                offCircle += off > 1e-3;
                // Points on the pole count as zero, since they close the ring and are no part of
                // the circle. Round (30, 85) the pole is about 558 km from the centre, far inside
                // of the 1000 km.
                EXPECT_LE(std::abs(point.y) < 90 ? off : 0, deviation) << c.name;  // at the edge of the world too
                if (i && std::abs(point.y) < 90) widest = std::max(widest, std::abs(point.x - outline.ring[i - 1].x));
            }
            // A ring round a pole has the same three points there as a line over it.
            EXPECT_EQ(atPole, c.overPole ? 3 : 0) << c.name;
            // Allows for the three points on the pole and two more that need not lie on the circle
            // itself.
            EXPECT_LE(offCircle, c.overPole ? 5 : 0) << c.name;
            // A leap of half a turn or more would draw a side right across the map.
            EXPECT_LT(widest, 180) << c.name;
        }
    }
}

// On a map of the pole, a side of 36 degrees would lie five kilometres inside of this circle.
TEST(GeodeticFrame, CirclesRoundAPoleAreRoundOnItsMaps) {
    const std::vector<WKSPoint> ring = OutlineByDeviation(GeodeticFrame(Wgs84()), {{0, 90}, 1e5, 1e5, 0}, 100).ring;
    for (size_t i = 1; i < ring.size(); ++i) {
        const bool isBetweenMeridians = std::abs(ring[i].y) < 90;  // the ring is closed along the pole itself
        // A side over an angle t lies at most r * (1 - cos(t / 2)) inside of the circle. For 100 m
        // at a radius of 100 km that gives t = 5.13 degrees, just below the limit.
        EXPECT_LT(isBetweenMeridians ? std::abs(ring[i].x - ring[i - 1].x) : 0, 5.2) << i;
    }
}

TEST(GeodeticNearest, IsNothingWhereSegmentsCross) {
    const GeodeticSegment first{{-0.02, -0.3}, {0.05, 0.6}, CurveType::Geodesic};
    const GeodeticSegment second{{-0.5, 0.2}, {0.4, 0.25}, CurveType::Geodesic};
    const NearestPoints nearest = NearestOnSegments(kEarth, first, second, CurveType::Geodesic);
    EXPECT_LT(nearest.distance, 1e-6);
    // Checks the place and not only the distance: the point reported on the first segment must lie
    // on the second one too, to a centimetre.
    EXPECT_NEAR(NearestOnSegment(kEarth, nearest.first, second, CurveType::Geodesic).distance, 0, 1e-2);
}

// The second segment starts about 0.6 m north of the first and ends 1.3 m south of it, after some
// 3000 km, so they cross about a third of the way along. The angle is so small that the chords
// give only a poor start.
TEST(GeodeticNearest, FindsCrossingsOfNearlyParallelSegments) {
    const GeodeticSegment first{{0, 0.3}, {0.4, 0.6}, CurveType::Geodesic};
    const GeodeticSegment second{{0, 0.3 + 1e-7}, {0.4, 0.6 - 2e-7}, CurveType::Geodesic};
    EXPECT_LT(NearestOnSegments(kEarth, first, second, CurveType::Geodesic).distance, 1e-6);
}

// A geodesic below a parallel comes nearest to it at its top, in the middle.
TEST(GeodeticNearest, FindsWhereOneBulgesTowardsTheOther) {
    // Reaches from -0.3 to 0.37, so that longitude 0, where the arch is highest, falls on none of
    // the evenly spaced samples.
    const GeodeticSegment parallel{{-0.3, 0.9}, {0.37, 0.9}, CurveType::RhumbLine};
    const GeodeticSegment arch{{-0.25, 0.85}, {0.25, 0.85}, CurveType::Geodesic};
    WKSPoint points[3];
    DensifyGeodetic(kEarth, arch.from, arch.to, arch.type, 0, points);
    // The arch is symmetrical about longitude 0, so the second of its three points is its top, at
    // a latitude of about 0.866.
    const double expected = GeodeticInverse(kEarth, points[1], {0, 0.9}, CurveType::Geodesic).length;
    EXPECT_NEAR(NearestOnSegments(kEarth, parallel, arch, CurveType::Geodesic).distance, expected, 1e-4);
}

TEST(GeodeticNearest, IsNeverFartherThanAnyPairOfPoints) {
    // The fixed seed repeats the same segments on every run, so the index in a failure message
    // leads back to its case.
    std::mt19937 random(7);
    std::uniform_real_distribution<double> unit(-1, 1);
    for (int i = 0; i < 100; ++i) {
        // The exponent runs from 0 to 2.6, which gives spreads of 1 to about 398 degrees, with
        // small ones as frequent as large ones.
        const double spread = std::pow(10, 1.3 + 1.3 * unit(random)) * kDegree;  // from a degree to half the world
        const WKSPoint middle{unit(random) * 3, unit(random)};
        const auto near = [&] {
            const double y = middle.y + spread / 2 * unit(random);
            return WKSPoint{middle.x + spread * unit(random), std::clamp(y, -1.5, 1.5)};
        };
        const auto type = i % 3 == 0 ? CurveType::RhumbLine : CurveType::Geodesic;
        const GeodeticSegment first{near(), near(), type}, second{near(), near(), type};
        const NearestPoints nearest = NearestOnSegments(kEarth, first, second, CurveType::Geodesic);

        WKSPoint a[40], b[40];
        DensifyGeodetic(kEarth, first.from, first.to, type, 0, a);
        DensifyGeodetic(kEarth, second.from, second.to, type, 0, b);
        double best = INFINITY;
        for (const WKSPoint& p : a) {
            for (const WKSPoint& q : b) {
                best = std::min(best, GeodeticInverse(kEarth, p, q, CurveType::Geodesic).length);
            }
        }
        // Bounded from one side only. The 1600 pairs can miss the nearest place, so a smaller
        // result is fine, but one larger by more than a millimetre means that a nearer pair was
        // overlooked.
        EXPECT_LE(nearest.distance, best + 1e-3) << i;
    }
}

}  // namespace ZEPH
