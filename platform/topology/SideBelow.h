// Finds the edge that lies straight below a point.

#pragma once

#include "platform/topology/Buckets.h"
#include "platform/topology/Net.h"
#include "platform/topology/Raster.h"

namespace ZEPH::topology {

class SideBelow {
public:
    // For about so many questions: a few are not worth a fine index.
    SideBelow(std::span<const GridPoint> points, std::span<const Edge> edges, size_t questions);

    // The side that faces up, or kNone. Edges for which `skip(edge)` holds are looked through. The
    // point is none of their nodes.
    template <class Skip>
    uint32_t operator()(GridPoint p, Skip&& skip) const {
        const int column = raster_.Column(p.x);
        uint32_t best = kNone;
        for (int row = raster_.Row(p.y); row >= 0; --row) {
            for (uint32_t e : cells_[raster_.CellAt(column, row)]) {
                if (IsBelow(e, p) && (best == kNone || (best != e && IsAbove(e, best))) && !skip(e)) best = e;
            }
            if (best != kNone && HeightAt(best, p.x) >= raster_.BottomOf(row)) break;
        }
        return best == kNone ? kNone : 2 * best + (points_[edges_[best].from].x < points_[edges_[best].to].x);
    }

private:
    struct Line {
        GridPoint left, right;
    };
    Line LineOf(uint32_t edge) const;
    bool IsBelow(uint32_t edge, GridPoint) const;       // just right of the point, past upright edges
    bool IsAbove(uint32_t edge, uint32_t other) const;
    double HeightAt(uint32_t edge, double x) const;

    std::span<const GridPoint> points_;
    std::span<const Edge> edges_;
    Raster raster_;
    Buckets cells_;
};

}  // namespace ZEPH::topology
