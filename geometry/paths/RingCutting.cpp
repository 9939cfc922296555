// Rings that a path cuts in two, or takes the place of a stretch of.

#include "geometry/paths/Ring.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/editing/PolycurveEditing.h"
#include "geometry/polycurves/editing/Reshaping.h"
#include "geometry/polycurves/RingGaps.h"
#include "geometry/polycurves/ViewOf.h"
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

HRESULT Ring::Reshape(IPath* reshapePath, VARIANT_BOOL* reshaped) {
    if (!reshapePath || !reshaped) return E_POINTER;
    *reshaped = VARIANT_FALSE;
    return AtBoundary([&] {
        const ToleranceScope tolerances(AsGeometry(), Awareness());
        PolycurveData ring = AsOneLine(ViewOfAll());
        if (ring.points.size() < 2) return S_OK;
        if (!IsJointOfRing(0)) ring.ClosePart();
        ring.PutAttributes(ring.attributes | Awareness());  // the path may have values that the ring still lacks
        std::optional<PolycurveData> result = ReshapedRing(
            ring.View(), AsOneLine(ViewOf(*reshapePath, Reference())).View(), false, Reference(), tolerances);
        if (!result) return S_OK;
        result->areas = true;
        const bool hasTurned = (ZEPH::Area(result->View(), tolerances) < 0) != (Area() < 0);
        PutData(hasTurned ? Reversed(result->View(), tolerances) : std::move(*result));
        *reshaped = VARIANT_TRUE;
        return S_OK;
    });
}

}  // namespace ZEPH
