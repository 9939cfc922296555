// Whether the segments of a polycurve keep away from each other: the cheap proof that it needs no overlay.

#pragma once

#include "math/search/IndexedShape.h"

namespace ZEPH {

// Whether two segments come within the tolerance of each other elsewhere than at a vertex that they share. With n
// segments it takes about n log n steps, and fewer where they do.
bool MeetsItself(const IndexedShape& curves, const Tolerances& tolerances);

}  // namespace ZEPH
