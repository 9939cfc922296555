/*
 * Wraps pugixml nodes as elements that keep their document alive: each holds a shared pointer to
 * the document beside its node, and elements reached from it share that pointer. Parse and Create
 * start a document, the other methods walk, read or extend it. Namespaces are not stored but
 * looked up through the declarations on the element and its ancestors. An element without a node
 * stands for a failed parse or the end of a walk.
 */
#include "platform/foundation/XmlElement.h"

#include <new>
#include <pugixml.hpp>
#include <utility>

namespace ZEPH {

// The library behind answers a lack of memory with an empty result.
template <class T>
static T Made(T result) {
    if (!result) throw std::bad_alloc();
    return result;
}

XmlElement::XmlElement(std::shared_ptr<pugi::xml_document> document, const pugi::xml_node& node) {
    // An empty element does not hold on to the document either.
    if (!node) return;
    document_ = std::move(document);
    node_ = node.internal_object();
}

pugi::xml_node XmlElement::Node() const { return pugi::xml_node(node_); }

// Starts with the node itself and passes over comments, texts and other nodes that are not
// elements; null when no element follows.
static pugi::xml_node ElementFrom(pugi::xml_node node) {
    while (node && node.type() != pugi::node_element) node = node.next_sibling();
    return node;
}

XmlElement XmlElement::Parse(std::string_view text) {
    const auto document = std::make_shared<pugi::xml_document>();
    constexpr unsigned kOptions = pugi::parse_default | pugi::parse_ws_pcdata_single;   // texts of blanks are kept
    const auto result = document->load_buffer(text.data(), text.size(), kOptions);
    // Lack of memory must not look like bad XML, which gives an empty element below.
    if (result.status == pugi::status_out_of_memory) throw std::bad_alloc();
    const pugi::xml_node root = ElementFrom(document->first_child());
    // A second element at the top level is refused as well. Without any root the lookup gives
    // null, and the returned element is empty.
    if (!result || ElementFrom(root.next_sibling())) return {};
    return {document, root};
}

XmlElement XmlElement::Create(const std::string& name) {
    const auto document = std::make_shared<pugi::xml_document>();
    return {document, Made(document->append_child(name.c_str()))};
}

std::string XmlElement::ToText() const {
    struct : pugi::xml_writer {
        std::string text;
        void write(const void* data, size_t size) override { text.append(static_cast<const char*>(data), size); }
    } writer;
    Node().print(writer, "", pugi::format_raw | pugi::format_no_declaration, pugi::encoding_utf8);
    // The move has to be written out, since a member of a local object is not moved by a plain
    // return.
    return std::move(writer.text);
}

// "a:Point" gives "a" and "Point"; "Point" gives an empty prefix and "Point".
static std::pair<std::string_view, std::string_view> PrefixAndName(std::string_view name) {
    const size_t colon = name.find(':');
    if (colon == name.npos) return {{}, name};
    return {name.substr(0, colon), name.substr(colon + 1)};
}

std::string_view XmlElement::LocalName() const { return PrefixAndName(Node().name()).second; }
std::string_view XmlElement::Namespace() const { return NamespaceOf(PrefixAndName(Node().name()).first); }

std::string XmlElement::Text() const {
    std::string text;
    for (const pugi::xml_node& part : Node()) {
        // Only the element's own text and CDATA parts are joined, so comments between them vanish
        // and texts of child elements stay out.
        if (part.type() == pugi::node_pcdata || part.type() == pugi::node_cdata) text += part.value();
    }
    return text;
}

std::vector<XmlAttribute> XmlElement::Attributes() const {
    std::vector<XmlAttribute> attributes;
    for (const pugi::xml_attribute& attribute : Node().attributes()) {
        const auto [prefix, name] = PrefixAndName(attribute.name());
        // Namespace declarations look like attributes to pugixml but are not reported as such.
        if (prefix == "xmlns" || (prefix.empty() && name == "xmlns")) continue;
        // The default namespace holds for elements only, so an attribute without a prefix has
        // none. LocalName and Namespace above do look up the default for an empty prefix.
        const std::string_view xmlNamespace = prefix.empty() ? "" : NamespaceOf(prefix);
        attributes.push_back({std::string(xmlNamespace), std::string(name), attribute.value()});
    }
    return attributes;
}

std::optional<std::string> XmlElement::Attribute(std::string_view xmlNamespace, std::string_view localName) const {
    for (const pugi::xml_attribute& attribute : Node().attributes()) {
        const auto [prefix, name] = PrefixAndName(attribute.name());
        if (name == localName && (prefix.empty() ? "" : NamespaceOf(prefix)) == xmlNamespace) return attribute.value();
    }
    return std::nullopt;
}

XmlElement XmlElement::Parent() const {
    const pugi::xml_node parent = Node().parent();
    // The parent of the root is the document node, which is no element, so the root answers with
    // an empty one.
    return {document_, parent.type() == pugi::node_element ? parent : pugi::xml_node()};
}

XmlElement XmlElement::FirstChild() const { return {document_, ElementFrom(Node().first_child())}; }
XmlElement XmlElement::NextSibling() const { return {document_, ElementFrom(Node().next_sibling())}; }

XmlElement XmlElement::Add(const std::string& name) { return {document_, Made(Node().append_child(name.c_str()))}; }

void XmlElement::PutText(const std::string& text) { Made(Node().text().set(text.c_str())); }

void XmlElement::PutAttribute(const std::string& name, const std::string& value) {
    // An attribute of this name is overwritten, since XML forbids the same name twice in one
    // element.
    pugi::xml_attribute attribute = Node().attribute(name.c_str());
    if (!attribute) attribute = Made(Node().append_attribute(name.c_str()));
    Made(attribute.set_value(value.c_str()));
}

std::string_view XmlElement::NamespaceOf(std::string_view prefix) const {
    const std::string declaration = prefix.empty() ? "xmlns" : "xmlns:" + std::string(prefix);
    // The walk begins at the element itself, so the nearest declaration wins over those further
    // out. The view points into the document's memory, and changing that declaration can make it
    // invalid.
    for (pugi::xml_node node = Node(); node; node = node.parent()) {
        if (const pugi::xml_attribute found = node.attribute(declaration.c_str())) return found.value();
    }
    return {};
}

std::string XmlElement::Qualify(const std::string& xmlNamespace, const std::string& prefix, const std::string& name) {
    const std::string_view meaning = NamespaceOf(prefix);
    if (meaning != xmlNamespace) {
        // Once for the whole document, unless the prefix already has another meaning around here.
        XmlElement place = *this;
        // No ancestor declares the prefix, so a declaration on the root reaches this element. If
        // it has another meaning, the declaration goes on this element and leaves the rest of the
        // document as it was.
        if (meaning.empty()) place = {document_, document_->document_element()};
        place.PutAttribute("xmlns:" + prefix, xmlNamespace);
    }
    return prefix + ":" + name;
}

}  // namespace ZEPH
