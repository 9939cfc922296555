// What the transformation classes share: coordinates in and out in every form, and the control points that a mapping was
// fitted to.

#pragma once

#include <cmath>
#include <cstring>
#include <optional>
#include <vector>

#include "geometry/Point.h"
#include "platform/com/ArrayView.h"
#include "platform/foundation/Numbers.h"
#include "runtime/Answers.h"
#include "runtime/Object.h"
#include "transform/ControlPoints.h"
#include "zeph/Transformations.h"

namespace ZEPH {

inline constexpr Failure kNoControlPoint = InvalidArgument(324);
inline constexpr Failure kTooFewControlPoints{GEOMETRY_E_TOO_FEW_CONTROL_POINTS, 232};
inline constexpr Failure kNoPointObject{GEOMETRY_E_NOT_A_POINT, 254};

// `Errors` is the interface under which the class reports failures, `Vertex` the record of one point. The class says
// what a mapping without an inverse answers: HRESULT NoInverse().
template <class Class, class Mapping, class Vertex, class Errors, class... Interfaces>
class TransformationObject : public Object<Class, Interfaces..., ITransformationProperties, IClone> {
public:
    // ITransformation

    HRESULT TransformCoordinates(TransformDirection direction, int32_t count, const double* in, double* out) override {
        if (!in || !out) return E_POINTER;
        return ForEach(direction, count, in, [&](int32_t i, const Vertex& mapped) {
            std::memcpy(out + i * kNumbers, &mapped, sizeof mapped);
        });
    }

    HRESULT TransformToDevicePoints(TransformDirection direction, int32_t count, const double* in, int32_t* out) override {
        if (!in || !out) return E_POINTER;
        return ForEach(direction, count, in, [&](int32_t i, const Vertex& mapped) {
            double numbers[kNumbers];
            std::memcpy(numbers, &mapped, sizeof mapped);
            for (int k = 0; k < kNumbers; ++k) out[i * kNumbers + k] = ToInt32(std::round(numbers[k]));
        });
    }

    // ITransformationGEN: as many whole points as both arrays hold

    HRESULT TransformCoordinates(TransformDirection direction, SAFEARRAY** in, SAFEARRAY** out) override {
        return WithArrays<double>(in, out, [&](int32_t count, const double* from, double* to) {
            return TransformCoordinates(direction, count, from, to);
        });
    }
    HRESULT TransformToDevicePoints(TransformDirection direction, SAFEARRAY** in, SAFEARRAY** out) override {
        return WithArrays<int32_t>(in, out, [&](int32_t count, const double* from, int32_t* to) {
            return TransformToDevicePoints(direction, count, from, to);
        });
    }

    HRESULT GetCoordinateDimension(uint32_t* dimension) override { return Give(dimension, uint32_t{kNumbers}); }

    // The errors of the last fit

    HRESULT GetRmsErrors(double* inverse, double* forward) override {
        if (!inverse || !forward) return E_POINTER;
        *inverse = errors_.inverseRms;
        *forward = errors_.forwardRms;
        return S_OK;
    }
    HRESULT GetControlPointErrors(int32_t index, double* inverse, double* forward) override {
        if (!inverse || !forward) return E_POINTER;
        const auto i = static_cast<size_t>(index);
        if (index < 0 || i >= errors_.forward.size()) return this->template Report<Errors>(kNoControlPoint);
        *inverse = errors_.inverse[i];
        *forward = errors_.forward[i];
        return S_OK;
    }

    HRESULT Clone(IClone** copy) override {
        if (!copy) return E_POINTER;
        *copy = nullptr;
        return AtBoundary([&] {
            *copy = Create<Class>(static_cast<const Class&>(*this)).Detach();
            return S_OK;
        });
    }
    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override {
        return other ? Answer(identical, other == static_cast<IClone*>(this)) : E_POINTER;
    }

    const Mapping& Forward() const { return forward_; }

protected:
    static constexpr int kNumbers = sizeof(Vertex) / sizeof(double);

    // What is put after the present mapping leaves the errors of the last fit alone.
    void SetForward(const Mapping& mapping) {
        forward_ = mapping;
        inverse_.reset();
        inverseKnown_ = false;
    }
    void SetBoth(const Mapping& forward, const Mapping& inverse) {
        forward_ = forward;
        inverse_ = inverse;
        inverseKnown_ = true;
    }
    void ResetMapping() {
        SetBoth({}, {});
        errors_ = {};
    }
    // Null when there is none.
    const Mapping* Inverse() {
        if (!inverseKnown_) {
            inverse_ = forward_.Inverse();
            inverseKnown_ = true;
        }
        return inverse_ ? &*inverse_ : nullptr;
    }

    // A fit that fails leaves the transformation as it was.
    HRESULT TakeFit(Fit<Mapping>&& fit) {
        if (fit.status == FitStatus::TooFewPoints) return this->template Report<Errors>(kTooFewControlPoints);
        if (fit.status == FitStatus::Degenerate) return this->template Report<Errors>(kDegenerate);
        static_cast<Class&>(*this).Reset();
        SetBoth(fit.forward, fit.inverse);
        errors_ = std::move(fit.errors);
        return S_OK;
    }

    // Runs a fit over arrays, point objects or an array of point objects.
    template <class FitMapping>
    HRESULT FitRecords(int32_t count, const Vertex* from, const Vertex* to, FitMapping fit) {
        if (!from || !to) return E_POINTER;
        const auto points = static_cast<size_t>(std::max(count, 0));
        return AtBoundary([&] { return TakeFit(fit(std::span(from, points), std::span(to, points))); });
    }
    template <class I, class FitMapping>
    HRESULT FitObjects(int32_t count, IPoint** from, IPoint** to, FitMapping fit) {
        if (!from || !to) return E_POINTER;
        return AtBoundary([&] {
            std::vector<Vertex> records[2];
            IPoint** const objects[2] = {from, to};
            for (int side = 0; side < 2; ++side) {
                for (int32_t i = 0; i < count; ++i) {
                    if (!objects[side][i]) return this->template Report<I>(kNoPointObject);
                    records[side].push_back(RecordOf(objects[side][i]));
                }
            }
            return TakeFit(fit(std::span<const Vertex>(records[0]), std::span<const Vertex>(records[1])));
        });
    }
    template <class I, class FitMapping>
    HRESULT FitObjects(SAFEARRAY** from, SAFEARRAY** to, FitMapping fit) {
        if (!from || !to || !*from || !*to) return E_POINTER;
        if (!((*from)->features & kObjects) || !((*to)->features & kObjects) || (*from)->elements > (*to)->elements) {
            return E_INVALIDARG;
        }
        return AtBoundary([&] {
            std::vector<ComPtr<IPoint>> held;      // elements may be any objects that answer IPoint
            std::vector<IPoint*> points[2];
            SAFEARRAY* const arrays[2] = {*from, *to};
            for (int side = 0; side < 2; ++side) {
                for (uint32_t i = 0; i < (*from)->elements; ++i) {
                    held.push_back(Query<IPoint>(static_cast<IUnknown**>(arrays[side]->data)[i]));
                    points[side].push_back(held.back().Get());
                }
            }
            return FitObjects<I>(static_cast<int32_t>((*from)->elements), points[0].data(), points[1].data(), fit);
        });
    }

    Mapping forward_;
    ControlPointErrors errors_;

    // An array that must hold so many numbers at least.
    template <size_t kCount, class Work>
    static HRESULT WithNumbers(SAFEARRAY** array, Work work) {
        ArrayView<double> numbers;
        const HRESULT result = numbers.Open(array);
        if (result != S_OK) return result;
        return numbers.Elements().size() >= kCount ? work(numbers.Elements().data()) : E_INVALIDARG;
    }

private:
    static constexpr uint16_t kObjects = 0x0200;

    static Vertex RecordOf(IPoint* point) {
        if constexpr (kNumbers == 2) return PositionOf(point);
        else return PositionZOf(point);
    }

    // Each point is read before its image is written, so that both arrays may be one.
    template <class Write>
    HRESULT ForEach(TransformDirection direction, int32_t count, const double* in, Write write) {
        const Mapping* mapping = direction == TransformDirection::Forward ? &forward_ : Inverse();
        if (!mapping) return static_cast<Class&>(*this).NoInverse();
        for (int32_t i = 0; i < count; ++i) {
            Vertex vertex;
            std::memcpy(&vertex, in + i * kNumbers, sizeof vertex);
            write(i, mapping->Map(vertex));
        }
        return S_OK;
    }

    template <class Out, class Work>
    HRESULT WithArrays(SAFEARRAY** in, SAFEARRAY** out, Work work) {
        ArrayView<double> from;
        ArrayView<Out> to;
        HRESULT result = from.Open(in);
        if (result == S_OK) result = to.Open(out);
        if (result != S_OK) return result;
        if (from.Elements().size() > to.Elements().size()) return E_INVALIDARG;
        return work(static_cast<int32_t>(from.Elements().size() / kNumbers), from.Elements().data(), to.Elements().data());
    }

    std::optional<Mapping> inverse_ = Mapping{};
    bool inverseKnown_ = true;
};

}  // namespace ZEPH
