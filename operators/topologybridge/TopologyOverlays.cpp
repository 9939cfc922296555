#include "operators/topologybridge/TopologyOverlays.h"

#include "math/polycurves/PolycurveMeasures.h"

namespace ZEPH::operators {

using topology::Kind;
using topology::Operation;

// Simple polygons that lie apart stand side by side as they are.
static bool AreApart(ISpatialReference* reference, const TopologyOperand& a, const TopologyOperand& b) {
    constexpr double kMargin = 8;  // in tolerances: as far as points may move
    if (!a.isSimple || !b.isSimple) return false;
    const WKSEnvelope first = EnvelopeOf(a.view), second = EnvelopeOf(b.view);
    const double tolerance = TopologyFrame(PrecisionOf(reference), Union(first, second)).tolerance;
    return Disjoint(Expanded(first, kMargin * tolerance), second);
}

PolycurveData UnionOf(std::span<const TopologyOperand> polygons, ISpatialReference* reference, uint32_t attributes) {
    if (polygons.size() == 2) {
        return OverlayOf({.operation = topology::Operation::Union,
                          .dimension = GeometryDimension::Areas,
                          .attributes = attributes,
                          .kept = attributes},
                         reference, polygons[0], polygons[1]);
    }
    const TopologyJob job(reference, polygons, attributes);
    return job.Take(topology::Unite(job.Frame(), job.Features(), job.Progress()), Kind::Area, attributes);
}

PolycurveData OverlayOf(const TopologyOverlay& overlay, ISpatialReference* reference, const TopologyOperand& first,
                        const TopologyOperand& second) {
    const bool unites = overlay.operation == Operation::Union || overlay.operation == Operation::SymmetricDifference;
    if (unites && overlay.dimension == GeometryDimension::Areas && AreApart(reference, first, second)) {
        PolycurveData both{.attributes = overlay.kept, .areas = true};
        for (const TopologyOperand* polygon : {&first, &second}) both.Append(polygon->view);
        both.PutAttributes(overlay.kept);
        return both;
    }
    const TopologyOperand operands[] = {first, second};
    const bool hasPoints = first.kind == Kind::Points || second.kind == Kind::Points;
    const TopologyJob job(reference, operands, overlay.attributes);
    const topology::Joining joining =
        overlay.leaveCut ? topology::Joining::CutAtNodes : topology::Joining::AlongSources;
    const auto overlaid = [&](std::span<const topology::Feature> a, std::span<const topology::Feature> b, Kind lowest) {
        return topology::Overlay(job.Frame(), overlay.operation, a, b, lowest, job.Progress(), joining);
    };
    const auto take = [&](topology::Shape&& shape, Kind kind) {
        return job.Take(std::move(shape), kind, overlay.kept);
    };
    const topology::Feature outlines[] = {job.Outline(0), job.Outline(1)};
    switch (overlay.dimension) {
        case GeometryDimension::Areas:
            return take(overlaid(job.Feature(0), job.Feature(1), Kind::Area).areas, Kind::Area);
        case GeometryDimension::Curves: {
            const bool areAreas = first.kind == Kind::Area && second.kind == Kind::Area;
            if (areAreas) return take(overlaid({outlines, 1}, {outlines + 1, 1}, Kind::Lines).lines, Kind::Lines);
            return take(overlaid(job.Feature(0), job.Feature(1), Kind::Lines).lines, Kind::Lines);
        }
        default: break;
    }
    if (overlay.operation != Operation::Intersection || hasPoints) {
        return take(overlaid(job.Feature(0), job.Feature(1), Kind::Points).points, Kind::Points);
    }
    return take(topology::IntersectionPoints(job.Frame(), {outlines, 1}, {outlines + 1, 1}, job.Progress()),
                Kind::Points);
}

}  // namespace ZEPH::operators
