// Geometries as GML elements, and back.

#pragma once

#include <string>

#include "serialize/gml/GmlSettings.h"
#include "zeph/Geometry.h"

namespace ZEPH {

class PolyBase;

// Simplifies areas. Lines are simplified without noding: they may cross, and overlap themselves.
void TidyForGml(PolyBase& polycurve);

// The element of a point, multipoint, polyline or polygon, with the prefix "gml:", which the document declares. Curves
// are written as lines.
std::string GmlOf(IGeometry& geometry, const GmlSettings& settings);

// Envelopes declare their namespace themselves.
void WriteGmlEnvelope(IXMLWriter& writer, IGeometry& envelope, const GmlSettings& settings);

// The element at which the reader stands, as a new geometry of that type; snapped to its spatial reference, and simple.
// `form`: how it named that reference.
ComPtr<IGeometry> ReadGml(IXMLReader& reader, GeometryTypeCode type, const GmlSettings& settings, SrsNameForm& form);

}  // namespace ZEPH
