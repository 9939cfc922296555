/*
 * Ties the namespace of a document to a release, and reads child elements that may be missing. One
 * table serves both directions of the first task. The typed readers all go through FindChild, so a
 * missing child comes back as nothing, while a child that is there but fails to be read ends in
 * Check.
 */
#include "platform/xml/XmlData.h"

#include <iterator>

#include "platform/base/Text.h"
#include "platform/xml/XmlNames.h"

namespace ZEPH {

static constexpr struct {
    XmlVersion version;
    const char16_t* xmlNamespace;
} kNamespaces[] = {
    // the newest first
    {kXmlVersionNewest, kXmlNamespace},
    {kXmlVersion93, kXmlNamespace93},
    {kXmlVersion92, kXmlNamespace92},
    {kXmlVersion90, kXmlNamespace90},
};

const char16_t* NamespaceOfVersion(int32_t version) {
    for (const auto& row : kNamespaces) {
        // Takes the first row that is not newer than the version, which is right only while the
        // rows run from new to old. Version 50 fails against 100 and passes against 3, so it gets
        // kXmlNamespace93.
        if (version >= row.version) return row.xmlNamespace;
    }
    // Reached only by versions below 0, which get the oldest namespace.
    return std::end(kNamespaces)[-1].xmlNamespace;
}

XmlVersion VersionOfNamespace(const char16_t* xmlNamespace) {
    for (const auto& row : kNamespaces) {
        if (xmlNamespace && EqualNoCase(xmlNamespace, row.xmlNamespace)) return row.version;
    }
    return kXmlVersionNewest;
}

XmlVersion DocumentVersion(IXMLSerializeData& data) {
    TextHolder xmlNamespace;
    Check(data.GetTypeNamespace(xmlNamespace.Receive()));
    return VersionOfNamespace(xmlNamespace.Get());
}

std::optional<int32_t> FindChild(IXMLSerializeData& data, const char16_t* name) {
    int32_t index = 0;
    const HRESULT result = data.Find(name, &index);
    if (result == E_OUTOFMEMORY) throw std::bad_alloc();  // any other failure is a way to say that there is none
    // Only S_OK counts as found; another success code such as S_FALSE means no child too, and the
    // index is then ignored.
    return result == S_OK ? std::optional(index) : std::nullopt;
}

std::optional<std::u16string> FindString(IXMLSerializeData& data, const char16_t* name) {
    const auto child = FindChild(data, name);
    if (!child) return std::nullopt;
    TextHolder value;
    Check(data.GetString(*child, value.Receive()));
    return std::u16string(value.View());
}

// T follows from the getter that is passed, so the value has exactly the type that the getter
// writes.
template <class T>
static std::optional<T> FindValue(IXMLSerializeData& data, const char16_t* name,
                                  HRESULT (IXMLSerializeData::*get)(int32_t index, T* value)) {
    const auto child = FindChild(data, name);
    if (!child) return std::nullopt;
    T value{};
    Check((data.*get)(*child, &value));
    return value;
}

std::optional<int32_t> FindInteger(IXMLSerializeData& data, const char16_t* name) {
    return FindValue(data, name, &IXMLSerializeData::GetInteger);
}

std::optional<double> FindDouble(IXMLSerializeData& data, const char16_t* name) {
    return FindValue(data, name, &IXMLSerializeData::GetDouble);
}

std::optional<bool> FindBoolean(IXMLSerializeData& data, const char16_t* name) {
    const auto value = FindValue(data, name, &IXMLSerializeData::GetBoolean);
    // VARIANT_TRUE is -1, not 1, so the test is against VARIANT_FALSE and any other value is true.
    return value ? std::optional(*value != VARIANT_FALSE) : std::nullopt;
}

}  // namespace ZEPH
