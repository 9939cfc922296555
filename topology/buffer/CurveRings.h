// Raw buffer curves as closed rings of lines and whole arcs. A raw curve holds an arc as a row of short lines; here it is
// one segment, which crosses others where its circle does.

#pragma once

#include <algorithm>

#include "topology/base/Box.h"
#include "topology/buffer/BufferCurve.h"

namespace ZEPH::topology {

struct CurveSegment {
    static constexpr int32_t kNoCircle = -1;

    WKSPoint a, b;
    uint32_t firstPoint, count;  // the lines of the raw curve that it stands for
    uint32_t next = 0;           // the segment that follows in its ring
    int32_t circle = kNoCircle;  // the number that the raw curve gives it
    double length = 0;           // of a line
    Direction along{};           // of a line
    WKSPoint centre{};           // of an arc
    double radius = 0;           // of an arc
    double turn = 0;             // of an arc: 1 where it runs counterclockwise, else -1
    Direction from{}, to{};      // of an arc: from its centre to its ends

    bool IsArc() const { return circle != kNoCircle; }
    // In which an arc runs where it lies in a direction from its centre.
    Direction HeadingAt(Direction through) const { return turn * LeftNormal(through); }
    Direction HeadingFrom(WKSPoint p) const { return IsArc() ? HeadingAt(Unit(p - centre)) : along; }
    Direction StartDirection() const { return IsArc() ? HeadingAt(from) : along; }
    Direction EndDirection() const { return IsArc() ? HeadingAt(to) : along; }

    WKSPoint Middle() const { return IsArc() ? centre - turn * radius * LeftNormal(Unit(b - a)) : Midpoint(a, b); }

    // Whether an arc runs through a direction from its centre.
    bool Spans(Direction through) const {
        const bool isAfterStart = turn * Cross(from, through) > 0, isBeforeEnd = turn * Cross(through, to) > 0;
        const bool isMajor = turn * Cross(from, to) < 0;  // more than half a circle
        return isMajor ? isAfterStart || isBeforeEnd : isAfterStart && isBeforeEnd;
    }

    WKSPoint NearestTo(WKSPoint p) const {
        if (!IsArc()) return a + std::clamp(Dot(along, p - a), 0.0, length) * along;
        const Direction through = Unit(p - centre);
        if (Spans(through)) return centre + radius * through;
        return SquaredDistance(p, a) < SquaredDistance(p, b) ? a : b;
    }

    // A number that rises along the arc, from 0 to 4, by one for each quarter of the circle. It tells apart what coordinates do:
    // a cosine alone is the same for all points near the arc's start.
    double PositionOf(Direction through) const {
        const double cosine = Dot(from, through), sine = turn * Cross(from, through);
        const double share = sine / (std::fabs(cosine) + std::fabs(sine));
        if (cosine < 0) return 2 - share;
        return sine >= 0 ? share : 4 + share;
    }
};

class CurveRings {
public:
    struct Ring {
        uint32_t first, end;  // segments
        uint32_t group;
    };

    // Ends that lie less than `gap` apart become one. Lines shorter than `shortest` are left out, and their neighbours
    // go on for them; so are rings of which nothing remains.
    void Load(const RawCurves&, double gap, double shortest);

    std::span<const CurveSegment> Segments() const { return segments_; }
    std::span<const Ring> Rings() const { return rings_; }
    uint32_t RingOf(uint32_t segment) const { return ringOf_[segment]; }

    Box BoxOf(const CurveSegment&) const;

private:
    void AddLine(WKSPoint a, WKSPoint b, uint32_t firstPoint);
    void AddArc(WKSPoint a, WKSPoint b, const Circle&, double turn, int32_t circle, uint32_t firstPoint,
                uint32_t count);
    WKSPoint GoOnTo(WKSPoint next, WKSPoint at, size_t first, uint32_t firstPoint, double gap);
    void AddSegments(const Path& ring, uint32_t firstPoint, std::span<const Circle>, double gap, double shortest);

    std::vector<CurveSegment> segments_;
    std::vector<Ring> rings_;
    std::vector<uint32_t> ringOf_;  // by segment
};

}  // namespace ZEPH::topology
