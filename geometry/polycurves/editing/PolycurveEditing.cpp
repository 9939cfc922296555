// Polylines and polygons that a line cuts in two, or changes.

#include "geometry/polycurves/editing/PolycurveEditing.h"

#include "geometry/base/MixedReferences.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "geometry/polycurves/editing/Reshaping.h"
#include "math/polycurves/Stretches.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Paths.h"

namespace ZEPH {

// Cuts

static HRESULT GiveSides(IGeometry** left, IGeometry** right, PolyBase& first, PolyBase& second) {
    *left = ComPtr<IGeometry>(first.This()).Detach();
    *right = ComPtr<IGeometry>(second.This()).Detach();
    return S_OK;
}

static HRESULT CutPolygon(PolyBase& polygon, IPolyline& cutter, IGeometry** left, IGeometry** right) {
    return AtBoundary([&] {
        if (!polygon.Parts().IsMarkedSimple()) return PostError(polygon.kClass, IPolygon::Id, kNotSimple);
        const GeometryView line = ViewOf(cutter);
        if (line.SegmentCount() == 0) return PostError(polygon.kClass, IPolygon::Id, kEmptyGeometry);
        operators::AreaSides sides =
            operators::CutArea(polygon.View(), line, operators::ClosedCutter::AsArea, polygon.Reference());
        const auto made = [&](PolycurveData& data) {
            data.PutAttributes(polygon.Awareness());
            return NewPolycurve(std::move(data), polygon.Reference(), PolyBase::Simplicity::Known);
        };
        const HRESULT result = GiveSides(left, right, *made(sides.left), *made(sides.right));
        return sides.isDivided ? result : PostError(polygon.kClass, ITopologicalOperator::Id, kNotDivided);
    });
}

static HRESULT CutPolyline(PolyBase& polyline, IPolyline& cutter, operators::CutWhere where, IGeometry** left,
                           IGeometry** right) {
    constexpr Failure kSameObject{E_INVALIDARG, 348};
    if (OwnPolycurve(&cutter) == &polyline) return PostError(polyline.kClass, ITopologicalOperator::Id, kSameObject);
    return AtBoundary([&] {
        if (!polyline.Parts().IsMarkedSimple()) return PostError(polyline.kClass, IPolygon::Id, kNotSimple);
        operators::CutSides sides = operators::CutLine(polyline.View(), ViewOf(cutter), where, polyline.Reference());
        const auto made = [&](PolycurveData& data) {
            data.PutAttributes(polyline.Awareness());
            auto side = NewPolycurve(std::move(data), polyline.Reference());
            Check(side->SimplifyNonPlanarKeepParts());
            return side;
        };
        return GiveSides(left, right, *made(sides.left), *made(sides.right));
    });
}

HRESULT PolyBase::Cut(IPolyline* cutter, IGeometry** left, IGeometry** right) {
    if (!cutter || !left || !right) return E_POINTER;
    *left = *right = nullptr;
    if (!SpatialReferencesMatch(This(), cutter)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
    return isPolygon_ ? CutPolygon(*this, *cutter, left, right)
                      : CutPolyline(*this, *cutter, operators::CutWhere::Crossing, left, right);
}

HRESULT PolyBase::CutEx(IPolyline* cutter, IGeometry** left, IGeometry** right) {
    if (isPolygon_) return E_NOTIMPL;
    if (!cutter || !left || !right) return E_POINTER;
    *left = *right = nullptr;
    if (!SpatialReferencesMatch(This(), cutter)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
    return CutPolyline(*this, *cutter, operators::CutWhere::Touching, left, right);
}

// Reshaping

HRESULT PolyBase::ReshapeEx(IPath* reshapePath, VARIANT_BOOL interpolateAttributes, VARIANT_BOOL* reshaped) {
    if (isPolygon_) return E_NOTIMPL;
    if (!reshapePath || !reshaped) return E_POINTER;
    *reshaped = VARIANT_FALSE;
    if (store_.PointCount() == 0) return S_OK;
    return AtBoundary([&] {
        const ToleranceScope tolerances(This(), Awareness());
        const PolycurveData path = AsOneLine(ViewOf(*reshapePath, Reference()));
        std::optional<PolycurveData> result =
            ReshapedLine(store_.ViewOfAll(), path.View(), interpolateAttributes, Reference(), tolerances);
        if (!result) return S_OK;
        isEditForm_ = true;
        store_.PutData(std::move(*result), PolycurveChange::Anything);
        *reshaped = VARIANT_TRUE;
        return S_OK;
    });
}
HRESULT PolyBase::Reshape(IPath* reshapePath, VARIANT_BOOL* reshaped) {
    return ReshapeEx(reshapePath, VARIANT_TRUE, reshaped);
}

}  // namespace ZEPH
