/*
 * Makes, checks, compares and stores the grids that coordinates lie on, each with an origin and a
 * number of steps to the unit. The Put methods take these as given, the Cover methods work them
 * out from a range through FinestScale, and both refuse by HRESULT what makes no finite grid. Snap
 * moves coordinates only once all of them fit. WriteGrid and ReadGrid must agree on form and
 * order, and ReadGrid checks the result with IsUsable, as its numbers have passed through no Put.
 */
#include "spatialref/precision/Grid.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/foundation/Persistence.h"
#include "zeph/Errors.h"

namespace ZEPH {

static bool IsAxis(double origin, double scale) { return std::isfinite(origin) && scale > 0 && std::isfinite(scale); }

// The finest scale whose steps reach to the end of both ranges, which must be finite. Sums round, so the plain quotient may
// stop just short of it, by a few doubles.
static double FinestScale(const ValueRange& first, const ValueRange& second, double steps) {
    // The wider range decides: 0 to 10 and 0 to 4 with 1000 steps give 1000 / 10 = 100. A quotient
    // that overflows to infinity skips the loop below, and the callers refuse it through IsAxis.
    double scale = steps / std::max(first.max - first.min, second.max - second.min);
    const auto reaches = [&](const ValueRange& range) {
        // The end is tested in two ways, as a position from the origin and as a count of steps,
        // because each rounds by itself.
        return range.min + steps / scale >= range.max && (range.max - range.min) * scale <= steps;
    };
    while (std::isfinite(scale) && !(reaches(first) && reaches(second))) scale = std::nextafter(scale, 0);
    return scale;
}

// ValueGrid

HRESULT ValueGrid::Put(double newOrigin, double newScale) {
    if (HasValue(newOrigin) && HasValue(newScale)) {
        if (!IsAxis(newOrigin, newScale)) return SPATIALREF_E_WRONG_PARAMETER;
        *this = {newOrigin, newScale};
    } else {
        *this = {};
    }
    return S_OK;
}

HRESULT ValueGrid::Cover(double min, double max, double steps) {
    // A missing end is no error: it clears the grid and returns S_OK.
    if (!HasValue(min) || !HasValue(max)) return Put(kNoValue, kNoValue);
    if (max < min) return E_INVALIDARG;
    const double extent = max - min;
    if (!(extent > 0 && std::isfinite(extent))) return E_FAIL;
    return Put(min, FinestScale({min, max}, {min, max}, steps));
}

// Grid

bool Grid::IsUsable() const {
    const WKSEnvelope domain = XYDomain();  // ends nowhere for a scale near 0
    return (!HasXY() || (IsAxis(domain.xMax, xyScale) && IsAxis(domain.yMax, xyScale))) &&
           (!z || IsAxis(z.origin, z.scale)) && (!m || IsAxis(m.origin, m.scale));
}

HRESULT Grid::PutXY(double newX, double newY, double newScale) {
    if (!HasValue(newX) || !HasValue(newY) || !HasValue(newScale)) return E_INVALIDARG;
    if (!IsAxis(newX, newScale) || !IsAxis(newY, newScale)) return SPATIALREF_E_WRONG_PARAMETER;
    double scale = newScale;
    for (const double origin : {newX, newY}) {
        // Far from zero the sum rounds, and taking the origin off again shows the width that
        // doubles really reach. With 7 steps, scale 1 and origin 2^54, where doubles lie 4 apart,
        // that is 8; as 8 is more than 7, the scale drops to 7/8. The second origin is tried with
        // the scale that the first left.
        const double reached = (Steps() / scale + origin) - origin;
        if (std::trunc(reached * scale) > Steps()) scale = Steps() / reached;
    }
    if (!(scale > 0)) return SPATIALREF_E_WRONG_PARAMETER;  // its domain would end beyond the largest number
    // Set only after the last check, so a refused call leaves the grid as it was.
    x = newX;
    y = newY;
    xyScale = scale;
    return S_OK;
}

HRESULT Grid::CoverXY(const WKSEnvelope& extent) {
    if (IsEmpty(extent) || extent.xMax < extent.xMin || extent.yMax < extent.yMin) return E_INVALIDARG;
    // One side may have no width, since the other still sets the scale. A single point has none at
    // all and gives E_FAIL.
    const double size = std::max(extent.xMax - extent.xMin, extent.yMax - extent.yMin);
    if (!(size > 0 && std::isfinite(size)) || !std::isfinite(extent.xMin) || !std::isfinite(extent.yMin)) return E_FAIL;
    const double scale = FinestScale({extent.xMin, extent.xMax}, {extent.yMin, extent.yMax}, Steps());
    if (!IsAxis(extent.xMin, scale) || !IsAxis(extent.yMin, scale)) return E_FAIL;
    x = extent.xMin;
    y = extent.yMin;
    xyScale = std::max(1.0, scale);
    return S_OK;
}

void Grid::PutHighPrecision(bool high) {
    highPrecision = high;
    for (double* scale : {&xyScale, &z.scale, &m.scale}) {
        if (*scale < 1) *scale = 1;
    }
}

HRESULT Grid::Snap(std::span<WKSPoint> points, std::span<double> zs, std::span<double> ms) const {
    if (!HasXY()) return S_OK;
    const GridAxis xAxis(x, xyScale, Steps()), yAxis(y, xyScale, Steps());
    const auto axisOf = [&](const ValueGrid& grid) { return GridAxis(grid.origin, grid.scale, Steps()); };
    if (!z) zs = {};
    if (!m) ms = {};
    if (!Cover(xAxis, yAxis, points)) return GEOMETRY_E_OUT_OF_BOUNDS;
    // Both are tried before either is reported, so that a failure of both gets its own code.
    // Nothing has been moved yet, so a caller whose call fails still has the coordinates it
    // passed.
    const bool zsFit = zs.empty() || Cover(axisOf(z), zs), msFit = ms.empty() || Cover(axisOf(m), ms);
    if (!zsFit) return msFit ? SPATIALREF_E_Z_OUT_OF_BOUNDS : SPATIALREF_E_ZM_OUT_OF_BOUNDS;
    if (!msFit) return SPATIALREF_E_M_OUT_OF_BOUNDS;
    ZEPH::Snap(xAxis, yAxis, points);
    if (!zs.empty()) ZEPH::Snap(axisOf(z), zs);
    if (!ms.empty()) ZEPH::Snap(axisOf(m), ms);
    return S_OK;
}

// Comparison

static bool IsSame(const ValueGrid& a, const ValueGrid& b) {
    return IsSameValue(a.origin, b.origin) && IsSameValue(a.scale, b.scale);
}

bool operator==(const Grid& a, const Grid& b) {
    return IsSameValue(a.x, b.x) && IsSameValue(a.y, b.y) && IsSameValue(a.xyScale, b.xyScale) && IsSame(a.z, b.z) &&
           IsSame(a.m, b.m) && a.highPrecision == b.highPrecision;
}

bool HaveSimilarXY(const Grid& a, const Grid& b) {
    if (!a.HasXY() || !b.HasXY()) return a.HasXY() == b.HasXY();
    // Two steps of each grid: scales of 100 and 50 give 2 * (0.01 + 0.02) = 0.06. The widths are
    // compared along with the origins, since equal origins say nothing about the scales.
    const double tolerance = 2 * (1 / a.xyScale + 1 / b.xyScale);
    return std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance &&
           std::abs(a.Steps() / a.xyScale - b.Steps() / b.xyScale) <= tolerance;
}

bool AreSimilar(const ValueGrid& a, const ValueGrid& b) {
    if (!a || !b) return static_cast<bool>(a) == static_cast<bool>(b);
    const double tolerance = 2 / (a.scale + b.scale);
    return std::abs(a.origin - b.origin) <= tolerance &&
           std::abs(GridAxis::kLowRange / a.scale - GridAxis::kLowRange / b.scale) <= tolerance;
}

// Streams

void WriteGrid(IStream& stream, const Grid& grid, GridForm form) {
    Grid stored = grid.HasXY() ? grid : Grid{};
    // The other form has no place for the flag, so a high precision grid goes out with x missing,
    // and ReadGrid makes an empty grid of it.
    if (form == GridForm::WithPrecision) Write(stream, static_cast<uint16_t>(grid.HasXY() && grid.highPrecision));
    else if (grid.highPrecision) stored.x = kNoValue;
    Write(stream, std::array{stored.x, stored.y, stored.xyScale, stored.z.origin, stored.z.scale, stored.m.origin,
                             stored.m.scale});
}

Grid ReadGrid(IStream& stream, GridForm form) {
    // The flag is read only where WriteGrid put one; else its two bytes would be taken from x and
    // shift all that follows.
    const bool highPrecision = form == GridForm::WithPrecision && Read<uint16_t>(stream) != 0;
    const auto [x, y, xyScale, zOrigin, zScale, mOrigin, mScale] = Read<std::array<double, 7>>(stream);
    // All seven numbers have been read by now, so the stream stands behind the grid even when it
    // is an empty one.
    if (!HasValue(x)) return {};
    Grid grid{x, y, xyScale, {}, {}, highPrecision};
    if (HasValue(zOrigin)) grid.z = {zOrigin, zScale};
    if (HasValue(mOrigin)) grid.m = {mOrigin, mScale};
    if (!grid.IsUsable()) throw FailedCall{E_FAIL};
    return grid;
}

}  // namespace ZEPH
