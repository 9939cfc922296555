// Two edits of one geometry in one.

#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorBodies.h"
#include "operators/environment/EnvironmentBodies.h"
#include "runtime/ErrorReporter.h"
#include "zeph/Polycurves.h"

namespace ZEPH::operators {

namespace {

using Operator = HRESULT (*)(bool, IGeometry*, IGeometry*, IGeometry**);

ComPtr<IGeometry> Made(Operator combine, const ComPtr<IGeometry>& a, const ComPtr<IGeometry>& b) {
    ComPtr<IGeometry> result;
    Check(combine(false, a.Get(), b.Get(), result.Receive()));
    return result;
}

void RequireApart(const ComPtr<IGeometry>& a, const ComPtr<IGeometry>& b, const Failure& failure) {
    VARIANT_BOOL areApart = VARIANT_FALSE;
    Check(Disjoint(a.Get(), b.Get(), Space::Plane, &areApart));
    if (!areApart) throw FailedCall{PostOperatorError(IConstructMerge::Id, failure)};
}

}  // namespace

HRESULT Merge(IGeometry* base, IGeometry* edit1, IGeometry* edit2, IGeometry** merged) {
    constexpr Failure kMixedKinds{GEOMETRY_E_MIXED_KINDS, 295}, kNeedsPolycurves{GEOMETRY_E_NEEDS_POLYCURVES, 296},
        kRegionsOverlap{GEOMETRY_E_EDIT_REGIONS_OVERLAP, 297}, kEditsOverlap{GEOMETRY_E_EDITS_OVERLAP, 298};
    if (!base || !edit1 || !edit2 || !merged) return E_POINTER;
    return GiveMade(merged, [&] {
        const GeometryTypeCode type = GeometryTypeOf(*base);
        if (GeometryTypeOf(*edit1) != type || GeometryTypeOf(*edit2) != type) {
            throw FailedCall{PostOperatorError(IConstructMerge::Id, kMixedKinds)};
        }
        const bool areAreas = type == GeometryTypeCode::Polygon;
        if (!areAreas && type != GeometryTypeCode::Polyline) {
            throw FailedCall{PostOperatorError(IConstructMerge::Id, kNeedsPolycurves)};
        }
        const ComPtr<IGeometry> before(base), one(edit1), other(edit2);
        const auto removed1 = Made(Difference, before, one), added1 = Made(Difference, one, before);
        const auto removed2 = Made(Difference, before, other), added2 = Made(Difference, other, before);
        if (areAreas) {
            RequireApart(Made(Union, removed1, added1), Made(Union, removed2, added2), kRegionsOverlap);
        } else {
            RequireApart(removed1, removed2, kRegionsOverlap);
            RequireApart(added1, added2, kEditsOverlap);
        }
        ComPtr<IGeometry> common;
        const auto dimension = areAreas ? GeometryDimension::Areas : GeometryDimension::Curves;
        Check(Intersect(false, edit1, edit2, dimension, common.Receive()));
        auto result = Made(Union, common, Made(Difference, Made(Union, one, other), before));
        if (!areAreas) {  // the overlays have broken the line where the edits begin and end
            Check(RequiredInterface<ITopologicalOperator2>(result)->PutIsKnownSimple(VARIANT_FALSE));
            Check(RequiredInterface<IPolyline>(result)->SimplifyNonPlanar());
        }
        return result;
    });
}

}  // namespace ZEPH::operators
