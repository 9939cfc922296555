// Simple multipoints, and what can be made of one.
//
// A multipoint is simple when no point is empty and no two are the same on the grid of the spatial reference. Points at
// one place differ by the attributes that the multipoint is aware of.

#include <algorithm>
#include <cmath>

#include "geometry/Envelope.h"
#include "geometry/Multipoint.h"
#include "geometry/SegmentAttributes.h"
#include "operators/LineKernels.h"
#include "operators/OperatorBodies.h"
#include "platform/foundation/ConvexHull.h"
#include "runtime/ToleranceScopes.h"
#include "spatialref/Precision.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

// Simplicity

static void SnapAnywhere(VertexArrays& vertices, ISpatialReference2* reference, uint32_t awareness) {
    // Without a grid for x and y nothing moves at all, heights included. If the ordinary snap
    // succeeds, the work is done.
    if (!SnapsXY(reference) || Succeeded(Snap(vertices, *reference, awareness))) return;
    // Some points lie beyond the domain: there a grid just as fine begins at the points themselves.
    Grid grid = PrecisionOf(reference).grid;
    // The fallback grid starts at the lower left corner of the points and keeps the scale, so the
    // cells stay as wide as before. Should PutXY refuse even this, the places stay unsnapped,
    // while heights are still snapped to their own grid.
    const WKSEnvelope extent = EnvelopeOf(vertices.places);
    if (Succeeded(grid.PutXY(extent.xMin, extent.yMin, grid.xyScale))) grid.Snap(vertices.places);
    if (awareness & kVertexZ) grid.Snap({}, vertices.zs);
}

// The outcome of one pass over the arrays. The indexes refer to the arrays that were passed in, so
// they hold only as long as those keep their order.
struct SimpleForm {
    std::vector<int32_t> kept;         // sorted by x, y, ID, height and measure
    NonSimpleReason reason = NonSimpleReason::None;
};

// Sorting brings equal points next to each other, and one pass then cuts the repeats. Places are
// compared exactly, so the arrays must have been snapped before: that is what makes points in one
// grid cell equal.
static SimpleForm SimpleFormOf(const VertexArrays& vertices, uint32_t awareness) {
    struct Key {
        WKSPoint place;
        int32_t index;
    };
    SimpleForm form;
    std::vector<Key> keys;
    keys.reserve(vertices.Count());
    for (size_t i = 0; i < vertices.Count(); ++i) {
        if (!IsEmpty(vertices.places[i])) keys.push_back({vertices.places[i], static_cast<int32_t>(i)});
    }
    const auto attributesOf = [&](const Key& key) {
        VertexAttributeRecord attributes = vertices.AttributesAt(static_cast<size_t>(key.index));
        // Every record is compared under the awareness of the multipoint. Two points at (1, 1)
        // with IDs 3 and 4 are different when it is aware of IDs, and duplicates when it is aware
        // of nothing.
        attributes.presence = static_cast<uint8_t>(awareness);
        return attributes;
    };
    const auto compareAttributes = [&](const Key& a, const Key& b) {
        return awareness ? Compare(attributesOf(a), attributesOf(b)) : 0;
    };
    std::ranges::sort(keys, [&](const Key& a, const Key& b) {
        if (a.place.x != b.place.x) return a.place.x < b.place.x;
        if (a.place.y != b.place.y) return a.place.y < b.place.y;
        const int order = compareAttributes(a, b);
        // The index settles what is left, because the sort is not stable. So the earliest of
        // several duplicates comes first, and that is the one unique keeps.
        return order != 0 ? order < 0 : a.index < b.index;
    });
    const auto duplicates = std::ranges::unique(
        keys, [&](const Key& a, const Key& b) { return a.place == b.place && compareAttributes(a, b) == 0; });
    if (!duplicates.empty()) form.reason = NonSimpleReason::DuplicatePoint;
    // An empty point outweighs a duplicate as the reason. At this moment keys still has its full
    // size, since unique only moves elements, so the difference counts empty points alone. Of 5
    // vertices with one empty and two alike, 4 keys remain, the reason is EmptyPart, and 3 indexes
    // are kept after the erase.
    if (vertices.Count() > keys.size()) form.reason = NonSimpleReason::EmptyPart;
    keys.erase(duplicates.begin(), duplicates.end());
    form.kept.reserve(keys.size());
    for (const Key& key : keys) form.kept.push_back(key.index);
    return form;
}

HRESULT Multipoint::IsKnownSimple(VARIANT_BOOL* isKnownSimple) {
    // With no points there is nothing that could be empty or repeated, so the flag is not needed.
    return Answer(isKnownSimple, knownSimple_ || store_.Count() == 0);
}

HRESULT Multipoint::PutIsKnownSimple(VARIANT_BOOL isKnownSimple) {
    // The caller is taken at its word. Once this is true, Simplify returns at once and IsSimpleEx
    // answers without looking at the points.
    knownSimple_ = isKnownSimple != VARIANT_FALSE;
    return S_OK;
}

HRESULT Multipoint::IsSimpleEx(NonSimpleReason* reason, VARIANT_BOOL* isSimple) {
    if (reason) *reason = NonSimpleReason::None;
    // S_FALSE means only that simplicity is not known yet, and the points must be examined. A
    // known yes, or a failure, ends the call here with the reason still None.
    if (const HRESULT known = IsKnownSimple(isSimple); known != S_FALSE) return known;
    return AtBoundary([&] {
        // A copy is snapped, so asking never moves the points. The answer is remembered in
        // knownSimple_, and a yes spares the next call this work.
        VertexArrays vertices = store_.Vertices();
        SnapAnywhere(vertices, reference_.Get(), store_.Awareness());
        const SimpleForm form = SimpleFormOf(vertices, store_.Awareness());
        if (reason) *reason = form.reason;
        knownSimple_ = form.reason == NonSimpleReason::None;
        return Answer(isSimple, knownSimple_);
    });
}

HRESULT Multipoint::Simplify() {
    if (knownSimple_) return S_OK;
    return Done([&] {
        // All that can fail in snapping and sorting happens on a copy, before the multipoint
        // itself is touched.
        VertexArrays vertices = store_.Vertices();
        SnapAnywhere(vertices, reference_.Get(), store_.Awareness());
        const SimpleForm form = SimpleFormOf(vertices, store_.Awareness());
        PointsChange();
        // The snapped arrays must be in place before Keep, because the indexes were worked out
        // from them. They come in sorted order: points (2,0), (1,5), (2,0) give the indexes 1, 0.
        store_.Edit([&](VertexArrays& old) { old = std::move(vertices); });
        store_.Keep(form.kept);
        knownSimple_ = true;
    });
}

// New geometries

ComPtr<Multipoint> Multipoint::Pick(std::span<const int32_t> indexes) {
    // The new multipoint takes over awareness and spatial reference even when there are no
    // indexes, which Boundary relies on. An index may occur twice, as when ConvexHull closes a
    // ring.
    auto picked = Create<Multipoint>();
    picked->store_.PutAwareness(store_.Awareness());
    picked->PutSpatialReference(reference_.Get());
    picked->store_.Assign(store_.Vertices().Pick(indexes));
    return picked;
}

HRESULT Multipoint::Boundary(IGeometry** boundary) {
    if (!boundary) return E_POINTER;
    *boundary = nullptr;
    // Points have no boundary, so the answer is an empty multipoint and not an error.
    return Done([&] { *boundary = Pick({}).Detach()->This(); });
}

// The union of circles. Points at one place make one circle.
HRESULT Multipoint::Buffer(double distance, IGeometry** buffer) {
    if (!buffer) return E_POINTER;
    *buffer = nullptr;
    return AtBoundary([&] {
        // A copy, since the steps below move, sort and remove places.
        std::vector<WKSPoint> places = store_.Vertices().places;
        const auto count = static_cast<int32_t>(places.size());
        // Points already known to be simple are not snapped again. Unlike Simplify, which falls
        // back to another grid, this gives up on points beyond the domain.
        if (!knownSimple_ && SnapsXY(reference_.Get()) && Failed(reference_->SnapPoints(count, places.data()))) {
            return Report<IGeometry>(kOutOfBounds);
        }
        std::erase_if(places, [](const WKSPoint& p) { return ZEPH::IsEmpty(p); });
        // unique removes only neighbours, so the places must be sorted first, and empty ones are
        // already gone by then.
        std::ranges::sort(places, LexicographicLess);
        places.erase(std::unique(places.begin(), places.end()), places.end());
        // One place needs no union: the buffer of the point is the whole answer.
        if (places.size() == 1) return Create<Point>(places[0], reference_.Get())->Buffer(distance, buffer);

        auto polygon = CreateObject<IGeometry>(CLSID_Polygon);
        const auto unite = Query<ITopologicalOperator>(polygon);
        const auto circles = CreateObject<IGeometryCollection>(CLSID_GeometryBag);
        if (!unite || !circles) return E_NOTIMPL;
        polygon->PutSpatialReference(reference_.Get());
        // The circles are gathered in a bag first, so that a single union takes them all instead
        // of one union for each point.
        for (const WKSPoint& place : places) {
            ComPtr<IGeometry> circle;
            Check(Create<Point>(place, reference_.Get())->Buffer(distance, circle.Receive()));
            Check(circles->AddGeometry(circle.Get(), nullptr, nullptr));
        }
        // With no places left, the polygon is returned as it was created, with only its spatial
        // reference set.
        if (!places.empty()) Check(unite->ConstructUnion(Query<IEnumGeometry>(circles).Get()));
        *buffer = polygon.Detach();
        return S_OK;
    });
}

// A polygon, the line between the ends of a row of points, or the point at which all lie.
HRESULT Multipoint::ConvexHull(IGeometry** hull) {
    if (!hull) return E_POINTER;
    *hull = nullptr;
    return AtBoundary([&] {
        const ToleranceScope tolerances(This());
        std::vector<WKSPoint> places = store_.Vertices().places;
        std::vector<int32_t> order(places.size());
        // The hull's corners come back as indexes at the front of order, and their count tells
        // which kind of geometry to make. The last argument grows with the tolerance: for 0.001 it
        // is about 0.00283.
        const size_t corners = ZEPH::ConvexHull(places, order, std::sqrt(8) * tolerances.xy);
        if (corners == 0) return Report<ITopologicalOperator>(kEmptyGeometry);
        if (corners == 1) {
            *hull = static_cast<IPoint*>(store_.CopyOf(static_cast<size_t>(order[0])).Detach());
            return S_OK;
        }
        order.resize(corners);
        // A polygon's ring ends where it began, so corners 4, 0, 2 become 4, 0, 2, 4. The line
        // between two corners stays open.
        if (corners > 2) order.push_back(order[0]);
        auto made = CreateObject<IGeometry>(corners == 2 ? CLSID_Polyline : CLSID_Polygon);
        const auto vertices = Query<IPointCollection>(made);
        const auto operators = Query<ITopologicalOperator2>(made);
        if (!vertices || !operators) return E_NOTIMPL;
        PrepareResult(made.Get(), reference_.Get(), store_.Awareness());
        Check(vertices->SetPointCollection(Pick(order).Get()));
        // A convex ring cannot cross itself, so the hull is declared simple without being checked.
        Check(operators->PutIsKnownSimple(VARIANT_TRUE));
        *hull = made.Detach();
        return S_OK;
    });
}

// Clips

HRESULT Multipoint::QueryClipped(IEnvelope* envelope, IGeometry* result) {
    if (!envelope || !result) return E_POINTER;
    return Done([&] {
        const WKSEnvelope window = RectOf(envelope);
        const std::vector<WKSPoint>& places = store_.Vertices().places;
        std::vector<int32_t> inside;
        for (size_t i = 0; i < places.size(); ++i) {
            if (ZEPH::Contains(window, places[i])) inside.push_back(static_cast<int32_t>(i));
        }
        // When the result is this very multipoint, it is cut down in place. Clip depends on this
        // branch, since it passes itself as the result.
        if (Own<Multipoint>(result) == this) {
            PointsChange();
            store_.Keep(inside);
            return;
        }
        const ComPtr<Multipoint> clipped = Pick(inside);
        // Another multipoint of this class takes over the picked points by Assign. A result of
        // some other class must offer IPointCollection, or the call fails with E_NOINTERFACE.
        if (Multipoint* const own = Own<Multipoint>(result)) return Check(own->Assign(clipped.Get()));
        const auto points = Query<IPointCollection>(result);
        if (!points) throw FailedCall{E_NOINTERFACE};
        PrepareResult(result, reference_.Get(), store_.Awareness());
        Check(points->SetPointCollection(clipped.Get()));
    });
}

HRESULT Multipoint::Clip(IEnvelope* envelope) { return QueryClipped(envelope, This()); }
// The density is ignored: a multipoint has no segments that could be densified.
HRESULT Multipoint::ClipDense(IEnvelope* envelope, double) { return Clip(envelope); }
HRESULT Multipoint::QueryClippedDense(IEnvelope* envelope, double, IGeometry* result) {
    return QueryClipped(envelope, result);
}

// To what the spatial reference can hold, with a margin.
HRESULT Multipoint::ClipToDomain() {
    static constexpr double kMarginInSteps = 100;
    const Grid grid = PrecisionOf(reference_.Get()).grid;
    if (!grid.HasXY()) return S_OK;
    // The negative amount shrinks the domain. With an xyScale of 1000, 100 steps make a margin of
    // 0.1.
    const WKSEnvelope domain = Expanded(grid.XYDomain(), -kMarginInSteps / grid.xyScale);
    return AtBoundary([&] { return Clip(Create<Envelope>(domain).Get()); });
}

// Points on the cutter go to the left. The right side comes in reverse.
HRESULT Multipoint::Cut(IPolyline* cutter, IGeometry** left, IGeometry** right) {
    // Either side may be left out, but not both.
    if (!cutter || (!left && !right)) return E_POINTER;
    if (left) *left = nullptr;
    if (right) *right = nullptr;
    return Done([&] {
        std::vector<int32_t> onLeft, onRight;
        const std::vector<WKSPoint> places = store_.Vertices().places;
        const auto point = Create<Point>(kEmptyPoint, reference_.Get());
        for (size_t i = 0; i < places.size(); ++i) {
            VARIANT_BOOL isRight = VARIANT_FALSE;
            point->PutCoords(places[i].x, places[i].y);
            // An empty point has no place to ask the cutter about. It keeps the false set above
            // and so goes to the left.
            if (!ZEPH::IsEmpty(places[i])) {
                Check(cutter->QueryPointAndDistance(Extension::BothTangents, point.Get(), VARIANT_FALSE, nullptr,
                                                    nullptr, nullptr, &isRight));
            }
            (isRight ? onRight : onLeft).push_back(static_cast<int32_t>(i));
        }
        std::ranges::reverse(onRight);
        // Both parts are made before either output is set, so a failure while making them leaves
        // both outputs null.
        ComPtr<Multipoint> leftPart = Pick(onLeft), rightPart = Pick(onRight);
        if (left) *left = leftPart.Detach()->This();
        if (right) *right = rightPart.Detach()->This();
    });
}

// Overlays

HRESULT Multipoint::ConstructUnion(IEnumGeometry* geometries) { return ConstructUnionEx(geometries, VARIANT_FALSE); }
HRESULT Multipoint::ConstructUnionEx(IEnumGeometry* geometries, VARIANT_BOOL leaveCut) {
    // The union is built in this multipoint itself, so Invalidate comes before the operator body
    // gets to work on it.
    Invalidate();
    return operators::ConstructUnion(leaveCut, This(), geometries);
}
HRESULT Multipoint::Intersect(IGeometry* other, GeometryDimension dimension, IGeometry** result) {
    // The first argument is leaveCut: the plain overlays pass false, and their Ex forms pass the
    // caller's choice.
    return operators::Intersect(false, This(), other, dimension, result);
}
HRESULT Multipoint::IntersectToBag(IGeometry* other, IGeometry** result) {
    return IntersectToBagEx(other, VARIANT_FALSE, result);
}
HRESULT Multipoint::Union(IGeometry* other, IGeometry** result) {
    return operators::Union(false, This(), other, result);
}
HRESULT Multipoint::Difference(IGeometry* other, IGeometry** result) {
    // The order of the operands matters here: the other geometry is taken away from this one.
    return operators::Difference(false, This(), other, result);
}
HRESULT Multipoint::SymmetricDifference(IGeometry* other, IGeometry** result) {
    return operators::SymmetricDifference(false, This(), other, result);
}
HRESULT Multipoint::IntersectEx(IGeometry* other, VARIANT_BOOL leaveCut, GeometryDimension dimension,
                                IGeometry** result) {
    return operators::Intersect(leaveCut, This(), other, dimension, result);
}
HRESULT Multipoint::UnionEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::Union(leaveCut, This(), other, result);
}
HRESULT Multipoint::IntersectToBagEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    // Points are all that a multipoint can share.
    return operators::Intersect(leaveCut, This(), other, GeometryDimension::Points, result);
}
HRESULT Multipoint::DifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::Difference(leaveCut, This(), other, result);
}
HRESULT Multipoint::SymmetricDifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) {
    return operators::SymmetricDifference(leaveCut, This(), other, result);
}

}  // namespace ZEPH
