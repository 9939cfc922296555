// The union of any number of geometries, into one that is there already.

#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorBodies.h"
#include "geometry/polycurves/PolyBase.h"
#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "operators/topological/Operands.h"
#include "platform/com/Enumerations.h"
#include "zeph/Enumerators.h"

namespace ZEPH::operators {

namespace {

std::vector<OverlayOperand> OperandsOf(IEnumGeometry& geometries, std::vector<ComPtr<IGeometry>>& kept) {
    std::vector<OverlayOperand> operands;
    Check(geometries.Reset());
    for (ComPtr<IGeometry> next; HasAnother(geometries.Next(next.Receive())) && next;) {
        operands.emplace_back(next.Get());
        kept.push_back(std::move(next));
    }
    Check(geometries.Reset());
    return operands;
}

// Heights and measures only count where all have them.
uint32_t CommonAwareness(std::span<const OverlayOperand> operands) {
    uint32_t values = kVertexZ | kVertexM, ids = 0;
    for (const OverlayOperand& operand : operands) {
        values &= operand.awareness;
        ids |= operand.awareness & kVertexID;
    }
    return values | ids;
}

ComPtr<IGeometry> UnionOfPolygons(std::span<const OverlayOperand> operands, ISpatialReference* reference) {
    std::vector<TopologyInput> inputs;
    inputs.reserve(operands.size());
    std::vector<topology::Operand> polygons;
    for (const OverlayOperand& operand : operands) {
        if (operand.isEmpty) continue;
        if (operand.dimension != GeometryDimension::Areas) throw topology::kWrongKind;
        polygons.push_back(inputs.emplace_back(operand).Get());
    }
    PolycurveData result = UnionOf(polygons, reference, CommonAwareness(operands));
    return ComPtr<IGeometry>(NewPolycurve(std::move(result), reference, PolyBase::Simplicity::Known)->This());
}

ComPtr<IGeometry> UnionOfPolylines(std::span<const OverlayOperand> operands, bool leaveCut,
                                   ISpatialReference* reference) {
    PolycurveData all;
    for (const OverlayOperand& operand : operands) {
        if (operand.IsPoints()) throw topology::kWrongKind;
        all.Append(ViewOf(*operand.geometry));
    }
    if (!operands.empty()) all.PutAttributes(operands[0].awareness);  // others may have brought more
    const auto result = NewPolycurve(std::move(all), reference);
    if (!leaveCut) Check(result->SimplifyEx(VARIANT_TRUE));
    return ComPtr<IGeometry>(result->This());
}

ComPtr<IGeometry> UnionOfPoints(std::span<const OverlayOperand> operands, ISpatialReference* reference) {
    PointSet all(operands.empty() ? 0 : operands[0].awareness);
    for (const OverlayOperand& operand : operands) all.Append(PointSet(*operand.geometry));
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
        const std::vector<OverlayOperand> operands = OperandsOf(*geometries, kept);
        if (operands.empty()) return target->SetEmpty();
        RequireOneReference(kept);
        const auto reference = SpatialReferenceOf(*kept[0]);
        const ComPtr<IGeometry> result = InTopology<ITopologicalOperator>([&] {
            switch (dimension) {
                case GeometryDimension::Areas: return UnionOfPolygons(operands, reference.Get());
                case GeometryDimension::Curves: return UnionOfPolylines(operands, leaveCut, reference.Get());
                default: return UnionOfPoints(operands, reference.Get());
            }
        });
        return RequiredInterface<IClone>(target)->Assign(Query<IClone>(result).Get());
    });
}

}  // namespace ZEPH::operators
