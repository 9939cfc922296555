// Transformations between geographic systems and between vertical ones: immutable values, like all definitions,
// and what they do to coordinates.
//
//     auto toWgs84 = ByCode<GeogTran>(1170);
//     Apply(*toWgs84, points, {}, Direction::Forward);
//
// They are made by code, from text and from parts as any other definition.

#pragma once

#include <optional>
#include <span>

#include "projection/definitions/Definitions.h"
#include "projection/base/SharedSlot.h"
#include "projection/datum/TransformationMethods.h"

namespace ZEPH::projection {

struct PreparedTransformation;

// What both kinds have: a method, its parameters and the name of a data file.
struct Transformation : Definition {
    std::shared_ptr<const TransformationMethod> method;
    // In the units of TransformationMethods.h; NaN where a parameter is not used.
    std::array<double, kParameterCount> values;
    std::string dataset;

    // Reach them through Apply and LoadGrid. What is prepared from a formula stays; a grid can be unloaded.
    Lazy<std::shared_ptr<const PreparedTransformation>> preparedFormula;
    SharedSlot<PreparedTransformation> preparedGrid;

    Transformation() { values.fill(kNoValue); }
};

struct GeogTran : Transformation {
    std::shared_ptr<const GeogCS> from, to;

    void Write(TextWriter&) const override;
};

struct VertTran : Transformation {
    std::shared_ptr<const VertCS> from, to;
    std::shared_ptr<const GeogCS> horizontal;  // in which points are given; null where they do not matter

    void Write(TextWriter&) const override;
};

// From parts; null when one is missing or the method is of the other kind. A parameter that the method does not
// have is left out, one that is not given is 0. The name of the one at kDatasetIndex is the data file's.
std::shared_ptr<const GeogTran> MakeGeogTran(std::string_view name, std::shared_ptr<const GeogCS> from,
                                             std::shared_ptr<const GeogCS> to,
                                             std::shared_ptr<const TransformationMethod>, const ParameterList&);
ParameterList ParametersOf(const Transformation&);

enum class Direction { Forward, Reverse };

// In place; longitudes and latitudes in the units of the two systems and from their prime meridians. Longitudes stay on
// their turn, so that no line is torn: 180.001 does not become -179.999. Heights stand in metres above the ellipsoids;
// there may be none, and those that are NaN stay so. Answers how many points were converted: one outside the grid
// becomes NaN and the others go on. Without its grid (see LoadGrid) a transformation changes no more than units and
// meridians.
size_t Apply(const GeogTran&, std::span<WKSPoint> points, std::span<double> heights, Direction);

// The heights of the points, in the units, directions and from the zero levels of the two systems.
size_t Apply(const VertTran&, std::span<const WKSPoint> points, std::span<double> heights, Direction);

enum class GridState { NotLoaded = 0, Loaded = 1, NotNeeded = 2, Unavailable = 3 };
GridState StateOfGrid(const Transformation&);
// Reads the data file unless that was tried just before. `problem` gets the reason why that is impossible.
GridState LoadGrid(const Transformation&, std::string* problem = nullptr);
void UnloadGrid(const Transformation&);         // calls that are running keep the grid until they are done
std::string GridFileOf(const Transformation&);  // as the file must be called

}  // namespace ZEPH::projection
