// The step between the datums of a projection, for those who go the rest of the way themselves.

#pragma once

#include "spatialref/projecting/PointProjection.h"

namespace ZEPH {

// Without a transformation where the datums are the same, or nothing leads from one to the other. Throws FailedCall.
DatumStep StepOf(const DatumEnds& systems, const ProjectionChoices& choices);

}  // namespace ZEPH
