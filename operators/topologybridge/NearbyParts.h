// What overlays need not look at: the parts of large geometries that lie far from the other operand.

#pragma once

#include <array>
#include <optional>
#include <vector>

#include "math/polycurves/PolycurveData.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH::operators {

// Round each part, and round all. Boxes round arcs take long to find.
struct PartBoxes {
    explicit PartBoxes(const PolycurveView& view);
    std::vector<WKSEnvelope> parts;
    WKSEnvelope all;
};

// What a polyline or polygon has in common with something else lies in these of its parts alone. Nothing where that leaves out
// so little that it saves no work, and where the tolerance hangs on the extent of all parts.
std::optional<PolycurveData> PartsNear(const WKSEnvelope& other, const PolycurveView& view, const PartBoxes& boxes,
                                       ISpatialReference* reference);

// The rings of a simple area that an overlay with another one may change, the other holes in these, and the rest.
struct DividedArea {
    PolycurveData nearby, holes, rest;
};

// Both areas, or nothing in the same cases.
std::optional<std::array<DividedArea, 2>> DivideByPlace(const PolycurveView& first, PartBoxes&& boxesOfFirst,
                                                        const PolycurveView& second, PartBoxes&& boxesOfSecond,
                                                        ISpatialReference* reference);

}  // namespace ZEPH::operators
