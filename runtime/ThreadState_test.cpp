/*
 * Checks that a thread's settings and its own objects are freed when it ends, and that such an
 * object is let go only while nobody else holds it. Ask requests a class marked as one per thread,
 * and the count of live objects shows what has been kept. That count spans threads, so nothing
 * else may make objects meanwhile.
 */
#include <gtest/gtest.h>

#include <thread>

#include "runtime/ClassTable.h"
#include "runtime/LiveObjects.h"
#include "runtime/ThreadInstances.h"
#include "runtime/ThreadSettings.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"

namespace ZEPH {

namespace {

struct Kept final : Object<Kept, IClassFactory> {
    static constexpr ClassInfo kClass{NameUuid("Kept"), u"Kept"};

    HRESULT CreateInstance(IUnknown*, const GUID&, void**) override { return E_NOTIMPL; }
    HRESULT LockServer(int32_t) override { return E_NOTIMPL; }
};

constexpr ClassRow kKept{.make = RowOf<Kept>().make, .onePerThread = true};

template <class I>
ComPtr<I> Ask() {
    void* object = nullptr;
    // The result is ignored: a failure shows as an empty pointer.
    CreateFromRow(kKept, nullptr, I::Id, &object);
    return ComPtr<I>::Adopt(static_cast<I*>(object));
}

}  // namespace

TEST(ThreadState, EndsWithItsThread) {
    const int32_t before = liveObjects;
    for (int i = 0; i < 500; ++i) {
        std::thread([] {
            // Its destructor still uses the library, when the thread has ended already.
            static thread_local struct Late {
                // This may make the thread's state anew, which must be freed too before the count
                // is compared.
                ~Late() { Ask<IUnknown>(); }
            } late;
            ThreadSettings::Current().cMaxNoDiceLimit = 3;
            ThreadSettings::Current().spatialReferenceEnvironment =
                CreateObject<IUnknown>(CLSID_SpatialReferenceEnvironment);
            EXPECT_EQ(Ask<IClassFactory>(), Ask<IClassFactory>());
        }).join();
        ASSERT_EQ(liveObjects, before);
    }
    EXPECT_EQ(ThreadSettings::Current().cMaxNoDiceLimit, 20000);
}

TEST(ThreadState, KeepsItsObjectUntilItIsLetGo) {
    const int32_t before = liveObjects;
    EXPECT_FALSE(Ask<ISingleton>());
    EXPECT_EQ(liveObjects, before);  // made in vain, and not kept

    auto held = Ask<IUnknown>();
    // Without effect here, since held is a second reference.
    LetGoOfThreadInstance(kKept);
    EXPECT_EQ(Ask<IUnknown>(), held);
    std::thread([&] { EXPECT_NE(Ask<IUnknown>(), held); }).join();
    held = nullptr;
    EXPECT_FALSE(Ask<ISingleton>());
    EXPECT_EQ(liveObjects, before + 1);  // a wrong request does not cost the thread its object
    LetGoOfThreadInstance(kKept);
    EXPECT_EQ(liveObjects, before);
}

}  // namespace ZEPH
