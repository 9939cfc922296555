// Heights for new corners within a roof, a ramp, a river or another area whose sides have heights.

#pragma once

#include <array>
#include <optional>
#include <vector>

#include "math/polycurves/PolycurveData.h"
#include "math/search/BoxTreeZ.h"
#include "math/search/IndexedShape.h"

namespace ZEPH {

// Heights within a polygon, told by those of its sides. Where the corners of a ring lie in one plane, new ones lie there too.
// Else they lie on Delaunay triangles, which lead straight across from side to side: so ramps keep their changes of slope, roofs
// their ridges, and rivers lie as high as their banks. A position alone decides, so all areas that a polygon is cut into have one
// height at a common corner.
//
// Few corners get their own triangles. To triangulate many would take a hundred times as long as to cut a small lot out of them.
// There the triangles are those that there would be if the sides had vertices everywhere: each height takes some ten searches
// for the nearest side.
class HeightsWithin {
public:
    // Corners may lie as far off a plane as the Z tolerance, if there is one, and a move within `reach` make them.
    HeightsWithin(const PolycurveView& polygon, double reach, double zTolerance)
        : polygon_(polygon), reach_(reach), zTolerance_(HasValue(zTolerance) ? zTolerance : 0) {}

    // Missing heights within the polygon, but for parts that are known to leave its surface there, such as a cable above a roof.
    // Heights change evenly along a curve, so long ones get vertices that hold them on a slope.
    // Polylines with heights at both ends of a curve may be bridges, unless they are known to lie on the surface.
    void FillIn(std::span<PolycurveData* const> results, bool linesLieOnSurface = false);
    // What is missing after that, and after neighbours have given theirs, gets the height of the nearest side.
    void FillFromSides(std::span<PolycurveData* const> results);

private:
    enum class Fit : uint8_t { None, Uneven, Even };  // none for level areas, which say nothing of a slope
    struct Plane {
        WKSPointZ origin;  // near the area, so that large coordinates keep their digits
        WKSPoint slope;    // by which heights rise with x and y
        double lowest, highest, tolerance;
        Fit fit = Fit::None;  // how the corners do

        double HeightAt(const WKSPoint& p) const;
    };
    // Over the corners of rings; none where these are many, or curves lead from one to the next.
    struct Triangles {
        explicit Triangles(const PolycurveView& rings);
        double HeightAt(const WKSPoint& p) const;  // NaN outside

        const PolycurveView rings;
        std::vector<std::array<uint32_t, 3>> corners;
    };
    struct Area {
        PolycurveView ring;
        double size;
        bool hasHeights;  // at all corners
        Plane plane;
        std::optional<SegmentTree> sides;  // made when a corner first lies near
        std::optional<Triangles> triangles;
    };
    struct Place {
        Area* area;
        bool isOnSide;
    };
    struct SidePoint {
        WKSPoint point;
        double z = kNoValue;
        double distance = kNoLimit;
    };

    void FindAreas(const WKSEnvelope& extent);
    Plane PlaneOf(const PolycurveView& ring) const;
    template <SegmentCore S>
    int PiecesOnSurface(const S& curve, double rise) const;
    template <SegmentCore S>
    double RiseOf(const S& curve, Area& area);
    void DivideCurves(PolycurveData& result, bool liesOnSurface);
    bool LeavesSurface(const PolycurveView& view, size_t part);
    bool LeavesSurfaceAt(const WKSPointZ& p);
    static IndexedShape SidesOf(Area& area);
    static SidePoint NearestOn(Area& area, const WKSPoint& p, double limit, Choice choice = Choice::Nearest);
    SidePoint NearestSide(const WKSPoint& p, double limit, Choice choice = Choice::Nearest);  // of all rings
    std::vector<Place> PlacesOf(const WKSPoint& p);                                           // in all rings round it
    std::optional<Place> PlaceOf(const WKSPoint& p);
    double HeightAt(const WKSPoint& p);  // NaN outside
    double HeightIn(Area& area, const WKSPoint& p);
    template <class FindSide>
    double HeightBetweenSides(const WKSPoint& p, FindSide&& nearestSide) const;

    const PolycurveView polygon_;
    const double reach_, zTolerance_;
    std::vector<Area> areas_;
    std::optional<BoxTreeZ> boxes_;       // of the areas
    std::optional<Triangles> triangles_;  // over the corners of all areas
    bool isLevel_ = false;
};

}  // namespace ZEPH
