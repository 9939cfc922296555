#include "math/surfaces/TriangleMeasures.h"

#include "math/base/KahanSum.h"

namespace ZEPH {

static double TwiceArea(const TriangleZ& t) {
    return Length(Cross(t.corners[1] - t.corners[0], t.corners[2] - t.corners[0]));
}

double Area(std::span<const TriangleZ> triangles) {
    KahanSum twice;
    for (const TriangleZ& triangle : triangles) twice += TwiceArea(triangle);
    return twice.Value() / 2;
}

// Points count from a corner, or large coordinates would cost digits.
WKSPointZ Centroid(std::span<const TriangleZ> triangles) {
    if (triangles.empty()) return kEmptyPointZ;
    const WKSPointZ origin = triangles[0].corners[0];
    KahanSum weight, x, y, z;
    for (const TriangleZ& triangle : triangles) {
        const auto& [a, b, c] = triangle.corners;
        const WKSPointZ sum = (a - origin) + (b - origin) + (c - origin);
        const double area = TwiceArea(triangle);
        weight += area;
        x += area * sum.x;
        y += area * sum.y;
        z += area * sum.z;
    }
    if (!(weight.Value() > 0)) return kEmptyPointZ;
    return origin + (1 / (3 * weight.Value())) * WKSPointZ{x.Value(), y.Value(), z.Value()};
}

// The sum of the tetrahedra that the triangles make with one corner, signed by how they turn.
double Volume(std::span<const TriangleZ> triangles) {
    KahanSum sixfold;
    for (const TriangleZ& triangle : triangles) {
        const WKSPointZ& origin = triangles[0].corners[0];
        const auto& [a, b, c] = triangle.corners;
        sixfold += Dot(a - origin, Cross(b - origin, c - origin));
    }
    return std::abs(sixfold.Value()) / 6;
}

}  // namespace ZEPH
