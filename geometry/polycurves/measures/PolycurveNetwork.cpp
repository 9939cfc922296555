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

// Calls arrive(n, vertex, part, isLast, segment) for every vertex as callers count them, which is another one in the view
// behind a gap. The first of a part has no segment. At a gap, the vertex is where the next segment starts.
template <class Arrive>
static void ForEachArrival(PartStore& parts, Arrive&& arrive) {
    const PolycurveView& view = parts.View();
    size_t n = 0;
    for (size_t run = 0; run < view.PartCount(); ++run) {
        if (view.PartStart(run) == view.PartEnd(run)) continue;
        const auto [part, first] = parts.FromView(run, 0);
        const bool isLastRun = run + 1 == view.PartCount() || parts.FromView(run + 1, 0).part != part;
        if (first == 0) arrive(n++, view.PartStart(run), part, view.SegmentCountOfPart(run) == 0, nullptr);
        for (const PolySegment& segment : Segments(view, run, run + 1)) {
            arrive(n++, segment.vertex + 1, part, segment.isLast && isLastRun, &segment);
        }
    }
}

HRESULT PolyBase::GetNetworkShape(NetworkVertex* vertices) {
    return !vertices ? E_POINTER : Done([&] {
        const ToleranceScope tolerances(This());
        const PolycurveView& view = View();
        double distance = 0;
        ForEachArrival(store_, [&](size_t n, size_t i, size_t part, bool isLast, const PolySegment* segment) {
            double inAzimuth = kNoSegment;
            if (segment) {
                const Course course = CourseOf(*segment, tolerances);
                distance += course.length;
                vertices[n - 1].x = segment->from.x;
                vertices[n - 1].y = segment->from.y;
                vertices[n - 1].outAzimuth = Azimuth(course.start);
                inAzimuth = Azimuth(course.end);
            }
            vertices[n] = {view.points[i].x, view.points[i].y, isLast,     static_cast<int32_t>(part),
                           distance,         inAzimuth,        kNoSegment, static_cast<int32_t>(n)};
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
        ForEachArrival(store_, [&](size_t n, size_t i, size_t part, bool isLast, const PolySegment* segment) {
            double azimuth = kNoSegment, slope = kNoSegment;
            if (segment) {
                const Course course = CourseOf(*segment, tolerances);
                const double rise = view.zs[i] - view.zs[i - 1];
                distance += std::hypot(course.length, rise);
                vertices[n - 1].x = segment->from.x;
                vertices[n - 1].y = segment->from.y;
                vertices[n - 1].z = view.zs[i - 1];
                vertices[n - 1].outAzimuth = Azimuth(course.start);
                azimuth = Azimuth(course.end);
                slope = vertices[n - 1].outSlope = kDegrees * std::atan2(rise, course.length);
            }
            vertices[n] = {
                view.points[i].x, view.points[i].y, view.zs[i], isLast,     static_cast<int32_t>(part), distance,
                azimuth,          kNoSegment,       slope,      kNoSegment, static_cast<int32_t>(n)};
        });
    });
}

}  // namespace ZEPH
