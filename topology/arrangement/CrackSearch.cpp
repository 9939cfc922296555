#include "topology/arrangement/CrackSearch.h"

#include <array>
#include <numeric>
#include <random>

#include "topology/base/Arrays.h"
#include "topology/arrangement/Bundles.h"
#include "topology/arrangement/Inputs.h"

namespace ZEPH::topology {

static constexpr size_t kFew = 32;         // edges that are quicker tested than divided
static constexpr size_t kMany = 64;        // edges that are worth sorting
static constexpr size_t kBundle = 256;     // long edges that are worth parting
static constexpr size_t kSown = 128;       // edges that are worth sampling for a crowd
static constexpr size_t kMostSeeds = 256;  // that are sown among them in one pass
static constexpr size_t kSpareTries = 4;   // so many more crossings of the sample may be lonely than crowded
static constexpr size_t kPairsInWork = 4;  // are tested in the time that an edge is put into cells
static constexpr double kEdgesInCell = 8;
static constexpr double kNarrowestCell = 4;  // in tolerances
static constexpr double kShort = 2.5;        // in tolerances: an edge from one side of another to the other side
static constexpr double kAboveHalf = 0.500001;

// A crossing takes that many times as long as putting an edge into cells.
static constexpr size_t kCrackInWork = 10;

void CrackSearch::Begin(Net& net, double reach) {
    net_ = &net;
    edges_ = net.edges.data();
    points_ = net.points.data();
    tolerance_ = net.store_.Tolerance();
    reach2_ = reach * reach * tolerance_ * tolerance_;
    cracks_.clear();
}

std::vector<uint64_t>& CrackSearch::RunAtNodes(Net& net, double reach, const NodeIndex& nodes) {
    Begin(net, reach);
    for (uint32_t e = 0; e < net.edges.size(); ++e) {
        const GridPoint from = points_[edges_[e].from], to = points_[edges_[e].to];
        nodes.ForEachNear(from, to, 2 * kAboveHalf * tolerance_, [&](uint32_t node) { TestNode(node, e); });
    }
    return cracks_;
}

std::vector<uint64_t>& CrackSearch::Run(Net& net, Reach reach, size_t limit, const Watch& watch) {
    Begin(net, reach.any);
    cornerReach2_ = reach.inCorners * reach.inCorners * tolerance_ * tolerance_;
    looksAtGiven_ = reach.ofGivenLines && net.inputs_.HasMovedPoints();
    limit_ = limit;
    hasSown_ = false;
    SetSize(boxes_, net.edges.size());
    Box all = Box::Empty();
    for (size_t e = 0; e < boxes_.size(); ++e) {
        boxes_[e] = Box::Round(points_[edges_[e].from], points_[edges_[e].to], tolerance_ * kAboveHalf);
        all.Add(boxes_[e]);
    }
    wide_ = std::max(all.x1 - all.x0, all.y1 - all.y0) > kWide;
    SortByNeed();
    Divide(order_, all, watch);
    if (boxes_.size() > Net::kLarge) Release(boxes_);
    return cracks_;
}

void CrackSearch::SortByNeed() {
    const std::vector<Edge>& edges = net_->edges;
    if (std::none_of(edges.begin(), edges.end(), [](const Edge& edge) { return edge.tested != Tested::No; })) {
        needs_.assign(edges.size(), kAll);
        SetSize(order_, edges.size());
        std::iota(order_.begin(), order_.end(), 0);
        return;
    }
    touched_.assign(net_->points.size(), false);
    for (const Edge& edge : edges) {
        const bool open = edge.tested != Tested::Yes;
        touched_[edge.from] |= open;
        touched_[edge.to] |= open;
    }
    SetSize(needs_, edges.size());
    std::array<uint32_t, 5> starts{};
    for (uint32_t e = 0; e < edges.size(); ++e) {
        const Edge& edge = edges[e];
        needs_[e] = edge.tested == Tested::No                 ? kAll
                    : edge.tested == Tested::AsPart           ? kFresh
                    : touched_[edge.from] | touched_[edge.to] ? kNeighbours
                                                              : kUntested;
        ++starts[needs_[e] + 1];
    }
    for (size_t i = 1; i < starts.size(); ++i) starts[i] += starts[i - 1];
    // Without edges that have to be tested against all, those far from the others have no part in this.
    SetSize(order_, starts[starts[1] ? kUntested + 1 : kUntested]);
    for (uint32_t e = 0; e < edges.size(); ++e) {
        if (const uint32_t position = starts[needs_[e]]++; position < order_.size()) order_[position] = e;
    }
}

// The cells that an edge comes near to: a vertex that cuts it is the business of the cell that holds the vertex.
template <class Visit>
void CrackSearch::ForEachCell(uint32_t edge, const Raster& raster, Visit&& visit) const {
    raster.ForEachCell(points_[edges_[edge].from], points_[edges_[edge].to], 2 * kAboveHalf * tolerance_, visit);
}

void CrackSearch::Divide(std::span<const uint32_t> edges, const Box& box, const Watch& watch) {
    watch.Spend(edges.size());
    if (edges.size() <= kFew) return TestAll(edges, box);
    const Raster raster(box, static_cast<double>(edges.size()) / kEdgesInCell, kNarrowestCell * tolerance_);
    if (raster.Cells() == 1) return TestMany(edges, box, watch);

    // Tested edges come only into cells where somebody needs them. Those who do come first.
    std::vector<Need> neediest(raster.Cells(), kUntested);
    const auto forEachEntry = [&](auto put) {
        for (uint32_t edge : edges) {
            const Need need = needs_[edge];
            ForEachCell(edge, raster, [&](size_t cell) {
                if (need <= kFresh) neediest[cell] = std::min(neediest[cell], need);
                if (neediest[cell] == kAll || (neediest[cell] == kFresh && need != kUntested)) put(cell, edge);
            });
        }
    };
    Buckets cells;
    cells.Count(raster.Cells(), forEachEntry);
    // Long edges side by side come together in every cell. Short ones that flock in one place part further down.
    const bool areLong = cells.Counted() > edges.size() + edges.size() / 2;
    if (areLong && cells.Pairs() > static_cast<double>(edges.size() * edges.size()) / 4) {
        if (edges.size() < kBundle) return TestMany(edges, box, watch);
        const auto test = [&](auto bundle, auto nodes, const Watch& part) {
            TestNodes(nodes, bundle, box, part);
            TestMany(bundle, box, part);
        };
        return ForEachBundle(*net_, edges, tolerance_, watch, test);
    }
    cells.Place(forEachEntry);
    for (size_t cell = 0; cell < raster.Cells() && !IsOverLimit(); ++cell) {
        if (cells[cell].size() > 1) Divide(cells[cell], raster.BoxOf(cell), watch.Step(cell, raster.Cells()));
    }
}

void CrackSearch::TestAll(std::span<const uint32_t> edges, const Box& cell) {
    for (size_t i = 0; i < edges.size() && needs_[edges[i]] <= kFresh; ++i) {
        const Box box = boxes_[edges[i]];
        for (size_t j = i + 1; j < edges.size(); ++j) {
            if (box.Meets(boxes_[edges[j]])) TestPair(edges[i], edges[j], cell);
        }
    }
}

// Where many edges pass by the crossing of any two, a few of these crossings draw them together, and most of the others
// never come to be. Makes such nodes, all over the edges, and answers whether there were any.
bool CrackSearch::Sow(std::span<const uint32_t> edges, const Box& cell, const Watch& watch) {
    const auto passes = [&](uint32_t edge, GridPoint p) {
        return IsBeside(p, points_[edges_[edge].from], points_[edges_[edge].to]);
    };
    const auto isCrowded = [&](GridPoint p) {
        size_t passing = 0;
        return std::ranges::any_of(edges, [&](uint32_t edge) { return passes(edge, p) && ++passing > limit_; });
    };
    std::vector<GridPoint> seeds;
    std::minstd_rand random;  // the same numbers each time
    size_t lonely = 0;
    const auto isWorthMore = [&] { return seeds.size() < kMostSeeds && lonely < seeds.size() + kSpareTries; };
    for (size_t tries = 0; tries < edges.size() && isWorthMore(); ++tries) {
        const uint32_t i = edges[random() % edges.size()], j = edges[random() % edges.size()];
        const std::optional<GridPoint> position = PlainCrossing(i, j, cell);
        if (!position || std::ranges::any_of(seeds, [&](GridPoint p) { return passes(i, p) && passes(j, p); }))
            continue;
        if (isCrowded(*position)) {
            seeds.push_back(*position);
        } else {
            ++lonely;
        }
    }
    watch.Spend(edges.size());
    for (GridPoint seed : seeds) NodeAt(seed);
    hasSown_ |= !seeds.empty();
    return !seeds.empty();
}

void CrackSearch::TestMany(std::span<const uint32_t> edges, const Box& cell, const Watch& watch) {
    if (edges.size() <= kMany) return TestAll(edges, cell);
    if (edges.size() > kSown && Sow(edges, cell, watch)) return;
    std::vector<uint32_t> sorted(edges.begin(), edges.end());
    std::ranges::sort(sorted, {}, [&](uint32_t edge) { return std::pair(boxes_[edge].x0, edge); });
    for (size_t i = 0; i < sorted.size() && !IsOverLimit(); ++i) {
        watch.Step(i, sorted.size()).Spend(sorted.size() / kPairsInWork);
        const Box box = boxes_[sorted[i]];
        const size_t before = cracks_.size();
        for (size_t j = i + 1; j < sorted.size() && boxes_[sorted[j]].x0 <= box.x1; ++j) {
            const bool needed = std::min(needs_[sorted[i]], needs_[sorted[j]]) <= kFresh;
            if (needed && box.Meets(boxes_[sorted[j]])) TestPair(sorted[i], sorted[j], cell);
        }
        watch.Spend(kCrackInWork * (cracks_.size() - before));
    }
}

void CrackSearch::TestNodes(std::span<const uint32_t> nodes, std::span<const uint32_t> edges, const Box& cell,
                            const Watch& watch) {
    for (uint32_t node : nodes) {
        if (!cell.Holds(points_[node]) || IsOverLimit()) continue;
        watch.Spend(edges.size() / kPairsInWork);
        for (uint32_t edge : edges) TestNode(node, edge);
    }
}

double CrackSearch::Cross(GridPoint a, GridPoint b) const {
    if (!wide_) return ZEPH::Cross(a, b);
    return static_cast<double>(static_cast<long double>(a.x) * b.y - static_cast<long double>(a.y) * b.x);
}

bool CrackSearch::IsWithin(double reach2, GridPoint p, GridPoint a, GridPoint b) const {
    const GridPoint along = b - a, fromA = p - a, fromB = p - b;
    const double length2 = SquaredLength(along), offset = Cross(along, fromA);
    if (!(offset * offset <= reach2 * length2)) return false;
    // Both pieces have to be shorter than the edge, so that cutting comes to an end.
    const double position = Dot(along, fromA);
    return position > 0 && position < length2 && SquaredLength(fromA) < length2 && SquaredLength(fromB) < length2;
}

void CrackSearch::TestPair(uint32_t i, uint32_t j, const Box& cell) {
    const Edge &p = edges_[i], &q = edges_[j];
    const auto isEndOfQ = [&](uint32_t node) { return (node == q.from) | (node == q.to); };
    const uint32_t shared = isEndOfQ(p.from) ? p.from : isEndOfQ(p.to) ? p.to : kNone;
    if (shared == kNone) {
        if (p.cohort != q.cohort || !p.cohort) TestApart(i, j, cell);
        return;
    }
    // Two edges from one node: the shorter may end beside the longer.
    const uint32_t endP = p.from ^ p.to ^ shared, endQ = q.from ^ q.to ^ shared;
    const GridPoint node = points_[shared], toP = points_[endP] - node, toQ = points_[endQ] - node;
    if (Dot(toP, toQ) <= 0 || endP == endQ) return;
    const bool pIsShorter = SquaredLength(toP) < SquaredLength(toQ);
    const uint32_t near = pIsShorter ? endP : endQ, far = pIsShorter ? endQ : endP;
    if (!cell.Holds(points_[near])) return;
    const bool isShort = SquaredDistance(node, points_[far]) < kShort * kShort * tolerance_ * tolerance_;
    const uint32_t longer = pIsShorter ? j : i;
    const bool isBeside = IsWithin(isShort ? cornerReach2_ : reach2_, points_[near], node, points_[far]);
    if (isBeside || (looksAtGiven_ && IsOnGivenLine(pIsShorter ? i : j, near, longer))) Crack(longer, near);
}

// A stretch of a border may begin a little to one side of it and end to the other. Once both have one beginning, the end lies
// farther beside the border than it did. Sides of areas are left as they are: where these go on, slivers would stay.
bool CrackSearch::IsOnGivenLine(uint32_t stretch, uint32_t end, uint32_t border) const {
    constexpr double kFarthest = 2;  // tolerances
    const GridPoint from = points_[edges_[border].from], to = points_[edges_[border].to];
    if (!IsWithin(kFarthest * kFarthest * tolerance_ * tolerance_, points_[end], from, to)) return false;
    const Inputs& inputs = net_->inputs_;
    const auto lineOf = [&](uint32_t edge) {
        const uint32_t source = edges_[edge].source;
        return net_->lists_ ? net_->lists_->AnyLineOf(source) : source;
    };
    const uint32_t line = lineOf(border);  // one in the place of a curve has not been given
    return inputs.EntryOf(lineOf(stretch)).kind == PathKind::Line && !inputs.CurveOf(line).run &&
           inputs.IsBesideGiven(inputs.EndsOf(line), points_[end]);
}

void CrackSearch::TestApart(uint32_t i, uint32_t j, const Box& cell) {
    // Apart when the ends of one lie on the same side of the other, and none of them near to it.
    const Edge &p = edges_[i], &q = edges_[j];
    const GridPoint a = points_[p.from], b = points_[p.to], c = points_[q.from], d = points_[q.to];
    const GridPoint ab = b - a, cd = d - c;
    auto isAside = [](double from, double to, double near2) {
        return (from > 0) == (to > 0) && from * from > near2 && to * to > near2;
    };
    const double sideC = Cross(ab, c - a), sideD = Cross(ab, d - a);
    if (isAside(sideC, sideD, reach2_ * SquaredLength(ab))) return;
    const double sideA = Cross(cd, a - c), sideB = Cross(cd, b - c);
    if (isAside(sideA, sideB, reach2_ * SquaredLength(cd))) return;

    TestEnds(i, j, cell);
    TestEnds(j, i, cell);
    const std::optional<GridPoint> crossing = PlainCrossing(i, j, cell);
    if (!crossing) return;
    const uint32_t node = NodeAt(*crossing);
    if (node != p.from && node != p.to) Crack(i, node);
    if (node != q.from && node != q.to) Crack(j, node);
}

inline std::optional<GridPoint> CrackSearch::PlainCrossing(uint32_t i, uint32_t j, const Box& cell) const {
    const Edge &p = edges_[i], &q = edges_[j];
    const GridPoint a = points_[p.from], b = points_[p.to], c = points_[q.from], d = points_[q.to];
    const double sideA = Cross(d - c, a - c), sideB = Cross(d - c, b - c);
    if (sideA * sideB >= 0 || Cross(b - a, c - a) * Cross(b - a, d - a) >= 0) return std::nullopt;
    const GridPoint crossing = CrossingOf(a, b, sideA, sideB);
    // Of two edges that follow each other along one line, rounding may give any signs.
    if (!cell.Holds(crossing) || Dot(crossing - c, crossing - d) >= 0) return std::nullopt;
    // Where an end lies beside the other edge, the two meet there and not at a point nearby.
    if (IsBeside(a, c, d) || IsBeside(b, c, d) || IsBeside(c, a, b) || IsBeside(d, a, b)) return std::nullopt;
    return GridPoint{Round(crossing.x), Round(crossing.y)};
}

uint32_t CrackSearch::NodeAt(GridPoint p) {
    const uint32_t node = net_->NodeAt(p);
    points_ = net_->points.data();
    return node;
}

void CrackSearch::TestEnds(uint32_t i, uint32_t beside, const Box& cell) {
    for (uint32_t node : {edges_[i].from, edges_[i].to}) {
        if (cell.Holds(points_[node])) TestNode(node, beside);
    }
}

inline void CrackSearch::TestNode(uint32_t node, uint32_t edge) {
    if (IsBeside(points_[node], points_[edges_[edge].from], points_[edges_[edge].to])) Crack(edge, node);
}

}  // namespace ZEPH::topology
