/*
 * Finds the factors that turn lengths, angles and areas from one unit into another. The unit of a
 * reference is read in one place, as metres for a projected system or radians for a geographic
 * one, and the factors for coordinates are built from that. Where a length meets an angle, the
 * equator of the system's ellipsoid joins them. Missing or unknown units give the factor 1, so
 * callers can multiply without testing first. No state is kept between calls.
 */
#include "service/operations/Units.h"

#include "platform/com/Boundary.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

// Metres along the equator, per radian.
static double EquatorPerRadian(ISpatialReference* reference) {
    const auto globe = Query<ISpatialReference>(GeographicSystemOf(reference));
    return GeodeticFrame::Of(globe.Get()).Ellipsoid().semiMajor;
}

struct CoordinateUnit {
    double meters = 0, radians = 0;  // only one of them is positive, and none in an unknown system
};

// A system that is neither projected nor geographic leaves both values at zero, which callers read
// as unknown.
static CoordinateUnit UnitOf(ISpatialReference* reference) {
    CoordinateUnit size;
    if (const auto projected = Query<IProjectedCoordinateSystem>(reference)) {
        ComPtr<ILinearUnit> unit;
        Check(projected->GetCoordinateUnit(unit.Receive()));
        Check(unit->GetMetersPerUnit(&size.meters));
    } else if (const auto geographic = Query<IGeographicCoordinateSystem>(reference)) {
        ComPtr<IAngularUnit> unit;
        Check(geographic->GetCoordinateUnit(unit.Receive()));
        Check(unit->GetRadiansPerUnit(&size.radians));
    }
    return size;
}

double UnitFactor(ISpatialReference* reference) {
    const CoordinateUnit unit = UnitOf(reference);
    return unit.meters > 0 ? unit.meters : unit.radians > 0 ? unit.radians : 1;
}

double MetersPerCoordinateUnit(ISpatialReference* reference) {
    const CoordinateUnit unit = UnitOf(reference);
    return unit.meters > 0 ? unit.meters : unit.radians > 0 ? unit.radians * EquatorPerRadian(reference) : 1;
}

double UnitsPerUnit(IUnit* unit, ISpatialReference* reference) {
    const CoordinateUnit own = UnitOf(reference);
    // Also keeps the divisions below from ever dividing by zero.
    if (!(own.meters > 0) && !(own.radians > 0)) return 1;
    if (const auto linear = Query<ILinearUnit>(unit)) {
        // A kilometre on a map in metres gives 1000. In degrees it gives 1000 / 111,319.5, about
        // 0.00898.
        return MetersPerUnit(linear.Get()) / (own.meters > 0 ? own.meters : own.radians * EquatorPerRadian(reference));
    }
    if (const auto angular = Query<IAngularUnit>(unit)) {
        double radians = 0;
        Check(angular->GetRadiansPerUnit(&radians));
        // A degree in a system of degrees gives 1; on a map in metres it gives about 111,319.5.
        return own.radians > 0 ? radians / own.radians : radians * EquatorPerRadian(reference) / own.meters;
    }
    return 1;
}

double MetersPerUnit(ILinearUnit* unit) {
    double meters = 1;
    if (unit) Check(unit->GetMetersPerUnit(&meters));
    return meters;
}

double SquareMetersPer(AreaUnitCode code) {
    constexpr double kInch = 0.0254, kFoot = 0.3048, kYard = 0.9144, kMile = 1609.344;
    switch (code) {
        case AreaUnitCode::None:
        case AreaUnitCode::SquareMeters: return 1;
        case AreaUnitCode::SquareInches: return kInch * kInch;
        case AreaUnitCode::SquareFeet: return kFoot * kFoot;
        case AreaUnitCode::SquareYards: return kYard * kYard;
        // An acre is 4,840 square yards, about 4,046.86 square metres.
        case AreaUnitCode::Acres: return 4840 * kYard * kYard;
        case AreaUnitCode::SquareMiles: return kMile * kMile;
        case AreaUnitCode::SquareMillimeters: return 1e-6;
        case AreaUnitCode::SquareCentimeters: return 1e-4;
        case AreaUnitCode::SquareDecimeters: return 1e-2;
        case AreaUnitCode::Ares: return 100;
        case AreaUnitCode::Hectares: return 1e4;
        case AreaUnitCode::SquareKilometers: return 1e6;
    }
    return 1;
}

// Stricter than UnitsPerUnit, which converts between lengths and angles. Here a projected system
// takes linear units only, and any other reference angular ones only. No unit at all fits
// everywhere.
bool FitsReference(IUnit* unit, ISpatialReference* reference) {
    if (!unit) return true;
    return Query<IProjectedCoordinateSystem>(reference) ? static_cast<bool>(Query<ILinearUnit>(unit))
                                                        : static_cast<bool>(Query<IAngularUnit>(unit));
}

}  // namespace ZEPH
