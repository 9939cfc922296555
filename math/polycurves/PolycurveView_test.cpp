/*
 * Checks that walking, viewing, reversing and copying a polycurve keep each curve and each M value
 * at its vertex. TextOf writes a polycurve as one line of text, so that a single comparison covers
 * the order, numbering, kind, ends and attributes of its segments. Mixed supplies the sample for
 * both tests.
 */
#include "math/polycurves/PolycurveView.h"

#include <gtest/gtest.h>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// A path with an arc in the middle, a part of one vertex, and another path that begins with an arc.
static PolycurveData Mixed() {
    // The parts start at vertices 0, 4 and 5, and the curves at 1 and 5. M counts up along the
    // paths, which shows whether values moved with their vertices.
    PolycurveData data{.attributes = kVertexM};
    data.StartPart();
    data.Add({0, 0}, {.m = 1});
    data.Add({1, 0}, {.m = 2});
    data.AddCurve(ArcThrough({1, 0}, {2, 1}, {3, 0}), {.m = 3});
    data.Add({4, 0}, {.m = 4});
    data.StartPart();
    data.Add({9, 9});
    data.StartPart();
    data.Add({5, 0}, {.m = 5});
    data.AddCurve(ArcThrough({5, 0}, {6, 1}, {7, 0}), {.m = 6});
    return data;
}

static std::string TextOf(const PolycurveView& view) {
    std::string text;
    for (const PolySegment& s : Segments(view)) {
        const SegmentAttributeBlock values = AttributesOf(view, s);
        text += std::to_string(s.part) + "." + std::to_string(s.index) + (s.IsLine() ? " line " : " arc ");
        for (const double number : {s.from.x, values.from.m, s.to.x, values.to.m}) {
            text += std::to_string(static_cast<int>(number)) + " ";
        }
        // Lines in the sample are 1 long, and its arcs are half circles of radius 1.
        const double length = VisitCore(s, {}, [](const auto& core) { return core.Length(); });
        EXPECT_DOUBLE_EQ(length, s.IsLine() ? 1 : std::numbers::pi);
        if (s.isLast) text += "| ";
    }
    return text;
}

TEST(PolycurveView, WalksLinesAndCurvesOfAllParts) {
    const PolycurveData data = Mixed();
    const PolycurveView view = data.View();
    EXPECT_EQ(TextOf(view), "0.0 line 0 1 1 2 0.1 arc 1 2 3 3 0.2 line 3 3 4 4 | 2.0 arc 5 5 7 6 | ");
    // The curve is recorded at vertex 5 but must be found at 0 here.
    EXPECT_EQ(TextOf(view.PartView(2)), "0.0 arc 5 5 7 6 | ");
    EXPECT_EQ(TextOf(Reversed(view, {}).View()),
              "0.0 arc 7 6 5 5 | 2.0 line 4 4 3 3 2.1 arc 3 3 1 2 2.2 line 1 2 0 1 | ");
    EXPECT_EQ(view.SegmentCount(), 4u);
    EXPECT_EQ(view.PartOfVertex(4), 1u);
    EXPECT_FALSE(SegmentAt(view, 2, 0).IsLine());
    // Vertex 2 starts the last segment of a part that ends before vertex 4.
    EXPECT_TRUE(SegmentFrom(view, 2).isLast);
}

TEST(PolycurveView, CopiesOfPartsKeepTheirCurves) {
    const PolycurveData data = Mixed();
    PolycurveData copy;
    // The part of one vertex comes along as part 0 but shows no segment, so the text begins with
    // part 1.
    copy.AppendParts(data.View(), 1, 3);
    // This source counts its curves with an offset, which the copy must turn into its own vertex
    // numbers.
    copy.Append(data.View().PartView(2));
    EXPECT_EQ(TextOf(copy.View()), "1.0 arc 5 5 7 6 | 2.0 arc 5 5 7 6 | ");
    copy.DropLastPart();
    EXPECT_EQ(TextOf(copy.View()), "1.0 arc 5 5 7 6 | ");
}

}  // namespace ZEPH
