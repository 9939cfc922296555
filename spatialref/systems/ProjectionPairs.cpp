/*
 * Works out what a pair of references brings to a projection, by querying each object for
 * interfaces and passing over those it does not answer. NeedsHeights builds on ConvertsHeights,
 * which builds on HasHeights. The factory code functions share one lookup and need no reference at
 * all.
 */
#include "spatialref/systems/ProjectionPairs.h"

#include "projection/definitions/Definitions.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

ComPtr<IGeographicCoordinateSystem> GeographicSystemOf(ISpatialReference* reference) {
    if (auto geographic = Query<IGeographicCoordinateSystem>(reference)) return geographic;
    ComPtr<IGeographicCoordinateSystem> geographic;
    if (const auto projected = Query<IProjectedCoordinateSystem>(reference)) {
        projected->GetGeographicCoordinateSystem(geographic.Receive());
    }
    return geographic;
}

static bool HasHeights(ISpatialReference* reference) {
    ComPtr<IVerticalCoordinateSystem> heights;
    if (const auto system = Query<ISpatialReference3>(reference)) {
        system->GetVerticalCoordinateSystem(heights.Receive());
    }
    return static_cast<bool>(heights);
}

bool ConvertsHeights(ISpatialReference* from, ISpatialReference* to) {
    // The thread's setting comes first, so with it off neither reference is queried.
    return SpatialReferenceEnvironment::OfThread().ConvertsHeights() && HasHeights(from) && HasHeights(to);
}

bool NeedsHeights(ISpatialReference* from, ISpatialReference* to, IUnknown* transformation, uint32_t hint) {
    return hint & ProjectionHintVertical || Query<IHVCompositeDatumTransformation>(transformation) ||
           ConvertsHeights(from, to);
}

static projection::CodeChange ChangeOf(int code) {
    for (const auto kind : {projection::kGeographicSystem, projection::kProjectedSystem, projection::kVerticalSystem}) {
        if (const auto change = projection::FindCodeChange(kind, code)) return *change;
    }
    // A code with no change under the three kinds answers itself, both as the latest and as the
    // earlier one.
    return {code, code};
}

int LatestFactoryCode(int code) { return ChangeOf(code).latest; }
int PreviousFactoryCode(int code) { return ChangeOf(code).earlier; }

}  // namespace ZEPH
