// One maker for each family of projection methods; null for constants that make no map. Latitudes
// within a quarter turn, a sound ellipsoid and a scale above 0 are checked before.

#pragma once

#include "projection/maps/Methods.h"

namespace ZEPH::projection {

using namespace methods;

using MadeProjector = std::shared_ptr<const Projector>;

MadeProjector MakeTransverseMercator(int method, const Ellipsoid&, const ParameterValues&);
MadeProjector MakeConic(int method, const Ellipsoid&, const ParameterValues&);
MadeProjector MakeCylindrical(int method, const Ellipsoid&, const ParameterValues&);
MadeProjector MakeAzimuthal(int method, const Ellipsoid&, const ParameterValues&);
MadeProjector MakeOblique(int method, const Ellipsoid&, const ParameterValues&);
MadeProjector MakeSoldner(int method, const Ellipsoid&, const ParameterValues&);
MadeProjector MakePolyconic(int method, const Ellipsoid&, const ParameterValues&);
MadeProjector MakeWorldMap(int method, const Ellipsoid&, const ParameterValues&);
MadeProjector MakeLocalGrid(int method, const Ellipsoid&, const ParameterValues&);

}  // namespace ZEPH::projection
