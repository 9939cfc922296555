// What a projection does to coordinates between the datums of two geographic systems.

#pragma once

#include "transform/TransformationChoices.h"

namespace ZEPH {

// Null when coordinates stay as they are.
struct DatumStep {
    TransformDirection direction = TransformDirection::Forward;
    ComPtr<ITransformation> transformation;
};

// From one unit and prime meridian to others, on the same datum or for want of anything better.
ComPtr<ITransformation> UnitAndMeridianChange(const projection::GeogCS& from, const projection::GeogCS& to);

// What the thread's program has chosen, or the default if it wants defaults; else units and meridians alone change.
DatumStep StepBetween(const GeogCSHandle& from, const GeogCSHandle& to);

// The transformation that a caller gives to a projection, made fit for use: a chain without steps stands for a change of
// units and meridians alone. Nothing when it cannot be used.
std::optional<DatumStep> StepGiven(IUnknown* transformation, TransformDirection direction, const projection::GeogCS& from,
                                   const projection::GeogCS& to);

}  // namespace ZEPH
