/*
 * Tells how two geometries lie to each other by filling a matrix of nine dimensions, which
 * Matches, Text and Holds then read. Relate takes the cheapest way that gives an answer: a plain
 * pair of rings, then an arrangement simplified outside the common window, then a full one. Both
 * arrangements end in MatrixOf, which places faces, edges and nodes in each operand and keeps the
 * highest dimension for each entry. EndsOf must run first, as the ends of lines decide what is
 * boundary at a node.
 */
#include "topology/operations/Relate.h"

#include <algorithm>

#include "math/base/Envelopes.h"
#include "topology/operations/Collections.h"
#include "topology/operations/PlainPair.h"

namespace ZEPH::topology {

// The values are row and column numbers in the matrix: the first's boundary in the second's
// exterior is entry 1 * 3 + 2 = 5.
enum Location : uint8_t { kInterior, kBoundary, kExterior };

// A mismatch does not end the loop, so a wrong character further on still throws.
bool Matrix::Matches(std::string_view pattern) const {
    if (pattern.size() != dimensions.size()) throw kWrongKind;
    bool matches = true;
    for (size_t i = 0; i < pattern.size(); ++i) {
        switch (pattern[i]) {
            case '*': break;
            case 'T': matches &= dimensions[i] >= 0; break;
            case 'F': matches &= dimensions[i] < 0; break;
            case '0':
            case '1':
            case '2': matches &= dimensions[i] == pattern[i] - '0'; break;
            default: throw kWrongKind;
        }
    }
    return matches;
}

// Dimensions must lie within -1 to 2, as they index the four characters: -1 gives F and 2 gives 2.
std::string Matrix::Text() const {
    std::string text;
    for (int8_t dimension : dimensions) text += "F012"[dimension + 1];
    return text;
}

// Entries 0, 1, 3 and 4 are where the two themselves meet. Entries 2 and 5 are what the first has
// outside the second, and 6 is the second's interior outside the first.
bool Holds(Relation relation, const Matrix& matrix, Kind first, Kind second) {
    const auto& d = matrix.dimensions;
    const int interiors = d[0], boundaries = std::max({d[1], d[3], d[4]});
    const bool meets = interiors >= 0 || boundaries >= 0, touches = interiors < 0 && boundaries >= 0;
    const bool inside = d[2] < 0 && d[5] < 0, bothReachOut = d[2] >= 0 && d[6] >= 0;
    switch (relation) {
        case Relation::Disjoint: return !meets;
        case Relation::Intersects: return meets;
        case Relation::InteriorsMeet: return interiors >= 0;
        case Relation::Touches: return touches;
        case Relation::TouchesAtPoints: return touches && boundaries == 0;
        case Relation::TouchesAlongLines: return touches && boundaries == 1;
        case Relation::In: return interiors >= 0 && inside;
        // Unlike In, this also holds where only boundaries are involved, as for a line that runs
        // along the edge of an area.
        case Relation::Within: return meets && inside;
        case Relation::Overlaps: {
            // Of an area that is thinner than the tolerance, a line is left.
            const int least = first == Kind::Area ? 0 : static_cast<int>(first);
            return first == second && interiors >= least && bothReachOut;
        }
        case Relation::Crosses:
            // Lines that share a stretch have interiors of dimension 1 and so do not cross. Of two
            // different kinds, the lower one must reach out of the higher, hence the choice
            // between entries 2 and 6.
            if (first == second) return first == Kind::Lines && interiors == 0;
            return interiors >= 0 && (first < second ? d[2] : d[6]) >= 0;
        // An area takes part with its boundary and anything else with its interior: two areas read
        // entry 4, a line and an area entry 1, two lines entry 0.
        case Relation::SharesLine: return d[(first == Kind::Area) * 3 + (second == Kind::Area)] == 1;
    }
    return false;
}

namespace {

using Ends = std::vector<std::array<bool, 2>>;  // by vertex and operand

// A line ends where an odd number of its parts do.
Ends EndsOf(const Arrangement::State& state, std::span<const Feature> first, std::span<const Feature> second) {
    // Toggling counts modulo two: a vertex where three parts end stays an end, one where two meet
    // does not. A closed part toggles the same vertex twice and so has no end.
    Ends ends(state.store.Size());
    for (const Inputs::Entry& entry : state.inputs.Entries()) {
        // Entries number the features of both operands in one row, the second's after the first's.
        const Feature& given = entry.operand ? second[entry.feature - first.size()] : first[entry.feature];
        if (given.kind != Kind::Lines || entry.Size() == 0) continue;
        for (uint32_t point : {entry.first, entry.Last()}) ends[state.inputs.VertexOf(point)][entry.operand] ^= true;
    }
    return ends;
}

// An edge has the sides 2 * edge and 2 * edge + 1. Where an area covers just one of them, the edge
// is its boundary; otherwise OnEdge decides.
Location LocationOfEdge(const Collections& pair, uint32_t edge, int operand) {
    const FaceGraph& graph = pair.State().graph;
    const uint32_t right = graph.FaceOf(2 * edge), left = graph.FaceOf(2 * edge + 1);
    if (pair.OnFace(right)[operand] != pair.OnFace(left)[operand]) return kBoundary;
    return pair.OnEdge(edge)[operand] ? kInterior : kExterior;
}

// Of a node that has edges. Areas count before lines, and lines before points.
Location LocationOfNode(const Collections& pair, const Ends& ends, uint32_t node, int operand) {
    const FaceGraph& graph = pair.State().graph;
    bool someFace = false, allFaces = true, line = false;
    for (uint32_t side : graph.Star(node)) {
        const bool covered = pair.OnFace(graph.FaceOf(side))[operand];
        someFace |= covered;
        allFaces &= covered;
        line |= pair.OnEdge(side >> 1)[operand];
    }
    if (someFace) return allFaces ? kInterior : kBoundary;
    // Ends are kept by vertex, so the node must be translated first.
    if (line) return ends[pair.State().net.vertices[node]][operand] ? kBoundary : kInterior;
    return pair.PointsOn(node)[operand] ? kInterior : kExterior;
}

// Takes its own copy of the ends, because short contacts add to them. The last entry starts at 2,
// as the plane goes on beyond both operands.
Matrix MatrixOf(const Collections& pair, Ends ends) {
    const FaceGraph& graph = pair.State().graph;
    Matrix matrix{{-1, -1, -1, -1, -1, -1, -1, -1, 2}};
    // Keeps the higher dimension, so the order of calls does not matter: an edge inside both areas
    // leaves the 2 that a common face has put in entry 0.
    const auto meet = [&](int8_t dimension, auto positionIn) {
        int8_t& entry = matrix.dimensions[positionIn(0) * 3 + positionIn(1)];
        entry = std::max(entry, dimension);
    };
    for (uint32_t face = 1; face < graph.Faces(); ++face) {
        meet(2, [&](int operand) { return pair.OnFace(face)[operand] ? kInterior : kExterior; });
    }
    for (uint32_t edge = 0; edge < graph.Edges().size(); ++edge) {
        // An edge that is a short contact adds no dimension 1; its nodes still count below with 0.
        // If it ends a line, both nodes become ends, so this loop must come before that over the
        // nodes.
        const std::optional<ShortContact> contact = pair.ContactOn(edge);
        if (!contact) meet(1, [&](int operand) { return LocationOfEdge(pair, edge, operand); });
        if (!contact || !contact->endingLine) continue;
        for (const uint32_t node : contact->nodes) ends[pair.State().net.vertices[node]][*contact->endingLine] = true;
    }
    for (uint32_t node = 0; node < graph.Points().size(); ++node) {
        if (!graph.Star(node).empty()) meet(0, [&](int operand) { return LocationOfNode(pair, ends, node, operand); });
    }
    // These have no edges to tell where they lie, so the face around them does.
    for (const Collections::Lone& lone : pair.LoneNodes()) {
        const Collections::Inside points = pair.PointsOn(lone.node), areas = pair.OnFace(lone.face);
        meet(0, [&](int operand) { return points[operand] || areas[operand] ? kInterior : kExterior; });
    }
    return matrix;
}

// Not thinner than the tolerance anywhere near.
bool IsBroad(const Frame& frame, const Feature& feature) {
    if (feature.kind != Kind::Area) return true;
    const double tolerance = Grid(frame).Tolerance() / frame.units;
    return std::ranges::any_of(feature.paths, [&](const Path& ring) {
        double twiceArea = 0, length = 0;
        for (size_t i = 1; i < ring.points.size(); ++i) {
            const WKSPoint &origin = ring.points[0], &from = ring.points[i - 1], &to = ring.points[i];
            twiceArea += Cross(from - origin, to - origin);
            length += Distance(from, to);
        }
        return std::fabs(twiceArea) > 4 * tolerance * length;
    });
}

// The points in the window, and one of all others: it says as much as thousands.
std::vector<WKSPoint> PointsFor(const WKSEnvelope& window, double margin, const Feature& feature) {
    std::vector<WKSPoint> points;
    bool hasOther = false;
    for (const Path& path : feature.paths) {
        for (const WKSPoint& p : path.points) {
            const bool isNear = p.x >= window.xMin - margin && p.x <= window.xMax + margin &&
                                p.y >= window.yMin - margin && p.y <= window.yMax + margin;
            // The flag spans all paths, so a single far point is kept for the whole feature. It is
            // enough to show that the points reach into the other's exterior.
            if (isNear || !hasOther) points.push_back(p);
            hasOther |= !isNear;
        }
    }
    return points;
}

// The rings of an area that come near the window. The others say nothing there.
std::vector<Path> RingsNear(const WKSEnvelope& window, double margin, const Feature& area) {
    std::vector<Path> rings;
    const WKSEnvelope near = Expanded(window, margin);
    for (const Path& ring : area.paths) {
        // Tested by extent, so a ring that surrounds the window without a point in it is kept.
        if (Intersects(near, EnvelopeOf(ring.points))) rings.push_back(ring);
    }
    return rings;
}

// Whether an area reaches out of the window by more than a spur, whose sides cancel each other out.
bool HasAreaBeyond(const WKSEnvelope& window, const Feature& area, double tolerance) {
    const auto isBroad = [&](auto&& positionOf) {  // .x: how far beyond a side of the window, .y: where along it
        double surplus = 0, length = 0;
        for (const Path& ring : area.paths) {
            for (size_t i = 0; i < ring.points.size(); ++i) {
                WKSPoint from = positionOf(ring.points[i ? i - 1 : ring.points.size() - 1]),
                         to = positionOf(ring.points[i]);
                if (!(from.x > 0 || to.x > 0)) continue;
                // For a line parallel to the side this divides by zero, but the result is used
                // only if the ends lie on different sides.
                const WKSPoint onSide{0, from.y + from.x / (from.x - to.x) * (to.y - from.y)};
                if (from.x < 0) from = onSide;
                if (to.x < 0) to = onSide;
                surplus += (from.x + to.x) / 2 * (to.y - from.y);
                length += Distance(from, to);
            }
        }
        return std::fabs(surplus) > tolerance * length;
    };
    return isBroad([&](const WKSPoint& p) {
               return WKSPoint{p.x - window.xMax, p.y};
           }) ||
           isBroad([&](const WKSPoint& p) {
               return WKSPoint{window.xMin - p.x, p.y};
           }) ||
           isBroad([&](const WKSPoint& p) {
               return WKSPoint{p.y - window.yMax, p.x};
           }) ||
           isBroad([&](const WKSPoint& p) {
               return WKSPoint{window.yMin - p.y, p.x};
           });
}

// Where the extents of both have little in common, their lines elsewhere are drawn more simply. That an operand reaches
// out beyond the other is known beforehand. None when that could not be told from what is thinner than the tolerance.
std::optional<Matrix> RelateInWindow(Collections& pair, const Frame& frame, std::span<const Feature> first,
                                     std::span<const Feature> second, const Watch& watch) {
    // An empty answer sends Relate on to the full arrangement.
    if (first.size() != 1 || second.size() != 1) return std::nullopt;
    const Collections::Windows windows = Collections::WindowsFor(Operation::Intersection, first, second);
    if (!windows[0] || !IsBroad(frame, first[0]) || !IsBroad(frame, second[0])) return std::nullopt;
    const double margin = kFarthestMove * Grid(frame).Tolerance() / frame.units;
    std::array<Feature, 2> features{first[0], second[0]};
    // These hold what the changed features refer to, so they must outlive the loop.
    std::array<std::vector<WKSPoint>, 2> points;
    std::array<std::vector<Path>, 2> paths;
    for (size_t i : {0, 1}) {
        if (features[i].kind == Kind::Points) {
            paths[i] = {{points[i] = PointsFor(*windows[i], margin, features[i])}};
        } else if (features[i].kind == Kind::Area && features[i].paths.size() > 1) {
            paths[i] = RingsNear(*windows[i], margin, features[i]);
        } else {
            continue;
        }
        features[i].paths = paths[i];
    }
    pair.Load(frame, {&features[0], 1}, {&features[1], 1}, windows, watch);
    // The original features will do here, since EndsOf reads only their kinds, which the window
    // leaves as they are.
    Matrix matrix = MatrixOf(pair, EndsOf(pair.State(), first, second));
    for (int operand : {0, 1}) {
        const Feature& feature = operand ? second[0] : first[0];
        if (feature.kind == Kind::Points) continue;  // all of them are there
        const Box extent = ExtentOf({&feature, 1});
        const WKSEnvelope& window = *windows[operand];
        const bool isElsewhere = !pair.HasSurvived(static_cast<uint32_t>(operand));
        const bool isSmall = std::max(extent.x1 - extent.x0, extent.y1 - extent.y0) <= margin;
        // Nothing is left of the operand in the window, and it is so small that it may have
        // collapsed instead of lying elsewhere.
        if (isElsewhere && isSmall) return std::nullopt;
        const bool reachesOut = extent.x0 < window.xMin - margin || extent.x1 > window.xMax + margin ||
                                extent.y0 < window.yMin - margin || extent.y1 > window.yMax + margin;
        if (!isElsewhere && !reachesOut) continue;
        const bool isCertain = feature.kind != Kind::Area || isElsewhere || feature.simple;
        if (!isCertain && !HasAreaBeyond(window, feature, Grid(frame).Tolerance() / frame.units)) return std::nullopt;
        // What was simplified outside is put in by hand, the kind serving as its dimension. A
        // first area that reaches out gets 2 in entry 2 and, for its boundary, 1 in entry 5.
        matrix.dimensions[operand ? 6 : 2] = static_cast<int8_t>(feature.kind);
        if (feature.kind == Kind::Area) matrix.dimensions[operand ? 7 : 5] = 1;
    }
    return matrix;
}

}  // namespace

Matrix Relate(const Frame& frame, std::span<const Feature> first, std::span<const Feature> second,
              const Progress& progress) {
    // Of one alone, only the dimensions are asked.
    const bool isPlainRing = first.size() == 1 && second.empty() && PlainPair().Relate(frame, first[0], first[0]);
    // Held against itself, the ring was found plain; with no second geometry, its interior and
    // boundary lie wholly in the exterior.
    if (isPlainRing) return {{-1, -1, 2, -1, -1, 1, -1, -1, 2}};
    if (first.size() == 1 && second.size() == 1) {
        if (const std::optional<Matrix> matrix = PlainPair().Relate(frame, first[0], second[0])) return *matrix;
    }
    // From here on the spans view what these two hold, and their sizes may differ from those
    // passed in.
    const DividedFeatures a(frame, first), b(frame, second);
    first = a.All();
    second = b.All();
    // A copy, as LowerVanished may change the features between rounds. The first's come before the
    // second's, which the split by size below and EndsOf rely on.
    std::vector<Feature> features(first.begin(), first.end());
    features.insert(features.end(), second.begin(), second.end());
    Collections pair(Sources::All);  // as for all pairs at once, so that the answers agree
    Watch watch(progress);
    if (const std::optional<Matrix> matrix = RelateInWindow(pair, frame, first, second, watch.Part(0, 0.3)))
        return *matrix;
    // Loads again for as long as LowerVanished reports a change. Further rounds get an empty part
    // of the progress, since the first has used it up.
    for (watch = watch.Part(0.3, 1);; watch = watch.Part(1, 1)) {
        pair.Load(frame, std::span(features).first(first.size()), std::span(features).last(second.size()), {}, watch);
        if (!LowerVanished(features, [&](uint32_t f) { return !pair.HasSurvived(f); })) break;
    }
    // Kinds are read as they were before any lowering, so an area that became a line gets no ends
    // from EndsOf.
    return MatrixOf(pair, EndsOf(pair.State(), first, second));
}

}  // namespace ZEPH::topology
