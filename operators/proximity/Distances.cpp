// Distances between two geometries, and the points where they are nearest.

#include "geometry/base/PointAnswers.h"
#include "geometry/base/GeometryObject.h"
#include "operators/environment/EnvironmentBodies.h"
#include "operators/proximity/DistancesInSpace.h"
#include "operators/proximity/NearestPointPairs.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Areas.h"
#include "zeph/Collections.h"
#include "zeph/Curves.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;

static HRESULT Refuse(const Failure& failure) { return PostOperatorError(IProximityOperator::Id, failure); }

// What every distance begins with. Returns the reference that holds for both, or null.
static ComPtr<ISpatialReference> RequireDistance(IGeometry& a, IGeometry& b, Space space) {
    ComPtr<ISpatialReference> common;
    if (IsEmptyGeometry(a) || IsEmptyGeometry(b)) throw FailedCall{Refuse(kEmptyGeometry)};
    const bool match = SpatialReferencesMatch(&a, &b, &common) && (space == Space::Plane || HeightsMatch(&a, &b));
    if (!match) throw FailedCall{Refuse(kDifferentSpatialReferences)};
    return common;
}

static void RequireServed(Type type) {
    const bool isServed =
        (type >= Type::Point && type <= Type::Envelope) || (type >= Type::Line && type <= Type::EllipticArc);
    if (!isServed) throw FailedCall{Refuse(kWrongGeometryKind)};
}

HRESULT Distance(IGeometry* a, IGeometry* b, Space space, double* distance) {
    if (!a || !b || !distance) return E_POINTER;
    *distance = kNoValue;
    return AtBoundary([&] {
        RequireDistance(*a, *b, space);
        if (space == Space::ThreeDimensions) return Give(distance, NearestInSpace(*a, *b, kNoLimit).distance);
        Operand first(*a), second(*b);
        RequireServed(first.Type());
        RequireServed(second.Type());
        const ToleranceScope tolerances = CommonReference(first, second).Tolerances();
        return Give(distance, NearestPointPairs(first, second, kNoLimit, tolerances, true).distance);
    });
}

// Nearest points

WKSPoint SharedPoint(IGeometry& a, IGeometry& b, const WKSPoint& anySharedPoint) {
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
    return anySharedPoint;
}

// Segments of polycurves count over the whole geometry when both are polycurves, else within their part.
static void GiveIndex(IGeometry& geometry, uint32_t element, bool overAllParts, int32_t* index) {
    const Type type = GeometryTypeOf(geometry);
    if (!index || element == Approach::kNoElement) return;
    if (type == Type::Point || type == Type::Multipoint) *index = static_cast<int32_t>(element);
    if (type != Type::Polyline && type != Type::Polygon) return;
    const GeometryView view = ViewOf(geometry);
    if (view.SegmentCount() == 0) return;
    const size_t part = view.PartOfVertex(element);
    *index = static_cast<int32_t>(overAllParts ? element - part : element - view.PartStart(part));
}

static bool IsSegment(Type type) { return type >= Type::Line && type <= Type::EllipticArc; }

HRESULT NearestPoints(double searchBound, IGeometry* a, IGeometry* b, Space space, int32_t, IPoint* onA, IPoint* onB,
                      int32_t* indexOnA, int32_t* indexOnB, double* distance) {
    if (!a || !b || !distance) return E_POINTER;
    *distance = kNoValue;
    if (indexOnA) *indexOnA = -1;
    if (indexOnB) *indexOnB = -1;
    return AtBoundary([&] {
        const auto common = RequireDistance(*a, *b, space);
        const double limit = searchBound >= 0 ? searchBound : kNoLimit;
        const auto put = [&](IPoint& point, const WKSPoint& position) { PutPosition(point, position, common.Get()); };
        if (space == Space::ThreeDimensions) {
            const ApproachZ found = NearestInSpace(*a, *b, limit);
            for (const auto& [point, position] : {std::pair(onA, found.onA), std::pair(onB, found.onB)}) {
                if (!point || !found) continue;
                put(*point, {position.x, position.y});
                Check(point->PutZ(position.z));
            }
            const bool areLines = GeometryTypeOf(*a) == Type::Polyline && GeometryTypeOf(*b) == Type::Polyline;
            GiveIndex(*a, found.elementA, areLines, indexOnA);
            GiveIndex(*b, found.elementB, areLines, indexOnB);
            return Give(distance, found.distance);
        }
        Operand first(*a), second(*b);
        RequireServed(first.Type());
        RequireServed(second.Type());
        const ToleranceScope tolerances = CommonReference(first, second).Tolerances();
        Approach found = NearestPointPairs(first, second, limit, tolerances);
        *distance = found.distance;
        if (!found) return S_OK;
        const bool haveSegments = !first.ArePoints() && !second.ArePoints();
        if (found.distance == 0 && haveSegments && (onA || onB) && !IsSegment(first.Type()) &&
            !IsSegment(second.Type()) && !(first.IsEnvelope() && second.IsEnvelope())) {
            const WKSPoint shared = SharedPoint(first.InPlane(), second.InPlane(), found.onA);
            // The elements are those that meet where they were found.
            const bool isThere = Length(shared - found.onA) <= std::fmax(tolerances.XYInForceOr(0), 0);
            found = isThere ? found : Approach{};
            found.distance = 0;
            found.onA = found.onB = shared;
        }
        if (onA) put(*onA, found.onA);
        if (onB) put(*onB, found.onB);
        const bool overAllParts = haveSegments && !first.IsEnvelope() && !second.IsEnvelope();
        GiveIndex(first.InPlane(), found.elementA, overAllParts, indexOnA);
        GiveIndex(second.InPlane(), found.elementB, overAllParts, indexOnB);
        return S_OK;
    });
}

}  // namespace ZEPH::operators
