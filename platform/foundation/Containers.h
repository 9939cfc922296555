// The plain containers in which callers get and give lists of objects, numbers and options.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/com/Boundary.h"
#include "platform/com/Holders.h"
#include "platform/com/PlainObject.h"
#include "zeph/ComPtr.h"
#include "zeph/Containers.h"

namespace ZEPH {

class ObjectSet final : public PlainObject<ObjectSet, IObjectSet> {
public:
    HRESULT Add(IUnknown* object) override;
    HRESULT GetCount(int32_t* count) override;
    HRESULT Next(IUnknown** object) override;
    HRESULT Reset() override;

private:
    std::vector<ComPtr<IUnknown>> objects_;
    size_t next_ = 0;
};

// An index outside of an array is refused with E_INVALIDARG.
class ObjectArray final : public PlainObject<ObjectArray, IObjectArray> {
public:
    HRESULT GetCount(int32_t* count) override;
    HRESULT GetElement(int32_t index, IUnknown** object) override;
    HRESULT Add(IUnknown* object) override;
    HRESULT Remove(int32_t index) override;

private:
    std::vector<ComPtr<IUnknown>> objects_;
};

class DoubleArray final : public PlainObject<DoubleArray, IDoubleArray> {
public:
    HRESULT GetCount(int32_t* count) override;
    HRESULT GetElement(int32_t index, double* value) override;
    HRESULT Add(double value) override;
    HRESULT Insert(int32_t index, double value) override;

private:
    std::vector<double> values_;
};

// Names are compared without regard to case, and keep the order in which they came.
class OptionSet final : public PlainObject<OptionSet, IOptionSet> {
public:
    HRESULT GetCount(int32_t* count) override;
    HRESULT GetNameAt(int32_t index, BSTR* name) override;
    HRESULT GetProperty(const char16_t* name, VARIANT* value) override;
    HRESULT SetProperty(const char16_t* name, const VARIANT* value) override;

private:
    struct Option {
        std::u16string name;
        std::unique_ptr<VariantHolder> value;
    };
    const Option* Find(std::u16string_view name) const;

    std::vector<Option> options_;
};

}  // namespace ZEPH
