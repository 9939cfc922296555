// The walk over the points of a store.

#include <algorithm>
#include <optional>

#include "geometry/base/GeometryObject.h"
#include "geometry/points/PointStore.h"
#include "geometry/enumerators/VertexEnumerator.h"
#include "zeph/Collections.h"

namespace ZEPH {

namespace {

class StoreWalk final : public VertexEnumerator<StoreWalk, IEnumVertex, IEnumGeometry> {
public:
    static constexpr ClassInfo kClass{NameUuid("PointCollectionImplEnumVertex"), u"PointCollectionImplEnumVertex",
                                      u"\"zeph.PointCollectionImplEnumVertex\""};
    static constexpr int32_t kPartAtEnds = 0;

    StoreWalk(PointStore& store, IUnknown& owner, std::optional<std::vector<int32_t>> indexes)
        : store_(store),
          owner_(&owner),
          indexes_(std::move(indexes)),
          count_(static_cast<int32_t>(indexes_ ? indexes_->size() : store.Count())) {}

    // Points that come later do not count; some may go.
    int32_t Count() const { return indexes_ ? count_ : std::min(count_, static_cast<int32_t>(store_.Count())); }
    int32_t PartAt(int32_t) const { return 0; }
    // Of those that an index has found, the place among them.
    int32_t PartToldAt(int32_t i) const { return indexes_ ? i : 0; }
    int32_t IndexAt(int32_t i) const { return indexes_ ? (*indexes_)[static_cast<size_t>(i)] : i; }
    ComPtr<IPoint> PointAt(int32_t i) { return IsThere(i) ? store_.PointAt(Vertex(i)) : nullptr; }
    bool QueryPointAt(int32_t i, IPoint* point) {
        if (IsThere(i)) store_.QueryPoint(Vertex(i), point);
        return IsThere(i);
    }

    // As geometries, for those that an index has found.
    bool Withholds(const GUID& id) const { return id == IEnumGeometry::Id && !indexes_; }
    using VertexEnumerator::Next;
    HRESULT Next(IGeometry** geometry) override {
        if (!geometry) return E_POINTER;
        ComPtr<IPoint> point;
        const HRESULT result = Next(point.Receive(), nullptr, nullptr);
        *geometry = Query<IGeometry>(point).Detach();
        return result;
    }
    HRESULT Count(int32_t* count) override { return Give(count, Count()); }

    // This one step has never told the part.
    HRESULT QueryPrevious(IPoint* point, int32_t*, int32_t* vertex) override {
        return VertexEnumerator::QueryPrevious(point, nullptr, vertex);
    }
    HRESULT SetAt(int32_t, int32_t index) override {
        if (index < 0) return GEOMETRY_E_INDEX;
        const int32_t last = Count() - 1;
        const HRESULT result = StandAt(std::min(index, last));
        return index <= last ? result : S_FALSE;
    }
    HRESULT Clone(IEnumVertex** copy) override {
        return GiveMade(copy, [&] {
            return indexes_ ? Create<StoreWalk>(store_, *owner_.Get(), indexes_) : Create<StoreWalk>(*this);
        });
    }

    // NaN keeps the coordinate.
    HRESULT PutX(double x) override {
        return !HasValue(x) ? S_OK : Change([&](size_t i) { store_.PutX(i, x); });
    }
    HRESULT PutY(double y) override {
        return !HasValue(y) ? S_OK : Change([&](size_t i) { store_.PutY(i, y); });
    }
    HRESULT PutZ(double z) override { return PutKnown(kVertexZ, z); }
    HRESULT PutM(double m) override { return PutKnown(kVertexM, m); }
    HRESULT PutID(int32_t id) override { return PutKnown(kVertexID, id); }
    HRESULT PutAttribute(VertexAttributeType type, double value) override {
        return Change([&](size_t i) { store_.PutAttribute(i, type, value); });
    }

private:
    size_t Vertex(int32_t i) const { return static_cast<size_t>(IndexAt(i)); }
    bool IsThere(int32_t i) const { return Vertex(i) < store_.Count(); }

    HRESULT PutKnown(VertexAttributeType type, double value) {
        return store_.Awareness() & type ? PutAttribute(type, value) : Report<IEnumVertex>(NotAwareOf(type));
    }
    template <class Put>
    HRESULT Change(Put&& put) {
        if (!IsOnElement() || !IsThere(Current())) return S_OK;
        return AtBoundary([&] {
            put(Vertex(Current()));
            const auto collection = Query<IGeometryCollection>(owner_);
            return collection ? collection->GeometriesChanged() : S_OK;
        });
    }

    PointStore& store_;  // within the owner
    const ComPtr<IUnknown> owner_;
    const std::optional<std::vector<int32_t>> indexes_;
    const int32_t count_;
};

}  // namespace

ComPtr<IEnumVertex> EnumerateVertices(PointStore& store, IUnknown& owner) {
    return Create<StoreWalk>(store, owner, std::nullopt);
}
ComPtr<IEnumVertex> EnumerateVertices(PointStore& store, IUnknown& owner, std::vector<int32_t> indexes) {
    return Create<StoreWalk>(store, owner, std::move(indexes));
}

}  // namespace ZEPH
