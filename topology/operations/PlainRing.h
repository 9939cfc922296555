// A small simple ring on the grid, ready to be held against others line by line.

#pragma once

#include "topology/base/BoxRow.h"

namespace ZEPH::topology {

// How a line goes on from a point on another ring. These are bits, as a ring may take several courses.
enum Course : uint8_t { kInwards = 1, kOutwards = 2, kAlong = 4, kAgainst = 8 };

class PlainRing {
public:
    enum class Intersection { Apart, AtCorner, Crossing, TooNear };

    // What can be seen without looking at every point.
    static bool IsSmall(const Feature&);

    // Whether the feature is such a ring. If not, nothing else may be asked. A ring that is known to be simple may
    // still come nearer to itself than the tolerance; trusting it saves the test.
    enum class Trust { Nothing, KnownSimple };
    bool Load(const Grid&, const Feature&, Trust);

    std::span<const WKSPoint> points;  // closed, and clockwise
    std::vector<GridPoint> positions;  // of the points
    BoxRow boxes;                      // by line
    Box extent;

    uint32_t Lines() const { return static_cast<uint32_t>(positions.size() - 1); }
    Box BoxOf(uint32_t line) const { return Box::Round(positions[line], positions[line + 1], clearance_ / 2); }
    uint32_t After(uint32_t corner) const { return corner + 1 < Lines() ? corner + 1 : 0; }
    uint32_t Before(uint32_t corner) const { return (corner > 0 ? corner : Lines()) - 1; }

    Intersection IntersectionOf(uint32_t line, const PlainRing& other, uint32_t otherLine) const;
    bool IsClear(GridPoint crossing, uint32_t line) const;
    Course CourseFrom(uint32_t corner, GridPoint towards) const {
        if (towards == positions[corner + 1]) return kAlong;
        if (towards == positions[Before(corner)]) return kAgainst;
        return LeadsInside(corner, towards) ? kInwards : kOutwards;
    }
    Course CourseOf(const PlainRing& other) const;  // of a whole ring that does not meet this one

private:
    bool IsNear(GridPoint p, GridPoint a, GridPoint b) const;
    bool IsSimple() const;
    bool LeadsInside(uint32_t corner, GridPoint towards) const;

    double clearance_ = 0;
    bool isTested_ = false;  // only lines that follow each other come within the clearance
};

}  // namespace ZEPH::topology
