// The way that each input path takes through an arrangement: the sides along it, in order. Needs Sources::All.

#pragma once

#include <span>
#include <vector>

#include "topology/arrangement/Arrangement.h"

namespace ZEPH::topology {

class PathWalks {
public:
    // A side of the graph on the way of a path, and the input line that it lies on, counted within the path.
    struct Step {
        uint32_t side, line;
    };

    // Sorts the edges' sources: n log n for n lines.
    explicit PathWalks(const Arrangement&);

    size_t Count() const { return starts_.size() - 1; }
    // By the path's number. Stretches shorter than the tolerance are missing, and so are whole paths like that.
    std::span<const Step> operator[](size_t path) const {
        return std::span(steps_).subspan(starts_[path], starts_[path + 1] - starts_[path]);
    }

private:
    std::vector<Step> steps_;
    std::vector<size_t> starts_;
};

}  // namespace ZEPH::topology
