/*
 * Finds where curves cross or touch their neighbours, and replaces them with lines that do not run
 * into each other. The constructor divides the segments, pairs the pieces that come near one
 * another and intersects their segments, which gives the breaks. Lines then starts again from the
 * stretches between breaks, halves near pieces until they are separate or fine enough, gives
 * coinciding pieces the same divisions and gathers the ends of the leaves. Pieces are known by
 * their numbers in pieces_, so roots_ and near_ have to be filled again whenever the pieces are
 * cleared.
 */
#include "operators/topologybridge/CurveLines.h"

#include <algorithm>

#include "math/curves/SegmentIntersections.h"
#include "operators/topologybridge/CurveDivision.h"
#include "runtime/WorkLimits.h"

namespace ZEPH::operators {

using topology::kNone;

CurveDivision::CurveDivision(std::span<const TopologyOperand> operands, double tolerance, double mostDeviation)
    : operands_(operands), tolerances_{.xy = tolerance, .xyInForce = true}, mostDeviation_(mostDeviation) {
    AddCurves();
    if (segments_.empty()) return;
    Divide();
    AddLinesNearCurves();
    FindNearPieces();
    breaks_.resize(operands.size());
    FindBreaks();
}

CurveVertices CurveDivision::TakeBreaks() {
    // Without curves the constructor returns before it sizes the list, and the result still has
    // one entry for each operand.
    breaks_.resize(operands_.size());
    return std::move(breaks_);
}

CurveVertices CurveDivision::Lines() {
    CurveVertices lines(operands_.size());
    if (segments_.empty()) return lines;
    // Without breaks, the stretches and near pairs from the constructor still hold.
    if (std::ranges::any_of(breaks_, [](const auto& own) { return !own.empty(); })) {
        DivideAtBreaks();
        FindNearPieces();
    }
    for (const auto& [a, b] : near_) Separate(a, b);
    // Twins may share a piece with another pair, so a division in one pair can undo a match made
    // before it. The rounds go on until one brings nothing new. Separate fills twins_, so it has
    // to be through with the near pairs first.
    for (bool isDone = false; !isDone;) {
        isDone = true;
        for (const Twins& twins : twins_) isDone &= !Match(twins.a, twins.b, twins.areOpposed);
    }
    for (uint32_t root : roots_) AddEndsOf(root, lines);
    for (auto& own : lines) std::ranges::sort(own, {}, &CurveVertex::Position);
    return lines;
}

void CurveDivision::FindBreaks() {
    std::vector<std::pair<uint32_t, uint32_t>> pairs;
    // Many near pieces belong to the same two segments. With the lower number first, sorting
    // brings these repeats together and the segments are intersected once.
    for (const auto& [a, b] : near_) pairs.push_back(std::minmax(pieces_[a].segment, pieces_[b].segment));
    std::ranges::sort(pairs);
    pairs.erase(std::unique(pairs.begin(), pairs.end()), pairs.end());
    size_t done = 0, found = 0;
    for (const auto& [i, k] : pairs) {
        if (++done % kStep == 0) WorkLimits::Current().Add(static_cast<double>(std::exchange(found, 0)));
        const DividedSegment &a = segments_[i], &b = segments_[k];
        if (i == k || a.IsEllipticArc() || b.IsEllipticArc()) continue;
        const SegmentIntersections intersections =
            IntersectAny(a.core, ExtendNowhere, b.core, ExtendNowhere, tolerances_);
        found += intersections.Found().size();
        for (const SegmentIntersection& intersection : intersections.Found()) {
            Break(a, intersection.parameterA, intersection.point);
            Break(b, intersection.parameterB, intersection.point);
        }
    }
    for (std::vector<CurveVertex>& own : breaks_) Thin(own);
}

void CurveDivision::Break(const DividedSegment& curve, double parameter, const WKSPoint& point) {
    const auto isNear = [&](const WKSPoint& end) { return Distance(end, point) <= Tolerance(); };
    // Written as a negation, the test also turns away a parameter that is not a number. A point
    // within the tolerance of an end counts as that end and needs no break.
    if (!(parameter > 0 && parameter < 1) || isNear(curve.segment.from) || isNear(curve.segment.to)) return;
    breaks_[curve.operand].push_back({curve.segment.vertex, parameter, point, true});
}

void CurveDivision::Thin(std::vector<CurveVertex>& breaks) const {
    std::ranges::sort(breaks, {}, &CurveVertex::Position);
    size_t kept = 0;
    for (const CurveVertex& next : breaks) {
        // Compared with the last break kept, not the last one seen, so that a row of close breaks
        // does not shrink to one: with tolerance 1 and breaks at distances 0, 0.8 and 1.6, the
        // second goes and the third stays.
        const bool repeats = kept && breaks[kept - 1].segment == next.segment &&
                             Distance(breaks[kept - 1].point, next.point) <= Tolerance();
        if (!repeats) breaks[kept++] = next;
    }
    breaks.resize(kept);
}

// Breaks at 0.25 and 0.6 make three roots, 0 to 0.25, 0.25 to 0.6 and 0.6 to 1; a segment without
// breaks makes one. Neighbouring roots share the very point of the break.
void CurveDivision::DivideAtBreaks() {
    pieces_.Clear();
    roots_.clear();
    near_.clear();
    for (uint32_t i = 0; i < segments_.size(); ++i) {
        const PolySegment& segment = segments_[i].segment;
        SegmentPosition start{0, segment.from};
        // The search relies on the order that Thin has left.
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

// Goes down both trees at once, halving leaves only where the pair may still meet, and stops at
// twins, which no division could part.
void CurveDivision::Separate(uint32_t a, uint32_t b) {
    const auto isFine = [&](uint32_t piece) { return pieces_[piece].stray <= SegmentOf(pieces_[piece]).finest; };
    const bool isFineA = isFine(a), isFineB = isFine(b);
    if ((isFineA && isFineB) || !MayMeet(pieces_[a], pieces_[b])) return;
    if (AreTwins(a, b)) return;
    // A piece that already has halves comes first, as it costs no new division. Of two leaves, a
    // fine one stays whole; otherwise the one with the greater stray is halved.
    const bool dividesA = !IsLeaf(a) || (IsLeaf(b) && (isFineB || (!isFineA && pieces_[a].stray >= pieces_[b].stray)));
    const uint32_t divided = dividesA ? a : b, other = dividesA ? b : a;
    if (IsLeaf(divided) && LeavesSlowly(pieces_[divided], pieces_[other])) return;
    if (IsLeaf(divided) && !Halve(divided)) return;
    const uint32_t halves = pieces_[divided].halves;
    Separate(halves, other);
    Separate(halves + 1, other);
}

bool CurveDivision::LeavesSlowly(const SegmentPiece& piece, const SegmentPiece& other) const {
    constexpr double kClear = 2.5;  // in tolerances
    if (piece.stray > kClear * Tolerance() || CommonEndsOf(piece, other).count != 1) return false;
    const WKSPoint middle = MiddleOf(piece).point;
    return std::visit(
        [&](const auto& core) {
            return core.Nearest(middle, ExtendNowhere, tolerances_).distance <= kClear * Tolerance();
        },
        SegmentOf(other).core);
}

bool CurveDivision::AreTwins(uint32_t a, uint32_t b) {
    const SegmentPiece &first = pieces_[a], &second = pieces_[b];
    const auto areOne = [&](const SegmentPosition& p, const SegmentPosition& q) {
        return Distance(p.point, q.point) <= Tolerance();
    };
    const bool areAligned = areOne(first.start, second.start) && areOne(first.end, second.end);
    const bool areOpposed = areOne(first.start, second.end) && areOne(first.end, second.start);
    if (!(areAligned || areOpposed) || !areOne(MiddleOf(first), MiddleOf(second))) return false;
    // A piece so short that both directions fit counts as aligned.
    twins_.push_back({a, b, !areAligned});
    return true;
}

bool CurveDivision::Match(uint32_t a, uint32_t b, bool areOpposed) {
    if (IsLeaf(a) && IsLeaf(b)) return false;
    const bool isNew = (IsLeaf(a) && Halve(a)) | (IsLeaf(b) && Halve(b));
    if (IsLeaf(a) || IsLeaf(b)) return false;
    const uint32_t first = pieces_[a].halves, second = pieces_[b].halves;
    // Opposed twins run against each other: halves 10 and 11 of one go with 21 and 20 of the
    // other. The single bar makes both calls run; a double one would skip the second once the
    // first had divided something.
    return Match(first, second + areOpposed, areOpposed) | Match(first + 1, second + !areOpposed, areOpposed) | isNew;
}

void CurveDivision::AddEndsOf(uint32_t root, CurveVertices& lines) const {
    const DividedSegment& segment = SegmentOf(pieces_[root]);
    std::vector<CurveVertex>& own = lines[segment.operand];
    std::vector<uint32_t> rest{root};
    while (!rest.empty()) {
        const SegmentPiece& piece = pieces_[rest.back()];
        rest.pop_back();
        if (piece.halves != kNone) {
            // The second half goes on the stack first, so that the leaves come out in order along
            // the segment.
            rest.push_back(piece.halves + 1);
            rest.push_back(piece.halves);
        } else if (piece.end.parameter < 1) {
            own.push_back({segment.segment.vertex, piece.end.parameter, piece.end.point, piece.isLast});
        }
    }
}

static double StrayOf(const LineCore&, const SegmentPosition&, const SegmentPosition&) { return 0; }
static double StrayOf(const CircularArcCore& arc, const SegmentPosition& start, const SegmentPosition& end) {
    if (arc.form != CircularArcCore::Form::Arc) return 0;
    // The height of the arc over its chord, r(1 - cos(angle / 2)), in a form that keeps its digits
    // at small angles. Radius 100 and an angle of 1 give 12.2, and half that angle 3.1: halving
    // quarters the stray.
    const double sine = std::sin(arc.sweep * (end.parameter - start.parameter) / 4);
    return 2 * arc.radius * sine * sine;
}
static double StrayOf(const BezierCore& curve, const SegmentPosition& start, const SegmentPosition& end) {
    // The second derivative runs evenly from one end to the other, so that it is greatest at one of them.
    const WKSPoint first = curve.from - 2 * curve.fromControl + curve.toControl,
                   last = curve.fromControl - 2 * curve.toControl + curve.to;
    const auto bendAt = [&](double t) { return 6 * Length((1 - t) * first + t * last); };
    // A curve is no farther from its chord than its greatest second derivative times the squared
    // step over 8. This is a bound, not the distance itself.
    const double step = end.parameter - start.parameter;
    return std::max(bendAt(start.parameter), bendAt(end.parameter)) * step * step / 8;
}
static double StrayOf(const EllipticArcCore& arc, const SegmentPosition& start, const SegmentPosition& end) {
    // A stretched circle: it is farthest in the middle.
    return Distance(arc.PointAt((start.parameter + end.parameter) / 2), Midpoint(start.point, end.point));
}

// Each kind of segment needs its own overload above: without one, its core would convert back to
// AnySegment and this function would call itself without end.
double StrayOf(const AnySegment& segment, const SegmentPosition& start, const SegmentPosition& end) {
    return std::visit([&](const auto& core) { return StrayOf(core, start, end); }, segment);
}

CurveVertices FindCurveBreaks(std::span<const TopologyOperand> operands, double tolerance) {
    return CurveDivision(operands, tolerance, HUGE_VAL).TakeBreaks();
}

CurveVertices DivideCurves(std::span<const TopologyOperand> operands, double tolerance, double mostDeviation) {
    return CurveDivision(operands, tolerance, mostDeviation).Lines();
}

}  // namespace ZEPH::operators
