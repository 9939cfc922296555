#include "topology/buffer/CurveCrossings.h"

#include "topology/base/Arrays.h"

namespace ZEPH::topology {

bool CurveCrossings::Find(const CurveRings& rings, double clearance, Watch watch) {
    constexpr size_t kMostTests = 64, kFewSegments = 16;  // for each segment; beyond that an arrangement is quicker
    segments_ = rings.Segments();
    clearance_ = clearance;
    crossings_.clear();
    encounters_.clear();
    const Box all = MakeBoxes(rings);
    tree_.Build(segmentBoxes_);
    double farthest = std::max({std::fabs(all.x0), std::fabs(all.y0), std::fabs(all.x1), std::fabs(all.y1)});
    for (const CurveSegment& segment : segments_) farthest = std::max(farthest, segment.radius);
    sure_ = std::max(clearance / 100000, 0x1p-49 * farthest);
    testsLeft_ = kMostTests * (segments_.size() + kFewSegments);
    watch_ = std::move(watch);
    return tree_.AllPairs([this](uint32_t i, uint32_t j) { return Test(i, j); });
}

// Of all segments. Answers with the box round these.
Box CurveCrossings::MakeBoxes(const CurveRings& rings) {
    SetSize(segmentBoxes_, segments_.size());
    Box all = Box::Empty();
    for (size_t i = 0; i < segments_.size(); ++i) {
        const Box box = rings.BoxOf(segments_[i]);
        segmentBoxes_[i] = Box::Round({box.x0, box.y0}, {box.x1, box.y1}, clearance_ / 2);
        all.Add(segmentBoxes_[i]);
    }
    return all;
}

// Whether two neighbours go on in each other, and so have but their common end.
static bool LeadsOn(const CurveSegment& segment, const CurveSegment& next) {
    const auto isShort = [](const CurveSegment& s) {
        return !s.IsArc() || (s.turn * Cross(s.from, s.to) > 0 && Dot(s.from, s.to) > 0);
    };
    const double leastCosine = segment.IsArc() || next.IsArc() ? 0.75 : 0;
    return Dot(segment.EndDirection(), next.StartDirection()) > leastCosine && isShort(segment) && isShort(next);
}

bool CurveCrossings::Test(uint32_t i, uint32_t j) {
    constexpr size_t kMany = 1 << 16;
    if (testsLeft_ == 0) return false;
    if (--testsLeft_ % kMany == 0) watch_.Spend(kMany);
    if (segments_[i].next == j && segments_[j].next == i) return TestRingOfTwo(i, j);
    if (segments_[i].next == j && LeadsOn(segments_[i], segments_[j])) return true;
    if (segments_[i].IsArc()) return segments_[j].IsArc() ? TestArcs(i, j) : TestLineAndArc(j, i);
    return segments_[j].IsArc() ? TestLineAndArc(i, j) : TestLines(i, j);
}

// They meet at their ends alone, and may be next to each other all the way.
bool CurveCrossings::TestRingOfTwo(uint32_t i, uint32_t j) {
    if (SquaredDistance(segments_[i].Middle(), segments_[j].Middle()) <= clearance_ * clearance_) {
        encounters_.push_back({Position{i, 0}, Position{j, 0}});
    }
    return true;
}

// ---- Ends

bool CurveCrossings::TestEnds(uint32_t i, uint32_t j) {
    const bool jFollows = segments_[i].next == j, iFollows = segments_[j].next == i;  // one end is common then
    return (jFollows || (TestEnd(i, At::End, j) && TestEnd(j, At::Start, i))) &&
           (iFollows || (TestEnd(i, At::Start, j) && TestEnd(j, At::End, i)));
}

// How far an arc ends beside its circle.
static double GapAt(const CurveSegment& segment, WKSPoint end) {
    return segment.IsArc() ? std::fabs(Distance(end, segment.centre) - segment.radius) : 0;
}

bool CurveCrossings::TestEnd(uint32_t i, At at, uint32_t other) {
    const WKSPoint end = at == At::Start ? segments_[i].a : segments_[i].b;
    const CurveSegment& segment = segments_[other];
    double aside, along, beyond = 0;  // beyond an end
    if (segment.IsArc()) {
        const WKSPoint fromCentre = end - segment.centre;
        aside = std::fabs(SquaredLength(fromCentre) - segment.radius * segment.radius) / (2 * segment.radius);
        if (aside > clearance_) return true;
        const Direction through = Unit(fromCentre);
        along = segment.PositionOf(through);
        if (!segment.Spans(through)) {
            const double toStart = Distance(end, segment.a), toEnd = Distance(end, segment.b);
            beyond = std::min(toStart, toEnd);
            along = toStart < toEnd ? -HUGE_VAL : HUGE_VAL;
        }
    } else {
        aside = std::fabs(Cross(segment.along, end - segment.a));
        if (aside > clearance_) return true;
        along = Dot(segment.along, end - segment.a);
        beyond = std::max(-along, along - segment.length);
    }
    // What follows straight on is near at the common end, too, and so it may be behind one short segment.
    const uint32_t next = segments_[i].next;
    const bool isNearStart = SquaredDistance(end, segment.a) < SquaredDistance(end, segment.b);
    const bool followsOn = isNearStart ? next == other || (at == At::End && segments_[next].next == other)
                                       : segment.next == i || (at == At::Start && segments_[segment.next].next == i);
    if (beyond > (followsOn ? 0 : clearance_)) return true;
    encounters_.push_back({Position{i, at == At::Start ? -HUGE_VAL : HUGE_VAL}, Position{other, along}});
    // An arc may end beside its circle, where its neighbour has been left out. What crosses the gap has not met it.
    double gap = GapAt(segments_[i], end);
    for (WKSPoint near : {segment.a, segment.b}) {
        if (SquaredDistance(near, end) < clearance_ * clearance_) gap = std::max(gap, GapAt(segment, near));
    }
    return aside > std::max(sure_, gap) || beyond > std::max(sure_, gap);
}

// ---- Crossings. No end lies on the other segment then, so that whether a crossing lies on both is sure as well.

void CurveCrossings::Add(WKSPoint point, Position first, Direction direction, Position second, Direction other) {
    const double sine = Cross(direction, other);
    crossings_.push_back({point, {first, second}, sine > 0, std::fabs(sine)});
}

bool CurveCrossings::TestLines(uint32_t i, uint32_t j) {
    const CurveSegment &p = segments_[i], &q = segments_[j];
    const auto areBeside = [this](double a, double b) {
        return std::min(a, b) > clearance_ || std::max(a, b) < -clearance_;
    };
    const double fromP[] = {Cross(p.along, q.a - p.a), Cross(p.along, q.b - p.a)};
    if (areBeside(fromP[0], fromP[1])) return true;
    const double fromQ[] = {Cross(q.along, p.a - q.a), Cross(q.along, p.b - q.a)};
    if (areBeside(fromQ[0], fromQ[1])) return true;
    if (!TestEnds(i, j)) return false;
    if (p.next == j || q.next == i || (fromP[0] > 0) == (fromP[1] > 0) || (fromQ[0] > 0) == (fromQ[1] > 0)) return true;
    const double alongP = fromQ[0] / (fromQ[0] - fromQ[1]) * p.length,
                 alongQ = fromP[0] / (fromP[0] - fromP[1]) * q.length;
    Add(p.a + alongP * p.along, {i, alongP}, p.along, {j, alongQ}, q.along);
    return true;
}

// A curve that comes so near to a circle, or so deep into it, touches it: rounding could take one for the other. It is
// that near to the circle up to `reach` away from there.
static double ReachOfTouch(double depth, double radius) { return 2 * std::sqrt(depth * radius); }

// Whether an arc comes within reach of the point in some direction on its circle.
static bool Touches(const CurveSegment& arc, Direction towards, double reach) {
    const WKSPoint point = arc.centre + arc.radius * towards;
    return arc.Spans(towards) || std::min(SquaredDistance(point, arc.a), SquaredDistance(point, arc.b)) < reach * reach;
}

static constexpr double kFarApart = 0.01;  // of half the way between two intersections; squared, in radii

bool CurveCrossings::TestLineAndArc(uint32_t i, uint32_t j) {
    const CurveSegment &line = segments_[i], &arc = segments_[j];
    const WKSPoint toLine = line.a - arc.centre;
    const double height = std::fabs(Cross(line.along, toLine)), foot = -Dot(line.along, toLine);
    if (height >= arc.radius + clearance_) return true;
    if (!TestEnds(i, j)) return false;
    const auto add = [&](double along) {
        if (along <= 0 || along >= line.length) return;
        const WKSPoint point = line.a + along * line.along;
        const Direction through = 1 / arc.radius * (point - arc.centre);
        if (arc.Spans(through))
            Add(point, {i, along}, line.along, {j, arc.PositionOf(through)}, arc.HeadingAt(through));
    };
    if (line.next == j || arc.next == i) {
        // The line's other intersection with the circle lies as far beyond the foot as the common end before it, which may lie a
        // little beside the circle.
        const double common = line.next == j ? line.length : 0;
        const double half2 = (arc.radius - height) * (arc.radius + height);
        double other = 2 * foot - common;
        if (half2 > kFarApart * arc.radius * arc.radius) other = foot + std::copysign(std::sqrt(half2), other - foot);
        if (std::fabs(other - common) > sure_) add(other);
        return true;
    }
    if (height > arc.radius - clearance_) {
        const Direction through = 1 / height * (line.a + foot * line.along - arc.centre);
        const double reach = ReachOfTouch(sure_, arc.radius);
        if (foot > -reach && foot < line.length + reach && Touches(arc, through, reach)) {
            encounters_.push_back({Position{i, foot}, Position{j, arc.PositionOf(through)}});
            if (std::fabs(height - arc.radius) <= sure_) return false;
        }
        if (height >= arc.radius) return true;
    }
    const double half = std::sqrt((arc.radius - height) * (arc.radius + height));
    add(foot - half);
    add(foot + half);
    return true;
}

bool CurveCrossings::TestArcs(uint32_t i, uint32_t j) {
    const CurveSegment &p = segments_[i], &q = segments_[j];
    const WKSPoint gap = q.centre - p.centre;
    const double gap2 = SquaredLength(gap), sum = p.radius + q.radius, difference = p.radius - q.radius;
    const double farthest = sum + clearance_, nearest = std::fabs(difference) - clearance_;
    if (gap2 >= farthest * farthest || (nearest > 0 && gap2 <= nearest * nearest)) return true;
    if (!TestEnds(i, j)) return false;
    if (gap2 <= sure_ * sure_) return true;  // about one centre, and apart

    const double distance = std::sqrt(gap2);
    const Direction towards = 1 / distance * gap;
    const auto add = [&](WKSPoint fromP) {
        const Direction throughP = 1 / p.radius * fromP, throughQ = 1 / q.radius * (fromP - gap);
        if (!p.Spans(throughP) || !q.Spans(throughQ)) return;
        Add(p.centre + fromP, {i, p.PositionOf(throughP)}, p.HeadingAt(throughP), {j, q.PositionOf(throughQ)},
            q.HeadingAt(throughQ));
    };
    const double along = (distance + difference * sum / distance) / 2;
    const double half2 = (p.radius - along) * (p.radius + along);
    if (p.next == j || q.next == i) {
        // The circles' other intersection is the mirror image of the common end. That may lie a little beside them, where a
        // short line has been left out: it only tells which of two is the other one, unless they are close.
        const WKSPoint common = (p.next == j ? p.b : p.a) - p.centre;
        WKSPoint other = 2 * Dot(common, towards) * towards - common;
        if (half2 > kFarApart * p.radius * p.radius) {
            other = along * towards + std::copysign(std::sqrt(half2), Cross(towards, other)) * LeftNormal(towards);
        }
        if (SquaredDistance(other, common) > sure_ * sure_) add(other);
        return true;
    }
    // They touch from outside, or one the other from within. What is nearly one circle comes near it everywhere, and so at
    // the ends.
    const bool isWithin = distance < std::max(p.radius, q.radius);
    const double depth = isWithin ? distance - std::fabs(difference) : sum - distance;
    if (depth < clearance_ && !(isWithin && std::fabs(difference) < clearance_)) {
        const Direction throughP = isWithin && difference < 0 ? -1 * towards : towards;
        const Direction throughQ = isWithin ? throughP : -1 * towards;
        const double reach = ReachOfTouch(sure_, 2 * p.radius * q.radius / (isWithin ? std::fabs(difference) : sum));
        if (Touches(p, throughP, reach) && Touches(q, throughQ, reach)) {
            encounters_.push_back({Position{i, p.PositionOf(throughP)}, Position{j, q.PositionOf(throughQ)}});
            if (std::fabs(depth) <= sure_) return false;
        }
    }
    if (depth <= 0) return true;
    if (half2 <= 0) return true;
    const WKSPoint middle = along * towards, aside = std::sqrt(half2) * LeftNormal(towards);
    add(middle + aside);
    add(middle - aside);
    return true;
}

}  // namespace ZEPH::topology
