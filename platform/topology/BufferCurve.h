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
        const double first = Angle(from) * perRadian;
        double last = Angle(to) * perRadian;
        if (last >= first) last -= count;
        // Puts the first among the steps, and the last at most a turn before them.
        const double turn = first < 0 ? count : 0;
        for (double i = std::floor(first + turn - kClose); i >= last + turn + kClose; --i) {
            visit(steps_[static_cast<size_t>(i < 0 ? i + count : i)]);
        }
    }

    std::span<const Direction> All() const { return steps_; }       // counterclockwise

    // Of half a step. A corner that turns less is as good as its mitre.
    double HalfCosine() const { return halfCosine_; }

private:
    static constexpr double kClose = 0.05;      // in steps

    std::vector<Direction> steps_;
    double halfCosine_ = 1;
};

// Rings come in groups that are whole by themselves: a hole is in the group of its shell.
struct RawCurves {
    struct Ring {
        size_t points, runs;        // where it ends
        uint32_t group;
    };

    std::vector<WKSPoint> points;
    std::vector<CurveRun> runs;
    std::vector<Circle> circles;    // by number of curve
    std::vector<Ring> rings;
    uint32_t groups = 0;

    void Clear() {
        points.clear();
        runs.clear();
        circles.clear();
        rings.clear();
        groups = 0;
    }

    void BeginGroup() { ++groups; }
    void CloseRing() { rings.push_back({points.size(), runs.size(), groups}); }
    size_t PointsOfOpenRing() const { return points.size() - (rings.empty() ? 0 : rings.back().points); }

    // visit(path, group)
    template <class Visit>
    void ForEachRing(Visit&& visit) const {
        Ring last{};
        for (const Ring& ring : rings) {
            visit(Path{.points = std::span(points).subspan(last.points, ring.points - last.points),
                       .curves = std::span(runs).subspan(last.runs, ring.runs - last.runs)},
                  ring.group);
            last = ring;
        }
    }
};

// `place(centre, vector)` is the place that lies in the vector's direction, as many radii away as the vector is
// long: on a plane, or on a spheroid. The pen itself never computes with places.
template <class Place>
class BufferPen {
public:
    BufferPen(const BufferStyle& style, double radius, const ArcSteps& steps, Place place, RawCurves& curves)
        : style_(style), radius_(radius), steps_(steps), place_(place), curves_(curves) {}

    // A group of its own.
    void Disc(WKSPoint centre) {
        curves_.BeginGroup();
        const std::span<const Direction> all = steps_.All();
        for (size_t i = all.size(); i-- > 0;) Add(centre, all[i]);
        AddRun(centre, 0, all.size());
        curves_.CloseRing();
    }

    // Round all stops and back to the first.
    void Ring(std::span<const Stop> stops) {
        Turn(stops[0], !IsTooSmall(stops));
        for (const Stop& stop : stops.subspan(1)) Turn(stop);
        curves_.CloseRing();
    }

    // Along the left side of a line and back on the line itself. A round end is a quarter of a circle.
    void Strip(std::span<const Stop> stops, std::span<const WKSPoint> line, BufferStyle::End start,
               BufferStyle::End end) {
        const Stop &first = stops.front(), &last = stops.back();
        if (start == BufferStyle::End::Round) {
            Add(first.at, LeftNormal(first.out));
            Arc(first.at, LeftNormal(first.out), first.out);
        }
        Add(first.at, first.out);
        for (const Stop& stop : stops.subspan(1, stops.size() - 2)) Turn(stop);
        Add(last.at, last.in);
        if (end == BufferStyle::End::Round) {
            Arc(last.at, last.in, RightNormal(last.in));
            Add(last.at, RightNormal(last.in));
        }
        curves_.points.insert(curves_.points.end(), line.rbegin(), line.rend());
        curves_.CloseRing();
    }

private:
    void Add(WKSPoint at, Direction vector) { curves_.points.push_back(place_(at, vector)); }

    void AddRun(WKSPoint centre, size_t first, size_t lines) {
        if (!style_.arcs || lines < kFewestArcLines) return;
        const auto curve = static_cast<int32_t>(curves_.circles.size());
        curves_.runs.push_back({static_cast<uint32_t>(first), static_cast<uint32_t>(lines), curve});
        curves_.circles.push_back({centre, radius_});
    }

    // The points between its ends, clockwise. Its start has been added, and its end comes next.
    void Arc(WKSPoint centre, Direction from, Direction to) {
        const size_t first = curves_.PointsOfOpenRing() - 1;
        steps_.Between(from, to, [&](Direction step) { Add(centre, step); });
        AddRun(centre, first, curves_.PointsOfOpenRing() - first);
    }

    // To where the far sides of the two strips cross.
    static Direction MitreOf(const Stop& stop) { return 1 / (1 + Dot(stop.in, stop.out)) * (stop.in + stop.out); }

    // A mitre that reaches out too far is cut off square.
    void Mitre(const Stop& stop) {
        const double dot = Dot(stop.in, stop.out), limit = std::max(style_.mitreLimit, 1.0);
        const double halfCosine = std::sqrt(std::max(1 + dot, 0.0) / 2);
        if (1 <= limit * halfCosine) return Add(stop.at, MitreOf(stop));
        const double onwards = (limit - halfCosine) / std::sqrt((1 - dot) / 2);
        Add(stop.at, stop.in + onwards * RightNormal(stop.in));
        Add(stop.at, stop.out + onwards * LeftNormal(stop.out));
    }

    // Where strips overlap at an inner corner, the curve takes a short cut through the crossing of their far sides.
    // This is what each of these loses.
    double LossAt(const Stop& stop) const { return radius_ * Cross(stop.in, stop.out) / (1 + Dot(stop.in, stop.out)); }

    // What it leaves out has to lie in both strips.
    bool HasShortCut(const Stop& stop) const {
        if (stop.corner != Corner::Inner) return false;
        const double room = std::min(stop.before, stop.after);
        return LossAt(stop) <= room && radius_ * Cross(stop.in, stop.out) <= room;
    }

    // A ring with short cuts at all corners must not lose more than there is, or it comes out on the far side. One
    // corner left whole mends that.
    bool IsTooSmall(std::span<const Stop> stops) const {
        bool tooSmall = false;
        for (size_t i = 0; i < stops.size(); ++i) {
            if (!HasShortCut(stops[i])) return false;
            tooSmall |= LossAt(stops[i]) + LossAt(i ? stops[i - 1] : stops.back()) > stops[i].before;
        }
        return tooSmall;
    }

    bool IsNearlyStraight(const Stop& stop) const {
        return stop.corner == Corner::Outer && stop.before > 0 && stop.after > 0 &&
               Dot(stop.in, stop.out) >= steps_.HalfCosine();
    }

    void Turn(const Stop& stop, bool mayCut = true) {
        using Join = BufferStyle::Join;
        if (IsNearlyStraight(stop) || (mayCut && HasShortCut(stop))) return Add(stop.at, MitreOf(stop));
        const bool outer = stop.corner == Corner::Outer;
        if (outer && style_.joins == Join::Mitre) return Mitre(stop);

        // The hub of a wheel that has rolled over a pit is drawn already.
        if (stop.before > 0 || curves_.PointsOfOpenRing() == 0) Add(stop.at, stop.in);
        if (stop.corner == Corner::Inner) curves_.points.push_back(stop.at);
        if (stop.corner == Corner::RoundEnd || (outer && style_.joins == Join::Round)) Arc(stop.at, stop.in, stop.out);
        Add(stop.at, stop.out);
    }

    const BufferStyle& style_;
    const double radius_;
    const ArcSteps& steps_;
    const Place place_;
    RawCurves& curves_;
};

}  // namespace ZEPH::topology
