// How geometries lie to each other: the nine-intersection matrix (DE-9IM), for one pair or for all pairs of two
// collections at once.

#pragma once

#include <array>
#include <string>
#include <string_view>

#include "topology/base/Records.h"

namespace ZEPH::topology {

// Dimensions of the nine intersections, row by row: the first geometry's interior, boundary and exterior
// with the second's. -1 is empty.
struct Matrix {
    std::array<int8_t, 9> dimensions;

    // A pattern of nine characters out of T, F, *, 0, 1 and 2; anything else throws kWrongKind.
    bool Matches(std::string_view pattern) const;

    std::string Text() const;  // the narrowest pattern that matches

    friend bool operator==(const Matrix&, const Matrix&) = default;
};

enum class Relation : uint8_t {
    Disjoint,
    Intersects,
    InteriorsMeet,
    Touches,  // at points or along lines, interiors apart
    TouchesAtPoints,
    TouchesAlongLines,
    In,      // covered, and the interiors meet
    Within,  // covered
    Overlaps,
    Crosses,
    SharesLine,  // lines or boundaries have a stretch in common
};

// Whether the first stands in the relation to the second.
bool Holds(Relation, const Matrix&, Kind first, Kind second);

// Each geometry is the union of its features. An area that is thinner than the tolerance throughout counts as a
// line, and a line that is shorter as a point. So does any part that is no longer than the tolerance.
Matrix Relate(const Frame&, std::span<const Feature> first, std::span<const Feature> second, const Progress& = {});

// The same answer as Holds(relation, Relate(...), ...), which ends as soon as it is certain: large lines and areas that
// cross need no look at all their crossings. The kinds are the highest among the features.
bool Relates(const Frame&, Relation, std::span<const Feature> first, std::span<const Feature> second,
             const Progress& = {});

struct RelatedPair {
    uint32_t first, second;  // indexes in the two lists
    Matrix matrix;
};

// All pairs that are not disjoint, in order.
std::vector<RelatedPair> RelateAll(const Frame&, std::span<const Feature> first, std::span<const Feature> second,
                                   const Progress& = {});

}  // namespace ZEPH::topology
