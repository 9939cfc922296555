// Geometries as the shapes of a program's factory, for IYnkShape. Both throw FailedCall.

#pragma once

#include "geometry/base/VertexArrays.h"
#include "math/polycurves/PolycurveView.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

ComPtr<IUnknown> OutlineOfPoints(IUnknown* factory, const VertexArrays& vertices, bool withHeights);
// A figure for each part, of lines alone.
ComPtr<IUnknown> OutlineOfLines(IUnknown* factory, const PolycurveView& lines, const WKSEnvelope& extent,
                                uint32_t reserve, IUnknown* allocator);
ComPtr<IUnknown> OutlineOfRectangle(IUnknown* factory, const WKSEnvelope& rectangle, uint32_t reserve,
                                    IUnknown* allocator);

}  // namespace ZEPH
