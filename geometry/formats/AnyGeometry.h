// New geometries of a kind that only a type code or the bytes themselves tell.

#pragma once

#include <span>

#include "runtime/ErrorReporter.h"
#include "zeph/ComPtr.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// Empty, and without a spatial reference. Throws FailedCall{E_INVALIDARG} for bags and all that no program creates on
// its own.
ComPtr<IGeometry> NewGeometryOfType(GeometryTypeCode type);

// Failures are posted in the name of the source. The number of a null shape, 0, makes no geometry.
HRESULT GiveEmptyGeometryOfShapeType(const ClassInfo& source, uint32_t typeWord, IGeometry** geometry);

// The geometry that was made stays with the caller even when its own reader fails.
HRESULT GiveGeometryFromShape(const ClassInfo& source, uint32_t importFlags, int64_t size, const uint8_t* buffer,
                              int64_t* bytesRead, IGeometry** geometry);

// Well-known binary. The first form trusts the buffer to be whole; the second one checks that before it reads.
HRESULT GiveGeometryFromWkb(const uint8_t* buffer, uint32_t* bytesRead, IGeometry** geometry);
HRESULT GiveGeometryFromWkb(std::span<const uint8_t> bytes, uint32_t* bytesRead, IGeometry** geometry);

}  // namespace ZEPH
