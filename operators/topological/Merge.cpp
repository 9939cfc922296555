// Two edits of one geometry in one.

#include <algorithm>

#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorBodies.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "operators/environment/EnvironmentBodies.h"
#include "runtime/ErrorReporter.h"
#include "spatialref/precision/Grid.h"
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

// Lines with measures may cross without a vertex there. Where two edits of them lie about a tolerance apart, which stretches
// they have in common would then depend on their order, and some would be in none of the overlays.
ComPtr<IGeometry> Planar(IGeometry& geometry) {
    if (GeometryTypeOf(geometry) != GeometryTypeCode::Polyline || !(AttributeAwareness(&geometry) & kVertexM)) {
        return ComPtr<IGeometry>(&geometry);
    }
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&geometry)->Clone(copy.Receive()));
    Check(RequiredInterface<IPolyline4>(copy)->SimplifyEx(VARIANT_TRUE));
    return RequiredInterface<IGeometry>(copy);
}

// The heights, measures and IDs of vertices, by position.
class VertexValues {
public:
    explicit VertexValues(IGeometry& geometry) : view_(ViewOf(geometry)), order_(view_.points.size()) {
        for (uint32_t i = 0; i < order_.size(); ++i) order_[i] = i;
        std::ranges::sort(order_, {}, [this](uint32_t vertex) { return PositionOf(vertex); });
    }

    uint32_t Attributes() const { return view_.Attributes(); }

    // Nothing where there is no vertex, or several with different values.
    std::optional<VertexAttributeRecord> At(WKSPoint p) const {
        const auto here = std::ranges::equal_range(order_, std::pair(p.x, p.y), {},
                                                   [this](uint32_t vertex) { return PositionOf(vertex); });
        if (here.empty()) return std::nullopt;
        const VertexAttributeRecord values = view_.AttributesAt(here.front());
        const auto isSame = [&](uint32_t vertex) {
            const VertexAttributeRecord own = view_.AttributesAt(vertex);
            return IsSameValue(own.z, values.z) && IsSameValue(own.m, values.m) && own.id == values.id;
        };
        return std::ranges::all_of(here, isSame) ? std::optional(values) : std::nullopt;
    }

private:
    std::pair<double, double> PositionOf(uint32_t vertex) const {
        return {view_.points[vertex].x, view_.points[vertex].y};
    }

    const GeometryView view_;
    std::vector<uint32_t> order_;
};

// Overlays see positions alone, and take the values of vertices that both edits have left in place from the first one. Where
// only the second edit has changed a value, that one counts.
void TakeChangedValues(PolyBase& merged, IGeometry& base, IGeometry& edit1, IGeometry& edit2) {
    const VertexValues before(base), one(edit1), other(edit2);
    PolycurveData data = CopyOf(merged.View());
    const uint32_t attributes = data.attributes & before.Attributes() & one.Attributes() & other.Attributes();
    if (attributes == 0) return;
    bool hasChanged = false;
    for (size_t i = 0; i < data.points.size(); ++i) {
        const auto old = before.At(data.points[i]), first = one.At(data.points[i]), second = other.At(data.points[i]);
        if (!old || !first || !second) continue;
        const auto take = [&](VertexAttributeType type, auto& column, auto value) {
            if (!(attributes & type)) return;
            const double was = (*old).*value, now = (*second).*value;
            if (IsSameValue(now, was) || !IsSameValue((*first).*value, was)) return;
            column[i] = (*second).*value;
            hasChanged = true;
        };
        take(kVertexZ, data.zs, &VertexAttributeRecord::z);
        take(kVertexM, data.ms, &VertexAttributeRecord::m);
        take(kVertexID, data.ids, &VertexAttributeRecord::id);
    }
    if (hasChanged) merged.Become(std::move(data), merged.Parts().GetSimplicity());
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
        const ComPtr<IGeometry> before = Planar(*base), one = Planar(*edit1), other = Planar(*edit2);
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
        Check(Intersect(false, one.Get(), other.Get(), dimension, common.Receive()));
        auto result = Made(Union, common, Made(Difference, Made(Union, one, other), before));
        if (!areAreas) {  // the overlays have broken the line where the edits begin and end
            Check(RequiredInterface<ITopologicalOperator2>(result)->PutIsKnownSimple(VARIANT_FALSE));
            Check(RequiredInterface<IPolyline>(result)->SimplifyNonPlanar());
        }
        if (PolyBase* const own = OwnPolycurve(result.Get())) TakeChangedValues(*own, *base, *edit1, *edit2);
        return result;
    });
}

}  // namespace ZEPH::operators
