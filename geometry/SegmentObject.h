// The shell of every kind of segment: all that lines, circular arcs, elliptic arcs and Bezier curves answer alike.
//
//     class Line final : public SegmentObject<Line, LineCore, ILine3, IConstructLine, ...> {
//     public:
//         static constexpr ClassInfo kClass{CLSID_Line, u"Line", u"\"zeph.Line\""};
//         static constexpr uint64_t kMemoryEstimate = 208;
//         using SegmentObject::SegmentObject;
//         ...
//     };
//
// The core holds the shape, the shell adds spatial reference and attributes. The kind's list names its ISegmentZ or an
// interface that extends it, and its ICurve3. Beside its own interfaces a kind supplies
//     PutFromPoint, PutToPoint, PutEndPoints   how its form follows its ends
//     Project, Transform, ShiftAcrossPeriod    which points stand for it in other coordinates
// and overrides what it answers in its own way.

#pragma once

#include <algorithm>
#include <functional>
#include <limits>
#include <vector>

#include "geometry/LineCore.h"
#include "geometry/PlaceEnumerator.h"
#include "geometry/Point.h"
#include "geometry/SegmentAttributeForms.h"
#include "geometry/SegmentPairs.h"
#include "geometry/SegmentServices.h"
#include "operators/OperatorBodies.h"
#include "zeph/GeometryInternals.h"

namespace ZEPH {

ComPtr<ILine> NewLine(const LineCore& line, ISpatialReference* reference, const SegmentAttributeBlock& attributes = {});

// The kind's own interfaces are spliced in between the common ones. The class below names this
// alias again as Shell, because members of a dependent base are not found by plain name.
template <class Class, class... Interfaces>
using SegmentShell = SegmentAttributeForms<GeometryBase<Class, ITopologicalSegment2, IZEPHSegment2, IProximityOperator, IClone,
                                                        ITransform2D, Interfaces..., ISegmentM, ISegmentID,
                                                        IAttributeAwareness, IGeometryMemoryEstimatorImpl>>;

// Most queries go through three measures of place: a distance is turned into a ratio of the length
// by RatioOf, the ratio into the core's own parameter by ParameterAt, and the parameter into a
// point by PointAt. Attributes are interpolated by ratio, never by parameter, so keep the two
// apart. Calls through Self() reach what a kind hides, such as Scope and NoPoint, without those
// being virtual.
template <class Class, SegmentCore SomeCore, class... Interfaces>
class SegmentObject : public SegmentShell<Class, Interfaces...> {
public:
    SegmentObject() = default;                                      // empty
    explicit SegmentObject(const SomeCore& core, ISpatialReference* reference = nullptr,
                           const SegmentAttributeBlock& attributes = {})
        : core_(core) {
        // The kind is not constructed yet at this point, so its own version of this method is not
        // reached from here.
        this->PutSpatialReference(reference);
        attributes_ = attributes;
    }

    const SomeCore& Core() const { return core_; }
    // Replaces the form alone. Attributes and spatial reference stay, so a caller who changes the
    // ends has to bring the attributes into line.
    void PutCore(const SomeCore& core) { core_ = core; }

    // IGeometry

    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, SomeCore::kType); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, GeometryDimension::Curves); }
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override { return Answer(isEmpty, core_.IsEmpty()); }
    // The spatial reference is kept, so a segment that is filled again still lies in the same
    // coordinates.
    HRESULT SetEmpty() override {
        core_ = {};
        return this->ClearAttributeValues(kVertexZ | kVertexM | kVertexID);
    }
    // An empty segment is no failure here: the envelope comes back emptied, with reference and
    // awareness set, and the answer is S_OK.
    HRESULT QueryEnvelope(IEnvelope* envelope) override {
        if (!envelope) return E_POINTER;
        PutResult(envelope, core_.Envelope(), reference_.Get(), attributes_);
        return S_OK;
    }
    HRESULT NormalizeLongitude() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitudeFrom(double) override { return E_NOTIMPL; }

    // ICurve

    HRESULT Length(double* length) override {
        if (!length) return E_POINTER;
        *length = core_.IsEmpty() ? kNoValue : core_.Length();
        return core_.IsEmpty() ? ReportEmpty() : S_OK;
    }
    // The pointer to a member of Class makes NewPoint call the kind's own version of the query.
    HRESULT GetFromPoint(IPoint** point) override { return NewPoint(&Class::QueryFromPoint, point); }
    HRESULT QueryFromPoint(IPoint* point) override { return QueryEnd(core_.from, attributes_.from, point); }
    HRESULT GetToPoint(IPoint** point) override { return NewPoint(&Class::QueryToPoint, point); }
    HRESULT QueryToPoint(IPoint* point) override { return QueryEnd(core_.to, attributes_.to, point); }

    HRESULT QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) override {
        if (!point) return E_POINTER;
        // Scope() returns an object by value. Binding it to a reference keeps it alive to the end
        // of the method, and the methods below do the same.
        const auto& tolerances = this->Self().Scope();
        const double ratio = core_.IsEmpty() ? kNoValue : RatioOf(core_, distance, asRatio);
        const WKSPoint place = PointAtRatio(core_, ratio, extension);
        // The point is written before the outcome is decided, so it does not keep old coordinates
        // when no place was found.
        PutResult(point, place, reference_.Get(), this->RecordAt(ratio, tolerances));
        return ZEPH::IsEmpty(place) ? this->Self().NoPoint() : S_OK;
    }

    // All outputs are optional. The query position is read before nearest is written, so one point
    // object can serve as both.
    HRESULT QueryPointAndDistance(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                  double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) override {
        if (!query) return E_POINTER;
        const auto& tolerances = this->Self().Scope();
        NearestPlace found;
        // For an empty segment found keeps its initial state, and the outputs below are filled
        // from that before emptiness is reported.
        if (!core_.IsEmpty()) found = core_.Nearest(PositionOf(query), extension, tolerances);
        const double ratio = core_.RatioAt(found.parameter);
        // A ratio of 0 is answered without measuring the length, which not every curve can do
        // cheaply. Otherwise a ratio of 0.25 on a length of 40 gives 10.
        if (distanceAlong) *distanceAlong = asRatio ? ratio : ratio == 0 ? 0 : ratio * core_.Length();
        if (distanceFrom) *distanceFrom = found.distance;
        if (rightSide) *rightSide = ToVariantBool(found.right);
        if (nearest) PutResult(nearest, found.point, reference_.Get(), this->RecordAt(ratio, tolerances));
        return core_.IsEmpty() ? ReportEmpty() : ZEPH::IsEmpty(found.point) ? ReportUndefined() : S_OK;
    }

    HRESULT QueryTangent(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length, ILine* tangent) override {
        return QueryOffshoot(extension, distance, asRatio, length, false, tangent);
    }
    HRESULT QueryNormal(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length, ILine* normal) override {
        // Every success code becomes S_OK here, while QueryTangent passes the code on as it is.
        const HRESULT result = QueryOffshoot(extension, distance, asRatio, length, true, normal);
        return Failed(result) ? result : S_OK;
    }

    // Callers get the new curve even when it has to stay empty.
    HRESULT GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) override {
        if (!subcurve) return E_POINTER;
        *subcurve = nullptr;
        return AtBoundary([&] {
            const auto& tolerances = this->Self().Scope();
            const double length = core_.Length();
            // Places outside the segment are pulled to its ends: on a length of 50, the distances
            // 10 and 80 become 0.2 and 1. A segment without length answers any distance with 0,
            // which avoids a division by zero.
            const auto ratio = [&](double place) {
                return std::clamp(asRatio ? place : length > 0 ? place / length : 0, 0.0, 1.0);
            };
            auto made = core_.IsEmpty() ? Create<Class>(SomeCore{}, reference_.Get())
                                        : Cut(PlaceAt(ratio(from)), PlaceAt(ratio(to)),
                                              AttributesOfStretch(attributes_, ratio(from), ratio(to), tolerances));
            *subcurve = static_cast<ISegment*>(made.Detach());
            return core_.IsEmpty() ? ReportEmpty() : S_OK;
        });
    }
    HRESULT ReverseOrientation() override {
        // Form and attributes have to turn together, or the z, m and id of one end would be
        // attached to the other.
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
        // Preset so that a search that finds nothing within the radius leaves no value here and a
        // null enumerator, even though the call itself succeeds.
        if (distanceFrom) *distanceFrom = kNoValue;
        return AtBoundary([&] {
            const auto& tolerances = this->Self().Scope();
            const auto point = Create<Point>();
            double along = kNoValue, from = kNoValue;
            VARIANT_BOOL right = VARIANT_FALSE;
            const HRESULT result = this->QueryPointAndDistance(extension, query, asRatio, point.Get(), &along, &from, &right);
            // A negative radius means no limit. The comparison is negated so that a distance that
            // is not a number counts as too far. With a radius of 5 and a tolerance of 0.001, a
            // distance of 5.0005 is still accepted and 5.01 is not.
            if (Failed(result) || (searchRadius >= 0 && !(from <= searchRadius + tolerances.XYInForceOr(0)))) return result;
            if (distanceFrom) *distanceFrom = from;
            std::vector<FoundPlace> places{{.point = point, .distanceAlong = along, .right = right != VARIANT_FALSE}};
            if (along == 0 && core_.IsClosed(tolerances)) {       // both ends are as near
                // The second place gets a copy of the point, so the two do not share one object.
                // It differs in its distance along, which is 1 as a ratio or else the whole
                // length.
                places.push_back({.point = Create<Point>(*point), .distanceAlong = asRatio ? 1 : core_.Length(),
                                  .right = right != VARIANT_FALSE});
            }
            *nearest = EnumeratePlaces(std::move(places)).Detach();
            return S_OK;
        });
    }

    // ISegment

    HRESULT QueryCurvature(double distance, VARIANT_BOOL asRatio, double* curvature, ILine* unitNormal) override {
        if (!curvature) return E_POINTER;
        *curvature = core_.IsEmpty() ? kNoValue : core_.CurvatureAt(core_.ParameterAt(RatioOf(core_, distance, asRatio)));
        if (core_.IsEmpty()) return ReportEmpty();
        // Written as a negated comparison so that one test catches both an infinite curvature and
        // one that is not a number.
        if (!(std::abs(*curvature) <= std::numeric_limits<double>::max())) return ReportUndefined();
        // The length given to the normal is 1 or -1: a curvature of 0.5 is a left turn and asks
        // for -1, which points to the centre, while 0 and -0.5 ask for 1.
        if (!unitNormal) return S_OK;
        // Normals point to the right, the centre of a left turn lies to the left.
        return this->QueryNormal(Extension::BothCurves, distance, asRatio, *curvature > 0 ? -1 : 1, unitNormal);
    }
    HRESULT QueryTurnCode(ISegment* next, uint32_t* turnCode) override {
        return operators::TurnCode(this, next, turnCode);
    }
    HRESULT RelateToEnvelopeInScope(IEnvelope* envelope, uint16_t capacity, double* ratios, double* boundaryDistances,
                                    uint32_t* count, uint32_t* relation) override {
        if (!envelope || !count) return E_POINTER;
        *count = 0;
        // This preset is what an empty segment answers with, since it returns before any crossing
        // is computed.
        if (relation) *relation = 15;
        if (core_.IsEmpty()) return S_OK;
        WKSEnvelope rectangle = kEmptyEnvelope;
        envelope->QueryWKSCoords(&rectangle);
        // Tolerances come from the envelope here, not from the segment's own Scope().
        const ToleranceScope tolerances(envelope);
        const BorderCrossings crossings = core_.CrossBorder(rectangle, false, tolerances);
        *count = static_cast<uint32_t>(crossings.count);
        if (relation) *relation = crossings.sidesExceeded;
        // The count reports all crossings, but the arrays receive no more than capacity: with 4
        // crossings and room for 2, two entries are written and the count is 4. Callers must not
        // read the arrays up to the count unchecked.
        const int given = std::min<int>(crossings.count, capacity);
        if (ratios) std::copy_n(crossings.ratios, given, ratios);
        if (boundaryDistances) std::copy_n(crossings.boundaryDistances, given, boundaryDistances);
        return S_OK;
    }
    HRESULT ChordArea(double* area) override { return Give(area, core_.Moments().area); }
    HRESULT ChordAreaMoments(double* xMoment, double* yMoment, double* area) override {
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
        const RayCrossings found = CrossRay(core_, *point, this->Self().Scope());
        *crossings = found.count;
        if (onSegment) *onSegment = ToVariantBool(found.onSegment);
        return S_OK;
    }
    HRESULT SplitAtDistance(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) override {
        if (!fromPart || !toPart) return E_POINTER;
        *fromPart = *toPart = nullptr;
        if (core_.IsEmpty()) return ReportEmpty();
        return AtBoundary([&] {
            const auto& tolerances = this->Self().Scope();
            // A distance beyond the end is treated as the end itself, so one part then has the
            // same place at both ends.
            const double ratio = std::clamp(RatioOf(core_, distance, asRatio), 0.0, 1.0);
            // Both parts are cut at this one place, so they meet in exactly the same point.
            const SegmentPlace cut = PlaceAt(ratio);
            SegmentAttributeBlock first, second;
            // Without values the two blocks stay at their defaults and no interpolation is done.
            if (HasAttributeValues(attributes_)) {
                first = AttributesOfStretch(attributes_, 0, ratio, tolerances);
                second = AttributesOfStretch(attributes_, ratio, 1, tolerances);
            }
            // Both parts exist before either is handed out. If making the second fails, the first
            // is released and the caller keeps two null pointers.
            auto from = Cut({0, core_.from}, cut, first);
            auto to = Cut(cut, {1, core_.to}, second);
            *fromPart = from.Detach();
            *toPart = to.Detach();
            return S_OK;
        });
    }
    // The count works both ways: on entry it is the room in pieces, on return the number of pieces
    // written.
    HRESULT SplitDivideByLength(double first, double step, VARIANT_BOOL asRatio, int32_t* count, ISegment** pieces) override {
        if (!count || !pieces) return E_POINTER;
        const int32_t room = *count;
        *count = 0;
        if (core_.IsEmpty()) return ReportEmpty();
        return AtBoundary([&] {
            const auto& tolerances = this->Self().Scope();
            const double length = core_.Length();
            // Where no tolerance is in force, a hundred-millionth of the length stands in for it,
            // for example 0.000002 on a length of 200.
            const auto division = DivideByLength(length, first, step, asRatio, tolerances.XYInForceOr(length * 1e-8));
            // Too little room is refused outright instead of being filled in part, and the count
            // stays 0.
            if (!division || division->count > room) return this->template Report<ISegment>(kUnsuitableParameters);
            std::vector<ComPtr<Class>> made;
            SegmentPlace start{0, core_.from};
            double startRatio = 0;
            for (int i = 0; i < division->count; ++i) {
                // The last piece ends at ratio 1 and at the segment's own end, so rounding in the
                // steps cannot leave a gap. With four pieces, a first ratio of 0.1 and a step of
                // 0.3, the ends are 0.1, 0.4, 0.7 and 1.
                const bool last = i == division->count - 1;
                const double ratio = last ? 1 : division->first + i * division->step;
                const SegmentPlace end = last ? SegmentPlace{1, core_.to} : PlaceAt(ratio);
                made.push_back(Cut(start, end, HasAttributeValues(attributes_)
                                                   ? AttributesOfPiece(attributes_, startRatio, ratio) : SegmentAttributeBlock{}));
                // The end of one piece is reused as the start of the next, so neighbours share
                // identical coordinates and ratios.
                start = end;
                startRatio = ratio;
            }
            // Pieces are handed out only once all are made, so a failure on the way gives the
            // caller none.
            for (ComPtr<Class>& piece : made) pieces[(*count)++] = piece.Detach();
            return S_OK;
        });
    }
    HRESULT Densify(int32_t maxCount, double maxDeviation, int32_t* count, ILine** lines) override {
        if (!count || !lines) return E_POINTER;
        *count = 0;
        // The negated comparison also refuses a deviation that is not a number.
        if (maxCount <= 0 || !(maxDeviation >= 0)) return this->template Report<ISegment>(kUnsuitableParameters);
        if (core_.IsEmpty()) return ReportEmpty();
        const bool byAngle = ThreadSettings::Current().densifyByAngle;
        const auto& tolerances = this->Self().Scope();
        // A deviation of 0 asks for exactly maxCount lines of equal length instead of a fineness.
        if (maxDeviation == 0) return PutLines(maxCount, true, count, lines);
        // The same argument is read as a turn or as a deviation, depending on the thread's
        // setting. A deviation finer than the tolerance in force is raised to it: 0.0001 becomes
        // 0.001 if that is the tolerance. A turn is used as given.
        Fineness fineness{.mostLines = maxCount};
        (byAngle ? fineness.maxTurn : fineness.maxDeviation) = std::max(maxDeviation, byAngle ? 0 : tolerances.XYInForceOr(0));
        return PutLines(core_.LineCount(fineness), false, count, lines);
    }
    HRESULT QueryMaxOffsetFromLine(const WKSPoint* a, const WKSPoint* b, double threshold, double fromRatio, double toRatio,
                                   double* distance, double* position, WKSPoint* farthest) override {
        if (!a || !b || !distance || !position || !farthest) return E_POINTER;
        *distance = 0;
        if (core_.IsEmpty()) return S_OK;
        const FarthestPlace found = core_.FarthestFromLine(*a, *b, fromRatio, toRatio);
        // At or below the threshold only the distance is set, to 0. Position and farthest point
        // are left unwritten, so callers have to look at the distance first.
        if (threshold >= found.distance) return S_OK;
        *distance = found.distance;
        *position = core_.RatioAt(found.place.parameter);
        *farthest = found.place.point;
        return S_OK;
    }
    HRESULT ParameterToLengthRatio(double parameter, double* ratio) override { return Give(ratio, core_.RatioAt(parameter)); }
    HRESULT QueryFromWKSPoint(WKSPoint* point) override { return Give(point, core_.from); }
    HRESULT QueryToWKSPoint(WKSPoint* point) override { return Give(point, core_.to); }

    // ITopologicalSegment2

    HRESULT QueryYAtX(const WKSPoint* point, double* y) override {
        if (!point || !y) return E_POINTER;
        *y = core_.YAtX(*point, CurrentTolerances());
        return S_OK;
    }
    HRESULT MergeCollinear(ISegment* other, ISegment* attributeSource, ISegment** pieces, int32_t* overlapCase) override {
        return operators::MergeCollinear(this, other, attributeSource, pieces, overlapCase);
    }
    HRESULT QueryMonotoneParts(int32_t* count, ISegment** parts, VARIANT_BOOL* reversed) override {
        return QueryMonotonePartsEx(count, parts, reversed, nullptr);
    }
    // A segment that is monotone already is handed out itself, turned round if need be.
    HRESULT QueryMonotonePartsEx(int32_t* count, ISegment** parts, VARIANT_BOOL* reversed, ISegment** origins) override {
        // No capacity is passed in, so the caller's arrays must have room for every monotone part.
        if (!count || !parts || !reversed) return E_POINTER;
        *count = 0;
        const SegmentTurns turns = core_.Turns(Axis::X);
        if (turns.count == 0) {
            // Parts are delivered so that they run from the lexicographically smaller end to the
            // larger one, and the flag tells that this goes against the original direction.
            reversed[0] = ToVariantBool(LexicographicLess(core_.to, core_.from));
            // This turns the segment itself, attributes included, and it stays turned after the
            // call. The caller needs the flag to restore it.
            if (reversed[0]) ReverseOrientation();
            // Detach leaves the caller with a reference of its own, which it has to release.
            parts[0] = ComPtr<ISegment>(this).Detach();
            if (origins) origins[0] = nullptr;
            *count = 1;
            return S_OK;
        }
        return AtBoundary([&] {
            std::vector<ComPtr<Class>> made;
            // Unlike a segment handed out whole, these parts carry no attributes. A caller who
            // needs them can go back to the origins, which refer to this segment.
            ForEachMonotoneStretch(core_, Axis::X, [&](const SegmentPlace& start, const SegmentPlace& end) {
                const bool turn = LexicographicLess(end.point, start.point);
                // The size before the append is the index of the part being made, which keeps
                // flags and parts in step.
                reversed[made.size()] = ToVariantBool(turn);
                made.push_back(turn ? Cut(end, start, {}) : Cut(start, end, {}));
            });
            for (ComPtr<Class>& part : made) {
                if (origins) origins[*count] = ComPtr<ISegment>(this).Detach();
                parts[(*count)++] = part.Detach();
            }
            return S_OK;
        });
    }
    HRESULT IsDegenerate(VARIANT_BOOL* isDegenerate) override { return Answer(isDegenerate, core_.IsNoLongerThan(0)); }
    // The output is left unwritten, so a caller must see S_OK from a kind that overrides this
    // before reading it.
    HRESULT IsCounterClockwise(VARIANT_BOOL*) override { return S_FALSE; }

    // IZEPHSegment2

    HRESULT CurveRecordSize(uint32_t* size) override { return Give(size, SomeCore::kRecordSize + 4); }
    HRESULT ChordCountForDeviation(double maxDeviation, int32_t* count) override {
        if (!count) return E_POINTER;
        *count = core_.IsEmpty() ? 0 : core_.LineCount({.maxDeviation = maxDeviation});
        return core_.IsEmpty() ? this->template Report<IZEPHSegment>(kEmptyGeometry) : S_OK;
    }
    HRESULT PutFromCurveRecord(const WKSPoint* from, const WKSPoint* to, const double* zs, const double* ms,
                               const int32_t* ids, uint32_t, const void* record, uint32_t* bytesRead) override {
        if (!from || !to || !record) return E_POINTER;
        uint32_t kind;
        // Copied byte by byte because the record may lie at an address that is not aligned for a
        // 32-bit integer.
        std::memcpy(&kind, record, sizeof kind);
        if (kind != SomeCore::kRecordKind) return this->template Report<IZEPHSegment>(kWrongGeometryKind);
        // Built aside first: the segment keeps its old form and attributes until the kind and the
        // result have been checked.
        const SomeCore made = SomeCore::FromRecord(*from, *to, static_cast<const uint8_t*>(record), this->Self().Scope());
        // An empty form is accepted only when the start point given is empty too. Otherwise the
        // record did not describe a usable segment.
        if (made.IsEmpty() && !ZEPH::IsEmpty(*from)) return E_INVALIDARG;
        core_ = made;
        // Old values are cleared first, so an array that is not supplied leaves no values of the
        // former segment behind.
        attributes_ = {};
        if (zs) this->PutZs(zs[0], zs[1]);
        if (ms) this->PutMs(ms[0], ms[1]);
        if (ids) this->PutIDs(ids[0], ids[1]);
        // Awareness follows from which arrays were passed, not from the values in them.
        PutAwareness(attributes_, (zs ? kVertexZ : 0u) | (ms ? kVertexM : 0u) | (ids ? kVertexID : 0u));
        if (bytesRead) *bytesRead = SomeCore::kRecordSize;
        return S_OK;
    }
    HRESULT QueryCurveRecord(void* record, uint32_t* size) override { return this->QueryCurveRecordEx(VARIANT_FALSE, record, size); }
    HRESULT QueryCurveRecordEx(VARIANT_BOOL, void* record, uint32_t* size) override {
        if (!record || !size) return E_POINTER;
        core_.WriteRecord(static_cast<uint8_t*>(record));
        *size = SomeCore::kRecordSize;
        return S_OK;
    }

    // IProximityOperator

    HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) override {
        if (!query || !nearest) return E_POINTER;
        return this->QueryPointAndDistance(extension, query, VARIANT_TRUE, nearest, nullptr, nullptr, nullptr);
    }
    HRESULT ReturnNearestPoint(IPoint* query, uint32_t extension, IPoint** nearest) override {
        // A null query is refused by QueryNearestPoint. NewPoint then passes the failure on and
        // leaves the result null.
        return NewPoint([=](Class& self, IPoint* point) { return self.QueryNearestPoint(query, extension, point); }, nearest);
    }
    HRESULT ReturnDistance(IGeometry* other, double* distance) override {
        // The scope needs a name, though nothing reads it: an unnamed one would be gone before
        // Distance runs.
        const ToleranceScope tolerances(AsGeometry(), attributes_.from.presence);
        return operators::Distance(AsGeometry(), other, operators::Space::Plane, distance);
    }

    // IClone

    HRESULT Clone(IClone** copy) override {
        if (!copy) return E_POINTER;
        *copy = nullptr;
        return AtBoundary([&] {
            *copy = Create<Class>(core_, reference_.Get(), attributes_).Detach();
            return S_OK;
        });
    }
    HRESULT Assign(IClone* source) override {
        if (!source) return E_POINTER;
        return AtBoundary([&] {
            // The source need not be of this class. Any segment will do whose form Read can turn
            // into this kind's core.
            const auto segment = Query<ISegment>(source);
            if (!segment || !Read(segment.Get(), core_)) return this->template Report<IGeometry>(kWrongGeometryKind);
            SegmentAttributeBlock attributes;
            segment->QueryVertexAttributes(VARIANT_TRUE, VARIANT_TRUE, &attributes.from, &attributes.to);
            attributes_ = attributes;
            ComPtr<ISpatialReference> reference;
            segment->GetSpatialReference(reference.Receive());
            return this->PutSpatialReference(reference.Get());
        });
    }
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override {
        if (!other || !equal) return E_POINTER;
        *equal = VARIANT_FALSE;
        // A segment of another kind is simply unequal: the flag stays false and the answer is
        // S_FALSE, not an error.
        SomeCore theirs;
        const auto segment = Query<ISegment>(other);
        if (!segment || !Read(segment.Get(), theirs)) return S_FALSE;
        SegmentAttributeBlock attributes;
        segment->QueryVertexAttributes(VARIANT_TRUE, VARIANT_TRUE, &attributes.from, &attributes.to);
        const ToleranceScope tolerances(reference_.Get(), core_.Size(), attributes_.from.presence);
        // Two empty segments match without their forms being compared, though their attributes
        // still have to agree. Spatial references are not compared at all.
        const bool bothEmpty = core_.IsEmpty() && theirs.IsEmpty();
        // If this segment has attributes, both ends must agree within tolerance. If it has none,
        // the other must have none either.
        const bool sameAttributes = HasAttributes(attributes_) ? EqualsTolerant(attributes_.from, attributes.from, tolerances) &&
                                                                     EqualsTolerant(attributes_.to, attributes.to, tolerances)
                                                               : !HasAttributes(attributes);
        return Answer(equal, sameAttributes && (bothEmpty || core_.Equals(theirs, tolerances)));
    }

    // ITransform2D

    HRESULT Move(double dx, double dy) override {
        core_.Move(dx, dy);
        return S_OK;
    }
    HRESULT MoveVector(ILine* vector) override {
        return AtBoundary([&] {
            const WKSPoint way = DisplacementIn(reference_.Get(), vector);
            // Goes through the virtual Move, so a kind that overrides it is moved in its own way.
            return this->Move(way.x, way.y);
        });
    }
    HRESULT Scale(IPoint* origin, double sx, double sy) override {
        if (!origin) return E_POINTER;
        core_.Map(Affine2::About(PositionOf(origin), Affine2::Scale(sx, sy)));
        return S_OK;
    }
    HRESULT Rotate(IPoint* origin, double angle) override {
        if (!origin) return E_POINTER;
        // An angle of 0 skips the mapping, so the coordinates do not pick up rounding from it.
        if (angle != 0) core_.Map(Affine2::About(PositionOf(origin), Affine2::Rotate(angle)));
        return S_OK;
    }

    // IGeometryMemoryEstimatorImpl

    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) override {
        if (!bytes) return E_POINTER;
        // Stays 0 when the caller leaves the reference out or when it cannot estimate itself. A
        // kind estimated at 208 bytes then gives 272 with attributes and 208 without.
        uint64_t reference = 0;
        const auto estimator = Query<IGeometryMemoryEstimatorImpl>(reference_);
        if (!withoutSpatialReference && estimator) estimator->EstimateMemory(VARIANT_FALSE, 0, &reference);
        *bytes = Class::kMemoryEstimate + (HasAttributes(attributes_) ? 64 : 0) + reference;
        return S_OK;
    }

    // A kind may hide these two: the tolerances of an operation, and what a point that does not exist is answered with.
    ToleranceScope Scope() const { return ToleranceScope(reference_.Get(), core_.Size(), attributes_.from.presence); }
    HRESULT NoPoint() const { return core_.IsEmpty() ? ReportEmpty() : ReportUndefined(); }

protected:
    using Shell = SegmentShell<Class, Interfaces...>;
    using Shell::attributes_, Shell::reference_;

    HRESULT ReportEmpty() const { return this->template Report<ICurve>(kEmptyGeometry); }
    HRESULT ReportUndefined() const { return this->template Report<ICurve>(kPropertyUndefined); }

    // Goes through ISegment because the class can inherit IGeometry along several interfaces,
    // which would make a direct conversion ambiguous.
    IGeometry* AsGeometry() { return static_cast<ISegment*>(this); }

    // Ratios at or beyond the ends return the stored end points, not computed ones, so pieces keep
    // the exact ends of the segment. In between, the ratio of the length is first turned into the
    // core's parameter.
    SegmentPlace PlaceAt(double ratio) const {
        if (ratio <= 0) return {0, core_.from};
        if (ratio >= 1) return {1, core_.to};
        const double parameter = core_.ParameterAt(ratio);
        return {parameter, core_.PointAt(parameter)};
    }
    // Cuts the form only. The caller computes the attributes, since stretches and pieces
    // interpolate them differently. Create passes on core, reference and attributes, so a kind
    // must inherit the constructors above.
    ComPtr<Class> Cut(const SegmentPlace& start, const SegmentPlace& end, const SegmentAttributeBlock& attributes) const {
        return Create<Class>(core_.Stretch(start, end), reference_.Get(), attributes);
    }

    // Lines that follow the segment, of one length along it or by equal steps of the parameter.
    HRESULT PutLines(int lines, bool equalLengths, int32_t* count, ILine** out) {
        return AtBoundary([&] {
            std::vector<ComPtr<ILine>> made;
            WKSPoint start = core_.from;
            double startRatio = 0;
            for (int i = 1; i <= lines; ++i) {
                const double part = static_cast<double>(i) / lines;
                // Attributes need a ratio of the length. For equal lengths the step is that
                // already, for steps of the parameter RatioAt converts it. The last line gets
                // exactly 1.
                const double ratio = i == lines || equalLengths ? part : core_.RatioAt(part);
                // With 4 lines the steps are 0.25, 0.5, 0.75 and 1, and the last one takes the
                // stored end instead of a computed point.
                const WKSPoint end = i == lines ? core_.to : core_.PointAt(equalLengths ? core_.ParameterAt(part) : part);
                made.push_back(NewLine({start, end}, reference_.Get(),
                                       HasAttributeValues(attributes_) ? AttributesOfPiece(attributes_, startRatio, ratio)
                                                                       : SegmentAttributeBlock{}));
                start = end;
                startRatio = ratio;
            }
            for (ComPtr<ILine>& line : made) out[(*count)++] = line.Detach();
            return S_OK;
        });
    }

    // Moves the points onto the grid of the reference, and heights with them, or measures alone.
    HRESULT SnapVertices(std::span<WKSPoint> points) {
        // Without a reference there is no grid to snap to, which counts as success.
        if (!reference_) return S_OK;
        const bool onlyMs = ThreadSettings::Current().mSnapInProgress;
        if (!onlyMs && Failed(reference_->SnapPoints(static_cast<int32_t>(points.size()), points.data()))) {
            return this->template Report<IGeometry>(kOutOfBounds);
        }
        // Nothing more to do unless the segment is aware of the one kind of value that is snapped
        // in this mode.
        if (!(attributes_.from.presence & (onlyMs ? kVertexM : kVertexZ))) return S_OK;
        double values[2];
        this->QueryAttributeValues(onlyMs ? kVertexM : kVertexZ, &values[0], &values[1]);
        // Points are passed as null because they have been dealt with above. Only one of the two
        // value arrays is given, for the two ends of the segment.
        if (Failed(reference_->SnapVertices(2, nullptr, onlyMs ? values : nullptr, onlyMs ? nullptr : values))) {
            return this->template Report<IGeometry>(kOutOfBounds);
        }
        return this->PutAttributeValues(onlyMs ? kVertexM : kVertexZ, values[0], values[1]);
    }

    // fill(Self(), point)
    template <class Fill>
    HRESULT NewPoint(Fill&& fill, IPoint** point) {
        if (!point) return E_POINTER;
        *point = nullptr;
        return AtBoundary([&] {
            auto made = Create<Point>();
            // fill may be a pointer to a member or a callable, which is why std::invoke is used.
            // After a failure the new point is released and the caller's pointer stays null, while
            // success codes are passed on unchanged.
            const HRESULT result = std::invoke(fill, this->Self(), made.Get());
            if (Succeeded(result)) *point = made.Detach();
            return result;
        });
    }

    SomeCore core_;

private:
    static constexpr Failure kNoTangent{GEOMETRY_E_DEGENERATE, 214};

    // An object of this very class hands over its core directly, anything else is read through
    // ReadSegment. Do not use the core after false.
    static bool Read(ISegment* segment, SomeCore& core) {
        const Class* own = Own<Class>(segment);
        if (own) core = own->core_;
        return own || ReadSegment(segment, core);
    }
    HRESULT QueryEnd(const WKSPoint& end, const VertexAttributeRecord& attributes, IPoint* point) {
        if (!point) return E_POINTER;
        // An empty segment writes the empty point, whatever its core holds as an end. The
        // attributes are passed on in either case.
        PutResult(point, core_.IsEmpty() ? kEmptyPoint : end, reference_.Get(), attributes);
        return core_.IsEmpty() ? this->Self().NoPoint() : S_OK;
    }
    // All is read before anything is written: a line may be asked for its own tangent.
    HRESULT QueryOffshoot(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length, bool square, ILine* line) {
        const auto target = Query<ILine2>(line);
        const auto segment = Query<ISegment>(line);
        // A null line and a line that lacks one of the interfaces fail differently, and in both
        // cases nothing has been written yet.
        if (!target || !segment) return line ? E_NOINTERFACE : E_POINTER;
        const bool isEmpty = core_.IsEmpty();
        const double ownLength = isEmpty ? 0 : core_.Length(), ratio = isEmpty ? kNoValue : RatioOf(core_, distance, asRatio);
        const auto [start, direction] = PlaceAtRatio(core_, ratio, extension);
        // A normal of length 2 on a segment that runs along (1, 0) ends 2 below the start. A
        // negative length points to the left instead.
        const WKSPoint end = start + length * (square ? RightNormal(direction) : direction);
        const auto& tolerances = this->Self().Scope();
        const VertexAttributeRecord from = this->RecordAt(ratio, tolerances);
        // A normal stays at one place of the segment, so both its ends share a record. A tangent
        // continues along it: from ratio 0.5, a length of 10 on a segment of 40 gives the record
        // at 0.75. For a segment without length the quotient is meaningless, but that case returns
        // below before the record is used.
        const VertexAttributeRecord to = square ? from : this->RecordAt(ratio + length / ownLength, tolerances);

        // If the line is this very segment, this empties it. The checks that follow therefore use
        // the copies taken above and must not ask core_ again.
        PrepareResult(line, reference_.Get(), attributes_.from.presence);
        if (isEmpty) return ReportEmpty();
        if (!(ownLength > 0)) return this->template Report<ICurve>(kNoTangent);
        if (ZEPH::IsEmpty(start)) return ReportUndefined();
        target->PutCoordsWKS(&start, &end);
        return segment->PutVertexAttributes(VARIANT_TRUE, VARIANT_TRUE, &from, &to);
    }
};

}  // namespace ZEPH
