// From features to raw curves.

#include <algorithm>

#include "topology/arrangement/ArrangementState.h"
#include "topology/base/Box.h"
#include "topology/base/RingOrder.h"
#include "topology/buffer/BufferWork.h"

namespace ZEPH::topology {

namespace {

// Along one of the axes.
bool IsNarrower(std::span<const WKSPoint> ring, double width) {
    const Box box = Box::Round(ring, 0);
    return std::min(box.x1 - box.x0, box.y1 - box.y0) < width;
}

// Whether some point may be within reach of all stops of a ring. Each corner that is skirted takes one from the winding
// there and each strip adds one, so that all round a ring nothing would be left.
bool MayBeNearOnePoint(std::span<const Stop> stops, double radius) {
    Box common{-HUGE_VAL, -HUGE_VAL, HUGE_VAL, HUGE_VAL};
    for (const Stop& stop : stops) {
        const Box near = Box::Round(stop.at, stop.at, radius + std::min(stop.before, stop.after));
        if (!near.Meets(common)) return false;
        common = {std::max(common.x0, near.x0), std::max(common.y0, near.y0), std::min(common.x1, near.x1),
                  std::min(common.y1, near.y1)};
    }
    return true;
}

}  // namespace

// Points within the tolerance of each other are one. The way from one to the other is chance, and would turn ends and
// raise corners as large as the distance.
void Buffers::Work::SetLine(std::span<const WKSPoint> points) {
    const auto areOne = [limit = Tolerance() * Tolerance()](WKSPoint a, WKSPoint b) {
        return SquaredDistance(a, b) <= limit;
    };
    line_.clear();
    for (const WKSPoint& point : points) {
        if (line_.empty() || !areOne(line_.back(), point)) line_.push_back(point);
    }
    if (line_.empty() || !areOne(points.back(), line_[0])) return;
    while (!line_.empty() && areOne(line_.back(), points[0])) line_.pop_back();
    line_.push_back(points[0]);
}

// Whether the open ring, drawn for the line, is a tangle. The halves of the line, each a group, are then rid of their
// inner loops before they meet.
bool Buffers::Work::IsBetterHalved(std::span<const WKSPoint> line) const {
    constexpr size_t kFewPoints = 8;
    return line.size() > kFewPoints && IsTangle(std::span(curves_.points).last(curves_.PointsOfOpenRing()));
}

// Moves the points between the ends by far less than the tolerance, each its own way, so that nothing drawn for them
// coincides with what is drawn for others. Lines hardly turn by that.
void Buffers::Work::Perturb(std::span<WKSPoint> line) {
    constexpr double kGoldenAngle = 2.399963;  // its multiples never come near each other
    constexpr double kMostTurn = 1e-3;
    for (size_t i = 1; perturbation_ > 0 && i + 1 < line.size(); ++i) {
        const double shorter = std::min(Distance(line[i - 1], line[i]), Distance(line[i], line[i + 1]));
        const double reach = std::min(perturbation_, kMostTurn * shorter);
        line[i] = line[i] + Rotate({reach, 0}, kGoldenAngle * ++perturbed_);
    }
}

// The line being drawn, as its second side is drawn. Both have the same ends.
std::span<WKSPoint> Buffers::Work::WayBack(std::span<const WKSPoint> line) {
    back_.assign(line.rbegin(), line.rend());
    Perturb(back_);
    return back_;
}

// There on one side and back on the other. The line has ends, so that skirting loses nothing.
void Buffers::Work::DrawRoundLine(std::span<WKSPoint> line) {
    stops_.clear();
    RoundWheel().RollAlong(line, stops_);
    const size_t there = stops_.size();
    RoundWheel().RollAlong(WayBack(line), stops_);
    // Each end is the last stop of one side and the first of the other.
    const auto join = [](Stop& last, const Stop& first) {
        last.out = first.out;
        last.after = first.after;
        last.corner = Corner::RoundEnd;
    };
    join(stops_[there - 1], stops_[there]);
    join(stops_.back(), stops_[0]);
    stops_.erase(stops_.begin() + there);
    curves_.BeginGroup();
    for (const Stop& stop : std::span(stops_).subspan(1)) Pen().Skirt(stop);
    if (!IsBetterHalved(line)) return curves_.CloseRing();

    curves_.DropOpenRing();
    DrawRoundLine(line.first(line.size() / 2 + 1));
    DrawRoundLine(line.subspan(line.size() / 2));
}

void Buffers::Work::DrawRoundRing() {
    stops_.clear();
    RoundWheel().RollRound(line_, stops_);
    if (MayBeNearOnePoint(stops_, radius_)) return Pen().TurnRound(stops_);
    for (const Stop& stop : stops_) Pen().Skirt(stop);
}

// Along the side, and back along the line itself.
void Buffers::Work::SketchOneSide() {
    curves_.BeginGroup();
    if (style_.side == Side::Right) std::ranges::reverse(line_);
    sketch_->DrawLeftSide(line_);
    if (line_.front() == line_.back()) curves_.CloseRing();
    curves_.points.insert(curves_.points.end(), line_.rbegin(), line_.rend());
    curves_.CloseRing();
}

void Buffers::Work::SketchBothSides(std::span<WKSPoint> line, BufferSketch::Cuts cuts) {
    const bool closed = BufferSketch::IsClosed(line, cuts);
    const size_t stops = sketch_->StopCount();
    curves_.BeginGroup();
    sketch_->DrawLeftSide(line, cuts);
    if (closed) curves_.CloseRing();
    std::ranges::reverse(line);
    sketch_->DrawLeftSide(line, {cuts.atEnd, cuts.atStart});
    std::ranges::reverse(line);
    if (closed || !IsBetterHalved(line)) return curves_.CloseRing();

    // The halves share a line, so that each corner is within one of them.
    curves_.DropOpenRing();
    sketch_->KeepStops(stops);
    SketchBothSides(line.first(line.size() / 2 + 1), {cuts.atStart, true});
    SketchBothSides(line.subspan(line.size() / 2 - 1), {true, cuts.atEnd});
}

// Flat ends change a round buffer only within the discs round them. Visits the stretches of a line that may reach these,
// and those whose own buffers stay clear of them.
template <class Visit>
void Buffers::Work::ForEachStretch(std::span<WKSPoint> line, Visit&& visit) const {
    const auto isClear = [&](size_t i) {
        const Box near = Box::Round(line[i], line[i + 1], 2 * radius_);
        return line.front() == line.back() || !(near.Holds(line.front()) || near.Holds(line.back()));
    };
    for (size_t first = 0, last = 1; last < line.size(); ++last) {
        if (last + 1 < line.size() && isClear(last) == isClear(first)) continue;
        visit(first, last, isClear(first));
        first = last;
    }
}

void Buffers::Work::SketchEnds() {
    ForEachStretch(line_, [&](size_t first, size_t last, bool isClear) {
        const std::span<WKSPoint> stretch = std::span(line_).subspan(first, last + 1 - first);
        isClear ? void(middles_.emplace_back(stretch.begin(), stretch.end())) : SketchBothSides(stretch);
    });
}

// One side of a line with flat ends, up to its last point. Near these every piece is drawn whole.
void Buffers::Work::DrawToFlatEnd(std::span<WKSPoint> line) {
    stops_.clear();
    isWhole_.clear();
    ForEachStretch(line, [&](size_t first, size_t last, bool isClear) {
        const size_t joint = stops_.size();
        const Wheel wheel = isClear ? RoundWheel() : Wheel();
        wheel.RollAlong(line.subspan(first, last + 1 - first), stops_);
        if (joint > 0) {
            stops_[joint - 1].out = stops_[joint].out;
            stops_[joint - 1].after = stops_[joint].after;
            stops_.erase(stops_.begin() + joint);
            if (!isClear) isWhole_[joint - 1] = true;
        }
        isWhole_.resize(stops_.size(), !isClear);
    });
    Wheel::FindCorners(stops_);
    Pen().Add(stops_.front().at, stops_.front().out);
    for (size_t i = 1; i + 1 < stops_.size(); ++i) isWhole_[i] ? Pen().Turn(stops_[i]) : Pen().Skirt(stops_[i]);
    Pen().Add(stops_.back().at, stops_.back().in);
}

void Buffers::Work::DrawFlatLine() {
    if (line_.front() == line_.back()) return DrawRoundLine(line_);
    curves_.BeginGroup();
    DrawToFlatEnd(line_);
    DrawToFlatEnd(WayBack(line_));
    curves_.CloseRing();
}

void Buffers::Work::DrawLine(std::span<const WKSPoint> points) {
    SetLine(points);
    Perturb(line_);
    const bool bothSides = style_.side == Side::Both, roundEnds = style_.ends == BufferStyle::End::Round;
    if (line_.size() < 2) {
        if (bothSides && roundEnds && !line_.empty()) Pen().Disc(line_[0]);
    } else if (!bothSides) {
        SketchOneSide();
    } else if (style_.joins == BufferStyle::Join::Round) {
        roundEnds ? DrawRoundLine(line_) : isSketched_ ? SketchEnds() : DrawFlatLine();
    } else {
        SketchBothSides(line_);
    }
}

// Takes the rings of an area as they stand, if no two of their lines meet: formats mark areas as simple that are not.
bool Buffers::Work::TakeAsPlain(const Feature& area, const Progress& progress) {
    curves_.Clear();
    curves_.BeginGroup();
    tidy_ = {};
    for (const Path& ring : area.paths) {
        if (ring.points.empty()) continue;
        const auto first = static_cast<uint32_t>(tidy_.points.size()),
                   count = static_cast<uint32_t>(ring.points.size());
        tidy_.parts.push_back({first, count, 1, false});
        tidy_.points.insert(tidy_.points.end(), ring.points.begin(), ring.points.end());
        curves_.points.insert(curves_.points.end(), ring.points.begin(), ring.points.end());
        curves_.CloseRing();
    }
    return walk_.IsPlain(curves_, Tolerance(), Watch(progress)) && PutHolesBehindShells(tidy_);
}

// The area with each shell before its holes, and its inside on their right. What has no width is part of it all
// the same where the area grows, and is kept apart.
Feature Buffers::Work::Tidy(const Feature& area, bool growing, const Progress& progress) {
    spikes_ = {};
    spots_.clear();
    if (area.simple && area.paths.size() == 1) {
        ring_ = {area.paths[0].points};
        return {Kind::Area, {&ring_, 1}, true};
    }
    if (area.simple && TakeAsPlain(area, progress)) return tidyPaths_.emplace(tidy_).AsArea();
    arrangement_.Reset(frame_, Sources::All, progress);
    for (const Path& ring : area.paths) arrangement_.AddRing(0, {ring.points});
    arrangement_.Build();
    tidy_ = arrangement_.Faces([](const FaceView& face) { return face.cover[0] & 1; });
    if (growing) {
        spikes_ = arrangement_.Edges([](const EdgeView& e) { return !((e.left[0] | e.right[0]) & 1); });
        const Inputs& inputs = arrangement_.Inner().inputs;
        for (const Inputs::Entry& ring : inputs.Entries()) {
            if (ring.Size() > 0 && inputs.IsOneVertex(ring)) spots_.push_back(ring.path.points[0]);
        }
    }
    return tidyPaths_.emplace(tidy_).AsArea();
}

// What has no width is drawn round in every style: it has neither ends nor corners.
void Buffers::Work::DrawArea(const Feature& area, bool shrinks) {
    for (const Part& part : spikes_.parts) DrawRoundLine({&spikes_.points[part.first], part.count});
    for (const WKSPoint& point : spots_) Pen().Disc(point);
    bool shellVanishes = false;
    for (size_t i = 0; i < area.paths.size(); ++i) {
        line_.clear();
        std::ranges::unique_copy(area.paths[i].points, std::back_inserter(line_));
        if (line_.size() < 2) continue;
        const bool isHole = i > 0 && tidy_.parts[i].hole;
        // The pieces of a ring that vanishes would be long spokes, across those of all its neighbours.
        const bool vanishes = isHole != shrinks && IsNarrower(line_, 2 * radius_);
        if (!isHole) shellVanishes = vanishes;
        if (vanishes || shellVanishes) continue;
        if (!isHole) curves_.BeginGroup();

        if (line_.front() != line_.back()) line_.push_back(line_[0]);
        if (perturbation_ > 0) {  // where the ring begins, too
            line_.push_back(line_[1]);
            Perturb(line_);
            line_.erase(line_.begin());
            line_.back() = line_[0];
        }
        if (shrinks) std::ranges::reverse(line_);
        if (style_.joins == BufferStyle::Join::Round) {
            DrawRoundRing();
        } else {
            sketch_->DrawLeftSide(line_);
        }
        curves_.CloseRing();
    }
}

void Buffers::Work::Draw(const Feature& feature, bool shrinks) {
    curves_.Clear();
    sketch_->KeepStops(0);
    middles_.clear();
    if (feature.kind == Kind::Area) return DrawArea(feature, shrinks);
    for (const Path& path : feature.paths) {
        if (feature.kind == Kind::Lines) {
            DrawLine(path.points);
        } else {
            for (const WKSPoint& point : path.points) Pen().Disc(point);
        }
    }
}

}  // namespace ZEPH::topology
