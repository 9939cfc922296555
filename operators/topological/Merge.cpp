// Two edits of one geometry in one: a three-way merge of their vertices. Where that is contradictory, overlays merge their areas or
// lines.

#include <algorithm>
#include <optional>
#include <tuple>

#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorBodies.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/polycurves/PolycurvePositions.h"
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

// Of the base and both edits.
ComPtr<IGeometry> MergedPolylines(std::span<Operand, 3> operands, ISpatialReference* reference) {
    std::vector<topology::Operand> lines;
    for (Operand& operand : operands) lines.push_back(operand.ForOverlays(operands[1].Awareness(), reference));
    PolycurveData merged =
        InTopology<IConstructMerge>([&] { return MergedLines(reference, lines[0], lines[1], lines[2]); });
    return ComPtr<IGeometry>(NewPolycurve(std::move(merged), reference)->This());
}

// Merging vertices

// A stretch of a part, by its first and last vertex.
struct Stretch {
    const PolycurveView& view;
    size_t first, last;

    PolycurveData Copy() const { return RunOf(view, first, last + 1); }
};

bool AreEqual(const Stretch& a, const Stretch& b, double tolerance) {
    if (a.last - a.first != b.last - b.first) return false;
    for (size_t i = a.first, k = b.first; i <= a.last; ++i, ++k) {
        if (!(tolerance >= Distance(a.view.points[i], b.view.points[k]))) return false;
        if (i == a.last) break;
        const CurveRecord *const one = a.view.CurveAt(i), *const other = b.view.CurveAt(k);
        if (one && other ? one->content != other->content : one != other) return false;
    }
    return true;
}

// Where only the second edit has changed a value, that one counts, else that of the first.
void PutValues(PolycurveData& data, size_t vertex, const VertexAttributeRecord& before,
               const VertexAttributeRecord& first, const VertexAttributeRecord& second) {
    const auto put = [&](auto& column, auto value) {
        if (column.empty()) return;
        const double was = before.*value, one = first.*value, other = second.*value;
        const bool isSecond = IsSameValue(one, was) && !IsSameValue(other, was);
        column[vertex] = isSecond ? second.*value : first.*value;
    };
    put(data.zs, &VertexAttributeRecord::z);
    put(data.ms, &VertexAttributeRecord::m);
    put(data.ids, &VertexAttributeRecord::id);
}

// For each vertex of the base, the one of an edit at its place, if there is any. They are in order along both.
std::vector<std::optional<size_t>> FindVertices(const PolycurveView& base, const PolycurveView& edit,
                                                double tolerance) {
    const PointIndex index(edit.points);
    std::vector<std::optional<size_t>> found(base.points.size());
    for (size_t i = 0, next = 0; i < found.size(); ++i) {
        const std::vector<uint32_t> near = index.Within(tolerance, base.points[i]);
        const auto vertex = std::ranges::lower_bound(near, next);
        if (vertex == near.end()) continue;
        found[i] = *vertex;
        next = *found[i] + 1;
    }
    return found;
}

// Between two vertices that all three have, the edit counts that differs from the base. Nothing where both do.
std::optional<PolycurveData> MergedPart(const PolycurveView& base, const PolycurveView& edit1,
                                        const PolycurveView& edit2, double tolerance) {
    if (base.IsEmpty() || edit1.IsEmpty() || edit2.IsEmpty()) return std::nullopt;
    const auto inEdit1 = FindVertices(base, edit1, tolerance), inEdit2 = FindVertices(base, edit2, tolerance);
    PolycurveData merged;
    size_t start = 0, start1 = 0, start2 = 0;
    const auto mergeUpTo = [&](size_t end, size_t end1, size_t end2) {
        const Stretch before{base, start, end}, one{edit1, start1, end1}, other{edit2, start2, end2};
        const bool isSecond = AreEqual(before, one, tolerance);
        if (!isSecond && !AreEqual(before, other, tolerance)) return false;
        const PolycurveData stretch = (isSecond ? other : one).Copy();
        if (merged.points.empty()) merged = stretch;
        else ContinueWith(merged, stretch.View());
        std::tie(start, start1, start2) = std::tie(end, end1, end2);
        return true;
    };
    for (size_t i = 0; i < base.points.size(); ++i) {
        if (!inEdit1[i] || !inEdit2[i]) continue;
        const size_t i1 = *inEdit1[i], i2 = *inEdit2[i];
        if (!mergeUpTo(i, i1, i2)) return std::nullopt;
        merged.points.back() = base.points[i];
        PutValues(merged, merged.points.size() - 1, base.AttributesAt(i), edit1.AttributesAt(i1),
                  edit2.AttributesAt(i2));
    }
    if (!mergeUpTo(base.points.size() - 1, edit1.points.size() - 1, edit2.points.size() - 1)) return std::nullopt;
    return merged;
}

PolycurveData TurnedTo(const PolycurveView& ring, size_t start) {
    PolycurveData turned = RunOf(ring, start, ring.points.size());
    ContinueWith(turned, RunOf(ring, 0, start + 1).View());
    return turned;
}

// From a vertex that all three have.
std::optional<PolycurveData> MergedRing(const PolycurveView& base, const PolycurveView& edit1,
                                        const PolycurveView& edit2, double tolerance) {
    const PointIndex inEdit1(edit1.points), inEdit2(edit2.points);
    for (size_t i = 0; i < base.points.size(); ++i) {
        const auto one = inEdit1.Within(tolerance, base.points[i]), other = inEdit2.Within(tolerance, base.points[i]);
        if (one.empty() || other.empty()) continue;
        return MergedPart(TurnedTo(base, i).View(), TurnedTo(edit1, one[0]).View(), TurnedTo(edit2, other[0]).View(),
                          tolerance);
    }
    return std::nullopt;
}

// Both edits come from one base: nearly all vertices are the same in all three. Nothing where parts don't correspond.
std::optional<PolycurveData> MergedVertices(const PolycurveView& base, const PolycurveView& edit1,
                                            const PolycurveView& edit2, double tolerance) {
    PolycurveData merged{.attributes = edit1.Attributes(), .areas = base.areas};
    for (const PolycurveView* other : {&base, &edit2}) {
        if (other->PartCount() != edit1.PartCount() || other->Attributes() != edit1.Attributes()) return std::nullopt;
    }
    for (size_t part = 0; part < base.PartCount(); ++part) {
        const auto own = (base.areas ? MergedRing : MergedPart)(base.PartView(part), edit1.PartView(part),
                                                                edit2.PartView(part), tolerance);
        if (!own) return std::nullopt;
        merged.Append(own->View());
    }
    return merged;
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
        Operand operands[] = {Operand(*base), Operand(*edit1), Operand(*edit2)};
        ISpatialReference* reference = nullptr;
        for (const Operand& operand : operands) {
            if (!reference) reference = operand.Reference();
        }
        std::optional<PolycurveData> vertices = InTopology<IConstructMerge>([&] {
            const double tolerance = TopologyFrame(PrecisionOf(reference), operands[0].Extent()).tolerance;
            return MergedVertices(operands[0].View(), operands[1].View(), operands[2].View(), tolerance);
        });
        ComPtr<IGeometry> result;
        if (vertices) result = ComPtr<IGeometry>(NewPolycurve(std::move(*vertices), reference)->This());
        else if (areAreas) result = MergedAreas(before, one, other);
        else result = MergedPolylines(operands, reference);
        Check(areAreas ? RequiredInterface<ITopologicalOperator>(result)->Simplify()
                       : RequiredInterface<IPolyline>(result)->SimplifyNonPlanar());
        return result;
    });
}

}  // namespace ZEPH::operators
