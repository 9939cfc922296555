// Two edits of one geometry in one.

#include <algorithm>
#include <functional>

#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorBodies.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/polycurves/StrayVertices.h"
#include "math/search/PointIndex.h"
#include "operators/environment/EnvironmentBodies.h"
#include "operators/relational/Operand.h"
#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "runtime/ErrorReporter.h"
#include "spatialref/precision/Grid.h"
#include "zeph/Polycurves.h"

namespace ZEPH::operators {

namespace {

using Operator = HRESULT (*)(bool, IGeometry*, IGeometry*, IGeometry**);

ComPtr<IGeometry> Made(Operator combine, const ComPtr<IGeometry>& a, const ComPtr<IGeometry>& b) {
    ComPtr<IGeometry> result;
    Check(combine(false, a.Get(), b.Get(), result.Receive()));
    return result;
}

void RequireApart(const ComPtr<IGeometry>& a, const ComPtr<IGeometry>& b, const Failure& failure) {
    VARIANT_BOOL areApart = VARIANT_FALSE;
    Check(Disjoint(a.Get(), b.Get(), Space::Plane, &areApart));
    if (!areApart) throw FailedCall{PostOperatorError(IConstructMerge::Id, failure)};
}

// What both edits have, and what one of them has that was not there before.
ComPtr<IGeometry> MergedAreas(const ComPtr<IGeometry>& before, const ComPtr<IGeometry>& one,
                              const ComPtr<IGeometry>& other) {
    ComPtr<IGeometry> common;
    Check(Intersect(false, one.Get(), other.Get(), GeometryDimension::Areas, common.Receive()));
    return Made(Union, common, Made(Difference, Made(Union, one, other), before));
}

ComPtr<IGeometry> MergedPolylines(const ComPtr<IGeometry>& before, const ComPtr<IGeometry>& one,
                                  const ComPtr<IGeometry>& other) {
    Operand operands[] = {Operand(*before), Operand(*one), Operand(*other)};
    ISpatialReference* reference = nullptr;
    for (const Operand& operand : operands) {
        if (!reference) reference = operand.Reference();
    }
    std::vector<topology::Operand> lines;
    for (Operand& operand : operands) lines.push_back(operand.ForOverlays(operands[1].Awareness(), reference));
    PolycurveData merged =
        InTopology<IConstructMerge>([&] { return MergedLines(reference, lines[0], lines[1], lines[2]); });
    return ComPtr<IGeometry>(NewPolycurve(std::move(merged), reference)->This());
}

bool HasSameValues(const VertexAttributeRecord& a, const VertexAttributeRecord& b) {
    return IsSameValue(a.z, b.z) && IsSameValue(a.m, b.m) && a.id == b.id;
}

// The vertices of the base or of an edit, by position. `reach` is as far as overlays move them.
class Vertices {
public:
    Vertices(IGeometry& geometry, double reach) : view_(ViewOf(geometry)), index_(view_.points), reach_(reach) {}

    uint32_t Attributes() const { return view_.Attributes(); }

    // The different values of the vertices at the nearest position, and of those beside these on the way: a riser may lean. None
    // without a vertex there.
    std::vector<VertexAttributeRecord> ValuesAt(const WKSPoint& p) const {
        const std::vector<uint32_t> near = index_.Within(reach_, p);
        const auto distance = [&](uint32_t vertex) { return Distance(p, view_.points[vertex]); };
        const double least = near.empty() ? 0 : distance(*std::ranges::min_element(near, {}, distance));
        std::vector<VertexAttributeRecord> found;
        const auto isNext = [&](uint32_t a, uint32_t b) {  // of the same part
            return a + 1 == b && view_.PartOfVertex(a) == view_.PartOfVertex(b);
        };
        for (auto row = near.begin(), end = row; row != near.end(); row = end) {
            end = std::adjacent_find(row, near.end(), std::not_fn(isNext));
            if (end != near.end()) ++end;
            if (std::none_of(row, end, [&](uint32_t vertex) { return distance(vertex) == least; })) continue;
            for (const uint32_t vertex : std::span(row, end)) {
                const VertexAttributeRecord values = view_.AttributesAt(vertex);
                const auto isSame = [&](const VertexAttributeRecord& other) { return HasSameValues(values, other); };
                if (std::ranges::none_of(found, isSame)) found.push_back(values);
            }
        }
        return found;
    }

    // The segment between two neighbouring vertices that has a whole stretch on it, turned the same way.
    std::optional<AnySegment> SegmentAlong(const PolycurveView& stretch, const Tolerances& tolerances) const {
        const auto isAlong = [&](const AnySegment& segment) {
            const auto isOn = [&](const WKSPoint& p) {
                return topology::kFarthestMove * reach_ >=
                       std::visit([&](const auto& core) { return core.Nearest(p, ExtendNowhere, {}).distance; },
                                  segment);
            };
            return std::ranges::all_of(stretch.points, isOn) &&
                   std::ranges::all_of(Segments(stretch), [&](const PolySegment& piece) {
                       return isOn(VisitCore(piece, tolerances, [](const auto& core) { return core.PointAt(0.5); }));
                   });
        };
        const WKSPoint &first = stretch.points.front(), &last = stretch.points.back();
        for (const uint32_t vertex : index_.Within(reach_, first)) {
            const size_t part = view_.PartOfVertex(vertex);
            for (const bool isForward : {true, false}) {
                if (isForward ? vertex + size_t{1} == view_.PartEnd(part) : vertex == view_.PartStart(part)) continue;
                if (!(reach_ >= Distance(view_.points[isForward ? vertex + 1 : vertex - 1], last))) continue;
                AnySegment segment = CoreOf(SegmentFrom(view_, isForward ? vertex : vertex - 1), tolerances);
                if (!isForward) std::visit([](auto& core) { core.Reverse(); }, segment);
                if (isAlong(segment)) return segment;
            }
        }
        return std::nullopt;
    }

private:
    const GeometryView view_;
    const PointIndex index_;
    const double reach_;
};

// Where only the second edit has changed a value, that one counts, else that of the first.
void PutValues(PolycurveData& data, size_t vertex, uint32_t types, const VertexAttributeRecord& before,
               const VertexAttributeRecord& first, const VertexAttributeRecord& second) {
    const auto put = [&](VertexAttributeType type, auto& column, auto value) {
        if (!(types & type)) return;
        const double was = before.*value, one = first.*value, other = second.*value;
        const bool isSecond = IsSameValue(one, was) && !IsSameValue(other, was);
        column[vertex] = isSecond ? second.*value : first.*value;
    };
    put(kVertexZ, data.zs, &VertexAttributeRecord::z);
    put(kVertexM, data.ms, &VertexAttributeRecord::m);
    put(kVertexID, data.ids, &VertexAttributeRecord::id);
}

// Where the pieces of a line end at a vertex that nobody has drawn, their values may differ by what lies between the edits there.
// With the same ones they become one line again.
void JoinValuesAtBreaks(PolycurveData& data, const std::vector<bool>& isBreak) {
    const PolycurveView view = data.View();
    std::vector<uint32_t> ends;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        for (const size_t end : {view.PartStart(part), view.PartEnd(part) - 1}) {
            if (isBreak[end]) ends.push_back(static_cast<uint32_t>(end));
        }
    }
    const auto positionOf = [&](uint32_t end) { return std::pair(view.points[end].x, view.points[end].y); };
    std::ranges::sort(ends, {}, positionOf);
    for (size_t first = 0, last; first < ends.size(); first = last) {
        last = first + 1;
        while (last < ends.size() && positionOf(ends[last]) == positionOf(ends[first])) ++last;
        if (last != first + 2) continue;
        for (std::vector<double>* column : {&data.zs, &data.ms}) {
            if (!column->empty()) (*column)[ends[first + 1]] = (*column)[ends[first]];
        }
        if (!data.ids.empty()) data.ids[ends[first + 1]] = data.ids[ends[first]];
    }
}

// Overlays see positions alone. They leave vertices where an edit begins and ends, and take values from the operand that
// comes first, though it may be the other one that has changed them. Here the merge gets the vertices of the edits.
void TakeVertices(PolyBase& merged, IGeometry& base, IGeometry& edit1, IGeometry& edit2) {
    const ToleranceScope tolerances(merged.This());
    // By the tolerance, and then to their grid. What has moved farther is another vertex.
    const topology::Frame frame = TopologyFrame(PrecisionOf(SpatialReferenceOf(*merged.This()).Get()), merged.Extent());
    const double reach = frame.tolerance + 1 / frame.units;
    const Vertices before(base, reach), one(edit1, reach), other(edit2, reach);
    PolycurveData data = CopyOf(merged.View());
    const uint32_t types = data.attributes & before.Attributes() & one.Attributes() & other.Attributes();
    std::vector<bool> isStray(data.points.size()), isUndrawn(data.points.size());
    for (size_t i = 0; i < data.points.size(); ++i) {
        const WKSPoint& p = data.points[i];
        const auto old = before.ValuesAt(p), first = one.ValuesAt(p), second = other.ValuesAt(p);
        if (!first.empty() && !second.empty()) {
            if (first.size() == 1 && second.size() == 1 && old.size() <= 1) {
                PutValues(data, i, types, old.empty() ? second[0] : old[0], first[0], second[0]);
            }
            continue;
        }
        // A vertex that one edit has taken away stays only where the other one has changed its values.
        const auto& own = first.empty() ? second : first;
        isUndrawn[i] = own.empty();
        isStray[i] = own.empty() || std::ranges::is_permutation(own, old, HasSameValues);
        if (own.size() == 1) PutValues(data, i, types, own[0], own[0], own[0]);
    }
    if (!data.areas) JoinValuesAtBreaks(data, isUndrawn);
    const bool isPlanar = data.areas || !(data.attributes & kVertexM);
    if (std::ranges::find(isStray, true) != isStray.end()) {
        const auto segmentAlong = [&](const PolycurveView& stretch) {
            std::optional<AnySegment> segment;
            for (const Vertices* source : {&one, &other, &before}) {
                if (!segment) segment = source->SegmentAlong(stretch, tolerances);
            }
            return segment;
        };
        data = WithoutStrays(data.View(), isStray, isPlanar, tolerances, segmentAlong);
    }
    merged.Become(std::move(data), merged.Parts().GetSimplicity());
}

}  // namespace

HRESULT Merge(IGeometry* base, IGeometry* edit1, IGeometry* edit2, IGeometry** merged) {
    constexpr Failure kMixedKinds{GEOMETRY_E_MIXED_KINDS, 295}, kNeedsPolycurves{GEOMETRY_E_NEEDS_POLYCURVES, 296},
        kRegionsOverlap{GEOMETRY_E_EDIT_REGIONS_OVERLAP, 297}, kEditsOverlap{GEOMETRY_E_EDITS_OVERLAP, 298};
    if (!base || !edit1 || !edit2 || !merged) return E_POINTER;
    return GiveMade(merged, [&] {
        const GeometryTypeCode type = GeometryTypeOf(*base);
        if (GeometryTypeOf(*edit1) != type || GeometryTypeOf(*edit2) != type) {
            throw FailedCall{PostOperatorError(IConstructMerge::Id, kMixedKinds)};
        }
        const bool areAreas = type == GeometryTypeCode::Polygon;
        if (!areAreas && type != GeometryTypeCode::Polyline) {
            throw FailedCall{PostOperatorError(IConstructMerge::Id, kNeedsPolycurves)};
        }
        const ComPtr<IGeometry> before(base), one(edit1), other(edit2);
        const auto removed1 = Made(Difference, before, one), added1 = Made(Difference, one, before);
        const auto removed2 = Made(Difference, before, other), added2 = Made(Difference, other, before);
        if (areAreas) {
            RequireApart(Made(Union, removed1, added1), Made(Union, removed2, added2), kRegionsOverlap);
        } else {
            RequireApart(removed1, removed2, kRegionsOverlap);
            RequireApart(added1, added2, kEditsOverlap);
        }
        auto result = areAreas ? MergedAreas(before, one, other) : MergedPolylines(before, one, other);
        PolyBase* const own = OwnPolycurve(result.Get());
        if (own) TakeVertices(*own, *base, *edit1, *edit2);
        if (!areAreas) {
            // The overlays have broken the line where the edits begin and end. It is joined where both ends have the same
            // values, and only then its vertices there lie between others.
            Check(RequiredInterface<IPolyline>(result)->SimplifyNonPlanar());
            if (own) TakeVertices(*own, *base, *edit1, *edit2);
        }
        return result;
    });
}

}  // namespace ZEPH::operators
