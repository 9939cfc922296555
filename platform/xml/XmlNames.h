// Names that the XML forms of all classes share: namespaces of the library's own types, one for each generation of
// documents, and options that a writer sets for everything below an element.

#pragma once

namespace ZEPH {

inline constexpr const char16_t* kXmlNamespace90 = u"urn:zephgeometry:9.0";
inline constexpr const char16_t* kXmlNamespace92 = u"urn:zephgeometry:9.2";
inline constexpr const char16_t* kXmlNamespace93 = u"urn:zephgeometry:9.3";
inline constexpr const char16_t* kXmlNamespace = u"urn:zephgeometry:10";  // of the newest documents

inline constexpr const char16_t* kXmlBinaryOption = u"XMLBinary";  // shape buffers instead of elements
inline constexpr const char16_t* kXmlNoSpatialReferenceOption = u"NoSpatialReference";

inline constexpr const char16_t* kXmlBytes = u"Bytes";
inline constexpr const char16_t* kXmlSpatialReference = u"SpatialReference";

}  // namespace ZEPH
