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

    // The lines of one path, as edges between vertices of the store.
    void AddEdges(const Inputs::Entry&, std::vector<Edge>&) const;
    void Build();
};

}  // namespace ZEPH::topology
