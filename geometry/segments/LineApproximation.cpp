#include "geometry/segments/LineApproximation.h"

#include <cmath>

#include "math/lines/Distances3D.h"

namespace ZEPH {

namespace {

FarthestPoint FarthestFrom(const LineCore& line, const SegmentCore auto& curve, double start, double end) {
    return curve.FarthestFromLine(line.from, line.to, start, end);
}

// An elliptic arc measures from the endless line. By how much it runs past the ends shows from a line across the other
// end; both ways together bound its distance.
FarthestPoint FarthestFrom(const LineCore& line, const EllipticArcCore& arc, double start, double end) {
    const FarthestPoint aside = arc.FarthestFromLine(line.from, line.to, start, end);
    if (line.from == line.to) return aside;
    FarthestPoint beyond;
    for (const WKSPoint& p : {line.from, line.to}) {
        const FarthestPoint found = arc.FarthestFromLine(p, p + LeftNormal(line.to - line.from), start, end);
        const double ratio = ProjectOnLine(found.position.point, line.from, line.to).ratio;
        const double past = std::max(-ratio, ratio - 1) * line.Length();
        if (past > beyond.distance) beyond = {past, found.position};
    }
    return {std::hypot(aside.distance, beyond.distance),
            beyond.distance > aside.distance ? beyond.position : aside.position};
}

class Follower {
public:
    Follower(std::span<const AnySegment> chain, const LineApproximation& wanted, const Tolerances& tolerances)
        : chain_(chain),
          wanted_(wanted),
          shortest_(wanted.joinsShortLines && tolerances.xyInForce ? 4 * tolerances.xy : 0) {}

    std::optional<std::vector<ChainPosition>> Follow() const {
        const ChainPosition start = PositionAt(0, 0), end = PositionAt(chain_.size() - 1, 1);
        const bool isClosed = start.point.x == end.point.x && start.point.y == end.point.y &&
                              (wanted_.heights.empty() || start.point.z == end.point.z);
        if (!isClosed) return FollowThrough({start, end});

        // A closed chain has no chord to go by: its farthest point divides it.
        const Farthest opposite = FarthestBetween(start, end);
        if (!(opposite.distance > 0)) return std::vector<ChainPosition>{};
        auto positions = FollowThrough({start, opposite.position, end});
        if (positions && positions->size() == 3 && wanted_.mostLines > 2)
            positions = FollowThrough(OpenedUp(*positions));
        if (positions && positions->size() == 2) positions->clear();
        return positions;
    }

private:
    struct Farthest {
        ChainPosition position;
        double distance = 0;
    };

    ChainPosition PositionAt(size_t segment, double parameter) const {
        if (parameter == 1 && segment + 1 < chain_.size()) return PositionAt(segment + 1, 0);
        return std::visit(
            [&](const auto& core) {
                const WKSPoint p = core.PointAt(parameter);
                const double z = wanted_.heights.empty() ? kNoValue : HeightAt(segment, core.RatioAt(parameter));
                return ChainPosition{segment, parameter, {p.x, p.y, z}};
            },
            chain_[segment]);
    }
    // An end keeps its height even when the other one has none.
    double HeightAt(size_t segment, double ratio) const {
        const double from = wanted_.heights[segment], to = wanted_.heights[segment + 1];
        return ratio == 0 ? from : ratio == 1 ? to : (1 - ratio) * from + ratio * to;
    }

    // Of the chain between two points, from the line that joins them.
    Farthest FarthestBetween(const ChainPosition& from, const ChainPosition& to) const {
        Farthest farthest{from};
        const WKSPoint a{from.point.x, from.point.y}, b{to.point.x, to.point.y};
        const auto off = [](const auto& p, const auto& start, const auto& end) {
            return std::sqrt(ProjectPointOnLine(p, start, end, ExtendNowhere, {}).squaredDistance);
        };
        const auto consider = [&](const ChainPosition& position, double inPlane) {
            const bool hasHeights = HasValue(position.point.z + from.point.z + to.point.z);
            const double distance = hasHeights ? std::max(inPlane, off(position.point, from.point, to.point)) : inPlane;
            if (distance > farthest.distance && !position.IsAt(from) && !position.IsAt(to))
                farthest = {position, distance};
        };
        for (size_t i = from.segment; i <= to.segment; ++i) {
            const double start = i == from.segment ? from.parameter : 0, end = i == to.segment ? to.parameter : 1;
            if (start == end) continue;
            const ChainPosition joint = PositionAt(i, start);
            consider(joint, off(WKSPoint{joint.point.x, joint.point.y}, a, b));
            const auto [distance, position] = std::visit(
                [&](const auto& core) {
                    return FarthestFrom({a, b}, core, start, end);
                },
                chain_[i]);
            const bool takesVertex = wanted_.onlyVertices && position.parameter > 0 && position.parameter < 1;
            const double parameter = !takesVertex ? position.parameter : i == from.segment ? 1 : 0;
            if (distance > 0) consider(PositionAt(i, parameter), distance);
        }
        return farthest;
    }

    static double Length(const ChainPosition& from, const ChainPosition& to) {
        return std::hypot(to.point.x - from.point.x, to.point.y - from.point.y);
    }
    void Append(std::vector<ChainPosition>& positions, const ChainPosition& next) const {
        bool isShort = shortest_ > Length(positions.back(), next);
        while (isShort && positions.size() > 1) {
            const ChainPosition last = positions.back();
            positions.pop_back();
            isShort = shortest_ > Length(positions.back(), last);
        }
        positions.push_back(next);
    }

    // These points, and as many between them as it takes.
    std::optional<std::vector<ChainPosition>> FollowThrough(const std::vector<ChainPosition>& stops) const {
        // How often a segment may be cut between two lines. Where that is not enough, no number of lines would be.
        constexpr int kMostCuts = 20;
        std::vector<ChainPosition> positions{stops.front()}, ahead(stops.rbegin(), stops.rend() - 1);
        int cuts = 0;
        while (!ahead.empty()) {
            if (positions.size() - 1 + ahead.size() > wanted_.mostLines) return std::nullopt;
            const auto [farthest, distance] = FarthestBetween(positions.back(), ahead.back());
            if (distance > std::max(wanted_.maxDeviation, 0.0)) {
                if (farthest.segment == positions.back().segment && ++cuts > kMostCuts) return std::nullopt;
                ahead.push_back(farthest);
            } else {
                if (cuts > 0) --cuts;
                Append(positions, ahead.back());
                ahead.pop_back();
            }
        }
        return positions;
    }

    // There and back is no ring: the point that lies farthest from the two lines makes one of them.
    std::vector<ChainPosition> OpenedUp(std::vector<ChainPosition> positions) const {
        const Farthest there = FarthestBetween(positions[0], positions[1]),
                       back = FarthestBetween(positions[1], positions[2]);
        if (there.distance > back.distance) positions.insert(positions.begin() + 1, there.position);
        else if (back.distance > 0) positions.insert(positions.begin() + 2, back.position);
        return positions;
    }

    std::span<const AnySegment> chain_;
    const LineApproximation& wanted_;
    double shortest_;
};

// Whether a chain runs towards lesser coordinates. A closed one goes by how it leaves and how it comes back.
bool RunsBackwards(std::span<const AnySegment> chain) {
    const auto pointAt = [](const AnySegment& segment, double parameter) {
        return std::visit([&](const auto& core) { return core.PointAt(parameter); }, segment);
    };
    const WKSPoint from = pointAt(chain.front(), 0), to = pointAt(chain.back(), 1);
    if (from != to) return LexicographicLess(to, from);
    return LexicographicLess(pointAt(chain.back(), 0.75), pointAt(chain.front(), 0.25));
}

}  // namespace

// Where two bends lie equally far off, the first one counts. Neighbours run along their common border in both directions, so it is
// always followed in the same one.
std::optional<std::vector<ChainPosition>> ApproximateByLines(std::span<const AnySegment> chain,
                                                             const LineApproximation& wanted,
                                                             const Tolerances& tolerances) {
    if (chain.empty() || IsEmpty(chain.front())) return std::vector<ChainPosition>{};
    if (!RunsBackwards(chain)) return Follower(chain, wanted, tolerances).Follow();

    std::vector<AnySegment> turned(chain.rbegin(), chain.rend());
    for (AnySegment& segment : turned) std::visit([](auto& core) { core.Reverse(); }, segment);
    const std::vector<double> heights(wanted.heights.rbegin(), wanted.heights.rend());
    LineApproximation wantedTurned = wanted;
    wantedTurned.heights = heights;
    auto positions = Follower(turned, wantedTurned, tolerances).Follow();
    if (!positions) return positions;
    std::ranges::reverse(*positions);
    for (ChainPosition& position : *positions) {
        const bool isJoint = position.parameter == 0 && position.segment > 0;
        position.segment = chain.size() - position.segment - !isJoint;
        position.parameter = isJoint ? 0 : 1 - position.parameter;
    }
    return positions;
}

}  // namespace ZEPH
