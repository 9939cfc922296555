/*
 * Keeps a set of points together with two things derived from them, a level of simplicity and an
 * optional grid index, and answers centroids, window queries, copies and comparisons from them.
 * Changes are announced through three nested notices, which lower the simplicity and, once
 * positions are involved, drop the index. Assign replaces all points through BeginAnew, and Clone
 * is an Assign to a new object. The index is built by the first query that may use it and lasts
 * until positions change or indexing is turned off.
 */
#include "geometry/points/Multipoint.h"

#include <algorithm>

#include "geometry/points/Envelope.h"
#include "geometry/points/Point.h"
#include "math/base/KahanSum.h"
#include "runtime/ClassTable.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

const ClassRow kMultipointClass = RowOf<Multipoint>();

// Life

Multipoint::Multipoint() = default;
Multipoint::~Multipoint() = default;

// Enough when positions stay put: the grid is built from positions alone, so it is kept.
// Simplicity still drops, because two points at one place may have differed only in an attribute.
void Multipoint::AttributesChange() {
    DoubtSimplicity();
    changed_ = true;
}

void Multipoint::PositionsChange() {
    index_.reset();
    AttributesChange();
}

// Unknown is set last, over the milder doubt that PositionsChange leaves, since nothing learned
// about the old points carries over.
void Multipoint::PointsChange() {
    PositionsChange();
    simplicity_ = Simplicity::Unknown;
}

// Resets the simplicity and marks the object changed, so a caller that knows better, as Assign and
// Clone do, has to set those fields afterwards.
void Multipoint::BeginAnew(uint32_t awareness, ISpatialReference* reference, VertexArrays vertices) {
    PointsChange();
    store_.Assign(std::move(vertices));
    store_.PutAwareness(awareness & kAllVertexAttributes);
    Check(PutSpatialReference(reference));
}

// IGeometry5

// Of those that are not empty. Sums of coordinates in the millions would lose what distances from the first point keep.
static WKSPoint MeanOf(std::span<const WKSPoint> positions) {
    WKSPoint first = kEmptyPoint;
    KahanSum x, y;
    double count = 0;
    for (const WKSPoint& p : positions) {
        if (IsEmpty(p)) continue;
        // The count is tested before it grows, so the first point that is not empty becomes the
        // origin of the sums.
        if (count++ == 0) first = p;
        x += p.x - first.x;
        y += p.y - first.y;
    }
    // For (1000000, 5) and (1000002, 9) the sums are 2 and 4, the count is 2, and the mean is
    // (1000000 + 1, 5 + 2) = (1000001, 7). The test for zero avoids a division by zero when no
    // point counts.
    return count == 0 ? kEmptyPoint : first + WKSPoint{x.Value() / count, y.Value() / count};
}

HRESULT Multipoint::GetCentroid(IPoint** centroid) {
    return GiveMade(centroid, [&] { return Create<Point>(MeanOf(store_.Vertices().positions), reference_.Get()); });
}

// IPointCollection3 and ISpatialIndex

HRESULT Multipoint::GetPoints(int32_t index, int32_t count, IPoint** points) {
    return !points ? E_POINTER : Done([&] { HandOut(RangeToRead(index, count, store_.Count()), points); });
}

static constexpr size_t kFewPoints = 30;  // to look at all of them takes no longer

bool Multipoint::MayIndex() const { return allowsIndexing_ && store_.Count() >= kFewPoints; }

const PointGrid& Multipoint::Index(std::span<const WKSPoint> positions) {
    // The positions matter only while the grid is being built; later calls return the existing
    // grid and ignore them.
    if (!index_) index_ = std::make_unique<PointGrid>(positions);
    return *index_;
}

HRESULT Multipoint::GetIndexedEnumVertices(IGeometry* query, IEnumVertex** vertices) {
    // With indexing off or fewer than 30 points the query is not looked at, and the enumeration is
    // that of GetEnumVertices.
    if (!MayIndex()) return GetEnumVertices(vertices);
    return GiveMade(vertices, [&] {
        if (!query) throw FailedCall{E_POINTER};
        const auto window = Create<Envelope>();
        Check(query->QueryEnvelope(window.Get()));
        const WKSEnvelope here = RectOf(EnvelopeIn(window.Get(), reference_.Get()).Get());
        // Like the index, the arrays are up to date unless a point has changed behind the multipoint's back.
        const std::vector<WKSPoint>& positions = (index_ ? store_.Vertices(0, 0) : store_.Vertices()).positions;
        // The grid is asked with the query's bounding rectangle, not its shape, so points beside a
        // slanted line can be among the results.
        return EnumerateVertices(store_, *This(), Index(positions).Within(here, positions));
    });
}

HRESULT Multipoint::PutAllowIndexing(VARIANT_BOOL allow) {
    allowsIndexing_ = allow != VARIANT_FALSE;
    // Turning indexing on builds nothing yet; turning it off frees the grid at once.
    if (!allowsIndexing_) index_.reset();
    return S_OK;
}

HRESULT Multipoint::Invalidate() {
    PositionsChange();
    return S_OK;
}

// IAttributeAwareness

HRESULT Multipoint::PutAttributeAwareness(uint32_t mask) {
    // Tests for attributes about to be lost, so it must precede the call that changes the
    // awareness. With awareness 011 and mask 001, 011 & 110 = 010, and points that differed only
    // there may now be alike. Gaining attributes raises no doubt.
    if (Awareness() & ~mask) DoubtSimplicity();
    return PointListAttributes::PutAttributeAwareness(mask);
}

// IZCollection and IMCollection

HRESULT Multipoint::GetZMin(double* zMin) {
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

// The points of any implementation, as they are now.
static VertexArrays CopyOfVertices(IPointCollection& collection) {
    // Our own class gives its arrays directly; other implementations are read through their point
    // objects.
    Multipoint* const own = Own<Multipoint>(&collection);
    return own ? own->Points().Vertices() : VerticesOf(PointsOf(collection));
}

HRESULT Multipoint::Clone(IClone** copy) {
    return GiveMade(copy, [&] {
        auto twin = Create<Multipoint>();
        Check(twin->Assign(this));
        // Assign marks the twin as changed, but a fresh copy starts out unchanged.
        twin->changed_ = false;
        return twin;
    });
}

// The source's point objects are not shared.
HRESULT Multipoint::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto geometry = Query<IMultipoint>(source);
    const auto collection = Query<IPointCollection>(source);
    if (!geometry || !collection) return Report<IGeometry>(kWrongGeometryKind);
    // Without this, assigning a multipoint to itself would needlessly reset its index, simplicity
    // and indexing permission.
    if (geometry.Get() == This()) return S_OK;
    return Done([&] {
        const auto* const own = Own<Multipoint>(source);
        VARIANT_BOOL isSimple = VARIANT_FALSE;
        if (const auto topology = Query<ITopologicalOperator>(source)) Check(topology->IsKnownSimple(&isSimple));
        // The arguments are complete before BeginAnew starts, so a failure while reading the
        // source leaves this multipoint as it was.
        BeginAnew(AttributeAwareness(source), SpatialReferenceOf(*geometry).Get(), CopyOfVertices(*collection));
        // Must follow BeginAnew, which sets Unknown. Our own class passes on its exact level;
        // another implementation can only say yes, which counts as Known.
        simplicity_ = !isSimple ? Simplicity::Unknown : own ? own->simplicity_ : Simplicity::Known;
        allowsIndexing_ = false;
    });
}

// Points are compared in their order, with the attributes that both multipoints are aware of.
HRESULT Multipoint::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto geometry = Query<IMultipoint>(other);
    const auto collection = Query<IPointCollection>(other);
    // Another kind of geometry is an answer, not an error: equal stays false.
    if (!geometry || !collection) return S_FALSE;
    return AtBoundary([&] {
        int32_t count = 0;
        Check(collection->PointCount(&count));
        // Counts are compared first, which spares copying the other's vertices when they cannot
        // match.
        if (static_cast<size_t>(count) != store_.Count()) return S_FALSE;
        if (!SpatialReferencesEqual(reference_.Get(), SpatialReferenceOf(*geometry).Get())) return S_FALSE;
        const uint32_t common = Awareness() & AttributeAwareness(other);
        const ToleranceScope tolerances(This(), Awareness());
        return Answer(equal, AreEqual(store_.Vertices(), CopyOfVertices(*collection), common, tolerances));
    });
}

// IMSnap

HRESULT Multipoint::SnapMs() {
    // Comes before the tests, so even a call that snaps nothing drops the index and resets the
    // simplicity.
    PointsChange();
    if (!SnapsM(reference_.Get()) || !IsAwareOf(kVertexM)) return S_OK;
    return AtBoundary([&] {
        // Snapping works on a copy, so when it fails the stored measures keep their values.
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
        // Called for its effect alone: the extent is worked out again now that the summaries are
        // forgotten.
        store_.Extent();
    });
}

HRESULT Multipoint::QueryVertexCheck(NonSimpleReason* reason) {
    return AtBoundary([&] {
        const auto isEmpty = [](const WKSPoint& p) { return ZEPH::IsEmpty(p); };
        const bool someEmpty = std::ranges::any_of(store_.Vertices().positions, isEmpty);
        return Give(reason, someEmpty ? NonSimpleReason::EmptyPart : NonSimpleReason::None);
    });
}

HRESULT Multipoint::EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) {
    // What callers have always been told, as if every point were an object in a list with room for half as many more.
    constexpr uint64_t kObject = 488, kPoint = 316, kPointAttributes = 48;
    // For 10 points with attributes, room is max(8, 15) = 15 and each is 364, giving 488 + 3640 +
    // 15 * 8 = 4248 bytes with 8-byte pointers. For 3 points room is 8, not 4, and for none it is
    // 0.
    const uint64_t count = store_.Count(), room = count ? std::max<uint64_t>(8, count * 3 / 2) : 0;
    const uint64_t each = kPoint + (store_.Awareness() ? kPointAttributes : 0);
    return GiveMemory(bytes, kObject + count * each + room * sizeof(void*), withoutSpatialReference);
}

}  // namespace ZEPH
