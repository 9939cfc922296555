// Finds the edge that lies straight below a point.

#pragma once

#include "platform/topology/Net.h"

namespace ZEPH::topology {

class SideBelow {
public:
    SideBelow(std::span<const GridPoint> points, std::span<const Edge> edges);

    // The side that faces up, or kNone. Edges for which `skip(edge)` holds are looked through. The
    // point is none of their nodes.
    template <class Skip>
    uint32_t operator()(GridPoint p, Skip&& skip) const {
        const int column = Column(p.x);
        uint32_t best = kNone;
        for (int row = Row(p.y); row >= 0; --row) {
            const size_t cell = static_cast<size_t>(column) * side_ + row;
            for (uint32_t i = starts_[cell]; i < starts_[cell + 1]; ++i) {
                const uint32_t e = items_[i];
                if (IsBelow(e, p) && (best == kNone || (best != e && IsAbove(e, best))) && !skip(e)) best = e;
            }
            if (best != kNone && HeightAt(best, p.x) >= corner_.y + row / perHeight_) break;
        }
        return best == kNone ? kNone : 2 * best + (points_[edges_[best].from].x < points_[edges_[best].to].x);
    }

private:
    struct Line { GridPoint left, right; uint32_t leftNode, rightNode; };
    Line LineOf(uint32_t edge) const;
    bool IsBelow(uint32_t edge, GridPoint) const;       // just right of the point, where upright edges are out of the way
    bool IsAbove(uint32_t edge, uint32_t other) const;
    double HeightAt(uint32_t edge, double x) const;
    int Column(double x) const { return Clamp((x - corner_.x) * perWidth_); }
    int Row(double y) const { return Clamp((y - corner_.y) * perHeight_); }
    int Clamp(double v) const { return static_cast<int>(std::clamp(v, 0.0, side_ - 1.0)); }
    template <class Visit> void ForEachCell(uint32_t edge, Visit&&) const;

    std::span<const GridPoint> points_;
    std::span<const Edge> edges_;
    GridPoint corner_{};
    int side_ = 1;
    double perWidth_ = 0, perHeight_ = 0;
    std::vector<uint32_t> starts_, items_;      // by column, then row
};

}  // namespace ZEPH::topology
