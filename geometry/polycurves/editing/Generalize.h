// As few lines as follow a part closely enough, and smooth curves through its vertices.

#pragma once

#include "math/curves/AnySegment.h"
#include "math/lines/VertexAttributes.h"
#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

struct GeneralizeRules {
    double maxOffset;
    bool inSpace = false;       // heights count too
    bool onlyVertices = false;  // lines end at vertices, not within curves
};

struct Generalized {
    PolycurveData data;      // of one part; empty when nothing of it is left
    bool isCoarser = false;  // the offset had to grow, for there to be no more lines than anybody could use
};
Generalized GeneralizePart(const PolycurveView& view, size_t part, const GeneralizeRules& rules,
                           const Tolerances& tolerances);

// Lines become Bezier curves, and the way turns smoothly at each vertex. Empty for a part without length.
PolycurveData SmoothPart(const PolycurveView& view, size_t part, const Tolerances& tolerances);

// What a segment is for SmoothVertex: a line becomes a Bezier curve, whose ends can turn.
AnySegment Smoothable(const AnySegment& segment);

// Turns the Bezier curves before and after a vertex so that the way runs on smoothly there. Tangents that are kept stay,
// and so do arcs.
void SmoothVertex(std::span<AnySegment> segments, size_t vertex, bool isClosed);

}  // namespace ZEPH
