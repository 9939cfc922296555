// Buffers with flat ends, one side, mitres or bevels. Where the distance is far above the length of the lines, their
// pieces are long spokes that all cross each other, and nearly all of them are hidden. A wheel finds those that are
// hidden in a round buffer. Here they need not be: a piece may reach out beyond an end, across the path, or with a tip.
// The arrangement would cross them all, which takes the square of their number; the sketch below keeps most of them
// from it.
//
// So the buffer is first sketched, in a way that may lack something but never has too much: each pit is filled with
// what is sure to belong to it. Every piece that the sketch leaves out or cuts into counts as missing. Those are then
// held against the sketch, and only the few that reach out of it are drawn.

#pragma once

#include <optional>

#include "topology/buffer/BufferCurve.h"

namespace ZEPH::topology {

class BufferSketch {
public:
    // Where a path has been cut from a longer one, it ends flat in every style.
    struct Cuts {
        bool atStart, atEnd;
    };

    explicit BufferSketch(const PlanePen& pen) : pen_(pen) {}

    // A closed path has a corner where it begins, and no ends.
    static bool IsClosed(std::span<const WKSPoint> path, Cuts cuts) {
        return path.front() == path.back() && !cuts.atStart && !cuts.atEnd;
    }

    // From start to end of a path that has no point twice in a row; the ring is left open.
    void DrawLeftSide(std::span<const WKSPoint> path, Cuts = {});

    size_t StopCount() const { return stops_.size(); }

    // Forgets the sides that were drawn since there were so many stops.
    void KeepStops(size_t count);

    size_t MissingCount() const { return missing_.size(); }

    // Forgets the missing pieces that would change nothing: those inside a result, or outside what remains of a
    // shrinking area.
    void ForgetHidden(const Shape& result, bool shrinks, double tolerance);

    // As a row of groups. With `sampleWillDo`, only every n-th of many neighbours: their union covers most of the others.
    void DrawMissing(bool sampleWillDo);

private:
    // Between the path and two rays from the ends of a pit, up to where they meet.
    struct Filling {
        Direction fromFirst, fromLast;
        WKSPoint peak;
    };
    struct Piece {
        size_t number;  // 2i is the corner at stop i, 2i + 1 the strip after it
        bool isDrawn;   // and only cut into
    };
    struct Pit {
        size_t first, last;  // stops
        std::optional<Filling> filling;
    };

    bool IsFirst(size_t stop) const { return stops_[stop].point == 0; }
    bool IsLast(size_t stop) const { return stop + 1 == stops_.size() || IsFirst(stop + 1); }
    bool HasGap(size_t stop) const {
        const BufferStyle& style = pen_.Style();
        const bool hasFlatEnds = style.ends == BufferStyle::End::Flat || style.side != BufferStyle::Side::Both;
        return hasFlatEnds && pen_.LeavesGap(stops_[stop]);
    }
    bool HasPiece(size_t stop) const {
        return stops_[stop].corner == Corner::Outer || stops_[stop].corner == Corner::RoundEnd || HasGap(stop);
    }
    bool IsRound() const { return pen_.Style().joins == BufferStyle::Join::Round; }

    // BufferSketch.cpp
    void AddStops(std::span<const WKSPoint> path, Cuts);
    double ReachOf(const Stop&) const;
    bool IsSharp(const Stop&) const;
    std::optional<Filling> FillingOf(std::span<const Stop> pit, WKSPoint hub) const;
    void AddPits(std::span<const WKSPoint> stretch, size_t first, double radius, int halvings);
    void AddStretch(std::span<const WKSPoint> stretch, size_t first);
    void Miss(size_t firstPiece, size_t lastPiece, bool areDrawn);
    void DrawCorner(size_t stop);
    void DrawBrink(const Stop&, const Pit* before, const Pit* after);
    void DrawPit(const Pit&);

    // BufferSketchRest.cpp
    void DrawLines(size_t first, size_t last);

    PlanePen pen_;
    std::vector<Stop> stops_;     // at each point of each side that misses something
    std::vector<Piece> missing_;  // in order
    std::vector<Pit> pits_;       // of one side
};

}  // namespace ZEPH::topology
