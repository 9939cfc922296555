/*
 * Tells whether a convex piece lies inside, outside or across the outline of an area. The
 * constructor groups the lines of the rings into leaves and stacks boxes over them; AnyLine goes
 * down through boxes that pass a cheap test and runs an exact one on the lines below. Locate first
 * asks Meets whether a line cuts the piece, and if none does, lets Holds decide for a single
 * point. The leaves view the area's points and copy none.
 */
#include "topology/buffer/OutlineTree.h"

namespace ZEPH::topology {

namespace {

constexpr size_t kBranches = 4;

// How far points lie to the left of a way, times its length.
struct Heights {
    Heights(WKSPoint from, WKSPoint along, std::span<const WKSPoint> points) {
        for (const WKSPoint& p : points) {
            least = std::min(least, Cross(along, p - from));
            most = std::max(most, Cross(along, p - from));
        }
    }

    double least = HUGE_VAL, most = -HUGE_VAL;
};

}  // namespace

OutlineTree::OutlineTree(const Shape& area, double tolerance) : tolerance_(tolerance), levels_(1) {
    for (const Part& part : area.parts) {
        const Points ring = Points(area.points).subspan(part.first, part.count);
        // Neighbouring leaves share a point, so that no line between them is lost: 10 points give
        // leaves of points 0 to 4, 4 to 8 and 8 to 9.
        for (size_t i = 0; i + 1 < ring.size(); i += kBranches) {
            leaves_.push_back(ring.subspan(i, std::min(kBranches + 1, ring.size() - i)));
            levels_[0].push_back(Box::Round(leaves_.back(), 0));
        }
    }
    // AnyLine starts with the children of node 0, so the top level may have four boxes at most: 20
    // leaves get levels of 5 and 2 above them.
    while (levels_.back().size() > kBranches) {
        const std::vector<Box>& below = levels_.back();
        std::vector<Box> level((below.size() + kBranches - 1) / kBranches, Box::Empty());
        for (size_t i = 0; i < below.size(); ++i) level[i / kBranches].Add(below[i]);
        levels_.push_back(std::move(level));
    }
    std::ranges::reverse(levels_);
}

// Whether the test holds for the ends of a line whose boxes are all near.
template <class IsNear, class Test>
bool OutlineTree::AnyLine(IsNear&& isNear, Test&& test, size_t depth, size_t node) const {
    // Below the last level, node is the number of a leaf.
    if (depth == levels_.size()) {
        for (size_t i = 0; i + 1 < leaves_[node].size(); ++i) {
            if (test(leaves_[node].subspan(i, 2))) return true;
        }
        return false;
    }
    const std::vector<Box>& boxes = levels_[depth];
    const size_t end = std::min((node + 1) * kBranches, boxes.size());
    for (size_t i = node * kBranches; i < end; ++i) {
        if (isNear(boxes[i]) && AnyLine(isNear, test, depth + 1, i)) return true;
    }
    return false;
}

// Convex things that are apart have a side of one of them between them.
bool OutlineTree::AreApart(Points line, Points piece) const {
    const Heights heights(line[0], line[1] - line[0], piece);
    if (std::min(heights.most, -heights.least) <= tolerance_ * Distance(line[0], line[1])) return true;
    // Starting from the last point tests the closing side too. As the piece turns clockwise, a
    // line wholly to the left of a side is outside.
    WKSPoint from = piece.back();
    for (const WKSPoint& to : piece) {
        const double length = Distance(from, to);
        // The direction of a very short side is chance.
        if (length > tolerance_ && Heights(from, to - from, line).least >= -tolerance_ * length) return true;
        from = to;
    }
    return false;
}

bool OutlineTree::Meets(Points piece) const {
    // A slanting piece fills little of its box, but most of the lane along its first side.
    const Box own = Box::Round(piece, 0);
    const WKSPoint along = piece[1] - piece[0];
    const Heights lane(piece[0], along, piece);
    const bool rises = along.x * along.y > 0;
    const auto isNear = [&](const Box& box) {
        if (!own.Meets(box)) return false;
        // The corners farthest apart across the lane: for along (2, 1) and a box from (0, 0) to
        // (1, 1), (0, 1) and (1, 0) with heights 2 and -1 from the origin.
        const WKSPoint across[] = {{box.x0, rises ? box.y1 : box.y0}, {box.x1, rises ? box.y0 : box.y1}};
        const Heights heights(piece[0], along, across);
        return heights.least <= lane.most && lane.least <= heights.most;
    };
    return AnyLine(isNear, [&](Points line) { return !AreApart(line, piece); });
}

bool OutlineTree::Holds(WKSPoint p) const {
    const Box ray{p.x, p.y, HUGE_VAL, p.y};
    bool inside = false;
    const auto count = [&](Points line) {
        const bool rises = line[1].y > p.y;
        // An end level with p counts as below, so an outline that rises through a corner at that
        // height is counted once.
        inside ^= rises != (line[0].y > p.y) && rises == (Cross(line[1] - line[0], p - line[0]) > 0);
        // Keeps the search going, as the parity needs all crossings.
        return false;
    };
    AnyLine([&](const Box& box) { return ray.Meets(box); }, count);
    return inside;
}

OutlineTree::Location OutlineTree::Locate(Points piece) const {
    if (Meets(piece)) return Location::Across;
    WKSPoint sum{};
    for (const WKSPoint& p : piece) sum = sum + (p - piece[0]);
    // A corner may reach over the outline by the tolerance, so the centre is asked instead.
    const WKSPoint centre = piece[0] + 1 / static_cast<double>(piece.size()) * sum;
    return Holds(centre) ? Location::Inside : Location::Outside;
}

}  // namespace ZEPH::topology
