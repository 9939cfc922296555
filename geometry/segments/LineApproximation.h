// Lines in the place of curves: as few as follow a chain of segments closely enough.

#pragma once

#include <optional>
#include <span>
#include <vector>

#include "geometry/segments/AnySegment.h"

namespace ZEPH {

// The joint of two segments counts as the start of the second.
struct ChainPosition {
    size_t segment;
    double parameter;
    WKSPointZ point;  // z is NaN without heights

    bool IsAt(const ChainPosition& other) const { return segment == other.segment && parameter == other.parameter; }
};

struct LineApproximation {
    double maxDeviation;
    size_t mostLines;
    bool onlyVertices = false;          // lines run from joint to joint
    bool joinsShortLines = false;       // those below four tolerances continue the line before them
    std::span<const double> heights{};  // of all joints and both ends; deviations are those in space then
};

// Where lines begin and end that stay within the deviation of the chain, from its start to its end. None when that
// takes too many; no points at all for an empty chain, or when a closed one comes down to a single line.
std::optional<std::vector<ChainPosition>> ApproximateByLines(std::span<const AnySegment> chain,
                                                             const LineApproximation& wanted,
                                                             const Tolerances& tolerances);

}  // namespace ZEPH
