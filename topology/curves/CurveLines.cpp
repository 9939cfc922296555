#include "topology/curves/CurveLines.h"

#include <algorithm>
#include <numbers>
#include <numeric>

#include "math/curves/BezierBends.h"
#include "topology/curves/CommonNodes.h"
#include "topology/curves/CurveDivision.h"

namespace ZEPH::topology {

CurveDivision::CurveDivision(const Frame& frame, std::span<const Operand> operands, const Watch& watch,
                             double mostDeviation, double followedFrom)
    : operands_(operands),
      grid_(frame),
      tolerances_(TolerancesOfCurves(frame)),
      reach_(std::max(0.0, frame.tolerance - kRounding / frame.units)),
      mostVertices_(frame.mostNodes),
      watch_(watch),
      mostDeviation_(mostDeviation),
      followedFrom_(followedFrom) {
    AddCurves();
    if (segments_.empty()) return;
    Divide();
    AddLinesNearCurves();
    FindNearPieces();
    breaks_.resize(operands.size());
    FindBreaks();
}

CurveVertices CurveDivision::TakeBreaks() {
    breaks_.resize(operands_.size());
    AddCopiesTo(breaks_);
    return std::move(breaks_);
}

CurveVertices CurveDivision::Lines() {
    CurveVertices lines = std::move(aside_);
    if (segments_.empty()) return lines;
    if (std::ranges::any_of(breaks_, [](const auto& own) { return !own.empty(); })) {
        DivideAtBreaks();
        FindNearPieces();
    }
    // Pieces that lie alone become that many lines in the end.
    for (const auto& [a, b] : near_) {
        for (const uint32_t piece : {a, b}) DivideWithin(SegmentOf(pieces_[piece]).deviation, piece);
    }
    // Where one of two pieces is divided later on, the other may have to follow.
    for (std::vector<std::pair<uint32_t, uint32_t>> pairs = std::move(near_); !pairs.empty();) {
        for (const auto& [a, b] : pairs) Separate(a, b);
        const auto divided = std::partition(beside_.begin(), beside_.end(), [this](const auto& pair) {
            return IsLeaf(pair.first) && IsLeaf(pair.second);
        });
        pairs.assign(divided, beside_.end());
        beside_.erase(divided, beside_.end());
    }
    // Steps that are even along an ellipse are too coarse where it bends most.
    for (const uint32_t root : roots_) {
        const DividedSegment& segment = SegmentOf(pieces_[root]);
        if (segment.IsEllipticArc()) DivideWithin(segment.deviation, root);
    }
    std::vector<double> ends(operands_.size());
    for (uint32_t i = 0; i < pieces_.size(); ++i) {
        if (IsLeaf(i)) ends[SegmentOf(pieces_[i]).operand] += LinesAlong(pieces_[i]);
    }
    for (size_t i = 0; i < lines.size(); ++i) {
        Make(ends[i]);
        lines[i].reserve(lines[i].size() + static_cast<size_t>(ends[i]));
    }
    for (uint32_t root : roots_) AddEndsOf(root, lines);
    for (auto& own : lines) std::ranges::sort(own, {}, &CurveVertex::Position);
    AddCopiesTo(lines);
    return lines;
}

// Where an end lies beside the other segment, its nearest point there becomes one with it. When it is hardly within the
// tolerance, it has to come nearer first: rounding to the grid would part the two.
WKSPoint CurveDivision::VertexAt(const SegmentIntersection& contact, const PolySegment& a, const PolySegment& b) const {
    for (const auto& [segment, parameter] : {std::pair(&a, contact.parameterA), {&b, contact.parameterB}}) {
        if (parameter > 0 && parameter < 1) continue;
        const WKSPoint& end = parameter <= 0 ? segment->from : segment->to;
        const double distance = Distance(end, contact.point);
        return distance > reach_ ? end + reach_ / distance * (contact.point - end) : contact.point;
    }
    return contact.point;
}

void CurveDivision::FindBreaks() {
    std::vector<std::pair<uint32_t, uint32_t>> pairs;
    for (const auto& [a, b] : near_) pairs.push_back(std::minmax(pieces_[a].segment, pieces_[b].segment));
    std::ranges::sort(pairs);
    pairs.erase(std::unique(pairs.begin(), pairs.end()), pairs.end());
    std::vector<Break> wanted;
    for (const auto& [i, k] : pairs) {
        watch_.Spend(kWork);
        const DividedSegment &a = segments_[i], &b = segments_[k];
        if (i == k) continue;
        const SegmentIntersections intersections = CommonNodes(a.core, b.core, tolerances_);
        Make(static_cast<double>(intersections.Found().size()));
        for (const SegmentIntersection& intersection : intersections.Found()) {
            const WKSPoint vertex = VertexAt(intersection, a.segment, b.segment);
            wanted.push_back({i, {intersection.parameterA, vertex}});
            wanted.push_back({k, {intersection.parameterB, vertex}});
        }
    }
    for (uint32_t i = 0; i < segments_.size(); ++i) {
        if (const auto* const curve = std::get_if<BezierCore>(&segments_[i].core)) {
            const SegmentTurns crossing = SelfCrossingOf(*curve);
            for (int k = 0; k < crossing.count; ++k) wanted.push_back({i, crossing.positions[k]});
        }
    }
    std::ranges::sort(wanted, {}, [](const Break& one) { return std::pair(one.segment, one.at.parameter); });
    for (const Break& next : wanted) Add(next);
    for (std::vector<CurveVertex>& own : breaks_) std::ranges::sort(own, {}, &CurveVertex::Position);
    areBreaksKnown_ = true;
}

// Keeps its distance from the ends of the segment, and from the break before it.
void CurveDivision::Add(const Break& next) {
    const DividedSegment& curve = segments_[next.segment];
    const auto& [parameter, point] = next.at;
    const auto isNear = [&](const WKSPoint& other) { return Distance(other, point) <= Tolerance(); };
    // A loop leads back to where it was, and is a way of its own.
    const auto repeats = [&](const SegmentPosition& other) {
        return isNear(other.point) && isNear(PositionOn(next.segment, std::midpoint(other.parameter, parameter)).point);
    };
    if (!(parameter > 0 && parameter < 1) || repeats({0, curve.segment.from}) || repeats({1, curve.segment.to})) return;
    std::vector<CurveVertex>& own = breaks_[curve.operand];
    const bool isFirst = own.empty() || own.back().segment != curve.segment.vertex;
    if (isFirst || !repeats({own.back().parameter, own.back().point})) {
        own.push_back({curve.segment.vertex, parameter, point, true});
    }
}

void CurveDivision::DivideAtBreaks() {
    pieces_.Clear();
    roots_.clear();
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
    Divide();
}

void CurveDivision::Separate(uint32_t a, uint32_t b) {
    NotePairs(beside_.size());
    if ((IsFine(a) && IsFine(b)) || !MayMeet(pieces_[a], pieces_[b])) return;
    if (IsLeaf(a) && IsLeaf(b)) {
        const std::optional<Cut> cut = CutBetween(a, b);
        if (!cut) beside_.emplace_back(a, b);
        if (!cut || !DivideAt(cut->piece, cut->at)) return;
    }
    const bool dividesA = !IsLeaf(a) && (IsLeaf(b) || pieces_[a].stray >= pieces_[b].stray);
    const uint32_t halves = pieces_[dividesA ? a : b].halves, other = dividesA ? b : a;
    Separate(halves, other);
    Separate(halves + 1, other);
}

std::optional<CurveDivision::Cut> CurveDivision::CutBetween(uint32_t a, uint32_t b) {
    const CommonEnds common = CommonEndsOf(pieces_[a], pieces_[b]);
    const auto isCommon = [&](bool isOfA, bool isStart) {
        return std::any_of(common.ends, common.ends + common.count,
                           [&](const CommonEnd& end) { return (isOfA ? end.isStartOfA : end.isStartOfB) == isStart; });
    };
    for (const bool endsAreOfA : {false, true}) {
        const uint32_t piece = endsAreOfA ? b : a, other = endsAreOfA ? a : b;
        for (const bool isStart : {true, false}) {
            if (isCommon(endsAreOfA, isStart)) continue;
            const SegmentPiece& ends = pieces_[other];
            if (const auto at = CutBeside(piece, isStart ? ends.start.point : ends.end.point)) return Cut{piece, *at};
        }
    }
    // Beside the sharp end of an ellipse, lines can cross although their ends keep their sides.
    const bool areRound = !SegmentOf(pieces_[a]).IsEllipticArc() && !SegmentOf(pieces_[b]).IsEllipticArc();
    // From a single common end on, two lines part for good. More vertices would only stand where the topology engine takes
    // those of both curves for one.
    const bool keepSides = common.count == 1 || (common.count == 0 && areRound && KeepSides(pieces_[a], pieces_[b]));
    if ((keepSides && KeepRoom(pieces_[a], pieces_[b])) || AreTwins(pieces_[a], pieces_[b])) return std::nullopt;
    const uint32_t piece = !IsFine(a) && (IsFine(b) || pieces_[a].stray >= pieces_[b].stray) ? a : b;
    return Cut{piece, MiddleOf(pieces_[piece])};
}

bool CurveDivision::KeepSides(const SegmentPiece& a, const SegmentPiece& b) const {
    bool liesRight = false, liesLeft = false;  // b, seen along a
    const bool areOpposed = Dot(a.end.point - a.start.point, b.end.point - b.start.point) < 0;
    const auto look = [&](const SegmentPiece& piece, const WKSPoint& end, bool isTurned) {
        const NearestPosition nearest = std::visit(
            [&](const auto& core) { return core.Nearest(end, ExtendNowhere, Tolerances{}); }, SegmentOf(piece).core);
        const bool isBeside = nearest.parameter > piece.start.parameter && nearest.parameter < piece.end.parameter;
        if (!isBeside && nearest.distance > kClear * Tolerance()) return;
        (nearest.right != isTurned ? liesRight : liesLeft) = true;
    };
    for (const bool isStart : {true, false}) {
        look(a, (isStart ? b.start : b.end).point, false);
        look(b, (isStart ? a.start : a.end).point, !areOpposed);
    }
    return !(liesRight && liesLeft);
}

bool CurveDivision::KeepRoom(const SegmentPiece& a, const SegmentPiece& b) const {
    const bool isAShorter = a.Length() <= b.Length();
    const SegmentPiece &shorter = isAShorter ? a : b, &longer = isAShorter ? b : a;
    const NearestPosition nearest =
        std::visit([&](const auto& core) { return core.Nearest(MiddleOf(shorter).point, ExtendNowhere, Tolerances{}); },
                   SegmentOf(longer).core);
    const bool isBeside = nearest.parameter > longer.start.parameter && nearest.parameter < longer.end.parameter;
    const double clear = kClear * Tolerance();
    if (!isBeside || nearest.distance <= clear) return true;
    const WKSPoint along = longer.end.point - longer.start.point;
    const WKSPoint middleOfLine = Midpoint(shorter.start.point, shorter.end.point);
    const double toRight = Cross(middleOfLine - longer.start.point, along) / Length(along);
    return (nearest.right ? toRight : -toRight) > clear;
}

std::optional<SegmentPosition> CurveDivision::CutBeside(uint32_t number, const WKSPoint& p) {
    // A piece is halved three times before that is dearer than a vertex beside p. Where very many curves run together, each
    // would get one for each end of the others.
    constexpr double kMuch = 64;
    constexpr uint32_t kMostBeside = 48;
    const SegmentPiece& piece = pieces_[number];
    DividedSegment& segment = segments_[piece.segment];
    const WKSPoint along = piece.end.point - piece.start.point;
    if (IsFine(number) || along == WKSPoint{0, 0}) return std::nullopt;
    const NearestPosition nearest =
        std::visit([&](const auto& core) { return core.Nearest(p, ExtendNowhere, Tolerances{}); }, segment.core);
    const auto isAt = [&](const SegmentPosition& end) { return Distance(nearest.point, end.point) <= Tolerance(); };
    const bool isBeside = nearest.parameter > piece.start.parameter && nearest.parameter < piece.end.parameter &&
                          !isAt(piece.start) && !isAt(piece.end);
    if (!isBeside) return std::nullopt;
    const double toLeft = Cross(along, p - piece.start.point) / Length(along), fromLine = std::fabs(toLeft);
    if (nearest.distance <= Tolerance()) {
        if (fromLine <= Tolerance() / 2) return std::nullopt;
        return SegmentPosition{nearest.parameter, nearest.point};
    }
    // Nearer to the line, p would draw it to itself when both are rounded, or the line is bent a little elsewhere.
    const double leastRoom = 2 * Tolerance() - reach_;
    const double room = std::clamp(nearest.distance / 2, leastRoom, kClear * Tolerance());
    const bool isSeenRight = fromLine > room && (toLeft < 0) == nearest.right;
    // Beside an end, the line is near to its curve in any case. A vertex there could come within the tolerance of the
    // next side, and the corner would be lost.
    const double fromEnd =
        std::min(Distance(nearest.point, piece.start.point), Distance(nearest.point, piece.end.point));
    const bool isMuchNearer = std::min(std::max(piece.stray, fromLine), fromEnd) > kMuch * nearest.distance;
    if (isSeenRight && !isMuchNearer) return std::nullopt;
    if (isMuchNearer && segment.verticesBeside++ < kMostBeside)
        return SegmentPosition{nearest.parameter, nearest.point};
    return isSeenRight ? std::nullopt : std::optional(MiddleOf(piece));
}

bool CurveDivision::AreTwins(const SegmentPiece& a, const SegmentPiece& b) const {
    const auto areOne = [&](const SegmentPosition& p, const SegmentPosition& q) {
        return Distance(p.point, q.point) <= Tolerance();
    };
    const bool areAligned = areOne(a.start, b.start) && areOne(a.end, b.end);
    const bool areOpposed = areOne(a.start, b.end) && areOne(a.end, b.start);
    return (areAligned || areOpposed) && areOne(MiddleOf(a), MiddleOf(b));
}

void CurveDivision::AddEndsOf(uint32_t root, CurveVertices& lines) const {
    const DividedSegment& segment = SegmentOf(pieces_[root]);
    std::vector<CurveVertex>& own = lines[segment.operand];
    std::vector<uint32_t> rest{root};
    while (!rest.empty()) {
        const SegmentPiece& piece = pieces_[rest.back()];
        rest.pop_back();
        if (piece.halves != kNone) {
            rest.push_back(piece.halves + 1);
            rest.push_back(piece.halves);
            continue;
        }
        const double count = LinesAlong(piece);
        for (double i = 1; i < count; ++i) {
            const double parameter = std::lerp(piece.start.parameter, piece.end.parameter, i / count);
            own.push_back({segment.segment.vertex, parameter, PositionOn(piece.segment, parameter).point, false});
        }
        if (piece.end.parameter < 1) {
            own.push_back({segment.segment.vertex, piece.end.parameter, piece.end.point, piece.isLast});
        }
    }
}

bool AreLinesWithin(double reach, const WKSPoint& a0, const WKSPoint& a1, const WKSPoint& b0, const WKSPoint& b1) {
    const auto isNear = [&](const WKSPoint& p, const WKSPoint& from, const WKSPoint& to) {
        const WKSPoint along = to - from;
        const double length2 = SquaredLength(along);
        const double ratio = length2 > 0 ? std::clamp(Dot(p - from, along) / length2, 0.0, 1.0) : 0;
        return SquaredDistance(p, from + ratio * along) <= reach * reach;
    };
    if (isNear(a0, b0, b1) || isNear(a1, b0, b1) || isNear(b0, a0, a1) || isNear(b1, a0, a1)) return true;
    const WKSPoint a = a1 - a0, b = b1 - b0;
    return Cross(a, b0 - a0) * Cross(a, b1 - a0) < 0 && Cross(b, a0 - b0) * Cross(b, a1 - b0) < 0;
}

static double StrayOf(const LineCore&, const SegmentPosition&, const SegmentPosition&) { return 0; }
static double StrayOf(const CircularArcCore& arc, const SegmentPosition& start, const SegmentPosition& end) {
    if (arc.form != CircularArcCore::Form::Arc) return 0;
    const double sine = std::sin(arc.sweep * (end.parameter - start.parameter) / 4);
    return 2 * arc.radius * sine * sine;
}
static double StrayOf(const BezierCore& curve, const SegmentPosition& start, const SegmentPosition& end) {
    // The second derivative runs evenly from one end to the other, so that it is greatest at one of them.
    const WKSPoint first = curve.from - 2 * curve.fromControl + curve.toControl,
                   last = curve.fromControl - 2 * curve.toControl + curve.to;
    const auto bendAt = [&](double t) { return 6 * Length((1 - t) * first + t * last); };
    const double step = end.parameter - start.parameter;
    return std::max(bendAt(start.parameter), bendAt(end.parameter)) * step * step / 8;
}
static double StrayOf(const EllipticArcCore& arc, const SegmentPosition& start, const SegmentPosition& end) {
    // A stretched circle: it is farthest in the middle. A flat one that leads on all the way hardly leaves its line.
    const WKSPoint chord = end.point - start.point, middle = arc.PointAt(std::midpoint(start.parameter, end.parameter));
    const bool leadsOn = Dot(arc.DirectionAt(start.parameter), chord) > 0 &&
                         Dot(arc.DirectionAt(end.parameter), chord) > 0 && Dot(middle - start.point, chord) > 0 &&
                         Dot(end.point - middle, chord) > 0;
    if (leadsOn) return std::fabs(Cross(chord, middle - start.point)) / Length(chord);
    const WKSPoint between = Midpoint(start.point, end.point);
    double stray = Distance(middle, between);
    if (std::abs(arc.sweep) * (end.parameter - start.parameter) > std::numbers::pi) {
        // All round a flat ellipse, from the middle of a side, half the way leads back to where it began.
        for (const double share : {0.25, 0.75}) {
            const double parameter = std::lerp(start.parameter, end.parameter, share);
            stray = std::max(stray, Distance(arc.PointAt(parameter), between));
        }
    }
    return stray;
}

double StrayOf(const AnySegment& segment, const SegmentPosition& start, const SegmentPosition& end) {
    return std::visit([&](const auto& core) { return StrayOf(core, start, end); }, segment);
}

CurveVertices FindCurveBreaks(const Frame& frame, std::span<const Operand> operands, const Watch& watch) {
    return CurveDivision(frame, operands, watch, HUGE_VAL).TakeBreaks();
}

bool IsBetterHalved(const CircularArcCore& arc, const SegmentPosition& start, const SegmentPosition& end,
                    double tolerance) {
    const bool isArc = arc.form == CircularArcCore::Form::Arc;
    if (!isArc || std::fabs((end.parameter - start.parameter) * arc.sweep) <= std::numbers::pi) return false;
    const double apart = std::fabs(Distance(arc.center, start.point) - Distance(arc.center, end.point));
    return apart * arc.radius > tolerance * Distance(start.point, end.point);
}

CurveVertices DivideCurves(const Frame& frame, std::span<const Operand> operands, const Watch& watch,
                           double mostDeviation, double followedFrom) {
    return CurveDivision(frame, operands, watch, mostDeviation, followedFrom).Lines();
}

}  // namespace ZEPH::topology
