// Polylines and polygons in longitude and latitude, cut at the edges of a map and moved into its turn. All angles are in
// one unit, whatever it is.

#pragma once

#include <functional>
#include <limits>

#include "math/base/Rings.h"
#include "math/polycurves/PolycurveData.h"
#include "projection/maps/MapShape.h"
#include "runtime/ErrorReporter.h"
#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH::operators {

inline constexpr Failure kProjectionFailed = GeneralFailure(482);

inline constexpr double kAnywhere = std::numeric_limits<double>::infinity();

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

// Also where the extent holds more turns than can be meant, or lies too many away. A line may run round the globe again and
// again, but no area does.
void CheckTurns(const PolycurveData& data, const WKSEnvelope& extent, double turn);

// Where a line between two points crosses the meridian of a longitude between theirs.
using MeridianCrossing = std::function<GeodeticVertex(const WKSPoint& from, const WKSPoint& to, double longitude)>;

// What lies in one of the windows, or whole turns beside it, moved into that window; where an area covers a place there
// several times, it covers it once. The windows stand side by side from west to east, within one turn. Answers whether
// anything was cut. What comes nearer to an upright side than `inset` steps back from it. Without `crossing`, lines are
// cut as if straight in longitude and latitude. Fails as CheckTurns does.
bool MoveIntoWindows(PolycurveData& data, const WKSEnvelope& extent, std::span<const WKSEnvelope> windows, double turn,
                     double inset = 0, const MeridianCrossing& crossing = {});

}  // namespace ZEPH::operators
