#include <array>

#include "geometry/segments/CurveDrawing.h"
#include "geometry/curves/EllipticArc.h"
#include "geometry/segments/Line.h"

namespace ZEPH {

// IGeometry

// The arc keeps its form: it is turned and scaled with its chord, or a closed one with its radius.
HRESULT EllipticArc::Project(ISpatialReference* target) {
    return ProjectWithHeights(target, [&] {
        const bool isClosed = core_.from == core_.to;
        const LineCore guide{core_.from, isClosed ? core_.ellipse.center : core_.to};
        const auto projected = Create<Line>(guide, reference_.Get());
        const HRESULT result = projected->Project(target);
        if (result == kNeedsDatumTransformation.result) return Report<IGeometry>(kNeedsDatumTransformation);
        if (Failed(result)) return result;
        const LineCore& image = projected->Core();
        if (image.IsEmpty()) return S_FALSE;
        core_.Map(SimilarityOf(guide, image));
        core_.PutEnds(image.from, isClosed ? image.from : image.to);
        return S_OK;
    });
}

HRESULT EllipticArc::SnapToSpatialReference() {
    if (core_.IsEmpty()) return S_OK;
    WKSPoint ends[] = {core_.from, core_.to};
    const HRESULT result = SnapVertices(ends);
    if (Failed(result)) return result;
    // The chord of an arc that nearly closes is too short to lead the ellipse: a step of the grid would swing its far side.
    const double chord = Distance(ends[0], ends[1]);
    const bool nearlyCloses = !core_.IsMinor() && chord > 0 && chord < core_.ellipse.semiMajor;
    if (nearlyCloses) core_.PutEnds(ends[0], ends[1]);
    else core_ = WithEnds(core_, ends[0], ends[1]);
    return result;
}

// ITransform2D

HRESULT EllipticArc::Move(double dx, double dy) {
    return core_.IsEmpty() ? Report<ITransform2D>(kEmptyGeometry) : SegmentObject::Move(dx, dy);
}
HRESULT EllipticArc::Scale(IPoint* origin, double sx, double sy) {
    if (!origin) return E_POINTER;
    if (core_.IsEmpty()) return Report<ITransform2D>(kEmptyGeometry);
    return AtBoundary([&] {
        Check(UsableFactors(sx, sy));
        const WKSPointZ fixed = PositionIn(*origin, reference_.Get());
        core_.Map(Affine2::About({fixed.x, fixed.y}, Affine2::Scale(sx, sy)));
        return S_OK;
    });
}
HRESULT EllipticArc::Rotate(IPoint* origin, double angle) {
    if (origin && angle != 0 && core_.IsEmpty()) return Report<ITransform2D>(kEmptyGeometry);
    return SegmentObject::Rotate(origin, angle);
}

// The affine mapping that puts three points where they belong. Of points on one line, the first two count.
static Affine2 MappingOf(std::span<const WKSPoint> points, std::span<const WKSPoint> images) {
    const WKSPoint first = points[1] - points[0], second = points[2] - points[0];
    const WKSPoint firstImage = images[1] - images[0], secondImage = images[2] - images[0];
    const double area = Cross(first, second);
    if (!(std::abs(area) > 1e-9 * (SquaredLength(first) + SquaredLength(second)))) {
        return SimilarityOf({points[0], points[1]}, {images[0], images[1]});
    }
    const WKSPoint alongX = (1 / area) * (second.y * firstImage - first.y * secondImage);
    const WKSPoint alongY = (1 / area) * (first.x * secondImage - second.x * firstImage);
    return Affine2::Move(-points[0].x, -points[0].y)
        .Then({alongX.x, alongX.y, alongY.x, alongY.y, images[0].x, images[0].y});
}

// What is no affine mapping is taken for the one that agrees with it at three points of the arc, or for one that only
// turns and scales when the arc is closed.
HRESULT EllipticArc::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    if (core_.IsEmpty()) return Report<ITransform2D>(kEmptyGeometry);
    const WKSPoint& center = core_.ellipse.center;
    const bool isClosed = core_.from == core_.to;
    std::array<WKSPoint, 5> points{core_.from, core_.to, core_.from, isClosed ? center : core_.to,
                                   isClosed ? center : core_.PointAt(0.5)};
    if (Query<IAffineTransformation2D>(transformation) && !OtherMapOf(*transformation, reference_.Get())) {
        // Steps as large as the coordinates keep all digits of the mapping. Another map would not reach as far.
        const double size = ZEPH::Length(center) + (core_.IsPoint() ? 1 : core_.ellipse.semiMajor);
        points[2] = center;
        points[3] = center + size * core_.axis;
        points[4] = center + size * LeftNormal(core_.axis);
    }
    std::array<WKSPoint, 5> images;
    const HRESULT result = TransformVertices(direction, transformation, points, images);
    if (Failed(result)) return result;
    const Affine2 mapping = MappingOf(std::span(points).subspan(2), std::span(images).subspan(2));
    core_.Map(mapping);
    core_.PutEnds(images[0], images[1]);
    return S_OK;
}

// IWin32Shape

namespace {

template <int32_t Count>
LinesRecord<Count> LinesAlong(const EllipticArcCore& arc, ITransformation* display) {
    WKSPoint points[Count];
    for (int i = 0; i < Count; ++i) points[i] = arc.PointAt(i / (Count - 1.0));
    LinesRecord<Count> record;
    PutOnDevice(display, points, record.points);
    return record;
}

PieRecord PieOf(const EllipticArcCore& arc, bool isUpright, ITransformation* display) {
    const Ellipse& ellipse = arc.ellipse;
    WKSPoint toCorner{-ellipse.semiMajor, ellipse.SemiMinor()};
    if (display) toCorner = Rotate(toCorner, ellipse.rotation);
    else if (isUpright) toCorner = {-ellipse.SemiMinor(), ellipse.semiMajor};
    PieRecord record{arc.IsCounterClockwise() ? PieRecord::CounterClockwise : PieRecord::Clockwise, {}};
    const WKSPoint points[] = {ellipse.center + toCorner, ellipse.center - toCorner, arc.from, arc.to};
    PutOnDevice(display, points, record.points);
    return record;
}

// How an ellipse stands on the screen. Where the display skews it, its axes become others, and it counts as turned.
enum class Stance : uint8_t { Level, Upright, Turned };
Stance StanceOnDevice(const EllipticArcCore& arc, ITransformation* display, double slack) {
    const Ellipse& ellipse = arc.ellipse;
    WKSPoint major = arc.axis, minor = LeftNormal(arc.axis);
    if (display) {
        constexpr double kRounding = 1e-6;
        slack = std::fmax(slack, kRounding);
        const WKSPoint ends[] = {ellipse.center, ellipse.center + ellipse.semiMajor * major,
                                 ellipse.center + ellipse.semiMajor * minor};
        WKSPoint images[3];
        Check(display->TransformCoordinates(TransformDirection::Forward, 3, &ends[0].x, &images[0].x));
        major = Unit(images[1] - images[0]);
        minor = Unit(images[2] - images[0]);
    }
    if (slack >= std::abs(major.y) && slack >= std::abs(minor.x)) return Stance::Level;
    return slack >= std::abs(major.x) && slack >= std::abs(minor.y) ? Stance::Upright : Stance::Turned;
}

}  // namespace

HRESULT EllipticArc::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer,
                                     VARIANT_BOOL, VARIANT_BOOL*) {
    if (!size || !buffer || !*buffer) return E_POINTER;
    *size = 0;
    const double tolerance = Scope().xy;
    const bool isNoWay = core_.IsMinor() && tolerance >= Distance(core_.from, core_.to);
    if (core_.IsEmpty() || core_.IsPoint() || isNoWay) return S_OK;
    return AtBoundary([&] {
        if (core_.IsLine()) {
            const auto line = LinesAlong<2>(core_, display);
            return line.points[0] == line.points[1] ? S_OK : GiveDrawing(line, size, *buffer);
        }
        const WKSPoint radius[] = {core_.ellipse.center, core_.ellipse.center + core_.ellipse.semiMajor * core_.axis};
        DevicePoint onDevice[2];
        PutOnDevice(display, radius, onDevice);
        if (display && onDevice[0] == onDevice[1]) return S_OK;  // a dot
        const Stance stance = StanceOnDevice(core_, display, tolerance / core_.ellipse.semiMajor);
        if (stance == Stance::Turned) return GiveDrawing(LinesAlong<65>(core_, display), size, *buffer);
        const PieRecord pie = PieOf(core_, stance == Stance::Upright, display);
        // Ends on one pixel would be drawn as the whole ellipse.
        return core_.IsMinor() && pie.points[2] == pie.points[3] ? S_OK : GiveDrawing(pie, size, *buffer);
    });
}

}  // namespace ZEPH
