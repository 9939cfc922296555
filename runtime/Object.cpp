#include "runtime/Object.h"

#include <cstring>

#include "platform/com/PlainObject.h"
#include "runtime/LiveObjects.h"
#include "zeph/Automation.h"
#include "zeph/Library.h"

namespace ZEPH {

// Both answers below are objects of their own, made when asked for, so that no object carries
// memory for them.

namespace {

class ErrorSupport final : public PlainObject<ErrorSupport, ISupportErrorInfo> {
public:
    explicit ErrorSupport(Identity* owner) : owner_(owner) {}

    HRESULT InterfaceSupportsErrorInfo(const GUID&) override { return S_OK; }

private:
    ComPtr<Identity> owner_;
};

class ClassTeller final : public PlainObject<ClassTeller, IClassID> {
public:
    explicit ClassTeller(Identity* owner) : owner_(owner) {}

    HRESULT GetClassID(GUID* classId) override {
        if (!classId) return E_POINTER;
        *classId = owner_->Info().classId;
        return S_OK;
    }

    HRESULT GetProgID(BSTR* progId) override {
        if (!progId) return E_POINTER;
        *progId = nullptr;
        char16_t* text = nullptr;
        const HRESULT result = ProgIDFromCLSID(owner_->Info().classId, &text);
        if (Failed(result)) return result;
        *progId = SysAllocString(text);
        CoTaskMemFree(text);
        return *progId ? S_OK : E_OUTOFMEMORY;
    }

private:
    ComPtr<Identity> owner_;
};

// No interface can have an ID that begins like this: the other half is an address in this process.
constexpr uint64_t kOwnClassMark = 0xC1A55EED'0B1EC75Eull;

uint64_t FirstHalf(const GUID& id) {
    uint64_t half;
    std::memcpy(&half, &id, sizeof half);
    return half;
}

}  // namespace

GUID detail::OwnClassKey(const ClassInfo& info) {
    const ClassInfo* address = &info;
    GUID key;
    std::memcpy(&key, &kOwnClassMark, 8);
    std::memcpy(key.data4, &address, 8);
    return key;
}

Identity::Identity(const ClassOperations& operations, void* object) : operations_(operations), object_(object) {
    ++liveObjects;
}

Identity::~Identity() { --liveObjects; }

HRESULT Identity::QueryInterface(const GUID& id, void** object) {
    if (!object) return E_POINTER;
    if (void* found = operations_.interfaces.Find(object_, id)) {
        outer_ ? outer_->AddRef() : AddRef();
        *object = found;
        return S_OK;
    }
    *object = nullptr;
    if (FirstHalf(id) == kOwnClassMark) {
        if (!(id == detail::OwnClassKey(operations_.info))) return E_NOINTERFACE;
        *object = object_;   // not counted, as Own says
        return S_OK;
    }
    return AtBoundary([&] {
        if (id == IUnknown::Id) {
            AddRef();
            *object = static_cast<IUnknown*>(this);
        } else if (id == ISupportErrorInfo::Id && operations_.info.errorSource) {
            *object = static_cast<ISupportErrorInfo*>(new ErrorSupport(this));
        } else if (id == IClassID::Id) {
            *object = static_cast<IClassID*>(new ClassTeller(this));
        } else {
            return E_NOINTERFACE;
        }
        return S_OK;
    });
}

uint32_t Identity::Release() {
    const uint32_t left = count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0) {
        count_.store(1, std::memory_order_relaxed);   // a reference taken and given back while it ends must not end it again
        operations_.destroy(object_);
    } else if (left == 1 && operations_.whenIdle) {
        operations_.whenIdle();
    }
    return left;
}

}  // namespace ZEPH
