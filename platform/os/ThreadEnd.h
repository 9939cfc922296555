// Work that is due when a thread ends.

#pragma once

#include <pthread.h>

namespace ZEPH {

// Has `kEnd` called once when the calling thread ends; false when the system cannot. That comes after the destructors
// of thread-local objects, which may still use the library. Asked for again while the thread ends, it is called again.
template <void (*kEnd)()>
bool CallAtThreadEnd() {
    static pthread_key_t key;
    static const bool hasKey = pthread_key_create(&key, [](void*) { kEnd(); }) == 0;
    return hasKey && pthread_setspecific(key, &key) == 0;
}

}  // namespace ZEPH
