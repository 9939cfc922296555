// What every object with a definition tells of itself, be it a coordinate system or one of its parts: name, labels,
// texts and authority. The definition is shared and immutable; a change puts another one in its place.

#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "projection/definitions/Definitions.h"
#include "runtime/Object.h"
#include "spatialref/components/Arguments.h"
#include "zeph/Geometry.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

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
    static Labels AllEmpty() { return {u"", u"", u"", u""}; }

    size_t Bytes() const;  // in memory, each text with its end

    friend bool operator==(const Labels&, const Labels&) = default;
};
HRESULT GiveLabel(BSTR* text, const Labels::Text& label);  // null when there is none

// The name of a new definition: the given one, else the present one; `fallback` in place of a blank one.
std::string ChooseName(const char16_t* given, const std::string& present, std::string_view fallback);

// An authority in which null texts and a code of 0 keep what is there.
projection::Authority ChangeAuthority(projection::Authority authority, const char16_t* name, int32_t code,
                                      const char16_t* version);

// E_FAIL for a text that is too long to be read again.
std::string DefinitionText(const projection::Definition& definition, projection::TextForm form);

// What an object of whatever origin writes as its definition; empty when it writes none.
std::string ExportedText(IUnknown* object);

// A text that an object is to import; empty when it is longer than any that an object exports.
std::string ImportedText(const char16_t* text);

// WKT within a stream: its length, then its bytes.
void WriteDefinitionText(IStream& stream, std::string_view text);
std::string ReadDefinitionText(IStream& stream);

// The whole stored form of what has nothing but a definition: a version and the text. Documents older than the first
// that knows the class get the version -1.
void WriteRecord(IStream& stream, const projection::Definition& definition, int32_t firstDocument);
std::string ReadRecord(IStream& stream, const ClassInfo& reader);

template <class Class, class Value, class Base>
class Described : public Base {
public:
    using Definition = std::shared_ptr<const Value>;

    // What the object is; null while nobody has defined it.
    const Definition& Held() const { return definition_; }

    // A class whose text holds more declares this again.
    std::string Text(projection::TextForm form) const { return DefinitionText(Current(), form); }

    // ISpatialReferenceInfo

    HRESULT GetName(BSTR* name) override {
        return GiveText(name, [&] { return std::string_view(Current().name); });
    }
    HRESULT GetAlias(BSTR* alias) override { return GiveLabel(alias, labels_.alias); }
    HRESULT GetAbbreviation(BSTR* abbreviation) override { return GiveLabel(abbreviation, labels_.abbreviation); }
    HRESULT GetRemarks(BSTR* remarks) override { return GiveLabel(remarks, labels_.remarks); }

    // IZEPHSpatialReference, IZEPHSpatialReferenceGEN, IZEPHSpatialReferenceGEN2

    HRESULT ExportText(char16_t* buffer, uint32_t* bytesWritten) override {
        return ExportTo(buffer, bytesWritten, [&] { return Self().Text(projection::TextForm::Plain); });
    }
    HRESULT ExportText(BSTR* text, uint32_t* bytesWritten) override {
        return ExportTo(text, bytesWritten, [&] { return Self().Text(projection::TextForm::Plain); });
    }
    HRESULT ExportTextWithAuthority(BSTR* text, uint32_t* bytesWritten) override {
        return ExportTo(text, bytesWritten, [&] { return Self().Text(projection::TextForm::WithAuthority); });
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

    // IClone, IPersistStream

    HRESULT IsIdentical(IClone*, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetClassID(GUID* classId) override { return Give(classId, Class::kClass.classId); }
    HRESULT IsDirty() override { return S_OK; }

protected:
    Class& Self() { return static_cast<Class&>(*this); }
    const Class& Self() const { return static_cast<const Class&>(*this); }

    const Value& Current() const { return projection::ValueOf(definition_); }

    Definition WithChangedAuthority(const char16_t* name, int32_t code, const char16_t* version) const {
        return WithAuthority(Current(), ChangeAuthority(AuthorityOf(Current()), name, code, version));
    }

    // For the methods by which the library itself reaches the definition.
    HRESULT LendDefinition(const void** definition) const {
        return Give(definition, static_cast<const projection::Definition*>(definition_.get()));
    }

    Definition definition_;
    Labels labels_;
};

// The definition behind an interface. An object of other origin gives it by its text.
template <class Class, class I>
typename Class::Definition DefinitionOf(I* object) {
    if (!object) return nullptr;
    if (const Class* own = Own<Class>(object)) return own->Held();
    return Class::Read(ExportedText(object));
}

}  // namespace ZEPH
