// What every class owes its callers, asked of the class table.

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "platform/com/PlainObject.h"
#include "runtime/AllocationFaults.h"
#include "runtime/ClassTable.h"
#include "runtime/CloneByPersistence.h"
#include "runtime/LiveObjects.h"
#include "zeph/Automation.h"
#include "zeph/Library.h"

namespace ZEPH {

static std::string NameOf(const ClassEntry& entry) {
    std::string name;
    for (const char16_t* c = entry.name; *c; ++c) name += static_cast<char>(*c);
    return name;
}

struct Outer final : PlainObject<Outer, IClassFactory> {
    HRESULT CreateInstance(IUnknown*, const GUID&, void**) override { return E_NOTIMPL; }
    HRESULT LockServer(int32_t) override { return E_NOTIMPL; }
};

static void CreateAndRelease(const ClassEntry& entry) {
    ComPtr<IUnknown> object;
    const HRESULT created = CoCreateInstance(entry.classId, nullptr, IUnknown::Id, reinterpret_cast<void**>(object.Receive()));
    ASSERT_TRUE(Succeeded(created) == static_cast<bool>(object)) << std::hex << created;
    if (!object) return;
    for (int i = 0; i < 2; ++i) Query<IClassID>(object);

    ComPtr<Outer> outer = ComPtr<Outer>::Adopt(new (std::nothrow) Outer);
    if (!outer) return;
    ComPtr<IUnknown> inner;
    CoCreateInstance(entry.classId, outer.Get(), IUnknown::Id, reinterpret_cast<void**>(inner.Receive()));
}

TEST(EveryClass, IsCreatedAggregatedAndReleasedOnManyThreads) {
    DllCanUnloadNow();
    const int32_t before = liveObjects;
    std::vector<std::thread> threads;
    for (int t = 0; t < 16; ++t) {
        threads.emplace_back([] {
            for (int i = 0; i < 20; ++i) {
                for (const ClassEntry& entry : ClassTable()) {
                    if (entry.row) CreateAndRelease(entry);
                }
            }
        });
    }
    for (auto& thread : threads) thread.join();
    DllCanUnloadNow();
    EXPECT_EQ(liveObjects, before);
}

TEST(EveryClass, SurvivesAnyFailedAllocation) {
    for (const ClassEntry& entry : ClassTable()) {
        if (!entry.row) continue;
        SCOPED_TRACE(NameOf(entry));
        CreateAndRelease(entry);   // whatever is made once and kept
        const int32_t before = liveObjects;
        FailEachAllocationInTurn([&] { CreateAndRelease(entry); });
        DllCanUnloadNow();
        EXPECT_EQ(liveObjects, before);
    }
}

TEST(EveryClass, IsKnownByItsClassIdAndByItsName) {
    for (const ClassEntry& entry : ClassTable()) {
        SCOPED_TRACE(NameOf(entry));
        EXPECT_EQ(FindClass(entry.classId), &entry);
        char16_t* progId = nullptr;
        ASSERT_EQ(ProgIDFromCLSID(entry.classId, &progId), S_OK);
        GUID classId;
        EXPECT_EQ(CLSIDFromProgID(progId, &classId), S_OK);
        EXPECT_EQ(classId, entry.classId);
        CoTaskMemFree(progId);
    }
}

// Whatever a stream holds, Load answers a result, and the object can go on being used.
TEST(EveryClass, SurvivesAnyDamagedStream) {
    for (const ClassEntry& entry : ClassTable()) {
        SCOPED_TRACE(NameOf(entry));
        ComPtr<IPersistStream> object;
        if (!entry.row || Failed(CoCreateInstance(entry.classId, nullptr, IPersistStream::Id,
                                                  reinterpret_cast<void**>(object.Receive())))) continue;
        const auto save = [&] {
            auto bytes = SavedBytes(object.Get());
            bytes.erase(bytes.begin(), bytes.begin() + 20);      // class ID and a word, which Load does not see
            return bytes;
        };
        std::vector<std::byte> saved;
        if (Failed(AtBoundary([&] { saved = save(); return S_OK; }))) continue;   // nothing to write yet
        ASSERT_TRUE(Succeeded(object->Load(StreamOf(saved).Get())));
        saved = save();                                          // reading may fill in what a new object leaves open

        for (size_t cut = 0; cut < saved.size(); ++cut) {
            object->Load(StreamOf({saved.begin(), saved.begin() + static_cast<ptrdiff_t>(cut)}).Get());
        }
        for (size_t i = 0; i < saved.size(); ++i) {
            for (const int damage : {0x01, 0x7F, 0x80, 0xFF}) {
                auto damaged = saved;
                damaged[i] ^= std::byte(damage);
                object->Load(StreamOf(damaged).Get());
            }
        }
        ASSERT_TRUE(Succeeded(object->Load(StreamOf(saved).Get())));
        EXPECT_EQ(save(), saved);
    }
}

}  // namespace ZEPH
