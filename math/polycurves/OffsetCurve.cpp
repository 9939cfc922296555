#include "math/polycurves/OffsetCurve.h"

#include <optional>

#include "math/curves/CircularArcConstructions.h"
#include "math/lines/VertexAttributes.h"

namespace ZEPH {

namespace {

// A segment of the source, with its parallel.
struct Piece {
    LineOrArc source, parallel;
    VertexAttributeRecord valuesAtFrom, valuesAtTo;
    bool hasCollapsed = false;  // an arc whose parallel would lie beyond its centre

    WKSPoint Direction(double end) const {
        return std::visit([end](const auto& core) { return core.DirectionAt(end); }, source);
    }
    bool IsLine() const { return std::holds_alternative<LineCore>(source); }
};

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

// From a place on one parallel to a place on the next; these may lie beyond their ends.
struct Join {
    SegmentPlace end, start;
    int count = 0;
    Step steps[4]{};

    void Add(const Step& step) { steps[count++] = step; }
};

class Offsetter {
public:
    // With `links`, it is a sweep.
    Offsetter(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances,
              std::vector<size_t>* links)
        : view_(view),
          style_(style),
          tolerances_(tolerances),
          tolerance_(tolerances.XYInForceOr(0)),
          reach_(std::abs(style.distance)),
          side_(style.distance > 0 ? 1 : -1),
          links_(links),
          result_{.attributes = view.Attributes(), .areas = view.areas} {}

    PolycurveData Run() {
        for (size_t part = 0; part < view_.PartCount(); ++part) {
            ReadPart(part);
            if (!pieces_.empty()) OffsetPart(IsClosed(part));
        }
        return std::move(result_);
    }

private:
    // The source

    bool IsClosed(size_t part) const { return view_.areas || view_.Part(part).front() == view_.Part(part).back(); }

    void ReadPart(size_t part) {
        pieces_.clear();
        for (const PolySegment& segment : Segments(view_, part, part + 1)) {
            const SegmentAttributeBlock ends = AttributesOf(view_, segment);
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
        WKSPoint from = curve.from;
        VertexAttributeRecord valuesAtFrom = ends.from;
        Densify(curve, Fineness{.maxDeviation = 0.01 * reach_, .mostLines = 128}, [&](const SegmentPlace& place) {
            if (place.parameter == 0) return;
            const VertexAttributeRecord values =
                place.parameter == 1
                    ? ends.to
                    : Interpolate(ends, curve.RatioAt(place.parameter), view_.Attributes(), tolerances_);
            AddPiece(LineCore{from, place.point}, valuesAtFrom, values);
            from = place.point;
            valuesAtFrom = values;
        });
    }

    void AddPiece(const LineCore& line, const VertexAttributeRecord& from, const VertexAttributeRecord& to) {
        if (!(line.Length() > tolerance_)) return;
        const WKSPoint way = ZEPH::Scale(RightNormal(line.to - line.from), style_.distance);
        pieces_.push_back({line, LineCore{line.from + way, line.to + way}, from, to});
    }
    void AddPiece(const CircularArcCore& arc, const VertexAttributeRecord& from, const VertexAttributeRecord& to) {
        if (!(arc.Length() > tolerance_)) return;
        const double radius = arc.radius + (arc.IsCounterClockwise() ? style_.distance : -style_.distance);
        if (radius > tolerance_) {
            pieces_.push_back({arc, WithRadius(arc, radius), from, to});
        } else if (links_) {
            const LineCore ends{arc.from + style_.distance * RightNormal(arc.DirectionAt(0)),
                                arc.to + style_.distance * RightNormal(arc.DirectionAt(1))};
            pieces_.push_back({arc, ends, from, to, true});
        }
    }

    // Corners

    // Beyond the reach of both parallels, on the tangents of the source at its corner. They are closed as two lines are.
    Join JoinTangents(const Piece& a, const Piece& b, const WKSPoint& corner) const {
        const WKSPoint before = a.Direction(1), after = b.Direction(0);
        const WKSPoint normalA = side_ * RightNormal(before), normalB = side_ * RightNormal(after);
        const WKSPoint outwards = Unit(before - after);
        const double slant = Dot(outwards, normalA);  // of the distance to the length of the mitre
        const double limit = style_.limit;
        WKSPoint p, q;
        Join join;
        const auto add = [&](const WKSPoint& center) {
            const WKSPoint end = ToOf(a.parallel), start = FromOf(b.parallel);
            const bool runsOnA = a.IsLine() && !a.hasCollapsed, runsOnB = b.IsLine() && !b.hasCollapsed;
            join.end = runsOnA ? SegmentPlace{2, p} : SegmentPlace{1, end};
            join.start = runsOnB ? SegmentPlace{-1, q} : SegmentPlace{0, start};
            if (!runsOnA && p != end) join.Add({p});
            if (p != q) join.Add({q, center});
            if (!runsOnB && q != start) join.Add({start});
            return join;
        };
        if (reach_ <= (limit + tolerance_) * slant) {
            p = q = corner + (reach_ / slant) * outwards;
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

    // The crossing that is nearest to the corner.
    std::optional<SegmentIntersection> Meet(const LineOrArc& a, const LineOrArc& b, bool runOn,
                                            const WKSPoint& corner) const {
        const SegmentIntersections met = IntersectAny(a, runOn ? Extension::CurveAtEnd : Extension::None, b,
                                                      runOn ? Extension::CurveAtStart : Extension::None, tolerances_);
        std::optional<SegmentIntersection> nearest;
        for (const SegmentIntersection& intersection : met.Found()) {
            if (nearest && Distance(nearest->point, corner) <= Distance(intersection.point, corner)) continue;
            nearest = intersection;
        }
        return nearest;
    }

    static Join JoinAt(const SegmentIntersection& intersection) {
        Join join;
        join.end = {intersection.parameterA, intersection.point};
        join.start = {intersection.parameterB, intersection.point};
        return join;
    }

    // `parallel` is that of a, as far as the corner before has left it.
    Join JoinPieces(const Piece& a, const LineOrArc& parallel, const Piece& b) const {
        const WKSPoint corner = ToOf(a.source), next = FromOf(b.source);
        const WKSPoint end = ToOf(parallel), start = FromOf(b.parallel);
        const Join straight{.end = {1, end}, .start = {0, start}};
        if (tolerance_ >= Distance(end, start)) return straight;
        const auto joinBy = [&](std::initializer_list<Step> steps) {
            Join join = straight;
            for (const Step& step : steps) join.Add(step);
            return join;
        };
        const WKSPoint before = a.Direction(1), after = b.Direction(0);
        const double turn = Cross(before, after);
        // What has been passed over between them leaves a gap, which is no corner.
        const bool isGap = Distance(corner, next) > 4 * tolerance_;
        const bool isInner = turn != 0 && (turn < 0) == (style_.distance > 0);
        if (isInner || isGap) {
            if (links_) {
                const Step overCorner{corner, kEmptyPoint, true}, overNext{next, kEmptyPoint, true};
                return joinBy({overCorner, overNext, {start, kEmptyPoint, true}});
            }
            if (const auto intersection = Meet(parallel, b.parallel, false, corner)) { return JoinAt(*intersection); }
            return joinBy({{start}});
        }
        if ((a.IsLine() && b.IsLine()) || a.hasCollapsed || b.hasCollapsed) return JoinTangents(a, b, corner);
        const auto intersection = Meet(parallel, b.parallel, true, corner);
        if (!intersection) return joinBy({{start, corner}});
        if (Distance(intersection->point, corner) > style_.limit + tolerance_) return JoinTangents(a, b, corner);
        return JoinAt(*intersection);
    }

    // The result

    void OffsetPart(bool isClosed) {
        result_.StartPart();
        SegmentPlace start{0, FromOf(pieces_.front().parallel)};
        if (isClosed) start = JoinPieces(pieces_.back(), pieces_.back().parallel, pieces_.front()).start;
        result_.Add(start.point, pieces_.front().valuesAtFrom);
        for (size_t i = 0; i < pieces_.size(); ++i) {
            const Piece& piece = pieces_[i];
            const LineOrArc rest = Between(piece, start, {1, ToOf(piece.parallel)});
            const bool isLast = i + 1 == pieces_.size();
            if (isLast && !isClosed) {
                AddParallel(piece, start, {1, ToOf(piece.parallel)});
                break;
            }
            const Piece& next = pieces_[isLast ? 0 : i + 1];
            Join join = JoinPieces(piece, rest, next);
            // Places on the rest of the parallel, as places on the whole.
            if (join.end.parameter != 1)
                join.end.parameter = start.parameter + join.end.parameter * (1 - start.parameter);
            const bool runsStraightOn = join.count == 0 && !isLast && !result_.attributes && piece.IsLine() &&
                                        next.IsLine() && std::abs(Cross(piece.Direction(1), next.Direction(0))) < 1e-12;
            if (!runsStraightOn) AddParallel(piece, start, join.end);
            for (int step = 0; step < join.count; ++step) AddStep(join.steps[step], piece.valuesAtTo);
            start = join.start;
        }
        if (isClosed) result_.ClosePart();
        if (result_.points.size() < static_cast<size_t>(result_.partStarts.back()) + 2) result_.DropLastPart();
    }

    static LineOrArc Between(const Piece& piece, const SegmentPlace& start, const SegmentPlace& end) {
        return std::visit(
            [&](const auto& core) -> LineOrArc {
                if (start.parameter == 0 && end.parameter == 1) return core;
                return core.Stretch(start, end);
            },
            piece.parallel);
    }

    void AddParallel(const Piece& piece, const SegmentPlace& start, const SegmentPlace& end) {
        if (piece.hasCollapsed) {
            AddStep({std::get<CircularArcCore>(piece.source).center, kEmptyPoint, true}, piece.valuesAtFrom);
            return AddStep({end.point, kEmptyPoint, true}, piece.valuesAtTo);
        }
        const LineOrArc way = Between(piece, start, end);
        if (const auto* const arc = std::get_if<CircularArcCore>(&way)) AddArc(*arc, piece.valuesAtTo);
        else AddStep({end.point}, piece.valuesAtTo);
    }
    void AddStep(const Step& step, const VertexAttributeRecord& values) {
        const WKSPoint from = result_.points.back();
        if (step.to == from) return;
        if (step.isLink) links_->push_back(result_.points.size() - 1);
        if (!HasValue(step.center.x)) return result_.Add(step.to, values);
        AddArc(ArcAbout(step.center, from, step.to, style_.distance > 0, true), values);
    }
    void AddArc(CircularArcCore arc, const VertexAttributeRecord& values) {
        if (arc.sweep == 0) return;
        arc.PutEnds(result_.points.back(), arc.to);
        if (arc.form == CircularArcCore::Form::Arc) result_.AddCurve(arc, values);
        else result_.Add(arc.to, values);
    }

    const PolycurveView& view_;
    const OffsetStyle& style_;
    const Tolerances& tolerances_;
    const double tolerance_, reach_, side_;
    std::vector<size_t>* const links_;
    PolycurveData result_;
    std::vector<Piece> pieces_;  // of the present part
};

}  // namespace

PolycurveData OffsetOf(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances) {
    return Offsetter(view, style, tolerances, nullptr).Run();
}

Sweep SweepOf(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances) {
    Sweep sweep;
    sweep.outline = Offsetter(view, style, tolerances, &sweep.links).Run();
    return sweep;
}

}  // namespace ZEPH
