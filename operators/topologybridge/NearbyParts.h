// What overlays need not look at: the parts of large geometries that lie far from the other operand.

#pragma once

#include <array>
#include <optional>

#include "math/polycurves/PolycurveData.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH::operators {

// What a polyline or polygon has in common with something else lies in these of its parts alone. Nothing where that leaves out
// so little that it saves no work, and where the tolerance hangs on the extent of all parts.
std::optional<PolycurveData> PartsNear(const WKSEnvelope& other, const PolycurveView& view,
                                       ISpatialReference* reference);

// The rings of a simple area that an overlay with another one may change, the other holes in these, and the rest.
struct DividedArea {
    PolycurveData nearby, holes, rest;
};

// Both areas, or nothing in the same cases.
std::optional<std::array<DividedArea, 2>> DivideByPlace(const PolycurveView& first, const WKSEnvelope& extentOfFirst,
                                                        const PolycurveView& second, const WKSEnvelope& extentOfSecond,
                                                        ISpatialReference* reference);

}  // namespace ZEPH::operators
