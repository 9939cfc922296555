/*
 * Reads the body of a REST request into typed parameters and writes geometries and numbers into
 * the answer. An operation passes its parameters to Read, which goes through the members of the
 * JSON object and calls the reader that fits each. On the way vertices are counted against the
 * limits and curves are noted; the curves are turned into lines when all members have been read,
 * as only then the spatial reference is sure to be known. Problems are thrown, with hints for the
 * caller collected beside them.
 */
#include "service/framework/RestRequest.h"

#include <algorithm>
#include <limits>

#include "geometry/points/Point.h"
#include "platform/base/Text.h"
#include "platform/http/Download.h"
#include "runtime/WorkLimits.h"

namespace ZEPH {

static constexpr Failure kGeometrySyntax{GEOMETRY_E_JSON_SYNTAX, 529};
static constexpr Failure kOddPointArray{GEOMETRY_E_SHORT_POINT_ARRAY, 533};

RestRequest::RestRequest(GeometryServer& server, JSONWriter& writer, std::string text,
                         std::vector<std::string>& details)
    : server_(server), writer_(writer), reader_(ComPtr<JSONReader>::Adopt(new JSONReader)), details_(details) {
    if (!IsUtf8(text)) Fail(E_INVALIDARG, u"The request is not valid UTF-8.", IRESTRequestHandler::Id);
    Expect(Reader().SetText(std::move(text)));
}

// Failures

void RestRequest::FailSyntax() {
    // The reader says "expected JSONNumber, got JSONString at 17".
    const std::string& error = Reader().Error();
    // That example gives the details "expected JSONNumber, got JSONString" and "at character 17":
    // position + 3 keeps the blank before the number. Without " at " the whole text becomes one
    // detail.
    const size_t position = error.rfind(" at ");
    details_.push_back(error.substr(0, position));
    if (position != error.npos) details_.push_back("at character" + error.substr(position + 3));
    Fail(GEOMETRY_E_JSON_SYNTAX, u"JSON syntax error", IRESTRequestHandler::Id);
}

void RestRequest::NoteUnknown(std::string_view name) {
    constexpr size_t kMostNames = 10, kMostCharacters = 50;
    // Bounds what a request full of strange names adds to the error answer. The ten include
    // details of other kinds.
    if (details_.size() >= kMostNames || name.size() > kMostCharacters) return;
    details_.push_back("The member " + std::string(name) + " is unknown here.");
}

void RestRequest::FailWord(const std::string& word, const std::vector<std::string_view>& choices) {
    details_.push_back(word);
    FailChoice(word, choices);
}

void FailMissing(std::string_view parameter) {
    Fail(E_INVALIDARG, ToUtf16("The parameter " + std::string(parameter) + " is missing."), IRESTRequestHandler::Id);
}

// Parameters

void RestRequest::Read(std::initializer_list<RestParameter> parameters) {
    // Bit i stands for parameter i, so a list can have at most 32 entries.
    uint32_t found = 0;
    ReadObject([&](std::string_view name) {
        const auto* parameter =
            std::ranges::find_if(parameters, [&](const RestParameter& p) { return EqualNoCase(p.name, name); });
        if (parameter == parameters.end()) return false;
        // A null counts as left out: the bit stays unset, so a required parameter is reported
        // missing and an optional one keeps what it had.
        if (Reader().IsNull()) {
            Expect(Reader().SkipToken());
            return true;
        }
        try {
            parameter->read(*this);
        } catch (const FailedCall&) {
            Advise("This is about the parameter " + std::string(parameter->name) + ".");
            throw;
        }
        found |= 1u << (parameter - parameters.begin());
        return true;
    });
    for (uint32_t i = 0; i < parameters.size(); ++i) {
        const RestParameter& parameter = parameters.begin()[i];
        if (parameter.presence == kRequired && !(found >> i & 1)) FailMissing(parameter.name);
    }
    // Waits until here because members come in any order, and the tolerance that decides how fine
    // the lines get comes from the reference.
    const auto* const own = std::ranges::find_if(parameters, &RestParameter::reference);
    if (own != parameters.end()) MakeLinesOfCurves(own->reference->Get());
}

// Lines that stray no further than the tolerance of the reference: a thousandth is little of a metre, and much of a
// degree.
void RestRequest::MakeLinesOfCurves(ISpatialReference* reference) {
    if (curves_.empty()) return;
    double tolerance = 0;
    Check(Require<ISpatialReferenceTolerance>(reference, kUnknownSystem)->GetXYTolerance(&tolerance));
    // The curves are the same objects as those in the parameters, so the operation sees the lines.
    ForEach(curves_, reference, [&](IGeometry& curve) { Check(Query<IPolycurve>(&curve)->Densify(0, tolerance)); });
}

void RestRequest::ReadValue(std::string& value) {
    std::string_view text;
    Expect(Reader().ReadString(text));
    value = text;
}

void RestRequest::ReadValue(std::optional<double>& value) {
    double number = std::numeric_limits<double>::quiet_NaN();
    ReadValue(number);
    if (number == number) value = number;
}

void RestRequest::ReadValue(ComPtr<ISpatialReference>& reference) {
    // Either an object that describes the system or its bare code, such as 4326; a code in quotes
    // is not a number and fails.
    if (Reader().IsObjectStart()) {
        Check(server_.Converter().ReadSpatialReference(ReaderObject(), reference.Receive()));
    } else {
        int32_t code = 0;
        ReadValue(code);
        Check(server_.Environment().CreateSpatialReference(code, reference.Receive()));
    }
    reference = PreparedReference(reference.Get());
}

void RestRequest::ReadValue(ComPtr<IUnit>& unit) {
    int32_t code = 0;
    ReadValue(code);
    Check(server_.Environment().CreateUnit(code, unit.Receive()));
}

void RestRequest::ReadNumbers(std::vector<double>& numbers) {
    ReadArray([&] { ReadValue(numbers.emplace_back(std::numeric_limits<double>::quiet_NaN())); });
}

// Geometries

ComPtr<IGeometry> RestRequest::ReadPlainGeometry() {
    ComPtr<IGeometry> geometry;
    const HRESULT result = server_.Converter().ReadGeometry(ReaderObject(), kAnyGeometryType, VARIANT_FALSE,
                                                            VARIANT_FALSE, geometry.Receive());
    // The hint has to be added before Check, which throws when the result is a failure. A success
    // without a geometry is caught too and ends as a syntax error.
    if (!geometry) {
        Advise(R"(Geometries are {"x": 1, "y": 2}, {"points": [[1, 2], [3, 4]]}, {"paths": [[[0, 0], [1, 1]]]} or )"
               R"({"rings": [[[0, 0], [0, 1], [1, 1], [0, 0]]]}.)");
    }
    Check(result);
    if (!geometry) Fail(kGeometrySyntax, IJSONDeserializer::Id);
    NoteRead(*geometry);
    return geometry;
}

void RestRequest::NoteRead(IGeometry& geometry) {
    // Counts while reading, so a list that is too long is stopped at the geometry that exceeds the
    // limit and not after all of them are in memory.
    WorkLimits::Current().Add(VertexCount(geometry));
    VARIANT_BOOL hasCurves = VARIANT_FALSE;
    // A point has no segments, so the query gives nothing and the geometry counts as one without
    // curves.
    const auto segments = Query<ISegmentCollection>(&geometry);
    if (segments) Check(segments->HasNonLinearSegments(&hasCurves));
    if (hasCurves) curves_.push_back(&geometry);
}

void RestRequest::ReadValue(ComPtr<IPolyline>& polyline) {
    const HRESULT result =
        server_.Converter().ReadPolyline(ReaderObject(), VARIANT_FALSE, VARIANT_FALSE, polyline.Receive());
    if (!polyline) Advise(R"(A single line is sent without its type, as {"paths": [[[0, 0], [1, 1]]]}.)");
    Check(result);
    if (!polyline) Fail(kGeometrySyntax, IJSONDeserializer::Id);
    NoteRead(*polyline);
}

void RestRequest::ReadValue(ComPtr<IGeometry>& geometry) {
    const auto advise = [&] {
        Advise(R"(A geometry is sent as {"geometryType": "zephGeometryPoint", "geometry": {"x": 1, "y": 2}}.)");
    };
    // Kept aside, since the type may stand before or after the geometry; the two are compared when
    // the object is at its end.
    std::optional<GeometryTypeCode> type;
    if (!Reader().IsObjectStart()) advise();
    ReadObject([&](std::string_view name) {
        if (EqualNoCase(name, "geometryType")) type = ReadWord<GeometryTypeCode>();
        else if (EqualNoCase(name, "geometry")) geometry = ReadPlainGeometry();
        else return false;
        return true;
    });
    if (!geometry) {
        advise();
        Fail(kGeometrySyntax, IJSONDeserializer::Id);
    }
    if (!type) FailMissing("geometryType");
    if (TypeOf(*geometry) != *type) {
        Fail(E_INVALIDARG, u"The geometry is not of the type that geometryType names.", IRESTRequestHandler::Id);
    }
}

void RestRequest::ReadShortForm(Geometries& points) {
    std::vector<double> numbers;
    ReadArray([&] {
        // Looks ahead without taking the token, so the hint is already there when ReadValue fails
        // on a list such as [[1,2],[3,4]].
        const JsonToken token = Reader().PeekToken();
        if (token == JsonToken::StartOfArray || token == JsonToken::StartOfObject) {
            Advise(R"(Points are sent as a flat list, [x1, y1, x2, y2], and all geometries as )"
                   R"({"geometryType": "zephGeometryPoint", "geometries": [{"x": 1, "y": 2}]}.)");
        }
        ReadValue(numbers.emplace_back(std::numeric_limits<double>::quiet_NaN()));
    });
    if (numbers.size() % 2) Fail(kOddPointArray, IRESTRequestHandler::Id);
    // Two numbers are one vertex: [1,2,3,4,5,6] counts 3. The count comes before the points are
    // made.
    WorkLimits::Current().Add(static_cast<double>(numbers.size()) / 2);
    points.reserve(points.size() + numbers.size() / 2);
    for (size_t i = 0; i < numbers.size(); i += 2) {
        points.push_back(ComPtr<IPoint>(Create<Point>(WKSPoint{numbers[i], numbers[i + 1]})));
    }
}

void RestRequest::ReadValue(Geometries& geometries) { ReadGeometries(geometries, 0); }

void RestRequest::ReadGeometries(Geometries& geometries, int depth) {
    // The short form has no type to declare, and an empty array is a valid, empty list.
    if (Reader().IsArrayStart()) return ReadShortForm(geometries);

    std::optional<GeometryTypeCode> declared, found;
    bool hasGeometries = false, isFetched = false;
    ReadObject([&](std::string_view name) {
        if (EqualNoCase(name, "geometryType")) {
            declared = ReadWord<GeometryTypeCode>();
        } else if (EqualNoCase(name, "geometries")) {
            hasGeometries = true;
            ReadArray([&] {
                geometries.push_back(ReadPlainGeometry());
                const GeometryTypeCode type = TypeOf(*geometries.back());
                // The first geometry is compared with itself and sets the type; each later one has
                // to agree with it.
                if (found.value_or(type) != type) {
                    Fail(E_INVALIDARG, u"All geometries of a list must be of one type.", IRESTRequestHandler::Id);
                }
                found = type;
            });
        } else if (EqualNoCase(name, "url") && !hasGeometries && !isFetched) {
            isFetched = true;
            ReadFromUrl(depth, [&] { ReadGeometries(geometries, depth + 1); });
        } else {
            return false;
        }
        return true;
    });
    if (isFetched) return;
    if (!hasGeometries) {
        Advise(R"(Geometries are sent as {"geometryType": "zephGeometryPoint", "geometries": [{"x": 1, "y": 2}]}.)");
        Fail(kGeometrySyntax, IJSONDeserializer::Id);
    }
    if (!declared) FailMissing("geometryType");
    // Fails for an empty list as well: found is then unset and differs from any declared type. An
    // empty list has to be sent as the bare [].
    if (declared != found) {
        Fail(E_INVALIDARG, u"The list holds no geometry of the type that geometryType names.", IRESTRequestHandler::Id);
    }
}

// Takes a bare list of polygons or polylines, without geometryType, or an object whose only member
// is url. The document behind it is read by the same rules, one level deeper.
void RestRequest::ReadPolycurves(Geometries& polycurves, const GUID& kind, int depth) {
    if (Reader().IsObjectStart()) {
        bool isFetched = false;
        const auto fail = [] {
            Fail(E_FAIL, u"This parameter takes a list of geometries, or an object with one member, url.",
                 IRESTRequestHandler::Id);
        };
        ReadObject([&](std::string_view name) {
            if (!EqualNoCase(name, "url") || isFetched) fail();
            isFetched = true;
            ReadFromUrl(depth, [&] { ReadPolycurves(polycurves, kind, depth + 1); });
            return true;
        });
        if (!isFetched) fail();
        return;
    }
    ReadArray([&] {
        ComPtr<IGeometry> geometry = ReadPlainGeometry();
        void* asKind = nullptr;
        // The query only asks whether the geometry is of the kind; the reference it adds is given
        // back at once, as geometry keeps its own.
        if (Failed(geometry->QueryInterface(kind, &asKind))) {
            Advise(kind == IPolygon::Id ? R"(Polygons are sent as [{"rings": [[[0, 0], [0, 1], [1, 1], [0, 0]]]}].)"
                                        : R"(Polylines are sent as [{"paths": [[[0, 0], [1, 1]]]}].)");
            Fail(kGeometrySyntax, IJSONDeserializer::Id);
        }
        static_cast<IUnknown*>(asKind)->Release();
        polycurves.push_back(std::move(geometry));
    });
}

// A document may name a further one, but all of them together stay within what one request may cost.
template <class ReadDocument>
void RestRequest::ReadFromUrl(int depth, ReadDocument readDocument) {
    constexpr int kMostDocuments = 10, kDeepest = 10;
    // fetched_ runs through the whole request, for nested documents and for those named side by
    // side, so the eleventh is refused wherever it is named.
    if (depth > kDeepest || ++fetched_ > kMostDocuments) Fail(kGeometrySyntax, IJSONDeserializer::Id);
    std::string url;
    ReadValue(url);
    const std::string& prefix = server_.Limits().urlPrefix;
    if (prefix.empty()) {
        Fail(E_ACCESSDENIED, u"This server fetches no addresses: send the geometries themselves.",
             IRESTRequestHandler::Id);
    }
    if (!IsBelow(url, prefix)) {
        Fail(E_ACCESSDENIED, ToUtf16("This server fetches only addresses below " + prefix), IRESTRequestHandler::Id);
    }
    // The fetch gets the deadline of the request, so waiting for a host counts against the same
    // time.
    const Download document = Fetch(url, WorkLimits::Current().deadline);
    if (!document.error.empty()) Fail(E_FAIL, ToUtf16(url + ": " + document.error), IRESTRequestHandler::Id);

    // The document gets a reader of its own, because the outer one is still in the middle of its
    // object and goes on after the url when it is put back.
    const auto outer = std::exchange(reader_, ComPtr<JSONReader>::Adopt(new JSONReader));
    Expect(Reader().SetText(document.text));
    readDocument();
    reader_ = outer;
}

// The answer

void RestRequest::Write(std::string_view name, const std::vector<double>& numbers) {
    Writer().StartArray(name);
    for (const double number : numbers) Writer().WriteDoubleValue(number);
    Writer().EndArray();
}

void RestRequest::Write(std::string_view name, const Geometries& geometries) {
    Writer().StartArray(name);
    for (const auto& geometry : geometries) {
        // Asked between geometries, so that the time limit can stop a long answer halfway.
        WorkLimits::Current().GoOn();
        Check(server_.Converter().WriteGeometry(WriterObject(), nullptr, geometry.Get(), VARIANT_TRUE));
    }
    Writer().EndArray();
}

static std::string_view RequireWordFor(IGeometry& geometry) {
    const std::string_view word = WordFor(TypeOf(geometry));
    if (word.empty()) Fail(E_INVALIDARG, u"The result is of a kind that has no name here.", IRESTRequestHandler::Id);
    return word;
}

void RestRequest::WriteTyped(const Geometries& geometries) {
    // The type is taken from the first geometry, so an empty list has none and writes neither
    // member.
    if (geometries.empty()) return;
    Writer().WriteString("geometryType", RequireWordFor(*geometries.front()));
    Write("geometries", geometries);
}

void RestRequest::WriteTyped(IGeometry& geometry) {
    Writer().WriteString("geometryType", RequireWordFor(geometry));
    Check(server_.Converter().WriteGeometry(WriterObject(), u"geometry", &geometry, VARIANT_TRUE));
}

}  // namespace ZEPH
