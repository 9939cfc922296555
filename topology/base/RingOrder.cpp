/*
 * Puts the rings of a shape in another order while parts and curve pieces go on naming the same
 * points: regrouping fills a copy that replaces the shape only at the end, and turning round
 * mirrors the indices in place.
 */
#include "topology/base/RingOrder.h"

#include <algorithm>

#include "math/polycurves/RingGroups.h"

namespace ZEPH::topology {

bool PutHolesBehindShells(Shape& area) {
    if (area.parts.size() < 2) return true;
    std::vector<int32_t> starts;
    for (const Part& part : area.parts) starts.push_back(static_cast<int32_t>(part.first));
    PolycurveView view;
    view.points = area.points;
    view.partStarts = starts;
    view.areas = true;
    const RingGroups groups = GroupRings(view, {});
    if (groups.owners.empty()) return false;

    Shape sorted;
    sorted.points.reserve(area.points.size());
    sorted.curves.reserve(area.curves.size());
    for (uint32_t ring : groups.Order()) {
        const Part& part = area.parts[ring];
        const uint32_t end = part.first + part.count, first = static_cast<uint32_t>(sorted.points.size());
        sorted.parts.push_back({first, part.count, part.label, groups.IsHole(ring)});
        sorted.points.insert(sorted.points.end(), area.points.begin() + part.first, area.points.begin() + end);
        // The search, and the loop that stops at the ring's end, need the pieces sorted by their
        // first point.
        auto piece = std::ranges::lower_bound(area.curves, part.first, {}, &CurvePiece::first);
        for (; piece != area.curves.end() && piece->first < end; ++piece) {
            sorted.curves.push_back(*piece);
            // A ring moved from point 10 to point 4 takes its piece at 12 to 6.
            sorted.curves.back().first += first - part.first;
        }
    }
    area = std::move(sorted);
    return true;
}

void TurnRingsRound(Shape& area) {
    const auto count = static_cast<uint32_t>(area.points.size());
    std::ranges::reverse(area.points);
    std::ranges::reverse(area.parts);
    std::ranges::reverse(area.curves);
    for (Part& part : area.parts) part.first = count - part.first - part.count;
    // A piece of n lines has n + 1 points, hence the extra 1: of 10 points, a piece from 2 with 3
    // lines ends at 5, which becomes 4.
    for (CurvePiece& piece : area.curves) piece.first = count - 1 - piece.first - piece.count;
}

}  // namespace ZEPH::topology
