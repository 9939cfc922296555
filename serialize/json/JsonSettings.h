// How geometries are written and read as JSON: the converter's options.

#pragma once

#include <cstdint>
#include <string>

#include "math/transforms/Affine2.h"

namespace ZEPH {

struct JsonWriteSettings {
    bool skipsReference = false;
    bool withZ = true, withM = true;  // where the geometry is aware of them
    bool withCurves = false;          // otherwise geometries with curves are refused
    bool withPrecision = false;       // of spatial references: their grids and tolerances
    int32_t precision = -1;           // most digits after the point of x and y; below 0: all
    bool encodesSteps = false;        // x and y as whole numbers on the grid, each as the step from the one before

    // Of multipatches. Textures become files in the folder when the address below which it is served is known.
    bool withMaterials = true;
    std::string textureAddress, textureFolder;
};

struct JsonReadSettings {
    bool decodesSteps = false;
    bool mapsBack = false;  // by `grid`

    // Of multipatches. Textures with an address are looked for in the folder first.
    bool withTextures = true;
    bool downloadsTextures = false;
    std::string savedTextureFolder;
};

struct JsonSettings : JsonWriteSettings, JsonReadSettings {
    // What leads to the grid of steps when writing, and back from it when reading: whichever was set last.
    Affine2 grid;
};

}  // namespace ZEPH
