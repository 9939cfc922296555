// The elliptic arc. It can be no more than a line, which an ellipse without a minor axis runs along to and fro, or a
// point.
//
//   EllipticArc.cpp             places, coordinates, axes and angles
//   EllipticArcMapping.cpp      into other coordinates, and onto a screen

#pragma once

#include "geometry/EllipticArcFitting.h"
#include "geometry/SegmentObject.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// The object callers hold for an elliptic arc. Geometry, spatial reference and end attributes are
// kept as core_, reference_ and attributes_, and SegmentObject supplies the common behaviour.
// Overrides here serve two purposes: they report an empty arc as a failure before the base class
// is asked, or they replace its answer where an arc needs its own. Methods that come in pairs for
// start and end share one private helper with a flag or parameter for the end.
class EllipticArc final : public SegmentObject<EllipticArc, EllipticArcCore, IEllipticArc, IConstructEllipticArc,
                                               ICurve3, ISegmentZ, IWin32Shape, IWkbSegment> {
public:
    static constexpr ClassInfo kClass{CLSID_EllipticArc, u"EllipticArc", u"\"zeph.EllipticArc\""};
    // A fixed figure, not derived from sizeof, so it must stay when members are added or removed.
    static constexpr uint64_t kMemoryEstimate = 352;     // what callers have always been told for an arc

    using SegmentObject::SegmentObject;

    HRESULT SnapToSpatialReference() override;

    HRESULT PutFromPoint(IPoint* point) override { return PutEnd(point, true); }
    HRESULT PutToPoint(IPoint* point) override { return PutEnd(point, false); }
    HRESULT PutEndPoints(IPoint* from, IPoint* to) override;
    HRESULT ReverseOrientation() override {
        return core_.IsEmpty() ? ReportEmpty() : SegmentObject::ReverseOrientation();
    }
    HRESULT IsClosed(VARIANT_BOOL* isClosed) override {
        // The pointer is tested first, so that a null one goes to the base class even when the arc
        // is empty. ChordArea and QueryYAtX follow the same order.
        return isClosed && core_.IsEmpty() ? ReportEmpty() : SegmentObject::IsClosed(isClosed);
    }

    HRESULT ChordArea(double* area) override {
        return area && core_.IsEmpty() ? ReportEmpty() : SegmentObject::ChordArea(area);
    }
    HRESULT ChordAreaMoments(double* xMoment, double* yMoment, double* area) override;
    HRESULT QueryMaxOffsetFromLine(const WKSPoint* a, const WKSPoint* b, double threshold, double fromRatio,
                                   double toRatio, double* distance, double* position, WKSPoint* farthest) override;
    // The angle is the parametric one in radians, not a share from 0 to 1 and not the angle seen
    // from the centre.
    HRESULT ParameterToLengthRatio(double angle, double* ratio) override;
    // Can succeed with toPart null, namely when the cut falls on the end within the tolerance;
    // callers have to check it.
    HRESULT SplitAtDistance(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) override;
    HRESULT SplitDivideByLength(double first, double step, VARIANT_BOOL asRatio, int32_t* count,
                                ISegment** pieces) override;
    HRESULT ShiftAcrossPeriod(double longitude) override;
    HRESULT QueryYAtX(const WKSPoint* point, double* y) override {
        return point && y && core_.IsEmpty() ? ReportEmpty() : SegmentObject::QueryYAtX(point, y);
    }

    // Gives an upper bound for making room, not the exact number of chords.
    HRESULT ChordCountForDeviation(double maxDeviation, int32_t* count) override;
    // Answers E_NOTIMPL for an arc that is only a line or a point.
    HRESULT QueryNearestPoint(IPoint* query, uint32_t extension, IPoint* nearest) override;

    HRESULT Move(double dx, double dy) override;
    HRESULT Scale(IPoint* origin, double sx, double sy) override;
    HRESULT Rotate(IPoint* origin, double angle) override;
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override;

    // Each output may be null and is then skipped.
    HRESULT QueryCoords(VARIANT_BOOL relativeToAxis, IPoint* center, IPoint* from, IPoint* to, double* rotation,
                        double* ratio, VARIANT_BOOL* isCounterClockwise, VARIANT_BOOL* isMinor) override;
    // All three points are required. Unsuitable parameters empty the arc, and a ratio above 1 is
    // accepted by swapping the axes.
    HRESULT PutCoords(VARIANT_BOOL relativeToAxis, IPoint* center, IPoint* from, IPoint* to, double rotation,
                      double ratio, ArcOrientation orientation) override;
    HRESULT QueryCoordsByAngle(VARIANT_BOOL relativeToAxis, IPoint* center, double* fromAngle, double* centralAngle,
                               double* rotation, double* semiMajor, double* ratio) override;
    // The sign of centralAngle sets the direction, positive for counterclockwise. The arc is
    // emptied first, so refused input does not leave the former one.
    HRESULT PutCoordsByAngle(VARIANT_BOOL relativeToAxis, IPoint* center, double fromAngle, double centralAngle,
                             double rotation, double semiMajor, double ratio) override;
    HRESULT GetCenterPoint(IPoint** center) override;
    HRESULT QueryCenterPoint(IPoint* center) override;
    HRESULT QueryAxes(double* semiMajor, double* semiMinor, double* ratio) override;
    // Ratios above 1 are refused here, unlike in PutCoords, and the refusal empties the arc.
    HRESULT PutAxes(double semiMajor, double ratio) override;
    HRESULT GetFromAngle(VARIANT_BOOL relativeToAxis, double* angle) override {
        // The 0 is the parameter of the start; GetToAngle passes 1 for the end.
        return GiveAngle(angle, 0, relativeToAxis);
    }
    HRESULT PutFromAngle(VARIANT_BOOL relativeToAxis, double angle) override {
        // Moves the start along the ellipse while the end and the direction stay. If both come to
        // one place, the arc becomes empty of length or a whole ellipse, depending on whether it
        // was minor.
        return PutEndAngle(angle, relativeToAxis, true);
    }
    HRESULT GetToAngle(VARIANT_BOOL relativeToAxis, double* angle) override {
        return GiveAngle(angle, 1, relativeToAxis);
    }
    HRESULT PutToAngle(VARIANT_BOOL relativeToAxis, double angle) override {
        return PutEndAngle(angle, relativeToAxis, false);
    }
    HRESULT GetCentralAngle(double* angle) override;
    // Keeps start and direction and moves the end; sizes above 2 pi are refused and leave the arc
    // as it was.
    HRESULT PutCentralAngle(double angle) override;
    // The core is asked before AnswerOf checks for an empty arc, so IsPoint and its siblings on
    // the core must cope with an empty one.
    HRESULT IsPoint(VARIANT_BOOL* isPoint) override { return AnswerOf(isPoint, core_.IsPoint()); }
    HRESULT IsLine(VARIANT_BOOL* isLine) override { return AnswerOf(isLine, core_.IsLine()); }
    HRESULT IsCounterClockwise(VARIANT_BOOL* answer) override { return AnswerOf(answer, core_.IsCounterClockwise()); }
    HRESULT PutIsCounterClockwise(VARIANT_BOOL isCounterClockwise) override;
    HRESULT IsMinor(VARIANT_BOOL* isMinor) override { return AnswerOf(isMinor, core_.IsMinor()); }
    HRESULT PutIsMinor(VARIANT_BOOL isMinor) override;
    HRESULT Complement() override;
    // Depends on the tolerance in force as well as on the ratio, so the same arc may answer
    // differently under another spatial reference.
    HRESULT IsCircular(VARIANT_BOOL* isCircular) override { return AnswerOf(isCircular, core_.IsCircular(Scope())); }

    HRESULT ConstructEnvelope(IEnvelope* envelope) override;
    // Points count up to the first null or empty one; no point at all empties the arc.
    HRESULT ConstructUpToFivePoints(IPoint* from, IPoint* to, IPoint* third, IPoint* fourth, IPoint* fifth) override;
    HRESULT ConstructQuarterEllipse(IPoint* from, IPoint* to, VARIANT_BOOL counterClockwise) override;
    HRESULT ConstructTwoPointsEnvelope(IPoint* from, IPoint* to, IEnvelope* envelope,
                                       ArcOrientation orientation) override;

    HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                            VARIANT_BOOL orient, VARIANT_BOOL* dice) override;

private:
    // The flag is true for the start and false for the end, here and in PutEndAngle.
    HRESULT PutEnd(IPoint* point, bool movesFrom);
    HRESULT PutEndAngle(double angle, VARIANT_BOOL relativeToAxis, bool movesFrom);
    // Gives the angle as seen from the centre, wrapped to one turn, with the rotation added unless
    // it is relative to the axis.
    HRESULT GiveAngle(double* angle, double parameter, VARIANT_BOOL relativeToAxis) const;
    // The ends take the values of the points; without a point there are none.
    HRESULT Take(const EllipticArcCore& core, IPoint* from, IPoint* to);

    // Reports in the name of IEllipticArc, for the methods of that interface.
    HRESULT ReportNone() const { return Report<IEllipticArc>(kEmptyGeometry); }
    HRESULT AnswerOf(VARIANT_BOOL* answer, bool value) const {
        // The null check comes before the empty one, so a null pointer gives E_POINTER whatever
        // the state of the arc.
        if (!answer) return E_POINTER;
        return core_.IsEmpty() ? ReportNone() : Answer(answer, value);
    }
};

}  // namespace ZEPH
