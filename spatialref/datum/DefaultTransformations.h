// Which datum transformation leads from one system to another where nobody has chosen one, by a table among the
// library's data files.

#pragma once

#include "projection/datum/TransformationCandidates.h"

namespace ZEPH {

// One step or two; none when the table has nothing for the systems.
projection::Chain DefaultTransformation(const projection::GeogCS& from, const projection::GeogCS& to);

}  // namespace ZEPH
