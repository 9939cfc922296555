// Elementary functions on several numbers at a time, the mathematics under all projection formulas.
//
// A formula is written once, as a template over V, and is compiled for registers of two, four and
// eight doubles. Everything is built from single additions, multiplications, divisions and roots, so
// that every processor gives the same bits. Arguments go by reference and all functions are inlined:
// a call that passed V would differ between processors.

#pragma once

#include <immintrin.h>

#include <cstddef>
#include <cstdint>
#include <numbers>

// No function with a register for argument or result is ever called: all are inlined.
#pragma GCC diagnostic ignored "-Wpsabi"
#define ZEPH_INLINE [[gnu::always_inline]] inline

namespace ZEPH::projection {

template <int N>
struct LaneType {
    typedef double Type __attribute__((vector_size(8 * N)));
};
template <int N>
using Lanes = typename LaneType<N>::Type;

template <class V>
using Mask = decltype(V{} < V{});  // 64-bit integers, all ones for true
template <class V>
struct BitsType {
    typedef uint64_t Type __attribute__((vector_size(sizeof(V))));
};
template <class V>
using Bits = typename BitsType<V>::Type;

inline constexpr double kPi = std::numbers::pi;
inline constexpr double kHalfPi = kPi / 2;

template <class Work>
[[gnu::target("avx512f,avx512dq")]] auto With8Lanes(const Work& work) {
    return work.template operator()<8>();
}

template <class Work>
[[gnu::target("avx2")]] auto With4Lanes(const Work& work) {
    return work.template operator()<4>();
}

// Calls work<N>(), which must be inlined, with as many lanes as the processor has.
template <class Work>
auto WithWidestLanes(const Work& work) {
    if (__builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512dq")) return With8Lanes(work);
    if (__builtin_cpu_supports("avx2")) return With4Lanes(work);
    return work.template operator()<2>();
}

template <class M>
ZEPH_INLINE bool Any(const M& mask) {
    int64_t any = 0;
    for (size_t i = 0; i < sizeof mask / sizeof any; ++i) any |= mask[i];
    return any != 0;
}

template <class V>
ZEPH_INLINE V Sqrt(const V& x) {
    if constexpr (sizeof(V) == 16) return __builtin_ia32_sqrtpd(x);
    else if constexpr (sizeof(V) == 32) return __builtin_ia32_sqrtpd256(x);
    else return __builtin_ia32_sqrtpd512_mask(x, x, -1, _MM_FROUND_CUR_DIRECTION);
}

template <class V>
ZEPH_INLINE V Abs(const V& x) {
    return (V)((Mask<V>)x & INT64_MAX);
}

template <class V>
ZEPH_INLINE V CopySign(const V& size, const V& sign) {
    return (V)(((Mask<V>)size & INT64_MAX) | ((Mask<V>)sign & INT64_MIN));
}

// Adding it leaves no bits for a fraction: the sum holds the nearest integer in its last bits.
inline constexpr double kRounder = 0x1.8p52;

template <class V>
ZEPH_INLINE V Round(const V& x) {
    return (x + kRounder) - kRounder;
}

template <class V>
ZEPH_INLINE V Floor(const V& x) {
    const V nearest = Round(x);
    return nearest > x ? nearest - 1 : nearest;
}

// c[0] + c[1] u + ..., as two interleaved chains, since one would mostly wait for its own results.
template <class V, size_t N>
ZEPH_INLINE V Polynomial(const V& u, const double (&c)[N]) {
    const V u2 = u * u;
    V even = c[(N - 1) & ~size_t{1}] + V{};
    V odd = c[((N - 2) & ~size_t{1}) + 1] + V{};
    for (int i = int((N - 1) & ~size_t{1}) - 2; i >= 0; i -= 2) even = even * u2 + c[i];
    for (int i = int((N - 2) & ~size_t{1}) - 1; i >= 1; i -= 2) odd = odd * u2 + c[i];
    return even + odd * u;
}

// Sine and cosine of at most an eighth of a turn.
template <class V>
ZEPH_INLINE void SmallSinCos(const V& x, V& sine, V& cosine) {
    static constexpr double s[] = {-0.16666666666666666,  0.008333333333330946,    -0.0001984126983675497,
                                   2.755731610068303e-06, -2.5051131455427946e-08, 1.591810123027412e-10};
    static constexpr double c[] = {0.041666666666666664,    -0.0013888888888887395, 2.4801587298763433e-05,
                                   -2.7557317270560326e-07, 2.0876146024689747e-09, -1.1382614868556325e-11};
    const V u = x * x;
    sine = x + x * u * Polynomial(u, s);
    cosine = 1 - (0.5 * u - u * u * Polynomial(u, c));
}

// Any angle up to a million radians.
template <class V>
ZEPH_INLINE void SinCos(const V& x, V& sine, V& cosine) {
    const V shifted = x * (1 / kHalfPi) + kRounder;
    const V turns = shifted - kRounder;  // quarters
    V s, c;
    SmallSinCos<V>((x - turns * 0x1.921fb544p+0) - turns * 0x1.0b4611a626331p-34, s, c);
    const Mask<V> quarter = (Mask<V>)shifted;
    const Mask<V> odd = -(quarter & 1);
    sine = (V)(((odd & (Mask<V>)c) | (~odd & (Mask<V>)s)) ^ ((quarter & 2) << 62));
    cosine = (V)(((odd & (Mask<V>)s) | (~odd & (Mask<V>)c)) ^ (((quarter + 1) & 2) << 62));
}

// Latitudes. The double next to a quarter turn is the pole: its cosine is 0, and the cosines beside it
// are right to the last digit.
template <class V>
ZEPH_INLINE void SinCosOfLatitude(const V& latitude, V& sine, V& cosine) {
    const V size = Abs(latitude);
    const Mask<V> high = size > kPi / 4;
    V s, c;
    SmallSinCos<V>(high ? kHalfPi - size : size, s, c);
    sine = CopySign<V>(high ? c : s, latitude);
    cosine = high ? s : c;
}

// Within half a turn; a zero y counts by its sign. 0 for (0, 0).
template <class V>
ZEPH_INLINE V Atan2(const V& y, const V& x) {
    static constexpr double c[] = {-0.3333333333333333,  0.19999999999995519,  -0.1428571428466637,
                                   0.11111111015242496,  -0.09090904577560532, 0.07692183177738345,
                                   -0.06664511263029486, 0.05858147311343138,  -0.05085441357604489,
                                   0.039231416193385285, -0.019176590625538};
    const V ax = Abs(x), ay = Abs(y);
    const Mask<V> steep = ay > ax;
    const V small = steep ? ax : ay, large = steep ? ay : ax;
    const Mask<V> middle = small > 0.41421356237309503 * large;  // from here on, count from an eighth of a turn
    const V numerator = middle ? small - large : small;
    const V denominator = middle ? small + large : large;
    const V q = numerator / (denominator == 0 ? 1 + V{} : denominator);
    const V u = q * q;
    const V angle = q + q * u * Polynomial(u, c);
    V base = middle ? kPi / 4 + V{} : V{};
    base = steep ? kHalfPi - base : base;
    const Mask<V> back = x < 0;
    base = back ? kPi - base : base;
    const Mask<V> down = steep ^ back;
    return CopySign<V>(base + (down ? -angle : angle), y);
}

// The natural logarithm of a / b, for positive numbers whose difference is known better than from
// subtracting them. For a zero it gives some -700 or +700 instead of an infinity.
template <class V>
ZEPH_INLINE V LogOfRatio(const V& a, const V& b, const V& difference) {
    static constexpr double c[] = {0.3333333333333335,  0.1999999999994969,  0.14285714313015532, 0.11111105562861405,
                                   0.09091444893095521, 0.07665849816771929, 0.07308360589930908};
    constexpr uint64_t kFraction = 0xFFFFFFFFFFFFF, kOne = 0x3FF0000000000000;
    const V p = (V)(((Bits<V>)a & kFraction) | kOne);  // within 1 and 2
    const V q = (V)(((Bits<V>)b & kFraction) | kOne);
    const V exponents = (V)((((Bits<V>)a >> 52) - ((Bits<V>)b >> 52)) + (Bits<V>)(kRounder + V{})) - kRounder;
    const Mask<V> high = p > 1.4142135623730951 * q, low = q > 1.4142135623730951 * p;
    const V scaled = high ? 0.5 * p : low ? 2 * p : p;
    const V power = high ? exponents + 1 : low ? exponents - 1 : exponents;
    const Mask<V> close = power == 0;
    const V s = (close ? difference : scaled - q) / (close ? a + b : scaled + q);
    const V u = s * s;
    return power * 0x1.62e42fefp-1 + (2 * (s + s * u * Polynomial(u, c)) + power * 0x1.473de6af278edp-34);
}

template <class V>
ZEPH_INLINE V LogOfRatio(const V& a, const V& b) {
    return LogOfRatio<V>(a, b, a - b);
}

// The exponential function and, for small arguments as precise, its difference from 1. Below -700 it is
// 0, above 700 infinite.
template <class V>
ZEPH_INLINE V Exp(const V& x, V& minusOne) {
    static constexpr double c[] = {0.5000000000000001,     0.16666666666666669,    0.041666666666623824,
                                   0.008333333333330039,   0.0013888888917367081,  0.00019841269863171557,
                                   2.4801521057868204e-05, 2.7557268276905696e-06, 2.7620201591031547e-07,
                                   2.5100472505694996e-08};
    const V shifted = x * 1.4426950408889634 + kRounder;
    const V power = shifted - kRounder;
    const V r = (x - power * 0x1.62e42fefp-1) - power * 0x1.473de6af278edp-34;
    const V fraction = r + r * r * Polynomial(r, c);
    const V scale = (V)(((Bits<V>)shifted << 52) + 0x3FF0000000000000u);
    const Mask<V> tiny = x<-700, huge = x> 700;
    minusOne = tiny ? V{} - 1 : huge ? __builtin_inf() + V{} : fraction * scale + (scale - 1);
    return tiny ? V{} : huge ? __builtin_inf() + V{} : fraction * scale + scale;
}

template <class V>
ZEPH_INLINE V Exp(const V& x) {
    V minusOne;
    return Exp(x, minusOne);
}

}  // namespace ZEPH::projection
