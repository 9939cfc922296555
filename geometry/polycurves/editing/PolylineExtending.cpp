// Polylines whose free ends run on until they meet another curve.

#include <cmath>

#include "geometry/enumerators/SegmentWalk.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

namespace {

// Where a run-on end first meets the target.
struct Hit {
    // Infinity means that nothing was met, and is what the conversion to bool tests. Zero is a hit
    // as well: the end already lies on the target.
    double distance = INFINITY;  // beyond the end, in lengths of the end segment
    double parameter = 0;        // on the end segment
    WKSPoint point = kEmptyPoint;
    VertexAttributeRecord values;

    explicit operator bool() const { return distance < INFINITY; }
};

// Beside a line hardly longer than the tolerance, all directions are one. A longer one that ends at the same place, with the
// same direction, meets the same targets.
LineCore LongEnough(const LineCore& line, bool atTo, const Tolerances& tolerances) {
    // Takes lines shorter than 100 tolerances; those without length come back as they are. With a
    // tolerance of 0.001 and a length of 0.03, least is 0.1, the ratio 3.33 is rounded up to the
    // power of two 4, and the line becomes 0.12 long. The end that runs on stays where it is, and
    // the other moves away from it.
    const double length = line.Length(), least = 100 * tolerances.xy;
    if (!(length > 0 && length < least)) return line;
    const WKSPoint way = std::exp2(std::ceil(std::log2(least / length))) * (line.to - line.from);  // keeps all digits
    return atTo ? LineCore{line.to - way, line.to} : LineCore{line.from, line.from + way};
}

class Extender {
public:
    // Collects the two ends of every part that has segments, sorts them by place and marks equal
    // neighbours. The comparison is exact. A closed part shares its end with its own start, so it
    // is not extended either.
    Extender(const PolycurveView& view, const PolycurveView& target, uint32_t how, const Tolerances& tolerances)
        : view_(view), target_(target), how_(how), tolerances_(tolerances), isShared_(view.points.size()) {
        result.attributes = view.Attributes();
        // Where one part goes on from another, neither is extended.
        std::vector<size_t> ends;
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (view.SegmentCountOfPart(part) == 0) continue;
            ends.push_back(view.PartStart(part));
            ends.push_back(view.PartEnd(part) - 1);
        }
        std::ranges::sort(ends, LexicographicLess, [&](size_t end) { return view.points[end]; });
        for (size_t i = 1; i < ends.size(); ++i) {
            if (view.points[ends[i - 1]] == view.points[ends[i]]) isShared_[ends[i - 1]] = isShared_[ends[i]] = true;
        }
    }

    // Parts without segments are copied as they are. For the others both hits are sought before
    // anything is written, because Extend must know of both to see whether the part closes. A hit
    // at distance zero counts as extended although it adds nothing.
    bool Run() {
        bool isExtended = false;
        for (size_t part = 0; part < view_.PartCount(); ++part) {
            if (view_.SegmentCountOfPart(part) == 0) {
                result.AppendParts(view_, part, part + 1);
                continue;
            }
            const Hit from = how_ & ExtendNotAtFrom ? Hit{} : HitFrom(part, false);
            const Hit to = how_ & ExtendNotAtTo ? Hit{} : HitFrom(part, true);
            isExtended |= from || to;
            Extend(part, from, to);
        }
        return isExtended;
    }

    PolycurveData result;
    std::vector<SegmentIndexPair> added;  // segments of the result

private:
    // The last segment with a direction before an end of a part. Those behind it have no length in the plane.
    PolySegment EndSegment(size_t part, bool atTo) const {
        // Walks inwards from the end, past straight segments whose far vertex lies within the
        // tolerance of it. A curve stops the walk whatever its size, since it has a direction of
        // its own.
        const size_t first = view_.PartStart(part), last = view_.PartEnd(part) - 1, end = atTo ? last : first;
        const auto stands = [&](size_t vertex) {
            return !view_.CurveAt(vertex) &&
                   tolerances_.xy >= Distance(view_.points[atTo ? vertex : vertex + 1], view_.points[end]);
        };
        size_t vertex = atTo ? last - 1 : first;
        while (stands(vertex)) {
            // The whole part lies within the tolerance of its end, so the outermost segment has to
            // do.
            if (vertex == (atTo ? first : last - 1))
                return SegmentFrom(view_, atTo ? last - 1 : first);  // nothing else
            vertex += atTo ? -1 : 1;
        }
        PolySegment segment = SegmentFrom(view_, vertex);
        // The line found may stop short of the true end by the segments passed over. It is drawn
        // to the end vertex, so that the extension starts there.
        if (segment.IsLine()) (atTo ? segment.to : segment.from) = view_.points[end];
        return segment;
    }

    // Runs the end segment on without limit, meets it with each segment of the target, which is
    // not extended itself, and keeps the nearest meeting beyond the end. A shared end gives the
    // empty hit.
    Hit HitFrom(size_t part, bool atTo) const {
        const size_t end = atTo ? view_.PartEnd(part) - 1 : view_.PartStart(part);
        if (isShared_[end]) return {};
        AnySegment last = CoreOf(EndSegment(part, atTo), tolerances_);
        if (const auto* line = std::get_if<LineCore>(&last)) last = LongEnough(*line, atTo, tolerances_);
        // Lines and arcs run on along their own curve, but a Bezier curve goes on straight along
        // its tangent.
        const bool runsOnStraight = std::holds_alternative<BezierCore>(last);
        const uint32_t extension = atTo ? (runsOnStraight ? ExtendTangentAtEnd : ExtendCurveAtEnd)
                                        : (runsOnStraight ? ExtendTangentAtStart : ExtendCurveAtStart);
        Hit nearest;
        for (const PolySegment& segment : Segments(target_)) {
            const AnySegment other = CoreOf(segment, tolerances_);
            const SegmentIntersections met = IntersectAny(last, extension, other, ExtendNowhere, tolerances_);
            for (const SegmentIntersection& intersection : met.Found()) {
                const double ratio =
                    std::visit([&](const auto& core) { return core.RatioAt(intersection.parameterA); }, last);
                // The ratio is 0 at the segment's start and 1 at its end. A meeting at 1.5 is 0.5
                // beyond the end, one at -0.5 is 0.5 before the start, and one at 0.7 lies within
                // the segment, is negative for either end and drops out.
                const double distance = atTo ? ratio - 1 : -ratio;
                // Written so that a distance that is not a number is refused too. Of equally near
                // meetings the first one found stays.
                if (!(distance >= 0 && distance < nearest.distance)) continue;
                const double onOther =
                    std::visit([&](const auto& core) { return core.RatioAt(intersection.parameterB); }, other);
                nearest = {distance, intersection.parameterA, intersection.point,
                           Interpolate(AttributesOf(target_, segment), onOther, target_.Attributes())};
            }
        }
        return nearest;
    }

    // The new end takes the values of the old end, none, or those interpolated on the target where
    // it was met, as the flags say. The callers refuse both flags together.
    VertexAttributeRecord ValuesOf(const Hit& hit, size_t end) const {
        if (how_ & ExtendKeepEndAttributes) return view_.AttributesAt(end);
        return how_ & ExtendNoEndAttributes ? VertexAttributeRecord{} : hit.values;
    }

    void Extend(size_t part, const Hit& from, const Hit& to) {
        const size_t first = view_.PartStart(part), last = view_.PartEnd(part) - 1;
        // A single segment that runs on round to itself is closed at one point.
        const bool closes = last == first + 1 && from && to && tolerances_.xy >= Distance(from.point, to.point);
        // With this flag the end segments themselves grow to the new points. Without it the old
        // vertices stay, and each extension becomes a segment of its own, noted in `added`.
        const bool movesEnds = how_ & ExtendLastSegment;
        // An end that already lies on the target gets no new point, which would only make a
        // segment without length. When the part closes, both sides are written whatever their
        // distance.
        const bool addsFrom = from && (closes || from.distance > 0), addsTo = to && (closes || to.distance > 0);
        // A closing part takes its last point and values from the start's hit, so that both ends
        // are exactly equal and not just within the tolerance.
        const WKSPoint& end = closes ? from.point : to.point;
        const VertexAttributeRecord endValues = closes ? ValuesOf(from, first) : ValuesOf(to, last);

        const PolySegment firstSegment = EndSegment(part, false), lastSegment = EndSegment(part, true);

        const auto newPart = static_cast<int32_t>(result.partStarts.size());
        result.StartPart();
        if (addsFrom) {
            result.Add(from.point, ValuesOf(from, first));
            if (!movesEnds) {
                // The extension is written in the part's direction, from the new point to the old
                // first vertex, so it comes before the part's own segments.
                const SegmentPosition start{from.parameter, from.point};
                AddExtension(firstSegment, start, {0, view_.points[first]}, view_.AttributesAt(first));
                added.push_back({newPart, 0});
            }
        } else {
            result.Add(view_.points[first], view_.AttributesAt(first));
        }
        for (const PolySegment& segment : Segments(view_, part, part + 1)) {
            // A single segment can be both the first and the last, and then grows at both ends in
            // one step.
            const bool movesFrom = movesEnds && addsFrom && segment.vertex == firstSegment.vertex;
            const bool movesTo = movesEnds && addsTo && segment.vertex == lastSegment.vertex;
            const bool isBefore = movesEnds && addsFrom && segment.vertex < firstSegment.vertex,
                       isBehind = movesEnds && addsTo && segment.vertex > lastSegment.vertex;
            // Segments passed over by EndSegment are dropped when the end segment grows: it has
            // been drawn to the end already, and keeping them would lead back to the old end.
            if (isBefore || isBehind) continue;
            const SegmentPosition start{movesFrom ? from.parameter : 0, movesFrom ? from.point : segment.from};
            const SegmentPosition stop{movesTo ? to.parameter : 1, movesTo ? end : segment.to};
            const VertexAttributeRecord values = movesTo ? endValues : view_.AttributesAt(segment.vertex + 1);
            if (movesFrom || movesTo) {
                AddLonger(segment, start, stop, values);
                continue;
            }
            // A curve is stored under the index of the vertex that it starts from, which is the
            // last one written, so it must be pushed before its end point is added.
            if (segment.curve) {
                result.curves.push_back({static_cast<int32_t>(result.points.size()) - 1, segment.curve->content});
            }
            result.Add(segment.to, values);
        }
        if (!addsTo || movesEnds) return;
        // The index counts from the part's first point, and must be taken before the extension is
        // added. With four points in the part so far, segments 0 to 2 exist, and the extension
        // becomes number 3.
        added.push_back({newPart, static_cast<int32_t>(result.points.size()) - 1 - result.partStarts.back()});
        AddExtension(lastSegment, {1, view_.points[last]}, {to.parameter, end}, endValues);
    }

    // From the last vertex on, a segment whose own ends have moved along it. One that has come round is all of its curve.
    void AddLonger(const PolySegment& segment, const SegmentPosition& from, const SegmentPosition& to,
                   const VertexAttributeRecord& values) {
        // Equal ends alone cannot tell a full turn from no length. Here they mean that the segment
        // has come round, so circles and ellipses are built as whole curves instead of being
        // stretched between two parameters.
        const bool isWhole = from.point == to.point;
        VisitCore(segment, tolerances_, [&](const auto& core) {
            using Core = std::decay_t<decltype(core)>;
            if constexpr (std::same_as<Core, CircularArcCore>) {
                const bool isCounterClockwise = core.IsCounterClockwise();
                result.AddCurve(
                    isWhole ? FullCircle(core.center, from.point, isCounterClockwise) : core.Stretch(from, to), values);
            } else if constexpr (std::same_as<Core, EllipticArcCore>) {
                const ArcOrientation orientation = OrientationOf(core.IsCounterClockwise());
                result.AddCurve(
                    isWhole ? ArcOfEllipse(core.ellipse, from.point, to.point, orientation) : core.Stretch(from, to),
                    values);
            } else {
                // Neither lines nor the remaining curves need a new shape from their core: the
                // stored content is kept, and the end point is added.
                if (segment.curve) {
                    result.curves.push_back({static_cast<int32_t>(result.points.size()) - 1, segment.curve->content});
                }
                result.Add(to.point, values);
            }
        });
    }

    // From the last vertex on, along the curve that the end segment lies on.
    void AddExtension(const PolySegment& segment, const SegmentPosition& from, const SegmentPosition& to,
                      const VertexAttributeRecord& values) {
        VisitCore(segment, tolerances_, [&](const auto& core) {
            using Core = std::decay_t<decltype(core)>;
            // Past a line or a Bezier curve the way is straight, so the end point is enough. Arcs
            // get a further piece of the same circle or ellipse.
            if constexpr (std::same_as<Core, LineCore> || std::same_as<Core, BezierCore>) result.Add(to.point, values);
            else result.AddCurve(core.Stretch(from, to), values);
        });
    }

    const PolycurveView& view_;
    const PolycurveView& target_;
    const uint32_t how_;
    const Tolerances& tolerances_;
    std::vector<bool> isShared_;  // by vertex
};

}  // namespace

static constexpr Failure kContradiction{E_INVALIDARG, 342};

// Replaces this polyline by the extended source. `added` may be null; otherwise it is nulled
// first, so that it holds no stray pointer after a failure.
HRESULT PolyBase::ConstructExtendedEx(ICurve* source, ICurve* target, uint32_t how, VARIANT_BOOL* isExtended,
                                      IEnumSegment** added) {
    if (isPolygon_) return E_NOTIMPL;
    if (!source || !target || !isExtended) return E_POINTER;
    if (added) *added = nullptr;
    if ((how & ExtendKeepEndAttributes) && (how & ExtendNoEndAttributes)) {
        return Report<IConstructCurve>(kContradiction);
    }
    *isExtended = VARIANT_FALSE;
    return AtBoundary([&]() -> HRESULT {
        // Works on a simplified copy, so the source is not changed. This object is not written to
        // before the run is over.
        const auto copy = NewPolycurve({}, nullptr);
        Check(copy->Assign(RequiredInterface<IClone>(source).Get()));
        Check(copy->Simplify());
        const ToleranceScope tolerances(copy->This(), copy->Awareness());
        // The target is read in the copy's spatial reference, so that both sets of coordinates can
        // be compared.
        const GeometryView other = ViewOf(*target, copy->Reference());
        Extender extender(copy->View(), other, how, tolerances);
        const bool met = extender.Run();
        extender.result.PutAttributes(copy->Awareness());
        Check(PutSpatialReference(copy->Reference()));
        isEditForm_ = true;
        // After a hit nothing is known of the new shape, as an extension may cross other parts.
        // Without one it still has the points of the simplified copy.
        Become(std::move(extender.result), met ? Simplicity::Unknown : Simplicity::Known);
        // The enumerator refers to segments by part and index, so the polyline is simplified only
        // when the caller has not asked for it.
        if (added) *added = EnumerateSegments(*this, std::move(extender.added)).Detach();
        else if (!extender.added.empty()) SimplifyNonPlanarKeepParts();  // it is extended, simple or not
        return Answer(isExtended, met);
    });
}
// A polygon has no ends that could be extended, and becomes a simple copy.
HRESULT PolyBase::ConstructExtendedCopy(ICurve* source, ICurve* target, uint32_t how, VARIANT_BOOL* isExtended) {
    if (!isPolygon_) return ConstructExtendedEx(source, target, how, isExtended, nullptr);
    if (!source || !target || !isExtended) return E_POINTER;
    if ((how & ExtendKeepEndAttributes) && (how & ExtendNoEndAttributes)) {
        return Report<IConstructCurve>(kContradiction);
    }
    *isExtended = VARIANT_FALSE;
    // The target and the flags have no bearing on the polygon's shape, and the answer remains
    // false.
    return AtBoundary([&] {
        const auto copy = NewPolycurve({.areas = true}, nullptr);
        Check(copy->Assign(RequiredInterface<IClone>(source).Get()));
        Check(copy->Simplify());
        return Assign(copy.Get());
    });
}

}  // namespace ZEPH
