// Buffers, in the plane and on the spheroid.

#include <algorithm>
#include <iterator>
#include <span>

#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"
#include "service/operations/Overlays.h"
#include "zeph/Buffers.h"
#include "zeph/Collections.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

static constexpr Failure kNoDistance = InvalidArgument(494);

enum class BufferMode : uint8_t { Automatic, Planar, Geodesic };

struct BufferOrder {
    BufferMode mode;
    ISpatialReference* from;
    ISpatialReference* bufferReference;  // where planar buffers are made; may be null, as the next
    ISpatialReference* to;
    double maxDeviation = -1;
    IUnit* unit = nullptr;
    bool unionResults = false;
};

// Points in degrees with a distance in a unit of length have geodesic buffers.
static bool IsGeodesic(const BufferOrder& order, IGeometry& geometry) {
    if (order.mode != BufferMode::Automatic) return order.mode == BufferMode::Geodesic;
    const GeometryTypeCode type = TypeOf(geometry);
    return (type == GeometryTypeCode::Point || type == GeometryTypeCode::Multipoint) &&
           Query<IGeographicCoordinateSystem>(order.bufferReference) && Query<ILinearUnit>(order.unit);
}

static ComPtr<IUnit> CoordinateUnitOf(ISpatialReference* reference) {
    ComPtr<ILinearUnit> linear;
    ComPtr<IAngularUnit> angular;
    if (const auto projected = Query<IProjectedCoordinateSystem>(reference)) {
        Check(projected->GetCoordinateUnit(linear.Receive()));
        return linear;
    }
    if (const auto geographic = Query<IGeographicCoordinateSystem>(reference)) {
        Check(geographic->GetCoordinateUnit(angular.Receive()));
    }
    return angular;
}

static ComPtr<ISpatialReference> GlobeOf(ISpatialReference* reference) {
    const auto projected = Query<IProjectedCoordinateSystem>(reference);
    if (!projected) return Query<IGeographicCoordinateSystem>(reference);
    ComPtr<IGeographicCoordinateSystem> system;
    Check(projected->GetGeographicCoordinateSystem(system.Receive()));
    return system;
}

static ComPtr<IGeometryBag> NewBag(ISpatialReference* reference) {
    auto bag = NewObject<IGeometryBag>(CLSID_GeometryBag);
    Check(bag->PutSpatialReference(reference));
    return bag;
}

// Adds the buffers of some geometries, in the reference that the request wants, or their union.
static void AddBuffers(const BufferOrder& order, std::span<const ComPtr<IGeometry>> geometries, bool isGeodesic,
                       double distance, Geometries& results) {
    const ComPtr<IUnit> unit = order.unit ? order.unit : CoordinateUnitOf(order.bufferReference);
    const PreparedReference system = isGeodesic ? GlobeOf(order.from).Get() : order.bufferReference;
    // Geodesic buffers are made from the shape on its map: projected here, its long sides would become geodesics.
    const ComPtr<ISpatialReference> reference(isGeodesic ? order.from : system.Get());
    const bool needsLength = isGeodesic || Query<IProjectedCoordinateSystem>(reference);
    const bool needsAngle = !needsLength && Query<IGeographicCoordinateSystem>(reference);
    if (unit && ((needsLength && !Query<ILinearUnit>(unit)) || (needsAngle && !Query<IAngularUnit>(unit)))) {
        Fail(kWrongUnitKind);
    }

    const auto construction = NewObject<IBufferConstruction>(CLSID_BufferConstruction);
    const auto properties = Query<IBufferConstructionProperties2>(construction);
    Check(properties->PutDistanceUnit(unit.Get()));
    Check(properties->PutChordHeight(order.maxDeviation));
    Check(properties->PutTrueCurves(VARIANT_FALSE));
    Check(properties->PutGeodesic(ToVariantBool(isGeodesic)));
    Check(properties->PutDissolveBuffers(ToVariantBool(geometries.size() > 1)));

    const auto inputs = NewBag(order.from), buffers = NewBag(reference.Get());
    for (const auto& geometry : geometries) {
        const auto copy = CopyOf(*geometry);
        Check(copy->PutSpatialReference(order.from));
        Check(Query<IGeometryCollection>(inputs)->AddGeometry(copy.Get(), nullptr, nullptr));
    }
    if (Query<IUnknown>(reference) != Query<IUnknown>(ComPtr(order.from))) Check(inputs->Project(reference.Get()));
    const auto found = Query<IGeometryCollection>(buffers);
    Check(construction->ConstructBuffers(Query<IEnumGeometry>(inputs).Get(), distance, found.Get()));
    if (reference.Get() != order.to) Check(buffers->Project(order.to));

    int32_t count = 0;
    Check(found->GeometryCount(&count));
    // Callers know the buffers by their order, so that an empty geometry has one too.
    if (count == 0 && !order.unionResults) Keep(results, NewObject<IGeometry>(CLSID_Polygon));
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IGeometry> buffer;
        Check(found->GetGeometry(i, buffer.Receive()));
        Keep(results, std::move(buffer));
    }
}

// All buffers of the first distance, then all of the second.
static Geometries BufferAll(const Geometries& geometries, const std::vector<double>& distances, BufferOrder order) {
    if (distances.empty()) Fail(kNoDistance);
    Geometries results;
    if (geometries.empty()) return results;
    WorkLimits::Current().Expect(static_cast<double>(geometries.size()) * static_cast<double>(distances.size()));
    const PreparedReference from(order.from);
    const PreparedReference to(order.to ? order.to : order.bufferReference ? order.bufferReference : from.Get());
    const PreparedReference planar(order.bufferReference ? order.bufferReference : to.Get());
    order.from = from;
    order.to = to;
    order.bufferReference = planar;
    for (const double distance : distances) {
        Geometries buffers, inPlane;
        for (const auto& geometry : geometries) {
            WorkLimits::Current().GoOn();
            const bool isGeodesic = IsGeodesic(order, *geometry);
            if (order.unionResults && !isGeodesic) inPlane.push_back(geometry);
            else AddBuffers(order, {&geometry, 1}, isGeodesic, distance, buffers);
        }
        if (!inPlane.empty()) AddBuffers(order, inPlane, false, distance, buffers);
        if (order.unionResults) {
            if (auto merged = UnionOf(order.to, buffers)) results.push_back(std::move(merged));
        } else {
            std::ranges::move(buffers, std::back_inserter(results));
        }
    }
    PutReference(results, nullptr);
    return results;
}

static HRESULT GiveBuffers(IGeometryArray* geometries, IDoubleArray* distances, const BufferOrder& order,
                           IGeometryArray** buffers) {
    if (!order.from || !geometries || !distances || !buffers) return MissingArgument(order.from);
    *buffers = nullptr;
    return AtBoundary([&] {
        *buffers = ListOf<IGeometryArray>(BufferAll(ElementsOf(*geometries), NumbersIn(*distances), order)).Detach();
        return S_OK;
    });
}

HRESULT GeometryServer::Buffer(ISpatialReference* from, ISpatialReference* bufferReference, ISpatialReference* to,
                               IDoubleArray* distances, IUnit* unit, VARIANT_BOOL unionResults,
                               IGeometryArray* geometries, IGeometryArray** buffers) {
    const BufferOrder order{BufferMode::Automatic, from, bufferReference, to, -1, unit, unionResults != VARIANT_FALSE};
    return GiveBuffers(geometries, distances, order, buffers);
}

HRESULT GeometryServer::BufferGeodesic(ISpatialReference* from, ISpatialReference* to, IDoubleArray* distances,
                                       double maxDeviation, IUnit* unit, VARIANT_BOOL unionResults,
                                       IGeometryArray* geometries, IGeometryArray** buffers) {
    const BufferOrder order{BufferMode::Geodesic, from, nullptr, to, maxDeviation, unit, unionResults != VARIANT_FALSE};
    return GiveBuffers(geometries, distances, order, buffers);
}

void RestBuffer(RestRequest& request) {
    Geometries geometries;
    ComPtr<ISpatialReference> from, to, bufferReference;
    std::vector<double> distances;
    ComPtr<IUnit> unit;
    bool unionResults = false;
    std::optional<bool> isGeodesic;
    const auto readDistances = [&] { request.ReadNumbers(distances); };
    request.Read({{"geometries", geometries, kRequired},
                  {"inSR", from, kRequired},
                  {"outSR", to},
                  {"bufferSR", bufferReference},
                  {"distances", readDistances},
                  {"unit", unit},
                  {"unionResults", unionResults},
                  {"geodesic", isGeodesic}});
    const BufferMode mode = !isGeodesic   ? BufferMode::Automatic
                            : *isGeodesic ? BufferMode::Geodesic
                                          : BufferMode::Planar;
    mode == BufferMode::Geodesic ? SimplifyForGeodesics(geometries, from.Get()) : Simplify(geometries, from.Get());
    request.Write("geometries",
                  BufferAll(geometries, distances,
                            {mode, from.Get(), bufferReference.Get(), to.Get(), -1, unit.Get(), unionResults}));
}

}  // namespace ZEPH
