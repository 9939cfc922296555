/*
 * Lets callers walk through the points that a search or a split has found. Both enumerators keep
 * their positions in a vector and describe them by index through Count, PartAt, IndexAt and
 * PointAt, while the stepping comes from VertexEnumerator. ArrayEnumerator adds what they share:
 * stricter pointer checks, cloning and changes to the current point. The enumerator of splits can
 * be walked in two orders, which share a single current index.
 */
#include "geometry/enumerators/CurvePointEnumerators.h"

#include <numeric>
#include <tuple>

#include "geometry/enumerators/VertexEnumerator.h"

namespace ZEPH {

namespace {

// Changes reach the points that were handed out, not the curve.
template <class Class, class I>
class ArrayEnumerator : public VertexEnumerator<Class, I> {
    using Steps = VertexEnumerator<Class, I>;

public:
    // Here the indexes are no less required than the point.
    HRESULT Next(IPoint** point, int32_t* part, int32_t* vertex) override {
        // A missing pointer is refused before the step, so the failed call does not move the
        // position.
        return part && vertex ? Steps::Next(point, part, vertex) : E_POINTER;
    }
    HRESULT QueryNext(IPoint* point, int32_t* part, int32_t* vertex) override {
        return part && vertex ? Steps::QueryNext(point, part, vertex) : E_POINTER;
    }
    HRESULT Previous(IPoint** point, int32_t* part, int32_t* vertex) override {
        return part && vertex ? Steps::Previous(point, part, vertex) : E_POINTER;
    }
    HRESULT QueryPrevious(IPoint* point, int32_t* part, int32_t* vertex) override {
        return part && vertex ? Steps::QueryPrevious(point, part, vertex) : E_POINTER;
    }

    // Ignores the vertex and looks for the first position whose part is not less than the one
    // asked for. This needs parts in ascending order. With parts 0, 0, 1, asking for 1 leads to
    // index 2; asking for 5 leads to the end and gives S_FALSE.
    HRESULT SetAt(int32_t part, int32_t) override {
        int32_t first = 0;
        while (first < this->Self().Count() && this->Self().PartAt(first) < part) ++first;
        this->StandAt(first);
        return first < this->Self().Count() ? S_OK : S_FALSE;
    }
    // The copy has a position of its own from here on, but its ComPtrs lead to the same points, so
    // a change through one enumerator shows in the other.
    HRESULT Clone(IEnumVertex** copy) override {
        if (!copy) return E_POINTER;
        *copy = nullptr;
        return AtBoundary([&] {
            *copy = Create<Class>(this->Self()).Detach();
            return S_OK;
        });
    }
    HRESULT PutX(double x) override {
        return Change([x](IPoint* point) { return point->PutX(x); });
    }
    HRESULT PutY(double y) override {
        return Change([y](IPoint* point) { return point->PutY(y); });
    }
    HRESULT PutZ(double z) override { return PutAttribute(kVertexZ, z); }
    HRESULT PutM(double m) override { return PutAttribute(kVertexM, m); }
    // A double holds any int32_t exactly, so the ID is not altered on its way.
    HRESULT PutID(int32_t id) override { return PutAttribute(kVertexID, id); }
    HRESULT PutAttribute(VertexAttributeType type, double value) override {
        return Change([=](IPoint* point) { return point->PutVertexAttribute(type, value); });
    }

private:
    template <class Put>
    HRESULT Change(Put&& put) {
        // Before the first and after the last position there is no point to change, which is
        // S_FALSE and no error.
        const auto point = this->CurrentPoint();
        return point ? put(point.Get()) : S_FALSE;
    }
};

class FoundPoints final : public ArrayEnumerator<FoundPoints, IEnumPointAndDistance> {
public:
    static constexpr ClassInfo kClass{NameUuid("PointAndDistanceEnumVertex"), u"PointAndDistanceEnumVertex",
                                      u"\"zeph.PointAndDistanceEnumVertex\""};

    explicit FoundPoints(std::vector<FoundPoint> positions) : positions_(std::move(positions)) {}

    int32_t Count() const { return static_cast<int32_t>(positions_.size()); }
    int32_t PartAt(int32_t i) const { return positions_[i].part; }
    int32_t IndexAt(int32_t i) const { return positions_[i].segment; }
    ComPtr<IPoint> PointAt(int32_t i) const { return positions_[i].point; }

    // A mark covers the stretch up to the next point, so the mark of the position before tells of
    // the stretch that ends here. The first position has none before it and gets false.
    HRESULT IsPreviousMarked(VARIANT_BOOL* isMarked) override {
        return Answer(isMarked, Current() > 0 && IsOnElement() && positions_[Current() - 1].marked);
    }
    HRESULT IsMarked(VARIANT_BOOL* isMarked) override {
        return Answer(isMarked, IsOnElement() && positions_[Current()].marked);
    }
    HRESULT IsRightSide(VARIANT_BOOL* isRight) override {
        return Answer(isRight, IsOnElement() && positions_[Current()].right);
    }
    // Away from any position the caller gets kNoValue, not a distance of 0, which could be a real
    // one.
    HRESULT GetDistanceAlong(double* distance) override {
        return Give(distance, IsOnElement() ? positions_[Current()].distanceAlong : kNoValue);
    }

private:
    std::vector<FoundPoint> positions_;
};

class SplitPoints final : public ArrayEnumerator<SplitPoints, IEnumSplitPoint> {
public:
    static constexpr ClassInfo kClass{NameUuid("SplitPointEnumVertex"), u"SplitPointEnumVertex",
                                      u"\"zeph.SplitPointEnumVertex\""};

    explicit SplitPoints(std::vector<SplitPoint> positions)
        : positions_(std::move(positions)), byVertex_(positions_.size()) {
        // Sorts indexes and leaves positions_ in the order of the splits. Splits at (part, vertex)
        // (1, 2), (0, 3), (0, 1) give byVertex_ = {2, 1, 0}. Equal keys stay in the order of the
        // splits.
        std::iota(byVertex_.begin(), byVertex_.end(), 0);
        std::ranges::stable_sort(byVertex_, {}, [&](int32_t i) {
            return std::tuple(positions_[i].part, positions_[i].vertex, positions_[i].distance);
        });
    }

    int32_t Count() const { return static_cast<int32_t>(positions_.size()); }
    int32_t PartAt(int32_t i) const { return positions_[byVertex_[i]].part; }
    int32_t IndexAt(int32_t i) const { return positions_[byVertex_[i]].vertex; }
    ComPtr<IPoint> PointAt(int32_t i) const { return positions_[byVertex_[i]].point; }

    // Steps back from the end go by vertex, so Present must read the index through byVertex_
    // again.
    HRESULT ResetToEnd() override {
        inSplitOrder_ = false;
        return ArrayEnumerator::ResetToEnd();
    }

    HRESULT NextSplitPoint(IPoint** point, int32_t* part, int32_t* vertex) override {
        return StepAlongSplits(1, point, part, vertex);
    }
    HRESULT PreviousSplitPoint(IPoint** point, int32_t* part, int32_t* vertex) override {
        return StepAlongSplits(-1, point, part, vertex);
    }
    HRESULT HasSplitPoints(VARIANT_BOOL* has) override { return Give(has, ToVariantBool(!positions_.empty())); }
    HRESULT GetDistance(double* distance) override { return Give(distance, Present().distance); }
    HRESULT QueryAttributes(VertexAttributeRecord* attributes) override {
        return Give(attributes, Present().attributes);
    }
    HRESULT GetM(double* m) override { return Give(m, Present().attributes.m); }
    HRESULT GetZ(double* z) override { return Give(z, Present().attributes.z); }
    HRESULT GetID(int32_t* id) override { return Give(id, Present().attributes.id); }

private:
    // What the questions are about: the point where the last steps, of either kind, have led.
    SplitPoint Present() const {
        // Stands in for a position when there is none: the distance is kNoValue and the attributes
        // keep their defaults.
        if (!IsOnElement()) return {.distance = kNoValue};
        return positions_[inSplitOrder_ ? Current() : byVertex_[Current()]];
    }
    // Moves the same index that the steps by vertex use, but reads positions_ directly. A caller
    // who changes the order without a reset goes on from that index in the other order. Unlike in
    // Next, part and vertex may be null here.
    HRESULT StepAlongSplits(int32_t direction, IPoint** point, int32_t* part, int32_t* vertex) {
        if (!point) return E_POINTER;
        *point = nullptr;
        inSplitOrder_ = true;
        // The second check keeps the index within positions_. In either case the caller's point
        // stays null.
        if (Skip(direction) != S_OK || !IsOnElement()) return S_FALSE;
        const SplitPoint& position = positions_[Current()];
        if (part) *part = position.part;
        if (vertex) *vertex = position.vertex;
        *point = ComPtr<IPoint>(position.point).Detach();
        return S_OK;
    }

    // Must be declared before byVertex_, whose initializer takes its size from here.
    std::vector<SplitPoint> positions_;
    std::vector<int32_t> byVertex_;
    // Whether the current index counts along positions_ or along byVertex_.
    bool inSplitOrder_ = false;
};

}  // namespace

ComPtr<IEnumPointAndDistance> EnumerateFoundPoints(std::vector<FoundPoint> positions) {
    return Create<FoundPoints>(std::move(positions));
}
ComPtr<IEnumSplitPoint> EnumerateSplitPoints(std::vector<SplitPoint> positions) {
    return Create<SplitPoints>(std::move(positions));
}

}  // namespace ZEPH
