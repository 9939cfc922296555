/*
 * Implements a cursor over a parsed XML tree, a writer that sends markup straight to a stream, and
 * the lists of attributes, namespaces and flags that go with them. The reader moves between
 * elements and answers for the current one. The writer keeps a stack of open elements and one of
 * namespace declarations: StartElement pushes on both and EndElement takes off again, so calls
 * must be paired. Prefixes are found by searching the declarations in force. Texts are UTF-16 at
 * the interfaces and UTF-8 inside.
 */
#include "platform/xml/XmlStreams.h"

#include <algorithm>

#include "platform/com/Boundary.h"
#include "platform/com/Give.h"
#include "platform/com/Holders.h"
#include "platform/base/Text.h"
#include "platform/xml/XmlValues.h"

namespace ZEPH {

static std::string Utf8(const char16_t* text) { return ToUtf8(ViewOrEmpty(text)); }

// For every method that hands out a text.
template <class Work>
static HRESULT GiveUtf8(BSTR* text, Work&& work) {
    // The result is cleared before the work starts, so a caller finds null after a failure. `work`
    // runs inside the boundary and may throw.
    if (!text) return E_POINTER;
    *text = nullptr;
    return AtBoundary([&] { return GiveText(text, ToUtf16(work())); });
}

// The reference points into the list and holds only until the list changes. A bad index throws, so
// calls belong inside AtBoundary.
template <class List>
static const auto& At(const List& list, int32_t index) {
    if (index < 0 || static_cast<size_t>(index) >= list.size()) throw FailedCall{E_INVALIDARG};
    return list[static_cast<size_t>(index)];
}

// IXMLAttributes

HRESULT XMLAttributes::GetCount(int32_t* count) { return Give(count, static_cast<int32_t>(attributes_.size())); }

HRESULT XMLAttributes::GetValue(int32_t index, BSTR* value) {
    return GiveUtf8(value, [&] { return At(attributes_, index).value; });
}

HRESULT XMLAttributes::Find(const char16_t* localName, const char16_t* xmlNamespace, int32_t* index) {
    if (!index) return E_POINTER;
    *index = -1;
    return AtBoundary([&] {
        const std::string name = Utf8(localName), space = Utf8(xmlNamespace);
        const auto found = std::ranges::find_if(attributes_, [&](const XmlAttribute& a) {
            // An attribute without a namespace matches whatever namespace is asked for, and the
            // first match wins. A search for "id" in "urn:x" therefore finds a plain "id" at 0
            // even if one in "urn:x" follows at 1. The reverse does not hold: a search without a
            // namespace finds only attributes that have none.
            return a.localName == name && (a.xmlNamespace == space || a.xmlNamespace.empty());
        });
        if (found == attributes_.end()) return S_FALSE;
        *index = static_cast<int32_t>(found - attributes_.begin());
        return S_OK;
    });
}

HRESULT XMLAttributes::Add(const char16_t* localName, const char16_t* xmlNamespace, const char16_t* value) {
    return AtBoundary([&] {
        // The namespace comes first here, unlike in the parameters. An attribute with a name that
        // is already there is added beside it, not put in its place.
        attributes_.push_back({Utf8(xmlNamespace), Utf8(localName), Utf8(value)});
        return S_OK;
    });
}

// IXMLNamespaces

HRESULT XMLNamespaces::GetCount(int32_t* count) { return Give(count, static_cast<int32_t>(declarations_.size())); }

HRESULT XMLNamespaces::GetNamespace(int32_t index, BSTR* prefix, BSTR* xmlNamespace) {
    if (!prefix || !xmlNamespace) return E_POINTER;
    *prefix = *xmlNamespace = nullptr;
    return AtBoundary([&] {
        const XmlDeclaration& declaration = At(declarations_, index);
        // The prefix stays in a holder until the second text exists. If that one cannot be made,
        // the holder frees the first and both results remain null.
        TextHolder first(ToUtf16(declaration.prefix));
        *xmlNamespace = NewText(ToUtf16(declaration.xmlNamespace));
        *prefix = first.Detach();
        return S_OK;
    });
}

HRESULT XMLNamespaces::Add(const char16_t* prefix, const char16_t* xmlNamespace) {
    return AtBoundary([&] {
        declarations_.push_back({Utf8(prefix), Utf8(xmlNamespace)});
        return S_OK;
    });
}

// IXMLSerializeFlags

HRESULT XMLSerializeFlags::GetFlag(const char16_t* name, VARIANT_BOOL* value) {
    if (!value) return E_POINTER;
    *value = VARIANT_FALSE;
    // A flag that was never put cannot be told from one that was cleared; both read as false.
    return AtBoundary([&] { return Give(value, ToVariantBool(std::ranges::count(set_, Utf8(name)) > 0)); });
}

HRESULT XMLSerializeFlags::PutFlag(const char16_t* name, VARIANT_BOOL value) {
    return AtBoundary([&] {
        // Erasing first keeps a name in the list at most once, however often it is set. For a
        // false value this is all there is to do.
        std::erase(set_, Utf8(name));
        if (value) set_.push_back(Utf8(name));
        return S_OK;
    });
}

// IXMLReader

HRESULT XMLReader::GetLocalName(BSTR* localName) {
    return GiveUtf8(localName, [&] { return current_.LocalName(); });
}

HRESULT XMLReader::GetNamespace(BSTR* xmlNamespace) {
    return GiveUtf8(xmlNamespace, [&] { return current_.Namespace(); });
}

HRESULT XMLReader::GetText(BSTR* text) {
    return GiveUtf8(text, [&] { return current_.Text(); });
}

HRESULT XMLReader::GetAttributes(IXMLAttributes** attributes) {
    if (!attributes) return E_POINTER;
    *attributes = nullptr;
    // The caller gets a list of its own. Adding to it does not change the document.
    return AtBoundary([&] {
        *attributes = new XMLAttributes(current_.Attributes());
        return S_OK;
    });
}

HRESULT XMLReader::GetNumber(double* number) {
    if (!number) return E_POINTER;
    return AtBoundary([&] {
        const auto value = ParseXmlNumber(current_.Text());
        // On a mismatch the caller's number keeps its old value.
        if (!value) return DISP_E_TYPEMISMATCH;
        *number = *value;
        return S_OK;
    });
}

// The answer lies in the code itself. Both are success codes, so callers must compare with S_OK.
HRESULT XMLReader::HasChildren() { return current_.FirstChild() ? S_OK : S_FALSE; }

HRESULT XMLReader::IsLast(VARIANT_BOOL* last) { return Give(last, ToVariantBool(!current_.NextSibling())); }

// Without such an element the cursor stays where it is.
HRESULT XMLReader::MoveTo(XmlElement element) {
    if (!element) return E_FAIL;
    current_ = std::move(element);
    return S_OK;
}

// IXMLWriter

void XMLWriter::Write(std::string_view markup) {
    // A stream may take less than it is offered. If it takes 4 of 10 bytes, the next round offers
    // the remaining 6.
    while (!markup.empty()) {
        uint32_t written = 0;
        // The stream counts in 32 bits, so a longer text goes out in portions of at most 1 GiB; a
        // plain cast could cut the size down, even to 0.
        const auto size = static_cast<uint32_t>(std::min<size_t>(markup.size(), 1u << 30));
        Check(stream_->Write(markup.data(), size, &written));
        // A stream that takes nothing without reporting an error would keep the loop going for
        // ever, and a count above the size would move the view past its end.
        if (written == 0 || written > size) throw FailedCall{E_FAIL};
        markup.remove_prefix(written);
    }
}

// Reading would change control characters into blanks or line breaks; those of `plain` may stand as they are.
static std::string Escaped(std::string_view text, std::string_view plain = "") {
    std::string result;
    for (const char c : text) {
        switch (c) {
            case '&': result += "&amp;"; break;
            case '<': result += "&lt;"; break;
            case '>': result += "&gt;"; break;
            case '"': result += "&quot;"; break;
            default:
                // The bytes of non-ASCII characters in UTF-8 are 0x80 and above. Where char is
                // signed they are negative, and without the cast they would pass for control
                // characters. A tab outside `plain` becomes "&#9;".
                if (static_cast<uint8_t>(c) >= ' ' || plain.find(c) != plain.npos) result += c;
                else result += "&#" + std::to_string(c) + ';';
        }
    }
    return result;
}

HRESULT XMLWriter::GetOutputStream(IUnknown** stream) {
    if (!stream) return E_POINTER;
    *stream = ComPtr<IUnknown>(stream_).Detach();
    return S_OK;
}

const XmlDeclaration* XMLWriter::Declared(std::string_view xmlNamespace) const {
    // Searches from the innermost declaration outwards. If an outer element binds p to "urn:a" and
    // an inner one binds p to "urn:b", a search for "urn:a" skips the outer entry, because p now
    // means something else; with no other prefix for it the result is null.
    for (size_t i = declarations_.size(); i-- > 0;) {
        const XmlDeclaration& candidate = declarations_[i];
        if (candidate.xmlNamespace != xmlNamespace) continue;
        // A later declaration may have given the prefix another meaning.
        const bool isHidden = std::any_of(declarations_.begin() + static_cast<ptrdiff_t>(i) + 1, declarations_.end(),
                                          [&](const auto& later) { return later.prefix == candidate.prefix; });
        if (!isHidden) return &candidate;
    }
    return nullptr;
}

std::string XMLWriter::Qualified(const std::string& localName, const std::string& xmlNamespace) const {
    const XmlDeclaration* const declaration = xmlNamespace.empty() ? nullptr : Declared(xmlNamespace);
    // The name stays bare if it has no namespace, if none is declared for it, or if the one found
    // is the default. With the prefix "gml", Point becomes "gml:Point".
    const bool hasPrefix = declaration && !declaration->prefix.empty();
    return (hasPrefix ? declaration->prefix + ":" : "") + CheckedXmlName(localName);
}

HRESULT XMLWriter::StartElement(const char16_t* localName, const char16_t* xmlNamespace, IXMLAttributes* attributes,
                                IXMLNamespaces* declarations) {
    // Attributes are taken from the list inside the object, so an object that does not give access
    // to one is refused. Namespaces are read through their interface instead.
    const XmlAttributeList* const list = PlainOf<XmlAttributeList>(attributes);
    if (attributes && !list) return E_INVALIDARG;
    // Marks where the declarations of this element begin. They are written from here on, dropped
    // again from here on failure, and the mark is kept for EndElement.
    const size_t before = declarations_.size();
    const HRESULT result = AtBoundary([&] {
        int32_t count = 0;
        if (declarations) Check(declarations->GetCount(&count));
        for (int32_t i = 0; i < count; ++i) {
            TextHolder prefix, declared;
            Check(declarations->GetNamespace(i, prefix.Receive(), declared.Receive()));
            // These have to be in force before names are qualified, as an element may use a prefix
            // that it declares itself.
            declarations_.push_back({ToUtf8(prefix.View()), ToUtf8(declared.View())});
        }
        const std::string space = Utf8(xmlNamespace);
        // A namespace that nothing in force covers becomes the default. "Point" in "urn:a" gives
        // <Point xmlns="urn:a">, and a child in "urn:a" needs no declaration any more.
        if (!space.empty() && !Declared(space)) declarations_.push_back({"", space});

        const std::string name = Qualified(Utf8(localName), space);
        std::string markup = "<" + name;
        for (size_t i = before; i < declarations_.size(); ++i) {
            const auto& [prefix, declared] = declarations_[i];
            markup += prefix.empty() ? " xmlns" : " xmlns:" + CheckedXmlName(prefix);
            markup += "=\"" + Escaped(declared) + "\"";
        }
        for (const XmlAttribute& attribute : list ? *list : XmlAttributeList()) {
            markup += " " + Qualified(attribute.localName, attribute.xmlNamespace);
            markup += "=\"" + Escaped(attribute.value) + "\"";
        }
        // The tag is complete before the first byte goes out, so an error while building it leaves
        // the stream untouched. The element counts as open only once it is written.
        Write(markup + ">");
        open_.push_back({name, before});
        return S_OK;
    });
    if (Failed(result)) declarations_.resize(before);
    return result;
}

HRESULT XMLWriter::EndElement() {
    if (open_.empty()) return E_UNEXPECTED;
    return AtBoundary([&] {
        // Uses the name as the start tag had it, so the two match. If writing fails, the element
        // stays open and its declarations stay in force.
        Write("</" + open_.back().name + ">");
        declarations_.resize(open_.back().declarationsBefore);
        open_.pop_back();
        return S_OK;
    });
}

HRESULT XMLWriter::WriteText(const char16_t* text) {
    return AtBoundary([&] {
        // Tabs and line feeds keep their meaning in text, though not in attribute values. A
        // carriage return is still written as "&#13;", since a parser would turn a raw one into a
        // line feed.
        Write(Escaped(Utf8(text), "\t\n"));
        return S_OK;
    });
}

HRESULT XMLWriter::WriteNumber(double number) {
    return AtBoundary([&] {
        Write(XmlNumberText(number));
        return S_OK;
    });
}

HRESULT XMLWriter::GetPrefix(const char16_t* xmlNamespace, BSTR* prefix) {
    if (!prefix) return E_POINTER;
    *prefix = nullptr;
    return AtBoundary([&] {
        const XmlDeclaration* const declaration = Declared(Utf8(xmlNamespace));
        // A namespace without a declaration is a failure, while the default namespace succeeds
        // with an empty prefix.
        if (!declaration) return E_FAIL;
        *prefix = NewText(ToUtf16(declaration->prefix));
        return S_OK;
    });
}

extern "C" {

HRESULT CreateXmlReader(const char16_t* text, IXMLReader** reader) {
    if (!reader) return E_POINTER;
    *reader = nullptr;
    return AtBoundary([&] {
        // The whole text is parsed here, so malformed XML is reported now and not while the cursor
        // moves. The reader starts at the root.
        XmlElement root = XmlElement::Parse(Utf8(text));
        if (!root) return E_INVALIDARG;
        *reader = new XMLReader(std::move(root));
        return S_OK;
    });
}

HRESULT CreateXmlWriter(ISequentialStream* stream, IXMLWriter** writer) {
    if (!writer) return E_POINTER;
    *writer = nullptr;
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        *writer = new XMLWriter(stream);
        return S_OK;
    });
}

}  // extern "C"

}  // namespace ZEPH
