// Geometries of any kind in space, as pieces: points, segments, triangles and boxes.

#pragma once

#include "geometry/polycurves/SurfaceOf.h"
#include "math/search/ClosestApproach.h"
#include "zeph/Geometry.h"

namespace ZEPH::operators {

class SolidPieces {
public:
    // Heights are scaled to the units of x and y, and count as 0 where they are missing. Throws FailedCall for what has no
    // point in space.
    SolidPieces(IGeometry& geometry, const Tolerances& tolerances);

    struct Piece {
        std::array<WKSPointZ, 3> corners{};
        int cornerCount = 0;  // a box has none
        uint32_t element = ApproachZ::kNoElement;
    };

    const BoxTreeZ& Boxes() const { return boxes_ ? *boxes_ : surface_->Tree().Boxes(); }
    Piece At(uint32_t i) const { return boxes_ ? pieces_[i] : PieceOf(surface_->Tree().Triangles()[i]); }

private:
    static Piece PieceOf(const TriangleZ& triangle) { return {CornersOf(triangle), 3}; }

    std::optional<IndexedSurface> surface_;  // used as it is where heights need no scale
    std::vector<Piece> pieces_;
    std::optional<BoxTreeZ> boxes_;
};

// As ClosestApproachInSpace. Surfaces are hollow, and boxes are not.
ApproachZ ClosestApproach(const SolidPieces& a, const SolidPieces& b, const ApproachGoal& goal,
                          const Tolerances& tolerances);

}  // namespace ZEPH::operators
