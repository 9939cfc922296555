// Transformations of coordinates in the plane and in space: affine and projective ones. Datum transformations extend
// the same first interface.
//
// Matrices multiply row vectors, so what is composed last is applied last. Interfaces that end in GEN take Automation's
// arrays: numbers, points, or objects that answer IPoint.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IDoubleArray;
struct ILine;
struct ISegment;
struct IVector3D;
struct SAFEARRAY;

struct ITransformation : Interface<ITransformation> {
    static constexpr GUID Id = Uuid("6F2CF924-7E00-11D0-82F4-0000F8034032");

    virtual HRESULT Unused3() { return E_NOTIMPL; }  // unused slots keep the others where callers expect them
    virtual HRESULT Unused4() { return E_NOTIMPL; }
    virtual HRESULT Unused5() { return E_NOTIMPL; }
    virtual HRESULT Unused6() { return E_NOTIMPL; }
    // `count` points of as many numbers as the transformation has dimensions. Both arrays may be one.
    virtual HRESULT TransformCoordinates(TransformDirection direction, int32_t count, const double* in,
                                         double* out) = 0;
    virtual HRESULT TransformToDevicePoints(TransformDirection direction, int32_t count, const double* in,
                                            int32_t* out) = 0;
    virtual HRESULT Unused9() { return E_NOTIMPL; }
    virtual HRESULT Unused10() { return E_NOTIMPL; }
};

struct ITransformationGEN : Interface<ITransformationGEN> {
    static constexpr GUID Id = Uuid("5F015FE6-38CF-451D-81CD-7E784B71ADD7");

    virtual HRESULT Unused3() { return E_NOTIMPL; }
    virtual HRESULT Unused4() { return E_NOTIMPL; }
    virtual HRESULT Unused5() { return E_NOTIMPL; }
    virtual HRESULT Unused6() { return E_NOTIMPL; }
    virtual HRESULT TransformCoordinates(TransformDirection direction, SAFEARRAY** in, SAFEARRAY** out) = 0;
    virtual HRESULT TransformToDevicePoints(TransformDirection direction, SAFEARRAY** in, SAFEARRAY** out) = 0;
    virtual HRESULT Unused9() { return E_NOTIMPL; }
    virtual HRESULT Unused10() { return E_NOTIMPL; }
};

struct ITransformationProperties : Interface<ITransformationProperties> {
    static constexpr GUID Id = Uuid("CFB034E4-A33E-408B-842D-CF77B170BD99");

    virtual HRESULT GetCoordinateDimension(uint32_t* dimension) = 0;  // numbers per point: 2 or 3
};

struct IAffineTransformation2D : Interface<IAffineTransformation2D, ITransformation> {
    static constexpr GUID Id = Uuid("D12F81B4-D263-11D2-9F29-00C04F6BDD7F");

    virtual HRESULT PutSpatialReference(ISpatialReference* reference) = 0;  // the matrix stays as it is
    virtual HRESULT GetSpatialReference(ISpatialReference** reference) = 0;
    virtual HRESULT Reset() = 0;  // to the identity
    // The six coefficients that fit the control points best (least squares).
    virtual HRESULT FitAffineFromWKSPoints(int32_t count, const WKSPoint* from, const WKSPoint* to) = 0;
    virtual HRESULT FitAffineFromPoints(int32_t count, IPoint** from, IPoint** to) = 0;
    virtual HRESULT DefineFromEnvelopes(IEnvelope* from, IEnvelope* to) = 0;
    // `outSource` may be null; it receives the part of the source that fills the target. Mirrored in Y, the source
    // lands higher than the target, by its yMin.
    virtual HRESULT DefineFromEnvelopesEx(IEnvelope* from, IEnvelope* to, IEnvelope* outSource,
                                          VARIANT_BOOL keepSourceOrigin, VARIANT_BOOL uniformScale,
                                          VARIANT_BOOL mirrorY) = 0;
    virtual HRESULT ReflectAcrossLine(ILine* line) = 0;  // forgets what was composed before
    // How far the control points of the last fit are missed, backward and forward.
    virtual HRESULT GetRmsErrors(double* inverse, double* forward) = 0;
    virtual HRESULT GetControlPointErrors(int32_t index, double* inverse, double* forward) = 0;
    virtual HRESULT GetXScale(double* scale) = 0;
    virtual HRESULT GetYScale(double* scale) = 0;
    virtual HRESULT GetXTranslation(double* dx) = 0;
    virtual HRESULT GetYTranslation(double* dy) = 0;
    virtual HRESULT GetRotation(double* radians) = 0;
    virtual HRESULT Scale(double sx, double sy) = 0;
    virtual HRESULT PutOrigin(IPoint* origin) = 0;  // for Project: Scale and Rotate go about (0, 0)
    virtual HRESULT MoveAlongSegment(ISegment* segment) = 0;
    virtual HRESULT Move(double dx, double dy) = 0;
    virtual HRESULT Rotate(double radians) = 0;                        // counter-clockwise about (0, 0)
    virtual HRESULT PostMultiply(IAffineTransformation2D* other) = 0;  // this one first, then the other
    virtual HRESULT PreMultiply(IAffineTransformation2D* other) = 0;   // the other first
    virtual HRESULT IsReversing(VARIANT_BOOL* reversing) = 0;          // turns clockwise into counter-clockwise
    // Keeps turn, scale and the fixed point. A mere shift becomes what it is at the origin (see PutOrigin).
    virtual HRESULT Project(ISpatialReference* target) = 0;
};

struct IAffineTransformation2D2 : Interface<IAffineTransformation2D2, IAffineTransformation2D> {
    static constexpr GUID Id = Uuid("EB2446F3-5103-575E-93F7-31808580948B");

    virtual HRESULT GetOrigin(IPoint** origin) = 0;
};

struct IAffineTransformation2D3 : Interface<IAffineTransformation2D3, IAffineTransformation2D2> {
    static constexpr GUID Id = Uuid("A661C158-2F1E-565D-A1EA-0BB146724347");

    // Rotation, one scale and translation only; nothing is mirrored.
    virtual HRESULT FitSimilarityFromWKSPoints(int32_t count, const WKSPoint* from, const WKSPoint* to) = 0;
    virtual HRESULT FitSimilarityFromPoints(int32_t count, IPoint** from, IPoint** to) = 0;
    // Six, a to f: x' = a x + b y + c, y' = d x + e y + f.
    virtual HRESULT QueryCoefficients(TransformDirection direction, double* coefficients) = 0;
    virtual HRESULT PutCoefficients(TransformDirection direction, const double* coefficients) = 0;
};

struct IAffineTransformation2D3GEN : Interface<IAffineTransformation2D3GEN, ITransformationGEN> {
    static constexpr GUID Id = Uuid("C3A7CD60-E8E4-5254-AD96-63632ADF9245");

    virtual HRESULT PutSpatialReference(ISpatialReference* reference) = 0;
    virtual HRESULT GetSpatialReference(ISpatialReference** reference) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT FitAffineFromPoints(SAFEARRAY** from, SAFEARRAY** to) = 0;
    virtual HRESULT DefineFromEnvelopes(IEnvelope* from, IEnvelope* to) = 0;
    virtual HRESULT DefineFromEnvelopesEx(IEnvelope* from, IEnvelope* to, IEnvelope* outSource,
                                          VARIANT_BOOL keepSourceOrigin, VARIANT_BOOL uniformScale,
                                          VARIANT_BOOL mirrorY) = 0;
    virtual HRESULT ReflectAcrossLine(ILine* line) = 0;  // forgets what was composed before
    virtual HRESULT GetRmsErrors(double* inverse, double* forward) = 0;
    virtual HRESULT GetControlPointErrors(int32_t index, double* inverse, double* forward) = 0;
    virtual HRESULT GetXScale(double* scale) = 0;
    virtual HRESULT GetYScale(double* scale) = 0;
    virtual HRESULT GetXTranslation(double* dx) = 0;
    virtual HRESULT GetYTranslation(double* dy) = 0;
    virtual HRESULT GetRotation(double* radians) = 0;
    virtual HRESULT Scale(double sx, double sy) = 0;
    virtual HRESULT PutOrigin(IPoint* origin) = 0;  // for Project: Scale and Rotate go about (0, 0)
    virtual HRESULT MoveAlongSegment(ISegment* segment) = 0;
    virtual HRESULT Move(double dx, double dy) = 0;
    virtual HRESULT Rotate(double radians) = 0;
    virtual HRESULT PostMultiply(IAffineTransformation2D* other) = 0;
    virtual HRESULT PreMultiply(IAffineTransformation2D* other) = 0;
    virtual HRESULT IsReversing(VARIANT_BOOL* reversing) = 0;
    virtual HRESULT Project(ISpatialReference* target) = 0;
    virtual HRESULT GetOrigin(IPoint** origin) = 0;
    virtual HRESULT FitSimilarityFromPoints(SAFEARRAY** from, SAFEARRAY** to) = 0;
    virtual HRESULT QueryCoefficients(TransformDirection direction, SAFEARRAY** coefficients) = 0;
    virtual HRESULT PutCoefficients(TransformDirection direction, SAFEARRAY** coefficients) = 0;
};

// By how much a transformation of the plane lifts the heights of what it moves.
struct IZShift : Interface<IZShift> {
    static constexpr GUID Id = Uuid("7640BC49-C06B-54B9-8B7A-B99CC731A4E7");

    virtual HRESULT PutZShift(double zOrigin, double zShift) = 0;
    virtual HRESULT GetZShift(double* zOrigin, double* zShift) = 0;
};

struct ITransformation3D : Interface<ITransformation3D> {
    static constexpr GUID Id = Uuid("F45376F8-B874-5452-9E0B-F03F45419544");

    virtual HRESULT Reset() = 0;
    virtual HRESULT MoveVector(IVector3D* vector) = 0;
    virtual HRESULT Scale3D(double sx, double sy, double sz) = 0;
    virtual HRESULT RotateAroundAxis(double radians, IVector3D* axis) = 0;  // through the origin, right-handed
    virtual HRESULT PostMultiply(ITransformation3D* other) = 0;             // this one first, then the other
    virtual HRESULT PreMultiply(ITransformation3D* other) = 0;              // the other first
    virtual HRESULT TransformPoints(int32_t count, const WKSPointZ* in, WKSPointZ* out) = 0;
};

struct ITransformation3DGEN : Interface<ITransformation3DGEN> {
    static constexpr GUID Id = Uuid("DA6E1366-5DA4-546B-A1B0-A444862F8F08");

    virtual HRESULT Reset() = 0;
    virtual HRESULT MoveVector(IVector3D* vector) = 0;
    virtual HRESULT Scale3D(double sx, double sy, double sz) = 0;
    virtual HRESULT RotateAroundAxis(double radians, IVector3D* axis) = 0;
    virtual HRESULT PostMultiply(ITransformation3D* other) = 0;
    virtual HRESULT PreMultiply(ITransformation3D* other) = 0;
    virtual HRESULT TransformPoints(SAFEARRAY** in, SAFEARRAY** out) = 0;
};

struct IAffineTransformation3D : Interface<IAffineTransformation3D, ITransformation> {
    static constexpr GUID Id = Uuid("03A76B23-414F-5334-8006-1093819A6356");

    // The matrix that fits the control points best (least squares).
    virtual HRESULT FitFromWKSPointZs(int32_t count, const WKSPointZ* from, const WKSPointZ* to) = 0;
    virtual HRESULT FitFromPoints(int32_t count, IPoint** from, IPoint** to) = 0;
    virtual HRESULT GetRmsErrors(double* inverse, double* forward) = 0;
    virtual HRESULT GetControlPointErrors(int32_t index, double* inverse, double* forward) = 0;
};

struct IAffineTransformation3DGEN : Interface<IAffineTransformation3DGEN, ITransformationGEN> {
    static constexpr GUID Id = Uuid("C1553B8D-2FA9-5E3E-AEC3-A2E038AE4D37");

    virtual HRESULT FitFromWKSPointZs(SAFEARRAY** from, SAFEARRAY** to) = 0;
    virtual HRESULT GetRmsErrors(double* inverse, double* forward) = 0;
    virtual HRESULT GetControlPointErrors(int32_t index, double* inverse, double* forward) = 0;
};

struct ITransformation3DImpl : Interface<ITransformation3DImpl> {
    static constexpr GUID Id = Uuid("5DEE090C-F730-560D-84CF-B6177C36F869");

    virtual HRESULT PutMatrixElements(IDoubleArray* elements) = 0;  // sixteen, row by row
};

// x' = (a x + b y + c) / w, y' = (d x + e y + f) / w with w = g x + h y + 1. Points where w is 0 become empty.
struct IProjectiveTransformation2D : Interface<IProjectiveTransformation2D, ITransformation> {
    static constexpr GUID Id = Uuid("C6FD2D84-AC6F-5094-B2F6-AEE63A1CB825");

    virtual HRESULT PutSpatialReference(ISpatialReference* reference) = 0;
    virtual HRESULT GetSpatialReference(ISpatialReference** reference) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT FitFromWKSPoints(int32_t count, const WKSPoint* from, const WKSPoint* to) = 0;  // four or more
    virtual HRESULT FitFromPoints(int32_t count, IPoint** from, IPoint** to) = 0;
    virtual HRESULT GetRmsErrors(double* inverse, double* forward) = 0;
    virtual HRESULT GetControlPointErrors(int32_t index, double* inverse, double* forward) = 0;
    virtual HRESULT Unused18() { return E_NOTIMPL; }
    virtual HRESULT QueryCoefficients(TransformDirection direction, double* coefficients) = 0;  // eight, a to h
    virtual HRESULT PutCoefficients(TransformDirection direction, const double* coefficients) = 0;
};

struct IProjectiveTransformation2DGEN : Interface<IProjectiveTransformation2DGEN, ITransformationGEN> {
    static constexpr GUID Id = Uuid("07E16E81-5C4C-5A0D-9F80-6C7E26F49D8B");

    virtual HRESULT PutSpatialReference(ISpatialReference* reference) = 0;
    virtual HRESULT GetSpatialReference(ISpatialReference** reference) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT FitFromPoints(SAFEARRAY** from, SAFEARRAY** to) = 0;
    virtual HRESULT GetRmsErrors(double* inverse, double* forward) = 0;
    virtual HRESULT GetControlPointErrors(int32_t index, double* inverse, double* forward) = 0;
    virtual HRESULT Unused17() { return E_NOTIMPL; }
    virtual HRESULT QueryCoefficients(TransformDirection direction, SAFEARRAY** coefficients) = 0;
    virtual HRESULT PutCoefficients(TransformDirection direction, SAFEARRAY** coefficients) = 0;
};

}  // namespace ZEPH
