// How coordinates with heights stand at one end of a transformation: their units, the meridian from which longitudes
// count, and what heights count from and in which direction.

#pragma once

#include <span>

#include "projection/definitions/Definitions.h"

namespace ZEPH {

struct AxisConventions {
    double metersPerUnit = kNoValue;   // NaN: nothing is said of heights
    double direction = 1;              // -1 for depths
    double shift = 0;                  // in the unit
    double radiansPerUnit = kNoValue;  // NaN: nothing is said of longitudes and latitudes
    double meridian = kNoValue;        // degrees from Greenwich

    AxisConventions() = default;
    // Either may be null.
    AxisConventions(const projection::GeogCS* system, const projection::VertCS* heights);

    // What is not said here is as it is there.
    AxisConventions Or(const AxisConventions& other) const;
};

// In place. What one of the two sides does not say stays as it is; there may be no heights.
void Convert(const AxisConventions& from, const AxisConventions& to, std::span<WKSPoint> positions,
             std::span<double> heights);

}  // namespace ZEPH
