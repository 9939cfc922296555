// Text as the library keeps it: UTF-8 inside and UTF-16 at its interfaces, whatever the locale,
// and numbers in the shortest decimal form that reads back exactly.

#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

namespace ZEPH {

// Each sequence that is not well-formed becomes one U+FFFD.
std::string ToUtf8(std::u16string_view text);
std::u16string ToUtf16(std::string_view text);

bool IsUtf8(std::string_view text);

// Of a text that ends with a zero, as callers pass them; null is an empty one.
constexpr std::u16string_view ViewOrEmpty(const char16_t* text) { return text ? text : u""; }

std::string_view WithoutBlanksAround(std::string_view text);  // nor tabs and line ends

// The longest start of at most `most` units that splits no character.
std::string_view Cut(std::string_view text, size_t most);
std::u16string_view Cut(std::u16string_view text, size_t most);

constexpr char32_t ToLower(char32_t c) { return c >= 'A' && c <= 'Z' ? c + ('a' - 'A') : c; }

// Equal but for the case of the letters A to Z. One side may be UTF-16 and the other plain ASCII.
template <class A, class B>
constexpr bool EqualNoCase(const A& a, const B& b) {
    const std::basic_string_view left(a), right(b);
    return std::equal(left.begin(), left.end(), right.begin(), right.end(), [](auto x, auto y) {
        return ToLower(std::make_unsigned_t<decltype(x)>(x)) == ToLower(std::make_unsigned_t<decltype(y)>(y));
    });
}

inline constexpr size_t kNumberSize = 40;  // room for any number below

// Write a finite number and return the end of the text. Very large and very small ones get an
// exponent. With `decimals` from 0 to 16, at most so many digits follow the point, and no trailing
// zeros; otherwise as many as it takes to read the same number back.
char* WriteNumber(char* text, double value);
char* WriteNumber(char* text, double value, int decimals);

std::string NumberText(double value);

// Read the decimal number at the start of the text and return where it ends, or null when there is
// none or it is too large for a double. What is too small for one reads as 0. JSON wants digits on
// both sides of a point and no leading zeros or plus; the general form takes all of these.
const char* ReadNumber(const char* text, const char* end, double& value);
const char* ReadJsonNumber(const char* text, const char* end, double& value);

// The number that makes up the whole text.
std::optional<double> ParseNumber(std::string_view text);

}  // namespace ZEPH
