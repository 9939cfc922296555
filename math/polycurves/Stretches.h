// Stretches of a curve, and one that takes the place of a stretch of another curve.

#pragma once

#include "math/polycurves/PolycurveSplits.h"

namespace ZEPH {

// A path as one part: where its segments don't meet, a line leads from one to the next.
PolycurveData AsOneLine(const PolycurveView& path);

// Between two points of one part, from the earlier to the later one.
PolycurveData StretchBetween(const PolycurveView& view, const SplitRequest& from, const SplitRequest& to,
                             double tolerance, const Tolerances& tolerances);

// Moves a vertex, or one end of a part, attributes included, onto a vertex of another polycurve.
void MoveVertexTo(PolycurveData& line, size_t vertex, const PolycurveView& other, size_t otherVertex);
void MoveEndTo(PolycurveData& part, bool atTo, const PolycurveView& other, size_t vertex);

// Gives a vertex the values that it lacks.
void FillMissing(PolycurveData& line, size_t vertex, VertexAttributeRecord others);

}  // namespace ZEPH
