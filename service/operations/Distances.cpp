// How far apart two geometries are, in the plane and on the spheroid.

#include <cmath>
#include <limits>

#include "geometry/base/GeometryObject.h"
#include "math/base/Envelopes.h"
#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"
#include "service/operations/Units.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/GeometryEnvironment.h"
#include "zeph/Operators.h"
#include "zeph/Polycurves.h"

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

static ComPtr<IGeometry> OnGlobe(IGeometry& geometry, ISpatialReference* reference, ISpatialReference* globe) {
    // Geometries that are there keep what questions on the globe have made of them: so further ships find a coast sooner.
    const bool isThere = globe == reference && SpatialReferencesEqual(SpatialReferenceOf(geometry).Get(), globe);
    if (isThere) return ComPtr(&geometry);
    auto copy = CopyOf(geometry);
    Check(copy->PutSpatialReference(reference));
    if (globe == reference) return copy;
    if (const auto curves = Query<IPolycurve>(copy)) {  // a projection lets the lines of curves stray by decimetres
        double tolerance = 0;
        Check(Require<ISpatialReferenceTolerance>(reference, kUnknownSystem)->GetXYTolerance(&tolerance));
        const WKSEnvelope extent = ExtentOf(copy.Get());
        Check(curves->Densify(0, std::fmax(tolerance, 1e-6 * std::fmax(Width(extent), Height(extent)))));
    }
    Check(copy->Project(globe));
    return copy;
}

static double GeodesicDistance(ISpatialReference* given, IGeometry* first, IGeometry* second, ILinearUnit* unit) {
    if (!given || !first || !second) throw FailedCall{MissingArgument(given)};
    const PreparedReference reference(given);
    ComPtr<ISpatialReference> globe;
    if (Query<IGeographicCoordinateSystem>(reference)) globe = reference;
    double metersPerUnit = MetersPerUnit(unit);
    if (const auto projected = Query<IProjectedCoordinateSystem>(reference)) {
        ComPtr<IGeographicCoordinateSystem> system;
        Check(projected->GetGeographicCoordinateSystem(system.Receive()));
        globe = system;
        if (!unit) metersPerUnit = UnitFactor(reference);
    }
    if (!globe) Fail(kUnknownSystem);
    const auto onGlobe = {OnGlobe(*first, reference, globe.Get()), OnGlobe(*second, reference, globe.Get())};
    double meters = 0;
    Check(NewObject<IProximityOperatorImpl2>(CLSID_GeometryEnvironment)
              ->ReturnGeodesicDistance(std::numeric_limits<double>::max(), globe.Get(), onGlobe.begin()[0].Get(),
                                       onGlobe.begin()[1].Get(), -1, nullptr, nullptr, VARIANT_TRUE,
                                       GeodeticType::Geodesic, GeodeticType::Geodesic, &meters));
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
        Simplify({first, second}, reference.Get());
        distance = GeodesicDistance(reference.Get(), first.Get(), second.Get(), linear.Get());
    } else {
        distance = PlanarDistance(reference.Get(), first.Get(), second.Get(), unit.Get());
    }
    request.Writer().WriteDouble("distance", distance);
}

}  // namespace ZEPH
