/*
 * Checks arcs built from two measures, then arcs whose ends are moved, snapped to a grid or turned
 * by a mapping. Expected values come from closed formulas or from the arc that was put in, so no
 * table of results is needed. The first two tests cover shape alone, without position. The later
 * ones start from an arc of known centre and ask what must survive the change: a tangent, the
 * sweep, the centre or the length.
 */
#include "math/curves/CircularArcConstructions.h"

#include <gtest/gtest.h>

namespace ZEPH {

using std::numbers::pi;

// Each pair of measures tells the same arc, to the last digits: also of one that is nearly straight.
TEST(CircularArcConstructions, AnyTwoMeasures) {
    using enum CurveMeasure;
    for (const double angle : {1e-4, 0.3, 1.2, 3.0}) {
        const double radius = 10, chord = 2 * radius * std::sin(angle / 2), tangent = radius * std::tan(angle / 2);
        // The order is that of CurveMeasure, so i < k below meets what ShapeOf asks of its
        // arguments. The negative angle shows that the sign is passed over.
        const Measured measures[] = {
            {Radius, radius}, {Angle, -angle}, {Length, radius * angle}, {Chord, chord}, {TangentLength, tangent}};
        for (int i = 0; i < 5; ++i) {
            for (int k = i + 1; k < 5; ++k) {
                // The tolerance must be zero: at an angle of 1e-4, length and chord differ by only
                // about 4e-13, and any usual tolerance would make the arc straight.
                const CurveShape shape = ShapeOf(measures[i], measures[k], 0);
                // Two lengths tell a bend by their difference, of which they have fewer digits.
                const double accuracy = i >= 2 ? 1e-15 / (angle * angle) : 1e-14;
                EXPECT_EQ(shape.outcome, CurveShape::Outcome::Arc);
                EXPECT_NEAR(shape.radius / radius, 1, 10 * accuracy) << angle << ' ' << i << k;
                EXPECT_NEAR(shape.angle / angle, 1, 10 * accuracy) << angle << ' ' << i << k;
                // The chord keeps the tight bound for every pair, as it hardly depends on a slight
                // bend.
                EXPECT_NEAR(shape.chord / chord, 1, 1e-14);
            }
        }
    }
}

// Two tangent lengths must together reach at least the chord: 5 + 5 just spans 10 and is straight,
// 4 + 4 cannot. A full turn has no chord, and after half a turn the tangents are parallel and
// never meet.
TEST(CircularArcConstructions, MeasuresThatDoNotFit) {
    using enum CurveMeasure;
    using enum CurveShape::Outcome;
    // clang-format off
    const struct { Measured first, second; CurveShape::Outcome outcome; double chord; } cases[] = {
        {{Length, 10}, {Chord, 10.0005}, Straight, 10},  {{Chord, 10}, {TangentLength, 5}, Straight, 10},
        {{Length, 10}, {TangentLength, 5}, Straight, 10}, {{Angle, 0}, {TangentLength, 5}, Straight, 10},
        {{Length, 10}, {Chord, 11}, Impossible, 0},      {{Chord, 10}, {TangentLength, 4}, Impossible, 0},
        {{Length, 10}, {Chord, 0}, Impossible, 0},       {{Radius, 5}, {Chord, 11}, NoSuchChord, 0},
        {{Angle, 2 * pi}, {Chord, 1}, NoSuchAngle, 0},   {{Angle, pi}, {TangentLength, 1}, NoSuchAngle, 0},
        {{Radius, 0}, {Length, 1}, Impossible, 0},       {{Angle, kNoValue}, {Length, 1}, NoSuchAngle, 0},
    };
    // clang-format on
    for (const auto& c : cases) {
        const CurveShape shape = ShapeOf(c.first, c.second, 0.001);
        EXPECT_EQ(shape.outcome, c.outcome) << c.first.value << ' ' << c.second.value;
        // Compared exactly: a straight result takes the length, or twice the tangent length, and a
        // failed one keeps the default 0.
        EXPECT_EQ(shape.chord, c.chord);
    }
}

TEST(CircularArcConstructions, MovingAnEndKeepsTheTangentAtTheOther) {
    const CircularArcCore quarter = ArcOfAngles({0, 0}, 1, 0, pi / 2);
    for (const WKSPoint& p : {WKSPoint{-3, 2}, {5, 1}, {0.5, -1}, {1, 5}, {1, -5}}) {
        const CircularArcCore changed = WithEndAt(quarter, p, false, 1e-9), other = WithEndAt(quarter, p, true, 1e-9);
        EXPECT_TRUE(changed.from == quarter.from && changed.to == p && other.to == quarter.to && other.from == p);
        // The start (1, 0) heads up, so (1, -5) lies straight behind it and the line there runs
        // against the tangent. A bound of -2 lets any direction pass.
        EXPECT_GT(Dot(changed.DirectionAt(0), quarter.DirectionAt(0)),
                  changed.form == CircularArcCore::Form::Line ? -2 : 1 - 1e-14);
        // No exception here: the end (0, 1) heads left, and the one point on its tangent, (5, 1),
        // lies behind it, so the line arrives in the right direction.
        EXPECT_GT(Dot(other.DirectionAt(1), quarter.DirectionAt(1)), 1 - 1e-14);
    }
    EXPECT_EQ(WithEndAt(quarter, {1, -5}, false, 1e-9).form, CircularArcCore::Form::Line);  // and no vast circle
    EXPECT_TRUE(WithEndAt(quarter, quarter.from, false, 1e-9).IsFullCircle());
    EXPECT_NEAR(WithEnds(quarter, {0, 0}, {5, 5}).sweep, quarter.sweep, 1e-15);
    EXPECT_EQ(WithEnds(quarter, {7, 7}, {7, 7}).form, CircularArcCore::Form::Point);
    const CircularArcCore nearlyWhole = ArcOfAngles({0, 0}, 5, 0.1, 2 * pi - 0.2);
    // Swapping the ends turns the arc by half a turn, which leaves its sweep alone.
    EXPECT_NEAR(WithEnds(nearlyWhole, nearlyWhole.to, nearlyWhole.from).sweep, nearlyWhole.sweep, 1e-9);
    const CircularArcCore openByNoise = ArcOfAngles({0, 0}, 5, 0.1, 2 * pi - 1e-8);
    const CircularArcCore moved =
        WithEnds(openByNoise, openByNoise.to + WKSPoint{1, 0}, openByNoise.from + WKSPoint{1, 0});
    // The gap is only 5e-8 wide and its ends come swapped. Turning the arc to fit them would put
    // the centre about 10 away, so it must merely shift along.
    EXPECT_NEAR(Distance(moved.center, {1, 0}), 0, 1e-6);
}

TEST(CircularArcConstructions, AGapInACircleMayMoveToTheGrid) {
    for (const auto& [gap, grid] : {std::pair{1e-4, 1e-4}, {1e-3, 1e-4}, {1e-2, 1e-4}, {0.1, 0.01}, {1.0, 0.01}}) {
        SCOPED_TRACE(gap);
        const CircularArcCore arc = ArcOfAngles({0.3, 0.4}, 30, 1, 2 * pi - gap / 30);
        const auto snapped = [step = grid](const WKSPoint& p) {
            return WKSPoint{std::round(p.x / step) * step, std::round(p.y / step) * step};
        };
        // Rounding moves an end by at most 0.71 of a grid step, half the diagonal of a cell, so
        // twice the step covers it.
        const CircularArcCore moved = WithEnds(arc, snapped(arc.from), snapped(arc.to), 2 * grid);
        EXPECT_LE(Distance(moved.center, arc.center), grid);
        EXPECT_LE(Distance(WithEndAt(arc, snapped(arc.to), false, 2 * grid).center, arc.center), grid);

        uint8_t record[CircularArcCore::kRecordSize];
        moved.WriteRecord(record);
        // Exact equality: the centre must survive being written and read, even where the ends no
        // longer lie on the circle.
        EXPECT_EQ(CircularArcCore::FromRecord(moved.from, moved.to, record, {}).center, moved.center);
        const auto quarterTurn = [](const WKSPoint& p) { return LeftNormal(p); };
        const CircularArcCore turned = ArcOfImages(moved, quarterTurn(moved.from), quarterTurn(moved.InteriorPoint()),
                                                   quarterTurn(moved.to), quarterTurn(moved.center));
        EXPECT_LE(Distance(turned.center, quarterTurn(arc.center)), grid);
    }
}

// Far from the origin, rounding moves the ends of a short one off its circle, too.
TEST(CircularArcConstructions, AFlatKerbStaysFlatWhenItTurns) {
    const Tolerances tolerances{.xy = 0.001, .xyInForce = true};
    for (double angle = 0; angle < 6; angle += 0.1) {
        // About 0.036 long and 0.0005 high, so the whole bulge is below the tolerance of 0.001.
        const CircularArcCore kerb = ArcOfAngles({500010.37, 5500020.41}, 0.3, angle, -0.12);
        const auto turned = [](const WKSPoint& p) { return LeftNormal(p); };
        const CircularArcCore image = ArcOfImages(kerb, turned(kerb.from), turned(kerb.InteriorPoint()),
                                                  turned(kerb.to), turned(kerb.center), tolerances);
        // Taken for the rest of its circle, the arc would be about 1.85 long.
        EXPECT_NEAR(image.Length(), kerb.Length(), 1e-4) << angle;
    }
}

}  // namespace ZEPH
