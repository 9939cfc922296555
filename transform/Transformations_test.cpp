/*
 * Checks plane and space transformations by example: mappings are built, chained with Then,
 * inverted and taken apart, and fits to point pairs are held to a status, coefficients or errors.
 * EXPECT_EQ stands where a result must come out exact, ExpectNear where rounding is allowed for.
 * Several fits are judged by where they send a point that was not among the pairs, since meeting
 * the given points does not prove the rest of the mapping. Input that settles no mapping has to be
 * told by FitStatus. The tests share constants and helpers but no state, so their order is free.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "math/transforms/Affine2.h"
#include "math/transforms/Affine3.h"
#include "math/transforms/Projective2.h"

namespace ZEPH {

static constexpr double kPi = std::numbers::pi;
using Points = std::vector<WKSPoint>;
using PointsZ = std::vector<WKSPointZ>;

// The tolerance is absolute and holds for each coordinate by itself. The default suits values near
// 1; results with larger coordinates need a wider one from the caller. A NaN coordinate is near
// nothing, so an empty point cannot pass by accident.
static void ExpectNear(const WKSPoint& found, const WKSPoint& expected, double tolerance = 1e-14) {
    EXPECT_NEAR(found.x, expected.x, tolerance);
    EXPECT_NEAR(found.y, expected.y, tolerance);
}
static void ExpectNear(const WKSPointZ& found, const WKSPointZ& expected, double tolerance = 1e-14) {
    EXPECT_NEAR(found.x, expected.x, tolerance);
    EXPECT_NEAR(found.y, expected.y, tolerance);
    EXPECT_NEAR(found.z, expected.z, tolerance);
}

TEST(Affine2, ComposesInReadingOrder) {
    // The mapping named first acts first: (1, 1) is scaled to (2, 3) and then moved to (12, 3). In
    // the other order below it is moved to (11, 1) and then scaled to (22, 3).
    EXPECT_EQ(Affine2::Scale(2, 3).Then(Affine2::Move(10, 0)).Map(WKSPoint{1, 1}), (WKSPoint{12, 3}));
    EXPECT_EQ(Affine2::Move(10, 0).Then(Affine2::Scale(2, 3)).Map(WKSPoint{1, 1}), (WKSPoint{22, 3}));
    // A quarter turn has to be exact. The cosine of the rounded pi / 2 is about 6e-17, which times
    // 4e7 would shift x by 2.4e-9.
    EXPECT_EQ(Affine2::Rotate(kPi / 2).Map(WKSPoint{4e7, 1}), (WKSPoint{-1, 4e7}));
    // The second argument is the direction of the mirror line: at pi / 4 the reflection swaps x
    // and y.
    ExpectNear(Affine2::Reflect({0, 0}, kPi / 4).Map(WKSPoint{1, 0}), {0, 1});
    const auto inverse = Affine2{2, 0, 0, 2, 5, 7}.Inverse();
    EXPECT_EQ(inverse, (Affine2{0.5, 0, 0, 0.5, -2.5, -3.5}));
    // A scale of 0 flattens the plane onto a line, so there is no way back and the result holds no
    // mapping.
    EXPECT_FALSE(Affine2::Scale(0, 1).Inverse());
}

TEST(Affine2, ComesApartAgain) {
    for (const double y : {3.0, -3.0}) {
        for (const double angle : {0.0, 0.3, 1.5, 2.9, -1.0, -kPi / 2}) {
            const Affine2 made = Affine2::Scale(2, y).Then(Affine2::Rotate(angle)).Then(Affine2::Move(4, 5));
            // The flip must be found in YScale, not in the angle: scaling by (2, -3) and turning
            // by an angle is the same mapping as scaling by (-2, 3) and turning by pi more, so the
            // parts are unique only while XScale stays positive.
            EXPECT_NEAR(made.Rotation(), angle, 1e-15);
            EXPECT_NEAR(made.XScale(), 2, 1e-15);
            EXPECT_NEAR(made.YScale(), y, 2e-15);
            EXPECT_NEAR(made.Skew(), 0, 1e-15);
            EXPECT_EQ(made.IsReversing(), y < 0);
        }
    }
    // Turning and doubling about (10, 20) leaves just that point in place, so FixedPoint must find
    // it again from the coefficients alone. A plain move shifts every point and has none.
    const Affine2 spiral = Affine2::About({10, 20}, Affine2::Rotate(kPi / 3).Then(Affine2::Scale(2, 2)));
    ExpectNear(*spiral.FixedPoint(), {10, 20}, 1e-13);
    EXPECT_FALSE(Affine2::Move(1, 1).FixedPoint());
}

TEST(Affine2, PutsRectanglesOntoEachOther) {
    const WKSEnvelope unit{0, 0, 10, 10}, target{100, 200, 300, 300};
    const struct {
        WKSEnvelope source, target;
        EnvelopeMapping mapping;
        WKSPoint corner0, corner2;
    } cases[] = {
        {unit, target, {}, {100, 200}, {300, 300}},
        {{0, 0, 10, 20}, {0, 0, 100, 100}, {.isUniform = true}, {0, 0}, {50, 100}},
        {unit, {0, 0, 100, 100}, {.mirrorsY = true}, {0, 100}, {100, 0}},
        {unit, target, {.mirrorsY = true}, {100, 500}, {300, 400}},
        {{5, 5, 10, 10}, {0, 0, 10, 10}, {.keepsSourceOrigin = true}, {10, 10}, {20, 20}},
    };
    for (const auto& c : cases) {
        // Two opposite corners show scale, offset and mirroring at once. In the uniform case the
        // factors would be 10 and 5; the smaller one is taken for both axes, so the 10 by 20
        // source fills 50 by 100. With keepsSourceOrigin the factor is 2 and nothing is shifted:
        // (5, 5) goes to (10, 10), not to (0, 0).
        const Affine2 mapping = MapEnvelope(c.source, c.target, c.mapping);
        EXPECT_EQ(mapping.Map(Corner(c.source, 0)), c.corner0);
        EXPECT_EQ(mapping.Map(Corner(c.source, 2)), c.corner2);
    }
}

TEST(Affine2, Fits) {
    // Three pairs settle the six coefficients, so no error may remain: x doubles and moves by 10,
    // y triples and moves by 20.
    const Fit<Affine2> affine = FitAffine(Points{{0, 0}, {1, 0}, {0, 1}}, Points{{10, 20}, {12, 20}, {10, 23}});
    EXPECT_EQ(affine.status, FitStatus::Good);
    EXPECT_EQ(affine.forward, (Affine2{2, 0, 0, 3, 10, 20}));
    EXPECT_EQ(affine.errors.forwardRms, 0);
    // Two pairs are enough for a similarity. Here (1, 0) becomes an arrow of length 2 pointing up,
    // a quarter turn with scale 2, so (1, 1) goes to (5 - 2, 5 + 2) = (3, 7).
    const Fit<Affine2> similarity = FitSimilarity(Points{{0, 0}, {1, 0}}, Points{{5, 5}, {5, 7}});
    EXPECT_EQ(similarity.forward.Map(WKSPoint{1, 1}), (WKSPoint{3, 7}));
    const Fit<Affine2> scaled =
        FitAffine(Points{{1, 1}, {2, 5}, {3, 1}, {4, 4}}, Points{{0, 0}, {3, 12}, {6, 0}, {9, 9}});
    EXPECT_EQ(scaled.forward, (Affine2{3, 0, 0, 3, -3, -3}));

    // One point of a square is off by 4: each corner takes a quarter of it.
    const Points square{{0, 0}, {0, 8}, {8, 8}, {8, 0}}, off{{0, 0}, {0, 8}, {8, 8}, {8, 4}};
    // Four y values less the three coefficients of y leave one degree of freedom, in which the
    // corners deviate with alternating signs. The 4 therefore splits into errors of 1, and the
    // root mean square is 1 too.
    const Fit<Affine2> noisy = FitAffine(square, off);
    for (double error : noisy.errors.forward) EXPECT_NEAR(error, 1, 1e-14);
    EXPECT_NEAR(noisy.errors.forwardRms, 1, 1e-14);
    EXPECT_EQ(noisy.errors.inverse.size(), 4u);
}

TEST(Affine2, RefusesWhatFixesNoMapping) {
    const double x = 500123.4, y = 5000321.7;  // collinear but for the rounding of large coordinates
    // The offsets (0.1, 0.3) and (0.7, 2.1) are parallel, but at 5000321.7 the sums are rounded,
    // so their cross product need not be exactly 0. The test for a row has to allow for the size
    // of the coordinates.
    const Points row{{x, y}, {x + 0.1, y + 0.3}, {x + 0.7, y + 2.1}}, corners{{0, 0}, {1, 0}, {0, 1}};
    // The counterpart: offsets of about a metre with a cross product of 0.9 * 1.1 - 0.1 * 0.2 =
    // 0.97 form a real triangle, and the same allowance must not swallow it.
    const Points metre{{x, y}, {x + 0.9, y + 0.1}, {x + 0.2, y + 1.1}}, pixels{{17, 3}, {2900, 130}, {77, 3100}};
    const struct {
        const char* name;
        Fit<Affine2> fit;
        FitStatus status;
    } cases[] = {
        {"two pairs", FitAffine(Points(2), Points(2)), FitStatus::TooFewPoints},
        {"one pair", FitSimilarity(Points(1), Points(1)), FitStatus::TooFewPoints},
        {"in a row", FitAffine(row, corners), FitStatus::Degenerate},
        {"a row that keeps its place", FitAffine(row, row), FitStatus::Degenerate},
        {"onto a row", FitAffine(corners, Points{{0, 0}, {1, 1}, {2, 2}}), FitStatus::Degenerate},
        {"onto a row far away", FitAffine(corners, row), FitStatus::Degenerate},
        {"a metre far away is no row", FitAffine(metre, pixels), FitStatus::Good},
        {"from one place to two", FitSimilarity(Points{{1, 1}, {1, 1}}, Points{{0, 0}, {1, 1}}), FitStatus::Degenerate},
        {"an empty point", FitAffine(Points{{0, 0}, kEmptyPoint, {0, 1}, {5, 5}}, Points(4)), FitStatus::Degenerate},
    };
    // The name goes into the message because the two statuses alone would not tell which case
    // failed.
    for (const auto& c : cases) EXPECT_EQ(c.fit.status, c.status) << c.name;
}

TEST(Affine3, ComposesAndComesApart) {
    EXPECT_EQ(Affine3::Move({1, 2, 3}).Then(Affine3::Scale(2, 2, 2)).Map(WKSPointZ{0, 0, 0}), (WKSPointZ{2, 4, 6}));
    // The axis counts by its direction, not its length of 5. Seen against the axis the turn is
    // counterclockwise, from x to y.
    ExpectNear(Affine3::Rotate(WKSPointZ{0, 0, 5}, kPi / 2).Map(WKSPointZ{1, 0, 0}), {0, 1, 0});
    ExpectNear(Affine3::Rotate(EulerAngles{kPi / 2, 0, 0}).Map(WKSPointZ{0, 1, 0}), {0, 0, 1});
    ExpectNear(Affine3::About({1, 0, 0}, Affine3::Rotate(WKSPointZ{0, 0, 1}, kPi)).Map(WKSPointZ{2, 0, 0}), {0, 0, 0});
    EXPECT_TRUE(Affine3::Scale(1, 1, -1).IsReversing());
    EXPECT_FALSE(Affine3::Scale(0, 1, 1).Inverse());

    const EulerAngles cases[] = {{0.3, 0.4, 0.5}, {0.1, 0.2, 1.4}, {0, 0, 0.7}, {0.3, -0.4, -2.5}, {kPi / 2, 0.1, 0.2}};
    for (const EulerAngles& angles : cases) {
        // The unequal scale comes first, so Rotation has to remove it before it reads the angles.
        // The cases include a z angle beyond a quarter turn and an x angle of exactly pi / 2.
        const Affine3 made = Affine3::Scale(1, 2, 3).Then(Affine3::Rotate(angles));
        const EulerAngles found = made.Rotation();
        ExpectNear(WKSPointZ{found.x, found.y, found.z}, {angles.x, angles.y, angles.z});
        // With the move before the rotation, the inverse must turn back first and then subtract
        // (7, 8, 9); a wrong order shows in the offset.
        const Affine3 moved = Affine3::Move({7, 8, 9}).Then(Affine3::Rotate(angles));
        ExpectNear(moved.Then(*moved.Inverse()).Map(WKSPointZ{1, 2, 3}), {1, 2, 3}, 1e-14);
    }
}

TEST(Affine3, Fits) {
    const PointsZ corners{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const Fit<Affine3> scaled = FitAffine(corners, PointsZ{{1, 2, 3}, {3, 2, 3}, {1, 4, 3}, {1, 2, 5}});
    EXPECT_EQ(scaled.status, FitStatus::Good);
    ExpectNear(scaled.forward.Map(WKSPointZ{1, 1, 1}), {3, 4, 5});
    EXPECT_LT(scaled.errors.forwardRms, 1e-14);

    // Points in one plane say nothing about the direction across it, yet the fit must be Good and
    // choose that direction so that space is not turned over.
    const PointsZ flat{{0, 0, 0}, {4, 0, 0}, {0, 3, 0}, {5, 5, 0}, {1, 2, 0}};
    PointsZ lifted = flat;
    Affine3::Move({0, 0, 5}).Map(lifted);
    const Fit<Affine3> lift = FitAffine(flat, lifted);
    EXPECT_EQ(lift.status, FitStatus::Good);
    ExpectNear(lift.forward.Map(WKSPointZ{1, 1, 1}), {1, 1, 6});  // not mirrored at the plane

    // From kilometres to metres on a slope: rounding must not pass for a third direction.
    PointsZ slope = flat;
    Affine3::Rotate(EulerAngles{0.3, 0.4, 0.5}).Map(slope);
    PointsZ metres = slope;
    Affine3::Scale(1000, 1000, 1000).Map(metres);
    // The points lie in a tilted plane, so the height above it is numerically tiny but not 0. The
    // direction across must take its scale of 1000 from the other two, not from that noise.
    ExpectNear(FitAffine(slope, metres).forward.Map(WKSPointZ{1, 1, 1}), {1000, 1000, 1000}, 1e-9);

    // The number of pairs is judged before their places: three are too few in space, four are
    // enough to be looked at.
    EXPECT_EQ(FitAffine(PointsZ(3), PointsZ(3)).status, FitStatus::TooFewPoints);
    EXPECT_EQ(FitAffine(PointsZ(4), PointsZ(4)).status, FitStatus::Degenerate);
    EXPECT_EQ(FitAffine(PointsZ{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, kEmptyPointZ}, corners).status, FitStatus::Degenerate);
}

TEST(Projective2, Maps) {
    const Projective2 mapping{1, 0, 0, 0, 1, 0, 0.001, 0};
    // At x = -1000 the divisor is 1 - 0.001 * 1000 = 0. Such a point has no image, and the answer
    // is an empty point instead of an infinite one.
    EXPECT_TRUE(IsEmpty(mapping.Map(WKSPoint{-1000, 5})));
    EXPECT_EQ(mapping.Map(WKSPoint{0, 0}), (WKSPoint{0, 0}));
    EXPECT_TRUE(IsEmpty(Projective2{}.Map(kEmptyPoint)));
    const Projective2 swapped{1, 0, 1, 0, 0, 1, 0, 1, 1};  // back, the origin comes from infinity
    // Forward, (2, 3) becomes (3 / 4, 1 / 4). Back, the divisor is y alone, 1 / 4, with no
    // constant part, so an inverse that scales its last coefficient to 1 would divide by 0.
    ExpectNear(swapped.Inverse()->Map(swapped.Map(WKSPoint{2, 3})), {2, 3});
}

TEST(Projective2, Fits) {
    const Points square{{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    EXPECT_EQ(FitProjective(square, Points{{0, 0}, {2, 0}, {2, 2}, {0, 2}}).forward.a, 2);
    const Points kite{{0, 0}, {3, 1}, {2, 2}, {-1, 4}};
    // Four pairs give eight equations for eight free coefficients, so even a skewed kite is met up
    // to rounding.
    const Fit<Projective2> bent = FitProjective(square, kite);
    EXPECT_EQ(bent.status, FitStatus::Good);
    EXPECT_LT(bent.errors.forwardRms, 1e-15);

    // A photo of a street corner and the map: either way, all control points are met both ways.
    const Points map{{500100, 5000200}, {500180, 5000210}, {500170, 5000300}, {500090, 5000280}};
    const Points photo{{120, 80}, {1800, 150}, {1500, 1000}, {300, 900}};
    const Fit<Projective2> toPhoto = FitProjective(map, photo), toMap = FitProjective(photo, map);
    EXPECT_EQ(toPhoto.status, FitStatus::Good);
    EXPECT_EQ(toMap.status, FitStatus::Good);
    // Each sum joins the two errors measured on the same side, first in the photo and then on the
    // map, so that one tolerance fits both.
    EXPECT_LT(toPhoto.errors.forwardRms + toMap.errors.inverseRms, 1e-7);
    EXPECT_LT(toPhoto.errors.inverseRms + toMap.errors.forwardRms, 1e-8);

    const Points tile{{500100, 5000200}, {500100.8, 5000200.1}, {500100.7, 5000201}, {500099.9, 5000200.8}};
    EXPECT_EQ(FitProjective(tile, photo).status, FitStatus::Good);  // a metre, far from the origin
    EXPECT_EQ(FitProjective(photo, tile).status, FitStatus::Good);

    // Two maps of a block of houses, both in large coordinates.
    const Points zone{{500100, 5000200}, {500200, 5000207}, {500195, 5000301}, {500093, 5000296}};
    const Points nextZone{{32100.4, 5012200.3}, {32199.8, 5012213.1}, {32189.2, 5012306.6}, {32087.7, 5012295.5}};
    const Fit<Projective2> toNextZone = FitProjective(zone, nextZone);
    EXPECT_EQ(toNextZone.status, FitStatus::Good);
    EXPECT_LT(toNextZone.errors.forwardRms + toNextZone.errors.inverseRms, 1e-5);

    // Five exact images, and one that is off: the sum of squares must not fall when a coefficient moves.
    Points many{{0, 0}, {10, 0}, {10, 10}, {0, 10}, {5, 5}, {2, 7}}, images = many;
    const Projective2 truth{1.1, 0.2, 3, -0.1, 0.9, 4, 0.02, 0.01};
    truth.Map(images);
    // With exact pairs any sensible method finds the same mapping. The shifted image separates a
    // fit that minimizes true distances from one that minimizes them multiplied by the divisor.
    images[5] = images[5] + WKSPoint{0.3, -0.2};
    const Fit<Projective2> best = FitProjective(many, images);
    std::vector<double> errors;
    const auto rms = [&](const Projective2& mapping) {
        return MeasureErrors<Projective2, WKSPoint>(mapping, many, images, errors);
    };
    for (double Projective2::*coefficient : {&Projective2::a, &Projective2::f, &Projective2::g, &Projective2::h}) {
        // Both directions are needed: away from a minimum, a small step raises the error one way
        // and lowers it the other.
        for (double step : {-1e-5, 1e-5}) {
            Projective2 moved = best.forward;
            moved.*coefficient += step;
            EXPECT_GT(rms(moved), rms(best.forward));
        }
    }
    const Points row{{0, 0}, {1, 0}, {2, 0}, {3, 0}};
    EXPECT_EQ(FitProjective(row, square).status, FitStatus::Degenerate);
    EXPECT_EQ(FitProjective(row, row).status, FitStatus::Degenerate);
    // Three of four points in a row are already too many, as their images are corners of a square
    // and a projective mapping keeps lines straight.
    EXPECT_EQ(FitProjective(Points{{0, 0}, {1, 0}, {2, 0}, {3, 3}}, square).status, FitStatus::Degenerate);
    EXPECT_EQ(FitProjective(Points(3), Points(3)).status, FitStatus::TooFewPoints);
}

}  // namespace ZEPH
