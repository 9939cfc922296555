// Traces the rings round faces with the same label. Keeps its memory from one use to the next.

#pragma once

#include "math/search/UnionFind.h"
#include "topology/arrangement/ShapeBuilder.h"

namespace ZEPH::topology {

class RingTracer {
public:
    // One label for each face; 0 leaves a face out. Neighbours with the same label become one.
    void Trace(const FaceGraph&, std::span<const uint32_t> labels, ShapeBuilder&);

private:
    struct Ring {
        uint32_t region, label;
        uint32_t first, count;  // in sides_
        bool hole;
    };
    enum Boundary : uint8_t { kInside, kBoundary, kTraced };

    void FindBoundaries(std::span<const uint32_t> labels);
    void Follow(uint32_t start);
    void Add(std::span<const uint32_t> ring);
    void SortByRegion();
    GridPoint PointAt(uint32_t side) const { return graph_->Points()[graph_->Origin(side)]; }

    const FaceGraph* graph_ = nullptr;
    UnionFind regions_;
    std::vector<Boundary> boundaries_;         // by side
    std::vector<uint32_t> path_, positionOf_;  // sides being followed, and where in them a node is
    std::vector<uint32_t> sides_;              // of all rings
    std::vector<Ring> rings_;
};

}  // namespace ZEPH::topology
