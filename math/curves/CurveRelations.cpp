#include "math/curves/CurveRelations.h"

#include <limits>

namespace ZEPH {

namespace {

// Pairs of pieces are halved as long as they may hold points that are nearer than the best known ones.
class Approach {
public:
    Approach(const CurveView& a, const CurveView& b, double limit)
        : a_(a),
          b_(b),
          negligible_(std::max(1e-9 * (a.size + b.size), RoundingOf(a.from)) + kLeastLength),
          limit_(limit + negligible_) {}

    SegmentDistance Find() {
        for (const WKSPoint& p : {a_.from, a_.to}) {
            const NearestPosition onB = b_.Nearest(p);
            Consider({onB.distance, p, onB.point});
        }
        for (const WKSPoint& p : {b_.from, b_.to}) {
            const NearestPosition onA = a_.Nearest(p);
            Consider({onA.distance, onA.point, p});
        }
        for (int i = 1; i < a_.breakCount; ++i) {
            const CurvePiece a(a_, i);
            for (int k = 1; k < b_.breakCount; ++k) Search(a, CurvePiece(b_, k));
        }
        if (HasValue(s_)) Refine();
        return best_;
    }

private:
    // Some last digits of coordinates: no halving would tell more.
    static double RoundingOf(WKSPoint p) { return 2e-15 * (std::abs(p.x) + std::abs(p.y)); }

    bool Consider(const SegmentDistance& found) {
        if (!(found.distance < best_.distance)) return false;
        best_ = found;
        return true;
    }

    // The parameter of a straight piece need not run evenly, and no halving will make it so.
    SegmentPosition BesideChord(const CurveView& curve, const CurvePiece& piece, double bulge, WKSPoint onChord) const {
        if (bulge < negligible_ / 4) {
            const NearestPosition nearest = curve.Nearest(onChord);
            return {nearest.parameter, nearest.point};
        }
        const double ratio = ProjectOnLine(onChord, piece.first.point, piece.last.point).ratio;
        const double parameter = piece.start + (piece.end - piece.start) * ratio;
        return {parameter, curve.At(parameter).point};
    }

    // The height of the triangle between the chord and the tangents at both ends, which holds the curve.
    static double HeightOver(const CurvePiece& piece) {
        const WKSPoint chord = piece.last.point - piece.first.point;
        const double rise = std::abs(Cross(chord, piece.leaving)), fall = std::abs(Cross(chord, piece.arriving));
        const double turn = std::abs(Cross(piece.leaving, piece.arriving)) * Length(chord);
        return turn > 0 ? std::min({rise, fall, rise * fall / turn}) : std::min(rise, fall);
    }

    // Whether the piece bends away from all of the other one. Then its chord is no farther from that than the curve is, and
    // curves that run side by side soon tell apart where they are nearest.
    static bool BendsAway(const CurvePiece& piece, const CurvePiece& other, double heightOfOther) {
        const WKSPoint chord = piece.last.point - piece.first.point;
        const double side = Cross(chord, piece.leaving), reach = heightOfOther * Length(chord);
        const auto isBehind = [&](const WKSPoint& p) {
            return std::copysign(1.0, side) * Cross(chord, p - piece.first.point) < -reach;
        };
        return isBehind(other.first.point) && isBehind(other.last.point);
    }

    void Search(const CurvePiece& a, const CurvePiece& b) {
        const double enough = std::min(best_.distance - negligible_, limit_);
        if (!(Distance(a.Extent(), b.Extent()) < enough)) return;
        const SegmentDistance chords =
            DistanceLineSegments(a.first.point, a.last.point, b.first.point, b.last.point, {});
        const double bulgeA = HeightOver(a), bulgeB = HeightOver(b);
        const double nearerByA = BendsAway(a, b, bulgeB) ? 0 : bulgeA, nearerByB = BendsAway(b, a, bulgeA) ? 0 : bulgeB;
        if (!(chords.distance - nearerByA - nearerByB < enough)) return;
        if (bulgeA + bulgeB < negligible_ / 4) {
            // As good as straight, but their parameters need not run evenly: halving would get no further.
            const NearestPosition onA = a_.Nearest(chords.onA), onB = b_.Nearest(onA.point);
            if (Consider({onB.distance, onA.point, onB.point})) s_ = onA.parameter;
            return;
        }

        const SegmentPosition onA = BesideChord(a_, a, bulgeA, chords.onA),
                              onB = BesideChord(b_, b, bulgeB, chords.onB);
        if (Consider({Distance(onA.point, onB.point), onA.point, onB.point})) s_ = onA.parameter;

        halvings_.Count();
        const bool cutsA = bulgeA > bulgeB;
        if (const auto halves = cutsA ? a.Halves(a_) : b.Halves(b_)) {
            Search(cutsA ? halves->first : a, cutsA ? b : halves->first);
            Search(cutsA ? halves->second : a, cutsA ? b : halves->second);
        }
    }

    // To where the way over to the other curve stands square on this one.
    void Refine() {
        double s = s_, slant = 0, lastS = kNoValue, lastSlant = kNoValue;
        for (int i = 0; i < 8; ++i) {
            const CurveView::Position position = a_.At(s);
            const NearestPosition onB = b_.Nearest(position.point);
            Consider({onB.distance, position.point, onB.point});
            slant = Dot(position.point - onB.point, position.velocity);
            const double next = i == 0 ? s + 1e-6 : s - slant * (s - lastS) / (slant - lastSlant);
            if (!(next > 0 && next < 1) || next == s) return;
            lastS = s;
            lastSlant = slant;
            s = next;
        }
    }

    const CurveView &a_, &b_;
    const double negligible_, limit_;
    SegmentDistance best_{std::numeric_limits<double>::infinity(), kEmptyPoint, kEmptyPoint};
    double s_ = kNoValue;  // of the best points, when they are no ends
    Halvings halvings_;
};

}  // namespace

SegmentDistance DistanceApart(const CurveView& a, const CurveView& b, double limit) {
    return Approach(a, b, limit).Find();
}

// From one intersection to the next, the shorter curve keeps to one side.
static int SideOfShorter(const CurveView& shorter, const CurveView& longer, SegmentIntersections intersections,
                         double tolerance) {
    intersections.Add({shorter.to, 1, kNoValue, false});
    std::ranges::sort(intersections.Found(), {}, &SegmentIntersection::parameterA);
    // Either may start on the other.
    const NearestPosition otherStart = shorter.Nearest(longer.from);
    double start = tolerance >= otherStart.distance ? otherStart.parameter : 0;
    for (const SegmentIntersection& intersection : intersections.Found()) {
        if (!(intersection.parameterA > start)) continue;
        for (const double part : {0.5, 0.25, 0.75, 1.0}) {
            const NearestPosition nearest =
                longer.Nearest(shorter.At(start + part * (intersection.parameterA - start)).point);
            if (nearest.distance > tolerance) return nearest.right ? -1 : 1;
        }
        start = intersection.parameterA;
    }
    return 0;
}

int OrderByIntersections(const CurveView& a, const CurveView& b, const SegmentIntersections& intersections,
                         double tolerance) {
    return b.to.x < a.to.x ? -SideOfShorter(b, a, intersections.Exchanged(), tolerance)
                           : SideOfShorter(a, b, intersections, tolerance);
}

}  // namespace ZEPH
