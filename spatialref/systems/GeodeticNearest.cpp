/*
 * Finds the nearest points of a point and a curve, or of two curves, on an ellipsoid, by sampling
 * coarsely first and refining afterwards. A Curve turns a distance from its start into a point;
 * NearestOnCurve compares its samples and hands the stretch around the best one to Lowest. For two
 * curves the ends are tried first, then chords through space give the starting positions for
 * FindCrossing and, unless both are geodesics, for FindBulge. A candidate replaces the best pair
 * only when it is nearer, so a search that leads nowhere cannot spoil the result.
 */
#include "spatialref/systems/GeodeticNearest.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

#include "math/lines/Distances3D.h"
#include "projection/geodesy/Geocentric.h"

namespace ZEPH {

using projection::CurveType;
using projection::Ellipsoid;
using projection::GeodeticPath;

namespace {

constexpr size_t kSamples = 16, kSamplesOfShort = 5;

// A segment with points at distances from its start.
class Curve {
public:
    // Solves the inverse problem once and passes it on, since the private constructor needs both
    // its length and its azimuth.
    Curve(const Ellipsoid& ellipsoid, const GeodeticSegment& segment)
        : Curve(ellipsoid, segment, GeodeticInverse(ellipsoid, segment.from, segment.to, segment.type)) {}

    double Length() const { return length_; }
    bool IsGeodesic() const { return segment_.type == CurveType::Geodesic; }
    // The ends come back exactly as given, not recomputed along the path, and distances outside of
    // the curve are drawn to the nearer end.
    WKSPoint At(double distance) const {
        return distance <= 0 ? segment_.from : distance >= length_ ? segment_.to : path_.At(distance);
    }
    double DirectionAt(double distance) const {
        constexpr double kAhead = 100;  // metres: over less, rounding would turn the direction
        // Asks the path itself and not At(), which would stop at the end: there both points would
        // coincide and have no direction between them.
        const WKSPoint here = path_.At(distance), ahead = path_.At(distance + kAhead);
        return GeodeticInverse(ellipsoid_, here, ahead, segment_.type).azimuth;
    }

    // Near enough to each other that no bend of the curve hides a nearer point.
    size_t Samples() const { return length_ > 0.02 * ellipsoid_.semiMajor ? kSamples : kSamplesOfShort; }
    // Divides by the number of gaps, not of samples: 16 samples on 150 km lie 10 km apart.
    double SampleAt(size_t i) const { return length_ * static_cast<double>(i) / static_cast<double>(Samples() - 1); }

private:
    Curve(const Ellipsoid& ellipsoid, const GeodeticSegment& segment, const projection::GeodeticLine& line)
        : ellipsoid_(ellipsoid),
          segment_(segment),
          length_(line.length),
          path_(ellipsoid, segment.from, line.azimuth, segment.type) {}

    // Both references must outlive the curve, which copies neither the ellipsoid nor the segment.
    const Ellipsoid& ellipsoid_;
    const GeodeticSegment& segment_;
    double length_;
    GeodeticPath path_;
};

// Where a function that falls and then rises is lowest, by Brent's method.
template <class Function>
double Lowest(double a, double b, const Function& function, double tolerance) {
    const double golden = (3 - std::sqrt(5)) / 2;
    // x is the best place so far, w the second best and v the one that was w before; a and b
    // enclose the minimum throughout. All three start at the same point, so the first step cannot
    // be parabolic.
    double x = a + golden * (b - a), w = x, v = x, valueX = function(x), valueW = valueX, valueV = valueX;
    double step = 0, lastStep = 0;
    for (int i = 0; i < 100; ++i) {
        const double middle = (a + b) / 2, closeEnough = 1e-10 * std::abs(x) + tolerance;
        // Stops when both ends lie within twice the tolerance of x. With x in the middle and a
        // tolerance of 0.001, that is a range of about 0.004.
        if (std::abs(x - middle) <= 2 * closeEnough - (b - a) / 2) break;
        // A parabola through the last three points, unless it leads out of the range or does not shorten the steps.
        const double r = (x - w) * (valueX - valueV), q = (x - v) * (valueX - valueW);
        const double top = (x - w) * r - (x - v) * q, below = 2 * (q - r);
        const double parabolic = below != 0 ? top / below : 0;
        // At this point lastStep is still the step before the previous one. Demanding less than
        // half of it makes parabolic steps shrink, so they cannot wander about without end.
        if (below != 0 && std::abs(parabolic) < std::abs(lastStep) / 2 && x + parabolic > a && x + parabolic < b) {
            lastStep = std::exchange(step, parabolic);
            const bool nearsAnEnd = x + step - a < 2 * closeEnough || b - x - step < 2 * closeEnough;
            if (nearsAnEnd) step = std::copysign(closeEnough, middle - x);
        } else {
            // Otherwise goes 38 percent into the larger part, which shortens the range whatever
            // the function looks like.
            lastStep = x < middle ? b - x : a - x;
            step = golden * lastStep;
        }
        // Never tries a place closer to x than the tolerance, where rounding would decide which
        // value is smaller.
        const double next = x + (std::abs(step) >= closeEnough ? step : std::copysign(closeEnough, step));
        const double value = function(next);
        if (value <= valueX) {
            (next < x ? b : a) = x;
            // Reads from the inside out: x takes the new place, w the old x and v the old w. The
            // values below must move in the same way.
            v = std::exchange(w, std::exchange(x, next));
            valueV = std::exchange(valueW, std::exchange(valueX, value));
        } else {
            (next < x ? a : b) = next;
            if (value <= valueW || w == x) {
                v = std::exchange(w, next);
                valueV = std::exchange(valueW, value);
            } else if (value <= valueV || v == x || v == w) {
                v = next;
                valueV = value;
            }
        }
    }
    return x;
}

NearestPoint NearestOnCurve(const Ellipsoid& ellipsoid, const WKSPoint& point, const Curve& curve, CurveType way) {
    const auto nearestOf = [&](double distance) {
        const WKSPoint there = curve.At(distance);
        return NearestPoint{GeodeticInverse(ellipsoid, point, there, way).length, there};
    };
    size_t best = 0;
    NearestPoint nearest = nearestOf(0);
    // A curve without length has no range to search, and its start is the answer. Written so that
    // a length that is no number ends here too.
    if (!(curve.Length() > 0)) return nearest;
    const size_t last = curve.Samples() - 1;
    for (size_t i = 1; i <= last; ++i) {
        const NearestPoint sample = nearestOf(curve.SampleAt(i));
        if (!(sample.distance < nearest.distance)) continue;
        nearest = sample;
        best = i;
    }
    // Searches between the neighbours of the best sample, or on one side only if that is an end:
    // of 16 samples with the last one best, from sample 14 to sample 15.
    const double lowest = Lowest(
        curve.SampleAt(best ? best - 1 : 0), curve.SampleAt(std::min(best + 1, last)),
        [&](double distance) {
            const double length = nearestOf(distance).distance;
            // The distance itself has a kink where the point lies on the curve. Its square is
            // smooth there, close to the parabola that Lowest fits.
            return length * length;
        },
        0.001);
    const NearestPoint refined = nearestOf(lowest);
    // Lowest looks only inside its range, so where an end is nearest the sample wins and the end
    // is returned exactly.
    return refined.distance < nearest.distance ? refined : nearest;
}

// Distances from the starts of two curves.
struct Positions {
    double first, second;
};

using Polyline = std::array<WKSPointZ, kSamples>;

Polyline SamplesInSpace(const projection::Geocentric& globe, const Curve& curve) {
    // Short curves fill only the first places; readers must go by Samples(), not by the size of
    // the array.
    Polyline samples{};
    for (size_t i = 0; i < curve.Samples(); ++i) {
        const WKSPoint sample = curve.At(curve.SampleAt(i));
        samples[i] = globe.FromGeographic({sample.x, sample.y, 0});
    }
    return samples;
}

// Two segments cross, or come nearest between their ends, close to where their chords do.
Positions NearestOfChords(const Ellipsoid& ellipsoid, const Curve& first, const Curve& second) {
    const projection::Geocentric globe(ellipsoid);
    const Polyline p = SamplesInSpace(globe, first), q = SamplesInSpace(globe, second);
    double nearest = INFINITY;
    Positions positions{};
    for (size_t i = 0; i + 1 < first.Samples(); ++i) {
        for (size_t k = 0; k + 1 < second.Samples(); ++k) {
            const Distance3D chords = DistanceSegments(p[i], p[i + 1], q[k], q[k + 1], {});
            if (!(chords.distance < nearest)) continue;
            nearest = chords.distance;
            // Adds a length along the chord to one along the curve. The chord is shorter, by about
            // a metre on 100 km and a kilometre on 1000 km, which is good enough for a start that
            // is refined later.
            positions = {first.SampleAt(i) + Distance(p[i], chords.onFirst),
                         second.SampleAt(k) + Distance(q[k], chords.onSecond)};
        }
    }
    return positions;
}

// Each is taken for a straight line, again and again. Where that leads to no crossing, the answer is some pair of
// points on them.
NearestPoints FindCrossing(const Ellipsoid& ellipsoid, const Curve& first, const Curve& second, Positions at,
                           CurveType way) {
    // The rounds need not come nearer each time, so the best pair is kept apart from the current
    // one.
    NearestPoints best{INFINITY, {}, {}};
    for (int i = 0; i < 20; ++i) {
        const WKSPoint onFirst = first.At(at.first), onSecond = second.At(at.second);
        const auto [distance, azimuth, backAzimuth] = GeodeticInverse(ellipsoid, onFirst, onSecond, way);
        if (distance < best.distance) best = {distance, onFirst, onSecond};
        // The law of sines, in the triangle that the two lines make with the way from one to the other.
        const double angle = first.DirectionAt(at.first) - azimuth;
        const double angleSecond = second.DirectionAt(at.second) - backAzimuth - std::numbers::pi;
        // With a way of 100 m, and lines at 45 and 135 degrees to it, this is 100 / sin 90 = 100,
        // and both positions move on by 100 * 0.707 = 70.7 m.
        const double perSine = distance / std::sin(angleSecond - angle);
        // Parallel lines make the sine zero and the quotient infinite, or no number if the
        // distance is zero too.
        if (distance < 1e-7 || !std::isfinite(perSine)) break;
        const Positions next{std::clamp(at.first + perSine * std::sin(angleSecond), 0., first.Length()),
                             std::clamp(at.second + perSine * std::sin(angle), 0., second.Length())};
        // Nothing moves any more, for instance because both positions are held at ends.
        if (next.first == at.first && next.second == at.second) break;
        at = next;
    }
    return best;
}

// Where a curve bulges towards the other. Two geodesics never do.
NearestPoints FindBulge(const Ellipsoid& ellipsoid, const Curve& first, const Curve& second, double around,
                        CurveType way) {
    const auto nearestFrom = [&](double position) {
        return NearestOnCurve(ellipsoid, first.At(position), second, way);
    };
    // The chords may have picked the wrong place by up to a gap between samples, so the search
    // takes one gap to either side.
    const double reach = first.SampleAt(1);
    const double lowest = Lowest(
        std::max(around - reach, 0.), std::min(around + reach, first.Length()),
        [&](double position) { return nearestFrom(position).distance; }, 1);
    const NearestPoint nearest = nearestFrom(lowest);
    return {nearest.distance, first.At(lowest), nearest.point};
}

}  // namespace

NearestPoint NearestOnSegment(const Ellipsoid& ellipsoid, const WKSPoint& point, const GeodeticSegment& segment,
                              CurveType way) {
    return NearestOnCurve(ellipsoid, point, Curve(ellipsoid, segment), way);
}

NearestPoints NearestOnSegments(const Ellipsoid& ellipsoid, const GeodeticSegment& first, const GeodeticSegment& second,
                                CurveType way) {
    const Curve curve(ellipsoid, first), curveSecond(ellipsoid, second);
    NearestPoints best{INFINITY, first.from, second.from};
    const auto consider = [&](const NearestPoints& pair) {
        if (pair.distance < best.distance) best = pair;
    };
    // Unless the curves cross or one bulges, an end of one of them belongs to the nearest pair.
    // The two loops differ in the order of the pair, which must stay first, then second.
    for (const WKSPoint& end : {first.from, first.to}) {
        const NearestPoint nearest = NearestOnCurve(ellipsoid, end, curveSecond, way);
        consider({nearest.distance, end, nearest.point});
    }
    for (const WKSPoint& end : {second.from, second.to}) {
        const NearestPoint nearest = NearestOnCurve(ellipsoid, end, curve, way);
        consider({nearest.distance, nearest.point, end});
    }
    // A segment without length is a single point, which the loops above have already dealt with;
    // it has no direction to follow to a crossing.
    if (!(curve.Length() > 0 && curveSecond.Length() > 0)) return best;
    const Positions ofChords = NearestOfChords(ellipsoid, curve, curveSecond);
    consider(FindCrossing(ellipsoid, curve, curveSecond, ofChords, way));
    if (!curve.IsGeodesic() || !curveSecond.IsGeodesic()) {
        consider(FindBulge(ellipsoid, curve, curveSecond, ofChords.first, way));
    }
    return best;
}

}  // namespace ZEPH
