/*
 * Clips or relates two areas of one ring each straight from their crossings, and gives up with no
 * answer as soon as a test finds something too close to call. `Meet` is the gate: it loads both
 * rings into grid coordinates, checks them, finds the crossings and sorts them along each ring.
 * `Trace`, `Follow` and `LiesOutside` read what it left in `rings_` and `crossings_`, so they hold
 * only after it has succeeded. Each call loads this state anew and reuses its memory.
 */
#include "platform/topology/PlainPair.h"

#include <numeric>

#include "platform/foundation/Rings.h"
#include "platform/topology/Arrays.h"

namespace ZEPH::topology {

static constexpr size_t kMostPoints = 200;      // each line meets every other: beyond this an arrangement is quicker
static constexpr size_t kMostCrossings = 32;
static constexpr double kClearance = 2;         // in tolerances: one, and what rounding can move two things

// Four stored points are the least, a triangle with its closing point. As the last equals the
// first, line i always runs from point i to point i + 1.
static bool IsSmallRing(const Feature& feature) {
    if (feature.kind != Kind::Area || feature.paths.size() != 1) return false;
    const std::span<const WKSPoint> points = feature.paths[0].points;
    return points.size() > 3 && points.size() <= kMostPoints && points.front() == points.back();
}

// `Trace` puts out positions only, so a path that carries more is left to the arrangement.
static bool IsBare(const Path& path) {
    return path.z.empty() && path.m.empty() && path.ids.empty() && path.curves.empty();
}

bool PlainPair::Load(Ring& ring, const Feature& feature) {
    ring.points = feature.paths[0].points;
    ring.places.resize(ring.points.size());
    ring.boxes.resize(ring.points.size() - 1);
    bool narrow = true;
    for (size_t i = 0; i < ring.points.size(); ++i) {
        const GridPoint place = ring.places[i] = grid_.ToGrid(ring.points[i]);
        narrow &= std::fabs(place.x) + std::fabs(place.y) < kWide / 2;      // and no NaN
    }
    Box extent = Box::Empty();
    for (size_t i = 0; i < ring.boxes.size(); ++i) {
        // Half the clearance on each box adds up to the whole between two, so lines whose boxes do
        // not meet need no closer test.
        ring.boxes[i] = Box::Round(ring.places[i], ring.places[i + 1], clearance_ / 2);
        extent.Add(ring.boxes[i]);
    }
    ring.extent = extent;
    return narrow && (feature.simple || IsSimple(ring));
}

// The cross product is the distance from the line times its length; comparing squares saves the
// root and the division. The box then limits the endless line to its stretch: with clearance 2, a
// = (0, 0), b = (10, 0) and p = (30, 1), the offset 10 passes as 100 <= 400, but the box ends at x
// = 12, so p is not near.
bool PlainPair::IsNear(GridPoint p, GridPoint a, GridPoint b) const {
    const double offset = Cross(b - a, p - a);
    return offset * offset <= clearance_ * clearance_ * SquaredDistance(a, b) &&
           Box::Round(a, b, clearance_).Meets(Box::Round(p, p, 0));
}

PlainPair::Meeting PlainPair::MeetingOf(const Ring& one, uint32_t line, const Ring& other, uint32_t otherLine) const {
    const GridPoint a = one.places[line], b = one.places[line + 1];
    const GridPoint c = other.places[otherLine], d = other.places[otherLine + 1];
    // The ends are tested first, so a touch or a graze is never taken for a crossing.
    if (IsNear(a, c, d) || IsNear(b, c, d) || IsNear(c, a, b) || IsNear(d, a, b)) return Meeting::TooNear;
    const auto straddle = [](GridPoint p, GridPoint q, GridPoint from, GridPoint to) {
        return (Cross(to - from, p - from) > 0) != (Cross(to - from, q - from) > 0);
    };
    return straddle(a, b, c, d) && straddle(c, d, a, b) ? Meeting::Crossing : Meeting::Apart;
}

// Lines that follow each other need no test: if one folds back on the other, the next comes too near. A triangle
// has no such next line.
bool PlainPair::IsSimple(const Ring& ring) const {
    const auto lines = static_cast<uint32_t>(ring.boxes.size());
    for (uint32_t line = 0; line < lines; ++line) {
        const Box box = ring.boxes[line];
        for (uint32_t other = line + 2; other < lines - (line == 0); ++other) {
            if (box.Meets(ring.boxes[other]) && MeetingOf(ring, line, ring, other) != Meeting::Apart) return false;
        }
    }
    // A positive area means that the ring turns clockwise, on which `AddCrossing` and `Trace`
    // rely.
    return lines > 3 && RingArea(ring.places) > 0;
}

void PlainPair::AddCrossing(uint32_t first, uint32_t second) {
    const GridPoint a = rings_[0].places[first], b = rings_[0].places[first + 1];
    const GridPoint c = rings_[1].places[second], d = rings_[1].places[second + 1];
    // Positive if a lies left of the second ring's line. That ring has its inside on the right, so
    // the first ring is coming in: with c = (0, 0), d = (0, 10) and a = (-5, 5) this is 50, and
    // `enters` is set.
    const double sideA = Cross(d - c, a - c);
    const GridPoint place = CrossingOf(a, b, sideA, Cross(d - c, b - c));
    crossings_.push_back({{Round(place.x), Round(place.y)}, {first, second}, {}, sideA > 0, false});
}

bool PlainPair::FindCrossings() {
    for (int r : {0, 1}) {
        Ring& ring = rings_[r];
        ring.near.resize(ring.boxes.size());
        size_t count = 0;
        for (uint32_t line = 0; line < ring.boxes.size(); ++line) {
            // Writes each line and moves on only if it is wanted, so the next one overwrites a
            // line that is not. `count` never passes `line`, which keeps this within the array.
            ring.near[count] = line;
            count += ring.boxes[line].Meets(rings_[1 - r].extent);
        }
        ring.near.resize(count);
    }
    crossings_.clear();
    for (uint32_t first : rings_[0].near) {
        const Box box = rings_[0].boxes[first];
        for (uint32_t second : rings_[1].near) {
            if (!box.Meets(rings_[1].boxes[second])) continue;
            const Meeting meeting = MeetingOf(rings_[0], first, rings_[1], second);
            // Once the list is full, the next pair whose boxes meet ends the search, whether or
            // not it would cross.
            if (meeting == Meeting::TooNear || crossings_.size() == kMostCrossings) return false;
            if (meeting == Meeting::Crossing) AddCrossing(first, second);
        }
    }
    return true;
}

// The crossing bends its line a little, and neither may come near to the rest of the ring.
bool PlainPair::IsClear(const Crossing& crossing, int r) const {
    const Ring& ring = rings_[r];
    const uint32_t own = crossing.line[r];
    const GridPoint from = ring.places[own], to = ring.places[own + 1];
    for (uint32_t line = 0; line < ring.boxes.size(); ++line) {
        // The crossing lies on its own line, so lines whose boxes miss that line's box are too far
        // away to matter.
        if (!ring.boxes[line].Meets(ring.boxes[own]) || line == own) continue;
        const GridPoint start = ring.places[line];
        if (IsNear(crossing.place, start, ring.places[line + 1])) return false;
        // The next line starts where this one ends and would always count as near.
        if (start != to && IsNear(start, from, to)) return false;
    }
    return true;
}

// Along simple rings, ways in and ways out take turns.
bool PlainPair::SortCrossings(int r) {
    Ring& ring = rings_[r];
    ring.crossings.resize(crossings_.size());
    std::iota(ring.crossings.begin(), ring.crossings.end(), 0);
    SortFew(ring.crossings.begin(), ring.crossings.end(), [&](uint32_t i, uint32_t j) {
        const Crossing &a = crossings_[i], &b = crossings_[j];
        if (a.line[r] != b.line[r]) return a.line[r] < b.line[r];
        // Crossings on the same line go by their distance from its start.
        return SquaredDistance(ring.places[a.line[r]], a.place) < SquaredDistance(ring.places[a.line[r]], b.place);
    });
    // Begins with the last crossing, as the one before the first, so that the turns are also
    // checked over the ring's start. An odd number of crossings fails here. There must be at least
    // one.
    bool enters = crossings_[ring.crossings.back()].enters;
    for (uint32_t rank = 0; rank < ring.crossings.size(); ++rank) {
        Crossing& crossing = crossings_[ring.crossings[rank]];
        if (crossing.enters == enters || !IsClear(crossing, r)) return false;
        enters = crossing.enters;
        crossing.rank[r] = rank;
    }
    return true;
}

// Whether the two are plain. If so, their crossings are found and in order.
bool PlainPair::Meet(const Frame& frame, const Feature& first, const Feature& second) {
    if (!IsSmallRing(first) || !IsSmallRing(second)) return false;
    grid_ = Grid(frame);
    // Both rings share this corner, so their places can be compared, and it has to be set before
    // either is loaded.
    grid_.SetCorner(first.paths[0].points[0]);
    clearance_ = kClearance * grid_.Tolerance();
    if (!Load(rings_[0], first) || !Load(rings_[1], second) || !FindCrossings()) return false;
    return crossings_.empty() || (SortCrossings(0) && SortCrossings(1));
}

// Without crossings and with nothing near, the first point speaks for the whole ring.
bool PlainPair::LiesOutside(int r) const {
    return LocateInRing(rings_[r].places[0], rings_[1 - r].places) == RingSide::Outside;
}

// Adds a crossing and the ring's points up to the next one, and answers with that.
uint32_t PlainPair::Follow(uint32_t crossing, int r, bool backwards, std::vector<WKSPoint>& points) {
    const Ring& ring = rings_[r];
    Crossing& here = crossings_[crossing];
    here.traced = true;
    points.push_back(grid_.FromGrid(here.place));
    const size_t count = ring.crossings.size();
    // Adding `count - 1` steps back without going below zero: from rank 0 of 4 it leads to 3.
    const uint32_t next = ring.crossings[(here.rank[r] + (backwards ? count - 1 : 1)) % count];
    const Crossing &from = backwards ? crossings_[next] : here, &to = backwards ? here : crossings_[next];

    const size_t before = points.size();
    const auto after = [&](const Crossing& c) { return ring.points.begin() + c.line[r] + 1; };
    // Ranks decide, not lines: two crossings on one line have either nothing between them or the
    // whole ring.
    if (from.rank[r] < to.rank[r]) {
        points.insert(points.end(), after(from), after(to));
    } else {        // over the ring's start
        // Leaves out the closing point, which the start of the ring brings in again.
        points.insert(points.end(), after(from), ring.points.end() - 1);
        points.insert(points.end(), ring.points.begin(), after(to));
    }
    if (backwards) std::reverse(points.begin() + before, points.end());
    return next;
}

// Both rings turn clockwise. The intersection follows each while it is inside the other; the difference follows
// the first while it is outside, and the second backwards.
Shape PlainPair::Trace(Operation operation) {
    const bool inside = operation == Operation::Intersection;
    Shape shape;
    std::vector<WKSPoint>& points = shape.points;
    points.reserve(rings_[0].points.size() + rings_[1].near.size() + 2 * crossings_.size());
    for (uint32_t start : rings_[0].crossings) {
        // An intersection begins where the first ring comes in, a difference where it goes out.
        // The other crossings are passed on the way, and those already traced belong to an earlier
        // part.
        if (crossings_[start].traced || crossings_[start].enters != inside) continue;
        const auto first = static_cast<uint32_t>(points.size());
        for (uint32_t next = start; !crossings_[next].traced;) {
            next = Follow(Follow(next, 0, false, points), 1, !inside, points);
        }
        // As in an arrangement, the first ring's start remains a start.
        const auto begin = points.begin() + first;
        // If that start is not in this part, `find` gives the end and nothing moves.
        std::rotate(begin, std::find(begin, points.end(), rings_[0].points[0]), points.end());
        points.push_back(points[first]);
        shape.parts.push_back({first, static_cast<uint32_t>(points.size()) - first, 1, false});
    }
    return shape;
}

std::optional<Shape> PlainPair::Clip(const Frame& frame, Operation operation, const Feature& first,
                                     const Feature& second) {
    if (operation != Operation::Intersection && operation != Operation::Difference) return std::nullopt;
    if (!std::ranges::all_of(first.paths, IsBare) || !std::ranges::all_of(second.paths, IsBare)) return std::nullopt;
    if (!Meet(frame, first, second)) return std::nullopt;
    if (!crossings_.empty()) return Trace(operation);
    // An empty shape is an answer, no intersection; `nullopt` is none. One ring within the other
    // is left to the arrangement, as is a difference without crossings.
    if (operation == Operation::Intersection && LiesOutside(0) && LiesOutside(1)) return Shape{};
    return std::nullopt;
}

std::optional<Matrix> PlainPair::Relate(const Frame& frame, const Feature& first, const Feature& second) {
    // Rows are the interior, border and exterior of the first, columns those of the second, and -1
    // means they do not meet. The borders have 0 where rings cross and -1 in the other three
    // cases, as a mere touch never gets past `Meet`.
    constexpr Matrix kOverlapping{{2, 1, 2, 1, 0, 1, 2, 1, 2}}, kApart{{-1, -1, 2, -1, -1, 1, 2, 1, 2}};
    constexpr Matrix kInside{{2, -1, -1, 1, -1, -1, 2, 1, 2}}, kAround{{2, 1, 2, -1, -1, 1, -1, -1, 2}};
    if (!Meet(frame, first, second)) return std::nullopt;
    if (!crossings_.empty()) return kOverlapping;
    if (!LiesOutside(0)) return kInside;
    return LiesOutside(1) ? kApart : kAround;
}

}  // namespace ZEPH::topology
