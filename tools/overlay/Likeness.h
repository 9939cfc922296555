// Whether a result is the expected one. The oracle judges, so that the core is never its own witness.

#pragma once

#include "topology/testing/Oracle.h"
#include "tools/overlay/Measures.h"

namespace ZEPH::topology::cases {

inline oracle::Geometry ToOracle(const Member& member) {
    if (member.kind == Kind::Area) {
        const auto isClosed = [](const Points& ring) { return ring.size() > 2 && ring.front() == ring.back(); };
        if (!std::ranges::all_of(member.paths, isClosed)) throw std::runtime_error("a ring that is not closed");
        return oracle::Polygon(member.paths);
    }
    const Points& path = member.paths[0];
    return IsOnePoint(path) ? oracle::Point(path[0]) : oracle::Line(path);
}

inline oracle::Geometry ToOracle(const Figure& figure, int type) {
    std::vector<oracle::Geometry> members;
    for (const Member& member : figure) {
        if (type != GEOS_MULTIPOLYGON || member.kind == Kind::Area) members.push_back(ToOracle(member));
    }
    return oracle::Collect(type, std::move(members));
}

// The points and lines of the first, looked at in several positions along each line, lie within the tolerance of
// the second.
inline bool LinesLieNear(const Figure& figure, const Figure& other, double tolerance) {
    constexpr int kPositions = 8;
    const oracle::Geometry target = ToOracle(other, GEOS_GEOMETRYCOLLECTION);
    bool near = true;
    const auto look = [&](const WKSPoint& a, const WKSPoint& b) {
        for (int i = 0; near && i <= (a == b ? 0 : kPositions); ++i) {
            const WKSPoint p = a + static_cast<double>(i) / kPositions * (b - a);
            near = !other.empty() && oracle::Distance(p, target.get()) <= tolerance;
        }
    };
    for (const Member& member : figure) {
        if (member.kind != Kind::Area) ForEachLine({&member, 1}, look);
    }
    return near;
}

inline bool IsValidResult(const Figure& result) {
    const oracle::Geometry areas = ToOracle(result, GEOS_MULTIPOLYGON);
    return GEOSisValid(areas.get()) == 1;
}

// What only one of the two covers is no more than a strip of the tolerance's width along the longer outline.
// A line may stand for an area that is thinner than the tolerance, and a point for a line as short.
inline bool AreAlike(const Figure& result, const Figure& expected, double tolerance) {
    if (!IsFinite(result) || !IsFinite(expected)) throw std::runtime_error("a coordinate that is not finite");
    oracle::Start();
    if (!IsValidResult(result)) throw std::runtime_error("an invalid result");
    const auto areasOf = [](const Figure& f) { return oracle::Repaired(ToOracle(f, GEOS_MULTIPOLYGON).get()); };
    return oracle::Gap(areasOf(result).get(), areasOf(expected).get()) <= tolerance &&
           LinesLieNear(result, expected, tolerance) && LinesLieNear(expected, result, tolerance);
}

}  // namespace ZEPH::topology::cases
