// IClone for classes that can write themselves to a stream: a copy is what comes back from it, and two objects are
// equal when they write the same bytes.

#pragma once

#include <cstddef>
#include <vector>

#include "platform/foundation/Persistence.h"
#include "runtime/Answers.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// An object's class ID and content as SaveObject writes them.
std::vector<std::byte> SavedBytes(IUnknown* object);
ComPtr<IStream> StreamOf(const std::vector<std::byte>& bytes);

template <class Base>
class CloneByPersistence : public Base {
public:
    HRESULT Clone(IClone** copy) override {
        if (!copy) return E_INVALIDARG;
        *copy = nullptr;
        if (!Query<IPersistStream>(This())) return E_FAIL;
        return AtBoundary([&] {
            *copy = LoadObject<IClone>(*StreamOf(SavedBytes(This()))).Detach();
            return S_OK;
        });
    }

    HRESULT Assign(IClone* source) override {
        if (!source) return E_INVALIDARG;
        return AtBoundary([&] {
            const auto stream = StreamOf(SavedBytes(source));
            GUID own;
            Check(This()->GetClassID(&own));
            if (Read<GUID>(*stream) != own) return E_FAIL;
            Read<uint32_t>(*stream);
            return This()->Load(stream.Get());
        });
    }

    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override {
        if (!equal) return E_POINTER;
        *equal = VARIANT_FALSE;
        if (!other) return S_OK;
        const HRESULT compared = AtBoundary([&] {
            *equal = ToVariantBool(SavedBytes(This()) == SavedBytes(other));
            return S_OK;
        });
        return compared == E_OUTOFMEMORY ? compared : S_OK;  // what cannot be written equals nothing
    }

    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override {
        return other ? Answer(identical, Query<IUnknown>(other) == Query<IUnknown>(This())) : E_POINTER;
    }

private:
    IPersistStream* This() { return this; }
};

}  // namespace ZEPH
