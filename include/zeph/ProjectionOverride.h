// For spatial references of other components that project geometries themselves. They must answer ISpatialReference2
// too, else they are ignored. No class of this library answers it.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IProjectionOverride : Interface<IProjectionOverride> {
    static constexpr GUID Id = Uuid("A9B109F2-6224-4420-ABA6-2848F8C161E9");

    // Forward: the geometry comes into this reference. Reverse: it leaves it for one of the library's, from which the
    // library takes it on. Either way the geometry gets its new spatial reference from this call.
    virtual HRESULT Project(TransformDirection direction, IGeometry* geometry) = 0;
};

}  // namespace ZEPH
