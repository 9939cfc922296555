// Points, segments and parts may be held by several wholes at once, and by callers. Whoever takes one of them to another
// spatial reference takes it out of all other wholes, and these go on with what it was.
//
// A whole keeps the stay that Join answers. When the thing leaves, that stay gets a successor, and those who still keep it go
// on with that: together, as they have shared the thing.

#pragma once

#include <atomic>
#include <cstdint>

#include "zeph/ComPtr.h"

namespace ZEPH {

template <class Thing>
class Stay {
public:
    uint32_t AddRef() { return count_.fetch_add(1, std::memory_order_relaxed) + 1; }
    uint32_t Release() {
        const uint32_t count = count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (count == 0) delete this;
        return count;
    }
    bool IsKept() const { return count_.load(std::memory_order_relaxed) > 1; }    // by a whole, beside the thing itself
    bool IsShared() const { return count_.load(std::memory_order_relaxed) > 2; }  // by several

    // Once the thing has left. They have a stay of their own, as the successor may leave as well before a whole looks.
    ComPtr<Thing> successor;
    ComPtr<Stay> next;

private:
    std::atomic<uint32_t> count_ = 0;
};

// What a thing knows of the wholes that hold it. Copies of the thing are in none.
template <class Thing>
class Membership {
public:
    Membership() = default;
    Membership(const Membership&) {}
    Membership& operator=(const Membership&) { return *this; }

    ComPtr<Stay<Thing>> Join() {
        if (!stay_) stay_ = new Stay<Thing>;
        return stay_;
    }
    bool IsHeld() const { return stay_ && stay_->IsKept(); }
    bool HasLeft(const ComPtr<Stay<Thing>>& kept) const { return kept && !(kept == stay_); }
    // makeSuccessor() is a copy of the thing, called for when somebody needs it.
    template <class MakeSuccessor>
    void Leave(MakeSuccessor&& makeSuccessor) {
        if (!IsHeld()) return;
        const auto successor = makeSuccessor();
        stay_->next = successor->Holders().Join();
        stay_->successor = successor;
        stay_ = nullptr;
    }

private:
    ComPtr<Stay<Thing>> stay_;
};

}  // namespace ZEPH
