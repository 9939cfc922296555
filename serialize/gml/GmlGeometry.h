// A geometry that writes itself as one GML element, or is read from one. Five classes, one for each type, are one
// template.

#pragma once

#include "runtime/Object.h"
#include "serialize/gml/GmlText.h"

namespace ZEPH {

struct GmlClass {
    ClassInfo info;
    GeometryTypeCode type;
};

template <const GmlClass& kOwn>
class GMLGeometry final : public Object<GMLGeometry<kOwn>, IGMLGeometry, IXMLObjectElement> {
public:
    static constexpr ClassInfo kClass = kOwn.info;

    // IGMLGeometry
    HRESULT PutGeometry(IGeometry* geometry) override;
    HRESULT GetGeometry(IGeometry** geometry) override;
    HRESULT GetSrsNameForm(SrsNameForm* form) override;

    // IXMLObjectElement
    HRESULT WriteElement(IUnknown* writer, IOptionSet* options, IXMLSerializeFlags* flags) override;
    HRESULT ReadElement(IXMLReader* reader, IOptionSet* options, IXMLSerializeFlags* flags) override;

private:
    ComPtr<IGeometry> geometry_;
    SrsNameForm form_ = SrsNameForm::None;
};

}  // namespace ZEPH
