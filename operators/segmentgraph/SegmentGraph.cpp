#include "operators/segmentgraph/SegmentGraph.h"

#include <algorithm>

#include "geometry/points/Envelope.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/polycurves/LooseSegments.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/PolycurveSplits.h"
#include "operators/enginebridge/EngineJob.h"
#include "operators/enginebridge/EngineStatus.h"
#include "platform/topology/operations/Overlay.h"
#include "runtime/ClassTable.h"
#include "runtime/GeometryAccess.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

using operators::EdgeNetwork;

const ClassRow kSegmentGraphClass = RowOf<SegmentGraph>();

SegmentGraph::SegmentGraph() = default;
SegmentGraph::~SegmentGraph() = default;

void SegmentGraph::Become(operators::EdgeNetwork network, ISpatialReference* reference, double tolerance) {
    network_ = std::move(network);
    freeEnds_.clear();
    reference_ = reference;
    tolerance_ = tolerance;
    ++load_;
}

// ISegmentGraph

HRESULT SegmentGraph::SetEmpty() {
    network_ = {};
    freeEnds_.clear();
    ++load_;
    return S_OK;
}

HRESULT SegmentGraph::GetExtent(IEnvelope** extent) {
    return GiveMade(extent, [&] { return ComPtr<IEnvelope>(Create<Envelope>(EnvelopeOf(network_.Data().View()))); });
}

HRESULT SegmentGraph::CreateCursor(IPoint* point, ISegmentGraphCursor** cursor) {
    if (network_.EdgeCount() == 0) return Report<ISegmentGraph>(kEmptyGeometry);
    if (!point || !cursor) return E_POINTER;
    *cursor = nullptr;
    return AtBoundary([&] {
        const auto made = Create<SegmentGraphCursor>(*this);
        Check(made->RestartAt(point));
        *cursor = ComPtr<ISegmentGraphCursor>(made).Detach();
        return S_OK;
    });
}

// The graph has copies of the segments, and all of them are lines of their own, whichever way it is asked to load.
HRESULT SegmentGraph::Load(IEnumGeometry* geometries, VARIANT_BOOL, VARIANT_BOOL) {
    constexpr Failure kNotPolycurves{GEOMETRY_E_NOT_A_POLYCURVE, 225}, kNoTopology{GEOMETRY_E_NO_TOPOLOGY, 226};
    if (!geometries) return E_POINTER;
    SetEmpty();
    return AtBoundary([&]() -> HRESULT {
        Check(geometries->Reset());
        std::vector<ComPtr<IGeometry>> members;
        std::vector<GeometryView> views;
        ComPtr<ISpatialReference> reference;
        uint32_t attributes = 0;
        size_t segments = 0;
        for (ComPtr<IGeometry> next; geometries->Next(next.Receive()) == S_OK && next;) {
            GeometryTypeCode type{};
            Check(next->GeometryType(&type));
            const bool fits = type == GeometryTypeCode::Polyline || type == GeometryTypeCode::Polygon;
            if (!fits) return Report<ISegmentGraph>(kNotPolycurves);
            if (!reference) reference = SpatialReferenceOf(*next);
            views.push_back(ViewOf(*next));
            attributes |= views.back().Attributes();
            segments += views.back().SegmentCount();
            members.push_back(std::move(next));
        }
        if (segments == 0) return Report<ISegmentGraph>(kNotPolycurves);
        std::vector<operators::EngineOperand> operands;
        for (const GeometryView& view : views) operands.emplace_back(view, topology::Kind::Lines);
        try {
            const operators::EngineJob job(reference.Get(), operands, attributes);
            PolycurveData lines =
                job.Take(topology::Arcs(job.Frame(), job.Features(), job.Progress()), topology::Kind::Lines);
            Become({std::move(lines), EdgeNetwork::Lines::Arcs}, reference.Get(), job.Frame().tolerance);
        } catch (const topology::Status& status) {
            if (status == topology::kCancelled) throw FailedCall{status.code};
            return Report<ISegmentGraph>(kNoTopology);
        }
        return S_OK;
    });
}

// ISegmentGraphImpl

// Parts that begin or end on another one share a vertex with it there.
static PolycurveData JoinedAtEnds(const PolycurveView& view, const Tolerances& tolerances) {
    struct PartEnd {
        size_t part, vertex;
        size_t twin;  // the same again, where the part is closed
    };
    std::vector<PartEnd> ends;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.SegmentCountOfPart(part) == 0) continue;
        const size_t start = view.PartStart(part), end = view.PartEnd(part) - 1;
        const bool isClosed = view.points[start] == view.points[end];
        ends.push_back({part, start, isClosed ? end : start});
        if (!isClosed) ends.push_back({part, end, end});
    }
    const auto placeOf = [&](const PartEnd& end) -> const WKSPoint& { return view.points[end.vertex]; };
    std::ranges::sort(ends, LexicographicLess, placeOf);
    const double reach = std::max(tolerances.XYInForceOr(0), 0.0);

    PolycurveData joined = CopyOf(view);
    std::vector<bool> isJoined(view.points.size());
    std::vector<SplitRequest> places;
    std::vector<WKSPoint> points;  // of the new vertices
    for (const PolySegment& segment : Segments(view)) {
        VisitCore(segment, tolerances, [&](const auto& core) {
            const WKSEnvelope near = Expanded(core.Envelope(), reach);
            const auto byX = [&](const PartEnd& end) { return placeOf(end).x; };
            for (auto end = std::ranges::lower_bound(ends, near.xMin, {}, byX);
                 end != ends.end() && byX(*end) <= near.xMax; ++end) {
                const WKSPoint& p = placeOf(*end);
                if (end->part == segment.part || isJoined[end->vertex] || !Contains(near, p)) continue;
                const NearestPlace nearest = core.Nearest(p, Extension::None, tolerances);
                if (!(reach >= nearest.distance)) continue;
                isJoined[end->vertex] = true;
                const bool isAtFrom = reach >= Distance(p, core.from);
                if (isAtFrom || reach >= Distance(p, core.to)) {
                    // Of two ends that meet, one moves.
                    const size_t vertex = segment.vertex + !isAtFrom;
                    isJoined[vertex] = true;
                    joined.points[end->vertex] = joined.points[end->twin] = joined.points[vertex];
                    continue;
                }
                const double length = core.Length();
                places.push_back({segment.part, segment.index, core.RatioAt(nearest.parameter) * length, length});
                points.push_back(p);
            }
        });
    }
    const std::vector<SplitResult> made = SplitAt(joined, std::move(places), false, reach, tolerances);
    for (size_t i = 0; i < made.size(); ++i) {
        joined.points[static_cast<size_t>(joined.partStarts[made[i].part]) + made[i].vertex] = points[i];
    }
    return joined;
}

HRESULT SegmentGraph::LoadPolycurve(IGeometry* polycurve) {
    if (!polycurve) return E_POINTER;
    SetEmpty();
    return AtBoundary([&] {
        const ToleranceScope tolerances(polycurve, AttributeAwareness(polycurve));
        const auto reference = SpatialReferenceOf(*polycurve);
        PolycurveData routes = WithoutShortSegments(ViewOf(*polycurve), tolerances);
        Become({JoinedAtEnds(routes.View(), tolerances), EdgeNetwork::Lines::Routes}, reference.Get(), tolerances.xy);
        const PolycurveView view = network_.Data().View();
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (view.SegmentCountOfPart(part) == 0) continue;
            const size_t start = view.PartStart(part), end = view.PartEnd(part) - 1;
            if (network_.IsFree(network_.EndAt(start, false))) freeEnds_.push_back(view.points[start]);
            if (network_.IsFree(network_.EndAt(end - 1, true))) freeEnds_.push_back(view.points[end]);
        }
        return S_OK;
    });
}

HRESULT SegmentGraph::SnapToFreeEnd(IPoint* point, IPoint** snapped) {
    if (!point || !snapped) return E_POINTER;
    *snapped = nullptr;
    return AtBoundary([&] {
        if (ZEPH::IsEmpty(PositionOf(point)) || freeEnds_.empty()) return S_OK;
        ComPtr<IClone> copy;
        Check(RequiredInterface<IClone>(point)->Clone(copy.Receive()));
        auto moved = RequiredInterface<IPoint>(copy);
        if (reference_) Check(moved->Project(reference_.Get()));
        const WKSPoint p = PositionOf(moved.Get());
        const WKSPoint& nearest =
            *std::ranges::min_element(freeEnds_, {}, [&](const WKSPoint& end) { return SquaredLength(end - p); });
        Check(moved->SetEmpty());
        Check(moved->PutCoords(nearest.x, nearest.y));
        *snapped = moved.Detach();
        return S_OK;
    });
}

}  // namespace ZEPH
