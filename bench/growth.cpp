// Work on many shapes at two sizes each: eight or four times as many should take eight or four times as long.

#include <benchmark/benchmark.h>

#include <cmath>
#include <functional>
#include <vector>

#include "zeph/Zeph.h"

namespace ZEPH {

using Geometries = std::vector<ComPtr<IGeometry>>;

// The corners run clockwise with y upwards and end on the first one again, so five points make
// four sides. Marking the polygon as known to be simple spares the operators from finding that
// out, which holds only while the side is positive and this order is kept.
static ComPtr<IGeometry> Square(double x, double y, double side) {
    const WKSPoint corners[] = {{x, y}, {x, y + side}, {x + side, y + side}, {x + side, y}, {x, y}};
    const auto square = New<IPointCollection4>(CLSID_Polygon);
    Try(square->SetWKSPoints(5, corners));
    Try(Query<ITopologicalOperator2>(square)->PutIsKnownSimple(VARIANT_TRUE));
    return Query<IGeometry>(square);
}

// The edge comes from buffering a point, so UniteDiscs can work on it as it is or turn it into
// short lines first.
static ComPtr<IGeometry> Disc(double x, double y, double radius) {
    const auto center = New<IPoint>(CLSID_Point);
    Try(center->PutCoords(x, y));
    ComPtr<IGeometry> disc;
    Try(Query<ITopologicalOperator>(center)->Buffer(radius, disc.Receive()));
    return disc;
}

static ComPtr<IGeometryCollection> BagOf(const Geometries& members) {
    const auto bag = New<IGeometryCollection>(CLSID_GeometryBag);
    for (const auto& member : members) Try(bag->AddGeometry(member.Get(), nullptr, nullptr));
    return bag;
}

// Ten apart, in rows of a hundred.
static Geometries Field(int64_t count, const std::function<ComPtr<IGeometry>(double x, double y)>& make) {
    // The remainder gives the column and the whole quotient the row, so shape 250 stands at x =
    // 500, y = 20. The division must stay in integers: done in doubles, it would shift each shape
    // of a row a little further up.
    Geometries field;
    for (int64_t i = 0; i < count; ++i) {
        field.push_back(make(10 * static_cast<double>(i % 100), 10 * static_cast<double>(i / 100)));
    }
    return field;
}

static void UniteDiscs(benchmark::State& state, double radius, bool areLines) {
    // At ten apart, discs of radius 5 meet their neighbours in single points. With radius 12 a
    // disc in the middle of a large field overlaps 20 others, up to those two columns and one row
    // away (22.4 < 24).
    const Geometries discs = Field(state.range(0), [&](double x, double y) {
        auto disc = Disc(x, y, radius);
        // No limit on length, only on the distance from the curve: a thousandth of the radius
        // takes about 70 lines for a full circle.
        if (areLines) Try(Query<IPolycurve>(disc)->Densify(0, radius / 1000));
        return disc;
    });
    const auto all = Query<IEnumGeometry>(BagOf(discs));
    for (auto _ : state) Try(New<ITopologicalOperator>(CLSID_Polygon)->ConstructUnion(all.Get()));
    // Counted in discs, so the rate stays level from 200 to 1600 if the time grows in proportion.
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK_CAPTURE(UniteDiscs, that_touch, 5, false)->Arg(200)->Arg(1600)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UniteDiscs, that_touch_as_lines, 5, true)->Arg(200)->Arg(1600)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UniteDiscs, that_overlap, 12, false)->Arg(200)->Arg(1600)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UniteDiscs, that_overlap_as_lines, 12, true)->Arg(200)->Arg(1600)->Unit(benchmark::kMillisecond);

static void RelateByPattern(benchmark::State& state) {
    const auto first = BagOf(Field(state.range(0), [](double x, double y) { return Square(x, y, 10); }));
    // Each of these squares reaches from 3 to 11 across and from 4 to 12 up, so it overlaps the
    // square at its own place and those to the right, above and diagonally. A thousand squares a
    // side give 199 * 19 = 3781 pairs, and the number of pairs grows nearly in step with the
    // squares.
    const auto second = BagOf(Field(state.range(0), [](double x, double y) { return Square(x + 3, y + 4, 8); }));
    const auto relations = Query<IRelationalOperatorNxM>(first);
    for (auto _ : state) {
        ComPtr<IRelationResult> pairs;
        // The pattern asks only that the interiors meet. Squares that merely share an edge or a
        // corner do not count, and the other eight places may hold anything.
        Try(relations->RelationNxM(Query<IGeometryBag>(second).Get(), u"T********", pairs.Receive()));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(RelateByPattern)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);

// Small squares on both sides of a coast, and on it.
static void AskWhoOverlapsACoast(benchmark::State& state) {
    std::vector<WKSPoint> coast;
    for (int64_t i = 0; i <= state.range(0); ++i) {
        // The remainder takes the last point back to angle 0, so it equals the first to the last
        // bit and the ring closes; the cosine and sine of a full turn might differ slightly. The
        // negative angle runs clockwise, as a shell does.
        const double angle = -2 * 3.14159265358979 * static_cast<double>(i % state.range(0)) / state.range(0);
        // The ellipse spans 100 to 900 across and 200 to 800 up within a field of about a thousand
        // each way, so there are squares inside, outside and on the edge.
        coast.push_back({500 + 400 * std::cos(angle), 500 + 300 * std::sin(angle)});
    }
    ComPtr<ISpatialReference> map;
    Try(New<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment)
            ->CreateSpatialReference(32633, map.Receive()));
    const auto points = New<IPointCollection4>(CLSID_Polygon);
    Try(points->SetWKSPoints(static_cast<int32_t>(coast.size()), coast.data()));
    const auto land = Query<IGeometry>(points);
    Try(land->PutSpatialReference(map.Get()));
    const Geometries squares = Field(10'000, [&](double x, double y) {
        auto square = Square(x, y, 3);
        // Squares and land share one spatial reference, so the comparison needs no projecting.
        Try(square->PutSpatialReference(map.Get()));
        return square;
    });
    // A turn asks all ten thousand squares about the same land object; only the number of its
    // vertices changes between the two sizes.
    for (auto _ : state) {
        for (const auto& square : squares) {
            VARIANT_BOOL overlaps = VARIANT_FALSE;
            Try(Query<IRelationalOperator>(square)->Overlaps(land.Get(), &overlaps));
        }
    }
}
BENCHMARK(AskWhoOverlapsACoast)->Arg(1600)->Arg(25600)->Unit(benchmark::kMillisecond);

// Each square overlaps a line of its own.
static void Integrate(benchmark::State& state) {
    const auto environment = New<ITopologicalOperatorImpl2>(CLSID_GeometryEnvironment);
    for (auto _ : state) {
        // Shapes are built anew with the clock stopped, so that no turn starts from shapes that an
        // earlier one has worked on.
        state.PauseTiming();
        const auto areas = BagOf(Field(state.range(0), [](double x, double y) { return Square(x, y, 5); }));
        const auto lines = BagOf(Field(state.range(0), [](double x, double y) {
            // The line enters the square's left side at y + 1.14 and leaves by the right at y +
            // 1.86. It ends at x + 6, short of the next line at x + 9, so each pair stays apart
            // from the others.
            const WKSPoint ends[] = {{x - 1, y + 1}, {x + 6, y + 2}};
            const auto line = New<IPointCollection4>(CLSID_Polyline);
            Try(line->SetWKSPoints(2, ends));
            return Query<IGeometry>(line);
        }));
        state.ResumeTiming();
        Try(environment->Integrate(Query<IGeometry>(lines).Get(), Query<IGeometry>(areas).Get(), VARIANT_TRUE));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Integrate)->Arg(4000)->Arg(16000)->Unit(benchmark::kMillisecond);

// One shore round many lakes, and an island elsewhere.
static void FindLakes(benchmark::State& state) {
    // The grid holds rows * rows lakes, which equals the argument only for square numbers, such as
    // 1600 (40 rows) and 25600 (160 rows).
    const auto lakes = state.range(0), rows = static_cast<int64_t>(std::sqrt(lakes));
    const auto polygon = New<IGeometryCollection>(CLSID_Polygon);
    const auto add = [&](const std::vector<WKSPoint>& points) {
        const auto ring = New<IPointCollection4>(CLSID_Ring);
        Try(ring->SetWKSPoints(static_cast<int32_t>(points.size()), points.data()));
        Try(polygon->AddGeometry(Query<IGeometry>(ring).Get(), nullptr, nullptr));
    };
    std::vector<WKSPoint> shore;
    // The shore gets five vertices for each lake, so it grows with them. Its radius of 10 * rows
    // leaves room for the grid, whose corners lie about 7.1 * rows from the middle.
    for (int64_t i = 0; i <= 5 * lakes; ++i) {
        const double angle =
            -2 * 3.14159265358979 * static_cast<double>(i % (5 * lakes)) / static_cast<double>(5 * lakes);
        shore.push_back({10.0 * rows * std::cos(angle), 10.0 * rows * std::sin(angle)});
    }
    add(shore);
    for (int64_t i = 0; i < rows * rows; ++i) {
        const double x = 10.0 * (i % rows - rows / 2), y = 10.0 * (i / rows - rows / 2);
        // Counterclockwise, against the clockwise shore, as befits a hole.
        add({{x, y}, {x + 3, y}, {x + 3, y + 3}, {x, y + 3}, {x, y}});
    }
    // A clockwise triangle at five times the shore's radius: a second shell, which holds none of
    // the lakes.
    add({{50.0 * rows, 0}, {50.0 * rows, 3}, {50.0 * rows + 3, 3}, {50.0 * rows, 0}});
    std::vector<uint8_t> bytes;
    Try(Query<ITopologicalOperator2>(polygon)->PutIsKnownSimple(VARIANT_TRUE));
    uint32_t size = 0;
    Try(Query<IWkb>(polygon)->QueryWkbSize(&size));
    bytes.resize(size);
    Try(Query<IWkb>(polygon)->WriteWkb(&size, bytes.data()));
    for (auto _ : state) {
        // A fresh polygon each turn, so the rings have to be sorted into shells and holes again.
        // Reading the bytes is part of the time.
        const auto read = New<IWkb>(CLSID_Polygon);
        int32_t shells = 0;
        Try(read->ReadWkb(&size, bytes.data()));
        Try(Query<IPolygon>(read)->GetExteriorRingCount(&shells));
    }
    state.SetItemsProcessed(state.iterations() * lakes);
}
BENCHMARK(FindLakes)->Arg(1600)->Arg(25600)->Unit(benchmark::kMillisecond);

}  // namespace ZEPH
