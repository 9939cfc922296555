// A geographic coordinate system: longitudes and latitudes on a spheroid, in the system's own unit and from its own
// prime meridian.

#pragma once

#include <atomic>

#include "spatialref/systems/CoordinateSystem.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

// An object is either free or the geographic side of a projected system. The flag isFixed_ tells
// which, and a caller that still holds the side after the projected system has dropped it can then
// edit it like a free one.
class GeographicCoordinateSystem final
    : public CoordinateSystem<GeographicCoordinateSystem, projection::GeogCS, IGeographicCoordinateSystem2,
                              IGeographicCoordinateSystemEdit, IGeographicCoordinateSystemImpl> {
public:
    using Kind = IGeographicCoordinateSystem;
    static constexpr ClassInfo kClass{CLSID_GeographicCoordinateSystem, u"GeographicCoordinateSystem",
                                      u"\"zeph.GeographicCoordinateSystem\"", kSpatialReferenceHelp};
    static constexpr SystemForm kForm{.info = kClass,
                                      .kind = projection::kGeographicSystem,
                                      .notThisKind = {SPATIALREF_E_NOT_GEOGRAPHIC, 299},
                                      .unreadable = GeneralFailure(459),
                                      .savedAs = {3, 4, 7, 7},
                                      .longitudes = 3,
                                      .grid = 4,
                                      .gridPrecision = 5,
                                      .tolerances = 6,
                                      .heights = 7,
                                      .newest = 8};
    static constexpr Failure kNotOfClass = InvalidArgument(355);

    GeographicCoordinateSystem() = default;
    explicit GeographicCoordinateSystem(const projection::SystemPair& systems);  // with the default precision

    // The geographic side of a projected system: it answers everything and refuses to change, until that one lets go.
    static ComPtr<GeographicCoordinateSystem> OfProjected(const projection::SystemPair& systems);
    // A copied projected system takes a copy of this side instead of sharing it, because
    // longitudes and heights set on one side would otherwise show up in the other map.
    ComPtr<GeographicCoordinateSystem> CopyForProjected() const;
    // Called by ProjectedCoordinateSystem::PutGeographic on the side it replaces. The object may
    // live on in the hands of callers, and its definition no longer has to match a map.
    void LeaveProjected() { isFixed_ = false; }

    // The answer depends on the moment of asking: the same ID is refused while the object is fixed
    // and granted after LeaveProjected.
    bool Withholds(const GUID& id) const { return isFixed_ && id == IGeographicCoordinateSystemEdit::Id; }

    // For PreciseReference
    PrecisionTraits Traits() const;
    XYGrid HorizonGrid(bool highPrecision) const { return AngularXYGrid(Traits(), highPrecision); }

    // For CoordinateSystem
    bool IsFixed() const { return isFixed_; }
    bool HasLongitudesOf(const GeographicCoordinateSystem& other) const;
    uint64_t OwnMemory() const { return 400; }
    LongitudeRange Longitudes() const;
    HRESULT PutLongitudes(const LongitudeRange& range);

    // Heights in meters on an axis of 6378137 m give 180 / pi / 6378137, about 8.983e-9 degrees a
    // meter. The ratio follows both units, so feet and grads change it too.
    HRESULT GetZToXYUnitRatio(double* ratio) override;

    // The qualified name matters: a plain GetUsage(usage) would call this override again without
    // end.
    HRESULT GetUsage(BSTR* usage) override { return CoordinateSystem::GetUsage(usage); }
    HRESULT GetDatum(IDatum** datum) override;
    HRESULT GetPrimeMeridian(IPrimeMeridian** primeMeridian) override;
    HRESULT GetCoordinateUnit(IAngularUnit** unit) override;
    // The half circle is counted in the system's own unit: 180 for degrees, 200 for grads.
    HRESULT GetUnitExtents(double* halfCircle, double* smallAngle) override;
    HRESULT GetWorldExtent(WKSEnvelope* extent) override;
    HRESULT GetUnitRatio(IGeographicCoordinateSystem* other, double* ratio) override;
    // With inDegrees the value is in degrees, otherwise in the system's unit, so -180 and -200 are
    // the same left end of a system in grads.
    HRESULT GetLeftLongitude(VARIANT_BOOL inDegrees, double* longitude) override;
    HRESULT PutLeftLongitude(VARIANT_BOOL inDegrees, double longitude) override;
    HRESULT GetRightLongitude(VARIANT_BOOL inDegrees, double* longitude) override;
    HRESULT PutRightLongitude(VARIANT_BOOL inDegrees, double longitude) override;
    HRESULT FitLongitudeRange(const WKSEnvelope* extent) override;

    // A part passed as null stays as it is. Giving just a unit keeps the datum, but the result no
    // longer has the factory code of the definition it came from.
    HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks,
                   const char16_t* usage, IDatum* datum, IPrimeMeridian* primeMeridian, IAngularUnit* unit) override;
    HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation, const VARIANT* remarks,
                     const VARIANT* usage, const VARIANT* datum, const VARIANT* primeMeridian,
                     const VARIANT* unit) override;

    HRESULT FromMGRS(const char16_t* text, MgrsFormat format, double* x, double* y) override;
    HRESULT ToMGRS(double x, double y, int32_t precision, VARIANT_BOOL round, MgrsFormat format, BSTR* text) override;
    HRESULT ToUSNG(double x, double y, int32_t precision, VARIANT_BOOL round, VARIANT_BOOL spaces, BSTR* text) override;
    HRESULT ToUTM(double x, double y, UtmLetter letter, BSTR* text) override;
    HRESULT ToGARS(double x, double y, BSTR* text) override;
    HRESULT ToGEOREF(double x, double y, int32_t precision, VARIANT_BOOL round, BSTR* text) override;
    HRESULT ToDD(double x, double y, int32_t precision, BSTR* text) override;
    HRESULT ToDDM(double x, double y, int32_t precision, BSTR* text) override;
    HRESULT ToDMS(double x, double y, int32_t precision, BSTR* text) override;
    HRESULT FromUSNG(const char16_t* text, double* x, double* y) override;
    HRESULT FromUTM(const char16_t* text, UtmLetter letter, double* x, double* y) override;
    HRESULT FromGARS(const char16_t* text, GarsCorner corner, double* x, double* y) override;
    HRESULT FromGEOREF(const char16_t* text, double* x, double* y) override;
    HRESULT FromDD(const char16_t* text, double* x, double* y) override;
    HRESULT FromDDM(const char16_t* text, double* x, double* y) override;
    HRESULT FromDMS(const char16_t* text, double* x, double* y) override;

private:
    // The factor of the unit is its size in radians, about 0.0174533 for a degree and 0.0157080
    // for a grad.
    double RadiansPerUnit() const { return projection::ValueOf(Current().unit).factor; }
    double SemiMajorAxis() const;
    double HalfCircle() const;
    // Gives the half circle in the unit the caller counts in, so that a longitude can be scaled
    // between two half circles: 100 grads are 100 * 180 / 200 = 90 degrees.
    double HalfCircleOfCaller(VARIANT_BOOL inDegrees) const { return inDegrees ? 180 : HalfCircle(); }

    std::atomic<bool> isFixed_ = false;  // threads that share the projected system may hold this one longer
};

}  // namespace ZEPH
