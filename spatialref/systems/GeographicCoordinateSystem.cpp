/*
 * Serves a geographic coordinate system through its COM interfaces: its parts, its unit, and the
 * turn of longitudes in which it shows the world. The definition comes from Current() and is
 * replaced as a whole by Define, which DefineEx calls after converting its variants. The range of
 * longitudes is kept apart from it, in the system's own unit, and has to be dropped when the unit
 * changes. Angles from callers are converted on their way in and out by the ratio of half circles.
 */
#include "spatialref/systems/GeographicCoordinateSystem.h"

#include <cmath>

#include "spatialref/components/Datums.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/components/PrimeMeridian.h"

namespace ZEPH {

const ClassRow kGeographicCoordinateSystemClass = RowOf<GeographicCoordinateSystem>();

GeographicCoordinateSystem::GeographicCoordinateSystem(const projection::SystemPair& systems) {
    Put(systems);
    SetDefaults();
}

// The fixed flag makes Define refuse, so the definition cannot change under the projected system.
// The range of longitudes can still be set.
ComPtr<GeographicCoordinateSystem> GeographicCoordinateSystem::OfProjected(const projection::SystemPair& systems) {
    auto system = Create<GeographicCoordinateSystem>(systems);
    system->isFixed_ = true;
    return system;
}

ComPtr<GeographicCoordinateSystem> GeographicCoordinateSystem::CopyForProjected() const {
    auto copy = Copy();
    copy->isFixed_ = true;
    return copy;
}

// Half a turn in the system's own unit, 180 for degrees. The qualification is needed, as the
// member hides the free function of the same name.
double GeographicCoordinateSystem::HalfCircle() const { return ZEPH::HalfCircle(RadiansPerUnit()); }

double GeographicCoordinateSystem::SemiMajorAxis() const {
    return projection::ValueOf(projection::ValueOf(Current().datum).spheroid).semiMajor;
}

PrecisionTraits GeographicCoordinateSystem::Traits() const {
    return AngularTraits(RadiansPerUnit(), SemiMajorAxis(), MetersPerZUnit().value_or(1));
}

LongitudeRange GeographicCoordinateSystem::Longitudes() const {
    const auto [left, right] = longitudes_;
    // Without a left side the world is centred on zero. With only a left side, the right one
    // follows a full turn later: 0 gives 0 to 360.
    if (!HasValue(left)) return {-HalfCircle(), HalfCircle()};
    return {left, HasValue(right) ? right : left + 2 * HalfCircle()};
}

bool GeographicCoordinateSystem::HasLongitudesOf(const GeographicCoordinateSystem& other) const {
    return !(std::abs(Longitudes().left - other.Longitudes().left) > kSmallAngle / RadiansPerUnit());
}

// ISpatialReference4

HRESULT GeographicCoordinateSystem::GetZToXYUnitRatio(double* ratio) {
    // The angle that one unit of height spans on the equator. For metres, degrees and an axis of
    // 6378137 m, that is 1 / 6378137 / 0.0174533, or about 0.00000898. Without a unit of height,
    // metres are assumed.
    return Give(ratio, MetersPerZUnit().value_or(1) / SemiMajorAxis() / RadiansPerUnit());
}

// IGeographicCoordinateSystem

HRESULT GeographicCoordinateSystem::GetDatum(IDatum** datum) {
    return GiveObject(datum, [&] { return Create<Datum>(Current().datum); });
}

HRESULT GeographicCoordinateSystem::GetPrimeMeridian(IPrimeMeridian** primeMeridian) {
    return GiveObject(primeMeridian, [&] { return Create<PrimeMeridian>(Current().primeMeridian); });
}

HRESULT GeographicCoordinateSystem::GetCoordinateUnit(IAngularUnit** unit) {
    return GiveObject(unit, [&] { return Create<AngularUnit>(Current().unit); });
}

HRESULT GeographicCoordinateSystem::GetUnitExtents(double* halfCircle, double* smallAngle) {
    // Both pointers are checked before anything is written, so a failing call leaves neither value
    // half done.
    if (!halfCircle || !smallAngle) return E_POINTER;
    *halfCircle = HalfCircle();
    *smallAngle = kSmallAngle / RadiansPerUnit();
    return S_OK;
}

HRESULT GeographicCoordinateSystem::GetWorldExtent(WKSEnvelope* extent) {
    const double left = Longitudes().left, half = HalfCircle();
    // Starts at the left longitude chosen, so in degrees a system from 0 on has the world from 0
    // to 360 and from -90 to 90.
    return Give(extent, WKSEnvelope{left, -half / 2, left + 2 * half, half / 2});
}

HRESULT GeographicCoordinateSystem::GetUnitRatio(IGeographicCoordinateSystem* other, double* ratio) {
    if (!other || !ratio) return E_POINTER;
    // The start value keeps the division below defined when the other object fails; its result is
    // then passed on to the caller.
    double half = kNoValue, smallAngle;
    const HRESULT result = other->GetUnitExtents(&half, &smallAngle);
    *ratio = half / HalfCircle();
    return result;
}

// IGeographicCoordinateSystem2

HRESULT GeographicCoordinateSystem::GetLeftLongitude(VARIANT_BOOL inDegrees, double* longitude) {
    return Give(longitude, ConvertAngle(Longitudes().left, HalfCircle(), HalfCircleOfCaller(inDegrees)));
}

HRESULT GeographicCoordinateSystem::PutLeftLongitude(VARIANT_BOOL inDegrees, double longitude) {
    return PutLongitudes({.left = ConvertAngle(longitude, HalfCircleOfCaller(inDegrees), HalfCircle())});
}

HRESULT GeographicCoordinateSystem::PutLongitudes(const LongitudeRange& range) {
    // At 1e20 degrees, adding 360 changes nothing and the range would have no width. A longitude
    // that is no number fails here as well.
    if (!(range.left + 2 * HalfCircle() > range.left)) return E_INVALIDARG;  // too far away to tell longitudes apart
    longitudes_ = range;
    return S_OK;
}

HRESULT GeographicCoordinateSystem::GetRightLongitude(VARIANT_BOOL inDegrees, double* longitude) {
    return Give(longitude, ConvertAngle(Longitudes().right, HalfCircle(), HalfCircleOfCaller(inDegrees)));
}

HRESULT GeographicCoordinateSystem::PutRightLongitude(VARIANT_BOOL inDegrees, double longitude) {
    const double right = ConvertAngle(longitude, HalfCircleOfCaller(inDegrees), HalfCircle());
    // Keeps the right side as given too, since subtracting a turn and adding it again could change
    // its last digits.
    return PutLongitudes({right - 2 * HalfCircle(), right});
}

// The turn that holds most of the extent. Where two hold as much, the one round zero comes first, then the eastern one.
HRESULT GeographicCoordinateSystem::FitLongitudeRange(const WKSEnvelope* extent) {
    // An empty extent leaves the range as it is, whereas a null one resets it to the default
    // below.
    if (extent && IsEmpty(*extent)) return S_OK;
    const double half = HalfCircle(), smallAngle = kSmallAngle / RadiansPerUnit();
    longitudes_ = {};
    if (!extent) return S_OK;
    const bool isSingle = extent->xMin == extent->xMax;
    double most = 0;
    bool found = false;
    // In degrees the turns begin at -180, 0 and -360. An extent from 170 to 190 has 10 degrees in
    // the first and 20 in the second, so 0 wins; the third holds none of it.
    for (const double left : {-half, 0., -2 * half}) {
        const double held = std::min(left + 2 * half, extent->xMax) - std::max(left, extent->xMin);
        const bool isMore = held > most + smallAngle;
        // An extent that merely ends at a turn's edge does not count, but a single longitude holds
        // zero everywhere and must. One slightly outside, by rounding, is accepted too.
        const bool touches = held >= -smallAngle && (held != 0 || isSingle);
        if (!isMore && (found || !touches)) continue;
        longitudes_.left = left;
        // A mere touch does not change the most held so far, so a slightly negative overlap cannot
        // make the next turn look better than it is.
        most = isMore ? held : most;
        found = true;
    }
    return S_OK;
}

// IGeographicCoordinateSystemEdit

HRESULT GeographicCoordinateSystem::Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                                           const char16_t* remarks, const char16_t* usage, IDatum* datum,
                                           IPrimeMeridian* primeMeridian, IAngularUnit* unit) {
    if (isFixed_) return E_FAIL;
    return AtBoundary([&] {
        // A reference into the present definition, to be used only before Redefine replaces it. It
        // fills in for the parts passed as null.
        const auto& now = Current();
        auto made = projection::MakeGeogCS(
            ChooseName(name, now.name, "Undefined_GCS_Name"), datum ? DefinitionOf<Datum>(datum) : now.datum,
            primeMeridian ? DefinitionOf<PrimeMeridian>(primeMeridian) : now.primeMeridian,
            unit ? DefinitionOf<AngularUnit>(unit) : now.unit);
        if (!made) return Report<IGeographicCoordinateSystemEdit>(kUndefinable);
        // The labels are complete before the definition changes, so a failure while making them
        // leaves both as they were.
        Labels labels = Labels::AllOf(alias, abbreviation, remarks, usage);
        Check(Redefine(std::move(made)));
        labels_ = std::move(labels);
        // The range is stored as numbers in the old unit. A left side of -180 degrees would be
        // read as -180 radians.
        if (unit) longitudes_ = {};
        return S_OK;
    });
}

HRESULT GeographicCoordinateSystem::DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                                             const VARIANT* remarks, const VARIANT* usage, const VARIANT* datum,
                                             const VARIANT* primeMeridian, const VARIANT* unit) {
    return AtBoundary([&] {
        const Arguments given(kClass, IGeographicCoordinateSystemEdit::Id, Arguments::ForNoText::ResultOfConversion);
        // The holders and the objects below own what Define gets as bare pointers, so they must
        // live until it returns. The order is that of Define's parameters, not of the numbers.
        const TextHolder texts[] = {given.Text(name, 360), given.Text(alias, 359), given.Text(abbreviation, 357),
                                    given.Text(remarks, 358), given.Text(usage, 361)};
        const auto givenDatum = given.Object<IDatum>(datum, 362);
        const auto givenMeridian = given.Object<IPrimeMeridian>(primeMeridian, 363);
        const auto givenUnit = given.Object<IAngularUnit>(unit, 356);
        return Define(texts[0].Get(), texts[1].Get(), texts[2].Get(), texts[3].Get(), texts[4].Get(), givenDatum.Get(),
                      givenMeridian.Get(), givenUnit.Get());
    });
}

}  // namespace ZEPH
