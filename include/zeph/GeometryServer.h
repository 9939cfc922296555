// The geometry service: one object that answers requests in JSON (REST) and XML (SOAP), and the same operations as
// methods.
//
//     auto server = CreateObject<IGeometryServer3>(CLSID_GeometryServerImpl);
//     Query<IObjectConstruct>(server)->Construct(CreateObject<IOptionSet>(CLSID_OptionSet).Get());
//     Query<IObjectActivate>(server)->Activate();
//
// An object belongs to the thread that made it, and answers one request at a time. It must be active: otherwise
// projections between datums take no default transformation. Until Deactivate, all others of the thread take them too.
// What it tells whoever runs it goes to standard error.

#pragma once

#include "zeph/Collections.h"
#include "zeph/Geometry.h"

namespace ZEPH {

struct IDoubleArray;
struct IGeometryArray;
struct IIntegerList;
struct IJSONObject;
struct ILinearUnit;
struct IOptionSet;
struct IPointArray;
struct IPolygonArray;
struct IPolyline;
struct IPolylineArray;
struct IRelationResultArray;
struct ITransformation;
struct IUnit;
struct SAFEARRAY;
struct VARIANT;

// Operations. All geometries of a call are taken in the spatial reference given, whatever they carry, and mostly keep
// it; results carry none. For coordinates without a reference, pass an UnknownCoordinateSystem constructed from their
// envelope. A null unit stands for that of the spatial reference.

enum class AreaUnitCode : int32_t {
    None,
    SquareInches,
    SquareFeet,
    SquareYards,
    Acres,
    SquareMiles,
    SquareMillimeters,
    SquareCentimeters,
    SquareDecimeters,
    SquareMeters,
    Ares,
    Hectares,
    SquareKilometers,
};

struct IGeometryServer : Interface<IGeometryServer> {
    static constexpr GUID Id = Uuid("CB6DB57F-CA37-485D-B0A5-0931FA62AB84");

    // Without a transformation, the default one for the datums; `extent`, which may be null, helps to choose it.
    // `direction` is that of a transformation that is given.
    virtual HRESULT Project(ISpatialReference* from, ISpatialReference* to, TransformDirection direction,
                            ITransformation* transformation, IEnvelope* extent, IGeometryArray* geometries,
                            IGeometryArray** projected) = 0;
    // All polygons of the first distance, then all of the second. They are made in `bufferReference`, without one in
    // `to`, and without either in `from`; a null unit is that one's.
    virtual HRESULT Buffer(ISpatialReference* from, ISpatialReference* bufferReference, ISpatialReference* to,
                           IDoubleArray* distances, IUnit* unit, VARIANT_BOOL unionResults, IGeometryArray* geometries,
                           IGeometryArray** buffers) = 0;
    // The text counts for GeometryRelation::Relation only.
    virtual HRESULT Relation(ISpatialReference* reference, IGeometryArray* left, IGeometryArray* right,
                             GeometryRelation relation, const char16_t* text, IRelationResultArray** pairs) = 0;
    virtual HRESULT Simplify(ISpatialReference* reference, IGeometryArray* geometries, IGeometryArray** simplified) = 0;
    // The parameter is the largest deviation, or without `byDeviation` the largest angle in radians.
    virtual HRESULT Densify(ISpatialReference* reference, IGeometryArray* geometries, double maxSegmentLength,
                            VARIANT_BOOL byDeviation, double parameter, IGeometryArray** densified) = 0;

    // Each flag asks for a default instead of the value that the definition brings. A vertical code below 0 is none.
    virtual HRESULT FindSRByWKID(const char16_t* authority, int32_t code, int32_t verticalCode,
                                 VARIANT_BOOL defaultXYResolution, VARIANT_BOOL defaultXYTolerance,
                                 ISpatialReference** reference) = 0;
    virtual HRESULT FindSRByWKT(const char16_t* text, const char16_t* verticalText, VARIANT_BOOL defaultXYResolution,
                                VARIANT_BOOL defaultXYTolerance, ISpatialReference** reference) = 0;
    virtual HRESULT FindUnitsByWKID(const char16_t* authority, int32_t code, IUnit** unit) = 0;
    virtual HRESULT FindUnitsByWKT(const char16_t* text, IUnit** unit) = 0;  // of length

    virtual HRESULT GetAreasAndLengths(ISpatialReference* reference, IPolygonArray* polygons, IDoubleArray** areas,
                                       IDoubleArray** lengths) = 0;
    virtual HRESULT GetLengths(ISpatialReference* reference, IPolylineArray* polylines, IDoubleArray** lengths) = 0;
    virtual HRESULT GetLabelPoints(ISpatialReference* reference, IPolygonArray* polygons, IPointArray** points) = 0;
};

// Areas are in squares of the area unit, or without one in the unit of the code.
struct IGeometryServer2 : Interface<IGeometryServer2, IGeometryServer> {
    static constexpr GUID Id = Uuid("F3B51E61-2B28-4033-9615-D93A76171A85");

    virtual HRESULT GetAreasAndLengths2(ISpatialReference* reference, IPolygonArray* polygons, IUnit* lengthUnit,
                                        IUnit* areaUnit, AreaUnitCode areaCode, IDoubleArray** areas,
                                        IDoubleArray** lengths) = 0;
    virtual HRESULT GetLengths2(ISpatialReference* reference, IPolylineArray* polylines, IUnit* unit,
                                IDoubleArray** lengths) = 0;
    virtual HRESULT DensifyGeodesic(ISpatialReference* reference, IGeometryArray* geometries, double maxSegmentLength,
                                    ILinearUnit* unit, IGeometryArray** densified) = 0;
    virtual HRESULT GetLengthsGeodesic(ISpatialReference* reference, IPolylineArray* polylines, ILinearUnit* unit,
                                       IDoubleArray** lengths) = 0;
    virtual HRESULT GetDistance(ISpatialReference* reference, IGeometry* first, IGeometry* second, ILinearUnit* unit,
                                double* distance) = 0;
    virtual HRESULT Union(ISpatialReference* reference, IGeometryArray* geometries, IGeometry** result) = 0;
    virtual HRESULT Intersect(ISpatialReference* reference, IGeometryArray* geometries, IGeometry* other,
                              IGeometryArray** results) = 0;
    virtual HRESULT Difference(ISpatialReference* reference, IGeometryArray* geometries, IGeometry* other,
                               IGeometryArray** results) = 0;
    // For each piece, `indexes` holds the index of its target. Lines that cross themselves need
    // IPolyline::SimplifyNonPlanar first, here and in TrimExtend.
    virtual HRESULT Cut(ISpatialReference* reference, IGeometryArray* targets, IPolyline* cutter,
                        IIntegerList** indexes, IGeometryArray** pieces) = 0;
    // What lies left of the target stays. Polylines that end there, or have nothing there, are extended to it.
    // `extendHow`: see ExtendHow. What cannot be extended to it comes out empty.
    virtual HRESULT TrimExtend(ISpatialReference* reference, IPolylineArray* polylines, IPolyline* target,
                               int32_t extendHow, IPolylineArray** results) = 0;
    // Positive distances lie to the right. `offsetHow`: see OffsetHow; 1 is added to simplify the results.
    virtual HRESULT Offset(ISpatialReference* reference, IGeometryArray* geometries, double distance, ILinearUnit* unit,
                           int32_t offsetHow, double bevelRatio, IGeometryArray** results) = 0;  // without heights
    // A deviation of 0 or less stands for 10,000 times the XY tolerance.
    virtual HRESULT Generalize(ISpatialReference* reference, IGeometryArray* geometries, double maxDeviation,
                               IUnit* unit, IGeometryArray** results) = 0;
    virtual HRESULT Reshape(ISpatialReference* reference, IGeometry* target, IPolyline* reshaper,
                            IGeometry** result) = 0;  // empty when the line does not reshape it
    virtual HRESULT ConvexHull(ISpatialReference* reference, IGeometryArray* geometries, IGeometry** hull) = 0;
    virtual HRESULT AutoComplete(ISpatialReference* reference, IPolygonArray* polygons, IPolylineArray* lines,
                                 IPolygonArray** completed) = 0;
};

// On the spheroid. Without a unit, metres for a geographic system and the map's unit for a projected one.
struct IGeometryServer3 : Interface<IGeometryServer3, IGeometryServer2> {
    static constexpr GUID Id = Uuid("710B159C-A771-4BC7-BDD7-8779CCFE3821");

    // Sides are geodesics.
    virtual HRESULT GetDistanceGeodesic(ISpatialReference* reference, IGeometry* first, IGeometry* second,
                                        ILinearUnit* unit, double* distance) = 0;
    // A deviation that is not positive leaves the choice to the library. Geographic systems need a unit.
    virtual HRESULT BufferGeodesic(ISpatialReference* from, ISpatialReference* to, IDoubleArray* distances,
                                   double maxDeviation, IUnit* unit, VARIANT_BOOL unionResults,
                                   IGeometryArray* geometries, IGeometryArray** buffers) = 0;
    virtual HRESULT GetAreasAndLengthsGeodesic(ISpatialReference* reference, IPolygonArray* polygons,
                                               ILinearUnit* lengthUnit, ILinearUnit* areaUnit, AreaUnitCode areaCode,
                                               IDoubleArray** areas, IDoubleArray** lengths) = 0;
    // Of the shapes as the map shows them: their lines are straight there, and not geodesics.
    virtual HRESULT GetAreasAndLengthsPreserveShape(ISpatialReference* reference, IPolygonArray* polygons,
                                                    ILinearUnit* lengthUnit, ILinearUnit* areaUnit,
                                                    AreaUnitCode areaCode, IDoubleArray** areas,
                                                    IDoubleArray** lengths) = 0;
    virtual HRESULT GetLengthsPreserveShape(ISpatialReference* reference, IPolylineArray* polylines, ILinearUnit* unit,
                                            IDoubleArray** lengths) = 0;
};

// Life: made, constructed once, then active for any number of periods.

struct IObjectConstruct : Interface<IObjectConstruct> {
    static constexpr GUID Id = Uuid("30FA4757-A2F3-4D11-B944-059AAD5C3991");

    virtual HRESULT Construct(IOptionSet* properties) = 0;  // required, but no property is read
};

struct IObjectActivate : Interface<IObjectActivate> {
    static constexpr GUID Id = Uuid("E3B78022-143E-4E61-9099-ED319EC061E7");

    virtual HRESULT Activate() = 0;
    virtual HRESULT Deactivate() = 0;
};

// What a server allows each request.
struct IRequestLimits : Interface<IRequestLimits> {
    static constexpr GUID Id = NameUuid("IRequestLimits");

    // Time, and vertices: of the input, of the crossings of its lines, and of the result.
    virtual HRESULT SetWorkLimits(double seconds, uint32_t vertices) = 0;
    // Below which http and https addresses "url" members may fetch geometries; null, as at first: none.
    virtual HRESULT SetUrlPrefix(const char16_t* prefix) = 0;
};

// Requests as a server passes them on. Texts are UTF-8, in arrays of VT_UI1.

struct IRequestHandler : Interface<IRequestHandler> {
    static constexpr GUID Id = Uuid("46A0E2EA-3B64-4A46-BD78-88A1660F35BB");

    // A SOAP envelope, answered by another one, which tells of failures too.
    virtual HRESULT HandleBinaryRequest(SAFEARRAY* request, SAFEARRAY** response) = 0;
    virtual HRESULT HandleStringRequest(const char16_t* request, BSTR* response) = 0;
};

struct IRequestHandler2 : Interface<IRequestHandler2, IRequestHandler> {
    static constexpr GUID Id = Uuid("8319E7D0-8AD1-48ED-AA99-03F9D0C93BA8");

    virtual HRESULT HandleBinaryRequest2(SAFEARRAY* request, SAFEARRAY** response, VARIANT_BOOL* isFault) = 0;
};

struct IRESTRequestHandler : Interface<IRESTRequestHandler> {
    static constexpr GUID Id = Uuid("9D66A418-D54A-48ED-88BD-043A25FA9C83");

    // `operation` is a name such as "project", or empty for the service itself, which is answered by a JSON object and
    // not by text. Failures are answered in words: {"error": ...}. The properties hold "Content-Type", and for a
    // failure "Status", its HTTP status.
    virtual HRESULT HandleRESTRequest(const char16_t* operation, SAFEARRAY* request, IJSONObject** properties,
                                      VARIANT* response) = 0;
    // As JSON: what the service is, and its operations with the names of their parameters.
    virtual HRESULT GetSchema(SAFEARRAY** schema) = 0;
};

}  // namespace ZEPH
