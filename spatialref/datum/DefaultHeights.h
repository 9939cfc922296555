// The ways by which points with heights go from one system to another where nobody has chosen one.

#pragma once

#include <vector>

#include "spatialref/datum/HeightChain.h"

namespace ZEPH {

// A geoid or an offset between tide gauges is made for one region, and a map can reach over several. So each point takes the
// best way that is made for its place. One whose data files are there comes before one that misses its own.
class DefaultHeights {
public:
    struct Way {
        projection::Chain steps;
        std::optional<projection::Region> area;  // for which it is made
    };

    // One way at least, best first. Positions end in the same place on all of them.
    DefaultHeights(std::vector<Way> ways, ISpatialReference* from, ISpatialReference* to);

    // What most points take. Those for which no way is made take it too.
    const HeightChain& Main() const { return chains_[MainWay()]; }

    // In place; there may be no heights. Throws FailedCall when a data file is missing.
    void Run(std::span<WKSPoint> positions, std::span<double> heights) const;

private:
    size_t MainWay() const;

    std::vector<Way> ways_;
    std::vector<HeightChain> chains_;  // the same as objects
    AxisConventions start_;
};

}  // namespace ZEPH
