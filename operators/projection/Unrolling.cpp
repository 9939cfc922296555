#include "operators/projection/Unrolling.h"

#include <cmath>

#include "math/base/Envelopes.h"
#include "math/base/Rings.h"
#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH::operators {

namespace {

class Unroller {
public:
    Unroller(PolycurveData& data, std::span<const WKSPoint> positions, const projection::ProjCS& map)
        : data_(data), positions_(positions), map_(map), half_(HalfCircle(map.geographic->unit->factor)) {
        const double centre = ShapeOf(map)->centralLongitude / map.geographic->unit->factor;
        for (int side = 0; side < 2; ++side) {
            poles_[side] = {centre, side == 0 ? half_ / 2 : -half_ / 2};
            Forward(map, {&poles_[side], 1});
        }
    }

    bool Run() {
        std::vector<Round> rounds;
        bool touchesPole = false;
        const PolycurveView view = data_.View();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            const double winding = Follow(view.PartStart(part), view.PartEnd(part));
            if (!data_.areas) continue;
            const auto outline = positions_.subspan(view.PartStart(part), view.PartEnd(part) - view.PartStart(part));
            const WKSEnvelope extent = EnvelopeOf(outline);
            const auto surrounds = [&](const WKSPoint& pole) {
                return Contains(extent, pole) && LocateInRing(pole, outline) == RingSide::Inside;
            };
            const bool north = surrounds(poles_[0]), south = surrounds(poles_[1]);
            if (winding != 0) rounds.push_back({part, north || (!south && IsNorthern(view.Part(part)))});
            else if (north && south) rounds.push_back({part, false, true});
            touchesPole |= winding != 0 && std::ranges::any_of(view.Part(part), [&](auto& p) { return IsPole(p); });
        }
        if (rounds.empty()) return false;
        Close(rounds);
        return touchesPole || rounds.size() > 1 || rounds[0].hasBothPoles;
    }

private:
    // A ring that winds round a pole, or has both of them inside.
    struct Round {
        size_t part;
        bool isNorth, hasBothPoles = false;
    };

    bool IsPole(const WKSPoint& p) const { return std::abs(p.y) == half_ / 2; }

    // Of a ring round a pole that the map does not show, or that lies on the ring itself.
    bool IsNorthern(std::span<const WKSPoint> ring) const {
        double sum = 0;
        for (const WKSPoint& p : ring) {
            if (IsPole(p)) return p.y > 0;
            sum += p.y;
        }
        return sum > 0;
    }

    // Answers how far the end lies from the start, in whole turns.
    double Follow(size_t start, size_t end) {
        constexpr double kSuspicious = 100. / 180;
        double turns = 0, last = data_.points[start].x;
        for (size_t i = start + 1; i < end; ++i) {
            const double x = data_.points[i].x;
            if (std::abs(x - last) > kSuspicious * half_) turns += TurnsBetween(i - 1, last, x);
            last = x;
            data_.points[i].x = x + turns;
        }
        return std::round((data_.points[end - 1].x - data_.points[start].x) / (2 * half_));
    }

    // Whether a line runs through the middle of the map or round the back shows on the way.
    double TurnsBetween(size_t vertex, double from, double to) const {
        constexpr int kSteps = 32;
        WKSPoint way[kSteps - 1];
        const WKSPoint &a = positions_[vertex], &b = positions_[vertex + 1];
        if (a == b) return 2 * half_ * std::round((from - to) / (2 * half_));  // at a pole, the shorter way
        for (int i = 1; i < kSteps; ++i) way[i - 1] = a + (static_cast<double>(i) / kSteps) * (b - a);
        Inverse(map_, way);
        double reached = from;
        for (const WKSPoint& p : way) {
            if (!IsEmpty(p)) reached += std::remainder(p.x - reached, 2 * half_);
        }
        return 2 * half_ * std::round((reached - to) / (2 * half_));
    }

    void Close(std::span<const Round> rounds) {
        const PolycurveView view = data_.View();
        PolycurveData closed{.attributes = data_.attributes, .areas = true};
        for (size_t part = 0; part < view.PartCount(); ++part) {
            closed.AppendParts(view, part, part + 1);
            if (rounds.empty() || rounds.front().part != part) continue;
            const size_t first = view.PartStart(part), last = view.PartEnd(part) - 1;
            const double pole = rounds.front().isNorth ? half_ / 2 : -half_ / 2;
            if (rounds.front().hasBothPoles) {
                const double middle = Center(EnvelopeOf(view.Part(part))).x;
                closed.StartPart();
                for (const WKSPoint& p : CornerRing({middle - half_, -half_ / 2, middle + half_, half_ / 2})) {
                    closed.Add(p, view.AttributesAt(first));
                }
            } else {
                closed.Add({view.points[last].x, pole}, view.AttributesAt(last));
                closed.Add({view.points[first].x, pole}, view.AttributesAt(first));
                closed.ClosePart();
            }
            rounds = rounds.subspan(1);
        }
        data_ = std::move(closed);
    }

    PolycurveData& data_;
    std::span<const WKSPoint> positions_;
    const projection::ProjCS& map_;
    const double half_;
    WKSPoint poles_[2];  // on the map; empty when it does not show them
};

}  // namespace

void SpreadPoles(PolycurveData& areas, std::vector<WKSPoint>& positions, const MapSheet& map) {
    const auto isPole = [&](const WKSPoint& p) { return map.ShowsAsPole(p); };
    if (std::ranges::none_of(areas.points, isPole)) return;
    const PolycurveView view = areas.View();
    PolycurveData spread{.attributes = areas.attributes, .areas = true};
    std::vector<WKSPoint> newPositions;
    const double quarter = HalfCircle(map.System().geographic->unit->factor) / 2;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const size_t start = view.PartStart(part), count = view.PartEnd(part) - start - 1;
        const size_t first = newPositions.size();
        spread.StartPart();
        const auto add = [&](const WKSPoint& p, size_t vertex) {
            spread.Add(p, view.AttributesAt(vertex));
            newPositions.push_back(positions.empty() ? p : positions[vertex]);
        };
        for (size_t i = 0; i < count; ++i) {
            const WKSPoint& p = view.points[start + i];
            if (!isPole(p)) {
                add(p, start + i);
                continue;
            }
            const double pole = std::copysign(quarter, p.y);
            const WKSPoint &before = view.points[start + (i + count - 1) % count],
                           &after = view.points[start + (i + 1) % count];
            if (!isPole(before)) add({before.x, pole}, start + i);
            if (!isPole(after) && after.x != before.x) add({after.x, pole}, start + i);
        }
        if (newPositions.size() == first) {
            spread.DropLastPart();
            continue;
        }
        spread.ClosePart();
        newPositions.push_back(newPositions[first]);
    }
    areas = std::move(spread);
    if (!positions.empty()) positions = std::move(newPositions);
}

bool Unroll(PolycurveData& data, std::span<const WKSPoint> positions, const projection::ProjCS& map) {
    return Unroller(data, positions, map).Run();
}

}  // namespace ZEPH::operators
