// The smallest object: a reference count and interfaces. For the platform's own objects, which
// no other object takes into itself and which belong to no class table.

#pragma once

#include <atomic>

#include "platform/com/InterfaceTable.h"

namespace ZEPH {

template <class Class, class... Interfaces>
class PlainObject : public Interfaces... {
public:
    HRESULT QueryInterface(const GUID& id, void** object) final {
        if (!object) return E_POINTER;
        *object = id == IUnknown::Id ? AsUnknown<Interfaces...>()
                                     : kInterfaces<Class, Interfaces...>.Find(static_cast<Class*>(this), id);
        if (!*object) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }

    uint32_t AddRef() final { return count_.fetch_add(1, std::memory_order_relaxed) + 1; }

    uint32_t Release() final {
        const uint32_t left = count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (left == 0) delete static_cast<Class*>(this);
        return left;
    }

private:
    template <class First, class...>
    void* AsUnknown() {
        return static_cast<IUnknown*>(static_cast<First*>(this));
    }

    std::atomic<uint32_t> count_{1};
};

}  // namespace ZEPH
