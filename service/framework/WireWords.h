// Words that stand for choices in requests and answers. Letters count the same in either case.

#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "zeph/GeometryServer.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

enum class CalculationType : uint8_t { Planar, Geodesic, PreserveShape };

// Nothing for a word that is none of these.
template <class Choice>
std::optional<Choice> FromWord(std::string_view word);

// All that there are.
template <class Choice>
std::vector<std::string_view> Words();

std::string Joined(const std::vector<std::string_view>& words);  // with a comma between them

// Empty for a type that answers cannot hold, such as a multipatch.
std::string_view WordFor(GeometryTypeCode type);

}  // namespace ZEPH
