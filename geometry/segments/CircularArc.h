// The circular arc. It can be no more than a line or a point, and then answers what only a circle has with
// GEOMETRY_S_UNDEFINED.
//
//   CircularArc.cpp             points, coordinates and angles
//   CircularArcPieces.cpp       cut into arcs, and followed by lines
//   CircularArcConstruct.cpp    constructions from measures, points and other segments
//   CircularArcMapping.cpp      into other coordinates, and onto a screen

#pragma once

#include "geometry/segments/CircularArcConstructionLayer.h"
#include "geometry/segments/SegmentArcLayer.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// Declared ahead because the shell below takes the class as a template argument, before its
// definition.
class CircularArc;
using CircularArcShell =
    SegmentArcLayer<SegmentObject<CircularArc, CircularArcCore, ICircularArc, IConstructCircularArc2, ICurve3,
                                  ISegmentZ, IWin32Shape, IWkbSegment>>;

// The shape is held as a core, and the layers beneath supply what is not overridden here. An
// override that meets an ordinary case, as QueryPoint does with an arc that has length, passes it
// down to SegmentObject.
class CircularArc final : public CircularArcConstructionLayer<CircularArcShell> {
public:
    static constexpr ClassInfo kClass{CLSID_CircularArc, u"Arc", u"\"zeph.Arc\""};
    static constexpr uint64_t kMemoryEstimate = 296;  // what callers have always been told for an arc

    CircularArc();  // empty
    // A core alone is enough for a short-lived arc, as when positions along a value are wanted.
    // The reference and the attributes then stay at their defaults.
    explicit CircularArc(const CircularArcCore& core, ISpatialReference* reference = nullptr,
                         const SegmentAttributeBlock& attributes = {});
    ~CircularArc();

    // Treats distances close to an end, and arcs without length, apart from the rest.
    HRESULT QueryPoint(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) override;
    HRESULT QueryTangent(uint32_t extension, double distance, VARIANT_BOOL asRatio, double length,
                         ILine* tangent) override;

    HRESULT GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) override;
    HRESULT SplitAtDistance(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) override;
    HRESULT SplitDivideByLength(double first, double step, VARIANT_BOOL asRatio, int32_t* count,
                                ISegment** pieces) override;
    HRESULT Densify(int32_t maxCount, double maxDeviation, int32_t* count, ILine** lines) override;
    HRESULT QueryMonotonePartsEx(int32_t* count, ISegment** parts, VARIANT_BOOL* reversed, ISegment** origins) override;

    HRESULT ChordCountForDeviation(double maxDeviation, int32_t* count) override;
    HRESULT QueryCurveRecordEx(VARIANT_BOOL withInteriorPoint, void* record, uint32_t* size) override;

    HRESULT Assign(IClone* source) override;

    HRESULT Project(ISpatialReference* target) override;
    HRESULT SnapToSpatialReference() override;
    HRESULT Move(double dx, double dy) override;
    HRESULT Scale(IPoint* origin, double sx, double sy) override;
    HRESULT Rotate(IPoint* origin, double angle) override;
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override;

    // Each output may be null and is then skipped. They are filled in order, so a result other
    // than S_OK can come with the first ones already written.
    HRESULT QueryCoordsOfArc(IPoint* center, IPoint* from, IPoint* to, VARIANT_BOOL* isCounterClockwise,
                             VARIANT_BOOL* isMinor) override;
    // Minor and Major choose by size and let the direction follow from where the centre lies. The
    // two directions choose the way round and let the size follow.
    HRESULT PutCoordsOfArc(IPoint* center, IPoint* from, IPoint* to, ArcOrientation orientation) override;
    HRESULT QueryCoordsByAngle(IPoint* center, double* fromAngle, double* centralAngle, double* radius) override;
    // The sign of the central angle gives the direction: pi / 2 is a quarter counter-clockwise,
    // -pi / 2 the same clockwise. A refused value leaves the arc empty.
    HRESULT PutCoordsByAngle(IPoint* center, double fromAngle, double centralAngle, double radius) override;
    // The radius becomes the distance from the centre to the point, so (3, 4) with the centre at
    // the origin gives 5.
    HRESULT PutRadiusThroughPoint(IPoint* point) override;
    HRESULT GetCenterPoint(IPoint** center) override {
        // The lambda gets the arc as an argument and so captures nothing. The new point is filled
        // as QueryCenterPoint fills one from the caller.
        return NewPoint([](CircularArc& self, IPoint* made) { return self.QueryCenterPoint(made); }, center);
    }
    HRESULT QueryCenterPoint(IPoint* center) override;
    HRESULT GetRadius(double* radius) override { return GiveOfCircle(radius, core_.radius); }
    // On a line the sign is ignored. On a circle a negative radius, NaN or infinity empties the
    // arc.
    HRESULT PutRadius(double radius) override;
    // The angle is computed before GiveOfCircle tests for a circle, so FromAngle has to cope with
    // an empty core and a line. The same holds for ToAngle below.
    HRESULT GetFromAngle(double* angle) override { return GiveOfCircle(angle, core_.FromAngle()); }
    HRESULT PutFromAngle(double angle) override;
    HRESULT GetToAngle(double* angle) override { return GiveOfCircle(angle, core_.ToAngle()); }
    HRESULT PutToAngle(double angle) override;
    // Signed: positive for counter-clockwise, negative for clockwise.
    HRESULT GetCentralAngle(double* angle) override { return GiveOfCircle(angle, core_.sweep); }
    // Only the size of the angle counts, and the direction stays. On a counter-clockwise arc, -pi
    // / 2 gives a sweep of pi / 2.
    HRESULT PutCentralAngle(double angle) override;
    HRESULT GetChordHeight(double* height) override;
    HRESULT PutChordHeight(double height) override;
    // This and IsPoint answer for every form except the empty one, so they can be asked before a
    // question that needs a circle.
    HRESULT IsLine(VARIANT_BOOL* isLine) override { return AnswerForm(isLine, CircularArcCore::Form::Line); }
    HRESULT IsPoint(VARIANT_BOOL* isPoint) override { return AnswerForm(isPoint, CircularArcCore::Form::Point); }
    HRESULT IsCounterClockwise(VARIANT_BOOL* isCounterClockwise) override;
    HRESULT PutIsCounterClockwise(VARIANT_BOOL isCounterClockwise) override;
    HRESULT IsMinor(VARIANT_BOOL* isMinor) override;
    HRESULT PutIsMinor(VARIANT_BOOL isMinor) override;
    HRESULT Complement() override;

    HRESULT ConstructThroughThreePoints(IPoint* from, IPoint* middle, IPoint* to, VARIANT_BOOL keepRadius) override;
    HRESULT ConstructFilletThroughPoint(ISegment* first, ISegment* second, IPoint* point, IPoint* hint) override;
    HRESULT ConstructFilletWithRadius(ISegment* first, ISegment* second, double radius, IPoint* hint) override;
    HRESULT QueryFilletRadiusRange(ISegment* first, ISegment* second, IPoint* hint, double* minRadius,
                                   double* maxRadius) override;
    HRESULT ConstructTangentThroughPoint(ISegment* segment, VARIANT_BOOL atFrom, IPoint* point) override;
    HRESULT ConstructFromEndsAndChordHeight(IPoint* from, IPoint* to, VARIANT_BOOL counterClockwise,
                                            double height) override;
    HRESULT ConstructCircle(IPoint* center, double radius, VARIANT_BOOL counterClockwise) override;

    // See CircularArcConstructionLayer.h. `counterClockwise` is the arc's own, also where it ends at the segment.
    HRESULT PositionBetween(IPoint* from, IPoint* to, VARIANT_BOOL counterClockwise, Measured measured,
                            VARIANT_BOOL minor);
    HRESULT PositionAbout(IPoint* center, IPoint* from, VARIANT_BOOL counterClockwise, Measured measured,
                          VARIANT_BOOL minor);
    HRESULT PositionAlong(ISegment* segment, VARIANT_BOOL atFrom, VARIANT_BOOL counterClockwise, Measured first,
                          Measured second, VARIANT_BOOL minor);
    HRESULT PositionTowards(IPoint* from, double chordDirection, VARIANT_BOOL counterClockwise, Measured first,
                            Measured second, VARIANT_BOOL minor);

    HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                            VARIANT_BOOL orient, VARIANT_BOOL* dice) override;

    // Points are told more finely than the spatial reference tells them apart.
    ToleranceScope PositionScope() const { return ToleranceScope(nullptr, core_.Size()); }
    CircularArcCore Between(const WKSPoint& from, const WKSPoint& to) { return WithEnds(core_, from, to, Scope().xy); }
    // Needs nothing of the present shape, and is static for that reason.
    static CircularArcCore Torn(const WKSPoint& from, const WKSPoint& to) { return StraightArc(from, to); }

private:
    // The shell is a base of this class, and a base has no access to private members by itself.
    friend CircularArcShell;

    // Serves both ends: true moves the start, false the end. The direction is kept, so an end
    // moved past the other one makes the arc go nearly all the way round.
    HRESULT PutEndAngle(double angle, bool movesFrom);
    // Ends that are not finite make no arc.
    HRESULT Take(const CircularArcCore& core, IPoint* from, IPoint* to);

    template <class Make>
    HRESULT TakeFillet(ISegment* first, ISegment* second, Make&& make);

    // S_OK when there is a circle to speak of.
    HRESULT NeedCircle() const {
        // A point passes, since it still has a centre, angles and a sweep. The undefined result is
        // a success code, so callers have to compare with S_OK; a test for failure alone would let
        // a line through.
        return core_.IsEmpty() ? ReportEmpty() : core_.form == CircularArcCore::Form::Line ? ReportUndefined() : S_OK;
    }
    template <class T>
    HRESULT GiveOfCircle(T* out, T value) const {
        // A null pointer is reported before the form is looked at. The output is written only with
        // S_OK, and otherwise keeps what the caller had in it.
        if (!out) return E_POINTER;
        const HRESULT result = NeedCircle();
        if (result == S_OK) *out = value;
        return result;
    }
    HRESULT AnswerForm(VARIANT_BOOL* answer, CircularArcCore::Form form) const {
        if (!answer) return E_POINTER;
        return core_.IsEmpty() ? ReportEmpty() : Answer(answer, core_.form == form);
    }
};

}  // namespace ZEPH
