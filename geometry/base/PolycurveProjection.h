// Polylines and polygons in other spatial references.

#pragma once

#include "math/polycurves/Longitudes.h"
#include "math/polycurves/PolycurveData.h"
#include "projection/geodesy/Geodesics.h"
#include "spatialref/projecting/PointProjection.h"
#include "spatialref/projecting/ShapePreservation.h"

namespace ZEPH {

// Vertices to add before the projection, so that long segments follow the bend of the target's map.
struct ProjectDensification {
    double maxSegmentLength = 0, maxDeviation = 0;  // in the source's units; 0: none
    bool byAngle = false;                           // the deviation is an angle

    bool IsWanted() const { return maxSegmentLength != 0 || maxDeviation != 0; }
};

enum class ProjectionReport : uint8_t {
    Whole = 0,
    Clipped = 1,  // a part lay outside the map
    Cut = 2,      // the seam of the longitudes ran through it
};

// In place. What the source's map does not hold and the target's cannot show is cut off, what lies across a seam is cut
// there, and a polygon round a pole keeps the pole. Nothing is left when the geometry lies outside, or shrinks below
// the target's tolerance. Throws FailedCall; then the arrays are worth nothing.
//
// With the hint ProjectionHintTrial, the coordinates stay in the target's geographic system.
ProjectionReport ProjectPolycurve(PolycurveData& data, bool& isKnownSimple, ISpatialReference& from,
                                  ISpatialReference& to, const ProjectionChoices& choices,
                                  const ProjectDensification& densification = {},
                                  const std::optional<ShapePreservation>& preservation = {});

// For a polycurve in longitude and latitude whose sides are geodetic curves, before it is projected to the map: sides that
// lead nearly half round the globe, past a pole, get a vertex halfway. Without it they would follow their parallel.
void DivideOverPoles(PolycurveData& data, ISpatialReference& globe, ISpatialReference& map,
                     projection::CurveType curve);

// A path or a ring by itself goes vertex by vertex, and stays one whatever lies between. Vertices that the target cannot
// show are gone, and curves that it bends too far become lines. Throws FailedCall.
void ProjectPath(PolycurveData& path, ISpatialReference& from, ISpatialReference& to);

// By a datum transformation, in place; from a map first to the globe below it. Curves that this bends too far become lines.
// Answers the reference in which the coordinates are then. Throws FailedCall; then the arrays are worth nothing.
// An affine transformation on another map bends curves as well: after it the coordinates are where they were, and the answer
// is null.
ComPtr<ISpatialReference> ShiftPolycurve(PolycurveData& data, ISpatialReference* reference,
                                         TransformDirection direction, ITransformation& transformation);

// Of a polycurve in longitude and latitude. Parts that jump by a whole turn run on instead, polygons round a pole reach
// up to it, and everything comes into the turn round the target's central longitude: lines as a whole, polygons cut at
// its ends. Without a target that is 0. New edges of polygons get vertices at most `step` apart, if that is above 0.
void NormalizeLongitudes(PolycurveData& data, ISpatialReference& globe, ISpatialReference* target, double step,
                         RingPole which = RingPole::OfTheSmallerSide);

}  // namespace ZEPH
