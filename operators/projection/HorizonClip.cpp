#include "operators/projection/HorizonClip.h"

#include <cmath>
#include <numbers>
#include <numeric>

#include "math/base/Rings.h"
#include "math/lines/LineKernels.h"
#include "math/polycurves/RingGroups.h"
#include "operators/projection/AddedVertices.h"
#include "operators/shapepreserving/Refinement.h"

namespace ZEPH::operators {

using projection::Horizon;

void ClipLatitudes(ShapeOnGlobe& shape, double south, double north) {
    const WKSEnvelope extent = shape.Extent();
    if (extent.yMin >= south && extent.yMax <= north) return;
    shape.Replace(CutOut(shape.data.View(), {-kAnywhere, south, kAnywhere, north}));
    shape.isCut = true;
    if (shape.data.areas && !shape.IsEmpty()) PutHolesBehindShells(shape.data);
}

namespace {

class HorizonClipper {
public:
    HorizonClipper(ShapeOnGlobe& shape, const HorizonClip& clip)
        : shape_(shape),
          clip_(clip),
          map_(clip.map),
          half_(map_.Angles().half),
          turn_(2 * half_),
          gap_(map_.Angles().gap) {}

    void Run() {
        const bool wasCut = std::exchange(shape_.isCut, false);  // new sides are those that the map cuts
        if (shape_.ReachesRoundWorld()) MatchSidesOfSeam(shape_.data, shape_.seam, turn_, gap_);
        if (!map_.Repeats()) {
            // A leg in degrees takes the shorter way round the globe, over the pole if need be. Sides of areas, and lines that come
            // from a map, follow their parallel where they reach nearly half round.
            const double widest = clip_.areLegs ? half_ - gap_ : kWidestLine * half_;
            DensifyWideLines(shape_.data, shape_.Extent(), widest, half_ / 180);
            if (map_.ShowsNearlyAllRound() && !clip_.areRefined) FollowMapNearRim();
        }
        if (IsRectangle(map_.Shape().geographic)) ClipToRectangle();
        else ClipToRing();
        shape_.isCut |= wasCut;
    }

private:
    // Opposite its centre, a map round a point draws the surroundings of one position all round its rim. Lines there cannot
    // do without the vertices that the rim itself has. All of them get these, whether or not the rim will cut them:
    // neighbours go on sharing their lines.
    void FollowMapNearRim() {
        const double reach = turn_ / 12 + gap_;
        const WKSPoint opposite = map_.OppositeCentre();
        const WKSEnvelope& extent = shape_.Extent();
        if (extent.yMin > opposite.y + reach || extent.yMax < opposite.y - reach) return;
        const double parallel = std::cos(opposite.y / half_ * std::numbers::pi);
        FollowMap([&](const WKSPoint& a, const WKSPoint& b) {
            const double x = std::remainder((a.x + b.x) / 2 - opposite.x, turn_) * parallel;
            const WKSPoint halfWay{(b.x - a.x) / 2 * parallel, (b.y - a.y) / 2};
            const WKSPoint middle{x, (a.y + b.y) / 2 - opposite.y};
            const NearestOnLine nearest =
                ProjectPointOnLine({0, 0}, middle - halfWay, middle + halfWay, ExtendNowhere, {});
            return nearest.squaredDistance <= reach * reach;
        });
    }

    // The lines that `concerns` names get vertices where the map bends them.
    void FollowMap(std::function<bool(const WKSPoint&, const WKSPoint&)> concerns) {
        constexpr double kLeastRadians = 1e-5;
        shape_.data =
            Refine(shape_.data.View(), {.minLength = kLeastRadians / std::numbers::pi * half_,
                                        .maxDeviation = clip_.deviation,
                                        .project = [&](std::span<WKSPoint> points) { Forward(map_.System(), points); },
                                        .concerns = std::move(concerns)});
    }

    void MoveNear(double centre) {
        const double distance = Center(shape_.Extent()).x - centre;
        if (std::abs(distance) <= half_) return;  // on the antimeridian itself it lies well on either side
        const double shift = turn_ * std::round(distance / turn_);
        for (WKSPoint& p : shape_.data.points) p.x -= shift;
        shape_.extent.reset();
    }

    // A map that goes on beside itself is not cut. Parts that lie on both sides of the source's seam come there one by one,
    // so that they meet where the map shows them side by side.
    void MovePartsNear(double centre) {
        const WKSEnvelope extent = shape_.Extent();
        if (Width(extent) <= half_ || Width(extent) > turn_ + clip_.mostShift + gap_) return;
        if (extent.xMin >= centre - half_ && extent.xMax <= centre + half_) return;  // all are there
        const PolycurveView view = shape_.data.View();
        std::vector<uint32_t> owners(view.PartCount());
        std::iota(owners.begin(), owners.end(), 0u);
        if (shape_.data.areas) owners = GroupRings(view, {}).owners;  // holes go with their shells
        std::vector<double> shifts;
        for (const uint32_t owner : owners) {
            const double distance = Center(EnvelopeOf(view.Part(owner))).x - centre;
            shifts.push_back(std::abs(distance) <= half_ ? 0 : turn_ * std::round(distance / turn_));
        }
        for (size_t part = 0; part < shifts.size(); ++part) {
            for (size_t i = view.PartStart(part); i < view.PartEnd(part); ++i) shape_.data.points[i].x -= shifts[part];
        }
        shape_.extent.reset();
    }

    void ClipToRectangle() {
        const WKSEnvelope shown = map_.GlobeRectangle();
        const bool isWholeRound = Width(shown) >= turn_;  // a torn map stops just short of its antimeridian
        if (isWholeRound) {
            MoveNear(map_.CentralLongitude());
            if (map_.Repeats()) MovePartsNear(map_.CentralLongitude());
        }
        const double pole = map_.Angles().Pole();
        ClipLatitudes(shape_, shown.yMin <= gap_ - pole ? -pole : shown.yMin,
                      shown.yMax >= pole - gap_ ? pole : shown.yMax);
        if (!isWholeRound && !shape_.IsEmpty()) ClipToSeams(shown);
        if (shape_.IsEmpty()) return;
        if (!map_.Repeats()) FollowEdges(shown, isWholeRound);
        // Where its sides lie on the edges of the map up to rounding, the cut can leave slivers.
        shape_.mustClean |= shape_.ReachesRoundWorld() &&
                            (shape_.isCut || (isWholeRound && map_.ShowsPoleInside()) || !IsAtEdge(shape_.seam));
    }

    // The parts of the map between its edges and seams, from west to east. Windows meet at the antimeridian itself, so that a
    // line along it lies in one of them.
    std::vector<WKSEnvelope> Windows(const WKSEnvelope& shown) const {
        const double centre = map_.CentralLongitude(), inset = map_.SeamGap();
        double west = inset > 0 ? centre - half_ : shown.xMin;
        std::vector<WKSEnvelope> windows;
        for (const double seam : map_.Seams()) {
            windows.push_back({west, -kAnywhere, seam, kAnywhere});
            west = seam;
        }
        windows.push_back({west, -kAnywhere, inset > 0 ? centre + half_ : shown.xMax, kAnywhere});
        return windows;
    }

    void ClipToSeams(const WKSEnvelope& shown) {
        shape_.isCut |=
            MoveIntoWindows(shape_.data, shape_.Extent(), Windows(shown), turn_, map_.SeamGap(), clip_.crossing);
        shape_.extent.reset();
    }

    // The map bends its own rim, and most where that is a wide circle. Sides that a cut has made there need more vertices
    // than those that came with their own.
    void FollowEdges(const WKSEnvelope& shown, bool isWholeRound) {
        const bool hasNewSides = shape_.data.areas && (shape_.isCut || shape_.ReachesRoundWorld());
        const double step = half_ / (map_.ShowsNearlyAllRound() ? 1800 : 180), inset = map_.SeamGap();
        for (const WKSEnvelope& part : isWholeRound ? std::vector{shown} : Windows(shown)) {
            const double west = isWholeRound ? kNoValue : part.xMin + inset,
                         east = isWholeRound ? kNoValue : part.xMax - inset;
            const WKSEnvelope window{west, shown.yMin, east, shown.yMax};
            if (!ReachesSides(shape_.Extent(), window, gap_)) continue;
            DensifyAlongSides(shape_.data, shape_.Extent(), window, gap_, step);
            if (!hasNewSides) continue;
            FollowMap([&](const WKSPoint& a, const WKSPoint& b) { return FollowsSide(a, b, window, gap_); });
        }
    }

    // Whether a longitude is the edge of the map.
    bool IsAtEdge(double longitude) const {
        return std::abs(std::remainder(longitude - map_.CentralLongitude() - half_, turn_)) <= gap_;
    }

    // Maps round a point show all but a cap opposite to it. The ring runs round that cap, which comes again with every
    // turn, or round what is shown, two turns wide.
    void ClipToRing() {
        const Horizon& horizon = map_.Shape().geographic;
        MoveNear(horizon.surrounds ? 0 : map_.CentralLongitude());
        const WKSEnvelope extent = shape_.Extent();
        CheckTurns(shape_.data, extent, turn_);
        if (horizon.surrounds) {
            if (!RimIsClearOf(horizon, extent)) ClipBy(horizon, RingSide::Inside, 0);
        } else {
            const double scale = half_ / std::numbers::pi;
            const WKSEnvelope& radians = map_.GlobeExtent();
            const WKSEnvelope ring{radians.xMin * scale, radians.yMin * scale, radians.xMax * scale,
                                   radians.yMax * scale};
            const double first = std::ceil((extent.xMin - ring.xMax) / turn_);
            const double last = std::floor((extent.xMax - ring.xMin) / turn_);
            for (double k = first; k <= last && !shape_.IsEmpty(); ++k) {
                if (!Disjoint(Moved(ring, k * turn_, 0), extent)) ClipBy(horizon, RingSide::Outside, k * turn_);
            }
        }
        shape_.mustClean |= shape_.isCut || shape_.ReachesRoundWorld();
    }

    void ClipBy(const Horizon& horizon, RingSide side, double shift) {
        constexpr int kPiecesPerSide = 10;  // of a degree
        const double scale = half_ / std::numbers::pi;
        shape_.Replace(CutByRing(shape_.data, horizon, side, scale, shift, kPiecesPerSide));
        shape_.isCut = true;
    }

    // Whether the extent lies on the pole's side of the rim, whatever its longitudes.
    bool RimIsClearOf(const Horizon& horizon, const WKSEnvelope& extent) const {
        constexpr double kPole = std::numbers::pi / 2;
        const double scale = half_ / std::numbers::pi;
        double low = kAnywhere, high = -kAnywhere;
        bool isNorth = false;
        for (const WKSPoint& p : horizon.records[0].points) {
            if (std::abs(p.y) >= kPole) {
                isNorth = p.y > 0;
                continue;
            }
            low = std::min(low, p.y * scale);
            high = std::max(high, p.y * scale);
        }
        return isNorth ? extent.yMin > high : extent.yMax < low;
    }

    ShapeOnGlobe& shape_;
    const HorizonClip& clip_;
    const MapSheet& map_;
    const double half_, turn_, gap_;  // of its angles
};

}  // namespace

void ClipToHorizon(ShapeOnGlobe& shape, const HorizonClip& clip) { HorizonClipper(shape, clip).Run(); }

}  // namespace ZEPH::operators
