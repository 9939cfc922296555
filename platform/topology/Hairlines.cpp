/*
 * Finds faces thinner than three tolerances and marks those with a node that lies inside an input
 * feature and not near its rim. The candidates are collected first; then each ring, with its
 * points as they were given, is held against those within its reach. A candidate keeps the account
 * of one feature at a time, so the rings of a feature have to follow one another.
 */
#include "platform/topology/Hairlines.h"

#include "platform/topology/Box.h"

namespace ZEPH::topology {

namespace {

constexpr double kWidest = 3;       // tolerances: of a hairline, and of the rim of a feature that is not well inside it

struct Hairline {
    GridPoint place;
    uint32_t face;
    uint32_t feature = kNone;       // that it is being held against
    bool isInside = false, isNearRim = false;
};

// From bottom to top.
std::vector<Hairline> HairlinesOf(const FaceGraph& graph, std::span<const uint32_t> marks, double width) {
    std::vector<Hairline> hairlines;
    std::vector<bool> passed(graph.Sides());
    for (uint32_t start = 0; start < graph.Sides(); ++start) {
        const uint32_t face = graph.FaceOf(start);
        if (face == 0 || marks[face] || passed[start]) continue;
        const GridPoint place = graph.Points()[graph.Origin(start)];
        double twiceArea = 0, length = 0;
        for (uint32_t side = start; !passed[side]; side = graph.Next(side)) {
            passed[side] = true;
            const GridPoint from = graph.Points()[graph.Origin(side)], to = graph.Points()[graph.Target(side)];
            twiceArea += Cross(to - place, from - place);
            length += Distance(from, to);
        }
        // A strip of width w and length l has twice the area 2wl and a rim of about 2l, so this
        // asks for w < width. With a width of 3, a strip of 100 by 2 passes, 400 < 612, and one of
        // 100 by 4 does not, 800 > 624. Loops that wind the other way have a negative area and
        // drop out.
        if (twiceArea > 0 && twiceArea < width * length) hairlines.push_back({place, face});
    }
    std::ranges::sort(hairlines, {}, [](const Hairline& hairline) { return hairline.place.y; });
    return hairlines;
}

std::span<Hairline* const> LevelWith(const Box& box, std::span<Hairline* const> hairlines) {
    const auto heightOf = [](const Hairline* hairline) { return hairline->place.y; };
    const auto first = std::ranges::lower_bound(hairlines, box.y0, {}, heightOf);
    return {first, std::ranges::upper_bound(first, hairlines.end(), box.y1, {}, heightOf)};
}

void HoldAgainstLine(Hairline& hairline, GridPoint a, GridPoint b, double rim) {
    const GridPoint p = hairline.place;
    const Projection foot = ProjectOnLine(p, a, b);
    // Each crossing of p's level on one side of p turns the answer over, whichever way the line
    // runs. A vertex exactly level with p counts as below, so a ring that passes through it there
    // crosses once, not twice.
    hairline.isInside ^= (a.y > p.y) != (b.y > p.y) && foot.right == (a.y > p.y);
    hairline.isNearRim |= foot.squaredDistance < rim * rim && Box::Round(a, b, rim).Holds(p);
}

}  // namespace

void MarkFalseHairlines(const Arrangement::State& state, std::span<uint32_t> faces, const Watch& watch) {
    const double width = kWidest * state.store.Tolerance();
    std::vector<Hairline> hairlines = HairlinesOf(state.graph, faces, width);
    if (hairlines.empty()) return;
    const auto judge = [&](Hairline& hairline, uint32_t nextFeature) {
        // Closes the account with the feature held so far and opens one for the next. Marks are
        // only added, so lying well inside one feature is enough.
        faces[hairline.face] |= hairline.isInside && !hairline.isNearRim;
        hairline = {hairline.place, hairline.face, nextFeature};
    };
    std::vector<Hairline*> all, near;
    for (Hairline& hairline : hairlines) all.push_back(&hairline);
    std::vector<GridPoint> places;
    for (const Inputs::Entry& ring : state.inputs.Entries()) {
        places.clear();
        for (const WKSPoint& point : ring.path.points) places.push_back(state.inputs.GridOfJob().ToGrid(point));
        const Box box = Box::Round(places, width);
        near.clear();
        for (Hairline* hairline : LevelWith(box, all)) {
            if (!box.Holds(hairline->place)) continue;
            if (hairline->feature != ring.feature) judge(*hairline, ring.feature);
            // Taken in the order of `all`, so `near` is sorted by height too, as LevelWith needs.
            near.push_back(hairline);
        }
        for (size_t i = 0; i < places.size() && !near.empty(); ++i) {
            const GridPoint a = i ? places[i - 1] : places.back(), b = places[i];
            const std::span<Hairline* const> level = LevelWith(Box::Round(a, b, width), near);
            for (Hairline* hairline : level) HoldAgainstLine(*hairline, a, b, width);
            watch.Spend(level.size());
        }
    }
    // The last feature held against each hairline had no successor to close its account.
    for (Hairline& hairline : hairlines) judge(hairline, kNone);
}

}  // namespace ZEPH::topology
