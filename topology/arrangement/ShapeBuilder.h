// Writes results: chains of graph sides become parts with coordinates, attributes and curves.

#pragma once

#include "topology/arrangement/FaceGraph.h"
#include "topology/arrangement/Inputs.h"

namespace ZEPH::topology {

// Whether a piece of a curve is too short to become a curve again.
inline bool StaysStraight(uint32_t lines, double span, double tolerance) { return lines < 3 && span <= 10 * tolerance; }

class ShapeBuilder {
public:
    ShapeBuilder(const Inputs& inputs, const Net& net, const FaceGraph& graph, const SourceLists& lists)
        : inputs_(inputs), net_(net), graph_(graph), lists_(lists) {}

    // Where several input lines run together, one of these counts, and its values before all others'. But of their curves
    // it is the first, so that all who take a stretch of one get the same.
    void Prefer(uint32_t firstLine, uint32_t endLine) { own_ = {firstLine, endLine}; }

    void Reserve(size_t points, size_t parts) {
        shape_.points.reserve(points);
        if (inputs_.HasZ()) shape_.z.reserve(points);
        if (inputs_.HasM()) shape_.m.reserve(points);
        if (inputs_.HasIds()) shape_.ids.reserve(points);
        shape_.parts.reserve(parts);
    }

    // Sides follow each other; a ring closes itself, and is turned to begin where its input did.
    void AddRing(std::span<uint32_t> sides, uint32_t label, bool hole);
    // `lines` are the input lines that the sides stand for, where that is known: a route may run along an edge twice.
    void AddLine(std::span<const uint32_t> sides, uint32_t label, std::span<const uint32_t> lines = {});
    void AddPoints(std::span<const uint32_t> nodes, uint32_t label);

    Shape Take() { return std::move(shape_); }

    // The first of the input lines along a side, and whether it runs against the side.
    struct Stretch {
        uint32_t line;
        bool reversed;
    };
    Stretch SourceOf(uint32_t side) const;
    double PositionOn(const Inputs::LineEnds&, uint32_t node) const;  // 0 at the line's start, 1 at its end

    // Whether two sides that follow each other have one Z and one M where they meet, each on its own line. A closed
    // line can have two where it ends.
    bool ShareValues(uint32_t side, uint32_t next) const;

private:
    // A side's share of a curve run.
    struct OnCurve {
        const CurveRun* run = nullptr;
        double from = 0, to = 0;
        bool GoesOnTo(const OnCurve& next) const {
            const bool sameWay = run && run == next.run && (from < to) == (next.from < next.to);
            return sameWay && (to == next.from || (run->closed && std::fabs(to - next.from) == 1));
        }
    };

    OnCurve CurveOf(uint32_t side, uint32_t line) const;
    uint32_t FirstCurvedLine(uint32_t side, uint32_t otherwise) const;
    // With the input lines that the result follows to the node and on from there, or kNone.
    void AddPoint(uint32_t node, uint32_t lineBefore, uint32_t lineAfter);
    size_t StartOf(std::span<const uint32_t> ring) const;
    void FindLines(std::span<const uint32_t> sides);
    void AddCurves(std::span<const uint32_t> sides, std::span<const uint32_t> lines, uint32_t firstPoint);
    double OwnValue(const Inputs::LineEnds&, uint32_t node, std::span<const double> Path::*values) const;
    double Interpolate(uint32_t node, uint32_t lineBefore, uint32_t lineAfter,
                       std::span<const double> Path::*values) const;
    // Whether a side belongs to lines alone, and to none of those that the result follows.
    bool OnlyCrosses(uint32_t side, uint32_t lineBefore, uint32_t lineAfter) const;
    bool IsOwn(uint32_t line) const { return own_.first <= line && line < own_.end; }

    const Inputs& inputs_;
    const Net& net_;
    const FaceGraph& graph_;
    const SourceLists& lists_;
    struct {
        uint32_t first = 0, end = 0;
    } own_;
    std::vector<uint32_t> lines_;  // of the sides that are written, one for each
    Shape shape_;
};

}  // namespace ZEPH::topology
