// The cubic Bezier curve.
//
//   BezierCurve.cpp            control points, tangents and ends
//   BezierCurveSegment.cpp     points, measures and pieces
//   BezierCurveMapping.cpp     into other coordinates, and onto a screen

#pragma once

#include <array>

#include "math/curves/BezierCore.h"
#include "math/curves/CurvePositions.h"
#include "geometry/segments/SegmentObject.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// SegmentObject receives this class as its first argument and supplies core_, reference_,
// attributes_ and the general behaviour of a segment. Many overrides here narrow the arguments or
// set a tolerance, and then call the version of the base. Code that gives the curve new points
// should go through Take, or settle them itself as PutTangentVector does.
class BezierCurve final : public SegmentObject<BezierCurve, BezierCore, IBezierCurve3, IBezierCurveGEN,
                                               IConstructBezierCurve, ICurve3, ISegmentZ, IWin32Shape, IWkbSegment> {
public:
    static constexpr ClassInfo kClass{CLSID_BezierCurve, u"BezierCurve", u"\"zeph.BezierCurve\""};
    static constexpr uint64_t kMemoryEstimate = 312;  // what callers have always been told for a Bezier curve

    BezierCurve();  // empty
    // The core is stored as given; it does not pass through Take and is not settled here.
    explicit BezierCurve(const BezierCore& core, ISpatialReference* reference = nullptr,
                         const SegmentAttributeBlock& attributes = {});
    ~BezierCurve();

    HRESULT PutFromPoint(IPoint* point) override { return PutEnd(point, true); }
    HRESULT PutToPoint(IPoint* point) override { return PutEnd(point, false); }
    HRESULT PutEndPoints(IPoint* from, IPoint* to) override;

    HRESULT Length(double* length) override;
    HRESULT QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) override;
    HRESULT QueryPointAndDistance(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                  double* distanceAlong, double* distanceFrom, VARIANT_BOOL* rightSide) override;
    // It does not run on along itself.
    HRESULT QueryTangent(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                         ILine* tangent) override {
        // The mask drops the flags that would extend the curve itself and keeps those that extend
        // its tangents.
        return SegmentObject::QueryTangent(extension & ExtendBothTangents, distance, asRatio, length, tangent);
    }
    HRESULT QueryNormal(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                        ILine* normal) override {
        // The same mask as for tangents. QueryCurvature comes through here with both tangents
        // allowed and a length of 1 or -1, which picks the side of the centre.
        return SegmentObject::QueryNormal(extension & ExtendBothTangents, distance, asRatio, length, normal);
    }
    HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) override;

    HRESULT QueryCurvature(double distance, VARIANT_BOOL asRatio, double* curvature, ILine* unitNormal) override;
    HRESULT ChordArea(double* area) override;
    HRESULT ChordAreaMoments(double* xMoment, double* yMoment, double* area) override;
    HRESULT ParameterToLengthRatio(double parameter, double* ratio) override;
    HRESULT ShiftAcrossPeriod(double longitude) override;
    HRESULT IsDegenerate(VARIANT_BOOL* isDegenerate) override;
    HRESULT IsCounterClockwise(VARIANT_BOOL* isCounterClockwise) override;
    // Estimated from the circular arc with the same ends and length: if that needs 5 chords, the
    // answer is 2 * 5 + 1 = 11. A curve without length answers 1.
    HRESULT ChordCountForDeviation(double maxDeviation, int32_t* count) override;

    // This, Scale, Rotate and Transform run under a tolerance of 0 that replaces any enclosing
    // one, so small curves are not lost when the unit changes.
    HRESULT Project(ISpatialReference* target) override;
    HRESULT SnapToSpatialReference() override;
    HRESULT Scale(IPoint* origin, double sx, double sy) override;
    HRESULT Rotate(IPoint* origin, double angle) override;
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override;
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

    HRESULT QueryControlPoints(IPoint* const* points) override;
    HRESULT PutControlPoints(int32_t count, IPoint* const* points) override;
    HRESULT QueryCoords(WKSPoint* controlPoints) override;
    HRESULT PutCoords(const WKSPoint* controlPoints) override;
    HRESULT QueryControlPoint(int32_t index, IPoint* point) override;
    HRESULT PutControlPoint(int32_t index, IPoint* point) override;
    HRESULT GetDegree(int32_t* degree) override { return Give(degree, 3); }
    HRESULT QueryFromTangent(IPoint* tangent, VARIANT_BOOL* locked) override {
        return QueryTangentVector(tangent, locked, true);
    }
    HRESULT QueryToTangent(IPoint* tangent, VARIANT_BOOL* locked) override {
        return QueryTangentVector(tangent, locked, false);
    }
    HRESULT PutFromTangent(IPoint* tangent, VARIANT_BOOL locked) override {
        return PutTangentVector(tangent, locked, true);
    }
    HRESULT PutToTangent(IPoint* tangent, VARIANT_BOOL locked) override {
        return PutTangentVector(tangent, locked, false);
    }
    HRESULT QueryInflectionPoint(IPoint* point) override;
    HRESULT IsLineLike(VARIANT_BOOL* isLineLike) override;
    HRESULT GetParameterAtDistance(double distance, VARIANT_BOOL asRatio, double* parameter) override;

    // The array versions need at least four elements that are interface pointers, and then hand
    // the first four to the versions above.
    HRESULT QueryControlPoints(SAFEARRAY** points) override;
    HRESULT PutControlPoints(SAFEARRAY** points) override;

    HRESULT ConstructFromTangents(ILine* fromTangent, ILine* toTangent) override;

    // A size of 0 with S_OK means that there is nothing to draw: the curve is empty, has no
    // length, or falls on a single device point.
    HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                            VARIANT_BOOL orient, VARIANT_BOOL* dice) override;

    // The points that stand for the curve as a chain of lines, by turn when no deviation is given,
    // else by deviation. If that yields none, the base supplies them.
    std::vector<SegmentPosition> Follow(const Fineness& fineness, const Tolerances& tolerances) const;
    SecondNearest AsNearAsStart(const WKSPoint& p, double distance, uint32_t extension,
                                const Tolerances& tolerances) const;
    // Cuts where the curve turns back in x and where it crosses itself. A straight curve has none.
    CurveCuts MonotoneCuts() const;
    // For an empty curve, having no point is no failure; for any other it is reported as
    // undefined.
    HRESULT NoPoint() const { return core_.IsEmpty() ? S_OK : ReportUndefined(); }

private:
    // Stores the new form first and settles it in place. Reference and attributes have to be up to
    // date by then, because the tolerance is drawn from them.
    void Take(const BezierCore& core) {
        core_ = core;
        core_.Settle(ScopeOfEnds(core_));
    }
    // Without a reference, the tolerance suits the way between the ends, and not controls that may lie far out. Ends that
    // differ by rounding count as one.
    ToleranceScope ScopeOfEnds(const BezierCore& core) const {
        const double chord = Distance(core.from, core.to);
        // Ends about 5,000,000 from the origin give 1e-15 * 10,000,000 = 1e-8. If they lie 1e-9
        // apart they count as one, and the size of the whole curve sets the scale instead of a
        // chord near zero.
        const double rounding = 1e-15 * (ZEPH::Length(core.from) + ZEPH::Length(core.to));
        return ToleranceScope(reference_.Get(), chord > rounding ? chord : core.Size(), attributes_.from.presence);
    }
    HRESULT PutEnd(IPoint* point, bool movesFrom);
    HRESULT PutTangentVector(IPoint* tangent, VARIANT_BOOL locked, bool atFrom);
    // Either output may be null. The vector runs from the chosen end to the control beside it.
    HRESULT QueryTangentVector(IPoint* tangent, VARIANT_BOOL* locked, bool atFrom);

    HRESULT ReportNone() const { return Report<IBezierCurve>(kEmptyGeometry); }

    // Control points as callers have put them one by one, and the curve that this has made of them. As long as both ends are
    // one, that may be a point, and would have lost the rest.
    std::array<WKSPoint, 4> put_{};
    // Compared with core_ to tell whether put_ still holds. In a new empty curve both are empty,
    // and the first point put fills put_, so its initial zeros are not used.
    BezierCore settled_;
};

}  // namespace ZEPH
