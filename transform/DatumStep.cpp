/*
 * Settles which transformation takes coordinates from one geographic system to another. A chosen,
 * default or given transformation is used where there is one; otherwise UnitAndMeridianChange
 * supplies a plain scale and move.
 */
#include "transform/DatumStep.h"

#include <cmath>

#include "spatialref/GeodeticFrame.h"
#include "spatialref/SpatialReferenceEnvironment.h"
#include "transform/AffineTransformation2D.h"

namespace ZEPH {

ComPtr<ITransformation> UnitAndMeridianChange(const projection::GeogCS& from, const projection::GeogCS& to) {
    const double halfCircle = HalfCircle(to.unit->factor), ratio = halfCircle / HalfCircle(from.unit->factor);
    // The longitudes are in degrees, the shift in the target's unit. With half circles of 200 in
    // the target and 180 in the source, the ratio is 1.11, and meridians 9 degrees apart give a
    // shift of 10.
    const double shift = (from.primeMeridian->longitude - to.primeMeridian->longitude) * halfCircle / 180;
    if (std::abs(ratio - 1) <= 1e-6 && shift == 0) return nullptr;
    const auto change = Create<AffineTransformation2D>();
    change->Scale(ratio, ratio);
    // Follows the scaling, because the shift is already in the target's unit and must not be
    // scaled again.
    change->Move(shift, 0);
    return ComPtr<IAffineTransformation2D3>(change);
}

DatumStep StepBetween(const GeogCSHandle& from, const GeogCSHandle& to) {
    auto& environment = SpatialReferenceEnvironment::OfThread();
    TransformationChoices& choices = environment.Choices();
    DirectedTransformation found;
    if (const auto* chosen = choices.FindChosen(from, to)) {
        // A choice without steps leaves found empty and still keeps the default from being looked
        // up.
        if (!HasNoSteps(chosen->transformation.Get())) found = *chosen;
    } else if (environment.UsesDefaultTransformations()) {
        found = choices.FindDefault(from, to);
    }
    if (found.transformation) return {found.direction, found.transformation};
    return {TransformDirection::Forward, UnitAndMeridianChange(*from, *to)};
}

std::optional<DatumStep> StepGiven(IUnknown* transformation, TransformDirection direction, const projection::GeogCS& from,
                                   const projection::GeogCS& to) {
    const auto given = Query<IGeoTransformation>(transformation);
    if (HasNoSteps(given.Get())) return DatumStep{TransformDirection::Forward, UnitAndMeridianChange(from, to)};
    const auto own = Query<IDatumShift>(given);
    // A chain has no definition either, so it must be told apart from a single transformation that
    // is empty.
    if (own && !own->Definition() && !Query<ICompositeGeoTransformation>(given)) return std::nullopt;
    auto usable = Query<ITransformation>(transformation);
    return usable ? std::optional<DatumStep>({direction, std::move(usable)}) : std::nullopt;
}

}  // namespace ZEPH
