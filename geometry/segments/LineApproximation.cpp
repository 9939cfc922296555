#include "geometry/segments/LineApproximation.h"

#include <cmath>

#include "math/lines/Distances3D.h"

namespace ZEPH {

namespace {

FarthestPlace FarthestFrom(const LineCore& line, const SegmentCore auto& curve, double start, double end) {
    return curve.FarthestFromLine(line.from, line.to, start, end);
}

// An elliptic arc measures from the endless line. By how much it runs past the ends shows from a line across the other
// end; both ways together bound its distance.
FarthestPlace FarthestFrom(const LineCore& line, const EllipticArcCore& arc, double start, double end) {
    const FarthestPlace aside = arc.FarthestFromLine(line.from, line.to, start, end);
    if (line.from == line.to) return aside;
    FarthestPlace beyond;
    for (const WKSPoint& p : {line.from, line.to}) {
        const FarthestPlace found = arc.FarthestFromLine(p, p + LeftNormal(line.to - line.from), start, end);
        const double ratio = ProjectOnLine(found.place.point, line.from, line.to).ratio;
        const double past = std::max(-ratio, ratio - 1) * line.Length();
        if (past > beyond.distance) beyond = {past, found.place};
    }
    return {std::hypot(aside.distance, beyond.distance), beyond.distance > aside.distance ? beyond.place : aside.place};
}

class Follower {
public:
    Follower(std::span<const AnySegment> chain, const LineApproximation& wanted, const Tolerances& tolerances)
        : chain_(chain),
          wanted_(wanted),
          shortest_(wanted.joinsShortLines && tolerances.xyInForce ? 4 * tolerances.xy : 0) {}

    std::optional<std::vector<ChainPlace>> Follow() const {
        const ChainPlace start = PlaceAt(0, 0), end = PlaceAt(chain_.size() - 1, 1);
        const bool isClosed = start.point.x == end.point.x && start.point.y == end.point.y &&
                              (wanted_.heights.empty() || start.point.z == end.point.z);
        if (!isClosed) return FollowThrough({start, end});

        // A closed chain has no chord to go by: its farthest place divides it.
        const Farthest opposite = FarthestBetween(start, end);
        if (!(opposite.distance > 0)) return std::vector<ChainPlace>{};
        auto places = FollowThrough({start, opposite.place, end});
        if (places && places->size() == 3 && wanted_.mostLines > 2) places = FollowThrough(OpenedUp(*places));
        if (places && places->size() == 2) places->clear();
        return places;
    }

private:
    struct Farthest {
        ChainPlace place;
        double distance = 0;
    };

    ChainPlace PlaceAt(size_t segment, double parameter) const {
        if (parameter == 1 && segment + 1 < chain_.size()) return PlaceAt(segment + 1, 0);
        return std::visit(
            [&](const auto& core) {
                const WKSPoint p = core.PointAt(parameter);
                const double z = wanted_.heights.empty() ? kNoValue : HeightAt(segment, core.RatioAt(parameter));
                return ChainPlace{segment, parameter, {p.x, p.y, z}};
            },
            chain_[segment]);
    }
    // An end keeps its height even when the other one has none.
    double HeightAt(size_t segment, double ratio) const {
        const double from = wanted_.heights[segment], to = wanted_.heights[segment + 1];
        return ratio == 0 ? from : ratio == 1 ? to : (1 - ratio) * from + ratio * to;
    }

    // Of the chain between two places, from the line that joins them.
    Farthest FarthestBetween(const ChainPlace& from, const ChainPlace& to) const {
        Farthest farthest{from};
        const WKSPoint a{from.point.x, from.point.y}, b{to.point.x, to.point.y};
        const auto off = [](const auto& p, const auto& start, const auto& end) {
            return std::sqrt(ProjectPointOnLine(p, start, end, Extension::None, {}).squaredDistance);
        };
        const auto consider = [&](const ChainPlace& place, double inPlane) {
            const bool hasHeights = HasValue(place.point.z + from.point.z + to.point.z);
            const double distance = hasHeights ? std::max(inPlane, off(place.point, from.point, to.point)) : inPlane;
            if (distance > farthest.distance && !place.IsAt(from) && !place.IsAt(to)) farthest = {place, distance};
        };
        for (size_t i = from.segment; i <= to.segment; ++i) {
            const double start = i == from.segment ? from.parameter : 0, end = i == to.segment ? to.parameter : 1;
            if (start == end) continue;
            const ChainPlace joint = PlaceAt(i, start);
            consider(joint, off(WKSPoint{joint.point.x, joint.point.y}, a, b));
            const auto [distance, place] = std::visit(
                [&](const auto& core) {
                    return FarthestFrom({a, b}, core, start, end);
                },
                chain_[i]);
            const bool takesVertex = wanted_.onlyVertices && place.parameter > 0 && place.parameter < 1;
            const double parameter = !takesVertex ? place.parameter : i == from.segment ? 1 : 0;
            if (distance > 0) consider(PlaceAt(i, parameter), distance);
        }
        return farthest;
    }

    static double Length(const ChainPlace& from, const ChainPlace& to) {
        return std::hypot(to.point.x - from.point.x, to.point.y - from.point.y);
    }
    void Append(std::vector<ChainPlace>& places, const ChainPlace& next) const {
        bool isShort = shortest_ > Length(places.back(), next);
        while (isShort && places.size() > 1) {
            const ChainPlace last = places.back();
            places.pop_back();
            isShort = shortest_ > Length(places.back(), last);
        }
        places.push_back(next);
    }

    // These places, and as many between them as it takes.
    std::optional<std::vector<ChainPlace>> FollowThrough(const std::vector<ChainPlace>& stops) const {
        // How often a segment may be cut between two lines. Where that is not enough, no number of lines would be.
        constexpr int kMostCuts = 20;
        std::vector<ChainPlace> places{stops.front()}, ahead(stops.rbegin(), stops.rend() - 1);
        int cuts = 0;
        while (!ahead.empty()) {
            if (places.size() - 1 + ahead.size() > wanted_.mostLines) return std::nullopt;
            const auto [farthest, distance] = FarthestBetween(places.back(), ahead.back());
            if (distance > std::max(wanted_.maxDeviation, 0.0)) {
                if (farthest.segment == places.back().segment && ++cuts > kMostCuts) return std::nullopt;
                ahead.push_back(farthest);
            } else {
                if (cuts > 0) --cuts;
                Append(places, ahead.back());
                ahead.pop_back();
            }
        }
        return places;
    }

    // There and back is no ring: the place that lies farthest from the two lines makes one of them.
    std::vector<ChainPlace> OpenedUp(std::vector<ChainPlace> places) const {
        const Farthest there = FarthestBetween(places[0], places[1]), back = FarthestBetween(places[1], places[2]);
        if (there.distance > back.distance) places.insert(places.begin() + 1, there.place);
        else if (back.distance > 0) places.insert(places.begin() + 2, back.place);
        return places;
    }

    std::span<const AnySegment> chain_;
    const LineApproximation& wanted_;
    double shortest_;
};

}  // namespace

std::optional<std::vector<ChainPlace>> ApproximateByLines(std::span<const AnySegment> chain,
                                                          const LineApproximation& wanted,
                                                          const Tolerances& tolerances) {
    if (chain.empty() || IsEmpty(chain.front())) return std::vector<ChainPlace>{};
    return Follower(chain, wanted, tolerances).Follow();
}

}  // namespace ZEPH
