#include <array>

#include "geometry/segments/CircularArc.h"
#include "geometry/segments/CurveDrawing.h"

namespace ZEPH {

using Form = CircularArcCore::Form;

// IGeometry

// What bends by no more than the tolerance of the target becomes a line there.
HRESULT CircularArc::Project(ISpatialReference* target) {
    const ToleranceScope tolerances(target, kNoValue, 0, Enclosing::Replace);
    return SegmentObject::Project(target);
}

HRESULT CircularArc::SnapToSpatialReference() {
    if (!reference_ || core_.IsEmpty()) return S_OK;
    WKSPoint ends[] = {core_.from, core_.to};
    const HRESULT result = SnapVertices(ends);
    if (Failed(result) || ThreadSettings::Current().mSnapInProgress) return result;
    const auto& [from, to] = ends;
    // A short arc keeps its shape, and the far side of a long one its position.
    const bool isLong =
        core_.form == Form::Arc && !core_.IsMinor() && core_.from != core_.to && 4 * Distance(from, to) > core_.radius;
    const bool moves = from != core_.from || to != core_.to;
    core_ = isLong && moves ? ArcKeeping(from, core_.InteriorPoint(), to) : WithEnds(core_, from, to, Scope().xy);
    if (core_.form == Form::Arc && from != to && Scope().xy >= core_.height) core_ = StraightArc(from, to);
    return result;
}

// ITransform2D

HRESULT CircularArc::Move(double dx, double dy) {
    return core_.IsEmpty() ? Report<IGeometry>(kEmptyGeometry) : SegmentObject::Move(dx, dy);
}
HRESULT CircularArc::Scale(IPoint* origin, double sx, double sy) {
    return origin && core_.IsEmpty() ? Report<IGeometry>(kEmptyGeometry) : SegmentObject::Scale(origin, sx, sy);
}
HRESULT CircularArc::Rotate(IPoint* origin, double angle) {
    if (origin && angle != 0 && core_.IsEmpty()) return Report<IGeometry>(kEmptyGeometry);
    return SegmentObject::Rotate(origin, angle);
}

// The arc through the images of its ends and its interior point; a full circle goes by its centre.
HRESULT CircularArc::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    if (core_.IsEmpty()) return Report<IGeometry>(kEmptyGeometry);
    // Where it begins and ends may differ by the last digit.
    const bool isClosed = core_.from == core_.to || core_.IsClosed({.xy = 1e-9 * core_.radius});
    const WKSPoint between = isClosed ? core_.PointAt(0.25) : core_.InteriorPoint();
    const WKSPoint points[] = {core_.from, core_.to, between, core_.center};
    const size_t count = core_.form != Form::Arc ? 2 : isClosed || EndsMissCircle(core_) ? 4 : 3;
    WKSPoint images[4] = {};
    const HRESULT result = TransformVertices(direction, transformation, {points, count}, images);
    if (Failed(result)) return result;
    if (std::ranges::any_of(images, [](const WKSPoint& p) { return !std::isfinite(p.x + p.y); })) return SetEmpty();

    const auto& [from, to, middle, center] = images;
    if (core_.form == Form::Line) {
        core_ = StraightArc(from, to);
    } else if (core_.form == Form::Point) {
        core_ = PointArc(from, core_.FromAngle(), core_.sweep);
        core_.to = to;
    } else if (isClosed) {
        const bool isCounterClockwise =
            core_.sweep == 0 ? core_.IsCounterClockwise() : Cross(from - center, middle - center) > 0;
        core_ = ArcAbout(center, from, from, isCounterClockwise, core_.IsMinor());
    } else if (from == to) {
        core_ = PointArc(from, core_.FromAngle(), core_.sweep);
    } else {
        // The tolerance may be in the unit before or after: a projection sets the target's, others keep the source's. So only
        // what is far below both counts as straight.
        Tolerances fine = CurrentTolerances();
        fine.xy *= 1e-4 * std::min(1.0, Distance(from, to) / Distance(core_.from, core_.to));
        fine.xy = std::max(fine.xy, 1e-14 * (ZEPH::Length(from) + ZEPH::Length(to)));  // less is rounding
        core_ = ArcOfImages(core_, from, middle, to, center, fine);
    }
    return S_OK;
}

// IWin32Shape

// A screen draws a pie of the square about the circle, or a line.
HRESULT CircularArc::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer,
                                     VARIANT_BOOL, VARIANT_BOOL*) {
    if (!size || !buffer || !*buffer) return E_POINTER;
    *size = 0;
    if (core_.IsEmpty() || core_.form == Form::Point) return S_OK;
    return AtBoundary([&] {
        CircularArcCore drawn = core_;
        const bool isLine = core_.form == Form::Line;
        if (display && !isLine) {
            const auto image = Create<CircularArc>(core_);
            Check(image->Transform(TransformDirection::Forward, display));
            drawn = image->core_;
            if (drawn.IsEmpty()) return S_OK;
            if (drawn.radius > 1e8) drawn = StraightArc(drawn.from, drawn.to);
        }
        // The ends of a line are where the display says; they must agree with those of the lines around it.
        LinesRecord<2> line;
        PutOnDevice(isLine ? display : nullptr, std::array{drawn.from, drawn.to}, line.points);
        const auto& [from, to] = line.points;
        const double extent = std::max(std::abs(1.0 * from.x - to.x), std::abs(1.0 * from.y - to.y));
        const bool isFlat = drawn.form == Form::Line || (extent < 11 && drawn.height < 0.5);
        if (extent == 0 && (isFlat || drawn.IsMinor())) return S_OK;
        if (isFlat) return GiveDrawing(line, size, *buffer);

        const WKSPoint toCorner{-drawn.radius, drawn.radius};
        const WKSPoint points[] = {drawn.center + toCorner, drawn.center - toCorner, drawn.from, drawn.to};
        PieRecord pie{core_.IsCounterClockwise() ? PieRecord::CounterClockwise : PieRecord::Clockwise, {}};
        PutOnDevice(nullptr, points, pie.points);
        return GiveDrawing(pie, size, *buffer);
    });
}

}  // namespace ZEPH
