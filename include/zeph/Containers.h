// Lists of objects, numbers, texts and options as they cross interfaces.

#pragma once

#include <cstdint>

#include "zeph/Types.h"

namespace ZEPH {

// Declares the abstract COM interfaces through which collections pass between components: walked
// by a cursor, read by index, or looked up by name. Each call returns an HRESULT as its status and
// delivers its result through a pointer argument. Callers reach an interface by its Id, which
// Query in ComPtr.h passes to QueryInterface. The order of the virtual methods is the binary
// contract, so inserting, removing or moving one shifts every later slot.
struct VARIANT;

// These name classes to create, not interfaces to ask for; some differ from the matching Id in a
// single digit, as 33848E03 here and 33848E02 in IObjectSet.
inline constexpr GUID CLSID_ObjectSet = Uuid("33848E03-983B-11D1-8463-0000F875B9C6");
inline constexpr GUID CLSID_ObjectArray = Uuid("8F2B6061-AB00-11D2-87F4-0000F8751720");
inline constexpr GUID CLSID_DoubleArray = Uuid("60C06CA7-E09E-11D2-9F7B-00C04F8ECE27");
inline constexpr GUID CLSID_IntegerList = Uuid("98BFB808-E91F-11D2-9F81-00C04F8ECE27");
inline constexpr GUID CLSID_StringList = Uuid("A7F92065-36CE-47B6-A463-4763DA947CC2");
inline constexpr GUID CLSID_OptionSet = Uuid("588E5A11-D09B-11D1-AA7C-00C04FA33A15");

struct IObjectSet : Interface<IObjectSet> {
    static constexpr GUID Id = Uuid("33848E02-983B-11D1-8463-0000F875B9C6");

    virtual HRESULT Add(IUnknown* object) = 0;
    virtual HRESULT Unused4() { return E_NOTIMPL; }  // unused slots keep the others where callers expect them
    virtual HRESULT Unused5() { return E_NOTIMPL; }
    virtual HRESULT GetCount(int32_t* count) = 0;
    // S_FALSE is a success code, so a loop that tests only Succeeded never ends; test for S_OK or
    // a non-null object.
    virtual HRESULT Next(IUnknown** object) = 0;  // S_FALSE and null at the end
    virtual HRESULT Reset() = 0;                  // Next begins again
};

struct IObjectArray : Interface<IObjectArray> {
    static constexpr GUID Id = Uuid("AAFB54D9-AAF8-11D2-87F3-0000F8751720");

    virtual HRESULT GetCount(int32_t* count) = 0;
    // The reference handed out must already be counted, since a ComPtr filled through Receive
    // releases it later without an AddRef.
    virtual HRESULT GetElement(int32_t index, IUnknown** object) = 0;
    virtual HRESULT Add(IUnknown* object) = 0;
    virtual HRESULT Unused6() { return E_NOTIMPL; }
    virtual HRESULT Remove(int32_t index) = 0;
};

struct IDoubleArray : Interface<IDoubleArray> {
    static constexpr GUID Id = Uuid("60C06CA6-E09E-11D2-9F7B-00C04F8ECE27");

    virtual HRESULT GetCount(int32_t* count) = 0;
    virtual HRESULT Unused4() { return E_NOTIMPL; }
    virtual HRESULT Unused5() { return E_NOTIMPL; }
    virtual HRESULT GetElement(int32_t index, double* value) = 0;
    // The number is the slot counted from zero: IUnknown takes 0 to 2, GetCount 3, GetElement 6,
    // this one 7.
    virtual HRESULT Unused7() { return E_NOTIMPL; }
    virtual HRESULT Add(double value) = 0;
    virtual HRESULT Insert(int32_t index, double value) = 0;
};

struct IIntegerList : Interface<IIntegerList> {
    static constexpr GUID Id = Uuid("54F9FFB6-E91F-11D2-9F81-00C04F8ECE27");

    virtual HRESULT GetCount(int32_t* count) = 0;
    virtual HRESULT GetElement(int32_t index, int32_t* value) = 0;
    virtual HRESULT Add(int32_t value) = 0;
};

struct IStringList : Interface<IStringList> {
    static constexpr GUID Id = Uuid("206216C9-7253-4A4D-92DD-60329FD9D792");

    virtual HRESULT GetCount(int32_t* count) = 0;
    // By the BSTR convention the caller owns the returned text and frees it with SysFreeString.
    virtual HRESULT GetElement(int32_t index, BSTR* text) = 0;
    virtual HRESULT Add(const char16_t* text) = 0;  // null is an empty text
};

// Values by name.
struct IOptionSet : Interface<IOptionSet> {
    static constexpr GUID Id = Uuid("F0BA6ABC-8E9F-11D0-B4AB-0000F8037368");

    virtual HRESULT GetCount(int32_t* count) = 0;
    // Listing all options takes two steps: the name by index here, then its value through
    // GetProperty.
    virtual HRESULT GetNameAt(int32_t index, BSTR* name) = 0;
    virtual HRESULT Unused5() { return E_NOTIMPL; }
    virtual HRESULT GetProperty(const char16_t* name, VARIANT* value) = 0;  // fails when there is none of this name
    virtual HRESULT SetProperty(const char16_t* name, const VARIANT* value) = 0;
};

}  // namespace ZEPH
