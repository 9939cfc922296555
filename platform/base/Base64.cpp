#include "platform/base/Base64.h"

#include <algorithm>
#include <array>

namespace ZEPH {

static constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
static constexpr uint8_t kNoDigit = 64;

static constexpr auto kValues = [] {
    std::array<uint8_t, 256> values;
    values.fill(kNoDigit);
    for (uint8_t i = 0; i < kDigits.size(); ++i) values[static_cast<uint8_t>(kDigits[i])] = i;
    return values;
}();

std::string ToBase64(std::span<const uint8_t> bytes, std::string_view lineBreak) {
    static constexpr size_t kBytesInLine = 57;
    std::string text;
    text.reserve(bytes.size() / 3 * 4 + 4 + bytes.size() / kBytesInLine * lineBreak.size());
    for (size_t i = 0; i < bytes.size(); i += 3) {
        if (i % kBytesInLine == 0 && i > 0) text += lineBreak;
        const size_t count = std::min<size_t>(3, bytes.size() - i);
        const uint32_t group = bytes[i] << 16 | (count > 1 ? bytes[i + 1] << 8 : 0) | (count > 2 ? bytes[i + 2] : 0);
        text += kDigits[group >> 18];
        text += kDigits[group >> 12 & 63];
        text += count > 1 ? kDigits[group >> 6 & 63] : '=';
        text += count > 2 ? kDigits[group & 63] : '=';
    }
    return text;
}

std::vector<uint8_t> FromBase64(std::string_view text) {
    std::vector<uint8_t> bytes;
    bytes.reserve(text.size() / 4 * 3);
    uint32_t bits = 0;
    int pending = 0;  // bits that make up no whole byte yet
    for (const char c : text) {
        if (c == 0) break;
        const uint8_t value = kValues[static_cast<uint8_t>(c)];
        if (value == kNoDigit) continue;
        bits = bits << 6 | value;
        pending += 6;
        if (pending >= 8) {
            pending -= 8;
            bytes.push_back(static_cast<uint8_t>(bits >> pending));
        }
    }
    return bytes;
}

}  // namespace ZEPH
