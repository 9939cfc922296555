// Lengths that follow from the tolerance of a spatial reference, and from the one that it would have by default.

#pragma once

#include "zeph/SpatialReferences.h"

namespace ZEPH::operators {

struct TopologyTolerances {
    double fine;  // half the smaller one: lines stray by no more from the curves that they replace
    double snap;  // the larger one
};
TopologyTolerances TopologyTolerancesOf(ISpatialReference&);

}  // namespace ZEPH::operators
