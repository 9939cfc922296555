// Degrees, minutes and seconds, and what all notations share.

#include "projection/notations/Notations.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <numbers>
#include <vector>

namespace ZEPH::projection {

namespace {

// Turns points into texts of degrees, minutes and seconds and back, and converts between the
// system's own unit and meridian and degrees from Greenwich. Writing goes from Angles through
// Angle to Field, once for latitude and once for longitude. Reading goes through FromAngles, which
// has Tokens cut up the text, hands the numbers to two ReadAngle objects and judges the pair at
// the end. The public methods for the three forms differ just in the number of fields they pass
// on.
constexpr int kMaxDecimals = 16;

// With zeros before it up to `width` digits before the point, which is a point in every locale.
std::string Field(double value, size_t width, int decimals) {
    // Three digits, the point and kMaxDecimals decimals make 20 characters, so the clamp in Angles
    // keeps the text within the buffer.
    char buffer[32];
    std::string text(buffer, std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed, decimals).ptr);
    // Without decimals there is no point to find, and the size counts instead. Having the width in
    // the minimum keeps the unsigned difference from wrapping.
    return text.insert(0, width - std::min({text.find('.'), text.size(), width}), '0');
}

// "077 02 06.87W". A last field that rounds up to 60 carries over.
std::string Angle(double degrees, size_t width, int fields, int decimals, const char* signs) {
    // With three fields, 77.0352417 gives 77, then 77 * 60 + 2 = 4622 with 6.87 left over;
    // dividing by 60 later parts it into 77 and 2 again.
    int whole = 0;  // in the unit of the last field but one
    double rest = std::abs(degrees);
    for (int i = 1; i < fields; ++i) {
        whole = whole * 60 + static_cast<int>(rest);
        rest = (rest - std::floor(rest)) * 60;
    }
    std::string text = Field(rest, fields > 1 ? 2 : width, decimals);
    // The rest is below 60, so a leading 60 comes from rounding. 77 59 59.999 with two decimals
    // turns 4679 into 4680, which prints as 78 00 00.00.
    if (fields > 1 && text.starts_with("60")) {
        text = Field(0, 2, decimals);
        ++whole;
    }
    if (fields == 3) text = Field(whole / 60, width, 0) + ' ' + Field(whole % 60, 2, 0) + ' ' + text;
    if (fields == 2) text = Field(whole, width, 0) + ' ' + text;
    return text + signs[degrees < 0];
}

// A number or a letter of a text.
struct Token {
    char letter = 0;
    char sign = 0;
    bool isWhole = true;
    bool followsComma = false;
    size_t digits = 0;  // before the point
    double value = 0;
};

// Blanks, commas, colons and the signs for degrees, minutes and seconds only part them. No other sign is passed over:
// it might be a minus.
size_t SeparatorSize(std::string_view text) {
    for (const std::string_view sign :
         {" ", "\t", "\r", "\n", "\u00A0", ",", ":", "°", "º", "'", "′", "’", "\"", "″", "”"}) {
        if (text.starts_with(sign)) return sign.size();
    }
    return 0;
}

// Gives nothing as soon as one character fits no token or separator; a text of separators alone
// gives an empty list.
std::optional<std::vector<Token>> Tokens(std::string_view text) {
    std::vector<Token> tokens;
    bool followsComma = false;
    for (size_t i = 0; i < text.size();) {
        const char c = text[i];
        if (std::string_view("NSEWnsew").find(c) != std::string_view::npos) {
            // Clearing this bit makes a small ASCII letter a capital.
            tokens.push_back({static_cast<char>(c & ~0x20)});
            ++i;
        } else if ((c >= '0' && c <= '9') || c == '-' || c == '+') {
            Token token{.followsComma = std::exchange(followsComma, false)};
            // The sign is kept apart from the value, or the minus of -0 30 would be lost with the
            // zero. from_chars would not take a plus either.
            if (c == '-' || c == '+') token.sign = text[i++];
            const size_t length = std::min(text.find_first_not_of("0123456789.", i), text.size()) - i;
            const std::string_view number = text.substr(i, length);
            token.digits = std::min(number.find('.'), length);
            token.isWhole = token.digits == length;
            const auto [end, error] = std::from_chars(number.data(), number.data() + length, token.value);
            // Stopping early means a second point, as in 1.2.3. A sign without digits fails here
            // too.
            if (error != std::errc{} || end != number.data() + length) return std::nullopt;
            tokens.push_back(token);
            i += length;
        } else if (const size_t size = SeparatorSize(text.substr(i))) {
            followsComma |= c == ',';
            i += size;
        } else {
            return std::nullopt;
        }
    }
    return tokens;
}

struct ReadAngle {
    char letter = 0, sign = 0;
    bool isWhole = true;  // whether another field may follow
    int fields = 0;
    double degrees = 0;

    // A comma within an angle may be meant for a decimal point.
    bool Add(const Token& token, int maxFields) {
        if (!isWhole || fields == maxFields) return false;
        if (fields && (token.value >= 60 || token.sign || token.followsComma)) return false;
        if (!fields && token.digits > 3) return false;  // degrees and minutes without a gap, as in 0045.5N
        constexpr double parts[] = {1, 60, 3600};
        if (!fields) sign = token.sign;
        // 45 30 36 adds up as 45 + 30 / 60 + 36 / 3600 = 45.51.
        degrees += token.value / parts[fields++];
        isWhole = token.isWhole;
        return true;
    }
    double Value() const { return sign == '-' || letter == 'S' || letter == 'W' ? -degrees : degrees; }
    bool IsLongitude() const { return letter == 'E' || letter == 'W'; }
};

}  // namespace

// The unit's factor is in radians: pi / 200 gives 0.9 degrees per unit.
Notations::Notations(const GeogCS& system)
    : ellipsoid_{ValueOf(ValueOf(system.datum).spheroid).semiMajor, ValueOf(ValueOf(system.datum).spheroid).flattening},
      degreesPerUnit_(ValueOf(system.unit).factor * 180 / std::numbers::pi),
      meridian_(ValueOf(system.primeMeridian).longitude) {}

// Longitude is wrapped to -180 to 180. The negated comparison also turns away a latitude that is
// not a number.
std::optional<WKSPoint> Notations::Global(WKSPoint point) const {
    const WKSPoint position{std::remainder(point.x * degreesPerUnit_ + meridian_, 360), point.y * degreesPerUnit_};
    // The half circle in other units may come out a hair too long.
    if (!std::isfinite(position.x) || !(std::abs(position.y) <= 90 + 1e-12)) return std::nullopt;
    return WKSPoint{position.x, std::clamp(position.y, -90., 90.)};
}

// Undoes Global; the meridian comes off in degrees, before the change of unit.
WKSPoint Notations::FromGlobal(WKSPoint position) const {
    return {std::remainder(position.x - meridian_, 360) / degreesPerUnit_, position.y / degreesPerUnit_};
}

std::string Notations::Angles(WKSPoint point, int fields, int decimals) const {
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
    // More than two letters would run past the two angles.
    if (letters != 0 && letters != 2) return std::nullopt;

    std::array<ReadAngle, 2> angles;
    size_t lettersSeen = 0, numbersSeen = 0;
    for (const Token& token : *tokens) {
        if (token.letter) {
            angles[lettersSeen++].letter = token.letter;
            continue;
        }
        // Leading letters open an angle and trailing ones close it, so a number after N is in
        // angle 0 in N 45 E 7, but in angle 1 in 45N 7E. Without letters the first half of the
        // numbers is latitude: four give 0, 0, 1, 1.
        const size_t angle = letters ? lettersSeen - lettersLead : 2 * numbersSeen++ / numbers;
        if (angle > 1 || !angles[angle].Add(token, maxFields)) return std::nullopt;
    }
    auto& [latitude, longitude] = angles;
    if (latitude.IsLongitude()) std::swap(latitude, longitude);
    const bool complete = latitude.fields && longitude.fields && !(numbers % 2 && !letters);
    // After the swap, two letters of the same kind still leave one angle in the wrong place.
    const bool oneOfEach = !letters || (!latitude.IsLongitude() && longitude.IsLongitude());
    const bool signedTwice = letters && (latitude.sign || longitude.sign);
    // The limits apply to the sums, so 90 00 01 is refused as a latitude.
    if (!complete || !oneOfEach || signedTwice || latitude.degrees > 90 || longitude.degrees > 360) return std::nullopt;
    return WKSPoint{longitude.Value() / degreesPerUnit_, latitude.Value() / degreesPerUnit_};
}

std::string Notations::ToDegrees(WKSPoint point, int decimals) const { return Angles(point, 1, decimals); }
std::string Notations::ToMinutes(WKSPoint point, int decimals) const { return Angles(point, 2, decimals); }
std::string Notations::ToSeconds(WKSPoint point, int decimals) const { return Angles(point, 3, decimals); }
// The count is an upper limit: FromSeconds also reads 45.5N 7.5E, while FromDegrees refuses 45 30N
// 7E.
std::optional<WKSPoint> Notations::FromDegrees(std::string_view text) const { return FromAngles(text, 1); }
std::optional<WKSPoint> Notations::FromMinutes(std::string_view text) const { return FromAngles(text, 2); }
std::optional<WKSPoint> Notations::FromSeconds(std::string_view text) const { return FromAngles(text, 3); }

}  // namespace ZEPH::projection
