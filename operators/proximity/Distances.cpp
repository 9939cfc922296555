// Distances between two geometries, and the places where they are nearest.

#include "geometry/base/GeometryObject.h"
#include "operators/environment/EnvironmentBodies.h"
#include "operators/proximity/DistancesInSpace.h"
#include "operators/proximity/NearestPlaces.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Areas.h"
#include "zeph/Collections.h"
#include "zeph/Curves.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;

// Checks that every distance begins with; nothing is posted.
static HRESULT CheckOperands(IGeometry& a, IGeometry& b) {
    if (IsEmptyGeometry(a) || IsEmptyGeometry(b)) return GEOMETRY_E_EMPTY;
    return SpatialReferencesMatch(&a, &b) ? S_OK : GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
}

static void RequireServed(Type type, Space space) {
    const bool isServed =
        (type >= Type::Point && type <= Type::Envelope) || (type >= Type::Line && type <= Type::EllipticArc);
    if (isServed) return;
    const GUID& interfaceId = space == Space::Plane ? IProximityOperator::Id : IProximityOperator3D::Id;
    throw FailedCall{PostOperatorError(interfaceId, kWrongGeometryKind)};
}

HRESULT Distance(IGeometry* a, IGeometry* b, Space space, double* distance) {
    if (!a || !b || !distance) return E_POINTER;
    *distance = kNoValue;
    return AtBoundary([&] {
        const HRESULT checked = CheckOperands(*a, *b);
        if (Failed(checked)) return checked;
        if (space == Space::ThreeDimensions) return GiveDistanceInSpace(*a, *b, distance);
        const PlanarForm planarA(*a), planarB(*b);
        const Type typeA = planarA.Type(), typeB = planarB.Type();
        RequireServed(typeA, space);
        RequireServed(typeB, space);
        const ToleranceScope tolerances(a, b);
        Operand first(*planarA, typeA), second(*planarB, typeB);
        return Give(distance, NearestPlaces(first, second, kNoLimit, tolerances).distance);
    });
}

// Nearest points

WKSPoint CommonPlace(IGeometry& a, IGeometry& b, const WKSPoint& anyCommonPlace) {
    auto dimensionA = GeometryDimension::Unknown, dimensionB = GeometryDimension::Unknown;
    a.Dimension(&dimensionA);
    b.Dimension(&dimensionB);
    for (const auto dimension : {GeometryDimension::Areas, GeometryDimension::Curves, GeometryDimension::Points}) {
        ComPtr<IGeometry> common;
        if (dimension > std::min(dimensionA, dimensionB)) continue;
        if (Failed(Intersect(false, &a, &b, dimension, common.Receive())) || !common) continue;
        if (IsEmptyGeometry(*common)) continue;
        auto point = Query<IPoint>(common);
        if (const auto area = Query<IArea>(common); area && dimension == GeometryDimension::Areas) {
            area->GetLabelPoint(point.Receive());
        } else if (const auto curve = Query<ICurve>(common); curve && dimension == GeometryDimension::Curves) {
            point = NewPoint();
            curve->QueryPoint(ExtendNowhere, 0.5, VARIANT_TRUE, point.Get());
        } else if (const auto points = Query<IPointCollection>(common)) {
            points->GetPoint(0, point.Receive());
        }
        if (point && !IsEmptyGeometry(*point)) return PositionOf(point.Get());
    }
    return anyCommonPlace;
}

// Segments of polycurves count over the whole geometry when both are polycurves, else within their part.
static int32_t IndexOf(const Operand& operand, uint32_t element, bool overAllParts) {
    if (element == Approach::kNoElement) return -1;
    if (operand.ArePoints()) return static_cast<int32_t>(element);
    const PolycurveView& view = operand.View();
    const size_t part = view.PartOfVertex(element);
    return static_cast<int32_t>(overAllParts ? element - part : element - view.PartStart(part));
}

static bool IsSegment(Type type) { return type >= Type::Line && type <= Type::EllipticArc; }

HRESULT NearestPoints(double searchBound, IGeometry* a, IGeometry* b, Space space, int32_t, IPoint* onA, IPoint* onB,
                      int32_t* indexOnA, int32_t* indexOnB, double* distance) {
    if (!a || !b || !distance) return E_POINTER;
    *distance = kNoValue;
    if (indexOnA) *indexOnA = -1;
    if (indexOnB) *indexOnB = -1;
    return AtBoundary([&] {
        const HRESULT checked = CheckOperands(*a, *b);
        if (Failed(checked)) return checked;
        const double limit = searchBound >= 0 ? searchBound : kNoLimit;
        if (space == Space::ThreeDimensions) return GiveNearestInSpace(*a, *b, limit, onA, onB, distance);
        const PlanarForm planarA(*a), planarB(*b);
        const Type typeA = planarA.Type(), typeB = planarB.Type();
        RequireServed(typeA, space);
        RequireServed(typeB, space);
        const ToleranceScope tolerances(a, b);
        Operand first(*planarA, typeA), second(*planarB, typeB);
        Approach found = NearestPlaces(first, second, limit, tolerances);
        *distance = found.distance;
        if (!found) return S_OK;
        const bool haveSegments = !first.ArePoints() && !second.ArePoints();
        if (found.distance == 0 && haveSegments && (onA || onB) && !IsSegment(typeA) && !IsSegment(typeB) &&
            !(first.IsEnvelope() && second.IsEnvelope())) {
            found = {0, CommonPlace(*planarA, *planarB, found.onA), kEmptyPoint};
            found.onB = found.onA;
        }
        if (onA) Check(onA->PutCoords(found.onA.x, found.onA.y));
        if (onB) Check(onB->PutCoords(found.onB.x, found.onB.y));
        const auto giveIndex = [&](const Operand& operand, uint32_t element, int32_t* index) {
            const bool hasElements =
                operand.ArePoints() || operand.Type() == Type::Polyline || operand.Type() == Type::Polygon;
            const bool overAllParts = haveSegments && !first.IsEnvelope() && !second.IsEnvelope();
            if (index && hasElements) *index = IndexOf(operand, element, overAllParts);
        };
        giveIndex(first, found.elementA, indexOnA);
        giveIndex(second, found.elementB, indexOnB);
        return S_OK;
    });
}

}  // namespace ZEPH::operators
