/*
 * Finds where the edges of a net have to be cut: at nodes that lie beside an edge, and at
 * crossings, for which it asks the net for a node. Run puts a box round each edge, orders the
 * edges by how much testing they still need, and lets Divide spread them over ever smaller rasters
 * until few enough are left to test in pairs. A pair may come together in several cells, but a
 * crack is noted only in a cell that holds its point. The order by need has to survive every
 * division, since both the counting in Divide and the early stop in TestAll rest on it.
 */
#include "platform/topology/CrackSearch.h"

#include <array>
#include <numeric>

#include "platform/topology/Arrays.h"

namespace ZEPH::topology {

static constexpr size_t kFew = 32;          // edges that are quicker tested than divided
static constexpr size_t kMany = 64;         // edges that are worth sorting
static constexpr int kMostCells = 2048;     // in a row
// Two boxes that are each widened by half the tolerance meet when their contents are a tolerance
// apart. The excess makes up for rounding.
static constexpr double kAboveHalf = 0.500001;

// `reach` counts in tolerances. The result is this object's own list, which the next run clears.
std::vector<uint64_t>& CrackSearch::Run(Net& net, double reach) {
    net_ = &net;
    edges_ = net.edges.data();
    points_ = net.points.data();
    tolerance_ = net.store_.Tolerance();
    reach2_ = reach * reach * tolerance_ * tolerance_;
    cracks_.clear();
    SetSize(boxes_, net.edges.size());
    Box all = Box::Empty();
    for (size_t e = 0; e < boxes_.size(); ++e) {
        boxes_[e] = Box::Round(points_[edges_[e].from], points_[edges_[e].to], tolerance_ * kAboveHalf);
        all.Add(boxes_[e]);
    }
    // Over a wide extent the products in Cross grow too large for a double to keep their small
    // differences, so it changes to long double.
    wide_ = std::max(all.x1 - all.x0, all.y1 - all.y0) > kWide;
    SortByNeed();
    Divide(order_, all);
    return cracks_;
}

// A counting sort by need, which keeps the edges of equal need in their order. A net with no
// tested edge skips it, as all its edges have the same need.
void CrackSearch::SortByNeed() {
    const std::vector<Edge>& edges = net_->edges;
    if (std::none_of(edges.begin(), edges.end(), [](const Edge& edge) { return edge.tested != Tested::No; })) {
        needs_.assign(edges.size(), kAll);
        SetSize(order_, edges.size());
        std::iota(order_.begin(), order_.end(), 0);
        return;
    }
    touched_.assign(net_->points.size(), false);
    // Marks the nodes of edges that are not fully tested. A tested edge at such a node is a
    // neighbour and takes part even where no wholly untested edge is near.
    for (const Edge& edge : edges) {
        const bool open = edge.tested != Tested::Yes;
        touched_[edge.from] |= open;
        touched_[edge.to] |= open;
    }
    SetSize(needs_, edges.size());
    std::array<uint32_t, 5> starts{};
    for (uint32_t e = 0; e < edges.size(); ++e) {
        const Edge& edge = edges[e];
        needs_[e] = edge.tested == Tested::No       ? kAll
                    : edge.tested == Tested::AsPart ? kFresh
                    : touched_[edge.from] | touched_[edge.to] ? kNeighbours : kUntested;
        ++starts[needs_[e] + 1];
    }
    for (size_t i = 1; i < starts.size(); ++i) starts[i] += starts[i - 1];
    // Without edges that have to be tested against all, those far from the others have no part in this.
    SetSize(order_, starts[starts[1] ? kUntested + 1 : kUntested]);
    // After the sums, starts[1] is the number of edges that need all others. With counts of 0, 2,
    // 3 and 5 the starts are 0, 0, 2, 5, 10. As starts[1] is 0, the order holds 5 edges, and the
    // last group gets places 5 to 9 and is left out.
    for (uint32_t e = 0; e < edges.size(); ++e) {
        if (const uint32_t place = starts[needs_[e]]++; place < order_.size()) order_[place] = e;
    }
}

// The cells that an edge comes near to: a vertex that cuts it is the business of the cell that holds the vertex.
template <class Visit>
void CrackSearch::ForEachCell(uint32_t e, const Raster& raster, Visit&& visit) const {
    // Has to visit the same cells each time for the same edge and raster: Divide first counts with
    // it and then fills the places it counted.
    const Box& box = boxes_[e];
    const double more = tolerance_ * kAboveHalf;
    const int x0 = raster.Column(box.x0 - more), x1 = raster.Column(box.x1 + more), y0 = raster.Row(box.y0 - more), y1 = raster.Row(box.y1 + more);
    if (x0 == x1 || y0 == y1) {
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x) visit(raster.CellAt(x, y));
        return;
    }
    GridPoint low = points_[edges_[e].from], high = points_[edges_[e].to];
    if (low.y > high.y) std::swap(low, high);
    // A level edge takes a height of 1, so that nothing is divided by zero. `aside` grows with the
    // slope, because on a flat edge a small step up or down is a long way sideways.
    const double slope = (high.x - low.x) / std::max(high.y - low.y, 1.0), margin = 2 * more, aside = tolerance_ * (2 + std::fabs(slope));
    // For each row, takes the piece of the edge within it, slightly lengthened, and visits the
    // columns that this piece spans.
    for (int y = y0; y <= y1; ++y) {
        const double from = std::max(low.y, raster.box.y0 + y * raster.height - margin);
        const double to = std::min(high.y, raster.box.y0 + (y + 1) * raster.height + margin);
        const double xa = low.x + (from - low.y) * slope, xb = low.x + (to - low.y) * slope;
        const int first = std::max(x0, raster.Column(std::min(xa, xb) - aside)), last = std::min(x1, raster.Column(std::max(xa, xb) + aside));
        for (int x = first; x <= last; ++x) visit(raster.CellAt(x, y));
    }
}

CrackSearch::Raster::Raster(const Box& area, double cells, double narrowest) : box(area) {
    // The side of a square cell that would give the wanted number. A box of 800 by 200 and 16
    // cells make sqrt(160000 / 16) = 100, thus 8 columns and 2 rows, if `narrowest` is no larger.
    const double w = box.x1 - box.x0, h = box.y1 - box.y0, size = std::max(std::sqrt(w * h / cells), narrowest);
    auto count = [&](double length) { return static_cast<int>(std::clamp(length / size + 0.5, 1.0, double{kMostCells})); };
    columns = count(w);
    rows = count(h);
    width = w / columns;
    height = h / rows;
    // A box without width has one over zero here; 0 puts everything into the first column instead.
    perWidth = width > 0 ? 1 / width : 0;
    perHeight = height > 0 ? 1 / height : 0;
}

// Neighbours have their common border from the same formula, so that no point lies between them.
Box CrackSearch::Raster::BoxOf(size_t cell) const {
    const auto x = static_cast<int>(cell % columns), y = static_cast<int>(cell / columns);
    // The last column and row take the far side of the box itself, so that rounding leaves no
    // strip uncovered.
    return {box.x0 + x * width, box.y0 + y * height, x + 1 < columns ? box.x0 + (x + 1) * width : box.x1, y + 1 < rows ? box.y0 + (y + 1) * height : box.y1};
}

// Each division that goes on leaves at most half of the n * n pairs, so no cell has more than
// about 0.71 * n edges, and the recursion comes to an end.
void CrackSearch::Divide(std::span<const uint32_t> edges, const Box& box) {
    if (edges.size() <= kFew) return TestAll(edges, box);
    const Raster raster(box, edges.size() / 8.0, 4 * tolerance_);
    if (raster.Cells() == 1) return TestMany(edges, box);

    // Tested edges come only into cells where somebody needs them.
    constexpr uint8_t kSome = 1, kEvery = 2;
    std::vector<uint32_t> starts(raster.Cells() + 2, 0);
    std::vector<uint8_t> needed(raster.Cells());
    // Edges with work of their own come in everywhere. Tested neighbours come in where any such
    // edge is, other tested ones only where an edge needs all.
    auto comesIn = [&](Need need, size_t cell) { return need <= kFresh || needed[cell] & (need == kNeighbours ? kSome | kEvery : kEvery); };
    // Those that set `needed` come first in the order, so it is complete before the first tested
    // edge is counted. In another order the counts would not match the filling below.
    for (uint32_t e : edges) {
        const Need need = needs_[e];
        ForEachCell(e, raster, [&](size_t cell) {
            if (need <= kFresh) needed[cell] |= need == kAll ? kEvery : kSome;
            starts[cell + 2] += comesIn(need, cell);
        });
    }
    double pairs = 0;
    for (size_t i = 2; i < starts.size(); ++i) {
        pairs += static_cast<double>(starts[i]) * starts[i];
        starts[i] += starts[i - 1];
    }
    // Long edges side by side come together in every cell.
    if (pairs > static_cast<double>(edges.size()) * edges.size() / 2) return TestMany(edges, box);
    // Filling moves starts[cell + 1] from the beginning of a cell to its end, which is where the
    // next cell begins. Going through `edges` in order keeps the order by need within each cell.
    std::vector<uint32_t> items(starts.back());
    for (uint32_t e : edges) {
        ForEachCell(e, raster, [&](size_t cell) {
            if (comesIn(needs_[e], cell)) items[starts[cell + 1]++] = e;
        });
    }
    for (size_t cell = 0; cell < raster.Cells(); ++cell) {
        const std::span<const uint32_t> here(items.data() + starts[cell], items.data() + starts[cell + 1]);
        if (here.size() > 1) Divide(here, raster.BoxOf(cell));
    }
}

void CrackSearch::TestAll(std::span<const uint32_t> edges, const Box& cell) {
    // Stops at the first tested edge: from there on all are tested, and pairs among them are not
    // needed.
    for (size_t i = 0; i < edges.size() && needs_[edges[i]] <= kFresh; ++i) {
        const Box box = boxes_[edges[i]];
        for (size_t j = i + 1; j < edges.size(); ++j) {
            if (box.Meets(boxes_[edges[j]])) TestPair(edges[i], edges[j], cell);
        }
    }
}

void CrackSearch::TestMany(std::span<const uint32_t> edges, const Box& cell) {
    if (edges.size() <= kMany) return TestAll(edges, cell);
    std::vector<uint32_t> sorted(edges.begin(), edges.end());
    // Sorted by their left sides, so that the inner loop can stop at the first box that begins
    // beyond the right side of this one. This loses the order by need, which is why each pair is
    // asked for it below.
    std::sort(sorted.begin(), sorted.end(), [&](uint32_t i, uint32_t j) { return boxes_[i].x0 != boxes_[j].x0 ? boxes_[i].x0 < boxes_[j].x0 : i < j; });
    for (size_t i = 0; i < sorted.size(); ++i) {
        const Box box = boxes_[sorted[i]];
        for (size_t j = i + 1; j < sorted.size() && boxes_[sorted[j]].x0 <= box.x1; ++j) {
            if (box.Meets(boxes_[sorted[j]]) && std::min(needs_[sorted[i]], needs_[sorted[j]]) <= kFresh) TestPair(sorted[i], sorted[j], cell);
        }
    }
}

double CrackSearch::Cross(GridPoint a, GridPoint b) const {
    return wide_ ? static_cast<double>(static_cast<long double>(a.x) * b.y - static_cast<long double>(a.y) * b.x) : ZEPH::Cross(a, b);
}

// The cross product is the distance from the line times the length, so the squares compare without
// a root or a division. An edge without length fails at `place > 0`.
bool CrackSearch::IsBeside(GridPoint p, GridPoint a, GridPoint b) const {
    const GridPoint along = b - a, fromA = p - a, fromB = p - b;
    const double length2 = SquaredLength(along), offset = Cross(along, fromA);
    if (!(offset * offset <= reach2_ * length2)) return false;
    // Both pieces have to be shorter than the edge, so that cutting comes to an end.
    const double place = Dot(along, fromA);
    // With a at (0, 0), b at (10, 0) and p at (9, 5), place is 90 and lies below 100, but the
    // piece from a has the squared length 106, so p does not count.
    return place > 0 && place < length2 && SquaredLength(fromA) < length2 && SquaredLength(fromB) < length2;
}

void CrackSearch::TestPair(uint32_t i, uint32_t j, const Box& cell) {
    const Edge &p = edges_[i], &q = edges_[j];
    const uint32_t shared = (p.from == q.from) | (p.from == q.to) ? p.from : (p.to == q.from) | (p.to == q.to) ? p.to : kNone;
    if (shared == kNone) {
        // Edges of the same cohort are not tested against each other, unless it is 0.
        if (p.cohort != q.cohort || !p.cohort) TestApart(i, j, cell);
        return;
    }
    // Two edges from one node: the shorter may end beside the longer.
    const uint32_t endP = p.from ^ p.to ^ shared, endQ = q.from ^ q.to ^ shared;
    const GridPoint node = points_[shared], toP = points_[endP] - node, toQ = points_[endQ] - node;
    // At a right angle or more, neither end can lie beside the other edge. Two edges between the
    // same nodes have nothing to cut.
    if (Dot(toP, toQ) <= 0 || endP == endQ) return;
    const bool first = SquaredLength(toP) < SquaredLength(toQ);
    const uint32_t end = first ? endP : endQ;
    // The longer edge is the one cut. If both are equally long neither is, as IsBeside wants
    // pieces shorter than the edge.
    if (cell.Holds(points_[end]) && IsBeside(points_[end], node, points_[first ? endQ : endP])) Crack(first ? j : i, end);
}

void CrackSearch::TestApart(uint32_t i, uint32_t j, const Box& cell) {
    // Apart when the ends of one lie on the same side of the other, and none of them near to it.
    const Edge &p = edges_[i], &q = edges_[j];
    const GridPoint a = points_[p.from], b = points_[p.to], c = points_[q.from], d = points_[q.to], ab = b - a, cd = d - c;
    auto isAside = [](double from, double to, double near2) { return (from > 0) == (to > 0) && from * from > near2 && to * to > near2; };
    const double sideC = Cross(ab, c - a), sideD = Cross(ab, d - a);
    if (isAside(sideC, sideD, reach2_ * SquaredLength(ab))) return;
    const double sideA = Cross(cd, a - c), sideB = Cross(cd, b - c);
    if (isAside(sideA, sideB, reach2_ * SquaredLength(cd))) return;

    TestEnds(i, j, cell);
    TestEnds(j, i, cell);
    // A crossing needs the ends of each edge on different sides of the other. It also makes sideA
    // and sideB differ, which the interpolation between them relies on.
    if ((sideA > 0) == (sideB > 0) || (sideC > 0) == (sideD > 0)) return;
    const GridPoint crossing = CrossingOf(a, b, sideA, sideB);
    // Of two edges that follow each other along one line, rounding may give any signs.
    if (Dot(crossing - c, crossing - d) >= 0) return;
    // Where an end lies beside the other edge, the two meet there and not at a point nearby.
    if (!cell.Holds(crossing) || IsBeside(a, c, d) || IsBeside(b, c, d) || IsBeside(c, a, b) || IsBeside(d, a, b)) return;
    // The net may add a node here and move its points, so `points_` is fetched again before
    // anything else reads it.
    const uint32_t node = net_->NodeAt({Round(crossing.x), Round(crossing.y)});
    points_ = net_->points.data();
    // Rounding can lead to an end of the edge itself, where a cut would leave a piece without
    // length.
    if (node != p.from && node != p.to) Crack(i, node);
    if (node != q.from && node != q.to) Crack(j, node);
}

void CrackSearch::TestEnds(uint32_t i, uint32_t beside, const Box& cell) {
    const Edge& edge = edges_[beside];
    for (uint32_t node : {edges_[i].from, edges_[i].to}) {
        const GridPoint p = points_[node];
        if (cell.Holds(p) && IsBeside(p, points_[edge.from], points_[edge.to])) Crack(beside, node);
    }
}

}  // namespace ZEPH::topology
