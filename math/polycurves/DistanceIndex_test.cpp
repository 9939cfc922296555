/*
 * Checks the index against the plain walk on a path with repeated vertices and parts of one
 * vertex, and the cached length against a fresh measurement after a series of edits. Results are
 * compared exactly, since both ways must agree to the last bit.
 */
#include "math/polycurves/DistanceIndex.h"

#include <gtest/gtest.h>

#include <functional>

#include "math/polycurves/PolycurveMeasures.h"

namespace ZEPH {

// Parts of one vertex have no segment, and a vertex may lie on the one before it.
TEST(DistanceIndex, AnswersAsTheWalkDoes) {
    // The vertices lie at the distances 0, 0, 3, 3, 7, 7, 7, 9 and 9. Segments start at vertices
    // 1, 2, 3 and 6, and the second of them has no length.
    PolycurveData data;
    for (const auto& part : std::vector<std::vector<WKSPoint>>{
             {{-5, 0}}, {{0, 0}, {3, 0}, {3, 0}, {3, 4}}, {{8, 8}}, {{10, 0}, {12, 0}}, {{9, 9}}}) {
        data.StartPart();
        for (const WKSPoint& p : part) data.Add(p);
    }
    // Distance 7 is shared by vertices 4, 5 and 6; the first of them ends the segment from vertex
    // 3, which begins at 3, so 4 remains along it. Distance 11 stays on the last segment, at 11 -
    // 7 = 4, though that is only 2 long.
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
    const DistanceIndex index(view, Measure::Plane, {});
    for (const auto& c : cases) {
        for (const auto& found :
             {*PositionAtDistance(view, c.distance, Measure::Plane, {}), index.PositionAt(view, c.distance, {})}) {
            EXPECT_EQ(found.segment.vertex, c.vertex) << c.name;
            EXPECT_EQ(found.distance, c.along) << c.name;
        }
    }
    EXPECT_EQ(index.PositionAt(view, kNoValue, {}).segment.vertex, 6u);
    EXPECT_EQ(index.OfVertex(6), 7);

    // The total is 9, so this includes stretches that start before the path, end beyond it, have
    // no length or miss it altogether.
    for (double from = -1; from < 10; from += 0.5) {
        for (double to = from; to < 11; to += 0.5) {
            const PolycurveData walked = Subcurve(view, from, to, Measure::Plane, 1e-9, {}),
                                found = index.Subcurve(view, from, to, 1e-9, {});
            EXPECT_EQ(found.points, walked.points) << from << " to " << to;
            EXPECT_EQ(found.partStarts, walked.partStarts) << from << " to " << to;
        }
    }
}

// Of a line that was recorded in steps below the tolerance, a stretch is no less than of any other.
TEST(DistanceIndex, StretchesKeepShortSteps) {
    PolycurveData data;
    data.StartPart();
    // The steps of 0.5 are half the tolerance of 1. From 2 to 8 there are 12 of them, hence 13
    // vertices.
    for (int i = 0; i <= 20; ++i) data.Add({0.5 * i, 0});
    const PolycurveData stretch = Subcurve(data.View(), 2, 8, Measure::Plane, 1, {});
    ASSERT_EQ(stretch.points.size(), 13u);
    EXPECT_EQ(stretch.points.front(), (WKSPoint{2, 0}));
    EXPECT_EQ(stretch.points.back(), (WKSPoint{8, 0}));
}

// Arcs that an edit leaves alone are not measured again.
TEST(DistancesAlong, KnowTheLengthAfterEachEdit) {
    std::vector<double> sweeps(150, 1.5);
    // The first pass measures directly and the second fills the store of curve lengths, so both
    // leave the arcs as they are. Only the later ones change, insert, remove and append arcs
    // against a filled store. The count stays above the 100 curves from which the store is used.
    const std::function<void()> edits[] = {
        [] {},
        [] {},
        [&] { sweeps[70] = 2; },
        [&] {
            sweeps.insert(sweeps.begin() + 9, {0.5, 0.7});
        },
        [&] { sweeps.erase(sweeps.begin() + 100, sweeps.begin() + 104); },
        [&] { sweeps.push_back(3); },
    };
    DistancesAlong distances;
    for (const auto& edit : edits) {
        edit();
        PolycurveData data;
        data.StartPart();
        data.Add({0, 0});
        for (size_t i = 0; i < sweeps.size(); ++i) {
            data.AddCurve(ArcOverChord(data.points.back(), {1.3 * static_cast<double>(i + 1), 0}, sweeps[i]));
        }
        // Without this the length of the first pass would be returned each time.
        distances.Forget(Measure::Plane);
        EXPECT_EQ(distances.Length(data.View(), Measure::Plane, {}), Length(data.View()));
    }
}

}  // namespace ZEPH
