#include "geometry/multipatch/Normals.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>

#include "geometry/base/VertexTransform.h"
#include "math/base/Envelopes.h"
#include "math/base/Points.h"
#include "math/search/UnionFind.h"
#include "platform/com/Boundary.h"
#include "transform/CoordinateArrays.h"

namespace ZEPH {

static VertexNormal ToNormal(const WKSPointZ& n) {
    return {static_cast<float>(n.x), static_cast<float>(n.y), static_cast<float>(n.z)};
}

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
    return ToNormal(n);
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
    const bool movesPoints = dimension == 2 || dimension == 3;
    if (normals.empty() || !movesPoints || EndsOf(transformation, direction).target) return turned;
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

// Parts hang together where an edge of one runs back along an edge of the other, as in every surface that turns one way
// all over. A house and the terrain below it stay apart if they turn differently.
namespace {

class Seams {
public:
    Seams(const VertexArrays& vertices, size_t partCount) : surfaces_(partCount), places_(vertices.Count()) {
        // By bits: missing heights have an order, too. Adding 0 makes -0 the same as 0.
        using Position = std::array<uint64_t, 3>;
        std::vector<std::pair<Position, size_t>> order(vertices.Count());
        for (size_t i = 0; i < order.size(); ++i) {
            order[i] = {std::bit_cast<Position>(vertices.PositionZ(i) + WKSPointZ{0, 0, 0}), i};
        }
        std::ranges::sort(order);
        for (size_t i = 1; i < order.size(); ++i) {
            places_[order[i].second] = places_[order[i - 1].second] + (order[i].first == order[i - 1].first ? 0 : 1);
        }
    }

    void AddEdge(size_t part, size_t from, size_t to) {
        const uint64_t start = places_[from], end = places_[to];
        if (start == end) return;
        const uint64_t isBack = start > end ? 1 : 0;
        edges_.push_back(
            {std::min(start, end) << 33 | std::max(start, end) << 1 | isBack, static_cast<uint32_t>(part)});
    }
    void Join(size_t a, size_t b) { surfaces_.Join(static_cast<uint32_t>(a), static_cast<uint32_t>(b)); }
    void JoinAlongEdges() {
        std::ranges::sort(edges_, {}, &Edge::key);
        for (auto first = edges_.begin(), end = first; first != edges_.end(); first = end) {
            end = std::find_if(first, edges_.end(), [&](const Edge& e) { return e.key >> 1 != first->key >> 1; });
            if (first->key == std::prev(end)->key) continue;
            for (auto edge = first; edge != end; ++edge) Join(edge->part, first->part);
        }
    }
    size_t SurfaceOf(size_t part) { return surfaces_.Of(static_cast<uint32_t>(part)); }

private:
    struct Edge {
        uint64_t
            key;  // the places of its ends, the lower first, and in the last bit whether it runs back from the higher
        uint32_t part;
    };

    UnionFind surfaces_;            // of parts
    std::vector<uint32_t> places_;  // the same number for vertices in one position
    std::vector<Edge> edges_;
};

// What tells which side of a surface is outside.
struct SurfaceSums {
    WKSPointZ area{}, size{};  // twice the area vectors, and their components without signs
    double volume = 0;         // six times that below the triangles; in closed surfaces it is the same from any origin
    bool hasRings = false;

    // Answers twice its area vector.
    WKSPointZ AddTriangle(const WKSPointZ& a, const WKSPointZ& b, const WKSPointZ& c) {
        const WKSPointZ normal = Cross(b - a, c - a);
        area = area + normal;
        size = size + WKSPointZ{std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)};
        volume += Dot(a, normal);
        return normal;
    }
    void Turn() {
        area = -1 * area;
        volume = -volume;
    }
    void Add(const SurfaceSums& other) {
        area = area + other.area;
        size = size + other.size;
        volume += other.volume;
        hasRings |= other.hasRings;
    }
    // The area vectors of a closed surface cancel out. A sheet with two sides encloses nothing.
    bool IsBody() const {
        const auto cancels = [](double sum, double all) { return 1e-6 * all >= std::abs(sum); };
        return cancels(area.x, size.x) && cancels(area.y, size.y) && cancels(area.z, size.z) &&
               std::abs(volume) > 1e-9 * std::pow(Length(size), 1.5);
    }
};

}  // namespace

std::vector<VertexNormal> NormalsFromFaces(const VertexArrays& vertices, const PatchColumns& columns) {
    const size_t partCount = columns.PartCount();
    const auto at = [&](size_t i) { return vertices.PositionZ(i) - vertices.PositionZ(0); };
    const auto endOf = [&](size_t part) { return columns.Start(part + 1, vertices.Count()); };

    // At first each face has the normal from whose end it turns counter-clockwise.
    std::vector<WKSPointZ> turns(vertices.Count(), WKSPointZ{0, 0, 0});
    std::vector<SurfaceSums> parts(partCount), surfaces(partCount);
    Seams seams(vertices, partCount);
    for (size_t part = 0; part < partCount; ++part) {
        const size_t start = columns.Start(part, 0);
        const MultiPatchPartType kind = columns.Kind(part);
        if (!IsRing(kind)) {
            ForEachTriangle(kind, start, endOf(part) - start, [&](size_t a, size_t b, size_t c) {
                const WKSPointZ normal = parts[part].AddTriangle(at(a), at(b), at(c));
                for (const size_t vertex : {a, b, c}) {
                    if (SquaredLength(normal) > 0) turns[vertex] = normal;
                }
                for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
                    seams.AddEdge(part, from, to);
                }
            });
            continue;
        }
        const size_t beginning = part, last = part + columns.FollowerCount(part);
        for (;; ++part) {
            SurfaceSums& ring = parts[part];
            const size_t first = columns.Start(part, 0), end = endOf(part);
            ring.hasRings = true;
            for (size_t i = first + 2; i < end; ++i) ring.AddTriangle(at(first), at(i - 1), at(i));
            // Holes run against the ring around them, or are taken so.
            const bool isTurned = part > beginning && Dot(ring.area, parts[beginning].area) > 0;
            if (isTurned) ring.Turn();
            for (size_t i = first; i < end; ++i) {
                const size_t next = i + 1 < end ? i + 1 : first;
                seams.AddEdge(part, isTurned ? next : i, isTurned ? i : next);
                turns[i] = parts[beginning].area;
            }
            seams.Join(part, beginning);
            if (part == last) break;
        }
    }

    seams.JoinAlongEdges();
    SurfaceSums bodies;  // all together, since a hollow in one of them turns the other way
    for (size_t part = 0; part < partCount; ++part) surfaces[seams.SurfaceOf(part)].Add(parts[part]);
    for (const SurfaceSums& surface : surfaces) {
        if (surface.IsBody()) bodies.Add(surface);
    }
    std::vector<VertexNormal> normals(vertices.Count(), VertexNormal{0, 0, 1});
    for (size_t part = 0; part < partCount; ++part) {
        const SurfaceSums& surface = surfaces[seams.SurfaceOf(part)];
        const bool isClockwise = surface.IsBody() ? bodies.volume < 0 : surface.hasRings;
        for (size_t i = columns.Start(part, 0); i < endOf(part); ++i) {
            const WKSPointZ normal = Unit(isClockwise ? WKSPointZ{0, 0, 0} - turns[i] : turns[i]);
            if (SquaredLength(normal) > 0) normals[i] = ToNormal(normal);
        }
    }
    return normals;
}

}  // namespace ZEPH
