/*
 * Turns curves into binary trees of ever straighter lines and finds which of their pieces may come
 * too near to each other. AddCurves gives each new shape a segment with a root piece, and notes
 * equal curves as copies that take over the vertices of their original. AddLinesNearCurves needs
 * the leaves that Divide has made: it picks the straight segments and points near to them, and
 * records how far those leaves stray, which bounds any later Divide. FindNearPieces then pairs the
 * leaves, first by the room around them and then by MayMeet. Pieces, segments and copies know each
 * other by number, so none may be removed or reordered singly.
 */
#include "topology/curves/CurveDivision.h"

#include <algorithm>
#include <array>
#include <bit>
#include <unordered_map>

#include "topology/base/NearLines.h"

namespace ZEPH::topology {

// By halving, a circle comes to 8 lines that stray by tan(11.25°) / 2 = 0.099 of their length,
// then to 16 with 0.049, the first to pass.
static constexpr double kMostStray = 0.05;       // of a line's length; a circle has sixteen lines then
static constexpr double kLeastEvenShare = 1e-8;  // of a curve's size: ten thousand lines, wherever it leads

namespace {

// What a curve is, whichever way it leads: kind, ends, and what shapes it between them.
using CurveShape = std::array<double, 10>;

struct HashOfShape {
    size_t operator()(const CurveShape& shape) const {
        uint64_t hash = 0;
        for (const double number : shape) {
            // Round numbers end in zero bits, and a product carries nothing from high bits down to
            // low ones. The shift below does, so that such coordinates still differ in the low
            // bits of the hash.
            hash = (hash ^ std::bit_cast<uint64_t>(number)) * 0x9E3779B97F4A7C15;
            hash ^= hash >> 32;
        }
        return hash;
    }
};

struct DirectedShape {
    CurveShape shape;
    bool isReversed;
};

// The ends are put in a fixed order, so that an arc from (4, 0) to (0, 0) with a sweep of -2 gives
// the same numbers as one from (0, 0) to (4, 0) with 2. A full circle has one end only, and its
// sweep decides. Shapes are compared exactly: curves that differ in a last digit are divided each
// on its own.
std::optional<DirectedShape> ShapeOf(const CircularArcCore& arc) {
    if (arc.form != CircularArcCore::Form::Arc) return std::nullopt;
    const bool isReversed = arc.from == arc.to ? arc.sweep < 0 : LeftOf(arc.to, arc.from);
    const WKSPoint &from = isReversed ? arc.to : arc.from, &to = isReversed ? arc.from : arc.to;
    return {{{1, from.x, from.y, to.x, to.y, arc.center.x, arc.center.y, isReversed ? -arc.sweep : arc.sweep, 0},
             isReversed}};
}
std::optional<DirectedShape> ShapeOf(const BezierCore& curve) {
    const bool isClosed = curve.from == curve.to;
    // The ends of a closed curve are the same point and tell no direction, so its control points
    // are put in order instead.
    const bool isReversed = isClosed ? LeftOf(curve.toControl, curve.fromControl) : LeftOf(curve.to, curve.from);
    const BezierCore forward =
        isReversed ? BezierCore{curve.to, curve.toControl, curve.fromControl, curve.from} : curve;
    const auto& [from, fromControl, toControl, to] =
        std::tie(forward.from, forward.fromControl, forward.toControl, forward.to);
    return {{{2, from.x, from.y, fromControl.x, fromControl.y, toControl.x, toControl.y, to.x, to.y}, isReversed}};
}
// Its ellipse and ends tell all but which way it leads from one to the other.
std::optional<DirectedShape> ShapeOf(const EllipticArcCore& arc) {
    const bool isReversed = arc.from == arc.to ? !arc.IsCounterClockwise() : LeftOf(arc.to, arc.from);
    const WKSPoint &from = isReversed ? arc.to : arc.from, &to = isReversed ? arc.from : arc.to;
    const auto& [center, semiMajor, ratio, rotation] = arc.ellipse;
    // Turning an arc round swaps its ends and its sense together. Counterclockwise from A to B and
    // clockwise from B to A are both 3; the other arc of the same ellipse between these ends is 4.
    const double kind = arc.IsCounterClockwise() != isReversed ? 3 : 4;
    return {{{kind, from.x, from.y, to.x, to.y, center.x, center.y, semiMajor, ratio, rotation}, isReversed}};
}
// std::visit needs an overload for whatever a core may hold. What lands here has no shape to
// compare and never becomes a copy.
template <class Other>
std::optional<DirectedShape> ShapeOf(const Other&) {
    return std::nullopt;
}

}  // namespace

bool CurveDivision::IsAskedAbout(const Operand& operand, const AnySegment& core) const {
    const auto extentOf = [](const auto& any) { return any.Envelope(); };
    // Without a window all curves count. Otherwise the window is widened first, so that a curve
    // just outside of it is still divided.
    return !operand.window ||
           !Disjoint(Expanded(*operand.window, kFarthestMove * Tolerance()), std::visit(extentOf, core));
}

void CurveDivision::AddCurves() {
    aside_.resize(operands_.size());
    struct Original {
        uint32_t number;
        bool isReversed;
    };
    std::unordered_map<CurveShape, Original, HashOfShape> originals;
    size_t curves = 0;
    for (const Operand& operand : operands_) curves += operand.view.curves.size();
    segments_.reserve(curves);
    for (uint32_t i = 0; i < operands_.size(); ++i) {
        if (!operands_[i].view.HasCurves()) continue;
        for (const PolySegment& segment : Segments(operands_[i].view)) {
            if (segment.IsLine()) continue;
            AnySegment core = CoreOf(segment, tolerances_);
            const auto isPoint = [&](const auto& any) { return any.IsNoLongerThan(Tolerance()); };
            if (IsEmpty(core) || std::visit(isPoint, core)) continue;
            if (!IsAskedAbout(operands_[i], core)) {
                // Such a curve gets no segment and no pieces, only three points along it, so
                // nothing here compares it with others.
                for (const double parameter : {0.25, 0.5, 0.75}) {
                    const WKSPoint point = std::visit([&](const auto& any) { return any.PointAt(parameter); }, core);
                    aside_[i].push_back({segment.vertex, parameter, point, false});
                }
                continue;
            }
            if (const auto own = std::visit([](const auto& any) { return ShapeOf(any); }, core)) {
                // This is the number that AddWhole is about to give the segment. Between here and
                // there, nothing else may be added to segments_.
                const Original next{static_cast<uint32_t>(segments_.size()), own->isReversed};
                const auto [known, isNew] = originals.emplace(own->shape, next);
                if (!isNew) {
                    // Each direction is relative to the ordered shape, so two curves that were
                    // both turned round run the same way.
                    const bool isReversed = known->second.isReversed != own->isReversed;
                    copies_.push_back({known->second.number, i, segment.vertex, isReversed});
                    continue;
                }
            }
            AddWhole({i, segment, std::move(core)});
        }
    }
}

void CurveDivision::AddCopiesTo(CurveVertices& vertices) const {
    if (copies_.empty()) return;
    // Copies are gathered apart from the originals: equal_range needs vertices that are sorted by
    // segment, and inserting at once would upset that order and invalidate the range being read.
    CurveVertices copied(vertices.size());
    for (const CurveCopy& copy : copies_) {
        const DividedSegment& original = segments_[copy.original];
        const auto own =
            std::ranges::equal_range(vertices[original.operand], original.segment.vertex, {}, &CurveVertex::segment);
        for (CurveVertex vertex : own) {
            vertex.segment = copy.vertex;
            // A vertex at 0.2 of the original lies at 0.8 of a copy that runs the other way. The
            // sort at the end puts these back in ascending order.
            if (copy.isReversed) vertex.parameter = 1 - vertex.parameter;
            copied[copy.operand].push_back(vertex);
        }
    }
    for (size_t i = 0; i < vertices.size(); ++i) {
        vertices[i].insert(vertices[i].end(), copied[i].begin(), copied[i].end());
        std::ranges::sort(vertices[i], {}, &CurveVertex::Position);
    }
}

static double SizeOf(const DividedSegment& segment) {
    return std::visit([](const auto& core) { return core.Size(); }, segment.core);
}

void CurveDivision::AddWhole(DividedSegment&& segment) {
    segments_.push_back(std::move(segment));
    const PolySegment& given = segments_.back().segment;
    const double size = SizeOf(segments_.back());
    segments_.back().finest = std::max(Tolerance() / 2, kLeastShare * size);
    constexpr double kWhereFollowed = 100;
    const auto* const arc = std::get_if<CircularArcCore>(&segments_.back().core);
    // With the default followedFrom, which is infinite, no arc of finite radius gets the wider
    // deviation.
    const bool isFollowed = arc && arc->radius > followedFrom_ && CanBeFollowed(*arc, Tolerance());
    // The share of the size keeps a tiny deviation from asking for endless lines: a curve of size
    // 1,000,000 may always deviate by 0.01.
    segments_.back().deviation =
        std::max(isFollowed ? kWhereFollowed * mostDeviation_ : mostDeviation_, kLeastEvenShare * size);
    // The ends are the given vertices themselves, not points computed at 0 and 1, which rounding
    // might move off them.
    AddRoot(static_cast<uint32_t>(segments_.size() - 1), {0, given.from}, {1, given.to});
}

void CurveDivision::AddRoot(uint32_t segment, const SegmentPosition& start, const SegmentPosition& end) {
    roots_.push_back(static_cast<uint32_t>(pieces_.size()));
    // So far out that not even its bend is a number, no halving would come to an end.
    if (!std::isfinite(pieces_.Add(PieceOf(segment, start, end)).stray)) throw kOutOfBounds;
}

void CurveDivision::Divide() {
    std::vector<uint32_t> rest = roots_;
    while (!rest.empty()) {
        const uint32_t piece = rest.back();
        const DividedSegment& segment = SegmentOf(pieces_[piece]);
        // A closed root has length 0, so that it is halved whatever its bend, unless it is already
        // fine. The segment's own stray is infinite until AddLinesNearCurves sets it; from then on
        // new lines are no coarser than those that were compared.
        const double most = std::min(kMostStray * pieces_[piece].Length(), segment.stray);
        rest.pop_back();
        if (pieces_[piece].stray > std::max(most, segment.finest) && Halve(piece)) {
            rest.push_back(pieces_[piece].halves);
            rest.push_back(pieces_[piece].halves + 1);
        }
    }
}

// Halves that exist are used and only leaves are halved. For a flat arc each halving leaves about
// a quarter of the stray: 1 becomes 0.25 and then 0.0625, so a deviation of 0.1 takes four lines,
// as many as LinesAlong expects.
void CurveDivision::DivideWithin(double deviation, uint32_t number) {
    if (!(pieces_[number].stray > deviation) || (IsLeaf(number) && !Halve(number))) return;
    const uint32_t halves = pieces_[number].halves;
    DivideWithin(deviation, halves);
    DivideWithin(deviation, halves + 1);
}

SegmentPiece CurveDivision::PieceOf(uint32_t segment, const SegmentPosition& start, const SegmentPosition& end) const {
    return {segment, kNone, start, end, StrayOf(segments_[segment].core, start, end)};
}

SegmentPosition CurveDivision::PositionOn(uint32_t segment, double parameter) const {
    return {parameter, std::visit([&](const auto& core) { return core.PointAt(parameter); }, segments_[segment].core)};
}

bool CurveDivision::DivideAt(uint32_t number, const SegmentPosition& position) {
    const SegmentPiece piece = pieces_[number];
    // A half without length would bring nothing, and where numbers are too coarse to hold a point
    // in between, halving would go on forever. The piece stays a leaf then, and callers must heed
    // the result.
    if (position.point == piece.start.point || position.point == piece.end.point) return false;
    Make(0.5);  // two halves for a line
    watch_.Spend(kWork);
    // The second half is found as the number after this one, so both must be added in direct
    // succession.
    pieces_[number].halves = static_cast<uint32_t>(pieces_.size());
    for (const bool isSecond : {false, true}) {
        SegmentPiece half = PieceOf(piece.segment, isSecond ? position : piece.start, isSecond ? piece.end : position);
        // The new point in the middle is neither an end of the segment nor a break, so only the
        // outer ends keep their marks.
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

WideLine CurveDivision::RoomAround(const SegmentPiece& piece) const {
    // With half the tolerance on each side, two rooms touch at just the reach of MayMeet: strays
    // of 0.2 and 0.1 with a tolerance of 0.01 give 0.205 + 0.105 = 0.31.
    return {piece.start.point, piece.end.point, piece.stray + Tolerance() / 2};
}

void CurveDivision::AddLinesNearCurves() {
    for (uint32_t i = 0; i < pieces_.size(); ++i) {
        const SegmentPiece& piece = pieces_[i];
        if (piece.halves != kNone) continue;
        double& stray = segments_[piece.segment].stray;
        // HUGE_VAL stands for no leaf seen yet; a plain maximum would never come down from it.
        stray = stray == HUGE_VAL ? piece.stray : std::max(stray, piece.stray);
    }
    // Breaks may shift the lines along their curves, so that what is near to any part of one counts.
    for (uint32_t i = 0; i < pieces_.size(); ++i) pieces_[i].stray *= 2;
    const std::vector<uint32_t> leaves = LeavesOfCurves();
    std::vector<WideLine> curves, others;
    curves.reserve(leaves.size());
    Box extent = Box::Empty();
    for (const uint32_t leaf : leaves) extent.Add(curves.emplace_back(RoomAround(pieces_[leaf])).Extent());

    std::vector<std::pair<uint32_t, uint32_t>> starts;  // operand and vertex
    const auto consider = [&](uint32_t operand, const PolySegment& segment) {
        const WideLine line{segment.from, segment.to, Tolerance() / 2};
        if (!extent.Meets(line.Extent())) return;
        others.push_back(line);
        starts.emplace_back(operand, segment.vertex);
    };
    for (uint32_t i = 0; i < operands_.size(); ++i) {
        const PolycurveView& view = operands_[i].view;
        if (operands_[i].kind == Kind::Points) {
            for (uint32_t k = 0; k < view.points.size(); ++k) {
                // A point is a line without length, and its index serves as the vertex.
                consider(i, {.from = view.points[k], .to = view.points[k], .vertex = k});
            }
            continue;
        }
        for (const PolySegment& segment : Segments(view)) {
            if (segment.IsLine()) consider(i, segment);
        }
    }
    std::vector<bool> areNear(others.size());
    ForEachNear(others, curves, [&](uint32_t i, uint32_t k) {
        // This piece belongs to no segment yet. SineAtEnd checks for kNone before it looks one up,
        // and both ends count as true ends.
        const SegmentPiece line{kNone, kNone, {0, others[i].from}, {1, others[i].to}};
        if (!areNear[i] && MayMeet(line, pieces_[leaves[k]])) areNear[i] = true;
    });
    // Doubling and halving are exact in binary, so the strays are what they were. It has to be
    // done before AddWhole adds pieces that were never doubled.
    for (uint32_t i = 0; i < pieces_.size(); ++i) pieces_[i].stray /= 2;
    for (size_t i = 0; i < others.size(); ++i) {
        if (!areNear[i]) continue;
        const auto& [from, to, room] = others[i];
        const auto [operand, vertex] = starts[i];
        AddWhole({operand, {.from = from, .to = to, .vertex = vertex}, LineCore{from, to}});
    }
}

void CurveDivision::FindNearPieces() {
    std::vector<uint32_t> leaves = LeavesOfCurves();
    const size_t curves = leaves.size();
    for (uint32_t i = 0; i < pieces_.size(); ++i) {
        if (IsLeaf(i) && SegmentOf(pieces_[i]).IsLine()) leaves.push_back(i);
    }
    std::vector<WideLine> rooms;
    rooms.reserve(leaves.size());
    for (const uint32_t leaf : leaves) rooms.push_back(RoomAround(pieces_[leaf]));
    ForEachNear(rooms, std::span(rooms).first(curves), [&](uint32_t i, uint32_t k) {
        const uint32_t piece = leaves[i], curve = leaves[k];
        // Curves come first in leaves, so i > k takes each pair of curves once, no piece with
        // itself, and any line with a curve. Two lines are never paired, as k runs over curves
        // only.
        if (i > k && MayMeet(pieces_[piece], pieces_[curve])) near_.push_back({curve, piece});
    });
    std::ranges::sort(near_);
    near_.erase(std::unique(near_.begin(), near_.end()), near_.end());
}

template <class Visit>
void CurveDivision::ForEachNear(std::span<const WideLine> lines, std::span<const WideLine> curves, Visit&& visit) {
    AllNearLines(lines, curves, watch_, [&](uint32_t i, uint32_t k) {
        // Checked before each visit, so that near_ cannot outgrow its share of memory: 1600 pairs
        // weigh as much as 100 vertices.
        NotePairs(near_.size());
        visit(i, k);
        return true;
    });
}

// What is hardly within the tolerance can be parted by rounding.
bool CurveDivision::BecomeOne(const WKSPoint& p, const WKSPoint& q) const {
    return Distance(grid_.ToGrid(p), grid_.ToGrid(q)) <= grid_.Tolerance();
}

CurveDivision::CommonEnds CurveDivision::CommonEndsOf(const SegmentPiece& a, const SegmentPiece& b) const {
    CommonEnds common;
    for (const bool isStartOfA : {true, false}) {
        for (const bool isStartOfB : {true, false}) {
            const bool areAlike = (isStartOfA ? a.isFirst : a.isLast) == (isStartOfB ? b.isFirst : b.isLast);
            // Where a line ends on a point that only halving has put on a curve, the two have no
            // common end until breaks are known. MayMeet then keeps the pair, so that a break can
            // be found there. Pieces of one segment share such points by nature.
            if (!areAlike && !areBreaksKnown_ && a.segment != b.segment) continue;
            const WKSPoint &p = isStartOfA ? a.start.point : a.end.point, &q = isStartOfB ? b.start.point : b.end.point;
            if (BecomeOne(p, q)) common.ends[common.count++] = {isStartOfA, isStartOfB};
        }
    }
    return common;
}

// Of the angle between a piece and its line at one end, at the most.
double CurveDivision::SineAtEnd(const SegmentPiece& piece, bool isStart) const {
    const WKSPoint line = piece.end.point - piece.start.point;
    const double length = Length(line);
    if (piece.segment == kNone || !SegmentOf(piece).IsEllipticArc()) {
        constexpr double kTangent = 4.5;  // four is right for an arc
        // An arc over an angle t leaves its line at t / 2 and strays by about t / 8 of the length,
        // hence the four. A straight line has no stray and gets 0.
        return kTangent * piece.stray / length;
    }
    // The sharp end of a flat ellipse stands nearly upright on it.
    const WKSPoint tangent =
        std::get<EllipticArcCore>(SegmentOf(piece).core).DirectionAt((isStart ? piece.start : piece.end).parameter);
    // Beyond a right angle the sine would shrink again, so 1 stands for any such angle. No sine
    // exceeds that, and MayMeet then cannot rule the pair out by its angle.
    return Dot(tangent, line) > 0 ? std::fabs(Cross(tangent, line)) / length : 1;
}

bool CurveDivision::MayMeet(const SegmentPiece& a, const SegmentPiece& b) const {
    const WKSPoint &a0 = a.start.point, &a1 = a.end.point, &b0 = b.start.point, &b1 = b.end.point;
    const double reach = a.stray + b.stray + Tolerance();
    if (!AreLinesWithin(reach, a0, a1, b0, b1)) return false;
    const CommonEnds common = CommonEndsOf(a, b);
    // Without a common end, lines within reach may meet anywhere. With two or more, the pieces may
    // run along each other.
    if (common.count != 1) return true;
    const auto [isStartOfA, isStartOfB] = common.ends[0];
    const WKSPoint alongA = isStartOfA ? a1 - a0 : a0 - a1, alongB = isStartOfB ? b1 - b0 : b0 - b1;
    if (Dot(alongA, alongB) <= 0) return false;
    const double lengthA = Length(alongA), lengthB = Length(alongB);
    const double sine = std::fabs(Cross(alongA, alongB)) / (lengthA * lengthB);
    const double slackA = SineAtEnd(a, isStartOfA), slackB = SineAtEnd(b, isStartOfB);
    // As long as both curves could bend towards each other by more than the angle between their
    // lines, they may touch again. Written with a negation, this also holds if a sine is not a
    // number.
    if (!(sine > slackA + slackB)) return true;
    // The end of the shorter one must not come to lie on the other.
    return !(lengthA < lengthB ? lengthA * (sine - slackB) > Tolerance() : lengthB * (sine - slackA) > Tolerance());
}

}  // namespace ZEPH::topology
