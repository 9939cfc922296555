// Points that move, are transformed, and go to other spatial references.

#include "geometry/base/GeocentricVertices.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/points/Point.h"
#include "geometry/base/VertexTransform.h"
#include "math/base/Points.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "math/transforms/Affine2.h"
#include "math/transforms/Affine3.h"
#include "zeph/Segments.h"
#include "zeph/Vectors.h"

namespace ZEPH {

static constexpr Failure kArgumentWithoutValue = InvalidArgument(375);

static WKSPointZ ComponentsOf(IVector3D* vector) {
    WKSPointZ v = kEmptyPointZ;
    if (vector) vector->QueryComponents(&v.x, &v.y, &v.z);
    return v;
}

// ITransform2D

// An empty point moves the coordinates that it hides.
void Point::MoveTo(const WKSPoint& position) {
    if (!empty_) return TakePosition(position);
    position_ = position;
    changed_ = true;
}

HRESULT Point::Move(double dx, double dy) {
    if (const HRESULT result = UsableSteps(dx, dy); Failed(result)) return result;
    if (dx != 0 || dy != 0) MoveTo(position_ + WKSPoint{dx, dy});
    return S_OK;
}

HRESULT Point::MoveVector(ILine* vector) {
    WKSPointZ way;
    const HRESULT result = WayAlong(vector, reference_.Get(), &way);
    if (Failed(result)) return result;
    return IsAwareOf(kVertexZ) && HasValue(way.z) ? Move3D(way.x, way.y, way.z) : Move(way.x, way.y);
}

HRESULT Point::Scale(IPoint* origin, double sx, double sy) {
    if (!origin) return S_OK;
    return AtBoundary([&] {
        Check(UsableFactors(sx, sy));
        const WKSPointZ center = PositionIn(*origin, reference_.Get());
        MoveTo(Affine2::About({center.x, center.y}, Affine2::Scale(sx, sy)).Map(position_));
        return S_OK;
    });
}

HRESULT Point::Rotate(IPoint* origin, double angle) {
    if (!origin) return S_OK;
    return AtBoundary([&] {
        Check(UsableAngle(angle));
        const WKSPointZ center = PositionIn(*origin, reference_.Get());
        MoveTo(Affine2::About({center.x, center.y}, Affine2::Rotate(angle)).Map(position_));
        return S_OK;
    });
}

HRESULT Point::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    const bool isZAware = IsAwareOf(kVertexZ);
    if (DimensionOf(*transformation) == 3 && !(isZAware && HasValue(PositionZ().z))) {
        return Report<ITransformation>(kMissingZ);
    }
    return AtBoundary([&] {
        WKSPoint position = Position();
        double height = Attributes().z;
        const std::span heights(&height, isZAware ? 1 : 0);
        const auto end = TransformPositions({&position, 1}, heights, reference_.Get(), direction, *transformation);
        if (end) LeaveFor(end.Get());
        if (isZAware) attributes_->z = height;
        if (!empty_) TakePosition(position);
        changed_ = true;
        return end ? ReferenceLayer::PutSpatialReference(end.Get()) : S_OK;
    });
}

// ITransform3D

HRESULT Point::RequireZ(const GUID& interfaceId) const {
    if (!IsAwareOf(kVertexZ)) return PostError(kClass, interfaceId, kNotZAware);
    return HasValue(attributes_->z) ? S_OK : PostError(kClass, interfaceId, kMissingZ);
}

HRESULT Point::Move3D(double dx, double dy, double dz) {
    HRESULT result = RequireZ(ITransform3D::Id);
    if (Succeeded(result)) result = UsableSteps(dx, dy, dz);
    if (Failed(result)) return result;
    attributes_->z += dz;
    MoveTo(position_ + WKSPoint{dx, dy});
    return S_OK;
}

HRESULT Point::MoveVector3D(IVector3D* vector) {
    WKSPointZ way;
    const HRESULT result = WayAlong(vector, &way);
    return Failed(result) ? result : Move3D(way.x, way.y, way.z);
}

template <class Mapping>
HRESULT Point::MapInSpace(const Mapping& mapping) {
    const HRESULT result = RequireZ(ITransform3D::Id);
    if (Failed(result)) return result;
    const WKSPointZ mapped = mapping.Map(WKSPointZ{position_.x, position_.y, attributes_->z});
    attributes_->z = mapped.z;
    MoveTo({mapped.x, mapped.y});
    return S_OK;
}

HRESULT Point::Scale3D(IPoint* origin, double sx, double sy, double sz) {
    if (!origin) return E_POINTER;
    return AtBoundary([&] {
        Check(UsableFactors(sx, sy, sz));
        const WKSPointZ fixed = PositionZOf(origin, reference_.Get());
        if (!HasValue(fixed.z)) return Report<ITransform3D>(kMissingZ);
        return MapInSpace(Affine3::About(fixed, Affine3::Scale(sx, sy, sz)));
    });
}

HRESULT Point::RotateVector3D(IVector3D* axis, double angle) {
    if (!axis) return E_POINTER;
    const WKSPointZ direction = ComponentsOf(axis);
    const double length = SquaredLength(direction);
    if (!(length > 0) || !std::isfinite(length)) return Report<ITransform3D>(kDegenerate);
    if (const HRESULT result = UsableAngle(angle); Failed(result)) return result;
    return MapInSpace(Affine3::Rotate(direction, angle));
}

HRESULT Point::Transform3D(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    const HRESULT result = RequireZ(ITransform3D::Id);
    return Failed(result) ? result : Transform(direction, transformation);
}

// The point's shadow on the plane through the origin and square to the normal, in the frame whose second axis is the
// normal crossed with the first one.
HRESULT Point::ProjectToPlane(IPoint* origin, IVector3D* xAxis, IVector3D* normal, IGeometry** projected) {
    if (!origin || !xAxis || !normal || !projected) return E_POINTER;
    *projected = nullptr;
    if (!IsAwareOf(kVertexZ)) return Report<ITransform3D>(kNotZAware);
    if (empty_) return Report<ITransform3D>(kEmptyGeometry);
    if (!HasValue(attributes_->z)) return Report<ITransform3D>(kMissingZ);
    return AtBoundary([&] {
        const WKSPointZ o = PositionZOf(origin, reference_.Get()), u = ComponentsOf(xAxis), v = ComponentsOf(normal);
        const double sum = o.x + o.y + o.z + u.x + u.y + u.z + v.x + v.y + v.z;
        if (!HasValue(sum)) return Report<ITransform3D>(kArgumentWithoutValue);
        // Directions have no unit that a tolerance could be told in. No more than a thousandth off a right angle passes.
        if (!(Length(u) > 0) || !(Length(v) > 0)) return Report<ITransform3D>(kVectorWithoutLength);
        const ToleranceScope tolerances(This());
        const WKSPointZ up = Unit(v), y = Cross(up, Unit(u));
        if (std::abs(Dot(Unit(u), up)) > std::min(tolerances.xy, 0.001))
            return Report<ITransform3D>(kUnsuitableParameters);
        const WKSPointZ x = Cross(y, up);  // in the plane, also where the axis stands out of it within the tolerance
        const WKSPointZ way = PositionZ() - o;
        const bool isGround = o == WKSPointZ{0, 0, 0} && Unit(u) == WKSPointZ{1, 0, 0} && up == WKSPointZ{0, 0, 1};

        auto shadow = Create<Point>(*this);
        Check(shadow->PutCoords(Dot(way, x) / SquaredLength(y), Dot(way, y) / SquaredLength(y)));
        Check(shadow->PutZ(isGround ? kNoValue : 0));
        Check(shadow->PutZAware(VARIANT_FALSE));
        *projected = shadow.Detach()->This();
        return S_OK;
    });
}

// ITransform3D2

HRESULT Point::ConvertToGeocentric() {
    const auto geographic = GeographicSystemOf(reference_.Get());
    if (!geographic) return S_OK;
    return AtBoundary([&] {
        const GeodeticFrame frame = GeodeticFrame::Of(geographic.Get());
        const auto image = Create<Point>(*this);
        Check(image->Project(geographic.Get()));
        if (!image->empty_) {
            VertexArrays position({image->position_});
            position.zs = {image->Attributes().z};
            ToGeocentric(position, frame);
            Check(image->PutCoords(position.positions[0].x, position.positions[0].y));
            Check(image->PutAttributeAwareness(image->Attributes().presence | kVertexZ));
            Check(image->PutZ(position.zs[0]));
        }
        image->PutSpatialReference(GeocentricReference(frame, *reference_).Get());
        LeaveFor(image->reference_.Get());
        *this = *image;
        return S_OK;
    });
}

HRESULT Point::ConvertFromGeocentric(ISpatialReference* target) {
    const auto geographic = GeographicSystemOf(target);
    if (!geographic) return S_OK;
    return AtBoundary([&] {
        const auto image = Create<Point>(*this);
        if (!empty_ && IsAwareOf(kVertexZ)) {
            VertexArrays position({position_});
            position.zs = {attributes_->z};
            PointsFromGeocentric(position, GeodeticFrame::Of(geographic.Get()));
            Check(image->PutCoords(position.positions[0].x, position.positions[0].y));
            Check(image->PutZ(position.zs[0]));
        }
        image->PutSpatialReference(geographic.Get());
        Check(image->Project(target));
        LeaveFor(image->reference_.Get());
        *this = *image;
        return S_OK;
    });
}

// Spatial references

void Point::Leave() {
    holders_.Leave([this] {
        auto copy = Create<Point>(*this);
        copy->reference_ = holders_.ReferenceFor(reference_.Get());
        return copy;
    });
}
void Point::LeaveFor(ISpatialReference* target) {
    if (holders_.WouldLeaveFor(target, reference_.Get())) Leave();
}

HRESULT Point::PutSpatialReference(ISpatialReference* reference) {
    return AtBoundary([&] {
        LeaveFor(reference);
        return ReferenceLayer::PutSpatialReference(reference);
    });
}

HRESULT Point::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                         VARIANT_BOOL, double, double, uint32_t hint) {
    if (hint == ProjectionHintTrial) return S_OK;
    if (hint == ProjectionHintEmpty) {
        if (const HRESULT result = PutSpatialReference(target); Failed(result)) return result;
        SetEmpty();
    }
    if (empty_ || !target || !reference_ || hint == ProjectionHintAssignOnly) return PutSpatialReference(target);
    return AtBoundary([&] {
        const ProjectionChoices choices{direction, transformation, hint};
        if (ProjectsItself(reference_.Get()) || ProjectsItself(target)) {
            return ProjectByOverride(*this, *target, choices);
        }
        WKSPoint position = position_;
        double height = IsAwareOf(kVertexZ) ? attributes_->z : kNoValue;
        const size_t found = ProjectPositions(*reference_, *target, choices, {&position, 1}, {&height, 1});
        LeaveFor(target);
        if (found == 0) {
            SetEmpty();
        } else {
            position_ = position;  // the same point on the ground: that counts as no change
            if (IsAwareOf(kVertexZ)) attributes_->z = height;
        }
        return PutSpatialReference(target);
    });
}

}  // namespace ZEPH
