// The union of many areas. Boundaries that two neighbours share vanish before any geometry is done; what
// overlaps is united with its neighbours first, so that lines inside the result are dropped early.

#include "topology/operations/Unite.h"

#include <algorithm>

#include "math/base/Envelopes.h"
#include "topology/arrangement/ArrangementState.h"
#include "topology/base/Box.h"
#include "topology/base/ZOrder.h"
#include "topology/arrangement/Hairlines.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::topology {

namespace {

constexpr size_t kFirstGroup = 32, kLaterGroup = 4;

// The edges of outlines, each in one row.
struct Groups {
    struct Row {
        size_t first, end;
    };

    std::vector<Edge> edges;
    std::vector<Row> rows;  // in any order

    // Of the group that has just been added.
    void End() { rows.push_back({rows.empty() ? 0 : rows.back().end, edges.size()}); }
};

// The edges round all faces that `inside(cover)` accepts, one winding inside and none outside.
template <class Inside>
void Outline(Arrangement::State& state, std::vector<Edge>& edges, Inside&& inside, const Watch& watch) {
    const size_t known = state.store.Size();
    state.Link(edges, watch);
    // Most crossings lie inside. Only those on the outline go back into the store.
    state.store.Shrink(known);
    const auto vertexOf = [&](uint32_t node) {
        const uint32_t vertex = state.net.vertices[node];
        return vertex < known ? vertex : state.store.Add(state.net.points[node]);
    };
    const FaceGraph& graph = state.graph;
    edges.clear();
    for (uint32_t e = 0; e < state.net.edges.size(); ++e) {
        const int right = inside(graph.CoverRightOf(2 * e)[0]), left = inside(graph.CoverRightOf(2 * e + 1)[0]);
        if (right == left) continue;
        Edge edge = state.net.edges[e];
        edge.from = vertexOf(edge.from);
        edge.to = vertexOf(edge.to);
        edge.cover[0] = right - left;
        edge.tested = Tested::No;
        edges.push_back(edge);
    }
}

bool IsCovered(int32_t cover) { return cover > 0; }
bool IsOdd(int32_t cover) { return cover & 1; }

// Adds the edges of one feature after another, and calls `added()` after each. `needsOutline(feature)` says whose
// rings have to be read by the odd rule first.
template <class NeedsOutline, class Added>
void AddFeatures(Arrangement::State& state, std::vector<Edge>& edges, Watch watch, NeedsOutline&& needsOutline,
                 Added&& added) {
    MakeRoom(edges, state.inputs.PointCount());
    std::vector<Edge> own;
    const auto entries = state.inputs.Entries();
    for (size_t i = 0; i < entries.size(); ++i) {
        const Watch step = watch.Step(i, entries.size());
        const uint32_t feature = entries[i].feature;
        state.AddEdges(entries[i], needsOutline(feature) ? own : edges);
        if (i + 1 < entries.size() && entries[i + 1].feature == feature) continue;
        if (needsOutline(feature)) {
            Outline(state, own, IsOdd, step);
            edges.insert(edges.end(), own.begin(), own.end());
            own.clear();
        }
        added();
    }
}

void SortByPosition(const Arrangement::State& state, Groups& groups) {
    std::erase_if(groups.rows, [](const Groups::Row& row) { return row.first == row.end; });
    std::vector<GridPoint> positions;
    for (const Groups::Row& row : groups.rows) positions.push_back(state.store[groups.edges[row.first].from]);
    std::vector<Groups::Row> sorted;
    for (uint32_t i : ZOrderOf(positions)) sorted.push_back(groups.rows[i]);
    groups.rows = std::move(sorted);
}

void UniteNeighbours(Arrangement::State& state, Groups& groups, size_t width, Watch watch) {
    Groups united;
    MakeRoom(united.edges, groups.edges.size());
    std::vector<Edge> own;
    const size_t count = (groups.rows.size() + width - 1) / width;
    for (size_t i = 0; i < count; ++i) {
        own.clear();
        for (size_t k = i * width; k < std::min((i + 1) * width, groups.rows.size()); ++k) {
            const auto [first, end] = groups.rows[k];
            own.insert(own.end(), groups.edges.begin() + first, groups.edges.begin() + end);
        }
        Outline(state, own, IsCovered, watch.Step(i, count));
        // What has been cut together need not be tested against itself again.
        for (Edge& edge : own) edge.cohort = static_cast<uint16_t>(i < UINT16_MAX ? i + 1 : 0);
        united.edges.insert(united.edges.end(), own.begin(), own.end());
        united.End();
    }
    groups = std::move(united);
}

// Unites neighbours level by level, the first `width` at a time, for as long as that pays.
Watch UniteByLevels(Arrangement::State& state, Groups& groups, size_t width, Watch watch) {
    if (groups.rows.size() <= kLaterGroup) return watch;
    SortByPosition(state, groups);
    for (; groups.rows.size() > kLaterGroup; width = kLaterGroup) {
        const size_t before = groups.edges.size();
        UniteNeighbours(state, groups, width, watch.Part(0, 0.5));
        watch = watch.Part(0.5, 1);
        const bool hardlyOverlap = groups.edges.size() > before / 4 * 3;
        if (hardlyOverlap) break;
    }
    return watch;
}

// One for each feature, as its rings are.
Groups GroupsOf(Arrangement::State& state, const Watch& watch) {
    state.Store(watch);
    Groups groups;
    AddFeatures(
        state, groups.edges, {}, [](uint32_t) { return false; }, [&] { groups.End(); });
    return groups;
}

// Whether areas lie deep on each other somewhere. Cut all at once, n of them have up to n * n crossings, and by levels only those
// of their outlines. Side by side, the boxes that have their middles in one cell fill it only a few times, if it is as large as
// the largest box.
bool AreHeaped(std::span<const Feature> first, std::span<const Feature> second) {
    constexpr double kMostLayers = 20;  // far more than neighbours have, and few enough to be cut at once
    std::vector<WKSEnvelope> boxes;
    double width = 0, height = 0;
    for (const std::span<const Feature> areas : {first, second}) {
        for (const Feature& area : areas) {
            WKSEnvelope box = kEmptyEnvelope;
            for (const Path& ring : area.paths) box = Union(box, EnvelopeOf(ring.points));
            if (IsEmpty(box)) continue;
            width = std::max(width, Width(box));
            height = std::max(height, Height(box));
            boxes.push_back(box);
        }
    }
    const auto cellOf = [&](const WKSEnvelope& box) {
        const WKSPoint middle = Center(box);
        return WKSPoint{std::floor(middle.x / width), std::floor(middle.y / height)};
    };
    std::ranges::sort(boxes, LexicographicLess, cellOf);
    double sum = 0;  // of the boxes in one cell
    for (size_t i = 0; i < boxes.size(); ++i) {
        if (i > 0 && cellOf(boxes[i]) != cellOf(boxes[i - 1])) sum = 0;
        sum += Area(boxes[i]);
        if (sum > kMostLayers * width * height) return true;
    }
    return false;
}

size_t CountDistinct(std::vector<uint64_t>& sides) {
    std::ranges::sort(sides);
    const auto doubled = std::ranges::unique(sides);
    sides.erase(doubled.begin(), doubled.end());
    return sides.size();
}

// Whether neighbours run against each other along most of the sides. However deep the areas lie on each other, these are
// hardly cut. The same area twice is none of its neighbours.
bool ShareSides(const Inputs& inputs) {
    std::vector<uint64_t> sides;
    for (const Inputs::Entry& ring : inputs.Entries()) {
        for (uint32_t i = 0; i < ring.Size(); ++i) {
            const uint64_t from = inputs.VertexOf(ring.first + i),
                           to = inputs.VertexOf(ring.first + (i + 1) % ring.Size());
            if (from != to) sides.push_back(from << 32 | to);
        }
    }
    const size_t inBothDirections = CountDistinct(sides);
    for (uint64_t& side : sides) side = std::min(side, side << 32 | side >> 32);
    return 5 * CountDistinct(sides) < 3 * inBothDirections;
}

enum class Rings { OfAreas, Raw };

Shape Finish(Arrangement& arrangement, Groups& groups, Rings rings, Watch watch) {
    Arrangement::State& state = arrangement.Inner();
    if (groups.edges.size() > Net::kLarge) {
        Release(groups.rows);
        Release(state.net.edges);
        state.graph = {};
    }
    state.Link(groups.edges, watch);
    std::vector<uint32_t> covered(state.graph.Faces());
    for (uint32_t face = 0; face < covered.size(); ++face) covered[face] = IsCovered(state.graph.CoverOf(face)[0]);
    if (rings == Rings::OfAreas) MarkFalseHairlines(state, covered, watch);
    state.ReleaseStore();
    state.inputs.GatherValues();
    return arrangement.TakeFaces(covered);
}

}  // namespace

Shape Unite(const Frame& frame, std::span<const Feature> areas, const Progress& progress) {
    return UniteBoth(frame, areas, {}, progress);
}

Shape UniteBoth(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second,
                const Progress& progress) {
    const auto areaOf = [&](uint32_t f) { return f < first.size() ? first[f] : second[f - first.size()]; };
    const size_t areas = first.size() + second.size();
    Arrangement arrangement(frame);
    Arrangement::State& state = arrangement.Inner();
    state.inputs.Reserve(areas);
    for (uint32_t f = 0; f < areas; ++f) {
        if (areaOf(f).kind != Kind::Area) throw kWrongKind;
        arrangement.Add(0, areaOf(f), f);
    }
    const Watch watch(progress);
    state.Store(watch);
    const auto isUntidy = [&](uint32_t feature) { return !areaOf(feature).simple; };
    const Watch adding = watch.Part(0, 0.2), uniting = watch.Part(0.2, 1);
    Groups groups;
    if (state.IsCoverage() && (!AreHeaped(first, second) || ShareSides(state.inputs))) {
        AddFeatures(state, groups.edges, adding, isUntidy, [&] { state.MergeEarly(groups.edges); });
        return Finish(arrangement, groups, Rings::OfAreas, uniting);
    }
    AddFeatures(state, groups.edges, adding, isUntidy, [&] { groups.End(); });
    return Finish(arrangement, groups, Rings::OfAreas, UniteByLevels(state, groups, kFirstGroup, uniting));
}

Shape UniteWindings(Arrangement& arrangement) {
    Arrangement::State& state = arrangement.Inner();
    const Watch watch(state.progress);
    Groups groups = GroupsOf(state, watch);
    return Finish(arrangement, groups, Rings::Raw, UniteByLevels(state, groups, kLaterGroup, watch));
}

Shape UniteRow(Arrangement& arrangement) {
    Arrangement::State& state = arrangement.Inner();
    Watch watch(state.progress);
    Groups groups = GroupsOf(state, watch);
    for (; groups.rows.size() > kLaterGroup; watch = watch.Part(0.5, 1)) {
        UniteNeighbours(state, groups, kLaterGroup, watch.Part(0, 0.5));
    }
    return Finish(arrangement, groups, Rings::Raw, watch);
}

}  // namespace ZEPH::topology
