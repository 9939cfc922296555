#include "geometry/polycurves/Polyline.h"

#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kPolylineClass = RowOf<Polyline>();

static constexpr ShapeKind kShapes{
    .types = kPolylineShapes, .modifierFailures = IZEPHShape3::Id, .writerFailures = IZEPHShape3::Id};

Polyline::Polyline() : PolylineObject(kClass, kShapes, false) {}
Polyline::~Polyline() = default;

}  // namespace ZEPH
