/*
 * Converts between UTF-8 and UTF-16, checks UTF-8, and trims and cuts text. Convert takes turns:
 * PlainLength measures a run of ASCII and CopyPlain copies it, then First decodes one other
 * character and Append encodes it. The types of text and result choose the overloads. IsUtf8 walks
 * in the same way but stops at the first broken sequence. Trimming and cutting return views into
 * the caller's text, which must outlive them.
 */
#include "platform/base/Text.h"

namespace ZEPH {

static constexpr char32_t kReplacement = 0xFFFD;

namespace {

struct Character {
    char32_t code;
    size_t length;  // units it takes up in the text; of a broken sequence, those to pass over
    // Tells a broken sequence from a real U+FFFD in the text, which has the same code.
    bool isWhole;
};

constexpr Character Broken(size_t length) { return {kReplacement, length, false}; }

// `text` is not empty.
Character First(std::string_view text) {
    // Past the end it gives 0, which is no tail byte, so a cut sequence fails the tests below
    // without a check of its own.
    const auto byte = [&](size_t i) { return i < text.size() ? static_cast<uint8_t>(text[i]) : 0; };
    const uint8_t lead = byte(0);
    if (lead < 0x80) return {lead, 1, true};
    if (lead < 0xC2 || lead > 0xF4) return Broken(1);

    // The second byte tells overlong forms, surrogates and codes above U+10FFFF from characters.
    const size_t length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    const uint8_t lowest = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
    const uint8_t highest = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
    // Only the lead is passed over, since the second byte may start a character itself. ED A0 80
    // thus becomes three replacements.
    if (byte(1) < lowest || byte(1) > highest) return Broken(1);

    // Keeps the lead's own bits, 5, 4 or 3 of them. E2 82 AC goes from 2 to 0x82 to 0x20AC.
    char32_t code = lead & (0x7F >> length);
    for (size_t i = 1; i < length; ++i) {
        // The bytes that fitted go as one replacement, and the one that did not is read again.
        if ((byte(i) & 0xC0) != 0x80) return Broken(i);
        code = code << 6 | (byte(i) & 0x3F);
    }
    return {code, length, true};
}

constexpr bool IsHighSurrogate(char16_t c) { return (c & 0xFC00) == 0xD800; }
constexpr bool IsLowSurrogate(char16_t c) { return (c & 0xFC00) == 0xDC00; }

Character First(std::u16string_view text) {
    const char16_t c = text[0];
    if (IsHighSurrogate(c) && text.size() > 1 && IsLowSurrogate(text[1])) {
        // D83C DF0D gives 0x10000 + 0xF000 + 0x30D = U+1F30D.
        return {0x10000u + ((c & 0x3FFu) << 10) + (text[1] & 0x3FFu), 2, true};
    }
    return IsHighSurrogate(c) || IsLowSurrogate(c) ? Broken(1) : Character{c, 1, true};
}

void Append(std::u16string& text, char32_t code) {
    if (code < 0x10000) {
        text += static_cast<char16_t>(code);
    } else {
        // 0xD7C0 is 0xD800 less the 0x40 that 0x10000 leaves after the shift: U+1F30D gives 0xD7C0
        // + 0x7C = 0xD83C.
        text += {static_cast<char16_t>(0xD7C0 + (code >> 10)), static_cast<char16_t>(0xDC00 | (code & 0x3FF))};
    }
}

void Append(std::string& text, char32_t code) {
    const auto tail = [&](int shift) { return static_cast<char>(0x80 | (code >> shift & 0x3F)); };
    if (code < 0x80) {
        text += static_cast<char>(code);
    } else if (code < 0x800) {
        text += {static_cast<char>(0xC0 | code >> 6), tail(0)};
    } else if (code < 0x10000) {
        text += {static_cast<char>(0xE0 | code >> 12), tail(6), tail(0)};
    } else {
        text += {static_cast<char>(0xF0 | code >> 18), tail(12), tail(6), tail(0)};
    }
}

constexpr size_t kBlock = 32;  // of constant size, so that the compiler takes many characters at once

// Where char is signed, bytes from 0x80 up would be negative and pass for ASCII.
constexpr bool IsPlain(auto c) { return std::make_unsigned_t<decltype(c)>(c) <= 0x7F; }

// ASCII characters at the start.
template <class Text>
size_t PlainLength(Text text) {
    size_t length = 0;
    for (; text.size() - length >= kBlock; length += kBlock) {
        std::make_unsigned_t<typename Text::value_type> all = 0;
        for (size_t i = 0; i < kBlock; ++i) all |= text[length + i];
        // One unit in the block is beyond ASCII; the loop below finds which.
        if (!IsPlain(all)) break;
    }
    while (length < text.size() && IsPlain(text[length])) ++length;
    return length;
}

template <class Text, class Character>
void CopyPlain(Text text, Character* to) {
    size_t i = 0;
    for (; text.size() - i >= kBlock; i += kBlock) {
        Character block[kBlock];
        for (size_t k = 0; k < kBlock; ++k) block[k] = static_cast<Character>(text[i + k]);
        std::copy_n(block, kBlock, to + i);
    }
    for (; i < text.size(); ++i) to[i] = static_cast<Character>(text[i]);
}

template <class Result, class Text>
Result Convert(Text text) {
    Result result;
    // Enough for UTF-16, which takes no more units than UTF-8 has bytes. The other way the result
    // may grow, as one unit can become three bytes.
    result.reserve(text.size());
    for (;;) {
        const size_t plain = PlainLength(text), at = result.size();
        result.resize(at + plain);
        CopyPlain(text.substr(0, plain), result.data() + at);
        text.remove_prefix(plain);
        if (text.empty()) return result;

        // The text is not empty here, and First passes over at least one unit, so the loop ends.
        const Character c = First(text);
        Append(result, c.code);
        text.remove_prefix(c.length);
    }
}

}  // namespace

std::string ToUtf8(std::u16string_view text) { return Convert<std::string>(text); }
std::u16string ToUtf16(std::string_view text) { return Convert<std::u16string>(text); }

bool IsUtf8(std::string_view text) {
    for (;;) {
        text.remove_prefix(PlainLength(text));
        if (text.empty()) return true;
        const Character c = First(text);
        if (!c.isWhole) return false;
        text.remove_prefix(c.length);
    }
}

std::string_view WithoutBlanksAround(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r\n";
    const size_t first = text.find_first_not_of(kBlanks);
    // Without this, substr would throw for a text of nothing but blanks.
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

std::string_view Cut(std::string_view text, size_t most) {
    if (text.size() <= most) return text;
    // Steps back over tail bytes to a lead, three at most, so that a run of stray tails is not
    // lost whole.
    size_t end = most;
    while (end > 0 && most - end < 3 && (text[end] & 0xC0) == 0x80) --end;
    return text.substr(0, end);
}

std::u16string_view Cut(std::u16string_view text, size_t most) {
    if (text.size() <= most) return text;
    // The unit at `most` exists, as the text is longer. A lone half is no pair and stays.
    const bool splits = most > 0 && IsHighSurrogate(text[most - 1]) && IsLowSurrogate(text[most]);
    return text.substr(0, splits ? most - 1 : most);
}

}  // namespace ZEPH
