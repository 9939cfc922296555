#include "math/polycurves/KeptVertices.h"

#include <algorithm>

#include "math/base/Points.h"

namespace ZEPH {

namespace {

struct Farthest {
    uint32_t vertex = 0;  // 0: none has an offset
    double squaredOffset = 0;
};

}  // namespace

// Of the vertices between two, the one farthest from the line that joins these. All offsets are compared times the
// length of the line, so that the loop does not divide.
static Farthest FarthestBetween(std::span<const WKSPoint> chain, uint32_t first, uint32_t last) {
    const WKSPoint a = chain[first], along = chain[last] - a;
    const double squaredLength = SquaredLength(along);
    // Without a length there is only the distance from the point.
    const double scale = squaredLength > 0 ? squaredLength : 1;
    double greatest = 0;
    uint32_t farthest = 0;
    for (uint32_t i = first + 1; i < last; ++i) {
        const WKSPoint to = chain[i] - a;
        const double advance = Dot(to, along);
        double scaled;
        if (advance <= 0) {
            scaled = SquaredLength(to) * scale;
        } else if (advance >= squaredLength) {
            scaled = SquaredLength(to - along) * scale;
        } else {
            const double side = Cross(along, to);
            scaled = side * side;
        }
        if (scaled > greatest) {
            greatest = scaled;
            farthest = i;
        }
    }
    return {farthest, greatest / scale};
}

// These vertices, in order, and as many between them as it takes.
static std::vector<uint32_t> KeepThrough(std::span<const WKSPoint> chain, std::span<const uint32_t> stops,
                                         double maxOffset) {
    const double limit = maxOffset > 0 ? maxOffset * maxOffset : 0;
    std::vector<uint32_t> kept{stops.front()}, ahead(stops.rbegin(), stops.rend() - 1);
    while (!ahead.empty()) {
        const Farthest found = FarthestBetween(chain, kept.back(), ahead.back());
        if (found.squaredOffset > limit) {
            ahead.push_back(found.vertex);
        } else {
            kept.push_back(ahead.back());
            ahead.pop_back();
        }
    }
    return kept;
}

std::vector<uint32_t> KeptVertices(std::span<const WKSPoint> chain, double maxOffset) {
    if (chain.size() < 2) return {};
    const auto last = static_cast<uint32_t>(chain.size() - 1);
    if (chain.front() != chain.back()) return KeepThrough(chain, std::vector<uint32_t>{0, last}, maxOffset);

    const uint32_t opposite = FarthestBetween(chain, 0, last).vertex;
    if (opposite == 0) return {};
    auto kept = KeepThrough(chain, std::vector<uint32_t>{0, opposite, last}, maxOffset);
    if (kept.size() > 3) return kept;
    // There and back is no ring. The vertex farthest from that line makes a triangle.
    const Farthest there = FarthestBetween(chain, 0, opposite), back = FarthestBetween(chain, opposite, last);
    if (there.squaredOffset > back.squaredOffset) kept.insert(kept.begin() + 1, there.vertex);
    else if (back.squaredOffset > 0) kept.insert(kept.begin() + 2, back.vertex);
    return kept;
}

}  // namespace ZEPH
