// Typed lists of geometries, segments and transformations that have an XML form. An element may be null.

#pragma once

#include "zeph/Collections.h"
#include "zeph/Xml.h"

namespace ZEPH {

struct IHVCompositeDatumTransformation;
struct IJSONArraySerialize;
struct IPath;
struct IPoint;
struct IPolygon;
struct IPolyline;
struct IRing;
struct ITransformationItem;

template <class Itself, class T>
struct ArrayInterface : Interface<Itself> {
    virtual HRESULT Count(int32_t* count) = 0;
    virtual HRESULT Element(int32_t index, T* element) = 0;
    virtual HRESULT Remove(int32_t index) = 0;
    virtual HRESULT RemoveAll() = 0;
    virtual HRESULT Add(T element) = 0;
    virtual HRESULT Insert(int32_t index, T element) = 0;  // before the element there; -1: at the end
};

struct IPointArray : ArrayInterface<IPointArray, IPoint*> {
    static constexpr GUID Id = Uuid("14E5444E-9FC2-4FC9-ADDA-941E0342CA3D");
};

struct IPathArray : ArrayInterface<IPathArray, IPath*> {
    static constexpr GUID Id = Uuid("9CF8F35D-2547-4575-9B48-808DE157A61B");
};

struct IRingArray : ArrayInterface<IRingArray, IRing*> {
    static constexpr GUID Id = Uuid("F954E78D-727D-4CCA-905D-CB91DAC49C0E");
};

struct IPolylineArray : ArrayInterface<IPolylineArray, IPolyline*> {
    static constexpr GUID Id = Uuid("1F9EE0AE-D900-4B3F-928F-1117C32F2A18");
};

struct IPolygonArray : ArrayInterface<IPolygonArray, IPolygon*> {
    static constexpr GUID Id = Uuid("6CDF7C6E-EEB6-4EA8-AC53-264F0B8CCC82");
};

struct IGeometryArray : ArrayInterface<IGeometryArray, IGeometry*> {
    static constexpr GUID Id = Uuid("2C2F7F27-AE8C-4BB1-A635-502F1A70DC57");
};

// Segments go in as serializers, which hold one segment each.
struct ISegmentArray : ArrayInterface<ISegmentArray, IXMLSerialize*> {
    static constexpr GUID Id = Uuid("F316D141-F3AE-47E3-9766-35895A87CD54");
};

struct ISurfacePatchArray : ArrayInterface<ISurfacePatchArray, IXMLSerialize*> {
    static constexpr GUID Id = Uuid("EB35F823-DAE1-4803-91C2-E2A63EAEB3C1");
};

struct IArrayOfTransformationItem : ArrayInterface<IArrayOfTransformationItem, ITransformationItem*> {
    static constexpr GUID Id = Uuid("3AEF6E94-06A1-454E-A1E6-D66F677AE3D9");
};

struct IArrayOfCompositeHVDatumTransformation
    : ArrayInterface<IArrayOfCompositeHVDatumTransformation, IHVCompositeDatumTransformation*> {
    static constexpr GUID Id = Uuid("621FBFD9-8555-4346-8176-7586CCC94F00");
};

struct IRelationResultArray : ArrayInterface<IRelationResultArray, RelationPair> {
    static constexpr GUID Id = Uuid("8410CD13-773F-43ED-8208-B0BF2F383917");
};

// Any list of objects, whatever its type.
struct IXMLObjectArrayImpl : Interface<IXMLObjectArrayImpl> {
    static constexpr GUID Id = Uuid("A7B92AE5-5FEB-52C7-A32E-312EBB805998");

    virtual HRESULT Count(int32_t* count) = 0;
    virtual HRESULT ElementUnknown(int32_t index, IUnknown** element) = 0;
    virtual HRESULT RemoveObject(IUnknown* object) = 0;  // the first that is this object; S_FALSE: none is
};

// Gives a segment its XML form.
struct IXMLSerializeImpl : Interface<IXMLSerializeImpl> {
    static constexpr GUID Id = Uuid("88819F33-F1A8-4CC4-914D-C79B75402609");

    virtual HRESULT SetSerializedObject(ISegment* segment) = 0;
    virtual HRESULT GetSerializedObject(ISegment** segment) = 0;
};

// Answered by objects that write themselves as JSON objects.
struct JSONObjectInterface : Interface<JSONObjectInterface> {
    static constexpr GUID Id = Uuid("6D7E3A0F-78EA-4859-AA1B-0D9245E9128C");
};

// What lists are written to and read from in JSON. `context` is the caller's and handed on as it is.
struct IJSONArrayTarget : Interface<IJSONArrayTarget> {
    static constexpr GUID Id = Uuid("3DFEAF42-E654-569B-9B8B-97065757CC91");

    virtual HRESULT AddObject(IUnknown* context, IUnknown* object) = 0;
    virtual HRESULT AddArray(IUnknown* context, IJSONArraySerialize* array) = 0;
};

struct IJSONArraySource : Interface<IJSONArraySource> {
    static constexpr GUID Id = Uuid("D29A1448-281F-5D23-8689-389D5EC2D426");

    virtual HRESULT GetCount(int32_t* count) = 0;
    virtual HRESULT GetObject(IUnknown* context, int32_t index, IUnknown** object) = 0;
    virtual HRESULT GetTypedObject(IUnknown* context, int32_t index, const char16_t* typeName, IUnknown** object) = 0;
    virtual HRESULT GetTypedArray(IUnknown* context, int32_t index, const char16_t* typeName, IUnknown** array) = 0;
};

struct IJSONArraySerialize : Interface<IJSONArraySerialize> {
    static constexpr GUID Id = Uuid("1FFDD627-FA69-5ABB-B231-53EE4CCC3C1F");

    virtual HRESULT WriteJson(IUnknown* context, IJSONArrayTarget* target) = 0;
    virtual HRESULT ReadJson(IUnknown* context, IJSONArraySource* source) = 0;
};

}  // namespace ZEPH
