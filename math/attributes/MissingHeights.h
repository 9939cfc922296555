// Heights for vertices that have none.

#pragma once

#include <memory>

#include "math/polycurves/PolycurveData.h"
#include "math/search/SegmentTree.h"

namespace ZEPH {

// Between two vertices with heights they change evenly along the way; rings are closed ways, and beyond the last height
// of a path that one goes on. Parts without any height get `otherwise`.
void FillMissingHeights(PolycurveData& data, double otherwise);

// What a source knows of the heights along its lines, its own gaps filled in the same way. A cut through a slope with such a gap
// has no height of its own, and without this its pieces would lie flat.
class HeightsAlong {
public:
    HeightsAlong(const PolycurveView& source, double reach) : source_(source), reach_(reach) {}

    // Missing heights within reach of a line.
    void FillIn(PolycurveData& data);

private:
    struct Lines {
        explicit Lines(PolycurveData&& filled) : data(std::move(filled)), view(data.View()), tree(view, {}) {}
        const PolycurveData data;
        const PolycurveView view;
        const SegmentTree tree;
    };

    // At a vertex of a way along the source. NaN where no line is within reach.
    double HeightAt(const PolycurveView& way, size_t part, size_t vertex) const;

    const PolycurveView source_;
    const double reach_;
    bool isPrepared_ = false;  // when something first lacks a height
    std::unique_ptr<const Lines> lines_;
};

double LowestHeight(std::span<const double> zs);  // NaN where there is none

}  // namespace ZEPH
