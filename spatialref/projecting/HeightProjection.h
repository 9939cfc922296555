// What a projection does between the datums to points with heights.

#pragma once

#include "spatialref/datum/DefaultHeights.h"
#include "spatialref/projecting/PointProjection.h"

namespace ZEPH {

class HeightStep {
public:
    // Throws FailedCall. Both references are geographic systems or maps over them.
    HeightStep(ISpatialReference& from, ISpatialReference& to, const ProjectionChoices& choices);

    // In place; there may be no heights. All or nothing: throws FailedCall. For `sparesPoles` see IDatumShift::Shift.
    void Run(std::span<WKSPoint> positions, std::span<double> heights, bool sparesPoles = false) const;

private:
    void RunInSpace(std::span<WKSPoint> positions, std::span<double> heights) const;

    std::shared_ptr<const DefaultHeights> defaults_;  // or else there is a step
    DatumStep step_;                                  // of two dimensions, or of three
    bool isSpatial_ = false;                          // it takes heights too
    AxisConventions from_, to_;    // of the references; of their heights alone beside a step that takes none
    AxisConventions start_, end_;  // of a step that takes heights
    std::shared_ptr<const projection::VertCS> withoutGeoid_;  // heights to which no way is known
};

}  // namespace ZEPH
