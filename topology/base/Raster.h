// Nearly square cells over a box.

#pragma once

#include "topology/base/Box.h"

namespace ZEPH::topology {

// Cells are numbered row by row from the lower left and fill the box to its edges. A point outside
// counts to the nearest border cell.
class Raster {
public:
    // About so many cells, none of them much narrower than `narrowest`.
    Raster(const Box& box, double cells, double narrowest) : box_(box) {
        const double width = box.x1 - box.x0, height = box.y1 - box.y0;
        // A flat box has no area, so the second term sets the size: 1000 by 0 with 10 cells gives
        // 100, thus ten columns in one row. A box that is a single point needs `narrowest` above
        // zero to divide by.
        const double size = std::max({std::sqrt(width * height / cells), std::max(width, height) / cells, narrowest});
        columns_ = static_cast<int>(std::max(width / size + 0.5, 1.0));
        rows_ = static_cast<int>(std::max(height / size + 0.5, 1.0));
        width_ = width / columns_;
        height_ = height / rows_;
        // Without width, every x falls into column 0.
        perWidth_ = width_ > 0 ? 1 / width_ : 0;
        perHeight_ = height_ > 0 ? 1 / height_ : 0;
    }

    size_t Cells() const { return static_cast<size_t>(rows_) * columns_; }
    size_t CellOf(GridPoint p) const { return CellAt(Column(p.x), Row(p.y)); }
    Box BoxOf(size_t cell) const {
        const auto column = static_cast<int>(cell % columns_), row = static_cast<int>(cell / columns_);
        return {LeftOf(column), BottomOf(row), LeftOf(column + 1), BottomOf(row + 1)};
    }

    // Each cell, once, that comes within the margin of the line between two points, and perhaps a few more.
    template <class Visit>
    void ForEachCell(GridPoint a, GridPoint b, double margin, Visit&& visit) const {
        const Box box = Box::Round(a, b, margin);
        const int left = Column(box.x0), right = Column(box.x1), bottom = Row(box.y0), top = Row(box.y1);
        // Level lines have no slope, and in a single row or column there is little to save.
        const bool isSlanted = left < right && bottom < top && a.y != b.y;
        // The clipping below takes `a` as the lower end.
        if (isSlanted && a.y > b.y) std::swap(a, b);
        for (int row = bottom; row <= top; ++row) {
            int first = left, last = right;
            if (isSlanted) {
                // From (0, 0) to (20, 10) the slope is 2. With margin 1, the row from 4 to 6 takes
                // the line from y 3 to 7, so x 6 to 14, and 4 more aside make it 2 to 18.
                const double slope = (b.x - a.x) / (b.y - a.y), aside = margin * (2 + std::fabs(slope));
                const double from = a.x + (std::max(a.y, BottomOf(row) - margin) - a.y) * slope;
                const double to = a.x + (std::min(b.y, BottomOf(row + 1) + margin) - a.y) * slope;
                first = std::max(left, Column(std::min(from, to) - aside));
                last = std::min(right, Column(std::max(from, to) + aside));
            }
            for (int column = first; column <= last; ++column) visit(CellAt(column, row));
        }
    }

private:
    // Limited before the cast, which is undefined for doubles beyond int. The far border, 5.0 of 5
    // columns, goes to column 4.
    static int Clamp(double v, int count) { return static_cast<int>(std::min(std::max(0.0, v), count - 1.0)); }
    int Column(double x) const { return Clamp((x - box_.x0) * perWidth_, columns_); }
    int Row(double y) const { return Clamp((y - box_.y0) * perHeight_, rows_); }
    size_t CellAt(int column, int row) const { return static_cast<size_t>(row) * columns_ + column; }

    // Neighbours have their common boundary from the same formula, so that no point lies between them.
    double LeftOf(int column) const { return column < columns_ ? box_.x0 + column * width_ : box_.x1; }
    double BottomOf(int row) const { return row < rows_ ? box_.y0 + row * height_ : box_.y1; }

    Box box_;
    int columns_, rows_;
    double width_, height_, perWidth_, perHeight_;
};

}  // namespace ZEPH::topology
