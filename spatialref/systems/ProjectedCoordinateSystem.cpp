/*
 * Answers for a projected system from one definition, and changes it by building a new definition
 * and passing that to Redefine. What is derived from the definition, namely the geographic side,
 * the corners of the horizon and the meridian line, is kept until Changed drops it. The geographic
 * side is made on first use and owned through an atomic raw pointer that counts for one reference.
 * Edits by name, by unit or through Define end in Redefine, while heights are passed on to the
 * side and then to the base.
 */
#include "spatialref/systems/ProjectedCoordinateSystem.h"

#include <cmath>

#include "math/base/Numbers.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/components/MapProjection.h"
#include "spatialref/components/Parameter.h"

namespace ZEPH {

const ClassRow kProjectedCoordinateSystemClass = RowOf<ProjectedCoordinateSystem>();

// Both failures carry the number 240 and differ in the code returned: one for a name the
// definition lacks, the other for a given parameter without a valid index.
static constexpr Failure kWrongParameter{SPATIALREF_E_WRONG_PARAMETER, 240};
static constexpr Failure kUnnamedParameter{SPATIALREF_E_UNDEFINED, 240};

ProjectedCoordinateSystem::ProjectedCoordinateSystem(const projection::SystemPair& systems) {
    // The definition goes in first, because HorizonGrid takes the unit and the shape of the map
    // from it.
    Put(systems);
    SetDefaults();
}

// The grid reaches over the whole map. Whole numbers at its corner keep whole coordinates whole.
XYGrid ProjectedCoordinateSystem::HorizonGrid(bool highPrecision) const {
    // A definition whose map has no known shape offers no extent to cover, so its grid is laid
    // around zero.
    if (definition_ && !ShapeOf(*definition_)) return XYGridAroundZero(Traits(), highPrecision);
    // The extent is in meters and the grid in map units. In feet of 0.3048 m, an xMin of -1000 m
    // becomes -3280.84 and is floored to -3281. Rounding outwards at both ends keeps the whole map
    // inside.
    const double scale = 1 / MetersPerUnit();
    const WKSEnvelope& extent = Shape().extent;
    return LinearXYGrid(Traits(),
                        {std::floor(extent.xMin * scale), std::floor(extent.yMin * scale),
                         std::ceil(extent.xMax * scale), std::ceil(extent.yMax * scale)},
                        highPrecision);
}

HRESULT ProjectedCoordinateSystem::Changed() {
    // A side made for the old definition would give wrong answers, so it is let go here and the
    // next call of Geographic makes a new one.
    PutGeographic(nullptr);
    horizonCorners_.Reset();
    meridianLine_.Reset();
    return S_OK;
}

// Without heights, they count as the map does.
HRESULT ProjectedCoordinateSystem::GetZToXYUnitRatio(double* ratio) {
    const std::optional<double> meters = MetersPerZUnit();
    // Heights in meters over a map in feet of 0.3048 m give 1 / 0.3048, about 3.28.
    return Give(ratio, meters ? *meters / MetersPerUnit() : 1);
}

// The geographic side is an object of its own, with the map's heights. What callers have set there, above all the range
// of longitudes, lasts until the definition changes.

GeographicCoordinateSystem& ProjectedCoordinateSystem::Geographic() {
    // Several threads may find no side and each make one, but a single one gets into the slot. The
    // heights are set before that, so no other thread sees a side without them.
    GeographicCoordinateSystem* first = geographic_;
    if (first) return *first;
    auto made = GeographicCoordinateSystem::OfProjected({Current().geographic, GetSystems().vertical});
    made->PutVerticalCoordinateSystem(heights_.Get());
    // The winner detaches its object, so the slot keeps that reference. For a loser,
    // compare_exchange_strong has put the winner's pointer in first, and its own object is
    // released on return.
    return geographic_.compare_exchange_strong(first, made.Get()) ? *made.Detach() : *first;
}

void ProjectedCoordinateSystem::PutGeographic(ComPtr<GeographicCoordinateSystem> system) noexcept {
    if (system) system->PutVerticalCoordinateSystem(heights_.Get());
    // The exchange hands over ownership in both directions: the slot takes the new reference, and
    // Adopt takes the old one without counting it again. The old side is unlocked before that
    // reference is released at the end.
    const auto old = ComPtr<GeographicCoordinateSystem>::Adopt(geographic_.exchange(system.Detach()));
    if (old) old->LeaveProjected();
}

void ProjectedCoordinateSystem::CopyRestOf(const ProjectedCoordinateSystem& source) {
    // Without a side in the source there is nothing to copy, and this object makes its own when
    // asked.
    if (const GeographicCoordinateSystem* theirs = source.geographic_) PutGeographic(theirs->CopyForProjected());
}

void ProjectedCoordinateSystem::TakeRestOf(ProjectedCoordinateSystem& source) noexcept {
    // The source's slot is emptied directly and not through PutGeographic, which would call
    // LeaveProjected and unlock a side that still belongs to a map.
    PutGeographic(ComPtr<GeographicCoordinateSystem>::Adopt(source.geographic_.exchange(nullptr)));
}

HRESULT ProjectedCoordinateSystem::PutVerticalCoordinateSystem(IVerticalCoordinateSystem* system) {
    // A side that exists must follow at once. One that is made later gets the heights from
    // heights_.
    if (GeographicCoordinateSystem* geographic = geographic_) geographic->PutVerticalCoordinateSystem(system);
    return CoordinateSystem::PutVerticalCoordinateSystem(system);
}

HRESULT ProjectedCoordinateSystem::GetGeographicCoordinateSystem(IGeographicCoordinateSystem** system) {
    // The caller receives a reference of its own, so the object outlives a change of the
    // definition, though it no longer belongs to this map then.
    return GiveObject(system, [&] { return ComPtr<GeographicCoordinateSystem>(&Geographic()); });
}

// Parts

HRESULT ProjectedCoordinateSystem::GetProjection(IProjection** projection) {
    return GiveObject(projection, [&] { return Create<MapProjection>(Current().projection); });
}

HRESULT ProjectedCoordinateSystem::GetParameters(IParameter** parameters) {
    return AtBoundary([&] { return GiveParameters(parameters, ParametersOf(Current()), true); });
}

HRESULT ProjectedCoordinateSystem::GetParameters(SAFEARRAY** parameters) {
    return AtBoundary([&] { return GiveParameters(parameters, ParametersOf(Current())); });
}

HRESULT ProjectedCoordinateSystem::GetCoordinateUnit(ILinearUnit** unit) {
    return GiveObject(unit, [&] { return Create<LinearUnit>(Current().unit); });
}

HRESULT ProjectedCoordinateSystem::GetUnitExtents(double* halfCircle, double* smallAngle) {
    // Both pointers are checked before either is written, so a refused call changes nothing.
    if (!halfCircle || !smallAngle) return E_POINTER;
    *halfCircle = HalfCircle(RadiansPerUnit());
    *smallAngle = kSmallAngle / RadiansPerUnit();
    return S_OK;
}

// Named parameters

static const projection::Parameter* Find(const projection::ParameterList& list, std::string_view name) {
    // Slots of the list may be empty. The pointer returned is owned by the list, so callers must
    // keep the list alive while they use it.
    for (const auto& parameter : list) {
        if (parameter && EqualNoCase(std::string_view(parameter->name), name)) return parameter.get();
    }
    return nullptr;
}

HRESULT ProjectedCoordinateSystem::GetNamed(std::string_view name, double* value) {
    if (!value) return E_POINTER;
    return AtBoundary([&] {
        const auto list = ParametersOf(Current());
        const auto* parameter = Find(list, name);
        return parameter ? Give(value, parameter->value) : Report<IProjectedCoordinateSystem>(kWrongParameter);
    });
}

HRESULT ProjectedCoordinateSystem::GetOffset(std::string_view name, double* value) {
    // A map that lacks the offset still reports the failure, but a caller who ignores it reads 0
    // instead of an undefined value.
    if (value) *value = 0;
    return GetNamed(name, value);
}

HRESULT ProjectedCoordinateSystem::PutNamed(std::string_view name, double value) {
    return AtBoundary([&] {
        const auto list = ParametersOf(Current());
        const auto* parameter = Find(list, name);
        if (!parameter) return Report<IProjectedCoordinateSystem>(kWrongParameter);
        // The name serves to find the parameter, and its index to replace it.
        return Redefine(WithParameter(Current(), static_cast<projection::ParameterIndex>(parameter->index), value));
    });
}

HRESULT ProjectedCoordinateSystem::GetCentralMeridian(VARIANT_BOOL inDegrees, double* longitude) {
    const HRESULT result = GetNamed("Central_Meridian", longitude);
    if (Failed(result) || !inDegrees) return result;
    // GetNamed has left the value in the system's angular unit. It is scaled by the half circles,
    // 10 grads to 9 degrees, and then wrapped by full turns. Without inDegrees it is given as
    // stored, unwrapped.
    return Give(longitude, WrapAngle(ConvertAngle(*longitude, HalfCircle(RadiansPerUnit()), 180), 360));
}

HRESULT ProjectedCoordinateSystem::PutCentralMeridian(VARIANT_BOOL inDegrees, double longitude) {
    const double half = HalfCircle(RadiansPerUnit());
    // The reverse of the getter, without wrapping: 9 degrees are stored as 10 grads.
    return PutNamed("Central_Meridian", inDegrees ? ConvertAngle(longitude, 180, half) : longitude);
}

HRESULT ProjectedCoordinateSystem::ChangeUnits(ILinearUnit* linearUnit, IAngularUnit* angularUnit) {
    return AtBoundary([&]() -> HRESULT {
        const auto linear = DefinitionOf<LinearUnit>(linearUnit);
        const auto angular = DefinitionOf<AngularUnit>(angularUnit);
        // A null unit is allowed, but a unit object that yields no definition is an error. The two
        // must be told apart here, because both reach WithUnits as null.
        if ((linearUnit && !linear) || (angularUnit && !angular)) return E_INVALIDARG;
        return Redefine(WithUnits(Current(), linear, angular));
    });
}

HRESULT ProjectedCoordinateSystem::IsEqualExceptNames(IProjectedCoordinateSystem* other, VARIANT_BOOL* equal) {
    return AtBoundary([&] {
        const auto* theirs = Own<ProjectedCoordinateSystem>(other);
        // Without a definition on both sides there is nothing to compare, so an object then equals
        // itself alone. An object of a foreign class yields null and is unequal.
        if (!theirs || !definition_ || !theirs->definition_) return AnswerOptional(equal, theirs == this);
        return AnswerOptional(equal, EqualWithoutNames(*definition_, *theirs->definition_));
    });
}

// IProjectedCoordinateSystemEdit

HRESULT ProjectedCoordinateSystem::Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                                          const char16_t* remarks, const char16_t* usage,
                                          IGeographicCoordinateSystem* system, ILinearUnit* unit,
                                          IProjection* projection, IParameter** parameters) {
    return AtBoundary([&] {
        const auto& now = Current();
        projection::ParameterList list;
        // The present parameters are kept if neither a projection nor parameters are given. A new
        // projection alone starts from an empty list, and given parameters replace the old ones as
        // a whole.
        if (!parameters && !projection) list = ParametersOf(now);
        // The caller's array must have kParameterCount entries, with null for those not used.
        for (size_t i = 0; parameters && i < projection::kParameterCount; ++i) {
            auto given = DefinitionOf<Parameter>(parameters[i]);
            if (!given) continue;
            if (given->index < 0) return Report<IProjectedCoordinateSystemEdit>(kUnnamedParameter);
            const int index = given->index;
            // The index decides the place, not the order in the array, so of two parameters with
            // the same index the later one stays.
            list[static_cast<size_t>(index)] = std::move(given);
        }
        // Null arguments fall back to the present parts. An object that is given but has no
        // definition does not fall back.
        auto made = projection::MakeProjCS(ChooseName(name, now.name, "Undefined_PCS_Name"),
                                           system ? DefinitionOf<GeographicCoordinateSystem>(system) : now.geographic,
                                           projection ? DefinitionOf<MapProjection>(projection) : now.projection, list,
                                           unit ? DefinitionOf<LinearUnit>(unit) : now.unit);
        if (!made) return Report<IProjectedCoordinateSystemEdit>(kUndefinable);
        // The labels are built before the definition changes and moved in after it has, so a
        // failure at either step leaves the old labels.
        Labels labels = Labels::AllOf(alias, abbreviation, remarks, usage);
        Check(Redefine(std::move(made)));
        labels_ = std::move(labels);
        return S_OK;
    });
}

HRESULT ProjectedCoordinateSystem::DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                                            const VARIANT* remarks, const VARIANT* usage, const VARIANT* system,
                                            const VARIANT* unit, const VARIANT* projection, const VARIANT* parameters) {
    return AtBoundary([&] {
        // Unpacks the variants and leaves the work to Define. The holders and pointers are locals
        // because Define receives plain pointers into them.
        const Arguments given(kClass, IProjectedCoordinateSystemEdit::Id);
        const TextHolder texts[] = {given.Text(name, 390), given.Text(alias, 393), given.Text(abbreviation, 394),
                                    given.Text(remarks, 392), given.Text(usage, 391)};
        const auto geographic = given.Object<IGeographicCoordinateSystem>(system, 389);
        const auto linear = given.Object<ILinearUnit>(unit, 388);
        const auto method = given.Object<IProjection>(projection, 387);
        const auto list = given.Objects<IParameter>(parameters);
        IParameter* parameters[projection::kParameterCount] = {};
        // Entries beyond kParameterCount are dropped, and slots left over stay null, which Define
        // skips.
        for (size_t i = 0; list && i < std::min(list->size(), std::size(parameters)); ++i)
            parameters[i] = (*list)[i].Get();
        // A missing list and an empty one differ: null lets Define keep the present parameters if
        // no projection is given, while an empty list arrives as an array of nulls and clears
        // them.
        return Define(texts[0].Get(), texts[1].Get(), texts[2].Get(), texts[3].Get(), texts[4].Get(), geographic.Get(),
                      linear.Get(), method.Get(), list ? parameters : nullptr);
    });
}

}  // namespace ZEPH
