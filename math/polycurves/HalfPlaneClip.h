// Polylines and polygons cut by an upright or a level line, as windows and the seams of maps cut them.
//
// Rings are followed along the line from where they leave the half plane to where the next one enters it, so a polygon
// comes out simple when it went in simple. Coordinates on the line are exact, both sides get the same new vertices, and
// their attributes are interpolated. The work is linear, but for sorting the crossings.

#pragma once

#include <optional>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

struct HalfPlane {
    enum Side : uint8_t { RightOf, LeftOf, Above, Below };

    Side side;
    double at;  // the x or y of its boundary

    bool IsUpright() const { return side == RightOf || side == LeftOf; }
    // Distance from the boundary, positive inside.
    double Depth(const WKSPoint& p) const {
        switch (side) {
            case RightOf: return p.x - at;
            case LeftOf: return at - p.x;
            case Above: return p.y - at;
            default: return at - p.y;
        }
    }
};

// Of a view without curves. Lines on the boundary itself belong to the half planes to the right of it and above it, so
// that neighbours do not both have them. Nothing for a polygon whose rings do not alternate along the boundary: one
// that is not simple, or whose rings turn the wrong way.
std::optional<PolycurveData> ClipToHalfPlane(const PolycurveView& view, const HalfPlane& half);

// The same for each side of a rectangle that the view reaches beyond.
std::optional<PolycurveData> ClipToWindow(const PolycurveView& view, const WKSEnvelope& window);

}  // namespace ZEPH
