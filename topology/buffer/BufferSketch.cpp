// Finds the pits and draws the sketch.

#include "topology/buffer/BufferSketch.h"

#include <algorithm>

namespace ZEPH::topology {

static constexpr double kSharp = 0.9;   // radii that a bevel reaches out at least, or no wheel rolls over it
static constexpr double kShort = 0.25;  // radii between two sharp corners that are not worth a sketch
static constexpr int kMostHalvings = 3;

void BufferSketch::KeepStops(size_t count) {
    stops_.resize(count);
    while (!missing_.empty() && missing_.back().number >= 2 * count) missing_.pop_back();
}

// A round end is a corner of a quarter circle on each side, a flat end one that does not turn.
void BufferSketch::AddStops(std::span<const WKSPoint> path, Cuts cuts) {
    const size_t first = stops_.size();
    if (IsClosed(path, cuts)) {
        Wheel().RollRound(path, stops_);
        stops_.push_back(stops_[first]);
        stops_.back().point = path.size() - 1;
        return;
    }
    Wheel().RollAlong(path, stops_);
    Stop &start = stops_[first], &end = stops_.back();
    const bool round = pen_.Style().ends == BufferStyle::End::Round;
    const bool startsRound = round && !cuts.atStart, endsRound = round && !cuts.atEnd;
    start.corner = startsRound ? Corner::RoundEnd : Corner::FlatEnd;
    start.in = startsRound ? LeftNormal(start.out) : start.out;
    end.corner = endsRound ? Corner::RoundEnd : Corner::FlatEnd;
    end.out = endsRound ? RightNormal(end.in) : end.in;
}

// ---- Pits

// In radii: so far the piece at a corner reaches in each of its directions.
double BufferSketch::ReachOf(const Stop& stop) const {
    const bool isBevel = pen_.Style().joins == BufferStyle::Join::Bevel && stop.corner == Corner::Outer;
    return isBevel ? Length(stop.in + stop.out) / 2 : 1;
}

bool BufferSketch::IsSharp(const Stop& stop) const { return ReachOf(stop) < kSharp; }

// Whether the path runs through the ray from one of its ends.
static bool Crosses(std::span<const Stop> path, WKSPoint end, Direction ray) {
    for (size_t i = 1; i < path.size(); ++i) {
        const WKSPoint a = path[i - 1].at - end, b = path[i].at - end;
        const bool fromLeft = Cross(ray, a) > 0, toLeft = Cross(ray, b) > 0;
        if (fromLeft != toLeft && (toLeft ? Cross(a, b) > 0 : Cross(a, b) < 0)) return true;
    }
    return false;
}

// A point in a pit lies within the wheel's radius of the path, and so in the piece of the line or corner that is
// nearest to it. Only an end of the pit may have no piece in that direction. So the rays run to the wheel's hub, or as
// near to it as the pieces at the ends allow. Where the pit curls round behind such a ray, it has no filling.
auto BufferSketch::FillingOf(std::span<const Stop> pit, WKSPoint hub) const -> std::optional<Filling> {
    const Stop &first = pit.front(), &last = pit.back();
    const WKSPoint gap = last.at - first.at;
    const bool spirals = Cross(hub, first.out) > 0 || Cross(hub - gap, last.in) < 0 || Crosses(pit, first.at, hub) ||
                         Crosses(pit, last.at, hub - gap);
    if (spirals) return {};

    const Direction earliest = IsSharp(first) ? first.out : first.in, latest = IsSharp(last) ? last.in : last.out;
    const Direction fromFirst = Cross(hub, earliest) >= 0 ? Unit(hub) : earliest;
    const Direction fromLast = Cross(hub - gap, latest) <= 0 ? Unit(hub - gap) : latest;
    const auto isBehind = [&](Direction ray) { return Cross(gap, ray) <= 0; };
    const auto curls = [&](const Stop& end) {
        return end.corner == Corner::Inner && (isBehind(end.in) || isBehind(end.out));
    };
    if (isBehind(fromFirst) || isBehind(fromLast) || curls(first) || curls(last)) return {};
    return {{fromFirst, fromLast, first.at + Cross(gap, fromLast) / Cross(fromFirst, fromLast) * fromFirst}};
}

// A pit without a filling is tried in halves. The strip between these stays, and covers the middle of a loop.
void BufferSketch::AddPits(std::span<const WKSPoint> stretch, size_t first, double radius, int halvings) {
    std::vector<Stop> touched;
    touched.reserve(stretch.size());
    Wheel(radius).RollAlong(stretch, touched);
    for (size_t i = 1; i < touched.size(); ++i) {
        const size_t from = touched[i - 1].point, to = touched[i].point, half = (to + 1 - from) / 2;
        if (to == from + 1) continue;
        const auto filling = FillingOf({&stops_[first + from], to + 1 - from}, radius * touched[i - 1].out);
        if (filling || halvings == 0) {
            pits_.push_back({first + from, first + to, filling});
        } else {
            AddPits(stretch.subspan(from, half), first + from, radius, halvings - 1);
            AddPits(stretch.subspan(from + half, to + 1 - from - half), first + from + half, radius, halvings - 1);
        }
    }
}

// From one sharp corner or end to the next. Its wheel is no larger than its bevels reach.
void BufferSketch::AddStretch(std::span<const WKSPoint> stretch, size_t first) {
    const std::span<const Stop> stops = std::span(stops_).subspan(first, stretch.size());
    const size_t last = first + stops.size() - 1;
    const bool isShort = IsSharp(stops.front()) && IsSharp(stops.back()) &&
                         Distance(stretch.front(), stretch.back()) < kShort * pen_.Radius();
    if (isShort) {
        if (pits_.empty() || pits_.back().last != first || pits_.back().filling) pits_.push_back({first, last, {}});
        pits_.back().last = last;
        return;
    }
    const auto isNarrow = [&](const Stop& stop) { return stop.corner == Corner::Inner && !pen_.FarSidesCross(stop); };
    if (std::ranges::none_of(stops, isNarrow)) return;
    double reach = 1;
    for (const Stop& stop : stops) reach = IsSharp(stop) ? reach : std::min(reach, ReachOf(stop));
    AddPits(stretch, first, reach * pen_.Radius(), kMostHalvings);
}

// ---- Drawing

void BufferSketch::Miss(size_t firstPiece, size_t lastPiece, bool areDrawn) {
    for (size_t piece = firstPiece; piece <= lastPiece; ++piece) {
        const bool isNew = missing_.empty() || missing_.back().number < piece;
        if (isNew && (piece % 2 || HasPiece(piece / 2))) missing_.push_back({piece, areDrawn});
    }
}

// Between two strips. An inner corner is skirted where the wedge that this takes is no wider than these two, so that
// drawing them again would give all of it back. They count as missing.
void BufferSketch::DrawCorner(size_t i) {
    const Stop& stop = stops_[i];
    if (stop.corner != Corner::Inner || pen_.HasShortCut(stop) || IsFirst(i)) return pen_.Turn(stop);
    const double widthOfWedge = pen_.Radius() * Cross(stop.in, stop.out);
    if (Dot(stop.in, stop.out) <= 0 || widthOfWedge > stop.before + stop.after) {
        Miss(2 * i, 2 * i, false);  // the gap, if there is one
        return pen_.Turn(stop);
    }
    pen_.Skirt(stop);
    Miss(2 * i - 1, 2 * i + 1, true);
}

// A corner beside one pit or two. From its piece the curve runs straight to their rays, which cuts into that piece and
// into nothing else.
void BufferSketch::DrawBrink(const Stop& stop, const Pit* before, const Pit* after) {
    if (stop.corner == Corner::Inner) {
        return before && after ? pen_.Pass(stop.at) : pen_.Add(stop.at, after ? stop.in : stop.out);
    }
    const Direction from = before && before->filling ? before->filling->fromLast : stop.in;
    const Direction to = after && after->filling ? after->filling->fromFirst : stop.out;
    if (stop.corner == Corner::RoundEnd || IsRound()) {
        // Only what the wheel draws; the rest would cross the arcs of its neighbours.
        constexpr double kSureTurn = 1e-9;  // an arc that turns the wrong way goes all round
        return Cross(from, to) < -kSureTurn ? pen_.Arc(stop.at, from, to) : pen_.Dip(stop.at, from, to);
    }
    const auto keepToRay = [&](const Pit* pit, Direction ray) {
        const double reach = ReachOf(stop);
        if (pit && pit->filling && Distance(stop.at, pit->filling->peak) > reach * pen_.Radius()) {
            pen_.Add(stop.at, reach * ray);
        }
    };
    keepToRay(before, from);
    pen_.Piece(stop);
    keepToRay(after, to);
}

void BufferSketch::DrawPit(const Pit& pit) {
    if (pit.filling) {
        pen_.Pass(pit.filling->peak);
    } else {
        for (size_t i = pit.first; i <= pit.last; ++i) pen_.Pass(stops_[i].at);
    }
    Miss(2 * pit.first, 2 * pit.last, false);
}

void BufferSketch::DrawLeftSide(std::span<const WKSPoint> path, Cuts cuts) {
    const size_t first = stops_.size(), missed = missing_.size();
    AddStops(path, cuts);
    pits_.clear();
    for (size_t from = first, to = first + 1; to < stops_.size(); ++to) {
        if (!IsSharp(stops_[to]) && !IsLast(to)) continue;
        AddStretch(path.subspan(from - first, to + 1 - from), from);
        from = to;
    }

    const bool closed = IsClosed(path, cuts);
    const size_t end = stops_.size() - closed;
    const std::span<const Stop> corners = std::span(stops_).subspan(first, end - first);
    if (closed && pen_.IsTooSmall(corners)) {
        pen_.TurnRound(corners);
    } else {
        auto next = pits_.begin();
        const Pit* before = closed && !pits_.empty() && pits_.back().last == end ? &pits_.back() : nullptr;
        for (size_t i = first; i < end; i = before ? before->last : i + 1) {
            const Pit* const after = next != pits_.end() && next->first == i ? &*next++ : nullptr;
            before || after ? DrawBrink(stops_[i], before, after) : DrawCorner(i);
            if (after) DrawPit(*after);
            before = after;
        }
    }
    if (missing_.size() == missed) stops_.resize(first);
}

}  // namespace ZEPH::topology
