// Polylines and polygons in longitude and latitude, cut at the edges of a map and moved into its turn. All angles are in
// one unit, whatever it is.

#pragma once

#include <functional>

#include "math/base/Rings.h"
#include "math/polycurves/PolycurveData.h"
#include "projection/maps/MapShape.h"
#include "runtime/ErrorReporter.h"
#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH::operators {

inline constexpr Failure kProjectionFailed = GeneralFailure(482);

// A polygon whose rings cross or turn the wrong way becomes a simple one, on the grid and with the tolerance of the
// reference. Without a reference, these suit its size.
void CleanAreas(PolycurveData& polygon, ISpatialReference* reference);

// The last vertex of a ring is a copy of its first. Formulas may differ in their last digit from one place in an array to
// another.
void CloseRings(PolycurveData& data);

// What lies inside the first ring of a horizon, or outside. The ring is scaled, then moved; its sides are divided into
// pieces, for a map that bends them.
PolycurveData CutByRing(const PolycurveData& data, const projection::Horizon& horizon, RingSide side, double scale,
                        double shift = 0, int piecesPerSide = 1);

// What lies in the window.
PolycurveData CutOut(const PolycurveView& view, const WKSEnvelope& window);

// Throws FailedCall with E_INVALIDARG where the extent is infinite, or holds NaN.
void CheckFinite(const WKSEnvelope& extent);

// Also where the extent holds more turns than can be meant, or lies too many away: a line may follow a satellite for years,
// but no area runs round the globe again and again.
void CheckTurns(const PolycurveData& data, const WKSEnvelope& extent, double turn);

// `verticesOf` appends the new vertices of a line between two points, in their order.
using VerticesOfLine =
    std::function<void(const WKSPoint& from, const WKSPoint& to, std::vector<GeodeticVertex>& vertices)>;
void DivideLines(PolycurveData& data, const VerticesOfLine& verticesOf);

// Where a line between two points crosses the meridian of a longitude between theirs.
using MeridianCrossing = std::function<GeodeticVertex(const WKSPoint& from, const WKSPoint& to, double longitude)>;

// What lies in one of the windows, or whole turns beside it, moved into that window; where an area covers a place there
// several times, it covers it once. The windows stand side by side from west to east, within one turn. Answers whether
// anything was moved or cut. What comes nearer to an upright side than `inset` steps back from it. Without `crossing`, lines are
// cut as if straight in longitude and latitude. Fails as CheckTurns does.
bool MoveIntoWindows(PolycurveData& data, const WKSEnvelope& extent, std::span<const WKSEnvelope> windows, double turn,
                     double inset = 0, const MeridianCrossing& crossing = {});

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

void PutHolesBehindShells(PolycurveData& polygon);

}  // namespace ZEPH::operators
