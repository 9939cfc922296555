// An affine mapping of the plane for programs: composed step by step, put by coefficients, or fitted to control points.

#pragma once

#include "math/transforms/Affine2.h"
#include "transform/TransformationObject.h"
#include "zeph/ClassIds.h"

namespace ZEPH {

// Most short methods here read Forward() or append one elementary step; the longer ones are in the
// source file. The base class template keeps the mapping in both directions and supplies Append,
// Give and the fitting helpers, so this class stores only what the mapping itself does not hold.
// Changing one of its own fields leaves the mapping as it is, and appending a step leaves the
// fields as they are.
class AffineTransformation2D final
    : public TransformationObject<AffineTransformation2D, Affine2, WKSPoint, IAffineTransformation2D,
                                  IAffineTransformation2D3, IAffineTransformation2D3GEN, IZShift> {
public:
    static constexpr ClassInfo kClass{CLSID_AffineTransformation2D, u"AffineTransformation2D",
                                      u"\"zeph.AFfineTransformation2D\""};

    AffineTransformation2D();
    AffineTransformation2D(const AffineTransformation2D& other);
    ~AffineTransformation2D();

    // S_FALSE is a success code, so callers that test only for failure do not see a missing
    // inverse as an error.
    HRESULT NoInverse() { return S_FALSE; }

    HRESULT PutSpatialReference(ISpatialReference* reference) override;
    HRESULT GetSpatialReference(ISpatialReference** reference) override;
    HRESULT Reset() override;
    HRESULT FitAffineFromWKSPoints(int32_t count, const WKSPoint* from, const WKSPoint* to) override;
    HRESULT FitAffineFromPoints(int32_t count, IPoint** from, IPoint** to) override;
    HRESULT FitAffineFromPoints(SAFEARRAY** from, SAFEARRAY** to) override;
    HRESULT DefineFromEnvelopes(IEnvelope* from, IEnvelope* to) override;
    HRESULT DefineFromEnvelopesEx(IEnvelope* from, IEnvelope* to, IEnvelope* outSource, VARIANT_BOOL keepSourceOrigin,
                                  VARIANT_BOOL uniformScale, VARIANT_BOOL mirrorY) override;
    HRESULT ReflectAcrossLine(ILine* line) override;
    HRESULT GetXScale(double* scale) override { return Give(scale, Forward().XScale()); }
    HRESULT GetYScale(double* scale) override { return Give(scale, Forward().YScale()); }
    // The translation is where (0, 0) ends up, not the sum of the moves made: later scaling and
    // turning change it, too.
    HRESULT GetXTranslation(double* dx) override { return Give(dx, Forward().m20); }
    HRESULT GetYTranslation(double* dy) override { return Give(dy, Forward().m21); }
    HRESULT GetRotation(double* radians) override { return Give(radians, Forward().Rotation()); }
    // Steps act after those already there, so their order matters: Scale(2, 2) and then Move(3, 0)
    // takes (1, 1) to (5, 2), the other way round to (8, 2).
    HRESULT Scale(double sx, double sy) override { return Append(Affine2::Scale(sx, sy)); }
    // Does not move the mapping: Scale and Rotate go on working about (0, 0).
    HRESULT PutOrigin(IPoint* origin) override;
    HRESULT MoveAlongSegment(ISegment* segment) override;
    HRESULT Move(double dx, double dy) override { return Append(Affine2::Move(dx, dy)); }
    HRESULT Rotate(double radians) override { return Append(Affine2::Rotate(radians)); }
    HRESULT PostMultiply(IAffineTransformation2D* other) override;
    HRESULT PreMultiply(IAffineTransformation2D* other) override;
    HRESULT IsReversing(VARIANT_BOOL* reversing) override { return Answer(reversing, Forward().IsReversing()); }
    HRESULT Project(ISpatialReference* target) override;
    HRESULT GetOrigin(IPoint** origin) override;
    HRESULT FitSimilarityFromWKSPoints(int32_t count, const WKSPoint* from, const WKSPoint* to) override;
    HRESULT FitSimilarityFromPoints(int32_t count, IPoint** from, IPoint** to) override;
    HRESULT FitSimilarityFromPoints(SAFEARRAY** from, SAFEARRAY** to) override;
    HRESULT QueryCoefficients(TransformDirection direction, double* coefficients) override;
    HRESULT QueryCoefficients(TransformDirection direction, SAFEARRAY** coefficients) override;
    HRESULT PutCoefficients(TransformDirection direction, const double* coefficients) override;
    HRESULT PutCoefficients(TransformDirection direction, SAFEARRAY** coefficients) override;

    HRESULT PutZShift(double zOrigin, double zShift) override;
    HRESULT GetZShift(double* zOrigin, double* zShift) override;

    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;
    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override;

private:
    // The reference in which the mapping and origin_ are understood. Putting another one converts
    // neither; Project does that.
    ComPtr<ISpatialReference> reference_;
    // The place at which Project measures a pure shift, in coordinates of reference_.
    WKSPoint origin_{0, 0};
    // The height of the origin doubles as the start of the height shift, so PutOrigin, PutZShift
    // and MoveAlongSegment overwrite each other's value. kNoValue means that none is set.
    double zOrigin_ = kNoValue, zShift_ = kNoValue;
};

// Any transformation of the plane as a mapping, when it is an affine one.
std::optional<Affine2> AffineOf(ITransformation* transformation);

// Whether a transformation turns clockwise rings into counter-clockwise ones: those of a geometry with this extent and
// these vertices. A projective one does beyond its horizon, where corners of the extent may lie.
bool ReversesOrientation(ITransformation* transformation, TransformDirection direction, const WKSEnvelope& extent,
                         std::span<const WKSPoint> vertices);

}  // namespace ZEPH
