/*
 * Puts all operands into one arrangement, asks of each face, edge and node which operands it
 * belongs to, and takes out those that a rule keeps. Overlays try the cheapest way first: a direct
 * clip for a single pair, a separate union for many areas, and only then the general arrangement.
 * Shared lines and crossing points read areas as their boundaries through one common helper. The
 * other operations fill an arrangement of their own and label its parts. In each case, sources and
 * windows must be settled before the arrangement is built, and results are read after that.
 */
#include "topology/operations/Overlay.h"

#include "topology/operations/Collections.h"
#include "topology/operations/PlainPair.h"
#include "topology/operations/Unite.h"

namespace ZEPH::topology {

using Inside = Collections::Inside;

// `rule` says whether a point belongs to the result, from whether it belongs to each collection. Lines
// and points on the boundary of a resulting area or line are no results of their own.
template <class Rule>
static OverlayResult Take(const Collections& pair, Kind lowest, Joining joining, Rule&& rule) {
    const Arrangement::State& state = pair.State();
    const FaceGraph& graph = state.graph;
    OverlayResult result;
    std::vector<uint32_t> faces(graph.Faces());
    // Label 0 leaves a face out. Face 0 lies outside everything and keeps it. All others that are
    // taken share the label 1, so that neighbours become one area.
    for (uint32_t f = 1; f < faces.size(); ++f) faces[f] = rule(pair.OnFace(f));
    result.areas = pair.Graph().TakeFaces(faces);
    if (lowest == Kind::Area) return result;

    std::vector<uint32_t> edges(state.net.edges.size());
    for (uint32_t e = 0; e < edges.size(); ++e) {
        // Where lines of both run together just briefly, the edge counts as the first operand's
        // alone. An intersection then has no tiny line there, and a difference keeps the first
        // line without a gap.
        const Inside inside = pair.ContactOn(e) ? Inside{true, false} : pair.OnEdge(e);
        edges[e] = rule(inside) && !faces[graph.FaceOf(2 * e)] && !faces[graph.FaceOf(2 * e + 1)];
    }
    result.lines = pair.Graph().TakeEdges(edges, joining);
    if (lowest == Kind::Lines) return result;

    std::vector<uint32_t> nodes(state.net.points.size());
    auto either = [](Inside a, Inside b) { return Inside{a[0] || b[0], a[1] || b[1]}; };
    for (uint32_t n = 0; n < nodes.size(); ++n) {
        // Nodes without edges have no sides that tell which face they lie in. Those that matter
        // come with their face in LoneNodes below.
        if (graph.Star(n).empty()) continue;
        bool covered = false;
        Inside inside = pair.PointsOn(n);
        for (uint32_t side : graph.Star(n)) {
            // A node belongs to whatever its edges belong to. Where a line of each operand
            // crosses, {true, false} and {false, true} make {true, true}, and the intersection has
            // a point. This reads OnEdge itself, not the replacement for brief contacts, so that
            // these can still give points.
            inside = either(inside, pair.OnEdge(side >> 1));
            covered |= edges[side >> 1] || faces[graph.FaceOf(side)] || faces[graph.FaceOf(side ^ 1)];
        }
        nodes[n] = rule(inside) && !covered;
    }
    for (const auto& [node, face] : pair.LoneNodes()) {
        // A point of one operand inside an area of the other gets one half from each, so an
        // intersection keeps it.
        nodes[node] = rule(either(pair.PointsOn(node), pair.OnFace(face))) && !faces[face];
    }
    result.points = pair.Graph().TakeNodes(nodes);
    return result;
}

// Clustering shapes the whole of what is hardly larger than the tolerance. There, an overlay has to arrange all that a
// relation does, so that the two agree on whether interiors meet.
static constexpr double kSmall = 32;  // tolerances

static bool IsWithin(double size, std::span<const Feature> features) {
    const Box extent = ExtentOf(features);
    return extent.x1 - extent.x0 <= size && extent.y1 - extent.y0 <= size;
}

static bool IsAnySmall(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second) {
    // The grid's tolerance is in grid steps, and dividing by the steps per unit makes it a length
    // in coordinates. With 100 steps of tolerance and 1000 to the unit, small means up to 32 * 100
    // / 1000 = 3.2 units.
    const double small = kSmall * Grid(frame).Tolerance() / frame.units;
    return IsWithin(small, first) || IsWithin(small, second);
}

void Narrow(Arrangement& arrangement, const Frame& frame, Operation operation, std::span<const Feature> first,
            std::span<const Feature> second) {
    if (IsAnySmall(frame, first, second)) return;
    const Collections::Windows windows = Collections::WindowsFor(operation, first, second);
    for (int operand : {0, 1}) {
        // An operand without a window stays as it is.
        if (windows[operand]) arrangement.Inner().inputs.Narrow(operand, *windows[operand]);
    }
}

static bool AreAreas(std::span<const Feature> features) {
    // True for an empty list as well, so an empty operand does not keep a union of areas from the
    // quicker way.
    return std::ranges::all_of(features, [](const Feature& feature) { return feature.kind == Kind::Area; });
}

static bool HaveLines(std::span<const Feature> features) {
    return std::ranges::any_of(features, [](const Feature& feature) { return feature.kind == Kind::Lines; });
}

static void Load(Collections& pair, const Frame& frame, Operation operation, std::span<const Feature> first,
                 std::span<const Feature> second, const Watch& watch) {
    const bool isSmall = IsAnySmall(frame, first, second);
    const bool mayRunTogether = HaveLines(first) && HaveLines(second);
    // An edge on which lines of both operands run has to name all of them, or a brief contact
    // could not be told from a real overlap. The choice must be made before loading.
    pair.KeepSources(isSmall || mayRunTogether ? Sources::All : Sources::One);
    pair.Load(frame, first, second,
              isSmall ? Collections::Windows{} : Collections::WindowsFor(operation, first, second), watch);
}

OverlayResult Overlay(const Frame& frame, Operation operation, std::span<const Feature> first,
                      std::span<const Feature> second, Kind lowest, const Progress& progress, Joining joining) {
    return Overlayer()(frame, operation, first, second, lowest, progress, joining);
}

struct Overlayer::Memory {
    PlainPair plain;
    std::optional<Collections> pair;  // not made for plain pairs
};

Overlayer::Overlayer() : memory_(std::make_unique<Memory>()) {}
// Defined here and not in the header because unique_ptr needs the complete Memory to delete it.
Overlayer::~Overlayer() = default;

OverlayResult Overlayer::operator()(const Frame& frame, Operation operation, std::span<const Feature> first,
                                    std::span<const Feature> second, Kind lowest, const Progress& progress,
                                    Joining joining) {
    if (first.size() == 1 && second.size() == 1) {
        // No value means that this pair is not plain enough, and the general way takes over.
        // Otherwise the areas are the whole result.
        std::optional<Shape> areas = memory_->plain.Clip(frame, operation, first[0], second[0]);
        if (areas) return {std::move(*areas), {}, {}};
    }
    if (operation == Operation::Union && first.size() + second.size() > 2 && AreAreas(first) && AreAreas(second)) {
        return {UniteBoth(frame, first, second, progress), {}, {}};
    }
    // Made at the first pair that needs it and loaded anew for each one after that, so an
    // Overlayer must not be used by two threads at once.
    Collections& pair = memory_->pair ? *memory_->pair : memory_->pair.emplace();
    Load(pair, frame, operation, first, second, Watch(progress));
    pair.Graph().Inner().ReleaseStore();
    switch (operation) {
        case Operation::Union: return Take(pair, lowest, joining, [](Inside in) { return in[0] || in[1]; });
        case Operation::Intersection: return Take(pair, lowest, joining, [](Inside in) { return in[0] && in[1]; });
        case Operation::Difference: return Take(pair, lowest, joining, [](Inside in) { return in[0] && !in[1]; });
        case Operation::SymmetricDifference:
            return Take(pair, lowest, joining, [](Inside in) { return in[0] != in[1]; });
    }
    // Reached only with a value that is none of the four operations.
    throw kWrongKind;
}

namespace {

// The lines of both, and the boundaries of their areas: where these end, not where two rings only stand side by side.
class Linework {
public:
    Linework(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second,
             const Progress& progress)
        : areAreas_{AreAreas(first), AreAreas(second)} {
        // Loaded as for an intersection, since only what lies near both operands can be shared.
        Load(pair_, frame, Operation::Intersection, first, second, Watch(progress));
    }

    const Arrangement& Graph() const { return pair_.Graph(); }
    Inside OnEdge(uint32_t edge) const {
        const FaceGraph& graph = pair_.State().graph;
        const Inside right = pair_.OnFace(graph.FaceOf(2 * edge)), left = pair_.OnFace(graph.FaceOf(2 * edge + 1));
        Inside lines = pair_.OnEdge(edge);
        for (size_t i : {0, 1}) {
            // An edge bounds the operand only where one side is inside and the other is not.
            // Between two counties of one operand both sides are inside, and their common border
            // does not count. An operand that mixes areas with lines keeps what the collection
            // says.
            if (areAreas_[i]) lines[i] = right[i] != left[i];
        }
        return lines;
    }

    std::optional<ShortContact> ContactOn(uint32_t edge) const {
        // The search has to see the same lines as the callers do, boundaries for areas, so it gets
        // this class's OnEdge and not that of the collection.
        const auto linesOn = [&](uint32_t e) { return OnEdge(e); };
        const auto ownerOf = [&](uint32_t line) { return pair_.OwnerOf(line); };
        return ShortContactSearch(pair_.State(), linesOn, ownerOf).Find(edge);
    }

private:
    std::array<bool, 2> areAreas_;
    Collections pair_;
};

}  // namespace

Shape SharedLines(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second,
                  const Progress& progress) {
    const Linework lines(frame, first, second, progress);
    return lines.Graph().Edges([&](const EdgeView& edge) {
        const Inside on = lines.OnEdge(edge.edge);
        return on[0] && on[1] && !lines.ContactOn(edge.edge);
    });
}

Shape IntersectionPoints(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second,
                         const Progress& progress) {
    const Linework lines(frame, first, second, progress);
    const FaceGraph& graph = lines.Graph().Inner().graph;
    return lines.Graph().Nodes([&](const NodeView& node) {
        Inside meets = node.point;
        for (uint32_t side : graph.Star(node.node)) {
            const Inside on = lines.OnEdge(side >> 1);
            if (on[0] && on[1]) {
                const std::optional<ShortContact> contact = lines.ContactOn(side >> 1);
                // Along a real overlap no node is a crossing. A brief contact has several nodes
                // but stands for a single crossing, so only those pass that the contact names as
                // its point.
                if (!contact || !contact->IsPointAt(node.node)) return false;  // they run together here
            }
            meets = {meets[0] || on[0], meets[1] || on[1]};
        }
        return meets[0] && meets[1];
    });
}

Shape Arcs(const Frame& frame, std::span<const Feature> features, const Progress& progress) {
    Arrangement arrangement(frame, Sources::One, progress);
    for (const Feature& feature : features) {
        if (feature.kind != Kind::Area) {
            arrangement.Add(0, feature);
            continue;
        }
        // Rings go in as boundaries, one by one. A border between two areas becomes one edge and
        // therefore comes out once.
        for (const Path& ring : feature.paths) arrangement.AddBoundary(0, ring);
    }
    arrangement.Build();
    return arrangement.Edges([](const EdgeView&) { return true; }, Joining::CutAtNodes);
}

// One arrangement of all three. Between edits that lie about a tolerance apart, several overlays would not agree on which
// stretches are the same, and some would come twice or not at all.
Shape MergeLines(const Frame& frame, const Feature& before, const Feature& edit1, const Feature& edit2,
                 const Progress& progress) {
    // All sources are kept because the rule below asks for each feature that runs along an edge.
    // With fewer, a stretch that both edits share could look like the work of one.
    Arrangement arrangement(frame, Sources::All, progress);
    enum : uint32_t { kEdit1, kEdit2, kBefore };  // in the order in which their values count
    arrangement.Add(0, edit1, kEdit1);
    arrangement.Add(0, edit2, kEdit2);
    arrangement.Add(0, before, kBefore);
    arrangement.Build();
    const Arrangement::State& state = arrangement.Inner();
    return arrangement.Edges([&](const EdgeView& edge) {
        std::array<bool, 3> isIn{};
        state.lists.ForEach(state.net.edges[edge.edge].source,
                            [&](uint32_t line, bool) { isIn[state.inputs.EntryOf(line).feature] = true; });
        // A stretch that was there before stays only if both edits kept it, so a deletion by
        // either one wins. A new stretch needs just one of them.
        return (isIn[kEdit1] && isIn[kEdit2]) || ((isIn[kEdit1] || isIn[kEdit2]) && !isIn[kBefore]);
    });
}

Shape Cut(const Frame& frame, const Feature& area, std::span<const Feature> lines, const Progress& progress) {
    if (area.kind != Kind::Area) throw kWrongKind;
    Arrangement arrangement(frame, Sources::One, progress);
    arrangement.Add(0, area);
    for (const Feature& line : lines) arrangement.Add(1, line);
    // Has to stand between the last Add and Build: it needs all lines and changes what is built.
    Narrow(arrangement, frame, Operation::Difference, {&area, 1}, lines);
    arrangement.Build();
    const auto isInside = [&](uint32_t face) { return arrangement.FaceCover(face)[0] & 1; };
    // Lines apart, each connected part of the area is one region. Where that is a single face, no line divides it.
    UnionFind regions(arrangement.FaceCount());
    // A line inside the area has the area on both sides, and joining across it undoes the cut. A
    // line that ends inside has the same face on both sides, so it joins nothing and divides
    // nothing.
    for (uint32_t edge = 0; edge < arrangement.EdgeCount(); ++edge) {
        const uint32_t right = arrangement.FaceOf(2 * edge), left = arrangement.FaceOf(2 * edge + 1);
        if (isInside(right) && isInside(left)) regions.Join(right, left);
    }
    std::vector<uint32_t> facesIn(arrangement.FaceCount());
    for (uint32_t face = 0; face < facesIn.size(); ++face) facesIn[regions.Of(face)] += isInside(face);
    return arrangement.Faces([&](const FaceView& f) {
        if (!isInside(f.face)) return 0u;
        // If a line splits one part into faces 1 and 2 and leaves another part as face 3, the
        // first two keep their numbers as labels and the third gets kUndivided. Face numbers can
        // serve as labels because face 0 is never inside.
        return facesIn[regions.Of(f.face)] == 1 ? kUndivided : f.face;
    });
}

Shape AutoComplete(const Frame& frame, std::span<const Feature> areas, std::span<const Feature> lines,
                   const Progress& progress) {
    Collections pair;
    pair.Load(frame, areas, lines, {}, Watch(progress));
    const Arrangement::State& state = pair.State();
    std::vector<uint32_t> faces(state.graph.Faces());
    for (uint32_t side = 0; side < state.graph.Sides(); ++side) {
        const uint32_t face = state.graph.FaceOf(side);
        // A new area needs a line on its border that has another face behind it; a loose end has
        // the same face on both sides. Gaps that the given areas enclose by themselves have no
        // such side and stay out.
        const bool closedByLine = state.net.edges[side >> 1].marks & kLine1 && face != state.graph.FaceOf(side ^ 1);
        // The outer face may border a line too, but its label is its number 0, which leaves it
        // out.
        if (closedByLine && !pair.OnFace(face)[0]) faces[face] = face;
    }
    return pair.Graph().TakeFaces(faces);
}

}  // namespace ZEPH::topology
