// What all segments answer about themselves, over the core of their kind: ends, points, measures and relations.

#pragma once

#include <algorithm>
#include <limits>
#include <vector>

#include "geometry/enumerators/CurvePointEnumerators.h"
#include "geometry/points/Point.h"
#include "geometry/segments/SegmentAttributeLayer.h"
#include "math/curves/SegmentCore.h"
#include "geometry/segments/SegmentPairs.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/base/OperatorBodies.h"

namespace ZEPH {

// Answers what a segment is asked about its shape by combining core_, which does the geometry,
// with the end records of the attribute layer. A distance or ratio from the caller is turned into
// a length ratio and held to the extension, and the position and the attributes are both taken at
// that ratio. Points go out through PutResult and lines through PrepareResult, so a result is
// emptied and made aware even when the answer is a failure. Kinds of segment change single steps
// by hiding methods that are called through Self().
inline constexpr Failure kNoTangent{GEOMETRY_E_DEGENERATE, 214};

// The answer of AsNearAsStart: a second position just as near as the start, if there is one.
struct SecondNearest {
    double ratio = kNoValue;   // when there is one
    bool isAllAsNear = false;  // up to there, as from the centre of a circle
};

// Calls through Self() are bound at compile time, so a kind hides a method by declaring one of the
// same name. A plain call to a hidden method from inside this class would still reach the one
// here.
template <class Base, SegmentCore SomeCore>
class SegmentCurveLayer : public Base {
public:
    const SomeCore& Core() const { return core_; }
    // Changes the shape only. The values at the ends stay and have to be put separately if the
    // ends are new.
    void PutCore(const SomeCore& core) { core_ = core; }

    // IGeometry

    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, SomeCore::kType); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, GeometryDimension::Curves); }
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override { return Answer(isEmpty, core_.IsEmpty()); }
    // Values go with the shape, but awareness and spatial reference stay, so the segment can be
    // filled again as the same sort.
    HRESULT SetEmpty() override {
        core_ = {};
        return this->ClearAttributeValues(kVertexZ | kVertexM | kVertexID);
    }
    HRESULT QueryEnvelope(IEnvelope* envelope) override {
        if (!envelope) return E_POINTER;
        return AtBoundary([&] {
            FillEnvelope(*envelope, core_.Envelope(), RangesOf(attributes_), reference_.Get());
            return S_OK;
        });
    }
    HRESULT NormalizeLongitude() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitudeFrom(double) override { return E_NOTIMPL; }

    // ICurve

    HRESULT Length(double* length) override {
        // kNoValue is written before the failure is reported, so no earlier number is left in the
        // caller's variable.
        if (!length) return E_POINTER;
        *length = core_.IsEmpty() ? kNoValue : core_.Length();
        return core_.IsEmpty() ? ReportEmpty<MeasuringInterface>() : S_OK;
    }
    HRESULT GetFromPoint(IPoint** point) override {
        return NewPoint([](auto& self, IPoint* made) { return self.QueryFromPoint(made); }, point);
    }
    HRESULT QueryFromPoint(IPoint* point) override { return QueryEnd(core_.from, attributes_.from, point); }
    HRESULT GetToPoint(IPoint** point) override {
        return NewPoint([](auto& self, IPoint* made) { return self.QueryToPoint(made); }, point);
    }
    HRESULT QueryToPoint(IPoint* point) override { return QueryEnd(core_.to, attributes_.to, point); }

    HRESULT QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) override {
        if (!point) return E_POINTER;
        // Position and attributes both use the ratio after it was held back, so they belong to the
        // same place. An empty segment has no ratio; its point comes out empty, and NoPoint gives
        // the answer.
        const double ratio =
            core_.IsEmpty() ? kNoValue : HeldBack(RatioOf(core_, distance, asRatio != VARIANT_FALSE), extension);
        const WKSPoint position = PointAtRatio(core_, ratio, extension);
        return GivePosition(position, this->RecordAt(ratio), point);
    }

    HRESULT QueryPointAndDistance(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                  double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) override {
        return !query ? E_POINTER : AtBoundary([&] {
            // The reference keeps a scope returned by value alive to the end of the body, and also
            // fits a kind that returns something else.
            const auto& tolerances = this->Self().PositionScope();
            NearestPosition found;
            // The query is read here and the nearest point written further down, so one point
            // object may serve as both.
            if (!core_.IsEmpty()) found = core_.Nearest(PositionOf(query, reference_.Get()), extension, tolerances);
            const double ratio = core_.RatioAt(found.parameter);
            // At ratio 0 the answer is 0 without asking for the length. Otherwise ratio 0.25 on
            // length 40 gives 10.
            if (distanceAlong) *distanceAlong = asRatio ? ratio : ratio == 0 ? 0 : ratio * core_.Length();
            if (distanceFrom) *distanceFrom = found.distance;
            if (rightSide) *rightSide = ToVariantBool(found.right);
            if (nearest) Check(PutResult(nearest, found.point, reference_.Get(), this->RecordAt(ratio)));
            // Reported only after the outputs are written: on failure they hold the values of a
            // position that was not found, not those of an earlier call.
            if (core_.IsEmpty()) return ReportEmpty<MeasuringInterface>();
            return ZEPH::IsEmpty(found.point) ? ReportUndefined() : S_OK;
        });
    }

    HRESULT QueryTangent(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                         ILine* tangent) override {
        return QueryOffshoot(extension, distance, asRatio, length, false, tangent);
    }
    HRESULT QueryNormal(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                        ILine* normal) override {
        // A success code with a further meaning is flattened to S_OK here, while QueryTangent
        // passes it on.
        const HRESULT result = QueryOffshoot(extension, distance, asRatio, length, true, normal);
        return Failed(result) ? result : S_OK;
    }

    HRESULT ReverseOrientation() override {
        // Shape and values must turn together, or the height of one end would sit at the other.
        core_.Reverse();
        this->ReverseAttributes();
        return S_OK;
    }
    HRESULT IsClosed(VARIANT_BOOL* isClosed) override {
        if (!isClosed) return E_POINTER;
        return Answer(isClosed, core_.IsClosed(this->Self().Scope()));
    }
    HRESULT QueryPointsAndDistances(uint32_t extension, double searchRadius, IPoint* query, VARIANT_BOOL asRatio,
                                    double* distanceFrom, IEnumPointAndDistance** nearest) override {
        if (!query || !nearest) return E_POINTER;
        *nearest = nullptr;
        // Set first, so that a segment outside the radius leaves no distance and a null
        // enumerator, without being a failure.
        if (distanceFrom) *distanceFrom = kNoValue;
        return AtBoundary([&] {
            const ToleranceScope tolerances(reference_.Get(), core_.Size(), attributes_.from.presence);
            const double tolerance = tolerances.XYInForceOr(0);
            const auto point = Create<Point>();
            double along = kNoValue, from = kNoValue;
            VARIANT_BOOL right = VARIANT_FALSE;
            const HRESULT result =
                this->QueryPointAndDistance(extension, query, asRatio, point.Get(), &along, &from, &right);
            // Written as a negation so that a distance that is not a number is also turned away.
            // With radius 5 and tolerance 0.001, a distance of 5.0005 still counts.
            if (Failed(result) || !(from <= searchRadius + tolerance)) return result;
            if (distanceFrom) *distanceFrom = from;
            std::vector<FoundPoint> positions{
                {.point = point, .distanceAlong = along, .right = right != VARIANT_FALSE}};
            // A second position is looked for only when the nearest one is the start, as on a
            // closed curve, whose end lies just as near.
            const SecondNearest second = along == 0 ? this->Self().AsNearAsStart(PositionOf(query, reference_.Get()),
                                                                                 from, extension, tolerances)
                                                    : SecondNearest{};
            if (HasValue(second.ratio)) {
                // The mark goes on the first position and says that the stretch up to the second
                // is as near as well.
                positions[0].marked = second.isAllAsNear;
                const auto position = Create<Point>();
                Check(this->QueryPoint(extension, second.ratio, VARIANT_TRUE, position.Get()));
                // Ratio 1 on length 40 is given as 40, or as 1 when ratios are asked for. The side
                // is taken over from the first position.
                positions.push_back({.point = position,
                                     .distanceAlong = second.ratio * (asRatio ? 1 : core_.Length()),
                                     .right = right != VARIANT_FALSE});
            }
            *nearest = EnumerateFoundPoints(std::move(positions)).Detach();
            return S_OK;
        });
    }

    // A kind may hide it: another position that lies at the distance from p, as the from point does.
    SecondNearest AsNearAsStart(const WKSPoint& p, double distance, uint32_t, const Tolerances& tolerances) const {
        // Only the end is tried as the second position. A curve of length 10 whose ends lie 10
        // apart is straight and has none; a closed one of that length passes if its end is as near
        // as its start.
        const double tolerance = tolerances.XYInForceOr(0);
        const auto isAsNear = [&](double parameter) {
            return tolerance >= std::abs(Distance(p, core_.PointAt(parameter)) - distance);
        };
        // Only what bends can come back to a point.
        if (!(isAsNear(1) && core_.Length() > Distance(core_.from, core_.to) + tolerance)) return {};
        // Two samples, at parameters 0.25 and 0.5, stand for the whole way. From the centre of a
        // circle both are as far as the start.
        return {1, isAsNear(0.25) && isAsNear(0.5)};
    }

    // ISegment

    HRESULT QueryCurvature(double distance, VARIANT_BOOL asRatio, double* curvature, ILine* unitNormal) override {
        // The distance becomes a length ratio and then a parameter of the core, since the two need
        // not run evenly with each other. The normal is optional, the curvature is not.
        if (!curvature) return E_POINTER;
        *curvature =
            core_.IsEmpty() ? kNoValue : core_.CurvatureAt(core_.ParameterAt(RatioOf(core_, distance, asRatio)));
        if (core_.IsEmpty()) return ReportEmpty();
        // The negated comparison catches infinity and values that are not numbers alike. By then
        // the curvature is already in the caller's variable.
        if (!(std::abs(*curvature) <= std::numeric_limits<double>::max())) return ReportUndefined();
        if (!unitNormal) return S_OK;
        // Normals point to the right, the centre of a left turn lies to the left.
        return this->QueryNormal(ExtendBothCurves, distance, asRatio, *curvature > 0 ? -1 : 1, unitNormal);
    }
    HRESULT QueryTurnCode(ISegment* next, uint32_t* turnCode) override {
        return operators::TurnCode(this, next, turnCode);
    }
    HRESULT RelateToEnvelopeInScope(IEnvelope* envelope, uint16_t capacity, double* ratios, double* boundaryDistances,
                                    uint32_t* count, uint32_t* relation) override {
        if (!envelope || !count) return E_POINTER;
        *count = 0;
        // An empty segment returns with these first answers: no crossings, and 15 as the relation.
        if (relation) *relation = 15;
        if (core_.IsEmpty()) return S_OK;
        WKSEnvelope rectangle = kEmptyEnvelope;
        envelope->QueryWKSCoords(&rectangle);
        // The tolerances come from the envelope here, not from the segment as in Scope().
        const ToleranceScope tolerances(envelope);
        const BoundaryCrossings crossings = core_.CrossBoundary(rectangle, false, tolerances);
        *count = static_cast<uint32_t>(crossings.count);
        if (relation) *relation = crossings.sidesExceeded;
        // The count tells of all crossings, the arrays hold no more than the capacity. With 3
        // crossings and room for 2, the count is 3 and two entries are written, so callers must
        // not read up to the count unchecked.
        const int given = std::min<int>(crossings.count, capacity);
        if (ratios) std::copy_n(crossings.ratios, given, ratios);
        if (boundaryDistances) std::copy_n(crossings.boundaryDistances, given, boundaryDistances);
        return S_OK;
    }
    HRESULT ChordArea(double* area) override { return Give(area, core_.Moments().area); }
    HRESULT ChordAreaMoments(double* xMoment, double* yMoment, double* area) override {
        // All three are required here, and one call to Moments() serves them, so they fit
        // together.
        if (!xMoment || !yMoment || !area) return E_POINTER;
        const ChordMoments moments = core_.Moments();
        *xMoment = moments.x;
        *yMoment = moments.y;
        *area = moments.area;
        return S_OK;
    }
    HRESULT QueryWKSEnvelope(WKSEnvelope* envelope) override { return Give(envelope, core_.Envelope()); }
    HRESULT QueryRayCrossing(const WKSPoint* point, VARIANT_BOOL* onSegment, int32_t* crossings) override {
        if (!point || !crossings) return E_POINTER;
        // Uses the scope of the kind, so a kind that hides Scope() also decides what counts as on
        // the segment.
        const RayCrossings found = CrossRay(core_, *point, this->Self().Scope());
        *crossings = found.count;
        if (onSegment) *onSegment = ToVariantBool(found.onSegment);
        return S_OK;
    }
    HRESULT QueryMaxOffsetFromLine(const WKSPoint* a, const WKSPoint* b, double threshold, double start, double end,
                                   double* distance, double* position, WKSPoint* farthest) override {
        if (!a || !b || !distance || !position || !farthest) return E_POINTER;
        *distance = 0;
        // When nothing exceeds the threshold, only the distance is written, as 0. Position and
        // farthest point keep what the caller had in them.
        if (core_.IsEmpty()) return S_OK;
        const FarthestPoint found = core_.FarthestFromLine(*a, *b, start, end);
        // A distance equal to the threshold does not count as beyond it. The position given below
        // is a parameter of the core; ParameterToLengthRatio turns it into a ratio.
        if (threshold >= found.distance) return S_OK;
        *distance = found.distance;
        *position = found.position.parameter;
        *farthest = found.position.point;
        return S_OK;
    }
    HRESULT ParameterToLengthRatio(double parameter, double* ratio) override {
        return Give(ratio, core_.RatioAt(parameter));
    }
    HRESULT QueryFromWKSPoint(WKSPoint* point) override { return Give(point, core_.from); }
    HRESULT QueryToWKSPoint(WKSPoint* point) override { return Give(point, core_.to); }

    // ITopologicalSegment2

    HRESULT QueryYAtX(const WKSPoint* point, double* y) override {
        if (!point || !y) return E_POINTER;
        *y = core_.YAtX(*point, CurrentTolerances());
        return S_OK;
    }
    // Only a segment with no length at all is meant; no tolerance is applied.
    HRESULT IsDegenerate(VARIANT_BOOL* isDegenerate) override { return Answer(isDegenerate, core_.IsNoLongerThan(0)); }
    // Writes nothing, so callers have to look at the result before they read their variable.
    HRESULT IsCounterClockwise(VARIANT_BOOL*) override { return S_FALSE; }

    // IProximityOperator

    HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) override {
        if (!query || !nearest) return E_POINTER;
        // The null outputs are allowed there and simply skipped.
        const HRESULT result =
            this->QueryPointAndDistance(extension, query, VARIANT_TRUE, nearest, nullptr, nullptr, nullptr);
        // The empty segment was reported once already, in the name of another interface. It is
        // reported again so that the error names the one that was called.
        return core_.IsEmpty() ? ReportEmpty<IProximityOperator>() : result;
    }
    HRESULT ReturnNearestPoint(IPoint* query, uint32_t extension, IPoint** nearest) override {
        // A null query is refused inside QueryNearestPoint, and that failure comes back through
        // NewPoint.
        return NewPoint([=](auto& self, IPoint* made) { return self.QueryNearestPoint(query, extension, made); },
                        nearest);
    }
    HRESULT ReturnDistance(IGeometry* other, double* distance) override {
        const ToleranceScope tolerances(AsGeometry(), attributes_.from.presence);
        return operators::Distance(AsGeometry(), other, operators::Space::Plane, distance);
    }

    // A kind may hide these: the tolerances of an operation, those of a search for a point on the segment, and what a
    // point that does not exist is answered with.
    ToleranceScope Scope() const { return ToleranceScope(reference_.Get(), core_.Size(), attributes_.from.presence); }
    // Goes through Self(), so a kind that hides only Scope() gets its tolerances here too.
    auto PositionScope() const { return this->Self().Scope(); }
    // Tells the two reasons for a missing point apart: no segment at all, or a segment without a
    // point at that place.
    HRESULT NoPoint() const { return core_.IsEmpty() ? ReportEmpty() : ReportUndefined(); }

protected:
    using Base::attributes_, Base::reference_;

    template <class I = ICurve>
    HRESULT ReportEmpty() const {
        return this->template Report<I>(kEmptyGeometry);
    }
    HRESULT ReportUndefined() const { return this->template Report<ICurve>(kPropertyUndefined); }

    // The way through ISegment settles which of the inherited interfaces the pointer is taken
    // from.
    IGeometry* AsGeometry() { return static_cast<ISegment*>(this); }

    // Answers what fill(Self(), point) does: a success may still tell that the point is empty.
    template <class Fill>
    HRESULT NewPoint(Fill&& fill, IPoint** point) {
        // Kept outside the lambda because Check only stops at failures. If the filling answers
        // S_FALSE, the point is still handed over, and this variable brings the S_FALSE to the
        // caller.
        HRESULT filled = S_OK;
        const HRESULT result = GiveMade(point, [&] {
            auto made = Create<Point>();
            filled = fill(this->Self(), made.Get());
            Check(filled);
            return made;
        });
        return Failed(result) ? result : filled;
    }

    // The shape in plain coordinates, without attributes or reference. Code that changes its ends
    // has to look after attributes_ as well.
    SomeCore core_;

private:
    // The interface in whose name a segment says that it has nothing to measure.
    using MeasuringInterface = std::conditional_t<SomeCore::kType == GeometryTypeCode::Line, ILine, ICurve>;

    // The point is written even when the position is empty, so that it becomes empty itself, and
    // only then is the reason given. A failure in writing goes before that reason.
    HRESULT GivePosition(const WKSPoint& position, const VertexAttributeRecord& attributes, IPoint* point) {
        const HRESULT result = PutResult(point, position, reference_.Get(), attributes);
        return Succeeded(result) && ZEPH::IsEmpty(position) ? this->Self().NoPoint() : result;
    }
    HRESULT QueryEnd(const WKSPoint& end, const VertexAttributeRecord& attributes, IPoint* point) {
        // The ends of an empty core are not passed on; the empty point stands for them, so no
        // leftover coordinates get out.
        return point ? GivePosition(core_.IsEmpty() ? kEmptyPoint : end, attributes, point) : E_POINTER;
    }
    // All is read before anything is written: a line may be asked for its own tangent.
    HRESULT QueryOffshoot(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length, bool square,
                          ILine* line) {
        // Both interfaces are needed, one for the coordinates and one for the attributes. They are
        // sought first, so a line that lacks one is refused untouched.
        const auto target = Query<ILine2>(line);
        const auto segment = Query<ISegment>(line);
        if (!target || !segment) return line ? E_NOINTERFACE : E_POINTER;
        const bool isEmpty = core_.IsEmpty();
        // An empty core is not asked for its length or a ratio. The missing ratio then runs
        // through the steps below until the line is prepared and the reason reported.
        const double ownLength = isEmpty ? 0 : core_.Length(),
                     ratio = isEmpty ? kNoValue : HeldBack(RatioOf(core_, distance, asRatio), extension);
        // The right of the curve is that of its way on, wherever a tangent points.
        const auto [start, direction] =
            square ? PositionAtRatio(core_, ratio, extension) : TangentAtRatio(core_, ratio, extension);
        // A negative length leads the opposite way. From (5, 5) on a way along +x, a normal of
        // length 2 ends at (5, 3) and one of length -2 at (5, 7).
        const WKSPoint end = start + length * (square ? RightNormal(direction) : direction);
        const VertexAttributeRecord from = this->RecordAt(ratio);
        // A normal leaves the segment sideways, so both its ends carry the values of its foot. A
        // tangent runs on: from ratio 0.5, length 3 on a segment of length 12 takes the values at
        // 0.75. With no length the quotient means nothing, but the check below returns before the
        // record is used.
        const VertexAttributeRecord to = square ? from : this->RecordAt(ratio + length / ownLength);

        // Comes before the reports, so whichever failure follows, the line is empty and aware like
        // the segment. It also empties this segment if the line is the same object, which is why
        // emptiness and length were noted beforehand.
        const HRESULT result = PrepareResult(line, reference_.Get(), attributes_.from.presence);
        if (Failed(result)) return result;
        if (isEmpty) return ReportEmpty();
        // A segment without length has no direction, though its ends exist.
        if (!(ownLength > 0)) return this->template Report<ICurve>(kNoTangent);
        if (ZEPH::IsEmpty(start)) return ReportUndefined();
        target->PutCoordsWKS(&start, &end);
        // Sets values and awareness together. The presence comes from the two records, which
        // RecordAt filled for this purpose.
        return segment->PutVertexAttributes(VARIANT_TRUE, VARIANT_TRUE, &from, &to);
    }
};

}  // namespace ZEPH
