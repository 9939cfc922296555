#include "geometry/polycurves/Polygon.h"

#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kPolygonClass = RowOf<Polygon>();

static constexpr ShapeKind kShapes{
    .types = kPolygonShapes, .modifierFailures = IZEPHShape3::Id, .writerFailures = IZEPHShape3::Id};

Polygon::Polygon() : PolygonObject(kClass, kShapes, true) {}
Polygon::~Polygon() = default;

}  // namespace ZEPH
