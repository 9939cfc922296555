// Polylines and polygons that a line cuts in two, or changes.

#include "geometry/polycurves/editing/PolycurveEditing.h"

#include "geometry/base/MixedReferences.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/polycurves/Stretches.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Paths.h"

namespace ZEPH {

// Cuts

static HRESULT GiveSides(IGeometry** left, IGeometry** right, PolyBase& first, PolyBase& second) {
    *left = ComPtr<IGeometry>(first.This()).Detach();
    *right = ComPtr<IGeometry>(second.This()).Detach();
    return S_OK;
}

static HRESULT CutPolygon(PolyBase& polygon, IPolyline& cutter, IGeometry** left, IGeometry** right) {
    constexpr Failure kNotDivided{GEOMETRY_E_UNCLASSIFIED_CUT, 207};
    return AtBoundary([&] {
        if (!polygon.Parts().IsMarkedSimple()) return PostError(polygon.kClass, IPolygon::Id, kNotSimple);
        const GeometryView line = ViewOf(cutter);
        if (line.SegmentCount() == 0) return PostError(polygon.kClass, IPolygon::Id, kEmptyGeometry);
        operators::AreaSides sides =
            operators::CutArea(polygon.View(), line, operators::ClosedCutter::AsArea, polygon.Reference());
        const auto made = [&](PolycurveData& data) {
            data.PutAttributes(polygon.Awareness());
            return NewPolycurve(std::move(data), polygon.Reference(), PolyBase::Simplicity::Known);
        };
        const HRESULT result = GiveSides(left, right, *made(sides.left), *made(sides.right));
        return sides.isDivided ? result : PostError(polygon.kClass, ITopologicalOperator::Id, kNotDivided);
    });
}

static HRESULT CutPolyline(PolyBase& polyline, IPolyline& cutter, operators::CutWhere where, IGeometry** left,
                           IGeometry** right) {
    constexpr Failure kSameObject{E_INVALIDARG, 348};
    if (OwnPolycurve(&cutter) == &polyline) return PostError(polyline.kClass, ITopologicalOperator::Id, kSameObject);
    return AtBoundary([&] {
        if (!polyline.Parts().IsMarkedSimple()) return PostError(polyline.kClass, IPolygon::Id, kNotSimple);
        operators::CutSides sides = operators::CutLine(polyline.View(), ViewOf(cutter), where, polyline.Reference());
        const auto made = [&](PolycurveData& data) {
            data.PutAttributes(polyline.Awareness());
            auto side = NewPolycurve(std::move(data), polyline.Reference());
            Check(side->SimplifyNonPlanarKeepParts());
            return side;
        };
        return GiveSides(left, right, *made(sides.left), *made(sides.right));
    });
}

HRESULT PolyBase::Cut(IPolyline* cutter, IGeometry** left, IGeometry** right) {
    if (!cutter || !left || !right) return E_POINTER;
    *left = *right = nullptr;
    if (!SpatialReferencesMatch(This(), cutter)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
    return isPolygon_ ? CutPolygon(*this, *cutter, left, right)
                      : CutPolyline(*this, *cutter, operators::CutWhere::Crossing, left, right);
}

HRESULT PolyBase::CutEx(IPolyline* cutter, IGeometry** left, IGeometry** right) {
    if (isPolygon_) return E_NOTIMPL;
    if (!cutter || !left || !right) return E_POINTER;
    *left = *right = nullptr;
    if (!SpatialReferencesMatch(This(), cutter)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
    return CutPolyline(*this, *cutter, operators::CutWhere::Touching, left, right);
}

// Reshaping

// Between two vertices of the first part, attributes change evenly along the way. Where an end has no value, all stay.
static void InterpolateBetween(PolycurveData& line, size_t first, size_t last, const Tolerances& tolerances) {
    const PolycurveView view = line.View();
    std::vector<double> along{0};  // by vertex, from the first on
    for (size_t i = first; i < last; ++i) {
        along.push_back(along.back() +
                        VisitCore(SegmentAt(view, 0, i), tolerances, [](const auto& core) { return core.Length(); }));
    }
    const SegmentAttributeBlock ends{view.AttributesAt(first), view.AttributesAt(last)};
    for (size_t i = first + 1; i < last && along.back() > 0; ++i) {
        const VertexAttributeRecord values = Interpolate(ends, along[i - first] / along.back(), line.attributes);
        if ((line.attributes & kVertexZ) && HasValue(values.z)) line.zs[i] = values.z;
        if ((line.attributes & kVertexM) && HasValue(values.m)) line.ms[i] = values.m;
        if (line.attributes & kVertexID) line.ids[i] = values.id;
    }
}

static bool IsSamePosition(const SplitRequest& a, const SplitRequest& b) {
    return a.part == b.part && a.segment == b.segment && a.distance == b.distance;
}

// What becomes of a closed part when a path leads from its vertex `to` past the common place of its ends to its vertex
// `from`: the ends go where the path comes nearest to that place, and keep their values.
static PolycurveData ReshapedOverEnds(const PolycurveView& closed, size_t from, size_t to, PolycurveData path,
                                      bool interpolates, double tolerance, const Tolerances& tolerances) {
    const WKSPoint& place = closed.points.front();
    const auto nearest = NearestPointOn(path.View(), {place.x, place.y, 0}, 0, Measure::Plane, tolerances);
    const double length = LengthOf(path.View(), nearest->segment, Measure::Plane, tolerances);
    const SplitRequest request{0, nearest->segment.index, nearest->ratio * length, length};
    const size_t ends = SplitAt(path, {request}, false, tolerance, tolerances)[0].vertex;

    const PolycurveView way = path.View();
    PolycurveData part = RunOf(way, ends, way.points.size());
    const size_t first = part.points.size() - 1, last = first + to - from;
    ContinueWith(part, RunOf(closed, from, to + 1).View());
    ContinueWith(part, RunOf(way, 0, ends + 1).View());
    const WKSPoint common = way.points[ends];
    for (const bool atTo : {false, true}) {
        MoveEndTo(part, atTo, closed, atTo ? closed.points.size() - 1 : 0);
        (atTo ? part.points.back() : part.points.front()) = common;
    }
    if (interpolates && part.attributes) {
        InterpolateBetween(part, 0, first, tolerances);
        InterpolateBetween(part, last, part.points.size() - 1, tolerances);
    }
    return part;
}

// At which ends two parts face each other, one of which has the point `from` and the other one `to`.
struct FacingEnds {
    bool atStartOfFirst = false, atEndOfSecond = false;
};
static FacingEnds FindFacingEnds(std::span<const WKSPoint> first, const WKSPoint& from,
                                 std::span<const WKSPoint> second, const WKSPoint& to, double tolerance) {
    constexpr FacingEnds kPairs[] = {{false, false}, {true, true}, {false, true}, {true, false}};
    const auto endOfFirst = [&](const FacingEnds& pair) { return pair.atStartOfFirst ? first.front() : first.back(); };
    const auto endOfSecond = [&](const FacingEnds& pair) {
        return pair.atEndOfSecond ? second.back() : second.front();
    };
    const FacingEnds nearest = std::ranges::min(
        kPairs, {}, [&](const FacingEnds& pair) { return Distance(endOfFirst(pair), endOfSecond(pair)); });
    const WKSPoint a = endOfFirst(nearest), b = endOfSecond(nearest);
    // Parts that do not meet may just as well run side by side: then the first leads into the second.
    const double way = Distance(from, to);
    const bool areBetween = Distance(a, to) < way && Distance(b, from) < way;
    return tolerance >= Distance(a, b) || areBetween ? nearest : FacingEnds{};
}

// Nothing when the path meets the polyline less than twice.
static std::optional<PolycurveData> Reshaped(PolyBase& polyline, const PolycurveView& path, bool interpolates) {
    const ToleranceScope tolerances(polyline.This(), polyline.Awareness());
    const auto intersections = operators::IntersectionsAlong(path, polyline.View(), polyline.Reference());
    if (intersections.empty()) return std::nullopt;
    operators::PathIntersection first = intersections.front(), last = intersections.back();
    for (const auto& intersection : intersections) {  // the first of those at the same point of the path
        if (!IsSamePosition(intersection.onPath, last.onPath)) continue;
        last = intersection;
        break;
    }
    if (IsSamePosition(first.onPath, last.onPath)) return std::nullopt;
    const double tolerance = std::max(tolerances.XYInForceOr(0), 0.0);
    PolycurveData stretch = StretchBetween(path, first.onPath, last.onPath, tolerance, tolerances);
    PolycurveData split = CopyOf(polyline.Parts().ViewOfAll());
    stretch.PutAttributes(split.attributes);
    const auto order = [](const SplitRequest& position) {
        return std::tuple(position.part, position.segment, position.distance);
    };
    if (order(last.onPolycurve) < order(first.onPolycurve)) {
        std::swap(first, last);
        stretch = Reversed(stretch.View(), tolerances);
    }

    const std::vector<SplitResult> ends =
        SplitAt(split, {first.onPolycurve, last.onPolycurve}, false, tolerance, tolerances);
    const PolycurveView whole = split.View();
    const size_t firstPart = ends[0].part, lastPart = ends[1].part;
    const size_t from = whole.PartStart(firstPart) + ends[0].vertex, to = whole.PartStart(lastPart) + ends[1].vertex;
    // Between two poles there is none with a number, but the path can bring one.
    if (ends[0].happened) FillMissing(split, from, stretch.View().AttributesAt(0));
    if (ends[1].happened) FillMissing(split, to, stretch.View().AttributesAt(stretch.points.size() - 1));
    MoveEndTo(stretch, false, whole, from);
    MoveEndTo(stretch, true, whole, to);

    PolycurveData reshaped{.attributes = split.attributes};
    reshaped.AppendParts(whole, 0, firstPart);
    const PolycurveView own = whole.PartView(firstPart);
    const bool isClosed = firstPart == lastPart && tolerance >= Distance(own.points.front(), own.points.back());
    // Of a closed part the longer way stays, as of a ring.
    if (isClosed && 2 * Length(RunOf(whole, from, to + 1).View(), tolerances) > Length(own, tolerances)) {
        const PolycurveData part =
            ReshapedOverEnds(own, ends[0].vertex, ends[1].vertex, Reversed(stretch.View(), tolerances), interpolates,
                             tolerance, tolerances);
        reshaped.Append(part.View());
        reshaped.AppendParts(whole, lastPart + 1, whole.PartCount());
        return reshaped;
    }
    // Of two parts, what faces the other one gives way, in whatever order and direction they come.
    FacingEnds facing;
    if (firstPart != lastPart) {
        facing = FindFacingEnds(own.points, whole.points[from], whole.Part(lastPart), whole.points[to], tolerance);
    }
    PolycurveData part = facing.atStartOfFirst
                             ? Reversed(RunOf(whole, from, whole.PartEnd(firstPart)).View(), tolerances)
                             : RunOf(whole, whole.PartStart(firstPart), from + 1);
    const PolycurveData rest = facing.atEndOfSecond
                                   ? Reversed(RunOf(whole, whole.PartStart(lastPart), to + 1).View(), tolerances)
                                   : RunOf(whole, to, whole.PartEnd(lastPart));
    const size_t joint = part.points.size() - 1;
    ContinueWith(part, stretch.View());
    const size_t secondJoint = part.points.size() - 1;
    ContinueWith(part, rest.View());
    // The polyline's own vertices on either hand keep their values.
    if (interpolates && part.attributes) {
        InterpolateBetween(part, joint - ends[0].happened, secondJoint + ends[1].happened, tolerances);
    }
    if (facing.atStartOfFirst) part = Reversed(part.View(), tolerances);  // as the first part ran
    reshaped.Append(part.View());
    // Parts that only lie between the two stay.
    if (lastPart > firstPart) reshaped.AppendParts(whole, firstPart + 1, lastPart);
    reshaped.AppendParts(whole, lastPart + 1, whole.PartCount());
    return reshaped;
}

HRESULT PolyBase::ReshapeEx(IPath* reshapePath, VARIANT_BOOL interpolateAttributes, VARIANT_BOOL* reshaped) {
    if (isPolygon_) return E_NOTIMPL;
    if (!reshapePath || !reshaped) return E_POINTER;
    *reshaped = VARIANT_FALSE;
    if (store_.PointCount() == 0) return S_OK;
    return AtBoundary([&] {
        std::optional<PolycurveData> result =
            Reshaped(*this, AsOneLine(ViewOf(*reshapePath, Reference())).View(), interpolateAttributes);
        if (!result) return S_OK;
        isEditForm_ = true;
        store_.PutData(std::move(*result), PolycurveChange::Anything);
        *reshaped = VARIANT_TRUE;
        return S_OK;
    });
}
HRESULT PolyBase::Reshape(IPath* reshapePath, VARIANT_BOOL* reshaped) {
    return ReshapeEx(reshapePath, VARIANT_TRUE, reshaped);
}

}  // namespace ZEPH
