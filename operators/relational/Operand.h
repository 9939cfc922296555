// One of the two geometries that a question is about, in the form that the searches take.

#pragma once

#include "geometry/polycurves/ViewOf.h"
#include "math/search/ClosestApproach.h"
#include "math/search/TreeSlot.h"
#include "zeph/ComPtr.h"

namespace ZEPH::operators {

// Nothing of the geometry is copied if it is the library's own, and its index is kept with it for the questions to come.
// The geometry must stay as it is meanwhile.
class Operand {
public:
    using Kind = IndexedShape::Kind;

    // Throws FailedCall for bags and others that are neither points nor made of segments.
    explicit Operand(IGeometry& geometry);
    Operand(IGeometry& geometry, GeometryTypeCode type);
    Operand(const Operand&) = delete;

    GeometryTypeCode Type() const { return type_; }
    Kind GetKind() const { return kind_; }
    bool ArePoints() const { return kind_ == Kind::Points; }
    bool AreAreas() const { return kind_ == Kind::Areas; }
    bool IsEnvelope() const { return type_ == GeometryTypeCode::Envelope; }

    const PolycurveView& View() const { return view_; }
    std::span<const WKSPoint> Points() const { return view_.points; }  // all vertices
    const WKSEnvelope& Extent();                                       // of an envelope: its own

    IndexedShape Shape(const Tolerances& tolerances);
    IndexedShape Outline(const Tolerances& tolerances);  // areas as the lines round them
    Location Locate(const WKSPoint& p, const Tolerances& tolerances) { return Slot().Locate(view_, p, tolerances); }

private:
    TreeSlot& Slot() { return keptSlot_ ? *keptSlot_ : ownSlot_; }

    GeometryTypeCode type_;
    Kind kind_ = Kind::Points;
    WKSPoint point_{};
    std::vector<WKSPoint> copiedPoints_;
    std::optional<GeometryView> held_;
    PolycurveView view_;
    WKSEnvelope extent_ = kEmptyEnvelope;
    TreeSlot* keptSlot_ = nullptr;  // the geometry's
    TreeSlot ownSlot_;
    std::optional<SegmentTree> pointTree_;
};

// A geometry in the plane: what a surface covers, seen from above, or any other geometry itself.
class PlanarForm {
public:
    explicit PlanarForm(IGeometry& geometry);

    IGeometry* Get() const { return geometry_; }
    IGeometry& operator*() const { return *geometry_; }
    GeometryTypeCode Type() const { return type_; }

private:
    IGeometry* geometry_;
    GeometryTypeCode type_;
    ComPtr<IGeometry> footprint_;
};
inline ComPtr<IGeometry> InPlane(IGeometry& geometry) { return ComPtr<IGeometry>(PlanarForm(geometry).Get()); }

}  // namespace ZEPH::operators
