// What a projection does to coordinates between the datums of two geographic systems.

#pragma once

#include <optional>

#include "spatialref/datum/DatumShift.h"

namespace ZEPH {

// Null when coordinates stay as they are.
struct DatumStep {
    TransformDirection direction = TransformDirection::Forward;
    ComPtr<ITransformation> transformation;
};

// Between systems on the same datum, or for want of anything better: only units and prime meridians change.
DatumStep UnitAndMeridianChange(const DatumEnds& systems);

// What the thread's program has chosen, or the default if it wants defaults; else units and meridians alone change. Throws
// FailedCall for references that define no system.
DatumStep StepBetween(const DatumEnds& systems);

// The transformation that a caller gives to a projection, made fit for use: a chain without steps stands for a change
// of units and meridians alone. Nothing when it cannot be used.
std::optional<DatumStep> StepGiven(IUnknown* transformation, TransformDirection direction, const DatumEnds& systems);

}  // namespace ZEPH
