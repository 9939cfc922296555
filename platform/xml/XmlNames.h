// Names that the XML forms of all classes share, and options that a writer sets for everything below an element.

#pragma once

#include "zeph/Xml.h"

namespace ZEPH {

inline constexpr const char16_t* kXmlBinaryOption = u"XMLBinary";  // shape buffers instead of elements
inline constexpr const char16_t* kXmlNoSpatialReferenceOption = u"NoSpatialReference";

inline constexpr const char16_t* kXmlBytes = u"Bytes";
inline constexpr const char16_t* kXmlSpatialReference = u"SpatialReference";

}  // namespace ZEPH
