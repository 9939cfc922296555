// Which poles of a map an envelope or a polygon holds.

#include "geometry/base/GeometryObject.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/base/Envelopes.h"
#include "math/search/IndexedShape.h"
#include "operators/environment/EnvironmentBodies.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH::operators {

template <class Holds>
static HRESULT GivePoles(IProjectedCoordinateSystem* system, uint32_t* points, uint32_t* inner, Holds&& holds) {
    using Map = IProjectedCoordinateSystem5;
    static constexpr struct {
        uint32_t bit;
        HRESULT (Map::*position)(WKSPoint*);
        HRESULT (Map::*kind)(PoleKind*);
        HRESULT (Map::*shape)(PoleShape*);
    } kPoles[] = {{1, &Map::GetNorthPole, &Map::GetNorthPoleKind, &Map::GetNorthPoleShape},
                  {2, &Map::GetSouthPole, &Map::GetSouthPoleKind, &Map::GetSouthPoleShape}};
    if (!system || !points || !inner) return E_POINTER;
    *points = *inner = 0;
    return AtBoundary([&] {
        const auto map = RequiredInterface<Map>(system);
        uint32_t pointsHeld = 0, innerHeld = 0;
        for (const auto& pole : kPoles) {
            auto kind = PoleKind::None;
            auto shape = PoleShape::Outside;
            Check((map.Get()->*pole.kind)(&kind));
            Check((map.Get()->*pole.shape)(&shape));
            if (kind != PoleKind::Inner && shape != PoleShape::Point) continue;
            WKSPoint position = kEmptyPoint;
            Check((map.Get()->*pole.position)(&position));
            if (IsEmpty(position) || !holds(position)) continue;
            if (shape == PoleShape::Point) pointsHeld |= pole.bit;
            if (kind == PoleKind::Inner) innerHeld |= pole.bit;
        }
        *points = pointsHeld;
        *inner = innerHeld;
        return S_OK;
    });
}

HRESULT PolesInEnvelope(const WKSEnvelope* envelope, IProjectedCoordinateSystem* system, uint32_t* innerPoles,
                        uint32_t* pointPoles) {
    if (!envelope) return E_POINTER;
    return GivePoles(system, pointPoles, innerPoles, [&](const WKSPoint& pole) { return Contains(*envelope, pole); });
}

// Each ring is asked for itself: a pole in a hole counts too, as the hole's ring runs round it.
static bool IsInsideAnyRing(const PolycurveView& rings, const WKSPoint& p, const Tolerances& tolerances) {
    for (size_t part = 0; part < rings.PartCount(); ++part) {
        const PolycurveView ring = rings.PartView(part);
        const SegmentTree tree(ring, tolerances);
        if (Locate({ring, tree, IndexedShape::Kind::Areas}, p, tolerances) != Location::Exterior) return true;
    }
    return false;
}

HRESULT PolesInGeometry(IGeometry* geometry, IProjectedCoordinateSystem* system, uint32_t* innerPoles,
                        uint32_t* pointPoles) {
    if (!geometry) return E_POINTER;
    return GivePoles(system, pointPoles, innerPoles, [&](const WKSPoint& pole) {
        if (GeometryTypeOf(*geometry) != GeometryTypeCode::Polygon || !Contains(ExtentOf(geometry), pole)) return false;
        const ToleranceScope tolerances(geometry);
        return IsInsideAnyRing(ViewOf(*geometry), pole, tolerances);
    });
}

}  // namespace ZEPH::operators
