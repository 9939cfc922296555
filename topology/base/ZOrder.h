// Puts what lies near each other near each other in a row.

#pragma once

#include <numeric>

#include "topology/base/Box.h"

namespace ZEPH::topology {

// The point's index along a Z-order curve: near points mostly have near numbers.
inline uint64_t MortonOf(GridPoint p, const Box& field) {
    auto spread = [](double share) {
        auto bits = static_cast<uint64_t>(share * 0xFFFFFFFF);
        bits = (bits | bits << 16) & 0x0000FFFF0000FFFF;
        bits = (bits | bits << 8) & 0x00FF00FF00FF00FF;
        bits = (bits | bits << 4) & 0x0F0F0F0F0F0F0F0F;
        bits = (bits | bits << 2) & 0x3333333333333333;
        return (bits | bits << 1) & 0x5555555555555555;
    };
    return spread((p.x - field.x0) / (field.x1 - field.x0)) | spread((p.y - field.y0) / (field.y1 - field.y0)) << 1;
}

// The numbers of the points in the order in which that curve passes them.
inline std::vector<uint32_t> ZOrderOf(std::span<const GridPoint> points) {
    const Box field = Box::Round(points, 1);
    std::vector<uint64_t> positions;
    for (GridPoint p : points) positions.push_back(MortonOf(p, field));
    std::vector<uint32_t> order(points.size());
    std::iota(order.begin(), order.end(), 0u);
    std::ranges::stable_sort(order, {}, [&](uint32_t i) { return positions[i]; });
    return order;
}

}  // namespace ZEPH::topology
