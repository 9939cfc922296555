// Polylines and polygons as a network, and the cursor that walks it.

#pragma once

#include "geometry/points/Point.h"
#include "operators/segmentgraph/EdgeNetwork.h"
#include "runtime/Object.h"
#include "zeph/ClassIds.h"
#include "zeph/SegmentGraph.h"

namespace ZEPH {

class SegmentGraph final : public Object<SegmentGraph, ISegmentGraph, ISegmentGraphImpl> {
public:
    static constexpr ClassInfo kClass{CLSID_SegmentGraph, u"SegmentGraph", u"\"zeph.SegmentGraph\""};

    SegmentGraph();
    ~SegmentGraph();

    // For its cursors
    const operators::EdgeNetwork& Network() const { return network_; }
    uint32_t LoadNumber() const { return load_; }  // another one whenever the edges become others
    ISpatialReference* Reference() const { return reference_.Get(); }
    double Tolerance() const { return tolerance_; }

    // ISegmentGraph
    HRESULT CreateCursor(IPoint* point, ISegmentGraphCursor** cursor) override;
    HRESULT Load(IEnumGeometry* geometries, VARIANT_BOOL labelAreas, VARIANT_BOOL keepSegments) override;
    HRESULT SetEmpty() override;
    HRESULT GetExtent(IEnvelope** extent) override;

    // ISegmentGraphImpl
    HRESULT LoadPolycurve(IGeometry* polycurve) override;
    HRESULT SnapToFreeEnd(IPoint* point, IPoint** snapped) override;

private:
    void Become(operators::EdgeNetwork network, ISpatialReference* reference, double tolerance);

    operators::EdgeNetwork network_;
    std::vector<WKSPoint> freeEnds_;  // of the parts of a polycurve
    ComPtr<ISpatialReference> reference_;
    double tolerance_ = kNoValue;
    uint32_t load_ = 0;
};

// Belongs to a graph, which it keeps alive. When that has been loaded anew, all it answers is that it is empty.
class SegmentGraphCursor final : public Object<SegmentGraphCursor, ISegmentGraphCursor> {
public:
    static constexpr ClassInfo kClass{Uuid("03082AA9-FAD5-52FC-9614-617C2DBA5F39"), u"SegmentGraphCursor",
                                      u"\"zeph.SegmentGraphCursor\""};

    explicit SegmentGraphCursor(SegmentGraph& graph);
    ~SegmentGraphCursor();

    HRESULT GetLocation(IPoint** location) override;
    HRESULT QueryLocation(IPoint* location) override;
    HRESULT GetTracePolyline(IPolyline** trace) override;
    HRESULT MoveTo(IPoint* point, VARIANT_BOOL* isComplete) override;
    HRESULT FinishMoveTo(IPoint* point) override;
    HRESULT RestartAt(IPoint* point) override;

private:
    using End = operators::EdgeNetwork::End;
    static constexpr End kNone = UINT32_MAX;

    struct Location {
        uint32_t edge = 0;
        double ratio = 0;  // along the edge
        WKSPoint point = kEmptyPoint;
        double distance = kNoValue;  // from the query point
    };
    // From one edge to the next one, through the node that both ends lie at.
    struct Step {
        End left, entered;  // `entered` is none as long as the choice at a junction is open
        uint32_t From() const { return left / 2; }
    };
    struct Choice {
        Step step;
        bool isJunction = false;  // more than two edges meet there
    };

    template <class Work>
    HRESULT Walk(IPoint* point, Work&& work);
    Location NearestOn(uint32_t edge, const WKSPoint& p) const;
    Choice NearestNeighbour(const WKSPoint& p) const;
    double WayThrough(const Step& step, const WKSPoint& p) const;  // from here to the nearest position to the point
    void Enter(const Step& step);
    bool IsPending() const { return !steps_.empty() && steps_.back().entered == kNone; }
    ComPtr<Point> PointHere() const;

    ComPtr<SegmentGraph> graph_;
    const uint32_t load_;
    Location start_, current_;
    std::vector<Step> steps_;
};

}  // namespace ZEPH
