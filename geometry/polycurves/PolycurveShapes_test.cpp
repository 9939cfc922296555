#include <gtest/gtest.h>

#include <cmath>

#include "geometry/formats/TestBytes.h"
#include "geometry/formats/TestGeometries.h"
#include "geometry/points/Envelope.h"
#include "geometry/polycurves/Polygon.h"
#include "geometry/polycurves/Polyline.h"
#include "spatialref/systems/TestReferences.h"

namespace ZEPH {

TEST(GeometryText, ComesBackAsItWas) {
    for (const char* text :
         {"POINT (1 2)", "POINT EMPTY", "POINT Z (1 2 3)", "MULTIPOINT M (1 2 3, 4 5 nan)", "LINESTRING (0 0, 1 1)",
          "MULTILINESTRING ZM ((0 0 1 2, 1 1 3 4), (5 5 5 5, 6 6 6 6.5))", "LINESTRING Z EMPTY",
          "POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0), (1 1, 2 1, 2 2, 1 1))",
          "MULTIPOLYGON (((0 0, 0 9, 9 9, 0 0), (1 2, 2 3, 1 3, 1 2)), ((20 0, 20 1, 21 1, 20 0)))", "POLYGON EMPTY"}) {
        EXPECT_EQ(ToText(FromText(text)), text);
    }
}

TEST(PolycurveShapes, BytesComeBackAndSurviveAnyCut) {
    const struct {
        const char* text;
        uint32_t exportFlags;
        ByteList bytes;
        // clang-format off
    } cases[] = {
        {"LINESTRING (1 5, 3 2)", 0, Bytes(3, 1., 2., 3., 5., 1, 2, 0, 1., 5., 3., 2.)},
        {"MULTILINESTRING Z ((1 5 7, 3 2 nan), (0 0 9, 1 1 8))", 0,
         Bytes(10, 0., 0., 3., 5., 2, 4, 0, 2, 1., 5., 3., 2., 0., 0., 1., 1., 7., 9., 7., kNoData, 9., 8.)},
        {"LINESTRING ZM (1 5 7 4, 3 2 9 6)", ShapeExportWithoutZs,
         Bytes(23, 1., 2., 3., 5., 1, 2, 0, 1., 5., 3., 2., 4., 6., 4., 6.)},
        {"POLYGON ((0 0, 0 1, 1 1, 0 0))", 0,
         Bytes(5, 0., 0., 1., 1., 1, 4, 0, 0., 0., 0., 1., 1., 1., 0., 0.)},
        {"POLYGON EMPTY", 0, Bytes(5, kNoValue, kNoValue, kNoValue, kNoValue, 0, 0)},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        const auto shape = Query<IZEPHShape3>(FromText(c.text));
        EXPECT_EQ(ShapeOf(*shape, c.exportFlags), c.bytes);

        PolyBase& back = *OwnPolycurve(shape.Get());
        ASSERT_EQ(ReadShapeOf(back, c.bytes), S_OK);
        EXPECT_EQ(ShapeOf(back), c.bytes);
        for (size_t cut = 0; cut < c.bytes.size(); ++cut) {
            EXPECT_EQ(ReadShapeOf(back, c.bytes, cut), E_INVALIDARG);
            EXPECT_EQ(back.IsEmpty(nullptr), E_POINTER);
            EXPECT_EQ(back.View().points.size(), 0);
        }
    }
}

TEST(PolycurveShapes, RefusesWhatIsDamaged) {
    const ByteList extent = Bytes(0., 0., 9., 9.), points = Bytes(0., 0., 1., 1., 2., 2., 3., 3.);
    const ByteList arc = Bytes(1, 1.5, 0.5, 0);
    const auto curves = [&](int start) {
        return Bytes(50 | ShapeHasCurves) + extent + Bytes(2, 4, 0, 2) + points + Bytes(1, start) + arc;
    };
    const struct {
        const char* name;
        ByteList bytes;
        HRESULT result;
    } cases[] = {
        {"a curve within a part", curves(2), S_OK},
        {"a curve from one part to the next", curves(1), E_INVALIDARG},
        {"a curve that starts at the last vertex", curves(3), E_INVALIDARG},
        {"an unknown kind of curve", Bytes(50 | ShapeHasCurves) + extent + Bytes(1, 4, 0) + points + Bytes(1, 0, 7, 0.),
         E_FAIL},
        {"cut off after the start of a curve",
         Bytes(50 | ShapeHasCurves) + extent + Bytes(1, 4, 0) + points + Bytes(2, 0) + arc + Bytes(2), E_INVALIDARG},
        {"parts that do not start at 0", Bytes(3) + extent + Bytes(1, 4, 1) + points, E_INVALIDARG},
        {"parts in no order", Bytes(3) + extent + Bytes(3, 4, 0, 3, 2) + points, E_INVALIDARG},
        {"points without a part", Bytes(3) + extent + Bytes(0, 4) + points, E_INVALIDARG},
        {"a count beyond the bytes", Bytes(3) + extent + Bytes(1, INT32_MAX, 0) + points, E_INVALIDARG},
        {"a single vertex", Bytes(3) + extent + Bytes(1, 1, 0) + points, GEOMETRY_E_NOT_A_GEOMETRY},
        {"a point", Bytes(1, 1., 2.), E_INVALIDARG},
    };
    for (const auto& c : cases) {
        const auto polyline = Create<Polyline>();
        EXPECT_EQ(ReadShapeOf(*polyline, c.bytes), c.result) << c.name;
    }
}

// Some writers leave the box at zero, or as it was before a change.
TEST(PolycurveShapes, BoxesAreThoseOfTheirPoints) {
    const auto line = Create<Polyline>();
    ASSERT_EQ(ReadShapeOf(*line, Bytes(3, 0., 0., 0., 0., 1, 2, 0, 1., 5., 3., 2.)), S_OK);
    EXPECT_EQ(line->Extent(), (WKSEnvelope{1, 2, 3, 5}));
}

// With an arc over the first segment, a part of one vertex, and IDs.
static ComPtr<PolyBase> Curved() {
    PolycurveData data{.attributes = kVertexM | kVertexID};
    data.StartPart();
    data.Add({0, 0}, {.m = 1, .id = 7});
    data.AddCurve(ArcThrough({0, 0}, {1, 1}, {2, 0}), {.m = 2, .id = 8});
    data.Add({5, 0}, {.m = 3});
    data.StartPart();
    data.Add({9, 9});
    return NewPolycurve(std::move(data), nullptr);
}

TEST(PolycurveShapes, CurvesAreKeptOrBecomeLines) {
    const auto polyline = Curved();
    const ByteList bytes = ShapeOf(*polyline);
    EXPECT_EQ(bytes.size(), 44u + 4 + 3 * (16 + 8 + 4) + 16 + 4 + 28);  // the single vertex is left out
    const auto back = Create<Polyline>();
    ASSERT_EQ(ReadShapeOf(*back, bytes), S_OK);
    EXPECT_EQ(ShapeOf(*back), bytes);
    EXPECT_EQ(ShapeOf(*back, ShapeExportStoredCurves), bytes);
    EXPECT_EQ(back->HasNonLinearSegments(nullptr), S_OK);
    int32_t offset = 0;
    EXPECT_EQ(back->QueryModifierOffset(ShapeHasCurves, &offset), S_OK);
    EXPECT_EQ(offset, 44 + 4 + 3 * 16 + 16 + 3 * 8);

    ASSERT_EQ(ReadShapeOf(*back, ShapeOf(*polyline, ShapeExportWithoutCurves)), S_OK);
    EXPECT_EQ(back->HasNonLinearSegments(nullptr), S_FALSE);
    EXPECT_NEAR(Length(back->View()), std::numbers::pi + 3, 0.01);
    EXPECT_EQ(polyline->HasNonLinearSegments(nullptr), S_OK);
}

TEST(PolycurveShapes, LentBuffersAreNeverWritten) {
    alignas(8) uint8_t room[512] = {};
    uint8_t* const buffer = room;  // one part start stands before the points, which makes them aligned
    const ByteList bytes = ShapeOf(*Query<IZEPHShape3>(FromText("LINESTRING Z (0 0 1, 4 0 2, 4 3 3)")));
    std::ranges::copy(bytes, buffer);
    const auto polyline = Create<Polyline>();
    int64_t read = 0;
    ASSERT_EQ(polyline->ReadShapeEx(ShapeImportKeepBuffer, std::ssize(bytes), buffer, &read), S_OK);
    EXPECT_EQ(static_cast<const void*>(polyline->View().points.data()), buffer + 48);
    EXPECT_EQ(Length(polyline->View()), 7);
    EXPECT_EQ(polyline->Move3D(1, 1, 1), S_OK);
    polyline->PutVertexAttributeAt(0, kVertexZ, 50);
    EXPECT_EQ(ToText(ComPtr<PolyBase>(polyline.Get())), "LINESTRING Z (1 1 50, 5 1 3, 5 4 4)");
    EXPECT_TRUE(std::ranges::equal(bytes, std::span(buffer, bytes.size())));

    // Heights are there again when the polyline is aware of them again.
    ASSERT_EQ(polyline->ReadShapeEx(ShapeImportKeepBuffer, std::ssize(bytes), buffer, &read), S_OK);
    for (const VARIANT_BOOL aware : {VARIANT_FALSE, VARIANT_TRUE}) EXPECT_EQ(polyline->PutZAware(aware), S_OK);
    EXPECT_EQ(ToText(ComPtr<PolyBase>(polyline.Get())), "LINESTRING Z (0 0 1, 4 0 2, 4 3 3)");

    // Parts that are handed out live without the buffer.
    ASSERT_EQ(polyline->ReadShapeEx(ShapeImportKeepBuffer, std::ssize(bytes), buffer, &read), S_OK);
    ComPtr<IGeometry> part;
    EXPECT_EQ(polyline->GetGeometry(0, part.Receive()), S_OK);
    EXPECT_EQ(Query<ITransform2D>(part)->Move(1, 1), S_OK);
    EXPECT_EQ(ToText(ComPtr<PolyBase>(polyline.Get())), "LINESTRING Z (1 1 1, 5 1 2, 5 4 3)");
    EXPECT_EQ(polyline->Move(1, 1), S_OK);
    EXPECT_EQ(ToText(ComPtr<PolyBase>(polyline.Get())), "LINESTRING Z (2 2 1, 6 2 2, 6 5 3)");
}

TEST(PolycurveShapes, StreamsKeepAllThatThereIs) {
    const auto polyline = Curved();
    const auto back = Create<Polyline>();
    ASSERT_EQ(LoadRecord(*back, RecordOf(*polyline)), S_OK);
    EXPECT_EQ(ShapeOf(*back), ShapeOf(*polyline));
    const ByteList bytes = RecordOf(*polyline);
    for (size_t cut = 1; cut < bytes.size(); ++cut) {
        EXPECT_TRUE(Failed(LoadRecord(*back, ByteList(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(cut)))));
        EXPECT_TRUE(ShapeOf(*back) == ShapeOf(*polyline)) << cut;  // as it was before
    }
    EXPECT_EQ(LoadRecord(*back, {}), S_FALSE);
}

// Well-known binary

TEST(PolycurveWkb, RingsTurnTheWayThatEachSideExpects) {
    const ByteList square = Bytes(5, 0., 0., 0., 1., 1., 1., 1., 0., 0., 0.),
                   opposite = Bytes(5, 0., 0., 1., 0., 1., 1., 0., 1., 0., 0.);
    const ByteList head{1}, bigHead{0};
    const char* const polygon = "POLYGON ((0 0, 0 1, 1 1, 1 0, 0 0))";
    const struct {
        const char* name;
        ByteList bytes;
        HRESULT result;
        const char* text;
    } cases[] = {
        {"counter-clockwise", head + Bytes(3, 1) + opposite, S_OK, polygon},
        {"clockwise, by a careless writer", head + Bytes(3, 1) + square, S_OK, polygon},
        {"big-endian", bigHead + BigEndian(3, 1, 5, 0., 0., 1., 0., 1., 1., 0., 1., 0., 0.), S_OK, polygon},
        {"several", head + Bytes(6, 2) + head + Bytes(3, 1) + opposite + head + Bytes(3, 1) + opposite, S_OK,
         "MULTIPOLYGON (((0 0, 0 1, 1 1, 1 0, 0 0)), ((0 0, 0 1, 1 1, 1 0, 0 0)))"},
        {"a line", head + Bytes(2, 2, 0., 0., 1., 1.), E_INVALIDARG, "POLYGON EMPTY"},
        {"of an empty envelope", WkbOf(*Create<Envelope>()), S_OK, "POLYGON EMPTY"},
        {"with heights", head + Bytes(1003, 1) + opposite, E_INVALIDARG, "POLYGON EMPTY"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto read = Create<Polygon>();
        uint32_t size = 0;
        EXPECT_EQ(read->ReadWkb(&size, c.bytes.data()), c.result);
        EXPECT_EQ(ToText(ComPtr<PolyBase>(read.Get())), c.text);
        if (c.result != S_OK) continue;
        EXPECT_EQ(size, c.bytes.size());
        const auto again = Create<Polygon>();
        EXPECT_EQ(again->ReadWkb(&size, WkbOf(*read).data()), S_OK);
        EXPECT_EQ(ToText(ComPtr<PolyBase>(again.Get())), c.text);
    }
}

TEST(PolycurveWkb, SizesAndOrder) {
    const struct {
        const char* text;
        uint32_t size;
    } cases[] = {
        {"LINESTRING EMPTY", 9},
        {"POLYGON EMPTY", 9},
        {"LINESTRING (0 0, 1 1)", 9 + 32},
        {"MULTILINESTRING ((0 0, 1 1), (2 2, 3 3))", 9 + 2 * (9 + 32)},
        {"POLYGON ((0 0, 0 9, 9 9, 0 0), (1 2, 2 3, 1 3, 1 2))", 9 + 2 * (4 + 64)},
    };
    for (const auto& c : cases) {
        const auto polycurve = FromText(c.text);
        Query<ITopologicalOperator2>(polycurve)->PutIsKnownSimple(VARIANT_TRUE);
        uint32_t size = 1;
        EXPECT_EQ(Query<IWkb>(polycurve)->QueryWkbSize(&size), S_OK);
        EXPECT_EQ(size, c.size) << c.text;
    }
    // The hole is stored first, and still written after its ring.
    const auto polygon = FromText("POLYGON ((1 2, 2 3, 1 3, 1 2), (0 0, 0 9, 9 9, 0 0))");
    uint32_t size = 0;
    EXPECT_EQ(Query<IWkb>(polygon)->QueryWkbSize(&size), GEOMETRY_E_NOT_SIMPLE);
    Query<ITopologicalOperator2>(polygon)->PutIsKnownSimple(VARIANT_TRUE);
    const auto back = Create<Polygon>();
    EXPECT_EQ(back->ReadWkb(&size, WkbOf(*Query<IWkb>(polygon)).data()), S_OK);
    EXPECT_EQ(ToText(ComPtr<PolyBase>(back.Get())), "POLYGON ((0 0, 0 9, 9 9, 0 0), (1 2, 2 3, 1 3, 1 2))");
}

TEST(PolycurveWkb, LinesInThePlaceOfArcsCutNoOthers) {
    const auto floor = FromText("POLYGON EMPTY", Reference(25832).Get()),
               pillar = FromText("POLYGON EMPTY", Reference(25832).Get());
    const double angle = 0.03;
    const WKSPoint center{5e5, 5e6}, beside = center + 7.7 * WKSPoint{std::cos(angle), std::sin(angle)};
    Check(Query<ISegmentCollection>(floor)->SetCircle(Create<Point>(center).Get(), 8));
    Check(Query<ISegmentCollection>(pillar)->SetCircle(Create<Point>(beside).Get(), 0.3));
    ComPtr<IGeometry> rest;
    Check(Query<ITopologicalOperator>(floor)->Difference(pillar.Get(), rest.Receive()));

    PolycurveData crescents{.areas = true};
    for (const double x : {0, 100}) {
        const WKSPoint from{x, 0}, to{x + 37, 0};
        crescents.StartPart();
        crescents.Add(from);
        crescents.AddCurve(ArcThrough(from, {x + 18.5, 0.5}, to), {});
        crescents.AddCurve(ArcThrough(to, {x + 18.5, 0.45}, from), {});
    }
    const auto apart = NewPolycurve(std::move(crescents), Reference(25832).Get());
    Check(apart->Simplify());

    PolycurveData discs{.areas = true};
    for (const double x : {0, 100}) {
        discs.StartPart();
        discs.Add({x, 0});
        discs.AddCurve(ArcThrough({x, 0}, {x + 5, 5}, {x + 10, 0}));
        discs.AddCurve(ArcThrough({x + 10, 0}, {x + 5, -5}, {x, -0.003}));
    }
    const auto open = NewPolycurve(std::move(discs), Reference(25832).Get());
    Check(open->PutIsKnownSimple(VARIANT_TRUE));

    const struct {
        const char* name;
        ComPtr<IWkb> areas;
    } cases[] = {
        {"a pillar that touches a round wall", Query<IWkb>(rest)},
        {"thin crescents far from each other", Query<IWkb>(apart)},
        {"discs that are not quite closed", Query<IWkb>(open)},
    };
    for (const auto& [name, areas] : cases) {
        const auto read = Create<Polygon>();
        Check(read->PutSpatialReference(Reference(25832).Get()));
        uint32_t size = 0;
        ASSERT_EQ(read->ReadWkb(&size, WkbOf(*areas).data()), S_OK) << name;
        VARIANT_BOOL isSimple = VARIANT_FALSE;
        Check(read->PutIsKnownSimple(VARIANT_FALSE));
        EXPECT_EQ(read->IsSimple(&isSimple), S_OK) << name;
        EXPECT_TRUE(isSimple) << name;
    }
}

}  // namespace ZEPH
