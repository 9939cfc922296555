// What the library's own datum transformations, single ones and chains, have in common.

#pragma once

#include <span>

#include "projection/datum/Transformations.h"
#include "transform/CoordinateArrays.h"
#include "zeph/ComPtr.h"
#include "zeph/DatumTransformations.h"

namespace ZEPH {

using GeogCSHandle = std::shared_ptr<const projection::GeogCS>;
using GeogTranHandle = std::shared_ptr<const projection::GeogTran>;

// Callers may say "reverse" with any number but 0.
constexpr bool IsForward(TransformDirection direction) { return direction == TransformDirection::Forward; }
constexpr TransformDirection DirectionOf(bool isForward) {
    return isForward ? TransformDirection::Forward : TransformDirection::Reverse;
}
constexpr TransformDirection Opposite(TransformDirection direction) { return DirectionOf(!IsForward(direction)); }

// The systems between which a transformation runs. Both are null for one that leads nowhere.
struct DatumEnds {
    GeogCSHandle from, to;

    bool operator==(const DatumEnds&) const = default;  // equal definitions are shared, so most are the same object
    DatumEnds Going(TransformDirection direction) const { return IsForward(direction) ? *this : DatumEnds{to, from}; }
    double PrimeMeridianShift() const { return from->primeMeridian->longitude - to->primeMeridian->longitude; }
};

// The geographic systems that two references are or stand on, and those of any implementation of a transformation.
// Both throw FailedCall.
DatumEnds SystemsBelow(ISpatialReference* from, ISpatialReference* to);
DatumEnds DatumEndsOf(IGeoTransformation& transformation);

// Answered by the library's own transformations only.
struct IDatumShift : Interface<IDatumShift> {
    static constexpr GUID Id = Uuid("D149DC67-1B17-581C-B76C-38F1CAD25937");

    virtual GeogTranHandle Definition() const = 0;  // null for a chain, and for a transformation that is empty
    virtual DatumEnds Ends() const = 0;
    virtual int32_t FirstDocument() const = 0;  // older documents cannot hold it
    virtual ComPtr<IGeoTransformation> Twin() const = 0;

    // In place. Heights are in metres above the spheroids; there may be none, and those that are NaN stay so. A point
    // outside the transformation's grid becomes NaN. A failure has moved nothing.
    // `sparesPoles`: a point within a tenth of a degree of a pole is shifted as one at that distance, so that rings round
    // the pole and along the edge of the world keep their shape. Grids are asked at the point itself.
    virtual HRESULT Shift(TransformDirection direction, std::span<WKSPoint> points, std::span<double> heights,
                          bool sparesPoles) = 0;
};

// Whether the object is one of the library's own datum transformations, and no chain.
inline bool IsSingle(IUnknown* object) {
    return Query<IDatumShift>(object) && !Query<ICompositeGeoTransformation>(object);
}

// Whether two transformations of any origin are equal. IClone's own answer leaves words where their classes differ, which
// would seem to belong to the caller's next failure.
bool AreEqual(IUnknown* transformation, IUnknown* other);

// One step, as IDatumShift::Shift takes it.
void ShiftBy(const projection::GeogTran& definition, TransformDirection direction, std::span<WKSPoint> points,
             std::span<double> heights, bool sparesPoles);

// By any transformation of the plane, which can spare poles if it is one of the library's own.
HRESULT ShiftPositions(ITransformation& transformation, TransformDirection direction, std::span<WKSPoint> points,
                       bool sparesPoles);

// A new object, of the class that suits the definition's method; null when there is none.
ComPtr<IGeoTransformation> NewGeoTransformation(GeogTranHandle definition);

// XML names one class for all methods. What was read becomes an object of its method's class; throws FailedCall when
// there is none. Other objects stay as they are.
ComPtr<IUnknown> OfMethodClass(ComPtr<IUnknown> read);

// ITransformation::TransformCoordinates
HRESULT ShiftCoordinates(IDatumShift& shift, TransformDirection direction, int32_t count, const double* in,
                         double* out);

// ITransformation and ITransformationGEN for classes that shift.
template <class Base>
class DatumShiftLayer : public Base {
public:
    HRESULT TransformCoordinates(TransformDirection direction, int32_t count, const double* in, double* out) override {
        return ShiftCoordinates(*this, direction, count, in, out);
    }
    HRESULT TransformToDevicePoints(TransformDirection, int32_t, const double*, int32_t*) override { return E_NOTIMPL; }

    HRESULT TransformCoordinates(TransformDirection direction, SAFEARRAY** in, SAFEARRAY** out) override {
        return WithArrays<double, double>(in, out, [&](std::span<double> from, std::span<double> to) {
            return ShiftCoordinates(*this, direction, static_cast<int32_t>(from.size() / 2), from.data(), to.data());
        });
    }
    HRESULT TransformToDevicePoints(TransformDirection, SAFEARRAY**, SAFEARRAY**) override { return E_NOTIMPL; }
};

}  // namespace ZEPH
