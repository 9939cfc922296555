// What waits for operators that are not built yet.

#include "service/framework/GeometryServer.h"
#include "service/framework/RestOperations.h"

namespace ZEPH {

HRESULT GeometryServer::Buffer(ISpatialReference*, ISpatialReference*, ISpatialReference*, IDoubleArray*, IUnit*,
                               VARIANT_BOOL, IGeometryArray*, IGeometryArray**) {
    return E_NOTIMPL;
}
HRESULT GeometryServer::BufferGeodesic(ISpatialReference*, ISpatialReference*, IDoubleArray*, double, IUnit*,
                                       VARIANT_BOOL, IGeometryArray*, IGeometryArray**) {
    return E_NOTIMPL;
}
void RestBuffer(RestRequest&) { throw FailedCall{E_NOTIMPL}; }

HRESULT GeometryServer::AutoComplete(ISpatialReference*, IPolygonArray*, IPolylineArray*, IPolygonArray**) {
    return E_NOTIMPL;
}
void RestAutoComplete(RestRequest&) { throw FailedCall{E_NOTIMPL}; }

}  // namespace ZEPH
