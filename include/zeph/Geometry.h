// What every geometry answers: its kind, extent, spatial reference and projection, copies and comparison, moves, and
// the vertex attributes Z (height), M (measure) and ID.
//
// Out-parameters hand over a reference, and arguments are only borrowed. Questions answer VARIANT_TRUE with S_OK and
// VARIANT_FALSE mostly with S_FALSE: go by the answer. Most values of an empty geometry are NaN, with GEOMETRY_E_EMPTY.

#pragma once

#include <cstdint>

#include "zeph/Coordinates.h"
#include "zeph/Types.h"

namespace ZEPH {

struct IEnvelope;
struct ILine;
struct IPoint;
struct ISpatialReference;
struct ITransformation;
struct IVector3D;

enum class GeometryTypeCode : int32_t {
    None = 0,
    Point = 1,
    Multipoint = 2,
    Polyline = 3,
    Polygon = 4,
    Envelope = 5,
    Path = 6,
    MultiPatch = 9,
    Ring = 11,
    Line = 13,
    CircularArc = 14,
    BezierCurve = 15,
    EllipticArc = 16,
    GeometryBag = 17,
    TriangleStrip = 18,
    TriangleFan = 19,
    Ray = 20,
    Sphere = 21,
    Triangles = 22,
};

enum class GeometryDimension : int32_t {
    Unknown = -1,
    Points = 1,
    Curves = 2,
    Areas = 4,
};

enum class TransformDirection : int32_t { Forward = 0, Reverse = 1 };

// The line between two points on the globe that a geodetic measure follows.
enum class GeodeticType : int32_t { Geodesic, RhumbLine, GreatEllipse, NormalSection };

// How a projection treats what the target cannot hold. The plain forms of Project use ProjectionHintDefault.
enum ProjectionHint : uint32_t {
    ProjectionHintClip = 1,                   // clip to where the target is defined
    ProjectionHintNormalize = 2,              // cut at the target's longitude seam
    ProjectionHintDefaultTransformation = 4,  // look a datum transformation up when none is given
    ProjectionHintDefault = 7,
    ProjectionHintTrial = 8,                  // alone: only tell what a projection would clip or cut
    ProjectionHintAssignOnly = 16,            // alone: the target is assigned, coordinates stay
    ProjectionHintForce = 32,                 // project even between equal references
    ProjectionHintEmpty = 64,                 // alone: the geometry becomes empty under the target
    ProjectionHintVertical = 128,             // heights are converted too; else they keep their numbers, even as depths
    ProjectionHintGivenTransformation = 256,  // the one given is taken as it is, and none when none is given
};

struct IGeometry : Interface<IGeometry> {
    static constexpr GUID Id = Uuid("1B07790D-38C5-11D0-92D2-00805F7C28B0");

    virtual HRESULT GeometryType(GeometryTypeCode* type) = 0;
    virtual HRESULT Dimension(GeometryDimension* dimension) = 0;
    virtual HRESULT GetSpatialReference(ISpatialReference** reference) = 0;  // null when there is none
    virtual HRESULT PutSpatialReference(ISpatialReference* reference) = 0;   // coordinates stay as they are
    virtual HRESULT IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT SetEmpty() = 0;
    virtual HRESULT QueryEnvelope(IEnvelope* envelope) = 0;
    virtual HRESULT GetEnvelope(IEnvelope** envelope) = 0;
    // Vertices are projected, and sides stay straight between them, unless ISpatialReferenceFactory6::SetPreserveShape
    // says otherwise. Curves become several of their kind, or lines, where the target does not show them as one.
    // What the target cannot show is cut off.
    virtual HRESULT Project(ISpatialReference* target) = 0;
    virtual HRESULT SnapToSpatialReference() = 0;
    // For longitudes that cross the antimeridian: each side is taken for the shorter way round, so that 179 to -179 are
    // two degrees. Lines then go on beyond 180, polygons are cut there, and a ring round a pole holds the smaller side.
    // Call it before Simplify. To cut lines, too, call ProjectWithHint with their own reference and
    // ProjectionHintNormalize | ProjectionHintForce.
    virtual HRESULT NormalizeLongitude() = 0;
    // Brings the parts of lines, areas and envelopes together around a longitude: what lies below the opposite
    // longitude goes on beyond the rest. With 180, parts that end at 180 and begin at -180 meet.
    virtual HRESULT NormalizeLongitudeFrom(double longitude) = 0;
};

struct IGeometry2 : Interface<IGeometry2, IGeometry> {
    static constexpr GUID Id = Uuid("B79B2D7E-DBC8-11D3-9F60-00C04F6BDD7F");

    // `direction` is that of the datum transformation, if any. With a length or deviation, the geometry is densified
    // first: by angle, `maxDeviation` is in radians, and `maxSegmentLength` a length.
    virtual HRESULT ProjectWithTransformation(ISpatialReference* target, TransformDirection direction,
                                              IUnknown* transformation, VARIANT_BOOL byAngle, double maxSegmentLength,
                                              double maxDeviation) = 0;
};

struct IGeometry3 : Interface<IGeometry3, IGeometry2> {
    static constexpr GUID Id = Uuid("D034F81B-7137-40A6-90EA-D88968C33E60");

    virtual HRESULT QueryWKSEnvelope(WKSEnvelope* envelope) = 0;
    virtual HRESULT GetChangedFlag(VARIANT_BOOL* changed) = 0;
    virtual HRESULT PutChangedFlag(VARIANT_BOOL changed) = 0;
};

struct IGeometry4 : Interface<IGeometry4, IGeometry3> {
    static constexpr GUID Id = Uuid("C4C70B7A-DFBA-4892-86CD-A9100357409B");

    virtual HRESULT ProjectWithHint(ISpatialReference* target, uint32_t hint) = 0;
};

struct IGeometry5 : Interface<IGeometry5, IGeometry4> {
    static constexpr GUID Id = Uuid("134B247E-83F6-471C-9AD1-11C35312D5EF");

    virtual HRESULT ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                              VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) = 0;
    virtual HRESULT GetCentroid(IPoint** centroid) = 0;
};

struct IClone : Interface<IClone> {
    static constexpr GUID Id = Uuid("9BFF8AEB-E415-11D0-943C-080009EEBECB");

    virtual HRESULT Clone(IClone** copy) = 0;
    virtual HRESULT Assign(IClone* source) = 0;  // a source of the same kind
    // In all values that both are aware of, within the tolerances; multipatches exactly
    virtual HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) = 0;
    virtual HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) = 0;  // the very same object
};

// Attributes stay as they are. A single circular arc stays circular: densify it before x and y are scaled differently.
struct ITransform2D : Interface<ITransform2D> {
    static constexpr GUID Id = Uuid("3BE78AD0-886E-11D1-BC78-0000F875BCCE");

    virtual HRESULT Move(double dx, double dy) = 0;
    virtual HRESULT MoveVector(ILine* vector) = 0;  // from its start to its end
    // With unequal factors, circular arcs of lines and areas become elliptic. A single one stays circular.
    virtual HRESULT Scale(IPoint* origin, double sx, double sy) = 0;
    virtual HRESULT Rotate(IPoint* origin, double angle) = 0;  // radians, counter-clockwise
    virtual HRESULT Transform(TransformDirection direction, ITransformation* transformation) = 0;
};

// Every vertex needs a Z. All but the moves draw curves as lines.
struct ITransform3D : Interface<ITransform3D> {
    static constexpr GUID Id = Uuid("9414E949-FFA0-11D3-9F56-00C04F6BDF0D");

    virtual HRESULT Move3D(double dx, double dy, double dz) = 0;
    virtual HRESULT MoveVector3D(IVector3D* vector) = 0;
    virtual HRESULT Scale3D(IPoint* origin, double sx, double sy, double sz) = 0;
    virtual HRESULT RotateVector3D(IVector3D* axis, double angle) = 0;  // about the axis through (0, 0, 0)
    virtual HRESULT Transform3D(TransformDirection direction, ITransformation* transformation) = 0;
    // Coordinates in the plane through the origin with `normal`, whose x axis is `xAxis`. Points and multipatches only.
    virtual HRESULT ProjectToPlane(IPoint* origin, IVector3D* xAxis, IVector3D* normal, IGeometry** projected) = 0;
};

// Between coordinates on the globe and X, Y, Z in geocentric metres. Heights are metres too, unless a vertical system
// says otherwise.
struct ITransform3D2 : Interface<ITransform3D2> {
    static constexpr GUID Id = Uuid("4750453C-E745-47F0-9269-369B4193C0D4");

    virtual HRESULT ConvertToGeocentric() = 0;
    virtual HRESULT ConvertFromGeocentric(ISpatialReference* target) = 0;
};

// An index speeds up repeated questions about one geometry. It is built when first needed, if allowed.
struct ISpatialIndex : Interface<ISpatialIndex> {
    static constexpr GUID Id = Uuid("8C6E62CE-74FD-11D3-9F49-00C04F6BDD7F");

    virtual HRESULT PutAllowIndexing(VARIANT_BOOL allow) = 0;
    virtual HRESULT GetAllowIndexing(VARIANT_BOOL* allow) = 0;
    virtual HRESULT Invalidate() = 0;  // after changing a part behind its back
};

struct ISpatialIndex2 : Interface<ISpatialIndex2, ISpatialIndex> {
    static constexpr GUID Id = Uuid("8D7948BC-8DCA-4E81-A7D5-8C259F202BD3");

    virtual HRESULT InvalidateIfEdited() = 0;
};

// Masks are made of VertexAttributeType. A geometry may hold values without being aware of them, and be aware
// without holding any.
struct IAttributeAwareness : Interface<IAttributeAwareness> {
    static constexpr GUID Id = Uuid("81D82F5F-0A39-11D3-9F37-00C04F6BDF0D");

    virtual HRESULT GetAttributeAwareness(uint32_t* mask) = 0;  // S_FALSE when 0
    virtual HRESULT PutAttributeAwareness(uint32_t mask) = 0;
    virtual HRESULT QueryAttributesWithValues(uint32_t* mask) = 0;            // some vertex holds a value
    virtual HRESULT QueryAttributesWithValuesAtBothEnds(uint32_t* mask) = 0;  // every vertex holds one
    virtual HRESULT ClearAttributeValues(uint32_t mask) = 0;
    virtual HRESULT DropAttributeBlock() = 0;  // values and awareness of all attributes
};

struct IZAware : Interface<IZAware> {
    static constexpr GUID Id = Uuid("EFEEB8B3-DC23-11D2-9F2E-00C04F6BDF0D");

    virtual HRESULT GetZAware(VARIANT_BOOL* aware) = 0;
    virtual HRESULT PutZAware(VARIANT_BOOL aware) = 0;
    virtual HRESULT HasValidZs(VARIANT_BOOL* valid) = 0;  // no vertex lacks a value
    virtual HRESULT ClearZs() = 0;
};

struct IMAware : Interface<IMAware> {
    static constexpr GUID Id = Uuid("52C59396-D744-11D2-9F34-00C04F6BDF06");

    virtual HRESULT GetMAware(VARIANT_BOOL* aware) = 0;
    virtual HRESULT PutMAware(VARIANT_BOOL aware) = 0;
    virtual HRESULT HasValidMs(VARIANT_BOOL* valid) = 0;
    virtual HRESULT ClearMs() = 0;
};

struct IPointIDAware : Interface<IPointIDAware> {
    static constexpr GUID Id = Uuid("739A1669-E870-11D2-9F30-00C04F6BDF0D");

    virtual HRESULT GetPointIDAware(VARIANT_BOOL* aware) = 0;
    virtual HRESULT PutPointIDAware(VARIANT_BOOL aware) = 0;
    virtual HRESULT HasValidIDs(VARIANT_BOOL* valid) = 0;
    virtual HRESULT ClearIDs() = 0;
};

struct IMSnap : Interface<IMSnap> {
    static constexpr GUID Id = Uuid("3732F8B2-0F64-11D5-9FDE-00C04F6BDD7F");

    virtual HRESULT SnapMs() = 0;  // to the M resolution of the spatial reference
};

}  // namespace ZEPH
