// What the walks over segments and vertices, and along curves, need of a path, polyline or polygon.

#pragma once

#include "math/curves/AnySegment.h"
#include "zeph/Collections.h"
#include "zeph/ComPtr.h"
#include "zeph/Segments.h"

namespace ZEPH {

struct SegmentValue {
    AnySegment shape;
    SegmentAttributeBlock attributes;
};

struct VertexLocation {
    int32_t part, vertex;  // within the part
};

// Indexes are taken on trust, and whatever fails throws FailedCall. Vertices count over all parts.
class CurveSource {
public:
    virtual IGeometry* Geometry() = 0;
    virtual int32_t PartCount() = 0;

    virtual int32_t SegmentCountOfPart(int32_t part) = 0;
    virtual SegmentValue ValueOfSegment(int32_t part, int32_t segment) = 0;
    // The object that is this segment; null as long as the geometry hands out copies.
    virtual ComPtr<ISegment> SegmentObject(int32_t part, int32_t segment) = 0;
    virtual bool HandsOutCopies() = 0;

    virtual int32_t VertexCount() = 0;
    virtual VertexLocation LocateVertex(int32_t i) = 0;
    virtual void ShowVertexIn(int32_t i, IPoint& point) = 0;
    virtual VertexRecord ValueOfVertex(int32_t i) = 0;
    // The first and the last vertex of a ring are one. Caches of the geometry go.
    virtual void PutValueOfVertex(int32_t i, const VertexRecord& value) = 0;

protected:
    ~CurveSource() = default;
};

}  // namespace ZEPH
