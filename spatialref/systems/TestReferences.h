// For tests and benchmarks: spatial references as a program gets them.

#pragma once

#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

inline ComPtr<ISpatialReference> Reference(int code) {
    ComPtr<ISpatialReference> reference;
    Check(SpatialReferenceEnvironment::OfThread().CreateSpatialReference(code, reference.Receive()));
    return reference;
}

}  // namespace ZEPH
