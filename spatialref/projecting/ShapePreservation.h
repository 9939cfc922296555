// How projections keep the shapes of lines and areas.

#pragma once

namespace ZEPH {

// Vertices are added where the map bends the lines between them. What is not above 0 takes its default.
struct ShapePreservation {
    double minSegmentAngle = 0;  // degrees on the globe: shorter stretches are not divided; default 1e-5
    double maxDeviation = 0;     // in the target's units; default a hundred times its tolerance
};

}  // namespace ZEPH
