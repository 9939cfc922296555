/*
 * Converts vertices in place between a geodetic frame's longitude, latitude and height and
 * geocentric metres. The projection code works in radians from Greenwich, so each direction also
 * converts angle units, the prime meridian and height units. GeocentricReference supplies a
 * spatial reference wide enough for the converted coordinates.
 */
#include "geometry/base/GeocentricVertices.h"

#include <cmath>

#include "geometry/base/VertexTransform.h"
#include "math/base/Numbers.h"
#include "platform/com/Boundary.h"
#include "projection/geodesy/Geocentric.h"
#include "runtime/Creation.h"
#include "zeph/ClassIds.h"

namespace ZEPH {

// The X axis runs through Greenwich, wherever longitudes are counted from.

void ToGeocentric(VertexArrays& vertices, const GeodeticFrame& frame) {
    const projection::Geocentric geocentric(frame.Ellipsoid());
    const double angle = frame.RadiansPerUnit(), meridian = frame.PrimeMeridian();
    // Vertices without heights need room for the Z they are about to receive; kNoValue marks those
    // that the lambda places at height 0.
    vertices.zs.resize(vertices.Count(), kNoValue);
    MapInSpace(vertices, [&](const WKSPointZ& p) {
        return geocentric.FromGeographic(
            {meridian + p.x * angle, p.y * angle, HasValue(p.z) ? frame.MetersUp(p.z) : 0});
    });
}

void FromGeocentric(VertexArrays& vertices, const GeodeticFrame& frame) {
    const projection::Geocentric geocentric(frame.Ellipsoid());
    const double angle = frame.RadiansPerUnit(), meridian = frame.PrimeMeridian();
    MapInSpace(vertices, [&](const WKSPointZ& p) {
        const WKSPointZ onGlobe = geocentric.ToGeographic(p);
        // Subtracting the meridian can pass half a turn: -179 degrees seen from a meridian at 2
        // gives -181, hence the wrap. It happens in radians, before the division by the unit. With
        // a zero meridian the longitude is left untouched.
        const double longitude = meridian == 0 ? onGlobe.x : WrapAngle(onGlobe.x - meridian);
        return WKSPointZ{longitude / angle, onGlobe.y / angle, frame.FromMetersUp(onGlobe.z)};
    });
}

void PointsFromGeocentric(VertexArrays& vertices, const GeodeticFrame& frame) {
    FromGeocentric(vertices, frame);
    // Runs last because the range is that of the frame's own longitudes, which exist only after
    // the conversion back.
    for (WKSPoint& p : vertices.positions) p = frame.InRange(p);
}

ComPtr<ISpatialReference> GeocentricReference(const GeodeticFrame& frame, ISpatialReference& measured) {
    constexpr double kMillimeter = 0.001;
    // For a semi-major axis of 6,378,137 m the domain reaches about 63.8 million metres either
    // way, on X, Y and Z alike.
    const double reach = 10 * frame.Ellipsoid().semiMajor;
    const auto made = NewObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    const auto tolerance = Query<ISpatialReferenceTolerance>(made);
    if (!tolerance) throw FailedCall{E_OUTOFMEMORY};
    Check(made->PutXYDomain(-reach, reach, -reach, reach));
    Check(made->PutZDomain(-reach, reach));
    double mMin = kNoValue, mMax = kNoValue;
    // Measures are not converted, so their domain carries over as it is; a reference without one
    // leaves the new system's M domain unset here.
    if (Succeeded(measured.GetMDomain(&mMin, &mMax)) && HasValue(mMin)) Check(made->PutMDomain(mMin, mMax));
    Check(tolerance->PutXYTolerance(kMillimeter));
    Check(tolerance->PutZTolerance(kMillimeter));
    return made;
}

}  // namespace ZEPH
