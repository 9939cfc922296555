// Finds the points within a rectangle, or the nearest one, without looking at all of them.

#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "math/base/Envelopes.h"

namespace ZEPH {

// Square cells of a grid over all points. It knows the points by their indexes only: whoever asks brings them again.
class PointGrid {
public:
    explicit PointGrid(std::span<const WKSPoint> points);

    std::vector<int32_t> Within(const WKSEnvelope& window, std::span<const WKSPoint> points) const;  // ascending
    std::optional<size_t> Nearest(const WKSPoint& p, std::span<const WKSPoint> points) const;  // the last of several

private:
    int32_t Column(double x) const;
    int32_t Row(double y) const;

    WKSEnvelope extent_;
    double cellSize_;
    int32_t columns_, rows_;
    std::vector<int32_t> starts_;  // by cells, row by row: where the cell's points begin in `members_`
    std::vector<int32_t> members_;
};

}  // namespace ZEPH
