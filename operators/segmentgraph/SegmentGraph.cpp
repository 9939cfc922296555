#include "operators/segmentgraph/SegmentGraph.h"

#include <algorithm>

#include "geometry/base/MixedReferences.h"
#include "geometry/points/Envelope.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/polycurves/LooseSegments.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/PolycurveSplits.h"
#include "math/polycurves/RouteJoints.h"
#include "operators/topologybridge/TopologyJob.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "platform/com/Enumerations.h"
#include "topology/operations/Overlay.h"
#include "runtime/ClassTable.h"
#include "runtime/GeometryAccess.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

using operators::EdgeNetwork;

const ClassRow kSegmentGraphClass = RowOf<SegmentGraph>();

SegmentGraph::SegmentGraph() = default;
SegmentGraph::~SegmentGraph() = default;

// Splits curves that end where they begin, so that each edge has two nodes: a cursor goes by these.
static PolycurveData WithoutLoops(PolycurveData lines, const Tolerances& tolerances) {
    std::vector<SplitRequest> middles;
    for (const PolySegment& segment : Segments(lines.View())) {
        if (segment.IsLine() || segment.from != segment.to) continue;
        const double length = LengthOf(lines.View(), segment, Measure::Plane, tolerances);
        middles.push_back({segment.part, segment.index, length / 2, length});
    }
    if (!middles.empty()) SplitAt(lines, std::move(middles), false, 0, tolerances);
    return lines;
}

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
    constexpr Failure kNotPolycurves{GEOMETRY_E_NOT_A_POLYCURVE, 225};
    if (!geometries) return E_POINTER;
    SetEmpty();
    return AtBoundary([&]() -> HRESULT {
        Check(geometries->Reset());
        std::vector<ComPtr<IGeometry>> members;
        std::vector<GeometryView> views;
        ComPtr<ISpatialReference> reference;
        uint32_t attributes = 0;
        size_t segments = 0;
        for (ComPtr<IGeometry> next; HasAnother(geometries->Next(next.Receive())) && next;) {
            GeometryTypeCode type{};
            Check(next->GeometryType(&type));
            const bool fits = type == GeometryTypeCode::Polyline || type == GeometryTypeCode::Polygon;
            if (!fits) return Report<ISegmentGraph>(kNotPolycurves);
            if (!reference) reference = SpatialReferenceOf(*next);
            views.push_back(ViewOf(*next, reference.Get()));
            attributes |= views.back().Attributes();
            segments += views.back().SegmentCount();
            members.push_back(std::move(next));
        }
        if (segments == 0) return Report<ISegmentGraph>(kNotPolycurves);
        // Where heights or measures jump, a node on one line would have the values of one side alone.
        std::vector<topology::Operand> operands;
        std::vector<std::vector<int32_t>> partStarts;
        for (const GeometryView& view : views) {
            partStarts.push_back(operators::PartStartsAtJumps(view, attributes, reference.Get()));
            operands.emplace_back(view, topology::Kind::Lines);
            operands.back().view.partStarts = partStarts.back();
        }
        try {
            const operators::TopologyJob job(reference.Get(), operands, attributes);
            PolycurveData lines =
                job.Take(topology::Arcs(job.Frame(), job.Features(), job.Progress()), topology::Kind::Lines);
            Become({WithoutLoops(std::move(lines), {}), EdgeNetwork::Lines::Arcs}, reference.Get(),
                   job.Frame().tolerance);
        } catch (const topology::Status& status) {
            if (status == topology::kCancelled || status == topology::kTooManyNodes) {
                throw FailedCall{operators::FailureOf(status).result};
            }
            return Report<ISegmentGraph>(kNoTopology);
        }
        return S_OK;
    });
}

// ISegmentGraphImpl

HRESULT SegmentGraph::LoadPolycurve(IGeometry* polycurve) {
    if (!polycurve) return E_POINTER;
    SetEmpty();
    return AtBoundary([&] {
        const ToleranceScope tolerances(polycurve, AttributeAwareness(polycurve));
        const auto reference = SpatialReferenceOf(*polycurve);
        const PolycurveData routes = WithoutShortSegments(ViewOf(*polycurve), tolerances);
        PolycurveData joined = WithoutLoops(JoinAtEnds(routes.View(), tolerances).data, tolerances);
        Become({std::move(joined), EdgeNetwork::Lines::Routes}, reference.Get(), tolerances.xy);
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
