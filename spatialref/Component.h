// What units, spheroids, datums, prime meridians, projections, parameters and systems of heights have in common. Each
// object holds one shared, immutable definition; it answers that one's name, code, authority and text, and copies,
// compares, saves and loads itself, the same way in every class. How a class departs from that stands in its kTraits.

#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/foundation/Persistence.h"
#include "platform/foundation/Text.h"
#include "platform/foundation/XmlData.h"
#include "platform/projection/Definitions.h"
#include "runtime/ClassTable.h"
#include "spatialref/Arguments.h"
#include "zeph/ClassIds.h"
#include "zeph/Geometry.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// The ways in which callers put another definition into an object.
enum Replacing : uint8_t { kByText = 1, kByLoad = 2, kByAssign = 4, kByDefine = 8 };

struct ComponentTraits {
    uint32_t kinds;                            // of its definitions: bits of projection::Kind
    uint32_t textSize = 6144;                  // bytes that callers provide for a text
    Failure unreadableText = {E_FAIL, 0};      // the text describes nothing of the kind
    uint8_t fixedWithinAnother = kByText | kByLoad | kByAssign;   // refused once another object has taken it in
    int32_t firstDocument = 0;                 // older documents do not know the class
    XmlVersion firstXml = kXmlVersion92;
    HRESULT unequal = S_FALSE;                 // what IsEqual answers for different ones
};

inline constexpr Failure kUndefinable{SPATIALREF_E_UNDEFINED, 211};
inline constexpr Failure kNothingToName{SPATIALREF_E_EMPTY, 313};

// Texts that callers attach to an object, beside its definition.
struct Labels {
    using Text = std::optional<std::u16string>;
    Text alias, abbreviation, remarks, usage;

    // Null texts keep what is there.
    Labels With(const char16_t* newAlias, const char16_t* newAbbreviation, const char16_t* newRemarks) const;

    // Missing texts are empty.
    static Labels AllOf(const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks,
                        const char16_t* usage);

    size_t Bytes() const;   // in memory, each text with its end

    friend bool operator==(const Labels&, const Labels&) = default;
};
HRESULT GiveLabel(BSTR* text, const Labels::Text& label);   // null when there is none

// The name of a new definition: the given one, else the present one; `fallback` in place of a blank one.
std::string ChooseName(const char16_t* given, const std::string& present, std::string_view fallback);

// E_FAIL for a text that is too long to be read again.
std::string DefinitionText(const projection::Definition& definition, projection::TextForm form);

// What an object of whatever origin writes as its definition; empty when it writes none.
std::string ExportedText(IUnknown* object);

// The stored form: a version, the length of the text, the text.
void WriteRecord(IStream& stream, const projection::Definition& definition, int32_t firstDocument);
std::string ReadRecord(IStream& stream, const ClassInfo& reader);

// An authority in which null texts and a code of 0 keep what is there.
projection::Authority ChangeAuthority(projection::Authority authority, const char16_t* name, int32_t code,
                                      const char16_t* version);

template <class Class, class Value, class... Interfaces>
class Component : public Object<Class, Interfaces..., IClone, IPersistStream, IZEPHSpatialReference,
                                IZEPHSpatialReferenceGEN, IZEPHSpatialReferenceGEN2, ISpatialReferenceAuthority> {
public:
    using Definition = std::shared_ptr<const Value>;
    static constexpr int32_t kFromDefinition = -1;

    Component() = default;
    explicit Component(Definition definition, int32_t code = kFromDefinition)
        : definition_(std::move(definition)), code_(code) {}
    // A copy keeps the code under which the object was made, but not its labels.
    Component(const Component& other) : Component(other.definition_, other.code_) {}

    // What the object is; null while nobody has defined it.
    const Definition& Held() const { return definition_; }

    // ISpatialReferenceInfo
    HRESULT GetName(BSTR* name) override {
        return GiveText(name, [&] { return std::string_view(Current().name); });
    }
    HRESULT GetAlias(BSTR* alias) override { return GiveLabel(alias, labels_.alias); }
    HRESULT GetAbbreviation(BSTR* abbreviation) override { return GiveLabel(abbreviation, labels_.abbreviation); }
    HRESULT GetRemarks(BSTR* remarks) override { return GiveLabel(remarks, labels_.remarks); }
    HRESULT GetFactoryCode(int32_t* code) override {
        if (code_ == kFromDefinition) code_ = Current().code;
        return Give(code, code_);
    }

    // IZEPHSpatialReference, IZEPHSpatialReferenceGEN, IZEPHSpatialReferenceGEN2
    HRESULT GetTextSize(uint32_t* bytes) override { return Give(bytes, Class::kTraits.textSize); }
    HRESULT ImportText(const char16_t* text, uint32_t* bytesRead) override {
        if (!text || !bytesRead) return E_POINTER;
        if (Self().Refuses(kByText)) return E_FAIL;
        return AtBoundary([&] {
            Definition read = Read(ToUtf8(text));
            if (!read) return PostError(Class::kClass, IZEPHSpatialReference::Id, Class::kTraits.unreadableText);
            *bytesRead = BytesOf(text);
            Self().Become(std::move(read), kFromDefinition);
            return S_OK;
        });
    }
    HRESULT ExportText(char16_t* buffer, uint32_t* bytesWritten) override {
        return ExportTo(buffer, bytesWritten, [&] { return DefinitionText(Current(), projection::TextForm::Plain); });
    }
    HRESULT ExportText(BSTR* text, uint32_t* bytesWritten) override {
        return ExportTo(text, bytesWritten, [&] { return DefinitionText(Current(), projection::TextForm::Plain); });
    }
    HRESULT ExportTextWithAuthority(BSTR* text, uint32_t* bytesWritten) override {
        return ExportTo(text, bytesWritten,
                        [&] { return DefinitionText(Current(), projection::TextForm::WithAuthority); });
    }

    // ISpatialReferenceAuthority
    HRESULT GetAuthorityName(BSTR* name) override {
        return GiveText(name, [&] { return AuthorityOf(Current()).name; });
    }
    HRESULT GetAuthorityVersion(BSTR* version) override {
        return GiveText(version, [&] { return AuthorityOf(Current()).version; });
    }
    HRESULT GetAuthorityCode(int32_t* code) override {
        return AtBoundary([&] { return Give(code, AuthorityOf(Current()).code); });
    }
    HRESULT SetAuthority(const char16_t* name, int32_t code, const char16_t* version) override {
        if (!definition_) return PostError(Class::kClass, IXMLSerialize::Id, kNothingToName);
        return AtBoundary([&] {
            definition_ = WithAuthority(*definition_, ChangeAuthority(AuthorityOf(*definition_), name, code, version));
            return S_OK;
        });
    }

    // IClone
    HRESULT Clone(IClone** copy) override {
        return GiveObject(copy, [&] { return Create<Class>(Self()); });
    }
    HRESULT Assign(IClone* source) override {
        if (!source) return E_POINTER;
        if (Self().Refuses(kByAssign)) return E_FAIL;
        return AtBoundary([&] {
            Definition theirs = DefinitionOf<Class>(source);
            if (!Query<typename Class::Main>(source) || (!theirs && !Own<Class>(source))) return E_FAIL;
            Self().Become(std::move(theirs), kFromDefinition);
            return S_OK;
        });
    }
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override {
        if (!other || !equal) return E_POINTER;
        *equal = VARIANT_FALSE;
        return AtBoundary([&] {
            if (!Query<typename Class::Main>(other)) return S_FALSE;
            const Definition theirs = DefinitionOf<Class>(other);
            const bool same = theirs == definition_ || Class::AreEqual(projection::ValueOf(theirs), Current());
            *equal = ToVariantBool(same);
            return same ? S_OK : Class::kTraits.unequal;
        });
    }
    HRESULT IsIdentical(IClone*, VARIANT_BOOL*) override { return E_NOTIMPL; }

    // IPersistStream
    HRESULT GetClassID(GUID* classId) override { return Give(classId, Class::kClass.classId); }
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(IStream* stream) override {
        if (!stream) return E_POINTER;
        if (Self().Refuses(kByLoad)) return E_FAIL;
        return AtBoundary([&] {
            const std::string text = ReadRecord(*stream, Class::kClass);
            Definition read = Read(text);
            if (!read && !text.empty()) return E_FAIL;   // an empty object has an empty text
            const int32_t code = CodeOfSame(read);
            Self().Become(std::move(read), code);
            return S_OK;
        });
    }
    HRESULT Save(IStream* stream, int32_t) override {
        if (!stream) return E_POINTER;
        return AtBoundary([&] {
            WriteRecord(*stream, Current(), Class::kTraits.firstDocument);
            return S_OK;
        });
    }
    HRESULT GetSizeMax(uint64_t* size) override { return Give(size, 3074); }

    // For classes that answer IDocumentVersionSupportGEN or IXMLVersionSupport.
    HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) {
        return Give(isSupported, ToVariantBool(documentVersion >= Class::kTraits.firstDocument));
    }
    HRESULT ConvertToSupportedObject(int32_t, IUnknown**) { return E_NOTIMPL; }
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) {
        return GiveText(xmlNamespace, [] { return std::u16string_view(NamespaceOfVersion(Class::kTraits.firstXml)); });
    }

    static Definition Read(std::string_view text) {
        Definition read = projection::FromText<Value>(text);
        return read && (read->kinds & Class::kTraits.kinds) ? read : nullptr;
    }

protected:
    const Value& Current() const { return projection::ValueOf(definition_); }

    // What a class does its own way, it declares again.
    bool Refuses(Replacing way) { return this->OwnIdentity().Outer() && (Class::kTraits.fixedWithinAnother & way); }
    static bool AreEqual(const Value& a, const Value& b) { return ToText(a) == ToText(b); }
    static bool IsSameThing(const Value& a, const Value& b) { return projection::Equal(a, b); }

    void Become(Definition definition, int32_t code) {
        definition_ = std::move(definition);
        code_ = code;
    }

    // The code under which an object was made stays with it as long as it is the same thing.
    int32_t CodeOfSame(const Definition& next) const {
        return code_ <= 0 || Class::IsSameThing(projection::ValueOf(next), Current()) ? code_ : kFromDefinition;
    }

    // The end of every Define.
    template <class Edit>
    HRESULT Redefine(Definition made, const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks) {
        if (!made || !(made->kinds & Class::kTraits.kinds)) return PostError(Class::kClass, Edit::Id, kUndefinable);
        Labels changed = labels_.With(alias, abbreviation, remarks);
        const int32_t code = CodeOfSame(made);
        Self().Become(std::move(made), code);
        labels_ = std::move(changed);
        return S_OK;
    }

    Labels labels_;

private:
    Class& Self() { return static_cast<Class&>(*this); }

    Definition definition_;
    int32_t code_ = 0;
};

// The definition behind an interface. An object of other origin gives it by its text.
template <class Class, class I>
typename Class::Definition DefinitionOf(I* object) {
    if (!object) return nullptr;
    if (const Class* own = Own<Class>(object)) return own->Held();
    return Class::Read(ExportedText(object));
}

}  // namespace ZEPH
