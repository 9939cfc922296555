// Names that the XML forms of all classes share.

#pragma once

#include "zeph/Xml.h"

namespace ZEPH {

inline constexpr const char16_t* kXmlBytes = u"Bytes";
inline constexpr const char16_t* kXmlSpatialReference = u"SpatialReference";

}  // namespace ZEPH
