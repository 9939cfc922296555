// The segments of a path. They are plain arrays until somebody brings a segment object or asks for one. From then on the
// object is the segment: whoever changes it changes the path.
//
// Neighbouring segments share a vertex. When a caller moves the end of one of them, the vertex goes along, and Reconnect
// lets the other follow. Only segments that did not meet when they were brought stay apart; the vertex between them lies
// where the later one starts.
//
// Indexes are taken on trust. Whatever fails throws FailedCall or std::bad_alloc.

#pragma once

#include <atomic>
#include <utility>

#include "geometry/base/VertexArrays.h"
#include "math/polycurves/PolycurveData.h"
#include "zeph/ComPtr.h"
#include "zeph/Segments.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class SegmentStore {
public:
    // The reference is the owner's; every segment object shares it.
    explicit SegmentStore(const ComPtr<ISpatialReference2>& reference) : reference_(reference) {}
    SegmentStore(const SegmentStore&) = delete;
    SegmentStore& operator=(const SegmentStore&) = delete;

    size_t PointCount() const { return vertices_.Count(); }
    size_t SegmentCount() const { return PointCount() > 0 ? PointCount() - 1 : 0; }
    uint32_t Awareness() const { return awareness_; }  // mask of VertexAttributeType
    bool HasObjects() const { return !objects_.empty(); }
    bool HasCurves() const;

    // As one part, with the attributes that the path is aware of. Lives until the next call of any method.
    PolycurveView View();
    // The same with all values, aware of them or not.
    PolycurveView ViewOfAll() { return ViewOver(Current()); }
    const VertexArrays& Vertices() { return Current(); }

    VertexRecord VertexAt(size_t i) const;
    VertexRecord StartOf(size_t segment) const;
    VertexRecord EndOf(size_t segment) const;
    AnySegment ShapeAt(size_t segment) const;
    SegmentAttributeBlock AttributesOfSegment(size_t segment) const;

    // The object that is this segment, and one to ask questions of, which may be a copy.
    ComPtr<ISegment> SegmentAt(size_t segment);
    ComPtr<ISegment> Readable(size_t segment) const;

    // The first part of a polycurve takes the place of all segments. Its attributes are values; awareness stays.
    void Assign(PolycurveData data);
    void Assign(VertexArrays vertices, std::vector<CurveRecord> curves = {});
    void Clear() { Assign(VertexArrays()); }

    // Lines take the place of what is removed. A segment whose end moves keeps its kind.
    void ReplaceVertices(size_t first, size_t removed, VertexArrays inserted);
    // The segments come with their own ends. They take over reference and awareness.
    void ReplaceSegments(size_t first, size_t removed, std::vector<ComPtr<ISegment>> inserted);

    // Each of the two segments that meet here follows by the rule of its kind.
    void PutVertex(size_t i, const VertexRecord& vertex);
    void Reconnect();
    void PutAttribute(size_t i, VertexAttributeType type, double value);
    // Another shape between the same ends. An object stays the segment when it can take the shape.
    void PutShape(size_t segment, const AnySegment& shape);
    void Reverse();
    void Move(double dx, double dy);

    // Changes the attributes of all vertices, by the arrays of all or those of an object's two ends.
    template <class Change>
    void EditAttributes(Change&& change) {
        change(vertices_);
        for (const auto& object : objects_) {
            if (!object) continue;
            VertexArrays ends = EndsOf(*object);
            change(ends);
            PutAttributesOf(*object, ends);
        }
    }
    // For paths of nothing but plain lines.
    bool IsPlain() const { return objects_.empty() && curves_.empty(); }
    void PutVertices(VertexArrays vertices) { vertices_ = std::move(vertices); }
    // For all others: each segment is changed on a copy, and when all have gone well, the path takes them over.
    template <class Change>
    void ChangeEach(Change&& change) {
        std::vector<ComPtr<ISegment>> changed(SegmentCount());
        for (size_t i = 0; i < changed.size(); ++i) {
            changed[i] = CopyOf(i);
            Check(change(*changed[i]));
        }
        TakeOver(changed);
    }

    void PutAwareness(uint32_t mask);
    void ShareReference();  // after the owner has got another one

    uint64_t MemoryInUse() const;

    // For those who remember how many vertices some paths have: these counts hold until Recounts() answers another
    // number.
    size_t CountToRemember() {
        isCountRemembered_ = true;
        return PointCount();
    }
    static uint64_t Recounts() { return recounts_.load(std::memory_order_relaxed); }

private:
    ISegment* ObjectAt(size_t segment) const { return objects_.empty() ? nullptr : objects_[segment].Get(); }
    const CurveRecord* CurveAt(size_t segment) const;
    ComPtr<ISegment> CopyOf(size_t segment) const;
    void PutRecord(size_t segment, const AnySegment& shape);
    void MoveEnd(size_t segment, bool atTo, const VertexRecord& vertex);
    void TakeOver(const std::vector<ComPtr<ISegment>>& changed);
    void Connect(size_t vertex);
    AnySegment ShapeBetween(size_t segment, const WKSPoint& from, const WKSPoint& to) const;
    void CountChanges() {
        if (std::exchange(isCountRemembered_, false)) recounts_.fetch_add(1, std::memory_order_relaxed);
    }
    void Adopt(ISegment& segment) const;
    void ShiftCurves(size_t first, size_t removed, size_t inserted);
    void ReadObjects();
    VertexArrays& Current();
    PolycurveView ViewOver(const VertexArrays& vertices) const;

    static VertexArrays EndsOf(ISegment& segment);
    static void PutAttributesOf(ISegment& segment, const VertexArrays& ends);

    const ComPtr<ISpatialReference2>& reference_;
    uint32_t awareness_ = 0;
    // Where the vertices were when the path last changed by itself; empty between objects that do not meet.
    VertexArrays vertices_;
    std::vector<CurveRecord> curves_;        // of segments without an object
    std::vector<ComPtr<ISegment>> objects_;  // empty, or one for each segment, mostly null

    // All of it as it is now, when there are objects.
    VertexArrays readVertices_;
    std::vector<CurveRecord> readCurves_;

    bool isCountRemembered_ = false;
    static inline std::atomic<uint64_t> recounts_ = 0;
};

}  // namespace ZEPH
