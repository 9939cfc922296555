#include "platform/topology/CrackSearch.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace ZEPH::topology {

static constexpr size_t kFew = 12;          // edges that are quicker tested than divided
static constexpr int kDeepest = 12;

std::vector<uint64_t>& CrackSearch::Run(double share) {
    reach2_ = share * tolerance_ * tolerance_;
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
    std::vector<uint32_t> edges(boxes_.size());
    std::iota(edges.begin(), edges.end(), 0);
    Divide(edges, all, 0);
    return cracks_;
}

// The cells that an edge comes near to.
template <class Visit>
void CrackSearch::ForEachCell(uint32_t edge, const Raster& raster, Visit&& visit) const {
    const Box& box = boxes_[edge];
    const int x0 = raster.Column(box.x0), x1 = raster.Column(box.x1), y0 = raster.Row(box.y0), y1 = raster.Row(box.y1);
    if (x0 == x1 || y0 == y1) {
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x) visit(static_cast<size_t>(y) * raster.side + x);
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
        for (int x = first; x <= last; ++x) visit(static_cast<size_t>(y) * raster.side + x);
    }
}

void CrackSearch::Divide(std::span<const uint32_t> edges, const Box& box, int depth) {
    if (edges.size() <= kFew || depth > kDeepest) return TestAll(edges);
    Raster raster{box, std::clamp(static_cast<int>(std::sqrt(edges.size() / 3.0)), 2, 1024), 0, 0, 0, 0};
    raster.width = (box.x1 - box.x0) / raster.side;
    raster.height = (box.y1 - box.y0) / raster.side;
    if (!(raster.width > 4 * tolerance_) && !(raster.height > 4 * tolerance_)) return TestAll(edges);
    raster.perWidth = raster.width > 0 ? 1 / raster.width : 0;
    raster.perHeight = raster.height > 0 ? 1 / raster.height : 0;

    const size_t cells = static_cast<size_t>(raster.side) * raster.side;
    std::vector<uint32_t> starts(cells + 2, 0);
    for (uint32_t e : edges) ForEachCell(e, raster, [&](size_t cell) { ++starts[cell + 2]; });
    for (size_t i = 2; i < starts.size(); ++i) starts[i] += starts[i - 1];
    if (depth > 2 && starts.back() > edges.size() * 6) return TestAll(edges);       // dividing does not part them
    std::vector<uint32_t> items(starts.back());
    for (uint32_t e : edges) ForEachCell(e, raster, [&](size_t cell) { items[starts[cell + 1]++] = e; });

    for (size_t cell = 0; cell < cells; ++cell) {
        const std::span<const uint32_t> here(items.data() + starts[cell], items.data() + starts[cell + 1]);
        if (here.size() < 2) continue;
        if (here.size() <= kFew) {
            TestAll(here);
            continue;
        }
        const size_t x = cell % raster.side, y = cell / raster.side;
        const GridPoint corner{box.x0 + x * raster.width, box.y0 + y * raster.height};
        Divide(here, {corner.x, corner.y, corner.x + raster.width, corner.y + raster.height}, depth + 1);
    }
}

void CrackSearch::TestAll(std::span<const uint32_t> edges) {
    if (edges.size() <= 64) {
        for (size_t i = 0; i < edges.size(); ++i)
            for (size_t j = i + 1; j < edges.size(); ++j) TestPair(edges[i], edges[j]);
        return;
    }
    std::vector<uint32_t> sorted(edges.begin(), edges.end());
    std::sort(sorted.begin(), sorted.end(), [&](uint32_t a, uint32_t b) { return boxes_[a].x0 < boxes_[b].x0; });
    for (size_t i = 0; i < sorted.size(); ++i)
        for (size_t j = i + 1; j < sorted.size() && boxes_[sorted[j]].x0 <= boxes_[sorted[i]].x1; ++j) TestPair(sorted[i], sorted[j]);
}

bool CrackSearch::IsBeside(GridPoint p, GridPoint a, GridPoint b) const {
    const GridPoint along = b - a, fromA = p - a, fromB = p - b;
    const double length2 = Square(along), offset = Cross(along, fromA);
    if (!(offset * offset <= reach2_ * length2)) return false;
    // Both pieces have to be shorter than the edge, so that cutting comes to an end.
    const double place = Dot(along, fromA);
    return place > 0 && place < length2 && Square(fromA) < length2 && Square(fromB) < length2;
}

void CrackSearch::TestPair(uint32_t i, uint32_t j) {
    const Edge &first = net_.edges[i], &second = net_.edges[j];
    if ((first.cohort == second.cohort && first.cohort) || !boxes_[i].Meets(boxes_[j])) return;
    const auto& points = net_.points;
    const GridPoint a = points[first.from], b = points[first.to], c = points[second.from], d = points[second.to];
    const bool sharesFrom = first.from == second.from || first.from == second.to;
    const bool sharesTo = first.to == second.from || first.to == second.to;
    bool cut = sharesFrom || sharesTo;
    if (second.from != first.from && second.from != first.to && IsBeside(c, a, b)) Crack(i, second.from), cut = true;
    if (second.to != first.from && second.to != first.to && IsBeside(d, a, b)) Crack(i, second.to), cut = true;
    if (!sharesFrom && IsBeside(a, c, d)) Crack(j, first.from), cut = true;
    if (!sharesTo && IsBeside(b, c, d)) Crack(j, first.to), cut = true;
    if (cut) return;

    const GridPoint ab = b - a, cd = d - c;
    if ((Cross(ab, c - a) > 0) == (Cross(ab, d - a) > 0)) return;
    const double sideA = Cross(cd, a - c), sideB = Cross(cd, b - c);
    if ((sideA > 0) == (sideB > 0)) return;
    const double t = sideA / (sideA - sideB);
    const uint32_t node = net_.NodeAt({Round(a.x + t * ab.x), Round(a.y + t * ab.y)});
    if (node != first.from && node != first.to) Crack(i, node);
    if (node != second.from && node != second.to) Crack(j, node);
}

}  // namespace ZEPH::topology
