// What polylines and polygons cannot do yet. Each method has its place in a file of its own; this one shrinks to nothing.

#include "geometry/polycurves/PolyBase.h"

namespace ZEPH {

}  // namespace ZEPH
