// Texts, variants and arrays as they cross interfaces, and the error information that a failed
// call leaves for its thread.

#pragma once

#include <cstdint>

#include "zeph/Types.h"

namespace ZEPH {

// Texts. Null is an empty text; the length counts characters, and zeros may stand within.
extern "C" {
ZEPH_API BSTR SysAllocString(const char16_t* text);
ZEPH_API BSTR SysAllocStringLen(const char16_t* text, uint32_t length);
ZEPH_API uint32_t SysStringLen(const char16_t* text);
ZEPH_API void SysFreeString(BSTR text);
ZEPH_API void* CoTaskMemAlloc(size_t size);
ZEPH_API void CoTaskMemFree(void* memory);
}

enum VariantType : uint16_t {
    VT_EMPTY = 0,
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R4 = 4,
    VT_R8 = 5,
    VT_DATE = 7,
    VT_BSTR = 8,
    VT_DISPATCH = 9,
    VT_ERROR = 10,
    VT_BOOL = 11,
    VT_VARIANT = 12,
    VT_UNKNOWN = 13,
    VT_I1 = 16,
    VT_UI1 = 17,
    VT_UI2 = 18,
    VT_UI4 = 19,
    VT_I8 = 20,
    VT_UI8 = 21,
    VT_INT = 22,
    VT_UINT = 23,
    VT_ARRAY = 0x2000,
    VT_BYREF = 0x4000,
};

// One-dimensional; the elements lie one after another in `data`.
struct SAFEARRAY {
    uint16_t dimensions;  // always 1
    uint16_t features;    // 0x0100 texts, 0x0200 objects, 0x0800 variants; elements are released with the array
    uint32_t elementSize;
    uint32_t locks;
    VariantType type;
    void* data;
    uint32_t elements;
    int32_t lowerBound;
};

struct VARIANT {
    uint16_t vt;
    uint16_t reserved[3];
    union {
        int8_t cVal;
        uint8_t bVal;
        int16_t iVal;
        uint16_t uiVal;
        int32_t lVal;
        uint32_t ulVal;
        int64_t llVal;
        uint64_t ullVal;
        float fltVal;
        double dblVal;
        VARIANT_BOOL boolVal;
        HRESULT scode;
        BSTR bstrVal;
        IUnknown* punkVal;
        SAFEARRAY* parray;
        void* byref;  // with VT_BYREF: the address of a value of the type
        struct {
            void* first;
            void* second;
        } record;
    };
};
static_assert(sizeof(VARIANT) == 24);

extern "C" {
ZEPH_API void VariantInit(VARIANT* variant);
ZEPH_API HRESULT VariantClear(VARIANT* variant);
ZEPH_API HRESULT VariantCopy(VARIANT* target, const VARIANT* source);
// Converts as Automation does: "3" to 3, true to -1, "abc" to a number fails with DISP_E_TYPEMISMATCH.
// Source and target may be one variant.
ZEPH_API HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, uint16_t flags, uint16_t type);

ZEPH_API SAFEARRAY* SafeArrayCreateVector(uint16_t type, int32_t lowerBound, uint32_t elements);
ZEPH_API HRESULT SafeArrayDestroy(SAFEARRAY* array);
ZEPH_API HRESULT SafeArrayAccessData(SAFEARRAY* array, void** data);
ZEPH_API HRESULT SafeArrayUnaccessData(SAFEARRAY* array);
ZEPH_API HRESULT SafeArrayGetLBound(SAFEARRAY* array, uint32_t dimension, int32_t* bound);
ZEPH_API HRESULT SafeArrayGetUBound(SAFEARRAY* array, uint32_t dimension, int32_t* bound);
ZEPH_API HRESULT SafeArrayGetVartype(SAFEARRAY* array, uint16_t* type);
ZEPH_API uint32_t SafeArrayGetDim(SAFEARRAY* array);
ZEPH_API uint32_t SafeArrayGetElemsize(SAFEARRAY* array);
}

struct IErrorInfo : Interface<IErrorInfo> {
    static constexpr GUID Id = Uuid("1CF2B120-547D-101B-8E65-08002B2BD119");

    virtual HRESULT GetGUID(GUID* interfaceId) = 0;
    virtual HRESULT GetSource(BSTR* source) = 0;
    virtual HRESULT GetDescription(BSTR* description) = 0;
    virtual HRESULT GetHelpFile(BSTR* helpFile) = 0;
    virtual HRESULT GetHelpContext(uint32_t* helpContext) = 0;
};

struct ICreateErrorInfo : Interface<ICreateErrorInfo> {
    static constexpr GUID Id = Uuid("22F03340-547D-101B-8E65-08002B2BD119");

    virtual HRESULT SetGUID(const GUID& interfaceId) = 0;
    virtual HRESULT SetSource(const char16_t* source) = 0;
    virtual HRESULT SetDescription(const char16_t* description) = 0;
    virtual HRESULT SetHelpFile(const char16_t* helpFile) = 0;
    virtual HRESULT SetHelpContext(uint32_t helpContext) = 0;
};

struct ISupportErrorInfo : Interface<ISupportErrorInfo> {
    static constexpr GUID Id = Uuid("DF0B3D60-548F-101B-8E65-08002B2BD119");

    virtual HRESULT InterfaceSupportsErrorInfo(const GUID& interfaceId) = 0;
};

extern "C" {
ZEPH_API HRESULT CreateErrorInfo(ICreateErrorInfo** error);
// The error information belongs to the calling thread; reading it takes it away.
ZEPH_API HRESULT SetErrorInfo(uint32_t reserved, IErrorInfo* error);
ZEPH_API HRESULT GetErrorInfo(uint32_t reserved, IErrorInfo** error);
}

}  // namespace ZEPH
