// Values as XML texts hold them: numbers with NaN and INF, and blanks around them that do not count.

#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace ZEPH {

std::string_view WithoutBlanksAround(std::string_view text);

std::string XmlNumberText(double value);
std::optional<double> ParseXmlNumber(std::string_view text);

}  // namespace ZEPH
