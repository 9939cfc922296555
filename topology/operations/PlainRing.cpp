#include "topology/operations/PlainRing.h"

#include "math/base/Rings.h"

namespace ZEPH::topology {

static constexpr size_t kMostPoints = 200;  // each line meets every other: beyond this an arrangement is quicker
static constexpr double kClearance = 2;     // in tolerances: one, and what rounding can move two things

bool PlainRing::IsSmall(const Feature& feature) {
    if (feature.kind != Kind::Area || feature.paths.size() != 1) return false;
    const std::span<const WKSPoint> ring = feature.paths[0].points;
    return ring.size() > 3 && ring.size() <= kMostPoints && ring.front() == ring.back();
}

bool PlainRing::Load(const Grid& grid, const Feature& feature, Trust trust) {
    if (!IsSmall(feature)) return false;
    clearance_ = kClearance * grid.Tolerance();
    points = feature.paths[0].points;
    positions.resize(points.size());
    boxes.Resize(Lines());
    bool usable = true;
    for (size_t i = 0; i < points.size(); ++i) {
        const GridPoint position = positions[i] = grid.ToGrid(points[i]);
        usable &= std::fabs(position.x) + std::fabs(position.y) <= kFarthest;  // and no NaN
    }
    Box all = Box::Empty();
    for (uint32_t line = 0; line < Lines(); ++line) {
        usable &= positions[line] != positions[line + 1];
        const Box box = BoxOf(line);
        boxes.Set(line, box);
        all.Add(box);
    }
    extent = all;
    usable &= all.x1 - all.x0 + all.y1 - all.y0 < kWide;
    isTested_ = trust == Trust::Nothing || !feature.simple;
    return usable && (!isTested_ || IsSimple());
}

inline bool PlainRing::IsNear(GridPoint p, GridPoint a, GridPoint b) const {
    const double offset = Cross(b - a, p - a);
    return offset * offset <= clearance_ * clearance_ * SquaredDistance(a, b) &&
           Box::Round(a, b, clearance_).Meets(Box::Round(p, p, 0));
}

PlainRing::Intersection PlainRing::IntersectionOf(uint32_t line, const PlainRing& other, uint32_t otherLine) const {
    const GridPoint a = positions[line], b = positions[line + 1];
    const GridPoint c = other.positions[otherLine], d = other.positions[otherLine + 1];
    const auto isBeside = [&](GridPoint p, GridPoint from, GridPoint to) {
        return IsNear(p, from, to) && p != from && p != to;
    };
    if (isBeside(a, c, d) || isBeside(b, c, d) || isBeside(c, a, b) || isBeside(d, a, b)) return Intersection::TooNear;
    if (a == c || a == d || b == c || b == d) return Intersection::AtCorner;
    const auto straddle = [](GridPoint p, GridPoint q, GridPoint from, GridPoint to) {
        return (Cross(to - from, p - from) > 0) != (Cross(to - from, q - from) > 0);
    };
    // Of two lines that follow each other in one direction with a gap, rounding may give any signs.
    const bool cross = straddle(a, b, c, d) && straddle(c, d, a, b) && BoxOf(line).Meets(other.BoxOf(otherLine));
    return cross ? Intersection::Crossing : Intersection::Apart;
}

// Lines that follow each other need no test: if one folds back on the other, the next comes too near. Only a
// triangle has no such next line.
bool PlainRing::IsSimple() const {
    const uint32_t lines = Lines();
    const auto isFlat = [&](uint32_t line) {
        return IsNear(positions[Before(line)], positions[line], positions[line + 1]);
    };
    if (lines == 3 && (isFlat(0) || isFlat(1) || isFlat(2))) return false;
    for (uint32_t line = 0; line + 2 < lines; ++line) {
        const auto isApart = [&](uint32_t other) {
            return other == Before(line) || IntersectionOf(line, *this, other) == Intersection::Apart;
        };
        if (!boxes.AllThatMeet(BoxOf(line), isApart, line + 2)) return false;
    }
    return RingArea(positions) > 0;
}

// The crossing bends its line a little, and neither may come near to the rest of the ring.
bool PlainRing::IsClear(GridPoint crossing, uint32_t own) const {
    const GridPoint from = positions[own], to = positions[own + 1];
    const auto isInTheWay = [&](uint32_t line) {
        const GridPoint start = positions[line];
        return IsNear(crossing, start, positions[line + 1]) || (start != to && IsNear(start, from, to));
    };
    if (isTested_) return !isInTheWay(Before(own)) && !isInTheWay(After(own));
    return boxes.AllThatMeet(BoxOf(own), [&](uint32_t line) { return line == own || !isInTheWay(line); });
}

bool PlainRing::LeadsInside(uint32_t corner, GridPoint towards) const {
    const GridPoint here = positions[corner], in = here - positions[Before(corner)], out = positions[corner + 1] - here;
    const bool rightOfIn = Cross(in, towards - here) < 0, rightOfOut = Cross(out, towards - here) < 0;
    const bool isConvex = Cross(in, out) < 0;
    return isConvex ? rightOfIn && rightOfOut : rightOfIn || rightOfOut;
}

Course PlainRing::CourseOf(const PlainRing& other) const {
    return LocateInRing(other.positions[0], positions) == RingSide::Outside ? kOutwards : kInwards;
}

}  // namespace ZEPH::topology
