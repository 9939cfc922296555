/*
 * Reads and writes the parts of XML that several geometries share: options, the shape as bytes,
 * and the spatial reference. The two readers return false where the element is absent and throw
 * where it is there but cannot be read, so callers can tell the two apart.
 */
#include "geometry/XmlForms.h"

namespace ZEPH {

bool IsSet(IXMLSerializeData& data, const char16_t* option) {
    // The call's result is not looked at: an option that nobody has put leaves this false.
    VARIANT_BOOL set = VARIANT_FALSE;
    data.GetProperty(option, &set);
    return set != VARIANT_FALSE;
}

void WriteShapeElement(IXMLSerializeData& data, IZEPHShape3& shape) {
    uint32_t size = 0;
    Check(shape.QueryShapeSizeWithFlags(ShapeExportDefaults, &size));
    const ArrayHolder bytes(VT_UI1, size);
    Check(shape.WriteShapeEx(ShapeExportDefaults, bytes->elements, static_cast<uint8_t*>(bytes->data), nullptr));
    Check(data.AddBinary(kXmlBytes, bytes.Get()));
}

bool ReadShapeElement(IXMLSerializeData& data, IZEPHShape3& shape) {
    int32_t index;
    if (data.Find(kXmlBytes, &index) != S_OK) return false;
    VariantHolder bytes;
    bytes.vt = VT_ARRAY | VT_UI1;
    Check(data.GetVariant(index, &bytes));
    // The type set above is only a request. What came back must be an array of bytes before its
    // length and data are used.
    if (bytes.vt != (VT_ARRAY | VT_UI1) || !bytes.parray) throw FailedCall{E_FAIL};
    const SAFEARRAY& array = *bytes.parray;
    Check(shape.ReadShapeEx(ShapeImportDefaults, array.elements, static_cast<const uint8_t*>(array.data), nullptr));
    return true;
}

bool FindSpatialReference(IXMLSerializeData& data, ComPtr<ISpatialReference>* reference) {
    int32_t index;
    if (data.Find(kXmlSpatialReference, &index) != S_OK) return false;
    ComPtr<IUnknown> object;
    Check(data.GetObject(index, kXmlNamespace, kXmlSpatialReference, object.Receive()));
    *reference = Query<ISpatialReference>(object);
    return true;
}

}  // namespace ZEPH
