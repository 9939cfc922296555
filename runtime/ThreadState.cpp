// The thread's settings and the objects of which it has one of its own end together with it.

#include <pthread.h>

#include <algorithm>
#include <memory>
#include <new>
#include <system_error>
#include <utility>
#include <vector>

#include "runtime/Module.h"
#include "runtime/ThreadInstances.h"
#include "runtime/ThreadSettings.h"

namespace ZEPH {

namespace {

struct ThreadState {
    struct Instance {
        const ClassRow* row;
        Identity* identity;   // holds one reference
    };

    ThreadSettings settings;
    std::vector<Instance> instances;

    ~ThreadState() {
        settings = {};        // lets go of the environment before its thread does
        for (const Instance& instance : instances) instance.identity->Release();
    }
};

constinit thread_local ThreadState* state = nullptr;

// A key's destructor runs after those of thread-local objects, which may still call the library, and runs
// again when they or it have made a new state.
pthread_key_t Key() {
    static const pthread_key_t key = [] {
        pthread_key_t made;
        if (const int error = pthread_key_create(&made, [](void*) { EndThreadState(); })) {
            throw std::system_error(error, std::generic_category());
        }
        return made;
    }();
    return key;
}

ThreadState& Current() {
    if (!state) {
        auto made = std::make_unique<ThreadState>();
        if (pthread_setspecific(Key(), made.get())) throw std::bad_alloc();
        state = made.release();
    }
    return *state;
}

}  // namespace

void EndThreadState() {
    // Off first: releasing what it holds may ask for settings again.
    std::unique_ptr<ThreadState> ending(std::exchange(state, nullptr));
}

ThreadSettings& ThreadSettings::Current() { return ZEPH::Current().settings; }

Identity& ThreadInstance(const ClassRow& row) {
    auto& instances = Current().instances;
    const auto found = std::ranges::find(instances, &row, &ThreadState::Instance::row);
    if (found != instances.end()) return *found->identity;
    auto made = ComPtr<Identity>::Adopt(&row.make());
    instances.push_back({&row, made.Get()});
    return *made.Detach();
}

void LetGoOfThreadInstance(const ClassRow& row) {
    if (!state) return;
    auto& instances = state->instances;
    const auto found = std::ranges::find(instances, &row, &ThreadState::Instance::row);
    if (found == instances.end() || found->identity->Count() != 1) return;
    Identity* idle = found->identity;
    instances.erase(found);
    idle->Release();          // last: its end may come back here
}

}  // namespace ZEPH
