// The grids on which a spatial reference stores coordinates: one for x and y, one for z, one for m. A plain value.
//
// Each has an origin and a scale, the number of steps per unit, and reaches from the origin on over 2^53 steps in high
// precision and 2^31 in low. A grid that is not set is NaN throughout; coordinates without one stay as they are.

#pragma once

#include <span>

#include "math/base/GridAxis.h"
#include "zeph/Streams.h"
#include "zeph/Types.h"

namespace ZEPH {

// Exactly the same number, or no number twice.
inline bool IsSameValue(double a, double b) { return a == b || (!HasValue(a) && !HasValue(b)); }

struct ValueRange {
    double min = kNoValue, max = kNoValue;
};

// The grid of z or m. `steps` says how far it reaches.
struct ValueGrid {
    double origin = kNoValue, scale = kNoValue;

    explicit operator bool() const { return HasValue(origin); }
    ValueRange Domain(double steps) const { return {origin, origin + steps / scale}; }

    // A failure changes nothing; NaN removes the grid.
    HRESULT Put(double newOrigin, double newScale);
    HRESULT Cover(double min, double max, double steps);
};

struct Grid {
    double x = kNoValue, y = kNoValue, xyScale = kNoValue;
    ValueGrid z, m;
    bool highPrecision = true;

    bool HasXY() const { return HasValue(x); }
    bool HasAnyAxis() const { return HasXY() || z || m; }
    double Steps() const { return highPrecision ? GridAxis::kHighRange : GridAxis::kLowRange; }
    WKSEnvelope XYDomain() const { return {x, y, x + Steps() / xyScale, y + Steps() / xyScale}; }

    // Whether numbers that came from elsewhere make a grid, or none.
    bool IsUsable() const;

    // A failure changes nothing. Covering an extent takes the finest steps that reach over it, but none above a unit.
    HRESULT PutXY(double newX, double newY, double newScale);
    HRESULT CoverXY(const WKSEnvelope& extent);

    // Keeps origins and scales, so the domains shrink or grow. Steps above a unit become one unit.
    void PutHighPrecision(bool high);

    // In place, all or nothing: a failure tells whether coordinates, heights or measures lie outside their domain.
    // Without a grid for x and y, heights and measures stay as they are too.
    HRESULT Snap(std::span<WKSPoint> points, std::span<double> zs = {}, std::span<double> ms = {}) const;

    // Exactly the same numbers.
    friend bool operator==(const Grid& a, const Grid& b);
};

// Whether both hold the same coordinates to within some steps.
bool HaveSimilarXY(const Grid& a, const Grid& b);
bool AreSimilar(const ValueGrid& a, const ValueGrid& b);

// As documents store it. Older ones know low precision only, and there a grid in high precision is left out.
enum class GridForm { Old, WithPrecision };
void WriteGrid(IStream& stream, const Grid& grid, GridForm form);
Grid ReadGrid(IStream& stream, GridForm form);

}  // namespace ZEPH
