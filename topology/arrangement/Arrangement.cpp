/*
 * Collects the paths of two operands and turns them into a planar graph of nodes, edges and faces.
 * The public class only forwards to its State, which holds the inputs, the net of edges and the
 * graph. Paths are added first, then Build stores their points, makes loose edges, settles them in
 * the net and builds the graph, repeating the last steps where slivers are found. The queries at
 * the end read what the latest Build left, with edge numbers shared by net and graph.
 */
#include "topology/arrangement/Arrangement.h"

#include <algorithm>

#include "topology/arrangement/ArrangementState.h"
#include "topology/arrangement/Hairlines.h"

namespace ZEPH::topology {

Arrangement::Arrangement(const Frame& frame, Sources sources, const Progress& progress)
    : state_(std::make_unique<State>()) {
    Reset(frame, sources, progress);
}

// These are defaulted here because the unique_ptr needs the complete State, which the header only
// declares.
Arrangement::~Arrangement() = default;
Arrangement::Arrangement(Arrangement&&) noexcept = default;
Arrangement& Arrangement::operator=(Arrangement&&) noexcept = default;

// Only the inputs are cleared. Net and graph keep their memory, and their old contents, until the
// next Build.
void Arrangement::Reset(const Frame& frame, Sources sources, const Progress& progress) {
    state_->frame = frame;
    state_->sources = sources;
    state_->progress = progress;
    state_->inputs.Clear();
}

uint32_t Arrangement::AddRing(int operand, const Path& path, uint32_t feature) {
    return state_->inputs.Add(operand, PathKind::Ring, path, feature);
}
uint32_t Arrangement::AddBoundary(int operand, const Path& path, uint32_t feature) {
    return state_->inputs.Add(operand, PathKind::Boundary, path, feature);
}
uint32_t Arrangement::AddLine(int operand, const Path& path, uint32_t feature) {
    return state_->inputs.Add(operand, PathKind::Line, path, feature);
}
uint32_t Arrangement::AddPoints(int operand, const Path& path, uint32_t feature) {
    return state_->inputs.Add(operand, PathKind::Points, path, feature);
}

void Arrangement::Add(int operand, const Feature& feature, uint32_t number) {
    // The order must follow the values of Kind, which serve as the index.
    constexpr PathKind kPathKinds[] = {PathKind::Points, PathKind::Line, PathKind::Ring};  // by Kind
    const PathKind kind = kPathKinds[static_cast<int>(feature.kind)];
    for (const Path& path : feature.paths) state_->inputs.Add(operand, kind, path, number);
}

void Arrangement::Build() { state_->Build(Watch(state_->progress)); }

void Arrangement::State::Build(const Watch& watch) {
    // Storing comes first because AddEdges asks the inputs for the vertex of each point.
    Store(watch);
    MakeRoom(loose, inputs.PointCount());
    for (const Inputs::Entry& entry : inputs.Entries()) {
        AddEdges(entry, loose);
        work.Spend(entry.Size());
        MergeEarly(loose);
    }
    Link(loose, watch);
    inputs.GatherValues();
}

void Arrangement::State::ReleaseStore() {
    // A small store is kept, so that many small jobs do not allocate it anew.
    if (store.Size() > Net::kLarge) store = {};
}

void Arrangement::State::Store(const Watch& watch) {
    work = watch;
    net.Tell(watch);
    inputs.Store(frame, store, watch);
    // A line is known by the number of its first point, so the count of points bounds the line
    // numbers.
    lists.Reset(inputs.PointCount());
    net.KeepSources(sources == Sources::All || inputs.LinesLackValues() ? &lists : nullptr);
    mergeAt = std::max<size_t>(store.Size() / 8, 4096);
}

// Fresh memory costs more than merging does, and edges that cancel never need much of it.
void Arrangement::State::MergeEarly(std::vector<Edge>& edges) {
    if (edges.size() < mergeAt || !IsCoverage()) return;
    net.MergeLoose(edges);
    // Waiting until the edges have doubled keeps the cost of merging in proportion: if 10000
    // shrink to 6000, the next merge comes at 12000.
    mergeAt = std::max(mergeAt, 2 * edges.size());
}

void Arrangement::State::AddEdges(const Inputs::Entry& entry, std::vector<Edge>& edges) const {
    const uint32_t size = entry.Size();
    if (entry.kind == PathKind::Points) {
        const auto mark = static_cast<uint8_t>(entry.operand ? kPoint1 : kPoint0);
        for (uint32_t i = 0; i < size; ++i) {
            const uint32_t vertex = inputs.VertexOf(entry.first + i);
            // A point is an edge from a vertex to itself. BuildGraph tells the two apart by that.
            edges.push_back({vertex, vertex, {0, 0}, entry.first + i, mark});
        }
        return;
    }
    Edge edge{};
    if (entry.kind == PathKind::Ring) {
        edge.cover[entry.operand] = 1;
    } else {
        edge.marks = entry.operand ? kLine1 : kLine0;
    }
    for (uint32_t i = 0; i < size; ++i) {
        // Rings and boundaries close from the last point to the first, and a line does not: four
        // points give a ring four edges and a line three.
        if (i + 1 == size && entry.kind == PathKind::Line) break;
        edge.from = inputs.VertexOf(entry.first + i);
        edge.to = inputs.VertexOf(i + 1 == size ? entry.first : entry.first + i + 1);
        edge.source = entry.first + i;
        // A line whose ends fell on one vertex must be dropped, or it would be taken for a point.
        if (edge.from != edge.to) edges.push_back(edge);
    }
}

void Arrangement::State::Link(std::vector<Edge>& edges, const Watch& watch) {
    net.Load(edges);
    net.Settle(watch);
    BuildGraph();
    // Slivers show only as faces. Closing one may bend an edge away from the next.
    constexpr int kMostRounds = 2;
    for (int round = 0; round < kMostRounds && (net.HasBent() || inputs.HasMovedPoints()); ++round) {
        std::vector<uint64_t> cracks = CracksInHairlines(*this, watch);
        if (cracks.empty()) return;
        // BuildGraph has moved the points out of the net and clears its list when it runs again,
        // so they go back in before the cut or they would be lost.
        for (const auto& [node, source, marks] : points) net.edges.push_back({node, node, {}, source, marks});
        net.Cut(cracks, watch.Part(1, 1));
        BuildGraph();
    }
}

void Arrangement::State::BuildGraph() {
    points.clear();
    nodeMarks.assign(net.points.size(), 0);
    size_t kept = 0;
    for (const Edge& edge : net.edges) {
        if (edge.from == edge.to) {
            points.push_back({edge.from, edge.source, edge.marks});
            nodeMarks[edge.from] = edge.marks;
        } else {
            // Edges move forward over the places of removed points. The write position never
            // passes the read position, so one array is enough.
            net.edges[kept++] = edge;
        }
    }
    net.edges.resize(kept);
    std::sort(points.begin(), points.end(), [](const PointAt& a, const PointAt& b) { return a.node < b.node; });
    // The graph comes after the removal, so that edge e of the net has the sides 2e and 2e + 1.
    graph.Build(net.points, net.edges, work);
}

uint32_t Arrangement::NodeCount() const { return static_cast<uint32_t>(state_->net.points.size()); }
uint32_t Arrangement::EdgeCount() const { return static_cast<uint32_t>(state_->net.edges.size()); }
uint32_t Arrangement::FaceCount() const { return state_->graph.Faces(); }
uint32_t Arrangement::Origin(uint32_t side) const { return state_->graph.Origin(side); }
uint32_t Arrangement::Next(uint32_t side) const { return state_->graph.Next(side); }
uint32_t Arrangement::FaceOf(uint32_t side) const { return state_->graph.FaceOf(side); }
Cover Arrangement::FaceCover(uint32_t face) const { return state_->graph.CoverOf(face); }

WKSPoint Arrangement::NodePoint(uint32_t node) const {
    return state_->inputs.CoordinatesAt(state_->net.vertices[node], state_->net.points[node]);
}

EdgeView Arrangement::ViewEdge(uint32_t edge) const {
    const uint8_t marks = state_->net.edges[edge].marks;
    // A side has its face on the right, so the face to the left of the edge is that of the side
    // running back.
    const Cover left = FaceCover(FaceOf(2 * edge + 1)), right = FaceCover(FaceOf(2 * edge));
    return {edge, left, right, {(marks & kLine0) != 0, (marks & kLine1) != 0}};
}

NodeView Arrangement::ViewNode(uint32_t node) const {
    const uint8_t marks = state_->nodeMarks[node];
    return {node, {(marks & kPoint0) != 0, (marks & kPoint1) != 0}};
}

void Arrangement::SourcesOf(uint32_t edge, std::vector<SourceLine>& lines) const {
    lines.clear();
    state_->lists.ForEach(state_->net.edges[edge].source, [&](uint32_t line, bool reversed) {
        const Inputs::Entry& entry = state_->inputs.EntryOf(line);
        lines.push_back({entry.number, line - entry.first, reversed});
    });
}

}  // namespace ZEPH::topology
