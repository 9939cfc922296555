// What a projection between two spatial references involves.

#pragma once

#include "zeph/ComPtr.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

// The system itself, or the one that a projected system stands on; null for an unknown system.
ComPtr<IGeographicCoordinateSystem> GeographicSystemOf(ISpatialReference* reference);

// Whether heights are converted too: the thread's projections do so, and both references say what their heights mean.
bool ConvertsHeights(ISpatialReference* from, ISpatialReference* to);

// The same, or the hint asks for it, or the transformation works on heights.
bool NeedsHeights(ISpatialReference* from, ISpatialReference* to, IUnknown* transformation, uint32_t hint);

// Where the registry has given a system another code, objects of both codes answer the latest one. Documents name the
// previous one too, for readers that know no other.
int LatestFactoryCode(int code);
int PreviousFactoryCode(int code);

}  // namespace ZEPH
