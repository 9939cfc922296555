// Lines along a curve that are made for their parallel.

#pragma once

#include <cmath>
#include <optional>
#include <vector>

#include "math/curves/CurvePieces.h"

namespace ZEPH {

struct ParallelFineness {
    static constexpr int kMostLines = 1 << 14;

    double distance;      // to the right of the way when positive
    double maxDeviation;  // of the parallel of the lines from that of the curve
    double tolerance;     // lines are longer

    // On the outer side of a bend, corners reach out by an eighth of the distance times the square of their turn.
    double MaxTurn() const { return std::sqrt(8 * maxDeviation / std::abs(distance)); }
    // How far a curve turns to the outer side, in radians; 0 to the inner one. Where it turns by much more than a quarter between
    // two of its breaks, it does so on the spot, at a cusp, and there both sides are outer ones.
    double OuterTurn(const WKSPoint& before, const WKSPoint& after) const {
        const double cosine = Dot(before, after), turn = std::atan2(Cross(before, after), cosine);
        return cosine < -0.5 ? std::abs(turn) : std::max(distance > 0 ? turn : -turn, 0.0);
    }
};

// Adds the positions that divide the stretch from the last one up to `end` into pieces of equal turns to the outer side, none
// of which is too great. A narrow bend gets nearly all of them, and the ways there and back hardly any.
void DivideBends(const CurveView& curve, double end, const ParallelFineness& fineness,
                 std::vector<SegmentPosition>& positions);

// Of a line no longer than the tolerance, one end goes, but never that of the curve.
void LeaveOutShortLines(std::vector<SegmentPosition>& positions, double tolerance);

// Where the lines have their ends.
template <class Curve>
std::vector<SegmentPosition> PositionsForParallel(const Curve& curve, const ParallelFineness& fineness) {
    const double maxTurn = fineness.MaxTurn();
    std::optional<CurveView> view;  // for narrow bends alone, as it takes a while to make
    std::vector<SegmentPosition> positions;
    WKSPoint before = curve.DirectionAt(0);
    Densify(curve, Fineness{.maxDeviation = fineness.maxDeviation, .mostLines = ParallelFineness::kMostLines},
            [&](const SegmentPosition& next) {
                if (positions.empty()) return positions.push_back(next);
                const WKSPoint after = curve.DirectionAt(next.parameter);
                // More than half a turn looks like a lesser one to the other side.
                if (fineness.OuterTurn(before, after) > maxTurn || Dot(before, after) < 0) {
                    if (!view) view.emplace(curve);
                    DivideBends(*view, next.parameter, fineness, positions);
                }
                positions.push_back(next);
                before = after;
            });
    LeaveOutShortLines(positions, fineness.tolerance);
    return positions;
}

}  // namespace ZEPH
