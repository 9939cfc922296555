/*
 * Writes chains of graph sides, or single nodes, as parts of one Shape. AddRing, AddLine and
 * AddPoints first settle which input line each side stands for, then send every node through
 * AddPoint, which appends the coordinates and whatever Z, M and ids the inputs have. AddCurves
 * afterwards gathers neighbouring sides that lie on the same curve run into curve pieces. Points,
 * values, curves and parts pile up in the shape until Take moves it out, and a part refers to its
 * points by the index of the first, so the arrays must grow in step.
 */
#include "topology/arrangement/ShapeBuilder.h"

#include <algorithm>

namespace ZEPH::topology {

ShapeBuilder::Stretch ShapeBuilder::SourceOf(uint32_t side) const {
    Stretch best{kNone, false};
    lists_.ForEach(graph_.Edges()[side >> 1].source, [&](uint32_t line, bool reversed) {
        // A preferred line beats all others; among equals the lowest number wins, so the order of
        // the list does not matter.
        const bool better = best.line == kNone || (IsOwn(line) != IsOwn(best.line) ? IsOwn(line) : line < best.line);
        // Odd sides run against their edge, which flips the direction: a line that runs with the
        // edge is reversed as seen from its odd side.
        if (better) best = {line, reversed != (side & 1)};
    });
    return best;
}

double ShapeBuilder::PositionOn(const Inputs::LineEnds& line, uint32_t node) const {
    const uint32_t vertex = net_.vertices[node];
    // Ends are known by their vertex, not by measuring, so that they give exactly 0 and 1. Callers
    // compare with these values.
    if (vertex == inputs_.VertexOf(line.from)) return 0;
    if (vertex == inputs_.VertexOf(line.to)) return 1;
    const Grid& grid = inputs_.GridOfJob();
    const GridPoint a = grid.ToGrid(inputs_.CoordinatesOf(line.from)), b = grid.ToGrid(inputs_.CoordinatesOf(line.to));
    const double length2 = SquaredLength(b - a);
    // The node is projected onto the line: on one from (0, 0) to (10, 0), a node at (4, 1) gives
    // 40 / 100 = 0.4. A line without length gives 0 instead of a division by zero.
    return length2 > 0 ? std::clamp(Dot(net_.points[node] - a, b - a) / length2, 0.0, 1.0) : 0;
}

double ShapeBuilder::OwnValue(const Inputs::LineEnds& line, uint32_t node,
                              std::span<const double> Path::*values) const {
    const std::span<const double> own = line.entry->path.*values;
    if (own.empty()) return kNoValue;
    const double a = own[line.from - line.entry->first], b = own[line.to - line.entry->first],
                 t = PositionOn(line, node);
    // Ends return their value untouched, since a + 0 * (b - a) would be NaN where only b is
    // missing. In between, 10 and 20 give 14 at t = 0.4.
    return t == 0 ? a : t == 1 ? b : a + t * (b - a);
}

bool ShapeBuilder::ShareValues(uint32_t side, uint32_t next) const {
    if (!inputs_.HasZ() && !inputs_.HasM()) return true;
    const uint32_t node = graph_.Target(side);
    Inputs::LineEnds first = inputs_.EndsOf(SourceOf(side).line), second = inputs_.EndsOf(SourceOf(next).line);
    if (second.from < first.from) std::swap(first, second);
    // Unless a stretch of the path is missing between the two.
    const auto followsFirst = [&] {
        if (first.entry != second.entry) return false;
        for (uint32_t point = first.from; point < second.from; ++point) {
            if (inputs_.VertexOf(point + 1) != net_.vertices[node]) return false;
        }
        return true;
    };
    const auto isOne = [&](std::span<const double> Path::*values) {
        const double a = OwnValue(first, node, values), b = OwnValue(second, node, values);
        // A missing value agrees with whatever the other line has.
        return a == b || std::isnan(a) || std::isnan(b);
    };
    return followsFirst() || (isOne(&Path::z) && isOne(&Path::m));
}

bool ShapeBuilder::OnlyCrosses(uint32_t side, uint32_t lineBefore, uint32_t lineAfter) const {
    if (lineBefore == kNone) return false;
    const Inputs::Entry &before = inputs_.EntryOf(lineBefore), &after = inputs_.EntryOf(lineAfter);
    if (before.kind != PathKind::Line) return false;
    bool isStranger = true;
    lists_.ForEach(graph_.Edges()[side >> 1].source, [&](uint32_t line, bool) {
        const Inputs::Entry& entry = inputs_.EntryOf(line);
        // Entries are compared, not lines, so another stretch of the same path is no stranger
        // where that path crosses itself.
        isStranger &= entry.kind == PathKind::Line && &entry != &before && &entry != &after;
    });
    return isStranger;
}

// From the lines that meet at a node, but not from those that only cross the result there.
double ShapeBuilder::Interpolate(uint32_t node, uint32_t lineBefore, uint32_t lineAfter,
                                 std::span<const double> Path::*values) const {
    double value = kNoValue;
    uint32_t best = kNone;
    for (uint32_t side : graph_.Star(node)) {
        if (OnlyCrosses(side, lineBefore, lineAfter)) continue;
        lists_.ForEach(graph_.Edges()[side >> 1].source, [&](uint32_t line, bool) {
            // The lowest numbered line that has a value wins, whatever the order of the star. A
            // line without a value does not set `best`, so it cannot shut out a later one.
            if (line >= best) return;
            const double here = OwnValue(inputs_.EndsOf(line), node, values);
            if (std::isnan(here)) return;
            value = here;
            best = line;
        });
    }
    return value;
}

// The values are those of the line that the result follows here, and where that has none, of whatever else is here:
// a line that crosses itself keeps its own. Lines may cross at different heights, so none takes values from those that only
// cross it.
void ShapeBuilder::AddPoint(uint32_t node, uint32_t lineBefore, uint32_t lineAfter) {
    const uint32_t vertex = net_.vertices[node];
    graph_.Work().Spend(1);
    shape_.points.push_back(inputs_.CoordinatesAt(vertex, net_.points[node]));
    if (!inputs_.HasZ() && !inputs_.HasM() && !inputs_.HasIds()) return;

    // Where lines meet, a point has the values of the first one, be there a vertex of it or not.
    const bool keepsLineValues = lineBefore == kNone && !inputs_.IsMadeByPoints(vertex);
    Inputs::LineEnds own{};
    // The lower of the two numbers decides, so a chain written backwards gets the same values.
    if (lineBefore != kNone) own = inputs_.EndsOf(std::min(lineBefore, lineAfter));
    auto value = [&](double common, std::span<const double> Path::*values) {
        const double first = own.entry ? OwnValue(own, node, values) : kNoValue;
        if (!std::isnan(first)) return first;
        if (keepsLineValues) {
            const double ofLine = Interpolate(node, kNone, kNone, values);
            if (!std::isnan(ofLine)) return ofLine;
        }
        const auto isStranger = [&](uint32_t side) { return OnlyCrosses(side, lineBefore, lineAfter); };
        // The vertex's common value serves only where no merely crossing line touches the node;
        // otherwise the lines are asked one by one, without the crossing ones.
        const bool isCommon = !std::isnan(common) && std::ranges::none_of(graph_.Star(node), isStranger);
        return isCommon ? common : Interpolate(node, lineBefore, lineAfter, values);
    };
    if (inputs_.HasZ()) shape_.z.push_back(value(inputs_.ZAt(vertex), &Path::z));
    if (inputs_.HasM()) shape_.m.push_back(value(inputs_.MAt(vertex), &Path::m));
    if (inputs_.HasIds()) {
        int32_t id = 0;
        if (own.entry && !own.entry->path.ids.empty()) {
            // Ids are not interpolated: the line gives one only if the node is at one of its ends.
            // An id of 0 counts as none and yields to that of the vertex.
            const uint32_t point = vertex == inputs_.VertexOf(own.from) ? own.from : own.to;
            if (vertex == inputs_.VertexOf(point)) id = own.entry->path.ids[point - own.entry->first];
        }
        shape_.ids.push_back(id ? id : inputs_.IdAt(vertex));
    }
}

uint32_t ShapeBuilder::FirstCurvedLine(uint32_t side, uint32_t otherwise) const {
    uint32_t first = otherwise;
    lists_.ForEach(graph_.Edges()[side >> 1].source, [&](uint32_t line, bool) {
        if (line < first && inputs_.CurveOf(line).run) first = line;
    });
    return first;
}

ShapeBuilder::OnCurve ShapeBuilder::CurveOf(uint32_t side, uint32_t line) const {
    Inputs::OnCurve whole = inputs_.CurveOf(line);
    if (!whole.run) return {};
    // Once a range is preferred, the curve still comes from the first curved line along the side,
    // not from the preferred one.
    if (own_.end > 0) {
        line = FirstCurvedLine(side, line);
        whole = inputs_.CurveOf(line);
    }
    const Inputs::LineEnds ends = inputs_.EndsOf(line);
    auto position = [&](uint32_t node) {
        const double t = PositionOn(ends, node);
        // A line that covers 0.2 to 0.4 of its run gives 0.3 at its middle. The ends are passed on
        // exactly, because GoesOnTo compares positions for equality.
        return t == 0 ? whole.from : t == 1 ? whole.to : whole.from + t * (whole.to - whole.from);
    };
    return {whole.run, position(graph_.Origin(side)), position(graph_.Target(side))};
}

void ShapeBuilder::AddCurves(std::span<const uint32_t> sides, std::span<const uint32_t> lines, uint32_t firstPoint) {
    const size_t before = shape_.curves.size();
    OnCurve last;
    double turns = 0;  // over the end of a closed curve
    for (uint32_t i = 0; i < sides.size(); ++i) {
        const OnCurve here = CurveOf(sides[i], lines[i]);
        if (last.GoesOnTo(here)) {
            // Zero unless a closed curve passes its end. Sides 0.75 to 1 and 0 to 0.25 add one
            // turn, so the piece runs from 0.75 to 1.25 and keeps its direction; backwards the
            // turn is -1.
            turns += last.to - here.from;
            ++shape_.curves.back().count;
            shape_.curves.back().to = here.to + turns;
        } else if (here.run) {
            turns = 0;
            shape_.curves.push_back({firstPoint + i, 1, here.run->curve, here.from, here.to});
        }
        last = here;
    }
    const auto staysStraight = [&](const CurvePiece& piece) {
        // Point i of a part is the origin of side i, so a piece's first point also gives its first
        // side. This holds only while `sides` is in the order in which the points were written.
        const std::span<const uint32_t> own = sides.subspan(piece.first - firstPoint, piece.count);
        const double span = Distance(net_.points[graph_.Origin(own.front())], net_.points[graph_.Target(own.back())]);
        return piece.from == piece.to || StaysStraight(piece.count, span, inputs_.GridOfJob().Tolerance());
    };
    // Pieces can be judged only now that their counts are final. The search starts at `before`,
    // which leaves the curves of earlier parts alone.
    shape_.curves.erase(std::remove_if(shape_.curves.begin() + before, shape_.curves.end(), staysStraight),
                        shape_.curves.end());
}

// A ring begins where its earliest input line does, but not within a curve, which would be cut in two. One that is a
// single closed curve begins where that does.
size_t ShapeBuilder::StartOf(std::span<const uint32_t> sides) const {
    size_t start = 0;
    uint32_t earliest = kNone, before = SourceOf(sides.back()).line;
    OnCurve curve = inputs_.HasCurves() ? CurveOf(sides.back(), before) : OnCurve{};
    for (size_t i = 0; i < sides.size(); ++i) {
        const uint32_t line = SourceOf(sides[i]).line;
        bool goesOn = line == before;
        before = line;
        if (inputs_.HasCurves()) {
            const OnCurve here = CurveOf(sides[i], line);
            // Positions that differ although the curve goes on mark the end of a closed curve.
            // This start holds only until a line is found that does not go on from the one before.
            const bool leadsOverEnd = curve.GoesOnTo(here) && curve.to != here.from;
            if (leadsOverEnd && earliest == kNone) start = i;
            goesOn |= curve.GoesOnTo(here);
            curve = here;
        }
        if (line < earliest && !goesOn) {
            earliest = line;
            start = i;
        }
    }
    return start;
}

void ShapeBuilder::FindLines(std::span<const uint32_t> sides) {
    lines_.clear();
    for (const uint32_t side : sides) lines_.push_back(SourceOf(side).line);
}

void ShapeBuilder::AddRing(std::span<uint32_t> sides, uint32_t label, bool hole) {
    // Turns the caller's sides in place. The lines must be looked up afterwards, as they are
    // matched to sides by index.
    std::rotate(sides.begin(), sides.begin() + StartOf(sides), sides.end());
    const auto first = static_cast<uint32_t>(shape_.points.size());
    FindLines(sides);
    for (size_t i = 0; i <= sides.size(); ++i) {
        const size_t before = i ? i - 1 : sides.size() - 1, after = i < sides.size() ? i : 0;
        AddPoint(graph_.Origin(sides[after]), lines_[before], lines_[after]);
    }
    if (inputs_.HasCurves()) AddCurves(sides, lines_, first);
    shape_.parts.push_back({first, static_cast<uint32_t>(sides.size() + 1), label, hole});
}

void ShapeBuilder::AddLine(std::span<const uint32_t> sides, uint32_t label, std::span<const uint32_t> lines) {
    const auto first = static_cast<uint32_t>(shape_.points.size());
    if (lines.empty()) {
        FindLines(sides);
        lines = lines_;
    }
    AddPoint(graph_.Origin(sides[0]), lines[0], lines[0]);
    for (size_t i = 0; i < sides.size(); ++i) {
        // The last point has no line after it and takes its own line twice, as the first point
        // does.
        AddPoint(graph_.Target(sides[i]), lines[i], lines[std::min(i + 1, sides.size() - 1)]);
    }
    if (inputs_.HasCurves()) AddCurves(sides, lines, first);
    shape_.parts.push_back({first, static_cast<uint32_t>(sides.size() + 1), label, false});
}

void ShapeBuilder::AddPoints(std::span<const uint32_t> nodes, uint32_t label) {
    if (nodes.empty()) return;
    const auto first = static_cast<uint32_t>(shape_.points.size());
    for (uint32_t node : nodes) AddPoint(node, kNone, kNone);
    shape_.parts.push_back({first, static_cast<uint32_t>(nodes.size()), label, false});
}

}  // namespace ZEPH::topology
