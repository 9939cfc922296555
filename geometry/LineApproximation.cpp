/*
 * Replaces a chain of segments by straight lines that keep within a wanted deviation. Follower
 * works from the start to the end with two lists: places already reached, and a stack of places
 * still ahead. The line from the last place reached to the nearest one ahead is measured against
 * the chain; if it strays too far, the farthest place goes on the stack, otherwise the line is
 * accepted. The answer is nullopt when too many lines or cuts would be needed, and an empty list
 * when there is nothing to draw.
 */
#include "geometry/LineApproximation.h"

#include <cmath>

#include "operators/Distances3D.h"

namespace ZEPH {

namespace {

class Follower {
public:
    Follower(std::span<const AnySegment> chain, const LineApproximation& wanted, const Tolerances& tolerances)
        : chain_(chain), wanted_(wanted),
          shortest_(wanted.joinsShortLines && tolerances.xyInForce ? 4 * tolerances.xy : 0) {}

    // Can be called once for each Follower, since the places are moved out at the end.
    std::optional<std::vector<ChainPlace>> Follow() {
        // How often a segment may be cut between two lines. Where that is not enough, no number of lines would be.
        constexpr int kMostCuts = 20;
        const ChainPlace start = PlaceAt(0, 0), end = PlaceAt(chain_.size() - 1, 1);
        // The ends are compared exactly, without a tolerance; with heights in use, a chain that
        // ends above its start is open.
        const bool isClosed = start.point.x == end.point.x && start.point.y == end.point.y &&
                              (wanted_.heights.empty() || start.point.z == end.point.z);
        places_ = {start};
        std::vector<ChainPlace> ahead{end};
        int cuts = 0;
        while (!ahead.empty()) {
            const auto [farthest, distance] = FarthestBetween(places_.back(), ahead.back());
            // A closed chain has no chord to go by: its farthest place divides it.
            const bool isWhole = isClosed && places_.size() == 1 && ahead.size() == 1;
            if (distance > (isWhole ? 0 : wanted_.maxDeviation)) {
                // Counts cuts that fall into the segment where the current line starts; each
                // accepted line takes one back. This ends the halving of a curve whose deviation
                // can't be reached.
                if (farthest.segment == places_.back().segment && ++cuts > kMostCuts) return std::nullopt;
                ahead.push_back(farthest);
            } else {
                if (cuts > 0) --cuts;
                GoTo(ahead.back());
                ahead.pop_back();
            }
            // Lines drawn so far plus one for each place ahead: with two places reached and three
            // ahead, that is 1 + 3 = 4.
            if (places_.size() - 1 + ahead.size() > wanted_.mostLines) return std::nullopt;
        }
        // Only start and end are left and they coincide, as when the farthest place was so near
        // that GoTo dropped it.
        if (isClosed && places_.size() == 2) return std::vector<ChainPlace>{};
        if (isClosed && places_.size() == 3 && wanted_.mostLines > 2) OpenUp();
        return std::move(places_);
    }

private:
    struct Farthest {
        ChainPlace place;
        double distance = 0;
    };

    ChainPlace PlaceAt(size_t segment, double parameter) const {
        // A vertex between two segments is always named as the start of the later one: in a chain
        // of five, the end of segment 2 becomes segment 3 at 0.
        if (parameter == 1 && segment + 1 < chain_.size()) return PlaceAt(segment + 1, 0);
        return std::visit([&](const auto& core) {
            const WKSPoint p = core.PointAt(parameter);
            double z = kNoValue;
            if (!wanted_.heights.empty()) {
                const double ratio = core.RatioAt(parameter);
                // Needs one height more than there are segments. A ratio of 0.25 between heights
                // 100 and 140 gives 110.
                z = (1 - ratio) * wanted_.heights[segment] + ratio * wanted_.heights[segment + 1];
            }
            return ChainPlace{segment, parameter, {p.x, p.y, z}};
        }, chain_[segment]);
    }

    // Of the chain between two places, from the line that joins them.
    Farthest FarthestBetween(const ChainPlace& from, const ChainPlace& to) const {
        Farthest farthest{from};
        const WKSPoint a{from.point.x, from.point.y}, b{to.point.x, to.point.y};
        for (size_t i = from.segment; i <= to.segment; ++i) {
            const double start = i == from.segment ? from.parameter : 0, end = i == to.segment ? to.parameter : 1;
            const FarthestPlace found =
                std::visit([&](const auto& core) { return core.FarthestFromLine(a, b, start, end); }, chain_[i]);
            double parameter = found.place.parameter;
            // In the first segment only its end lies ahead of `from`; in later ones the start lies
            // between the two places. If both places are in one segment, no vertex is between them
            // and the check below refuses the choice.
            if (wanted_.onlyVertices && parameter > 0 && parameter < 1) parameter = i == from.segment ? 1 : 0;
            // With heights this shortcut is not open, as a place near the line in x and y may be
            // far from it in z.
            if (wanted_.heights.empty() && !(found.distance > farthest.distance)) continue;
            const ChainPlace place = PlaceAt(i, parameter);
            const double distance =
                wanted_.heights.empty()
                    ? found.distance
                    : std::sqrt(
                          ProjectPointOnLine(place.point, from.point, to.point, Extension::None, {}).squaredDistance);
            // A place at either end would divide nothing, and Follow would measure the same line
            // again.
            if (distance > farthest.distance && !place.IsAt(from) && !place.IsAt(to)) farthest = {place, distance};
        }
        return farthest;
    }

    static double Length(const ChainPlace& from, const ChainPlace& to) {
        return std::hypot(to.point.x - from.point.x, to.point.y - from.point.y);
    }
    void GoTo(const ChainPlace& next) {
        // If the new line is too short, the place before it is dropped and the line drawn from
        // further back. With a shortest length of 0.004, places at 0 and 10 followed by 10.003
        // become 0 and 10.003. The start is never dropped, and a shortest length of 0 turns this
        // off.
        bool isShort = shortest_ > Length(places_.back(), next);
        while (isShort && places_.size() > 1) {
            const ChainPlace last = places_.back();
            places_.pop_back();
            isShort = shortest_ > Length(places_.back(), last);
        }
        places_.push_back(next);
    }

    // There and back is no ring: the farthest place between the two lines makes one of them.
    void OpenUp() {
        const Farthest first = FarthestBetween(places_[0], places_[1]), second = FarthestBetween(places_[1], places_[2]);
        const bool isFirst = first.distance > second.distance;
        if (std::max(first.distance, second.distance) > 0)
            places_.insert(places_.begin() + (isFirst ? 1 : 2), isFirst ? first.place : second.place);
    }

    std::span<const AnySegment> chain_;
    // Held by reference, like the chain, so both must outlive the Follower.
    const LineApproximation& wanted_;
    double shortest_;
    std::vector<ChainPlace> places_;
};

}  // namespace

std::optional<std::vector<ChainPlace>> ApproximateByLines(std::span<const AnySegment> chain,
                                                          const LineApproximation& wanted,
                                                          const Tolerances& tolerances) {
    // Follow takes the last segment as size() - 1, which would wrap around for an empty chain.
    if (chain.empty()) return std::vector<ChainPlace>{};
    return Follower(chain, wanted, tolerances).Follow();
}

}  // namespace ZEPH
