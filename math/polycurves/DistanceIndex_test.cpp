#include "math/polycurves/DistanceIndex.h"

#include <gtest/gtest.h>

namespace ZEPH {

// Parts of one vertex have no segment, and a vertex may lie on the one before it.
TEST(DistanceIndex, AnswersAsTheWalkDoes) {
    PolycurveData data;
    for (const auto& part : std::vector<std::vector<WKSPoint>>{
             {{-5, 0}}, {{0, 0}, {3, 0}, {3, 0}, {3, 4}}, {{8, 8}}, {{10, 0}, {12, 0}}, {{9, 9}}}) {
        data.StartPart();
        for (const WKSPoint& p : part) data.Add(p);
    }
    const struct {
        const char* name;
        double distance;
        uint32_t vertex;
        double along;
    } cases[] = {
        {"before the start", -1, 1, -1},
        {"at the start", 0, 1, 0},
        {"where two vertices are one", 3, 1, 3},
        {"within", 4, 3, 1},
        {"where two parts meet", 7, 3, 4},
        {"in the last part", 8, 6, 1},
        {"beyond the end", 11, 6, 4},
    };
    const PolycurveView view = data.View();
    const DistanceIndex index(view, {});
    for (const auto& c : cases) {
        for (const auto& found :
             {*PositionAtDistance(view, c.distance, Measure::Plane, {}), index.PositionAt(view, c.distance, {})}) {
            EXPECT_EQ(found.segment.vertex, c.vertex) << c.name;
            EXPECT_EQ(found.distance, c.along) << c.name;
        }
    }
    EXPECT_EQ(index.PositionAt(view, kNoValue, {}).segment.vertex, 6u);
    EXPECT_EQ(index.OfVertex(6), 7);
}

}  // namespace ZEPH
