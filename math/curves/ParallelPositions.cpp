/*
 * Places positions on a curve so that lines between them have a parallel close to that of the
 * curve. DivideBends cuts a stretch at the curve's breaks, adds up the outer turn of the bends and
 * gives each piece an equal share, with ParameterAfter finding where a share is reached. It starts
 * from the last position in the list, so there must be one, and leaves adding the end to the
 * caller. LeaveOutShortLines then thins the finished list.
 */
#include "math/curves/ParallelPositions.h"

namespace ZEPH {

namespace {

// From one break of a curve to the next, or less.
struct Bend {
    double start, end;   // parameters
    WKSPoint direction;  // at its start
    double turn;         // to the outer side
};

// Where the bend has turned that far. Most turn evenly, so that the first guess will do.
double ParameterAfter(double turn, const Bend& bend, const CurveView& curve, const ParallelFineness& fineness) {
    const double slack = 0.01 * fineness.MaxTurn();
    // A turn of 0.3 in a bend of 1.2 is first sought a quarter of the way along.
    double low = bend.start, high = bend.end, parameter = low + turn / bend.turn * (high - low);
    // Where the direction jumps, no parameter may come within the slack. The loop still ends, once
    // halving yields no number strictly between low and high.
    while (parameter > low && parameter < high) {
        const double turned = fineness.OuterTurn(bend.direction, curve.DirectionAt(parameter));
        if (std::abs(turned - turn) <= slack) break;
        (turned < turn ? low : high) = parameter;
        parameter = (low + high) / 2;
    }
    return parameter;
}

}  // namespace

void DivideBends(const CurveView& curve, double end, const ParallelFineness& fineness,
                 std::vector<SegmentPosition>& positions) {
    Bend bends[std::size(curve.breaks)];
    int count = 0;
    double start = positions.back().parameter, total = 0;
    WKSPoint direction = curve.DirectionAt(start);
    const auto addUpTo = [&](double next) {
        const WKSPoint arriving = curve.DirectionAt(next);
        const double turn = fineness.OuterTurn(direction, arriving);
        bends[count++] = {start, next, direction, turn};
        total += turn;
        start = next;
        direction = arriving;
    };
    for (const double next : std::span(curve.breaks, static_cast<size_t>(curve.breakCount))) {
        if (next > start && next < end) addUpTo(next);
    }
    addUpTo(end);

    // A total of 1.0 with at most 0.3 a piece makes 4 pieces, so 3 positions are added, at turns
    // of 0.25, 0.5 and 0.75. Without any outer turn none is added.
    const double pieces = std::min(std::ceil(total / fineness.MaxTurn()), 1.0 * ParallelFineness::kMostLines);
    const Bend* bend = bends;
    double before = 0;  // the turn of all bends before this one
    for (int i = 1; i < pieces; ++i) {
        const double turn = i / pieces * total;
        while (turn > before + bend->turn && bend + 1 < bends + count) before += bend++->turn;
        const double parameter = ParameterAfter(turn - before, *bend, curve, fineness);
        positions.push_back({parameter, curve.At(parameter).point});
    }
}

void LeaveOutShortLines(std::vector<SegmentPosition>& positions, double tolerance) {
    const SegmentPosition last = positions.back();
    size_t count = 1;
    for (const SegmentPosition& position : positions) {
        // The distance counts from the last position kept, so short steps add up: of 0, 0.4, 0.8
        // and 1.2 on a straight line, a tolerance of 1 keeps 0 and 1.2.
        if (Distance(positions[count - 1].point, position.point) > tolerance) positions[count++] = position;
    }
    while (count > 1 && tolerance >= Distance(positions[count - 1].point, last.point)) --count;
    positions.resize(count);
    // The last position was copied beforehand, as it may have been dropped above. The first stays
    // too, so a curve within the tolerance still keeps both ends.
    positions.push_back(last);
}

}  // namespace ZEPH
