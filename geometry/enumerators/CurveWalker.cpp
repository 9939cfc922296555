/*
 * Moves a position along a curve by distance and cuts stretches out of it. The position is a
 * segment, the distance at which that segment starts, and a distance within it. Moves go on from
 * there, segment by segment, instead of measuring from the start again. MoveTo, QueryPointAt and
 * the cuts share this position, so one call can shift it for the next. The total length and the
 * tolerance are taken once, when the walker is made.
 */
#include "geometry/enumerators/CurveWalker.h"

#include <algorithm>
#include <cmath>

#include "geometry/base/GeometryObject.h"
#include "geometry/paths/PathBase.h"
#include "geometry/segments/AnySegment.h"
#include "geometry/segments/SegmentAttributes.h"
#include "math/polycurves/PolycurvePositions.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/ClassIds.h"

namespace ZEPH {

// Where the reference offers no tolerance or fails to tell it, the fallback grows with the length.
// A curve of length 0 gets 0.
double WalkTolerance(ISpatialReference* reference, double length) {
    double tolerance = kNoValue;
    const auto own = Query<ISpatialReferenceTolerance>(reference);
    if (own && Succeeded(own->GetXYTolerance(&tolerance)) && HasValue(tolerance)) return tolerance;
    return length / 2147483645.0;
}

namespace {

class CurveWalker final : public Object<CurveWalker, IEnumCurve2> {
public:
    static constexpr ClassInfo kClass{NameUuid("EditEnumCurve"), u"EditEnumCurve", u"\"zeph.EditEnumCurve\""};

    // Members are set in the order of their declaration, so owner_ must stay ahead of those that
    // ask it for type, awareness and reference.
    explicit CurveWalker(CurveSource& source)
        : source_(source),
          owner_(source.Geometry()),
          isPath_(GeometryTypeOf(*owner_) != GeometryTypeCode::Polyline &&
                  GeometryTypeOf(*owner_) != GeometryTypeCode::Polygon),
          awareness_(AttributeAwareness(owner_.Get())),
          reference_(SpatialReferenceOf(*owner_)) {
        Check(RequiredInterface<ICurve>(owner_)->Length(&totalLength_));
        tolerance_ = WalkTolerance(reference_.Get(), totalLength_);
        GoToStart();
    }
    CurveWalker(const CurveWalker&) = default;

    HRESULT Clone(IEnumCurve** copy) override {
        return GiveMade(copy, [&] { return Create<CurveWalker>(*this); });
    }
    HRESULT Reset() override {
        return AtBoundary([&] {
            GoToStart();
            return S_OK;
        });
    }
    HRESULT MoveTo(double distance) override {
        return AtBoundary([&] {
            GoTo(distance);
            // S_FALSE still means a move, namely to the end. A halt at a part boundary gives S_OK,
            // and GetStopReason tells it from an arrival.
            return reason_ == CurveStopReason::BeyondEnd ? S_FALSE : S_OK;
        });
    }

    HRESULT GetSegment(ISegment** segment) override {
        if (!segment) return E_POINTER;
        *segment = nullptr;
        return AtBoundary([&] {
            // On an empty curve, behind the end, or when the geometry has lost the segment
            // meanwhile, the caller gets null with S_OK.
            if (!IsOnSegment() || !Exists()) return S_OK;
            auto found = source_.SegmentObject(part_, segment_);
            if (!found) found = NewSegment(value_.shape, reference_.Get(), value_.attributes);
            *segment = found.Detach();
            return S_OK;
        });
    }
    HRESULT GetDistanceInSegment(double* distance) override { return Give(distance, distanceInSegment_); }
    HRESULT GetDistanceAlong(double* distance) override {
        // The sum of segment lengths may differ from the measured total by rounding, so behind the
        // end the total itself is told.
        return Give(distance, isPastEnd_ ? totalLength_ : start_ + distanceInSegment_);
    }
    HRESULT GetPartIndex(int32_t* part) override { return Give(part, IsOnSegment() ? part_ : 0); }
    HRESULT GetSegmentIndex(int32_t* segment) override { return Give(segment, IsOnSegment() ? segment_ : 0); }
    HRESULT GetStopReason(CurveStopReason* reason) override { return Give(reason, reason_); }
    HRESULT PutStopOptions(uint32_t options) override {
        options_ = options;
        return S_OK;
    }
    HRESULT GetStopOptions(uint32_t* options) override { return Give(options, options_); }

    HRESULT GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) override {
        if (!subcurve) return E_POINTER;
        *subcurve = nullptr;
        return AtBoundary([&] {
            const auto made =
                RequiredInterface<ICurve>(NewGeometry(isPath_ ? CLSID_Path : CLSID_Polyline, reference_.Get()));
            Check(QuerySubcurve(from, to, asRatio, made.Get()));
            *subcurve = ComPtr<ICurve>(made).Detach();
            return S_OK;
        });
    }
    HRESULT QuerySubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve* subcurve) override {
        if (!subcurve) return E_POINTER;
        return AtBoundary([&] {
            const GeometryTypeCode wanted = isPath_ ? GeometryTypeCode::Path : GeometryTypeCode::Polyline;
            if (GeometryTypeOf(*subcurve) != wanted) return Report<IEnumCurve>(kUnsuitableParameters);
            const ToleranceScope tolerances(tolerance_);
            // Cut can walk forward only. Ratios 0.75 to 0.25 on a curve of length 40 are cut from
            // 10 to 30, and the result is turned round.
            const double unit = asRatio ? totalLength_ : 1;
            PolycurveData data = Cut(std::min(from, to) * unit, std::max(from, to) * unit, tolerances);
            if (from > to) data = Reversed(data.View(), tolerances);
            Fill(*subcurve, data.View());
            return S_OK;
        });
    }

    // Past the last segment lies the end of the curve.
    HRESULT QueryPointAt(double distance, VARIANT_BOOL asRatio, IPoint* point) override {
        if (!point) return E_POINTER;
        return AtBoundary([&] {
            GoTo(asRatio ? distance * totalLength_ : distance);
            if (!hasSegment_) return PrepareResult(point, reference_.Get(), awareness_);
            // Avoids a division by zero on a segment without length. Behind a last segment longer
            // than the tolerance, the distance equals its length and the ratio is 1.
            const double ratio = segmentLength_ > 0 ? distanceInSegment_ / segmentLength_ : 0;
            const WKSPoint position =
                std::visit([&](const auto& core) { return PointAtRatio(core, ratio); }, value_.shape);
            return PutResult(point, position, reference_.Get(), Interpolate(value_.attributes, ratio, awareness_));
        });
    }

private:
    // Behind the last segment the walker keeps it, but shows none.
    bool IsOnSegment() const { return hasSegment_ && !isPastEnd_; }
    bool Exists() const { return part_ < source_.PartCount() && segment_ < source_.SegmentCountOfPart(part_); }

    // Leaves start_ and the distance within the segment alone; whoever steps must keep start_
    // equal to the lengths passed.
    void TakeSegment() {
        value_ = source_.ValueOfSegment(part_, segment_);
        segmentLength_ = std::visit([](const auto& core) { return core.IsEmpty() ? 0 : core.Length(); }, value_.shape);
    }
    // To the next or the last segment, if there is one, over parts that have none.
    bool Advance() {
        // Worked out in locals, so that a failed step leaves the position as it was. With parts of
        // 2, 0 and 3 segments, the step from segment 1 of part 0 passes the empty part and lands
        // on segment 0 of part 2.
        int32_t part = part_, segment = segment_ + 1;
        while (part < source_.PartCount() && segment >= source_.SegmentCountOfPart(part)) {
            ++part;
            segment = 0;
        }
        if (part >= source_.PartCount()) return false;
        part_ = part;
        segment_ = segment;
        TakeSegment();
        return true;
    }
    bool StepBack() {
        int32_t part = part_, segment = segment_ - 1;
        while (segment < 0 && part > 0) segment = source_.SegmentCountOfPart(--part) - 1;
        if (segment < 0) return false;
        part_ = part;
        segment_ = segment;
        TakeSegment();
        return true;
    }

    void GoToStart() {
        part_ = 0;
        segment_ = -1;
        segmentLength_ = start_ = distanceInSegment_ = 0;
        reason_ = CurveStopReason::None;
        isPastEnd_ = false;
        hasSegment_ = Advance();
    }

    void GoTo(double distance) {
        if (!Exists()) GoToStart();  // the curve has got shorter on the way
        // The stop reason of the last move stays here, so asking again for the end still yields
        // BeyondEnd.
        if (!hasSegment_ || std::abs(distance - start_ - distanceInSegment_) <= tolerance_) return;
        reason_ = CurveStopReason::None;
        // Steps back and forth leave the sum a little off, which must not keep the walker from the end.
        const double target = distance >= totalLength_ ? HUGE_VAL : std::max(distance, 0.0);
        // Going back finds a segment that starts before the target or within the tolerance of it,
        // then walks forward. With segments of 10 and the walker at 25, a move to 12 drops to 20,
        // steps back to 10 and goes 2 on.
        if (target < start_ + distanceInSegment_) {
            isPastEnd_ = false;
            distanceInSegment_ = 0;
            while (start_ - tolerance_ > target && StepBack()) start_ -= segmentLength_;
        }
        WalkForwardTo(target);
        SnapToVertices();
    }
    void WalkForwardTo(double target) {
        // GoTo has cleared the reason, which must be set again for a walker that was behind the
        // end already.
        if (isPastEnd_) reason_ = CurveStopReason::BeyondEnd;
        if (isPastEnd_) return;
        // A target right on a vertex belongs to the next segment, hence the equality. An infinite
        // target runs on until Advance finds nothing more.
        while (target >= start_ + segmentLength_) {
            const double left = segmentLength_ - distanceInSegment_;
            const bool endsPart = segment_ + 1 == source_.SegmentCountOfPart(part_);
            // The test on what is left lets a halted walker pass. With this option alone and two
            // parts of 10, a move from 4 to 15 halts at 10, and the same move repeated reaches 15.
            if (endsPart && options_ & StopWherePartsEnd && left > tolerance_ && target < totalLength_) {
                reason_ = CurveStopReason::PartEnds;
                distanceInSegment_ = segmentLength_;
                return;
            }
            // Taken before Advance, which replaces segmentLength_.
            const double end = start_ + segmentLength_;
            if (!Advance()) {
                distanceInSegment_ = segmentLength_;
                isPastEnd_ = true;
                reason_ = CurveStopReason::BeyondEnd;
                return;
            }
            start_ = end;
            distanceInSegment_ = 0;
            if (segment_ == 0 && options_ & StopWherePartsBegin) {
                reason_ = CurveStopReason::PartBegins;
                return;
            }
        }
        // Going back may settle on a segment that starts up to a tolerance behind the target,
        // which makes the difference negative.
        distanceInSegment_ = std::max(target - start_, 0.0);
    }
    void SnapToVertices() {
        // This test comes first, so within a segment no longer than the tolerance the position
        // always snaps to the start.
        if (distanceInSegment_ <= tolerance_) distanceInSegment_ = 0;
        else if (segmentLength_ - distanceInSegment_ < tolerance_) distanceInSegment_ = segmentLength_;
    }

    // The walker is left on the last segment that the stretch touches.
    PolycurveData Cut(double from, double to, const Tolerances& tolerances) {
        // An end within the tolerance of the total means all the rest. Infinity keeps rounding in
        // the summed starts from cutting the last segment short.
        if (to > totalLength_ - tolerance_) to = HUGE_VAL;
        StretchCutter cutter(from, to, tolerance_, awareness_);
        // In force, the stop options could halt the walker at a part boundary before it reaches
        // the start of the stretch.
        const uint32_t options = std::exchange(options_, 0);
        GoTo(from);
        options_ = options;
        if (!hasSegment_ || isPastEnd_) return cutter.Result();
        // The last stretch has led past short steps that belong to this one.
        while (start_ >= from - tolerance_ && StepBack()) {
            // A longer segment is one step too far back. Advance undoes that step, and start_ has
            // not been changed for it yet.
            if (segmentLength_ > tolerance_) {
                Advance();
                break;
            }
            start_ -= segmentLength_;
        }
        while (cutter.Add(value_.shape, value_.attributes, static_cast<size_t>(part_), start_, segmentLength_,
                          tolerances)) {
            const double end = start_ + segmentLength_;
            // A segment ending within the tolerance of the target does not break the loop, so the
            // next one is offered too if the cutter asks for more. After a stretch from 0 to 10
            // over segments of 10, the walker then stands at the start of the second.
            if (end > to + tolerance_ || !Advance()) break;
            start_ = end;
        }
        distanceInSegment_ = std::clamp(to - start_, 0.0, segmentLength_);
        return cutter.Result();
    }

    void Fill(ICurve& target, const PolycurveView& pieces) {
        Check(target.PutSpatialReference(reference_.Get()));
        Check(target.SetEmpty());
        Check(RequiredInterface<IAttributeAwareness>(&target)->PutAttributeAwareness(awareness_));
        PathBase* const path = OwnPath(&target);
        // A target with a PathBase takes the data at once; others are filled through their
        // interfaces.
        if (path) return path->PutData(CopyOf(pieces));
        const auto parts = Query<IGeometryCollection>(&target);
        for (size_t i = 0; i < pieces.PartCount(); ++i) {
            const auto part = NewPart(CopyOf(pieces.PartView(i)), reference_.Get(), awareness_);
            // Without a collection of parts the target takes the segments of the first part, and
            // the return ends the loop.
            if (!parts) return Check(RequiredInterface<ISegmentCollection>(&target)->AddSegmentCollection(part.Get()));
            Check(parts->AddGeometry(part->AsGeometry(), nullptr, nullptr));
        }
    }

    CurveSource& source_;  // within the owner
    // Keeps the geometry alive, and with it source_, which is a plain reference.
    ComPtr<IGeometry> owner_;
    bool isPath_;
    uint32_t awareness_;
    ComPtr<ISpatialReference> reference_;
    double totalLength_ = 0, tolerance_ = 0;

    int32_t part_ = 0, segment_ = -1;
    SegmentValue value_;
    double start_ = 0;  // of the segment, along the curve
    double segmentLength_ = 0, distanceInSegment_ = 0;
    bool hasSegment_ = false, isPastEnd_ = false;
    uint32_t options_ = 0;
    CurveStopReason reason_ = CurveStopReason::None;
};

}  // namespace

ComPtr<IEnumCurve> WalkAlong(CurveSource& source) { return Create<CurveWalker>(source); }

}  // namespace ZEPH
