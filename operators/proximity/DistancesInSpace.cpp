// Relations and distances of geometries with heights.

#include "operators/proximity/DistancesInSpace.h"

#include "geometry/base/GeometryObject.h"
#include "geometry/points/Point.h"
#include "operators/proximity/SolidPieces.h"
#include "operators/relational/Operand.h"
#include "operators/relational/RelationsInSpace.h"
#include "runtime/ErrorReporter.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Collections.h"
#include "zeph/GeometryEnvironment.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;

static bool ArePointsOrLines(Type type) {
    return type == Type::Point || type == Type::Multipoint || type == Type::Polyline || type == Type::Line;
}
static bool IsSolid(Type type) { return type == Type::Polygon || type == Type::Envelope || type == Type::MultiPatch; }

namespace {

// A geometry with the heights of its vertices.
class OperandInSpace {
public:
    OperandInSpace(IGeometry& geometry, const Tolerances& tolerances)
        : form_(geometry), planar_(form_), view_(planar_.View()) {
        if (planar_.ArePoints()) {
            const auto points = Query<IPointCollection4>(&geometry);
            positions_.resize(view_.points.size());
            if (points) Check(points->QueryWKSPointZs(0, static_cast<int32_t>(positions_.size()), positions_.data()));
            else positions_.assign(1, PositionZOf(RequiredInterface<IPoint>(&geometry).Get()));
            for (const WKSPointZ& position : positions_) heights_.push_back(position.z);
            view_.zs = heights_;
        }
        shape_.emplace(view_, planar_.Shape(tolerances).tree, planar_.GetKind());
    }
    OperandInSpace(const OperandInSpace&) = delete;

    const IndexedShape& Shape() const { return *shape_; }

private:
    const PlanarForm form_;
    Operand planar_;
    PolycurveView view_;
    std::vector<WKSPointZ> positions_;
    std::vector<double> heights_;
    std::optional<IndexedShape> shape_;
};

}  // namespace

static ApproachZ FindInSpace(IGeometry& a, IGeometry& b, const ApproachGoal& goal, HRESULT (*refuse)()) {
    const Type typeA = GeometryTypeOf(a), typeB = GeometryTypeOf(b);
    for (const Type type : {typeA, typeB}) {
        if (!ArePointsOrLines(type) && !IsSolid(type)) { throw FailedCall{refuse()}; }
    }
    const ToleranceScope tolerances(&a, &b, kVertexZ);
    if (IsSolid(typeA) || IsSolid(typeB)) {
        return ClosestApproach(SolidPieces(a, tolerances), SolidPieces(b, tolerances), goal, tolerances);
    }
    const OperandInSpace first(a, tolerances), second(b, tolerances);
    return ClosestApproachInSpace(first.Shape(), second.Shape(), goal, tolerances);
}

static HRESULT RefuseRelation() { return PostOperatorError(IRelationalOperatorImpl::Id, InvalidArgument(368)); }
static HRESULT RefuseDistance() { return PostOperatorError(IProximityOperator3D::Id, kWrongGeometryKind); }

HRESULT AnswerDisjointInSpace(IGeometry& a, IGeometry& b, VARIANT_BOOL* result) {
    return Answer(result, !FindInSpace(a, b, {0, true}, RefuseRelation));
}

HRESULT AnswerWithinInSpace(IGeometry& a, IGeometry& b, double distance, VARIANT_BOOL* result) {
    return Answer(result, bool(FindInSpace(a, b, {distance, true}, RefuseRelation)));
}

ApproachZ NearestInSpace(IGeometry& a, IGeometry& b, double limit) {
    return FindInSpace(a, b, {limit}, RefuseDistance);
}

}  // namespace ZEPH::operators
