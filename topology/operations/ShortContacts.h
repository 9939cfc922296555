// Where two lines cross or touch, or one ends on the other, and several vertices lie within the tolerance there, noding draws
// both together for a short stretch. They still meet in a point, and have no common line.

#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "topology/arrangement/ArrangementState.h"

namespace ZEPH::topology {

// In tolerances: lines that cross at an angle of 6 degrees lie within the tolerance of each other for that long.
inline constexpr double kLongestCrossing = 10;

struct ShortContact {
    std::vector<uint32_t> nodes;           // of the common stretch
    uint32_t node = kNone;                 // that stands for them, or each for itself
    std::optional<uint32_t> endingLine{};  // 0 or 1, unless they cross

    bool IsPointAt(uint32_t other) const { return node == kNone || node == other; }
};

// `linesOn(edge)` tells as a pair of flags which of two lines run along an edge, and `ownerOf(inputLine)` which of them has an
// input line: 0, 1, or 2 for neither.
template <class LinesOn, class OwnerOf>
class ShortContactSearch {
public:
    ShortContactSearch(const Arrangement::State& state, LinesOn linesOn, OwnerOf ownerOf)
        : state_(state), linesOn_(std::move(linesOn)), ownerOf_(std::move(ownerOf)) {}

    // Along an edge of both. None where they run together for longer.
    std::optional<ShortContact> Find(uint32_t edge) {
        std::optional<ShortContact> contact = FindOnStretch(edge);
        if (!contact) contact = FindAmongPasses(edge);
        if (!contact && OnlyCrossOn(edge)) contact = ShortContact{{graph_.Origin(2 * edge), graph_.Target(2 * edge)}};
        return contact;
    }

private:
    std::optional<ShortContact> FindOnStretch(uint32_t edge) {
        if (!GoesAlong(2 * edge)) return std::nullopt;
        const std::optional<Parting> end = PartingAfter(2 * edge), start = end ? PartingAfter(2 * edge + 1) : end;
        if (!start || (start->HasEnd() && end->HasEnd())) return std::nullopt;
        if (!IsShort() && !BothGoStraightOn(*start, *end)) return std::nullopt;
        for (const Parting& last : {*start, *end}) {
            if (last.HasEnd()) return ShortContact{std::move(nodes_), last.node, last.sides[0] == kNone ? 0 : 1};
        }
        return ShortContact{std::move(nodes_), std::min(start->node, end->node)};
    }

    // Lines can pass there several times. Whatever they have in common is one place if it is short.
    std::optional<ShortContact> FindAmongPasses(uint32_t edge) {
        length_ = 0;
        nodes_ = {graph_.Origin(2 * edge)};
        std::array<int, 2> leaving{};
        for (size_t i = 0; i < nodes_.size(); ++i) {
            for (const uint32_t side : graph_.Star(nodes_[i])) {
                const auto [first, second] = linesOn_(side >> 1);
                if (!first || !second) {
                    leaving[0] += first;
                    leaving[1] += second;
                } else if (std::ranges::find(nodes_, graph_.Target(side)) == nodes_.end()) {
                    nodes_.push_back(graph_.Target(side));
                    if (!GoesAlong(side) || !IsShort()) return std::nullopt;
                }
            }
        }
        if (leaving[0] < 2 || leaving[1] < 2) return std::nullopt;
        return ShortContact{nodes_, std::ranges::min(nodes_)};
    }

    // Where a line passes twice, the other one may cross both passes at flat angles, near to where these cross each other. Noding
    // makes one node of two such crossings, and draws the lines together from there to the third, however far away that is.
    bool OnlyCrossOn(uint32_t edge) const {
        const uint32_t source = state_.net.edges[edge].source;
        bool areKnown = false, runTogether = false;
        state_.lists.ForEach(source, [&](uint32_t line, bool) {
            if (runTogether || ownerOf_(line) != 0) return;
            state_.lists.ForEach(source, [&](uint32_t other, bool) {
                if (runTogether || ownerOf_(other) != 1) return;
                areKnown = true;
                runTogether = state_.inputs.RunTogether(line, other);
            });
        });
        return areKnown && !runTogether;
    }

    // Where the lines leave each other, each along a side of its own, or one of them ends.
    struct Parting {
        uint32_t node;
        std::array<uint32_t, 2> sides{kNone, kNone};

        bool HasEnd() const { return sides[0] == kNone || sides[1] == kNone; }
    };

    std::optional<Parting> PartingAfter(uint32_t side) {
        for (;;) {
            Parting parting{graph_.Target(side)};
            nodes_.push_back(parting.node);
            uint32_t common = kNone;
            for (const uint32_t other : graph_.Star(parting.node)) {
                const auto [first, second] = linesOn_(other >> 1);
                if (other == (side ^ 1) || (!first && !second)) continue;
                uint32_t& found = first && second ? common : parting.sides[second];
                if (std::exchange(found, other) != kNone) return std::nullopt;
            }
            const bool isParting = parting.sides != std::array{kNone, kNone};
            if (isParting != (common == kNone)) return std::nullopt;
            if (isParting) return parting;
            if (!GoesAlong(common)) return std::nullopt;
            side = common;
        }
    }

    bool GoesAlong(uint32_t side) {
        length_ += Distance(graph_.Points()[graph_.Origin(side)], graph_.Points()[graph_.Target(side)]);
        return kLongestCrossing * tolerance_ >= length_;
    }

    // Whatever corners the lines have: noding draws each to vertices on either hand, and to those that this brings near.
    bool IsShort() const { return 4 * tolerance_ >= length_; }

    bool BothGoStraightOn(const Parting& start, const Parting& end) const {
        const auto before = [&](const Parting& parting, int line) {  // where a line comes from
            return parting.sides[line] == kNone ? parting.node : graph_.Target(parting.sides[line]);
        };
        return StretchFollows(before(start, 0), before(end, 0)) && StretchFollows(before(start, 1), before(end, 1));
    }

    // Whether the stretch lies along the straight line between two nodes.
    bool StretchFollows(uint32_t from, uint32_t to) const {
        const GridPoint start = graph_.Points()[from], along = graph_.Points()[to] - start;
        const double farthest = 2 * tolerance_;
        return std::ranges::all_of(nodes_, [&](uint32_t node) {
            const double area = Cross(along, graph_.Points()[node] - start);
            return farthest * farthest * SquaredLength(along) >= area * area;
        });
    }

    const Arrangement::State& state_;
    const FaceGraph& graph_ = state_.graph;
    const double tolerance_ = Grid(state_.frame).Tolerance();
    LinesOn linesOn_;
    OwnerOf ownerOf_;
    double length_ = 0;  // of the common stretch
    std::vector<uint32_t> nodes_;
};

}  // namespace ZEPH::topology
