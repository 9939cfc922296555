// Maps of the whole world with bent meridians: Mollweide, Eckert IV, Robinson and Winkel's Tripel. They are made for a
// sphere; on an ellipsoid it takes the major axis for its radius and the geographic latitudes as they are, which is how
// files with these maps are meant.

#include <algorithm>
#include <cmath>

#include "projection/maps/ArrayProjector.h"
#include "projection/maps/Families.h"
#include "projection/maps/OneWayMap.h"

namespace ZEPH::projection {

namespace {

// Equal-area maps on which the meridians are half ellipses (Mollweide), with a straight line between their ends where
// the pole is a line (Eckert IV). A parallel stands at the angle w from the pole of the ellipse, where the area beyond
// it is that beyond the parallel on the sphere.
struct Ellipses {
    static constexpr FarSide kFarSide = FarSide::Ends;

    double east, north;  // metres
    double line;         // length of the pole's line over the width of the ellipses

    // w - sin w, for small angles too.
    template <class V>
    ZEPH_INLINE static V Segment(const V& w) {
        static constexpr double c[] = {1. / 6, -1. / 120, 1. / 5040, -1. / 362880, 1. / 39916800, -1. / 6227020800};
        V s, cosine;
        SinCos(w, s, cosine);
        const V u = w * w;
        return w < 0.5 ? w * u * Polynomial(u, c) : w - s;
    }

    template <class V>
    ZEPH_INLINE V AreaBeyond(const V& w) const {
        V half, cosine;
        SinCos<V>(0.5 * w, half, cosine);
        return 0.5 * Segment<V>(2 * w) + 4 * line * half * half;
    }
    double HalfArea() const { return kHalfPi + 2 * line; }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        const V area = HalfArea() * c * c / (1 + Abs(s));
        V w = line > 0 ? Sqrt<V>(area) : Exp<V>(LogOfRatio<V>(1.5 * area, 1 + V{}) / 3);
        V sine, cosine;
        for (int i = 0; i < 6; ++i) {  // Newton's steps
            SinCos(w, sine, cosine);
            const V slope = 2 * sine * (sine + line);
            w -= slope == 0 ? V{} : (AreaBeyond(w) - area) / slope;
        }
        SinCos(w, sine, cosine);
        x = east * x * (sine + line);
        y = CopySign<V>(north * cosine, y);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V cosine = Abs(y) / north, sine = CosineOf(cosine);
        const V area = AreaBeyond<V>(Atan2(sine, cosine)) / HalfArea();  // 1 - sin(latitude)
        const V width = east * (sine + line);
        x = width == 0 ? V{} : x / width;
        y = CopySign<V>(Atan2<V>(1 - area, Sqrt<V>(area * (2 - area))), y);
    }
};

// Robinson drew his map by a table: for every fifth parallel its length and its distance from the equator. Between
// them runs a cubic spline; other software rounds its coefficients and differs by a metre or two.
class RobinsonTable {
public:
    static constexpr int kRows = 18;  // intervals

    RobinsonTable() {
        constexpr double kLengths[] = {1,      0.9986, 0.9954, 0.99,   0.9822, 0.973,  0.96,   0.9427, 0.9216, 0.8962,
                                       0.8679, 0.835,  0.7986, 0.7597, 0.7186, 0.6732, 0.6213, 0.5722, 0.5322};
        constexpr double kDistances[] = {0,      0.062,  0.124,  0.186,  0.248,  0.31,   0.372,  0.434,  0.4958, 0.5571,
                                         0.6176, 0.6769, 0.7346, 0.7903, 0.8435, 0.8936, 0.9394, 0.9761, 1};
        Fit(kLengths, 1, lengths_);
        Fit(kDistances, -1, distances_);
    }

    // Of a latitude in steps of five degrees, from 0 to 18.
    double Length(double steps) const { return At(lengths_, steps); }
    double Distance(double steps) const { return At(distances_, steps); }

    double StepsAt(double distance) const {
        double steps = distance * kRows;
        for (int i = 0; i < 50; ++i) {
            const double off = (Distance(steps) - distance) / Slope(steps);
            steps = std::clamp(steps - off, 0., double(kRows));
            if (std::abs(off) < 1e-14) break;
        }
        return steps;
    }

private:
    using Cubics = double[kRows][4];

    static int RowOf(double steps) { return std::clamp(int(steps), 0, kRows - 1); }
    static double At(const Cubics& cubics, double steps) {
        const int row = RowOf(steps);
        const double t = steps - row, *c = cubics[row];
        return c[0] + t * (c[1] + t * (c[2] + t * c[3]));
    }
    double Slope(double steps) const {
        const int row = RowOf(steps);
        const double t = steps - row, *c = distances_[row];
        return c[1] + t * (2 * c[2] + t * 3 * c[3]);
    }

    // The spline goes on beyond the equator as the mirror image (1) or the reversed one (-1). Its last two intervals are
    // one cubic, as usual for this map. The second derivatives come from a tridiagonal system.
    static void Fit(const double (&values)[kRows + 1], int mirror, Cubics& cubics) {
        double bend[kRows + 1] = {}, upper[kRows + 1] = {};
        if (mirror > 0) {
            upper[0] = 0.5;
            bend[0] = 3 * (values[1] - values[0]);
        }
        const auto difference = [&](int i) { return values[i + 1] - 2 * values[i] + values[i - 1]; };
        for (int i = 1; i < kRows - 1; ++i) {
            const double pivot = 4 - upper[i - 1];
            upper[i] = 1 / pivot;
            bend[i] = (6 * difference(i) - bend[i - 1]) / pivot;
        }
        bend[kRows - 1] = difference(kRows - 1);
        for (int i = kRows - 2; i >= 0; --i) bend[i] -= upper[i] * bend[i + 1];
        bend[kRows] = 2 * bend[kRows - 1] - bend[kRows - 2];
        for (int i = 0; i < kRows; ++i) {
            cubics[i][0] = values[i];
            cubics[i][1] = values[i + 1] - values[i] - (2 * bend[i] + bend[i + 1]) / 6;
            cubics[i][2] = bend[i] / 2;
            cubics[i][3] = (bend[i + 1] - bend[i]) / 6;
        }
    }

    Cubics lengths_, distances_;
};

struct Robinson {
    static constexpr FarSide kFarSide = FarSide::Ends;
    static constexpr double kStep = kPi / 36;

    const RobinsonTable* table;
    double east, north;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        for (size_t i = 0; i < sizeof(V) / sizeof(double); ++i) {
            const double steps = std::abs(y[i]) / kStep;
            if (!(steps <= RobinsonTable::kRows + 1)) continue;  // no point
            x[i] *= east * table->Length(steps);
            y[i] = std::copysign(north * table->Distance(steps), y[i]);
        }
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        for (size_t i = 0; i < sizeof(V) / sizeof(double); ++i) {
            const double distance = std::abs(y[i]) / north;
            const double steps = distance <= 1 + kRim ? table->StepsAt(distance) : NAN;
            if (steps == steps) x[i] /= east * table->Length(steps);
            y[i] = std::copysign(steps * kStep, y[i]);
        }
    }
};

// The mean of an equidistant cylinder and Aitoff's map. The way back is searched for by Newton's steps.
struct WinkelTripel {
    static constexpr FarSide kFarSide = FarSide::Ends;

    double radius;
    double parallel;  // cosine of the cylinder's standard parallel

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, sinHalf, cosHalf;
        SinCos(y, s, c);
        SinCos<V>(0.5 * x, sinHalf, cosHalf);
        const V across = c * sinHalf, sine = Sqrt<V>(across * across + s * s);
        const V stretch = sine < 1e-30 ? 1 + V{} : Atan2<V>(sine, c * cosHalf) / sine;
        x = radius * (0.5 * x * parallel + across * stretch);
        y = radius * 0.5 * (y + s * stretch);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        V longitude = x / (0.82 * radius), latitude = y / radius;
        const Mask<V> found = SearchAngles(
            x, y, longitude, latitude, [this](V & a, V & b) __attribute__((always_inline)) { Forward(a, b); });
        x = found ? longitude : NAN + V{};
        y = latitude;
    }
};

}  // namespace

MadeProjector MakeMollweide(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double radius = ellipsoid.semiMajor, root2 = std::numbers::sqrt2;
    return Projected(Ellipses{2 * root2 / kPi * radius, root2 * radius, 0}, FrameOf(parameters));
}

MadeProjector MakeEckert4(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double radius = ellipsoid.semiMajor;
    const double width = 2 * radius / std::sqrt(kPi * (4 + kPi)), height = 2 * radius * std::sqrt(kPi / (4 + kPi));
    return Projected(Ellipses{width, height, 1}, FrameOf(parameters));
}

MadeProjector MakeRobinson(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    static const RobinsonTable table;
    const double radius = ellipsoid.semiMajor;
    return Projected(Robinson{&table, 0.8487 * radius, 1.3523 * radius}, FrameOf(parameters));
}

MadeProjector MakeWinkelTripel(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double parallel = std::cos(parameters[kStandardParallel1]);
    return Projected(WinkelTripel{ellipsoid.semiMajor, parallel}, FrameOf(parameters));
}

}  // namespace ZEPH::projection
