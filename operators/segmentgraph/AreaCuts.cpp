// Cutting a polygon into what lies left and right of a line.

#include "geometry/polycurves/editing/PolycurveEditing.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/search/UnionFind.h"
#include "operators/topologybridge/TopologyJob.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "topology/arrangement/PathWalks.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

namespace {

enum Label : uint32_t { kOutside = 0, kLeft = 1, kRight = 2 };

// The sides of the graph along which the cutter divides what lies left from what lies right. Where it crosses itself, it
// is not told which way leads on, so only what comes before and after counts.
std::vector<uint32_t> DividingSides(const topology::Arrangement& graph, const topology::PathWalks& walks,
                                    size_t firstPath) {
    std::vector<uint8_t> lines(graph.NodeCount());  // of the cutter that meet at a node, up to 3
    for (uint32_t edge = 0; edge < graph.EdgeCount(); ++edge) {
        if (!graph.ViewEdge(edge).line[1]) continue;
        for (const uint32_t side : {2 * edge, 2 * edge + 1}) {
            uint8_t& count = lines[graph.Origin(side)];
            count = static_cast<uint8_t>(std::min(count + 1, 3));
        }
    }
    std::vector<uint32_t> sides;
    for (size_t path = firstPath; path < walks.Count(); ++path) {
        const auto walk = walks[path];
        size_t first = 0, end = walk.size();
        while (first < end) {
            sides.push_back(walk[first].side);
            if (lines[graph.Origin(walk[first++].side ^ 1)] != 2) break;
        }
        while (end > first) {
            sides.push_back(walk[--end].side);
            if (lines[graph.Origin(walk[end].side)] != 2) break;
        }
    }
    return sides;
}

// Parts that the cutter does not touch lie on the side of the shore, if they are islands in a lake. All others are on the
// left.
template <class IsInside>
void LabelOtherParts(const topology::Arrangement& graph, const IsInside& isInside, std::vector<uint32_t>& labels) {
    const auto isOther = [&](uint32_t face) { return labels[face] == kOutside && isInside(face); };
    uint32_t others = 0;
    for (uint32_t face = 0; face < labels.size(); ++face) others += isOther(face);
    if (others == 0) return;
    const auto forEachEdge = [&](auto&& visit) {
        for (uint32_t edge = 0; edge < graph.EdgeCount(); ++edge) {
            uint32_t inside = graph.FaceOf(2 * edge), outside = graph.FaceOf(2 * edge + 1);
            if (!isInside(inside)) std::swap(inside, outside);
            visit(inside, outside);
        }
    };
    // The cutter may close off a bay, which is no lake, and may run on through a lake.
    UnionFind waters(graph.FaceCount());
    forEachEdge([&](uint32_t a, uint32_t b) {
        if (!isInside(a) && !isInside(b)) waters.Join(a, b);
    });
    const auto forEachShore = [&](auto&& visit) {
        forEachEdge([&](uint32_t land, uint32_t water) {
            if (isInside(land) && !isInside(water) && waters.Of(water) != waters.Of(0)) visit(land, water);
        });
    };
    for (bool isDone = false; !isDone;) {  // once for each island in the lake of an island
        isDone = true;
        std::vector<uint32_t> shores(labels.size());  // by face of a lake: the labels round it
        forEachShore([&](uint32_t land, uint32_t water) { shores[water] |= labels[land]; });
        forEachShore([&](uint32_t land, uint32_t water) {
            if (labels[land] != kOutside || (shores[water] != kLeft && shores[water] != kRight)) return;
            labels[land] = shores[water];
            isDone = false;
        });
    }
    for (uint32_t face = 0; face < labels.size(); ++face) {
        if (isOther(face)) labels[face] = kLeft;
    }
}

AreaSides SidesFrom(const TopologyJob& job, const topology::Shape& shape, const PolycurveView& source) {
    const PolycurveData none{.attributes = source.Attributes(), .areas = true};
    AreaSides sides{{none, none}, true};
    for (auto& [label, side] : job.TakeByLabel(shape, source))
        (label == kLeft ? sides.left : sides.right) = std::move(side);
    return sides;
}

}  // namespace

AreaSides CutArea(const PolycurveView& polygon, const PolycurveView& cutter, ClosedCutter closed,
                  ISpatialReference* reference) {
    return InTopology<ITopologicalOperator>([&]() -> AreaSides {
        const double tolerance = TopologyFrame(PrecisionOf(reference), EnvelopeOf(cutter)).tolerance;
        const bool isClosed = closed == ClosedCutter::AsArea && AllPartsClosed(cutter, tolerance);
        const topology::Operand operands[] = {
            topology::Operand(polygon, topology::Kind::Area),
            topology::Operand(cutter, isClosed ? topology::Kind::Area : topology::Kind::Lines)};
        const TopologyJob job(reference, operands, polygon.Attributes());
        topology::Arrangement graph(job.Frame(), topology::Sources::All, job.Progress());
        graph.Add(0, job.Features()[0]);
        graph.Add(1, job.Features()[1]);
        graph.Build();
        const auto isInside = [&](uint32_t face) { return (graph.FaceCover(face)[0] & 1) != 0; };
        std::vector<uint32_t> labels(graph.FaceCount());
        if (isClosed) {
            for (uint32_t face = 0; face < labels.size(); ++face) {
                if (isInside(face)) labels[face] = graph.FaceCover(face)[1] & 1 ? kRight : kLeft;
            }
            return SidesFrom(job, graph.TakeFaces(labels), polygon);
        }
        std::vector<uint32_t> sides = DividingSides(graph, topology::PathWalks(graph), polygon.PartCount());
        std::ranges::sort(sides);
        sides.erase(std::ranges::unique(sides).begin(), sides.end());
        struct Lengths {
            double left = 0, right = 0;
        };
        std::vector<Lengths> lengths(graph.FaceCount());  // of the cutter, by face that lies on this side of it
        for (const uint32_t side : sides) {
            const uint32_t right = graph.FaceOf(side), left = graph.FaceOf(side ^ 1);
            if (left == right || !isInside(left) || !isInside(right)) continue;
            const double length =
                Distance(graph.NodePoint(graph.Origin(side)), graph.NodePoint(graph.Origin(side ^ 1)));
            lengths[left].left += length;
            lengths[right].right += length;
        }
        bool hasLeft = false, hasRight = false, isContradictory = false;
        for (uint32_t face = 0; face < labels.size(); ++face) {
            const auto [left, right] = lengths[face];
            if (left == 0 && right == 0) continue;
            // In a tangle of vertices, the cutter may lead to and fro for some tolerances, which tells nothing.
            isContradictory |= std::min(left, right) > 10 * tolerance;
            labels[face] = left >= right ? kLeft : kRight;
            (left >= right ? hasLeft : hasRight) = true;
        }
        const bool isDivided = hasLeft && hasRight;
        if (!isDivided || isContradictory) {
            const PolycurveData none{.attributes = polygon.Attributes(), .areas = true};
            return {{none, none}, false, isContradictory};
        }
        LabelOtherParts(graph, isInside, labels);
        return SidesFrom(job, graph.TakeFaces(labels), polygon);
    });
}

}  // namespace ZEPH::operators
