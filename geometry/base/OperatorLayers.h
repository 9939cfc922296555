// What depends on the kinds of two geometries goes to the common operator bodies. These layers lead there; a class
// overrides what it answers otherwise, and supplies This(): itself as a geometry.

#pragma once

#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorBodies.h"

namespace ZEPH {

// IRelationalOperator to IRelationalOperator3D2, but for Equals
template <class Base>
class RelationLayer : public Base {
public:
    // Self() is the class at the end of the chain, so a This() supplied there is the one used. The
    // `this->` has to stay: Base is a template parameter, and without it the compiler would not
    // look for Self() in Base.
    HRESULT Touches(IGeometry* other, VARIANT_BOOL* result) override {
        return operators::Touches(this->Self().This(), other, result);
    }
    // The mode is fixed to Interior here. The body's code goes back as it is, whereas
    // ContainsWithMode folds success codes into one.
    HRESULT Contains(IGeometry* other, VARIANT_BOOL* result) override {
        return operators::Contains(this->Self().This(), other, ContainsMode::Interior, result);
    }
    // No body of its own: a lies within b when b contains a, so the operands change places and
    // `other` becomes the container.
    HRESULT Within(IGeometry* other, VARIANT_BOOL* result) override {
        return operators::Contains(other, this->Self().This(), ContainsMode::Interior, result);
    }
    HRESULT Disjoint(IGeometry* other, VARIANT_BOOL* result) override {
        return operators::Disjoint(this->Self().This(), other, operators::Space::Plane, result);
    }
    HRESULT Crosses(IGeometry* other, VARIANT_BOOL* result) override {
        return operators::Crosses(this->Self().This(), other, result);
    }
    HRESULT Overlaps(IGeometry* other, VARIANT_BOOL* result) override {
        return operators::Overlaps(this->Self().This(), other, result);
    }
    HRESULT Relation(IGeometry* other, const char16_t* relation, VARIANT_BOOL* result) override {
        return operators::Relation(this->Self().This(), other, relation, result);
    }

    // The answer is to be read from `result` alone, as the returned code tells only success or
    // failure.
    HRESULT ContainsWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) override {
        return OnlyTheFlagTells(operators::Contains(this->Self().This(), other, mode, result));
    }
    // Operands exchanged as in Within, and the code folded as in ContainsWithMode.
    HRESULT WithinWithMode(IGeometry* other, ContainsMode mode, VARIANT_BOOL* result) override {
        return OnlyTheFlagTells(operators::Contains(other, this->Self().This(), mode, result));
    }
    HRESULT IsWithinDistance(IGeometry* other, double distance, VARIANT_BOOL* result) override {
        return operators::IsWithinDistance(this->Self().This(), other, distance, operators::Space::Plane, result);
    }

    // Same body as Disjoint, told apart only by the Space argument. Z awareness is not asked at
    // this layer, unlike in ReturnDistance3D.
    HRESULT Disjoint3D(IGeometry* other, VARIANT_BOOL* result) override {
        return operators::Disjoint(this->Self().This(), other, operators::Space::ThreeDimensions, result);
    }
    HRESULT IsWithinDistance3D(IGeometry* other, double distance, VARIANT_BOOL* result) override {
        return operators::IsWithinDistance(this->Self().This(), other, distance, operators::Space::ThreeDimensions,
                                           result);
    }

private:
    // A success code other than S_OK is flattened: S_FALSE (1) comes out as S_OK (0), while a
    // failure such as E_POINTER passes unchanged.
    static HRESULT OnlyTheFlagTells(HRESULT answer) { return Failed(answer) ? answer : S_OK; }
};

// IProximityOperator and IProximityOperator3D, over the class's QueryNearestPoint and QueryNearestPoint3D
template <class Base>
class ProximityLayer : public Base {
public:
    HRESULT ReturnNearestPoint(IPoint* query, uint32_t extension, IPoint** nearest) override {
        // The class only has to fill a point that exists already; GivePoint makes it and hands it
        // over.
        return GivePoint(nearest, [&](IPoint* made) { return this->Self().QueryNearestPoint(query, extension, made); });
    }
    HRESULT ReturnDistance(IGeometry* other, double* distance) override {
        return operators::Distance(this->Self().This(), other, operators::Space::Plane, distance);
    }

    HRESULT ReturnNearestPoint3D(IPoint* query, uint32_t extension, IPoint** nearest) override {
        // Cleared before the z check, because the early return below never reaches GivePoint and
        // would leave the caller with a stale pointer.
        if (nearest) *nearest = nullptr;
        if (!this->IsAwareOf(kVertexZ)) return this->template Report<IProximityOperator3D>(kNotZAware);
        return GivePoint(nearest,
                         [&](IPoint* made) { return this->Self().QueryNearestPoint3D(query, extension, made); });
    }
    HRESULT ReturnDistance3D(IGeometry* other, double* distance) override {
        // On this path `distance` is not written, so callers must look at the code before they use
        // the number.
        if (!this->IsAwareOf(kVertexZ)) return this->template Report<IProximityOperator3D>(kNotZAware);
        return operators::Distance(this->Self().This(), other, operators::Space::ThreeDimensions, distance);
    }

protected:
    // A new point, as a query fills it.
    template <class Fill>
    static HRESULT GivePoint(IPoint** point, Fill&& fill) {
        // `made` owns the point while `fill` works on the bare pointer. Check sees the code of the
        // fill before the point is returned.
        return GiveMade(point, [&] {
            auto made = NewPoint();
            Check(fill(made.Get()));
            return made;
        });
    }
};

// The overlays and clips of ITopologicalOperator and ITopologicalOperator6, for geometries that consist of points. Over
// the class's ConstructUnionEx, Clip and QueryClipped.
template <class Base>
class PointOverlayLayer : public Base {
public:
    // Goes through the virtual IntersectEx, so a class that overrides only the Ex form changes
    // this one too. The same holds for Union, Difference and SymmetricDifference.
    HRESULT Intersect(IGeometry* other, GeometryDimension dimension, IGeometry** result) override {
        return IntersectEx(other, VARIANT_FALSE, dimension, result);
    }
    HRESULT Union(IGeometry* other, IGeometry** result) override { return UnionEx(other, VARIANT_FALSE, result); }
    // This layer has no ConstructUnionEx, so the class must supply it; hence the way through
    // Self().
    HRESULT ConstructUnion(IEnumGeometry* geometries) override {
        return this->Self().ConstructUnionEx(geometries, VARIANT_FALSE);
    }
    HRESULT Difference(IGeometry* other, IGeometry** result) override {
        return DifferenceEx(other, VARIANT_FALSE, result);
    }
    HRESULT SymmetricDifference(IGeometry* other, IGeometry** result) override {
        return SymmetricDifferenceEx(other, VARIANT_FALSE, result);
    }

    // Points have no segments to make denser.
    HRESULT QueryClippedDense(IEnvelope* envelope, double, IGeometry* result) override {
        return this->Self().QueryClipped(envelope, result);
    }
    HRESULT ClipDense(IEnvelope* envelope, double) override { return this->Self().Clip(envelope); }
    // Null is all that is ever given out here.
    HRESULT QueryTzShape(void** shape) override { return Give(shape, nullptr); }

    HRESULT IntersectEx(IGeometry* other, VARIANT_BOOL leaveCut, GeometryDimension dimension,
                        IGeometry** result) override {
        // The bodies take `leaveCut` first, the interface after `other`. VARIANT_BOOL becomes bool
        // on the way: VARIANT_TRUE is -1, and any value but 0 counts as true.
        return operators::Intersect(leaveCut, this->Self().This(), other, dimension, result);
    }
    HRESULT UnionEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) override {
        return operators::Union(leaveCut, this->Self().This(), other, result);
    }
    // Points are all that points can share.
    HRESULT IntersectToBagEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) override {
        // Does not use operators::IntersectToBag: with the dimension fixed to Points, the plain
        // intersection answers.
        return IntersectEx(other, leaveCut, GeometryDimension::Points, result);
    }
    HRESULT DifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) override {
        // Order matters: points {1, 2} less {2, 3} leave {1}, the other way round {3}.
        return operators::Difference(leaveCut, this->Self().This(), other, result);
    }
    HRESULT SymmetricDifferenceEx(IGeometry* other, VARIANT_BOOL leaveCut, IGeometry** result) override {
        return operators::SymmetricDifference(leaveCut, this->Self().This(), other, result);
    }
};

}  // namespace ZEPH
