// Polylines and polygons: curves of one or more parts.

#pragma once

#include "zeph/Curves.h"

namespace ZEPH {

struct IEnumSegment;
struct IEnumSplitPoint;
struct IEnumVertex;
struct IGeometryBag;
struct ILinearUnit;
struct IPath;
struct IRing;
struct ISegment;
struct ISegmentCollection;
struct VARIANT;
enum class NonSimpleReason : uint32_t;  // Operators.h

// A split adds a vertex, or with `createPart` begins a new part there.
struct IPolycurve : Interface<IPolycurve, ICurve> {
    static constexpr GUID Id = Uuid("4AFF82E0-F984-11D1-BCA7-0000F875BCCE");

    // Curves become lines that stray from them by `maxDeviation` at most: 0 stands for 100 times the XY tolerance.
    // Straight segments are divided into shorter ones than a positive `maxSegmentLength`.
    virtual HRESULT Densify(double maxSegmentLength, double maxDeviation) = 0;
    // Douglas-Peucker: drops the vertices that lie within the offset of what remains, in X and Y. 0 or less stands for
    // 10000 times the XY tolerance; with curves it is at least 100 times the tolerance.
    virtual HRESULT Generalize(double maxOffset) = 0;
    virtual HRESULT GeneralizeByToleranceFactor(double factor) = 0;  // of the XY tolerance
    // Lines become Bezier curves through their vertices, and arcs stay. A positive offset generalizes all beforehand.
    virtual HRESULT Smooth(double maxOffset) = 0;
    // With `projectOnto` the curve stays in place; otherwise its new vertex moves to the point.
    virtual HRESULT SplitAtPoint(IPoint* point, VARIANT_BOOL projectOnto, VARIANT_BOOL createPart,
                                 VARIANT_BOOL* splitHappened, int32_t* newPartIndex, int32_t* newVertexIndex) = 0;
    virtual HRESULT SplitAtDistance(double distance, VARIANT_BOOL asRatio, VARIANT_BOOL createPart,
                                    VARIANT_BOOL* splitHappened, int32_t* newPartIndex, int32_t* newVertexIndex) = 0;
};

struct IPolycurve2 : Interface<IPolycurve2, IPolycurve> {
    static constexpr GUID Id = Uuid("F4737332-F6B7-11D3-9F6A-00C04F6BDD7F");

    // At the places nearest to the points, unless they are farther away than the cutoff (-1: any). Of several that are
    // equally near, the first counts. The enumerator may be null.
    virtual HRESULT SplitAtPoints(IEnumVertex* points, VARIANT_BOOL projectOnto, VARIANT_BOOL createParts,
                                  double cutoffDistance, IEnumSplitPoint** splitPoints) = 0;
    virtual HRESULT SplitAtDistances(int32_t count, const double* distances, VARIANT_BOOL asRatio,
                                     VARIANT_BOOL createParts, IEnumSplitPoint** splitPoints) = 0;
    // The angle (radians) divides curves, the length straight segments alone.
    virtual HRESULT DensifyByAngle(double maxSegmentLength, double maxAngle) = 0;
};

// Which segments of the result stand for a source segment.
struct DensifySource {
    ISegment* segment;  // the caller releases it
    int32_t partIndex;
    int32_t firstSegment;  // global index in the result
    int32_t segmentCount;
};

// The arrays are freed with CoTaskMemFree.
struct IPolycurve3 : Interface<IPolycurve3, IPolycurve2> {
    static constexpr GUID Id = Uuid("92E9489D-5A7A-4A82-B7A7-885DF6E1ED5E");

    virtual HRESULT DensifyByAngleWithSources(double maxSegmentLength, double maxAngle, VARIANT_BOOL includeKept,
                                              int32_t* count, DensifySource** sources) = 0;
    virtual HRESULT DensifyWithSources(double maxSegmentLength, double maxDeviation, VARIANT_BOOL includeKept,
                                       int32_t* count, DensifySource** sources) = 0;
};

struct IPolycurve4 : Interface<IPolycurve4> {
    static constexpr GUID Id = Uuid("C0EA9A43-8884-4B70-9726-9CB6ACFC0788");

    virtual HRESULT DensifyGeodeticByLength(double maxSegmentLength) = 0;  // metres
};

// What limits the steps of a geodetic curve: their length (lines only), their angle in the unit of the coordinate
// system (circles and ellipses only), or how far they stray from the true line.
enum class GeodeticDensifyMethod : int32_t { Length = 0, Angle = 1, Deviation = 2 };

// Lengths are in the unit given. Without one, GetGeodeticLength answers in the map's, or in metres for longitude and
// latitude, and DensifyGeodetic takes metres.
struct IPolycurveGeodetic : Interface<IPolycurveGeodetic, IPolycurve4> {
    static constexpr GUID Id = Uuid("00FCC4E5-5A6C-482B-9B77-1524D05B19D3");

    virtual HRESULT GetGeodeticLength(GeodeticType type, ILinearUnit* unit, double* length) = 0;
    virtual HRESULT DensifyGeodetic(GeodeticType type, ILinearUnit* unit, GeodeticDensifyMethod method,
                                    double limit) = 0;
};

struct IPolycurve3D : Interface<IPolycurve3D> {
    static constexpr GUID Id = Uuid("6774DF52-07A6-4509-9523-50B4C485BB52");

    virtual HRESULT Densify3D(double maxSegmentLength, double maxDeviation) = 0;  // heights are in the unit of X and Y
    virtual HRESULT Generalize3D(double maxOffset) = 0;
    virtual HRESULT GeneralizeByToleranceFactor3D(double factor) = 0;
};

// Polylines

struct IPolyline : Interface<IPolyline, IPolycurve> {
    static constexpr GUID Id = Uuid("F2485894-4CBD-11D1-834E-0000F8775BE9");

    // The path takes the place of the line between the first and the last crossing of both, and of the shorter stretch
    // of a closed one. Heights and measures are spread anew between the vertices on either hand: see ReshapeEx.
    virtual HRESULT Reshape(IPath* reshapePath, VARIANT_BOOL* reshaped) = 0;
    // Drops what has no length, and joins parts that meet end to end. Lines may still cross and overlap. One that is
    // known to be simple stays as it is.
    virtual HRESULT SimplifyNonPlanar() = 0;
};

struct IPolyline2 : Interface<IPolyline2, IPolyline> {
    static constexpr GUID Id = Uuid("7A5AE276-1230-11D4-9F72-00C04F6BDD7F");

    virtual HRESULT Unused37() { return E_NOTIMPL; }  // keeps the others where callers expect them
};

struct IPolyline3 : Interface<IPolyline3, IPolyline2> {
    static constexpr GUID Id = Uuid("88AF3CF5-75B6-4EF2-91DB-7E9EAFF81F27");

    // As ITopologicalOperator::Cut, but also where a line only touches the cutter or follows it. Parts that are not cut
    // come out on the right.
    virtual HRESULT CutEx(IPolyline* cutter, IGeometry** left, IGeometry** right) = 0;
};

struct IPolyline4 : Interface<IPolyline4, IPolyline3> {
    static constexpr GUID Id = Uuid("5FA07D6C-D2B7-4A83-870A-0FB8155A4376");

    virtual HRESULT SimplifyEx(VARIANT_BOOL planar) = 0;
};

struct IPolyline5 : Interface<IPolyline5, IPolyline4> {
    static constexpr GUID Id = Uuid("C6A70C30-F30A-4649-8C01-48DFDFA97C2A");

    virtual HRESULT ReshapeEx(IPath* reshapePath, VARIANT_BOOL interpolateAttributes, VARIANT_BOOL* reshaped) = 0;
};

struct IPolyline6 : Interface<IPolyline6, IPolyline5> {
    static constexpr GUID Id = Uuid("DA17CA7A-4C0E-410A-BE7D-8E0E274475A2");

    virtual HRESULT SimplifyNonPlanarKeepParts() = 0;
    virtual HRESULT IsSimpleNonPlanar(NonSimpleReason* reason, VARIANT_BOOL* isSimple) = 0;
};

// Polygons. Exterior rings run clockwise, the holes in them counter-clockwise. To count or hand out rings and
// components, the polygon must be known to be simple: see Simplify.

struct IPolygon : Interface<IPolygon, IPolycurve> {
    static constexpr GUID Id = Uuid("A4C490B8-9441-11D0-82F7-0000F8034032");

    virtual HRESULT FindExteriorRing(IRing* interior, IRing** exterior) = 0;
    virtual HRESULT GetExteriorRingCount(int32_t* count) = 0;
    virtual HRESULT QueryExteriorRings(IRing** rings) = 0;  // room for as many as are counted
    virtual HRESULT GetInteriorRingCount(IRing* exterior, int32_t* count) = 0;
    virtual HRESULT QueryInteriorRings(IRing* exterior, IRing** rings) = 0;
    virtual HRESULT Close() = 0;
    virtual HRESULT SimplifyPreserveFromTo() = 0;  // rings keep their start
};

struct IPolygon2 : Interface<IPolygon2, IPolygon> {
    static constexpr GUID Id = Uuid("55E67F71-30FF-11D4-9F5E-00C04F6BDF0D");

    virtual HRESULT QueryExteriorRingsEx(int32_t count, IRing** rings) = 0;
    virtual HRESULT QueryInteriorRingsEx(IRing* exterior, int32_t count, IRing** rings) = 0;
    // A polygon for each exterior ring with its holes.
    virtual HRESULT QueryConnectedComponents(int32_t count, IPolygon** polygons) = 0;
    virtual HRESULT QueryConnectedComponentsEx(int32_t count, int32_t* returned, IPolygon** polygons,
                                               VARIANT_BOOL* more) = 0;
};

struct IPolygon3 : Interface<IPolygon3, IPolygon2> {
    static constexpr GUID Id = Uuid("287370CE-B306-4892-8A4C-A7970B132B79");

    virtual HRESULT SimplifyPlain() = 0;  // without closing rings first
    virtual HRESULT SimplifyEx(VARIANT_BOOL preserveFromPoints, VARIANT_BOOL closeRings) = 0;
};

struct IPolygon4 : Interface<IPolygon4, IPolygon3> {
    static constexpr GUID Id = Uuid("5AF81EB6-5616-49A0-B0A6-E265803E4BD2");

    virtual HRESULT GetExteriorRingBag(IGeometryBag** rings) = 0;
    virtual HRESULT GetInteriorRingBag(IRing* exterior, IGeometryBag** rings) = 0;
    virtual HRESULT GetConnectedComponentBag(IGeometryBag** polygons) = 0;
    virtual HRESULT GetConnectedComponentBagEx(IGeometryBag** polygons) = 0;
};

struct IPolygon5 : Interface<IPolygon5> {
    static constexpr GUID Id = Uuid("9C4A7438-F213-411C-9A24-1465C61838F4");

    virtual HRESULT FillsEnvelope(VARIANT_BOOL* fillsEnvelope) = 0;  // it is its own envelope; must be known simple
};

// Constructions: the geometry becomes the result.

// How an offset curve turns a corner on its outer side. A corner that would reach out farther than the ratio times the
// distance is bevelled or rounded.
enum OffsetHow : int32_t {
    OffsetWithoutLoops = 1,  // joins to the others: leaves out what lies nearer to its part than the distance
    OffsetMitered = 2,       // up to ten times the distance, whatever the ratio
    OffsetBevelled = 4,
    OffsetRounded = 8,
};

// How a polyline is extended to another curve. Its new end takes the attributes of that curve, unless told otherwise.
enum ExtendHow : uint32_t {
    ExtendLastSegment = 1,        // by moving its end instead of adding a segment
    ExtendKeepEndAttributes = 2,  // those of the old end
    ExtendNoEndAttributes = 4,
    ExtendNotAtFrom = 8,
    ExtendNotAtTo = 16,
};

struct IConstructCurve : Interface<IConstructCurve> {
    static constexpr GUID Id = Uuid("650CFDC0-D947-11D0-830D-0000F8034032");

    // The parallel of a curve, to the right for positive distances. Circular arcs stay arcs; other curves become lines
    // that stray by a hundredth of the distance at most. Where lines step back by no more than a twentieth of the
    // distance, the parallel may come nearer by as much. The last two may be null.
    virtual HRESULT ConstructOffset(IPolycurve* input, double distance, const VARIANT* offsetHow,
                                    const VARIANT* bevelRatio) = 0;
    virtual HRESULT ConstructFractalCurve(ISegmentCollection* source, int32_t order) = 0;
    // A copy of the source, simplified, whose ends are led on to the target.
    virtual HRESULT ConstructExtendedCopy(ICurve* source, ICurve* target, uint32_t extendHow,
                                          VARIANT_BOOL* extended) = 0;
};

struct IConstructCurve2 : Interface<IConstructCurve2, IConstructCurve> {
    static constexpr GUID Id = Uuid("4A877E3C-BA67-4F78-B1EF-A728C968D787");

    // Refuses while this geometry holds curves. The result has no heights, measures and IDs.
    virtual HRESULT ConstructBezierFit(IGeometry* source, const VARIANT* maxDeviation, const VARIANT* closed) = 0;
};

struct IConstructCurve3 : Interface<IConstructCurve3, IConstructCurve2> {
    static constexpr GUID Id = Uuid("F45AE5D3-5A1D-4C09-8512-BD22B79BDC12");

    virtual HRESULT ConstructExtendedEx(ICurve* source, ICurve* target, uint32_t extendHow, VARIANT_BOOL* extended,
                                        IEnumSegment** extensions) = 0;  // polylines only; may be null
};

struct IConstructCurve4 : Interface<IConstructCurve4> {
    static constexpr GUID Id = Uuid("448A9468-D7FB-4446-8914-771160C24B68");

    virtual HRESULT ConstructOffsetEx(IPolycurve* input, double distance, double maxDeviation, OffsetHow join,
                                      int32_t simplify, double ratio) = 0;  // measures stay, heights do not
};

// On the spheroid of the geometry's coordinate system. Azimuths and rotations are in its angular unit, clockwise from
// north; lengths in the unit given, or in metres. Results run on beyond the antimeridian: see NormalizeLongitude. The
// geometry takes over the reference of the point that it starts from.
struct IConstructGeodetic : Interface<IConstructGeodetic> {
    static constexpr GUID Id = Uuid("BDA1EEF8-15A0-47CF-91A8-06D4287086CE");

    virtual HRESULT ConstructGeodeticLineFromPoints(GeodeticType type, IPoint* from, IPoint* to, ILinearUnit* unit,
                                                    GeodeticDensifyMethod method, double limit) = 0;
    virtual HRESULT ConstructGeodeticLineFromDistance(GeodeticType type, IPoint* from, ILinearUnit* unit,
                                                      double distance, double azimuth, GeodeticDensifyMethod method,
                                                      double limit) = 0;
    virtual HRESULT ConstructGeodeticCircle(IPoint* center, ILinearUnit* unit, double radius,
                                            GeodeticDensifyMethod method, double limit) = 0;
    // The first axis points along the rotation.
    virtual HRESULT ConstructGeodeticEllipse(IPoint* center, ILinearUnit* unit, double semiAxis1, double semiAxis2,
                                             double rotation, GeodeticDensifyMethod method, double limit) = 0;
};

}  // namespace ZEPH
