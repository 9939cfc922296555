#include "platform/topology/BufferCore.h"

#include "platform/topology/Overlay.h"
#include "platform/topology/ShapePaths.h"

namespace ZEPH::topology {

static constexpr double kBluntBevel = 0.995;    // radii that it reaches out at least; sharper ones have a notch
static constexpr size_t kMostNotches = 1000;    // each is held against every strip

// Whether the test holds for one of the points round `at`: all near ones, and ever fewer of the others.
template <class Test>
static bool AnyRound(std::span<const WKSPoint> path, size_t at, Test&& test) {
    for (size_t step = 1; step < path.size(); step += 1 + step / 4) {
        if ((step <= at && test(path[at - step])) || (at + step < path.size() && test(path[at + step]))) return true;
    }
    return false;
}

// Leaves the part of a convex polygon that lies ahead of a place.
static void KeepAhead(BufferCore::Points& polygon, WKSPoint place, WKSPoint direction) {
    const auto heightOf = [&](WKSPoint p) { return Dot(p - place, direction); };
    if (std::ranges::all_of(polygon, [&](WKSPoint p) { return heightOf(p) >= 0; })) return;
    BufferCore::Points kept;
    WKSPoint a = polygon.back();
    for (const WKSPoint& b : polygon) {
        if ((heightOf(a) < 0) != (heightOf(b) < 0)) kept.push_back(CrossingOf(a, b, heightOf(a), heightOf(b)));
        if (heightOf(b) >= 0) kept.push_back(b);
        a = b;
    }
    polygon = std::move(kept);
}

// Whether the second polygon lies beyond a side of the first, which turns clockwise.
static bool LiesBeyond(std::span<const WKSPoint> first, std::span<const WKSPoint> second) {
    for (size_t i = 0; i < first.size(); ++i) {
        const WKSPoint along = first[(i + 1) % first.size()] - first[i];
        const auto heightOf = [&](WKSPoint p) { return Cross(along, p - first[i]); };
        double top = 0;     // stays 0, unless the side is so short that its direction is chance
        for (const WKSPoint& p : first) top = std::max(top, heightOf(p));
        if (std::ranges::all_of(second, [&](WKSPoint p) { return heightOf(p) > top; })) return true;
    }
    return false;
}

static WKSPoint NormalOf(std::span<const WKSPoint> path, size_t line) {
    return Unit(LeftNormal(path[line + 1] - path[line]));
}

BufferCore::BufferCore(const Frame& frame, const BufferStyle& style, double radius, std::span<const Points> paths)
    : frame_(frame), paths_(paths), radius_(radius),
      deviation_(std::max(radius / 1000, 2 * Grid(frame).Tolerance() / frame.units)),
      sureRadius_(radius * (style.joins == BufferStyle::Join::Bevel ? kBluntBevel : 1) - 2 * deviation_) {
    for (const Points& path : paths) AddNotches(path, style);
}

bool BufferCore::IsWorthwhile() const { return notches_.size() <= kMostNotches && sureRadius_ > radius_ / 2; }

void BufferCore::AddNotches(std::span<const WKSPoint> path, const BufferStyle& style) {
    const size_t last = path.size() - 1;
    if (style.ends == BufferStyle::End::Flat && !IsClosed(path)) {
        AddNotch(path, 0, Unit(path[0] - path[1]), 0);
        AddNotch(path, last, Unit(path[last] - path[last - 1]), 0);
    }
    if (style.joins != BufferStyle::Join::Bevel) return;
    for (size_t i = 1; i < last; ++i) {
        const WKSPoint in = Unit(path[i] - path[i - 1]), out = Unit(path[i + 1] - path[i]);
        const double reach = Length(in + out) / 2;
        if (reach < kBluntBevel) AddNotch(path, i, Unit(in - out), reach * radius_);
    }
}

// The places beyond `from` that may be nearer to this point than to any other. Mostly there are none.
void BufferCore::AddNotch(std::span<const WKSPoint> path, size_t at, WKSPoint outwards, double from) {
    const WKSPoint centre = path[at], aside = radius_ * LeftNormal(outwards);
    const WKSPoint near = centre + (from - deviation_) * outwards, far = centre + (radius_ + deviation_) * outwards;
    Points corners{near + aside, far + aside, far - aside, near - aside};
    const auto leavesNothing = [&](WKSPoint other) {
        KeepAhead(corners, Midpoint(centre, other), centre - other);
        return corners.empty();
    };
    if (!AnyRound(path, at, leavesNothing)) notches_.push_back({corners, Box::Round(corners, 0)});
}

Shape BufferCore::Area() const {
    std::vector<Path> lines, rings;
    for (const Points& path : paths_) lines.push_back({path});
    Shape round = Buffers(frame_, {.deviation = deviation_}).Make({Kind::Lines, lines}, sureRadius_ + deviation_).shape;
    if (notches_.empty()) return round;

    for (const Notch& notch : notches_) rings.push_back({notch.corners});
    std::vector<Feature> notches;
    for (const Path& ring : rings) notches.push_back({Kind::Area, {&ring, 1}});
    const ShapePaths roundPaths(round);
    const Feature whole = roundPaths.AsArea();
    return Overlay(frame_, Operation::Difference, {&whole, 1}, notches, Kind::Area).areas;
}

bool BufferCore::MeetsNotch(std::span<const WKSPoint> piece) const {
    const Box box = Box::Round(piece, 0);
    return std::ranges::any_of(notches_, [&](const Notch& notch) {
        return notch.box.Meets(box) && !LiesBeyond(piece, notch.corners) && !LiesBeyond(notch.corners, piece);
    });
}

// Whether the core's disc round one point holds all the places, and so whatever lies between them.
bool BufferCore::IsNearPath(std::span<const WKSPoint> places, std::span<const WKSPoint> path, size_t at) const {
    const double reach2 = sureRadius_ * sureRadius_;
    return AnyRound(path, at, [&](WKSPoint centre) {
        return std::ranges::all_of(places, [&](WKSPoint p) { return SquaredDistance(p, centre) <= reach2; });
    });
}

// Up to the core's radius, a piece lies in the core by its own line or corner. Its rim needs another point.
std::vector<bool> BufferCore::ExposedLines(std::span<const WKSPoint> path) const {
    std::vector<bool> exposed(path.size() - 1);
    WKSPoint in{};
    for (size_t line = 0; line < exposed.size(); ++line) {
        const WKSPoint a = path[line], b = path[line + 1], out = NormalOf(path, line);
        const WKSPoint strip[] = {a, a + radius_ * out, b + radius_ * out, b};
        const WKSPoint stripRim[] = {strip[1], strip[2], a + sureRadius_ * out, b + sureRadius_ * out};
        exposed[line] = !IsNearPath(stripRim, path, line) || MeetsNotch(strip);
        if (line > 0 && Dot(in, out) <= 0) {
            exposed[line - 1] = exposed[line] = true;
        } else if (Cross(in, out) < 0) {        // an outer corner; a mitre holds a bevel too
            const WKSPoint tip = a + radius_ / (1 + Dot(in, out)) * (in + out);
            const WKSPoint mitre[] = {a, a + radius_ * in, tip, a + radius_ * out};
            const WKSPoint mitreRim[] = {tip, mitre[1], mitre[3], a + sureRadius_ * in, a + sureRadius_ * out};
            if (!IsNearPath(mitreRim, path, line) || MeetsNotch(mitre)) exposed[line - 1] = exposed[line] = true;
        }
        in = out;
    }
    return exposed;
}

}  // namespace ZEPH::topology
