// Points that move, are transformed, and go to other spatial references.

#include "geometry/GeocentricVertices.h"
#include "geometry/Point.h"
#include "geometry/VertexTransform.h"
#include "operators/PointProjection.h"
#include "platform/foundation/Points.h"
#include "runtime/ToleranceScopes.h"
#include "spatialref/ProjectionPairs.h"
#include "transform/Affine2.h"
#include "transform/Affine3.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/Segments.h"
#include "zeph/Vectors.h"

namespace ZEPH {

static WKSPointZ ComponentsOf(IVector3D* vector) {
    WKSPointZ v = kEmptyPointZ;
    if (vector) vector->QueryComponents(&v.x, &v.y, &v.z);
    return v;
}

// ITransform2D

HRESULT Point::Move(double dx, double dy) {
    // A move by zero does not mark the point as changed.
    if (dx != 0 || dy != 0) changed_ = true;
    p_ = p_ + WKSPoint{dx, dy};
    return S_OK;
}

HRESULT Point::MoveVector(ILine* vector) {
    WKSPointZ way;
    const HRESULT result = WayAlong(vector, reference_.Get(), &way);
    if (Failed(result)) return result;
    // The height moves too when the point is aware of Z and the way has one. Move3D then also
    // needs a Z value on the point, and fails without moving x or y if there is none.
    return IsAwareOf(kVertexZ) && HasValue(way.z) ? Move3D(way.x, way.y, way.z) : Move(way.x, way.y);
}

HRESULT Point::Scale(IPoint* origin, double sx, double sy) {
    if (!origin) return S_OK;
    changed_ = true;
    p_ = Affine2::About(PositionOf(origin), Affine2::Scale(sx, sy)).Map(p_);
    return S_OK;
}

HRESULT Point::Rotate(IPoint* origin, double angle) {
    if (!origin) return S_OK;
    return AtBoundary([&] {
        // The centre is worked out in the point's reference first; if that fails, neither p_ nor
        // changed_ has been touched.
        const WKSPointZ center = PositionIn(*origin, reference_.Get());
        changed_ = true;
        p_ = Affine2::About({center.x, center.y}, Affine2::Rotate(angle)).Map(p_);
        return S_OK;
    });
}

// A datum transformation works on the geographic coordinates below a projected reference, and leaves the point in the
// reference where it ends.
HRESULT Point::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    return AtBoundary([&] {
        const TransformationEnds ends = EndsOf(*transformation, direction);
        // Work goes on in a copy that replaces this point at the end, so a failing step cannot
        // leave it half transformed.
        const auto image = Create<Point>(*this);
        if (ends.source && !reference_) image->PutSpatialReference(ends.source.Get());
        if (ends.source && Query<IProjectedCoordinateSystem>(reference_)) {
            Check(image->Project(GeographicSystemOf(reference_.Get()).Get()));
        }

        uint32_t dimension = 2;
        if (const auto properties = Query<ITransformationProperties>(transformation)) {
            properties->GetCoordinateDimension(&dimension);
        }
        if (dimension == 2) {
            // The same address serves as input and output, and y must follow x directly in memory,
            // since a single pointer carries the pair.
            Check(transformation->TransformCoordinates(direction, 1, &image->p_.x, &image->p_.x));
            double origin = 0, shift = kNoValue;
            const auto heights = IsAwareOf(kVertexZ) ? Query<IZShift>(transformation) : nullptr;
            // A plane transformation may still carry a height shift: Z 100 and a shift of 2.5 give
            // 102.5. shift starts as kNoValue so that isfinite rejects one that was not filled in.
            if (heights && Succeeded(heights->GetZShift(&origin, &shift)) && std::isfinite(shift)) {
                Check(image->PutZ(image->Attributes().z + shift));
            }
        } else if (dimension == 3) {
            if (!IsAwareOf(kVertexZ) || !HasValue(Attributes().z)) return Report<ITransformation>(kMissingZ);
            WKSPointZ p{image->p_.x, image->p_.y, image->attributes_->z};
            Check(transformation->TransformCoordinates(direction, 1, &p.x, &p.x));
            image->p_ = {p.x, p.y};
            Check(image->PutZ(p.z));
        }
        if (ends.target) image->PutSpatialReference(ends.target.Get());
        // Coordinates that came back empty must also put the point in its empty state.
        if (ZEPH::IsEmpty(image->p_)) image->SetEmpty();
        *this = *image;
        return S_OK;
    });
}

// ITransform3D

HRESULT Point::RequireZ(const GUID& interfaceId) const {
    // Posts one error for a point unaware of Z and another for one that is aware but has no value.
    // Passing both is also what lets callers use attributes_->z directly.
    if (!IsAwareOf(kVertexZ)) return PostError(kClass, interfaceId, kNotZAware);
    return HasValue(attributes_->z) ? S_OK : PostError(kClass, interfaceId, kMissingZ);
}

HRESULT Point::Move3D(double dx, double dy, double dz) {
    // Checked before x and y move, so a refused move changes nothing.
    const HRESULT result = RequireZ(ITransform3D::Id);
    if (Failed(result)) return result;
    p_ = p_ + WKSPoint{dx, dy};
    attributes_->z += dz;
    changed_ = true;
    return S_OK;
}

HRESULT Point::MoveVector3D(IVector3D* vector) {
    if (!vector) return E_POINTER;
    const WKSPointZ way = ComponentsOf(vector);
    return Move3D(way.x, way.y, way.z);
}

// Common body of Scale3D and RotateVector3D. Mapping needs a Map from WKSPointZ to WKSPointZ; x, y
// and z go through it together because each result may depend on the three.
template <class Mapping>
HRESULT Point::MapInSpace(const Mapping& mapping) {
    const HRESULT result = RequireZ(ITransform3D::Id);
    if (Failed(result)) return result;
    const WKSPointZ mapped = mapping.Map(WKSPointZ{p_.x, p_.y, attributes_->z});
    p_ = {mapped.x, mapped.y};
    attributes_->z = mapped.z;
    changed_ = true;
    return S_OK;
}

HRESULT Point::Scale3D(IPoint* origin, double sx, double sy, double sz) {
    if (!origin) return E_POINTER;
    const WKSPointZ fixed = PositionZOf(origin);
    if (!HasValue(fixed.z)) return Report<ITransform3D>(kMissingZ);
    // The origin keeps its place. From (1, 1, 1) with factors of 2, the point (3, 1, 0) goes to
    // (5, 1, -1).
    return MapInSpace(Affine3::About(fixed, Affine3::Scale(sx, sy, sz)));
}

HRESULT Point::RotateVector3D(IVector3D* axis, double angle) {
    if (!axis) return E_POINTER;
    const WKSPointZ direction = ComponentsOf(axis);
    // The negated test refuses a NaN axis as well as one of zero length, neither of which has a
    // direction.
    if (!(SquaredLength(direction) > 0)) return Report<ITransform3D>(kDegenerate);
    return MapInSpace(Affine3::Rotate(direction, angle));
}

HRESULT Point::Transform3D(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    // Transform alone accepts a flat point for a two-dimensional transformation; here Z is
    // demanded whatever the transformation's dimension.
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
        const WKSPointZ o = PositionZOf(origin), u = ComponentsOf(xAxis), v = ComponentsOf(normal);
        const double sum = o.x + o.y + o.z + u.x + u.y + u.z + v.x + v.y + v.z;
        // One missing component makes the whole sum missing, so one test covers nine numbers.
        if (!HasValue(sum)) return Report<ITransform3D>(InvalidArgument(375));
        const ToleranceScope tolerances(This());
        if (!(SquaredLength(u) > tolerances.xy) || !(SquaredLength(v) > tolerances.xy)) {
            return Report<ITransform3D>(InvalidArgument(376));
        }
        // With the x axis (1, 0, 0) and the normal (0, 0, 1), y becomes (0, 1, 0). From the origin
        // (1, 1, 0) the point (3, 4, 9) then lands on (2, 3).
        const WKSPointZ x = Unit(u), up = Unit(v), y = Cross(up, x);
        if (std::abs(Dot(x, up)) > tolerances.xy) return Report<ITransform3D>(kUnsuitableParameters);
        const WKSPointZ way = WKSPointZ{p_.x, p_.y, attributes_->z} - o;
        auto shadow = Create<Point>(*this);
        shadow->p_ = {Dot(way, x), Dot(way, y)};
        shadow->attributes_->z = kNoValue;
        // The plane's frame has no height, so both the value and the awareness of Z go. The ~
        // yields more than eight bits, hence the cast.
        shadow->attributes_->presence &= static_cast<uint8_t>(~kVertexZ);
        shadow->DropUnsetAttributes();
        *projected = shadow.Detach()->This();
        return S_OK;
    });
}

// ITransform3D2

HRESULT Point::ConvertToGeocentric() {
    const auto geographic = GeographicSystemOf(reference_.Get());
    // Without a geographic system there is nothing to convert from: the call succeeds and changes
    // nothing.
    if (!geographic) return S_OK;
    return AtBoundary([&] {
        const auto image = Create<Point>(*this);
        Check(image->Project(geographic.Get()));
        if (!image->empty_) {
            VertexArrays place({image->p_});
            place.zs = {image->Attributes().z};
            ToGeocentric(place, GeodeticFrame::Of(geographic.Get()));
            image->p_ = place.places[0];
            // Geocentric places need three coordinates, so even a flat point becomes aware of Z.
            // The other awareness bits are kept.
            Check(image->PutAttributeAwareness(image->Attributes().presence | kVertexZ));
            Check(image->PutZ(place.zs[0]));
        }
        image->PutSpatialReference(GeocentricReference(*geographic).Get());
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
            VertexArrays place({p_});
            place.zs = {attributes_->z};
            FromGeocentric(place, GeodeticFrame::Of(geographic.Get()));
            image->p_ = place.places[0];
            Check(image->PutZ(place.zs[0]));
        }
        // The geographic reference is set first because FromGeocentric ends there; Project then
        // starts from it on the way to the target.
        image->PutSpatialReference(geographic.Get());
        Check(image->Project(target));
        *this = *image;
        return S_OK;
    });
}

// IGeometry5

HRESULT Point::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                         VARIANT_BOOL, double, double, uint32_t hint) {
    // Emptying the point here sends it into the next line, where it just receives the target
    // reference.
    if (hint == ProjectionHintEmpty) SetEmpty();
    if (empty_ || !target || !reference_ || hint == ProjectionHintAssignOnly) return PutSpatialReference(target);
    return AtBoundary([&] {
        WKSPoint place = p_;
        double height = IsAwareOf(kVertexZ) ? attributes_->z : kNoValue;
        // Local copies are projected, so p_ and the height are written only after a place has
        // arrived. If none arrives, the point becomes empty but still takes the target reference.
        const size_t arrived = ProjectPlaces(*reference_, *target, {direction, transformation, hint}, {&place, 1}, {&height, 1});
        if (!arrived) {
            SetEmpty();
        } else {
            p_ = place;
            if (IsAwareOf(kVertexZ)) attributes_->z = height;
        }
        return PutSpatialReference(target);
    });
}

}  // namespace ZEPH
