// What overlays need not look at: the parts of large geometries that lie far from the other operand.

#pragma once

#include <array>
#include <optional>
#include <vector>

#include "math/polycurves/PolycurveData.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH::operators {

// The extent of each part, and that of all. They are found once, as arcs make it slow.
struct PartBoxes {
    explicit PartBoxes(const PolycurveView& view);
    std::vector<WKSEnvelope> parts;
    WKSEnvelope all;
};

// Neighbouring segments beyond one side of the window become one line, which lies there too. Within it, nothing changes.
PolycurveData ShortenedBeyond(const PolycurveView& view, const WKSEnvelope& window);

// The parts of a polyline or polygon that may have anything in common with another geometry of the given extent. In parts with
// curves, lines take the place of what lies elsewhere. Nothing where that would save no work, and without a reference: the
// tolerance then follows from the extent of all parts.
std::optional<PolycurveData> PartsNear(const WKSEnvelope& other, const PolycurveView& view, const PartBoxes& boxes,
                                       ISpatialReference* reference);

// The rings of a simple area that an overlay with another one may change, the other holes in these, and the rest. The result of the
// overlay is that of the nearby rings, with the holes and the rest added as they are.
struct DividedArea {
    PolycurveData nearby, holes, rest;
};

// Both areas, or nothing in the same cases as above.
std::optional<std::array<DividedArea, 2>> DivideByPlace(const PolycurveView& first, const PartBoxes& boxesOfFirst,
                                                        const PolycurveView& second, const PartBoxes& boxesOfSecond,
                                                        ISpatialReference* reference);

}  // namespace ZEPH::operators
