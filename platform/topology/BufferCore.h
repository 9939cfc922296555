// The depths of a mitred or bevelled buffer. No wheel draws those, and where the distance is far above the length of
// the lines, their strips are long spokes that all cross each other. But nearly all of them lie within a round buffer
// that is a little smaller, the core, and need not be drawn.
//
// A place belongs to the buffer when the nearest place on the paths is within the core's radius, and is neither a flat
// end nor a sharp bevel. Where it may be one of those, the core has a notch.

#pragma once

#include "platform/topology/Box.h"
#include "platform/topology/Buffer.h"

namespace ZEPH::topology {

class BufferCore {
public:
    using Points = std::vector<WKSPoint>;

    // Paths have no point twice in a row. A closed one repeats its first line at the end.
    BufferCore(const Frame&, const BufferStyle&, double radius, std::span<const Points> paths);

    static bool IsClosed(std::span<const WKSPoint> path) {
        return path.size() > 3 && std::ranges::equal(path.first(2), path.last(2));
    }

    bool IsWorthwhile() const;
    Shape Area() const;

    // By line of the path: whether its left strip, or a corner beside that, reaches out of the core.
    std::vector<bool> ExposedLines(std::span<const WKSPoint> path) const;

private:
    struct Notch {
        Points corners;     // convex, clockwise
        Box box;
    };

    void AddNotches(std::span<const WKSPoint> path, const BufferStyle&);
    void AddNotch(std::span<const WKSPoint> path, size_t at, WKSPoint outwards, double from);
    bool MeetsNotch(std::span<const WKSPoint> piece) const;
    bool IsNearPath(std::span<const WKSPoint> places, std::span<const WKSPoint> path, size_t at) const;

    const Frame frame_;
    const std::span<const Points> paths_;
    const double radius_;       // of the buffer
    const double deviation_;    // of the core's arcs
    const double sureRadius_;   // so far the core reaches, however its arcs are drawn
    std::vector<Notch> notches_;
};

}  // namespace ZEPH::topology
