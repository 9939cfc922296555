// Transformations that carry heights along.

#pragma once

#include "spatialref/datum/TransformationChoices.h"

namespace ZEPH {

// Between two references that both say what their heights mean: chosen by the program, else the default.
ComPtr<ITransformation> HeightTransformationBetween(ISpatialReference* from, ISpatialReference* to,
                                                    TransformDirection& direction);
// The same for projections under way, which take one default again and again.
ComPtr<ITransformation> HeightTransformationInUse(ISpatialReference* from, ISpatialReference* to,
                                                  TransformDirection& direction);

// All that could lead from the one to the other, best first.
std::vector<ComPtr<ITransformation>> HeightCandidates(ISpatialReference* from, ISpatialReference* to,
                                                      const projection::CandidateQuery& query);

}  // namespace ZEPH
