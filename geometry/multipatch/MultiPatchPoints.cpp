// The vertices of a multipatch: each belongs to a part, which grows and shrinks with them.

#include "geometry/base/VertexTransform.h"
#include "geometry/enumerators/VertexEnumerator.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/points/Point.h"
#include "spatialref/components/Arguments.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// A part ends where the next one starts. The last part has no next one, so the vertex count given
// to Start serves as its end: with starts 0 and 4 and 10 vertices, part 1 is {4, 6}.
ElementRange MultiPatch::VerticesOfPart(size_t part) const {
    const size_t first = columns_.Start(part, store_.Count());
    return {first, columns_.Start(part + 1, store_.Count()) - first};
}

// Without a count, all up to the end of the part.
ElementRange MultiPatch::RangeOfPoints(int32_t index, int32_t removeCount) const {
    // The count -1 goes in as 0, so that the index is still checked and range.first can be used
    // below. Without parts there is no part end to look up, and the empty range is the answer.
    const ElementRange range = RangeToReplace(index, removeCount == -1 ? 0 : removeCount, store_.Count());
    if (removeCount != -1 || columns_.PartCount() == 0) return range;
    const ElementRange part = VerticesOfPart(columns_.PartOfVertex(range.first));
    // With parts {0, 4} and {4, 6}, index 6 gives 4 + 6 - 6 = 4 vertices, those from 6 to 9.
    return {range.first, part.first + part.count - range.first};
}

// The vertex at the start of the range chooses the part, so a position where a part begins counts
// as that part. A caller who means the part before it has to use PutPointsInto.
void MultiPatch::PutPoints(ElementRange range, VertexArrays points) {
    PutPointsInto(columns_.PartOfVertex(range.first), range, std::move(points));
}

// The store holds the vertices and the columns hold where each part starts, so both must change by
// the same range and count. Without parts it throws before either is touched, since the vertices
// would belong to nothing.
void MultiPatch::PutPointsInto(size_t part, ElementRange range, VertexArrays points) {
    if (columns_.PartCount() == 0) throw FailedCall{Report<IPointCollection>(kAmbiguousPartType)};
    // Read now, because points is moved into the store before the columns need the count.
    const size_t inserted = points.Count();
    // This is an upper bound, as the vertices that go are not subtracted: replacing 3 of 10 by 5
    // asks for 15, though 12 remain.
    columns_.MakeRoomFor(columns_.PartCount(), store_.Count() + inserted);
    store_.Replace(range.first, range.count, std::move(points));
    columns_.ReplaceVerticesIn(part, range, inserted);
    // Comes last, when the store and the columns agree again.
    PointsChange();
}

// IPointCollection to IPointCollection4

HRESULT MultiPatch::GetPoint(int32_t index, IPoint** point) {
    // The caller gets a copy. Moving that point leaves the multipatch as it is until the point
    // comes back through UpdatePoint.
    return Explain(GiveMade(point, [&] { return store_.CopyOf(IndexOf(index, store_.Count())); }));
}

// After the last point of a part the new one still belongs to it.
HRESULT MultiPatch::AddPoint(IPoint* point, const VARIANT* before, const VARIANT* after) {
    return !point ? E_POINTER : Done([&] {
        // A position past the end is cut to the vertex count, which makes it an append.
        const size_t position = std::min(PositionToAdd(before, after, INT32_MAX), store_.Count());
        // An append counts as "after" too. With parts of 4 and 6 vertices, after 3 and before 4
        // both mean position 4, but the first looks up vertex 3 and extends part 0, while the
        // second looks up vertex 4 and extends part 1. At position 0 there is no vertex before to
        // ask for.
        const bool isAfter = !Arguments::IsGiven(before) && position > 0;
        const ComPtr<IPoint> added(point);
        // Must stand before VerticesOf, which reads the point in terms of reference_. The point's
        // own reference is of interest just while the multipatch has no vertices.
        const AdoptedReference adopted(reference_, store_.Count() == 0, {point});
        PutPointsInto(columns_.PartOfVertex(isAfter ? position - 1 : position), {position, 0},
                      VerticesOf({&added, 1}, reference_.Get()));
    });
}

// One vertex changes, and both ends of a closed ring alike. Where the part is in somebody's hands, it changes there too, if it
// has this vertex: a ring with curves has others, and so has one that its caller has edited.
template <class Edit, class Follow>
HRESULT MultiPatch::ChangeVertex(int32_t index, Edit&& edit, Follow&& follow) {
    // The edit gets an index into the whole multipatch, the follow step an index within the part.
    // The edit runs first and its result is checked before the handed-out part is touched, so a
    // refused edit does not reach that object.
    return Done([&] {
        const size_t i = IndexOf(index, store_.Count()), part = columns_.PartOfVertex(i);
        const auto [first, count] = VerticesOfPart(part);
        const size_t last = first + count - 1;
        const bool isRingEnd = IsRing(columns_.Kind(part)) && (i == first || i == last);
        // Has to be found out before the edit: once one end has moved, the two positions differ
        // and the ring would look open.
        const bool isClosed = Vertices().Position(first) == Vertices().Position(last);
        HRESULT result = S_OK;
        KeepingParts([&] {
            result = edit(static_cast<int32_t>(i));
            // The sum mirrors one end to the other: for a ring from 4 to 9, i = 4 gives 9 and i =
            // 9 gives 4.
            if (Succeeded(result) && isRingEnd && isClosed) result = edit(static_cast<int32_t>(first + last - i));
        });
        Check(result);
        const auto object = held_.Get(part);
        int32_t theirCount = 0;
        if (object) Check(RequiredInterface<IPointCollection>(object)->PointCount(&theirCount));
        // Equal counts are taken as the sign that the object still has the same vertices. Vertex 9
        // of a part that starts at 4 is its vertex 5.
        if (object && static_cast<size_t>(theirCount) == count) Check(follow(*object, static_cast<int32_t>(i - first)));
    });
}

HRESULT MultiPatch::PutVertexAttributeAt(int32_t index, VertexAttributeType type, double value) {
    // Only a type that is a vertex attribute is refused here for want of awareness. Any other type
    // goes on to MultiPatchLayers, which answers for it.
    if (IsVertexAttribute(type) && !IsAwareOf(type)) return Report<IPointCollection6>(NotAwareOf(type));
    return ChangeVertex(
        index, [&](int32_t i) { return MultiPatchLayers::PutVertexAttributeAt(i, type, value); },
        [&](IGeometry& part, int32_t vertex) {
            // A handed-out part may lack an attribute that the multipatch has. That is no failure,
            // as the multipatch already holds the new value.
            if (!(AttributeAwareness(&part) & type)) return S_OK;
            return RequiredInterface<IPointCollection6>(&part)->PutVertexAttributeAt(vertex, type, value);
        });
}
HRESULT MultiPatch::GetVertexAttributeAt(int32_t index, VertexAttributeType type, double* value) {
    // A null value skips this test, so the call below decides what to return for it.
    if (value && IsVertexAttribute(type) && !IsAwareOf(type)) return Report<IPointCollection6>(NotAwareOf(type));
    return MultiPatchLayers::GetVertexAttributeAt(index, type, value);
}

// Goes through ChangeVertex, so a point given for one end of a closed ring is written to the other
// end as well.
HRESULT MultiPatch::UpdatePoint(int32_t index, IPoint* point) {
    return !point ? E_POINTER
                  : ChangeVertex(
                        index, [&](int32_t i) { return MultiPatchLayers::UpdatePoint(i, point); },
                        [&](IGeometry& part, int32_t vertex) {
                            return RequiredInterface<IPointCollection>(&part)->UpdatePoint(vertex, point);
                        });
}

// New points for all the old ones make a single part, of the kind that the first one had. They are read before anything
// goes: they may be our own. So read(put) reads them, and calls put(vertices).
template <class Read>
HRESULT MultiPatch::SetVertices(const void* points, Read&& read) {
    // Both refusals come before read is called, so nothing has been read or removed by then.
    if (!points) return E_POINTER;
    if (columns_.PartCount() == 0) return Report<IPointCollection>(kAmbiguousPartType);
    return Done([&] {
        read([&](VertexArrays vertices) {
            if (columns_.PartCount() > 1) Check(RemoveGeometries(1, -1));
            // The count is taken after the other parts are gone, so the range covers just what is
            // left of the first part.
            PutPoints({0, store_.Count()}, std::move(vertices));
        });
    });
}

HRESULT MultiPatch::SetPoints(int32_t count, IPoint* const* points) {
    return SetVertices(points, [&](auto&& put) {
        const auto all = PointsFrom(count, points);
        // All old vertices go, so the new points may bring their reference even if the multipatch
        // had vertices. It is adopted before VerticesOf uses it.
        const AdoptedReference adopted(reference_, true, all);
        put(VerticesOf(all, reference_.Get()));
    });
}
HRESULT MultiPatch::SetPointCollection(IPointCollection* points) {
    return SetVertices(points, [&](auto&& put) {
        const auto source = RequiredInterface<IGeometry>(points);
        const AdoptedReference adopted(reference_, true, {source.Get()});
        VertexArrays vertices = VerticesIn(*points);
        // VerticesIn gives the coordinates as the source has them, so they are brought from its
        // reference into ours before they are put.
        BringInto(reference_.Get(), vertices, SpatialReferenceOf(*source).Get());
        put(std::move(vertices));
    });
}
// Plain structures carry no reference, so reference_ stays and the numbers are taken as they are.
// The same holds for the next two methods.
HRESULT MultiPatch::SetWKSPoints(int32_t count, const WKSPoint* points) {
    return SetVertices(points, [&](auto&& put) { put(VerticesFrom(count, points)); });
}
HRESULT MultiPatch::SetWKSPointZs(int32_t count, const WKSPointZ* points) {
    return SetVertices(points, [&](auto&& put) { put(VerticesFrom(count, points)); });
}
HRESULT MultiPatch::SetVertexRecords(int32_t count, const VertexRecord* vertices) {
    return SetVertices(vertices, [&](auto&& put) { put(VerticesFrom(count, vertices)); });
}

// The walk over the vertices

namespace {

// Holds no vertices of its own: counts, parts and points are asked of the multipatch at each call,
// and changes go through its methods, so closed rings and handed-out parts follow.
class MultiPatchWalk final : public VertexEnumerator<MultiPatchWalk, IEnumVertex> {
public:
    static constexpr ClassInfo kClass{NameUuid("MultiPatchEnumVertex"), u"MultiPatchEnumVertex",
                                      u"\"zeph.MultiPatchEnumVertex\""};

    explicit MultiPatchWalk(MultiPatch& owner) : owner_(&owner) {}

    int32_t Count() const { return static_cast<int32_t>(owner_->Vertices().Count()); }
    int32_t PartAt(int32_t i) const {
        return static_cast<int32_t>(owner_->Columns().PartOfVertex(static_cast<size_t>(i)));
    }
    int32_t IndexAt(int32_t i) const { return i - owner_->Columns().starts[static_cast<size_t>(PartAt(i))]; }
    bool StopsAtEnds() const { return true; }
    ComPtr<IPoint> PointAt(int32_t i) {
        ComPtr<IPoint> point;
        Check(owner_->GetPoint(i, point.Receive()));
        return point;
    }

    // An index that is too large or -1 is the last one.
    HRESULT SetAt(int32_t part, int32_t index) override {
        const PatchColumns& columns = owner_->Columns();
        const auto parts = static_cast<int32_t>(columns.PartCount());
        // Comes before the index checks, so an empty multipatch gives S_FALSE for any arguments.
        // It also keeps parts - 1 from becoming -1 below.
        if (Count() == 0) return S_FALSE;
        if (part < -1 || index < -1) return GEOMETRY_E_INDEX;
        const auto chosen = static_cast<size_t>(part == -1 || part >= parts ? parts - 1 : part);
        const auto first = static_cast<int32_t>(columns.Start(chosen, 0));
        const auto end = static_cast<int32_t>(columns.Start(chosen + 1, static_cast<size_t>(Count())));
        if (first == end) return S_FALSE;
        // For a part from 4 up to 10, index 2 stands at 6, while -1 and 6 both stand at 9.
        return StandAt(index == -1 || index >= end - first ? end - 1 : first + index);
    }
    HRESULT Clone(IEnumVertex** copy) override {
        // Built by the copy constructor, so both walks share one multipatch.
        return GiveMade(copy, [&] { return Create<MultiPatchWalk>(*this); });
    }

    // NaN keeps the coordinate.
    HRESULT PutX(double x) override { return PutPosition(x, kNoValue); }
    HRESULT PutY(double y) override { return PutPosition(kNoValue, y); }
    HRESULT PutZ(double z) override { return PutAttribute(kVertexZ, z); }
    HRESULT PutM(double m) override { return PutAttribute(kVertexM, m); }
    HRESULT PutID(int32_t id) override { return PutAttribute(kVertexID, id); }
    HRESULT PutAttribute(VertexAttributeType type, double value) override {
        if (!IsOnElement()) return Report<IEnumVertex>(kIndexOutOfRange);
        if (IsVertexAttribute(type) && !(owner_->Awareness() & type)) return Report<IEnumVertex>(NotAwareOf(type));
        return owner_->PutVertexAttributeAt(Current(), type, value);
    }

private:
    HRESULT PutPosition(double x, double y) {
        if (!IsOnElement()) return Report<IEnumVertex>(kIndexOutOfRange);
        return AtBoundary([&] {
            // The point is a copy of the whole vertex. Changing one coordinate and handing it back
            // leaves the other as it was.
            const auto point = PointAt(Current());
            if (HasValue(x)) Check(point->PutX(x));
            if (HasValue(y)) Check(point->PutY(y));
            return owner_->UpdatePoint(Current(), point.Get());
        });
    }

    // A counted reference, so the multipatch lives at least as long as a walk over it.
    const ComPtr<MultiPatch> owner_;
};

}  // namespace

HRESULT MultiPatch::GetEnumVertices(IEnumVertex** vertices) {
    return GiveMade(vertices, [&] { return Create<MultiPatchWalk>(*this); });
}

}  // namespace ZEPH
