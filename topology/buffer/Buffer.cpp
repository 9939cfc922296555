// From raw curves to results.
//
// A walk round the raw curve finds the outline. Where it cannot, there are other ways, which `DrawAndFill` tries in turn. How
// often each was taken for 363,000 buffers of counties, countries, coasts, parcels and roads:
//   - the points are moved a little, so that no curves coincide: 1 in 4,000
//   - the outline goes through an arrangement: 1 in 180,000
//   - everything does: 1 in 90,000. So do areas that shrink by just half the width of an arm, and what lies in heaps.

#include "topology/buffer/Buffer.h"

#include <algorithm>
#include <deque>
#include <exception>
#include <utility>

#include "math/base/Envelopes.h"
#include "math/base/Rings.h"
#include "math/search/UnionFind.h"
#include "platform/os/ThreadEnd.h"
#include "topology/arrangement/ArrangementState.h"
#include "topology/base/Box.h"
#include "topology/base/RingOrder.h"
#include "topology/buffer/BufferWork.h"
#include "topology/operations/Overlay.h"
#include "topology/operations/Unite.h"
#include "topology/base/Watch.h"

namespace ZEPH::topology {

namespace {

// The part of some work between two fractions of it. `progress` has to stay.
Progress Share(const Progress& progress, double from, double to) {
    if (!progress) return {};
    return [&progress, from, to](double done) { return progress(from + done * (to - from)); };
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

// In a tight bend strips reach across their line, which is the arrangement's first path. What it cuts off there lies on
// the wrong side; this is the rest.
Shape FacesOnSide(const Arrangement& arrangement, BufferStyle::Side side) {
    const auto isCovered = [](const Cover& cover) { return cover[0] > 0 || cover[1] > 0; };
    const bool wantsLeft = side == BufferStyle::Side::Left;
    UnionFind regions(arrangement.FaceCount());
    std::vector<uint32_t> beside;  // faces
    std::vector<SourceLine> sources;
    for (uint32_t edge = 0; edge < arrangement.EdgeCount(); ++edge) {
        const EdgeView view = arrangement.ViewEdge(edge);
        const uint32_t right = arrangement.FaceOf(2 * edge), left = arrangement.FaceOf(2 * edge + 1);
        if (view.line[1]) {
            arrangement.SourcesOf(edge, sources);
            for (const SourceLine& source : sources) {
                if (source.path == 0) beside.push_back(source.reversed == wantsLeft ? right : left);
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

bool HasHolesInSeveralShells(const Shape& area) {
    const auto isShell = [&](const Part& part) {
        return RingArea(std::span(area.points).subspan(part.first, part.count)) > 0;
    };
    const auto shells = std::ranges::count_if(area.parts, isShell);
    return shells > 1 && shells < std::ssize(area.parts);
}

// Arcs that go on in each other become one, and circles without an arc are dropped. So are arcs that were cut short by
// lines, and bend less than `leastBend`: the lines are as good.
BufferShape TakeArcs(Shape shape, std::span<const Circle> circles, double leastBend = HUGE_VAL) {
    std::vector<CurvePiece> pieces;
    pieces.reserve(shape.curves.size());
    for (CurvePiece piece : shape.curves) {
        const Circle& circle = circles[piece.curve];
        double turn = 0;  // of all lines: a short one may have been moved any way
        for (uint32_t i = piece.first; i < piece.first + piece.count; ++i) {
            turn += Cross(shape.points[i] - circle.centre, shape.points[i + 1] - circle.centre);
        }
        piece.from = turn > 0;
        piece.to = 1 - piece.from;
        // Where a circle is followed there and back, these are two arcs.
        CurvePiece* const last = pieces.empty() ? nullptr : &pieces.back();
        const bool goesOn = last && last->first + last->count == piece.first && last->from == piece.from;
        if (goesOn && circles[last->curve] == circle) {
            last->count += piece.count;
        } else {
            pieces.push_back(piece);
        }
    }
    std::erase_if(pieces, [&](const CurvePiece& piece) {
        const WKSPoint &first = shape.points[piece.first], &last = shape.points[piece.first + piece.count];
        const double bend = SquaredDistance(first, last) / (8 * circles[piece.curve].radius);
        return piece.count < kFewestArcLines && bend < leastBend;
    });
    BufferShape result;
    result.circles.reserve(pieces.size());
    for (CurvePiece& piece : pieces) {
        result.circles.push_back(circles[piece.curve]);
        piece.curve = static_cast<int32_t>(result.circles.size() - 1);
    }
    result.shape = std::move(shape);
    result.shape.curves = std::move(pieces);
    return result;
}

}  // namespace

// Making its working memory anew would take a small buffer longer than all else.
auto Buffers::Work::Spare() -> SpareWork& { return OnePerThread<SpareWork>::Get(); }

std::unique_ptr<Buffers::Work> Buffers::Work::Take(const Frame& frame, const BufferStyle& style,
                                                   std::span<const Circle> arcs) {
    std::unique_ptr<Work> work = std::move(Spare().work);
    if (!work) work = std::make_unique<Work>();
    work->frame_ = frame;
    work->style_ = work->penStyle_ = style;
    work->penStyle_.arcs = true;
    work->sourceCircles_ = arcs;
    return work;
}

// Crossings can take far more memory than the points that were drawn.
bool Buffers::Work::IsSmall() const {
    return mostPoints_ <= 1 << 15 && arrangement_.Inner().net.edges.capacity() <= Net::kLarge;
}

void Buffers::Work::GiveBack(std::unique_ptr<Work> work) noexcept {
    if (std::uncaught_exceptions() > 0) return;  // a job that was stopped has not given back what it needed on the way
    SpareWork& spare = Spare();
    if (spare.batches > 0 || work->IsSmall()) spare.work = std::move(work);
}

void Buffers::Work::EndBatch() noexcept {
    SpareWork& spare = Spare();
    if (--spare.batches == 0 && spare.work && !spare.work->IsSmall()) spare.work = nullptr;
}

void Buffers::Work::SetRadius(double radius) {
    const double least = Tolerance() / 2;
    const double deviation = std::max(style_.deviation > 0 ? style_.deviation : radius / 1000, least);
    // Whole arcs cost the same however fine they are: there it only tells which corners go without one. Most lines that count are
    // drawn by a kilometre at most, and read to the centimetre.
    constexpr double kOfWholeArcs = 1e-5;
    const double fineness = style_.arcs ? std::clamp(kOfWholeArcs * radius, least, deviation) : deviation;
    if (radius == radius_ && deviation == deviation_ && fineness == fineness_) return;
    steps_ = ArcSteps(radius, deviation);
    wholeArcs_ = ArcSteps::ForWholeArcs(radius, fineness, 4 * Clearance());
    radius_ = radius;
    deviation_ = deviation;
    fineness_ = fineness;
    sketch_.emplace(PlanePen(penStyle_, radius_, steps_, {radius_}, curves_));
}

// Where lines have to stand for arcs in a small buffer that is to have these, the crossings of the lines may well be exact.
void Buffers::Work::RefineSteps() {
    constexpr double kOfDistance = 1e-5;
    const double finer = std::max(kOfDistance * radius_, Tolerance() / 2);
    if (finer >= deviation_) return;
    deviation_ = finer;
    steps_ = ArcSteps(radius_, deviation_);
}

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
    std::vector<std::vector<Path>> groups(curves_.groups);  // each a shell and its holes
    curves_.ForEachRing([&](const Path& ring, uint32_t group) { groups[group - 1].push_back(ring); });
    std::deque<Shape> holes;
    std::deque<ShapePaths> holePaths;
    const double step = 0.5 / static_cast<double>(curves_.rings.size() + 1);
    double done = 0;
    for (std::vector<Path>& rings : groups) {
        if (!mayUnite || !(isTangled_ || AreHeaped(std::span(rings).subspan(1)))) continue;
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
    double left = sketch_->MissingCount() ? 0.5 : 0;  // of the work
    const Progress filling = Share(progress, 0, 1 - left);
    Shape shape = shrinks ? FillShrunk(filling) : UniteWindings(Load(divider, filling));
    Shape operands[2];  // of the last round; the arrangement views them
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
    for (std::vector<WKSPoint>& middle : middles_) DrawRoundLine({middle});
    const ShapePaths paths(ends);
    Load(nullptr, progress).Add(0, paths.AsArea(), curves_.groups + 1);
    return UniteWindings(arrangement_);
}

// An outline that was traced, with all the lines that stand for its arcs.
Shape Buffers::Work::AsLines(const Shape& outline) const {
    constexpr size_t kUsually = 8;  // lines of an arc
    Shape lines;
    lines.points.reserve(outline.points.size() + kUsually * outline.curves.size());
    lines.parts.reserve(outline.parts.size());
    lines.curves.reserve(outline.curves.size());
    auto piece = outline.curves.begin();
    for (const Part& part : outline.parts) {
        const auto first = static_cast<uint32_t>(lines.points.size()), end = part.first + part.count;
        for (uint32_t i = part.first; i < end;) {
            const WKSPoint from = outline.points[i];
            lines.points.push_back(from);
            if (piece == outline.curves.end() || piece->first != i || i + 1 == end) {
                ++i;
                continue;
            }
            const Circle& circle = curves_.circles[static_cast<size_t>(piece->curve)];
            const WKSPoint to = outline.points[i += piece->count];
            const double turn =
                Cross(from - circle.centre, outline.points[piece->first + 1] - circle.centre) > 0 ? 1 : -1;
            // At its ends the outline may come near itself.
            const double clearance2 = Clearance() * circle.radius;
            const auto start = static_cast<uint32_t>(lines.points.size()) - 1;
            steps_.Between(Unit(from - circle.centre), Unit(to - circle.centre), circle.radius, turn,
                           [&](Direction step) {
                               const WKSPoint p = circle.centre + circle.radius * step;
                               if (std::min(SquaredDistance(p, from), SquaredDistance(p, to)) > clearance2)
                                   lines.points.push_back(p);
                           });
            const auto count = static_cast<uint32_t>(lines.points.size()) - start;
            lines.curves.push_back({start, count, piece->curve, piece->from, piece->to});
            ++piece;
        }
        lines.parts.push_back({first, static_cast<uint32_t>(lines.points.size()) - first, part.label, part.hole});
    }
    return lines;
}

// Clusters what comes within the tolerance of itself.
Shape Buffers::Work::Clean(const Shape& outline, const Progress& progress) {
    const ShapePaths paths(outline);
    Begin(nullptr, progress);
    for (const Path& ring : paths.Paths()) arrangement_.AddRing(0, ring);
    return UniteWindings(arrangement_);
}

// The raw curve of what grows lies within it. So where the outline does not lead round all of that, the walk has been misled.
bool Buffers::Work::ReachesAsFarAsCurve(const Shape& outline) const {
    if (curves_.rings.empty()) return true;
    const WKSEnvelope curve = EnvelopeOf(curves_.points);
    const auto reaches = [&](const Shape& some) {
        return Contains(Expanded(EnvelopeOf(some.points), radius_ / 2), curve);
    };
    return reaches(outline) || reaches(AsLines(outline));
}

// Both sides of a line may turn about one of its points, and rings may share some. What is drawn for these coincides, and
// has no plain outline; then it is drawn again with the points a little apart. Large features nearly always have some.
auto Buffers::Work::DrawAndFill(const Feature& feature, const Path* divider, bool shrinks, const Progress& progress,
                                bool mayArrange) -> std::optional<Outline> {
    constexpr int kMostTrials = 4;
    constexpr size_t kManyPoints = 1 << 12;
    size_t points = 0;
    for (const Path& path : feature.paths) points += path.points.size();
    const bool isLarge = points > kManyPoints;
    curves_.mostPoints = frame_.mostNodes;
    curves_.watch = Watch(progress);
    isSketched_ = false;
    moved_ = 0;  // so that a buffer does not depend on those before it
    for (int i = isLarge; i < kMostTrials; ++i) {
        perturbation_ = 0.05 * i * Tolerance();
        Draw(feature, shrinks);
        mostPoints_ = std::max(mostPoints_, curves_.points.size());
        if (sketch_->MissingCount() > 0 || !middles_.empty() || isEntwined_) break;
        std::optional<Shape> outline = walk_.Trace(curves_, wholeArcs_, Clearance(), shrinks, curves_.watch);
        if (outline && !shrinks && !divider && !ReachesAsFarAsCurve(*outline)) break;  // an arrangement decides
        // Few lines in the place of arcs that bend inwards may lead round the hole of another shell.
        const bool mayBendInwards = shrinks || !sourceCircles_.empty();
        if (outline && (wantsLines_ || !walk_.IsClear() || (mayBendInwards && HasHolesInSeveralShells(*outline)))) {
            outline = AsLines(*outline);
        }
        if (outline && !PutHolesBehindShells(*outline)) break;
        const bool isTraced = outline && walk_.IsClear();
        if (isTraced) return Outline{std::move(*outline), true};
        if (outline && !divider) return Outline{Clean(*outline, progress), false};
        if (!walk_.HaveCoincided()) break;
    }
    if (!mayArrange) return std::nullopt;
    constexpr size_t kFewPoints = 256;
    if (style_.arcs && points <= kFewPoints) RefineSteps();
    perturbation_ = 0;
    isSketched_ = true;
    Draw(feature, shrinks);
    Path asDrawn;  // with the lines that follow its arcs
    if (divider) {
        if (style_.side == Side::Right) std::ranges::reverse(line_.points);
        asDrawn.points = line_.points;
        divider = &asDrawn;
    }
    const double filled = middles_.empty() ? 1 : 0.2;
    Shape shape = FillAndComplete(divider, shrinks, Share(progress, 0, filled));
    if (!middles_.empty()) shape = AddMiddles(shape, Share(progress, filled, 1));
    return Outline{std::move(shape), false};
}

// The outlines of an area and of its buffer are a distance apart. So the band between them has the rings of the larger one,
// and those of the other turned round. One that is hardly wider than the tolerance has no room for arcs.
auto Buffers::Work::BandBetween(Outline buffer, const Feature& area, bool shrinks, const Progress& progress)
    -> Outline {
    const auto firstCircle = static_cast<int32_t>(curves_.circles.size());
    curves_.circles.insert(curves_.circles.end(), sourceCircles_.begin(), sourceCircles_.end());
    Shape given;
    for (const Path& ring : area.paths) {
        const auto first = static_cast<uint32_t>(given.points.size());
        given.points.insert(given.points.end(), ring.points.begin(), ring.points.end());
        given.parts.push_back({first, static_cast<uint32_t>(ring.points.size()), 1, false});
        for (const CurveRun& run : ring.curves) {
            if (IsArc(run)) given.curves.push_back({first + run.first, run.count, firstCircle + run.curve, 0, 1});
        }
    }
    // The area's own arcs are drawn with few lines, which only do while whole arcs are followed.
    bool isGivenAsLines = false;
    const auto takeAsLines = [&] {
        if (std::exchange(buffer.isTraced, false) && !wantsLines_) buffer.shape = AsLines(buffer.shape);
        if (!std::exchange(isGivenAsLines, true)) given = AsLines(given);
    };
    // Arcs that an arrangement has been through may not be simple any more.
    if (isArranged_ || wantsLines_ || !buffer.isTraced) takeAsLines();
    const double width = radius_ / Tolerance();
    if (width > (buffer.isTraced ? 4 : 8)) {
        Shape band = shrinks ? given : buffer.shape, rest = shrinks ? buffer.shape : given;
        TurnRingsRound(rest);
        const auto first = static_cast<uint32_t>(band.points.size());
        band.points.insert(band.points.end(), rest.points.begin(), rest.points.end());
        for (Part& part : rest.parts) part.first += first;
        for (CurvePiece& piece : rest.curves) piece.first += first;
        band.parts.insert(band.parts.end(), rest.parts.begin(), rest.parts.end());
        band.curves.insert(band.curves.end(), rest.curves.begin(), rest.curves.end());
        if (PutHolesBehindShells(band)) return {std::move(band), buffer.isTraced};
    }
    takeAsLines();
    const ShapePaths before(given), after(buffer.shape);
    const Feature changed = after.AsArea(), unchanged = before.AsArea();
    Shape band =
        Overlay(frame_, Operation::SymmetricDifference, {&changed, 1}, {&unchanged, 1}, Kind::Area, progress).areas;
    if (width <= 4) band.curves.clear();
    return {std::move(band), false};
}

bool Buffers::Work::FitsGrid(const Feature& feature, double distance) const {
    Box box = Box::Empty();
    for (const Path& path : feature.paths) box.Add(Box::Round(path.points, std::fabs(distance)));
    return std::isfinite(distance) && (box.x1 - box.x0 + box.y1 - box.y0) * frame_.units <= kFarthest;
}

// Flat ends, and corners that are not round, tell where one line ends and another begins.
Feature Buffers::Work::JoinLines(const Feature& feature) {
    const bool isRound = style_.ends == BufferStyle::End::Round && style_.joins == BufferStyle::Join::Round;
    return feature.kind == Kind::Lines && isRound && !IsOneSided(feature) ? joined_.Join(feature) : feature;
}

// A feature that is buffered on one side has one line at most.
std::optional<BufferShape> Buffers::Work::Make(const Feature& feature, double distance, const Progress& progress,
                                               bool mayArrange) {
    const auto isFinite = [](const Path& path) { return std::ranges::all_of(path.points, IsFinite); };
    if (!std::ranges::all_of(feature.paths, isFinite) || !FitsGrid(feature, distance)) throw kOutOfBounds;
    const bool isArea = feature.kind == Kind::Area;
    if (distance < 0 && !isArea) throw kNegativeDistance;
    const bool shrinks = distance < 0, isBand = isArea && style_.outsideOnly;
    if (distance == 0) {
        Shape shape;
        if (isArea && !isBand) shape = topology::Unite(frame_, {&feature, 1}, progress);
        shape.curves.clear();  // these have the caller's numbers
        return BufferShape{std::move(shape), {}};
    }

    SetRadius(std::fabs(distance));
    const double tidied = isArea ? 0.6 : 0;  // of the work, unless the area is known to be simple
    const Feature input = isArea ? Tidy(feature, !shrinks, Share(progress, 0, tidied)) : JoinLines(feature);
    const Path* const divider = IsOneSided(feature) && !feature.paths.empty() ? &feature.paths[0] : nullptr;
    const double filled = isBand ? 0.7 : 1;
    std::optional<Outline> outline = DrawAndFill(input, divider, shrinks, Share(progress, tidied, filled), mayArrange);
    if (!outline) return std::nullopt;
    if (isBand) outline = BandBetween(std::move(*outline), input, shrinks, Share(progress, filled, 1));
    auto& [shape, isTraced] = *outline;
    if (!style_.arcs) {
        shape.curves.clear();
        return BufferShape{std::move(shape), {}};
    }
    const double leastBend = (isTraced ? 0.1 : 1) * Tolerance();  // only what was traced ends in the very points
    BufferShape buffer = TakeArcs(std::move(shape), curves_.circles, leastBend);
    buffer.isExact = isTraced;
    return buffer;
}

BufferBatch::BufferBatch() { Buffers::Work::StartBatch(); }
BufferBatch::~BufferBatch() { Buffers::Work::EndBatch(); }

Buffers::Buffers(const Frame& frame, const BufferStyle& style, Progress progress, std::span<const Circle> circles)
    : frame_(frame), progress_(std::move(progress)), work_(Work::Take(frame, style, circles)) {}
Buffers::~Buffers() { Work::GiveBack(std::move(work_)); }

BufferShape Buffers::Make(const Feature& feature, double distance) { return Unite({&feature, 1}, {&distance, 1}); }

std::optional<BufferShape> Buffers::Trace(const Feature& feature, double distance) {
    if (work_->IsOneSided(feature) && feature.paths.size() > 1) return std::nullopt;
    work_->ChooseArcs(true);
    return work_->Make(feature, distance, Throttled(progress_), false);
}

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
    work_->ChooseArcs(jobs.size() == 1);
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
