#include "runtime/Object.h"

#include <cstring>

#include "platform/com/Give.h"
#include "runtime/LiveObjects.h"
#include "zeph/Library.h"

namespace ZEPH {

// Both answers below are objects of their own, made when asked for, so that no object carries memory for them. They
// belong to their owner all the same: it answers when they are asked for an interface, its identity included, or the
// object around it does.

namespace {

template <class Class, class I>
class TearOff : public I {
public:
    TearOff(Identity* owner, IUnknown* outer) : owner_(owner), identity_(outer ? outer : owner) {}

    HRESULT QueryInterface(const GUID& id, void** object) final { return identity_->QueryInterface(id, object); }
    uint32_t AddRef() final { return count_.fetch_add(1, std::memory_order_relaxed) + 1; }
    uint32_t Release() final {
        const uint32_t left = count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (left == 0) delete static_cast<Class*>(this);
        return left;
    }

protected:
    const ComPtr<Identity> owner_;

private:
    const ComPtr<IUnknown> identity_;
    std::atomic<uint32_t> count_{1};
};

class ErrorSupport final : public TearOff<ErrorSupport, ISupportErrorInfo> {
public:
    using TearOff::TearOff;

    HRESULT InterfaceSupportsErrorInfo(const GUID&) override { return S_OK; }
};

class ClassTeller final : public TearOff<ClassTeller, IClassID> {
public:
    using TearOff::TearOff;

    HRESULT GetClassID(GUID* classId) override { return Give(classId, owner_->Info().classId); }

    HRESULT GetProgID(BSTR* progId) override {
        if (!progId) return E_POINTER;
        *progId = nullptr;
        char16_t* text = nullptr;
        const HRESULT result = ProgIDFromCLSID(owner_->Info().classId, &text);
        if (Failed(result)) return result;
        const HRESULT given = GiveText(progId, text);
        CoTaskMemFree(text);
        return given;
    }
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
    liveObjects.Begin();
}

Identity::~Identity() { liveObjects.End(); }

HRESULT Identity::QueryInterface(const GUID& id, void** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    if (FirstHalf(id) == kOwnClassMark) {  // asked more often than any interface
        if (id != detail::OwnClassKey(operations_.info)) return E_NOINTERFACE;
        *object = object_;  // not counted, as Own says
        return S_OK;
    }
    const InterfaceSlot* const slot = Interfaces().SlotOf(id);
    if (!slot) return QueryCommonInterface(id, object);
    *object = slot->cast(object_);
    if (!*object) return operations_.info.withheld;
    outer_ ? outer_->AddRef() : AddRef();
    return S_OK;
}

// What every object answers, whatever its class.
HRESULT Identity::QueryCommonInterface(const GUID& id, void** object) {
    return AtBoundary([&] {
        if (id == IUnknown::Id) {
            AddRef();
            *object = static_cast<IUnknown*>(this);
        } else if (id == ISupportErrorInfo::Id && operations_.info.errorSource) {
            *object = static_cast<ISupportErrorInfo*>(new ErrorSupport(this, outer_));
        } else if (id == IClassID::Id) {
            *object = static_cast<IClassID*>(new ClassTeller(this, outer_));
        } else {
            return E_NOINTERFACE;
        }
        return S_OK;
    });
}

uint32_t Identity::Release() {
    const ClassOperations& operations = operations_;  // once the count is lower, another thread may end the object
    const uint32_t left = count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0) {
        // A reference taken and given back while it ends must not end it again.
        count_.store(1, std::memory_order_relaxed);
        operations.destroy(object_);
    } else if (left == 1 && operations.whenIdle) {
        operations.whenIdle();
    }
    return left;
}

}  // namespace ZEPH
