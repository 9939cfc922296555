// Where rings of lines and arcs cross: a tree of boxes over their segments is held against itself, which takes n log n
// steps for curves that do not crowd.
//
// Crossings are computed in doubles, and two limits keep that sound. Where a segment ends within the clearance of another
// one, or only touches it, the two places are noted as an encounter: an outline that has both would not be simple. Where
// it comes so near that rounding could decide on which side it lies, nothing is answered at all.

#pragma once

#include <array>

#include "topology/base/BoxTree.h"
#include "topology/base/Watch.h"
#include "topology/buffer/CurveRings.h"

namespace ZEPH::topology {

class CurveCrossings {
public:
    struct Position {
        uint32_t segment;
        double along;  // rises along the segment

        friend auto operator<=>(const Position&, const Position&) = default;
    };
    struct Crossing {
        WKSPoint point;
        std::array<Position, 2> on;
        bool isLeftwards;  // the second curve leads to the left side of the first one
        double spread;     // how far the two are apart beyond it, for each unit of length
    };
    using Encounter = std::array<Position, 2>;

    // False when the curves crowd, or lie on each other.
    bool Find(const CurveRings&, double clearance, Watch);
    bool HaveCrowded() const { return testsLeft_ == 0; }

    std::span<const Crossing> Crossings() const { return crossings_; }
    std::span<const Encounter> Encounters() const { return encounters_; }
    double LeastDistance() const { return sure_; }                               // of points that are surely two
    const Box& BoxOf(uint32_t segment) const { return segmentBoxes_[segment]; }  // with half the clearance

    // Visits the segments that may be within the clearance of a point.
    template <class Visit>
    void ForEachNear(WKSPoint p, Visit&& visit) const {
        tree_.ForEachNear(Box::Round(p, p, clearance_), visit);
    }

    // Visits the segments whose boxes reach a ray that runs from the point to the west.
    template <class Visit>
    void ForEachWestOf(WKSPoint p, Visit&& visit) const {
        tree_.ForEachNear({-HUGE_VAL, p.y, p.x, p.y}, visit);
    }

private:
    enum class At : uint8_t { Start, End };

    Box MakeBoxes(const CurveRings&);

    // Each is false when the two cannot be told apart.
    bool Test(uint32_t i, uint32_t j);
    bool TestRingOfTwo(uint32_t i, uint32_t j);
    bool TestLines(uint32_t i, uint32_t j);
    bool TestLineAndArc(uint32_t i, uint32_t j);
    bool TestArcs(uint32_t i, uint32_t j);
    bool TestEnds(uint32_t i, uint32_t j);
    bool TestEnd(uint32_t i, At, uint32_t other);

    void Add(WKSPoint, Position first, Direction, Position second, Direction);

    std::span<const CurveSegment> segments_;
    double clearance_ = 0;
    double sure_ = 0;  // from here on computed sides are the true ones
    std::vector<Box> segmentBoxes_;
    BoxTree tree_;
    size_t testsLeft_ = 0;
    Watch watch_;
    std::vector<Crossing> crossings_;
    std::vector<Encounter> encounters_;
};

}  // namespace ZEPH::topology
