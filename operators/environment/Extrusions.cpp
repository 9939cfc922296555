/*
 * Extrudes geometries by a height, between heights or surfaces, and along a line or vector, and
 * packs normals and texture coordinates into the bits of a measure. The extrusion methods go
 * through Extrude, which decides by geometry type: points become lines built here, while
 * polylines, polygons and envelopes get a new MultiPatch that the method's callback fills. Each
 * method therefore states its rule twice, as settings or heights for points and as the callback
 * for the rest, and the two have to agree. The floor option is kept in the settings of the current
 * thread, not in the object.
 */
#include <bit>

#include "geometry/base/SurfaceHeights.h"
#include "geometry/multipatch/Extrusion.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "operators/environment/GeometryEnvironment.h"
#include "runtime/ThreadSettings.h"
#include "zeph/Collections.h"
#include "zeph/Vectors.h"

namespace ZEPH {

// Points become upright lines, or slanted ones where the top is shifted. `heightsOf` tells base and top for all of them.
template <class HeightsOf>
static ComPtr<IGeometry> LinesOver(IGeometry& points, const WKSPoint& shift, HeightsOf&& heightsOf) {
    std::vector<ComPtr<IPoint>> all;
    // A single point is taken as it is. Whatever doesn't answer to IPoint has to offer
    // IPointCollection.
    if (const auto single = Query<IPoint>(&points)) all.push_back(single);
    else all = PointsOf(*RequiredInterface<IPointCollection>(&points));
    std::vector<WKSPointZ> positions;
    for (const auto& point : all) positions.push_back(PositionZOf(point.Get()));
    // Empty points go before heightsOf runs, so no height is asked for them and bases, tops and
    // positions share one index. If nothing is left, the result is a polyline without parts.
    std::erase_if(positions, [](const WKSPointZ& p) { return IsEmpty(p); });
    // heightsOf has to return one base and one top for each position, in the same order: the loop
    // below indexes both without checking their sizes.
    const auto [bases, tops] = heightsOf(positions);
    PolycurveData lines{.attributes = kVertexZ};
    for (size_t i = 0; i < positions.size(); ++i) {
        const WKSPoint foot{positions[i].x, positions[i].y};
        // Each point gets a part of its own with two vertices. The shift moves the top only: foot
        // (1, 2) with shift (3, 4) ends at (4, 6).
        lines.StartPart();
        lines.Add(foot, {.z = bases[i]});
        lines.Add(foot + shift, {.z = tops[i]});
    }
    return ComPtr<IGeometry>(NewPolycurve(std::move(lines), SpatialReferenceOf(points).Get())->This());
}

using BasesAndTops = std::pair<std::vector<double>, std::vector<double>>;

// `construct` makes a new multipatch of the geometry. The caller gets that even when it fails.
template <class HeightsOf, class Construct>
static HRESULT Extrude(IGeometry* geometry, IGeometry** result, const WKSPoint& shift, HeightsOf&& heightsOf,
                       Construct&& construct) {
    if (!geometry || !result) return E_POINTER;
    *result = nullptr;
    return AtBoundary([&] {
        switch (GeometryTypeOf(*geometry)) {
            case GeometryTypeCode::Point:
            case GeometryTypeCode::Multipoint: *result = LinesOver(*geometry, shift, heightsOf).Detach(); return S_OK;
            case GeometryTypeCode::Polyline:
            case GeometryTypeCode::Polygon:
            case GeometryTypeCode::Envelope: {
                // The caller's reference comes from a second ComPtr that is detached, while
                // `surface` keeps its own until the block ends. So the multipatch is still alive
                // for the calls below, whatever they return.
                const auto surface = Create<MultiPatch>();
                *result = ComPtr<IGeometry>(surface->This()).Detach();
                Check(surface->PutSpatialReference(SpatialReferenceOf(*geometry).Get()));
                return construct(*surface);
            }
            // The result stays null here, as no multipatch has been made for this kind of
            // geometry.
            default: return PostError(GeometryEnvironment::kClass, IExtrude::Id, kWrongGeometryKind);
        }
    });
}
// The variant for methods whose heights follow from settings. They are checked first, so
// incomplete ones are refused before the geometry is looked at.
template <class Construct>
static HRESULT Extrude(IGeometry* geometry, IGeometry** result, const ExtrusionSettings& settings,
                       Construct&& construct) {
    const auto refusal = [](const Failure& failure) {
        return PostError(GeometryEnvironment::kClass, IExtrude::Id, failure);
    };
    if (!settings.IsComplete()) return refusal(kExtrusionWithoutValue);
    const auto heightsOf = [&](const std::vector<WKSPointZ>& positions) {
        BasesAndTops heights;
        for (const WKSPointZ& p : positions) {
            // One point without the z it needs fails the whole call. The throw leaves LinesOver
            // before a polyline exists, and AtBoundary in the other Extrude turns it into the
            // HRESULT. With a fixed base the point's own z isn't needed, so a point without z
            // passes.
            if (!HasValue(settings.BaseAt(p.z))) throw FailedCall{refusal(kMissingZ)};
            heights.first.push_back(settings.BaseAt(p.z));
            heights.second.push_back(settings.TopAt(p.z));
        }
        return heights;
    };
    return Extrude(geometry, result, settings.shift, heightsOf, construct);
}

using Floor = ExtrusionSettings::Base;
using Roof = ExtrusionSettings::Top;

// Both ends are absolute, so the z of a point plays no part: (1, 2) between 1 and 2 becomes a line
// from z 1 to z 2.
HRESULT GeometryEnvironment::ExtrudeBetweenHeights(double fromZ, double toZ, IGeometry* geometry, IGeometry** result) {
    return Extrude(geometry, result, {.base = Floor::Height, .top = Roof::Height, .baseZ = fromZ, .topZ = toZ},
                   [&](MultiPatch& surface) { return surface.ExtrudeBetweenHeights(fromZ, toZ, geometry); });
}
// Only the top is absolute. The base keeps its default, the point's own z, so a point at z 5 taken
// to height 20 gives a line from 5 to 20.
HRESULT GeometryEnvironment::ExtrudeToHeight(double toZ, IGeometry* geometry, IGeometry** result) {
    return Extrude(geometry, result, {.top = Roof::Height, .topZ = toZ},
                   [&](MultiPatch& surface) { return surface.ExtrudeToHeight(toZ, geometry); });
}
HRESULT GeometryEnvironment::ExtrudeBetweenSurfaces(IUnknown* base, IUnknown* top, IGeometry* geometry,
                                                    IGeometry** result) {
    // Cleared before the surfaces are checked, so a missing surface leaves null behind as well.
    if (result) *result = nullptr;
    if (!base || !top) return E_POINTER;
    // Heights come from the two surfaces at x and y alone, so points need no z, and one they have
    // is ignored. `geometry` may be dereferenced in here because Extrude has checked it for null
    // before it calls this.
    const auto heightsOf = [&](const std::vector<WKSPointZ>& all) {
        std::vector<WKSPoint> positions;
        for (const WKSPointZ& p : all) positions.push_back({p.x, p.y});
        const auto reference = SpatialReferenceOf(*geometry);
        return BasesAndTops{HeightsOn(base, reference.Get(), positions), HeightsOn(top, reference.Get(), positions)};
    };
    return Extrude(geometry, result, WKSPoint{}, heightsOf,
                   [&](MultiPatch& surface) { return surface.ExtrudeBetweenSurfaces(base, top, geometry); });
}
// Checks the pointers itself, since the line and the geometry's spatial reference are read before
// Extrude gets to its own checks. For the same reason it needs an AtBoundary around the settings.
// Points take the z values of the line's ends: along (0 0 7) to (3 4 9), the point (1 2) becomes
// (1 2 7, 4 6 9).
HRESULT GeometryEnvironment::ExtrudeAlongLine(ILine* line, IGeometry* geometry, IGeometry** result) {
    if (!line || !geometry || !result) return E_POINTER;
    *result = nullptr;
    return AtBoundary([&] {
        return Extrude(geometry, result, SettingsAlong(*line, SpatialReferenceOf(*geometry).Get()),
                       [&](MultiPatch& surface) { return surface.ExtrudeAlongLine(line, geometry); });
    });
}
HRESULT GeometryEnvironment::ExtrudeAlongVector(IVector3D* vector, IGeometry* geometry, IGeometry** result) {
    if (!vector) return E_POINTER;
    WKSPointZ way;
    if (const HRESULT read = vector->QueryComponents(&way.x, &way.y, &way.z); Failed(read)) return read;
    // The vector's z is added to the point's own z, and x and y shift the top. With (3, 4, 10) the
    // point (1 2 5) becomes (1 2 5, 4 6 15).
    return Extrude(geometry, result, {.topZ = way.z, .shift = {way.x, way.y}},
                   [&](MultiPatch& surface) { return surface.ExtrudeAlongVector(vector, geometry); });
}
// The height counts from the point's own z, 5 and 10 giving 15, so points without z are refused.
HRESULT GeometryEnvironment::ExtrudeByHeight(double height, IGeometry* geometry, IGeometry** result) {
    return Extrude(geometry, result, {.topZ = height},
                   [&](MultiPatch& surface) { return surface.ExtrudeByHeight(height, geometry); });
}

HRESULT GeometryEnvironment::PutOmitFloors(VARIANT_BOOL omit) {
    // Holds for the calling thread and stays on until it is set again. Anything but VARIANT_FALSE
    // counts as true.
    ThreadSettings::Current().omitsFloors = omit != VARIANT_FALSE;
    return S_OK;
}
HRESULT GeometryEnvironment::GetOmitFloors(VARIANT_BOOL* omit) {
    return Give(omit, ToVariantBool(ThreadSettings::Current().omitsFloors));
}

// IEncode3DProperties. A value that carries something has an exponent near the smallest: no measure is so tiny.

static constexpr uint64_t kHasNormal = uint64_t{1} << 52, kHasTexture = uint64_t{1} << 53,
                          kExponentBeyond = uint64_t{0x1FF} << 54;
static constexpr int kNormalShift = 32;  // of the normal's bits: the sign of z, then x and y
// Nineteen bits, 32 to 50: one for the sign of z and nine each for x and y. A texture coordinate
// takes bits 0 to 31, so either can be replaced without touching the other.
static constexpr uint64_t kNormalBits = uint64_t{0x7FFFF} << kNormalShift;
// With 255 steps a normal's -1 to 1 becomes 0 to 510, which fits nine bits, and 0 falls exactly on
// 255. With 21000 steps, sixteen bits reach from -1 to about 2.12.
static constexpr double kNormalSteps = 255, kTextureSteps = 21000;

static bool Carries(double m, uint64_t flag) {
    const auto bits = std::bit_cast<uint64_t>(m);
    // A flag alone proves nothing, as ordinary numbers have these bits too: 12.5 has the exponent
    // 1026, whose second lowest bit is the texture flag. Its highest bit is set as well, and that
    // rules it out. With two flags passed, one is enough.
    return bits & flag && !(bits & kExponentBeyond);
}
// What a value carries stays beside what is added. A measure gives way: with its exponent nothing could be read again.
static uint64_t CarriedBits(double m) { return Carries(m, kHasNormal | kHasTexture) ? std::bit_cast<uint64_t>(m) : 0; }

// Numbers from -1 on, in steps. What is out of range goes to the nearest end.
static uint64_t Steps(double value, double steps, uint64_t most) {
    const double scaled = (value + 1) * steps;
    // NaN fails the comparison and gives 0, so the cast gets neither NaN nor a negative number.
    // The cast cuts off: 0.5 in 255 steps is 382.5, stored as 382 and read back as about 0.498.
    return scaled > 0 ? static_cast<uint64_t>(std::min(scaled, static_cast<double>(most))) : 0;
}

HRESULT GeometryEnvironment::PackNormal(IVector3D* normal, double* m) {
    if (!normal || !m) return E_POINTER;
    double x, y, z;
    if (const HRESULT read = normal->QueryComponents(&x, &y, &z); Failed(read)) return read;
    // Only the sign of z is stored. UnpackNormal works out its size from x and y, which is right
    // for normals of length 1. For (0, 0, -1) this gives 1 | 255 << 1 | 255 << 10 = 261631. `m` is
    // read as well as written below, so it has to hold a value on entry.
    const uint64_t packed = (z < 0 ? 1 : 0) | Steps(x, kNormalSteps, 0x1FF) << 1 | Steps(y, kNormalSteps, 0x1FF) << 10;
    *m = std::bit_cast<double>((CarriedBits(*m) & ~kNormalBits) | packed << kNormalShift | kHasNormal);
    return S_OK;
}

HRESULT GeometryEnvironment::UnpackNormal(double m, IVector3D* normal, VARIANT_BOOL* found) {
    if (!normal) return E_POINTER;
    // Without a normal the vector stays as it was, and the answer goes out through `found` and the
    // HRESULT.
    if (!Carries(m, kHasNormal)) return AnswerOptional(found, false);
    const uint64_t packed = std::bit_cast<uint64_t>(m) >> kNormalShift;
    double x = static_cast<double>(packed >> 1 & 0x1FF) / kNormalSteps - 1;
    double y = static_cast<double>(packed >> 10 & 0x1FF) / kNormalSteps - 1, z = 0;
    const double square = x * x + y * y;
    // Rounding can push x and y to the unit circle or beyond it, where the root would have no real
    // value. Then z is 0 and both are scaled back to length 1: x = y = 1 becomes about 0.707 each.
    // The divisor is at least 1 there.
    if (square < 1) {
        z = packed & 1 ? -std::sqrt(1 - square) : std::sqrt(1 - square);
    } else {
        x /= std::sqrt(square);
        y /= std::sqrt(square);
    }
    const HRESULT result = normal->PutComponents(x, y, z);
    return Failed(result) ? result : AnswerOptional(found, true);
}

HRESULT GeometryEnvironment::PackTextureCoordinate(double u, double v, double* m) {
    if (!m) return E_POINTER;
    // u takes the low sixteen bits, v the next sixteen. For u = 0.25 that is 1.25 * 21000 = 26250,
    // and v = -1 gives 0. A normal already carried by `m` survives, so the two can be packed in
    // either order.
    const uint64_t packed = Steps(u, kTextureSteps, 0xFFFF) | Steps(v, kTextureSteps, 0xFFFF) << 16;
    *m = std::bit_cast<double>((CarriedBits(*m) & ~uint64_t{0xFFFFFFFF}) | packed | kHasTexture);
    return S_OK;
}

HRESULT GeometryEnvironment::UnpackTextureCoordinate(double m, double* u, double* v, VARIANT_BOOL* found) {
    if (!u || !v) return E_POINTER;
    // `u` and `v` keep their old values when there is no texture coordinate.
    if (!Carries(m, kHasTexture)) return AnswerOptional(found, false);
    const auto packed = std::bit_cast<uint64_t>(m);
    *u = static_cast<double>(packed & 0xFFFF) / kTextureSteps - 1;
    *v = static_cast<double>(packed >> 16 & 0xFFFF) / kTextureSteps - 1;
    return AnswerOptional(found, true);
}

}  // namespace ZEPH
