// The makers of all projections, family by family: one for each method, or for several that differ in their parameters
// alone.
//
// The formulas of the registry's methods are those of IOGP's Geomatics Guidance Note 7, part 2, which has them under the
// same codes. The others stand in Snyder, Map Projections: A Working Manual (1987). What differs from these is said beside
// each.

#pragma once

#include "projection/maps/Methods.h"

namespace ZEPH::projection {

using namespace methods;

using MadeProjector = std::shared_ptr<const Projector>;

MapMaker MakeTransverseMercator, MakeTransverseMercatorSouth, MakeZonedGrid;
MapMaker MakeLambertOneParallel, MakeLambertTwoParallels, MakeLambertBelgium, MakeLambertWest, MakeLambertMichigan,
    MakeLambertNearConformal, MakeAlbers, MakeEquidistantConic;
MapMaker MakeMercatorByScale, MakeMercatorByParallel, MakeSphericalMercator, MakePseudoMercator;
MapMaker MakeEquirectangular, MakeSphericalEquirectangular, MakeOldEquirectangular, MakePlateCarree, MakeMiller,
    MakeEqualAreaCylinder, MakeSphericalEqualAreaCylinder, MakeEqualEarth;
MapMaker MakePolarByScale, MakePolarByParallel, MakePolarFromParallel, MakeDoubleStereographic;
MapMaker MakeLambertAzimuthal, MakeSphericalLambertAzimuthal, MakeAzimuthalEquidistant;
MapMaker MakeHotineFromEquator, MakeHotineFromCentre, MakeLaborde, MakeKrovak, MakeModifiedKrovak;
MapMaker MakeCassini, MakeHyperbolicCassini, MakePolyconic, MakeBonne, MakeBonneSouth, MakeSinusoidal;
MapMaker MakeMollweide, MakeEckert4, MakeRobinson, MakeWinkelTripel;
MapMaker MakeGuam, MakeColombiaUrban, MakeModifiedAzimuthal, MakeNewZealand, MakeTunisiaMining;

}  // namespace ZEPH::projection
