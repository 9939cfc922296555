/*
 * Implements the lists that are too long for the header, on top of PlainList, which holds the
 * elements and checks indexes. Getters clear the caller's output before they look at the index, so
 * a refused call leaves nothing to release. Calls that can throw run inside AtBoundary. Number
 * lists also turn into XML data and back, with small overloads choosing the call for each number
 * type.
 */
#include "platform/foundation/Containers.h"

#include "platform/com/ValueTypes.h"
#include "platform/base/Text.h"
#include "platform/xml/XmlNames.h"

namespace ZEPH {

// ObjectSet

HRESULT ObjectSet::Next(IUnknown** object) {
    // The end of the set is no error: it gives S_FALSE and a null object. The temporary ComPtr
    // takes a reference of its own, and Detach hands it to the caller.
    if (!object) return E_POINTER;
    *object = nullptr;
    return Has(next_) ? Give(object, ComPtr(elements_[next_++]).Detach()) : S_FALSE;
}

HRESULT ObjectSet::Reset() {
    next_ = 0;
    return S_OK;
}

// ObjectArray

HRESULT ObjectArray::GetElement(int32_t index, IUnknown** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    return Has(index) ? Give(object, ComPtr(elements_[index]).Detach()) : E_INVALIDARG;
}

// Later elements move down by one, so a loop that removes several should run from the end.
HRESULT ObjectArray::Remove(int32_t index) {
    if (!Has(index)) return E_INVALIDARG;
    elements_.erase(elements_.begin() + index);
    return S_OK;
}

// DoubleArray and IntegerList

static HRESULT AddNumber(IXMLSerializeData& data, double value) { return data.AddDouble(u"Double", value); }
// These overloads let the templates below be written once; the type of the number selects the call
// and its element name.
static HRESULT AddNumber(IXMLSerializeData& data, int32_t value) { return data.AddInteger(u"Integer", value); }
static HRESULT GetNumber(IXMLSerializeData& data, int32_t index, double& value) {
    return data.GetDouble(index, &value);
}
static HRESULT GetNumber(IXMLSerializeData& data, int32_t index, int32_t& value) {
    return data.GetInteger(index, &value);
}

template <class Class, class I, class Number>
HRESULT NumberList<Class, I, Number>::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        Check(data->PutTypeName(std::is_same_v<Number, double> ? u"ArrayOfDouble" : u"ArrayOfInteger"));
        Check(data->PutTypeNamespace(kXmlNamespace));
        for (const Number number : this->elements_) Check(AddNumber(*data, number));
        return S_OK;
    });
}

template <class Class, class I, class Number>
HRESULT NumberList<Class, I, Number>::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        int32_t count = 0;
        Check(data->GetCount(&count));
        // Collected apart and moved in at the end, so a failure halfway leaves the list as it was.
        // A count of zero gives an empty list.
        std::vector<Number> numbers;
        // emplace_back adds a zero and returns a reference to it, which GetNumber fills.
        for (int32_t i = 0; i < count; ++i) Check(GetNumber(*data, i, numbers.emplace_back()));
        this->elements_ = std::move(numbers);
        return S_OK;
    });
}

// The template's XML methods are defined here and not in the header, so both lists must be
// instantiated here for other files to link.
template class NumberList<DoubleArray, IDoubleArray, double>;
template class NumberList<IntegerList, IIntegerList, int32_t>;

HRESULT DoubleArray::Insert(int32_t index, double value) {
    // Has would be too strict, as an index equal to the size appends: with 2 numbers, 0, 1 and 2
    // are accepted.
    return index >= 0 && static_cast<size_t>(index) <= elements_.size() ? InsertAt(index, value) : E_INVALIDARG;
}

// StringList

HRESULT StringList::GetElement(int32_t index, BSTR* text) {
    if (!text) return E_POINTER;
    *text = nullptr;
    return Has(index) ? GiveText(text, elements_[index]) : E_INVALIDARG;
}

HRESULT StringList::Add(const char16_t* text) { return Append(ViewOrEmpty(text)); }

// OptionSet

NamedOption* OptionSet::Find(std::u16string_view name) {
    // The pointer given back leads into the vector and holds only until an option is added.
    for (NamedOption& option : elements_) {
        if (EqualNoCase(std::u16string_view(option.name), name)) return &option;
    }
    return nullptr;
}

HRESULT OptionSet::GetNameAt(int32_t index, BSTR* name) {
    if (!name) return E_POINTER;
    *name = nullptr;
    return Has(index) ? GiveText(name, elements_[index].name) : E_INVALIDARG;
}

HRESULT OptionSet::GetProperty(const char16_t* name, VARIANT* value) {
    if (!name || !value) return E_POINTER;
    // Initialized without being cleared, so whatever the caller left there is not released. For an
    // unknown name it stays empty.
    VariantInit(value);
    const NamedOption* const option = Find(name);
    return option ? VariantCopy(value, option->value.get()) : E_INVALIDARG;
}

HRESULT OptionSet::SetProperty(const char16_t* name, const VARIANT* value) {
    if (!name || !value) return E_POINTER;
    return AtBoundary([&] {
        auto copy = std::make_unique<VariantHolder>();
        const VARIANT itself = Dereferenced(*value);  // what lies behind an address may end with the call
        // Copied before the set is touched, so a value that cannot be copied changes nothing.
        Check(VariantCopy(copy.get(), &itself));
        // A known option keeps its place and its first spelling; only its value is exchanged.
        if (NamedOption* const option = Find(name)) option->value = std::move(copy);
        else elements_.push_back({name, std::move(copy)});
        return S_OK;
    });
}

}  // namespace ZEPH
