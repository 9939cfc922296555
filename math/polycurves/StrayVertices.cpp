#include "math/polycurves/StrayVertices.h"

#include <algorithm>
#include <cmath>

#include "math/attributes/ValuesAlong.h"
#include "math/polycurves/KeptVertices.h"
#include "math/search/PointIndex.h"

namespace ZEPH {

namespace {

// A part, and which of its vertices are strays.
struct MarkedPart {
    PolycurveData way;
    std::vector<bool> isStray;
};

// A ring begins with a vertex that is no stray, if it has any.
MarkedPart PartOf(const PolycurveView& all, size_t part, const std::vector<bool>& isStray) {
    const PolycurveView view = all.PartView(part);
    const auto first = isStray.begin() + static_cast<std::ptrdiff_t>(all.PartStart(part));
    MarkedPart marked{{}, {first, first + static_cast<std::ptrdiff_t>(view.points.size())}};
    const auto start = std::ranges::find(marked.isStray, false);
    if (!view.areas || start == marked.isStray.begin() || start == marked.isStray.end()) {
        marked.way = CopyOf(view);
        return marked;
    }
    const auto vertex = static_cast<size_t>(start - marked.isStray.begin());
    marked.way = RunOf(view, vertex, view.points.size());
    ContinueWith(marked.way, RunOf(view, 0, vertex + 1).View());
    std::rotate(marked.isStray.begin(), start, marked.isStray.end() - 1);
    marked.isStray.back() = false;
    return marked;
}

// `stretch` runs from one vertex that is no stray to the next.
template <class IsNode>
PolycurveData Tidied(const PolycurveData& stretch, IsNode&& isNode, const Tolerances& tolerances,
                     const SegmentAlong& segmentAlong) {
    const PolycurveView view = stretch.View();
    const size_t last = view.points.size() - 1;
    if (view.HasCurves() && std::none_of(view.points.begin() + 1, view.points.end() - 1, isNode)) {
        if (const std::optional<AnySegment> segment = segmentAlong(view)) {
            PolycurveData whole = RunOf(view, 0, 1);
            whole.AddCurve(*segment, view.AttributesAt(last));
            whole.points.back() = view.points[last];
            return whole;
        }
    }
    std::vector<bool> stays(last + 1, view.HasCurves() || view.points.front() == view.points.back());
    for (const uint32_t vertex : KeptVertices(view.points, std::fmax(tolerances.xy, 0))) stays[vertex] = true;

    const std::vector<double> distances = DistancesOfVertices(view, Measure::Plane, tolerances);
    const SegmentAttributeBlock ends{view.AttributesAt(0), view.AttributesAt(last)};
    PolycurveData tidied = RunOf(view, 0, 1);
    for (size_t i = 1; i <= last; ++i) {
        if (!stays[i] && !isNode(view.points[i])) continue;
        if (const CurveRecord* const curve = view.CurveAt(i - 1)) {
            tidied.curves.push_back({static_cast<int32_t>(tidied.points.size()) - 1, curve->content});
        }
        const double ratio = distances[last] > 0 ? distances[i] / distances[last] : 0;
        tidied.Add(view.points[i], i < last ? Interpolate(ends, ratio, view.Attributes()) : ends.to);
    }
    return tidied;
}

}  // namespace

PolycurveData WithoutStrays(const PolycurveView& view, const std::vector<bool>& isStray, bool isPlanar,
                            const Tolerances& tolerances, const SegmentAlong& segmentAlong) {
    const PointIndex index(view.points);
    const auto isNode = [&](const WKSPoint& p) {
        const auto isOfItsOwn = [&](uint32_t vertex) {  // the last one of a ring is the first
            return !view.areas || vertex + size_t{1} < view.PartEnd(view.PartOfVertex(vertex));
        };
        return isPlanar && std::ranges::count_if(index.In(EnvelopeOf(p, p)), isOfItsOwn) > 1;
    };
    PolycurveData result{.attributes = view.Attributes(), .areas = view.areas};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const auto [way, strays] = PartOf(view, part, isStray);
        const size_t last = strays.size() - 1;
        PolycurveData kept = RunOf(way.View(), 0, 1);
        size_t done = 0;
        for (size_t from = 0, to = 1; to <= last; ++to) {
            if (strays[to] && to < last) continue;
            if (to - from > 1) {
                ContinueWith(kept, RunOf(way.View(), done, from + 1).View());
                ContinueWith(kept, Tidied(RunOf(way.View(), from, to + 1), isNode, tolerances, segmentAlong).View());
                done = to;
            }
            from = to;
        }
        ContinueWith(kept, RunOf(way.View(), done, last + 1).View());
        result.Append(view.areas && kept.points.size() < 4 ? way.View() : kept.View());
    }
    return result;
}

}  // namespace ZEPH
