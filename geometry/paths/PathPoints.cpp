// A path as a list of points.

#include "geometry/base/MixedReferences.h"
#include "geometry/base/VertexTransform.h"
#include "geometry/enumerators/VertexWalk.h"
#include "geometry/paths/PathBase.h"
#include "geometry/points/Point.h"
#include "geometry/points/PointList.h"

namespace ZEPH {

// Reading

// Index -1 is the last vertex.
size_t PathBase::IndexOfVertex(int32_t index) const {
    const size_t count = store_.PointCount();
    return IndexOf(index == -1 ? static_cast<int32_t>(count) - 1 : index, count);
}

// Calls show(i, vertex). A ring goes on across its closing vertex, which then does not count.
template <class Show>
void PathBase::ForEachVertex(int32_t index, int32_t count, Show&& show) {
    const size_t size = store_.PointCount(), last = LastVertex();
    // Sums are kept in 64 bits, so that first + wanted cannot overflow for large arguments.
    const int64_t first = index == -1 ? static_cast<int64_t>(last) : index;
    // Of a single vertex, one must be asked for.
    if (count == -1 && size == 1) throw FailedCall{GEOMETRY_E_INDEX};
    // A count of -1 runs to the end of the list: with 5 vertices and index 2, wanted is 3. Such a
    // run ends exactly at size and so does not wrap.
    const int64_t wanted = count == -1 ? static_cast<int64_t>(size) - first : count;
    // A run wraps only if it goes past the closing vertex. In a ring of 5 vertices, index 3 with
    // count 2 gives 3 and 4, closing vertex included; index 3 with count 4 gives 3, 0, 1, 2, as
    // vertex 4 would repeat vertex 0.
    const bool wraps = isRing_ && last > 0 && first >= 0 && first <= static_cast<int64_t>(last) &&
                       first + wanted > static_cast<int64_t>(size);
    // RangeOf is called for its check alone, before the first call of show. For a wrapping run the
    // part after the wrap is checked: in the example 4 - (4 - 3) = 3 vertices from 0.
    if (!wraps) RangeOf(first, wanted, size);
    else RangeOf(0, wanted - (static_cast<int64_t>(last) - first), size);
    const int64_t beforeWrap = wraps ? static_cast<int64_t>(last) - first : wanted;
    for (int64_t i = 0; i < wanted; ++i) {
        show(static_cast<size_t>(i), static_cast<size_t>(i < beforeWrap ? first + i : i - beforeWrap));
    }
}

HRESULT PathBase::PointCount(int32_t* count) { return Give(count, static_cast<int32_t>(store_.PointCount())); }

HRESULT PathBase::QueryPointAt(int32_t index, IPoint* point) {
    return !point ? E_POINTER : Ask<IPointCollection>([&] {
        ShowVertex(IndexOfVertex(index), *point);
        return S_OK;
    });
}
HRESULT PathBase::GetPoint(int32_t index, IPoint** point) {
    return GiveMade(point, [&] {
        auto made = Create<Point>();
        Check(QueryPointAt(index, made.Get()));
        return made;
    });
}
HRESULT PathBase::QueryPoints(int32_t index, int32_t count, IPoint* const* points) {
    return !points ? E_POINTER : Ask<IPointCollection>([&] {
        ForEachVertex(index, count, [&](size_t i, size_t vertex) {
            // Null entries are noticed one at a time during the walk, so the points before a null
            // one are already filled when the call fails.
            if (!points[i]) throw FailedCall{E_POINTER};
            ShowVertex(vertex, *points[i]);
        });
        return S_OK;
    });
}
HRESULT PathBase::QueryWKSPoints(int32_t index, int32_t count, WKSPoint* points) {
    return !points ? E_POINTER : Ask<IPointCollection>([&] {
        ForEachVertex(index, count, [&](size_t i, size_t vertex) {
            const VertexRecord v = store_.VertexAt(vertex);
            points[i] = ZEPH::IsEmpty(WKSPoint{v.x, v.y}) ? kEmptyPoint : WKSPoint{v.x, v.y};
        });
        return S_OK;
    });
}
HRESULT PathBase::QueryWKSPointZs(int32_t index, int32_t count, WKSPointZ* points) {
    return !points ? E_POINTER : Ask<IPointCollection>([&] {
        ForEachVertex(index, count, [&](size_t i, size_t vertex) {
            const VertexRecord v = store_.VertexAt(vertex);
            // Emptiness is judged by x and y alone; an empty vertex loses its z too, as the whole
            // constant takes its place.
            points[i] = ZEPH::IsEmpty(WKSPoint{v.x, v.y}) ? kEmptyPointZ : WKSPointZ{v.x, v.y, v.z};
        });
        return S_OK;
    });
}

// Changing. All of it comes down to vertices that take the place of others.

void PathBase::ReplaceBy(int32_t index, int32_t removeCount, VertexArrays points) {
    // The range is worked out against the present vertex count, so after one replacement the next
    // call counts in the changed list. RemovePoints relies on this.
    const ElementRange range = RangeToReplace(index, removeCount, store_.PointCount());
    store_.ReplaceVertices(range.first, range.count, std::move(points));
}

static VertexArrays VerticesFrom(IPointCollection& points, ISpatialReference* reference) {
    // If OwnPath finds a PathBase behind the interface, its arrays are taken in one go and brought
    // from that path's reference to the wanted one. Other collections are read through their
    // points.
    PathBase* const own = OwnPath(&points);
    if (!own) return VerticesOf(PointsOf(points), reference);
    VertexArrays vertices = own->Store().Vertices();
    BringInto(reference, vertices, own->Reference());
    return vertices;
}

// Plain numbers are taken for coordinates of the path's reference.
HRESULT PathBase::InsertVertices(int32_t index, int32_t removeCount, int32_t count, const auto* records) {
    // Null is accepted with a count of 0, which then only removes. A negative count has to be
    // turned away before the cast to size_t below, where -1 would become a huge length.
    if (!records && count > 0) return E_POINTER;
    if (count < 0) return E_INVALIDARG;
    return Change<IPointCollection>(PathChange::Anything, [&] {
        ReplaceBy(index, removeCount, VertexArrays(std::span(records, static_cast<size_t>(count))));
    });
}

// Mind the order: count comes before removeCount here, while InsertVertices takes removeCount
// first. Both are int32_t, so the compiler does not notice a swap.
HRESULT PathBase::ReplacePoints(int32_t index, int32_t count, int32_t removeCount, IPoint* const* points) {
    if (!points && count > 0) return E_POINTER;
    if (count < 0) return E_INVALIDARG;
    return Change<IPointCollection>(PathChange::Anything, [&] {
        const auto all = PointsFrom(count, points);
        const ElementRange range = RangeToReplace(index, removeCount, store_.PointCount());
        // AdoptedReference is told whether the change covers all old vertices, which also holds
        // for an empty path, as 0 == 0. It has to come before VerticesOf, which works with
        // reference_, and after the range is known.
        const AdoptedReference adopted(reference_, range.count == store_.PointCount(), all);
        store_.ReplaceVertices(range.first, range.count, VerticesOf(all, reference_.Get()));
    });
}
HRESULT PathBase::InsertPoints(int32_t index, int32_t count, IPoint* const* points) {
    return ReplacePoints(index, count, 0, points);
}
HRESULT PathBase::AddPoints(int32_t count, IPoint* const* points) { return ReplacePoints(-1, count, 0, points); }
HRESULT PathBase::SetPoints(int32_t count, IPoint* const* points) { return ReplacePoints(0, count, -1, points); }
HRESULT PathBase::InsertWKSPoints(int32_t index, int32_t count, const WKSPoint* points) {
    return InsertVertices(index, 0, count, points);
}
HRESULT PathBase::AddWKSPoints(int32_t count, const WKSPoint* points) { return InsertVertices(-1, 0, count, points); }
HRESULT PathBase::SetWKSPoints(int32_t count, const WKSPoint* points) { return InsertVertices(0, -1, count, points); }
HRESULT PathBase::InsertWKSPointZs(int32_t index, int32_t count, const WKSPointZ* points) {
    return InsertVertices(index, 0, count, points);
}
HRESULT PathBase::AddWKSPointZs(int32_t count, const WKSPointZ* points) { return InsertVertices(-1, 0, count, points); }
HRESULT PathBase::SetWKSPointZs(int32_t count, const WKSPointZ* points) { return InsertVertices(0, -1, count, points); }

HRESULT PathBase::ReplacePointCollection(int32_t index, int32_t removeCount, IPointCollection* points) {
    return !points ? E_POINTER : Change<IPointCollection>(PathChange::Anything, [&] {
        const ElementRange range = RangeToReplace(index, removeCount, store_.PointCount());
        const AdoptedReference adopted(reference_, range.count == store_.PointCount(),
                                       {Query<IGeometry>(points).Get()});
        // VerticesFrom has returned before ReplaceVertices is entered, so the new vertices are
        // gathered while the store is unchanged. This matters if the collection passed in is this
        // very path.
        store_.ReplaceVertices(range.first, range.count, VerticesFrom(*points, reference_.Get()));
    });
}
HRESULT PathBase::InsertPointCollection(int32_t index, IPointCollection* points) {
    return ReplacePointCollection(index, 0, points);
}
HRESULT PathBase::AddPointCollection(IPointCollection* points) { return ReplacePointCollection(-1, 0, points); }
HRESULT PathBase::SetPointCollection(IPointCollection* points) { return ReplacePointCollection(0, -1, points); }

HRESULT PathBase::AddPoint(IPoint* point, const VARIANT* before, const VARIANT* after) {
    return !point ? E_POINTER : Change<IPointCollection>(PathChange::Anything, [&] {
        const size_t count = store_.PointCount();
        // After a vertex that an empty path does not have yet comes the first.
        const bool isFirst = count == 0 && !(before && before->vt != VT_ERROR);
        // A given before goes to PositionToAdd even on an empty path, while an after by itself is
        // passed over there. VT_ERROR is how Automation marks an optional argument left out, so it
        // counts like null.
        const size_t position = isFirst ? 0 : PositionToAdd(before, after, count);
        const AdoptedReference adopted(reference_, count == 0, {point});
        store_.ReplaceVertices(position, 0, VertexArrays(std::vector{VertexOf(*point, reference_.Get())}));
    });
}

HRESULT PathBase::RemovePoints(int32_t index, int32_t count) {
    return Change<IPointCollection>(PathChange::Anything, [&] {
        const size_t size = store_.PointCount();
        const int64_t end = int64_t{index} + count;
        // In a ring of 5 vertices, index 3 with count 3 gives end = 6, more than 5, so vertices 3,
        // 0 and 1 are meant. A count of -1 does not wrap and is left to RangeToReplace.
        const bool wraps =
            isRing_ && index > 0 && static_cast<size_t>(index) < size && count > 0 && end > static_cast<int64_t>(size);
        if (!wraps) return ReplaceBy(index, count, VertexArrays());
        // The closing vertex goes with those before it.
        const int64_t fromStart = end - static_cast<int64_t>(LastVertex());
        // Checked against index, so that the part at the start cannot reach into the part at the
        // end, and before either removal, while the store is still whole.
        RangeOf(0, fromStart, static_cast<size_t>(index));
        // The end goes first: removing from the start would shift the vertices, and index would
        // then point elsewhere.
        ReplaceBy(index, -1, VertexArrays());
        ReplaceBy(0, static_cast<int32_t>(fromStart), VertexArrays());
    });
}

HRESULT PathBase::UpdatePoint(int32_t index, IPoint* point) {
    return !point ? E_POINTER : Change<IPointCollection>(PathChange::Anything, [&] {
        const size_t i = IndexOfVertex(index);
        const VertexRecord vertex = VertexOf(*point, reference_.Get());
        // A ring whose last vertex is 1 has one segment, and both its ends are the same joint. A
        // curve gets both ends in one call, so they do not come apart in between; a segment
        // without ICurve2 goes on to PutVertex.
        if (LastVertex() == 1 && IsJointOfRing(i)) {
            const auto segment = store_.SegmentAt(0);
            if (const auto curve = Query<ICurve2>(segment)) {
                Check(curve->PutEndPoints(point, point));
                store_.VertexAt(i);  // takes notice
                return;
            }
        }
        PutVertex(i, vertex);
    });
}

HRESULT PathBase::GetEnumVertices(IEnumVertex** vertices) {
    return GiveMade(vertices, [&] { return EnumerateVertices(*this); });
}

// IPointCollection6

HRESULT PathBase::PutVertexAttributeAt(int32_t index, VertexAttributeType type, double value) {
    if (!IsVertexAttribute(type)) return E_FAIL;
    if (!IsAwareOf(type)) return Report<IPointCollection6>(NotAwareOf(type));
    return Change<IPointCollection>(PathChange::Attributes, [&] {
        const size_t i = IndexOfVertex(index);
        // The joint of a ring is stored twice, at 0 and at LastVertex(), and both must keep the
        // same value. LastVertex() - i gives the other one: with 5 vertices 0 becomes 4 and 4
        // becomes 0.
        if (IsJointOfRing(i)) store_.PutAttribute(LastVertex() - i, type, value);
        store_.PutAttribute(i, type, value);
    });
}

HRESULT PathBase::GetVertexAttributeAt(int32_t index, VertexAttributeType type, double* value) {
    if (!value) return E_POINTER;
    if (!IsVertexAttribute(type)) return E_FAIL;
    if (!IsAwareOf(type)) return Report<IPointCollection6>(NotAwareOf(type));
    return Ask<IPointCollection>([&] {
        const VertexRecord v = store_.VertexAt(IndexOfVertex(index));
        *value = type == kVertexZ ? v.z : type == kVertexM ? v.m : v.id;
        return S_OK;
    });
}

}  // namespace ZEPH
