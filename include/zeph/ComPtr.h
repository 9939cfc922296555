// A counted reference to an object.

#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

#include "zeph/Types.h"

namespace ZEPH {

template <class U, class T>
concept PointerConvertibleTo = std::is_convertible_v<U*, T*>;

template <class T>
class ComPtr {
public:
    ComPtr() = default;
    ComPtr(std::nullptr_t) {}
    ComPtr(T* object) : object_(object) {
        if (object_) object_->AddRef();
    }
    ComPtr(const ComPtr& other) : ComPtr(other.object_) {}
    ComPtr(ComPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <PointerConvertibleTo<T> U>
    ComPtr(const ComPtr<U>& other) : ComPtr(other.Get()) {}
    template <PointerConvertibleTo<T> U>
    ComPtr(ComPtr<U>&& other) noexcept : object_(other.Detach()) {}
    ~ComPtr() {
        if (object_) object_->Release();
    }

    ComPtr& operator=(ComPtr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }

    // Takes over a reference that is already counted.
    static ComPtr Adopt(T* object) {
        ComPtr result;
        result.object_ = object;
        return result;
    }

    T* Get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }
    friend bool operator==(const ComPtr& a, const ComPtr& b) { return a.object_ == b.object_; }

    // Hands the reference on to the caller.
    T* Detach() { return std::exchange(object_, nullptr); }

    // For functions that hand out an object: object.Receive() lets go of the old one first.
    T** Receive() {
        *this = nullptr;
        return &object_;
    }

private:
    T* object_ = nullptr;
};

// The object's other interface, or null. A null object has none.
template <class I, class T>
ComPtr<I> Query(T* object) {
    void* found = nullptr;
    if (object && Succeeded(object->QueryInterface(I::Id, &found))) return ComPtr<I>::Adopt(static_cast<I*>(found));
    return nullptr;
}

template <class I, class T>
ComPtr<I> Query(const ComPtr<T>& object) {
    return Query<I>(object.Get());
}

}  // namespace ZEPH
