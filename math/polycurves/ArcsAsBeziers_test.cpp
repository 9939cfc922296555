/*
 * Turns one arc of radius 10 into chains for a coarse, a middling and a fine deviation and
 * measures how far points on them lie from its centre.
 */
#include "math/polycurves/ArcsAsBeziers.h"

#include <gtest/gtest.h>

#include <cmath>

namespace ZEPH {

TEST(ArcsAsBeziers, StayWithinTheDeviation) {
    const CircularArcCore arc = ArcOfAngles({100, 50}, 10, 0.5, 5);
    for (const double deviation : {1., 1e-3, 1e-8}) {
        PolycurveData data;
        data.StartPart();
        data.Add(arc.from);
        data.AddCurve(arc);
        const PolycurveData chain = ArcsAsBeziers(data.View(), deviation);
        // Exact equality is meant: the chain has to end on the arc's own end point.
        EXPECT_EQ(chain.points.back(), arc.to);
        for (const PolySegment& segment : Segments(chain.View())) {
            ASSERT_EQ(segment.curve->Kind(), BezierCore::kRecordKind);
            VisitCore(segment, {}, [&](const auto& core) {
                for (const double t : {0.1, 0.25, 0.5, 0.8}) {
                    EXPECT_NEAR(Distance(core.PointAt(t), arc.center), 10, deviation);
                }
            });
        }
    }
}

}  // namespace ZEPH
