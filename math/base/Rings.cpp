#include "math/base/Rings.h"

#include <algorithm>

#include "math/base/KahanSum.h"

namespace ZEPH {

double PathLength(std::span<const WKSPoint> path) {
    KahanSum length;
    for (size_t i = 1; i < path.size(); ++i) length += Distance(path[i - 1], path[i]);
    return length.Value();
}

// Sums run in lanes, which are added up at the end: each step of a single sum would wait for the one before.

using Lanes = double __attribute__((vector_size(2 * sizeof(double))));
constexpr size_t kLanes = 2;

static double ValueOf(const KahanSumOf<Lanes>& lanes, KahanSum rest) {
    const Lanes values = lanes.Value();
    for (size_t lane = 0; lane < kLanes; ++lane) rest += values[lane];
    return rest.Value();
}

template <double WKSPoint::*kCoordinate>
static Lanes Load(const WKSPoint* p) {
    return Lanes{p[0].*kCoordinate, p[1].*kCoordinate};
}

double RingArea(std::span<const WKSPoint> ring) {
    if (ring.size() < 3) return 0;
    // Heights count from the first vertex: with coordinates in the millions, x * y summed as it stands would
    // cancel a small parcel to nothing. The first vertex itself has no height then, whether it is repeated or not.
    const double base = ring[0].y;
    const size_t last = ring.size() - 1;
    const WKSPoint* const p = ring.data();
    KahanSumOf<Lanes> lanes;
    size_t i = 1;
    for (; i + kLanes <= last; i += kLanes) {
        lanes += (Load<&WKSPoint::x>(p + i + 1) - Load<&WKSPoint::x>(p + i - 1)) * (Load<&WKSPoint::y>(p + i) - base);
    }
    KahanSum rest;
    for (; i < last; ++i) rest += (p[i + 1].x - p[i - 1].x) * (p[i].y - base);
    rest += (p[0].x - p[last - 1].x) * (p[last].y - base);
    return ValueOf(lanes, rest) / 2;
}

RingMomentSums RingMoments(std::span<const WKSPoint> ring, const WKSPoint& origin) {
    if (ring.size() < 3) return {};
    // The ring as a fan of triangles about its first vertex.
    const WKSPoint center = ring[0];
    KahanSumOf<Lanes> weights, xs, ys;
    const auto add = [center](const auto& x, const auto& y, const auto& nextX, const auto& nextY, auto& weight,
                              auto& momentX, auto& momentY) {
        const auto ax = x - center.x, ay = y - center.y, bx = nextX - center.x, by = nextY - center.y;
        const auto twiceArea = bx * ay - by * ax;
        weight += twiceArea;
        momentX += twiceArea * (ax + bx);
        momentY += twiceArea * (ay + by);
    };
    const WKSPoint* const p = ring.data();
    const size_t last = ring.size() - 1;
    size_t i = 1;
    // Only the area needs every rounding error: the moments may lose the last bits of a few terms, but not of millions.
    constexpr size_t kFewTerms = 64;
    while (i + kLanes <= last) {
        Lanes someX{}, someY{};
        for (const size_t stop = std::min(last, i + kFewTerms); i + kLanes <= stop; i += kLanes) {
            add(Load<&WKSPoint::x>(p + i), Load<&WKSPoint::y>(p + i), Load<&WKSPoint::x>(p + i + 1),
                Load<&WKSPoint::y>(p + i + 1), weights, someX, someY);
        }
        xs += someX;
        ys += someY;
    }
    KahanSum weight, x, y;
    for (; i < last; ++i) add(p[i].x, p[i].y, p[i + 1].x, p[i + 1].y, weight, x, y);
    const double area = ValueOf(weights, weight) / 2;
    const WKSPoint offset = center - origin;
    return {area, ValueOf(xs, x) / 6 + area * offset.x, ValueOf(ys, y) / 6 + area * offset.y};
}

WKSPoint RingCentroid(std::span<const WKSPoint> ring) {
    if (ring.empty()) return kEmptyPoint;
    const RingMomentSums sums = RingMoments(ring, ring[0]);
    if (!(sums.area != 0)) return kEmptyPoint;
    return ring[0] + WKSPoint{sums.x / sums.area, sums.y / sums.area};
}

// Looks at sides until one holds the point.
class SideCounter {
public:
    explicit SideCounter(const WKSPoint& p) : p_(p) {}

    bool IsOn(const WKSPoint& a, const WKSPoint& b) {
        const bool aboveA = a.y > p_.y, aboveB = b.y > p_.y;
        if (aboveA == aboveB) return b.y == p_.y && (b.x == p_.x || (a.y == p_.y && (a.x < p_.x) != (b.x < p_.x)));
        if (a.x > p_.x && b.x > p_.x) {
            isInside_ = !isInside_;
        } else if (!(a.x < p_.x && b.x < p_.x)) {
            const int turn = Orientation(a, b, p_);
            if (turn == 0) return true;
            if (turn == (aboveB ? 1 : -1)) isInside_ = !isInside_;
        }
        return false;
    }
    RingSide Side() const { return isInside_ ? RingSide::Inside : RingSide::Outside; }

private:
    const WKSPoint p_;
    bool isInside_ = false;
};

RingSide LocateInRing(const WKSPoint& p, std::span<const WKSPoint> ring) {
    if (ring.empty()) return RingSide::Outside;
    SideCounter counter(p);
    WKSPoint a = ring.back();
    for (const WKSPoint& b : ring) {
        if (counter.IsOn(a, b)) return RingSide::Boundary;
        a = b;
    }
    return counter.Side();
}

RingIndex::RingIndex(std::span<const WKSPoint> ring) : ring_(ring) {
    if (ring.empty()) return;
    const auto before = [&](size_t i) -> const WKSPoint& { return ring[i ? i - 1 : ring.size() - 1]; };
    double top = ring[0].y, way = 0;
    bottom_ = top;
    for (size_t i = 0; i < ring.size(); ++i) {
        bottom_ = std::min(bottom_, ring[i].y);
        top = std::max(top, ring[i].y);
        way += std::abs(ring[i].y - before(i).y);
    }
    // So many bands that each side is in three of them on average.
    const double bands = std::max(1.0, 2 * static_cast<double>(ring.size()) * ((top - bottom_) / way));
    bandsPerUnit_ = top > bottom_ ? bands / (top - bottom_) : 0;
    starts_.assign(static_cast<size_t>(bands) + 3, 0);
    const auto forEachEntry = [&](auto&& visit) {
        for (size_t i = 0; i < ring.size(); ++i) {
            const auto [low, high] = std::minmax(before(i).y, ring[i].y);
            for (size_t band = BandOf(low), last = BandOf(high); band <= last; ++band) visit(band, i);
        }
    };
    forEachEntry([&](size_t band, size_t) { ++starts_[band + 2]; });
    for (size_t i = 1; i < starts_.size(); ++i) starts_[i] += starts_[i - 1];
    sides_.resize(starts_.back());
    forEachEntry([&](size_t band, size_t i) { sides_[starts_[band + 1]++] = static_cast<uint32_t>(i); });
}

// What lies above or below belongs to the last and to the first band, and so does NaN.
size_t RingIndex::BandOf(double y) const {
    const double band = (y - bottom_) * bandsPerUnit_;
    return band > 0 ? static_cast<size_t>(std::min(band, static_cast<double>(starts_.size() - 3))) : 0;
}

RingSide RingIndex::Locate(const WKSPoint& p) const {
    if (ring_.empty()) return RingSide::Outside;
    SideCounter counter(p);
    const size_t band = BandOf(p.y);
    for (size_t k = starts_[band]; k < starts_[band + 1]; ++k) {
        const size_t i = sides_[k];
        if (counter.IsOn(ring_[i ? i - 1 : ring_.size() - 1], ring_[i])) return RingSide::Boundary;
    }
    return counter.Side();
}

}  // namespace ZEPH
