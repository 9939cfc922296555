/*
 * Builds one arrangement from two feature collections and reads set operations, shared lines and
 * points, cut pieces and gaps from its faces, edges and nodes. For set operations the constructor
 * of `Pair` works out once which operand covers each face; `Take` then applies a rule to those
 * flags, from faces down to edges and nodes, and each step leaves out what an earlier one already
 * covers. The line questions go through `Linework`, which needs no cover at all. In every path the
 * inputs are added first, then comes `Build`, and only then is anything read.
 */
#include "platform/topology/Overlay.h"

#include <algorithm>

#include "platform/topology/ArrangementState.h"
#include "platform/topology/CoverWalk.h"

namespace ZEPH::topology {

namespace {

using Inside = std::array<bool, 2>;     // of each operand

// Two collections in one arrangement. Each covers what any of its areas covers.
class Pair {
public:
    // With at most one area per operand, the parity of the cover count tells inside from outside.
    // With more, two overlapping areas would add up to an even count and look like a hole, so all
    // sources are kept and walked.
    Pair(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second, const Progress& progress)
        : arrangement_(frame, AreasOf(first) > 1 || AreasOf(second) > 1 ? Sources::All : Sources::One, progress) {
        // Runs on through both operands: with three features in `first`, the second operand begins
        // at number 3.
        uint32_t number = 0;
        for (int operand : {0, 1}) {
            for (const Feature& feature : operand ? second : first) {
                for (const Path& path : feature.paths) {
                    switch (feature.kind) {
                        case Kind::Area: arrangement_.AddRing(operand, path, number); break;
                        case Kind::Lines: arrangement_.AddLine(operand, path, number); break;
                        case Kind::Points: arrangement_.AddPoints(operand, path, number); break;
                    }
                }
                // Counts features without paths and those that are no areas too, so that a number
                // stays an index into the collections.
                ++number;
            }
        }
        arrangement_.Build();
        const Arrangement::State& state = arrangement_.Inner();
        const FaceGraph& graph = state.graph;
        faces_.resize(graph.Faces());
        if (state.sources == Sources::One) {
            // Odd is inside: a face within a shell and its hole has cover 2, and 2 & 1 is 0.
            for (uint32_t f = 0; f < faces_.size(); ++f) faces_[f] = {(graph.CoverOf(f)[0] & 1) != 0, (graph.CoverOf(f)[1] & 1) != 0};
            return;
        }
        // The feature number of each input point on a ring; points of lines and lone points keep
        // `kNone`.
        std::vector<uint32_t> areaOf(state.inputs.PointCount(), kNone);
        for (const Inputs::Entry& entry : state.inputs.Entries()) {
            if (entry.kind == PathKind::Ring) std::fill_n(areaOf.begin() + entry.first, entry.Size(), entry.feature);
        }
        // Numbers from `first.size()` on belong to the second operand, so the comparison itself
        // gives the index 0 or 1 of the flag to set. A face that several areas of one operand
        // cover just has it set again.
        WalkCovers(graph, state.lists, areaOf, number, [&](uint32_t face, std::span<const uint32_t> covering) {
            for (uint32_t area : covering) faces_[face][area >= first.size()] = true;
        });
    }

    // `rule` gets the two flags of a place and says whether it belongs to the result. `lowest`
    // ends the work early: the steps for lines and points are skipped when the caller wants areas
    // only.
    template <class Rule>
    OverlayResult Take(Rule&& rule, Kind lowest) const {
        const Arrangement::State& state = arrangement_.Inner();
        const FaceGraph& graph = state.graph;
        OverlayResult result;
        std::vector<uint32_t> faces(graph.Faces());
        // Face 0 lies round everything and keeps label 0. All others taken get the same label 1.
        for (uint32_t f = 1; f < faces.size(); ++f) faces[f] = rule(faces_[f]);
        result.areas = arrangement_.TakeFaces(faces);
        if (lowest == Kind::Area) return result;

        // A line or point belongs to an area that it borders on, and is no result of its own there.
        std::vector<uint32_t> edges(state.net.edges.size()), nodes(state.net.points.size());
        for (uint32_t e = 0; e < edges.size(); ++e) {
            // Edge e has the sides 2e and 2e + 1, so these are the faces to its right and left.
            edges[e] = rule(OnEdge(e)) && !faces[graph.FaceOf(2 * e)] && !faces[graph.FaceOf(2 * e + 1)];
        }
        result.lines = arrangement_.TakeEdges(edges, Joining::AlongSources);
        if (lowest == Kind::Lines) return result;

        std::vector<uint32_t> alone;
        for (uint32_t n = 0; n < nodes.size(); ++n) {
            // A node without edges has no side that would tell its face. Those that carry a point
            // are gathered and looked up together below.
            if (graph.Star(n).empty()) {
                if (state.nodeMarks[n]) alone.push_back(n);
                continue;
            }
            bool covered = false;
            // A node belongs to an operand if a point lies there, or if an edge at it or a face
            // beside that edge does.
            Inside inside = PointsAt(n);
            for (uint32_t side : graph.Star(n)) {
                const Inside here = OnEdge(side >> 1);
                inside = {inside[0] || here[0], inside[1] || here[1]};
                covered |= edges[side >> 1] || faces[graph.FaceOf(side)] || faces[graph.FaceOf(side ^ 1)];
            }
            nodes[n] = rule(inside) && !covered;
        }
        const std::vector<uint32_t> around = graph.FacesRound(alone);
        // `around` runs parallel to `alone`: entry i is the face in which that node lies.
        for (size_t i = 0; i < alone.size(); ++i) {
            const Inside points = PointsAt(alone[i]), face = faces_[around[i]];
            nodes[alone[i]] = rule(Inside{points[0] || face[0], points[1] || face[1]}) && !faces[around[i]];
        }
        result.points = arrangement_.TakeNodes(nodes);
        return result;
    }

    // The faces that no area covers and a line borders on.
    Shape TakeGaps() const {
        const Arrangement::State& state = arrangement_.Inner();
        std::vector<uint32_t> faces(state.graph.Faces());
        for (uint32_t side = 0; side < state.graph.Sides(); ++side) {
            const uint32_t face = state.graph.FaceOf(side);
            // An edge with the same face on both sides is a loose end that closes nothing off.
            const bool parts = face != state.graph.FaceOf(side ^ 1);
            // Each face is its own label, so gaps side by side stay separate. For face 0 this
            // writes 0, which keeps the outside out.
            if (parts && state.net.edges[side >> 1].marks & kLine1 && !faces_[face][0]) faces[face] = face;
        }
        return arrangement_.TakeFaces(faces);
    }

private:
    static size_t AreasOf(std::span<const Feature> features) {
        return std::count_if(features.begin(), features.end(), [](const Feature& feature) { return feature.kind == Kind::Area; });
    }

    // An operand includes its border: an edge counts as inside if either face beside it is
    // covered, or if a line of that operand runs along it.
    Inside OnEdge(uint32_t edge) const {
        const Arrangement::State& state = arrangement_.Inner();
        const Inside right = faces_[state.graph.FaceOf(2 * edge)], left = faces_[state.graph.FaceOf(2 * edge + 1)];
        const uint8_t marks = state.net.edges[edge].marks;
        return {right[0] || left[0] || marks & kLine0, right[1] || left[1] || marks & kLine1};
    }

    Inside PointsAt(uint32_t node) const {
        const uint8_t marks = arrangement_.Inner().nodeMarks[node];
        return {(marks & kPoint0) != 0, (marks & kPoint1) != 0};
    }

    Arrangement arrangement_;
    std::vector<Inside> faces_;
};

// The lines of both operands, areas with their borders.
Arrangement Linework(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second) {
    Arrangement arrangement(frame);
    for (int operand : {0, 1}) {
        for (const Feature& feature : operand ? second : first) {
            for (const Path& path : feature.paths) {
                switch (feature.kind) {
                    case Kind::Area: arrangement.AddBorder(operand, path); break;
                    case Kind::Lines: arrangement.AddLine(operand, path); break;
                    case Kind::Points: arrangement.AddPoints(operand, path); break;
                }
            }
        }
    }
    arrangement.Build();
    return arrangement;
}

}  // namespace

OverlayResult Overlay(const Frame& frame, Operation operation, std::span<const Feature> first, std::span<const Feature> second,
                      Kind lowest, const Progress& progress) {
    const Pair pair(frame, first, second, progress);
    switch (operation) {
        case Operation::Union: return pair.Take([](Inside in) { return in[0] || in[1]; }, lowest);
        case Operation::Intersection: return pair.Take([](Inside in) { return in[0] && in[1]; }, lowest);
        case Operation::Difference: return pair.Take([](Inside in) { return in[0] && !in[1]; }, lowest);
        case Operation::SymmetricDifference: return pair.Take([](Inside in) { return in[0] != in[1]; }, lowest);
    }
    // Reached only by a value outside the enumeration.
    throw kWrongKind;
}

Shape MeetingLines(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second) {
    return Linework(frame, first, second).Edges([](const EdgeView& edge) { return edge.line[0] && edge.line[1]; });
}

// Nodes that both operands reach by a point or a line, except where an edge of both begins or
// ends, since that belongs to `MeetingLines`.
Shape MeetingPoints(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second) {
    const Arrangement arrangement = Linework(frame, first, second);
    const FaceGraph& graph = arrangement.Inner().graph;
    return arrangement.Nodes([&](const NodeView& node) {
        std::array<bool, 2> meets = node.point;
        for (uint32_t side : graph.Star(node.node)) {
            const std::array<bool, 2> line = arrangement.ViewEdge(side >> 1).line;
            if (line[0] && line[1]) return false;       // they run together here
            meets = {meets[0] || line[0], meets[1] || line[1]};
        }
        return meets[0] && meets[1];
    });
}

Shape Arcs(const Frame& frame, std::span<const Feature> features) {
    return Linework(frame, features, {}).Edges([](const EdgeView&) { return true; }, Joining::CutAtNodes);
}

Shape Cut(const Frame& frame, const Feature& area, std::span<const Feature> lines) {
    Arrangement arrangement(frame);
    for (const Path& ring : area.paths) arrangement.AddRing(0, ring);
    for (const Feature& feature : lines) {
        for (const Path& line : feature.paths) arrangement.AddLine(1, line);
    }
    arrangement.Build();
    // Odd cover is inside the area. Its own number as label keeps each piece apart from its
    // neighbours, and 0 drops the face.
    return arrangement.Faces([](const FaceView& f) { return f.cover[0] & 1 ? f.face : 0; });
}

// The areas are operand 0 and the lines operand 1, as `TakeGaps` expects.
Shape AutoComplete(const Frame& frame, std::span<const Feature> areas, std::span<const Feature> lines) {
    const Pair pair(frame, areas, lines, {});
    return pair.TakeGaps();
}

}  // namespace ZEPH::topology
