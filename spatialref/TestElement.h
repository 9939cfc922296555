// For tests: as much of an XML element as spatial references ask for.

#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "platform/com/Holders.h"
#include "platform/com/PlainObject.h"
#include "platform/foundation/XmlData.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

// Keeps what is added in a list, in the order of adding, so that a test can serialize an object
// into it, check, remove or replace single values, and read the rest back. Find turns a name into
// an index, which the getters then take. Integers and booleans are stored as double, which holds
// every int32_t exactly, so codes come back unchanged.
struct TestElement final : PlainObject<TestElement, IXMLSerializeData> {
    using Value = std::variant<double, std::u16string>;
    using Child = std::pair<std::u16string, Value>;

    std::u16string typeNamespace;     // at first the document's
    std::vector<Child> children;

    explicit TestElement(XmlVersion version) : typeNamespace(NamespaceOfVersion(version)) {}

    bool Has(const char16_t* name) const { return std::ranges::count(children, name, &Child::first); }
    // Takes out all children of the name, since adding the same name twice keeps both.
    void Remove(const char16_t* name) {
        std::erase_if(children, [&](const Child& child) { return child.first == name; });
    }

    HRESULT GetTypeNamespace(BSTR* text) override {
        *text = NewText(typeNamespace);
        return S_OK;
    }
    HRESULT PutTypeName(const char16_t*) override { return S_OK; }
    HRESULT PutTypeNamespace(const char16_t* text) override {
        typeNamespace = text;
        return S_OK;
    }
    // Finds the first child of the name. If there is none among three children, the index becomes
    // 3 and the answer S_FALSE, which still counts as success. Callers must compare with S_OK
    // before they use the index, because the getters do not check its range.
    HRESULT Find(const char16_t* name, int32_t* index) override {
        const auto found = std::ranges::find(children, name, &Child::first);
        *index = static_cast<int32_t>(found - children.begin());
        return found == children.end() ? S_FALSE : S_OK;
    }
    // A text is not converted to a number: the call fails and leaves the value as it was.
    HRESULT GetDouble(int32_t index, double* value) override {
        const auto* number = std::get_if<double>(&children[static_cast<size_t>(index)].second);
        if (number) *value = *number;
        return number ? S_OK : E_FAIL;
    }
    HRESULT GetInteger(int32_t index, int32_t* value) override {
        // Stays 0 when the child is a text, so the caller's value is then set to 0 along with the
        // failure.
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
    // Appends even if the name is there already, and Find would go on giving the earlier child. A
    // test that replaces a value by adding has to call Remove first.
    HRESULT AddDouble(const char16_t* name, double value) override {
        children.emplace_back(name, value);
        return S_OK;
    }
    HRESULT AddInteger(const char16_t* name, int32_t value) override { return AddDouble(name, value); }
    HRESULT AddBoolean(const char16_t* name, VARIANT_BOOL value) override { return AddDouble(name, value); }
    HRESULT AddString(const char16_t* name, const char16_t* value) override {
        // Of the variant's two types only the string can be made from a char16_t pointer, so this
        // is stored as text.
        children.emplace_back(name, value);
        return S_OK;
    }

    HRESULT GetTypeName(BSTR*) override { return E_NOTIMPL; }
    HRESULT GetCount(int32_t*) override { return E_NOTIMPL; }
    HRESULT GetObject(int32_t, const char16_t*, const char16_t*, IUnknown**) override { return E_NOTIMPL; }
    HRESULT GetVariant(int32_t, VARIANT*) override { return E_NOTIMPL; }
    HRESULT AddObject(const char16_t*, IUnknown*) override { return E_NOTIMPL; }
    HRESULT AddBinary(const char16_t*, SAFEARRAY*) override { return E_NOTIMPL; }
    HRESULT PutProperty(const char16_t*, VARIANT_BOOL) override { return E_NOTIMPL; }
    HRESULT GetProperty(const char16_t*, VARIANT_BOOL*) override { return E_NOTIMPL; }
};

inline ComPtr<TestElement> NewElement(XmlVersion version) { return ComPtr<TestElement>::Adopt(new TestElement(version)); }

}  // namespace ZEPH
