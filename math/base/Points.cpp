/*
 * Orders points, tells on which side of a line a point lies, splits segments and blends tolerances
 * by direction. The side is first computed in plain doubles, and only a result too close to 0 is
 * computed again as an exact sum. That keeps nearly collinear points from getting a wrong sign.
 */
#include "math/base/Points.h"

#include <algorithm>
#include <new>

#include "math/base/Numbers.h"

namespace ZEPH {

bool LexicographicLess(const WKSPoint& a, const WKSPoint& b) {
    const int byX = CompareWithNaNLast(a.x, b.x);
    return byX != 0 ? byX < 0 : CompareWithNaNLast(a.y, b.y) < 0;
}

// Orientation

namespace {

// An exact sum of doubles, held as parts that do not overlap, the smallest first.
class ExactSum {
public:
    void Add(double term) {
        int kept = 0;
        for (int i = 0; i < count_; ++i) {
            const double sum = term + parts_[i];
            const double added = sum - term;
            const double lost = (term - (sum - added)) + (parts_[i] - added);
            // At most one part is kept per part read, so writing never overtakes reading.
            if (lost != 0) parts_[kept++] = lost;
            term = sum;
        }
        if (term != 0) parts_[kept++] = term;
        count_ = kept;
    }

    void AddProduct(double a, double b) {
        const double product = a * b;
        // The fused operation yields exactly what rounding took from the product; the smaller part
        // goes first.
        Add(std::fma(a, b, -product));
        Add(product);
    }

    int Sign() const {
        // The parts do not overlap, so the largest outweighs all others together and decides the
        // sign.
        const double largest = count_ == 0 ? 0 : parts_[count_ - 1];
        return (largest > 0) - (largest < 0);
    }

private:
    double parts_[12];  // six products of two parts each
    int count_ = 0;
};

}  // namespace

int Orientation(const WKSPoint& a, const WKSPoint& b, const WKSPoint& c) {
    const double left = (a.x - c.x) * (b.y - c.y), right = (a.y - c.y) * (b.x - c.x);
    const double difference = left - right;
    // Above this bound, rounding cannot have turned the sign.
    if (std::abs(difference) > 3.3306690738754716e-16 * (std::abs(left) + std::abs(right))) {
        return difference > 0 ? 1 : -1;
    }
    // Multiplied out, c.x * c.y cancels, which leaves six products of the given coordinates and no
    // rounded differences.
    ExactSum sum;
    sum.AddProduct(a.x, b.y);
    sum.AddProduct(-a.y, b.x);
    sum.AddProduct(b.x, c.y);
    sum.AddProduct(-b.y, c.x);
    sum.AddProduct(c.x, a.y);
    sum.AddProduct(-c.y, a.x);
    return sum.Sign();
}

// Lines

std::vector<WKSPoint> Densify(const WKSPoint& a, const WKSPoint& b, double step) {
    // Length 10 with step 4 makes 3 pieces and 4 points. A step that is not above 0 leaves just
    // the ends.
    const double pieces = step > 0 ? std::ceil(Distance(a, b) / step) : 1;
    if (pieces > 1e9) throw std::bad_alloc();
    std::vector<WKSPoint> points{a};
    if (pieces > 1) points.reserve(static_cast<size_t>(pieces) + 1);
    for (int i = 1; i < pieces; ++i) points.push_back(a + i / pieces * (b - a));
    points.push_back(b);
    return points;
}

// In space

double DirectionalTolerance(const WKSPointZ& v, double xy, double z) {
    if (!HasValue(xy)) xy = 0;
    if (!HasValue(z)) z = 0;
    // The plain cases are answered without rounding.
    const double level = v.x * v.x + v.y * v.y, upright = v.z * v.z;
    if (xy == z || upright == 0) return xy;
    if (level == 0) return z;
    // A tolerance of 0 would be a divisor below.
    if (xy == 0 || z == 0) return 0;
    // The radius of an ellipsoid along v: for (3, 0, 4) with tolerances 1 and 2 it is sqrt(25 / (9
    // + 4)), about 1.39.
    return std::sqrt((level + upright) / (level / (xy * xy) + upright / (z * z)));
}

}  // namespace ZEPH
