#include "operators/topologybridge/TopologyOverlays.h"

#include <algorithm>

#include "math/polycurves/PolycurveMeasures.h"
#include "operators/topologybridge/ArcOverlays.h"
#include "operators/topologybridge/CoveredDiscs.h"
#include "operators/topologybridge/NearbyParts.h"
#include "operators/topologybridge/TopologySimplify.h"
#include "topology/base/ZOrder.h"

namespace ZEPH::operators {

using topology::Kind;
using topology::Operation;

// Simple polygons that lie apart stand side by side as they are.
static bool AreApart(const WKSEnvelope& first, const WKSEnvelope& second, ISpatialReference* reference) {
    const double tolerance = TopologyFrame(PrecisionOf(reference), Union(first, second)).tolerance;
    return Disjoint(Expanded(first, topology::kFarthestMove * tolerance), second);
}

// Where curves have hardly the tolerance between them, what came back in the place of lines may need another pass.
static PolycurveData MadeSimple(PolycurveData&& result, std::span<const topology::Operand> operands,
                                ISpatialReference* reference, topology::Joining joining) {
    const auto hasCurves = [](const topology::Operand& operand) { return operand.view.HasCurves(); };
    if (std::ranges::none_of(operands, hasCurves)) return std::move(result);
    std::optional<PolycurveData> simple =
        TopologySimplifyShape(result.View(), reference, joining, MovedEnds::LeadAside);
    return simple ? std::move(*simple) : std::move(result);
}

static PolycurveData UniteAtOnce(std::span<const topology::Operand> polygons, ISpatialReference* reference,
                                 uint32_t attributes, const topology::Progress& progress) {
    const TopologyJob job(reference, polygons, attributes);
    return MadeSimple(job.Take(topology::Unite(job.Frame(), job.Features(), progress), Kind::Area, attributes),
                      polygons, reference, topology::Joining::AlongSources);
}

static std::vector<topology::Operand> SortedByPosition(std::span<const topology::Operand> polygons) {
    std::vector<WKSPoint> positions;
    for (const topology::Operand& polygon : polygons) {
        positions.push_back(polygon.view.IsEmpty() ? WKSPoint{0, 0} : polygon.view.points.front());
    }
    std::vector<topology::Operand> sorted;
    for (uint32_t i : topology::ZOrderOf(positions)) sorted.push_back(polygons[i]);
    return sorted;
}

// Unites neighbours first, so that whatever lies inside of the union is dropped early. Where arcs cannot stay whole, it is
// only for the few areas of one group that lines take their place.
static PolycurveData UniteNeighbours(std::span<const topology::Operand> polygons, ISpatialReference* reference,
                                     const topology::Progress& progress) {
    constexpr size_t kGroup = 8;
    size_t done = 0, toDo = 1;  // groups
    for (size_t left = polygons.size(); left > kGroup; toDo += left) left = (left + kGroup - 1) / kGroup;
    topology::Progress ofAll;
    if (progress) ofAll = [&](double) { return progress(static_cast<double>(done) / static_cast<double>(toDo)); };
    ArcOverlays overlays(polygons, reference, ofAll);
    std::vector<topology::Operand> areas = SortedByPosition(polygons);
    std::vector<PolycurveData> united;
    do {
        std::vector<PolycurveData> next;
        for (size_t i = 0; i < areas.size(); i += kGroup) {
            const std::span group = std::span(areas).subspan(i, std::min(kGroup, areas.size() - i));
            std::optional<PolycurveData> one = overlays.Make(Operation::Union, group, {});
            next.push_back(one ? std::move(*one) : UniteAtOnce(group, reference, 0, ofAll));
            ++done;
        }
        united = std::move(next);
        areas.clear();
        for (const PolycurveData& area : united) areas.emplace_back(area.View(), true);
    } while (areas.size() > 1);
    return InRingOrder(std::move(united.front()));
}

PolycurveData UnionOf(std::span<const topology::Operand> polygons, ISpatialReference* reference, uint32_t attributes,
                      const topology::Progress& progress) {
    if (polygons.size() == 2) {
        return OverlayOf({.operation = topology::Operation::Union,
                          .dimension = GeometryDimension::Areas,
                          .attributes = attributes,
                          .kept = attributes},
                         reference, polygons[0], polygons[1], progress);
    }
    if (attributes == 0 && HaveManyCurves(polygons)) {
        return UniteNeighbours(WithoutCoveredDiscs(polygons), reference, progress);
    }
    return UniteAtOnce(polygons, reference, attributes, progress);
}

// An intersection leaves out the parts that lie far from the other operand, where a difference may not. What the two make of one
// area has to fit, and so these parts do not count, unless there are so many of them that they would take long with arcs.
static bool HaveManyCurvesNearby(const PolycurveView& first, const PartBoxes& boxesOfFirst, const PolycurveView& second,
                                 const PartBoxes& boxesOfSecond) {
    constexpr size_t kVeryMany = 10'000;  // vertices
    const bool countsAll = first.points.size() + second.points.size() > kVeryMany;
    size_t curves = 0, segments = 0;
    const auto count = [&](const PolycurveView& view, const PartBoxes& boxes, const WKSEnvelope& other) {
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (!countsAll && Disjoint(boxes.parts[part], other)) continue;
            curves += view.CurvesFrom(view.PartStart(part), view.PartEnd(part)).size();
            segments += view.Part(part).size();
        }
    };
    count(first, boxesOfFirst, boxesOfSecond.all);
    count(second, boxesOfSecond, boxesOfFirst.all);
    return AreManyCurves(curves, segments);
}

PolycurveData OverlayOf(const TopologyOverlay& overlay, ISpatialReference* reference, const topology::Operand& first,
                        const topology::Operand& second, const topology::Progress& progress) {
    const bool takesAway = overlay.operation == Operation::Difference;
    PartBoxes boxesOfFirst(first.view), boxesOfSecond(second.view);
    const WKSEnvelope extentOfFirst = boxesOfFirst.all, extentOfSecond = boxesOfSecond.all;
    if (takesAway || overlay.operation == Operation::Intersection) {
        for (const topology::Operand* operand : {&second, &first}) {
            const bool isSecond = operand == &second;
            if (operand->kind == Kind::Points || (takesAway && !isSecond)) continue;
            const auto nearby = PartsNear(isSecond ? extentOfFirst : extentOfSecond, operand->view,
                                          isSecond ? boxesOfSecond : boxesOfFirst, reference);
            if (!nearby) continue;
            topology::Operand reduced = *operand;
            reduced.view = nearby->View();
            return OverlayOf(overlay, reference, isSecond ? first : reduced, isSecond ? reduced : second, progress);
        }
    }
    const bool isInBoth = overlay.operation == Operation::Intersection;
    const bool keepsArcs = overlay.dimension == GeometryDimension::Areas && overlay.kept == 0 &&
                           HaveManyCurvesNearby(first.view, boxesOfFirst, second.view, boxesOfSecond);
    if (!isInBoth && overlay.dimension == GeometryDimension::Areas && first.isSimple && second.isSimple) {
        if (!takesAway && AreApart(extentOfFirst, extentOfSecond, reference)) {
            PolycurveData both{.attributes = overlay.kept, .areas = true};
            for (const topology::Operand* polygon : {&first, &second}) both.Append(polygon->view);
            both.PutAttributes(overlay.kept);
            return both;
        }
        // Of large areas, only what lies near the other one takes part.
        if (const auto areas =
                DivideByPlace(first.view, std::move(boxesOfFirst), second.view, std::move(boxesOfSecond), reference)) {
            const topology::Operand a((*areas)[0].nearby.View(), true), b((*areas)[1].nearby.View(), true);
            const std::span kept = std::span(*areas).first(takesAway ? 1 : 2);
            PolycurveData result = OverlayOf(overlay, reference, a, b, progress);
            for (const DividedArea& area : kept) result.Append(area.holes.View());
            if (std::ranges::any_of(kept, [](const DividedArea& area) { return !area.holes.IsEmpty(); })) {
                result = InRingOrder(std::move(result));
            }
            for (const DividedArea& area : kept) result.Append(area.rest.View());
            result.PutAttributes(overlay.kept);
            return result;
        }
    }
    topology::Operand operands[] = {first, second};
    if (isInBoth) operands[0].window = extentOfSecond;
    if (isInBoth || takesAway) operands[1].window = extentOfFirst;
    if (keepsArcs) {
        std::optional<PolycurveData> areas =
            ArcOverlays(operands, reference, progress).Make(overlay.operation, {&first, 1}, {&second, 1});
        if (areas) return InRingOrder(std::move(*areas));
    }
    const bool hasPoints = first.kind == Kind::Points || second.kind == Kind::Points;
    const TopologyJob job(reference, operands, overlay.attributes);
    const topology::Joining joining =
        overlay.leaveCut ? topology::Joining::CutAtNodes : topology::Joining::AlongSources;
    const auto overlaid = [&](std::span<const topology::Feature> a, std::span<const topology::Feature> b, Kind lowest) {
        return topology::Overlay(job.Frame(), overlay.operation, a, b, lowest, progress, joining);
    };
    const auto take = [&](topology::Shape&& shape, Kind kind) {
        PolycurveData result = job.Take(std::move(shape), kind, overlay.kept);
        return kind == Kind::Points ? result : MadeSimple(std::move(result), operands, reference, joining);
    };
    switch (overlay.dimension) {
        case GeometryDimension::Areas:
            return take(overlaid(job.Feature(0), job.Feature(1), Kind::Area).areas, Kind::Area);
        case GeometryDimension::Curves: {
            const bool areAreas = first.kind == Kind::Area && second.kind == Kind::Area;
            if (areAreas) {
                return take(topology::SharedLines(job.Frame(), job.Feature(0), job.Feature(1), progress), Kind::Lines);
            }
            return take(overlaid(job.Feature(0), job.Feature(1), Kind::Lines).lines, Kind::Lines);
        }
        default: break;
    }
    if (overlay.operation != Operation::Intersection || hasPoints) {
        return take(overlaid(job.Feature(0), job.Feature(1), Kind::Points).points, Kind::Points);
    }
    return take(topology::IntersectionPoints(job.Frame(), job.Feature(0), job.Feature(1), progress), Kind::Points);
}

PolycurveData MergedLines(ISpatialReference* reference, const topology::Operand& before, const topology::Operand& edit1,
                          const topology::Operand& edit2) {
    const topology::Operand operands[] = {before, edit1, edit2};
    const TopologyJob job(reference, operands, edit1.view.Attributes());
    const std::span<const topology::Feature> lines = job.Features();
    topology::Shape merged = topology::MergeLines(job.Frame(), lines[0], lines[1], lines[2], job.Progress());
    return MadeSimple(job.Take(std::move(merged), Kind::Lines), operands, reference, topology::Joining::AlongSources);
}

}  // namespace ZEPH::operators
