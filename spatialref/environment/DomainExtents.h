// Domains for coordinates whose range is known: as fine as a grid allows, with room to grow.

#pragma once

#include <optional>

#include "zeph/Coordinates.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// The angle at `vertex` from the direction of `a` to that of `c`, counter-clockwise in (-pi, pi].
double AngleAt(const WKSPoint& a, const WKSPoint& vertex, const WKSPoint& c);

// One metre in the units of the reference, on the globe as an angle along a meridian; none where it has no units.
std::optional<double> MetreIn(ISpatialReference* reference);

// A square about the centre of the extent. With a precision, in steps per unit, all that the reference's grid can
// hold; else half as large again as the extent or as 50 kilometres, as far as a map reaches.
WKSEnvelope DomainAround(const WKSEnvelope& extent, ISpatialReference* reference, double precision);

struct ValueDomain {
    double min, max;
    double precision;  // steps per unit
};

// For heights or measures on a grid of 2^31 steps. A precision of 0 leaves the choice: the finest that covers the range
// three times over. None when there is none, or the range is reversed.
std::optional<ValueDomain> DomainOfValues(double min, double max, double precision);

// On the reference's own grid; a precision below 1 stands for the default one. What does not fit gets a coarser one,
// and nothing if that has less than a step for each unit.
std::optional<ValueDomain> DomainOfValues(ISpatialReference* reference, double min, double max, double precision);

}  // namespace ZEPH
