// Lines that meet end to end, as one line. Round it the buffer with round ends and joins is the same, but its edge has no
// place where two ends and what follows them touch each other. n lines take n log n steps, and each point is copied once.

#pragma once

#include <vector>

#include "topology/base/Records.h"

namespace ZEPH::topology {

class JoinedLines {
public:
    // Joins two lines wherever these alone end at a point. The answer views the given lines, or this object's storage.
    Feature Join(const Feature& lines);

private:
    static constexpr auto kNone = static_cast<uint32_t>(-1);

    // Ends are numbered: two for each line, first the one that it starts from.
    bool FindPartners(std::span<const Path> lines);
    void Follow(std::span<const Path> lines, uint32_t end);
    void Append(const Path& line, bool backwards);

    struct End {
        WKSPoint at;
        uint32_t number;
    };
    std::vector<End> ends_;
    std::vector<uint32_t> partners_;  // by end
    std::vector<bool> isDone_;        // by line
    std::vector<WKSPoint> points_;
    std::vector<CurveRun> runs_;
    std::vector<size_t> firstPoints_, firstRuns_;  // of the joined lines
    std::vector<Path> paths_;
};

}  // namespace ZEPH::topology
