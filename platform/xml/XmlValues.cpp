/*
 * Turns numbers into XML text and back, and refuses names that XML would not take.
 */
#include "platform/xml/XmlValues.h"

#include <algorithm>
#include <cmath>

#include "platform/com/Boundary.h"
#include "platform/base/Text.h"
#include "zeph/Coordinates.h"

namespace ZEPH {

// An empty name fails too, since name[0] is then the terminating zero. The range up to ':' takes
// in the digits and the colon, so gml:pos passes and :pos does not.
const std::string& CheckedXmlName(const std::string& name) {
    const auto begins = [](uint8_t c) { return c > 0x7F || c == '_' || (ToLower(c) >= 'a' && ToLower(c) <= 'z'); };
    const auto follows = [&](uint8_t c) { return begins(c) || c == '-' || c == '.' || (c >= '0' && c <= ':'); };
    if (!begins(name[0]) || !std::ranges::all_of(name, follows)) throw FailedCall{E_INVALIDARG};
    return name;
}

std::string XmlNumberText(double value) {
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value > 0 ? "INF" : "-INF";
    return NumberText(value);
}

std::optional<double> ParseXmlNumber(std::string_view text) {
    text = WithoutBlanksAround(text);
    if (text == "NaN") return kNoValue;
    if (text == "INF") return HUGE_VAL;
    if (text == "-INF") return -HUGE_VAL;
    return ParseNumber(text);
}

}  // namespace ZEPH
