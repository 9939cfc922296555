// The arrays behind any geometry that is made of segments: what algorithms start from.
//
//     const GeometryView view = ViewOf(*geometry);
//     const double length = Length(view);

#pragma once

#include <memory>

#include "math/polycurves/PolycurveData.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// A view that may hold its arrays itself.
class GeometryView : public PolycurveView {
public:
    explicit GeometryView(const PolycurveView& view, std::shared_ptr<const void> held = nullptr)
        : PolycurveView(view), held_(std::move(held)) {}
    explicit GeometryView(PolycurveData data) : storage_(std::move(data)) {
        static_cast<PolycurveView&>(*this) = storage_.View();
    }
    GeometryView(GeometryView&&) = default;  // arrays stay where they are
    GeometryView& operator=(GeometryView&&) = default;

private:
    PolycurveData storage_;
    std::shared_ptr<const void> held_;  // the view of a polycurve
};

// Of a polyline, polygon, path, ring, segment or envelope, of any implementation. Over gaps in
// rings, lines lead. Whatever else is the library's own is not copied: the view lives until the geometry is changed, and that of
// a path until it is asked again. Throws FailedCall for other geometries.
GeometryView ViewOf(IGeometry& geometry);

}  // namespace ZEPH
