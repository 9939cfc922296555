/*
 * Carries an arc through changes of its coordinates and turns it into a record for drawing.
 * Snapping, shifting and transforming work alike: a few points of the arc are mapped, and core_ is
 * rebuilt from their images only after the mapping has succeeded. Where the images no longer
 * determine an arc, a line or a point takes its place. Drawing runs Transform on a copy, so the
 * arc itself stays in map coordinates.
 */
#include "geometry/CircularArc.h"
#include "zeph/Transformations.h"

namespace ZEPH {

using Form = CircularArcCore::Form;

// IGeometry

HRESULT CircularArc::SnapToSpatialReference() {
    WKSPoint ends[] = {core_.from, core_.to};
    const HRESULT result = SnapVertices(ends);
    // Ends that stay where they are leave core_ untouched, so snapping again does not alter the
    // arc bit by bit.
    if (Failed(result) || core_.IsEmpty() || (ends[0] == core_.from && ends[1] == core_.to)) return result;
    // A short arc keeps its shape, and the far side of a long one its place.
    const bool keepsShape = core_.form != Form::Arc || core_.IsMinor() || core_.from == core_.to || ends[0] == ends[1];
    // Three points determine a circle only if they differ, so closed arcs and arcs whose ends snap
    // onto one place do not go through ArcThrough.
    core_ = keepsShape ? WithEnds(core_, ends[0], ends[1]) : ArcThrough(ends[0], core_.PointAt(0.5), ends[1]);
    return result;
}

// ITopologicalSegment

// An arc that is torn apart becomes a line.
HRESULT CircularArc::ShiftAcrossPeriod(double longitude) {
    WKSPoint ends[] = {core_.from, core_.to};
    const HRESULT result = ShiftVertices(ends, longitude);
    if (Failed(result)) return result;
    const bool movesFrom = ends[0] != core_.from, movesTo = ends[1] != core_.to;
    // If only one end moves, the two are now a period apart and no shift of the whole arc fits
    // both.
    if (movesFrom != movesTo) {
        core_ = StraightArc(ends[0], ends[1]);
    } else if (movesFrom) {
        // The whole arc follows its start: from 190 to -170 it moves by -360. The ends are then
        // set outright, so that they equal the shifted vertices without rounding from the move.
        core_.Move(ends[0].x - core_.from.x, 0);
        core_.from = ends[0];
        core_.to = ends[1];
    }
    return result;
}

// ITransform2D

HRESULT CircularArc::Move(double dx, double dy) {
    return core_.IsEmpty() ? Report<IGeometry>(kEmptyGeometry) : SegmentObject::Move(dx, dy);
}
HRESULT CircularArc::Scale(IPoint* origin, double sx, double sy) {
    // A null origin is left to SegmentObject, whether or not the arc is empty.
    return origin && core_.IsEmpty() ? Report<IGeometry>(kEmptyGeometry) : SegmentObject::Scale(origin, sx, sy);
}
HRESULT CircularArc::Rotate(IPoint* origin, double angle) {
    return origin && core_.IsEmpty() ? Report<IGeometry>(kEmptyGeometry) : SegmentObject::Rotate(origin, angle);
}

// The arc through the images of its ends and its middle; a full circle goes by its centre.
HRESULT CircularArc::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    if (core_.IsEmpty()) return Report<IGeometry>(kEmptyGeometry);
    const bool isClosed = core_.from == core_.to;
    // On a full circle the halfway point lies in line with the start and the centre and could not
    // tell the direction, so the quarter point is taken.
    const WKSPoint points[] = {core_.from, core_.to, isClosed ? core_.PointAt(0.25) : core_.PointAt(0.5), core_.center};
    // Only the first count images get filled: the middle needs 3 and the centre needs 4, which the
    // branches below rely on.
    const int count = core_.form == Form::Line ? 2 : isClosed ? 4 : 3;
    WKSPoint images[4];

    uint32_t dimension = 2;
    if (const auto properties = Query<ITransformationProperties>(transformation))
        properties->GetCoordinateDimension(&dimension);
    if (dimension == 2) {
        // The arrays are passed as a plain run of doubles, two for each point here and three in
        // space, while count is in points.
        const HRESULT result = transformation->TransformCoordinates(direction, count, &points[0].x, &images[0].x);
        if (Failed(result)) return result;
    } else if (dimension != 3) {
        return E_FAIL;
    } else {
        const double z = attributes_.from.z, endZ = attributes_.to.z;
        WKSPointZ inSpace[4], imagesInSpace[4];
        // In the order of points: the middle and the centre take the mean height of the ends.
        const double heights[] = {z, endZ, (z + endZ) / 2, (z + endZ) / 2};
        for (int i = 0; i < count; ++i) inSpace[i] = {points[i].x, points[i].y, heights[i]};
        const HRESULT result =
            transformation->TransformCoordinates(direction, count, &inSpace[0].x, &imagesInSpace[0].x);
        if (Failed(result)) return result;
        for (int i = 0; i < count; ++i) images[i] = {imagesInSpace[i].x, imagesInSpace[i].y};
        if (attributes_.from.presence & kVertexZ) PutZs(imagesInSpace[0].z, imagesInSpace[1].z);
    }

    const auto& [from, to, middle, center] = images;
    if (core_.form == Form::Line) {
        core_ = StraightArc(from, to);
    } else if (core_.form == Form::Point) {
        core_ = PointArc(center, core_.FromAngle(), core_.sweep);
    } else if (isClosed) {
        // Taken from the images, so that a mirroring turns the direction: (1, 0) and (0, 1) about
        // the origin give 1, but mirrored in the x axis they become (1, 0) and (0, -1) and give
        // -1. Without a sweep there is nothing to measure, and the old direction stays.
        const bool isCounterClockwise =
            core_.sweep == 0 ? core_.IsCounterClockwise() : Cross(from - center, middle - center) > 0;
        // The radius is the distance between the images of start and centre, so a circle stays a
        // circle even under a transformation that would stretch it.
        core_ = ArcAbout(center, from, from, isCounterClockwise, core_.IsMinor());
    } else {
        // Ends that fall together leave no circle through three places, so the arc shrinks to a
        // point.
        core_ = from == to ? PointArc(from, core_.FromAngle(), core_.sweep) : ArcThrough(from, middle, to);
    }
    return S_OK;
}

// IWin32Shape

namespace {

// What a screen draws: a pie of the square about a circle, or a line.
struct ArcRecord {
    enum Kind : int32_t { Line = 2, Clockwise = 6, CounterClockwise = 7 };

    // Copied byte for byte into the caller's buffer, so the order and width of the fields are the
    // format: 36 bytes here, 24 for a line.
    int32_t kind, left, top, right, bottom, fromX, fromY, toX, toY;
};
struct LineRecord {
    int32_t kind, count, fromX, fromY, toX, toY;
};

// Clamped before the cast, as converting a double beyond the range of int32_t is undefined: 3e9
// becomes 2147483647.
int32_t Saturated(double value) { return static_cast<int32_t>(Clamp(std::round(value), INT32_MIN, INT32_MAX)); }

}  // namespace

HRESULT CircularArc::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer,
                                     VARIANT_BOOL, VARIANT_BOOL*) {
    if (!size || !buffer || !*buffer) return E_POINTER;
    *size = 0;
    if (core_.IsEmpty() || core_.form == Form::Point) return S_OK;
    return AtBoundary([&] {
        CircularArcCore drawn = core_;
        if (display) {
            const auto image = Create<CircularArc>(core_);
            Check(image->Transform(TransformDirection::Forward, display));
            drawn = image->core_;
            if (drawn.radius > 1e8) drawn = StraightArc(drawn.from, drawn.to);
        }
        const WKSPoint &from = drawn.from, &to = drawn.to;
        const LineRecord line{ArcRecord::Line,   2,
                              Saturated(from.x), Saturated(from.y), Saturated(to.x), Saturated(to.y)};
        // Taken as doubles, because the difference of two saturated coordinates can overflow 32
        // bits.
        const double width = std::abs(static_cast<double>(line.fromX) - line.toX);
        const double extent = std::max(width, std::abs(static_cast<double>(line.fromY) - line.toY));
        // A short arc that rises less than half a unit above its chord would look the same as the
        // chord.
        const bool isFlat = drawn.form == Form::Line || (extent < 11 && drawn.height < 0.5);
        // A full circle or a long arc can have both ends rounded onto one place and still be
        // visible, so only flat and minor ones are dropped, with the size left at 0.
        if (extent == 0 && (isFlat || drawn.IsMinor())) return S_OK;
        if (isFlat) {
            std::memcpy(*buffer, &line, *size = sizeof line);
            return S_OK;
        }
        const ArcRecord arc{core_.IsCounterClockwise() ? ArcRecord::CounterClockwise : ArcRecord::Clockwise,
                            Saturated(drawn.center.x - drawn.radius), Saturated(drawn.center.y + drawn.radius),
                            Saturated(drawn.center.x + drawn.radius), Saturated(drawn.center.y - drawn.radius),
                            line.fromX, line.fromY, line.toX, line.toY};
        // The assignment reports the size and sets the number of bytes copied at once; the buffer
        // needs room for the larger record.
        std::memcpy(*buffer, &arc, *size = sizeof arc);
        return S_OK;
    });
}

}  // namespace ZEPH
