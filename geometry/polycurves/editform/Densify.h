// Lines in the place of curves and of long lines.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

struct DensifyRules {
    double maxSegmentLength = 0;  // 0: however long
    double maxDeviation = 0;      // 0: curves stay what they are, unless they are too long
    bool byAngle = false;         // the deviation is the greatest angle by which a curve turns along a line
    bool inSpace = false;         // lengths are those between heights
};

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

// Segments without length go, and parts that have no others; upright ones of a polycurve with heights stay.
Densified Densify(const PolycurveView& view, const DensifyRules& rules, const Tolerances& tolerances);

// Only curves become lines.
PolycurveData CurvesAsLines(const PolycurveView& view, const Fineness& fineness, const Tolerances& tolerances);

}  // namespace ZEPH
