#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

void PolycurveData::ClosePart() {
    const auto first = static_cast<size_t>(partStarts.back());
    if (first == points.size() || points[first] == points.back()) return;
    Add(points[first], View().AttributesAt(first));
}

void PolycurveData::DropLastPart() {
    const auto start = static_cast<size_t>(partStarts.back());
    partStarts.pop_back();
    points.resize(start);
    if (attributes & kVertexZ) zs.resize(start);
    if (attributes & kVertexM) ms.resize(start);
    if (attributes & kVertexID) ids.resize(start);
    while (!curves.empty() && static_cast<size_t>(curves.back().start) >= start) curves.pop_back();
}

template <class T>
static void PutColumn(std::vector<T>& column, bool wanted, size_t count, T none) {
    if (wanted) column.resize(count, none);
    else column = {};
}

void PolycurveData::PutAttributes(uint32_t mask) {
    PutColumn(zs, mask & kVertexZ, points.size(), kNoValue);
    PutColumn(ms, mask & kVertexM, points.size(), kNoValue);
    PutColumn(ids, mask & kVertexID, points.size(), 0);
    attributes = mask;
}

template <class T>
static void AppendColumn(std::vector<T>& column, std::span<const T> source, size_t first, size_t end, T none) {
    if (source.empty()) column.insert(column.end(), end - first, none);
    else column.insert(column.end(), source.begin() + first, source.begin() + end);
}

void PolycurveData::AppendParts(const PolycurveView& source, size_t firstPart, size_t endPart) {
    if (firstPart >= endPart) return;
    if (const uint32_t all = attributes | source.Attributes(); all != attributes) PutAttributes(all);
    const size_t first = source.PartStart(firstPart), end = source.PartEnd(endPart - 1);
    const auto shift = static_cast<int32_t>(points.size()) - static_cast<int32_t>(first);
    for (size_t part = firstPart; part < endPart; ++part) partStarts.push_back(source.partStarts[part] + shift);
    for (const CurveRecord& curve : source.CurvesFrom(first, end)) {
        curves.push_back({curve.start - source.curveOffset + shift, curve.content});
    }
    points.insert(points.end(), source.points.begin() + first, source.points.begin() + end);
    if (attributes & kVertexZ) AppendColumn(zs, source.zs, first, end, kNoValue);
    if (attributes & kVertexM) AppendColumn(ms, source.ms, first, end, kNoValue);
    if (attributes & kVertexID) AppendColumn(ids, source.ids, first, end, 0);
}

void PolycurveData::AppendReversedPart(const PolycurveView& source, size_t part, const Tolerances& tolerances) {
    const size_t first = points.size(), curveCount = curves.size();
    AppendParts(source, part, part + 1);
    const auto reverse = [first](auto& column) {
        if (!column.empty()) std::reverse(column.begin() + first, column.end());
    };
    reverse(points);
    reverse(zs);
    reverse(ms);
    reverse(ids);
    for (size_t i = curveCount; i < curves.size(); ++i) {
        CurveRecord& curve = curves[i];
        // It starts where it ended.
        const size_t start = points.size() - 2 - (static_cast<size_t>(curve.start) - first);
        const PolySegment forward{.from = points[start + 1], .to = points[start], .curve = &curve};
        curve = VisitCore(forward, tolerances, [start](auto core) {
            core.Reverse();
            return RecordOf(core, start);
        });
    }
    std::reverse(curves.begin() + curveCount, curves.end());
}

void PolycurveData::Clear() { *this = {.attributes = attributes, .areas = areas}; }

void PolycurveData::ShrinkToFit() {
    points.shrink_to_fit();
    zs.shrink_to_fit();
    ms.shrink_to_fit();
    ids.shrink_to_fit();
    partStarts.shrink_to_fit();
    curves.shrink_to_fit();
}

size_t PolycurveData::BytesInUse() const {
    const auto bytes = [](const auto& column) { return column.capacity() * sizeof column[0]; };
    return bytes(points) + bytes(zs) + bytes(ms) + bytes(ids) + bytes(partStarts) + bytes(curves);
}

PolycurveData CopyOf(const PolycurveView& view) {
    PolycurveData copy{.attributes = view.Attributes(), .areas = view.areas};
    copy.points.reserve(view.points.size());
    copy.Append(view);
    return copy;
}

PolycurveData RunOf(const PolycurveView& view, size_t firstVertex, size_t endVertex) {
    const int32_t start[] = {static_cast<int32_t>(firstVertex)};
    PolycurveView run = view;
    run.partStarts = start;
    run.points = view.points.first(endVertex);
    run.curves = view.CurvesFrom(firstVertex, endVertex - 1);
    PolycurveData data{.attributes = view.Attributes(), .areas = view.areas};
    data.AppendParts(run, 0, 1);
    return data;
}

PolycurveData WithRingsClosed(const PolycurveView& view) {
    PolycurveData closed{.attributes = view.Attributes(), .areas = view.areas};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        closed.AppendParts(view, part, part + 1);
        closed.ClosePart();
    }
    return closed;
}

PolycurveData Reversed(const PolycurveView& view, const Tolerances& tolerances) {
    PolycurveData reversed{.attributes = view.Attributes(), .areas = view.areas};
    reversed.points.reserve(view.points.size());
    for (size_t part = view.PartCount(); part-- > 0;) reversed.AppendReversedPart(view, part, tolerances);
    return reversed;
}

}  // namespace ZEPH
