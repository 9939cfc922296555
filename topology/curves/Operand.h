// A geometry that may have true curves, as an operation of the topology engine is asked about it.

#pragma once

#include <optional>

#include "math/polycurves/PolycurveView.h"
#include "topology/base/Records.h"

namespace ZEPH::topology {

struct Operand {
    PolycurveView view;  // of points: one part that has them all
    Kind kind;
    bool isSimple = false;  // an area that is known to be, outer rings clockwise

    // Where it is asked about. Of curves that lie elsewhere, only those in a result have to be right: a few lines that lead the
    // same way stand for all others.
    std::optional<WKSEnvelope> window = {};

    explicit Operand(const PolycurveView& view, bool isSimple = false)
        : view(view), kind(view.areas ? Kind::Area : Kind::Lines), isSimple(isSimple) {}
    Operand(const PolycurveView& view, Kind kind) : view(view), kind(kind) {}
};

}  // namespace ZEPH::topology
