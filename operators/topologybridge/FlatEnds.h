// Flat-ended buffers of lines with narrow arcs, on both sides at once. An arc is narrow if its radius is less than the distance, or
// hardly more.
//
// The buffer is the union of those of the line's pieces, and of a sector on both sides of each corner. Beside a narrow arc lies a
// sector of a ring, or of a disc where the distance reaches the arc's centre. What reaches beyond that is the opposite sector.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "topology/buffer/Buffer.h"

namespace ZEPH::operators {

struct LinePieces {
    std::vector<PolycurveData> shapes;  // lines that are still to be buffered, and areas that belong to the buffer
    std::vector<topology::BufferStyle::End> ends;  // by shape; areas have none
};

// None where no narrow arc lies so near to an end that its buffer may reach beyond that.
LinePieces PiecesBesideNarrowArcs(const PolycurveView& lines, double distance, double tolerance);

}  // namespace ZEPH::operators
