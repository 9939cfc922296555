// The shell of every kind of segment: all that lines, circular arcs, elliptic arcs and Bezier curves answer alike.
//
//     class Line final : public SegmentObject<Line, LineCore, ILine3, IConstructLine, ...> {
//     public:
//         static constexpr ClassInfo kClass{CLSID_Line, u"Line", u"\"zeph.Line\""};
//         static constexpr uint64_t kMemoryEstimate = 208;
//         Line();
//         explicit Line(const LineCore& core, ISpatialReference* reference = nullptr,
//                       const SegmentAttributeBlock& attributes = {});
//         ~Line();
//         ...
//     };
//
// These three stand in the source file that holds the class's first method: then no other file compiles all of it.
//
// The core holds the shape, the shell adds spatial reference and attributes. The kind's list names its ISegmentZ or an
// interface that extends it, and its ICurve3. Beside its own interfaces a kind supplies
//     PutFromPoint, PutToPoint, PutEndPoints   how its form follows its ends
//     Transform, ShiftAcrossPeriod             which points stand for it in other coordinates
// and overrides what it answers in its own way.

#pragma once

#include <algorithm>
#include <cstring>
#include <vector>

#include "geometry/base/Membership.h"
#include "geometry/base/VertexTransform.h"
#include "geometry/segments/SegmentCurveLayer.h"
#include "geometry/segments/SegmentProjection.h"
#include "geometry/segments/SegmentServices.h"
#include "geometry/segments/SegmentsOfOthers.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/GeometryInternals.h"
#include "zeph/Transformations.h"

namespace ZEPH {

ComPtr<ILine> NewLine(const LineCore& line, ISpatialReference* reference, const SegmentAttributeBlock& attributes = {});

template <class Class, class SomeCore, class... Interfaces>
using SegmentLayer =
    SegmentCurveLayer<SegmentAttributeLayer<GeometryBase<Class, ITopologicalSegment2, IZEPHSegment2, IProximityOperator,
                                                         IClone, ITransform2D, Interfaces..., ISegmentM, ISegmentID,
                                                         IAttributeAwareness, IGeometryMemoryEstimatorImpl>>,
                      SomeCore>;

template <class Class, SegmentCore SomeCore, class... Interfaces>
class SegmentObject : public SegmentLayer<Class, SomeCore, Interfaces...> {
public:
    SegmentObject() = default;  // empty
    explicit SegmentObject(const SomeCore& core, ISpatialReference* reference = nullptr,
                           const SegmentAttributeBlock& attributes = {}) {
        core_ = core;
        attributes_ = attributes;
        this->PutSpatialReference(reference);
    }

    HRESULT PutSpatialReference(ISpatialReference* reference) override {
        return AtBoundary([&] {
            LeaveFor(reference);
            return Forms::PutSpatialReference(reference);
        });
    }
    // Between two geographic references only geometries with a transformation can go.
    HRESULT Project(ISpatialReference* target) override {
        return ProjectWithHeights(target, [&] {
            if (!Query<IProjectedCoordinateSystem>(reference_) && !Query<IProjectedCoordinateSystem>(target)) {
                return this->template Report<IGeometry>(kNeedsDatumTransformation);
            }
            return ProjectSegment(this->Self(), reference_.Get(), target);
        });
    }

    // Stretches and pieces

    // Callers get the new curve even when it has to stay empty.
    HRESULT GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) override {
        if (!subcurve) return E_POINTER;
        *subcurve = nullptr;
        return AtBoundary([&] {
            const auto& tolerances = this->Self().Scope();
            const double fromRatio = RatioWithin(from, asRatio, tolerances),
                         toRatio = RatioWithin(to, asRatio, tolerances);
            auto made = core_.IsEmpty() ? Create<Class>(SomeCore{}, reference_.Get())
                                        : Cut(PositionAt(fromRatio), PositionAt(toRatio),
                                              AttributesOfStretch(attributes_, fromRatio, toRatio));
            *subcurve = static_cast<ISegment*>(made.Detach());
            return core_.IsEmpty() ? this->ReportEmpty() : S_OK;
        });
    }
    HRESULT SplitAtDistance(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) override {
        if (!fromPart || !toPart) return E_POINTER;
        *fromPart = *toPart = nullptr;
        if (core_.IsEmpty()) return this->ReportEmpty();
        return AtBoundary([&] {
            const auto& tolerances = this->Self().Scope();
            const double ratio = RatioWithin(distance, asRatio, tolerances);
            const SegmentPosition cut = PositionAt(ratio);
            SegmentAttributeBlock first, second;
            if (HasAttributeValues(attributes_)) {
                first = AttributesOfStretch(attributes_, 0, ratio);
                second = AttributesOfStretch(attributes_, ratio, 1);
            }
            auto from = Cut({0, core_.from}, cut, first);
            auto to = Cut(cut, {1, core_.to}, second);
            *fromPart = from.Detach();
            *toPart = to.Detach();
            return S_OK;
        });
    }
    HRESULT SplitDivideByLength(double first, double step, VARIANT_BOOL asRatio, int32_t* count,
                                ISegment** pieces) override {
        if (!count || !pieces) return E_POINTER;
        const int32_t room = *count;
        *count = 0;
        if (core_.IsEmpty()) return this->ReportEmpty();
        return AtBoundary([&] {
            const auto& tolerances = this->Self().Scope();
            const double length = core_.Length();
            const auto division = DivideByLength(length, first, step, asRatio, tolerances.XYInForceOr(length * 1e-8));
            if (!division || division->count > room) return this->template Report<ISegment>(kUnsuitableParameters);
            std::vector<ComPtr<Class>> made;
            SegmentPosition start{0, core_.from};
            double startRatio = 0;
            for (int i = 0; i < division->count; ++i) {
                const bool last = i == division->count - 1;
                const double ratio = last ? 1 : division->first + i * division->step;
                const SegmentPosition end = last ? SegmentPosition{1, core_.to} : PositionAt(ratio);
                made.push_back(Cut(start, end,
                                   HasAttributeValues(attributes_) ? AttributesOfPiece(attributes_, startRatio, ratio)
                                                                   : SegmentAttributeBlock{}));
                start = end;
                startRatio = ratio;
            }
            for (ComPtr<Class>& piece : made) pieces[(*count)++] = piece.Detach();
            return S_OK;
        });
    }
    HRESULT Densify(int32_t maxCount, double maxDeviation, int32_t* count, ILine** lines) override {
        if (!count || !lines) return E_POINTER;
        *count = 0;
        if (maxCount <= 0 || !(maxDeviation >= 0)) return this->template Report<ISegment>(kUnsuitableParameters);
        if (core_.IsEmpty()) return this->ReportEmpty();
        const auto& tolerances = this->Self().Scope();
        const Fineness fineness{.maxDeviation = std::max(maxDeviation, tolerances.XYInForceOr(0)),
                                .mostLines = maxCount};
        return PutLines(
            [&] { return maxDeviation > 0 ? this->Self().Follow(fineness, tolerances) : EvenPositions(maxCount); },
            count, lines);
    }
    HRESULT MergeCollinear(ISegment* other, ISegment* attributeSource, ISegment** pieces,
                           OverlapCase* overlapCase) override {
        return operators::MergeCollinear(this, other, attributeSource, pieces, overlapCase);
    }
    HRESULT QueryMonotoneParts(int32_t* count, ISegment** parts, VARIANT_BOOL* reversed) override {
        return QueryMonotonePartsEx(count, parts, reversed, nullptr);
    }
    // A segment that is monotone already is handed out itself, turned round if need be.
    HRESULT QueryMonotonePartsEx(int32_t* count, ISegment** parts, VARIANT_BOOL* reversed,
                                 ISegment** origins) override {
        if (!count || !parts || !reversed) return E_POINTER;
        *count = 0;
        const auto cuts = this->Self().MonotoneCuts();
        if (cuts.count == 0) {
            reversed[0] = ToVariantBool(LexicographicLess(core_.to, core_.from));
            if (reversed[0]) this->ReverseOrientation();
            parts[0] = ComPtr<ISegment>(this).Detach();
            if (origins) origins[0] = nullptr;
            *count = 1;
            return S_OK;
        }
        return AtBoundary([&] {
            std::vector<ComPtr<Class>> made;
            for (int i = 0; i <= cuts.count; ++i) {
                const SegmentPosition start = i > 0 ? cuts.positions[i - 1] : PositionAt(0);
                const SegmentPosition end = i < cuts.count ? cuts.positions[i] : PositionAt(1);
                const bool turn = LexicographicLess(end.point, start.point);
                reversed[made.size()] = ToVariantBool(turn);
                made.push_back(turn ? Cut(end, start, {}) : Cut(start, end, {}));
            }
            for (ComPtr<Class>& part : made) {
                if (origins) origins[*count] = ComPtr<ISegment>(this).Detach();
                parts[(*count)++] = part.Detach();
            }
            return S_OK;
        });
    }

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
        std::memcpy(&kind, record, sizeof kind);
        if (kind != SomeCore::kRecordKind) return this->template Report<IZEPHSegment>(kWrongGeometryKind);
        const SomeCore made =
            SomeCore::FromRecord(*from, *to, static_cast<const uint8_t*>(record), this->Self().Scope());
        if (made.IsEmpty() && !ZEPH::IsEmpty(*from)) return E_INVALIDARG;
        core_ = made;
        attributes_ = {};
        if (zs) this->PutZs(zs[0], zs[1]);
        if (ms) this->PutMs(ms[0], ms[1]);
        if (ids) this->PutIDs(ids[0], ids[1]);
        PutAwareness(attributes_, (zs ? kVertexZ : 0u) | (ms ? kVertexM : 0u) | (ids ? kVertexID : 0u));
        uint32_t size = 0;
        this->CurveRecordSize(&size);
        if (bytesRead) *bytesRead = size > 0 ? SomeCore::kRecordSize : 0;  // lines have none in a buffer
        return S_OK;
    }
    HRESULT QueryCurveRecord(void* record, uint32_t* size) override {
        return this->QueryCurveRecordEx(VARIANT_FALSE, record, size);
    }
    HRESULT QueryCurveRecordEx(VARIANT_BOOL, void* record, uint32_t* size) override {
        if (!record || !size) return E_POINTER;
        core_.WriteRecord(static_cast<uint8_t*>(record));
        *size = SomeCore::kRecordSize;
        return S_OK;
    }

    // IClone

    HRESULT Clone(IClone** copy) override {
        return GiveMade(copy, [&] { return Create<Class>(core_, reference_.Get(), attributes_); });
    }
    HRESULT Assign(IClone* source) override {
        if (!source) return E_POINTER;
        return AtBoundary([&] {
            const auto geometry = Query<IGeometry>(source);
            const auto reference = geometry ? SpatialReferenceOf(*geometry) : nullptr;
            SomeCore core;
            SegmentAttributeBlock attributes;
            if (!Read(source, core, attributes)) return this->template Report<IGeometry>(kWrongGeometryKind);
            LeaveFor(reference.Get());
            core_ = core;
            attributes_ = attributes;
            return Forms::PutSpatialReference(reference.Get());
        });
    }
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override {
        if (!other || !equal) return E_POINTER;
        *equal = VARIANT_FALSE;
        return AtBoundary([&] {
            SomeCore theirs;
            SegmentAttributeBlock attributes;
            if (!Read(other, theirs, attributes)) return S_FALSE;
            const ToleranceScope tolerances(reference_.Get(), core_.Size(), attributes_.from.presence);
            const bool bothEmpty = core_.IsEmpty() && theirs.IsEmpty();
            const bool sameAttributes = HasAttributes(attributes_)
                                            ? EqualsTolerant(attributes_.from, attributes.from, tolerances) &&
                                                  EqualsTolerant(attributes_.to, attributes.to, tolerances)
                                            : !HasAttributes(attributes);
            return Answer(equal, sameAttributes && (bothEmpty || core_.Equals(theirs, tolerances)));
        });
    }

    // ITransform2D

    HRESULT Move(double dx, double dy) override {
        if (const HRESULT result = UsableSteps(dx, dy); Failed(result)) return result;
        core_.Move(dx, dy);
        return S_OK;
    }
    HRESULT MoveVector(ILine* vector) override {
        WKSPoint way;
        const HRESULT result = WayAlong(vector, reference_.Get(), &way);
        return Failed(result) ? result : this->Move(way.x, way.y);
    }
    HRESULT Scale(IPoint* origin, double sx, double sy) override {
        const HRESULT result = UsableFactors(sx, sy);
        return Failed(result) ? result : MapAbout(origin, Affine2::Scale(sx, sy));
    }
    HRESULT Rotate(IPoint* origin, double angle) override {
        if (origin && angle == 0) return S_OK;
        const HRESULT result = UsableAngle(angle);
        return Failed(result) ? result : MapAbout(origin, Affine2::Rotate(angle));
    }

    // IGeometryMemoryEstimatorImpl

    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) override {
        return this->GiveMemory(bytes, Class::kMemoryEstimate + (HasAttributes(attributes_) ? 64 : 0),
                                withoutSpatialReference);
    }

    Membership<ISegment>& Holders() { return holders_; }  // the paths that it is part of
    void LeaveFor(ISpatialReference* target) {
        if (holders_.WouldLeaveFor(target, reference_.Get())) Leave();
    }
    void Leave() {
        holders_.Leave([this] { return Create<Class>(core_, holders_.ReferenceFor(reference_.Get()), attributes_); });
    }

    // For a path that takes it along: to a map, it leaves those, too, that have only numbers.
    void LeaveOthersFor(ISpatialReference* target) {
        if (target && !reference_) Leave();
        else LeaveFor(target);
    }

    // A kind may hide it: where to cut, so that no part turns back along x.
    SegmentTurns MonotoneCuts() const { return core_.Turns(Axis::X); }
    // A kind may hide it: from one of these points to the next, lines follow the segment that finely.
    std::vector<SegmentPosition> Follow(const Fineness& fineness, const Tolerances&) const {
        std::vector<SegmentPosition> positions;
        ZEPH::Densify(core_, fineness, [&](const SegmentPosition& position) { positions.push_back(position); });
        return positions;
    }

protected:
    using Forms = SegmentLayer<Class, SomeCore, Interfaces...>;
    using Forms::core_, Forms::attributes_, Forms::reference_;

    // As Assign, but the segment stays aware of what it was aware of.
    HRESULT AssignValues(IClone* source) {
        const uint32_t awareness = attributes_.from.presence;
        const HRESULT result = SegmentObject::Assign(source);
        PutAwareness(attributes_, awareness);
        return result;
    }

    // Where to cut. On a segment without length, all is at its start. What would leave less of a curve than the
    // tolerance lies at its end, so that pieces join even when the distances between them were summed up.
    double RatioWithin(double position, VARIANT_BOOL asRatio, const Tolerances& tolerances) const {
        const double ratio = RatioOf(core_, position, asRatio != VARIANT_FALSE);
        if (!(ratio > 0 && ratio < 1)) return ratio >= 1 ? 1 : 0;
        if (SomeCore::kType == GeometryTypeCode::Line) return ratio;
        const double shortest = tolerances.XYInForceOr(0) / core_.Length();
        if (!(shortest < 1)) return ratio;
        return shortest >= ratio ? 0 : shortest >= 1 - ratio ? 1 : ratio;
    }
    SegmentPosition PositionAt(double ratio) const {
        if (ratio <= 0) return {0, core_.from};
        if (ratio >= 1) return {1, core_.to};
        const double parameter = core_.ParameterAt(ratio);
        return {parameter, core_.PointAt(parameter)};
    }
    ComPtr<Class> Cut(const SegmentPosition& start, const SegmentPosition& end,
                      const SegmentAttributeBlock& attributes) const {
        return Create<Class>(core_.Stretch(start, end), reference_.Get(), attributes);
    }

    // The ends of so many lines of one length along the segment.
    std::vector<SegmentPosition> EvenPositions(int32_t lines) const {
        std::vector<SegmentPosition> positions;
        for (int64_t i = 0; i <= lines; ++i) positions.push_back(PositionAt(static_cast<double>(i) / lines));
        return positions;
    }
    // Lines from each of the points that findPositions() answers to the next.
    template <class FindPositions>
    HRESULT PutLines(FindPositions&& findPositions, int32_t* count, ILine** out) {
        return AtBoundary([&] {
            const std::vector<SegmentPosition> positions = findPositions();
            std::vector<ComPtr<ILine>> made;
            double startRatio = 0;
            for (size_t i = 1; i < positions.size(); ++i) {
                SegmentAttributeBlock attributes;
                if (HasAttributeValues(attributes_)) {
                    const double ratio = core_.RatioAt(positions[i].parameter);
                    attributes = AttributesOfPiece(attributes_, startRatio, ratio);
                    startRatio = ratio;
                }
                made.push_back(NewLine({positions[i - 1].point, positions[i].point}, reference_.Get(), attributes));
            }
            for (ComPtr<ILine>& line : made) out[(*count)++] = line.Detach();
            return S_OK;
        });
    }

    // The points that stand for the segment in other coordinates; the class rebuilds its core from them. These move
    // onto the grid of the reference, and heights with them, or measures alone.
    HRESULT SnapVertices(std::span<WKSPoint> points) {
        if (!reference_ || core_.IsEmpty()) return S_OK;
        SegmentAttributeBlock snapped = attributes_;
        const bool onlyMs = ThreadSettings::Current().mSnapInProgress;
        if ((!onlyMs && Failed(reference_->SnapPoints(static_cast<int32_t>(points.size()), points.data()))) ||
            Failed(SnapAttributes(*reference_, snapped.from)) || Failed(SnapAttributes(*reference_, snapped.to))) {
            return this->template Report<IGeometry>(kOutOfBounds);
        }
        attributes_ = snapped;
        return S_OK;
    }
    // Their images. The ends of the segment come first and bring their heights; the others lie halfway between.
    HRESULT TransformVertices(TransformDirection direction, ITransformation* transformation,
                              std::span<const WKSPoint> points, std::span<WKSPoint> images) {
        return AtBoundary([&] {
            std::ranges::copy(points, images.begin());
            const bool isZAware = attributes_.from.presence & kVertexZ;
            const double fromZ = attributes_.from.z, toZ = attributes_.to.z, middle = (fromZ + toZ) / 2;
            double heights[5] = {fromZ, toZ, middle, middle, middle};  // no kind has more points
            const std::span theirHeights(heights, isZAware ? points.size() : 0);
            const auto end = TransformPositions(images.first(points.size()), theirHeights, reference_.Get(), direction,
                                                *transformation);
            if (end) LeaveFor(end.Get());
            if (isZAware) this->PutZs(heights[0], heights[1]);
            return end ? Forms::PutSpatialReference(end.Get()) : S_OK;
        });
    }
    // projectShape() answers S_FALSE when the target cannot hold the segment, which then becomes empty.
    HRESULT ProjectWithHeights(ISpatialReference* target, auto&& projectShape) {
        if (core_.IsEmpty()) return this->PutSpatialReference(target);
        return AtBoundary([&]() -> HRESULT {
            HRESULT result = S_OK;
            double heights[] = {attributes_.from.z, attributes_.to.z};
            ProjectHeights({core_.from, core_.to}, heights, reference_.Get(), target);
            if (ChangesCoordinates(reference_.Get(), target)) {
                ComPtr<Class> was;
                if (holders_.IsHeld()) {  // all that it takes to leave without failing
                    was = Create<Class>(core_, reference_.Get(), attributes_);
                    was->Holders().Join(nullptr);
                }
                result = projectShape();
                if (Failed(result)) return result;
                holders_.Leave([&] { return std::move(was); });
            } else {
                LeaveFor(target);
            }
            if (result == S_FALSE) this->SetEmpty();
            else if (attributes_.from.presence & kVertexZ) this->PutZs(heights[0], heights[1]);
            Forms::PutSpatialReference(target);
            return result;
        });
    }
    // These move east by a full circle when they lie west of the longitude.
    HRESULT ShiftVertices(std::span<WKSPoint> points, double longitude) {
        const auto longitudes = LongitudesOf(reference_.Get());
        if (!longitudes) return this->template Report<IGeometry>(kNoSpatialReference);
        return ZEPH::ShiftAcrossPeriod(points, longitude, longitudes->halfCircle) ? S_OK : E_FAIL;
    }

private:
    Membership<ISegment> holders_;

    HRESULT MapAbout(IPoint* origin, const Affine2& mapping) {
        return !origin ? E_POINTER : AtBoundary([&] {
            const WKSPointZ fixed = PositionIn(*origin, reference_.Get());
            core_.Map(Affine2::About({fixed.x, fixed.y}, mapping));
            return S_OK;
        });
    }

    static bool Read(IClone* source, SomeCore& core, SegmentAttributeBlock& attributes) {
        const SegmentObject* own = Own<Class>(source);
        if (!own) return ReadForeignSegment(source, core, attributes);
        core = own->core_;
        attributes = own->attributes_;
        return true;
    }
};

}  // namespace ZEPH
