#include "math/surfaces/SurfaceBorder.h"

#include <algorithm>

#include "math/base/Points.h"

namespace ZEPH {

namespace {

struct Side {
    WKSPointZ from;
    WKSPoint to;

    WKSPoint Start() const { return {from.x, from.y}; }
};

bool operator<(const Side& a, const Side& b) {
    if (a.Start() != b.Start()) return LexicographicLess(a.Start(), b.Start());
    return LexicographicLess(a.to, b.to);
}

}  // namespace

std::optional<PolycurveData> BorderOf(std::span<const TriangleZ> triangles) {
    std::vector<Side> sides;
    sides.reserve(3 * triangles.size());
    for (const auto& [corners] : triangles) {
        const auto flat = [&](int i) { return WKSPoint{corners[i].x, corners[i].y}; };
        const int turn = Orientation(flat(0), flat(1), flat(2));
        if (turn == 0) continue;
        for (int i = 0; i < 3; ++i) {
            const int next = (i + 1) % 3;
            sides.push_back(turn < 0 ? Side{corners[i], flat(next)} : Side{corners[next], flat(i)});
        }
    }
    std::ranges::sort(sides, std::less<>());
    std::vector<Side> border;
    for (const Side& side : sides) {
        const Side opposite{{side.to.x, side.to.y, 0}, side.Start()};
        if (!std::binary_search(sides.begin(), sides.end(), opposite)) border.push_back(side);
    }
    const auto sameStart = [](const Side& a, const Side& b) { return a.Start() == b.Start(); };
    if (std::ranges::adjacent_find(border, sameStart) != border.end()) return std::nullopt;

    PolycurveData rings{.attributes = kVertexZ, .areas = true};
    std::vector<bool> isTaken(border.size());
    for (size_t first = 0; first < border.size(); ++first) {
        if (isTaken[first]) continue;
        rings.StartPart();
        for (size_t i = first; !isTaken[i];) {
            isTaken[i] = true;
            rings.Add(border[i].Start(), {.z = border[i].from.z});
            const auto next = std::ranges::lower_bound(border, border[i].to, LexicographicLess, &Side::Start);
            if (next == border.end() || next->Start() != border[i].to) return std::nullopt;
            i = static_cast<size_t>(next - border.begin());
        }
        rings.ClosePart();
    }
    return rings;
}

}  // namespace ZEPH
