// Whether references, or the geometries that carry them, share a coordinate system. A missing one suits every other.

#pragma once

#include <cstdint>

#include "zeph/ComPtr.h"
#include "zeph/Geometry.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// What counts besides the coordinate system itself.
enum ReferenceParts : uint32_t {
    kVerticalSystem = 1,
    kLongitudeRange = 2,
};

bool SpatialReferencesEqual(ISpatialReference* first, ISpatialReference* second, uint32_t parts = 0);

// Asked of the operands of every operation on two geometries. `common`, if given, receives a reference that holds for
// both, or null.
bool SpatialReferencesMatch(IGeometry* first, IGeometry* second, ComPtr<ISpatialReference>* common = nullptr);

// Whether heights of both count in one unit, from one zero and in one direction, as operations in space need besides.
bool HeightsMatch(IGeometry* first, IGeometry* second);

}  // namespace ZEPH
