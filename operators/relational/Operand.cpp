#include "operators/relational/Operand.h"

#include "geometry/base/GeometryObject.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "zeph/Collections.h"

namespace ZEPH::operators {

Operand::Operand(IGeometry& geometry) : Operand(geometry, GeometryTypeOf(geometry)) {}

Operand::Operand(IGeometry& geometry, GeometryTypeCode type) : type_(type) {
    switch (type) {
        case GeometryTypeCode::Point:
            if (const Point* const own = Own<Point>(&geometry)) point_ = own->Position();
            else point_ = PositionOf(RequiredInterface<IPoint>(&geometry).Get());
            if (!IsEmpty(point_)) view_.points = {&point_, 1};
            return;
        case GeometryTypeCode::Multipoint:
            if (auto* const own = Own<Multipoint>(&geometry)) {
                view_.points = own->Points().Vertices().positions;
                return;
            } else {
                const auto collection = RequiredInterface<IPointCollection>(&geometry);
                int32_t count = 0;
                Check(collection->PointCount(&count));
                copiedPoints_.resize(static_cast<size_t>(std::max(count, 0)));
                if (count > 0) Check(collection->QueryWKSPoints(0, count, copiedPoints_.data()));
                view_.points = copiedPoints_;
                return;
            }
        default: break;
    }
    if (PolyBase* const own = OwnPolycurve(&geometry)) {
        view_ = own->View();
        extent_ = own->Extent();
        keptSlot_ = &own->Parts().Index();
    } else {
        held_.emplace(ViewOf(geometry));
        view_ = *held_;
    }
    kind_ = view_.areas ? Kind::Areas : Kind::Curves;
}

const WKSEnvelope& Operand::Extent() {
    if (IsEmpty(extent_)) extent_ = ArePoints() ? EnvelopeOf(view_.points) : EnvelopeOf(view_);
    return extent_;
}

IndexedShape Operand::Shape(const Tolerances& tolerances) {
    if (!ArePoints()) return {view_, Slot().For(view_, tolerances), kind_};
    if (!pointTree_) pointTree_.emplace(view_.points);
    return {view_, *pointTree_, kind_};
}

IndexedShape Operand::Outline(const Tolerances& tolerances) {
    const IndexedShape shape = Shape(tolerances);
    return {shape.view, shape.tree, AreAreas() ? Kind::Curves : kind_};
}

PlanarForm::PlanarForm(IGeometry& geometry) : geometry_(&geometry), type_(GeometryTypeOf(geometry)) {
    if (type_ != GeometryTypeCode::MultiPatch) return;
    if (MultiPatch* const own = Own<MultiPatch>(&geometry)) {  // keeps its footprint, and that its index
        geometry_ = &own->Footprint();
        type_ = GeometryTypeCode::Polygon;
        return;
    }
    Check(RequiredInterface<ITransform3D>(&geometry)->ProjectToPlane(nullptr, nullptr, nullptr, footprint_.Receive()));
    if (!footprint_) throw FailedCall{E_FAIL};
    geometry_ = footprint_.Get();
    type_ = GeometryTypeOf(*geometry_);
}

}  // namespace ZEPH::operators
