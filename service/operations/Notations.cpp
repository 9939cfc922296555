// Coordinates as map notations, and back: MGRS, USNG, UTM, GEOREF, GARS, and three ways of writing degrees.

#include <algorithm>
#include <span>

#include "platform/base/Text.h"
#include "projection/notations/Notations.h"
#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"
#include "spatialref/projecting/PointProjection.h"
#include "spatialref/systems/SharedSystems.h"

namespace ZEPH {

using projection::Corner;
using projection::Hemisphere;
using projection::Notations;

namespace {

// What a writer gets once the request's wishes have been completed with the notation's defaults
// and brought within its limits. The writers in the table pass these values on without checking
// them again, and those of notations without such a choice ignore the fields they have no use for.
struct NotationOptions {
    int digits;
    bool rounds, spaces;
    uint32_t mode;
};

// A word a request may send as its mode and the number it becomes. The number has a meaning within
// its own notation only: MGRS combines bits, while UTM and GARS merely tell zero from anything
// else.
struct NotationMode {
    std::string_view name;
    uint32_t value;
};

constexpr NotationMode kMgrsModes[] = {
    {"mgrsDefault", 0},
    {"mgrsNewStyle", projection::kNewLetters},
    {"mgrsOldStyle", projection::kOldLetters},
    {"mgrsNewWith180InZone01", projection::kNewLetters | projection::kMeridian180InZone1},
    {"mgrsOldWith180InZone01", projection::kOldLetters | projection::kMeridian180InZone1},
};
// Zero must stay the value of each default, as FindMode answers 0 when a request names no mode.
constexpr NotationMode kUtmModes[] = {{"utmDefault", 0}, {"utmNorthSouth", 1}};
constexpr NotationMode kGarsModes[] = {{"garsDefault", 0}, {"garsLowerLeft", 0}, {"garsCenter", 1}};

// UTM reads and writes through this one mapping, so a text written in a mode can be read back in
// the same mode.
Hemisphere HemisphereOf(uint32_t mode) { return mode ? Hemisphere::NorthOrSouth : Hemisphere::FromBand; }

// One row for each notation, which keeps the two requests free of cases. Both functions are plain
// pointers, so the lambdas in the table cannot capture anything. An empty text from write, or no
// value from read, counts as a failure of that element, not of the request.
struct Notation {
    std::string_view name;
    // The first applies when a request gives no digits, the second is the upper limit. Where both
    // are 0, as for UTM and GARS, whatever a request asks for becomes 0.
    int usualDigits, mostDigits;
    bool usuallySpaced;
    std::span<const NotationMode> modes;
    std::string (*write)(const Notations&, WKSPoint, const NotationOptions&);
    std::optional<WKSPoint> (*read)(const Notations&, std::string_view, uint32_t mode);
};

// clang-format off
constexpr Notation kNotations[] = {
    {"MGRS", 5, 8, false, kMgrsModes,
     [](const Notations& n, WKSPoint p, const NotationOptions& o) { return n.ToMgrs(p, o.digits, o.rounds, o.spaces, o.mode); },
     [](const Notations& n, std::string_view text, uint32_t mode) { return n.FromMgrs(text, mode); }},
    {"USNG", 8, 8, true, {},
     [](const Notations& n, WKSPoint p, const NotationOptions& o) { return n.ToUsng(p, o.digits, o.rounds, o.spaces); },
     [](const Notations& n, std::string_view text, uint32_t) { return n.FromUsng(text); }},
    {"UTM", 0, 0, true, kUtmModes,
     [](const Notations& n, WKSPoint p, const NotationOptions& o) { return n.ToUtm(p, HemisphereOf(o.mode), o.spaces); },
     [](const Notations& n, std::string_view text, uint32_t mode) { return n.FromUtm(text, HemisphereOf(mode)); }},
    {"GeoRef", 5, 9, false, {},
     [](const Notations& n, WKSPoint p, const NotationOptions& o) { return n.ToGeoref(p, o.digits, o.rounds); },
     [](const Notations& n, std::string_view text, uint32_t) { return n.FromGeoref(text); }},
    {"GARS", 0, 0, false, kGarsModes,
     [](const Notations& n, WKSPoint p, const NotationOptions&) { return n.ToGars(p); },
     [](const Notations& n, std::string_view text, uint32_t mode) { return n.FromGars(text, mode ? Corner::Centre : Corner::LowerLeft); }},
    {"DMS", 2, 16, false, {},
     [](const Notations& n, WKSPoint p, const NotationOptions& o) { return n.ToSeconds(p, o.digits); },
     [](const Notations& n, std::string_view text, uint32_t) { return n.FromSeconds(text); }},
    {"DDM", 4, 16, false, {},
     [](const Notations& n, WKSPoint p, const NotationOptions& o) { return n.ToMinutes(p, o.digits); },
     [](const Notations& n, std::string_view text, uint32_t) { return n.FromMinutes(text); }},
    {"DD", 6, 16, false, {},
     [](const Notations& n, WKSPoint p, const NotationOptions& o) { return n.ToDegrees(p, o.digits); },
     [](const Notations& n, std::string_view text, uint32_t) { return n.FromDegrees(text); }},
};
// clang-format on

const Notation& FindNotation(std::string_view type) {
    // The reference returned points into the constant table, so it stays valid however long a
    // caller keeps it. Case does not matter: "georef" finds GeoRef.
    for (const Notation& notation : kNotations) {
        if (EqualNoCase(notation.name, type)) return notation;
    }
    FailChoice(type, NotationWords());
}

// A notation without modes ignores the word it is given, so "DD" with any mode still works. Where
// there are modes, an unknown word is refused together with the list of those that would do.
uint32_t FindMode(const Notation& notation, std::string_view name) {
    if (notation.modes.empty() || name.empty()) return 0;
    std::vector<std::string_view> names;
    for (const NotationMode& mode : notation.modes) {
        if (EqualNoCase(mode.name, name)) return mode.value;
        names.push_back(mode.name);
    }
    FailChoice(name, names);
}

// Notations hold points on the globe. Those of a map go there and back.
struct Globe {
    // Both members start as the same reference, and only a projected system has its globe replaced
    // by the geographic system beneath it. A reference without a usable geographic definition ends
    // here, before the notations are made from it.
    explicit Globe(ISpatialReference* reference) : map(reference), globe(reference) {
        if (const auto projected = Query<IProjectedCoordinateSystem>(reference)) {
            ComPtr<IGeographicCoordinateSystem> system;
            Check(projected->GetGeographicCoordinateSystem(system.Receive()));
            globe = system;
        }
        const auto definition = GeographicOf(SystemsOf(globe.Get()));
        if (!definition) Fail(kUnknownSystem);
        notations.emplace(*definition);
    }

    // Compares the pointers, not the definitions: they differ only when the constructor has put a
    // geographic system in place of a projected one.
    bool IsMap() const { return map != globe; }

    ComPtr<ISpatialReference> map, globe;
    // Optional because it can be made only after the definition has been found. Once the
    // constructor has finished it is filled, so the requests use it without asking.
    std::optional<Notations> notations;
};

// Nothing is written when all went well, so the presence of the member itself tells a client that
// something failed. The index counts from 0.
void WriteErrorIndex(RestRequest& request, const std::optional<size_t>& index) {
    if (index) request.Writer().WriteInteger("ErrorIndex", static_cast<int32_t>(*index));
}

}  // namespace

std::vector<std::string_view> NotationWords() {
    std::vector<std::string_view> words;
    for (const Notation& notation : kNotations) words.push_back(notation.name);
    return words;
}

// Joins the modes of all notations, though FindMode takes only those of the notation asked for:
// "utmNorthSouth" is in this list and is still refused for MGRS.
std::vector<std::string_view> NotationModeWords() {
    std::vector<std::string_view> words;
    for (const Notation& notation : kNotations) {
        for (const NotationMode& mode : notation.modes) words.push_back(mode.name);
    }
    return words;
}

// Answers with one text for each point, in the order of the request. A point that cannot be
// written gets an empty text, so that the others keep their places.
void RestToGeoCoordinateString(RestRequest& request) {
    ComPtr<ISpatialReference> reference;
    std::vector<WKSPoint> points;
    std::string type, mode;
    // Optional, to tell a value left out from one that was given: the usual digits and spacing
    // depend on the notation, which is known only after reading.
    std::optional<int32_t> digits;
    std::optional<bool> spaces;
    bool rounds = true;
    // Each point is a pair of numbers, or an empty list.
    const auto readPoints = [&] {
        request.ReadArray([&] {
            // Starts out empty, so an empty list needs no further step and still takes its place
            // in the order.
            WKSPoint& point = points.emplace_back(kEmptyPoint);
            request.Expect(JsonToken::StartOfArray);
            if (request.Reader().PeekToken() != JsonToken::EndOfArray) {
                request.ReadValue(point.x);
                request.ReadValue(point.y);
            }
            request.Expect(JsonToken::EndOfArray);
        });
    };
    request.Read({{"sr", reference, kRequired},
                  {"coordinates", readPoints, kRequired},
                  {"conversionType", type, kRequired},
                  {"conversionMode", mode},
                  {"numOfDigits", digits},
                  {"rounding", rounds},
                  {"addSpaces", spaces}});

    const Notation& notation = FindNotation(type);
    const bool hasModes = notation.name != "GARS";  // whose modes say which corner a text stands for
    // For MGRS, 12 digits become 8, -3 become 0, and none given become 5.
    const NotationOptions options{std::clamp(digits.value_or(notation.usualDigits), 0, notation.mostDigits), rounds,
                                  spaces.value_or(notation.usuallySpaced), hasModes ? FindMode(notation, mode) : 0};
    const Globe globe(reference.Get());
    // Replaces the points in place, and has to come before writing, since the notations take
    // longitudes and latitudes.
    if (globe.IsMap()) PointProjection(globe.map.Get(), globe.globe.Get()).Run(points);

    std::optional<size_t> firstFailure;
    request.Writer().StartArray("strings");
    for (size_t i = 0; i < points.size(); ++i) {
        const std::string text = IsEmpty(points[i]) ? "" : notation.write(*globe.notations, points[i], options);
        // Remembers the first failure only. With [[8,50],[],[]] the second point sets the index to
        // 1 and the third leaves it there.
        if (text.empty() && !firstFailure) firstFailure = i;
        request.Writer().WriteString({}, text);
    }
    request.Writer().EndArray();
    WriteErrorIndex(request, firstFailure);
}

// The way back: the texts are read on the globe first, and projected to the map afterwards if the
// reference is one. Here the mode counts for GARS too, as it decides which corner or centre a cell
// stands for.
void RestFromGeoCoordinateString(RestRequest& request) {
    ComPtr<ISpatialReference> reference;
    std::vector<std::string> texts;
    std::string type, mode;
    const auto readTexts = [&] { request.ReadArray([&] { request.ReadValue(texts.emplace_back()); }); };
    request.Read({{"sr", reference, kRequired},
                  {"strings", readTexts, kRequired},
                  {"conversionType", type, kRequired},
                  {"conversionMode", mode}});

    const Notation& notation = FindNotation(type);
    const uint32_t modeValue = FindMode(notation, mode);
    const Globe globe(reference.Get());
    std::vector<WKSPoint> points;
    std::optional<size_t> firstFailure;
    for (const std::string& text : texts) {
        const auto point = notation.read(*globe.notations, text, modeValue);
        // Before the push the size of the list is the index of the current text, so this line has
        // to stay ahead of the next one.
        if (!point && !firstFailure) firstFailure = points.size();
        // An empty point holds the place of an unreadable text and keeps both lists in step.
        points.push_back(point.value_or(kEmptyPoint));
    }
    if (globe.IsMap()) PointProjection(globe.globe.Get(), globe.map.Get()).Run(points);

    request.Writer().StartArray("coordinates");
    for (const WKSPoint& point : points) {
        request.Writer().StartArray();
        // An empty point becomes [], the same form in which RestToGeoCoordinateString accepts one.
        if (!IsEmpty(point)) {
            request.Writer().WriteDoubleValue(point.x);
            request.Writer().WriteDoubleValue(point.y);
        }
        request.Writer().EndArray();
    }
    request.Writer().EndArray();
    WriteErrorIndex(request, firstFailure);
}

}  // namespace ZEPH
