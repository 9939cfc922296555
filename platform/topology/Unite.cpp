// The union of many areas. Borders that two neighbours share vanish before any geometry is done; what
// overlaps is united with its neighbours first, so that lines inside the result are dropped early.

#include "platform/topology/Unite.h"

#include <algorithm>

#include "platform/topology/ArrangementState.h"
#include "platform/topology/Overlay.h"

namespace ZEPH::topology {

namespace {

constexpr size_t kFirstGroup = 32, kLaterGroup = 4;

// Outlines one after another. The edges of one have a single winding inside and none outside.
struct Groups {
    std::vector<Edge> edges;
    std::vector<size_t> starts{0};

    std::span<const Edge> operator[](size_t i) const { return std::span(edges).subspan(starts[i], starts[i + 1] - starts[i]); }
    size_t Count() const { return starts.size() - 1; }
    void End() { starts.push_back(edges.size()); }      // of the group that has just been added
};

// The edges round all faces that `inside(cover)` accepts, one winding inside and none outside.
template <class Inside>
void Outline(Arrangement::State& state, std::vector<Edge>& edges, Inside&& inside) {
    state.Link(edges, {});
    const FaceGraph& graph = state.graph;
    edges.clear();
    for (uint32_t e = 0; e < state.net.edges.size(); ++e) {
        const int right = inside(graph.CoverOf(graph.FaceOf(2 * e))[0]), left = inside(graph.CoverOf(graph.FaceOf(2 * e + 1))[0]);
        if (right == left) continue;
        Edge edge = state.net.edges[e];
        edge.from = state.net.vertices[edge.from];
        edge.to = state.net.vertices[edge.to];
        edge.cover[0] = right - left;
        edge.tested = Tested::No;
        edges.push_back(edge);
    }
}

bool IsCovered(int32_t cover) { return cover > 0; }
bool IsOdd(int32_t cover) { return cover & 1; }

// A number that keeps near places near each other.
uint64_t MortonOf(GridPoint p, GridPoint low, GridPoint high) {
    auto spread = [](double share) {
        auto bits = static_cast<uint64_t>(share * 0xFFFFFFFF);
        bits = (bits | bits << 16) & 0x0000FFFF0000FFFF;
        bits = (bits | bits << 8) & 0x00FF00FF00FF00FF;
        bits = (bits | bits << 4) & 0x0F0F0F0F0F0F0F0F;
        bits = (bits | bits << 2) & 0x3333333333333333;
        return (bits | bits << 1) & 0x5555555555555555;
    };
    return spread((p.x - low.x) / (high.x - low.x + 1)) | spread((p.y - low.y) / (high.y - low.y + 1)) << 1;
}

// Adds the edges of one feature after another, and calls `added()` after each. `needsOutline(feature)` says whose
// rings have to be read by the odd rule first.
template <class NeedsOutline, class Added>
void AddFeatures(Arrangement::State& state, std::vector<Edge>& edges, NeedsOutline&& needsOutline, Added&& added) {
    edges.reserve(state.inputs.PointCount());
    std::vector<Edge> own;
    const auto entries = state.inputs.Entries();
    for (size_t i = 0; i < entries.size(); ++i) {
        const uint32_t feature = entries[i].feature;
        state.AddEdges(entries[i], needsOutline(feature) ? own : edges);
        if (i + 1 < entries.size() && entries[i + 1].feature == feature) continue;
        if (needsOutline(feature)) {
            Outline(state, own, IsOdd);
            edges.insert(edges.end(), own.begin(), own.end());
            own.clear();
        }
        added();
    }
}

void SortByPlace(const Arrangement::State& state, Groups& groups) {
    GridPoint low{}, high{};
    std::vector<GridPoint> places(groups.Count());
    for (size_t i = 0; i < places.size(); ++i) {
        if (groups[i].empty()) continue;
        const GridPoint p = places[i] = state.store[groups[i][0].from];
        low = {std::min(low.x, p.x), std::min(low.y, p.y)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    }
    std::vector<std::pair<uint64_t, size_t>> order(places.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = {MortonOf(places[i], low, high), i};
    std::sort(order.begin(), order.end());
    Groups sorted;
    sorted.edges.reserve(groups.edges.size());
    for (const auto& [place, i] : order) {
        sorted.edges.insert(sorted.edges.end(), groups[i].begin(), groups[i].end());
        sorted.End();
    }
    groups = std::move(sorted);
}

void UniteNeighbours(Arrangement::State& state, Groups& groups, size_t width, Watch watch) {
    Groups united;
    std::vector<Edge> own;
    const size_t count = groups.Count(), step = count / 64 / width * width + width;
    for (size_t i = 0; i < count; i += width) {
        if (i % step == 0) watch.At(static_cast<double>(i) / count);
        const size_t end = std::min(i + width, count);
        own.assign(groups.edges.begin() + groups.starts[i], groups.edges.begin() + groups.starts[end]);
        Outline(state, own, IsCovered);
        // What has been cut together need not be tested against itself again.
        const size_t cohort = united.Count() + 1;
        for (Edge& edge : own) edge.cohort = static_cast<uint16_t>(cohort <= 0xFFFF ? cohort : 0);
        united.edges.insert(united.edges.end(), own.begin(), own.end());
        united.End();
    }
    groups = std::move(united);
}

// Unites neighbours level by level, the first `width` at a time, for as long as that pays.
Watch UniteByLevels(Arrangement::State& state, Groups& groups, size_t width, Watch watch) {
    if (groups.Count() <= kLaterGroup) return watch;
    SortByPlace(state, groups);
    for (; groups.Count() > kLaterGroup; width = kLaterGroup) {
        const size_t before = groups.edges.size();
        UniteNeighbours(state, groups, width, watch.Part(0, 0.5));
        watch = watch.Part(0.5, 1);
        const bool hardlyOverlap = groups.edges.size() > before / 4 * 3;
        if (hardlyOverlap) break;
    }
    return watch;
}

Shape Finish(Arrangement& arrangement, Groups& groups, Watch watch) {
    arrangement.Inner().Link(groups.edges, watch);
    return arrangement.Faces([](const FaceView& face) { return IsCovered(face.cover[0]); });
}

}  // namespace

Shape Unite(const Frame& frame, std::span<const Feature> areas, const Progress& progress) {
    Arrangement arrangement(frame);
    Arrangement::State& state = arrangement.Inner();
    state.inputs.Reserve(areas.size());
    for (uint32_t f = 0; f < areas.size(); ++f) {
        if (areas[f].kind != Kind::Area) throw kWrongKind;
        arrangement.Add(0, areas[f], f);
    }
    state.Store();
    const auto isUntidy = [&](uint32_t feature) { return !areas[feature].simple; };
    Groups groups;
    if (state.IsCoverage()) {
        AddFeatures(state, groups.edges, isUntidy, [&] { state.MergeEarly(groups.edges); });
        return Finish(arrangement, groups, Watch(progress));
    }
    AddFeatures(state, groups.edges, isUntidy, [&] { groups.End(); });
    return Finish(arrangement, groups, UniteByLevels(state, groups, kFirstGroup, Watch(progress)));
}

Shape UniteWindings(Arrangement& arrangement) {
    Arrangement::State& state = arrangement.Inner();
    state.Store();
    Groups groups;
    AddFeatures(state, groups.edges, [](uint32_t) { return false; }, [&] { groups.End(); });
    return Finish(arrangement, groups, UniteByLevels(state, groups, kLaterGroup, Watch(state.progress)));
}

}  // namespace ZEPH::topology
