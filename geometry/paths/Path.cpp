#include "geometry/paths/Path.h"

#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kPathClass = RowOf<Path>();

Path::Path() : PathObject(false) {}
Path::~Path() = default;

HRESULT Path::Clone(IClone** copy) {
    return GiveMade(copy, [&] {
        auto twin = Create<Path>();
        twin->TakeFrom(*AsGeometry());
        return twin;
    });
}

HRESULT Path::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto geometry = Query<IGeometry>(source);
    return Ask<IGeometry>([&] {
        const GeometryTypeCode type = geometry ? GeometryTypeOf(*geometry) : GeometryTypeCode::None;
        if (type != GeometryTypeCode::Path && type != GeometryTypeCode::Ring) throw FailedCall{GEOMETRY_E_WRONG_KIND};
        TakeFrom(*geometry);
        return S_OK;
    });
}

HRESULT Path::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto path = Query<IPath>(other);
    return path ? CompareWith(path.Get(), equal) : S_FALSE;
}

}  // namespace ZEPH
