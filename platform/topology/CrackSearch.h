// Finds where the edges of a net have to be cut: at vertices beside them, and where two of them cross.

#pragma once

#include "platform/topology/Net.h"

namespace ZEPH::topology {

class CrackSearch {
public:
    // A vertex cuts an edge when it lies within `reach` tolerances of it. Each crack is the edge's
    // number, in the upper half, and the node's. Edges of the same cohort are not tested against each
    // other. New nodes come into the net.
    std::vector<uint64_t>& Run(Net&, double reach);

private:
    struct Line {               // an edge, from left to right
        GridPoint a, b;
        double low, high;
        uint32_t from, to;
        uint32_t edge;
        uint16_t cohort;
        bool settled;           // against all other settled ones
    };

    struct Box {
        double x0, y0, x1, y1;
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

    bool MayMeet(const Line& p, const Line& q) const {      // in one go: which test fails cannot be foreseen
        return (q.a.x <= p.b.x + tolerance_) & (p.a.x <= q.b.x + tolerance_) & (q.low <= p.high + tolerance_) & (p.low <= q.high + tolerance_) &
               ((p.cohort != q.cohort) | !p.cohort);
    }

    // Each looks for the cracks inside a cell only; edges that pass through several cells meet there
    // again and again. Settled lines come last.
    void Divide(std::span<const uint32_t> lines, const Box& cell);
    void TestAll(std::span<const uint32_t> lines, const Box& cell);
    void TestMany(std::span<const uint32_t> lines, const Box& cell);
    void TestPair(const Line&, const Line&, const Box& cell);
    void TestNeighbours(const Line&, const Line&, const Box& cell);
    void TestEnds(const Line&, const Line& beside, const Box& cell);

    double Cross(GridPoint, GridPoint) const;
    bool IsBeside(GridPoint p, GridPoint a, GridPoint b) const;
    void Crack(const Line& line, uint32_t node) { cracks_.push_back(uint64_t{line.edge} << 32 | node); }
    template <class Visit> void ForEachCell(const Line&, const Raster&, Visit&&) const;

    Net* net_ = nullptr;
    double tolerance_ = 0, reach2_ = 0;
    bool wide_ = false;
    std::vector<Line> lines_;
    std::vector<uint32_t> all_;
    std::vector<uint64_t> cracks_;
};

}  // namespace ZEPH::topology
