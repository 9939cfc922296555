#include "geometry/polycurves/ViewOf.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "geometry/paths/Path.h"
#include "zeph/Library.h"

namespace ZEPH {

// A program's own path, round one of the library's that it does not show.
class CallersPath final : public IUnknown {
public:
    CallersPath() {
        Check(CoCreateInstance(CLSID_Path, this, IUnknown::Id, reinterpret_cast<void**>(inner_.Receive())));
    }
    HRESULT QueryInterface(const GUID& id, void** object) override {
        if (id == detail::OwnClassKey(Path::kClass)) return E_NOINTERFACE;
        if (id != IUnknown::Id) return inner_->QueryInterface(id, object);
        *object = static_cast<IUnknown*>(this);
        return S_OK;
    }
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }  // it lives as long as the test

private:
    ComPtr<IUnknown> inner_;
};

TEST(ViewOf, TakesACallersOwnPath) {
    CallersPath path;
    const WKSPoint way[] = {{5, 0}, {8, 5}, {15, 0}};
    Check(RequiredInterface<IPointCollection>(&path)->AddWKSPoints(3, way));
    const auto geometry = RequiredInterface<IGeometry>(&path);
    const GeometryView view = ViewOf(*geometry);
    EXPECT_EQ(std::vector(view.points.begin(), view.points.end()), std::vector(std::begin(way), std::end(way)));
}

}  // namespace ZEPH
