#include "geometry/points/PointList.h"

#include "geometry/points/Point.h"
#include "runtime/Creation.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

template <class T>
static std::vector<ComPtr<IPoint>> Gather(int32_t count, T* const* elements) {
    std::vector<ComPtr<IPoint>> points;
    points.reserve(RangeOf(0, count, INT32_MAX).count);
    for (int32_t i = 0; i < count; ++i) {
        points.push_back(Query<IPoint>(elements[i]));
        if (!points.back()) throw FailedCall{GEOMETRY_E_NOT_A_POINT};
    }
    return points;
}

std::vector<ComPtr<IPoint>> PointsFrom(int32_t count, IPoint* const* points) { return Gather(count, points); }
std::vector<ComPtr<IPoint>> PointsFrom(int32_t count, IGeometry* const* geometries) {
    return Gather(count, geometries);
}

std::vector<ComPtr<IPoint>> PointsOf(IPointCollection& collection) {
    int32_t count = 0;
    Check(collection.PointCount(&count));
    std::vector<ComPtr<IPoint>> points(RangeOf(0, count, INT32_MAX).count);
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IPoint>& point = points[static_cast<size_t>(i)];
        Check(collection.GetPoint(i, point.Receive()));
        if (!point) throw FailedCall{E_POINTER};  // collections of callers may have gaps
    }
    return points;
}

std::vector<ComPtr<IPoint>> PointsOf(IGeometryCollection& collection) {
    int32_t count = 0;
    Check(collection.GeometryCount(&count));
    std::vector<ComPtr<IPoint>> points;
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IGeometry> part;
        Check(collection.GetGeometry(i, part.Receive()));
        points.push_back(Query<IPoint>(part));
        if (!points.back()) throw FailedCall{GEOMETRY_E_NOT_A_POINT};
    }
    return points;
}

VertexArrays VerticesIn(IPointCollection& collection) {
    const auto records = Query<IPointCollection5>(&collection);
    if (!records) return VerticesOf(PointsOf(collection));
    int32_t count = 0;
    Check(records->PointCount(&count));
    std::vector<VertexRecord> vertices(RangeOf(0, count, INT32_MAX).count);
    if (count > 0) Check(records->QueryVertexRecords(0, count, vertices.data()));
    return VertexArrays(std::span<const VertexRecord>(vertices));
}

ComPtr<IPointArray> PointArrayOf(PointStore& store) {
    auto points = NewObject<IPointArray>(CLSID_PointArray);
    if (!points) throw std::bad_alloc();
    for (size_t i = 0; i < store.Count(); ++i) Check(points->Add(store.CopyOf(i).Get()));
    return points;
}

std::vector<ComPtr<IPoint>> PointsOf(IPointArray& array) {
    int32_t count = 0;
    Check(array.Count(&count));
    std::vector<ComPtr<IPoint>> points(RangeOf(0, count, INT32_MAX).count);
    for (int32_t i = 0; ComPtr<IPoint> & point : points) {
        Check(array.Element(i++, point.Receive()));
        if (!point) throw FailedCall{GEOMETRY_E_NOT_A_POINT};
    }
    return points;
}

}  // namespace ZEPH
