#include "geometry/formats/XmlLayer.h"

#include "geometry/formats/ShapeBytes.h"

namespace ZEPH {

bool IsSet(IXMLSerializeData& data, const char16_t* option) {
    VARIANT_BOOL set = VARIANT_FALSE;
    Check(data.GetProperty(option, &set));
    return set != VARIANT_FALSE;
}

void WriteShapeElement(IXMLSerializeData& data, IZEPHShape3& shape) {
    uint32_t size = 0;
    Check(shape.QueryShapeSizeWithFlags(kWithShortParts, &size));
    std::vector<uint8_t> buffer(size);
    // Packed surfaces need less room than they ask for.
    Check(shape.WriteShapeWithFlags(kWithShortParts, &size, buffer.data()));
    const ArrayHolder bytes(VT_UI1, size);
    std::copy_n(buffer.data(), size, static_cast<uint8_t*>(bytes->data));
    Check(data.AddBinary(kXmlBytes, bytes.Get()));
}

bool ReadShapeElement(IXMLSerializeData& data, IZEPHShape3& shape) {
    const auto index = FindChild(data, kXmlBytes);
    if (!index) return false;
    VariantHolder bytes;
    bytes.vt = VT_ARRAY | VT_UI1;
    Check(data.GetVariant(*index, &bytes));
    if (bytes.vt != (VT_ARRAY | VT_UI1) || !bytes.parray) throw FailedCall{E_FAIL};
    const SAFEARRAY& array = *bytes.parray;
    Check(shape.ReadShapeEx(kWithShortParts, array.elements, static_cast<const uint8_t*>(array.data), nullptr));
    return true;
}

std::optional<ComPtr<IUnknown>> FindNested(IXMLSerializeData& data, const char16_t* name, const char16_t* typeName) {
    const auto index = FindChild(data, name);
    if (!index) return std::nullopt;
    ComPtr<IUnknown> object;
    Check(data.GetObject(*index, kXmlNamespace, typeName, object.Receive()));
    return object;
}

}  // namespace ZEPH
