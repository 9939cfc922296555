/*
 * Unites the buffers of all inputs into areas whose round edges stay true arcs. The planar core
 * returns points along circles, and an arc is rebuilt for each curved piece before the shape is
 * handed on.
 */
#include "operators/enginebridge/EngineBuffers.h"

#include <cmath>

namespace ZEPH::operators {

// The arcs between the ends of their pieces.
static EngineCurves ArcsOf(const topology::BufferShape& buffer) {
    EngineCurves arcs;
    arcs.reserve(buffer.shape.curves.size());
    for (const topology::CurvePiece& piece : buffer.shape.curves) {
        // A piece of count steps has count + 1 points: first 4 and count 3 take points 4 to 7,
        // both ends included.
        const std::span points = std::span(buffer.shape.points).subspan(piece.first, piece.count + 1);
        const WKSPoint centre = buffer.circles[static_cast<size_t>(piece.curve)].centre;
        const bool isCounterClockwise = piece.from > piece.to;
        arcs.push_back(points.front() == points.back()
                           ? FullCircle(centre, points.front(), isCounterClockwise)
                           : ArcAbout(centre, points.front(), points.back(), isCounterClockwise, false));
    }
    return arcs;
}

PolycurveData EngineBuffer(std::span<const EngineOperand> inputs, std::span<const double> distances,
                           ISpatialReference* reference, const topology::BufferStyle& style) {
    double farthest = 0;
    // Distances may be negative, so the largest size counts: -5 and 3 give 5, and no distances
    // give 0.
    for (double distance : distances) farthest = std::max(farthest, std::fabs(distance));
    const EngineJob job(reference, inputs, 0, farthest);
    topology::BufferShape buffer =
        topology::Buffers(job.Frame(), style, job.Progress()).Unite(job.Features(), distances);
    const EngineCurves arcs = ArcsOf(buffer);
    for (size_t i = 0; i < arcs.size(); ++i) {
        // ArcsOf has to run before this, as it reads curve as the index of a circle and from and
        // to as the direction. From here on each piece has the arc of its own index and covers it
        // from end to end.
        topology::CurvePiece& piece = buffer.shape.curves[i];
        piece.curve = static_cast<int32_t>(i);
        piece.from = 0;
        piece.to = 1;
    }
    return FromEngine(std::move(buffer.shape), arcs, 0, true);
}

}  // namespace ZEPH::operators
