// What every spatial reference answers, and the small interfaces that its components share with it: names, codes,
// texts, authorities, precision, tolerance and resolution.
//
// Coordinates are snapped to grids: one for x and y, one for z, one for m, each with an origin and a scale, the number
// of steps per unit. What has no grid has no precision. Tolerances count in the same units; NaN is "not set". Questions
// answer VARIANT_TRUE with S_OK and VARIANT_FALSE with S_FALSE.

#pragma once

#include <cstdint>

#include "zeph/Coordinates.h"
#include "zeph/Streams.h"
#include "zeph/Types.h"

namespace ZEPH {

enum class TransformDirection : int32_t;  // Geometry.h
struct IEnvelope;
struct IGeometry;
struct ILinearUnit;
struct ITransformation;
struct IVerticalCoordinateSystem;
struct SAFEARRAY;

struct ISpatialReferenceInfo : Interface<ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("4DA0FE00-1DD2-11B2-BF49-08002022F573");

    virtual HRESULT GetName(BSTR* name) = 0;
    virtual HRESULT GetAlias(BSTR* alias) = 0;  // null or empty when there is none, as the next two
    virtual HRESULT GetAbbreviation(BSTR* abbreviation) = 0;
    virtual HRESULT GetRemarks(BSTR* remarks) = 0;
    virtual HRESULT GetFactoryCode(int32_t* code) = 0;  // the registry's; 0 or -1 when it has none
};

struct ISpatialReference : Interface<ISpatialReference, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("4434D680-F4DA-11D1-BCA6-0000F875BCCE");

    // For the library itself; lent, and null for an unknown coordinate system's definition.
    virtual HRESULT GetDefinition(const void** definition) = 0;
    virtual HRESULT GetGrid(const void** grid) = 0;
    virtual HRESULT GetDomainRecord(const void** domain) = 0;

    virtual HRESULT HasXYPrecision(VARIANT_BOOL* hasPrecision) = 0;
    virtual HRESULT HasZPrecision(VARIANT_BOOL* hasPrecision) = 0;
    virtual HRESULT HasMPrecision(VARIANT_BOOL* hasPrecision) = 0;
    virtual HRESULT IsPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;  // on all three axes

    virtual HRESULT PutXYOriginAndScale(double x, double y, double scale) = 0;
    virtual HRESULT PutZOriginAndScale(double z, double scale) = 0;
    virtual HRESULT PutMOriginAndScale(double m, double scale) = 0;
    virtual HRESULT GetXYOriginAndScale(double* x, double* y, double* scale) = 0;
    virtual HRESULT GetZOriginAndScale(double* z, double* scale) = 0;
    virtual HRESULT GetMOriginAndScale(double* m, double* scale) = 0;

    // The range that the grid can hold. Where x and y make none, a known coordinate system takes its default instead.
    virtual HRESULT GetXYDomain(double* xMin, double* xMax, double* yMin, double* yMax) = 0;
    virtual HRESULT PutXYDomain(double xMin, double xMax, double yMin, double yMax) = 0;
    virtual HRESULT GetZDomain(double* min, double* max) = 0;
    virtual HRESULT PutZDomain(double min, double max) = 0;
    virtual HRESULT GetMDomain(double* min, double* max) = 0;
    virtual HRESULT PutMDomain(double min, double max) = 0;

    virtual HRESULT GetZUnit(ILinearUnit** unit) = 0;  // null without a vertical coordinate system
    virtual HRESULT PutZUnit(ILinearUnit* unit) = 0;
    virtual HRESULT Changed() = 0;  // to be called after a change of the definition
};

struct ISpatialReference2 : Interface<ISpatialReference2, ISpatialReference> {
    static constexpr GUID Id = Uuid("3267D410-F5D9-11D3-9F69-00C04F6BDD7F");

    virtual HRESULT IsXYPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;
    virtual HRESULT IsMPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;
    virtual HRESULT IsZPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;
    // In place. Fails when a coordinate lies outside the domain; an axis without a grid is left as it is.
    virtual HRESULT SnapPoints(int32_t count, WKSPoint* points) = 0;
    virtual HRESULT SnapVertices(int32_t count, WKSPoint* points, double* ms, double* zs) = 0;  // each may be null
};

struct ISpatialReference3 : Interface<ISpatialReference3, ISpatialReference2> {
    static constexpr GUID Id = Uuid("170572BF-545C-45A8-A45D-0D33C79441C7");

    virtual HRESULT GetVerticalCoordinateSystem(IVerticalCoordinateSystem** system) = 0;  // null when there is none
    virtual HRESULT PutVerticalCoordinateSystem(IVerticalCoordinateSystem* system) = 0;
    // How the geometry would come out in the target: the datum transformation to take (none unless this thread uses
    // default ones), and in `hint` what the target would clip or cut (ProjectionHint). All three are read too, so begin
    // with a null transformation: with ProjectionHintDefaultTransformation one is looked up for geographic systems. The
    // geometry stays as it is.
    virtual HRESULT CheckProjection(IGeometry* geometry, ISpatialReference* target, TransformDirection* direction,
                                    ITransformation** transformation, uint32_t* hint) = 0;
};

struct ISpatialReference4 : Interface<ISpatialReference4> {
    static constexpr GUID Id = Uuid("0ED8C73A-DA12-4D3E-9E7F-5748619888CB");

    // One unit of height in units of x and y; for a geographic system, as an angle on the equator.
    virtual HRESULT GetZToXYUnitRatio(double* ratio) = 0;
};

// The operations of ISpatialReference2, with Automation's arrays.
struct ISpatialReference2GEN : Interface<ISpatialReference2GEN, ISpatialReference> {
    static constexpr GUID Id = Uuid("3B563182-CF62-4D40-9157-5022F7AE4561");

    virtual HRESULT IsXYPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;
    virtual HRESULT IsMPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;
    virtual HRESULT IsZPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;
    virtual HRESULT SnapPoints(SAFEARRAY** points) = 0;
    virtual HRESULT SnapVertices(SAFEARRAY** points, SAFEARRAY** ms, SAFEARRAY** zs) = 0;
};

// Answered by the unknown coordinate system only.
struct IUnknownCoordinateSystem : Interface<IUnknownCoordinateSystem, ISpatialReference> {
    static constexpr GUID Id = Uuid("B6EA1E3B-15E5-11D2-AACD-00C04FA33C20");
};

struct IConstructUnknownCoordinateSystem : Interface<IConstructUnknownCoordinateSystem> {
    static constexpr GUID Id = Uuid("D087590A-822C-4349-95ED-509668930118");

    virtual HRESULT ConstructFromEnvelope(IEnvelope* envelope) = 0;  // a grid that suits coordinates of this extent
};

struct IControlPrecision : Interface<IControlPrecision> {
    static constexpr GUID Id = Uuid("ED4E18DD-EE33-11D3-9FEF-00C04F6BC724");

    virtual HRESULT GetUsePrecision(VARIANT_BOOL* usePrecision) = 0;  // whether geometries snap to the grid
    virtual HRESULT PutUsePrecision(VARIANT_BOOL usePrecision) = 0;
};

struct IControlPrecision2 : Interface<IControlPrecision2, IControlPrecision> {
    static constexpr GUID Id = Uuid("A1B0D8B3-474C-4FAB-808E-0A3C5C498B1B");

    virtual HRESULT GetHighPrecision(VARIANT_BOOL* highPrecision) = 0;  // 2^53 steps per axis, else 2^31
    // Keeps the grid's origin and step, so that a low precision leaves a corner of the domain; a new grid for an extent
    // comes from ConstructLowPrecisionSpatialReference.
    virtual HRESULT PutHighPrecision(VARIANT_BOOL highPrecision) = 0;
};

struct IControlPrecision3 : Interface<IControlPrecision3, IControlPrecision2> {
    static constexpr GUID Id = Uuid("2FBCD817-02BC-489C-9E91-BA53284B0AB3");

    virtual HRESULT GetControlPrecisionFlag(VARIANT_BOOL* flag) = 0;  // kept for the caller; not copied, not saved
    virtual HRESULT PutControlPrecisionFlag(VARIANT_BOOL flag) = 0;
};

enum class ToleranceValidity : int32_t {
    NotSet = 1,
    TooSmall = 2,  // below two steps of the grid
    Valid = 3,
};

// Defaults are a millimetre in the units of the axis, but at least the minimum: two steps of the grid.
struct ISpatialReferenceTolerance : Interface<ISpatialReferenceTolerance> {
    static constexpr GUID Id = Uuid("587DC301-2766-4597-A3E5-9FA152329EB8");

    virtual HRESULT SetDefaultXYTolerance() = 0;  // 1 mm. A domain alone brings only two steps of its grid
    virtual HRESULT SetMinimumXYTolerance() = 0;
    virtual HRESULT GetXYTolerance(double* tolerance) = 0;
    virtual HRESULT PutXYTolerance(double tolerance) = 0;
    virtual HRESULT SetDefaultZTolerance() = 0;
    virtual HRESULT SetMinimumZTolerance() = 0;
    virtual HRESULT GetZTolerance(double* tolerance) = 0;
    virtual HRESULT PutZTolerance(double tolerance) = 0;
    virtual HRESULT SetDefaultMTolerance() = 0;
    virtual HRESULT SetMinimumMTolerance() = 0;
    virtual HRESULT GetMTolerance(double* tolerance) = 0;
    virtual HRESULT PutMTolerance(double tolerance) = 0;
    virtual HRESULT GetXYToleranceValidity(ToleranceValidity* validity) = 0;
    virtual HRESULT GetZToleranceValidity(ToleranceValidity* validity) = 0;
    virtual HRESULT GetMToleranceValidity(ToleranceValidity* validity) = 0;
    virtual HRESULT IsXYToleranceEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;
    virtual HRESULT IsMToleranceEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;
    virtual HRESULT IsZToleranceEqual(ISpatialReference* other, VARIANT_BOOL* equal) = 0;
};

// The resolution is one step of the grid. With `standardUnits` it counts in degrees (x and y of a geographic system) or
// metres, else in the units of the axis. Putting 0 gives the default.
struct ISpatialReferenceResolution : Interface<ISpatialReferenceResolution> {
    static constexpr GUID Id = Uuid("833AC5B9-20E3-4896-8D55-770F4E90A2E4");

    virtual HRESULT ConstructXYDomainFromHorizon() = 0;  // all that the coordinate system can represent
    virtual HRESULT PutXYResolution(VARIANT_BOOL standardUnits, double resolution) = 0;
    virtual HRESULT GetXYResolution(VARIANT_BOOL standardUnits, double* resolution) = 0;
    virtual HRESULT SetDefaultXYResolution() = 0;
    virtual HRESULT PutZResolution(VARIANT_BOOL standardUnits, double resolution) = 0;
    virtual HRESULT GetZResolution(VARIANT_BOOL standardUnits, double* resolution) = 0;
    virtual HRESULT SetDefaultZResolution() = 0;
    virtual HRESULT PutMResolution(double resolution) = 0;
    virtual HRESULT GetMResolution(double* resolution) = 0;
    virtual HRESULT SetDefaultMResolution() = 0;
};

// Whether two references mean the same coordinate system, whatever their grids and tolerances. Names count: a map of
// one's own that is made in two places needs the same one.
struct ICompareCoordinateSystems : Interface<ICompareCoordinateSystems> {
    static constexpr GUID Id = Uuid("75F37757-465C-43B1-AFE8-8A4FDCB02839");

    virtual HRESULT IsSameCoordinateSystem(ISpatialReference* other, VARIANT_BOOL* same) = 0;  // heights left aside
    virtual HRESULT IsSameCoordinateSystemEx(ISpatialReference* other, VARIANT_BOOL compareVertical,
                                             VARIANT_BOOL* same) = 0;
};

// Equal in everything that the object holds, texts, grids and tolerances included.
struct IExactEquality : Interface<IExactEquality> {
    static constexpr GUID Id = Uuid("E38E9608-1BC6-435E-BD7C-92279036977D");

    virtual HRESULT IsExactlyEqual(IUnknown* other, VARIANT_BOOL* equal) = 0;
};

// Definitions as text. Byte counts include the terminating zero.
struct IZEPHSpatialReference : Interface<IZEPHSpatialReference> {
    static constexpr GUID Id = Uuid("E78F2CD0-C9B2-11D1-BC93-0000F875BCCE");

    virtual HRESULT GetTextSize(uint32_t* bytes) = 0;  // of the buffer that ExportText needs
    virtual HRESULT ImportText(const char16_t* text, uint32_t* bytesRead) = 0;
    virtual HRESULT ExportText(char16_t* buffer, uint32_t* bytesWritten) = 0;
};

struct IZEPHSpatialReferenceGEN : Interface<IZEPHSpatialReferenceGEN> {
    static constexpr GUID Id = Uuid("F90E304C-A0F7-4A7D-9F62-25FD2A5C96AF");

    virtual HRESULT GetTextSize(uint32_t* bytes) = 0;
    virtual HRESULT ImportText(const char16_t* text, uint32_t* bytesRead) = 0;
    virtual HRESULT ExportText(BSTR* text, uint32_t* bytesWritten) = 0;
};

struct IZEPHSpatialReferenceGEN2 : Interface<IZEPHSpatialReferenceGEN2> {
    static constexpr GUID Id = Uuid("3F9863B9-5477-4757-AC6F-63204DE301EE");

    virtual HRESULT GetTextSize(uint32_t* bytes) = 0;
    virtual HRESULT ImportText(const char16_t* text, uint32_t* bytesRead) = 0;
    virtual HRESULT ExportTextWithAuthority(BSTR* text, uint32_t* bytesWritten) = 0;  // codes and authorities included
};

// The same for the text of projection files.
struct IPRJSpatialReference : Interface<IPRJSpatialReference> {
    static constexpr GUID Id = Uuid("BE52F1B6-7BAE-4BAB-9E92-AAD9DD9331DE");

    virtual HRESULT GetPrjTextSize(uint32_t* bytes) = 0;
    virtual HRESULT ImportPrjText(const char16_t* text, uint32_t* bytesRead) = 0;
    virtual HRESULT ExportPrjText(char16_t* buffer, uint32_t* bytesWritten) = 0;
};

struct IPRJSpatialReferenceGEN : Interface<IPRJSpatialReferenceGEN> {
    static constexpr GUID Id = Uuid("F0E1978B-AB3D-4F82-A374-C5533B179B17");

    virtual HRESULT GetPrjTextSize(uint32_t* bytes) = 0;
    virtual HRESULT ImportPrjText(const char16_t* text, uint32_t* bytesRead) = 0;
    virtual HRESULT ExportPrjText(BSTR* text, uint32_t* bytesWritten) = 0;
};

struct ISpatialReferenceAuthority : Interface<ISpatialReferenceAuthority> {
    static constexpr GUID Id = Uuid("D2F20DAC-5CA7-4B58-BDDB-309FDD0E364A");

    virtual HRESULT GetAuthorityName(BSTR* name) = 0;
    virtual HRESULT GetAuthorityVersion(BSTR* version) = 0;
    virtual HRESULT GetAuthorityCode(int32_t* code) = 0;
    // A null text or a code of 0 keeps what is there. Objects that carry a registry code refuse.
    virtual HRESULT SetAuthority(const char16_t* name, int32_t code, const char16_t* version) = 0;
};

// The domain alone, in the short form of old documents.
struct ISRPersistStream : Interface<ISRPersistStream, IPersistStream> {
    static constexpr GUID Id = Uuid("E88C7DB0-9E84-11D2-BD00-0000F875BCCE");

    // The grid alone, as old documents have it. They know none of high precision: after that one's, there is no grid.
    virtual HRESULT GetDomainSize(uint32_t* bytes) = 0;
    virtual HRESULT LoadDomain(IStream* stream) = 0;
    virtual HRESULT SaveDomain(IStream* stream) = 0;
};

// For the library itself: the definition that an object holds, lent.
struct IRQHandleAccessImpl : Interface<IRQHandleAccessImpl> {
    static constexpr GUID Id = Uuid("BE8C5D69-F66C-48A9-A89C-A70CBDB4DD5E");

    virtual HRESULT GetDefinition(const void** definition) = 0;
};

}  // namespace ZEPH
