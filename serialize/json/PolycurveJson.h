// Polylines and polygons as JSON.

#pragma once

#include "geometry/polycurves/ViewOf.h"
#include "serialize/json/JsonSettings.h"
#include "serialize/json/JsonSource.h"

namespace ZEPH {

// "paths", "rings", "curvePaths" or "curveRings". `attributes`: a mask of those to write. Curves are refused unless the
// settings ask for them.
void WriteParts(JsonWriter& writer, const PolycurveView& view, uint32_t attributes, const JsonSettings& settings);

// The same as steps on the grid. What does not move on it is left out. Curves are Bezier curves; without them, each is
// its chord.
void WritePartsAsSteps(JsonWriter& writer, const PolycurveView& view, uint32_t attributes, const JsonSettings& settings,
                       bool withCurves);

}  // namespace ZEPH
