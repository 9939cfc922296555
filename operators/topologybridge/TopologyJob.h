// What every planar operation on geometries has in common: the grid of the spatial reference, the operands in the form
// that the topology engine takes, and the way back. Nothing here changes an operand or its reference.

#pragma once

#include "operators/topologybridge/TopologyShapes.h"
#include "spatialref/precision/Precision.h"
#include "topology/curves/Operand.h"

namespace ZEPH::operators {

// What the last digits of the coordinates can tell, after some computing: no tolerance may be less. NaN for no extent.
inline double LeastToleranceFor(const WKSEnvelope& extent) {
    return 0x1p-48 *
           std::max({std::fabs(extent.xMin), std::fabs(extent.yMin), std::fabs(extent.xMax), std::fabs(extent.yMax)});
}

// The reference's grid and tolerance: the distance within which points become one, and so never less than two steps of the
// grid. A grid that does not hold the extent makes way for the finest one; without a tolerance, the usual one for the extent
// serves.
topology::Frame TopologyFrame(const Precision& precision, const WKSEnvelope& extent);

// Where the parts of a line begin if another one does wherever its heights or measures jump: in a planar result, a place on a part
// has one of each. `types` tells which count.
std::vector<int32_t> PartStartsAtJumps(const PolycurveView& line, uint32_t types, ISpatialReference* reference);

// Stops the work when its time is up.
topology::Progress TopologyProgress();

// Circular arcs with a larger radius than this, in distances, are followed by a buffer themselves.
inline constexpr double kWiderThanBuffer = 1.25;

class TopologyJob {
public:
    // `attributes` is a mask of VertexAttributeType: what operands and results carry. The reference may be null.
    TopologyJob(ISpatialReference* reference, std::span<const topology::Operand> operands, uint32_t attributes)
        : TopologyJob(reference, operands, attributes, 0, HUGE_VAL) {}

    // For buffers, which reach out beyond the operands by a margin and do not get their curves back: the lines in the place of
    // these stray from them by no more than a deviation, or the tolerance. Circular arcs clearly wider than the margin are followed
    // themselves.
    TopologyJob(ISpatialReference* reference, std::span<const topology::Operand> operands, uint32_t attributes,
                double margin, double mostDeviation);

    // For some operands out of many, with the frame of all: without a reference, the tolerance follows from their extent.
    TopologyJob(const topology::Frame& frame, std::span<const topology::Operand> operands, uint32_t attributes)
        : TopologyJob(frame, operands, attributes, 0, HUGE_VAL) {}

    const topology::Frame& Frame() const { return frame_; }
    const topology::Progress& Progress() const { return progress_; }

    std::span<const topology::Feature> Features() const { return features_; }
    const TopologyCurves& Curves() const { return curves_; }  // by the numbers that features carry

    // One operand as a list of its own, as operations on two lists want it.
    std::span<const topology::Feature> Feature(size_t operand) const { return {&features_[operand], 1}; }
    const TopologyShape& Shape(size_t operand) const { return shapes_[operand]; }

    PolycurveData Take(topology::Shape&& result, topology::Kind kind, uint32_t attributes) const {
        return FromTopology(std::move(result), curves_, attributes, kind == topology::Kind::Area, frame_.tolerance);
    }
    PolycurveData Take(topology::Shape&& result, topology::Kind kind) const {
        return Take(std::move(result), kind, attributes_);
    }

    // The areas of each label, in the order in which these come first. Taken as one, neighbours would be too near to each
    // other to keep a curve between them. Missing heights are even along the lines between neighbours. Parts without any get
    // `otherwise`.
    std::vector<std::pair<uint32_t, PolycurveData>> TakeByLabel(const topology::Shape& areas, double otherwise) const;

private:
    TopologyJob(const topology::Frame& frame, std::span<const topology::Operand> operands, uint32_t attributes,
                double margin, double mostDeviation);

    uint32_t attributes_;
    topology::Frame frame_;
    topology::Progress progress_;
    TopologyCurves curves_;
    std::vector<TopologyShape> shapes_;
    std::vector<topology::Feature> features_;
};

}  // namespace ZEPH::operators
