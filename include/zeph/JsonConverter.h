// Geometries, spatial references and datum transformations as JSON and as GeoJSON.
//
//     auto reader = CreateObject<IJSONReader>(CLSID_JSONReader);
//     reader->SetText(u"{\"x\":13.4,\"y\":52.5,\"spatialReference\":{\"wkid\":4326}}");
//     auto converter = CreateObject<IJSONConverterGeometry2>(CLSID_JSONConverterGeometry);
//     ComPtr<IGeometry> berlin;
//     converter->ReadGeometry(reader.Get(), kAnyGeometryType, VARIANT_FALSE, VARIANT_FALSE, berlin.Receive());
//
// Readers, writers and objects are those of zeph/Json.h. A null name writes an item of an array or the outermost value.
// A failure leaves the writer as it was. Text that is no such object fails with GEOMETRY_E_JSON_SYNTAX. Vertex IDs are
// not written. One converter serves one caller at a time.

#pragma once

#include "zeph/Geometry.h"
#include "zeph/Json.h"

namespace ZEPH {

struct IGeoTransformation;
struct IMultiPatch;
struct IMultipoint;
struct IOptionSet;
struct IPolygon;
struct IPolyline;
struct ITransformation;
struct IUnit;
struct IVerticalCoordinateSystem;

// The type of a geometry to read, when its members are to tell it.
inline constexpr GeometryTypeCode kAnyGeometryType{7};

// Reading and writing go by options, which hold until the next Init:
//
//     written   "SkipSpatialRef", "returnGeometryZ", "returnGeometryM", "writeCurves" (else curves are refused),
//               "GeometryPrecision" (digits after the point), "writeSpatialRefParams" (grids and tolerances, which
//               measures in kilometres need), "writeDeltaEncoded104" and "deltaTransformation2D" (whole numbers, each
//               the step from the one before)
//     read      "readDeltaEncoded104" and "deltaTransformation2D", the inverse of the writer's
//
// Of multipatches, whose textures otherwise stand in the text:
//
//     written   "StripMaterials"; "EncodingMaterialFolder", which gets JPEG textures as files, and "ServerURL", the
//               address below which it is served: each needs the other
//     read      "SkipTextures"; "DecodingMaterialFolder", where such files are looked for; "DownloadTexturesFromURL":
//               what is not there comes from the address that the text names, be it of the web or of a file
struct IJSONSerializer : Interface<IJSONSerializer> {
    static constexpr GUID Id = Uuid("AB718CDF-0C06-4D18-9AA4-A6C54B2BC28C");

    // A geometry or a spatial reference. Options of this call alone: "PropName", the member's name; "SkipSpatialRef".
    virtual HRESULT WriteObject(IUnknown* object, IOptionSet* options) = 0;
    virtual HRESULT GetWriter(IJSONWriter** writer) = 0;
    virtual HRESULT InitWriter(IJSONWriter* writer, IOptionSet* options) = 0;
};

struct IJSONDeserializer : Interface<IJSONDeserializer> {
    static constexpr GUID Id = Uuid("1E6DC0EB-5C8A-4401-A8AF-BB5602DDFB7E");

    // The ID of IPoint, IMultipoint, IPolyline, IPolygon, IEnvelope, ISpatialReference or IGeoTransformation says what
    // to read. Options of this call alone: "HasZs" and "HasMs", where the text does not say so.
    virtual HRESULT ReadObject(const GUID& interfaceId, IOptionSet* options, IUnknown** object) = 0;
    virtual HRESULT GetReader(IJSONReader** reader) = 0;
    virtual HRESULT InitReader(IJSONReader* reader, IOptionSet* options) = 0;
};

// Whole objects to and from documents. Geometries, spatial references, geographic transformations and linear units.
// Envelopes lose their heights and measures here, and in WriteEnvelopeToObject.
struct IJSONConverter : Interface<IJSONConverter> {
    static constexpr GUID Id = Uuid("833CCFBB-E9A9-5C92-83FA-BBD1FFAA0481");

    virtual HRESULT ToJSONObject(IUnknown* object, IOptionSet* options, IJSONObject* target) = 0;
    virtual HRESULT FromJSONObject(IJSONObject* source, IOptionSet* options, IUnknown** object) = 0;
};

struct IJSONConverterGeometry : Interface<IJSONConverterGeometry> {
    static constexpr GUID Id = Uuid("7CC69669-7023-4DD6-9CDC-3A75325673D7");

    virtual HRESULT WriteSpatialReference(IJSONWriter* writer, const char16_t* name, ISpatialReference* reference) = 0;
    virtual HRESULT WriteTransformations(IJSONWriter* writer, const char16_t* name, IUnknown* transformation) = 0;
    virtual HRESULT WriteGeometry(IJSONWriter* writer, const char16_t* name, IGeometry* geometry,
                                  VARIANT_BOOL skipSpatialReference) = 0;
    virtual HRESULT WriteSpatialReferenceToObject(ISpatialReference* reference, IJSONObject* object) = 0;
    virtual HRESULT WriteGeoTransformationToObject(IGeoTransformation* transformation, IJSONObject* object) = 0;
    virtual HRESULT WriteEnvelopeToObject(IEnvelope* envelope, VARIANT_BOOL skipSpatialReference,
                                          IJSONObject* object) = 0;
    virtual HRESULT WriteGeometryToObject(IGeometry* geometry, VARIANT_BOOL skipSpatialReference,
                                          IJSONObject* object) = 0;

    // A spatial reference is an object, the bare code, or null, which gives none.
    virtual HRESULT ReadSpatialReference(IJSONReader* reader, ISpatialReference** reference) = 0;
    virtual HRESULT ReadGeoTransformation(IJSONReader* reader, IGeoTransformation** transformation) = 0;
    // `hasZ` and `hasM` count where the text does not say whether the geometry is aware of them.
    virtual HRESULT ReadGeometry(IJSONReader* reader, GeometryTypeCode type, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                 IGeometry** geometry) = 0;
    virtual HRESULT ReadPoint(IJSONReader* reader, IPoint** point) = 0;
    virtual HRESULT ReadMultipoint(IJSONReader* reader, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                   IMultipoint** multipoint) = 0;
    virtual HRESULT ReadPolygon(IJSONReader* reader, VARIANT_BOOL hasZ, VARIANT_BOOL hasM, IPolygon** polygon) = 0;
    virtual HRESULT ReadPolyline(IJSONReader* reader, VARIANT_BOOL hasZ, VARIANT_BOOL hasM, IPolyline** polyline) = 0;
    virtual HRESULT ReadEnvelope(IJSONReader* reader, IEnvelope** envelope) = 0;

    virtual HRESULT ReadGeometryFromObject(IJSONObject* object, GeometryTypeCode type, VARIANT_BOOL hasZ,
                                           VARIANT_BOOL hasM, IGeometry** geometry) = 0;
    virtual HRESULT ReadEnvelopeFromObject(IJSONObject* object, IEnvelope** envelope) = 0;
    virtual HRESULT ReadSpatialReferenceFromObject(IJSONObject* object, ISpatialReference** reference) = 0;
    virtual HRESULT ReadGeoTransformationFromObject(IJSONObject* object, IGeoTransformation** transformation) = 0;
    virtual HRESULT ReadPointFromObject(IJSONObject* object, IPoint** point) = 0;
    virtual HRESULT ReadMultipointFromObject(IJSONObject* object, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                             IMultipoint** multipoint) = 0;
    virtual HRESULT ReadPolygonFromObject(IJSONObject* object, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                          IPolygon** polygon) = 0;
    virtual HRESULT ReadPolylineFromObject(IJSONObject* object, VARIANT_BOOL hasZ, VARIANT_BOOL hasM,
                                           IPolyline** polyline) = 0;
};

struct IJSONConverterGeometry2 : Interface<IJSONConverterGeometry2, IJSONConverterGeometry> {
    static constexpr GUID Id = Uuid("E6C27902-1FA5-5027-8B00-BF55C311D09C");

    virtual HRESULT WriteUnitToObject(IUnit* unit, IJSONObject* object) = 0;
    virtual HRESULT ReadUnitFromObject(IJSONObject* object, IUnit** unit) = 0;
    virtual HRESULT ReadUnit(IJSONReader* reader, IUnit** unit) = 0;  // null for a code that names no unit
    virtual HRESULT WriteUnit(IJSONWriter* writer, const char16_t* name, IUnit* unit) = 0;
};

// GeoJSON geometries, with the "crs" member of the older GeoJSON where they have a spatial reference. Without one,
// coordinates are read as longitude and latitude on WGS 84, and written as they are. Features are left to the caller.
// Exterior rings are written counter-clockwise, as GeoJSON has them, and come in clockwise, as everywhere in the
// library. Curves are refused: Densify makes lines of them. Measures are left out. The flags: 0.
struct IGeoJSONConverterGeometry : Interface<IGeoJSONConverterGeometry> {
    static constexpr GUID Id = Uuid("3A3ADEC3-6FE6-4DFA-926F-47EE8CCA0365");

    virtual HRESULT GeoJSONToGeometry(IJSONReader* reader, uint32_t importFlags, GeometryTypeCode type,
                                      IGeometry** geometry) = 0;
    virtual HRESULT GeometryToGeoJSON(IJSONWriter* writer, const char16_t* name, uint32_t exportFlags,
                                      IGeometry* geometry) = 0;
    virtual HRESULT GeoJSONToSpatialReference(IJSONReader* reader, uint32_t importFlags,
                                              ISpatialReference** reference) = 0;  // null when there is none
    virtual HRESULT SpatialReferenceToGeoJSON(IJSONWriter* writer, const char16_t* name, uint32_t exportFlags,
                                              ISpatialReference* reference) = 0;
};

// For the library's own classes.
struct IJSONConverterGeometryImpl : Interface<IJSONConverterGeometryImpl> {
    static constexpr GUID Id = Uuid("145548BC-C745-5F3B-B699-662287F7D7E9");

    virtual HRESULT PushGeometryPrecision() = 0;
    virtual HRESULT PutGeometryPrecision(int32_t precision) = 0;
    virtual HRESULT PopGeometryPrecision() = 0;
    // Of any kind: single, a list, or a chain that carries heights.
    virtual HRESULT WriteTransformationToObject(ITransformation* transformation, IJSONObject* object) = 0;
    virtual HRESULT ReadTransformationFromObject(IJSONObject* object, ITransformation** transformation) = 0;
    virtual HRESULT WriteVerticalCoordinateSystemToObject(IVerticalCoordinateSystem* system, IJSONObject* object) = 0;
    virtual HRESULT ReadVerticalCoordinateSystemFromObject(IJSONObject* object, IVerticalCoordinateSystem** system) = 0;
    virtual HRESULT ReadMultiPatchFromObject(IJSONObject* object, VARIANT_BOOL hasM, IMultiPatch** multipatch) = 0;
};

}  // namespace ZEPH
