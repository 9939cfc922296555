#include "geometry/polycurves/ViewOf.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "geometry/paths/Path.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/Polyline.h"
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

// A corner of a road moves through one of its sides. The bus line along the other side gets it from a look at the road.
TEST(ViewOf, IsTheSameBeforeAndAfterALookAtAnotherPathWithTheSameSides) {
    for (const bool isOneNetwork : {true, false}) {
        const auto bus = Create<Path>(), road = Create<Path>();
        const WKSPoint way[] = {{0, 0}, {1, 0}, {2, 0}};
        Check(road->AddWKSPoints(3, way));
        ComPtr<ISegment> first, second;
        Check(road->GetSegment(0, first.Receive()));
        Check(road->GetSegment(1, second.Receive()));
        Check(bus->AddSegment(second.Get(), nullptr, nullptr));
        const auto buses = Create<Polyline>(), roads = isOneNetwork ? buses : Create<Polyline>();
        Check(buses->AddGeometry(bus->AsGeometry(), nullptr, nullptr));
        Check(roads->AddGeometry(road->AsGeometry(), nullptr, nullptr));
        EXPECT_EQ(buses->View().points[0], (WKSPoint{1, 0}));
        Check(first->PutToPoint(Create<Point>(WKSPoint{1, 8}).Get()));

        if (!isOneNetwork) BringUpToDate(*buses->This(), *roads->This());
        EXPECT_EQ(buses->View().points[0], (WKSPoint{1, 8})) << isOneNetwork;
    }
}

}  // namespace ZEPH
