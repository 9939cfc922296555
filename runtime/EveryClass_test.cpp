// What every class owes its callers, asked of the class table.

#include <gtest/gtest.h>

#include <functional>
#include <thread>
#include <vector>

#include "platform/com/Holders.h"
#include "platform/com/PlainObject.h"
#include "platform/base/Text.h"
#include "runtime/AllocationFaults.h"
#include "runtime/ClassTable.h"
#include "runtime/CloneByPersistence.h"
#include "runtime/LiveObjects.h"
#include "runtime/Samples.h"
#include "zeph/Library.h"
#include "zeph/Xml.h"

namespace ZEPH {

namespace {

// Plays the outer object in aggregation; its one method is not meant to be used.
struct Outer final : PlainObject<Outer, ISingleton> {
    HRESULT ReleaseThreadInstance() override { return E_NOTIMPL; }
};

template <class I>
HRESULT Make(const ClassEntry& entry, IUnknown* outer, ComPtr<I>& object) {
    return CoCreateInstance(entry.classId, outer, I::Id, reinterpret_cast<void**>(object.Receive()));
}

// Every interface of the object leads to one identity: its own, or that of the outer object.
void ExpectIdentity(IUnknown* own, IUnknown* identity) {
    // The cast holds only if `own` is the object's own identity, as creation with IUnknown gives
    // it, and not another of its interfaces.
    const InterfaceLookup& interfaces = static_cast<Identity*>(own)->Interfaces();
    for (const InterfaceSlot& slot : std::span(interfaces.slots, interfaces.mask + 1)) {
        ComPtr<IUnknown> asked;
        // The table is hashed, so some slots may be empty, and an object may withhold an interface
        // that it lists.
        if (!slot.cast || Failed(own->QueryInterface(slot.id, reinterpret_cast<void**>(asked.Receive())))) continue;
        EXPECT_EQ(Query<IUnknown>(asked).Get(), identity);
    }
}

// Fails for lack of memory only.
HRESULT CreateAndRelease(const ClassEntry& entry, IUnknown* outer) {
    ComPtr<IUnknown> object;
    const HRESULT created = Make(entry, outer, object);
    EXPECT_EQ(Succeeded(created), static_cast<bool>(object));
    // A refusal is the right outcome here and counts as S_OK. It must come even when memory runs
    // out, because the rule is checked before anything is allocated.
    if (outer && (entry.row->refusesOuter || entry.row->onePerThread)) {
        return created == CLASS_E_NOAGGREGATION ? S_OK : E_UNEXPECTED;
    }
    if (!object) return created;
    ExpectIdentity(object.Get(), outer ? outer : object.Get());

    ComPtr<IClassID> teller;
    const HRESULT asked = object->QueryInterface(IClassID::Id, reinterpret_cast<void**>(teller.Receive()));
    EXPECT_TRUE(!teller || Query<IUnknown>(teller).Get() == (outer ? outer : object.Get()));
    GUID classId;
    // A failed request is passed on, so that lack of memory can be told from a wrong class ID,
    // which gives E_FAIL.
    return Failed(asked) ? asked : teller->GetClassID(&classId) == S_OK && classId == entry.classId ? S_OK : E_FAIL;
}

}  // namespace

TEST(EveryClass, IsCreatedAggregatedAndReleasedOnManyThreads) {
    // Lets go of instances kept for this thread, so that they do not distort the starting count.
    DllCanUnloadNow();
    const int32_t before = liveObjects;  // 0, but for what earlier tests have left
    const auto outer = ComPtr<Outer>::Adopt(new Outer);
    std::vector<std::jthread> threads;
    for (int t = 0; t < 16; ++t) {
        threads.emplace_back([&] {
            // Even rounds create plain objects and odd ones aggregated objects: 16 threads with 10
            // rounds of each make 160 of both kinds per class.
            for (int i = 0; i < 20; ++i) {
                for (const ClassEntry& entry : ClassTable()) {
                    EXPECT_EQ(CreateAndRelease(entry, i % 2 ? outer.Get() : nullptr), S_OK) << ToUtf8(entry.name);
                }
            }
        });
    }
    // Destroying a jthread joins it, so no thread is still creating objects when the count is
    // read.
    threads.clear();
    EXPECT_EQ(liveObjects, before);
    EXPECT_EQ(DllCanUnloadNow(), before == 0 ? S_OK : S_FALSE);
    // One reference is held by `outer` and one is just added; a higher count means that an inner
    // object kept one.
    EXPECT_EQ(outer->AddRef(), 2u);
    outer->Release();
}

TEST(EveryClass, SurvivesAnyFailedAllocation) {
    const auto outer = ComPtr<Outer>::Adopt(new Outer);
    for (const ClassEntry& entry : ClassTable()) {
        SCOPED_TRACE(ToUtf8(entry.name));
        DllCanUnloadNow();
        const int32_t before = liveObjects;
        // Null stands for creation without an outer object.
        for (IUnknown* const around : {static_cast<Outer*>(nullptr), outer.Get()}) {
            // Each pass lets one more allocation succeed, until creation gets through without
            // meeting the fault.
            FailEachAllocationInTurn([&] {
                const HRESULT result = CreateAndRelease(entry, around);
                EXPECT_TRUE(result == S_OK || result == E_OUTOFMEMORY) << std::hex << result;
            });
        }
        // A thread's single instance outlives the call that made it, and would otherwise be
        // counted as a leak.
        DllCanUnloadNow();
        EXPECT_EQ(liveObjects, before);
    }
}

TEST(EveryClass, IsKnownByItsClassIdAndByItsName) {
    // Changes whenever a class joins or leaves the list.
    EXPECT_EQ(ClassTable().size(), 87u);
    for (const ClassEntry& entry : ClassTable()) {
        SCOPED_TRACE(ToUtf8(entry.name));
        // Comparing addresses also reveals two classes with the same ID, as the search would stop
        // at the first.
        EXPECT_EQ(FindClass(entry.classId), &entry);
        char16_t* progId = nullptr;
        ASSERT_EQ(ProgIDFromCLSID(entry.classId, &progId), S_OK);
        GUID classId;
        EXPECT_EQ(CLSIDFromProgID(progId, &classId), S_OK);
        EXPECT_EQ(classId, entry.classId);
        CoTaskMemFree(progId);
        ComPtr<IUnknown> object;
        EXPECT_EQ(Make(entry, nullptr, object), S_OK);
    }
}

// Whatever a stream holds, Load answers a result, and the object can go on being used.
TEST(EveryClass, SurvivesAnyDamagedStream) {
    const Samples samples;
    for (const ClassEntry& entry : ClassTable()) {
        SCOPED_TRACE(ToUtf8(entry.name));
        if (!Query<IPersistStream>(samples.Of(entry.classId))) continue;
        const auto save = [](IUnknown* object) {
            auto bytes = SavedBytes(object);
            // The 16 bytes of the ID and 4 of the word.
            bytes.erase(bytes.begin(), bytes.begin() + 20);  // class ID and a word, which Load does not see
            return bytes;
        };
        std::vector<std::byte> saved;
        if (Failed(AtBoundary([&] {
                saved = save(samples.Of(entry.classId).Get());
                return S_OK;
            })))
            continue;  // nothing to write yet
        ComPtr<IPersistStream> object;
        ASSERT_EQ(Make(entry, nullptr, object), S_OK);
        ASSERT_TRUE(Succeeded(object->Load(StreamOf(saved).Get())));
        saved = save(object.Get());  // reading may fill in what a new object leaves open

        // Keeps the work bounded: 5000 bytes give a step of 11 and 455 cuts, and no length gives
        // more than 500.
        const size_t step = 1 + saved.size() / 500;
        for (size_t cut = 0; cut < saved.size(); cut += step) {
            // The result is ignored, since a shortened stream may or may not load; what counts is
            // that the call returns.
            object->Load(StreamOf({saved.begin(), saved.begin() + static_cast<ptrdiff_t>(cut)}).Get());
        }
        for (size_t i = 0; i < saved.size(); i += step) {
            // These flip the lowest bit, all but the highest, the highest alone, and the whole
            // byte, so counts and lengths become slightly wrong, huge or negative.
            for (const int damage : {0x01, 0x7F, 0x80, 0xFF}) {
                auto damaged = saved;
                damaged[i] ^= std::byte(damage);
                object->Load(StreamOf(damaged).Get());
            }
        }
        // The same object has been through every damaged load, so equal bytes show that none left
        // a trace.
        ASSERT_TRUE(Succeeded(object->Load(StreamOf(saved).Get())));
        EXPECT_EQ(save(object.Get()), saved);
    }
}

// Whatever the elements hold, reading answers a result and leaves nothing behind.
TEST(EveryClass, SurvivesAnyDamagedXml) {
    const Samples samples;
    for (const ClassEntry& entry : ClassTable()) {
        SCOPED_TRACE(ToUtf8(entry.name));
        TextHolder written;
        if (Failed(WriteXml(samples.Of(entry.classId).Get(), u"a", nullptr, written.Receive()))) continue;
        ComPtr<IUnknown> object;
        const std::u16string text(written.View());
        const size_t step = 1 + text.size() / 100;  // of long texts a part will do
        for (size_t at = text.find(u'>'); at != text.npos; at = text.find(u'>', at + step)) {
            // In <x>12</x> the first > is at 2 and the next < at 5, so the length is 2. After the
            // last > nothing is found and the length becomes huge; replace limits it to the end of
            // the text, and the content is appended.
            const size_t length = text.find(u'<', at) - at - 1;
            for (const char16_t* content : {u"", u"-1", u"2147483647", u"1e308", u"NaN", u"text", u"<a><a/></a>"}) {
                const HRESULT result =
                    ReadXml(std::u16string(text).replace(at + 1, length, content).c_str(), object.Receive());
                // A failure must not hand out an object, nor a success leave it null.
                EXPECT_EQ(Succeeded(result), static_cast<bool>(object));
            }
        }
    }
}

// Copying, saving and writing then succeed or answer a failure, leave nothing behind, and leave the object as it was.
TEST(EveryClass, WithContentsSurvivesAnyFailedAllocation) {
    const Samples samples;
    for (const ClassEntry& entry : ClassTable()) {
        if (!samples.Has(entry.classId)) continue;
        SCOPED_TRACE(ToUtf8(entry.name));
        const auto sample = samples.Of(entry.classId);
        // Stays empty for an object that cannot be saved, so the comparison at the end then says
        // nothing about it.
        const auto bytesOf = [&] {
            std::vector<std::byte> bytes;
            std::ignore = AtBoundary([&] {
                bytes = SavedBytes(sample.Get());
                return S_OK;
            });
            return bytes;
        };
        // A step that the class does not support answers S_OK and so passes.
        const std::function<HRESULT()> steps[] = {
            [&] {
                const auto object = Query<IClone>(sample);
                ComPtr<IClone> copy;
                const HRESULT result = object ? object->Clone(copy.Receive()) : S_OK;
                EXPECT_EQ(Succeeded(result), !object || copy);
                return result;
            },
            [&] {
                return AtBoundary([&] {
                    if (!Query<IPersistStream>(sample)) return S_OK;
                    // The loaded object is released at once; only the result and the live count
                    // matter.
                    LoadObject<IUnknown>(*StreamOf(SavedBytes(sample.Get())));
                    return S_OK;
                });
            },
            [&] {
                TextHolder text;
                ComPtr<IUnknown> object;
                if (!Query<IXMLSerialize>(sample)) return S_OK;
                const HRESULT written = WriteXml(sample.Get(), u"a", nullptr, text.Receive());
                return Failed(written) ? written : ReadXml(text.Get(), object.Receive());
            }};
        const std::vector<std::byte> before = bytesOf();
        for (const auto& step : steps) {
            // This may itself be a failure, which then is the normal result of the step.
            const HRESULT whole = step();  // first: what the library makes once and keeps is made now
            const int32_t live = liveObjects;
            FailEachAllocationInTurn([&] {
                const HRESULT result = step();
                // A run with a fault may still end normally, but it must not succeed with another
                // result than the undisturbed one.
                EXPECT_TRUE(result == whole || Failed(result)) << std::hex << result;
            });
            EXPECT_EQ(liveObjects, live);
        }
        // Compared after all the steps, so damage done by any of them shows here.
        EXPECT_EQ(bytesOf(), before);
    }
}

}  // namespace ZEPH
