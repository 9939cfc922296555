// Grids and references for coordinates that come without a spatial reference.

#pragma once

#include "spatialref/precision/Precision.h"
#include "zeph/ComPtr.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// One of a few grids around zero, of growing size, so that most coordinates share one; tolerances are two of its steps.
// Only what they cannot hold gets a grid of its own.
Precision DefaultPrecision(const WKSEnvelope& extent);
double DefaultXYTolerance(const WKSEnvelope& extent);

// An unknown coordinate system with that precision. It belongs to the caller, who may change it.
ComPtr<ISpatialReference2> DefaultSpatialReference(const WKSEnvelope& extent);

}  // namespace ZEPH
