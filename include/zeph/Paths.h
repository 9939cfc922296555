// Connected runs of segments: paths, the parts of polylines, and rings, the parts of polygons.

#pragma once

#include "zeph/Curves.h"

namespace ZEPH {

struct IPath : Interface<IPath, ICurve> {
    static constexpr GUID Id = Uuid("0A82061C-95CB-11D0-82F7-0000F8034032");

    virtual HRESULT Generalize(double maxOffset) = 0;  // to few lines; see IPolycurve
    virtual HRESULT Smooth(double maxOffset) = 0;      // generalized first when positive
    virtual HRESULT SmoothLocal(int32_t vertexIndex) = 0;
    // The tangents of the Bezier curves before and after a vertex; see IBezierCurve.
    virtual HRESULT QueryBezierTangents(int32_t vertexIndex, IPoint* before, VARIANT_BOOL* beforeLocked, IPoint* after,
                                        VARIANT_BOOL* afterLocked) = 0;
    virtual HRESULT PutBezierTangents(int32_t vertexIndex, IPoint* before, IPoint* after) = 0;
};

struct IConstructPath : Interface<IConstructPath> {
    static constexpr GUID Id = Uuid("E5DFF901-4420-55E4-8C93-1D82F5A9C3E8");

    // A copy of the source with one vertex pulled to `target`; two anchors hold the rest. They share a change of
    // height.
    virtual HRESULT ConstructRigidStretch(IPath* source, int32_t movedIndex, int32_t anchorIndex1, int32_t anchorIndex2,
                                          IPoint* target) = 0;
};

struct IRing : Interface<IRing, IPath> {
    static constexpr GUID Id = Uuid("592121AE-4CC8-11D1-834E-0000F8775BE9");

    virtual HRESULT IsExterior(VARIANT_BOOL* isExterior) = 0;                 // it runs clockwise
    virtual HRESULT Reshape(IPath* reshapePath, VARIANT_BOOL* reshaped) = 0;  // the shorter side gives way
    virtual HRESULT Close() = 0;
    // May run across the point where the ring closes.
    virtual HRESULT GetSubcurveEx(double from, double to, VARIANT_BOOL asRatio, VARIANT_BOOL counterClockwise,
                                  VARIANT_BOOL keepOrientation, ICurve** subcurve) = 0;
};

struct IRing2 : Interface<IRing2, IRing> {
    static constexpr GUID Id = Uuid("593EF394-CE68-5AC1-91DE-F061453E28C6");

    virtual HRESULT Cut(IPath* cutter, IGeometry** first, IGeometry** second) = 0;  // without the cutter's own values
};

}  // namespace ZEPH
