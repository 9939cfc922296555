// What an operation of the topology engine is asked about.

#pragma once

#include "math/polycurves/PolycurveView.h"
#include "topology/base/Records.h"

namespace ZEPH::operators {

struct TopologyOperand {
    PolycurveView view;  // of points: one part that has them all
    topology::Kind kind;
    bool isSimple = false;  // an area that is known to be, outer rings clockwise

    explicit TopologyOperand(const PolycurveView& view, bool isSimple = false)
        : view(view), kind(view.areas ? topology::Kind::Area : topology::Kind::Lines), isSimple(isSimple) {}
    TopologyOperand(const PolycurveView& view, topology::Kind kind) : view(view), kind(kind) {}
};

}  // namespace ZEPH::operators
