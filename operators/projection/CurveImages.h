// True curves of a polycurve in other coordinates: each keeps its kind, and goes by the images of the points that stand
// for it.

#pragma once

#include <functional>
#include <limits>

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

// How far the image of a curve may lie from the true one: by this much, and by this share of its length. The area between
// the two counts as a share of the squared length.
struct Straying {
    double distance = 0, share = 0, area = std::numeric_limits<double>::infinity();
};
inline constexpr Straying kUsualStraying{0, 1e-3, 3e-5};

enum class CurveFit : uint8_t {
    Good,
    Coarse,  // near enough, but with too much area between; halves fit better
    None,
};

// How well the curves of an image follow those of its source, by their order. Vertices and curves must be as many.
std::vector<CurveFit> FitsOfCurves(const PolycurveView& image, const PolycurveView& source, const Way& way,
                                   const Straying& most, const Tolerances& tolerances);

// Projects a polycurve by its vertices and lays curves of the same kinds between them. Where one would stray, shorter ones
// take its place, or lines. projectVertices(data) gets no curves, and answers whether all vertices have arrived and stand for
// the same as before. The tolerances are the source's.
void ProjectWithCurves(PolycurveData& data, const Way& way, const Straying& most, const Tolerances& tolerances,
                       const std::function<bool(PolycurveData&)>& projectVertices);

}  // namespace ZEPH::operators
