// Datum transformations as JSON objects:
//
//     {"wkid":1623,"latestWkid":1623,"name":"..."}                            a single one; without a code, its "wkt"
//     {"geoTransforms":[{"wkid":1623,...,"transformForward":false,...},...]}  a list of them
//     {"hvTransforms":[...],"srIn":{...},"srOut":{...}}                       a chain that carries heights

#pragma once

#include "serialize/json/JsonSource.h"
#include "zeph/DatumTransformations.h"

namespace ZEPH {

// `withPrecision` is for the spatial references of a chain.
void WriteTransformation(JsonWriter& writer, std::string_view name, ITransformation& transformation,
                         bool withPrecision);

// An object or a bare code. Null for an object that names none.
ComPtr<ITransformation> ReadTransformation(JsonSource& source);

}  // namespace ZEPH
