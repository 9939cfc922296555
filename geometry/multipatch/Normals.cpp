#include "geometry/multipatch/Normals.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <tuple>

#include "geometry/base/GeocentricVertices.h"
#include "geometry/base/VertexTransform.h"
#include "math/base/Envelopes.h"
#include "math/base/Points.h"
#include "math/search/BoxTreeZ.h"
#include "math/search/UnionFind.h"
#include "platform/com/Boundary.h"
#include "spatialref/systems/ProjectionPairs.h"

namespace ZEPH {

static VertexNormal ToNormal(const WKSPointZ& n) {
    return {static_cast<float>(n.x), static_cast<float>(n.y), static_cast<float>(n.z)};
}

// The adjugate is the inverse but for a factor, and exists for mappings onto a plane, too.
NormalMapping::NormalMapping(const Matrix3& linear, TransformDirection direction)
    : matrix_(Transposed(direction == TransformDirection::Reverse ? linear : Adjugate(linear))) {
    if (direction == TransformDirection::Reverse || !(Determinant(linear) < 0)) return;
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

// The linear part of a mapping beside each vertex, from the images of neighbours on both sides of it.
static std::vector<Matrix3> LinearParts(const VertexArrays& vertices, double step, auto&& map) {
    constexpr WKSPointZ kAxes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    VertexArrays neighbours;
    for (size_t i = 0; i < vertices.Count(); ++i) {
        const WKSPoint p = vertices.positions[i];
        const double z = HasValue(vertices.Z(i)) ? vertices.Z(i) : 0;
        for (const WKSPointZ& axis : kAxes) {
            for (const double way : {step, -step}) {
                neighbours.positions.push_back(p + way * WKSPoint{axis.x, axis.y});
                neighbours.zs.push_back(z + way * axis.z);
            }
        }
    }
    map(neighbours);
    std::vector<Matrix3> parts(vertices.Count());
    for (size_t i = 0, next = 0; i < parts.size(); ++i) {
        for (auto& row : parts[i]) {
            const WKSPointZ way = neighbours.PositionZ(next) - neighbours.PositionZ(next + 1);
            row = {way.x / (2 * step), way.y / (2 * step), way.z / (2 * step)};
            next += 2;
        }
    }
    return parts;
}

std::vector<VertexNormal> TransformedNormals(const std::vector<VertexNormal>& normals, const VertexArrays& vertices,
                                             ISpatialReference* reference, TransformDirection direction,
                                             ITransformation& transformation) {
    std::vector<VertexNormal> turned = normals;
    // Between datums nothing turns that a normal could show.
    if (normals.empty() || EndsOf(transformation, direction).target) return turned;
    const auto transform = [&](VertexArrays& some) {
        TransformPositions(some.positions, some.zs, reference, direction, transformation);
    };
    const bool isAffine =
        Query<IAffineTransformation2D>(&transformation) || Query<IAffineTransformation3D>(&transformation);
    if (isAffine && !OtherMapOf(transformation, reference)) {
        const VertexArrays origin(std::vector<WKSPoint>{{0, 0}});
        NormalMapping{LinearParts(origin, 1, transform)[0]}(turned);
        return turned;
    }
    // Others turn every place by an angle of its own.
    const WKSEnvelope extent = EnvelopeOf(vertices.positions);
    const double step = std::max(Width(extent), Height(extent)) / 1000;
    if (!(step > 0)) return turned;
    const std::vector<Matrix3> parts = LinearParts(vertices, step, transform);
    for (size_t i = 0; i < turned.size(); ++i) turned[i] = NormalMapping{parts[i]}(turned[i]);
    return turned;
}

std::vector<VertexNormal> GeocentricNormals(const std::vector<VertexNormal>& normals, TransformDirection direction,
                                            const VertexArrays& vertices, ISpatialReference& reference) {
    if (normals.empty()) return normals;
    const auto geographic = GeographicSystemOf(&reference);
    const GeodeticFrame frame = GeodeticFrame::Of(geographic.Get());
    const bool isMap = static_cast<bool>(Query<IProjectedCoordinateSystem>(&reference));
    // Short beside the globe, and long beside a rounding of its radius.
    const double step = isMap ? 100 : 1e-5 / frame.RadiansPerUnit();

    // Within a building, nothing turns that a normal could show. So vertices share a place with those just before them.
    std::vector<int32_t> places, placeOf;
    for (int32_t i = 0; const WKSPoint& p : vertices.positions) {
        const bool isNear =
            !places.empty() && Distance(p, vertices.positions[static_cast<size_t>(places.back())]) < step / 10;
        if (!isNear) places.push_back(i);
        placeOf.push_back(static_cast<int32_t>(places.size()) - 1);
        ++i;
    }
    const auto axes = LinearParts(vertices.Pick(places), step, [&](VertexArrays& some) {
        if (isMap) ProjectVertices(some, reference, *geographic, {});
        ToGeocentric(some, frame);
    });
    std::vector<NormalMapping> mappings;
    for (auto [x, y, up] : axes) {
        for (auto* const axis : {&x, &y}) {
            const double length = isMap ? 1 : std::hypot((*axis)[0], (*axis)[1], (*axis)[2]);
            for (double& component : *axis) component /= length;
        }
        mappings.emplace_back(Matrix3{x, y, up}, direction);
    }
    std::vector<VertexNormal> turned;
    for (size_t i = 0; i < normals.size(); ++i) {
        turned.push_back(mappings[static_cast<size_t>(placeOf[i])](normals[i]));
    }
    return turned;
}

std::vector<VertexNormal> ProjectedNormals(const std::vector<VertexNormal>& normals, const VertexArrays& vertices,
                                           ISpatialReference& from, const VertexArrays& projected,
                                           ISpatialReference& to) {
    if (normals.empty() || ProjectsItself(&from) || ProjectsItself(&to)) return normals;
    return GeocentricNormals(GeocentricNormals(normals, TransformDirection::Forward, vertices, from),
                             TransformDirection::Reverse, projected, to);
}

// Parts hang together where an edge of one runs back along an edge of the other, as in every surface that turns one way
// all over. A house and the terrain below it stay apart if they turn differently.
namespace {

class Seams {
public:
    Seams(const VertexArrays& vertices, size_t partCount)
        : surfaces_(partCount), isOpen_(partCount), places_(vertices.Count()) {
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
    // Where bodies stand wall to wall, four faces share an edge: parts that follow one another belong together.
    void JoinAlongEdges() {
        std::ranges::sort(edges_, {}, [](const Edge& e) { return std::tuple(e.key >> 1, e.part); });
        std::vector<Edge> open;  // along one edge, all in the same direction
        const auto leaveOpen = [&] {
            for (const Edge& edge : open) isOpen_[edge.part] = true;
            open.clear();
        };
        for (const Edge& edge : edges_) {
            if (!open.empty() && open.back().key >> 1 != edge.key >> 1) leaveOpen();
            if (open.empty() || open.back().key == edge.key) {
                open.push_back(edge);
            } else {
                Join(edge.part, open.back().part);
                open.pop_back();
            }
        }
        leaveOpen();
    }
    size_t SurfaceOf(size_t part) { return surfaces_.Of(static_cast<uint32_t>(part)); }
    bool IsOpen(size_t part) const { return isOpen_[part]; }  // along some edge, nothing goes on

private:
    struct Edge {
        uint64_t key;  // the places of its ends, the lower one first, and in the last bit whether it runs back to that
        uint32_t part;
    };

    UnionFind surfaces_;  // of parts
    std::vector<bool> isOpen_;
    std::vector<uint32_t> places_;  // the same number for vertices in one position
    std::vector<Edge> edges_;
};

// What tells which side of a surface is outside.
struct SurfaceSums {
    WKSPointZ area{}, size{};  // twice the area vectors, and their components without signs
    double volume = 0;         // six times that below the triangles; in closed surfaces it is the same from any origin
    bool hasRings = false, isOpen = false;

    void AddArea(const WKSPointZ& normal) {
        area = area + normal;
        size = size + WKSPointZ{std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)};
    }
    void Add(const SurfaceSums& other) {
        area = area + other.area;
        size = size + other.size;
        volume += other.volume;
        hasRings |= other.hasRings;
        isOpen |= other.isOpen;
    }
    // The area vectors of a closed surface cancel out. A sheet with two sides encloses nothing.
    bool IsBody() const {
        const auto cancels = [](double sum, double all) { return 1e-6 * all >= std::abs(sum); };
        return cancels(area.x, size.x) && cancels(area.y, size.y) && cancels(area.z, size.z) &&
               std::abs(volume) > 1e-9 * std::pow(Length(size), 1.5);
    }
};

// Under which a triangle is seen from the origin: positive when it turns counter-clockwise from outside.
double SolidAngle(const WKSPointZ& a, const WKSPointZ& b, const WKSPointZ& c) {
    const double lengthA = Length(a), lengthB = Length(b), lengthC = Length(c);
    const double cosines =
        lengthA * lengthB * lengthC + Dot(a, b) * lengthC + Dot(b, c) * lengthA + Dot(c, a) * lengthB;
    return 2 * std::atan2(Dot(a, Cross(b, c)), cosines);
}

// Which surfaces are those of hollows: bodies that turn against the one in which they lie.
std::vector<bool> FindHollows(std::span<const SurfaceSums> surfaces, std::span<const size_t> surfaceOf,
                              auto&& forEachTriangle) {
    std::vector<bool> areHollows(surfaces.size());
    std::vector<std::vector<size_t>> partsOf(surfaces.size());  // of bodies
    bool turn[2] = {};
    for (size_t part = 0; part < surfaceOf.size(); ++part) {
        const SurfaceSums& surface = surfaces[surfaceOf[part]];
        if (!surface.IsBody()) continue;
        partsOf[surfaceOf[part]].push_back(part);
        turn[surface.volume < 0] = true;
    }
    if (!turn[0] || !turn[1]) return areHollows;

    std::vector<WKSEnvelopeZ> boxes(surfaces.size(), kEmptyEnvelopeZ);
    const auto forEachOf = [&](size_t body, auto&& visit) {
        for (const size_t part : partsOf[body]) forEachTriangle(part, visit);
    };
    for (size_t body = 0; body < surfaces.size(); ++body) {
        forEachOf(body, [&](const auto&... corners) {
            boxes[body] = Union(boxes[body], EnvelopeOf(std::array{corners...}));
        });
    }
    const BoxTreeZ tree(boxes);
    // From outside of a body, its triangles cancel out. From inside, they are seen all round.
    const auto angleOf = [&](size_t body, const WKSPointZ& place) {
        double angle = 0;
        forEachOf(body, [&](const auto&... corners) { angle += SolidAngle((corners - place)...); });
        return angle;
    };
    // Just behind its faces it is asked whether a body lies in another one: its faces may lie on those of a neighbour, and its
    // middle in a yard.
    constexpr size_t kFewPlaces = 4;
    for (size_t body = 0; body < surfaces.size(); ++body) {
        const WKSEnvelopeZ& box = boxes[body];
        const WKSPointZ lowest = Corner(box, 0), highest = Corner(box, 6);
        const double sign = std::copysign(1, surfaces[body].volume), depth = 1e-6 * Length(highest - lowest);
        const auto mayHold = [&](const WKSEnvelopeZ& other) {
            const auto reaches = [&](const WKSPointZ& corner) {
                return Distance(other, EnvelopeOf(std::span(&corner, 1))) <= depth;
            };
            return reaches(lowest) && reaches(highest);
        };
        std::vector<uint32_t> others;
        tree.ForEach(mayHold, [&](uint32_t other) {
            if (other != body) others.push_back(other);
        });
        if (others.empty()) continue;

        std::vector<WKSPointZ> places;
        forEachOf(body, [&](const WKSPointZ& a, const WKSPointZ& b, const WKSPointZ& c) {
            const WKSPointZ outwards = sign * Cross(b - a, c - a);
            if (SquaredLength(outwards) > 0) places.push_back(1. / 3 * (a + b + c) - depth * Unit(outwards));
        });
        const size_t step = (places.size() + kFewPlaces - 1) / kFewPlaces;
        for (size_t i = 0; i < places.size(); i += step) {
            // Beside a notch in its face, the triangle can lie outside.
            if (!(sign * angleOf(body, places[i]) > 2 * std::numbers::pi)) continue;
            double angle = 0;
            for (const uint32_t other : others) angle += angleOf(other, places[i]);
            areHollows[body] = sign * angle < -2 * std::numbers::pi;
            if (!areHollows[body]) break;
        }
    }
    return areHollows;
}

WKSPointZ TwiceAreaVector(const WKSPointZ& a, const WKSPointZ& b, const WKSPointZ& c) { return Cross(b - a, c - a); }

// Six times the volume between a face and its first vertex: nothing if the face is flat. Of a bent one, only the triangles
// within its rings tell it. A fan from one vertex may reach across a bend, and turn the whole body inside out.
double BulgeOf(std::span<const TriangleZ> face, const WKSPointZ& first) {
    double volume = 0;
    for (const auto& [corners] : face) {
        const auto& [a, b, c] = corners;
        volume += Dot(a - first, TwiceAreaVector(a, b, c));
    }
    return volume;
}

// The surfaces that the parts make up.
struct SurfaceMap {
    std::vector<WKSPointZ> turns;   // by vertex: the normal from whose end its face turns counter-clockwise
    std::vector<size_t> surfaceOf;  // by part
    std::vector<SurfaceSums> surfaces;
    std::vector<bool> areHollows;
};

SurfaceMap SurfacesOf(const VertexArrays& vertices, const PatchColumns& columns, const PartTriangles& triangles) {
    const size_t partCount = columns.PartCount();
    const auto at = [&](size_t i) { return vertices.PositionZ(i) - vertices.PositionZ(0); };
    const auto endOf = [&](size_t part) { return columns.Start(part + 1, vertices.Count()); };

    SurfaceMap map{std::vector<WKSPointZ>(vertices.Count(), WKSPointZ{0, 0, 0}), {}, {}, {}};
    map.surfaces.resize(partCount);
    std::vector<SurfaceSums> parts(partCount);
    Seams seams(vertices, partCount);
    for (size_t part = 0; part < partCount; ++part) {
        const size_t start = columns.Start(part, 0);
        const MultiPatchPartType kind = columns.Kind(part);
        if (!IsRing(kind)) {
            ForEachTriangle(kind, start, endOf(part) - start, [&](size_t a, size_t b, size_t c) {
                const WKSPointZ normal = TwiceAreaVector(at(a), at(b), at(c));
                parts[part].AddArea(normal);
                parts[part].volume += Dot(at(a), normal);
                for (const size_t vertex : {a, b, c}) {
                    if (SquaredLength(normal) > 0) map.turns[vertex] = normal;
                }
                for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
                    seams.AddEdge(part, from, to);
                }
            });
            continue;
        }
        const size_t beginning = part, last = part + columns.FollowerCount(part);
        WKSPointZ faceArea{0, 0, 0};
        for (;; ++part) {
            SurfaceSums& ring = parts[part];
            const size_t first = columns.Start(part, 0), end = endOf(part);
            ring.hasRings = true;
            for (size_t i = first + 2; i < end; ++i) ring.AddArea(TwiceAreaVector(at(first), at(i - 1), at(i)));
            // Holes run against the ring around them, or are taken so.
            const bool isTurned = part > beginning && Dot(ring.area, parts[beginning].area) > 0;
            if (isTurned) ring.area = -1 * ring.area;
            faceArea = faceArea + ring.area;
            for (size_t i = first; i < end; ++i) {
                const size_t next = i + 1 < end ? i + 1 : first;
                seams.AddEdge(part, isTurned ? next : i, isTurned ? i : next);
                map.turns[i] = parts[beginning].area;
            }
            seams.Join(part, beginning);
            if (part == last) break;
        }
        if (start == endOf(last)) continue;
        parts[beginning].volume =
            Dot(at(start), faceArea) + BulgeOf(triangles.Of(beginning), vertices.PositionZ(start));
    }

    seams.JoinAlongEdges();
    for (size_t part = 0; part < partCount; ++part) {
        parts[part].isOpen = seams.IsOpen(part);
        map.surfaceOf.push_back(seams.SurfaceOf(part));
        map.surfaces[map.surfaceOf[part]].Add(parts[part]);
    }
    map.areHollows = FindHollows(map.surfaces, map.surfaceOf, [&](size_t part, auto&& visit) {
        const WKSPointZ origin = vertices.PositionZ(0);
        for (const auto& [corners] : triangles.Of(part)) {
            const auto& [a, b, c] = corners;
            visit(a - origin, b - origin, c - origin);
        }
    });
    return map;
}

}  // namespace

std::vector<VertexNormal> NormalsFromFaces(const VertexArrays& vertices, const PatchColumns& columns,
                                           const PartTriangles& triangles) {
    const SurfaceMap map = SurfacesOf(vertices, columns, triangles);
    std::vector<VertexNormal> normals(vertices.Count(), VertexNormal{0, 0, 1});
    for (size_t part = 0; part < columns.PartCount(); ++part) {
        const SurfaceSums& surface = map.surfaces[map.surfaceOf[part]];
        const bool isClockwise =
            surface.IsBody() ? (surface.volume < 0) != map.areHollows[map.surfaceOf[part]] : surface.hasRings;
        for (size_t i = columns.Start(part, 0); i < columns.Start(part + 1, vertices.Count()); ++i) {
            const WKSPointZ& turn = map.turns[i];
            const WKSPointZ normal = Unit(isClockwise ? WKSPointZ{0, 0, 0} - turn : turn);
            if (SquaredLength(normal) > 0) normals[i] = ToNormal(normal);
        }
    }
    return normals;
}

std::vector<bool> PartsOfTurnedBodies(const VertexArrays& vertices, const PatchColumns& columns,
                                      const PartTriangles& triangles) {
    const SurfaceMap map = SurfacesOf(vertices, columns, triangles);
    const auto isClosedBody = [&](size_t i) { return !map.surfaces[i].isOpen && map.surfaces[i].IsBody(); };
    double largest = 0;
    for (size_t i = 0; i < map.surfaces.size(); ++i) {
        const double volume = map.surfaces[i].volume;
        if (std::abs(volume) > std::abs(largest) && !map.areHollows[i] && isClosedBody(i)) largest = volume;
    }
    std::vector<bool> areTurned;
    for (const size_t surface : map.surfaceOf) {
        const bool runsAgainst = (map.surfaces[surface].volume < 0) != (largest < 0);
        areTurned.push_back(isClosedBody(surface) && runsAgainst != map.areHollows[surface]);
    }
    return areTurned;
}

}  // namespace ZEPH
