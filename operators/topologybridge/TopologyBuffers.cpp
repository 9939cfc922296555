#include "operators/topologybridge/TopologyBuffers.h"

#include <cmath>

#include "operators/topologybridge/TopologyTolerances.h"

namespace ZEPH::operators {

namespace {

bool IsOn(const topology::Circle& circle, WKSPoint p, double tolerance) {
    return std::fabs(Distance(circle.centre, p) - circle.radius) <= tolerance;
}

// Where two circles meet, or a circle and the line between two positions: the point nearest to p.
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

// Where an outline took an arrangement, its arcs were lines there, which cross a little inside of their circles.
class ArcEnds {
public:
    // What lies on the circle within half the tolerance is the end that the arc was drawn with.
    ArcEnds(topology::BufferShape& buffer, double tolerance, double reach)
        : buffer_(buffer), tolerance_(tolerance), reach_(reach) {}

    // Moves the ends to where the curves themselves cross. Where that would use up a line, or turn it round, the arc
    // stays as the lines that it was.
    void Sharpen() {
        ForEachArc([this](const Arc& arc) { MoveEnds(arc); });
        if (drawn_.empty()) return;
        ForEachArc([this](const Arc& arc) {
            const bool isSpoilt = IsSpoilt(arc.first, arc.last) || (!arc.meetsArc && IsSpoilt(arc.last, arc.next)) ||
                                  (!arc.followsArc && IsSpoilt(arc.previous, arc.first));
            if (!isSpoilt) return;
            MoveTo(arc.part, arc.first, drawn_[arc.first]);
            MoveTo(arc.part, arc.last, drawn_[arc.last]);
            arc.piece.count = 0;
        });
        std::erase_if(buffer_.shape.curves, [](const topology::CurvePiece& piece) { return piece.count == 0; });
    }

private:
    // With the points beside it, and the arcs that may begin and end there.
    struct Arc {
        const topology::Part& part;
        topology::CurvePiece &piece, &before, &after;
        uint32_t first, last, previous, next;
        bool followsArc, meetsArc;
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

    bool IsSpoilt(uint32_t from, uint32_t to) const {
        const WKSPoint way = Point(to) - Point(from), drawn = drawn_[to] - drawn_[from];
        return from != to && way != drawn && (Length(way) <= tolerance_ || Dot(way, drawn) <= 0);
    }

    const topology::Circle& CircleOf(const topology::CurvePiece& piece) const {
        return buffer_.circles[static_cast<size_t>(piece.curve)];
    }
    WKSPoint& Point(uint32_t i) const { return buffer_.shape.points[i]; }

    // A ring has its first point twice.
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

// Beside a circular arc a buffer ends on a circle about the same centre, and one that lies on one side alone ends on
// the arc itself too. The core has met lines in the place of the arc. Where the outline has run along such a circle it
// becomes an arc again.
class OffsetArcs {
public:
    OffsetArcs(std::span<const TopologyOperand> inputs, std::span<const double> distances,
               const topology::BufferStyle& style)
        : endsOnInput_(style.outsideOnly || style.side != topology::BufferStyle::Side::Both) {
        for (size_t i = 0; i < inputs.size(); ++i) {
            if (!inputs[i].view.HasCurves()) continue;
            const double distance = std::fabs(distances[distances.size() == 1 ? 0 : i]);
            for (const PolySegment& segment : Segments(inputs[i].view)) {
                if (segment.curve && segment.curve->Kind() == CircularArcCore::kRecordKind) Add(segment, distance);
            }
        }
    }

    void Restore(topology::BufferShape& buffer, double tolerance) const {
        if (circles_.empty()) return;
        std::vector<topology::CurvePiece> pieces;
        auto known = buffer.shape.curves.begin();
        const auto end = buffer.shape.curves.end();
        const std::span<WKSPoint> points = buffer.shape.points;
        double budget = 1e8;  // beyond it, what is left stays as lines
        for (const topology::Part& part : buffer.shape.parts) {
            const uint32_t last = part.first + part.count - 1;
            for (uint32_t i = part.first; i < last;) {
                if (known != end && known->first == i) {
                    i += known->count;
                    pieces.push_back(*known++);
                    continue;
                }
                const uint32_t limit = known != end ? std::min(known->first, last) : last;
                const auto follows = [&](const topology::Circle& circle, uint32_t line) {
                    const WKSPoint &a = points[line], &b = points[line + 1];
                    return IsOn(circle, a, tolerance) && IsOn(circle, b, tolerance) &&
                           IsOn(circle, Midpoint(a, b), 2 * tolerance);
                };
                const auto circle = (budget -= static_cast<double>(circles_.size())) < 0
                                        ? circles_.end()
                                        : std::ranges::find_if(circles_, [&](const auto& c) { return follows(c, i); });
                uint32_t next = i + 1;
                if (circle != circles_.end()) {
                    while (next < limit && follows(*circle, next)) ++next;
                    // All lines together, as a short one at a corner may run either way. A sliver runs there and back.
                    double swept = 0, turned = 0;
                    for (uint32_t k = i; k < next; ++k) {
                        const double area = Cross(points[k] - circle->centre, points[k + 1] - circle->centre);
                        swept += area;
                        turned += std::fabs(area);
                    }
                    if (next - i >= kFewestLines && std::fabs(swept) > kOneWay * turned) {
                        const double from = swept > 0 ? 1 : 0;
                        pieces.push_back({i, next - i, static_cast<int32_t>(buffer.circles.size()), from, 1 - from});
                        buffer.circles.push_back(*circle);
                        if (next - i + 1 == part.count) {  // a whole ring: it has no end that another curve could set
                            const WKSPoint start = circle->centre + circle->radius * Unit(points[i] - circle->centre);
                            points[i] = points[next] = start;
                        }
                    }
                }
                i = next;
            }
        }
        buffer.shape.curves = std::move(pieces);
    }

private:
    static constexpr uint32_t kFewestLines = 3;
    static constexpr double kOneWay = 0.9;

    void Add(const PolySegment& segment, double distance) {
        VisitCore(segment, Tolerances{}, [&](const auto& core) {
            if constexpr (std::is_same_v<std::decay_t<decltype(core)>, CircularArcCore>) {
                if (core.form != CircularArcCore::Form::Arc) return;
                const double radius = Distance(core.center, core.from);
                circles_.push_back({core.center, radius + distance});
                if (radius != distance) circles_.push_back({core.center, std::fabs(radius - distance)});
                if (endsOnInput_) circles_.push_back({core.center, radius});
            }
        });
    }

    const bool endsOnInput_;
    std::vector<topology::Circle> circles_;
};

}  // namespace

// The arc between the ends of its piece.
static CircularArcCore ArcOf(const topology::BufferShape& buffer, const topology::CurvePiece& piece) {
    const std::span points = std::span(buffer.shape.points).subspan(piece.first, piece.count + 1);
    const WKSPoint centre = buffer.circles[static_cast<size_t>(piece.curve)].centre;
    const bool isCounterClockwise = piece.from > piece.to;
    if (points.front() == points.back()) return FullCircle(centre, points.front(), isCounterClockwise);
    const CircularArcCore arc = ArcAbout(centre, points.front(), points.back(), isCounterClockwise, false);
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i) length += Distance(points[i - 1], points[i]);
    // Where the ends of a short arc have moved past each other, it must not lead all round the circle.
    const bool isTurned = arc.Length() > 2 * length;
    return isTurned ? ArcAbout(centre, points.front(), points.back(), !isCounterClockwise, false) : arc;
}

static PolycurveData WithArcs(const topology::BufferShape& buffer) {
    const topology::Shape& shape = buffer.shape;
    PolycurveData result{.areas = true};
    size_t vertices = shape.points.size();
    for (const topology::CurvePiece& piece : shape.curves) vertices -= piece.count - 1;
    result.points.reserve(vertices);
    result.partStarts.reserve(shape.parts.size());
    result.curves.reserve(shape.curves.size());
    auto piece = shape.curves.begin();
    for (const topology::Part& part : shape.parts) {
        result.StartPart();
        for (uint32_t i = part.first; i < part.first + part.count; ++i) {
            result.Add(shape.points[i]);
            if (piece == shape.curves.end() || piece->first != i) continue;
            if (const CircularArcCore arc = ArcOf(buffer, *piece); !arc.IsEmpty()) {
                result.curves.push_back(RecordOf(arc, result.points.size() - 1));
                i += piece->count - 1;
            }
            ++piece;
        }
    }
    return result;
}

// How far the lines that are buffered may stray from true curves. Circular arcs get their circles back afterwards.
static double DeviationOf(ISpatialReference* reference, double distance) {
    constexpr double kUsual = 0.001, kOfDistance = 1e-5;
    return std::max(reference ? TopologyTolerancesOf(*reference).snap : kUsual, kOfDistance * distance);
}

PolycurveData TopologyBuffer(std::span<const TopologyOperand> inputs, std::span<const double> distances,
                             ISpatialReference* reference, const topology::BufferStyle& style,
                             const topology::Progress& progress) {
    double farthest = 0;
    for (double distance : distances) farthest = std::max(farthest, std::fabs(distance));
    const TopologyJob job(reference, inputs, 0, farthest, DeviationOf(reference, farthest));
    topology::BufferShape buffer =
        topology::Buffers(job.Frame(), style, progress ? progress : job.Progress()).Unite(job.Features(), distances);
    // The outline may cut corners by a part of its deviation.
    const double deviation = style.deviation > 0 ? style.deviation : farthest / 1000;
    if (style.arcs)
        OffsetArcs(inputs, distances, style).Restore(buffer, std::max(2 * job.Frame().tolerance, deviation / 2));
    ArcEnds(buffer, job.Frame().tolerance, farthest / 100).Sharpen();
    return buffer.shape.curves.empty() ? FromTopology(std::move(buffer.shape), {}, 0, true, job.Frame())
                                       : WithArcs(buffer);
}

}  // namespace ZEPH::operators
