// Where rings of lines and arcs cross: a tree of boxes over their segments is held against itself, which takes n log n
// steps for curves that do not crowd.
//
// Crossings are computed in doubles, and two limits keep that sound. Where a segment ends within the clearance of another
// one, or only touches it, the two places are noted as an encounter: an outline that has both would not be simple. Where
// it comes so near that rounding could decide on which side it lies, nothing is answered at all.

#pragma once

#include <array>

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

    // Visits the segments whose boxes reach a ray that runs from the point to the west.
    template <class Visit>
    void ForEachWestOf(WKSPoint p, Visit&& visit, size_t node = 1) const {
        const Box ray{-HUGE_VAL, p.y, p.x, p.y};
        if (!boxes_[node].Meets(ray)) return;
        if (node < leaves_) {
            ForEachWestOf(p, visit, 2 * node);
            return ForEachWestOf(p, visit, 2 * node + 1);
        }
        for (uint32_t i = First(node); i < End(node); ++i) {
            if (segmentBoxes_[i].Meets(ray)) visit(i);
        }
    }

private:
    static constexpr uint32_t kLeaf = 4;  // segments
    enum class At : uint8_t { Start, End };

    uint32_t First(size_t leaf) const { return static_cast<uint32_t>(leaf - leaves_) * kLeaf; }
    uint32_t End(size_t leaf) const { return std::min(First(leaf) + kLeaf, static_cast<uint32_t>(segments_.size())); }
    void BuildTree(const CurveRings&);
    bool TestWithin(size_t node);
    bool TestBetween(size_t node, size_t later);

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
    double sure_ = 0;         // from here on computed sides are the true ones
    size_t leaves_ = 0;       // a power of two
    std::vector<Box> boxes_;  // of node 1, all; those of node n are 2n and 2n + 1, and leaves come last
    std::vector<Box> segmentBoxes_;
    size_t testsLeft_ = 0;
    Watch watch_;
    std::vector<Crossing> crossings_;
    std::vector<Encounter> encounters_;
};

}  // namespace ZEPH::topology
