#include "operators/proximity/GeodesicSearch.h"

#include <algorithm>
#include <cmath>

#include "projection/geodesy/Geocentric.h"
#include "runtime/WorkLimits.h"

namespace ZEPH {

using projection::CurveType;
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
    const bool isShort = turn < 0.1 && segment.type != CurveType::RhumbLine;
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
                               CurveType way) {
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

namespace {

// The least way over the surface between two boxes. On far sides of the globe, the straight line between them says little:
// there all that the boxes hold counts from their centres.
class WayBetweenBoxes {
public:
    explicit WayBetweenBoxes(const Ellipsoid& ellipsoid) : ellipsoid_(ellipsoid), space_(ellipsoid) {
        const double a = ellipsoid.semiMajor, b = a * (1 - ellipsoid.flattening);
        flattest_ = std::max(a * a / b, b * b / a);
        roundest_ = std::min(a * a / b, b * b / a);
    }

    double operator()(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b) const {
        constexpr double kNear = 0.05;           // of the radius: a way is hardly longer than its chord
        constexpr uint32_t kCallsPerLook = 256;  // at the clock
        if (++calls_ % kCallsPerLook == 0) WorkLimits::Current().GoOn();
        const double chord = Distance(a, b);
        if (!(chord > kNear * flattest_)) return chord;
        const Disc first = DiscAround(a), second = DiscAround(b);
        const double apart = GeodeticInverse(ellipsoid_, first.center, second.center, CurveType::Geodesic).length;
        return std::max({chord, (1 - kMargin) * ArcOver(chord, flattest_), apart - first.radius - second.radius});
    }

private:
    struct Disc {
        WKSPoint center;
        double radius;
    };

    static constexpr double kMargin = 1e-4;  // for geodesics, which do not lie in a plane

    static double ArcOver(double chord, double radius) {
        return 2 * radius * std::asin(std::min(chord / (2 * radius), 1.0));
    }
    // Of what lies on the surface.
    Disc DiscAround(const WKSEnvelopeZ& box) const {
        const WKSPointZ middle = 0.5 * WKSPointZ{box.xMin + box.xMax, box.yMin + box.yMax, box.zMin + box.zMax};
        const WKSPointZ above = space_.ToGeographic(middle);
        const WKSPointZ center = space_.FromGeographic({above.x, above.y, 0});
        const double farthest = Length(WKSPointZ{box.xMax, box.yMax, box.zMax} - middle) + Distance(center, middle);
        const bool isLarge = !(farthest < roundest_);  // a good part of the globe: its centre tells nothing
        const double infinite = std::numeric_limits<double>::infinity();
        return {{above.x, above.y}, isLarge ? infinite : (1 + kMargin) * ArcOver(farthest, roundest_)};
    }

    const Ellipsoid& ellipsoid_;
    projection::Geocentric space_;
    double flattest_, roundest_;  // radii of curvature
    mutable uint32_t calls_ = 0;
};

}  // namespace

NearestPoints NearestOnEllipsoid(const Ellipsoid& ellipsoid, const GeodesicTree& a, const GeodesicTree& b,
                                 CurveType way, double limit) {
    constexpr double kMet = 1e-6;  // metres: ways that cross are mostly found to be some nanometres apart
    constexpr double kEnough = -1;
    NearestPoints best{std::numeric_limits<double>::infinity(), kEmptyPoint, kEmptyPoint};
    const auto measure = [&](uint32_t i, uint32_t k, double nearest) {
        WorkLimits::Current().GoOn();
        const NearestPoints found = NearestOf(ellipsoid, a.Segment(i), b.Segment(k), way);
        if (!(found.distance < best.distance && found.distance <= nearest)) return nearest;
        best = found;
        if (found.distance > kMet) return found.distance;
        best.distance = 0;
        return kEnough;
    };
    VisitNearPairs(a.Boxes(), b.Boxes(), limit, WayBetweenBoxes(ellipsoid), measure);
    return best;
}

}  // namespace ZEPH
