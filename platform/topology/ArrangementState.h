// What an arrangement is made of, for the operations of the planar core that need more than its rules.

#pragma once

#include "platform/topology/FaceGraph.h"
#include "platform/topology/Inputs.h"

namespace ZEPH::topology {

struct Arrangement::State {
    Frame frame;
    Sources sources;
    Progress progress;

    Inputs inputs;
    VertexStore store;
    SourceLists lists;
    Net net{store};
    FaceGraph graph;

    struct PointAt { uint32_t node, source; uint8_t marks; };
    std::vector<PointAt> points;            // by node
    std::vector<uint8_t> nodeMarks;

    // Building, in three steps: points into the store, lines into edges between its vertices, and
    // edges into a graph.
    void Store();
    void AddEdges(const Inputs::Entry&, std::vector<Edge>&) const;
    void Link(std::vector<Edge>&, const Watch&);
    void BuildGraph();
};

}  // namespace ZEPH::topology
