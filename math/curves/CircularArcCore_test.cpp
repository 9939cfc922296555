/*
 * Checks circular arcs against values worked out by hand or from closed formulas: how they are
 * made, measured, mapped, cut, stored, and asked for their nearest point. Several tests run a
 * table of named cases through one loop; the free functions build the arcs, and the methods are
 * then held to the expected numbers. The tests share no state, only two small helpers, one that
 * sets a tolerance and one that compares points. Allowances are near the rounding of doubles, so a
 * less exact formula fails even when its geometry is right.
 */
#include "math/curves/CircularArcCore.h"

#include <gtest/gtest.h>

#include <limits>

namespace ZEPH {

using std::numbers::pi;

// The flag has to go with the value: the intersection code, for one, replaces an xy that is not in
// force by one it derives from the size of the curves.
static Tolerances InForce(double xy) {
    Tolerances tolerances;
    tolerances.xy = xy;
    tolerances.xyInForce = true;
    return tolerances;
}

// The allowance is an absolute distance, not a relative one. A NaN coordinate makes the comparison
// false, so a point without a value cannot pass.
static bool Near(const WKSPoint& a, const WKSPoint& b, double tolerance = 1e-12) { return Distance(a, b) <= tolerance; }

// For the centre in line with the ends, the distances to the ends are 3 and 1, so the radius
// becomes their mean, 2. Half the chord is 1, which puts the centre at -sqrt(2 * 2 - 1 * 1) =
// -sqrt(3) and makes the sweep 2 * asin(1 / 2) = pi / 3.
TEST(CircularArcCore, WaysToAnArc) {
    const double half = std::sqrt(0.5);
    // clang-format off
    const struct { const char* name; CircularArcCore arc; WKSPoint center, middle; double sweep; } cases[] = {
        {"about a centre", ArcAbout({0, 0}, {1, 0}, {0, 1}, true, true), {0, 0}, {half, half}, pi / 2},
        {"the other way round, whatever it says", ArcAbout({0, 0}, {1, 0}, {0, 1}, false, true), {0, 0}, {-half, -half},
         -3 * pi / 2},
        {"half a circle", ArcAbout({0, 0}, {1, 0}, {-1, 0}, false, true), {0, 0}, {0, -1}, -pi},
        {"a full circle", ArcAbout({0, 0}, {1, 0}, {1, 0}, true, false), {0, 0}, {-1, 0}, 2 * pi},
        {"no way at all", ArcAbout({0, 0}, {1, 0}, {1, 0}, true, true), {0, 0}, {1, 0}, 0},
        {"of angles", ArcOfAngles({5, 5}, 2, pi / 2, -pi / 2), {5, 5}, {5 + 2 * half, 5 + 2 * half}, -pi / 2},
        {"over a chord", ArcOverChord({-1, 0}, {1, 0}, -pi / 2), {0, -1}, {0, std::sqrt(2) - 1}, -pi / 2},
        {"through a point", ArcThrough({-1, 0}, {0, -1}, {0, 1}), {0, 0}, {half, -half}, 3 * pi / 2},
        {"about a centre in line with the ends", ArcAbout({0, 2}, {0, -1}, {0, 1}, true, true), {-std::sqrt(3), 0},
         {2 - std::sqrt(3), 0}, pi / 3},
        // A centre off the middle goes to where circles of the mean radius about both ends meet.
        {"about no centre of both ends",
         ArcAbout({0, 0}, {2, 0}, {0, 1}, true, true),
         {1 - std::sqrt(0.2), 0.5 - 2 * std::sqrt(0.2)},
         {1 + std::sqrt(0.05), 0.5 + std::sqrt(0.2)},
         2 * std::asin(std::sqrt(1.25) / 1.5)},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The ends are not compared, and centre and sweep alone would not tell the radius or where
        // on the circle the arc lies. The middle point settles both.
        EXPECT_TRUE(Near(c.arc.center, c.center)) << c.arc.center.x << ' ' << c.arc.center.y;
        EXPECT_NEAR(c.arc.sweep, c.sweep, 1e-12);
        EXPECT_TRUE(Near(c.arc.PointAt(0.5), c.middle));
    }
    EXPECT_EQ(ArcThrough({0, 0}, {1, 1}, {3, 3}).form, CircularArcCore::Form::Line);
    // Both ends are exactly 5 from the centre, by (3, 4) and (-4, 3), so the radius must come out
    // without any rounding.
    EXPECT_EQ(ArcAbout({10, 10}, {13, 14}, {6, 13}, true, true).radius, 5);
    // A full circle is asked for, but with a radius of 0 there is no room for one.
    EXPECT_EQ(ArcAbout({1, 1}, {1, 1}, {1, 1}, true, false).form, CircularArcCore::Form::Point);
}

// A railway curve: 100 m long, with a radius of 200 km, in coordinates of millions. Seen from its centre, its height of
// 6 mm and all that hangs on it would be noise.
TEST(CircularArcCore, NearlyStraight) {
    // Near 5 million, neighbouring doubles are about 1e-9 apart. Checks on coordinates and
    // distances below therefore allow 1e-9, while length, height and sweep are held to far tighter
    // ratios.
    const WKSPoint from{4.5e6, 5.5e6}, to{4.5e6 + 100, 5.5e6};
    const double radius = 2e5, half = 50, sweep = 2 * std::asin(half / radius);
    const CircularArcCore arc = ArcOverChord(from, to, sweep);
    // Equal to radius - sqrt(radius * radius - half * half), but without subtracting two nearly
    // equal numbers, which would leave only some eight digits. Here it is 2500 / 400000, about
    // 0.00625.
    const double height = half * half / (radius + std::sqrt(radius * radius - half * half));
    EXPECT_NEAR(arc.Length() / (sweep * radius), 1, 1e-14);
    EXPECT_NEAR(arc.height / height, 1, 1e-13);
    // Counter-clockwise from left to right, the arc hangs below its chord, so its height shows in
    // yMin.
    EXPECT_NEAR(arc.Envelope().yMin, 5.5e6 - height, 1e-9);
    // So flat an arc is almost a parabola, which encloses two thirds of chord times height. The
    // minus is there because counter-clockwise arcs have a negative area.
    EXPECT_NEAR(-arc.Moments().area / (2.0 / 3 * 100 * height), 1, 1e-7);
    EXPECT_NEAR(arc.Nearest({4.5e6 + 50, 5.5e6 + 1}, ExtendNowhere, {}).distance, 1 + height, 1e-9);

    uint8_t record[CircularArcCore::kRecordSize];
    arc.WriteRecord(record);
    EXPECT_NEAR(CircularArcCore::FromRecord(from, to, record, {}).sweep / sweep, 1, 1e-12);

    // So flat that its height is lost beside its radius.
    EXPECT_NEAR(ArcOverChord({0, 0}, {8000, 0}, -1e-8).Envelope().yMax, 1e-5, 1e-15);
}

// Area is that between arc and chord, positive for clockwise arcs. For the quarter it is the
// sector less the triangle, pi / 4 - 1 / 2; their moments are 1 / 3 and 1 / 6, so the centroid
// lies at (1 / 6) / (pi / 4 - 1 / 2) in x and y.
TEST(CircularArcCore, Measures) {
    const struct {
        const char* name;
        CircularArcCore arc;
        double length, area;
        WKSPoint centroid;
        WKSEnvelope envelope;
    } cases[] = {
        {"half a circle, clockwise", ArcOfAngles({0, 0}, 1, pi, -pi), pi, pi / 2, {0, 4 / (3 * pi)}, {-1, 0, 1, 1}},
        {"half a circle, the other way", ArcOfAngles({2, 0}, 1, 0, pi), pi, -pi / 2, {2, 4 / (3 * pi)}, {1, 0, 3, 1}},
        {"a full circle", ArcOfAngles({3, 4}, 2, 1, -2 * pi), 4 * pi, 4 * pi, {3, 4}, {1, 2, 5, 6}},
        {"a quarter",
         ArcOfAngles({0, 0}, 1, 0, pi / 2),
         pi / 2,
         -(pi / 4 - 0.5),
         {1 / (6 * (pi / 4 - 0.5)), 1 / (6 * (pi / 4 - 0.5))},
         {0, 0, 1, 1}},
        {"a line", StraightArc({0, 0}, {3, 4}), 5, 0, {0, 0}, {0, 0, 3, 4}},
        {"a point", PointArc({1, 2}, 0, pi), 0, 0, {0, 0}, {1, 2, 1, 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const ChordMoments moments = c.arc.Moments();
        const WKSEnvelope envelope = c.arc.Envelope();
        // The allowance shrinks with the length, so the point must have a length of exactly 0.
        EXPECT_NEAR(c.arc.Length(), c.length, 1e-14 * c.length);
        EXPECT_NEAR(moments.area, c.area, 1e-14);
        // Moments are compared undivided, as a line and a point have no area to divide by.
        EXPECT_TRUE(Near({moments.x, moments.y}, c.area * c.centroid)) << moments.x << ' ' << moments.y;
        EXPECT_TRUE(Near({envelope.xMin, envelope.yMin}, {c.envelope.xMin, c.envelope.yMin}, 1e-15));
        EXPECT_TRUE(Near({envelope.xMax, envelope.yMax}, {c.envelope.xMax, c.envelope.yMax}, 1e-15));
    }
}

TEST(CircularArcCore, NearestPointPairs) {
    const CircularArcCore quarter = ArcOfAngles({0, 0}, 1, 0, pi / 2);
    const struct {
        const char* name;
        WKSPoint p;
        uint32_t extension;
        // Parameters count in sweeps of the quarter: (-1, 0) lies at the angle pi, twice pi / 2,
        // hence 2. Tangents use the same unit of length, so 3 along the tangent adds 3 / (pi / 2).
        // In the last case the foot is 0.0009 from the start, within the tolerance, and the
        // parameter becomes 0, while the distance is still that from the circle.
        double parameter, distance;
        // Going counter-clockwise, the outside of the circle is on the right. A point on the curve
        // itself does not count as right.
        bool right;
    } cases[] = {
        {"outside", {2, 2}, ExtendNowhere, 0.5, std::sqrt(8) - 1, true},
        {"inside", {0.5, 0.5}, ExtendNowhere, 0.5, 1 - std::sqrt(0.5), false},
        {"at the centre", {0, 0}, ExtendNowhere, 0, 1, false},
        {"beyond the end", {-1, 1}, ExtendNowhere, 1, 1, false},
        {"on past the end", {-1, 0}, ExtendCurveAtEnd, 2, 0, false},
        {"round from the start", {0, -2}, ExtendCurveAtStart, -1, 1, true},
        {"all the way round", {0, -2}, ExtendCurveAtEnd, 3, 1, true},
        {"along the tangent", {-3, 2}, ExtendTangentAtEnd, 1 + 3 / (pi / 2), 1, true},
        {"back along the tangent", {1.5, -2}, ExtendTangentAtStart, -2 / (pi / 2), 0.5, true},
        {"beside an end within the tolerance",
         {1.0009, 0.0009},
         ExtendNowhere,
         0,
         std::hypot(1.0009, 0.0009) - 1,
         true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const NearestPosition nearest = quarter.Nearest(c.p, c.extension, InForce(0.001));
        EXPECT_NEAR(nearest.parameter, c.parameter, 1e-15);
        EXPECT_NEAR(nearest.distance, c.distance, 1e-15);
        EXPECT_EQ(nearest.right, c.right);
    }
}

TEST(CircularArcCore, Changes) {
    const CircularArcCore quarter = ArcOfAngles({0, 0}, 1, 0, pi / 2);
    const struct {
        const char* name;
        Affine2 mapping;
        CircularArcCore expected;
    } cases[] = {
        {"turned", Affine2::Rotate(pi / 2), ArcOfAngles({0, 0}, 1, pi / 2, pi / 2)},
        {"mirrored", Affine2::Scale(-2, 2), ArcOfAngles({0, 0}, 2, pi, -pi / 2)},
        {"stretched", Affine2::Scale(2, 1), ArcThrough({2, 0}, {std::sqrt(2), std::sqrt(0.5)}, {0, 1})},
        {"flattened", Affine2::Scale(1, 0), StraightArc({1, 0}, {0, 0})},
        {"collapsed", Affine2::Scale(0, 0), PointArc({0, 0}, 0, pi / 2)},
    };
    for (const auto& c : cases) {
        // Map changes the arc in place, so each case needs a fresh copy.
        CircularArcCore mapped = quarter;
        mapped.Map(c.mapping);
        EXPECT_TRUE(mapped.Equals(c.expected, InForce(1e-14))) << c.name;
    }

    // Three points fix a circle. Had the second mapping gone by the middle of the stretched arc,
    // which is not where the old middle went, another circle would come back.
    CircularArcCore undone = quarter;
    undone.Map(Affine2::Scale(4, 1));
    undone.Map(Affine2::Scale(0.25, 1));
    EXPECT_TRUE(undone.Equals(quarter, InForce(1e-14)));

    // The radii are about 125000 and 124998.75, so the centres lie more than 1 apart, yet the arcs
    // differ by 1e-7 at most. Equality has to go by the curve, not by the centre.
    const CircularArcCore flat = ArcThrough({0, 0}, {50, 0.01}, {100, 0});
    EXPECT_TRUE(flat.Equals(ArcThrough({0, 0}, {50, 0.0100001}, {100, 0}), InForce(1e-6))) << "their centres are apart";

    // The start lies after the end, so the piece runs backwards: half of pi / 2, with the sign
    // turned.
    const SegmentPosition start{0.75, quarter.PointAt(0.75)}, end{0.25, quarter.PointAt(0.25)};
    const CircularArcCore back = quarter.Stretch(start, end);
    // Compared exactly: the given points become the ends as they are, and the centre must not be
    // computed anew.
    EXPECT_TRUE(back.from == start.point && back.to == end.point && back.center == quarter.center);
    EXPECT_NEAR(back.sweep, -pi / 4, 1e-15);
    // Both ends were moved, past one another.
    EXPECT_LT(quarter.Stretch({0.5, quarter.PointAt(0.5001)}, {0.5001, quarter.PointAt(0.5)}).Length(), 0.001);
}

TEST(CircularArcCore, StoredRecords) {
    const WKSPoint from{1, 0}, to{0, 1};
    uint8_t record[CircularArcCore::kRecordSize];
    // The same two ends serve a minor and a major arc, and a single point serves a full circle and
    // no way at all, so the record must tell these apart.
    for (const CircularArcCore& arc : {ArcAbout({0, 0}, from, to, true, true), ArcAbout({0, 0}, from, to, false, true),
                                       FullCircle({0, 0}, from, false), ArcAbout({0, 0}, from, from, false, true),
                                       StraightArc(from, to), PointArc(from, 2, -1)}) {
        for (const bool withInteriorPoint : {false, true}) {
            arc.WriteRecord(record, withInteriorPoint);
            EXPECT_TRUE(CircularArcCore::FromRecord(arc.from, arc.to, record, {}).Equals(arc, InForce(1e-14)));
        }
    }
    // Overwrites all but the first four bytes, which stay as the loop above last wrote them; these
    // calls depend on it having run. The doubles start at offset 4, where they may be misaligned,
    // hence memcpy.
    const auto put = [&](double x, double y, uint32_t bits) {
        std::memcpy(record + 4, &x, 8);
        std::memcpy(record + 12, &y, 8);
        std::memcpy(record + 20, &bits, 4);
        return CircularArcCore::FromRecord(from, to, record, {});
    };
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    EXPECT_TRUE(put(0, 0, 0x60).IsEmpty());  // a line and a point at once
    EXPECT_TRUE(put(0, 0, 0x09).IsEmpty());
    EXPECT_TRUE(put(kNoValue, 0, 0x08).IsEmpty());
    EXPECT_TRUE(put(kInfinity, 0, 0x48).IsEmpty());  // an endless angle
    // The point (0.6, 0.8) is on the unit circle, between the ends (1, 0) and (0, 1).
    put(0.6, 0.8, 0x98).WriteRecord(record, true);   // an interior point comes back as it was stored
    EXPECT_EQ(CircularArcCore::FromRecord(from, to, record, {}).interior, (WKSPoint{0.6, 0.8}));
    EXPECT_NEAR(put(0, 0, 0xFFFFF10E).sweep, pi / 2, 1e-15);  // unknown bits, and notes that were never true

    // Where an end has moved past the start within the tolerance, the circle is still whole.
    const WKSPoint start{500100, 5500000}, beside{500100, 5500000.0004};
    FullCircle({500000, 5500000}, start, true).WriteRecord(record);
    // The ends are 0.0004 apart on a radius of 100, an angle of 4e-6. Taken literally, that would
    // be the whole sweep; the tolerance of 0.001 makes the ends one, and 1e-5 leaves room for the
    // small angle.
    EXPECT_NEAR(CircularArcCore::FromRecord(start, beside, record, InForce(0.001)).sweep, 2 * pi, 1e-5);
}

}  // namespace ZEPH
