/*
 * Keeps a sphere as centre, radius and an empty flag, and answers queries by filling objects that
 * the caller supplies. While the flag is set, centre and radius are leftovers that no query gives
 * out. A setter that accepts its value ends that state and puts 0 in place of the other leftover.
 * Assign and IsEqual read the other sphere through ISphere.
 */
#include "transform/Sphere.h"

#include "geometry/Point.h"
#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kSphereClass = RowOf<Sphere>();

static constexpr Failure kUnusableRadius{GEOMETRY_S_UNSUITABLE_RADIUS, 241};   // a success code: the sphere is empty, not broken

// IGeometry

HRESULT Sphere::SetEmpty() {
    empty_ = true;
    return S_OK;
}

HRESULT Sphere::QueryEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    envelope->PutSpatialReference(reference_.Get());
    envelope->SetEmpty();
    if (const auto awareness = Query<IAttributeAwareness>(envelope)) awareness->PutAttributeAwareness(kVertexZ);
    if (empty_) return S_OK;
    // Centre (1, 2, 3) and radius 2 give x from -1 to 3, y from 0 to 4 and z from 1 to 5.
    envelope->PutCoords(center_.x - radius_, center_.y - radius_, center_.x + radius_, center_.y + radius_);
    envelope->PutZMin(center_.z - radius_);
    return envelope->PutZMax(center_.z + radius_);
}

// ISphere

HRESULT Sphere::QueryCenter(IPoint* center) {
    if (!center) return E_POINTER;
    center->PutSpatialReference(reference_.Get());
    center->SetEmpty();
    if (const auto awareness = Query<IAttributeAwareness>(center)) awareness->PutAttributeAwareness(kVertexZ);
    // The point stays emptied, which is how Assign and IsEqual recognise an empty sphere.
    if (empty_) return S_OK;
    center->PutCoords(center_.x, center_.y);
    return center->PutZ(center_.z);
}

HRESULT Sphere::GetCenter(IPoint** center) {
    if (!center) return E_POINTER;
    *center = nullptr;
    return AtBoundary([&] {
        auto point = Create<Point>();
        Check(QueryCenter(point.Get()));
        *center = point.Detach();
        return S_OK;
    });
}

HRESULT Sphere::PutCenter(IPoint* center) {
    if (!center) return E_POINTER;
    const WKSPointZ place = PositionZOf(center);
    // The qualifier is needed because the member IsEmpty hides the free function. A point without
    // a height is refused too, and a refusal empties the sphere.
    if (ZEPH::IsEmpty(place) || !HasValue(place.z)) {
        empty_ = true;
        return S_FALSE;
    }
    // Tests the flag before it is cleared below, so that a radius from before the emptying does
    // not come back.
    if (empty_) radius_ = 0;
    center_ = place;
    empty_ = false;
    return S_OK;
}

HRESULT Sphere::PutRadius(double radius) {
    if (!(radius >= 0)) {                    // this way round, NaN is refused too
        empty_ = true;
        return Report<ISphere>(kUnusableRadius);
    }
    if (empty_) center_ = {0, 0, 0};
    radius_ = radius;
    empty_ = false;
    return S_OK;
}

// IWin32Shape

HRESULT Sphere::QueryWin32Shape(ITransformation*, IGeometry*, uint32_t* size, uint8_t** buffer, VARIANT_BOOL, VARIANT_BOOL*) {
    if (!size || !buffer) return E_POINTER;
    *size = 0;
    // An empty sphere has a shape of size 0, so this succeeds without touching the buffer.
    return empty_ ? S_OK : E_NOTIMPL;
}

// IClone

HRESULT Sphere::Clone(IClone** copy) {
    if (!copy) return E_POINTER;
    *copy = nullptr;
    return AtBoundary([&] {
        *copy = Create<Sphere>(*this).Detach();
        return S_OK;
    });
}

HRESULT Sphere::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto sphere = Query<ISphere>(source);
    if (!sphere) return Report<IGeometry>(kWrongGeometryKind);
    return AtBoundary([&] {
        const auto center = Create<Point>();
        ComPtr<ISpatialReference> reference;
        double radius;
        Check(sphere->QueryCenter(center.Get()));
        Check(sphere->GetRadius(&radius));
        Check(sphere->GetSpatialReference(reference.Receive()));
        // The source is read in full before anything here changes, so a failed read leaves this
        // sphere as it was.
        const WKSPointZ place = center->PositionZ();
        PutSpatialReference(reference.Get());
        empty_ = ZEPH::IsEmpty(place);
        if (!empty_) {
            center_ = place;
            radius_ = radius;
        }
        return S_OK;
    });
}

HRESULT Sphere::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto sphere = Query<ISphere>(other);
    if (!sphere) return S_FALSE;
    return AtBoundary([&] {
        const auto center = Create<Point>();
        double radius;
        Check(sphere->QueryCenter(center.Get()));
        Check(sphere->GetRadius(&radius));
        const WKSPointZ place = center->PositionZ();
        // Two empty spheres are equal whatever numbers they still hold. Otherwise centre and
        // radius must match exactly; the spatial references are not compared.
        return Answer(equal, empty_ ? ZEPH::IsEmpty(place) : place == center_ && radius == radius_);
    });
}

}  // namespace ZEPH
