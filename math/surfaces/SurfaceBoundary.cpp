#include "math/surfaces/SurfaceBoundary.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>
#include <numbers>
#include <unordered_map>

#include "math/polycurves/PolycurveMeasures.h"
#include "math/search/PointIndex.h"

namespace ZEPH {

namespace {

// A side of a triangle, which lies to its right.
struct Side {
    WKSPoint from, to;
    double z;  // where it starts
};

// The same order as LexicographicLess, for points that are never NaN.
bool IsBefore(const WKSPoint& a, const WKSPoint& b) { return a.x != b.x ? a.x < b.x : a.y < b.y; }

std::vector<Side> SidesOf(std::span<const TriangleZ> triangles) {
    std::vector<Side> sides;
    sides.reserve(3 * triangles.size());
    for (const auto& [corners] : triangles) {
        const auto flat = [&](int i) { return WKSPoint{corners[i].x, corners[i].y}; };
        const int turn = Orientation(flat(0), flat(1), flat(2));
        if (turn == 0) continue;
        for (int i = 0; i < 3; ++i) {
            const int next = (i + 1) % 3, from = turn < 0 ? i : next, to = turn < 0 ? next : i;
            sides.push_back({flat(from), flat(to), corners[from].z});
        }
    }
    return sides;
}

// Takes out what two triangles share. False when two lie on the same side of one line.
bool CancelOpposites(std::vector<Side>& sides) {
    const auto ends = [](const Side& side) { return std::minmax(side.from, side.to, IsBefore); };
    std::ranges::sort(sides, [&](const Side& a, const Side& b) {
        const auto [aLow, aHigh] = ends(a);
        const auto [bLow, bHigh] = ends(b);
        return aLow != bLow ? IsBefore(aLow, bLow) : IsBefore(aHigh, bHigh);
    });
    size_t kept = 0;
    for (size_t i = 0; i < sides.size(); ++i) {
        const auto isOpposite = [&](size_t k) { return sides[k].from == sides[i].to && sides[k].to == sides[i].from; };
        const auto isSame = [&](size_t k) { return sides[k].from == sides[i].from && sides[k].to == sides[i].to; };
        if (i + 1 < sides.size() && isSame(i + 1)) return false;
        if (i + 1 < sides.size() && isOpposite(i + 1)) {
            if (i + 2 < sides.size() && (isSame(i + 2) || isOpposite(i + 2))) return false;
            ++i;
        } else {
            sides[kept++] = sides[i];
        }
    }
    sides.resize(kept);
    return true;
}

// Ends that lie within the tolerance of each other become one. Each goes to the same place in all its sides.
void Weld(std::vector<Side>& sides, double tolerance) {
    std::map<std::pair<double, double>, WKSPoint> places;
    std::unordered_multimap<uint64_t, WKSPoint> cells;
    const auto cellOf = [&](double x, double y) {  // 0 is added for the sake of -0
        const auto column = std::bit_cast<uint64_t>(std::floor(x / tolerance) + 0.0);
        return column * 0x9E3779B97F4A7C15 + std::bit_cast<uint64_t>(std::floor(y / tolerance) + 0.0);
    };
    const auto findPlace = [&](const WKSPoint& p) {
        for (const double dx : {0.0, -tolerance, tolerance}) {
            for (const double dy : {0.0, -tolerance, tolerance}) {
                const auto [first, end] = cells.equal_range(cellOf(p.x + dx, p.y + dy));
                const auto near =
                    std::find_if(first, end, [&](const auto& c) { return Distance(c.second, p) <= tolerance; });
                if (near != end) return near->second;
            }
        }
        cells.emplace(cellOf(p.x, p.y), p);
        return p;
    };
    const auto weld = [&](WKSPoint& p) {
        const auto [place, isNew] = places.try_emplace({p.x, p.y});
        if (isNew) place->second = findPlace(p);
        p = place->second;
    };
    for (Side& side : sides) {
        weld(side.from);
        weld(side.to);
    }
    std::erase_if(sides, [](const Side& side) { return side.from == side.to; });
}

// A side that is as long as several of its neighbours' is cut where these end.
void CutAtCorners(std::vector<Side>& sides, double tolerance) {
    std::vector<WKSPoint> corners;
    for (const Side& side : sides) corners.push_back(side.from);
    const PointIndex index(corners);
    std::vector<std::pair<double, uint32_t>> stops;  // how far along the side, and the corner
    for (size_t i = 0, count = sides.size(); i < count; ++i) {
        const auto [from, to, z] = sides[i];
        const WKSPoint way = to - from;
        stops.clear();
        for (const uint32_t corner : index.In(Expanded(EnvelopeOf(from, to), tolerance))) {
            const WKSPoint& p = corners[corner];
            const double along = Dot(p - from, way) / Dot(way, way);
            const bool liesWithin = along > 0 && along < 1 && p != from && p != to;
            if (liesWithin && Distance(p, from + along * way) <= tolerance) stops.emplace_back(along, corner);
        }
        std::ranges::sort(stops);
        Side* last = &sides[i];
        for (const auto& [along, corner] : stops) {
            const WKSPoint& p = corners[corner];
            if (p == last->from) continue;
            last->to = p;
            last = &sides.emplace_back(p, to, sides[corner].z);
        }
    }
}

// Sides joined end to end. Where rings touch, the way goes on round the same piece of the surface, and each loop that it
// closes becomes a ring.
class RingBuilder {
public:
    explicit RingBuilder(std::vector<Side> sides) : sides_(std::move(sides)), isTaken_(sides_.size()) {
        std::ranges::sort(sides_, IsBefore, &Side::from);
    }

    // False when the sides do not close.
    bool Run(PolycurveData& rings) {
        std::vector<size_t> way;
        for (size_t first = 0; first < sides_.size(); ++first) {
            for (size_t side = first; side < sides_.size() && !isTaken_[side]; side = Next(way, side, rings)) {
                isTaken_[side] = true;
                way.push_back(side);
            }
            if (!way.empty()) return false;
        }
        return true;
    }

private:
    // The side to go on with; the first end of the way that it comes back to closes a ring.
    size_t Next(std::vector<size_t>& way, size_t last, PolycurveData& rings) const {
        const WKSPoint& at = sides_[last].to;
        const auto leaving = std::ranges::equal_range(sides_, at, IsBefore, &Side::from);
        const auto indexOf = [&](auto side) { return static_cast<size_t>(side - sides_.begin()); };
        if (leaving.size() > 1 || (leaving.size() == 1 && isTaken_[indexOf(leaving.begin())])) {
            const auto loop = std::ranges::find_if(way, [&](size_t side) { return sides_[side].from == at; });
            if (loop != way.end()) {
                rings.StartPart();
                for (auto side = loop; side != way.end(); ++side) {
                    rings.Add(sides_[*side].from, {.z = sides_[*side].z});
                }
                rings.ClosePart();
                way.erase(loop, way.end());
            }
        }
        // The surface lies to the right: the next side is the first one counter-clockwise from the last.
        const WKSPoint back = sides_[last].from - at;
        size_t next = sides_.size();
        double leastTurn = 0;
        for (auto side = leaving.begin(); side != leaving.end(); ++side) {
            if (isTaken_[indexOf(side)]) continue;
            const WKSPoint ahead = side->to - at;
            double turn = std::atan2(Cross(back, ahead), Dot(back, ahead));
            if (turn <= 0) turn += 2 * std::numbers::pi;
            if (next != sides_.size() && turn >= leastTurn) continue;
            next = indexOf(side);
            leastTurn = turn;
        }
        return next;
    }

    std::vector<Side> sides_;
    std::vector<bool> isTaken_;
};

}  // namespace

std::optional<PolycurveData> BoundaryOf(std::span<const TriangleZ> triangles, double tolerance) {
    std::vector<Side> sides = SidesOf(triangles);
    if (!CancelOpposites(sides)) return std::nullopt;
    if (tolerance > 0) {
        Weld(sides, tolerance);
        CutAtCorners(sides, tolerance);
        if (!CancelOpposites(sides)) return std::nullopt;
    }
    PolycurveData rings{.attributes = kVertexZ, .areas = true};
    if (!RingBuilder(std::move(sides)).Run(rings)) return std::nullopt;
    if (!(tolerance > 0)) return rings;

    // Cracks between triangles are narrower than the tolerance.
    PolycurveData boundary{.attributes = kVertexZ, .areas = true};
    const PolycurveView view = rings.View();
    for (size_t ring = 0; ring < view.PartCount(); ++ring) {
        const bool isCrack = std::abs(AreaOfPart(view, ring)) <= tolerance * Length(view.PartView(ring)) / 2;
        if (!isCrack) boundary.AppendParts(view, ring, ring + 1);
    }
    return boundary;
}

}  // namespace ZEPH
