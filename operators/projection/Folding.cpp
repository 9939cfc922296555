// Longitudes of whole polycurves within one turn.

#include <cmath>

#include "geometry/base/PolycurveProjection.h"
#include "math/base/Envelopes.h"
#include "math/base/Rings.h"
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

// Readers and Simplify turn rings by their area in the plane, where one that jumps at the antimeridian looks turned round. Once
// its longitudes run on, a shell would then be a hole. Whichever area tells shells from holes, the larger sum is meant. `areas`
// are those before, or none where nothing jumps. Answers which rings may be holes, by one of the two.
static std::vector<bool> TurnRings(PolycurveData& data, std::span<const double> areas, double halfCircle) {
    const PolycurveView view = data.View();
    if (areas.empty()) return std::vector<bool>(view.PartCount());
    std::vector<bool> mayBeHoles, turns;
    double before = 0, now = 0;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const std::span<const WKSPoint> ring = view.Part(part);
        const bool closes = !ring.empty() && std::abs(ring.back().x - ring.front().x) < halfCircle;
        const double area = closes ? RingArea(ring) : 0;  // one round a pole has none yet
        now += area;
        before += std::copysign(area, areas[part]);
        turns.push_back(area * areas[part] < 0);
        mayBeHoles.push_back(area < 0 || turns.back());
    }
    if (!(before > now)) return mayBeHoles;
    PolycurveData turned{.attributes = data.attributes, .areas = true};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (turns[part]) turned.AppendReversedPart(view, part, {});
        else turned.AppendParts(view, part, part + 1);
    }
    data = std::move(turned);
    return mayBeHoles;
}

// What reaches round the world begins and ends at the edges of the window, and a hole can lie across these. With each ring in the
// window by itself, the odd rule tells what is left.
static bool MoveRingsIntoWindow(PolycurveData& data, const WKSEnvelope& window) {
    bool isMoved = false;
    PolycurveData moved{.attributes = data.attributes, .areas = true};
    for (size_t part = 0; part < data.partStarts.size(); ++part) {
        PolycurveData ring{.attributes = data.attributes, .areas = true};
        ring.AppendParts(data.View(), part, part + 1);
        if (ring.IsEmpty()) continue;
        isMoved |= MoveIntoWindows(ring, EnvelopeOf(ring.points), {&window, 1}, Width(window));
        moved.Append(ring.View());
    }
    data = std::move(moved);
    return isMoved;
}

void FoldIntoTurn(PolycurveData& data, ISpatialReference& globe, ISpatialReference* target, double step,
                  RingPole which) {
    const double unit = RequiredGeographicOf(SystemsOf(&globe))->unit->factor;
    const double half = HalfCircle(unit), turn = 2 * half, gap = kSmallAngle / unit;
    const double middle = MiddleFor(globe, target, half);
    const WKSEnvelope extent = EnvelopeOf(data.points);
    operators::CheckFinite(extent);

    const PolycurveView view = data.View();
    std::vector<double> areas;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const auto points = std::span(data.points).subspan(view.PartStart(part), view.Part(part).size());
        if (data.areas && Width(extent) > half) areas.push_back(RingArea(points));
        RunOnAcrossAntimeridian(points, half);
        if (data.areas) continue;
        const WKSEnvelope own = EnvelopeOf(points);
        double shift = 0;
        if (own.xMin + gap >= middle + half) shift = -turn * (std::floor((own.xMin + gap - middle - half) / turn) + 1);
        if (own.xMax <= middle - half + gap) shift = turn * (std::floor((middle - half + gap - own.xMax) / turn) + 1);
        for (WKSPoint& p : points) p.x += shift;
    }
    if (!data.areas) return;
    const std::vector<bool> mayBeHoles = TurnRings(data, areas, half);
    const size_t ringsRoundPole = CloseOverPole(data, half, middle - half, which);
    const WKSEnvelope window{middle - half, -half / 2, middle + half, half / 2};
    bool reachesRound = false, isCutOpen = false;
    for (size_t part = 0; part < data.View().PartCount(); ++part) {
        const WKSEnvelope own = EnvelopeOf(data.View().Part(part));
        reachesRound |= Width(own) >= turn - gap;
        isCutOpen |= (ringsRoundPole > 1 || mayBeHoles[part]) && !Contains(Expanded(window, gap), own);
    }
    // Each ring has run on from its own first vertex, so a hole can stand a turn aside of its shell.
    const bool isInOnePiece = !(reachesRound && isCutOpen);
    if (isInOnePiece && Width(EnvelopeOf(data.points)) > turn) operators::MoveHolesIntoShells(data, turn);
    const bool isMoved = isInOnePiece ? MoveIntoWindows(data, EnvelopeOf(data.points), {&window, 1}, turn)
                                      : MoveRingsIntoWindow(data, window);
    // Data from 0 to 360 must not stay cut open at 0.
    const bool isOneTurn = std::abs(Width(extent) - turn) <= gap;
    if (ringsRoundPole > 1 || (isMoved && (reachesRound || isOneTurn))) CleanAreas(data, nullptr);
    if (step > 0) DensifyAlongSides(data, EnvelopeOf(data.points), window, gap, step);
}

}  // namespace ZEPH
