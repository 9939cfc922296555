/*
 * Asks a surface for its triangles through ITriangulatedShape and copies them into a vector that
 * belongs to the caller.
 */
#include "geometry/base/TrianglesOf.h"

#include <memory>

#include "geometry/base/GeometryObject.h"
#include "zeph/Automation.h"
#include "zeph/Shapes.h"

namespace ZEPH {

std::vector<Triangle3D> TrianglesOf(IGeometry& surface) {
    const auto source = RequiredInterface<ITriangulatedShape>(&surface);
    int32_t count = 0;
    TriangleZ* handedOut = nullptr;
    uint32_t size = 0;
    VARIANT_BOOL isAllocated = VARIANT_FALSE;
    const HRESULT result = source->QueryTriangles(&count, &handedOut, &size, &isAllocated);
    // Takes charge of the array before the result is checked, so that it is freed even when Check
    // or the copying throws. An array not marked as allocated is left alone.
    const std::unique_ptr<TriangleZ, void (*)(void*)> owned(isAllocated ? handedOut : nullptr, CoTaskMemFree);
    Check(result);
    std::vector<Triangle3D> triangles;
    triangles.reserve(static_cast<size_t>(count));
    for (const TriangleZ& triangle : std::span(handedOut, static_cast<size_t>(count))) {
        triangles.push_back(std::to_array(triangle.corners));
    }
    return triangles;
}

}  // namespace ZEPH
