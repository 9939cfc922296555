// Geometries as the shapes of a program's factory, for IYnkShape. Both throw FailedCall.

#pragma once

#include "geometry/base/VertexArrays.h"
#include "math/polycurves/PolycurveData.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

ComPtr<IUnknown> OutlineOfPoints(IUnknown* factory, const VertexArrays& vertices, bool withHeights);
// A figure for each part.
ComPtr<IUnknown> OutlineOfLines(IUnknown* factory, const PolycurveView& lines, const WKSEnvelope& extent,
                                uint32_t reserve, IUnknown* allocator);
// A list with a path for each face of a surface that comes near the clip, which may be null.
ComPtr<IUnknown> OutlineOfFaces(IUnknown* factory, std::span<const PolycurveData> faces, const WKSEnvelope* clip,
                                uint32_t reserve, IUnknown* allocator);
ComPtr<IUnknown> OutlineOfRectangle(IUnknown* factory, const WKSEnvelope& rectangle, uint32_t reserve,
                                    IUnknown* allocator);

}  // namespace ZEPH
