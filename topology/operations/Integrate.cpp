// Lines and areas that meet exactly where they come within the tolerance of each other.

#include <algorithm>

#include "topology/arrangement/ArrangementState.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::topology {

namespace {

using Entries = std::span<const Inputs::Entry>;

// The sides that each input line has become, in its order: each begins where the one before ends.
Buckets SidesByLine(const Arrangement::State& state, const Watch& watch) {
    Buckets lines;
    lines.Fill(state.inputs.PointCount(), [&](auto put) {
        for (uint32_t e = 0; e < state.net.edges.size(); ++e) {
            state.lists.ForEach(state.net.edges[e].source, [&](uint32_t line, bool reversed) {
                // Side 2 * e runs along the edge as it is stored and 2 * e + 1 against it, so each
                // side points the way its input line goes.
                put(line, 2 * e + reversed);
                watch.Spend(1);
            });
        }
    });
    // Net nodes have numbers of their own. Both ends are compared as vertices of the store, since
    // that is what VertexOf gives for the start of an input line.
    const auto startOf = [&](uint32_t side) { return state.net.vertices[state.graph.Origin(side)]; };
    for (uint32_t line = 0; line < state.inputs.PointCount(); ++line) {
        const std::span<uint32_t> sides = lines[line];
        watch.Spend(sides.size());
        uint32_t vertex = state.inputs.VertexOf(line);
        // Sorted by how far they have come, the one that is sought is nearly always the next.
        const GridPoint start = state.store[vertex];
        const auto wayTo = [&](uint32_t side) { return SquaredDistance(start, state.store[startOf(side)]); };
        std::ranges::sort(sides, {}, wayTo);
        for (size_t i = 0; i + 1 < sides.size(); ++i) {
            // Distance alone is no proof of order, because a line that was bent onto its
            // neighbours may turn back a little. The chain decides: the side that begins at
            // `vertex` is swapped into place i, and its far end is the next to look for. The
            // search covers all that remain, so it does not matter that a swap disturbs their
            // order.
            const auto next = std::ranges::find(sides.subspan(i), vertex, startOf);
            if (next == sides.end()) break;
            std::swap(sides[i], *next);
            vertex = startOf(sides[i] ^ 1);
        }
    }
    return lines;
}

// A path has changed when one of its lines was split or one of its points has moved. A line from
// (-5, 5) to (5, 5) that is crossed at (0, 5) has two sides, which is enough. Sharing an edge with
// another feature is not.
bool HasChanged(const Arrangement::State& state, const Buckets& lines, const Inputs::Entry& entry) {
    for (uint32_t point = entry.first; point < entry.End(); ++point) {
        if (lines[point].size() > 1 || state.inputs.HasMoved(point)) return true;
    }
    return false;
}

// Each part is labelled with the number of its path.
Shape LinesOf(const Arrangement::State& state, const Buckets& lines, Entries paths) {
    ShapeBuilder builder(state.inputs, state.net, state.graph, state.lists);
    builder.Prefer(paths.front().first, paths.back().End());
    std::vector<uint32_t> sides, linesOfSides;
    for (uint32_t number = 0; const Inputs::Entry& path : paths) {
        sides.clear();
        linesOfSides.clear();
        for (uint32_t line = path.first; line < path.End(); ++line) {
            sides.insert(sides.end(), lines[line].begin(), lines[line].end());
            linesOfSides.resize(sides.size(), line);
        }
        // A path with no sides left adds no part but still uses up its number, so the labels of
        // later ones stay right.
        if (!sides.empty()) builder.AddLine(sides, number, linesOfSides);
        ++number;
    }
    return builder.Take();
}

// Traces one area in a graph of its own, which puts a ring in order that now touches or doubles itself.
class AreaTracer {
public:
    explicit AreaTracer(Arrangement::State& state) : state_(state), net_(state.inputs, state.store) {}

    Shape operator()(const Buckets& lines, Entries rings) {
        std::vector<Edge> edges;
        for (uint32_t line = rings.front().first; line < rings.back().End(); ++line) {
            for (uint32_t side : lines[line]) {
                const Edge& edge = state_.net.edges[side >> 1];
                // Edges go into the second net by their vertices in the common store, not by node
                // numbers of the first net, which mean nothing there.
                const uint32_t from = state_.net.vertices[edge.from], to = state_.net.vertices[edge.to];
                edges.push_back({from, to, {side & 1 ? -1 : 1, 0}, edge.source, 0});
            }
        }
        net_.Load(edges);
        graph_.Build(net_.points, net_.edges);
        std::vector<uint32_t> inside(graph_.Faces());
        // The odd rule: a hole within a ring has cover 2 or 0, depending on which way it turns,
        // and both are even. A cover of -1 is odd as well, so the direction of the input rings
        // does not matter.
        for (uint32_t face = 0; face < inside.size(); ++face) inside[face] = graph_.CoverOf(face)[0] & 1;
        ShapeBuilder builder(state_.inputs, net_, graph_, state_.lists);
        builder.Prefer(rings.front().first, rings.back().End());
        tracer_.Trace(graph_, inside, builder);
        return builder.Take();
    }

private:
    const Arrangement::State& state_;
    Net net_;
    FaceGraph graph_;
    RingTracer tracer_;
};

}  // namespace

void Integrate(const Frame& frame, std::span<const Feature> features, const TakeChanged& take,
               const Progress& progress) {
    Arrangement arrangement(frame, Sources::All);
    size_t paths = 0;
    for (const Feature& feature : features) paths += feature.paths.size();
    arrangement.Inner().inputs.Reserve(paths);
    for (uint32_t f = 0; f < features.size(); ++f) {
        if (features[f].kind == Kind::Points) throw kWrongKind;
        arrangement.Add(0, features[f], f);
    }
    Arrangement::State& state = arrangement.Inner();
    const Watch watch(progress), tracing = watch.Part(0.7, 1);
    // Building takes the first 70 % of the progress, tracing the rest.
    state.Build(watch.Part(0, 0.7));
    const Buckets lines = SidesByLine(state, watch);
    const auto hasChanged = [&](const Inputs::Entry& path) { return HasChanged(state, lines, path); };
    AreaTracer areaOf(state);

    Entries rest = state.inputs.Entries();
    for (uint32_t f = 0; f < features.size(); ++f) {
        tracing.Step(f, features.size());
        const Entries own = rest.first(features[f].paths.size());
        // The entries lie in the order in which the features were added, one for each path. This
        // has to move on before a feature is skipped, or all later ones would get the wrong paths.
        rest = rest.subspan(own.size());
        // A feature without paths is skipped here too, and the tracers rely on that: they read the
        // first and the last path unasked.
        if (std::ranges::none_of(own, hasChanged)) continue;
        Shape shape = features[f].kind == Kind::Area ? areaOf(lines, own) : LinesOf(state, lines, own);
        tracing.Spend(shape.points.size());
        take(f, std::move(shape));
    }
}

}  // namespace ZEPH::topology
