// Cutting a polygon into what lies left and right of a line.

#include "geometry/polycurves/editing/PolycurveEditing.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/search/UnionFind.h"
#include "operators/topologybridge/TopologyJob.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "topology/arrangement/PathWalks.h"
#include "topology/operations/Overlay.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

namespace {

// The lines of a cutter that come near a polygon. What lies far away does not matter, but two stretches of one path belong
// together.
struct Passages {
    PolycurveData stretches;
    std::vector<size_t> paths{};  // of the cutter, by stretch
};

Passages PassagesAt(const WKSEnvelope& place, const PolycurveView& cutter) {
    Passages passages{{.attributes = cutter.Attributes()}};
    for (size_t path = 0; path < cutter.PartCount(); ++path) {
        std::optional<size_t> first;  // vertex of the stretch that is near
        const auto endAt = [&](size_t vertex) {
            if (!first) return;
            passages.stretches.Append(RunOf(cutter, *first, vertex + 1).View());
            passages.paths.push_back(path);
            first.reset();
        };
        for (const PolySegment& segment : Segments(cutter, path, path + 1)) {
            const WKSEnvelope extent =
                VisitCore(segment, Tolerances{}, [](const auto& core) { return core.Envelope(); });
            if (Disjoint(place, extent)) endAt(segment.vertex);
            else if (!first) first = segment.vertex;
            if (segment.isLast) endAt(segment.vertex + 1);
        }
    }
    return passages;
}

enum Label : uint32_t { kOutside = 0, kLeft = 1, kRight = 2 };

using Sides = std::vector<uint32_t>;  // of the graph

// The ways of the cutter through a polygon, path by path.
class Ways {
public:
    Ways(const topology::Arrangement& graph, std::span<const uint8_t> isInside, std::span<const size_t> paths,
         size_t firstWalk)
        : graph_(graph), isInside_(isInside) {
        const topology::PathWalks walks(graph);
        for (size_t i = 0; i < paths.size(); ++i) {
            if (i == 0 || paths[i] != paths[i - 1]) ways_.emplace_back();
            for (const topology::PathWalks::Step& step : walks[firstWalk + i]) {
                if (RunsThrough(step.side)) ways_.back().push_back(step.side);
            }
        }
    }

    Sides All() const {
        Sides all;
        for (const Sides& way : ways_) all.insert(all.end(), way.begin(), way.end());
        return all;
    }

    // Where a path comes back to a place in the polygon, it leads on from there as if it had not been away.
    Sides WithoutLoops() const {
        std::vector<uint8_t> isOnBorder(graph_.NodeCount());
        for (uint32_t side = 0; side < 2 * graph_.EdgeCount(); ++side) {
            if (!RunsThrough(side)) isOnBorder[graph_.Origin(side)] = true;
        }
        Sides all;
        std::vector<size_t> stepFrom(graph_.NodeCount(), SIZE_MAX);  // of the way so far
        for (const Sides& way : ways_) {
            const size_t start = all.size();
            const auto forgetFrom = [&](size_t step) {
                for (size_t i = step; i < all.size(); ++i) stepFrom[graph_.Origin(all[i])] = SIZE_MAX;
            };
            for (const uint32_t side : way) {
                stepFrom[graph_.Origin(side)] = all.size();
                all.push_back(side);
                const uint32_t next = graph_.Origin(side ^ 1);
                const size_t before = stepFrom[next];
                if (isOnBorder[next] || before == SIZE_MAX) continue;
                forgetFrom(before);
                all.resize(before);
            }
            forgetFrom(start);
        }
        return all;
    }

private:
    bool RunsThrough(uint32_t side) const {
        return isInside_[graph_.FaceOf(side)] && isInside_[graph_.FaceOf(side ^ 1)];
    }

    const topology::Arrangement& graph_;
    const std::span<const uint8_t> isInside_;  // by face
    std::vector<Sides> ways_;
};

// On which side of the cutter each face lies.
struct Division {
    std::vector<uint32_t> labels;  // by face; none where the cutter does not come
    bool isDivided = false;
    bool isContradictory = false;
};

// By some sides of the cutter. Faces that only others lie between are one.
Division DivisionBy(Sides dividing, const Sides& all, const topology::Arrangement& graph, double tolerance) {
    std::ranges::sort(dividing);
    dividing.erase(std::ranges::unique(dividing).begin(), dividing.end());
    UnionFind pieces(graph.FaceCount());
    for (const uint32_t side : all) {
        const bool divides =
            std::ranges::binary_search(dividing, side) || std::ranges::binary_search(dividing, side ^ 1);
        if (!divides) pieces.Join(graph.FaceOf(side), graph.FaceOf(side ^ 1));
    }
    struct Lengths {
        double left = 0, right = 0;
    };
    std::vector<Lengths> lengths(graph.FaceCount());  // of the cutter, by piece that lies on this side of it
    for (const uint32_t side : dividing) {
        const uint32_t right = pieces.Of(graph.FaceOf(side)), left = pieces.Of(graph.FaceOf(side ^ 1));
        if (left == right) continue;
        const double length = Distance(graph.NodePoint(graph.Origin(side)), graph.NodePoint(graph.Origin(side ^ 1)));
        lengths[left].left += length;
        lengths[right].right += length;
    }
    Division division{.labels = std::vector<uint32_t>(graph.FaceCount())};
    bool hasLeft = false, hasRight = false;
    for (uint32_t face = 0; face < lengths.size(); ++face) {
        const auto [left, right] = lengths[pieces.Of(face)];
        if (left == 0 && right == 0) continue;
        // In a tangle of vertices, the cutter may lead to and fro for some tolerances, which tells nothing.
        division.isContradictory |= std::min(left, right) > 10 * tolerance;
        division.labels[face] = left >= right ? kLeft : kRight;
        (left >= right ? hasLeft : hasRight) = true;
    }
    division.isDivided = hasLeft && hasRight && !division.isContradictory;
    return division;
}

// Parts that the cutter does not touch lie on the side of the shore, if they are islands in a lake. All others are on the
// left.
void LabelOtherParts(const topology::Arrangement& graph, std::span<const uint8_t> isInside,
                     std::vector<uint32_t>& labels) {
    const auto isOther = [&](uint32_t face) { return labels[face] == kOutside && isInside[face]; };
    uint32_t others = 0;
    for (uint32_t face = 0; face < labels.size(); ++face) others += isOther(face);
    if (others == 0) return;
    const auto forEachEdge = [&](auto&& visit) {
        for (uint32_t edge = 0; edge < graph.EdgeCount(); ++edge) {
            uint32_t inside = graph.FaceOf(2 * edge), outside = graph.FaceOf(2 * edge + 1);
            if (!isInside[inside]) std::swap(inside, outside);
            visit(inside, outside);
        }
    };
    // The cutter may close off a bay, which is no lake, and may run on through a lake.
    UnionFind waters(graph.FaceCount());
    forEachEdge([&](uint32_t a, uint32_t b) {
        if (!isInside[a] && !isInside[b]) waters.Join(a, b);
    });
    const auto forEachShore = [&](auto&& visit) {
        forEachEdge([&](uint32_t land, uint32_t water) {
            if (isInside[land] && !isInside[water] && waters.Of(water) != waters.Of(0)) visit(land, water);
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

// By an area: its inside lies on the right.
AreaSides SidesOfArea(const PolycurveView& polygon, const PolycurveView& cutter, ISpatialReference* reference) {
    const topology::Operand operands[] = {topology::Operand(polygon, topology::Kind::Area),
                                          topology::Operand(cutter, topology::Kind::Area)};
    const TopologyJob job(reference, operands, polygon.Attributes());
    topology::Arrangement graph(job.Frame(), topology::Sources::All, job.Progress());
    graph.Add(0, job.Features()[0]);
    graph.Add(1, job.Features()[1]);
    Narrow(graph, job.Frame(), topology::Operation::Difference, job.Feature(0), job.Feature(1));
    graph.Build();
    const auto labelOf = [](const topology::FaceView& face) {
        return !(face.cover[0] & 1) ? kOutside : face.cover[1] & 1 ? kRight : kLeft;
    };
    return SidesFrom(job, graph.Faces(labelOf), polygon);
}

// By lines, each of which divides what lies left of it from what lies right. A piece may lie on both sides of a line that makes a
// loop; then the loop does not count.
AreaSides SidesOfLines(const PolycurveView& polygon, const Passages& cutter, ISpatialReference* reference) {
    const topology::Operand operands[] = {topology::Operand(polygon, topology::Kind::Area),
                                          topology::Operand(cutter.stretches.View(), topology::Kind::Lines)};
    const TopologyJob job(reference, operands, polygon.Attributes());
    topology::Arrangement graph(job.Frame(), topology::Sources::All, job.Progress());
    graph.Add(0, job.Features()[0]);
    graph.Add(1, job.Features()[1]);
    graph.Build();
    std::vector<uint8_t> isInside(graph.FaceCount());
    for (uint32_t face = 0; face < isInside.size(); ++face) isInside[face] = graph.FaceCover(face)[0] & 1;

    const Ways ways(graph, isInside, cutter.paths, polygon.PartCount());
    const Sides all = ways.All();
    const double tolerance = job.Frame().tolerance;
    Division division = DivisionBy(all, all, graph, tolerance);
    if (division.isContradictory) division = DivisionBy(ways.WithoutLoops(), all, graph, tolerance);
    if (!division.isDivided) {
        const PolycurveData none{.attributes = polygon.Attributes(), .areas = true};
        return {{none, none}, false, division.isContradictory};
    }
    LabelOtherParts(graph, isInside, division.labels);
    return SidesFrom(job, graph.TakeFaces(division.labels), polygon);
}

}  // namespace

AreaSides CutArea(const PolycurveView& polygon, const PolycurveView& cutter, ClosedCutter closed,
                  ISpatialReference* reference) {
    return InTopology<ITopologicalOperator>([&] {
        const Precision precision = PrecisionOf(reference);
        const WKSEnvelope extent = EnvelopeOf(cutter);
        const double tolerance = TopologyFrame(precision, extent).tolerance;
        if (closed == ClosedCutter::AsArea && AllPartsClosed(cutter, tolerance)) {
            return SidesOfArea(polygon, cutter, reference);
        }
        // Where the tolerance hangs on the extent of all, nothing may be left out.
        const bool hasOwn = HasValue(precision.Tolerance(Ordinate::XY));
        const WKSEnvelope place = EnvelopeOf(polygon), reach = Expanded(place, topology::kFarthestMove * tolerance);
        return SidesOfLines(polygon, PassagesAt(hasOwn ? reach : Union(place, extent), cutter), reference);
    });
}

}  // namespace ZEPH::operators
