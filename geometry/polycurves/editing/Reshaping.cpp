/*
 * Replaces a stretch of a ring or a polyline by the stretch of a path between two of their meeting
 * points. Both functions find the meetings, split a copy of the curve there, cut the path to the
 * same two points, turn it if it runs the other way, and link it in with its ends moved onto the
 * curve's vertices. A ring keeps its longest stretch between meetings; a polyline gives up what
 * lies between the path's first and last one. A closed part that would lose more than half its
 * length that way is handed to the ring's function. Without two usable meetings there is no
 * result, and the input itself is not written to.
 */
#include "geometry/polycurves/editing/Reshaping.h"

#include <algorithm>
#include <tuple>

#include "geometry/polycurves/editing/PolycurveEditing.h"
#include "math/attributes/ValuesAlong.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/Stretches.h"

namespace ZEPH {

// Positions compare by part, then segment, then distance along it, which is their order along the
// curve.
static auto OrderOf(const SplitRequest& position) {
    return std::tuple(position.part, position.segment, position.distance);
}

// Leads from the end of one run to the start of another, which may be the same one. New vertices there get what they lack from the
// path: between two that have no number, there is none.
static void LinkRuns(PolycurveData& stretch, PolycurveData& before, bool isNewBefore, PolycurveData& after,
                     bool isNewAfter) {
    // `before` and `after` may be one and the same, as with a ring, where the path leads from its
    // last vertex to its first. Missing values are read from the stretch's ends first, and only
    // then are those ends moved onto the runs.
    const size_t last = before.points.size() - 1;
    stretch.PutAttributes(before.attributes);
    if (isNewBefore) FillMissing(before, last, stretch.View().AttributesAt(0));
    if (isNewAfter) FillMissing(after, 0, stretch.View().AttributesAt(stretch.points.size() - 1));
    MoveEndTo(stretch, false, before.View(), last);
    MoveEndTo(stretch, true, after.View(), 0);
}

// Between two vertices of the first part, attributes change evenly along the way. Where an end has no value, all stay.
static void InterpolateBetween(PolycurveData& line, size_t first, size_t last, const Tolerances& tolerances) {
    // Measures the way from `first` to each vertex and gives those between a share by length. With
    // Z 10 and 20 at the ends and segments of length 3 and 1, the vertex between lies at 3/4 and
    // gets 17.5.
    const PolycurveView view = line.View();
    std::vector<double> along{0};  // by vertex, from the first on
    for (size_t i = first; i < last; ++i) {
        along.push_back(along.back() +
                        VisitCore(SegmentAt(view, 0, i), tolerances, [](const auto& core) { return core.Length(); }));
    }
    const SegmentAttributeBlock ends{view.AttributesAt(first), view.AttributesAt(last)};
    // A way without length would divide by zero, so then nothing is changed. The end values were
    // read before the loop.
    for (size_t i = first + 1; i < last && along.back() > 0; ++i) {
        const VertexAttributeRecord values = Interpolate(ends, along[i - first] / along.back(), line.attributes);
        if ((line.attributes & kVertexZ) && HasValue(values.z)) line.zs[i] = values.z;
        if ((line.attributes & kVertexM) && HasValue(values.m)) line.ms[i] = values.m;
        if (line.attributes & kVertexID) line.ids[i] = values.id;
    }
}

std::optional<PolycurveData> ReshapedRing(const PolycurveView& ring, const PolycurveView& path, bool interpolates,
                                          ISpatialReference* reference, const Tolerances& tolerances) {
    auto intersections = operators::IntersectionsAlong(path, ring, reference);
    if (intersections.empty()) return std::nullopt;
    // The path's loose ends do not count, nor points where it only goes on along the ring.
    const auto firstPosition = OrderOf(intersections.front().onPath),
               lastPosition = OrderOf(intersections.back().onPath);
    // A meeting stays if the path comes to it from elsewhere or leaves it, but arriving does not
    // count at the first position, nor leaving at the last.
    std::erase_if(intersections, [&](const operators::PathIntersection& intersection) {
        const auto here = OrderOf(intersection.onPath);
        return !(intersection.arrives && here != firstPosition) && !(intersection.leaves && here != lastPosition);
    });
    const double tolerance = std::max(tolerances.XYInForceOr(0), 0.0), length = Length(ring, tolerances);
    std::vector<double> starts{0};  // of the ring's segments
    for (const PolySegment& segment : Segments(ring)) {
        starts.push_back(starts.back() + LengthOf(ring, segment, Measure::Plane, tolerances));
    }
    const auto along = [&](const operators::PathIntersection& intersection) {
        const double distance = starts[intersection.onPolycurve.segment] + intersection.onPolycurve.distance;
        // Positions within the tolerance of the ring's end count as 0, so that a meeting at the
        // closing vertex is not taken for two.
        return length - distance > tolerance ? distance : 0;  // the ring's end is its start
    };
    // Sorted along the ring, meetings within the tolerance of each other become neighbours, and
    // the first of them is kept.
    std::ranges::stable_sort(intersections, {}, along);
    const auto repeated = std::ranges::unique(
        intersections, [&](const auto& a, const auto& b) { return tolerance >= along(b) - along(a); });
    intersections.erase(repeated.begin(), repeated.end());
    if (intersections.size() < 2) return std::nullopt;
    size_t best = 0;
    double longest = 0;
    for (size_t i = 0; i < intersections.size(); ++i) {
        const bool isLast = i + 1 == intersections.size();
        // The last stretch runs over the ring's start. On a ring of length 40 with meetings at 5
        // and 12, the stretches are 7 and 40 - 12 + 5 = 33, so the ring is kept from 12 round to
        // 5.
        const double stretch = isLast ? length - along(intersections[i]) + along(intersections[0])
                                      : along(intersections[i + 1]) - along(intersections[i]);
        if (stretch > longest) {
            longest = stretch;
            best = i;
        }
    }
    const operators::PathIntersection &from = intersections[best],
                                      &to = intersections[(best + 1) % intersections.size()];

    PolycurveData split = CopyOf(ring);
    const std::vector<SplitResult> ends =
        SplitAt(split, {from.onPolycurve, to.onPolycurve}, false, tolerance, tolerances);
    const PolycurveView whole = split.View();
    const size_t last = whole.points.size() - 1;
    // The first and last vertex of a ring are one place under two indices. A run that starts there
    // takes 0 and one that ends there takes the last, so that it does not go round for nothing.
    const size_t start = ends[0].vertex == last ? 0 : ends[0].vertex, end = ends[1].vertex == 0 ? last : ends[1].vertex;
    PolycurveData result = RunOf(whole, start, start < end ? end + 1 : last + 1);
    // The kept stretch passes the ring's start, so it is put together from two runs: up to the
    // last vertex, and on from the first.
    if (start >= end) ContinueWith(result, RunOf(whole, 0, end + 1).View());

    // The path goes on from the end of the stretch, back to its start.
    const bool runsOn = OrderOf(to.onPath) < OrderOf(from.onPath);
    PolycurveData closing = runsOn ? StretchBetween(path, to.onPath, from.onPath, tolerance, tolerances)
                                   : StretchBetween(path, from.onPath, to.onPath, tolerance, tolerances);
    if (!runsOn) closing = Reversed(closing.View(), tolerances);
    // The old end of the run has to be noted before the path is appended, as what follows works
    // only on the vertices from there on.
    const size_t lastOfResult = result.points.size() - 1;
    LinkRuns(closing, result, ends[1].happened, result, ends[0].happened);
    ContinueWith(result, closing.View());
    if (interpolates) InterpolateBetween(result, lastOfResult, result.points.size() - 1, tolerances);
    const std::vector<double> distances = DistancesOfVertices(result.View(), Measure::Plane, tolerances);
    for (const VertexAttributeType type : {kVertexZ, kVertexM}) {
        // Z and M that are still missing along the new vertices are filled from their neighbours
        // by distance.
        std::vector<double> values = ValuesOf(result.View(), type);
        InterpolateGaps(values, distances, lastOfResult, values.size() - 1);
        PutValues(result, type, values);
    }
    return result;
}

std::optional<PolycurveData> ReshapedLine(const PolycurveView& polyline, const PolycurveView& path, bool interpolates,
                                          ISpatialReference* reference, const Tolerances& tolerances) {
    const auto intersections = operators::IntersectionsAlong(path, polyline, reference);
    if (intersections.empty()) return std::nullopt;
    operators::PathIntersection first = intersections.front(), last = intersections.back();
    // Of those at one point of the path, the first counts.
    last = *std::ranges::find(intersections, OrderOf(last.onPath), [](const auto& i) { return OrderOf(i.onPath); });
    // The path meets the polyline at one place only, so there is no stretch to put in.
    if (OrderOf(first.onPath) == OrderOf(last.onPath)) return std::nullopt;
    const double tolerance = std::max(tolerances.XYInForceOr(0), 0.0);
    PolycurveData stretch = StretchBetween(path, first.onPath, last.onPath, tolerance, tolerances);
    // The result runs in the polyline's direction. If the path meets it in the opposite order,
    // both the meetings and the stretch are turned round.
    if (OrderOf(last.onPolycurve) < OrderOf(first.onPolycurve)) {
        std::swap(first, last);
        stretch = Reversed(stretch.View(), tolerances);
    }

    PolycurveData split = CopyOf(polyline);
    const std::vector<SplitResult> ends =
        SplitAt(split, {first.onPolycurve, last.onPolycurve}, false, tolerance, tolerances);
    const PolycurveView whole = split.View();
    const size_t firstPart = ends[0].part, lastPart = ends[1].part;
    // Split results count vertices within their part, so the part's start is added to get indices
    // into all the points.
    const size_t from = whole.PartStart(firstPart) + ends[0].vertex, to = whole.PartStart(lastPart) + ends[1].vertex;

    PolycurveData reshaped{.attributes = split.attributes};
    reshaped.AppendParts(whole, 0, firstPart);
    const PolycurveView own = whole.PartView(firstPart);
    const bool isClosed = firstPart == lastPart && tolerance >= Distance(own.points.front(), own.points.back());
    // Which side of a closed part to give up depends on length. Of 40, with meetings at 2 and 38,
    // 36 would go, so the ring's function keeps that stretch instead; with 5 and 15 only 10 goes,
    // and the part is treated as a line.
    if (isClosed && 2 * Length(RunOf(whole, from, to + 1).View(), tolerances) > Length(own, tolerances)) {
        const std::optional<PolycurveData> ring =
            ReshapedRing(polyline.PartView(firstPart), path, interpolates, reference, tolerances);
        if (!ring) return std::nullopt;
        reshaped.Append(ring->View());
    } else {
        // The beginning of the first part and the end of the last are joined by the path into one
        // part, even if they were two.
        PolycurveData part = RunOf(whole, whole.PartStart(firstPart), from + 1),
                      rest = RunOf(whole, to, whole.PartEnd(lastPart));
        LinkRuns(stretch, part, ends[0].happened, rest, ends[1].happened);
        const size_t joint = part.points.size() - 1;
        ContinueWith(part, stretch.View());
        const size_t secondJoint = part.points.size() - 1;
        ContinueWith(part, rest.View());
        // The polyline's own vertices on either hand keep their values.
        if (interpolates && part.attributes) {
            // A split adds a vertex that is not the polyline's own, so the range is widened by one
            // on that side. With joints at 4 and 7, both new, values run from vertex 3 to 8.
            InterpolateBetween(part, joint - ends[0].happened, secondJoint + ends[1].happened, tolerances);
        }
        reshaped.Append(part.View());
        // Parts between the two joined ones are not dropped; they follow the joined part.
        if (lastPart > firstPart) reshaped.AppendParts(whole, firstPart + 1, lastPart);
    }
    reshaped.AppendParts(whole, lastPart + 1, whole.PartCount());
    return reshaped;
}

}  // namespace ZEPH
