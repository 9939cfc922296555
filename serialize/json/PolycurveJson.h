// Polylines and polygons as JSON.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "serialize/json/JsonSettings.h"
#include "serialize/json/JsonSource.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// The members beside the spatial reference. `attributes`: a mask of those to write. Curves are refused unless the settings
// ask for them.
void WritePolycurve(JsonWriter& writer, IGeometry& polycurve, const JsonSettings& settings, uint32_t attributes);

// The same for GeoJSON: "type" and "coordinates". E_NOTIMPL for curves.
void WriteGeoJsonParts(JsonWriter& writer, IGeometry& polycurve, int32_t precision);

// A polygon of what is areas, else a polyline.
ComPtr<IGeometry> NewPolycurve(PolycurveData data, ISpatialReference* reference);

}  // namespace ZEPH
