// The outline of a buffer by a walk along its raw curve, for curves that cross themselves only here and there.
//
// Each crossing changes by one how often the curve winds round what lies on its left. So one pass along a ring, from a place
// on where that has been counted, numbers all its stretches, and the outline is made of those with nothing on their left. It is
// traced from crossing to crossing, where it changes to the other curve. With n segments and k crossings that takes
// n log n + k log k steps.
//
// The windings of one group of rings are added up, as those of a hole and its shell have to be. What any group winds
// round belongs to the buffer.
//
// The curve of a buffer on one side leads back along the line itself. In a tight bend its strips reach across the line,
// and what that cuts off does not count: the regions that have the line on their left alone.

#pragma once

#include <optional>

#include "math/search/UnionFind.h"
#include "topology/buffer/CurveCrossings.h"

namespace ZEPH::topology {

class OutlineWalk {
public:
    // The rings round all that the curves wind round clockwise; counterclockwise where an area shrinks, whose curves are
    // turned round. They come in no order. Curve pieces have the numbers of their circles in the raw curves. The answer is
    // nothing where curves crowd, or parts of them coincide.
    std::optional<Shape> Trace(const RawCurves&, const ArcSteps&, double clearance, bool shrinks, const Watch&);

    bool HaveCoincided() const { return haveCoincided_; }

    // Whether the last outline comes within the clearance of itself nowhere.
    bool IsClear() const { return isClear_; }

    // Whether no two lines of some rings meet, but for those that follow each other.
    bool IsPlain(const RawCurves& rings, double tolerance, const Watch&);

private:
    using Position = CurveCrossings::Position;

    struct Windings {
        int32_t left;    // by the ring's own group, on its left
        int32_t covers;  // other groups that wind round this place
    };
    // A crossing as one of its two curves passes it.
    struct Passage {
        Position at;
        uint32_t crossing;
        uint8_t curve;  // of the crossing's two
        bool isTraced;
        bool isOutline;  // from here to the next one
        Windings after;
    };
    struct Ring {
        uint32_t first, end;  // passages
        uint32_t group;
        Position start;  // where its windings are known
        Windings atStart;
    };

    const CurveCrossings::Crossing& CrossingOf(const Passage& passage) const {
        return crossings_.Crossings()[passage.crossing];
    }
    // What its ring gains on the left there, if the other curve is of the same group.
    int32_t TurnOf(const Passage& passage) const {
        return CrossingOf(passage).isLeftwards == (passage.curve == 0) ? 1 : -1;
    }
    uint32_t Twin(const Passage& passage) const { return ranks_[2 * passage.crossing + 1 - passage.curve]; }
    const Ring& RingOf(uint32_t segment) const { return rings_[curves_.RingOf(segment)]; }
    uint32_t Next(uint32_t passage) const {
        const Ring& ring = RingOf(passages_[passage].at.segment);
        return passage + 1 < ring.end ? passage + 1 : ring.first;
    }
    uint32_t Before(uint32_t passage) const {
        const Ring& ring = RingOf(passages_[passage].at.segment);
        return (passage > ring.first ? passage : ring.end) - 1;
    }
    bool IsOutline(const Windings& windings) const { return windings.left == -shrinks_ && windings.covers == 0; }
    bool IsCorner(const Passage& passage) const { return passage.isOutline || passages_[Twin(passage)].isOutline; }
    // Whether the way to the next passage leads on in the same segment.
    bool IsWithinSegment(uint32_t passage) const {
        const Position &from = passages_[passage].at, &to = passages_[Next(passage)].at;
        return from.segment == to.segment && from < to;
    }

    bool SortPassages();
    uint32_t GroupOf(const CurveRings::Ring& curve) const { return shrinks_ ? 0 : curve.group; }
    Windings WindingsAt(WKSPoint, uint32_t ownGroup, const Watch&);
    bool FindStart(Ring&, const CurveRings::Ring&, const Watch&);
    template <class Visit>
    void Follow(const Ring&, Visit&&);
    bool Wind(const Watch&);
    bool AreWindingsSound() const;

    // OutlineOneSide.cpp
    bool IsDivider(const RawCurves&, uint32_t segment) const;
    bool IsDividerCrossed(const RawCurves&) const;
    bool KeepSideOfDivider(const RawCurves&);
    bool FindOutline(const RawCurves&);

    bool IsOutlineAt(Position) const;
    bool IsLongEnough(uint32_t passage) const;
    bool IsSurelyClear() const;
    bool IsClear(const Shape& outline, std::span<const Circle>);
    bool MoveApart(Shape& outline) const;
    bool IsWholeOutline(const Ring&) const;
    Shape TraceRings(const RawCurves&, const ArcSteps&);

    CurveRings curves_;
    CurveCrossings crossings_;
    double clearance_ = 0;
    bool shrinks_ = false, haveCoincided_ = false, isClear_ = true;
    std::vector<Passage> passages_;  // in order along the rings
    std::vector<uint32_t> ranks_;    // of the passages, by crossing and curve
    std::vector<Ring> rings_;
    std::vector<int32_t> windings_;  // by group; all 0 between two counts
    std::vector<uint32_t> counted_;  // groups
    UnionFind regions_;              // of the two sides of the ways between passages
    std::vector<bool> isBeside_;     // regions: the line, on the wanted side
    Shape drawn_;
    RawCurves traced_;
};

}  // namespace ZEPH::topology
