// A transformation with its direction, as lists of them are written to XML.

#pragma once

#include <utility>
#include <vector>

#include "runtime/Answers.h"
#include "runtime/Object.h"
#include "zeph/ClassIds.h"
#include "zeph/DatumTransformations.h"
#include "zeph/Xml.h"

namespace ZEPH {

class TransformationItem final
    : public Object<TransformationItem, ITransformationItem, IXMLVersionSupport, IXMLSerialize> {
public:
    static constexpr ClassInfo kClass{CLSID_TransformationItem, u"TransformationItem"};

    TransformationItem();
    TransformationItem(TransformDirection direction, ComPtr<ISpatialReferenceInfo> transformation);
    ~TransformationItem();

    HRESULT GetDirection(TransformDirection* direction) override { return Give(direction, direction_); }
    HRESULT SetDirection(TransformDirection direction) override;
    HRESULT GetTransformation(ISpatialReferenceInfo** transformation) override;
    HRESULT SetTransformation(ISpatialReferenceInfo* transformation) override;

    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override;

private:
    TransformDirection direction_ = TransformDirection::Forward;
    ComPtr<ISpatialReferenceInfo> transformation_;
};

// The list of items that stands at the index of an XML element. Throws FailedCall.
std::vector<std::pair<TransformDirection, ComPtr<ISpatialReferenceInfo>>> ReadTransformationItems(
    IXMLSerializeData& data, int32_t index);

}  // namespace ZEPH
