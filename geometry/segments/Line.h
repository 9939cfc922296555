// The straight segment. Polylines and polygons hand out lines by the thousand.
//
//   Line.cpp      coordinates and constructions
//   Line3D.cpp    measures in space

#pragma once

#include "geometry/segments/SegmentObject.h"
#include "zeph/Operators.h"

namespace ZEPH {

// A line in the plane with optional values at its ends; the measures in space join the two through
// FromZ and ToZ. It must stay final, because operator new hands out blocks of exactly sizeof(Line)
// and a larger derived object would not fit.
class Line final : public SegmentObject<Line, LineCore, ILine3, IConstructLine, ICurve3, ICurve3D, ISegmentZ2,
                                        IProximityOperator3D> {
public:
    static constexpr ClassInfo kClass{CLSID_Line, u"Line", u"\"zeph.Line\""};
    // A fixed number, not taken from sizeof(Line), so it must not follow when fields are added or
    // removed.
    static constexpr uint64_t kMemoryEstimate = 208;  // what callers have always been told for a line

    Line();  // empty
    // Explicit, so that a bare LineCore never turns into a line object unnoticed. Without further
    // arguments the line has no reference and default values.
    explicit Line(const LineCore& core, ISpatialReference* reference = nullptr,
                  const SegmentAttributeBlock& attributes = {});
    ~Line();

    // Belongs with operator delete below: memory taken from the block cache has to go back to it,
    // so neither can be changed or removed alone.
    static void* operator new(size_t);
    static void operator delete(void* memory);

    HRESULT SetEmpty() override;
    HRESULT SnapToSpatialReference() override;

    HRESULT PutFromPoint(IPoint* point) override;
    HRESULT PutToPoint(IPoint* point) override;
    // Same as PutCoords, so values at both ends are replaced along with the positions, and one
    // empty point empties the line.
    HRESULT PutEndPoints(IPoint* from, IPoint* to) override { return PutCoords(from, to); }

    HRESULT QueryCurvature(double distance, VARIANT_BOOL asRatio, double* curvature, ILine* unitNormal) override;
    HRESULT Densify(int32_t count, double maxDeviation, int32_t* outCount, ILine** lines) override;
    HRESULT QueryMaxOffsetFromLine(const WKSPoint* a, const WKSPoint* b, double threshold, double start, double end,
                                   double* distance, double* position, WKSPoint* farthest) override;
    HRESULT ShiftAcrossPeriod(double longitude) override;

    HRESULT CurveRecordSize(uint32_t* size) override { return Give(size, 0); }  // shape buffers list only curves
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override;
    HRESULT Assign(IClone* source) override { return AssignValues(source); }

    HRESULT PutCoords(IPoint* from, IPoint* to) override;
    HRESULT QueryCoords(IPoint* from, IPoint* to) override;
    HRESULT Angle(double* angle) override;
    HRESULT PutCoordsWKS(const WKSPoint* from, const WKSPoint* to) override;
    HRESULT QueryCoordsWKS(WKSPoint* from, WKSPoint* to) override;
    HRESULT SplitAtDistance3D(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) override;
    HRESULT QueryDistanceOfAttribute3D(VertexAttributeType type, double value, VARIANT_BOOL asRatio,
                                       double* distance) override;
    HRESULT QueryAttributeAtDistance3D(VertexAttributeType type, double distance, VARIANT_BOOL asRatio,
                                       double* value) override;

    HRESULT ConstructAngleBisector(IPoint* a, IPoint* vertex, IPoint* c, double length, VARIANT_BOOL inside) override;
    HRESULT ConstructExtendedToDomain(ILine* line, uint32_t extension) override;

    HRESULT Length3D(double* length) override;
    HRESULT QueryPoint3D(uint32_t extension, double distance, VARIANT_BOOL asRatio, IPoint* point) override;
    HRESULT GetSubcurve3D(double from, double to, VARIANT_BOOL asRatio, ICurve3D** subcurve) override;
    HRESULT QueryPointAndDistance3D(uint32_t extension, IPoint* query, VARIANT_BOOL asRatio, IPoint* nearest,
                                    double* distanceAlong, double* distanceFrom) override;
    // Passes on the answer of IsClosed, so the two can't disagree.
    HRESULT IsClosed3D(VARIANT_BOOL* isClosed) override { return IsClosed(isClosed); }

    HRESULT Densify3D(int32_t count, double maxDeviation, int32_t* outCount, ILine** lines) override;
    HRESULT QueryMaxOffsetFromLine3D(const WKSPointZ* a, const WKSPointZ* b, double threshold, double fromRatio,
                                     double toRatio, double* distance, double* position, WKSPointZ* farthest) override;

    HRESULT QueryNearestPoint3D(IPoint* query, uint32_t extension, IPoint* nearest) override;
    HRESULT ReturnNearestPoint3D(IPoint* query, uint32_t extension, IPoint** nearest) override;
    HRESULT ReturnDistance3D(IGeometry* other, double* distance) override;

    // Straight lines need no tolerance of their own, and an empty one gives empty points.
    Tolerances Scope() const { return CurrentTolerances(); }
    // Success, where Angle and Densify report an empty line as an error. Callers asking for points
    // have to look at the point itself to learn that there was none.
    HRESULT NoPoint() const { return S_OK; }

private:
    // The shared body of PutFromPoint and PutToPoint; movesFrom picks the end, and the other end
    // keeps its position and values unless the line is or becomes empty.
    HRESULT PutEnd(IPoint* point, bool movesFrom);
    // Joins the planar position with the z kept among the values. That z may be missing, so ask
    // HasZs before relying on it.
    WKSPointZ FromZ() const { return {core_.from.x, core_.from.y, attributes_.from.z}; }
    WKSPointZ ToZ() const { return {core_.to.x, core_.to.y, attributes_.to.z}; }
    // Measured straight through space: (0, 0, 0) to (3, 4, 12) gives 13, where the length in the
    // plane is 5. It makes no check of its own, so it means something only when HasZs is true.
    double LengthInSpace() const { return Distance(FromZ(), ToZ()); }
    // Both ends must have a z; one alone counts as none, since no height could be worked out
    // between them. Positions are not looked at, so this is no test for an empty line.
    bool HasZs() const { return HasValue(attributes_.from.z) && HasValue(attributes_.to.z); }
};

}  // namespace ZEPH
