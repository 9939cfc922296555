// The ends of a polyline or polygon, and points along it. It counts as one curve through all of its parts.

#include <numeric>

#include "geometry/base/HitAnswers.h"
#include "geometry/base/PointAnswers.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/enumerators/CurveWalker.h"
#include "geometry/enumerators/SegmentWalk.h"
#include "geometry/enumerators/VertexWalk.h"
#include "geometry/paths/PathBase.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/SurfaceOf.h"
#include "geometry/polycurves/editing/PositionAnswers.h"
#include "geometry/segments/SegmentAttributes.h"
#include "math/polycurves/PolycurveHits.h"
#include "math/search/IndexedShape.h"
#include "math/search/NearestIndexed.h"

namespace ZEPH {

// Walks

HRESULT PolyBase::GetEnumSegments(IEnumSegment** segments) {
    return GiveMade(segments, [&] { return EnumerateSegments(*this); });
}

// Of a short polycurve all segments are as good as those near the query.
HRESULT PolyBase::GetIndexedEnumSegments(IGeometry* query, IEnumSegment** segments) {
    constexpr size_t kFewSegments = 50;
    if (!segments) return S_OK;  // an index is made as soon as one is needed
    if (!allowsIndexing_ || store_.SegmentCount() < kFewSegments) return GetEnumSegments(segments);
    return GiveMade(segments, [&] {
        if (!query) throw FailedCall{E_POINTER};
        const ToleranceScope tolerances(This());
        const auto window = NewEnvelope();
        Check(query->QueryEnvelope(window.Get()));
        const WKSEnvelope near =
            Expanded(RectOf(EnvelopeIn(window.Get(), Reference()).Get()), tolerances.XYInForceOr(0));
        const PolycurveView& view = View();
        const IndexedShape shape(view, store_.Index().For(view, tolerances), IndexedShape::Kind::Curves);
        std::vector<SegmentIndexPair> found;
        for (const uint32_t vertex : ElementsNear(shape, near)) {
            const size_t part = view.PartOfVertex(vertex);
            const auto [owner, index] = store_.FromView(part, vertex - view.PartStart(part));
            found.push_back({static_cast<int32_t>(owner), static_cast<int32_t>(index)});
        }
        return EnumerateSegments(*this, std::move(found));
    });
}
HRESULT PolyBase::GetEnumVertices(IEnumVertex** vertices) {
    isEditForm_ = true;
    return GiveMade(vertices, [&] { return EnumerateVertices(*this); });
}
HRESULT PolyBase::GetEnumCurve(IEnumCurve** walker) {
    isEditForm_ = true;
    return GiveMade(walker, [&] {
        if (store_.PointCount() == 0) throw FailedCall{Report<ISegmentCollection>(kEmptyGeometry)};
        return WalkAlong(*this);
    });
}

ComPtr<ISegment> PolyBase::SegmentObject(int32_t part, int32_t segment) {
    return isEditForm_ ? store_.PartAt(static_cast<size_t>(part))->SegmentObject(0, segment) : nullptr;
}
VertexLocation PolyBase::LocateVertex(int32_t i) {
    const auto [part, index] = store_.LocateVertex(static_cast<size_t>(i));
    return {static_cast<int32_t>(part), static_cast<int32_t>(index)};
}
void PolyBase::PutValueOfVertex(int32_t i, const VertexRecord& value) {
    Check(store_.Edit(PolycurveChange::Anything, [&] {
        const auto [part, index] = store_.LocateVertex(static_cast<size_t>(i));
        store_.PartAt(part)->PutValueOfVertex(static_cast<int32_t>(index), value);
        return S_OK;
    }));
}

// Ends

HRESULT PolyBase::Length(double* length) {
    return !length ? E_POINTER : Done([&] {
        const ToleranceScope tolerances(This(), 0, Enclosing::Replace);
        *length = store_.Length(Measure::Plane);
    });
}

template <class Fill>
static HRESULT NewPoint(IPoint** point, Fill&& fill) {
    return GiveMade(point, [&] {
        auto made = Create<Point>();
        Check(fill(made.Get()));
        return made;
    });
}

HRESULT PolyBase::QueryEnd(bool atTo, IPoint* point) {
    if (!point) return E_POINTER;
    isEditForm_ = true;
    return AtBoundary([&] {
        const size_t count = store_.PointCount();
        if (count == 0) {
            Check(point->SetEmpty());
            return Report<ICurve>(kEmptyGeometry);
        }
        ShowVertex(atTo ? count - 1 : 0, *point);
        return S_OK;
    });
}
HRESULT PolyBase::QueryFromPoint(IPoint* point) { return QueryEnd(false, point); }
HRESULT PolyBase::QueryToPoint(IPoint* point) { return QueryEnd(true, point); }
HRESULT PolyBase::GetFromPoint(IPoint** point) {
    return NewPoint(point, [&](IPoint* made) { return QueryEnd(false, made); });
}
HRESULT PolyBase::GetToPoint(IPoint** point) {
    return NewPoint(point, [&](IPoint* made) { return QueryEnd(true, made); });
}

HRESULT PolyBase::PutFromPoint(IPoint* point) {
    return !point ? E_POINTER : EditParts<ICurve>([&] {
        if (IsEmptyGeometry(*point)) return Report<ICurve>(kEmptyGeometry);
        const auto put = [&](PathBase& part) { return part.PutFromPoint(point); };
        return store_.PartCount() > 1 ? put(*store_.PartAt(0)) : store_.EditLastPart(put);
    });
}
HRESULT PolyBase::PutToPoint(IPoint* point) {
    return !point ? E_POINTER : EditParts<ICurve>([&] {
        if (IsEmptyGeometry(*point)) return Report<ICurve>(kEmptyGeometry);
        return store_.EditLastPart([&](PathBase& part) { return part.PutToPoint(point); });
    });
}

// There is no one shape to be kept through several parts: only single segments move both of their ends at once.
HRESULT PolyBase::PutEndPoints(IPoint* from, IPoint* to) { return from && to ? E_NOTIMPL : E_POINTER; }

// Who reads a file asks for the very numbers, and who edits segments whether these meet.
HRESULT PolyBase::IsClosed(VARIANT_BOOL* isClosed) {
    return AtBoundary([&] {
        const ToleranceScope tolerances(This());
        return AnswerOptional(isClosed, AllPartsClosed(View(), isEditForm_ ? tolerances.XYInForceOr(0) : 0));
    });
}

// The last part comes first.
HRESULT PolyBase::ReverseOrientation() {
    isEditForm_ = true;
    return Done([&] {
        const ToleranceScope tolerances(This());
        // Shells have become holes.
        const Simplicity simplicity = isPolygon_ ? Simplicity::Unknown : store_.GetSimplicity();
        store_.ReverseParts([](size_t) { return true; }, tolerances);
        std::vector<uint32_t> order(store_.PartCount());
        std::iota(order.rbegin(), order.rend(), 0);
        store_.PutPartsInOrder(order);
        store_.PutSimplicity(simplicity);
    });
}

// Points

template <class I, class Ask>
HRESULT PolyBase::AskSegmentAt(double distance, VARIANT_BOOL asRatio, Measure measure, IGeometry* answer, Ask&& ask) {
    isEditForm_ = true;
    return AtBoundary([&] {
        const PolycurveView& view = View();
        if (store_.SegmentCount() == 0) {
            Check(answer->SetEmpty());
            return Report<I>(kEmptyGeometry);
        }
        if (asRatio) distance *= store_.Length(measure);
        const auto position = store_.Distances().PositionAt(view, distance, measure, CurrentTolerances());
        return ZEPH::AskSegmentAt(view, position, measure, Reference(), ask);
    });
}

HRESULT PolyBase::QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) {
    return !point
               ? E_POINTER
               : AskSegmentAt<ICurve>(distance, asRatio, Measure::Plane, point, [&](ISegment& segment, double along) {
                     return segment.QueryPoint(extension, along, VARIANT_FALSE, point);
                 });
}
HRESULT PolyBase::QueryTangent(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                               ILine* tangent) {
    return !tangent
               ? E_POINTER
               : AskSegmentAt<ICurve>(distance, asRatio, Measure::Plane, tangent, [&](ISegment& segment, double along) {
                     return segment.QueryTangent(extension, along, VARIANT_FALSE, length, tangent);
                 });
}
HRESULT PolyBase::QueryNormal(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length, ILine* normal) {
    return !normal
               ? E_POINTER
               : AskSegmentAt<ICurve>(distance, asRatio, Measure::Plane, normal, [&](ISegment& segment, double along) {
                     return segment.QueryNormal(extension, along, VARIANT_FALSE, length, normal);
                 });
}

// The nearest part answers, and extends at its own ends. What lies near an end of the whole polycurve is that end.
HRESULT PolyBase::NearestTo(Measure measure, uint32_t extension, IPoint* query, VARIANT_BOOL asRatio,
                            const NearestAnswers& answers) {
    if (!query) return E_POINTER;
    answers.Clear();
    isEditForm_ = true;
    return AtBoundary([&] {
        const WKSPointZ p = PositionZOf(query, Reference());
        if (measure == Measure::Space && !HasValue(p.z)) return Report<ICurve3D>(kMissingZ);
        const ToleranceScope tolerances(This(), Awareness());
        const PolycurveView& view = View();
        std::optional<NearestOnPolycurve> found;
        if (HasValue(p.x + p.y) && store_.SegmentCount() > 0) {
            found =
                NearestIndexed(view, store_.Index(), store_.Distances(), p, measure, answers.distanceAlong, tolerances);
        }
        if (!found) return Report<ICurve>(kEmptyGeometry);
        if (!HasValue(found->distance)) return Report<ICurve3D>(kMissingZ);
        const size_t part = found->segment.part;
        const bool isOpen = view.Part(part).front() != view.Part(part).back();
        if (extension && isOpen) {
            found = NearestPointOn(view.PartView(part), p, extension, measure, tolerances);
            found->segment = SegmentAt(view, part, found->segment.index);
            found->span = SpanOf(view, found->segment, measure, tolerances);
        }
        const double length = answers.distanceAlong ? store_.Length(measure) : 0;
        const double reach = std::max(tolerances.XYInForceOr(0), measure == Measure::Space ? tolerances.z : 0);
        const double z = Interpolate(AttributesOf(view, found->segment), found->ratio, view.Attributes()).z;
        const auto isAt = [&](size_t vertex) {
            const double rise = measure == Measure::Space ? view.zs[vertex] - z : 0;
            return reach >= std::hypot(Distance(found->point, view.points[vertex]), rise);
        };
        if (isAt(0)) {
            found->segment = *Segments(view).begin();
            found->point = view.points.front();
            found->ratio = found->span.start = 0;
        } else if (isAt(view.points.size() - 1) && view.PartEnd(part) == view.points.size()) {
            found->segment = SegmentAt(view, part, view.SegmentCountOfPart(part) - 1);
            found->point = view.points.back();
            found->span.end = length;
            found->ratio = 1;
        }
        return answers.Tell(view, *found, asRatio && length > 0 ? length : 1, Reference());
    });
}
HRESULT PolyBase::QueryPointAndDistance(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                        double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) {
    return NearestTo(Measure::Plane, extension, query, asRatio, {nearest, distanceAlong, distanceFrom, rightSide});
}
HRESULT PolyBase::QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) {
    return !nearest ? E_POINTER
                    : QueryPointAndDistance(extension, query, VARIANT_FALSE, nearest, nullptr, nullptr, nullptr);
}

// Stretches. One of a polygon is a polyline too.

ComPtr<PolyBase> PolyBase::Stretch(double from, double to, VARIANT_BOOL asRatio, Measure measure) {
    const PolycurveView& view = View();
    const double length = store_.Length(measure), unit = asRatio ? length : 1;
    const ToleranceScope tolerances(This(), Awareness());
    PolycurveData piece = store_.Distances().Subcurve(view, std::min(from, to) * unit, std::max(from, to) * unit,
                                                      measure, WalkTolerance(Reference(), length), tolerances);
    if (from > to) piece = Reversed(piece.View(), tolerances);
    piece.PutAttributes(Awareness());
    return NewPolycurve(std::move(piece), Reference());
}

HRESULT PolyBase::GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) {
    if (!subcurve) return E_POINTER;
    *subcurve = nullptr;
    isEditForm_ = true;
    if (store_.PointCount() == 0) return Report<ICurve>(kEmptyGeometry);
    return Done([&] { *subcurve = Query<ICurve>(Stretch(from, to, asRatio, Measure::Plane)).Detach(); });
}

// ICurve3D

HRESULT PolyBase::CheckFor3D() {
    return AtBoundary([&] {
        if (!IsAwareOf(kVertexZ)) return Report<IPolycurve3D>(kNotZAware);
        return View().HasCurves() ? Report<ICurve3D>(kCurvesIn3D) : S_OK;
    });
}

HRESULT PolyBase::Length3D(double* length) {
    if (!length) return E_POINTER;
    *length = kNoValue;
    return AtBoundary([&] {
        Check(CheckFor3D());
        return Give(length, ZEPH::Length3D(View()));
    });
}
HRESULT PolyBase::QueryPoint3D(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) {
    if (!point) return E_POINTER;
    if (const HRESULT result = CheckFor3D(); Failed(result)) return result;
    return AskSegmentAt<ICurve3D>(distance, asRatio, Measure::Space, point, [&](ISegment& segment, double along) {
        return RequiredInterface<ICurve3D>(&segment)->QueryPoint3D(extension, along, VARIANT_FALSE, point);
    });
}
HRESULT PolyBase::GetSubcurve3D(double from, double to, VARIANT_BOOL asRatio, ICurve3D** subcurve) {
    if (!subcurve) return E_POINTER;
    *subcurve = nullptr;
    if (const HRESULT result = CheckFor3D(); Failed(result)) return result;
    isEditForm_ = true;
    if (store_.PointCount() == 0) return Report<ICurve3D>(kEmptyGeometry);
    return Done([&] { *subcurve = Query<ICurve3D>(Stretch(from, to, asRatio, Measure::Space)).Detach(); });
}
HRESULT PolyBase::QueryPointAndDistance3D(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                          double* distanceAlong, double* distanceFrom) {
    if (!query) return E_POINTER;
    if (const HRESULT result = CheckFor3D(); Failed(result)) return result;
    return NearestTo(Measure::Space, extension, query, asRatio, {nearest, distanceAlong, distanceFrom, nullptr});
}
// In space a polygon is a surface, and not the line round it.
HRESULT PolyBase::QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) {
    if (!query || !nearest) return E_POINTER;
    return AtBoundary([&] {
        Check(CheckFor3D());
        if (!extension && operators::QueryNearestByUnits(*This(), *query, *nearest)) return S_OK;
        const WKSPointZ from = PositionZOf(query, Reference());
        if (!isPolygon_ || store_.PointCount() == 0 || ZEPH::IsEmpty(from) || !HasValue(from.z)) {
            return QueryPointAndDistance3D(extension, query, VARIANT_FALSE, nearest, nullptr, nullptr);
        }
        const auto found = NearestOn(IndexedSurface(*This()).Tree(), from);
        if (!found) return S_OK;
        PutPositionZ(*nearest, found->onSecond, Reference());
        return S_OK;
    });
}
HRESULT PolyBase::IsClosed3D(VARIANT_BOOL* isClosed) {
    if (!isClosed) return E_POINTER;
    *isClosed = VARIANT_FALSE;
    if (const HRESULT result = CheckFor3D(); Failed(result)) return result;
    return AtBoundary([&] {
        const ToleranceScope tolerances(This(), kVertexZ);
        const PolycurveView& view = View();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (view.PartStart(part) == view.PartEnd(part)) continue;
            const WKSPointZ first = view.PointZ(view.PartStart(part)), last = view.PointZ(view.PartEnd(part) - 1);
            const bool meet = tolerances.XYInForceOr(0) >= Distance(WKSPoint{first.x, first.y}, {last.x, last.y});
            if (!meet || !(tolerances.ForAttribute(kVertexZ) >= std::abs(first.z - last.z))) return S_FALSE;
        }
        return Answer(isClosed, true);
    });
}

// IHitTest, IHitTest3D

HRESULT PolyBase::HitNearest(Measure measure, IPoint* query, double searchRadius, uint32_t hitParts,
                             const HitAnswers& answers, VARIANT_BOOL* rightSide) {
    if (!query) return E_POINTER;
    if (rightSide) *rightSide = VARIANT_FALSE;
    if (answers.partIndex) *answers.partIndex = 0;
    if (answers.segmentIndex) *answers.segmentIndex = 0;
    if (answers.hit) *answers.hit = VARIANT_FALSE;
    isEditForm_ = true;
    return AtBoundary([&] {
        const WKSPointZ p = PositionZOf(query, Reference());
        if (measure == Measure::Space && !HasValue(p.z)) return Report<IHitTest3D>(kNotZAware);
        const double radius = ReachOf(searchRadius);
        if (isPolygon_ && hitParts & HitCentroid) {
            if (measure == Measure::Space) return E_NOTIMPL;
            const WKSPoint centroid = MeasuredArea().centroid;
            const double distance = Distance(centroid, {p.x, p.y});
            if (radius > distance) {
                if (answers.point) PutPosition(*answers.point, centroid, Reference());
                return answers.Tell(distance, 0, 0);
            }
        }
        const ToleranceScope tolerances(This(), Awareness());
        const PolycurveView& view = View();
        const auto find = [&](HitTarget target) {
            const bool hasIndex = target == HitTarget::Boundary || target == HitTarget::Vertex;
            if (!hasIndex || measure == Measure::Space || store_.SegmentCount() == 0) {
                return FindNearest(view, target, p, radius, measure, tolerances);
            }
            std::optional<PolycurveHit> found;
            if (!HasValue(p.x + p.y)) return found;
            const WKSPoint position{p.x, p.y};
            if (target == HitTarget::Vertex) {
                if (const auto vertex = NearestVertexInPlane(view, store_.Index(), position, radius, tolerances)) {
                    found = HitOnVertex(view, *vertex, Distance(view.points[*vertex], position));
                }
                return found;
            }
            const IndexedShape shape(view, store_.Index().For(view, tolerances), IndexedShape::Kind::Curves);
            if (const NearestElement nearest = FindNearest(shape, position, radius, tolerances)) {
                found =
                    HitOnBoundary(view, NearestPointOnSegment(view, nearest.element, p, measure, false, tolerances));
            }
            return found;
        };
        // A vertex counts before the line that it lies on, and the line where no vertex is near enough.
        constexpr std::pair<uint32_t, HitTarget> kInOrder[] = {{HitVertex, HitTarget::Vertex},
                                                               {HitEndpoint, HitTarget::Endpoint},
                                                               {HitMidpoint, HitTarget::Midpoint},
                                                               {HitBoundary, HitTarget::Boundary}};
        std::optional<PolycurveHit> found;
        for (const auto& [part, target] : kInOrder) {
            const bool isAskedFor = hitParts & part && !(isPolygon_ && part == HitEndpoint);
            if (isAskedFor && !found) found = find(target);
        }
        if (!found) return S_FALSE;
        if (rightSide) *rightSide = ToVariantBool(found->right);
        if (answers.point) {
            Check(PutResult(answers.point, {found->point.x, found->point.y}, Reference(), found->attributes));
        }
        const auto [part, index] = store_.FromView(found->part, found->index);
        return answers.Tell(found->distance, static_cast<int32_t>(part), static_cast<int32_t>(index));
    });
}

HRESULT PolyBase::HitTest(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint, double* hitDistance,
                          int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* rightSide, VARIANT_BOOL* hit) {
    return HitNearest(Measure::Plane, query, searchRadius, hitParts,
                      {hitPoint, hitDistance, partIndex, segmentIndex, hit}, rightSide);
}
HRESULT PolyBase::HitTest3D(IPoint* query, double searchRadius, uint32_t hitParts, IPoint* hitPoint,
                            double* hitDistance, int32_t* partIndex, int32_t* segmentIndex, VARIANT_BOOL* hit) {
    if (const HRESULT result = CheckFor3D(); Failed(result)) return result;
    return HitNearest(Measure::Space, query, searchRadius, hitParts,
                      {hitPoint, hitDistance, partIndex, segmentIndex, hit}, nullptr);
}

}  // namespace ZEPH
