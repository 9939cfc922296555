#include "transform/Vector3D.h"

#include <cmath>
#include <numbers>

#include "runtime/ClassTable.h"
#include "zeph/Points.h"

namespace ZEPH {

using std::numbers::pi;

const ClassRow kVector3DClass = RowOf<Vector3D>();

static WKSPointZ operator+(const WKSPointZ& a, const WKSPointZ& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
static WKSPointZ operator-(const WKSPointZ& a, const WKSPointZ& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
static WKSPointZ operator*(const WKSPointZ& a, double f) { return {a.x * f, a.y * f, a.z * f}; }
static double Length(const WKSPointZ& v) { return std::sqrt(v.x * v.x + v.y * v.y + v.z * v.z); }
static WKSPointZ Cross(const WKSPointZ& a, const WKSPointZ& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// IVector

HRESULT Vector3D::GetDimension(int32_t* dimension) {
    if (!dimension) return E_POINTER;
    *dimension = 3;
    return S_OK;
}

HRESULT Vector3D::GetIsEmpty(VARIANT_BOOL* isEmpty) {
    if (!isEmpty) return E_POINTER;
    *isEmpty = ToVariantBool(Empty());
    return Empty() ? S_OK : S_FALSE;
}

HRESULT Vector3D::SetEmpty() {
    v_.x = kNaN;
    return S_OK;
}

HRESULT Vector3D::GetComponent(int32_t index, double* component) {
    if (!component) return E_POINTER;
    *component = kNaN;
    if (Empty()) return S_OK;
    switch (index) {
    case 0: *component = v_.x; return S_OK;
    case 1: *component = v_.y; return S_OK;
    case 2: *component = v_.z; return S_OK;
    default: return Report<IVector>(kBadIndexArgument);
    }
}

HRESULT Vector3D::PutComponent(int32_t index, double component) {
    switch (index) {
    case 0: v_.x = component; return S_OK;
    case 1: v_.y = component; return S_OK;
    case 2: v_.z = component; return S_OK;
    default: return Report<IVector>(kBadIndexArgument);
    }
}

HRESULT Vector3D::GetMagnitude(double* magnitude) {
    if (!magnitude) return E_POINTER;
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    *magnitude = Length(v_);
    return S_OK;
}

HRESULT Vector3D::PutMagnitude(double magnitude) {
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    if (magnitude == 0) {
        v_ = {};
        return S_OK;
    }
    const double length = Length(v_);
    if (!(length > 0)) return S_FALSE;
    v_ = v_ * (magnitude / length);
    return S_OK;
}

HRESULT Vector3D::Normalize() { return PutMagnitude(1); }

HRESULT Vector3D::Scale(double factor) {
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    v_ = v_ * factor;
    return S_OK;
}

// Gives `work` the operand's components, from whatever implementation it is.
template <class Work>
HRESULT Vector3D::WithOperand(IVector* operand, Work&& work) {
    VARIANT_BOOL empty;
    if (operand->GetIsEmpty(&empty) == S_OK) return Report<IVector>(kEmptyGeometry);
    const auto vector = Query<IVector3D>(operand);
    if (!vector) return Report<IVector>(kNotAVector3D);
    WKSPointZ components;
    const HRESULT result = vector->QueryComponents(&components.x, &components.y, &components.z);
    return Failed(result) ? result : work(components);
}

HRESULT Vector3D::Add(IVector* other, IVector3D** sum) {
    if (!other || !sum) return E_POINTER;
    *sum = nullptr;
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    return AtBoundary([&] {
        return WithOperand(other, [&](const WKSPointZ& o) {
            *sum = Create<Vector3D>(v_ + o).Detach();
            return S_OK;
        });
    });
}

HRESULT Vector3D::Subtract(IVector* other, IVector3D** difference) {
    if (!other || !difference) return E_POINTER;
    *difference = nullptr;
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    return AtBoundary([&] {
        return WithOperand(other, [&](const WKSPointZ& o) {
            *difference = Create<Vector3D>(v_ - o).Detach();
            return S_OK;
        });
    });
}

template <class Work>
HRESULT Vector3D::Construct(IVector* first, IVector* second, Work&& work) {
    if (!first || !second) return E_POINTER;
    return WithOperand(first, [&](const WKSPointZ& a) {
        return WithOperand(second, [&](const WKSPointZ& b) {
            v_ = work(a, b);
            return S_OK;
        });
    });
}

HRESULT Vector3D::ConstructSum(IVector* first, IVector* second) {
    return Construct(first, second, [](const WKSPointZ& a, const WKSPointZ& b) { return a + b; });
}

HRESULT Vector3D::ConstructDifference(IVector* first, IVector* second) {
    return Construct(first, second, [](const WKSPointZ& a, const WKSPointZ& b) { return a - b; });
}

HRESULT Vector3D::DotProduct(IVector* other, double* product) {
    if (!other || !product) return E_POINTER;
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    return WithOperand(other, [&](const WKSPointZ& o) {
        *product = (v_.y * o.y + v_.x * o.x) + v_.z * o.z;
        return S_OK;
    });
}

// IVector3D

HRESULT Vector3D::GetInclination(double* inclination) {
    if (!inclination) return E_POINTER;
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    if (v_.x == 0 && v_.y == 0) {
        *inclination = v_.z == 0 ? 0 : std::copysign(pi / 2, v_.z);
        return v_.z == 0 ? Report<IVector3D>(kPropertyUndefined) : S_OK;
    }
    *inclination = std::asin(v_.z / Length(v_));
    return S_OK;
}

HRESULT Vector3D::PutInclination(double inclination) {
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    const double length = Length(v_);
    if (length == 0) return S_FALSE;
    double horizontal = std::sqrt(v_.x * v_.x + v_.y * v_.y);
    if (horizontal == 0) v_.y = horizontal = 1;   // a vertical vector leans to the north
    v_.z = std::tan(inclination) * horizontal;
    return PutMagnitude(length);
}

HRESULT Vector3D::GetAzimuth(double* azimuth) {
    if (!azimuth) return E_POINTER;
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    *azimuth = 0;
    if (v_.x == 0 && v_.y == 0) return Report<IVector3D>(kPropertyUndefined);
    const double fromNorth = pi / 2 - std::atan2(v_.y, v_.x);
    *azimuth = fromNorth < 0 ? fromNorth + 2 * pi : fromNorth;
    return S_OK;
}

HRESULT Vector3D::PutAzimuth(double azimuth) {
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    const double horizontal = std::sqrt(v_.x * v_.x + v_.y * v_.y);
    if (horizontal == 0) return S_FALSE;
    v_.x = std::cos(pi / 2 - azimuth) * horizontal;
    v_.y = std::sin(pi / 2 - azimuth) * horizontal;
    return S_OK;
}

HRESULT Vector3D::Move(double dx, double dy, double dz) {
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    v_ = v_ + WKSPointZ{dx, dy, dz};
    return S_OK;
}

HRESULT Vector3D::QueryComponents(double* x, double* y, double* z) {
    if (!x || !y || !z) return E_POINTER;
    *x = v_.x;
    *y = Empty() ? kNaN : v_.y;
    *z = Empty() ? kNaN : v_.z;
    return S_OK;
}

HRESULT Vector3D::PutComponents(double x, double y, double z) {
    v_ = {x, y, z};
    return S_OK;
}

// An empty point or a missing height gives NaN: the vector is then as empty as its source.
static WKSPointZ CoordinatesOf(IPoint* point) {
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    WKSPointZ p{none, none, none};
    point->QueryCoords(&p.x, &p.y);
    point->GetZ(&p.z);
    return p;
}

HRESULT Vector3D::ConstructFromPoints(IPoint* head, IPoint* tail) {
    if (!head || !tail) return E_POINTER;
    v_ = CoordinatesOf(head) - CoordinatesOf(tail);
    return S_OK;
}

HRESULT Vector3D::Rotate(double angle, IVector3D* axis) {
    if (!axis) return E_POINTER;
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    return WithOperand(axis, [&](const WKSPointZ& direction) {
        const double length = Length(direction);
        if (length == 0) return Report<IVector3D>(kDegenerate);
        const WKSPointZ k = direction * (1 / length);
        const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
        v_ = {
            (c + k.x * k.x * t) * v_.x + (k.x * k.y * t - k.z * s) * v_.y + (k.x * k.z * t + k.y * s) * v_.z,
            (k.x * k.y * t + k.z * s) * v_.x + (c + k.y * k.y * t) * v_.y + (k.y * k.z * t - k.x * s) * v_.z,
            (k.x * k.z * t - k.y * s) * v_.x + (k.y * k.z * t + k.x * s) * v_.y + (c + k.z * k.z * t) * v_.z,
        };
        return S_OK;
    });
}

HRESULT Vector3D::PutPolar(double azimuth, double inclination, double magnitude) {
    const double horizontal = magnitude * std::cos(inclination);
    v_ = {horizontal * std::sin(azimuth), horizontal * std::cos(azimuth), magnitude * std::sin(inclination)};
    return S_OK;
}

HRESULT Vector3D::QueryPolar(double* azimuth, double* inclination, double* magnitude) {
    if (!azimuth || !inclination || !magnitude) return E_POINTER;
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    *magnitude = Length(v_);
    GetInclination(inclination);
    return GetAzimuth(azimuth);
}

HRESULT Vector3D::MovePolar(double azimuthChange, double inclinationChange, double magnitudeChange) {
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    double azimuth, inclination, magnitude;
    QueryPolar(&azimuth, &inclination, &magnitude);
    return PutPolar(azimuth + azimuthChange, inclination + inclinationChange, magnitude + magnitudeChange);
}

HRESULT Vector3D::CrossProduct(IVector* other, IVector3D** product) {
    if (!other || !product) return E_POINTER;
    *product = nullptr;
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    return AtBoundary([&] {
        return WithOperand(other, [&](const WKSPointZ& o) {
            *product = Create<Vector3D>(Cross(v_, o)).Detach();
            return S_OK;
        });
    });
}

HRESULT Vector3D::ConstructCrossProduct(IVector* first, IVector* second) { return Construct(first, second, Cross); }

// IClone

HRESULT Vector3D::Clone(IClone** copy) {
    if (!copy) return E_POINTER;
    *copy = nullptr;
    return AtBoundary([&] {
        *copy = Create<Vector3D>(v_).Detach();
        return S_OK;
    });
}

HRESULT Vector3D::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto vector = Query<IVector3D>(source);
    if (!vector) return Report<IVector>(kNotAVector3D);
    WKSPointZ components;
    const HRESULT result = vector->QueryComponents(&components.x, &components.y, &components.z);
    if (Succeeded(result)) v_ = components;
    return result;
}

HRESULT Vector3D::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other || !equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    const auto vector = Query<IVector3D>(other);
    if (!vector) return S_FALSE;
    WKSPointZ o;
    const HRESULT result = vector->QueryComponents(&o.x, &o.y, &o.z);
    if (Failed(result)) return result;
    const bool same = Empty() ? o.x != o.x : v_ == o;
    *equal = ToVariantBool(same);
    return same ? S_OK : S_FALSE;
}

HRESULT Vector3D::IsIdentical(IClone* other, VARIANT_BOOL* identical) {
    if (!other || !identical) return E_POINTER;
    const bool same = other == static_cast<IClone*>(this);
    *identical = ToVariantBool(same);
    return same ? S_OK : S_FALSE;
}

}  // namespace ZEPH
