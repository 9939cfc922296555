#include "math/base/Rings.h"

#include "math/base/KahanSum.h"

namespace ZEPH {

double PathLength(std::span<const WKSPoint> path) {
    KahanSum length;
    for (size_t i = 1; i < path.size(); ++i) length += Distance(path[i - 1], path[i]);
    return length.Value();
}

double RingArea(std::span<const WKSPoint> ring) {
    if (ring.size() < 3) return 0;
    // Heights count from the first vertex: with coordinates in the millions, x * y summed as it stands would
    // cancel a small parcel to nothing. The first vertex itself has no height then, whether it is repeated or not.
    const double base = ring[0].y;
    const size_t last = ring.size() - 1;
    KahanSum twiceArea;
    for (size_t i = 1; i < last; ++i) twiceArea += (ring[i + 1].x - ring[i - 1].x) * (ring[i].y - base);
    twiceArea += (ring[0].x - ring[last - 1].x) * (ring[last].y - base);
    return twiceArea.Value() / 2;
}

RingMomentSums RingMoments(std::span<const WKSPoint> ring, const WKSPoint& origin) {
    if (ring.size() < 3) return {};
    // The ring as a fan of triangles about its first vertex.
    const WKSPoint center = ring[0];
    KahanSum weight, x, y;
    WKSPoint previous = ring[1] - center;
    for (size_t i = 2; i < ring.size(); ++i) {
        const WKSPoint next = ring[i] - center;
        const double twiceArea = Cross(next, previous);
        weight += twiceArea;
        x += twiceArea * (previous.x + next.x);
        y += twiceArea * (previous.y + next.y);
        previous = next;
    }
    const double area = weight.Value() / 2;
    const WKSPoint offset = center - origin;
    return {area, x.Value() / 6 + area * offset.x, y.Value() / 6 + area * offset.y};
}

WKSPoint RingCentroid(std::span<const WKSPoint> ring) {
    if (ring.empty()) return kEmptyPoint;
    const RingMomentSums sums = RingMoments(ring, ring[0]);
    if (!(sums.area != 0)) return kEmptyPoint;
    return ring[0] + WKSPoint{sums.x / sums.area, sums.y / sums.area};
}

RingSide LocateInRing(const WKSPoint& p, std::span<const WKSPoint> ring) {
    if (ring.empty()) return RingSide::Outside;
    bool inside = false;
    WKSPoint a = ring.back();
    for (const WKSPoint& b : ring) {
        const bool aboveA = a.y > p.y, aboveB = b.y > p.y;
        if (aboveA != aboveB) {
            if (a.x > p.x && b.x > p.x) {
                inside = !inside;
            } else if (!(a.x < p.x && b.x < p.x)) {
                const int turn = Orientation(a, b, p);
                if (turn == 0) return RingSide::Border;
                if (turn == (aboveB ? 1 : -1)) inside = !inside;
            }
        } else if (b.y == p.y && (b.x == p.x || (a.y == p.y && (a.x < p.x) != (b.x < p.x)))) {
            return RingSide::Border;
        }
        a = b;
    }
    return inside ? RingSide::Inside : RingSide::Outside;
}

}  // namespace ZEPH
