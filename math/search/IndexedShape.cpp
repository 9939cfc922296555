/*
 * Answers three questions about one geometry by walking its segment tree from the root: where a
 * point lies, which element is nearest to it, and which elements come near a window. Each walk
 * keeps its open nodes on a fixed stack, drops children whose boxes cannot matter, and looks at
 * single segments only in the leaves. An empty tree is answered before its root is touched. The
 * walks only read the view and the tree; what they have found so far is held in local variables.
 */
#include "math/search/IndexedShape.h"

#include <algorithm>
#include <cmath>

#include "math/search/NearestOnSide.h"

namespace ZEPH {

using Node = SegmentTree::Node;

// Nodes still to be visited. A tree over 2^32 elements has eleven levels, and each leaves at most seven siblings behind.
class NodeStack {
public:
    // There is no check for room. Eleven levels with seven siblings each, and the node in hand,
    // make 78 entries, which fit into 128 only because the walk goes depth first.
    void Push(const Node& node) { nodes_[count_++] = &node; }
    const Node* Pop() { return count_ > 0 ? nodes_[--count_] : nullptr; }

private:
    const Node* nodes_[128];
    int count_ = 0;
};

// Locations

Location Locate(const IndexedShape& areas, const WKSPoint& p, const Tolerances& tolerances) {
    // The shape's kind is not consulted: the view is read as rings even if the shape counts as
    // lines.
    if (areas.tree.IsEmpty() || IsEmpty(p)) return Location::Exterior;
    const double reach = tolerances.XYInForceOr(0);
    NodeStack open;
    open.Push(areas.tree.Root());
    bool inside = false;
    // Whether something of the box lies within reach of the ray from p towards greater x. What lies wholly to the right
    // of p counts by its ends alone.
    const auto needsLook = [&](const WKSEnvelope& box, double startY, double endY) {
        // A box above, below or wholly to the left of p cannot touch the ray, even with the
        // tolerance added.
        if (p.y > box.yMax + reach || p.y < box.yMin - reach || p.x > box.xMax + reach) return false;
        if (p.x >= box.xMin - reach) return true;
        // A chain of sides crosses the ray an odd number of times just when its ends lie on
        // different sides of it. An end at exactly p.y counts as not above: with p.y = 2, a side
        // from 1 to 2 flips nothing and the next from 2 to 3 flips once, so a shared vertex is not
        // counted twice.
        inside ^= (startY > p.y) != (endY > p.y);
        return false;
    };
    while (const Node* node = open.Pop()) {
        if (!node->isLeaf) {
            for (const Node& child : areas.tree.Children(*node)) {
                if (needsLook(child.box, child.startY, child.endY)) open.Push(child);
            }
            continue;
        }
        // Positions in the leaf serve directly as vertex numbers here, while the other searches
        // translate them with ElementAt. The tree of an area therefore has to keep the sides in
        // their own order.
        const WKSPoint* const points = &areas.view.points[node->first];
        for (uint32_t i = 0; i < node->count; ++i) {
            const WKSPoint &from = points[i], &to = points[i + 1];
            const CurveRecord* const curve = areas.view.HasCurves() ? areas.view.CurveAt(node->first + i) : nullptr;
            // The box of its two ends holds a straight side, so needsLook can settle it, flipping
            // the parity itself where needed; going on to CrossRay would count it twice. A curve
            // may bulge out of that box and is always examined.
            if (!curve && !needsLook(EnvelopeOf(from, to), from.y, to.y)) continue;
            const RayCrossings crossings =
                curve ? VisitCore({from, to, curve}, tolerances,
                                  [&](const auto& core) { return CrossRay(core, p, tolerances); })
                      : CrossRay(LineCore{from, to}, p, tolerances);
            if (crossings.onSegment) return Location::Boundary;
            // Beside a corner, the side can lie within reach although the corner, which is its nearest point, does not.
            if (!curve && reach > 0 && reach * reach >= NearestOnSide(p, from, to, tolerances).squaredDistance) {
                return Location::Boundary;
            }
            // Only the parity matters: a curve that crosses the ray twice leaves the state as it
            // was.
            inside ^= crossings.count & 1;
        }
    }
    return inside ? Location::Interior : Location::Exterior;
}

// Nearest elements

static double SquaredDistanceTo(const WKSEnvelope& box, const WKSPoint& p) {
    // At most one of the two differences is positive, and neither is when p lies within the box's
    // range. For a box from 0 to 2 in x and p.x = 5 this gives 3. Nothing in the box can be nearer
    // than the result, which is what allows whole nodes to be dropped.
    const double x = std::max({box.xMin - p.x, p.x - box.xMax, 0.0});
    const double y = std::max({box.yMin - p.y, p.y - box.yMax, 0.0});
    return x * x + y * y;
}

// A box is passed over only when rounding cannot be the reason that it seems too far.
static double SquaredWithMargin(double limit) { return limit * limit * (1 + 1e-12); }

NearestPosition NearestOn(const PolySegment& segment, const WKSPoint& p, const Tolerances& tolerances) {
    if (segment.IsLine()) {
        const NearestOnLine nearest = NearestOnSide(p, segment.from, segment.to, tolerances);
        return {nearest.point, nearest.ratio, std::sqrt(nearest.squaredDistance), nearest.right};
    }
    return VisitCore(segment, tolerances, [&](const auto& core) { return core.Nearest(p, ExtendNowhere, tolerances); });
}

NearestElement FindNearest(const IndexedShape& shape, const WKSPoint& p, double limit, const Tolerances& tolerances,
                           Choice choice) {
    NearestElement best;
    if (shape.tree.IsEmpty() || IsEmpty(p)) return best;
    double squaredLimit = SquaredWithMargin(limit);
    const auto look = [&](const Node& leaf) {
        for (uint32_t i = 0; i < leaf.count; ++i) {
            const uint32_t element = shape.tree.ElementAt(leaf.first + i);
            const NearestPosition position = NearestOn(shape.Element(element), p, tolerances);
            // A distance equal to the limit still counts. Written as a negation, the test also
            // drops a distance that is not a number.
            if (!(position.distance <= limit)) continue;
            if (best && (choice == Choice::First || position.distance == best.distance)) {
                // Leaves are visited by nearness, not by element number, so ties must be settled
                // here. If element 5 is the best and 9 is equally near, Nearest keeps 5 and
                // LastNearest takes 9. First goes by the number alone, whatever the distances.
                const bool isEarlier = element < best.element;
                if (isEarlier == (choice == Choice::LastNearest)) continue;
            }
            best = {position.distance, position.point, element, position.parameter};
            // The limit must not shrink for First, since an earlier element that is farther away
            // may still turn up and win.
            if (choice == Choice::First) continue;
            limit = position.distance;
            squaredLimit = SquaredWithMargin(limit);
        }
    };
    struct Entry {
        double squaredDistance;
        const Node* node;
    };
    Entry open[128];
    int count = 0;
    open[count++] = {SquaredDistanceTo(shape.tree.Root().box, p), &shape.tree.Root()};
    while (count > 0) {
        const auto [squaredDistance, node] = open[--count];
        // The limit may have shrunk since this node was put on the stack. A box exactly as far as
        // the best one stays in, as it may hold the element that wins the tie.
        if (squaredDistance > squaredLimit) continue;
        if (node->isLeaf) {
            look(*node);
            continue;
        }
        // The nearest child comes first, as the last one put on the stack.
        const int start = count;
        for (const Node& child : shape.tree.Children(*node)) {
            const double distance = SquaredDistanceTo(child.box, p);
            if (distance > squaredLimit) continue;
            int at = count++;
            // Sorts the new children by falling distance without moving entries below start, which
            // belong to other nodes. Children at 4, 1 and 9 end up as 9, 4, 1, and the one at 1 is
            // taken next.
            for (; at > start && open[at - 1].squaredDistance < distance; --at) open[at] = open[at - 1];
            open[at] = {distance, &child};
        }
    }
    return best;
}

std::vector<uint32_t> ElementsNear(const IndexedShape& shape, const WKSEnvelope& window) {
    std::vector<uint32_t> found;
    if (shape.tree.IsEmpty()) return found;
    NodeStack open;
    open.Push(shape.tree.Root());
    while (const Node* node = open.Pop()) {
        if (!node->isLeaf) {
            for (const Node& child : shape.tree.Children(*node)) {
                if (!Disjoint(child.box, window)) open.Push(child);
            }
            continue;
        }
        for (uint32_t i = 0; i < node->count; ++i) {
            const uint32_t element = shape.tree.ElementAt(node->first + i);
            const PolySegment segment = shape.Element(element);
            // The ends of a curve do not bound it, so its box comes from the curve itself.
            const WKSEnvelope box = segment.IsLine()
                                        ? EnvelopeOf(segment.from, segment.to)
                                        : VisitCore(segment, {}, [](const auto& core) { return core.Envelope(); });
            if (Intersects(box, window)) found.push_back(element);
        }
    }
    // The stack hands out nodes last in, first out, so the elements are not gathered in their own
    // order.
    std::ranges::sort(found);
    return found;
}

}  // namespace ZEPH
