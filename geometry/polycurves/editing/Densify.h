// Lines in the place of curves and of long lines.

#pragma once

#include "math/polycurves/PolycurvePositions.h"

namespace ZEPH {

// Which segments of the result stand for one of the source.
struct DensifiedSegment {
    uint32_t part, index;        // in the source
    uint32_t newPart, newFirst;  // the part and, counted over all parts, the first segment in the result
    uint32_t count;
    bool isKept;  // it is still the same
};

struct Densified {
    PolycurveData data;
    std::vector<DensifiedSegment> segments{};
    bool onlyHadLines = true;
};

// Straight segments are divided only for a greatest length; curves follow the other limits, and are divided like lines
// without any. Segments without length go, and parts that have no others; upright ones of a polycurve with heights stay.
Densified Densify(const PolycurveView& view, const Fineness& fineness, Measure measure, const Tolerances& tolerances);

// Only curves become lines, but for those that are kept, by their order.
PolycurveData CurvesAsLines(const PolycurveView& view, const Fineness& fineness, const Tolerances& tolerances,
                            const std::vector<bool>& keeps = {});

}  // namespace ZEPH
