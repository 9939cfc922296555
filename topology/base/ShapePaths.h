// A result of the topology engine as the input of its next operation.

#pragma once

#include "topology/base/Records.h"

namespace ZEPH::topology {

// One path for each part, with its attributes; each curve piece is a run of its curve. The shape has to stay.
class ShapePaths {
public:
    explicit ShapePaths(const Shape&);
    ShapePaths(ShapePaths&&) = default;

    std::span<const Path> Paths() const { return paths_; }
    Feature AsArea() const { return {Kind::Area, paths_, true}; }

private:
    std::vector<CurveRun> runs_;
    std::vector<Path> paths_;
};

}  // namespace ZEPH::topology
