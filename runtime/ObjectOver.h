// For component classes that share a plain base class, which derives from their interfaces and implements them:
//
//     class Path final : public ObjectOver<Path, PathBase, IPath, ICurve3D, ...> {
//
// The interfaces listed are those that the class answers to.

#pragma once

#include "runtime/Object.h"

namespace ZEPH {

template <class Class, class Base, class... Interfaces>
class ObjectOver : public Base {
public:
    HRESULT QueryInterface(const GUID& id, void** object) final {
        return identity_.Outer() ? identity_.Outer()->QueryInterface(id, object) : identity_.QueryInterface(id, object);
    }
    uint32_t AddRef() final { return identity_.Outer() ? identity_.Outer()->AddRef() : identity_.AddRef(); }
    uint32_t Release() final { return identity_.Outer() ? identity_.Outer()->Release() : identity_.Release(); }

    Identity& OwnIdentity() { return identity_; }

protected:
    template <class... Arguments>
    explicit ObjectOver(Arguments&&... arguments)
        : Base(std::forward<Arguments>(arguments)...), identity_(kOperations, static_cast<Class*>(this)) {}
    ~ObjectOver() = default;

private:
    static void Destroy(void* object) { delete static_cast<Class*>(object); }

    static const ClassOperations kOperations;

    Identity identity_;
};

template <class Class, class Base, class... Interfaces>
constinit const ClassOperations ObjectOver<Class, Base, Interfaces...>::kOperations{
    Class::kClass, kInterfaces<Class, Interfaces...>, Destroy, nullptr};

}  // namespace ZEPH
