// The lists that carry geometries, transformations and relation pairs through XML and streams. One template holds all
// that they have in common; XmlArrays.cpp lists the classes.

#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "platform/xml/XmlData.h"
#include "platform/xml/XmlNames.h"
#include "runtime/Answers.h"
#include "runtime/CloneByPersistence.h"
#include "runtime/Object.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

struct ArrayKind {
    GUID classId;
    const char16_t* element;  // the type name of an element; a list's own is "ArrayOf" and this
    int32_t minimumVersion;   // the oldest document that can hold the list
};

// The list itself. `T` is what callers pass, `Stored` what the list keeps; the class supplies
//
//     void WriteElement(IXMLSerializeData&, const Stored&);    Stored ReadElement(IXMLSerializeData&, int32_t index);
//     void SaveElement(IStream&, const Stored&, bool);         Stored LoadElement(IStream&);
//     void WriteElement(IUnknown* context, IJSONArrayTarget&, const Stored&);
//     Stored ReadElement(IUnknown* context, IJSONArraySource&, int32_t index);
template <class Class, const ArrayKind& kKind, class T, class Stored, class... Interfaces>
class XmlArray : public CloneByPersistence<Object<Class, Interfaces..., IPersistStream, IClone, IXMLSerialize,
                                                  IDocumentVersionSupport, IXMLVersionSupport, IJSONArraySerialize>> {
public:
    static constexpr ClassInfo kClass{.classId = kKind.classId, .name = kKind.element, .withheld = E_NOTIMPL};

    HRESULT Count(int32_t* count) override { return Give(count, static_cast<int32_t>(elements_.size())); }

    HRESULT Element(int32_t index, T* element) override {
        if (!element) return E_POINTER;
        *element = {};
        return Has(index) ? Give(element, Class::HandOut(elements_[index])) : E_INVALIDARG;
    }

    HRESULT Remove(int32_t index) override {
        if (!Has(index)) return E_INVALIDARG;
        elements_.erase(elements_.begin() + index);
        modified_ = true;
        return S_OK;
    }

    HRESULT RemoveAll() override {
        elements_.clear();
        modified_ = true;
        return S_OK;
    }

    HRESULT Add(T element) override { return Insert(-1, element); }

    HRESULT Insert(int32_t index, T element) override {
        const auto count = static_cast<int32_t>(elements_.size());
        if (index < -1 || index > count) return E_INVALIDARG;
        return AtBoundary([&] {
            elements_.insert(elements_.begin() + (index == -1 ? count : index), Stored(element));
            modified_ = true;
            return S_OK;
        });
    }

    // IXMLSerialize

    HRESULT Serialize(IXMLSerializeData* data) override {
        if (!data) return E_POINTER;
        return AtBoundary([&] {
            Check(data->PutTypeName((u"ArrayOf" + std::u16string(kKind.element)).c_str()));
            Check(data->PutTypeNamespace(kXmlNamespace));
            for (const Stored& element : elements_) Self().WriteElement(*data, element);
            return S_OK;
        });
    }

    HRESULT Deserialize(IXMLSerializeData* data) override {
        if (!data) return E_POINTER;
        return AtBoundary([&] {
            int32_t count = 0;
            Check(data->GetCount(&count));
            Replace(count, [&](int32_t i) { return Self().ReadElement(*data, i); });
            return S_OK;
        });
    }

    // IPersistStream: version, count, elements

    HRESULT GetClassID(GUID* classId) override { return Give(classId, kKind.classId); }
    HRESULT IsDirty() override { return modified_ ? S_OK : S_FALSE; }

    HRESULT Load(IStream* stream) override {
        if (!stream) return E_POINTER;
        return AtBoundary([&] {
            if (Read<int16_t>(*stream) > kStreamVersion) return E_FAIL;
            const auto count = Read<int32_t>(*stream);
            if (count < 0) return E_FAIL;
            Replace(count, [&](int32_t) { return Self().LoadElement(*stream); });
            modified_ = false;
            return S_OK;
        });
    }

    HRESULT Save(IStream* stream, int32_t clearDirty) override {
        return SaveWhole(stream, [&] {
            Write(*stream, kStreamVersion);
            Write(*stream, static_cast<int32_t>(elements_.size()));
            for (const Stored& element : elements_) Self().SaveElement(*stream, element, clearDirty);
            return S_OK;
        });
    }

    HRESULT GetSizeMax(uint64_t*) override { return E_NOTIMPL; }

    // IJSONArraySerialize

    HRESULT WriteJson(IUnknown* context, IJSONArrayTarget* target) override {
        if (!target) return E_POINTER;
        return AtBoundary([&] {
            for (const Stored& element : elements_) Self().WriteElement(context, *target, element);
            return S_OK;
        });
    }

    HRESULT ReadJson(IUnknown* context, IJSONArraySource* source) override {
        if (!source) return E_POINTER;
        return AtBoundary([&] {
            int32_t count = 0;
            Check(source->GetCount(&count));
            Replace(count, [&](int32_t i) { return Self().ReadElement(context, *source, i); });
            return S_OK;
        });
    }

    // IDocumentVersionSupport and IXMLVersionSupport

    HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) override {
        return Give(isSupported, ToVariantBool(documentVersion >= kKind.minimumVersion));
    }
    HRESULT ConvertToSupportedObject(int32_t, IUnknown** object) override { return Give(object, nullptr); }
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override {
        return GiveText(xmlNamespace, NamespaceOfVersion(kKind.minimumVersion));
    }

protected:
    static constexpr int16_t kStreamVersion = 1;

    Class& Self() { return static_cast<Class&>(*this); }
    bool Has(int32_t index) const { return index >= 0 && static_cast<size_t>(index) < elements_.size(); }

    // Memory grows as elements arrive, whatever count the source has told. Those before a failure stay.
    template <class ReadOne>
    void Replace(int32_t count, ReadOne readOne) {
        RemoveAll();
        for (int32_t i = 0; i < count; ++i) elements_.push_back(readOne(i));
    }

    std::vector<Stored> elements_;
    bool modified_ = false;
};

}  // namespace ZEPH
