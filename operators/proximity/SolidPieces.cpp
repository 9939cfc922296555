/*
 * Measures how near two geometries come in space. Each is broken into pieces, which are points,
 * segments, triangles or a whole box, and a box tree over them lets ClosestApproach measure just
 * the pairs that may still beat the best. Heights are multiplied by the ratio of z to xy when the
 * pieces are built, and the points found are scaled back at the end. Both SolidPieces and the
 * search therefore need the same ratio.
 */
#include "operators/proximity/SolidPieces.h"

#include <tuple>

#include "geometry/base/GeometryObject.h"
#include "math/lines/Distances3D.h"
#include "operators/proximity/NearestPointPairs.h"
#include "zeph/Collections.h"
#include "zeph/Envelopes.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;
using Piece = SolidPieces::Piece;

// Of points or lines.
static std::vector<Piece> PointsOrSegmentsOf(IGeometry& geometry) {
    Operand operand(geometry);
    std::vector<Piece> pieces;
    if (operand.ArePoints()) {
        std::vector<WKSPointZ> positions(operand.Points().size());
        if (const auto points = Query<IPointCollection4>(&geometry)) {
            Check(points->QueryWKSPointZs(0, static_cast<int32_t>(positions.size()), positions.data()));
        } else {
            positions.assign(1, PositionZOf(RequiredInterface<IPoint>(&geometry).Get()));
        }
        for (uint32_t i = 0; i < positions.size(); ++i) {
            // Empty points get no piece, but i still counts them, so that an element remains the
            // point's index in the geometry.
            if (!IsEmpty(operand.Points()[i])) pieces.push_back({{positions[i]}, 1, i});
        }
        return pieces;
    }
    const PolycurveView& view = operand.View();
    for (const PolySegment& segment : Segments(view)) {
        pieces.push_back({{view.PointZ(segment.vertex), view.PointZ(segment.vertex + 1)}, 2, segment.vertex});
    }
    return pieces;
}

SolidPieces::SolidPieces(IGeometry& geometry, const Tolerances& tolerances) {
    // A missing height counts as 0.
    const auto heightOf = [&](double z) { return HasValue(z) ? z * tolerances.zToXYRatio : 0; };
    const Type type = GeometryTypeOf(geometry);
    if (type == Type::Envelope) {
        const auto envelope = RequiredInterface<IEnvelope2>(&geometry);
        double zMin = kNoValue, zMax = kNoValue;
        Check(envelope->QueryZRange(&zMin, &zMax));
        // The piece has no corners, which DistanceOfPieces takes for a box; its extent is held in
        // boxes_ alone, under the same index 0.
        pieces_.push_back({});
        boxes_.emplace(std::vector{WithHeights(RectOf(envelope.Get()), heightOf(zMin), heightOf(zMax))});
        return;
    }
    if (type == Type::Polygon || type == Type::MultiPatch) {
        surface_.emplace(geometry);
        // With ratio 1 the surface's own triangles and tree serve as they are, and pieces_ and
        // boxes_ stay empty. Any other ratio needs scaled copies of the triangles, and boxes built
        // from those.
        if (tolerances.zToXYRatio == 1) return;
        for (const TriangleZ& triangle : surface_->Tree().Triangles()) pieces_.push_back(PieceOf(triangle));
    } else {
        pieces_ = PointsOrSegmentsOf(geometry);
    }
    std::vector<WKSEnvelopeZ> boxes;
    for (Piece& piece : pieces_) {
        const std::span corners(piece.corners.data(), static_cast<size_t>(piece.cornerCount));
        // Corners are scaled in place before their box is taken, so piece and box agree; boxes
        // keep the order of pieces_, since one index serves for both.
        for (WKSPointZ& corner : corners) corner.z = heightOf(corner.z);
        boxes.push_back(EnvelopeOf(corners));
    }
    boxes_.emplace(std::move(boxes));
}

static Distance3D DistanceOfBoxes(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b) {
    Distance3D result{};
    std::tie(result.onFirst.x, result.onSecond.x) = NearestInRanges(a.xMin, a.xMax, b.xMin, b.xMax);
    std::tie(result.onFirst.y, result.onSecond.y) = NearestInRanges(a.yMin, a.yMax, b.yMin, b.yMax);
    std::tie(result.onFirst.z, result.onSecond.z) = NearestInRanges(a.zMin, a.zMax, b.zMin, b.zMax);
    result.distance = Distance(result.onFirst, result.onSecond);
    return result;
}

// The piece with more corners comes first; a box has the most.
static Distance3D DistanceOfPieces(const Piece& a, const WKSEnvelopeZ& boxA, const Piece& b, const WKSEnvelopeZ& boxB,
                                   const Tolerances& tolerances) {
    const auto rank = [](const Piece& piece) { return piece.cornerCount == 0 ? 4 : piece.cornerCount; };
    // Exchanging happens once at most, as the ranks are then in order. A point against a triangle,
    // 1 < 3, is measured as triangle against point, and the two ends are swapped back.
    if (rank(a) < rank(b)) {
        const Distance3D exchanged = DistanceOfPieces(b, boxB, a, boxA, tolerances);
        return {exchanged.distance, exchanged.onSecond, exchanged.onFirst};
    }
    // The functions for unlike pieces take the smaller one first, while here a is the larger, so
    // their results are turned round.
    const auto exchange = [](const Distance3D& found) {
        return Distance3D{found.distance, found.onSecond, found.onFirst};
    };
    // The comparison serves as an index: 1 for a segment, 0 for a point, which thus becomes a
    // segment of no length. For boxes and triangles these two are not used.
    const WKSPointZ &from = b.corners[0], &to = b.corners[b.cornerCount == 2];
    if (a.cornerCount == 0) {
        if (b.cornerCount == 0) return DistanceOfBoxes(boxA, boxB);
        return exchange(b.cornerCount == 3 ? DistanceTriangleBox(b.corners, boxA, tolerances)
                                           : DistanceSegmentBox(from, to, boxA, tolerances));
    }
    if (a.cornerCount == 3) {
        if (b.cornerCount == 3) return DistanceTriangles(a.corners, b.corners, tolerances);
        return exchange(b.cornerCount == 2 ? DistanceSegmentTriangle(from, to, a.corners, tolerances)
                                           : DistancePointTriangle(from, a.corners));
    }
    // Only points and segments are left here, so one function covers all their pairings.
    return DistanceSegments(a.corners[0], a.corners[a.cornerCount == 2], from, to, tolerances);
}

// How far the second triangle stays from the plane of the first. Faces that run side by side are hardly nearer to each
// other than that, while their boxes may overlap.
static double GapFromPlane(const std::array<WKSPointZ, 3>& first, const std::array<WKSPointZ, 3>& second) {
    const WKSPointZ normal = Cross(first[1] - first[0], first[2] - first[0]);
    const auto side = [&](const WKSPointZ& corner) { return Dot(corner - first[0], normal); };
    // These are distances from the plane times the length of the normal. If they came to 2, 3 and
    // 5, low = 2 would be the gap; from -1 to 4 the triangle reaches through the plane, both low
    // and -high are negative, and the gap is 0. A first triangle without area gives 0 as well,
    // before any division by its zero normal.
    const auto [low, high] = std::minmax({side(second[0]), side(second[1]), side(second[2])});
    constexpr double kLessThanRounding = 1 - 1e-9;
    const double gap = std::max(low, -high);
    return gap > 0 ? gap / Length(normal) * kLessThanRounding : 0;
}

ApproachZ ClosestApproach(const SolidPieces& a, const SolidPieces& b, const ApproachGoal& goal,
                          const Tolerances& tolerances) {
    constexpr double kEnough = -1;
    const double ratio = tolerances.zToXYRatio;
    const Tolerances scaled = tolerances.WithScaledZ(ratio);
    // By how much a distance may shrink.
    const auto orNone = [](double tolerance) { return tolerance > 0 ? tolerance : 0; };
    // With firstWithin, a tolerance is taken off each measured distance, so the search must reach
    // farther than the goal. With limit 10 and a tolerance of 0.5, a pair 10.3 apart counts as 9.8
    // and has to be visited. Tolerances that are negative or not a number add nothing.
    const double slack = goal.firstWithin ? std::max(orNone(scaled.xy), orNone(scaled.z)) : 0;
    ApproachZ best;
    VisitNearPairs(a.Boxes(), b.Boxes(), goal.limit + slack, [&](uint32_t i, uint32_t k, double limit) {
        const Piece first = a.At(i), second = b.At(k);
        const bool areFaces = first.cornerCount == 3 && second.cornerCount == 3;
        // A cheap test that spares the full measuring of two triangles; returning the limit
        // unchanged passes over the pair.
        if (areFaces && GapFromPlane(first.corners, second.corners) > limit) return limit;
        Distance3D found = DistanceOfPieces(first, a.Boxes().BoxOf(i), second, b.Boxes().BoxOf(k), scaled);
        if (goal.firstWithin) {
            const WKSPointZ way = found.onSecond - found.onFirst;
            found.distance = std::max(found.distance - DirectionalTolerance(way, scaled.xy, scaled.z), 0.0);
            if (!(found.distance <= goal.limit)) return limit;
        } else if (!(found.distance <= limit)) {
            return limit;
        }
        // Points go back to the geometries' own heights, but the distance stays in scaled space,
        // where z counts in units of xy.
        best = {found.distance, ScaledZ(found.onFirst, 1 / ratio), ScaledZ(found.onSecond, 1 / ratio), first.element,
                second.element};
        // The returned value is the new limit. No distance is as low as kEnough, so nothing after
        // it can qualify: with firstWithin the first pair that fits is taken, even if another is
        // nearer.
        return goal.firstWithin || found.distance == 0 ? kEnough : found.distance;
    });
    return best;
}

}  // namespace ZEPH::operators
