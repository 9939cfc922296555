// Names and values as XML texts hold them: numbers with NaN and INF, and blanks around them that do not count.

#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace ZEPH {

// Names go into markup as they stand: one that is none throws FailedCall.
const std::string& CheckedXmlName(const std::string& name);

std::string XmlNumberText(double value);
std::optional<double> ParseXmlNumber(std::string_view text);

}  // namespace ZEPH
