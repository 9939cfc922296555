// What all geometry classes answer alike, written once. A class lays what it needs over its interfaces:
//
//     class Point final : public Layered<GeometryObject<Point, IGeometry5, ...>, VertexAwareness, ShapeLayer, ...> {

#pragma once

#include <optional>

#include "runtime/Answers.h"
#include "runtime/GeometryAccess.h"
#include "runtime/Object.h"
#include "zeph/ClassIds.h"
#include "zeph/Envelopes.h"
#include "zeph/Geometry.h"
#include "zeph/GeometryInternals.h"
#include "zeph/Library.h"
#include "zeph/Points.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

template <class Base, template <class> class... Layers>
struct LayersOver {
    using Type = Base;
};
template <class Base, template <class> class Lowest, template <class> class... Others>
struct LayersOver<Base, Lowest, Others...> : LayersOver<Lowest<Base>, Others...> {};

// Each layer derives from the one before it.
template <class Base, template <class> class... Layers>
using Layered = typename LayersOver<Base, Layers...>::Type;

// For methods that hand out an object: `make` answers a ComPtr, and is free to throw.
template <class I, class Make>
HRESULT GiveMade(I** out, Make&& make) {
    if (!out) return E_POINTER;
    *out = nullptr;
    return AtBoundary([&] {
        *out = make().Detach();
        return S_OK;
    });
}

// New geometries, for those who need not know their classes, and what any geometry tells. All throw FailedCall.
ComPtr<IEnvelope> NewEnvelope();
ComPtr<IGeometry> NewGeometry(const GUID& classId, ISpatialReference* reference);
ComPtr<ISpatialReference> SpatialReferenceOf(IGeometry& geometry);
GeometryTypeCode GeometryTypeOf(IGeometry& geometry);
bool IsEmptyGeometry(IGeometry& geometry);

// An interface that the work cannot do without.
template <class I, class T>
ComPtr<I> RequiredInterface(T&& object) {
    ComPtr<I> found = Query<I>(object);
    if (!found) throw FailedCall{E_NOINTERFACE};
    return found;
}

// Makes the caller's envelope the extent of a geometry. It becomes aware of what the low end of the ranges is aware of.
void FillEnvelope(IEnvelope& envelope, const WKSEnvelope& extent, const EnvelopeAttributeBlock& ranges,
                  ISpatialReference* reference);

// Whether the reference has such a grid and wants geometries to snap to it.
bool SnapsXY(ISpatialReference2* reference);
bool SnapsM(ISpatialReference2* reference);
// The height or the measure, if the vertex is aware of it.
HRESULT SnapAttribute(ISpatialReference2& reference, VertexAttributeRecord& attributes, VertexAttributeType type);
// The one that moves together with x and y: the height, unless the thread is snapping the measures of a geometry.
HRESULT SnapAttributes(ISpatialReference2& reference, VertexAttributeRecord& attributes);

// Half a turn about the globe, in the unit of a geographic reference or of the one below a projected reference, and how
// far two longitudes may differ and still be the same.
struct Longitudes {
    double halfCircle, smallAngle;
};
std::optional<Longitudes> LongitudesOf(ISpatialReference* reference);

// What all answer alike, even segments, paths and polygons: spatial reference, envelope and identity.
template <class Base>
class ReferenceLayer : public Base {
public:
    HRESULT GetSpatialReference(ISpatialReference** reference) override {
        if (!reference) return E_POINTER;
        *reference = ComPtr<ISpatialReference>(reference_).Detach();
        return S_OK;
    }
    // Only references that can snap coordinates are kept.
    HRESULT PutSpatialReference(ISpatialReference* reference) override {
        reference_ = Query<ISpatialReference2>(reference);
        return S_OK;
    }

    HRESULT GetEnvelope(IEnvelope** envelope) override {
        return GiveMade(envelope, [&] {
            auto made = NewEnvelope();
            Check(this->Self().QueryEnvelope(made.Get()));
            return made;
        });
    }

    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override {
        return other ? Answer(identical, other == static_cast<IClone*>(this)) : E_POINTER;
    }

protected:
    ComPtr<ISpatialReference2> reference_;
};

// The short forms of Project.
template <class Base>
class ProjectionLayer : public Base {
public:
    HRESULT Project(ISpatialReference* target) override { return ProjectWithHint(target, ProjectionHintDefault); }
    HRESULT ProjectWithHint(ISpatialReference* target, uint32_t hint) override {
        return this->Self().ProjectEx(target, TransformDirection::Forward, nullptr, VARIANT_FALSE, 0, 0, hint);
    }
    HRESULT ProjectWithTransformation(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                                      VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation) override {
        return this->Self().ProjectEx(target, direction, transformation, byAngle, maxSegmentLength, maxDeviation,
                                      ProjectionHintDefault);
    }
};

template <class Class, class... Interfaces>
class GeometryBase : public ReferenceLayer<Object<Class, Interfaces...>> {
protected:
    // For EstimateMemory.
    HRESULT GiveMemory(uint64_t* bytes, uint64_t withoutReference, VARIANT_BOOL excludeReference) {
        uint64_t referenceBytes = 0;
        const auto estimator = excludeReference ? nullptr : Query<IGeometryMemoryEstimatorImpl>(this->reference_);
        const HRESULT result = estimator ? estimator->EstimateMemory(VARIANT_FALSE, 0, &referenceBytes) : S_OK;
        return Failed(result) ? result : Give(bytes, withoutReference + referenceBytes);
    }
};

// Beside these, the changed flag and the short forms of Project.
template <class Class, class... Interfaces>
class GeometryObject : public ProjectionLayer<GeometryBase<Class, Interfaces...>> {
public:
    HRESULT GetChangedFlag(VARIANT_BOOL* changed) override { return Give(changed, ToVariantBool(changed_)); }
    HRESULT PutChangedFlag(VARIANT_BOOL changed) override {
        changed_ = changed != VARIANT_FALSE;
        return S_OK;
    }

protected:
    using GeometryBase<Class, Interfaces...>::reference_;
    bool changed_ = false;
};

}  // namespace ZEPH
