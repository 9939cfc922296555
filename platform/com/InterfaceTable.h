// Which interfaces a class answers, as a constant hash table made while compiling.

#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <type_traits>

#include "zeph/Types.h"

namespace ZEPH {

struct InterfaceSlot {
    GUID id;
    void* (*cast)(void* object);  // null: a free slot; answers null for what the object withholds
};

// Looks an interface up in any class's table.
struct InterfaceLookup {
    const InterfaceSlot* slots;
    size_t mask;

    const InterfaceSlot* SlotOf(const GUID& id) const {
        for (size_t i = id.data1 & mask; slots[i].cast; i = (i + 1) & mask) {
            if (slots[i].id == id) return &slots[i];
        }
        return nullptr;
    }

    void* Find(void* object, const GUID& id) const {
        const InterfaceSlot* const slot = SlotOf(id);
        return slot ? slot->cast(object) : nullptr;
    }
};

namespace detail {

template <class I>
consteval size_t ChainLength() {
    static_assert(std::is_same_v<typename I::Self, I>, "the interface does not extend Interface<Itself, ...>");
    if constexpr (std::is_same_v<I, IUnknown>) return 0;
    else return 1 + ChainLength<typename I::Base>();
}

template <class Class, class Listed, class I, class Slots>
consteval void AddChain(Slots& slots) {
    if constexpr (!std::is_same_v<I, IUnknown>) {
        // A free slot is known by its empty ID: under the undefined-behaviour sanitizer, whether a function's address
        // is null is no question for the compiler.
        size_t i = I::Id.data1 & (slots.size() - 1);
        while (!(slots[i].id == GUID{}) && !(slots[i].id == I::Id)) i = (i + 1) & (slots.size() - 1);
        if (slots[i].id == GUID{}) {
            slots[i] = {I::Id, [](void* object) -> void* {
                            auto* own = static_cast<Class*>(object);
                            // Some objects keep an interface of their class to themselves.
                            if constexpr (requires { own->Withholds(I::Id); }) {
                                if (own->Withholds(I::Id)) return nullptr;
                            }
                            return static_cast<I*>(static_cast<Listed*>(own));
                        }};
        }
        AddChain<Class, Listed, typename I::Base>(slots);
    }
}

template <class Class, class... Interfaces>
consteval auto MakeSlots() {
    constexpr size_t rows = (ChainLength<Interfaces>() + ... + 0);
    std::array<InterfaceSlot, std::bit_ceil(rows * 2 + 2)> slots{};
    (AddChain<Class, Interfaces, Interfaces>(slots), ...);
    return slots;
}

}  // namespace detail

// The listed interfaces and all that they extend. When two chains hold one interface, the first
// one listed answers for it.
template <class Class, class... Interfaces>
inline constexpr auto kInterfaceSlots = detail::MakeSlots<Class, Interfaces...>();

template <class Class, class... Interfaces>
inline constexpr InterfaceLookup kInterfaces{kInterfaceSlots<Class, Interfaces...>.data(),
                                             kInterfaceSlots<Class, Interfaces...>.size() - 1};

}  // namespace ZEPH
