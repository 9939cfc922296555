// Divides curves into lines: the work behind CurveLines.h.
//
// Each segment is a stretch at first, or several from one break to the next. Stretches are divided until no two lines can meet
// that should not, which makes them roots of binary trees of pieces.

#pragma once

#include <memory>
#include <optional>

#include "topology/base/Grid.h"
#include "topology/curves/CurveLines.h"
#include "topology/base/NearLines.h"

namespace ZEPH::topology {

// A segment that is a curve, or a line or a point near to one.
struct DividedSegment {
    uint32_t operand;
    PolySegment segment;
    AnySegment core;

    // Of its lines before there are breaks, and so the most that those between breaks may have.
    double stray = HUGE_VAL;
    double deviation = HUGE_VAL;  // the most that the caller wants
    double finest = 0;            // stray of lines that are never halved
    uint32_t verticesBeside = 0;  // those of others

    bool IsLine() const { return segment.IsLine(); }
    bool IsEllipticArc() const { return std::holds_alternative<EllipticArcCore>(core); }
};

// What lies between two positions on a segment, and the line that stands for it.
struct SegmentPiece {
    uint32_t segment = kNone;
    uint32_t halves = kNone;  // number of the first one; the second is the next
    SegmentPosition start, end;
    double stray = 0;                    // the curve is no farther from the line
    bool isFirst = true, isLast = true;  // begins or ends where its segment does, or at a break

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

// A curve that another one is too, in either direction: as neighbours have their common boundary. It gets the same vertices.
struct CurveCopy {
    uint32_t original;  // its number
    uint32_t operand, vertex;
    bool isReversed;
};

class CurveDivision {
public:
    CurveDivision(const Frame& frame, std::span<const Operand> operands, const Watch& watch, double mostDeviation,
                  double followedFrom = HUGE_VAL);

    CurveVertices TakeBreaks();
    CurveVertices Lines();

private:
    static constexpr size_t kWork = 1024;          // edges that are handled in the time of two curves, at the most
    static constexpr double kPairsForVertex = 16;  // so many pairs are noted in the room of a vertex

    static constexpr double kClear = 2.5;     // in tolerances
    static constexpr double kRounding = 1.5;  // of two points to the grid, in its units

    struct Break {
        uint32_t segment;  // number
        SegmentPosition at;
    };
    struct Cut {
        uint32_t piece;
        SegmentPosition at;
    };
    struct CommonEnd {
        bool isStartOfA, isStartOfB;
    };
    struct CommonEnds {
        int count = 0;
        CommonEnd ends[4];
    };

    // Before there is no memory left for what a caller's numbers ask for.
    void Expect(double vertices) const {
        if (vertices > mostVertices_) throw kTooManyNodes;
    }
    void Make(double vertices) { Expect(made_ += vertices); }
    void NotePairs(size_t pairs) const {
        watch_.Spend(kWork);
        Expect(static_cast<double>(pairs) / kPairsForVertex);
    }

    double Tolerance() const { return tolerances_.xy; }
    const DividedSegment& SegmentOf(const SegmentPiece& piece) const { return segments_[piece.segment]; }

    // Breaks, and the way to the lines. CurveLines.cpp
    void FindBreaks();
    WKSPoint VertexAt(const SegmentIntersection& contact, const PolySegment& a, const PolySegment& b) const;
    void Add(const Break& next);
    void DivideAtBreaks();
    // Divides pieces until their lines lie to each other as the curves do, or follow these within half the tolerance.
    void Separate(uint32_t a, uint32_t b);
    // Curves have met in breaks. Beyond those, their lines are only wrong where an end of one lies between the other curve
    // and its line.
    std::optional<Cut> CutBetween(uint32_t a, uint32_t b);
    // Of curves that cross within the tolerance from an end on, only that end has become a break.
    bool KeepSides(const SegmentPiece& a, const SegmentPiece& b) const;
    // Whether what lies between two curves in their middle has its place between their lines, too.
    bool KeepRoom(const SegmentPiece& a, const SegmentPiece& b) const;
    std::optional<SegmentPosition> CutBeside(uint32_t piece, const WKSPoint& end);
    bool AreTwins(const SegmentPiece& a, const SegmentPiece& b) const;
    void AddEndsOf(uint32_t root, CurveVertices& lines) const;

    // Pieces, and which of them may meet. CurveDivision.cpp
    void AddCurves();
    bool IsAskedAbout(const Operand& operand, const AnySegment& core) const;
    void AddCopiesTo(CurveVertices& vertices) const;
    void AddWhole(DividedSegment&& segment);
    void AddRoot(uint32_t segment, const SegmentPosition& start, const SegmentPosition& end);
    // Until all are nearly straight.
    void Divide();
    void DivideWithin(double deviation, uint32_t piece);
    // What a piece needs for the deviation that the caller wants.
    double LinesAlong(const SegmentPiece& piece) const {
        return std::max(std::ceil(std::sqrt(piece.stray / SegmentOf(piece).deviation)), 1.0);
    }
    SegmentPiece PieceOf(uint32_t segment, const SegmentPosition& start, const SegmentPosition& end) const;
    SegmentPosition PositionOn(uint32_t segment, double parameter) const;
    SegmentPosition MiddleOf(const SegmentPiece& piece) const {
        return PositionOn(piece.segment, (piece.start.parameter + piece.end.parameter) / 2);
    }
    bool Halve(uint32_t number) { return DivideAt(number, MiddleOf(pieces_[number])); }
    bool DivideAt(uint32_t number, const SegmentPosition& position);
    bool IsLeaf(uint32_t piece) const { return pieces_[piece].halves == kNone; }
    bool IsFine(uint32_t piece) const { return pieces_[piece].stray <= SegmentOf(pieces_[piece]).finest; }
    std::vector<uint32_t> LeavesOfCurves() const;
    WideLine RoomAround(const SegmentPiece& piece) const;
    template <class Visit>
    void ForEachNear(std::span<const WideLine> lines, std::span<const WideLine> curves, Visit&&);
    void AddLinesNearCurves();
    void FindNearPieces();
    bool BecomeOne(const WKSPoint& p, const WKSPoint& q) const;  // as vertices on the grid
    // What ends on the middle of a segment needs a break there first.
    CommonEnds CommonEndsOf(const SegmentPiece& a, const SegmentPiece& b) const;
    double SineAtEnd(const SegmentPiece& piece, bool isStart) const;
    // Whether what two pieces stand for may come within the tolerance of each other, elsewhere than at a common end.
    bool MayMeet(const SegmentPiece& a, const SegmentPiece& b) const;

    const std::span<const Operand> operands_;
    const Grid grid_;
    const Tolerances tolerances_;
    const double reach_;  // within which points become one, however they are rounded
    const double mostVertices_;
    const Watch watch_;
    const double mostDeviation_, followedFrom_;
    std::vector<DividedSegment> segments_;
    std::vector<CurveCopy> copies_;
    CurveVertices aside_;  // of curves that nobody asks about
    SegmentPieces pieces_;
    std::vector<uint32_t> roots_;                        // from one break to the next
    std::vector<std::pair<uint32_t, uint32_t>> near_;    // pieces that may meet
    std::vector<std::pair<uint32_t, uint32_t>> beside_;  // of these, pairs that need no finer lines as they are
    CurveVertices breaks_;
    bool areBreaksKnown_ = false;
    double made_ = 0;  // vertices
};

}  // namespace ZEPH::topology
