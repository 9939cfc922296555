// Geometries as GeoJSON (RFC 7946), with the "crs" member of the GeoJSON before it:
//
//     {"type":"Point","coordinates":[500000,5800000],
//      "crs":{"type":"name","properties":{"name":"urn:ogc:def:crs:EPSG::32633"}}}
//
// Longitude and latitude on WGS 84 need none, and are what coordinates without one are taken for. There are no
// measures.

#pragma once

#include "serialize/json/JsonSource.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// Precision: the most digits after the point; below 0: all. The name may only have ASCII letters.
void WriteGeoJson(JsonWriter& writer, std::string_view name, IGeometry& geometry, int32_t precision);

// A polyline, polygon, point or multipoint; of any type, or of the given one.
ComPtr<IGeometry> ReadGeoJson(JsonSource& source, GeometryTypeCode type);

// The "crs" object alone. What is read may also be an object that has one.
void WriteCrs(JsonWriter& writer, std::string_view name, ISpatialReference& reference);
ComPtr<ISpatialReference> ReadCrs(JsonSource& source);

}  // namespace ZEPH
