/*
 * Checks arcs that are set through the interface calls of EllipticArc against an EllipticArcCore
 * that ArcOfEllipse builds from an ellipse, a start parameter and a signed sweep. Many tests are
 * driven by a table: a row holds a name, the input or a call and what should come out, and a loop
 * creates the object, makes the call and compares. The ellipse kLying and its quarter from (2, 0)
 * to (0, 1) recur, so that expected numbers can be worked out by hand. Positive sweeps run
 * counter-clockwise. Start and sweep count the parameter of the ellipse, which may differ from the
 * angle seen from the centre unless the ratio is 1.
 */
#include "geometry/curves/EllipticArc.h"

#include <gtest/gtest.h>

#include <vector>

#include "geometry/points/Envelope.h"
#include "geometry/segments/Line.h"
#include "transform/AffineTransformation2D.h"

namespace ZEPH {

using std::numbers::pi;

static ComPtr<Point> At(double x, double y) { return Create<Point>(WKSPoint{x, y}); }

// An empty arc is settled by asking whether the expected one is empty too; other arcs go through
// Equals, with 1e-12 as the tolerance in the plane. Rows whose call must leave nothing behind can
// so share this check by expecting {}. The name is printed because a failure inside a loop has the
// same source position for all rows.
static void ExpectArc(const EllipticArc& arc, const EllipticArcCore& expected, const char* name) {
    Tolerances tolerances;
    tolerances.xy = 1e-12;
    const EllipticArcCore& core = arc.Core();
    const Ellipse& ellipse = core.ellipse;
    EXPECT_TRUE(core.IsEmpty() ? expected.IsEmpty() : core.Equals(expected, tolerances))
        << name << ": from " << core.from.x << ' ' << core.from.y << " to " << core.to.x << ' ' << core.to.y
        << ", sweep " << core.sweep << ", axis " << ellipse.semiMajor << ", ratio " << ellipse.ratio << ", rotation "
        << ellipse.rotation;
}

// The parameter t stands for the point (2 cos t, sin t), so 0, pi / 2 and pi give (2, 0), (0, 1)
// and (-2, 0).
static const Ellipse kLying{{0, 0}, 2, 0.5, 0};
// The upper right quarter of a 4 by 2 ellipse, counter-clockwise.
static ComPtr<EllipticArc> Quarter() { return Create<EllipticArc>(ArcOfEllipse(kLying, 0, pi / 2)); }

TEST(EllipticArc, PutCoords) {
    // Two arcs of this ellipse lead from (2, 0) to (0, 1): a quarter counter-clockwise and three
    // quarters clockwise. The first three rows differ in the orientation alone, which picks one of
    // the two.
    const EllipticArcCore quarter = ArcOfEllipse(kLying, 0, pi / 2), rest = ArcOfEllipse(kLying, 0, -3 * pi / 2);
    const struct {
        const char* name;
        WKSPoint from, to;
        double rotation, ratio;
        ArcOrientation orientation;
        EllipticArcCore expected;
    } cases[] = {
        {"minor", {2, 0}, {0, 1}, 0, 0.5, ArcOrientation::Minor, quarter},
        {"major", {2, 0}, {0, 1}, 0, 0.5, ArcOrientation::Major, rest},
        {"clockwise", {2, 0}, {0, 1}, 0, 0.5, ArcOrientation::Clockwise, rest},
        {"with a ratio that the ends deny", {2, 0}, {0, 1}, 0, 0.7, ArcOrientation::CounterClockwise, quarter},
        {"with the other axis", {2, 0}, {0, 1}, pi / 2, 0.7, ArcOrientation::CounterClockwise, quarter},
        {"a whole ellipse", {2, 0}, {2, 0}, 0, 0.5, ArcOrientation::CounterClockwise, ArcOfEllipse(kLying, 0, 2 * pi)},
        {"half, clockwise when new", {2, 0}, {-2, 0}, 0, 0.5, ArcOrientation::Minor, ArcOfEllipse(kLying, 0, -pi)},
        {"no ellipse passes both", {1, 0}, {3, 3}, 0, 0.5, ArcOrientation::Minor, {}},
    };
    // The centre, the ends and the direction of the axes fix the half axes. For (2, 0) and (0, 1)
    // they are 2 and 1, so a ratio of 0.7 gives way, and a rotation of pi / 2 leads to the same
    // ellipse. For (1, 0) and (3, 3) the first end demands a half axis of 1 along x; then 9 / 1
    // plus anything positive cannot be 1, and the call fails with the arc empty.
    for (const auto& c : cases) {
        const auto arc = Create<EllipticArc>();
        EXPECT_EQ(arc->PutCoords(VARIANT_FALSE, At(0, 0).Get(), Create<Point>(c.from).Get(), Create<Point>(c.to).Get(),
                                 c.rotation, c.ratio, c.orientation),
                  c.expected.IsEmpty() ? GEOMETRY_E_UNSUITABLE_ARGUMENTS : S_OK)
            << c.name;
        ExpectArc(*arc, c.expected, c.name);
    }

    const auto rounded = Create<EllipticArc>();  // half of an ellipse, whose centre the ends miss by the last digit
    // Opposite ends say the same about the half axes, so here the ratio has to decide: 1.6 * 1.6 /
    // 4 + 0.6 * 0.6 = 0.64 + 0.36 = 1 gives 2 and 1. The centre is off by 1e-6, hence the looser
    // bound below.
    EXPECT_EQ(rounded->PutCoords(VARIANT_FALSE, At(1e-6, 1e-6).Get(), At(1.6, 0.6).Get(), At(-1.6, -0.6).Get(), 0, 0.5,
                                 ArcOrientation::Clockwise),
              S_OK);
    EXPECT_NEAR(rounded->Core().ellipse.SemiMinor(), 1, 1e-5);

    // Seen along the axis of an ellipse elsewhere, and back.
    const auto arc = Create<EllipticArc>();
    const auto center = At(10, 10), from = At(2, 0), to = At(0, 1);
    double rotation, ratio;
    VARIANT_BOOL isCounterClockwise, isMinor;
    // With VARIANT_TRUE the ends count from the centre along the axes of the ellipse. Turned by pi
    // / 2, (2, 0) becomes (0, 2) and lands on (10, 12), while (0, 1) becomes (-1, 0) and lands on
    // (9, 10).
    EXPECT_EQ(arc->PutCoords(VARIANT_TRUE, center.Get(), from.Get(), to.Get(), pi / 2, 0.5, ArcOrientation::Minor),
              S_OK);
    EXPECT_LE(Distance(arc->Core().from, {10, 12}) + Distance(arc->Core().to, {9, 10}), 1e-14);
    // The points that were input are filled as output. Rotation and ratio are then compared
    // exactly, the ends with a tolerance, since they have been turned into the plane and back.
    EXPECT_EQ(arc->QueryCoords(VARIANT_TRUE, center.Get(), from.Get(), to.Get(), &rotation, &ratio, &isCounterClockwise,
                               &isMinor),
              S_OK);
    EXPECT_EQ(center->Position(), (WKSPoint{10, 10}));
    EXPECT_LE(Distance(from->Position(), {2, 0}) + Distance(to->Position(), {0, 1}), 1e-14);
    EXPECT_TRUE(rotation == pi / 2 && ratio == 0.5 && isCounterClockwise && isMinor);
}

TEST(EllipticArc, Angles) {
    const struct {
        const char* name;
        // A lambda without captures converts to this plain pointer. Where one makes several calls,
        // the comma operator drops the earlier results and the last HRESULT is compared.
        HRESULT (*put)(EllipticArc&);
        HRESULT result;
        EllipticArcCore expected;
    } cases[] = {
        // The angle of 45 degrees meets the ellipse where tan t is 2.
        {"from angle", [](EllipticArc& arc) { return arc.PutFromAngle(VARIANT_TRUE, pi / 4); }, S_OK,
         ArcOfEllipse(kLying, std::atan(2), pi / 2 - std::atan(2))},
        {"to angle", [](EllipticArc& arc) { return arc.PutToAngle(VARIANT_FALSE, -pi / 2); }, S_OK,
         ArcOfEllipse(kLying, 0, 3 * pi / 2)},
        {"central angle, whose sign does not count", [](EllipticArc& arc) { return arc.PutCentralAngle(-pi / 4); },
         S_OK, ArcOfEllipse(kLying, 0, std::atan(2))},
        {"a full turn", [](EllipticArc& arc) { return arc.PutCentralAngle(2 * pi); }, S_OK,
         ArcOfEllipse(kLying, 0, 2 * pi)},
        {"more than a turn", [](EllipticArc& arc) { return arc.PutCentralAngle(7); }, GEOMETRY_E_INVALID_ANGLE,
         Quarter()->Core()},
        {"axes", [](EllipticArc& arc) { return arc.PutAxes(4, 0.25); }, S_OK,
         ArcOfEllipse({{0, 0}, 4, 0.25, 0}, 0, pi / 2)},
        {"no axes", [](EllipticArc& arc) { return arc.PutAxes(4, 2); }, GEOMETRY_E_UNSUITABLE_AXES, {}},
        {"the rest", [](EllipticArc& arc) { return arc.PutIsMinor(VARIANT_FALSE); }, S_OK,
         ArcOfEllipse(kLying, 0, -3 * pi / 2)},
        {"the other half of a half would be no smaller",
         [](EllipticArc& arc) { return arc.PutCentralAngle(pi), arc.PutIsMinor(VARIANT_FALSE); }, S_OK,
         ArcOfEllipse(kLying, 0, pi)},
        {"a whole ellipse turned round, twice",
         [](EllipticArc& arc) {
             // A whole ellipse has no other part to switch to, so turning it round flips the sweep
             // to -2 pi and then back to 2 pi.
             return arc.PutCentralAngle(2 * pi), arc.PutIsCounterClockwise(VARIANT_FALSE),
                    arc.PutIsCounterClockwise(VARIANT_TRUE);
         },
         S_OK, ArcOfEllipse(kLying, 0, 2 * pi)},
        {"the rest of the rest",
         [](EllipticArc& arc) { return arc.Complement(), arc.PutIsCounterClockwise(VARIANT_TRUE); }, S_OK,
         Quarter()->Core()},
        {"all at once",
         [](EllipticArc& arc) {
             // With VARIANT_FALSE the first angle counts from the x axis. The major axis points to
             // pi / 2 as well, so the arc begins at parameter 0, which is (3, 6), and a quarter
             // clockwise takes it to (4, 4).
             return arc.PutCoordsByAngle(VARIANT_FALSE, At(3, 4).Get(), pi / 2, -pi / 2, pi / 2, 2, 0.5);
         },
         S_OK, ArcOfEllipse({{3, 4}, 2, 0.5, pi / 2}, 0, -pi / 2)},
        {"nearly along an axis", [](EllipticArc& arc) { return arc.PutToAngle(VARIANT_TRUE, pi / 2 + 5e-10); }, S_OK,
         Quarter()->Core()},
        {"too much at once",
         [](EllipticArc& arc) { return arc.PutCoordsByAngle(VARIANT_TRUE, At(3, 4).Get(), 0, 7, 0, 2, 0.5); },
         GEOMETRY_E_INVALID_ANGLE,
         {}},
    };
    // The fresh quarter in each pass shows what a failure leaves behind: PutCentralAngle(7), more
    // than 2 pi, keeps the arc, but impossible axes, or the same 7 given to PutCoordsByAngle,
    // empty it. The row with 5e-10 expects the end to be drawn onto the axis, as that offset is
    // far above the 1e-12 of ExpectArc.
    for (const auto& c : cases) {
        const auto arc = Quarter();
        // Setting one angle keeps the other end and the direction: -pi / 2 as the end of a
        // counter-clockwise arc from 0 makes a sweep of 3 pi / 2, not of -pi / 2.
        EXPECT_EQ(c.put(*arc), c.result) << c.name;
        ExpectArc(*arc, c.expected, c.name);
    }

    // Parameter atan(2) is seen at atan(2 * 0.5) = pi / 4 from the major axis, and at 1 more from
    // the x axis because of the rotation.
    const auto arc = Create<EllipticArc>(ArcOfEllipse({{3, 4}, 2, 0.5, 1}, std::atan(2), -2));
    double angle;
    arc->GetFromAngle(VARIANT_TRUE, &angle);
    EXPECT_NEAR(angle, pi / 4, 1e-15);
    arc->GetFromAngle(VARIANT_FALSE, &angle);
    EXPECT_NEAR(angle, pi / 4 + 1, 1e-15);
    arc->GetCentralAngle(&angle);
    // The end has the parameter atan(2) - 2, about -0.893, and is seen at about -0.556. Less pi /
    // 4 that makes -1.341, so the central angle is not the sweep of -2. A plain atan will do
    // because the parameter lies within pi / 2 of 0.
    EXPECT_NEAR(angle, std::atan(std::tan(std::atan(2) - 2) / 2) - pi / 4, 1e-15);
    EXPECT_EQ(Create<EllipticArc>()->GetCentralAngle(&angle), GEOMETRY_E_EMPTY);
}

// Whichever way the angles are rounded on the way.
TEST(EllipticArc, AnglesComeBackAsTheyWerePut) {
    // One arc is filled in all passes, so a value left over from the pass before would show as a
    // wrong angle.
    const auto arc = Create<EllipticArc>();
    for (const double start : {0.0, 0.3, 2.0, pi, 5.0}) {
        for (const double sweep : {0.1, -0.7, 1.3, pi, -pi, 4.1, 2 * pi}) {
            SCOPED_TRACE(testing::Message() << start << ", " << sweep);
            ASSERT_EQ(arc->PutCoordsByAngle(VARIANT_TRUE, At(3, 4).Get(), start, sweep, 1, 2, 0.3), S_OK);
            double from, central, ratio;
            // The angles were put from the major axis and are asked from the x axis, which adds
            // the rotation of 1. The sum is not brought below pi: 5 comes back as 6.
            arc->QueryCoordsByAngle(VARIANT_FALSE, nullptr, &from, &central, nullptr, nullptr, nullptr);
            EXPECT_NEAR(from, start + 1, 1e-14);
            EXPECT_NEAR(central, sweep, 1e-14);
            arc->GetFromAngle(VARIANT_TRUE, &from);
            // Here the answer lies between -pi and pi, with pi itself left as it is: a start of 5
            // reads as 5 - 2 pi, about -1.283.
            EXPECT_NEAR(from, start > pi ? start - 2 * pi : start, 1e-14);
            EXPECT_EQ(arc->Core().IsMinor(), std::abs(sweep) <= pi);
            // Turns the angle a into the parameter t by tan t = tan a / 0.3, so that 0.3 becomes
            // about 0.80. The ratio must be exactly 0: on a whole ellipse, a parameter that
            // rounding puts just before the start lies next to the end too, and could come out
            // near 1.
            arc->ParameterToLengthRatio(std::atan2(std::sin(start), 0.3 * std::cos(start)), &ratio);
            EXPECT_EQ(ratio, 0);
        }
    }
}

// A point that is filled becomes aware of what the arc is aware of; a new one has a position and no more.
TEST(EllipticArc, CentersAndTheirAwareness) {
    const auto arc = Create<EllipticArc>();
    ASSERT_EQ(arc->PutCoordsByAngle(VARIANT_TRUE, At(3, 4).Get(), 0, 1, 0, 2, 0.5), S_OK);
    ASSERT_EQ(arc->PutAttributeAwareness(kVertexZ), S_OK);
    // Generic because one caller passes an IPoint and the others the point class.
    const auto isAware = [](auto point) {
        VARIANT_BOOL aware = VARIANT_FALSE;
        Query<IZAware>(point)->GetZAware(&aware);
        return aware != VARIANT_FALSE;
    };
    ComPtr<IPoint> made;
    const auto filled = At(0, 0), angled = At(0, 0);
    EXPECT_EQ(arc->GetCenterPoint(made.Receive()), S_OK);
    EXPECT_EQ(arc->QueryCenterPoint(filled.Get()), S_OK);
    // This call moves the point to (3, 4) but leaves its awareness alone, unlike QueryCenterPoint.
    // The values that are not wanted are passed as null.
    EXPECT_EQ(arc->QueryCoordsByAngle(VARIANT_TRUE, angled.Get(), nullptr, nullptr, nullptr, nullptr, nullptr), S_OK);
    EXPECT_FALSE(isAware(made));
    EXPECT_TRUE(isAware(filled));
    EXPECT_FALSE(isAware(angled));
    EXPECT_EQ(angled->Position(), (WKSPoint{3, 4}));
}

TEST(EllipticArc, Constructions) {
    const struct {
        const char* name;
        HRESULT (*construct)(EllipticArc&);
        HRESULT result;
        EllipticArcCore expected;
    } cases[] = {
        {"in a wide rectangle",
         [](EllipticArc& arc) {
             // The longer side gives the major axis. Both rectangles begin at the middle of their
             // top and run clockwise: that is parameter pi / 2 in the wide one, at (0, 1), but 0
             // in the high one, whose major axis points up to (0, 2).
             return arc.ConstructEnvelope(Create<Envelope>(WKSEnvelope{-2, -1, 2, 1}).Get());
         },
         S_OK, ArcOfEllipse(kLying, pi / 2, -2 * pi)},
        {"in a high one",
         [](EllipticArc& arc) {
             return arc.ConstructEnvelope(Create<Envelope>(WKSEnvelope{-1, -2, 1, 2}).Get());
         },
         S_OK, ArcOfEllipse({{0, 0}, 2, 0.5, pi / 2}, 0, -2 * pi)},
        {"in none", [](EllipticArc& arc) { return arc.ConstructEnvelope(Create<Envelope>().Get()); }, E_INVALIDARG, {}},
        {"a quarter",
         [](EllipticArc& arc) { return arc.ConstructQuarterEllipse(At(2, 0).Get(), At(0, 1).Get(), VARIANT_TRUE); },
         S_OK, ArcOfEllipse(kLying, 0, pi / 2)},
        {"a quarter of a line",
         [](EllipticArc& arc) { return arc.ConstructQuarterEllipse(At(2, 0).Get(), At(0, 0).Get(), VARIANT_TRUE); },
         S_OK, ArcOfEllipse({{0, 0}, 2, 0, 0}, 0, pi / 2)},
        {"through points, of which the fourth is missing",
         [](EllipticArc& arc) {
             // The two ends come first, then the points between. With the fourth null the fifth
             // does not count, and the three that are left lie on the circle of radius 1 about (0,
             // 0).
             return arc.ConstructUpToFivePoints(At(1, 0).Get(), At(-1, 0).Get(), At(0, 1).Get(), nullptr,
                                                At(9, 9).Get());
         },
         S_OK, ArcOfEllipse({{0, 0}, 1, 1, 0}, 0, pi)},
        {"back to the start",
         [](EllipticArc& arc) {
             // Equal ends ask for a whole turn. It is expected clockwise, though the other points
             // are listed counter-clockwise.
             return arc.ConstructUpToFivePoints(At(2, 0).Get(), At(2, 0).Get(), At(0, 1).Get(), At(-2, 0).Get(),
                                                At(0, -1).Get());
         },
         S_OK, ArcOfEllipse(kLying, 0, -2 * pi)},
        {"in a rectangle that it fills",
         [](EllipticArc& arc) {
             return arc.ConstructTwoPointsEnvelope(At(2, 0).Get(), At(0, 1).Get(),
                                                   Create<Envelope>(WKSEnvelope{-2, -1, 2, 1}).Get(),
                                                   ArcOrientation::CounterClockwise);
         },
         S_OK, ArcOfEllipse(kLying, 0, pi / 2)},
        {"in one that has to be stretched",
         [](EllipticArc& arc) {
             // The square gives the centre (0, 0) and half axes of 1 and 1. The ends need 2 along
             // x and 1 along y, so the width doubles and the height stays.
             return arc.ConstructTwoPointsEnvelope(At(2, 0).Get(), At(0, 1).Get(),
                                                   Create<Envelope>(WKSEnvelope{-1, -1, 1, 1}).Get(),
                                                   ArcOrientation::CounterClockwise);
         },
         S_OK, ArcOfEllipse(kLying, 0, pi / 2)},
    };
    // These arcs start empty, and a refused construction must leave them so. The quarter from (2,
    // 0) to (0, 0) has no height and is still accepted, as an ellipse of ratio 0.
    for (const auto& c : cases) {
        const auto arc = Create<EllipticArc>();
        EXPECT_EQ(c.construct(*arc), c.result) << c.name;
        ExpectArc(*arc, c.expected, c.name);
    }
}

TEST(EllipticArc, Transformations) {
    const auto origin = At(0, 0);
    const EllipticArcCore slanted = ArcOfEllipse({{0, 0}, 2, 0.5, pi / 6}, 0, pi / 2);
    const auto transformation = Create<AffineTransformation2D>();
    ASSERT_EQ(transformation->Scale(2, 1), S_OK);
    for (const bool byScale : {true, false}) {
        const auto arc = Create<EllipticArc>(slanted);
        EXPECT_EQ(byScale ? arc->Scale(origin.Get(), 2, 1)
                          : arc->Transform(TransformDirection::Forward, transformation.Get()),
                  S_OK);
        const EllipticArcCore& image = arc->Core();
        EXPECT_LE(Distance(image.from, {2 * std::sqrt(3), 1}) + Distance(image.to, {-1, std::sqrt(0.75)}), 1e-14);
        EXPECT_TRUE(image.IsCounterClockwise() && image.ellipse.center == (WKSPoint{0, 0}));
        // No image of an old axis is one of the new.
        const double sum = 14.75, larger = (sum + std::sqrt(sum * sum - 64)) / 2;  // of the squared half axes
        // The images of the ends are conjugate half diameters, so their squared lengths, 13 and
        // 1.75, add up to the sum of the squared half axes. Doubling the area takes the product of
        // the half axes from 2 to 4 and that of their squares to 16, hence the 64 under the root.
        // The larger square is about 13.57, the half axis 3.68.
        EXPECT_NEAR(image.ellipse.semiMajor, std::sqrt(larger), 1e-14);
        // The tangent of twice the rotation is 2 Sxy / (Sxx - Syy), summed over both half
        // diameters. Above stands 2 (2 sqrt(3) - sqrt(3) / 2) = 3 sqrt(3), below 13 - 1.75 =
        // 11.25, which makes a rotation of about 0.216.
        EXPECT_NEAR(image.ellipse.rotation, std::atan2(3 * std::sqrt(3), 11.25) / 2, 1e-14);
        EXPECT_NEAR(image.ellipse.ratio, 4 / larger, 1e-14);
    }
    // A circle has its axes where they are needed.
    const auto circle = Create<EllipticArc>(ArcOfEllipse({{0, 0}, 2, 1, pi / 6}, 0, 2 * pi));
    circle->Scale(origin.Get(), 1, 0.5);
    const EllipticArcCore flat = ArcOfEllipse(kLying, 0, 2 * pi);
    EXPECT_NEAR(circle->Core().ellipse.ratio, 0.5, 1e-14);
    // The circle starts at 30 degrees, so its image does not start where flat does and ExpectArc
    // would not fit. A point of the image is measured against the ellipse instead.
    EXPECT_LE(flat.Nearest(circle->Core().PointAt(0.3), ExtendNowhere, {}).distance, 1e-14);
    const auto arc = Quarter();
    arc->Scale(origin.Get(), 1, -1);
    ExpectArc(*arc, ArcOfEllipse(kLying, 0, -pi / 2), "mirrored");
    EXPECT_EQ(Create<EllipticArc>()->Move(1, 1), GEOMETRY_E_EMPTY);

    // A short arc does not become a line.
    const auto sheared = Create<EllipticArc>(ArcOfEllipse(slanted.ellipse, 0, -0.2));
    // Has to be read before Scale changes the arc in place. Its image must lie on the scaled arc,
    // and the chord between the ends would miss it by far more than 1e-12.
    const WKSPoint middle = sheared->Core().PointAt(0.5);
    sheared->Scale(origin.Get(), 2, 1);
    EXPECT_FALSE(sheared->Core().IsLine());
    EXPECT_LE(sheared->Core().Nearest({2 * middle.x, middle.y}, ExtendNowhere, {}).distance, 1e-12);
}

TEST(EllipticArc, Pieces) {
    const auto whole = Create<EllipticArc>(ArcOfEllipse(kLying, 1, 2 * pi));
    ComPtr<ICurve> part;
    // Both ends of a whole ellipse are one point, so a piece made from its ends alone could come
    // out with no length.
    ASSERT_EQ(whole->GetSubcurve(0, 1, VARIANT_TRUE, part.Receive()), S_OK);
    ExpectArc(*Own<EllipticArc>(part), whole->Core(), "all of it");

    const auto arc = Quarter();
    const double length = arc->Core().Length();
    ComPtr<ISegment> first, second;
    EXPECT_EQ(arc->SplitAtDistance(-1, VARIANT_FALSE, first.Receive(), second.Receive()), E_INVALIDARG);
    // A cut at the full length is accepted and gives everything to the first part, with no second
    // one.
    EXPECT_EQ(arc->SplitAtDistance(length, VARIANT_FALSE, first.Receive(), second.Receive()), S_OK);
    ExpectArc(*Own<EllipticArc>(first), arc->Core(), "up to its end");
    EXPECT_FALSE(second);
    const ToleranceScope coarse(0.01);  // a cut may lie so far beyond the end, which is 0.004 of the way
    // The quarter is about 2.422 long and 0.01 / 2.422 is about 0.0041, so 1.003 passes and 1.005
    // does not. The coarse tolerance holds until the test ends.
    EXPECT_EQ(arc->SplitAtDistance(1.003, VARIANT_TRUE, first.Receive(), second.Receive()), S_OK);
    EXPECT_EQ(arc->SplitAtDistance(1.005, VARIANT_TRUE, first.Receive(), second.Receive()), E_INVALIDARG);
    EXPECT_EQ(arc->SplitAtDistance(1, VARIANT_FALSE, first.Receive(), second.Receive()), S_OK);
    EXPECT_NEAR(Own<EllipticArc>(first)->Core().Length(), 1, 1e-14);
    EXPECT_EQ(Own<EllipticArc>(first)->Core().to, Own<EllipticArc>(second)->Core().from);

    // Half a circle about (0, 0): a little farther out than its centroid.
    double x, y, area;
    const auto half = Create<EllipticArc>(ArcOfEllipse({{0, 0}, 1, 1, 0}, 0, pi));
    EXPECT_EQ(half->ChordAreaMoments(&x, &y, &area), S_OK);
    // A counter-clockwise arc gives a negative area, and the moment shares the sign, so the
    // quotient below is a height: about 0.434, against 4 / (3 pi) or 0.424 for the centroid.
    EXPECT_NEAR(area, -pi / 2, 1e-14);
    EXPECT_NEAR(y / area, (std::sin(0.33 * pi) + std::sin(0.66 * pi)) / 4, 1e-14);

    // To the centre of a circle all is as near, and both ends are told.
    const auto circle = Create<EllipticArc>(ArcOfEllipse({{0, 0}, 2, 1, 0}, 1, 2 * pi));
    ComPtr<IEnumPointAndDistance> nearest;
    ComPtr<IPoint> point;
    int32_t in, at;
    VARIANT_BOOL isMarked;
    ASSERT_EQ(circle->QueryPointsAndDistances(0, 3, At(0, 0).Get(), VARIANT_TRUE, nullptr, nearest.Receive()), S_OK);
    EXPECT_EQ(nearest->Next(point.Receive(), &in, &at), S_OK);
    // The mark belongs to the point that Next gave last, so Next has to come first: of the two
    // equally near ends the first is marked and the second is not.
    EXPECT_EQ(nearest->IsMarked(&isMarked), S_OK);
    EXPECT_EQ(nearest->Next(point.Receive(), &in, &at), S_OK);
    EXPECT_EQ(nearest->IsMarked(&isMarked), S_FALSE);
}

TEST(EllipticArc, Curvature) {
    const double none = std::numeric_limits<double>::max();
    const struct {
        const char* name;
        EllipticArcCore arc;
        double ratio, curvature;
        WKSPoint left;
    } cases[] = {
        {"at the major axis", ArcOfEllipse(kLying, 0, pi / 2), 0, 2, {1, 0}},
        {"at the minor axis, clockwise", ArcOfEllipse(kLying, pi, -pi), 0.5, -0.25, {0, 2}},
        {"along a line", StraightEllipticArc({0, 0}, {4, 0}, true), 0.5, 0, {2, 1}},
        {"where that turns back", StraightEllipticArc({0, 0}, {4, 0}, true), 1, none, {4, 1}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto normal = Create<Line>();
        double curvature;
        // Curvature is positive where the arc turns left: 2 / (1 * 1) = 2 at the major axis, and 1
        // / (2 * 2) = 0.25 at the minor one, negative when run clockwise. The normal is 1 long and
        // points left, from (2, 0) to (1, 0) in the first row. Where a line turns back the largest
        // double stands in, with a success code of its own, and the normal is still filled.
        EXPECT_EQ(Create<EllipticArc>(c.arc)->QueryCurvature(c.ratio, VARIANT_TRUE, &curvature, normal.Get()),
                  c.curvature == none ? GEOMETRY_S_UNDEFINED : S_OK);
        EXPECT_NEAR(curvature, c.curvature, 1e-14);
        EXPECT_LE(Distance(normal->Core().to, c.left), 1e-12);
    }
}

TEST(EllipticArc, FollowedByLines) {
    const struct {
        const char* name;
        EllipticArcCore arc;
        double deviation;
        int32_t count;
    } cases[] = {
        {"of one length", ArcOfEllipse(kLying, 0, 2), 0, 64},
        {"a quarter of a circle, halved twice", ArcOfEllipse({{0, 0}, 1, 1, 0}, 0, pi / 2), 0.02, 4},
        {"within its own height", ArcOfEllipse(kLying, 0, pi), 1.01, 1},
        {"a whole ellipse keeps an area", ArcOfEllipse(kLying, 0, 2 * pi), 9, 4},
        {"a line", StraightEllipticArc({0, 0}, {4, 3}, true), 0.001, 1},
        {"round the tip of a needle", ArcOfEllipse({{0, 0}, 10, 1e-4, 0}, -0.5, 2), 0.01, 3},
        {"a point", ArcOfEllipse({{1, 1}, 0, 1, 0}, 0, 2), 0, 1},
    };
    for (const auto& c : cases) {
        ILine* lines[64];
        int32_t count;
        // A deviation of 0 uses up the 64 lines allowed. On the unit circle a line over the angle
        // w strays by 1 - cos(w / 2): 0.076 for pi / 4 and 0.019 for pi / 8, so 0.02 takes four
        // lines for a quarter.
        EXPECT_EQ(Create<EllipticArc>(c.arc)->Densify(64, c.deviation, &count, lines), S_OK);
        EXPECT_EQ(count, c.count) << c.name;
        // The lines are handed out as raw pointers with a reference that the caller has to
        // release.
        for (int32_t i = 0; i < count; ++i) lines[i]->Release();
    }
}

// Neighbours have a common arc that runs the other way in one of them.
TEST(EllipticArc, LinesHaveTheSameEndsBothWays) {
    const EllipticArcCore arc = ArcOfEllipse(kLying, 0, 2);
    EllipticArcCore reversed = arc;
    reversed.Reverse();
    for (const int mostLines : {12, 13, 12000}) {
        // Around a hundred lines follow this arc within 1e-4, so limits of 12 and 13 bind, one
        // even and one odd, while 12000 leaves the deviation to decide. Parameters of the same
        // point add up to 1 both ways.
        const auto there = PointsWithin(arc, 1e-4, mostLines), back = PointsWithin(reversed, 1e-4, mostLines);
        ASSERT_EQ(there.size(), back.size());
        EXPECT_LE(there.size(), mostLines + 1u);
        for (size_t i = 0; i < there.size(); ++i) {
            EXPECT_NEAR(there[i].parameter, 1 - back[back.size() - 1 - i].parameter, 1e-15) << mostLines;
        }
    }
}

TEST(EllipticArc, Rays) {
    const struct {
        WKSPoint p;
        int32_t crossings;
        bool isOn;
    } cases[] = {
        {{0, 0}, 1, false},
        {{-3, 0.5}, 0, false},
        {{-3, 1}, 0, false},
        {{-2, 0}, 0, true},
    };
    const auto whole = Create<EllipticArc>(ArcOfEllipse(kLying, 0, 2 * pi));
    // Inside counts 1 and outside 0, also at height 1, where the ellipse is merely touched at (0,
    // 1). A point on the curve is told by the flag and counts no crossing.
    for (const auto& c : cases) {
        int32_t crossings;
        VARIANT_BOOL isOn;
        EXPECT_EQ(whole->QueryRayCrossing(&c.p, &isOn, &crossings), S_OK);
        EXPECT_TRUE(crossings == c.crossings && (isOn != VARIANT_FALSE) == c.isOn) << c.p.x << ", " << c.p.y;
    }
}

TEST(EllipticArc, EqualArcs) {
    const ToleranceScope tolerances(0.001);
    const struct {
        const char* name;
        EllipticArcCore other;
        HRESULT result;
    } cases[] = {
        {"but for rounding", ArcOfEllipse({{0, 0}, 2 + 4e-16, 0.5, 0}, 0, pi / 2), S_OK},
        {"another quarter of the same ellipse", ArcOfEllipse(kLying, pi / 2, pi / 2), S_FALSE},
        {"another ellipse, however near", ArcOfEllipse({{0, 0}, 2.0001, 0.5, 0}, 0, pi / 2), S_FALSE},
    };
    // The 4e-16 moves the half axis to the next double after 2. The difference of 0.0001 lies
    // below the tolerance of 0.001 in force here, yet it makes another ellipse.
    for (const auto& c : cases) {
        VARIANT_BOOL equal;
        EXPECT_EQ(Quarter()->IsEqual(Create<EllipticArc>(c.other).Get(), &equal), c.result) << c.name;
    }
}

// One object is filled with the arcs of a shape in turn.
TEST(EllipticArc, ReadsRecordsOfAnySize) {
    const auto reader = Create<EllipticArc>();
    // The large arc comes first, so anything kept from it would swamp the small one. Lengths are
    // compared as a quotient, since one absolute bound cannot suit both sizes.
    for (const double semiMajor : {1e7, 1e-3}) {
        const EllipticArcCore arc = ArcOfEllipse({{0, 0}, semiMajor, 0.5, 1}, 1, 2);
        uint8_t record[EllipticArcCore::kRecordSize];
        arc.WriteRecord(record);
        EXPECT_EQ(reader->PutFromCurveRecord(&arc.from, &arc.to, nullptr, nullptr, nullptr, 0, record, nullptr), S_OK);
        EXPECT_NEAR(reader->Core().Length() / arc.Length(), 1, 1e-14);
    }
}

TEST(EllipticArc, OnAScreen) {
    const struct {
        const char* name;
        EllipticArcCore arc;
        std::vector<int32_t> start;
        uint32_t size;
    } cases[] = {
        {"along the axes", ArcOfEllipse({{10, 10}, 4, 0.5, 0}, 0, pi), {7, 6, 12, 14, 8, 14, 10, 6, 10}, 36},
        {"clockwise and upright",
         ArcOfEllipse({{10, 10}, 4, 0.5, pi / 2}, 0, -pi),
         {6, 8, 14, 12, 6, 10, 14, 10, 6},
         36},
        {"slanted", ArcOfEllipse({{10, 10}, 4, 0.5, 1}, 0, pi), {2, 65, 12, 13}, 528},
        {"a line", StraightEllipticArc({0, 0}, {3, 4}, true), {2, 2, 0, 0, 3, 4}, 24},
        {"a dot", ArcOfEllipse({{10, 10}, 4, 0.5, 0}, 0, 0.01), {}, 0},
    };
    for (const auto& c : cases) {
        int32_t record[138] = {};
        uint8_t* buffer = reinterpret_cast<uint8_t*>(record);
        uint32_t size = sizeof record;
        // Arcs along the axes take nine words: a kind, the upper left and lower right corners of
        // the ellipse's box, and both ends. The slanted one becomes a run of 65 points, 8 + 65 * 8
        // = 528 bytes, from (12.16, 13.37) rounded to (12, 13). An arc too small to show gives no
        // bytes and still succeeds.
        EXPECT_EQ(Create<EllipticArc>(c.arc)->QueryWin32Shape(nullptr, nullptr, &size, &buffer, VARIANT_FALSE, nullptr),
                  S_OK);
        EXPECT_EQ(size, c.size) << c.name;
        EXPECT_TRUE(std::equal(c.start.begin(), c.start.end(), record)) << c.name;
    }

    // Through a display on which y runs down.
    const auto display = Create<AffineTransformation2D>();
    display->Scale(10, -10);
    std::array<int32_t, 9> record;
    uint8_t* buffer = reinterpret_cast<uint8_t*>(record.data());
    uint32_t size;
    // The corners (-2, 1) and (2, -1) go through the display to (-20, -10) and (20, 10), and the
    // ends to (20, 0) and (0, -10). The kind stays the one of a counter-clockwise arc although y
    // is mirrored.
    EXPECT_EQ(Quarter()->QueryWin32Shape(display.Get(), nullptr, &size, &buffer, VARIANT_FALSE, nullptr), S_OK);
    EXPECT_EQ(record, (std::array{7, -20, -10, 20, 10, 20, 0, 0, -10}));
}

}  // namespace ZEPH
