/*
 * Runs GeoJSON through the converter object in both directions and compares whole texts.
 * CodeAndText turns GeoJSON into one string of the reference's code and the shape, or into the
 * number of a failure, and Write goes the other way. Where no text is spelled out, a second write
 * of a plainer geometry says what to expect. The test of refused geometries puts an open object
 * around the call, to see that the writer can go on.
 */
#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "serialize/json/TestJson.h"
#include "zeph/Collections.h"
#include "zeph/Errors.h"
#include "zeph/Program.h"

namespace ZEPH {

// A new converter for each call, so that the settings of one case cannot reach the next.
static ComPtr<IGeoJSONConverterGeometry> NewConverter() {
    return CreateObject<IGeoJSONConverterGeometry>(CLSID_JSONConverterGeometry);
}

// A failure gives its result alone, as an unsigned number with no shape after it. A point [1,2]
// without a "crs" gives "4326 POINT (1 2)".
static std::string CodeAndText(const std::string& text, GeometryTypeCode type = kAnyGeometryType) {
    ComPtr<IGeometry> geometry;
    const HRESULT result = NewConverter()->GeoJSONToGeometry(ReaderOver(text).Get(), 0, type, geometry.Receive());
    if (Failed(result)) return std::to_string(static_cast<uint32_t>(result));
    ComPtr<ISpatialReference> reference;
    geometry->GetSpatialReference(reference.Receive());
    // Stays 0 when the geometry has no reference. That is how a "crs" of null is told from a
    // missing one, which gives 4326.
    int32_t code = 0;
    if (reference) reference->GetFactoryCode(&code);
    return std::to_string(code) + " " + ToText(geometry);
}

// The name is null because the geometry is the whole text. A failed call comes back as its number,
// which the last check of SpatialReferences counts on.
static std::string Write(const ComPtr<IGeometry>& geometry) {
    return TextOf(
        [&](IJSONWriter* writer) { return NewConverter()->GeometryToGeoJSON(writer, nullptr, 0, geometry.Get()); });
}

// Exterior rings run clockwise here and counter-clockwise there.
TEST(GeoJson, Geometries) {
    // Each row holds for both directions. The exterior ring 0 0, 0 9, 9 9, 9 0 is written from the
    // same first corner the other way round, as [0,0], [9,0], [9,9], [0,9], and the hole turns
    // likewise.
    const struct {
        const char *geometry, *text;
    } cases[] = {
        {"POINT (1.5 2)", R"({"type":"Point","coordinates":[1.5,2]})"},
        {"POINT EMPTY", R"({"type":"Point","coordinates":[]})"},
        {"MULTIPOINT Z (1 2 3, 4 5 6)", R"({"type":"MultiPoint","coordinates":[[1,2,3],[4,5,6]]})"},
        {"LINESTRING (0 0, 1 2)", R"({"type":"LineString","coordinates":[[0,0],[1,2]]})"},
        {"MULTILINESTRING ((0 0, 1 2), (3 4, 5 6))",
         R"({"type":"MultiLineString","coordinates":[[[0,0],[1,2]],[[3,4],[5,6]]]})"},
        {"POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0), (1 1, 2 1, 2 2, 1 1))",
         R"({"type":"Polygon","coordinates":[[[0,0],[9,0],[9,9],[0,9],[0,0]],[[1,1],[2,2],[2,1],[1,1]]]})"},
        {"MULTIPOLYGON (((0 0, 0 1, 1 1, 0 0)), ((5 5, 5 6, 6 6, 5 5)))",
         R"({"type":"MultiPolygon","coordinates":[[[[0,0],[1,1],[0,1],[0,0]]],[[[5,5],[6,6],[5,6],[5,5]]]]})"},
        {"POLYGON EMPTY", R"({"type":"Polygon","coordinates":[]})"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Write(FromText(c.geometry)), c.text);
        EXPECT_EQ(CodeAndText(c.text), std::string("4326 ") + c.geometry);
    }
}

// Two fields that run different ways, and a lake that runs as its park does.
TEST(GeoJson, RingsThatAProgramHasDrawnKeepTheirLand) {
    // By direction alone the second field, which runs counter-clockwise, would be a hole, and the
    // lake a second piece of land.
    for (const char* const rings : {"POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0), (20 0, 29 0, 29 9, 20 9, 20 0))",
                                    "POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0), (1 1, 1 2, 2 2, 2 1, 1 1))"}) {
        const auto drawn = FromText(rings), simple = FromText(rings);
        // Neither copy may count as simple already, or the directions of the rings could be taken
        // at their word.
        Query<ITopologicalOperator2>(drawn)->PutIsKnownSimple(VARIANT_FALSE);
        Query<ITopologicalOperator2>(simple)->PutIsKnownSimple(VARIANT_FALSE);
        Query<ITopologicalOperator>(simple)->Simplify();
        EXPECT_EQ(Write(drawn), Write(simple));
    }
}

// Others read no ring of fewer than four positions, and none that is open.
TEST(GeoJson, RingsAreWhole) {
    // The open triangle has three positions and gets a fourth by closing. The ring 0 0, 0 1, 0 0
    // is closed but has only three, and goes. A multipolygon that loses a ring this way and keeps
    // one is written as a Polygon.
    const struct {
        const char *drawn, *sameAs;
    } cases[] = {
        {"POLYGON ((0 0, 0 1, 1 1))", "POLYGON ((0 0, 0 1, 1 1, 0 0))"},
        {"POLYGON ((0 0, 0 1, 0 0))", "POLYGON EMPTY"},
        {"MULTIPOLYGON (((5 5, 5 6, 5 5)), ((0 0, 0 1, 1 1, 0 0)))", "POLYGON ((0 0, 0 1, 1 1, 0 0))"},
    };
    for (const auto& c : cases) EXPECT_EQ(Write(FromText(c.drawn)), Write(FromText(c.sameAs))) << c.drawn;
}

TEST(GeoJson, LeavesOutPartsAndVerticesWithoutCoordinates) {
    for (const auto& [text, part] :
         {std::pair{"LINESTRING (0 0, 1 2)", CLSID_Path}, std::pair{"POLYGON ((0 0, 0 1, 1 1, 0 0))", CLSID_Ring}}) {
        const auto geometry = FromText(text);
        const std::string whole = Write(geometry);
        // If nothing were added, the comparison below would hold without testing anything.
        ASSERT_EQ(
            Query<IGeometryCollection>(geometry)->AddGeometry(CreateObject<IGeometry>(part).Get(), nullptr, nullptr),
            S_OK);
        EXPECT_EQ(Write(geometry), whole);
    }
    // The vertex whose x is no number goes, and its neighbours are joined.
    EXPECT_EQ(Write(FromText("LINESTRING (0 0, nan 1, 1 2)")), Write(FromText("LINESTRING (0 0, 1 2)")));
}

TEST(GeoJson, LeavesOutHeightsThatAGeometryIsNotAwareOf) {
    for (const char* const text : {"POINT Z (1 2 3)", "MULTIPOINT Z (1 2 3)", "LINESTRING Z (1 2 3, 4 5 6)",
                                   "POLYGON Z ((0 0 3, 0 1 3, 1 1 3, 0 0 3))"}) {
        const auto geometry = FromText(text);
        const std::string withHeights = Write(geometry);
        Query<IZAware>(geometry)->PutZAware(VARIANT_FALSE);
        // Shows that the search finds a height when one is written, since otherwise the next check
        // would prove nothing.
        EXPECT_NE(withHeights.find(",3]"), std::string::npos);
        EXPECT_EQ(Write(geometry).find(",3]"), std::string::npos) << text;
    }
}

TEST(GeoJson, AsOthersWriteIt) {
    const std::string syntaxError = std::to_string(static_cast<uint32_t>(GEOMETRY_E_JSON_SYNTAX));
    // Members may come in another order, and unknown ones are passed over. A single ring that runs
    // clockwise is still land and keeps its order, a line of one position gets it twice, and an
    // open ring is closed.
    const struct {
        std::string text, result;
    } cases[] = {
        {R"({ "coordinates" : [ [ [0,0] , [0,1] , [1,1] , [0,0] ] ] , "bbox":[0,0,1,1], "type" : "Polygon" })",
         "4326 POLYGON ((0 0, 0 1, 1 1, 0 0))"},
        {R"({"type":"Point","crs":{"type":"name","properties":{"name":"urn:ogc:def:crs:EPSG::25832"}},"coordinates":[1,2]})",
         "25832 POINT (1 2)"},
        {R"({"type":"Point","crs":{"type":"name","properties":{"name":"urn:ogc:def:crs:OGC:1.3:CRS84"}},"coordinates":[1,2]})",
         "4326 POINT (1 2)"},
        {R"({"type":"Point","crs":{"type":"name","properties":{"name":"http://www.opengis.net/def/crs/EPSG/0/25832"}},"coordinates":[1,2]})",
         "25832 POINT (1 2)"},
        {R"({"type":"Point","crs":null,"coordinates":[1,2]})", "0 POINT (1 2)"},
        {R"({"type":"Point","crs":{"type":"name"},"coordinates":[1,2]})",
         std::to_string(static_cast<uint32_t>(E_NOTIMPL))},
        {R"({"type":"Polygon","coordinates":[[[0,1],[1,1],[0,0]]]})", "4326 POLYGON ((0 1, 1 1, 0 0, 0 1))"},  // open
        {R"({"type":"LineString","coordinates":[[1,2]]})", "4326 LINESTRING (1 2, 1 2)"},
        {R"({"type":"Point","coordinates":[[1,2]]})", syntaxError},
        {R"({"type":"LineString","coordinates":[[1,2],[[3,4]]]})", syntaxError},
        {R"({"type":"LineString","coordinates":[[1,2],[null,4]]})", syntaxError},
        {R"({"type":"Polygon"})", syntaxError},
        {R"({"type":"Feature","geometry":{"type":"Point","coordinates":[1,2]}})", syntaxError},
        {R"({"type":"Point","coordinates":)" + std::string(100'000, '['), syntaxError},
    };
    // One text nests 100,000 arrays, which must end in a syntax error and not in an exhausted
    // stack. A failure message shows just the start of it.
    for (const auto& c : cases) EXPECT_EQ(CodeAndText(c.text), c.result) << c.text.substr(0, 100);
    EXPECT_EQ(CodeAndText(R"({"type":"Point","coordinates":[1,2]})", GeometryTypeCode::Polygon), syntaxError);
}

// The caller can go on with another geometry in the same place.
TEST(GeoJson, LeavesNothingOfWhatIsRefused) {
    // A circle is a curve, which both writers refuse here: the plain one too, as its converter has
    // not been told to write curves.
    const auto disc = CreateObject<ISegmentCollection>(CLSID_Polygon);
    disc->SetCircle(Query<IPoint>(FromText("POINT (1 2)")).Get(), 1);
    const auto unknown = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    const auto bag = CreateObject<IGeometryCollection>(CLSID_GeometryBag);
    // The failure comes inside the bag's array, so that more than one open level has to be undone.
    bag->AddGeometry(Query<IGeometry>(disc).Get(), nullptr, nullptr);
    const struct {
        ComPtr<IGeometry> geometry;
        const char* words;
        bool isGeoJson = true;
    } cases[] = {
        {Query<IGeometry>(disc), "Cannot convert polylines or polygons with curves to JSON format."},
        {Query<IGeometry>(disc), "Cannot convert polylines or polygons with curves to JSON format.", false},
        {Query<IGeometry>(bag), "Cannot convert polylines or polygons with curves to JSON format.", false},
        {Query<IGeometry>(bag),
         "GeoJSON is written of points, multipoints, polylines, polygons and envelopes, one by one."},
        {FromText("POINT (1 2)", unknown.Get()), "GeoJSON cannot tell of coordinates that their system is unknown."},
    };
    for (const auto& c : cases) {
        const std::string text = TextOf([&](IJSONWriter* writer) {
            writer->StartObject(nullptr);
            const HRESULT result = c.isGeoJson
                                       ? NewConverter()->GeometryToGeoJSON(writer, u"geometry", 0, c.geometry.Get())
                                       : CreateObject<IJSONConverterGeometry>(CLSID_JSONConverterGeometry)
                                             ->WriteGeometry(writer, u"geometry", c.geometry.Get(), VARIANT_FALSE);
            EXPECT_TRUE(Failed(result));
            EXPECT_EQ(WhatFailed(result), c.words);
            // Takes the same name again: anything left of the refused member, even a comma, would
            // show in the final text.
            writer->WriteNull(u"geometry");
            return writer->EndObject();
        });
        EXPECT_EQ(text, R"({"geometry":null})");
    }
}

TEST(GeoJson, SpatialReferences) {
    const auto converter = CreateObject<IJSONConverterGeometry2>(CLSID_JSONConverterGeometry);
    ComPtr<ISpatialReference> reference, read;
    converter->ReadSpatialReference(ReaderOver("32633").Get(), reference.Receive());
    const std::string text = TextOf([&](IJSONWriter* writer) {
        return NewConverter()->SpatialReferenceToGeoJSON(writer, nullptr, 0, reference.Get());
    });
    EXPECT_EQ(text, R"({"type":"name","properties":{"name":"urn:ogc:def:crs:EPSG::32633"}})");
    EXPECT_EQ(Write(FromText("POINT (1 2)", reference.Get())),
              R"({"type":"Point","coordinates":[1,2],"crs":)" + text + "}");
    // An empty object reads as a reference that GeoJSON cannot name. The write has to fail, as
    // without a "crs" the coordinates would pass for longitude and latitude.
    converter->ReadSpatialReference(ReaderOver("{}").Get(), reference.Receive());
    EXPECT_EQ(Write(FromText("POINT (1 2)", reference.Get())), std::to_string(static_cast<uint32_t>(E_NOTIMPL)));
}

}  // namespace ZEPH
