/*
 * Finds parts, segments and curves by index in the arrays of a view, without copying them. Lookups
 * of curves go through CurvesFrom, a binary search that relies on the records being in ascending
 * order of their start. Each call of SegmentAt searches anew, while the iterator of Segments goes
 * along the records.
 */
#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

// Static, as part views refer to it after PartView has returned.
static constexpr int32_t kOnePart[] = {0};

size_t PolycurveView::PartOfVertex(size_t vertex) const {
    // Parts without vertices share their start with the next one, to which the vertex belongs.
    const auto after = std::ranges::upper_bound(partStarts, static_cast<int64_t>(vertex));
    // With part starts 0, 4, 4 and vertex 4, nothing is greater, so the answer is 3 - 1 = 2, not
    // the empty part 1.
    return static_cast<size_t>(after - partStarts.begin()) - 1;
}

PolycurveView PolycurveView::PartView(size_t part) const {
    const size_t start = PartStart(part), count = PartEnd(part) - start;
    const auto cut = [&](auto column) { return column.empty() ? column : column.subspan(start, count); };
    PolycurveView view = *this;
    view.points = points.subspan(start, count);
    view.zs = cut(zs);
    view.ms = cut(ms);
    view.ids = cut(ids);
    view.partStarts = kOnePart;
    view.curves = CurvesFrom(start, start + count);
    // The records keep their starts, so the offset grows instead. For a part from vertex 5, a
    // curve recorded at 5 starts at 0. Adding to the old offset lets part views be nested.
    view.curveOffset = curveOffset + static_cast<int32_t>(start);
    return view;
}

size_t PolycurveView::SegmentCount() const {
    size_t count = 0;
    for (size_t part = 0; part < PartCount(); ++part) count += SegmentCountOfPart(part);
    return count;
}

std::span<const CurveRecord> PolycurveView::CurvesFrom(size_t firstVertex, size_t endVertex) const {
    if (curves.empty()) return {};
    const auto start = [this](const CurveRecord& curve) { return CurveStart(curve); };
    const auto first = std::ranges::lower_bound(curves, firstVertex, {}, start);
    return {first, std::ranges::lower_bound(first, curves.end(), endVertex, {}, start)};
}

const CurveRecord* PolycurveView::CurveAt(size_t vertex) const {
    const auto found = CurvesFrom(vertex, vertex + 1);
    return found.empty() ? nullptr : &found.front();
}

PolySegment SegmentFrom(const PolycurveView& view, size_t vertex) {
    const size_t part = view.PartOfVertex(vertex);
    return SegmentAt(view, part, vertex - view.PartStart(part));
}

PolySegment SegmentAt(const PolycurveView& view, size_t part, size_t index) {
    const size_t vertex = view.PartStart(part) + index;
    // The index must be below the part's segment count, or `to` would come from the next part or
    // from beyond the points.
    return {.from = view.points[vertex],
            .to = view.points[vertex + 1],
            .curve = view.CurveAt(vertex),
            .vertex = static_cast<uint32_t>(vertex),
            .part = static_cast<uint32_t>(part),
            .index = static_cast<uint32_t>(index),
            .isLast = vertex + 2 == view.PartEnd(part)};
}

}  // namespace ZEPH
