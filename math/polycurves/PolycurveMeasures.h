// Extent, length, area and centre of gravity of polylines and polygons. One pass each, over plain arrays but for curves;
// sums keep what rounding would lose.

#pragma once

#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

WKSEnvelope EnvelopeOf(const PolycurveView& view, const Tolerances& tolerances = {});  // passes over empty points

double Length(const PolycurveView& view, const Tolerances& tolerances = {});
// Straight from vertex to vertex, with their heights. A missing height makes it NaN.
double Length3D(const PolycurveView& view);

// Clockwise rings count as positive, so that holes take away from the area of their polygon.
double Area(const PolycurveView& view, const Tolerances& tolerances = {});
double AreaOfPart(const PolycurveView& view, size_t part, const Tolerances& tolerances = {});

struct AreaAndCentroid {
    double area = 0;
    // Never beyond the extent: where the sides cross and their areas cancel out, it is that of the lines. Empty when the
    // area is 0.
    WKSPoint centroid = kEmptyPoint;
};
AreaAndCentroid MeasureArea(const PolycurveView& view, const Tolerances& tolerances = {});

// The centre of gravity of the lines; of the vertices when these have no length. Curves count as their chords.
WKSPoint CentroidOfLines(const PolycurveView& view);

// Every part ends where it begins: within the tolerance, or bit for bit. Parts without vertices are passed over, one of a
// single vertex is open.
bool AllPartsClosed(const PolycurveView& view, double tolerance = 0);

}  // namespace ZEPH
