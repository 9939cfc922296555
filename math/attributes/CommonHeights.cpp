/*
 * Gives corners that several areas share one height wherever an area lacks it. FillCommonHeights
 * numbers these corners in a graph that joins them by the sides of the areas, and first spreads
 * heights along straight lines from one known corner to another. What is left it settles area by
 * area, in two rounds: each area takes what the graph knows, fills its own gaps, and gives the
 * results back for the areas after it. Through all this the first height that a corner gets in the
 * graph stays.
 */
#include "math/attributes/CommonHeights.h"

#include <algorithm>
#include <unordered_map>

#include "math/attributes/MissingHeights.h"
#include "math/base/Points.h"

namespace ZEPH {

namespace {

// The corners without a height, and those next to them.
class CommonCorners {
public:
    explicit CommonCorners(std::span<PolycurveData* const> areas) {
        for (const PolycurveData* area : areas) {
            for (size_t i = 0; i < area->points.size(); ++i) {
                if (!HasValue(area->zs[i])) NumberOf(area->points[i]);
            }
        }
        // The gaps of all areas are numbered before any side is added, so IsGap can tell them by
        // number alone: with 3 gaps these are 0 to 2, and neighbours with heights everywhere start
        // at 3.
        gaps_ = corners_.size();
        for (const PolycurveData* area : areas) AddSides(area->View());
    }

    // Lines lead straight on over a corner, and those that end at one follow when it has its height.
    void FillAlongLines() {
        std::vector<uint32_t> known;
        for (uint32_t i = 0; i < corners_.size(); ++i) {
            if (HasValue(corners_[i].z)) known.push_back(i);
        }
        // `known` grows within the loop, so corners just filled become starts for lines that end
        // at them.
        for (size_t i = 0; i < known.size(); ++i) {
            for (const uint32_t next : corners_[known[i]].neighbours) {
                if (HasValue(corners_[next].z)) continue;
                const std::vector<uint32_t> line = WithoutLoops(LineBetweenHeights(known[i], next));
                if (line.empty()) continue;
                FillAlong(line);
                // Both ends had heights and are in the list already; only the corners between them
                // are new.
                known.insert(known.end(), line.begin() + 1, line.end() - 1);
            }
        }
    }

    void GiveTo(PolycurveData& area) const {
        for (size_t i = 0; i < area.points.size(); ++i) {
            if (!HasValue(area.zs[i])) area.zs[i] = corners_[numbers_.at(area.points[i])].z;
        }
    }
    void TakeFrom(const PolycurveData& area) {
        for (size_t i = 0; i < area.points.size(); ++i) {
            // Without IsGap, NumberOf would add corners that no line or area asks for.
            if (IsGap(area.points[i])) Take(NumberOf(area.points[i]), area.zs[i]);
        }
    }

private:
    struct Corner {
        WKSPoint point;
        double z = kNoValue;
        std::vector<uint32_t> neighbours{};
        size_t place = 0;  // on the way that is being followed
    };
    struct Hash {
        size_t operator()(const WKSPoint& p) const { return 31 * std::hash<double>()(p.x) + std::hash<double>()(p.y); }
    };

    uint32_t NumberOf(const WKSPoint& point) {
        const auto [known, isNew] = numbers_.emplace(point, static_cast<uint32_t>(corners_.size()));
        if (isNew) corners_.push_back({point});
        return known->second;
    }
    // Whether some area has no height there.
    bool IsGap(const WKSPoint& point) const {
        const auto known = numbers_.find(point);
        return known != numbers_.end() && known->second < gaps_;
    }
    // If areas disagree about a corner, the first one to give a height counts. Passing kNoValue
    // changes nothing.
    void Take(uint32_t corner, double z) {
        if (!HasValue(corners_[corner].z)) corners_[corner].z = z;
    }

    void AddSides(const PolycurveView& area) {
        for (size_t part = 0; part < area.PartCount(); ++part) {
            for (size_t i = area.PartStart(part) + 1; i < area.PartEnd(part); ++i) {
                if (!IsGap(area.points[i - 1]) && !IsGap(area.points[i])) continue;
                const uint32_t from = NumberOf(area.points[i - 1]), to = NumberOf(area.points[i]);
                Take(from, area.zs[i - 1]);
                Take(to, area.zs[i]);
                // Taken only after both calls of NumberOf, which may move all corners in memory.
                std::vector<uint32_t>& known = corners_[from].neighbours;
                // Neighbouring areas both bring their common side. One of no length would have no
                // direction for StraightestOn.
                if (from == to || std::ranges::find(known, to) != known.end()) continue;
                known.push_back(to);
                corners_[to].neighbours.push_back(from);
            }
        }
    }

    uint32_t StraightestOn(uint32_t from, uint32_t corner) const {
        const auto directionTo = [&](uint32_t other) { return Unit(corners_[other].point - corners_[corner].point); };
        const WKSPoint back = directionTo(from);
        // The product is -1 straight ahead, 0 at a right angle and 1 on the way back, so `from`
        // itself comes out only where nothing else leads on.
        return *std::ranges::min_element(corners_[corner].neighbours, {},
                                         [&](uint32_t other) { return Dot(back, directionTo(other)); });
    }

    // Empty if the line ends at a corner that has no height yet.
    std::vector<uint32_t> LineBetweenHeights(uint32_t start, uint32_t next) const {
        std::vector<uint32_t> line{start, next};
        while (!HasValue(corners_[line.back()].z)) {
            const uint32_t from = line[line.size() - 2], corner = line.back(), on = StraightestOn(from, corner);
            // The way must be the straightest in both directions. Where a stem meets a through
            // line, it ends there and waits until that line has given the corner its height. As
            // each step can be retraced, the walk cannot circle for ever without coming back to
            // its start, which has a height.
            if (on == from || StraightestOn(on, corner) != from) return {};
            line.push_back(on);
        }
        return line;
    }

    // Where a line crosses itself, the way leads straight on. The loop follows when that corner has its height.
    std::vector<uint32_t> WithoutLoops(std::span<const uint32_t> line) {
        std::vector<uint32_t> way;
        for (const uint32_t number : line) {
            Corner& corner = corners_[number];
            // From 1, 2, 3, 4, 2, 5 remains 1, 2, 5. `place` may stem from an earlier line, hence
            // the look into `way`. Ends have heights and are never cut, so a line may close at its
            // start.
            if (!HasValue(corner.z) && corner.place < way.size() && way[corner.place] == number) {
                way.resize(corner.place + 1);
            } else {
                corner.place = way.size();
                way.push_back(number);
            }
        }
        return way;
    }

    void FillAlong(std::span<const uint32_t> corners) {
        PolycurveData line{.attributes = kVertexZ};
        line.StartPart();
        for (const uint32_t corner : corners) line.Add(corners_[corner].point, {.z = corners_[corner].z});
        // A corner a quarter of the way from height 10 to 18 gets 12.
        FillMissingHeights(line, kNoValue);
        for (size_t i = 0; i < corners.size(); ++i) Take(corners[i], line.zs[i]);
    }

    std::unordered_map<WKSPoint, uint32_t, Hash> numbers_;
    std::vector<Corner> corners_;
    size_t gaps_ = 0;  // come first
};

}  // namespace

void FillCommonHeights(std::span<PolycurveData* const> areas, double otherwise) {
    const auto lacksHeights = [](const PolycurveData* area) { return !std::ranges::all_of(area->zs, HasValue); };
    if (std::ranges::none_of(areas, lacksHeights)) return;
    CommonCorners corners(areas);
    corners.FillAlongLines();
    // Where no line leads from one height to another, each area takes what its neighbours have, and goes on from that.
    for (const double last : {kNoValue, otherwise}) {
        for (PolycurveData* area : areas) {
            corners.GiveTo(*area);
            if (!lacksHeights(area)) continue;
            // `otherwise` is passed only in the second round, so an area early in the list can
            // first receive heights that later ones found.
            FillMissingHeights(*area, last);
            corners.TakeFrom(*area);
        }
    }
}

}  // namespace ZEPH
