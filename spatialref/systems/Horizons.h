// What a map shows, as geometries.

#pragma once

#include "projection/maps/MapShape.h"
#include "zeph/Collections.h"
#include "zeph/ComPtr.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// A horizon that is no rectangle, with its coordinates scaled and in the reference given, as far as it lies within the
// domain, unless that is empty. A domain that lies wholly within the horizon needs no polygon. With a deviation, arcs
// take the place of vertices that they pass so near.
struct HorizonArea {
    WKSEnvelope envelope;
    ComPtr<IGeometry> polygon;
};
HorizonArea AreaWithin(const projection::Horizon& horizon, double scale, ISpatialReference* reference,
                       const WKSEnvelope& domain = kEmptyEnvelope, double arcDeviation = 0);

// The lines along which the map is torn within its horizon; there is one at least.
ComPtr<IGeometryCollection> SeamsOf(const projection::Horizon& horizon, double scale, ISpatialReference* reference);

// A copy of the polygon, so far to the east.
ComPtr<IGeometry> MovedEast(IGeometry& polygon, double distance);

}  // namespace ZEPH
