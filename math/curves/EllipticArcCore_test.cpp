/*
 * Checks the geometry of elliptic arcs: lengths, moments, envelopes, nearest points,
 * intersections, stored records, moved ends and fits through given points. Most arcs come from
 * ArcOfEllipse, which takes centre, semi-major axis, ratio of the axes and rotation, then a start
 * angle and a sweep that is positive counterclockwise. Places on an arc are told in two ways that
 * must not be mixed: a parameter is a share of the sweep, a ratio a share of the length, and
 * ParameterAt and RatioAt lead from one to the other. The tests share only constants and the
 * tolerance helper, so their order does not matter.
 */
#include "math/curves/EllipticArcCore.h"

#include <gtest/gtest.h>

#include <cstring>
#include <limits>
#include <random>
#include <vector>

#include "math/curves/CircularArcConstructions.h"
#include "math/curves/EllipticArcFitting.h"
#include "math/curves/EllipticArcLength.h"

namespace ZEPH {

using std::numbers::pi;

// The members not named here keep their defaults, so a test states only the distance it depends
// on.
static Tolerances InForce(double xy) { return {.xy = xy, .xyInForce = true}; }

static constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Expected values by quadrature with 40 digits.
TEST(EllipticArcLength, ThereAndBack) {
    // Lengths are those of an ellipse with semi-major axis 1. The quarter of a 4 by 2 ellipse is
    // therefore halved, and the meridian is divided by the equatorial radius of 6378137 m. A
    // negative sweep has a negative length.
    const struct {
        const char* name;
        double ratio, from, sweep, length;
    } cases[] = {
        {"a quarter", 0.5, 0, pi / 2, 2.42211205513691905 / 2},
        {"the whole", 0.5, 0, 2 * pi, 9.6884482205476762 / 2},
        {"backwards", 0.5, 0, -pi / 2, -2.42211205513691905 / 2},
        {"a meridian of the Earth", 1 - 1 / 298.257223563, 0, pi / 2, 10001965.7293127228 / 6378137},
        {"past a flank and an end", 0.3, 1, 3, 2.07678310387704799},
        {"a speck", 0.5, 0.7, 1e-7, 7.49174451223995399e-8},
        {"as flat as a needle", 0.001, 0, 2 * pi, 4.00001558810468824},
        {"round the needle's point", 0.001, -0.0005, 0.002, 2.46957718972047803e-6},
    };
    for (const auto& c : cases) {
        // Dividing by the expected length makes the error a relative one, so the speck of 7.5e-8
        // is held to as many digits as a whole ellipse. For the backwards case two negative
        // lengths give 1 as well.
        EXPECT_NEAR(EllipseLength(c.ratio, c.from, c.sweep) / c.length, 1, 4e-15) << c.name;
        // The way back is judged by the length that the found sweep has, not by the sweep itself.
        // At the needle's point the length grows by only 0.001 per radian, so a tiny error in
        // length is a far larger one in the angle.
        EXPECT_NEAR(EllipseLength(c.ratio, c.from, EllipseSweep(c.ratio, c.from, c.length)) / c.length, 1, 4e-15)
            << c.name;
    }
}

TEST(EllipticArcCore, Measures) {
    // Of a 4 by 2 ellipse, lying and turned.
    const Ellipse lying{{0, 0}, 2, 0.5, 0}, turned{{3, 4}, 2, 0.5, pi / 4};
    // Half the width and height of the turned ellipse: with semi-axes 2 and 1 at 45 degrees,
    // sqrt(4 * 0.5 + 1 * 0.5) = sqrt(2.5).
    const double reach = std::sqrt(2.5);
    // The area lies between arc and chord and is positive for clockwise arcs: the whole gives pi *
    // 2 * 1 = 2 pi, the upper half, run counterclockwise, gives -pi. The centroid of a half is 4 /
    // (3 pi) of the semi-axis that points into it, which is 1 upwards and 2 to the right.
    const struct {
        const char* name;
        EllipticArcCore arc;
        double area;
        WKSPoint centroid;
        WKSEnvelope envelope;
    } cases[] = {
        {"whole, clockwise",
         ArcOfEllipse(turned, 1, -2 * pi),
         2 * pi,
         {3, 4},
         {3 - reach, 4 - reach, 3 + reach, 4 + reach}},
        {"upper half", ArcOfEllipse(lying, 0, pi), -pi, {0, 4 / (3 * pi)}, {-2, 0, 2, 1}},
        {"right half", ArcOfEllipse(lying, pi / 2, -pi), pi, {8 / (3 * pi), 0}, {0, -1, 2, 1}},
        {"to and fro", ArcOfEllipse({{0, 0}, 2, 0, 0}, 0, 2 * pi), 0, {0, 0}, {-2, 0, 2, 0}},
        {"a point", ArcOfEllipse({{1, 2}, 0, 1, 0}, 0, 2 * pi), 0, {0, 0}, {1, 2, 1, 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const ChordMoments moments = c.arc.Moments();
        const WKSEnvelope envelope = c.arc.Envelope();
        EXPECT_NEAR(moments.area, c.area, 4e-15);
        // The moments are area times centroid and carry the sign of the area. Where the area is 0
        // they must vanish too, whatever centroid the table names.
        EXPECT_LE(Distance(WKSPoint{moments.x, moments.y}, c.area * c.centroid), 2e-14);
        EXPECT_LE(Distance(WKSPoint{envelope.xMin, envelope.yMin}, {c.envelope.xMin, c.envelope.yMin}), 2e-15);
        EXPECT_LE(Distance(WKSPoint{envelope.xMax, envelope.yMax}, {c.envelope.xMax, c.envelope.yMax}), 2e-15);
    }
}

TEST(EllipticArcCore, NearestPointPairs) {
    // Both halves run from (2, 0) to (-2, 0), one over the top and one below, so the same
    // parameter means mirrored places and the inside lies left of one and right of the other.
    const EllipticArcCore upper = ArcOfEllipse({{0, 0}, 2, 0.5, 0}, 0, pi),
                          lower = ArcOfEllipse({{0, 0}, 2, 0.5, 0}, 0, -pi);
    // The line has no minor axis: from angle pi/2 to 3 pi/2 it runs from x = 0 to -2 and back. A
    // point beside x = -1.5 thus has two equally near feet, and the first is expected, at (2.419 -
    // 1.571) / 3.142 = 0.27.
    const EllipticArcCore circle = ArcOfEllipse({{0, 0}, 2, 1, 0}, 1, 2 * pi),
                          line = ArcOfEllipse({{0, 0}, 2, 0, 0}, pi / 2, pi);
    // Starts at -pi so that the tip at angle 0 lies at parameter 0.5. The foot below (0.5, 0.1) is
    // at angle acos(0.5) = pi/3, a sixth of the turn further on, hence 0.667.
    const EllipticArcCore needle = ArcOfEllipse({{0, 0}, 1, 1e-6, 0}, -pi, 2 * pi);
    // The arcs are held by reference, so they must be declared before the table and outlive it.
    // Only the needle loosens the default precision. The foot on the tangent shows both measures
    // at work: (2, -3) lies a length of 3 before the start, and ParameterAt turns -3 / Length()
    // into the parameter expected.
    const struct {
        const char* name;
        const EllipticArcCore& arc;
        WKSPoint p;
        uint32_t extension;
        double parameter, distance;
        bool right;
        double precision = 1e-15;
    } cases[] = {
        // Feet of a point on the major axis lie where cos t = 2.6 / 3.
        {"on the major axis",
         upper,
         {1.3, 0},
         ExtendNowhere,
         std::acos(2.6 / 3) / pi,
         std::hypot(5.2 / 3 - 1.3, std::sqrt(1 - 6.76 / 9)),
         false},
        {"under the other half", upper, {1.3, -0.01}, ExtendNowhere, 0.162417659303606549, 0.668312044324332315, false},
        {"seen from the other half", lower, {0, 0.2}, ExtendNowhere, 0.5, 1.2, true},
        {"beyond the end", upper, {-3, -1}, ExtendNowhere, 1, std::sqrt(2), true},
        {"on round the ellipse", upper, {0, -3}, ExtendCurveAtEnd, 1.5, 2, true},
        {"back along the tangent",
         upper,
         {2.5, -3},
         ExtendTangentAtStart,
         upper.ParameterAt(-3 / upper.Length()),
         0.5,
         true},
        {"at the centre of a circle", circle, {0, 0}, ExtendNowhere, 0, 2, false},
        {"beside a line that turns back", line, {-1.5, 1}, ExtendNowhere, (std::acos(-0.75) - pi / 2) / pi, 1, true},
        {"over a needle",
         needle,
         {0.5, 0.1},
         ExtendNowhere,
         0.5 + std::acos(0.5) / (2 * pi),
         0.1 - 1e-6 * std::sqrt(0.75),
         true,
         1e-7},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const NearestPosition nearest = c.arc.Nearest(c.p, c.extension, {});
        EXPECT_NEAR(nearest.parameter, c.parameter, c.precision);
        EXPECT_NEAR(nearest.distance, c.distance, c.precision);
        // Right is meant in the direction of travel, so reversing an arc must turn this answer
        // round while the distance stays.
        EXPECT_EQ(nearest.right, c.right);
    }
}

TEST(EllipticArcCore, MeetsLines) {
    const EllipticArcCore upper = ArcOfEllipse({{0, 0}, 10, 0.5, 0}, 0, pi);
    // On the line y = 3 the angle has sin t = 3 / 5 and x = 10 * 0.8 = 8. From x = -12 to 12 this
    // makes the line parameters (12 - 8) / 24 = 1/6 and 5/6. Intersections are expected in the
    // order of the line, so the arc parameters fall where the line runs against the arc.
    const struct {
        const char* name;
        LineCore line;
        uint32_t extension, arcExtension;
        std::vector<SegmentIntersection> expected;
    } cases[] = {
        {"through the arc",
         {{-12, 3}, {12, 3}},
         ExtendNowhere,
         ExtendNowhere,
         {{{-8, 3}, 1 / 6.0, 1 - std::asin(0.6) / pi, false}, {{8, 3}, 5 / 6.0, std::asin(0.6) / pi, false}}},
        {"from end to end",
         {{10, 0}, {-10, 0}},
         ExtendNowhere,
         ExtendNowhere,
         {{{10, 0}, 0, 0, false}, {{-10, 0}, 1, 1, false}}},
        {"past the top within the tolerance",
         {{-9, 5.0005}, {9, 5.0005}},
         ExtendNowhere,
         ExtendNowhere,
         {{{0, 5}, 0.5, 0.5, true}}},
        {"stops before it", {{0, 9}, {0, 5.1}}, ExtendNowhere, ExtendNowhere, {}},
        {"below it", {{0, -3}, {12, -3}}, ExtendNowhere, ExtendNowhere, {}},
        {"below it, but the ellipse runs on",
         {{0, -3}, {12, -3}},
         ExtendNowhere,
         ExtendCurveAtEnd,
         {{{8, -3}, 2 / 3.0, 2 - std::asin(0.6) / pi, false}}},
        {"below it, where a tangent runs",
         {{0, -3}, {12, -3}},
         ExtendNowhere,
         ExtendTangentAtStart,
         {{{10, -3}, 5 / 6.0, upper.ParameterAt(-3 / upper.Length()), false}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const SegmentIntersections found = Intersect(c.line, c.extension, upper, c.arcExtension, InForce(0.001));
        // The loop below reads as many intersections as are expected, so a wrong count has to end
        // the test before it indexes them.
        ASSERT_EQ(found.Count(), static_cast<int>(c.expected.size()));
        for (size_t i = 0; i < c.expected.size(); ++i) {
            const SegmentIntersection &intersection = found.Found()[i], &expected = c.expected[i];
            EXPECT_LE(Distance(intersection.point, expected.point), 1e-14);
            EXPECT_NEAR(intersection.parameterA, expected.parameterA, 1e-15);
            EXPECT_NEAR(intersection.parameterB, expected.parameterB, 1e-15);
            EXPECT_EQ(intersection.touches, expected.touches);
        }
    }
    // The loop variable is a double although the list holds integers, so 3 / semiMajor is 0.6 and
    // 0.3 and the semi-minor axis stays 3. The line touches the ellipse at its left end, which the
    // right half does not contain: a tangent point of the ellipse must not count unless it is on
    // the arc.
    for (const double semiMajor : {5, 10}) {
        const EllipticArcCore right = ArcOfEllipse({{0, 0}, semiMajor, 3 / semiMajor, 0}, pi / 2, -pi);
        const LineCore leftTangent{{-semiMajor, -5}, {-semiMajor, 5}};
        EXPECT_EQ(Intersect(leftTangent, ExtendNowhere, right, ExtendNowhere, InForce(0.001)).Count(), 0);
    }
    // The semi-minor axis is 10 * 1e-5 = 0.0001, a tenth of the tolerance. The whole arc then lies
    // along the line, which must be told as an overlap and not as single points.
    const EllipticArcCore flat = ArcOfEllipse({{0, 0}, 10, 1e-5, 0}, 0.1, 3);
    EXPECT_TRUE(Intersect(LineCore{{-20, 0}, {20, 0}}, ExtendNowhere, flat, ExtendNowhere, InForce(0.001)).overlap);
}

TEST(EllipticArcCore, MeetsArcsOfItsEllipse) {
    const Ellipse ellipse{{3, 4}, 10, 0.5, 1};
    const EllipticArcCore first = ArcOfEllipse(ellipse, 0, 2);
    // The first arc covers the angles 0 to 2. The second one covers 3 to 5, then 2 to 4 with one
    // common end, then the remaining turn with two common ends, and last 1 to 3, where the two
    // points are the ends of the common stretch from 1 to 2.
    const struct {
        const char* name;
        EllipticArcCore second;
        int count;
        bool overlap;
    } cases[] = {
        {"apart", ArcOfEllipse(ellipse, 3, 2), 0, false},
        {"end to start", ArcOfEllipse(ellipse, 2, 2), 1, false},
        {"the rest", ArcOfEllipse(ellipse, 0, 2 - 2 * pi), 2, false},
        {"over one another", ArcOfEllipse(ellipse, 1, 2), 2, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const SegmentIntersections found = Intersect(first, 0, c.second, 0, InForce(0.001));
        // The common ellipse must be noticed even where the arcs do not meet, for overlap and
        // count alone would not tell that case from two unrelated curves.
        EXPECT_TRUE(found.sameCarrier && found.overlap == c.overlap);
        EXPECT_EQ(found.Count(), c.count);
        for (const SegmentIntersection& intersection : found.Found()) EXPECT_TRUE(intersection.touches);
    }
}

TEST(EllipticArcCore, AtTheBoundary) {
    const EllipticArcCore upper = ArcOfEllipse({{0, 0}, 10, 0.5, 0}, 0, pi);
    // The arc comes in through the right side at (8, 3), where sin t = 0.6, touches the top side
    // at (0, 5) and leaves at (-8, 3).
    const BoundaryCrossings crossings = upper.CrossBoundary({-8, 0, 8, 5}, false, InForce(0.001));
    // Along the arc, not round the boundary; and twice where it touches the top.
    const double entry = upper.RatioAt(std::asin(0.6) / pi), expected[] = {entry, 0.5, 0.5, 1 - entry};
    // The comparison below reads four ratios, so another count must stop here.
    ASSERT_EQ(crossings.count, 4);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(crossings.ratios[i], expected[i], 1e-14);

    // Of two points at one x the lower, even if the other is an end.
    EXPECT_NEAR(ArcOfEllipse(upper.ellipse, pi / 2, 4).YAtX({0, 0}, InForce(0.001)), -5, 1e-14);
}

// Any affine mapping makes an ellipse of an ellipse, and takes every place along.
TEST(EllipticArcCore, AffineImages) {
    // The fixed seed repeats the same arcs and mappings in each run, so that the index printed on
    // failure can be found again.
    std::mt19937 random(3);
    std::uniform_real_distribution<double> any(-2, 2);
    for (int i = 0; i < 1000; ++i) {
        // Half of a number below 2 keeps the ratio between 0 and 1, and three times such a number
        // keeps the sweep under 6, short of a whole turn.
        const EllipticArcCore arc = ArcOfEllipse(
            {{any(random), any(random)}, 1, std::abs(any(random)) / 2, any(random)}, any(random), 3 * any(random));
        // Six free numbers include mappings that mirror, for which the image has to run the other
        // way round.
        const Affine2 mapping{any(random), any(random), any(random), any(random), any(random), any(random)};
        EllipticArcCore image = arc;
        image.Map(mapping);
        for (const double parameter : {0.0, 0.2, 0.5, 0.9, 1.0}) {
            // Equal parameters may be compared although the axes of the image lie elsewhere:
            // centre + cos t * u + sin t * v stays of this form under the mapping, and new axes
            // shift the angle only by a constant.
            ASSERT_LE(Distance(image.PointAt(parameter), mapping.Map(arc.PointAt(parameter))), 1e-14) << i;
        }
    }
}

TEST(EllipticArcCore, StoredRecords) {
    const Ellipse ellipse{{5e6, 4e6}, 100, 0.3, 2};
    uint8_t record[EllipticArcCore::kRecordSize];
    // The sweep of 1e-6 makes an arc of at most 0.0001, shorter than the tolerance it is read
    // with, and it must come back neither as a point nor as a whole turn. The last three have
    // other origins or no minor axis.
    for (const EllipticArcCore& arc :
         {ArcOfEllipse(ellipse, 1, 2), ArcOfEllipse(ellipse, 1, -5), ArcOfEllipse(ellipse, 1, -2 * pi),
          ArcOfEllipse(ellipse, 1, 1e-6), ArcOfEllipse({{5, 4}, 3, 0, 1}, 0.5, -4),
          QuarterEllipse({1, 0}, {3, 0}, true, 1e-9), StraightEllipticArc({1, 2}, {3, 4}, false)}) {
        arc.WriteRecord(record);
        // The ends are not taken from the record but handed in beside it, so they have to be those
        // of the arc that was written.
        const EllipticArcCore back = EllipticArcCore::FromRecord(arc.from, arc.to, record, InForce(0.001));
        EXPECT_TRUE(back.Equals(arc, InForce(1e-8))) << arc.sweep;
        EXPECT_EQ(back.IsCounterClockwise(), arc.IsCounterClockwise());
    }

    // Half a line has its angles in the place of the centre, and keeps rotation and ratio.
    QuarterEllipse({3, 5}, {3, 1}, false, 1e-9).WriteRecord(record);
    // From (3, 5) down to (3, 1) there is no width, so QuarterEllipse makes a line about (3, 1)
    // with semi-major axis 4 and rotation pi/2, run from angle 0 to -pi/2. The ratio 0 comes last.
    const double numbers[] = {0, -pi / 2, pi / 2, 4, 0};
    EXPECT_EQ(std::memcmp(record + 4, numbers, sizeof numbers), 0);

    // Puts five doubles at byte 4 and the flags at byte 44, right behind them (4 + 5 * 8). The
    // bytes before stay as the last WriteRecord left them. Copying with memcpy is needed because
    // byte 4 is not aligned for a double. The start is (2, 0) throughout.
    const auto put = [&](std::array<double, 5> values, uint32_t bits, const WKSPoint& to = {0, 1}) {
        std::memcpy(record + 4, values.data(), sizeof values);
        std::memcpy(record + 44, &bits, sizeof bits);
        return EllipticArcCore::FromRecord({2, 0}, to, record, InForce(1e-3));
    };
    constexpr uint32_t kCounterClockwise = 0x800, kFull = 0x2000, kMinor = 0x1000;
    // The point at 45 degrees of the quarter from (2, 0) to (0, 1): (2 cos, sin).
    const WKSPoint halfway{std::sqrt(2), std::sqrt(0.5)};
    EXPECT_LE(Distance(put({0, 0, 0, 2, 0.5}, kCounterClockwise).PointAt(0.5), halfway), 1e-15);
    // A ratio above 1 is the same ellipse told from its shorter axis: length 1 along -pi/2, and 1
    // * 2 across it.
    EXPECT_LE(Distance(put({0, 0, -pi / 2, 1, 2}, kCounterClockwise).PointAt(0.5), halfway), 1e-15);
    // Without the counterclockwise bit a full ellipse runs clockwise, hence the minus.
    EXPECT_EQ(put({0, 0, 0, 2, 0.5}, kFull, {2, 0}).sweep, -2 * pi);
    // The ends are 0.0005 apart, half the tolerance, yet with the minor bit set the short piece is
    // meant and not a turn round the ellipse.
    EXPECT_LT(put({0, 0, 0, 2, 0.5}, kCounterClockwise | kMinor, {2, 0.0005}).Length(), 0.001);
    // Half an ellipse whose ends and centre were rounded to two digits each by itself keeps its shape.
    const Ellipse vault{{5, 3}, 4, 0.625, pi / 6};
    const EllipticArcCore half = ArcOfEllipse(vault, 0, pi);
    // The exact ends are (8.4641, 5) and (1.5359, 1), as 4 cos 30 degrees = 3.4641. With the
    // centre moved by 0.01 on its own, the ends are no longer opposite each other, and the arc
    // must still come out as about a half.
    const EllipticArcCore rounded =
        ArcOfGivenEllipse({{5.01, 3}, 4, 0.625, pi / 6}, {8.46, 5}, {1.54, 1}, true, true, {});
    EXPECT_NEAR(rounded.Length(), half.Length(), 0.03);
    EXPECT_LE(Distance(rounded.PointAt(0.5), half.PointAt(0.5)), 0.02);
    // What makes no ellipse becomes the line between the ends.
    const struct {
        const char* name;
        std::array<double, 5> values;
        uint32_t bits;
    } broken[] = {{"no centre", {kNoValue, 0, 0, 2, 0.5}, 0},
                  {"endless", {0, 0, 0, kInfinity, 0.5}, 0},
                  {"a negative axis", {0, 0, 0, 2, -0.5}, 0},
                  {"not through the ends", {-2, 5, 0, 2, 0.5}, 0},
                  {"empty", {0, 0, 0, 2, 0.5}, 1},
                  {"angles of nothing", {0, 0, 9, 2, 99}, 0xFFFFFFFE}};
    // The line from (2, 0) to (0, 1) has the length sqrt(4 + 1), which shows that none of the
    // numbers in the record were used.
    for (const auto& c : broken) EXPECT_NEAR(put(c.values, c.bits).Length(), std::sqrt(5), 1e-15) << c.name;
}

// Whoever rounds the point where an ellipse begins moves it a little beside its numbers.
TEST(EllipticArcCore, AStoredStretchStaysOnItsArc) {
    EllipticArcCore whole = ArcOfEllipse({{5e5, 5.6e6}, 100, 0.3, 2}, 1, -2 * pi);
    // The shift is about 0.0018 long, more than the 0.001 with which the record is read below.
    const WKSPoint rounded = whole.from + WKSPoint{0.001, -0.0015};
    whole.PutEnds(rounded, rounded);
    const EllipticArcCore stretch = whole.Stretch({0.2, whole.PointAt(0.2)}, {0.7, whole.PointAt(0.7)});
    uint8_t record[EllipticArcCore::kRecordSize];
    stretch.WriteRecord(record);
    const EllipticArcCore back = EllipticArcCore::FromRecord(stretch.from, stretch.to, record, InForce(0.001));
    // The middle of a stretch from 0.2 to 0.7 is 0.2 + 0.5 * 0.5 = 0.45 of the whole. The bound is
    // far below the shift of the ends, so that shift must not leak into the arc.
    EXPECT_LE(Distance(back.PointAt(0.5), whole.PointAt(0.45)), 1e-6);
}

TEST(EllipticArcCore, TangentsFromAPoint) {
    const Ellipse ellipse{{0, 0}, 2, 0.5, 0};
    // From (2, 1) the tangents are y = 1 and x = 2, touching at (0, 1) and (2, 0). Their order
    // depends on the side and not on the direction of the arc. For (2.0001, 1.0001) the touching
    // points lie about 0.0002 past the ends of the quarter, so the ends themselves are expected;
    // for (2.1, 1.1) they lie some 0.18 past the upper one.
    const struct {
        const char* name;
        double start, sweep;
        WKSPoint p;
        std::vector<WKSPoint> positions;
    } cases[] = {
        {"the left one first, seen from the centre", -1, 3, {2, 1}, {{0, 1}, {2, 0}}},
        {"clockwise too", 2, -3, {2, 1}, {{0, 1}, {2, 0}}},
        {"beyond its ends, within the tolerance", 0, pi / 2, {2.0001, 1.0001}, {{0, 1}, {2, 0}}},
        {"beyond that", 0, pi / 2, {2.1, 1.1}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const TangentPoints found = ArcOfEllipse(ellipse, c.start, c.sweep).TangentsFrom(c.p, InForce(0.001));
        ASSERT_EQ(found.count, static_cast<int>(c.positions.size()));
        for (int i = 0; i < found.count; ++i) EXPECT_LE(Distance(found.positions[i].point, c.positions[i]), 1e-14);
    }
}

TEST(EllipticArcCore, FollowsItsEnds) {
    const EllipticArcCore quarter = ArcOfEllipse({{0, 0}, 2, 0.5, 0}, 0, pi / 2);
    // (-2, 0) lies on the ellipse, so the arc just runs on to it. (0, 2) does not: where the
    // ellipse is a unit circle, the circle that keeps the tangent at (1, 0) and passes (0, 2) has
    // centre (-1.5, 0) and radius 2.5, which mapped back gives semi-axes 5 and 2.5 and so the same
    // ratio.
    const EllipticArcCore slid = WithEndAt(quarter, {-2, 0}, false, 1e-9),
                          taken = WithEndAt(quarter, {0, 2}, false, 1e-9);
    EXPECT_NEAR(slid.sweep, pi, 1e-15);
    EXPECT_EQ(slid.ellipse.center, (WKSPoint{0, 0}));
    EXPECT_LE(Distance(taken.DirectionAt(0), {0, 1}), 1e-15);
    EXPECT_NEAR(taken.ellipse.ratio, 0.5, 1e-15);
    EXPECT_EQ(taken.to, (WKSPoint{0, 2}));

    // Turned by a quarter and twice as large.
    const EllipticArcCore moved = WithEnds(quarter, {10, 14}, {8, 10});
    // The chord (-2, 1) becomes (-2, -4). The way from the start to the centre, (-2, 0), turns and
    // doubles in the same manner to (0, -4), which leads from (10, 14) to (10, 10).
    EXPECT_LE(Distance(moved.ellipse.center, {10, 10}), 1e-14);
    EXPECT_NEAR(moved.Length(), 2 * quarter.Length(), 1e-14);
}

TEST(EllipticArcCore, StretchesToItsEnds) {
    const EllipticArcCore quarter = ArcOfEllipse({{0, 0}, 2, 0.5, 0}, 0, pi / 2);
    const auto within = [](const WKSEnvelope& rectangle, const WKSPoint& from, const WKSPoint& to) {
        return EllipticArcWithin(rectangle, from, to, ArcOrientation::CounterClockwise, 1e-9);
    };
    // Moving the start to (0, -2) keeps the tangent at (0, 1), so the vertical extent of 3 gives
    // semi-minor axis 1.5 and semi-major 3. The ends (1, 2) and (5, 2) are on one level and tell
    // nothing of how to stretch, so the ellipse is moved over them instead. In the flat rectangle
    // the end at -4 has its nearest point at -2, so the line grows by 5 / 3 to a semi-major axis
    // of 10 / 3.
    const struct {
        const char* name;
        EllipticArcCore arc;
        WKSPoint center;
        double semiMajor, ratio;
    } cases[] = {
        {"one end moved along the minor axis", WithEndAt(quarter, {0, -2}, true, 1e-9), {0, -0.5}, 3, 0.5},
        {"a full ellipse opened", WithEndAt(quarter.Whole(), {1, 0}, false, 1e-9), {1.5, std::sqrt(15) / 4}, 2, 0.5},
        {"moved as a whole", WithEnds(quarter.Whole(), {3, 0}, {3, 0}), {1, 0}, 2, 0.5},
        {"closed", WithEnds(ArcOfEllipse(quarter.ellipse, 0, 5), {3, 0}, {3, 0}), {0, 0}, 3, 0.5},
        {"with its ends beside it", within({-2, -1, 2, 1}, {1, 2}, {5, 2}), {3, 2}, 2, 0.5},
        {"ends along a flat rectangle", within({-2, 0, 2, 0}, {1, 0}, {-4, 0}), {-2 / 3.0, 0}, 10 / 3.0, 0},
        {"one end in a flat rectangle", within({-2, 0, 2, 0}, {1, 0}, {1, 0}), {-0.5, 0}, 1.5, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_LE(Distance(c.arc.ellipse.center, c.center), 1e-14);
        EXPECT_NEAR(c.arc.ellipse.semiMajor, c.semiMajor, 1e-14);
        EXPECT_NEAR(c.arc.ellipse.ratio, c.ratio, 1e-14);
    }
}

// As points come from a map, a little beside the ellipse.
TEST(EllipticArcCore, HardlyChangesForATouch) {
    // This is the ellipse inscribed in the rectangle 0, 0, 100, 60 used below, so both ways of
    // changing the arc begin with the same shape.
    const Ellipse ellipse{{50, 30}, 50, 0.6, 0};
    for (double start = 0; start < 6; start += 0.3) {
        for (const double sweep : {0.4, 2.0, 5.5}) {
            const EllipticArcCore arc = ArcOfEllipse(ellipse, start, sweep);
            // Shifts the end by 0.005, far more than the tolerance of 1e-9, so that the arc cannot
            // simply slide along its ellipse unless the shift happens to follow it.
            const WKSPoint end = arc.to + WKSPoint{0.003, -0.004};
            for (const EllipticArcCore& changed :
                 {WithEndAt(arc, end, false, 1e-9),
                  EllipticArcWithin({0, 0, 100, 60}, arc.from, end, ArcOrientation::CounterClockwise, 1e-9)}) {
                // Three percent is wide for the longer arcs but needed for the short ones, whose
                // curvature a small shift changes most. What it excludes is a jump to another
                // shape or to the rest of the ellipse.
                EXPECT_NEAR(changed.Length() / arc.Length(), 1, 0.03) << start << ' ' << sweep;
            }
        }
    }
}

// The ends of whole and nearly whole arcs lie beside each other, and a touch may exchange them.
TEST(EllipticArcCore, StaysAWholeTurnForATouch) {
    const Ellipse ellipse{{4.5e6, 5.5e6}, 40, 0.6, 0.3}, circle{ellipse.center, 40, 1, 0};
    // At a semi-major axis of 40 the gap of 1e-5 leaves the ends at most 0.0004 apart, within the
    // tolerance of 0.001, and 1e-3 leaves them clearly separate.
    for (const double gap : {0.0, 1e-5, 1e-3}) {  // in radians
        for (const double angle : {0.0, 1.0, 4.0}) {
            const EllipticArcCore arc = ArcOfEllipse(ellipse, angle, 2 * pi - gap);
            const CircularArcCore round = ArcOfAngles(circle.center, 40, angle, 2 * pi - gap);
            for (const double touch : {-1e-4, -1e-9, 1e-9, 1e-4}) {
                for (const bool movesFrom : {false, true}) {
                    // Generic, so that elliptic and circular arcs go through the same touch and
                    // must give the same kind of answer.
                    const auto touched = [&](const auto& whole) {
                        return WithEndAt(whole, (movesFrom ? whole.from : whole.to) + WKSPoint{touch, 0}, movesFrom,
                                         0.001);
                    };
                    // Once the ends have passed each other, their positions alone would fit a
                    // sweep of nearly nothing just as well. WithEndAt has to go by the sweep the
                    // arc had before.
                    EXPECT_NEAR(touched(arc).Length(), arc.Length(), 0.001) << gap << ' ' << angle << ' ' << touch;
                    EXPECT_NEAR(touched(round).Length(), round.Length(), 0.001) << gap << ' ' << angle << ' ' << touch;
                }
            }
        }
    }
}

// No vast ellipse takes the place of an arc whose end comes across the tangent at the other one.
TEST(EllipticArcCore, CrossesTheTangentAsALine) {
    const EllipticArcCore quarter = ArcOfEllipse({{0, 0}, 10, 0.5, 0}, 0, pi / 2);
    // The tangent at (10, 0) is the line x = 10. Where the ellipse is a unit circle, a deviation
    // of 0.0001 at height 1.4 asks for a radius of about 1.4 * 1.4 / 0.0002 = 9800, on either side
    // of the tangent. The length must stay 7 through this change of sides.
    for (const double x : {9.999, 10.0, 10.001}) {
        EXPECT_NEAR(WithEndAt(quarter, {x, 7}, false, 1e-9).Length(), 7, 1e-6) << x;
    }
}

TEST(FitEllipticArc, FivePointsInAnyOrder) {
    const Ellipse ellipse{{4.5e6, 5.5e6}, 30, 0.4, 0.7};
    // Sorted at first, because next_permutation returns false on coming back to the sorted order;
    // thus all 120 orders are tried.
    std::array<int, 5> order{0, 1, 2, 3, 4};
    do {
        WKSPoint points[5];
        for (int i = 0; i < 5; ++i) points[i] = PointOnEllipse(ellipse, std::array{0.1, 0.9, 2.2, 4.0, 5.1}[order[i]]);
        const EllipticArcFit fit = FitEllipticArc(points, false, false);
        // One bit for each given point, so 0x1F says that all five lie on the ellipse found.
        ASSERT_EQ(fit.points, 0x1Fu);
        ASSERT_NEAR(fit.arc.ellipse.semiMajor, 30, 1e-6);
        ASSERT_NEAR(fit.arc.ellipse.ratio, 0.4, 1e-7);
        // Compared exactly: the first two points given are the ends, and they must be taken over
        // without any rounding.
        ASSERT_TRUE(fit.arc.from == points[0] && fit.arc.to == points[1]);
        // Without extension the distance is to the arc itself, so this also checks that it runs
        // from the first to the second point by way of the third and not round the other side.
        ASSERT_LE(fit.arc.Nearest(points[2], ExtendNowhere, {}).distance, 1e-7);
    } while (std::next_permutation(order.begin(), order.end()));
}

TEST(FitEllipticArc, WhatPointsTell) {
    const struct {
        const char* name;
        std::vector<WKSPoint> points;
        // Bits 0 to 4 tell which points are on the arc, bits 5 to 9 which were given more than
        // once, and 0x8000 that the axes were taken as upright. With the second point repeated as
        // the fifth, both have the bits 0x12, and shifted by five places these are 0x240.
        uint32_t mask;
        WKSPoint center;
        double semiMajor, ratio;
    } cases[] = {
        {"four along the axes", {{2, 0}, {0, 1}, {-2, 0}, {0, -1}}, 0x800F, {0, 0}, 2, 0.5},
        {"four on a slanted one alone", {{0, 0}, {4, 4}, {2, 1.5}, {1, 1.5}}, 0xF, kEmptyPoint, 0, 0},
        // The base is the major axis, and the third point the highest over it.
        {"four on a half of a slanted one", {{8, 6}, {-8, -6}, {2.4, 6.8}, {6.84, 6.88}}, 0xF, {0, 0}, 10, 0.5},
        {"no ellipse with the fifth that usually decides",
         {{8, 6}, {-8, -6}, {-2, 3.5}, {-5.2, -1.4}},
         0xF,
         kEmptyPoint,
         0,
         0},
        {"three on a circle", {{1, 0}, {-1, 0}, {0, 1}}, 0x7, {0, 0}, 1, 1},
        {"three in line, the last one farthest", {{0, 0}, {1, 0}, {3, 0}}, 0x7, {1.5, 0}, 1.5, 0},
        {"the fourth within the others", {{0, 0}, {2, 0}, {1, 2}, {1, 0.5}}, 0x7, {1, 0.75}, 1.25, 1},
        {"one of them twice", {{2, 0}, {0, 1}, {-2, 0}, {0, -1}, {0, 1}}, 0x800F | 0x10 | 0x240, {0, 0}, 2, 0.5},
        {"two", {{0, 0}, {2, 0}}, 0x3, {1, 0}, 1, 0},
        {"one", {{3, 4}}, 0x1, {3, 4}, 0, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const EllipticArcFit fit = FitEllipticArc(c.points, false, false);
        EXPECT_EQ(fit.points, c.mask);
        for (size_t i = 0; i < c.points.size(); ++i) {
            // Measured to the whole ellipse, since a point beyond the ends of the arc has still
            // been used in finding it.
            const bool isOn = fit.arc.Nearest(c.points[i], ExtendBothCurves, {}).distance < 1e-13;
            // Holds one way only: a marked point must be on the curve, while an unmarked one may
            // be there by chance.
            EXPECT_TRUE(isOn || !(fit.points & 1u << i)) << i;
        }
        // Where no centre is given, several ellipses would do, and only the mask and the marked
        // points are checked.
        if (IsEmpty(c.center)) continue;
        EXPECT_LE(Distance(fit.arc.ellipse.center, c.center), 1e-13);
        EXPECT_NEAR(fit.arc.ellipse.semiMajor, c.semiMajor, 1e-13);
        EXPECT_NEAR(fit.arc.ellipse.ratio, c.ratio, 1e-14);
    }
}

// No number, however wild, leads to an endless loop or an overrun.
TEST(EllipticArcCore, SurvivesAnyNumbers) {
    // Mixes plain values with ones whose squares overflow or vanish, such as 1e300 and 1e-300, and
    // with infinities and no number at all, which make comparisons false.
    constexpr double kWild[] = {0, 1, -1, 3, 0.5, 1e-9, 1e8, 1e-300, 1e300, kInfinity, -kInfinity, kNoValue};
    std::mt19937 random(5);
    const auto wild = [&] { return kWild[random() % std::size(kWild)]; };
    const auto position = [&] { return WKSPoint{wild(), wild()}; };
    int givenUp = 0;
    for (int i = 0; i < 5000; ++i) {
        uint8_t record[EllipticArcCore::kRecordSize];
        const double values[] = {wild(), wild(), wild(), wild(), wild()};
        const uint32_t bits = random();
        std::memcpy(record + 4, values, sizeof values);
        std::memcpy(record + 44, &bits, sizeof bits);
        const Tolerances tolerances = InForce(wild());
        const WKSPoint points[] = {position(), position(), position(), position(), position()};
        // Three ways to make an arc, from a record, from points and from a rectangle, since each
        // can bring in numbers that the others would turn away.
        for (EllipticArcCore arc : {EllipticArcCore::FromRecord(position(), position(), record, tolerances),
                                    FitEllipticArc(points, i & 1, i & 2).arc,
                                    EllipticArcWithin({wild(), wild(), wild(), wild()}, position(), position(),
                                                      ArcOrientation::Minor, wild())}) {
            // The changed arcs go on through the same calls, so odd results of one operation
            // become the input of the next. Steps of 3 and 5 let either change occur alone, both
            // together or neither.
            if (i % 3 == 0) arc = WithEndAt(arc, position(), i & 4, wild());
            if (i % 5 == 0) arc.Map({wild(), wild(), wild(), wild(), wild(), wild()});
            // Most results are dropped, because with such input there is no right answer. What
            // counts is that the calls return and throw nothing.
            arc.PointAt(arc.ParameterAt(wild()));
            arc.Nearest(position(), random() % 16, tolerances);
            arc.FarthestFromLine(position(), position(), wild(), wild());
            arc.CrossBoundary({wild(), wild(), wild(), wild()}, i & 1, tolerances);
            // The last argument limits the number of lines, and this limit has to hold even where
            // the wanted precision is 0 or no number.
            EXPECT_LE(arc.LineCount({wild(), wild(), wild(), 100}), 100);
            CrossRay(arc, position(), tolerances);
            // Only the intersections may give up, by throwing TooMany once their search takes too
            // many halvings. Any other exception, or one from the calls above, fails the test.
            try {
                Intersect(LineCore{position(), position()}, random() % 16, arc, random() % 16, tolerances);
                Intersect(arc, random() % 16, ArcOfEllipse({position(), 3, 0.5, 1}, 1, 4), random() % 16, tolerances);
            } catch (const Halvings::TooMany&) { ++givenUp; }
        }
    }
    // Depends on the seed and the values above: if either is changed so that no search is given
    // up, this fails although the curves are unchanged.
    EXPECT_GT(givenUp, 0) << "a search that is given up must say so";
}

}  // namespace ZEPH
