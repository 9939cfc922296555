/*
 * Applies a grid's shifts to blocks of positions in radians, while the grid itself is asked in
 * degrees. Forward adds the shift found at each point; Inverse searches for the point whose shift
 * leads to the one given. Points outside the grid become NaN in longitude and latitude. The grid
 * is shared and only read.
 */
#include <cmath>
#include <limits>
#include <numbers>

#include "projection/datum/DatumShifts.h"
#include "projection/datum/Grids.h"

namespace ZEPH::projection {

namespace {

constexpr double kDegree = std::numbers::pi / 180;
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

class GridShift final : public DatumShift {
public:
    explicit GridShift(std::shared_ptr<const Grid> grid) : grid_(std::move(grid)) {}

    void Forward(PositionBlock& block, size_t count) const override {
        for (size_t i = 0; i < count; ++i) {
            const Grid::Values shift = grid_->At(block.longitude[i] / kDegree, block.latitude[i] / kDegree);
            block.longitude[i] += shift[0] * kDegree;
            block.latitude[i] += shift[1] * kDegree;
            if (grid_->Components() > 2) block.height[i] += shift[2];
        }
    }

    // Repeated until the shift at the point found leads to the point given. On the way the search may step over
    // the grid's edge.
    void Inverse(PositionBlock& block, size_t count) const override {
        // In degrees; 1e-13 is about a hundredth of a micrometre on the ground.
        constexpr double kMargin = 0.01, kClose = 1e-13;
        for (size_t i = 0; i < count; ++i) {
            const double toX = block.longitude[i] / kDegree, toY = block.latitude[i] / kDegree;
            double x = toX, y = toY, change = 1;
            Grid::Values shift;
            // With a shift of 0.002 everywhere and 10 given, the first step moves x to 9.998 and
            // the second changes nothing. A NaN ends the loop too, as it is not greater than
            // kClose.
            for (int step = 0; step < 20 && change > kClose; ++step) {
                shift = grid_->At(x, y, kMargin);
                change = std::abs(toX - shift[0] - x) + std::abs(toY - shift[1] - y);
                x = toX - shift[0];
                y = toY - shift[1];
            }
            // Asked again without the margin, so that a point which the search left outside the
            // edge is not passed off as a result.
            const bool inside = !std::isnan(grid_->At(x, y)[0]);
            block.longitude[i] = inside ? x * kDegree : kNaN;
            block.latitude[i] = inside ? y * kDegree : kNaN;
            if (grid_->Components() > 2) block.height[i] -= shift[2];
        }
    }

private:
    std::shared_ptr<const Grid> grid_;
};

}  // namespace

std::shared_ptr<const DatumShift> MakeGridShift(std::shared_ptr<const Grid> grid) {
    return std::make_shared<GridShift>(std::move(grid));
}

}  // namespace ZEPH::projection
