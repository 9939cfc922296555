/*
 * Finds the nearest points of two shapes, in the plane or in space, or the first pair within a
 * limit if the goal asks for that. One walk goes down both trees at once and serves both cases; a
 * metric tells it how two elements are measured. A nearer pair lowers the limit, which in turn
 * excludes more boxes, so near nodes are visited first. Plain points can also be compared without
 * trees.
 */
#include "math/search/ClosestApproach.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "math/lines/Distances3D.h"
#include "math/search/NearestOnSide.h"

namespace ZEPH {

using Node = SegmentTree::Node;

// Segments

// Lines that run through one another, or touch with an end. The point lies on both but for rounding.
static std::optional<WKSPoint> CommonPoint(const PolySegment& a, const PolySegment& b) {
    // If both ends of one line lie on the same side of the other, the two cannot meet. Zero means
    // that an end is on the other's line.
    const int aStart = Orientation(b.from, b.to, a.from), aEnd = Orientation(b.from, b.to, a.to);
    if (aStart * aEnd > 0) return std::nullopt;
    const int bStart = Orientation(a.from, a.to, b.from), bEnd = Orientation(a.from, a.to, b.to);
    if (bStart * bEnd > 0) return std::nullopt;
    // On one line, or without length, they share an end of one of them if anything: the caller's distances tell.
    if (aStart == 0 && aEnd == 0) return std::nullopt;
    // As b does not lie on one side of a, an end of a on b's line is on b itself. It is returned
    // as it is, without the rounding of a division.
    if (aStart == 0) return a.from;
    if (aEnd == 0) return a.to;
    if (bStart == 0) return b.from;
    if (bEnd == 0) return b.to;
    const WKSPoint along = a.to - a.from, across = b.to - b.from;
    // For a from (0, 0) to (4, 4) and b from (0, 4) to (4, 0) this is -16 / -32 = 0.5, which gives
    // the point (2, 2).
    const double ratio = Cross(b.from - a.from, across) / Cross(along, across);
    return a.from + std::clamp(ratio, 0.0, 1.0) * along;
}

// Lines that do not cross are nearest at an end of one of them, so four trials are enough once
// CommonPoint has found nothing.
static SegmentDistance DistanceOfLines(const PolySegment& a, const PolySegment& b, const Tolerances& tolerances) {
    if (Intersects(EnvelopeOf(a.from, a.to), EnvelopeOf(b.from, b.to))) {
        if (const auto common = CommonPoint(a, b)) return {0, *common, *common};
    }
    double squared = kNoLimit;
    SegmentDistance best;
    const auto tryEnd = [&](const WKSPoint& end, const PolySegment& other, bool isOfA) {
        const NearestOnLine nearest = NearestOnSide(end, other.from, other.to, tolerances);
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

// Lines and single points have shorter ways; the rest goes by the types of the two cores. The
// limit reaches just those overloads of DistanceBetween that take one.
SegmentDistance DistanceOfSegments(const PolySegment& a, const PolySegment& b, const Tolerances& tolerances,
                                   double limit) {
    if (a.IsLine() && b.IsLine()) return DistanceOfLines(a, b, tolerances);
    const auto fromPoint = [&](const WKSPoint& p, const PolySegment& curve) {
        return VisitCore(curve, tolerances,
                         [&](const auto& core) { return core.Nearest(p, ExtendNowhere, tolerances); });
    };
    // A curve may also end where it starts, as a full circle does, so being a line is part of the
    // test. The other segment is a curve here, as two lines have returned already.
    if (a.from == a.to && a.IsLine()) {
        const NearestPosition position = fromPoint(a.from, b);
        return {position.distance, a.from, position.point};
    }
    if (b.from == b.to && b.IsLine()) {
        const NearestPosition position = fromPoint(b.from, a);
        return {position.distance, position.point, b.from};
    }
    const auto measure = [&](const auto& first, const auto& second) {
        if constexpr (requires { DistanceBetween(first, second, tolerances, limit); }) {
            return DistanceBetween(first, second, tolerances, limit);
        } else {
            return DistanceBetween(first, second, tolerances);
        }
    };
    return std::visit(
        [&](const auto& first, const auto& second) -> SegmentDistance {
            if constexpr (requires { DistanceBetween(first, second, tolerances); }) {
                return measure(first, second);
            } else if constexpr (requires { DistanceBetween(second, first, tolerances); }) {
                // The overload exists for the other order of types, so the segments are exchanged,
                // and the points in the answer are exchanged back.
                const SegmentDistance exchanged = measure(second, first);
                return {exchanged.distance, exchanged.onB, exchanged.onA};
            } else {
                return DistanceLineSegments(first.from, first.to, second.from, second.to, tolerances);
            }
        },
        CoreOf(a, tolerances), CoreOf(b, tolerances));
}

// The walk

namespace {

// An axis along which the boxes overlap adds nothing. Gaps of 3 in x and 4 in y give 25.
double SquaredDistance(const WKSEnvelope& a, const WKSEnvelope& b) {
    const double x = std::max({a.xMin - b.xMax, b.xMin - a.xMax, 0.0});
    const double y = std::max({a.yMin - b.yMax, b.yMin - a.yMax, 0.0});
    return x * x + y * y;
}

// Between which heights the nodes of a tree lie.
class NodeHeights {
public:
    // Works out all ranges at once, from the root down. It keeps references, so the shape and its
    // tree must outlive it.
    NodeHeights(const IndexedShape& shape, double zToXYRatio)
        : shape_(shape), ratio_(zToXYRatio), root_(shape.tree.Root()) {
        Find(root_);
    }

    double SquaredGap(const Node& node, const NodeHeights& others, const Node& other) const {
        const Range &own = ranges_[IndexOf(node)], &range = others.ranges_[others.IndexOf(other)];
        // Heights from 0 to 3 against 7 to 9 leave a gap of 4, so the result is 16.
        const double gap = std::max({own.low - range.high, range.low - own.high, 0.0});
        return gap * gap;
    }

private:
    // Missing heights do not count: nothing is near to where they are.
    struct Range {
        double low = kNoLimit, high = -kNoLimit;

        void Add(const Range& other) {
            // fmin and fmax pass over NaN, whereas the answer of std::min would depend on the
            // order of its arguments.
            low = std::fmin(low, other.low);
            high = std::fmax(high, other.high);
        }
    };

    // Counted back from the root, which therefore has index 0.
    size_t IndexOf(const Node& node) const { return static_cast<size_t>(&root_ - &node); }  // the root stands last

    Range Find(const Node& node) {
        Range range;
        if (node.isLeaf) {
            for (uint32_t i = 0; i < node.count; ++i) {
                const PolySegment element = shape_.Element(shape_.tree.ElementAt(node.first + i));
                // An element that is a point has no second vertex: its own height is read twice,
                // rather than that of the next point.
                const size_t end = element.vertex + (shape_.kind != IndexedShape::Kind::Points);
                for (const size_t vertex : {size_t{element.vertex}, end}) {
                    const double height = shape_.view.zs[vertex] * ratio_;
                    range.Add({height, height});
                }
            }
        } else {
            for (const Node& child : shape_.tree.Children(node)) range.Add(Find(child));
        }
        if (ranges_.size() <= IndexOf(node)) ranges_.resize(IndexOf(node) + 1);
        return ranges_[IndexOf(node)] = range;
    }

    const IndexedShape& shape_;
    const double ratio_;
    const Node& root_;
    std::vector<Range> ranges_;
};

// What a walk measures between two elements. The trees lie in the plane: no point is nearer in space than seen from
// above.

struct PlaneMetric {
    using Point = WKSPoint;
    static constexpr bool kAreasHaveInsides = true;

    const Tolerances& tolerances;

    double Slack() const { return 0; }
    void NoteComparison() {}
    double SquaredRise(const Node&, const Node&) const { return 0; }
    SegmentDistance Measure(const PolySegment& a, const PolySegment& b, double limit) const {
        return DistanceOfSegments(a, b, tolerances, limit);
    }
};

// Measures with heights scaled by the ratio, and scales the found points back. Between its two
// vertices a segment counts as a straight line here, even if it is a curve in the plane.
struct SpaceMetric {
    using Point = WKSPointZ;
    static constexpr bool kAreasHaveInsides = false;

    const IndexedShape &a, &b;
    const Tolerances& given;
    bool withinTolerance;
    Tolerances tolerances = given.WithScaledZ(given.zToXYRatio);
    size_t comparisons = 0;  // of leaves
    std::optional<NodeHeights> heightsOfA{}, heightsOfB{};

    // Where many segments lie above each other, boxes in the plane exclude little. Once that shows, boxes of their heights help.
    void NoteComparison() {
        const size_t leaves = (a.view.points.size() + b.view.points.size()) / SegmentTree::kFanOut;
        // Equality holds at one count alone, so the heights are made at most once: with 50 leaves,
        // at the 300th comparison.
        if (++comparisons != 4 * leaves + 100 || a.view.zs.empty() || b.view.zs.empty()) return;
        heightsOfA.emplace(a, given.zToXYRatio);
        heightsOfB.emplace(b, given.zToXYRatio);
    }
    double SquaredRise(const Node& nodeOfA, const Node& nodeOfB) const {
        // Both are made together, so one tells for the other. Until then nothing is excluded by
        // height.
        return heightsOfA ? heightsOfA->SquaredGap(nodeOfA, *heightsOfB, nodeOfB) : 0;
    }

    // By how much a distance may shrink.
    double Slack() const {
        const auto orNone = [](double tolerance) { return tolerance > 0 ? tolerance : 0; };
        // Measure takes a tolerance off its distances, so boxes must be let through from farther
        // away: with a limit of 3 and tolerances of 0.2 and 0.5, up to 3.5.
        return withinTolerance ? std::max(orNone(tolerances.xy), orNone(tolerances.z)) : 0;
    }
    WKSPointZ Position(const IndexedShape& shape, size_t vertex) const {
        return ScaledZ(shape.view.PointZ(vertex), given.zToXYRatio);
    }
    Distance3D Measure(const PolySegment& first, const PolySegment& second, double) const {
        const size_t endA = first.vertex + (a.kind != IndexedShape::Kind::Points);
        const size_t endB = second.vertex + (b.kind != IndexedShape::Kind::Points);
        Distance3D found = DistanceSegments(Position(a, first.vertex), Position(a, endA), Position(b, second.vertex),
                                            Position(b, endB), tolerances);
        if (withinTolerance) {
            // The tolerance depends on the direction from one point to the other. A distance of
            // 0.3 with a tolerance of 0.5 becomes 0, not negative, and 0 ends the walk.
            const double tolerance = DirectionalTolerance(found.onSecond - found.onFirst, tolerances.xy, tolerances.z);
            found.distance = std::max(found.distance - tolerance, 0.0);
        }
        found.onFirst = ScaledZ(found.onFirst, 1 / given.zToXYRatio);
        found.onSecond = ScaledZ(found.onSecond, 1 / given.zToXYRatio);
        return found;
    }
};

template <class Metric>
class Walk {
public:
    // Where points take part, ties go to the earliest pair, otherwise to the latest.
    Walk(const IndexedShape& a, const IndexedShape& b, const ApproachGoal& goal, const Tolerances& tolerances,
         const Metric& metric)
        : a_(a),
          b_(b),
          tolerances_(tolerances),
          metric_(metric),
          firstWithin_(goal.firstWithin),
          anyNearest_(goal.anyNearest),
          firstCounts_(a.kind == IndexedShape::Kind::Points || b.kind == IndexedShape::Kind::Points) {
        // Stands in the body because SetLimit reads the metric and asks whether there is a best
        // pair yet.
        SetLimit(goal.limit);
    }

    ApproachOf<typename Metric::Point> Run() {
        if (a_.tree.IsEmpty() || b_.tree.IsEmpty() || IsTooFar(a_.tree.Root().box, b_.tree.Root().box)) return best_;
        if constexpr (Metric::kAreasHaveInsides) {
            // A shape inside an area may be far from its boundary, and the walk measures distances
            // to the boundary alone. So this has to come first.
            if (StartsInside(a_, b_) || StartsInside(b_, a_)) return best_;
        }
        Visit(a_.tree.Root(), b_.tree.Root());
        return best_;
    }

    // Of points, each with each. The trees may be empty.
    ApproachOf<typename Metric::Point> RunWithoutTrees() {
        for (uint32_t i = 0; i < a_.view.points.size(); ++i) {
            for (uint32_t k = 0; k < b_.view.points.size() && !IsDone(); ++k) {
                if (ZEPH::SquaredDistance(a_.view.points[i], b_.view.points[k]) > squaredLimit_) continue;
                const auto [distance, onA, onB] = metric_.Measure(a_.Element(i), b_.Element(k), limit_);
                Take({distance, onA, onB, i, k});
            }
        }
        return best_;
    }

private:
    bool IsDone() const { return best_ && (firstWithin_ || best_.distance == 0); }

    void SetLimit(double limit) {
        limit_ = limit;
        // No box is passed over because of rounding, unless the last digit is all that it could better.
        const double margin = anyNearest_ && best_ ? -1e-15 : 1e-12;
        // Without slack, a limit of 10 lets boxes at a squared distance of 100 pass, so that ties
        // are found. Once one pair is there and any nearest one will do, the bound falls just
        // below 100 and they are passed over.
        squaredLimit_ = (limit + metric_.Slack()) * (limit + metric_.Slack()) * (1 + margin);
    }
    bool IsTooFar(const WKSEnvelope& a, const WKSEnvelope& b) const { return SquaredDistance(a, b) > squaredLimit_; }

    // A part that does not meet the boundary of the areas lies inside them with all of itself or with nothing.
    bool StartsInside(const IndexedShape& areas, const IndexedShape& other) {
        if (areas.kind != IndexedShape::Kind::Areas) return false;
        const auto isInside = [&](const WKSPoint& start) {
            if (!Contains(areas.tree.Root().box, start)) return false;
            if (Locate(areas, start, tolerances_) != Location::Interior) return false;
            best_ = {0, start, start};
            return true;
        };
        // Points are independent of each other, so one after the other is asked. Of a part the
        // first vertex is enough: if it starts outside and reaches in, it crosses the boundary,
        // where the walk finds distance 0.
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
            // The rise may exclude a child but is not part of the sorting key, since the loop
            // below stops by the distance in the plane.
            if (distance + (openA ? metric_.SquaredRise(child, b) : metric_.SquaredRise(a, child)) > squaredLimit_)
                continue;
            int at = count++;
            // Sorts while inserting: when 9 comes after 4 and 16, 16 moves up and 9 takes its
            // place.
            for (; at > 0 && entries[at - 1].squaredDistance > distance; --at) entries[at] = entries[at - 1];
            entries[at] = {distance, &child};
        }
        for (int i = 0; i < count && !IsDone(); ++i) {
            // The limit may have shrunk during the visits before. The entries ascend, so the rest
            // are too far as well.
            if (entries[i].squaredDistance > squaredLimit_) return;
            openA ? Visit(*entries[i].child, b) : Visit(a, *entries[i].child);
        }
    }

    // Keeps the box beside its segment, so that it is worked out once for a leaf and not again for
    // each pair.
    struct Candidate {
        PolySegment segment;
        WKSEnvelope box;
    };
    // Returns how many elements are near enough to the other leaf's box. The array needs room for
    // a full leaf.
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
        metric_.NoteComparison();
        Candidate ofA[SegmentTree::kFanOut], ofB[SegmentTree::kFanOut];
        const int countA = Collect(a_, a, b.box, ofA);
        const int countB = countA > 0 ? Collect(b_, b, a.box, ofB) : 0;
        for (int i = 0; i < countA; ++i) {
            for (int k = 0; k < countB; ++k) {
                // Collect asked about the whole leaf and with an older limit; this asks about the
                // pair itself with the current one.
                if (IsTooFar(ofA[i].box, ofB[k].box)) continue;
                const auto [distance, onA, onB] = metric_.Measure(ofA[i].segment, ofB[k].segment, limit_);
                Take({distance, onA, onB, ofA[i].segment.vertex, ofB[k].segment.vertex});
                if (IsDone()) return;
            }
        }
    }

    void Take(const ApproachOf<typename Metric::Point>& found) {
        // Written this way round, the test turns NaN away too, while a distance equal to the limit
        // still counts.
        if (!(found.distance <= limit_)) return;
        if (best_ && found.distance == best_.distance) {
            // The element of a decides before that of b, so (3, 1) is later than (2, 7). Walks
            // with points keep (2, 7), others (3, 1).
            const bool isLater = std::pair(found.elementA, found.elementB) > std::pair(best_.elementA, best_.elementB);
            if (isLater == firstCounts_) return;
        }
        best_ = found;
        // Must follow the assignment, as the margin depends on whether there is a best pair.
        SetLimit(found.distance);
    }

    const IndexedShape &a_, &b_;
    const Tolerances& tolerances_;
    Metric metric_;
    const bool firstWithin_, anyNearest_, firstCounts_;
    double limit_, squaredLimit_;
    ApproachOf<typename Metric::Point> best_;
};

}  // namespace

Approach ClosestApproach(const IndexedShape& a, const IndexedShape& b, const ApproachGoal& goal,
                         const Tolerances& tolerances) {
    return Walk(a, b, goal, tolerances, PlaneMetric{tolerances}).Run();
}

ApproachZ ClosestApproachInSpace(const IndexedShape& a, const IndexedShape& b, const ApproachGoal& goal,
                                 const Tolerances& tolerances) {
    // With firstWithin, the tolerance is taken off the distances; a search for the nearest pair
    // measures them in full.
    return Walk(a, b, goal, tolerances, SpaceMetric{a, b, tolerances, goal.firstWithin}).Run();
}

ApproachZ ClosestPointsInSpace(const PolycurveView& a, const PolycurveView& b, const ApproachGoal& goal,
                               const Tolerances& tolerances) {
    // The shapes need a tree, and one empty tree serves both. Run would return at once with it, so
    // the points are compared directly.
    const SegmentTree none;
    const IndexedShape first(a, none, IndexedShape::Kind::Points), second(b, none, IndexedShape::Kind::Points);
    return Walk(first, second, goal, tolerances, SpaceMetric{first, second, tolerances, goal.firstWithin})
        .RunWithoutTrees();
}

}  // namespace ZEPH
