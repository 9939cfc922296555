// Factors between the units that a caller names and those of a spatial reference.

#pragma once

#include "zeph/CoordinateSystems.h"
#include "zeph/GeometryServer.h"

namespace ZEPH {

// Metres or radians in one coordinate unit; 1 for an unknown system.
double UnitFactor(ISpatialReference* reference);

// The same, with angles as lengths on the equator.
double MetersPerCoordinateUnit(ISpatialReference* reference);

// How many coordinate units make one of the given unit. Between lengths and angles, a degree is as long as on the
// equator. Without a unit, or for an unknown system, 1.
double UnitsPerUnit(IUnit* unit, ISpatialReference* reference);

double MetersPerUnit(ILinearUnit* unit);  // 1 without one

// 1 for AreaUnitCode::None.
double SquareMetersPer(AreaUnitCode code);

// Whether lengths or angles in this unit can be told in coordinates of the reference.
bool FitsReference(IUnit* unit, ISpatialReference* reference);

}  // namespace ZEPH
