// What waits for operators that are not built yet.

#include "service/framework/GeometryServer.h"
#include "service/framework/RestOperations.h"

namespace ZEPH {

HRESULT GeometryServer::AutoComplete(ISpatialReference*, IPolygonArray*, IPolylineArray*, IPolygonArray**) {
    return E_NOTIMPL;
}
void RestAutoComplete(RestRequest&) { throw FailedCall{E_NOTIMPL}; }

}  // namespace ZEPH
