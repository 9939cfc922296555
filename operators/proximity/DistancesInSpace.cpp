// Relations and distances of points and lines with heights. Surfaces are not served yet.

#include "operators/proximity/DistancesInSpace.h"

#include "geometry/base/GeometryObject.h"
#include "geometry/points/Point.h"
#include "operators/relational/Operand.h"
#include "operators/relational/RelationsInSpace.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Collections.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;

static bool IsServed(Type type) {
    return type == Type::Point || type == Type::Multipoint || type == Type::Polyline || type == Type::Line;
}

namespace {

// A geometry with the heights of its vertices.
class OperandInSpace {
public:
    OperandInSpace(IGeometry& geometry, const Tolerances& tolerances) : planar_(geometry), view_(planar_.View()) {
        if (planar_.ArePoints()) {
            const auto points = Query<IPointCollection4>(&geometry);
            places_.resize(view_.points.size());
            if (points) Check(points->QueryWKSPointZs(0, static_cast<int32_t>(places_.size()), places_.data()));
            else places_.assign(1, PositionZOf(RequiredInterface<IPoint>(&geometry).Get()));
            for (const WKSPointZ& place : places_) heights_.push_back(place.z);
            view_.zs = heights_;
        }
        shape_.emplace(view_, planar_.Shape(tolerances).tree, planar_.GetKind());
    }
    OperandInSpace(const OperandInSpace&) = delete;

    const IndexedShape& Shape() const { return *shape_; }

private:
    Operand planar_;
    PolycurveView view_;
    std::vector<WKSPointZ> places_;
    std::vector<double> heights_;
    std::optional<IndexedShape> shape_;
};

}  // namespace

static std::optional<ApproachZ> FindInSpace(IGeometry& a, IGeometry& b, const ApproachGoal& goal) {
    if (!IsServed(GeometryTypeOf(a)) || !IsServed(GeometryTypeOf(b))) return std::nullopt;
    const ToleranceScope tolerances(&a, &b, kVertexZ);
    const OperandInSpace first(a, tolerances), second(b, tolerances);
    return ClosestApproachInSpace(first.Shape(), second.Shape(), goal, tolerances);
}

HRESULT AnswerDisjointInSpace(IGeometry& a, IGeometry& b, VARIANT_BOOL* result) {
    const auto found = FindInSpace(a, b, {0, true});
    return found ? Answer(result, !*found) : E_NOTIMPL;
}

HRESULT AnswerWithinInSpace(IGeometry& a, IGeometry& b, double distance, VARIANT_BOOL* result) {
    const auto found = FindInSpace(a, b, {distance, true});
    return found ? Answer(result, bool(*found)) : E_NOTIMPL;
}

HRESULT GiveDistanceInSpace(IGeometry& a, IGeometry& b, double* distance) {
    const auto found = FindInSpace(a, b, {});
    return found ? Give(distance, found->distance) : E_NOTIMPL;
}

HRESULT GiveNearestInSpace(IGeometry& a, IGeometry& b, double limit, IPoint* onA, IPoint* onB, double* distance) {
    const auto found = FindInSpace(a, b, {limit});
    if (!found) return E_NOTIMPL;
    for (const auto& [point, place] : {std::pair(onA, found->onA), std::pair(onB, found->onB)}) {
        if (!point || !*found) continue;
        Check(point->PutCoords(place.x, place.y));
        Check(point->PutZ(place.z));
    }
    return Give(distance, found->distance);
}

}  // namespace ZEPH::operators
