// Two small simple rings that cross each other plainly: no corner and no crossing comes near to anything else. Nothing
// is to be clustered then. How they lie to each other is plain to see, and their intersection or difference is a walk
// from crossing to crossing, which takes a fraction of the time of an arrangement. Most pairs of parcels are like that.

#pragma once

#include "platform/topology/Box.h"
#include "platform/topology/Overlay.h"
#include "platform/topology/Relate.h"

namespace ZEPH::topology {

class PlainPair {
public:
    // Both answer with nothing for whatever needs an arrangement.
    std::optional<Shape> Clip(const Frame&, Operation, const Feature& first, const Feature& second);
    std::optional<Matrix> Relate(const Frame&, const Feature& first, const Feature& second);

private:
    struct Ring {
        std::span<const WKSPoint> points;   // closed
        std::vector<GridPoint> places;      // of the points
        std::vector<Box> boxes;             // by line, with half the clearance round them
        Box extent;
        std::vector<uint32_t> near;         // lines that reach into the other ring's extent
        std::vector<uint32_t> crossings;    // in the order of the ring
    };
    struct Crossing {
        GridPoint place;
        std::array<uint32_t, 2> line, rank; // on each ring; the rank is its place in `crossings`
        bool enters;                        // the first ring comes into the second
        bool traced;
    };

    enum class Meeting { Apart, Crossing, TooNear };

    bool Load(Ring&, const Feature&);
    bool IsNear(GridPoint p, GridPoint a, GridPoint b) const;
    Meeting MeetingOf(const Ring&, uint32_t line, const Ring& other, uint32_t otherLine) const;
    bool IsSimple(const Ring&) const;
    void AddCrossing(uint32_t first, uint32_t second);
    bool FindCrossings();
    bool IsClear(const Crossing&, int ring) const;
    bool SortCrossings(int ring);
    bool Meet(const Frame&, const Feature& first, const Feature& second);
    bool LiesOutside(int ring) const;       // of the other, where they do not cross
    uint32_t Follow(uint32_t crossing, int ring, bool backwards, std::vector<WKSPoint>& points);
    Shape Trace(Operation);

    Grid grid_;
    double clearance_ = 0;
    std::array<Ring, 2> rings_;
    std::vector<Crossing> crossings_;
};

}  // namespace ZEPH::topology
