/*
 * Wraps a pugixml tree in small handles, each a shared pointer to the document and a bare pointer
 * to one node. Parse and Create make the document; moving about and adding pass the same one on,
 * so a node stays valid while any handle into its tree is held, and an edit through one handle
 * shows through all others. A search that finds nothing gives an empty handle, whereas a failed
 * edit throws.
 */
#include "platform/xml/XmlElement.h"

#include <cstring>
#include <new>
#include <pugixml.hpp>
#include <utility>

#include "platform/com/DepthLimit.h"
#include "platform/xml/XmlValues.h"

namespace ZEPH {

// The library behind answers a lack of memory with an empty result.
template <class T>
static T Made(T result) {
    // Fits nodes, attributes and the bool of the setters alike, as each tests false on failure. An
    // edit on an element that stands for none also gives an empty result and so ends here.
    if (!result) throw std::bad_alloc();
    return result;
}

// Without a node both members stay empty. Elements that stand for none are thus equal to each
// other, whichever document they came from, and keep no document alive.
XmlElement::XmlElement(std::shared_ptr<pugi::xml_document> document, const pugi::xml_node& node) {
    if (!node) return;
    document_ = std::move(document);
    node_ = node.internal_object();
}

pugi::xml_node XmlElement::Node() const { return pugi::xml_node(node_); }

// Passes over texts, comments and the like, beginning with the node itself. The result is an empty
// node when no element follows.
static pugi::xml_node ElementFrom(pugi::xml_node node) {
    while (node && node.type() != pugi::node_element) node = node.next_sibling();
    return node;
}

// Each name is looked up among the attributes of all elements around it, and each object keeps its namespace. Without
// bounds on these, a document of one megabyte takes minutes.
static bool IsWithinLimits(pugi::xml_document& document) {
    struct : pugi::xml_tree_walker {
        bool for_each(pugi::xml_node& node) override {
            constexpr size_t kMostAttributes = 100, kLongestNamespace = 2000;
            size_t count = 0;
            for (const pugi::xml_attribute& attribute : node.attributes()) {
                const bool declares = std::string_view(attribute.name()).starts_with("xmlns");
                // Counted before the comparison: the 100th attribute still passes and the 101st
                // ends the walk. Declarations of namespaces count as well.
                if (++count > kMostAttributes) return false;
                if (declares && std::strlen(attribute.value()) > kLongestNamespace) return false;
            }
            // The outermost element has depth 0, and so the deepest object can still hold values.
            return node.type() != pugi::node_element || depth() <= DepthLimit::kDeepest;
        }
    } walker;
    // The walk stops at the first node for which for_each returns false, and traverse then returns
    // false too.
    return document.traverse(walker);
}

XmlElement XmlElement::Parse(std::string_view text) {
    // load_buffer parses a copy of its own, so the caller's text need not outlive this call.
    const auto document = std::make_shared<pugi::xml_document>();
    constexpr unsigned kOptions = pugi::parse_default | pugi::parse_ws_pcdata_single;  // texts of blanks are kept
    // The text is decoded already, whatever encoding its declaration names.
    const auto result = document->load_buffer(text.data(), text.size(), kOptions, pugi::encoding_utf8);
    // Has to come before the general test of the result below, which would pass a lack of memory
    // off as malformed text.
    if (result.status == pugi::status_out_of_memory) throw std::bad_alloc();
    const pugi::xml_node root = ElementFrom(document->first_child());
    // pugixml accepts several elements side by side at the top, which XML forbids, so a second one
    // is looked for here. With no root at all, its next sibling is just an empty node.
    if (!result || ElementFrom(root.next_sibling()) || !IsWithinLimits(*document)) return {};
    return {document, root};
}

XmlElement XmlElement::Create(const std::string& name) {
    const auto document = std::make_shared<pugi::xml_document>();
    return {document, Made(document->append_child(CheckedXmlName(name).c_str()))};
}

std::string XmlElement::ToText() const {
    struct : pugi::xml_writer {
        std::string text;
        void write(const void* data, size_t size) override {
            // pugixml may deliver the text in several pieces. A carriage return is a single byte,
            // so no cut between pieces can split one.
            std::string_view markup(static_cast<const char*>(data), size);
            // Reading would take a plain carriage return for a line break.
            for (size_t at; (at = markup.find('\r')) != markup.npos; markup.remove_prefix(at + 1)) {
                text.append(markup.substr(0, at)).append("&#13;");
            }
            text += markup;
        }
    } writer;
    // Raw format adds no indentation or line breaks, which would otherwise come back as text when
    // the result is read.
    Node().print(writer, "", pugi::format_raw | pugi::format_no_declaration, pugi::encoding_utf8);
    return std::move(writer.text);
}

// Splits at the first colon; a name without one has an empty prefix. Both views point into the
// name that was passed, so they last only as long as it does.
static std::pair<std::string_view, std::string_view> PrefixAndName(std::string_view name) {
    const size_t colon = name.find(':');
    if (colon == name.npos) return {{}, name};
    return {name.substr(0, colon), name.substr(colon + 1)};
}

std::string_view XmlElement::LocalName() const { return PrefixAndName(Node().name()).second; }
// An element without a prefix takes the default namespace, since NamespaceOf looks up plain xmlns
// for an empty prefix. Attributes differ in this.
std::string_view XmlElement::Namespace() const { return NamespaceOf(PrefixAndName(Node().name()).first); }

std::string XmlElement::Text() const {
    std::string text;
    for (const pugi::xml_node& part : Node()) {
        // Child elements and CDATA sections split a text into several nodes, so the pieces are
        // joined in their order.
        if (part.type() == pugi::node_pcdata || part.type() == pugi::node_cdata) text += part.value();
    }
    return text;
}

std::vector<XmlAttribute> XmlElement::Attributes() const {
    std::vector<XmlAttribute> attributes;
    for (const pugi::xml_attribute& attribute : Node().attributes()) {
        const auto [prefix, name] = PrefixAndName(attribute.name());
        // A declaration with a prefix splits into xmlns and that prefix; the default one has no
        // colon and so arrives as the name.
        if (prefix == "xmlns" || (prefix.empty() && name == "xmlns")) continue;
        const std::string_view xmlNamespace = prefix.empty() ? "" : NamespaceOf(prefix);
        attributes.push_back({std::string(xmlNamespace), std::string(name), attribute.value()});
    }
    return attributes;
}

std::optional<std::string> XmlElement::Attribute(std::string_view xmlNamespace, std::string_view localName) const {
    for (const pugi::xml_attribute& attribute : Node().attributes()) {
        const auto [prefix, name] = PrefixAndName(attribute.name());
        // The local name is compared first, which spares the climb through the outer elements for
        // attributes that cannot match.
        if (name == localName && (prefix.empty() ? "" : NamespaceOf(prefix)) == xmlNamespace) return attribute.value();
    }
    return std::nullopt;
}

XmlElement XmlElement::Parent() const {
    const pugi::xml_node parent = Node().parent();
    // Above the outermost element stands the document node, which is no element, so the climb ends
    // with none.
    return {document_, parent.type() == pugi::node_element ? parent : pugi::xml_node()};
}

XmlElement XmlElement::FirstChild() const { return {document_, ElementFrom(Node().first_child())}; }
XmlElement XmlElement::NextSibling() const { return {document_, ElementFrom(Node().next_sibling())}; }

XmlElement XmlElement::Add(const std::string& name) {
    return {document_, Made(Node().append_child(CheckedXmlName(name).c_str()))};
}

// Replaces only the first piece of text directly inside, or appends one if there is none; child
// elements stay.
void XmlElement::PutText(const std::string& text) { Made(Node().text().set(text.c_str())); }

void XmlElement::PutAttribute(const std::string& name, const std::string& value) {
    // Looked up first because append_attribute would add a second attribute of the same name,
    // which is not well-formed.
    pugi::xml_attribute attribute = Node().attribute(name.c_str());
    if (!attribute) attribute = Made(Node().append_attribute(name.c_str()));
    Made(attribute.set_value(value.c_str()));
}

std::string_view XmlElement::NamespaceOf(std::string_view prefix) const {
    const std::string declaration = prefix.empty() ? "xmlns" : "xmlns:" + std::string(prefix);
    // Goes from the element outwards, so the nearest declaration wins, even an empty one that
    // hides another further out. The view returned points into the document.
    for (pugi::xml_node node = Node(); node; node = node.parent()) {
        if (const pugi::xml_attribute found = node.attribute(declaration.c_str())) return found.value();
    }
    return {};
}

std::string XmlElement::Qualify(const std::string& xmlNamespace, const std::string& prefix, const std::string& name) {
    const std::string_view meaning = NamespaceOf(prefix);
    if (meaning != xmlNamespace) {
        // Once for the whole document, unless the prefix already has another meaning around here.
        XmlElement position = *this;
        // An unknown prefix is declared on the outermost element, where later calls from other
        // branches find it. If it already means something else here, the declaration goes on this
        // element and changes the meaning only from here inwards.
        if (meaning.empty()) position = {document_, document_->document_element()};
        position.PutAttribute("xmlns:" + prefix, xmlNamespace);
    }
    return prefix + ":" + name;
}

}  // namespace ZEPH
