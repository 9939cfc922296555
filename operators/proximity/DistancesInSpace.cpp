// Relations and distances of geometries with heights.

#include "operators/proximity/DistancesInSpace.h"

#include "geometry/base/GeometryObject.h"
#include "geometry/base/HitAnswers.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/base/OperatorBodies.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "geometry/polycurves/editing/Densify.h"
#include "geometry/polycurves/editing/DensifyLimits.h"
#include "operators/proximity/SolidPieces.h"
#include "operators/relational/Operand.h"
#include "operators/relational/RelationsInSpace.h"
#include "runtime/ErrorReporter.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Collections.h"
#include "zeph/GeometryEnvironment.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;

static bool ArePointsOrLines(Type type) {
    return type == Type::Point || type == Type::Multipoint || type == Type::Polyline || type == Type::Line;
}
static bool IsSolid(Type type) { return type == Type::Polygon || type == Type::Envelope || type == Type::MultiPatch; }

namespace {

// A polyline or polygon whose curves have become lines within a deviation, which rise evenly.
struct StraightForm final : PartStore::Companion {
    StraightForm(const PolycurveView& source, ISpatialReference* reference, double maxDeviation,
                 const Tolerances& tolerances)
        : deviation(maxDeviation) {
        const Fineness fineness{.maxDeviation = deviation, .mostLines = kMostLinesOfCurve};
        for (size_t part = 0; part < source.PartCount(); ++part) partStarts.push_back(source.PartStart(part));
        Densified made = Densify(source, fineness, Measure::Plane, tolerances);
        segments = std::move(made.segments);
        lines = NewPolycurve(std::move(made.data), reference);
    }

    // The vertex of the source where the segment begins that a line stands for.
    uint32_t SourceOf(uint32_t vertex) const {
        if (vertex == ApproachZ::kNoElement) return vertex;
        const size_t line = vertex - lines->View().PartOfVertex(vertex);
        const DensifiedSegment& segment =
            *std::prev(std::ranges::upper_bound(segments, line, {}, &DensifiedSegment::newFirst));
        return static_cast<uint32_t>(partStarts[segment.part] + segment.index);
    }

    const double deviation;
    ComPtr<PolyBase> lines;
    std::vector<DensifiedSegment> segments;
    std::vector<size_t> partStarts;  // of the source
};

// What stands for a geometry in space: itself, unless it has curves.
class StraightOperand {
public:
    StraightOperand(IGeometry& geometry, const Tolerances& tolerances) : geometry_(&geometry) {
        const Type type = GeometryTypeOf(geometry);
        if (type != Type::Polyline && type != Type::Polygon) return;
        PolyBase* const own = OwnPolycurve(&geometry);
        const GeometryView source = ViewOf(geometry);
        if (!source.HasCurves()) return;
        const double deviation = std::fmax(tolerances.xy, 0);
        std::unique_ptr<const PartStore::Companion>& kept = own ? own->Parts().InSpace() : held_;
        form_ = static_cast<const StraightForm*>(kept.get());
        if (!form_ || !(form_->deviation <= deviation)) {
            auto made =
                std::make_unique<const StraightForm>(source, SpatialReferenceOf(geometry).Get(), deviation, tolerances);
            form_ = made.get();
            kept = std::move(made);
        }
        geometry_ = form_->lines->This();
    }

    IGeometry& operator*() const { return *geometry_; }
    uint32_t SourceOf(uint32_t vertex) const { return form_ ? form_->SourceOf(vertex) : vertex; }

private:
    IGeometry* geometry_;
    const StraightForm* form_ = nullptr;
    std::unique_ptr<const PartStore::Companion> held_;
};

// A geometry with the heights of its vertices.
class OperandInSpace {
public:
    explicit OperandInSpace(IGeometry& geometry) : planar_(geometry), view_(planar_.View()) {
        if (planar_.ArePoints()) {
            const auto points = Query<IPointCollection4>(&geometry);
            positions_.resize(view_.points.size());
            if (points) Check(points->QueryWKSPointZs(0, static_cast<int32_t>(positions_.size()), positions_.data()));
            else positions_.assign(1, PositionZOf(RequiredInterface<IPoint>(&geometry).Get()));
            for (const WKSPointZ& position : positions_) heights_.push_back(position.z);
            view_.zs = heights_;
        }
    }
    OperandInSpace(const OperandInSpace&) = delete;

    const PolycurveView& View() const { return view_; }
    bool ArePoints() const { return planar_.ArePoints(); }
    // Without a point or segment that has heights, there is nothing to be near to.
    bool HasHeights() const {
        if (planar_.ArePoints() || view_.zs.empty()) return std::ranges::any_of(view_.zs, HasValue);
        for (const PolySegment& segment : Segments(view_)) {
            if (HasValue(view_.zs[segment.vertex]) && HasValue(view_.zs[segment.vertex + 1])) return true;
        }
        return false;
    }
    IndexedShape Shape(const Tolerances& tolerances) {
        return {view_, planar_.Shape(tolerances).tree, planar_.GetKind()};
    }

private:
    Operand planar_;
    PolycurveView view_;
    std::vector<WKSPointZ> positions_;
    std::vector<double> heights_;
};

}  // namespace

// The one height of a polygon that lies level. Where heights are missing they count as 0, as in all surfaces.
static std::optional<double> LevelOf(IGeometry& geometry) {
    if (GeometryTypeOf(geometry) != Type::Polygon) return std::nullopt;
    const GeometryView view = ViewOf(geometry);
    if (view.IsEmpty()) return std::nullopt;
    const auto heightOf = [](double z) { return HasValue(z) ? z : 0; };
    const double height = view.zs.empty() ? 0 : heightOf(view.zs.front());
    const bool isLevel = std::ranges::all_of(view.zs, [&](double z) { return heightOf(z) == height; });
    return isLevel ? std::optional(height) : std::nullopt;
}

// Of polygons that lie level. Their nearest points are those in the plane, which takes no triangles: round areas would have
// thousands that reach all across them.
static ApproachZ FindBetweenLevels(IGeometry& a, double heightOfA, IGeometry& b, double heightOfB,
                                   const ApproachGoal& goal, const Tolerances& tolerances) {
    Operand first(a), second(b);
    const auto orNone = [](double tolerance) { return tolerance > 0 ? tolerance : 0; };
    const double slack = goal.firstWithin ? std::max(orNone(tolerances.xy), orNone(tolerances.z)) : 0;
    const Approach flat = ClosestApproach(first.Shape(tolerances), second.Shape(tolerances),
                                          {.limit = goal.limit + slack, .anyNearest = true}, tolerances);
    if (!flat) return {};
    const WKSPointZ onA{flat.onA.x, flat.onA.y, heightOfA}, onB{flat.onB.x, flat.onB.y, heightOfB};
    const WKSPointZ way{onB.x - onA.x, onB.y - onA.y, (heightOfB - heightOfA) * tolerances.zToXYRatio};
    double distance = Length(way);
    if (goal.firstWithin) {
        const Tolerances scaled = tolerances.WithScaledZ(tolerances.zToXYRatio);
        distance = std::max(distance - DirectionalTolerance(way, scaled.xy, scaled.z), 0.0);
    }
    return distance <= goal.limit ? ApproachZ{distance, onA, onB} : ApproachZ{};
}

// What is asked of two geometries, and how either is refused.
struct Refusals {
    HRESULT (*ofKind)();
    HRESULT (*withoutHeights)();  // null: those have no point in space
};

static ApproachZ FindBetweenLines(IGeometry& a, IGeometry& b, const ApproachGoal& goal, const Refusals& refuse,
                                  const Tolerances& tolerances) {
    const std::optional<double> levelOfA = LevelOf(a), levelOfB = LevelOf(b);
    if (levelOfA && levelOfB) return FindBetweenLevels(a, *levelOfA, b, *levelOfB, goal, tolerances);
    if (IsSolid(GeometryTypeOf(a)) || IsSolid(GeometryTypeOf(b))) {
        return ClosestApproach(SolidPieces(a, tolerances), SolidPieces(b, tolerances), goal, tolerances);
    }
    OperandInSpace first(a), second(b);
    if (refuse.withoutHeights && !(first.HasHeights() && second.HasHeights())) {
        throw FailedCall{refuse.withoutHeights()};
    }
    const size_t fewer = std::min(first.View().points.size(), second.View().points.size());
    if (first.ArePoints() && second.ArePoints() && fewer < kFewPoints) {
        return ClosestPointsInSpace(first.View(), second.View(), goal, tolerances);
    }
    return ClosestApproachInSpace(first.Shape(tolerances), second.Shape(tolerances), goal, tolerances);
}

static ApproachZ FindInSpace(IGeometry& a, IGeometry& b, const ApproachGoal& goal, const Refusals& refuse) {
    for (const Type type : {GeometryTypeOf(a), GeometryTypeOf(b)}) {
        if (!ArePointsOrLines(type) && !IsSolid(type)) { throw FailedCall{refuse.ofKind()}; }
    }
    const ToleranceScope tolerances(&a, &b, kVertexZ);
    const StraightOperand first(a, tolerances), second(b, tolerances);
    ApproachZ found = FindBetweenLines(*first, *second, goal, refuse, tolerances);
    found.elementA = first.SourceOf(found.elementA);
    found.elementB = second.SourceOf(found.elementB);
    return found;
}

static constexpr Refusals kRelation{[] { return PostOperatorError(IRelationalOperatorImpl::Id, InvalidArgument(368)); },
                                    nullptr};
static constexpr Refusals kDistance{[] { return PostOperatorError(IProximityOperator3D::Id, kWrongGeometryKind); },
                                    [] { return PostOperatorError(IProximityOperator3D::Id, kMissingZ); }};

HRESULT AnswerDisjointInSpace(IGeometry& a, IGeometry& b, VARIANT_BOOL* result) {
    return Answer(result, !FindInSpace(a, b, {0, true}, kRelation));
}

HRESULT AnswerWithinInSpace(IGeometry& a, IGeometry& b, double distance, VARIANT_BOOL* result) {
    return Answer(result, bool(FindInSpace(a, b, {distance, true}, kRelation)));
}

ApproachZ NearestInSpace(IGeometry& a, IGeometry& b, double limit) { return FindInSpace(a, b, {limit}, kDistance); }

bool QueryNearestByUnits(IGeometry& geometry, IPoint& query, IPoint& nearest) {
    if (ToleranceScope(&geometry, kVertexZ).zToXYRatio == 1 || IsEmptyGeometry(geometry)) return false;
    const auto reference = SpatialReferenceOf(geometry);
    const ComPtr<IPoint> place = PointIn(&query, reference.Get());
    if (const WKSPointZ at = PositionZOf(place.Get()); IsEmpty(at) || !HasValue(at.z)) return false;
    const WKSPointZ found = NearestInSpace(*place, geometry, kNoLimit).onB;
    Check(nearest.PutSpatialReference(reference.Get()));
    Check(RequiredInterface<IZAware>(&nearest)->PutZAware(VARIANT_TRUE));
    PutPositionZ(nearest, found);
    return true;
}

}  // namespace ZEPH::operators
