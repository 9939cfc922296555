// Spatial references of the class that suits a definition.

#pragma once

#include "projection/definitions/Definitions.h"
#include "zeph/ComPtr.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// A geographic or projected system with its heights, or heights alone; null when there is neither.
ComPtr<ISpatialReferenceInfo> NewReference(const projection::SystemPair& systems);

}  // namespace ZEPH
