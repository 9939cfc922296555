// Axis-aligned rectangles with optional ranges of Z and M.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct IGeometryBag;
struct SAFEARRAY;

// The methods that IEnvelope and IEnvelopeGEN share.
template <class Extended>
struct EnvelopeMeasures : Extended {
    virtual HRESULT GetWidth(double* width) = 0;
    virtual HRESULT PutWidth(double width) = 0;
    virtual HRESULT GetHeight(double* height) = 0;
    virtual HRESULT PutDepth(double depth) = 0;  // along Z
    virtual HRESULT GetDepth(double* depth) = 0;
    virtual HRESULT PutHeight(double height) = 0;
    virtual HRESULT GetLowerLeft(IPoint** corner) = 0;
    virtual HRESULT PutLowerLeft(IPoint* corner) = 0;
    virtual HRESULT GetUpperLeft(IPoint** corner) = 0;
    virtual HRESULT PutUpperLeft(IPoint* corner) = 0;
    virtual HRESULT GetUpperRight(IPoint** corner) = 0;
    virtual HRESULT PutUpperRight(IPoint* corner) = 0;
    virtual HRESULT GetLowerRight(IPoint** corner) = 0;
    virtual HRESULT PutLowerRight(IPoint* corner) = 0;
    virtual HRESULT GetXMin(double* xMin) = 0;
    virtual HRESULT PutXMin(double xMin) = 0;  // X and Y ends are not sorted
    virtual HRESULT GetYMin(double* yMin) = 0;
    virtual HRESULT PutYMin(double yMin) = 0;
    virtual HRESULT GetXMax(double* xMax) = 0;
    virtual HRESULT PutXMax(double xMax) = 0;
    virtual HRESULT GetYMax(double* yMax) = 0;
    virtual HRESULT PutYMax(double yMax) = 0;
    virtual HRESULT GetMMin(double* mMin) = 0;
    virtual HRESULT PutMMin(double mMin) = 0;  // Z and M: an end put beyond the other takes it along
    virtual HRESULT GetMMax(double* mMax) = 0;
    virtual HRESULT PutMMax(double mMax) = 0;
    virtual HRESULT GetZMin(double* zMin) = 0;
    virtual HRESULT PutZMin(double zMin) = 0;
    virtual HRESULT GetZMax(double* zMax) = 0;
    virtual HRESULT PutZMax(double zMax) = 0;
    virtual HRESULT Union(IEnvelope* other) = 0;
    virtual HRESULT Intersect(IEnvelope* other) = 0;
    virtual HRESULT Offset(double dx, double dy) = 0;
    virtual HRESULT OffsetZ(double dz) = 0;
    virtual HRESULT OffsetM(double dm) = 0;
    // By a distance on every side, or as a ratio about the centre.
    virtual HRESULT Expand(double dx, double dy, VARIANT_BOOL asRatio) = 0;
    virtual HRESULT ExpandZ(double dz, VARIANT_BOOL asRatio) = 0;
    virtual HRESULT ExpandM(double dm, VARIANT_BOOL asRatio) = 0;
};

template <class Extended>
struct EnvelopeCoords : Extended {
    virtual HRESULT QueryWKSCoords(WKSEnvelope* coords) = 0;
    virtual HRESULT PutWKSCoords(const WKSEnvelope* coords) = 0;
    virtual HRESULT PutCoords(double xMin, double yMin, double xMax, double yMax) = 0;  // sorts the ends
    virtual HRESULT QueryCoords(double* xMin, double* yMin, double* xMax, double* yMax) = 0;
    virtual HRESULT CenterAt(IPoint* center) = 0;
    virtual HRESULT QueryAttributeBlock(const EnvelopeAttributeBlock** block) = 0;  // null, or the envelope's own
    virtual HRESULT PutAttributeBlock(const EnvelopeAttributeBlock* block) = 0;
};

template <class Extended>
struct EnvelopeFromPoints : Extended {
    virtual HRESULT DefineFromWKSPoints(int32_t count, const WKSPoint* points) = 0;
    virtual HRESULT DefineFromPoints(int32_t count, IPoint* const* points) = 0;  // leaves their heights and Ms out
};

template <class Extended>
struct EnvelopeFromPointArrays : Extended {
    virtual HRESULT DefineFromWKSPointArray(SAFEARRAY** points) = 0;
    virtual HRESULT DefineFromPointArray(SAFEARRAY** points) = 0;
};

struct IEnvelope : EnvelopeCoords<EnvelopeFromPoints<EnvelopeMeasures<Interface<IEnvelope, IGeometry>>>> {
    static constexpr GUID Id = Uuid("CC929AA9-33E1-5AA0-9B9B-B394D5EC3989");
};

struct IEnvelope2 : Interface<IEnvelope2, IEnvelope> {
    static constexpr GUID Id = Uuid("951178D3-E218-567A-8355-59C2B798761B");

    virtual HRESULT PutZRange(double zMin, double zMax) = 0;  // in any order
    virtual HRESULT QueryZRange(double* zMin, double* zMax) = 0;
    virtual HRESULT PutMRange(double mMin, double mMax) = 0;
    virtual HRESULT QueryMRange(double* mMin, double* mMax) = 0;
};

struct IEnvelope3 : Interface<IEnvelope3, IEnvelope2> {
    static constexpr GUID Id = Uuid("58BCD63B-2669-5639-90EE-87CA26AF61CE");

    // The envelopes that cover the projected rectangle: more than one where a seam cuts it (never on cylinders). While
    // there are more than `maxCount`, or uniting two wastes at most `maxWaste` times the target's area, they are
    // united.
    virtual HRESULT ProjectToEnvelopeBag(double maxWaste, int32_t maxCount, ISpatialReference* target,
                                         TransformDirection direction, IUnknown* transformation,
                                         IGeometryBag** envelopes) = 0;
};

struct IEnvelope4 : Interface<IEnvelope4> {
    static constexpr GUID Id = Uuid("D00FB569-6F62-58E3-A755-219022C21545");

    virtual HRESULT QueryWKSEnvelopeZ(WKSEnvelopeZ* envelope) = 0;
    virtual HRESULT PutWKSEnvelopeZ(const WKSEnvelopeZ* envelope) = 0;  // without Z, the M range is dropped too
};

// The envelope as a box. Both must be aware of Z.
struct IEnvelope3D : Interface<IEnvelope3D> {
    static constexpr GUID Id = Uuid("0E92DFC2-9072-5A28-9857-2A37B30F6C04");

    virtual HRESULT Intersect3D(IEnvelope* other) = 0;
    virtual HRESULT Union3D(IEnvelope* other) = 0;
};

// The envelope for callers that hold arrays as SAFEARRAYs.
struct IEnvelopeGEN : EnvelopeCoords<EnvelopeMeasures<EnvelopeFromPointArrays<Interface<IEnvelopeGEN>>>> {
    static constexpr GUID Id = Uuid("0EC83896-29DD-5BA7-94BA-A8B163A05979");
};

}  // namespace ZEPH
