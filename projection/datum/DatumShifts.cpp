/*
 * Moves blocks of positions from one datum to another and back, by one of three ways that the
 * functions at the end choose between. The first goes through cartesian coordinates, where the
 * change of datum is a matrix and a shift; the second works out small differences of longitude,
 * latitude and height directly; the third adds constants. The first two hand their formula to a
 * common loop that loads, changes and stores several points at once. Whatever depends on the
 * datums alone is prepared at construction, and the conversions change nothing but the block.
 */
#include "projection/datum/DatumShifts.h"

#include <cmath>
#include <cstring>

#include "projection/base/Lanes.h"

namespace ZEPH::projection {

namespace {

// work(longitude, latitude, height) changes all three in place.
template <class Work>
void ForEach(PositionBlock& block, size_t count, const Work& work) {
    // The last step may go past `count`: with N = 4 and count = 5 it also reads and rewrites
    // points 5 to 7. This stays inside the arrays as long as N divides the block's size and count
    // does not exceed it, and it is why the points behind the last one must hold numbers.
    WithWidestLanes([&]<int N>() __attribute__((always_inline)) {
        for (size_t i = 0; i < count; i += N) {
            Lanes<N> longitude, latitude, height;
            std::memcpy(&longitude, block.longitude + i, sizeof longitude);
            std::memcpy(&latitude, block.latitude + i, sizeof latitude);
            std::memcpy(&height, block.height + i, sizeof height);
            work(longitude, latitude, height);
            std::memcpy(block.longitude + i, &longitude, sizeof longitude);
            std::memcpy(block.latitude + i, &latitude, sizeof latitude);
            std::memcpy(block.height + i, &height, sizeof height);
        }
    });
}

// An ellipsoid with its derived constants. Both conversions work in place, x, y, z standing for
// longitude, latitude, height on one side and for metres from the centre on the other.
struct Figure {
    double semiMajor, axisRatio, e2;
    int steps;  // of Bowring's iteration, for points near the surface

    // A flattening of 1/298 gives e2 = 0.0067 and two steps; from about 0.01 on, e2 passes 0.02
    // and eight are taken.
    explicit Figure(const Ellipsoid& ellipsoid)
        : semiMajor(ellipsoid.semiMajor),
          axisRatio(1 - ellipsoid.flattening),
          e2(ellipsoid.flattening * (2 - ellipsoid.flattening)),
          steps(std::abs(e2) < 0.02 ? 2 : 8) {}

    template <class V>
    ZEPH_INLINE void ToCartesian(V& x, V& y, V& z) const {
        V sinLongitude, cosLongitude, sine, cosine;
        SinCos<V>(x, sinLongitude, cosLongitude);
        SinCosOfLatitude<V>(y, sine, cosine);
        // The height in z is needed here, before z is overwritten below.
        const V normal = semiMajor / Sqrt<V>(1 - e2 * sine * sine), radius = (normal + z) * cosine;
        x = radius * cosLongitude;
        y = radius * sinLongitude;
        z = (normal * (1 - e2) + z) * sine;
    }

    template <class V>
    ZEPH_INLINE void ToGeographic(V& x, V& y, V& z) const {
        const V longitude = Atan2<V>(y, x), radius = Sqrt<V>(x * x + y * y);
        // Sine and cosine, up to a common factor, of the reduced latitude, whose tangent is that
        // of the geographic latitude times axisRatio. For a point on the surface this first value
        // is already exact.
        V sine = z, cosine = radius * axisRatio;
        for (int i = 0; i < steps; ++i) {
            const V norm = Sqrt<V>(sine * sine + cosine * cosine), s = sine / norm, c = cosine / norm;
            // Bowring's formula gives the tangent of the geographic latitude; with axisRatio
            // multiplied into the numerator, the pair is a reduced latitude again and can go
            // straight into the next step.
            sine = axisRatio * z + e2 * semiMajor * s * s * s;
            cosine = radius - e2 * semiMajor * c * c * c;
        }
        // From the reduced latitude to the geographic one.
        cosine *= axisRatio;
        const V norm = Sqrt<V>(sine * sine + cosine * cosine), s = sine / norm, c = cosine / norm;
        x = longitude;
        y = Atan2<V>(sine, cosine);
        // Nothing is divided by the cosine, so the height also holds at the poles. On the equator,
        // 10 m up, it is (semiMajor + 10) - semiMajor = 10.
        z = radius * c + z * s - semiMajor * Sqrt<V>(1 - e2 * s * s);
    }
};

// A point becomes itself + change * itself + shift. The matrix is all but 1, and what it adds keeps its digits.
struct NearIdentity {
    std::array<std::array<double, 3>, 3> change{};
    Vector shift;

    template <class V>
    ZEPH_INLINE void Apply(V& x, V& y, V& z) const {
        // All three differences come from the old coordinates, so none may be added before the
        // last is known.
        const V dx = change[0][0] * x + change[0][1] * y + change[0][2] * z + shift.x;
        const V dy = change[1][0] * x + change[1][1] * y + change[1][2] * z + shift.y;
        const V dz = change[2][0] * x + change[2][1] * y + change[2][2] * z + shift.z;
        x += dx;
        y += dy;
        z += dz;
    }

    // With M = 1 + C and its cofactors: M^-1 - 1 = -C M^-1.
    NearIdentity Inverse() const {
        // An element of M, the indices wrapping round at 3. Through the wrapping the cofactors
        // below get their signs without a factor of -1.
        const auto m = [&](int i, int j) { return change[i % 3][j % 3] + (i % 3 == j % 3); };
        std::array<std::array<double, 3>, 3> inverse;
        double determinant = 0;
        for (int i = 0; i < 3; ++i) {
            for (int j = 0; j < 3; ++j)
                inverse[j][i] = m(i + 1, j + 1) * m(i + 2, j + 2) - m(i + 1, j + 2) * m(i + 2, j + 1);
            // Expands along the first row. It needs only column 0 of `inverse`, which the inner
            // loop has filled completely when i is 0.
            determinant += m(0, i) * inverse[i][0];
        }
        NearIdentity result;
        for (int i = 0; i < 3; ++i) {
            for (int j = 0; j < 3; ++j) {
                // `inverse` still lacks the division by the determinant. Taking 1 from M^-1
                // instead would cancel leading digits; this way a scale change of 1e-6 gives -1e-6
                // / 1.000001 directly.
                for (int k = 0; k < 3; ++k) result.change[i][j] -= change[i][k] * inverse[k][j] / determinant;
            }
        }
        // The result's shift is still zero here, so Apply yields M^-1 T alone. Its negative is the
        // shift back, since X = M^-1 Y - M^-1 T.
        double x = shift.x, y = shift.y, z = shift.z;
        result.Apply(x, y, z);
        result.shift = {-x, -y, -z};
        return result;
    }
};

// The way back uses the inverted matrix with the two ellipsoids exchanged, so it undoes the way
// there without iterating over the whole shift.
class GeocentricShift final : public DatumShift {
public:
    GeocentricShift(const Ellipsoid& from, const Ellipsoid& to, const NearIdentity& change)
        : from_(from), to_(to), forward_(change), inverse_(change.Inverse()) {}

    void Forward(PositionBlock& block, size_t count) const override { Move(block, count, from_, forward_, to_); }
    void Inverse(PositionBlock& block, size_t count) const override { Move(block, count, to_, inverse_, from_); }

private:
    static void Move(PositionBlock& block, size_t count, const Figure& from, const NearIdentity& change,
                     const Figure& to) {
        ForEach(
            block, count, [=]<class V>(V & x, V & y, V & z) __attribute__((always_inline)) {
                from.ToCartesian(x, y, z);
                change.Apply(x, y, z);
                to.ToGeographic(x, y, z);
            });
    }

    Figure from_, to_;
    NearIdentity forward_, inverse_;
};

// Of the target ellipsoid only the differences in axis and flattening are kept. The formulas
// therefore always want a position on the source ellipsoid, which is why Inverse has to search for
// it.
class Molodensky final : public DatumShift {
public:
    Molodensky(const Ellipsoid& from, const Ellipsoid& to, const Vector& translation, bool abridged)
        : from_(from),
          translation_(translation),
          axisDifference_(to.semiMajor - from.semiMajor),
          flatteningDifference_(to.flattening - from.flattening),
          abridged_(abridged) {}

    void Forward(PositionBlock& block, size_t count) const override {
        ForEach(
            block, count, [shift = *this]<class V>(V & x, V & y, V & z) __attribute__((always_inline)) {
                V dx, dy, dz;
                shift.Difference(x, y, z, dx, dy, dz);
                x += dx;
                y += dy;
                z += dz;
            });
    }

    // The differences change little over their own length: each repetition gains four digits.
    void Inverse(PositionBlock& block, size_t count) const override {
        ForEach(
            block, count, [shift = *this]<class V>(V & x, V & y, V & z) __attribute__((always_inline)) {
                V fromX = x, fromY = y, fromZ = z;
                // Looks for the position that Forward would carry to x, y, z, starting from the
                // target position itself. Each step takes the differences at the latest guess but
                // subtracts them from the unchanged target.
                for (int step = 0; step < 5; ++step) {
                    V dx, dy, dz;
                    shift.Difference(fromX, fromY, fromZ, dx, dy, dz);
                    fromX = x - dx;
                    fromY = y - dy;
                    fromZ = z - dz;
                }
                x = fromX;
                y = fromY;
                z = fromZ;
            });
    }

private:
    template <class V>
    ZEPH_INLINE void Difference(const V& x, const V& y, const V& z, V& dx, V& dy, V& dz) const {
        const double a = from_.semiMajor, e2 = from_.e2, b = a * from_.axisRatio;
        const double da = axisDifference_, df = flatteningDifference_;
        V sinLongitude, cosLongitude, s, c;
        SinCos<V>(x, sinLongitude, cosLongitude);
        SinCosOfLatitude<V>(y, s, c);
        const V w2 = 1 - e2 * s * s, normal = a / Sqrt<V>(w2), meridian = normal * (1 - e2) / w2;
        // Turns the translation into the point's own east, north and up. At longitude and latitude
        // 0 these are its y, z and x.
        const V outward = translation_.x * cosLongitude + translation_.y * sinLongitude;
        const V eastward = translation_.y * cosLongitude - translation_.x * sinLongitude;
        const V northward = translation_.z * c - outward * s;
        const V upward = outward * c + translation_.z * s;
        const V parallel = c == 0 ? 1 + V{} : c;  // at a pole all longitudes are one
        if (abridged_) {
            // The short form leaves the height out of the divisors and joins the changes of axis
            // and flattening in one term. With no translation and da = 100, the height at the
            // equator falls by 100 m, as it does in the full form.
            const double both = a * df + (1 - from_.axisRatio) * da;
            dx = eastward / (normal * parallel);
            dy = (northward + both * 2 * s * c) / meridian;
            dz = upward + both * s * s - da;
        } else {
            // Metres become radians through the radii of curvature, here lengthened by the point's
            // height.
            dx = eastward / ((normal + z) * parallel);
            dy = (northward + s * c * (da * normal * e2 / a + df * (meridian * (a / b) + normal * (b / a)))) /
                 (meridian + z);
            dz = upward - da * a / normal + df * (b / a) * normal * s * s;
        }
    }

    Figure from_;
    Vector translation_;
    double axisDifference_, flatteningDifference_;
    bool abridged_;
};

// Longitudes are not brought back into one turn after the addition.
class Offsets final : public DatumShift {
public:
    explicit Offsets(const Vector& offsets) : offsets_(offsets) {}

    void Forward(PositionBlock& block, size_t count) const override { Add(block, count, offsets_); }
    void Inverse(PositionBlock& block, size_t count) const override {
        Add(block, count, {-offsets_.x, -offsets_.y, -offsets_.z});
    }

private:
    static void Add(PositionBlock& block, size_t count, const Vector& offsets) {
        for (size_t i = 0; i < count; ++i) {
            block.longitude[i] += offsets.x;
            block.latitude[i] += offsets.y;
            block.height[i] += offsets.z;
        }
    }

    Vector offsets_;
};

}  // namespace

std::shared_ptr<const DatumShift> MakeGeocentricShift(const Ellipsoid& from, const Ellipsoid& to,
                                                      const GeocentricParameters& p) {
    const double scale = p.scaleDifference, m = 1 + scale;
    NearIdentity change;
    // This is m (1 + R) - 1 for the small rotations R, taken to first order, with the scale
    // difference on the diagonal. A z rotation of 1e-6 moves a point 6,000,000 m out on the x axis
    // by 6 m towards y.
    change.change = {{{scale, -m * p.rotation.z, m * p.rotation.y},
                      {m * p.rotation.z, scale, -m * p.rotation.x},
                      {-m * p.rotation.y, m * p.rotation.x, scale}}};
    // About a point P, X becomes (1 + C) (X - P) + P + T, so C P is taken off.
    const auto atOrigin = [&](int row) {
        return change.change[row][0] * p.origin.x + change.change[row][1] * p.origin.y +
               change.change[row][2] * p.origin.z;
    };
    // Reads the matrix, which must be filled by now. The origin itself then moves by the
    // translation alone, and an origin of zero leaves the translation as it is.
    change.shift = {p.translation.x - atOrigin(0), p.translation.y - atOrigin(1), p.translation.z - atOrigin(2)};
    return std::make_shared<GeocentricShift>(from, to, change);
}

std::shared_ptr<const DatumShift> MakeMolodensky(const Ellipsoid& from, const Ellipsoid& to, const Vector& translation,
                                                 bool abridged) {
    return std::make_shared<Molodensky>(from, to, translation, abridged);
}

std::shared_ptr<const DatumShift> MakeOffsets(const Vector& offsets) { return std::make_shared<Offsets>(offsets); }

}  // namespace ZEPH::projection
