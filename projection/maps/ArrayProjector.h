// Carries a map's formulas over whole arrays of points, with the widest registers of the processor.

#pragma once

#include <cmath>
#include <cstring>
#include <utility>

#include "projection/base/Lanes.h"
#include "projection/base/Latitudes.h"
#include "projection/base/Projector.h"

namespace ZEPH::projection {

// work(x, y) changes both in place. Points that do not come out finite become NaN. Answers the number
// of finite ones.
template <int N, class Work, int... I>
ZEPH_INLINE size_t ForEachBlock(std::span<WKSPoint> points, const Work& work, std::integer_sequence<int, I...>) {
    using V = Lanes<N>;
    const auto convert = [&work](double* at, Mask<V>& converted) __attribute__((always_inline)) {
        V low, high;
        std::memcpy(&low, at, sizeof low);
        std::memcpy(&high, at + N, sizeof high);
        V x = __builtin_shufflevector(low, high, 2 * I...);
        V y = __builtin_shufflevector(low, high, 2 * I + 1 ...);
        work(x, y);
        const Mask<V> finite = x - x == y - y;
        x = finite ? x : NAN + V{};
        y = finite ? y : NAN + V{};
        low = __builtin_shufflevector(x, y, (I / 2 + I % 2 * N)...);
        high = __builtin_shufflevector(x, y, (N / 2 + I / 2 + I % 2 * N)...);
        std::memcpy(at, &low, sizeof low);
        std::memcpy(at + N, &high, sizeof high);
        converted -= finite;
    };
    Mask<V> converted{};
    size_t i = 0, count = 0;
    for (; i + N <= points.size(); i += N) convert(reinterpret_cast<double*>(&points[i]), converted);
    for (int k = 0; k < N; ++k) count += converted[k];
    if (const size_t rest = points.size() - i) {
        WKSPoint block[N] = {};
        std::memcpy(block, &points[i], rest * sizeof(WKSPoint));
        Mask<V> last{};
        convert(reinterpret_cast<double*>(block), last);
        std::memcpy(&points[i], block, rest * sizeof(WKSPoint));
        for (size_t k = 0; k < rest; ++k) count += last[k];
    }
    return count;
}

// The work on all points, for whatever number of lanes it is then called with.
template <class Work>
auto OnPoints(std::span<WKSPoint> points, const Work& work) {
    return [ points, work ]<int N>() __attribute__((always_inline)) {
        return ForEachBlock<N>(points, work, std::make_integer_sequence<int, N>());
    };
}

template <class Work>
size_t ForEachPoint(std::span<WKSPoint> points, const Work& work) {
    return WithWidestLanes(OnPoints(points, work));
}

// Longitudes come within half a turn. Those exactly half a turn away stay on their own side, also
// when that half turn is the difference of two rounded numbers.
template <class V>
ZEPH_INLINE V Fold(const V& longitude) {
    const V turns = Abs(longitude) > kPi + 1e-12 ? Round<V>(longitude * (0.5 / kPi)) : V{};
    return longitude - turns * (2 * kPi);
}

template <class V>
ZEPH_INLINE V WithinPoles(const V& latitude) {
    return Abs(latitude) > kHalfPi ? CopySign<V>(kHalfPi + V{}, latitude) : latitude;
}

// How a map's own coordinates, x to the east and y to the north of its origin, become the system's.
struct Frame {
    double meridian = 0;
    double falseEasting = 0, falseNorthing = 0;
    double eastward = 1, northward = 1;  // -1 where the system counts to the west or south
};

inline Frame FrameOf(const ParameterValues& parameters) {
    return {parameters[kCentralMeridian], parameters[kFalseEasting], parameters[kFalseNorthing]};
}

// What happens to longitudes more than half a turn from the central meridian.
enum class FarSide {
    Periodic,  // nothing: the formulas repeat by themselves
    Folds,     // they come back by whole turns
    Ends,      // likewise, and what lies on the sheet beyond the antimeridian is no point
    CountsOn,  // the map goes on beside itself
};

// A map has, for any number of lanes,
//   static constexpr FarSide kFarSide;
//   void Forward(V& x, V& y) const;   from longitude and latitude in radians to metres
//   void Inverse(V& x, V& y) const;   and back
// longitudes counting from its central meridian.
template <class Map>
class ArrayProjector final : public Projector {
public:
    ArrayProjector(const Map& map, const Frame& frame) : map_(map), frame_(frame) {}

    size_t Forward(std::span<WKSPoint> points) const override {
        return ForEachPoint(
            points, [ map = map_, frame = frame_ ]<class V>(V & x, V & y) __attribute__((always_inline)) {
                // A pole given in grads or seconds can come out a few digits beyond a quarter turn.
                constexpr double kSlack = 1e-14, kManyTurns = 1e6;  // radians
                const Mask<V> usable = (Abs(y) <= kHalfPi + kSlack) & (Abs(x) <= kManyTurns);
                y = usable ? WithinPoles(y) : NAN + V{};
                x -= frame.meridian;
                if constexpr (Map::kFarSide == FarSide::Folds || Map::kFarSide == FarSide::Ends) x = Fold(x);
                map.Forward(x, y);
                x = frame.falseEasting + frame.eastward * x;
                y = frame.falseNorthing + frame.northward * y;
            });
    }

    size_t Inverse(std::span<WKSPoint> points, double centre) const override {
        return ForEachPoint(
            points, [ map = map_, frame = frame_, centre ]<class V>(V & x, V & y) __attribute__((always_inline)) {
                constexpr double kFarAway =
                    1e13;  // metres; formulas could bring an infinite distance back to some point
                const Mask<V> usable = (Abs(x) <= kFarAway) & (Abs(y) <= kFarAway);
                x = usable ? (x - frame.falseEasting) * frame.eastward : NAN + V{};
                y = (y - frame.falseNorthing) * frame.northward;
                map.Inverse(x, y);
                if constexpr (Map::kFarSide == FarSide::Ends) {
                    x = Abs(x) <= kPi ? x : Abs(x) <= kPi + kRim ? CopySign<V>(kPi + V{}, x) : NAN + V{};
                }
                y = Abs(y) <= kHalfPi + kRim ? WithinPoles(y) : NAN + V{};
                x += frame.meridian;
                const V off = x - centre;
                x += Fold(off) - off;
            });
    }

private:
    Map map_;
    Frame frame_;
};

template <class Map>
std::shared_ptr<const Projector> Projected(const Map& map, const Frame& frame) {
    return std::make_shared<ArrayProjector<Map>>(map, frame);
}

}  // namespace ZEPH::projection
