#include "platform/foundation/Containers.h"

#include <algorithm>

#include "platform/foundation/Text.h"

namespace ZEPH {

namespace {

template <class T>
HRESULT GiveCount(const std::vector<T>& elements, int32_t* count) {
    if (!count) return E_POINTER;
    *count = static_cast<int32_t>(elements.size());
    return S_OK;
}

template <class T>
bool Has(const std::vector<T>& elements, int32_t index) {
    return index >= 0 && static_cast<size_t>(index) < elements.size();
}

template <class T, class Element>
HRESULT Append(std::vector<T>& elements, Element&& element) {
    return AtBoundary([&] {
        elements.emplace_back(std::forward<Element>(element));
        return S_OK;
    });
}

}  // namespace

// ObjectSet

HRESULT ObjectSet::Add(IUnknown* object) { return Append(objects_, object); }
HRESULT ObjectSet::GetCount(int32_t* count) { return GiveCount(objects_, count); }

HRESULT ObjectSet::Next(IUnknown** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    if (next_ >= objects_.size()) return S_FALSE;
    *object = ComPtr(objects_[next_++]).Detach();
    return S_OK;
}

HRESULT ObjectSet::Reset() {
    next_ = 0;
    return S_OK;
}

// ObjectArray

HRESULT ObjectArray::GetCount(int32_t* count) { return GiveCount(objects_, count); }
HRESULT ObjectArray::Add(IUnknown* object) { return Append(objects_, object); }

HRESULT ObjectArray::GetElement(int32_t index, IUnknown** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    if (!Has(objects_, index)) return E_INVALIDARG;
    *object = ComPtr(objects_[static_cast<size_t>(index)]).Detach();
    return S_OK;
}

HRESULT ObjectArray::Remove(int32_t index) {
    if (!Has(objects_, index)) return E_INVALIDARG;
    objects_.erase(objects_.begin() + index);
    return S_OK;
}

// DoubleArray

HRESULT DoubleArray::GetCount(int32_t* count) { return GiveCount(values_, count); }
HRESULT DoubleArray::Add(double value) { return Append(values_, value); }

HRESULT DoubleArray::GetElement(int32_t index, double* value) {
    if (!value) return E_POINTER;
    if (!Has(values_, index)) return E_INVALIDARG;
    *value = values_[static_cast<size_t>(index)];
    return S_OK;
}

HRESULT DoubleArray::Insert(int32_t index, double value) {
    if (index < 0 || static_cast<size_t>(index) > values_.size()) return E_INVALIDARG;
    return AtBoundary([&] {
        values_.insert(values_.begin() + index, value);
        return S_OK;
    });
}

// OptionSet

const OptionSet::Option* OptionSet::Find(std::u16string_view name) const {
    const auto found = std::ranges::find_if(
        options_, [&](const Option& option) { return EqualNoCase(std::u16string_view(option.name), name); });
    return found == options_.end() ? nullptr : &*found;
}

HRESULT OptionSet::GetCount(int32_t* count) { return GiveCount(options_, count); }

HRESULT OptionSet::GetNameAt(int32_t index, BSTR* name) {
    if (!name) return E_POINTER;
    *name = nullptr;
    if (!Has(options_, index)) return E_INVALIDARG;
    return AtBoundary([&] {
        *name = NewText(options_[static_cast<size_t>(index)].name);
        return S_OK;
    });
}

HRESULT OptionSet::GetProperty(const char16_t* name, VARIANT* value) {
    if (!name || !value) return E_POINTER;
    VariantInit(value);
    const Option* option = Find(name);
    return option ? VariantCopy(value, option->value.get()) : E_INVALIDARG;
}

HRESULT OptionSet::SetProperty(const char16_t* name, const VARIANT* value) {
    if (!name || !value) return E_POINTER;
    return AtBoundary([&] {
        auto copy = std::make_unique<VariantHolder>();
        Check(VariantCopy(copy.get(), value));
        if (const Option* option = Find(name)) {
            options_[static_cast<size_t>(option - options_.data())].value = std::move(copy);
        } else {
            options_.push_back({name, std::move(copy)});
        }
        return S_OK;
    });
}

}  // namespace ZEPH
