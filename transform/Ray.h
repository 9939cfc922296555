// A half-line in space: an origin, a direction, and what it meets.

#pragma once

#include <vector>

#include "geometry/GeometryObject.h"
#include "geometry/SightLine.h"
#include "transform/RayHits.h"
#include "zeph/Rays.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// The ray is empty until it gets an origin or a vector. Either one clears the flag alone, so a ray
// with only an origin is not empty, yet it hits nothing as its direction is still zero.
class Ray final : public GeometryBase<Ray, IRay2, IWin32Shape, IClone> {
public:
    static constexpr ClassInfo kClass{CLSID_Ray, u"Ray", u"\"zeph.Ray\""};

    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, GeometryTypeCode::Ray); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, GeometryDimension::Curves); }
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override { return Answer(isEmpty, empty_); }
    HRESULT SetEmpty() override;
    HRESULT QueryEnvelope(IEnvelope* envelope) override;
    // A ray cannot be projected, snapped or normalized; callers get E_NOTIMPL and the ray stays as
    // it is.
    HRESULT Project(ISpatialReference*) override { return E_NOTIMPL; }
    HRESULT SnapToSpatialReference() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitude() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitudeFrom(double) override { return E_NOTIMPL; }

    // The origin is the point at distance 0, so it goes out with the same reference and height
    // awareness as other points on the ray.
    HRESULT QueryOrigin(IPoint* origin) override { return QueryPointByDistance(0, origin); }
    HRESULT GetOrigin(IPoint** origin) override { return GetPointByDistance(0, origin); }
    HRESULT PutOrigin(IPoint* origin) override;
    HRESULT QueryVector(IVector3D* direction) override;
    HRESULT GetVector(IVector3D** direction) override;
    HRESULT PutVector(IVector3D* direction) override;
    HRESULT QueryPointByDistance(double distance, IPoint* point) override;
    HRESULT GetPointByDistance(double distance, IPoint** point) override;
    HRESULT Intersects(IGeometry* geometry, VARIANT_BOOL* intersects) override;
    HRESULT QueryFirstIntersection(IGeometry* geometry, IPoint* point) override;
    HRESULT Intersect(IGeometry* geometry, IPointCollection* points) override;
    HRESULT QueryPlaneIntersection(const WKSPointZ* normal, double distance, IPoint* point) override;

    HRESULT QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                            VARIANT_BOOL orient, VARIANT_BOOL* dice) override;

    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

private:
    // The only form that goes to the hit search: the direction has length one, whatever length is
    // stored.
    SightLine Line() const;
    // The hits with one geometry, each with its place; empty when there are none.
    std::vector<SightHit> HitsWith(IGeometry& geometry);
    // Overwrites the caller's point entirely, reference included.
    HRESULT Fill(IPoint* point, const WKSPointZ& place);

    WKSPointZ origin_{0, 0, 0}, direction_{0, 0, 0};      // kept while the ray is empty; any length
    // Decides alone whether the ray is empty; the coordinates above say nothing about it.
    bool empty_ = true;
};

}  // namespace ZEPH
