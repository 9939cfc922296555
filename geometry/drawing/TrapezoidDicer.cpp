#include "geometry/drawing/TrapezoidDicer.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <queue>
#include <utility>

namespace ZEPH {

namespace {

__extension__ using Wide = __int128;

constexpr uint32_t kNone = 0xFFFFFFFF;
// A crossing so little beyond the next stop of the sweep line counts as being there.
constexpr double kCrossingSnap = 2;

struct Side {
    DevicePoint left, right;
    int32_t y = 0;  // where the sweep line crosses it, or will at its next stop
    // The trapezoid that has grown from here since the sweep line was at `openSince`.
    uint32_t partner = kNone;
    bool isLower = false;
    int32_t openSince = 0;

    int64_t Width() const { return int64_t{right.x} - left.x; }
    int64_t Rise() const { return int64_t{right.y} - left.y; }

    // The nearest integer; halves go away from the left end.
    int32_t At(int32_t x) const {
        if (x <= left.x || left.y == right.y) return left.y;
        if (x >= right.x) return right.y;
        const uint64_t along = static_cast<uint64_t>(int64_t{x} - left.x), width = static_cast<uint64_t>(Width());
        const auto height = static_cast<int64_t>((along * static_cast<uint64_t>(std::abs(Rise())) + width / 2) / width);
        return static_cast<int32_t>(left.y + (Rise() < 0 ? -height : height));
    }
    // How far the side lies above `y` at x, times its width.
    Wide Gain(int64_t x) const { return Wide{int64_t{left.y} - y} * Width() + Wide{x - left.x} * Rise(); }
};

class Dicer {
public:
    void AddRing(std::span<const DevicePoint> ring) {
        for (size_t i = 0; i < ring.size(); ++i) {
            DevicePoint from = ring[i], to = ring[i + 1 < ring.size() ? i + 1 : 0];
            if (from.x == to.x) continue;  // it bounds no trapezoid from above or below
            if (from.x > to.x) std::swap(from, to);
            AddSide({from, to});
        }
    }

    std::vector<Trapezoid> Run() {
        while (!active_.empty() || !pending_.empty()) {
            if (active_.empty()) sweep_ = pending_.top().first;
            Activate();
            const int32_t next = CutCrossings(NextStop());
            for (size_t i = 0; i + 1 < active_.size(); i += 2) Settle(active_[i], active_[i + 1], next);
            std::erase_if(active_, [&](uint32_t side) { return sides_[side].right.x <= next; });
            sweep_ = next;
        }
        return std::move(trapezoids_);
    }

private:
    void AddSide(const Side& side) {
        pending_.push({side.left.x, static_cast<uint32_t>(sides_.size())});
        sides_.push_back(side);
    }

    // Sides in the order in which the sweep line crosses them. Those that are less than a unit apart sort by where they
    // are a unit later: some may have crossed by then, while the two of a spike keep their order up to its tip.
    bool IsBelow(uint32_t a, uint32_t b) const {
        const Side &first = sides_[a], &second = sides_[b];
        if (first.y != second.y) return first.y < second.y;
        const int64_t soon = int64_t{sweep_} + 1;
        const Wide low = first.Gain(soon) * second.Width(), other = second.Gain(soon) * first.Width();
        if (low != other) return low < other;
        const Wide slope = Wide{first.Rise()} * second.Width(), otherSlope = Wide{second.Rise()} * first.Width();
        return slope != otherSlope ? slope > otherSlope : a < b;
    }
    void Activate() {
        const auto oldCount = static_cast<std::ptrdiff_t>(active_.size());
        for (; !pending_.empty() && pending_.top().first <= sweep_; pending_.pop()) {
            Side& side = sides_[active_.emplace_back(pending_.top().second)];
            side.y = side.left.y;
        }
        const auto below = [this](uint32_t a, uint32_t b) { return IsBelow(a, b); };
        const auto newOnes = active_.begin() + oldCount;
        if (!std::is_sorted(active_.begin(), newOnes, below)) std::sort(active_.begin(), newOnes, below);
        if (newOnes == active_.end()) return;
        std::sort(newOnes, active_.end(), below);
        std::inplace_merge(active_.begin(), newOnes, active_.end(), below);
    }

    int32_t NextStop() const {
        int32_t next = pending_.empty() ? INT32_MAX : pending_.top().first;
        for (const uint32_t side : active_) next = std::min(next, sides_[side].right.x);
        return next;
    }

    // Neighbours that change their order before the next stop are cut where they cross, which becomes the next stop. It
    // always lies beyond the sweep line, so that the sweep gets on.
    int32_t CutCrossings(int32_t next) {
        for (size_t i = 0; i < active_.size(); ++i) {
            Side& side = sides_[active_[i]];
            side.y = side.At(next);
            if (i == 0 || sides_[active_[i - 1]].y <= side.y) continue;
            const auto crossing = CrossingOf(sides_[active_[i - 1]], side, next);
            if (!crossing) continue;
            next = crossing->x;
            const bool cutUpper = CutAt(active_[i], *crossing), cutLower = CutAt(active_[i - 1], *crossing);
            if (cutUpper || cutLower) i = SIZE_MAX;  // all are compared again, as far as the new stop
        }
        return next;
    }
    std::optional<DevicePoint> CrossingOf(const Side& a, const Side& b, int32_t next) const {
        if (a.left == b.left || a.right == b.right) return std::nullopt;
        const double width = static_cast<double>(a.Width()), rise = static_cast<double>(a.Rise());
        const double otherWidth = static_cast<double>(b.Width()), otherRise = static_cast<double>(b.Rise());
        const double turn = width * otherRise - rise * otherWidth;
        if (turn == 0) return std::nullopt;
        const double dx = static_cast<double>(int64_t{b.left.x} - a.left.x);
        const double dy = static_cast<double>(int64_t{b.left.y} - a.left.y);
        const double along = (dx * otherRise - dy * otherWidth) / turn;
        const double x = std::round(a.left.x + along * width);
        if (!(x <= next + kCrossingSnap)) return std::nullopt;
        if (x > sweep_)
            return DevicePoint{ToInt32(std::min<double>(x, next)), ToInt32(std::round(a.left.y + along * rise))};
        // They meet before the next integer, or nearly coincide and may cross anywhere. The steeper one gives way: a step to
        // the side moves it little, and the other one would tilt.
        const bool isSteeper = std::abs(rise) * otherWidth > std::abs(otherRise) * width;
        return DevicePoint{sweep_ + 1, (isSteeper ? b : a).At(sweep_ + 1)};
    }
    // Whether anything of the side is left beyond the point.
    bool CutAt(uint32_t side, const DevicePoint& point) {
        const DevicePoint end = std::exchange(sides_[side].right, point);
        if (end.x == point.x) return false;
        AddSide({point, end});
        return true;
    }

    // Two neighbours with the area between them. A trapezoid grows for as long as both of its sides run on side by side.
    void Settle(uint32_t a, uint32_t b, int32_t next) {
        const bool aEnds = sides_[a].right.x == next, bEnds = sides_[b].right.x == next;
        // Sides that cross where the sweep line stands need no cut, but have changed their order.
        if (sides_[a].partner != b || !sides_[a].isLower) {
            Close(a, sweep_);
            Close(b, sweep_);
            sides_[a].partner = b;
            sides_[b].partner = a;
            sides_[a].isLower = true;
            sides_[b].isLower = false;
            sides_[a].openSince = sides_[b].openSince = sweep_;
        }
        if (aEnds || bEnds) Close(a, next);
    }
    void Close(uint32_t side, int32_t end) {
        Side& a = sides_[side];
        if (a.partner == kNone) return;
        Side& b = sides_[a.partner];
        a.partner = b.partner = kNone;
        const int32_t start = a.openSince;
        if (start == end) return;
        const auto [startLow, startHigh] = std::minmax({a.At(start), b.At(start)});
        const auto [endLow, endHigh] = std::minmax({a.At(end), b.At(end)});
        if (a.left.y == a.right.y && b.left.y == b.right.y) {
            trapezoids_.push_back({{{start, startLow}, {end, endLow}, {end, endHigh}, {start, startHigh}}});
        } else {
            trapezoids_.push_back({{{start, startLow}, {start, startHigh}, {end, endHigh}, {end, endLow}}});
        }
    }

    using Entry = std::pair<int32_t, uint32_t>;  // the left end and the number of a side
    int32_t sweep_ = 0;
    std::vector<Side> sides_;
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> pending_;
    std::vector<uint32_t> active_;
    std::vector<Trapezoid> trapezoids_;
};

}  // namespace

std::vector<Trapezoid> DiceIntoTrapezoids(std::span<const DevicePoint> points, std::span<const uint32_t> ringSizes) {
    Dicer dicer;
    for (const uint32_t size : ringSizes) {
        dicer.AddRing(points.first(size));
        points = points.subspan(size);
    }
    return dicer.Run();
}

}  // namespace ZEPH
