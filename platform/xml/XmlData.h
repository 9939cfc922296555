// What objects need beside IXMLSerializeData to read and write themselves as XML: the release whose form a document
// has, and child elements that may be missing.

#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/com/Boundary.h"
#include "platform/com/Holders.h"
#include "zeph/Xml.h"

namespace ZEPH {

// Each release that changed what elements hold brought its own namespace.
enum XmlVersion : int32_t { kXmlVersion90 = 0, kXmlVersion92 = 2, kXmlVersion93 = 3, kXmlVersionNewest = 100 };

// The namespace that documents of a release use. Releases in between kept the form of the one before.
const char16_t* NamespaceOfVersion(int32_t version);

// Without regard to case. An unknown or empty one counts as the newest.
XmlVersion VersionOfNamespace(const char16_t* xmlNamespace);

// The form of the document that the element belongs to.
XmlVersion DocumentVersion(IXMLSerializeData& data);

// Nothing when there is no such child, which trees of other makers may answer by a failure.
std::optional<int32_t> FindChild(IXMLSerializeData& data, const char16_t* name);

// The value of a child element; nothing when there is no such child. One that cannot be read throws FailedCall.
std::optional<std::u16string> FindString(IXMLSerializeData& data, const char16_t* name);
std::optional<int32_t> FindInteger(IXMLSerializeData& data, const char16_t* name);
std::optional<double> FindDouble(IXMLSerializeData& data, const char16_t* name);
std::optional<bool> FindBoolean(IXMLSerializeData& data, const char16_t* name);

}  // namespace ZEPH
