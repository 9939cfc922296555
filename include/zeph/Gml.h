// Geometries as GML, and the XML text that they are read from and written to.

#pragma once

#include "zeph/Types.h"

namespace ZEPH {

struct IGeometry;
struct IOptionSet;
struct ISequentialStream;

inline constexpr GUID CLSID_XMLAttributes = Uuid("176EDC78-13AD-474C-9F42-083D86FFBA33");
inline constexpr GUID CLSID_XMLNamespaces = Uuid("95547DD2-8871-498B-918B-CF10EAF50F63");
inline constexpr GUID CLSID_XMLSerializeFlags = Uuid("AB2BA0A2-6A01-5344-B6C1-D7912417694D");

// An attribute without a prefix is found whatever namespace is asked for.
struct IXMLAttributes : Interface<IXMLAttributes> {
    static constexpr GUID Id = Uuid("3E23A49E-9F66-42D5-9982-5E3E5C0821E0");

    virtual HRESULT GetCount(int32_t* count) = 0;
    virtual HRESULT GetValue(int32_t index, BSTR* value) = 0;
    virtual HRESULT Find(const char16_t* localName, const char16_t* xmlNamespace, int32_t* index) = 0;  // or S_FALSE
    virtual HRESULT Add(const char16_t* localName, const char16_t* xmlNamespace, const char16_t* value) = 0;
};

struct IXMLNamespaces : Interface<IXMLNamespaces> {
    static constexpr GUID Id = Uuid("032B72DC-E0FB-4BB1-8626-1797E25A72A0");

    virtual HRESULT GetCount(int32_t* count) = 0;
    virtual HRESULT GetNamespace(int32_t index, BSTR* prefix, BSTR* xmlNamespace) = 0;
    virtual HRESULT Add(const char16_t* prefix, const char16_t* xmlNamespace) = 0;
};

struct IXMLWriter : Interface<IXMLWriter> {
    static constexpr GUID Id = Uuid("034900A2-4DB4-4074-8A7B-3A0885B844A2");

    virtual HRESULT GetOutputStream(IUnknown** stream) = 0;  // takes finished markup in UTF-8, in place
    // Attributes and declarations may be null.
    virtual HRESULT StartElement(const char16_t* localName, const char16_t* xmlNamespace, IXMLAttributes* attributes,
                                 IXMLNamespaces* declarations) = 0;
    virtual HRESULT EndElement() = 0;
    virtual HRESULT WriteText(const char16_t* text) = 0;
    virtual HRESULT WriteNumber(double number) = 0;
    virtual HRESULT GetPrefix(const char16_t* xmlNamespace, BSTR* prefix) = 0;  // fails when none is declared
};

// A cursor that stands on one element.
struct IXMLReader : Interface<IXMLReader> {
    static constexpr GUID Id = Uuid("31A51D62-5763-5327-BDB6-44972875800C");

    virtual HRESULT GetLocalName(BSTR* localName) = 0;
    virtual HRESULT GetNamespace(BSTR* xmlNamespace) = 0;
    virtual HRESULT GetAttributes(IXMLAttributes** attributes) = 0;
    virtual HRESULT GetText(BSTR* text) = 0;
    virtual HRESULT GetNumber(double* number) = 0;
    virtual HRESULT HasChildren() = 0;               // S_FALSE: no child element
    virtual HRESULT IsLast(VARIANT_BOOL* last) = 0;  // the last child of its parent
    virtual HRESULT MoveNext() = 0;                  // to the next sibling
    virtual HRESULT Enter() = 0;                     // to the first child
    virtual HRESULT Leave() = 0;                     // to the parent
};

extern "C" {
// A cursor on the outermost element of a text.
ZEPH_API HRESULT CreateXmlReader(const char16_t* text, IXMLReader** reader);
// Writes UTF-8 to a stream, such as that of CreateMemoryStream.
ZEPH_API HRESULT CreateXmlWriter(ISequentialStream* stream, IXMLWriter** writer);
}

// Named switches of one call; false when nobody has put them. "determineAOFromSRSFormat": the name of the spatial
// reference tells the order of coordinates, a short one x first. Elements without a name go by "requestSRSFormat".
// "NoSpatialReference": it is left out, which only geometry format 1 can do.
struct IXMLSerializeFlags : Interface<IXMLSerializeFlags> {
    static constexpr GUID Id = Uuid("114F8169-26D4-5243-A970-A5A1CD70A566");

    virtual HRESULT GetFlag(const char16_t* name, VARIANT_BOOL* value) = 0;
    virtual HRESULT PutFlag(const char16_t* name, VARIANT_BOOL value) = 0;
};

// Writes and reads one element: x and y alone, curves as lines. The prefix "gml" is declared by envelopes alone: write
// the others inside an element that does. Read are points, line strings, polygons, envelopes and boxes, and collections
// of the first three. Options, integers (VT_I4) unless said otherwise:
//
//     "requestSRSFormat"   how the spatial reference is named, as SrsNameForm; writing needs it
//     "defaultAxisOrder"   0: x comes first; 1: the order of the coordinate system, such as latitude first. Needed for
//                          systems where the two differ, as are `flags`. The `coordinates` of GML 2 have x first in any
//                          case
//     "geometryFormat"     0: GML 2; 1, the default: GML 3, which names the reference of envelopes alone; 2: GML 3 that
//                          names it for all, with points as in GML 2
//     "spatialRef"         an ISpatialReference (VT_UNKNOWN) for elements that name none; reading them needs it
//     "zValueMode"         0: what is read gets heights, all of them "ZDefaultValue", a whole number
struct IXMLObjectElement : Interface<IXMLObjectElement> {
    static constexpr GUID Id = Uuid("77D57DDA-E1E3-459A-91D1-192126BC344A");

    virtual HRESULT WriteElement(IUnknown* writer, IOptionSet* options, IXMLSerializeFlags* flags) = 0;
    virtual HRESULT ReadElement(IXMLReader* reader, IOptionSet* options, IXMLSerializeFlags* flags) = 0;
};

// How an element named its spatial reference.
enum class SrsNameForm : uint32_t {
    None = 0,
    Short = 1,  // EPSG:4326
    Long = 2,   // urn:ogc:def:crs:EPSG:6.9:4326, http://www.opengis.net/def/crs/EPSG/0/4326
};

struct IGMLGeometry : Interface<IGMLGeometry> {
    static constexpr GUID Id = Uuid("95016E10-A40C-4AA7-99C9-457C5170BBFC");

    virtual HRESULT PutGeometry(IGeometry* geometry) = 0;
    virtual HRESULT GetGeometry(IGeometry** geometry) = 0;  // null when none was put or read
    virtual HRESULT GetSrsNameForm(SrsNameForm* form) = 0;  // of the last element read
};

}  // namespace ZEPH
