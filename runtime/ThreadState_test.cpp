#include <gtest/gtest.h>

#include <thread>

#include "runtime/ClassTable.h"
#include "runtime/LiveObjects.h"
#include "runtime/ThreadInstances.h"
#include "runtime/ThreadSettings.h"
#include "zeph/Library.h"

namespace ZEPH {

struct Kept final : Object<Kept, IClassFactory> {
    static constexpr ClassInfo kClass{NameUuid("Kept"), u"Kept"};

    HRESULT CreateInstance(IUnknown*, const GUID&, void**) override { return E_NOTIMPL; }
    HRESULT LockServer(int32_t) override { return E_NOTIMPL; }
};

static constexpr ClassRow kKept{RowOf<Kept>().make, true, true};

TEST(ThreadState, EndsWithItsThread) {
    const int32_t before = liveObjects;
    for (int i = 0; i < 500; ++i) {
        std::thread([] {
            ThreadSettings::Current().cMaxNoDiceLimit = 3;
            ComPtr<IClassFactory> first, second;
            CreateFromRow(kKept, nullptr, IClassFactory::Id, reinterpret_cast<void**>(first.Receive()));
            CreateFromRow(kKept, nullptr, IClassFactory::Id, reinterpret_cast<void**>(second.Receive()));
            EXPECT_EQ(first, second);
        }).join();
        ASSERT_EQ(liveObjects, before);
    }
    EXPECT_EQ(ThreadSettings::Current().cMaxNoDiceLimit, 20000);
}

}  // namespace ZEPH
