/*
 * Keeps a net of nodes and edges and cuts it until a search finds no more places to cut. Load
 * takes edges between vertices of the store and renumbers their ends as nodes; Settle then
 * searches, splits and merges in turn. `nodeOf_` leads from vertices to nodes and `vertices` back
 * again, so the two have to change together, along with `points`. Covers, marks and sources go
 * along when edges are cut or fall together.
 */
#include "platform/topology/Net.h"

#include <algorithm>

#include "platform/topology/CrackSearch.h"

namespace ZEPH::topology {

// Hostile input needs seven passes; what goes on much longer has a tolerance beyond its own size.
static constexpr int kMostPasses = 40;
static constexpr uint16_t kSettled = 1;     // the cohort of edges that an earlier pass has tested

// A source below `lines_` is a line itself; any other is `lines_` plus the index of a list's head.
// With lines_ = 10 and no items yet, Join(3, 7, true) puts 3 at index 0 and 7, reversed and linked
// to it, at 1, and returns 11.
uint32_t SourceLists::Join(uint32_t first, uint32_t second, bool opposed) {
    // The second list is copied in front of the first, which may be shared with other edges.
    uint32_t head;
    if (first < lines_) {
        head = static_cast<uint32_t>(items_.size());
        items_.push_back({first, kEnd, 0});
    } else {
        head = first - lines_;
    }
    auto prepend = [&](uint32_t line, bool reversed) {
        items_.push_back({line, head, reversed != opposed});
        head = static_cast<uint32_t>(items_.size() - 1);
    };
    if (second < lines_) {
        prepend(second, false);
    } else {
        for (uint32_t i = second - lines_; i != kEnd; i = items_[i].next) {
            // A copy, because push_back may move the items.
            const Item item = items_[i];
            prepend(item.line, item.reversed);
        }
    }
    if (items_.size() >= kEnd - lines_) throw std::bad_alloc();
    return head + lines_;
}

void Net::Load(std::vector<Edge>& input) {
    // Resets just the entries that the last net used, so it has to come before `vertices` is
    // cleared.
    for (uint32_t vertex : vertices) nodeOf_[vertex] = kNone;
    nodeOf_.resize(store_.Size(), kNone);
    points.clear();
    vertices.clear();
    edges.swap(input);
    // Merge needs a counter for every number an end can have. With many edges it runs on the
    // store's vertices, and Compact then numbers only what is left; with few, numbering first
    // keeps the counters few.
    if (edges.size() > store_.Size() / 4) {
        Merge(store_.Size());
        Compact();
    } else {
        Compact();
        Merge(points.size());
    }
}

bool Net::Settle(const Watch& watch, double reach) {
    CrackSearch search(*this);
    for (int pass = 0; pass < kMostPasses; ++pass) {
        watch.At(1 - 1.0 / (pass + 1));
        // With the full tolerance in every pass, three points a little farther apart than that would
        // cut each other's edges for ever.
        std::vector<uint64_t>& cracks = search.Run(pass == 0 ? reach : kSettledReach);
        // Before Split, which gives its pieces the cohort 0, so that they differ from edges
        // already tested.
        for (Edge& edge : edges) edge.cohort = kSettled;
        if (cracks.empty()) return pass > 0;
        Split(cracks);
        Merge(points.size());
    }
    throw kToleranceTooLarge;
}

// Numbers the vertices in use from 0, in the order of their edges.
void Net::Compact() {
    auto node = [&](uint32_t vertex) {
        uint32_t& n = nodeOf_[vertex];
        if (n == kNone) {
            n = static_cast<uint32_t>(points.size());
            points.push_back(store_[vertex]);
            vertices.push_back(vertex);
        }
        return n;
    };
    for (Edge& edge : edges) {
        edge.from = node(edge.from);
        edge.to = node(edge.to);
    }
}

// A new node can make `points` grow and move, so pointers into it do not outlast this call.
uint32_t Net::NodeAt(GridPoint p) {
    const uint32_t vertex = store_.Add(p);
    if (vertex >= nodeOf_.size()) nodeOf_.resize(vertex + 1, kNone);
    uint32_t& node = nodeOf_[vertex];
    if (node == kNone) {
        node = static_cast<uint32_t>(points.size());
        points.push_back(store_[vertex]);
        vertices.push_back(vertex);
    }
    return node;
}

static void Absorb(Edge& edge, const Edge& other, SourceLists* lists) {
    const bool opposed = edge.from != other.from;
    for (int i : {0, 1}) edge.cover[i] += opposed ? -other.cover[i] : other.cover[i];
    if (lists) {
        edge.source = lists->Join(edge.source, other.source, opposed);
    } else if (other.source < edge.source) {    // the first operand's values come first
        // The edge takes the direction of the one whose source it takes, so that the two still
        // agree, and its covers change sign with it.
        edge.source = other.source;
        if (opposed) {
            std::swap(edge.from, edge.to);
            for (int32_t& cover : edge.cover) cover = -cover;
        }
    }
    edge.marks |= other.marks;
    // Both edges join the same nodes, so what was tested for one holds for the other.
    if (edge.cohort != other.cohort) edge.cohort = edge.cohort == kSettled || other.cohort == kSettled ? kSettled : 0;
}

// Leaves one edge between any two nodes.
void Net::Merge(size_t nodes) {
    auto low = [](const Edge& e) { return std::min(e.from, e.to); };
    auto high = [](const Edge& e) { return std::max(e.from, e.to); };
    starts_.assign(nodes + 2, 0);
    for (const Edge& edge : edges) ++starts_[low(edge) + 2];
    for (size_t i = 2; i < starts_.size(); ++i) starts_[i] += starts_[i - 1];
    spare_.resize(edges.size());
    for (const Edge& edge : edges) spare_[starts_[low(edge) + 1]++] = edge;

    edges.clear();
    for (size_t node = 0; node < nodes; ++node) {
        const auto first = spare_.begin() + starts_[node], last = spare_.begin() + starts_[node + 1];
        if (last - first > 1) std::stable_sort(first, last, [&](const Edge& a, const Edge& b) { return high(a) < high(b); });
        for (auto i = first; i != last;) {
            Edge edge = *i++;
            for (; i != last && high(*i) == high(edge); ++i) Absorb(edge, *i, lists_);
            // Without lists, edges whose covers cancel, such as 1 and -1, vanish unless they are
            // marked. An edge without length stays only if its marks reach kPoint0.
            if (edge.from == edge.to ? edge.marks >= kPoint0 : lists_ || edge.cover[0] || edge.cover[1] || edge.marks) edges.push_back(edge);
        }
    }
}

void Net::Split(std::vector<uint64_t>& cracks) {
    // With the edge in the upper half, sorting puts the cracks in the order of the edges, and a
    // crack found in several cells stands beside its copies.
    std::sort(cracks.begin(), cracks.end());
    cracks.erase(std::unique(cracks.begin(), cracks.end()), cracks.end());
    spare_.clear();
    spare_.reserve(edges.size() + cracks.size());
    std::vector<std::pair<double, uint32_t>> stops;
    auto crack = cracks.begin();
    for (uint32_t e = 0; e < edges.size(); ++e) {
        Edge piece = edges[e];
        if (crack == cracks.end() || *crack >> 32 != e) {
            spare_.push_back(piece);
            continue;
        }
        const uint32_t last = piece.to;
        const GridPoint start = points[piece.from], along = points[last] - start;
        stops.clear();
        for (; crack != cracks.end() && *crack >> 32 == e; ++crack) {
            const auto node = static_cast<uint32_t>(*crack);
            stops.push_back({Dot(points[node] - start, along), node});
        }
        std::sort(stops.begin(), stops.end());
        // Added after the sort, so its 0 is never compared. With node 7 at 10 and node 5 at 40, an
        // edge from 2 to 9 becomes 2 to 7, 7 to 5 and 5 to 9.
        stops.push_back({0, last});
        piece.cohort = 0;
        for (const auto& [distance, node] : stops) {
            piece.to = node;
            spare_.push_back(piece);
            piece.from = node;
        }
    }
    edges.swap(spare_);
}

}  // namespace ZEPH::topology
