// Geographic and projected coordinate systems.

#pragma once

#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

struct IGeometryCollection;
struct IProjectedCoordinateSystem;

// Angles count in the system's own unit and from its own prime meridian; x is the longitude.
struct IGeographicCoordinateSystem : Interface<IGeographicCoordinateSystem, ISpatialReference> {
    static constexpr GUID Id = Uuid("40870D80-1DD2-11B2-BF4C-08002022F573");

    virtual HRESULT GetUsage(BSTR* usage) = 0;
    virtual HRESULT GetDatum(IDatum** datum) = 0;
    virtual HRESULT GetPrimeMeridian(IPrimeMeridian** primeMeridian) = 0;
    virtual HRESULT GetCoordinateUnit(IAngularUnit** unit) = 0;
    // Half a turn (exactly 180 in degrees), and the angle below which longitudes count as equal: 2e-7 radians.
    virtual HRESULT GetUnitExtents(double* halfCircle, double* smallAngle) = 0;
    virtual HRESULT GetWorldExtent(WKSEnvelope* extent) = 0;
    // The factor that turns this system's angles into the other's.
    virtual HRESULT GetUnitRatio(IGeographicCoordinateSystem* other, double* ratio) = 0;
};

// Longitudes lie within one turn, -180 to 180 degrees unless told otherwise; moving one end moves the other.
struct IGeographicCoordinateSystem2 : Interface<IGeographicCoordinateSystem2, IGeographicCoordinateSystem> {
    static constexpr GUID Id = Uuid("F78B2A38-89C4-11D4-9F9F-00C04F6BC8E8");

    virtual HRESULT GetLeftLongitude(VARIANT_BOOL inDegrees, double* longitude) = 0;
    // 0 shows longitudes from 0 to 360. The system counts as the same as before, but operations on two geometries do
    // not convert between the two: project one of them first.
    virtual HRESULT PutLeftLongitude(VARIANT_BOOL inDegrees, double longitude) = 0;
    virtual HRESULT GetRightLongitude(VARIANT_BOOL inDegrees, double* longitude) = 0;
    virtual HRESULT PutRightLongitude(VARIANT_BOOL inDegrees, double longitude) = 0;
    virtual HRESULT FitLongitudeRange(const WKSEnvelope* extent) = 0;  // null: -180 to 180 degrees
};

struct IGeographicCoordinateSystemEdit : Interface<IGeographicCoordinateSystemEdit> {
    static constexpr GUID Id = Uuid("3B219F24-D3FF-11D1-BC9B-0000F875BCCE");

    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks, const char16_t* usage, IDatum* datum, IPrimeMeridian* primeMeridian,
                           IAngularUnit* unit) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks, const VARIANT* usage, const VARIANT* datum,
                             const VARIANT* primeMeridian, const VARIANT* unit) = 0;
};

// One position in the usual grid and text notations. `round` rounds the last digit instead of cutting, `spaces` puts
// blanks between the groups.
struct IGeographicCoordinateSystemImpl : Interface<IGeographicCoordinateSystemImpl> {
    static constexpr GUID Id = Uuid("2C63F232-B325-4B11-9B65-A97CA6849F70");

    virtual HRESULT FromMGRS(const char16_t* text, MgrsFormat format, double* x, double* y) = 0;
    virtual HRESULT ToMGRS(double x, double y, int32_t precision, VARIANT_BOOL round, MgrsFormat format,
                           BSTR* text) = 0;
    virtual HRESULT ToUSNG(double x, double y, int32_t precision, VARIANT_BOOL round, VARIANT_BOOL spaces,
                           BSTR* text) = 0;
    virtual HRESULT ToUTM(double x, double y, UtmLetter letter, BSTR* text) = 0;
    virtual HRESULT ToGARS(double x, double y, BSTR* text) = 0;
    virtual HRESULT ToGEOREF(double x, double y, int32_t precision, VARIANT_BOOL round, BSTR* text) = 0;
    virtual HRESULT ToDD(double x, double y, int32_t precision, BSTR* text) = 0;   // decimal degrees
    virtual HRESULT ToDDM(double x, double y, int32_t precision, BSTR* text) = 0;  // and minutes
    virtual HRESULT ToDMS(double x, double y, int32_t precision, BSTR* text) = 0;  // and seconds
    virtual HRESULT FromUSNG(const char16_t* text, double* x, double* y) = 0;
    virtual HRESULT FromUTM(const char16_t* text, UtmLetter letter, double* x, double* y) = 0;
    virtual HRESULT FromGARS(const char16_t* text, GarsCorner corner, double* x, double* y) = 0;
    virtual HRESULT FromGEOREF(const char16_t* text, double* x, double* y) = 0;
    virtual HRESULT FromDD(const char16_t* text, double* x, double* y) = 0;
    virtual HRESULT FromDDM(const char16_t* text, double* x, double* y) = 0;
    virtual HRESULT FromDMS(const char16_t* text, double* x, double* y) = 0;
};

// The part of the geographic plane that a projection can represent, when it is a rectangle.
struct HorizonRectangle {
    uint8_t included;  // always 1: what lies inside can be projected
    int32_t index;
    int32_t cornerCount;      // 2: lower left, upper right
    const WKSPoint* corners;  // lent by the coordinate system
};

// Projected systems speak to callers with counted arrays and to callers with Automation's arrays. `Parameters` and
// `Points` are how the two pass them.
//
// A named parameter can be read and put when the projection has it; else the call fails with 0x80040203. Lengths count
// in the linear unit, angles in the geographic system's.
template <class Itself, class Parameters, class... Points>
struct ProjectedSystem : Interface<Itself, ISpatialReference> {
    virtual HRESULT GetUsage(BSTR* usage) = 0;
    virtual HRESULT GetGeographicCoordinateSystem(IGeographicCoordinateSystem** system) = 0;
    virtual HRESULT GetProjection(IProjection** projection) = 0;
    virtual HRESULT GetParameters(Parameters parameters) = 0;  // the caller's array, with room for 24
    virtual HRESULT GetCoordinateUnit(ILinearUnit** unit) = 0;

    // In place, from and to the map's own datum. S_FALSE when a point has no image; it becomes NaN and the others are
    // converted.
    virtual HRESULT Forward(Points... points) = 0;
    virtual HRESULT Inverse(Points... points) = 0;

    virtual HRESULT GetHorizonRectangleCount(int32_t* count) = 0;                          // 0 or 1
    virtual HRESULT GetHorizonRectangle(int32_t index, HorizonRectangle** rectangle) = 0;  // fills the caller's

    virtual HRESULT GetCentralMeridian(VARIANT_BOOL inDegrees, double* longitude) = 0;
    virtual HRESULT PutCentralMeridian(VARIANT_BOOL inDegrees, double longitude) = 0;
    virtual HRESULT GetLongitudeOfOrigin(double* longitude) = 0;
    virtual HRESULT PutLongitudeOfOrigin(double longitude) = 0;
    virtual HRESULT GetLatitudeOf1stPoint(double* latitude) = 0;
    virtual HRESULT PutLatitudeOf1stPoint(double latitude) = 0;
    virtual HRESULT GetLatitudeOf2ndPoint(double* latitude) = 0;
    virtual HRESULT PutLatitudeOf2ndPoint(double latitude) = 0;
    virtual HRESULT GetFalseEasting(double* easting) = 0;
    virtual HRESULT PutFalseEasting(double easting) = 0;
    virtual HRESULT GetFalseNorthing(double* northing) = 0;
    virtual HRESULT PutFalseNorthing(double northing) = 0;
    virtual HRESULT GetCentralParallel(double* latitude) = 0;
    virtual HRESULT PutCentralParallel(double latitude) = 0;
    virtual HRESULT GetStandardParallel1(double* latitude) = 0;
    virtual HRESULT PutStandardParallel1(double latitude) = 0;
    virtual HRESULT GetStandardParallel2(double* latitude) = 0;
    virtual HRESULT PutStandardParallel2(double latitude) = 0;
    virtual HRESULT GetLongitudeOf1stPoint(double* longitude) = 0;
    virtual HRESULT PutLongitudeOf1stPoint(double longitude) = 0;
    virtual HRESULT GetLongitudeOf2ndPoint(double* longitude) = 0;
    virtual HRESULT PutLongitudeOf2ndPoint(double longitude) = 0;
    virtual HRESULT GetScaleFactor(double* factor) = 0;
    virtual HRESULT PutScaleFactor(double factor) = 0;
    virtual HRESULT GetAzimuth(double* azimuth) = 0;
    virtual HRESULT PutAzimuth(double azimuth) = 0;
    virtual HRESULT GetLongitudeOfCenter(double* longitude) = 0;
    virtual HRESULT PutLongitudeOfCenter(double longitude) = 0;
    virtual HRESULT GetLatitudeOfCenter(double* latitude) = 0;
    virtual HRESULT PutLatitudeOfCenter(double latitude) = 0;

    virtual HRESULT GetUnitExtents(double* halfCircle, double* smallAngle) = 0;  // the geographic system's
    // What the projection can represent, in geographic coordinates. The polygon is null when the envelope tells all.
    virtual HRESULT GetGeographicHorizon(WKSEnvelope* envelope, VARIANT_BOOL* included, IGeometry** polygon) = 0;
    virtual HRESULT GetShiftedGeographicHorizon(int32_t turns, IGeometry** polygon) = 0;

    virtual HRESULT GetPseudoStandardParallel1(double* latitude) = 0;
    virtual HRESULT PutPseudoStandardParallel1(double latitude) = 0;
    virtual HRESULT GetXScale(double* scale) = 0;
    virtual HRESULT PutXScale(double scale) = 0;
    virtual HRESULT GetYScale(double* scale) = 0;
    virtual HRESULT PutYScale(double scale) = 0;
    virtual HRESULT GetXYPlaneRotation(double* angle) = 0;
    virtual HRESULT PutXYPlaneRotation(double angle) = 0;

    // Longitudes come back within one turn from the left one.
    virtual HRESULT InverseFromLongitude(double leftLongitude, Points... points) = 0;
    // The same points on the ground in other units; null keeps a unit.
    virtual HRESULT ChangeUnits(ILinearUnit* linearUnit, IAngularUnit* angularUnit) = 0;
    virtual HRESULT GetLatitudeOfOrigin(double* latitude) = 0;
    virtual HRESULT PutLatitudeOfOrigin(double latitude) = 0;
    virtual HRESULT IsEqualExceptNames(IProjectedCoordinateSystem* other, VARIANT_BOOL* equal) = 0;
    virtual HRESULT GetHeight(double* height) = 0;
    virtual HRESULT PutHeight(double height) = 0;
};

struct IProjectedCoordinateSystem
    : ProjectedSystem<IProjectedCoordinateSystem, IParameter**, int32_t /*count*/, WKSPoint*> {
    static constexpr GUID Id = Uuid("F94E4C00-1DD1-11B2-BF4E-08002022F573");
};

// The next three add nothing; programs ask for them.
struct IProjectedCoordinateSystem2 : Interface<IProjectedCoordinateSystem2, IProjectedCoordinateSystem> {
    static constexpr GUID Id = Uuid("A690307D-6C11-43A1-966A-9E8DB0672033");
};

struct IProjectedCoordinateSystem3 : Interface<IProjectedCoordinateSystem3, IProjectedCoordinateSystem2> {
    static constexpr GUID Id = Uuid("D9B13C10-5C5E-11D5-9FEE-00C04F6BDD7F");
};

struct IProjectedCoordinateSystem4 : Interface<IProjectedCoordinateSystem4, IProjectedCoordinateSystem3> {
    static constexpr GUID Id = Uuid("D765FB6B-05D3-4398-86AC-79430DE530E5");
};

struct IProjectedCoordinateSystem4GEN : ProjectedSystem<IProjectedCoordinateSystem4GEN, SAFEARRAY**, SAFEARRAY**> {
    static constexpr GUID Id = Uuid("D44EDB15-8866-4641-872D-3C81F73AC8AA");
};

enum class PoleKind : uint32_t {
    None = 0,   // the map does not show the pole
    Rim = 1,    // it lies on the edge of the map
    Inner = 2,  // the meridians meet in it
};

enum class PoleShape : uint32_t {
    Outside = 0,
    Point = 1,
    Line = 2,
    Infinite = 3,
};

// The shape of the map.
struct IProjectedCoordinateSystem5 : Interface<IProjectedCoordinateSystem5, IProjectedCoordinateSystem4> {
    static constexpr GUID Id = Uuid("734E8D44-09B8-4796-8FB7-1985A32BE7BE");

    virtual HRESULT GetProjectedHorizon(WKSEnvelope* envelope, VARIANT_BOOL* included, IGeometry** polygon) = 0;
    virtual HRESULT GetCentralLongitude(double* longitude) = 0;
    virtual HRESULT GetNorthPole(WKSPoint* pole) = 0;  // S_FALSE and an empty point: the map does not show it
    virtual HRESULT GetSouthPole(WKSPoint* pole) = 0;
    virtual HRESULT GetNorthPoleKind(PoleKind* kind) = 0;
    virtual HRESULT GetSouthPoleKind(PoleKind* kind) = 0;
    virtual HRESULT GetNorthPoleShape(PoleShape* shape) = 0;
    virtual HRESULT GetSouthPoleShape(PoleShape* shape) = 0;
    virtual HRESULT IsRepeating(VARIANT_BOOL* repeating) = 0;    // east and west of the map it begins again
    virtual HRESULT HasReservedProperty(VARIANT_BOOL* has) = 0;  // no projection of this library has it
    virtual HRESULT IsWholeWorld(VARIANT_BOOL* wholeWorld) = 0;
    virtual HRESULT IsCentralMeridianStraight(VARIANT_BOOL* straight) = 0;  // and longitudes wind round a pole
    // In degrees, between grid north and true north, at a point of the map.
    virtual HRESULT GetConvergenceAngle(const WKSPoint* point, VARIANT_BOOL clockwise, double* angle) = 0;
};

struct IProjectedCoordinateSystemEdit : Interface<IProjectedCoordinateSystemEdit> {
    static constexpr GUID Id = Uuid("228D7220-D335-11D1-BC9B-0000F875BCCE");

    // `parameters` has 24 slots, each a parameter or null; without it a new projection brings its defaults.
    virtual HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                           const char16_t* remarks, const char16_t* usage, IGeographicCoordinateSystem* system,
                           ILinearUnit* unit, IProjection* projection, IParameter** parameters) = 0;
    virtual HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                             const VARIANT* remarks, const VARIANT* usage, const VARIANT* system, const VARIANT* unit,
                             const VARIANT* projection, const VARIANT* parameters) = 0;
};

struct IProjectedCoordinateSystemImpl : Interface<IProjectedCoordinateSystemImpl> {
    static constexpr GUID Id = Uuid("9D6052FE-7EB1-4416-A04A-1DD6FA5DE3B9");

    // Where the central meridian lies on the map, in parts; the arrays are lent.
    virtual HRESULT GetMeridianLine(uint32_t* pointCount, const WKSPoint** points, uint32_t* partCount,
                                    const int32_t** partSizes, VARIANT_BOOL* straight) = 0;
    virtual HRESULT GetUnitsPerMeter(double* units) = 0;
    virtual HRESULT GetSeamLines(IGeometryCollection** lines) = 0;  // geographic; null when the map has no inner tears
    virtual HRESULT PutInternalFlag(VARIANT_BOOL flag) = 0;
};

}  // namespace ZEPH
