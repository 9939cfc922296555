/*
 * Implements a vector that holds three components and counts as empty when x has no value. Calls
 * that compute with the vector first refuse an empty one, then refuse numbers that are not finite,
 * and write the components last, so a failed call leaves them as they were. Other vectors are read
 * through their interfaces by Operand or ComponentsOf, which throw; AtBoundary turns this into the
 * HRESULT for the caller. Sums, differences and cross products share two templates, one that
 * creates a new vector and one that overwrites this one. Angles are in radians, azimuths clockwise
 * from north, the y axis.
 */
#include "transform/Vector3D.h"

#include <cmath>
#include <numbers>

#include "math/base/Points.h"
#include "runtime/Answers.h"
#include "runtime/ClassTable.h"
#include "runtime/GeometryAccess.h"
#include "zeph/Points.h"

namespace ZEPH {

using std::numbers::pi;

const ClassRow kVector3DClass = RowOf<Vector3D>();

Vector3D::Vector3D() = default;
Vector3D::Vector3D(const WKSPointZ& components) : v_(components) {}
Vector3D::~Vector3D() = default;

// By anything else, a vector would become empty without a word.
template <class... Numbers>
static bool AreFinite(Numbers... numbers) {
    // Infinity is refused along with NaN, because a later 0 * infinity would be NaN and, in x,
    // mean empty.
    return (std::isfinite(numbers) && ...);
}

// These three have one signature, so GiveNew and Construct can take any of them as the operation.
static WKSPointZ Sum(const WKSPointZ& a, const WKSPointZ& b) { return a + b; }
static WKSPointZ Difference(const WKSPointZ& a, const WKSPointZ& b) { return a - b; }
static WKSPointZ Product(const WKSPointZ& a, const WKSPointZ& b) { return Cross(a, b); }

// IVector

HRESULT Vector3D::GetDimension(int32_t* dimension) { return Give(dimension, 3); }
HRESULT Vector3D::GetIsEmpty(VARIANT_BOOL* isEmpty) { return Answer(isEmpty, Empty()); }

HRESULT Vector3D::SetEmpty() {
    // The old y and z stay stored. After SetEmpty on (1, 2, 3), putting 4 into x gives (4, 2, 3).
    v_.x = kNoValue;
    return S_OK;
}

static constexpr double WKSPointZ::*kComponents[] = {&WKSPointZ::x, &WKSPointZ::y, &WKSPointZ::z};

HRESULT Vector3D::GetComponent(int32_t index, double* component) {
    if (!component) return E_POINTER;
    *component = kNoValue;
    // Emptiness is asked before the index: an empty vector answers any index with S_OK and no
    // value.
    if (Empty()) return S_OK;
    if (index < 0 || index > 2) return Report<IVector>(kBadIndexArgument);
    return Give(component, v_.*kComponents[index]);
}

HRESULT Vector3D::PutComponent(int32_t index, double component) {
    if (index < 0 || index > 2) return Report<IVector>(kBadIndexArgument);
    // The value is not checked, and an empty vector is accepted: NaN in x empties the vector, a
    // number in x fills it again.
    v_.*kComponents[index] = component;
    return S_OK;
}

HRESULT Vector3D::GetMagnitude(double* magnitude) {
    if (!magnitude) return E_POINTER;
    return Empty() ? Report<IVector>(kEmptyGeometry) : Give(magnitude, Length(v_));
}

HRESULT Vector3D::PutMagnitude(double magnitude) {
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    if (!AreFinite(magnitude)) return E_INVALIDARG;
    // Zero is taken apart first, so that a zero vector can be given length 0 with S_OK. The result
    // is the zero vector, which is not an empty one.
    if (magnitude == 0) {
        v_ = {};
        return S_OK;
    }
    const double length = Length(v_);
    // A zero vector has no direction to stretch and stays as it is. Written with a negation, the
    // test also catches a NaN length, which a missing y or z gives. A negative magnitude passes
    // and reverses the vector: (3, 4, 0) with -10 becomes (-6, -8, 0).
    if (!(length > 0)) return S_FALSE;
    // Dividing last keeps what can be exact: (3, 4, 0) comes to (0.6, 0.8, 0).
    for (const auto component : kComponents) v_.*component = v_.*component * magnitude / length;
    return S_OK;
}

HRESULT Vector3D::Normalize() { return PutMagnitude(1); }

HRESULT Vector3D::Scale(double factor) {
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    if (!AreFinite(factor)) return E_INVALIDARG;
    v_ = factor * v_;
    return S_OK;
}

// From whatever implementation of a vector it is.
WKSPointZ Vector3D::ComponentsOf(IUnknown* vector) const {
    const auto inSpace = Query<IVector3D>(vector);
    // Thrown because the return value is taken by the components. Whoever calls this or Operand
    // must therefore do so inside AtBoundary.
    if (!inSpace) throw FailedCall{Report<IVector>(kNotAVector3D)};
    WKSPointZ components;
    Check(inSpace->QueryComponents(&components.x, &components.y, &components.z));
    return components;
}

WKSPointZ Vector3D::Operand(IVector* operand) const {
    VARIANT_BOOL isEmpty;
    // GetIsEmpty says yes by S_OK and no by S_FALSE, so the return value is enough and isEmpty is
    // not read.
    if (operand->GetIsEmpty(&isEmpty) == S_OK) throw FailedCall{Report<IVector>(kEmptyGeometry)};
    return ComponentsOf(operand);
}

// Leaves this vector alone. The result is set to null before anything can fail, and Detach hands
// the new object's reference to the caller.
template <class Operation>
HRESULT Vector3D::GiveNew(IVector* other, IVector3D** result, Operation operation) const {
    if (!result) return E_POINTER;
    *result = nullptr;
    if (!other) return E_POINTER;
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    return AtBoundary([&] { return Give(result, Create<Vector3D>(operation(v_, Operand(other))).Detach()); });
}

HRESULT Vector3D::Add(IVector* other, IVector3D** sum) { return GiveNew(other, sum, Sum); }
HRESULT Vector3D::Subtract(IVector* other, IVector3D** difference) { return GiveNew(other, difference, Difference); }

template <class Operation>
HRESULT Vector3D::Construct(IVector* first, IVector* second, Operation operation) {
    if (!first || !second) return E_POINTER;
    return AtBoundary([&] {
        // Both operands are read before v_ is written, because this vector may be one of them. It
        // also keeps v_ intact if the second operand turns out to be empty.
        const WKSPointZ a = Operand(first), b = Operand(second);
        v_ = operation(a, b);
        return S_OK;
    });
}

HRESULT Vector3D::ConstructSum(IVector* first, IVector* second) { return Construct(first, second, Sum); }
HRESULT Vector3D::ConstructDifference(IVector* first, IVector* second) { return Construct(first, second, Difference); }

HRESULT Vector3D::DotProduct(IVector* other, double* product) {
    if (!other || !product) return E_POINTER;
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    return AtBoundary([&] { return Give(product, Dot(v_, Operand(other))); });
}

// IVector3D

HRESULT Vector3D::GetInclination(double* inclination) {
    if (!inclination) return E_POINTER;
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    *inclination = 0;
    // A zero vector points nowhere: the caller gets 0 and a success code that says undefined. A
    // vertical vector is fine here and gives plus or minus pi / 2.
    if (v_ == WKSPointZ{0, 0, 0}) return Report<IVector3D>(kPropertyUndefined);
    // By the sine, a steep vector would lose half of its digits.
    return Give(inclination, std::atan2(v_.z, std::hypot(v_.x, v_.y)));
}

HRESULT Vector3D::PutInclination(double inclination) {
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    if (!AreFinite(inclination)) return E_INVALIDARG;
    // The length is taken before z changes and restored at the end. For (0, 0, 5) and pi / 4, y
    // and z both become 1, and PutMagnitude stretches the length from 1.41 back to 5.
    const double length = Length(v_);
    if (length == 0) return S_FALSE;
    double horizontal = std::sqrt(v_.x * v_.x + v_.y * v_.y);
    if (horizontal == 0) v_.y = horizontal = 1;  // a vertical vector leans to the north
    v_.z = std::tan(inclination) * horizontal;
    return PutMagnitude(length);
}

HRESULT Vector3D::GetAzimuth(double* azimuth) {
    if (!azimuth) return E_POINTER;
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    *azimuth = 0;
    if (v_.x == 0 && v_.y == 0) return Report<IVector3D>(kPropertyUndefined);
    // atan2 counts counterclockwise from east. For (-1, 0, 0) it gives pi, so fromNorth is -pi /
    // 2, and a full turn more makes it 3 * pi / 2. The answer stays from 0 up to, but not
    // including, 2 * pi.
    const double fromNorth = pi / 2 - std::atan2(v_.y, v_.x);
    const double positive = fromNorth < 0 ? fromNorth + 2 * pi : fromNorth;
    return Give(azimuth, positive == 2 * pi ? 0 : positive);  // a hair west of north rounds to a full turn
}

HRESULT Vector3D::PutAzimuth(double azimuth) {
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    if (!AreFinite(azimuth)) return E_INVALIDARG;
    const double horizontal = std::sqrt(v_.x * v_.x + v_.y * v_.y);
    // A vertical vector has nothing horizontal to turn. Otherwise z and the horizontal length
    // stay, and with them magnitude and inclination: (3, 4, z) turned to pi / 2 becomes (5, 0, z).
    if (horizontal == 0) return S_FALSE;
    v_.x = std::cos(pi / 2 - azimuth) * horizontal;
    v_.y = std::sin(pi / 2 - azimuth) * horizontal;
    return S_OK;
}

HRESULT Vector3D::Move(double dx, double dy, double dz) {
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    if (!AreFinite(dx, dy, dz)) return E_INVALIDARG;
    v_ = v_ + WKSPointZ{dx, dy, dz};
    return S_OK;
}

HRESULT Vector3D::QueryComponents(double* x, double* y, double* z) {
    // An empty vector is no failure here, which lets Assign copy emptiness. Its y and z are
    // withheld because v_ may still hold old numbers there.
    if (!x || !y || !z) return E_POINTER;
    *x = v_.x;
    *y = Empty() ? kNoValue : v_.y;
    *z = Empty() ? kNoValue : v_.z;
    return S_OK;
}

HRESULT Vector3D::PutComponents(double x, double y, double z) {
    v_ = {x, y, z};
    return S_OK;
}

// An empty point or a missing height gives NaN: the vector is then as empty as its source.
static WKSPointZ CoordinatesOf(IPoint* point) {
    // The results of the two calls are not read; whatever they leave unwritten keeps its missing
    // value from here.
    WKSPointZ p = kEmptyPointZ;
    point->QueryCoords(&p.x, &p.y);
    point->GetZ(&p.z);
    return p;
}

HRESULT Vector3D::ConstructFromPoints(IPoint* head, IPoint* tail) {
    if (!head || !tail) return E_POINTER;
    return AtBoundary([&] {
        ComPtr<ISpatialReference> reference;
        tail->GetSpatialReference(reference.Receive());
        // The vector runs from tail to head. The head is first taken in the tail's spatial
        // reference, since a difference across two references would mean nothing.
        v_ = CoordinatesOf(PointIn(head, reference.Get()).Get()) - CoordinatesOf(tail);
        return S_OK;
    });
}

HRESULT Vector3D::Rotate(double angle, IVector3D* axis) {
    if (!axis) return E_POINTER;
    if (Empty()) return Report<IVector>(kEmptyGeometry);
    if (!AreFinite(angle)) return E_INVALIDARG;
    return AtBoundary([&] {
        const WKSPointZ direction = Operand(axis);
        if (Length(direction) == 0) return Report<IVector3D>(kDegenerate);
        // The formula needs an axis of length 1, or it would stretch the vector as well.
        const WKSPointZ k = Unit(direction);
        const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
        // The three rows are computed from the old v_ before the assignment. With k = (0, 0, 1)
        // and a quarter turn, c is 0 and s is 1, so (1, 0, 0) goes to (0, 1, 0).
        v_ = {
            (c + k.x * k.x * t) * v_.x + (k.x * k.y * t - k.z * s) * v_.y + (k.x * k.z * t + k.y * s) * v_.z,
            (k.x * k.y * t + k.z * s) * v_.x + (c + k.y * k.y * t) * v_.y + (k.y * k.z * t - k.x * s) * v_.z,
            (k.x * k.z * t - k.y * s) * v_.x + (k.y * k.z * t + k.x * s) * v_.y + (c + k.z * k.z * t) * v_.z,
        };
        return S_OK;
    });
}

HRESULT Vector3D::PutPolar(double azimuth, double inclination, double magnitude) {
    if (!AreFinite(azimuth, inclination, magnitude)) return E_INVALIDARG;
    // Works on an empty vector too, as nothing old is used. Sine goes with x and cosine with y
    // because the azimuth starts at north.
    const double horizontal = magnitude * std::cos(inclination);
    v_ = {horizontal * std::sin(azimuth), horizontal * std::cos(azimuth), magnitude * std::sin(inclination)};
    return S_OK;
}

HRESULT Vector3D::QueryPolar(double* azimuth, double* inclination, double* magnitude) {
    if (!azimuth || !inclination || !magnitude) return E_POINTER;
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    *magnitude = Length(v_);
    // This result can be dropped: the inclination is undefined only for a zero vector, and then
    // GetAzimuth below reports the same.
    GetInclination(inclination);
    return GetAzimuth(azimuth);
}

HRESULT Vector3D::MovePolar(double azimuthChange, double inclinationChange, double magnitudeChange) {
    if (Empty()) return Report<IVector3D>(kEmptyGeometry);
    double azimuth, inclination, magnitude;
    // An undefined angle comes back as 0, so a vertical vector is moved from azimuth 0. Changes
    // that are not finite are caught by PutPolar in the sums.
    QueryPolar(&azimuth, &inclination, &magnitude);
    return PutPolar(azimuth + azimuthChange, inclination + inclinationChange, magnitude + magnitudeChange);
}

HRESULT Vector3D::CrossProduct(IVector* other, IVector3D** product) { return GiveNew(other, product, Product); }
HRESULT Vector3D::ConstructCrossProduct(IVector* first, IVector* second) { return Construct(first, second, Product); }

// IClone

HRESULT Vector3D::Clone(IClone** copy) {
    if (!copy) return E_POINTER;
    *copy = nullptr;
    return AtBoundary([&] { return Give(copy, Create<Vector3D>(v_).Detach()); });
}

HRESULT Vector3D::Assign(IClone* source) {
    if (!source) return E_POINTER;
    return AtBoundary([&] {
        // Not through Operand, because an empty source is allowed and makes this vector empty.
        v_ = ComponentsOf(source);
        return S_OK;
    });
}

HRESULT Vector3D::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!equal) return E_POINTER;
    *equal = VARIANT_FALSE;
    if (!other) return E_POINTER;
    // An object of another kind is merely not equal; ComponentsOf would make it a failure.
    if (!Query<IVector3D>(other)) return S_FALSE;
    return AtBoundary([&] {
        const WKSPointZ its = ComponentsOf(other);
        // NaN differs from itself, so two empty vectors need the separate test on x. Otherwise the
        // comparison is exact, without a tolerance.
        return Answer(equal, Empty() ? !HasValue(its.x) : v_ == its);
    });
}

HRESULT Vector3D::IsIdentical(IClone* other, VARIANT_BOOL* identical) {
    // Both sides must be IClone pointers: the object has several interfaces, and their addresses
    // can differ.
    return other ? Answer(identical, other == static_cast<IClone*>(this)) : E_POINTER;
}

}  // namespace ZEPH
