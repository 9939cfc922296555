#include "math/attributes/ValuesAlong.h"

#include "math/base/KahanSum.h"
#include "math/base/Numbers.h"

namespace ZEPH {

std::vector<double> ValuesOf(const PolycurveView& view, VertexAttributeType type) {
    if (type != kVertexID) {
        const std::span<const double> column = type == kVertexZ ? view.zs : view.ms;
        if (!column.empty()) return {column.begin(), column.end()};
        return std::vector<double>(view.points.size(), kNoValue);
    }
    std::vector<double> values(view.points.size(), kNoValue);
    for (size_t i = 0; i < view.ids.size(); ++i) {
        if (view.ids[i] != 0) values[i] = view.ids[i];
    }
    return values;
}

void PutValues(PolycurveData& data, VertexAttributeType type, std::span<const double> values) {
    if (type & ~data.attributes) return;
    if (type == kVertexZ) data.zs.assign(values.begin(), values.end());
    if (type == kVertexM) data.ms.assign(values.begin(), values.end());
    if (type != kVertexID) return;
    for (size_t i = 0; i < values.size(); ++i) data.ids[i] = HasValue(values[i]) ? ToInt32(values[i]) : 0;
}

std::vector<double> DistancesOfVertices(const PolycurveView& view, Measure measure, const Tolerances& tolerances) {
    std::vector<double> distances(view.points.size());
    KahanSum distance;
    size_t next = 0;
    for (const PolySegment& segment : Segments(view)) {
        for (; next <= segment.vertex; ++next) distances[next] = distance.Value();
        distance += LengthOf(view, segment, measure, tolerances);
    }
    for (; next < distances.size(); ++next) distances[next] = distance.Value();
    return distances;
}

// `onSource` are the distances of its vertices.
static VertexAttributeRecord AttributesAtDistance(const PolycurveView& source, std::span<const double> onSource,
                                                  double distance, bool beginsPart) {
    const double rounding = 1e-12 * onSource.back();
    const auto reached = std::ranges::lower_bound(onSource, distance - rounding);
    size_t vertex = static_cast<size_t>(reached - onSource.begin());
    if (onSource[vertex] > distance + rounding) {
        const double start = onSource[vertex - 1], ratio = (distance - start) / (onSource[vertex] - start);
        return Interpolate({source.AttributesAt(vertex - 1), source.AttributesAt(vertex)}, ratio, source.Attributes());
    }
    for (size_t next = vertex + 1; beginsPart && next < onSource.size(); ++next) {
        if (onSource[next] > distance + rounding) break;
        if (source.PartStart(source.PartOfVertex(next)) == next) vertex = next;
    }
    return source.AttributesAt(vertex);
}

std::vector<VertexAttributeRecord> AttributesFrom(const PolycurveView& source, const PolycurveView& view,
                                                  const Tolerances& tolerances) {
    const std::vector<double> distances = DistancesOfVertices(view, Measure::Plane, tolerances),
                              onSource = DistancesOfVertices(source, Measure::Plane, tolerances);
    std::vector<VertexAttributeRecord> records;
    records.reserve(distances.size());
    for (size_t part = 0; part < view.PartCount(); ++part) {
        for (size_t i = view.PartStart(part); i < view.PartEnd(part); ++i) {
            const double distance = distances[i] / distances.back() * onSource.back();
            const bool beginsPart = part > 0 && distances[i] == distances[view.PartStart(part)];
            records.push_back(AttributesAtDistance(source, onSource, distance, beginsPart));
        }
    }
    return records;
}

void InterpolateBetween(std::span<double> values, std::span<const double> distances, size_t from, size_t to) {
    const double length = distances[to] - distances[from];
    for (size_t i = from + 1; i < to; ++i) {
        const double ratio = length > 0 ? (distances[i] - distances[from]) / length : 0;
        values[i] = (1 - ratio) * values[from] + ratio * values[to];
    }
}

void InterpolateGaps(std::span<double> values, std::span<const double> distances, size_t first, size_t last) {
    for (size_t from = first, to = first + 1; to <= last; ++to) {
        if (!HasValue(values[to])) continue;
        InterpolateBetween(values, distances, from, to);
        from = to;
    }
}

void ExtrapolateBeyond(std::span<double> values, std::span<const double> distances, size_t from, size_t to,
                       Extrapolation direction) {
    const double length = distances[to] - distances[from], a = values[from], b = values[to];
    const double rate = length != 0 ? (b - a) / length : 0;
    if (direction != Extrapolation::After) {
        for (size_t i = 0; i < from; ++i) values[i] = a - rate * (distances[from] - distances[i]);
    }
    if (direction != Extrapolation::Before) {
        for (size_t i = to + 1; i < values.size(); ++i) values[i] = b + rate * (distances[i] - distances[to]);
    }
}

}  // namespace ZEPH
