// Which lines of one list come near lines of another. Both are sorted into the cells of a raster, and cells that hold many of
// both are divided again: so it takes about n log n steps for lines that do not crowd, however unevenly they lie.

#pragma once

#include <numeric>

#include "topology/base/Buckets.h"
#include "topology/base/Raster.h"
#include "topology/base/Watch.h"

namespace ZEPH::topology {

// With all that lies within its room, which is more than nothing.
struct WideLine {
    GridPoint from, to;
    double room;

    Box Extent() const { return Box::Round(from, to, room); }
};

template <class Test>
class NearLineSearch {
public:
    NearLineSearch(std::span<const WideLine> first, std::span<const WideLine> second, const Watch& watch, Test& test)
        : first_(first), second_(second), watch_(watch), test_(test) {}

    bool Run() {
        std::vector<uint32_t> all(std::max(first_.size(), second_.size()));
        std::iota(all.begin(), all.end(), 0u);
        return TestWithin(std::span(all).first(first_.size()), std::span(all).first(second_.size()),
                          {-HUGE_VAL, -HUGE_VAL, HUGE_VAL, HUGE_VAL});
    }

private:
    using Numbers = std::span<const uint32_t>;

    static constexpr size_t kFewPairs = 256;  // are quicker tested than divided
    static constexpr double kLinesInCell = 4;

    bool TestWithin(Numbers a, Numbers b, const Box& cell) {
        watch_.Spend(a.size() + b.size());
        if (a.size() * b.size() <= kFewPairs) return TestAll(a, b);
        const Box box = cell.CommonWith(ExtentOf(first_, a)).CommonWith(ExtentOf(second_, b));
        if (!(box.x0 <= box.x1 && box.y0 <= box.y1)) return true;
        const Raster raster(box, static_cast<double>(a.size() + b.size()) / kLinesInCell, 0);
        if (raster.Cells() == 1) return TestAll(a, b);
        const Buckets cellsOfA = Sorted(first_, a, box, raster), cellsOfB = Sorted(second_, b, box, raster);
        size_t entries = 0;
        double pairs = 0;
        for (size_t i = 0; i < raster.Cells(); ++i) {
            entries += cellsOfA[i].size() + cellsOfB[i].size();
            pairs += static_cast<double>(cellsOfA[i].size()) * static_cast<double>(cellsOfB[i].size());
        }
        // Long lines side by side come together in every cell.
        const bool areLong = entries > 2 * (a.size() + b.size());
        if (areLong && pairs > static_cast<double>(a.size()) * static_cast<double>(b.size()) / 4) return TestAll(a, b);
        for (size_t i = 0; i < raster.Cells(); ++i) {
            const bool isEmpty = cellsOfA[i].empty() || cellsOfB[i].empty();
            if (!isEmpty && !TestWithin(cellsOfA[i], cellsOfB[i], raster.BoxOf(i))) return false;
        }
        return true;
    }

    bool TestAll(Numbers a, Numbers b) {
        for (const uint32_t i : a) {
            watch_.Spend(b.size());
            const Box box = first_[i].Extent();
            for (const uint32_t k : b) {
                if (box.Meets(second_[k].Extent()) && !test_(i, k)) return false;
            }
        }
        return true;
    }

    static Box ExtentOf(std::span<const WideLine> lines, Numbers some) {
        Box extent = Box::Empty();
        for (const uint32_t i : some) extent.Add(lines[i].Extent());
        return extent;
    }

    static Buckets Sorted(std::span<const WideLine> lines, Numbers some, const Box& box, const Raster& raster) {
        Buckets cells;
        cells.Fill(raster.Cells(), [&](auto put) {
            for (const uint32_t i : some) {
                const WideLine& line = lines[i];
                if (!box.Meets(line.Extent())) continue;
                raster.ForEachCell(line.from, line.to, line.room, [&](size_t cell) { put(cell, i); });
            }
        });
        return cells;
    }

    std::span<const WideLine> first_, second_;
    const Watch& watch_;
    Test& test_;
};

// Calls test(i, k) for all pairs whose rooms may meet, and for some of them again. It ends with the first for which that does
// not hold, and is false then.
template <class Test>
bool AllNearLines(std::span<const WideLine> first, std::span<const WideLine> second, const Watch& watch, Test&& test) {
    return NearLineSearch(first, second, watch, test).Run();
}

}  // namespace ZEPH::topology
