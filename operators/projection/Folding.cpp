// Longitudes of whole polycurves within one turn.

#include <cmath>

#include "geometry/base/PolycurveProjection.h"
#include "math/base/Envelopes.h"
#include "math/polycurves/Longitudes.h"
#include "operators/projection/GlobeCuts.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/SharedSystems.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

using operators::CleanAreas;
using operators::DensifyAlongSides;
using operators::MoveIntoWindows;

// The middle of the turn that suits the target, in the unit of half a turn.
static double MiddleFor(ISpatialReference& globe, ISpatialReference* target, double half) {
    if (!target) return 0;
    if (const auto map = MapOf(SystemsOf(target))) {
        const auto& shape = ShapeOf(*map);
        return shape ? shape->centralLongitude / std::numbers::pi * half : 0;
    }
    double left = -half;
    if (const auto own = Query<IGeographicCoordinateSystem2>(&globe))
        Check(own->GetLeftLongitude(VARIANT_FALSE, &left));
    return left + half;
}

void FoldIntoTurn(PolycurveData& data, ISpatialReference& globe, ISpatialReference* target, double step,
                  RingPole which) {
    const double unit = RequiredGeographicOf(SystemsOf(&globe))->unit->factor;
    const double half = HalfCircle(unit), turn = 2 * half, gap = kSmallAngle / unit;
    const double middle = MiddleFor(globe, target, half);
    const WKSEnvelope extent = EnvelopeOf(data.points);
    operators::CheckFinite(extent);

    const PolycurveView view = data.View();
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const auto points = std::span(data.points).subspan(view.PartStart(part), view.Part(part).size());
        RunOnAcrossAntimeridian(points, half);
        if (data.areas) continue;
        const WKSEnvelope own = EnvelopeOf(points);
        double shift = 0;
        if (own.xMin + gap >= middle + half) shift = -turn * (std::floor((own.xMin + gap - middle - half) / turn) + 1);
        if (own.xMax <= middle - half + gap) shift = turn * (std::floor((middle - half + gap - own.xMax) / turn) + 1);
        for (WKSPoint& p : points) p.x += shift;
    }
    if (!data.areas) return;
    const size_t ringsRoundPole = CloseOverPole(data, half, middle - half, which);
    // Each ring has run on from its own first vertex, so a hole can stand a turn aside of its shell.
    if (Width(EnvelopeOf(data.points)) > turn) operators::MoveHolesIntoShells(data, turn);
    if (ringsRoundPole > 1) CleanAreas(data, nullptr);
    const WKSEnvelope window{middle - half, -half / 2, middle + half, half / 2};
    MoveIntoWindows(data, EnvelopeOf(data.points), {&window, 1}, turn);
    if (step > 0) DensifyAlongSides(data, EnvelopeOf(data.points), window, gap, step);
}

}  // namespace ZEPH
