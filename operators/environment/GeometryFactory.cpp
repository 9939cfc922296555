/*
 * Makes geometries from type codes, shape bytes and WKB, and writes WKB into variants. The shape
 * calls without a size pass through CreateGeometryFromShapeWithFlags into
 * CreateGeometryFromShapeEx. Work that can fail halfway runs in a lambda given to AtBoundary or
 * GiveMade, where holders own what has been made until it is handed over.
 */
#include "geometry/bag/GeometryBag.h"
#include "geometry/formats/AnyGeometry.h"
#include "geometry/base/GeometryObject.h"
#include "operators/environment/GeometryEnvironment.h"
#include "platform/com/ArrayView.h"
#include "platform/com/Enumerations.h"
#include "platform/com/Holders.h"
#include "zeph/Enumerators.h"
#include "zeph/Shapes.h"

namespace ZEPH {

static constexpr Failure kNotBytes = GeneralFailure(465);

HRESULT GeometryEnvironment::CreateGeometryFromShape(uint32_t* bytesRead, const uint8_t* buffer, IGeometry** geometry) {
    return CreateGeometryFromShapeWithFlags(ShapeImportDefaults, bytesRead, buffer, geometry);
}

HRESULT GeometryEnvironment::CreateGeometryFromShapeWithFlags(uint32_t importFlags, uint32_t* bytesRead,
                                                              const uint8_t* buffer, IGeometry** geometry) {
    if (!bytesRead || !buffer || !geometry) return E_POINTER;
    *geometry = nullptr;
    *bytesRead = 0;
    // Surfaces in the old forms say nothing of their size.
    if (*buffer == 31 || *buffer == 32) return E_FAIL;
    int64_t read = 0;
    // The caller has given no size, so INT32_MAX takes its place; the buffer must hold one whole
    // shape.
    const HRESULT result = CreateGeometryFromShapeEx(importFlags, INT32_MAX, buffer, &read, geometry);
    *bytesRead = static_cast<uint32_t>(read);
    return result;
}

HRESULT GeometryEnvironment::CreateGeometryFromShapeEx(uint32_t importFlags, int64_t size, const uint8_t* buffer,
                                                       int64_t* bytesRead, IGeometry** geometry) {
    return AtBoundary([&] { return GiveGeometryFromShape(kClass, importFlags, size, buffer, bytesRead, geometry); });
}

HRESULT GeometryEnvironment::CreateEmptyGeometryOfShapeType(uint8_t shapeType, IGeometry** geometry) {
    return GiveEmptyGeometryOfShapeType(kClass, shapeType, geometry);
}

HRESULT GeometryEnvironment::CreateEmptyGeometry(GeometryTypeCode type, IGeometry** geometry) {
    return GiveMade(geometry, [&] { return NewGeometryOfType(type); });
}

HRESULT GeometryEnvironment::CreateGeometryFromWkb(uint32_t* bytesRead, const uint8_t* buffer, IGeometry** geometry) {
    return GiveGeometryFromWkb(buffer, bytesRead, geometry);
}

HRESULT GeometryEnvironment::CreateGeometryFromWkbVariant(const VARIANT* wkb, IGeometry** geometry,
                                                          uint32_t* bytesRead) {
    if (!wkb || !geometry || !bytesRead) return E_POINTER;
    *geometry = nullptr;
    *bytesRead = 0;
    // The type is compared as a whole, so a byte array passed with VT_BYREF is refused too.
    if (wkb->vt != (VT_ARRAY | VT_UI1)) return Report<IGeometryFactory>(kNotBytes);
    SAFEARRAY* array = wkb->parray;
    ArrayView<uint8_t> bytes;
    // The view has to stay in scope until the geometry has been read, because the reader works on
    // its elements.
    const HRESULT opened = bytes.Open(&array);
    return Failed(opened) ? opened : GiveGeometryFromWkb(bytes.Elements(), bytesRead, geometry);
}

HRESULT GeometryEnvironment::CreateWkbVariant(IGeometry* geometry, VARIANT* wkb) {
    if (!geometry || !wkb) return E_POINTER;
    // Overwrites the variant without freeing what it holds, so a caller must clear a used one
    // first. If a later step fails, the variant stays empty.
    VariantInit(wkb);
    return AtBoundary([&] {
        const auto writer = RequiredInterface<IWkb>(geometry);
        uint32_t size = 0;
        Check(writer->QueryWkbSize(&size));
        ArrayHolder bytes(VT_UI1, size);
        Check(writer->WriteWkb(&size, static_cast<uint8_t*>(bytes->data)));
        // Set only after the bytes are written: until Detach the holder owns the array and frees
        // it on failure.
        wkb->vt = VT_ARRAY | VT_UI1;
        wkb->parray = bytes.Detach();
        return S_OK;
    });
}

// The geometries stay as they are, each in its own reference; the first one gives the bag's.
HRESULT GeometryEnvironment::CreateGeometryBag(IEnumGeometry* geometries, IGeometry** bag) {
    return GiveMade(bag, [&] {
        std::vector<ComPtr<IGeometry>> members;
        if (geometries) Check(geometries->Reset());
        // A null enumerator gives an empty bag, and the walk also ends at the first null member.
        for (ComPtr<IGeometry> next; geometries && HasAnother(geometries->Next(next.Receive())) && next;) {
            members.push_back(next);
        }
        // The reference must be taken before the loop below moves the members out, which would
        // leave members[0] null. Without members the bag gets no reference.
        const auto made = Create<GeometryBag>(members.empty() ? nullptr : SpatialReferenceOf(*members[0]).Get());
        for (ComPtr<IGeometry>& member : members) made->Adopt(std::move(member));
        return ComPtr<IGeometry>(made->This());
    });
}

}  // namespace ZEPH
