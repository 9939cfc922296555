/*
 * Gathers the precision of a reference, derives default steps and tolerances from its units, and
 * lays out the grids to start from. AngularTraits and LinearTraits turn the size of a unit into
 * PrecisionTraits; the functions that build an XYGrid take their steps from these traits and their
 * place from zero, a span of degrees or a horizon. WithNewDefaults carries existing settings over
 * when a definition changes. Nothing here keeps state: each function returns a new value.
 */
#include "spatialref/precision/Precision.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "zeph/ComPtr.h"

namespace ZEPH {

bool operator==(const Precision& a, const Precision& b) {
    // Unset numbers are NaN, which plain == finds unequal even to itself; IsSameValue lets two
    // unset tolerances match.
    return a.grid == b.grid && std::ranges::equal(a.tolerances, b.tolerances, IsSameValue) && a.usesGrid == b.usesGrid;
}

Precision PrecisionOf(ISpatialReference* reference) {
    // An object that offers its own record hands it over whole. Any other is asked value by value
    // through the public interfaces.
    if (const auto own = Query<IPrecisionSource>(reference)) return own->GetPrecision();
    Precision precision;
    if (!reference) return precision;
    Grid& grid = precision.grid;
    // Results are ignored on purpose: the fields start as NaN, so what a failing call does not
    // write reads as not set.
    reference->GetXYOriginAndScale(&grid.x, &grid.y, &grid.xyScale);
    reference->GetZOriginAndScale(&grid.z.origin, &grid.z.scale);
    reference->GetMOriginAndScale(&grid.m.origin, &grid.m.scale);
    if (const auto control = Query<IControlPrecision2>(reference)) {
        VARIANT_BOOL high = VARIANT_TRUE, uses = VARIANT_TRUE;
        control->GetHighPrecision(&high);
        control->GetUsePrecision(&uses);
        grid.highPrecision = high;
        precision.usesGrid = uses;
    }
    if (const auto tolerance = Query<ISpatialReferenceTolerance>(reference)) {
        tolerance->GetXYTolerance(&precision.Tolerance(Ordinate::XY));
        tolerance->GetZTolerance(&precision.Tolerance(Ordinate::Z));
        tolerance->GetMTolerance(&precision.Tolerance(Ordinate::M));
    }
    return precision;
}

double PrecisionTraits::DefaultResolution(Ordinate axis, bool highPrecision) const {
    if (axis == Ordinate::XY) return (highPrecision ? highResolution : lowResolution) * xyPerStandardUnit;
    return (highPrecision ? 1e-4 : 1e-3) * PerStandardUnit(axis);
}

double PrecisionTraits::Scale(Ordinate axis, bool highPrecision, bool standardUnits, double resolution) const {
    // Zero is tested first, so it means the default with or without standard units.
    const double step = resolution == 0 ? DefaultResolution(axis, highPrecision)
                        : standardUnits ? resolution * PerStandardUnit(axis)
                                        : resolution;
    const bool hasUnit = meaning != Meaning::Unknown && axis != Ordinate::M;
    // A resolution of 4 gives a scale of 0.25 for lengths, but 1 for measures or in an unknown
    // system.
    return hasUnit ? 1 / step : std::max(1.0, 1 / step);  // without one, no step is longer than 1
}

PrecisionTraits AngularTraits(double radiansPerUnit, double semiMajorAxis, double metresPerZUnit) {
    constexpr double kDegree = std::numbers::pi / 180;
    // Units per degree: 1 for degrees, about 0.01745 for radians.
    const double perDegree = kDegree / radiansPerUnit;
    return {
        .meaning = PrecisionTraits::Meaning::Angles,
        // Texts give the degree with fifteen digits. It is a degree all the same.
        .xyPerStandardUnit = std::abs(perDegree - 1) < 1e-12 ? 1 : perDegree,
        .zPerMetre = 1 / metresPerZUnit,
        .highResolution = 1e-9,
        .lowResolution = 1 / 1800000.0,
        .xyTolerance = 0.001 / semiMajorAxis / radiansPerUnit,  // a millimetre on the equator
    };
}

// For feet of 0.3048 metres this gives 3.28084 units per metre and a tolerance of 0.00328 feet.
PrecisionTraits LinearTraits(double metresPerUnit, double metresPerZUnit) {
    return {
        .meaning = PrecisionTraits::Meaning::Lengths,
        .xyPerStandardUnit = 1 / metresPerUnit,
        .zPerMetre = 1 / metresPerZUnit,
        .xyTolerance = 0.001 / metresPerUnit,
    };
}

Precision WithNewDefaults(const Precision& precision, const Precision& oldDefaults, const Precision& newDefaults,
                          double xyUnitsPerOldUnit) {
    Precision result = precision;
    if (oldDefaults == newDefaults && xyUnitsPerOldUnit == 1) return result;
    const auto follow = [](double value, double oldDefault, double newDefault, double ratio) {
        // What is unset or still at the old default moves to the new default. Anything else was
        // chosen, so it is kept and converted to the new unit.
        return !HasValue(value) || value == oldDefault ? newDefault : value * ratio;
    };
    Grid& grid = result.grid;
    const Grid &before = oldDefaults.grid, &after = newDefaults.grid;
    const double x = follow(grid.x, before.x, after.x, xyUnitsPerOldUnit);
    const double y = follow(grid.y, before.y, after.y, xyUnitsPerOldUnit);
    // The scale counts steps per unit, so it takes the inverse ratio. From metres to feet an
    // origin of 1000 becomes 3280.84, and 1000 steps per metre become 304.8 per foot.
    const double scale = follow(grid.xyScale, before.xyScale, after.xyScale, 1 / xyUnitsPerOldUnit);
    // A refusal leaves the numbers of the old unit in place, so all three are replaced together.
    if (Failed(grid.PutXY(x, y, scale))) {  // the unit has an absurd size
        grid.x = after.x;
        grid.y = after.y;
        grid.xyScale = after.xyScale;
    }
    for (const Ordinate axis : kOrdinates) {
        const double ratio = axis == Ordinate::XY ? xyUnitsPerOldUnit : 1;
        double& tolerance = result.Tolerance(axis);
        tolerance = follow(tolerance, oldDefaults.Tolerance(axis), newDefaults.Tolerance(axis), ratio);
        // Grids for z and m are kept even if they equal the old default; only missing ones are
        // filled in.
        if (axis != Ordinate::XY && !result.Values(axis)) result.Values(axis) = newDefaults.Values(axis);
    }
    return result;
}

static double StepsOf(bool highPrecision) { return highPrecision ? GridAxis::kHighRange : GridAxis::kLowRange; }

XYGrid XYGridAroundZero(const PrecisionTraits& traits, bool highPrecision) {
    const double resolution = traits.DefaultResolution(Ordinate::XY, highPrecision);
    // Half of the steps lie on either side of zero: at 0.001 in low precision, about 1073741.8
    // units each way.
    const double half = StepsOf(highPrecision) * resolution / 2;
    return {-half, -half, 1 / resolution};
}

// Longitudes may run on over the seam: 400 degrees to either side.
XYGrid AngularXYGrid(const PrecisionTraits& traits, bool highPrecision) {
    const double reach = 400 * traits.xyPerStandardUnit;
    // High precision spreads its steps over the 800 degrees. Low precision keeps its default step
    // instead and, starting at -400 degrees, reaches to about 793.
    return {-reach, -reach,
            highPrecision ? StepsOf(true) / (2 * reach) : 1 / traits.DefaultResolution(Ordinate::XY, false)};
}

XYGrid LinearXYGrid(const PrecisionTraits& traits, const WKSEnvelope& horizon, bool highPrecision) {
    const double width = horizon.xMax - horizon.xMin, height = horizon.yMax - horizon.yMin;
    if (highPrecision) return {horizon.xMin, horizon.yMin, StepsOf(true) / std::max(width, height)};

    // Steps of a millimetre reach over some two thousand kilometres: around the centre, or with a margin of a hundred
    // metres where the horizon is smaller.
    const double resolution = traits.DefaultResolution(Ordinate::XY, false), reach = StepsOf(false) * resolution;
    const double x = (horizon.xMin + horizon.xMax - reach) / 2, y = (horizon.yMin + horizon.yMax - reach) / 2;
    // If the horizon is smaller than the reach along either axis, both origins get the margin. For
    // a horizon from 0 to 1000000 metres the centred x would be about -573742; it is held at 0 and
    // then moved to -100.
    const double margin = x < horizon.xMin || y < horizon.yMin ? 100 * traits.xyPerStandardUnit : 0;
    // Origins are rounded to about as many decimals as a step has: a step of 0.001 gives 1000, one
    // of 0.00328 feet gives 100, hence two decimals.
    const double decimals = std::pow(10, std::round(-std::log10(resolution)));
    const auto rounded = [&](double origin) { return std::round((origin - margin) * decimals) / decimals; };
    return {rounded(std::max(x, horizon.xMin)), rounded(std::max(y, horizon.yMin)), 1 / resolution};
}

}  // namespace ZEPH
