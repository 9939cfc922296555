// Buffers come back from the topology engine with their arcs. Nearly always these end where the curves themselves cross, and
// nothing is left to do. Results of an arrangement, 1 in 60,000, need more: most have ends of arcs to move. Some have an arc that
// will not have it and stays lines, or one that leads nearly all round, and a few are not simple after that.

#include "operators/topologybridge/TopologyBuffers.h"

#include <cmath>

#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/RingGroups.h"
#include "geometry/polycurves/editing/Densify.h"
#include "operators/topologybridge/FlatBuffers.h"
#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologySimplify.h"
#include "topology/base/Watch.h"
#include "topology/buffer/BufferCurve.h"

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

    // Moves the ends to where the curves themselves cross. Where that would use up a line, or turn it round, they stay, and
    // the arc has to do with them. From one that lies too far inside of its circle, its first line stays a line.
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

// The circles that a job's arcs lie on, by number of curve. Arcs that cannot be followed are buffered as lines, like other
// curves.
std::vector<topology::Circle> CirclesOf(const TopologyJob& job) {
    std::vector<topology::Circle> circles;
    for (const AnySegment& curve : job.Curves()) {
        const auto* const arc = std::get_if<CircularArcCore>(&curve);
        const bool isArc = arc && topology::CanBeFollowed(*arc, job.Frame().tolerance);
        circles.push_back(isArc ? topology::Circle{arc->center, arc->radius} : topology::Circle{{0, 0}, 0});
    }
    return circles;
}

}  // namespace

// The arc between the ends of its piece; all round where these are one.
static CircularArcCore ArcOf(const topology::BufferShape& buffer, const topology::CurvePiece& piece) {
    const WKSPoint *const first = &buffer.shape.points[piece.first], &last = first[piece.count];
    const WKSPoint centre = buffer.circles[static_cast<size_t>(piece.curve)].centre;
    return ArcAbout(centre, *first, last, piece.from > piece.to, false);
}

// Whether a piece leads nearly all round its circle, and has ends that may lie beside it. The centre hangs on these then, and
// would move far with them.
static bool IsBetterHalved(const topology::BufferShape& buffer, const topology::CurvePiece& piece, double tolerance) {
    const WKSPoint *const first = &buffer.shape.points[piece.first], &last = first[piece.count];
    const topology::Circle& circle = buffer.circles[static_cast<size_t>(piece.curve)];
    if (piece.count < 3 || *first == last || Distance(*first, last) >= circle.radius / 2) return false;
    const double sure = 0.01 * tolerance;
    return Distance(*first, first[piece.count / 2]) > circle.radius &&
           !(buffer.isExact && IsOn(circle, *first, sure) && IsOn(circle, last, sure));
}

// The arc of each piece as its curve.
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

// An area that shrinks by just half its width leaves nothing, but the lines that stand for its arcs may leave slivers as wide
// as they stray from these.
static PolycurveData WithoutSlivers(PolycurveData&& areas, double deviation) {
    const PolycurveView view = areas.View();
    PolycurveData kept{.attributes = areas.attributes, .areas = true};
    for (size_t shell = 0, end = 0; shell < view.PartCount(); shell = end) {
        double area = 0;
        do area += AreaOfPart(view, end++);
        while (end < view.PartCount() && AreaOfPart(view, end) < 0);
        PolycurveData polygon{.attributes = areas.attributes, .areas = true};
        polygon.AppendParts(view, shell, end);
        const double width = 2 * area / Length(polygon.View());
        if (width > deviation) kept.Append(polygon.View());
    }
    return kept;
}

// Whether there are points, lines or polygons that can be buffered one by one, or the halves of a line. The band beside an area is
// not the union of those beside its polygons.
static bool IsDivisible(const topology::Operand& input, const topology::BufferStyle& style) {
    constexpr size_t kFewPoints = 8;
    const PolycurveView& view = input.view;
    if (input.kind == topology::Kind::Points) return view.points.size() > 1;
    if (input.kind == topology::Kind::Lines) {
        using Style = topology::BufferStyle;
        const bool isRound =
            style.side == Style::Side::Both && style.ends == Style::End::Round && style.joins == Style::Join::Round;
        return view.PartCount() > 1 || (isRound && view.points.size() > kFewPoints);
    }
    if (view.PartCount() < 2) return false;
    size_t shells = 0;
    for (size_t part = 0; part < view.PartCount(); ++part) shells += AreaOfPart(view, part) > 0;
    return shells > 1 && input.isSimple && !style.outsideOnly;
}

static std::vector<PolycurveData> Divide(const topology::Operand& input) {
    const PolycurveView& view = input.view;
    std::vector<PolycurveData> pieces;
    if (input.kind == topology::Kind::Points) {
        for (const WKSPoint& point : view.points) pieces.push_back({.points = {point}, .partStarts = {0}});
    } else if (input.kind == topology::Kind::Lines && view.PartCount() == 1) {
        const size_t middle = view.points.size() / 2;
        pieces = {RunOf(view, 0, middle + 1), RunOf(view, middle, view.points.size())};
    } else if (input.kind == topology::Kind::Lines) {
        for (size_t part = 0; part < view.PartCount(); ++part) {
            pieces.emplace_back().AppendParts(view, part, part + 1);
        }
    } else if (const RingGroups rings = GroupRings(view, {}); !rings.owners.empty()) {
        for (const uint32_t ring : rings.Order()) {
            if (!rings.IsHole(ring)) pieces.push_back({.areas = true});
            pieces.back().AppendParts(view, ring, ring + 1);
        }
    }
    return pieces;
}

// How far lines may stray from curves of the source. Where it is an edge of the buffer, the buffer has to fit it, and what lies on
// its other side, whatever their distances. Circular arcs are followed themselves.
static double FitBesideSource(const PolycurveView& source, ISpatialReference* reference,
                              const topology::BufferStyle& style) {
    const bool showsSource = source.areas ? style.outsideOnly : style.side != topology::BufferStyle::Side::Both;
    const auto isArc = [](const CurveRecord& curve) { return curve.Kind() == CircularArcCore::kRecordKind; };
    if (!showsSource || std::ranges::all_of(source.curves, isArc)) return HUGE_VAL;
    // Within the tolerance. Where no reference gives one, a millimetre in a kilometre.
    constexpr double kOfSize = 1e-6;
    const bool hasTolerance = reference && HasValue(PrecisionOf(reference).Tolerance(Ordinate::XY));
    return hasTolerance ? 0 : kOfSize * MaxDimension(EnvelopeOf(source));
}

// Nothing where it takes an arrangement, and that may not be.
static std::optional<PolycurveData> BufferAtOnce(const topology::Operand& input, double distance,
                                                 ISpatialReference* reference, const topology::BufferStyle& style,
                                                 const topology::Progress& progress, bool mayArrange) {
    const double reach = std::fabs(distance);
    // Of lines from the arcs about corners. Those along the source's own curves are finer, so that what has grown can shrink
    // again without a loss.
    double deviation = reach / 1000;
    if (style.deviation > 0) deviation = std::min(deviation, style.deviation);
    const TopologyJob job(reference, {&input, 1}, 0, reach,
                          std::min(deviation / 10, FitBesideSource(input.view, reference, style)));
    topology::Feature feature = job.Features().front();
    if (distance != 0) feature.simple = input.isSimple;  // it is looked at with its true arcs
    const std::vector<topology::Circle> circles = CirclesOf(job);
    topology::Buffers buffers(job.Frame(), style, progress, circles);
    // Halves of a line would only be more exact where the lines that stand for arcs in an arrangement can be told from these.
    const bool isOneLine = input.kind == topology::Kind::Lines && input.view.PartCount() == 1;
    mayArrange |= isOneLine && deviation <= job.Frame().tolerance;
    std::optional<topology::BufferShape> made =
        mayArrange ? buffers.Make(feature, distance) : buffers.Trace(feature, distance);
    if (!made) return std::nullopt;
    topology::BufferShape& buffer = *made;
    if (!buffer.isExact) ArcEnds(buffer, job.Frame().tolerance, reach / 100).Sharpen();
    const TopologyCurves arcs = TakeArcs(buffer, job.Frame().tolerance);
    const double tolerance = buffer.isExact ? 0 : job.Frame().tolerance;
    PolycurveData result = FromTopology(std::move(buffer.shape), arcs, 0, true, tolerance);
    if (buffer.isExact) return result;
    // Ends of arcs that have moved may lie across other lines now.
    std::optional<PolycurveData> simple = TopologySimplifyShape(result.View(), reference);
    if (simple) result = std::move(*simple);
    return distance < 0 ? WithoutSlivers(std::move(result), deviation) : std::move(result);
}

static topology::BufferStyle WithArcs(topology::BufferStyle style) {
    style.arcs = true;
    style.deviation = 0;
    return style;
}

static bool BendsBothWays(const PolycurveView& outline) {
    bool bendsLeft = false, bendsRight = false;
    for (const CurveRecord& curve : outline.curves) {
        VisitCore(SegmentFrom(outline, outline.CurveStart(curve)), {}, [&](const auto& core) {
            const bool isLeft = Cross(core.DirectionAt(0), core.PointAt(0.5) - core.from) > 0;
            (isLeft ? bendsLeft : bendsRight) = true;
        });
    }
    return bendsLeft && bendsRight;
}

// With lines in the place of arcs, if these are wanted. A circle of any size gets as many as one with the greatest distance.
static PolycurveData AsAsked(PolycurveData&& buffer, double distance, ISpatialReference* reference,
                             const topology::BufferStyle& style) {
    if (style.arcs || !buffer.View().HasCurves()) return std::move(buffer);
    const double deviation = style.deviation > 0 ? style.deviation : distance / 1000;
    const Fineness fineness{.maxDeviation = deviation, .maxTurn = topology::ArcSteps::WidestStep(distance, deviation)};
    PolycurveData lines = CurvesAsLines(buffer.View(), fineness, {});
    // Where arcs bend towards each other from both sides of a gap, their lines may cross.
    if (!BendsBothWays(buffer.View())) return lines;
    std::optional<PolycurveData> simple = TopologySimplifyShape(lines.View(), reference);
    return simple ? std::move(*simple) : std::move(lines);
}

// Buffers become one while they have their true arcs. That is quicker and more exact than with lines, which take the place of
// the arcs afterwards.
static PolycurveData UnionOfBuffers(std::span<const topology::Operand> inputs, std::span<const double> distances,
                                    ISpatialReference* reference, const topology::BufferStyle& style,
                                    const topology::Progress& progress) {
    const topology::BufferStyle withArcs = WithArcs(style);
    const topology::Progress told = topology::Throttled(progress);
    double done = 0, share = 0.5 / static_cast<double>(inputs.size());  // the union is the other half
    topology::Progress ofAll;
    if (progress) ofAll = [&](double part) { return told(done + part * share); };
    std::vector<PolycurveData> buffers;
    std::vector<topology::Operand> areas;
    buffers.reserve(inputs.size());
    double farthest = 0;
    for (size_t i = 0; i < inputs.size(); ++i, done += share) {
        const double distance = distances[distances.size() == 1 ? 0 : i];
        farthest = std::max(farthest, std::fabs(distance));
        buffers.push_back(distance == 0 ? CopyOf(inputs[i].view)
                                        : TopologyBuffer({&inputs[i], 1}, {&distance, 1}, reference, withArcs, ofAll));
        areas.emplace_back(buffers.back().View(), distance != 0 || inputs[i].isSimple);
    }
    share = 0.5;
    return AsAsked(UnionOf(areas, reference, 0, ofAll), farthest, reference, style);
}

static bool HasCurvesAndFlatEnds(const topology::Operand& input, const topology::BufferStyle& style) {
    return input.kind == topology::Kind::Lines && input.view.HasCurves() &&
           style.ends == topology::BufferStyle::End::Flat && style.side == topology::BufferStyle::Side::Both;
}

// Where pieces of one input touch, no walk finds a common outline.
static PolycurveData BufferOfPieces(const topology::Operand& input, double distance, ISpatialReference* reference,
                                    const topology::BufferStyle& style, const topology::Progress& progress) {
    const auto atOnce = [&](bool mayArrange) {
        return BufferAtOnce(input, distance, reference, style, progress, mayArrange);
    };
    if (!IsDivisible(input, style)) return *atOnce(true);
    if (input.kind != topology::Kind::Points && !HasCurvesAndFlatEnds(input, style)) {
        if (auto traced = atOnce(false)) return std::move(*traced);
    }
    const std::vector<PolycurveData> pieces = Divide(input);
    if (pieces.size() < 2) return *atOnce(true);
    std::vector<topology::Operand> operands;
    for (const PolycurveData& piece : pieces) {
        topology::Operand& operand = operands.emplace_back(piece.View(), input.kind);
        operand.isSimple = input.isSimple;
    }
    return UnionOfBuffers(operands, {&distance, 1}, reference, style, progress);
}

PolycurveData TopologyBuffer(std::span<const topology::Operand> inputs, std::span<const double> distances,
                             ISpatialReference* reference, const topology::BufferStyle& style,
                             const topology::Progress& progress) {
    // No curve can be divided finely enough for such a distance.
    if (!std::ranges::all_of(distances, [](double distance) { return std::isfinite(distance); })) {
        throw topology::kOutOfBounds;
    }
    if (inputs.size() != 1) return UnionOfBuffers(inputs, distances, reference, style, progress);
    if (HasCurvesAndFlatEnds(inputs[0], style) && inputs[0].view.PartCount() == 1) {
        return AsAsked(FlatBuffer(inputs[0].view, distances[0], reference, style, progress), distances[0], reference,
                       style);
    }
    return BufferOfPieces(inputs[0], distances[0], reference, style, progress);
}

}  // namespace ZEPH::operators
