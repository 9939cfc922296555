// Rings that a path cuts in two, or takes the place of a stretch of.

#include "geometry/paths/Ring.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/editing/PolycurveEditing.h"
#include "geometry/polycurves/RingGaps.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/attributes/ValuesAlong.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/Stretches.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

// The path with the ring's heights and measures where both meet, and even slopes between.
static PolycurveData WithValuesOf(const PolycurveView& ring, const PolycurveView& path, ISpatialReference* reference,
                                  const Tolerances& tolerances) {
    const auto intersections = operators::IntersectionsAlong(path, ring, reference);
    PolycurveData data = CopyOf(path);
    if (intersections.empty()) return data;
    data.PutAttributes(0);
    data.PutAttributes(ring.Attributes());
    std::vector<SplitRequest> positions;
    for (const auto& intersection : intersections) positions.push_back(intersection.onPath);
    const std::vector<SplitResult> vertices =
        SplitAt(data, std::move(positions), false, std::max(tolerances.XYInForceOr(0), 0.0), tolerances);
    for (size_t i = 0; i < vertices.size(); ++i) {
        const auto& [part, segment, distance, length] = intersections[i].onPolycurve;
        const VertexAttributeRecord values = Interpolate(AttributesOf(ring, SegmentAt(ring, part, segment)),
                                                         length > 0 ? distance / length : 0, ring.Attributes());
        const size_t vertex = data.View().PartStart(vertices[i].part) + vertices[i].vertex;
        if (!data.zs.empty()) data.zs[vertex] = values.z;
        if (!data.ms.empty()) data.ms[vertex] = values.m;
    }
    const auto line = NewPolycurve(std::move(data), reference);
    if (ring.Attributes() & kVertexZ) line->CalculateNonSimpleZs();
    if (ring.Attributes() & kVertexM) line->CalculateNonSimpleMs();
    return CopyOf(line->View());
}

HRESULT Ring::Cut(IPath* cutter, IGeometry** first, IGeometry** second) {
    if (!cutter || !first || !second) return E_POINTER;
    *first = *second = nullptr;
    if (!SpatialReferencesMatch(AsGeometry(), cutter)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
    return AtBoundary([&]() -> HRESULT {
        PolycurveData ring = CopyOf(ViewWithoutGaps(*this));
        ring.areas = true;
        if (!ring.IsEmpty()) ring.ClosePart();
        PolycurveData path = CopyOf(ViewOf(*cutter));
        if (Awareness() & (kVertexZ | kVertexM)) {
            path = WithValuesOf(ring.View(), path.View(), Reference(), ToleranceScope(AsGeometry(), Awareness()));
        }
        operators::AreaSides sides =
            operators::CutArea(ring.View(), path.View(), operators::ClosedCutter::AsLine, Reference());
        if (sides.isContradictory) return Report<IRing2>(kNotSimple);
        const auto made = [&](PolycurveData& data) {
            data.PutAttributes(Awareness());
            return ComPtr<IGeometry>(NewPolycurve(std::move(data), Reference(), PolyBase::Simplicity::Known)->This());
        };
        auto left = made(sides.left), right = made(sides.right);
        *first = left.Detach();
        *second = right.Detach();
        return S_OK;
    });
}

// The longest stretch of the ring between two intersections with the path stays. The path between these two closes it.
static std::optional<PolycurveData> Reshaped(const PolycurveView& ring, const PolycurveView& path,
                                             ISpatialReference* reference, const Tolerances& tolerances) {
    auto intersections = operators::IntersectionsAlong(path, ring, reference);
    if (intersections.empty()) return std::nullopt;
    // The path's loose ends do not count, nor points where it only goes on along the ring.
    const auto order = [](const SplitRequest& position) { return std::tuple(position.segment, position.distance); };
    const auto firstPosition = order(intersections.front().onPath), lastPosition = order(intersections.back().onPath);
    std::erase_if(intersections, [&](const operators::PathIntersection& intersection) {
        const auto here = order(intersection.onPath);
        return !(intersection.arrives && here != firstPosition) && !(intersection.leaves && here != lastPosition);
    });
    const double tolerance = std::max(tolerances.XYInForceOr(0), 0.0), length = Length(ring, tolerances);
    std::vector<double> starts{0};  // of the ring's segments
    for (const PolySegment& segment : Segments(ring)) {
        starts.push_back(starts.back() + LengthOf(ring, segment, Measure::Plane, tolerances));
    }
    const auto along = [&](const operators::PathIntersection& intersection) {
        const double distance = starts[intersection.onPolycurve.segment] + intersection.onPolycurve.distance;
        return length - distance > tolerance ? distance : 0;  // the ring's end is its start
    };
    std::ranges::stable_sort(intersections, {}, along);
    const auto repeated = std::ranges::unique(
        intersections, [&](const auto& a, const auto& b) { return tolerance >= along(b) - along(a); });
    intersections.erase(repeated.begin(), repeated.end());
    if (intersections.size() < 2) return std::nullopt;
    size_t best = 0;
    double longest = 0;
    for (size_t i = 0; i < intersections.size(); ++i) {
        const bool isLast = i + 1 == intersections.size();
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
    const size_t start = ends[0].vertex == last ? 0 : ends[0].vertex, end = ends[1].vertex == 0 ? last : ends[1].vertex;
    PolycurveData result = RunOf(whole, start, start < end ? end + 1 : last + 1);
    if (start >= end) ContinueWith(result, RunOf(whole, 0, end + 1).View());

    // The path goes on from the end of the stretch, back to its start.
    const bool runsOn = order(to.onPath) < order(from.onPath);
    PolycurveData closing = runsOn ? StretchBetween(path, to.onPath, from.onPath, tolerance, tolerances)
                                   : StretchBetween(path, from.onPath, to.onPath, tolerance, tolerances);
    if (!runsOn) closing = Reversed(closing.View(), tolerances);
    closing.PutAttributes(result.attributes);
    // Between two poles of a ring there is no number for a new vertex, but the path can bring one.
    const size_t lastOfResult = result.points.size() - 1, lastOfPath = closing.points.size() - 1;
    if (ends[0].happened) FillMissing(result, 0, closing.View().AttributesAt(lastOfPath));
    if (ends[1].happened) FillMissing(result, lastOfResult, closing.View().AttributesAt(0));
    MoveEndTo(closing, false, result.View(), lastOfResult);
    MoveEndTo(closing, true, result.View(), 0);
    ContinueWith(result, closing.View());
    const std::vector<double> distances = DistancesOfVertices(result.View(), Measure::Plane, tolerances);
    for (const VertexAttributeType type : {kVertexZ, kVertexM}) {
        std::vector<double> values = ValuesOf(result.View(), type);
        InterpolateGaps(values, distances, lastOfResult, values.size() - 1);
        PutValues(result, type, values);
    }
    return result;
}

HRESULT Ring::Reshape(IPath* reshapePath, VARIANT_BOOL* reshaped) {
    if (!reshapePath || !reshaped) return E_POINTER;
    *reshaped = VARIANT_FALSE;
    return AtBoundary([&] {
        const ToleranceScope tolerances(AsGeometry(), Awareness());
        PolycurveData ring = AsOneLine(ViewOfAll());
        if (ring.points.size() < 2) return S_OK;
        ring.ClosePart();
        ring.PutAttributes(ring.attributes | Awareness());  // the path may have values that the ring still lacks
        std::optional<PolycurveData> result =
            Reshaped(ring.View(), AsOneLine(ViewOf(*reshapePath, Reference())).View(), Reference(), tolerances);
        if (!result) return S_OK;
        result->areas = true;
        const bool hasTurned = (ZEPH::Area(result->View(), tolerances) < 0) != (Area() < 0);
        PutData(hasTurned ? Reversed(result->View(), tolerances) : std::move(*result));
        *reshaped = VARIANT_TRUE;
        return S_OK;
    });
}

}  // namespace ZEPH
