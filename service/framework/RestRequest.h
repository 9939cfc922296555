// One REST request: its parameters, read from a JSON object, and the answer that is written for it.
//
//     ComPtr<ISpatialReference> reference;
//     Geometries geometries;
//     request.Read({{"sr", reference, kRequired}, {"geometries", geometries}});
//
// Names count in upper and lower case alike. Of several equal ones the last holds, but geometries add up; null is none.
// Unknown ones are passed over, but a request that fails names them: one of them may be a needed one in another spelling.
// Every failure is thrown, and says in its error information what is wrong.

#pragma once

#include <concepts>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "service/framework/GeometryLists.h"
#include "service/framework/GeometryServer.h"
#include "service/framework/WireWords.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

class RestRequest;

enum Presence : bool { kOptional, kRequired };

// A parameter and what it is read into, or a function that reads it.
struct RestParameter {
    template <class T>
    RestParameter(std::string_view name, T& target, Presence presence = kOptional);
    template <std::invocable Read>
    RestParameter(std::string_view name, const Read& read, Presence presence = kOptional)
        : name(name), read([&read](RestRequest&) { read(); }), presence(presence) {}

    std::string_view name;
    std::function<void(RestRequest&)> read;
    Presence presence;
    const ComPtr<ISpatialReference>* reference = nullptr;  // where it is read into; null for all else
};

class RestRequest {
public:
    // `details` receives what makes a failure clearer than its text alone.
    RestRequest(GeometryServer& server, JSONWriter& writer, std::string text, std::vector<std::string>& details);

    GeometryServer& Server() const { return server_; }

    // Reads the whole request. A required parameter that is missing fails by its name. The geometries are in the first
    // spatial reference of the list.
    void Read(std::initializer_list<RestParameter> parameters);

    // Values. Units and spatial references are codes, spatial references also objects.
    void ReadValue(double& value) { Expect(Reader().ReadDouble(value)); }
    void ReadValue(int32_t& value) { Expect(Reader().ReadInteger(value)); }
    void ReadValue(bool& value) { Expect(Reader().ReadBoolean(value)); }
    void ReadValue(std::optional<double>& value);  // "NaN" is none
    void ReadValue(std::string& value);
    void ReadValue(ComPtr<ISpatialReference>& reference);
    void ReadValue(ComPtr<IUnit>& unit);
    void ReadValue(ComPtr<IPolyline>& polyline);
    void ReadValue(ComPtr<IGeometry>& geometry);  // with its type: {"geometryType": ..., "geometry": ...}
    void ReadValue(Geometries& geometries);       // of one type, or the flat list x1, y1, x2, y2
    template <class T>
    void ReadValue(std::optional<T>& value) {
        ReadValue(value.emplace());
    }
    template <class Choice>
    requires std::is_enum_v<Choice>
    void ReadValue(Choice& choice) { choice = ReadWord<Choice>(); }

    void ReadPolygons(Geometries& polygons) { ReadPolycurves(polygons, IPolygon::Id, 0); }
    void ReadPolylines(Geometries& polylines) { ReadPolycurves(polylines, IPolyline::Id, 0); }
    void ReadNumbers(std::vector<double>& numbers);

    JsonReader& Reader() { return reader_->Inside(); }
    IJSONReader* ReaderObject() { return reader_.Get(); }  // for the converter

    void Expect(JsonToken token) { Expect(Reader().ExpectToken(token)); }
    void Expect(bool succeeded) {
        if (!succeeded) FailSyntax();
    }
    template <class ReadItem>
    void ReadArray(ReadItem readItem) {
        Expect(JsonToken::StartOfArray);
        while (Reader().PeekToken() != JsonToken::EndOfArray) readItem();
        Expect(JsonToken::EndOfArray);
    }
    // Calls with each member's name. Whoever does not read the member's value answers false.
    template <class ReadMember>
    void ReadObject(ReadMember readMember) {
        Expect(JsonToken::StartOfObject);
        while (Reader().PeekToken() != JsonToken::EndOfObject) {
            std::string_view name;
            Expect(Reader().ReadMemberName(name));
            if (readMember(name)) continue;
            NoteUnknown(name);
            Expect(Reader().SkipValue());
        }
        Expect(JsonToken::EndOfObject);
    }

    // The answer is one JSON object, which is opened before the first call and closed after the last.
    JsonWriter& Writer() { return writer_.Inside(); }
    IJSONWriter* WriterObject() { return &writer_; }  // for the converter
    void Write(std::string_view name, const std::vector<double>& numbers);
    void Write(std::string_view name, const Geometries& geometries);  // without their types
    void WriteTyped(const Geometries& geometries);                    // nothing for an empty list
    void WriteTyped(IGeometry& geometry);

private:
    template <class Choice>
    Choice ReadWord();
    [[noreturn]] void FailSyntax();
    [[noreturn]] void FailWord(const std::string& word, const std::vector<std::string_view>& choices);
    void NoteUnknown(std::string_view name);
    void Advise(std::string advice) { details_.push_back(std::move(advice)); }  // shown when the request fails
    ComPtr<IGeometry> ReadPlainGeometry();
    void NoteRead(IGeometry& geometry);
    void MakeLinesOfCurves(ISpatialReference* reference);
    void ReadGeometries(Geometries& geometries, int depth);
    void ReadShortForm(Geometries& points);
    void ReadPolycurves(Geometries& polycurves, const GUID& kind, int depth);
    template <class ReadDocument>
    void ReadFromUrl(int depth, ReadDocument readDocument);

    GeometryServer& server_;
    JSONWriter& writer_;
    ComPtr<JSONReader> reader_;
    std::vector<std::string>& details_;
    Geometries curves_;  // those that have some
    int fetched_ = 0;
};

// "The parameter sr is missing."
[[noreturn]] void FailMissing(std::string_view parameter);

template <class T>
RestParameter::RestParameter(std::string_view name, T& target, Presence presence)
    : name(name), read([&target](RestRequest& request) { request.ReadValue(target); }), presence(presence) {
    if constexpr (std::is_same_v<T, ComPtr<ISpatialReference>>) reference = &target;
}

template <class Choice>
Choice RestRequest::ReadWord() {
    std::string word;
    ReadValue(word);
    const auto choice = FromWord<Choice>(word);
    if (!choice) FailWord(word, Words<Choice>());
    return *choice;
}

}  // namespace ZEPH
