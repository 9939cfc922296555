#include "math/search/ClosestApproach.h"

#include <algorithm>
#include <cmath>

#include "math/curves/CurveRelations.h"

namespace ZEPH {

using Node = SegmentTree::Node;

// Segments

// Lines that run through one another, or touch with an end. The point lies on both but for rounding.
static std::optional<WKSPoint> CommonPoint(const PolySegment& a, const PolySegment& b) {
    const int aStart = Orientation(b.from, b.to, a.from), aEnd = Orientation(b.from, b.to, a.to);
    if (aStart * aEnd > 0) return std::nullopt;
    const int bStart = Orientation(a.from, a.to, b.from), bEnd = Orientation(a.from, a.to, b.to);
    if (bStart * bEnd > 0) return std::nullopt;
    // On one line, or without length, they share an end of one of them if anything: the caller's distances tell.
    if (aStart == 0 && aEnd == 0) return std::nullopt;
    if (aStart == 0) return a.from;
    if (aEnd == 0) return a.to;
    if (bStart == 0) return b.from;
    if (bEnd == 0) return b.to;
    const WKSPoint along = a.to - a.from, across = b.to - b.from;
    const double ratio = Cross(b.from - a.from, across) / Cross(along, across);
    return a.from + std::clamp(ratio, 0.0, 1.0) * along;
}

static SegmentDistance DistanceOfLines(const PolySegment& a, const PolySegment& b, const Tolerances& tolerances) {
    if (Intersects(EnvelopeOf(a.from, a.to), EnvelopeOf(b.from, b.to))) {
        if (const auto common = CommonPoint(a, b)) return {0, *common, *common};
    }
    double squared = kNoLimit;
    SegmentDistance best;
    const auto tryEnd = [&](const WKSPoint& end, const PolySegment& other, bool isOfA) {
        const NearestOnLine nearest = ProjectPointOnLine(end, other.from, other.to, Extension::None, tolerances);
        if (!(nearest.squaredDistance < squared)) return;
        squared = nearest.squaredDistance;
        best.onA = isOfA ? end : nearest.point;
        best.onB = isOfA ? nearest.point : end;
    };
    tryEnd(b.from, a, false);
    tryEnd(b.to, a, false);
    tryEnd(a.from, b, true);
    tryEnd(a.to, b, true);
    best.distance = std::sqrt(squared);
    return best;
}

SegmentDistance DistanceOfSegments(const PolySegment& a, const PolySegment& b, const Tolerances& tolerances) {
    if (a.IsLine() && b.IsLine()) return DistanceOfLines(a, b, tolerances);
    const auto fromPoint = [&](const WKSPoint& p, const PolySegment& curve) {
        return VisitCore(curve, tolerances,
                         [&](const auto& core) { return core.Nearest(p, Extension::None, tolerances); });
    };
    if (a.from == a.to && a.IsLine()) {
        const NearestPlace place = fromPoint(a.from, b);
        return {place.distance, a.from, place.point};
    }
    if (b.from == b.to && b.IsLine()) {
        const NearestPlace place = fromPoint(b.from, a);
        return {place.distance, place.point, b.from};
    }
    return std::visit(
        [&](const auto& first, const auto& second) -> SegmentDistance {
            if constexpr (requires { Intersect(first, 0u, second, 0u, tolerances); }) {
                return DistanceBetweenCurves(first, second, tolerances);
            } else {
                const SegmentDistance exchanged = DistanceBetweenCurves(second, first, tolerances);
                return {exchanged.distance, exchanged.onB, exchanged.onA};
            }
        },
        CoreOf(a, tolerances), CoreOf(b, tolerances));
}

// The walk

namespace {

double SquaredDistance(const WKSEnvelope& a, const WKSEnvelope& b) {
    const double x = std::max({a.xMin - b.xMax, b.xMin - a.xMax, 0.0});
    const double y = std::max({a.yMin - b.yMax, b.yMin - a.yMax, 0.0});
    return x * x + y * y;
}

class Walk {
public:
    Walk(const IndexedShape& a, const IndexedShape& b, const ApproachGoal& goal, const Tolerances& tolerances)
        : a_(a),
          b_(b),
          tolerances_(tolerances),
          firstWithin_(goal.firstWithin),
          firstCounts_(a.kind == IndexedShape::Kind::Points || b.kind == IndexedShape::Kind::Points) {
        SetLimit(goal.limit);
    }

    Approach Run() {
        if (a_.tree.IsEmpty() || b_.tree.IsEmpty() || IsTooFar(a_.tree.Root().box, b_.tree.Root().box)) return best_;
        if (!StartsInside(a_, b_) && !StartsInside(b_, a_)) Visit(a_.tree.Root(), b_.tree.Root());
        return best_;
    }

private:
    bool IsDone() const { return best_ && (firstWithin_ || best_.distance == 0); }

    void SetLimit(double limit) {
        limit_ = limit;
        squaredLimit_ = limit * limit * (1 + 1e-12);  // no box is passed over because of rounding
    }
    bool IsTooFar(const WKSEnvelope& a, const WKSEnvelope& b) const { return SquaredDistance(a, b) > squaredLimit_; }

    // A part that does not meet the border of the areas lies inside them with all of itself or with nothing.
    bool StartsInside(const IndexedShape& areas, const IndexedShape& other) {
        if (areas.kind != IndexedShape::Kind::Areas) return false;
        const auto isInside = [&](const WKSPoint& start) {
            if (!Contains(areas.tree.Root().box, start)) return false;
            if (Locate(areas, start, tolerances_) != Location::Interior) return false;
            best_ = {0, start, start};
            return true;
        };
        if (other.kind == IndexedShape::Kind::Points) return std::ranges::any_of(other.view.points, isInside);
        for (size_t part = 0; part < other.view.PartCount(); ++part) {
            if (other.view.SegmentCountOfPart(part) > 0 && isInside(other.view.Part(part).front())) return true;
        }
        return false;
    }

    void Visit(const Node& a, const Node& b) {
        if (a.isLeaf && b.isLeaf) return Compare(a, b);
        // Of the two, the larger one is opened, and its children are visited from the nearest on.
        const bool openA = !a.isLeaf && (b.isLeaf || MaxDimension(a.box) >= MaxDimension(b.box));
        struct Entry {
            double squaredDistance;
            const Node* child;
        };
        Entry entries[SegmentTree::kFanOut];
        int count = 0;
        for (const Node& child : (openA ? a_ : b_).tree.Children(openA ? a : b)) {
            const double distance = SquaredDistance(child.box, (openA ? b : a).box);
            if (distance > squaredLimit_) continue;
            int at = count++;
            for (; at > 0 && entries[at - 1].squaredDistance > distance; --at) entries[at] = entries[at - 1];
            entries[at] = {distance, &child};
        }
        for (int i = 0; i < count && !IsDone(); ++i) {
            if (entries[i].squaredDistance > squaredLimit_) return;
            openA ? Visit(*entries[i].child, b) : Visit(a, *entries[i].child);
        }
    }

    struct Candidate {
        PolySegment segment;
        WKSEnvelope box;
    };
    int Collect(const IndexedShape& shape, const Node& leaf, const WKSEnvelope& other, Candidate* candidates) const {
        int count = 0;
        for (uint32_t i = 0; i < leaf.count; ++i) {
            const PolySegment segment = shape.Element(shape.tree.ElementAt(leaf.first + i));
            const WKSEnvelope box =
                segment.IsLine() ? EnvelopeOf(segment.from, segment.to)
                                 : VisitCore(segment, tolerances_, [](const auto& core) { return core.Envelope(); });
            if (!IsTooFar(box, other)) candidates[count++] = {segment, box};
        }
        return count;
    }

    void Compare(const Node& a, const Node& b) {
        Candidate ofA[SegmentTree::kFanOut], ofB[SegmentTree::kFanOut];
        const int countA = Collect(a_, a, b.box, ofA);
        const int countB = countA > 0 ? Collect(b_, b, a.box, ofB) : 0;
        for (int i = 0; i < countA; ++i) {
            for (int k = 0; k < countB; ++k) {
                if (IsTooFar(ofA[i].box, ofB[k].box)) continue;
                const SegmentDistance found = DistanceOfSegments(ofA[i].segment, ofB[k].segment, tolerances_);
                Take(found, ofA[i].segment.vertex, ofB[k].segment.vertex);
                if (IsDone()) return;
            }
        }
    }

    void Take(const SegmentDistance& found, uint32_t elementA, uint32_t elementB) {
        if (!(found.distance <= limit_)) return;
        if (best_ && found.distance == best_.distance) {
            const bool isLater = std::pair(elementA, elementB) > std::pair(best_.elementA, best_.elementB);
            if (isLater == firstCounts_) return;
        }
        best_ = {found.distance, found.onA, found.onB, elementA, elementB};
        SetLimit(found.distance);
    }

    const IndexedShape &a_, &b_;
    const Tolerances& tolerances_;
    const bool firstWithin_, firstCounts_;
    double limit_, squaredLimit_;
    Approach best_;
};

}  // namespace

Approach ClosestApproach(const IndexedShape& a, const IndexedShape& b, const ApproachGoal& goal,
                         const Tolerances& tolerances) {
    return Walk(a, b, goal, tolerances).Run();
}

}  // namespace ZEPH
