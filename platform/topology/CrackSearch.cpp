#include "platform/topology/CrackSearch.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace ZEPH::topology {

static constexpr size_t kFew = 12;          // edges that are quicker tested than divided
static constexpr double kWide = 0x1p42;        // from here on the products of doubles lose whole units
static constexpr int kMostCells = 2048;      // in a row

std::vector<uint64_t>& CrackSearch::Run(double reach) {
    reach2_ = reach * reach * tolerance_ * tolerance_;
    cracks_.clear();
    const auto& points = net_.points;
    constexpr double kFar = std::numeric_limits<double>::infinity();
    Box all{kFar, kFar, -kFar, -kFar};
    const double margin = tolerance_ / 2 * (1 + 1e-9);
    boxes_.resize(net_.edges.size());
    for (size_t i = 0; i < boxes_.size(); ++i) {
        const GridPoint a = points[net_.edges[i].from], b = points[net_.edges[i].to];
        const Box box{std::min(a.x, b.x) - margin, std::min(a.y, b.y) - margin, std::max(a.x, b.x) + margin, std::max(a.y, b.y) + margin};
        all = {std::min(all.x0, box.x0), std::min(all.y0, box.y0), std::max(all.x1, box.x1), std::max(all.y1, box.y1)};
        boxes_[i] = box;
    }
    wide_ = std::max(all.x1 - all.x0, all.y1 - all.y0) > kWide;
    std::vector<uint32_t> edges(boxes_.size());
    std::iota(edges.begin(), edges.end(), 0);
    Divide(edges, all);
    return cracks_;
}

// The cells that an edge comes near to.
template <class Visit>
void CrackSearch::ForEachCell(uint32_t edge, const Raster& raster, Visit&& visit) const {
    const Box& box = boxes_[edge];
    const double more = tolerance_ / 2;     // a vertex that cuts the edge is the business of the cell that it lies in
    const int x0 = raster.Column(box.x0 - more), x1 = raster.Column(box.x1 + more), y0 = raster.Row(box.y0 - more), y1 = raster.Row(box.y1 + more);
    if (x0 == x1 || y0 == y1) {
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x) visit(raster.CellAt(x, y));
        return;
    }
    GridPoint a = net_.points[net_.edges[edge].from], b = net_.points[net_.edges[edge].to];
    if (a.y > b.y) std::swap(a, b);
    const double slope = (b.x - a.x) / std::max(b.y - a.y, 1.0);
    const double margin = tolerance_ * (2 + std::fabs(slope));
    for (int y = y0; y <= y1; ++y) {
        const double low = std::max(a.y, raster.box.y0 + y * raster.height - tolerance_);
        const double high = std::min(b.y, raster.box.y0 + (y + 1) * raster.height + tolerance_);
        const double xa = a.x + (low - a.y) * slope, xb = a.x + (high - a.y) * slope;
        const int first = std::max(x0, raster.Column(std::min(xa, xb) - margin)), last = std::min(x1, raster.Column(std::max(xa, xb) + margin));
        for (int x = first; x <= last; ++x) visit(raster.CellAt(x, y));
    }
}

CrackSearch::Raster::Raster(const Box& area, double cells, double narrowest) : box(area) {
    const double w = box.x1 - box.x0, h = box.y1 - box.y0, size = std::max(std::sqrt(w * h / cells), narrowest);
    auto count = [&](double length) { return std::clamp(static_cast<int>(length / size + 0.5), 1, kMostCells); };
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

void CrackSearch::Divide(std::span<const uint32_t> edges, const Box& box) {
    if (edges.size() <= kFew) return TestAll(edges, box);
    const Raster raster(box, edges.size() / 3.0, 4 * tolerance_);
    if (raster.Cells() == 1) return TestAll(edges, box);

    std::vector<uint32_t> starts(raster.Cells() + 2, 0);
    for (uint32_t e : edges) ForEachCell(e, raster, [&](size_t cell) { ++starts[cell + 2]; });
    double pairs = 0;
    for (size_t i = 2; i < starts.size(); ++i) {
        pairs += static_cast<double>(starts[i]) * starts[i];
        starts[i] += starts[i - 1];
    }
    // Long edges side by side come together in every cell.
    if (pairs > static_cast<double>(edges.size()) * edges.size() / 2) return TestAll(edges, box);
    std::vector<uint32_t> items(starts.back());
    for (uint32_t e : edges) ForEachCell(e, raster, [&](size_t cell) { items[starts[cell + 1]++] = e; });

    for (size_t cell = 0; cell < raster.Cells(); ++cell) {
        const std::span<const uint32_t> here(items.data() + starts[cell], items.data() + starts[cell + 1]);
        if (here.size() > 1) Divide(here, raster.BoxOf(cell));
    }
}

void CrackSearch::TestAll(std::span<const uint32_t> edges, const Box& cell) {
    if (edges.size() <= 64) {
        for (size_t i = 0; i < edges.size(); ++i)
            for (size_t j = i + 1; j < edges.size(); ++j) TestPair(edges[i], edges[j], cell);
        return;
    }
    std::vector<uint32_t> sorted(edges.begin(), edges.end());
    std::sort(sorted.begin(), sorted.end(), [&](uint32_t a, uint32_t b) { return boxes_[a].x0 != boxes_[b].x0 ? boxes_[a].x0 < boxes_[b].x0 : a < b; });
    for (size_t i = 0; i < sorted.size(); ++i)
        for (size_t j = i + 1; j < sorted.size() && boxes_[sorted[j]].x0 <= boxes_[sorted[i]].x1; ++j) TestPair(sorted[i], sorted[j], cell);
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

void CrackSearch::TestPair(uint32_t i, uint32_t j, const Box& cell) {
    const Edge &first = net_.edges[i], &second = net_.edges[j];
    if ((first.cohort == second.cohort && first.cohort) || !boxes_[i].Meets(boxes_[j])) return;
    const auto& points = net_.points;
    const GridPoint a = points[first.from], b = points[first.to], c = points[second.from], d = points[second.to];
    const bool sharesFrom = first.from == second.from || first.from == second.to;
    const bool sharesTo = first.to == second.from || first.to == second.to;
    if (second.from != first.from && second.from != first.to && cell.Holds(c) && IsBeside(c, a, b)) Crack(i, second.from);
    if (second.to != first.from && second.to != first.to && cell.Holds(d) && IsBeside(d, a, b)) Crack(i, second.to);
    if (!sharesFrom && cell.Holds(a) && IsBeside(a, c, d)) Crack(j, first.from);
    if (!sharesTo && cell.Holds(b) && IsBeside(b, c, d)) Crack(j, first.to);
    if (sharesFrom || sharesTo) return;

    const GridPoint ab = b - a, cd = d - c;
    if ((Cross(ab, c - a) > 0) == (Cross(ab, d - a) > 0)) return;
    const double sideA = Cross(cd, a - c), sideB = Cross(cd, b - c);
    if ((sideA > 0) == (sideB > 0)) return;
    const long double t = static_cast<long double>(sideA) / (static_cast<long double>(sideA) - sideB);
    const GridPoint crossing{static_cast<double>(a.x + t * ab.x), static_cast<double>(a.y + t * ab.y)};
    // Where an end lies beside the other edge, the two meet there and not at a point nearby.
    if (!cell.Holds(crossing) || IsBeside(c, a, b) || IsBeside(d, a, b) || IsBeside(a, c, d) || IsBeside(b, c, d)) return;
    const uint32_t node = net_.NodeAt({Round(crossing.x), Round(crossing.y)});
    if (node != first.from && node != first.to) Crack(i, node);
    if (node != second.from && node != second.to) Crack(j, node);
}

}  // namespace ZEPH::topology
