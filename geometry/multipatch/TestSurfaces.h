// A surface as programs bring it, for tests.

#pragma once

#include <gtest/gtest.h>

#include <cmath>

#include "geometry/formats/TestGeometries.h"
#include "geometry/multipatch/MultiPatch.h"
#include "platform/com/PlainObject.h"
#include "zeph/Surfaces.h"

namespace ZEPH {

// An inclined plane over a square, whose pieces are finer than the outlines that it is asked for.
struct Slope final : PlainObject<Slope, ISurface, ISurfaceInterpolation, ISurfaceZQuery> {
    double height, rise;  // at x = 0, and for each unit of x
    double end = 1e9;     // of what QueryZs answers

    double ridge;  // at x = 15, down to nothing within 5 units

    Slope(double height, double rise, double ridge = 0) : height(height), rise(rise), ridge(ridge) {}
    double At(double x) const { return height + rise * x + ridge * std::fmax(0, 1 - std::abs(x - 15) / 5); }

    HRESULT GetDomain(IGeometry** domain) override {
        *domain = FromText("POLYGON ((0 0, 0 100, 100 100, 100 0, 0 0))").Detach();
        return S_OK;
    }
    HRESULT InterpolateShape(IPolyline* line, IGeometry** draped, const VARIANT*) override {
        *draped = ComPtr<IGeometry>(Finer(line)->This()).Detach();
        return S_OK;
    }
    // Strips of one triangle, or of two that have a side in common. Vertices at the end of the domain have no heights.
    HRESULT GetPatch(IPolygon* area, int32_t, IGeometry** multiPatch) override {
        const auto finer = Finer(area);
        int32_t count = 0;
        uint32_t size = 0;
        TriangleZ* triangles = nullptr;
        VARIANT_BOOL allocated = VARIANT_FALSE;
        EXPECT_EQ(finer->QueryTriangles(&count, &triangles, &size, &allocated), S_OK);
        VertexArrays vertices;
        PatchColumns columns;
        for (int32_t i = 0; i < count; ++i) {
            std::vector<WKSPointZ> strip =
                i + 1 < count ? Joined(triangles[i], triangles[i + 1]) : std::vector<WKSPointZ>();
            if (strip.empty()) strip.assign(std::begin(triangles[i].corners), std::end(triangles[i].corners));
            else ++i;
            columns.starts.push_back(static_cast<int32_t>(vertices.Count()));
            columns.words.push_back(static_cast<uint32_t>(MultiPatchPartType::TriangleStrip));
            for (const WKSPointZ& p : strip) {
                vertices.positions.push_back({p.x, p.y});
                vertices.zs.push_back(p.x < 100 ? At(p.x) : kNoValue);
            }
        }
        CoTaskMemFree(triangles);
        auto patch = Create<MultiPatch>();
        patch->Become(std::move(vertices), std::move(columns), kVertexZ);
        *multiPatch = ComPtr<IGeometry>(patch->This()).Detach();
        return S_OK;
    }
    HRESULT QueryZs(int32_t count, WKSPointZ* points) override {
        for (WKSPointZ& p : std::span(points, static_cast<size_t>(count))) p.z = p.x <= end ? At(p.x) : kNoValue;
        return S_OK;
    }
    HRESULT GetSurfaceSpatialReference(ISpatialReference** reference) override {
        *reference = nullptr;
        return S_OK;
    }

private:
    static std::vector<WKSPointZ> Joined(const TriangleZ& a, const TriangleZ& b) {
        for (int i = 0; i < 9; ++i) {
            const auto corner = [](const TriangleZ& t, int k) { return t.corners[k % 3]; };
            const int k = i / 3;
            if (corner(a, i) == corner(b, k + 1) && corner(a, i + 1) == corner(b, k)) {
                return {corner(a, i + 2), corner(a, i), corner(a, i + 1), corner(b, k + 2)};
            }
        }
        return {};
    }
    static ComPtr<PolyBase> Finer(IUnknown* geometry) {
        auto copy = NewPolycurve(CopyOf(ViewOf(*Query<IGeometry>(geometry))), nullptr);
        Check(copy->Densify(3, 0));
        return copy;
    }
};

inline ComPtr<IUnknown> SlopeOf(double height, double rise, double ridge = 0) {
    return Query<IUnknown>(ComPtr<Slope>::Adopt(new Slope(height, rise, ridge)));
}

}  // namespace ZEPH
