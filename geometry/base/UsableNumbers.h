// Whether a geometry can be moved, scaled or turned by what a caller gives. NaN and infinity would leave nothing of it:
// they fail, and the words say why.

#pragma once

#include "zeph/Types.h"

namespace ZEPH {

HRESULT UsableSteps(double dx, double dy, double dz = 0);
HRESULT UsableFactors(double sx, double sy = 1, double sz = 1);
HRESULT UsableAngle(double angle);

}  // namespace ZEPH
