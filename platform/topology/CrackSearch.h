// Finds where the edges of a net have to be cut: at vertices beside them, and where two of them cross.

#pragma once

#include "platform/topology/Net.h"

namespace ZEPH::topology {

class CrackSearch {
public:
    explicit CrackSearch(Net& net) : net_(net), tolerance_(net.store_.Tolerance()) {}

    // A vertex cuts an edge when it lies within `reach` tolerances of it. Each crack is the edge's
    // number, in the upper half, and the node's.
    std::vector<uint64_t>& Run(double reach);

private:
    struct Box {
        double x0, y0, x1, y1;
        bool Meets(const Box& b) const { return x0 <= b.x1 && b.x0 <= x1 && y0 <= b.y1 && b.y0 <= y1; }
        bool Holds(GridPoint p) const { return x0 <= p.x && p.x < x1 && y0 <= p.y && p.y < y1; }
    };

    // Nearly square cells over a box.
    struct Raster {
        Raster(const Box&, double cells, double narrowest);

        Box box;
        int columns, rows;
        double width, height, perWidth, perHeight;

        int Column(double x) const { return Clamp((x - box.x0) * perWidth, columns); }
        int Row(double y) const { return Clamp((y - box.y0) * perHeight, rows); }
        static int Clamp(double v, int count) { return !(v > 0) ? 0 : v >= count ? count - 1 : static_cast<int>(v); }
        size_t CellAt(int column, int row) const { return static_cast<size_t>(row) * columns + column; }
        size_t Cells() const { return static_cast<size_t>(rows) * columns; }
        Box BoxOf(size_t cell) const;
    };

    // Each looks for the cracks inside a cell only; edges that pass through several cells meet there
    // again and again.
    void Divide(std::span<const uint32_t> edges, const Box& cell);
    void TestAll(std::span<const uint32_t> edges, const Box& cell);
    void TestPair(uint32_t i, uint32_t j, const Box& cell);
    double Cross(GridPoint, GridPoint) const;
    bool IsBeside(GridPoint p, GridPoint a, GridPoint b) const;
    void Crack(uint32_t edge, uint32_t node) { cracks_.push_back(uint64_t{edge} << 32 | node); }
    template <class Visit> void ForEachCell(uint32_t edge, const Raster&, Visit&&) const;

    Net& net_;
    double tolerance_, reach2_ = 0;
    bool wide_ = false;
    std::vector<Box> boxes_;
    std::vector<uint64_t> cracks_;
};

}  // namespace ZEPH::topology
