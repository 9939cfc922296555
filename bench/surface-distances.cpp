// Distances and rays to a hilly surface, asked of the interfaces. Its index is built before the time starts.

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "zeph/ClassIds.h"
#include "zeph/Collections.h"
#include "zeph/MultiPatches.h"
#include "zeph/Operators.h"
#include "zeph/Points.h"
#include "zeph/Program.h"
#include "zeph/Rays.h"
#include "zeph/Vectors.h"

namespace ZEPH {

// Times distances and ray hits against a wavy surface made of triangles. Hills lays the triangles
// out on a grid with this step, and Positions spreads its points over the same extent, so both
// must use one value. The two benchmarks of distances make a checked call before their loops,
// which keeps the first and dearest one out of the time.
static constexpr double kStep = 10;

// Two triangles for each cell of a square grid.
static ComPtr<IGeometry> Hills(int64_t triangleCount, double height) {
    // Cells on one side, cut to a whole number: 1,000 triangles give 22 cells and thus 968
    // triangles, 100,000 give 223 and thus 99,458.
    const int side = static_cast<int>(std::sqrt(static_cast<double>(triangleCount) / 2));
    const auto at = [&](int x, int y) {
        return WKSPointZ{x * kStep, y * kStep, height + 30 * std::sin(x * .11) * std::cos(y * .07)};
    };
    std::vector<WKSPointZ> corners;
    for (int x = 0; x < side; ++x) {
        for (int y = 0; y < side; ++y) {
            // Both triangles turn the same way and share the diagonal from (x, y) to (x + 1, y +
            // 1). Neighbours compute a shared corner from the same numbers, so there are no gaps.
            corners.insert(corners.end(), {at(x, y), at(x + 1, y), at(x + 1, y + 1)});
            corners.insert(corners.end(), {at(x, y), at(x + 1, y + 1), at(x, y + 1)});
        }
    }
    const auto triangles = New<IPointCollection4>(CLSID_Triangles);
    Try(triangles->AddWKSPointZs(static_cast<int32_t>(corners.size()), corners.data()));
    const auto surface = New<IGeometryCollection>(CLSID_MultiPatch);
    Try(surface->AddGeometry(Query<IGeometry>(triangles).Get(), nullptr, nullptr));
    return Query<IGeometry>(surface);
}

// A point above the surface.
class Positions {
public:
    // Takes the side before it is cut, so for 1,000 triangles positions go up to 223.6, while the
    // surface ends at 220.
    explicit Positions(int64_t triangleCount) : across_(0, kStep * std::sqrt(static_cast<double>(triangleCount) / 2)) {
        Try(Query<IZAware>(point_)->PutZAware(VARIANT_TRUE));
    }
    IPoint* Next() {
        point_->PutCoords(across_(random_), across_(random_));
        // The hills reach 30 at most, so the point is above them everywhere.
        point_->PutZ(60);
        // Lends one and the same point each time; the next call moves it.
        return point_.Get();
    }

private:
    std::mt19937 random_{1};
    std::uniform_real_distribution<> across_;
    ComPtr<IPoint> point_ = New<IPoint>(CLSID_Point);
};

static void BM_PointToSurface(benchmark::State& state) {
    const auto surface = Query<IProximityOperator3D>(Hills(state.range(0), 0));
    Positions positions(state.range(0));
    double distance = 0;
    Try(surface->ReturnDistance3D(positions.Next(), &distance));
    for (auto _ : state) surface->ReturnDistance3D(positions.Next(), &distance);
}
BENCHMARK(BM_PointToSurface)->Arg(1'000)->Arg(100'000);

static void BM_SurfaceToSurface(benchmark::State& state) {
    const auto surface = Query<IProximityOperator3D>(Hills(state.range(0), 0));
    // The same hills, 100 higher. The lowest point up here is at 70 or more and the highest below
    // at 30 or less, so the surfaces never meet.
    const auto above = Hills(state.range(0), 100);
    double distance = 0;
    Try(surface->ReturnDistance3D(above.Get(), &distance));
    for (auto _ : state) surface->ReturnDistance3D(above.Get(), &distance);
}
BENCHMARK(BM_SurfaceToSurface)->Arg(1'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

static void BM_RayToSurface(benchmark::State& state) {
    const auto surface = Query<IHitTest3D>(Hills(state.range(0), 0));
    Positions positions(state.range(0));
    const auto ray = New<IRay>(CLSID_Ray);
    const auto down = New<IVector3D>(CLSID_Vector3D);
    // Points almost straight down. On the way from 60 to the deepest valley at -30 the ray drifts
    // by no more than 0.9 in x and 1.8 in y.
    down->PutComponents(0.01, 0.02, -1);
    Try(ray->PutVector(down.Get()));
    for (auto _ : state) {
        // Only the origin moves; the direction was set once ahead of the loop.
        ray->PutOrigin(positions.Next());
        double distance = 0;
        surface->HitTestRay(ray.Get(), 0.001, HitSurface, nullptr, &distance, nullptr, nullptr, nullptr);
        benchmark::DoNotOptimize(distance);
    }
}
BENCHMARK(BM_RayToSurface)->Arg(1'000)->Arg(100'000);

}  // namespace ZEPH
