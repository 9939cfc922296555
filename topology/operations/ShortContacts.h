// Where a line crosses another one or ends on it, and several vertices lie within the tolerance there, noding draws both
// together for a short stretch. They still meet in a point, and have no common line.

#pragma once

#include <optional>

#include "topology/arrangement/FaceGraph.h"

namespace ZEPH::topology {

// In tolerances: lines that cross at an angle of 6 degrees lie within the tolerance of each other for that long.
inline constexpr double kLongestCrossing = 10;

struct ShortContact {
    std::vector<uint32_t> nodes;           // of the common stretch
    uint32_t node = kNone;                 // that stands for them
    std::optional<uint32_t> endingLine{};  // 0 or 1, unless they cross
};

// `linesOn(edge)` tells as a pair of flags which of two lines run along an edge.
template <class LinesOn>
class ShortContactSearch {
public:
    ShortContactSearch(const FaceGraph& graph, double tolerance, LinesOn linesOn)
        : graph_(graph), tolerance_(tolerance), linesOn_(std::move(linesOn)) {}

    // Along an edge of both. None where they run together for longer, or leave on the side on which they came.
    std::optional<ShortContact> Find(uint32_t edge) {
        if (!AddLength(2 * edge)) return std::nullopt;
        const std::optional<Parting> end = PartingAfter(2 * edge), start = end ? PartingAfter(2 * edge + 1) : end;
        if (!start || (start->HasEnd() && end->HasEnd())) return std::nullopt;
        for (int line : {0, 1}) {
            if (IsFarFrom(start->sides[line], end->node) || IsFarFrom(end->sides[line], start->node))
                return std::nullopt;
        }
        if (!start->HasEnd() && !end->HasEnd()) {
            if (start->isFirst != end->isFirst) return std::nullopt;
            return ShortContact{std::move(nodes_), std::min(start->node, end->node)};
        }
        const Parting& last = start->HasEnd() ? *start : *end;
        return ShortContact{std::move(nodes_), last.node, last.sides[0] == kNone ? 0 : 1};
    }

private:
    // Where the lines leave each other, each along a side of its own, or one of them ends.
    struct Parting {
        uint32_t node;
        std::array<uint32_t, 2> sides{kNone, kNone};
        bool isFirst = false;  // the first line comes first, counterclockwise from the common stretch

        bool HasEnd() const { return sides[0] == kNone || sides[1] == kNone; }
    };

    std::optional<Parting> PartingAfter(uint32_t side) {
        for (;;) {
            Parting parting{graph_.Target(side)};
            nodes_.push_back(parting.node);
            const std::span<const uint32_t> star = graph_.Star(parting.node);
            const auto back = static_cast<size_t>(std::ranges::find(star, side ^ 1) - star.begin());
            uint32_t common = kNone;
            for (size_t i = 1; i < star.size(); ++i) {
                const uint32_t other = star[(back + i) % star.size()];
                const auto [first, second] = linesOn_(other >> 1);
                if (!first && !second) continue;
                if (parting.sides == std::array{kNone, kNone}) parting.isFirst = first;
                uint32_t& found = first && second ? common : parting.sides[second];
                if (std::exchange(found, other) != kNone) return std::nullopt;
            }
            const bool isParting = parting.sides != std::array{kNone, kNone};
            if (isParting != (common == kNone)) return std::nullopt;
            if (isParting) return parting;
            if (!AddLength(common)) return std::nullopt;
            side = common;
        }
    }

    bool AddLength(uint32_t side) {
        length_ += Distance(graph_.Points()[graph_.Origin(side)], graph_.Points()[graph_.Target(side)]);
        return kLongestCrossing * tolerance_ >= length_;
    }

    // Whether a node lies farther aside of the line along a side than noding draws it.
    bool IsFarFrom(uint32_t side, uint32_t node) const {
        constexpr double kWidestShift =
            4;  // tolerances: to vertices on either hand, and to those that this brings near
        if (side == kNone) return false;
        const GridPoint start = graph_.Points()[graph_.Origin(side)],
                        along = graph_.Points()[graph_.Target(side)] - start;
        const double area = Cross(along, graph_.Points()[node] - start), most = kWidestShift * tolerance_;
        return area * area > most * most * SquaredLength(along);
    }

    const FaceGraph& graph_;
    const double tolerance_;
    LinesOn linesOn_;
    double length_ = 0;  // of the common stretch
    std::vector<uint32_t> nodes_;
};

}  // namespace ZEPH::topology
