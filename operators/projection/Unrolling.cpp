#include "operators/projection/Unrolling.h"

#include <cmath>

#include "math/base/Envelopes.h"
#include "math/base/Rings.h"
#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH::operators {

namespace {

class Unroller {
public:
    Unroller(PolycurveData& data, std::span<const WKSPoint> places, const projection::ProjCS& map)
        : data_(data), places_(places), map_(map), half_(HalfCircle(map.geographic->unit->factor)) {
        const double centre = ShapeOf(map)->centralLongitude / map.geographic->unit->factor;
        for (int side = 0; side < 2; ++side) {
            poles_[side] = {centre, side == 0 ? half_ / 2 : -half_ / 2};
            Forward(map, {&poles_[side], 1});
        }
    }

    bool Run() {
        std::vector<Round> rounds;
        const PolycurveView view = data_.View();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            const double winding = Follow(view.PartStart(part), view.PartEnd(part));
            if (!data_.areas) continue;
            const auto outline = places_.subspan(view.PartStart(part), view.PartEnd(part) - view.PartStart(part));
            const WKSEnvelope extent = EnvelopeOf(outline);
            const auto surrounds = [&](const WKSPoint& pole) {
                return Contains(extent, pole) && LocateInRing(pole, outline) == RingSide::Inside;
            };
            if (winding != 0) rounds.push_back({part, surrounds(poles_[0]) || IsNorthern(view.Part(part))});
            else if (surrounds(poles_[0]) && surrounds(poles_[1])) rounds.push_back({part, false, true});
        }
        if (rounds.empty()) return false;
        Close(rounds);
        return rounds.size() > 1 || rounds[0].hasBothPoles;
    }

private:
    // A ring that winds round a pole, or has both of them inside.
    struct Round {
        size_t part;
        bool isNorth, hasBothPoles = false;
    };

    static bool IsNorthern(std::span<const WKSPoint> ring) {
        double sum = 0;
        for (const WKSPoint& p : ring) sum += p.y;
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
        const WKSPoint &a = places_[vertex], &b = places_[vertex + 1];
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
    std::span<const WKSPoint> places_;
    const projection::ProjCS& map_;
    const double half_;
    WKSPoint poles_[2];  // on the map; empty when it does not show them
};

}  // namespace

bool Unroll(PolycurveData& data, std::span<const WKSPoint> places, const projection::ProjCS& map) {
    return Unroller(data, places, map).Run();
}

}  // namespace ZEPH::operators
