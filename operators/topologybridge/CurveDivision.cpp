/*
 * Divides curves into pieces that lie close to straight lines, and lists the pairs of pieces that
 * may meet. AddCurves makes each curve one piece, and Divide halves pieces until their lines stray
 * little enough. Halves are appended to the same list, so a divided piece stays as an inner node,
 * and the leaves are the lines in use. AddLinesNearCurves measures lines and points against these
 * leaves and takes in the near ones, and FindNearPieces then pairs leaves.
 */
#include "operators/topologybridge/CurveDivision.h"

#include <algorithm>

#include "runtime/WorkLimits.h"
#include "topology/base/Buckets.h"
#include "topology/base/Raster.h"

namespace ZEPH::operators {

using topology::Box;
using topology::kNone;

static constexpr double kMostStray = 0.05;  // of a line's length; a circle has sixteen lines then

namespace {

// Finds the pieces near a line. Each comes once for each question.
class PieceIndex {
public:
    // Keeps a reference to the pieces, and askedBy_ has room for those there are now. So while the
    // index is in use, no piece may be added and no stray changed.
    PieceIndex(const SegmentPieces& pieces, std::span<const uint32_t> indexed, double tolerance)
        : pieces_(pieces),
          tolerance_(tolerance),
          extent_(ExtentOf(indexed)),
          raster_(extent_, static_cast<double>(indexed.size()), 0),
          askedBy_(pieces.size(), kNone) {
        cells_.Fill(raster_.Cells(), [&](auto put) {
            for (uint32_t i : indexed) ForEachCell(pieces_[i], [&](size_t cell) { put(cell, i); });
        });
    }

    template <class Visit>
    void ForEachNear(const SegmentPiece& piece, Visit&& visit) {
        const Box box = BoxOf(piece);
        if (!box.Meets(extent_)) return;
        ++question_;
        ForEachCell(piece, [&](size_t cell) {
            for (uint32_t i : cells_[cell]) {
                if (std::exchange(askedBy_[i], question_) != question_ && box.Meets(BoxOf(pieces_[i]))) visit(i);
            }
        });
    }

private:
    Box BoxOf(const SegmentPiece& piece) const {
        return Box::Round(piece.start.point, piece.end.point, piece.stray + tolerance_);
    }
    Box ExtentOf(std::span<const uint32_t> indexed) const {
        Box extent = Box::Empty();
        for (uint32_t i : indexed) extent.Add(BoxOf(pieces_[i]));
        return extent;
    }
    template <class Visit>
    void ForEachCell(const SegmentPiece& piece, Visit&& visit) const {
        raster_.ForEachCell(piece.start.point, piece.end.point, piece.stray + tolerance_, visit);
    }

    const SegmentPieces& pieces_;
    double tolerance_;
    Box extent_;
    topology::Raster raster_;
    topology::Buckets cells_;
    std::vector<uint32_t> askedBy_;
    uint32_t question_ = 0;
};

}  // namespace

void CurveDivision::AddCurves() {
    size_t curves = 0;
    for (const TopologyOperand& operand : operands_) curves += operand.view.curves.size();
    segments_.reserve(curves);
    for (uint32_t i = 0; i < operands_.size(); ++i) {
        if (!operands_[i].view.HasCurves()) continue;
        for (const PolySegment& segment : Segments(operands_[i].view)) {
            if (segment.IsLine()) continue;
            AnySegment core = CoreOf(segment, tolerances_);
            if (!IsEmpty(core)) AddWhole({i, segment, std::move(core)});
        }
    }
}

static double SizeOf(const DividedSegment& segment) {
    return std::visit([](const auto& core) { return core.Size(); }, segment.core);
}

void CurveDivision::AddWhole(DividedSegment&& segment) {
    segments_.push_back(std::move(segment));
    const PolySegment& given = segments_.back().segment;
    // Divide goes no further below this stray: half the tolerance or, where that is more, a share
    // of the curve's size.
    segments_.back().finest = std::max(Tolerance() / 2, kLeastShare * SizeOf(segments_.back()));
    // The ends are the given vertices and not computed from the core, so that neighbours keep
    // exactly the same point.
    AddRoot(static_cast<uint32_t>(segments_.size() - 1), {0, given.from}, {1, given.to});
}

void CurveDivision::AddRoot(uint32_t segment, const SegmentPosition& start, const SegmentPosition& end) {
    roots_.push_back(static_cast<uint32_t>(pieces_.size()));
    pieces_.Add(PieceOf(segment, start, end));
}

void CurveDivision::Divide() {
    std::vector<uint32_t> rest = roots_;
    while (!rest.empty()) {
        const uint32_t piece = rest.back();
        const DividedSegment& segment = SegmentOf(pieces_[piece]);
        // The least of three limits, though `finest` overrules it below. By the first, an eighth
        // of a circle strays by 0.099 of its line's length and is halved, while a sixteenth, at
        // 0.049, stays.
        const double most = std::min({kMostStray * pieces_[piece].Length(), segment.stray, mostDeviation_});
        rest.pop_back();
        // If Halve refuses, the piece stays a leaf in spite of its stray, and the loop still ends.
        if (pieces_[piece].stray > std::max(most, segment.finest) && Halve(piece)) {
            rest.push_back(pieces_[piece].halves);
            rest.push_back(pieces_[piece].halves + 1);
        }
    }
}

SegmentPiece CurveDivision::PieceOf(uint32_t segment, const SegmentPosition& start, const SegmentPosition& end) const {
    return {segment, kNone, start, end, StrayOf(segments_[segment].core, start, end)};
}

SegmentPosition CurveDivision::PositionOn(uint32_t segment, double parameter) const {
    return {parameter, std::visit([&](const auto& core) { return core.PointAt(parameter); }, segments_[segment].core)};
}

// The piece has to be a leaf, as the link to earlier halves would be overwritten. At one of its
// ends, a half would have no length, so nothing changes and the result is false.
bool CurveDivision::DivideAt(uint32_t number, const SegmentPosition& position) {
    const SegmentPiece piece = pieces_[number];
    if (position.point == piece.start.point || position.point == piece.end.point) return false;
    if (pieces_.size() % kStep == 0) WorkLimits::Current().Add(kStep / 2.0);  // lines
    // Taken before the halves are added, so that it is the number of the first. The second follows
    // directly, which Divide relies on.
    pieces_[number].halves = static_cast<uint32_t>(pieces_.size());
    for (const bool isSecond : {false, true}) {
        SegmentPiece half = PieceOf(piece.segment, isSecond ? position : piece.start, isSecond ? piece.end : position);
        // An outer end passes to the half that has it; the new ends in the middle are neither
        // first nor last.
        half.isFirst = piece.isFirst && !isSecond;
        half.isLast = piece.isLast && isSecond;
        pieces_.Add(half);
    }
    return true;
}

std::vector<uint32_t> CurveDivision::LeavesOfCurves() const {
    std::vector<uint32_t> leaves;
    for (uint32_t i = 0; i < pieces_.size(); ++i) {
        if (IsLeaf(i) && !SegmentOf(pieces_[i]).IsLine()) leaves.push_back(i);
    }
    return leaves;
}

void CurveDivision::AddLinesNearCurves() {
    for (uint32_t i = 0; i < pieces_.size(); ++i) {
        const SegmentPiece& piece = pieces_[i];
        if (piece.halves != kNone) continue;
        // HUGE_VAL stands for no limit yet. Leaves with strays of 0.2, 0.5 and 0.3 set it to 0.5,
        // and Divide takes that as a limit.
        double& stray = segments_[piece.segment].stray;
        stray = stray == HUGE_VAL ? piece.stray : std::max(stray, piece.stray);
    }
    // Breaks may shift the lines along their curves, so that what is near to any part of one counts.
    for (uint32_t i = 0; i < pieces_.size(); ++i) pieces_[i].stray *= 2;
    // Set aside until the index is done with, as AddWhole appends to the pieces that it refers to.
    std::vector<DividedSegment> lines;
    // Built after the strays have grown, as its boxes and cells come from them.
    PieceIndex index(pieces_, LeavesOfCurves(), Tolerance());
    const auto consider = [&](uint32_t operand, const PolySegment& segment) {
        const SegmentPiece line{kNone, kNone, {0, segment.from}, {1, segment.to}};
        bool isNear = false;
        index.ForEachNear(line, [&](uint32_t i) { isNear = isNear || MayMeet(line, pieces_[i]); });
        if (isNear) lines.push_back({operand, segment, LineCore{segment.from, segment.to}});
    };
    for (uint32_t i = 0; i < operands_.size(); ++i) {
        const PolycurveView& view = operands_[i].view;
        if (operands_[i].kind == topology::Kind::Points) {
            for (uint32_t k = 0; k < view.points.size(); ++k) {
                consider(i, {.from = view.points[k], .to = view.points[k], .vertex = k});
            }
            continue;
        }
        for (const PolySegment& segment : Segments(view)) {
            if (segment.IsLine()) consider(i, segment);
        }
    }
    // Undoes the doubling exactly, since factors of two do not round. It has to come before the
    // chosen lines are added, as their strays were never doubled.
    for (uint32_t i = 0; i < pieces_.size(); ++i) pieces_[i].stray /= 2;
    for (DividedSegment& line : lines) AddWhole(std::move(line));
}

void CurveDivision::FindNearPieces() {
    PieceIndex index(pieces_, LeavesOfCurves(), Tolerance());
    for (uint32_t i = 0; i < pieces_.size(); ++i) {
        if (i % kStep == 0) WorkLimits::Current().Expect(static_cast<double>(near_.size()) / kPairsForVertex);
        if (i % kStep == 0) WorkLimits::Current().GoOn();
        if (!IsLeaf(i)) continue;
        const bool isOther = SegmentOf(pieces_[i]).IsLine();
        index.ForEachNear(pieces_[i], [&](uint32_t other) {
            // Two leaves of curves find each other twice, so the larger number alone is taken. A
            // line is not in the index and takes what it meets. So the second of a pair is always
            // a curve's leaf.
            if ((isOther || i < other) && MayMeet(pieces_[i], pieces_[other])) near_.push_back({i, other});
        });
    }
}

CurveDivision::CommonEnds CurveDivision::CommonEndsOf(const SegmentPiece& a, const SegmentPiece& b) const {
    CommonEnds common;
    for (const bool isStartOfA : {true, false}) {
        for (const bool isStartOfB : {true, false}) {
            // Until the breaks are known, the end of one segment near a mere cut in another is no
            // common end, so that MayMeet still reports the pair. Later, or within one segment, it
            // is enough to be within the tolerance.
            const bool areAlike = (isStartOfA ? a.isFirst : a.isLast) == (isStartOfB ? b.isFirst : b.isLast);
            if (!areAlike && !areBreaksKnown_ && a.segment != b.segment) continue;
            const WKSPoint &p = isStartOfA ? a.start.point : a.end.point, &q = isStartOfB ? b.start.point : b.end.point;
            if (Distance(p, q) <= Tolerance()) common.ends[common.count++] = {isStartOfA, isStartOfB};
        }
    }
    return common;
}

bool CurveDivision::MayMeet(const SegmentPiece& a, const SegmentPiece& b) const {
    const WKSPoint &a0 = a.start.point, &a1 = a.end.point, &b0 = b.start.point, &b1 = b.end.point;
    // A curve lies within its stray of its line, so lines farther apart than this rule out a
    // meeting.
    const double reach = a.stray + b.stray + Tolerance();
    if (!AreLinesWithin(reach, a0, a1, b0, b1)) return false;
    const CommonEnds common = CommonEndsOf(a, b);
    // Without a common end, being near is enough; with several, the way they leave one of them
    // does not settle it.
    if (common.count != 1) return true;
    const auto [isStartOfA, isStartOfB] = common.ends[0];
    const WKSPoint alongA = isStartOfA ? a1 - a0 : a0 - a1, alongB = isStartOfB ? b1 - b0 : b0 - b1;
    // Leaving each other at a right angle or more, they do not meet again.
    if (Dot(alongA, alongB) <= 0) return false;
    // Curves leave their lines at an angle of four times the stray by the length, and hardly more.
    constexpr double kTangent = 4.5;
    const double lengthA = Length(alongA), lengthB = Length(alongB);
    // The slack is how far a curve may turn from its line at the end. A stray of 0.02 on a length
    // of 1 gives 0.09. Against a straight line of length 2, a sine of 0.05 may hide a meeting; at
    // 0.1 the shorter one ends 0.1 away, which at a tolerance of 0.001 rules it out.
    const double sine = std::fabs(Cross(alongA, alongB)) / (lengthA * lengthB);
    const double slackA = kTangent * a.stray / lengthA, slackB = kTangent * b.stray / lengthB;
    if (!(sine > slackA + slackB)) return true;
    // The end of the shorter one must not come to lie on the other.
    return !(lengthA < lengthB ? lengthA * (sine - slackB) > Tolerance() : lengthB * (sine - slackA) > Tolerance());
}

}  // namespace ZEPH::operators
