// For tests: as much of an XML element as objects ask for, kept in memory.

#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "platform/com/Holders.h"
#include "platform/com/PlainObject.h"
#include "platform/xml/XmlData.h"
#include "runtime/ClassTable.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

struct TestElement final : PlainObject<TestElement, IXMLSerializeData> {
    using Value = std::variant<double, std::u16string, std::vector<uint8_t>, ComPtr<TestElement>>;
    using Child = std::pair<std::u16string, Value>;

    std::u16string typeNamespace;  // at first the document's
    std::u16string typeName;
    std::vector<Child> children;
    std::vector<std::u16string> options;  // those that are true, here and below
    HRESULT absent = S_FALSE;             // what Find answers for a child that is not there, here and below

    explicit TestElement(XmlVersion version) : typeNamespace(NamespaceOfVersion(version)) {}

    bool Has(const char16_t* name) const { return std::ranges::count(children, name, &Child::first); }
    void Remove(const char16_t* name) {
        std::erase_if(children, [&](const Child& child) { return child.first == name; });
    }

    HRESULT GetTypeNamespace(BSTR* text) override {
        *text = NewText(typeNamespace);
        return S_OK;
    }
    HRESULT PutTypeName(const char16_t* text) override {
        typeName = text;
        return S_OK;
    }
    HRESULT PutTypeNamespace(const char16_t* text) override {
        typeNamespace = text;
        return S_OK;
    }
    HRESULT Find(const char16_t* name, int32_t* index) override {
        const auto found = std::ranges::find(children, name, &Child::first);
        *index = static_cast<int32_t>(found - children.begin());
        return found == children.end() ? absent : S_OK;
    }
    HRESULT GetDouble(int32_t index, double* value) override {
        const auto* number = std::get_if<double>(&children[static_cast<size_t>(index)].second);
        if (number) *value = *number;
        return number ? S_OK : E_FAIL;
    }
    HRESULT GetInteger(int32_t index, int32_t* value) override {
        double number = 0;
        const HRESULT result = GetDouble(index, &number);
        *value = static_cast<int32_t>(number);
        return result;
    }
    HRESULT GetBoolean(int32_t index, VARIANT_BOOL* value) override {
        int32_t number = 0;
        const HRESULT result = GetInteger(index, &number);
        *value = static_cast<VARIANT_BOOL>(number);
        return result;
    }
    HRESULT GetString(int32_t index, BSTR* value) override {
        const auto* text = std::get_if<std::u16string>(&children[static_cast<size_t>(index)].second);
        if (text) *value = NewText(*text);
        return text ? S_OK : E_FAIL;
    }
    HRESULT AddDouble(const char16_t* name, double value) override {
        children.emplace_back(name, value);
        return S_OK;
    }
    HRESULT AddInteger(const char16_t* name, int32_t value) override { return AddDouble(name, value); }
    HRESULT AddBoolean(const char16_t* name, VARIANT_BOOL value) override { return AddDouble(name, value); }
    HRESULT AddString(const char16_t* name, const char16_t* value) override {
        children.emplace_back(name, value);
        return S_OK;
    }

    HRESULT GetCount(int32_t* count) override {
        *count = static_cast<int32_t>(children.size());
        return S_OK;
    }

    HRESULT AddObject(const char16_t* name, IUnknown* object) override {
        const auto element = ComPtr<TestElement>::Adopt(new TestElement(kXmlVersionNewest));
        element->options = options;
        element->absent = absent;
        children.emplace_back(name, element);
        return Query<IXMLSerialize>(object)->Serialize(element.Get());
    }
    // Types are named like their classes, lists after their elements, and geometries with a letter for their form.
    HRESULT GetObject(int32_t index, const char16_t*, const char16_t*, IUnknown** object) override {
        const auto element = std::get<ComPtr<TestElement>>(children[static_cast<size_t>(index)].second);
        for (const ClassEntry& entry : ClassTable()) {
            const std::u16string name = entry.name;
            const auto length = name.size();
            const bool isList = length > 5 && element->typeName == u"ArrayOf" + name.substr(0, length - 5);
            if (element->typeName != name && element->typeName != name + u"N" && !isList) continue;
            const HRESULT result = CreateFromRow(*entry.row, nullptr, IUnknown::Id, reinterpret_cast<void**>(object));
            return Failed(result) ? result : Query<IXMLSerialize>(*object)->Deserialize(element.Get());
        }
        return E_NOTIMPL;
    }

    HRESULT AddBinary(const char16_t* name, SAFEARRAY* bytes) override {
        const auto* first = static_cast<const uint8_t*>(bytes->data);
        children.emplace_back(name, std::vector<uint8_t>(first, first + bytes->elements));
        return S_OK;
    }
    HRESULT GetVariant(int32_t index, VARIANT* value) override {
        const auto& bytes = std::get<std::vector<uint8_t>>(children[static_cast<size_t>(index)].second);
        value->parray = SafeArrayCreateVector(VT_UI1, 0, static_cast<uint32_t>(bytes.size()));
        std::ranges::copy(bytes, static_cast<uint8_t*>(value->parray->data));
        return S_OK;
    }

    HRESULT PutProperty(const char16_t* name, VARIANT_BOOL value) override {
        std::erase(options, name);
        if (value) options.push_back(name);
        return S_OK;
    }
    HRESULT GetProperty(const char16_t* name, VARIANT_BOOL* value) override {
        *value = ToVariantBool(std::ranges::count(options, name) != 0);
        return S_OK;
    }

    HRESULT GetTypeName(BSTR*) override { return E_NOTIMPL; }
};

inline ComPtr<TestElement> NewElement(XmlVersion version) {
    return ComPtr<TestElement>::Adopt(new TestElement(version));
}

}  // namespace ZEPH
