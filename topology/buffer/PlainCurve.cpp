/*
 * Decides whether a closed ring turns clockwise and keeps the clearance from itself, within a
 * budget of tests. Is builds a tree of boxes from the leaves up, and IsApart goes down it: a node
 * answers for the pairs within each half, AreApart for those across the two. Leaves that meet are
 * compared line by line. The budget is shared by the whole descent, and when it runs out the
 * answer is false, as if the ring came too near.
 */
#include "topology/buffer/PlainCurve.h"

#include <bit>

#include "math/base/Rings.h"

namespace ZEPH::topology {

bool PlainCurve::Is(std::span<const WKSPoint> ring, double clearance) {
    constexpr size_t kFewestLines = 4, kMostTests = 16;  // for each line; beyond that an arrangement is quicker
    if (ring.size() <= kFewestLines) return false;
    ring_ = ring;
    clearance_ = clearance;
    const size_t lines = ring.size() - 1;
    testsLeft_ = kMostTests * lines;
    // 21 lines fill 6 leaves, rounded up to 8. These are nodes 8 to 15, and 14 and 15 hold no
    // line.
    leaves_ = std::bit_ceil((lines + kLeaf - 1) / kLeaf);
    boxes_.assign(2 * leaves_, Box::Empty());
    for (size_t line = 0; line < lines; ++line) {
        // Each box grows by half the clearance, so lines whose boxes do not meet are farther apart
        // than the whole of it.
        boxes_[leaves_ + line / kLeaf].Add(Box::Round(ring[line], ring[line + 1], clearance / 2));
    }
    for (size_t node = leaves_; --node > 0;) {
        boxes_[node] = boxes_[2 * node];
        boxes_[node].Add(boxes_[2 * node + 1]);
    }
    return IsApart(1) && RingArea(ring) > 0;
}

bool PlainCurve::IsApart(size_t node) {
    if (node < leaves_) return IsApart(2 * node) && IsApart(2 * node + 1) && AreApart(2 * node, 2 * node + 1);
    const size_t first = (node - leaves_) * kLeaf, end = std::min(first + kLeaf, ring_.size() - 1);
    for (size_t line = first; line + 2 < end; ++line) {
        if (!IsLineApart(line, line + 2, end)) return false;
    }
    return true;
}

bool PlainCurve::AreApart(size_t node, size_t later) {
    if (!boxes_[node].Meets(boxes_[later])) return true;
    if (testsLeft_-- == 0) return false;
    if (node < leaves_) {
        return AreApart(2 * node + 1, 2 * later) && AreApart(2 * node, 2 * later) &&
               AreApart(2 * node, 2 * later + 1) && AreApart(2 * node + 1, 2 * later + 1);
    }
    const size_t lines = ring_.size() - 1, first = (node - leaves_) * kLeaf, laterFirst = (later - leaves_) * kLeaf;
    for (size_t line = first; line < std::min(first + kLeaf, lines); ++line) {
        if (!IsLineApart(line, laterFirst, std::min(laterFirst + kLeaf, lines))) return false;
    }
    return true;
}

// From a row of later lines.
bool PlainCurve::IsLineApart(size_t line, size_t first, size_t end) {
    const Box near = Box::Round(ring_[line], ring_[line + 1], clearance_);
    for (size_t later = first; later < end; ++later) {
        const bool follow = later == line + 1 || (line == 0 && later + 2 == ring_.size());
        if (!near.Meets(Box::Round(ring_[later], ring_[later + 1], 0)) || follow) continue;
        if (testsLeft_-- == 0 || !AreLinesApart(line, later)) return false;
    }
    return true;
}

bool PlainCurve::AreLinesApart(size_t line, size_t later) const {
    const WKSPoint &a = ring_[line], &b = ring_[line + 1], &c = ring_[later], &d = ring_[later + 1];
    const auto isNear = [this](const WKSPoint& p, const WKSPoint& from, const WKSPoint& to) {
        // The distance from the endless line is not enough, so the box limits it to the segment.
        // With a clearance of 1, (12, 0) is on the line through (0, 0) and (10, 0), but outside
        // the box, which ends at x = 11.
        const double offset = Cross(to - from, p - from);
        return offset * offset <= clearance_ * clearance_ * SquaredDistance(from, to) &&
               Box::Round(from, to, clearance_).Meets(Box::Round(p, p, 0));
    };
    const auto straddle = [](const WKSPoint& p, const WKSPoint& q, const WKSPoint& from, const WKSPoint& to) {
        return (Cross(to - from, p - from) > 0) != (Cross(to - from, q - from) > 0);
    };
    // Lines that cross in their middles can have all four ends far away, so their sides are
    // compared too.
    return !isNear(a, c, d) && !isNear(b, c, d) && !isNear(c, a, b) && !isNear(d, a, b) &&
           !(straddle(a, b, c, d) && straddle(c, d, a, b));
}

}  // namespace ZEPH::topology
