// Buffers with flat ends of lines that have narrow arcs.
//
// The buffer of a line is the union of those of its pieces, and of a sector on both sides of each corner. Beside an arc without
// room for the distance, these are sectors too: from the arc's centre to its outer side, and on the other side of the centre.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "topology/buffer/Buffer.h"

namespace ZEPH::operators {

struct LinePieces {
    std::vector<PolycurveData> shapes;  // lines that are still to be buffered, and areas that belong to the buffer
    std::vector<topology::BufferStyle::End> ends;  // by shape; areas have none
};

// None where no such arc lies so near to an end that its buffer may reach beyond that.
LinePieces PiecesBesideNarrowArcs(const PolycurveView& lines, double distance, double tolerance);

}  // namespace ZEPH::operators
