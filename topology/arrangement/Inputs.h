// The paths of one job, and what their points and lines carry: which input point a vertex stands for,
// its attributes, and the curves that lines belong to.

#pragma once

#include <array>
#include <optional>

#include "topology/arrangement/VertexStore.h"
#include "topology/base/Watch.h"

namespace ZEPH::topology {

// A boundary is a ring of which only the line counts.
enum class PathKind : uint8_t { Ring, Boundary, Line, Points };

class Inputs {
public:
    struct Entry {
        Path path;
        uint32_t feature;
        uint32_t number;     // in the order of adding
        uint32_t first = 0;  // its first point, counted over all paths
        uint8_t operand;
        PathKind kind;

        uint32_t Size() const { return static_cast<uint32_t>(path.points.size()); }
        uint32_t Last() const { return first + Size() - 1; }
        uint32_t End() const { return first + Size(); }
    };

    // A line goes by the number of the point that it starts from.
    struct LineEnds {
        const Entry* entry;
        uint32_t from, to;
    };

    // A line's share of a curve run.
    struct OnCurve {
        const CurveRun* run = nullptr;
        double from = 0, to = 0;  // positions of the line's ends along the run
    };

    void Clear();
    void Reserve(size_t paths) { entries_.reserve(paths); }
    uint32_t Add(int operand, PathKind, const Path&, uint32_t feature);

    // Only what lies in the window counts of an operand: its lines clearly outside may be drawn more simply.
    void Narrow(int operand, const WKSEnvelope& window) { windows_[operand] = window; }

    // Puts all points into the store, those of the first operand first.
    void Store(const Frame&, VertexStore&, const Watch&);

    // Finds the vertices' values. Only results need them: their memory waits until edges are cut.
    void GatherValues();

    std::span<const Entry> Entries() const { return entries_; }
    uint32_t PointCount() const { return static_cast<uint32_t>(vertices_.size()); }
    uint32_t VertexOf(uint32_t point) const { return vertices_[point]; }
    bool EndsAtStart(const Entry& path) const {
        return path.Size() > 1 && VertexOf(path.first) == VertexOf(path.Last());
    }
    bool HasMovedPoints() const { return !moved_.empty(); }
    bool IsOneVertex(const Entry& path) const;
    const Grid& GridOfJob() const { return grid_; }

    const Entry& EntryOf(uint32_t point) const;
    LineEnds EndsOf(uint32_t line) const;
    OnCurve CurveOf(uint32_t line) const;

    // Whether a point is within the tolerance of the straight line through an input line, as given.
    bool IsBesideGiven(const LineEnds&, GridPoint) const;

    // Whether two lines that have an edge in common run beside each other from one vertex to another. If not, they cross there.
    bool RunTogether(uint32_t line, uint32_t other) const;

    bool HasZ() const { return hasZ_; }
    bool HasM() const { return hasM_; }
    bool HasIds() const { return hasIds_; }
    bool HasCurves() const { return hasCurves_; }

    // Whether some line has gaps in heights or measures, which others that run along it may fill.
    bool LinesLackValues() const;

    WKSPoint CoordinatesOf(uint32_t point) const;

    // Whether a result has other coordinates in its place, be it by less than a grid unit.
    bool HasMoved(uint32_t point) const {
        const uint32_t first = firstPoints_[vertices_[point]];
        return first != point && CoordinatesOf(first) != CoordinatesOf(point);
    }

    // Those of the input point that made the vertex; for one that the core has made, those of its position.
    WKSPoint CoordinatesAt(uint32_t vertex, GridPoint position) const {
        return vertex < firstPoints_.size() ? CoordinatesOf(firstPoints_[vertex]) : grid_.FromGrid(position);
    }

    // Whether the input point that made the vertex is one of points, and not of a path.
    bool IsMadeByPoints(uint32_t vertex) const {
        return vertex < firstPoints_.size() && EntryOf(firstPoints_[vertex]).kind == PathKind::Points;
    }

    // Where several input points have become one vertex, the value of the one that made it counts, else the
    // first that there is. NaN or 0 without any.
    double ZAt(uint32_t vertex) const { return vertex < z_.size() ? z_[vertex] : kNoValue; }
    double MAt(uint32_t vertex) const { return vertex < m_.size() ? m_[vertex] : kNoValue; }
    int32_t IdAt(uint32_t vertex) const { return vertex < ids_.size() ? ids_[vertex] : 0; }

private:
    void GatherCurves();
    void StoreAll(const Entry&, VertexStore&);
    void NoteIfMoved(uint32_t point, GridPoint position, const VertexStore&);
    void StoreNear(const Entry&, const WKSEnvelope& window, VertexStore&);
    GridPoint PositionOf(WKSPoint) const;

    std::vector<Entry> entries_;
    std::vector<uint32_t> vertices_;     // by point
    std::vector<uint32_t> firstPoints_;  // by vertex
    std::vector<uint32_t> moved_;        // points that lie beside their vertex
    std::vector<double> z_, m_;          // by vertex

    // What lines stand for curves.
    struct RunAt {
        const CurveRun* run;
        uint32_t firstLine;
    };
    std::vector<RunAt> runs_;
    std::vector<uint32_t> runOfLine_;  // kNone on none
    std::vector<int32_t> ids_;
    Grid grid_;
    std::array<std::optional<WKSEnvelope>, 2> windows_;
    size_t total_ = 0;
    bool hasZ_ = false, hasM_ = false, hasIds_ = false, hasCurves_ = false;
};

}  // namespace ZEPH::topology
