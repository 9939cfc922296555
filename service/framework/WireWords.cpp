/*
 * Translates between words in requests and answers and the enum values that the code works with.
 * Each choice type has one table of words and values, and kWords picks the table by type, so that
 * FromWord and Words need a single body each. FromWord goes from a text to a value, Words with
 * Joined makes a readable list of a table, and WordFor goes back from a geometry type to its word.
 * The tables are constant and their texts are literals, so the views handed out stay valid as long
 * as the program runs.
 */
#include "service/framework/WireWords.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "platform/base/Text.h"

namespace ZEPH {

template <class Choice>
struct Word {
    std::string_view text;
    Choice choice;
};

// Read in both directions: FromWord searches the texts, WordFor the choices. If a choice stood
// here twice, WordFor would give the first of its words.
static constexpr Word<GeometryTypeCode> kGeometryTypes[] = {
    {"zephGeometryPoint", GeometryTypeCode::Point},       {"zephGeometryMultipoint", GeometryTypeCode::Multipoint},
    {"zephGeometryPolyline", GeometryTypeCode::Polyline}, {"zephGeometryPolygon", GeometryTypeCode::Polygon},
    {"zephGeometryEnvelope", GeometryTypeCode::Envelope}, {"zephGeometryMultiPatch", GeometryTypeCode::MultiPatch},
};

static constexpr Word<OffsetHow> kOffsets[] = {
    {"zephGeometryOffsetMitered", OffsetMitered},
    {"zephGeometryOffsetBevelled", OffsetBevelled},
    {"zephGeometryOffsetRounded", OffsetRounded},
};

static constexpr Word<GeometryRelation> kRelations[] = {
    {"zephGeometryRelationDisjoint", GeometryRelation::Disjoint},
    {"zephGeometryRelationIntersection", GeometryRelation::Intersection},
    {"zephGeometryRelationInteriorIntersection", GeometryRelation::InteriorIntersection},
    {"zephGeometryRelationIn", GeometryRelation::In},
    {"zephGeometryRelationWithin", GeometryRelation::Within},
    {"zephGeometryRelationPointTouch", GeometryRelation::PointTouch},
    {"zephGeometryRelationLineTouch", GeometryRelation::LineTouch},
    {"zephGeometryRelationTouch", GeometryRelation::Touch},
    {"zephGeometryRelationLineCoincidence", GeometryRelation::LineCoincidence},
    {"zephGeometryRelationCross", GeometryRelation::Cross},
    {"zephGeometryRelationOverlap", GeometryRelation::Overlap},
    {"zephGeometryRelationRelation", GeometryRelation::Relation},
};

// The word for unknown units is an entry like the others. It gives AreaUnitCode::None, which a
// caller can tell from the nullopt for a word that is not in the table.
static constexpr Word<AreaUnitCode> kAreaUnits[] = {
    {"zephUnknownAreaUnits", AreaUnitCode::None},
    {"zephSquareInches", AreaUnitCode::SquareInches},
    {"zephSquareFeet", AreaUnitCode::SquareFeet},
    {"zephSquareYards", AreaUnitCode::SquareYards},
    {"zephAcres", AreaUnitCode::Acres},
    {"zephSquareMiles", AreaUnitCode::SquareMiles},
    {"zephSquareMillimeters", AreaUnitCode::SquareMillimeters},
    {"zephSquareCentimeters", AreaUnitCode::SquareCentimeters},
    {"zephSquareDecimeters", AreaUnitCode::SquareDecimeters},
    {"zephSquareMeters", AreaUnitCode::SquareMeters},
    {"zephAres", AreaUnitCode::Ares},
    {"zephHectares", AreaUnitCode::Hectares},
    {"zephSquareKilometers", AreaUnitCode::SquareKilometers},
};

static constexpr Word<CalculationType> kCalculations[] = {
    {"planar", CalculationType::Planar},
    {"geodesic", CalculationType::Geodesic},
    {"preserveShape", CalculationType::PreserveShape},
};

// The general case is an empty list, in which no word is found. The specializations have to stand
// before the instantiations at the end, which use them.
template <class Choice>
static constexpr std::span<const Word<Choice>> kWords{};
template <>
constexpr std::span<const Word<GeometryTypeCode>> kWords<GeometryTypeCode> = kGeometryTypes;
template <>
constexpr std::span<const Word<OffsetHow>> kWords<OffsetHow> = kOffsets;
template <>
constexpr std::span<const Word<GeometryRelation>> kWords<GeometryRelation> = kRelations;
template <>
constexpr std::span<const Word<AreaUnitCode>> kWords<AreaUnitCode> = kAreaUnits;
template <>
constexpr std::span<const Word<CalculationType>> kWords<CalculationType> = kCalculations;

// Takes the first entry that equals the whole text apart from case and blanks around it: "
// ZEPHACRES " gives AreaUnitCode::Acres, but "acres" gives nothing.
template <class Choice>
std::optional<Choice> FromWord(std::string_view text) {
    text = WithoutBlanksAround(text);  // that a formatter has put there
    for (const auto& word : kWords<Choice>) {
        if (EqualNoCase(word.text, text)) return word.choice;
    }
    return std::nullopt;
}

template <class Choice>
std::vector<std::string_view> Words() {
    std::vector<std::string_view> words;
    for (const auto& word : kWords<Choice>) words.push_back(word.text);
    return words;
}

// The template bodies are in this file alone, so other files can link only with the types listed
// here. A new choice needs a table, a specialization and both instantiations. Words has its type
// written out, because its result does not tell which choice is meant.
template std::optional<GeometryTypeCode> FromWord(std::string_view);
template std::optional<OffsetHow> FromWord(std::string_view);
template std::optional<GeometryRelation> FromWord(std::string_view);
template std::optional<AreaUnitCode> FromWord(std::string_view);
template std::optional<CalculationType> FromWord(std::string_view);
template std::vector<std::string_view> Words<GeometryTypeCode>();
template std::vector<std::string_view> Words<OffsetHow>();
template std::vector<std::string_view> Words<GeometryRelation>();
template std::vector<std::string_view> Words<AreaUnitCode>();
template std::vector<std::string_view> Words<CalculationType>();

std::string Joined(const std::vector<std::string_view>& words) {
    std::string text;
    // The comma goes in only when there is text before it: "planar" and "geodesic" give "planar,
    // geodesic", and no words give an empty text.
    for (const std::string_view word : words) text.append(text.empty() ? "" : ", ").append(word);
    return text;
}

std::string_view WordFor(GeometryTypeCode type) {
    const auto* found = std::ranges::find(kGeometryTypes, type, &Word<GeometryTypeCode>::choice);
    // MultiPatch has a row, so that FromWord knows it, and therefore needs a test of its own here.
    // The test for the end also keeps a type without a row from being read past the table.
    return found == std::end(kGeometryTypes) || type == GeometryTypeCode::MultiPatch ? std::string_view() : found->text;
}

}  // namespace ZEPH
