#include "math/base/GridAxis.h"

#include <algorithm>
#include <limits>

namespace ZEPH {

// A scale is mostly one over a resolution and carries the rounding errors of both: 999999999.9999999 steps per degree
// stand for steps of a billionth. With the whole number meant, decimal coordinates come back as they were.
static double WithoutRoundingErrors(double scale) {
    const double whole = std::rint(scale);
    return std::abs(scale - whole) <= 2 * std::numeric_limits<double>::epsilon() * whole ? whole : scale;
}

GridAxis::GridAxis(double origin, double scale, double range) {
    const double steps = WithoutRoundingErrors(scale);
    line_ = {0, steps, 1 / steps};
    const bool zeroWithinReach = origin <= 0 && origin * steps >= -kHighRange;
    if (!zeroWithinReach || Snap(origin) != origin) line_.base = origin;
    first_ = IndexOf(origin);
    last_ = IndexOf(origin + range / scale);
}

// Points and plain values are both arrays of doubles, whose axes take turns. Work goes in blocks of a fixed size: the
// compiler turns them into vector instructions.
namespace {

constexpr size_t kBlock = 8;

// The last block is filled up with NaN.
template <class Value, class Work>
[[gnu::always_inline]] inline void ForEachBlock(Value* values, size_t count, Work&& work) {
    size_t done = 0;
    for (; done + kBlock <= count; done += kBlock) work(values + done);
    if (done == count) return;
    double rest[kBlock];
    std::fill(std::copy(values + done, values + count, rest), rest + kBlock, kNoValue);
    work(rest);
    if constexpr (!std::is_const_v<Value>) std::copy(rest, rest + (count - done), values + done);
}

struct Lanes {
    double base[kBlock], scale[kBlock], step[kBlock];

    Lanes(const GridLine& even, const GridLine& odd) {
        for (size_t i = 0; i < kBlock; ++i) {
            const GridLine& line = i % 2 ? odd : even;
            base[i] = line.base;
            scale[i] = line.scale;
            step[i] = line.step;
        }
    }
};

[[gnu::always_inline]] inline void SnapLanes(const Lanes& lanes, double* values, size_t count) {
    ForEachBlock(
        values, count, [&lanes](double* block) __attribute__((always_inline)) {
            double snapped[kBlock];
            for (size_t i = 0; i < kBlock; ++i) {
                const GridLine line{lanes.base[i], lanes.scale[i], lanes.step[i]};
                snapped[i] = line.At(line.IndexOf(block[i]));
            }
            std::copy(snapped, snapped + kBlock, block);
        });
}

// The same instructions, once for processors that multiply and add in one step. The results are the same.
[[gnu::target("avx2,fma")]] void SnapFast(const Lanes& lanes, double* values, size_t count) {
    SnapLanes(lanes, values, count);
}

void SnapInTurns(const GridLine& even, const GridLine& odd, double* values, size_t count) {
    const Lanes lanes(even, odd);
    if (__builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma")) SnapFast(lanes, values, count);
    else SnapLanes(lanes, values, count);
}

bool CoverInTurns(const GridAxis& even, const GridAxis& odd, const double* values, size_t count) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    double min[kBlock], max[kBlock];
    std::fill(min, min + kBlock, kInfinity);
    std::fill(max, max + kBlock, -kInfinity);
    ForEachBlock(values, count, [&](const double* block) {
        for (size_t i = 0; i < kBlock; ++i) {
            min[i] = block[i] < min[i] ? block[i] : min[i];
            max[i] = block[i] > max[i] ? block[i] : max[i];
        }
    });
    for (size_t i = 0; i < kBlock; ++i) {
        const GridAxis& axis = i % 2 ? odd : even;
        if (min[i] <= max[i] && !(axis.Covers(min[i]) && axis.Covers(max[i]))) return false;
    }
    return true;
}

}  // namespace

bool Cover(const GridAxis& x, const GridAxis& y, std::span<const WKSPoint> points) {
    return points.empty() || CoverInTurns(x, y, &points[0].x, 2 * points.size());
}

bool Cover(const GridAxis& axis, std::span<const double> values) {
    return CoverInTurns(axis, axis, values.data(), values.size());
}

void Snap(const GridAxis& x, const GridAxis& y, std::span<WKSPoint> points) {
    if (!points.empty()) SnapInTurns(x.Line(), y.Line(), &points[0].x, 2 * points.size());
}

void Snap(const GridAxis& axis, std::span<double> values) {
    SnapInTurns(axis.Line(), axis.Line(), values.data(), values.size());
}

}  // namespace ZEPH
