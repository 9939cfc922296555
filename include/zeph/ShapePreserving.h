// Projections that keep shapes: vertices are added wherever a straight segment would leave its true image on the map.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

// Set up once, for one pair of references; then it projects any number of geometries. Those without a reference have
// the source's, and others start from their own. Results are new objects.
struct IShapePreservingProject : Interface<IShapePreservingProject> {
    static constexpr GUID Id = Uuid("55A4B31E-6741-4375-8366-BFFB5FDE7952");

    virtual HRESULT SetupSimple(ISpatialReference* source, ISpatialReference* target) = 0;
    // The extent tells where the data lies. It may be null, and changes no result.
    virtual HRESULT SetupWithTransformation(ISpatialReference* source, ISpatialReference* target,
                                            TransformDirection direction, IUnknown* transformation,
                                            IGeometry* sourceExtent) = 0;
    virtual HRESULT Project(IGeometry* geometry, IGeometry** result) = 0;
    // Stretches shorter than the angle, in degrees of longitude or latitude (111 km on a map), are not divided. The
    // deviation is in units of the target. What is not above 0 takes its default: 1e-5 degrees, and a hundred times the
    // target's tolerance.
    virtual HRESULT ProjectWithDeviation(IGeometry* geometry, double minSegmentAngle, double maxDeviation,
                                         IGeometry** result) = 0;
};

}  // namespace ZEPH
