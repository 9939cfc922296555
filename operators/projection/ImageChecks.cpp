#include "operators/projection/ImageChecks.h"

#include <algorithm>
#include <cmath>

#include "math/base/Envelopes.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/RingGroups.h"
#include "operators/projection/GlobeCuts.h"
#include "spatialref/precision/Precision.h"

namespace ZEPH::operators {

std::vector<double> RingAreas(const PolycurveView& polygon) {
    std::vector<double> areas(polygon.PartCount());
    for (size_t part = 0; part < areas.size(); ++part) areas[part] = AreaOfPart(polygon, part);
    return areas;
}

bool HasOverturned(const PolycurveView& polygon, std::span<const double> areasBefore, ISpatialReference& target) {
    if (polygon.PartCount() != areasBefore.size()) return false;  // rings that a cut has made
    for (size_t part = 0; part < areasBefore.size(); ++part) {
        const double area = AreaOfPart(polygon, part);
        if (!(area * areasBefore[part] < 0)) continue;
        const double length = MaxDimension(EnvelopeOf(polygon.Part(part)));
        if (std::abs(area) > PrecisionOf(&target).Tolerance(Ordinate::XY) * length) return true;
    }
    return false;
}

bool HasCollapsed(const PolycurveData& data, ISpatialReference& target) {
    if (!data.areas && data.points.size() == 1) return false;  // a line of one vertex had no extent before
    const Precision precision = PrecisionOf(&target);
    const double tolerance = precision.Tolerance(Ordinate::XY);
    const auto isNear = [&](const WKSPoint& p) {
        return tolerance >= std::abs(p.x - data.points[0].x) && tolerance >= std::abs(p.y - data.points[0].y);
    };
    if (!std::ranges::all_of(data.points, isNear)) return false;              // mostly the second vertex ends this
    if (!(tolerance >= MaxDimension(EnvelopeOf(data.View())))) return false;  // a full circle has one vertex
    const auto areOne = [&](std::span<const double> values, Ordinate ordinate) {
        double low = kNoValue, high = kNoValue;
        for (const double value : values) {
            low = std::fmin(low, value);
            high = std::fmax(high, value);
        }
        return !(high > low) || precision.Tolerance(ordinate) >= high - low;
    };
    return areOne(data.zs, Ordinate::Z) && areOne(data.ms, Ordinate::M);
}

WKSEnvelope DomainOf(ISpatialReference& target) {
    constexpr double kStepsInside = 100;
    const Grid grid = PrecisionOf(&target).grid;
    if (!grid.HasXY()) return {-kAnywhere, -kAnywhere, kAnywhere, kAnywhere};
    return Expanded(grid.XYDomain(), -kStepsInside / grid.xyScale);
}

void ClipToDomain(PolycurveData& data, ISpatialReference& target) {
    const WKSEnvelope domain = DomainOf(target);
    if (data.IsEmpty() || Contains(domain, EnvelopeOf(data.points))) return;
    data = CutOut(data.View(), domain);
    if (data.areas) PutHolesBehindShells(data);
}

}  // namespace ZEPH::operators
