/*
 * Lets programs fit a projective mapping to pairs of points, or read and write its coefficients
 * for either direction. The fits hand their points and FitProjective to the shared helpers. The
 * overloads for SAFEARRAY unpack eight numbers and go on to the plain pointer versions, so the
 * checks are made in one place.
 */
#include "transform/ProjectiveTransformation2D.h"

#include <algorithm>

#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kProjectiveTransformation2DClass = RowOf<ProjectiveTransformation2D>();

HRESULT ProjectiveTransformation2D::PutSpatialReference(ISpatialReference* reference) {
    reference_ = reference;
    return S_OK;
}

HRESULT ProjectiveTransformation2D::GetSpatialReference(ISpatialReference** reference) {
    if (!reference) return E_POINTER;
    *reference = ComPtr(reference_).Detach();
    return S_OK;
}

HRESULT ProjectiveTransformation2D::FitFromWKSPoints(int32_t count, const WKSPoint* from, const WKSPoint* to) {
    return FitRecords(count, from, to, FitProjective);
}
HRESULT ProjectiveTransformation2D::FitFromPoints(int32_t count, IPoint** from, IPoint** to) {
    return FitObjects<IProjectiveTransformation2D>(count, from, to, FitProjective);
}
HRESULT ProjectiveTransformation2D::FitFromPoints(SAFEARRAY** from, SAFEARRAY** to) {
    return FitObjects<IProjectiveTransformation2D>(from, to, FitProjective);
}

// Eight coefficients, a to h: the ninth counts as 1.

HRESULT ProjectiveTransformation2D::QueryCoefficients(TransformDirection direction, double* coefficients) {
    if (!coefficients) return E_POINTER;
    const Projective2* m = Going(direction);
    // Without a mapping in this direction there is nothing to give. A ninth coefficient of 0
    // cannot be scaled to 1, so eight numbers cannot express such a mapping.
    if (!m || m->i == 0) return NoInverse();
    std::ranges::copy(std::array{m->a, m->b, m->c, m->d, m->e, m->f, m->g, m->h}, coefficients);
    return S_OK;
}

HRESULT ProjectiveTransformation2D::PutCoefficients(TransformDirection direction, const double* c) {
    if (!c) return E_POINTER;
    const Projective2 mapping{c[0], c[1], c[2], c[3], c[4], c[5], c[6], c[7]};
    if (direction == TransformDirection::Forward) return SetForward(mapping);
    // Checked before inverting, so that bad numbers are reported as an invalid argument and not as
    // a mapping without inverse.
    if (!IsFinite(mapping)) return E_INVALIDARG;
    const auto forward = mapping.Inverse();
    if (!forward) return NoInverse();
    // The numbers given are kept as the reverse mapping itself, not worked out again from the
    // forward one. Nothing is stored until the inverse is known to exist.
    SetBoth(*forward, mapping);
    return S_OK;
}

HRESULT ProjectiveTransformation2D::QueryCoefficients(TransformDirection direction, SAFEARRAY** coefficients) {
    return WithNumbers(coefficients, 8, [&](double* numbers) { return QueryCoefficients(direction, numbers); });
}
HRESULT ProjectiveTransformation2D::PutCoefficients(TransformDirection direction, SAFEARRAY** coefficients) {
    return WithNumbers(coefficients, 8, [&](double* numbers) { return PutCoefficients(direction, numbers); });
}

}  // namespace ZEPH
