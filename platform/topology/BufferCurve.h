// Draws raw buffer curves. A curve may run over itself; what it winds round more than zero times is the
// buffer. It is the border of many small pieces, all turning clockwise: a strip along each line, and a
// sector or the like at each outer corner. Where lines turn inwards the strips overlap, and nothing is lost.

#pragma once

#include <cmath>
#include <numbers>

#include "platform/topology/Buffer.h"
#include "platform/topology/BufferWheel.h"

namespace ZEPH::topology {

inline constexpr size_t kFewestArcLines = 3;       // fewer are as good as the arc

// The directions in which circles of one radius have their points. They are the same for every centre, so
// that arcs which lie on each other have common points.
class ArcSteps {
public:
    ArcSteps() = default;
    ArcSteps(double radius, double deviation);

    // Visits those between two directions, clockwise, but none that is close to an end.
    template <class Visit>
    void Between(Direction from, Direction to, Visit&& visit) const {
        const double count = static_cast<double>(steps_.size()), perRadian = count / (2 * std::numbers::pi);
        const double first = std::atan2(from.y, from.x) * perRadian;
        double last = std::atan2(to.y, to.x) * perRadian;
        if (last >= first) last -= count;
        const double turn = first < 0 ? count : 0;      // puts the first among the steps, and the last at most a turn before them
        for (double i = std::floor(first + turn - kClose); i >= last + turn + kClose; --i) visit(steps_[static_cast<size_t>(i < 0 ? i + count : i)]);
    }

    std::span<const Direction> All() const { return steps_; }       // counterclockwise

    // Of half a step. A corner that turns less is as good as its mitre.
    double HalfCosine() const { return halfCosine_; }

private:
    static constexpr double kClose = 0.05;      // in steps

    std::vector<Direction> steps_;
    double halfCosine_ = 1;
};

struct RawCurves {
    struct Ring { size_t points, runs; };       // where it ends

    std::vector<WKSPoint> points;
    std::vector<CurveRun> runs;
    std::vector<Circle> circles;                // by number of curve
    std::vector<Ring> rings;

    void Clear() { points.clear(), runs.clear(), circles.clear(), rings.clear(); }

    template <class Visit>
    void ForEachPath(Visit&& visit) const {
        Ring last{0, 0};
        for (const Ring& ring : rings) {
            visit(Path{.points = std::span(points).subspan(last.points, ring.points - last.points),
                       .curves = std::span(runs).subspan(last.runs, ring.runs - last.runs)});
            last = ring;
        }
    }
};

// `place(centre, vector)` is the place that lies in the vector's direction, as many radii away as the vector
// is long.
template <class Place>
class BufferPen {
public:
    BufferPen(const BufferStyle& style, double radius, const ArcSteps& steps, Place place, RawCurves& curves)
        : style_(style), radius_(radius), steps_(steps), place_(place), curves_(curves) {}

    void Disc(WKSPoint centre) {
        const std::span<const Direction> all = steps_.All();
        for (size_t i = all.size(); i-- > 0;) Add(centre, all[i]);
        AddRun(centre, 0, all.size());
        Close();
    }

    // Round all stops and back to the first.
    void Ring(std::span<const Stop> stops) {
        Turn(stops[0], !IsTooSmall(stops));
        for (const Stop& stop : stops.subspan(1)) Turn(stop);
        Close();
    }

    // Along one side of a line and back on the line itself.
    void Strip(std::span<const Stop> stops, std::span<const WKSPoint> line) {
        const Stop &first = stops.front(), &last = stops.back();
        const bool round = style_.ends == BufferStyle::End::Round;
        if (round) Arc(first.at, {-first.out.y, first.out.x}, first.out, true);
        Add(first.at, first.out);
        for (const Stop& stop : stops.subspan(1, stops.size() - 2)) Turn(stop);
        if (last.before > 0) Add(last.at, last.in);
        if (round) {
            Arc(last.at, last.in, {last.in.y, -last.in.x}, false);
            Add(last.at, {last.in.y, -last.in.x});
        }
        curves_.points.insert(curves_.points.end(), line.rbegin(), line.rend());
        Close();
    }

private:
    void Add(WKSPoint at, Direction vector) { curves_.points.push_back(place_(at, vector)); }

    size_t Size() const { return curves_.points.size() - (curves_.rings.empty() ? 0 : curves_.rings.back().points); }

    void Close() { curves_.rings.push_back({curves_.points.size(), curves_.runs.size()}); }

    void AddRun(WKSPoint centre, size_t first, size_t lines) {
        if (!style_.arcs || lines < kFewestArcLines) return;
        curves_.runs.push_back({static_cast<uint32_t>(first), static_cast<uint32_t>(lines), static_cast<int32_t>(curves_.circles.size())});
        curves_.circles.push_back({centre, radius_});
    }

    // Without its end.
    void Arc(WKSPoint centre, Direction from, Direction to, bool start) {
        if (start) Add(centre, from);
        const size_t first = Size() - 1;
        steps_.Between(from, to, [&](Direction step) { Add(centre, step); });
        AddRun(centre, first, Size() - first);
    }

    // Where strips overlap at an inner corner, the curve cuts across: it takes the crossing of their far sides.
    // `Cut` is what each side loses, as long as there is enough of it.
    double Cut(const Stop& stop) const { return radius_ * Cross(stop.in, stop.out) / (1 + Dot(stop.in, stop.out)); }
    bool CanCut(const Stop& stop) const { return stop.inner && !stop.end && Cut(stop) <= std::min(stop.before, stop.after); }

    // A ring all of whose corners are cut must not lose more than there is, or it comes out on the far side. One
    // corner left whole mends that.
    bool IsTooSmall(std::span<const Stop> stops) const {
        bool tooSmall = false;
        for (size_t i = 0; i < stops.size(); ++i) {
            if (!CanCut(stops[i])) return false;
            tooSmall |= Cut(stops[i]) + Cut(stops[i ? i - 1 : stops.size() - 1]) > stops[i].before;
        }
        return tooSmall;
    }

    void Turn(const Stop& stop, bool canCut = true) {
        const auto& [at, in, out, before, after, inner, end] = stop;
        const double dot = Dot(in, out);
        const Direction mitre{(in.x + out.x) / (1 + dot), (in.y + out.y) / (1 + dot)};
        const bool isStraight = !inner && !end && before > 0 && after > 0 && dot >= steps_.HalfCosine();
        if (isStraight || (canCut && CanCut(stop))) return Add(at, mitre);

        // The hub of a wheel that has rolled over a pit is drawn already.
        if (before > 0 || Size() == 0) Add(at, in);
        if (inner && !end) {
            curves_.points.push_back(at);
        } else if (end ? style_.ends == BufferStyle::End::Round : style_.joins == BufferStyle::Join::Round) {
            Arc(at, in, out, false);
        } else if (!end && style_.joins == BufferStyle::Join::Mitre) {
            const double half = std::sqrt((1 + dot) / 2), limit = std::max(style_.mitreLimit, 1.0);
            if (1 <= limit * half) {
                Add(at, mitre);
            } else {
                const double more = (limit - half) / std::sqrt((1 - dot) / 2);
                Add(at, {in.x + more * in.y, in.y - more * in.x});
                Add(at, {out.x - more * out.y, out.y + more * out.x});
            }
        }
        Add(at, out);
    }

    const BufferStyle& style_;
    const double radius_;
    const ArcSteps& steps_;
    const Place place_;
    RawCurves& curves_;
};

}  // namespace ZEPH::topology
