// A projective mapping of the plane for programs, as between a photo and a map.

#pragma once

#include "math/transforms/Projective2.h"
#include "transform/TransformationObject.h"
#include "zeph/ClassIds.h"

namespace ZEPH {

// The base template holds the mapping in both directions and does the work common to
// transformation objects; this class adds the fits, the coefficients and a spatial reference.
// Callers of the pointer overloads must provide room for eight numbers, which nothing here can
// check.
class ProjectiveTransformation2D final
    : public TransformationObject<ProjectiveTransformation2D, Projective2, WKSPoint, IProjectiveTransformation2D,
                                  IProjectiveTransformation2D, IProjectiveTransformation2DGEN> {
public:
    static constexpr ClassInfo kClass{CLSID_ProjectiveTransformation2D, u"ProjectiveTransformation2D",
                                      u"\"zeph.ProjectiveTransformation2D\""};

    // The one error for a mapping that cannot be turned round or written as coefficients, reported
    // by reading and writing alike.
    HRESULT NoInverse() { return Report<IProjectiveTransformation2D>(kDegenerate); }

    HRESULT PutSpatialReference(ISpatialReference* reference) override;
    HRESULT GetSpatialReference(ISpatialReference** reference) override;
    HRESULT Reset() override {
        // Only the mapping goes back to its start; the spatial reference stays.
        ResetMapping();
        return S_OK;
    }
    HRESULT FitFromWKSPoints(int32_t count, const WKSPoint* from, const WKSPoint* to) override;
    HRESULT FitFromPoints(int32_t count, IPoint** from, IPoint** to) override;
    HRESULT FitFromPoints(SAFEARRAY** from, SAFEARRAY** to) override;
    HRESULT QueryCoefficients(TransformDirection direction, double* coefficients) override;
    HRESULT QueryCoefficients(TransformDirection direction, SAFEARRAY** coefficients) override;
    HRESULT PutCoefficients(TransformDirection direction, const double* coefficients) override;
    HRESULT PutCoefficients(TransformDirection direction, SAFEARRAY** coefficients) override;

private:
    // Kept and handed back for the caller; neither fitting nor the coefficients take it into
    // account.
    ComPtr<ISpatialReference> reference_;
};

}  // namespace ZEPH
