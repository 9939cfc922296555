// Finds the nodes beside a line, however unevenly they lie: a cell that holds many has a raster of its own.

#pragma once

#include <memory>

#include "topology/base/Buckets.h"
#include "topology/base/Raster.h"

namespace ZEPH::topology {

class NodeIndex {
public:
    // Of some of the points, which are all different.
    NodeIndex(std::span<const GridPoint> points, std::span<const uint32_t> nodes)
        : box_(BoxOf(points, nodes)), raster_(box_, static_cast<double>(nodes.size()), 1), finer_(raster_.Cells()) {
        cells_.Fill(raster_.Cells(), [&](auto put) {
            for (uint32_t node : nodes) put(raster_.CellOf(points[node]), node);
        });
        for (size_t cell = 0; cell < raster_.Cells(); ++cell) {
            if (cells_[cell].size() > kMostInCell) finer_[cell] = std::make_unique<NodeIndex>(points, cells_[cell]);
        }
    }

    // Each node within the margin of the line between two points, and some more.
    template <class Visit>
    void ForEachNear(GridPoint a, GridPoint b, double margin, Visit&& visit) const {
        if (!box_.Meets(Box::Round(a, b, margin))) return;
        raster_.ForEachCell(a, b, margin, [&](size_t cell) {
            if (cells_[cell].size() > kMostInCell) return finer_[cell]->ForEachNear(a, b, margin, visit);
            for (uint32_t node : cells_[cell]) visit(node);
        });
    }

private:
    static constexpr size_t kMostInCell = 32;

    static Box BoxOf(std::span<const GridPoint> points, std::span<const uint32_t> nodes) {
        Box box = Box::Empty();
        for (uint32_t node : nodes) box.Add(Box::Round(points[node], points[node], 0));
        return box;
    }

    Box box_;
    Raster raster_;
    Buckets cells_;
    std::vector<std::unique_ptr<NodeIndex>> finer_;  // by cell
};

}  // namespace ZEPH::topology
