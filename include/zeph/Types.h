// The types that every interface is made of, and the interface that all others extend.

#pragma once

#include <cstdint>

#include "zeph/Guid.h"

#define ZEPH_API __attribute__((visibility("default")))

namespace ZEPH {

// Below 0 a failure, else a success. Each method documents what else it answers.
using HRESULT = int32_t;

constexpr HRESULT Result(uint32_t bits) { return static_cast<HRESULT>(bits); }
constexpr bool Failed(HRESULT result) { return result < 0; }
constexpr bool Succeeded(HRESULT result) { return result >= 0; }

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = Result(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = Result(0x80004002);
inline constexpr HRESULT E_POINTER = Result(0x80004003);
inline constexpr HRESULT E_FAIL = Result(0x80004005);
inline constexpr HRESULT E_UNEXPECTED = Result(0x8000FFFF);
inline constexpr HRESULT E_OUTOFMEMORY = Result(0x8007000E);
inline constexpr HRESULT E_INVALIDARG = Result(0x80070057);
inline constexpr HRESULT E_ACCESSDENIED = Result(0x80070005);
inline constexpr HRESULT CLASS_E_NOAGGREGATION = Result(0x80040110);
inline constexpr HRESULT CLASS_E_CLASSNOTAVAILABLE = Result(0x80040111);
inline constexpr HRESULT REGDB_E_CLASSNOTREG = Result(0x80040154);
inline constexpr HRESULT DISP_E_TYPEMISMATCH = Result(0x80020005);
inline constexpr HRESULT DISP_E_OVERFLOW = Result(0x8002000A);
inline constexpr HRESULT DISP_E_BADINDEX = Result(0x8002000B);
inline constexpr HRESULT DISP_E_BADPARAMCOUNT = Result(0x8002000E);

using VARIANT_BOOL = int16_t;
inline constexpr VARIANT_BOOL VARIANT_TRUE = -1;
inline constexpr VARIANT_BOOL VARIANT_FALSE = 0;
constexpr VARIANT_BOOL ToVariantBool(bool value) { return value ? VARIANT_TRUE : VARIANT_FALSE; }

// UTF-16 text with its length in bytes in the four bytes before it; see Automation.h.
using BSTR = char16_t*;

struct IUnknown {
    using Self = IUnknown;
    static constexpr GUID Id = Uuid("00000000-0000-0000-C000-000000000046");

    virtual HRESULT QueryInterface(const GUID& id, void** object) = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;

protected:
    ~IUnknown() = default;  // objects end with their last Release
};

// Every interface names itself and what it extends, so that a class answers for the whole
// chain by naming its last member:
//
//     struct IVector3D : Interface<IVector3D, IVector> {
//         static constexpr GUID Id = Uuid("...");
//         virtual HRESULT GetX(double* x) = 0;
//     };
template <class Itself, class Extended = IUnknown>
struct Interface : Extended {
    using Self = Itself;
    using Base = Extended;

protected:
    ~Interface() = default;
};

}  // namespace ZEPH
