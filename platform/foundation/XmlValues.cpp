/*
 * Writes and reads doubles with the three words XML has for values that are not finite, and leaves
 * finite ones to NumberText and ParseNumber.
 */
#include "platform/foundation/XmlValues.h"

#include <cmath>

#include "platform/foundation/Text.h"

namespace ZEPH {

std::string_view WithoutBlanksAround(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r\n";
    const size_t first = text.find_first_not_of(kBlanks);
    if (first == text.npos) return {};
    // The length runs from the first kept character to the last: " 12 " gives first 1 and last 2,
    // so 2 + 1 - 1 = 2 characters.
    return text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

std::string XmlNumberText(double value) {
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value > 0 ? "INF" : "-INF";
    return NumberText(value);
}

std::optional<double> ParseXmlNumber(std::string_view text) {
    text = WithoutBlanksAround(text);
    if (text == "NaN") return std::nan("");
    if (text == "INF") return HUGE_VAL;
    if (text == "-INF") return -HUGE_VAL;
    return ParseNumber(text);
}

}  // namespace ZEPH
