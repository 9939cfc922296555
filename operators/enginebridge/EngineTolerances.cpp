/*
 * Derives a pair of tolerances from a spatial reference: half the smaller of its own and the
 * default one, then the larger of the two.
 */
#include "operators/enginebridge/EngineTolerances.h"

#include "geometry/base/GeometryObject.h"
#include "spatialref/precision/Precision.h"

namespace ZEPH::operators {

EngineTolerances EngineTolerancesOf(ISpatialReference& reference) {
    const double own = PrecisionOf(&reference).Tolerance(Ordinate::XY);
    ComPtr<IClone> copy;
    // Setting the default changes the object, so this is done on a clone and the caller's
    // reference keeps its own tolerance.
    Check(RequiredInterface<IClone>(&reference)->Clone(copy.Receive()));
    const auto tolerances = RequiredInterface<ISpatialReferenceTolerance>(copy);
    double usual = kNoValue;
    Check(tolerances->SetDefaultXYTolerance());
    Check(tolerances->GetXYTolerance(&usual));
    if (!HasValue(own)) return {usual / 2, usual};
    // Own 0.001 and usual 0.01 give 0.0005 and 0.01, and the same when swapped.
    return usual > own ? EngineTolerances{own / 2, usual} : EngineTolerances{usual / 2, own};
}

}  // namespace ZEPH::operators
