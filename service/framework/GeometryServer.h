// The service's object: its life, the faces that a server calls, and the operations. Each group of methods names the
// file that holds it.

#pragma once

#include <string>

#include "platform/json/JsonObjects.h"
#include "runtime/Object.h"
#include "service/framework/RequestLimits.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "zeph/ClassIds.h"
#include "zeph/GeometryServer.h"
#include "zeph/JsonConverter.h"

namespace ZEPH {

class GeometryServer final : public Object<GeometryServer, IGeometryServer3, IRequestHandler2, IRESTRequestHandler,
                                           IObjectConstruct, IObjectActivate, IRequestLimits> {
public:
    static constexpr ClassInfo kClass{CLSID_GeometryServerImpl, u"GeometryServer", u"\"zeph.GeometryServer\""};

    GeometryServer();
    ~GeometryServer();

    // What requests share.
    ISpatialReferenceFactory5& Environment() const { return *environment_; }  // of the thread that made the server
    IJSONConverterGeometry2& Converter() const;
    const RequestLimits& Limits() const { return limits_; }

    // IObjectConstruct, IObjectActivate, IRequestLimits
    HRESULT Construct(IOptionSet* properties) override;
    HRESULT Activate() override;
    HRESULT Deactivate() override;
    HRESULT SetWorkLimits(double seconds, uint32_t vertices) override;
    HRESULT SetUrlPrefix(const char16_t* prefix) override;

    // IRESTRequestHandler: RestDispatcher.cpp
    HRESULT HandleRESTRequest(const char16_t* operation, SAFEARRAY* request, IJSONObject** properties,
                              VARIANT* response) override;
    HRESULT GetSchema(SAFEARRAY** schema) override;

    // IRequestHandler2: SoapDispatcher.cpp
    HRESULT HandleBinaryRequest(SAFEARRAY* request, SAFEARRAY** response) override;
    HRESULT HandleStringRequest(const char16_t* request, BSTR* response) override;
    HRESULT HandleBinaryRequest2(SAFEARRAY* request, SAFEARRAY** response, VARIANT_BOOL* isFault) override;

    // operations/Projections.cpp
    HRESULT Project(ISpatialReference* from, ISpatialReference* to, TransformDirection direction,
                    ITransformation* transformation, IEnvelope* extent, IGeometryArray* geometries,
                    IGeometryArray** projected) override;

    // operations/Lookups.cpp
    HRESULT FindSRByWKID(const char16_t* authority, int32_t code, int32_t verticalCode,
                         VARIANT_BOOL defaultXYResolution, VARIANT_BOOL defaultXYTolerance,
                         ISpatialReference** reference) override;
    HRESULT FindSRByWKT(const char16_t* text, const char16_t* verticalText, VARIANT_BOOL defaultXYResolution,
                        VARIANT_BOOL defaultXYTolerance, ISpatialReference** reference) override;
    HRESULT FindUnitsByWKID(const char16_t* authority, int32_t code, IUnit** unit) override;
    HRESULT FindUnitsByWKT(const char16_t* text, IUnit** unit) override;

    // operations/Buffers.cpp
    HRESULT Buffer(ISpatialReference* from, ISpatialReference* bufferReference, ISpatialReference* to,
                   IDoubleArray* distances, IUnit* unit, VARIANT_BOOL unionResults, IGeometryArray* geometries,
                   IGeometryArray** buffers) override;
    HRESULT BufferGeodesic(ISpatialReference* from, ISpatialReference* to, IDoubleArray* distances, double maxDeviation,
                           IUnit* unit, VARIANT_BOOL unionResults, IGeometryArray* geometries,
                           IGeometryArray** buffers) override;

    // operations/Overlays.cpp
    HRESULT Relation(ISpatialReference* reference, IGeometryArray* left, IGeometryArray* right,
                     GeometryRelation relation, const char16_t* text, IRelationResultArray** pairs) override;
    HRESULT Union(ISpatialReference* reference, IGeometryArray* geometries, IGeometry** result) override;
    HRESULT Intersect(ISpatialReference* reference, IGeometryArray* geometries, IGeometry* other,
                      IGeometryArray** results) override;
    HRESULT Difference(ISpatialReference* reference, IGeometryArray* geometries, IGeometry* other,
                       IGeometryArray** results) override;

    // operations/Measures.cpp
    HRESULT GetAreasAndLengths(ISpatialReference* reference, IPolygonArray* polygons, IDoubleArray** areas,
                               IDoubleArray** lengths) override;
    HRESULT GetAreasAndLengths2(ISpatialReference* reference, IPolygonArray* polygons, IUnit* lengthUnit,
                                IUnit* areaUnit, AreaUnitCode areaCode, IDoubleArray** areas,
                                IDoubleArray** lengths) override;
    HRESULT GetAreasAndLengthsGeodesic(ISpatialReference* reference, IPolygonArray* polygons, ILinearUnit* lengthUnit,
                                       ILinearUnit* areaUnit, AreaUnitCode areaCode, IDoubleArray** areas,
                                       IDoubleArray** lengths) override;
    HRESULT GetAreasAndLengthsPreserveShape(ISpatialReference* reference, IPolygonArray* polygons,
                                            ILinearUnit* lengthUnit, ILinearUnit* areaUnit, AreaUnitCode areaCode,
                                            IDoubleArray** areas, IDoubleArray** lengths) override;
    HRESULT GetLengths(ISpatialReference* reference, IPolylineArray* polylines, IDoubleArray** lengths) override;
    HRESULT GetLengths2(ISpatialReference* reference, IPolylineArray* polylines, IUnit* unit,
                        IDoubleArray** lengths) override;
    HRESULT GetLengthsGeodesic(ISpatialReference* reference, IPolylineArray* polylines, ILinearUnit* unit,
                               IDoubleArray** lengths) override;
    HRESULT GetLengthsPreserveShape(ISpatialReference* reference, IPolylineArray* polylines, ILinearUnit* unit,
                                    IDoubleArray** lengths) override;
    HRESULT GetLabelPoints(ISpatialReference* reference, IPolygonArray* polygons, IPointArray** points) override;

    // operations/Distances.cpp
    HRESULT GetDistance(ISpatialReference* reference, IGeometry* first, IGeometry* second, ILinearUnit* unit,
                        double* distance) override;
    HRESULT GetDistanceGeodesic(ISpatialReference* reference, IGeometry* first, IGeometry* second, ILinearUnit* unit,
                                double* distance) override;

    // operations/Vertices.cpp
    HRESULT Simplify(ISpatialReference* reference, IGeometryArray* geometries, IGeometryArray** simplified) override;
    HRESULT Densify(ISpatialReference* reference, IGeometryArray* geometries, double maxSegmentLength,
                    VARIANT_BOOL byDeviation, double parameter, IGeometryArray** densified) override;
    HRESULT DensifyGeodesic(ISpatialReference* reference, IGeometryArray* geometries, double maxSegmentLength,
                            ILinearUnit* unit, IGeometryArray** densified) override;
    HRESULT Generalize(ISpatialReference* reference, IGeometryArray* geometries, double maxDeviation, IUnit* unit,
                       IGeometryArray** results) override;

    // operations/Constructions.cpp
    HRESULT ConvexHull(ISpatialReference* reference, IGeometryArray* geometries, IGeometry** hull) override;
    HRESULT Offset(ISpatialReference* reference, IGeometryArray* geometries, double distance, ILinearUnit* unit,
                   int32_t offsetHow, double bevelRatio, IGeometryArray** results) override;

    // operations/Edits.cpp
    HRESULT Cut(ISpatialReference* reference, IGeometryArray* targets, IPolyline* cutter, IIntegerList** indexes,
                IGeometryArray** pieces) override;
    HRESULT TrimExtend(ISpatialReference* reference, IPolylineArray* polylines, IPolyline* target, int32_t extendHow,
                       IPolylineArray** results) override;
    HRESULT Reshape(ISpatialReference* reference, IGeometry* target, IPolyline* reshaper, IGeometry** result) override;
    HRESULT AutoComplete(ISpatialReference* reference, IPolygonArray* polygons, IPolylineArray* lines,
                         IPolygonArray** completed) override;

private:
    ComPtr<SpatialReferenceEnvironment> environment_;
    ComPtr<IJSONConverterGeometry2> converter_;
    ComPtr<JSONWriter> writer_;  // keeps its memory from one answer to the next
    RequestLimits limits_;
    uint32_t activations_ = 0;
};

}  // namespace ZEPH
