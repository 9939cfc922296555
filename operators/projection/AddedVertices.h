// Vertices added to the lines of polylines and polygons, so that a map bends them where it should.

#pragma once

#include <functional>
#include <vector>

#include "math/polycurves/PolycurveData.h"
#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH::operators {

// What would get more vertices is refused before.
inline constexpr size_t kMostVertices = 20'000'000;
[[noreturn]] void RefuseFarOut();  // throws FailedCall with E_INVALIDARG

// `verticesOf` appends the new vertices of a line between two points, in their order.
using VerticesOfLine =
    std::function<void(const WKSPoint& from, const WKSPoint& to, std::vector<GeodeticVertex>& vertices)>;
void DivideLines(PolycurveData& data, const VerticesOfLine& verticesOf);

// Each line into as many equal pieces as `pieces` wants between its ends. Throws FailedCall before there are too many.
void Divide(PolycurveData& data, const std::function<int(const WKSPoint&, const WKSPoint&)>& pieces);

// A line that passes the place within the reach gets a vertex there.
void DivideAtPlace(PolycurveData& data, const WKSPoint& place, double reach);

// A polygon can follow the meridian at which the world is cut open on both sides of it. Both get the same vertices there, so
// that they meet on a map which bends them.
void MatchSidesOfSeam(PolycurveData& polygon, double seam, double turn, double tolerance);

// Whether anything within the extent can lie on a side of the window, or beyond; and whether a line runs along one. Sides
// at NaN are none.
bool ReachesSides(const WKSEnvelope& extent, const WKSEnvelope& window, double tolerance);
bool FollowsSide(const WKSPoint& a, const WKSPoint& b, const WKSEnvelope& window, double tolerance);

// Adds vertices to lines that follow a side of the window, at most `step` apart, so that they follow it on a map too.
void DensifyAlongSides(PolycurveData& data, const WKSEnvelope& extent, const WKSEnvelope& window, double tolerance,
                       double step);

// Of half a turn. On the way to a map, wider lines follow their parallel.
inline constexpr double kWidestLine = 0.9;

// Adds vertices to lines that run farther than `widest` round the globe, at most `step` apart. Between its ends alone, such
// a line would take the wrong side of a pole, or shrink to a point.
void DensifyWideLines(PolycurveData& data, const WKSEnvelope& extent, double widest, double step);

}  // namespace ZEPH::operators
