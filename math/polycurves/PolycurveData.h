// The arrays of a polycurve. Algorithms fill them with results, vertex by vertex or part by part:
//
//     PolycurveData result{.attributes = view.Attributes(), .areas = true};
//     result.StartPart();
//     for (...) result.Add(point);
//     result.AddCurve(arc);      from the last vertex on; its end becomes the next
//     result.ClosePart();

#pragma once

#include <vector>

#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

struct PolycurveData {
    uint32_t attributes = 0;  // mask of VertexAttributeType: the arrays that are as long as the points
    bool areas = false;       // the parts are rings
    std::vector<WKSPoint> points{};
    std::vector<double> zs{}, ms{};
    std::vector<int32_t> ids{}, partStarts{};
    std::vector<CurveRecord> curves{};

    PolycurveView View() const { return {points, zs, ms, ids, partStarts, curves, 0, areas}; }
    bool IsEmpty() const { return points.empty(); }

    void StartPart() { partStarts.push_back(static_cast<int32_t>(points.size())); }
    void Add(const WKSPoint& point) {
        if (attributes) Add(point, VertexAttributeRecord{});
        else points.push_back(point);
    }
    // Of the values, those that this polycurve has arrays for.
    void Add(const WKSPoint& point, const VertexAttributeRecord& values) {
        points.push_back(point);
        if (attributes & kVertexZ) zs.push_back(values.z);
        if (attributes & kVertexM) ms.push_back(values.m);
        if (attributes & kVertexID) ids.push_back(values.id);
    }
    // From the last vertex, where the curve must start, to a new one. A line is no more than that vertex.
    template <SegmentCore S>
    void AddCurve(const S& curve, const VertexAttributeRecord& valuesAtEnd = {}) {
        if constexpr (S::kType != GeometryTypeCode::Line) curves.push_back(RecordOf(curve, points.size() - 1));
        Add(curve.to, valuesAtEnd);
    }
    void AddCurve(const AnySegment& segment, const VertexAttributeRecord& valuesAtEnd = {}) {
        std::visit([&](const auto& core) { AddCurve(core, valuesAtEnd); }, segment);
    }
    // Repeats the first vertex of the part, unless the last one lies there.
    void ClosePart();
    void DropLastPart();

    // Vertices get no values for attributes that are new, and lose those that go.
    void PutAttributes(uint32_t mask);

    // Whole parts of another polycurve, with their curves and attributes.
    void AppendParts(const PolycurveView& source, size_t firstPart, size_t endPart);
    void Append(const PolycurveView& source) { AppendParts(source, 0, source.PartCount()); }
    // The part runs the other way round.
    void AppendReversedPart(const PolycurveView& source, size_t part, const Tolerances& tolerances);

    void Clear();  // keeps `attributes` and `areas`
    void ShrinkToFit();
    size_t BytesInUse() const;
};

PolycurveData CopyOf(const PolycurveView& view);
// Callers may have left out the last vertex of a ring, which repeats the first.
PolycurveData WithRingsClosed(const PolycurveView& view);
// Some neighbouring vertices of one part, with the curves between them.
PolycurveData RunOf(const PolycurveView& view, size_t firstVertex, size_t endVertex);

// The same, the other way round: the last part comes first.
PolycurveData Reversed(const PolycurveView& view, const Tolerances& tolerances);

}  // namespace ZEPH
