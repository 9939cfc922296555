#include "math/curves/EllipticArcLength.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace ZEPH {

static constexpr double kQuarter = std::numbers::pi / 2;

// Carlson's integrals R_F and R_D, of three numbers that are nearly the same.
static double SeriesOfF(double x, double y, double z) {
    const double mean = (x + y + z) / 3, p = 1 - x / mean, q = 1 - y / mean, r = -p - q;
    const double e2 = p * q - r * r, e3 = p * q * r;
    const double series =
        1 - e2 / 10 + e3 / 14 + e2 * e2 / 24 - 3 * e2 * e3 / 44 - 5 * e2 * e2 * e2 / 208 + 3 * e3 * e3 / 104;
    return series / std::sqrt(mean);
}
static double SeriesOfD(double x, double y, double z) {
    const double mean = (x + y + 3 * z) / 5, p = 1 - x / mean, q = 1 - y / mean, r = -(p + q) / 3;
    const double pq = p * q, rr = r * r;
    const double e2 = pq - 6 * rr, e3 = (3 * pq - 8 * rr) * r, e4 = 3 * (pq - rr) * rr, e5 = pq * rr * r;
    const double series = 1 - 3 * e2 / 14 + e3 / 6 + 9 * e2 * e2 / 88 - 3 * e4 / 22 - 9 * e2 * e3 / 52 + 3 * e5 / 26 -
                          e2 * e2 * e2 / 16 + 3 * e3 * e3 / 40 + 3 * e2 * e4 / 20;
    return series / (mean * std::sqrt(mean));
}

// R_F(x, y, z) and R_D(x, z, y) of any numbers, which share their steps. Only x may be 0.
struct CarlsonIntegrals {
    double f, d;
};
static CarlsonIntegrals IntegrateCarlson(double x, double y, double z) {
    double sum = 0, scale = 1;
    // Once the three are this near to one another, the series are exact.
    while (std::max({x, y, z}) - std::min({x, y, z}) > 0.012 * z) {
        const double rootX = std::sqrt(x), rootY = std::sqrt(y), rootZ = std::sqrt(z);
        const double common = rootX * (rootY + rootZ) + rootY * rootZ;
        sum += scale / (rootY * (y + common));
        scale /= 4;
        x = (x + common) / 4;
        y = (y + common) / 4;
        z = (z + common) / 4;
    }
    return {SeriesOfF(x, y, z), 3 * sum + scale * SeriesOfD(x, z, y)};
}

static double Speed(double ratio, double sine, double cosine) {
    return std::sqrt(sine * sine + ratio * cosine * ratio * cosine);
}

// Within the first quarter of the ellipse. The addition theorem of the elliptic integrals turns the stretch into one
// that starts where the ellipse is flat, with nothing to subtract that would cancel out.
static double LengthWithinQuarter(double ratio, double from, double sweep) {
    const double to = from + sweep;
    const double sine = std::sin(from), cosine = std::cos(from), speed = Speed(ratio, sine, cosine);
    const double nextSine = std::sin(to), nextCosine = std::cos(to), nextSpeed = Speed(ratio, nextSine, nextCosine);
    const double advance = 2 * std::sin(sweep / 2) * std::sin(from + sweep / 2);  // of the cosine
    if (ratio < 1e-50 || sweep == 0) return advance;  // no width that could be told from a line

    // s, c and d are Jacobi's sn, cn and dn of that stretch.
    const double flattening = (1 - ratio) * (1 + ratio);
    const double divisor = sine * sine + cosine * cosine * nextSpeed * nextSpeed;
    const double c = (sine * nextSine + cosine * nextCosine * speed * nextSpeed) / divisor;
    const double s =
        advance * (cosine + nextCosine) * (c + 1) / ((cosine * nextSpeed + nextCosine * speed) * (sine + nextSine));
    const double d = (speed * nextSpeed + flattening * sine * cosine * nextSine * nextCosine) / divisor;
    const CarlsonIntegrals integrals = IntegrateCarlson(c * c, d * d, 1);
    return s *
           (ratio * ratio * (integrals.f + flattening / 3 * s * s * integrals.d) + flattening * sine * nextSine / d);
}

double EllipseLength(double ratio, double from, double sweep) {
    if (sweep < 0) return -EllipseLength(ratio, -from, -sweep);
    if (ratio == 1) return sweep;
    const auto within = [&](double start, double part) { return LengthWithinQuarter(ratio, start, part); };

    // Angles near a sharp end count from there, to keep their digits.
    const double start = std::remainder(from, 2 * kQuarter);
    if (start < 0) {
        if (sweep <= -start) return within(-start - sweep, sweep);
        return within(0, -start) + EllipseLength(ratio, 0, sweep + start);
    }
    const double first = kQuarter - start;
    if (sweep <= first) return within(start, sweep);
    const double beyond = sweep - first, quarters = std::floor(beyond / kQuarter), rest = beyond - quarters * kQuarter;
    const double last = std::fmod(quarters, 2) == 0 ? within(kQuarter - rest, rest) : within(0, rest);
    return within(start, first) + (quarters > 0 ? quarters * within(0, kQuarter) : 0) + last;
}

double EllipseSweep(double ratio, double from, double length) {
    if (length < 0) return -EllipseSweep(ratio, -from, -length);
    if (ratio == 1 || !(length > 0)) return length;
    const double quarter = LengthWithinQuarter(ratio, 0, kQuarter), turns = std::floor(length / (4 * quarter));
    const double wanted = length - turns * (4 * quarter);

    // The angle that grows evenly with the length, and back, by the series that map-makers use for the spheroid.
    const double n = (1 - ratio) / (1 + ratio), nn = n * n;
    const double even = from - n * (0.5 - 0.1875 * nn) * std::sin(2 * from) - nn / 16 * std::sin(4 * from) +
                        kQuarter * wanted / quarter;
    const double guess = even + n * (0.5 - 0.28125 * nn) * std::sin(2 * even) + nn * 0.3125 * std::sin(4 * even) +
                         nn * n * 29 / 96 * std::sin(6 * even) - from;

    double low = 0, high = std::min(4 * kQuarter, wanted / ratio) * 1.001;
    double sweep = guess > low && guess < high ? guess : wanted / quarter * kQuarter;
    double missing = wanted - EllipseLength(ratio, from, sweep);
    for (int i = 0; i < 60; ++i) {
        (missing < 0 ? high : low) = sweep;
        // Halley's step, which also knows how the speed changes: each one triples the digits.
        const double sine = std::sin(from + sweep), cosine = std::cos(from + sweep);
        const double speed = Speed(ratio, sine, cosine), slope = (1 - ratio * ratio) * sine * cosine / speed;
        double next = sweep + missing / (speed + missing * slope / (2 * speed));
        if (!(next >= low && next <= high)) next = (low + high) / 2;
        const double step = next - sweep;
        sweep = next;
        if (std::abs(step) <= 1e-6 * std::min(sweep, speed)) break;
        // After a small step, only what it has added needs to be measured.
        missing = std::abs(step) > 0.1 * sweep ? wanted - EllipseLength(ratio, from, sweep)
                                               : missing - EllipseLength(ratio, from + sweep - step, step);
    }
    return turns * 4 * kQuarter + sweep;
}

}  // namespace ZEPH
