// Geometries as overlays see them, and collections of geometries that are made to meet exactly.

#include "geometry/base/GeometryObject.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/editing/Densify.h"
#include "operators/topologybridge/TopologyIntegrate.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "operators/topologybridge/TopologyTolerances.h"
#include "operators/environment/EnvironmentBodies.h"
#include "operators/topological/Operands.h"
#include "spatialref/precision/DefaultReferences.h"

namespace ZEPH::operators {

namespace {

ComPtr<ISpatialReference> ReferenceFor(IGeometry& geometry) {
    if (auto own = SpatialReferenceOf(geometry)) return own;
    ComPtr<IEnvelope> envelope;
    Check(geometry.GetEnvelope(envelope.Receive()));
    return Query<ISpatialReference>(DefaultSpatialReference(RectOf(envelope.Get())));
}

}  // namespace

HRESULT DensifyForOverlays(IGeometry* geometry, IGeometry** densified, VARIANT_BOOL* hasProblem, double* tolerance,
                           BSTR* problemSource) {
    if (!geometry || !densified || !hasProblem || !tolerance || !problemSource) return E_POINTER;
    *hasProblem = VARIANT_FALSE;
    *problemSource = nullptr;
    return GiveMade(densified, [&] {
        const auto reference = ReferenceFor(*geometry);
        const TopologyTolerances deviations = TopologyTolerancesOf(*reference.Get());
        *tolerance = deviations.fine;
        const OverlayOperand operand(geometry);
        if (operand.IsPoints()) {
            PointSet points(*geometry);
            PointSet plain(points.awareness & kVertexID);
            plain.vertices.positions = std::move(points.vertices.positions);
            if (plain.awareness) plain.vertices.ids = std::move(points.vertices.ids);
            const bool isPoint = operand.Is(GeometryTypeCode::Point);
            return isPoint ? plain.ToPoint(reference.Get()) : plain.ToMultipoint(reference.Get());
        }
        PolycurveData lines = CurvesAsLines(ViewOf(*geometry), {.maxDeviation = deviations.fine}, {});
        lines.PutAttributes(lines.attributes & kVertexID);
        return ComPtr<IGeometry>(NewPolycurve(std::move(lines), reference.Get(), PolyBase::Simplicity::Known)->This());
    });
}

namespace {

// The polylines or polygons in a bag. An outsider's class is not changed in place, so it is refused.
std::vector<PolyBase*> MembersOf(IGeometry& bag, GeometryTypeCode type, std::vector<ComPtr<IGeometry>>& kept) {
    const auto members = Query<IGeometryCollection>(&bag);
    if (GeometryTypeOf(bag) != GeometryTypeCode::GeometryBag || !members) throw topology::kWrongKind;
    int32_t count = 0;
    Check(members->GeometryCount(&count));
    std::vector<PolyBase*> found;
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IGeometry> member;
        Check(members->GetGeometry(i, member.Receive()));
        PolyBase* const own = OwnPolycurve(member.Get());
        if (!own || GeometryTypeOf(*member) != type) throw topology::kWrongKind;
        found.push_back(own);
        kept.push_back(std::move(member));
    }
    return found;
}

void StraightenAll(std::span<PolyBase* const> members, double deviation) {
    std::vector<std::pair<PolyBase*, PolycurveData>> straight;
    for (PolyBase* member : members) {
        const GeometryView view = ViewOf(*member->This());
        if (view.HasCurves()) straight.emplace_back(member, CurvesAsLines(view, {.maxDeviation = deviation}, {}));
    }
    for (auto& [member, data] : straight) member->Become(std::move(data));
}

}  // namespace

// Nothing changes unless all of it succeeds.
HRESULT Integrate(IGeometry* polylines, IGeometry* polygons, bool restoreCurves, bool densifyOnly) {
    if (!polylines || !polygons) return E_POINTER;
    return AtBoundary([&] {
        InTopology<ITopologicalOperator>([&] {
            std::vector<ComPtr<IGeometry>> kept;
            std::vector<PolyBase*> members = MembersOf(*polygons, GeometryTypeCode::Polygon, kept);
            const std::vector<PolyBase*> lines = MembersOf(*polylines, GeometryTypeCode::Polyline, kept);
            members.insert(members.end(), lines.begin(), lines.end());
            if (members.empty()) return;

            const auto reference = SpatialReferenceOf(*polylines);
            const auto known = reference ? reference : ReferenceFor(*kept[0]);
            if (densifyOnly) {
                if (!restoreCurves) StraightenAll(members, TopologyTolerancesOf(*known.Get()).snap);
                return;
            }
            std::vector<GeometryView> views;
            std::vector<TopologyOperand> operands;
            for (PolyBase* member : members) operands.emplace_back(views.emplace_back(ViewOf(*member->This())));
            std::vector<IntegratedOperand> changed = TopologyIntegrate(operands, reference.Get());
            if (!restoreCurves) {
                const double deviation = TopologyTolerancesOf(*known.Get()).snap;
                for (IntegratedOperand& one : changed) {
                    if (one.data.View().HasCurves()) {
                        one.data = CurvesAsLines(one.data.View(), {.maxDeviation = deviation}, {});
                    }
                }
            }
            for (IntegratedOperand& one : changed) members[one.operand]->Become(std::move(one.data));
        });
        return S_OK;
    });
}

}  // namespace ZEPH::operators
