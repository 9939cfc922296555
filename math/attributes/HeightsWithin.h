// Heights for new corners within a roof, a ramp or another area that lies in one plane.

#pragma once

#include <optional>

#include "math/polycurves/PolycurveData.h"
#include "math/search/BoxTreeZ.h"
#include "math/search/SegmentTree.h"

namespace ZEPH {

// Knows those areas of a polygon whose corners, with the corners of their holes, all lie in one sloping plane. Between the
// corners of others there may be any height.
class HeightsWithin {
public:
    // Corners may lie off their plane by the Z tolerance, if there is one, and by what a move within `reach` makes of it.
    HeightsWithin(const PolycurveView& polygon, double reach, double zTolerance)
        : polygon_(polygon), reach_(reach), zTolerance_(HasValue(zTolerance) ? zTolerance : 0) {}

    // Missing heights in these areas, but for parts that are known to leave the plane there, such as a cable above a roof.
    void FillIn(PolycurveData& data);

private:
    struct Plane {
        WKSPointZ origin;  // near the area, so that large coordinates keep their digits
        WKSPoint slope;    // by which heights rise with x and y
        double lowest, highest, tolerance;

        double HeightAt(const WKSPoint& p) const;
    };
    struct Area {
        PolycurveData rings;
        SegmentTree sides;
        Plane plane;
    };

    void Prepare();
    std::optional<Plane> PlaneOf(const PolycurveView& area) const;
    bool LeavesPlanes(const PolycurveView& view, size_t part) const;
    std::vector<const Plane*> PlanesAt(const WKSPoint& p) const;  // several where areas touch

    const PolycurveView polygon_;
    const double reach_, zTolerance_;
    std::vector<Area> areas_;
    std::optional<BoxTreeZ> boxes_;  // of the areas; made when something first lacks a height
};

}  // namespace ZEPH
