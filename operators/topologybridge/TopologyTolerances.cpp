#include "operators/topologybridge/TopologyTolerances.h"

#include "geometry/base/GeometryObject.h"
#include "spatialref/precision/Precision.h"

namespace ZEPH::operators {

TopologyTolerances TopologyTolerancesOf(ISpatialReference& reference) {
    const double own = PrecisionOf(&reference).Tolerance(Ordinate::XY);
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&reference)->Clone(copy.Receive()));
    const auto tolerances = RequiredInterface<ISpatialReferenceTolerance>(copy);
    double usual = kNoValue;
    Check(tolerances->SetDefaultXYTolerance());
    Check(tolerances->GetXYTolerance(&usual));
    if (!HasValue(own)) return {usual / 2, usual};
    return usual > own ? TopologyTolerances{own / 2, usual} : TopologyTolerances{usual / 2, own};
}

}  // namespace ZEPH::operators
