// Spatial references, vertical coordinate systems and units as JSON objects:
//
//     {"wkid":31297,"latestWkid":31287}    a registry code, in its earlier and its latest form
//     {"wkid":4326,"latestWkid":4326,"vcsWkid":5773,"latestVcsWkid":5773}
//     {"wkt":"PROJCS[...]"}                what has no code
//     {"wkid":null}                        an unknown coordinate system

#pragma once

#include "serialize/json/JsonSource.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

// With the grids and tolerances if asked for.
void WriteReference(JsonWriter& writer, std::string_view name, ISpatialReference& reference, bool withPrecision);

// An object or a bare code. Null for null.
ComPtr<ISpatialReference> ReadReference(JsonSource& source);

void WriteHeights(JsonWriter& writer, std::string_view name, IVerticalCoordinateSystem& heights);
ComPtr<IVerticalCoordinateSystem> ReadHeights(JsonSource& source);  // null where none is named

void WriteUnit(JsonWriter& writer, std::string_view name, IUnit& unit);
ComPtr<IUnit> ReadUnit(JsonSource& source);  // null where the code names none

}  // namespace ZEPH
