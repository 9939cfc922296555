/*
 * Runs the geometry operations against the active server and compares their answers with known
 * ones. The first test is a table of REST requests, matched against patterns; the others mostly
 * build references and geometries, call the server directly and look at the result code and at
 * what was handed back. Several look at the caller's own objects afterwards, which an operation
 * must leave as they were. Numbers are compared exactly where the result is plain arithmetic on a
 * map, and within a tolerance where they are measured on a globe.
 */
#include <gtest/gtest.h>

#include <functional>
#include <numbers>
#include <regex>

#include "service/framework/TestServer.h"
#include "geometry/formats/TestGeometries.h"
#include "service/framework/GeometryLists.h"
#include "zeph/Areas.h"
#include "zeph/Program.h"

namespace ZEPH {

// What the calls in examples/rest.sh leave out. The answers are regular expressions.
TEST(Operations, AnswerRest) {
    const auto server = ActiveServer();
    // The expected values follow from the units and shapes. A square with sides of 3.048 metres is
    // 10 feet wide, hence 100 square feet and a length of 40. A limit of 10 feet is 3.048 metres,
    // so a line of 6 metres gets one new vertex, at 3. A square of 10 with a courtyard of 2 has
    // the area 100 - 4 = 96, while the lengths add up, 40 + 8 = 48.
    const struct {
        const char16_t* operation;
        const char *request, *answer;
    } cases[] = {
        // Units
        {u"areasAndLengths",
         R"({"sr":3857,"lengthUnit":9002,"areaUnit":9002,"polygons":[{"rings":[[[0,0],[0,3.048],[3.048,3.048],[3.048,0],[0,0]]]}]})",
         R"(\{"areas":\[(100|99\.9999[0-9]*|100\.000[0-9]*)\],"lengths":\[(40|39\.9999[0-9]*|40\.000[0-9]*)\]\})"},
        {u"distance",
         R"({"sr":4326,"distanceUnit":9001,"geometry1":{"geometryType":"zephGeometryPoint","geometry":{"x":0,"y":0}},"geometry2":{"geometryType":"zephGeometryPoint","geometry":{"x":1,"y":0}}})",
         R"(.*Wrong unit type.*)"},
        {u"distance",
         R"({"sr":4326,"distanceUnit":9101,"geometry1":{"geometryType":"zephGeometryPoint","geometry":{"x":0,"y":0}},"geometry2":{"geometryType":"zephGeometryPoint","geometry":{"x":1,"y":0}}})",
         R"(\{"distance":0\.01745[0-9]*\})"},
        {u"distance",
         R"({"sr":4326,"geodesic":true,"distanceUnit":9036,"geometry1":{"geometryType":"zephGeometryPoint","geometry":{"x":0,"y":0}},"geometry2":{"geometryType":"zephGeometryPoint","geometry":{"x":1,"y":0}}})",
         R"(\{"distance":111\.319490793[0-9]*\})"},
        {u"distance",
         R"({"sr":4326,"geodesic":true,"geometry1":{"geometryType":"zephGeometryPoint","geometry":{"x":0,"y":0}},"geometry2":{"geometryType":"zephGeometryPolyline","geometry":{"paths":[]}}})",
         R"(.*"code":400.*empty geometry.*)"},

        {u"densify",
         R"({"sr":3857,"maxSegmentLength":10,"lengthUnit":9002,"geometries":{"geometryType":"zephGeometryPolyline","geometries":[{"paths":[[[0,0],[6,0]]]}]}})",
         R"(.*\[0,0\],\[3,0\],\[6,0\].*)"},

        // A small circle on the globe, which once became a square
        {u"areasAndLengths", R"({"sr":4326,"polygons":[{"curveRings":[[[0.001,0],{"a":[[0.001,0],[0,0],0,1]}]]}]})",
         R"(\{"areas":\[3\.1415[0-9]*e-06\].*)"},

        // The area between two parallels, whose lines are no geodesics
        {u"areasAndLengths",
         R"({"sr":4326,"calculationType":"preserveShape","polygons":[{"rings":[[[0,0],[0,60],[10,60],[10,0],[0,0]]]}]})",
         R"(\{"areas":\[6128248898531\.?[0-9]*\],"lengths":\[14979340\.562[0-9]*\]\})"},
        {u"reshape",
         R"({"sr":3857,"target":{"geometryType":"zephGeometryPolygon","geometry":{"rings":[[[0,0],[0,10],[10,10],[10,0],[0,0]]]}},"reshaper":{"paths":[[[9,4],[12,4],[12,6],[9,6]]]}})",
         R"(\{"geometryType":"zephGeometryPolygon","geometry":\{"rings":\[\[(\[(0|10|12),(0|4|6|10)\],?){9}\]\]\}\})"},
        {u"reshape",  // the second ring, though the line touches the first
         R"({"sr":3857,"target":{"geometryType":"zephGeometryPolygon","geometry":{"rings":[[[0,0],[0,10],[10,10],[10,0],[0,0]],[[20,0],[20,10],[30,10],[30,0],[20,0]]]}},"reshaper":{"paths":[[[10,5],[25,5],[25,15],[22,15],[22,8]]]}})",
         R"(.*\[20,5\],\[25,5\],\[25,10\].*)"},
        {u"reshape",  // what lies beyond takes its courtyard along
         R"({"sr":3857,"target":{"geometryType":"zephGeometryPolygon","geometry":{"rings":[[[0,0],[0,10],[10,10],[10,0],[0,0]],[[8,4],[9,4],[9,5],[8,5],[8,4]]]}},"reshaper":{"paths":[[[7,-1],[7,11]]]}})",
         R"(\{"geometryType":"zephGeometryPolygon","geometry":\{"rings":\[\[(\[(0|7),(0|10)\],?){5}\]\]\}\})"},
        {u"reshape",  // the courtyard and the other plot keep their heights
         R"({"sr":3857,"target":{"geometryType":"zephGeometryPolygon","geometry":{"hasZ":true,"rings":[[[0,0,5],[0,10,5],[10,10,5],[10,0,5],[0,0,5]],[[1,1,6],[2,1,6],[2,2,6],[1,1,6]],[[20,0,7],[20,1,7],[21,0,7],[20,0,7]]]}},"reshaper":{"hasZ":true,"paths":[[[7,-1,5],[7,11,5]]]}})",
         R"(\{"geometryType":"zephGeometryPolygon","geometry":\{"hasZ":true,"rings":\[(\[(\[[0-9]+,[0-9]+,[567]\],?)+\],?){3}\]\}\})"},
        {u"trimExtend",  // the second way needs no trimming, the third one lies beyond
         R"({"sr":3857,"polylines":[{"paths":[[[0,0],[80,0]],[[0,20],[40,20]],[[60,40],[70,40]]]}],"trimExtendTo":{"paths":[[[50,-50],[50,50]]]}})",
         R"(.*\{"paths":\[\[\[0,0\],\[50,0\]\],\[\[0,20\],\[40,20\]\]\]\}.*)"},
        {u"areasAndLengths",  // whichever way the rings run
         R"({"sr":3857,"polygons":[{"rings":[[[0,0],[10,0],[10,10],[0,10],[0,0]],[[2,2],[4,2],[4,4],[2,4],[2,2]]]}]})",
         R"(\{"areas":\[96\],"lengths":\[48\]\})"},

        // An ice field across the antimeridian, as archives write it
        {u"areasAndLengths",
         R"({"sr":4326,"calculationType":"geodesic","polygons":[{"rings":[[[179,74],[179,75],[179.5,75.6],[179.9,75.3],[-179.9,75],[-179.9,74],[179.9,73.8],[179.5,73.5],[179,74]]]}]})",
         R"(\{"areas":\[5800732049\.[0-9]*\],"lengths":\[477846\.78[0-9]*\]\})"},

        // What answers know by their order
        {u"project",
         R"({"inSR":3857,"outSR":3857,"geometries":{"geometryType":"zephGeometryMultipoint",)"
         R"("geometries":[{"points":[[3,3],[1,1],[2,2]]}]}})",
         R"(.*\[\[3,3\],\[1,1\],\[2,2\]\].*)"},
        {u"buffer",
         R"({"inSR":3857,"distances":[5],"geometries":{"geometryType":"zephGeometryPoint",)"
         R"("geometries":[{"x":null},{"x":9,"y":0}]}})",
         R"(.*\{"rings":\[\]\},\{"rings":\[\[.*)"},
        {u"labelPoints", R"({"sr":3857,"polygons":[{"rings":[]},{"rings":[[[0,0],[0,4],[4,4],[4,0],[0,0]]]}]})",
         R"(\{"labelPoints":\[\{"x":[^,]*,"y":[^,]*\},\{"x":2,"y":2\}\]\})"},

        // Missing and unfit parameters
        {u"offset", R"({"sr":3857,"offsetHow":"zephGeometryOffsetRounded","geometries":[]})",
         R"(.*Missing parameter: offsetDistance.*)"},
        {u"offset", R"({"sr":3857,"offsetDistance":null,"offsetHow":"zephGeometryOffsetRounded","geometries":[]})",
         R"(.*Missing parameter: offsetDistance.*)"},
        {u"generalize", R"({"sr":3857,"geometries":[]})", R"(.*Missing parameter: maxDeviation.*)"},
        {u"labelPoints", R"({"sr":3857,"polygons":{}})", R"(.*takes a list of geometries.*)"},
        {u"project",  // misspelt, and not the default one
         R"({"inSR":4267,"outSR":4326,"transformation":{"geoTransform":[{"wkid":1170}]},"geometries":[-75,40]})",
         R"(.*not a geotransformation.*)"},
        {u"densify", R"({"sr":3857,"geometries":[]})", R"(.*maxSegmentLength must be given.*)"},
        {u"densify", R"({"sr":3857,"maxSegmentLength":1,"geometries":[1,2]})", R"(.*not a polyline or polygon.*)"},
        {u"buffer", R"({"inSR":3857,"geometries":[]})", R"(.*At least one buffer distance.*)"},
        {u"convexHull",
         R"({"sr":3857,"geometries":{"geometryType":"zephGeometryEnvelope","geometries":[{"xmin":0,"ymin":0,"xmax":1,"ymax":1}]}})",
         R"(.*"0x80070057".*)"},
        {u"union", R"({"sr":3857,"geometries":{"geometryType":"zephGeometryPolygon","geometries":[]}})",
         R"(.*"code":400.*)"},
        {u"union",
         R"({"sr":3857,"geometries":{"geometryType":"zephGeometryEnvelope","geometries":[{"xmin":0,"ymin":0,"xmax":1,"ymax":1}]}})",
         R"(.*wrong kind of geometry.*)"},

        // Nothing to do
        {u"union", R"({"sr":3857,"geometries":[]})", R"(\{\})"},
    };
    // A case that fails does not stop the rest, so one run shows all the answers that differ.
    for (const auto& c : cases) {
        const std::string answer = Rest(*server, c.operation, c.request);
        // The pattern has to cover the whole answer, which is why cases that look for a fragment
        // begin and end with ".*". As the dot does not match a line break, such answers must come
        // in one line. Literal braces and brackets need a backslash.
        EXPECT_TRUE(std::regex_match(answer, std::regex(c.answer))) << c.request << "\n  " << answer;
    }
}

// The calls of a program get what requests get.
TEST(Operations, AreTheSameOnAllFaces) {
    // The same two points, 3 and 4 apart, go through the direct call, REST and SOAP, and each has
    // to answer 5.
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> reference;
    server->FindSRByWKID(nullptr, 3857, -1, VARIANT_TRUE, VARIANT_TRUE, reference.Receive());
    // Makes points without a reference of their own, so their coordinates count in the one passed
    // with the call.
    const auto point = [](double x, double y) {
        const auto p = CreateObject<IPoint>(CLSID_Point);
        p->PutCoords(x, y);
        return p;
    };
    double distance = 0;
    // With no unit given the distance comes in that of the map, and sqrt(9 + 16) is exactly 5, so
    // no tolerance is needed.
    EXPECT_EQ(server->GetDistance(reference.Get(), point(0, 0).Get(), point(3, 4).Get(), nullptr, &distance), S_OK);
    EXPECT_EQ(distance, 5);
    EXPECT_EQ(
        Rest(
            *server, u"distance",
            R"({"sr":3857,"geometry1":{"geometryType":"zephGeometryPoint","geometry":{"x":0,"y":0}},"geometry2":{"geometryType":"zephGeometryPoint","geometry":{"x":3,"y":4}}})"),
        R"({"distance":5})");
    // Looks for the result element only, since the text around it belongs to the protocol and not
    // to the operation.
    EXPECT_NE(
        Soap(*server,
             "<GetDistance><SpatialReference i:type='ProjectedCoordinateSystem'><WKID>3857</WKID></SpatialReference>"
             "<G1 i:type='PointN'><X>0</X><Y>0</Y></G1><G2 i:type='PointN'><X>3</X><Y>4</Y></G2></GetDistance>")
            .find("<Result>5</Result>"),
        std::string::npos);

    // The first point comes twice on purpose: a union holds it once, so three points leave two
    // vertices.
    const auto points = ListOf<IGeometryArray>({point(0, 0), point(1, 1), point(0, 0)});
    ComPtr<IGeometry> both;
    EXPECT_EQ(server->Union(reference.Get(), points.Get(), both.Receive()), S_OK);
    EXPECT_EQ(VertexCount(*both), 2);
    // The short form of a list of points: six numbers in a row are three pairs, the same points as
    // above.
    EXPECT_EQ(Rest(*server, u"union", R"({"sr":3857,"geometries":[0,0,1,1,0,0]})"),
              R"({"geometryType":"zephGeometryMultipoint","geometry":{"points":[[0,0],[1,1]]}})");
}

// Whatever they carry themselves.
TEST(Operations, TakeGeometriesInTheReferenceGiven) {
    // The line and the square carry one reference and the call names another, with quite different
    // coordinates for the same place. The operation has to take the numbers as they stand. If it
    // projected them first, the answer would no longer have the round coordinates expected below.
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> reference, another;
    server->FindSRByWKID(nullptr, 3857, -1, VARIANT_TRUE, VARIANT_TRUE, reference.Receive());
    server->FindSRByWKID(nullptr, 32633, -1, VARIANT_TRUE, VARIANT_TRUE, another.Receive());
    const auto lines = ListOf<IGeometryArray>({FromText("LINESTRING (0 0, 4 0)", another.Get())});
    const auto square = FromText("POLYGON ((1 -1, 1 1, 9 1, 9 -1, 1 -1))", another.Get());
    Simplify(*square, another.Get());
    ComPtr<IGeometryArray> shared;
    EXPECT_EQ(server->Intersect(reference.Get(), lines.Get(), square.Get(), shared.Receive()), S_OK);
    // The line runs from 0 to 4 and the square from 1 to 9, so they share the part from 1 to 4.
    EXPECT_EQ(ToText(ElementsOf(*shared)[0]), "LINESTRING (1 0, 4 0)");
}

// Other geometries of the program may have it too.
TEST(Operations, LeaveTheCallersReferenceAsItIs) {
    // A new unknown system has no grid for its coordinates. An operation that needs one must set
    // it on a copy, because setting it on the reference passed in would change all geometries that
    // share that object.
    const auto server = ActiveServer();
    const auto reference = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    ISpatialReference* const given = reference.Get();
    // One square serves all the calls. It is put into two lists because the operations differ in
    // the type of array they take.
    const Geometries squares{FromText("POLYGON ((0 0, 0 10, 10 10, 10 0, 0 0))")};
    const auto shapes = ListOf<IGeometryArray>(squares);
    const auto polygons = ListOf<IPolygonArray>(squares);
    // Begins and ends on the right side of the square, so that AutoComplete has an area to close.
    const auto lines = ListOf<IPolylineArray>({FromText("LINESTRING (10 2, 15 2, 15 8, 10 8)")});
    const auto distances = ListOf(std::vector<double>{1});
    ComPtr<IGeometryArray> results;
    ComPtr<IPolygonArray> completed;
    ComPtr<IDoubleArray> areas, lengths;
    double distance = 0;
    // The functions hold references to the variables above, and several write to the same result.
    // That does no harm here, as only the result code and the reference are looked at.
    const std::function<HRESULT()> calls[] = {
        [&] { return server->AutoComplete(given, polygons.Get(), lines.Get(), completed.Receive()); },
        [&] {
            return server->Buffer(given, given, given, distances.Get(), nullptr, VARIANT_TRUE, shapes.Get(),
                                  results.Receive());
        },
        [&] { return server->GetAreasAndLengths(given, polygons.Get(), areas.Receive(), lengths.Receive()); },
        [&] { return server->GetDistance(given, squares[0].Get(), squares[0].Get(), nullptr, &distance); },
        [&] { return server->Simplify(given, shapes.Get(), results.Receive()); },
    };
    for (const auto& call : calls) {
        EXPECT_EQ(call(), S_OK);
        // Starts as true, so that a query which fails and leaves the variable alone shows up as an
        // error instead of passing.
        VARIANT_BOOL hasGrid = VARIANT_TRUE;
        reference->HasXYPrecision(&hasGrid);
        // The difference of the pointers is the index of the call in the array, which tells in the
        // message which one changed the reference. As they all share it, a change made by one call
        // also shows in those after it.
        EXPECT_EQ(hasGrid, VARIANT_FALSE) << &call - calls;
    }
}

// An operation that works in the plane may have to drop heights, but must do so on its own copy.
// What matters here is the point handed in, read again after the call, so the hull itself is not
// examined.
TEST(Operations, LeaveTheCallersPointsTheirHeights) {
    const auto server = ActiveServer();
    const auto reference = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    const auto fix = FromText("POINT Z (1 2 3)");
    ComPtr<IGeometry> hull;
    EXPECT_EQ(server->ConvexHull(reference.Get(), ListOf<IGeometryArray>({fix}).Get(), hull.Receive()), S_OK);
    EXPECT_EQ(ToText(fix), "POINT Z (1 2 3)");
}

// A null reference has to fail with words that tell a caller what to pass instead. Two operations
// stand for those that take their geometries in different ways, one as a list and one singly.
TEST(Operations, SayWhatToPassInPlaceOfNoReference) {
    const auto server = ActiveServer();
    const auto point = FromText("POINT (0 0)");
    ComPtr<IGeometry> hull;
    double distance = 0;
    const std::function<HRESULT()> calls[] = {
        [&] { return server->ConvexHull(nullptr, ListOf<IGeometryArray>({point}).Get(), hull.Receive()); },
        [&] { return server->GetDistance(nullptr, point.Get(), point.Get(), nullptr, &distance); },
    };
    for (const auto& call : calls) {
        const std::string words = WhatFailed(call());
        // Looks for the advice alone, so the rest of the message may change. The whole message is
        // printed if the advice is not in it.
        EXPECT_NE(words.find("pass a new UnknownCoordinateSystem"), words.npos) << words;
    }
}

// The missing element comes second, so the call has one result to keep before it fails. The test
// expects both: the failure code, and the arrays with what was measured up to there.
TEST(Operations, MeasureUpToAnElementThatIsMissing) {
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> feet;
    server->FindSRByWKID(nullptr, 2263, -1, VARIANT_TRUE, VARIANT_TRUE, feet.Receive());
    const auto polygons = CreateObject<IPolygonArray>(CLSID_PolygonArray);
    // A square of 10 by 10 in the unit of the map, hence an area of 100 and a length of 40.
    const auto square =
        FromText("POLYGON ((1000000 200000, 1000000 200010, 1000010 200010, 1000010 200000, 1000000 200000))");
    polygons->Add(Query<IPolygon>(square).Get());
    polygons->Add(nullptr);
    ComPtr<IDoubleArray> areas, lengths;
    EXPECT_EQ(server->GetAreasAndLengths(feet.Get(), polygons.Get(), areas.Receive(), lengths.Receive()), E_FAIL);
    // Compares the whole list, so it also proves that no zero or other filler was added for the
    // missing element.
    EXPECT_EQ(NumbersIn(*areas), std::vector<double>{100});
    EXPECT_EQ(NumbersIn(*lengths), std::vector<double>{40});
    // In the unit of the map, which shows lengths nearly truly there.
    server->GetAreasAndLengthsPreserveShape(feet.Get(), polygons.Get(), nullptr, nullptr, AreaUnitCode::None,
                                            areas.Receive(), lengths.Receive());
    // Measured on the globe, the values differ a little from those of the flat map, which the
    // tolerance of 0.1 allows for. A result in metres would be far off, at about 9.3.
    EXPECT_NEAR(NumbersIn(*areas)[0], 100, 0.1);
    EXPECT_NEAR(NumbersIn(*lengths)[0], 40, 0.1);
}

// A circle made of a true arc must be measured as a circle, not as a polygon through a few of its
// points.
TEST(Operations, KeepTheShapeOfArcsInAreasAndLengths) {
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> map;
    server->FindSRByWKID(nullptr, 25832, -1, VARIANT_TRUE, VARIANT_TRUE, map.Receive());
    // The disc starts as an empty polygon in the reference of the map and gets its one arc below.
    // Its centre lies at an easting of 500000, on the central meridian, where the scale is known
    // exactly.
    const auto disc = FromText("POLYGON EMPTY", map.Get()), center = FromText("POINT (500000 5934000)");
    // Stops the test on failure, since the measurements of an empty disc would only hide the
    // cause.
    ASSERT_EQ(Query<ISegmentCollection>(disc)->SetCircle(Query<IPoint>(center).Get(), 100), S_OK);
    const auto polygons = CreateObject<IPolygonArray>(CLSID_PolygonArray);
    polygons->Add(Query<IPolygon>(disc).Get());
    ComPtr<IDoubleArray> areas, lengths;
    ASSERT_EQ(server->GetAreasAndLengthsPreserveShape(map.Get(), polygons.Get(), nullptr, nullptr, AreaUnitCode::None,
                                                      areas.Receive(), lengths.Receive()),
              S_OK);
    // 100 on the map are about 100.04 metres on the globe, which makes the area about 31441
    // instead of 31416. The tolerance of 0.01 is far below that difference, so a result without
    // the scale fails.
    const double radius = 100 / 0.9996;  // by the scale of the map on its central meridian
    EXPECT_NEAR(NumbersIn(*areas)[0], std::numbers::pi * radius * radius, 0.01);
    EXPECT_NEAR(NumbersIn(*lengths)[0], 2 * std::numbers::pi * radius, 1e-4);
}

// The map is centred on 150 degrees east, so the polygon reaches from about 178.7 to 181.4 degrees
// and its upper and lower sides cross the antimeridian. Taken by their longitudes alone, those
// sides would seem to run almost all the way around the globe and would be filled with vertices.
TEST(Operations, DensifyingAlongTheGlobeAddsNothingWhereLongitudesJump) {
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> pacific;
    server->FindSRByWKID(nullptr, 3832, -1, VARIANT_TRUE, VARIANT_TRUE, pacific.Receive());
    const auto zone = FromText("POLYGON ((32e5 -52e5, 32e5 -50e5, 35e5 -50e5, 35e5 -52e5, 32e5 -52e5))");
    ComPtr<IGeometryArray> densified;
    ASSERT_EQ(
        server->DensifyGeodesic(pacific.Get(), ListOf<IGeometryArray>({zone}).Get(), 1e6, nullptr, densified.Receive()),
        S_OK);
    int32_t count = 0;
    Check(Query<IPointCollection>(ElementsOf(*densified)[0])->PointCount(&count));
    // The sides are 300 and 200 kilometres long on the map, well below the limit of 1000, so the
    // four corners and the closing point are all there should be.
    EXPECT_EQ(count, 5);
}

// Lengths must follow the radius of the system given, not that of the Earth. The sphere has a
// flattening of 0, so an arc on it can be worked out directly.
TEST(Operations, OtherBodiesHaveTheirOwnSize) {
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> moon;
    Check(server->Environment().CreateSpatialReferenceFromText(
        u"GEOGCS[\"Moon\",DATUM[\"Moon\",SPHEROID[\"Moon\",1737400.0,0.0]],PRIMEM[\"Reference\",0.0],"
        u"UNIT[\"Degree\",0.0174532925199433]]",
        moon.Receive()));
    ComPtr<IUnit> kilometre;
    Check(server->Environment().CreateUnit(9036, kilometre.Receive()));
    const auto lines = CreateObject<IPolylineArray>(CLSID_PolylineArray);
    lines->Add(Query<IPolyline>(FromText("LINESTRING (10 0, 12 0)", moon.Get())).Get());
    ComPtr<IDoubleArray> lengths;
    ASSERT_EQ(server->GetLengths2(moon.Get(), lines.Get(), kilometre.Get(), lengths.Receive()), S_OK);
    // Two degrees along the equator are 2 * pi / 180 = pi / 90 of the radius, about 60.647
    // kilometres. On the Earth the same line would measure more than 222.
    EXPECT_NEAR(NumbersIn(*lengths)[0], 1737.4 * std::numbers::pi / 90, 1e-6);
}

// An envelope that was created but not filled must count like none at all, and not as an area in
// which no shift applies.
TEST(Operations, AnEmptyExtentChangesNoShift) {
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> from, to;
    server->FindSRByWKID(nullptr, 4267, -1, VARIANT_TRUE, VARIANT_TRUE, from.Receive());
    server->FindSRByWKID(nullptr, 4326, -1, VARIANT_TRUE, VARIANT_TRUE, to.Receive());
    // Names no transformation, so the choice is left to the server, which is where an extent could
    // make a difference. The point is made anew for each call, so one run cannot influence the
    // next.
    const auto projected = [&](IEnvelope* extent) {
        const auto points = ListOf<IGeometryArray>({FromText("POINT (-100 40)")});
        ComPtr<IGeometryArray> result;
        EXPECT_EQ(server->Project(from.Get(), to.Get(), TransformDirection::Forward, nullptr, extent, points.Get(),
                                  result.Receive()),
                  S_OK);
        return ToText(ElementsOf(*result)[0]);
    };
    // Makes sure that there is a shift at all. Without this the comparison below would also hold
    // if neither call moved the point.
    EXPECT_NE(projected(nullptr), "POINT (-100 40)");
    EXPECT_EQ(projected(CreateObject<IEnvelope>(CLSID_Envelope).Get()), projected(nullptr));
}

// The geodesic between the ends of this pipeline runs 300 metres beside it.
TEST(Operations, BufferALongSideWhereItLiesOnItsMap) {
    // The zone has to follow the line as drawn on the map, not the geodesic between its ends.
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> map;
    server->FindSRByWKID(nullptr, 25832, -1, VARIANT_TRUE, VARIANT_TRUE, map.Receive());
    ComPtr<IUnit> metre;
    Check(server->Environment().CreateUnit(9001, metre.Receive()));
    ComPtr<IGeometryArray> zones;
    // A line of 100 kilometres along one northing, with a distance of 500 metres.
    ASSERT_EQ(
        server->BufferGeodesic(map.Get(), nullptr, ListOf({500}).Get(), -1, metre.Get(), VARIANT_FALSE,
                               ListOf<IGeometryArray>({FromText("LINESTRING (400000 6300000, 500000 6300000)")}).Get(),
                               zones.Receive()),
        S_OK);
    const auto zone = RequiredInterface<IRelationalOperator>(ElementsOf(*zones)[0]);
    // Pairs of places 10 metres inside and outside the edge, on both sides of the middle of the
    // line. Around the geodesic the edges would lie some 800 metres away on one side and 200 on
    // the other, so a place on each side would give the wrong answer.
    const struct {
        const char* place;
        bool isInside;
    } cases[] = {{"POINT (450000 6299490)", false},
                 {"POINT (450000 6299510)", true},
                 {"POINT (450000 6300490)", true},
                 {"POINT (450000 6300510)", false}};
    for (const auto& [place, isInside] : cases) {
        // Set again for each place, so that no answer is carried over from the one before.
        VARIANT_BOOL contains = VARIANT_FALSE;
        Check(zone->Contains(FromText(place).Get(), &contains));
        EXPECT_EQ(contains != VARIANT_FALSE, isInside) << place;
    }
}

// A transformation given explicitly does not make up for a target without a definition. The call
// must refuse it as a bad argument instead of handing back coordinates in an undefined system.
TEST(Operations, RefuseATransformationToASystemWithoutADefinition) {
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> known;
    ComPtr<ITransformation> shift;
    Check(server->Environment().CreateSpatialReference(4326, known.Receive()));
    Check(server->Environment().CreateGeoTransformation(1314, shift.Receive()));
    const auto points = ListOf<IGeometryArray>({FromText("POINT (8 50)")});
    // Both classes can be created blank, and each has to be refused.
    for (const GUID& system : {CLSID_GeographicCoordinateSystem, CLSID_ProjectedCoordinateSystem}) {
        ComPtr<IGeometryArray> projected;
        EXPECT_EQ(server->Project(known.Get(), CreateObject<ISpatialReference>(system).Get(),
                                  TransformDirection::Forward, shift.Get(), nullptr, points.Get(), projected.Receive()),
                  E_INVALIDARG);
    }
}

// Two squares side by side, of which each operation concerns only the first, so the answers also
// show what becomes of the other.
TEST(Operations, DivideAndCompletePolygons) {
    const auto server = ActiveServer();
    ComPtr<ISpatialReference> reference;
    server->FindSRByWKID(nullptr, 3857, -1, VARIANT_TRUE, VARIANT_TRUE, reference.Receive());
    // Makes new squares at each call, so that AutoComplete does not start from polygons which Cut
    // has had in hand.
    const auto squares = [&] {
        Geometries polygons{FromText("POLYGON ((0 0, 0 10, 10 10, 10 0, 0 0))"),
                            FromText("POLYGON ((20 0, 20 10, 30 10, 30 0, 20 0))")};
        Simplify(polygons, reference.Get());
        return polygons;
    };
    // Keeps the order of the polygons, which the comparisons below depend on.
    const auto areasOf = [](const Geometries& polygons) {
        std::vector<double> areas(polygons.size());
        for (size_t i = 0; i < areas.size(); ++i) Query<IArea>(polygons[i])->GetArea(&areas[i]);
        return areas;
    };

    // The second square is not divided, and stays whole.
    ComPtr<IIntegerList> indexes;
    ComPtr<IGeometryArray> pieces;
    // Runs along x = 5, through the middle of the first square and past the second, which begins
    // at 20. It reaches beyond the square at both ends and so divides it completely.
    const auto cutter = Query<IPolyline>(FromText("LINESTRING (5 -5, 5 15)"));
    ASSERT_EQ(server->Cut(reference.Get(), ListOf<IGeometryArray>(squares()).Get(), cutter.Get(), indexes.Receive(),
                          pieces.Receive()),
              S_OK);
    EXPECT_EQ(areasOf(ElementsOf(*pieces)), (std::vector<double>{50, 50, 100}));
    std::vector<int32_t> targets(3);
    for (int32_t i = 0; i < 3; ++i) indexes->GetElement(i, &targets[i]);
    // For each piece the index of the square it came from: the two halves belong to square 0, the
    // undivided one to square 1. The lists run in step, so entry i speaks of piece i.
    EXPECT_EQ(targets, (std::vector<int32_t>{0, 0, 1}));

    ComPtr<IPolygonArray> completed;
    // With the right side of the first square at x = 10 this line encloses an area 5 wide and 6
    // high, hence 30.
    const auto lines = ListOf<IPolylineArray>({FromText("LINESTRING (10 2, 15 2, 15 8, 10 8)")});
    EXPECT_EQ(
        server->AutoComplete(reference.Get(), ListOf<IPolygonArray>(squares()).Get(), lines.Get(), completed.Receive()),
        S_OK);
    // One value only: the answer holds the new polygon and does not repeat the squares it was
    // built against.
    EXPECT_EQ(areasOf(ElementsOf(*completed)), (std::vector<double>{30}));
}

}  // namespace ZEPH
