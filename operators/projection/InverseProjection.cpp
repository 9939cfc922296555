#include "operators/projection/InverseProjection.h"

#include <algorithm>
#include <cmath>

#include "math/base/Envelopes.h"
#include "math/polycurves/RingGroups.h"
#include "operators/projection/AddedVertices.h"
#include "operators/projection/GlobeCuts.h"
#include "operators/projection/Unwrapping.h"
#include "platform/com/Boundary.h"
#include "runtime/ErrorReporter.h"

namespace ZEPH::operators {

namespace {

class InverseProjection {
public:
    InverseProjection(PolycurveData& data, const MapSheet& map)
        : data_(data),
          map_(map),
          half_(HalfCircle(map.System().geographic->unit->factor)),
          isRectangle_(IsRectangle(map.Shape().projected)) {}

    InverseImage Run(bool clips, double west, const MapSheet* target) {
        InverseImage image;
        const bool unwraps = map_.MeetsItsFarSide();
        if (unwraps) DivideAtPoles();
        ToGlobe();
        const bool isDivided = unwraps && DivideLinesPastPoles();
        if (isDivided) ToGlobe();
        image.isAtPole = isDivided || touchesPole_;
        if (clips && !isRectangle_ && (!hasArrived_ || !IsOnGlobe(data_.points) || (!unwraps && CrossesGap()))) {
            image.isClipped = true;
            data_.points = std::move(positions_);
            data_ = CutByRing(data_, map_.Shape().projected, RingSide::Inside, 1 / map_.System().unit->factor);
            ToGlobe();
            if (!std::exchange(hasArrived_, true)) PutOntoRim();
        }
        if (!hasArrived_) data_.Clear();
        if (data_.IsEmpty()) return image;
        if (!unwraps) {
            if (map_.PutOntoSeams(data_.points) && data_.areas) CleanAreas(data_, nullptr);
            return image;
        }
        image.fitsTarget = target && FitsAmid(*target);
        if (image.fitsTarget) return image;
        const bool mayHoldPole = Width(EnvelopeOf(data_.points)) > half_;
        if (mayHoldPole && target && target->MeetsItsFarSide()) west = MeridianOfVertex();
        if (UnwrapFrom(west) == Unwrapped::CutOpen) image.seam = west;
        return image;
    }

private:
    Unwrapped UnwrapFrom(double west) {
        Unwrapped state = Unwrap(data_, positions_, map_.System(), west);
        if (state != Unwrapped::NotSimple) return state;
        data_.points = std::move(positions_);
        CleanAreas(data_, nullptr);
        if (data_.IsEmpty()) return Unwrapped::Whole;
        ToGlobe();
        state = Unwrap(data_, positions_, map_.System(), west);
        if (state == Unwrapped::NotSimple) throw FailedCall{PostOperatorError(IGeometry::Id, kProjectionFailed)};
        return state;
    }

    void ToGlobe() {
        if (!isRectangle_ || map_.MeetsItsFarSide()) positions_ = data_.points;
        hasArrived_ = map_.ToGlobe(data_.points) == data_.points.size();
        CloseRings(data_);
        touchesPole_ = SpreadPoles(data_, positions_, map_);
    }

    // Of one whose sides leave that meridian, and where it crosses the fewest others: each of these gets a vertex there.
    double MeridianOfVertex() const {
        std::vector<double> starts, ends;  // of the longitudes between the ends of each side
        const auto add = [&](double west, double east) {
            starts.push_back(west);
            ends.push_back(east);
        };
        for (const PolySegment& side : Segments(data_.View())) {
            const auto [west, east] = std::minmax(side.from.x, side.to.x);
            if (east - west <= half_) {
                add(west, east);
            } else {
                add(-kAnywhere, west);
                add(east, kAnywhere);
            }
        }
        std::ranges::sort(starts);
        std::ranges::sort(ends);
        const std::span<const WKSPoint> points = data_.points;
        double best = -half_;
        auto fewest = std::numeric_limits<ptrdiff_t>::max();
        for (size_t i = 1; i + 1 < points.size() && fewest > 0; ++i) {
            const double x = points[i].x;
            if (x == points[i - 1].x || x == points[i + 1].x || map_.ShowsAsPole(points[i])) continue;
            const ptrdiff_t crossings = (std::ranges::lower_bound(starts, x) - starts.begin()) -
                                        (std::ranges::upper_bound(ends, x) - ends.begin());
            if (crossings >= fewest) continue;
            fewest = crossings;
            best = x;
        }
        return best;
    }

    bool IsOnGlobe(std::span<const WKSPoint> points) const {
        const GlobePart& globe = map_.Globe();
        return std::ranges::all_of(points, [&](const WKSPoint& p) { return globe.Holds(p); });
    }

    // Maps round a point are whole there and draw what runs round it. In their nearer half, all sides of an area stay far
    // from the rim. A cut would leave vertices that its neighbours lack.
    bool FitsAmid(const MapSheet& target) const {
        constexpr double kLeastCosine = 0.2;  // some 80 degrees from the centre
        if (!data_.areas || !target.MeetsItsFarSide()) return false;
        const WKSPointZ centre = target.DirectionOf(target.Centre());
        const auto isNear = [&](const WKSPoint& p) { return Dot(map_.DirectionOf(p), centre) >= kLeastCosine; };
        return isNear(map_.Centre()) && std::ranges::all_of(data_.points, isNear);
    }

    // A torn map has nothing between its edges, but a line may run there from one edge to the other.
    bool CrossesGap() const {
        constexpr int kSteps = 32;
        const double suspicious = 100. / 180 * half_;
        for (const PolySegment& side : Segments(data_.View())) {
            const WKSPoint &a = positions_[side.vertex], &b = positions_[side.vertex + 1];
            if (std::abs(side.to.x - side.from.x) < suspicious || a == b) continue;
            WKSPoint way[kSteps - 1];
            for (int i = 1; i < kSteps; ++i) way[i - 1] = a + (static_cast<double>(i) / kSteps) * (b - a);
            if (map_.ToGlobe(way) < std::size(way) || !IsOnGlobe(way)) return true;
        }
        return false;
    }

    // Where the rim of a map bends inwards, the straight lines between its vertices run outside. What has been cut off along
    // them finds its place on the rim between the same vertices.
    void PutOntoRim() const {
        const double scale = 1 / map_.System().unit->factor;
        std::vector<WKSPoint> rim = map_.Shape().projected.records[0].points;
        for (WKSPoint& p : rim) p = scale * p;
        std::vector<WKSPoint> rimOnGlobe = rim;
        map_.ToGlobe(rimOnGlobe);
        for (size_t i = 0; i < data_.points.size(); ++i) {
            if (!IsEmpty(data_.points[i])) continue;
            double nearest = kAnywhere;
            for (size_t k = 1; k < rim.size(); ++k) {
                const WKSPoint side = rim[k] - rim[k - 1], onSide = rimOnGlobe[k] - rimOnGlobe[k - 1];
                const double ratio = std::clamp(Dot(positions_[i] - rim[k - 1], side) / SquaredLength(side), 0., 1.);
                const double distance = Distance(positions_[i], rim[k - 1] + ratio * side);
                if (!(distance < nearest) || std::abs(onSide.x) > half_) continue;
                nearest = distance;
                data_.points[i] = rimOnGlobe[k - 1] + ratio * onSide;
            }
        }
    }

    // On which side of a line the pole lies would else be up to the last digits, here and on the globe.
    void DivideAtPoles() const {
        constexpr double kReachMeters = 1e-3;
        for (const double latitude : {half_ / 2, -half_ / 2}) {
            if (!map_.ShowsAsPole({0, latitude})) continue;
            DivideAtPlace(data_, PoleOnMap(map_.System(), latitude), kReachMeters / map_.System().unit->factor);
        }
    }

    // A line that passes a pole closely turns round it at once. Its ends alone would lead it along a parallel, far away.
    // The points come back to the map where there are such lines.
    bool DivideLinesPastPoles() const {
        constexpr int kPieces = 64;
        const double turn = 2 * half_, widest = kWidestLine * half_;
        const auto passes = [&](const WKSPoint& a, const WKSPoint& b) {
            return std::abs(b.x - a.x) > widest && std::abs(std::remainder(b.x - a.x, turn)) > widest &&
                   !map_.ShowsAsPole(a) && !map_.ShowsAsPole(b);
        };
        if (std::ranges::adjacent_find(data_.points, passes) == data_.points.end()) return false;
        std::ranges::copy(positions_, data_.points.begin());
        Divide(data_, [&](const WKSPoint& a, const WKSPoint& b) {
            WKSPoint ends[] = {a, b};
            map_.ToGlobe(ends);
            return passes(ends[0], ends[1]) ? kPieces : 1;
        });
        return true;
    }

    PolycurveData& data_;
    const MapSheet& map_;
    const double half_;                // a turn of the globe
    const bool isRectangle_;           // then what lies beside it has been cut off before
    std::vector<WKSPoint> positions_;  // on the map, while the data is on the globe
    bool hasArrived_ = false, touchesPole_ = false;
};

}  // namespace

bool ClipToSheet(PolycurveData& data, const MapSheet& map) {
    // Horizons that are no rectangles cut later, and then find no lines that run to infinity.
    constexpr double kRimMeters = 0.5, kStep = 1. / 128, kRoom = 1.1;  // a step is a share of the axis
    const bool isRectangle = IsRectangle(map.Shape().projected);
    const double unit = map.System().unit->factor;
    WKSEnvelope rim =
        isRectangle ? Expanded(map.Rectangle(), kRimMeters / unit) : ExpandedByRatio(map.Extent(), kRoom, kRoom);
    if (map.Repeats()) {  // it goes on beside itself
        rim.xMin = -kAnywhere;
        rim.xMax = kAnywhere;
    }
    const bool isCut = !Contains(rim, EnvelopeOf(data.points));
    if (isCut) {
        data = CutOut(data.View(), rim);
        if (data.areas) PutHolesBehindShells(data);
        if (isRectangle)
            DensifyAlongSides(data, EnvelopeOf(data.points), rim, 0,
                              kStep * map.System().geographic->datum->spheroid->semiMajor / unit);
    }
    // From above a pole of a cylindrical map, however little, no formula leads back.
    if (isRectangle) {
        const WKSEnvelope sheet = map.Rectangle();
        for (WKSPoint& p : data.points) p.y = std::clamp(p.y, sheet.yMin, sheet.yMax);
    }
    return isCut;
}

InverseImage ProjectInversely(PolycurveData& data, const MapSheet& map, bool clips, double west,
                              const MapSheet* target) {
    return InverseProjection(data, map).Run(clips, west, target);
}

}  // namespace ZEPH::operators
