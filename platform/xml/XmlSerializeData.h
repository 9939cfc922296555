// An XML element as the objects that write and read themselves see it.

#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/com/PlainObject.h"
#include "platform/xml/XmlElement.h"
#include "zeph/ComPtr.h"
#include "zeph/Xml.h"

namespace ZEPH {

class XmlSerializeData final : public PlainObject<XmlSerializeData, IXMLSerializeData> {
public:
    using Properties = std::vector<std::pair<std::u16string, VARIANT_BOOL>>;

    // `documentNamespace` tells objects in which form to write, and in which a type is written that names none.
    XmlSerializeData(XmlElement element, std::u16string documentNamespace, Properties properties = {},
                     std::shared_ptr<std::string> unreadable = std::make_shared<std::string>());

    // The object that the element describes, and the other way round. Null is one that is marked as such. The type
    // counts when the element names none. Both throw FailedCall.
    ComPtr<IUnknown> ReadObject(const char16_t* typeName);
    void WriteObject(IUnknown* object);

    // The innermost element that could not be read, within this one or this one's parents; empty when all could.
    const std::string& UnreadableElement() const { return *unreadable_; }

    HRESULT GetTypeName(BSTR* typeName) override;
    HRESULT GetTypeNamespace(BSTR* typeNamespace) override;
    HRESULT PutTypeName(const char16_t* typeName) override;
    HRESULT PutTypeNamespace(const char16_t* typeNamespace) override;

    HRESULT Find(const char16_t* name, int32_t* index) override;
    HRESULT GetCount(int32_t* count) override;
    HRESULT GetString(int32_t index, BSTR* value) override;
    HRESULT GetBoolean(int32_t index, VARIANT_BOOL* value) override;
    HRESULT GetInteger(int32_t index, int32_t* value) override;
    HRESULT GetDouble(int32_t index, double* value) override;
    HRESULT GetObject(int32_t index, const char16_t* typeNamespace, const char16_t* typeName,
                      IUnknown** object) override;
    HRESULT GetVariant(int32_t index, VARIANT* value) override;

    HRESULT AddString(const char16_t* name, const char16_t* value) override;
    HRESULT AddBoolean(const char16_t* name, VARIANT_BOOL value) override;
    HRESULT AddInteger(const char16_t* name, int32_t value) override;
    HRESULT AddDouble(const char16_t* name, double value) override;
    HRESULT AddObject(const char16_t* name, IUnknown* object) override;
    HRESULT AddBinary(const char16_t* name, SAFEARRAY* bytes) override;

    HRESULT PutProperty(const char16_t* name, VARIANT_BOOL value) override;
    HRESULT GetProperty(const char16_t* name, VARIANT_BOOL* value) override;

private:
    const std::u16string& TypeNamespace() const { return typeNamespace_.empty() ? documentNamespace_ : typeNamespace_; }
    ComPtr<XmlSerializeData> Within(const XmlElement& child, const std::u16string& documentNamespace) const;
    const XmlElement& Child(int32_t index) const;
    template <class Read>
    HRESULT ReadChild(int32_t index, const Read& read) const;
    XmlElement Add(const char16_t* name);
    HRESULT AddText(const char16_t* name, std::string_view text);
    void WriteType();

    XmlElement element_;
    std::vector<XmlElement> children_;
    std::u16string documentNamespace_, typeName_, typeNamespace_;
    Properties properties_;                    // the parent's, and what was put here: children inherit them
    std::shared_ptr<std::string> unreadable_;  // the parent's
};

}  // namespace ZEPH
