// Bezier curves and elliptic arcs on real maps: projected, snapped and shifted round the globe.

#include <gtest/gtest.h>

#include "geometry/curves/BezierCurve.h"
#include "geometry/curves/EllipticArc.h"
#include "spatialref/projecting/PointProjection.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

using std::numbers::pi;

// Coordinates are in degrees on kGlobe and in metres in the two zones.
static constexpr int kGlobe = 4326, kZone = 32632, kNextZone = 32633;

static ComPtr<ISpatialReference> Reference(int code) {
    ComPtr<ISpatialReference> reference;
    EXPECT_EQ(SpatialReferenceEnvironment::OfThread().CreateSpatialReference(code, reference.Receive()), S_OK) << code;
    return reference;
}

// Projects a single point on its own, so that the images of whole curves can be checked against
// it. The point is a copy that Run overwrites; the 1 says that it could be projected.
static WKSPoint Projected(WKSPoint p, int from, int to) {
    EXPECT_EQ(PointProjection(Reference(from).Get(), Reference(to).Get()).Run({&p, 1}), 1u);
    return p;
}

// In degrees, this curve is smaller than the tolerance that it has in metres.
TEST(CurvesOnMaps, BezierCurvesAreProjectedByTheirControls) {
    // Ten metres are only about 1e-4 degrees. If a tolerance in metres were applied as a bare
    // number to degrees, the curve would collapse to a point.
    BezierCore bow{{0, 0}, {0, 4}, {10, 4}, {10, 0}};
    bow.Move(500e3, 5600e3);
    for (const int target : {kGlobe, kNextZone}) {
        const auto curve = Create<BezierCurve>(bow, Reference(kZone).Get());
        EXPECT_EQ(curve->Project(Reference(target).Get()), S_OK);
        const auto image = [&](const WKSPoint& p) { return Projected(p, kZone, target); };
        const BezierCore expected{image(bow.from), image(bow.fromControl), image(bow.toControl), image(bow.to)};
        EXPECT_TRUE(curve->Core().Equals(expected, {.xy = 1e-9})) << target;
    }
    const auto onGlobe = Create<BezierCurve>(BezierCore::Straight({9, 50}, {10, 51}), Reference(kGlobe).Get());
    EXPECT_EQ(onGlobe->Project(Reference(4258).Get()), GEOMETRY_E_NEEDS_DATUM_TRANSFORMATION);
}

// The coordinates are identical throughout, so only the spatial reference can make the difference.
TEST(CurvesOnMaps, BezierCurvesOfDifferentMapsDiffer) {
    const auto onMap = [](int code) {
        return Create<BezierCurve>(BezierCore{{0, 0}, {0, 4}, {10, 4}, {10, 0}}, Reference(code).Get());
    };
    VARIANT_BOOL equal;
    EXPECT_EQ(onMap(kZone)->IsEqual(onMap(kZone).Get(), &equal), S_OK);
    EXPECT_EQ(onMap(kZone)->IsEqual(onMap(kNextZone).Get(), &equal), S_FALSE);
}

TEST(CurvesOnMaps, EllipticArcsKeepTheirForm) {
    for (const int target : {kGlobe, kNextZone}) {
        // A short way to the left, a long way to the right and the whole ellipse, so both
        // directions and both sizes are covered.
        for (const double sweep : {2.0, -5.0, 2 * pi}) {
            SCOPED_TRACE(testing::Message() << target << ", " << sweep);
            const EllipticArcCore given = ArcOfEllipse({{500e3, 5600e3}, 20, 0.4, 1}, 0.5, sweep);
            const auto arc = Create<EllipticArc>(given, Reference(kZone).Get());
            EXPECT_EQ(arc->Project(Reference(target).Get()), S_OK);
            const EllipticArcCore& image = arc->Core();
            EXPECT_LE(Distance(image.from, Projected(given.from, kZone, target)), 1e-9);
            EXPECT_LE(Distance(image.to, Projected(given.to, kZone, target)), 1e-9);
            EXPECT_NEAR(image.ellipse.ratio, 0.4, 1e-12);
            EXPECT_EQ(image.sweep, sweep);
            // Measured against the size of the image, because a semi-major axis of 20 m becomes a
            // tiny number in degrees.
            EXPECT_LE(DistanceFromEllipse(image.ellipse, image.to), 1e-9 * image.ellipse.semiMajor);
        }
    }
    const auto onGlobe = Create<EllipticArc>(ArcOfEllipse({{9, 50}, 1, 0.4, 1}, 0, 1), Reference(kGlobe).Get());
    EXPECT_EQ(onGlobe->Project(Reference(4258).Get()), GEOMETRY_E_NEEDS_DATUM_TRANSFORMATION);
}

TEST(CurvesOnMaps, EllipticArcsStayWhereTheyAreWhenSnapped) {
    // Near its start the ellipse covers about 12 m per radian, so the gaps left by these sweeps
    // are about 0.24 m, 0.12 mm and 0.12 micrometres. Snapping moves the ends by more than the
    // smaller gaps, and an almost full arc must not turn into an almost empty one.
    for (const double sweep : {2.0, 2 * pi - 0.02, 2 * pi - 1e-5, 2 * pi - 1e-8, 2 * pi}) {
        const EllipticArcCore given = ArcOfEllipse({{500e3, 5600e3}, 20, 0.4, 1}, 0.5, sweep);
        const auto arc = Create<EllipticArc>(given, Reference(kZone).Get());
        EXPECT_EQ(arc->SnapToSpatialReference(), S_OK);
        EXPECT_NE(arc->Core().from, given.from);
        EXPECT_TRUE(arc->Core().Equals(given, {.xy = 0.001})) << sweep;
    }
}

TEST(CurvesOnMaps, ShiftedAcrossThePeriod) {
    const struct {
        // In the first case, the points past 180 degrees gain a whole turn, -175 + 360 = 185, so
        // that the curve runs on in one piece. The second stays as it is. The third passes through
        // 0 itself; it fails and has to be left unchanged.
        std::array<double, 4> before, after;
        HRESULT result;
    } cases[] = {
        {{170, 175, -175, -170}, {170, 175, 185, 190}, S_OK},
        {{-40, -30, -20, -10}, {-40, -30, -20, -10}, S_OK},
        {{-10, 10, 20, 30}, {-10, 10, 20, 30}, E_FAIL},
    };
    const auto bowAt = [](const auto& x) { return BezierCore{{x[0], 0}, {x[1], 5}, {x[2], 5}, {x[3], 0}}; };
    for (const auto& c : cases) {
        const auto curve = Create<BezierCurve>(bowAt(c.before), Reference(kGlobe).Get());
        EXPECT_EQ(curve->ShiftAcrossPeriod(0), c.result);
        EXPECT_EQ(curve->Core(), bowAt(c.after));
    }

    const EllipticArcCore whole = ArcOfEllipse({{180, 0}, 2, 0.5, 0}, 0.5, 2);
    EllipticArcCore west = whole;
    west.Move(-360, 0);
    // The first arc lies a whole period too far west. The second has its ends on different sides,
    // its start near -178.2 and its end near 178.4. Both have to become the same arc around 180.
    for (const EllipticArcCore& given : {west, WithEnds(whole, west.from, whole.to)}) {
        const auto arc = Create<EllipticArc>(given, Reference(kGlobe).Get());
        EXPECT_EQ(arc->ShiftAcrossPeriod(0), S_OK);
        EXPECT_TRUE(arc->Core().Equals(whole, {.xy = 1e-11}));
    }
}

}  // namespace ZEPH
