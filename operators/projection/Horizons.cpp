// The horizons of maps as geometries.

#include "spatialref/systems/Horizons.h"

#include <numbers>

#include "geometry/polycurves/PolyBase.h"
#include "geometry/segments/Line.h"
#include "math/base/Envelopes.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "geometry/polycurves/editing/Densify.h"
#include "operators/projection/GlobeCuts.h"
#include "runtime/Creation.h"

namespace ZEPH {

using projection::Horizon;
using projection::HorizonKind;

// A ring round what a map cannot show becomes a hole in the world, which then reaches a little beyond one turn to each
// side, so that what lies across its edge can be asked too.
static PolycurveData WorldWithout(const std::vector<WKSPoint>& ring, double scale) {
    const double half = std::numbers::pi * scale, reach = 2 * half + half / 1800;
    PolycurveData world{.areas = true};
    world.StartPart();
    for (const WKSPoint& p : CornerRing({-2 * reach, -half / 2, 2 * reach, half / 2})) world.Add(p);
    for (int turn = -2; turn <= 2; ++turn) {
        world.StartPart();
        for (size_t i = ring.size(); i-- > 0;) world.Add({ring[i].x * scale + 2 * half * turn, ring[i].y * scale});
    }
    return operators::CutOut(world.View(), {-reach, -half / 2, reach, half / 2});
}

HorizonArea AreaWithin(const Horizon& horizon, double scale, ISpatialReference* reference, const WKSEnvelope& domain) {
    if (horizon.records.empty()) return {kEmptyEnvelope, nullptr};
    const std::vector<WKSPoint>& ring = horizon.records[0].points;
    PolycurveData area{.areas = true};
    if (horizon.surrounds) {
        area.StartPart();
        for (const WKSPoint& p : ring) area.Add(scale * p);
        area.ClosePart();
    } else {
        area = WorldWithout(ring, scale);
        const double longest = std::numbers::pi * scale / 2;
        area = Densify(area.View(), Fineness{.maxLength = longest}, Measure::Plane, {}).data;
    }
    if (!IsEmpty(domain)) {
        area = operators::CutOut(area.View(), domain);
        if (area.IsEmpty()) return {kEmptyEnvelope, nullptr};
        if (Area(area.View()) >= (1 - 1e-12) * Area(domain)) return {domain, nullptr};
    }
    const WKSEnvelope envelope = EnvelopeOf(area.points);
    return {envelope, ComPtr<IGeometry>(NewPolycurve(std::move(area), reference, PolyBase::Simplicity::Known)->This())};
}

ComPtr<IGeometryCollection> SeamsOf(const Horizon& horizon, double scale, ISpatialReference* reference) {
    ComPtr<IGeometryCollection> seams(NewObject<IGeometryCollection>(CLSID_GeometryBag));
    if (!seams) throw FailedCall{E_NOTIMPL};
    for (const auto& record : horizon.records) {
        if (record.kind != HorizonKind::Seam) continue;
        const auto line = Create<Line>(LineCore{scale * record.points[0], scale * record.points[1]}, reference);
        Check(seams->AddGeometry(Query<IGeometry>(line).Get(), nullptr, nullptr));
    }
    return seams;
}

ComPtr<IGeometry> MovedEast(IGeometry& polygon, double distance) {
    ComPtr<IClone> copy;
    Check(Query<IClone>(&polygon)->Clone(copy.Receive()));
    Check(Query<ITransform2D>(copy)->Move(distance, 0));
    return Query<IGeometry>(copy);
}

}  // namespace ZEPH
