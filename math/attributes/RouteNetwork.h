// A polyline whose parts meet as a network: shortest ways through it by Dijkstra's algorithm, from vertex to vertex. Parts
// meet in common vertices where one of them ends: see JoinAtEnds. Those that nothing joins are linked where they come nearest
// to each other with an end, as one who measures would jump there. Only a route with gaps goes on from the end of each part
// to the start of the next one, even if it comes back beside its start.

#pragma once

#include <functional>
#include <vector>

#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

class RouteNetwork {
public:
    // Steps: how long the way is from each vertex to the next of its part. `gap` tells it for a jump between two vertices.
    RouteNetwork(const PolycurveView& view, std::span<const double> steps,
                 const std::function<double(size_t, size_t)>& gap);

    // Of every vertex.
    std::vector<double> DistancesFrom(size_t vertex) const;

private:
    struct Link {
        size_t from, to;  // nodes
        double length;
    };

    void NumberNodes();
    bool IsOneRoute() const;
    void LinkComponents(const std::function<double(size_t, size_t)>& gap);
    void SortLinks();
    std::vector<size_t> PartEnds() const;

    const PolycurveView& view_;
    std::vector<size_t> nodes_;  // of the vertices: those at one joint are one node
    size_t nodeCount_ = 0;
    std::vector<Link> links_;     // by `from`, each in both directions
    std::vector<size_t> starts_;  // of each node's links
};

}  // namespace ZEPH
