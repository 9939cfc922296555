// Heights for new corners within a roof, a ramp or another area that lies in one plane.

#pragma once

#include <optional>

#include "math/polycurves/PolycurveData.h"
#include "math/search/BoxTreeZ.h"
#include "math/search/IndexedShape.h"

namespace ZEPH {

// Knows the areas of a polygon that lie in one sloping plane. The corners of the exterior ring tell it, though rounding or a
// little unevenness may keep them off it; holes may have heights of their own, such as a kerb. Within other areas there may be
// any height.
class HeightsWithin {
public:
    // Steep areas may also be as uneven as the Z tolerance, if there is one, and a move within `reach` make them.
    HeightsWithin(const PolycurveView& polygon, double reach, double zTolerance)
        : polygon_(polygon), reach_(reach), zTolerance_(HasValue(zTolerance) ? zTolerance : 0) {}

    // Missing heights in these areas, but for parts that are known to leave the plane there, such as a cable above a roof.
    // Heights change evenly along a curve, so long ones get vertices that hold them in the plane.
    void FillIn(std::span<PolycurveData* const> results);
    // What is missing after that, and after neighbours have given theirs, gets the height of the nearest side: a house in the
    // middle of a river stands at the level of its banks there.
    void FillFromSides(std::span<PolycurveData* const> results);

private:
    struct Plane {
        WKSPointZ origin;  // near the area, so that large coordinates keep their digits
        WKSPoint slope;    // by which heights rise with x and y
        double lowest, highest, tolerance;

        double HeightAt(const WKSPoint& p) const;
    };
    struct Area {
        PolycurveView ring;
        double size;
        bool hasHeights;  // at all corners
        std::optional<Plane> plane;
        std::optional<SegmentTree> sides;  // made when a corner first lies near
    };
    struct Place {
        Area* area;
        bool isOnSide;
    };
    struct GappyPart {
        PolycurveData* result;
        size_t start;
        PolycurveData offsets;
    };

    void FindAreas(const WKSEnvelope& extent);
    std::optional<Plane> PlaneOf(const PolycurveView& ring) const;
    template <SegmentCore S>
    int PiecesOnSlope(const S& curve, double slope) const;
    void DivideCurves(PolycurveData& result);
    PolycurveData WithOffsets(const PolycurveView& part);  // from the planes, in place of heights
    bool LeavesPlanes(const PolycurveView& view, size_t part);
    bool LeavesPlanesAt(const WKSPointZ& p);
    double HeightOfNearestSide(const WKSPoint& p);
    static IndexedShape SidesOf(Area& area);
    static double HeightAt(const Area& area, const NearestElement& side);
    std::vector<Place> PlacesOf(const WKSPoint& p);  // in all rings round it
    std::optional<Place> PlaceOf(const WKSPoint& p);
    double HeightAt(const WKSPoint& p);  // NaN where there is no plane

    const PolycurveView polygon_;
    const double reach_, zTolerance_;
    std::vector<Area> areas_;
    std::optional<BoxTreeZ> boxes_;  // of the areas
};

}  // namespace ZEPH
