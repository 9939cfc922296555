// The spatial reference environment, one per thread: it makes coordinate systems and their parts by registry code, name
// or text, finds datum transformations, and keeps what the thread's projections go by.

#pragma once

#include "zeph/Containers.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/DatumTransformations.h"

namespace ZEPH {

// By code. A code that names nothing of the kind gives E_INVALIDARG. The lists hold all that the registry knows, as
// objects that answer the interfaces of their kind.
//
// On Krovak's map the false easting counts to the west, and Miller's is drawn on a sphere of the equator's radius.
struct ISpatialReferenceFactory : Interface<ISpatialReferenceFactory> {
    static constexpr GUID Id = Uuid("6CD10B60-C4F6-11D1-BC92-0000F875BCCE");

    // From WKT, the text of a projection file, or such a file. Null with S_OK: it defines heights only.
    virtual HRESULT CreateSpatialReferenceFromText(const char16_t* text, ISpatialReference** reference) = 0;
    virtual HRESULT CreateSpatialReferenceFromPrjText(const char16_t* text, ISpatialReference** reference) = 0;
    virtual HRESULT CreateSpatialReferenceFromPrjFile(const char16_t* path, ISpatialReference** reference) = 0;
    virtual HRESULT ExportToPrjFile(const char16_t* path, ISpatialReference* reference) = 0;

    virtual HRESULT CreateUnit(int32_t code, IUnit** unit) = 0;
    virtual HRESULT CreateSpheroid(int32_t code, ISpheroid** spheroid) = 0;
    virtual HRESULT CreateDatum(int32_t code, IDatum** datum) = 0;
    virtual HRESULT CreatePrimeMeridian(int32_t code, IPrimeMeridian** primeMeridian) = 0;
    virtual HRESULT CreateProjection(int32_t code, IProjection** projection) = 0;
    virtual HRESULT CreateParameter(int32_t code, IParameter** parameter) = 0;
    virtual HRESULT CreateProjectedCoordinateSystem(int32_t code, IProjectedCoordinateSystem** system) = 0;
    virtual HRESULT CreateGeographicCoordinateSystem(int32_t code, IGeographicCoordinateSystem** system) = 0;
    virtual HRESULT CreateGeoTransformation(int32_t code, ITransformation** transformation) = 0;

    virtual HRESULT CreatePredefinedProjections(IObjectSet** projections) = 0;
    virtual HRESULT CreatePredefinedLinearUnits(IObjectSet** units) = 0;
    virtual HRESULT CreatePredefinedDatums(IObjectSet** datums) = 0;
    virtual HRESULT CreatePredefinedAngularUnits(IObjectSet** units) = 0;
    virtual HRESULT CreatePredefinedPrimeMeridians(IObjectSet** primeMeridians) = 0;
    virtual HRESULT CreatePredefinedSpheroids(IObjectSet** spheroids) = 0;
    virtual HRESULT CreatePredefinedGeoTransformations(IObjectSet** transformations) = 0;  // and the user's own
};

struct ISpatialReferenceFactory2 : Interface<ISpatialReferenceFactory2, ISpatialReferenceFactory> {
    static constexpr GUID Id = Uuid("1F050200-DA7F-11D3-9F60-00C04F6BDD7F");

    virtual HRESULT CreateSpatialReference(int32_t code, ISpatialReference** reference) = 0;  // of either kind
    virtual HRESULT GetOperationSet(IGeoTransformationOperationSet** operations) = 0;         // the thread's own
    virtual HRESULT GetCachedGeoTransformations(IObjectSet** transformations) = 0;            // the list, made once
};

struct ISpatialReferenceFactory3 : Interface<ISpatialReferenceFactory3, ISpatialReferenceFactory2> {
    static constexpr GUID Id = Uuid("59025A77-2CF9-4EF6-992A-1EA18F0012F0");

    virtual HRESULT CreateVerticalCoordinateSystem(int32_t code, IVerticalCoordinateSystem** system) = 0;
    virtual HRESULT CreateVerticalDatum(int32_t code, IVerticalDatum** datum) = 0;
    virtual HRESULT CreatePredefinedVerticalDatums(IObjectSet** datums) = 0;
    virtual HRESULT CreatePredefinedVerticalCoordinateSystems(IObjectSet** systems) = 0;
    virtual HRESULT CreateVerticalCoordinateSystemFromText(const char16_t* text,
                                                           IVerticalCoordinateSystem** system) = 0;

    // As in the first interface, and systems of heights too.
    virtual HRESULT CreateSpatialReferenceInfoFromText(const char16_t* text, ISpatialReferenceInfo** reference) = 0;
    virtual HRESULT CreateSpatialReferenceInfoFromPrjText(const char16_t* text, ISpatialReferenceInfo** reference) = 0;
    virtual HRESULT CreateSpatialReferenceInfoFromPrjFile(const char16_t* path, ISpatialReferenceInfo** reference) = 0;
    virtual HRESULT ExportSpatialReferenceToPrjFile(const char16_t* path, IUnknown* reference) = 0;

    // A copy over a finer grid that still holds every old position. A doubler of n divides the resolution by 2^n; -1
    // and -2 take the finest that the domain allows, -1 the domain of the default resolution.
    virtual HRESULT ConstructHighPrecisionSpatialReference(ISpatialReference* reference, int32_t xyDoubler,
                                                           int32_t zDoubler, int32_t mDoubler,
                                                           ISpatialReference** highPrecision) = 0;
    // Without `keepPrecision`, a large extent makes steps that the old tolerance may be too small for.
    virtual HRESULT ConstructLowPrecisionSpatialReference(VARIANT_BOOL keepPrecision, ISpatialReference* reference,
                                                          IEnvelope* extent, ISpatialReference** lowPrecision) = 0;
};

// What the registry lists by name, as a mask.
enum CoordinateSystemKind : uint32_t {
    CoordinateSystemGeographic = 1,
    CoordinateSystemProjected = 2,
    CoordinateSystemVertical = 8,
};

struct ISpatialReferenceFactory4 : Interface<ISpatialReferenceFactory4, ISpatialReferenceFactory3> {
    static constexpr GUID Id = Uuid("D383F512-5377-4DD6-8FCD-5BF05203577D");

    // Those whose region or name holds the text, by name or by "region/name". Names are written as GetName does:
    // "WGS_84".
    virtual HRESULT SearchPredefinedSpatialReferences(uint32_t kinds, const char16_t* text, VARIANT_BOOL fullPathKeys,
                                                      VARIANT_BOOL withObjects, IOptionSet** found) = 0;
    virtual HRESULT CreatePredefinedByName(const char16_t* name, uint32_t kinds, ISpatialReferenceInfo** reference) = 0;
};

struct ISpatialReferenceFactory5 : Interface<ISpatialReferenceFactory5, ISpatialReferenceFactory4> {
    static constexpr GUID Id = Uuid("68D7AFCE-9129-4569-ACF6-32C7A8DA077F");

    // Whether projections of this thread that name no transformation take the default one. Off at first: then there is
    // no datum shift. Each thread has an environment of its own, and needs the call too.
    virtual HRESULT GetUseDefaultTransformations(VARIANT_BOOL* useDefaults) = 0;
    virtual HRESULT SetUseDefaultTransformations(VARIANT_BOOL useDefaults) = 0;

    // The transformation that the program has set for the two systems, else the default one. S_FALSE: there is none.
    virtual HRESULT GetGeoTransformationBetween(VARIANT_BOOL vertical, ISpatialReference* from, ISpatialReference* to,
                                                IUnknown* reserved, ITransformation** transformation,
                                                TransformDirection* direction) = 0;
    virtual HRESULT GetOperationSetCopy(IGeoTransformationOperationSet** operations) = 0;
    virtual HRESULT SetOperationSetCopy(IGeoTransformationOperationSet* operations) = 0;
};

struct ISpatialReferenceFactory6 : Interface<ISpatialReferenceFactory6, ISpatialReferenceFactory5> {
    static constexpr GUID Id = Uuid("049CA1D5-CEE1-4C4D-B718-B465AA3A08F3");

    // All that could apply, the best first. Without an extent the default one leads; a maximum below 0 is none.
    virtual HRESULT GetCandidateTransformations(VARIANT_BOOL vertical, ISpatialReference* from, ISpatialReference* to,
                                                IGeometry* extent, int32_t maxCount,
                                                IObjectArray** transformations) = 0;

    // Whether polylines and polygons get new vertices where the projection bends them. The angle is in degrees, the
    // deviation in units of the target; 0 is the default.
    virtual HRESULT GetPreserveShape(VARIANT_BOOL* preserveShape) = 0;
    virtual HRESULT SetPreserveShape(VARIANT_BOOL preserveShape) = 0;
    virtual HRESULT SetPreserveShapeParameters(VARIANT_BOOL preserveShape, double minSegmentAngle,
                                               double maxDeviation) = 0;
};

// The definitions that objects share, as the library itself passes them on.
struct ISpatialReferenceSingletonManager : Interface<ISpatialReferenceSingletonManager> {
    static constexpr GUID Id = Uuid("58AB2690-5981-11D2-BCDA-0000F875BCCE");

    virtual HRESULT CloneCoordSysEntry(void** entry) = 0;
    virtual HRESULT InternCoordSysEntry(void** entry) = 0;
    virtual HRESULT AcquireCoordSysEntryByCode(uint32_t code, void** entry) = 0;
    virtual HRESULT ReleaseCoordSysEntry(void* entry) = 0;
};

struct ISpatialReferenceFactoryImpl : Interface<ISpatialReferenceFactoryImpl> {
    static constexpr GUID Id = Uuid("D2515B2F-5946-4697-BEFF-F3271B0403C8");

    // What each doubler of ConstructHighPrecisionSpatialReference would give; the arrays hold `count` resolutions.
    virtual HRESULT ListHighPrecisionResolutions(ISpatialReference* reference, uint32_t count, uint32_t* bestIndex,
                                                 double* xy, double* z, double* m) = 0;
    virtual HRESULT CreateHVCoordinateSystem(void* definition, ISpatialReferenceInfo** reference) = 0;
    virtual HRESULT GetDefaultGeoTransformation(ISpatialReference* from, ISpatialReference* to,
                                                IGeoTransformation** transformation) = 0;

    // The user's own transformations, which are files in a folder of theirs.
    virtual HRESULT GetCustomTransformations(IObjectArray** transformations) = 0;
    virtual HRESULT GetCustomTransformationPath(const char16_t* name, BSTR* path) = 0;
    virtual HRESULT SaveCustomTransformation(IGeoTransformation* transformation) = 0;
    virtual HRESULT LoadCustomTransformation(const char16_t* path, IGeoTransformation** transformation) = 0;

    virtual HRESULT ListCandidateTransformations(IGeographicCoordinateSystem* from, IGeographicCoordinateSystem* to,
                                                 IGeometry* extent, IObjectArray** transformations) = 0;
    virtual HRESULT GetGeoTransformationBetween(VARIANT_BOOL vertical, ISpatialReference* from, ISpatialReference* to,
                                                IUnknown* reserved, ITransformation** transformation,
                                                TransformDirection* direction) = 0;
    virtual HRESULT ProjectPreservingShape(ISpatialReference* source, ISpatialReference* target,
                                           TransformDirection direction, IUnknown* transformation,
                                           IGeometry* sourceExtent, IGeometry* geometry, IGeometry** projected) = 0;

    // Whether projections convert heights when both references carry a vertical coordinate system.
    virtual HRESULT GetVerticalCSAware(VARIANT_BOOL* aware) = 0;
    virtual HRESULT SetVerticalCSAware(VARIANT_BOOL aware) = 0;
    virtual HRESULT CreatePredefinedVerticalTransformations(IObjectSet** transformations) = 0;
    virtual HRESULT GetCachedVerticalTransformations(IObjectSet** transformations) = 0;

    // One period of a system that repeats round the globe. S_FALSE: it does not.
    virtual HRESULT GetCoordinateSystemDomain(ISpatialReference* reference, VARIANT_BOOL* wraps,
                                              WKSEnvelope* domain) = 0;
    virtual HRESULT GetDefaultTransformationForward(VARIANT_BOOL vertical, ISpatialReference* from,
                                                    ISpatialReference* to, ITransformation** transformation) = 0;

    // Names or codes of transformations, joined by "+"; "~" reverses one, quotes hold names with special characters.
    // `isExplicit` tells that the text says more than a name.
    virtual HRESULT CreateTransformationFromExpression(const char16_t* text, VARIANT_BOOL vertical,
                                                       VARIANT_BOOL reloadCustomNames, ITransformation** transformation,
                                                       VARIANT_BOOL* isExplicit) = 0;
    // Finds the direction of each step.
    virtual HRESULT CreateTransformationPath(ISpatialReference* from, ISpatialReference* to, int32_t count,
                                             ITransformation** steps, ITransformation** path,
                                             VARIANT_BOOL* isBroken) = 0;
    virtual HRESULT ValidateTransformationPath(VARIANT_BOOL vertical, ISpatialReference* from, ISpatialReference* to,
                                               ITransformation* transformation, VARIANT_BOOL* leadsThere) = 0;

    // Of maps, their geographic systems alone are compared: ICompareCoordinateSystems asks for the maps.
    virtual HRESULT IsSameCoordinateSystem(VARIANT_BOOL includeVertical, ISpatialReference* first,
                                           ISpatialReference* second, VARIANT_BOOL* same) = 0;
    virtual HRESULT IsDifferentCoordinateSystem(VARIANT_BOOL includeVertical, ISpatialReference* first,
                                                ISpatialReference* second, VARIANT_BOOL* different) = 0;
    virtual HRESULT CreateGeoTransformationFromText(const char16_t* text, IGeoTransformation** transformation) = 0;
    // A failure of a transformation on this thread that nobody has been told of yet; S_OK when there is none.
    virtual HRESULT ReportPendingTransformationError(VARIANT_BOOL clear) = 0;
};

}  // namespace ZEPH
