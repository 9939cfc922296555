// A grid of cells over areas, each wholly inside, wholly outside, or in need of a closer look: it answers for most points
// without looking at a single segment. Lines have no inside.

#pragma once

#include <algorithm>

#include "math/search/IndexedShape.h"

namespace ZEPH {

class AreaRaster {
public:
    static constexpr size_t kMostCells = 1 << 18;

    // Good for questions within this tolerance, or a smaller one. Areas that no cells fit can tell nothing: those that are
    // a single place, reach to infinity, or have a vertex without coordinates.
    AreaRaster(const IndexedShape& areas, const Tolerances& tolerances);

    // Never the boundary; nothing where only the segments can tell.
    enum class Cell : uint8_t { Exterior, Interior, Unknown };
    Cell At(const WKSPoint& p, double tolerance) const {
        const double column = (p.x - extent_.xMin) * cellsPerUnit_, row = (p.y - extent_.yMin) * cellsPerUnit_;
        if (!(tolerance <= reach_)) return Cell::Unknown;
        if (!(column >= 0 && column < columns_ && row >= 0 && row < rows_)) return Cell::Exterior;
        return cells_[static_cast<size_t>(row) * static_cast<size_t>(columns_) + static_cast<size_t>(column)];
    }

    // Of a whole box: what all of its cells are.
    Cell Of(const WKSEnvelope& box, double tolerance) const;

    size_t BytesInUse() const { return cells_.capacity(); }

private:
    static int32_t CellOf(double cells, int32_t count) {
        return static_cast<int32_t>(std::min(std::max(0.0, cells), count - 1.0));  // the first one for NaN
    }
    void Mark(const WKSEnvelope& box);
    void MarkLine(const WKSPoint& from, const WKSPoint& to);

    WKSEnvelope extent_{};
    double cellsPerUnit_ = 0, reach_, margin_ = 0;
    int32_t columns_ = 0, rows_ = 0;
    std::vector<Cell> cells_;
};

}  // namespace ZEPH
