// The base of every component class: reference count, aggregation, interfaces, error identity.
//
//     class Sphere final : public Object<Sphere, ISphere, IClone> {
//     public:
//         static constexpr ClassInfo kClass{CLSID_Sphere, u"Sphere", u"\"zeph.Sphere\""};
//         ...
//     };
//
// and in the class's source file, if programs can create it:
//
//     const ClassRow kSphereClass = RowOf<Sphere>();

#pragma once

#include <atomic>

#include "platform/com/Boundary.h"
#include "platform/com/InterfaceTable.h"
#include "runtime/ErrorReporter.h"
#include "runtime/Failures.h"
#include "zeph/ComPtr.h"
#include "zeph/Types.h"

namespace ZEPH {

struct ClassOperations {
    const ClassInfo& info;
    const InterfaceLookup& interfaces;
    void (*destroy)(void* object);
    void (*whenIdle)();  // for objects that a thread keeps for its callers: called when it alone holds the object
};

// The object's own identity. When an outer object has taken this one into itself, the outer one
// holds this identity, and all other interfaces answer as the outer object does.
class Identity final : public IUnknown {
public:
    Identity(const ClassOperations& operations, void* object);
    ~Identity();
    Identity(const Identity&) = delete;

    HRESULT QueryInterface(const GUID& id, void** object) override;
    uint32_t AddRef() override { return count_.fetch_add(1, std::memory_order_relaxed) + 1; }
    uint32_t Release() override;

    IUnknown* Outer() const { return outer_; }
    void JoinOuter(IUnknown* outer) { outer_ = outer; }
    const ClassInfo& Info() const { return operations_.info; }
    const InterfaceLookup& Interfaces() const { return operations_.interfaces; }
    uint32_t Count() const { return count_.load(std::memory_order_relaxed); }

private:
    HRESULT QueryCommonInterface(const GUID& id, void** object);

    const ClassOperations& operations_;
    void* object_;
    IUnknown* outer_ = nullptr;  // not counted: it outlives this object
    std::atomic<uint32_t> count_{1};
};

// The interfaces listed are those that the class answers to. `Base` derives from them, and may implement some: so classes
// that are much alike share a plain base class.
//
//     class Path final : public ObjectOver<Path, PathBase, IPath, ICurve3D, ...> {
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
    // Identity is never copied.
    ObjectOver(const ObjectOver& other) : Base(other), identity_(kOperations, static_cast<Class*>(this)) {}
    ObjectOver& operator=(const ObjectOver& other) {
        Base::operator=(other);
        return *this;
    }

    Class& Self() { return static_cast<Class&>(*this); }
    const Class& Self() const { return static_cast<const Class&>(*this); }

    // return Report<ISphere>(kUnusableRadius);
    template <class I>
    HRESULT Report(const Failure& failure) const {
        return PostError(Class::kClass, I::Id, failure);
    }

private:
    static void Destroy(void* object) { delete static_cast<Class*>(object); }

    static constexpr auto IdleHook() -> void (*)() {
        if constexpr (requires { &Class::WhenIdle; }) return &Class::WhenIdle;
        else return nullptr;
    }

    static const ClassOperations kOperations;

    Identity identity_;
};

template <class Class, class Base, class... Interfaces>
constinit const ClassOperations ObjectOver<Class, Base, Interfaces...>::kOperations{
    Class::kClass, kInterfaces<Class, Interfaces...>, Destroy, IdleHook()};

template <class... Interfaces>
struct AllOf : Interfaces... {};

template <class Class, class... Interfaces>
using Object = ObjectOver<Class, AllOf<Interfaces...>, Interfaces...>;

// A new object, held by the caller.
template <class Class, class... Arguments>
ComPtr<Class> Create(Arguments&&... arguments) {
    return ComPtr<Class>::Adopt(new Class(std::forward<Arguments>(arguments)...));
}

namespace detail {
GUID OwnClassKey(const ClassInfo& info);
}

// The object behind an interface when it is one of this very class, else null. Nothing is counted:
// the pointer lives as long as the caller's reference.
template <class Class, class I>
Class* Own(I* object) {
    void* own = nullptr;
    if (object) object->QueryInterface(detail::OwnClassKey(Class::kClass), &own);
    return static_cast<Class*>(own);
}

template <class Class, class I>
Class* Own(const ComPtr<I>& object) {
    return Own<Class>(object.Get());
}

}  // namespace ZEPH
