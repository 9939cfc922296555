// What the geometry environment offers beyond the common operator bodies.

#pragma once

#include "geometry/base/OperatorBodies.h"
#include "zeph/GeometryEnvironment.h"

namespace ZEPH::operators {

// See the interfaces of the environment.
HRESULT OrderSegments(ISegment* a, ISegment* b, int32_t* order);
// GeometryEnvironment::QueryNearestPoints hands its arguments on without a check or an AtBoundary
// of its own, so null pointers arrive here as the caller gave them. It turns its VARIANT_BOOL
// inSpace into `space` first.
HRESULT NearestPoints(double searchBound, IGeometry* a, IGeometry* b, Space space, int32_t disjointHint, IPoint* onA,
                      IPoint* onB, int32_t* indexOnA, int32_t* indexOnB, double* distance);
// `densify` is a plain bool because the environment has already compared the caller's VARIANT_BOOL
// with VARIANT_FALSE. The other arguments come through unchanged, null pointers included, and
// again without an AtBoundary around the call.
HRESULT GeodesicDistance(double searchBound, ISpatialReference* reference, IGeometry* a, IGeometry* b,
                         int32_t disjointHint, IPoint* onA, IPoint* onB, bool densify, GeodeticType segmentType,
                         GeodeticType distanceType, double* distance);

HRESULT DensifyForOverlays(IGeometry* geometry, IGeometry** densified, VARIANT_BOOL* hasProblem, double* tolerance,
                           BSTR* problemSource);
HRESULT Integrate(IGeometry* polylines, IGeometry* polygons, bool restoreCurves, bool densifyOnly);
HRESULT Merge(IGeometry* base, IGeometry* edit1, IGeometry* edit2, IGeometry** merged);

HRESULT PolesInGeometry(IGeometry* geometry, IProjectedCoordinateSystem* system, uint32_t* lowCodes,
                        uint32_t* highCodes);
HRESULT PolesInEnvelope(const WKSEnvelope* envelope, IProjectedCoordinateSystem* system, uint32_t* lowCodes,
                        uint32_t* highCodes);

}  // namespace ZEPH::operators
