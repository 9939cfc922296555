// Geometries as JSON objects. What an object holds tells its type:
//
//     {"x":1,"y":2,"z":3,"m":4,"spatialReference":{...}}
//     {"hasZ":true,"points":[[1,2,3],...]}
//     {"paths":[[[1,2],[3,4]],...]}                       "curvePaths" when some segments are curves
//     {"rings":[[[0,0],[0,1],[1,1],[0,0]],...]}           "curveRings"
//     {"xmin":0,"ymin":0,"xmax":1,"ymax":1}
//     {"geometries":[{...},...]}

#pragma once

#include "serialize/json/JsonSettings.h"
#include "serialize/json/JsonSource.h"
#include "zeph/Geometry.h"
#include "zeph/JsonConverter.h"

namespace ZEPH {

// Which attributes it has: a mask of VertexAttributeType. Values of others may lie in its vertices, and count for nothing.
uint32_t AwarenessOf(IGeometry& geometry);

void WriteGeometry(JsonWriter& writer, std::string_view name, IGeometry& geometry, const JsonSettings& settings,
                   bool skipsReference);

// For geometries that do not say whether they are aware of heights and measures.
struct DefaultAwareness {
    bool z = false, m = false;
};

// Of the given type, or of any: then the last member that tells one decides.
ComPtr<IGeometry> ReadGeometry(JsonSource& source, GeometryTypeCode type, DefaultAwareness awareness,
                               const JsonSettings& settings);

}  // namespace ZEPH
