#include "operators/relational/Operand.h"

#include <algorithm>
#include <optional>

#include "geometry/base/GeometryObject.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/Polygon.h"
#include "geometry/polycurves/Polyline.h"
#include "math/attributes/MissingHeights.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "operators/topological/PointSets.h"
#include "operators/topologybridge/TopologyJob.h"
#include "spatialref/precision/DefaultReferences.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;

struct Operand::Storage {
    VertexArrays vertices;             // of points
    std::optional<GeometryView> view;  // as searches see it
    TreeSlot slot;
    std::optional<Operand> simple;
    std::optional<SegmentTree> pointTree;
    std::optional<GeometryView> overlaid;  // as the topology engine sees it, where that is something else
    std::vector<int32_t> partStarts;       // the same
};

static Operand::Kind KindOf(Type type) {
    if (type == Type::Point || type == Type::Multipoint) return Operand::Kind::Points;
    const bool isArea = type == Type::Polygon || type == Type::Envelope || type == Type::Ring;
    return isArea ? Operand::Kind::Areas : Operand::Kind::Curves;
}

Operand::Operand(IGeometry& geometry) : given_(geometry), planar_(&geometry), type_(GeometryTypeOf(geometry)) {
    if (type_ == Type::MultiPatch) {
        if (MultiPatch* const own = Own<MultiPatch>(&geometry)) {  // keeps its footprint, and that its index
            planar_ = &own->Footprint();
        } else {
            Check(RequiredInterface<ITransform3D>(&geometry)->ProjectToPlane(nullptr, nullptr, nullptr,
                                                                             footprint_.Receive()));
            if (!footprint_) throw FailedCall{E_FAIL};
            planar_ = footprint_.Get();
        }
        type_ = GeometryTypeOf(*planar_);
    }
    kind_ = KindOf(type_);
    switch (type_) {
        case Type::Point: point_ = Own<Point>(planar_); break;
        case Type::Multipoint: multipoint_ = Own<Multipoint>(planar_); break;
        case Type::Polyline: polycurve_ = Own<Polyline>(planar_); break;
        case Type::Polygon:
            if (Polygon* const own = Own<Polygon>(planar_)) {
                polycurve_ = &own->AsArea();
                planar_ = polycurve_->This();
            }
            break;
        default: break;
    }
    if (polycurve_) reference_ = polycurve_->Reference();
    else reference_ = (heldReference_ = SpatialReferenceOf(*planar_)).Get();
}

Operand::~Operand() = default;

Operand::Storage& Operand::Held() {
    if (!storage_) storage_ = std::make_unique<Storage>();
    return *storage_;
}

GeometryDimension Operand::Dimension() const {
    GeometryDimension dimension = GeometryDimension::Unknown;
    Check(given_.Dimension(&dimension));
    return dimension;
}

uint32_t Operand::Awareness() const { return polycurve_ ? polycurve_->Awareness() : AttributeAwareness(&given_); }

bool Operand::IsKnownSimple() const {
    VARIANT_BOOL isKnown = VARIANT_FALSE;
    return RequiredInterface<ITopologicalOperator>(&given_)->IsKnownSimple(&isKnown) == S_OK;
}

// The forms

// Searches find segments. A part with a single vertex gets one without length.
static PolycurveData WithSegments(const PolycurveView& positions) {
    PolycurveData data{.attributes = positions.Attributes(), .areas = positions.areas};
    for (size_t i = 0; i < positions.points.size(); ++i) {
        data.StartPart();
        for (int end = 0; end < 2; ++end) data.Add(positions.points[i], positions.AttributesAt(i));
    }
    return data;
}

static PolycurveView ViewOfPoints(std::span<const WKSPoint> points, uint32_t awareness, std::span<const double> zs,
                                  std::span<const double> ms, std::span<const int32_t> ids) {
    static constexpr int32_t kOnePart[] = {0};
    PolycurveView view;
    view.points = points;
    view.partStarts = kOnePart;
    if (awareness & kVertexZ) view.zs = zs;
    if (awareness & kVertexM) view.ms = ms;
    if (awareness & kVertexID) view.ids = ids;
    return view;
}

PolycurveView Operand::Read() {
    if (point_) {
        position_ = point_->Position();
        const VertexAttributeRecord& values = point_->Attributes();
        const size_t count = IsEmpty(position_) ? 0 : 1;
        return ViewOfPoints({&position_, count}, values.presence, {&values.z, count}, {&values.m, count},
                            {&values.id, count});
    }
    if (ArePoints()) {
        if (!multipoint_) Held().vertices = PointSet(*planar_).vertices;
        const VertexArrays& own = multipoint_ ? multipoint_->Points().Vertices() : Held().vertices;
        return ViewOfPoints(own.positions, AttributeAwareness(planar_), own.zs, own.ms, own.ids);
    }
    PolycurveView view;
    if (polycurve_) {
        extent_ = polycurve_->Extent();
        view = polycurve_->View();  // last, as each look may read anew what callers have in hand
    } else {
        view = Held().view.emplace(ViewOf(*planar_));
        if (view.areas && !AllPartsClosed(view)) view = Held().view.emplace(WithRingsClosed(view));
    }
    const bool hasSegments = view.points.size() > view.PartCount() || view.SegmentCount() > 0;
    return hasSegments || view.IsEmpty() ? view : Held().view.emplace(WithSegments(view));
}

const PolycurveView& Operand::View() {
    if (!view_) view_ = Read();
    return *view_;
}

const WKSEnvelope& Operand::Extent() {
    if (!IsEmpty(extent_)) return extent_;
    if (polycurve_) return extent_ = polycurve_->Extent();
    if (point_) return extent_ = EnvelopeOf(point_->Position(), point_->Position());
    return extent_ = ArePoints() ? EnvelopeOf(Points()) : EnvelopeOf(View());
}

TreeSlot& Operand::Slot() {
    const bool isOwnView = polycurve_ && !(storage_ && storage_->view);
    return isOwnView ? polycurve_->Parts().Index() : Held().slot;
}

IndexedShape Operand::Shape(const Tolerances& tolerances) {
    const PolycurveView& view = View();
    if (!ArePoints()) return {view, Slot().For(view, tolerances), kind_};
    std::optional<SegmentTree>& tree = Held().pointTree;
    if (!tree) tree.emplace(view.points);
    return {view, *tree, kind_};
}

IndexedShape Operand::Outline(const Tolerances& tolerances) {
    const IndexedShape shape = Shape(tolerances);
    return {shape.view, shape.tree, AreAreas() ? Kind::Curves : kind_};
}

Location Operand::LocateAsGiven(const WKSPoint& p, const Tolerances& tolerances) {
    const PolycurveView& view =
        polycurve_ && !view_ ? polycurve_->View() : View();  // which is quicker for a single question
    return Slot().Locate(view, p, tolerances);
}

bool Operand::Covers(const WKSPoint& p, const Tolerances& tolerances) {
    return LocateAsGiven(p, tolerances) != Location::Exterior;
}

Location Operand::Locate(const WKSPoint& p, const Tolerances& tolerances) {
    const Location location = LocateAsGiven(p, tolerances);
    if (location != Location::Boundary || !polycurve_) return location;
    Operand& simple = InSimpleForm();
    const bool isInside = &simple != this && simple.Locate(p, tolerances) == Location::Interior;
    return isInside ? Location::Interior : location;
}

Operand& Operand::InSimpleForm() {
    PolyBase* const form = polycurve_ && AreAreas() ? &polycurve_->AsSimple() : polycurve_;
    if (form == polycurve_) return *this;
    std::optional<Operand>& simple = Held().simple;
    if (!simple) simple.emplace(*form->This());
    return *simple;
}

topology::Operand Operand::ForRelations() {
    const PolycurveView& view = View();
    if (!ArePoints()) return topology::Operand(view);
    if (std::ranges::none_of(view.points, [](const WKSPoint& p) { return IsEmpty(p); })) {
        return {view, topology::Kind::Points};
    }
    PolycurveData points{.attributes = view.Attributes()};
    points.StartPart();
    for (size_t i = 0; i < view.points.size(); ++i) {
        if (!IsEmpty(view.points[i])) points.Add(view.points[i], view.AttributesAt(i));
    }
    return {Held().overlaid.emplace(std::move(points)), topology::Kind::Points};
}

topology::Operand Operand::ForOverlays() {
    topology::Operand operand = ForRelations();
    if (type_ == Type::Polygon && IsKnownSimple()) {  // as files say of all their areas
        VARIANT_BOOL isSimple = VARIANT_FALSE;
        operand.isSimple = RequiredInterface<ITopologicalOperator>(&given_)->IsSimple(&isSimple) == S_OK;
    }
    return operand;
}

topology::Operand Operand::ForOverlays(uint32_t types, ISpatialReference* reference) {
    topology::Operand operand = ForOverlays();
    if (operand.kind == topology::Kind::Points) return operand;
    if (std::optional<PolycurveData> filled = WithHeightsFilled(operand.view)) {
        operand.view = Held().overlaid.emplace(std::move(*filled));
    }
    if (operand.kind == topology::Kind::Lines) {
        Held().partStarts = PartStartsAtJumps(operand.view, types, reference);
        operand.view.partStarts = Held().partStarts;
    }
    return operand;
}

IGeometry& RequireNoSurface(IGeometry& geometry) {
    if (GeometryTypeOf(geometry) != Type::MultiPatch) return geometry;
    throw FailedCall{PostOperatorError(ITopologicalOperator::Id, GEOMETRY_E_WRONG_KIND,
                                       u"A multipatch cannot take part here. Call the method on the "
                                       u"multipatch itself: then its footprint does.")};
}

// References

CommonReference::CommonReference(Operand& a, Operand& b)
    : first_(a),
      second_(b),
      exists_(SpatialReferencesEqual(a.Reference(), b.Reference())),
      reference_(a.Reference() ? a.Reference() : b.Reference()) {}

CommonReference::CommonReference(std::span<Operand* const> some, std::span<Operand* const> others)
    : first_(*some.front()), second_(*others.front()), exists_(true), reference_(nullptr) {
    for (const auto list : {some, others}) {
        for (const Operand* operand : list) {
            exists_ = exists_ && SpatialReferencesEqual(reference_, operand->Reference());
            if (!reference_) reference_ = operand->Reference();
        }
    }
}

double CommonReference::XYTolerance() const {
    const ThreadSettings& settings = ThreadSettings::Current();
    if (settings.HasXYTolerance()) return settings.xyToleranceInForce;
    double tolerance = kNoValue;
    if (const auto stated = Query<ISpatialReferenceTolerance>(reference_)) stated->GetXYTolerance(&tolerance);
    const WKSEnvelope extent = Union(first_.Extent(), second_.Extent());
    if (!HasValue(tolerance)) tolerance = DefaultXYTolerance(extent);
    // In whole millimetres, many things are one tolerance apart. Then the last digits of their coordinates must not decide.
    const double lastDigits = LeastToleranceFor(extent);
    return HasValue(lastDigits) ? tolerance + lastDigits : tolerance;
}

void RequireOneReference(std::span<const ComPtr<IGeometry>> geometries) {
    ComPtr<ISpatialReference> known;
    for (const ComPtr<IGeometry>& geometry : geometries) {
        ComPtr<ISpatialReference> own = SpatialReferenceOf(*geometry);
        if (!SpatialReferencesEqual(known.Get(), own.Get())) {
            throw FailedCall{PostOperatorError(ITopologicalOperator::Id, kDifferentSpatialReferences)};
        }
        if (!known) known = std::move(own);
    }
}

}  // namespace ZEPH::operators
