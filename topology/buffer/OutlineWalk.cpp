#include "topology/buffer/OutlineWalk.h"

#include <algorithm>

#include "math/base/Rings.h"
#include "topology/base/Arrays.h"
#include "topology/base/RingOrder.h"

namespace ZEPH::topology {

// ---- Windings

// Puts the passages in order along the rings. False where two crossings cannot be told apart.
bool OutlineWalk::SortPassages() {
    const std::span crossings = crossings_.Crossings();
    passages_.clear();
    for (uint32_t i = 0; i < crossings.size(); ++i) {
        for (uint8_t curve : {0, 1}) passages_.push_back({crossings[i].on[curve], i, curve, false, false, {}});
    }
    std::ranges::sort(passages_, {}, &Passage::at);
    ranks_.resize(passages_.size());
    const double least = crossings_.LeastDistance();
    for (uint32_t i = 0; i < passages_.size(); ++i) {
        const Passage& passage = passages_[i];
        ranks_[2 * passage.crossing + passage.curve] = i;
        if (i == 0 || passage.at.segment != passages_[i - 1].at.segment) continue;
        const WKSPoint before = CrossingOf(passages_[i - 1]).point;
        if (SquaredDistance(CrossingOf(passage).point, before) <= least * least) return false;
    }
    return true;
}

// How often a segment takes its ring clockwise round a point to the east of it: its chord may, and an arc encloses what
// lies between the two. A point on a chord is to one side of it, whichever way the chord leads: two half circles share one.
static int32_t WindingBy(const CurveSegment& segment, WKSPoint p) {
    const bool fromAbove = segment.a.y > p.y, toAbove = segment.b.y > p.y;
    const bool leadsEast = std::pair(segment.a.x, segment.a.y) < std::pair(segment.b.x, segment.b.y);
    const WKSPoint west = leadsEast ? segment.a : segment.b, east = leadsEast ? segment.b : segment.a;
    const bool isAbove = Cross(east - west, p - west) >= 0, isLeft = isAbove == leadsEast;
    const int32_t byChord = fromAbove != toAbove && toAbove != isLeft ? toAbove - fromAbove : 0;
    if (!segment.IsArc()) return byChord;
    const bool bulgesLeft = segment.turn < 0;
    const bool isEnclosed =
        isLeft == bulgesLeft && SquaredDistance(p, segment.centre) < segment.radius * segment.radius;
    return byChord + (isEnclosed ? bulgesLeft ? 1 : -1 : 0);
}

auto OutlineWalk::WindingsAt(WKSPoint p, uint32_t ownGroup, const Watch& watch) -> Windings {
    Windings windings{};
    size_t counted = 0;
    crossings_.ForEachWestOf(p, [&](uint32_t segment) {
        ++counted;
        const uint32_t group = GroupOf(curves_.Rings()[curves_.RingOf(segment)]);
        const int32_t winding = WindingBy(curves_.Segments()[segment], p);
        if (group == ownGroup) {
            windings.left += winding;
        } else if (winding != 0) {
            const bool wasCovered = windings_[group] > 0;
            windings_[group] += winding;
            windings.covers += (windings_[group] > 0) - wasCovered;
            counted_.push_back(group);
        }
    });
    for (uint32_t group : counted_) windings_[group] = 0;
    counted_.clear();
    watch.Spend(counted);
    return windings;
}

// Counts what is wound round the left side of a ring, at a place where no other curve is near. False if there is none.
bool OutlineWalk::FindStart(Ring& ring, const CurveRings::Ring& curve, const Watch& watch) {
    const std::span segments = curves_.Segments();
    const auto isAlone = [&](uint32_t number, WKSPoint p) {
        bool hasNeighbour = false;
        crossings_.ForEachNear(p, [&](uint32_t i) {
            hasNeighbour |= i != number && SquaredDistance(segments[i].NearestTo(p), p) <= clearance_ * clearance_;
        });
        return !hasNeighbour;
    };
    for (uint32_t number = curve.first; number < curve.end; ++number) {
        const CurveSegment& segment = segments[number];
        const WKSPoint middle = segment.Middle();
        if (!isAlone(number, middle)) continue;
        ring.start = {number, segment.IsArc() ? segment.PositionOf(Unit(middle - segment.centre)) : segment.length / 2};
        ring.atStart = WindingsAt(middle + clearance_ / 2 * LeftNormal(segment.HeadingFrom(middle)), ring.group, watch);
        return true;
    }
    return false;
}

// Visits the passages of a ring in the order in which its curve comes to them from its start on.
template <class Visit>
void OutlineWalk::Follow(const Ring& ring, Visit&& visit) {
    const auto first = passages_.begin() + ring.first, end = passages_.begin() + ring.end;
    const auto next = std::partition_point(first, end, [&](const Passage& passage) { return passage.at < ring.start; });
    std::for_each(next, end, visit);
    std::for_each(first, next, visit);
}

bool OutlineWalk::Wind(const Watch& watch) {
    rings_.clear();
    uint32_t groups = 0;
    for (const CurveRings::Ring& curve : curves_.Rings()) groups = std::max(groups, GroupOf(curve) + 1);
    windings_.assign(groups, 0);
    counted_.clear();
    uint32_t passage = 0;
    for (const CurveRings::Ring& curve : curves_.Rings()) {
        Ring ring{passage, passage, GroupOf(curve), {}, {}};
        while (passage < passages_.size() && passages_[passage].at.segment < curve.end) ++passage;
        ring.end = passage;
        if (!FindStart(ring, curve, watch)) return false;
        rings_.push_back(ring);
    }

    const auto isOwn = [this](const Passage& passage) {
        return RingOf(passage.at.segment).group == RingOf(passages_[Twin(passage)].at.segment).group;
    };
    // All round a ring, the windings come back to what they were.
    for (const Ring& ring : rings_) {
        int32_t left = ring.atStart.left;
        Follow(ring, [&](Passage& passage) { passage.after.left = left += isOwn(passage) ? TurnOf(passage) : 0; });
        if (left != ring.atStart.left) return false;
    }
    if (rings_.size() == 1) return true;
    // Where another group begins or ends, the curve that does so has none of its windings on the left.
    for (const Ring& ring : rings_) {
        int32_t covers = ring.atStart.covers;
        Follow(ring, [&](Passage& passage) {
            const bool isBoundary = !isOwn(passage) && passages_[Twin(passage)].after.left == 0;
            passage.after.covers = covers += isBoundary ? TurnOf(passage) : 0;
        });
        if (covers != ring.atStart.covers) return false;
    }
    return true;
}

// Both curves of a crossing have to tell the same of the four faces round it.
bool OutlineWalk::AreWindingsSound() const {
    return std::ranges::all_of(passages_, [this](const Passage& passage) {
        if (passage.curve != 0) return true;
        const Passage& twin = passages_[Twin(passage)];
        const Windings &p = passage.after, &q = twin.after;
        const bool leadsLeft = TurnOf(passage) > 0;
        if (RingOf(passage.at.segment).group == RingOf(twin.at.segment).group) {
            return p.covers == q.covers && (leadsLeft ? p.left == q.left + 1 : q.left == p.left + 1);
        }
        // Groups that cover the whole place: all but the two themselves.
        const bool isInOther = leadsLeft ? q.left >= 0 : q.left > 0, isInThis = leadsLeft ? p.left > 0 : p.left >= 0;
        return p.covers - isInOther == q.covers - isInThis;
    });
}

// ---- Clearance

bool OutlineWalk::IsOutlineAt(Position position) const {
    const Ring& ring = RingOf(position.segment);
    if (ring.first == ring.end) return IsOutline(ring.atStart);
    const auto first = passages_.begin() + ring.first, end = passages_.begin() + ring.end;
    const auto next =
        std::partition_point(first, end, [&](const Passage& passage) { return !(position < passage.at); });
    return (next == first ? *(end - 1) : *(next - 1)).isOutline;
}

// Whether the way to the next passage is long enough for the outline, which may follow it or have corners at both ends.
bool OutlineWalk::IsLongEnough(uint32_t number) const {
    const Passage &passage = passages_[number], &next = passages_[Next(number)];
    if (!passage.isOutline && !(IsCorner(passage) && IsCorner(next))) return true;
    const CurveCrossings::Crossing &from = CrossingOf(passage), &to = CrossingOf(next);
    const auto isLong = [this](WKSPoint a, WKSPoint b, double spread) {
        return spread * spread * SquaredDistance(a, b) > clearance_ * clearance_;
    };
    if (IsWithinSegment(number)) return isLong(from.point, to.point, std::min(from.spread, to.spread));
    if (!passage.isOutline) return passage.crossing == next.crossing || isLong(from.point, to.point, 1);
    const std::span segments = curves_.Segments();
    return isLong(from.point, segments[passage.at.segment].b, 1) && isLong(segments[next.at.segment].a, to.point, 1);
}

bool OutlineWalk::IsSurelyClear() const {
    for (uint32_t i = 0; i < passages_.size(); ++i) {
        if (!IsLongEnough(i)) return false;
    }
    return std::ranges::none_of(crossings_.Encounters(), [this](const CurveCrossings::Encounter& encounter) {
        return IsOutlineAt(encounter[0]) && IsOutlineAt(encounter[1]);
    });
}

// ---- The outline

namespace {

// Puts rings together from whole segments and parts of them.
class OutlineDrawing {
public:
    // The memory of an earlier shape serves again.
    OutlineDrawing(const RawCurves& raw, const ArcSteps& steps, double clearance, Shape& shape)
        : raw_(raw), steps_(steps), clearance_(clearance), shape_(shape) {
        shape.parts.clear();
        MakeRoom(shape.points, raw.points.size());
        MakeRoom(shape.curves, raw.runs.size());
    }

    // An end of a stretch. At a sharp corner the outline comes near itself, and needs no lines there that follow an arc.
    struct End {
        WKSPoint point;
        double clearance;
    };
    End CornerAt(const CurveCrossings::Crossing& crossing) const {
        return {crossing.point, clearance_ / crossing.spread};
    }

    void StartRing(WKSPoint p) {
        firstOfRing_ = Count();
        firstCurve_ = shape_.curves.size();
        shape_.points.push_back(p);
    }

    void AddWhole(const CurveSegment& segment) {
        const std::span points = std::span(raw_.points).subspan(segment.firstPoint, segment.count);
        Add(segment, {segment.a, clearance_}, {segment.b, clearance_},
            [&](auto&& add) { std::ranges::for_each(points.subspan(1), add); });
    }
    void AddFrom(End start, const CurveSegment& segment) { AddPart(segment, start, {segment.b, clearance_}); }
    void AddTo(End end, const CurveSegment& segment) { AddPart(segment, {segment.a, clearance_}, end); }
    void AddPart(const CurveSegment& segment, End start, End end) {
        const auto through = [&](End end) { return 1 / segment.radius * (end.point - segment.centre); };
        Add(segment, start, end, [&](auto&& add) {
            steps_.Between(through(start), through(end), segment.radius, segment.turn,
                           [&](Direction step) { add(segment.centre + segment.radius * step); });
        });
    }

    // A ring that is nowhere wider than the clearance is left out.
    void CloseRing() {
        constexpr uint32_t kFewestPoints = 4;
        shape_.points.back() = shape_.points[firstOfRing_];
        const std::span ring = std::span(shape_.points).subspan(firstOfRing_);
        if (ring.size() >= kFewestPoints && !IsSliver(ring)) {
            shape_.parts.push_back({firstOfRing_, Count() - firstOfRing_, 1, false});
            return;
        }
        shape_.points.resize(firstOfRing_);
        shape_.curves.resize(firstCurve_);
    }

    // Whether points have become one.
    bool HaveMerged() const { return haveMerged_; }

private:
    uint32_t Count() const { return static_cast<uint32_t>(shape_.points.size()); }

    bool IsSliver(std::span<const WKSPoint> ring) const {
        constexpr size_t kFewPoints = 32;  // slivers lie between a few segments
        if (ring.size() >= kFewPoints || 2 * std::fabs(RingArea(ring)) > clearance_ * PathLength(ring)) return false;
        // On the whole. It may still lead from one wide place to another.
        const std::span corners = ring.first(ring.size() - 1);
        return std::ranges::all_of(corners, [&](const WKSPoint& p) { return LeadsBackAt(ring, p); });
    }
    // Whether a ring comes back beside one of its corners.
    bool LeadsBackAt(std::span<const WKSPoint> ring, const WKSPoint& corner) const {
        const WKSPoint out = (&corner)[1] - corner;
        for (size_t i = 1; i < ring.size(); ++i) {
            const WKSPoint line = ring[i] - ring[i - 1], to = corner - ring[i - 1];
            const double along = std::clamp(Dot(line, to) / SquaredLength(line), 0.0, 1.0);
            if (Dot(line, out) < 0 && SquaredDistance(to, along * line) <= clearance_ * clearance_) return true;
        }
        return false;
    }

    // What is no longer than the clearance becomes its start.
    template <class ForEachPoint>
    void Add(const CurveSegment& segment, End start, End end, ForEachPoint&& forEachPoint) {
        const uint32_t first = Count() - 1;
        if (segment.IsArc()) {
            const double most = std::sqrt(clearance_ * segment.radius);
            const auto isClearOf = [most](WKSPoint p, End end) {
                const double clearance = std::min(end.clearance, most);
                return SquaredDistance(p, end.point) > clearance * clearance;
            };
            forEachPoint([&](WKSPoint p) {
                if (isClearOf(p, start) && isClearOf(p, end)) shape_.points.push_back(p);
            });
        }
        if (Count() - 1 > first) {
            shape_.curves.push_back({first, Count() - first, segment.circle, 0, 1});
            shape_.points.push_back(end.point);
            return;
        }
        if (!segment.IsArc()) CutSpike(end.point);
        if (SquaredDistance(shape_.points.back(), end.point) <= clearance_ * clearance_) {
            haveMerged_ = true;
            return;
        }
        if (segment.IsArc()) shape_.curves.push_back({first, 1, segment.circle, 0, 1});
        shape_.points.push_back(end.point);
    }

    // Where a line leads back along what has been drawn last, the spike between them is cut off.
    void CutSpike(WKSPoint end) {
        while (Count() > firstOfRing_ + 1) {
            const WKSPoint tip = shape_.points.back(), before = shape_.points[Count() - 2];
            const WKSPoint back = before - tip, line = end - tip;
            if (Dot(line, back) <= 0) return;
            const bool isArc =
                !shape_.curves.empty() && shape_.curves.back().first + shape_.curves.back().count == Count() - 1;
            if (!(isArc ? IsAlongLastArc(tip, end) : IsAlong(line, back))) return;
            haveMerged_ = true;
            const bool endsBefore = isArc ? Dot(end - before, back) < 0 : SquaredLength(line) < SquaredLength(back);
            if (endsBefore && SquaredDistance(before, end) > clearance_ * clearance_) {
                shape_.points.back() = end;
                return;
            }
            shape_.points.pop_back();
            if (isArc && --shape_.curves.back().count == 0) shape_.curves.pop_back();
        }
    }
    bool IsAlong(WKSPoint line, WKSPoint other) const {
        return std::fabs(Cross(line, other)) <= clearance_ * std::max(Length(line), Length(other));
    }
    // From the end of the last arc back over it, without a gap between the two.
    bool IsAlongLastArc(WKSPoint tip, WKSPoint end) const {
        const Circle& circle = raw_.circles[static_cast<size_t>(shape_.curves.back().curve)];
        return std::fabs(Distance(end, circle.centre) - circle.radius) <= clearance_ &&
               SquaredDistance(tip, end) <= 8 * clearance_ * circle.radius;
    }

    const RawCurves& raw_;
    const ArcSteps& steps_;
    const double clearance_;
    bool haveMerged_ = false;
    Shape& shape_;
    uint32_t firstOfRing_ = 0;
    size_t firstCurve_ = 0;  // of the ring
};

}  // namespace

// Without a corner where it changes to another curve.
bool OutlineWalk::IsWholeOutline(const Ring& ring) const {
    if (ring.first == ring.end) return IsOutline(ring.atStart);
    return std::all_of(passages_.begin() + ring.first, passages_.begin() + ring.end,
                       [](const Passage& passage) { return passage.isOutline; });
}

Shape OutlineWalk::TraceRings(const RawCurves& raw, const ArcSteps& steps) {
    const std::span segments = curves_.Segments();
    OutlineDrawing outline(raw, steps, clearance_, drawn_);
    for (size_t i = 0; i < rings_.size(); ++i) {
        if (!IsWholeOutline(rings_[i])) continue;
        const CurveRings::Ring& curve = curves_.Rings()[i];
        outline.StartRing(segments[curve.first].a);
        for (const CurveSegment& segment : segments.subspan(curve.first, curve.end - curve.first)) {
            outline.AddWhole(segment);
        }
        outline.CloseRing();
    }
    for (uint32_t start = 0; start < passages_.size(); ++start) {
        const bool startsHere = passages_[start].isOutline && !passages_[Before(start)].isOutline;
        if (!startsHere || passages_[start].isTraced) continue;
        outline.StartRing(CrossingOf(passages_[start]).point);
        for (uint32_t number = start; !passages_[number].isTraced;) {
            const Passage& first = passages_[number];
            uint32_t segment = first.at.segment;
            bool staysWithin = true;
            // Straight on over what lies on the other side of a line. Else the outline changes to the other curve.
            do {
                passages_[number].isTraced = true;
                staysWithin &= IsWithinSegment(number);
                number = Next(number);
            } while (passages_[number].isOutline && !passages_[number].isTraced);
            const Passage& last = passages_[number];
            const auto from = outline.CornerAt(CrossingOf(first)), to = outline.CornerAt(CrossingOf(last));
            if (staysWithin) {
                outline.AddPart(segments[segment], from, to);
            } else {
                outline.AddFrom(from, segments[segment]);
                for (segment = segments[segment].next; segment != last.at.segment; segment = segments[segment].next) {
                    outline.AddWhole(segments[segment]);
                }
                outline.AddTo(to, segments[segment]);
            }
            number = Twin(last);
        }
        outline.CloseRing();
    }
    isClear_ = !outline.HaveMerged() && IsSurelyClear();
    if (shrinks_) TurnRingsRound(drawn_);
    constexpr size_t kManyPoints = 1 << 12;
    Shape shape = drawn_.points.size() > kManyPoints ? std::move(drawn_) : drawn_;
    isClear_ = isClear_ || IsClear(shape, raw.circles);
    constexpr int kMostMoves = 8;
    if (!isClear_) drawn_ = shape;
    for (int i = 0; !isClear_ && i < kMostMoves && MoveApart(shape); ++i) isClear_ = IsClear(shape, raw.circles);
    return std::move(isClear_ ? shape : drawn_);
}

// Looks at the outline alone.
bool OutlineWalk::IsClear(const Shape& outline, std::span<const Circle> circles) {
    traced_.Clear();
    traced_.points = outline.points;
    traced_.circles.assign(circles.begin(), circles.end());
    auto piece = outline.curves.begin();
    for (const Part& part : outline.parts) {
        for (; piece != outline.curves.end() && piece->first < part.first + part.count; ++piece) {
            traced_.runs.push_back({piece->first - part.first, piece->count, piece->curve});
        }
        traced_.rings.push_back({part.first + part.count, traced_.runs.size(), 0});
    }
    curves_.Load(traced_, 0, 0);
    return crossings_.Find(curves_, clearance_, {}) && crossings_.Crossings().empty() &&
           crossings_.Encounters().empty();
}

// Where two stretches of the outline are too near to each other at some place, a corner there is moved away from the other
// stretch. False where they run on like that.
bool OutlineWalk::MoveApart(Shape& outline) const {
    constexpr double kLongestBeside = 32;  // clearances; what is side by side for longer runs on like that
    if (!crossings_.Crossings().empty() || crossings_.Encounters().empty()) return false;
    const std::span segments = curves_.Segments();
    for (const auto& [corner, other] : crossings_.Encounters()) {
        if (std::isfinite(corner.along)) return false;
        const CurveSegment &way = segments[corner.segment], &beside = segments[other.segment];
        const uint32_t number = way.firstPoint + (corner.along > 0 ? way.count : 0);
        const WKSPoint p = outline.points[number], nearest = beside.NearestTo(p), gap = p - nearest;
        const Direction along = beside.HeadingFrom(nearest),
                        heading = way.HeadingFrom(corner.along > 0 ? way.b : way.a);
        if (kLongestBeside * std::fabs(Cross(along, heading)) < 1) return false;
        const double width = Length(gap), wanted = 1.01 * clearance_;
        if (width <= crossings_.LeastDistance()) return false;
        if (width >= wanted) continue;
        const WKSPoint moved = p + (wanted / width - 1) * gap;
        const auto part = std::prev(std::ranges::upper_bound(outline.parts, number, {}, &Part::first));
        const uint32_t last = part->first + part->count - 1;
        outline.points[number] = moved;
        if (number == part->first || number == last) outline.points[part->first] = outline.points[last] = moved;
    }
    return true;
}

bool OutlineWalk::IsPlain(const RawCurves& rings, double tolerance, const Watch& watch) {
    curves_.Load(rings, 0, 0);
    return crossings_.Find(curves_, tolerance, watch) && crossings_.Crossings().empty();
}

std::optional<Shape> OutlineWalk::Trace(const RawCurves& raw, const ArcSteps& steps, double clearance, bool shrinks,
                                        const Watch& watch) {
    clearance_ = clearance;
    shrinks_ = shrinks;
    curves_.Load(raw, clearance, std::max(clearance, steps.ShortestLine() * steps.Radius()));
    isClear_ = true;
    if (curves_.Rings().empty()) return Shape{};
    const bool isFound = crossings_.Find(curves_, clearance_, watch);
    const bool isSure = isFound && SortPassages() && Wind(watch) && AreWindingsSound();
    haveCoincided_ = !isSure && !crossings_.HaveCrowded();
    if (!isSure || !FindOutline(raw)) return std::nullopt;
    return TraceRings(raw, steps);
}

}  // namespace ZEPH::topology
