// Where true curves come too near to other segments, or to themselves: there, a geometry is not simple with them.
//
// Segments may only be near to each other about a common vertex. From there on they may run side by side for as long as
// they like, until they part for good. The topology engine asks the same of lines.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveView.h"
#include "topology/base/Watch.h"

namespace ZEPH::topology {

// A stretch of a curve that is too near to something.
struct CurveContact {
    uint32_t vertex;  // the one that the curve starts at
    double from, to;  // parameters
};

// Vertices within the tolerance of each other are one. It takes about n log n steps for n segments, of which few crowd in one
// place.
bool HasCurveContact(const PolycurveView& view, double tolerance, const Watch& watch = {});

// All of them, in order and apart from each other, and what would be one with a little less room: so that rounding never
// decides whether a result is simple.
std::vector<CurveContact> FindCurveContacts(const PolycurveView& view, double tolerance, const Watch& watch = {});

}  // namespace ZEPH::topology
