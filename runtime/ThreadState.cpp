// The thread's settings and the objects of which it has one of its own end together with it.

#include <algorithm>
#include <memory>
#include <new>
#include <utility>
#include <vector>

#include "platform/os/ThreadEnd.h"
#include "runtime/Module.h"
#include "runtime/ThreadInstances.h"
#include "runtime/ThreadSettings.h"

namespace ZEPH {

namespace {

struct ThreadState {
    struct Instance {
        const ClassRow* row;
        Identity* identity;  // holds one reference
    };

    ThreadSettings settings;
    std::vector<Instance> instances;

    ~ThreadState() {
        settings = {};  // lets go of the environment before its thread does
        for (const Instance& instance : instances) instance.identity->Release();
    }
};

// Every operation asks several times. With this model that is one load instead of a call, also in a shared library.
[[gnu::tls_model("initial-exec")]] constinit thread_local ThreadState* state = nullptr;

ThreadState& Current() {
    if (!state) {
        if (!CallAtThreadEnd<EndThreadState>()) throw std::bad_alloc();
        state = new ThreadState;
    }
    return *state;
}

Identity* KeptInstance(const ClassRow& row) {
    if (!state) return nullptr;
    const auto found = std::ranges::find(state->instances, &row, &ThreadState::Instance::row);
    return found == state->instances.end() ? nullptr : found->identity;
}

}  // namespace

void EndThreadState() {
    // Off first: releasing what it holds may ask for settings again.
    std::unique_ptr<ThreadState> ending(std::exchange(state, nullptr));
}

ThreadSettings& ThreadSettings::Current() { return ZEPH::Current().settings; }

Identity& ThreadInstance(const ClassRow& row) {
    if (Identity* const kept = KeptInstance(row)) return *kept;
    auto made = ComPtr<Identity>::Adopt(&row.make());
    Current().instances.push_back({&row, made.Get()});
    return *made.Detach();
}

HRESULT QueryThreadInstance(const ClassRow& row, const GUID& id, void** object) {
    const bool isNew = !KeptInstance(row);
    const HRESULT result = ThreadInstance(row).QueryInterface(id, object);
    if (Failed(result) && isNew) LetGoOfThreadInstance(row);
    return result;
}

void LetGoOfThreadInstance(const ClassRow& row) {
    Identity* const kept = KeptInstance(row);
    if (!kept || kept->Count() != 1) return;
    std::erase_if(state->instances, [&](const ThreadState::Instance& instance) { return instance.row == &row; });
    kept->Release();  // last: its end may come back here
}

}  // namespace ZEPH
