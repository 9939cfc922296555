#include "math/curves/Clothoid.h"

#include <gtest/gtest.h>

namespace ZEPH {

// The Fresnel integrals C and S of pi t^2 / 2, from Abramowitz and Stegun, table 7.7. With a length of t, the end has the
// curvature pi t.
TEST(Clothoid, AgreesWithFresnelIntegrals) {
    const struct {
        double t, c, s;
    } table[] = {{0.5, 0.4923442258714464, 0.0647324328599990},
                 {1, 0.7798934003768228, 0.4382591473903548},
                 {2, 0.4882534060753408, 0.3434156783636982},
                 {5, 0.5636311887040122, 0.4991913819171169}};
    for (const auto& [t, c, s] : table) {
        const Clothoid rising{{0, 0}, {1, 0}, 1, 0, std::numbers::pi * t, t};
        const WKSPoint end = rising.PointAt(t);
        EXPECT_NEAR(end.x, c, 1e-10 * t);
        EXPECT_NEAR(end.y, s, 1e-10 * t);
        // Run backwards, the same curve bends less and less, to the other side.
        const Clothoid falling{end, -1 * rising.DirectionAt(t), -1, std::numbers::pi * t, 0, t};
        EXPECT_NEAR(Length(falling.PointAt(t)), 0, 1e-10 * t);
    }
    const Clothoid circle{{0, 0}, {1, 0}, 1, 0.5, 0.5, std::numbers::pi * 2};
    EXPECT_NEAR(Distance(circle.PointAt(circle.length), {0, 4}), 0, 1e-12);
}

TEST(Clothoid, PointsKeepWithinTheDeviation) {
    for (const auto& [start, end] : {std::pair(0.0, 0.01), {0.01, 0.011}, {0.02, 0.0}, {0.05, 0.05}}) {
        const Clothoid clothoid{{500, 700}, {0, 1}, -1, start, end, 400};
        const std::vector<WKSPoint> points = PointsByDeviation(clothoid, 0.01);
        EXPECT_LT(points.size(), 700u);
        for (double s = 0; s <= 400; s += 7.3) {
            double nearest = 1e9;
            for (size_t i = 1; i < points.size(); ++i) {
                const Projection foot = ProjectOnLine(clothoid.PointAt(s), points[i - 1], points[i]);
                if (foot.ratio > -0.01 && foot.ratio < 1.01) nearest = std::min(nearest, foot.squaredDistance);
            }
            EXPECT_LT(std::sqrt(nearest), 0.01 + 1e-9);
        }
        EXPECT_NEAR(NearestDistanceAlong(clothoid, clothoid.PointAt(123)), 123, 1e-6);
        EXPECT_EQ(PointsByLength(clothoid, 100).size(), 5u);
    }
    const Clothoid thousandsOfWindings{{0, 0}, {1, 0}, 1, 0, 300, 60};
    EXPECT_EQ(PointsByDeviation(thousandsOfWindings, 0.01).size(), kMostClothoidPoints);
}

}  // namespace ZEPH
