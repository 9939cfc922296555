/*
 * Reads optional child elements by name and finds the document version from an element's
 * namespace. The typed readers share one lookup and one rule: a child that is not found gives an
 * empty result, while one that is found but cannot be read as the wanted type throws.
 */
#include "platform/foundation/XmlData.h"

#include "platform/foundation/Text.h"

namespace ZEPH {

XmlVersion VersionOfNamespace(const char16_t* xmlNamespace) {
    for (const auto& [version, text] : kXmlNamespaces) {
        // Null matches nothing here and so falls through to the newest version.
        if (xmlNamespace && EqualNoCase(xmlNamespace, text)) return static_cast<XmlVersion>(version);
    }
    return kXmlVersionNewest;
}

XmlVersion DocumentVersion(IXMLSerializeData& data) {
    TextHolder xmlNamespace;
    Check(data.GetTypeNamespace(xmlNamespace.Receive()));
    return VersionOfNamespace(xmlNamespace.Get());
}

static std::optional<int32_t> FindChild(IXMLSerializeData& data, const char16_t* name) {
    int32_t index = 0;
    // Anything but S_OK counts as absent, failures of the search included.
    return data.Find(name, &index) == S_OK ? std::optional(index) : std::nullopt;
}

std::optional<std::u16string> FindString(IXMLSerializeData& data, const char16_t* name) {
    const auto child = FindChild(data, name);
    if (!child) return std::nullopt;
    TextHolder value;
    Check(data.GetString(*child, value.Receive()));
    // Copied, because the view refers to a holder that ends with this call.
    return std::u16string(value.View());
}

std::optional<int32_t> FindInteger(IXMLSerializeData& data, const char16_t* name) {
    const auto child = FindChild(data, name);
    if (!child) return std::nullopt;
    int32_t value = 0;
    Check(data.GetInteger(*child, &value));
    return value;
}

std::optional<double> FindDouble(IXMLSerializeData& data, const char16_t* name) {
    const auto child = FindChild(data, name);
    if (!child) return std::nullopt;
    double value = 0;
    Check(data.GetDouble(*child, &value));
    return value;
}

std::optional<bool> FindBoolean(IXMLSerializeData& data, const char16_t* name) {
    const auto child = FindChild(data, name);
    if (!child) return std::nullopt;
    VARIANT_BOOL value = VARIANT_FALSE;
    Check(data.GetBoolean(*child, &value));
    // Compared with VARIANT_FALSE, so that 1 counts as true just like VARIANT_TRUE, which is -1.
    return value != VARIANT_FALSE;
}

}  // namespace ZEPH
