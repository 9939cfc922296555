// Multipoints in other spatial references.

#include "geometry/base/GeocentricVertices.h"
#include "geometry/points/Multipoint.h"

namespace ZEPH {

// IGeometry5

HRESULT Multipoint::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                              VARIANT_BOOL, double, double, uint32_t hint) {
    // The flag and the two numbers have no names because they are ignored; the rest is passed on.
    return ProjectPoints(target, direction, transformation, hint);
}

// ITransform3D2

HRESULT Multipoint::ConvertToGeocentric() {
    const auto geographic = GeographicSystemOf(reference_.Get());
    if (!geographic) return Report<ITransform3D2>(kNoGlobe);
    return ConvertWhole(*this, [&] {
        const GeodeticFrame frame = GeodeticFrame::Of(geographic.Get());
        const auto geocentric = GeocentricReference(frame, *geographic);
        // The formulas need coordinates in the geographic system itself, so a projected multipoint
        // is brought there first.
        Check(Project(geographic.Get()));
        PointsChange();
        // The third coordinate is written to the heights, so they have to count from here on, even
        // if the points had none before.
        if (store_.Count() > 0) store_.PutAwareness(store_.Awareness() | kVertexZ);
        store_.Leave();
        store_.Edit([&](VertexArrays& vertices) { ToGeocentric(vertices, frame); });
        return PutSpatialReference(geocentric.Get());
    });
}

HRESULT Multipoint::ConvertFromGeocentric(ISpatialReference* target) {
    const auto geographic = GeographicSystemOf(target);
    if (!geographic) return Report<ITransform3D2>(kNoGlobe);
    // Without heights one of three coordinates is missing. An empty multipoint has nothing to
    // convert and passes.
    if (store_.Count() > 0 && !IsAwareOf(kVertexZ)) return Report<ITransform3D2>(kNoGeocentricZ);
    return ConvertWhole(*this, [&] {
        const GeodeticFrame frame = GeodeticFrame::Of(geographic.Get());
        PointsChange();
        store_.Leave();
        store_.Edit([&](VertexArrays& vertices) {
            // Gives every vertex a height entry, filled with kNoValue where there was none, before
            // the conversion works on the arrays.
            vertices.zs.resize(vertices.Count(), kNoValue);
            PointsFromGeocentric(vertices, frame);
        });
        // The coordinates are geographic by now, and Project has to start from the reference that
        // describes them.
        PutSpatialReference(geographic.Get());
        return Project(target);
    });
}

}  // namespace ZEPH
