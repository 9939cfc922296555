// REST: finds the operation that a request names, lets it answer, and puts every failure into words.

#include <cstring>

#include "platform/base/Text.h"
#include "platform/com/Holders.h"
#include "runtime/ErrorTexts.h"
#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"

namespace ZEPH {

struct RestOperation {
    std::string_view name;
    void (*answer)(RestRequest&);
    std::string_view parameters;
};

// clang-format off
static constexpr RestOperation kOperations[] = {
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

// The service itself

static void WriteDescription(JsonWriter& writer) {
    writer.WriteString("name", "GeometryServer");
    writer.StartObject("contents");
    writer.WriteString("serviceDescription", ToUtf8(ErrorText(527)));
    writer.EndObject();
}

HRESULT GeometryServer::GetSchema(BSTR* schema) {
    if (!schema) return E_POINTER;
    *schema = nullptr;
    return AtBoundary([&] {
        JsonWriter writer;
        writer.StartObject();
        WriteDescription(writer);
        writer.StartArray("operations");
        for (const RestOperation& operation : kOperations) {
            writer.StartObject();
            writer.WriteString("name", operation.name);
            writer.StartArray("parameters");
            for (std::string_view rest = operation.parameters; !rest.empty();) {
                const size_t end = std::min(rest.find(' '), rest.size());
                writer.WriteString({}, rest.substr(0, end));
                rest.remove_prefix(std::min(end + 1, rest.size()));
            }
            writer.EndArray();
            writer.EndObject();
        }
        writer.EndArray();
        writer.EndObject();
        return GiveText(schema, ToUtf16(writer.Text()));
    });
}

static ComPtr<JSONObject> ObjectFrom(const JsonWriter& writer) {
    auto object = ComPtr<JSONObject>::Adopt(new JSONObject);
    JsonReader reader{std::string(writer.Text())};
    object->Inside().Read(reader);
    return object;
}

// Failures

static constexpr int32_t kBadRequest = 400, kServerError = 500;

static std::string TextFor(HRESULT result) {
    switch (result) {
        case E_OUTOFMEMORY: return "The server has too little memory for this request: send less at once.";
        case E_NOTIMPL: return "This server cannot do that with these geometries.";
        case E_INVALIDARG: return "A parameter has a value that does not fit the others, or is out of its range.";
        case E_POINTER: return "A parameter is missing.";
        default: return "The operation has failed.";
    }
}

// Says what went wrong, under a status that tells whether the request or the server is to blame.
static int32_t WriteError(JsonWriter& writer, HRESULT result, const std::u16string& limit,
                          std::vector<std::string> details) {
    ComPtr<IErrorInfo> info;
    GetErrorInfo(0, info.Receive());
    TextHolder text;
    if (info) info->GetDescription(text.Receive());
    const bool isExplained = !limit.empty() || !text.View().empty();
    const bool isBadRequest = isExplained || result == E_INVALIDARG || result == E_POINTER;
    const int32_t status = isBadRequest ? kBadRequest : kServerError;

    char code[11];
    std::snprintf(code, sizeof code, "0x%08X", static_cast<uint32_t>(result));
    details.emplace_back(code);
    writer.Reset();
    writer.StartObject();
    writer.StartObject("error");
    writer.WriteInteger("code", status);
    writer.WriteString("message", isExplained ? ToUtf8(limit.empty() ? text.View() : limit) : TextFor(result));
    writer.StartArray("details");
    for (const std::string& detail : details) writer.WriteString({}, detail);
    writer.EndArray();
    writer.EndObject();
    writer.EndObject();
    return status;
}

// Requests

static std::string BytesOf(SAFEARRAY* array) {
    if (!array) return {};
    if (array->type != VT_UI1) throw FailedCall{DISP_E_TYPEMISMATCH};
    return {static_cast<const char*>(array->data), array->elements};
}

static void Answer(GeometryServer& server, JSONWriter& writer, std::string_view name, std::string text,
                   std::vector<std::string>& details) {
    const auto* operation = std::ranges::find(kOperations, name, &RestOperation::name);
    if (operation == std::end(kOperations)) {
        Fail(E_INVALIDARG, ToUtf16("There is no operation \"" + std::string(name) + "\" here."),
             IRESTRequestHandler::Id);
    }
    RestRequest request(server, writer, std::move(text), details);
    writer.Inside().StartObject();
    operation->answer(request);
    writer.Inside().EndObject();
}

HRESULT GeometryServer::HandleRESTRequest(const char16_t* operation, SAFEARRAY* request, IJSONObject** properties,
                                          VARIANT* response) {
    if (!properties || !response) return E_POINTER;
    *properties = nullptr;
    VariantInit(response);
    return AtBoundary([&] {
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
        const RequestLimitScope limits(limits_);
        const HRESULT result = AtBoundary([&] {
            Answer(*this, *writer_, ToUtf8(operation), BytesOf(request), details);
            return S_OK;
        });
        if (Failed(result)) {
            const int32_t status = WriteError(writer, result, limits.Complaint(), std::move(details));
            headers->Inside().Add("Status", {static_cast<double>(status)});
        }
        const std::string_view text = writer.Text();
        ArrayHolder bytes(VT_UI1, static_cast<uint32_t>(text.size()));
        std::memcpy(bytes->data, text.data(), text.size());
        response->parray = bytes.Detach();
        response->vt = VT_ARRAY | VT_UI1;
        *properties = headers.Detach();
        return S_OK;
    });
}

}  // namespace ZEPH
