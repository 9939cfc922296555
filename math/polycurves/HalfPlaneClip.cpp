/*
 * Cuts paths segment by segment, and rings by collecting their stretches inside the half plane and
 * joining these along the boundary. Rings wholly inside are copied and those wholly outside
 * dropped; stretches of all the others are gathered first, because one resulting ring may be made
 * of several input rings. Connect then pairs each exit with the next entry along the boundary and
 * writes the loops. A window is cut by up to four half planes in turn, each working on the result
 * of the one before.
 */
#include "math/polycurves/HalfPlaneClip.h"

#include "math/base/Envelopes.h"

namespace ZEPH {

namespace {

VertexAttributeRecord Between(const VertexAttributeRecord& from, const VertexAttributeRecord& to, double ratio) {
    // The presence is taken from the first end alone, and only z and m are interpolated.
    VertexAttributeRecord record{.presence = from.presence};
    record.z = from.z + ratio * (to.z - from.z);
    record.m = from.m + ratio * (to.m - from.m);
    return record;
}

struct Crossing {
    WKSPoint point;
    VertexAttributeRecord values;
};

class Clipper {
public:
    Clipper(const PolycurveView& view, const HalfPlane& half)
        : view_(view), half_(half), result_{.attributes = view.Attributes(), .areas = view.areas} {}

    std::optional<PolycurveData> Run() {
        for (size_t part = 0; part < view_.PartCount(); ++part) {
            if (view_.areas) AddRing(part);
            else AddPath(part);
        }
        if (!stretches_.empty() && !Connect()) return std::nullopt;
        // The result is moved out, so a clipper can run only once.
        return std::move(result_);
    }

private:
    double Depth(size_t vertex) const { return half_.Depth(view_.points[vertex]); }
    void Add(size_t vertex) { result_.Add(view_.points[vertex], view_.AttributesAt(vertex)); }
    void Add(const Crossing& crossing) { result_.Add(crossing.point, crossing.values); }

    // Where a segment meets the boundary. Its two halves get the very same point.
    Crossing CrossingOf(size_t from, size_t to) const {
        // The depths must not both lie on the same side, which keeps the ratio between 0 and 1:
        // depths of -1 and 3 give -1 / -4 = 0.25. For the opposite half plane both signs flip and
        // the ratio stays the same.
        const double a = Depth(from), b = Depth(to), ratio = a / (a - b);
        // A vertex on the boundary is returned as it is, with its own attributes, rather than
        // computed anew.
        if (ratio == 0) return {view_.points[from], view_.AttributesAt(from)};
        if (ratio == 1) return {view_.points[to], view_.AttributesAt(to)};
        const WKSPoint &p = view_.points[from], &q = view_.points[to];
        // The coordinate across the boundary is set, not interpolated, so rounding cannot move the
        // point off the line.
        const WKSPoint point = half_.IsUpright() ? WKSPoint{half_.at, p.y + ratio * (q.y - p.y)}
                                                 : WKSPoint{p.x + ratio * (q.x - p.x), half_.at};
        return {point, Between(view_.AttributesAt(from), view_.AttributesAt(to), ratio)};
    }

    // Paths

    bool OwnsBoundary() const { return half_.side == HalfPlane::RightOf || half_.side == HalfPlane::Above; }

    void AddPath(size_t part) {
        const size_t end = view_.PartEnd(part);
        bool isOpen = false;  // the last vertex of the result is the one at which the next segment starts
        for (size_t i = view_.PartStart(part); i + 1 < end; ++i) {
            const double from = Depth(i), to = Depth(i + 1);
            // One end strictly inside is enough. A segment that comes from outside and merely ends
            // on the boundary adds nothing.
            const bool isInside = from > 0 || to > 0 || (from == 0 && to == 0 && OwnsBoundary());
            if (!isInside) {
                isOpen = false;
                continue;
            }
            if (!isOpen) {
                result_.StartPart();
                if (from < 0) Add(CrossingOf(i, i + 1));
                else Add(i);
            }
            if (to < 0) Add(CrossingOf(i, i + 1));
            else Add(i + 1);
            // A vertex on the boundary keeps the part open, so depths 2, 0, 2 give one part of
            // three vertices. If the next segment lies outside, the part is closed there.
            isOpen = to >= 0;
        }
    }

    // Rings. What lies on the boundary counts as outside.

    // A stretch of a ring within the half plane, between the two points where it meets the boundary.
    struct Stretch {
        Crossing entry, exit;
        size_t first, count, ringStart, ringSize;  // its vertices, which may run over the end of the ring
        bool isUsed = false;
    };

    void AddRing(size_t part) {
        const size_t start = view_.PartStart(part), end = view_.PartEnd(part);
        // With the closing point, a ring needs at least four points. From here on the closing
        // point is left out and indices wrap round instead.
        if (end < start + 4) return;
        const size_t size = end - start - 1;
        const auto at = [&](size_t i) { return start + i % size; };
        size_t inside = 0, entry = size;
        for (size_t i = 0; i < size; ++i) {
            if (!(Depth(start + i) > 0)) continue;
            ++inside;
            // Starting where the ring comes in from outside keeps a stretch from being split at
            // the end of the ring. With depths 1, -1, -1, 1 the entry is vertex 3, and its stretch
            // has the vertices 3 and 0.
            if (!(Depth(at(i + size - 1)) > 0)) entry = i;
        }
        if (inside == 0) return;
        if (inside == size) return result_.AppendParts(view_, part, part + 1);
        for (size_t i = entry; i < entry + size;) {
            Stretch stretch{CrossingOf(at(i + size - 1), at(i)), {}, i % size, 0, start, size};
            while (Depth(at(i)) > 0) ++i, ++stretch.count;
            stretch.exit = CrossingOf(at(i - 1), at(i));
            stretches_.push_back(stretch);
            while (i < entry + size && !(Depth(at(i)) > 0)) ++i;
        }
    }

    // A point on the boundary, in the direction in which clockwise rings follow it.
    struct Position {
        double along;
        size_t stretch;
        bool isExit;
    };

    bool Connect() {
        // Clockwise rings have their inside on the right, so along the left edge of what is kept
        // they run up, and along its upper edge towards greater x. For the other two sides the
        // sign is turned, so that sorting follows the ring there too.
        const bool runsUp = half_.side == HalfPlane::RightOf || half_.side == HalfPlane::Below;
        const auto along = [&](const WKSPoint& p) { return (runsUp ? 1 : -1) * (half_.IsUpright() ? p.y : p.x); };
        std::vector<Position> positions;
        for (size_t i = 0; i < stretches_.size(); ++i) {
            positions.push_back({along(stretches_[i].entry.point), i, false});
            positions.push_back({along(stretches_[i].exit.point), i, true});
        }
        // In this order an exit must come first, then the entry that the ring goes on to, and so
        // on in pairs.
        std::ranges::sort(positions, {}, [](const Position& p) { return std::tuple(p.along, p.stretch, p.isExit); });
        std::vector<size_t> next(stretches_.size());
        for (size_t i = 0; i < positions.size(); ++i) {
            // Where rings touch the boundary in one point, exits and entries take turns.
            const bool wantsExit = i % 2 == 0;
            size_t found = i;
            while (found < positions.size() && positions[found].along == positions[i].along &&
                   positions[found].isExit != wantsExit) {
                ++found;
            }
            // No point of the kind needed lies in this place, so exits and entries do not
            // alternate and the rings cannot be joined.
            if (found == positions.size() || positions[found].along != positions[i].along) return false;
            std::swap(positions[i], positions[found]);
            // The exit of this pair was settled one step earlier. Each stretch has one exit and
            // one entry, so next leads every loop back to its first stretch.
            if (!wantsExit) next[positions[i - 1].stretch] = positions[i].stretch;
        }
        for (size_t first = 0; first < stretches_.size(); ++first) {
            if (!stretches_[first].isUsed) AddLoop(first, next);
        }
        return true;
    }

    void AddLoop(size_t first, const std::vector<size_t>& next) {
        result_.StartPart();
        const auto start = static_cast<size_t>(result_.partStarts.back());
        for (size_t i = first; !stretches_[i].isUsed; i = next[i]) {
            Stretch& s = stretches_[i];
            s.isUsed = true;
            AddOnce(s.entry, start);
            // The stretch may run over the end of its ring, so the index wraps within that ring.
            for (size_t k = 0; k < s.count; ++k) Add(s.ringStart + (s.first + k) % s.ringSize);
            AddOnce(s.exit, start);
        }
        result_.ClosePart();
        // Fewer than four points with the closing one enclose nothing.
        if (result_.points.size() < start + 4) result_.DropLastPart();
    }

    void AddOnce(const Crossing& crossing, size_t partStart) {
        // An exit and the following entry can be the same point, as can a crossing and the vertex
        // beside it.
        if (result_.points.size() == partStart || result_.points.back() != crossing.point) Add(crossing);
    }

    const PolycurveView& view_;
    const HalfPlane half_;
    PolycurveData result_;
    std::vector<Stretch> stretches_;
};

}  // namespace

std::optional<PolycurveData> ClipToHalfPlane(const PolycurveView& view, const HalfPlane& half) {
    return Clipper(view, half).Run();
}

std::optional<PolycurveData> ClipToWindow(const PolycurveView& view, const WKSEnvelope& window) {
    const WKSEnvelope extent = EnvelopeOf(view.points);
    const HalfPlane sides[] = {{HalfPlane::RightOf, window.xMin},
                               {HalfPlane::LeftOf, window.xMax},
                               {HalfPlane::Above, window.yMin},
                               {HalfPlane::Below, window.yMax}};
    // The original extent is enough for all four tests, because a cut never makes the shape reach
    // farther out.
    const bool exceeds[] = {extent.xMin<window.xMin, extent.xMax> window.xMax,
                            extent.yMin<window.yMin, extent.yMax> window.yMax};
    std::optional<PolycurveData> clipped;
    for (int i = 0; i < 4; ++i) {
        if (!exceeds[i]) continue;
        // The new result is complete before it replaces the old one, whose view is read during the
        // call.
        clipped = ClipToHalfPlane(clipped ? clipped->View() : view, sides[i]);
        if (!clipped) return std::nullopt;
    }
    return clipped ? std::move(clipped) : CopyOf(view);
}

}  // namespace ZEPH
