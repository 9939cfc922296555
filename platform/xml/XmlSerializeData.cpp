/*
 * Turns objects into XML text and back by giving an object one element to fill in or read out.
 * WriteXml and ReadXml wrap the root element; WriteObject and ReadObject then call the object's
 * Serialize or Deserialize, which comes back through the Add and Get methods, and a nested object
 * repeats this on a child element. A reader gets an index from Find and passes it to a Get method.
 * Inside, failures travel as thrown FailedCall, and AtBoundary turns them into the HRESULT that
 * the caller sees. The data objects of one document share a string that names the element that
 * could not be read.
 */
#include "platform/xml/XmlSerializeData.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/com/Boundary.h"
#include "platform/com/Give.h"
#include "platform/com/Holders.h"
#include "platform/base/Base64.h"
#include "platform/com/DepthLimit.h"
#include "platform/com/ErrorWords.h"
#include "platform/base/Text.h"
#include "platform/xml/XmlData.h"
#include "platform/xml/XmlNames.h"
#include "platform/xml/XmlTypes.h"
#include "platform/xml/XmlValues.h"
#include "zeph/Library.h"

namespace ZEPH {

// Where documents name types and say that an element stands for nothing.
static constexpr const char* kInstance = "http://www.w3.org/2001/XMLSchema-instance";

XmlSerializeData::XmlSerializeData(XmlElement element, std::u16string documentNamespace, Properties properties,
                                   std::shared_ptr<std::string> unreadable)
    : element_(std::move(element)),
      documentNamespace_(std::move(documentNamespace)),
      properties_(std::move(properties)),
      unreadable_(std::move(unreadable)) {
    // The children are listed once, here, so that they can be addressed by index. Add extends the
    // same list later.
    for (XmlElement child = element_.FirstChild(); child; child = child.NextSibling()) children_.push_back(child);
    if (const auto type = element_.Attribute(kInstance, "type")) {
        // In "zeph:Point" the colon is at 4, so the prefix is "zeph" and the name starts at 5.
        // Without a colon the whole text is the name, and the namespace is the one that belongs to
        // the empty prefix.
        const size_t colon = type->find(':');
        const std::string prefix = colon == type->npos ? "" : type->substr(0, colon);
        typeName_ = ToUtf16(type->substr(prefix.empty() ? 0 : colon + 1));
        typeNamespace_ = ToUtf16(element_.NamespaceOf(prefix));
    }
}

// The child gets a copy of the properties as they are now, so what is put on either side later
// does not reach the other. The string for the unreadable element is shared instead, which lets a
// failure deep in the tree show at the root.
ComPtr<XmlSerializeData> XmlSerializeData::Within(const XmlElement& child,
                                                  const std::u16string& documentNamespace) const {
    return ComPtr<XmlSerializeData>::Adopt(new XmlSerializeData(child, documentNamespace, properties_, unreadable_));
}

HRESULT XmlSerializeData::GetTypeName(BSTR* typeName) { return GiveText(typeName, typeName_); }
HRESULT XmlSerializeData::GetTypeNamespace(BSTR* typeNamespace) { return GiveText(typeNamespace, TypeNamespace()); }

// Runs after a change of either the type name or its namespace and writes the attribute anew, so
// the two may be put in either order. A namespace that comes first waits until there is a name; a
// name that comes first is written with the document's namespace until its own one arrives.
void XmlSerializeData::WriteType() {
    if (typeName_.empty()) return;
    std::string type = ToUtf8(typeName_);
    if (!TypeNamespace().empty()) type = element_.Qualify(ToUtf8(TypeNamespace()), "zeph", type);
    element_.PutAttribute(element_.Qualify(kInstance, "xsi", "type"), type);
}

HRESULT XmlSerializeData::PutTypeName(const char16_t* typeName) {
    return AtBoundary([&] {
        typeName_ = ViewOrEmpty(typeName);
        WriteType();
        return S_OK;
    });
}

HRESULT XmlSerializeData::PutTypeNamespace(const char16_t* typeNamespace) {
    return AtBoundary([&] {
        typeNamespace_ = ViewOrEmpty(typeNamespace);
        WriteType();
        return S_OK;
    });
}

// Reading

HRESULT XmlSerializeData::Find(const char16_t* name, int32_t* index) {
    if (!index) return E_POINTER;
    *index = -1;
    return AtBoundary([&] {
        const std::string wanted = ToUtf8(ViewOrEmpty(name));
        // Compares local names alone, without their namespaces. Of several children with the same
        // name the first is found.
        const auto found = std::ranges::find(children_, wanted, &XmlElement::LocalName);
        // S_FALSE is a success code, so a caller that tests only for failure must also look at the
        // index, which is still -1.
        if (found == children_.end()) return S_FALSE;
        *index = static_cast<int32_t>(found - children_.begin());
        return S_OK;
    });
}

HRESULT XmlSerializeData::GetCount(int32_t* count) { return Give(count, static_cast<int32_t>(children_.size())); }

// Throws for an index out of range, so it may be called only inside AtBoundary.
const XmlElement& XmlSerializeData::Child(int32_t index) const {
    if (index < 0 || static_cast<size_t>(index) >= children_.size()) throw FailedCall{E_INVALIDARG};
    return children_[static_cast<size_t>(index)];
}

// Calls with the child, and remembers it when it cannot be read.
template <class Read>
HRESULT XmlSerializeData::ReadChild(int32_t index, const Read& read) const {
    return AtBoundary([&] {
        const XmlElement& child = Child(index);
        // The inner boundary turns what `read` throws into a result, so that the name can be noted
        // before the failure goes on. A bad index is left to the outer one, as there is no child
        // to name then.
        const HRESULT result = AtBoundary([&] { return read(child); });
        // Nested reads return from the inside out, so the innermost element is noted first. The
        // elements around it fail in turn but find the string filled and leave it alone.
        if (Failed(result) && unreadable_->empty()) *unreadable_ = child.LocalName();
        return result;
    });
}

HRESULT XmlSerializeData::GetString(int32_t index, BSTR* value) {
    if (!value) return E_POINTER;
    *value = nullptr;
    // The text is handed out without trimming, unlike that of booleans and integers, where blanks
    // around the value do not count.
    return AtBoundary([&] { return GiveText(value, ToUtf16(Child(index).Text())); });
}

HRESULT XmlSerializeData::GetBoolean(int32_t index, VARIANT_BOOL* value) {
    if (!value) return E_POINTER;
    return ReadChild(index, [&](const XmlElement& child) {
        // `text` is only a view, so the string behind it needs a name to outlive the next line.
        const std::string element = child.Text();
        const std::string_view text = WithoutBlanksAround(element);
        const bool isTrue = text == "true" || text == "1";
        if (!isTrue && text != "false" && text != "0") return DISP_E_TYPEMISMATCH;
        *value = ToVariantBool(isTrue);
        return S_OK;
    });
}

HRESULT XmlSerializeData::GetInteger(int32_t index, int32_t* value) {
    if (!value) return E_POINTER;
    return ReadChild(index, [&](const XmlElement& child) {
        using Limits = std::numeric_limits<int32_t>;
        const auto number = ParseNumber(WithoutBlanksAround(child.Text()));
        // Rejects fractions: 3.5 truncates to 3 and differs. NaN would be rejected here too, as it
        // is unequal to itself.
        if (!number || *number != std::trunc(*number)) return DISP_E_TYPEMISMATCH;
        // Must come before the cast, which is undefined for values that int32_t cannot hold.
        // 2147483648 is one too many and gives an overflow.
        if (*number < Limits::min() || *number > Limits::max()) return DISP_E_OVERFLOW;
        *value = static_cast<int32_t>(*number);
        return S_OK;
    });
}

HRESULT XmlSerializeData::GetDouble(int32_t index, double* value) {
    if (!value) return E_POINTER;
    return ReadChild(index, [&](const XmlElement& child) {
        const auto number = ParseXmlNumber(child.Text());
        if (!number) return DISP_E_TYPEMISMATCH;
        *value = *number;
        return S_OK;
    });
}

ComPtr<IUnknown> XmlSerializeData::ReadObject(const char16_t* typeName) {
    // Nested objects come back here through Deserialize and GetObject. The limit is held until
    // this level is done, so it covers the whole recursion below.
    const DepthLimit within;
    if (const auto nil = element_.Attribute(kInstance, "nil"); nil == "true" || nil == "1") return nullptr;
    // The element's own type name wins over the one the caller expects. The lookup uses the bare
    // name; the namespace plays no part in it.
    const GUID* const classId = ClassOfXmlType(ToUtf8(typeName_.empty() ? ViewOrEmpty(typeName) : typeName_));
    if (!classId) throw FailedCall{REGDB_E_CLASSNOTREG};
    ComPtr<IXMLSerialize> object;
    Check(CoCreateInstance(*classId, nullptr, IXMLSerialize::Id, reinterpret_cast<void**>(object.Receive())));
    // The object pulls its members out of this element by calling the Get methods. If it fails,
    // the exception releases the half-read object.
    Check(object->Deserialize(this));
    return Query<IUnknown>(object);
}

// A child whose type names no namespace takes over the one in force here. The caller's type
// namespace is not used.
HRESULT XmlSerializeData::GetObject(int32_t index, const char16_t*, const char16_t* typeName, IUnknown** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    return ReadChild(index, [&](const XmlElement& child) {
        *object = Within(child, TypeNamespace())->ReadObject(typeName).Detach();
        return S_OK;
    });
}

HRESULT XmlSerializeData::GetVariant(int32_t index, VARIANT* value) {
    if (!value) return E_POINTER;
    // On entry `vt` says which type the caller wants. It has to be saved first, because
    // VariantInit resets it to VT_EMPTY; VariantInit frees nothing, so the caller must not pass a
    // variant that still owns something.
    const uint16_t type = value->vt;
    VariantInit(value);
    return AtBoundary([&] {
        const std::string text = Child(index).Text();
        if (type == (VT_ARRAY | VT_UI1)) {
            const std::vector<uint8_t> bytes = FromBase64(text);
            ArrayHolder array(VT_UI1, static_cast<uint32_t>(bytes.size()));
            std::ranges::copy(bytes, static_cast<uint8_t*>(array->data));
            // From here on the array belongs to the caller's variant.
            value->parray = array.Detach();
            value->vt = type;
            return S_OK;
        }
        VariantHolder source;
        // The type is set only after the text exists. Should NewText throw, `source` is not yet
        // marked as holding a string.
        source.bstrVal = NewText(ToUtf16(text));
        source.vt = VT_BSTR;
        return VariantChangeType(value, &source, 0, type);
    });
}

// Writing

XmlElement XmlSerializeData::Add(const char16_t* name) {
    // Entering the new element in the list as well makes it count for Find, GetCount and the Get
    // methods at once.
    children_.push_back(element_.Add(ToUtf8(ViewOrEmpty(name))));
    return children_.back();
}

HRESULT XmlSerializeData::AddText(const char16_t* name, std::string_view text) {
    return AtBoundary([&] {
        Add(name).PutText(std::string(text));
        return S_OK;
    });
}

HRESULT XmlSerializeData::AddString(const char16_t* name, const char16_t* value) {
    // The conversion to UTF-8 is an argument and so runs before AddText enters its own boundary.
    // The outer one catches what it throws. AddDouble does the same for its number text.
    return AtBoundary([&] { return AddText(name, ToUtf8(ViewOrEmpty(value))); });
}

HRESULT XmlSerializeData::AddBoolean(const char16_t* name, VARIANT_BOOL value) {
    // Any value but zero counts as true, not just VARIANT_TRUE, which is -1.
    return AddText(name, value ? "true" : "false");
}

// A double holds every 32-bit integer exactly, so the detour loses nothing.
HRESULT XmlSerializeData::AddInteger(const char16_t* name, int32_t value) { return AddDouble(name, value); }

HRESULT XmlSerializeData::AddDouble(const char16_t* name, double value) {
    return AtBoundary([&] { return AddText(name, XmlNumberText(value)); });
}

void XmlSerializeData::WriteObject(IUnknown* object) {
    const DepthLimit within;
    // The mark is all that is written for null; ReadObject recognises it and returns null again.
    if (!object) return element_.PutAttribute(element_.Qualify(kInstance, "xsi", "nil"), "true");
    const auto serializer = Query<IXMLSerialize>(object);
    if (!serializer) throw FailedCall{E_NOINTERFACE};
    Check(serializer->Serialize(this));
}

HRESULT XmlSerializeData::AddObject(const char16_t* name, IUnknown* object) {
    return AtBoundary([&] {
        // The child is told the document's namespace, not the type namespace of this element, so
        // that the form to write stays the same at all depths.
        Within(Add(name), documentNamespace_)->WriteObject(object);
        return S_OK;
    });
}

HRESULT XmlSerializeData::AddBinary(const char16_t* name, SAFEARRAY* bytes) {
    if (!bytes) return E_POINTER;
    // Elements of one byte make the element count equal to the length in bytes that is encoded.
    if (bytes->elementSize != 1) return E_INVALIDARG;
    return AtBoundary([&] {
        return AddText(name, ToBase64({static_cast<const uint8_t*>(bytes->data), bytes->elements}));
    });
}

// Options

HRESULT XmlSerializeData::PutProperty(const char16_t* name, VARIANT_BOOL value) {
    return AtBoundary([&] {
        properties_.emplace_back(ViewOrEmpty(name), value);  // the last one of a name counts
        return S_OK;
    });
}

HRESULT XmlSerializeData::GetProperty(const char16_t* name, VARIANT_BOOL* value) {
    if (!value) return E_POINTER;
    *value = VARIANT_FALSE;
    // Runs through to the end on purpose, since entries are appended and not replaced. With TRUE
    // and then FALSE put under one name, the result is FALSE.
    for (const auto& [known, put] : properties_) {
        if (known == ViewOrEmpty(name)) *value = put;
    }
    // A name that was never put is no error; it reads as VARIANT_FALSE.
    return S_OK;
}

// Objects tell themselves what they miss. This is for the values and types of elements.
static void PostWhyUnread(HRESULT result, const std::u16string& element) {
    if (result == REGDB_E_CLASSNOTREG) {
        PostWords((u"The type of the element " + element + u" is missing or unknown.").c_str());
    } else if (result == DISP_E_TYPEMISMATCH || result == DISP_E_OVERFLOW) {
        PostWords((u"The value of the element " + element + u" cannot be read.").c_str());
    }
}

extern "C" {

HRESULT WriteXml(IUnknown* object, const char16_t* name, const char16_t* documentNamespace, BSTR* text) {
    if (!text) return E_POINTER;
    *text = nullptr;
    return AtBoundary([&] {
        const XmlElement root = XmlElement::Create(ToUtf8(ViewOrEmpty(name)));
        // Only null asks for the default namespace; an empty string is kept as it is.
        const std::u16string ownNamespace = documentNamespace ? documentNamespace : kXmlNamespace;
        // The tree becomes text only after this call has succeeded, so a failure leaves the caller
        // with null and not with part of a document.
        ComPtr<XmlSerializeData>::Adopt(new XmlSerializeData(root, ownNamespace))->WriteObject(object);
        *text = NewText(ToUtf16(root.ToText()));
        return S_OK;
    });
}

HRESULT ReadXml(const char16_t* text, IUnknown** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    return AtBoundary([&] {
        const XmlElement root = XmlElement::Parse(ToUtf8(ViewOrEmpty(text)));
        if (!root) {
            PostWords(u"The text is no well-formed XML, or nested too deeply.");
            return E_INVALIDARG;
        }
        const std::u16string name = ToUtf16(root.LocalName());
        // It stands in for a type that the element does not name, unless it is a word of another vocabulary.
        const std::u16string vocabulary = ToUtf16(root.Namespace());
        // A namespace is known if turning it into a version and back gives the same text. So a
        // plain <Point> is read as a Point without a type attribute, while an element of a foreign
        // namespace has to name its type.
        const bool isOwn =
            vocabulary.empty() || NamespaceOfVersion(VersionOfNamespace(vocabulary.c_str())) == vocabulary;
        const auto data = ComPtr<XmlSerializeData>::Adopt(new XmlSerializeData(root, u""));
        // The failure is caught here, not by the outer boundary, so that the words can be posted
        // before the result is returned.
        const HRESULT result = AtBoundary([&] {
            *object = data->ReadObject(isOwn ? name.c_str() : u"").Detach();
            return S_OK;
        });
        // No child is noted when the root itself is at fault, for instance when its type is
        // unknown. Then the root's name is used.
        PostWhyUnread(result, data->UnreadableElement().empty() ? name : ToUtf16(data->UnreadableElement()));
        return result;
    });
}

}  // extern "C"

}  // namespace ZEPH
