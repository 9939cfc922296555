// Two small simple rings that meet plainly: no corner and no crossing comes near to anything else, but for corners
// that both have. Nothing is to be clustered then. How they lie to each other is plain to see, and without such corners
// their intersection or difference is a walk from crossing to crossing, which takes a fraction of the time of an
// arrangement. Most pairs of neighbouring areas are like that.

#pragma once

#include "topology/operations/Overlay.h"
#include "topology/operations/PlainRing.h"
#include "topology/operations/Relate.h"

namespace ZEPH::topology {

class PlainPair {
public:
    // All answer with nothing for whatever needs an arrangement.
    std::optional<Shape> Clip(const Frame&, Operation, const Feature& first, const Feature& second);
    std::optional<Matrix> Relate(const Frame&, const Feature& first, const Feature& second);
    std::optional<Matrix> Relate(const PlainRing& first, const PlainRing& second);  // on one grid

private:
    struct Crossing {
        GridPoint position;
        std::array<uint32_t, 2> line, rank;  // on each ring; the rank is its index in `order_`
        bool enters;                         // the first ring comes into the second
        bool traced;
    };

    bool Load(const Frame&, const Feature& first, const Feature& second, PlainRing::Trust);
    void AddCrossing(uint32_t first, uint32_t second);
    bool MeetLine(uint32_t line, uint32_t& corner);
    bool FollowFirst();
    bool Meet(const PlainRing& first, const PlainRing& second);
    bool SortCrossings(int ring);
    uint32_t Follow(uint32_t crossing, int ring, bool backwards, std::vector<WKSPoint>& points);
    Shape Trace(Operation);

    Grid grid_;
    std::array<PlainRing, 2> loaded_;
    std::array<const PlainRing*, 2> rings_{};
    std::array<std::vector<uint32_t>, 2> order_;  // crossings along each ring
    std::array<unsigned, 2> courses_{};           // that each ring takes from the corners that both have
    std::vector<Crossing> crossings_;
};

}  // namespace ZEPH::topology
