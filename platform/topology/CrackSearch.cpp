#include "platform/topology/CrackSearch.h"

#include <algorithm>
#include <limits>

namespace ZEPH::topology {

static constexpr size_t kFew = 32;          // lines that are quicker tested than divided
static constexpr size_t kMany = 64;         // lines that are worth sorting
static constexpr int kMostCells = 2048;     // in a row
static constexpr double kWide = 0x1p42;     // from here on the products of doubles lose whole units

std::vector<uint64_t>& CrackSearch::Run(Net& net, double reach) {
    net_ = &net;
    tolerance_ = net.store_.Tolerance();
    reach2_ = reach * reach * tolerance_ * tolerance_;
    cracks_.clear();
    lines_.clear();
    constexpr double kFar = std::numeric_limits<double>::infinity();
    Box all{kFar, kFar, -kFar, -kFar};
    for (uint32_t e = 0; e < net.edges.size(); ++e) {
        const Edge& edge = net.edges[e];
        const GridPoint a = net.points[edge.from], b = net.points[edge.to];
        const bool ahead = a.x <= b.x;
        const Line line{ahead ? a : b, ahead ? b : a, std::min(a.y, b.y), std::max(a.y, b.y),
                        ahead ? edge.from : edge.to, ahead ? edge.to : edge.from, e, edge.cohort, edge.cohort == Net::kSettled};
        lines_.push_back(line);
        all = {std::min(all.x0, line.a.x), std::min(all.y0, line.low), std::max(all.x1, line.b.x), std::max(all.y1, line.high)};
    }
    const double margin = 2 * tolerance_;
    all = {all.x0 - margin, all.y0 - margin, all.x1 + margin, all.y1 + margin};
    wide_ = std::max(all.x1 - all.x0, all.y1 - all.y0) > kWide;
    all_.resize(lines_.size());
    uint32_t next = 0;
    for (const bool settled : {false, true}) {
        for (uint32_t i = 0; i < lines_.size(); ++i) {
            if (lines_[i].settled == settled) all_[next++] = i;
        }
    }
    Divide(all_, all);
    return cracks_;
}

// The cells that a line comes near to: a vertex that cuts it is the business of the cell that holds the vertex.
template <class Visit>
void CrackSearch::ForEachCell(const Line& line, const Raster& raster, Visit&& visit) const {
    const double margin = tolerance_ * (1 + 1e-9);
    const int x0 = raster.Column(line.a.x - margin), x1 = raster.Column(line.b.x + margin);
    const int y0 = raster.Row(line.low - margin), y1 = raster.Row(line.high + margin);
    if (x0 == x1 || y0 == y1) {
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x) visit(raster.CellAt(x, y));
        return;
    }
    const GridPoint low = line.a.y <= line.b.y ? line.a : line.b, high = line.a.y <= line.b.y ? line.b : line.a;
    const double slope = (high.x - low.x) / std::max(high.y - low.y, 1.0), aside = tolerance_ * (2 + std::fabs(slope));
    for (int y = y0; y <= y1; ++y) {
        const double from = std::max(low.y, raster.box.y0 + y * raster.height - margin);
        const double to = std::min(high.y, raster.box.y0 + (y + 1) * raster.height + margin);
        const double xa = low.x + (from - low.y) * slope, xb = low.x + (to - low.y) * slope;
        const int first = std::max(x0, raster.Column(std::min(xa, xb) - aside)), last = std::min(x1, raster.Column(std::max(xa, xb) + aside));
        for (int x = first; x <= last; ++x) visit(raster.CellAt(x, y));
    }
}

CrackSearch::Raster::Raster(const Box& area, double cells, double narrowest) : box(area) {
    const double w = box.x1 - box.x0, h = box.y1 - box.y0, size = std::max(std::sqrt(w * h / cells), narrowest);
    auto count = [&](double length) { return static_cast<int>(std::clamp(length / size + 0.5, 1.0, double{kMostCells})); };
    columns = count(w);
    rows = count(h);
    width = w / columns;
    height = h / rows;
    perWidth = width > 0 ? 1 / width : 0;
    perHeight = height > 0 ? 1 / height : 0;
}

// Neighbours have their common border from the same formula, so that no point lies between them.
CrackSearch::Box CrackSearch::Raster::BoxOf(size_t cell) const {
    const auto x = static_cast<int>(cell % columns), y = static_cast<int>(cell / columns);
    return {box.x0 + x * width, box.y0 + y * height, x + 1 < columns ? box.x0 + (x + 1) * width : box.x1, y + 1 < rows ? box.y0 + (y + 1) * height : box.y1};
}

void CrackSearch::Divide(std::span<const uint32_t> lines, const Box& box) {
    if (lines.size() <= kFew) return TestAll(lines, box);
    const Raster raster(box, lines.size() / 3.0, 4 * tolerance_);
    if (raster.Cells() == 1) return TestMany(lines, box);

    // Cells with nothing but settled lines stay empty.
    std::vector<uint32_t> starts(raster.Cells() + 2, 0);
    std::vector<uint8_t> open(raster.Cells());
    for (uint32_t i : lines) {
        const bool settled = lines_[i].settled;
        ForEachCell(lines_[i], raster, [&](size_t cell) {
            open[cell] |= !settled;
            starts[cell + 2] += open[cell];
        });
    }
    double pairs = 0;
    for (size_t i = 2; i < starts.size(); ++i) {
        pairs += static_cast<double>(starts[i]) * starts[i];
        starts[i] += starts[i - 1];
    }
    // Long lines side by side come together in every cell.
    if (pairs > static_cast<double>(lines.size()) * lines.size() / 2) return TestMany(lines, box);
    std::vector<uint32_t> items(starts.back());
    for (uint32_t i : lines) {
        ForEachCell(lines_[i], raster, [&](size_t cell) {
            if (open[cell]) items[starts[cell + 1]++] = i;
        });
    }
    for (size_t cell = 0; cell < raster.Cells(); ++cell) {
        const std::span<const uint32_t> here(items.data() + starts[cell], items.data() + starts[cell + 1]);
        if (here.size() > 1) Divide(here, raster.BoxOf(cell));
    }
}

void CrackSearch::TestAll(std::span<const uint32_t> lines, const Box& cell) {
    for (size_t i = 0; i < lines.size(); ++i) {
        const Line& line = lines_[lines[i]];
        if (line.settled) return;
        for (size_t j = i + 1; j < lines.size(); ++j) {
            if (MayMeet(line, lines_[lines[j]])) TestPair(line, lines_[lines[j]], cell);
        }
    }
}

void CrackSearch::TestMany(std::span<const uint32_t> lines, const Box& cell) {
    if (lines.size() <= kMany) return TestAll(lines, cell);
    std::vector<uint32_t> sorted(lines.begin(), lines.end());
    std::sort(sorted.begin(), sorted.end(), [&](uint32_t i, uint32_t j) { return lines_[i].a.x != lines_[j].a.x ? lines_[i].a.x < lines_[j].a.x : i < j; });
    for (size_t i = 0; i < sorted.size(); ++i) {
        const Line& line = lines_[sorted[i]];
        for (size_t j = i + 1; j < sorted.size() && lines_[sorted[j]].a.x <= line.b.x + tolerance_; ++j) {
            if (MayMeet(line, lines_[sorted[j]])) TestPair(line, lines_[sorted[j]], cell);
        }
    }
}

double CrackSearch::Cross(GridPoint a, GridPoint b) const {
    return wide_ ? static_cast<double>(static_cast<long double>(a.x) * b.y - static_cast<long double>(a.y) * b.x) : topology::Cross(a, b);
}

bool CrackSearch::IsBeside(GridPoint p, GridPoint a, GridPoint b) const {
    const GridPoint along = b - a, fromA = p - a, fromB = p - b;
    const double length2 = Square(along), offset = Cross(along, fromA);
    if (!(offset * offset <= reach2_ * length2)) return false;
    // Both pieces have to be shorter than the edge, so that cutting comes to an end.
    const double place = Dot(along, fromA);
    return place > 0 && place < length2 && Square(fromA) < length2 && Square(fromB) < length2;
}

void CrackSearch::TestPair(const Line& p, const Line& q, const Box& cell) {
    if (p.from == q.from || p.from == q.to || p.to == q.from || p.to == q.to) return TestNeighbours(p, q, cell);

    // Apart when the ends of one lie on the same side of the other, and none of them near to it.
    auto isAside = [&](double a, double b, double near2) { return (a > 0) == (b > 0) && a * a > near2 && b * b > near2; };
    const GridPoint along = p.b - p.a, other = q.b - q.a;
    if (isAside(Cross(along, q.a - p.a), Cross(along, q.b - p.a), reach2_ * Square(along))) return;
    const double sideA = Cross(other, p.a - q.a), sideB = Cross(other, p.b - q.a);
    if (isAside(sideA, sideB, reach2_ * Square(other))) return;

    TestEnds(p, q, cell);
    TestEnds(q, p, cell);
    if ((sideA > 0) == (sideB > 0) || (Cross(along, q.a - p.a) > 0) == (Cross(along, q.b - p.a) > 0)) return;
    const long double t = static_cast<long double>(sideA) / (static_cast<long double>(sideA) - sideB);
    const GridPoint crossing{static_cast<double>(p.a.x + t * along.x), static_cast<double>(p.a.y + t * along.y)};
    // Where an end lies beside the other line, the two meet there and not at a point nearby.
    if (!cell.Holds(crossing) || IsBeside(q.a, p.a, p.b) || IsBeside(q.b, p.a, p.b) || IsBeside(p.a, q.a, q.b) || IsBeside(p.b, q.a, q.b)) return;
    const uint32_t node = net_->NodeAt({Round(crossing.x), Round(crossing.y)});
    if (node != p.from && node != p.to) Crack(p, node);
    if (node != q.from && node != q.to) Crack(q, node);
}

void CrackSearch::TestEnds(const Line& p, const Line& beside, const Box& cell) {
    if (cell.Holds(p.a) && IsBeside(p.a, beside.a, beside.b)) Crack(beside, p.from);
    if (cell.Holds(p.b) && IsBeside(p.b, beside.a, beside.b)) Crack(beside, p.to);
}

// Two lines from one node: the shorter may end beside the longer.
void CrackSearch::TestNeighbours(const Line& p, const Line& q, const Box& cell) {
    const bool fromP = p.from == q.from || p.from == q.to, fromQ = q.from == p.from || q.from == p.to;
    if ((fromP && (p.to == q.from || p.to == q.to)) || p.from == p.to || q.from == q.to) return;
    const GridPoint node = fromP ? p.a : p.b, endP = fromP ? p.b : p.a, endQ = fromQ ? q.b : q.a;
    if (Dot(endP - node, endQ - node) <= 0) return;
    if (Square(endP - node) < Square(endQ - node)) {
        if (cell.Holds(endP) && IsBeside(endP, node, endQ)) Crack(q, fromP ? p.to : p.from);
    } else {
        if (cell.Holds(endQ) && IsBeside(endQ, node, endP)) Crack(p, fromQ ? q.to : q.from);
    }
}

}  // namespace ZEPH::topology
