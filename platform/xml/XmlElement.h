// XML documents as plain values. Nothing outside the text is ever read, and entities of its own are none.

#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace pugi {
struct xml_node_struct;
class xml_document;
class xml_node;
}  // namespace pugi

namespace ZEPH {

struct XmlAttribute {
    std::string xmlNamespace, localName, value;  // without a prefix, an attribute is in no namespace
};

// A position in a document, which lives as long as any of its elements is held. Copies stand for the
// same element. A default one stands for none. Texts are UTF-8; names that are put carry their prefix.
class XmlElement {
public:
    XmlElement() = default;

    // The outermost element of a text, or of a new document. None if the text is no well-formed XML, is nested more
    // than 100 deep, or has an element with more than 100 attributes. A name that is none throws FailedCall.
    static XmlElement Parse(std::string_view text);
    static XmlElement Create(const std::string& name);

    std::string ToText() const;  // the element and all within

    explicit operator bool() const { return node_ != nullptr; }
    friend bool operator==(const XmlElement&, const XmlElement&) = default;

    std::string_view LocalName() const;
    std::string_view Namespace() const;
    std::string Text() const;  // without that of child elements
    std::optional<std::string> Attribute(std::string_view xmlNamespace, std::string_view localName) const;
    std::vector<XmlAttribute> Attributes() const;  // but no declarations of namespaces

    XmlElement Parent() const;
    XmlElement FirstChild() const;
    XmlElement NextSibling() const;

    XmlElement Add(const std::string& name);  // at the end
    void PutText(const std::string& text);
    void PutAttribute(const std::string& name, const std::string& value);

    // The namespace that a prefix stands for here; "" is the prefix of names without one.
    std::string_view NamespaceOf(std::string_view prefix) const;

    // "prefix:name" for a name in the namespace, after declaring the prefix if it stands for another.
    std::string Qualify(const std::string& xmlNamespace, const std::string& prefix, const std::string& name);

private:
    XmlElement(std::shared_ptr<pugi::xml_document> document, const pugi::xml_node& node);
    pugi::xml_node Node() const;

    std::shared_ptr<pugi::xml_document> document_;
    pugi::xml_node_struct* node_ = nullptr;
};

}  // namespace ZEPH
