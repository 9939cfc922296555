// A planar arrangement with a cluster tolerance: all lines of one job, noded and snapped together. It has nodes, edges
// between them, and faces that know how often each operand covers them (their winding numbers). Results are asked for
// by a rule. The cost is close to linear in vertices and crossings.
//
//     Arrangement arrangement(frame);
//     for (const Path& ring : first) arrangement.AddRing(0, ring);
//     for (const Path& ring : second) arrangement.AddRing(1, ring);
//     arrangement.Build();
//     Shape difference = arrangement.Faces([](const FaceView& f) { return f.cover[0] && !f.cover[1]; });

#pragma once

#include <array>
#include <concepts>
#include <memory>

#include "topology/base/Records.h"

namespace ZEPH::topology {

// How often the rings of each operand run round a point: clockwise counts up. An operand whose rings
// turn as they like is read by the odd rule, `cover[0] & 1`; a raw buffer curve by `cover[0] > 0`.
using Cover = std::array<int32_t, 2>;

struct FaceView {
    uint32_t face;  // 0 is the unbounded one
    Cover cover;
};

struct EdgeView {
    uint32_t edge;
    Cover left, right;         // seen from its `from` node
    std::array<bool, 2> line;  // a line of the operand runs here
};

struct NodeView {
    uint32_t node;
    std::array<bool, 2> point;  // the operand has a point here
};

// An input line that runs along an edge.
struct SourceLine {
    uint32_t path;  // in the order of adding
    uint32_t line;  // from its point `line` to the next one
    bool reversed;  // against the edge
};

enum class Sources : uint8_t {
    One,  // each edge remembers the first line that it came from
    All,  // each edge remembers every line: for whatever tells features apart
};

enum class Joining : uint8_t {
    AlongSources,  // a result line goes on as long as its input line does
    CutAtNodes,    // it ends wherever other than two edges of the arrangement meet
};

class Arrangement {
public:
    explicit Arrangement(const Frame&, Sources = Sources::One, const Progress& = {});
    ~Arrangement();
    Arrangement(Arrangement&&) noexcept;
    Arrangement& operator=(Arrangement&&) noexcept;

    // Forgets the input and keeps the memory, for many small jobs in a row.
    void Reset(const Frame&, Sources = Sources::One, const Progress& = {});

    // Each returns the path's number. `operand` is 0 or 1; where both have a value, 0 comes first.
    uint32_t AddRing(int operand, const Path&, uint32_t feature = 0);
    uint32_t AddBoundary(int operand, const Path&, uint32_t feature = 0);  // a ring as a line
    uint32_t AddLine(int operand, const Path&, uint32_t feature = 0);
    uint32_t AddPoints(int operand, const Path&, uint32_t feature = 0);

    void Add(int operand, const Feature&, uint32_t number = 0);  // each path for what the feature is

    void Build();

    // Neighbouring faces with the same label become one; 0 or false leaves a face out.
    template <std::invocable<const FaceView&> Rule>
    Shape Faces(Rule&& label) const {
        std::vector<uint32_t> labels(FaceCount());
        for (uint32_t f = 0; f < labels.size(); ++f) {
            labels[f] = static_cast<uint32_t>(label(FaceView{f, FaceCover(f)}));
        }
        return TakeFaces(labels);
    }

    template <std::invocable<const EdgeView&> Rule>
    Shape Edges(Rule&& keep, Joining joining = Joining::AlongSources) const {
        std::vector<uint32_t> labels(EdgeCount());
        for (uint32_t e = 0; e < labels.size(); ++e) labels[e] = static_cast<uint32_t>(keep(ViewEdge(e)));
        return TakeEdges(labels, joining);
    }

    template <std::invocable<const NodeView&> Rule>
    Shape Nodes(Rule&& keep) const {
        std::vector<uint32_t> labels(NodeCount());
        for (uint32_t n = 0; n < labels.size(); ++n) labels[n] = static_cast<uint32_t>(keep(ViewNode(n)));
        return TakeNodes(labels);
    }

    // The same with the labels at hand, one for each face, edge or node.
    Shape TakeFaces(std::span<const uint32_t> labels) const;
    Shape TakeEdges(std::span<const uint32_t> labels, Joining) const;
    Shape TakeNodes(std::span<const uint32_t> labels) const;

    // ---- The graph itself. Edge e has two sides: 2e runs from its `from` to its `to`, 2e + 1 back;
    // the face of a side lies on its right.
    uint32_t NodeCount() const;
    uint32_t EdgeCount() const;
    uint32_t FaceCount() const;
    WKSPoint NodePoint(uint32_t node) const;
    uint32_t Origin(uint32_t side) const;
    uint32_t Next(uint32_t side) const;  // round the same face
    uint32_t FaceOf(uint32_t side) const;
    Cover FaceCover(uint32_t face) const;
    EdgeView ViewEdge(uint32_t edge) const;
    NodeView ViewNode(uint32_t node) const;
    void SourcesOf(uint32_t edge, std::vector<SourceLine>& lines) const;

    struct State;  // for the rest of the core
    State& Inner() const { return *state_; }

private:
    std::unique_ptr<State> state_;
};

}  // namespace ZEPH::topology
