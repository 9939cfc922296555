/*
 * Puts two collections of features into one arrangement and tells which faces, edges and nodes
 * belong to each. `Load` numbers the features through both, builds the arrangement and fills
 * `faces_`: from the parity of cover counts where the arrangement has one source, else by a walk
 * over the areas that cover each face. `ContactOn` and `LoneNodes` read the state that `Load`
 * leaves, so it has to run first.
 */
#include "topology/operations/Collections.h"

#include <algorithm>

#include "topology/operations/CoverWalk.h"

namespace ZEPH::topology {

// One feature with both long and short paths becomes two here, so positions in `All()` need not
// match those in `given`.
DividedFeatures::DividedFeatures(const Frame& frame, std::span<const Feature> given) {
    const double tolerance = Grid(frame).Tolerance() / frame.units;
    // Distances are taken from the first point alone. A path without points is no point and stays
    // with the longer ones.
    const auto isPoint = [&](const Path& path) {
        const auto isNear = [&](WKSPoint p) { return Distance(p, path.points[0]) <= tolerance; };
        return !path.points.empty() && std::ranges::all_of(path.points, isNear);
    };
    for (const Feature& feature : given) {
        if (feature.kind == Kind::Points || std::ranges::none_of(feature.paths, isPoint)) {
            features_.push_back(feature);
            continue;
        }
        // The first reference outlives the second `emplace_back`, as a deque does not move its
        // elements when it grows at the end.
        std::vector<Path>&longer = paths_.emplace_back(), &points = paths_.emplace_back();
        for (const Path& path : feature.paths) (isPoint(path) ? points : longer).push_back(path);
        if (!longer.empty()) features_.push_back({feature.kind, longer, feature.simple});
        features_.push_back({Kind::Points, points});
    }
}

Box ExtentOf(std::span<const Feature> features) {
    Box extent = Box::Empty();
    for (const Feature& feature : features) {
        for (const Path& path : feature.paths) extent.Add(Box::Round(path.points, 0));
    }
    return extent;
}

Collections::Windows Collections::WindowsFor(Operation operation, std::span<const Feature> first,
                                             std::span<const Feature> second) {
    if (operation != Operation::Intersection && operation != Operation::Difference) return {};
    const Box a = ExtentOf(first), b = ExtentOf(second);
    if (!std::isfinite(a.x0 + a.y0 + a.x1 + a.y1 + b.x0 + b.y0 + b.x1 + b.y1)) return {};  // empty, or unusable
    // All of the first operand can be in a difference, but the second takes away only within the
    // extent of the first. With x from 0 to 10 and from 5 to 30, the second gets 0 to 10; an
    // intersection gives both 5 to 10.
    if (operation == Operation::Difference) return {std::nullopt, WKSEnvelope{a.x0, a.y0, a.x1, a.y1}};
    const WKSEnvelope common{std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)};
    return {common, common};
}

static bool HasManyAreas(std::span<const Feature> features) {
    return std::ranges::count(features, Kind::Area, &Feature::kind) > 1;
}

void Collections::Load(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second,
                       const Windows& windows, const Watch& watch) {
    // Two areas of one collection over the same face would count 2, which parity reads as outside.
    // So more than one area in either needs all sources.
    arrangement_.Reset(frame, HasManyAreas(first) || HasManyAreas(second) ? Sources::All : least_);
    size_t paths = 0;
    for (const auto& features : {first, second}) {
        for (const Feature& feature : features) paths += feature.paths.size();
    }
    arrangement_.Inner().inputs.Reserve(paths);
    uint32_t number = 0;
    for (int operand : {0, 1}) {
        for (const Feature& feature : operand ? second : first) arrangement_.Add(operand, feature, number++);
        if (windows[operand]) arrangement_.Inner().inputs.Narrow(operand, *windows[operand]);
    }
    arrangement_.Inner().Build(watch);
    const FaceGraph& graph = State().graph;
    faces_.assign(graph.Faces(), {false, false});
    if (State().sources == Sources::One) {
        for (uint32_t f = 0; f < faces_.size(); ++f) {
            faces_[f] = {(graph.CoverOf(f)[0] & 1) != 0, (graph.CoverOf(f)[1] & 1) != 0};
        }
        return;
    }
    survivors_.assign(number, false);
    WalkCovers(State(), number, watch, [&](uint32_t face, std::span<const uint32_t> covering, auto /*sides*/) {
        for (uint32_t area : covering) {
            // Numbers run on from the first collection: if that has three features, area 2 sets
            // index 0 and area 3 index 1.
            faces_[face][area >= first.size()] = true;
            survivors_[area] = true;
        }
    });
    // Lines cover no face, so the walk can't find them. One path that keeps more than a single
    // vertex is enough for its feature.
    for (const Inputs::Entry& entry : State().inputs.Entries()) {
        if (entry.kind == PathKind::Line && !State().inputs.IsOneVertex(entry)) survivors_[entry.feature] = true;
    }
}

std::optional<ShortContact> Collections::ContactOn(uint32_t edge) const {
    const auto linesOn = [&](uint32_t e) {
        const uint8_t marks = State().net.edges[e].marks;
        return Inside{(marks & kLine0) != 0, (marks & kLine1) != 0};
    };
    if (linesOn(edge) != Inside{true, true}) return std::nullopt;
    const auto ownerOf = [&](uint32_t line) { return OwnerOf(line); };
    return ShortContactSearch(State(), linesOn, ownerOf).Find(edge);
}

std::vector<Collections::Lone> Collections::LoneNodes() const {
    std::vector<uint32_t> nodes;
    for (uint32_t n = 0; n < State().nodeMarks.size(); ++n) {
        if (State().nodeMarks[n] && State().graph.Star(n).empty()) nodes.push_back(n);
    }
    // Faces come back in the order of `nodes`, which the loop below relies on to pair them.
    const std::vector<uint32_t> faces = State().graph.FacesRound(nodes);
    std::vector<Lone> lone(nodes.size());
    for (size_t i = 0; i < nodes.size(); ++i) lone[i] = {nodes[i], faces[i]};
    return lone;
}

}  // namespace ZEPH::topology
