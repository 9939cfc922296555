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

// The same order as LexicographicLess, without a place for NaN.
bool IsBefore(const WKSPoint& a, const WKSPoint& b) { return a.x != b.x ? a.x < b.x : a.y < b.y; }

// Sides that belong to one triangle only, by their start. Nothing when two triangles lie on the same side of one.
std::optional<std::vector<Side>> OuterSides(std::span<const TriangleZ> triangles) {
    struct Directed {
        WKSPoint low, high;  // its ends, in their order
        double z;            // where it starts
        bool isForward;
    };
    std::vector<Directed> sides;
    sides.reserve(3 * triangles.size());
    for (const auto& [corners] : triangles) {
        const auto flat = [&](int i) { return WKSPoint{corners[i].x, corners[i].y}; };
        const int turn = Orientation(flat(0), flat(1), flat(2));
        if (turn == 0) continue;
        for (int i = 0; i < 3; ++i) {
            const int next = (i + 1) % 3, from = turn < 0 ? i : next, to = turn < 0 ? next : i;
            const bool isForward = IsBefore(flat(from), flat(to));
            sides.push_back({flat(isForward ? from : to), flat(isForward ? to : from), corners[from].z, isForward});
        }
    }
    std::ranges::sort(sides, [](const Directed& a, const Directed& b) {
        return a.low != b.low ? IsBefore(a.low, b.low) : IsBefore(a.high, b.high);
    });
    std::vector<Side> outer;
    for (size_t i = 0; i < sides.size(); ++i) {
        const Directed& side = sides[i];
        const auto isSame = [&](size_t k) {
            return k < sides.size() && sides[k].low == side.low && sides[k].high == side.high;
        };
        if (isSame(i + 1)) {
            if (isSame(i + 2) || sides[i + 1].isForward == side.isForward) return std::nullopt;
            ++i;
            continue;
        }
        const WKSPoint& start = side.isForward ? side.low : side.high;
        outer.push_back({{start.x, start.y, side.z}, side.isForward ? side.high : side.low});
    }
    std::ranges::sort(outer, IsBefore, &Side::Start);
    return outer;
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
        const auto leaving = std::ranges::equal_range(sides_, at, IsBefore, &Side::Start);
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
    const auto sides = OuterSides(triangles);
    if (!sides) return std::nullopt;
    PolycurveData rings{.attributes = kVertexZ, .areas = true};
    if (!RingBuilder(*sides).Run(rings)) return std::nullopt;
    return rings;
}

}  // namespace ZEPH
