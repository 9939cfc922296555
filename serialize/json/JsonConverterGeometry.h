// The converter between objects and their JSON: options, and the way from each interface to the functions that read and
// write.
//
//     GeometryJson.h         geometries
//     ReferenceJson.h        spatial references, vertical coordinate systems, units
//     TransformationJson.h   datum transformations
//     GeoJson.h              GeoJSON

#pragma once

#include <vector>

#include "runtime/Object.h"
#include "serialize/json/JsonSettings.h"
#include "serialize/json/JsonSource.h"
#include "zeph/Containers.h"
#include "zeph/JsonConverter.h"

namespace ZEPH {

// Converts geometries, spatial references, transformations and units to and from JSON, with six
// interfaces sharing the state of one instance. The serializer calls WriteObject and ReadObject
// take no stream, so InitWriter or InitReader has to come before them. The geometry and GeoJSON
// methods instead get their writer, reader or JSON object as an argument. Settings and saved
// precisions belong to the instance, not to a call, so what one caller changes can affect another
// that shares the converter.
class JSONConverterGeometry final
    : public Object<JSONConverterGeometry, IJSONSerializer, IJSONDeserializer, IJSONConverterGeometry2,
                    IGeoJSONConverterGeometry, IJSONConverter, IJSONConverterGeometryImpl> {
public:
    static constexpr ClassInfo kClass = kJsonConverter;

    JSONConverterGeometry();
    ~JSONConverterGeometry();

    // IJSONSerializer, IJSONDeserializer, IJSONConverter
    HRESULT WriteObject(IUnknown* object, IOptionSet* options) override;
    HRESULT GetWriter(IJSONWriter** writer) override;
    HRESULT InitWriter(IJSONWriter* writer, IOptionSet* options) override;
    // The result is typed IUnknown whatever interfaceId asks for, so a caller needs QueryInterface
    // before using a more specific interface.
    HRESULT ReadObject(const GUID& interfaceId, IOptionSet* options, IUnknown** object) override;
    HRESULT GetReader(IJSONReader** reader) override;
    HRESULT InitReader(IJSONReader* reader, IOptionSet* options) override;
    // Fills an object the caller has already created: target is a plain pointer, not an out
    // parameter.
    HRESULT ToJSONObject(IUnknown* object, IOptionSet* options, IJSONObject* target) override;
    // Unlike ReadObject, this gets no interface ID, so the kind of object to build has to be found
    // from the JSON or the options.
    HRESULT FromJSONObject(IJSONObject* source, IOptionSet* options, IUnknown** object) override;

    // IJSONConverterGeometry2
    HRESULT WriteSpatialReference(IJSONWriter* writer, const char16_t* name, ISpatialReference* reference) override;
    // Accepts any IUnknown, so the compiler cannot catch a wrong argument here as it does in
    // WriteGeoTransformationToObject.
    HRESULT WriteTransformations(IJSONWriter* writer, const char16_t* name, IUnknown* transformation) override;
    // VARIANT_BOOL is a 16-bit integer whose true value is -1, so test the flag against
    // VARIANT_FALSE and never against 1.
    HRESULT WriteGeometry(IJSONWriter* writer, const char16_t* name, IGeometry* geometry,
                          VARIANT_BOOL skipSpatialReference) override;
    HRESULT WriteSpatialReferenceToObject(ISpatialReference* reference, IJSONObject* object) override;
    HRESULT WriteGeoTransformationToObject(IGeoTransformation* transformation, IJSONObject* object) override;
    HRESULT WriteEnvelopeToObject(IEnvelope* envelope, VARIANT_BOOL skipSpatialReference, IJSONObject* object) override;
    HRESULT WriteGeometryToObject(IGeometry* geometry, VARIANT_BOOL skipSpatialReference, IJSONObject* object) override;
    HRESULT ReadSpatialReference(IJSONReader* reader, ISpatialReference** reference) override;
    HRESULT ReadGeoTransformation(IJSONReader* reader, IGeoTransformation** transformation) override;
    // The caller supplies type, hasZ and hasM because coordinates alone can be ambiguous: in [1,
    // 2, 3] the 3 could be either Z or M.
    HRESULT ReadGeometry(IJSONReader* reader, GeometryTypeCode type, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                         IGeometry** geometry) override;
    HRESULT ReadPoint(IJSONReader* reader, IPoint** point) override;
    HRESULT ReadMultipoint(IJSONReader* reader, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                           IMultipoint** multipoint) override;
    HRESULT ReadPolygon(IJSONReader* reader, VARIANT_BOOL hasZ, VARIANT_BOOL hasM, IPolygon** polygon) override;
    HRESULT ReadPolyline(IJSONReader* reader, VARIANT_BOOL hasZ, VARIANT_BOOL hasM, IPolyline** polyline) override;
    HRESULT ReadEnvelope(IJSONReader* reader, IEnvelope** envelope) override;
    HRESULT ReadGeometryFromObject(IJSONObject* object, GeometryTypeCode type, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                   IGeometry** geometry) override;
    HRESULT ReadEnvelopeFromObject(IJSONObject* object, IEnvelope** envelope) override;
    HRESULT ReadSpatialReferenceFromObject(IJSONObject* object, ISpatialReference** reference) override;
    HRESULT ReadGeoTransformationFromObject(IJSONObject* object, IGeoTransformation** transformation) override;
    HRESULT ReadPointFromObject(IJSONObject* object, IPoint** point) override;
    HRESULT ReadMultipointFromObject(IJSONObject* object, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                     IMultipoint** multipoint) override;
    HRESULT ReadPolygonFromObject(IJSONObject* object, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                  IPolygon** polygon) override;
    HRESULT ReadPolylineFromObject(IJSONObject* object, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                   IPolyline** polyline) override;
    HRESULT WriteUnitToObject(IUnit* unit, IJSONObject* object) override;
    HRESULT ReadUnitFromObject(IJSONObject* object, IUnit** unit) override;
    HRESULT ReadUnit(IJSONReader* reader, IUnit** unit) override;
    HRESULT WriteUnit(IJSONWriter* writer, const char16_t* name, IUnit* unit) override;

    // IGeoJSONConverterGeometry
    HRESULT GeoJSONToGeometry(IJSONReader* reader, uint32_t importFlags, GeometryTypeCode type,
                              IGeometry** geometry) override;
    // GeoJSON calls take their flags as a bit mask on each call, not through an IOptionSet.
    HRESULT GeometryToGeoJSON(IJSONWriter* writer, const char16_t* name, uint32_t exportFlags,
                              IGeometry* geometry) override;
    HRESULT GeoJSONToSpatialReference(IJSONReader* reader, uint32_t importFlags,
                                      ISpatialReference** reference) override;
    HRESULT SpatialReferenceToGeoJSON(IJSONWriter* writer, const char16_t* name, uint32_t exportFlags,
                                      ISpatialReference* reference) override;

    // IJSONConverterGeometryImpl
    HRESULT PushGeometryPrecision() override;
    // Push and Pop carry no number, so a temporary precision takes three calls in order: push,
    // put, then pop once the writing is done.
    HRESULT PutGeometryPrecision(int32_t precision) override;
    // Pair each push with one pop, on failure paths too, because the precision state outlives the
    // call that changed it.
    HRESULT PopGeometryPrecision() override;
    HRESULT WriteTransformationToObject(ITransformation* transformation, IJSONObject* object) override;
    HRESULT ReadTransformationFromObject(IJSONObject* object, ITransformation** transformation) override;
    HRESULT WriteVerticalCoordinateSystemToObject(IVerticalCoordinateSystem* system, IJSONObject* object) override;
    HRESULT ReadVerticalCoordinateSystemFromObject(IJSONObject* object, IVerticalCoordinateSystem** system) override;
    // Only M is a question here, since a multipatch is a three-dimensional surface and has Z by
    // nature.
    HRESULT ReadMultiPatchFromObject(IJSONObject* object, VARIANT_BOOL hasM, IMultiPatch** multipatch) override;

private:
    // Returns a C++ bool, whereas the geometry methods take VARIANT_BOOL; converting true directly
    // gives 1, not VARIANT_TRUE.
    bool SkipsReference(IOptionSet* options) const;

    // The smart pointers hold a COM reference, so a stored writer or reader stays alive until it
    // is replaced or the converter is destroyed.
    ComPtr<IJSONWriter> writer_;
    ComPtr<IJSONReader> reader_;
    JsonSettings settings_;
    // A list and not a single value, so that pushes can nest: with 6 saved and then 3, the 3 has
    // to come off first.
    std::vector<int32_t> savedPrecisions_;
};

}  // namespace ZEPH
