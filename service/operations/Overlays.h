// Unions, for the operations that end with one.

#pragma once

#include "service/framework/GeometryLists.h"

namespace ZEPH {

// Of the kind of the first geometry; points make a multipoint. Null for none. The geometries get the reference.
ComPtr<IGeometry> UnionOf(const PreparedReference& reference, const Geometries& geometries);

}  // namespace ZEPH
