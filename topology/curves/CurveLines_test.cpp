#include "topology/curves/CurveLines.h"

#include <gtest/gtest.h>

#include "math/polycurves/PolycurveMeasures.h"
#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologySimplify.h"
#include "spatialref/systems/TestReferences.h"
#include "topology/curves/CurveContacts.h"

namespace ZEPH::topology {

using ArcRing = std::vector<CircularArcCore>;

static PolycurveData RingOf(const ArcRing& arcs) {
    PolycurveData data{.areas = true};
    data.StartPart();
    data.Add(arcs[0].from);
    for (const CircularArcCore& arc : arcs) data.AddCurve(arc);
    return data;
}
static PolycurveData Disc(double x, double y, double radius) {
    return RingOf({FullCircle({x, y}, {x, y + radius}, false)});
}

TEST(CurveLines, AreFineOnlyWhereCurvesComeNear) {
    const struct {
        const char* name;
        PolycurveData first, second;
        size_t most;  // new vertices on both
    } cases[] = {
        {"far apart", Disc(0, 0, 1000), Disc(5000, 0, 1000), 30},
        {"circles that cross", Disc(0, 0, 1000), Disc(1000, 0, 1000), 50},
        {"circles that touch", Disc(0, 0, 1000), Disc(2000, 0, 1000), 150},
        {"a centimetre between them", Disc(0, 0, 1000), Disc(2000.01, 0, 1000), 150},
        {"a centimetre between them all round", Disc(0, 0, 1000), Disc(0, 0, 1000.01), 150},
        {"one circle twice", Disc(0, 0, 1000), Disc(0, 0, 1000), 30},
    };
    for (const auto& [name, first, second, most] : cases) {
        const Operand operands[] = {Operand(first.View()), Operand(second.View())};
        const CurveVertices vertices = DivideCurves({0, 0, 1e6, 0.001}, operands, {});
        EXPECT_LE(vertices[0].size() + vertices[1].size(), most) << name;
        EXPECT_GE(vertices[0].size(), 15u) << name;
    }
}

// It bends most at its ends, where even steps would stray by five times as much.
TEST(CurveLines, FollowAVeryFlatEllipse) {
    const EllipticArcCore lintel = ArcOfEllipse({{0, 0}, 10, 0.005, 0}, 0, std::numbers::pi);
    PolycurveData way;
    way.StartPart();
    way.Add(lintel.from);
    way.AddCurve(lintel);
    const Operand operand(way.View());
    const CurveVertices vertices = DivideCurves({0, 0, 1e6, 0.001}, {&operand, 1}, {}, 0.001);
    double before = 0;
    for (const CurveVertex& vertex : vertices[0]) {
        const LineCore line{lintel.PointAt(before), vertex.point};
        const WKSPoint middle = lintel.PointAt(std::midpoint(before, vertex.parameter));
        EXPECT_LE(line.Nearest(middle, ExtendNowhere, {}).distance, 0.001) << vertex.parameter;
        before = vertex.parameter;
    }
    EXPECT_GT(before, 0);
}

// The tangent there stands nearly upright on the lines that follow it.
TEST(CurveLines, TheSharpEndOfAFlatEllipseLiesOnIt) {
    const auto lineAlong = [](double sweep) {
        const EllipticArcCore arc = ArcOfEllipse({{0, 0}, 130, 0.14, 0}, 0.145, sweep);
        PolycurveData line;
        line.StartPart();
        line.Add(arc.from);
        line.AddCurve(arc);
        return line;
    };
    const PolycurveData whole = lineAlong(1.4), end = lineAlong(0.1);
    const operators::TopologyOverlay difference{Operation::Difference, GeometryDimension::Curves};
    EXPECT_TRUE(
        operators::OverlayOf(difference, Reference(25832).Get(), Operand(end.View()), Operand(whole.View())).IsEmpty());
}

// One corner lies ten centimetres from the circle, and the arcs there do not follow it.
TEST(CurveLines, ACornerBesideACircleIsNotCutOff) {
    const WKSPoint corner{955.3009, 295.2967}, other{519, 567};
    const PolycurveData circle = Disc(0, 0, 1000), parcel = RingOf({ArcThrough(corner, {767.0259, 479.1223}, other),
                                                                    ArcThrough(other, {776.3803, 494.1435}, corner)});
    const Operand operands[] = {Operand(circle.View()), Operand(parcel.View())};
    const operators::TopologyOverlay intersection{Operation::Intersection, GeometryDimension::Areas};
    const double both = Area(operators::UnionOf(operands, nullptr, 0).View()),
                 common = Area(operators::OverlayOf(intersection, nullptr, operands[0], operands[1]).View());
    EXPECT_NEAR(both + common, Area(circle.View()) + std::abs(Area(parcel.View())), 0.1);
}

// A road before and after a bend was drawn anew, which cross at a slight angle. What is new has to lie on the new one, or it
// could not be taken off that again.
TEST(CurveLines, PiecesOfABendThatAnotherOneCrossesSlowlyStayOnIt) {
    const auto lineOf = [](const CircularArcCore& arc) {
        PolycurveData line;
        line.StartPart();
        line.Add(arc.from);
        line.AddCurve(arc);
        return line;
    };
    const PolycurveData before = lineOf(
                            ArcThrough({500974, 5800420}, {501092.1441, 5800447.6936}, {501211.568, 5800469.209})),
                        after = lineOf(ArcThrough({500974.099, 5800420.011}, {501092.1765, 5800447.7449},
                                                  {501211.536, 5800469.304}));
    const auto reference = Reference(25832);
    const auto less = [&](const PolycurveData& a, const PolycurveData& b) {
        const operators::TopologyOverlay difference{Operation::Difference, GeometryDimension::Curves};
        return operators::OverlayOf(difference, reference.Get(), Operand(a.View()), Operand(b.View()));
    };
    const PolycurveData changed = less(after, before), unchanged = less(after, changed);
    EXPECT_NEAR(Length(changed.View()) + Length(unchanged.View()), Length(after.View()), 0.01);
}

// A field with two round borders, and the same drawn as lines, a millimetre aside. Between each line and its arc lie five
// centimetres, which end within the tolerance of a vertex.
TEST(CurveLines, SliversBetweenArcsAndTheirChordsAreNotLost) {
    const auto at = [](double x, double y) { return WKSPoint{500000 + x, 5600000 + y}; };
    const WKSPoint corners[] = {at(66.6131, 62.2335), at(68.0647, 2.2511), at(-68.0141, -3.4574),
                                at(-71.5913, 56.4359)};
    PolycurveData field{.areas = true}, lines{.areas = true};
    field.StartPart();
    field.Add(corners[0]);
    field.Add(corners[1]);
    field.AddCurve(ArcThrough(corners[1], at(0, 0), corners[2]));
    field.Add(corners[3]);
    field.AddCurve(ArcThrough(corners[3], at(-2.5148, 59.9473), corners[0]));
    lines.StartPart();
    for (const WKSPoint& p : {at(66.6138, 62.2325), at(68.0655, 2.25), at(34.0281, 1.2753), at(0.0007, -0.0011),
                              at(-34.014, -1.5791), at(-68.0134, -3.4585), at(-71.5906, 56.4348), at(-37.0601, 58.3436),
                              at(-2.5141, 59.9462), at(32.0448, 61.2425), at(66.6138, 62.2325)}) {
        lines.Add(p);
    }
    const auto reference = Reference(25832);
    const Operand first(lines.View(), true), second(field.View(), true);
    double sum = 0;
    for (const Operation operation : {Operation::Difference, Operation::Intersection}) {
        const operators::TopologyOverlay overlay{operation, GeometryDimension::Areas};
        sum += Area(operators::OverlayOf(overlay, reference.Get(), first, second).View());
    }
    EXPECT_NEAR(sum, Area(lines.View()), 0.3);
}

// Of corners that are hardly within the tolerance, not all become one with the arc. None may give it another radius.
TEST(CurveLines, ArcsKeepTheirShapeBesideCorners) {
    using Corners = std::vector<WKSPoint>;
    const struct {
        const char* name;
        double tolerance;
        Operation operation;
        std::array<WKSPoint, 4> field;  // an arc through three points, and a corner
        std::vector<Corners> others;
    } cases[] = {
        {"a corner outside of the arc",
         0.001,
         Operation::Difference,
         {{{-100, 0}, {0, 100}, {100, 0}, {0, -50}}},
         {{{22.9712, 97.3228}, {47.0665, 88.2323}, {68.0365, 73.2832}, {0, 0}}}},
        {"a corner that rounding parts from the end",
         0.0002,
         Operation::Difference,
         {{{-0.74, 5.09}, {-0.16, 6.08}, {0.49936, 7.00283}, {12.22, 5.69}}},
         {{{-0.77, 5.04}, {0.49924, 7.00298}, {19.45, 4.88}}}},
        {"corners on either side of the arc",
         0.001,
         Operation::Union,
         {{{7.37, 45.89}, {15.89, -21.9}, {7.372, -89.689}, {0.55, 181.09}}},
         {{{15.1601, -41.8984}, {6.1, -95.8}, {4.92, 66.64}}, {{15.159, -41.898}, {10.78, 121.01}, {4.92, 66.64}}}},
    };
    for (const auto& [name, tolerance, operation, field, others] : cases) {
        const auto reference = Reference(25832);
        Check(Query<ISpatialReferenceTolerance>(reference)->PutXYTolerance(tolerance));
        const CircularArcCore arc = ArcThrough(field[0], field[1], field[2]);
        std::vector<PolycurveData> areas{RingOf({arc})};
        areas[0].Add(field[3]);
        areas[0].Add(field[0]);
        for (const Corners& corners : others) {
            PolycurveData& area = areas.emplace_back(PolycurveData{.areas = true});
            area.StartPart();
            for (const WKSPoint& p : corners) area.Add(p);
            area.Add(corners[0]);
        }
        std::vector<Operand> operands;
        for (const PolycurveData& area : areas) operands.emplace_back(area.View(), true);
        const operators::TopologyOverlay overlay{operation, GeometryDimension::Areas, false, kVertexZ, kVertexZ};
        const PolycurveData result = operation == Operation::Union
                                         ? operators::UnionOf(operands, reference.Get(), 0)
                                         : operators::OverlayOf(overlay, reference.Get(), operands[0], operands[1]);
        for (const PolySegment& segment : Segments(result.View())) {
            if (segment.IsLine()) continue;
            const WKSPoint middle = std::get<CircularArcCore>(CoreOf(segment, {})).PointAt(0.5);
            EXPECT_NEAR(Distance(middle, arc.center), arc.radius, 2 * tolerance) << name;
        }
        EXPECT_TRUE(result.View().HasCurves()) << name;
    }
}

// Between two surveys of one road: a hundred metres by a millimetre. Its lines must not meet near the tips.
TEST(CurveLines, ASliverBetweenArcsIsSimple) {
    const WKSPoint start{0, 0}, end{100, 0};
    for (const double width : {0.0015, 0.015, 0.15}) {
        const PolycurveData sliver =
            RingOf({ArcThrough(start, {50, -6}, end), ArcThrough(end, {50, -6 - width}, start)});
        EXPECT_EQ(operators::TopologyValidateShape(sliver.View(), nullptr), NonSimpleReason::None) << width;
    }
}

// A tenth of a millimetre between them, and the tolerance is far below that.
TEST(CurveContacts, BezierCurvesBesideEachOtherHaveNone) {
    PolycurveData lines;
    for (const double lift : {0.0, 1e-4}) {
        const WKSPoint aside{0, lift};
        lines.StartPart();
        lines.Add(aside);
        lines.AddCurve(
            BezierCore{aside, WKSPoint{3000, 5000} + aside, WKSPoint{8000, 4000} + aside, WKSPoint{10000, 0} + aside});
    }
    EXPECT_TRUE(FindCurveContacts(lines.View(), 4e-6).empty());
}

// Half circles that run along each other at just the distance that is too near: each could be halved a million times.
TEST(CurveContacts, AreFoundInTimeBetweenNearlyEqualArcs) {
    PolycurveData lines;
    for (const double radius : {12.5, 12.5 + 0.7699e-9}) {
        lines.StartPart();
        lines.Add({-radius, 0});
        lines.AddCurve(ArcAbout({0, 0}, {-radius, 0}, {radius, 0}, false, false));
    }
    EXPECT_FALSE(FindCurveContacts(lines.View(), 1e-9).empty());
}

// A line and an arc over it, with hardly an angle between them. Lines would stay in the arc's place.
TEST(CurveContacts, AreNoneWhereLargeCurvesPart) {
    for (const double size : {1e5, 1e6, 1e7, 1e9}) {
        const WKSPoint start{0.317 * size, 0.171 * size}, end{0.943 * size, 0.552 * size};
        const WKSPoint above = Midpoint(start, end) + 0.003 * size * WKSPoint{-0.5, 0.8};
        PolycurveData lens = RingOf({ArcThrough(start, above, end)});
        lens.Add(start);
        EXPECT_TRUE(FindCurveContacts(lens.View(), 4e-6).empty()) << size;
    }
}

}  // namespace ZEPH::topology
