// The topology engine beside GEOS and the polyclipping library, on one thread and on the same data.

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <polyclipping/clipper.hpp>

#include "topology/base/Box.h"
#include "topology/buffer/Buffer.h"
#include "topology/testing/Oracle.h"
#include "topology/operations/Relate.h"

// What the program holds, and the most that it has held.
static size_t heldBytes = 0, peakBytes = 0;

// Takes over allocation for the program, plain array new included, since its default form calls
// this one. It counts what malloc set aside, which can exceed the size asked for, because delete
// can read that same figure back from the block alone. The counters are plain variables without a
// lock, so the figures hold for one thread only.
[[gnu::noinline]] void* operator new(size_t size) {
    void* const block = std::malloc(size);
    if (!block) throw std::bad_alloc();
    heldBytes += malloc_usable_size(block);
    peakBytes = std::max(peakBytes, heldBytes);
    return block;
}

[[gnu::noinline]] void operator delete(void* block) noexcept {
    // The size has to be read before the block is freed. For null it is zero, so deleting null
    // leaves the total as it was.
    heldBytes -= malloc_usable_size(block);
    std::free(block);
}

// The size handed in is the one asked for, not the one counted by new. Subtracting it would let
// heldBytes drift upwards, so it is dropped and the block is measured again.
void operator delete(void* block, size_t) noexcept { operator delete(block); }

namespace ZEPH::topology {
namespace {

using samples::Polygon;

// Counts points as they are stored, the closing point of a ring included. The union benchmarks
// divide by this one figure, which keeps their rates comparable.
size_t PointsOf(const std::vector<Polygon>& polygons) {
    size_t points = 0;
    for (const Polygon& polygon : polygons) {
        for (const auto& ring : polygon) points += ring.size();
    }
    return points;
}

std::vector<oracle::Geometry> ToOracle(const std::vector<Polygon>& polygons) {
    // Has to come before the first geometry is made.
    oracle::Start();
    std::vector<oracle::Geometry> geometries;
    for (const Polygon& polygon : polygons) geometries.push_back(oracle::Polygon(polygon));
    return geometries;
}

ClipperLib::Path ToClipper(std::span<const WKSPoint> points) {
    ClipperLib::Path path;
    for (const WKSPoint& p : points) {
        // The origin is taken off before scaling, so that the integers stay small: a point at
        // (450001, 5400002) becomes (1, 2) times the units of the frame. Rounding goes to the
        // nearest integer, as the library stores no fractions.
        const WKSPoint units = samples::kFrame.units * (p - WKSPoint{4.5e5, 5.4e6});  // few enough for its fast mode
        path.push_back({std::llround(units.x), std::llround(units.y)});
    }
    return path;
}

std::vector<ClipperLib::Paths> ToClipper(const std::vector<Polygon>& polygons) {
    std::vector<ClipperLib::Paths> all;
    for (const Polygon& polygon : polygons) {
        all.emplace_back();
        // A closed ring repeats its first point at the end, while the library closes paths by
        // itself. Without the first point, A B C A becomes B C A, the same ring with each corner
        // once. A ring must not be empty here, or subspan(1) would reach past its end.
        for (const auto& ring : polygon) all.back().push_back(ToClipper(std::span(ring).subspan(1)));
    }
    return all;
}

// ---- Union

const std::vector<Polygon>& UnionData(int64_t kind) {
    // Both sets are built on the first call, whichever is asked for, and stay until the program
    // ends. Callers fetch them before their timed loop, so that building them is neither timed nor
    // counted as memory of a union.
    static const std::vector<Polygon> data[] = {samples::Parcels(100, 6), samples::Blobs(20'000, 64, 80)};
    return data[kind];
}
// These are positions in the array of UnionData and have to follow its order.
constexpr int64_t kParcels = 0, kBlobs = 1;

template <class Union>
void MeasureUnion(benchmark::State& state, const std::vector<Polygon>& polygons, Union&& unite) {
    // The bytes held at this point, above all the input, are later taken off the peak, so that the
    // counter shows only what the union adds: its working storage and its result.
    const size_t points = PointsOf(polygons), before = heldBytes;
    // Brings the peak down to the present level; otherwise a hungrier benchmark that ran earlier
    // would still show in this one.
    peakBytes = heldBytes;
    // The result is a temporary that dies at the end of the statement, so results of several
    // rounds do not pile up in the peak.
    for (auto _ : state) benchmark::DoNotOptimize(unite());
    state.SetItemsProcessed(state.iterations() * points);
    // For example, 100 MB held before, a peak of 150 MB and a million points give 50 bytes per
    // vertex.
    state.counters["peak_bytes_per_vertex"] = static_cast<double>(peakBytes - before) / static_cast<double>(points);
}

void Union_Core(benchmark::State& state) {
    // The features are made outside the loop, so only Unite is timed.
    const samples::Features features(UnionData(state.range(0)));
    MeasureUnion(state, UnionData(state.range(0)), [&] { return Unite(samples::kFrame, features.all); });
}

// What needs the most memory: areas not known to be simple, with Zs, Ms and IDs, in the two operands of an overlay.
void UnionMemory_Core(benchmark::State& state, uint32_t count, uint32_t points, double radius) {
    const std::vector<Polygon> polygons = samples::Blobs(count, points, radius);
    // One value for each corner and one for the closing point: blobs of 4 corners need 5. The
    // arrays have to be as long as the rings of the blobs, because each path below is given the
    // same ones.
    const std::vector<double> values(points + 1);
    const std::vector<int32_t> ids(points + 1);
    samples::Features features(polygons, false);
    // Keeps the points of the path and adds Zs, Ms and IDs, which the union then has to carry
    // along.
    for (Path& path : features.paths) path = {path.points, values, values, ids};
    // Splits the areas into the two operands by their order: 80,000 blobs give 40,000 on each
    // side, two huge rings give one each.
    const auto first = std::span(features.all).first(count / 2), second = std::span(features.all).subspan(count / 2);
    MeasureUnion(state, polygons, [&] { return Overlay(samples::kFrame, Operation::Union, first, second); });
}

void Union_Geos(benchmark::State& state) {
    // GEOSUnaryUnion takes a single geometry, so all polygons are gathered into one multipolygon
    // before the timing begins.
    const oracle::Geometry all = oracle::Collect(GEOS_MULTIPOLYGON, ToOracle(UnionData(state.range(0))));
    for (auto _ : state) oracle::Checked(GEOSUnaryUnion(all.get()));
    state.SetItemsProcessed(state.iterations() * PointsOf(UnionData(state.range(0))));
}

void Union_Polyclipping(benchmark::State& state) {
    const std::vector<ClipperLib::Paths> all = ToClipper(UnionData(state.range(0)));
    for (auto _ : state) {
        // A clipper keeps the paths it was given even after Execute. One that served several
        // rounds would unite ever more copies, so each round starts with a new one and adding the
        // paths is part of the time.
        ClipperLib::Clipper clipper;
        ClipperLib::Paths result;
        for (const auto& paths : all) clipper.AddPaths(paths, ClipperLib::ptSubject, true);
        // Where two polygons of the same direction overlap, the winding number is 2. The non-zero
        // rule counts that as inside, while the library's default, even-odd, would cut a hole
        // there.
        clipper.Execute(ClipperLib::ctUnion, result, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    }
    state.SetItemsProcessed(state.iterations() * PointsOf(UnionData(state.range(0))));
}

BENCHMARK(Union_Core)->Arg(kParcels)->Arg(kBlobs)->Unit(benchmark::kMillisecond);
BENCHMARK(Union_Geos)->Arg(kParcels)->Arg(kBlobs)->Unit(benchmark::kMillisecond);
BENCHMARK(Union_Polyclipping)->Arg(kParcels)->Unit(benchmark::kMillisecond);  // 20 seconds for the blobs
// The numbers after the name are the count of blobs, the corners of each and the radius.
BENCHMARK_CAPTURE(UnionMemory_Core, more_crossings_than_corners, 80'000, 4, 60)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UnionMemory_Core, triangles_apart, 80'000, 3, 5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UnionMemory_Core, a_heap, 5000, 64, 3000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UnionMemory_Core, two_huge_rings, 2, 200'000, 1e5)->Unit(benchmark::kMillisecond);

// ---- Two layers, one shifted against the other

struct Layers {
    std::vector<Polygon> first = samples::Parcels(60, 5), second = samples::Parcels(60, 5, 23, 2);
    std::vector<std::pair<uint32_t, uint32_t>> pairs;  // whose envelopes meet

    Layers() {
        // The boxes of the second layer are made once and then compared with each polygon of the
        // first. That is a plain double loop, which is affordable because it runs a single time,
        // outside all timing.
        std::vector<Box> extents;
        // Ring 0 is the outer one; holes lie within it and cannot widen the box.
        for (const Polygon& polygon : second) extents.push_back(Box::Round(polygon[0], 0));
        for (uint32_t a = 0; a < first.size(); ++a) {
            const Box extent = Box::Round(first[a][0], 0);
            for (uint32_t b = 0; b < second.size(); ++b) {
                if (extent.Meets(extents[b])) pairs.push_back({a, b});
            }
        }
    }
};

// Built on first use and then shared by the three libraries, so that they work through the same
// pairs. The pairs are indices into the two layers, so anything made from a layer has to keep its
// order.
const Layers& TwoLayers() {
    static const Layers layers;
    return layers;
}

// Polygons that are known to be simple, as GEOS needs them, and polygons of which nothing is known.
void Intersections_Core(benchmark::State& state, bool simple) {
    const samples::Features first(TwoLayers().first, simple), second(TwoLayers().second, simple);
    // One Overlayer serves all pairs and all rounds, so making it is not timed.
    Overlayer overlay;
    for (auto _ : state) {
        for (const auto& [a, b] : TwoLayers().pairs) {
            benchmark::DoNotOptimize(
                overlay(samples::kFrame, Operation::Intersection, {&first.all[a], 1}, {&second.all[b], 1}, Kind::Area));
        }
    }
    // An item is a pair of polygons here, not a point as in the unions.
    state.SetItemsProcessed(state.iterations() * TwoLayers().pairs.size());
}

void Intersections_Geos(benchmark::State& state) {
    const auto first = ToOracle(TwoLayers().first), second = ToOracle(TwoLayers().second);
    for (auto _ : state) {
        for (const auto& [a, b] : TwoLayers().pairs) oracle::Checked(GEOSIntersection(first[a].get(), second[b].get()));
    }
    state.SetItemsProcessed(state.iterations() * TwoLayers().pairs.size());
}

void Intersections_Polyclipping(benchmark::State& state) {
    const auto first = ToClipper(TwoLayers().first), second = ToClipper(TwoLayers().second);
    for (auto _ : state) {
        for (const auto& [a, b] : TwoLayers().pairs) {
            // A new clipper for each pair, as paths of the pair before would otherwise still take
            // part.
            ClipperLib::Clipper clipper;
            ClipperLib::Paths result;
            // An intersection needs the two roles, subject and clip; in the union above all
            // polygons were subjects.
            clipper.AddPaths(first[a], ClipperLib::ptSubject, true);
            clipper.AddPaths(second[b], ClipperLib::ptClip, true);
            clipper.Execute(ClipperLib::ctIntersection, result);
        }
    }
    state.SetItemsProcessed(state.iterations() * TwoLayers().pairs.size());
}

BENCHMARK_CAPTURE(Intersections_Core, known_simple, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Intersections_Core, unknown, false)->Unit(benchmark::kMillisecond);
BENCHMARK(Intersections_Geos)->Unit(benchmark::kMillisecond);
BENCHMARK(Intersections_Polyclipping)->Unit(benchmark::kMillisecond);

// How every pair of two layers lies: the core answers with whole matrices, GEOS with the bare question whether they
// meet, prepared, or with matrices too. Shifted layers cross plainly; in a layer with itself all boundaries are shared;
// blobs overlap within their own layer too.
constexpr int64_t kShifted = 0, kItself = 1, kTwiceBlobs = 2;
const std::array<std::vector<Polygon>, 2>& RelatedData(int64_t kind) {
    // The order follows kShifted, kItself and kTwiceBlobs. All three are built when the first is
    // asked for. The second holds two equal copies of one layer, so each polygon there also meets
    // its twin.
    static const std::array<std::vector<Polygon>, 2> data[] = {
        {TwoLayers().first, TwoLayers().second},
        {TwoLayers().first, TwoLayers().first},
        {samples::Blobs(3600, 64, 50), samples::Blobs(3600, 64, 50, 2)}};
    return data[kind];
}

void RelatedPairs_Core(benchmark::State& state) {
    const samples::Features first(RelatedData(state.range(0))[0], false), second(RelatedData(state.range(0))[1], false);
    // One call takes both layers whole, so whatever search for neighbours it needs is within the
    // time. That is why the GEOS version builds its tree inside the loop.
    for (auto _ : state) benchmark::DoNotOptimize(RelateAll(samples::kFrame, first.all, second.all));
}

// Meet goes through the prepared geometry, Matrix through a pattern for the relation of the two.
enum class Question { Meet, Matrix };

void RelatedPairs_Geos(benchmark::State& state, Question question) {
    const auto first = ToOracle(RelatedData(state.range(0))[0]), second = ToOracle(RelatedData(state.range(0))[1]);
    for (auto _ : state) {
        GEOSSTRtree* tree = GEOSSTRtree_create(10);
        // The geometry serves both as the box to file under and as the item to get back. The tree
        // does not own it; `second` does, and outlives the tree.
        for (const auto& geometry : second) GEOSSTRtree_insert(tree, geometry.get(), geometry.get());
        size_t found = 0;
        std::vector<const GEOSGeometry*> near;
        // GEOS wants a plain C function, so the lambda captures nothing and gets the list through
        // the untyped pointer.
        const auto gather = [](void* item, void* list) {
            static_cast<decltype(near)*>(list)->push_back(static_cast<GEOSGeometry*>(item));
        };
        for (const auto& geometry : first) {
            near.clear();
            // The tree compares envelopes only. What it finds are candidates, which the exact test
            // below has to decide.
            GEOSSTRtree_query(tree, geometry.get(), gather, &near);
            // Preparing costs once for each geometry of the first layer and pays off over all its
            // candidates.
            const GEOSPreparedGeometry* prepared = GEOSPrepare(geometry.get());
            for (const GEOSGeometry* other : near) {
                // The pattern asks only that the interiors share a point. Two parcels with nothing
                // but an edge in common count for Meet and not for Matrix, so `found` differs
                // between the two questions; it is there to keep the calls from being optimized
                // away.
                found += question == Question::Meet ? GEOSPreparedIntersects(prepared, other)
                                                    : GEOSRelatePattern(geometry.get(), other, "T********");
            }
            GEOSPreparedGeom_destroy(prepared);
        }
        GEOSSTRtree_destroy(tree);
        benchmark::DoNotOptimize(found);
    }
}

void AllLayers(benchmark::internal::Benchmark* run) {
    run->Arg(kShifted)->Arg(kItself)->Arg(kTwiceBlobs)->Unit(benchmark::kMillisecond);
}

BENCHMARK(RelatedPairs_Core)->Apply(AllLayers);
BENCHMARK_CAPTURE(RelatedPairs_Geos, meet, Question::Meet)->Apply(AllLayers);
BENCHMARK_CAPTURE(RelatedPairs_Geos, matrix, Question::Matrix)->Apply(AllLayers);

// ---- Buffers of long lines, whose points are ten metres apart; the argument is the distance

const std::vector<samples::Points>& Rivers() {
    // Made once and shared, so that the three libraries buffer the same lines.
    static const std::vector<samples::Points> rivers = samples::Rivers(100, 2000);
    return rivers;
}

// All three draw a quarter circle with eight lines.
constexpr int kQuarterLines = 8;
// Each of the eight lines spans 11.25 degrees. Halfway along, 5.625 degrees from its ends, it lies
// distance * (1 - cos 5.625°) inside the true circle, about 0.0048 of the distance: 0.48 for a
// distance of 100.
double DeviationFor(double distance) { return distance * (1 - std::cos(std::numbers::pi / 4 / kQuarterLines)); }

void Buffers_Core(benchmark::State& state, BufferStyle style) {
    const auto distance = static_cast<double>(state.range(0));
    // The style came by value, so this changes a copy. It has to be set before Buffers is made
    // from it.
    style.deviation = DeviationFor(distance);
    Buffers buffers(samples::kFrame, style);
    for (auto _ : state) {
        for (const samples::Points& river : Rivers()) {
            const Path path{river};
            benchmark::DoNotOptimize(buffers.Make({Kind::Lines, {&path, 1}}, distance));
        }
    }
}

void Buffers_Geos(benchmark::State& state, BufferStyle style) {
    oracle::Start();
    // Indexed by the value of BufferStyle::Join, so the order here has to be that of its
    // enumerators: round, mitre, bevel.
    constexpr int kJoins[] = {GEOSBUF_JOIN_ROUND, GEOSBUF_JOIN_MITRE, GEOSBUF_JOIN_BEVEL};
    const bool flat = style.ends == BufferStyle::End::Flat;
    GEOSBufferParams* const settings = GEOSBufferParams_create();
    GEOSBufferParams_setQuadrantSegments(settings, kQuarterLines);
    GEOSBufferParams_setEndCapStyle(settings, flat ? GEOSBUF_CAP_FLAT : GEOSBUF_CAP_ROUND);
    GEOSBufferParams_setJoinStyle(settings, kJoins[static_cast<int>(style.joins)]);
    GEOSBufferParams_setMitreLimit(settings, style.mitreLimit);
    // For a single side GEOS goes by the sign of the distance, and positive means left. The
    // distances in use are all positive, which fits kLeft.
    GEOSBufferParams_setSingleSided(settings, style.side != BufferStyle::Side::Both);
    std::vector<oracle::Geometry> rivers;
    for (const samples::Points& river : Rivers()) rivers.push_back(oracle::Line(river));
    for (auto _ : state) {
        for (const oracle::Geometry& river : rivers) {
            oracle::Checked(GEOSBufferWithParams(river.get(), settings, static_cast<double>(state.range(0))));
        }
    }
    GEOSBufferParams_destroy(settings);
}

void Buffers_Polyclipping(benchmark::State& state) {
    // The paths are in integer units of the frame, so the distance has to be scaled in the same
    // way.
    const double distance = static_cast<double>(state.range(0)) * samples::kFrame.units;
    std::vector<ClipperLib::Path> rivers;
    for (const samples::Points& river : Rivers()) rivers.push_back(ToClipper(river));
    for (auto _ : state) {
        for (const ClipperLib::Path& river : rivers) {
            // The deviation comes from the scaled distance and so is in units too, which keeps
            // eight lines to the quarter circle. The 2 is the limit for mitres and has no effect
            // on round joins. The offset is new for each river because it keeps the paths added to
            // it.
            ClipperLib::ClipperOffset offset(2, DeviationFor(distance));
            ClipperLib::Paths result;
            offset.AddPath(river, ClipperLib::jtRound, ClipperLib::etOpenRound);
            offset.Execute(result, distance);
        }
    }
}

// With points ten metres apart, the distances run from a fifth of a segment to two hundred
// segments, where parts of the buffer far along the line overlap.
void Distances(benchmark::internal::Benchmark* run) {
    run->Arg(2)->Arg(20)->Arg(50)->Arg(80)->Arg(200)->Arg(2000)->Unit(benchmark::kMillisecond);
}

constexpr BufferStyle kRound, kFlat{.ends = BufferStyle::End::Flat};
// Designated initializers have to follow the order of the members, so side stands before ends.
constexpr BufferStyle kLeft{.side = BufferStyle::Side::Left, .ends = BufferStyle::End::Flat};
constexpr BufferStyle kMitred{.joins = BufferStyle::Join::Mitre}, kBevelled{.joins = BufferStyle::Join::Bevel};
BENCHMARK_CAPTURE(Buffers_Core, round, kRound)->Apply(Distances);
BENCHMARK_CAPTURE(Buffers_Geos, round, kRound)->Apply(Distances);
BENCHMARK(Buffers_Polyclipping)->Arg(2)->Arg(20)->Arg(200)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Buffers_Core, flat, kFlat)->Apply(Distances);
BENCHMARK_CAPTURE(Buffers_Geos, flat, kFlat)->Apply(Distances);
BENCHMARK_CAPTURE(Buffers_Core, left, kLeft)->Apply(Distances);
BENCHMARK_CAPTURE(Buffers_Geos, left, kLeft)->Apply(Distances);
BENCHMARK_CAPTURE(Buffers_Core, mitred, kMitred)->Apply(Distances);
BENCHMARK_CAPTURE(Buffers_Geos, mitred, kMitred)->Apply(Distances);
BENCHMARK_CAPTURE(Buffers_Core, bevelled, kBevelled)->Apply(Distances);
BENCHMARK_CAPTURE(Buffers_Geos, bevelled, kBevelled)->Apply(Distances);

// The track of a receiver that drifts by metres, buffered by a hundred; the argument is the number of its points.
void Tangle_Core(benchmark::State& state, BufferStyle style) {
    samples::Source source(1);
    // The start counts as a point: for 5,000 points there are 4,999 steps, each near the point
    // before. With steps of about 3 against a buffer of 100, the pieces of the buffer overlap many
    // times over.
    samples::Points track{{4.5e5, 5.4e6}};
    while (std::ssize(track) < state.range(0)) track.push_back(source.Near(track.back().x, track.back().y, 3));
    const Path path{track};
    Buffers buffers(samples::kFrame, style);
    for (auto _ : state) benchmark::DoNotOptimize(buffers.Make({Kind::Lines, {&path, 1}}, 100));
}

BENCHMARK_CAPTURE(Tangle_Core, round, kRound)->Arg(5'000)->Arg(20'000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Tangle_Core, flat, kFlat)->Arg(5'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

// ---- Long lines whose boxes all overlap; the argument is their number

void LongLines_Core(benchmark::State& state, std::vector<samples::Points> (*make)(uint32_t)) {
    const std::vector<samples::Points> lines = make(static_cast<uint32_t>(state.range(0)));
    for (auto _ : state) {
        // An arrangement gathers the lines added to it, so each round needs an empty one, and
        // adding them is timed along with Build.
        Arrangement arrangement(samples::kFrame);
        for (const samples::Points& line : lines) arrangement.AddLine(0, {line});
        arrangement.Build();
    }
}

BENCHMARK_CAPTURE(LongLines_Core, hatch, samples::Hatch)->Arg(20'000)->Arg(80'000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LongLines_Core, fan, samples::Fan)->Arg(20'000)->Arg(80'000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LongLines_Core, star, samples::Star)->Arg(20'001)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LongLines_Core, sheaf, samples::Sheaf)->Arg(2000)->Arg(20'000)->Unit(benchmark::kMillisecond);

// ---- A million random lines in a narrow field, measured in tolerances, and one far away

void Crowd_Core(benchmark::State& state, double width, double height, double length) {
    std::vector<samples::Points> lines = samples::Scratches(1'000'000, width, height, length);
    // This one line stretches the total extent to a billion. A grid laid evenly over that extent
    // would put a field 1000 wide into a millionth of its width.
    lines.push_back({{1e9, 1e9}, {1e9 + 5, 1e9}});
    for (auto _ : state) {
        Arrangement arrangement({0, 0, 10, 1});
        for (const samples::Points& line : lines) arrangement.AddLine(0, {line});
        arrangement.Build();
        // Read inside the loop because the arrangement dies with the round; each round overwrites
        // the value with its own.
        state.counters["edges"] = arrangement.EdgeCount();
    }
}

// The numbers are width, height and length. A million lines make one for each 1000 square units
// here, one for each square unit in the second case, and 400 for each in the third.
BENCHMARK_CAPTURE(Crowd_Core, a_few_crossings_each, 1e6, 1000, 100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Crowd_Core, a_corner_in_every_position, 1000, 1000, 5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Crowd_Core, all_across_the_field, 50, 50, 50)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Crowd_Core, all_along_a_strip, 2000, 3, 2000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ZEPH::topology
