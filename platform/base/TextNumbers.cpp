#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>

#include "platform/base/Text.h"

namespace ZEPH {

static constexpr double kWholeNumbers = 0x1p53;  // below, every whole number is a double

namespace {

__extension__ using Wide = unsigned __int128;

constexpr auto kPowers = [] {
    std::array<uint64_t, 20> powers{1};
    for (size_t i = 1; i < powers.size(); ++i) powers[i] = powers[i - 1] * 10;
    return powers;
}();

constexpr double kExactPowers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,
                                   1e10, 1e11, 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19};

constexpr auto kPairs = [] {  // "00", "01" to "99"
    std::array<char, 200> pairs{};
    for (int i = 0; i < 200; ++i) pairs[i] = static_cast<char>('0' + (i % 2 ? i / 2 % 10 : i / 20));
    return pairs;
}();

void WriteEightDigits(char* text, uint32_t digits) {
    const uint32_t left = digits / 10000, right = digits % 10000;
    std::memcpy(text, &kPairs[left / 100 * 2], 2);
    std::memcpy(text + 2, &kPairs[left % 100 * 2], 2);
    std::memcpy(text + 4, &kPairs[right / 100 * 2], 2);
    std::memcpy(text + 6, &kPairs[right % 100 * 2], 2);
}

size_t TrailingZeros(const char* eightDigits) {
    uint64_t digits;
    std::memcpy(&digits, eightDigits, 8);
    return std::countl_zero(digits ^ 0x3030303030303030) / 8;
}

// Digits before the point; 0 and less for each zero after it.
int WholeDigits(double value) {
    if (value < 1) return -(value < 0.1) - (value < 0.01);
    const auto whole = static_cast<uint64_t>(value);
    const int count = std::bit_width(whole) * 1233 >> 12;  // by log10(2), at most one too few
    return count + (whole >= kPowers[count]);
}

// Coordinates make up most of what is written, and their size allows a way that is twice as fast as
// the library's: the value, 10^-3 to 2^53 and no whole number, is worked out to 17 digits exactly,
// then rounded to fewer, ties to even, if the result stays nearer to it than to its neighbours. These
// are equally far on both sides but for powers of two, and the ones below 1 come out exactly.
char* WriteCoordinate(char* text, double value) {
    const auto bits = std::bit_cast<uint64_t>(value);
    const uint64_t hiddenBit = uint64_t{1} << 52;
    const uint64_t fraction = (bits & (hiddenBit - 1)) | hiddenBit;  // value = fraction / 2^shift
    const int shift = 1075 - static_cast<int>(bits >> 52);

    // All in units of the 17th digit, with 64 bits behind the point. Half a step to the next double
    // is still near enough when the last bit is even.
    const int whole = WholeDigits(value);
    const uint64_t power = kPowers[17 - whole];
    const Wide scaled = Wide{fraction} * power;
    const auto rest = static_cast<uint64_t>(scaled) << (64 - shift);
    const Wide halfStep = (Wide{power} << (63 - shift)) + (fraction % 2 == 0);
    auto digits = static_cast<uint64_t>(scaled >> shift);
    const auto roundTo = [&](uint64_t unit) {
        const uint64_t last = digits % unit;
        const Wide below = Wide{last} << 64 | rest, above = (Wide{unit} << 64) - below;
        if (below >= halfStep && above >= halfStep) return false;
        const bool isOdd = digits / unit % 2 != 0;
        digits += (below + isOdd > above ? unit : 0) - last;
        return true;
    };
    if (!roundTo(100) && !roundTo(10)) digits += rest > (uint64_t{1} << 63) - digits % 2;

    char all[40];  // 17 digits, and room to copy more than there are
    all[0] = static_cast<char>('0' + digits / kPowers[16]);
    WriteEightDigits(all + 1, static_cast<uint32_t>(digits % kPowers[16] / kPowers[8]));
    WriteEightDigits(all + 9, static_cast<uint32_t>(digits % kPowers[8]));
    size_t zeros = TrailingZeros(all + 9);
    if (zeros == 8) zeros += TrailingZeros(all + 1);

    if (whole > 0) {
        std::memcpy(text, all, 16);
        text[whole] = '.';
        std::memcpy(text + whole + 1, all + whole, 17);
        return text + 18 - zeros;
    }
    std::memcpy(text, "0.00", 4);
    std::memcpy(text + 2 - whole, all, 17);
    return text + 19 - whole - zeros;
}

}  // namespace

char* WriteNumber(char* text, double value) {
    if (std::signbit(value)) {
        *text++ = '-';
        value = -value;
    }
    char* const end = text + kNumberSize - 1;
    if (value < kWholeNumbers) {
        if (value == std::floor(value)) return std::to_chars(text, end, static_cast<uint64_t>(value)).ptr;
        if (value >= 1e-3) return WriteCoordinate(text, value);
        if (value >= 1e-5) return std::to_chars(text, end, value, std::chars_format::fixed).ptr;
    }
    // Other readers take digits without a point or an exponent for an integer, and refuse more than 64 bits of it.
    if (value >= 0x1p63) return std::to_chars(text, end, value, std::chars_format::scientific).ptr;
    return std::to_chars(text, end, value).ptr;
}

char* WriteNumber(char* text, double value, int decimals) {
    if (decimals < 0 || decimals > 16 || !(std::fabs(value) < kWholeNumbers) || value == std::floor(value)) {
        return WriteNumber(text, value);
    }
    char* end = std::to_chars(text, text + kNumberSize, value, std::chars_format::fixed, decimals).ptr;
    // A double holds 15 digits. More would bring out its own error, 0.1 as 0.1000000000000000056.
    if (end - text > 16) {
        char whole[kNumberSize];
        const char* const wholeEnd = WriteNumber(whole, value);
        if (wholeEnd - whole < end - text) end = std::copy<const char*>(whole, wholeEnd, text);
    }
    if (std::find(text, end, '.') != end) {
        while (end[-1] == '0') --end;
        if (end[-1] == '.') --end;
    }
    if (std::string_view(text, end) != "-0") return end;
    *text = '0';
    return text + 1;
}

std::string NumberText(double value) {
    char text[kNumberSize];
    return {text, WriteNumber(text, value)};
}

static constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// A number out of a double's range is too large or too small: `text` says which.
static bool IsTooLarge(std::string_view text) {
    const std::string_view digits = text.substr(0, text.find_first_of("eE"));
    const int64_t point = std::min(digits.find('.'), digits.size());
    const int64_t first = digits.find_first_of("123456789");
    std::string_view power = text.substr(std::min(digits.size() + 1, text.size()));
    if (power.starts_with('+')) power.remove_prefix(1);
    int64_t exponent = 0;
    if (std::from_chars(power.begin(), power.end(), exponent).ec == std::errc::result_out_of_range) {
        return !power.starts_with('-');
    }
    return exponent > first - point;
}

const char* ReadNumber(const char* text, const char* end, double& value) {
    const char* const first = text + (text != end && (*text == '-' || *text == '+'));
    if (first == end || !(IsDigit(*first) || *first == '.')) return nullptr;  // no infinity, no signs in a row
    if (*text == '+') text = first;
    const auto [stop, error] = std::from_chars(text, end, value);
    if (error == std::errc::result_out_of_range) {
        if (IsTooLarge({text, stop})) return nullptr;
        value = 0;
    } else if (error != std::errc()) {
        return nullptr;
    }
    return stop;
}

namespace {

// d * 2^shift lies in [2^63, 2^64), and `reciprocal` is what 2^128 / (d * 2^shift) exceeds 2^64 by.
struct Divisor {
    uint64_t scaled, reciprocal;
    int shift;
};
constexpr auto kDivisors = [] {
    std::array<Divisor, kPowers.size()> divisors{};
    for (size_t i = 0; i < divisors.size(); ++i) {
        const int shift = std::countl_zero(kPowers[i]);
        const uint64_t scaled = kPowers[i] << shift;
        divisors[i] = {scaled, static_cast<uint64_t>(~Wide{0} / scaled), shift};
    }
    return divisors;
}();

// The double nearest to digits / 10^decimals, ties to even. The division of 128 by 64 bits is that of Moller and
// Granlund, by a reciprocal: exact, and several times as fast as the processor's own.
double Quotient(uint64_t digits, size_t decimals) {
    const auto& [divisor, reciprocal, shift] = kDivisors[decimals];
    const int digitShift = std::countl_zero(digits);
    const Wide dividend = Wide{digits << digitShift} << 63;
    const auto high = static_cast<uint64_t>(dividend >> 64), low = static_cast<uint64_t>(dividend);
    const Wide estimate = Wide{reciprocal} * high + dividend;
    // What follows is a matter of luck each time, so there are no branches.
    uint64_t quotient = static_cast<uint64_t>(estimate >> 64) + 1;
    uint64_t rest = low - quotient * divisor;
    const uint64_t isTooLarge = -uint64_t{rest > static_cast<uint64_t>(estimate)};
    quotient += isTooLarge;
    rest += divisor & isTooLarge;
    const bool isTooSmall = rest >= divisor;
    quotient += isTooSmall;
    const bool isExact = rest == (isTooSmall ? divisor : 0);

    const int extra = 11 - std::countl_zero(quotient);  // bits that a double has no room for
    const uint64_t half = uint64_t{1} << (extra - 1), below = quotient & (2 * half - 1);
    const uint64_t fraction = quotient >> extra;
    const bool roundsUp = (below > half) | ((below == half) & ((fraction & 1) | uint64_t{!isExact}));
    const int exponent = extra - 63 + shift - digitShift;
    return static_cast<double>(static_cast<int64_t>(fraction + roundsUp)) *
           std::bit_cast<double>(static_cast<uint64_t>(1023 + exponent) << 52);
}

// Numbers without an exponent and with up to 19 digits, which most are. Null for all others.
const char* ReadPlainNumber(const char* text, const char* end, double& value) {
    const bool isNegative = text != end && *text == '-';
    const char* const first = text + isNegative;
    uint64_t digits = 0;
    const auto takeDigits = [&](const char* at) {
        for (; at != end && IsDigit(*at); ++at) digits = digits * 10 + static_cast<uint64_t>(*at - '0');
        return at;
    };
    const char* stop = takeDigits(first);
    size_t decimals = 0;
    if (stop == first || (*first == '0' && stop - first > 1)) return nullptr;
    if (stop != end && *stop == '.') {
        const char* const fraction = stop + 1;
        stop = takeDigits(fraction);
        decimals = static_cast<size_t>(stop - fraction);
        if (decimals == 0) return nullptr;
    }
    if (stop - first > 19 + (decimals > 0) || (stop != end && (*stop == 'e' || *stop == 'E'))) return nullptr;
    // Where both are doubles, their quotient is rounded once, and so is right to the last bit.
    const double size = digits < (uint64_t{1} << 53)
                            ? static_cast<double>(static_cast<int64_t>(digits)) / kExactPowers[decimals]
                            : Quotient(digits, decimals);
    value = isNegative ? -size : size;
    return stop;
}

}  // namespace

const char* ReadJsonNumber(const char* text, const char* end, double& value) {
    if (const char* const stop = ReadPlainNumber(text, end, value)) return stop;
    const char* const first = text + (text != end && *text == '-');
    if (first == end || !IsDigit(*first)) return nullptr;
    if (*first == '0' && first + 1 != end && IsDigit(first[1])) return nullptr;
    const char* const stop = ReadNumber(text, end, value);
    const char* const point = stop ? std::find(first, stop, '.') : nullptr;
    if (point != stop && (point + 1 == stop || !IsDigit(point[1]))) return nullptr;
    return stop;
}

std::optional<double> ParseNumber(std::string_view text) {
    double value = 0;
    const char* const end = text.data() + text.size();
    if (text.empty() || ReadNumber(text.data(), end, value) != end) return std::nullopt;
    return value;
}

}  // namespace ZEPH
