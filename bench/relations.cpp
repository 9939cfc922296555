// Relations and distances of real layers, asked of the interfaces, beside GEOS with its tree and its prepared geometries.
// Indexes are built within the time. The folder with the layers, as well-known binary, is named by ZEPH_BENCH_DATA.

#include <benchmark/benchmark.h>
#include <geos_c.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

#include "geometry/points/Multipoint.h"
#include "math/base/Envelopes.h"
#include "operators/environment/EnvironmentBodies.h"
#include "topology/testing/Oracle.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/Operators.h"
#include "zeph/Polycurves.h"
#include "zeph/Shapes.h"
#include "zeph/SpatialReferenceEnvironment.h"

namespace ZEPH {

namespace oracle = topology::oracle;

// The same geometries for both libraries.
struct Layer {
    // Both vectors run in parallel: index i is the same geometry in each, and the constructor adds
    // to them in step. The benchmarks choose a member by its index in one and use it in the other.
    std::vector<ComPtr<IGeometry>> ours;
    std::vector<oracle::Geometry> theirs;

    // Reads a whole layer at once. If the file cannot be opened there are no bytes, both vectors
    // stay empty, and IsMissing reports that to the benchmark.
    explicit Layer(const std::string& name) {
        oracle::Start();
        // The result is null if the variable is not set, and a string must not be made from null.
        const char* const folder = std::getenv("ZEPH_BENCH_DATA");
        std::ifstream file(std::string(folder ? folder : "") + "/" + name + ".wkb", std::ios::binary);
        const std::vector<uint8_t> bytes(std::istreambuf_iterator<char>(file), {});
        // The head is one byte for the byte order, four for the type and four for the number of
        // members, 9 in all. That number is not read: the loop goes on until the bytes end.
        for (size_t at = 9; at < bytes.size();) {  // behind the head of the collection
            const auto geometry = CreateObject<IWkb>(CLSID_Polygon);
            uint32_t size = 0;
            // The reader reports in size how many bytes the member took. The same size then bounds
            // what GEOS reads and leads to the next member, so a failure here leaves no way to go
            // on, and the layer keeps what it has so far.
            if (Failed(geometry->ReadWkb(&size, bytes.data() + at))) return;
            ours.push_back(Query<IGeometry>(geometry));
            theirs.push_back(oracle::Checked(GEOSGeomFromWKB_buf(bytes.data() + at, size)));
            at += size;
        }
    }

    // Called at the start of an iteration, so that it pays for its indexes as GEOS pays for its
    // tree and its preparations. It can be const since it changes the geometries behind the
    // pointers and not the vectors.
    void ForgetIndexes() const {
        for (const auto& geometry : ours) Query<ISpatialIndex>(geometry)->Invalidate();
    }
    // Lends the pointer; the layer stays its owner.
    const GEOSGeometry* Theirs(size_t i) const { return theirs[i].get(); }
};

// Loaded at the first call and shared by the benchmarks from then on. That first call is the one
// for IsMissing, ahead of the loop, so reading the file does not count.
static const Layer& Countries() {
    static const Layer layer("countries-10m");
    return layer;
}
static const Layer& Blobs() {
    static const Layer layer("blobs");
    return layer;
}
static const Layer& Counties() {
    static const Layer layer("counties");
    return layer;
}

// To be called before the loop. On true the error is already set and the benchmark has to return,
// since the code behind it takes the layer to have members.
static bool IsMissing(benchmark::State& state, const Layer& layer) {
    if (!layer.ours.empty()) return false;
    state.SkipWithError("ZEPH_BENCH_DATA names no folder with this layer");
    return true;
}

// Owns a prepared geometry, which refers to its source without copying it, so the source must live
// longer. A copy of this object would destroy the same pointer twice, hence none is allowed.
struct Preparation {
    explicit Preparation(const GEOSGeometry* geometry) : prepared(GEOSPrepare(geometry)) {}
    Preparation(const Preparation&) = delete;
    ~Preparation() { GEOSPreparedGeom_destroy(prepared); }
    const GEOSPreparedGeometry* const prepared;
};

// Calls visit(i, k) for all members of two layers whose boxes meet.
template <class Visit>
static void ForEachNearPair(const Layer& a, const Layer& b, Visit&& visit) {
    // Carries what the callback needs through the one untyped pointer that GEOS hands on. Within
    // this function the name hides the Query that asks for interfaces.
    struct Query {
        const Layer& b;
        Visit& visit;
        size_t i;
    };
    // GEOS builds the tree at the first query, so all members must be inserted before it.
    GEOSSTRtree* const tree = GEOSSTRtree_create(10);
    for (const auto& geometry : b.theirs) {
        // The item is the address of the element in the vector, not the geometry, because an index
        // can be computed from it. The vector must not grow while the tree is in use.
        GEOSSTRtree_insert(tree, geometry.get(), const_cast<oracle::Geometry*>(&geometry));
    }
    // All pairs of one i come in a row. RunPairsGeos depends on this order to prepare each
    // geometry once.
    for (size_t i = 0; i < a.theirs.size(); ++i) {
        Query query{b, visit, i};
        // Captures nothing, as only then does it convert to the plain function pointer that GEOS
        // takes.
        const auto take = [](void* item, void* data) {
            const Query& q = *static_cast<Query*>(data);
            // The distance from the start of the vector is the index: the address of theirs[7]
            // gives k = 7.
            q.visit(q.i, static_cast<size_t>(static_cast<oracle::Geometry*>(item) - q.b.theirs.data()));
        };
        GEOSSTRtree_query(tree, a.Theirs(i), take, &query);
    }
    GEOSSTRtree_destroy(tree);
}

// Points in a country

static size_t LargestCountry() {
    // Size is counted in vertices, not in area, since they decide the work. Of equals the first
    // wins. The layer must not be empty, as index 0 is looked at in any case.
    size_t largest = 0;
    for (size_t i = 0; i < Countries().theirs.size(); ++i) {
        const auto vertices = [](size_t k) { return GEOSGetNumCoordinates(Countries().Theirs(k)); };
        if (vertices(i) > vertices(largest)) largest = i;
    }
    return largest;
}

static std::vector<WKSPoint> PointsAround(IGeometry& geometry) {
    // The fixed seed gives both libraries the same points, so their counters can be compared as
    // well as their times.
    std::mt19937 random(1);
    const WKSEnvelope box = ExtentOf(&geometry);
    // Spread over the box and not over the country, so the points fall on both sides of the
    // outline.
    std::uniform_real_distribution<double> x(box.xMin, box.xMax), y(box.yMin, box.yMax);
    std::vector<WKSPoint> points(1'000'000);
    // Braces evaluate from left to right, so x is drawn before y with every compiler. Arguments of
    // a function would not promise that.
    for (WKSPoint& p : points) p = {x(random), y(random)};
    return points;
}

static void BM_PointsInCountry(benchmark::State& state) {
    if (IsMissing(state, Countries())) return;
    const ComPtr<IGeometry> country = Countries().ours[LargestCountry()];
    std::vector<ComPtr<IGeometry>> points;
    // A million objects are made here, ahead of the loop, so that only the questions are timed.
    for (const WKSPoint& p : PointsAround(*country)) points.push_back(Query<IGeometry>(NewPoint(p, nullptr)));
    const auto relations = Query<IRelationalOperator>(country);
    for (auto _ : state) {
        // One rebuild for each iteration, shared by a million questions.
        Query<ISpatialIndex>(country)->Invalidate();
        size_t inside = 0;
        for (const auto& point : points) {
            VARIANT_BOOL contains = VARIANT_FALSE;
            relations->Contains(point.Get(), &contains);
            inside += contains != VARIANT_FALSE;
        }
        // A check on the answers: the benchmark with GEOS writes a counter of the same name, and
        // the two should agree.
        state.counters["inside"] = static_cast<double>(inside);
    }
}
BENCHMARK(BM_PointsInCountry)->Unit(benchmark::kMillisecond);

static void BM_PointsInCountryGeos(benchmark::State& state) {
    if (IsMissing(state, Countries())) return;
    const size_t largest = LargestCountry();
    std::vector<oracle::Geometry> points;
    for (const WKSPoint& p : PointsAround(*Countries().ours[largest])) {
        points.emplace_back(GEOSGeom_createPointFromXY(p.x, p.y));
    }
    for (auto _ : state) {
        // Prepared anew in each iteration, to match the index that is thrown away on the other
        // side.
        const Preparation country(Countries().Theirs(largest));
        size_t inside = 0;
        // GEOS answers 0 for no, 1 for yes and 2 for an exception, so the comparison with 1 keeps
        // errors out of the count.
        for (const auto& point : points) inside += GEOSPreparedContains(country.prepared, point.get()) == 1;
        state.counters["inside"] = static_cast<double>(inside);
    }
}
BENCHMARK(BM_PointsInCountryGeos)->Unit(benchmark::kMillisecond);

// Those that lie inside, as one geometry.
static void BM_MultipointInCountry(benchmark::State& state) {
    if (IsMissing(state, Countries())) return;
    const ComPtr<IGeometry> country = Countries().ours[LargestCountry()];
    const auto relations = Query<IRelationalOperator>(country);
    std::vector<WKSPoint> inside;
    for (const WKSPoint& p : PointsAround(*country)) {
        VARIANT_BOOL contains = VARIANT_FALSE;
        relations->Contains(Query<IGeometry>(NewPoint(p, nullptr)).Get(), &contains);
        // Only points for which the answer was yes are kept. The multipoint is thus contained as a
        // whole, and no point outside can end the search early.
        if (contains) inside.push_back(p);
    }
    const auto points = Create<Multipoint>();
    points->SetWKSPoints(static_cast<int32_t>(inside.size()), inside.data());
    for (auto _ : state) {
        Query<ISpatialIndex>(country)->Invalidate();
        VARIANT_BOOL contains = VARIANT_FALSE;
        relations->Contains(points->This(), &contains);
        state.counters["all"] = contains != VARIANT_FALSE;
    }
}
BENCHMARK(BM_MultipointInCountry)->Unit(benchmark::kMillisecond);

static void BM_MultipointInCountryGeos(benchmark::State& state) {
    if (IsMissing(state, Countries())) return;
    const size_t largest = LargestCountry();
    std::vector<GEOSGeometry*> inside;
    // Serves only to choose the points. The loop prepares the country again, so nothing that was
    // built here shortens the measured time.
    const Preparation locator(Countries().Theirs(largest));
    for (const WKSPoint& p : PointsAround(*Countries().ours[largest])) {
        oracle::Geometry point(GEOSGeom_createPointFromXY(p.x, p.y));
        // The collection below takes over its members, so the holder has to give this point up.
        // Points outside stay with the holder and are freed at once.
        if (GEOSPreparedContains(locator.prepared, point.get()) == 1) inside.push_back(point.release());
    }
    // Takes the points but not the array that lists them, which remains with the vector.
    const oracle::Geometry points(
        GEOSGeom_createCollection(GEOS_MULTIPOINT, inside.data(), static_cast<unsigned>(inside.size())));
    for (auto _ : state) {
        const Preparation country(Countries().Theirs(largest));
        state.counters["all"] = GEOSPreparedContains(country.prepared, points.get()) == 1;
    }
}
BENCHMARK(BM_MultipointInCountryGeos)->Unit(benchmark::kMillisecond);

// Pairs of two layers

static void RunPairs(benchmark::State& state, const Layer& a, const Layer& b, GeometryRelation relation) {
    if (IsMissing(state, a) || IsMissing(state, b)) return;
    // The bags are filled ahead of the loop, as putting members together is no part of the
    // relation.
    const auto bagOf = [](const Layer& layer) {
        const auto members = CreateObject<IGeometryCollection>(CLSID_GeometryBag);
        for (const auto& geometry : layer.ours) members->AddGeometry(geometry.Get(), nullptr, nullptr);
        return Query<IGeometryBag>(members);
    };
    const ComPtr<IGeometryBag> first = bagOf(a), second = bagOf(b);
    for (auto _ : state) {
        // When both sides are one layer, as with the counties, its indexes are forgotten twice,
        // which does no harm.
        a.ForgetIndexes();
        b.ForgetIndexes();
        ComPtr<IRelationResult> pairs;
        Query<IRelationalOperatorNxM>(first)->RelateNxM(second.Get(), relation, pairs.Receive());
        int32_t count = 0;
        pairs->GetCount(&count);
        state.counters["pairs"] = count;
    }
}

using Predicate = char(const GEOSPreparedGeometry*, const GEOSGeometry*);

// Does by hand what RelateNxM does in one call: finds pairs whose boxes meet, prepares the first
// of each and asks the predicate about the second.
static void RunPairsGeos(benchmark::State& state, const Layer& a, const Layer& b, Predicate* predicate) {
    if (IsMissing(state, a) || IsMissing(state, b)) return;
    for (auto _ : state) {
        // The size is an index that no pair has, so the first pair always leads to a preparation.
        // The pairs (0, 3), (0, 5), (2, 1) prepare member 0 once, then member 2, and never member
        // 1.
        size_t pairs = 0, last = a.theirs.size();
        std::unique_ptr<Preparation> first;
        ForEachNearPair(a, b, [&](size_t i, size_t k) {
            if (i != last) first = std::make_unique<Preparation>(a.Theirs(i));
            last = i;
            // Meeting boxes make a pair only a candidate; the predicate decides whether it counts.
            pairs += predicate(first->prepared, b.Theirs(k)) == 1;
        });
        state.counters["pairs"] = static_cast<double>(pairs);
    }
}

static void BM_CountriesMeetBlobs(benchmark::State& state) {
    RunPairs(state, Countries(), Blobs(), GeometryRelation::Intersection);
}
static void BM_CountriesMeetBlobsGeos(benchmark::State& state) {
    RunPairsGeos(state, Countries(), Blobs(), GEOSPreparedIntersects);
}
static void BM_CountiesTouch(benchmark::State& state) {
    RunPairs(state, Counties(), Counties(), GeometryRelation::Touch);
}
static void BM_CountiesTouchGeos(benchmark::State& state) {
    // With one layer on both sides, neighbours come up twice, as (i, k) and as (k, i). Each county
    // also comes up with itself, but that is no touch, since the interiors meet.
    RunPairsGeos(state, Counties(), Counties(), GEOSPreparedTouches);
}
BENCHMARK(BM_CountriesMeetBlobs)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_CountriesMeetBlobsGeos)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_CountiesTouch)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_CountiesTouchGeos)->Unit(benchmark::kMillisecond);

// Distances

static constexpr size_t kSomeCountries = 60;

static void BM_CountryDistances(benchmark::State& state) {
    if (IsMissing(state, Countries())) return;
    const Layer& countries = Countries();
    for (auto _ : state) {
        // Forgotten once for all pairs, so an index that one pair needed can serve the pairs after
        // it.
        countries.ForgetIndexes();
        double sum = 0;
        for (size_t i = 0; i < kSomeCountries; ++i) {
            const auto proximity = Query<IProximityOperator>(countries.ours[i]);
            // Takes each pair once and no country with itself: 60 countries give 60 * 59 / 2 =
            // 1770 distances.
            for (size_t k = 0; k < i; ++k) {
                double distance = 0;
                proximity->ReturnDistance(countries.ours[k].Get(), &distance);
                sum += distance;
            }
        }
        state.counters["sum"] = sum;
    }
}
BENCHMARK(BM_CountryDistances)->Unit(benchmark::kMillisecond);

static void BM_CountryDistancesGeos(benchmark::State& state) {
    if (IsMissing(state, Countries())) return;
    for (auto _ : state) {
        double sum = 0;
        for (size_t i = 0; i < kSomeCountries; ++i) {
            // One preparation serves all the i distances of this row, and for i = 0 it serves
            // none.
            const Preparation country(Countries().Theirs(i));
            for (size_t k = 0; k < i; ++k) {
                double distance = 0;
                GEOSPreparedDistance(country.prepared, Countries().Theirs(k), &distance);
                sum += distance;
            }
        }
        state.counters["sum"] = sum;
    }
}
BENCHMARK(BM_CountryDistancesGeos)->Unit(benchmark::kMillisecond);

// Two long lines side by side, in degrees: if it took quadratic time, ten times the segments would take a hundred times
// as long.
static ComPtr<IGeometry> LongLine(int64_t segments, double latitude) {
    // The seed comes from the latitude, so the lines at 40 and 41 differ in shape while each is
    // the same in every run.
    std::mt19937 random(static_cast<uint32_t>(latitude));
    std::uniform_real_distribution<double> step(-0.4, 0.4);
    // One point more than segments, since the line is open.
    std::vector<WKSPoint> points(static_cast<size_t>(segments) + 1);
    for (size_t i = 0; i < points.size(); ++i) {
        // Goes from -60 to 60 degrees, in steps of 0.012 for 10,000 segments. A step of at most
        // 0.4 up or down keeps the line at 40 below 40.4 and the one at 41 above 40.6. They never
        // cross, so no distance of zero can end the search.
        points[i] = {-60 + 120 * static_cast<double>(i) / static_cast<double>(segments), latitude + step(random)};
    }
    const auto line = CreateObject<IPointCollection>(CLSID_Polyline);
    line->AddWKSPoints(static_cast<int32_t>(points.size()), points.data());
    return Query<IGeometry>(line);
}

static void BM_LongLines(benchmark::State& state) {
    const auto a = LongLine(state.range(0), 40), b = LongLine(state.range(0), 41);
    for (auto _ : state) {
        // The list holds copies of the pointers, which still lead to the same two lines.
        for (const auto& line : {a, b}) Query<ISpatialIndex>(line)->Invalidate();
        double distance = 0;
        Query<IProximityOperator>(a)->ReturnDistance(b.Get(), &distance);
        state.counters["distance"] = distance;
    }
}
BENCHMARK(BM_LongLines)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

static void BM_NearestPointOnLongLine(benchmark::State& state) {
    // The line stays as it is between the iterations, so an index from an earlier question can
    // serve the next, and the figure is that of a single question.
    const auto proximity = Query<IProximityOperator>(LongLine(state.range(0), 40));
    // The point lies between 0.6 and 1.4 degrees above the line. The answer is written into the
    // same object each time, which keeps allocation out of the loop.
    const auto query = NewPoint({3, 41}, nullptr), nearest = NewPoint();
    for (auto _ : state) proximity->QueryNearestPoint(query.Get(), ExtendNowhere, nearest.Get());
}
BENCHMARK(BM_NearestPointOnLongLine)->Arg(10'000)->Arg(1'000'000)->Unit(benchmark::kMicrosecond);

static void BM_LongLinesOnSpheroid(benchmark::State& state) {
    const auto a = LongLine(state.range(0), 40), b = LongLine(state.range(0), 41);
    ComPtr<ISpatialReference> wgs84;
    // Made ahead of the loop and handed in with each call, as the lines are built without a
    // reference of their own.
    CreateObject<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment)
        ->CreateSpatialReference(4326, wgs84.Receive());
    for (auto _ : state) {
        double distance = 0;
        operators::GeodesicDistance(-1, wgs84.Get(), a.Get(), b.Get(), -1, nullptr, nullptr, false,
                                    GeodeticType::Geodesic, GeodeticType::Geodesic, &distance);
        state.counters["metres"] = distance;
    }
}
BENCHMARK(BM_LongLinesOnSpheroid)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

}  // namespace ZEPH
