/*
 * Reduces coordinate systems to the few numbers that say how angles and heights are counted, and
 * converts coordinates in place between two such sets. Angles and heights are independent groups,
 * each known by its unit: a group without one is filled in by Or and skipped by Convert.
 */
#include "spatialref/datum/AxisConventions.h"

#include <numbers>

#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH {

AxisConventions::AxisConventions(const projection::GeogCS* system, const projection::VertCS* heights) {
    // Without a unit the longitudes cannot be interpreted, so the meridian is left out with it.
    if (system && system->unit) {
        radiansPerUnit = system->unit->factor;
        meridian = projection::ValueOf(system->primeMeridian).longitude;
    }
    if (heights && heights->unit) {
        metersPerUnit = heights->unit->factor;
        if (HasValue(heights->direction)) direction = heights->direction;
        if (HasValue(heights->shift)) shift = heights->shift;
    }
}

AxisConventions AxisConventions::Or(const AxisConventions& other) const {
    AxisConventions merged = *this;
    // Shift and direction go with the unit, since a shift is a number in that unit and would be
    // wrong beside another.
    if (!HasValue(metersPerUnit)) {
        merged.metersPerUnit = other.metersPerUnit;
        merged.direction = other.direction;
        merged.shift = other.shift;
    }
    if (!HasValue(radiansPerUnit)) {
        merged.radiansPerUnit = other.radiansPerUnit;
        merged.meridian = other.meridian;
    }
    return merged;
}

void Convert(const AxisConventions& from, const AxisConventions& to, std::span<WKSPoint> positions,
             std::span<double> heights) {
    // The sum has a value only if both units have one, so one test covers both sides.
    if (HasValue(from.radiansPerUnit + to.radiansPerUnit) &&
        (from.radiansPerUnit != to.radiansPerUnit || from.meridian != to.meridian)) {
        const double half = HalfCircle(from.radiansPerUnit), newHalf = HalfCircle(to.radiansPerUnit);
        // Meridians are in degrees, whatever the unit. From 2.5 to 0 in degrees this is 2.5 / 180
        // * 180 = 2.5, so longitude 10 becomes 12.5.
        const double turned = (from.meridian - to.meridian) / 180 * newHalf;
        for (WKSPoint& p : positions) {
            p = {ConvertAngle(p.x, half, newHalf) + turned, ConvertAngle(p.y, half, newHalf)};
        }
    }
    const bool differ =
        from.metersPerUnit != to.metersPerUnit || from.direction != to.direction || from.shift != to.shift;
    if (HasValue(from.metersPerUnit + to.metersPerUnit) && differ) {
        // From meters upward to feet downward without shifts the ratio is -1 / 0.3048, so 3.048
        // becomes -10. Each shift is applied in its own unit, the old one before scaling and the
        // new one after.
        const double ratio = from.direction * to.direction * (from.metersPerUnit / to.metersPerUnit);
        for (double& z : heights) z = (z - from.shift) * ratio + to.shift;
    }
}

}  // namespace ZEPH
