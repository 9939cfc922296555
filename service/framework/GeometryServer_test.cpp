/*
 * Drives a geometry server the way its callers do: by activation, by REST, by SOAP and by direct
 * calls. The first two tests check a thread-wide setting that follows the activations, and so run
 * on threads of their own. The REST and SOAP tests send tables of requests to one active server
 * and compare the texts that come back, failures as well as results. The last two check
 * coordinates after a change of datum, and the limits on time and vertices, which are set anew
 * before each group of requests.
 */
#include "service/framework/GeometryServer.h"

#include <gtest/gtest.h>

#include <regex>
#include <thread>

#include "service/framework/GeometryLists.h"
#include "service/framework/TestServer.h"
#include "zeph/Containers.h"
#include "zeph/Envelopes.h"

namespace ZEPH {

// Two activations need two deactivations: the default transformations stay in use after the first
// and go with the second.
TEST(GeometryServer, ActivationsOfAThreadNest) {
    std::thread([] {
        const auto server = Create<GeometryServer>();
        VARIANT_BOOL usesDefaults = VARIANT_TRUE;
        EXPECT_EQ(server->Construct(nullptr), E_POINTER);
        EXPECT_EQ(server->Activate(), S_OK);
        EXPECT_EQ(server->Activate(), S_OK);
        EXPECT_EQ(server->Deactivate(), S_OK);
        server->Environment().GetUseDefaultTransformations(&usesDefaults);
        EXPECT_TRUE(usesDefaults);
        EXPECT_EQ(server->Deactivate(), S_OK);
        server->Environment().GetUseDefaultTransformations(&usesDefaults);
        EXPECT_FALSE(usesDefaults);
        // Both activations are used up, so there is nothing left to take back and the call must
        // fail.
        EXPECT_EQ(server->Deactivate(), E_FAIL);
    }).join();
}

// Two servers overlap without nesting: first starts, second starts, first stops, second goes. The
// setting must outlast the first stop and end with the last server, whichever of them started it.
TEST(GeometryServer, ServicesOfAThreadMayOverlap) {
    std::thread([] {
        // The lambda owns an environment made before either server, so the answer shows what holds
        // for the thread and not what one server keeps for itself.
        const auto usesDefaults = [environment =
                                       CreateObject<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment)] {
            VARIANT_BOOL answer = VARIANT_FALSE;
            environment->GetUseDefaultTransformations(&answer);
            return answer != VARIANT_FALSE;
        };
        const auto first = ActiveServer();
        {
            // Nobody deactivates this one: it is released at the closing brace while active, and
            // that release has to undo its activation.
            const auto second = ActiveServer();
            first->Deactivate();
            EXPECT_TRUE(usesDefaults());
        }
        EXPECT_FALSE(usesDefaults()) << "the last one was released while it was active";
    }).join();
}

// The answers are regular expressions.
TEST(GeometryServer, AnswersRest) {
    const auto server = ActiveServer();
    // Some of the numbers: in the list [[1,2],[],[3,4]] the empty pair yields an empty string, and
    // ErrorIndex 1 is its position counted from zero. Longitude 10 on a sphere of radius 6378137
    // is 6378137 * 10 * pi / 180 = 1113194.9079 metres; the DD case goes the same way back and
    // names the latitude first.
    const struct {
        const char16_t* operation;
        // Member names match in any case, as INSR and outsr show, and a member that is not known,
        // such as other, is passed over when nothing else is wrong.
        const char *request, *answer;
    } cases[] = {
        // Reading
        {u"project", "[1]",
         R"(.*"code":400,"message":"JSON syntax error".*"expected JSONStartOfObject, got JSONStartOfArray".*)"},
        {u"project", R"({"outSR":3857,"geometries":[1,2]})", R"(.*The parameter inSR is missing\..*)"},
        {u"project", R"({"inSR":"4326","outSR":3857,"geometries":[1,2]})", R"(.*the parameter inSR\..*)"},
        {u"project", R"({"INSR":4326,"outsr":3857,"other":{"a":[1]},"geometries":[]})", R"(\{"geometries":\[\]\})"},
        {u"project", R"({"inSR":4326,"outSR":3857,"geometry":[1,2]})",
         R"(.*parameter geometries is missing.*member geometry is unknown.*)"},
        {u"project", R"({"inSR":4326,"outSR":3857,"geometries":[[1,2],[3,4]]})", R"(.*\[x1, y1, x2, y2\].*)"},
        {u"project", R"({"inSR":4326,"outSR":3857,"geometries":[1,2,3]})", R"(.*check element count.*0x8004027D.*)"},
        {u"project", R"({"inSR":1,"outSR":3857,"geometries":[1,2]})",
         R"(.*"code":400.*not a geographic or projected.*)"},
        {u"project", R"({"inSR":4326,"outSR":3857,"geometries":{"url":"file:///etc/passwd"}})",
         R"(.*fetches no addresses.*)"},
        {u"project", R"({"inSR":4326,"outSR":3857,"vertical":true,"geometries":[1,2]})",
         R"(.*does not have a vertical.*)"},
        {u"relation", R"({"sr":4326,"relation":"near"})", R"(.*RelationDisjoint, zeph.*"details":\["near".*)"},
        {u"toGeoCoordinateString", R"({"sr":4326,"conversionType":"MGRS9","coordinates":[]})", R"(.*MGRS, USNG.*)"},
        {u"nothing", "{}", R"(.*"code":400.*no operation.*)"},

        // Operations
        {u"project", R"({"inSR":4326,"outSR":3857,"geometries":[10,20]})",
         R"(\{"geometries":\[\{"x":1113194\.9079327[0-9]*,"y":2273030\.926987[0-9]*\}\]\})"},
        {u"project",  // the inverse of a shift that moves the point by 156 m
         R"({"inSR":4326,"outSR":4267,"transformation":1170,"transformForward":false,"geometries":[-75,20]})",
         R"(\{"geometries":\[\{"x":-75\.000[0-9]*,"y":19\.99[0-9]*\}\]\})"},
        {u"project",  // the usual transformation, which leads from the old datum to the new one
         R"({"inSR":4326,"outSR":4230,"transformation":1133,"geometries":[5,50]})",
         R"(\{"geometries":\[\{"x":5\.00125[0-9]*,"y":50\.00085[0-9]*\}\]\})"},
        {u"project", R"({"inSR":4230,"outSR":25831,"transformation":1133,"geometries":[3,50]})",
         R"(\{"geometries":\[\{"x":4999[0-9.]*,"y":5538[0-9.]*\}\]\})"},
        {u"project",
         R"({"inSR":{"wkid":4284,"vcsWkid":5705},"outSR":{"wkid":4284,"vcsWkid":5735},"vertical":true,"geometries":{"geometryType":"zephGeometryPoint","geometries":[{"x":35,"y":45,"z":100}]}})",
         R"(\{"geometries":\[\{"x":35,"y":45,"z":100\.4[0-9]*\}\]\})"},
        {u"project",  // heights need a file that is not there, in each request anew
         R"({"inSR":{"wkid":4326,"vcsWkid":5773},"outSR":{"wkid":4326,"vcsWkid":3855},"vertical":true,"geometries":{"geometryType":"zephGeometryPoint","geometries":[{"x":35,"y":45,"z":100}]}})",
         R"(.*Cannot load the data file.*)"},
        {u"toGeoCoordinateString",
         R"({"sr":4326,"conversionType":"mgrs","numOfDigits":12,"coordinates":[[1,2],[],[3,4]]})",
         R"(\{"strings":\["[0-9A-Z]{21}","","[0-9A-Z]{21}"\],"ErrorIndex":1\})"},
        {u"toGeoCoordinateString", R"({"sr":4326,"conversionType":"MGRS","coordinates":[[1,2,3]]})",
         R"(.*JSON syntax error.*)"},
        {u"toGeoCoordinateString",
         R"({"sr":3857,"conversionType":"DD","numOfDigits":3,"coordinates":[[1113194.9079,2273030.927]]})",
         R"(\{"strings":\["20\.000N 010\.000E"\]\})"},
        {u"fromGeoCoordinateString",
         R"({"sr":4326,"conversionType":"GARS","conversionMode":"garsCenter","strings":["361HN37","?"]})",
         R"(\{"coordinates":\[\[0\.0416[0-9]*,[0-9.]+\],\[\]\],"ErrorIndex":1\})"},
        {u"findTransformations", R"({"inSR":4267,"outSR":4326,"numOfResults":0})", R"(\{"transformations":\[\]\})"},
    };
    for (const auto& c : cases) {
        const std::string answer = Rest(*server, c.operation, c.request);
        // regex_match wants the whole answer, so a pattern for part of it needs .* at both ends,
        // while one without them also proves that nothing else was written. A dot matches no line
        // break.
        EXPECT_TRUE(std::regex_match(answer, std::regex(c.answer))) << c.request << "\n  " << answer;
    }
}

// Unlike the REST cases, these look for plain text somewhere in the answer. A faultcode and a
// faultstring in one expected text also prove that the two stand next to each other.
TEST(GeometryServer, AnswersSoap) {
    const auto server = ActiveServer();
    // The byte FC cannot occur in UTF-8; the n behind it ends the escape, since it is no
    // hexadecimal digit. Transformation 1133 is asked for backwards from 4326 to 4230 and gives
    // 5.00125, the value that the REST case gets without naming a direction.
    const struct {
        const char *request, *answer;
    } cases[] = {
        {"<Nothing/>", "Unsupported Geometry Server request name"},
        {"<FindSRByWKT><WKT>M\xFCnchen</WKT></FindSRByWKT>", "not valid UTF-8"},
        {"<project/>", "<faultstring>Missing parameter: InSpatialReference</faultstring>"},
        {"<FindSRByWKID><WKID>new</WKID></FindSRByWKID>",
         "<faultcode>soap:Client</faultcode><faultstring>The element WKID cannot be read."},
        {"<ConvexHull><SpatialReference i:type='ProjectedCoordinateSystem'><WKID>new</WKID></SpatialReference>"
         "</ConvexHull>",
         "<faultcode>soap:Client</faultcode><faultstring>The element WKID cannot be read."},
        {"<ConvexHull><SpatialReference i:type='PointN'><X>0</X><Y>0</Y></SpatialReference></ConvexHull>",
         "<faultcode>soap:Client</faultcode><faultstring>The element SpatialReference holds no SpatialReference."},
        {"<ConvexHull><SpatialReference i:type='ProjectedCoordinateSystem'><WKID>3857</WKID></SpatialReference>"
         "<InGeometryArray "
         "i:type='ArrayOfGeometry'><Geometry><X>0</X><Y>0</Y></Geometry></InGeometryArray></ConvexHull>",
         "<faultcode>soap:Client</faultcode><faultstring>The element Geometry cannot be read: its type"},
        {"<Project><InSpatialReference i:type='GeographicCoordinateSystem'><WKID>4326</WKID></InSpatialReference>"
         "<OutSpatialReference i:type='ProjectedCoordinateSystem'><WKID>3857</WKID></OutSpatialReference>"
         "<InGeometryArray i:type='ArrayOfGeometry'><Geometry i:type='PointN'><X>0</X><Y>0</Y></Geometry>"
         "</InGeometryArray></Project>",
         "<X>0</X>"},
        {"<Project><InSpatialReference i:type='GeographicCoordinateSystem'><WKID>4267</WKID></InSpatialReference>"
         "<OutSpatialReference i:type='GeographicCoordinateSystem'><WKID>4326</WKID></OutSpatialReference>"
         "<Transformation><Wkid>1170</Wkid></Transformation><InGeometryArray i:type='ArrayOfGeometry'/></Project>",
         "not a geotransformation"},  // and not the default one
        {"<Project><InSpatialReference i:type='GeographicCoordinateSystem'><WKID>4326</WKID></InSpatialReference>"
         "<OutSpatialReference i:type='GeographicCoordinateSystem'><WKID>4230</WKID></OutSpatialReference>"
         "<TransformForward>false</TransformForward>"
         "<Transformation><WKID>1133</WKID></Transformation>"
         "<InGeometryArray i:type='ArrayOfGeometry'><Geometry i:type='PointN'><X>5</X><Y>50</Y></Geometry>"
         "</InGeometryArray></Project>",
         "<X>5.00125"},
        {"<FindSRByWKID><WKID>4326</WKID></FindSRByWKID>", "<WKID>4326</WKID>"},
        {"<FindUnitsByWKID><WKID>9002</WKID></FindUnitsByWKID>", "0.3048"},
        {"<FindUnitsByWKT><WKT>UNIT[]</WKT></FindUnitsByWKT>", "defines no unit of length"},
    };
    for (const auto& c : cases) {
        const std::string answer = Soap(*server, c.request);
        EXPECT_NE(answer.find(c.answer), answer.npos) << c.request << "\n  " << answer;
    }
}

// A transformation between datums, and not only the numbers carried over.
TEST(GeometryServer, ProjectsAcrossDatums) {
    const auto server = ActiveServer();
    const auto find = [&](int32_t code) {
        ComPtr<ISpatialReference> reference;
        server->FindSRByWKID(nullptr, code, -1, VARIANT_TRUE, VARIANT_TRUE, reference.Receive());
        return reference;
    };
    const auto extent = CreateObject<IEnvelope>(CLSID_Envelope);
    const auto point = CreateObject<IPoint>(CLSID_Point);
    // The list is built once and has to hold the point itself, since each round only moves that
    // point and passes the same list again.
    const auto points = ListOf<IGeometryArray>({point});
    ComPtr<IGeometryArray> projected;
    // Carrying the numbers over would miss by far: the map case moves by 391851 - 391779.41 =
    // 71.59 m in x and 5820269 - 5820071.95 = 197.05 m in y, the globe case by 0.0011072 degrees
    // in longitude.
    const struct {
        const char* name;
        int32_t from, to;
        WKSPoint point, expected;
        // In units of the target system: a centimetre for the map case, and 2e-7 degrees, about 2
        // cm on the ground, for the other.
        double tolerance;
    } cases[] = {
        {"maps", 23033, 32633, {391851, 5820269}, {391779.41, 5820071.95}, 0.01},
        {"globes", 4230, 4326, {13.4061095, 52.5206879}, {13.4050023, 52.5199982}, 2e-7},
    };
    for (const auto& c : cases) {
        // No extent and one around the point must lead to the same result; no transformation is
        // named, so the server has to choose one in both rounds.
        for (IEnvelope* within : {static_cast<IEnvelope*>(nullptr), extent.Get()}) {
            extent->PutCoords(c.point.x - 1, c.point.y - 1, c.point.x + 1, c.point.y + 1);
            point->PutCoords(c.point.x, c.point.y);
            EXPECT_EQ(server->Project(find(c.from).Get(), find(c.to).Get(), TransformDirection::Forward, nullptr,
                                      within, points.Get(), projected.Receive()),
                      S_OK);
            WKSPoint p;
            Query<IPoint>(ElementsOf(*projected)[0])->QueryCoords(&p.x, &p.y);
            EXPECT_NEAR(p.x, c.expected.x, c.tolerance) << c.name << (within ? " with an extent" : "");
            EXPECT_NEAR(p.y, c.expected.y, c.tolerance) << c.name << (within ? " with an extent" : "");
        }
    }

    // An unknown system has no datum to start from, so the call must fail instead of returning the
    // numbers as they are.
    ComPtr<ISpatialReference> unknown = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    EXPECT_EQ(server->Project(unknown.Get(), find(4326).Get(), TransformDirection::Forward, nullptr, nullptr,
                              points.Get(), projected.Receive()),
              E_INVALIDARG);
}

TEST(GeometryServer, NamesTheLimitThatARequestMeets) {
    const auto server = ActiveServer();
    server->SetWorkLimits(30, 2);
    // Six numbers are three points, one more than the two vertices allowed.
    const std::string request = R"({"inSR":4326,"outSR":3857,"geometries":[1,2,3,4,5,6]})";
    EXPECT_NE(Rest(*server, u"project", request).find("more than 2 vertices"), std::string::npos);
    // A nanosecond is over before the work is done, while 1000 vertices leave room, so only the
    // time can be named.
    server->SetWorkLimits(1e-9, 1000);
    EXPECT_NE(Rest(*server, u"project", request).find("max-seconds"), std::string::npos);
    // The same request passes once the limits are wide again: a limit that was met must not stick
    // to the server or its thread.
    server->SetWorkLimits(30, 1000);
    EXPECT_EQ(Rest(*server, u"project", request).find("error"), std::string::npos);

    // The path has only 10 vertices, so reading it stays well within 50. It crosses itself, and
    // the limit is met by what the buffer operation adds.
    server->SetWorkLimits(30, 50);
    const std::string crossings = R"({"inSR":3857,"distances":[1],"geometries":{"geometryType":"zephGeometryPolyline",
        "geometries":[{"paths":[[[0,0],[90,90],[90,0],[0,90],[0,50],[90,50],[90,40],[0,40],[0,30],[90,30]]]}]}})";
    EXPECT_NE(Rest(*server, u"buffer", crossings).find("more than 50 vertices"), std::string::npos);

    // Five points on each side make 10 of the 12 vertices. If each of the 5 * 5 = 25 pairs counted
    // as well, the request would fail.
    server->SetWorkLimits(30, 12);  // pairs of points that have nothing to do with each other do not count
    EXPECT_EQ(Rest(*server, u"relation", R"({"sr":3857,"relation":"zephGeometryRelationIntersection",
        "geometries1":[1,1,2,2,3,3,4,4,5,5],"geometries2":[6,6,7,7,8,8,9,9,10,10]})"),
              R"({"relations":[]})");
}

}  // namespace ZEPH
