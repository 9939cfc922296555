// The way of coordinates from one spatial reference to another. What lies between the two is found once; then whole
// arrays go that way, or single points.
//
//     const PointProjection projection(from, to);
//     const size_t arrived = projection.Run(points);

#pragma once

#include <optional>
#include <span>

#include "spatialref/projecting/PointProjectionLimits.h"
#include "platform/com/Boundary.h"
#include "spatialref/datum/DatumStep.h"
#include "zeph/Errors.h"

namespace ZEPH {

// What callers say about a projection.
struct ProjectionChoices {
    TransformDirection direction = TransformDirection::Forward;
    IUnknown* transformation = nullptr;  // between the datums
    uint32_t hint = ProjectionHintDefault;
    bool keepsRange = true;  // longitudes come within the turn of a geographic target
};

class PointProjection {
public:
    // Without a reference on both sides, or with an unknown one, coordinates stay as they are. Throws FailedCall.
    PointProjection(ISpatialReference* from, ISpatialReference* to, const ProjectionChoices& choices = {});

    const DatumStep& Step() const { return step_; }

    // In place. A point that the source's map does not hold or the target cannot show becomes empty, and the others go
    // on. Answers how many have arrived. Throws FailedCall when the datum transformation fails, and no point has
    // moved then.
    size_t Run(std::span<WKSPoint> points) const;

private:
    size_t RunBlock(std::span<WKSPoint> points) const;

    std::shared_ptr<const projection::ProjCS> source_, target_;  // null on a geographic side
    std::optional<SourceLimits> sourceLimits_;
    DatumStep step_;
    std::optional<TargetLimits> targetLimits_;
    std::optional<LongitudeBand> targetRange_;  // of a geographic target
};

// Whether coordinates can change on the way between two references at all: both must be known.
bool AreKnown(ISpatialReference* from, ISpatialReference* to);

// As PointProjection, for points with heights. These change only where both references say what heights mean, or a
// transformation does. There may be none.
size_t ProjectPositions(ISpatialReference& from, ISpatialReference& to, const ProjectionChoices& choices,
                        std::span<WKSPoint> positions, std::span<double> heights);
size_t ProjectWithHeights(ISpatialReference& from, ISpatialReference& to, const ProjectionChoices& choices,
                          std::span<WKSPoint> positions, std::span<double> heights);

// References of other components may project geometries themselves. Then the geometry's ProjectEx hands over to them.
bool ProjectsItself(ISpatialReference* reference);
HRESULT ProjectByOverride(IGeometry5& geometry, ISpatialReference& to, const ProjectionChoices& choices);

}  // namespace ZEPH
