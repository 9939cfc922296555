// Polylines, polygons, paths and rings as plain arrays: what every algorithm on them runs on.
//
//     for (const PolySegment& segment : Segments(view)) ...             all segments, as values
//     for (const WKSPoint& p : view.Part(i)) ...                        the vertices of one part
//     VisitCore(segment, tolerances, [](const auto& core) { ... });     the mathematics of its kind
//
// A view refers to arrays that somebody else holds; PolycurveData holds them. Where a view HasCurves() not, its segments
// are the lines between neighbouring vertices of a part, and a loop over Part(i) is the fastest way through.

#pragma once

#include <algorithm>
#include <array>
#include <cstring>
#include <iterator>
#include <span>
#include <tuple>

#include "math/curves/AnySegment.h"

namespace ZEPH {

// The curve that takes the place of the line from one vertex to the next.
struct CurveRecord {
    int32_t start;                    // index of the vertex that it starts at
    std::array<uint8_t, 48> content;  // as SegmentCore::WriteRecord leaves it

    uint32_t Kind() const {  // S::kRecordKind
        uint32_t kind;
        std::memcpy(&kind, content.data(), sizeof kind);
        return kind;
    }

    // Which tangents of a Bezier curve a caller has locked stands behind its record, as files have no place for it.
    void PutLocks(const BezierCore& curve) {
        content[kLocks] = curve.keepsFromTangent;
        content[kLocks + 1] = curve.keepsToTangent;
    }
    BezierCore WithLocks(BezierCore curve) const {
        curve.keepsFromTangent = content[kLocks] != 0;
        curve.keepsToTangent = content[kLocks + 1] != 0;
        return curve;
    }

private:
    static constexpr size_t kLocks = BezierCore::kRecordSize;
};
static_assert(CircularArcCore::kRecordSize <= 48 && BezierCore::kRecordSize + 2 <= 48 &&
              EllipticArcCore::kRecordSize <= 48);

template <SegmentCore S>
CurveRecord RecordOf(const S& curve, size_t start) {
    CurveRecord record{static_cast<int32_t>(start), {}};
    curve.WriteRecord(record.content.data());
    if constexpr (std::is_same_v<S, BezierCore>) record.PutLocks(curve);
    return record;
}

struct PolycurveView {
    std::span<const WKSPoint> points;
    std::span<const double> zs, ms;       // empty, or as long as the points
    std::span<const int32_t> ids;         // the same
    std::span<const int32_t> partStarts;  // index of the first vertex of each part; the first is 0
    std::span<const CurveRecord> curves;  // in order along the vertices
    int32_t curveOffset = 0;              // what their `start` counts too much; see CurveStart
    // The parts are rings: areas, whose last vertex repeats the first. Otherwise they are paths.
    bool areas = false;
    // Attributes whose values only come along, as the polycurve is not aware of them: no algorithm decides by them.
    uint8_t hidden = 0;

    bool IsEmpty() const { return points.empty(); }
    bool HasCurves() const { return !curves.empty(); }
    // Mask of VertexAttributeType: those that have an array.
    uint32_t Attributes() const { return kVertexZ * !zs.empty() | kVertexM * !ms.empty() | kVertexID * !ids.empty(); }
    uint32_t Awareness() const { return Attributes() & ~uint32_t{hidden}; }

    size_t PartCount() const { return partStarts.size(); }
    size_t PartStart(size_t part) const { return static_cast<size_t>(partStarts[part]); }
    size_t PartEnd(size_t part) const {  // one past its last vertex
        return part + 1 < partStarts.size() ? static_cast<size_t>(partStarts[part + 1]) : points.size();
    }
    std::span<const WKSPoint> Part(size_t part) const {
        return points.subspan(PartStart(part), PartEnd(part) - PartStart(part));
    }
    size_t PartOfVertex(size_t vertex) const;
    PolycurveView PartView(size_t part) const;  // as a polycurve of its own

    size_t SegmentCountOfPart(size_t part) const {
        const size_t vertices = PartEnd(part) - PartStart(part);
        return vertices > 0 ? vertices - 1 : 0;
    }
    size_t SegmentCount() const;

    size_t CurveStart(const CurveRecord& curve) const { return static_cast<size_t>(curve.start - curveOffset); }
    const CurveRecord* CurveAt(size_t vertex) const;  // null when a line starts there
    std::span<const CurveRecord> CurvesFrom(size_t firstVertex, size_t endVertex) const;

    VertexAttributeRecord AttributesAt(size_t vertex) const {
        VertexAttributeRecord record{.presence = static_cast<uint8_t>(Awareness())};
        if (!zs.empty()) record.z = zs[vertex];
        if (!ms.empty()) record.m = ms[vertex];
        if (!ids.empty()) record.id = ids[vertex];
        return record;
    }
    WKSPointZ PointZ(size_t vertex) const {
        return {points[vertex].x, points[vertex].y, zs.empty() ? kNoValue : zs[vertex]};
    }
};

// Segments

struct PolySegment {
    WKSPoint from, to;
    const CurveRecord* curve = nullptr;  // null for a line
    uint32_t vertex = 0;                 // the one at `from`; that at `to` is the next
    uint32_t part = 0, index = 0;        // the index counts within the part
    bool isLast = false;                 // of its part

    bool IsLine() const { return !curve; }
};

inline SegmentAttributeBlock AttributesOf(const PolycurveView& view, const PolySegment& segment) {
    return {view.AttributesAt(segment.vertex), view.AttributesAt(segment.vertex + 1)};
}

// Calls visit(core) with the LineCore, CircularArcCore, BezierCore or EllipticArcCore that the segment is.
template <class Visit>
decltype(auto) VisitCore(const PolySegment& segment, const Tolerances& tolerances, Visit&& visit) {
    const auto& [from, to] = std::tie(segment.from, segment.to);
    if (segment.curve) {
        const uint8_t* record = segment.curve->content.data();
        switch (segment.curve->Kind()) {
            case CircularArcCore::kRecordKind: return visit(CircularArcCore::FromRecord(from, to, record, tolerances));
            case BezierCore::kRecordKind:
                return visit(segment.curve->WithLocks(BezierCore::FromRecord(from, to, record, tolerances)));
            case EllipticArcCore::kRecordKind: return visit(EllipticArcCore::FromRecord(from, to, record, tolerances));
        }
    }
    return visit(LineCore{from, to});
}
inline AnySegment CoreOf(const PolySegment& segment, const Tolerances& tolerances) {
    return VisitCore(segment, tolerances, [](const auto& core) -> AnySegment { return core; });
}

PolySegment SegmentAt(const PolycurveView& view, size_t part, size_t index);
PolySegment SegmentFrom(const PolycurveView& view, size_t vertex);  // not the last one of its part

// All segments of a view, or of some parts, in order. Parts of a single vertex have none.
class Segments {
public:
    explicit Segments(const PolycurveView& view) : Segments(view, 0, view.PartCount()) {}
    Segments(const PolycurveView& view, size_t firstPart, size_t endPart)
        : view_(view), firstPart_(firstPart), endPart_(endPart) {}

    class Iterator {
    public:
        using value_type = PolySegment;
        using difference_type = std::ptrdiff_t;

        Iterator() = default;
        Iterator(const PolycurveView& view, size_t firstPart, size_t endPart) : view_(&view), endPart_(endPart) {
            EnterPart(firstPart);
        }

        const PolySegment& operator*() const { return segment_; }
        const PolySegment* operator->() const { return &segment_; }
        Iterator& operator++() {
            if (segment_.isLast) {
                EnterPart(segment_.part + 1);
            } else {
                ++segment_.index;
                segment_.from = segment_.to;
                StartAt(segment_.vertex + 1);
            }
            return *this;
        }
        Iterator operator++(int) {
            Iterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(std::default_sentinel_t) const { return segment_.part >= endPart_; }
        bool operator==(const Iterator& other) const { return segment_.vertex == other.segment_.vertex; }

    private:
        void EnterPart(size_t part) {
            while (part < endPart_ && view_->PartEnd(part) < view_->PartStart(part) + 2) ++part;
            segment_.part = static_cast<uint32_t>(part);
            if (part >= endPart_) return;
            segment_.index = 0;
            lastStart_ = static_cast<uint32_t>(view_->PartEnd(part) - 2);
            const size_t start = view_->PartStart(part);
            nextCurve_ = view_->CurvesFrom(start, view_->PartEnd(part));
            segment_.from = view_->points[start];
            StartAt(static_cast<uint32_t>(start));
        }
        void StartAt(uint32_t vertex) {
            segment_.vertex = vertex;
            segment_.to = view_->points[vertex + 1];
            segment_.isLast = vertex == lastStart_;
            segment_.curve = nullptr;
            if (!nextCurve_.empty() && view_->CurveStart(nextCurve_.front()) == vertex) [[unlikely]] {
                segment_.curve = &nextCurve_.front();
                nextCurve_ = nextCurve_.subspan(1);
            }
        }

        const PolycurveView* view_ = nullptr;
        size_t endPart_ = 0;
        uint32_t lastStart_ = 0;  // the vertex where the last segment of the part starts
        std::span<const CurveRecord> nextCurve_;
        PolySegment segment_;
    };

    Iterator begin() const { return {view_, firstPart_, endPart_}; }
    std::default_sentinel_t end() const { return {}; }

private:
    PolycurveView view_;  // a copy, as the one given may be a temporary
    size_t firstPart_, endPart_;
};

}  // namespace ZEPH
