// What the transformation classes share: coordinates in and out in every form, and the control points that a mapping
// was fitted to.

#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <optional>
#include <vector>

#include "runtime/GeometryAccess.h"
#include "math/base/Numbers.h"
#include "runtime/Answers.h"
#include "runtime/Object.h"
#include "math/transforms/ControlPoints.h"
#include "transform/CoordinateArrays.h"

namespace ZEPH {

inline constexpr Failure kNoControlPoint = InvalidArgument(324);
inline constexpr Failure kTooFewControlPoints{GEOMETRY_E_TOO_FEW_CONTROL_POINTS, 232};
inline constexpr Failure kNoPointObject{GEOMETRY_E_NOT_A_POINT, 254};

// The first elements of two of Automation's arrays of objects, as many as the first has; null for what is no point.
// Throws FailedCall for arrays that will not do.
std::array<std::vector<ComPtr<IPoint>>, 2> PointPairsIn(SAFEARRAY** from, SAFEARRAY** to);

// `Errors` is the interface under which the class reports failures, `Vertex` the record of one point. The class says
// what a mapping without an inverse answers: HRESULT NoInverse().
template <class Class, class Mapping, class Vertex, class Errors, class... Interfaces>
class TransformationObject : public Object<Class, Interfaces..., ITransformationProperties, IClone> {
public:
    // ITransformation

    HRESULT TransformCoordinates(TransformDirection direction, int32_t count, const double* in, double* out) override {
        return MapEach(direction, count, in, out, [](double number) { return number; });
    }
    HRESULT TransformToDevicePoints(TransformDirection direction, int32_t count, const double* in,
                                    int32_t* out) override {
        return MapEach(direction, count, in, out, [](double number) { return ToInt32(std::round(number)); });
    }

    // ITransformationGEN: as many whole points as the first array holds

    HRESULT TransformCoordinates(TransformDirection direction, SAFEARRAY** in, SAFEARRAY** out) override {
        return WithArrays<double, double>(in, out, [&](auto from, auto to) {
            return TransformCoordinates(direction, PointsIn(from), from.data(), to.data());
        });
    }
    // Device points come as numbers, or as elements of their own.
    HRESULT TransformToDevicePoints(TransformDirection direction, SAFEARRAY** in, SAFEARRAY** out) override {
        using DevicePoint = std::array<int32_t, kNumbers>;
        const auto work = [&](auto from, auto to) {
            return TransformToDevicePoints(direction, PointsIn(from), from.data(),
                                           reinterpret_cast<int32_t*>(to.data()));
        };
        const bool holdsRecords = out && *out && (*out)->elementSize == sizeof(DevicePoint);
        return holdsRecords ? WithArrays<double, DevicePoint>(in, out, work)
                            : WithArrays<double, int32_t>(in, out, work);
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

    // IClone

    HRESULT Clone(IClone** copy) override {
        if (!copy) return E_POINTER;
        *copy = nullptr;
        return AtBoundary([&] {
            *copy = Create<Class>(static_cast<const Class&>(*this)).Detach();
            return S_OK;
        });
    }
    HRESULT Assign(IClone*) override { return E_NOTIMPL; }
    HRESULT IsEqual(IClone*, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT IsIdentical(IClone*, VARIANT_BOOL*) override { return E_NOTIMPL; }

    const Mapping& Forward() const { return forward_; }

protected:
    static constexpr size_t kNumbers = sizeof(Vertex) / sizeof(double);

    // One that is no number anywhere would empty every geometry that it is put to.
    static bool IsFinite(const Mapping& mapping) {
        const auto numbers = std::bit_cast<std::array<double, sizeof(Mapping) / sizeof(double)>>(mapping);
        return std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); });
    }

    // What is put after the present mapping leaves the errors of the last fit alone.
    HRESULT SetForward(const Mapping& mapping) {
        if (!IsFinite(mapping)) return E_INVALIDARG;
        forward_ = mapping;
        inverse_.reset();
        inverseKnown_ = false;
        return S_OK;
    }
    HRESULT Append(const Mapping& next) { return SetForward(forward_.Then(next)); }
    HRESULT Prepend(const Mapping& before) { return SetForward(before.Then(forward_)); }
    HRESULT BeginAnewWith(const Mapping& mapping) {
        if (!IsFinite(mapping)) return this->template Report<Errors>(kDegenerate);
        static_cast<Class&>(*this).Reset();
        return SetForward(mapping);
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
    // Null for the way back where there is none.
    const Mapping* Going(TransformDirection direction) {
        if (direction == TransformDirection::Forward) return &forward_;
        if (!inverseKnown_) {
            inverse_ = forward_.Inverse();
            inverseKnown_ = true;
        }
        return inverse_ ? &*inverse_ : nullptr;
    }

    // A fit that fails leaves the transformation as it was.
    HRESULT TakeFit(Fit<Mapping>&& fit) {
        using CountErrors = std::conditional_t<kNumbers == 3, ITransformation3D, Errors>;
        if (fit.status == FitStatus::TooFewPoints) return this->template Report<CountErrors>(kTooFewControlPoints);
        if (fit.status == FitStatus::Degenerate) return this->template Report<Errors>(kDegenerate);
        static_cast<Class&>(*this).Reset();
        SetBoth(fit.forward, fit.inverse);
        errors_ = std::move(fit.errors);
        return S_OK;
    }

    // Runs a fit over records, point objects or Automation's arrays of them. `I` tells of missing objects.
    using FitMapping = Fit<Mapping> (*)(std::span<const Vertex> from, std::span<const Vertex> to);

    HRESULT FitRecords(int32_t count, const Vertex* from, const Vertex* to, FitMapping fit) {
        if (!from || !to) return E_POINTER;
        const auto pairs = static_cast<size_t>(std::max(count, 0));
        return AtBoundary([&] { return TakeFit(fit({from, pairs}, {to, pairs})); });
    }
    template <class I>
    HRESULT FitObjects(int32_t count, IPoint** from, IPoint** to, FitMapping fit) {
        if (!from || !to) return E_POINTER;
        const auto pairs = static_cast<size_t>(std::max(count, 0));
        return AtBoundary(
            [&] { return TakeFit(fit(PositionsOf<I>(std::span(from, pairs)), PositionsOf<I>(std::span(to, pairs)))); });
    }
    template <class I>
    HRESULT FitObjects(SAFEARRAY** from, SAFEARRAY** to, FitMapping fit) {
        return AtBoundary([&] {
            const auto [sources, targets] = PointPairsIn(from, to);
            return TakeFit(fit(PositionsOf<I>(sources), PositionsOf<I>(targets)));
        });
    }

private:
    static int32_t PointsIn(std::span<double> numbers) { return static_cast<int32_t>(numbers.size() / kNumbers); }

    template <class I, class Points>
    std::vector<Vertex> PositionsOf(const Points& points) const {
        std::vector<Vertex> positions;
        positions.reserve(points.size());
        for (const auto& point : points) {
            if (!point) throw FailedCall{this->template Report<I>(kNoPointObject)};
            if constexpr (kNumbers == 2) positions.push_back(PositionOf(&*point));
            else positions.push_back(PositionZOf(&*point));
        }
        return positions;
    }

    // Each point is read before its image is written, so that both arrays may be one.
    template <class Number, class Convert>
    HRESULT MapEach(TransformDirection direction, int32_t count, const double* in, Number* out, Convert convert) {
        if (count > 0 && (!in || !out)) return E_POINTER;
        const Mapping* const found = Going(direction);
        if (!found) return static_cast<Class&>(*this).NoInverse();
        const Mapping mapping = *found;  // in registers: for all the compiler knows, `out` could point into it
        for (int32_t i = 0; i < count; ++i, in += kNumbers, out += kNumbers) {
            Vertex vertex;
            std::memcpy(&vertex, in, sizeof vertex);
            const Vertex image = mapping.Map(vertex);
            out[0] = convert(image.x);
            out[1] = convert(image.y);
            if constexpr (kNumbers == 3) out[2] = convert(image.z);
        }
        return S_OK;
    }

    Mapping forward_;
    ControlPointErrors errors_;
    std::optional<Mapping> inverse_ = Mapping{};
    bool inverseKnown_ = true;
};

}  // namespace ZEPH
