// The union of any number of geometries, into one that is there already.

#include <deque>

#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorBodies.h"
#include "geometry/polycurves/PolyBase.h"
#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "operators/relational/Operand.h"
#include "operators/topological/PointSets.h"
#include "platform/com/Enumerations.h"
#include "zeph/Enumerators.h"

namespace ZEPH::operators {

namespace {

using Operands = std::deque<Operand>;

Operands OperandsOf(IEnumGeometry& geometries, std::vector<ComPtr<IGeometry>>& kept) {
    Operands operands;
    Check(geometries.Reset());
    for (ComPtr<IGeometry> next; HasAnother(geometries.Next(next.Receive())) && next;) {
        operands.emplace_back(RequireNoSurface(*next));
        kept.push_back(std::move(next));
    }
    Check(geometries.Reset());
    return operands;
}

// Heights and measures only count where all have them.
uint32_t CommonAwareness(const Operands& operands) {
    uint32_t values = kVertexZ | kVertexM, ids = 0;
    for (const Operand& operand : operands) {
        values &= operand.Awareness();
        ids |= operand.Awareness() & kVertexID;
    }
    return values | ids;
}

ComPtr<IGeometry> UnionOfPolygons(Operands& operands, ISpatialReference* reference) {
    std::vector<topology::Operand> polygons;
    for (Operand& operand : operands) {
        if (IsEmptyGeometry(operand.Given())) continue;
        if (operand.Dimension() != GeometryDimension::Areas) throw topology::kWrongKind;
        polygons.push_back(operand.ForOverlays());
    }
    PolycurveData result = UnionOf(polygons, reference, CommonAwareness(operands));
    return ComPtr<IGeometry>(NewPolycurve(std::move(result), reference, PolyBase::Simplicity::Known)->This());
}

ComPtr<IGeometry> UnionOfPolylines(const Operands& operands, bool leaveCut, ISpatialReference* reference) {
    PolycurveData all;
    for (const Operand& operand : operands) {
        if (operand.ArePoints()) throw topology::kWrongKind;
        all.Append(ViewOf(operand.Given()));
    }
    if (!operands.empty()) all.PutAttributes(operands[0].Awareness());  // others may have brought more
    const auto result = NewPolycurve(std::move(all), reference);
    if (!leaveCut) Check(result->SimplifyEx(VARIANT_TRUE));
    return ComPtr<IGeometry>(result->This());
}

ComPtr<IGeometry> UnionOfPoints(const Operands& operands, ISpatialReference* reference) {
    PointSet all(operands.empty() ? 0 : operands[0].Awareness());
    for (const Operand& operand : operands) all.Append(PointSet(operand.Given()));
    auto result = all.ToMultipoint(reference);
    Check(RequiredInterface<ITopologicalOperator>(result)->Simplify());
    return result;
}

}  // namespace

// The target may be one of the geometries, and stays as it is when the union fails.
HRESULT ConstructUnion(bool leaveCut, IGeometry* target, IEnumGeometry* geometries) {
    if (!target || !geometries) return E_POINTER;
    return AtBoundary([&] {
        GeometryDimension dimension = GeometryDimension::Unknown;
        Check(target->Dimension(&dimension));
        const bool isPossible = dimension == GeometryDimension::Points || dimension == GeometryDimension::Curves ||
                                dimension == GeometryDimension::Areas;
        if (!isPossible) {
            Check(target->SetEmpty());
            return E_NOTIMPL;
        }
        std::vector<ComPtr<IGeometry>> kept;
        Operands operands = OperandsOf(*geometries, kept);
        if (operands.empty()) return target->SetEmpty();
        RequireOneReference(kept);
        ISpatialReference* const reference = operands[0].Reference();
        const ComPtr<IGeometry> result = InTopology<ITopologicalOperator>([&] {
            switch (dimension) {
                case GeometryDimension::Areas: return UnionOfPolygons(operands, reference);
                case GeometryDimension::Curves: return UnionOfPolylines(operands, leaveCut, reference);
                default: return UnionOfPoints(operands, reference);
            }
        });
        return RequiredInterface<IClone>(target)->Assign(Query<IClone>(result).Get());
    });
}

}  // namespace ZEPH::operators
