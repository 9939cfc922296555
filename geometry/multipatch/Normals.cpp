#include "geometry/multipatch/Normals.h"

#include <algorithm>

#include "geometry/base/VertexTransform.h"
#include "math/base/Envelopes.h"
#include "math/base/Points.h"
#include "platform/com/Boundary.h"
#include "transform/CoordinateArrays.h"

namespace ZEPH {

// The adjugate is the inverse but for a factor, and exists for mappings onto a plane, too.
NormalMapping::NormalMapping(const Matrix3& linear) : matrix_(Transposed(Adjugate(linear))) {
    if (!(Determinant(linear) < 0)) return;
    for (auto& row : matrix_) {
        for (double& element : row) element = -element;
    }
}

VertexNormal NormalMapping::operator()(const VertexNormal& normal) const {
    std::array<double, 3> mapped{};
    for (size_t i = 0; i < 3; ++i) {
        for (size_t j = 0; j < 3; ++j) mapped[j] += normal[i] * matrix_[i][j];
    }
    const WKSPointZ n = Unit(WKSPointZ{mapped[0], mapped[1], mapped[2]});
    if (!(SquaredLength(n) > 0)) return normal;
    return {static_cast<float>(n.x), static_cast<float>(n.y), static_cast<float>(n.z)};
}

// The linear part of a transformation beside a point, from the images of neighbours on both sides.
template <size_t Dimension>
static Matrix3 LinearPart(ITransformation& transformation, TransformDirection direction, const WKSPointZ& at,
                          double step) {
    std::array<std::array<double, Dimension>, 2 * Dimension> neighbours;
    for (size_t i = 0; i < neighbours.size(); ++i) {
        std::copy_n(std::array{at.x, at.y, at.z}.begin(), Dimension, neighbours[i].begin());
        neighbours[i][i / 2] += i % 2 == 0 ? step : -step;
    }
    Check(TransformInPlace(transformation, direction, std::span<std::array<double, Dimension>>(neighbours)));
    Matrix3 linear = kIdentity3;
    for (size_t i = 0; i < Dimension; ++i) {
        for (size_t j = 0; j < Dimension; ++j) {
            linear[i][j] = (neighbours[2 * i][j] - neighbours[2 * i + 1][j]) / (2 * step);
        }
    }
    return linear;
}

std::vector<VertexNormal> TransformedNormals(const std::vector<VertexNormal>& normals, const VertexArrays& vertices,
                                             TransformDirection direction, ITransformation& transformation) {
    std::vector<VertexNormal> turned = normals;
    const uint32_t dimension = DimensionOf(transformation);
    // Between datums nothing turns that a normal could show.
    if (normals.empty() || (dimension != 2 && dimension != 3) || EndsOf(transformation, direction).target)
        return turned;
    const auto mappingAt = [&](const WKSPointZ& at, double step) {
        return NormalMapping(dimension == 2 ? LinearPart<2>(transformation, direction, at, step)
                                            : LinearPart<3>(transformation, direction, at, step));
    };
    if (Query<IAffineTransformation2D>(&transformation) || Query<IAffineTransformation3D>(&transformation)) {
        mappingAt({0, 0, 0}, 1)(turned);
        return turned;
    }
    // Others turn every place by an angle of its own.
    const WKSEnvelope extent = EnvelopeOf(vertices.positions);
    const double step = std::max(Width(extent), Height(extent)) / 1000;
    for (size_t i = 0; i < turned.size() && step > 0; ++i) {
        turned[i] = mappingAt(vertices.PositionZ(i), step)(turned[i]);
    }
    return turned;
}

}  // namespace ZEPH
