// How a geometry would come out in another spatial reference.

#pragma once

#include "zeph/SpatialReferences.h"

namespace ZEPH {

// As ISpatialReference3 says it.
HRESULT CheckProjectionFrom(ISpatialReference* source, IGeometry* geometry, ISpatialReference* target,
                            TransformDirection& direction, ITransformation** transformation, uint32_t& hint);

}  // namespace ZEPH
