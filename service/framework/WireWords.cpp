#include "service/framework/WireWords.h"

#include <algorithm>
#include <iterator>

#include "platform/base/Text.h"

namespace ZEPH {

template <class Choice>
struct Word {
    std::string_view text;
    Choice choice;
};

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

template <class Choice, size_t kCount>
static std::optional<Choice> Find(const Word<Choice> (&words)[kCount], std::string_view text) {
    for (const auto& word : words) {
        if (EqualNoCase(word.text, text)) return word.choice;
    }
    return std::nullopt;
}

template <>
std::optional<GeometryTypeCode> FromWord(std::string_view word) {
    return Find(kGeometryTypes, word);
}
template <>
std::optional<OffsetHow> FromWord(std::string_view word) {
    return Find(kOffsets, word);
}
template <>
std::optional<GeometryRelation> FromWord(std::string_view word) {
    return Find(kRelations, word);
}
template <>
std::optional<AreaUnitCode> FromWord(std::string_view word) {
    return Find(kAreaUnits, word);
}
template <>
std::optional<CalculationType> FromWord(std::string_view word) {
    return Find(kCalculations, word);
}

std::string_view WordFor(GeometryTypeCode type) {
    const auto* found = std::ranges::find(kGeometryTypes, type, &Word<GeometryTypeCode>::choice);
    return found == std::end(kGeometryTypes) || type == GeometryTypeCode::MultiPatch ? std::string_view() : found->text;
}

}  // namespace ZEPH
