// Work that is due when a thread ends.

#pragma once

#include <pthread.h>

#include <new>
#include <utility>

namespace ZEPH {

// Has `kEnd` called once when the calling thread ends; false when the system cannot. That comes after the destructors
// of thread-local objects, which may still use the library. Asked for again while the thread ends, it is called again.
template <void (*kEnd)()>
bool CallAtThreadEnd() {
    static pthread_key_t key;
    static const bool hasKey = pthread_key_create(&key, [](void*) { kEnd(); }) == 0;
    return hasKey && pthread_setspecific(key, &key) == 0;
}

// An object of which each thread has its own, made when it is first asked for. In place of a thread-local variable with a
// destructor: a program's own global and thread-local objects may still use the library while they end.
template <class T>
class OnePerThread {
public:
    static T& Get() {
        if (!object_) {
            if (!CallAtThreadEnd<End>()) throw std::bad_alloc();
            object_ = new T();
        }
        return *object_;
    }

private:
    static void End() { delete std::exchange(object_, nullptr); }

    static constinit inline thread_local T* object_ = nullptr;
};

}  // namespace ZEPH
