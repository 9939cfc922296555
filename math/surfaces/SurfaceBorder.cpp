#include "math/surfaces/SurfaceBorder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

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

// Sides joined end to end. Where rings touch, the way goes on round the same piece of the surface, and each loop that it
// closes becomes a ring.
class RingBuilder {
public:
    explicit RingBuilder(const std::vector<Side>& sides) : sides_(sides), isTaken_(sides.size()) {}

    // False when the sides do not close.
    bool Run(PolycurveData& rings) {
        std::vector<size_t> way;
        for (size_t first = 0; first < sides_.size(); ++first) {
            for (size_t side = first; side < sides_.size() && !isTaken_[side]; side = Next(way, side, rings)) {
                isTaken_[side] = true;
                way.push_back(side);
            }
            if (!way.empty()) return false;
        }
        return true;
    }

private:
    // The side to go on with; the first end of the way that it comes back to closes a ring.
    size_t Next(std::vector<size_t>& way, size_t last, PolycurveData& rings) const {
        const WKSPoint& at = sides_[last].to;
        const auto leaving = std::ranges::equal_range(sides_, at, LexicographicLess, &Side::Start);
        const auto indexOf = [&](auto side) { return static_cast<size_t>(side - sides_.begin()); };
        if (leaving.size() > 1 || (leaving.size() == 1 && isTaken_[indexOf(leaving.begin())])) {
            const auto closes = [&](size_t side) { return sides_[side].Start() == at; };
            const auto loop = std::ranges::find_if(way, closes);
            if (loop != way.end()) {
                rings.StartPart();
                for (auto side = loop; side != way.end(); ++side) {
                    rings.Add(sides_[*side].Start(), {.z = sides_[*side].from.z});
                }
                rings.ClosePart();
                way.erase(loop, way.end());
            }
        }
        // The surface lies to the right: the next side is the first one counter-clockwise from the last.
        const WKSPoint back = sides_[last].Start() - at;
        size_t next = sides_.size();
        double leastTurn = 0;
        for (auto side = leaving.begin(); side != leaving.end(); ++side) {
            if (isTaken_[indexOf(side)]) continue;
            const WKSPoint ahead = side->to - at;
            double turn = std::atan2(Cross(back, ahead), Dot(back, ahead));
            if (turn <= 0) turn += 2 * std::numbers::pi;
            if (next != sides_.size() && turn >= leastTurn) continue;
            next = indexOf(side);
            leastTurn = turn;
        }
        return next;
    }

    const std::vector<Side>& sides_;
    std::vector<bool> isTaken_;
};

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
    PolycurveData rings{.attributes = kVertexZ, .areas = true};
    if (!RingBuilder(border).Run(rings)) return std::nullopt;
    return rings;
}

}  // namespace ZEPH
