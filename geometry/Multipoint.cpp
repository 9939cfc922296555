/*
 * Implements a collection of points that is a geometry itself: centroid, search by window, heights
 * and measures, copying, comparison and snapping. Coordinates and attributes live in store_, and
 * the other members describe them: a grid for searching, built at the first query that needs it, a
 * changed flag and whether the points are known to be simple. Code that alters points has to call
 * PointsChange, or the grid and the simple flag would speak of points that are gone. Assign and
 * IsEqual also accept multipoints of foreign implementations, read through VerticesOf.
 */
#include "geometry/Multipoint.h"

#include "geometry/Envelope.h"
#include "geometry/Point.h"
#include "geometry/SegmentAttributes.h"
#include "platform/foundation/KahanSum.h"
#include "runtime/ClassTable.h"
#include "runtime/ToleranceScopes.h"
#include "spatialref/Comparison.h"

namespace ZEPH {

const ClassRow kMultipointClass = RowOf<Multipoint>();

// For changes to the points themselves. Invalidate alone drops the grid and marks a change but
// leaves knownSimple_ standing.
void Multipoint::PointsChange() {
    Invalidate();
    knownSimple_ = false;
}

// IGeometry to IGeometry5

HRESULT Multipoint::GetCentroid(IPoint** centroid) {
    if (!centroid) return E_POINTER;
    *centroid = nullptr;
    return AtBoundary([&] {
        // Sums of coordinates in the millions would lose what distances from the first point keep.
        const std::vector<WKSPoint>& places = store_.Vertices().places;
        // Empty points have no share in the mean. If all are empty or there are none, `first` is
        // the end, the loop does not run and `first` is never read.
        const auto first = std::ranges::find_if_not(places, [](const WKSPoint& p) { return ZEPH::IsEmpty(p); });
        KahanSum x, y;
        double count = 0;
        for (auto p = first; p != places.end(); ++p) {
            if (ZEPH::IsEmpty(*p)) continue;
            x += p->x - first->x;
            y += p->y - first->y;
            ++count;
        }
        // For x of 5000000 and 5000002 the distances are 0 and 2, their mean is 1, and the result
        // is 5000001.
        const WKSPoint mean = count == 0 ? kEmptyPoint : *first + WKSPoint{x.Value() / count, y.Value() / count};
        *centroid = Create<Point>(mean, reference_.Get()).Detach();
        return S_OK;
    });
}

// IPointCollection3 and ISpatialIndex

HRESULT Multipoint::GetPoints(int32_t index, int32_t count, IPoint** points) {
    return !points ? E_POINTER : Done([&] { HandOut(RangeToRead(index, count, store_.Count()), points); });
}

static constexpr size_t kFewPoints = 30;           // to look at all of them takes no longer

HRESULT Multipoint::GetIndexedEnumVertices(IGeometry* query, IEnumVertex** vertices) {
    // On this path every vertex is handed out and the query is not looked at, not even for null.
    // Callers must therefore be ready for vertices outside the window.
    if (!allowsIndexing_ || store_.Count() < kFewPoints) return GetEnumVertices(vertices);
    if (!vertices) return E_POINTER;
    *vertices = nullptr;
    if (!query) return E_POINTER;
    return Done([&] {
        const auto window = Create<Envelope>();
        Check(query->QueryEnvelope(window.Get()));
        const std::vector<WKSPoint>& places = store_.Vertices().places;
        // Built once and kept until Invalidate. The grid is searched together with the places it
        // was built from, so the two must not drift apart.
        if (!index_) index_ = std::make_unique<PointGrid>(places);
        *vertices = EnumerateVertices(store_, *This(), index_->Within(window->Rectangle(), places)).Detach();
    });
}

// Allowing builds nothing yet. Forbidding drops the grid at once and, by way of Invalidate, also
// sets the changed flag.
HRESULT Multipoint::PutAllowIndexing(VARIANT_BOOL allow) {
    allowsIndexing_ = allow != VARIANT_FALSE;
    return allowsIndexing_ ? S_OK : Invalidate();
}

HRESULT Multipoint::Invalidate() {
    index_.reset();
    changed_ = true;
    return S_OK;
}

// IZCollection and IMCollection

HRESULT Multipoint::GetZMin(double* zMin) {
    // This and the methods below ask for awareness first, so that a multipoint without heights or
    // measures reports an error instead of working on values it does not have.
    return IsAwareOf(kVertexZ) ? QueryAttributeLow(kVertexZ, zMin) : Report<IZCollection>(kNotZAware);
}
HRESULT Multipoint::GetZMax(double* zMax) {
    return IsAwareOf(kVertexZ) ? QueryAttributeHigh(kVertexZ, zMax) : Report<IZCollection>(kNotZAware);
}
HRESULT Multipoint::MultiplyZs(double factor) {
    return IsAwareOf(kVertexZ) ? MultiplyAttribute(kVertexZ, factor) : Report<IZCollection>(kNotZAware);
}
HRESULT Multipoint::OffsetZs(double offset) {
    return IsAwareOf(kVertexZ) ? OffsetAttribute(kVertexZ, offset) : Report<IZCollection>(kNotZAware);
}
HRESULT Multipoint::GetMMin(double* mMin) {
    return IsAwareOf(kVertexM) ? QueryAttributeLow(kVertexM, mMin) : Report<IMCollection>(kNotMAware);
}
HRESULT Multipoint::GetMMax(double* mMax) {
    return IsAwareOf(kVertexM) ? QueryAttributeHigh(kVertexM, mMax) : Report<IMCollection>(kNotMAware);
}
HRESULT Multipoint::MultiplyMs(double factor) {
    return IsAwareOf(kVertexM) ? MultiplyAttribute(kVertexM, factor) : Report<IMCollection>(kNotMAware);
}
HRESULT Multipoint::OffsetMs(double offset) {
    return IsAwareOf(kVertexM) ? OffsetAttribute(kVertexM, offset) : Report<IMCollection>(kNotMAware);
}

// IClone

// The points of any implementation, as they are now. Those of a foreign one are gathered in `room`.
static const VertexArrays& VerticesOf(IPointCollection& collection, VertexArrays& room) {
    // An own multipoint is not copied: the result refers to its store and follows later changes
    // there. Otherwise it refers to `room`, which must live as long as the result is used.
    if (Multipoint* const own = Own<Multipoint>(&collection)) return own->Points().Vertices();
    const std::vector<ComPtr<IPoint>> points = PointsOf(collection);
    // Sized by places first, so that each point's attributes can then be put at its index.
    room = VertexArrays(std::vector<WKSPoint>(points.size()));
    for (size_t i = 0; i < points.size(); ++i) {
        room.places[i] = PositionOf(points[i].Get());
        room.PutAttributes(i, AttributesOf(points[i].Get()));
    }
    return room;
}

HRESULT Multipoint::Clone(IClone** copy) {
    if (!copy) return E_POINTER;
    *copy = nullptr;
    return Done([&] {
        const auto twin = Create<Multipoint>();
        Check(twin->Assign(this));
        // Assign marks the twin as changed; a fresh copy starts unchanged.
        twin->changed_ = false;
        *copy = ComPtr<Multipoint>(twin).Detach();
    });
}

// Everything is read from the source before anything here is altered. A failure while reading thus
// leaves this multipoint as it was, and assigning it to itself works.
HRESULT Multipoint::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto geometry = Query<IGeometry>(source);
    const auto collection = Query<IPointCollection>(source);
    GeometryTypeCode type{};
    if (geometry) geometry->GeometryType(&type);
    if (type != GeometryTypeCode::Multipoint || !collection) return Report<IGeometry>(kWrongGeometryKind);
    return Done([&] {
        // `vertices` is a copy, although VerticesOf returns a reference, and can be moved into the
        // store below.
        VertexArrays room, vertices = VerticesOf(*collection, room);
        const uint32_t awareness = AttributeAwareness(source);
        VARIANT_BOOL isSimple = VARIANT_FALSE;
        if (const auto operators = Query<ITopologicalOperator>(source)) operators->IsKnownSimple(&isSimple);
        ComPtr<ISpatialReference> reference;
        Check(geometry->GetSpatialReference(reference.Receive()));

        // Has to come before knownSimple_ is taken over, because it clears that flag.
        PointsChange();
        store_.Assign(std::move(vertices));
        store_.PutAwareness(awareness);
        PutSpatialReference(reference.Get());
        knownSimple_ = isSimple != VARIANT_FALSE;
        // Permission to index is not copied; it must be given again through PutAllowIndexing.
        allowsIndexing_ = false;
    });
}

// Points are compared in their order.
HRESULT Multipoint::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto geometry = Query<IMultipoint>(other);
    const auto collection = Query<IPointCollection>(other);
    // Another kind of geometry is an answer, not an error: `equal` is already false.
    if (!geometry || !collection) return S_FALSE;
    return AtBoundary([&] {
        ComPtr<ISpatialReference> reference;
        Check(geometry->GetSpatialReference(reference.Receive()));
        if (!SpatialReferencesEqual(reference_.Get(), reference.Get())) return S_FALSE;
        int32_t count = 0;
        Check(collection->PointCount(&count));
        // Compared before any points are fetched, which for a foreign collection means one object
        // for each.
        if (static_cast<size_t>(count) != store_.Count()) return S_FALSE;
        // Only attributes that both sides are aware of count. If this one has z and m and the
        // other only m, differing heights do not matter.
        const uint32_t common = store_.Awareness() & AttributeAwareness(other);
        const ToleranceScope tolerances(This(), store_.Awareness());
        VertexArrays room;
        return Answer(equal, AreEqual(store_.Vertices(), VerticesOf(*collection, room), common, tolerances));
    });
}

// IMSnap

HRESULT Multipoint::SnapMs() {
    // Happens even if nothing is snapped afterwards, so each call marks the multipoint as changed
    // and no longer known to be simple.
    PointsChange();
    if (!SnapsM(reference_.Get()) || !IsAwareOf(kVertexM)) return S_OK;
    return AtBoundary([&] {
        // Snapping works on a copy, which replaces the measures only on success. If one of them
        // does not fit the grid, the store keeps all its old values.
        std::vector<double> ms = store_.Vertices().ms;
        if (ms.empty()) return S_OK;
        if (Failed(reference_->SnapVertices(static_cast<int32_t>(ms.size()), nullptr, ms.data(), nullptr))) {
            return Report<IGeometry>(kOutOfBounds);
        }
        store_.Edit([&](VertexArrays& vertices) { vertices.ms = std::move(ms); });
        return S_OK;
    });
}

// IInternalGeometryMethods and IGeometryMemoryEstimatorImpl

HRESULT Multipoint::RefreshEnvelopeCache() {
    return Done([&] {
        store_.ForgetSummaries();
        // Called for its effect: the extent is worked out now, and not when someone next asks for
        // it.
        store_.Extent();
    });
}

HRESULT Multipoint::QueryVertexCheck(NonSimpleReason* reason) {
    return AtBoundary([&] {
        const auto isEmpty = [](const WKSPoint& p) { return ZEPH::IsEmpty(p); };
        // A single empty point is enough for EmptyPart; a multipoint without points gives None.
        const bool someEmpty = std::ranges::any_of(store_.Vertices().places, isEmpty);
        return Give(reason, someEmpty ? NonSimpleReason::EmptyPart : NonSimpleReason::None);
    });
}

HRESULT Multipoint::EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) {
    // GiveMemory adds the share of the spatial reference unless the flag excludes it.
    return GiveMemory(bytes, 488 + store_.MemoryInUse(), withoutSpatialReference);
}

}  // namespace ZEPH
