/*
 * Snaps, shifts and transforms an elliptic arc held in core_, and turns it into integer records
 * for drawing. Changes to the arc work out the two ends apart from core_ and touch it once the
 * call that moves them has succeeded. Transform reduces whatever mapping it is given to the affine
 * one that MappingOf builds from three pairs of points. QueryWin32Shape runs Transform on a copy,
 * so drawing leaves the arc itself alone.
 */
#include <array>

#include "geometry/EllipticArc.h"
#include "platform/foundation/Numbers.h"
#include "zeph/Transformations.h"

namespace ZEPH {

// IGeometry

HRESULT EllipticArc::SnapToSpatialReference() {
    WKSPoint ends[] = {core_.from, core_.to};
    const HRESULT result = SnapVertices(ends);
    if (Succeeded(result) && !core_.IsEmpty()) core_ = WithEnds(core_, ends[0], ends[1]);
    return result;
}

// ITopologicalSegment

// An arc that is torn apart becomes a line.
HRESULT EllipticArc::ShiftAcrossPeriod(double longitude) {
    WKSPoint ends[] = {core_.from, core_.to};
    const HRESULT result = ShiftVertices(ends, longitude);
    if (Failed(result)) return result;
    // If one end moved alone, the ellipse no longer joins the two. If both moved, the ellipse
    // follows by the shift of the first end, and PutEnds then gives the ends their exact values.
    const bool movesFrom = ends[0] != core_.from, movesTo = ends[1] != core_.to;
    if (movesFrom != movesTo) {
        core_ = StraightEllipticArc(ends[0], ends[1], core_.IsCounterClockwise());
    } else if (movesFrom) {
        core_.Move(ends[0].x - core_.from.x, 0);
        core_.PutEnds(ends[0], ends[1]);
    }
    return result;
}

// ITransform2D

HRESULT EllipticArc::Move(double dx, double dy) {
    return core_.IsEmpty() ? Report<ITransform2D>(kEmptyGeometry) : SegmentObject::Move(dx, dy);
}
HRESULT EllipticArc::Scale(IPoint* origin, double sx, double sy) {
    // A null origin goes on to SegmentObject even when the arc is empty. Rotate does the same, and
    // passes on an angle of 0 as well.
    return origin && core_.IsEmpty() ? Report<ITransform2D>(kEmptyGeometry) : SegmentObject::Scale(origin, sx, sy);
}
HRESULT EllipticArc::Rotate(IPoint* origin, double angle) {
    if (origin && angle != 0 && core_.IsEmpty()) return Report<ITransform2D>(kEmptyGeometry);
    return SegmentObject::Rotate(origin, angle);
}

// The affine mapping that puts three points where they belong; of points on one line, the nearest that there is.
static Affine2 MappingOf(std::span<const WKSPoint> points, std::span<const WKSPoint> images) {
    const WKSPoint first = points[1] - points[0], second = points[2] - points[0];
    const WKSPoint firstImage = images[1] - images[0], secondImage = images[2] - images[0];
    const double area = Cross(first, second);
    Affine2 linear;
    // The area is measured against the squared lengths, so the test does not depend on units. It
    // also guards the division by area in column.
    if (std::abs(area) > 1e-9 * (SquaredLength(first) + SquaredLength(second))) {
        // Solves for one row of the matrix. Steps (1, 0) and (0, 1) with images (2, 0) and (0, 3)
        // give the rows (2, 0) and (0, 3), hence linear = {2, 0, 0, 3, 0, 0}.
        const auto column = [&](double u, double v) {
            return WKSPoint{(second.y * u - first.y * v) / area, (first.x * v - second.x * u) / area};
        };
        const WKSPoint x = column(firstImage.x, secondImage.x), y = column(firstImage.y, secondImage.y);
        linear = {x.x, y.x, x.y, y.y, 0, 0};
    } else if (SquaredLength(first) > 0) {
        // Turning and scaling in one: both numbers carry the ratio of lengths. A step (2, 0) with
        // the image (0, 4) gives cosine 0 and sine 2.
        const double cosine = Dot(first, firstImage) / SquaredLength(first),
                     sine = Cross(first, firstImage) / SquaredLength(first);
        linear = {cosine, sine, -sine, cosine, 0, 0};
    }
    return Affine2::Move(-points[0].x, -points[0].y).Then(linear).Then(Affine2::Move(images[0].x, images[0].y));
}

// Affine mappings make an ellipse of an ellipse. What others make of the arc, the affine one tells that agrees with
// them at three places of it.
HRESULT EllipticArc::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    if (core_.IsEmpty()) return Report<ITransform2D>(kEmptyGeometry);
    const WKSPoint& center = core_.ellipse.center;
    // With a size of 0 the three places taken for an affine mapping would coincide and determine
    // nothing.
    const double size = core_.IsPoint() ? 1 : core_.ellipse.semiMajor;
    const bool isClosed = core_.from == core_.to;
    // The first two are the ends, the last three feed MappingOf. A closed arc has equal ends, so
    // its thirds serve instead.
    std::array<WKSPoint, 5> points{core_.from, core_.to, core_.from, isClosed ? core_.PointAt(1 / 3.0) : core_.to,
                                   core_.PointAt(isClosed ? 2 / 3.0 : 0.5)};
    if (Query<IAffineTransformation2D>(transformation)) {
        points[2] = center;
        points[3] = center + size * core_.axis;
        points[4] = center + size * LeftNormal(core_.axis);
    }
    std::array<WKSPoint, 5> images;
    const HRESULT result = TransformVertices(direction, transformation, points, images);
    if (Failed(result)) return result;
    core_.Map(MappingOf(std::span(points).subspan(2), std::span(images).subspan(2)));
    core_.PutEnds(images[0], images[1]);
    return S_OK;
}

// IWin32Shape

// What a screen draws: a pie of the ellipse in an upright rectangle, or lines.
HRESULT EllipticArc::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer,
                                     VARIANT_BOOL, VARIANT_BOOL*) {
    if (!size || !buffer || !*buffer) return E_POINTER;
    *size = 0;
    if (core_.IsEmpty() || core_.IsPoint()) return S_OK;
    return AtBoundary([&] {
        EllipticArcCore drawn = core_;
        if (display) {
            const auto image = Create<EllipticArc>(core_);
            Check(image->Transform(TransformDirection::Forward, display));
            drawn = image->core_;
        }
        enum Kind : int32_t { Lines = 2, Clockwise = 6, CounterClockwise = 7 };
        constexpr int kLines = 64;
        int32_t record[2 + 2 * (kLines + 1)];
        uint32_t count = 0;
        const auto put = [&](const WKSPoint& p) {
            for (const double value : {p.x, p.y}) {
                record[count++] = static_cast<int32_t>(Clamp(std::round(value), INT32_MIN, INT32_MAX));
            }
        };
        // The axis may tilt until its end strays by the tolerance: with 0.001 and a semi-major
        // axis of 100, slack is 0.00001.
        const double slack = Scope().xy / core_.ellipse.semiMajor;
        const bool isLevel = slack >= std::abs(drawn.axis.y), isUpright = slack >= std::abs(drawn.axis.x);
        if (drawn.IsLine() || !(isLevel || isUpright)) {
            const int lines = drawn.IsLine() ? 1 : kLines;
            record[count++] = Lines;
            record[count++] = lines + 1;
            for (int i = 0; i < lines; ++i) put(drawn.PointAt(static_cast<double>(i) / lines));
        } else {
            const double semiMajor = drawn.ellipse.semiMajor, semiMinor = drawn.ellipse.SemiMinor();
            // A display whose y runs downwards reverses the direction of the arc. The first corner
            // then takes the smaller y, while the record keeps the direction of the undrawn arc.
            const bool isUpsideDown = drawn.IsCounterClockwise() != core_.IsCounterClockwise();
            const double height = isLevel ? semiMinor : semiMajor;
            const WKSPoint toCorner{isLevel ? -semiMajor : -semiMinor, isUpsideDown ? -height : height};
            record[count++] = core_.IsCounterClockwise() ? CounterClockwise : Clockwise;
            put(drawn.ellipse.center + toCorner);
            put(drawn.ellipse.center - toCorner);
            put(drawn.from);
        }
        put(drawn.to);
        // Of a line and of a pie, both ends come last.
        const bool isDot =
            count < std::size(record) && std::equal(record + count - 2, record + count, record + count - 4);
        // Ends that round to the same integers mean a dot for a line or a minor arc, but nearly a
        // whole ellipse for a major one, which must be drawn.
        if (isDot && (drawn.IsLine() || drawn.IsMinor())) return S_OK;
        std::memcpy(*buffer, record, *size = count * sizeof record[0]);
        return S_OK;
    });
}

}  // namespace ZEPH
