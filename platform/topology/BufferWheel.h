// The left side of a path as a wheel meets it that rolls along it: the lines and corners that it touches. Its
// radius is the buffer's distance, and its hub draws the buffer's outline. What lies in pits too narrow for
// the wheel has no part in the outline, and is left out before any line is drawn.

#pragma once

#include <span>
#include <vector>

#include "platform/foundation/Points.h"

namespace ZEPH::topology {

using Direction = WKSPoint;     // of length 1

enum class Corner : uint8_t {
    Outer,                      // the wheel turns about it
    Inner,                      // the wheel gets stuck before it
    RoundEnd,                   // of a line, where the wheel goes on along the other side
    FlatEnd,
};

// A corner that the wheel touches.
struct Stop {
    WKSPoint at;
    Direction in = {}, out = {};        // from here to the hub, as the wheel arrives and as it leaves
    double before = 0, after = 0;       // lengths of the lines on both sides; 0 where the wheel rolls over a pit
    Corner corner = Corner::Outer;
};

class Wheel {
public:
    // A mere point stops at every corner. Mitres and bevels need that: no wheel draws them.
    Wheel() = default;

    // The wheel may sink into the path by `slack`. Where a line has flat ends or one side only, the outline runs
    // where no wheel comes, and pits have a part in it: a careful wheel passes over none but small wiggles, and
    // keeps the first and the last line, which give the ends their direction.
    Wheel(double radius, double slack, bool careful = false);

    // Each appends the stops of a path of two or more places, none of them twice in a row. A ring ends where it began.
    void RollAlong(std::span<const WKSPoint> line, std::vector<Stop>& stops) const;
    void RollRound(std::span<const WKSPoint> ring, std::vector<Stop>& stops) const;

private:
    void Roll(std::span<const WKSPoint> path, std::vector<Stop>& stops) const;
    bool Skip(Stop& from, const Stop& corner, Stop& to) const;
    bool Clears(double towardsHub, double length) const;

    bool careful_ = false;
    double radius_ = 0, radius2_ = 0;
    double give_ = 0;           // what the slack takes from the squared radius
};

}  // namespace ZEPH::topology
