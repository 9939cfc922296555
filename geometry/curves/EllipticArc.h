// The elliptic arc. It can be no more than a line, which an ellipse without a minor axis runs along to and fro, or a
// point.
//
//   EllipticArc.cpp             ends, coordinates, axes, angles and constructions
//   EllipticArcSegment.cpp      points, measures and pieces
//   EllipticArcMapping.cpp      into other coordinates, and onto a screen

#pragma once

#include "math/curves/CurvePositions.h"
#include "math/curves/EllipticArcFitting.h"
#include "geometry/segments/SegmentArcLayer.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// Answers the curve, segment and drawing interfaces out of one value, core_, which holds the
// ellipse, its axis, the ends and the sweep. Many overrides settle an empty arc, a point or a line
// first and leave the ordinary arc to SegmentObject. Methods that need a tolerance mostly take it
// from Scope(), which depends on core_ as it stands, so it must be asked before core_ changes if
// the old size is meant. Project and Transform map the whole core and then put the ends, so that
// these land exactly on their own images.
class EllipticArc final
    : public SegmentArcLayer<SegmentObject<EllipticArc, EllipticArcCore, IEllipticArc, IConstructEllipticArc, ICurve3,
                                           ISegmentZ, IWin32Shape, IWkbSegment>> {
public:
    static constexpr ClassInfo kClass{CLSID_EllipticArc, u"EllipticArc", u"\"zeph.EllipticArc\""};
    static constexpr uint64_t kMemoryEstimate = 352;  // what callers have always been told for an arc

    EllipticArc();  // empty
    explicit EllipticArc(const EllipticArcCore& core, ISpatialReference* reference = nullptr,
                         const SegmentAttributeBlock& attributes = {});
    ~EllipticArc();

    HRESULT QueryCoords(VARIANT_BOOL relativeToAxis, IPoint* center, IPoint* from, IPoint* to, double* rotation,
                        double* ratio, VARIANT_BOOL* isCounterClockwise, VARIANT_BOOL* isMinor) override;
    HRESULT PutCoords(VARIANT_BOOL relativeToAxis, IPoint* center, IPoint* from, IPoint* to, double rotation,
                      double ratio, ArcOrientation orientation) override;
    HRESULT QueryCoordsByAngle(VARIANT_BOOL relativeToAxis, IPoint* center, double* fromAngle, double* centralAngle,
                               double* rotation, double* semiMajor, double* ratio) override;
    HRESULT PutCoordsByAngle(VARIANT_BOOL relativeToAxis, IPoint* center, double fromAngle, double centralAngle,
                             double rotation, double semiMajor, double ratio) override;
    HRESULT GetCenterPoint(IPoint** center) override;
    HRESULT QueryCenterPoint(IPoint* center) override;
    HRESULT QueryAxes(double* semiMajor, double* semiMinor, double* ratio) override;
    HRESULT PutAxes(double semiMajor, double ratio) override;
    // Parameter 0 is the start of the arc and 1 its end, so GetFromAngle and GetToAngle share
    // GiveAngle.
    HRESULT GetFromAngle(VARIANT_BOOL relativeToAxis, double* angle) override {
        return GiveAngle(angle, 0, relativeToAxis);
    }
    HRESULT PutFromAngle(VARIANT_BOOL relativeToAxis, double angle) override {
        return PutEndAngle(angle, relativeToAxis, true);
    }
    HRESULT GetToAngle(VARIANT_BOOL relativeToAxis, double* angle) override {
        return GiveAngle(angle, 1, relativeToAxis);
    }
    HRESULT PutToAngle(VARIANT_BOOL relativeToAxis, double angle) override {
        return PutEndAngle(angle, relativeToAxis, false);
    }
    HRESULT GetCentralAngle(double* angle) override;
    HRESULT PutCentralAngle(double angle) override;
    HRESULT IsPoint(VARIANT_BOOL* isPoint) override { return AnswerOf(isPoint, core_.IsPoint()); }
    HRESULT IsLine(VARIANT_BOOL* isLine) override { return AnswerOf(isLine, core_.IsLine()); }
    HRESULT IsCounterClockwise(VARIANT_BOOL* answer) override { return AnswerOf(answer, core_.IsCounterClockwise()); }
    HRESULT PutIsCounterClockwise(VARIANT_BOOL isCounterClockwise) override;
    HRESULT IsMinor(VARIANT_BOOL* isMinor) override { return AnswerOf(isMinor, core_.IsMinor()); }
    HRESULT PutIsMinor(VARIANT_BOOL isMinor) override;
    HRESULT Complement() override;
    HRESULT IsCircular(VARIANT_BOOL* isCircular) override { return AnswerOf(isCircular, core_.IsCircular(Scope())); }

    // A point asked by distance yields a full turn from its start angle with GEOMETRY_S_UNDEFINED,
    // which comes with a curve the caller must release.
    HRESULT GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) override;
    HRESULT ReverseOrientation() override {
        return core_.IsEmpty() ? ReportEmpty() : SegmentObject::ReverseOrientation();
    }
    // A null pointer goes on to SegmentObject even when the arc is empty; emptiness is reported
    // only where there is somewhere to put an answer.
    HRESULT IsClosed(VARIANT_BOOL* isClosed) override {
        return isClosed && core_.IsEmpty() ? ReportEmpty() : SegmentObject::IsClosed(isClosed);
    }

    // The normal is written before the curvature is judged, so it is filled even where the
    // curvature is undefined, except for a point. A line counts as undefined within the tolerance
    // of its tips, where it turns back.
    HRESULT QueryCurvature(double distance, VARIANT_BOOL asRatio, double* curvature, ILine* unitNormal) override;
    HRESULT ChordArea(double* area) override {
        return area && core_.IsEmpty() ? Report<ISegment>(kEmptyGeometry) : SegmentObject::ChordArea(area);
    }
    HRESULT ChordAreaMoments(double* xMoment, double* yMoment, double* area) override;
    HRESULT QueryRayCrossing(const WKSPoint* point, VARIANT_BOOL* onSegment, int32_t* crossings) override;
    // Both outputs are cleared first. For a cut at the end, fromPart is a copy with the attributes
    // and toPart stays null, so callers must allow for that.
    HRESULT SplitAtDistance(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) override;
    HRESULT SplitDivideByLength(double first, double step, VARIANT_BOOL asRatio, int32_t* count,
                                ISegment** pieces) override;
    HRESULT Densify(int32_t maxCount, double maxDeviation, int32_t* count, ILine** lines) override;
    // SegmentObject is given curve parameters here, not length ratios, and the position is turned
    // back afterwards. A position equal to either limit returns the caller's own ratio, free of
    // rounding.
    HRESULT QueryMaxOffsetFromLine(const WKSPoint* a, const WKSPoint* b, double threshold, double fromRatio,
                                   double toRatio, double* distance, double* position, WKSPoint* farthest) override;
    // Angles within the tolerance of the start give 0, on either side of it; one just before the
    // start would otherwise count almost round the ellipse. With a tolerance of 0.001 and a
    // semi-major axis of 10, that is 0.0001 radians.
    HRESULT ParameterToLengthRatio(double angle, double* ratio) override;

    HRESULT QueryYAtX(const WKSPoint* point, double* y) override;
    HRESULT MergeCollinear(ISegment* other, ISegment* attributeSource, ISegment** pieces,
                           OverlapCase* overlapCase) override;
    HRESULT QueryMonotonePartsEx(int32_t* count, ISegment** parts, VARIANT_BOOL* reversed, ISegment** origins) override;

    // For a full circle of radius 100 and a deviation of 1, the height is 0.01, each step spans
    // about 0.283 radians, 23 steps are needed, and the count is 2 * 23 + 16 = 62.
    HRESULT ChordCountForDeviation(double maxDeviation, int32_t* count) override;
    // The ends are copied before core_ is cleared, so from and to may even point into it.
    HRESULT PutFromCurveRecord(const WKSPoint* from, const WKSPoint* to, const double* zs, const double* ms,
                               const int32_t* ids, uint32_t flags, const void* record, uint32_t* bytesRead) override;
    HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) override;
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

    // The chord of a closed arc has no length and so no direction; the line from its start to the
    // centre leads the ellipse instead.
    HRESULT Project(ISpatialReference* target) override;
    HRESULT SnapToSpatialReference() override;
    HRESULT Move(double dx, double dy) override;
    HRESULT Scale(IPoint* origin, double sx, double sy) override;
    HRESULT Rotate(IPoint* origin, double angle) override;
    // For an affine mapping in the same coordinates, the centre and two steps along the axes
    // define it. With the centre at (3, 4) and a semi-major axis of 5, each step is 5 + 5 = 10.
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override;

    HRESULT ConstructEnvelope(IEnvelope* envelope) override;
    HRESULT ConstructUpToFivePoints(IPoint* from, IPoint* to, IPoint* third, IPoint* fourth, IPoint* fifth) override;
    HRESULT ConstructQuarterEllipse(IPoint* from, IPoint* to, VARIANT_BOOL counterClockwise) override;
    HRESULT ConstructTwoPointsEnvelope(IPoint* from, IPoint* to, IEnvelope* envelope,
                                       ArcOrientation orientation) override;

    // Success with a size of 0 means there is nothing to draw. A turned ellipse becomes 65 points,
    // since the pie record holds only an upright box.
    HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                            VARIANT_BOOL orient, VARIANT_BOOL* dice) override;

    // Without a reference, the tolerance suits the whole ellipse.
    ToleranceScope Scope() const {
        const double size = core_.IsEmpty() ? kNoValue : 2 * core_.ellipse.semiMajor;
        return ToleranceScope(reference_.Get(), size, attributes_.from.presence);
    }
    // A given deviation decides first; failing that, a line goes by the tolerance in force, and
    // other arcs are left to SegmentObject.
    std::vector<SegmentPosition> Follow(const Fineness& fineness, const Tolerances& tolerances) const;
    CurveCuts MonotoneCuts() const;
    EllipticArcCore Between(const WKSPoint& from, const WKSPoint& to) { return WithEnds(core_, from, to, Scope().xy); }
    // It has been stretched round the globe with its chord, and comes back with it.
    EllipticArcCore Torn(const WKSPoint& from, const WKSPoint& to) const { return WithEnds(core_, from, to); }

private:
    // With a length of 10 and a tolerance of 0.001, distances up to 10.001 and ratios up to 1.0001
    // pass. An arc no longer than the tolerance gets no slack.
    HRESULT CheckFirstCut(double distance, VARIANT_BOOL asRatio) const;
    HRESULT PutEndAngle(double angle, VARIANT_BOOL relativeToAxis, bool movesFrom);
    HRESULT GiveAngle(double* angle, double parameter, VARIANT_BOOL relativeToAxis) const;

    HRESULT ReportNone() const { return Report<IEllipticArc>(kEmptyGeometry); }
    // The value is worked out before this runs, so the questions put to core_ must bear an empty
    // arc.
    HRESULT AnswerOf(VARIANT_BOOL* answer, bool value) const {
        if (!answer) return E_POINTER;
        return core_.IsEmpty() ? ReportNone() : Answer(answer, value);
    }
};

}  // namespace ZEPH
