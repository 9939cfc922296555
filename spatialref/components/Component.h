// What units, spheroids, datums, prime meridians, projections, parameters and systems of heights have in common: they
// answer their code, and import, copy, compare, save and load themselves, the same way in every class. How a class
// departs from that stands in its kTraits.

#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "platform/foundation/Persistence.h"
#include "platform/base/Text.h"
#include "platform/xml/XmlData.h"
#include "runtime/ClassTable.h"
#include "spatialref/components/Described.h"
#include "zeph/ClassIds.h"

namespace ZEPH {

// The ways in which callers put another definition into an object.
enum Replacing : uint8_t { kByText = 1, kByLoad = 2, kByAssign = 4, kByDefine = 8 };

struct ComponentTraits {
    uint32_t kinds;                                              // of its definitions: bits of projection::Kind
    uint32_t textSize = 6144;                                    // bytes that callers provide for a text
    Failure unreadableText = {E_FAIL, 0};                        // the text describes nothing of the kind
    GUID importer = IZEPHSpatialReference::Id;                   // the interface in whose name that is told
    uint8_t fixedWithinAnother = kByText | kByLoad | kByAssign;  // refused once another object has taken it in
    int32_t firstDocument = 0;                                   // older documents do not know the class
    XmlVersion firstXml = kXmlVersion92;
    HRESULT unequal = S_FALSE;  // what IsEqual answers for different ones
};

template <class Class, class... Interfaces>
using ComponentObject = Object<Class, Interfaces..., IClone, IPersistStream, IZEPHSpatialReference,
                               IZEPHSpatialReferenceGEN, IZEPHSpatialReferenceGEN2, ISpatialReferenceAuthority>;

template <class Class, class Value, class... Interfaces>
class Component : public Described<Class, Value, ComponentObject<Class, Interfaces...>> {
    using Base = Described<Class, Value, ComponentObject<Class, Interfaces...>>;

public:
    using typename Base::Definition;
    static constexpr int32_t kFromDefinition = -1;

    Component() = default;
    explicit Component(Definition definition, int32_t code = kFromDefinition) { Become(std::move(definition), code); }
    // A copy keeps the code under which the object was made, but not its labels.
    Component(const Component& other) : Component(other.definition_, other.code_) {}

    // ISpatialReferenceInfo

    HRESULT GetFactoryCode(int32_t* code) override {
        return Give(code, code_ == kFromDefinition ? Current().code : code_);
    }

    // IZEPHSpatialReference, IZEPHSpatialReferenceGEN, IZEPHSpatialReferenceGEN2

    HRESULT GetTextSize(uint32_t* bytes) override { return Give(bytes, Class::kTraits.textSize); }
    HRESULT ImportText(const char16_t* text, uint32_t* bytesRead) override {
        if (!text || !bytesRead) return E_POINTER;
        if (Self().Refuses(kByText)) return E_FAIL;
        return AtBoundary([&] {
            Definition read = Read(ImportedText(text));
            if (!read) return PostError(Class::kClass, Class::kTraits.importer, Class::kTraits.unreadableText);
            *bytesRead = BytesOf(text);
            Self().Become(std::move(read), kFromDefinition);
            return S_OK;
        });
    }

    // ISpatialReferenceAuthority

    HRESULT SetAuthority(const char16_t* name, int32_t code, const char16_t* version) override {
        if (!definition_) return PostError(Class::kClass, IXMLSerialize::Id, kNothingToName);
        return AtBoundary([&] {
            definition_ = this->WithChangedAuthority(name, code, version);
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
        if (equal) *equal = VARIANT_FALSE;
        if (!other) return E_POINTER;
        if (!Query<typename Class::Main>(other)) return S_FALSE;
        if (!equal) return E_POINTER;
        return AtBoundary([&] {
            const Definition theirs = DefinitionOf<Class>(other);
            const bool same = theirs == definition_ || Class::AreEqual(projection::ValueOf(theirs), Current());
            *equal = ToVariantBool(same);
            return same ? S_OK : Class::kTraits.unequal;
        });
    }

    // IPersistStream

    HRESULT Load(IStream* stream) override {
        if (!stream) return E_POINTER;
        if (Self().Refuses(kByLoad)) return E_FAIL;
        return AtBoundary([&] {
            const std::string text = ReadRecord(*stream, Class::kClass);
            Definition read = Read(text);
            if (!read && !text.empty()) return E_FAIL;  // an empty object has an empty text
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
    using Base::Current, Base::Self, Base::definition_, Base::labels_;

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

private:
    int32_t code_ = 0;
};

}  // namespace ZEPH
