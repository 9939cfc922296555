/*
 * Keeps a sphere's centre, radius and emptiness in step as each is set, and copies and compares
 * spheres. The centre and the radius can be set in either order, since each setter gives an empty
 * sphere a plain value for the other: radius 0, or the origin. Assign and IsEqual read the other
 * sphere through ISphere alone, by way of BallOf.
 */
#include "geometry/primitives/Sphere.h"

#include "geometry/base/MixedReferences.h"
#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kSphereClass = RowOf<Sphere>();

// A success code: the sphere is empty, not broken.
static constexpr Failure kUnusableRadius{GEOMETRY_S_UNSUITABLE_RADIUS, 241};

// Goes by the two fields and does not look at empty_. Centre 0 and radius 1 give -1 to 1 on each
// axis.
WKSEnvelopeZ Sphere::Box() const {
    const auto [x, y, z] = center_;
    return {x - radius_, y - radius_, z - radius_, x + radius_, y + radius_, z + radius_};
}

// ISphere

HRESULT Sphere::PutCenter(IPoint* center) {
    return !center ? E_POINTER : MakeFrom({center}, reference_, [&] {
        const WKSPointZ position = PositionZOf(center, reference_.Get());
        // A centre without z empties the sphere too. The old state is needed below, to tell a
        // radius in use from a leftover.
        const bool wasEmpty = std::exchange(empty_, ZEPH::IsEmpty(position) || !HasValue(position.z));
        if (empty_) return S_FALSE;
        if (wasEmpty) radius_ = 0;
        center_ = position;
        return S_OK;
    });
}

HRESULT Sphere::PutRadius(double radius) {
    if (!(radius >= 0)) {  // this way round, NaN is refused too
        empty_ = true;
        return Report<ISphere>(kUnusableRadius);
    }
    // An empty sphere may still hold the centre it had before.
    if (empty_) center_ = {0, 0, 0};
    radius_ = radius;
    empty_ = false;
    return S_OK;
}

// IClone

namespace {

struct Ball {
    WKSPointZ center;  // empty for an empty sphere
    double radius;
};

Ball BallOf(ISphere& sphere) {
    const auto center = Create<Point>();
    double radius = kNoValue;
    Check(sphere.QueryCenter(center.Get()));
    Check(sphere.GetRadius(&radius));
    return {center->PositionZ(), radius};
}

}  // namespace

HRESULT Sphere::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto sphere = Query<ISphere>(source);
    if (!sphere) return Report<IGeometry>(kWrongGeometryKind);
    return AtBoundary([&] {
        // Everything is read before a member is written, so a sphere can be assigned to itself.
        const Ball theirs = BallOf(*sphere);
        ComPtr<ISpatialReference> reference;
        Check(sphere->GetSpatialReference(reference.Receive()));
        empty_ = ZEPH::IsEmpty(theirs.center);
        if (!empty_) {
            center_ = theirs.center;
            radius_ = theirs.radius;
        }
        return PutSpatialReference(reference.Get());
    });
}

HRESULT Sphere::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto sphere = Query<ISphere>(other);
    if (!sphere) return S_FALSE;
    return AtBoundary([&] {
        const auto [center, radius] = BallOf(*sphere);
        // Two empty spheres are equal whatever radius they hold. Otherwise the values must match
        // exactly, without a tolerance, and the references are not compared.
        return Answer(equal, empty_ ? ZEPH::IsEmpty(center) : center == center_ && radius == radius_);
    });
}

}  // namespace ZEPH
