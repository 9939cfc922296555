/*
 * Builds points along lines, arcs and an ellipse and compares their positions, attributes, ratios
 * and result codes with values that can be worked out by hand. Within a test one multipoint goes
 * through construction after construction, so points left over from an earlier one would show up
 * as a wrong count. Positions are compared through AreNear, which allows for rounding, while
 * result codes and interpolated attributes have to match exactly.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "geometry/curves/EllipticArc.h"
#include "geometry/segments/CircularArc.h"
#include "geometry/segments/Line.h"
#include "geometry/points/Multipoint.h"

namespace ZEPH {

using Positions = std::vector<WKSPoint>;

static ICurve* AsCurve(ISegment& segment) { return &segment; }

// The sizes are compared first, and the loop runs only while they agree, so expected is never read
// past its end. Where an empty point is expected only an empty one will do; elsewhere the distance
// has to stay below 1e-12.
static ::testing::AssertionResult AreNear(const Positions& found, const Positions& expected) {
    bool same = found.size() == expected.size();
    for (size_t i = 0; same && i < found.size(); ++i) {
        same = IsEmpty(expected[i]) ? IsEmpty(found[i]) : Distance(found[i], expected[i]) < 1e-12;
    }
    if (same) return ::testing::AssertionSuccess();
    auto failure = ::testing::AssertionFailure() << "found";
    for (const WKSPoint& p : found) failure << " (" << p.x << ", " << p.y << ")";
    return failure;
}

TEST(MultipointConstruction, DividesCurves) {
    // 10 by 3 is 3.33 separations, one less is 2.33, and a rest of 0.33 is more than a tenth, so
    // three points stand between the ends. By 3.3 the rest is only 0.03, so there are two and the
    // last gap is 3.4 long. By 20 the end is not a whole separation away, and only the start
    // remains.
    const struct {
        double length, separation;
        HRESULT result;
        Positions points;
    } cases[] = {
        {10, 3, S_OK, {{0, 0}, {3, 0}, {6, 0}, {9, 0}, {10, 0}}},
        {10, 3.3, S_OK, {{0, 0}, {3.3, 0}, {6.6, 0}, {10, 0}}},  // no sliver at the end
        {10, 10, S_OK, {{0, 0}, {10, 0}}},
        {10, 10 + 1e-14, S_OK, {{0, 0}, {10, 0}}},
        {10, 20, S_OK, {{0, 0}}},
        {0, 10, S_OK, {{0, 0}}},
        {10, 0, GEOMETRY_E_UNSUITABLE_ARGUMENTS, {}},
        {10, kNoValue, GEOMETRY_E_UNSUITABLE_ARGUMENTS, {}},
        {2147483647, 1, GEOMETRY_E_TOO_SMALL, {}},  // one point too many to count
        {1e3, 1e-12, GEOMETRY_E_TOO_SMALL, {}},
    };
    const auto points = Create<Multipoint>();
    for (const auto& c : cases) {
        // A separation of zero or NaN is refused before the multipoint begins anew, so without
        // this the points of the case before would still be there.
        points->SetEmpty();
        const auto line = Create<Line>(LineCore{{0, 0}, {c.length, 0}});
        EXPECT_EQ(points->ConstructDivisionByLength(AsCurve(*line), c.separation), c.result) << c.separation;
        EXPECT_TRUE(AreNear(points->Points().Vertices().positions, c.points)) << c.separation;
    }
    const auto line = Create<Line>(LineCore{{0, 0}, {8, 0}});
    line->PutAttributeAware(kVertexZ, VARIANT_TRUE);
    line->PutZs(0, 80);
    // Three points between the ends make four parts of 8 / 4 = 2.
    EXPECT_EQ(points->ConstructEqualDivision(AsCurve(*line), 3), S_OK);
    EXPECT_TRUE(AreNear(points->Points().Vertices().positions, {{0, 0}, {2, 0}, {4, 0}, {6, 0}, {8, 0}}));
    EXPECT_EQ(points->Points().Awareness(), kVertexZ);
    // The height rises from 0 to 80 over a length of 8, so the point at x = 6 has 60.
    EXPECT_EQ(points->Points().Vertices().Z(3), 60);
}

TEST(MultipointConstruction, PointsOfArcs) {
    const auto points = Create<Multipoint>();
    const auto arc = [](double sweep) { return Create<CircularArc>(ArcOfAngles({0, 0}, 1, 0, sweep)); };
    const double pi = std::numbers::pi;
    // The tangents at the ends are x = 1 and y = 1, which meet in (1, 1).
    EXPECT_EQ(points->ConstructArcPoints(arc(pi / 2).Get()), S_OK);
    EXPECT_TRUE(AreNear(points->Points().Vertices().positions, {{1, 0}, {0, 1}, {0, 0}, {1, 1}}));
    // At the ends of a half circle the tangents x = 1 and x = -1 are parallel, so the fourth point
    // is there but empty.
    EXPECT_EQ(points->ConstructArcPoints(arc(pi).Get()), S_OK);
    EXPECT_TRUE(AreNear(points->Points().Vertices().positions, {{1, 0}, {-1, 0}, {0, 0}, kEmptyPoint}));

    const auto from = Create<Point>(WKSPoint{2, 0});
    // Seen from (2, 0), a unit circle is touched where x = 1 / 2, so y is the root of 1 - 0.25.
    // The half circle has only the upper of the two points.
    const double high = std::sqrt(0.75);
    const struct {
        ComPtr<ISegment> curve;
        HRESULT result;
        Positions points;
    } cases[] = {
        {arc(2 * pi), S_OK, {{0.5, high}, {0.5, -high}}},
        {arc(pi), S_OK, {{0.5, high}}},
        {Create<Line>(LineCore{{0, 0}, {1, 0}}), S_OK, {}},
        {Create<CircularArc>(), S_FALSE, {}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(points->ConstructTangentPoints(c.curve.Get(), from.Get()), c.result);
        EXPECT_TRUE(AreNear(points->Points().Vertices().positions, c.points));
    }
}

TEST(MultipointConstruction, LeavesNothingOfThePointsBeforeAndDoesThemNoHarm) {
    const auto points = Create<Multipoint>();
    const auto held = Create<Point>(WKSPoint{2, 0}, VertexAttributeRecord{.z = 5}, nullptr);
    points->PutZAware(VARIANT_TRUE);
    points->AddPoint(held.Get(), nullptr, nullptr);
    points->Simplify();
    const auto half = Create<CircularArc>(ArcOfAngles({0, 0}, 1, 0, std::numbers::pi));
    EXPECT_EQ(points->ConstructArcPoints(half.Get()), S_OK);
    VARIANT_BOOL isSimple;
    EXPECT_EQ(points->IsSimple(&isSimple), S_FALSE);  // the last point is empty
    // Awareness now comes from the arc, but that must not reach the point that was added before.
    EXPECT_EQ(held->Attributes().z, 5);
}

TEST(MultipointConstruction, WhereSegmentsMeet) {
    const auto points = Create<Multipoint>();
    const auto line = Create<Line>(LineCore{{-2, 1}, {2, 1}}), far = Create<Line>(LineCore{{4, 0}, {4, 0.5}});
    const auto circle = Create<CircularArc>(ArcOfAngles({0, 0}, 1, 0, 2 * std::numbers::pi));
    line->PutAttributeAware(kVertexM, VARIANT_TRUE);
    line->PutMs(0, 8);
    double onLine[9], onFar[9];
    uint32_t touches;
    // The line touches the circle in its own middle, so M is halfway from 0 to 8, and the lowest
    // bit of touches stands for this first point.
    EXPECT_EQ(points->ConstructSegmentIntersection(line.Get(), 0, circle.Get(), 0, onLine, nullptr, &touches), S_OK);
    EXPECT_TRUE(AreNear(points->Points().Vertices().positions, {{0, 1}}));
    EXPECT_EQ(points->Points().Vertices().M(0), 4);
    EXPECT_EQ(touches, 1u);
    EXPECT_EQ(points->ConstructSegmentIntersection(line.Get(), 5, far.Get(), 5, onLine, onFar, nullptr), S_OK);
    EXPECT_TRUE(AreNear(points->Points().Vertices().positions, {{4, 1}}));
    // The line is 4 long and the point lies 6 from its start; the other line is 0.5 long and is
    // met at 1.
    EXPECT_EQ(onLine[0], 1.5);
    EXPECT_EQ(onFar[0], 2);
    // On the tangent of an ellipse, ratios count its length, a quarter of 9.688448220547675.
    const auto quarter = Create<EllipticArc>(ArcOfEllipse({{0, 0}, 2, 0.5, 0}, 0, std::numbers::pi / 2));
    const auto upright = Create<Line>(LineCore{{-3, 0}, {-3, 2}});
    EXPECT_EQ(points->ConstructSegmentIntersection(quarter.Get(), ExtendTangentAtEnd, upright.Get(), 0, onLine, nullptr,
                                                   nullptr),
              S_OK);
    // The quarter ends in (0, 1) with a level tangent, which meets x = -3 after a further 3. The
    // ratio is therefore one whole quarter and 3 divided by its length.
    EXPECT_NEAR(onLine[0], 1 + 3 / 2.42211205513691875, 1e-12);
    // 3 asks for tangent and curve at the same end, which is refused before anything is computed.
    EXPECT_EQ(points->ConstructSegmentIntersection(line.Get(), 3, far.Get(), 0, nullptr, nullptr, nullptr),
              GEOMETRY_E_UNSUITABLE_ARGUMENTS);

    VARIANT flags{}, missing{};
    missing.vt = VT_ERROR;
    // Both a null pointer and a VT_ERROR argument count as left out, and neither keeps the others
    // from being filled.
    EXPECT_EQ(points->ConstructSegmentIntersectionVariants(circle.Get(), 0, line.Get(), 0, nullptr, &missing, &flags),
              S_OK);
    ASSERT_EQ(flags.vt, VT_ARRAY | VT_BOOL);
    EXPECT_EQ(flags.parray->elements, 1u);
    EXPECT_EQ(*static_cast<VARIANT_BOOL*>(flags.parray->data), VARIANT_TRUE);
    EXPECT_EQ(missing.vt, VT_ERROR);
    // The array was detached from its holder when it was handed over, so it is the caller's to
    // free.
    VariantClear(&flags);
}

}  // namespace ZEPH
