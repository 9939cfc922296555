// Simple multipoints, and what can be made of one.
//
// A multipoint is simple when no point is empty and no two are the same on the grid of the spatial reference. Points at
// one point differ by the attributes that the multipoint is aware of.

#include <algorithm>
#include <cmath>
#include <tuple>

#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/PolycurveTopology.h"
#include "math/lines/LineKernels.h"
#include "math/base/ConvexHull.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/precision/Precision.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

// Simplicity

// Simplifying never fails for want of a grid: what none can hold is compared as it is.
static VertexArrays SnappedAsFarAsPossible(VertexArrays vertices, ISpatialReference2* reference, uint32_t awareness) {
    // Where the reference does not snap x and y, or the whole snap succeeds, the work ends here;
    // what follows is for vertices that the grid refused.
    if (!SnapsXY(reference) || Succeeded(Snap(vertices, *reference, awareness))) return vertices;
    // This is a copy, so moving its origin below leaves the grid of the spatial reference as it
    // was.
    Grid grid = PrecisionOf(reference).grid;
    // Heights are snapped on their own, without positions, so that a position out of range does
    // not keep them off the grid. A failure is ignored, in keeping with the rule above.
    if (awareness & kVertexZ) std::ignore = grid.Snap({}, vertices.zs);
    if (Succeeded(grid.Snap(vertices.positions))) return vertices;
    // Some points lie beyond the domain: for them, a grid just as fine begins at the points themselves.
    const WKSEnvelope extent = EnvelopeOf(vertices.positions);
    // The cell size stays and only the origin moves. With a scale of 10, the points -1000000 and
    // -999999.99 both land on -1000000 and are then found to be the same.
    if (Succeeded(grid.PutXY(extent.xMin, extent.yMin, grid.xyScale))) std::ignore = grid.Snap(vertices.positions);
    return vertices;
}

namespace {

// The result of one comparison of all points, shared by IsSimpleEx, which needs the reason, and
// Simplify, which needs the indexes. These count into the vertices that were given to
// SimpleFormOf.
struct SimpleForm {
    std::vector<int32_t> kept;  // sorted by x, y, ID, height and measure
    NonSimpleReason reason = NonSimpleReason::None;
};

// The point goes along, so that sorting seldom has to look elsewhere.
struct SortKey {
    WKSPoint position;
    int32_t index;
};

}  // namespace

// Sorts the points that are not empty and keeps the first of each run of equal ones. From (2,1),
// (1,5), (1,5), (1,2) come the indexes 3, 1, 0; index 2 is dropped and the reason is
// DuplicatePoint. The vertices should be snapped beforehand, since x and y are compared exactly.
static SimpleForm SimpleFormOf(const VertexArrays& vertices, uint32_t awareness) {
    std::vector<SortKey> keys;
    keys.reserve(vertices.Count());
    for (size_t i = 0; i < vertices.Count(); ++i) {
        // Empty points get no key. That they are fewer than the vertices is what reveals them at
        // the end.
        if (!IsEmpty(vertices.positions[i])) keys.push_back({vertices.positions[i], static_cast<int32_t>(i)});
    }
    const auto attributesOf = [&](const SortKey& key) {
        return vertices.AttributesAt(static_cast<size_t>(key.index), awareness);
    };
    const auto compare = [&](const SortKey& a, const SortKey& b) {
        if (a.position.x != b.position.x) return a.position.x < b.position.x ? -1 : 1;
        if (a.position.y != b.position.y) return a.position.y < b.position.y ? -1 : 1;
        // Attributes are fetched only when two positions are equal, and without awareness such
        // points are the same whatever their attributes hold.
        return awareness ? Compare(attributesOf(a), attributesOf(b)) : 0;
    };
    // Of equal points, the first stays.
    std::ranges::sort(keys, [&](const SortKey& a, const SortKey& b) {
        const int order = compare(a, b);
        // The index settles ties, which makes the order definite though std::ranges::sort is not
        // stable.
        return order != 0 ? order < 0 : a.index < b.index;
    });

    SimpleForm form;
    form.kept.reserve(keys.size());
    for (size_t i = 0; i < keys.size(); ++i) {
        // After sorting, equal points are neighbours, so a look at the one before is enough.
        if (i == 0 || compare(keys[i - 1], keys[i]) != 0) form.kept.push_back(keys[i].index);
    }
    if (form.kept.size() < keys.size()) form.reason = NonSimpleReason::DuplicatePoint;
    // Set last on purpose of order: with both empty and duplicate points, EmptyPart replaces
    // DuplicatePoint.
    if (keys.size() < vertices.Count()) form.reason = NonSimpleReason::EmptyPart;
    return form;
}

HRESULT Multipoint::IsKnownSimple(VARIANT_BOOL* isKnownSimple) {
    // Any state but Unknown counts here, while IsSimpleEx and Simplify take their short way for
    // Known alone.
    return Answer(isKnownSimple, simplicity_ != Simplicity::Unknown || store_.Count() == 0);
}

// The caller's word is taken without a look at the points. After VARIANT_TRUE, Simplify changes
// nothing until the state is reset; VARIANT_FALSE forces a new look.
HRESULT Multipoint::PutIsKnownSimple(VARIANT_BOOL isKnownSimple) {
    simplicity_ = isKnownSimple ? Simplicity::Known : Simplicity::Unknown;
    return S_OK;
}

HRESULT Multipoint::IsSimpleEx(NonSimpleReason* reason, VARIANT_BOOL* isSimple) {
    if (reason) *reason = NonSimpleReason::None;
    if (simplicity_ == Simplicity::Known || store_.Count() == 0) return Answer(isSimple, true);
    return AtBoundary([&] {
        // The comparison works on a snapped copy, so asking does not move the stored points.
        const VertexArrays vertices = SnappedAsFarAsPossible(store_.Vertices(), reference_.Get(), Awareness());
        const SimpleForm form = SimpleFormOf(vertices, Awareness());
        if (reason) *reason = form.reason;
        const bool isTrue = form.reason == NonSimpleReason::None;
        // Only a good result is remembered. After a bad one, the next call compares all points
        // again.
        if (isTrue) simplicity_ = Simplicity::Known;
        return Answer(isSimple, isTrue);
    });
}

// Leaves the points snapped, sorted and without empty or equal ones, so their order and indexes
// may change. With the state Known it does nothing at all, not even snapping.
HRESULT Multipoint::Simplify() {
    if (simplicity_ == Simplicity::Known || store_.Count() == 0) return PutIsKnownSimple(VARIANT_TRUE);
    return Done([&] {
        VertexArrays vertices = SnappedAsFarAsPossible(store_.Vertices(), reference_.Get(), Awareness());
        // All comparing is done before the first change to the store, so an exception up to here
        // leaves the points as they were.
        const SimpleForm form = SimpleFormOf(vertices, Awareness());
        PointsChange();
        store_.PutVertices(std::move(vertices));
        // The indexes were made from the snapped vertices, which stand in the same order as the
        // stored ones, so they fit once those have been put in place.
        store_.Keep(form.kept);
        // Recorded after the changes to the points, for which the earlier state no longer counts.
        simplicity_ = Simplicity::Known;
    });
}

// New geometries

ComPtr<Multipoint> Multipoint::Pick(std::span<const int32_t> indexes) {
    // Makes a new multipoint with the same awareness and spatial reference. The points come in the
    // order of the indexes, and an index may be repeated, which ConvexHull uses to close its ring.
    auto picked = Create<Multipoint>();
    picked->BeginAnew(Awareness(), reference_.Get(), store_.Vertices().Pick(indexes));
    return picked;
}

// Points have no boundary, so the answer is an empty multipoint rather than null.
HRESULT Multipoint::Boundary(IGeometry** boundary) {
    return GiveMade(boundary, [&]() -> ComPtr<IMultipoint> { return Pick({}); });
}

static ComPtr<IGeometry> BufferOf(Point& point, double distance) {
    ComPtr<IGeometry> buffer;
    Check(point.Buffer(distance, buffer.Receive()));
    return buffer;
}

// Points at one position of the grid make one circle. At no distance, or one within the tolerance, several have no area.
HRESULT Multipoint::Buffer(double distance, IGeometry** buffer) {
    return GiveMade(buffer, [&]() -> ComPtr<IGeometry> {
        // A single point decides for itself about any distance, negative ones included, so none of
        // the checks below apply to it.
        if (store_.Count() == 1) return BufferOf(*store_.CopyOf(0), distance);
        // The square has to be finite too: 1e300 is a valid double, but its square overflows. NaN
        // and infinite distances fail here as well.
        if (!std::isfinite(distance * distance)) throw FailedCall{Report<ITopologicalOperator>(kOutOfBounds)};
        std::vector<WKSPoint> positions = store_.Vertices().positions;
        const auto count = static_cast<int32_t>(positions.size());
        // Positions of a multipoint in any state but Unknown are used as they are. Snapping
        // changes only the local copy.
        if (simplicity_ == Simplicity::Unknown && SnapsXY(reference_.Get()) &&
            Failed(reference_->SnapPoints(count, positions.data()))) {
            throw FailedCall{Report<IGeometry>(kOutOfBounds)};
        }
        std::erase_if(positions, [](const WKSPoint& p) { return ZEPH::IsEmpty(p); });
        std::ranges::sort(positions, LexicographicLess);
        positions.erase(std::unique(positions.begin(), positions.end()), positions.end());
        // Several points may have come down to one position; they then get the same treatment as a
        // single point, also for a negative distance.
        if (positions.size() == 1) return BufferOf(*Create<Point>(positions[0], reference_.Get()), distance);
        if (distance < 0 && !positions.empty()) {
            throw FailedCall{Report<ITopologicalOperator>({GEOMETRY_E_NEGATIVE_BUFFER, 531})};
        }
        // fmax returns its other argument when one is NaN, so a reference without a tolerance
        // counts as 0 here.
        const double tolerance = std::fmax(PrecisionOf(reference_.Get()).Tolerance(Ordinate::XY), 0);
        if (positions.empty() || distance <= tolerance) return NewGeometry(CLSID_Polygon, reference_.Get());
        const auto isLost = [&](const WKSPoint& p) {  // in the last digits of the coordinates
            // Near 4000000 the limit is about 3.6e-9. A distance of 1e-12 would vanish when added
            // to such a coordinate, and the circle would shrink to its centre.
            return distance <= 0x1p-50 * std::max(std::abs(p.x), std::abs(p.y));
        };
        // One such position is enough to refuse the whole buffer, even if the others lie near the
        // origin.
        if (std::ranges::any_of(positions, isLost)) throw FailedCall{Report<ITopologicalOperator>(kOutOfBounds)};
        PolycurveData discs = operators::DiscsAbout(positions, distance, reference_.Get());
        return ComPtr<IGeometry>(NewPolycurve(std::move(discs), reference_.Get(), PolyBase::Simplicity::Known)->This());
    });
}

// The target gets the points of the source, its awareness and its spatial reference.
static void HandOver(Multipoint& source, IGeometry& target) {
    // The interface is asked for before the target is touched, so one that takes no points keeps
    // its content. Reference and awareness are set before the points arrive. Both callers pass a
    // fresh Pick, because SetPointCollection shares point objects with its source.
    const auto points = RequiredInterface<IPointCollection>(&target);
    Check(target.PutSpatialReference(SpatialReferenceOf(*source.This()).Get()));
    Check(target.SetEmpty());
    if (const auto awareness = Query<IAttributeAwareness>(&target)) {
        Check(awareness->PutAttributeAwareness(source.Awareness()));
    }
    Check(points->SetPointCollection(&source));
}

// A polygon, the line between the ends of a row of points, or the point at which all lie.
HRESULT Multipoint::ConvexHull(IGeometry** hull) {
    return GiveMade(hull, [&]() -> ComPtr<IGeometry> {
        const ToleranceScope tolerances(This(), 0, Enclosing::Replace);
        std::vector<WKSPoint> positions = store_.Vertices().positions;
        std::vector<int32_t> order(positions.size());
        // The first entries of order, as many as there are corners, become indexes into the stored
        // points, so the corners keep their attributes.
        const size_t corners = ZEPH::ConvexHull(positions, order, std::sqrt(8) * tolerances.xy);
        if (corners == 0) throw FailedCall{Report<ITopologicalOperator>(kEmptyGeometry)};
        if (corners == 1) return ComPtr<IPoint>(store_.CopyOf(static_cast<size_t>(order[0])));
        order.resize(corners);
        // A ring ends where it begins: four corners give five indexes. The line of two corners
        // stays open.
        if (corners > 2) order.push_back(order[0]);
        auto outline = NewGeometry(corners == 2 ? CLSID_Polyline : CLSID_Polygon, reference_.Get());
        HandOver(*Pick(order), *outline);
        // The outline is declared simple, so a later Simplify need not work on it.
        Check(RequiredInterface<ITopologicalOperator2>(outline)->PutIsKnownSimple(VARIANT_TRUE));
        return outline;
    });
}

// Clips

// The multipoint itself keeps its point objects; any other result gets copies.
HRESULT Multipoint::QueryClipped(IEnvelope* envelope, IGeometry* result) {
    if (!envelope || !result) return E_POINTER;
    if (!SpatialReferencesMatch(This(), envelope)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
    return Done([&] {
        const WKSEnvelope window = Normalized(RectOf(envelope));
        const VertexArrays& vertices = store_.Vertices();
        // The indexes are gathered before anything changes, because the result may be this very
        // multipoint.
        std::vector<int32_t> inside;
        for (size_t i = 0; i < vertices.Count(); ++i) {
            if (ZEPH::Contains(window, vertices.positions[i])) inside.push_back(static_cast<int32_t>(i));
        }
        Multipoint* const own = Own<Multipoint>(result);
        if (own == this) {
            PointsChange();
            store_.Keep(inside);
        } else if (own) {
            // BeginAnew replaces the points, awareness and reference of the other multipoint,
            // while settings such as allowed indexing stay.
            own->BeginAnew(Awareness(), reference_.Get(), vertices.Pick(inside));
        } else {
            HandOver(*Pick(inside), *result);
        }
    });
}

HRESULT Multipoint::Clip(IEnvelope* envelope) { return QueryClipped(envelope, This()); }

// To what the spatial reference can hold, with a margin.
HRESULT Multipoint::ClipToDomain() {
    static constexpr double kMarginInSteps = 100;
    const Grid grid = PrecisionOf(reference_.Get()).grid;
    if (!grid.HasXY()) return S_OK;
    // The negative amount shrinks the domain. At a scale of 10, a hundred steps are 10 units taken
    // off at each side.
    const WKSEnvelope domain = Expanded(grid.XYDomain(), -kMarginInSteps / grid.xyScale);
    return AtBoundary([&] { return Clip(Create<Envelope>(domain).Get()); });
}

// Points on the cutter go to the left. The right side comes in reverse.
HRESULT Multipoint::Cut(IPolyline* cutter, IGeometry** left, IGeometry** right) {
    if (!cutter || (!left && !right)) return E_POINTER;
    if (left) *left = nullptr;
    if (right) *right = nullptr;
    if (!SpatialReferencesMatch(This(), cutter)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
    return Done([&] {
        std::vector<int32_t> onLeft, onRight;
        const std::vector<WKSPoint> positions = store_.Vertices().positions;
        const auto point = Create<Point>(kEmptyPoint, reference_.Get());
        for (size_t i = 0; i < positions.size(); ++i) {
            // The cutter is not asked about empty points; they keep this value and so go to the
            // left.
            VARIANT_BOOL isRight = VARIANT_FALSE;
            if (!ZEPH::IsEmpty(positions[i])) {
                Check(point->PutCoords(positions[i].x, positions[i].y));
                // With both tangents extended, points beyond the ends of the cutter have a side
                // too.
                Check(cutter->QueryPointAndDistance(ExtendBothTangents, point.Get(), VARIANT_FALSE, nullptr, nullptr,
                                                    nullptr, &isRight));
            }
            (isRight ? onRight : onLeft).push_back(static_cast<int32_t>(i));
        }
        std::ranges::reverse(onRight);
        // Both parts exist before either is handed out, so a failure leaves both of the caller's
        // pointers null.
        ComPtr<Multipoint> leftPart = Pick(onLeft), rightPart = Pick(onRight);
        if (left) *left = leftPart.Detach()->This();
        if (right) *right = rightPart.Detach()->This();
    });
}

// Overlays

HRESULT Multipoint::IntersectToBag(IGeometry* other, IGeometry** result) {
    // The plain form is the extended one with its flag off.
    return IntersectToBagEx(other, VARIANT_FALSE, result);
}

HRESULT Multipoint::ConstructUnionEx(IEnumGeometry* geometries, VARIANT_BOOL leaveCut) {
    // The notice comes before the union is written into this multipoint, so it also holds when
    // that call fails midway.
    PositionsChange();
    return operators::ConstructUnion(leaveCut, This(), geometries);
}

}  // namespace ZEPH
