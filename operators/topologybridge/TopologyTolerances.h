// How finely lines follow true curves for the topology engine.

#pragma once

#include "zeph/SpatialReferences.h"

namespace ZEPH::operators {

// From the tolerance of a reference and the one that it would have by default. Where curves come near others, lines
// stray from them by `fine` at most, elsewhere by `snap`.
struct TopologyTolerances {
    double fine, snap;
};
TopologyTolerances TopologyTolerancesOf(ISpatialReference&);

}  // namespace ZEPH::operators
