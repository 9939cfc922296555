// The vertices of "points", "paths" and "rings" as they stand in the text.

#pragma once

#include <cstdint>
#include <vector>

#include "math/polycurves/PolycurveData.h"
#include "serialize/json/JsonSettings.h"
#include "serialize/json/JsonSource.h"

namespace ZEPH {

// A vertex has two to four numbers: the third is the height or, in a geometry without heights, the measure, which
// otherwise comes fourth.
struct VertexText {
    std::vector<WKSPoint> positions;
    std::vector<double> thirds, fourths;  // empty when no vertex has one; else NaN where it is missing
    std::vector<int32_t> partStarts;
    std::vector<CurveRecord> curves;

    // Mask of those that the geometry is aware of. Takes the arrays away.
    std::vector<double> TakeZs(uint32_t awareness) {
        return awareness & kVertexZ ? std::move(thirds) : std::vector<double>();
    }
    std::vector<double> TakeMs(uint32_t awareness) {
        if (!(awareness & kVertexM)) return {};
        return awareness & kVertexZ ? std::move(fourths) : std::move(thirds);
    }
};

VertexText ReadPoints(JsonSource& source, const JsonSettings& settings);

// Open rings are closed, and parts that are too short repeat their last vertex. With curves, an object may take
// the place of a vertex:
//
//     {"b":[end,[x1,y1],[x2,y2]]}                      a Bezier curve and its control points
//     {"c":[end,[x,y]]}                                a circular arc through a point
//     {"a":[end,[x,y],minor,clockwise]}                a circular arc about a centre; full where it ends at its start
//     {"a":[end,[x,y],minor,clockwise,rotation,semiMajorAxis,minorToMajorRatio]}    an elliptic arc
VertexText ReadParts(JsonSource& source, const JsonSettings& settings, bool areRings, bool withCurves);

}  // namespace ZEPH
