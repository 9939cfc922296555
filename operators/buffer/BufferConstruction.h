// Buffers of many geometries. The runs stand in BufferRun.cpp.

#pragma once

#include "runtime/Answers.h"
#include "runtime/Object.h"
#include "zeph/Buffers.h"
#include "zeph/ClassIds.h"
#include "zeph/ComPtr.h"
#include "zeph/Containers.h"
#include "zeph/Enumerators.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

// What a run goes by.
struct BufferOptions {
    ComPtr<IBufferProgress> progress;
    ComPtr<IDoubleArray> distanceOffsets;
    ComPtr<IUnit> distanceUnit;
    BufferSide side = BufferSide::Full;
    BufferEnd end = BufferEnd::Round;
    bool areaOption = false, trueCurves = true, dissolve = false, explode = false, geodesic = false;
    double chordHeight = -1;
};

class BufferConstruction final : public Object<BufferConstruction, IBufferConstruction, IBufferConstructionProperties2,
                                               IGeometricBufferSourceSink> {
public:
    static constexpr ClassInfo kClass{CLSID_BufferConstruction, u"BufferConstruction", u"\"zeph.BufferConstruction\""};

    BufferConstruction();
    ~BufferConstruction();

    // IBufferConstruction
    HRESULT ConstructBuffers(IEnumGeometry* inputs, double distance, IGeometryCollection* outputs) override;
    HRESULT ConstructBuffersFromSource(IGeometricBufferSourceSink* sourceSink) override;
    HRESULT ConstructBuffersByDistances(IEnumGeometry* inputs, IDoubleArray* distances,
                                        IGeometryCollection* outputs) override;
    HRESULT Buffer(IGeometry* geometry, double distance, IGeometry** buffer) override;
    HRESULT LoggedGeometryIds(IIntegerList** ids) override { return Give(ids, ComPtr<IIntegerList>(loggedIds_)); }

    // IBufferConstructionProperties
    HRESULT GetProgressCallback(IBufferProgress** progress) override { return Give(progress, options_.progress); }
    HRESULT PutProgressCallback(IBufferProgress* progress) override {
        options_.progress = progress;
        return S_OK;
    }
    HRESULT GetDistanceOffsets(IDoubleArray** offsets) override { return Give(offsets, options_.distanceOffsets); }
    HRESULT PutDistanceOffsets(IDoubleArray* offsets) override { return Put(options_.distanceOffsets, offsets); }
    HRESULT GetDistanceUnit(IUnit** unit) override { return Give(unit, options_.distanceUnit); }
    HRESULT PutDistanceUnit(IUnit* unit) override {
        options_.distanceUnit = unit;
        return S_OK;
    }
    HRESULT GetSideOption(BufferSide* side) override { return ZEPH::Give(side, options_.side); }
    HRESULT PutSideOption(BufferSide side) override;
    HRESULT GetAreaOptionFlag(VARIANT_BOOL* outsideOnly) override { return GiveFlag(outsideOnly, options_.areaOption); }
    HRESULT PutAreaOptionFlag(VARIANT_BOOL outsideOnly) override { return Put(options_.areaOption, outsideOnly != 0); }
    HRESULT GetEndOption(BufferEnd* end) override { return ZEPH::Give(end, options_.end); }
    HRESULT PutEndOption(BufferEnd end) override;
    HRESULT GetTrueCurves(VARIANT_BOOL* trueCurves) override { return GiveFlag(trueCurves, options_.trueCurves); }
    HRESULT PutTrueCurves(VARIANT_BOOL trueCurves) override { return Put(options_.trueCurves, trueCurves != 0); }
    HRESULT GetChordHeight(double* height) override { return ZEPH::Give(height, options_.chordHeight); }
    HRESULT PutChordHeight(double height) override { return Put(options_.chordHeight, height); }
    HRESULT GetDissolveBuffers(VARIANT_BOOL* dissolve) override { return GiveFlag(dissolve, options_.dissolve); }
    HRESULT PutDissolveBuffers(VARIANT_BOOL dissolve) override { return Put(options_.dissolve, dissolve != 0); }
    HRESULT GetExplodeBuffers(VARIANT_BOOL* explode) override { return GiveFlag(explode, options_.explode); }
    HRESULT PutExplodeBuffers(VARIANT_BOOL explode) override { return Put(options_.explode, explode != 0); }

    // IBufferConstructionProperties2
    HRESULT GetGeodesic(VARIANT_BOOL* geodesic) override { return GiveFlag(geodesic, options_.geodesic); }
    HRESULT PutGeodesic(VARIANT_BOOL geodesic) override {
        options_.geodesic = geodesic != 0;
        return S_OK;
    }

    // IGeometricBufferSourceSink: what is left of the lists that ConstructBuffersByDistances works on.
    HRESULT NextSource(uint32_t* id, IGeometry** geometry, double* distance) override;
    HRESULT PutResult(int32_t id, IGeometry* buffer) override;

private:
    static constexpr Failure kBusy{GEOMETRY_E_BUFFER_BUSY, 314};

    template <class I>
    static HRESULT Give(I** out, ComPtr<I> object) {
        if (!out) return E_POINTER;
        *out = object.Detach();
        return S_OK;
    }
    static HRESULT GiveFlag(VARIANT_BOOL* out, bool value) { return ZEPH::Give(out, ToVariantBool(value)); }

    // Refused while a run goes by it.
    template <class Value, class Given>
    HRESULT Put(Value& value, const Given& given) {
        if (busy_) return Report<IBufferConstruction>(kBusy);
        value = given;
        return S_OK;
    }

    HRESULT Run(IGeometricBufferSourceSink& sourceSink);

    BufferOptions options_;
    ComPtr<IGeometricBufferSourceSink> lists_;
    ComPtr<IIntegerList> loggedIds_;
    bool busy_ = false;  // a source, a sink or a progress object may call back
};

}  // namespace ZEPH
