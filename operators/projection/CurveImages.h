// Curves of polylines and polygons on their way to other coordinates.
//
// They go as lines, so that whatever bends, cuts or moves these on the way needs to know of no curve. The lines follow a curve
// as closely as results do, and each vertex has the height and the measure of its place along it. On arrival a curve of the
// same kind takes their place again, if all of them lie on it, in the same order.

#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "math/polycurves/PolycurveData.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH::operators {

// projectLines(data) gets no curves, and answers whether all vertices have arrived and stand for the same as before: else the
// lines stay. The tolerances are the source's. A curve of the result strays by no more than half the XY tolerance there, for
// which it can become several. Whole circles and ellipses stay one, and stray by a hundred tolerances at most; so do all with a
// `maxDeviation`. None strays by more than that, or a thousandth of its size, also on the ground. Answers which curves have
// stayed whole, in their order; nothing where not all vertices have arrived. Heights and measures are those of the vertices;
// between them they run on evenly along the curve.
std::optional<std::vector<bool>> ProjectCurves(PolycurveData& data, ISpatialReference& from, ISpatialReference& to,
                                               const Tolerances& tolerances,
                                               const std::function<bool(PolycurveData&)>& projectLines,
                                               double maxDeviation = kNoValue);

}  // namespace ZEPH::operators
