// A half-line in space: an origin, a direction, and what it meets.

#pragma once

#include <optional>
#include <vector>

#include "geometry/base/SightLine.h"
#include "math/base/Points.h"
#include "geometry/primitives/Primitives.h"
#include "geometry/primitives/RayHits.h"
#include "zeph/Rays.h"

namespace ZEPH {

// Represents a ray by a unit-direction line, used for distances and hits, and by the vector as the
// caller gave it, used for the box and for planes. The point queries compute a position here and
// pass it to the base class, which writes it or, for an empty ray, leaves the output empty. A new
// ray is empty and has a zero direction, so it needs both an origin and a vector before it can hit
// anything.
class Ray final : public Primitive<Ray, IRay2> {
public:
    static constexpr ClassInfo kClass{CLSID_Ray, u"Ray", u"\"zeph.Ray\""};

    WKSEnvelopeZ Box() const;

    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, GeometryTypeCode::Ray); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, GeometryDimension::Curves); }

    HRESULT QueryOrigin(IPoint* origin) override { return QueryPosition(line_.origin, origin); }
    HRESULT GetOrigin(IPoint** origin) override { return GetPosition(line_.origin, origin); }
    HRESULT PutOrigin(IPoint* origin) override;
    HRESULT QueryVector(IVector3D* direction) override;
    HRESULT GetVector(IVector3D** direction) override;
    HRESULT PutVector(IVector3D* direction) override;
    // The distance is not checked against zero, so a negative one gives a point behind the origin.
    HRESULT QueryPointByDistance(double distance, IPoint* point) override { return QueryPosition(At(distance), point); }
    HRESULT GetPointByDistance(double distance, IPoint** point) override { return GetPosition(At(distance), point); }
    HRESULT Intersects(IGeometry* geometry, VARIANT_BOOL* intersects) override;
    HRESULT QueryFirstIntersection(IGeometry* geometry, IPoint* point) override;
    HRESULT Intersect(IGeometry* geometry, IPointCollection* points) override;
    HRESULT QueryPlaneIntersection(const WKSPointZ* normal, double distance, IPoint* point) override;

    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

private:
    // The direction has unit length, so the distance is in the units of the coordinates. While no
    // vector has been put, the direction is zero and each distance gives the origin.
    WKSPointZ At(double distance) const { return line_.origin + distance * line_.direction; }
    // Putting an origin alone clears the empty flag, so the direction needs its own test; the
    // negated form rejects NaN as well.
    bool HitsNothing() const { return empty_ || !(SquaredLength(line_.direction) > 0); }
    std::vector<SightHit> NearHits(IGeometry& geometry) const;
    std::optional<std::vector<WKSPointZ>> PointsHit(IGeometry& geometry) const;

    SightLine line_{{0, 0, 0}, {0, 0, 0}};
    WKSPointZ vector_{0, 0, 0};  // the direction, as long as the caller has given it
};

}  // namespace ZEPH
