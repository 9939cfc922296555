#include "platform/base/Base64.h"

#include <algorithm>
#include <array>
#include <stdexcept>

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
    if (bytes.empty()) return {};
    const size_t lineBreaks = (bytes.size() - 1) / kBytesInLine * lineBreak.size();
    std::string text((bytes.size() + 2) / 3 * 4 + lineBreaks, '=');
    char* next = text.data();
    const auto put = [&](uint32_t group, int digits) {
        for (int i = 0; i < digits; ++i) next[i] = kDigits[group >> (18 - 6 * i) & 63];
        next += 4;
    };
    while (!bytes.empty()) {
        const auto line = bytes.first(lineBreak.empty() ? bytes.size() : std::min(kBytesInLine, bytes.size()));
        size_t i = 0;
        for (; i + 3 <= line.size(); i += 3) put(line[i] << 16 | line[i + 1] << 8 | line[i + 2], 4);
        if (i + 2 == line.size()) put(line[i] << 16 | line[i + 1] << 8, 3);
        if (i + 1 == line.size()) put(line[i] << 16, 2);
        bytes = bytes.subspan(line.size());
        if (!bytes.empty()) next = std::ranges::copy(lineBreak, next).out;
    }
    return text;
}

std::vector<uint8_t> FromBase64(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    std::vector<uint8_t> bytes(text.size() / 4 * 3 + 3);
    uint8_t* next = bytes.data();
    uint32_t bits = 0;
    int pending = 0;  // bits that make up no whole byte yet
    for (size_t i = 0; i < text.size();) {
        const auto value = [&](size_t digit) { return kValues[static_cast<uint8_t>(text[i + digit])]; };
        if (pending == 0 && i + 4 <= text.size() && (value(0) | value(1) | value(2) | value(3)) < kNoDigit) {
            const uint32_t group = value(0) << 18 | value(1) << 12 | value(2) << 6 | value(3);
            *next++ = static_cast<uint8_t>(group >> 16);
            *next++ = static_cast<uint8_t>(group >> 8);
            *next++ = static_cast<uint8_t>(group);
            i += 4;
            continue;
        }
        const uint8_t digit = value(0);
        const char c = text[i++];
        if (digit == kNoDigit) {
            constexpr std::string_view kPassedOver = "= \t\r\n";
            if (kPassedOver.find(c) == kPassedOver.npos) throw std::invalid_argument("This is no Base64.");
            continue;
        }
        bits = bits << 6 | digit;
        pending += 6;
        if (pending >= 8) {
            pending -= 8;
            *next++ = static_cast<uint8_t>(bits >> pending);
        }
    }
    bytes.resize(static_cast<size_t>(next - bytes.data()));
    return bytes;
}

}  // namespace ZEPH
