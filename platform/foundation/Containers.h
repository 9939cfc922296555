// The plain containers in which callers get and give lists of objects, numbers, texts and options.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/com/Boundary.h"
#include "platform/com/Give.h"
#include "platform/com/Holders.h"
#include "platform/com/PlainObject.h"
#include "zeph/ComPtr.h"
#include "zeph/Containers.h"
#include "zeph/Xml.h"

namespace ZEPH {

// What all of them are inside. An index outside of the list is refused with E_INVALIDARG.
template <class Class, class I, class Element, class... Others>
class PlainList : public PlainObject<Class, I, Others...> {
public:
    // Counts and indexes are int32_t for callers, while the vector uses size_t.
    HRESULT GetCount(int32_t* count) override { return Give(count, static_cast<int32_t>(elements_.size())); }

protected:
    // The sign is tested first, so that the cast sees no negative number. In an empty list no
    // index passes.
    bool Has(int32_t index) const { return index >= 0 && static_cast<size_t>(index) < elements_.size(); }

    // The index must be at most the size; this is not tested here, so callers check it first.
    // emplace builds the element from the value, such as a u16string from a view, and AtBoundary
    // catches an allocation that fails.
    template <class Value>
    HRESULT InsertAt(size_t index, const Value& value) {
        return AtBoundary([&] {
            elements_.emplace(elements_.begin() + index, value);
            return S_OK;
        });
    }
    template <class Value>
    HRESULT Append(const Value& value) {
        return InsertAt(elements_.size(), value);
    }

    std::vector<Element> elements_;
};

// Gives its objects one after another from a single cursor, which everyone holding the set shares.
// An object added during a walk goes to the end and is still reached, even after Next has answered
// S_FALSE.
class ObjectSet final : public PlainList<ObjectSet, IObjectSet, ComPtr<IUnknown>> {
public:
    HRESULT Add(IUnknown* object) override { return Append(object); }
    HRESULT Next(IUnknown** object) override;
    HRESULT Reset() override;

private:
    // The index of the object that Next gives; it never passes the size, as nothing is removed
    // from a set.
    int32_t next_ = 0;
};

class ObjectArray final : public PlainList<ObjectArray, IObjectArray, ComPtr<IUnknown>> {
public:
    HRESULT GetElement(int32_t index, IUnknown** object) override;
    HRESULT Add(IUnknown* object) override { return Append(object); }
    HRESULT Remove(int32_t index) override;
};

// Numbers have an XML form: <Double>1.5</Double>, one element for each.
template <class Class, class I, class Number>
class NumberList : public PlainList<Class, I, Number, IXMLSerialize> {
public:
    HRESULT GetElement(int32_t index, Number* value) override {
        if (!value) return E_POINTER;
        // The list is reached through this-> because its base depends on the template's
        // parameters, and plain names would not be looked up there.
        return this->Has(index) ? Give(value, this->elements_[index]) : E_INVALIDARG;
    }
    HRESULT Add(Number value) override { return this->Append(value); }

    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
};

class DoubleArray final : public NumberList<DoubleArray, IDoubleArray, double> {
public:
    // Accepts the index just behind the last number as well.
    HRESULT Insert(int32_t index, double value) override;
};

class IntegerList final : public NumberList<IntegerList, IIntegerList, int32_t> {};

class StringList final : public PlainList<StringList, IStringList, std::u16string> {
public:
    HRESULT GetElement(int32_t index, BSTR* text) override;
    // Keeps a copy of the text, so the caller's may end after the call.
    HRESULT Add(const char16_t* text) override;
};

struct NamedOption {
    std::u16string name;
    // Never null: SetProperty adds an option only together with a value. Being held by pointer,
    // the value stays where it is when the vector moves its elements.
    std::unique_ptr<VariantHolder> value;
};

// Names are compared without regard to case, and keep the order in which they came.
class OptionSet final : public PlainList<OptionSet, IOptionSet, NamedOption> {
public:
    HRESULT GetNameAt(int32_t index, BSTR* name) override;
    HRESULT GetProperty(const char16_t* name, VARIANT* value) override;
    HRESULT SetProperty(const char16_t* name, const VARIANT* value) override;

private:
    // Null if no option has the name; otherwise the first match, which is the sole one because
    // SetProperty looks here before it adds.
    NamedOption* Find(std::u16string_view name);
};

}  // namespace ZEPH
