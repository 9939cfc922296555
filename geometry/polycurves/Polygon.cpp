#include "geometry/polycurves/Polygon.h"

#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kPolygonClass = RowOf<Polygon>();

static constexpr ShapeKind kShapes{
    .types = kPolygonShapes, .modifierFailures = IZEPHShape3::Id, .writerFailures = IZEPHShape3::Id};

// More would take the C library's slow way to memory.
static_assert(sizeof(Polygon) <= 1032);

Polygon::Polygon() : PolygonObject(kClass, kShapes, true) {}
Polygon::~Polygon() = default;

}  // namespace ZEPH
