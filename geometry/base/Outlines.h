// Geometries as the shapes of a program's factory, for IYnkShape. Both throw FailedCall.

#pragma once

#include "geometry/base/VertexArrays.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

ComPtr<IUnknown> OutlineOfPoints(IUnknown* factory, const VertexArrays& vertices, bool withHeights);
ComPtr<IUnknown> OutlineOfRectangle(IUnknown* factory, const WKSEnvelope& rectangle, uint32_t reserve,
                                    IUnknown* allocator);

}  // namespace ZEPH
