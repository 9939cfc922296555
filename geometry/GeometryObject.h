// What all geometry classes answer alike, written once. A class stacks what it needs on its interfaces:
//
//     class Point final : public XmlForms<ShapeForms<VertexAwareness<GeometryObject<Point, IGeometry5, ...>>>> { ... };

#pragma once

#include <optional>

#include "runtime/Answers.h"
#include "runtime/Object.h"
#include "zeph/ClassIds.h"
#include "zeph/Envelopes.h"
#include "zeph/Geometry.h"
#include "zeph/GeometryInternals.h"
#include "zeph/Library.h"
#include "zeph/Points.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

ComPtr<IEnvelope> NewEnvelope();   // an empty one; see Envelope.cpp

// Whether the reference has such a grid and wants geometries to snap to it.
bool SnapsXY(ISpatialReference2* reference);
bool SnapsM(ISpatialReference2* reference);
// Heights move together with x and y, measures only on their own.
HRESULT SnapAttributes(ISpatialReference2& reference, VertexAttributeRecord& attributes);

// Half a turn about the globe, in the unit of a geographic reference or of the one below a projected reference, and how
// far two longitudes may differ and still be the same.
struct Longitudes {
    double halfCircle, smallAngle;
};
std::optional<Longitudes> LongitudesOf(ISpatialReference* reference);

// From the start of a line or segment to its end, in the coordinates of the reference.
HRESULT WayAlong(ICurve* line, ISpatialReference* reference, WKSPoint* way);
HRESULT WayAlong(ICurve* line, ISpatialReference* reference, WKSPointZ* way);   // z is NaN unless both ends have one

// What even segments answer alike: spatial reference, envelope and identity.
template <class Class, class... Interfaces>
class GeometryBase : public Object<Class, Interfaces...> {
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
        if (!envelope) return E_POINTER;
        *envelope = nullptr;
        return AtBoundary([&] {
            auto made = NewEnvelope();
            Check(Self().QueryEnvelope(made.Get()));
            *envelope = made.Detach();
            return S_OK;
        });
    }

    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override {
        return other ? Answer(identical, other == static_cast<IClone*>(this)) : E_POINTER;
    }

protected:
    Class& Self() { return static_cast<Class&>(*this); }
    const Class& Self() const { return static_cast<const Class&>(*this); }

    // For EstimateMemory.
    HRESULT GiveMemory(uint64_t* bytes, uint64_t withoutReference, VARIANT_BOOL excludeReference) {
        uint64_t referenceBytes = 0;
        const auto estimator = excludeReference ? nullptr : Query<IGeometryMemoryEstimatorImpl>(reference_);
        if (estimator) estimator->EstimateMemory(VARIANT_FALSE, 0, &referenceBytes);
        return Give(bytes, withoutReference + referenceBytes);
    }

    ComPtr<ISpatialReference2> reference_;
};

// Beside these, the changed flag and the short forms of Project.
template <class Class, class... Interfaces>
class GeometryObject : public GeometryBase<Class, Interfaces...> {
public:
    HRESULT GetChangedFlag(VARIANT_BOOL* changed) override { return Give(changed, ToVariantBool(changed_)); }
    HRESULT PutChangedFlag(VARIANT_BOOL changed) override {
        changed_ = changed != VARIANT_FALSE;
        return S_OK;
    }

    HRESULT Project(ISpatialReference* target) override { return ProjectWithHint(target, ProjectionHintDefault); }
    HRESULT ProjectWithHint(ISpatialReference* target, uint32_t hint) override {
        return this->Self().ProjectEx(target, TransformDirection::Forward, nullptr, VARIANT_FALSE, 0, 0, hint);
    }
    HRESULT ProjectWithTransformation(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                                      VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation) override {
        return this->Self().ProjectEx(target, direction, transformation, byAngle, maxSegmentLength, maxDeviation,
                                      ProjectionHintDefault);
    }

protected:
    using GeometryBase<Class, Interfaces...>::reference_;
    bool changed_ = false;
};

// IZAware and IMAware over IAttributeAwareness and the class's own HasValid(type): whether no vertex lacks a value.
template <class Base>
class ZMAwareness : public Base {
public:
    HRESULT GetZAware(VARIANT_BOOL* aware) override { return Answer(aware, (Mask() & kVertexZ) != 0); }
    HRESULT PutZAware(VARIANT_BOOL aware) override { return PutAware(kVertexZ, aware); }
    HRESULT HasValidZs(VARIANT_BOOL* valid) override { return Answer(valid, this->Self().HasValid(kVertexZ)); }
    HRESULT ClearZs() override { return Clear<IZAware>(kVertexZ, kNotZAware); }

    HRESULT GetMAware(VARIANT_BOOL* aware) override { return Answer(aware, (Mask() & kVertexM) != 0); }
    HRESULT PutMAware(VARIANT_BOOL aware) override { return PutAware(kVertexM, aware); }
    HRESULT HasValidMs(VARIANT_BOOL* valid) override { return Answer(valid, this->Self().HasValid(kVertexM)); }
    HRESULT ClearMs() override { return Clear<IMAware>(kVertexM, kNotMAware); }

protected:
    uint32_t Mask() {
        uint32_t mask = 0;
        this->Self().GetAttributeAwareness(&mask);
        return mask;
    }
    HRESULT PutAware(VertexAttributeType type, VARIANT_BOOL aware) {
        return this->Self().PutAttributeAwareness(aware ? Mask() | type : Mask() & ~type);
    }
    template <class I>
    HRESULT Clear(VertexAttributeType type, const Failure& notAware) {
        return Mask() & type ? this->Self().ClearAttributeValues(type) : this->template Report<I>(notAware);
    }
};

// The same with IPointIDAware.
template <class Base>
class VertexAwareness : public ZMAwareness<Base> {
public:
    HRESULT GetPointIDAware(VARIANT_BOOL* aware) override { return Answer(aware, (this->Mask() & kVertexID) != 0); }
    HRESULT PutPointIDAware(VARIANT_BOOL aware) override { return this->PutAware(kVertexID, aware); }
    HRESULT HasValidIDs(VARIANT_BOOL* valid) override { return Answer(valid, this->Self().HasValid(kVertexID)); }
    HRESULT ClearIDs() override { return this->template Clear<IPointIDAware>(kVertexID, kNotIdAware); }
};

}  // namespace ZEPH
