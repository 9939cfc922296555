// Polygons and lines such as real data hold, for tests and benchmarks. The same call gives the same data.

#pragma once

#include <cmath>
#include <numbers>
#include <random>

#include "math/base/Points.h"
#include "topology/base/Records.h"

namespace ZEPH::topology::samples {

using Points = std::vector<WKSPoint>;
using Polygon = std::vector<Points>;

// Metres with a grid of a tenth of a millimetre and the usual tolerance of a millimetre.
inline constexpr Frame kFrame{4e5, 5.3e6, 1e4, 1e-3};

class Source {
public:
    explicit Source(uint64_t seed) : engine_(seed) {}
    double Between(double from, double to) { return from + (to - from) * (engine_() >> 11) * 0x1p-53; }
    uint32_t Below(uint32_t end) { return static_cast<uint32_t>(engine_() % end); }
    WKSPoint Near(double x, double y, double distance) {
        return {OnGrid(x + Between(-distance, distance)), OnGrid(y + Between(-distance, distance))};
    }
    static double OnGrid(double v) { return std::nearbyint(v * 1e4) / 1e4; }

private:
    std::mt19937_64 engine_;
};

// A clean coverage: `side` by `side` parcels, each boundary shared by two and bent at `detail` points.
inline std::vector<Polygon> Parcels(uint32_t side, uint32_t detail, double shift = 0, uint64_t seed = 1) {
    Source source(seed);
    const double x0 = 4.5e5 + shift, y0 = 5.4e6 + shift, width = 50;
    const uint32_t n = side + 1;
    Points corners;
    for (uint32_t y = 0; y < n; ++y)
        for (uint32_t x = 0; x < n; ++x) corners.push_back(source.Near(x0 + width * x, y0 + width * y, 10));
    auto boundary = [&](uint32_t from, uint32_t to) {  // without its end
        const WKSPoint a = corners[from], b = corners[to];
        Points line{a};
        for (uint32_t i = 1; i <= detail; ++i) {
            const double t = i / (detail + 1.0);
            line.push_back(source.Near(a.x + t * (b.x - a.x), a.y + t * (b.y - a.y), 1));
        }
        return line;
    };
    std::vector<Points> east, north;  // by their first corner
    for (uint32_t c = 0; c < n * n; ++c) {
        east.push_back(c % n < side ? boundary(c, c + 1) : Points{});
        north.push_back(c / n < side ? boundary(c, c + n) : Points{});
    }
    std::vector<Polygon> parcels;
    for (uint32_t y = 0; y < side; ++y) {
        for (uint32_t x = 0; x < side; ++x) {
            const uint32_t c = y * n + x;
            Points ring;
            auto along = [&](const Points& line) { ring.insert(ring.end(), line.begin(), line.end()); };
            auto back = [&](const Points& line, uint32_t end) {
                ring.push_back(corners[end]);
                ring.insert(ring.end(), line.rbegin(), line.rend() - 1);
            };
            along(north[c]);
            along(east[c + n]);
            back(north[c + 1], c + n + 1);
            back(east[c], c + 1);
            ring.push_back(ring[0]);
            parcels.push_back({ring});
        }
    }
    return parcels;
}

// Smooth rings scattered over a square, about one in each 100 by 100 metres.
inline std::vector<Polygon> Blobs(uint32_t count, uint32_t points, double radius, uint64_t seed = 1) {
    Source source(seed);
    const double width = std::sqrt(count) * 100;
    std::vector<Polygon> blobs;
    for (uint32_t i = 0; i < count; ++i) {
        const double x = 4.5e5 + source.Between(0, width), y = 5.4e6 + source.Between(0, width);
        const double a = source.Between(0, 6), b = source.Between(0, 6);
        Points ring;
        for (uint32_t k = 0; k < points; ++k) {
            const double t = -2 * std::numbers::pi * k / points;
            const double r = radius * (1 + 0.3 * std::sin(2 * t + a) + 0.15 * std::sin(5 * t + b));
            ring.push_back({Source::OnGrid(x + r * std::cos(t)), Source::OnGrid(y + r * std::sin(t))});
        }
        ring.push_back(ring[0]);
        blobs.push_back({ring});
    }
    return blobs;
}

// Winding lines of `points` points with steps of ten metres.
inline std::vector<Points> Rivers(uint32_t count, uint32_t points, uint64_t seed = 1) {
    Source source(seed);
    std::vector<Points> lines;
    for (uint32_t i = 0; i < count; ++i) {
        WKSPoint p = source.Near(4.5e5, 5.4e6, 2e4);
        double heading = source.Between(0, 6), turn = 0;
        Points line;
        for (uint32_t k = 0; k < points; ++k) {
            line.push_back(p);
            turn = 0.9 * turn + source.Between(-0.1, 0.1);
            heading += turn;
            p = {Source::OnGrid(p.x + 10 * std::cos(heading)), Source::OnGrid(p.y + 10 * std::sin(heading))};
        }
        lines.push_back(line);
    }
    return lines;
}

// Lines of two points, anywhere in a field, that reach at most `length` along each axis.
inline std::vector<Points> Scratches(uint32_t count, double width, double height, double length) {
    Source source(1);
    std::vector<Points> lines;
    for (uint32_t i = 0; i < count; ++i) {
        const WKSPoint start{source.Between(0, width), source.Between(0, height)};
        const auto along = [&](double from, double size) {
            return source.Between(std::max(from - length, 0.0), std::min(from + length, size));
        };
        lines.push_back({start, {along(start.x, width), along(start.y, height)}});
    }
    return lines;
}

// Slanting lines side by side, a metre apart.
inline std::vector<Points> Hatch(uint32_t count) {
    std::vector<Points> lines;
    for (double x = 0; x < count; ++x) lines.push_back({{x, 0}, {x + 2.0 * count, 2.0 * count}});
    return lines;
}

// Lines of different lengths from one point in all directions.
inline std::vector<Points> Fan(uint32_t count) {
    Source source(1);
    std::vector<Points> lines;
    for (uint32_t i = 0; i < count; ++i) {
        lines.push_back({{0, 0}, Rotate({source.Between(0.1, 1) * count, 0}, 2 * std::numbers::pi * i / count)});
    }
    return lines;
}

// Lines in all directions through one spot, which is no point of theirs.
inline std::vector<Points> Star(uint32_t count) {
    std::vector<Points> lines = Fan(count);
    for (Points& line : lines) line[0] = -0.7 * line[1];
    return lines;
}

// Slanting lines a kilometre long and within five centimetres of each other, half of whose pairs cross.
inline std::vector<Points> Sheaf(uint32_t count) {
    Source source(1);
    std::vector<Points> lines;
    for (uint32_t i = 0; i < count; ++i) lines.push_back({source.Near(0, 0, 0.02), source.Near(800, 600, 0.02)});
    return lines;
}

// Polygons as features of one ring list each. Valid while both stay where they are.
struct Features {
    explicit Features(const std::vector<Polygon>& polygons, bool simple = true) {
        size_t rings = 0;
        for (const Polygon& polygon : polygons) rings += polygon.size();
        paths.reserve(rings);
        for (const Polygon& polygon : polygons) {
            const size_t first = paths.size();
            for (const Points& ring : polygon) paths.push_back({ring});
            all.push_back({Kind::Area, std::span(paths).subspan(first), simple});
        }
    }
    std::vector<Path> paths;
    std::vector<Feature> all;
};

}  // namespace ZEPH::topology::samples
