/*
 * Adds up the lengths of all segments, taking those of curves from a list that outlasts the call.
 * Update must run before the sum, as it brings that list in line with the view, one entry for each
 * curve in the same order. An entry holds for as long as end points, record and tolerance stay the
 * same.
 */
#include "math/polycurves/CurveLengths.h"

#include "math/base/KahanSum.h"

namespace ZEPH {

double CurveLengths::Sum(const PolycurveView& view, const Tolerances& tolerances) {
    Update(view, tolerances);
    KahanSum length;
    auto curve = curves_.begin();
    for (const PolySegment& segment : Segments(view)) {
        // The iterator moves on at curves only, which keeps it in step with the list.
        length += segment.IsLine() ? Distance(segment.from, segment.to) : (curve++)->length;
    }
    return length.Value();
}

// What comes before an edit and what comes after it is as it was.
void CurveLengths::Update(const PolycurveView& view, const Tolerances& tolerances) {
    const double tolerance = tolerances.XYInForceOr(-1);
    // The tolerance starts as NaN, which differs from everything, so the first call passes here
    // too.
    if (tolerance != tolerance_) curves_.clear();
    tolerance_ = tolerance;

    const std::span<const CurveRecord> curves = view.curves;
    const auto isKnown = [&](const CurveRecord& curve, const Measured& known) {
        const WKSPoint* const ends = &view.points[view.CurveStart(curve)];
        return ends[0] == known.from && ends[1] == known.to && curve.content == known.content;
    };
    const size_t common = std::min(curves.size(), curves_.size());
    size_t before = 0, after = 0;
    while (before < common && isKnown(curves[before], curves_[before])) ++before;
    // The two counts must not overlap: if three equal curves become two, the front matches both
    // and nothing is left for the back.
    while (after < common - before && isKnown(curves[curves.size() - 1 - after], curves_[curves_.size() - 1 - after])) {
        ++after;
    }
    std::vector<Measured> changed;
    for (const CurveRecord& curve : curves.subspan(before, curves.size() - before - after)) {
        const WKSPoint* const ends = &view.points[view.CurveStart(curve)];
        const PolySegment segment{.from = ends[0], .to = ends[1], .curve = &curve};
        const double length = VisitCore(segment, tolerances, [](const auto& core) { return core.Length(); });
        changed.push_back({ends[0], ends[1], curve.content, length});
    }
    const auto first = curves_.begin() + static_cast<std::ptrdiff_t>(before);
    // If A, B, C has become A, X, C, one entry is kept on each side, B is erased and X goes in its
    // place.
    const auto rest = curves_.erase(first, curves_.end() - static_cast<std::ptrdiff_t>(after));
    curves_.insert(rest, changed.begin(), changed.end());
}

}  // namespace ZEPH
