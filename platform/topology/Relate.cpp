/*
 * Works out how the interiors, borders and exteriors of two collections meet, as nine dimensions,
 * and tests such a matrix against patterns or named relations. `Relate` goes through the faces,
 * edges and nodes of one arrangement, places each in both collections and records its dimension of
 * 2, 1 or 0. `Holds` and `Matches` then need only the matrix.
 */
#include "platform/topology/Relate.h"

#include <algorithm>

#include "platform/topology/Collections.h"

namespace ZEPH::topology {

// The order matters: entry a * 3 + b is for place a of the first and place b of the second.
enum Place : uint8_t { kInterior, kBorder, kExterior };

bool Matrix::Matches(std::string_view pattern) const {
    if (pattern.size() != dimensions.size()) throw kWrongKind;
    // Does not stop at the first mismatch, so a wrong character further on still throws.
    bool matches = true;
    for (size_t i = 0; i < pattern.size(); ++i) {
        switch (pattern[i]) {
            case '*': break;
            case 'T': matches &= dimensions[i] >= 0; break;
            case 'F': matches &= dimensions[i] < 0; break;
            case '0': case '1': case '2': matches &= dimensions[i] == pattern[i] - '0'; break;
            default: throw kWrongKind;
        }
    }
    return matches;
}

std::string Matrix::Text() const {
    std::string text;
    // Dimension -1 picks F and 2 picks the last character.
    for (int8_t dimension : dimensions) text += "F012"[dimension + 1];
    return text;
}

bool Holds(Relation relation, const Matrix& matrix, Kind first, Kind second) {
    const auto& d = matrix.dimensions;
    // The entries in which a border meets an interior or the other border.
    const int interiors = d[0], borders = std::max({d[1], d[3], d[4]});
    const bool meets = interiors >= 0 || borders >= 0, touches = interiors < 0 && borders >= 0;
    const bool inside = d[2] < 0 && d[5] < 0, bothReachOut = d[2] >= 0 && d[6] >= 0;
    switch (relation) {
        case Relation::Disjoint: return !meets;
        case Relation::Intersects: return meets;
        case Relation::InteriorsMeet: return interiors >= 0;
        case Relation::Touches: return touches;
        case Relation::TouchesAtPoints: return touches && borders == 0;
        case Relation::TouchesAlongLines: return touches && borders == 1;
        // A point on the border of an area has no interior in common with it, so it is `Within`
        // but not `In`.
        case Relation::In: return interiors >= 0 && inside;
        case Relation::Within: return meets && inside;
        case Relation::Overlaps: return first == second && interiors == static_cast<int>(first) && bothReachOut;
        case Relation::Crosses:
            if (first == second) return first == Kind::Lines && interiors == 0;
            // The operand of lower dimension has to reach outside the other.
            return interiors >= 0 && (first < second ? d[2] : d[6]) >= 0;
        // An area takes part with its border, a line with its interior: two areas read entry 4, a
        // line and an area entry 1.
        case Relation::SharesLine: return d[(first == Kind::Area) * 3 + (second == Kind::Area)] == 1;
    }
    return false;
}

Matrix Relate(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second) {
    const Collections pair(frame, first, second);
    const Arrangement::State& state = pair.State();
    const FaceGraph& graph = state.graph;
    Matrix matrix{{-1, -1, -1, -1, -1, -1, -1, -1, 2}};
    auto meet = [&](Place a, Place b, int8_t dimension) {
        int8_t& entry = matrix.dimensions[a * 3 + b];
        // Keeps the highest dimension, so the order of the steps below does not matter.
        entry = std::max(entry, dimension);
    };

    // Face 0 lies outside both, which the 2 at the end of the matrix already says.
    for (uint32_t f = 1; f < graph.Faces(); ++f) {
        const auto inside = pair.OnFace(f);
        meet(inside[0] ? kInterior : kExterior, inside[1] ? kInterior : kExterior, 2);
    }
    for (uint32_t e = 0; e < state.net.edges.size(); ++e) {
        const auto right = pair.OnFace(graph.FaceOf(2 * e)), left = pair.OnFace(graph.FaceOf(2 * e + 1)), on = pair.OnEdge(e);
        // Covered on one side only is a border. Between two areas of the same collection both
        // sides are covered, and the edge is interior.
        auto place = [&](int i) { return right[i] != left[i] ? kBorder : on[i] ? kInterior : kExterior; };
        meet(place(0), place(1), 1);
    }

    // A line ends where an odd number of its parts do.
    std::vector<std::array<bool, 2>> ends(state.store.Size());
    for (const Inputs::Entry& entry : state.inputs.Entries()) {
        if (entry.kind != PathKind::Line || entry.Size() == 0) continue;
        // Toggles both ends, so a closed line cancels itself out at its vertex and has no end.
        for (uint32_t point : {entry.first, entry.first + entry.Size() - 1}) ends[state.inputs.VertexOf(point)][entry.operand] ^= true;
    }
    for (uint32_t n = 0; n < state.net.points.size(); ++n) {
        if (graph.Star(n).empty()) continue;
        const auto points = pair.PointsOn(n);
        auto place = [&](int i) {
            bool some = false, all = true, line = false;
            for (uint32_t side : graph.Star(n)) {
                const bool covered = pair.OnFace(graph.FaceOf(side))[i];
                some |= covered;
                all &= covered;
                line |= pair.OnEdge(side >> 1)[i];
            }
            // Areas come before lines and lines before points: a line's end within an area is
            // interior.
            if (some) return all ? kInterior : kBorder;
            if (line) return ends[state.net.vertices[n]][i] ? kBorder : kInterior;
            return points[i] ? kInterior : kExterior;
        };
        meet(place(0), place(1), 0);
    }
    for (const auto& [node, face] : pair.LoneNodes()) {
        const auto points = pair.PointsOn(node), inside = pair.OnFace(face);
        meet(points[0] || inside[0] ? kInterior : kExterior, points[1] || inside[1] ? kInterior : kExterior, 0);
    }
    return matrix;
}

}  // namespace ZEPH::topology
