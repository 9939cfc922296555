// Datum transformations that run one after the other, for points between which no single one leads.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "runtime/Answers.h"
#include "runtime/Object.h"
#include "spatialref/datum/DatumShift.h"
#include "zeph/ClassIds.h"
#include "zeph/Xml.h"

namespace ZEPH {

class CompositeGeoTransformation final
    : public DatumShiftLayer<Object<CompositeGeoTransformation, ICompositeGeoTransformation, ITransformationGEN,
                                    IPersistStream, IClone, IXMLSerialize, IXMLVersionSupport, IGeoTransformationImpl,
                                    IDatumTransformationInfo, IDatumTransformationImpl, IDatumShift>> {
public:
    static constexpr ClassInfo kClass{CLSID_CompositeGeoTransformation, u"CompositeGeoTransformation",
                                      u"\"zeph.CompositeGeoTransformation\"", kSpatialReferenceHelp};

    CompositeGeoTransformation();
    ~CompositeGeoTransformation();

    // IDatumShift

    GeogTranHandle Definition() const override { return nullptr; }
    DatumEnds Ends() const override;
    int32_t FirstDocument() const override { return 0; }
    ComPtr<IGeoTransformation> Twin() const override;
    HRESULT Shift(TransformDirection direction, std::span<WKSPoint> points, std::span<double> heights,
                  bool sparesPoles) override;

    // ICompositeGeoTransformation

    HRESULT GetName(BSTR* name) override { return GiveText(name, std::u16string_view(name_)); }
    HRESULT PutName(const char16_t* name) override;
    HRESULT GetSpatialReferences(ISpatialReference** from, ISpatialReference** to) override;
    HRESULT PutSpatialReferences(ISpatialReference*, ISpatialReference*) override { return E_NOTIMPL; }
    HRESULT Add(TransformDirection direction, IGeoTransformation* transformation) override;
    HRESULT GetTransformation(int32_t index, IGeoTransformation** transformation) override;
    HRESULT GetDirection(int32_t index, TransformDirection* direction) override;
    HRESULT GetCount(int32_t* count) override { return Give(count, static_cast<int32_t>(steps_.size())); }
    HRESULT ClearSteps() override;

    // IGeoTransformationImpl, IDatumTransformationInfo, IDatumTransformationImpl

    HRESULT GetDefinition(const void**) override { return E_NOTIMPL; }
    HRESULT GetPrimeMeridianShift(double* degrees) override;
    HRESULT GetLibrarySpatialReferences(IGeographicCoordinateSystem** from, IGeographicCoordinateSystem** to) override;
    HRESULT LoadConstants() override;
    HRESULT AlignStepDirections(VARIANT_BOOL* aligned) override;

    // IClone

    HRESULT Clone(IClone** copy) override;
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;
    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override;

    // Stored forms

    HRESULT GetClassID(GUID* classId) override { return Give(classId, kClass.classId); }
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(IStream* stream) override;
    HRESULT Save(IStream* stream, int32_t clearDirty) override;
    HRESULT GetSizeMax(uint64_t* size) override;
    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override;

private:
    struct Step {
        TransformDirection direction;
        ComPtr<IGeoTransformation> transformation;  // one of the library's own, and no chain
        IDatumShift* shift;                         // the same object

        Step(TransformDirection direction, ComPtr<IGeoTransformation> transformation);  // throws FailedCall
        DatumEnds Ends() const { return shift->Ends().Going(direction); }
    };
    using Steps = std::vector<Step>;

    static void Append(Steps& steps, TransformDirection direction, IGeoTransformation* transformation);
    static Steps CopyOf(const Steps& steps);
    bool HasStep(int32_t index) const { return index >= 0 && static_cast<size_t>(index) < steps_.size(); }
    std::optional<uint64_t> ReversalsThatJoin(TransformDirection first) const;
    static Steps ReadItems(IXMLSerializeData& data, int32_t index);
    static Steps ReadPairs(IXMLSerializeData& data);

    Steps steps_;
    std::u16string name_;
};

}  // namespace ZEPH
