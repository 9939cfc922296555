#include "math/search/AreaRaster.h"

#include <algorithm>
#include <cmath>

namespace ZEPH {

AreaRaster::AreaRaster(const IndexedShape& areas, const Tolerances& tolerances) : reach_(tolerances.XYInForceOr(0)) {
    // What the cells are measured by is what they cover, also where the tolerance is far wider than the areas.
    const WKSEnvelope box = Expanded(areas.tree.Root().box, 2 * reach_);
    const double wanted = std::clamp(4.0 * static_cast<double>(areas.view.points.size()), 1024.0, double{kMostCells});
    // Long and thin areas get square cells too, and none is so small that the rounding of coordinates shows in it.
    const double largest = std::max({-box.xMin, box.xMax, -box.yMin, box.yMax});
    const double side = std::max({std::sqrt(Area(box) / wanted), MaxDimension(box) / wanted, 1e-9 * largest});
    const bool hasGaps = std::ranges::any_of(areas.view.points, [](const WKSPoint& p) { return IsEmpty(p); });
    if (hasGaps || !std::isfinite(side) || !std::isfinite(1 / side)) {
        reach_ = std::numeric_limits<double>::quiet_NaN();  // no question is within it
        return;
    }
    // Rounding must not carry a segment into a cell that does not know of it.
    margin_ = reach_ + 1e-6 * side;
    extent_ = Expanded(box, 2 * margin_);
    cellsPerUnit_ = 1 / side;
    columns_ = static_cast<int32_t>(Width(extent_) * cellsPerUnit_) + 1;
    rows_ = static_cast<int32_t>(Height(extent_) * cellsPerUnit_) + 1;
    cells_.resize(static_cast<size_t>(columns_) * static_cast<size_t>(rows_));

    for (const PolySegment& segment : Segments(areas.view)) {
        if (segment.IsLine()) MarkLine(segment.from, segment.to);
        else Mark(VisitCore(segment, tolerances, [](const auto& core) { return core.Envelope(); }));
    }
    if (areas.kind != IndexedShape::Kind::Areas) return;
    // No boundary lies between neighbours without a mark: one question answers for all of them.
    for (int32_t row = 0; row < rows_; ++row) {
        Cell* const cells = &cells_[static_cast<size_t>(row) * static_cast<size_t>(columns_)];
        for (int32_t column = 0; column < columns_; ++column) {
            if (cells[column] == Cell::Unknown) continue;
            if (column > 0 && cells[column - 1] != Cell::Unknown) {
                cells[column] = cells[column - 1];
                continue;
            }
            const WKSPoint center{extent_.xMin + (column + 0.5) * side, extent_.yMin + (row + 0.5) * side};
            if (Locate(areas, center, tolerances) == Location::Interior) cells[column] = Cell::Interior;
        }
    }
}

void AreaRaster::Mark(const WKSEnvelope& box) {
    const int32_t left = CellOf((box.xMin - margin_ - extent_.xMin) * cellsPerUnit_, columns_);
    const int32_t right = CellOf((box.xMax + margin_ - extent_.xMin) * cellsPerUnit_, columns_);
    const int32_t top = CellOf((box.yMax + margin_ - extent_.yMin) * cellsPerUnit_, rows_);
    for (int32_t row = CellOf((box.yMin - margin_ - extent_.yMin) * cellsPerUnit_, rows_); row <= top; ++row) {
        Cell* const cells = &cells_[static_cast<size_t>(row) * static_cast<size_t>(columns_)];
        std::fill(cells + left, cells + right + 1, Cell::Unknown);
    }
}

AreaRaster::Cell AreaRaster::Of(const WKSEnvelope& box, double tolerance) const {
    if (!(tolerance <= reach_)) return Cell::Unknown;
    if (!Intersects(extent_, box)) return Cell::Exterior;
    // What sticks out of the grid lies outside.
    const bool sticksOut = !Contains(extent_, box);
    const int32_t left = CellOf((box.xMin - extent_.xMin) * cellsPerUnit_, columns_);
    const int32_t right = CellOf((box.xMax - extent_.xMin) * cellsPerUnit_, columns_);
    const int32_t top = CellOf((box.yMax - extent_.yMin) * cellsPerUnit_, rows_);
    int32_t row = CellOf((box.yMin - extent_.yMin) * cellsPerUnit_, rows_);
    const auto cellAt = [&](int32_t column) {
        return cells_[static_cast<size_t>(row) * static_cast<size_t>(columns_) + static_cast<size_t>(column)];
    };
    const Cell common = sticksOut ? Cell::Exterior : cellAt(left);
    for (; row <= top; ++row) {
        for (int32_t column = left; column <= right; ++column) {
            if (cellAt(column) != common) return Cell::Unknown;
        }
    }
    return common;
}

void AreaRaster::MarkLine(const WKSPoint& from, const WKSPoint& to) {
    const WKSEnvelope box = EnvelopeOf(from, to);
    const double side = 1 / cellsPerUnit_;
    if (Height(box) <= side || Width(box) <= side) return Mark(box);
    // Slice by slice, each as high as a row.
    const double slope = (to.x - from.x) / (to.y - from.y);
    const double slices = std::ceil(Height(box) * cellsPerUnit_);
    for (double slice = 0; slice < slices; ++slice) {
        const double low = box.yMin + slice * side, high = std::min(low + side, box.yMax);
        const double x0 = from.x + (low - from.y) * slope, x1 = from.x + (high - from.y) * slope;
        Mark({std::min(x0, x1), low, std::max(x0, x1), high});
    }
}

}  // namespace ZEPH
