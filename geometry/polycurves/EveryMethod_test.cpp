// No exception leaves the library, whatever is asked of a geometry, and however little memory there is.

#include <gtest/gtest.h>

#include <thread>
#include <tuple>

#include "runtime/AllocationFaults.h"
#include "zeph/Zeph.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace ZEPH {

namespace {

// An object for each interface that is asked for, and room for all that is handed out.
class Arguments {
public:
    Arguments() {
        const auto point = CreateObject<IPoint>(CLSID_Point), end = CreateObject<IPoint>(CLSID_Point);
        point->PutCoords(1, 2);
        end->PutCoords(2, 4);
        Add(point);
        const auto line = CreateObject<ILine>(CLSID_Line);
        line->PutCoords(point.Get(), end.Get());
        Add(line);
        const WKSPoint ring[] = {{0, 0}, {0, 3}, {3, 3}, {3, 0}, {0, 0}};
        for (const GUID& kind : {CLSID_Polyline, CLSID_Polygon, CLSID_Path, CLSID_Ring, CLSID_Multipoint}) {
            const auto points = CreateObject<IPointCollection4>(kind);
            points->SetWKSPoints(5, ring);
            Add(points);
        }
        const auto envelope = CreateObject<IEnvelope>(CLSID_Envelope);
        envelope->PutCoords(0, 0, 2, 2);
        Add(envelope);
        Add(CreateObject<IVector3D>(CLSID_Vector3D));
        Add(CreateObject<IRay>(CLSID_Ray));
        Add(CreateObject<ITransformation>(CLSID_AffineTransformation2D));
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

    template <class T>
    void Add(const ComPtr<T>& object) {
        objects_.push_back(Query<IUnknown>(object));
    }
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

static ComPtr<IPoint> At(double x, double y) {
    const auto point = CreateObject<IPoint>(CLSID_Point);
    point->PutCoords(x, y);
    return point;
}
static ComPtr<ILine> LineBetween(const ComPtr<IPoint>& from, const ComPtr<IPoint>& to) {
    const auto line = CreateObject<ILine>(CLSID_Line);
    line->PutCoords(from.Get(), to.Get());
    return line;
}

// With an arc that is empty, a gap, and news that nobody has asked for yet.
struct Subject {
    ComPtr<ISegmentCollection> geometry;
    ComPtr<ILine> held = LineBetween(At(1, 1), At(2, 2));

    explicit Subject(const GUID& kind) : geometry(CreateObject<ISegmentCollection>(kind)) {
        Query<IZAware>(geometry)->PutZAware(VARIANT_TRUE);
        const auto arc = CreateObject<ICircularArc>(CLSID_CircularArc);
        arc->PutCoordsByAngle(At(0, 0).Get(), 0, 1, -1);
        const ComPtr<ISegment> segments[] = {Query<ISegment>(held), Query<ISegment>(arc),
                                             Query<ISegment>(LineBetween(At(2, 2), At(9, 3)))};
        for (const auto& segment : segments) geometry->AddSegment(segment.Get(), nullptr, nullptr);
        double length = 0;
        Query<ICurve>(geometry)->Length(&length);
        held->PutFromPoint(At(0, 1).Get());
    }
};

class EveryMethod : public testing::Test {
protected:
    template <class I, class... Types>
    void Try(const char* name, HRESULT (I::*method)(Types...)) {
        constexpr size_t kMostFaults = 30;
        for (const GUID& kind : {CLSID_Polyline, CLSID_Polygon, CLSID_Path, CLSID_Ring}) {
            if (!CreateObject<I>(kind)) continue;
            ++calls_;
            bool happened = true;
            for (size_t allowed = 0; happened && allowed < kMostFaults; ++allowed) {
                Subject subject(kind);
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

// What comes in records and as bytes only a caller who knows the method can release, so it is not counted as leaks. In a
// thread of its own, no memory of other tests is used again for it.
TEST_F(EveryMethod, KeepsExceptionsIn) {
    std::thread([&] {
#ifdef __SANITIZE_ADDRESS__
        const __lsan::ScopedDisabler isReleasedByNobody;
#endif
#define METHOD(I, name) Try(#I "::" #name, &I::name);
#include "GeometryMethods.inc"
#undef METHOD
    }).join();
    EXPECT_GT(calls_, 900);
}

}  // namespace ZEPH
