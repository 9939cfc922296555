/*
 * Sums the segment lengths of a polycurve once into one distance per vertex, then answers
 * questions about positions and stretches by binary search in these sums. The index keeps no view,
 * so callers pass the same one with each question. DistancesAlong caches a length and an index for
 * each measure on first demand, and leaves views below 100 vertices to the plain walk. After a
 * change of the polycurve, Forget or Insert must be called before the next question.
 */
#include "math/polycurves/DistanceIndex.h"

#include <algorithm>
#include <cmath>

#include "math/base/KahanSum.h"
#include "math/polycurves/PolycurveMeasures.h"

namespace ZEPH {

DistanceIndex::DistanceIndex(const PolycurveView& view, Measure measure, const Tolerances& tolerances)
    : measure_(measure) {
    distances_.reserve(view.points.size());
    KahanSum before;
    for (const PolySegment& segment : Segments(view)) {
        // For a part of one vertex and then (0,0), (3,0), (3,4), the first segment starts at
        // vertex 1, so vertices 0 and 1 get 0. Vertex 2 gets 3, and the resize after the loop
        // gives vertex 3 the total of 7.
        distances_.resize(segment.vertex + 1,
                          before.Value());  // with the end of the last part, and parts without segments
        before += LengthOf(view, segment, measure, tolerances);
    }
    distances_.resize(view.points.size(), before.Value());
}

PositionOnSegment DistanceIndex::PositionAt(const PolycurveView& view, double distance,
                                            const Tolerances& tolerances) const {
    // The first vertex that lies so far ends the segment. There is none beyond the end, and for NaN.
    const bool isWithin = distance <= distances_.back();
    // The search relies on distances that never decrease. Of vertices at the same distance it
    // finds the first, so a position where two segments meet belongs to the end of the earlier
    // one.
    const auto end = isWithin ? std::ranges::lower_bound(distances_, distance) : distances_.end();
    const auto segmentAt = [&] {
        if (end == distances_.begin()) return *Segments(view).begin();
        // The vertex before lies strictly nearer, so a segment leads from it to the one found.
        // Across a gap between parts both distances would be equal.
        if (end != distances_.end()) return SegmentFrom(view, static_cast<size_t>(end - distances_.begin()) - 1);
        // Trailing parts of one vertex are skipped. Without any segment this search would not stop
        // at the first part, hence the need for a view with segments.
        size_t part = view.PartCount() - 1;
        while (view.SegmentCountOfPart(part) == 0) --part;
        return SegmentAt(view, part, view.SegmentCountOfPart(part) - 1);
    };
    const PolySegment segment = segmentAt();
    // The distance is not clamped: before the start it is negative, and beyond the end it exceeds
    // the length of the segment.
    return {segment, distance - distances_[segment.vertex], LengthOf(view, segment, measure_, tolerances)};
}

PolycurveData DistanceIndex::Subcurve(const PolycurveView& view, double from, double to, double tolerance,
                                      const Tolerances& tolerances) const {
    StretchCutter cutter(from, to, tolerance, view.Attributes());
    // The stretch cannot begin before the segment that ends at the first vertex so far along.
    const auto reached = std::ranges::lower_bound(distances_, from - tolerance) - distances_.begin();
    size_t vertex = static_cast<size_t>(std::max<std::ptrdiff_t>(reached, 1)) - 1;
    // Only the first part is entered in its middle. After that, vertex is the end of one part and
    // thus the start of the next, so i begins at 0.
    for (size_t part = view.PartOfVertex(vertex); part < view.PartCount(); vertex = view.PartEnd(part), ++part) {
        for (size_t i = vertex - view.PartStart(part); i < view.SegmentCountOfPart(part); ++i) {
            const PolySegment segment = SegmentAt(view, part, i);
            const AnySegment shape =
                segment.IsLine() ? LineCore{segment.from, segment.to} : CoreOf(segment, tolerances);
            const double length = LengthOf(view, segment, measure_, tolerances);
            if (distances_[segment.vertex] + length < from - tolerance) continue;
            // Once the cutter refuses a segment, the stretch is complete and the rest need not be
            // measured.
            if (!cutter.Add(shape, AttributesOf(view, segment), part, distances_[segment.vertex], length, tolerances)) {
                return cutter.Result();
            }
        }
    }
    return cutter.Result();
}

DistancesAlong::Known& DistancesAlong::Of(Measure measure) {
    if (measure == Measure::Plane) return inPlane_;
    if (!inSpace_) inSpace_ = std::make_unique<Known>();
    return *inSpace_;
}

double DistancesAlong::Length(const PolycurveView& view, Measure measure, const Tolerances& tolerances) {
    constexpr size_t kManyCurves = 100;
    double& length = Of(measure).length;
    if (HasValue(length)) return length;
    if (measure == Measure::Space) return length = Length3D(view);
    if (view.curves.size() < kManyCurves) return length = ZEPH::Length(view, tolerances);
    // Most are asked once.
    if (curveLengths_) return length = curveLengths_->Sum(view, tolerances);
    // The first question only creates the store and measures directly. It is filled by the next
    // one after a Forget, which leaves this store in place.
    curveLengths_ = std::make_unique<CurveLengths>();
    return length = ZEPH::Length(view, tolerances);
}

const DistanceIndex* DistancesAlong::Index(const PolycurveView& view, Measure measure, const Tolerances& tolerances) {
    constexpr size_t kFewVertices = 100;
    if (view.points.size() < kFewVertices) return nullptr;
    auto& index = Of(measure).index;
    if (!index) index = std::make_unique<DistanceIndex>(view, measure, tolerances);
    return index.get();
}

void DistancesAlong::Insert(Measure measure, size_t vertex, size_t count, double distance) {
    Forget(measure == Measure::Plane ? Measure::Space : Measure::Plane);
    const Known* const known = measure == Measure::Plane ? &inPlane_ : inSpace_.get();
    // Without an index there is nothing to shift, and a known length stays valid because the new
    // vertices add none. A missing distance is taken from the vertex before, so vertex must then
    // be at least 1.
    if (DistanceIndex* const index = known ? known->index.get() : nullptr) {
        index->Insert(vertex, count, HasValue(distance) ? distance : index->OfVertex(vertex - 1));
    }
}

PositionOnSegment DistancesAlong::PositionAt(const PolycurveView& view, double distance, Measure measure,
                                             const Tolerances& tolerances) {
    const DistanceIndex* const index = Index(view, measure, tolerances);
    return index ? index->PositionAt(view, distance, tolerances)
                 : *PositionAtDistance(view, distance, measure, tolerances);
}

PolycurveData DistancesAlong::Subcurve(const PolycurveView& view, double from, double to, Measure measure,
                                       double tolerance, const Tolerances& tolerances) {
    // The sum of all segments can differ in its last digit from the length that the caller knows.
    if (to > Length(view, measure, tolerances) - tolerance) to = HUGE_VAL;
    const DistanceIndex* const index = Index(view, measure, tolerances);
    return index ? index->Subcurve(view, from, to, tolerance, tolerances)
                 : ZEPH::Subcurve(view, from, to, measure, tolerance, tolerances);
}

}  // namespace ZEPH
