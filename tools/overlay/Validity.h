// Whether a geometry is valid, and whether it is simple, in the sense of the simple features standard. Both are
// read from an arrangement.

#pragma once

#include <map>

#include "math/base/Rings.h"
#include "topology/arrangement/Arrangement.h"
#include "tools/overlay/Figure.h"

namespace ZEPH::topology::cases {

// Whether the test holds for each multi-part geometry of a collection by itself.
template <class Test>
bool HoldsForEachGroup(const Figure& figure, Test&& test) {
    for (auto first = figure.begin(), end = first; first != figure.end(); first = end) {
        end = std::find_if(first, figure.end(), [&](const Member& member) { return member.group != first->group; });
        if (!test(std::span<const Member>(first, end))) return false;
    }
    return true;
}

// No edge belongs to two lines, every path has edges, and none of them passes a node twice.
inline bool ArePathsSimple(const Arrangement& arrangement, size_t paths) {
    std::vector<bool> hasEdges(paths);
    std::map<std::pair<uint32_t, uint32_t>, int> edgesAt;  // by node and path
    std::vector<SourceLine> lines;
    for (uint32_t edge = 0; edge < arrangement.EdgeCount(); ++edge) {
        arrangement.SourcesOf(edge, lines);
        if (lines.size() > 1) return false;
        hasEdges[lines[0].path] = true;
        for (uint32_t side : {2 * edge, 2 * edge + 1}) {
            if (++edgesAt[{arrangement.Origin(side), lines[0].path}] > 2) return false;
        }
    }
    return std::ranges::count(hasEdges, false) == 0;
}

// The rings enclose every point at most once, and leave the inside of each polygon in one piece.
inline bool ArePolygonsValid(std::span<const Member> polygons) {
    std::vector<Points> rings;  // shells clockwise, holes the other way
    for (const Member& polygon : polygons) {
        for (const Points& ring : polygon.paths) {
            if (ring.front() != ring.back()) return false;
            rings.push_back(ring);
            if ((RingArea(ring) > 0) != (&ring == &polygon.paths[0])) std::ranges::reverse(rings.back());
        }
    }
    Arrangement arrangement(ExactFrameFor(ExtentOf(polygons)), Sources::All);
    for (const Points& ring : rings) arrangement.AddRing(0, {ring});
    arrangement.Build();
    if (!ArePathsSimple(arrangement, rings.size())) return false;
    size_t pieces = 0;
    for (uint32_t face = 0; face < arrangement.FaceCount(); ++face) {
        const int32_t cover = arrangement.FaceCover(face)[0];
        if (cover < 0 || cover > 1) return false;
        pieces += cover;
    }
    return pieces == polygons.size();
}

inline bool IsValid(const Figure& figure) {
    const auto isValidAlone = [](const Member& member) {
        if (member.kind == Kind::Area) return ArePolygonsValid({&member, 1});
        return member.kind == Kind::Points || !IsOnePoint(member.paths[0]);
    };
    if (!IsFinite(figure) || !std::ranges::all_of(figure, isValidAlone)) return false;
    return HoldsForEachGroup(figure, [](auto members) {
        return members[0].kind != Kind::Area || members.size() == 1 || ArePolygonsValid(members);
    });
}

// Lines meet each other and themselves at their ends only, and closed lines have no ends.
inline bool AreLinesSimple(std::span<const Points> lines, const Frame& frame) {
    Arrangement arrangement(frame, Sources::All);
    std::map<std::pair<double, double>, int> endsAt;
    for (const Points& line : lines) {
        if (IsOnePoint(line)) continue;
        arrangement.AddLine(0, {line});
        if (line.front() == line.back()) continue;
        for (const WKSPoint& end : {line.front(), line.back()}) ++endsAt[{end.x, end.y}];
    }
    arrangement.Build();
    if (!ArePathsSimple(arrangement, lines.size() - std::ranges::count_if(lines, IsOnePoint))) return false;
    std::vector<int> edgesAt(arrangement.NodeCount());
    for (uint32_t side = 0; side < 2 * arrangement.EdgeCount(); ++side) ++edgesAt[arrangement.Origin(side)];
    for (uint32_t node = 0; node < edgesAt.size(); ++node) {
        const WKSPoint point = arrangement.NodePoint(node);
        if (edgesAt[node] > 2 && edgesAt[node] != endsAt[{point.x, point.y}]) return false;
    }
    return true;
}

// Points are all different; of polygons, each ring is asked for itself.
inline bool IsSimple(const Figure& figure) {
    return HoldsForEachGroup(figure, [](std::span<const Member> members) {
        const Frame frame = ExactFrameFor(ExtentOf(members));
        std::vector<Points> paths;
        for (const Member& member : members) paths.insert(paths.end(), member.paths.begin(), member.paths.end());
        if (members[0].kind == Kind::Lines) return AreLinesSimple(paths, frame);
        if (members[0].kind == Kind::Area) {
            return std::ranges::all_of(paths, [&](const Points& ring) { return AreLinesSimple({&ring, 1}, frame); });
        }
        return Overlay(frame, Operation::Union, FeatureList(members), {}).points.points.size() == paths.size();
    });
}

}  // namespace ZEPH::topology::cases
