/*
 * Checks the constructions of Point on small figures whose answers can be worked out by hand,
 * mostly through the result code and the position left in the point. Several tests use one point
 * again and again, so each call must also replace what the one before it left there. Beyond plain
 * results they cover failures that must empty the point, constraints that must leave it alone,
 * precision far from the origin, and objects left alive by a collection.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "geometry/segments/CircularArc.h"
#include "geometry/segments/Line.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "runtime/LiveObjects.h"
#include "spatialref/systems/UnknownCoordinateSystem.h"

namespace ZEPH {

constexpr double kPi = 3.14159265358979323846;

static ComPtr<Point> At(double x, double y) { return Create<Point>(WKSPoint{x, y}); }

static void ExpectNear(const Point& point, WKSPoint expected) {
    EXPECT_NEAR(point.Position().x, expected.x, 1e-9);
    EXPECT_NEAR(point.Position().y, expected.y, 1e-9);
}

TEST(PointConstruction, FromAnglesAndDistances) {
    const auto point = Create<Point>(), base = At(0, 0);
    const auto line = Create<Line>(LineCore{{0, 0}, {2, 0}});
    EXPECT_EQ(point->ConstructAngleDistance(base.Get(), kPi / 2, 2), S_OK);
    ExpectNear(*point, {0, 2});
    EXPECT_EQ(point->ConstructAngleDistance(Create<Point>().Get(), 0, 1), GEOMETRY_E_EMPTY);

    // Half the base is 1 and the angles are 45 degrees, so the tip is 1 above the middle of the
    // base or 1 below it.
    for (const VARIANT_BOOL otherSide : {VARIANT_FALSE, VARIANT_TRUE}) {
        EXPECT_EQ(point->ConstructFromBaseAngles(line.Get(), kPi / 4, kPi / 4, otherSide), S_OK);
        ExpectNear(*point, {1, otherSide ? -1.0 : 1.0});
    }
    // The two angles add up to pi, which leaves nothing for the third.
    EXPECT_EQ(point->ConstructFromBaseAngles(line.Get(), kPi / 2, kPi / 2, VARIANT_FALSE), GEOMETRY_E_INVALID_ANGLE);
    // Two parallel directions never meet. That is a success with an empty point, unlike the
    // refused angles before.
    EXPECT_EQ(point->ConstructAngleIntersection(base.Get(), 1, At(0, 1).Get(), 1), S_OK);
    EXPECT_TRUE(IsEmpty(point->Position()));
    EXPECT_EQ(point->ConstructFromThreePoints(At(1, 0).Get(), base.Get(), At(0, 1).Get(), std::sqrt(2), VARIANT_TRUE),
              S_OK);
    ExpectNear(*point, {1, 1});
}

TEST(PointConstruction, LongSightsFarFromTheOriginLoseNoDigits) {
    const auto metres = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    Query<ISpatialReferenceTolerance>(metres)->PutXYTolerance(0.001);
    // The way from p to q is 5 long and square to the sights, since -4 * 0.6 + 3 * 0.8 = 0. At a
    // reach of 20 000 the sights therefore differ by about 5 / 20 000 = 0.00025 radians.
    const WKSPoint p{500'000, 5'400'000}, q = p + WKSPoint{-4, 3};
    for (const double reach : {100., 20'000.}) {  // at the longer one the sights differ by less than a milliradian
        const WKSPoint target = p + reach * WKSPoint{0.6, 0.8};
        const auto point = Create<Point>(kEmptyPoint, metres.Get());
        point->ConstructAngleIntersection(At(p.x, p.y).Get(), Angle(target - p), At(q.x, q.y).Get(), Angle(target - q));
        // An error in an angle grows with the reach, and again as the sights become more parallel,
        // hence the square. At 20 000 the bound is about 4e-8.
        EXPECT_LT(Distance(point->Position(), target), reach * reach * 1e-16 + 1e-9) << reach;
    }
}

TEST(PointConstruction, WeightedAverages) {
    // The third vertex has no x and so must not count, although its z and m are set. By height the
    // first two weigh 1 and 3, which gives x = 6 / 4 = 1.5 and z = (1 + 9) / 4 = 2.5. The IDs are
    // all 0, so as weights they come to nothing.
    const VertexRecord vertices[] = {{0, 0, 1, kNoValue, 0}, {2, 0, 3, 8, 0}, {kNoValue, 0, 5, 5, 0}};
    const auto points = Create<Multipoint>();
    points->PutAttributeAwareness(kVertexZ | kVertexID);
    points->SetVertexRecords(3, vertices);
    const struct {
        const char* name;
        uint32_t weight;
        HRESULT result;
        double x, z;
    } cases[] = {
        {"all alike", 0, S_OK, 1, 2},
        {"by height", kVertexZ, S_OK, 1.5, 2.5},
        {"no weight at all", kVertexID, S_OK, -1, -1},
        {"by what the points are not aware of", kVertexM, GEOMETRY_E_NOT_M_AWARE, -1, -1},
        {"by no attribute", 1, E_INVALIDARG, -1, -1},
    };
    for (const auto& c : cases) {
        const auto average = Create<Point>();
        // Counted once the average exists, so that a difference can only come from objects that
        // the construction leaves behind.
        const int32_t objects = liveObjects;
        EXPECT_EQ(average->ConstructWeightedAverage(points.Get(), VertexAttributeType{c.weight}), c.result) << c.name;
        // An empty result is turned into -1 for x and z, which lets the failing cases share one
        // comparison with the others.
        const WKSPointZ found = IsEmpty(average->Position()) ? WKSPointZ{-1, 0, -1} : average->PositionZ();
        EXPECT_EQ(found, (WKSPointZ{c.x, 0, c.z})) << c.name;
        EXPECT_EQ(liveObjects, objects) << "the multipoint has kept objects";
    }
}

// Seen from a known point, the angles must lead back to it.
TEST(PointConstruction, Resection) {
    const auto a = At(100, 900), b = At(700, 1000), c = At(1200, 700), found = Create<Point>();
    // The first two stations lie south of the known points and see them from left to right. The
    // third lies north, where the order is reversed and both angles are negative.
    for (const WKSPoint station : {WKSPoint{500, 100}, WKSPoint{800, 450}, WKSPoint{600, 2500}}) {
        const auto angle = [&](const Point& from, const Point& to) {  // clockwise, as surveyors read it
            const WKSPoint u = from.Position() - station, v = to.Position() - station;
            // atan2 counts counterclockwise, while the resection takes an angle as positive when
            // the second point is to the right, hence the minus.
            return -std::atan2(Cross(u, v), Dot(u, v));
        };
        double quality;
        EXPECT_EQ(found->ConstructResection(a.Get(), angle(*a, *b), b.Get(), angle(*b, *c), c.Get(), &quality), S_OK);
        ExpectNear(*found, station);
        EXPECT_GT(quality, 0);
    }
    double quality;
    // The point still holds the last station here, so the check after this one shows that the
    // refusal has emptied it.
    EXPECT_EQ(found->ConstructResection(a.Get(), 0, b.Get(), 1, c.Get(), &quality), GEOMETRY_E_INVALID_ANGLE);
    EXPECT_TRUE(IsEmpty(found->Position()));
}

TEST(PointConstruction, BesideCurves) {
    const auto line = Create<Line>(LineCore{{0, 0}, {10, 0}});
    line->PutAttributeAwareness(kVertexM);
    // The measures run from 0 to 100 over a length of 10, so m is ten times x along the line.
    line->PutMs(0, 100);
    ISegment* const curve = line.Get();
    const auto point = Create<Point>();
    EXPECT_EQ(point->ConstructAlong(curve, 0, 0.5, VARIANT_TRUE), S_OK);
    ExpectNear(*point, {5, 0});
    EXPECT_EQ(point->Attributes().m, 50);
    EXPECT_EQ(point->ConstructOffset(curve, 0, 2, VARIANT_FALSE, 1), S_OK);
    ExpectNear(*point, {2, -1});
    EXPECT_EQ(point->ConstructParallel(curve, 0, At(3, 4).Get(), 2), S_OK);
    ExpectNear(*point, {5, 4});
    // The measure belongs to the new position at x = 5. At the given point, x = 3, it would be 30.
    EXPECT_EQ(point->Attributes().m, 50);
    EXPECT_EQ(point->ConstructPerpendicular(curve, 0, At(3, 4).Get(), 1, VARIANT_TRUE), S_OK);
    ExpectNear(*point, {3, 3});
    EXPECT_EQ(point->ConstructPerpendicular(curve, 0, At(3, -4).Get(), 1, VARIANT_TRUE), S_OK);
    ExpectNear(*point, {3, -5});
    // The reference point is on the line itself, so the direction comes from the normal, which
    // points right.
    EXPECT_EQ(point->ConstructPerpendicular(curve, 0, At(3, 0).Get(), 1, VARIANT_TRUE), S_OK);
    ExpectNear(*point, {3, -1});
    // Whatever the point had before, it counts in the curve's reference now.
    const ComPtr<ISpatialReference2> map(Create<UnknownCoordinateSystem>()), other(Create<UnknownCoordinateSystem>());
    line->PutSpatialReference(map.Get());
    // The point gets a different reference beforehand, so that the comparison fails if it merely
    // keeps its own.
    point->PutSpatialReference(other.Get());
    EXPECT_EQ(point->ConstructPerpendicular(curve, 0, At(3, 4).Get(), 1, VARIANT_TRUE), S_OK);
    ComPtr<ISpatialReference> reference;
    point->GetSpatialReference(reference.Receive());
    EXPECT_EQ(reference.Get(), map.Get());
    // A failure leaves nothing that looks like a result.
    EXPECT_EQ(point->ConstructOffset(ComPtr<ISegment>(Create<Line>()).Get(), 0, 0, VARIANT_TRUE, 1), GEOMETRY_E_EMPTY);
    EXPECT_TRUE(IsEmpty(point->Position()));
}

TEST(PointConstruction, ParallelsBesideArcs) {
    // A quarter of the circle around (0, 1) with the radius 1, which leaves (0, 0) heading east.
    const auto arc = Create<CircularArc>(ArcThrough({0, 0}, {std::sqrt(0.5), 1 - std::sqrt(0.5)}, {1, 1}));  // due east
    const struct {
        const char* name;
        double x, distance, expected;
    } cases[] = {
        {"before the start, the way on leads towards the arc", -2, 1.5, -0.5},
        {"no distance is the reference point itself", -2, 0, -2},
    };
    for (const auto& c : cases) {
        const auto point = Create<Point>();
        // The given point lies 3 up and west of the start, beside the extended tangent. The result
        // must keep that height and move east by the distance: -2 + 1.5 = -0.5.
        EXPECT_EQ(
            point->ConstructParallel(ComPtr<ISegment>(arc).Get(), ExtendTangentAtStart, At(c.x, 3).Get(), c.distance),
            S_OK);
        SCOPED_TRACE(c.name);
        ExpectNear(*point, {c.expected, 3});
    }
}

TEST(PointConstruction, Constraints) {
    const auto point = At(3, 4), anchor = At(0, 0);
    point->ConstrainDistance(10, anchor.Get());
    ExpectNear(*point, {6, 8});
    // An anchor without a position is an error, but a constraint, unlike a construction, keeps the
    // point where it was.
    EXPECT_EQ(point->ConstrainAngle(0, Create<Point>().Get(), VARIANT_TRUE), GEOMETRY_E_EMPTY);
    ExpectNear(*point, {6, 8});
    point->ConstrainAngle(kPi, anchor.Get(), VARIANT_FALSE);  // behind the anchor
    ExpectNear(*point, {0, 0});
    // The point now lies on its anchor and has no direction to move in, so it stays there.
    point->ConstrainDistance(10, anchor.Get());
    ExpectNear(*point, {0, 0});
}

}  // namespace ZEPH
