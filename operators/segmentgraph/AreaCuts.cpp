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

// The vertices of a line from where it comes near something to where it leaves for good, and the ways on which it is away
// between.
struct Stretch {
    size_t first = 0, last = 0;
    WKSEnvelope away = kEmptyEnvelope;
};

Stretch StretchNear(const WKSEnvelope& place, const PolycurveView& lines, size_t part) {
    Stretch stretch;
    WKSEnvelope away = kEmptyEnvelope;  // since the last segment that is near
    for (const PolySegment& segment : Segments(lines, part, part + 1)) {
        const WKSEnvelope extent = VisitCore(segment, Tolerances{}, [](const auto& core) { return core.Envelope(); });
        if (Disjoint(place, extent)) {
            if (stretch.last > 0) away = Union(away, extent);
            continue;
        }
        if (stretch.last == 0) stretch.first = segment.vertex;
        stretch.last = segment.vertex + 1;
        stretch.away = Union(stretch.away, away);
        away = kEmptyEnvelope;
    }
    return stretch;
}

// The stretches of lines that pass a polygon, with all that may cross the ways on which they leave it and come back. Nothing
// where that leaves out so little that it saves no work, and where the tolerance hangs on the extent of all.
std::optional<PolycurveData> StretchesPassing(const PolycurveView& polygon, const PolycurveView& lines,
                                              ISpatialReference* reference) {
    constexpr int kMostRounds = 16;
    const double tolerance = reference ? PrecisionOf(reference).Tolerance(Ordinate::XY) : kNoValue;
    if (!HasValue(tolerance)) return std::nullopt;
    WKSEnvelope place = Expanded(EnvelopeOf(polygon), topology::kFarthestMove * tolerance);
    for (int round = 0; round < kMostRounds; ++round) {
        PolycurveData passing{.attributes = lines.Attributes()};
        WKSEnvelope away = kEmptyEnvelope;
        for (size_t part = 0; part < lines.PartCount(); ++part) {
            const Stretch stretch = StretchNear(place, lines, part);
            if (stretch.last == 0) continue;
            away = Union(away, stretch.away);
            passing.Append(RunOf(lines, stretch.first, stretch.last + 1).View());
            if (2 * passing.points.size() > lines.points.size()) return std::nullopt;
        }
        if (IsEmpty(away)) return passing;
        place = Union(place, away);
    }
    return std::nullopt;
}

enum Label : uint32_t { kOutside = 0, kLeft = 1, kRight = 2 };

// By node: how many lines of the cutter meet there, up to 3.
std::vector<uint8_t> CountLines(const topology::Arrangement& graph) {
    std::vector<uint8_t> lines(graph.NodeCount());
    for (uint32_t edge = 0; edge < graph.EdgeCount(); ++edge) {
        if (!graph.ViewEdge(edge).line[1]) continue;
        for (const uint32_t side : {2 * edge, 2 * edge + 1}) {
            uint8_t& count = lines[graph.Origin(side)];
            count = static_cast<uint8_t>(std::min(count + 1, 3));
        }
    }
    return lines;
}

// The sides of the graph along which the cutter divides what lies left from what lies right. Where it crosses itself, it
// is not told which way leads on, so only what comes before and after counts.
std::vector<uint32_t> DividingSides(const topology::Arrangement& graph, std::span<const uint8_t> lines,
                                    const topology::PathWalks& walks, size_t firstPath) {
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

// All sides along the cutter.
std::vector<uint32_t> SidesAlong(const topology::PathWalks& walks, size_t firstPath) {
    std::vector<uint32_t> sides;
    for (size_t path = firstPath; path < walks.Count(); ++path) {
        for (const topology::PathWalks::Step& step : walks[path]) sides.push_back(step.side);
    }
    return sides;
}

// On which side of the cutter each face lies that it runs along.
struct Division {
    std::vector<uint32_t> labels;  // by face
    bool isDivided = false;
    bool isContradictory = false;
};

template <class IsInside>
Division DivisionBy(std::vector<uint32_t> sides, const topology::Arrangement& graph, const IsInside& isInside,
                    double tolerance) {
    std::ranges::sort(sides);
    sides.erase(std::ranges::unique(sides).begin(), sides.end());
    struct Lengths {
        double left = 0, right = 0;
    };
    std::vector<Lengths> lengths(graph.FaceCount());  // of the cutter, by face that lies on this side of it
    for (const uint32_t side : sides) {
        const uint32_t right = graph.FaceOf(side), left = graph.FaceOf(side ^ 1);
        if (left == right || !isInside(left) || !isInside(right)) continue;
        const double length = Distance(graph.NodePoint(graph.Origin(side)), graph.NodePoint(graph.Origin(side ^ 1)));
        lengths[left].left += length;
        lengths[right].right += length;
    }
    Division division{.labels = std::vector<uint32_t>(graph.FaceCount())};
    bool hasLeft = false, hasRight = false;
    for (uint32_t face = 0; face < lengths.size(); ++face) {
        const auto [left, right] = lengths[face];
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

enum class CutterPart : uint8_t { Stretch, Whole };

// Nothing where a stretch of a cutter crosses itself and does not divide the polygon clearly: then the rest of it counts too.
std::optional<AreaSides> SidesOf(const PolycurveView& polygon, const PolycurveView& cutter, CutterPart part,
                                 topology::Kind kind, double tolerance, ISpatialReference* reference) {
    const bool isArea = kind == topology::Kind::Area;
    const topology::Operand operands[] = {topology::Operand(polygon, topology::Kind::Area),
                                          topology::Operand(cutter, kind)};
    const TopologyJob job(reference, operands, polygon.Attributes());
    topology::Arrangement graph(job.Frame(), topology::Sources::All, job.Progress());
    graph.Add(0, job.Features()[0]);
    graph.Add(1, job.Features()[1]);
    if (isArea) Narrow(graph, job.Frame(), topology::Operation::Difference, job.Feature(0), job.Feature(1));
    graph.Build();
    const auto isInside = [&](uint32_t face) { return (graph.FaceCover(face)[0] & 1) != 0; };
    if (isArea) {
        std::vector<uint32_t> labels(graph.FaceCount());
        for (uint32_t face = 0; face < labels.size(); ++face) {
            if (isInside(face)) labels[face] = graph.FaceCover(face)[1] & 1 ? kRight : kLeft;
        }
        return SidesFrom(job, graph.TakeFaces(labels), polygon);
    }
    const topology::PathWalks walks(graph);
    const std::vector<uint8_t> lines = CountLines(graph);
    const std::vector<uint32_t> all = SidesAlong(walks, polygon.PartCount());
    const std::vector<uint32_t> dividing = DividingSides(graph, lines, walks, polygon.PartCount());
    const bool isPart = part == CutterPart::Stretch;
    if (isPart && dividing.size() < all.size()) return std::nullopt;
    Division division = DivisionBy(dividing, graph, isInside, tolerance);
    if (!division.isDivided && isPart && std::ranges::find(lines, 3) != lines.end()) return std::nullopt;
    if (!division.isDivided && !division.isContradictory) {
        // It may cross itself before the polygon and after it, or in a tangle of vertices on either border.
        Division byAll = DivisionBy(all, graph, isInside, tolerance);
        if (byAll.isDivided) division = std::move(byAll);
    }
    if (!division.isDivided) {
        const PolycurveData none{.attributes = polygon.Attributes(), .areas = true};
        return AreaSides{{none, none}, false, division.isContradictory};
    }
    LabelOtherParts(graph, isInside, division.labels);
    return SidesFrom(job, graph.TakeFaces(division.labels), polygon);
}

}  // namespace

AreaSides CutArea(const PolycurveView& polygon, const PolycurveView& cutter, ClosedCutter closed,
                  ISpatialReference* reference) {
    return InTopology<ITopologicalOperator>([&]() -> AreaSides {
        const double tolerance = TopologyFrame(PrecisionOf(reference), EnvelopeOf(cutter)).tolerance;
        const bool isArea = closed == ClosedCutter::AsArea && AllPartsClosed(cutter, tolerance);
        const topology::Kind kind = isArea ? topology::Kind::Area : topology::Kind::Lines;
        if (const auto passing = isArea ? std::nullopt : StretchesPassing(polygon, cutter, reference)) {
            auto sides = SidesOf(polygon, passing->View(), CutterPart::Stretch, kind, tolerance, reference);
            if (sides) return *std::move(sides);
        }
        return *SidesOf(polygon, cutter, CutterPart::Whole, kind, tolerance, reference);
    });
}

}  // namespace ZEPH::operators
