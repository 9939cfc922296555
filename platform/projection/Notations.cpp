// Degrees, minutes and seconds, and what all notations share.

#include "platform/projection/Notations.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <vector>

namespace ZEPH::projection {

namespace {

// With 16 decimals and 3 digits before the point the last field takes 20 characters, well inside
// the buffers of Angle.
constexpr int kMaxDecimals = 16;
constexpr size_t kMaxNotation = 63;

// "077 02 06.87W". A last field that rounds up to 60 carries over.
std::string Angle(double degrees, int width, int fields, int decimals, const char* signs) {
    std::array<int, 2> whole{};
    double rest = std::abs(degrees);
    // Each turn takes off the whole part and makes 60ths of the rest: 77.0352416 gives 77, then 2,
    // and leaves about 6.87 seconds.
    for (int i = 0; i + 1 < fields; ++i) {
        whole[i] = static_cast<int>(rest);
        rest = (rest - whole[i]) * 60;
    }
    char last[48];
    const int lastWidth = (fields > 1 ? 2 : width) + (decimals ? decimals + 1 : 0);
    std::snprintf(last, sizeof last, "%0*.*f", lastWidth, decimals, rest);
    // Padding to two digits means that a leading 6 can only be a rounded 60, as 6 itself prints as
    // 06. 9.99999 degrees come to 9 59 59.96; without decimals the seconds print as 60, so they
    // become 00, the minutes 60 and then 0, and the degrees 10.
    if (fields > 1 && last[0] == '6') {
        std::snprintf(last, sizeof last, "%0*.*f", lastWidth, decimals, 0.);
        // With two fields this raises the degrees, where 60 is an ordinary value, hence the test
        // for three.
        if (++whole[fields - 2] == 60 && fields == 3) {
            whole[1] = 0;
            ++whole[0];
        }
    }
    char text[64];
    if (fields == 3) {
        std::snprintf(text, sizeof text, "%0*d %02d %s%c", width, whole[0], whole[1], last, signs[degrees < 0]);
    } else if (fields == 2) {
        std::snprintf(text, sizeof text, "%0*d %s%c", width, whole[0], last, signs[degrees < 0]);
    } else {
        std::snprintf(text, sizeof text, "%s%c", last, signs[degrees < 0]);
    }
    return text;
}

// A number or a letter of a text.
struct Token {
    char letter = 0;
    char sign = 0;
    bool isWhole = true;
    double value = 0;
};

// Blanks, commas, colons and the signs for degrees, minutes and seconds only part them.
std::optional<std::vector<Token>> Tokens(std::string_view text) {
    std::vector<Token> tokens;
    for (size_t i = 0; i < text.size();) {
        const char c = text[i];
        if (std::string_view("NSEWnsew").find(c) != std::string_view::npos) {
            // Clearing bit 0x20 turns a lower-case ASCII letter into its capital.
            tokens.push_back({static_cast<char>(c & ~0x20)});
            ++i;
        } else if ((c >= '0' && c <= '9') || c == '-' || c == '+') {
            Token token;
            if (c == '-' || c == '+') token.sign = text[i++];
            // A sign without digits gives a length of 0, which from_chars refuses; 1.2.3 fails
            // because the number stops before the end.
            const size_t length = std::min(text.find_first_not_of("0123456789.", i), text.size()) - i;
            const std::string_view number = text.substr(i, length);
            token.isWhole = number.find('.') == number.npos;
            const auto [end, error] = std::from_chars(number.data(), number.data() + length, token.value);
            if (error != std::errc{} || end != number.data() + length) return std::nullopt;
            tokens.push_back(token);
            i += length;
        } else if (static_cast<unsigned char>(c) >= 0x80 ||
                   std::string_view(" \t,:'\"").find(c) != std::string_view::npos) {
            // Bytes from 0x80 on belong to signs such as the degree sign, which UTF-8 writes in
            // two bytes; each byte is passed over by itself.
            ++i;
        } else {
            return std::nullopt;
        }
    }
    return tokens;
}

struct ReadAngle {
    char letter = 0, sign = 0;
    bool isWhole = true;   // whether another field may follow
    int fields = 0;
    double degrees = 0;

    bool Add(const Token& token, int maxFields) {
        // Nothing may follow a fraction, and minutes and seconds must stay below 60 and carry no
        // sign. The limit on fields also keeps the index into parts below 3.
        if (!isWhole || fields == maxFields || (fields && (token.value >= 60 || token.sign))) return false;
        constexpr double parts[] = {1, 60, 3600};
        if (!fields) sign = token.sign;
        degrees += token.value / parts[fields++];
        isWhole = token.isWhole;
        return true;
    }
    // The sign is applied to the sum, so that "-0 30" gives -0.5 although its degrees are 0.
    double Value() const { return sign == '-' || letter == 'S' || letter == 'W' ? -degrees : degrees; }
    bool IsLongitude() const { return letter == 'E' || letter == 'W'; }
};

}  // namespace

Notations::Notations(const GeogCS& system)
    : ellipsoid_{ValueOf(ValueOf(system.datum).spheroid).semiMajor, ValueOf(ValueOf(system.datum).spheroid).flattening},
      degreesPerUnit_(ValueOf(system.unit).factor * 180 / std::numbers::pi),
      meridian_(ValueOf(system.primeMeridian).longitude) {}

std::optional<WKSPoint> Notations::Global(WKSPoint point) const {
    // Adding the prime meridian can pass the half circle; remainder brings 190 back to -170.
    const WKSPoint place{std::remainder(point.x * degreesPerUnit_ + meridian_, 360), point.y * degreesPerUnit_};
    // The half circle in other units may come out a hair too long.
    if (!std::isfinite(place.x) || !(std::abs(place.y) <= 90 + 1e-12) || !(ellipsoid_.semiMajor > 0))
        return std::nullopt;
    return WKSPoint{place.x, std::clamp(place.y, -90., 90.)};
}

WKSPoint Notations::FromGlobal(WKSPoint place) const {
    return {std::remainder(place.x - meridian_, 360) / degreesPerUnit_, place.y / degreesPerUnit_};
}

std::string Notations::Angles(WKSPoint point, int fields, int decimals) const {
    // Unlike Global, this keeps to the system's own prime meridian.
    const double longitude = std::remainder(point.x * degreesPerUnit_, 360), latitude = point.y * degreesPerUnit_;
    if (!std::isfinite(longitude) || !(std::abs(latitude) <= 90 + 1e-12)) return {};
    decimals = std::clamp(decimals, 0, kMaxDecimals);
    return Angle(latitude, 2, fields, decimals, "NS") + ' ' + Angle(longitude, 3, fields, decimals, "EW");
}

std::optional<WKSPoint> Notations::FromAngles(std::string_view text, int maxFields) const {
    const auto tokens = text.size() <= kMaxNotation ? Tokens(text) : std::nullopt;
    if (!tokens || tokens->empty()) return std::nullopt;
    const size_t letters = std::ranges::count_if(*tokens, [](const Token& token) { return token.letter != 0; });
    const size_t numbers = tokens->size() - letters;
    const bool lettersLead = tokens->front().letter;
    if (letters != 0 && letters != 2) return std::nullopt;

    std::array<ReadAngle, 2> angles;
    size_t lettersSeen = 0, numbersSeen = 0;
    for (const Token& token : *tokens) {
        if (token.letter) {
            angles[lettersSeen++].letter = token.letter;
            continue;
        }
        // With letters, those seen so far tell the angle: in 10N 20E there is none before 10 and
        // one before 20; in N 10 E 20 there is one more each time, which lettersLead takes off.
        // Without letters the numbers are halved: of six, the first three give 0 and the others 1.
        // A third angle, as in 10N 20E 30, is refused.
        const size_t angle = letters ? lettersSeen - lettersLead : 2 * numbersSeen++ / numbers;
        if (angle > 1 || !angles[angle].Add(token, maxFields)) return std::nullopt;
    }
    auto& [latitude, longitude] = angles;
    // Letters allow the longitude to come first; after the swap, two latitudes or two longitudes
    // fail the test for one of each.
    if (latitude.IsLongitude()) std::swap(latitude, longitude);
    // Without letters an odd count of numbers cannot be halved and is refused.
    const bool complete = latitude.fields && longitude.fields && !(numbers % 2 && !letters);
    const bool oneOfEach = !letters || (!latitude.IsLongitude() && longitude.IsLongitude());
    const bool signedTwice = letters && (latitude.sign || longitude.sign);
    if (!complete || !oneOfEach || signedTwice || latitude.degrees > 90 || longitude.degrees > 360) return std::nullopt;
    return WKSPoint{longitude.Value() / degreesPerUnit_, latitude.Value() / degreesPerUnit_};
}

std::string Notations::ToDegrees(WKSPoint point, int decimals) const { return Angles(point, 1, decimals); }
std::string Notations::ToMinutes(WKSPoint point, int decimals) const { return Angles(point, 2, decimals); }
std::string Notations::ToSeconds(WKSPoint point, int decimals) const { return Angles(point, 3, decimals); }
std::optional<WKSPoint> Notations::FromDegrees(std::string_view text) const { return FromAngles(text, 1); }
std::optional<WKSPoint> Notations::FromMinutes(std::string_view text) const { return FromAngles(text, 2); }
std::optional<WKSPoint> Notations::FromSeconds(std::string_view text) const { return FromAngles(text, 3); }

}  // namespace ZEPH::projection
