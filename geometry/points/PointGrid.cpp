#include "geometry/points/PointGrid.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ZEPH {

static constexpr double kPointsPerCell = 4;
static constexpr double kMostCells = 2000;  // in one direction

// Points beside the grid belong to its outermost cells.
static int32_t CellAt(double distance, double cellSize, int32_t count) {
    const double cell = distance / cellSize;
    return cell > 0 ? static_cast<int32_t>(std::min(cell, count - 1.0)) : 0;
}
int32_t PointGrid::Column(double x) const { return CellAt(x - extent_.xMin, cellSize_, columns_); }
int32_t PointGrid::Row(double y) const { return CellAt(y - extent_.yMin, cellSize_, rows_); }

PointGrid::PointGrid(std::span<const WKSPoint> points) : extent_(EnvelopeOf(points)) {
    const double width = Width(extent_), height = Height(extent_), longer = std::max(width, height);
    const double cells = static_cast<double>(points.size()) / kPointsPerCell;
    // The area tells how large cells must be, but not for points along a line.
    cellSize_ = std::max({std::sqrt(width * height / cells), longer / cells, longer / kMostCells});
    const bool isUsable = cellSize_ > 0 && std::isfinite(cellSize_);
    columns_ = isUsable ? 1 + static_cast<int32_t>(width / cellSize_) : 1;
    rows_ = isUsable ? 1 + static_cast<int32_t>(height / cellSize_) : 1;

    // Counting first tells where each cell begins.
    starts_.resize(static_cast<size_t>(columns_) * static_cast<size_t>(rows_) + 1);
    const auto cellOf = [&](const WKSPoint& p) { return static_cast<size_t>(Row(p.y)) * columns_ + Column(p.x); };
    for (const WKSPoint& p : points) {
        if (!IsEmpty(p)) ++starts_[cellOf(p) + 1];
    }
    for (size_t i = 1; i < starts_.size(); ++i) starts_[i] += starts_[i - 1];
    members_.resize(static_cast<size_t>(starts_.back()));
    std::vector<int32_t> next(starts_.begin(), starts_.end() - 1);
    for (size_t i = 0; i < points.size(); ++i) {
        if (!IsEmpty(points[i])) members_[next[cellOf(points[i])]++] = static_cast<int32_t>(i);
    }
}

std::vector<int32_t> PointGrid::Within(const WKSEnvelope& window, std::span<const WKSPoint> points) const {
    std::vector<int32_t> found;
    if (!Intersects(window, extent_)) return found;
    for (int32_t row = Row(window.yMin); row <= Row(window.yMax); ++row) {
        const size_t first = static_cast<size_t>(row) * columns_;
        const int32_t begin = starts_[first + Column(window.xMin)], end = starts_[first + Column(window.xMax) + 1];
        for (int32_t i = begin; i < end; ++i) {
            if (Contains(window, points[members_[i]])) found.push_back(members_[i]);
        }
    }
    std::ranges::sort(found);
    return found;
}

// In rings of cells round the point, or round the nearest cell. Beyond a ring, everything is as many cells away as were passed
// on the way to it, and as far as the point lies outside.
std::optional<size_t> PointGrid::Nearest(const WKSPoint& p, std::span<const WKSPoint> points) const {
    std::optional<size_t> nearest;
    double least = std::numeric_limits<double>::max();
    const auto lookAt = [&](int32_t row, int32_t firstColumn, int32_t lastColumn) {
        const size_t first = static_cast<size_t>(row) * columns_;
        for (int32_t i = starts_[first + firstColumn]; i < starts_[first + lastColumn + 1]; ++i) {
            const auto member = static_cast<size_t>(members_[i]);
            const double squared = SquaredDistance(p, points[member]);
            if (squared < least || (squared == least && member > nearest)) {
                nearest = member;
                least = squared;
            }
        }
    };
    const int32_t column = Column(p.x), row = Row(p.y), farthest = std::max(columns_, rows_);
    const double east = std::fmax(0, std::fmax(extent_.xMin - p.x, p.x - extent_.xMax)),
                 north = std::fmax(0, std::fmax(extent_.yMin - p.y, p.y - extent_.yMax));
    for (int32_t ring = 0; ring < farthest; ++ring) {
        const double passed = 0.999 * (ring - 1) * cellSize_;  // rounding may have put a point into the next cell
        const double beyond = std::fmin(std::hypot(east + passed, north), std::hypot(east, north + passed));
        if (ring > 1 && least < beyond * beyond) break;
        const int32_t first = column - ring, last = column + ring;
        for (int32_t r = std::max(0, row - ring); r <= std::min(rows_ - 1, row + ring); ++r) {
            if (std::abs(r - row) == ring) {
                lookAt(r, std::max(0, first), std::min(columns_ - 1, last));
                continue;
            }
            if (first >= 0) lookAt(r, first, first);
            if (last < columns_) lookAt(r, last, last);
        }
    }
    return nearest;
}

}  // namespace ZEPH
