/*
 * Finds classes by ID or by name and creates their objects. The class list is expanded at compile
 * time into a table of entries, an array of factories in the same order and a small hash index
 * into the table. Requests through a factory and through CoCreateInstance meet in CreateFromRow,
 * which applies the rules of the class's row. Classes outside the table are left to the
 * foundation.
 */
#include "runtime/ClassTable.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <iterator>
#include <string_view>

#include "platform/com/Give.h"
#include "platform/foundation/FoundationClasses.h"
#include "platform/base/Text.h"
#include "runtime/LiveObjects.h"
#include "runtime/Module.h"
#include "runtime/ThreadInstances.h"
#include "zeph/Automation.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"

namespace ZEPH {

// The empty u"" makes the joined literal UTF-16.
#define ENTRY(name) {CLSID_##name, u"" #name, &k##name##Class},
static const ClassEntry kClasses[] = {CREATABLE_CLASSES(ENTRY)};
#undef ENTRY

std::span<const ClassEntry> ClassTable() { return kClasses; }

namespace {

// One for each class. The table holds it for the library's whole life.
class Factory final : public IClassFactory, public ISingleton {
public:
    explicit constexpr Factory(const ClassEntry* entry) : entry_(entry) {}

    HRESULT QueryInterface(const GUID& id, void** object) override {
        if (!object) return E_POINTER;
        *object = nullptr;
        // ISingleton is offered only where there is a thread's instance to release.
        if (id == IUnknown::Id || id == IClassFactory::Id) {
            *object = static_cast<IClassFactory*>(this);
        } else if (id == ISingleton::Id && entry_->row->onePerThread) {
            *object = static_cast<ISingleton*>(this);
        } else {
            return E_NOINTERFACE;
        }
        AddRef();
        return S_OK;
    }
    uint32_t AddRef() override { return ++count_; }
    // Reaching 0 deletes nothing, since the factories are static; the count starts at 1 for the
    // table's own hold.
    uint32_t Release() override { return --count_; }

    HRESULT CreateInstance(IUnknown* outer, const GUID& id, void** object) override {
        if (!object) return E_POINTER;
        *object = nullptr;
        return CreateFromRow(*entry_->row, outer, id, object);
    }

    HRESULT LockServer(int32_t lock) override {
        // A lock counts like a live object, so DllCanUnloadNow answers S_FALSE until it is undone.
        lock ? liveObjects.Begin() : liveObjects.End();
        return S_OK;
    }

    HRESULT ReleaseThreadInstance() override {
        LetGoOfThreadInstance(*entry_->row);
        return S_OK;
    }

private:
    const ClassEntry* entry_;
    std::atomic<uint32_t> count_{1};
};

// A Factory holds an atomic and cannot be copied, so each is built in place in the array.
template <size_t... I>
constexpr std::array<Factory, sizeof...(I)> MakeFactories(std::index_sequence<I...>) {
    return {Factory(&kClasses[I])...};
}

// Built at compile time, so the factories are ready before any dynamic initialization runs.
constinit std::array factories = MakeFactories(std::make_index_sequence<std::size(kClasses)>());

// The classes by the first part of their ID, found in one or two steps.
constexpr auto kIndex = [] {
    std::array<uint8_t, 256> index{};
    constexpr GUID ids[] = {
#define ID(name) CLSID_##name,
        CREATABLE_CLASSES(ID)
#undef ID
    };
    // Slots hold the entry's number plus 1, and 0 means free. A first part of 0x1A05 goes to slot
    // 5, or to the next free one after it. A byte can number no more than 255 entries, which also
    // leaves the free slot that ends a search.
    for (size_t entry = 0; entry < std::size(ids); ++entry) {
        size_t i = ids[entry].data1 % index.size();
        while (index[i]) i = (i + 1) % index.size();
        index[i] = static_cast<uint8_t>(entry + 1);
    }
    return index;
}();

constexpr std::u16string_view kProgIdPrefix = u"zephGeometry.", kProgIdVersion = u".1";

}  // namespace

const ClassEntry* FindClass(const GUID& classId) {
    // Must probe just as the index was filled; the first free slot proves the ID unknown.
    for (size_t i = classId.data1 % kIndex.size(); kIndex[i]; i = (i + 1) % kIndex.size()) {
        const ClassEntry& entry = kClasses[kIndex[i] - 1];
        if (entry.classId == classId) return &entry;
    }
    return nullptr;
}

HRESULT CreateFromRow(const ClassRow& row, IUnknown* outer, const GUID& id, void** object) {
    // Under an outer object only IUnknown may be asked for, as the outer object needs the inner
    // one's own identity. Refusing here comes before anything is allocated.
    if (outer && (row.onePerThread || row.refusesOuter || id != IUnknown::Id)) return CLASS_E_NOAGGREGATION;
    return AtBoundary([&]() -> HRESULT {
        AttachOnce();
        if (row.onePerThread) return QueryThreadInstance(row, id, object);
        Identity& identity = row.make();
        if (outer) {
            identity.JoinOuter(outer);
            *object = static_cast<IUnknown*>(&identity);  // the outer object holds the only reference
            return S_OK;
        }
        // The caller's reference comes from QueryInterface, and Release gives up the one from
        // making. If the interface is missing, that Release destroys the object.
        const HRESULT result = identity.QueryInterface(id, object);
        identity.Release();
        return result;
    });
}

extern "C" {

HRESULT DllGetClassObject(const GUID& classId, const GUID& id, void** factory) {
    if (!factory) return E_POINTER;
    const ClassEntry* entry = FindClass(classId);
    if (!entry) return CLASS_E_CLASSNOTAVAILABLE;
    // Works because both arrays have the same order.
    return factories[static_cast<size_t>(entry - kClasses)].QueryInterface(id, factory);
}

HRESULT DllCanUnloadNow() {
    // Comes before the count is read, so that this thread's single instances are let go first.
    for (const ClassEntry& entry : kClasses) {
        if (entry.row->onePerThread) LetGoOfThreadInstance(*entry.row);
    }
    return liveObjects > 0 ? S_FALSE : S_OK;
}

HRESULT CoCreateInstance(const GUID& classId, IUnknown* outer, const GUID& id, void** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    const ClassEntry* entry = FindClass(classId);
    if (!entry) return CreateFoundationObject(classId, outer, id, object);
    return CreateFromRow(*entry->row, outer, id, object);
}

HRESULT ProgIDFromCLSID(const GUID& classId, char16_t** progId) {
    if (!progId) return E_POINTER;
    *progId = nullptr;
    const ClassEntry* entry = FindClass(classId);
    if (!entry) return REGDB_E_CLASSNOTREG;
    const std::u16string_view name = entry->name;
    // For Point this is 13 + 5 + 2 = 20 characters, and 21 are allocated for the closing zero. The
    // caller frees the text with CoTaskMemFree.
    const size_t length = kProgIdPrefix.size() + name.size() + kProgIdVersion.size();
    auto* text = static_cast<char16_t*>(CoTaskMemAlloc((length + 1) * sizeof(char16_t)));
    if (!text) return E_OUTOFMEMORY;
    char16_t* end = text;
    for (const std::u16string_view part : {kProgIdPrefix, name, kProgIdVersion}) end = std::ranges::copy(part, end).out;
    *end = 0;
    *progId = text;
    return S_OK;
}

HRESULT CLSIDFromProgID(const char16_t* progId, GUID* classId) {
    if (!progId || !classId) return E_POINTER;
    *classId = {};
    std::u16string_view name = progId;
    // substr stops at the end of a short text, which then simply differs. Only after this check is
    // it valid to remove the prefix.
    if (!EqualNoCase(name.substr(0, kProgIdPrefix.size()), kProgIdPrefix)) return REGDB_E_CLASSNOTREG;
    name.remove_prefix(kProgIdPrefix.size());
    // The version may be left out, but no other version is accepted.
    if (name.ends_with(kProgIdVersion)) name.remove_suffix(kProgIdVersion.size());
    for (const ClassEntry& entry : kClasses) {
        if (EqualNoCase(name, entry.name)) return Give(classId, entry.classId);
    }
    return REGDB_E_CLASSNOTREG;
}

}  // extern "C"

}  // namespace ZEPH
