// Longitudes of whole polycurves within one turn.

#include <cmath>

#include "geometry/base/PolycurveProjection.h"
#include "math/base/Envelopes.h"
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

void FoldIntoTurn(PolycurveData& data, ISpatialReference& globe, ISpatialReference* target, double step) {
    const double unit = RequiredGeographicOf(SystemsOf(&globe))->unit->factor;
    const double half = HalfCircle(unit), turn = 2 * half, gap = kSmallAngle / unit;
    const double middle = MiddleFor(globe, target, half);
    const WKSEnvelope extent = EnvelopeOf(data.points);
    if (!std::isfinite(Width(extent) + Height(extent))) throw FailedCall{E_INVALIDARG};

    PolycurveData folded{.attributes = data.attributes, .areas = data.areas};
    size_t polar = 0;
    const PolycurveView view = data.View();
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const size_t start = view.PartStart(part), end = view.PartEnd(part);
        double turns = 0;  // a side as long as a whole turn is one of the world's own
        for (size_t i = start + 1; i < end; ++i) {
            const double jump = view.points[i].x - (data.points[i - 1].x - turns);
            if (std::abs(jump) > half && std::abs(jump) < turn - gap) turns -= std::copysign(turn, jump);
            data.points[i].x += turns;
        }
        const double winding = std::round((data.points[end - 1].x - data.points[start].x) / turn);
        const size_t first = folded.points.size();
        folded.AppendParts(view, part, part + 1);
        if (data.areas && winding != 0) {
            // The inside lies to the right of a ring that runs round a pole.
            const double pole = winding > 0 ? -half / 2 : half / 2;
            folded.Add({data.points[end - 1].x, pole}, view.AttributesAt(end - 1));
            folded.Add({data.points[start].x, pole}, view.AttributesAt(start));
            folded.ClosePart();
            ++polar;
        }
        if (data.areas) continue;
        const WKSEnvelope own = EnvelopeOf(std::span(folded.points).subspan(first));
        double shift = 0;
        if (own.xMin + gap >= middle + half) shift = -turn * (std::floor((own.xMin + gap - middle - half) / turn) + 1);
        if (own.xMax <= middle - half + gap) shift = turn * (std::floor((middle - half + gap - own.xMax) / turn) + 1);
        for (size_t i = first; i < folded.points.size(); ++i) folded.points[i].x += shift;
    }
    data = std::move(folded);
    if (!data.areas) return;
    if (polar > 1) CleanAreas(data, nullptr);
    const WKSEnvelope window{middle - half, -half / 2, middle + half, half / 2};
    MoveIntoWindows(data, EnvelopeOf(data.points), {&window, 1}, turn);
    if (step > 0) DensifyAlongSides(data, EnvelopeOf(data.points), window, gap, step);
}

}  // namespace ZEPH
