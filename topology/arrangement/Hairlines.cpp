/*
 * Finds faces that are narrow for the length of their rim, and either lists cracks that bring lost
 * vertices back into the edges beside them, or marks those that lie inside an input feature. Both
 * ways take their candidates from ForEachHairline. The marking holds one point of each hairline
 * against the input rings in the order of the entries, and gathers the outcome in the hairline
 * itself until the next feature comes; the rings of one feature therefore have to follow one
 * another.
 */
#include "topology/arrangement/Hairlines.h"

#include "topology/base/Box.h"

namespace ZEPH::topology {

namespace {

constexpr double kWidest = 3;  // tolerances: of a hairline, and of the rim of a feature that is not well inside it

struct Hairline {
    GridPoint position;
    uint32_t face;
    uint32_t feature = kNone;  // that it is being held against
    bool isInside = false, isNearRim = false;
};

// visit(face, the sides round it), for the hairlines among the faces that are wanted.
template <class IsWanted, class Visit>
void ForEachHairline(const FaceGraph& graph, double width, IsWanted&& isWanted, Visit&& visit) {
    std::vector<bool> passed(graph.Sides());
    std::vector<uint32_t> sides;
    for (uint32_t start = 0; start < graph.Sides(); ++start) {
        const uint32_t face = graph.FaceOf(start);
        if (face == 0 || passed[start] || !isWanted(face)) continue;
        const GridPoint origin = graph.Points()[graph.Origin(start)];
        double twiceArea = 0, length = 0;
        sides.clear();
        for (uint32_t side = start; !passed[side]; side = graph.Next(side)) {
            passed[side] = true;
            sides.push_back(side);
            const GridPoint from = graph.Points()[graph.Origin(side)], to = graph.Points()[graph.Target(side)];
            // Positive for a loop that runs clockwise, with its face inside. A loop round a hole
            // of the face comes out negative, and is never visited.
            twiceArea += Cross(to - origin, from - origin);
            length += Distance(from, to);
        }
        // Twice the area over the rim's length is about the width of a long strip. With a width of
        // 3, a strip of 100 by 2 passes, as 400 < 3 * 204, and one of 100 by 4 does not, as 800 >
        // 3 * 208.
        if (twiceArea > 0 && twiceArea < width * length) visit(face, sides);
    }
}

// Whether a point lies beside an edge, and within the tolerance of its input line.
bool HasLost(const Arrangement::State& state, const Edge& edge, GridPoint p) {
    const GridPoint from = state.graph.Points()[edge.from], to = state.graph.Points()[edge.to];
    const double tolerance2 = state.store.Tolerance() * state.store.Tolerance();
    // Nearer to both ends than these are to each other. An end itself fails, its distance to the
    // other being the full length, so no edge is cut at its own nodes.
    const bool isBetween = std::max(SquaredDistance(p, from), SquaredDistance(p, to)) < SquaredDistance(from, to);
    // The test against the input line comes last because it has to search for the line's entry.
    if (!isBetween || ProjectOnLine(p, from, to).squaredDistance > 4 * tolerance2) return false;
    return state.inputs.IsBesideGiven(state.inputs.EndsOf(state.lists.AnyLineOf(edge.source)), p);
}

// From bottom to top.
std::vector<Hairline> UnmarkedHairlines(const FaceGraph& graph, std::span<const uint32_t> marks, double width) {
    std::vector<Hairline> hairlines;
    const auto add = [&](uint32_t face, std::span<const uint32_t> sides) {
        hairlines.push_back({graph.Points()[graph.Origin(sides[0])], face});
    };
    ForEachHairline(
        graph, width, [&](uint32_t face) { return !marks[face]; }, add);
    // LevelWith searches by halving and relies on this order.
    std::ranges::sort(hairlines, {}, [](const Hairline& hairline) { return hairline.position.y; });
    return hairlines;
}

std::span<Hairline* const> LevelWith(const Box& box, std::span<Hairline* const> hairlines) {
    const auto heightOf = [](const Hairline* hairline) { return hairline->position.y; };
    const auto first = std::ranges::lower_bound(hairlines, box.y0, {}, heightOf);
    return {first, std::ranges::upper_bound(first, hairlines.end(), box.y1, {}, heightOf)};
}

void HoldAgainstLine(Hairline& hairline, GridPoint a, GridPoint b, double rim) {
    const GridPoint p = hairline.position;
    const Projection foot = ProjectOnLine(p, a, b);
    // The odd rule: each line that passes the point's height on one side of it flips the answer,
    // whichever way it runs. An end at just that height counts as below, so for a point at height
    // 0 the lines from -1 to 0 and from 0 to 1 flip it once, not twice.
    hairline.isInside ^= (a.y > p.y) != (b.y > p.y) && foot.right == (a.y > p.y);
    // The box leaves out points that are close to the line only beyond its ends.
    hairline.isNearRim |= foot.squaredDistance < rim * rim && Box::Round(a, b, rim).Holds(p);
}

}  // namespace

std::vector<uint64_t> CracksInHairlines(const Arrangement::State& state, const Watch& watch) {
    constexpr size_t kMostSides = 64;  // each is held against every other; a longer hairline is a true gap
    const FaceGraph& graph = state.graph;
    const double tolerance = state.store.Tolerance();
    std::vector<uint64_t> cracks;
    const auto close = [&](uint32_t, std::span<const uint32_t> sides) {
        if (sides.size() > kMostSides) return;
        watch.Spend(sides.size() * sides.size());
        for (uint32_t side : sides) {
            const Edge& edge = graph.Edges()[side >> 1];
            for (uint32_t other : sides) {
                const uint32_t node = graph.Origin(other);
                // The same crack can come more than once, as when both sides of an edge belong to
                // the loop.
                if (HasLost(state, edge, graph.Points()[node])) cracks.push_back(CrackOf(side >> 1, node));
            }
        }
    };
    ForEachHairline(
        graph, kWidest * tolerance, [](uint32_t) { return true; }, close);
    return cracks;
}

void MarkFalseHairlines(const Arrangement::State& state, std::span<uint32_t> faces, const Watch& watch) {
    const double width = kWidest * state.store.Tolerance();
    std::vector<Hairline> hairlines = UnmarkedHairlines(state.graph, faces, width);
    if (hairlines.empty()) return;
    // Closes the account with the former feature and opens one with the next. A mark once set
    // stays, so being well inside a single feature is enough. The first call for a hairline marks
    // nothing, as it is not inside anything yet.
    const auto judge = [&](Hairline& hairline, uint32_t nextFeature) {
        faces[hairline.face] |= hairline.isInside && !hairline.isNearRim;
        hairline = {hairline.position, hairline.face, nextFeature};
    };
    std::vector<Hairline*> all, near;
    for (Hairline& hairline : hairlines) all.push_back(&hairline);
    std::vector<GridPoint> positions;
    for (const Inputs::Entry& ring : state.inputs.Entries()) {
        positions.clear();
        for (const WKSPoint& point : ring.path.points) positions.push_back(state.inputs.GridOfJob().ToGrid(point));
        const Box box = Box::Round(positions, width);
        near.clear();
        const std::span<Hairline* const> levelWithRing = LevelWith(box, all);
        watch.Spend(levelWithRing.size());
        for (Hairline* hairline : levelWithRing) {
            // A ring whose box does not hold the point can neither enclose it nor come near it, so
            // the hairline's account stays as it is.
            if (!box.Holds(hairline->position)) continue;
            if (hairline->feature != ring.feature) judge(*hairline, ring.feature);
            // Taken in order of height, so that near can be searched like all.
            near.push_back(hairline);
        }
        for (size_t i = 0; i < positions.size() && !near.empty(); ++i) {
            // The first round takes the line from the last point to the first. Where the ring
            // repeats its first point, that line has no height and flips nothing.
            const GridPoint a = i ? positions[i - 1] : positions.back(), b = positions[i];
            const std::span<Hairline* const> level = LevelWith(Box::Round(a, b, width), near);
            for (Hairline* hairline : level) HoldAgainstLine(*hairline, a, b, width);
            watch.Spend(level.size());
        }
    }
    // No further ring follows to close the last accounts.
    for (Hairline& hairline : hairlines) judge(hairline, kNone);
}

}  // namespace ZEPH::topology
