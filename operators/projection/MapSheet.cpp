#include "operators/projection/MapSheet.h"

#include <algorithm>
#include <array>
#include <numbers>

#include "platform/com/Boundary.h"
#include "platform/os/ThreadEnd.h"
#include "runtime/ErrorReporter.h"
#include "zeph/Geometry.h"

namespace ZEPH::operators {

using std::numbers::pi;

GlobeAngles::GlobeAngles(const projection::GeogCS& system)
    : half(HalfCircle(system.unit->factor)), gap(kSmallAngle / system.unit->factor) {}

double GlobeAngles::FromRadians(double radians) const {
    const double degrees = std::round(radians / pi * 180e12) / 1e12;
    return ConvertAngle(degrees, 180, half);
}

// Tried on a small triangle in the middle of the map.
static bool TurnsRingsRound(const projection::ProjCS& system, const WKSEnvelope& globeExtent) {
    const double latitude = std::clamp(Center(globeExtent).y, -1., 1.), step = 1e-3;
    const double x = ShapeOf(system)->centralLongitude, unit = system.geographic->unit->factor;
    WKSPoint corners[] = {{x, latitude}, {x, latitude + step}, {x + step, latitude}};
    for (WKSPoint& p : corners) p = (1 / unit) * p;
    return Forward(system, corners) == 3 && Cross(corners[1] - corners[0], corners[2] - corners[0]) > 0;
}

std::shared_ptr<const MapSheet::Facts> MapSheet::FactsOf(const projection::ProjCS& system) {
    auto& recent =
        OnePerThread<std::array<std::shared_ptr<const Facts>, 2>>::Get();  // of the two sides of a projection
    const auto& shape = ShapeOf(system);
    if (!shape) throw FailedCall{PostOperatorError(IGeometry::Id, GeneralFailure(482))};
    if (recent[0] && recent[0]->shape == shape) return recent[0];
    if (!recent[1] || recent[1]->shape != shape) {
        constexpr double kRimRadians = 1e-6;
        const WKSEnvelope extent = EnvelopeOf(shape->geographic.records[0].points);
        recent[1] = std::make_shared<const Facts>(
            Facts{shape, extent, GlobePart(system, kRimRadians), TurnsRingsRound(system, extent)});
    }
    std::swap(recent[0], recent[1]);
    return recent[0];
}

MapSheet::MapSheet(std::shared_ptr<const projection::ProjCS> system)
    : system_(std::move(system)), facts_(FactsOf(*system_)), angles_(*system_->geographic) {}

WKSEnvelope MapSheet::Extent() const {
    const WKSEnvelope& meters = Shape().extent;
    const double unit = system_->unit->factor;
    return {meters.xMin / unit, meters.yMin / unit, meters.xMax / unit, meters.yMax / unit};
}

WKSEnvelope MapSheet::Rectangle() const {
    const auto& corners = Shape().projected.records[0].points;
    const double unit = system_->unit->factor;
    return {corners[0].x / unit, corners[0].y / unit, corners[1].x / unit, corners[1].y / unit};
}

WKSEnvelope MapSheet::GlobeRectangle() const {
    const auto& corners = Shape().geographic.records[0].points;
    const double centre = CentralLongitude(), middle = Shape().centralLongitude;
    return {centre + angles_.FromRadians(corners[0].x - middle), angles_.FromRadians(corners[0].y),
            centre + angles_.FromRadians(corners[1].x - middle), angles_.FromRadians(corners[1].y)};
}

std::vector<double> MapSheet::Seams() const {
    std::vector<double> seams;
    for (const auto& record : Shape().geographic.records) {
        if (record.kind == projection::HorizonKind::Seam) seams.push_back(angles_.FromRadians(record.points[0].x));
    }
    return seams;
}

bool MapSheet::ShowsAsPole(const WKSPoint& onGlobe) const {
    if (!angles_.IsAtPole(onGlobe.y)) return false;
    constexpr uint32_t kPoleShape = projection::kPolePoint | projection::kPoleLine;
    const uint32_t flags = onGlobe.y > 0 ? Shape().flags : Shape().flags >> projection::kSouthShift;
    return (flags & kPoleShape) == projection::kPolePoint;
}

WKSPoint MapSheet::Centre() const {
    const double pole = Shape().flags & projection::kPoleInside ? angles_.Pole() : -angles_.Pole();
    const bool isPolar = IsRectangle(Shape().geographic);
    return {CentralLongitude(), isPolar ? pole : system_->values[projection::kLatitudeOfOrigin]};
}

WKSPoint MapSheet::OppositeCentre() const {
    const WKSPoint centre = Centre();
    return {centre.x + angles_.half, -centre.y};
}

WKSPointZ MapSheet::DirectionOf(const WKSPoint& onGlobe) const {
    const double x = onGlobe.x / angles_.half * pi + system_->geographic->primeMeridian->longitude / 180 * pi;
    const double y = onGlobe.y / angles_.half * pi;
    return {std::cos(y) * std::cos(x), std::cos(y) * std::sin(x), std::sin(y)};
}

double MapSheet::SeamGap() const {
    constexpr double kWidestRadians = 1e-5;  // more is no gap, but the end of a map of a part of the world
    const double gap = IsTorn() ? pi - Width(GlobeExtent()) / 2 : 0;
    return gap < kWidestRadians ? gap / pi * angles_.half : 0;
}

bool MapSheet::PutOntoSeams(std::span<WKSPoint> onGlobe) const {
    const double gap = SeamGap(), reach = 1.1 * gap;  // grids of coordinates round
    if (gap == 0) return false;
    const double centre = CentralLongitude(), nearEdge = angles_.half - reach;
    for (WKSPoint& p : onGlobe) {
        if (std::abs(p.x - centre) >= nearEdge) p.x = centre + std::copysign(angles_.half, p.x - centre);
    }
    const std::vector<double> seams = Seams();
    if (seams.empty()) return false;
    bool isFound = false;
    for (WKSPoint& p : onGlobe) {
        const auto next = std::ranges::lower_bound(seams, p.x - reach);
        if (next == seams.end() || std::abs(*next - p.x) > reach) continue;
        p.x = *next;
        isFound = true;
    }
    return isFound;
}

size_t MapSheet::ToGlobe(std::span<WKSPoint> points) const {
    if (!Repeats()) return Inverse(*system_, points);
    const WKSEnvelope sheet = Rectangle();
    const double turn = 2 * angles_.half, middle = Center(sheet).x, centre = CentralLongitude();
    const WKSEnvelope extent = EnvelopeOf(points);
    // Round Greenwich, longitudes come back as they are wanted.
    if (centre == 0 && extent.xMin > sheet.xMin && extent.xMax < sheet.xMax) return Inverse(*system_, points);
    constexpr size_t kBlock = 1 << 11;
    std::array<double, kBlock> expected;
    size_t arrived = 0;
    while (!points.empty()) {
        const auto block = points.first(std::min(kBlock, points.size()));
        for (size_t i = 0; i < block.size(); ++i) {
            expected[i] = centre + (block[i].x - middle) / Width(sheet) * turn;
            block[i].x -= Width(sheet) * std::round((expected[i] - centre) / turn);
        }
        arrived += Inverse(*system_, block);
        for (size_t i = 0; i < block.size(); ++i) {
            block[i].x += turn * std::round((expected[i] - block[i].x) / turn);
        }
        points = points.subspan(block.size());
    }
    return arrived;
}

}  // namespace ZEPH::operators
