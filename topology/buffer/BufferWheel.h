// The part of a path that its offset curve comes from: the lines and corners that a wheel touches which rolls along the
// path's left side. Its radius is the buffer's distance, and its hub draws the offset curve. What lies in pits too
// narrow for the wheel has no part in the buffer's outline, and is left out before any line is drawn. Takes linear
// time.

#pragma once

#include <cmath>
#include <span>
#include <vector>

#include "math/base/Points.h"

namespace ZEPH::topology {

using Direction = WKSPoint;  // of length 1

enum class Corner : uint8_t {
    Outer,     // the wheel turns about it
    Inner,     // the wheel gets stuck before it
    RoundEnd,  // of a line, where the wheel goes on along the other side
    FlatEnd,
};

// A corner that the wheel touches.
struct Stop {
    static constexpr int32_t kNoArc = -1;

    WKSPoint at;
    size_t point = 0;              // its number in the path
    Direction in = {}, out = {};   // from here to the hub, as the wheel arrives and as it leaves
    double before = 0, after = 0;  // lengths of the lines on both sides; 0 where the wheel rolls over a pit
    Corner corner = Corner::Outer;
    bool isWhole = false;  // of an inner corner: both lines beside it show up to their ends
    int32_t arc = kNoArc;  // that the hub runs along from here to the next stop

    bool HasArc() const { return arc != kNoArc; }
};

class Wheel {
public:
    // A mere point stops at every corner.
    Wheel() = default;

    // Points may lie on arcs, whose radii tell where the wheel has no room: there it rests on both ends of the arc and
    // passes over all between. A point has kNoArc on none, and kWideArc where the wheel rolls along it.
    static constexpr double kNoArc = 0, kWideArc = HUGE_VAL;
    explicit Wheel(double radius, std::span<const double> arcs = {}) : radius_(radius), arcs_(arcs) {}

    // Each appends the stops of a path that has no point twice in a row. A ring ends where it began.
    void RollAlong(std::span<const WKSPoint> line, std::vector<Stop>& stops) const;
    void RollRound(std::span<const WKSPoint> ring, std::vector<Stop>& stops) const;

    // Tells the corners between the first stop and the last, which the two above do for what they append.
    static void FindCorners(std::span<const WKSPoint> path, std::span<Stop> stops);

    // Whether the wheel turns about a corner by more than half a circle, as it may beside a pit. Its directions would tell an inner
    // corner then.
    static bool TurnsFarRight(std::span<const WKSPoint> path, const Stop& stop);

private:
    void Roll(std::span<const WKSPoint> path, std::vector<Stop>& stops) const;
    bool Skip(std::span<const WKSPoint> path, Stop& from, const Stop& corner, Stop& to) const;

    double radius_ = 0;
    std::span<const double> arcs_;  // radii, by point
};

}  // namespace ZEPH::topology
