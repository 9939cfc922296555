// Heights for new corners within a roof, a ramp, a river or another area whose sides have heights.

#pragma once

#include <array>
#include <optional>
#include <vector>

#include "math/polycurves/PolycurveData.h"
#include "math/search/BoxTreeZ.h"
#include "math/search/IndexedShape.h"

namespace ZEPH {

// Heights within a polygon, told by those of its sides. Where the corners of a ring lie in one plane, new ones lie there too, or as
// far off it as their neighbours. In a bent area they lie on the triangles over its corners, so that ramps keep their changes of
// slope and roofs their ridges. Holes in the ground bend it, too; houses at their eaves do not. Where one can't be told from the
// other, neighbours tell, and then the nearest side.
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
    enum class Fit : uint8_t { Level, Bent, Uneven, Even };
    struct Plane {
        WKSPointZ origin;  // near the area, so that large coordinates keep their digits
        WKSPoint slope;    // by which heights rise with x and y
        double lowest, highest, unevenness, tolerance;
        Fit fit = Fit::Level;  // of the corners
        bool isBend = false;   // between two curves that lead from end to end

        double HeightAt(const WKSPoint& p) const;
    };
    struct Triangles {
        struct Offset {
            double most = 0;          // of a corner, up or down
            bool leavesThem = false;  // where the outline bends beyond the chord that stands for it
        };

        Triangles() = default;
        explicit Triangles(std::span<const PolycurveView> rings);
        double HeightAt(const WKSPoint& p) const;  // NaN outside
        Offset OffsetOf(const PolycurveView& hole) const;

        std::vector<WKSPoint> points;
        std::vector<double> zs;
        std::vector<std::array<uint32_t, 3>> corners;
        std::optional<BoxTreeZ> boxes;  // of the triangles
        bool foldAlongEaves = false;
    };
    struct Area {
        PolycurveView ring;
        WKSEnvelope box;
        bool hasHeights;  // at all corners
        Plane plane;
        std::optional<SegmentTree> sides;  // made when a corner first lies near, and so are these:
        std::optional<Triangles> triangles;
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
    Plane PlaneOf(const PolycurveView& ring) const;
    Triangles TrianglesOver(const Area& area) const;
    template <SegmentCore S>
    int PiecesOnSurface(const S& curve, double rise) const;
    template <SegmentCore S>
    double RiseOf(const S& curve, Area& area);
    void DivideCurves(PolycurveData& result, bool liesOnSurface);
    PolycurveData WithOffsets(const PolycurveView& part);  // from the surface, in place of heights
    bool LeavesSurface(const PolycurveView& view, size_t part);
    bool LeavesSurfaceAt(const WKSPointZ& p);
    bool IsOverBentArea(const PolycurveView& view, size_t part);
    double HeightOnLevel(const WKSPoint& p);
    double HeightOfNearestSide(const WKSPoint& p);
    static IndexedShape SidesOf(Area& area);
    static double HeightAt(const Area& area, const NearestElement& side);
    std::vector<Place> PlacesOf(const WKSPoint& p);  // in all rings round it
    std::optional<Place> PlaceOf(const WKSPoint& p);
    double HeightAt(const WKSPoint& p);  // NaN where no surface is known
    double HeightIn(Area& area, const WKSPoint& p);
    double HeightOnTriangles(Area& area, const WKSPoint& p);

    PolycurveView polygon_;
    std::optional<PolycurveData> filled_;  // the polygon, where it lacks some heights itself
    const double reach_, zTolerance_;
    std::vector<Area> areas_;
    std::optional<BoxTreeZ> boxes_;  // of the areas
};

}  // namespace ZEPH
