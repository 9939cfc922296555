// Words that stand for choices in requests and answers. Letters count the same in either case.

#pragma once

#include <optional>
#include <string_view>

#include "zeph/GeometryServer.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

enum class CalculationType : uint8_t { Planar, Geodesic, PreserveShape };

// Nothing for a word that is none of these.
template <class Choice>
std::optional<Choice> FromWord(std::string_view word);

template <>
std::optional<GeometryTypeCode> FromWord(std::string_view word);
template <>
std::optional<OffsetHow> FromWord(std::string_view word);
template <>
std::optional<GeometryRelation> FromWord(std::string_view word);
template <>
std::optional<AreaUnitCode> FromWord(std::string_view word);
template <>
std::optional<CalculationType> FromWord(std::string_view word);

// Empty for a type that answers cannot hold, such as a multipatch.
std::string_view WordFor(GeometryTypeCode type);

}  // namespace ZEPH
