#include "platform/topology/Buffer.h"

#include <algorithm>

#include "platform/topology/BufferCore.h"
#include "platform/topology/BufferCurve.h"
#include "platform/topology/Overlay.h"
#include "platform/topology/ShapePaths.h"
#include "platform/topology/Unite.h"
#include "platform/topology/Watch.h"

namespace ZEPH::topology {

namespace {

struct OnPlane {
    double radius;
    WKSPoint operator()(WKSPoint at, Direction vector) const { return at + radius * vector; }
};

constexpr size_t kMostShortLines = 16;      // whose spokes are drawn together

// So many that a core pays.
bool HasManyShortLines(const Feature& feature, double radius) {
    constexpr double kShort = 1.0 / 8;      // radii
    size_t lines = 0, shortLines = 0;
    for (const Path& path : feature.paths) {
        for (size_t i = 1; i < path.points.size(); ++i, ++lines) {
            shortLines += Distance(path.points[i - 1], path.points[i]) < kShort * radius;
        }
    }
    return shortLines > std::max(2 * kMostShortLines, lines / 4);
}

// No point twice in a row. A closed path has a corner where it begins, so that its first line comes again.
std::vector<WKSPoint> CornersOf(std::span<const WKSPoint> points, bool isRing, bool backwards) {
    std::vector<WKSPoint> corners;
    std::ranges::unique_copy(points, std::back_inserter(corners));
    if (corners.size() < 2) return corners;
    if (isRing && corners.front() != corners.back()) corners.push_back(corners[0]);
    if (backwards) std::ranges::reverse(corners);
    if (corners.front() == corners.back()) corners.push_back(corners[1]);
    return corners;
}

// Arcs that go on in each other become one, short ones become lines, and circles without an arc are dropped.
BufferShape TakeArcs(Shape shape, std::span<const Circle> circles) {
    std::vector<CurvePiece> pieces;
    for (const CurvePiece& piece : shape.curves) {
        CurvePiece* const last = pieces.empty() ? nullptr : &pieces.back();
        if (last && last->first + last->count == piece.first && circles[last->curve] == circles[piece.curve]) {
            last->count += piece.count;
        } else {
            pieces.push_back(piece);
        }
    }
    std::erase_if(pieces, [](const CurvePiece& piece) { return piece.count < kFewestArcLines; });
    BufferShape result;
    for (CurvePiece& piece : pieces) {
        const Circle& circle = result.circles.emplace_back(circles[piece.curve]);
        const WKSPoint start = shape.points[piece.first], next = shape.points[piece.first + 1];
        piece.curve = static_cast<int32_t>(result.circles.size() - 1);
        piece.from = Orientation(circle.centre, start, next) > 0;
        piece.to = 1 - piece.from;
    }
    result.shape = std::move(shape);
    result.shape.curves = std::move(pieces);
    return result;
}

}  // namespace

class Buffers::Work {
public:
    Work(const Frame& frame, const BufferStyle& style) : frame_(frame), style_(style) {}

    BufferShape Make(const Feature&, double distance, const Progress&);

private:
    using End = BufferStyle::End;

    void SetRadius(double radius);
    Feature Tidy(const Feature& area, bool growing);
    void DrawArea(const Feature&, bool inwards);
    void DrawLine(std::span<const WKSPoint>);
    void DrawStretch(std::span<const WKSPoint>, End start, End end, const Wheel&);
    void DrawLeftSide(std::span<const WKSPoint>, End, const std::vector<bool>& wanted);
    void DrawAsItIs(std::span<const WKSPoint> ring);
    bool DrawWithCore(const Feature&, bool inwards);
    void Draw(const Feature&, bool inwards);
    Shape Fill(bool inwards, const Progress&);

    Wheel RoundWheel(bool careful = false) const { return {radius_, kSlack * deviation_, careful}; }
    BufferPen<OnPlane> Pen() { return {style_, radius_, steps_, {radius_}, curves_}; }

    static constexpr double kSlack = 0.25;      // the wheel's share of the deviation

    const Frame frame_;
    const BufferStyle style_;
    double radius_ = 0, deviation_ = 0;
    ArcSteps steps_;

    Arrangement arrangement_{frame_};
    Shape tidy_;
    std::optional<ShapePaths> tidyPaths_;
    RawCurves curves_;
    std::vector<Stop> stops_;
    std::vector<WKSPoint> line_, reversed_;
};

void Buffers::Work::SetRadius(double radius) {
    if (radius == radius_) return;
    const double deviation = std::max(style_.deviation > 0 ? style_.deviation : radius / 1000, frame_.tolerance / 2);
    steps_ = ArcSteps(radius, (1 - kSlack) * deviation);
    radius_ = radius;
    deviation_ = deviation;
}

void Buffers::Work::DrawStretch(std::span<const WKSPoint> line, End start, End end, const Wheel& wheel) {
    reversed_.assign(line.rbegin(), line.rend());
    stops_.clear();
    curves_.BeginGroup();
    if (style_.side != BufferStyle::Side::Both) {
        const bool left = style_.side == BufferStyle::Side::Left;
        if (!left) line = reversed_;
        wheel.RollAlong(line, stops_);
        return Pen().Strip(stops_, line, left ? start : end, left ? end : start);
    }
    wheel.RollAlong(line, stops_);
    const size_t there = stops_.size();
    wheel.RollAlong(reversed_, stops_);
    // Each end is the last stop of one side and the first of the other.
    const auto join = [](Stop& last, const Stop& first, End end) {
        last.out = first.out;
        last.after = first.after;
        last.corner = end == End::Round ? Corner::RoundEnd : Corner::FlatEnd;
    };
    join(stops_[there - 1], stops_[there], end);
    join(stops_.back(), stops_[0], start);
    stops_.erase(stops_.begin() + there);
    Pen().Ring(std::span(stops_).subspan(1));
}

void Buffers::Work::DrawLine(std::span<const WKSPoint> points) {
    line_.clear();
    std::ranges::unique_copy(points, std::back_inserter(line_));
    const bool roundEnds = style_.side == BufferStyle::Side::Both && style_.ends == End::Round;
    if (line_.size() < 2) {
        if (roundEnds && !line_.empty()) Pen().Disc(line_[0]);
        return;
    }
    const bool roundJoins = style_.joins == BufferStyle::Join::Round;
    if (roundEnds && roundJoins) return DrawStretch(line_, End::Round, End::Round, RoundWheel());

    // A closed line has a corner where it begins, and no ends.
    const bool closed = line_.front() == line_.back();
    if (closed) line_.push_back(line_[1]);
    const End ends = closed ? End::Flat : style_.ends;
    if (roundJoins) return DrawStretch(line_, ends, ends, RoundWheel(true));

    // Without a wheel, short lines draw long spokes that all cross each other. So they are drawn a few at a time,
    // in stretches that have one line in common and leave no seam.
    size_t first = 0;
    size_t shortLines = 0;
    for (size_t last = 1; last < line_.size(); ++last) {
        shortLines += Distance(line_[last - 1], line_[last]) < radius_ / 4;
        const bool atEnd = last + 1 == line_.size();
        if (shortLines < kMostShortLines && !atEnd) continue;
        DrawStretch(std::span(line_).subspan(first, last + 1 - first), first == 0 ? ends : End::Flat,
                    atEnd ? ends : End::Flat, {});
        first = last - 1;
        shortLines = 0;
    }
}

// The area with each shell before its holes, and its inside on their right. What has no width is part of it all
// the same: where the area grows, it is drawn as lines.
Feature Buffers::Work::Tidy(const Feature& area, bool growing) {
    if (area.simple && area.paths.size() == 1) return area;
    arrangement_.Reset(frame_, Sources::All);
    for (const Path& ring : area.paths) arrangement_.AddRing(0, {ring.points});
    arrangement_.Build();
    tidy_ = arrangement_.Faces([](const FaceView& face) { return face.cover[0] & 1; });
    if (growing) {
        const Shape spikes = arrangement_.Edges([](const EdgeView& e) { return !((e.left[0] | e.right[0]) & 1); });
        for (const Part& part : spikes.parts) DrawLine(std::span(spikes.points).subspan(part.first, part.count));
        if (arrangement_.EdgeCount() == 0) {
            for (const Path& ring : area.paths) DrawLine(ring.points);
        }
    }
    return tidyPaths_.emplace(tidy_).AsArea();
}

void Buffers::Work::DrawArea(const Feature& area, bool inwards) {
    const Wheel wheel = style_.joins == BufferStyle::Join::Round ? RoundWheel() : Wheel();
    for (size_t i = 0; i < area.paths.size(); ++i) {
        if (i == 0 || !tidy_.parts[i].hole) curves_.BeginGroup();
        line_.clear();
        std::ranges::unique_copy(area.paths[i].points, std::back_inserter(line_));
        if (line_.size() < 2) continue;
        if (line_.front() != line_.back()) line_.push_back(line_[0]);
        if (inwards) std::ranges::reverse(line_);
        stops_.clear();
        wheel.RollRound(line_, stops_);
        Pen().Ring(stops_);
    }
}

// The strips of the wanted lines, and the corners between those.
void Buffers::Work::DrawLeftSide(std::span<const WKSPoint> path, End ends, const std::vector<bool>& wanted) {
    for (size_t first = 0; first < wanted.size();) {
        size_t end = first;
        while (end < wanted.size() && wanted[end] && end - first < kMostShortLines) ++end;
        if (end > first) {
            const std::span<const WKSPoint> stretch = path.subspan(first, end + 1 - first);
            stops_.clear();
            Wheel().RollAlong(stretch, stops_);
            curves_.BeginGroup();
            Pen().Strip(stops_, stretch, first == 0 ? ends : End::Flat, end == wanted.size() ? ends : End::Flat);
        }
        const bool goesOn = end < wanted.size() && wanted[end];
        first = goesOn ? end - 1 : end + 1;
    }
}

void Buffers::Work::DrawAsItIs(std::span<const WKSPoint> ring) {
    curves_.points.insert(curves_.points.end(), ring.begin(), ring.end());
    curves_.CloseRing();
}

// A mitred or bevelled buffer of very many short lines, as its core and what reaches out of that. Answers with false
// for all others.
bool Buffers::Work::DrawWithCore(const Feature& feature, bool inwards) {
    const bool isArea = feature.kind == Kind::Area;
    if (style_.joins == BufferStyle::Join::Round || (!isArea && style_.side != BufferStyle::Side::Both)) return false;
    if (!HasManyShortLines(feature, radius_)) return false;
    std::vector<BufferCore::Points> paths;
    for (const Path& path : feature.paths) {
        paths.push_back(CornersOf(path.points, isArea, inwards));
        if (paths.back().size() >= 2) continue;
        if (!isArea) DrawLine(path.points);     // a dot at most, which may be drawn twice
        paths.pop_back();
    }
    const BufferCore core(frame_, style_, radius_, paths);
    if (!core.IsWorthwhile()) return false;

    const Shape depths = core.Area();
    curves_.BeginGroup();
    for (const Part& part : depths.parts) DrawAsItIs(std::span(depths.points).subspan(part.first, part.count));
    if (isArea) {
        curves_.BeginGroup();
        for (const BufferCore::Points& ring : paths) DrawAsItIs(std::span(ring).subspan(1));
    }
    for (BufferCore::Points path : paths) {
        const End ends = BufferCore::IsClosed(path) ? End::Flat : style_.ends;
        for (int side = 0; side < (isArea ? 1 : 2); ++side, std::ranges::reverse(path)) {
            std::vector<bool> exposed = core.ExposedLines(path);
            exposed.front() = exposed.back() = true;        // they draw the ends
            DrawLeftSide(path, ends, exposed);
        }
    }
    return true;
}

void Buffers::Work::Draw(const Feature& feature, bool inwards) {
    if (feature.kind == Kind::Points) {
        for (const Path& path : feature.paths) {
            for (const WKSPoint& point : path.points) Pen().Disc(point);
        }
        return;
    }
    if (DrawWithCore(feature, inwards)) return;
    if (feature.kind == Kind::Area) return DrawArea(feature, inwards);
    for (const Path& line : feature.paths) DrawLine(line.points);
}

// The rings of a shrinking area were turned round: what is left of it counts below zero.
Shape Buffers::Work::Fill(bool inwards, const Progress& progress) {
    arrangement_.Reset(frame_, Sources::One, progress);
    curves_.ForEachRing([&](const Path& ring, uint32_t group) { arrangement_.AddRing(0, ring, group); });
    if (!inwards) return UniteWindings(arrangement_);
    arrangement_.Build();
    return arrangement_.Faces([](const FaceView& face) { return face.cover[0] < 0; });
}

BufferShape Buffers::Work::Make(const Feature& feature, double distance, const Progress& progress) {
    if (!std::isfinite(distance)) throw kOutOfBounds;
    const bool isArea = feature.kind == Kind::Area;
    if (distance < 0 && !isArea) throw kNegativeDistance;
    if (distance == 0) return {isArea && !style_.outsideOnly ? topology::Unite(frame_, {&feature, 1}) : Shape{}, {}};

    SetRadius(std::fabs(distance));
    curves_.Clear();
    const Feature input = isArea ? Tidy(feature, distance > 0) : feature;
    Draw(input, distance < 0);
    Shape shape = Fill(distance < 0, progress);
    if (isArea && style_.outsideOnly) {
        std::vector<Path> plain;        // the area's own curves are none of the circles
        for (const Path& ring : input.paths) plain.push_back({ring.points});
        const ShapePaths paths(shape);
        const Feature both[] = {paths.AsArea(), {Kind::Area, plain}};
        shape = Overlay(frame_, Operation::SymmetricDifference, {both, 1}, {both + 1, 1}, Kind::Area).areas;
    }
    return TakeArcs(std::move(shape), curves_.circles);
}

Buffers::Buffers(const Frame& frame, const BufferStyle& style, Progress progress)
    : frame_(frame), progress_(std::move(progress)), work_(std::make_unique<Work>(frame, style)) {}
Buffers::~Buffers() = default;

BufferShape Buffers::Make(const Feature& feature, double distance) { return work_->Make(feature, distance, progress_); }

BufferShape Buffers::Unite(std::span<const Feature> features, std::span<const double> distances) {
    if (distances.size() != features.size() && distances.size() != 1) throw kOutOfBounds;
    // The buffers are one half of the work and their union the other.
    const Progress progress = Throttled(progress_);
    const auto share = [&](double from, double to) -> Progress {
        if (!progress) return {};
        return [&, from, to](double done) { return progress(from + done * (to - from)); };
    };
    std::vector<Shape> shapes;
    std::vector<Circle> circles;
    for (size_t i = 0; i < features.size(); ++i) {
        const double step = 0.5 / static_cast<double>(features.size());
        const double distance = distances[distances.size() == 1 ? 0 : i];
        BufferShape one = work_->Make(features[i], distance, share(i * step, (i + 1) * step));
        if (features.size() == 1) return one;
        for (CurvePiece& piece : one.shape.curves) piece.curve += static_cast<int32_t>(circles.size());
        circles.insert(circles.end(), one.circles.begin(), one.circles.end());
        shapes.push_back(std::move(one.shape));
    }
    std::vector<ShapePaths> paths;
    std::vector<Feature> areas;
    for (const Shape& shape : shapes) areas.push_back(paths.emplace_back(shape).AsArea());
    return TakeArcs(topology::Unite(frame_, areas, share(0.5, 1)), circles);
}

}  // namespace ZEPH::topology
