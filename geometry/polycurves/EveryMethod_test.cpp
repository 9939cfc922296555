// No exception leaves the library, whatever is asked of a geometry, and however little memory there is.

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "geometry/paths/Path.h"
#include "geometry/paths/Ring.h"
#include "geometry/points/Envelope.h"
#include "geometry/polycurves/Polygon.h"
#include "geometry/polycurves/Polyline.h"
#include "geometry/segments/CircularArc.h"
#include "geometry/segments/Line.h"
#include "runtime/AllocationFaults.h"
#include "transform/AffineTransformation2D.h"
#include "zeph/Curves.h"
#include "zeph/GeometryInternals.h"
#include "zeph/Library.h"
#include "zeph/Paths.h"

namespace ZEPH {

namespace {

// An object for each interface that is asked for, and room for all that is handed out.
class Arguments {
public:
    Arguments() {
        const auto add = [&](const auto& object) { objects_.push_back(Query<IUnknown>(object)); };
        add(Create<Point>(WKSPoint{1, 2}));
        add(FromText("LINESTRING ZM (0 -1 1 1, 2 3 2 2, 5 3 3 3)"));
        add(FromText("POLYGON ((0 0, 0 3, 3 3, 3 0, 0 0))"));
        add(FromText("MULTIPOINT (1 1, 2 2)"));
        add(Create<Envelope>(WKSEnvelope{0, 0, 2, 2}));
        add(Create<Line>(LineCore{{0, 0}, {1, 3}}));
        add(Create<AffineTransformation2D>());
        add(NewPart(CopyOf(ViewOf(*FromText("LINESTRING (0 0, 4 1)"))), nullptr, 0));
        add(NewPart(CopyOf(ViewOf(*FromText("POLYGON ((0 0, 0 1, 1 1, 0 0))"))), nullptr, 0));
    }

    template <class T>
    T Make() {
        if constexpr (!std::is_pointer_v<T>) {
            return static_cast<T>(1);
        } else {
            using Target = std::remove_cv_t<std::remove_pointer_t<T>>;
            if constexpr (requires { Target::Id; }) return Find<Target>();
            else if constexpr (std::is_pointer_v<Target> && requires { std::remove_pointer_t<Target>::Id; }) {
                // One object to read, or places for new ones.
                auto** const places = reinterpret_cast<IUnknown**>(NewRoom());
                using Object = std::remove_pointer_t<Target>;
                constexpr bool isRead = std::is_const_v<std::remove_pointer_t<T>>;
                for (size_t i = 0; i < kPlaces; ++i) {
                    if constexpr (isRead) reinterpret_cast<Object**>(places)[i] = Find<Object>();
                }
                if (!isRead) handedOut_.push_back(places);
                return reinterpret_cast<T>(places);
            } else if constexpr (std::is_same_v<T, const VARIANT*>) {
                return nullptr;
            } else {
                return static_cast<T>(static_cast<void*>(NewRoom()));
            }
        }
    }

    void Release() {
        for (IUnknown** const places : handedOut_) {
            for (size_t i = 0; i < kPlaces; ++i) {
                if (places[i]) places[i]->Release();
            }
        }
        handedOut_.clear();
        used_ = 0;
    }

private:
    static constexpr size_t kPlaces = 64, kRoom = 1 << 16;

    template <class I>
    I* Find() {
        for (const auto& object : objects_) {
            if (const auto found = Query<I>(object)) return found.Get();
        }
        return nullptr;
    }
    uint8_t* NewRoom() {
        if (used_ == rooms_.size()) rooms_.emplace_back(kRoom);
        auto& room = rooms_[used_++];
        std::ranges::fill(room, 0);
        return room.data();
    }

    std::vector<ComPtr<IUnknown>> objects_;
    std::vector<std::vector<uint8_t>> rooms_;
    std::vector<IUnknown**> handedOut_;
    size_t used_ = 0;
};

// With an arc that is empty, a gap, and news that nobody has asked for yet.
struct Subject {
    ComPtr<IUnknown> geometry;
    ComPtr<Line> held;

    explicit Subject(const ComPtr<IUnknown>& object) : geometry(object), held(Create<Line>(LineCore{{1, 1}, {2, 2}})) {
        Query<IZAware>(geometry)->PutZAware(VARIANT_TRUE);
        const auto segments = Query<ISegmentCollection>(geometry);
        const auto arc = Create<CircularArc>();
        arc->PutCoordsByAngle(Create<Point>(WKSPoint{0, 0}).Get(), 0, 1, -1);
        segments->AddSegment(held.Get(), nullptr, nullptr);
        segments->AddSegment(arc.Get(), nullptr, nullptr);
        segments->AddSegment(Create<Line>(LineCore{{2, 2}, {9, 3}}).Get(), nullptr, nullptr);
        double length = 0;
        Query<ICurve>(geometry)->Length(&length);
        held->PutFromPoint(Create<Point>(WKSPoint{0, 1}).Get());
    }
};

class EveryMethod : public testing::Test {
protected:
    template <class I, class... Types>
    void Try(const char* name, HRESULT (I::*method)(Types...)) {
        constexpr size_t kMostFaults = 30;
        const std::function<ComPtr<IUnknown>()> kinds[] = {
            [] { return Query<IUnknown>(Create<Polyline>()); }, [] { return Query<IUnknown>(Create<Polygon>()); },
            [] { return Query<IUnknown>(Create<Path>()); }, [] { return Query<IUnknown>(Create<Ring>()); }};
        for (const auto& make : kinds) {
            if (!Query<I>(make())) continue;
            ++calls_;
            bool happened = true;
            for (size_t allowed = 0; happened && allowed < kMostFaults; ++allowed) {
                Subject subject(make());
                const auto target = Query<I>(subject.geometry);
                const std::tuple<Types...> values{arguments_.Make<Types>()...};
                try {
                    AllocationFault fault(allowed);
                    std::apply([&](const Types&... each) { return (target.Get()->*method)(each...); }, values);
                    happened = fault.Happened();
                } catch (...) {
                    ADD_FAILURE() << name << " lets an exception out";
                    return;
                }
                arguments_.Release();
            }
        }
    }

    int calls_ = 0;
    Arguments arguments_;
};

}  // namespace

TEST_F(EveryMethod, KeepsExceptionsIn) {
#define METHOD(I, name) Try(#I "::" #name, &I::name);
#include "GeometryMethods.inc"
#undef METHOD
    EXPECT_GT(calls_, 900);
}

}  // namespace ZEPH
