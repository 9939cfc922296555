// Divides curves into lines: the work behind CurveLines.h.
//
// Each segment is a stretch at first, or several from one break to the next. Stretches are halved until no two lines can meet
// that should not, which makes them roots of binary trees of pieces.

#pragma once

#include <memory>

#include "operators/topologybridge/CurveLines.h"

namespace ZEPH::operators {

// A segment that is a curve, or a line or a point near to one.
struct DividedSegment {
    uint32_t operand;
    PolySegment segment;
    AnySegment core;

    // Of its lines before there are breaks, and so the most that those between breaks may have.
    double stray = HUGE_VAL;

    bool IsLine() const { return segment.IsLine(); }
    bool IsEllipticArc() const { return core.index() == 3; }
};

// Where segments leave a point side by side, they are first cut at one distance from it that is far enough for the cuts
// to lie clear of each other. No line ends nearer to the tip, where it would lie on its neighbours.
struct SliverTip {
    enum Role : uint8_t { Inner, Outer, Uncut };  // from the tip to the cut, from there on, or a straight line

    uint32_t number = topology::kNone;
    Role role = Inner;

    bool Separates(const SliverTip& other) const {
        if (number == topology::kNone || number != other.number) return false;
        return role == Inner || other.role == Inner;
    }
};

// What lies between two positions on a segment, and the line that stands for it.
struct SegmentPiece {
    uint32_t segment = topology::kNone;
    uint32_t bundle = topology::kNone;  // see FindBundles; kNone for what may meet itself
    uint32_t halves = topology::kNone;  // number of the first one; the second is the next
    SegmentPosition start, end;
    double stray = 0;                    // the curve is no farther from the line
    bool isFirst = true, isLast = true;  // begins or ends where its segment does, or at a break
    uint32_t root = 0;                   // number of the stretch between two breaks
    SliverTip tipAtStart = {}, tipAtEnd = {};

    double Length() const { return Distance(start.point, end.point); }
};

// Pieces stay where they are: a vector would get its memory several times over.
class SegmentPieces {
public:
    size_t size() const { return size_; }
    SegmentPiece& operator[](size_t i) { return chunks_[i / kChunk][i % kChunk]; }
    const SegmentPiece& operator[](size_t i) const { return chunks_[i / kChunk][i % kChunk]; }
    SegmentPiece& Add(const SegmentPiece& piece) {
        if (size_ == chunks_.size() * kChunk) chunks_.push_back(std::make_unique<SegmentPiece[]>(kChunk));
        return (*this)[size_++] = piece;
    }
    void Clear() { size_ = 0; }  // keeps the memory

private:
    static constexpr size_t kChunk = 1024;
    std::vector<std::unique_ptr<SegmentPiece[]>> chunks_;
    size_t size_ = 0;
};

class CurveDivision {
public:
    CurveDivision(std::span<const TopologyOperand> operands, double tolerance, double mostDeviation);

    CurveVertices TakeBreaks();
    CurveLines Lines();

private:
    static constexpr size_t kStep = 1024;  // pieces or pairs between two looks at the limits of the work
    static constexpr double kClear = 2.5;  // tolerances between lines that are not to become one

    struct Twins {
        uint32_t a, b;
        bool areOpposed;
    };
    struct TipCuts {  // of a stretch
        struct {
            uint32_t tip = topology::kNone;
            double distance = 0;
        } atStart, atEnd;
    };
    struct CommonEnd {
        bool isStartOfA, isStartOfB;
    };
    struct CommonEnds {
        int count = 0;
        CommonEnd ends[4];
    };
    // How a segment leaves one of its ends.
    struct Way {
        WKSPoint direction{0, 0};
        double curvature = 0;  // to the left
        double length = 0;
    };

    double Tolerance() const { return tolerances_.xy; }
    const DividedSegment& SegmentOf(const SegmentPiece& piece) const { return segments_[piece.segment]; }

    // Breaks, and the way to the lines. CurveLines.cpp
    void FindBreaks();
    void Break(const DividedSegment& curve, double parameter, const WKSPoint& point);
    void Thin(std::vector<CurveVertex>& breaks) const;
    void DivideAtBreaks();
    // Halves pieces until they may not meet, or follow their curves within half the tolerance.
    void Separate(uint32_t a, uint32_t b);
    // Pieces that coincide need no finer lines, but the same ones.
    bool AreTwins(uint32_t a, uint32_t b);
    // Whether that took a new division.
    bool Match(uint32_t a, uint32_t b, bool areOpposed);
    void AddEndsOf(uint32_t root, CurveVertices& lines) const;

    // Pieces, and which of them may meet. CurveDivision.cpp
    void AddCurves();
    void AddWhole(DividedSegment&& segment);
    SegmentPiece& AddRoot(uint32_t segment, const SegmentPosition& start, const SegmentPosition& end);
    // Until all are nearly straight.
    void Divide(size_t firstRoot = 0);
    SegmentPiece PieceOf(uint32_t segment, uint32_t bundle, const SegmentPosition& start,
                         const SegmentPosition& end) const;
    SegmentPosition PositionOn(uint32_t segment, double parameter) const;
    SegmentPosition MiddleOf(const SegmentPiece& piece) const {
        return PositionOn(piece.segment, (piece.start.parameter + piece.end.parameter) / 2);
    }
    bool Halve(uint32_t number);
    bool IsLeaf(uint32_t piece) const { return pieces_[piece].halves == topology::kNone; }
    bool IsReplaced(uint32_t piece) const {
        const uint32_t root = pieces_[piece].root;
        return root < isReplaced_.size() && isReplaced_[root];
    }
    std::vector<uint32_t> LeavesOfCurves(uint32_t firstPiece = 0) const;
    void AddLinesNearCurves();
    // Pairs in which there is a new piece of a curve.
    void FindNearPieces(uint32_t firstNew = 0);
    // What ends on the middle of a segment needs a break there first.
    CommonEnds CommonEndsOf(const SegmentPiece& a, const SegmentPiece& b) const;
    // Whether what two pieces stand for may come within the tolerance of each other, elsewhere than at a common end.
    bool MayMeet(const SegmentPiece& a, const SegmentPiece& b) const;

    // Where curves run side by side. SliverTips.cpp
    // Circular arcs between the same two points meet nowhere else. Halved in step with each other, their lines do not either,
    // however narrow the sliver between them is.
    void FindBundles();
    // From the lower of its ends to the higher one, or round counter-clockwise.
    bool IsForward(uint32_t arc) const;
    // Stretches that leave a tip are replaced by their parts.
    void CutAtTips();
    // What leaves one tip is halved in step.
    void MatchAtTips(size_t firstRoot);
    // A stretch between two breaks, cut where it leaves a tip.
    void AddParts(const SegmentPiece& whole, const TipCuts& cuts);
    // How far it is along an arc to a distance from one of its ends.
    double ParameterOfCut(uint32_t segment, double distance, const SegmentPosition& start,
                          const SegmentPosition& end) const;
    // By stretch; none without any. Only lines and circular arcs have them.
    std::vector<TipCuts> FindTips() const;
    Way Leaving(const SegmentPiece& piece, bool fromStart) const;
    // From a common point on, how far it is to where two segments are clear of each other. 0 if they never are.
    double ClearDistance(const Way& a, const Way& b) const;

    std::span<const TopologyOperand> operands_;
    const Tolerances tolerances_;
    const double mostDeviation_;
    std::vector<DividedSegment> segments_;
    SegmentPieces pieces_;
    std::vector<uint32_t> roots_;                      // from one break to the next
    std::vector<std::pair<uint32_t, uint32_t>> near_;  // pieces that may meet
    std::vector<Twins> twins_;
    std::vector<bool> isReplaced_;  // by root: its parts have taken its place
    bool haveSlivers_ = false;
    CurveVertices breaks_;
};

}  // namespace ZEPH::operators
