// MGRS, USNG, UTM, GARS and GEOREF. All of them name a cell of a grid; a point on a line between two
// cells belongs to the upper right one, though rounding may have left it a hair below.

#include <GeographicLib/PolarStereographic.hpp>
#include <GeographicLib/TransverseMercator.hpp>

#include <algorithm>
#include <array>
#include <cmath>

#include "projection/notations/Notations.h"

namespace ZEPH::projection {

namespace {

constexpr int kMaxMgrsDigits = 8, kMaxGeorefDigits = 9;
constexpr double kSquare = 100'000, kEquatorNorthing = 10'000'000;  // metres; the second for the southern zones
constexpr double kHair = 3e-8;                                      // metres that projecting may lose
constexpr std::string_view kLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ";   // no I and no O
constexpr std::string_view kBands = "CDEFGHJKLMNPQRSTUVWX";         // 8 degrees each from 80 south, the last 12
constexpr int kSouthPolarRow = 8, kNorthPolarRow = 13, kPolarMiddle = 20;
constexpr std::string_view kWestPolarColumns = "JKLPQRSTUXYZ", kEastPolarColumns = "ABCFGHJKLPQR";

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

int64_t PowerOfTen(int exponent) {
    int64_t power = 1;
    while (exponent-- > 0) power *= 10;
    return power;
}

// How many whole units lie below a value; `hair` is what rounding may have taken from it.
int64_t Count(double value, double unit, double hair, bool rounded) {
    return static_cast<int64_t>(std::floor(rounded ? value / unit + 0.5 : (value + hair) / unit));
}

std::string Padded(int64_t value, int width) {
    std::string text = std::to_string(value);
    if (static_cast<int>(text.size()) < width) text.insert(0, width - text.size(), '0');
    return text;
}

// Whoever reads a file line by line may leave the ends of its lines in the text.
constexpr std::string_view kBlanks = " \t\r\n";

// Capitals and digits without blanks; empty when the text is too long or holds anything else.
std::string Tidy(std::string_view text) {
    std::string tidy;
    if (text.size() > kMaxNotation) return tidy;
    for (const char c : text) {
        if (kBlanks.find(c) != kBlanks.npos) continue;
        const char capital = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
        if (!IsDigit(capital) && !(capital >= 'A' && capital <= 'Z')) return {};
        tidy += capital;
    }
    return tidy;
}

std::optional<int64_t> Number(std::string_view digits) {
    if (digits.empty() || digits.size() > 18) return std::nullopt;
    int64_t number = 0;
    for (const char c : digits) {
        if (!IsDigit(c)) return std::nullopt;
        number = number * 10 + (c - '0');
    }
    return number;
}

// Takes the digits off the front of a text; -1 when there are none or more than two.
int TakeZone(std::string_view& text) {
    const size_t length = std::min(text.find_first_not_of("0123456789"), text.size());
    const auto zone = length <= 2 ? Number(text.substr(0, length)) : std::nullopt;
    text.remove_prefix(length);
    return zone ? static_cast<int>(*zone) : -1;
}

// On a figure much larger or flatter, the squares would have no letters.
bool FitsGrids(const Ellipsoid& e) { return std::abs(e.semiMajor - 6.4e6) < 1e5 && std::abs(e.flattening) < 0.01; }

// 0 near the poles. Norway and Svalbard have wider zones.
int ZoneOf(WKSPoint p, bool meridian180InZone1) {
    if (p.y < -80 || p.y >= 84) return 0;
    const int zone = static_cast<int>(std::floor(p.x / 6)) + 31;
    if (zone == 61) return meridian180InZone1 ? 1 : 60;
    if (p.y >= 56 && p.y < 64 && zone == 31 && p.x >= 3) return 32;
    if (p.y >= 72 && p.x >= 0 && p.x < 42) return p.x < 9 ? 31 : p.x < 21 ? 33 : p.x < 33 ? 35 : 37;
    return zone;
}

UtmPosition Project(const Ellipsoid& e, WKSPoint p, int zone) {
    UtmPosition position{zone, p.y >= 0, 0, 0};
    if (zone) {
        GeographicLib::TransverseMercator(e.semiMajor, e.flattening, 0.9996)
            .Forward(6 * zone - 183, p.y, p.x, position.easting, position.northing);
        position.easting += 500'000;
        if (!position.north) position.northing += kEquatorNorthing;
    } else {
        GeographicLib::PolarStereographic(e.semiMajor, e.flattening, 0.994)
            .Forward(position.north, p.y, p.x, position.easting, position.northing);
        position.easting += 2'000'000;
        position.northing += 2'000'000;
    }
    return position;
}

WKSPoint Unproject(const Ellipsoid& e, const UtmPosition& position) {
    WKSPoint p;
    if (position.zone) {
        GeographicLib::TransverseMercator(e.semiMajor, e.flattening, 0.9996)
            .Reverse(6 * position.zone - 183, position.easting - 500'000,
                     position.northing - (position.north ? 0 : kEquatorNorthing), p.y, p.x);
    } else {
        GeographicLib::PolarStereographic(e.semiMajor, e.flattening, 0.994)
            .Reverse(position.north, position.easting - 2'000'000, position.northing - 2'000'000, p.y, p.x);
    }
    return p;
}

char BandOf(double latitude) { return kBands[std::clamp(static_cast<int>(std::floor(latitude / 8)) + 10, 0, 19)]; }

struct Band {
    double bottom, top;

    explicit Band(char letter)
        : bottom(static_cast<double>(kBands.find(letter)) * 8 - 80), top(letter == 'X' ? 84 : bottom + 8) {}

    // What is rounded may reach a little over the edge.
    bool Holds(double latitude, double reach) const { return latitude > bottom - reach && latitude < top + reach; }
};

// By how many letters the rows are shifted in a zone.
int FirstRow(const Ellipsoid& e, int zone, uint32_t mode) {
    const double inverse = 1 / e.flattening;
    const bool bessel = std::abs(inverse - 299.1528) < 0.001;
    const bool clarke = inverse > 293.4 && inverse < 295;
    const bool old = mode & kOldLetters || (!(mode & kNewLetters) && (bessel || clarke));
    return (zone % 2 ? 0 : 5) + (old ? 10 : 0);
}

// What a reference says behind its zone.
struct Square {
    char band, column, row;
    WKSPoint offset;  // metres from the corner of the lettered square
    double size;

    // How far its corner may lie outside the band, in degrees: the diagonal.
    double Reach() const { return 1.5 * size / 110'000; }
};

std::optional<WKSPoint> PolarCorner(const Ellipsoid& e, const Square& square) {
    const size_t half = std::string_view("ABYZ").find(square.band), row = kLetters.find(square.row);
    const bool north = half >= 2, east = half % 2;
    const size_t column = (east ? kEastPolarColumns : kWestPolarColumns).find(square.column);
    if (half == kLetters.npos || row == kLetters.npos || column == kLetters.npos) return std::nullopt;
    const double easting = (column + (east ? kPolarMiddle : kSouthPolarRow)) * kSquare + square.offset.x;
    const double northing = (row + (north ? kNorthPolarRow : kSouthPolarRow)) * kSquare + square.offset.y;
    const WKSPoint onGlobe = Unproject(e, {0, north, easting, northing});
    // The polar grids reach half a degree into the zones.
    return std::abs(onGlobe.y) > (north ? 83.5 : 79.5) - square.Reach() ? std::optional(onGlobe) : std::nullopt;
}

std::optional<WKSPoint> CornerInZone(const Ellipsoid& e, int zone, const Square& square, uint32_t mode) {
    const size_t column = kLetters.find(square.column), row = kLetters.find(square.row);
    if (kBands.find(square.band) == kBands.npos || column / 8 != (zone - 1) % 3u || row >= 20) return std::nullopt;
    const Band band(square.band);
    UtmPosition position{zone, band.bottom >= 0, (column % 8 + 1) * kSquare + square.offset.x,
                         (row + 20 - FirstRow(e, zone, mode)) % 20 * kSquare + square.offset.y};

    // The rows repeat every 2,000 km; the band tells which one is meant.
    const double middle = Project(e, {6. * zone - 183, (band.bottom + band.top) / 2}, zone).northing;
    position.northing += std::round((middle - position.northing) / (20 * kSquare)) * 20 * kSquare;
    const WKSPoint onGlobe = Unproject(e, position);
    return band.Holds(onGlobe.y, square.Reach()) ? std::optional(onGlobe) : std::nullopt;
}

}  // namespace

std::optional<UtmPosition> Notations::UtmOf(WKSPoint point) const {
    const auto onGlobe = Global(point);
    if (!onGlobe || !FitsGrids(ellipsoid_)) return std::nullopt;
    return Project(ellipsoid_, *onGlobe, ZoneOf(*onGlobe, true));
}

std::string Notations::ToMgrs(WKSPoint point, int digits, bool rounded, bool spaced, uint32_t mode) const {
    const auto onGlobe = Global(point);
    if (!onGlobe || !FitsGrids(ellipsoid_)) return {};
    const UtmPosition position = Project(ellipsoid_, *onGlobe, ZoneOf(*onGlobe, mode & kMeridian180InZone1));
    digits = std::clamp(digits, 0, kMaxMgrsDigits);
    const int64_t inSquare = PowerOfTen(digits);
    const double unit = kSquare / inSquare;
    // South of the equator, however little, is not on it.
    const double northing = std::min(position.northing, kEquatorNorthing - 2 * kHair);
    const int64_t x = Count(position.easting, unit, kHair, rounded && digits), column = x / inSquare;
    const int64_t y = Count(northing, unit, kHair, rounded && digits), row = y / inSquare;

    const std::string blank(spaced, ' ');
    std::string text;
    if (position.zone) {
        if (column < 1 || column > 8) return {};
        text = Padded(position.zone, 2) + BandOf(onGlobe->y) + blank +
               kLetters[(position.zone - 1) % 3 * 8 + column - 1] +
               kLetters[(row + FirstRow(ellipsoid_, position.zone, mode)) % 20];
    } else {
        const bool east = column >= kPolarMiddle;
        text = std::string(1, (position.north ? "YZ" : "AB")[east]) + blank +
               (east ? kEastPolarColumns[column - kPolarMiddle] : kWestPolarColumns[column - kSouthPolarRow]) +
               kLetters[row - (position.north ? kNorthPolarRow : kSouthPolarRow)];
    }
    return digits ? text + blank + Padded(x % inSquare, digits) + blank + Padded(y % inSquare, digits) : text;
}

std::optional<WKSPoint> Notations::FromMgrs(std::string_view text, uint32_t mode) const {
    const std::string tidy = Tidy(text);
    std::string_view rest = tidy;
    const int zone = !rest.empty() && IsDigit(rest[0]) ? TakeZone(rest) : 0;
    if (rest.size() < 3 || rest.size() % 2 == 0 || zone < 0 || zone > 60) return std::nullopt;
    const std::string_view letters = rest.substr(0, 3), numbers = rest.substr(3);
    const int digits = static_cast<int>(numbers.size() / 2);
    const auto x = digits ? Number(numbers.substr(0, digits)) : 0, y = digits ? Number(numbers.substr(digits)) : 0;
    if (digits > kMaxMgrsDigits || !x || !y || !FitsGrids(ellipsoid_)) return std::nullopt;

    const double unit = kSquare / PowerOfTen(digits);
    const Square square{letters[0], letters[1], letters[2], {*x * unit, *y * unit}, unit};
    const auto onGlobe = zone ? CornerInZone(ellipsoid_, zone, square, mode) : PolarCorner(ellipsoid_, square);
    return onGlobe ? std::optional(FromGlobal(*onGlobe)) : std::nullopt;
}

std::string Notations::ToUsng(WKSPoint point, int digits, bool rounded, bool spaced) const {
    return ToMgrs(point, digits, rounded, spaced, 0);
}

std::optional<WKSPoint> Notations::FromUsng(std::string_view text) const { return FromMgrs(text, 0); }

std::string Notations::ToUtm(WKSPoint point, Hemisphere hemisphere, bool spaced) const {
    const auto position = UtmOf(point);
    if (!position || !position->zone) return {};
    const std::string blank(spaced, ' ');
    const char letter = hemisphere == Hemisphere::NorthOrSouth ? "SN"[position->north] : BandOf(Global(point)->y);
    return Padded(position->zone, 2) + letter + blank + Padded(std::llround(position->easting), 6) + blank +
           Padded(std::llround(position->northing), 7);
}

// The numbers stand apart, or together with six and seven digits.
std::optional<WKSPoint> Notations::FromUtm(std::string_view text, Hemisphere hemisphere) const {
    const std::string tidy = Tidy(text);
    std::string_view rest = tidy;
    const int zone = TakeZone(rest);
    if (zone < 1 || zone > 60 || rest.size() < 3 || !FitsGrids(ellipsoid_)) return std::nullopt;
    const char letter = rest[0];
    const std::string_view letters = hemisphere == Hemisphere::NorthOrSouth ? "NS" : kBands;
    const bool north = hemisphere == Hemisphere::NorthOrSouth ? letter == 'N' : letter >= 'N';
    if (letters.find(letter) == letters.npos) return std::nullopt;

    rest.remove_prefix(1);
    const size_t last = text.find_last_not_of(kBlanks), gap = text.find_last_of(kBlanks, last);
    const size_t lastWord = gap == text.npos ? text.size() : last - gap;
    const bool together = lastWord >= rest.size();
    if (together && rest.size() != 13) return std::nullopt;
    const size_t eastingSize = rest.size() - (together ? 7 : lastWord);
    const auto easting = Number(rest.substr(0, eastingSize)), northing = Number(rest.substr(eastingSize));
    if (!easting || !northing || *easting > 1'000'000 || *northing > 10'000'000) return std::nullopt;
    const WKSPoint onGlobe =
        Unproject(ellipsoid_, {zone, north, static_cast<double>(*easting), static_cast<double>(*northing)});
    // Half a degree beyond the zones is in use. What lies farther north, as a southern northing does under N, is a mistake.
    if (onGlobe.y < -80.5 || onGlobe.y > 84.5) return std::nullopt;
    constexpr double kMetre = 1. / 110'000;  // in degrees
    // Many write N for all of the north, where band N means the same. S for the south is another place than band S.
    const bool isHemisphere = hemisphere == Hemisphere::NorthOrSouth || letter == 'N';
    return isHemisphere || Band(letter).Holds(onGlobe.y, kMetre) ? std::optional(FromGlobal(onGlobe)) : std::nullopt;
}

std::string Notations::ToGars(WKSPoint point) const {
    const auto onGlobe = Global(point);
    if (!onGlobe) return {};
    // Cells of 5 minutes; the half degrees bear letters, their quarters and the ninths of these count from the top.
    const int64_t x = Count(onGlobe->x + 180, 1. / 12, 1e-10, false) % (360 * 12);
    const int64_t y = std::min<int64_t>(Count(onGlobe->y + 90, 1. / 12, 1e-10, false), 180 * 12 - 1);
    const int64_t quarter = 1 + x % 6 / 3 + 2 * (1 - y % 6 / 3), ninth = 1 + x % 3 + 3 * (2 - y % 3);
    return Padded(x / 6 + 1, 3) + kLetters[y / 6 / 24] + kLetters[y / 6 % 24] + std::to_string(quarter) +
           std::to_string(ninth);
}

std::optional<WKSPoint> Notations::FromGars(std::string_view text, Corner corner) const {
    const std::string tidy = Tidy(text);
    if (tidy.size() < 5 || tidy.size() > 7) return std::nullopt;
    const auto column = Number(tidy.substr(0, 3));
    const size_t high = kLetters.find(tidy[3]), low = kLetters.find(tidy[4]);
    if (!column || *column < 1 || *column > 720 || high == kLetters.npos || low == kLetters.npos ||
        high * 24 + low >= 360) {
        return std::nullopt;
    }
    double x = (*column - 1) * 6., y = (high * 24 + low) * 6., size = 6;
    if (tidy.size() > 5) {
        const int quarter = tidy[5] - '1';
        if (quarter < 0 || quarter > 3) return std::nullopt;
        x += quarter % 2 * 3;
        y += (1 - quarter / 2) * 3;
        size = 3;
    }
    if (tidy.size() > 6) {
        const int ninth = tidy[6] - '1';
        if (ninth < 0 || ninth > 8) return std::nullopt;
        x += ninth % 3;
        y += 2 - ninth / 3;
        size = 1;
    }
    const double inside = corner == Corner::Centre ? size / 2 : 0;
    return FromGlobal({(x + inside) / 12 - 180, (y + inside) / 12 - 90});
}

std::string Notations::ToGeoref(WKSPoint point, int digits, bool rounded) const {
    const auto onGlobe = Global(point);
    if (!onGlobe) return {};
    digits = std::clamp(digits, 0, kMaxGeorefDigits);
    if (digits == 1) digits = 2;  // minutes have two
    const int64_t inDegree = digits ? 60 * PowerOfTen(digits - 2) : 1;
    const int64_t x = Count(onGlobe->x + 180, 1. / inDegree, 1e-11, rounded && digits) % (360 * inDegree);
    const int64_t y = std::min(Count(onGlobe->y + 90, 1. / inDegree, 1e-11, rounded && digits), 180 * inDegree - 1);
    const int64_t east = x / inDegree, north = y / inDegree;
    const std::string text{kLetters[east / 15], kLetters[north / 15], kLetters[east % 15], kLetters[north % 15]};
    return digits ? text + Padded(x % inDegree, digits) + Padded(y % inDegree, digits) : text;
}

std::optional<WKSPoint> Notations::FromGeoref(std::string_view text) const {
    const std::string tidy = Tidy(text);
    const int digits = static_cast<int>(tidy.size()) / 2 - 2;
    if (tidy.size() < 4 || tidy.size() % 2 || digits == 1 || digits > kMaxGeorefDigits) return std::nullopt;
    std::array<size_t, 4> letters;
    for (size_t i = 0; i < 4; ++i) letters[i] = kLetters.find(tidy[i]);
    const auto [x, y, east, north] = letters;
    if (x == kLetters.npos || y >= 12 || east >= 15 || north >= 15) return std::nullopt;
    WKSPoint onGlobe{x * 15. + east - 180, y * 15. + north - 90};
    if (digits) {
        const int64_t inDegree = 60 * PowerOfTen(digits - 2);
        const auto eastings = Number(tidy.substr(4, digits)), northings = Number(tidy.substr(4 + digits));
        if (!eastings || !northings || *eastings >= inDegree || *northings >= inDegree) return std::nullopt;
        onGlobe.x += static_cast<double>(*eastings) / inDegree;
        onGlobe.y += static_cast<double>(*northings) / inDegree;
    }
    return FromGlobal(onGlobe);
}

}  // namespace ZEPH::projection
