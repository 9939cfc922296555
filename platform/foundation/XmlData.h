// What objects need beside IXMLSerializeData to read and write themselves as XML: the release whose form a document
// has, and child elements that may be missing.

#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/com/Boundary.h"
#include "platform/com/Holders.h"
#include "platform/foundation/XmlNames.h"
#include "zeph/Xml.h"

namespace ZEPH {

// The versions of documents whose elements hold something else; each has its own namespace.
enum XmlVersion : int32_t { kXmlVersion90 = 0, kXmlVersion92 = 2, kXmlVersion93 = 3, kXmlVersionNewest = 100 };

// Without regard to case. An unknown or empty one counts as the newest.
XmlVersion VersionOfNamespace(const char16_t* xmlNamespace);

// The form of the document that the element belongs to.
XmlVersion DocumentVersion(IXMLSerializeData& data);

// The value of a child element; nothing when there is no such child. One that cannot be read throws FailedCall.
std::optional<std::u16string> FindString(IXMLSerializeData& data, const char16_t* name);
std::optional<int32_t> FindInteger(IXMLSerializeData& data, const char16_t* name);
std::optional<double> FindDouble(IXMLSerializeData& data, const char16_t* name);
std::optional<bool> FindBoolean(IXMLSerializeData& data, const char16_t* name);

}  // namespace ZEPH
