// What rays and spheres share: they stand in space, so the points and envelopes that they fill have heights.

#pragma once

#include "geometry/base/GeometryObject.h"
#include "geometry/points/Point.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// Gives shapes held as a few numbers their common COM behaviour: the empty flag, envelope, cloning
// and the writing of points. The derived class passes itself as Class and supplies Box(), which
// QueryEnvelope reaches through Self(). Output runs through Fill, which checks the pointer, lets
// Prepare reset the caller's object and then writes values only if the primitive is not empty. So
// an empty primitive still answers S_OK, with an emptied output. Check turns failed calls into
// exceptions, and AtBoundary encloses the code that may throw them.
template <class Class, class ItsInterface>
class Primitive : public GeometryBase<Class, ItsInterface, IWin32Shape, IClone> {
public:
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override { return Answer(isEmpty, empty_); }
    HRESULT SetEmpty() override {
        empty_ = true;
        return S_OK;
    }
    HRESULT QueryEnvelope(IEnvelope* envelope) override {
        return Fill(envelope, [&] {
            const WKSEnvelopeZ box = this->Self().Box();
            Check(envelope->PutCoords(box.xMin, box.yMin, box.xMax, box.yMax));
            Check(envelope->PutZMin(box.zMin));
            Check(envelope->PutZMax(box.zMax));
        });
    }
    HRESULT Project(ISpatialReference*) override { return E_NOTIMPL; }
    HRESULT SnapToSpatialReference() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitude() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitudeFrom(double) override { return E_NOTIMPL; }

    HRESULT QueryWin32Shape(ITransformation*, IGeometry*, uint32_t* size, uint8_t** buffer, VARIANT_BOOL,
                            VARIANT_BOOL*) override {
        // The size is zeroed before the answer, so a caller that ignores E_NOTIMPL still reads a
        // length of 0; an empty primitive succeeds with no bytes.
        if (!size || !buffer) return E_POINTER;
        *size = 0;
        return empty_ ? S_OK : E_NOTIMPL;
    }

    HRESULT Clone(IClone** copy) override {
        if (!copy) return E_POINTER;
        *copy = nullptr;
        return AtBoundary([&] {
            *copy = Create<Class>(this->Self()).Detach();
            return S_OK;
        });
    }

protected:
    // Points of an empty primitive are empty.
    HRESULT QueryPosition(const WKSPointZ& position, IPoint* point) {
        return Fill(point, [&] {
            Check(point->PutCoords(position.x, position.y));
            Check(point->PutZ(position.z));
        });
    }
    HRESULT GetPosition(const WKSPointZ& position, IPoint** point) {
        if (!point) return E_POINTER;
        *point = nullptr;
        return AtBoundary([&] {
            auto made = Create<Point>();
            // The new point is detached only after it has been filled, so on a failure the
            // caller's pointer stays null and the ComPtr releases the point.
            Check(QueryPosition(position, made.Get()));
            *point = made.Detach();
            return S_OK;
        });
    }

    // Leaves the caller's object empty, in the primitive's reference and aware of heights.
    void Prepare(IGeometry& output) {
        Check(output.PutSpatialReference(this->reference_.Get()));
        Check(output.SetEmpty());
        if (const auto awareness = Query<IAttributeAwareness>(&output)) {
            Check(awareness->PutAttributeAwareness(kVertexZ));
        }
    }

    bool empty_ = true;  // all else is kept meanwhile

private:
    template <class Put>
    HRESULT Fill(IGeometry* output, Put&& put) {
        if (!output) return E_POINTER;
        return AtBoundary([&] {
            // This comes before the put, so what the output held is gone even when the primitive
            // is empty or a later put fails.
            Prepare(*output);
            if (!empty_) put();
            return S_OK;
        });
    }
};

}  // namespace ZEPH
