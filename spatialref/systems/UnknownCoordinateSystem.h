// The spatial reference of coordinates whose coordinate system nobody knows: a name, grids and tolerances. Any two of
// them are equal as coordinate systems.

#pragma once

#include <array>
#include <string>

#include "spatialref/precision/PreciseReference.h"
#include "zeph/ClassIds.h"
#include "zeph/Geometry.h"
#include "zeph/GeometryInternals.h"
#include "zeph/Xml.h"

namespace ZEPH {

class UnknownCoordinateSystem final
    : public PreciseReference<UnknownCoordinateSystem, ISpatialReference2, IUnknownCoordinateSystem, ISpatialReference4,
                              IClone, ICompareCoordinateSystems, IZEPHSpatialReference, IZEPHSpatialReferenceGEN,
                              IPersistStream, IXMLSerialize, IXMLVersionSupport, IConstructUnknownCoordinateSystem,
                              IDocumentVersionSupportGEN, IExactEquality, IGeometryMemoryEstimatorImpl> {
public:
    static constexpr ClassInfo kClass{CLSID_UnknownCoordinateSystem, u"UnknownCoordinateSystem",
                                      u"\"zeph.UnknownCoordinateSystem\"", kSpatialReferenceHelp};
    static constexpr char16_t kText[] = u"{B286C06B-0879-11D2-AACA-00C04FA33C20}";  // there is no more to tell

    UnknownCoordinateSystem();
    explicit UnknownCoordinateSystem(const Precision& precision);
    ~UnknownCoordinateSystem();

    // For PreciseReference
    PrecisionTraits Traits() const { return {}; }
    XYGrid HorizonGrid(bool highPrecision) const { return XYGridAroundZero(Traits(), highPrecision); }

    HRESULT GetName(BSTR* name) override;
    HRESULT GetAlias(BSTR* alias) override;
    HRESULT GetAbbreviation(BSTR* abbreviation) override;
    HRESULT GetRemarks(BSTR* remarks) override;
    HRESULT GetFactoryCode(int32_t* code) override;
    HRESULT GetDefinition(const void** definition) override;
    HRESULT IsPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) override;
    HRESULT GetZUnit(ILinearUnit** unit) override;
    HRESULT PutZUnit(ILinearUnit* unit) override;
    HRESULT Changed() override { return S_OK; }
    HRESULT GetZToXYUnitRatio(double* ratio) override;

    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;
    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override;
    HRESULT IsSameCoordinateSystem(ISpatialReference* other, VARIANT_BOOL* same) override;
    HRESULT IsSameCoordinateSystemEx(ISpatialReference* other, VARIANT_BOOL withHeights, VARIANT_BOOL* same) override;
    HRESULT IsExactlyEqual(IUnknown* other, VARIANT_BOOL* equal) override;

    HRESULT GetTextSize(uint32_t* bytes) override;
    HRESULT ImportText(const char16_t* text, uint32_t* bytesRead) override;
    HRESULT ExportText(char16_t* buffer, uint32_t* bytesWritten) override;
    HRESULT ExportText(BSTR* text, uint32_t* bytesWritten) override;

    HRESULT GetClassID(GUID* classId) override;
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(IStream* stream) override;
    HRESULT Save(IStream* stream, int32_t clearDirty) override;
    HRESULT GetSizeMax(uint64_t* size) override;
    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override;
    HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) override;
    HRESULT ConvertToSupportedObject(int32_t documentVersion, IUnknown** object) override;

    HRESULT ConstructFromEnvelope(IEnvelope* envelope) override;
    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t reserved, uint64_t* bytes) override;

private:
    struct Texts {
        std::u16string name = u"Unknown", alias, abbreviation, remarks;

        static constexpr std::array kAll{&Texts::name, &Texts::alias, &Texts::abbreviation, &Texts::remarks};

        friend bool operator==(const Texts&, const Texts&) = default;
    };

    Texts texts_;
};

}  // namespace ZEPH
