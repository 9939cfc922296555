// The step between the datums of a projection, for those who go the rest of the way themselves.

#pragma once

#include "spatialref/projecting/PointProjection.h"

namespace ZEPH {

// Without a transformation where the datums are the same, or nothing leads from one to the other. Throws FailedCall.
DatumStep StepOf(const DatumEnds& systems, const ProjectionChoices& choices);

// Throws FailedCall for null, and for a system that has been made and not yet defined.
void RequireDefined(const projection::GeogCS* system);

// As MapOf. Throws FailedCall for a system whose parameters make no map: nothing would arrive there.
std::shared_ptr<const projection::ProjCS> MapToDraw(const projection::SystemPair& systems);

}  // namespace ZEPH
