// How a program reaches the library's classes.

#pragma once

#include "zeph/ComPtr.h"
#include "zeph/Types.h"

namespace ZEPH {

struct IClassFactory : Interface<IClassFactory> {
    static constexpr GUID Id = Uuid("00000001-0000-0000-C000-000000000046");

    virtual HRESULT CreateInstance(IUnknown* outer, const GUID& id, void** object) = 0;
    virtual HRESULT LockServer(int32_t lock) = 0;
};

// Every object tells its class.
struct IClassID : Interface<IClassID> {
    static constexpr GUID Id = Uuid("9F9650F1-5F49-4041-BA0F-D10BAFF1D7BC");

    virtual HRESULT GetClassID(GUID* classId) = 0;
    virtual HRESULT GetProgID(BSTR* progId) = 0;
};

// Answered by the factories of classes of which every thread has one object.
struct ISingleton : Interface<ISingleton> {
    static constexpr GUID Id = Uuid("932AB930-A190-11D1-8467-0000F875B9C6");

    // Lets the calling thread's object go when nobody else holds it.
    virtual HRESULT ReleaseThreadInstance() = 0;
};

extern "C" {
// The class table: a factory by class ID, and whether any object is still alive (S_FALSE) or none (S_OK).
ZEPH_API HRESULT DllGetClassObject(const GUID& classId, const GUID& id, void** factory);
ZEPH_API HRESULT DllCanUnloadNow();

// An object in one call. `outer` is null unless another object takes the new one into itself.
ZEPH_API HRESULT CoCreateInstance(const GUID& classId, IUnknown* outer, const GUID& id, void** object);
ZEPH_API HRESULT CLSIDFromProgID(const char16_t* progId, GUID* classId);
ZEPH_API HRESULT ProgIDFromCLSID(const GUID& classId, char16_t** progId);  // released with CoTaskMemFree
}

// auto vector = CreateObject<IVector3D>(CLSID_Vector3D);
template <class I>
ComPtr<I> CreateObject(const GUID& classId) {
    void* object = nullptr;
    if (Failed(CoCreateInstance(classId, nullptr, I::Id, &object))) return nullptr;
    return ComPtr<I>::Adopt(static_cast<I*>(object));
}

}  // namespace ZEPH
