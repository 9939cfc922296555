/*
 * Cuts stretches out of a curve and sets vertices of one polycurve onto those of another. Vertices
 * are counted through the whole polycurve, not within a part, and attributes go along just where
 * the target keeps such values.
 */
#include "math/polycurves/Stretches.h"

namespace ZEPH {

PolycurveData AsOneLine(const PolycurveView& path) {
    PolycurveData line = CopyOf(path);
    // No vertex is added: without the later starts, the last vertex of one part and the first of
    // the next simply become neighbours.
    if (line.partStarts.size() > 1) line.partStarts = {0};
    return line;
}

PolycurveData StretchBetween(const PolycurveView& view, const SplitRequest& from, const SplitRequest& to,
                             double tolerance, const Tolerances& tolerances) {
    PolycurveData split = CopyOf(view);
    const std::vector<SplitResult> ends = SplitAt(split, {from, to}, false, tolerance, tolerances);
    const auto start = static_cast<size_t>(split.partStarts[ends[0].part]);
    // The split vertices are numbered within their part, hence the start. The end is exclusive:
    // cuts at vertices 2 and 5 give vertices 2 to 5.
    return RunOf(split.View(), start + ends[0].vertex, start + ends[1].vertex + 1);
}

void MoveVertexTo(PolycurveData& line, size_t vertex, const PolycurveView& other, size_t otherVertex) {
    const VertexAttributeRecord values = other.AttributesAt(otherVertex);
    line.points[vertex] = other.points[otherVertex];
    if (line.attributes & kVertexZ) line.zs[vertex] = values.z;
    if (line.attributes & kVertexM) line.ms[vertex] = values.m;
    if (line.attributes & kVertexID) line.ids[vertex] = values.id;
}

void MoveEndTo(PolycurveData& part, bool atTo, const PolycurveView& other, size_t vertex) {
    MoveVertexTo(part, atTo ? part.points.size() - 1 : 0, other, vertex);
}

void FillMissing(PolycurveData& line, size_t vertex, VertexAttributeRecord others) {
    VertexAttributeRecord values = line.View().AttributesAt(vertex);
    FillMissingAttributes(values, others);
    if (!line.zs.empty()) line.zs[vertex] = values.z;
    if (!line.ms.empty()) line.ms[vertex] = values.m;
    if (!line.ids.empty()) line.ids[vertex] = values.id;
}

}  // namespace ZEPH
