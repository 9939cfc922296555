// Transformations that carry heights along, and the class that builds them.

#pragma once

#include "spatialref/datum/HeightChain.h"
#include "zeph/Transformations.h"

namespace ZEPH {

// What the transformation and its builder answer alike.
template <class Base>
class HeightChainLayer : public Base {
public:
    // Refers to the chain inside the object, so it is valid only while the object lives and shows
    // later changes; ChainBehind takes a copy.
    const HeightChain& Chain() const { return chain_; }

    HRESULT GetName(BSTR* name) override {
        if (!name) return E_POINTER;
        *name = nullptr;
        return AtBoundary([&] { return GiveText(name, std::u16string_view(chain_.Name())); });
    }
    HRESULT GetSpatialReferences(ISpatialReference** from, ISpatialReference** to) override {
        // Both results are required; if either pointer is null the call fails before writing the
        // other.
        if (!from || !to) return E_POINTER;
        *from = Query<ISpatialReference>(chain_.from.system).Detach();
        *to = Query<ISpatialReference>(chain_.to.system).Detach();
        return S_OK;
    }
    HRESULT GetVerticalCoordinateSystems(IVerticalCoordinateSystem** from, IVerticalCoordinateSystem** to) override {
        // Copying the ComPtr adds a reference and Detach passes it to the caller, who must release
        // it; the chain keeps its own.
        if (!from || !to) return E_POINTER;
        *from = ComPtr(chain_.from.heights).Detach();
        *to = ComPtr(chain_.to.heights).Detach();
        return S_OK;
    }
    // Steps are numbered from 0, so the last valid index is this count less one.
    HRESULT GetCount(uint32_t* count) override { return Give(count, static_cast<uint32_t>(chain_.steps.size())); }
    // Hands out the step object held by the chain, not a copy. A caller who loads another
    // definition into it changes this chain as well.
    HRESULT GetTransformation(int32_t index, IHVDatumTransformation** step) override {
        if (!step) return E_POINTER;
        *step = nullptr;
        if (!Has(index)) return E_INVALIDARG;
        *step = ComPtr(chain_.steps[static_cast<size_t>(index)].transformation).Detach();
        return S_OK;
    }
    HRESULT GetDirection(int32_t index, TransformDirection* direction) override {
        if (!direction) return E_POINTER;
        // With a bad index the caller's variable is left as it was, unlike GetTransformation,
        // which sets its result to null first.
        return Has(index) ? Give(direction, chain_.steps[static_cast<size_t>(index)].direction) : E_INVALIDARG;
    }

protected:
    // Three steps allow the indexes 0, 1 and 2, and an empty chain allows none. It must be asked
    // before indexing, since the vector does not check.
    bool Has(int32_t index) const { return index >= 0 && static_cast<size_t>(index) < chain_.steps.size(); }

    // The whole state of both classes: name, two ends and steps with their directions. The derived
    // classes write to it directly.
    HeightChain chain_;
};

// Holds a chain given at construction and replaced as a whole by Load or Deserialize. It has no
// methods to edit single steps; for that, Assign it to an editor and create a new one.
class HVCompositeDatumTransformation final
    : public HeightChainLayer<CloneByPersistence<
          Object<HVCompositeDatumTransformation, IHVCompositeDatumTransformation, ITransformation, ITransformationGEN,
                 IClone, IPersistStream, IXMLSerialize, IXMLVersionSupport, IDocumentVersionSupportGEN,
                 ITransformationProperties, IDatumTransformationInfo, IGeometryApartmentDetector>>> {
public:
    static constexpr ClassInfo kClass{CLSID_HVCompositeDatumTransformation, u"HVCompositeDatumTransformation",
                                      u"\"zeph.HVCompositeDatumTransformation\"", kSpatialReferenceHelp};

    HVCompositeDatumTransformation();
    // Takes the chain by value so that callers can move in one they have just made, as
    // CreateTransformation does.
    explicit HVCompositeDatumTransformation(HeightChain chain);
    ~HVCompositeDatumTransformation();

    // IHVCompositeDatumTransformation

    HRESULT GetInverse(IHVCompositeDatumTransformation** inverse) override;
    HRESULT AppliesTo(ISpatialReference* from, ISpatialReference* to, VARIANT_BOOL* applies) override;
    HRESULT LoadConstants() override;
    HRESULT UnloadConstants() override;

    // ITransformation, ITransformationGEN, ITransformationProperties: points of three numbers

    HRESULT TransformCoordinates(TransformDirection direction, int32_t count, const double* in, double* out) override;
    HRESULT TransformToDevicePoints(TransformDirection, int32_t, const double*, int32_t*) override { return E_NOTIMPL; }
    HRESULT TransformCoordinates(TransformDirection direction, SAFEARRAY** in, SAFEARRAY** out) override;
    HRESULT TransformToDevicePoints(TransformDirection, SAFEARRAY**, SAFEARRAY**) override { return E_NOTIMPL; }
    // Has to agree with the stride of three in TransformCoordinates: x, y, height.
    HRESULT GetCoordinateDimension(uint32_t* dimension) override { return Give(dimension, 3u); }

    // Stored forms

    HRESULT GetClassID(GUID* classId) override { return Give(classId, kClass.classId); }
    // For IPersistStream S_OK means changed, so the object reports itself as needing to be saved
    // every time.
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(IStream* stream) override;
    HRESULT Save(IStream* stream, int32_t clearDirty) override;
    // The size is not worked out beforehand; it depends on the stored objects and on the length of
    // the name.
    HRESULT GetSizeMax(uint64_t*) override { return E_NOTIMPL; }
    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override;
    HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) override;
    // Gives null for every version, as there is no older object to put in its place.
    HRESULT ConvertToSupportedObject(int32_t, IUnknown** object) override { return Give(object, nullptr); }
};

// Collects a chain piece by piece. It has no stored form and transforms nothing itself; its result
// is the transformation it creates.
class HVCompositeDatumTransformationEditor final
    : public HeightChainLayer<Object<HVCompositeDatumTransformationEditor, IHVCompositeDatumTransformationEditor>> {
public:
    static constexpr ClassInfo kClass{CLSID_HVCompositeDatumTransformationEditor,
                                      u"HVCompositeDatumTransformationEditor",
                                      u"\"zeph.HVCompositeDatumTransformationEditor\"", kSpatialReferenceHelp};

    HVCompositeDatumTransformationEditor();
    ~HVCompositeDatumTransformationEditor();

    HRESULT PutName(const char16_t* name) override;
    HRESULT SetSpatialReferences(ISpatialReference* from, ISpatialReference* to) override;
    HRESULT SetVerticalCoordinateSystems(IVerticalCoordinateSystem* from, IVerticalCoordinateSystem* to) override;
    HRESULT AddStep(IHVDatumTransformation* step, TransformDirection direction) override;
    HRESULT AddComposite(IHVCompositeDatumTransformation* composite, TransformDirection direction) override;
    HRESULT RemoveStep(int32_t index) override;
    HRESULT ClearSteps() override;
    // Replaces everything gathered so far, whereas AddComposite adds to it.
    HRESULT Assign(IHVCompositeDatumTransformation* source) override;
    HRESULT CreateTransformation(IHVCompositeDatumTransformation** transformation) override;
    // The three CreateStep methods only make a step; it joins the chain when the caller passes it
    // to AddStep.
    HRESULT CreateStepFromCode(int32_t code, IHVDatumTransformation** step) override;
    HRESULT CreateStepFromText(const char16_t* text, IHVDatumTransformation** step) override;
    HRESULT CreateStepFromTransformation(IGeoTransformation* transformation, IHVDatumTransformation** step) override;
};

// The steps of any implementation of a transformation. Throws FailedCall for those that do not show them.
HeightChain ChainBehind(IHVCompositeDatumTransformation& composite);

}  // namespace ZEPH
