#include "operators/proximity/GeodesicSearch.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "projection/geodesy/Geocentric.h"

namespace ZEPH {

using projection::Ellipsoid;

// A curve of length l between ends at distance c stays within the ellipsoid of revolution whose foci these are: it strays
// from the chord by no more than the half of sqrt(l² - c²).
static WKSEnvelopeZ BoxAround(const Ellipsoid& ellipsoid, const GeodeticSegment& segment) {
    const projection::Geocentric space(ellipsoid);
    const WKSPointZ from = space.FromGeographic({segment.from.x, segment.from.y, 0});
    const WKSPointZ to = space.FromGeographic({segment.to.x, segment.to.y, 0});
    const double chord = Distance(from, to);
    // Short curves are hardly longer than their chords. The ellipsoid is nowhere rounder than a sphere of nine tenths.
    const double turn = chord / (0.9 * ellipsoid.semiMajor);
    const bool isShort = turn < 0.1 && segment.type != projection::CurveType::RhumbLine;
    const double length = isShort ? chord * (1 + turn * turn / 20)
                                  : GeodeticInverse(ellipsoid, segment.from, segment.to, segment.type).length;
    const double stray = std::sqrt(std::max(length * length - chord * chord, 0.0)) / 2 + 1e-6;
    return {std::min(from.x, to.x) - stray, std::min(from.y, to.y) - stray, std::min(from.z, to.z) - stray,
            std::max(from.x, to.x) + stray, std::max(from.y, to.y) + stray, std::max(from.z, to.z) + stray};
}

static BoxTreeZ BoxesAround(const Ellipsoid& ellipsoid, std::span<const GeodeticSegment> segments) {
    std::vector<WKSEnvelopeZ> boxes(segments.size());
    std::ranges::transform(segments, boxes.begin(),
                           [&](const GeodeticSegment& segment) { return BoxAround(ellipsoid, segment); });
    return BoxTreeZ(std::move(boxes));
}

GeodesicTree::GeodesicTree(const Ellipsoid& ellipsoid, std::vector<GeodeticSegment> segments)
    : segments_(std::move(segments)), boxes_(BoxesAround(ellipsoid, segments_)) {}

static NearestPoints NearestOf(const Ellipsoid& ellipsoid, const GeodeticSegment& a, const GeodeticSegment& b,
                               projection::CurveType way) {
    if (a.from == a.to && b.from == b.to) {
        return {GeodeticInverse(ellipsoid, a.from, b.from, way).length, a.from, b.from};
    }
    if (a.from == a.to) {
        const NearestPoint found = NearestOnSegment(ellipsoid, a.from, b, way);
        return {found.distance, a.from, found.point};
    }
    if (b.from == b.to) {
        const NearestPoint found = NearestOnSegment(ellipsoid, b.from, a, way);
        return {found.distance, found.point, b.from};
    }
    return NearestOnSegments(ellipsoid, a, b, way);
}

// How far apart in space the ends of a way over the surface can be: as on the circle that is bent like the flattest stretch
// of a meridian. The margin is for geodesics, which do not lie in a plane.
static double LongestChord(const Ellipsoid& ellipsoid, double way) {
    constexpr double kMargin = 1 + 1e-4;
    const double a = ellipsoid.semiMajor, b = a * (1 - ellipsoid.flattening), radius = std::max(a * a / b, b * b / a);
    const double half = way / (2 * radius);
    return half < std::numbers::pi / 2 ? std::min(way, kMargin * 2 * radius * std::sin(half))
                                       : std::numeric_limits<double>::infinity();
}

NearestPoints NearestOnEllipsoid(const Ellipsoid& ellipsoid, const GeodesicTree& a, const GeodesicTree& b,
                                 projection::CurveType way, double limit) {
    constexpr double kEnough = -1;
    NearestPoints best{std::numeric_limits<double>::infinity(), kEmptyPoint, kEmptyPoint};
    VisitNearPairs(a.Boxes(), b.Boxes(), LongestChord(ellipsoid, limit), [&](uint32_t i, uint32_t k, double chord) {
        const NearestPoints found = NearestOf(ellipsoid, a.Segment(i), b.Segment(k), way);
        if (!(found.distance < best.distance && found.distance <= limit)) return chord;
        best = found;
        return found.distance > 0 ? LongestChord(ellipsoid, found.distance) : kEnough;
    });
    return best;
}

}  // namespace ZEPH
