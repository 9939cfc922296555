// What the library's own datum transformations, single ones and chains, have in common.

#pragma once

#include <algorithm>
#include <span>

#include "platform/com/ArrayView.h"
#include "platform/projection/Transformations.h"
#include "runtime/Answers.h"
#include "zeph/ComPtr.h"
#include "zeph/DatumTransformations.h"

namespace ZEPH {

using GeogTranHandle = std::shared_ptr<const projection::GeogTran>;

// Answered by them only.
struct IDatumShift : Interface<IDatumShift> {
    static constexpr GUID Id = NameUuid("IDatumShift");

    virtual GeogTranHandle Definition() const = 0;     // null for a chain, and for a transformation that is empty
    virtual int32_t FirstDocument() const = 0;         // older documents cannot hold it

    // In place. Heights are in metres above the ellipsoids; there may be none, and those that are NaN stay so. A point
    // outside the transformation's grid becomes NaN.
    virtual HRESULT Shift(TransformDirection direction, std::span<WKSPoint> points, std::span<double> heights) = 0;
};

constexpr TransformDirection Opposite(TransformDirection direction) {
    return direction == TransformDirection::Forward ? TransformDirection::Reverse : TransformDirection::Forward;
}

// A new object, of the class that suits the definition's method; null when there is none.
ComPtr<IGeoTransformation> NewGeoTransformation(GeogTranHandle definition);

// XML names one class for all methods. What was read becomes an object of its method's class; throws FailedCall when there
// is none. Other objects stay as they are.
ComPtr<IUnknown> OfMethodClass(ComPtr<IUnknown> read);

// ITransformation, ITransformationGEN and ITransformationProperties for classes that shift.
template <class Base>
class DatumShiftForms : public Base {
public:
    HRESULT TransformCoordinates(TransformDirection direction, int32_t count, const double* in, double* out) override {
        if (count < 0) return E_INVALIDARG;
        if (count > 0 && (!in || !out)) return E_POINTER;
        const auto points = static_cast<size_t>(count);
        if (in != out) std::copy_n(in, 2 * points, out);
        return this->Shift(direction, {reinterpret_cast<WKSPoint*>(out), points}, {});
    }
    HRESULT TransformToDevicePoints(TransformDirection, int32_t, const double*, int32_t*) override { return E_NOTIMPL; }

    HRESULT TransformCoordinates(TransformDirection direction, SAFEARRAY** in, SAFEARRAY** out) override {
        ArrayView<double> from, to;
        HRESULT result = from.Open(in);
        if (result == S_OK) result = to.Open(out);
        if (result != S_OK) return result;
        if (from.Elements().size() > to.Elements().size()) return E_INVALIDARG;
        return TransformCoordinates(direction, static_cast<int32_t>(from.Elements().size() / 2), from.Elements().data(),
                                    to.Elements().data());
    }
    HRESULT TransformToDevicePoints(TransformDirection, SAFEARRAY**, SAFEARRAY**) override { return E_NOTIMPL; }

    HRESULT GetCoordinateDimension(uint32_t* dimension) override { return Give(dimension, 2u); }
};

}  // namespace ZEPH
