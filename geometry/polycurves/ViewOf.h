// The arrays behind any geometry that is made of segments: what algorithms start from.
//
//     const GeometryView view = ViewOf(*geometry);
//     const double length = Length(view);

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "zeph/ComPtr.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// A view that may hold its arrays itself.
class GeometryView : public PolycurveView {
public:
    explicit GeometryView(const PolycurveView& view) : PolycurveView(view) {}
    explicit GeometryView(PolycurveData data) : storage_(std::move(data)) {
        static_cast<PolycurveView&>(*this) = storage_.View();
    }
    GeometryView(GeometryView&&) = default;  // arrays stay where they are
    GeometryView& operator=(GeometryView&&) = default;

private:
    PolycurveData storage_;
};

// Of a polyline, polygon, path, ring, segment or envelope, of any implementation. Over gaps in
// rings, lines lead. Whatever else is the library's own is not copied: the view lives until the geometry is asked or changed
// again. Throws FailedCall for other geometries.
GeometryView ViewOf(IGeometry& geometry);

}  // namespace ZEPH
