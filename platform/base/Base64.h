// Bytes as text (RFC 4648, the standard alphabet with padding).

#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ZEPH {

// `lineBreak` stands after every 76 characters that others follow.
std::string ToBase64(std::span<const uint8_t> bytes, std::string_view lineBreak = {});

// Passes over blanks, line breaks and padding, and stops at a zero character. Throws std::invalid_argument for any other sign:
// without it, the bytes behind it would be others.
std::vector<uint8_t> FromBase64(std::string_view text);

}  // namespace ZEPH
