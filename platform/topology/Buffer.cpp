#include "platform/topology/Buffer.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "platform/topology/ArrangementState.h"
#include "platform/topology/Box.h"
#include "platform/topology/BufferSketch.h"
#include "platform/topology/Overlay.h"
#include "platform/topology/Regions.h"
#include "platform/topology/ShapePaths.h"
#include "platform/topology/Unite.h"
#include "platform/topology/Watch.h"

namespace ZEPH::topology {

namespace {

using Side = BufferStyle::Side;

// The part of some work between two fractions of it. `progress` has to stay.
Progress Share(const Progress& progress, double from, double to) {
    if (!progress) return {};
    return [&progress, from, to](double done) { return progress(from + done * (to - from)); };
}

bool IsFinite(const Path& path) {
    return std::ranges::all_of(path.points, [](WKSPoint p) { return std::isfinite(p.x) && std::isfinite(p.y); });
}

// Along one of the axes.
bool IsNarrower(std::span<const WKSPoint> ring, double width) {
    const Box box = Box::Round(ring, 0);
    return std::min(box.x1 - box.x0, box.y1 - box.y0) < width;
}

// Whether rings lie several deep on each other, to judge by their boxes.
bool AreHeaped(std::span<const Path> rings) {
    constexpr double kMostLayers = 4;
    const auto areaOf = [](const Box& box) { return (box.x1 - box.x0) * (box.y1 - box.y0); };
    Box all = Box::Empty();
    double sum = 0;
    for (const Path& ring : rings) {
        const Box box = Box::Round(ring.points, 0);
        all.Add(box);
        sum += areaOf(box);
    }
    return sum > kMostLayers * areaOf(all);
}

// Whether some place may be within reach of all stops of a ring. Each corner that is skirted takes one from the winding
// there and each strip adds one, so that all round a ring nothing would be left.
bool MayBeNearOnePlace(std::span<const Stop> stops, double radius) {
    Box common{-HUGE_VAL, -HUGE_VAL, HUGE_VAL, HUGE_VAL};
    for (const Stop& stop : stops) {
        const Box near = Box::Round(stop.at, stop.at, radius + std::min(stop.before, stop.after));
        if (!near.Meets(common)) return false;
        common = {std::max(common.x0, near.x0), std::max(common.y0, near.y0), std::min(common.x1, near.x1),
                  std::min(common.y1, near.y1)};
    }
    return true;
}

// In a tight bend strips reach across their line, which is the arrangement's first path. What it cuts off there lies on
// the wrong side; this is the rest.
Shape FacesOnSide(const Arrangement& arrangement, Side side) {
    const auto isCovered = [](const Cover& cover) { return cover[0] > 0 || cover[1] > 0; };
    Regions regions;
    regions.Reset(arrangement.FaceCount());
    std::vector<uint32_t> beside;       // faces
    std::vector<SourceLine> sources;
    for (uint32_t edge = 0; edge < arrangement.EdgeCount(); ++edge) {
        const EdgeView view = arrangement.ViewEdge(edge);
        const uint32_t right = arrangement.FaceOf(2 * edge), left = arrangement.FaceOf(2 * edge + 1);
        if (view.line[1]) {
            arrangement.SourcesOf(edge, sources);
            for (const SourceLine& source : sources) {
                if (source.path == 0) beside.push_back(source.reversed == (side == Side::Left) ? right : left);
            }
        } else if (isCovered(view.left) && isCovered(view.right)) {
            regions.Join(right, left);
        }
    }
    std::vector<bool> isBeside(arrangement.FaceCount());
    for (uint32_t face : beside) isBeside[regions.Of(face)] = true;
    const auto isKept = [&](const FaceView& face) { return isCovered(face.cover) && isBeside[regions.Of(face.face)]; };
    return arrangement.Faces(isKept);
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
        double turn = 0;        // of all lines: a short one may have been moved any way
        for (uint32_t i = piece.first; i < piece.first + piece.count; ++i) {
            turn += Cross(shape.points[i] - circle.centre, shape.points[i + 1] - circle.centre);
        }
        piece.curve = static_cast<int32_t>(result.circles.size() - 1);
        piece.from = turn > 0;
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

    bool IsOneSided(const Feature& feature) const {
        return feature.kind == Kind::Lines && style_.side != Side::Both;
    }

    BufferShape Make(const Feature&, double distance, const Progress&);

private:
    void SetRadius(double radius);
    void SetLine(std::span<const WKSPoint>);
    bool IsBetterHalved(std::span<const WKSPoint> line) const;
    void DrawRoundLine(std::span<WKSPoint>);
    void DrawRoundRing();
    void SketchOneSide(Side);
    void SketchBothSides(std::span<WKSPoint>, BufferSketch::Cuts = {});
    void SketchEnds();
    void DrawLine(std::span<const WKSPoint>, Side);
    Feature Tidy(const Feature& area, bool growing, const Progress&);
    void DrawArea(const Feature&, bool shrinks);
    void Draw(const Feature&, bool shrinks);
    void Begin(const Path* divider, const Progress&);
    Arrangement& Load(const Path* divider, const Progress&);
    Shape FillShrunk(const Progress&);
    Shape FillAndComplete(const Path* divider, bool shrinks, const Progress&);
    Shape AddMiddles(const Shape& ends, const Progress&);
    Shape BandBetween(const Shape& buffer, const Feature& area, const Progress&) const;

    double Tolerance() const { return Grid(frame_).Tolerance() / frame_.units; }
    Wheel RoundWheel() const { return {radius_, kSlack * deviation_}; }
    PlanePen Pen() { return {style_, radius_, steps_, {radius_}, curves_}; }

    static constexpr double kSlack = 0.25;      // the wheel's share of the deviation

    const Frame frame_;
    const BufferStyle style_;
    double radius_ = 0, deviation_ = 0;
    ArcSteps steps_;

    Arrangement arrangement_{frame_};
    Path ring_;                                     // of a simple area, without its attributes
    Shape tidy_;
    std::optional<ShapePaths> tidyPaths_;
    RawCurves curves_;
    std::optional<BufferSketch> sketch_;
    std::vector<Stop> stops_;
    std::vector<WKSPoint> line_;                    // the one being drawn
    std::vector<std::vector<WKSPoint>> middles_;    // of lines with flat ends; drawn when these are complete
};

void Buffers::Work::SetRadius(double radius) {
    if (radius == radius_) return;
    const double deviation = std::max(style_.deviation > 0 ? style_.deviation : radius / 1000, Tolerance() / 2);
    steps_ = ArcSteps(radius, (1 - kSlack) * deviation);
    radius_ = radius;
    deviation_ = deviation;
    sketch_.emplace(Pen());
}

// ---- Drawing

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

// There on one side and back on the other. The line has ends, so that skirting loses nothing.
void Buffers::Work::DrawRoundLine(std::span<WKSPoint> line) {
    stops_.clear();
    RoundWheel().RollAlong(line, stops_);
    const size_t there = stops_.size();
    std::ranges::reverse(line);
    RoundWheel().RollAlong(line, stops_);
    std::ranges::reverse(line);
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
    if (MayBeNearOnePlace(stops_, radius_)) return Pen().TurnRound(stops_);
    for (const Stop& stop : stops_) Pen().Skirt(stop);
}

// Along the side, and back along the line itself.
void Buffers::Work::SketchOneSide(Side side) {
    curves_.BeginGroup();
    if (side == Side::Right) std::ranges::reverse(line_);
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

// Flat ends change a round buffer only within the discs round them. Stretches whose own buffers stay clear of these
// need no sketch.
void Buffers::Work::SketchEnds() {
    const std::span<WKSPoint> line = line_;
    const auto isClear = [&](size_t i) {
        const Box near = Box::Round(line[i], line[i + 1], 2 * radius_);
        return line.front() == line.back() || !(near.Holds(line.front()) || near.Holds(line.back()));
    };
    for (size_t first = 0, last = 1; last < line.size(); ++last) {
        if (last + 1 < line.size() && isClear(last) == isClear(first)) continue;
        const std::span<WKSPoint> stretch = line.subspan(first, last + 1 - first);
        if (isClear(first)) {
            middles_.emplace_back(stretch.begin(), stretch.end());
        } else {
            SketchBothSides(stretch);
        }
        first = last;
    }
}

void Buffers::Work::DrawLine(std::span<const WKSPoint> points, Side side) {
    SetLine(points);
    const bool bothSides = side == Side::Both, roundEnds = style_.ends == BufferStyle::End::Round;
    if (line_.size() < 2) {
        if (bothSides && roundEnds && !line_.empty()) Pen().Disc(line_[0]);
    } else if (!bothSides) {
        SketchOneSide(side);
    } else if (style_.joins == BufferStyle::Join::Round) {
        roundEnds ? DrawRoundLine(line_) : SketchEnds();
    } else {
        SketchBothSides(line_);
    }
}

// The area with each shell before its holes, and its inside on their right. What has no width is part of it all
// the same. Where the area grows, that is drawn here, and round in every style: it has neither ends nor corners.
Feature Buffers::Work::Tidy(const Feature& area, bool growing, const Progress& progress) {
    if (area.simple && area.paths.size() == 1) {
        ring_ = {area.paths[0].points};
        return {Kind::Area, {&ring_, 1}, true};
    }
    arrangement_.Reset(frame_, Sources::All, progress);
    for (const Path& ring : area.paths) arrangement_.AddRing(0, {ring.points});
    arrangement_.Build();
    tidy_ = arrangement_.Faces([](const FaceView& face) { return face.cover[0] & 1; });
    if (growing) {
        Shape spikes = arrangement_.Edges([](const EdgeView& e) { return !((e.left[0] | e.right[0]) & 1); });
        for (const Part& part : spikes.parts) DrawRoundLine({&spikes.points[part.first], part.count});
        const Inputs& inputs = arrangement_.Inner().inputs;
        for (const Inputs::Entry& ring : inputs.Entries()) {
            if (ring.Size() > 0 && inputs.IsOneVertex(ring)) Pen().Disc(ring.path.points[0]);
        }
    }
    return tidyPaths_.emplace(tidy_).AsArea();
}

void Buffers::Work::DrawArea(const Feature& area, bool shrinks) {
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
    if (feature.kind == Kind::Area) return DrawArea(feature, shrinks);
    for (const Path& path : feature.paths) {
        if (feature.kind == Kind::Lines) {
            DrawLine(path.points, style_.side);
        } else {
            for (const WKSPoint& point : path.points) Pen().Disc(point);
        }
    }
}

// ---- From curves to the result

// The divider is the line of a buffer on one side. It is arranged with all else, and saves a pass of its own.
void Buffers::Work::Begin(const Path* divider, const Progress& progress) {
    arrangement_.Reset(frame_, divider ? Sources::All : Sources::One, progress);
    if (divider) arrangement_.AddLine(1, {divider->points});
}

Arrangement& Buffers::Work::Load(const Path* divider, const Progress& progress) {
    Begin(divider, progress);
    curves_.ForEachRing([&](const Path& ring, uint32_t group) { arrangement_.AddRing(0, ring, group); });
    return arrangement_;
}

// The rings of a shrinking area were turned round: what is left of it counts below zero. The holes of a shell grow into
// each other like areas, and a heap of them is united first. That drops pieces which reach onto an island in a hole;
// with round joins the island's own pieces cover these.
Shape Buffers::Work::FillShrunk(const Progress& progress) {
    const bool mayUnite = style_.joins == BufferStyle::Join::Round || curves_.groups == 1;
    std::vector<std::vector<Path>> groups(curves_.groups);      // each a shell and its holes
    curves_.ForEachRing([&](const Path& ring, uint32_t group) { groups[group - 1].push_back(ring); });
    std::deque<Shape> holes;
    std::deque<ShapePaths> holePaths;
    const double step = 0.5 / static_cast<double>(curves_.rings.size() + 1);
    double done = 0;
    for (std::vector<Path>& rings : groups) {
        if (!mayUnite || !AreHeaped(std::span(rings).subspan(1))) continue;
        const double before = std::exchange(done, done + step * static_cast<double>(rings.size()));
        Begin(nullptr, Share(progress, before, done));
        for (uint32_t i = 1; i < rings.size(); ++i) arrangement_.AddRing(0, rings[i], i);
        holes.push_back(UniteWindings(arrangement_));
        const std::span<const Path> united = holePaths.emplace_back(holes.back()).Paths();
        rings.resize(1);
        rings.insert(rings.end(), united.begin(), united.end());
    }
    Begin(nullptr, Share(progress, done, 1));
    for (const std::vector<Path>& rings : groups) arrangement_.Add(0, {Kind::Area, rings});
    arrangement_.Build();
    return arrangement_.Faces([](const FaceView& face) { return face.cover[0] < 0; });
}

// What a sketch lacks is added by samples, for as long as these hide much of it.
Shape Buffers::Work::FillAndComplete(const Path* divider, bool shrinks, const Progress& progress) {
    double left = sketch_->MissingCount() ? 0.5 : 0;        // of the work
    const Progress filling = Share(progress, 0, 1 - left);
    Shape shape = shrinks ? FillShrunk(filling) : UniteWindings(Load(divider, filling));
    Shape operands[2];      // of the last round; the arrangement views them
    std::optional<ShapePaths> paths[2];
    for (size_t missedBefore = SIZE_MAX;; left /= 2) {
        sketch_->ForgetHidden(shape, shrinks, Tolerance());
        const size_t missing = sketch_->MissingCount();
        if (missing == 0) return divider ? FacesOnSide(arrangement_, style_.side) : std::move(shape);
        curves_.ClearRings();
        sketch_->DrawMissing(missing < missedBefore / 2);
        missedBefore = missing;

        operands[0] = std::move(shape);
        operands[1] = UniteRow(Load(nullptr, Share(progress, 1 - left, 1 - left * 0.75)));
        Begin(divider, Share(progress, 1 - left * 0.75, 1 - left * 0.5));
        for (int i : {0, 1}) arrangement_.Add(i, paths[i].emplace(operands[i]).AsArea());
        arrangement_.Build();
        shape = arrangement_.Faces([&](const FaceView& face) { return face.cover[1] ? !shrinks : face.cover[0] != 0; });
    }
}

Shape Buffers::Work::AddMiddles(const Shape& ends, const Progress& progress) {
    curves_.ClearRings();
    for (std::vector<WKSPoint>& middle : middles_) DrawRoundLine(middle);
    const ShapePaths paths(ends);
    Load(nullptr, progress).Add(0, paths.AsArea(), curves_.groups + 1);
    return UniteWindings(arrangement_);
}

Shape Buffers::Work::BandBetween(const Shape& buffer, const Feature& area, const Progress& progress) const {
    const ShapePaths paths(buffer);
    const Feature changed = paths.AsArea();
    return Overlay(frame_, Operation::SymmetricDifference, {&changed, 1}, {&area, 1}, Kind::Area, progress).areas;
}

// A feature that is buffered on one side has one line at most.
BufferShape Buffers::Work::Make(const Feature& feature, double distance, const Progress& progress) {
    if (!std::isfinite(distance) || !std::ranges::all_of(feature.paths, IsFinite)) throw kOutOfBounds;
    const bool isArea = feature.kind == Kind::Area;
    if (distance < 0 && !isArea) throw kNegativeDistance;
    const bool shrinks = distance < 0, isBand = isArea && style_.outsideOnly;
    if (distance == 0) return {isArea && !isBand ? topology::Unite(frame_, {&feature, 1}, progress) : Shape{}, {}};

    SetRadius(std::fabs(distance));
    curves_.Clear();
    sketch_->KeepStops(0);
    middles_.clear();
    const double tidied = isArea ? 0.2 : 0;     // of the work
    const Feature input = isArea ? Tidy(feature, !shrinks, Share(progress, 0, tidied)) : feature;
    Draw(input, shrinks);
    const Path* const divider = IsOneSided(feature) && !feature.paths.empty() ? &feature.paths[0] : nullptr;
    const double filled = isBand ? 0.7 : middles_.empty() ? 1 : 0.2;
    Shape shape = FillAndComplete(divider, shrinks, Share(progress, tidied, filled));
    if (!middles_.empty()) shape = AddMiddles(shape, Share(progress, filled, 1));
    if (isBand) shape = BandBetween(shape, input, Share(progress, filled, 1));
    return TakeArcs(std::move(shape), curves_.circles);
}

Buffers::Buffers(const Frame& frame, const BufferStyle& style, Progress progress)
    : frame_(frame), progress_(std::move(progress)), work_(std::make_unique<Work>(frame, style)) {}
Buffers::~Buffers() = default;

BufferShape Buffers::Make(const Feature& feature, double distance) { return Unite({&feature, 1}, {&distance, 1}); }

BufferShape Buffers::Unite(std::span<const Feature> features, std::span<const double> distances) {
    if (distances.size() != features.size() && distances.size() != 1) throw kOutOfBounds;
    std::vector<std::pair<Feature, double>> jobs;
    for (size_t i = 0; i < features.size(); ++i) {
        const double distance = distances[distances.size() == 1 ? 0 : i];
        if (work_->IsOneSided(features[i]) && features[i].paths.size() > 1) {
            for (const Path& line : features[i].paths) jobs.push_back({{Kind::Lines, {&line, 1}}, distance});
        } else {
            jobs.push_back({features[i], distance});
        }
    }
    const Progress progress = Throttled(progress_);
    if (jobs.size() == 1) return work_->Make(jobs[0].first, jobs[0].second, progress);

    // The buffers are one half of the work and their union the other.
    std::vector<Shape> shapes;
    std::vector<Circle> circles;
    for (size_t i = 0; i < jobs.size(); ++i) {
        const double step = 0.5 / static_cast<double>(jobs.size());
        BufferShape one = work_->Make(jobs[i].first, jobs[i].second, Share(progress, i * step, (i + 1) * step));
        for (CurvePiece& piece : one.shape.curves) piece.curve += static_cast<int32_t>(circles.size());
        circles.insert(circles.end(), one.circles.begin(), one.circles.end());
        shapes.push_back(std::move(one.shape));
    }
    std::vector<ShapePaths> paths;
    std::vector<Feature> areas;
    for (const Shape& shape : shapes) areas.push_back(paths.emplace_back(shape).AsArea());
    return TakeArcs(topology::Unite(frame_, areas, Share(progress, 0.5, 1)), circles);
}

}  // namespace ZEPH::topology
