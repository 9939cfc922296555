// Lines as a network: edges that meet only at nodes, and a cursor that follows a moving point along them.
//
//     auto graph = CreateObject<ISegmentGraph>(CLSID_SegmentGraph);
//     graph->Load(roads, VARIANT_FALSE, VARIANT_TRUE);
//     ComPtr<ISegmentGraphCursor> cursor;
//     graph->CreateCursor(start, cursor.Receive());
//     cursor->MoveTo(mouse, &isComplete);              // for each new position
//     cursor->GetTracePolyline(route.Receive());

#pragma once

#include "zeph/Guid.h"
#include "zeph/Types.h"

namespace ZEPH {

struct IEnumGeometry;
struct IEnvelope;
struct IGeometry;
struct IPoint;
struct IPolyline;

struct ISegmentGraphCursor : Interface<ISegmentGraphCursor> {
    static constexpr GUID Id = Uuid("739A6BF2-EF85-5BF8-B595-3AB525D5FDCC");

    virtual HRESULT GetLocation(IPoint** location) = 0;
    virtual HRESULT QueryLocation(IPoint* location) = 0;
    virtual HRESULT GetTracePolyline(IPolyline** trace) = 0;  // from where the cursor began
    // By one edge at most. Where three or more edges meet, the step is not complete: FinishMoveTo chooses one.
    virtual HRESULT MoveTo(IPoint* point, VARIANT_BOOL* isComplete) = 0;
    virtual HRESULT FinishMoveTo(IPoint* point) = 0;
    virtual HRESULT RestartAt(IPoint* point) = 0;
};

struct ISegmentGraph : Interface<ISegmentGraph> {
    static constexpr GUID Id = Uuid("5FEEA4A2-3B82-5315-8389-85A14CFF7DA9");

    virtual HRESULT CreateCursor(IPoint* point, ISegmentGraphCursor** cursor) = 0;  // at the nearest place
    // Polylines and polygons, cut wherever they meet. They stay as they are.
    virtual HRESULT Load(IEnumGeometry* geometries, VARIANT_BOOL labelAreas, VARIANT_BOOL keepSegments) = 0;
    virtual HRESULT SetEmpty() = 0;
    virtual HRESULT GetExtent(IEnvelope** extent) = 0;
};

struct ISegmentGraphImpl : Interface<ISegmentGraphImpl> {
    static constexpr GUID Id = Uuid("0BFBBDC7-9FA7-5FB3-905B-6B320AB224E6");

    // Only where its parts begin or end at each other, not where they cross.
    virtual HRESULT LoadPolycurve(IGeometry* polycurve) = 0;
    virtual HRESULT SnapToFreeEnd(IPoint* point, IPoint** snapped) = 0;  // of a part; null when there is none
};

}  // namespace ZEPH
