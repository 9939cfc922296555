// One side of a path as a wheel meets it that rolls along it: the lines and corners that it touches. Its
// radius is the buffer's distance, and its hub draws the buffer's outline. What lies in pits too narrow for
// the wheel has no part in the outline, and is left out before any line is drawn.

#pragma once

#include <span>
#include <vector>

#include "zeph/Coordinates.h"

namespace ZEPH::topology {

struct Direction {      // of length 1
    double x, y;
};

inline double Cross(Direction a, Direction b) { return a.x * b.y - a.y * b.x; }
inline double Dot(Direction a, Direction b) { return a.x * b.x + a.y * b.y; }

// A corner that the wheel touches.
struct Stop {
    WKSPoint at;
    Direction in, out;          // from here to the hub, as the wheel arrives and as it leaves
    double before, after;       // lengths of the lines on both sides; 0 where the wheel rolls over a pit
    bool inner = false;         // the wheel gets stuck here instead of turning about the corner
    bool end = false;           // of a line, where it goes on along the other side
};

class Wheel {
public:
    // The wheel may sink into the path by `slack`.
    Wheel(double radius, double slack) : radius_(radius), reach_(radius * radius), give_(slack * (2 * radius - slack)) {}

    // Appends the left side of a path of at least two places. The first and the last line of an open path
    // with `fixedEnds` stay. Answers how many stops were added: none for a path that is but one place.
    size_t Roll(std::span<const WKSPoint> path, bool closed, bool fixedEnds, std::vector<Stop>& stops) const;

private:
    static bool IsInner(const Stop& from, const Stop& corner, const Stop& to);
    bool Skip(Stop& from, const Stop& corner, Stop& to) const;
    bool Clears(double towardsHub, double length) const;

    double radius_, reach_, give_;
};

}  // namespace ZEPH::topology
