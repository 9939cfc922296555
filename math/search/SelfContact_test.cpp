/*
 * Checks on small polycurves of one part that MeetsItself tells contact between segments from the
 * vertices that they rightly share, with lines and with an arc.
 */
#include "math/search/SelfContact.h"

#include <gtest/gtest.h>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

TEST(SelfContact, Cases) {
    const WKSPoint o{0, 0};
    const struct {
        const char* name;
        std::vector<WKSPoint> points;
        // The crossing comes down x = 5 through the first segment at (5, 0), and the near end
        // stops 0.0005 above it, half the tolerance.
        bool meets;
    } cases[] = {
        {"a corner", {o, {10, 0}, {10, 10}}, false},
        {"a ring", {o, {10, 0}, {10, 10}, o}, false},
        {"a crossing", {o, {10, 0}, {10, 10}, {5, 10}, {5, -5}}, true},
        {"an end that comes near", {o, {10, 0}, {10, 10}, {5, 0.0005}}, true},
        {"back over itself", {o, {10, 0}, {4, 0}}, true},
    };
    const Tolerances tolerances{.xy = 0.001, .xyInForce = true};
    const auto meets = [&](const PolycurveData& data) {
        const PolycurveView view = data.View();
        const SegmentTree tree(view, tolerances);
        return MeetsItself(IndexedShape(view, tree), tolerances);
    };
    for (const auto& c : cases) {
        PolycurveData data;
        data.StartPart();
        for (const WKSPoint& p : c.points) data.Add(p);
        EXPECT_EQ(meets(data), c.meets) << c.name;
    }
    // A line goes on from half a circle, away from it or back through it.
    for (const auto& [to, isCrossing] : {std::pair(WKSPoint{10, -10}, false), {WKSPoint{-10, 1}, true}}) {
        PolycurveData data;
        data.StartPart();
        data.Add({-5, 0});
        data.AddCurve(ArcThrough({-5, 0}, {0, 5}, {5, 0}));
        // The line to (-10, 1) is at height 2/3 when x = -5, outside the circle, so it has cut the
        // arc.
        data.Add(to);
        EXPECT_EQ(meets(data), isCrossing);
    }
}

}  // namespace ZEPH
