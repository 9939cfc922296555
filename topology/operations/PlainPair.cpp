/*
 * Clips or relates two small rings by walking along them, and answers with nothing as soon as a
 * case is not plain. Load puts both on one grid, and Meet follows the first ring and gathers the
 * crossings and the courses at common corners. Clip then sorts the crossings along each ring and
 * lets Trace walk over them, while Relate turns the courses into a matrix. These steps hand their
 * findings on in members, so their order matters; Meet clears the crossings and courses of the
 * pair before.
 */
#include "topology/operations/PlainPair.h"

#include <numeric>

#include "topology/base/Arrays.h"

namespace ZEPH::topology {

using Trust = PlainRing::Trust;

// MeetLine checks this after it has added a crossing, so 32 are still accepted and the 33rd ends
// the attempt.
static constexpr size_t kMostCrossings = 32;

// Trace copies points and nothing else, so Clip has to turn away paths that carry more. Relate
// needs no such test, as only positions count there.
static bool IsBare(const Path& path) {
    return path.z.empty() && path.m.empty() && path.ids.empty() && path.curves.empty();
}

bool PlainPair::Load(const Frame& frame, const Feature& first, const Feature& second, Trust trust) {
    if (!PlainRing::IsSmall(first) || !PlainRing::IsSmall(second)) return false;
    grid_ = Grid(frame);
    // The corner is set before either ring is loaded, so that both get positions on the same grid.
    // Later steps compare these positions exactly to find common corners.
    grid_.SetCorner(first.paths[0].points[0]);
    return loaded_[0].Load(grid_, first, trust) && loaded_[1].Load(grid_, second, trust);
}

void PlainPair::AddCrossing(uint32_t first, uint32_t second) {
    const GridPoint a = rings_[0]->positions[first], b = rings_[0]->positions[first + 1];
    const GridPoint c = rings_[1]->positions[second], d = rings_[1]->positions[second + 1];
    // The rings turn clockwise, so their inside is to the right of their lines. A positive side
    // means that `a` lies to the left of the second ring's line, outside, and that the first ring
    // comes in here.
    const double sideA = Cross(d - c, a - c);
    const GridPoint position = CrossingOf(a, b, sideA, Cross(d - c, b - c));
    crossings_.push_back({{Round(position.x), Round(position.y)}, {first, second}, {}, sideA > 0, false});
}

// Whether a line of the first ring meets the second plainly. If it starts at one of its corners, that is told.
bool PlainPair::MeetLine(uint32_t line, uint32_t& corner) {
    using enum PlainRing::Intersection;
    const PlainRing &first = *rings_[0], &second = *rings_[1];
    // An intersection that is too near, or one crossing too many, makes the callback answer false,
    // and with it the whole search.
    return second.boxes.AllThatMeet(first.BoxOf(line), [&](uint32_t other) {
        const PlainRing::Intersection intersection = first.IntersectionOf(line, second, other);
        if (intersection == Crossing) AddCrossing(line, other);
        if (intersection == AtCorner && first.positions[line] == second.positions[other]) corner = other;
        return intersection != TooNear && crossings_.size() <= kMostCrossings;
    });
}

// Finds the crossings and courses, unless something is too near.
bool PlainPair::FollowFirst() {
    const PlainRing &first = *rings_[0], &second = *rings_[1];
    uint32_t corner = kNone;  // of the second ring, where the line at hand starts
    // The corner is carried from one line to the next, which relies on the lines coming in the
    // ring's order.
    return first.boxes.AllThatMeet(second.extent, [&](uint32_t line) {
        // A line of a common boundary lies to the second ring as that ring's own do, and needs no test.
        const GridPoint end = first.positions[line + 1];
        const bool isCommon = corner != kNone && second.CourseFrom(corner, end) & (kAlong | kAgainst);
        if (!isCommon && !MeetLine(line, corner)) return false;
        if (corner == kNone) return true;
        const Course course = second.CourseFrom(corner, end);
        courses_[0] |= course;
        // The other way round: how the second ring's line that leaves the common corner lies to
        // the first ring.
        courses_[1] |= first.CourseFrom(line, second.positions[corner + 1]);
        // On a common line, its end is again a corner of both rings, the next one of the second
        // ring or the one before. Otherwise MeetLine has to find the next common corner.
        corner = course == kAlong ? second.After(corner) : course == kAgainst ? second.Before(corner) : kNone;
        return true;
    });
}

// Whether the two are plain. If so, their crossings and courses are found.
bool PlainPair::Meet(const PlainRing& first, const PlainRing& second) {
    rings_ = {&first, &second};
    crossings_.clear();
    courses_ = {};
    // Crossings have been rounded to the grid, so they are tested once more at their rounded
    // places, against both rings.
    return FollowFirst() && std::ranges::all_of(crossings_, [&](const Crossing& crossing) {
               return first.IsClear(crossing.position, crossing.line[0]) &&
                      second.IsClear(crossing.position, crossing.line[1]);
           });
}

// Along simple rings, ways in and ways out take turns.
bool PlainPair::SortCrossings(int r) {
    const std::span<const GridPoint> positions = rings_[r]->positions;
    std::vector<uint32_t>& order = order_[r];
    order.resize(crossings_.size());
    std::iota(order.begin(), order.end(), 0);
    SortFew(order.begin(), order.end(), [&](uint32_t i, uint32_t j) {
        const Crossing &a = crossings_[i], &b = crossings_[j];
        if (a.line[r] != b.line[r]) return a.line[r] < b.line[r];
        return SquaredDistance(positions[a.line[r]], a.position) < SquaredDistance(positions[a.line[r]], b.position);
    });
    // The ring is closed, so the last crossing comes before the first. Starting with its direction
    // also turns away an odd number: in, out, in would have two ways in next to each other. There
    // must be at least one crossing, or back() has nothing to give.
    bool enters = crossings_[order.back()].enters;
    for (uint32_t rank = 0; rank < order.size(); ++rank) {
        Crossing& crossing = crossings_[order[rank]];
        if (crossing.enters == enters) return false;
        enters = crossing.enters;
        crossing.rank[r] = rank;
    }
    return true;
}

// Adds a crossing and the ring's points up to the next one, and answers with that.
uint32_t PlainPair::Follow(uint32_t crossing, int r, bool backwards, std::vector<WKSPoint>& points) {
    const PlainRing& ring = *rings_[r];
    Crossing& here = crossings_[crossing];
    here.traced = true;
    points.push_back(grid_.FromGrid(here.position));
    const size_t count = crossings_.size();
    // Adding count - 1 goes one step back without falling below zero in unsigned numbers.
    const uint32_t next = order_[r][(here.rank[r] + (backwards ? count - 1 : 1)) % count];
    const Crossing &from = backwards ? crossings_[next] : here, &to = backwards ? here : crossings_[next];

    const size_t before = points.size();
    const auto after = [&](const Crossing& c) { return ring.points.begin() + c.line[r] + 1; };
    if (from.rank[r] < to.rank[r]) {
        points.insert(points.end(), after(from), after(to));
    } else {  // over the ring's start
        // The closing point is left out, as the ring's first point follows.
        points.insert(points.end(), after(from), ring.points.end() - 1);
        points.insert(points.end(), ring.points.begin(), after(to));
    }
    // The points were gathered in the ring's own direction, from `next` to `here`, and are now
    // turned round.
    if (backwards) std::reverse(points.begin() + before, points.end());
    return next;
}

// Both rings turn clockwise. The intersection follows each while it is inside the other; the difference follows
// the first while it is outside, and the second backwards.
Shape PlainPair::Trace(Operation operation) {
    const bool inside = operation == Operation::Intersection;
    Shape shape;
    std::vector<WKSPoint>& points = shape.points;
    points.reserve(rings_[0]->points.size() + rings_[1]->points.size() + 2 * crossings_.size());
    for (uint32_t start : order_[0]) {
        // Let the first square go from 0 to 10 and the second from 5 to 15. The intersection
        // starts at (5, 10), where the first comes in, and the difference at (10, 5), where it
        // goes out. The two steps below take the first ring and then the second, until they are
        // back at a traced crossing.
        if (crossings_[start].traced || crossings_[start].enters != inside) continue;
        const auto first = static_cast<uint32_t>(points.size());
        for (uint32_t next = start; !crossings_[next].traced;) {
            next = Follow(Follow(next, 0, false, points), 1, !inside, points);
        }
        // As in an arrangement, the first ring's start remains a start.
        const auto begin = points.begin() + first;
        // If the first ring's start is not in this part, std::find answers with the end, and the
        // rotation changes nothing.
        std::rotate(begin, std::find(begin, points.end(), rings_[0]->points[0]), points.end());
        points.push_back(points[first]);
        shape.parts.push_back({first, static_cast<uint32_t>(points.size()) - first, 1, false});
    }
    return shape;
}

std::optional<Shape> PlainPair::Clip(const Frame& frame, Operation operation, const Feature& first,
                                     const Feature& second) {
    if (operation != Operation::Intersection && operation != Operation::Difference) return std::nullopt;
    if (!std::ranges::all_of(first.paths, IsBare) || !std::ranges::all_of(second.paths, IsBare)) return std::nullopt;
    if (!Load(frame, first, second, Trust::KnownSimple) || !Meet(loaded_[0], loaded_[1])) return std::nullopt;
    const bool shareCorners = courses_[0] != 0;
    // Trace goes from crossing to crossing and knows nothing of common corners or common lines.
    if (shareCorners) return std::nullopt;
    if (!crossings_.empty()) {
        if (!SortCrossings(0) || !SortCrossings(1)) return std::nullopt;
        return Trace(operation);
    }
    // Both have to be asked: with the second ring inside the first, the first still lies outside
    // the second. Such a pair, with one in the other, is left to the arrangement.
    const bool apart = loaded_[0].CourseOf(loaded_[1]) == kOutwards && loaded_[1].CourseOf(loaded_[0]) == kOutwards;
    if (operation == Operation::Intersection && apart) return Shape{};
    return std::nullopt;
}

// From all the courses that each ring takes.
static Matrix MatrixOf(unsigned first, unsigned second, bool boundariesMeet) {
    const auto dimension = [](bool meets, int8_t size) { return meets ? size : int8_t{-1}; };
    const bool firstIn = first & kInwards, firstOut = first & kOutwards;
    const bool secondIn = second & kInwards, secondOut = second & kOutwards;
    const bool along = first & kAlong, against = first & kAgainst;
    // The rows are the first's interior, boundary and exterior, the columns the second's. With the
    // second inside the first and no contact, this gives 212, FF1, FF2, where F stands for -1. On
    // a line taken along, both interiors lie on the same side; on one taken against, they lie on
    // opposite sides, and each reaches the other's exterior.
    return {{dimension(firstIn || secondIn || along, 2), dimension(secondIn, 1),
             dimension(firstOut || secondIn || against, 2), dimension(firstIn, 1),
             dimension(boundariesMeet, along || against), dimension(firstOut, 1),
             dimension(secondOut || firstIn || against, 2), dimension(secondOut, 1), 2}};
}

std::optional<Matrix> PlainPair::Relate(const PlainRing& first, const PlainRing& second) {
    if (!Meet(first, second)) return std::nullopt;
    if (crossings_.empty() && !courses_[0]) return MatrixOf(second.CourseOf(first), first.CourseOf(second), false);
    // Where boundaries cross, each ring goes both into the other and out of it, so both get both
    // courses.
    const unsigned atCrossings = crossings_.empty() ? 0 : kInwards | kOutwards;
    return MatrixOf(courses_[0] | atCrossings, courses_[1] | atCrossings, true);
}

std::optional<Matrix> PlainPair::Relate(const Frame& frame, const Feature& first, const Feature& second) {
    return Load(frame, first, second, Trust::Nothing) ? Relate(loaded_[0], loaded_[1]) : std::nullopt;
}

}  // namespace ZEPH::topology
