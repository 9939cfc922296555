// What two geometries of any kinds are to each other, and what can be made of them. Every geometry class answers the
// operator interfaces with these; each posts what went wrong under the operators' own name.

#pragma once

#include "zeph/Operators.h"

namespace ZEPH::operators {

enum class Space : uint8_t { Plane, ThreeDimensions };

HRESULT Touches(IGeometry* a, IGeometry* b, VARIANT_BOOL* result);
HRESULT Contains(IGeometry* container, IGeometry* content, ContainsMode mode, VARIANT_BOOL* result);
HRESULT Disjoint(IGeometry* a, IGeometry* b, Space space, VARIANT_BOOL* result);
HRESULT Crosses(IGeometry* a, IGeometry* b, VARIANT_BOOL* result);
HRESULT Overlaps(IGeometry* a, IGeometry* b, VARIANT_BOOL* result);
HRESULT Relation(IGeometry* a, IGeometry* b, const char16_t* relation, VARIANT_BOOL* result);
HRESULT IsWithinDistance(IGeometry* a, IGeometry* b, double distance, Space space, VARIANT_BOOL* result);
HRESULT Distance(IGeometry* a, IGeometry* b, Space space, double* distance);
// Where heights have another unit than x and y: the point that distances in space are measured to. False where they have the
// same one, for which each class has a quicker way, and where the query is nowhere in space. Throws FailedCall.
bool QueryNearestByUnits(IGeometry& geometry, IPoint& query, IPoint& nearest);

// `leaveCut`: lines of the result end where the operands met, instead of being joined again.
HRESULT Intersect(bool leaveCut, IGeometry* a, IGeometry* b, GeometryDimension dimension, IGeometry** result);
HRESULT IntersectToBag(bool leaveCut, IGeometry* a, IGeometry* b, IGeometry** result);
HRESULT Union(bool leaveCut, IGeometry* a, IGeometry* b, IGeometry** result);
HRESULT ConstructUnion(bool leaveCut, IGeometry* target, IEnumGeometry* geometries);  // the target becomes the union
HRESULT Difference(bool leaveCut, IGeometry* a, IGeometry* b, IGeometry** result);
HRESULT SymmetricDifference(bool leaveCut, IGeometry* a, IGeometry* b, IGeometry** result);

}  // namespace ZEPH::operators
