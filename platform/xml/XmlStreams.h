// XML read by a cursor and written piece by piece, with the lists of attributes and namespaces that both use.

#pragma once

#include <string>
#include <utility>
#include <vector>

#include "platform/com/PlainObject.h"
#include "platform/com/Shell.h"
#include "platform/xml/XmlElement.h"
#include "zeph/Gml.h"
#include "zeph/Streams.h"

namespace ZEPH {

using XmlAttributeList = std::vector<XmlAttribute>;
template <>
inline constexpr GUID kShellId<XmlAttributeList> = Uuid("82F85A47-5325-594F-ABCD-E91E6DFA4ED4");

// Offers its list through IShell as well, besides the interface that works by index.
// XMLWriter::StartElement relies on this to take over all attributes at once.
class XMLAttributes final : public PlainObject<XMLAttributes, IXMLAttributes, IShell<XmlAttributeList>> {
public:
    XMLAttributes() = default;
    explicit XMLAttributes(XmlAttributeList attributes) : attributes_(std::move(attributes)) {}

    HRESULT GetCount(int32_t* count) override;
    HRESULT GetValue(int32_t index, BSTR* value) override;
    HRESULT Find(const char16_t* localName, const char16_t* xmlNamespace, int32_t* index) override;
    HRESULT Add(const char16_t* localName, const char16_t* xmlNamespace, const char16_t* value) override;

    // This is the live list, not a copy; changes made through it show in the methods above.
    XmlAttributeList& Inside() override { return attributes_; }

private:
    XmlAttributeList attributes_;
};

// Binds a prefix to a namespace. An empty prefix stands for the default namespace and is written
// as plain xmlns.
struct XmlDeclaration {
    std::string prefix, xmlNamespace;
};

// Keeps declarations in the order in which they were added and does not look for duplicates. The
// order matters to the writer, for which a later binding of a prefix hides an earlier one.
class XMLNamespaces final : public PlainObject<XMLNamespaces, IXMLNamespaces> {
public:
    HRESULT GetCount(int32_t* count) override;
    HRESULT GetNamespace(int32_t index, BSTR* prefix, BSTR* xmlNamespace) override;
    HRESULT Add(const char16_t* prefix, const char16_t* xmlNamespace) override;

private:
    std::vector<XmlDeclaration> declarations_;
};

class XMLSerializeFlags final : public PlainObject<XMLSerializeFlags, IXMLSerializeFlags> {
public:
    HRESULT GetFlag(const char16_t* name, VARIANT_BOOL* value) override;
    HRESULT PutFlag(const char16_t* name, VARIANT_BOOL value) override;

private:
    // The names of the flags that are set, in UTF-8. A flag that is missing here is false.
    std::vector<std::string> set_;
};

class XMLReader final : public PlainObject<XMLReader, IXMLReader> {
public:
    explicit XMLReader(XmlElement element) : current_(std::move(element)) {}

    HRESULT GetLocalName(BSTR* localName) override;
    HRESULT GetNamespace(BSTR* xmlNamespace) override;
    HRESULT GetAttributes(IXMLAttributes** attributes) override;
    HRESULT GetText(BSTR* text) override;
    HRESULT GetNumber(double* number) override;
    HRESULT HasChildren() override;
    HRESULT IsLast(VARIANT_BOOL* last) override;
    // These three fail with E_FAIL when there is nowhere to go and leave the cursor in place.
    // After the last sibling a loop can therefore still call Leave to get back to the parent.
    HRESULT MoveNext() override { return MoveTo(current_.NextSibling()); }
    HRESULT Enter() override { return MoveTo(current_.FirstChild()); }
    HRESULT Leave() override { return MoveTo(current_.Parent()); }

private:
    HRESULT MoveTo(XmlElement element);

    // Never empty: CreateXmlReader refuses a text without a root, and MoveTo refuses an empty
    // element.
    XmlElement current_;
};

class XMLWriter final : public PlainObject<XMLWriter, IXMLWriter> {
public:
    explicit XMLWriter(ComPtr<ISequentialStream> stream) : stream_(std::move(stream)) {}

    HRESULT GetOutputStream(IUnknown** stream) override;
    HRESULT StartElement(const char16_t* localName, const char16_t* xmlNamespace, IXMLAttributes* attributes,
                         IXMLNamespaces* declarations) override;
    HRESULT EndElement() override;
    HRESULT WriteText(const char16_t* text) override;
    HRESULT WriteNumber(double number) override;
    HRESULT GetPrefix(const char16_t* xmlNamespace, BSTR* prefix) override;

private:
    struct OpenElement {
        // With its prefix, just as the start tag had it.
        std::string name;
        // The size of `declarations_` before this element added its own; EndElement cuts the list
        // back to it.
        size_t declarationsBefore;
    };

    // The result points into `declarations_`, so it must not be used after a declaration is added
    // or removed.
    const XmlDeclaration* Declared(std::string_view xmlNamespace) const;
    std::string Qualified(const std::string& localName, const std::string& xmlNamespace) const;
    // Sends the markup as it is and throws if the stream fails. Callers escape texts beforehand.
    void Write(std::string_view markup);

    ComPtr<ISequentialStream> stream_;
    // The innermost element is last. It must be ended first.
    std::vector<OpenElement> open_;
    std::vector<XmlDeclaration> declarations_;  // of all open elements, the innermost last
};

}  // namespace ZEPH
