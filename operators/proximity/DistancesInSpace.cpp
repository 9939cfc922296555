// Relations and distances of geometries with heights. Polygons and multipatches count as surfaces, envelopes as boxes.

#include "operators/proximity/DistancesInSpace.h"

#include "geometry/base/GeometryObject.h"
#include "geometry/points/Envelope.h"
#include "geometry/points/Point.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/polycurves/SurfaceOf.h"
#include "operators/relational/Operand.h"
#include "operators/relational/RelationsInSpace.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Collections.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;

static bool IsServed(Type type) {
    return type == Type::Point || type == Type::Multipoint || type == Type::Polyline || type == Type::Line;
}

namespace {

// A geometry with the heights of its vertices.
class OperandInSpace {
public:
    OperandInSpace(IGeometry& geometry, const Tolerances& tolerances) : planar_(geometry), view_(planar_.View()) {
        if (planar_.ArePoints()) {
            const auto points = Query<IPointCollection4>(&geometry);
            places_.resize(view_.points.size());
            if (points) Check(points->QueryWKSPointZs(0, static_cast<int32_t>(places_.size()), places_.data()));
            else places_.assign(1, PositionZOf(RequiredInterface<IPoint>(&geometry).Get()));
            for (const WKSPointZ& place : places_) heights_.push_back(place.z);
            view_.zs = heights_;
        }
        shape_.emplace(view_, planar_.Shape(tolerances).tree, planar_.GetKind());
    }
    OperandInSpace(const OperandInSpace&) = delete;

    const IndexedShape& Shape() const { return *shape_; }

private:
    Operand planar_;
    PolycurveView view_;
    std::vector<WKSPointZ> places_;
    std::vector<double> heights_;
    std::optional<IndexedShape> shape_;
};

}  // namespace

// Surfaces

static bool HasFaces(Type type) { return type == Type::Polygon || type == Type::MultiPatch || type == Type::Envelope; }

static std::vector<TriangleZ> SidesOf(const WKSEnvelopeZ& box) {
    const auto corner = [&](int i) {
        return WKSPointZ{i & 1 ? box.xMax : box.xMin, i & 2 ? box.yMax : box.yMin, i & 4 ? box.zMax : box.zMin};
    };
    constexpr int kSides[][4] = {{0, 1, 3, 2}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 3, 7, 5}};
    std::vector<TriangleZ> triangles;
    for (const auto& [a, b, c, d] : kSides) {
        triangles.push_back({{corner(a), corner(b), corner(c)}});
        triangles.push_back({{corner(a), corner(c), corner(d)}});
    }
    return triangles;
}

namespace {

// A geometry as triangles. Lines and points are triangles that have shrunk to them. Heights are in units of x and y.
class FacesInSpace {
public:
    FacesInSpace(IGeometry& geometry, double heightFactor) {
        const Type type = GeometryTypeOf(geometry);
        if (type == Type::Envelope) {
            const auto envelope = Create<Envelope>();
            Check(geometry.QueryEnvelope(envelope.Get()));
            const WKSEnvelope plane = RectOf(envelope.Get());
            box_ = {plane.xMin, plane.yMin, 0, plane.xMax, plane.yMax, 0};
            if (AttributeAwareness(&geometry) & kVertexZ) {
                Check(envelope->GetZMin(&box_->zMin));
                Check(envelope->GetZMax(&box_->zMax));
            }
            triangles_ = SidesOf(*box_);
        } else if (HasFaces(type)) {
            triangles_ = SurfaceOf(geometry);
        } else {
            AddSegments(geometry);
        }
        if (heightFactor != 1) {
            for (auto& [corners] : triangles_) {
                for (WKSPointZ& corner : corners) corner.z *= heightFactor;
            }
            if (box_) box_->zMin *= heightFactor, box_->zMax *= heightFactor;
        }
        tree_.emplace(triangles_);
    }
    FacesInSpace(const FacesInSpace&) = delete;

    const TriangleTree& Tree() const { return *tree_; }
    // Whether the other one lies inside of this box, away from its sides.
    std::optional<WKSPointZ> FirstInside(const FacesInSpace& other) const {
        if (!box_ || other.triangles_.empty()) return std::nullopt;
        const WKSPointZ& p = other.triangles_[0].corners[0];
        const bool isInside = p.x >= box_->xMin && p.x <= box_->xMax && p.y >= box_->yMin && p.y <= box_->yMax &&
                              p.z >= box_->zMin && p.z <= box_->zMax;
        return isInside ? std::optional(p) : std::nullopt;
    }

private:
    void AddSegments(IGeometry& geometry) {
        const auto add = [&](WKSPointZ from, WKSPointZ to) {
            if (ZEPH::IsEmpty(from) || ZEPH::IsEmpty(to)) return;
            if (!HasValue(from.z)) from.z = 0;
            if (!HasValue(to.z)) to.z = 0;
            triangles_.push_back({{from, to, to}});
        };
        if (const auto point = Query<IPoint>(&geometry)) return add(PositionZOf(point.Get()), PositionZOf(point.Get()));
        if (GeometryTypeOf(geometry) == Type::Multipoint) {
            const auto points = RequiredInterface<IPointCollection4>(&geometry);
            int32_t count = 0;
            Check(points->PointCount(&count));
            std::vector<WKSPointZ> places(static_cast<size_t>(count));
            if (count > 0) Check(points->QueryWKSPointZs(0, count, places.data()));
            for (const WKSPointZ& place : places) add(place, place);
            return;
        }
        const GeometryView view = ViewOf(geometry);
        for (const PolySegment& segment : Segments(view))
            add(view.PointZ(segment.vertex), view.PointZ(segment.vertex + 1));
    }

    std::vector<TriangleZ> triangles_;
    std::optional<WKSEnvelopeZ> box_;
    std::optional<TriangleTree> tree_;
};

}  // namespace

static ApproachZ FindBetweenFaces(IGeometry& a, IGeometry& b, const ApproachGoal& goal, const Tolerances& tolerances) {
    const double factor = tolerances.zToXYRatio;
    const FacesInSpace first(a, factor), second(b, factor);
    ApproachZ found;
    if (const auto inside = first.FirstInside(second) ? first.FirstInside(second) : second.FirstInside(first)) {
        found.distance = 0;
        found.onA = found.onB = *inside;
    } else {
        const Distance3D nearest = DistanceBetween(first.Tree(), second.Tree(), tolerances.WithScaledZ(factor));
        const double reach =
            DirectionalTolerance(nearest.onFirst - nearest.onSecond, tolerances.xy, tolerances.z * factor);
        const bool isNear =
            nearest.distance <= goal.limit || (goal.firstWithin && reach >= nearest.distance - goal.limit);
        if (!isNear || !std::isfinite(nearest.distance)) return found;
        found.distance = nearest.distance;
        found.onA = nearest.onFirst;
        found.onB = nearest.onSecond;
    }
    found.onA.z /= factor;
    found.onB.z /= factor;
    return found;
}

static std::optional<ApproachZ> FindInSpace(IGeometry& a, IGeometry& b, const ApproachGoal& goal) {
    const Type typeA = GeometryTypeOf(a), typeB = GeometryTypeOf(b);
    if (!(IsServed(typeA) || HasFaces(typeA)) || !(IsServed(typeB) || HasFaces(typeB))) return std::nullopt;
    const ToleranceScope tolerances(&a, &b, kVertexZ);
    if (HasFaces(typeA) || HasFaces(typeB)) return FindBetweenFaces(a, b, goal, tolerances);
    const OperandInSpace first(a, tolerances), second(b, tolerances);
    return ClosestApproachInSpace(first.Shape(), second.Shape(), goal, tolerances);
}

HRESULT AnswerDisjointInSpace(IGeometry& a, IGeometry& b, VARIANT_BOOL* result) {
    const auto found = FindInSpace(a, b, {0, true});
    return found ? Answer(result, !*found) : E_NOTIMPL;
}

HRESULT AnswerWithinInSpace(IGeometry& a, IGeometry& b, double distance, VARIANT_BOOL* result) {
    const auto found = FindInSpace(a, b, {distance, true});
    return found ? Answer(result, bool(*found)) : E_NOTIMPL;
}

HRESULT GiveDistanceInSpace(IGeometry& a, IGeometry& b, double* distance) {
    const auto found = FindInSpace(a, b, {});
    return found ? Give(distance, found->distance) : E_NOTIMPL;
}

HRESULT GiveNearestInSpace(IGeometry& a, IGeometry& b, double limit, IPoint* onA, IPoint* onB, double* distance) {
    const auto found = FindInSpace(a, b, {limit});
    if (!found) return E_NOTIMPL;
    for (const auto& [point, place] : {std::pair(onA, found->onA), std::pair(onB, found->onB)}) {
        if (!point || !*found) continue;
        Check(point->PutCoords(place.x, place.y));
        Check(point->PutZ(place.z));
    }
    return Give(distance, found->distance);
}

}  // namespace ZEPH::operators
