// What each map shows of the world, and what becomes of the poles.

#pragma once

#include <numbers>

#include "projection/maps/MapShape.h"
#include "projection/maps/Methods.h"

namespace ZEPH::projection {

// A torn map stops this short of the antimeridian on both sides. If they met there, nothing would say at which edge of the
// map a vertex belongs.
inline constexpr double kSlack = 0.5e-6;

// Longitudes on both sides of the central meridian, and latitudes. An oblique azimuthal map shows all but a cap opposite
// its centre.
struct Outline {
    double halfWidth, south, north;
    uint32_t flags;
    bool rectangular = true;  // whatever lies between the extremes of x and y comes from somewhere
    double cap = 0;
};

namespace outlines {

// Of the whole world
OutlineFinder Cylinder;        // goes on beside itself, up to poles that are lines
OutlineFinder Mercator;        // the same, with poles at infinity
OutlineFinder WorldWithLines;  // torn, and the poles are lines
OutlineFinder WorldWithPoints;
OutlineFinder Zones;

// Of a wide strip along the central meridian
OutlineFinder Transverse, Polyconic;

// About a pole, or a point
OutlineFinder ConeAtOrigin, ConeAtParallels, PolarAtOrigin, PolarAtParallel;
OutlineFinder EqualAreaAzimuthal, EquidistantAzimuthal;

// Made for the surroundings of their centre, from half the globe to a town
OutlineFinder DoubleStereographic, Hotine, Laborde, Krovak, NearConformal, Country, Town;

}  // namespace outlines

}  // namespace ZEPH::projection
