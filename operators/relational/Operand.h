// One of the geometries that an operator is asked about: what it is, and the forms that searches and the topology engine take.

#pragma once

#include <memory>
#include <optional>

#include "geometry/polycurves/ViewOf.h"
#include "math/search/ClosestApproach.h"
#include "math/search/TreeSlot.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "topology/curves/Operand.h"
#include "zeph/ComPtr.h"

namespace ZEPH {
class Multipoint;
class Point;
class PolyBase;
}  // namespace ZEPH

namespace ZEPH::operators {

// Fewer points than this are held against all others sooner than an index of these is made.
inline constexpr size_t kFewPoints = 8;

// Of the library's own geometries nothing is copied, and their index is kept with them for the questions to come. The geometry
// must stay as it is meanwhile.
class Operand {
public:
    using Kind = IndexedShape::Kind;

    explicit Operand(IGeometry& geometry);
    ~Operand();
    Operand(const Operand&) = delete;

    IGeometry& Given() const { return given_; }
    GeometryDimension Dimension() const;  // of that, as are the next two
    uint32_t Awareness() const;           // a mask of VertexAttributeType
    bool IsKnownSimple() const;           // throws without a topological operator

    // What it is in the plane: a surface counts as its footprint, and rings are closed. Many questions need no more than this.
    IGeometry& InPlane() const { return *planar_; }
    GeometryTypeCode Type() const { return type_; }
    ISpatialReference* Reference() const { return reference_; }
    Kind GetKind() const { return kind_; }
    bool ArePoints() const { return kind_ == Kind::Points; }
    bool AreAreas() const { return kind_ == Kind::Areas; }
    bool Is(GeometryTypeCode type) const { return type_ == type; }
    bool IsEnvelope() const { return Is(GeometryTypeCode::Envelope); }
    const Point* OwnPoint() const { return point_; }  // the library's own one that it is, or null

    // What follows throws FailedCall for bags and others that are neither points nor made of segments.

    const PolycurveView& View();                                  // points are one part
    std::span<const WKSPoint> Points() { return View().points; }  // all vertices
    const WKSEnvelope& Extent();
    TreeSlot& Slot();  // with the index of the view: the geometry's own, if it has one
    IndexedShape Shape(const Tolerances& tolerances);
    IndexedShape Outline(const Tolerances& tolerances);            // areas as the lines round them
    bool Covers(const WKSPoint& p, const Tolerances& tolerances);  // for areas: it lies inside or on the boundary
    // The side between two parts that nobody has united is inside, as in the simple form of the polygon.
    Location Locate(const WKSPoint& p, const Tolerances& tolerances);
    // A polygon of the library's own as Simplify would make it, which it keeps. All others are themselves.
    Operand& InSimpleForm();

    topology::Operand ForRelations();
    // Areas are looked at whether they are simple, which they remember.
    topology::Operand ForOverlays();
    // With all heights, and a line with a new part wherever its values of these types jump.
    topology::Operand ForOverlays(uint32_t types, ISpatialReference* reference);

private:
    struct Storage;  // what geometries of others, and sets of points, need besides
    Storage& Held();
    PolycurveView Read();
    Location LocateAsGiven(const WKSPoint& p, const Tolerances& tolerances);

    IGeometry& given_;
    IGeometry* planar_;
    GeometryTypeCode type_;
    Kind kind_;
    ISpatialReference* reference_;
    const Point* point_ = nullptr;  // the library's own object that it is, as are the next two
    Multipoint* multipoint_ = nullptr;
    PolyBase* polycurve_ = nullptr;
    ComPtr<IGeometry> footprint_;
    ComPtr<ISpatialReference> heldReference_;

    WKSPoint position_;                  // of a point, once it has been read
    std::optional<PolycurveView> view_;  // once somebody wants it
    WKSEnvelope extent_ = kEmptyEnvelope;
    std::unique_ptr<Storage> storage_;
};

// For operators that take no surfaces.
IGeometry& RequireNoSurface(IGeometry& geometry);

inline ComPtr<IGeometry> InPlane(IGeometry& geometry) { return ComPtr<IGeometry>(&Operand(geometry).InPlane()); }

// Whether geometries may be asked about each other, and the reference that holds for all of them, if any has one. The operands
// must stay.
class CommonReference {
public:
    CommonReference(Operand& a, Operand& b);
    CommonReference(std::span<Operand* const> some, std::span<Operand* const> others);

    bool Exists() const { return exists_; }  // though it may be null
    ISpatialReference* Get() const { return reference_; }

    // For a question about them. Without a reference it suits the extent of the first two.
    double XYTolerance() const;
    ToleranceScope Tolerances() const { return ToleranceScope(XYTolerance()); }

private:
    Operand &first_, &second_;
    bool exists_;
    ISpatialReference* reference_;
};

// Throws unless all geometries that have a spatial reference have the same.
void RequireOneReference(std::span<const ComPtr<IGeometry>> geometries);

}  // namespace ZEPH::operators
