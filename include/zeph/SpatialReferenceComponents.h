// The parts that coordinate systems are made of: units, spheroids, datums, prime meridians, projections and their
// parameters, and systems of heights.
//
// Define makes an object anew; a part that is null stays as it was. DefineEx is the same for callers that only
// know variants: one that is null or of type VT_ERROR counts as not given. Alias, abbreviation and remarks stay with
// that object; copies, streams and XML have the name alone.

#pragma once

#include "zeph/SpatialReferences.h"

namespace ZEPH {

struct VARIANT;

inline constexpr int32_t kMaxParameters = 24;

struct IUnit : Interface<IUnit, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("0AE02580-1DD2-11B2-BF4A-08002022F573");

    virtual HRESULT GetConversionFactor(double* factor) = 0;  // metres, radians or square metres per unit
};

struct ILinearUnit : Interface<ILinearUnit, IUnit> {
    static constexpr GUID Id = Uuid("74AD43F1-D31C-11D1-BC9B-0000F875BCCE");

    virtual HRESULT GetMetersPerUnit(double* meters) = 0;
};

struct IAngularUnit : Interface<IAngularUnit, IUnit> {
    static constexpr GUID Id = Uuid("74AD43F0-D31C-11D1-BC9B-0000F875BCCE");

    virtual HRESULT GetRadiansPerUnit(double* radians) = 0;
};

struct IAreaUnit : Interface<IAreaUnit, IUnit> {
    static constexpr GUID Id = Uuid("25476C3B-D678-4A3D-A6A3-CFACC8D13972");

    virtual HRESULT GetSquareMetersPerUnit(double* squareMeters) = 0;
    virtual HRESULT GetLinearUnit(ILinearUnit** unit) = 0;  // S_FALSE and null: it is no linear unit's square
};

struct ILinearUnitEdit : Interface<ILinearUnitEdit> {
    static constexpr GUID Id = Uuid("3B219F23-D3FF-11D1-BC9B-0000F875BCCE");

    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks, const double* factor) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks, const VARIANT* factor) = 0;
};

struct IAngularUnitEdit : Interface<IAngularUnitEdit> {
    static constexpr GUID Id = Uuid("3B219F22-D3FF-11D1-BC9B-0000F875BCCE");

    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks, const double* factor) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks, const VARIANT* factor) = 0;
};

struct IAreaUnitEdit : Interface<IAreaUnitEdit> {
    static constexpr GUID Id = Uuid("0849277E-C08D-496E-90B2-5A931CEEB91C");

    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks, const double* factor) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks, const VARIANT* factor) = 0;
    virtual HRESULT DefineFromLinearUnit(ILinearUnit* unit) = 0;  // one of the registry
};

struct IUnitDisplayNames : Interface<IUnitDisplayNames> {
    static constexpr GUID Id = Uuid("4401DE0C-6093-46CA-90F6-3567E3B38F26");

    virtual HRESULT GetDisplayName(BSTR* name) = 0;
    virtual HRESULT GetPluralName(BSTR* name) = 0;
    virtual HRESULT GetDisplayAbbreviation(BSTR* abbreviation) = 0;  // the usual one, whatever Define was given
};

struct ISpheroid : Interface<ISpheroid, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("429B9D00-1DD2-11B2-BF4B-08002022F573");

    virtual HRESULT GetSemiMajorAxis(double* meters) = 0;
    virtual HRESULT GetSemiMinorAxis(double* meters) = 0;
    virtual HRESULT GetFlattening(double* flattening) = 0;  // not its inverse
};

struct ISpheroidEdit : Interface<ISpheroidEdit> {
    static constexpr GUID Id = Uuid("3B219F20-D3FF-11D1-BC9B-0000F875BCCE");

    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks, const double* semiMajorAxis, const double* flattening) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks, const VARIANT* semiMajorAxis, const VARIANT* flattening) = 0;
};

// What heights may refer to: a vertical datum, or the spheroid of a geodetic one.
struct IHVDatum : Interface<IHVDatum> {
    static constexpr GUID Id = Uuid("8EBB735D-1AD3-45E8-B3A0-11FBA705203C");

    virtual HRESULT GetDefinition(const void** definition) = 0;  // for the library itself; lent
};

struct IDatum : Interface<IDatum, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("53004780-1DD2-11B2-BF4B-08002022F573");

    virtual HRESULT GetSpheroid(ISpheroid** spheroid) = 0;
};

struct IDatumEdit : Interface<IDatumEdit> {
    static constexpr GUID Id = Uuid("3B219F21-D3FF-11D1-BC9B-0000F875BCCE");

    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks, ISpheroid* spheroid) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks, const VARIANT* spheroid) = 0;
};

struct IVerticalDatum : Interface<IVerticalDatum, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("81E15EB5-4A1D-4ADF-BF96-E0CA31D17CFD");
};

struct IVerticalDatumEdit : Interface<IVerticalDatumEdit> {
    static constexpr GUID Id = Uuid("7E887F04-3F5A-4D26-AC12-41B33CF253BB");

    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks) = 0;
};

struct IPrimeMeridian : Interface<IPrimeMeridian, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("F05B7B80-1DD1-11B2-BF4C-08002022F573");

    virtual HRESULT GetLongitude(double* degrees) = 0;  // east of Greenwich
};

struct IPrimeMeridianEdit : Interface<IPrimeMeridianEdit> {
    static constexpr GUID Id = Uuid("228D7221-D335-11D1-BC9B-0000F875BCCE");

    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks, const double* longitude) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks, const VARIANT* longitude) = 0;
};

// A named number of a projection or of a vertical coordinate system, in the units of that system.
struct IParameter : Interface<IParameter, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("DAE75100-1DD1-11B2-BF4D-08002022F573");

    virtual HRESULT PutValue(double value) = 0;
    virtual HRESULT GetValue(double* value) = 0;
    virtual HRESULT GetIndex(int32_t* index) = 0;  // its index among the 24; -1 for an unknown name
};

struct IParameterEdit : Interface<IParameterEdit, IParameter> {
    static constexpr GUID Id = Uuid("06B20118-3CFB-4E1E-B984-D94B0FE262AF");

    virtual HRESULT PutName(const char16_t* name) = 0;
    virtual HRESULT PutIndex(int32_t index) = 0;  // the name decides; only -1 is accepted
};

struct IRQDisplayName : Interface<IRQDisplayName> {
    static constexpr GUID Id = Uuid("6E169A3B-605D-48F8-BD08-E74FEA941169");

    virtual HRESULT GetDisplayName(BSTR* name) = 0;
};

// A projection method, without the values of its parameters.
struct IProjection : Interface<IProjection, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("0AE32400-1DD2-11B2-BF4D-08002022F573");

    virtual HRESULT GetUsage(BSTR* usage) = 0;
    virtual HRESULT GetDescription(BSTR* description) = 0;
    virtual HRESULT GetDefaultParameters(IParameter** parameters) = 0;  // room for 24, filled from the front
    virtual HRESULT GetDefinition(const void** definition) = 0;         // for the library itself; lent
};

struct IProjectionGEN : Interface<IProjectionGEN, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("B6BB6277-7C88-4C70-9E36-CEB3E00FD190");

    virtual HRESULT GetUsage(BSTR* usage) = 0;
    virtual HRESULT GetDescription(BSTR* description) = 0;
    virtual HRESULT GetDefaultParameters(SAFEARRAY** parameters) = 0;  // a new array, as long as there are parameters
};

// Heights: a datum they refer to, a unit, a shift in that unit, and a direction (1: up, -1: down).
struct IVerticalCoordinateSystem : Interface<IVerticalCoordinateSystem, ISpatialReferenceInfo> {
    static constexpr GUID Id = Uuid("3F6C2145-3320-446F-82BF-B3E38FADC833");

    virtual HRESULT GetUsage(BSTR* usage) = 0;
    virtual HRESULT GetDatum(IHVDatum** datum) = 0;  // answers IVerticalDatum or IDatum
    virtual HRESULT GetCoordinateUnit(ILinearUnit** unit) = 0;
    virtual HRESULT PutCoordinateUnit(ILinearUnit* unit) = 0;
    virtual HRESULT GetVerticalShift(double* shift) = 0;
    virtual HRESULT PutVerticalShift(double shift) = 0;
    virtual HRESULT GetPositiveDirection(int32_t* direction) = 0;
    virtual HRESULT PutPositiveDirection(int32_t direction) = 0;
    virtual HRESULT GetParameters(IParameter** parameters) = 0;  // room for 24, filled from the front
};

struct IVerticalCoordinateSystemGEN : Interface<IVerticalCoordinateSystemGEN> {
    static constexpr GUID Id = Uuid("D9F23920-EE88-4B14-AA07-A526AA1DFC03");

    virtual HRESULT GetUsage(BSTR* usage) = 0;
    virtual HRESULT GetDatum(IHVDatum** datum) = 0;
    virtual HRESULT GetCoordinateUnit(ILinearUnit** unit) = 0;
    virtual HRESULT PutCoordinateUnit(ILinearUnit* unit) = 0;
    virtual HRESULT GetVerticalShift(double* shift) = 0;
    virtual HRESULT PutVerticalShift(double shift) = 0;
    virtual HRESULT GetPositiveDirection(int32_t* direction) = 0;
    virtual HRESULT GetParameters(SAFEARRAY** parameters) = 0;  // the caller's array, with room for 24
};

struct IVerticalCoordinateSystemEdit : Interface<IVerticalCoordinateSystemEdit> {
    static constexpr GUID Id = Uuid("CD01A024-C9CF-46C8-8FC9-ACEC374C1C4C");

    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks, const char16_t* usage, IHVDatum* datum, ILinearUnit* unit,
                           const double* verticalShift, const int32_t* positiveDirection) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks, const VARIANT* usage, const VARIANT* datum, const VARIANT* unit,
                             const VARIANT* verticalShift, const VARIANT* positiveDirection) = 0;
};

struct IVerticalCoordinateSystemImpl : Interface<IVerticalCoordinateSystemImpl> {
    static constexpr GUID Id = Uuid("D2F3F61B-EF60-443F-8D68-D7D46B4726C8");

    virtual HRESULT IsEllipsoidal(VARIANT_BOOL* ellipsoidal) = 0;  // heights above a spheroid
};

}  // namespace ZEPH
