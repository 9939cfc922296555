// The sweep runs from left to right. Between two neighbouring edges that the line crosses lies an interval, inside or
// outside of the polygon. Each inside interval keeps a chain: the boundary, from its lower edge over the points passed
// last to its upper edge, of what is not yet cut into triangles. A chain bulges to the right, so a new point sees a
// run of it, and takes that run away as triangles.

#include <algorithm>
#include <set>

#include "topology/tessellation/Triangulation.h"

namespace ZEPH::tessellation {

namespace {

constexpr uint32_t kEnd = 0xFFFFFFFF;

// Chains as linked lists in one array, from the lower edge to the upper one.
struct Link {
    uint32_t point, below, above;
};
struct Chain {
    uint32_t lowest = kEnd, highest = kEnd, latest = kEnd;  // the latest is the one farthest to the right
};

struct Edge {
    mutable uint32_t left, right;  // points
    mutable bool inside;           // whether the interval above the edge is
    mutable Chain chain;           // of that interval
};

class Sweep {
public:
    Sweep(std::span<const WKSPoint> points, std::span<const int32_t> starts) : points_(points), edges_(Order{points}) {
        for (size_t ring = 0; ring < starts.size(); ++ring) {
            const size_t end = ring + 1 < starts.size() ? starts[ring + 1] : points.size();
            AddRing(static_cast<uint32_t>(starts[ring]), static_cast<uint32_t>(end));
        }
        positions_.resize(vertices_.size());
        links_.reserve(2 * vertices_.size());
        triangles_.reserve(vertices_.size() + 2 * starts.size());
    }

    std::optional<std::vector<Corners>> Run() {
        std::vector<Event> events(vertices_.size());
        for (uint32_t i = 0; i < events.size(); ++i) events[i] = {At(vertices_[i].point), i};
        std::sort(events.begin(), events.end(),
                  [](const Event& a, const Event& b) { return LexicographicLess(a.at, b.at); });
        for (size_t i = 0; i < events.size();) {
            size_t end = i + 1;
            while (end < events.size() && events[end].at == events[i].at) ++end;
            if (!Pass({events.data() + i, end - i})) return std::nullopt;
            i = end;
        }
        return std::move(triangles_);
    }

private:
    struct Order {
        using is_transparent = void;
        std::span<const WKSPoint> points;

        int SideOf(const Edge& edge, uint32_t point) const {
            return Orientation(points[edge.left], points[edge.right], points[point]);
        }
        bool operator()(const Edge& a, const Edge& b) const {
            if (points[a.left] == points[b.left]) return SideOf(a, b.right) > 0;
            return LexicographicLess(points[a.left], points[b.left]) ? SideOf(a, b.left) > 0 : SideOf(b, a.left) < 0;
        }
        bool operator()(const Edge& edge, uint32_t point) const { return SideOf(edge, point) > 0; }
        bool operator()(uint32_t point, const Edge& edge) const { return SideOf(edge, point) < 0; }
    };
    using Edges = std::multiset<Edge, Order>;
    using Position = Edges::iterator;

    // A corner of a ring. The edge that leaves it has its number.
    struct Vertex {
        uint32_t point, previous, next;  // the neighbours' numbers
    };
    struct Event {
        WKSPoint at;
        uint32_t vertex;
    };

    const WKSPoint& At(uint32_t point) const { return points_[point]; }

    void AddRing(uint32_t first, uint32_t end) {
        const auto begin = static_cast<uint32_t>(vertices_.size());
        for (uint32_t i = first; i < end; ++i) {
            if (!IsFinite(At(i)) || (vertices_.size() > begin && At(vertices_.back().point) == At(i))) continue;
            const auto number = static_cast<uint32_t>(vertices_.size());
            vertices_.push_back({i, number - 1, number + 1});
        }
        while (vertices_.size() > begin + 1 && At(vertices_.back().point) == At(vertices_[begin].point))
            vertices_.pop_back();
        if (vertices_.size() < begin + 3) {
            vertices_.resize(begin);
            return;
        }
        vertices_.back().next = begin;
        vertices_[begin].previous = static_cast<uint32_t>(vertices_.size()) - 1;
    }

    // All that begins and ends in one point. False when that point lies where none of its lines runs.
    bool Pass(std::span<const Event> events) {
        const uint32_t point = vertices_[events[0].vertex].point;
        starting_.clear();
        size_t endingCount = 0;
        Position lowest, afterHighest;
        auto sort = [&](uint32_t edge, uint32_t other) {
            const uint32_t otherPoint = vertices_[other].point;
            if (LexicographicLess(events[0].at, At(otherPoint))) {
                starting_.push_back({edge, otherPoint});
            } else if (endingCount++ == 0) {
                lowest = positions_[edge];
            }
        };
        for (const Event& event : events) {
            const Vertex& vertex = vertices_[event.vertex];
            sort(event.vertex, vertex.next);
            sort(vertex.previous, vertex.previous);
        }

        if (endingCount == 0) {
            lowest = afterHighest = edges_.lower_bound(point);
        } else {
            auto endsHere = [&](Position edge) { return At(edge->right) == events[0].at; };
            afterHighest = std::next(lowest);
            size_t found = 1;
            if (endingCount > 1) {
                for (; afterHighest != edges_.end() && endsHere(afterHighest); ++afterHighest) ++found;
                for (; lowest != edges_.begin() && endsHere(std::prev(lowest)); --lowest) ++found;
            }
            if (found != endingCount) return false;
        }
        const bool hasBelow = lowest != edges_.begin();
        const Position below = hasBelow ? std::prev(lowest) : lowest;
        const Order& order = edges_.key_comp();
        if (hasBelow && order.SideOf(*below, point) <= 0) return false;
        if (afterHighest != edges_.end() && order.SideOf(*afterHighest, point) >= 0) return false;
        if (starting_.size() > 1 && !SortStarting(events[0].at)) return false;

        const bool insideBelow = hasBelow && below->inside;
        Chain above;  // of the interval over the point
        if (endingCount == 0) {
            if (insideBelow) above = Split(below->chain, point);
        } else {
            if (insideBelow) Append(below->chain, point);
            const Position highest = std::prev(afterHighest);
            for (Position edge = lowest; edge != highest; ++edge) {
                if (edge->inside) Prepend(edge->chain, point);
            }
            if (highest->inside) Prepend(highest->chain, point);
            above = highest->chain;
            if (starting_.empty() && insideBelow) below->chain = Joined(below->chain, above);
        }
        Replace(lowest, afterHighest, endingCount, point, insideBelow, above);
        return true;
    }

    // From the lowest to the highest; false when two run the same way.
    bool SortStarting(const WKSPoint& from) {
        auto side = [&](const Starting& a, const Starting& b) { return Orientation(from, At(a.right), At(b.right)); };
        std::sort(starting_.begin(), starting_.end(),
                  [&](const Starting& a, const Starting& b) { return side(a, b) > 0; });
        return std::adjacent_find(starting_.begin(), starting_.end(), [&](const Starting& a, const Starting& b) {
                   return side(a, b) == 0;
               }) == starting_.end();
    }

    void Replace(Position lowest, Position afterHighest, size_t endingCount, uint32_t point, bool inside,
                 const Chain& above) {
        if (endingCount == 1 && starting_.size() == 1) {  // most points: the edge only bends
            lowest->left = point;
            lowest->right = starting_[0].right;
            positions_[starting_[0].edge] = lowest;
            return;
        }
        edges_.erase(lowest, afterHighest);
        for (size_t i = 0; i < starting_.size(); ++i) {
            inside = !inside;
            Edge edge{point, starting_[i].right, inside, {}};
            if (inside) edge.chain = i + 1 < starting_.size() ? NewChain(point) : above;
            positions_[starting_[i].edge] = edges_.insert(afterHighest, edge);
        }
    }

    // Chains

    uint32_t NewLink(uint32_t point, uint32_t below, uint32_t above) {
        links_.push_back({point, below, above});
        return static_cast<uint32_t>(links_.size()) - 1;
    }
    Chain NewChain(uint32_t point) {
        const uint32_t link = NewLink(point, kEnd, kEnd);
        return {link, link, link};
    }

    // The triangle with the way from one link up to the next, if the point sees that from the right.
    bool Cut(uint32_t lower, uint32_t upper, uint32_t point) {
        const uint32_t a = links_[lower].point, b = links_[upper].point;
        if (Orientation(At(a), At(point), At(b)) <= 0) return false;
        triangles_.push_back({a, point, b});
        return true;
    }
    // How far a point sees, from a link upwards or downwards.
    uint32_t CutUpwards(uint32_t link, uint32_t point) {
        while (links_[link].above != kEnd && Cut(link, links_[link].above, point)) link = links_[link].above;
        return link;
    }
    uint32_t CutDownwards(uint32_t link, uint32_t point) {
        while (links_[link].below != kEnd && Cut(links_[link].below, link, point)) link = links_[link].below;
        return link;
    }

    void Prepend(Chain& chain, uint32_t point) {
        const uint32_t next = CutUpwards(chain.lowest, point);
        chain.lowest = chain.latest = links_[next].below = NewLink(point, kEnd, next);
    }
    void Append(Chain& chain, uint32_t point) {
        const uint32_t next = CutDownwards(chain.highest, point);
        chain.highest = chain.latest = links_[next].above = NewLink(point, next, kEnd);
    }
    // A point within the interval: the chain keeps what lies below, and the rest is the answer.
    Chain Split(Chain& chain, uint32_t point) {
        const uint32_t latest = chain.latest, highest = chain.highest;
        uint32_t upper = CutUpwards(latest, point);
        const uint32_t lower = CutDownwards(latest, point);
        if (upper == lower) {  // it ends one and begins the other
            const Link shared = links_[upper];
            upper = NewLink(shared.point, kEnd, shared.above);
            if (shared.above != kEnd) links_[shared.above].below = upper;
        }
        chain.highest = chain.latest = links_[lower].above = NewLink(point, lower, kEnd);
        const uint32_t first = links_[upper].below = NewLink(point, kEnd, upper);
        return {first, highest == latest ? upper : highest, first};
    }
    // Both end in the same point.
    Chain Joined(const Chain& below, const Chain& above) {
        const uint32_t next = links_[above.lowest].above;
        links_[below.highest].above = next;
        if (next != kEnd) links_[next].below = below.highest;
        return {below.lowest, next == kEnd ? below.highest : above.highest, below.highest};
    }

    struct Starting {
        uint32_t edge, right;
    };

    std::span<const WKSPoint> points_;
    std::vector<Vertex> vertices_;
    Edges edges_;
    std::vector<Position> positions_;  // by number of the edge, while the line crosses it
    std::vector<Starting> starting_;
    std::vector<Link> links_;
    std::vector<Corners> triangles_;
};

}  // namespace

std::optional<std::vector<Corners>> TriangulateSimple(std::span<const WKSPoint> points,
                                                      std::span<const int32_t> starts) {
    return Sweep(points, starts).Run();
}

}  // namespace ZEPH::tessellation
