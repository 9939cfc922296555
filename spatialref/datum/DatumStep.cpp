#include "spatialref/datum/DatumStep.h"

#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "transform/AffineTransformation2D.h"

namespace ZEPH {

DatumStep UnitAndMeridianChange(const DatumEnds& systems) {
    if (CountAlike(systems)) return {};
    const double halfCircle = HalfCircle(systems.to->unit->factor);
    const double ratio = halfCircle / HalfCircle(systems.from->unit->factor);
    const double shift = systems.PrimeMeridianShift() * halfCircle / 180;
    const auto change = Create<AffineTransformation2D>();
    change->Scale(ratio, ratio);
    change->Move(shift, 0);
    return {TransformDirection::Forward, ComPtr<IAffineTransformation2D3>(change)};
}

DatumStep StepBetween(const DatumEnds& systems) {
    if (!systems.from || !systems.to) throw FailedCall{E_INVALIDARG};
    auto& environment = SpatialReferenceEnvironment::OfThread();
    DirectedTransformation found = environment.Choices().FindChosen(systems);
    if (!found.transformation && environment.UsesDefaultTransformations()) {
        found = environment.Choices().FindDefault(systems);
    }
    if (!found.transformation || HasNoSteps(found.transformation.Get())) return UnitAndMeridianChange(systems);
    return {found.direction, std::move(found.transformation)};
}

std::optional<DatumStep> StepGiven(IUnknown* transformation, TransformDirection direction, const DatumEnds& systems) {
    auto given = Query<ITransformation>(transformation);
    if (!given) return std::nullopt;
    if (!systems.from || !systems.to) throw FailedCall{E_INVALIDARG};
    if (HasNoSteps(Query<IGeoTransformation>(given).Get())) return UnitAndMeridianChange(systems);
    if (IsSingle(transformation) && !Query<IDatumShift>(given)->Definition()) return std::nullopt;
    if (!Query<IDatumShift>(given)) return DatumStep{direction, std::move(given)};
    auto between = Between(systems, {direction, Query<IGeoTransformation>(given)});
    return DatumStep{between.direction, std::move(between.transformation)};
}

}  // namespace ZEPH
