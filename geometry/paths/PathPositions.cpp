// The ends of a path, and points along it.

#include "geometry/enumerators/CurveWalker.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/paths/PathBase.h"
#include "geometry/points/Point.h"
#include "geometry/points/PointStore.h"
#include "geometry/polycurves/editing/PositionAnswers.h"
#include "geometry/segments/SegmentAttributes.h"
#include "math/search/NearestIndexed.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// What callers get from an empty path.
HRESULT PathBase::EmptyResult(IPoint* point) const {
    // The point is prepared with the path's reference and awareness before the report, and a
    // failure to prepare it goes ahead of kEmptyGeometry.
    const HRESULT result = PrepareResult(point, reference_.Get(), Awareness());
    return Failed(result) ? result : Report<ICurve>(kEmptyGeometry);
}

template <class Fill>
static HRESULT NewPoint(IPoint** point, Fill&& fill) {
    return GiveMade(point, [&] {
        auto made = Create<Point>();
        Check(fill(made.Get()));
        return made;
    });
}

// Ends

HRESULT PathBase::Length(double* length) {
    return AtBoundary([&] { return Give(length, Length(Measure::Plane)); });
}

HRESULT PathBase::QueryEnd(bool atTo, IPoint* point) {
    if (!point) return E_POINTER;
    if (store_.PointCount() == 0) return EmptyResult(point);
    return AtBoundary([&] {
        ShowVertex(atTo ? LastVertex() : 0, *point);
        return S_OK;
    });
}
HRESULT PathBase::QueryFromPoint(IPoint* point) { return QueryEnd(false, point); }
HRESULT PathBase::QueryToPoint(IPoint* point) { return QueryEnd(true, point); }
HRESULT PathBase::GetFromPoint(IPoint** point) {
    return NewPoint(point, [&](IPoint* made) { return QueryEnd(false, made); });
}
HRESULT PathBase::GetToPoint(IPoint** point) {
    return NewPoint(point, [&](IPoint* made) { return QueryEnd(true, made); });
}

// A path of a single vertex becomes a line.
HRESULT PathBase::PutEnd(bool atTo, IPoint* given) {
    if (!given) return E_POINTER;
    return Change<ICurve>(PathChange::Anything, [&] {
        // Has to come before VertexOf, which is given reference_: only a path without vertices may
        // take over the reference of the point.
        const AdoptedReference adopted(reference_, store_.PointCount() == 0, {given});
        const VertexRecord vertex = VertexOf(*given, reference_.Get());
        // An end cannot be set to an empty point. The lambda returns nothing, so the refusal has
        // to leave it as an exception.
        if (ZEPH::IsEmpty(WKSPoint{vertex.x, vertex.y})) {
            Report<ICurve>(kEmptyGeometry);
            throw FailedCall{GEOMETRY_E_EMPTY};
        }
        const size_t count = store_.PointCount();
        // Below two vertices the point is inserted, otherwise it takes the place of the old end.
        // With count 1 a new to end goes in at 1 and a new from end at 0, so the old vertex
        // becomes the opposite end.
        if (count < 2) store_.ReplaceVertices(atTo ? count : 0, 0, VertexArrays(std::vector{vertex}));
        else store_.PutVertex(atTo ? LastVertex() : 0, vertex);
    });
}
HRESULT PathBase::PutFromPoint(IPoint* point) { return PutEnd(false, point); }
HRESULT PathBase::PutToPoint(IPoint* point) { return PutEnd(true, point); }

HRESULT PathBase::IsClosed(VARIANT_BOOL* isClosed) {
    if (!isClosed) return E_POINTER;
    *isClosed = VARIANT_FALSE;
    if (store_.PointCount() == 0) return Report<ICurve>(kEmptyGeometry);
    return AtBoundary([&] {
        const ToleranceScope tolerances(AsGeometry());
        const VertexRecord first = store_.VertexAt(0), last = store_.VertexAt(LastVertex());
        const double gap = Distance(WKSPoint{first.x, first.y}, {last.x, last.y});
        // Equal ends count as closed by gap == 0 even if the tolerance is NaN and the comparison
        // with it fails. A gap just as large as the tolerance still closes. Only x and y matter
        // here.
        return Answer(isClosed, gap == 0 || tolerances.xy >= gap);
    });
}

// Points. The segment there answers, with the caller's extension.

template <class Question>
HRESULT PathBase::AskSegmentAt(double distance, VARIANT_BOOL asRatio, Measure measure, Question&& question) {
    return AtBoundary([&] {
        // A ratio becomes a distance here, such as 0.25 of a length of 80 to 20, which is why the
        // segments are asked with VARIANT_FALSE. Length, position and answer have to use the same
        // measure.
        if (asRatio) distance *= Length(measure);
        const PolycurveView view = View();
        return ZEPH::AskSegmentAt(view, distances_.PositionAt(view, distance, measure, CurrentTolerances()), measure,
                                  reference_.Get(), question);
    });
}

HRESULT PathBase::QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) {
    if (!point) return E_POINTER;
    if (store_.PointCount() == 0) return EmptyResult(point);
    if (store_.SegmentCount() == 0) {
        // As a distance only 0 is on a single vertex, but as a ratio 0.7 is too, since 0.7 of 0 is
        // 0. Infinite and NaN ratios are not. Where nothing is there, the point is prepared but
        // gets no vertex.
        const bool isThere = distance == 0 || (asRatio && std::isfinite(distance));  // any share of no length
        return isThere ? QueryFromPoint(point) : PrepareResult(point, reference_.Get(), Awareness());
    }
    return AskSegmentAt(distance, asRatio, Measure::Plane, [&](ISegment& segment, double along) {
        return segment.QueryPoint(extension, along, VARIANT_FALSE, point);
    });
}

HRESULT PathBase::QueryTangent(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                               ILine* tangent) {
    if (!tangent) return E_POINTER;
    // A direction needs a segment, so a path of one vertex is answered like an empty one.
    if (store_.SegmentCount() == 0) return Report<ICurve>(kEmptyGeometry);
    return AskSegmentAt(distance, asRatio, Measure::Plane, [&](ISegment& segment, double along) {
        return segment.QueryTangent(extension, along, VARIANT_FALSE, length, tangent);
    });
}
HRESULT PathBase::QueryNormal(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length, ILine* normal) {
    if (!normal) return E_POINTER;
    if (store_.SegmentCount() == 0) return Report<ICurve>(kEmptyGeometry);
    return AskSegmentAt(distance, asRatio, Measure::Plane, [&](ISegment& segment, double along) {
        return segment.QueryNormal(extension, along, VARIANT_FALSE, length, normal);
    });
}

HRESULT PathBase::NearestTo(Measure measure, uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                            double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) {
    if (!query) return E_POINTER;
    const NearestAnswers answers{nearest, distanceAlong, distanceFrom, rightSide};
    // The outputs are cleared before the other ways out below; only a null query returns with them
    // untouched.
    answers.Clear();
    if (store_.PointCount() == 0) return nearest ? EmptyResult(nearest) : Report<ICurve>(kEmptyGeometry);
    return AtBoundary([&] {
        const WKSPointZ p = PositionZOf(query, reference_.Get());
        if (measure == Measure::Space && !HasValue(p.z)) return Report<ICurve3D>(kMissingZ);
        // A single vertex still gives its distances and its point, yet the call ends with
        // kPropertyUndefined, and rightSide keeps what Clear gave it.
        if (store_.SegmentCount() == 0) {
            const VertexRecord v = store_.VertexAt(0);
            if (distanceAlong) *distanceAlong = 0;
            if (distanceFrom) {
                *distanceFrom = measure == Measure::Space ? Distance(p, WKSPointZ{v.x, v.y, v.z})
                                                          : Distance(WKSPoint{p.x, p.y}, {v.x, v.y});
            }
            if (nearest) ShowVertex(0, *nearest);
            return Report<ICurve>(kPropertyUndefined);
        }
        VARIANT_BOOL isClosed = VARIANT_FALSE;
        // A closed path has no free ends to extend, so its extension is dropped. Without an
        // extension the question need not be asked.
        if (extension) Check(IsClosed(&isClosed));
        const ToleranceScope tolerances(AsGeometry(), Awareness());
        const PolycurveView view = View();
        const bool extends = extension && !isClosed;
        // The indexed search is used only without extension and with a usable position. Adding x
        // and y tests both at once, as a NaN in either makes the sum NaN.
        const NearestOnPolycurve found =
            extends || !HasValue(p.x + p.y)
                ? *NearestPointOn(view, p, extends ? extension : ExtendNowhere, measure, tolerances)
                : NearestIndexed(view, index_, distances_, p, measure, distanceAlong != nullptr, tolerances);
        if (measure == Measure::Space && !HasValue(found.distance)) return Report<ICurve3D>(kMissingZ);
        // Tell gets the length as the unit for a ratio, and 1 if plain distances are wanted or the
        // length is 0 or NaN, so the unit is always above 0.
        const double length = asRatio ? Length(measure) : 0;
        return answers.Tell(view, found, length > 0 ? length : 1, reference_.Get());
    });
}
HRESULT PathBase::QueryPointAndDistance(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                        double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) {
    return NearestTo(Measure::Plane, extension, query, asRatio, nearest, distanceAlong, distanceFrom, rightSide);
}

// Stretches

// From a later to an earlier point it runs backwards.
PolycurveData PathBase::Stretch(double from, double to, VARIANT_BOOL asRatio, Measure measure) {
    // unit turns both arguments into distances: with length 80, ratios 0.75 and 0.25 become 60 and
    // 20. Subcurve gets them in rising order, and the piece is turned round afterwards if from was
    // the larger.
    const double length = Length(measure), unit = asRatio ? length : 1;
    const ToleranceScope tolerances(AsGeometry(), Awareness());
    PolycurveData piece = distances_.Subcurve(View(), std::min(from, to) * unit, std::max(from, to) * unit, measure,
                                              WalkTolerance(reference_.Get(), length), tolerances);
    // In a conditional expression the local would be copied and not moved, hence the explicit
    // std::move.
    return from > to ? Reversed(piece.View(), tolerances) : std::move(piece);
}

// A stretch of a ring is a path.
HRESULT PathBase::GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) {
    if (!subcurve) return E_POINTER;
    *subcurve = nullptr;
    if (store_.PointCount() == 0) return Report<ICurve>(kEmptyGeometry);
    // One vertex has no stretch: the call succeeds and *subcurve stays null, so S_OK alone does
    // not promise a curve.
    if (store_.SegmentCount() == 0) return S_OK;
    return AtBoundary([&] {
        const auto made = NewPart(Stretch(from, to, asRatio, Measure::Plane), reference_.Get(), Awareness());
        *subcurve = ComPtr<ICurve>(made->AsPath()).Detach();
        return S_OK;
    });
}

HRESULT PathBase::ReverseOrientation() {
    return Change<ICurve>(PathChange::Anything, [&] { store_.Reverse(); });
}

// ICurve3D

template <class Work>
HRESULT PathBase::InSpace(Work&& work) {
    return AtBoundary([&]() -> HRESULT {
        // The work runs only if the path has z and no curves. On a refusal it is not reached, so
        // methods such as Length3D and GetSubcurve3D reset their output before they come here.
        if (!IsAwareOf(kVertexZ)) return Report<ICurve3D>(kNotZAware);
        return store_.HasCurves() ? Report<ICurve3D>(kCurvesIn3D) : work();
    });
}

HRESULT PathBase::Length3D(double* length) {
    if (!length) return E_POINTER;
    *length = kNoValue;
    return InSpace([&] { return Give(length, Length(Measure::Space)); });
}

HRESULT PathBase::QueryPoint3D(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) {
    return !point ? E_POINTER : InSpace([&] {
        // Without segments there is no length to measure in space, so the plane version answers
        // for an empty path and for a single vertex.
        if (store_.SegmentCount() == 0) return QueryPoint(extension, distance, asRatio, point);
        return AskSegmentAt(distance, asRatio, Measure::Space, [&](ISegment& segment, double along) {
            return RequiredInterface<ICurve3D>(&segment)->QueryPoint3D(extension, along, VARIANT_FALSE, point);
        });
    });
}

HRESULT PathBase::GetSubcurve3D(double from, double to, VARIANT_BOOL asRatio, ICurve3D** subcurve) {
    if (!subcurve) return E_POINTER;
    *subcurve = nullptr;
    return InSpace([&] {
        if (store_.PointCount() == 0) return Report<ICurve3D>(kEmptyGeometry);
        if (store_.SegmentCount() == 0) return S_OK;
        // Measure::Space makes a ratio count along the length in space: if that is 10, a ratio of
        // 0.5 cuts at 5, even if the length in the plane is 8.
        const auto made = NewPart(Stretch(from, to, asRatio, Measure::Space), reference_.Get(), Awareness());
        *subcurve = ComPtr<ICurve3D>(made.Get()).Detach();
        return S_OK;
    });
}

HRESULT PathBase::QueryPointAndDistance3D(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                          double* distanceAlong, double* distanceFrom) {
    return !query ? E_POINTER : InSpace([&] {
        // No side is asked for in space, hence the null for rightSide.
        return NearestTo(Measure::Space, extension, query, asRatio, nearest, distanceAlong, distanceFrom, nullptr);
    });
}

HRESULT PathBase::IsClosed3D(VARIANT_BOOL* isClosed) {
    if (!isClosed) return E_POINTER;
    *isClosed = VARIANT_FALSE;
    return InSpace([&] {
        // The count is tested apart from the result, so an empty path ends here and VertexAt(0)
        // below has a vertex to read.
        if (const HRESULT result = IsClosed(isClosed); result != S_OK || store_.PointCount() == 0) return result;
        *isClosed = VARIANT_FALSE;
        const double first = store_.VertexAt(0).z, last = store_.VertexAt(LastVertex()).z;
        // A missing z at either end is reported, as no difference can be formed from it.
        if (!HasValue(first) || !HasValue(last)) return Report<ICurve3D>(kNotZAware);
        const ToleranceScope tolerances(AsGeometry(), kVertexZ);
        // The limit itself is included: z values of 10 and 10.5 pass with a tolerance of 0.5.
        return Answer(isClosed, tolerances.ForAttribute(kVertexZ) >= std::abs(first - last));
    });
}

}  // namespace ZEPH
