/*
 * Divides a polygon by lines and gathers the resulting parts into one value per label, in the
 * order in which the labels first appear.
 */
#include "operators/enginebridge/EngineCut.h"

#include "platform/topology/operations/Overlay.h"

namespace ZEPH::operators {

std::vector<PolycurveData> EngineCutPolygonWithLines(const EngineOperand& polygon, const EngineOperand& cutter,
                                                     ISpatialReference* reference, uint32_t attributes) {
    const EngineOperand operands[] = {polygon, cutter};
    const EngineJob job(reference, operands, attributes);
    topology::Shape shape = topology::Cut(job.Frame(), job.Features()[0], job.Feature(1), job.Progress());
    // The labels are copied out before the shape is moved into Take. They are matched to the parts
    // of the result by index, so Take has to keep the parts in number and order.
    std::vector<uint32_t> labels;
    for (const topology::Part& part : shape.parts) labels.push_back(part.label);
    const PolycurveData all = job.Take(std::move(shape), topology::Kind::Area);

    std::vector<PolycurveData> pieces;
    std::vector<uint32_t> pieceLabels;
    for (size_t part = 0; part < labels.size(); ++part) {
        // Labels 3, 3, 7, 3 give two pieces: parts 0, 1 and 3, then part 2.
        auto piece = static_cast<size_t>(std::ranges::find(pieceLabels, labels[part]) - pieceLabels.begin());
        if (piece == pieces.size()) {
            pieceLabels.push_back(labels[part]);
            pieces.push_back({.attributes = all.attributes, .areas = true});
        }
        pieces[piece].AppendParts(all.View(), part, part + 1);
    }
    return pieces;
}

}  // namespace ZEPH::operators
