// Lines and areas that meet exactly where they come within the tolerance of each other.

#include <algorithm>

#include "platform/topology/ArrangementState.h"
#include "platform/topology/Overlay.h"
#include "platform/topology/RingTracer.h"

namespace ZEPH::topology {

namespace {

// The sides that each input line has become.
class LineSides {
public:
    // Sorts the sides by line in two rounds, counting first and then filling. An edge that several
    // lines share goes to each of them, as side 2e, or as 2e + 1 where the line runs against it.
    explicit LineSides(const Arrangement::State& state) : starts_(state.inputs.PointCount() + 2, 0) {
        const auto& edges = state.net.edges;
        auto forEach = [&](auto&& visit) {
            for (uint32_t e = 0; e < edges.size(); ++e) {
                state.lists.ForEach(edges[e].source, [&](uint32_t line, bool reversed) { visit(line, 2 * e + reversed); });
            }
        };
        forEach([&](uint32_t line, uint32_t) { ++starts_[line + 2]; });
        for (size_t i = 2; i < starts_.size(); ++i) starts_[i] += starts_[i - 1];
        sides_.resize(starts_.back());
        forEach([&](uint32_t line, uint32_t side) { sides_[starts_[line + 1]++] = side; });

        // In the order of the line: each begins where the one before ends.
        for (const Inputs::Entry& entry : state.inputs.Entries()) {
            for (uint32_t line = entry.first; line < entry.first + entry.Size(); ++line) {
                // Starts at the vertex of the line's first point, and at each step swaps the side
                // that leaves the current vertex to the front of the rest. Vertices of the store
                // are compared, not nodes, since that is how the input knows its points.
                uint32_t vertex = state.inputs.VertexOf(line);
                const std::span<uint32_t> sides(sides_.data() + starts_[line], sides_.data() + starts_[line + 1]);
                for (size_t i = 0; i + 1 < sides.size(); ++i) {
                    const auto next = std::find_if(sides.begin() + i, sides.end(), [&](uint32_t side) { return state.net.vertices[state.graph.Origin(side)] == vertex; });
                    if (next == sides.end()) break;
                    std::swap(sides[i], *next);
                    vertex = state.net.vertices[state.graph.Target(sides[i])];
                }
            }
        }
    }

    std::span<const uint32_t> operator[](uint32_t line) const { return {sides_.data() + starts_[line], sides_.data() + starts_[line + 1]}; }

private:
    std::vector<uint32_t> starts_, sides_;
};

// A feature has changed when one of its lines has been cut or one of its points has moved. The
// given point is put on the grid before it is compared, so rounding to the grid alone is no
// change.
bool HasChanged(const Arrangement::State& state, const LineSides& lines, const Inputs::Entry& entry) {
    const Grid& grid = state.inputs.GridOfJob();
    for (uint32_t i = 0; i < entry.Size(); ++i) {
        const uint32_t point = entry.first + i;
        if (lines[point].size() > 1 || state.store[state.inputs.VertexOf(point)] != grid.ToGrid(entry.path.points[i])) return true;
    }
    return false;
}

}  // namespace

// Returns only the features that came out different; whoever calls has to keep the others as they
// were. Features of points are refused with kWrongKind.
std::vector<ChangedFeature> Integrate(const Frame& frame, std::span<const Feature> features, const Progress& progress) {
    Arrangement arrangement(frame, Sources::All, progress);
    for (uint32_t f = 0; f < features.size(); ++f) {
        if (features[f].kind == Kind::Points) throw kWrongKind;
        for (const Path& path : features[f].paths) features[f].kind == Kind::Area ? arrangement.AddRing(0, path, f) : arrangement.AddLine(0, path, f);
    }
    arrangement.Build();
    const Arrangement::State& state = arrangement.Inner();
    const LineSides lines(state);

    std::vector<ChangedFeature> changed;
    VertexStore store = state.store;        // for areas alone: nothing new comes into it
    // Used again for each area, since Load clears what the one before has left.
    Net own(store);
    FaceGraph ownGraph;
    const std::span<const Inputs::Entry> entries = state.inputs.Entries();
    for (size_t first = 0, end = 0; first < entries.size(); first = end) {
        const uint32_t feature = entries[first].feature;
        bool differs = false;
        // Paths were added feature by feature, so the entries of a feature are one run, and `end`
        // stops at the next feature. All of them are looked at even after a difference, because
        // `end` has to get past them.
        for (end = first; end < entries.size() && entries[end].feature == feature; ++end) differs |= HasChanged(state, lines, entries[end]);
        if (!differs) continue;

        const bool isArea = features[feature].kind == Kind::Area;
        // Lines are built from the common net. An area gets a net with nothing in it but its own
        // rings, so that its faces do not depend on other features.
        ShapeBuilder builder(state.inputs, isArea ? own : state.net, isArea ? ownGraph : state.graph, state.lists);
        builder.Prefer(entries[first].first, entries[end - 1].first + entries[end - 1].Size());
        std::vector<uint32_t> sides;
        std::vector<Edge> edges;
        for (size_t i = first; i < end; ++i) {
            sides.clear();
            for (uint32_t line = entries[i].first; line < entries[i].first + entries[i].Size(); ++line) {
                sides.insert(sides.end(), lines[line].begin(), lines[line].end());
                if (!isArea) continue;
                for (uint32_t side : lines[line]) {
                    // Each run along a side counts 1 in its direction. A stretch run there and
                    // back sums to 0 in the net, and one run twice the same way to 2; both leave
                    // the odd rule unchanged across it.
                    edges.push_back({state.net.vertices[state.graph.Origin(side)], state.net.vertices[state.graph.Target(side)], {1, 0}, line, 0, 0});
                }
            }
            if (!isArea && !sides.empty()) builder.AddLine(sides, 1);
        }
        if (isArea) {
            // A ring that now touches or doubles itself is put in order.
            own.Load(edges);
            ownGraph.Build(own.points, own.edges);
            std::vector<uint32_t> inside(ownGraph.Faces());
            // The odd rule. The lowest bit is right for negative covers too, as -1 & 1 is 1, so it
            // does not matter which way a ring runs.
            for (uint32_t f = 0; f < inside.size(); ++f) inside[f] = ownGraph.CoverOf(f)[0] & 1;
            TraceRings(ownGraph, inside, builder);
        }
        // A changed feature is reported even when all its lines have collapsed.
        changed.push_back({feature, builder.Take()});
    }
    return changed;
}

}  // namespace ZEPH::topology
