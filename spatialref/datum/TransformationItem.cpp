#include "spatialref/datum/TransformationItem.h"

#include "platform/base/Text.h"
#include "platform/xml/XmlData.h"
#include "platform/xml/XmlNames.h"
#include "runtime/ClassTable.h"
#include "spatialref/datum/DatumShift.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

const ClassRow kTransformationItemClass = RowOf<TransformationItem>();

TransformationItem::TransformationItem() = default;
TransformationItem::TransformationItem(TransformDirection direction, ComPtr<ISpatialReferenceInfo> transformation)
    : direction_(direction), transformation_(std::move(transformation)) {}
TransformationItem::~TransformationItem() = default;

HRESULT TransformationItem::SetDirection(TransformDirection direction) {
    direction_ = direction;
    return S_OK;
}

HRESULT TransformationItem::GetTransformation(ISpatialReferenceInfo** transformation) {
    return Give(transformation, transformation ? ComPtr(transformation_).Detach() : nullptr);
}

HRESULT TransformationItem::SetTransformation(ISpatialReferenceInfo* transformation) {
    transformation_ = transformation;
    return S_OK;
}

// XML

static constexpr std::u16string_view kForward = u"zephTransformForward";
static constexpr std::u16string_view kReverse = u"zephTransformReverse";

HRESULT TransformationItem::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        Check(data->PutTypeName(kClass.name));
        Check(data->PutTypeNamespace(kXmlNamespace));
        Check(data->AddString(u"Direction", (IsForward(direction_) ? kForward : kReverse).data()));
        return data->AddObject(u"XForm", transformation_.Get());
    });
}

HRESULT TransformationItem::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        TransformDirection direction = direction_;
        if (const auto text = FindString(*data, u"Direction")) {
            const std::string given = ToUtf8(*text);
            const std::string_view word = WithoutBlanksAround(given);
            const bool isForward = EqualNoCase(word, kForward);
            if (!isForward && !EqualNoCase(word, kReverse)) return E_INVALIDARG;  // a guess could lead the wrong way
            direction = isForward ? TransformDirection::Forward : TransformDirection::Reverse;
        }
        int32_t index = 0;
        if (data->Find(u"XForm", &index) == S_OK) {
            ComPtr<IUnknown> object;
            Check(data->GetObject(index, kXmlNamespace, u"", object.Receive()));
            transformation_ = Query<ISpatialReferenceInfo>(OfMethodClass(std::move(object)));
        }
        direction_ = direction;
        return S_OK;
    });
}

HRESULT TransformationItem::GetMinimumNamespace(BSTR* xmlNamespace) {
    return GiveText(xmlNamespace, NamespaceOfVersion(kXmlVersionNewest));
}

std::vector<std::pair<TransformDirection, ComPtr<ISpatialReferenceInfo>>> ReadTransformationItems(
    IXMLSerializeData& data, int32_t index) {
    ComPtr<IUnknown> object;
    Check(data.GetObject(index, kXmlNamespace, u"ArrayOfTransformationItem", object.Receive()));
    const auto items = Query<IArrayOfTransformationItem>(object);
    int32_t count = 0;
    Check(items ? items->Count(&count) : E_FAIL);
    std::vector<std::pair<TransformDirection, ComPtr<ISpatialReferenceInfo>>> read;
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<ITransformationItem> item;
        ComPtr<ISpatialReferenceInfo> transformation;
        TransformDirection direction{};
        Check(items->Element(i, item.Receive()));
        Check(item ? item->GetDirection(&direction) : E_FAIL);
        Check(item->GetTransformation(transformation.Receive()));
        read.emplace_back(direction, std::move(transformation));
    }
    return read;
}

}  // namespace ZEPH
