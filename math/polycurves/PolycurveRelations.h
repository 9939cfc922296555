// Polycurves compared segment by segment, and what can be seen of a single one without its topology.

#pragma once

#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

// The same parts with the same segments, each the same way within the tolerances. Only attributes that both have are
// compared.
bool AreEqual(const PolycurveView& a, const PolycurveView& b, const Tolerances& tolerances);

bool HasShortPart(const PolycurveView& view);  // of fewer than two vertices
bool HasSegmentWithoutLength(const PolycurveView& view, const Tolerances& tolerances);

}  // namespace ZEPH
