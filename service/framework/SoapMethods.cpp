// SOAP methods are the methods of IGeometryServer3: the table names the elements that hold their parameters, in order.

#include "service/framework/SoapMethods.h"

#include <tuple>
#include <utility>

#include "platform/base/Text.h"
#include "platform/com/Holders.h"
#include "platform/xml/XmlNames.h"
#include "platform/xml/XmlSerializeData.h"
#include "service/framework/GeometryLists.h"
#include "service/framework/GeometryServer.h"
#include "service/framework/WireWords.h"
#include "zeph/DatumTransformations.h"
#include "zeph/Envelopes.h"

namespace ZEPH {

namespace {

// The type of elements that name none.
template <class I>
constexpr const char16_t* kTypeName = nullptr;
// Each interface that a method takes as input needs an entry here. SoapValue<I*> also puts the
// name into the text of its failure, and the null of the general template cannot be appended to a
// string.
template <>
constexpr const char16_t* kTypeName<ISpatialReference> = u"SpatialReference";
// A unit that does not name its type is read as a linear one, also where the method takes any
// IUnit.
template <>
constexpr const char16_t* kTypeName<IUnit> = u"LinearUnit";
template <>
constexpr const char16_t* kTypeName<ILinearUnit> = u"LinearUnit";
template <>
constexpr const char16_t* kTypeName<ITransformation> = u"GeoTransformation";
template <>
constexpr const char16_t* kTypeName<IEnvelope> = u"Envelope";
template <>
constexpr const char16_t* kTypeName<IGeometry> = u"Geometry";
template <>
constexpr const char16_t* kTypeName<IPolyline> = u"Polyline";
template <>
constexpr const char16_t* kTypeName<IGeometryArray> = u"ArrayOfGeometry";
template <>
constexpr const char16_t* kTypeName<IPolygonArray> = u"ArrayOfPolygon";
template <>
constexpr const char16_t* kTypeName<IPolylineArray> = u"ArrayOfPolyline";
template <>
constexpr const char16_t* kTypeName<IDoubleArray> = u"ArrayOfDouble";

// -1 when an optional element is missing.
int32_t Find(XmlSerializeData& request, const SoapParameter& parameter) {
    // Three outcomes: a failing code is thrown by Check, S_OK means found, and any other success
    // means that the element is missing.
    int32_t index = -1;
    const HRESULT result = request.Find(parameter.name, &index);
    Check(result);
    if (result == S_OK) return index;
    if (parameter.isRequired) FailMissingElement(parameter.name);
    return -1;
}

// After reading a parameter. Says which element of the request is wrong.
void CheckRead(const XmlSerializeData& request, HRESULT result) {
    if (Succeeded(result)) return;
    ComPtr<IErrorInfo> info;
    TextHolder reason;
    // GetErrorInfo takes the information off the thread, so it can be read only once. Its
    // description is kept in `reason` and goes into the new text.
    if (GetErrorInfo(0, info.Receive()) == S_OK) info->GetDescription(reason.Receive());
    std::u16string text = u"The element " + ToUtf16(request.UnreadableElement()) + u" cannot be read";
    if (!reason.View().empty()) text.append(u": ").append(reason.View());
    else if (result == REGDB_E_CLASSNOTREG) text += u": its type (xsi:type) is missing or unknown.";
    else if (result == E_NOINTERFACE) text += u": an element in it has the type (xsi:type) of something else.";
    else text += u".";
    // The code stays that of the reader, so callers can still tell the kinds of failure apart;
    // only the text is new.
    Fail(result, text, IRequestHandler::Id);
}

// A parameter on its way from the request into the method, or from there into the response.
template <class T>
struct SoapValue;

// An object that goes into the method. It stays null when an optional element is missing, and the
// method has to cope with that.
template <class I>
struct SoapValue<I*> {
    // Keeps the object alive during the call, for the method gets a bare pointer.
    ComPtr<I> object;

    void Read(XmlSerializeData& request, const SoapParameter& parameter) {
        const int32_t index = Find(request, parameter);
        if (index < 0) return;
        ComPtr<IUnknown> read;
        CheckRead(request, request.GetObject(index, kXmlNamespace, kTypeName<I>, read.Receive()));
        object = Query<I>(read);
        // Two cases. If something was read but is no I, only a linear unit may be left out: an
        // angular unit in OffsetUnit counts as no unit, while a wrong object in any other element
        // fails, even an optional one. If nothing was read, the element has to be optional.
        const bool mayBeNone = read ? std::is_same_v<I, ILinearUnit> : !parameter.isRequired;
        if (object || mayBeNone) return;  // units of another kind count as none
        Fail(E_INVALIDARG, u"The element " + std::u16string(parameter.name) + u" holds no " + kTypeName<I> + u".",
             IRequestHandler::Id);
    }
    I* Argument() { return object.Get(); }
    void Write(IXMLSerializeData&, const SoapParameter&) const {}
};

// An object that comes out of the method. Read does nothing, but the parameter still takes its
// place in the table, which gives the name for the response. A method that succeeds without an
// object leaves the element out.
template <class I>
struct SoapValue<I**> {
    ComPtr<I> object;

    void Read(XmlSerializeData&, const SoapParameter&) {}
    I** Argument() { return object.Receive(); }
    void Write(IXMLSerializeData& response, const SoapParameter& parameter) const {
        if (object) Check(response.AddObject(parameter.name, object.Get()));
    }
};

// A number that comes out. Unlike an object it is written in any case, also when it is 0.
template <>
struct SoapValue<double*> {
    double value = 0;

    void Read(XmlSerializeData&, const SoapParameter&) {}
    double* Argument() { return &value; }
    void Write(IXMLSerializeData& response, const SoapParameter& parameter) const {
        Check(response.AddDouble(parameter.name, value));
    }
};

// Text that goes in. The holder owns it until the results are written, so the pointer from
// Argument holds for the whole call.
template <>
struct SoapValue<const char16_t*> {
    TextHolder text;

    void Read(XmlSerializeData& request, const SoapParameter& parameter) {
        const int32_t index = Find(request, parameter);
        if (index >= 0) CheckRead(request, request.GetString(index, text.Receive()));
    }
    const char16_t* Argument() { return text.Get(); }
    void Write(IXMLSerializeData&, const SoapParameter&) const {}
};

// These plain functions win over the template below, which takes every other type for a choice of
// words. A new type that is not sent as a word needs its own overload.
HRESULT Get(XmlSerializeData& request, int32_t index, double& value) { return request.GetDouble(index, &value); }
HRESULT Get(XmlSerializeData& request, int32_t index, int32_t& value) { return request.GetInteger(index, &value); }
HRESULT Get(XmlSerializeData& request, int32_t index, VARIANT_BOOL& value) { return request.GetBoolean(index, &value); }
// The direction is sent as a boolean, not as a word: true is Forward, false is Reverse.
HRESULT Get(XmlSerializeData& request, int32_t index, TransformDirection& value) {
    VARIANT_BOOL isForward = VARIANT_TRUE;
    const HRESULT result = request.GetBoolean(index, &isForward);
    value = isForward ? TransformDirection::Forward : TransformDirection::Reverse;
    return result;
}

// All other choices are words.
template <class Choice>
HRESULT Get(XmlSerializeData& request, int32_t index, Choice& value) {
    // An unknown word is thrown from here together with the words that would do, so CheckRead does
    // not see it.
    TextHolder word;
    Check(request.GetString(index, word.Receive()));
    const auto choice = FromWord<Choice>(ToUtf8(word.View()));
    if (!choice) FailChoice(ToUtf8(word.View()), Words<Choice>());
    value = *choice;
    return S_OK;
}

// Plain values and choices that go in. The overloads of Get must stand above this template, or it
// will not find them.
template <class T>
struct SoapValue {
    T value{};

    void Read(XmlSerializeData& request, const SoapParameter& parameter) {
        const int32_t index = Find(request, parameter);
        // The table keeps what stands in for a missing element as a number, and it is cast to the
        // type of the parameter: a missing MaxDeviation becomes -1, a missing ExtendHow becomes
        // ExtendNoEndAttributes.
        if (index < 0) value = static_cast<T>(parameter.otherwise);
        else CheckRead(request, Get(request, index, value));
    }
    T Argument() { return value; }
    void Write(IXMLSerializeData&, const SoapParameter&) const {}
};

template <auto kMethod>
struct SoapCall;

// Takes the parameter types from the method's own signature and makes one SoapValue for each. The
// table's names are matched to them by position alone, so a row must name as many elements as the
// method has parameters, in the same order, results included. For Simplify these are
// SpatialReference, InGeometryArray and Result.
template <class Face, class... Parameters, HRESULT (Face::*kMethod)(Parameters...)>
struct SoapCall<kMethod> {
    static void Run(GeometryServer& server, const SoapMethod& method, XmlSerializeData& request,
                    IXMLSerializeData& response) {
        RunWith(server, method, request, response, std::index_sequence_for<Parameters...>());
    }

private:
    template <size_t... kIndexes>
    static void RunWith(GeometryServer& server, const SoapMethod& method, XmlSerializeData& request,
                        IXMLSerializeData& response, std::index_sequence<kIndexes...>) {
        // Holds all values until the end, since the method writes its results through pointers
        // into them. The comma folds run from left to right: of several missing elements the first
        // in the table is reported, and results are written in the table's order, such as Areas
        // before Lengths.
        std::tuple<SoapValue<Parameters>...> values;
        (std::get<kIndexes>(values).Read(request, method.parameters[kIndexes]), ...);
        // Reading is a step of its own because C++ leaves open in which order arguments are
        // evaluated. A failure is thrown here, before any result is written.
        Check((server.*kMethod)(std::get<kIndexes>(values).Argument()...));
        (std::get<kIndexes>(values).Write(response, method.parameters[kIndexes]), ...);
    }
};

// Two elements make one parameter here.
void RunOffset(GeometryServer& server, const SoapMethod&, XmlSerializeData& request, IXMLSerializeData& response) {
    // Reads and writes with the same SoapValue types as SoapCall, but names the elements itself,
    // so the parameter list in its table row is empty.
    SoapValue<ISpatialReference*> reference;
    SoapValue<IGeometryArray*> geometries;
    SoapValue<ILinearUnit*> unit;
    SoapValue<double> distance, bevelRatio;
    SoapValue<OffsetHow> how;
    SoapValue<VARIANT_BOOL> simplifies;
    SoapValue<IGeometryArray**> results;
    reference.Read(request, {u"SpatialReference"});
    geometries.Read(request, {u"InGeometryArray"});
    distance.Read(request, {u"OffsetDistance"});
    unit.Read(request, {u"OffsetUnit", false});
    how.Read(request, {u"OffsetHow"});
    bevelRatio.Read(request, {u"BevelRatio", false});
    simplifies.Read(request, {u"SimplifyResult"});
    // OffsetHow and SimplifyResult go in as one number, with simplifying in the lowest bit: a how
    // of 4 would be passed as 5 with it and as 4 without. The values behind the words have to
    // leave that bit free.
    Check(server.Offset(reference.Argument(), geometries.Argument(), distance.value, unit.Argument(),
                        how.value | (simplifies.value ? 1 : 0), bevelRatio.value, results.Argument()));
    results.Write(response, {u"Result"});
}

using S = IGeometryServer3;

constexpr double kYes = VARIANT_TRUE;

// clang-format off
constexpr SoapMethod kMethods[] = {
    {"Project", SoapCall<&S::Project>::Run,
     {{u"InSpatialReference"}, {u"OutSpatialReference"}, {u"TransformForward", false}, {u"Transformation", false}, {u"Extent", false},
      {u"InGeometryArray"}, {u"Result"}}},
    {"Buffer", SoapCall<&S::Buffer>::Run,
     {{u"InSpatialReference"}, {u"BufferSpatialReference", false}, {u"OutSpatialReference", false}, {u"Distances"}, {u"Unit", false},
      {u"UnionResults"}, {u"InGeometryArray"}, {u"Result"}}},
    {"BufferGeodesic", SoapCall<&S::BufferGeodesic>::Run,
     {{u"InSpatialReference"}, {u"OutSpatialReference", false}, {u"Distances"}, {u"MaxDeviation", false, -1}, {u"LinearUnit", false},
      {u"UnionResults"}, {u"InGeometryArray"}, {u"Result"}}},
    {"Relation", SoapCall<&S::Relation>::Run,
     {{u"SpatialReference"}, {u"InGeometryArray1"}, {u"InGeometryArray2"}, {u"RelationName"}, {u"RelationParameter", false}, {u"Result"}}},
    {"Densify", SoapCall<&S::Densify>::Run,
     {{u"SpatialReference"}, {u"InGeometryArray"}, {u"MaxSegmentLength"}, {u"UseDeviationDensification"}, {u"DensificationParameter"}, {u"Result"}}},
    {"Simplify", SoapCall<&S::Simplify>::Run, {{u"SpatialReference"}, {u"InGeometryArray"}, {u"Result"}}},
    {"FindSRByWKID", SoapCall<&S::FindSRByWKID>::Run,
     {{u"authority", false}, {u"WKID"}, {u"WKID_Z", false, -1}, {u"DefaultXYResolution", false, kYes}, {u"DefaultXYTolerance", false, kYes}, {u"Result"}}},
    {"FindSRByWKT", SoapCall<&S::FindSRByWKT>::Run,
     {{u"WKT"}, {u"WKT_Z", false}, {u"DefaultXYResolution", false, kYes}, {u"DefaultXYTolerance", false, kYes}, {u"Result"}}},
    {"FindUnitsByWKID", SoapCall<&S::FindUnitsByWKID>::Run, {{u"authority", false}, {u"WKID"}, {u"Result"}}},
    {"FindUnitsByWKT", SoapCall<&S::FindUnitsByWKT>::Run, {{u"WKT"}, {u"Result"}}},
    {"GetAreasAndLengths", SoapCall<&S::GetAreasAndLengths2>::Run,
     {{u"SpatialReference"}, {u"InPolygonArray"}, {u"LengthUnit", false}, {u"AreaUnit", false}, {u"AreaUnitEnum", false}, {u"Areas"}, {u"Lengths"}}},
    {"GetAreasAndLengths2", SoapCall<&S::GetAreasAndLengths2>::Run,
     {{u"SpatialReference"}, {u"InPolygonArray"}, {u"LengthUnit", false}, {u"AreaUnit", false}, {u"AreaUnitEnum", false}, {u"Areas"}, {u"Lengths"}}},
    {"GetLengths", SoapCall<&S::GetLengths2>::Run, {{u"SpatialReference"}, {u"InPolylineArray"}, {u"LengthUnit", false}, {u"Result"}}},
    {"GetLengths2", SoapCall<&S::GetLengths2>::Run, {{u"SpatialReference"}, {u"InPolylineArray"}, {u"LengthUnit", false}, {u"Result"}}},
    {"GetLabelPoints", SoapCall<&S::GetLabelPoints>::Run, {{u"SpatialReference"}, {u"InPolygonArray"}, {u"Result"}}},
    {"DensifyGeodesic", SoapCall<&S::DensifyGeodesic>::Run,
     {{u"SpatialReference"}, {u"InGeometryArray"}, {u"MaxSegmentLength"}, {u"LengthUnit", false}, {u"Result"}}},
    {"GetLengthsGeodesic", SoapCall<&S::GetLengthsGeodesic>::Run, {{u"SpatialReference"}, {u"InPolylineArray"}, {u"LengthUnit", false}, {u"Result"}}},
    {"GetAreasAndLengthsGeodesic", SoapCall<&S::GetAreasAndLengthsGeodesic>::Run,
     {{u"SpatialReference"}, {u"InPolygonArray"}, {u"LengthUnit", false}, {u"AreaUnit", false}, {u"AreaUnitEnum", false}, {u"AreasGeodesic"}, {u"LengthsGeodesic"}}},
    {"GetLengthsPreserveShape", SoapCall<&S::GetLengthsPreserveShape>::Run, {{u"SpatialReference"}, {u"InPolylineArray"}, {u"LengthUnit", false}, {u"Result"}}},
    {"GetAreasAndLengthsPreserveShape", SoapCall<&S::GetAreasAndLengthsPreserveShape>::Run,
     {{u"SpatialReference"}, {u"InPolygonArray"}, {u"LengthUnit", false}, {u"AreaUnit", false}, {u"AreaUnitEnum", false}, {u"Areas"}, {u"Lengths"}}},
    {"GetDistance", SoapCall<&S::GetDistance>::Run, {{u"SpatialReference"}, {u"G1"}, {u"G2"}, {u"DistanceUnit", false}, {u"Result"}}},
    {"GetDistanceGeodesic", SoapCall<&S::GetDistanceGeodesic>::Run, {{u"SpatialReference"}, {u"G1"}, {u"G2"}, {u"DistanceUnit", false}, {u"Result"}}},
    {"Union", SoapCall<&S::Union>::Run, {{u"SpatialReference"}, {u"InGeometryArray"}, {u"Result"}}},
    {"Intersect", SoapCall<&S::Intersect>::Run, {{u"SpatialReference"}, {u"InGeometryArray1"}, {u"InGeometry2"}, {u"Result"}}},
    {"Difference", SoapCall<&S::Difference>::Run, {{u"SpatialReference"}, {u"InGeometryArray1"}, {u"InGeometry2"}, {u"Result"}}},
    {"Cut", SoapCall<&S::Cut>::Run, {{u"SpatialReference"}, {u"Targets"}, {u"Cutter"}, {u"CutIndexResult"}, {u"Result"}}},
    {"TrimExtend", SoapCall<&S::TrimExtend>::Run,
     {{u"SpatialReference"}, {u"InPolylineArray"}, {u"TrimExtendTo"}, {u"ExtendHow", false, ExtendNoEndAttributes}, {u"Result"}}},
    {"Offset", RunOffset, {}},
    {"Generalize", SoapCall<&S::Generalize>::Run, {{u"SpatialReference"}, {u"InGeometryArray"}, {u"MaxDeviation"}, {u"DeviationUnit", false}, {u"Result"}}},
    {"Reshape", SoapCall<&S::Reshape>::Run, {{u"SpatialReference"}, {u"Target"}, {u"Reshaper"}, {u"Result"}}},
    {"ConvexHull", SoapCall<&S::ConvexHull>::Run, {{u"SpatialReference"}, {u"InGeometryArray"}, {u"Result"}}},
    {"AutoComplete", SoapCall<&S::AutoComplete>::Run, {{u"SpatialReference"}, {u"InPolygons"}, {u"InCompletionLines"}, {u"Result"}}},
};
// clang-format on

}  // namespace

// The result points into the constant table, so it stays valid and nobody has to free it. Null
// means that there is no such method, which the caller has to report.
const SoapMethod* FindSoapMethod(std::string_view name) {
    for (const SoapMethod& method : kMethods) {
        // Whole names are compared. GetLengths and GetLengths2 are rows of their own that run the
        // same method with the same elements, and differ only in the name of the response:
        // GetLengthsResponse and GetLengths2Response.
        if (EqualNoCase(method.name, name)) return &method;
    }
    return nullptr;
}

}  // namespace ZEPH
