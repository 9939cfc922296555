// The vertices of a polyline with what a network needs to know of each: how far along it lies, and in which directions the
// way arrives and leaves.

#include <numbers>

#include "geometry/polycurves/PolyBase.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

static constexpr double kNoSegment = -1, kNoDirection = -360, kDegrees = 180 / std::numbers::pi;

static double Azimuth(const WKSPoint& direction) {
    if (direction == WKSPoint{0, 0}) return kNoDirection;
    const double azimuth = 90 - kDegrees * std::atan2(direction.y, direction.x);
    return azimuth < 0 ? azimuth + 360 : azimuth;
}

namespace {

// A segment in the plane: its length, and the directions in which it begins and ends.
struct Course {
    double length;
    WKSPoint start, end;
};

}  // namespace

static Course CourseOf(const PolySegment& segment, const Tolerances& tolerances) {
    return VisitCore(segment, tolerances, [](const auto& core) {
        return Course{core.Length(), core.DirectionAt(0), core.DirectionAt(1)};
    });
}

// Calls arrive(vertex, part, isLast, segment) for every vertex; the first of a part has no segment.
template <class Arrive>
static void ForEachArrival(const PolycurveView& view, Arrive&& arrive) {
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.PartStart(part) == view.PartEnd(part)) continue;
        arrive(view.PartStart(part), part, view.SegmentCountOfPart(part) == 0, nullptr);
        for (const PolySegment& segment : Segments(view, part, part + 1)) {
            arrive(segment.vertex + 1, part, segment.isLast, &segment);
        }
    }
}

HRESULT PolyBase::GetNetworkShape(NetworkVertex* vertices) {
    return !vertices ? E_POINTER : Done([&] {
        const ToleranceScope tolerances(This());
        const PolycurveView& view = View();
        double distance = 0;
        ForEachArrival(view, [&](size_t i, size_t part, bool isLast, const PolySegment* segment) {
            double inAzimuth = kNoSegment;
            if (segment) {
                const Course course = CourseOf(*segment, tolerances);
                distance += course.length;
                vertices[i - 1].outAzimuth = Azimuth(course.start);
                inAzimuth = Azimuth(course.end);
            }
            vertices[i] = {view.points[i].x, view.points[i].y, isLast,     static_cast<int32_t>(part),
                           distance,         inAzimuth,        kNoSegment, static_cast<int32_t>(i)};
        });
    });
}

HRESULT PolyBase::GetNetworkShape3D(NetworkVertexZ* vertices) {
    if (!vertices) return E_POINTER;
    if (!IsAwareOf(kVertexZ)) return Report<INetworkShape3D>(kNotZAware);
    return Done([&] {
        const ToleranceScope tolerances(This());
        const PolycurveView& view = View();
        double distance = 0;
        ForEachArrival(view, [&](size_t i, size_t part, bool isLast, const PolySegment* segment) {
            double azimuth = kNoSegment, slope = kNoSegment;
            if (segment) {
                const Course course = CourseOf(*segment, tolerances);
                const double rise = view.zs[i] - view.zs[i - 1];
                distance += std::hypot(course.length, rise);
                vertices[i - 1].outAzimuth = Azimuth(course.start);
                azimuth = Azimuth(course.end);
                slope = vertices[i - 1].outSlope = kDegrees * std::atan2(rise, course.length);
            }
            vertices[i] = {
                view.points[i].x, view.points[i].y, view.zs[i], isLast,     static_cast<int32_t>(part), distance,
                azimuth,          kNoSegment,       slope,      kNoSegment, static_cast<int32_t>(i)};
        });
    });
}

}  // namespace ZEPH
