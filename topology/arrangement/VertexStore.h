// The vertices of one job, clustered by a hashed grid. No two of them lie within the tolerance of each other: a point
// that comes too near to a stored vertex becomes that vertex.

#pragma once

#include "topology/base/Grid.h"
#include "topology/base/Records.h"

namespace ZEPH::topology {

class VertexStore {
public:
    // Adding more than `most` vertices throws kTooManyNodes.
    void Reset(double tolerance, size_t expected, uint32_t most = kNone);

    // The nearest vertex within the tolerance (the older one on a tie), else a new one.
    uint32_t Add(GridPoint);

    // The same for many points in a row, which hides the memory's delay. `out` has room for all.
    void Add(std::span<const GridPoint>, uint32_t* out);

    // Takes back all but so many of the first vertices.
    void Shrink(size_t size);

    size_t Size() const { return points_.size(); }
    double Tolerance() const { return tolerance_; }
    GridPoint operator[](uint32_t vertex) const { return points_[vertex]; }

private:
    // Vertices hang in chains by square cells. A cell is wide beside the tolerance, so that nearly
    // always one chain has the answer; it shrinks where vertices turn out to lie close together.
    struct Slot {
        uint32_t tag, first;
    };
    struct Cell {
        GridPoint centre;  // counted in cells
        uint64_t hash;
        double dx, dy;  // the point's position, seen from the centre
    };

    Cell CellOf(GridPoint) const;
    static uint64_t Hash(GridPoint centre);
    Slot& SlotOf(uint64_t hash);
    uint32_t Add(GridPoint, const Cell&);
    int Look(const Slot&, GridPoint, uint32_t& nearest, double& distance2) const;
    void LookAside(GridPoint, const Cell&, uint32_t& nearest, double& distance2);
    void Rebuild(size_t slots);

    double tolerance_ = 0, reach2_ = 0;
    double width_ = 0, perWidth_ = 0, edge_ = 0;  // of a cell; beyond `edge_` a neighbour counts too
    std::vector<GridPoint> points_;
    std::vector<uint32_t> next_;
    std::vector<Slot> slots_;
    uint32_t most_ = kNone;
    int shift_ = 0;
    size_t used_ = 0;
};

}  // namespace ZEPH::topology
