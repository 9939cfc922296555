/*
 * Tells whether a polycurve touches or crosses itself within the tolerance, by running its tree
 * against itself. Pairs of nodes whose boxes are too far apart are dropped, the others are opened
 * down to leaves, and there the segments are compared two by two. Segments that follow each other
 * always share a vertex, so for them only contact elsewhere counts. The search ends at the first
 * contact.
 */
#include "math/search/SelfContact.h"

#include <algorithm>

#include "math/search/ClosestApproach.h"

namespace ZEPH {

using Node = SegmentTree::Node;

namespace {

class SelfContact {
public:
    SelfContact(const IndexedShape& curves, const Tolerances& tolerances)
        : curves_(curves), tolerances_(tolerances), tolerance_(tolerances.XYInForceOr(0)) {}

    bool Meet(const Node& a, const Node& b) const {
        if (!Intersects(Expanded(a.box, tolerance_), b.box)) return false;
        // Nodes are told apart by their address, which works because they are all references into
        // the tree's own array.
        if (a.isLeaf && b.isLeaf) return &a == &b ? MeetWithin(a) : MeetBetween(a, b);
        if (&a == &b) {
            const std::span<const Node> children = curves_.tree.Children(a);
            for (size_t i = 0; i < children.size(); ++i) {
                // Starting at i takes each pair once and also each child with itself: 36 pairs for
                // 8 children instead of 64.
                for (size_t k = i; k < children.size(); ++k) {
                    if (Meet(children[i], children[k])) return true;
                }
            }
            return false;
        }
        // A leaf cannot be opened, and otherwise the larger box is, so that both shrink at a like
        // pace. Pairs of different nodes begin as siblings, so neither ever stands above the
        // other.
        const bool opensA = !a.isLeaf && (b.isLeaf || MaxDimension(a.box) >= MaxDimension(b.box));
        return std::ranges::any_of(curves_.tree.Children(opensA ? a : b),
                                   [&](const Node& child) { return Meet(child, opensA ? b : a); });
    }

private:
    struct Element {
        PolySegment segment;
        WKSEnvelope box;
    };
    // Those of a leaf that come near to a box.
    int Collect(const Node& leaf, const WKSEnvelope& box, Element* elements) const {
        int count = 0;
        for (uint32_t i = 0; i < leaf.count; ++i) {
            const PolySegment segment = curves_.Element(curves_.tree.ElementAt(leaf.first + i));
            const WKSEnvelope own =
                segment.IsLine() ? EnvelopeOf(segment.from, segment.to)
                                 : VisitCore(segment, tolerances_, [](const auto& core) { return core.Envelope(); });
            const WKSEnvelope reach = Expanded(own, tolerance_);
            // The caller's array has room for kFanOut elements, which is the most that a leaf
            // holds. The boxes are kept with the tolerance already added.
            if (Intersects(reach, box)) elements[count++] = {segment, reach};
        }
        return count;
    }
    bool MeetWithin(const Node& leaf) const {
        Element elements[SegmentTree::kFanOut];
        const int count = Collect(leaf, leaf.box, elements);
        for (int i = 0; i < count; ++i) {
            for (int k = i + 1; k < count; ++k) {
                if (Meet(elements[i], elements[k])) return true;
            }
        }
        return false;
    }
    bool MeetBetween(const Node& a, const Node& b) const {
        Element ofA[SegmentTree::kFanOut], ofB[SegmentTree::kFanOut];
        const int countA = Collect(a, b.box, ofA), countB = countA > 0 ? Collect(b, a.box, ofB) : 0;
        for (int i = 0; i < countA; ++i) {
            for (int k = 0; k < countB; ++k) {
                if (Meet(ofA[i], ofB[k])) return true;
            }
        }
        return false;
    }

    bool Meet(const Element& first, const Element& second) const {
        // Both boxes have been widened, so this lets pairs through that are up to two tolerances
        // apart. The measured distance decides.
        if (!Intersects(first.box, second.box)) return false;
        const PolySegment &a = first.segment, &b = second.segment;
        // Following is judged by coordinates and not by index, so the last segment of a ring and
        // its first count as well, and closing the ring is no contact.
        if (a.to == b.from) return MeetBeyond(a, b, a.to);
        if (b.to == a.from) return MeetBeyond(b, a, b.to);
        return DistanceOfSegments(a, b, tolerances_, tolerance_).distance <= tolerance_;
    }

    // Two segments that follow each other, elsewhere than at their vertex.
    bool MeetBeyond(const PolySegment& a, const PolySegment& b, const WKSPoint& vertex) const {
        if (a.IsLine() && b.IsLine()) {
            const WKSPoint back = a.from - vertex, on = b.to - vertex;
            const double shorter = std::min(Length(back), Length(on));
            // The sine of the angle times the shorter length is how far the shorter side's end
            // lies from the other line. With a length of 10 and a sine of 0.00005 that is 0.0005,
            // a contact at a tolerance of 0.001. From a right angle on the sides only lead apart,
            // and a side without length has a dot product of 0, so Unit is not reached.
            return Dot(back, on) > 0 && std::abs(Cross(Unit(back), Unit(on))) * shorter <= tolerance_;
        }
        const SegmentIntersections met =
            IntersectAny(CoreOf(a, tolerances_), ExtendNowhere, CoreOf(b, tolerances_), ExtendNowhere, tolerances_);
        return met.overlap || std::ranges::any_of(met.Found(), [&](const SegmentIntersection& intersection) {
                   // Intersections this close to the vertex are taken for the vertex itself.
                   return Distance(intersection.point, vertex) > 2 * tolerance_;
               });
    }

    const IndexedShape& curves_;
    const Tolerances& tolerances_;
    const double tolerance_;
};

}  // namespace

bool MeetsItself(const IndexedShape& curves, const Tolerances& tolerances) {
    // Root reads the last node, so there has to be one.
    if (curves.tree.IsEmpty()) return false;
    return SelfContact(curves, tolerances).Meet(curves.tree.Root(), curves.tree.Root());
}

}  // namespace ZEPH
