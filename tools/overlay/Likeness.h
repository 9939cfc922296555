// Whether a result is the expected one. The oracle judges, so that the core is never its own witness.

#pragma once

#include "platform/topology/Oracle.h"
#include "tools/overlay/Measures.h"

namespace ZEPH::topology::cases {

inline oracle::Geometry ToOracle(const Member& member) {
    if (member.kind == Kind::Area) return oracle::Polygon(member.paths);
    const Points& path = member.paths[0];
    if (IsOnePlace(path)) return oracle::Checked(GEOSGeom_createPointFromXY(path[0].x, path[0].y));
    return oracle::Line(path);
}

inline oracle::Geometry ToOracle(const Figure& figure, int type) {
    std::vector<oracle::Geometry> members;
    for (const Member& member : figure) {
        if (type != GEOS_MULTIPOLYGON || member.kind == Kind::Area) members.push_back(ToOracle(member));
    }
    return oracle::Collect(type, std::move(members));
}

// All that the areas cover, in a form that the oracle can overlay.
inline oracle::Geometry AreasOf(const Figure& figure) {
    oracle::Geometry areas = ToOracle(figure, GEOS_MULTIPOLYGON);
    if (GEOSisValid(areas.get()) == 1) return areas;
    const std::unique_ptr<GEOSMakeValidParams, decltype(&GEOSMakeValidParams_destroy)> how(
        GEOSMakeValidParams_create(), GEOSMakeValidParams_destroy);
    GEOSMakeValidParams_setMethod(how.get(), GEOS_MAKE_VALID_STRUCTURE);
    GEOSMakeValidParams_setKeepCollapsed(how.get(), false);
    return oracle::Checked(GEOSMakeValidWithParams(areas.get(), how.get()));
}

// The points and lines of the first, looked at in several places along each line, lie within the tolerance of
// the second.
inline bool LinesLieNear(const Figure& figure, const Figure& other, double tolerance) {
    constexpr int kPlaces = 8;
    const oracle::Geometry target = ToOracle(other, GEOS_GEOMETRYCOLLECTION);
    bool near = true;
    const auto look = [&](const WKSPoint& a, const WKSPoint& b) {
        for (int i = 0; near && i <= (a == b ? 0 : kPlaces); ++i) {
            const WKSPoint p = a + static_cast<double>(i) / kPlaces * (b - a);
            const oracle::Geometry point = oracle::Checked(GEOSGeom_createPointFromXY(p.x, p.y));
            double distance = 0;
            near = !other.empty() && GEOSDistance(point.get(), target.get(), &distance) && distance <= tolerance;
        }
    };
    for (const Member& member : figure) {
        if (member.kind != Kind::Area) ForEachLine({&member, 1}, look);
    }
    return near;
}

// What only one of the two covers is no more than a strip of the tolerance's width along the longer outline.
// A line may stand for an area that is thinner than the tolerance, and a point for a line as short.
inline bool AreAlike(const Figure& result, const Figure& expected, double tolerance) {
    oracle::Start();
    const oracle::Geometry a = AreasOf(result), b = AreasOf(expected);
    const double difference = oracle::Area(oracle::Checked(GEOSSymDifference(a.get(), b.get())).get());
    return difference <= tolerance * std::max(oracle::Length(a.get()), oracle::Length(b.get())) &&
           LinesLieNear(result, expected, tolerance) && LinesLieNear(expected, result, tolerance);
}

}  // namespace ZEPH::topology::cases
