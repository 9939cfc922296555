// Grids, tolerances and what follows from the units of a coordinate system, as plain values. PreciseReference.h makes
// the interfaces of the coordinate systems of them.

#pragma once

#include <array>

#include "spatialref/precision/Grid.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

enum class Ordinate { XY, Z, M };
inline constexpr Ordinate kOrdinates[] = {Ordinate::XY, Ordinate::Z, Ordinate::M};

struct Precision {
    Grid grid;
    std::array<double, 3> tolerances{kNoValue, kNoValue, kNoValue};  // by Ordinate
    bool usesGrid = true;                                            // whether geometries snap to it

    double& Tolerance(Ordinate axis) { return tolerances[static_cast<size_t>(axis)]; }
    double Tolerance(Ordinate axis) const { return tolerances[static_cast<size_t>(axis)]; }
    ValueGrid& Values(Ordinate axis) { return axis == Ordinate::Z ? grid.z : grid.m; }
    const ValueGrid& Values(Ordinate axis) const { return axis == Ordinate::Z ? grid.z : grid.m; }

    // Two steps of the grid: what a tolerance cannot sensibly fall below. NaN without a grid.
    double MinimumTolerance(Ordinate axis) const {
        return 2 / (axis == Ordinate::XY ? grid.xyScale : Values(axis).scale);
    }

    // Exactly the same numbers.
    friend bool operator==(const Precision& a, const Precision& b);
};

// Of any reference, whoever made it. Null has none.
Precision PrecisionOf(ISpatialReference* reference);

// Answered by the library's own coordinate systems only.
struct IPrecisionSource : Interface<IPrecisionSource> {
    static constexpr GUID Id = Uuid("6AC04AE1-0B49-58CE-8A75-EF3A26E13253");

    virtual const Precision& GetPrecision() const = 0;
};

// What a class of coordinate systems says of its units. As it stands, for coordinates of unknown meaning.
struct PrecisionTraits {
    enum class Meaning { Unknown, Angles, Lengths };

    Meaning meaning = Meaning::Unknown;  // of x and y
    double xyPerStandardUnit = 1;        // units of x and y in a degree or a metre
    double zPerMetre = 1;
    double highResolution = 1e-4, lowResolution = 1e-3;  // default steps of x and y, in degrees or metres
    double xyTolerance = 1e-3;                           // the default, in units of x and y

    double PerStandardUnit(Ordinate axis) const {
        return axis == Ordinate::XY ? xyPerStandardUnit : axis == Ordinate::Z ? zPerMetre : 1;
    }
    double DefaultTolerance(Ordinate axis) const {
        return axis == Ordinate::XY ? xyTolerance : 1e-3 * PerStandardUnit(axis);
    }
    double DefaultResolution(Ordinate axis, bool highPrecision) const;
    // Of a grid with steps of this length. 0 stands for the default.
    double Scale(Ordinate axis, bool highPrecision, bool standardUnits, double resolution) const;
};

// The semi-major axis is in metres. Metres per unit of height are those of the vertical coordinate system, if any.
PrecisionTraits AngularTraits(double radiansPerUnit, double semiMajorAxis, double metresPerZUnit = 1);
PrecisionTraits LinearTraits(double metresPerUnit, double metresPerZUnit = 1);

// For a coordinate system whose definition changes. What is not set or still has its old default takes the new one; what
// callers have chosen keeps its length on the ground, with so many new units of x and y in an old one.
Precision WithNewDefaults(const Precision& precision, const Precision& oldDefaults, const Precision& newDefaults,
                          double xyUnitsPerOldUnit);

// The default grid for x and y: around zero, or over all that a system can represent. Grid points are whole steps away
// from the horizon's corner, so its coordinates should be round numbers.
struct XYGrid {
    double x, y, scale;
};
XYGrid XYGridAroundZero(const PrecisionTraits& traits, bool highPrecision);
XYGrid AngularXYGrid(const PrecisionTraits& traits, bool highPrecision);
XYGrid LinearXYGrid(const PrecisionTraits& traits, const WKSEnvelope& horizon, bool highPrecision);

}  // namespace ZEPH
