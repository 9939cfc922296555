#include "math/polycurves/OffsetCurve.h"

#include "math/curves/CircularArcConstructions.h"
#include "math/curves/ParallelPositions.h"
#include "math/lines/VertexAttributes.h"
#include "math/polycurves/PartsAtJumps.h"
#include "math/polycurves/PolycurveEnds.h"

namespace ZEPH {

namespace {

// A segment of the source, with its parallel.
struct Piece {
    LineOrArc source, parallel;
    VertexAttributeRecord valuesAtFrom, valuesAtTo;
    uint32_t vertex;            // where its segment starts, or the one that it is a line of
    bool hasCollapsed = false;  // an arc whose parallel would lie beyond its centre
    // Where a line stands for the end of a curve, that of the curve.
    std::optional<WKSPoint> directionAtFrom{}, directionAtTo{};
    // Where its curve goes on round a tip that is narrower than the tolerance.
    bool hasTipAtFrom = false, hasTipAtTo = false;

    WKSPoint Direction(int end) const {
        if (const auto& own = end ? directionAtTo : directionAtFrom) return *own;
        return std::visit([end](const auto& core) { return core.DirectionAt(end); }, source);
    }
    // Its parallel leads on straight, beyond either end.
    bool LeadsOnAt(int end) const { return IsLine() && !hasCollapsed && !(end ? directionAtTo : directionAtFrom); }
    bool IsLine() const { return std::holds_alternative<LineCore>(source); }
};

LineOrArc ParallelOf(const LineCore& line, double distance) {
    const WKSPoint way = ZEPH::Scale(RightNormal(line.to - line.from), distance);
    return LineCore{line.from + way, line.to + way};
}
double RadiusOfParallel(const CircularArcCore& arc, double distance) {
    return arc.radius + (arc.IsCounterClockwise() ? distance : -distance);
}
LineOrArc ParallelOf(const CircularArcCore& arc, double distance) {
    return WithRadius(arc, RadiusOfParallel(arc, distance));
}

WKSPoint FromOf(const LineOrArc& segment) {
    return std::visit([](const auto& core) { return core.from; }, segment);
}
WKSPoint ToOf(const LineOrArc& segment) {
    return std::visit([](const auto& core) { return core.to; }, segment);
}

// One step of a join: a line, or an arc about a centre.
struct Step {
    WKSPoint to;
    WKSPoint center = kEmptyPoint;
    bool isLink = false;
};

// From a point on one parallel to a point on the next; these may lie beyond their ends.
struct Join {
    SegmentPosition end, start;
    int count = 0;
    Step steps[4]{};

    void Add(const Step& step) { steps[count++] = step; }
    // By a line from the end of the first parallel, or to the start of the next, unless it is there.
    void ComeFrom(const WKSPoint& p, double tolerance) {
        if (Distance(p, end.point) > tolerance) {
            std::copy_backward(steps, steps + count, steps + count + 1);
            steps[0] = {end.point};
            ++count;
        }
        end = {1, p};
    }
    void GoTo(const WKSPoint& p, double tolerance) {
        if (Distance(start.point, p) > tolerance) Add({p});
        else if (count > 0) steps[count - 1].to = p;
        start = {0, p};
    }
};

// What the last digits of the coordinates may add up to. Some spatial references have no tolerance, or one of 0.
double RoundingOf(const PolycurveView& view) {
    double largest = 0;
    for (const WKSPoint& p : view.points) largest = std::max({largest, std::abs(p.x), std::abs(p.y)});
    return 1e-12 * largest;
}

class Offsetter {
public:
    // With `sweep`, it is one, whose links and jumps are noted there.
    Offsetter(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances, Sweep* sweep)
        : view_(view),
          style_(style),
          tolerances_(tolerances),
          tolerance_(std::fmax(tolerances.XYInForceOr(0), RoundingOf(view))),
          reach_(std::abs(style.distance)),
          side_(style.distance > 0 ? 1 : -1),
          fineness_{style.distance, HasValue(style.deviation) ? style.deviation : 0.01 * reach_, tolerance_},
          leastCosine_(std::cos(std::min(1.1 * fineness_.MaxTurn(), std::numbers::pi))),
          sweep_(sweep),
          jumps_(JumpsOf(view, tolerances, tolerance_)),
          result_{.attributes = view.Attributes(), .areas = view.areas} {}

    PolycurveData Run() {
        for (size_t part = 0; part < view_.PartCount(); ++part) {
            ReadPart(part);
            if (!pieces_.empty()) OffsetPart(part, IsClosed(part));
        }
        return std::move(result_);
    }

    bool HasAllSegments() const { return hasAllSegments_; }

private:
    // The source

    static std::vector<int32_t> JumpsOf(const PolycurveView& view, Tolerances tolerances, double xyTolerance) {
        tolerances.xy = xyTolerance;
        return PartStartsWithJumps(view, kVertexZ | kVertexM, tolerances);
    }
    // The vertices at which heights or measures jump, from behind one vertex up to another of the same part.
    std::span<const int32_t> JumpsAfter(size_t vertex, size_t last) const {
        const auto first = std::ranges::upper_bound(jumps_, static_cast<int32_t>(vertex));
        const auto end = std::ranges::upper_bound(jumps_, static_cast<int32_t>(last));
        return first < end ? std::span(first, end) : std::span<const int32_t>();
    }

    bool IsClosed(size_t part) const {
        const std::span<const WKSPoint> points = view_.Part(part);
        return view_.areas || tolerance_ >= Distance(points.front(), points.back());
    }

    void ReadPart(size_t part) {
        pieces_.clear();
        for (const PolySegment& segment : Segments(view_, part, part + 1)) {
            const SegmentAttributeBlock ends = AttributesOf(view_, segment);
            vertex_ = segment.vertex;
            VisitCore(segment, tolerances_, [&](const auto& core) {
                using Core = std::decay_t<decltype(core)>;
                if constexpr (std::is_same_v<Core, LineCore>) {
                    AddPiece(core, ends.from, ends.to);
                } else if constexpr (std::is_same_v<Core, CircularArcCore>) {
                    if (core.form == CircularArcCore::Form::Arc) AddPiece(core, ends.from, ends.to);
                    else AddPiece(LineCore{core.from, core.to}, ends.from, ends.to);
                } else {
                    AddLines(core, ends);
                }
            });
        }
    }

    template <class Core>
    void AddLines(const Core& curve, const SegmentAttributeBlock& ends) {
        const size_t first = pieces_.size();
        WKSPoint from = curve.from;
        VertexAttributeRecord valuesAtFrom = ends.from;
        for (const SegmentPosition& position : PositionsForParallel(curve, fineness_)) {
            if (position.parameter == 0) continue;
            const VertexAttributeRecord values =
                position.parameter == 1 ? ends.to
                                        : Interpolate(ends, curve.RatioAt(position.parameter), view_.Attributes());
            AddPiece(LineCore{from, position.point}, valuesAtFrom, values);
            from = position.point;
            valuesAtFrom = values;
        }
        if (pieces_.size() == first) return;
        for (size_t i = first + 1; i < pieces_.size(); ++i) {
            pieces_[i].hasTipAtFrom = IsTip(pieces_[i - 1].Direction(1), pieces_[i].Direction(0));
        }
        LeanOnCurve(pieces_[first], 0, curve.DirectionAt(0));
        LeanOnCurve(pieces_.back(), 1, curve.DirectionAt(1));
    }

    // Whether a curve turns to the outer side within the tolerance. Elsewhere, the lines that stand for it follow each turn.
    bool IsTip(const WKSPoint& before, const WKSPoint& after) const {
        return Dot(before, after) < leastCosine_ && fineness_.OuterTurn(before, after) > 0;
    }

    // Begins or ends the parallel of a line beside the end of the curve that the line stands for. In a bend that is too narrow
    // for the distance that would turn it round.
    void LeanOnCurve(Piece& piece, int end, const WKSPoint& direction) {
        LineCore parallel = std::get<LineCore>(piece.parallel);
        const LineCore& source = std::get<LineCore>(piece.source);
        const WKSPoint along = source.DirectionAt(end);
        if (end ? IsTip(along, direction) : IsTip(direction, along)) {
            (end ? piece.hasTipAtTo : piece.hasTipAtFrom) = true;
            return;
        }
        (end ? parallel.to : parallel.from) =
            (end ? source.to : source.from) + ZEPH::Scale(RightNormal(direction), style_.distance);
        if (!(Dot(parallel.to - parallel.from, source.to - source.from) > 0)) return;
        piece.parallel = parallel;
        (end ? piece.directionAtTo : piece.directionAtFrom) = direction;
    }

    void AddPiece(const LineCore& line, const VertexAttributeRecord& from, const VertexAttributeRecord& to) {
        if (!(line.Length() > tolerance_)) return;
        pieces_.push_back({line, ParallelOf(line, style_.distance), from, to, vertex_});
    }
    void AddPiece(const CircularArcCore& arc, const VertexAttributeRecord& from, const VertexAttributeRecord& to) {
        if (!(arc.Length() > tolerance_)) return;
        if (RadiusOfParallel(arc, style_.distance) > tolerance_) {
            pieces_.push_back({arc, ParallelOf(arc, style_.distance), from, to, vertex_});
            return;
        }
        hasAllSegments_ = false;
        if (sweep_) {
            const LineCore ends{arc.from + style_.distance * RightNormal(arc.DirectionAt(0)),
                                arc.to + style_.distance * RightNormal(arc.DirectionAt(1))};
            pieces_.push_back({arc, ends, from, to, vertex_, true});
        }
    }

    // Corners

    // On the tangents of the source at its corner, beyond the reach of both parallels: closed as two lines are.
    Join JoinTangents(const Piece& a, const Piece& b, const WKSPoint& corner) const {
        const WKSPoint before = a.Direction(1), after = b.Direction(0);
        const WKSPoint normalA = side_ * RightNormal(before), normalB = side_ * RightNormal(after);
        // Of a slight turn, the difference would be mere rounding.
        const WKSPoint outwards =
            Dot(before, after) > 0 ? side_ * RightNormal(Unit(before + after)) : Unit(before - after);
        const double slant = Dot(outwards, normalA);  // of the distance to the length of the mitre
        const double limit = style_.limit;
        WKSPoint p, q;
        Join join;
        const auto add = [&](const WKSPoint& center) {
            const WKSPoint end = ToOf(a.parallel), start = FromOf(b.parallel);
            const bool runsOnA = a.LeadsOnAt(1), runsOnB = b.LeadsOnAt(0);
            join.end = runsOnA ? SegmentPosition{2, p} : SegmentPosition{1, end};
            join.start = runsOnB ? SegmentPosition{-1, q} : SegmentPosition{0, start};
            if (!runsOnA && p != end) join.Add({p});
            if (p != q) join.Add({q, center});
            if (!runsOnB && q != start) join.Add({start});
            return join;
        };
        if (reach_ <= (limit + tolerance_) * slant) {
            // Without a root, so that right angles keep whole numbers.
            const double cosine = Dot(before, after);
            p = q = corner + (cosine > -0.5 ? reach_ / (1 + cosine) * (normalA + normalB) : reach_ / slant * outwards);
            return add(kEmptyPoint);
        }
        if (style_.rounds) {
            const double radius = (reach_ - limit * slant) / (1 - slant);
            const WKSPoint center = corner + ((limit - reach_) / (1 - slant)) * outwards;
            p = center + radius * normalA;
            q = center + radius * normalB;
            return add(center);
        }
        const double halfWidth = (reach_ - limit * slant) / std::sqrt(1 - slant * slant);
        const WKSPoint middle = corner + limit * outwards, across = (side_ * halfWidth) * RightNormal(outwards);
        p = middle + across;
        q = middle - across;
        return add(kEmptyPoint);
    }

    // Along a circle for half a turn at most: from there on it comes back to where it was left.
    static bool LeadsOn(const LineOrArc& segment, double beyond) {
        const auto* const arc = std::get_if<CircularArcCore>(&segment);
        return beyond >= 0 && (!arc || beyond * std::abs(arc->sweep) <= std::numbers::pi);
    }

    // The intersection nearest to a point. Those that run on meet beyond the end of a and before the start of b.
    std::optional<SegmentIntersection> Meet(const LineOrArc& a, const LineOrArc& b, bool runOn,
                                            const WKSPoint& p) const {
        const SegmentIntersections met = IntersectAny(a, runOn ? ExtendCurveAtEnd : ExtendNowhere, b,
                                                      runOn ? ExtendCurveAtStart : ExtendNowhere, tolerances_);
        std::optional<SegmentIntersection> nearest;
        for (const SegmentIntersection& intersection : met.Found()) {
            if (runOn && !(LeadsOn(a, intersection.parameterA - 1) && LeadsOn(b, -intersection.parameterB))) continue;
            if (nearest && Distance(nearest->point, p) <= Distance(intersection.point, p)) continue;
            nearest = intersection;
        }
        return nearest;
    }

    // Where the parallels beside a slight turn overlap, they lie within the tolerance of each other, and have no intersection.
    // They meet in the mitre all the same. So do the curves that lines stand for, which may have none where those bend.
    std::optional<SegmentIntersection> MeetInMitre(const Piece& a, const LineOrArc& parallel, const Piece& b) const {
        const WKSPoint before = a.Direction(1), after = b.Direction(0);
        const double cosine = Dot(before, after);
        if (!(cosine > 0)) return std::nullopt;
        const WKSPoint mitre = ToOf(a.source) + style_.distance / (1 + cosine) * RightNormal(before + after);
        const auto nearest = [&](const auto& core) { return core.Nearest(mitre, ExtendNowhere, Tolerances{}); };
        const NearestPosition end = std::visit(nearest, parallel), start = std::visit(nearest, b.parallel);
        const double reach =
            a.directionAtTo || b.directionAtFrom ? std::max(tolerance_, fineness_.maxDeviation) : tolerance_;
        const bool areNear = reach >= Distance(end.point, mitre) && reach >= Distance(start.point, mitre);
        if (!areNear || end.parameter <= 0 || start.parameter >= 1) return std::nullopt;
        return SegmentIntersection{mitre, end.parameter, start.parameter, false};
    }

    static Join JoinAt(const SegmentIntersection& intersection) {
        Join join;
        join.end = {intersection.parameterA, intersection.point};
        join.start = {intersection.parameterB, intersection.point};
        return join;
    }

    // Of two parallels that run on until they meet in a mitre, at least one along a circle. What reaches out beyond the
    // limit is cut off by a line across the mitre, or by an arc that touches both.
    std::optional<Join> JoinBelow(const WKSPoint& mitre, const Piece& a, const LineOrArc& parallel, const Piece& b,
                                  const WKSPoint& corner) const {
        const double height = Distance(corner, mitre), limit = style_.limit;
        Join join;
        if (style_.rounds) {
            const double radius = limit > reach_ ? (height - limit) * reach_ / (height - reach_) : reach_;
            WKSPoint center = corner;
            if (radius < reach_) {
                const auto inwards = [&](const auto& core) { return ParallelOf(core, side_ * (reach_ - radius)); };
                const auto met = Meet(std::visit(inwards, a.source), std::visit(inwards, b.source), true, corner);
                if (!met) return std::nullopt;
                center = met->point;
            }
            const auto touch = [&](const LineOrArc& segment, uint32_t extension) {
                return std::visit([&](const auto& core) { return core.Nearest(center, extension, tolerances_); },
                                  segment);
            };
            const NearestPosition end = touch(parallel, ExtendCurveAtEnd),
                                  start = touch(b.parallel, ExtendCurveAtStart);
            join.end = {end.parameter, end.point};
            join.start = {start.parameter, start.point};
            join.Add({start.point, center});
            return join;
        }
        const WKSPoint outwards = Unit(mitre - corner), middle = corner + limit * outwards;
        const WKSPoint across = (side_ * reach_) * RightNormal(outwards);
        const double halfWidth = (height - limit) / std::sqrt(height * height - reach_ * reach_);
        // Both lines run on from the middle.
        const LineOrArc toB = LineCore{middle + across, middle}, toA = LineCore{middle, middle - across};
        const auto end = Meet(parallel, toA, true, middle + halfWidth * across);
        const auto start = Meet(toB, b.parallel, true, middle - halfWidth * across);
        if (!end || !start) return std::nullopt;
        join.end = {end->parameterA, end->point};
        join.start = {start->parameterB, start->point};
        join.Add({start->point});
        return join;
    }

    // Positive to the left. Where all of a way comes back on itself, both sides are outer ones.
    double TurnBetween(const Piece& a, const Piece& b) const {
        const WKSPoint before = a.Direction(1), after = b.Direction(0);
        const double turn = Cross(before, after);
        if (Dot(before, after) > 0) return turn;
        const WKSPoint corner = FromOf(b.source);
        if (a.vertex == b.vertex &&
            corner != view_.points[b.vertex]) {  // a tip within one curve, which stands as lines
            const double shorter = std::min(Distance(FromOf(a.source), corner), Distance(corner, ToOf(b.source)));
            return std::abs(turn) * shorter > tolerance_ ? turn : 0;
        }
        const double width = std::max(4 * tolerance_, 0.001 * reach_);  // what is narrower does not show in the offset
        return TurnAtCusp(SegmentFrom(view_, a.vertex), SegmentFrom(view_, b.vertex), width, tolerance_, tolerances_);
    }

    // Whether the parallel of a line leads elsewhere than the curve that the line stands for. In a bend that is about as narrow as
    // the distance, hardly anything is left of it.
    bool IsAskew(const Piece& piece, int end) const {
        const auto& direction = end ? piece.directionAtTo : piece.directionAtFrom;
        if (!direction) return false;
        const WKSPoint along = std::get<LineCore>(piece.parallel).DirectionAt(end);
        return (1 - Dot(along, *direction)) * reach_ > 1.2 * fineness_.maxDeviation;
    }
    // Beyond its end, a curve runs on like this line.
    Piece TangentOf(const Piece& piece, int end) const {
        const WKSPoint way = reach_ * piece.Direction(end);
        const WKSPoint p = end ? ToOf(piece.source) - way : FromOf(piece.source);
        const LineCore tangent{p, p + way};
        return {tangent, ParallelOf(tangent, style_.distance), piece.valuesAtFrom, piece.valuesAtTo, piece.vertex};
    }

    // `parallel` is that of a, as far as the corner before has left it.
    Join JoinPieces(const Piece& a, const LineOrArc& parallel, const Piece& b) {
        const WKSPoint corner = ToOf(a.source), next = FromOf(b.source);
        const WKSPoint end = ToOf(parallel), start = FromOf(b.parallel);
        const Join straight{.end = {1, end}, .start = {0, start}};
        if (tolerance_ >= Distance(end, start)) return straight;
        const auto joinBy = [&](std::initializer_list<Step> steps) {
            Join join = straight;
            for (const Step& step : steps) join.Add(step);
            return join;
        };
        const double turn = TurnBetween(a, b);
        // What has been passed over between them leaves a gap, which is no corner.
        const bool isGap = Distance(corner, next) > 4 * tolerance_;
        const bool isInner = turn != 0 && (turn < 0) == (style_.distance > 0);
        if (isInner || isGap) {
            const bool isTrimmed = !sweep_ || !(isGap || a.hasCollapsed || b.hasCollapsed);
            auto intersection = isTrimmed ? Meet(parallel, b.parallel, false, corner) : std::nullopt;
            if (!intersection && isTrimmed && !isGap) intersection = MeetInMitre(a, parallel, b);
            if (intersection) return JoinAt(*intersection);
            hasAllSegments_ = false;
            if (!sweep_) return joinBy({{start}});
            const Step overCorner{corner, kEmptyPoint, true}, overNext{next, kEmptyPoint, true};
            return joinBy({overCorner, overNext, {start, kEmptyPoint, true}});
        }
        // A round tip is no corner, and gets no mitre.
        if (a.hasTipAtTo || b.hasTipAtFrom) return joinBy({{start, corner}});
        if ((a.IsLine() && b.IsLine()) || a.hasCollapsed || b.hasCollapsed) return JoinTangents(a, b, corner);
        if (IsAskew(a, 1)) {
            const Piece tangent = TangentOf(a, 1);
            Join join = JoinPieces(tangent, tangent.parallel, b);
            join.ComeFrom(end, tolerance_);
            return join;
        }
        if (IsAskew(b, 0)) {
            Join join = JoinPieces(a, parallel, TangentOf(b, 0));
            join.GoTo(start, tolerance_);
            return join;
        }
        // What the corner before has left of a line may be too short to have a direction.
        const bool isLeftOver = a.IsLine() && tolerance_ >= Distance(FromOf(parallel), end);
        const auto intersection = Meet(isLeftOver ? a.parallel : parallel, b.parallel, true, corner);
        if (!intersection) return joinBy({{start, corner}});
        if (style_.limit + tolerance_ >= Distance(intersection->point, corner)) return JoinAt(*intersection);
        const auto below = JoinBelow(intersection->point, a, parallel, b, corner);
        return below ? *below : JoinTangents(a, b, corner);
    }

    // The result

    void OffsetPart(size_t part, bool isClosed) {
        const size_t first = view_.PartStart(part), last = view_.PartEnd(part) - 1;
        result_.StartPart();
        SegmentPosition start{0, FromOf(pieces_.front().parallel)};
        if (isClosed) start = JoinPieces(pieces_.back(), pieces_.back().parallel, pieces_.front()).start;
        const std::span<const int32_t> jumpsAtStart = JumpsAfter(first, pieces_.front().vertex);
        result_.Add(start.point, jumpsAtStart.empty() ? pieces_.front().valuesAtFrom : view_.AttributesAt(first));
        AddJumps(jumpsAtStart);
        for (size_t i = 0; i < pieces_.size(); ++i) {
            const Piece& piece = pieces_[i];
            const LineOrArc rest = Between(piece, start, {1, ToOf(piece.parallel)});
            const bool isLast = i + 1 == pieces_.size();
            if (isLast && !isClosed) {
                AddParallel(piece, start, {1, ToOf(piece.parallel)});
                AddJumps(JumpsAfter(piece.vertex + 1, last));
                break;
            }
            const Piece& next = pieces_[isLast ? 0 : i + 1];
            Join join = JoinPieces(piece, rest, next);
            if (isLast) CloseAt(result_.points[static_cast<size_t>(result_.partStarts.back())], join);
            // Parameters on the rest of the parallel, as parameters on the whole.
            if (join.end.parameter != 1)
                join.end.parameter = start.parameter + join.end.parameter * (1 - start.parameter);
            const WKSPoint before = piece.Direction(1), after = next.Direction(0);
            const bool runsStraightOn = join.count == 0 && !isLast && !result_.attributes && piece.LeadsOnAt(1) &&
                                        next.LeadsOnAt(0) && std::abs(Cross(before, after)) < 1e-12 &&
                                        Dot(before, after) > 0;
            if (!runsStraightOn) AddParallel(piece, start, join.end);
            const std::span<const int32_t> jumps = JumpsAfter(piece.vertex + 1, isLast ? last : next.vertex);
            for (int step = 0; step < join.count; ++step) {
                const bool isNext = step + 1 == join.count && jumps.empty() && !isLast;
                AddStep(join.steps[step], isNext ? next.valuesAtFrom : piece.valuesAtTo);
            }
            AddJumps(jumps);
            start = join.start;
        }
        if (isClosed) result_.ClosePart();
        if (result_.points.size() < static_cast<size_t>(result_.partStarts.back()) + 2) result_.DropLastPart();
    }

    // Two vertices at one place, as the source has them.
    void AddJumps(std::span<const int32_t> jumps) {
        for (const int32_t vertex : jumps) {
            if (sweep_) sweep_->jumps.push_back(result_.points.size());
            result_.Add(result_.points.back(), view_.AttributesAt(vertex));
        }
    }

    // The last corner was found once before, as the first one. Rounding must not leave a segment between the two.
    void CloseAt(const WKSPoint& start, Join& join) const {
        WKSPoint& end = join.count == 0 ? join.end.point : join.steps[join.count - 1].to;
        if (tolerance_ >= Distance(end, start)) end = start;
    }

    static LineOrArc Between(const Piece& piece, const SegmentPosition& start, const SegmentPosition& end) {
        return std::visit(
            [&](const auto& core) -> LineOrArc {
                if (start.parameter == 0 && end.parameter == 1) return core;
                return core.Stretch(start, end);
            },
            piece.parallel);
    }

    void AddParallel(const Piece& piece, const SegmentPosition& start, const SegmentPosition& end) {
        if (piece.hasCollapsed) {
            const auto& arc = std::get<CircularArcCore>(piece.source);
            // Beyond the centre it leads back. Just before that, its ends may still be farther apart than the tolerance: they
            // belong together.
            const bool leadsBack = !(Dot(end.point - result_.points.back(), arc.to - arc.from) > 0);
            if (leadsBack) AddStep({arc.center, kEmptyPoint, true}, piece.valuesAtFrom);
            return AddStep({end.point, kEmptyPoint, leadsBack}, piece.valuesAtTo);
        }
        const LineOrArc way = Between(piece, start, end);
        if (const auto* const arc = std::get_if<CircularArcCore>(&way)) AddArc(*arc, end.point, piece.valuesAtTo);
        else AddStep({end.point}, piece.valuesAtTo);
    }
    void AddStep(const Step& step, const VertexAttributeRecord& values) {
        const WKSPoint from = result_.points.back();
        if (step.to == from) return;
        if (step.isLink) sweep_->links.push_back(result_.points.size() - 1);
        if (!HasValue(step.center.x)) return result_.Add(step.to, values);
        AddArc(ArcAbout(step.center, from, step.to, style_.distance > 0, true), step.to, values);
    }
    void AddArc(CircularArcCore arc, const WKSPoint& to, const VertexAttributeRecord& values) {
        if (arc.sweep == 0) return;
        arc.PutEnds(result_.points.back(), to);
        if (arc.form == CircularArcCore::Form::Arc) result_.AddCurve(arc, values);
        else result_.Add(arc.to, values);
    }

    const PolycurveView& view_;
    const OffsetStyle& style_;
    const Tolerances& tolerances_;
    const double tolerance_, reach_, side_;
    const ParallelFineness fineness_;  // of lines from curves
    const double leastCosine_;         // of a turn from one of these lines to the next
    Sweep* const sweep_;
    const std::vector<int32_t> jumps_;  // the vertices at which parts start, or heights or measures jump
    PolycurveData result_;
    std::vector<Piece> pieces_;  // of the present part
    uint32_t vertex_ = 0;        // where the segment starts that is read
    bool hasAllSegments_ = true;
};

}  // namespace

PolycurveData OffsetOf(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances) {
    return Offsetter(view, style, tolerances, nullptr).Run();
}

std::optional<PolycurveData> OffsetWithAllSegments(const PolycurveView& view, const OffsetStyle& style,
                                                   const Tolerances& tolerances) {
    Offsetter offsetter(view, style, tolerances, nullptr);
    PolycurveData offset = offsetter.Run();
    return offsetter.HasAllSegments() ? std::optional(std::move(offset)) : std::nullopt;
}

Sweep SweepOf(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances) {
    Sweep sweep;
    sweep.outline = Offsetter(view, style, tolerances, &sweep).Run();
    return sweep;
}

}  // namespace ZEPH
