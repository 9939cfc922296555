// One step of a transformation that carries heights along: a geographic transformation or a vertical one.

#pragma once

#include "runtime/CloneByPersistence.h"
#include "runtime/Object.h"
#include "spatialref/datum/AxisConventions.h"
#include "spatialref/datum/DatumShift.h"
#include "zeph/ClassIds.h"
#include "zeph/Xml.h"

namespace ZEPH {

class HVDatumTransformation final
    : public CloneByPersistence<Object<HVDatumTransformation, IHVDatumTransformation, ISpatialReferenceInfo, IClone,
                                       IPersistStream, IXMLSerialize, IXMLVersionSupport, IDocumentVersionSupportGEN,
                                       IGeometryApartmentDetector, IRQHandleAccessImpl>> {
public:
    static constexpr ClassInfo kClass{CLSID_HVDatumTransformation, u"HVDatumTransformation",
                                      u"\"zeph.HVDatumTransformation\"", kSpatialReferenceHelp};
    using Definition = std::shared_ptr<const projection::Transformation>;  // a GeogTran or a VertTran

    HVDatumTransformation();
    explicit HVDatumTransformation(Definition definition);
    ~HVDatumTransformation();

    const Definition& Held() const { return definition_; }
    const projection::GeogTran* Geographic() const {
        return dynamic_cast<const projection::GeogTran*>(definition_.get());
    }
    const projection::VertTran* Vertical() const {
        return dynamic_cast<const projection::VertTran*>(definition_.get());
    }
    bool ChangesHeights() const;

    // Where the step starts when it runs so, or ends when it runs the other way.
    AxisConventions Start(TransformDirection direction) const;

    // Points and heights that stand as the step wants them; heights that are NaN stay so. Throws FailedCall when the data
    // file is missing.
    void Run(TransformDirection direction, std::span<WKSPoint> positions, std::span<double> heights) const;

    HRESULT LoadConstants() const;  // TRANSFORMATION_E_DATA_FILE, with its text, when a file cannot be had
    void UnloadConstants() const;

    // IHVDatumTransformation, ISpatialReferenceInfo, IRQHandleAccessImpl

    HRESULT GetTransformationKind(BSTR* kind) override {
        return GiveText(kind, std::u16string_view(Vertical() ? u"GEOID MODEL" : u"ELLIPSOIDAL"));
    }
    HRESULT GetText(BSTR* text) override;
    HRESULT GetName(BSTR* name) override;
    HRESULT GetAlias(BSTR* alias) override { return NotGiven(alias); }
    HRESULT GetAbbreviation(BSTR* abbreviation) override { return NotGiven(abbreviation); }
    HRESULT GetRemarks(BSTR* remarks) override { return NotGiven(remarks); }
    HRESULT GetFactoryCode(int32_t* code) override { return Give(code, definition_ ? definition_->code : 0); }
    HRESULT GetDefinition(const void** definition) override { return Give(definition, definition_.get()); }

    // Stored forms

    HRESULT GetClassID(GUID* classId) override { return Give(classId, kClass.classId); }
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(IStream* stream) override;
    HRESULT Save(IStream* stream, int32_t clearDirty) override;
    HRESULT GetSizeMax(uint64_t*) override { return E_NOTIMPL; }
    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override;
    HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) override {
        return Give(isSupported, ToVariantBool(documentVersion >= kXmlVersionNewest));
    }
    HRESULT ConvertToSupportedObject(int32_t, IUnknown** object) override { return Give(object, nullptr); }

private:
    static constexpr int32_t kXmlVersionNewest = 100;

    static HRESULT NotGiven(BSTR* text) {
        if (text) *text = nullptr;
        return E_NOTIMPL;
    }
    std::string Text() const;

    Definition definition_;
};

// The step behind an interface; E_INVALIDARG for those of other components.
ComPtr<HVDatumTransformation> OwnStep(IHVDatumTransformation* step);

}  // namespace ZEPH
