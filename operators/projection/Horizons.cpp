// The horizons of maps as geometries.

#include "spatialref/systems/Horizons.h"

#include <algorithm>
#include <bit>
#include <numbers>
#include <optional>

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

// An arc through both ends and the middle, or a line, if it passes near all vertices.
static std::optional<CircularArcCore> ArcAlong(std::span<const WKSPoint> vertices, double deviation) {
    const WKSPoint &from = vertices.front(), &to = vertices.back();
    for (const auto& arc : {StraightArc(from, to), ArcThrough(from, vertices[vertices.size() / 2], to)}) {
        const auto isNear = [&](const WKSPoint& p) { return deviation >= arc.Nearest(p, ExtendNowhere, {}).distance; };
        if (std::ranges::all_of(vertices, isNear)) return arc;
    }
    return std::nullopt;
}

static PolycurveData WithArcs(const PolycurveView& rings, double deviation) {
    PolycurveData result{.areas = true};
    for (size_t part = 0; part < rings.PartCount(); ++part) {
        const auto ring = rings.Part(part);
        result.StartPart();
        result.Add(ring[0]);
        for (size_t start = 0; start + 1 < ring.size();) {
            // Each arc as long as can be, but no more than half the ring: its ends must differ.
            const size_t most = std::min(ring.size() - 1 - start, std::max<size_t>(ring.size() / 2, 1));
            size_t length = 1;
            CircularArcCore best = StraightArc(ring[start], ring[start + 1]);
            for (size_t step = std::bit_floor(most); step > 0; step /= 2) {
                if (length + step > most) continue;
                const auto longer = ArcAlong(ring.subspan(start, length + step + 1), deviation);
                if (!longer) continue;
                best = *longer;
                length += step;
            }
            if (best.form == CircularArcCore::Form::Arc) result.AddCurve(best);
            else result.Add(best.to);
            start += length;
        }
    }
    return result;
}

HorizonArea AreaWithin(const Horizon& horizon, double scale, ISpatialReference* reference, const WKSEnvelope& domain,
                       double arcDeviation) {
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
    if (arcDeviation > 0) area = WithArcs(area.View(), arcDeviation);
    const WKSEnvelope envelope = EnvelopeOf(area.View());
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
