// The way back from an object of the platform's own to the plain value inside, so that the library's code can do
// without the shell.

#pragma once

#include "zeph/ComPtr.h"

namespace ZEPH {

// Each kind of value that has a shell names itself:
//
//     template <> inline constexpr GUID kShellId<JsonReader> = NameUuid("JsonReader");
template <class Plain>
inline constexpr GUID kShellId{};

template <class Plain>
struct IShell : Interface<IShell<Plain>> {
    static constexpr GUID Id = kShellId<Plain>;

    virtual Plain& Inside() = 0;
};

// Null for an object of a foreign make. The value lives as long as the caller's reference.
template <class Plain, class I>
Plain* PlainOf(I* object) {
    const auto shell = Query<IShell<Plain>>(object);
    return shell ? &shell->Inside() : nullptr;
}

}  // namespace ZEPH
