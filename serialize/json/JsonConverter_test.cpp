/*
 * Exercises the JSON converter by sending text through it and back. A text is read into a
 * geometry, spatial reference, transformation or other object, which is then written again, and
 * the outcome is compared with an expected text. A call that fails is compared in the same way, as
 * its code printed in decimal, so one table can hold good and bad input. Geometry cases go through
 * Again with options for reading and writing, while the other tests drive the converter's methods
 * directly.
 */
#include <gtest/gtest.h>

#include "projection/definitions/Definitions.h"
#include "serialize/json/TestJson.h"
#include "spatialref/datum/DatumShift.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/Errors.h"
#include "zeph/SpatialReferenceEnvironment.h"

namespace ZEPH {

static ComPtr<IJSONConverterGeometry2> NewConverter() {
    return CreateObject<IJSONConverterGeometry2>(CLSID_JSONConverterGeometry);
}

// Reads a geometry of any type and writes it again.
static std::string Again(const std::string& text, IOptionSet* writing = nullptr, IOptionSet* reading = nullptr) {
    // One converter does both halves, while each call of Again gets a new one, so options set for
    // one case do not reach the next.
    const auto converter = NewConverter();
    const auto reader = ReaderOver(text);
    Query<IJSONDeserializer>(converter)->InitReader(reader.Get(), reading);
    ComPtr<IGeometry> geometry;
    const HRESULT result =
        converter->ReadGeometry(reader.Get(), kAnyGeometryType, VARIANT_FALSE, VARIANT_FALSE, geometry.Receive());
    // A failed read ends here with its code as the text. Writing is not tried, so the options for
    // writing play no part in cases that expect a refusal.
    if (Failed(result)) return std::to_string(static_cast<uint32_t>(result));
    // Only the options are handed over here. The writer itself comes from TextOf, which passes it
    // to the call below.
    Query<IJSONSerializer>(converter)->InitWriter(nullptr, writing);
    return TextOf(
        [&](IJSONWriter* writer) { return converter->WriteGeometry(writer, nullptr, geometry.Get(), VARIANT_FALSE); });
}

// An HRESULT is signed and failures are negative. The cast makes the digits those of the unsigned
// code: E_FAIL, 0x80004005, becomes 2147500037. Again formats its failures the same way, so the
// two can be compared as text.
static std::string Number(HRESULT result) { return std::to_string(static_cast<uint32_t>(result)); }

// These texts already have the form that the writer gives, without spaces, with closed rings and
// with both codes of a reference, so the output must equal the input to the letter.
TEST(JsonConverter, GeometriesComeBack) {
    // The odd numbers are chosen for their digits: 0.30000000000000004 is the double next to 0.3,
    // and 5e-324 is the smallest one above zero. Either would change if the writer rounded. In
    // 31297 with 31287 the replaced code and its successor must both survive, and a null z must
    // stay apart from a missing one.
    const char* const texts[] = {
        R"({"x":1.1,"y":-2e-300})",
        R"({"x":1,"y":2,"z":null,"m":0.30000000000000004})",
        R"({"x":null,"y":null})",
        R"({"x":1,"y":2,"spatialReference":{"wkid":31297,"latestWkid":31287}})",
        R"({"points":[]})",
        R"({"hasZ":true,"hasM":true,"points":[[1,2,3,4],[5,6,null,7]]})",
        R"({"hasM":true,"points":[[1,2,3]]})",
        R"({"xmin":0,"ymin":1,"xmax":2,"ymax":3,"zmin":4,"zmax":5,"mmin":6,"mmax":7})",
        R"({"paths":[[[0.1,0.2],[1e+300,5e-324]],[[3,4],[5,6],[7,8]]]})",
        R"({"hasZ":true,"hasM":true,"rings":[[[0,0,1,5],[0,1,2,6],[1,1,null,null],[0,0,1,5]]]})",
        R"({"hasM":true,"rings":[[[0,0,0],[0,3,3],[4,0,8],[0,0,12]]]})",  // its first vertex is its last, but for the way
        R"({"hasM":true,"paths":[],"spatialReference":{"wkid":4326,"latestWkid":4326}})",
        R"({"geometries":[{"x":1,"y":2},{"geometries":[{"paths":[[[3,4],[5,6]]]}]}],"spatialReference":{"wkid":4326,"latestWkid":4326}})",
        R"({"geometries":[]})",
        R"({"geometries":[{"x":1,"y":2,"spatialReference":{"wkid":4326,"latestWkid":4326}}]})",
    };
    for (const char* const text : texts) EXPECT_EQ(Again(text), text);
}

// Input that differs from the writer's own form is either brought into that form or refused. Names
// count in either case, unknown members are skipped, and where x and y stand beside points the
// later of them decides. But curvePaths wins over a paths that follows it.
TEST(JsonConverter, GeometriesAsOthersWriteThem) {
    const std::string syntaxError = Number(GEOMETRY_E_JSON_SYNTAX);
    // The repairs have their own rules. Envelope ends in the wrong order are swapped, and a zmax
    // without zmin is dropped. Rings are closed, and one with a single vertex is filled up to
    // three, while empty parts vanish. A member of a bag is projected to the bag's reference: 2
    // degrees of longitude become 222638.98 metres in 3857.
    const struct {
        std::string text, result;
    } cases[] = {
        {R"( { "Y" : 2 , "geometryType" : {"a":[1]} , "X" : 1 } )", R"({"x":1,"y":2})"},
        {R"({"x":1,"y":2,"hasZ":true})", R"({"x":1,"y":2})"},
        {R"({"x":1})", R"({"x":null,"y":null})"},
        {R"({"points":[[1,2],[3,4]],"x":5,"y":6})", R"({"x":5,"y":6})"},
        {R"({"x":5,"y":6,"points":[ [ 1 , 2 ] ]})", R"({"points":[[1,2]]})"},
        {R"({"xmin":2,"ymin":3,"xmax":0,"ymax":1})", R"({"xmin":0,"ymin":1,"xmax":2,"ymax":3})"},
        {R"({"xmin":0,"ymin":0,"xmax":1,"ymax":1,"zmax":5})", R"({"xmin":0,"ymin":0,"xmax":1,"ymax":1})"},
        {R"({"xmin":0,"ymin":0,"xmax":1,"ymax":1,"zmin":5,"zmax":1})",
         R"({"xmin":0,"ymin":0,"xmax":1,"ymax":1,"zmin":1,"zmax":5})"},
        {R"({"xmin":0,"xmax":1,"ymax":1})", R"({"xmin":null,"ymin":null,"xmax":null,"ymax":null})"},
        {R"({"x":1,"y":2,"spatialReference":3857})",
         R"({"x":1,"y":2,"spatialReference":{"wkid":3857,"latestWkid":3857}})"},
        {R"({"x":1,"y":2,"spatialReference":null})", R"({"x":1,"y":2})"},
        {R"({"geometries":[{"x":2,"y":0,"spatialReference":{"wkid":4326}}],"spatialReference":{"wkid":3857}})",
         R"({"geometries":[{"x":222638.98158654713,"y":0}],"spatialReference":{"wkid":3857,"latestWkid":3857}})"},
        {R"({"rings":[[[0,0],[0,9],[9,9]]]})", R"({"rings":[[[0,0],[0,9],[9,9],[0,0]]]})"},
        {R"({"rings":[[[1,2]],[]]})", R"({"rings":[[[1,2],[1,2],[1,2]]]})"},
        {R"({"paths":[[],[[1,2]]]})", R"({"paths":[[[1,2],[1,2]]]})"},
        {R"({"hasM":true,"paths":[[[0,0],[1,1,7]]]})", R"({"hasM":true,"paths":[[[0,0,null],[1,1,7]]]})"},
        {R"({"curvePaths":[[[0,0],[1,1]]],"paths":[[[5,5],[6,6]]]})", R"({"paths":[[[0,0],[1,1]]]})"},
        {R"({"curvePaths":[[[0,0],{"c":[[2,0],[1,1]]}]]})", Number(GEOMETRY_E_CURVES_IN_JSON)},
        {R"({"curvePaths":[[{"c":[[2,0],[1,1]]}]]})", syntaxError},
        {R"({"curvePaths":[[[0,0],{"d":[[2,0],[1,1]]}]]})", syntaxError},
        {R"({"curvePaths":[[[0,0],{}]]})", syntaxError},
        {R"({"paths":[[[0,0],{"c":[[2,0],[1,1]]}]]})", syntaxError},
        {R"({"hasZ":true})", syntaxError},
        {R"({"points":[[1,2,3,4,5]]})", syntaxError},
        {R"({"points":[[1]]})", syntaxError},
        {R"({"x":1,"y":"2"})", syntaxError},
        {R"({"x":1e999,"y":2})", syntaxError},
        {R"({"x":1,"y":2)", syntaxError},
        {R"([1,2])", syntaxError},
        {R"({"x":1,"y":2,"spatialReference":"EPSG:4326"})", syntaxError},
        {R"({"x":1,"y":2,"spatialReference":{"wkid":1}})", Number(E_INVALIDARG)},
        {R"({"x":1,"y":2,"spatialReference":{"falseX":0,"falseY":0}})", Number(E_INVALIDARG)},
        {R"({"x":1,"y":2,"spatialReference":{"wkid":4326,"xyTolerance":0}})", Number(E_INVALIDARG)},
        {"{\"geometries\":[" + std::string(100'000, '[') + "]}", syntaxError},
    };
    // The message shows 100 characters at most, since one case nests 100,000 brackets. That one
    // must end as a syntax error like other bad text, however deep it goes.
    for (const auto& c : cases) EXPECT_EQ(Again(c.text), c.result) << c.text.substr(0, 100);
}

// Text that stops early must be refused wherever it stops. The sample therefore mixes the three
// kinds of curve with null, booleans, fractions, an escaped character and a nested reference, so
// that cuts fall inside each of them.
TEST(JsonConverter, CutTextsAreRefused) {
    const std::string text =
        R"({"hasZ":true,"curveRings":[[[1,0,5],{"c":[[3,0,5],[2,1]]},{"b":[[1,1,null],[4,5],[6,7]]},)"
        R"({"a":[[1,0],[0,0],false,true,0.5,2,0.5]}]],"spatialReference":{"wkt":"\u00e9\n","wkid":4326}})";
    // The whole text has to be readable first, or the refusals below would prove nothing. Before
    // the name stand the 14 characters {"hasZ":true," and so curveRings must be found at 14, which
    // also rules out plain rings.
    ASSERT_EQ(Again(text, Options({{u"writeCurves", 1}}).Get()).find("curveRings"), 14u);
    // Sizes run from 0, the empty text, to one below the full length, where just the last brace is
    // missing.
    for (size_t size = 0; size < text.size(); ++size) {
        ASSERT_EQ(Again(text.substr(0, size)), Number(GEOMETRY_E_JSON_SYNTAX)) << text.substr(0, size);
    }
}

// With writeCurves set, curves come back as the same kind of segment with the same numbers. In
// each of them the end point comes first; then "c" has a point on the arc, "b" two control points
// and "a" the centre with its flags.
TEST(JsonConverter, Curves) {
    // The single "a" from [1,0] to [1,0] is a full circle. From [3,4] to [4,3] around the origin
    // the arc goes the long way, about 344 of 360 degrees. In the last text the ellipse has a half
    // axis of 2 and a ratio of 0.5, so its other half axis is 1 and [0,1] lies on it.
    const char* const texts[] = {
        R"({"curvePaths":[[[0,0],{"c":[[2,0],[1,1]]},[3,0]],[[5,5],[6,6]]]})",
        R"({"hasZ":true,"curvePaths":[[[0,0,1],{"b":[[3,0,2],[1,1],[2,1]]}]]})",
        R"({"curveRings":[[[1,0],{"a":[[1,0],[0,0],false,false]}]]})",
        R"({"curvePaths":[[[3,4],{"a":[[4,3],[0,0],false,false]}]]})",         // nearly closed
        R"({"curvePaths":[[[100,0],{"a":[[99.98,-1],[0,0],false,false]}]]})",  // the same, its ends moved by a grid
        R"({"curvePaths":[[[2,0],{"a":[[0,1],[0,0],true,false,0,2,0.5]}]]})",
    };
    for (const char* const text : texts) EXPECT_EQ(Again(text, Options({{u"writeCurves", 1}}).Get()), text);
}

// First the options for writing, then those for reading steps, then both together on a curve, and
// last the grid of a spatial reference.
TEST(JsonConverter, Options) {
    const std::string full =
        R"({"x":10.56,"y":-3.5,"z":1.25,"m":2,"spatialReference":{"wkid":4326,"latestWkid":4326}})";
    // Precision touches x and y alone: 10.56 becomes 10.6 with one digit, while m stays. For
    // steps, halves round away from zero, 10.5 to 11 and -3.5 to -4, and -0.3 must come out as 0
    // without a sign.
    const struct {
        std::initializer_list<std::pair<const char16_t*, int32_t>> options;
        // In paths, a vertex that lands on the one before is left out: 9, 10.2, 10.4 become 9, 10,
        // 10, written as 9 and a step of 1. A path with one vertex left disappears. Points keep
        // such repeats, and so do paths with z, as the heights may differ. An arc written without
        // writeCurves shrinks here to the step between its ends.
        std::string text, result;
    } cases[] = {
        {{{u"returnGeometryZ", 0}, {u"GeometryPrecision", 1}},
         full,
         R"({"x":10.6,"y":-3.5,"m":2,"spatialReference":{"wkid":4326,"latestWkid":4326}})"},
        {{{u"writeDeltaEncoded104", 1}}, R"({"x":10.5,"y":-3.5})", R"({"x":11,"y":-4})"},
        {{{u"writeDeltaEncoded104", 1}}, R"({"x":-0.3,"y":0.2})", R"({"x":0,"y":0})"},
        {{{u"writeDeltaEncoded104", 1}}, R"({"points":[[0,0],[0.2,0],[5,5]]})", R"({"points":[[0,0],[0,0],[5,5]]})"},
        {{{u"writeDeltaEncoded104", 1}},
         R"({"paths":[[[9,9],[10.2,9],[10.4,9]],[[7,7],[7.1,7]],[[20,20],[25,18]]]})",
         R"({"paths":[[[9,9],[1,0]],[[20,20],[5,-2]]]})"},
        {{{u"writeDeltaEncoded104", 1}},
         R"({"hasZ":true,"paths":[[[0,0,1],[0.1,0,2]]]})",
         R"({"hasZ":true,"paths":[[[0,0,1],[0,0,2]]]})"},
        {{{u"writeDeltaEncoded104", 1}},
         R"({"rings":[[[0,0],[0,0.1],[3,0],[0,0]]]})",
         R"({"rings":[[[0,0],[3,0],[-3,0]]]})"},
        {{{u"writeDeltaEncoded104", 1}},
         R"({"curvePaths":[[[0,0],{"c":[[10,0],[5,5]]}]]})",
         R"({"paths":[[[0,0],[10,0]]]})"},
    };
    for (const auto& c : cases) EXPECT_EQ(Again(c.text, Options(c.options).Get()), c.result) << c.result;

    const auto steps = Options({{u"readDeltaEncoded104", 1}});
    // Steps are added up from the first point: 10 + 1 = 11 and 11 + 1 = 12. The 1.9 counts as 1,
    // because fractions of a step are cut off and not rounded.
    EXPECT_EQ(Again(R"({"points":[[10,20],[1,-1],[1.9,0]]})", nullptr, steps.Get()),
              R"({"points":[[10,20],[11,19],[12,19]]})");
    // Each path begins with a position of its own. Were the sum carried on from the first path,
    // the second would start at 305,300 and not at 200,200.
    EXPECT_EQ(Again(R"({"paths":[[[100,100],[5,0]],[[200,200],[0,5]]]})", nullptr, steps.Get()),
              R"({"paths":[[[100,100],[105,100]],[[200,200],[200,205]]]})");
    // A half circle of radius 100 as Bezier curves, there and back.
    const auto curvesAsSteps = Options({{u"writeCurves", 1}, {u"writeDeltaEncoded104", 1}});
    // As steps the arc is written as two quarter circles. A Bezier curve for a quarter of radius
    // 100 has its control points about 55.2 from the ends, hence 55, 45 (100 - 55) and 155 (100 +
    // 55) below.
    const std::string half = Again(R"({"curvePaths":[[[0,0],{"c":[[200,0],[100,100]]}]]})", curvesAsSteps.Get());
    // Reading needs the option for steps as well, or the differences in `half` would be taken for
    // positions. The output is asked for without steps, to show the sums.
    EXPECT_EQ(Again(half, Options({{u"writeCurves", 1}}).Get(), steps.Get()),
              R"({"curvePaths":[[[0,0],{"b":[[100,100],[0,55],[45,100]]},{"b":[[200,0],[155,100],[200,55]]}]]})");
    // At 1000 units to the metre a step is 0.001, as large as the tolerance. In z a step is 1/20 =
    // 0.05 and in m 1/10 = 0.1, far above their tolerances. These values must come back as given
    // and not be raised to fit the grid.
    const std::string grid =  // with a tolerance below two of its steps
        R"({"x":1,"y":2,"spatialReference":{"wkid":32633,"latestWkid":32633,"xyTolerance":0.001,"zTolerance":0.002,)"
        R"("mTolerance":0.003,"falseX":-5120900,"falseY":-9998100,"xyUnits":1000,"falseZ":-10,"zUnits":20,"falseM":-100,)"
        R"("mUnits":10}})";
    // Without writeSpatialRefParams the grid and the tolerances would not be part of the text.
    EXPECT_EQ(Again(grid, Options({{u"writeSpatialRefParams", 1}}).Get()), grid);
}

// Systems and transformations

TEST(JsonConverter, ReferencesOfAllForms) {
    // A system that no code stands for, so its text is the sole way to carry it.
    const std::string custom = R"({"wkt":"GEOGCS[\"Mine\",DATUM[\"Mine\",SPHEROID[\"Ball\",6371000.0,0.0]],)"
                               R"(PRIMEM[\"Greenwich\",0.0],UNIT[\"Degree\",0.017453292519943295]]"})";
    // An object with no code, or with null for one, is the unknown system. Where both are given,
    // wkid decides: a latestWkid of 1 does not matter beside 4326, nor does a wkt that cannot be
    // read. The same wkt alone fails, though not as a syntax error, since the JSON itself is
    // sound.
    const struct {
        std::string text, result;
    } cases[] = {
        {R"({"wkid":null})", R"({"wkid":null})"},
        {R"({})", R"({"wkid":null})"},
        {"null", ""},
        {custom, custom},
        {R"({"WKID":4326,"vcsWkid":5773})", R"({"wkid":4326,"latestWkid":4326,"vcsWkid":5773,"latestVcsWkid":5773})"},
        {R"({"latestWkid":1,"wkid":4326})", R"({"wkid":4326,"latestWkid":4326})"},
        {R"({"wkt":"nonsense","wkid":4326})", R"({"wkid":4326,"latestWkid":4326})"},
        {R"({"wkt":"nonsense"})", Number(E_FAIL)},
        {"true", Number(GEOMETRY_E_JSON_SYNTAX)},
    };
    const auto converter = NewConverter();
    // The reference is written just when it was read, so a row expects either a text or a code.
    for (const auto& c : cases) {
        ComPtr<ISpatialReference> reference;
        const HRESULT result = converter->ReadSpatialReference(ReaderOver(c.text).Get(), reference.Receive());
        EXPECT_EQ(Failed(result) ? Number(result) : TextOf([&](IJSONWriter* writer) {
                      return converter->WriteSpatialReference(writer, nullptr, reference.Get());
                  }),
                  c.result)
            << c.text;
    }
}

// Each comes back as the same object, whatever codes the registry has replaced.
TEST(JsonConverter, AllOfTheRegistry) {
    // The same converter serves the whole registry, so this also covers many reads and writes one
    // after another.
    const auto converter = NewConverter();
    const auto factory = CreateObject<ISpatialReferenceFactory6>(CLSID_SpatialReferenceEnvironment);
    size_t systems = 0, transformations = 0;
    for (const auto kind : {projection::kGeographicSystem, projection::kProjectedSystem}) {
        for (const int code : projection::Codes(kind)) {
            ComPtr<ISpatialReference> reference, read;
            // Codes that the factory cannot create are passed over. The counts at the end keep
            // this from hiding a registry that yields next to nothing.
            if (Failed(factory->CreateSpatialReference(code, reference.Receive()))) continue;
            const std::string text = TextOf([&](IJSONWriter* writer) {
                return converter->WriteSpatialReference(writer, nullptr, reference.Get());
            });
            converter->ReadSpatialReference(ReaderOver(text).Get(), read.Receive());
            // Objects are compared here and not texts, as a text could come back unchanged from a
            // reader that had built the wrong system.
            const auto comparable = Query<ICompareCoordinateSystems>(reference);
            ASSERT_EQ(comparable->IsSameCoordinateSystemEx(read.Get(), VARIANT_TRUE, nullptr), S_OK) << text;
            ++systems;
        }
    }
    for (const int code : projection::Codes(projection::kGeographicTransformation)) {
        ComPtr<ITransformation> transformation;
        ComPtr<IGeoTransformation> read;
        if (Failed(factory->CreateGeoTransformation(code, transformation.Receive()))) continue;
        const std::string text = TextOf([&](IJSONWriter* writer) {
            return converter->WriteTransformations(writer, nullptr, transformation.Get());
        });
        ASSERT_EQ(converter->ReadGeoTransformation(ReaderOver(text).Get(), read.Receive()), S_OK) << text;
        // Transformations are compared by their definitions, which IDatumShift gives for the
        // original and for the one that was read.
        const auto before = Query<IDatumShift>(transformation)->Definition(),
                   after = Query<IDatumShift>(read)->Definition();
        ASSERT_TRUE(projection::Equal(*before, *after)) << text;
        ++transformations;
    }
    // Lower bounds and not exact counts, so that the registry may grow without a change here.
    EXPECT_GT(systems, 5000u);
    EXPECT_GT(transformations, 1000u);
}

// One transformation and a list of them differ in form. In a list each has its direction in
// transformForward; a single one has none, and giving it one is an error.
TEST(JsonConverter, Transformations) {
    // The second step runs backwards. The first leads from WGS 72 to WGS 84, and the reversed
    // NAD27_to_WGS_84_1 goes on from there to NAD27, so the ends meet.
    const std::string list =
        R"({"geoTransforms":[{"wkid":1237,"latestWkid":1237,"transformForward":true,"name":"WGS_72_to_WGS_84_1"},)"
        R"({"wkid":1170,"latestWkid":1170,"transformForward":false,"name":"NAD27_to_WGS_84_1"}]})";
    const std::string syntaxError = Number(GEOMETRY_E_JSON_SYNTAX);
    // A bare number is enough for one transformation, and one bad item spoils its whole list.
    // Unlike with spatial references, a wkt that cannot be read fails here even when a wkid stands
    // beside it.
    const struct {
        std::string text, result;
    } cases[] = {
        {list, list},
        {"1237", R"({"wkid":1237,"latestWkid":1237,"name":"WGS_72_to_WGS_84_1"})"},
        {R"({"latestWkid":1,"wkid":1237})", R"({"wkid":1237,"latestWkid":1237,"name":"WGS_72_to_WGS_84_1"})"},
        {R"({"wkid":1237,"transformForward":true})", syntaxError},
        {R"({"geoTransforms":[{"wkid":1237},{}]})", syntaxError},
        {R"({"wkt":"nonsense","wkid":1237})", syntaxError},
        {R"({})", syntaxError},
    };
    const auto converter = NewConverter();
    for (const auto& c : cases) {
        ComPtr<IGeoTransformation> read;
        const HRESULT result = converter->ReadGeoTransformation(ReaderOver(c.text).Get(), read.Receive());
        EXPECT_EQ(Failed(result) ? Number(result) : TextOf([&](IJSONWriter* writer) {
                      return converter->WriteTransformations(writer, nullptr, read.Get());
                  }),
                  c.result)
            << c.text;
    }
}

// Objects

TEST(JsonConverter, Objects) {
    // The kind of object follows from the members that are there. Rules differ from those for
    // text: x and y win over a later rings, and an x alone fails, where the text reader gives an
    // empty point. Members that point to no known kind give E_NOTIMPL.
    const struct {
        std::string text, result;
    } cases[] = {
        {R"({"x":1,"y":2,"z":3,"rings":[]})", R"({"x":1,"y":2,"z":3})"},
        {R"({"xmin":0,"ymin":0,"xmax":1,"ymax":1,"zmin":2,"zmax":3,"spatialReference":{"wkid":4326}})",
         R"({"xmin":0,"ymin":0,"xmax":1,"ymax":1,"spatialReference":{"wkid":4326,"latestWkid":4326}})"},
        {R"({"points":[[1,2]]})", R"({"points":[[1,2]]})"},
        {R"({"wkid":4326})", R"({"wkid":4326,"latestWkid":4326})"},
        {R"({"wkid":"4326"})", Number(GEOMETRY_E_JSON_SYNTAX)},  // and not an unknown system
        {R"({"uwkid":9001})", R"({"uwkid":9001})"},
        {R"({"geoTransforms":[{"wkid":1237}]})",
         R"({"geoTransforms":[{"wkid":1237,"latestWkid":1237,"transformForward":true,"name":"WGS_72_to_WGS_84_1"}]})"},
        {R"({"x":1})", Number(E_FAIL)},
        {R"({"hasZ":true})", Number(E_NOTIMPL)},
    };
    const auto converter = CreateObject<IJSONConverter>(CLSID_JSONConverterGeometry);
    for (const auto& c : cases) {
        const auto source = CreateObject<IJSONObject>(CLSID_JSONObject),
                   target = CreateObject<IJSONObject>(CLSID_JSONObject);
        source->Parse(ToUtf16(c.text).c_str());
        ComPtr<IUnknown> object;
        HRESULT result = converter->FromJSONObject(source.Get(), nullptr, object.Receive());
        // Writing starts only after a good read, so `result` holds the first failure of the two.
        if (Succeeded(result)) result = converter->ToJSONObject(object.Get(), nullptr, target.Get());
        JsonWriter text;
        PlainOf<JsonObject>(target.Get())->Write(text);
        EXPECT_EQ(Failed(result) ? Number(result) : std::string(text.Text()), c.result) << c.text;
    }

    // What was loaded from a stream was not made by a code, and is known all the same.
    ComPtr<IStream> stream;
    ComPtr<IUnit> metre;
    Check(CreateMemoryStream(stream.Receive()));
    Check(SpatialReferenceEnvironment::OfThread().CreateUnit(9001, metre.Receive()));
    Check(Query<IPersistStream>(metre)->Save(stream.Get(), 0));
    // Saving has left the position behind the data. Loading must start from the beginning again.
    Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
    // This unit is created empty by its class and gets its content from the stream alone, not from
    // a factory that was asked for 9001.
    const auto loaded = CreateObject<IPersistStream>(CLSID_LinearUnit);
    Check(loaded->Load(stream.Get()));
    const auto target = CreateObject<IJSONObject>(CLSID_JSONObject);
    EXPECT_EQ(converter->ToJSONObject(loaded.Get(), nullptr, target.Get()), S_OK);
    JsonWriter text;
    PlainOf<JsonObject>(target.Get())->Write(text);
    EXPECT_EQ(text.Text(), R"({"uwkid":9001})");
}

}  // namespace ZEPH
