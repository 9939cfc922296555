#include "operators/topologybridge/CurveLines.h"

#include <algorithm>

#include "math/curves/SegmentIntersections.h"
#include "runtime/WorkLimits.h"
#include "topology/arrangement/UnionFind.h"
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

constexpr double kClear = 2.5;           // tolerances between lines that are not to become one
constexpr double kMostOfStretch = 0.95;  // may be cut off at its tips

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

// Where segments leave a point side by side, they are first cut at one distance from it that is far enough for the cuts
// to lie clear of each other. No line ends nearer to the tip, where it would lie on its neighbours.
struct Tip {
    enum Role : uint8_t { Inner, Outer, Uncut };  // from the tip to the cut, from there on, or a straight line

    uint32_t number = kNone;
    Role role = Inner;

    bool Separates(const Tip& other) const {
        if (number == kNone || number != other.number) return false;
        return role == Inner ? true : other.role == Inner && role == Outer;
    }
};

// What lies between two positions on a segment, and the line that stands for it.
struct Piece {
    uint32_t segment;
    uint32_t bundle;          // see FindBundles; kNone for what may meet itself
    uint32_t halves = kNone;  // number of the first one; the second is the next
    SegmentPosition start, end;
    double stray = 0;                    // the curve is no farther from the line
    bool isFirst = true, isLast = true;  // begins or ends where its segment does, or at a break
    uint32_t root = 0;                   // number of the stretch between two breaks
    Tip tipAtStart = {}, tipAtEnd = {};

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
        FindBundles();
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

    CurveLines Lines() {
        CurveVertices lines(operands_.size());
        if (segments_.empty()) return {std::move(lines)};
        if (std::ranges::any_of(breaks_, [](const auto& own) { return !own.empty(); })) {
            DivideAtBreaks();
            FindNearPieces();
        }
        CutAtTips();
        for (const auto& [a, b] : near_) Separate(a, b);
        for (bool isDone = false; !isDone;) {
            isDone = true;
            for (const Twins& twins : twins_) isDone &= !Match(twins.a, twins.b, twins.areOpposed);
        }
        for (uint32_t root : roots_) {
            if (!IsReplaced(root)) AddEndsOf(root, lines);
        }
        for (auto& own : lines) std::ranges::sort(own, {}, &CurveVertex::Position);
        return {std::move(lines), haveSlivers_};
    }

private:
    struct Twins {
        uint32_t a, b;
        bool areOpposed;
    };
    struct TipCuts {  // of a stretch between two breaks
        struct {
            uint32_t tip = kNone;
            double distance = 0;
        } atStart, atEnd;
    };

    double Tolerance() const { return tolerances_.xy; }
    const Segment& SegmentOf(const Piece& piece) const { return segments_[piece.segment]; }

    void AddCurves() {
        size_t curves = 0;
        for (const TopologyOperand& operand : operands_) curves += operand.view.curves.size();
        segments_.reserve(curves);
        // Room that is not used costs nothing, and moving to a larger one does.
        constexpr size_t kPiecesOfMost = 8, kPiecesOfFew = 64, kFew = 1000;
        pieces_.reserve(kPiecesOfMost * curves + kPiecesOfFew * std::min(curves, kFew));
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

    Piece& AddRoot(uint32_t segment, const SegmentPosition& start, const SegmentPosition& end) {
        roots_.push_back(static_cast<uint32_t>(pieces_.size()));
        pieces_.push_back(PieceOf(segment, kNone, start, end));
        pieces_.back().root = static_cast<uint32_t>(roots_.size() - 1);
        return pieces_.back();
    }

    // Until all are nearly straight.
    void Divide(size_t firstRoot = 0) {
        std::vector<uint32_t> rest(roots_.begin() + static_cast<ptrdiff_t>(firstRoot), roots_.end());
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
            const double gap = Distance(MiddleOf(pieces_[before]).point, MiddleOf(piece).point);
            const bool areApart = gap > Tolerance();
            if (areApart && arcs[i].first == arcs[i].last) continue;  // circles may cross at another point
            if (gap > 2 * kClear * Tolerance()) continue;             // there is room for the tips of the sliver
            piece.bundle = pieces_[before].bundle;
            twins_.push_back({before, arcs[i].root, IsForward(before) != IsForward(arcs[i].root)});
            // A single line would be that of the other one, too.
            haveSlivers_ |= areApart;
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

    SegmentPosition PositionOn(uint32_t segment, double parameter) const {
        return {parameter,
                std::visit([&](const auto& core) { return core.PointAt(parameter); }, segments_[segment].core)};
    }
    SegmentPosition MiddleOf(const Piece& piece) const {
        return PositionOn(piece.segment, (piece.start.parameter + piece.end.parameter) / 2);
    }

    bool Halve(uint32_t number) {
        const Piece piece = pieces_[number];
        const SegmentPosition middle = MiddleOf(piece);
        if (middle.point == piece.start.point || middle.point == piece.end.point) return false;
        WorkLimits& limits = WorkLimits::Current();
        if (pieces_.size() % 4096 == 0) limits.GoOn();
        if (pieces_.size() / 2 >= limits.mostVertices) throw topology::kTooManyNodes;
        pieces_[number].halves = static_cast<uint32_t>(pieces_.size());
        for (const bool isSecond : {false, true}) {
            Piece half =
                PieceOf(piece.segment, piece.bundle, isSecond ? middle : piece.start, isSecond ? piece.end : middle);
            half.root = piece.root;
            half.isFirst = piece.isFirst && !isSecond;
            half.isLast = piece.isLast && isSecond;
            (isSecond ? half.tipAtEnd : half.tipAtStart) = isSecond ? piece.tipAtEnd : piece.tipAtStart;
            pieces_.push_back(half);
        }
        return true;
    }

    bool IsLeaf(uint32_t piece) const { return pieces_[piece].halves == kNone; }

    std::vector<uint32_t> LeavesOfCurves(uint32_t firstPiece = 0) const {
        std::vector<uint32_t> leaves;
        for (uint32_t i = firstPiece; i < pieces_.size(); ++i) {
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

    // Pairs in which there is a new piece of a curve.
    void FindNearPieces(uint32_t firstNew = 0) {
        const std::vector<uint32_t> curves = LeavesOfCurves(firstNew);
        PieceIndex index(pieces_, curves, Tolerance());
        for (uint32_t i = 0; i < pieces_.size(); ++i) {
            if (!IsLeaf(i) || IsReplaced(i)) continue;
            const bool isOther = i < firstNew || SegmentOf(pieces_[i]).IsLine();
            index.ForEachNear(pieces_[i], [&](uint32_t other) {
                if ((isOther || i < other) && MayMeet(pieces_[i], pieces_[other])) near_.push_back({i, other});
            });
        }
    }

    struct CommonEnd {
        bool isStartOfA, isStartOfB;
    };
    struct CommonEnds {
        int count = 0;
        CommonEnd ends[4];
    };
    // What ends on the middle of a segment needs a break there first.
    CommonEnds CommonEndsOf(const Piece& a, const Piece& b) const {
        CommonEnds common;
        for (const bool isStartOfA : {true, false}) {
            for (const bool isStartOfB : {true, false}) {
                const bool areVertices = (isStartOfA ? a.isFirst : a.isLast) && (isStartOfB ? b.isFirst : b.isLast);
                if (!areVertices && a.segment != b.segment) continue;
                const WKSPoint &p = isStartOfA ? a.start.point : a.end.point,
                               &q = isStartOfB ? b.start.point : b.end.point;
                if (Distance(p, q) <= Tolerance()) common.ends[common.count++] = {isStartOfA, isStartOfB};
            }
        }
        return common;
    }

    // Whether what two pieces stand for may come within the tolerance of each other, elsewhere than at a common end.
    bool MayMeet(const Piece& a, const Piece& b) const {
        if (a.bundle == b.bundle && a.bundle != kNone) return false;
        for (const Tip& tip : {a.tipAtStart, a.tipAtEnd}) {
            if (tip.Separates(b.tipAtStart) || tip.Separates(b.tipAtEnd)) return false;
        }
        const WKSPoint &a0 = a.start.point, &a1 = a.end.point, &b0 = b.start.point, &b1 = b.end.point;
        const double reach = a.stray + b.stray + Tolerance();
        if (!AreWithin(reach, a0, a1, b0, b1)) return false;
        const CommonEnds common = CommonEndsOf(a, b);
        if (common.count != 1) return true;
        const auto [isStartOfA, isStartOfB] = common.ends[0];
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
        near_.clear();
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
        FindBundles();
        Divide();
    }

    // Stretches that leave a tip are replaced by their parts.
    void CutAtTips() {
        const std::vector<TipCuts> cuts = FindTips();
        if (cuts.empty()) return;
        haveSlivers_ = true;
        const auto firstNew = static_cast<uint32_t>(pieces_.size());
        const size_t firstRoot = roots_.size();
        struct Parts {
            size_t first = 0, count = 0;
        };
        std::vector<Parts> parts(cuts.size());
        isReplaced_.assign(cuts.size(), false);
        for (uint32_t stretch = 0; stretch < cuts.size(); ++stretch) {
            const TipCuts& own = cuts[stretch];
            if (own.atStart.tip == kNone && own.atEnd.tip == kNone) continue;
            Piece& whole = pieces_[roots_[stretch]];
            if (SegmentOf(whole).IsLine()) {
                whole.tipAtStart = {own.atStart.tip, Tip::Uncut};
                whole.tipAtEnd = {own.atEnd.tip, Tip::Uncut};
                continue;
            }
            const uint32_t bundle = whole.bundle;
            parts[stretch].first = roots_.size();
            AddParts(Piece(whole), own);
            parts[stretch].count = roots_.size() - parts[stretch].first;
            for (size_t i = parts[stretch].first; i < roots_.size(); ++i) pieces_[roots_[i]].bundle = bundle;
            isReplaced_[stretch] = true;
        }
        std::vector<Twins> twins;
        for (const auto& [a, b, areOpposed] : twins_) {
            const uint32_t first = pieces_[a].root, second = pieces_[b].root;
            if (!isReplaced_[first] && !isReplaced_[second]) twins.push_back({a, b, areOpposed});
            const size_t count = parts[first].count;
            for (size_t i = 0; i < count && count == parts[second].count; ++i) {
                twins.push_back({roots_[parts[first].first + i],
                                 roots_[parts[second].first + (areOpposed ? count - 1 - i : i)], areOpposed});
            }
        }
        twins_ = std::move(twins);
        MatchAtTips(firstRoot);
        Divide(firstRoot);
        std::erase_if(near_, [&](const auto& pair) { return IsReplaced(pair.first) || IsReplaced(pair.second); });
        FindNearPieces(firstNew);
    }

    bool IsReplaced(uint32_t piece) const {
        const uint32_t root = pieces_[piece].root;
        return root < isReplaced_.size() && isReplaced_[root];
    }

    // What leaves one tip is halved in step.
    void MatchAtTips(size_t firstRoot) {
        struct End {
            uint32_t tip, root;
            bool isStart;
        };
        std::vector<End> ends;
        for (size_t i = firstRoot; i < roots_.size(); ++i) {
            const uint32_t root = roots_[i];
            const Piece& piece = pieces_[root];
            for (const bool isStart : {true, false}) {
                const Tip& tip = isStart ? piece.tipAtStart : piece.tipAtEnd;
                if (tip.number != kNone && tip.role == Tip::Inner) ends.push_back({tip.number, root, isStart});
            }
        }
        std::ranges::sort(ends, {}, [](const End& end) { return std::pair(end.tip, end.root); });
        for (size_t i = 1; i < ends.size(); ++i) {
            const End &a = ends[i - 1], &b = ends[i];
            if (a.tip == b.tip && a.root != b.root) twins_.push_back({a.root, b.root, a.isStart != b.isStart});
        }
    }

    // A stretch between two breaks, cut where it leaves a tip.
    void AddParts(const Piece& whole, const TipCuts& cuts) {
        const uint32_t segment = whole.segment;
        SegmentPosition start = whole.start;
        const SegmentPosition end = whole.end;
        const double first = ParameterOfCut(segment, cuts.atStart.distance, start, end),
                     last = ParameterOfCut(segment, cuts.atEnd.distance, start, end);
        const double length = end.parameter - start.parameter;
        const bool cutsStart = first > 0 && first<kMostOfStretch * length, cutsEnd = last> 0 &&
                               last < kMostOfStretch * length && first + last < kMostOfStretch * length;
        Tip before{cuts.atStart.tip, Tip::Inner}, after{cuts.atEnd.tip, Tip::Inner};
        if (cutsStart) {
            const SegmentPosition cut = PositionOn(segment, start.parameter + first);
            Piece& inner = AddRoot(segment, start, cut);
            inner.tipAtStart = before;
            inner.isLast = false;
            before.role = Tip::Outer;
            start = cut;
        }
        const SegmentPosition cut = cutsEnd ? PositionOn(segment, end.parameter - last) : end;
        if (cutsEnd) after.role = Tip::Outer;
        Piece& outer = AddRoot(segment, start, cut);
        outer.isFirst = !cutsStart;
        outer.isLast = !cutsEnd;
        outer.tipAtStart = before;
        outer.tipAtEnd = after;
        if (!cutsEnd) return;
        Piece& inner = AddRoot(segment, cut, end);
        inner.tipAtEnd = {after.number, Tip::Inner};
        inner.isFirst = false;
    }

    // How far it is along an arc to a distance from one of its ends.
    double ParameterOfCut(uint32_t segment, double distance, const SegmentPosition& start,
                          const SegmentPosition& end) const {
        const auto* const arc = std::get_if<CircularArcCore>(&segments_[segment].core);
        if (!arc || distance == 0) return 0;
        return std::min(2 * std::asin(distance / (2 * arc->radius)) / std::fabs(arc->sweep),
                        end.parameter - start.parameter);
    }

    // By stretch; none without any. Only lines and circular arcs have them.
    std::vector<TipCuts> FindTips() const {
        struct Pair {
            uint32_t a, b;  // twice the number of a stretch, and one more for its end
            double distance;
        };
        std::vector<Pair> pairs;
        for (const auto& [i, k] : near_) {
            const Piece &a = pieces_[i], &b = pieces_[k];
            if (a.segment == b.segment) continue;
            const CommonEnds common = CommonEndsOf(a, b);
            for (const auto& [isStartOfA, isStartOfB] : std::span(common.ends).first(common.count)) {
                const double distance = ClearDistance(Leaving(a, isStartOfA), Leaving(b, isStartOfB));
                if (distance > 0) pairs.push_back({2 * a.root + !isStartOfA, 2 * b.root + !isStartOfB, distance});
            }
        }
        if (pairs.empty()) return {};
        topology::UnionFind ends;
        ends.Reset(static_cast<uint32_t>(2 * roots_.size()));
        for (const Pair& pair : pairs) ends.Join(pair.a, pair.b);
        for (const auto& [a, b, areOpposed] : twins_) {
            const uint32_t first = 2 * pieces_[a].root, second = 2 * pieces_[b].root;
            ends.Join(first, second + areOpposed);
            ends.Join(first + 1, second + !areOpposed);
        }
        // The shortest of them says where all have an end.
        std::vector<double> distances(2 * roots_.size()), shortest(2 * roots_.size(), HUGE_VAL);
        for (const Pair& pair : pairs) {
            const uint32_t tip = ends.Of(pair.a);
            distances[tip] = std::max(distances[tip], pair.distance);
            for (const uint32_t end : {pair.a, pair.b}) {
                shortest[tip] = std::min(shortest[tip], pieces_[roots_[end / 2]].Length());
            }
        }
        std::vector<TipCuts> cuts(roots_.size());
        for (uint32_t end = 0; end < distances.size(); ++end) {
            const uint32_t tip = ends.Of(end);
            const double distance = std::min(distances[tip], shortest[tip]);
            if (distance > 0) (end % 2 ? cuts[end / 2].atEnd : cuts[end / 2].atStart) = {tip, distance};
        }
        return cuts;
    }

    // How a segment leaves one of its ends.
    struct Way {
        WKSPoint direction{0, 0};
        double curvature = 0;  // to the left
        double length = 0;
    };
    Way Leaving(const Piece& piece, bool fromStart) const {
        const Piece& stretch = pieces_[roots_[piece.root]];
        const double parameter = fromStart ? stretch.start.parameter : stretch.end.parameter, sign = fromStart ? 1 : -1;
        if (const auto* const line = std::get_if<LineCore>(&SegmentOf(piece).core)) {
            return {sign * line->DirectionAt(parameter), 0, stretch.Length()};
        }
        const auto* const arc = std::get_if<CircularArcCore>(&SegmentOf(piece).core);
        if (!arc || arc->form != CircularArcCore::Form::Arc) return {};
        return {sign * arc->DirectionAt(parameter), sign * arc->CurvatureAt(parameter), stretch.Length()};
    }

    // From a common point on, how far it is to where two segments are clear of each other. 0 if they never are.
    double ClearDistance(const Way& a, const Way& b) const {
        const double angle = std::atan2(Cross(a.direction, b.direction), Dot(a.direction, b.direction));
        const double most = std::min(a.length, b.length);
        const auto gapAt = [&](double distance) {
            const double turn = angle + std::asin(b.curvature * distance / 2) - std::asin(a.curvature * distance / 2);
            return 2 * distance * std::fabs(std::sin(turn / 2));
        };
        for (double distance = 2 * kClear * Tolerance(); distance < most; distance *= 1.25) {
            if (gapAt(distance) >= kClear * Tolerance()) return distance;
        }
        return gapAt(most) > Tolerance() ? most : 0;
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
                own.push_back({segment.segment.vertex, piece.end.parameter, piece.end.point, piece.isLast});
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
    std::vector<bool> isReplaced_;  // by root: its parts have taken its place
    bool haveSlivers_ = false;
    CurveVertices breaks_;
};

}  // namespace

CurveVertices FindCurveBreaks(std::span<const TopologyOperand> operands, double tolerance) {
    return CurveDivision(operands, tolerance, HUGE_VAL).TakeBreaks();
}

CurveLines DivideCurves(std::span<const TopologyOperand> operands, double tolerance, double mostDeviation) {
    return CurveDivision(operands, tolerance, mostDeviation).Lines();
}

}  // namespace ZEPH::operators
