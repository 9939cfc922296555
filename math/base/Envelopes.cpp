/*
 * Computes bounding boxes of points, relations and distances between rectangles, positions along a
 * boundary, hit tests and the merging of rectangles. Relations and distances treat each axis as a
 * range of its own and then join the results. ProjectToBoundary, BoundaryDistance and
 * BoundaryPointAt share one order of sides, and HitTest chains all three to find the side that was
 * hit. Nothing is kept between calls, and Combine alone changes its argument.
 */
#include "math/base/Envelopes.h"

#include <emmintrin.h>

#include <algorithm>
#include <limits>

#include "math/base/Numbers.h"
#include "zeph/Operators.h"

namespace ZEPH {

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Ranges of one axis: the greater minimum and the smaller maximum, where NaN is no bound at all.
double LargerOf(double a, double b) { return a > b || !HasValue(b) ? a : b; }
double SmallerOf(double a, double b) { return a < b || !HasValue(b) ? a : b; }

// From 0..10 to 13..13 it is max(3, -13, 0) = 3; ranges that meet give 0.
double Gap(double minA, double maxA, double minB, double maxB) { return std::max({minB - maxA, minA - maxB, 0.0}); }

// Whether more than ends meet. A range without length is its own inside.
bool InsidesMeet(double minA, double maxA, double minB, double maxB) {
    // A range without length against a longer one goes on to the strict test: 5..5 meets the
    // inside of 0..10, 0..0 only its end.
    if (minA == maxA && minB == maxB) return minA == minB;
    return minA < maxB && minB < maxA;
}
bool InsidesMeet(const WKSEnvelope& a, const WKSEnvelope& b) {
    return InsidesMeet(a.xMin, a.xMax, b.xMin, b.xMax) && InsidesMeet(a.yMin, a.yMax, b.yMin, b.yMax);
}

}  // namespace

WKSEnvelope EnvelopeOf(std::span<const WKSPoint> points) {
    // x and y side by side, and two points at a time, as each step would wait for the one before. Minimum and
    // maximum keep their second operand when the first is NaN.
    __m128d min[2] = {_mm_set1_pd(kInfinity), _mm_set1_pd(kInfinity)};
    __m128d max[2] = {_mm_set1_pd(-kInfinity), _mm_set1_pd(-kInfinity)};
    __m128d missing = _mm_setzero_pd();
    size_t i = 0;
    for (; i + 1 < points.size(); i += 2) {
        // Loads x and y in one go, which needs y to follow x directly in memory.
        const __m128d p = _mm_loadu_pd(&points[i].x), q = _mm_loadu_pd(&points[i + 1].x);
        min[0] = _mm_min_pd(p, min[0]);
        min[1] = _mm_min_pd(q, min[1]);
        max[0] = _mm_max_pd(p, max[0]);
        max[1] = _mm_max_pd(q, max[1]);
        // One comparison covers both points: a lane is set when either of them has NaN there.
        missing = _mm_or_pd(missing, _mm_cmpunord_pd(p, q));
    }
    WKSEnvelope e = kEmptyEnvelope;
    if (_mm_movemask_pd(missing)) {
        // A point without x still has a y that must not count.
        for (const WKSPoint& p : points) e = Union(e, p);
        return e;
    }
    // Without a pair the bounds are still infinite and inverted, so the empty rectangle must stay.
    if (i > 0) {
        _mm_storeu_pd(&e.xMin, _mm_min_pd(min[0], min[1]));
        _mm_storeu_pd(&e.xMax, _mm_max_pd(max[0], max[1]));
    }
    // With an odd count the last point is left over. The check for NaN has not seen it, but Union
    // passes over it when it is empty.
    return i < points.size() ? Union(e, points[i]) : e;
}

bool Touches(const WKSEnvelope& a, const WKSEnvelope& b) { return Intersects(a, b) && !InsidesMeet(a, b); }

bool Overlaps(const WKSEnvelope& a, const WKSEnvelope& b) {
    return Intersects(a, b) && InsidesMeet(a, b) && !Contains(a, b) && !Contains(b, a);
}

double Distance(const WKSEnvelope& e, const WKSPoint& p) { return Distance(e, {p.x, p.y, p.x, p.y}); }

double Distance(const WKSEnvelope& a, const WKSEnvelope& b) {
    if (IsEmpty(a) || IsEmpty(b)) return kNoValue;
    return Length(WKSPoint{Gap(a.xMin, a.xMax, b.xMin, b.xMax), Gap(a.yMin, a.yMax, b.yMin, b.yMax)});
}

// Boundary

WKSPoint ProjectToBoundary(const WKSEnvelope& e, const WKSPoint& p) {
    WKSPoint nearest{Clamp(p.x, e.xMin, e.xMax), Clamp(p.y, e.yMin, e.yMax)};
    if (!ProperlyContains(e, p)) return nearest;
    // In the order of the sides. std::min_element takes the first of equals, so the centre of {0,
    // 0, 10, 20}, with 5, 10, 5, 10, goes to the left side.
    const double toSide[] = {p.x - e.xMin, e.yMax - p.y, e.xMax - p.x, p.y - e.yMin};
    switch (std::min_element(toSide, toSide + 4) - toSide) {
        case 0: nearest.x = e.xMin; break;
        case 1: nearest.y = e.yMax; break;
        case 2: nearest.x = e.xMax; break;
        case 3: nearest.y = e.yMin; break;
    }
    return nearest;
}

// The order of the tests settles the corners: the lower left gives 0, not a full turn. In a box 10
// wide and 20 high, (9, 5) is projected to (10, 5), which makes 20 + 10 + 15 = 45.
double BoundaryDistance(const WKSEnvelope& e, const WKSPoint& p) {
    const WKSPoint q = ProjectToBoundary(e, p);
    if (q.x == e.xMin) return q.y - e.yMin;
    if (q.y == e.yMax) return Height(e) + (q.x - e.xMin);
    if (q.x == e.xMax) return Height(e) + Width(e) + (e.yMax - q.y);
    return 2 * Height(e) + Width(e) + (e.xMax - q.x);
}

BoundaryPoint BoundaryPointAt(const WKSEnvelope& e, double distance) {
    const double height = Height(e), width = Width(e), turn = 2 * (height + width);
    // Brings the distance into a single turn: with a turn of 60, -4 becomes 56. A rectangle shrunk
    // to one point has no turn to divide by.
    if (distance < 0 || distance >= turn) distance = turn > 0 ? distance - std::floor(distance / turn) * turn : 0;
    if (distance < height) return {{e.xMin, e.yMin + distance}, 0};
    if (distance < height + width) return {{e.xMin + (distance - height), e.yMax}, 1};
    if (distance < 2 * height + width) return {{e.xMax, e.yMax - (distance - height - width)}, 2};
    return {{e.xMax - (distance - 2 * height - width), e.yMin}, 3};
}

std::optional<EnvelopeHit> HitTest(const WKSEnvelope& e, const WKSPoint& p, double radius, uint32_t parts) {
    std::optional<EnvelopeHit> hit;
    const auto consider = [&](uint32_t part, std::span<const WKSPoint> candidates, int firstIndex) {
        // A hit in an earlier part ends the search, even if a later part has something nearer.
        if (!(parts & part) || hit) return;
        for (size_t i = 0; i < candidates.size(); ++i) {
            const double distance = Distance(candidates[i], p);
            // Negated so that a NaN distance is refused too. Of equally near candidates the first
            // stays.
            if (!(distance < (hit ? hit->distance : radius))) continue;
            hit = {candidates[i], distance, firstIndex + static_cast<int>(i)};
        }
    };
    const WKSPoint center = Center(e);
    const std::array onBoundary{ProjectToBoundary(e, p)}, centers{center};
    const std::array<WKSPoint, 4> midpoints{
        {{center.x, e.yMin}, {e.xMin, center.y}, {center.x, e.yMax}, {e.xMax, center.y}}};
    // BoundaryPointAt counts from the left side, a hit from the bottom one: side 0 becomes 1, and
    // side 3 becomes 0.
    consider(HitBoundary, onBoundary, (BoundaryPointAt(e, BoundaryDistance(e, p)).side + 1) & 3);
    consider(HitMidpoint, midpoints, 0);
    consider(HitVertex, Corners(e), 0);
    consider(HitCentroid, centers, 0);
    return hit;
}

std::vector<WKSPoint> Densify(const WKSEnvelope& e, int levelPieces, int uprightPieces) {
    std::vector<WKSPoint> ring;
    for (int side = 0; side < 4; ++side) {
        const WKSPoint from = Corner(e, side), to = Corner(e, (side + 1) & 3);
        // Odd sides are the level ones. At least one piece keeps the corner in the ring when none
        // is asked for.
        const int pieces = std::max(1, side & 1 ? levelPieces : uprightPieces);
        // The end of a side is left to the next one, which starts there, so no corner comes twice
        // in a row.
        for (int i = 0; i < pieces; ++i) ring.push_back(from + static_cast<double>(i) / pieces * (to - from));
    }
    ring.push_back(ring.front());
    return ring;
}

void Combine(std::vector<WKSEnvelope>& envelopes, double area, double ratio, size_t most) {
    most = std::max<size_t>(most, 1);
    while (envelopes.size() > 1) {
        // In a real pair `second` is at least 1, so 0 means that none has been chosen yet.
        size_t first = 0, second = 0;
        double least = kInfinity;
        for (size_t i = 0; i < envelopes.size(); ++i) {
            for (size_t j = i + 1; j < envelopes.size(); ++j) {
                const WKSEnvelope &a = envelopes[i], &b = envelopes[j];
                const double shared = Intersects(a, b) ? Area(Intersection(a, b)) : 0;
                // What both cover counts once. {0, 0, 2, 1} and {9, 0, 10, 1} waste 10 - (2 + 1) =
                // 7.
                const double waste = Area(Union(a, b)) - (Area(a) + Area(b) - shared);
                if (second == 0 || waste < least) {
                    least = waste;
                    first = i;
                    second = j;
                }
            }
        }
        // As long as there are too many, the cheapest pair is united whatever it wastes. After
        // that the waste decides, and NaN ends the loop as well.
        if (envelopes.size() <= most && !(least <= ratio * area)) return;
        envelopes[first] = Union(envelopes[first], envelopes[second]);
        // `first` is smaller than `second`, so erasing does not shift the union just stored. Each
        // round removes one rectangle, which ends the loop.
        envelopes.erase(envelopes.begin() + static_cast<ptrdiff_t>(second));
    }
}

// In space

WKSEnvelopeZ EnvelopeOf(std::span<const WKSPointZ> points) {
    WKSEnvelopeZ e = kEmptyEnvelopeZ;
    for (const WKSPointZ& p : points) e = Union(e, {p.x, p.y, p.z, p.x, p.y, p.z});
    return e;
}

WKSEnvelopeZ Union(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b) {
    if (IsEmpty(a)) return b;
    if (IsEmpty(b)) return a;
    return WithHeights(Union(InPlane(a), InPlane(b)), SmallerOf(a.zMin, b.zMin), LargerOf(a.zMax, b.zMax));
}

WKSEnvelopeZ Intersection(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b) {
    const WKSEnvelope inPlane = Intersection(InPlane(a), InPlane(b));
    const double zMin = LargerOf(a.zMin, b.zMin), zMax = SmallerOf(a.zMax, b.zMax);
    // Comparisons with NaN are false, so missing heights do not empty the result, whereas 0..1 and
    // 2..3 give 2 > 1 and do.
    if (IsEmpty(inPlane) || zMin > zMax) return kEmptyEnvelopeZ;
    return WithHeights(inPlane, zMin, zMax);
}

double Distance(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b) {
    return Length(WKSPointZ{Gap(a.xMin, a.xMax, b.xMin, b.xMax), Gap(a.yMin, a.yMax, b.yMin, b.yMax),
                            Gap(a.zMin, a.zMax, b.zMin, b.zMax)});
}

}  // namespace ZEPH
