// A projected coordinate system: a map of a geographic one. Its methods stand by subject:
//
//     ProjectedCoordinateSystem.cpp   the definition and its parts
//     ProjectedMap.cpp                points on the map and the map's shape

#pragma once

#include <atomic>

#include "spatialref/systems/CoordinateSystem.h"
#include "spatialref/systems/GeographicCoordinateSystem.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

// Answers come from the definition that Current() gives and from the map description that
// ShapeOf() finds for it. The getters and setters of parameters lead to GetNamed, GetOffset and
// PutNamed, the questions about poles and other traits to GiveFlags and HasFlag. The geographic
// side, the horizon's corners and the meridian line are kept beside the definition, made on
// demand, and must match it.
class ProjectedCoordinateSystem final
    : public CoordinateSystem<ProjectedCoordinateSystem, projection::ProjCS, IProjectedCoordinateSystem5,
                              IProjectedCoordinateSystem4GEN, IProjectedCoordinateSystemEdit,
                              IProjectedCoordinateSystemImpl> {
public:
    using Kind = IProjectedCoordinateSystem;
    static constexpr ClassInfo kClass{CLSID_ProjectedCoordinateSystem, u"ProjectedCoordinateSystem",
                                      u"\"zeph.ProjectedCoordinateSystem\"", kSpatialReferenceHelp};
    // The versions in savedAs lie on both sides of tolerances: 2 and 3 are below 5, both 6 are
    // above. That agrees with the test ReadsWhatItWrites, where a system with a tolerance of its
    // own comes back exactly equal from versions 2 and 3 but not from 0 and 1.
    static constexpr SystemForm kForm{.info = kClass,
                                      .kind = projection::kProjectedSystem,
                                      .notThisKind = {SPATIALREF_E_NOT_PROJECTED, 300},
                                      .unreadable = {E_FAIL, 0},
                                      .savedAs = {2, 3, 6, 6},
                                      .longitudes = SystemForm::kNever,
                                      .grid = 3,
                                      .gridPrecision = 4,
                                      .tolerances = 5,
                                      .heights = 6,
                                      .newest = 7};
    static constexpr Failure kNotOfClass = InvalidArgument(386);

    ProjectedCoordinateSystem() = default;
    explicit ProjectedCoordinateSystem(const projection::SystemPair& systems);  // with the default precision
    // geographic_ is a counted raw pointer in an atomic, which releases nothing by itself, so the
    // count has to be given up here. A geographic side that a caller still holds lives on, and can
    // be edited again once its map is gone.
    ~ProjectedCoordinateSystem() { PutGeographic(nullptr); }

    // For PreciseReference
    PrecisionTraits Traits() const { return LinearTraits(MetersPerUnit(), MetersPerZUnit().value_or(1)); }
    XYGrid HorizonGrid(bool highPrecision) const;

    // For CoordinateSystem
    uint64_t OwnMemory() const { return sizeof *this + MemoryOf(static_cast<IClone*>(geographic_.load())); }
    void CopyRestOf(const ProjectedCoordinateSystem& source);
    void TakeRestOf(ProjectedCoordinateSystem& source) noexcept;

    HRESULT Changed() override;
    HRESULT PutVerticalCoordinateSystem(IVerticalCoordinateSystem* system) override;
    HRESULT GetZToXYUnitRatio(double* ratio) override;

    // ProjectedSystem

    HRESULT GetUsage(BSTR* usage) override { return CoordinateSystem::GetUsage(usage); }
    // The side belongs to this map while the map lives: it refuses
    // IGeographicCoordinateSystemEdit, and Assign on it fails with E_FAIL. A system without a
    // definition answers S_OK here too.
    HRESULT GetGeographicCoordinateSystem(IGeographicCoordinateSystem** system) override;
    HRESULT GetProjection(IProjection** projection) override;
    // The caller passes room for kMaxParameters pointers. Entries without a parameter come back
    // null, and the caller has to release the others.
    HRESULT GetParameters(IParameter** parameters) override;
    // An array from here can go straight into DefineEx of another system.
    HRESULT GetParameters(SAFEARRAY** parameters) override;
    HRESULT GetCoordinateUnit(ILinearUnit** unit) override;

    // Points are replaced where they stand. One that the map cannot show becomes empty and turns
    // the result into S_FALSE, while its neighbours are still converted.
    HRESULT Forward(int32_t count, WKSPoint* points) override;
    HRESULT Forward(SAFEARRAY** points) override;
    HRESULT Inverse(int32_t count, WKSPoint* points) override;
    HRESULT Inverse(SAFEARRAY** points) override;
    HRESULT InverseFromLongitude(double leftLongitude, int32_t count, WKSPoint* points) override;
    HRESULT InverseFromLongitude(double leftLongitude, SAFEARRAY** points) override;

    HRESULT GetHorizonRectangleCount(int32_t* count) override;
    HRESULT GetHorizonRectangle(int32_t index, HorizonRectangle** rectangle) override;

    // This pair lets its caller ask for degrees; the named parameters below have no such choice
    // and count in the units of the system.
    HRESULT GetCentralMeridian(VARIANT_BOOL inDegrees, double* longitude) override;
    HRESULT PutCentralMeridian(VARIANT_BOOL inDegrees, double longitude) override;
    // A name that the projection does not use gives SPATIALREF_E_WRONG_PARAMETER and leaves the
    // caller's variable as it was. The Mercator map of a UTM zone, for instance, has a
    // Scale_Factor but no Standard_Parallel_1.
    HRESULT GetLongitudeOfOrigin(double* longitude) override { return GetNamed("Longitude_of_Origin", longitude); }
    HRESULT PutLongitudeOfOrigin(double longitude) override { return PutNamed("Longitude_of_Origin", longitude); }
    HRESULT GetLatitudeOf1stPoint(double* latitude) override { return GetNamed("Latitude_of_1st_Point", latitude); }
    HRESULT PutLatitudeOf1stPoint(double latitude) override { return PutNamed("Latitude_of_1st_Point", latitude); }
    HRESULT GetLatitudeOf2ndPoint(double* latitude) override { return GetNamed("Latitude_of_2nd_Point", latitude); }
    HRESULT PutLatitudeOf2ndPoint(double latitude) override { return PutNamed("Latitude_of_2nd_Point", latitude); }
    // The two false offsets are read through GetOffset, so a caller who ignores the failure goes
    // on with 0, which shifts nothing, and not with an old value.
    HRESULT GetFalseEasting(double* easting) override { return GetOffset("False_Easting", easting); }
    HRESULT PutFalseEasting(double easting) override { return PutNamed("False_Easting", easting); }
    HRESULT GetFalseNorthing(double* northing) override { return GetOffset("False_Northing", northing); }
    HRESULT PutFalseNorthing(double northing) override { return PutNamed("False_Northing", northing); }
    HRESULT GetCentralParallel(double* latitude) override { return GetNamed("Central_Parallel", latitude); }
    HRESULT PutCentralParallel(double latitude) override { return PutNamed("Central_Parallel", latitude); }
    HRESULT GetStandardParallel1(double* latitude) override { return GetNamed("Standard_Parallel_1", latitude); }
    HRESULT PutStandardParallel1(double latitude) override { return PutNamed("Standard_Parallel_1", latitude); }
    HRESULT GetStandardParallel2(double* latitude) override { return GetNamed("Standard_Parallel_2", latitude); }
    HRESULT PutStandardParallel2(double latitude) override { return PutNamed("Standard_Parallel_2", latitude); }
    HRESULT GetLongitudeOf1stPoint(double* longitude) override { return GetNamed("Longitude_of_1st_Point", longitude); }
    HRESULT PutLongitudeOf1stPoint(double longitude) override { return PutNamed("Longitude_of_1st_Point", longitude); }
    HRESULT GetLongitudeOf2ndPoint(double* longitude) override { return GetNamed("Longitude_of_2nd_Point", longitude); }
    HRESULT PutLongitudeOf2ndPoint(double longitude) override { return PutNamed("Longitude_of_2nd_Point", longitude); }
    HRESULT GetScaleFactor(double* factor) override { return GetNamed("Scale_Factor", factor); }
    HRESULT PutScaleFactor(double factor) override { return PutNamed("Scale_Factor", factor); }
    HRESULT GetAzimuth(double* azimuth) override { return GetNamed("Azimuth", azimuth); }
    HRESULT PutAzimuth(double azimuth) override { return PutNamed("Azimuth", azimuth); }
    HRESULT GetLongitudeOfCenter(double* longitude) override { return GetNamed("Longitude_of_Center", longitude); }
    HRESULT PutLongitudeOfCenter(double longitude) override { return PutNamed("Longitude_of_Center", longitude); }
    HRESULT GetLatitudeOfCenter(double* latitude) override { return GetNamed("Latitude_of_Center", latitude); }
    HRESULT PutLatitudeOfCenter(double latitude) override { return PutNamed("Latitude_of_Center", latitude); }
    HRESULT GetPseudoStandardParallel1(double* latitude) override {
        return GetNamed("Pseudo_Standard_Parallel_1", latitude);
    }
    HRESULT PutPseudoStandardParallel1(double latitude) override {
        return PutNamed("Pseudo_Standard_Parallel_1", latitude);
    }
    HRESULT GetXScale(double* scale) override { return GetNamed("X_Scale", scale); }
    HRESULT PutXScale(double scale) override { return PutNamed("X_Scale", scale); }
    HRESULT GetYScale(double* scale) override { return GetNamed("Y_Scale", scale); }
    HRESULT PutYScale(double scale) override { return PutNamed("Y_Scale", scale); }
    HRESULT GetXYPlaneRotation(double* angle) override { return GetNamed("XY_Plane_Rotation", angle); }
    HRESULT PutXYPlaneRotation(double angle) override { return PutNamed("XY_Plane_Rotation", angle); }
    HRESULT GetLatitudeOfOrigin(double* latitude) override { return GetNamed("Latitude_of_Origin", latitude); }
    HRESULT PutLatitudeOfOrigin(double latitude) override { return PutNamed("Latitude_of_Origin", latitude); }
    HRESULT GetHeight(double* height) override { return GetNamed("Height", height); }
    HRESULT PutHeight(double height) override { return PutNamed("Height", height); }

    HRESULT GetUnitExtents(double* halfCircle, double* smallAngle) override;
    HRESULT GetGeographicHorizon(WKSEnvelope* envelope, VARIANT_BOOL* included, IGeometry** polygon) override;
    HRESULT GetShiftedGeographicHorizon(int32_t turns, IGeometry** polygon) override;
    HRESULT ChangeUnits(ILinearUnit* linearUnit, IAngularUnit* angularUnit) override;
    // The result itself tells the answer, S_OK or S_FALSE, so equal may be null.
    HRESULT IsEqualExceptNames(IProjectedCoordinateSystem* other, VARIANT_BOOL* equal) override;

    // IProjectedCoordinateSystem5

    HRESULT GetProjectedHorizon(WKSEnvelope* envelope, VARIANT_BOOL* included, IGeometry** polygon) override;
    HRESULT GetCentralLongitude(double* longitude) override;
    // The sign picks the pole and is also the sign of its latitude in GetPole.
    HRESULT GetNorthPole(WKSPoint* pole) override { return GetPole(1, pole); }
    HRESULT GetSouthPole(WKSPoint* pole) override { return GetPole(-1, pole); }
    // The numbers are shifts into one word of flags. Each pole has four bits, two for its kind and
    // below the next two for its shape: the north pole bits 0 to 3, the south pole bits 4 to 7.
    // The values of PoleKind and PoleShape must therefore stay equal to the bits stored there.
    HRESULT GetNorthPoleKind(PoleKind* kind) override { return GiveFlags(kind, 0); }
    HRESULT GetSouthPoleKind(PoleKind* kind) override { return GiveFlags(kind, 4); }
    HRESULT GetNorthPoleShape(PoleShape* shape) override { return GiveFlags(shape, 2); }
    HRESULT GetSouthPoleShape(PoleShape* shape) override { return GiveFlags(shape, 6); }
    HRESULT IsRepeating(VARIANT_BOOL* repeating) override { return HasFlag(repeating, projection::kRepeats); }
    HRESULT HasReservedProperty(VARIANT_BOOL* has) override { return HasFlag(has, kReservedFlag); }
    HRESULT IsWholeWorld(VARIANT_BOOL* wholeWorld) override { return HasFlag(wholeWorld, projection::kWholeWorld); }
    HRESULT IsCentralMeridianStraight(VARIANT_BOOL* straight) override {
        return HasFlag(straight, projection::kStraightMeridian);
    }
    HRESULT GetConvergenceAngle(const WKSPoint* point, VARIANT_BOOL clockwise, double* angle) override;

    // IProjectedCoordinateSystemEdit

    HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks,
                   const char16_t* usage, IGeographicCoordinateSystem* system, ILinearUnit* unit,
                   IProjection* projection, IParameter** parameters) override;
    // A null argument keeps the present part, so one part can be exchanged alone. The parameters
    // must come as an array of objects that really are parameters; a number, or an array with some
    // other object in it, gives E_INVALIDARG.
    HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation, const VARIANT* remarks,
                     const VARIANT* usage, const VARIANT* system, const VARIANT* unit, const VARIANT* projection,
                     const VARIANT* parameters) override;

    // IProjectedCoordinateSystemImpl

    HRESULT GetMeridianLine(uint32_t* pointCount, const WKSPoint** points, uint32_t* partCount,
                            const int32_t** partSizes, VARIANT_BOOL* straight) override;
    // The reciprocal of the unit's factor: a map in kilometres, with 1000 metres to the unit,
    // answers 0.001.
    HRESULT GetUnitsPerMeter(double* units) override { return Give(units, 1 / MetersPerUnit()); }
    HRESULT GetSeamLines(IGeometryCollection** lines) override;
    HRESULT PutInternalFlag(VARIANT_BOOL) override { return S_OK; }  // nothing depends on it

private:
    // It is tested against the same word as the flags of projection::MapFlags, so its bit, number
    // 9, must stay free there. It also lies above the eight bits that describe the poles.
    static constexpr uint32_t kReservedFlag = 0x200;  // beside projection::MapFlags

    // Map descriptions count in metres. Dividing by this factor brings them into the units of the
    // system, and forgetting it shows only on maps that are not in metres.
    double MetersPerUnit() const { return projection::ValueOf(Current().unit).factor; }
    // HalfCircle makes a half turn in the system's own angular unit out of this, 180 for degrees
    // and 200 for grads. The code for the map measures angles by that half turn, so that it need
    // not assume degrees.
    double RadiansPerUnit() const { return projection::ValueOf(projection::ValueOf(Current().geographic).unit).factor; }

    // By the name that the projection gives it. Values count in the system's own units.
    HRESULT GetNamed(std::string_view name, double* value);
    HRESULT GetOffset(std::string_view name, double* value);  // 0 where the map has none, though that is a failure
    // A value that would leave the map without points is refused with E_INVALIDARG, and the old
    // one stays: 0 as a scale factor, or 91 degrees as the latitude of origin. A successful change
    // drops the code, since the registry's system is no longer the one described.
    HRESULT PutNamed(std::string_view name, double value);

    // The system keeps the ownership, so a caller who stores the result has to count it himself.
    // OwnMemory loads the pointer directly instead, and so measures without making a side that
    // nobody has asked for.
    GeographicCoordinateSystem& Geographic();
    void PutGeographic(ComPtr<GeographicCoordinateSystem> system) noexcept;

    // Failure is an exception here, so calls belong inside AtBoundary. Methods that must also
    // answer without a map, such as the horizons, ask ShapeOf first.
    const projection::MapShape& Shape() const;  // fails without one
    // In the angular unit of the system, while the map's description has it in radians. It relies
    // on Shape() and fails with it.
    double CentralLongitude() const;
    // It reads the first record of the geographic horizon as a rectangle, so callers rule out
    // NeedsGeographicPolygon before. Without a map the rectangle is empty.
    WKSEnvelope GeographicRectangle() const;
    // side must be 1 or -1, because the latitude is multiplied by it.
    HRESULT GetPole(int side, WKSPoint* pole);
    // The body stands in ProjectedMap.cpp, which has to instantiate it for each type of flags used
    // above.
    template <class Flags>
    HRESULT GiveFlags(Flags* flags, int shift);
    HRESULT HasFlag(VARIANT_BOOL* answer, uint32_t flag);

    // Made when somebody asks: threads may share a system that nobody changes.
    std::atomic<GeographicCoordinateSystem*> geographic_ = nullptr;  // counted
    // The lower left corner comes first. Callers get a pointer into this very object, so it is
    // good no longer than the system itself.
    projection::Lazy<std::array<WKSPoint, 2>> horizonCorners_;       // lent to callers of GetHorizonRectangle
    // The southern end comes first, then the northern one.
    projection::Lazy<std::array<WKSPoint, 2>> meridianLine_;         // and of GetMeridianLine
};

}  // namespace ZEPH
