/*
 * Tests the conversions, cuts and comparisons of text, the writing and reading of numbers, and the
 * words for failures. Most tests run through a table or a few fixed cases. The two random ones
 * hold the library's own fast ways against std::to_chars and std::from_chars; their seeds are
 * fixed, so a failure comes back with the same numbers.
 */
#include "platform/base/Text.h"

#include <gtest/gtest.h>

#include <charconv>
#include <cmath>
#include <random>

#include "zeph/Program.h"

namespace ZEPH {

TEST(Text, BetweenUtf8AndUtf16) {
    const struct {
        const char* name;
        // Views, because the case with a zero within needs its length given: made from a bare
        // literal, it would end at the zero.
        std::string_view utf8;
        std::u16string_view utf16;
    } cases[] = {
        {"one to four bytes", "a\u00e9\u20ac\U0001F30D", u"a\u00e9\u20ac\U0001F30D"},
        {"first and last of each length", "\x7f\u0080\u07ff\u0800\uffff\U00010000\U0010ffff",
         u"\x7f\u0080\u07ff\u0800\uffff\U00010000\U0010ffff"},
        {"a zero within", {"a\0b", 3}, {u"a\0b", 3}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(ToUtf16(c.utf8), c.utf16) << c.name;
        EXPECT_EQ(ToUtf8(c.utf16), c.utf8) << c.name;
        // What programs have in their headers does the same.
        EXPECT_EQ(ZEPH::Text(c.utf8).View(), c.utf16) << c.name;
        EXPECT_EQ(ZEPH::Text(c.utf16).Utf8(), c.utf8) << c.name;
    }
}

// Goes one way only, since a replacement does not turn back into the broken bytes. The number of
// U+FFFD shows how much each one stands for: a cut character gives one, a surrogate one for each
// of its three bytes.
TEST(Text, MalformedTextIsReplaced) {
    // clang-format off
    const struct { const char* name; std::string_view utf8; std::u16string_view utf16; } cases[] = {
        {"cut character",       "a\xe2\x82",     u"a\ufffd"},
        {"cut before another",  "\xf0\x9f\x8c.", u"\ufffd."},
        {"stray tail",          "\x80z",         u"\ufffdz"},
        {"overlong slash",      "\xc0\xaf",      u"\ufffd\ufffd"},
        {"surrogate",           "\xed\xa0\x80",  u"\ufffd\ufffd\ufffd"},
        {"above U+10FFFF",      "\xf4\x90\x80\x80", u"\ufffd\ufffd\ufffd\ufffd"},
    };
    // clang-format on
    for (const auto& c : cases) {
        EXPECT_EQ(ToUtf16(c.utf8), c.utf16) << c.name;
        EXPECT_EQ(ZEPH::Text(c.utf8).View(), c.utf16) << c.name;
    }

    // A low half alone, a high half before a letter, and a high half at the very end, where there
    // is no next unit to look at.
    const char16_t halves[] = {0xDF0D, 'a', 0xD83C, 'b', 0xD83C};
    EXPECT_EQ(ToUtf8({halves, 5}), "\ufffda\ufffdb\ufffd");
}

// Words left behind by a call that succeeded must not describe a later failure once Try has seen
// that call. Without Try, they are taken for the failure's own.
TEST(Program, FailuresWithoutWordsTakeNoneFromOthers) {
    const auto leaveWords = [] {
        ComPtr<ICreateErrorInfo> error;
        Try(CreateErrorInfo(error.Receive()));
        Try(error->SetDescription(u"another failure"));
        SetErrorInfo(0, Query<IErrorInfo>(error).Get());
        // Reports success although words were left, as a call does that got over a failure inside.
        return S_OK;
    };
    Try(leaveWords());
    EXPECT_EQ(WhatFailed(E_INVALIDARG), "An argument is not valid");
    leaveWords();
    EXPECT_EQ(WhatFailed(E_INVALIDARG), "another failure");
    // The words are expected to be used up by the call before, so a code without a text of its own
    // is told by its number.
    EXPECT_EQ(WhatFailed(Result(0x80041234)), "The call failed with 0x80041234");
}

// The limit counts units, not characters. The first text has 1 + 3 + 1 bytes, so 3 would split the
// middle character and leaves just "a"; in UTF-16 the last character takes two units.
TEST(Text, CutsSplitNoCharacter) {
    EXPECT_EQ(Cut("a\u20acb", 5), "a\u20acb");
    EXPECT_EQ(Cut("a\u20acb", 4), "a\u20ac");
    EXPECT_EQ(Cut("a\u20acb", 3), "a");
    EXPECT_EQ(Cut("\u20ac", 2), "");
    EXPECT_EQ(Cut(u"a\U0001F30D", 2), u"a");
    EXPECT_EQ(Cut(u"a\U0001F30D", 3), u"a\U0001F30D");
}

TEST(Text, CaseOfAsciiLettersOnly) {
    EXPECT_TRUE(EqualNoCase("latestWkid", "LATESTWKID"));
    EXPECT_TRUE(EqualNoCase(u"latestWkid", "latestwkid"));
    EXPECT_FALSE(EqualNoCase("wkid", "wkids"));
    // These two signs differ by 0x20, just as a capital and its small letter do, so ignoring that
    // bit would make them equal.
    EXPECT_FALSE(EqualNoCase("[", "{"));
    EXPECT_FALSE(EqualNoCase(u"\u00e9", u"\u00c9"));
    EXPECT_FALSE(EqualNoCase(u"\u0161", "a"));  // equal in their low bytes
}

// The values lie on both sides of the limits in WriteNumber: 0.001 still goes through
// WriteCoordinate, 0.00001 is written in fixed form, and 1e-7 gets an exponent.
TEST(Numbers, Texts) {
    // clang-format off
    const struct { double value; const char* text; } cases[] = {
        {0, "0"}, {-0.0, "-0"}, {0.1, "0.1"}, {0.1 + 0.2, "0.30000000000000004"}, {100000, "100000"},
        {-111319.49079327358, "-111319.49079327358"}, {0.0174532925199433, "0.0174532925199433"},
        {0.00001, "0.00001"}, {0.001, "0.001"}, {1e-7, "1e-07"}, {9007199254740991, "9007199254740991"},
        {1e23, "1e+23"}, {5e-324, "5e-324"}, {1.7976931348623157e308, "1.7976931348623157e+308"},
        {0x1p64, "1.8446744073709552e+19"},
    };
    // clang-format on
    for (const auto& c : cases) {
        EXPECT_EQ(NumberText(c.value), c.text);
        // Here -0 equals 0, so the sign of a zero is checked by the text alone.
        EXPECT_EQ(ParseNumber(c.text), c.value) << c.text;
    }
}

// Ties go to the even digit, so 2.5 becomes 2 and 3.5 becomes 4. -0.001 is first "-0.00", then
// "-0", and loses its sign last. A negative count and values from 2^53 up get the shortest form.
TEST(Numbers, TextsWithLimitedDecimals) {
    // clang-format off
    const struct { double value; int decimals; const char* text; } cases[] = {
        {1.23456, 2, "1.23"}, {1.999, 2, "2"}, {1.5, 3, "1.5"}, {2.5, 0, "2"}, {3.5, 0, "4"},
        {2.675, 2, "2.67"},                   // the double lies below the tie
        {-0.001, 2, "0"}, {1e-9, 2, "0"}, {1e300, 2, "1e+300"},
        {0.1, 16, "0.1"}, {1234567.1, 12, "1234567.1"}, {1234567.123456789, 4, "1234567.1235"},
        {0.1 + 0.2, -1, "0.30000000000000004"},
    };
    // clang-format on
    for (const auto& c : cases) {
        char text[kNumberSize];
        // WriteNumber puts no zero at the end, so the string is made from both ends of what it
        // wrote.
        EXPECT_EQ(std::string(text, WriteNumber(text, c.value, c.decimals)), c.text);
    }
}

// An empty result means that the text is no number in that form. The exponent 9223372036854775807
// is the largest in 64 bits, so adding the digits before the point to it would overflow.
TEST(Numbers, Reading) {
    // clang-format off
    const struct { std::string_view text; std::optional<double> general, json; } cases[] = {
        {"12.5e-1", 1.25, 1.25},      {"1E+2", 100, 100},          {"-0", -0.0, -0.0},
        {".5", .5, {}},               {"5.", 5, {}},               {"+5", 5, {}},
        {"05", 5, {}},                {"", {}, {}},                {"-", {}, {}},
        {".", {}, {}},                {"1e", {}, {}},              {"nan", {}, {}},
        {"1e999", {}, {}},            {"-1e999", {}, {}},          {"1e-999", 0, 0},
        {"1e99999999999999999999", {}, {}}, {"1e-99999999999999999999", 0, 0},
        {"10e9223372036854775807", {}, {}},
        // Halfway between two doubles: to the even one, and up with anything behind it.
        {"9007199254740993", 9007199254740992, 9007199254740992},
        {"900719925474099.30", 900719925474099.25, 900719925474099.25},
        {"9007199254740993.00000000000000000001", 9007199254740994, 9007199254740994},
    };
    // clang-format on
    for (const auto& c : cases) {
        EXPECT_EQ(ParseNumber(c.text), c.general) << c.text;
        double value = 0;
        const char* const end = c.text.data() + c.text.size();
        // Reading may stop early, and then the text as a whole does not count: "1e" is read up to
        // the e.
        const bool isJson = !c.text.empty() && ReadJsonNumber(c.text.data(), end, value) == end;
        EXPECT_EQ(isJson ? std::optional(value) : std::nullopt, c.json) << c.text;
    }
}

// Coordinates take a way of their own; it must come out where the library's general one does.
TEST(Numbers, CoordinatesAsTheStandardLibraryWritesThem) {
    std::mt19937_64 random(7);
    for (int i = 0; i < 300'000; ++i) {
        // `bits` is how many bits the number has, 1 to 53, and `size` from -8 to 53 puts it
        // between 2^(size - 1) and 2^size. The smallest is thus 2^-9, about 0.00195, and all stay
        // below 2^53, where WriteNumber leaves the general way.
        const int bits = 1 + static_cast<int>(random() % 53), size = static_cast<int>(random() % 62) - 8;
        // The top and the last bit are set, so the number has exactly `bits` bits. With 3 bits and
        // size 5 it may be 5, and the value 5 * 4 = 20.
        const uint64_t fraction = random() >> (64 - bits) | 1 | uint64_t{1} << (bits - 1);
        const double value = std::ldexp(static_cast<double>(fraction), size - bits);
        char text[kNumberSize], expected[kNumberSize];
        // Fixed form is asked for because the shortest would be 1e+05 for 100000.
        char* const end = std::to_chars(expected, std::end(expected), value, std::chars_format::fixed).ptr;
        ASSERT_EQ(std::string_view(text, WriteNumber(text, value) - text), std::string_view(expected, end - expected));
    }
}

// Up to 19 digits go a way of their own. Halves between two doubles are the hard ones.
TEST(Numbers, ReadToTheLastBit) {
    std::mt19937_64 random(1);
    // The first two are 2^53 + 1 and 2^53 + 3, halfway between doubles that lie 2 apart. The even
    // neighbour is below the first and above the second.
    std::vector<std::string> texts = {"9007199254740993", "9007199254740995", "900719925474.09935",
                                      "0.5000000000000000001"};
    for (int i = 0; i < 20'000; ++i) {
        std::string digits = std::to_string(random());
        digits.resize(1 + random() % std::min<size_t>(digits.size(), 19));
        // insert changes `digits` itself, so the next line finds the point in it. The 5 ensures a
        // digit behind the point, and makes up to 20 digits, one more than the fast way takes.
        texts.push_back(digits.insert(1 + random() % digits.size(), ".") + "5");
        texts.push_back("-0." + std::string(random() % 3, '0') + digits.substr(digits.find('.') + 1) + "5");
        // Exactly between a number of 15 digits and its neighbour.
        texts.push_back(std::to_string((uint64_t{1} << 53) + 2 * (random() % (uint64_t{1} << 52)) + 1));
    }
    for (const std::string& text : texts) {
        double value = 0, expected = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), expected);
        // JSON allows no leading zero before another digit, while std::from_chars reads it.
        if (text[0] == '0' && text[1] != '.') continue;
        ASSERT_EQ(ReadJsonNumber(text.data(), text.data() + text.size(), value), end) << text;
        // Compared as bits, since -0 and 0 are equal as doubles.
        ASSERT_EQ(std::bit_cast<uint64_t>(value), std::bit_cast<uint64_t>(expected)) << text;
    }
}

}  // namespace ZEPH
