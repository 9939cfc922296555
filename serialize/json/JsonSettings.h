// How geometries are written and read as JSON: the converter's options.

#pragma once

#include <cstdint>

#include "math/transforms/Affine2.h"

namespace ZEPH {

struct JsonSettings {
    // Written
    bool skipsReference = false;
    bool withZ = true, withM = true;  // where the geometry is aware of them
    bool withCurves = false;          // otherwise geometries with curves are refused
    bool withPrecision = false;       // of spatial references: their grids and tolerances
    int32_t precision = -1;           // most digits after the point of x and y; below 0: all
    bool encodesSteps = false;        // x and y as whole numbers on the grid, each as the step from the one before

    // Read
    bool decodesSteps = false;
    bool mapsBack = false;  // by `grid`

    // What leads to the grid of steps when writing, and back from it when reading: whichever was set last.
    Affine2 grid;
};

}  // namespace ZEPH
