// Grids and tolerances as child elements of a coordinate system's XML.

#pragma once

#include "platform/xml/XmlData.h"
#include "spatialref/precision/Precision.h"

namespace ZEPH {

// The oldest documents hold grids in low precision and nothing else.
void WritePrecision(IXMLSerializeData& data, const Precision& precision, XmlVersion version);

// What the document lacks is not set. `highPrecision` holds when the document does not say.
Precision ReadPrecision(IXMLSerializeData& data, bool highPrecision);

}  // namespace ZEPH
