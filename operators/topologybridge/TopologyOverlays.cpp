#include "operators/topologybridge/TopologyOverlays.h"

#include "math/polycurves/PolycurveMeasures.h"
#include "operators/topologybridge/TopologySimplify.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

using topology::Kind;
using topology::Operation;

static PolycurveData TakeAreas(const TopologyJob& job, topology::Shape&& shape, uint32_t attributes,
                               ISpatialReference* reference) {
    PolycurveData areas = job.Take(std::move(shape), Kind::Area, attributes);
    if (!job.HaveSlivers() || areas.curves.empty()) return areas;
    std::optional<PolycurveData> simple = TopologySimplifyShape(areas.View(), reference);
    return simple ? std::move(*simple) : areas;
}

// Simple polygons that lie apart stand side by side as they are.
static bool AreApart(ISpatialReference* reference, const TopologyOperand& a, const TopologyOperand& b) {
    constexpr double kMargin = 8;  // in tolerances: as far as points may move
    if (!a.isSimple || !b.isSimple) return false;
    const WKSEnvelope first = EnvelopeOf(a.view), second = EnvelopeOf(b.view);
    const double tolerance = TopologyFrame(PrecisionOf(reference), Union(first, second)).tolerance;
    return Disjoint(Expanded(first, kMargin * tolerance), second);
}

PolycurveData TopologyUnionPolygons(AreaMode mode, ISpatialReference* reference,
                                    std::span<const TopologyOperand> polygons, uint32_t attributes) {
    if (polygons.size() == 2 && AreApart(reference, polygons[0], polygons[1])) {
        PolycurveData both{.attributes = attributes, .areas = true};
        for (const TopologyOperand& polygon : polygons) both.Append(polygon.view);
        both.PutAttributes(attributes);
        return both;
    }
    const TopologyJob job(reference, polygons, attributes);
    if (polygons.size() != 2) {
        return TakeAreas(job, topology::Unite(job.Frame(), job.Features(), job.Progress()), attributes, reference);
    }
    const Operation operation = mode == AreaMode::Create ? Operation::SymmetricDifference : Operation::Union;
    return TakeAreas(
        job,
        topology::Overlay(job.Frame(), operation, job.Feature(0), job.Feature(1), Kind::Area, job.Progress()).areas,
        attributes, reference);
}

static Operation OperationOf(TopologyOperation operation) {
    switch (operation) {
        case TopologyOperation::Intersection: return Operation::Intersection;
        case TopologyOperation::Difference: return Operation::Difference;
        case TopologyOperation::SymmetricDifference: return Operation::SymmetricDifference;
    }
    throw topology::kWrongKind;
}

PolycurveData TopologyIntersect(const TopologyOverlay& overlay, ISpatialReference* reference,
                                const TopologyOperand& first, const TopologyOperand& second) {
    const TopologyOperand operands[] = {first, second};
    const bool hasPoints = first.kind == Kind::Points || second.kind == Kind::Points;
    const TopologyJob job(reference, operands, overlay.attributes);
    const topology::Joining joining =
        overlay.leaveCut ? topology::Joining::CutAtNodes : topology::Joining::AlongSources;
    const auto overlaid = [&](std::span<const topology::Feature> a, std::span<const topology::Feature> b, Kind lowest) {
        return topology::Overlay(job.Frame(), OperationOf(overlay.operation), a, b, lowest, job.Progress(), joining);
    };
    const auto take = [&](topology::Shape&& shape, Kind kind) {
        return job.Take(std::move(shape), kind, overlay.kept);
    };
    const topology::Feature outlines[] = {job.Outline(0), job.Outline(1)};
    switch (overlay.dimension) {
        case GeometryDimension::Areas:
            return TakeAreas(job, overlaid(job.Feature(0), job.Feature(1), Kind::Area).areas, overlay.kept, reference);
        case GeometryDimension::Curves: {
            const bool areAreas = first.kind == Kind::Area && second.kind == Kind::Area;
            if (areAreas) return take(overlaid({outlines, 1}, {outlines + 1, 1}, Kind::Lines).lines, Kind::Lines);
            return take(overlaid(job.Feature(0), job.Feature(1), Kind::Lines).lines, Kind::Lines);
        }
        default: break;
    }
    if (overlay.operation != TopologyOperation::Intersection || hasPoints) {
        return take(overlaid(job.Feature(0), job.Feature(1), Kind::Points).points, Kind::Points);
    }
    return take(topology::IntersectionPoints(job.Frame(), {outlines, 1}, {outlines + 1, 1}, job.Progress()),
                Kind::Points);
}

}  // namespace ZEPH::operators
