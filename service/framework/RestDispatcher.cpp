// REST: finds the operation that a request names, lets it answer, and puts every failure into words.

#include <algorithm>

#include "platform/base/Text.h"
#include "platform/com/Holders.h"
#include "runtime/ErrorTexts.h"
#include "service/framework/RequestBytes.h"
#include "service/framework/RequestFailure.h"
#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"

namespace ZEPH {

// One row serves both uses: a request is sent to answer by its name, and the schema is written
// from name and parameters. What the operation really reads is decided in its own function, so a
// change there has to be repeated in the row.
struct RestOperation {
    std::string_view name;
    void (*answer)(RestRequest&);
    std::string_view parameters;
};

// clang-format off
static constexpr RestOperation kRestOperations[] = {
    {"project", RestProject, "geometries inSR outSR transformation transformForward vertical"},
    {"simplify", RestSimplify, "geometries sr"},
    {"buffer", RestBuffer, "geometries inSR outSR bufferSR distances unit unionResults geodesic"},
    {"areasAndLengths", RestAreasAndLengths, "polygons sr lengthUnit areaUnit calculationType"},
    {"lengths", RestLengths, "polylines sr lengthUnit calculationType geodesic"},
    {"relation", RestRelation, "geometries1 geometries2 sr relation relationParam"},
    {"labelPoints", RestLabelPoints, "polygons sr"},
    {"distance", RestDistance, "geometry1 geometry2 sr distanceUnit geodesic"},
    {"generalize", RestGeneralize, "geometries sr maxDeviation deviationUnit"},
    {"densify", RestDensify, "geometries sr maxSegmentLength geodesic lengthUnit useDeviationDensification densificationParameter"},
    {"convexHull", RestConvexHull, "geometries sr"},
    {"offset", RestOffset, "geometries sr offsetDistance offsetUnit offsetHow bevelRatio simplifyResult"},
    {"trimExtend", RestTrimExtend, "polylines trimExtendTo sr extendHow"},
    {"autoComplete", RestAutoComplete, "polygons polylines sr"},
    {"cut", RestCut, "cutter target sr"},
    {"difference", RestDifference, "geometries geometry sr"},
    {"intersect", RestIntersect, "geometries geometry sr"},
    {"reshape", RestReshape, "target reshaper sr"},
    {"union", RestUnion, "geometries sr"},
    {"toGeoCoordinateString", RestToGeoCoordinateString, "sr coordinates conversionType conversionMode numOfDigits rounding addSpaces"},
    {"fromGeoCoordinateString", RestFromGeoCoordinateString, "sr strings conversionType conversionMode"},
    {"findTransformations", RestFindTransformations, "inSR outSR extentOfInterest numOfResults vertical"},
};
// clang-format on

// Parameters that take one of several words.
static constexpr struct {
    // Compared letter by letter with the names in the operation rows, so spelling and case must
    // agree or the schema lists no words.
    std::string_view parameter;
    std::vector<std::string_view> (*words)();
} kChoices[] = {
    {"calculationType", Words<CalculationType>},
    {"relation", Words<GeometryRelation>},
    {"offsetHow", Words<OffsetHow>},
    {"areaUnit", Words<AreaUnitCode>},
    {"conversionType", NotationWords},
    {"conversionMode", NotationModeWords},
};

// The service itself

static void WriteDescription(JsonWriter& writer) {
    writer.WriteString("name", "GeometryServer");
    writer.StartObject("contents");
    writer.WriteString("serviceDescription", ToUtf8(ErrorText(527)));
    writer.EndObject();
}

static void WriteWords(JsonWriter& writer, std::string_view name, const std::vector<std::string_view>& words) {
    writer.StartArray(name);
    for (const std::string_view word : words) writer.WriteString({}, word);
    writer.EndArray();
}

// Describes the service as JSON from the tables above. The result is null on any failure, because
// it is cleared before the work and filled only at its end.
HRESULT GeometryServer::GetSchema(SAFEARRAY** schema) {
    if (!schema) return E_POINTER;
    *schema = nullptr;
    return AtBoundary([&] {
        JsonWriter writer;
        writer.StartObject();
        WriteDescription(writer);
        WriteWords(writer, "geometryTypes", Words<GeometryTypeCode>());
        writer.StartArray("operations");
        for (const RestOperation& operation : kRestOperations) {
            writer.StartObject();
            writer.WriteString("name", operation.name);
            std::vector<std::string_view> parameters;
            // Takes one name a round. With "geometries sr" the first end is 10, and 11 characters
            // go, the space included; then no space is left, end becomes 2, and the second min
            // keeps remove_prefix from going past the end.
            for (std::string_view rest = operation.parameters; !rest.empty();) {
                const size_t end = std::min(rest.find(' '), rest.size());
                parameters.push_back(rest.substr(0, end));
                rest.remove_prefix(std::min(end + 1, rest.size()));
            }
            WriteWords(writer, "parameters", parameters);
            writer.StartObject("choices");
            for (const auto& [parameter, words] : kChoices) {
                // A row gets only the choices of its own parameters: offset lists the words of
                // offsetHow, and project has none.
                if (std::ranges::count(parameters, parameter)) WriteWords(writer, parameter, words());
            }
            writer.EndObject();
            writer.EndObject();
        }
        writer.EndArray();
        writer.EndObject();
        *schema = BytesOf(writer.Text());
        return S_OK;
    });
}

// Parses the written text again, from a copy, so the object does not depend on the writer, which
// the next request resets.
static ComPtr<JSONObject> ObjectFrom(const JsonWriter& writer) {
    auto object = ComPtr<JSONObject>::Adopt(new JSONObject);
    JsonReader reader{std::string(writer.Text())};
    object->Inside().Read(reader);
    return object;
}

// Failures

// The status is that of HTTP.
static int32_t WriteError(JsonWriter& writer, const RequestFailure& failure, const std::vector<std::string>& details) {
    const int32_t status = failure.isRequestToBlame ? 400 : 500;
    // The failure may have come in the middle of an answer, and what was written until then must
    // not stand before the error.
    writer.Reset();
    writer.StartObject();
    writer.StartObject("error");
    writer.WriteInteger("code", status);
    writer.WriteString("message", failure.text);
    writer.StartArray("details");
    for (const std::string& detail : details) writer.WriteString({}, detail);
    // The hints gathered while reading come first, the result code last.
    writer.WriteString({}, failure.resultText);
    writer.EndArray();
    writer.EndObject();
    writer.EndObject();
    return status;
}

// Requests

static void Answer(GeometryServer& server, JSONWriter& writer, std::string_view name, std::string text,
                   std::vector<std::string>& details) {
    // Exact here, while the names of parameters match in any case.
    const auto* operation = std::ranges::find(kRestOperations, name, &RestOperation::name);
    if (operation == std::end(kRestOperations)) {
        Fail(E_INVALIDARG, ToUtf16("There is no operation \"" + std::string(name) + "\" here."),
             IRESTRequestHandler::Id);
    }
    // The details belong to the caller, so what is noted before an exception is still there for
    // the error answer.
    RestRequest request(server, writer, std::move(text), details);
    // The operation writes only members, so the braces around them are set here.
    writer.Inside().StartObject();
    operation->answer(request);
    writer.Inside().EndObject();
}

// Answers one request. Failures of the operation itself become an error object in the response and
// the call still returns S_OK; only null out pointers and failures outside the operation reach the
// caller as a result code.
HRESULT GeometryServer::HandleRESTRequest(const char16_t* operation, SAFEARRAY* request, IJSONObject** properties,
                                          VARIANT* response) {
    if (!properties || !response) return E_POINTER;
    *properties = nullptr;
    VariantInit(response);
    return AtBoundary([&] {
        // RequestFailure reads the thread's error information, and a text left there by an earlier
        // call would pass for the reason of this failure.
        SetErrorInfo(0, nullptr);
        JsonWriter& writer = writer_->Inside();
        writer.Reset();
        auto headers = ComPtr<JSONObject>::Adopt(new JSONObject);
        headers->Inside().Add("Content-Type", {std::string("text/plain")});

        if (ViewOrEmpty(operation).empty()) {
            writer.StartObject();
            WriteDescription(writer);
            writer.EndObject();
            response->punkVal = ComPtr<IJSONObject>(ObjectFrom(writer)).Detach();
            response->vt = VT_UNKNOWN;
            *properties = headers.Detach();
            return S_OK;
        }

        std::vector<std::string> details;
        // Stands outside the inner boundary, since RequestFailure still asks it which limit was
        // met after the exception has been caught.
        const RequestLimitScope limits(limits_);
        const HRESULT result = AtBoundary([&] {
            Answer(*this, *writer_, ToUtf8(operation), TextIn(request), details);
            WorkLimits::Current().GoOn();
            response->parray = BytesOf(writer.Text());
            return S_OK;
        });
        if (Failed(result)) {
            const int32_t status = WriteError(writer, RequestFailure(result, limits), details);
            headers->Inside().Add("Status", {static_cast<double>(status)});
            response->parray = BytesOf(writer.Text());
        }
        // Set only when the array is in place: if packing the answer throws, the caller finds an
        // empty variant.
        response->vt = VT_ARRAY | VT_UI1;
        constexpr size_t kMostKept = 1 << 20;  // what one large answer took is given back
        // The bytes have been copied into the response by now, so a writer that holds more than
        // 1048576 of them can go.
        if (writer.Text().size() > kMostKept) writer_ = ComPtr<JSONWriter>::Adopt(new JSONWriter);
        *properties = headers.Detach();
        return S_OK;
    });
}

}  // namespace ZEPH
