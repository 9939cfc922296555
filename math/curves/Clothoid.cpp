#include "math/curves/Clothoid.h"

#include <algorithm>
#include <limits>
#include <numbers>

namespace ZEPH {

// Solves a s^2 + b s = angle for the smaller s, without the difference of two large numbers.
double Clothoid::DistanceOfTurn(double radians) const {
    const double a = (endCurvature - startCurvature) / (2 * length);
    const double root = std::sqrt(std::max(0.0, startCurvature * startCurvature + 4 * a * radians));
    return startCurvature + root > 0 ? std::clamp(2 * radians / (startCurvature + root), 0.0, length) : 0;
}

// Ten points integrate a stretch that turns by no more than one radian exactly, as far as doubles go.
WKSPoint Clothoid::Way(double start, double end) const {
    constexpr double kPositions[] = {0.1488743389816312108848, 0.4333953941292471907993, 0.6794095682990244062343,
                                     0.8650633666889845107321, 0.9739065285171717200780};
    constexpr double kWeights[] = {0.2955242247147528701739, 0.2692667193099963550912, 0.2190863625159820439955,
                                   0.1494513491505805931458, 0.0666713443086881375936};
    const double pieces = std::ceil(std::abs(TurnAt(end) - TurnAt(start)));
    WKSPoint way{0, 0};
    double from = start;
    for (double i = 1; i <= std::max(pieces, 1.0); ++i) {
        const double to =
            i >= pieces ? end : DistanceOfTurn(TurnAt(start) + i / pieces * (TurnAt(end) - TurnAt(start)));
        const double middle = (from + to) / 2, half = (to - from) / 2;
        for (int k = 0; k < 5; ++k) {
            const WKSPoint sum =
                DirectionAt(middle - half * kPositions[k]) + DirectionAt(middle + half * kPositions[k]);
            way = way + half * kWeights[k] * sum;
        }
        from = to;
    }
    return way;
}

template <class DistanceOf>
static std::vector<WKSPoint> PointsAtSteps(const Clothoid& clothoid, double steps, DistanceOf&& distanceOf) {
    const auto count = static_cast<size_t>(std::clamp(std::floor(steps + 1.5), 2.0, double{kMostClothoidPoints}));
    std::vector<WKSPoint> points{clothoid.from};
    double before = 0;
    for (size_t i = 1; i < count; ++i) {
        const double distance =
            i + 1 == count ? clothoid.length : distanceOf(static_cast<double>(i) / static_cast<double>(count - 1));
        points.push_back(points.back() + clothoid.Way(before, distance));
        before = distance;
    }
    return points;
}
std::vector<WKSPoint> PointsByLength(const Clothoid& clothoid, double step) {
    return PointsAtSteps(clothoid, clothoid.length / step, [&](double ratio) { return ratio * clothoid.length; });
}
std::vector<WKSPoint> PointsByTurn(const Clothoid& clothoid, double step) {
    const double turn = clothoid.TurnAt(clothoid.length);
    return PointsAtSteps(clothoid, turn / step, [&](double ratio) { return clothoid.DistanceOfTurn(ratio * turn); });
}

// The curve strays most from a chord where it runs parallel to it, which is one point as long as it turns by less than pi.
std::vector<WKSPoint> PointsByDeviation(const Clothoid& clothoid, double maxDeviation) {
    // No chord spans a quarter of a turn. With more of these than points, only equal steps of angle show all the windings.
    const double turn = clothoid.TurnAt(clothoid.length);
    if (turn > std::numbers::pi / 2 * kMostClothoidPoints) return PointsByTurn(clothoid, turn / kMostClothoidPoints);
    for (double limit = maxDeviation;; limit *= 4) {
        std::vector<WKSPoint> points{clothoid.from};
        std::vector<double> ends{clothoid.length};
        double start = 0;
        while (!ends.empty() && points.size() <= kMostClothoidPoints) {
            const double end = ends.back(), turn = clothoid.TurnAt(end) - clothoid.TurnAt(start);
            double middle = clothoid.DistanceOfTurn(clothoid.TurnAt(start) + turn / 2);
            const WKSPoint chord = clothoid.Way(start, end);
            double deviation = std::numeric_limits<double>::infinity();
            if (turn < std::numbers::pi / 2) {
                const WKSPoint before = clothoid.DirectionAt(start);
                const double towardsChord = std::abs(std::atan2(Cross(before, chord), Dot(before, chord)));
                middle = clothoid.DistanceOfTurn(clothoid.TurnAt(start) + towardsChord);
                deviation = std::abs(Cross(clothoid.Way(start, middle), Unit(chord)));
            }
            if (deviation > limit && middle > start && middle < end && ends.size() < 64) {
                ends.push_back(middle);
                continue;
            }
            points.push_back(points.back() + chord);
            start = end;
            ends.pop_back();
        }
        if (ends.empty() && points.size() <= kMostClothoidPoints) return points;
    }
}

// The distance has its minima where the way passes the point: an angle of pi / 8 holds one of them at most, unless the
// point lies near the centre of the curvature, where all of it is about equally far.
double NearestDistanceAlong(const Clothoid& clothoid, const WKSPoint& p) {
    const double turn = clothoid.TurnAt(clothoid.length);
    const double pieces = std::max(4.0, std::ceil(turn / (std::numbers::pi / 8)));
    double best = 0, leastSquared = SquaredDistance(clothoid.from, p);
    const auto consider = [&](double distance, const WKSPoint& position) {
        const double squared = SquaredDistance(position, p);
        if (squared >= leastSquared) return;
        leastSquared = squared;
        best = distance;
    };
    // Positive as long as the point lies ahead.
    const auto ahead = [&](double distance, const WKSPoint& position) {
        return Dot(p - position, clothoid.DirectionAt(distance));
    };
    double start = 0;
    WKSPoint from = clothoid.from;
    for (double i = 1; i <= pieces; ++i) {
        const double end = i == pieces ? clothoid.length : clothoid.DistanceOfTurn(i / pieces * turn);
        const WKSPoint to = from + clothoid.Way(start, end);
        consider(end, to);
        if (ahead(start, from) > 0 && ahead(end, to) < 0) {
            double low = start, high = end;
            while (true) {
                const double middle = (low + high) / 2;
                if (middle <= low || middle >= high) break;
                (ahead(middle, from + clothoid.Way(start, middle)) > 0 ? low : high) = middle;
            }
            consider(low, from + clothoid.Way(start, low));
        }
        start = end;
        from = to;
    }
    return best;
}

}  // namespace ZEPH
