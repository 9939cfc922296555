// The class that programs use to project geometries with their shapes kept.

#pragma once

#include "runtime/Object.h"
#include "spatialref/projecting/ShapePreservation.h"
#include "zeph/ClassIds.h"
#include "zeph/ShapePreserving.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class ShapePreservingProject final : public Object<ShapePreservingProject, IShapePreservingProject> {
public:
    static constexpr ClassInfo kClass{CLSID_ShapePreservingProject, u"ShapePreservingProject",
                                      u"\"zeph.ShapePreservingProject\""};

    ShapePreservingProject();
    ~ShapePreservingProject();

    HRESULT SetupSimple(ISpatialReference* source, ISpatialReference* target) override;
    HRESULT SetupWithTransformation(ISpatialReference* source, ISpatialReference* target, TransformDirection direction,
                                    IUnknown* transformation, IGeometry* sourceExtent) override;
    HRESULT Project(IGeometry* geometry, IGeometry** result) override;
    HRESULT ProjectWithDeviation(IGeometry* geometry, double minSegmentAngle, double maxDeviation,
                                 IGeometry** result) override;

private:
    ComPtr<ISpatialReference> source_, target_;  // null until it is set up
    TransformDirection direction_{};
    ComPtr<IUnknown> transformation_;
};

}  // namespace ZEPH
