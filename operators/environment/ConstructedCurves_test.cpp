/*
 * Checks clothoids through the environment's own methods: one curve is constructed by length,
 * again by angle, and then queried at one of its points. Expected values follow from the geometry
 * of a spiral that starts straight, and the last calls check arguments that describe no curve.
 */
#include <gtest/gtest.h>

#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "operators/environment/GeometryEnvironment.h"
#include "zeph/Segments.h"

namespace ZEPH {

TEST(ConstructClothoid, StartsTowardsThePointAndBendsToTheSide) {
    const auto environment = Create<GeometryEnvironment>();
    const auto from = Create<Point>(WKSPoint{10, 20}), east = Create<Point>(WKSPoint{50, 20});
    constexpr auto kByLength = ClothoidSampling::ByLength;
    ComPtr<IPolyline> byLength, byAngle, none;
    // The radius shrinks to 1 / 0.01 = 100 at the end. Steps of 25 over a length of 100 give
    // points at 0, 25, 50, 75 and 100.
    ASSERT_EQ(environment->ConstructClothoidByLength(from.Get(), east.Get(), VARIANT_TRUE, 0, 0.01, 100, kByLength, 25,
                                                     byLength.Receive()),
              S_OK);
    const std::span<const WKSPoint> points = OwnPolycurve(byLength.Get())->View().points;
    ASSERT_EQ(points.size(), 5u);
    EXPECT_EQ(points[0], (WKSPoint{10, 20}));
    // A spiral's usual series for its offset: L^2 / 6R - L^4 / 336 R^3 + L^6 / 42240 R^5.
    EXPECT_NEAR(points[4].y, 20 - (100 / 6.0 - 100 / 336.0 + 100 / 42240.0), 1e-3);

    constexpr VARIANT_BOOL kTrueInC = 1;
    ASSERT_EQ(environment->ConstructClothoidByAngle(from.Get(), east.Get(), kTrueInC, 0, 0.01, 0.5, kByLength, 25,
                                                    byAngle.Receive()),
              S_OK);
    // An angle of 0.5 means a length of 2 * 0.5 / 0.01 = 100, hence the same end.
    EXPECT_EQ(OwnPolycurve(byAngle.Get())->View().points[4], points[4]);

    double curvature = 0, distance = 0, angle = 0;
    ComPtr<ILine> tangent;
    // This point lies halfway, at 50, where the curvature is 0.005 and the turn 0.005 * 50 / 2 =
    // 0.125.
    const auto nearby = Create<Point>(points[2]);
    ASSERT_EQ(environment->QueryClothoidByLength(nearby.Get(), from.Get(), east.Get(), VARIANT_TRUE, 0, 0.01, 100,
                                                 &curvature, &distance, &angle, tangent.Receive()),
              S_OK);
    EXPECT_NEAR(distance, 50, 1e-6);
    EXPECT_NEAR(curvature, 0.005, 1e-9);
    EXPECT_NEAR(angle, 0.125, 1e-8);

    EXPECT_EQ(environment->ConstructClothoidByLength(from.Get(), east.Get(), VARIANT_TRUE, 0, 0, 100, kByLength, 25,
                                                     none.Receive()),
              E_INVALIDARG);
    // The turn of 1 * 100 / 2 = 50 radians is within the limit, so it is the missing direction
    // that is refused.
    EXPECT_EQ(environment->ConstructClothoidByLength(from.Get(), from.Get(), VARIANT_TRUE, 0, 1, 100, kByLength, 25,
                                                     none.Receive()),
              E_INVALIDARG);
}

}  // namespace ZEPH
