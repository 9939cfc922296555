/*
 * Implements the affine mapping of space behind its COM interfaces. Vectors, axes, matrices and
 * control points are checked and turned into an Affine3, which the base class appends, prepends or
 * puts in place of the mapping. Array versions unpack their arrays and call the pointer versions,
 * so both share one path.
 */
#include "transform/AffineTransformation3D.h"

#include "runtime/ClassTable.h"
#include "zeph/Containers.h"
#include "zeph/Vectors.h"

namespace ZEPH {

const ClassRow kAffineTransformation3DClass = RowOf<AffineTransformation3D>();

AffineTransformation3D::AffineTransformation3D() = default;
AffineTransformation3D::AffineTransformation3D(const AffineTransformation3D& other) = default;
AffineTransformation3D::~AffineTransformation3D() = default;

static constexpr Failure kNoAxis = InvalidArgument(327);
static constexpr Failure kNotOneDimensional = InvalidArgument(325);
static constexpr Failure kWrongArraySizes = InvalidArgument(326);

// ITransformation3D and ITransformation3DGEN

HRESULT AffineTransformation3D::MoveVector(IVector3D* vector) {
    if (!vector) return E_POINTER;
    WKSPointZ way;
    const HRESULT result = vector->QueryComponents(&way.x, &way.y, &way.z);
    return Failed(result) ? result : Append(Affine3::Move(way));
}

HRESULT AffineTransformation3D::RotateAroundAxis(double radians, IVector3D* axis) {
    if (!axis) return E_POINTER;
    WKSPointZ direction;
    const HRESULT result = axis->QueryComponents(&direction.x, &direction.y, &direction.z);
    if (Failed(result)) return result;
    // Without a length an axis has no direction to turn about.
    if (!(Length(direction) > 0)) return Report<ITransformation3D>(kNoAxis);  // empty ones, too
    return Append(Affine3::Rotate(direction, radians));
}

HRESULT AffineTransformation3D::PostMultiply(ITransformation3D* other) {
    // Only objects of this class are accepted; others are refused without being asked for a
    // matrix.
    const auto* own = Own<AffineTransformation3D>(other);
    return own ? Append(own->Forward()) : E_INVALIDARG;
}

HRESULT AffineTransformation3D::PreMultiply(ITransformation3D* other) {
    const auto* own = Own<AffineTransformation3D>(other);
    return own ? Prepend(own->Forward()) : E_INVALIDARG;
}

HRESULT AffineTransformation3D::TransformPoints(int32_t count, const WKSPointZ* in, WKSPointZ* out) {
    // Relies on WKSPointZ being three doubles in a row. The count is one of points, not of
    // numbers.
    return TransformCoordinates(TransformDirection::Forward, count, reinterpret_cast<const double*>(in),
                                reinterpret_cast<double*>(out));
}

HRESULT AffineTransformation3D::TransformPoints(SAFEARRAY** in, SAFEARRAY** out) {
    if (!in || !out || !*in || !*out) return E_POINTER;
    // These checks come before WithArrays so that a wrong number of dimensions gets its own
    // message.
    if ((*in)->dimensions != 1 || (*out)->dimensions != 1) return Report<ITransformation3DGEN>(kNotOneDimensional);
    if (!(*in)->data || !(*out)->data) return E_POINTER;
    const HRESULT result = WithArrays<WKSPointZ, WKSPointZ>(in, out, [&](auto from, auto to) {
        return TransformPoints(static_cast<int32_t>(from.size()), from.data(), to.data());
    });
    // Replaces the bare code with one that names the array sizes; other results pass unchanged.
    return result == E_INVALIDARG ? Report<ITransformation3DGEN>(kWrongArraySizes) : result;
}

// IAffineTransformation3D and IAffineTransformation3DGEN

HRESULT AffineTransformation3D::FitFromWKSPointZs(int32_t count, const WKSPointZ* from, const WKSPointZ* to) {
    return FitRecords(count, from, to, FitAffine);
}

HRESULT AffineTransformation3D::FitFromPoints(int32_t count, IPoint** from, IPoint** to) {
    return FitObjects<IAffineTransformation3D>(count, from, to, FitAffine);
}

HRESULT AffineTransformation3D::FitFromWKSPointZs(SAFEARRAY** from, SAFEARRAY** to) {
    return WithArrays<WKSPointZ, WKSPointZ>(from, to, [&](auto sources, auto targets) {
        return FitFromWKSPointZs(static_cast<int32_t>(sources.size()), sources.data(), targets.data());
    });
}

// ITransformation3DImpl

HRESULT AffineTransformation3D::PutMatrixElements(IDoubleArray* elements) {
    int32_t count = 0;
    // A null pointer, a failing count and a wrong count give the same error.
    if (!elements || Failed(elements->GetCount(&count)) || count != 16) return E_INVALIDARG;
    double m[16];
    for (int32_t i = 0; i < 16; ++i) {
        // Reading ends before the mapping is touched, so a failing element leaves the object as it
        // was.
        const HRESULT result = elements->GetElement(i, &m[i]);
        if (Failed(result)) return result;
    }
    // Four rows of four, with the translation in the last: a shift by (5, 6, 7) has these at 12,
    // 13 and 14. Elements 3, 7, 11 and 15 do not enter the mapping.
    return BeginAnewWith({{{{m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]}}}, {m[12], m[13], m[14]}});
}

}  // namespace ZEPH
