#include "operators/topologybridge/CurveLines.h"

#include <algorithm>

#include "math/curves/SegmentIntersections.h"
#include "runtime/WorkLimits.h"
#include "topology/base/Buckets.h"
#include "topology/base/Raster.h"

namespace ZEPH::operators {

namespace {

using topology::Box;
using topology::kNone;

constexpr double kMostStray = 0.05;  // of a line's length; a circle has sixteen lines then

// Beyond the size of the Earth, curves are followed to a share of their own size. Else one that reaches out to 1e15 would
// become a billion lines.
constexpr double kLeastShare = 1e-9;

// How far the curve may be from the line between two of its positions.
double StrayOf(const LineCore&, const SegmentPosition&, const SegmentPosition&) { return 0; }
double StrayOf(const CircularArcCore& arc, const SegmentPosition& start, const SegmentPosition& end) {
    if (arc.form != CircularArcCore::Form::Arc) return 0;
    const double sine = std::sin(arc.sweep * (end.parameter - start.parameter) / 4);
    return 2 * arc.radius * sine * sine;
}
double StrayOf(const BezierCore& curve, const SegmentPosition& start, const SegmentPosition& end) {
    // The second derivative runs evenly from one end to the other, so that it is greatest at one of them.
    const WKSPoint first = curve.from - 2 * curve.fromControl + curve.toControl,
                   last = curve.fromControl - 2 * curve.toControl + curve.to;
    const auto bendAt = [&](double t) { return 6 * Length((1 - t) * first + t * last); };
    const double step = end.parameter - start.parameter;
    return std::max(bendAt(start.parameter), bendAt(end.parameter)) * step * step / 8;
}
double StrayOf(const EllipticArcCore& arc, const SegmentPosition& start, const SegmentPosition& end) {
    // A stretched circle: it is farthest in the middle.
    return Distance(arc.PointAt((start.parameter + end.parameter) / 2), Midpoint(start.point, end.point));
}

// A segment that is a curve, or a line or a point near to one.
struct Segment {
    uint32_t operand;
    PolySegment segment;
    AnySegment core;

    // Of its lines before there are breaks, and so the most that those between breaks may have.
    double stray = HUGE_VAL;

    bool IsLine() const { return segment.IsLine(); }
    bool IsEllipticArc() const { return core.index() == 3; }
};

// What lies between two positions on a segment, and the line that stands for it.
struct Piece {
    uint32_t segment;
    uint32_t bundle;          // see FindBundles; kNone for what may meet itself
    uint32_t halves = kNone;  // number of the first one; the second is the next
    SegmentPosition start, end;
    double stray = 0;                    // the curve is no farther from the line
    bool isFirst = true, isLast = true;  // begins or ends where its segment does, or at a break

    double Length() const { return Distance(start.point, end.point); }
};

// Finds the pieces near a line. Each comes once for each question.
class PieceIndex {
public:
    PieceIndex(std::span<const Piece> pieces, std::span<const uint32_t> indexed, double tolerance)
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
    void ForEachNear(const Piece& piece, Visit&& visit) {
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
    Box BoxOf(const Piece& piece) const {
        return Box::Round(piece.start.point, piece.end.point, piece.stray + tolerance_);
    }
    Box ExtentOf(std::span<const uint32_t> indexed) const {
        Box extent = Box::Empty();
        for (uint32_t i : indexed) extent.Add(BoxOf(pieces_[i]));
        return extent;
    }
    template <class Visit>
    void ForEachCell(const Piece& piece, Visit&& visit) const {
        raster_.ForEachCell(piece.start.point, piece.end.point, piece.stray + tolerance_, visit);
    }

    std::span<const Piece> pieces_;
    double tolerance_;
    Box extent_;
    topology::Raster raster_;
    topology::Buckets cells_;
    std::vector<uint32_t> askedBy_;
    uint32_t question_ = 0;
};

class CurveDivision {
public:
    CurveDivision(std::span<const TopologyOperand> operands, double tolerance, double mostDeviation)
        : operands_(operands), tolerances_{.xy = tolerance, .xyInForce = true}, mostDeviation_(mostDeviation) {
        AddCurves();
        if (segments_.empty()) return;
        Divide();
        AddLinesNearCurves();
        FindNearPieces();
        breaks_.resize(operands.size());
        FindBreaks();
    }

    CurveVertices TakeBreaks() {
        breaks_.resize(operands_.size());
        return std::move(breaks_);
    }

    CurveVertices Lines() {
        CurveVertices lines(operands_.size());
        if (segments_.empty()) return lines;
        if (std::ranges::any_of(breaks_, [](const auto& own) { return !own.empty(); })) {
            DivideAtBreaks();
            FindNearPieces();
        }
        for (const auto& [a, b] : near_) Separate(a, b);
        for (bool isDone = false; !isDone;) {
            isDone = true;
            for (const Twins& twins : twins_) isDone &= !Match(twins.a, twins.b, twins.areOpposed);
        }
        for (uint32_t root : roots_) AddEndsOf(root, lines);
        for (auto& own : lines) std::ranges::sort(own, {}, &CurveVertex::Position);
        return lines;
    }

private:
    struct Twins {
        uint32_t a, b;
        bool areOpposed;
    };

    double Tolerance() const { return tolerances_.xy; }
    const Segment& SegmentOf(const Piece& piece) const { return segments_[piece.segment]; }

    void AddCurves() {
        size_t curves = 0;
        for (const TopologyOperand& operand : operands_) curves += operand.view.curves.size();
        segments_.reserve(curves);
        pieces_.reserve(8 * curves);  // room that is not used costs nothing
        for (uint32_t i = 0; i < operands_.size(); ++i) {
            if (!operands_[i].view.HasCurves()) continue;
            for (const PolySegment& segment : Segments(operands_[i].view)) {
                if (segment.IsLine()) continue;
                AnySegment core = CoreOf(segment, tolerances_);
                if (!IsEmpty(core)) AddWhole({i, segment, std::move(core)});
            }
        }
    }

    void AddWhole(Segment&& segment) {
        segments_.push_back(std::move(segment));
        const PolySegment& given = segments_.back().segment;
        AddRoot(static_cast<uint32_t>(segments_.size() - 1), {0, given.from}, {1, given.to});
    }

    static double SizeOf(const Segment& segment) {
        return std::visit([](const auto& core) { return core.Size(); }, segment.core);
    }

    void AddRoot(uint32_t segment, const SegmentPosition& start, const SegmentPosition& end) {
        roots_.push_back(static_cast<uint32_t>(pieces_.size()));
        pieces_.push_back(PieceOf(segment, kNone, start, end));
    }

    // Until all are nearly straight.
    void Divide() {
        FindBundles();
        std::vector<uint32_t> rest = roots_;
        while (!rest.empty()) {
            const uint32_t piece = rest.back();
            const Segment& segment = SegmentOf(pieces_[piece]);
            const double most = std::min({kMostStray * pieces_[piece].Length(), segment.stray,
                                          std::max(mostDeviation_, kLeastShare * SizeOf(segment))});
            rest.pop_back();
            const bool isDivided = !IsLeaf(piece);
            if (isDivided || (pieces_[piece].stray > std::max(most, Tolerance() / 2) && Halve(piece))) {
                rest.push_back(pieces_[piece].halves);
                rest.push_back(pieces_[piece].halves + 1);
            }
        }
    }

    // Circular arcs between the same two points meet nowhere else. Halved in step with each other, their lines do not either,
    // however narrow the sliver between them is.
    void FindBundles() {
        struct Ends {
            WKSPoint first, last;
            uint32_t root;
        };
        std::vector<Ends> arcs;
        for (uint32_t root : roots_) {
            const auto* const arc = std::get_if<CircularArcCore>(&SegmentOf(pieces_[root]).core);
            if (!arc || arc->form != CircularArcCore::Form::Arc) continue;
            const WKSPoint &start = pieces_[root].start.point, &end = pieces_[root].end.point;
            arcs.push_back(IsForward(root) ? Ends{start, end, root} : Ends{end, start, root});
        }
        std::ranges::sort(arcs, [](const Ends& a, const Ends& b) {
            if (a.first != b.first) return LexicographicLess(a.first, b.first);
            return a.last != b.last ? LexicographicLess(a.last, b.last) : a.root < b.root;
        });
        for (size_t i = 0; i < arcs.size(); ++i) {
            Piece& piece = pieces_[arcs[i].root];
            piece.bundle = arcs[i].root;
            if (i == 0 || arcs[i - 1].first != arcs[i].first || arcs[i - 1].last != arcs[i].last) continue;
            const uint32_t before = arcs[i - 1].root;
            const bool areApart = Distance(MiddleOf(pieces_[before]).point, MiddleOf(piece).point) > Tolerance();
            if (areApart && arcs[i].first == arcs[i].last) continue;  // circles may cross at another point
            piece.bundle = pieces_[before].bundle;
            twins_.push_back({before, arcs[i].root, IsForward(before) != IsForward(arcs[i].root)});
            // A single line would be that of the other one, too.
            if (areApart && IsLeaf(before)) Halve(before);
        }
    }

    // From the lower of its ends to the higher one, or round counter-clockwise.
    bool IsForward(uint32_t arc) const {
        const WKSPoint &start = pieces_[arc].start.point, &end = pieces_[arc].end.point;
        return start == end ? std::get<CircularArcCore>(SegmentOf(pieces_[arc]).core).IsCounterClockwise()
                            : LexicographicLess(start, end);
    }

    Piece PieceOf(uint32_t segment, uint32_t bundle, const SegmentPosition& start, const SegmentPosition& end) const {
        const double stray =
            std::visit([&](const auto& core) { return StrayOf(core, start, end); }, segments_[segment].core);
        return {segment, bundle, kNone, start, end, stray};
    }

    SegmentPosition MiddleOf(const Piece& piece) const {
        const double parameter = (piece.start.parameter + piece.end.parameter) / 2;
        return {parameter,
                std::visit([&](const auto& core) { return core.PointAt(parameter); }, SegmentOf(piece).core)};
    }

    bool Halve(uint32_t number) {
        const Piece piece = pieces_[number];
        const SegmentPosition middle = MiddleOf(piece);
        if (middle.point == piece.start.point || middle.point == piece.end.point) return false;
        WorkLimits& limits = WorkLimits::Current();
        if (pieces_.size() % 4096 == 0) limits.GoOn();
        if (pieces_.size() / 2 >= limits.mostVertices) throw topology::kTooManyNodes;
        pieces_[number].halves = static_cast<uint32_t>(pieces_.size());
        pieces_.push_back(PieceOf(piece.segment, piece.bundle, piece.start, middle));
        pieces_.back().isFirst = piece.isFirst;
        pieces_.back().isLast = false;
        pieces_.push_back(PieceOf(piece.segment, piece.bundle, middle, piece.end));
        pieces_.back().isFirst = false;
        pieces_.back().isLast = piece.isLast;
        return true;
    }

    bool IsLeaf(uint32_t piece) const { return pieces_[piece].halves == kNone; }

    std::vector<uint32_t> LeavesOfCurves() const {
        std::vector<uint32_t> leaves;
        for (uint32_t i = 0; i < pieces_.size(); ++i) {
            if (IsLeaf(i) && !SegmentOf(pieces_[i]).IsLine()) leaves.push_back(i);
        }
        return leaves;
    }

    void AddLinesNearCurves() {
        for (const Piece& piece : pieces_) {
            if (piece.halves != kNone) continue;
            double& stray = segments_[piece.segment].stray;
            stray = stray == HUGE_VAL ? piece.stray : std::max(stray, piece.stray);
        }
        // Breaks may shift the lines along their curves, so that what is near to any part of one counts.
        for (Piece& piece : pieces_) piece.stray *= 2;
        std::vector<Segment> lines;
        PieceIndex index(pieces_, LeavesOfCurves(), Tolerance());
        const auto consider = [&](uint32_t operand, const PolySegment& segment) {
            const Piece line{kNone, kNone, kNone, {0, segment.from}, {1, segment.to}};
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
        for (Piece& piece : pieces_) piece.stray /= 2;
        for (Segment& line : lines) AddWhole(std::move(line));
    }

    void FindNearPieces() {
        near_.clear();
        const std::vector<uint32_t> curves = LeavesOfCurves();
        PieceIndex index(pieces_, curves, Tolerance());
        for (uint32_t i = 0; i < pieces_.size(); ++i) {
            if (!IsLeaf(i)) continue;
            const bool isLine = SegmentOf(pieces_[i]).IsLine();
            index.ForEachNear(pieces_[i], [&](uint32_t other) {
                if ((isLine || i < other) && MayMeet(pieces_[i], pieces_[other])) near_.push_back({i, other});
            });
        }
    }

    // Whether what two pieces stand for may come within the tolerance of each other, elsewhere than at a common end.
    bool MayMeet(const Piece& a, const Piece& b) const {
        if (a.bundle == b.bundle && a.bundle != kNone) return false;
        const WKSPoint &a0 = a.start.point, &a1 = a.end.point, &b0 = b.start.point, &b1 = b.end.point;
        const double reach = a.stray + b.stray + Tolerance();
        if (!AreWithin(reach, a0, a1, b0, b1)) return false;
        // What ends on the middle of a segment needs a break there.
        const auto isCommon = [&](const WKSPoint& p, bool isEnd, const WKSPoint& q, bool isOtherEnd) {
            return (isEnd && isOtherEnd) || a.segment == b.segment ? Distance(p, q) <= Tolerance() : false;
        };
        const bool starts = isCommon(a0, a.isFirst, b0, b.isFirst), ends = isCommon(a1, a.isLast, b1, b.isLast),
                   startAtEnd = isCommon(a0, a.isFirst, b1, b.isLast),
                   endAtStart = isCommon(a1, a.isLast, b0, b.isFirst);
        if (starts + ends + startAtEnd + endAtStart != 1) return true;
        const bool isStartOfA = starts || startAtEnd, isStartOfB = starts || endAtStart;
        const WKSPoint alongA = isStartOfA ? a1 - a0 : a0 - a1, alongB = isStartOfB ? b1 - b0 : b0 - b1;
        if (Dot(alongA, alongB) <= 0) return false;
        // Curves leave their lines at an angle of four times the stray by the length, and hardly more.
        constexpr double kTangent = 4.5;
        const double lengthA = Length(alongA), lengthB = Length(alongB);
        const double sine = std::fabs(Cross(alongA, alongB)) / (lengthA * lengthB);
        const double slackA = kTangent * a.stray / lengthA, slackB = kTangent * b.stray / lengthB;
        if (!(sine > slackA + slackB)) return true;
        // The end of the shorter one must not come to lie on the other.
        return !(lengthA < lengthB ? lengthA * (sine - slackB) > Tolerance() : lengthB * (sine - slackA) > Tolerance());
    }

    static bool AreWithin(double reach, WKSPoint a0, WKSPoint a1, WKSPoint b0, WKSPoint b1) {
        const auto isNear = [&](WKSPoint p, WKSPoint from, WKSPoint to) {
            const WKSPoint along = to - from;
            const double length2 = SquaredLength(along);
            const double ratio = length2 > 0 ? std::clamp(Dot(p - from, along) / length2, 0.0, 1.0) : 0;
            return SquaredDistance(p, from + ratio * along) <= reach * reach;
        };
        if (isNear(a0, b0, b1) || isNear(a1, b0, b1) || isNear(b0, a0, a1) || isNear(b1, a0, a1)) return true;
        const WKSPoint a = a1 - a0, b = b1 - b0;
        return Cross(a, b0 - a0) * Cross(a, b1 - a0) < 0 && Cross(b, a0 - b0) * Cross(b, a1 - b0) < 0;
    }

    void FindBreaks() {
        std::vector<std::pair<uint32_t, uint32_t>> pairs;
        for (const auto& [a, b] : near_) pairs.push_back(std::minmax(pieces_[a].segment, pieces_[b].segment));
        std::ranges::sort(pairs);
        pairs.erase(std::unique(pairs.begin(), pairs.end()), pairs.end());
        for (const auto& [i, k] : pairs) {
            const Segment &a = segments_[i], &b = segments_[k];
            if (i == k || a.IsEllipticArc() || b.IsEllipticArc()) continue;
            const SegmentIntersections intersections =
                IntersectAny(a.core, ExtendNowhere, b.core, ExtendNowhere, tolerances_);
            for (const SegmentIntersection& intersection : intersections.Found()) {
                Break(a, intersection.parameterA, intersection.point);
                Break(b, intersection.parameterB, intersection.point);
            }
        }
        for (std::vector<CurveVertex>& own : breaks_) Thin(own);
    }

    void Break(const Segment& curve, double parameter, const WKSPoint& point) {
        const auto isNear = [&](const WKSPoint& end) { return Distance(end, point) <= Tolerance(); };
        if (!(parameter > 0 && parameter < 1) || isNear(curve.segment.from) || isNear(curve.segment.to)) return;
        breaks_[curve.operand].push_back({curve.segment.vertex, parameter, point, true});
    }

    void Thin(std::vector<CurveVertex>& breaks) const {
        std::ranges::sort(breaks, {}, &CurveVertex::Position);
        size_t kept = 0;
        for (const CurveVertex& next : breaks) {
            const bool repeats = kept && breaks[kept - 1].segment == next.segment &&
                                 Distance(breaks[kept - 1].point, next.point) <= Tolerance();
            if (!repeats) breaks[kept++] = next;
        }
        breaks.resize(kept);
    }

    void DivideAtBreaks() {
        pieces_.clear();
        roots_.clear();
        twins_.clear();
        for (uint32_t i = 0; i < segments_.size(); ++i) {
            const PolySegment& segment = segments_[i].segment;
            SegmentPosition start{0, segment.from};
            for (const CurveVertex& at :
                 std::ranges::equal_range(breaks_[segments_[i].operand], segment.vertex, {}, &CurveVertex::segment)) {
                const SegmentPosition end{at.parameter, at.point};
                AddRoot(i, start, end);
                start = end;
            }
            AddRoot(i, start, {1, segment.to});
        }
        Divide();
    }

    // Halves pieces until they may not meet, or follow their curves within half the tolerance.
    void Separate(uint32_t a, uint32_t b) {
        const bool areClose = std::max(pieces_[a].stray, pieces_[b].stray) <= Tolerance() / 2;
        if (areClose || !MayMeet(pieces_[a], pieces_[b])) return;
        if (AreTwins(a, b)) return;
        const bool dividesA = !IsLeaf(a) || (IsLeaf(b) && pieces_[a].stray >= pieces_[b].stray);
        const uint32_t divided = dividesA ? a : b, other = dividesA ? b : a;
        if (IsLeaf(divided) && !Halve(divided)) return;
        const uint32_t halves = pieces_[divided].halves;
        Separate(halves, other);
        Separate(halves + 1, other);
    }

    // Pieces that coincide need no finer lines, but the same ones.
    bool AreTwins(uint32_t a, uint32_t b) {
        const Piece &first = pieces_[a], &second = pieces_[b];
        const auto areOne = [&](const SegmentPosition& p, const SegmentPosition& q) {
            return Distance(p.point, q.point) <= Tolerance();
        };
        const bool areAligned = areOne(first.start, second.start) && areOne(first.end, second.end);
        const bool areOpposed = areOne(first.start, second.end) && areOne(first.end, second.start);
        if (!(areAligned || areOpposed) || !areOne(MiddleOf(first), MiddleOf(second))) return false;
        twins_.push_back({a, b, !areAligned});
        return true;
    }

    // Whether that took a new division.
    bool Match(uint32_t a, uint32_t b, bool areOpposed) {
        if (IsLeaf(a) && IsLeaf(b)) return false;
        const bool isNew = (IsLeaf(a) && Halve(a)) | (IsLeaf(b) && Halve(b));
        if (IsLeaf(a) || IsLeaf(b)) return false;
        const uint32_t first = pieces_[a].halves, second = pieces_[b].halves;
        return Match(first, second + areOpposed, areOpposed) | Match(first + 1, second + !areOpposed, areOpposed) |
               isNew;
    }

    void AddEndsOf(uint32_t root, CurveVertices& lines) const {
        const Segment& segment = SegmentOf(pieces_[root]);
        std::vector<CurveVertex>& own = lines[segment.operand];
        std::vector<uint32_t> rest{root};
        while (!rest.empty()) {
            const Piece& piece = pieces_[rest.back()];
            rest.pop_back();
            if (piece.halves != kNone) {
                rest.push_back(piece.halves + 1);
                rest.push_back(piece.halves);
            } else if (piece.end.parameter < 1) {
                own.push_back({segment.segment.vertex, piece.end.parameter, piece.end.point, rest.empty()});
            }
        }
    }

    std::span<const TopologyOperand> operands_;
    const Tolerances tolerances_;
    const double mostDeviation_;
    std::vector<Segment> segments_;
    std::vector<Piece> pieces_;
    std::vector<uint32_t> roots_;                      // from one break to the next
    std::vector<std::pair<uint32_t, uint32_t>> near_;  // pieces that may meet
    std::vector<Twins> twins_;
    CurveVertices breaks_;
};

}  // namespace

CurveVertices FindCurveBreaks(std::span<const TopologyOperand> operands, double tolerance) {
    return CurveDivision(operands, tolerance, HUGE_VAL).TakeBreaks();
}

CurveVertices DivideCurves(std::span<const TopologyOperand> operands, double tolerance, double mostDeviation) {
    return CurveDivision(operands, tolerance, mostDeviation).Lines();
}

}  // namespace ZEPH::operators
