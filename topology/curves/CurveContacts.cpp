/*
 * Finds the stretches of curved segments that come too near to other segments, or to other parts
 * of themselves, apart from where they leave a common end. Divide cuts the curves into pieces and
 * puts boxes round them, and a tree of these boxes yields the pairs to compare. For each pair the
 * ways out of common ends are measured first, and what lies beyond them is halved until it is far
 * apart or nearly straight. What is too near is collected as ranges of parameters, on curves only:
 * two lines are not compared, and a line that meets a curve is not reported itself.
 * FindCurveContacts joins the ranges that overlap, while HasCurveContact stops at the first.
 */
#include "topology/curves/CurveContacts.h"

#include <cmath>
#include <numbers>

#include "math/base/NumericSolvers.h"
#include "math/curves/CurvePieces.h"
#include "topology/curves/CurveLines.h"
#include "topology/arrangement/Net.h"
#include "topology/base/BoxTree.h"

namespace ZEPH::topology {

namespace {

// A segment, divided where it turns round along an axis or begins to bend to the other side. So no two points of one piece are
// near that are not near along the way, and seen from one of its ends, it lies between its tangent there and its chord.
struct DividedCurve {
    uint32_t vertex;
    // Set only for straight segments, whose contacts are dropped. A curve that turns out to be
    // straight has a LineCore too, but is still reported.
    bool isLine;
    AnySegment core;
    // ends[0] to ends[last] in order of their parameters; piece i lies between ends i and i + 1.
    SegmentPosition ends[8];
    int last = 0;

    // Very near to its ends, a line takes every position for the end.
    SegmentPosition PositionAt(double parameter) const {
        if (const auto* const line = std::get_if<LineCore>(&core)) {
            return {parameter, line->from + parameter * (line->to - line->from)};
        }
        return {parameter, std::visit([&](const auto& own) { return own.PointAt(parameter); }, core)};
    }
    WKSPoint VelocityAt(double parameter) const {
        return std::visit(
            [&](const auto& own) {
                if constexpr (requires { own.VelocityAt(parameter); }) return own.VelocityAt(parameter);
                else return own.to - own.from;
            },
            core);
    }
    double Size() const {
        return std::visit([](const auto& own) { return own.Size(); }, core);
    }
    const CircularArcCore* Arc() const {  // or null
        const auto* const arc = std::get_if<CircularArcCore>(&core);
        // The core of an arc can also stand for a line, so its form has to be asked before its
        // centre and radius are used.
        return arc && arc->form == CircularArcCore::Form::Arc ? arc : nullptr;
    }
    struct Piece PieceAt(int i) const;
};

// A part of a curve, and the line that it follows.
struct Piece {
    // Only referred to, so the curve has to stay in place for as long as the piece is used.
    const DividedCurve& curve;
    SegmentPosition start, end;
    double stray = StrayOf(curve.core, start, end);  // the curve is no farther from the line
};

Piece DividedCurve::PieceAt(int i) const { return {*this, ends[i], ends[i + 1]}; }

// The parameters between which a curve may be near to another one, beside which it leaves a common end.
struct TipExtent {
    double from, to;

    bool Holds(const Piece& piece) const { return from <= piece.start.parameter && piece.end.parameter <= to; }
};
struct Tip {
    TipExtent a, b;
};

// A way along a curve, from the end of a piece.
struct Way {
    const DividedCurve& curve;
    int start;
    bool isForward;

    const SegmentPosition& Start() const { return curve.ends[start]; }
    // A forward way must not start at the last end, nor a backward one at end 0: there is no next
    // end then.
    const SegmentPosition& Next() const { return curve.ends[start + Step()]; }
    int Step() const { return isForward ? 1 : -1; }

    WKSPoint Direction() const {
        const WKSPoint along =
            std::visit([&](const auto& own) { return own.DirectionAt(Start().parameter); }, curve.core);
        // Turned round for a backward way, so that it points away from the start.
        return isForward ? along : -1 * along;
    }

    // Looks at the ends of the pieces up to the end of the curve. At can be asked for distances up
    // to this one.
    double Farthest() const {
        double farthest = 0;
        ForEachEnd([&](const SegmentPosition& end) {
            farthest = std::max(farthest, Distance(Start().point, end.point));
            return true;
        });
        return farthest;
    }

    // Where it first comes to a distance from its start. It has to go that far.
    SegmentPosition At(double distance) const {
        // Gives the stored point itself, not one computed anew from its parameter.
        if (distance == 0) return Start();
        const auto leadOn = [&](double share) {
            return curve.PositionAt(std::clamp(Start().parameter + (isForward ? share : -share), 0.0, 1.0));
        };
        if (const auto* const line = std::get_if<LineCore>(&curve.core)) return leadOn(distance / line->Length());
        if (const CircularArcCore* const arc = curve.Arc()) {
            // A chord c of a circle spans the angle 2 asin(c / 2r), and the parameter grows evenly
            // with the angle. With a radius of 5, a distance of 5 spans π / 3, which is a third of
            // the way along half a circle. The minimum keeps rounding from leaving the domain of
            // asin.
            return leadOn(2 * std::asin(std::min(distance / (2 * arc->radius), 1.0)) / std::fabs(arc->sweep));
        }
        // Goes from end to end until one is far enough away. The place sought then lies between
        // the last two ends visited.
        SegmentPosition before = Start(), after = before;
        ForEachEnd([&](const SegmentPosition& end) {
            before = std::exchange(after, end);
            return Distance(Start().point, end.point) < distance;
        });
        const auto beyond = [&](double parameter) {
            const WKSPoint way = curve.PositionAt(parameter).point - Start().point;
            // The slope is that of the distance by the parameter: the part of the velocity that
            // leads straight away from the start. On a backward way the distance falls while the
            // parameter grows, so the solver is given the direction as well.
            return ValueAndSlope{Length(way) - distance, Dot(Unit(way), curve.VelocityAt(parameter))};
        };
        const auto [first, last] = std::minmax(before.parameter, after.parameter);
        return curve.PositionAt(SolveBracketed(first, last, isForward, beyond));
    }

    TipExtent UpTo(double distance) const {
        const double from = Start().parameter, to = At(distance).parameter;
        // On a backward way the parameter falls, so the two are put in order.
        return {std::min(from, to), std::max(from, to)};
    }

private:
    // For as long as the answer is true.
    template <class Visit>
    void ForEachEnd(Visit&& visit) const {
        // Begins with the end after the start, and stops at the end of the curve at the latest.
        for (int i = start + Step(); i >= 0 && i <= curve.last && visit(curve.ends[i]); i += Step()) {}
    }
};

class ContactSearch {
public:
    // With findsAll the reach is a tenth wider. So what HasCurveContact takes for near lies well
    // inside what FindCurveContacts looks for. The room is the wider one in both cases, and thus
    // never less than the reach.
    ContactSearch(const PolycurveView& view, double tolerance, const Watch& watch, bool findsAll)
        : view_(view),
          watch_(watch),
          tolerances_{.xy = tolerance, .xyInForce = true},
          reach_((findsAll ? kMore : 1) * Net::kSettledReach * tolerance),
          room_(kMore * Net::kSettledReach * tolerance),
          findsAll_(findsAll) {}

    // Can run only once, as it gives its contacts away. Numbers from the tree are those of the
    // boxes, and so of the parts, which are added in step with them.
    std::vector<CurveContact> Run() {
        Divide();
        ScatteredBoxTree tree;
        tree.Build(boxes_);
        tree.ForEachPair([&](uint32_t i, uint32_t k) {
            watch_.Spend(kWork);
            const BoxedPart *a = &parts_[i], *b = &parts_[k];
            if (IsDone() || (a->IsLine() && b->IsLine()) || AreOnClearCircles(*a, *b)) return;
            // From here on a is a curve, and only b may be a line.
            if (a->IsLine()) std::swap(a, b);
            const DividedCurve& curve = curves_[a->curve];
            // The line made here for the comparison lives until the call returns, which is as long
            // as the pieces refer to it. Parts of the same piece are left out below: a piece does
            // not turn back on itself.
            if (b->IsLine()) Compare(curve, *a, LineOf(*b), *b);
            else if (a->curve != b->curve || a->first != b->first) Compare(curve, *a, curves_[b->curve], *b);
        });
        // A circular arc is in the tree as one part with all its pieces, so the tree never pairs
        // these with each other. Parts of other curves hold one piece at most, and the tree has
        // paired them already.
        for (const BoxedPart& part : parts_) {
            if (part.last > part.first + 1) CompareWithItself(curves_[part.curve]);
        }
        return std::move(contacts_);
    }

private:
    static constexpr size_t kMostHalvings = 256;  // for each piece
    static constexpr size_t kWork = 1024;         // edges that are handled in the time of two pieces, at the most
    static constexpr double kMore = 1.1;
    static constexpr Tolerances kExact{.xy = 0, .xyInForce = true};
    static constexpr double kHook = 2;  // in tolerances: no piece of a curve is shorter

    // A line, a whole circular arc, or so short a part of another curve's piece that its box holds little else.
    struct BoxedPart {
        uint32_t curve;   // number
        // From first up to, but without, last.
        int first, last;  // pieces
        SegmentPosition start, end;
        // Set for circular arcs alone. A radius of 0 turns the quick test of circles off.
        WKSPoint centre{};
        double radius = 0;  // none

        bool IsLine() const { return curve == kNone; }
    };

    // For a mere yes or no, one contact is enough.
    bool IsDone() const { return !findsAll_ && !contacts_.empty(); }

    void Divide() {
        // Pieces refer to the entries of curves_, so nothing may be added to it once the comparing
        // has begun.
        curves_.reserve(view_.curves.size());
        parts_.reserve(view_.points.size());
        boxes_.reserve(view_.points.size());
        for (const PolySegment& segment : Segments(view_)) {
            if (segment.IsLine()) {
                Add({kNone, 0, 1, {0, segment.from}, {1, segment.to}});
                continue;
            }
            const DividedCurve& curve = curves_.emplace_back(Divided(segment));
            if (const CircularArcCore* const arc = curve.Arc()) {
                // The arc gets its own envelope, because a whole arc can bulge far out of the box
                // round its two ends.
                Add({static_cast<uint32_t>(curves_.size() - 1), 0, curve.last, curve.ends[0], curve.ends[curve.last],
                     arc->center, arc->radius},
                    arc->Envelope());
                continue;
            }
            for (int i = 0; i < curve.last; ++i) AddPartsOf(curve, i);
        }
    }
    void AddPartsOf(const DividedCurve& curve, int piece) {
        constexpr double kFlat = 0.06;  // of its length: four parts for a quarter of a circle
        const SegmentPosition &first = curve.ends[piece], &last = curve.ends[piece + 1];
        const double bend = StrayOf(curve.core, first, last) / (kFlat * Distance(first.point, last.point));
        // A quarter of a circle strays by 0.293 r from a chord of 1.414 r, which is 0.207 of its
        // length. Divided by 0.06 that gives 3.45, so 4 parts.
        const double count = std::clamp(std::ceil(bend), 1.0, 4.0);
        SegmentPosition start = first;
        for (double i = 1; i <= count; ++i) {
            const double parameter = first.parameter + i / count * (last.parameter - first.parameter);
            // The last part takes the stored end, so that it meets the next piece in the very same
            // point.
            const SegmentPosition end = i < count ? curve.PositionAt(parameter) : last;
            Add({static_cast<uint32_t>(curves_.size() - 1), piece, piece + 1, start, end});
            start = end;
        }
    }
    void Add(const BoxedPart& part) { Add(part, EnvelopeOf(part.start.point, part.end.point)); }
    void Add(const BoxedPart& part, const WKSEnvelope& extent) {
        // Each box grows by half, so two of them meet if what they hold is within the room and two
        // tolerances more. The addition is for turning points that were left out in Divided, past
        // which a piece can reach a little out of the box round its ends.
        parts_.push_back(part);
        boxes_.push_back(
            Box::Round({extent.xMin, extent.yMin}, {extent.xMax, extent.yMax}, (room_ + kHook * tolerances_.xy) / 2));
    }

    DividedCurve Divided(const PolySegment& segment) const {
        DividedCurve divided{segment.vertex, false, CoreOf(segment, tolerances_), {}};
        const auto* const arc = std::get_if<CircularArcCore>(&divided.core);
        // An arc without a bend is handled as a line, but keeps its vertex and is reported as a
        // curve.
        if (arc && arc->form == CircularArcCore::Form::Line) divided.core = LineCore{segment.from, segment.to};
        divided.ends[0] = {0, segment.from};
        const auto isFar = [&](const WKSPoint& a, const WKSPoint& b) {
            return Distance(a, b) > kHook * tolerances_.xy;
        };
        const auto divide = [&](const auto& core) {
            const CurveView curve(core);
            // The first and the last break are the ends of the segment, which are set apart from
            // this loop.
            for (int i = 1; i + 1 < curve.breakCount; ++i) {
                const WKSPoint& point = curve.positions[i].point;
                // A break within two tolerances of the end before it, or of the segment's end, is
                // passed over. This keeps the pieces from getting shorter than that.
                if (!isFar(point, divided.ends[divided.last].point) || !isFar(point, segment.to)) continue;
                divided.ends[++divided.last] = {curve.breaks[i], point};
            }
        };
        std::visit(divide, divided.core);
        divided.ends[++divided.last] = {1, segment.to};
        return divided;
    }
    // Dresses a line up as a curve of one piece, so that the comparison needs no case of its own
    // for lines. The vertex is not used, because Add drops what is marked as a line.
    static DividedCurve LineOf(const BoxedPart& part) {
        return {0, true, LineCore{part.start.point, part.end.point}, {part.start, part.end}, 1};
    }

    // Of nested circles each pair comes here, so this must be quick.
    bool AreOnClearCircles(const BoxedPart& a, const BoxedPart& b) const {
        if (a.radius == 0 || b.radius == 0) return false;
        const double rounding = 1e-14 * (a.radius + b.radius + std::fabs(a.centre.x) + std::fabs(a.centre.y)),
                     room = reach_ + rounding, apart2 = SquaredDistance(a.centre, b.centre);
        // One circle lies inside the other, or the two lie side by side. With radii of 5 and 3 and
        // a room of 0.01, they are clear if the centres are less than 1.99 or more than 8.01
        // apart. Squares save the root, but lose the sign, so within has to be above zero first.
        const double within = std::fabs(a.radius - b.radius) - room, beside = a.radius + b.radius + room;
        return (within > 0 && apart2 < within * within) || apart2 > beside * beside;
    }

    void Compare(const DividedCurve& a, const BoxedPart& partOfA, const DividedCurve& b, const BoxedPart& partOfB) {
        // A part of one piece is compared over its own short extent, a whole arc piece by piece.
        // Either way the number of the piece goes along, for its ends tell whether the two have
        // one in common.
        const auto pieceOf = [](const DividedCurve& curve, const BoxedPart& part, int i) {
            return part.last == part.first + 1 ? Piece{curve, part.start, part.end} : curve.PieceAt(i);
        };
        for (int i = partOfA.first; i < partOfA.last; ++i) {
            const Piece first = pieceOf(a, partOfA, i);
            for (int k = partOfB.first; k < partOfB.last; ++k) Compare(first, i, pieceOf(b, partOfB, k), k);
        }
    }
    void CompareWithItself(const DividedCurve& curve) {
        for (int i = 0; i < curve.last; ++i) {
            for (int k = i + 1; k < curve.last; ++k) Compare(curve.PieceAt(i), i, curve.PieceAt(k), k);
        }
    }
    void Compare(const Piece& first, int pieceOfA, const Piece& second, int pieceOfB) {
        watch_.Spend(kWork);
        const DividedCurve &a = first.curve, &b = second.curve;
        // The cheap tests come first. This one is about the whole pieces, even if only parts of
        // them are compared, and what holds for the whole holds for its parts.
        if (IsDone() || PartAtCommonEnd(a, pieceOfA, b, pieceOfB)) return;
        std::vector<Tip> tips;
        // When FindTips says no, it has added the contact already, so there is nothing left to do.
        if (!MayMeet(first, second) || !FindTips(a, b, tips)) return;
        if (tips.empty()) Approach(first, second);
        else CompareBeyond(tips, first, second);
    }

    // Ends that two curves share, and those that neighbouring pieces of one curve do.
    bool AreCommon(const DividedCurve& a, int endOfA, const DividedCurve& b, int endOfB) const {
        // The same curve is recognised by its address. Where different curves are divided does not
        // count: if they come near to each other there, that is a contact and not a common end.
        if (&a == &b && endOfA == endOfB) return true;
        const bool areVertices = (endOfA == 0 || endOfA == a.last) && (endOfB == 0 || endOfB == b.last);
        return areVertices && Distance(a.ends[endOfA].point, b.ends[endOfB].point) <= tolerances_.xy;
    }

    // Whether two pieces leave a common end in ways that lie well apart.
    bool PartAtCommonEnd(const DividedCurve& a, int pieceOfA, const DividedCurve& b, int pieceOfB) const {
        for (const bool isForwardOnA : {true, false}) {
            for (const bool isForwardOnB : {true, false}) {
                // A way goes forward from the beginning of its piece or backward from its end. For
                // piece 2 these are ends 2 and 3.
                const Way first{a, pieceOfA + !isForwardOnA, isForwardOnA},
                    second{b, pieceOfB + !isForwardOnB, isForwardOnB};
                if (AreCommon(a, first.start, b, second.start) && Part(first, second)) return true;
            }
        }
        return false;
    }
    bool Part(const Way& a, const Way& b) const {
        const WKSPoint chordOfA = a.Next().point - a.Start().point, chordOfB = b.Next().point - b.Start().point,
                       tangentOfA = a.Direction(), tangentOfB = b.Direction();
        const double shorter = std::min(Length(chordOfA), Length(chordOfB));
        // All directions of one piece are at right angles or more to those of the other, so they
        // lead away from each other. Only the length is left to check.
        const bool leadOn = Dot(tangentOfA, tangentOfB) <= 0 && Dot(tangentOfA, chordOfB) <= 0 &&
                            Dot(chordOfA, tangentOfB) <= 0 && Dot(chordOfA, chordOfB) <= 0;
        if (leadOn) return shorter > reach_;
        // Seen from the common end, each piece lies in the wedge between its tangent and its
        // chord. The middle of the wedge and half its width give the angle that is free between
        // the two. With tangents at 0° and 90° and chords at 10° and 70°, the middles are at 5°
        // and 80°, and 75 - 5 - 10 leaves 60°.
        const WKSPoint middleOfA = Unit(tangentOfA + Unit(chordOfA)), middleOfB = Unit(tangentOfB + Unit(chordOfB));
        const double between = AngleBetween(middleOfA, middleOfB) - AngleBetween(tangentOfA, middleOfA) -
                               AngleBetween(tangentOfB, middleOfB);
        // At the far end of the shorter piece the wedges are this far apart: for 60° and a length
        // of 2, 1.73. The angle is capped at a right one, because the sine falls again beyond it.
        return between > 0 && shorter * std::sin(std::min(between, std::numbers::pi / 2)) > reach_;
    }
    static double AngleBetween(const WKSPoint& a, const WKSPoint& b) {
        // Without a sign, from 0 to π. Unlike an arc cosine it stays exact for small angles, and
        // the vectors may have any length.
        return std::atan2(std::fabs(Cross(a, b)), Dot(a, b));
    }

    // False when two curves never part. That is a contact in itself.
    bool FindTips(const DividedCurve& a, const DividedCurve& b, std::vector<Tip>& tips) {
        for (int endOfA = 0; endOfA <= a.last; ++endOfA) {
            // On one and the same curve each pair of ends is taken once.
            for (int endOfB = &a == &b ? endOfA : 0; endOfB <= b.last; ++endOfB) {
                if (!AreCommon(a, endOfA, b, endOfB)) continue;
                // At an inner division of a curve, one way leads back and the other on. At its
                // first and last end there is only one way, so there is nothing to compare. Two
                // curves, or the ends of a closed one, are followed inwards from their vertices.
                const bool isWithin = &a == &b && endOfA == endOfB;
                if (isWithin && (endOfA == 0 || endOfA == a.last)) continue;
                const Way first{a, endOfA, endOfA == 0}, second{b, endOfB, isWithin || endOfB == 0};
                if (!FindTip(first, second, tips.emplace_back())) return false;
            }
        }
        return true;
    }
    bool FindTip(const Way& a, const Way& b, Tip& tip) {
        constexpr double kBeyond = 1.5, kOfSize = 1e-12;  // nearer to their ends, positions on curves are inexact
        // Both ways have to reach the distances at which the gap is measured, so the nearer of the
        // two limits it.
        const double farthest = std::min(a.Farthest(), b.Farthest());
        const double least = std::max(2 * room_, kOfSize * std::max(a.curve.Size(), b.curve.Size()));
        double distance = std::min(least, farthest);
        const auto gapAt = [&](double way) { return Distance(a.At(way).point, b.At(way).point); };
        double gap = gapAt(distance);
        while (gap <= room_ && distance < farthest) {
            // It hardly grows faster than with the square of the distance.
            distance = std::min(std::clamp(std::sqrt(room_ / gap), 1.2, 4.0) * distance, farthest);
            // A gap of a quarter of the room doubles the distance. A gap of almost nothing takes
            // it four times as far, and one just short of the room still gains a fifth, so that
            // the loop comes to an end.
            gap = gapAt(distance);
        }
        const bool part = gap > room_;
        // The tip goes half as far again as the place where the gap was found wide enough.
        distance = std::min(kBeyond * distance, farthest);
        tip = {a.UpTo(distance), b.UpTo(distance)};
        if (!part) {
            // They are near to each other as far as the shorter way goes, so both stretches are
            // reported.
            Add(a.curve, tip.a.from, tip.a.to);
            Add(b.curve, tip.b.from, tip.b.to);
        }
        return part;
    }

    void CompareBeyond(std::span<const Tip> tips, const Piece& a, const Piece& b) {
        const std::vector<Piece> piecesOfB = CutAtTips(b, tips, &Tip::b);
        for (const Piece& first : CutAtTips(a, tips, &Tip::a)) {
            for (const Piece& second : piecesOfB) {
                // Only a pair that lies in one and the same tip is left out. A piece within a tip
                // is still compared with all that the other curve does outside it, since it may
                // come back there.
                const auto holds = [&](const Tip& tip) { return tip.a.Holds(first) && tip.b.Holds(second); };
                if (std::ranges::none_of(tips, holds)) Approach(first, second);
            }
        }
    }
    static std::vector<Piece> CutAtTips(const Piece& whole, std::span<const Tip> tips, TipExtent Tip::*extent) {
        std::vector<double> cuts;
        for (const Tip& tip : tips) {
            for (const double cut : {(tip.*extent).from, (tip.*extent).to}) {
                // Cuts at or beyond the ends of the piece would leave nothing on one side. The
                // parts begin and end with exactly the parameters of the tips, so Holds can
                // compare them without a tolerance.
                if (cut > whole.start.parameter && cut < whole.end.parameter) cuts.push_back(cut);
            }
        }
        std::ranges::sort(cuts);
        std::vector<Piece> pieces;
        SegmentPosition start = whole.start;
        for (const double cut : cuts) {
            const SegmentPosition end = whole.curve.PositionAt(cut);
            pieces.push_back({whole.curve, start, end});
            start = end;
        }
        pieces.push_back({whole.curve, start, whole.end});
        return pieces;
    }

    static bool AreWithin(double distance, const Piece& a, const Piece& b) {
        return AreLinesWithin(distance, a.start.point, a.end.point, b.start.point, b.end.point);
    }
    // No curve is farther from its line than its stray. If the lines are farther apart than the
    // reach and both strays, the curves cannot be within the reach.
    bool MayMeet(const Piece& a, const Piece& b) const { return AreWithin(reach_ + a.stray + b.stray, a, b); }

    // Whether a piece runs beside the other one all along. If it does, both are a contact as they stand: arcs that coincide
    // would be halved a million times.
    bool AddIfBeside(const Piece& piece, const Piece& other) {
        // Begins the wrong way round, so that the first point found sets both limits.
        double from = other.end.parameter, to = other.start.parameter;
        const auto isNear = [&](const WKSPoint& p) {
            const NearestPosition nearest = std::visit(
                [&](const auto& own) { return own.Nearest(p, ExtendNowhere, Tolerances{}); }, other.curve.core);
            from = std::min(from, nearest.parameter);
            to = std::max(to, nearest.parameter);
            // The nearest point is sought on the whole curve, and one outside the piece does not
            // count for it.
            return nearest.distance <= reach_ && nearest.parameter >= other.start.parameter &&
                   nearest.parameter <= other.end.parameter;
        };
        const double middle = (piece.start.parameter + piece.end.parameter) / 2;
        // The three points also give the extent on the other curve. It is used only if all of them
        // were near, and so have all been looked at.
        if (!isNear(piece.curve.PositionAt(middle).point) || !isNear(piece.start.point) || !isNear(piece.end.point)) {
            return false;
        }
        Add(piece.curve, piece.start.parameter, piece.end.parameter);
        Add(other.curve, from, to);
        return true;
    }

    // Whether a line or a circular arc lies all on one side of another arc's circle. Arcs that run beside each other would
    // have to be halved very often before their lines tell.
    bool StaysClearOfCircle(const Piece& piece, const Piece& other) const {
        const CircularArcCore *const circle = other.curve.Arc(), *const arc = piece.curve.Arc();
        if (!circle || !(arc || std::holds_alternative<LineCore>(piece.curve.core))) return false;
        // The whole circle is tested, not just the arc on it. So a no does not mean that the two
        // are near, only that this cannot tell.
        const bool isOutside = circle->DistanceFromCircle(piece.start.point) > 0;
        const auto isClear = [&](const WKSPoint& p) {
            const double distance = circle->DistanceFromCircle(p);
            return (distance > 0) == isOutside && std::fabs(distance) > reach_;
        };
        if (!isClear(piece.start.point) || !isClear(piece.end.point)) return false;
        if (!arc) {
            const WKSPoint &from = piece.start.point, &to = piece.end.point;
            // A line that passes outside a circle can be nearest to it between its ends.
            return isClear(ProjectPointOnLine(circle->center, from, to, ExtendNowhere, tolerances_).point);
        }
        // Between its ends it is nearest and farthest in line with both centres.
        const WKSPoint way = Unit(circle->center - arc->center);
        // A full turn, in parameters of the arc: 4 for a quarter of a circle. The facing parameter
        // may be a turn off from the piece, so it is tried one turn to either side as well.
        const double turn = 2 * std::numbers::pi / std::fabs(arc->sweep);
        for (const WKSPoint& direction : {way, -1 * way}) {
            const double facing = arc->ParameterFacing(direction);
            for (const double parameter : {facing - turn, facing, facing + turn}) {
                const bool isOnPiece = parameter > piece.start.parameter && parameter < piece.end.parameter;
                if (isOnPiece && !isClear(arc->PointAt(parameter))) return false;
            }
        }
        return true;
    }

    // The same of other curves. How far a piece is from another curve changes evenly between a few points, or the piece is
    // still too long to tell.
    bool StaysBeside(const Piece& piece, const Piece& other) const {
        constexpr int kPoints = 5;
        double distances[kPoints], least = HUGE_VAL, bend = 0;
        for (int i = 0; i < kPoints; ++i) {
            const double ratio = i / (kPoints - 1.0);
            const WKSPoint p =
                piece.curve.PositionAt(std::lerp(piece.start.parameter, piece.end.parameter, ratio)).point;
            const NearestPosition nearest = std::visit(
                [&](const auto& core) { return core.Nearest(p, ExtendNowhere, Tolerances{}); }, other.curve.core);
            // Signed by the side, so that a change of sign shows that the piece has gone over to
            // the other side.
            distances[i] = nearest.right ? nearest.distance : -nearest.distance;
            least = std::min(least, nearest.distance);
            if (least <= reach_ || distances[i] * distances[0] < 0) return false;
            // Zero if three neighbouring distances change evenly. The same is done below for the
            // two ends and the middle.
            if (i > 1) bend = std::max(bend, std::fabs(distances[i - 2] - 2 * distances[i - 1] + distances[i]));
        }
        bend = std::max(bend, std::fabs(distances[0] - 2 * distances[2] + distances[4]));
        // For distances of 3, 2, 2, 2, 3 the bend is 2, from the ends and the middle. With a reach
        // of 0.5 only 1.5 is to spare, so the answer is no and the pieces are halved further.
        return least - reach_ > bend;
    }
    bool StaysClearOf(const Piece& piece, const Piece& other) const {
        const auto isRound = [](const Piece& one) {
            return one.curve.Arc() || std::holds_alternative<LineCore>(one.curve.core);
        };
        return isRound(piece) && isRound(other) ? StaysClearOfCircle(piece, other) : StaysBeside(piece, other);
    }

    // Halves the pieces until they are far apart, or as good as straight.
    void Approach(const Piece& a, const Piece& b) {
        watch_.Spend(kWork);
        if (IsDone() || !MayMeet(a, b) || StaysClearOf(a, b) || StaysClearOf(b, a)) return;
        // Curves that run along each other at about the reach could be halved for ever. In doubt, they are too near.
        if (halvings_++ > kMostHalvings * (parts_.size() + kMostHalvings)) {
            // The count is for the whole search: with 10 parts it allows 256 * 266 = 68096
            // halvings. After that, each pair that gets here is reported as it stands.
            Add(a.curve, a.start.parameter, a.end.parameter);
            Add(b.curve, b.start.parameter, b.end.parameter);
            return;
        }
        // Halving the one that strays more brings the sum of the strays down fastest, and with it
        // what MayMeet allows for.
        const bool halvesFirst = a.stray >= b.stray;
        const Piece& longer = halvesFirst ? a : b;
        const SegmentPosition middle = longer.curve.PositionAt((longer.start.parameter + longer.end.parameter) / 2);
        // Where the middle falls on an end, the coordinates are too coarse to halve the piece
        // again. The two lines decide then, without their strays.
        if (IsStraight(longer) || middle.point == longer.start.point || middle.point == longer.end.point) {
            if (!AreWithin(reach_, a, b)) return;
            Add(a.curve, a.start.parameter, a.end.parameter);
            Add(b.curve, b.start.parameter, b.end.parameter);
            return;
        }
        // Comes after the test for straight pieces, so those are settled by their lines and never
        // get here.
        if (AddIfBeside(a, b) || AddIfBeside(b, a)) return;
        for (const Piece& half : {Piece{longer.curve, longer.start, middle}, Piece{longer.curve, middle, longer.end}}) {
            if (halvesFirst) Approach(half, b);
            else Approach(a, half);
        }
    }
    bool IsStraight(const Piece& piece) const {
        constexpr double kOfReach = 1.0 / 16, kRounding = 1e-14;
        // The second limit is for very large curves, where a sixteenth of the reach may be finer
        // than the coordinates can tell.
        return piece.stray <= std::max(kOfReach * reach_, kRounding * piece.curve.Size());
    }

    void Add(const DividedCurve& curve, double from, double to) {
        if (!curve.isLine) contacts_.push_back({curve.vertex, from, to});
    }

    const PolycurveView& view_;
    const Watch watch_;
    const Tolerances tolerances_;
    const double reach_;  // what is no farther is too near
    const double room_;   // from a common end on, two curves are near to each other until they have it between them
    const bool findsAll_;
    // Filled by Divide and not changed after that. Part i belongs to box i.
    std::vector<DividedCurve> curves_;
    std::vector<BoxedPart> parts_;
    std::vector<Box> boxes_;
    std::vector<CurveContact> contacts_;
    size_t halvings_ = 0;
};

}  // namespace

bool HasCurveContact(const PolycurveView& view, double tolerance, const Watch& watch) {
    // Without curves there is nothing to find, as lines are not compared with each other.
    return view.HasCurves() && !ContactSearch(view, tolerance, watch, false).Run().empty();
}

std::vector<CurveContact> FindCurveContacts(const PolycurveView& view, double tolerance, const Watch& watch) {
    if (!view.HasCurves()) return {};
    std::vector<CurveContact> contacts = ContactSearch(view, tolerance, watch, true).Run();
    // Ranges of one segment come together, ordered by where they begin. So each has to be compared
    // with the last one kept only.
    std::ranges::sort(contacts, {}, [](const CurveContact& one) { return std::pair(one.vertex, one.from); });
    size_t kept = 0;
    for (const CurveContact& next : contacts) {
        const bool goesOn = kept > 0 && contacts[kept - 1].vertex == next.vertex && next.from <= contacts[kept - 1].to;
        // The maximum is needed because a range can lie within the one before it. From 0.1–0.4,
        // 0.3–0.6 and 0.8–0.9 of one segment, 0.1–0.6 and 0.8–0.9 are left.
        if (goesOn) contacts[kept - 1].to = std::max(contacts[kept - 1].to, next.to);
        else contacts[kept++] = next;
    }
    contacts.resize(kept);
    return contacts;
}

}  // namespace ZEPH::topology
