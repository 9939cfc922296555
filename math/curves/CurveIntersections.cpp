// Both curves are cut into pieces that bend little. Two pieces whose rectangles meet are compared as heights over a
// common direction: what counts is the gap between them, a function of one variable. Where one slope stays above the
// other, it has one zero at most; where its own bend keeps its sign, two at most, with the smallest gap between them.
// What is not like that is halved until it is, or until the gap is known well enough.

#include "math/curves/CurveIntersections.h"

#include <cmath>
#include <tuple>

#include "math/base/NumericSolvers.h"

namespace ZEPH {

namespace {

// Pieces that turn by less than half a radian have heights over the direction between theirs.
constexpr double kLeastCosine = 0.8775825618903728;
// Curves that meet at less may stay together for a while.
constexpr double kParallel = 1e-3;

// Whether the second piece stays farther from the chord of the first one than its own curve.
bool StaysAside(const CurvePiece& a, const CurvePiece& b, double tolerance) {
    const WKSPoint across = LeftNormal(Unit(a.last.point - a.first.point));
    const double first = Dot(b.first.point - a.first.point, across), last = Dot(b.last.point - a.first.point, across);
    const double reach = a.Bulge() + b.Bulge() + tolerance;
    return std::min(first, last) > reach || std::max(first, last) < -reach;
}

// The first curve at s beside the second at t, where both have the same x.
struct Comparison {
    double s, t;
    WKSPoint onA, onB;
    double x, xPerS, xPerT;
    double gap, slopeA, slopeB;  // the gap is positive where the first one is higher

    double Slope() const { return slopeA - slopeB; }
    bool IsAbove() const { return gap > 0; }
    bool Rises() const { return Slope() > 0; }
    double Distance() const { return std::abs(gap) / std::sqrt(1 + slopeA * slopeA); }
};

// The gap from one point to another as the cubic that has their values and slopes.
struct Cubic {
    double low, high;  // it stays between these
    double bendAtStart, bendAtEnd;

    Cubic(const Comparison& l, const Comparison& r) {
        const double width = r.x - l.x, rise = r.gap - l.gap;
        const double afterL = l.gap + width / 3 * l.Slope(), beforeR = r.gap - width / 3 * r.Slope();
        std::tie(low, high) = std::minmax({l.gap, afterL, beforeR, r.gap});
        bendAtStart = (6 * rise / width - 4 * l.Slope() - 2 * r.Slope()) / width;
        bendAtEnd = (2 * l.Slope() + 4 * r.Slope() - 6 * rise / width) / width;
    }
};

// Where a curve nearly stands still, as at a cusp, its height is like no polynomial.
bool MoveEvenly(const Comparison& l, const Comparison& r) {
    const auto areAlike = [](double a, double b) { return a / b < 4 && b / a < 4; };
    return areAlike(l.xPerS, r.xPerS) && areAlike(l.xPerT, r.xPerT);
}

class CurveIntersection {
public:
    CurveIntersection(const CurveView& a, const CurveView& b, double tolerance) : a_(a), b_(b) {
        const auto magnitude = [](const WKSPoint& p) { return std::abs(p.x) + std::abs(p.y); };
        rounding_ = 1e-15 * (magnitude(a.from) + magnitude(b.from) + a.size + b.size) + kLeastLength;
        tolerance_ = std::max(tolerance, rounding_);
    }

    SegmentIntersections Find() {
        if (!(rounding_ < 1e100)) return {};  // beyond, and for NaN, nothing can be compared
        const WKSEnvelope extentA = ExtentOf(a_), extentB = ExtentOf(b_);
        if (Disjoint(extentA, extentB)) return {};
        MeetEnds(extentA, extentB);
        const bool overlap = FindOverlaps();
        MeetTips();
        MeetPieces();
        KeepNearMisses();

        std::sort(found_, found_ + foundCount_, [](const Found& l, const Found& r) { return l.s < r.s; });
        SegmentIntersections result;
        result.overlap = result.sameCarrier = overlap;
        for (int i = 0; i < foundCount_; ++i) {
            const Found& f = found_[i];
            result.Add({f.point, f.s, f.t, overlap || f.touches});
        }
        return result;
    }

private:
    struct Found {
        double s, t;
        WKSPoint point;
        bool isEnd, isParallel, touches;
    };
    // They come within the tolerance here, perhaps without touching.
    struct NearMiss {
        double s, t;
        WKSPoint onA, onB;

        bool operator<(const NearMiss& other) const {
            return SquaredDistance(onA, onB) < SquaredDistance(other.onA, other.onB);
        }
    };

    // Ends

    void MeetEnds(const WKSEnvelope& extentA, const WKSEnvelope& extentB) {
        for (const double s : {0.0, 1.0}) {
            for (const double t : {0.0, 1.0}) {
                const WKSPoint &p = s == 0 ? a_.from : a_.to, &q = t == 0 ? b_.from : b_.to;
                if (tolerance_ >= Distance(p, q)) AddEnd(s, t, p == q ? p : Midpoint(p, q));
            }
        }
        for (const double end : {0.0, 1.0}) {
            const WKSPoint &p = end == 0 ? a_.from : a_.to, &q = end == 0 ? b_.from : b_.to;
            if (Contains(extentB, p)) {
                const NearestPosition nearest = b_.Nearest(p);
                if (tolerance_ >= nearest.distance) AddEnd(end, nearest.parameter, nearest.point);
            }
            if (Contains(extentA, q)) {
                const NearestPosition nearest = a_.Nearest(q);
                if (tolerance_ >= nearest.distance) AddEnd(nearest.parameter, end, nearest.point);
            }
        }
    }

    WKSEnvelope ExtentOf(const CurveView& curve) const {
        WKSEnvelope extent = EnvelopeOf(curve.from, curve.to);
        for (int i = 1; i + 1 < curve.breakCount; ++i) extent = Union(extent, curve.positions[i].point);
        return Expanded(extent, tolerance_);
    }

    void AddEnd(double s, double t, const WKSPoint& p) {
        endsOnA_[endCount_] = s;
        endsOnB_[endCount_++] = t;
        for (int i = 0; i < foundCount_; ++i) {
            if (tolerance_ >= Distance(found_[i].point, p)) return;
        }
        const bool isCorner = (s == 0 || s == 1) && (t == 0 || t == 1);
        const double sine = std::abs(Cross(a_.DirectionAt(s), b_.DirectionAt(t)));
        Add({s, t, p, true, kParallel >= sine, !isCorner && 1e-8 >= sine});
    }

    // Curves that lie on one another do so from an end of one to an end of one.
    template <class Visit>
    void ForEachStretchAlong(const CurveView& curve, double* ends, const CurveView& other, Visit&& visit) const {
        static constexpr double kParts[] = {0.5, 0.27, 0.73, 0.11, 0.89, 0.03, 0.97, 0.39, 0.61};
        std::sort(ends, ends + endCount_);
        for (int i = 1; i < endCount_; ++i) {
            const double start = ends[i - 1], length = ends[i] - start;
            const auto pointAt = [&](double part) { return curve.At(start + part * length).point; };
            const auto isNear = [&](double part) { return tolerance_ >= other.Nearest(pointAt(part)).distance; };
            const auto leadsAway = [&](double part) { return Distance(pointAt(0), pointAt(part)) > tolerance_; };
            if (std::ranges::any_of(kParts, leadsAway) && std::ranges::all_of(kParts, isNear)) visit(start, ends[i]);
        }
    }

    bool FindOverlaps() {
        ForEachStretchAlong(a_, endsOnA_, b_, [&](double start, double end) {
            overlaps_[overlapCount_++] = {start, end};
        });
        // A curve that folds back on itself can hold the other one all along and still stray between its ends.
        bool found = overlapCount_ > 0;
        if (!found) ForEachStretchAlong(b_, endsOnB_, a_, [&](double, double) { found = true; });
        return found;
    }

    bool IsNear(double s, double distance) const { return distance >= b_.Nearest(a_.At(s).point).distance; }

    // Whether the first curve stays that near to the second between two parameters.
    bool StaysNear(double s0, double s1, double distance) const {
        for (const double part : {0.5, 0.25, 0.75, 0.1, 0.9}) {
            if (!IsNear(s0 + part * (s1 - s0), distance)) return false;
        }
        // Of two hairpins that lie on one another, one may reach farther.
        return std::all_of(a_.breaks, a_.breaks + a_.breakCount,
                           [&](double s) { return (s - s0) * (s - s1) >= 0 || IsNear(s, distance); });
    }

    // Where a curve turns round on the spot, it may point at the other one, and has no height beside it.
    template <class Visit>
    void ForEachTipNear(const CurveView& curve, const CurveView& other, Visit&& visit) const {
        for (int i = 1; i + 1 < curve.breakCount; ++i) {
            const CurveView::Position& tip = curve.positions[i];
            if (Length(tip.velocity) > 0.01 * curve.size) continue;
            const NearestPosition nearest = other.Nearest(tip.point);
            if (tolerance_ >= nearest.distance) visit(SegmentPosition{curve.breaks[i], tip.point}, nearest);
        }
    }

    void MeetTips() {
        const auto add = [&](const auto& onA, const auto& onB) {
            if (LiesInOverlap(onA.parameter, onA.parameter)) return;
            AddNearMiss(NearMiss{onA.parameter, onB.parameter, onA.point, onB.point});
        };
        ForEachTipNear(a_, b_, add);
        ForEachTipNear(b_, a_, [&](const SegmentPosition& onB, const NearestPosition& onA) { add(onA, onB); });
    }

    // Pieces

    void MeetPieces() {
        for (int i = 1; i < a_.breakCount; ++i) {
            const WKSEnvelope reach = Expanded(a_.ExtentOfPiece(i), tolerance_);
            for (int k = 1; k < b_.breakCount; ++k) {
                if (!Disjoint(reach, b_.ExtentOfPiece(k))) MeetPieces(CurvePiece(a_, i), CurvePiece(b_, k));
            }
        }
    }

    void MeetPieces(const CurvePiece& a, const CurvePiece& b) {
        if (Disjoint(Expanded(a.Extent(), tolerance_), b.Extent())) return;
        if (StaysAside(a, b, tolerance_) || StaysAside(b, a, tolerance_)) return;
        const double turnA = a.CosineOfTurn(), turnB = b.CosineOfTurn();
        if (!(std::min(turnA, turnB) < kLeastCosine)) {
            CompareHeights(a, b);
            return;
        }
        const bool cutsA = turnA < turnB;
        const CurvePiece& whole = cutsA ? a : b;
        if (rounding_ >= MaxDimension(whole.Extent())) return;
        halvings_.Count();
        if (const auto halves = whole.Halves(cutsA ? a_ : b_)) {
            MeetPieces(cutsA ? halves->first : a, cutsA ? b : halves->first);
            MeetPieces(cutsA ? halves->second : a, cutsA ? b : halves->second);
        }
    }

    // Heights

    double X(const WKSPoint& p) const { return Dot(p - origin_, along_); }

    Comparison Compare(double s, const CurveView::Position& a, double t, const CurveView::Position& b) const {
        const WKSPoint up = LeftNormal(along_);
        const double speedA = Dot(a.velocity, along_), speedB = Dot(b.velocity, along_);
        const double slopeA = Dot(a.velocity, up) / speedA, slopeB = Dot(b.velocity, up) / speedB;
        const WKSPoint apart = a.point - b.point;
        const double gap = Dot(apart, up) - slopeB * Dot(apart, along_);
        return {s, t, a.point, b.point, X(a.point), speedA, speedB, gap, slopeA, slopeB};
    }

    // The parameter where the curve reaches x, between one where x is lower and one where it is higher.
    double ParameterAtX(const CurveView& curve, double x, double low, double xLow, double high, double xHigh) const {
        const double guess = low + (x - xLow) / (xHigh - xLow) * (high - low);
        return SolveBracketed(
            std::min(low, high), std::max(low, high), low < high,
            [&](double parameter) {
                const CurveView::Position position = curve.At(parameter);
                return ValueAndSlope{X(position.point) - x, Dot(position.velocity, along_)};
            },
            guess);
    }

    Comparison CompareAt(double s, const Comparison& l, const Comparison& r) const {
        const CurveView::Position position = a_.At(s);
        const double t = l.t == r.t ? l.t : ParameterAtX(b_, X(position.point), l.t, l.x, r.t, r.x);
        return Compare(s, position, t, b_.At(t));
    }

    void CompareHeights(const CurvePiece& a, const CurvePiece& b) {
        const WKSPoint directionA = a.Direction(), directionB = b.Direction();
        const bool opposite = Dot(directionA, directionB) < 0;
        along_ = Unit(opposite ? directionA - directionB : directionA + directionB);
        origin_ = a.first.point;
        const CurveView::Position &leftOfB = opposite ? b.last : b.first, &rightOfB = opposite ? b.first : b.last;
        const double startOfB = opposite ? b.end : b.start, endOfB = opposite ? b.start : b.end;
        const double leftA = X(a.first.point), rightA = X(a.last.point);
        const double leftB = X(leftOfB.point), rightB = X(rightOfB.point);
        if (!(std::max(leftA, leftB) < std::min(rightA, rightB))) return;

        const auto compareWithB = [&](double s, const CurveView::Position& onA) {
            const double t = ParameterAtX(b_, X(onA.point), startOfB, leftB, endOfB, rightB);
            return Compare(s, onA, t, b_.At(t));
        };
        const auto compareWithA = [&](const CurveView::Position& onB, double t) {
            const double s = ParameterAtX(a_, X(onB.point), a.start, leftA, a.end, rightA);
            return Compare(s, a_.At(s), t, onB);
        };
        const Comparison l = leftA > leftB ? compareWithB(a.start, a.first) : compareWithA(leftOfB, startOfB);
        const Comparison r = rightA < rightB ? compareWithB(a.end, a.last) : compareWithA(rightOfB, endOfB);
        for (const Comparison* end : {&l, &r}) {
            // A zero on the seam between pieces may lie on neither side of it.
            if (8 * rounding_ >= std::abs(end->gap) && std::abs(end->Slope()) > 1e-6) AddCrossing(*end);
            else AddNearMiss(*end);
        }
        Search(l, r, 0);
    }

    void Search(const Comparison& l, const Comparison& r, int depth) {
        const auto [lowA, highA] = std::minmax(l.slopeA, r.slopeA);
        const auto [lowB, highB] = std::minmax(l.slopeB, r.slopeB);
        if (lowA > highB || lowB > highA) return SearchMonotone(l, r);
        const double reach = tolerance_ * std::sqrt(1 + std::max(lowA * lowA, highA * highA));
        const double width = r.x - l.x, mostChange = width * std::max(highA - lowB, highB - lowA);
        if (std::abs(l.gap + r.gap) - mostChange > 2 * reach || LiesInOverlap(l.s, r.s)) return;

        const double middle = (l.s + r.s) / 2;
        if (!(middle > l.s && middle < r.s)) return;
        const Comparison m = CompareAt(middle, l, r);
        if (!(m.x > l.x && m.x < r.x)) return SearchMonotone(l, r);
        if (rounding_ >= mostChange || depth == kDeepest) return SearchBend(l, m, r);
        halvings_.Count();

        if (MoveEvenly(l, r)) {
            const Cubic first(l, m), second(m, r);
            const double jump = std::abs(second.bendAtStart - first.bendAtEnd), error = width * width / 16 * jump;
            const double low = std::min(first.low, second.low), high = std::max(first.high, second.high);
            if (low - error > reach || high + error < -reach) return;
            const auto [leastBend, mostBend] =
                std::minmax({first.bendAtStart, first.bendAtEnd, second.bendAtStart, second.bendAtEnd});
            const bool isConvex = leastBend > 2 * jump || mostBend < -2 * jump;
            if (isConvex || rounding_ >= error) return SearchBend(l, m, r);
        }
        Search(l, m, depth + 1);
        Search(m, r, depth + 1);
    }

    // Where the gap turns back once at most.
    void SearchBend(const Comparison& l, const Comparison& m, const Comparison& r) {
        const bool rises = r.Rises();
        if (l.Rises() == rises) return SearchMonotone(l, r);
        const Comparison &before = m.Rises() == rises ? l : m, &after = m.Rises() == rises ? m : r;
        const double bend = (after.Slope() - before.Slope()) / (after.s - before.s);
        const double s = SolveBracketed(before.s, after.s, rises, [&](double parameter) {
            return ValueAndSlope{CompareAt(parameter, before, after).Slope(), bend};
        });
        const Comparison turn = CompareAt(s, before, after);
        const bool isTouch = rounding_ >= std::abs(turn.gap);
        if (isTouch || turn.IsAbove() == rises) {
            AddNearMiss(turn);
        } else {
            SearchMonotone(l, turn);
            SearchMonotone(turn, r);
        }
    }

    void SearchMonotone(const Comparison& l, const Comparison& r) {
        if (l.IsAbove() == r.IsAbove()) return;
        const double s = SolveBracketed(l.s, r.s, r.IsAbove(), [&](double parameter) {
            const Comparison at = CompareAt(parameter, l, r);
            return ValueAndSlope{at.gap, at.Slope() * at.xPerS};
        });
        AddCrossing(CompareAt(s, l, r));
    }

    // Results

    bool LiesInOverlap(double start, double end) const {
        return std::any_of(overlaps_, overlaps_ + overlapCount_,
                           [&](const auto& overlap) { return start >= overlap.start && end <= overlap.end; });
    }
    bool IsContact(const Comparison& at) const { return tolerance_ >= at.Distance() && !LiesInOverlap(at.s, at.s); }

    void AddCrossing(const Comparison& at) {
        if (!IsContact(at)) return;
        const WKSPoint p = Midpoint(at.onA, at.onB);
        const bool isParallel = kParallel >= std::abs(at.Slope());
        for (int i = 0; i < foundCount_; ++i) {
            const Found& known = found_[i];
            if ((known.isEnd ? 2 : 1) * tolerance_ >= Distance(known.point, p)) return;
            // Where they part slowly, rounding makes crossings far along.
            if (isParallel && known.isParallel && StaysNear(known.s, at.s, 8 * rounding_)) return;
        }
        Add({at.s, at.t, p, false, isParallel, isParallel && !ChangesSide(at.s)});
    }

    // Whether the first curve comes from one side of the second and leaves to the other.
    bool ChangesSide(double s) const {
        const auto sideFrom = [&](double way) {
            for (double step = way * tolerance_ / a_.size; s + step > 0 && s + step < 1; step *= 2) {
                const NearestPosition nearest = b_.Nearest(a_.At(s + step).point);
                if (nearest.distance > 8 * rounding_) return nearest.right ? -1 : 1;
            }
            return 0;
        };
        return sideFrom(-1) * sideFrom(1) < 0;
    }

    void AddNearMiss(const Comparison& at) {
        if (!IsContact(at)) return;
        // The point square across from the second curve is nearer than the one over it, unless the way bends sharply.
        const WKSPoint velocity = a_.At(at.s).velocity;
        const double s = std::clamp(at.s + Dot(at.onB - at.onA, velocity) / SquaredLength(velocity), 0.0, 1.0);
        AddNearMiss(std::min(NearMiss{at.s, at.t, at.onA, at.onB}, NearMiss{s, at.t, a_.At(s).point, at.onB}));
    }
    void AddNearMiss(const NearMiss& miss) {
        if (2 * tolerance_ >= Distance(miss.onA, miss.onB) && missCount_ < kMost) misses_[missCount_++] = miss;
    }

    // Of each stretch along which they are near without touching, the nearest point.
    void KeepNearMisses() {
        std::sort(misses_, misses_ + missCount_);
        for (const NearMiss& miss : std::span(misses_, missCount_)) {
            const WKSPoint p = Midpoint(miss.onA, miss.onB);
            const bool isKnown = std::any_of(found_, found_ + foundCount_, [&](const Found& known) {
                return tolerance_ >= Distance(known.point, p) || StaysNear(known.s, miss.s, tolerance_);
            });
            if (!isKnown) Add({miss.s, miss.t, p, false, true, true});
        }
    }

    void Add(const Found& found) {
        if (foundCount_ < kMost) found_[foundCount_++] = found;
    }

    static constexpr int kMost = 64, kDeepest = 40;
    static constexpr int kMostEnds = 8;  // four pairs of ends, and each end against the other curve

    const CurveView &a_, &b_;
    double tolerance_;
    double rounding_;              // of coordinates: what is nearer is one point
    WKSPoint origin_{}, along_{};  // of the heights

    Found found_[kMost];
    NearMiss misses_[kMost];
    double endsOnA_[kMostEnds], endsOnB_[kMostEnds];  // points where an end of either lies on the other curve
    struct {
        double start, end;
    } overlaps_[kMostEnds];
    int foundCount_ = 0, missCount_ = 0, endCount_ = 0, overlapCount_ = 0;
    Halvings halvings_;
};

}  // namespace

SegmentIntersections IntersectCurves(const CurveView& a, const CurveView& b, double tolerance) {
    return CurveIntersection(a, b, tolerance).Find();
}

}  // namespace ZEPH
