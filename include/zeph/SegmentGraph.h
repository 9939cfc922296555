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
    static constexpr GUID Id = Uuid("55C0EAAD-2A5A-5F12-9B11-2EA4F6B9B1DD");

    virtual HRESULT GetLocation(IPoint** location) = 0;
    virtual HRESULT QueryLocation(IPoint* location) = 0;
    virtual HRESULT GetTracePolyline(IPolyline** trace) = 0;  // from where the cursor began
    // By one edge at most, so steps want to be shorter than the shortest edge. Where three or more edges meet, the step
    // is not complete: FinishMoveTo chooses one.
    virtual HRESULT MoveTo(IPoint* point, VARIANT_BOOL* isComplete) = 0;
    virtual HRESULT FinishMoveTo(IPoint* point) = 0;
    virtual HRESULT RestartAt(IPoint* point) = 0;
};

struct ISegmentGraph : Interface<ISegmentGraph> {
    static constexpr GUID Id = Uuid("74DC4BCD-FE42-5331-B48E-0228EC2A62C5");

    virtual HRESULT CreateCursor(IPoint* point, ISegmentGraphCursor** cursor) = 0;  // at the nearest point
    // Polylines and polygons, cut wherever they meet. They stay as they are: the graph has lines of its own, whatever
    // keepSegments says. These have no areas to label.
    virtual HRESULT Load(IEnumGeometry* geometries, VARIANT_BOOL labelAreas, VARIANT_BOOL keepSegments) = 0;
    virtual HRESULT SetEmpty() = 0;
    virtual HRESULT GetExtent(IEnvelope** extent) = 0;
};

struct ISegmentGraphImpl : Interface<ISegmentGraphImpl> {
    static constexpr GUID Id = Uuid("C0333B32-A6AF-5450-BFF0-CA0A698DEDC3");

    // Only where its parts begin or end at each other, not where they cross.
    virtual HRESULT LoadPolycurve(IGeometry* polycurve) = 0;
    virtual HRESULT SnapToFreeEnd(IPoint* point, IPoint** snapped) = 0;  // of a part; null when there is none
};

}  // namespace ZEPH
