// How objects give and take their content as XML, and what they can tell about older documents.

#pragma once

#include <cstdint>

#include "zeph/Types.h"

namespace ZEPH {

struct SAFEARRAY;
struct VARIANT;

// One XML element as an object sees it: its type, its child elements by name or position, and options that hold for
// the element and all below it. Children keep their order, and names may repeat.
struct IXMLSerializeData : Interface<IXMLSerializeData> {
    static constexpr GUID Id = Uuid("D4BA4277-2109-5656-B3B6-62C073068ABA");

    virtual HRESULT GetTypeName(BSTR* typeName) = 0;
    virtual HRESULT GetTypeNamespace(BSTR* typeNamespace) = 0;  // before one is put: the document's
    virtual HRESULT PutTypeName(const char16_t* typeName) = 0;
    virtual HRESULT PutTypeNamespace(const char16_t* typeNamespace) = 0;
    virtual HRESULT Unused7() { return E_NOTIMPL; }  // unused slots keep the others where callers expect them
    virtual HRESULT Unused8() { return E_NOTIMPL; }

    // Reading. Find answers S_OK only when the child exists; else S_FALSE or a failure.
    virtual HRESULT Find(const char16_t* name, int32_t* index) = 0;
    virtual HRESULT GetCount(int32_t* count) = 0;
    virtual HRESULT GetString(int32_t index, BSTR* value) = 0;
    virtual HRESULT GetBoolean(int32_t index, VARIANT_BOOL* value) = 0;
    virtual HRESULT Unused13() { return E_NOTIMPL; }
    virtual HRESULT Unused14() { return E_NOTIMPL; }
    virtual HRESULT GetInteger(int32_t index, int32_t* value) = 0;
    virtual HRESULT Unused16() { return E_NOTIMPL; }
    virtual HRESULT GetDouble(int32_t index, double* value) = 0;
    virtual HRESULT Unused18() { return E_NOTIMPL; }
    // Makes the object and lets it read its content. The type named here counts when the element names none.
    virtual HRESULT GetObject(int32_t index, const char16_t* typeNamespace, const char16_t* typeName,
                              IUnknown** object) = 0;
    virtual HRESULT GetVariant(int32_t index, VARIANT* value) = 0;  // value->vt names the type wanted
    virtual HRESULT Unused21() { return E_NOTIMPL; }

    // Writing: each call adds a child element at the end.
    virtual HRESULT AddString(const char16_t* name, const char16_t* value) = 0;
    virtual HRESULT AddBoolean(const char16_t* name, VARIANT_BOOL value) = 0;
    virtual HRESULT Unused24() { return E_NOTIMPL; }
    virtual HRESULT Unused25() { return E_NOTIMPL; }
    virtual HRESULT AddInteger(const char16_t* name, int32_t value) = 0;
    virtual HRESULT Unused27() { return E_NOTIMPL; }
    virtual HRESULT AddDouble(const char16_t* name, double value) = 0;
    virtual HRESULT Unused29() { return E_NOTIMPL; }
    virtual HRESULT AddObject(const char16_t* name, IUnknown* object) = 0;
    virtual HRESULT AddBinary(const char16_t* name, SAFEARRAY* bytes) = 0;
    virtual HRESULT Unused32() { return E_NOTIMPL; }

    virtual HRESULT PutProperty(const char16_t* name, VARIANT_BOOL value) = 0;
    virtual HRESULT GetProperty(const char16_t* name, VARIANT_BOOL* value) = 0;  // false when nobody has put it
};

// Options, by PutProperty: a geometry becomes one child with its shape buffer, the only form that keeps all that
// surfaces have, such as normals and textures; it leaves out its spatial reference.
inline constexpr const char16_t* kXmlBinaryOption = u"XMLBinary";
inline constexpr const char16_t* kXmlNoSpatialReferenceOption = u"NoSpatialReference";

struct IXMLSerialize : Interface<IXMLSerialize> {
    static constexpr GUID Id = Uuid("C8545045-6615-48E3-AF27-52A0E5FC35E2");

    virtual HRESULT Serialize(IXMLSerializeData* data) = 0;
    virtual HRESULT Deserialize(IXMLSerializeData* data) = 0;
};

struct IXMLVersionSupport : Interface<IXMLVersionSupport> {
    static constexpr GUID Id = Uuid("72CA65B9-13DE-48B7-8443-717B69B72A99");

    virtual HRESULT GetMinimumNamespace(BSTR* xmlNamespace) = 0;  // the oldest in which the object can be written
};

// Whether an object can be stored in a document of some version, and what to store instead if not: null, nothing.
struct IDocumentVersionSupport : Interface<IDocumentVersionSupport> {
    static constexpr GUID Id = Uuid("C9E7A782-3DDC-411F-8A66-908C579F123D");

    virtual HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) = 0;
    virtual HRESULT ConvertToSupportedObject(int32_t documentVersion, IUnknown** object) = 0;
};

struct IDocumentVersionSupportGEN : Interface<IDocumentVersionSupportGEN> {
    static constexpr GUID Id = Uuid("BB75DA81-8DFE-4122-A9C2-86F07C539AD5");

    virtual HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) = 0;
    virtual HRESULT ConvertToSupportedObject(int32_t documentVersion, IUnknown** object) = 0;
};

// The namespaces of documents, one for each generation.
inline constexpr const char16_t* kXmlNamespace90 = u"urn:zephgeometry:9.0";
inline constexpr const char16_t* kXmlNamespace92 = u"urn:zephgeometry:9.2";
inline constexpr const char16_t* kXmlNamespace93 = u"urn:zephgeometry:9.3";
inline constexpr const char16_t* kXmlNamespace = u"urn:zephgeometry:10";  // the newest

extern "C" {
// An object as a document whose outermost element has this name. The namespace chooses the form of older documents for
// spatial references and transformations; geometries have only one. Null stands for the newest.
ZEPH_API HRESULT WriteXml(IUnknown* object, const char16_t* name, const char16_t* documentNamespace, BSTR* text);

// Makes the object that the outermost element describes. Nothing but the text is read, and only classes of this library
// are made.
ZEPH_API HRESULT ReadXml(const char16_t* text, IUnknown** object);
}

}  // namespace ZEPH
