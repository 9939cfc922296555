// The triangles that a multipatch has as parts: strips, fans and plain lists of them. A patch is a list of points in
// order, which always have heights.

#pragma once

#include "geometry/base/Membership.h"
#include "geometry/base/VertexAwareness.h"
#include "geometry/points/PointListTransforms.h"
#include "zeph/MultiPatches.h"
#include "zeph/Xml.h"

namespace ZEPH {

// What surfaces ask of triangles that stand in them as parts.
class SharedPatch {
public:
    virtual Identity& OwnIdentity() = 0;
    virtual bool HasPointObjects() const = 0;  // callers may hold some of its points
    Membership<IClone>& Holders() { return holders_; }
    // For a surface that takes it along: to a map, it leaves those, too, that have only numbers.
    virtual void LeaveOthersFor(ISpatialReference* target) = 0;

protected:
    ~SharedPatch() = default;

    Membership<IClone> holders_;
};

SharedPatch* PatchBehind(IGeometry* object);  // null when it is none of the library's own

template <class Kind>
class SurfacePatch;

template <class Kind>
using SurfacePatchLayers =
    Layered<GeometryObject<SurfacePatch<Kind>, IGeometry5, typename Kind::Marker, IPointCollection5,
                           IGeometryCollection, IClone, ITransform2D, ITransform3D, IMAware, IZAware, IPointIDAware,
                           IAttributeAwareness, IVertexAttribute, IXMLSerialize, IPointCollection6>,
            VertexAwareness, PointList, PointListAttributes, PointListTransforms>;

template <class Kind>
class SurfacePatch final : public SurfacePatchLayers<Kind>, public SharedPatch {
public:
    static constexpr ClassInfo kClass = Kind::kClass;

    SurfacePatch();
    ~SurfacePatch();

    // For the library's own classes
    PointStore& Points() { return this->store_; }
    typename Kind::Marker* This() { return this; }
    Identity& OwnIdentity() override { return SurfacePatchLayers<Kind>::OwnIdentity(); }
    bool HasPointObjects() const override { return this->store_.HasObjects(); }
    void LeaveOthersFor(ISpatialReference* target) override;

    // IGeometry to IGeometry5
    HRESULT GeometryType(GeometryTypeCode* type) override { return Give(type, Kind::kType); }
    HRESULT Dimension(GeometryDimension* dimension) override { return Give(dimension, kSurfacePartDimension); }
    HRESULT NormalizeLongitude() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitudeFrom(double) override { return E_NOTIMPL; }
    HRESULT PutSpatialReference(ISpatialReference* reference) override;
    HRESULT ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation, VARIANT_BOOL,
                      double, double, uint32_t hint) override;
    HRESULT GetCentroid(IPoint**) override { return E_NOTIMPL; }

    // IPointCollection3
    HRESULT GetPoints(int32_t, int32_t, IPoint**) override { return E_NOTIMPL; }
    HRESULT GetIndexedEnumVertices(IGeometry*, IEnumVertex**) override { return E_NOTIMPL; }

    // IAttributeAwareness, IZAware
    HRESULT PutAttributeAwareness(uint32_t mask) override;
    HRESULT ClearAttributeValues(uint32_t mask) override;
    HRESULT DropAttributeBlock() override;
    HRESULT PutZAware(VARIANT_BOOL aware) override;
    HRESULT ClearZs() override;

    // IClone
    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;  // from a patch of the same kind
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;

    // ITransform3D
    HRESULT ProjectToPlane(IPoint* origin, IVector3D* xAxis, IVector3D* normal, IGeometry** projected) override;

    // IXMLSerialize
    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;  // adds to the points that there are

private:
    void Leave();
    void LeaveFor(ISpatialReference* reference);
};

struct TriangleStripKind {
    using Marker = ITriangleStrip;
    static constexpr GeometryTypeCode kType = GeometryTypeCode::TriangleStrip;
    static constexpr ClassInfo kClass{CLSID_TriangleStrip, u"TriangleStrip", u"\"zeph.TriangleStrip\""};
    static constexpr Failure kOtherKind{GEOMETRY_E_NOT_A_TRIANGLE_STRIP, 259};
};
struct TriangleFanKind {
    using Marker = ITriangleFan;
    static constexpr GeometryTypeCode kType = GeometryTypeCode::TriangleFan;
    static constexpr ClassInfo kClass{CLSID_TriangleFan, u"TriangleFan", u"\"zeph.TriangleFan\""};
    static constexpr Failure kOtherKind{GEOMETRY_E_NOT_A_TRIANGLE_FAN, 258};
};
struct TrianglesKind {
    using Marker = ITriangles;
    static constexpr GeometryTypeCode kType = GeometryTypeCode::Triangles;
    static constexpr ClassInfo kClass{CLSID_Triangles, u"Triangles", u"\"zeph.Triangles\""};
    static constexpr Failure kOtherKind = GeneralFailure(485);
};

using TriangleStrip = SurfacePatch<TriangleStripKind>;
using TriangleFan = SurfacePatch<TriangleFanKind>;
using Triangles = SurfacePatch<TrianglesKind>;

extern template class SurfacePatch<TriangleStripKind>;
extern template class SurfacePatch<TriangleFanKind>;
extern template class SurfacePatch<TrianglesKind>;

}  // namespace ZEPH
