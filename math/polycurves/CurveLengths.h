// The length of a polycurve with curves, for who asks for it after each edit: only curves that have changed are measured anew.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

class CurveLengths {
public:
    // As ZEPH::Length, to the last bit.
    double Sum(const PolycurveView& view, const Tolerances& tolerances);

private:
    struct Measured {
        WKSPoint from, to;
        std::array<uint8_t, 48> content;  // of the curve's record
        double length;
    };
    void Update(const PolycurveView& view, const Tolerances& tolerances);

    std::vector<Measured> curves_;
    double tolerance_ = kNoValue;  // that they were measured with
};

}  // namespace ZEPH
