// The XML of a geometry: type "PointN" with an element for each value, or "PointB" with the shape buffer, and in both
// the spatial reference. A class supplies WriteElements(data) and ReadElements(data); absent elements change nothing.

#pragma once

#include <optional>
#include <string>

#include "platform/com/Holders.h"
#include "platform/xml/XmlData.h"
#include "platform/xml/XmlNames.h"
#include "runtime/Answers.h"
#include "zeph/ComPtr.h"
#include "zeph/Shapes.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// All of these throw FailedCall.
bool IsSet(IXMLSerializeData& data, const char16_t* option);
void WriteShapeElement(IXMLSerializeData& data, IZEPHShape3& shape);
bool ReadShapeElement(IXMLSerializeData& data, IZEPHShape3& shape);  // false when there is none
// Nothing when there is no such child, null when it stands for no object. The type counts when the child names none.
std::optional<ComPtr<IUnknown>> FindNested(IXMLSerializeData& data, const char16_t* name, const char16_t* typeName);

template <class Base>
class XmlLayer : public Base {
public:
    HRESULT Serialize(IXMLSerializeData* data) override {
        if (!data) return E_POINTER;
        return AtBoundary([&] {
            const bool binary = IsSet(*data, kXmlBinaryOption);
            const std::u16string typeName = std::u16string(this->Self().kClass.name) + (binary ? u'B' : u'N');
            Check(data->PutTypeNamespace(kXmlNamespace));
            Check(data->PutTypeName(typeName.c_str()));
            if (binary) WriteShapeElement(*data, this->Self());
            else this->Self().WriteElements(*data);
            ComPtr<ISpatialReference> reference;
            Check(this->Self().GetSpatialReference(reference.Receive()));
            if (!reference || IsSet(*data, kXmlNoSpatialReferenceOption)) return S_OK;
            Check(data->AddObject(kXmlSpatialReference, reference.Get()));
            return S_OK;
        });
    }

    HRESULT Deserialize(IXMLSerializeData* data) override {
        if (!data) return E_POINTER;
        return AtBoundary([&] {
            if (!ReadShapeElement(*data, this->Self())) this->Self().ReadElements(*data);
            const auto reference = FindNested(*data, kXmlSpatialReference, kXmlSpatialReference);
            return reference ? this->Self().PutSpatialReference(Query<ISpatialReference>(*reference).Get()) : S_OK;
        });
    }

    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override { return GiveText(xmlNamespace, kXmlNamespace90); }
};

}  // namespace ZEPH
