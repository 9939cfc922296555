#include "operators/topologybridge/BufferOutlines.h"

#include <cmath>

#include "operators/topologybridge/TopologyShapes.h"

namespace ZEPH::operators {

namespace {

bool IsOn(const topology::Circle& circle, WKSPoint p, double tolerance) {
    return std::fabs(Distance(circle.centre, p) - circle.radius) <= tolerance;
}

// Of the points where two circles cross, or a circle and the line through p and another point, the one nearest to p. That is p
// itself where they do not.
WKSPoint IntersectionOf(const topology::Circle& a, const topology::Circle& b, WKSPoint p) {
    const WKSPoint between = b.centre - a.centre;
    const double distance2 = SquaredLength(between);
    const double along = (a.radius * a.radius - b.radius * b.radius + distance2) / (2 * distance2);
    const double aside2 = a.radius * a.radius / distance2 - along * along;
    if (!(aside2 >= 0)) return p;
    const WKSPoint middle = a.centre + along * between, aside = std::sqrt(aside2) * WKSPoint{between.y, -between.x};
    return SquaredDistance(p, middle + aside) < SquaredDistance(p, middle - aside) ? middle + aside : middle - aside;
}
WKSPoint IntersectionOf(const topology::Circle& circle, WKSPoint other, WKSPoint p) {
    const WKSPoint along = Unit(p - other);
    const double foot = Dot(circle.centre - other, along), height = Cross(along, circle.centre - other);
    const double half2 = circle.radius * circle.radius - height * height;
    if (!(half2 >= 0)) return p;
    const double way = Distance(other, p), half = std::sqrt(half2);
    return other + (std::fabs(foot + half - way) < std::fabs(foot - half - way) ? foot + half : foot - half) * along;
}

// Moves the ends of arcs onto their circles.
class ArcEnds {
public:
    // An end within half the tolerance of its circle is the one that the arc was drawn with, and stays.
    ArcEnds(topology::BufferShape& buffer, double tolerance, double reach)
        : buffer_(buffer), tolerance_(tolerance), reach_(reach) {}

    // An end stays where moving it would use up the line beside it, or turn that round. The arc then begins there if it is near
    // enough to the circle, and else one line further on.
    void Sharpen() {
        ForEachArc([this](const Arc& arc) { MoveEnds(arc); });
        if (drawn_.empty()) return;
        ForEachArc([this](const Arc& arc) {
            const bool isSpoilt = IsSpoilt(arc.first, arc.last) || (!arc.meetsArc && IsSpoilt(arc.last, arc.next)) ||
                                  (!arc.followsArc && IsSpoilt(arc.previous, arc.first));
            if (!isSpoilt) return;
            MoveTo(arc.part, arc.first, drawn_[arc.first]);
            MoveTo(arc.part, arc.last, drawn_[arc.last]);
            const auto isFit = [&](uint32_t end) { return IsOn(CircleOf(arc.piece), Point(end), tolerance_); };
            const uint32_t atStart = !isFit(arc.first), atEnd = !isFit(arc.last);
            arc.piece.first += atStart;
            arc.piece.count -= std::min(atStart + atEnd, arc.piece.count);
        });
        std::erase_if(buffer_.shape.curves, [](const topology::CurvePiece& piece) { return piece.count == 0; });
    }

private:
    // An arc of a ring, the arcs before and after it, and by number its ends and the points next to them.
    struct Arc {
        const topology::Part& part;
        topology::CurvePiece &piece, &before, &after;
        uint32_t first, last, previous, next;
        bool followsArc, meetsArc;  // those before and after it share its ends
    };

    template <class Visit>
    void ForEachArc(Visit&& visit) const {
        std::vector<topology::CurvePiece>& pieces = buffer_.shape.curves;
        auto end = pieces.begin();
        for (const topology::Part& part : buffer_.shape.parts) {
            const auto begin = end;
            const uint32_t close = part.first + part.count - 1;  // the ring's first point again
            while (end != pieces.end() && end->first < close) ++end;
            for (auto piece = begin; piece != end; ++piece) {
                topology::CurvePiece& before = piece != begin ? *(piece - 1) : *(end - 1);
                topology::CurvePiece& after = piece + 1 != end ? *(piece + 1) : *begin;
                const uint32_t first = piece->first, last = first + piece->count;
                const uint32_t arrival = first == part.first ? close : first, start = last == close ? part.first : last;
                visit(Arc{part, *piece, before, after, first, last, arrival - 1, start + 1,
                          before.first + before.count == arrival, after.first == start});
            }
        }
    }

    void MoveEnds(const Arc& arc) {
        const topology::Circle& circle = CircleOf(arc.piece);
        const WKSPoint first = Point(arc.first), last = Point(arc.last);
        if (arc.meetsArc) {
            const topology::Circle& other = CircleOf(arc.after);
            const bool isDrawn = IsOn(circle, last, tolerance_ / 2) && IsOn(other, last, tolerance_ / 2);
            if (!isDrawn) MoveTo(arc.part, arc.last, IntersectionOf(circle, other, last));
        } else if (!IsOn(circle, last, tolerance_ / 2)) {
            MoveTo(arc.part, arc.last, IntersectionOf(circle, Point(arc.next), last));
        }
        if (!arc.followsArc && !IsOn(circle, first, tolerance_ / 2)) {
            MoveTo(arc.part, arc.first, IntersectionOf(circle, Point(arc.previous), first));
        }
    }

    // Whether a line has become too short or turned round.
    bool IsSpoilt(uint32_t from, uint32_t to) const {
        const WKSPoint way = Point(to) - Point(from), drawn = drawn_[to] - drawn_[from];
        return from != to && way != drawn && (Length(way) <= tolerance_ || Dot(way, drawn) <= 0);
    }

    const topology::Circle& CircleOf(const topology::CurvePiece& piece) const {
        return buffer_.circles[static_cast<size_t>(piece.curve)];
    }
    WKSPoint& Point(uint32_t i) const { return buffer_.shape.points[i]; }

    // A ring has its first point twice. No point moves farther than the reach.
    void MoveTo(const topology::Part& part, uint32_t i, WKSPoint position) {
        const uint32_t last = part.first + part.count - 1;
        if (!IsFinite(position) || !(Distance(position, Point(i)) <= reach_)) return;
        if (drawn_.empty()) drawn_ = buffer_.shape.points;
        Point(i) = position;
        if (i == part.first || i == last) Point(part.first) = Point(last) = position;
    }

    topology::BufferShape& buffer_;
    const double tolerance_, reach_;
    std::vector<WKSPoint> drawn_;  // all points as they were; empty while none has moved
};

}  // namespace

// The arc between the ends of its piece; all round where these are one.
static CircularArcCore ArcOf(const topology::BufferShape& buffer, const topology::CurvePiece& piece) {
    const WKSPoint *const first = &buffer.shape.points[piece.first], &last = first[piece.count];
    const WKSPoint centre = buffer.circles[static_cast<size_t>(piece.curve)].centre;
    return ArcAbout(centre, *first, last, piece.from > piece.to, false);
}

// Whether a piece leads nearly all round its circle, and its ends may lie beside that. An arc through such ends would have its
// centre, which follows from them, far away.
static bool IsBetterHalved(const topology::BufferShape& buffer, const topology::CurvePiece& piece, double tolerance) {
    const WKSPoint *const first = &buffer.shape.points[piece.first], &last = first[piece.count];
    const topology::Circle& circle = buffer.circles[static_cast<size_t>(piece.curve)];
    if (piece.count < 3 || *first == last || Distance(*first, last) >= circle.radius / 2) return false;
    const double sure = 0.01 * tolerance;
    return Distance(*first, first[piece.count / 2]) > circle.radius &&
           !(buffer.isExact && IsOn(circle, *first, sure) && IsOn(circle, last, sure));
}

// Gives each piece its arc as its curve, or two.
static TopologyCurves TakeArcs(topology::BufferShape& buffer, double tolerance) {
    TopologyCurves arcs;
    std::vector<topology::CurvePiece> pieces;
    const auto add = [&](topology::CurvePiece piece, uint32_t start, uint32_t end) {
        piece.first += start;
        piece.count = end - start;
        pieces.push_back({piece.first, piece.count, static_cast<int32_t>(arcs.size()), 0, 1});
        arcs.push_back(ArcOf(buffer, piece));
    };
    arcs.reserve(buffer.shape.curves.size());
    pieces.reserve(buffer.shape.curves.size());
    for (const topology::CurvePiece& piece : buffer.shape.curves) {
        const uint32_t middle = IsBetterHalved(buffer, piece, tolerance) ? piece.count / 2 : 0;
        if (middle > 0) add(piece, 0, middle);
        add(piece, middle, piece.count);
    }
    buffer.shape.curves = std::move(pieces);
    return arcs;
}

PolycurveData WithTrueArcs(topology::BufferShape&& buffer, double tolerance, double reach) {
    if (!buffer.isExact) ArcEnds(buffer, tolerance, reach).Sharpen();
    const TopologyCurves arcs = TakeArcs(buffer, tolerance);
    return FromTopology(std::move(buffer.shape), arcs, 0, true, buffer.isExact ? 0 : tolerance);
}

}  // namespace ZEPH::operators
