// Geometries as overlays see them, and collections of geometries that are made to meet exactly.

#include <deque>
#include <unordered_map>

#include "geometry/base/GeometryObject.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/RingGaps.h"
#include "geometry/polycurves/editing/Densify.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/PolycurvePositions.h"
#include "operators/environment/EnvironmentBodies.h"
#include "operators/relational/Operand.h"
#include "operators/topological/PointSets.h"
#include "operators/topologybridge/TopologyJob.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "operators/topologybridge/TopologyTolerances.h"
#include "spatialref/precision/DefaultReferences.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

namespace {

ComPtr<ISpatialReference> ReferenceFor(IGeometry& geometry) {
    if (auto own = SpatialReferenceOf(geometry)) return own;
    ComPtr<IEnvelope> envelope;
    Check(geometry.GetEnvelope(envelope.Receive()));
    return Query<ISpatialReference>(DefaultSpatialReference(RectOf(envelope.Get())));
}

}  // namespace

HRESULT DensifyForOverlays(IGeometry* geometry, IGeometry** densified, VARIANT_BOOL* hasProblem, double* tolerance,
                           BSTR* problemSource) {
    if (!geometry || !densified || !hasProblem || !tolerance || !problemSource) return E_POINTER;
    *hasProblem = VARIANT_FALSE;
    *problemSource = nullptr;
    return GiveMade(densified, [&] {
        const auto reference = ReferenceFor(*geometry);
        const TopologyTolerances deviations = TopologyTolerancesOf(*reference.Get());
        *tolerance = deviations.fine;
        const GeometryTypeCode type = GeometryTypeOf(*geometry);
        const bool isPoint = type == GeometryTypeCode::Point;
        if (isPoint || type == GeometryTypeCode::Multipoint) {
            PointSet points(*geometry);
            PointSet plain(points.awareness & kVertexID);
            plain.vertices.positions = std::move(points.vertices.positions);
            if (plain.awareness) plain.vertices.ids = std::move(points.vertices.ids);
            return isPoint ? plain.ToPoint(reference.Get()) : plain.ToMultipoint(reference.Get());
        }
        PolycurveData lines = CurvesAsLines(ViewOf(*geometry), {.maxDeviation = deviations.fine}, {});
        lines.PutAttributes(lines.attributes & kVertexID);
        return ComPtr<IGeometry>(NewPolycurve(std::move(lines), reference.Get(), PolyBase::Simplicity::Known)->This());
    });
}

namespace {

// The polylines or polygons in a bag. An outsider's class is not changed in place, so it is refused.
std::vector<PolyBase*> MembersOf(IGeometry& bag, GeometryTypeCode type, std::vector<ComPtr<IGeometry>>& kept) {
    const auto members = Query<IGeometryCollection>(&bag);
    if (GeometryTypeOf(bag) != GeometryTypeCode::GeometryBag || !members) throw topology::kWrongKind;
    int32_t count = 0;
    Check(members->GeometryCount(&count));
    std::vector<PolyBase*> found;
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IGeometry> member;
        Check(members->GetGeometry(i, member.Receive()));
        PolyBase* const own = OwnPolycurve(member.Get());
        if (!own || GeometryTypeOf(*member) != type) throw topology::kWrongKind;
        found.push_back(own);
        kept.push_back(std::move(member));
    }
    return found;
}

}  // namespace

struct IntegratedOperand {
    size_t operand;
    PolycurveData data;
};

// The same with a vertex at each break.
static PolycurveData Broken(const PolycurveView& view, std::span<const topology::CurveVertex> breaks) {
    PolycurveData result{.attributes = view.Attributes(), .areas = view.areas};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        result.StartPart();
        if (view.PartStart(part) == view.PartEnd(part)) continue;
        result.Add(view.points[view.PartStart(part)], view.AttributesAt(view.PartStart(part)));
        for (const PolySegment& segment : Segments(view, part, part + 1)) {
            const SegmentAttributeBlock ends = AttributesOf(view, segment);
            VisitCore(segment, Tolerances{}, [&](const auto& whole) {
                SegmentPosition start{0, whole.from};
                for (; !breaks.empty() && breaks[0].segment == segment.vertex; breaks = breaks.subspan(1)) {
                    const SegmentPosition end{breaks[0].parameter, breaks[0].point};
                    VertexAttributeRecord values = ends.from;
                    const double ratio = whole.RatioAt(end.parameter);
                    values.z += ratio * (ends.to.z - values.z);
                    values.m += ratio * (ends.to.m - values.m);
                    values.id = 0;
                    result.AddCurve(whole.Stretch(start, end), values);
                    start = end;
                }
                result.AddCurve(start.parameter == 0 ? whole : whole.Stretch(start, {1, whole.to}), ends.to);
            });
        }
    }
    return result;
}

// The vertices at which the parts of a line or area start, or its heights or measures jump. Nothing where these don't.
static std::vector<int32_t> DivisionAtJumps(const PolycurveView& view, ISpatialReference* reference) {
    if (view.areas && !AllPartsClosed(view, 0)) return {};
    auto starts = PartStartsAtJumps(view, kVertexZ | kVertexM, reference);
    if (starts.size() == view.PartCount()) starts.clear();
    return starts;
}

// Joins the pieces of a line or area that was divided at its jumps: there it has two vertices at one position. `numbers` has the
// piece that each part is. Missing ones have no length, and become one more vertex.
static PolycurveData Rejoined(const PolycurveData& pieces, std::span<const uint32_t> numbers,
                              const PolycurveView& divided, std::span<const int32_t> partStarts) {
    PolycurveData line{.attributes = pieces.attributes, .areas = divided.areas};
    const PolycurveView parts = pieces.View();
    size_t number = 0, found = 0;  // of the next piece, and the next that has a length
    for (size_t part = 0; part < partStarts.size(); ++part) {
        const auto first = static_cast<size_t>(partStarts[part]);
        const size_t end =
            part + 1 < partStarts.size() ? static_cast<size_t>(partStarts[part + 1]) : divided.points.size();
        if (first == end) continue;
        line.StartPart();
        const bool hasLength = found < numbers.size() && divided.PartStart(numbers[found]) < end;
        WKSPoint place = hasLength ? parts.Part(found).front() : divided.points[first];
        for (; number < divided.PartCount() && divided.PartStart(number) < end; ++number) {
            if (found < numbers.size() && numbers[found] == number) {
                line.Add(parts.Part(found).front(), parts.AttributesAt(parts.PartStart(found)));
                ContinueWith(line, parts.PartView(found++));
                place = line.points.back();
            } else {
                line.Add(place, divided.AttributesAt(divided.PartStart(number)));
            }
        }
        if (line.View().SegmentCountOfPart(line.partStarts.size() - 1) == 0) line.DropLastPart();
    }
    return line;
}

// Those that have changed. True curves stay curves, and get a vertex where another operand meets them.
static std::deque<IntegratedOperand> Integrated(std::vector<topology::Operand> operands, ISpatialReference* reference) {
    std::vector<IntegratedOperand> broken;
    if (std::ranges::any_of(operands, [](const topology::Operand& operand) { return operand.view.HasCurves(); })) {
        const TopologyJob job(reference, operands, 0);
        const topology::CurveVertices breaks =
            topology::FindCurveBreaks(job.Frame(), operands, topology::Watch(job.Progress()));
        for (size_t i = 0; i < operands.size(); ++i) {
            if (!breaks[i].empty()) broken.push_back({i, Broken(operands[i].view, breaks[i])});
        }
        for (const IntegratedOperand& one : broken) operands[one.operand].view = one.data.View();
    }
    uint32_t attributes = 0;
    for (const topology::Operand& operand : operands) attributes |= operand.view.Attributes();
    struct Division {
        std::span<const int32_t> before;
        std::vector<int32_t> partStarts;
    };
    std::unordered_map<size_t, Division> divisions;  // by operand, where heights or measures jump
    for (size_t i = 0; i < operands.size(); ++i) {
        std::vector<int32_t> starts = DivisionAtJumps(operands[i].view, reference);
        if (starts.empty()) continue;
        operands[i].kind = topology::Kind::Lines;  // an area with jumps is not simple, and stays so
        const Division& division = divisions[i] = {operands[i].view.partStarts, std::move(starts)};
        operands[i].view.partStarts = division.partStarts;
    }

    std::deque<IntegratedOperand> changed;  // a vector would get its memory several times over
    const TopologyJob job(reference, operands, attributes);
    const auto take = [&](uint32_t i, topology::Shape&& shape) {
        const topology::Operand& operand = operands[i];
        const auto division = divisions.find(i);
        std::vector<uint32_t> pieces;
        if (division != divisions.end())
            std::ranges::transform(shape.parts, std::back_inserter(pieces), &topology::Part::label);
        PolycurveData data = job.Take(std::move(shape), operand.kind, operand.view.Attributes());
        if (division != divisions.end()) data = Rejoined(data, pieces, operand.view, division->second.before);
        changed.push_back({i, std::move(data)});
    };
    topology::Integrate(job.Frame(), job.Features(), take, job.Progress());
    const size_t count = changed.size();
    for (IntegratedOperand& one : broken) {
        const auto end = changed.begin() + static_cast<ptrdiff_t>(count);
        const bool hasChangedAgain =
            std::ranges::binary_search(changed.begin(), end, one.operand, {}, &IntegratedOperand::operand);
        if (!hasChangedAgain) changed.push_back(std::move(one));
    }
    return changed;
}

// A small part of the tolerance within which neighbours meet: lines of two curves that run beside each other have to lie as near
// as the curves do. Without a reference, that for their extent stands in, whose own tolerance is far finer than curves need.
static double DeviationForNeighbours(ISpatialReference* reference, ISpatialReference& forExtent) {
    constexpr double kOfTolerance = 0.25;
    const Precision precision = PrecisionOf(reference);
    const double own = precision.Tolerance(Ordinate::XY), usual = TopologyTolerancesOf(forExtent).snap;
    return kOfTolerance * (HasValue(own) ? std::fmax(own, precision.MinimumTolerance(Ordinate::XY)) : usual);
}

static std::deque<IntegratedOperand> Straightened(std::span<PolyBase* const> members, double deviation) {
    std::deque<IntegratedOperand> straight;
    for (size_t i = 0; i < members.size(); ++i) {
        const PolycurveView& view = WithoutGaps(*members[i]).View();
        if (view.HasCurves()) straight.push_back({i, CurvesAsLines(view, {.maxDeviation = deviation}, {})});
    }
    return straight;
}

// Nothing changes unless all of it succeeds.
HRESULT Integrate(IGeometry* polylines, IGeometry* polygons, bool restoreCurves, bool densifyOnly) {
    if (!polylines || !polygons) return E_POINTER;
    return AtBoundary([&] {
        InTopology<ITopologicalOperator>([&] {
            std::vector<ComPtr<IGeometry>> kept;
            std::vector<PolyBase*> members = MembersOf(*polygons, GeometryTypeCode::Polygon, kept);
            const std::vector<PolyBase*> lines = MembersOf(*polylines, GeometryTypeCode::Polyline, kept);
            members.insert(members.end(), lines.begin(), lines.end());
            if (members.empty()) return;
            RequireOneReference(kept);

            const auto reference = SpatialReferenceOf(*polylines);
            const auto known = reference ? reference : ReferenceFor(*kept[0]);
            // Lines take the place of all curves beforehand: neighbours must not part where only one of them changes.
            std::deque<IntegratedOperand> straight, changed;
            if (!restoreCurves) {
                const auto own = reference ? reference : SpatialReferenceOf(*kept[0]);
                straight = Straightened(members, DeviationForNeighbours(own.Get(), *known.Get()));
            }
            if (!densifyOnly) {
                std::vector<topology::Operand> operands;
                operands.reserve(members.size());
                for (PolyBase* member : members) operands.emplace_back(WithoutGaps(*member).View());
                for (const IntegratedOperand& one : straight) operands[one.operand].view = one.data.View();
                changed = Integrated(std::move(operands), reference.Get());
            }
            for (std::deque<IntegratedOperand>* all : {&straight, &changed}) {
                for (IntegratedOperand& one : *all) members[one.operand]->Become(std::move(one.data));
            }
        });
        return S_OK;
    });
}

}  // namespace ZEPH::operators
