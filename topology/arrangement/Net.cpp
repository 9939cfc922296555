#include "topology/arrangement/Net.h"

#include <algorithm>
#include <utility>

#include "topology/arrangement/CrackSearch.h"
#include "topology/arrangement/Inputs.h"

namespace ZEPH::topology {

// Hostile input needs ten passes, and crowds some dozen. What goes on much longer has a tolerance beyond its own size.
static constexpr int kMostPasses = 200;
static constexpr size_t kCracksInCrowd = 8;   // for each node; a plain crossing has two
static constexpr size_t kBatch = 64;          // edges of a crowd
static constexpr uint32_t kFiner = 8;         // times as many nodes from one round of thinning to the next
static constexpr double kCoarseReach = 0.25;  // in tolerances; small, as it adds up from round to round
static constexpr int kLongChain = 32;
static constexpr uint32_t kEndless = kNone - 1;

// The first pass leaves no vertex within 0.86 tolerances of a foreign edge. Where the tolerance has at
// least as many grid units as this, an edge may move by rounding and still keep its distance.
static constexpr double kSpacious = 5, kClose = 0.75;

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
            const Item item = items_[i];
            prepend(item.line, item.reversed);
        }
    }
    if (items_.size() >= kEnd - lines_) throw std::bad_alloc();
    return head + lines_;
}

bool SourceLists::IsShorter(uint32_t first, uint32_t second) const {
    if (!IsList(first) || !IsList(second)) return IsList(second);
    uint32_t i = first - lines_, k = second - lines_;
    for (; i != kEnd && k != kEnd; k = items_[k].next) i = items_[i].next;
    return k != kEnd;
}

Net::Net(const Inputs& inputs, VertexStore& store)
    : inputs_(inputs), store_(store), search_(std::make_unique<CrackSearch>()) {}
Net::~Net() = default;

void Net::Load(std::vector<Edge>& input) {
    for (uint32_t vertex : vertices) nodeOf_[vertex] = kNone;
    vertices.clear();
    hasBent_ = false;
    nodeOf_.resize(store_.Size(), kNone);
    edges.swap(input);
    // Merging first leaves fewer nodes, but needs a chain for each vertex of the store.
    if (edges.size() > store_.Size() / 4) {
        Merge(store_.Size());
        Compact();
    } else {
        Compact();
        Merge(points.size());
    }
}

void Net::MergeLoose(std::vector<Edge>& loose) {
    edges.swap(loose);
    Merge(store_.Size());
    edges.swap(loose);
}

// Cuts the edges at one in so many of the nodes, a few edges at a time. In a crowd their pieces are mostly the same.
void Net::CutAtNodes(uint32_t stride, double reach, const Watch& watch) {
    std::vector<uint32_t> chosen;
    for (size_t node = 0; node < points.size(); node += stride) chosen.push_back(static_cast<uint32_t>(node));
    const NodeIndex nodes(points, chosen);
    // Bent to some nodes beforehand, an edge could miss others. Only where many pass by is that worth it.
    std::vector<uint32_t> passing(chosen.size());
    const auto isOutsideCrowd = [&](uint64_t crack) {
        return ++passing[static_cast<uint32_t>(crack) / stride] <= kCracksInCrowd;
    };
    const std::vector<Edge> waiting = std::exchange(edges, {});
    std::vector<Edge> pieces;
    size_t mergeAt = 0;
    const size_t batches = (waiting.size() + kBatch - 1) / kBatch;
    for (size_t batch = 0; batch < batches; ++batch) {
        watch.Step(batch, batches);
        const size_t first = batch * kBatch, end = std::min(first + kBatch, waiting.size());
        edges.assign(waiting.begin() + first, waiting.begin() + end);
        std::vector<uint64_t>& cracks = search_->RunAtNodes(*this, reach, nodes);
        watch.Spend(cracks.size());
        if (stride > 1) std::erase_if(cracks, isOutsideCrowd);
        Split(cracks, false);
        pieces.insert(pieces.end(), edges.begin(), edges.end());
        if (pieces.size() < mergeAt) continue;
        MergeLoose(pieces);
        mergeAt = 4 * std::max(pieces.size(), store_.Size());
    }
    edges.swap(pieces);
    for (Edge& edge : edges) edge.cohort = 0;
    Merge(points.size());
}

// Leaves short edges, and so few crossings. Cut at all nodes at once, each line along a strip would have as many pieces
// as the strip has nodes; cut at a few first, it has become one with the others by then.
void Net::ThinCrowds(double reach, const Watch& watch) {
    std::vector<uint32_t> strides{1};
    while (size_t{strides.back()} * kFiner * kFiner < points.size()) strides.push_back(strides.back() * kFiner);
    std::ranges::reverse(strides);
    const double share = 1 / static_cast<double>(strides.size());
    for (size_t round = 0; round < strides.size(); ++round) {
        const uint32_t stride = strides[round];
        CutAtNodes(stride, stride == 1 ? reach : kCoarseReach, watch.Part(round * share, (round + 1) * share));
    }
}

// A little less strictly than it is settled, so that rounding never speaks against a result.
bool Net::IsSettled(const Watch& watch) {
    constexpr double kReach = 0.98 * kSettledReach;
    return search_->Run(*this, {kReach, kReach, false}, 0, watch).empty() && !search_->HasMetCrowd();
}

// With the full tolerance in every pass, three points a little farther apart than that would cut each other's edges
// for ever. But an edge that has been cut at a vertex on either side has a short piece across itself, which would leave
// a tiny triangle with its next vertex.
static Reach ReachIn(int pass) {
    return {.any = pass == 0 ? 1 : Net::kSettledReach,
            .inCorners = pass <= 1 ? 1 : Net::kSettledReach,
            .ofGivenLines = pass == 0};
}

// An edge that has been bent to one vertex of a boundary comes near the next, and the next: it could be dragged along
// for any distance. So a vertex beyond the tolerance of the input line does not get the edge, if there is room for a
// new node beside it on that line. The farther ones are tried again when the edge has been cut there.
void Net::HoldToLine(uint32_t edge, std::span<uint64_t> cracks) {
    const Inputs::LineEnds line = inputs_.EndsOf(lists_ ? lists_->AnyLineOf(edges[edge].source) : edges[edge].source);
    const GridPoint start = store_[inputs_.VertexOf(line.from)], end = store_[inputs_.VertexOf(line.to)];
    const auto footOf = [&](uint32_t node) { return ProjectOnLine(points[node], start, end); };
    const auto distanceOf = [&](uint64_t crack) { return footOf(static_cast<uint32_t>(crack)).squaredDistance; };
    std::ranges::sort(cracks, {}, [&](uint64_t crack) { return std::pair(distanceOf(crack), crack); });
    // The line's ends may have moved to other vertices. What it had within the tolerance before that is not beyond.
    const double reach2 = store_.Tolerance() * store_.Tolerance();
    const auto isBeyond = [&](uint32_t node) {
        return footOf(node).squaredDistance > reach2 && !inputs_.IsBesideGiven(line, points[node]);
    };
    const double from = footOf(edges[edge].from).ratio, to = footOf(edges[edge].to).ratio;
    for (size_t i = 0; i < cracks.size(); ++i) {
        const auto node = static_cast<uint32_t>(cracks[i]);
        const Projection foot = footOf(node);
        if (!isBeyond(node) || (foot.ratio - from) * (foot.ratio - to) >= 0) continue;
        const size_t known = store_.Size();
        const GridPoint position{Round(foot.point.x), Round(foot.point.y)};
        if (store_.Add(position) < known) continue;
        std::ranges::fill(cracks.subspan(i), CrackOf(edge, NodeAt(position)));
        return;
    }
}

void Net::SortCracks(std::vector<uint64_t>& cracks) const {
    SortWatched(cracks, work_);
    cracks.erase(std::unique(cracks.begin(), cracks.end()), cracks.end());
}

void Net::HoldToLines(std::vector<uint64_t>& cracks) {
    SortCracks(cracks);
    for (auto first = cracks.begin(), end = first; first != cracks.end(); first = end) {
        const auto edge = static_cast<uint32_t>(*first >> 32);
        end = std::find_if(first, cracks.end(), [&](uint64_t crack) { return crack >> 32 != edge; });
        HoldToLine(edge, {first, end});
        work_.Spend(end - first);
    }
}

void Net::CutTested(std::vector<uint64_t>& cracks, bool followsClosely) {
    for (Edge& edge : edges) {
        edge.tested = Tested::Yes;
        edge.cohort = 0;
    }
    Split(cracks, followsClosely);
    if (edges.size() > kLarge) Release(spare_);
    Merge(points.size());
}

void Net::Cut(std::vector<uint64_t>& cracks, const Watch& watch) {
    CutTested(cracks, false);
    SettleFrom(1, watch);
}

void Net::SettleFrom(int pass, Watch watch) {
    size_t crowded = kCracksInCrowd;
    for (; pass < kMostPasses; ++pass, watch = watch.Part(0.5, 1)) {
        watch.At(0);
        if (edges.size() > kLarge) ReleaseScratch();
        const Reach reach = ReachIn(pass);
        std::vector<uint64_t>& cracks = search_->Run(*this, reach, crowded, watch.Part(0, 0.5));
        // Where many lines pass through every point, their crossings are far more than the vertices that there is
        // room for. What thinning does not help gets more leeway the next time.
        if (search_->HasMetCrowd()) {
            watch = watch.Part(0.5, 1);
            ThinCrowds(reach.any, watch.Part(0, 0.5));
            crowded *= 2;
            continue;
        }
        if (cracks.empty()) {
            if (edges.size() > kLarge) ReleaseScratch();
            return;
        }
        if (pass > 0) HoldToLines(cracks);
        CutTested(cracks, pass == 0 && store_.Tolerance() >= kSpacious);
    }
    throw kToleranceTooLarge;
}

void Net::ReleaseScratch() {
    search_ = std::make_unique<CrackSearch>();
    Release(spare_);
    Release(heads_);
    Release(chain_);
}

uint32_t Net::NodeOf(uint32_t vertex) {
    uint32_t& node = nodeOf_[vertex];
    if (node == kNone) {
        Append(points, store_[vertex]);
        Append(vertices, vertex);
        node = static_cast<uint32_t>(points.size() - 1);
    }
    return node;
}

// Numbers the vertices in use from 0, in the order of their edges.
void Net::Compact() {
    const size_t most = std::min(store_.Size(), 2 * edges.size());
    MakeRoom(points, most);
    MakeRoom(vertices, most);
    for (Edge& edge : edges) {
        edge.from = NodeOf(edge.from);
        edge.to = NodeOf(edge.to);
    }
}

uint32_t Net::NodeAt(GridPoint p) {
    const uint32_t vertex = store_.Add(p);
    while (vertex >= nodeOf_.size()) Append(nodeOf_, kNone);
    return NodeOf(vertex);
}

static void Absorb(Edge& edge, Edge other, SourceLists* lists) {
    if (lists && lists->IsShorter(edge.source, other.source)) std::swap(edge, other);  // less to copy
    const bool opposed = edge.from != other.from;
    for (int i : {0, 1}) edge.cover[i] += opposed ? -other.cover[i] : other.cover[i];
    if (lists) {
        edge.source = lists->Join(edge.source, other.source, opposed);
    } else if (other.source < edge.source) {  // the first operand's values come first
        edge.source = other.source;
        if (opposed) {
            std::swap(edge.from, edge.to);
            for (int32_t& cover : edge.cover) cover = -cover;
        }
    }
    edge.marks |= other.marks;
    if (edge.tested == Tested::Yes || other.tested == Tested::Yes) {
        edge.tested = Tested::Yes;
    } else {
        edge.tested = std::min(edge.tested, other.tested);
    }
    if (edge.cohort != other.cohort) edge.cohort = 0;
}

static uint32_t Low(const Edge& edge) { return std::min(edge.from, edge.to); }
static uint32_t High(const Edge& edge) { return std::max(edge.from, edge.to); }

// Leaves one edge between any two nodes.
void Net::Merge(size_t nodes) {
    // Each edge hangs in a chain at its lower node.
    SetAll(heads_, nodes, kNone);
    SetSize(chain_, edges.size());
    uint32_t kept = 0;
    auto equal = [&](const Edge& edge) {
        int length = 0;
        for (uint32_t e = heads_[Low(edge)]; e != kNone; e = chain_[e]) {
            if (High(edges[e]) == High(edge)) return e;
            if (++length == kLongChain) return kEndless;
        }
        return kNone;
    };
    for (size_t next = 0; next < edges.size(); ++next) {
        const Edge edge = edges[next];
        work_.Spend(1);
        const uint32_t same = equal(edge);
        if (same == kEndless) {
            edges.erase(edges.begin() + kept, edges.begin() + next);
            MergeSorted();
            kept = static_cast<uint32_t>(edges.size());
            break;
        }
        if (same != kNone) {
            Absorb(edges[same], edge, lists_);
            continue;
        }
        chain_[kept] = std::exchange(heads_[Low(edge)], kept);
        edges[kept++] = edge;
    }
    edges.resize(kept);
    std::erase_if(edges, [&](const Edge& edge) {
        if (edge.from == edge.to) return !(edge.marks & (kPoint0 | kPoint1));
        return !lists_ && !edge.cover[0] && !edge.cover[1] && !edge.marks;
    });
}

// For nodes where very many edges meet.
void Net::MergeSorted() {
    const auto endsOf = [](const Edge& edge) { return std::pair(Low(edge), High(edge)); };
    std::ranges::stable_sort(edges, {}, endsOf);
    size_t kept = 0;
    for (size_t next = 0; next < edges.size(); ++next) {
        if (kept && endsOf(edges[kept - 1]) == endsOf(edges[next])) {
            Absorb(edges[kept - 1], edges[next], lists_);
        } else {
            edges[kept++] = edges[next];
        }
    }
    edges.resize(kept);
}

// Pieces that stay within a grid unit of a tested edge keep most of what is known about it.
void Net::Split(std::vector<uint64_t>& cracks, bool followsClosely) {
    SortCracks(cracks);
    MakeRoom(spare_, edges.size() + cracks.size());
    auto crack = cracks.begin();
    for (uint32_t e = 0; e < edges.size(); ++e) {
        Edge piece = edges[e];
        work_.Spend(1);
        if (crack == cracks.end() || *crack >> 32 != e) {
            spare_.push_back(piece);
            continue;
        }
        const uint32_t last = piece.to;
        const GridPoint start = points[piece.from], along = points[last] - start;
        stops_.clear();
        piece.tested = followsClosely ? Tested::AsPart : Tested::No;
        for (; crack != cracks.end() && *crack >> 32 == e; ++crack) {
            const auto node = static_cast<uint32_t>(*crack);
            const double offset = Cross(points[node] - start, along);
            if (offset * offset > kClose * kClose * SquaredLength(along)) {
                piece.tested = Tested::No;
                hasBent_ = true;
            }
            stops_.push_back({Dot(points[node] - start, along), node});
        }
        std::ranges::sort(stops_);
        stops_.push_back({0, last});
        for (const auto& [distance, node] : stops_) {
            piece.to = node;
            spare_.push_back(piece);
            piece.from = node;
        }
    }
    edges.swap(spare_);
}

}  // namespace ZEPH::topology
