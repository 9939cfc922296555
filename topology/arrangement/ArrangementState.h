// What an arrangement is made of, for the operations of the topology engine that need more than its rules.

#pragma once

#include "topology/arrangement/FaceGraph.h"
#include "topology/arrangement/RingTracer.h"

namespace ZEPH::topology {

struct Arrangement::State {
    Frame frame;
    Sources sources;
    Progress progress;
    Watch work;  // told of all that may take long

    Inputs inputs;
    VertexStore store;
    SourceLists lists;
    Net net{inputs, store};
    std::vector<Edge> loose;  // not linked yet
    FaceGraph graph;
    RingTracer tracer;

    struct PointAt {
        uint32_t node, source;
        uint8_t marks;
    };
    std::vector<PointAt> points;  // by node
    std::vector<uint8_t> nodeMarks;

    size_t mergeAt = 0;  // so many loose edges

    // Where most corners are shared, so are the lines between them.
    bool IsCoverage() const { return store.Size() <= inputs.PointCount() / 4 * 3; }

    // Building, in three steps: points into the store, lines into edges between its vertices, and
    // edges into a graph.
    void Build(const Watch&);
    void Store(const Watch&);
    void AddEdges(const Inputs::Entry&, std::vector<Edge>&) const;
    void MergeEarly(std::vector<Edge>&);  // after adding some, where neighbours share their boundaries
    void Link(std::vector<Edge>&, const Watch&);
    void BuildGraph();

    // Makes room for a large result, which needs only the nodes.
    void ReleaseStore();
};

}  // namespace ZEPH::topology
