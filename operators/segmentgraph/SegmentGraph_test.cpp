#include "operators/segmentgraph/SegmentGraph.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "spatialref/systems/TestReferences.h"
#include "zeph/Collections.h"
#include "zeph/Containers.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

static ComPtr<IEnumGeometry> BagOf(std::initializer_list<const char*> texts) {
    const auto bag = NewGeometry(CLSID_GeometryBag, nullptr);
    for (const char* text : texts) {
        Check(RequiredInterface<IGeometryCollection>(bag)->AddGeometry(FromText(text).Get(), nullptr, nullptr));
    }
    return RequiredInterface<IEnumGeometry>(bag);
}

static ComPtr<IPoint> At(double x, double y) { return ComPtr<IPoint>(Create<Point>(WKSPoint{x, y})); }

// Two roads cross at (5, 0).
TEST(SegmentGraph, CursorsFollowAPoint) {
    const auto graph = Create<SegmentGraph>();
    ComPtr<ISegmentGraphCursor> cursor;
    EXPECT_EQ(graph->CreateCursor(At(0, 0).Get(), cursor.Receive()), GEOMETRY_E_EMPTY);
    ASSERT_EQ(graph->Load(BagOf({"LINESTRING Z (0 0 0, 2 0 2, 10 0 10)", "LINESTRING (5 -5, 5 5)"}).Get(), 0, 0), S_OK);
    ASSERT_EQ(graph->CreateCursor(At(1, 1).Get(), cursor.Receive()), S_OK);

    const struct {
        const char* name;
        WKSPoint to;
        bool finishes;  // a step that was left open
        HRESULT result;
        bool isComplete;
        const char* trace;
    } steps[] = {
        {"on the same edge", {1.5, 1}, false, S_OK, true, "LINESTRING Z (1 0 1, 1.5 0 1.5)"},
        {"nothing to finish", {1.5, 1}, true, GEOMETRY_E_CURSOR_NOT_MOVING, true, "LINESTRING Z (1 0 1, 1.5 0 1.5)"},
        {"to the next edge", {4, 1}, false, S_OK, true, "LINESTRING Z (1 0 1, 2 0 2, 4 0 4)"},
        {"a junction", {5, 4}, false, S_OK, false, "LINESTRING Z (1 0 1, 2 0 2, 5 0 5)"},
        {"round the corner", {5, 4}, true, S_OK, true, nullptr},
        {"back again: a junction", {3, 0}, false, S_OK, false, nullptr},
        {"as if nothing had been", {3, 0}, true, S_OK, true, "LINESTRING Z (1 0 1, 2 0 2, 3 0 3)"},
    };
    for (const auto& [name, to, finishes, result, isComplete, expected] : steps) {
        SCOPED_TRACE(name);
        VARIANT_BOOL complete = VARIANT_TRUE;
        const auto point = At(to.x, to.y);
        EXPECT_EQ(finishes ? cursor->FinishMoveTo(point.Get()) : cursor->MoveTo(point.Get(), &complete), result);
        EXPECT_EQ(complete != VARIANT_FALSE, isComplete);
        ComPtr<IPolyline> trace;
        EXPECT_EQ(cursor->GetTracePolyline(trace.Receive()), S_OK);
        if (expected) { EXPECT_EQ(ToText(trace), expected); }
    }
    graph->SetEmpty();
    EXPECT_EQ(cursor->RestartAt(At(0, 0).Get()), GEOMETRY_E_EMPTY);
}

TEST(SegmentGraph, TracesKeepTheHeightsOfARiser) {
    const auto graph = Create<SegmentGraph>();
    ComPtr<ISegmentGraphCursor> cursor;
    ComPtr<IPolyline> trace;
    VARIANT_BOOL isComplete = VARIANT_FALSE;
    Check(graph->Load(BagOf({"LINESTRING Z (0 0 0, 5 0 0, 5 0 3, 9 0 3)"}).Get(), 0, 0));
    Check(graph->CreateCursor(At(0, 0).Get(), cursor.Receive()));
    Check(cursor->MoveTo(At(8, 0).Get(), &isComplete));
    Check(cursor->GetTracePolyline(trace.Receive()));
    EXPECT_EQ(ToText(trace), "LINESTRING Z (0 0 0, 5 0 0, 5 0 3, 8 0 3)");
}

// Whoever follows the mouse has its position in the map's reference, and the roads may come from several sources.
TEST(SegmentGraph, TakesCoordinatesOfOtherReferences) {
    const auto map = Reference(32633), globe = Reference(4326);
    const auto first = FromText("LINESTRING (500000 5000000, 510000 5000000)", map.Get()),
               second = FromText("LINESTRING (510000 5000000, 510000 5010000)", map.Get());
    ASSERT_EQ(second->Project(globe.Get()), S_OK);
    const auto roads = NewGeometry(CLSID_GeometryBag, nullptr);
    const auto graph = Create<SegmentGraph>();
    for (const auto& road : {first, second}) {
        Check(RequiredInterface<IGeometryCollection>(roads)->AddGeometry(road.Get(), nullptr, nullptr));
    }
    ASSERT_EQ(graph->Load(RequiredInterface<IEnumGeometry>(roads).Get(), 0, 0), S_OK);
    ComPtr<ISegmentGraphCursor> cursor;
    const auto start = Create<Point>(WKSPoint{502000, 5000100}, map.Get()),
               mouse = Create<Point>(WKSPoint{510100, 5004000}, map.Get());
    ASSERT_EQ(graph->CreateCursor(start.Get(), cursor.Receive()), S_OK);
    ASSERT_EQ(mouse->Project(globe.Get()), S_OK);
    VARIANT_BOOL isComplete = VARIANT_FALSE;
    EXPECT_EQ(cursor->MoveTo(mouse.Get(), &isComplete), S_OK);
    ComPtr<IPolyline> trace;
    EXPECT_EQ(cursor->GetTracePolyline(trace.Receive()), S_OK);
    double length = 0;
    EXPECT_EQ(trace->Length(&length), S_OK);
    EXPECT_NEAR(length, 12000, 0.01);
}

TEST(SegmentGraph, FindsFreeEndsOfParts) {
    const auto graph = Create<SegmentGraph>();
    const auto routes = FromText("MULTILINESTRING ((0 0, 10 0), (10 0, 20 0), (5 0, 5 5))");
    ASSERT_EQ(graph->LoadPolycurve(routes.Get()), S_OK);
    const struct {
        WKSPoint from, to;
    } cases[] = {{{9, 0}, {5, 5}}, {{1, 0}, {0, 0}}, {{5, 1}, {5, 5}}, {{16, 0}, {20, 0}}};
    for (const auto& [from, to] : cases) {
        ComPtr<IPoint> snapped;
        ASSERT_EQ(graph->SnapToFreeEnd(At(from.x, from.y).Get(), snapped.Receive()), S_OK);
        EXPECT_EQ(PositionOf(snapped.Get()), to);
    }
}

TEST(SegmentGraph, WaysRoundACirclePassItsStart) {
    const auto halves = NewPolycurve({}, nullptr), whole = NewPolycurve({}, nullptr);
    PolycurveData data;
    data.StartPart();
    data.Add({10, 0});
    data.AddCurve(FullCircle({0, 0}, {10, 0}, true));
    whole->Become(data, PolyBase::Simplicity::Known);
    data = {};
    data.StartPart();
    data.Add({10, 0});
    data.AddCurve(ArcOfAngles({0, 0}, 10, 0, std::numbers::pi));
    data.AddCurve(ArcAbout({0, 0}, data.points.back(), {10, 0}, true, true));
    halves->Become(data, PolyBase::Simplicity::Known);
    for (const auto& circle : {whole, halves}) {
        for (double start = -3; start < 3; start += 0.5) {
            const auto graph = Create<SegmentGraph>();
            ASSERT_EQ(graph->LoadPolycurve(circle->This()), S_OK);
            const auto at = [](double angle) { return At(10 * std::cos(angle), 10 * std::sin(angle)); };
            ComPtr<ISegmentGraphCursor> cursor;
            ASSERT_EQ(graph->CreateCursor(at(start).Get(), cursor.Receive()), S_OK);
            for (const double angle : {0.75, 1.5, 2.5, 3.5, 4.5, 5.5, 6.0, 5.0, 4.0}) {  // nearly round, and back
                VARIANT_BOOL isComplete = VARIANT_FALSE;
                EXPECT_EQ(cursor->MoveTo(at(start + angle).Get(), &isComplete), S_OK);
                ComPtr<IPolyline> trace;
                EXPECT_EQ(cursor->GetTracePolyline(trace.Receive()), S_OK);
                double length = 0;
                EXPECT_EQ(trace->Length(&length), S_OK);
                EXPECT_NEAR(length, 10 * angle, 1e-12) << start;
            }
        }
    }
}

// The trace of a cursor that follows a point tells where routes meet.
TEST(SegmentGraph, RoutesMeetAtTheirEnds) {
    const struct {
        const char *name, *routes;
        bool isJunction;  // at (5, 0)
    } cases[] = {
        {"over a bridge", "MULTILINESTRING ((0 0, 5 0, 10 0), (5 -5, 5 0, 5 5))", false},
        {"a side road", "MULTILINESTRING ((0 0, 5 0, 10 0), (5 -5, 5 0))", true},
        {"a side road without a common vertex", "MULTILINESTRING ((0 0, 10 0), (5 -5, 5 0))", true},
        {"the start of a loop", "MULTILINESTRING ((0 0, 10 0), (5 0, 9 5, 1 5, 5 0))", true},
        {"a vertex given twice", "LINESTRING (0 0, 5 0, 5 0, 10 0)", false},
    };
    for (const auto& [name, routes, isJunction] : cases) {
        SCOPED_TRACE(name);
        const auto graph = Create<SegmentGraph>();
        ASSERT_EQ(graph->LoadPolycurve(FromText(routes).Get()), S_OK);
        ComPtr<ISegmentGraphCursor> cursor;
        ASSERT_EQ(graph->CreateCursor(At(1, 0).Get(), cursor.Receive()), S_OK);
        VARIANT_BOOL isComplete = VARIANT_FALSE;
        EXPECT_EQ(cursor->MoveTo(At(8, 0).Get(), &isComplete), S_OK);
        EXPECT_EQ(isComplete == VARIANT_FALSE, isJunction);
    }
}

}  // namespace ZEPH
