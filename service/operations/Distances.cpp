// How far apart two geometries are, in the plane and on the spheroid.

#include <cmath>
#include <limits>

#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"
#include "service/operations/Units.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/GeometryEnvironment.h"
#include "zeph/Operators.h"

namespace ZEPH {

static double PlanarDistance(ISpatialReference* given, IGeometry* first, IGeometry* second, IUnit* unit) {
    if (!given || !first || !second) throw FailedCall{MissingArgument(given)};
    const PreparedReference reference(given);
    if (!FitsReference(unit, reference)) Fail(kWrongUnitKind, IRESTRequestHandler::Id);
    Check(first->PutSpatialReference(reference));
    Check(second->PutSpatialReference(reference));
    double distance = 0;
    Check(Require<IProximityOperator>(first, kWrongGeometryKind)->ReturnDistance(second, &distance));
    return distance / UnitsPerUnit(unit, reference);
}

// The geometry itself if it has this reference, so that the index it keeps for geodesic distances serves later calls.
static ComPtr<IGeometry> Under(ISpatialReference* reference, IGeometry& geometry) {
    ComPtr<ISpatialReference> own;
    Check(geometry.GetSpatialReference(own.Receive()));
    if (own && SpatialReferencesEqual(own.Get(), reference)) return ComPtr(&geometry);
    auto copy = CopyOf(geometry);
    Check(copy->PutSpatialReference(reference));
    return copy;
}

static double GeodesicDistance(ISpatialReference* given, IGeometry* first, IGeometry* second, ILinearUnit* unit) {
    if (!given || !first || !second) throw FailedCall{MissingArgument(given)};
    const PreparedReference reference(given);
    const bool isProjected = Query<IProjectedCoordinateSystem>(reference) != nullptr;
    if (!isProjected && !Query<IGeographicCoordinateSystem>(reference)) Fail(kUnknownSystem);
    const double metersPerUnit = isProjected && !unit ? UnitFactor(reference) : MetersPerUnit(unit);
    double meters = 0;
    Check(NewObject<IProximityOperatorImpl2>(CLSID_GeometryEnvironment)
              ->ReturnGeodesicDistance(std::numeric_limits<double>::max(), reference.Get(),
                                       Under(reference, *first).Get(), Under(reference, *second).Get(), -1, nullptr,
                                       nullptr, VARIANT_TRUE, GeodeticType::Geodesic, GeodeticType::Geodesic, &meters));
    if (!std::isfinite(meters)) Fail(kEmptyGeometry);
    return meters / metersPerUnit;
}

HRESULT GeometryServer::GetDistance(ISpatialReference* reference, IGeometry* first, IGeometry* second,
                                    ILinearUnit* unit, double* distance) {
    if (!distance) return E_POINTER;
    return AtBoundary([&] { return Give(distance, PlanarDistance(reference, first, second, unit)); });
}

HRESULT GeometryServer::GetDistanceGeodesic(ISpatialReference* reference, IGeometry* first, IGeometry* second,
                                            ILinearUnit* unit, double* distance) {
    if (!distance) return E_POINTER;
    return AtBoundary([&] { return Give(distance, GeodesicDistance(reference, first, second, unit)); });
}

void RestDistance(RestRequest& request) {
    ComPtr<IGeometry> first, second;
    ComPtr<ISpatialReference> reference;
    ComPtr<IUnit> unit;
    bool isGeodesic = false;
    request.Read({{"geometry1", first, kRequired},
                  {"geometry2", second, kRequired},
                  {"sr", reference, kRequired},
                  {"distanceUnit", unit},
                  {"geodesic", isGeodesic}});

    double distance = 0;
    if (isGeodesic) {
        if (Query<IUnknownCoordinateSystem>(reference)) Fail(kUnknownSystem, IRESTRequestHandler::Id);
        const auto linear = Query<ILinearUnit>(unit);
        if (unit && !linear) Fail(kWrongUnitKind, IRESTRequestHandler::Id);
        SimplifyForGeodesics({first, second}, reference.Get());
        distance = GeodesicDistance(reference.Get(), first.Get(), second.Get(), linear.Get());
    } else {
        distance = PlanarDistance(reference.Get(), first.Get(), second.Get(), unit.Get());
    }
    request.Writer().WriteDouble("distance", distance);
}

}  // namespace ZEPH
