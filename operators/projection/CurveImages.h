// True curves of a polycurve in other coordinates: each keeps its kind, and goes by the images of the points that stand
// for it.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "spatialref/projecting/PointProjection.h"

namespace ZEPH::operators {

class CurveImages {
public:
    CurveImages(const PolycurveView& view, const Tolerances& tolerances);

    // The points that stand for the curves beside their ends; to be mapped as the vertices are.
    std::vector<WKSPoint>& Points() { return points_; }

    // Curves between the mapped vertices, of which there must be as many as before.
    std::vector<CurveRecord> Between(std::span<const WKSPoint> vertices, const Tolerances& tolerances) const;

private:
    struct Curve {
        AnySegment core;
        size_t vertex, firstPoint;
    };
    std::vector<Curve> curves_;
    std::vector<WKSPoint> points_;
};

// Between two references, and how.
struct Way {
    ISpatialReference &from, &to;
    const ProjectionChoices& choices;
};

// How far the image of a curve may lie from the true one: by this much, and by this share of its length.
struct Straying {
    double distance = 0, share = 0;
};
inline constexpr Straying kUsualStraying{0, 1e-3};

// Which curves of the source have images that follow them, by their order. Vertices and curves must be as many.
std::vector<bool> CurvesThatStay(const PolycurveView& image, const PolycurveView& source, const Way& way,
                                 const Straying& most, const Tolerances& tolerances);

// Gives projected vertices the images of the original's curves, and answers as CurvesThatStay does. The tolerances are the
// original's.
std::vector<bool> PutCurves(PolycurveData& data, const PolycurveView& original, const Way& way, const Straying& most,
                            const Tolerances& tolerances);

}  // namespace ZEPH::operators
