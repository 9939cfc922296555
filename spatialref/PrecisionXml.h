// Grids and tolerances as child elements of a coordinate system's XML.

#pragma once

#include <cstdint>

#include "spatialref/Precision.h"
#include "zeph/Xml.h"

namespace ZEPH {

// Documents before version 2 hold grids in low precision and nothing else.
void WritePrecision(IXMLSerializeData& data, const Precision& precision, int32_t documentVersion);

// What the document lacks is not set. `highPrecision` holds when the document does not say.
Precision ReadPrecision(IXMLSerializeData& data, bool highPrecision);

}  // namespace ZEPH
